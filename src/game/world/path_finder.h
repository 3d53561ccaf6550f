// Finds a route of map cells by walking the straight line and tracing around whatever stands in its way.
// It knows nothing of units or rules: the caller says which cells are open, and a passability test answers
// for those that are left in doubt. A result stays valid until the next search.
#pragma once

#include "game/world/cell_bits.h"
#include "game/world/types.h"

#include <array>
#include <type_traits>

namespace vyr::game {

struct PathPoint {
    i32 x = 0;
    i32 y = 0;
    bool operator==(const PathPoint&) const = default;
};

// Refers to a callable (int x, int y) -> bool of the caller; it must outlive the search.
class PassTest {
public:
    template<class F>
        requires(!std::is_same_v<std::remove_cvref_t<F>, PassTest>)
    PassTest(const F& test)
        : object(&test), call([](const void* f, int x, int y) { return (*static_cast<const F*>(f))(x, y); }) {
    }
    bool operator()(int x, int y) const { return call(object, x, y); }

private:
    const void* object;
    bool (*call)(const void*, int, int);
};

class SearchGround;

enum class PathStatus : i32 { Complete = 1, Reached = 2, BoxedIn = 3, Partial = 4 };

class PathFinder {
public:
    static constexpr int kMostPoints = 1000;

    struct Buf {
        std::array<PathPoint, 1002> points{};
        i32 count = 0;
        i32 mark = 0; // just after the last entry that equals the start: the route begins here
    };

    struct Result {
        PathPoint* points = nullptr;
        i32 count = 0;
        PathStatus status = PathStatus::Partial;
        i32 distance = 0;
    };

    struct Bresenham {
        i32 incStraight = 0;
        i32 incDiagonal = 0;
        PathPoint diagonalExtra;
        PathPoint straightStep;
        i32 error = 0;

        void init(int x0, int y0, int x1, int y1);
        PathPoint step(PathPoint p);
    };

    // What the next search may enter. It settles the doubtful cells that it comes upon, each once.
    CellBits open, doubtful;
    Result findPath(int startX, int startY, int goalX, int goalY, PassTest passable);
    // Tidies the first dozen cells of a route: cuts loops, skips corners, straightens zig-zags.
    static void smoothPath(int startX, int startY, PathPoint*& points, int& count, PassTest passable);

    // The walked line with the trace that turns clockwise, the same with the other one, and the exits from
    // obstacles along the straight line. They are part of the saved world.
    Buf clockwise;
    Buf counterClockwise;
    Buf crossings;

private:
    void scanLine(PathPoint from, PathPoint to, const SearchGround& passable);
    void dualTrace(PathPoint from, PathPoint target, int dir, PathPoint start, const SearchGround& passable,
                   int& statusA, int& statusB);
    Result pickPartial(bool improvedA, bool improvedB, int bestA, int bestB, int indexA, int indexB,
                       PathPoint start);
    Result emptyRoute(Buf& buf, PathPoint start, PathStatus status, int distance);
    Result wholeRoute(Buf& buf, PathStatus status, int distance);
    Result overflow(PathPoint start, PathPoint goal);
    Result partialToward(PathPoint start, PathPoint goal);
    void adopt(Buf& winner);
};

} // namespace vyr::game
