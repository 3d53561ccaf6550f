/*
 * Finds a passable route between two cells of a grid and shortens its beginning. findPath() walks
 * a straight line towards the goal and, where that is blocked, runs two traces around the
 * obstacle, one clockwise and one counter-clockwise, each into its own buffer. The better trace is
 * copied over the other, so both buffers hold the same route again before the next walk.
 * scanLine() has to run first, since the traces aim for the cells it records. A result points into
 * these buffers and is overwritten by the next search; smoothPath() edits a route in place.
 */
#include "game/world/path_finder.h"

#include "game/world/angles.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

namespace vyr::game {

namespace {

// Neighbours in the order of facings: north, north-east, ... clockwise.
constexpr PathPoint kNeighbour[8] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}};
constexpr int kMostReturns = 8; // how often a trace may pass its origin
// One cycle is a straight walk plus the pair of traces around whatever stopped it.
constexpr int kMostCycles = 4000;
// Each smoothing pass looks at about this many cells from the front of the route.
constexpr int kSmoothed = 12;

enum TraceEnd { kTracing = 0, kReached = 2, kStuck = 3, kGaveUp = 4 };

// A result of 1 has to mean one of the eight neighbours, because advance() turns such a pair of
// cells into a direction.
int distance(PathPoint a, PathPoint b) {
    return cellsApart(a.x, a.y, b.x, b.y);
}

// Expects a step to a neighbour: (1, 1) gives 3. The result is an index into kNeighbour and also a
// bit number in the masks of Around. Any other step gives 0, the same as north.
int directionOf(int dx, int dy) {
    for (int i = 0; i < 8; ++i)
        if (kNeighbour[i].x == dx && kNeighbour[i].y == dy) return i;
    return 0;
}

} // namespace

// The cells that one search may enter.
class SearchGround {
public:
    SearchGround(CellBits& openCells, CellBits& doubtfulCells, PassTest test)
        : open(openCells), doubtful(doubtfulCells), passable(test) {}

    // Settles a doubtful cell on first use. Its doubtful bit is cleared whatever the test says,
    // and a pass moves it to the open cells, so a refused cell ends up in neither set and is not
    // tested again. The call is const, yet it changes the bits behind the references.
    bool operator()(int x, int y) const {
        if (open.at(x, y)) return true;
        if (!doubtful.at(x, y)) return false;
        doubtful.set(x, y, false);
        if (!passable(x, y)) return false;
        open.set(x, y, true);
        return true;
    }
    // The neighbours, a bit each.
    struct Around {
        u32 open, doubtful;
    };
    Around around(PathPoint p) const {
        // On the map, doubtful neighbours are only reported and the caller tests those it needs.
        // Off the map each neighbour is settled here one by one, hence no doubtful bits in that
        // result.
        if (open.onMap(p.x, p.y)) return {open.around(p.x, p.y), doubtful.around(p.x, p.y)};
        u32 found = 0;
        for (int i = 0; i < 8; ++i)
            found |= static_cast<u32>((*this)(p.x + kNeighbour[i].x, p.y + kNeighbour[i].y)) << i;
        return {found, 0};
    }

private:
    CellBits& open;
    CellBits& doubtful;
    PassTest passable;
};

