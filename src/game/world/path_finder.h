// Finds a way between two cells by walking the straight line and tracing around what stands in it,
// clockwise and counter-clockwise. Its buffers are saved with the world.
#pragma once

#include "game/world/types.h"

#include <array>
#include <type_traits>

namespace vyr::game {

struct PathPoint {
    i32 x = 0, y = 0;
    bool operator==(const PathPoint&) const = default;
};

// Asks "may the unit enter cell (x, y)?"; refers to the callable it is made from.
class PassTest {
public:
    template<class Callable>
        requires(!std::is_same_v<std::remove_cvref_t<Callable>, PassTest>)
    PassTest(const Callable& callable)
        : object(&callable),
          call([](const void* self, int x, int y) { return (*static_cast<const Callable*>(self))(x, y); }) {}
    bool operator()(int x, int y) const { return call(object, x, y); }

private:
    const void* object;
    bool (*call)(const void*, int, int);
};

class PathFinder {
public:
    struct Buf {
        std::array<PathPoint, 1002> points{};
        i32 count = 0;
        i32 mark = 0; // the index just after the last entry that equals the start cell
    };

    struct Bresenham {
        i32 incStraight = 0;
        i32 incDiagonal = 0;
        PathPoint diagonalExtra;
        PathPoint straightStep;
        i32 error = 0;

        void init(int x0, int y0, int x1, int y1);
        PathPoint step(PathPoint from);
    };

    struct Result {
        const PathPoint* points = nullptr; // into one of the buffers; the start cell is not included
        i32 count = 0;
        i32 status = 0; // 1 complete, 3 boxed in, 4 partial
        i32 distance = 0;
    };

    Result findPath(int startX, int startY, int goalX, int goalY, PassTest pass);
    void smoothPath(int startX, int startY, const PathPoint*& route, int& count, PassTest pass);

    Buf clockwise;
    Buf counterClockwise;
    Buf crossings; // exits from obstacles along the straight line
};

} // namespace vyr::game
