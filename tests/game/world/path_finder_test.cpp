/*
 * Checks the path finder on small drawn mazes and on large random ones. A Maze does all its work
 * in its constructor: it reads the drawing, fills the finder's two bit maps, searches and smooths,
 * and the tests then look only at the result. The last test drives a finder directly and looks at
 * the size of its two wall traces instead of the route.
 */
#include "game/world/path_finder.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <string>
#include <vector>

using namespace vyr::game;

namespace {

// '#' is blocked, 'S' the start, 'G' the goal.
struct Maze {
    std::vector<std::string> rows;
    PathPoint start, goal;
    std::unique_ptr<PathFinder> finder = std::make_unique<PathFinder>();
    PathFinder::Result result;

    explicit Maze(std::vector<std::string> lines) : rows(std::move(lines)) {
        for (int y = 0; y < static_cast<int>(rows.size()); ++y)
            for (int x = 0; x < static_cast<int>(rows[y].size()); ++x) {
                if (rows[y][x] == 'S') start = {x, y};
                if (rows[y][x] == 'G') goal = {x, y};
            }
        const auto test = [this](int x, int y) { return free(x, y); };
        const int width = static_cast<int>(rows[0].size()), height = static_cast<int>(rows.size());
        finder->open.resize(width, height);
        finder->doubtful.resize(width, height);
        // Both ways of saying that a cell is open.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                ((x + y) % 3 ? finder->open : finder->doubtful).set(x, y, free(x, y) || (x + y) % 3 == 0);
        // Where x + y is divisible by three, a cell is marked doubtful whether free or blocked,
        // and its open bit is not set. A finder that took doubtful for open would walk through
        // walls there, so it has to ask the callback. Smoothing then works on the same points, so
        // walkable() judges the smoothed route.
        result = finder->findPath(start.x, start.y, goal.x, goal.y, test);
        PathFinder::smoothPath(start.x, start.y, result.points, result.count, test);
    }
    // Cells outside the drawing, or past the end of a shorter row, count as blocked, so the search
    // may ask about any coordinates.
    bool free(int x, int y) const {
        return y >= 0 && y < static_cast<int>(rows.size()) && x >= 0 &&
               x < static_cast<int>(rows[y].size()) && rows[y][x] != '#';
    }
    // Every step goes to a free neighbour of the one before.
    bool walkable() const {
        PathPoint at = start;
        for (int i = 0; i < result.count; ++i) {
            const PathPoint p = result.points[i];
            if (std::abs(p.x - at.x) > 1 || std::abs(p.y - at.y) > 1 || !free(p.x, p.y)) return false;
            at = p;
        }
        return true;
    }
};

TEST(PathFinder, GoesStraightOverOpenGround) {
    const Maze maze({"..........", ".S......G.", ".........."});
    EXPECT_EQ(maze.result.status, PathStatus::Complete);
    // The points leave out the start but include the goal: from x = 1 to x = 8 makes seven.
    EXPECT_EQ(maze.result.count, 7);
    EXPECT_TRUE(maze.walkable());
}

TEST(PathFinder, GoesRoundAWallAndThroughAGap) {
    // The first wall can be passed at either end and the second only at the bottom. In the third
    // maze the route must go under the first wall in row 4, then up through the gap in row 3.
    for (const std::vector<std::string>& rows :
         {std::vector<std::string>{"............", "....#.......", ".S..#.....G.", "....#.......",
                                   "............"},
          std::vector<std::string>{"....#.......", "....#.......", ".S..#.....G.", "....#.......",
                                   "............"},
          std::vector<std::string>{".S..#..#..G.", "....#..#....", "....#..#....", "....#.......",
                                   ".......#...."}}) {
        const Maze maze(rows);
        EXPECT_EQ(maze.result.status, PathStatus::Complete) << rows[2];
        EXPECT_TRUE(maze.walkable());
        EXPECT_EQ(maze.result.points[maze.result.count - 1], maze.goal);
    }
}

TEST(PathFinder, StopsBeforeAClosedRing) {
    const Maze maze({"..........", ".....###..", ".S...#G#..", ".....###..", ".........."});
    EXPECT_EQ(maze.result.status, PathStatus::Partial);
    ASSERT_GT(maze.result.count, 0);
    EXPECT_TRUE(maze.walkable());
    const PathPoint last = maze.result.points[maze.result.count - 1];
    // The ring fills all the cells next to the goal at (6, 2), so a distance of two is as near as
    // a route can end.
    EXPECT_LE(std::max(std::abs(last.x - maze.goal.x), std::abs(last.y - maze.goal.y)), 2);
}

TEST(PathFinder, SaysWhenItIsBoxedIn) {
    const Maze maze({"###.......", "#S#.....G.", "###......."});
    EXPECT_EQ(maze.result.status, PathStatus::BoxedIn);
    EXPECT_EQ(maze.result.count, 0);
}

// Searches in mazes run into the limit of the points they may keep, by walking and by tracing walls.
TEST(PathFinder, KeepsWithinItsBuffersInAMaze) {
    constexpr int kSize = 99;
    const auto finder = std::make_unique<PathFinder>();
    for (unsigned seed = 1; seed <= 15; ++seed) {
        std::minstd_rand random(seed);
        const auto pick = [&](int below) {
            return static_cast<int>(random() % static_cast<unsigned>(below));
        };
        // The carving below tells closed cells by their unset bits, so resize has to clear them
        // even though the size is the same for each seed.
        finder->open.resize(kSize, kSize);
        finder->doubtful.resize(kSize, kSize);
        const auto open = [&](int x, int y) { finder->open.set(x, y, true); };
        std::vector<PathPoint> way{{1, 1}};
        open(1, 1);
        // Carves depth first: rooms lie on odd coordinates, 49 each way, and the walk steps to a
        // random closed room two cells off, or back when there is none. It ends when all rooms are
        // joined, with just one way between any two. The outermost cells stay closed.
        while (!way.empty()) {
            const auto [x, y] = way.back();
            std::vector<PathPoint> next;
            for (const auto [dx, dy] : {PathPoint{2, 0}, {-2, 0}, {0, 2}, {0, -2}})
                if (x + dx > 0 && y + dy > 0 && x + dx < kSize && y + dy < kSize &&
                    !finder->open.at(x + dx, y + dy))
                    next.push_back({x + dx, y + dy});
            if (next.empty()) {
                way.pop_back();
                continue;
            }
            const PathPoint to = next[static_cast<std::size_t>(pick(static_cast<int>(next.size())))];
            // The cell halfway between is the wall to break through: from x = 1 to x = 3 that is x
            // = 2.
            open((x + to.x) / 2, (y + to.y) / 2);
            open(to.x, to.y);
            way.push_back(to);
        }
        // Extra openings make loops and loose pieces of wall: none for seed 10, up to 540 for seed
        // 9.
        for (int i = 0; i < 60 * static_cast<int>(seed % 10); ++i)
            open(1 + pick(kSize - 2), 1 + pick(kSize - 2));
        for (int i = 0; i < 400; ++i) {
            const int x = 1 + 2 * pick(49), y = 1 + 2 * pick(49);
            const int goalX = 1 + 2 * pick(49), goalY = 1 + 2 * pick(49);
            if (x == goalX && y == goalY) continue;
            // No cell is marked doubtful here, so the open bits alone describe the maze and the
            // callback can refuse everything.
            finder->findPath(x, y, goalX, goalY, [](int, int) { return false; });
            ASSERT_LE(std::max(finder->clockwise.count, finder->counterClockwise.count),
                      PathFinder::kMostPoints + 1);
        }
    }
}

} // namespace