namespace {

struct Closest {
    bool improved = false;
    int distance = 0;
    int index = 0;
    // Index just behind the last `reference` that precedes the best point. A route that begins
    // there leaves out the loops that led back to `reference`.
    int mark = 0;
};

// The first point of the buffer that comes nearest to the goal, if any is nearer than `reference`.
Closest closest(const PathFinder::Buf& buf, PathPoint reference, PathPoint goal) {
    const int from = distance(reference, goal);
    Closest best{false, from, 0, buf.mark};
    int mark = 0;
    for (int i = 0; i < buf.count; ++i) {
        if (buf.points[i] == reference) mark = i + 1;
        const int d = distance(buf.points[i], goal);
        // Only a strictly nearer point replaces the best one. With a reference 10 away and points
        // at 11, 9, 8 and 8, index 2 wins.
        if (d >= best.distance) continue;
        best.distance = d;
        best.index = i;
        best.mark = mark;
    }
    best.improved = best.distance < from;
    return best;
}

void append(PathFinder::Buf& buf, PathPoint p) {
    buf.points[buf.count++] = p;
}

// Ends a trace, whose cells follow from `first` on, beside a crossing that it passed.
TraceEnd endAt(PathPoint crossing, PathFinder::Buf& buf, int first, int mark, PathPoint start) {
    // The caller has already found `crossing` at or behind `first`, which is what ends the loop
    // below. The mark goes back to its value before the trace and moves again only for visits to
    // the start that lie in the part being kept.
    buf.mark = mark;
    int last = first;
    for (;; ++last) {
        if (buf.points[last] == start) buf.mark = last + 1;
        if (distance(buf.points[last], crossing) <= 1) break;
    }
    buf.count = last + 1;
    if (buf.count >= PathFinder::kMostPoints) return kGaveUp;
    append(buf, crossing);
    return kReached;
}

// One trace along the edge of an obstacle. It passes its origin several times before it gives up; the way of
// the first round is then repeated without looking at the cells again.
struct Trace {
    PathFinder::Buf& buf;
    int turn; // +1 clockwise, -1 counter-clockwise
    int dir;  // into kNeighbour
    PathPoint at;
    int returns = 0;
    int round = 0; // steps of a whole round, once known

    struct Visit {
        PathPoint at;
        int dir, count;
    };
    std::array<Visit, kMostReturns> visits; // of the origin

    // Picks the next cell, the first that can be entered in the sense of the turn; false when there is none.
    // The start counts as open.
    bool advance(PathPoint start, const SearchGround& ground) {
        if (round) {
            // The cell one round back is the next one. If a visit was noted at count 10 and
            // repeated at count 30, the round is 20 and the next cell is points[10], the one that
            // followed the first visit.
            at = buf.points[buf.count - round];
            return true;
        }
        auto [open, doubtful] = ground.around(at);
        if (distance(at, start) == 1) open |= 1u << directionOf(start.x - at.x, start.y - at.y);
        // The search starts one direction past `dir` and comes to `dir` itself last. Rotating the
        // mask brings `first` to the end where the zeros are counted. Clockwise with dir 2 and
        // candidates 0 and 5, first is 3, the rotated mask has bits 2 and 5, two zeros are
        // counted, and dir becomes 5.
        const int first = dir + turn;
        for (u32 candidates = open | doubtful; candidates; candidates &= ~(1u << dir)) {
            const u8 bits = static_cast<u8>(candidates);
            dir = (turn > 0 ? first + std::countr_zero(std::rotr(bits, first & 7))
                            : first - std::countl_zero(std::rotl(bits, 7 - (first & 7)))) &
                  7;
            const PathPoint next{at.x + kNeighbour[dir].x, at.y + kNeighbour[dir].y};
            // Open cells need no test; a doubtful one is settled now, and if refused, the next
            // candidate in the same order is tried.
            if (!(open >> dir & 1) && !ground(next.x, next.y)) continue;
            at = next;
            return true;
        }
        return false;
    }
    // The next search begins 90 degrees to the side of the obstacle.
    void turnToObstacle() { dir = (dir - 3 * turn) & 7; }
    // True when it has passed its origin too often.
    bool circles(PathPoint origin) {
        // Cells next to the origin count as passing it too.
        if (distance(at, origin) > 1) return false;
        if (returns == kMostReturns) return true;
        // The same cell entered in the same direction means that the trace will repeat itself, so
        // the steps in between are one round. This needs the direction of the step just made, so
        // circles() has to run before turnToObstacle().
        for (int i = 0; i < returns && !round; ++i)
            if (visits[i].at == at && visits[i].dir == dir) round = buf.count - visits[i].count;
        visits[returns++] = {at, dir, buf.count};
        return false;
    }
};

} // namespace

// Sets up an integer line that takes one step per cell of the longer axis. For 5 across and 2
// down, error starts at -1 with increments 4 and -6, and the steps are straight, diagonal,
// straight, diagonal, straight.
void PathFinder::Bresenham::init(int x0, int y0, int x1, int y1) {
    const int dx = std::abs(x1 - x0);
    const int dy = std::abs(y1 - y0);
    const int sx = x1 >= x0 ? 1 : -1;
    const int sy = y1 >= y0 ? 1 : -1;
    const int major = std::max(dx, dy);
    const int minor = std::min(dx, dy);
    straightStep = dy > dx ? PathPoint{0, sy} : PathPoint{sx, 0};
    diagonalExtra = dy > dx ? PathPoint{sx, 0} : PathPoint{0, sy};
    incStraight = 2 * minor;
    incDiagonal = 2 * (minor - major);
    error = 2 * minor - major;
}

// Has no end of its own: the line runs on past its target, so the caller must compare each cell
// with it.
PathPoint PathFinder::Bresenham::step(PathPoint p) {
    p.x += straightStep.x;
    p.y += straightStep.y;
    if (error < 0) {
        error += incStraight;
        return p;
    }
    error += incDiagonal;
    return {p.x + diagonalExtra.x, p.y + diagonalExtra.y};
}

// Records the first free cell behind each blocked stretch of the line. The two points must differ,
// as the end is checked only after a step. Crossings that no longer fit are dropped.
void PathFinder::scanLine(PathPoint from, PathPoint to, const SearchGround& passable) {
    crossings.count = 0;
    Bresenham line;
    line.init(from.x, from.y, to.x, to.y);
    const auto add = [this](PathPoint p) {
        if (crossings.count < kMostPoints) append(crossings, p);
    };
    bool blocked = false;
    for (PathPoint p = line.step(from);; p = line.step(p)) {
        if (p == to) {
            // The goal is a crossing only when the cell before it is blocked and it can itself be
            // entered.
            if (blocked && passable(p.x, p.y)) add(p);
            return;
        }
        const bool free = passable(p.x, p.y);
        if (blocked && free) add(p);
        blocked = !free;
    }
}

// Moves both traces one step at a time until either comes next to `target`, so the one that needs
// fewer steps wins. `dir` points at the blocked cell, which makes both begin their search beside
// it.
void PathFinder::dualTrace(PathPoint from, PathPoint target, int dir, PathPoint start,
                           const SearchGround& passable, int& statusA, int& statusB) {
    Trace a{.buf = clockwise, .turn = 1, .dir = dir, .at = from, .visits = {}};
    Trace b{.buf = counterClockwise, .turn = -1, .dir = dir, .at = from, .visits = {}};
    for (;;) {
        // No neighbour can be entered, which holds for both directions alike.
        if (!a.advance(start, passable) || !b.advance(start, passable)) {
            statusA = statusB = kStuck;
            return;
        }
        append(a.buf, a.at);
        if (a.buf.count >= kMostPoints) break;
        append(b.buf, b.at);
        if (b.buf.count >= kMostPoints) break;
        // Back at the start, everything walked so far is a detour, so the route begins behind this
        // point.
        if (a.at == start) a.buf.mark = a.buf.count;
        if (b.at == start) b.buf.mark = b.buf.count;
        const bool nearA = distance(a.at, target) <= 1;
        if (nearA || distance(b.at, target) <= 1) {
            // The trace that does not arrive keeps this status, and both keep it if the target
            // itself is closed. On a tie the clockwise trace wins.
            statusA = statusB = kGaveUp;
            if (!passable(target.x, target.y)) return;
            append(nearA ? a.buf : b.buf, target);
            (nearA ? statusA : statusB) = kReached;
            return;
        }
        const bool circlesA = a.circles(from);
        const bool circlesB = b.circles(from);
        if (circlesA || circlesB || (a.round && b.round)) break; // neither will see anything new
        // After a step east (2) the clockwise trace gets dir 7 and tries north (0) first; the
        // counter-clockwise one gets 5 and tries south (4) first.
        a.turnToObstacle();
        b.turnToObstacle();
    }
    statusA = statusB = kGaveUp;
}

// The pointer is valid and shows the start, but the count is 0.
PathFinder::Result PathFinder::emptyRoute(Buf& buf, PathPoint start, PathStatus status, int away) {
    buf.points[0] = start;
    return {buf.points.data(), 0, status, away};
}

PathFinder::Result PathFinder::wholeRoute(Buf& buf, PathStatus status, int away) {
    return {buf.points.data() + buf.mark, buf.count - buf.mark, status, away};
}

// Prefers the smaller distance to the goal, then the shorter route, then the counter-clockwise
// one. The indices are those of the last cell to keep, hence the + 1 on the length.
PathFinder::Result PathFinder::pickPartial(bool improvedA, bool improvedB, int bestA, int bestB, int indexA,
                                           int indexB, PathPoint start) {
    if (!improvedA && !improvedB) return emptyRoute(clockwise, start, PathStatus::Partial, 0);
    const int lengthA = indexA - clockwise.mark;
    const int lengthB = indexB - counterClockwise.mark;
    const bool b = !improvedA || (improvedB && (bestB < bestA || (bestB == bestA && lengthB <= lengthA)));
    Buf& buf = b ? counterClockwise : clockwise;
    return {buf.points.data() + buf.mark, (b ? lengthB : lengthA) + 1, PathStatus::Partial,
            b ? bestB : bestA};
}

// The marks must be set before pickPartial(), which measures the lengths from them.
PathFinder::Result PathFinder::partialToward(PathPoint start, PathPoint goal) {
    const Closest a = closest(clockwise, start, goal);
    const Closest b = closest(counterClockwise, start, goal);
    clockwise.mark = a.mark;
    counterClockwise.mark = b.mark;
    return pickPartial(a.improved, b.improved, a.distance, b.distance, a.index, b.index, start);
}

// A buffer is full: the other one's content serves, or the better of both when both are.
PathFinder::Result PathFinder::overflow(PathPoint start, PathPoint goal) {
    const bool fullA = clockwise.count >= kMostPoints;
    const bool fullB = counterClockwise.count >= kMostPoints;
    // Here and below, the route runs to the end of its buffer, while the distance is that of its
    // nearest point.
    if (fullA != fullB) {
        Buf& other = fullA ? counterClockwise : clockwise;
        const Closest best = closest(other, start, goal);
        other.mark = best.mark;
        return wholeRoute(other, PathStatus::Partial, best.distance);
    }
    const Closest a = closest(clockwise, start, goal);
    const Closest b = closest(counterClockwise, start, goal);
    clockwise.mark = a.mark;
    counterClockwise.mark = b.mark;
    if (!a.improved && !b.improved)
        return emptyRoute(counterClockwise, start, PathStatus::Partial, distance(start, goal));
    const bool useB =
        !a.improved || (b.improved && (b.distance < a.distance ||
                                       (b.distance == a.distance && b.index - b.mark <= a.index - a.mark)));
    return useB ? wholeRoute(counterClockwise, PathStatus::Partial, b.distance)
                : wholeRoute(clockwise, PathStatus::Partial, a.distance);
}

// Both buffers go on from the winner's route.
void PathFinder::adopt(Buf& winner) {
    // Cells before the mark are dropped, so the shortened route starts at index 0 in both buffers
    // and both marks can be cleared.
    const int count = winner.count - winner.mark;
    const auto first = winner.points.begin() + winner.mark;
    Buf& other = &winner == &clockwise ? counterClockwise : clockwise;
    std::copy_n(first, count, other.points.begin());
    if (winner.mark) std::copy_n(other.points.begin(), count, winner.points.begin());
    clockwise.count = counterClockwise.count = count;
    clockwise.mark = counterClockwise.mark = 0;
}

// Start and goal must differ, as scanLine() requires. The start itself is never part of the route
// unless a trace returns to it, and then the mark cuts it off.
PathFinder::Result PathFinder::findPath(int startX, int startY, int goalX, int goalY, PassTest test) {
    const SearchGround passable(open, doubtful, test);
    const PathPoint start{startX, startY};
    const PathPoint goal{goalX, goalY};
    Buf& a = clockwise;
    Buf& b = counterClockwise;
    a.count = a.mark = b.count = b.mark = 0;
    scanLine(start, goal, passable);
    PathPoint cur = start;
    int crossing = 0;

    for (int cycle = 0; cycle < kMostCycles; ++cycle) {
        // Both counts are equal at this point, so looking at one buffer is enough.
        if (a.count >= kMostPoints) return overflow(start, goal); // a trace may just have filled it
        Bresenham line;
        line.init(cur.x, cur.y, goal.x, goal.y);
        PathPoint next;
        for (;;) {
            next = line.step(cur);
            if (!passable(next.x, next.y)) break;
            append(a, next);
            append(b, next);
            cur = next;
            if (a.count >= kMostPoints || b.count >= kMostPoints) return overflow(start, goal);
            if (cur == goal)
                return wholeRoute(b.count - b.mark < a.count - a.mark ? b : a, PathStatus::Complete, 0);
        }
        // The goal itself is closed and `cur` lies beside it, so no trace could get nearer.
        if (next == goal) return partialToward(start, goal);

        PathPoint target = crossing < crossings.count ? crossings.points[crossing] : goal;
        const int dir = directionOf(next.x - cur.x, next.y - cur.y);
        // dualTrace() moves counts and marks. The old values tell where the new cells begin and
        // let a trace be cut back.
        const int countA = a.count, countB = b.count, markA = a.mark, markB = b.mark;
        int statusA = kTracing, statusB = kTracing;
        dualTrace(cur, target, dir, start, passable, statusA, statusB);

        int reached = crossing;
        if (statusA == kGaveUp && statusB == kGaveUp) {
            // Did a trace pass over a crossing farther along the line? Then its way ends there.
            const auto passed = [](const Buf& buf, int from, PathPoint p) {
                return std::find(buf.points.begin() + from, buf.points.begin() + buf.count, p) !=
                       buf.points.begin() + buf.count;
            };
            bool found = false;
            // Starts behind the current crossing, which was the target that both traces just
            // failed to reach.
            for (int k = crossing + 1; k < crossings.count && !found; ++k) {
                const PathPoint later = crossings.points[k];
                const bool inA = passed(a, countA, later);
                const bool inB = passed(b, countB, later);
                if (!inA && !inB) continue;
                found = true;
                reached = k;
                target = later;
                if (inA) statusA = endAt(target, a, countA, markA, start);
                if (inB) statusB = endAt(target, b, countB, markB, start);
            }
            if (!found) {
                // Go on from the point of either trace that came nearest to the goal.
                a.mark = markA;
                b.mark = markB;
                const Closest bestA = closest(a, cur, goal);
                const Closest bestB = closest(b, cur, goal);
                // Neither trace got nearer than `cur`, so the route is the one that leads to
                // `cur`.
                if (!bestA.improved && !bestB.improved) return partialToward(start, cur);
                const bool useB = bestB.distance < bestA.distance ||
                                  (bestB.distance == bestA.distance && bestB.index < bestA.index);
                Buf& winner = useB ? b : a;
                winner.count = (useB ? bestB.index : bestA.index) + 1;
                // The nearest point may lie before the mark; this keeps at least that one cell in
                // the route.
                winner.mark = std::min(winner.mark, winner.count - 1);
                cur = winner.points[winner.count - 1];
                adopt(winner);
                if (cur == goal) return wholeRoute(a, PathStatus::Complete, 0);
                continue;
            }
        }
        if (statusA == kReached || statusB == kReached) {
            // Crossings up to the one reached are done with, including any that were skipped.
            crossing = reached + 1;
            cur = target;
            const bool useB =
                statusA != kReached || (statusB == kReached && b.count - b.mark < a.count - a.mark);
            adopt(useB ? b : a);
            if (cur == goal) return wholeRoute(a, PathStatus::Complete, 0);
            continue;
        }
        if (statusA == kStuck && statusB == kStuck) {
            const Closest best = closest(a, start, goal);
            a.mark = best.mark;
            return emptyRoute(b, start, PathStatus::BoxedIn, best.distance);
        }
        break;
    }
    return emptyRoute(a, start, PathStatus::Partial, 0);
}

// Advances `points` and lowers `count` within the caller's buffer. It uses the plain test and not
// SearchGround, so no open or doubtful bits change here.
void PathFinder::smoothPath(int startX, int startY, PathPoint*& points, int& count, PassTest passable) {
    const PathPoint start{startX, startY};
    const auto erase = [&](int first, int last) { // removes the cells first .. last - 1
        std::copy(points + last, points + count, points + first);
        count -= last - first;
    };
    for (bool changed = true; changed && count >= 2;) {
        changed = false;
        PathPoint* const end = points + count;
        // The route comes back to its first cell, so everything before the return is a loop and is
        // skipped by moving the pointer.
        if (PathPoint* again = std::find(points + 1, end, points[0]); again != end) {
            count -= static_cast<int>(again - points);
            points = again;
            changed = true;
            continue;
        }
        for (int i = 1; i < kSmoothed && i + 1 < count; ++i) {
            const PathPoint* again = std::find(points + i + 1, end, points[i]);
            if (again == end) continue;
            // Cuts out a loop: A B C D B E becomes A B E. The scan must then restart, because
            // `end` no longer matches the count.
            erase(i, static_cast<int>(again - points));
            changed = true;
            break;
        }
    }
    // Moves the cell between two others that lie two apart into their row or column.
    const auto straighten = [&](PathPoint first, PathPoint& middle, PathPoint last) {
        // With (4, 7), (5, 6), (6, 7) the middle cell becomes (5, 7), if that can be entered.
        if (first.y == last.y && std::abs(last.x - first.x) == 2 && middle.y != first.y) {
            const int x = first.x + (middle.x > first.x ? 1 : middle.x < first.x ? -1 : 0);
            if (!passable(x, first.y)) return false;
            middle = {x, first.y};
            return true;
        }
        if (first.x == last.x && std::abs(last.y - first.y) == 2 && middle.x != first.x) {
            const int y = first.y + (middle.y > first.y ? 1 : middle.y < first.y ? -1 : 0);
            if (!passable(first.x, y)) return false;
            middle = {first.x, y};
            return true;
        }
        return false;
    };
    for (bool changed = true; changed;) {
        changed = false;
        // The second cell can be reached from the start directly, so the first is not needed.
        if (count >= 3 && distance(points[1], start) <= 1) {
            ++points;
            --count;
            changed = true;
        }
        for (int j = 0, compared = 0; compared < kSmoothed && j + 2 < count; ++compared) {
            if (distance(points[j], points[j + 2]) > 1) {
                ++j;
                continue;
            }
            // j stays where it is, since its cell may now be next to the one after that as well.
            erase(j + 1, j + 2);
            changed = true;
        }
        // The start is not in the route, so it stands in as the cell before points[0]. A moved
        // cell can open new shortcuts, which is why any change brings another pass.
        if (count >= 2 && straighten(start, points[0], points[1])) changed = true;
        for (int i = 1; i <= kSmoothed && i + 1 < count; ++i)
            if (straighten(points[i - 1], points[i], points[i + 1])) changed = true;
    }
}

} // namespace vyr::game
