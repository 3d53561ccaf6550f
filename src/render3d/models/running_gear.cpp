/*
 * Groups the triangle corners of a vehicle into connected islands, takes round islands near the
 * ground as wheels and closed rings of like islands as tracks, and gives their vertices the
 * numbers by which they move. Planner holds the shared state: findIslands fills the islands, and
 * the finders mark what belongs to a wheel so that the track search passes it by. This makes the
 * order in plan() binding: wheels, then what sits in them, then tracks. Results gather in gear_,
 * which plan() moves out, so one Planner serves for one call.
 */
#include "render3d/models/running_gear.h"

#include "render3d/models/mesh_islands.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace vyr::render3d {

using formats::MeshPart;
using formats::MeshVertex;
using formats::Vec3;
using Kind = DriveAttr::Kind;

namespace {

// Keeps vertex and island numbers far below 32 bits, so none can equal kNone in findIslands.
constexpr std::size_t kMostVertices = 4'000'000;
constexpr std::size_t kFewestLinks = 8;
// Far more than any vehicle has. All wheels are compared with all islands, and all links with each other.
constexpr std::size_t kMostWheels = 64, kMostLinks = 4096, kLongestRow = 1024;

// Vertices that hang together.
struct Island {
    Box box{};
    // A mean over the listed corners, not over distinct points: a corner shared by six triangles
    // counts six times.
    Vec3 centroid{};
    float radius = 0; // from the centroid, seen from the side
    std::vector<std::uint32_t> vertices{};
    // The finders leave such an island alone, though it still counts towards lowest_ and highest_.
    bool excluded = false;
    bool onWheel = false;
};

struct Wheel {
    float y = 0, z = 0, radius = 0;
    std::size_t island = 0;
};

float sideDistance(Vec3 p, float y, float z) {
    return std::hypot(p.y - y, p.z - z);
}

class Planner {
public:
    Planner(std::span<const MeshPart* const> parts, std::span<const std::uint8_t> nodeFlags);
    DriveGear plan();

private:
    void findIslands(std::span<const std::uint8_t> nodeFlags);
    void findWheels();
    void addCompanions();
    void findTracks();
    void findLoop(const std::vector<std::size_t>& chain);
    void drive(const Island& island, Kind kind, std::array<float, 4> param, float lateral);
    float reach(const Island& island, float y, float z) const;

    std::span<const MeshPart* const> parts_;
    // Pointers into the caller's parts, in part order with null parts left out. A place in this
    // list is the vertex number that islands store, so the parts must stay unchanged while the
    // Planner lives.
    std::vector<const MeshVertex*> vertices_{}; // of all parts
    std::vector<Island> islands_{};
    std::vector<Wheel> wheels_{};
    float lowest_ = 0, highest_ = 0;
    DriveGear gear_{};
};

Planner::Planner(std::span<const MeshPart* const> parts, std::span<const std::uint8_t> nodeFlags)
    : parts_(parts) {
    // Done before the early return, so the result has an entry for each part even when nothing is
    // found.
    gear_.attrs.resize(parts.size());
    std::size_t count = 0;
    for (const MeshPart* part : parts) count += part ? part->vertices.size() : 0;
    // Leaves vertices_ empty, which plan() takes as the sign to stop.
    if (count < 3 || count > kMostVertices) return;
    vertices_.reserve(count);
    for (const MeshPart* part : parts)
        if (part)
            for (const MeshVertex& vertex : part->vertices) vertices_.push_back(&vertex);
    findIslands(nodeFlags);
}

void Planner::findIslands(std::span<const std::uint8_t> nodeFlags) {
    // Each triangle lists its own corners, so without welding by position every triangle would be
    // an island by itself. The welder sees the vertices of all parts together, so an island may
    // span several parts.
    Union corners(vertices_.size());
    Welder welder(vertices_.size());
    for (std::uint32_t i = 0; i < vertices_.size(); ++i)
        corners.join(welder.weld(vertices_[i]->position, i), i);
    std::uint32_t first = 0;
    for (const MeshPart* part : parts_) {
        if (!part) continue;
        const auto size = static_cast<std::uint32_t>(part->vertices.size());
        for (std::uint32_t i = 0; i + 2 < size; i += 3) {
            corners.join(first + i, first + i + 1);
            corners.join(first + i, first + i + 2);
        }
        // Adds the whole size, including one or two corners left over after the last full
        // triangle; otherwise the numbers of the next part would shift.
        first += size;
    }

    constexpr std::uint32_t kNone = 0xffffffff;
    std::vector<std::uint32_t> islandOf(vertices_.size(), kNone);
    for (std::uint32_t i = 0; i < vertices_.size(); ++i) {
        // A root's first vertex opens a new island, so islands are numbered by their earliest
        // vertex.
        std::uint32_t& number = islandOf[corners.root(i)];
        if (number == kNone) {
            number = static_cast<std::uint32_t>(islands_.size());
            islands_.emplace_back();
        }
        Island& island = islands_[number];
        island.vertices.push_back(i);
        island.box.add(vertices_[i]->position);
        island.centroid = island.centroid + vertices_[i]->position;
    }
    // What a skeleton's node moves by itself, or several nodes move, is no wheel.
    const auto node = [&](std::uint32_t i) {
        // Looks at the first joint alone; a first weight of 0 means bound to no node, given as -1.
        return vertices_[i]->weights[0] != 0 ? static_cast<int>(vertices_[i]->joints[0]) : -1;
    };
    lowest_ = 1e30f;
    highest_ = -1e30f;
    for (Island& island : islands_) {
        island.centroid = island.centroid * (1 / static_cast<float>(island.vertices.size()));
        island.radius = reach(island, island.centroid.y, island.centroid.z);
        const int bound = node(island.vertices.front());
        island.excluded =
            (bound >= 0 && static_cast<std::size_t>(bound) < nodeFlags.size() &&
             nodeFlags[static_cast<std::size_t>(bound)]) ||
            std::ranges::any_of(island.vertices, [&](std::uint32_t i) { return node(i) != bound; });
        lowest_ = std::min(lowest_, island.box.low.y);
        highest_ = std::max(highest_, island.box.high.y);
    }
}

// How far the island reaches from an axle.
float Planner::reach(const Island& island, float y, float z) const {
    float farthest = 0;
    for (const std::uint32_t i : island.vertices)
        farthest = std::max(farthest, sideDistance(vertices_[i]->position, y, z));
    return farthest;
}

void Planner::drive(const Island& island, Kind kind, std::array<float, 4> param, float lateral) {
    // Fixed point with 1/256 steps: 1.5 gives 129.5 * 256 = 33152, stored as 129 and 128. Places
    // outside -128 to just under 128 are clamped to the ends.
    const auto code = std::clamp(std::lround((static_cast<double>(lateral) + 128) * 256), 0l, 65535l);
    const DriveAttr attr{param, kind, static_cast<std::uint8_t>(code >> 8), static_cast<std::uint8_t>(code)};
    for (const std::uint32_t vertex : island.vertices) {
        // Turns the number within all parts back into a part and a place in it, by taking off the
        // size of each part passed. Null parts count as 0, as they did when vertices_ was filled.
        std::size_t part = 0, at = vertex;
        for (;; ++part) {
            const std::size_t size = parts_[part] ? parts_[part]->vertices.size() : 0;
            if (at < size) break;
            at -= size;
        }
        // Filled on first use, so parts without gear keep an empty list.
        if (gear_.attrs[part].empty()) gear_.attrs[part].resize(parts_[part]->vertices.size());
        gear_.attrs[part][at] = attr;
    }
}

// Round islands that reach the ground.
void Planner::findWheels() {
    for (std::size_t i = 0; i < islands_.size(); ++i) {
        const Island& island = islands_[i];
        const Vec3 size = island.box.high - island.box.low, middle = island.box.middle();
        // Half the mean of height and length. The reach test below is what tells round from
        // square: a square of side 2 has radius 1, but its corners lie 1.41 from the middle,
        // beyond the 1.1 allowed.
        const float radius = (size.y + size.z) / 4;
        if (island.excluded || radius < 0.8f || std::abs(size.y - size.z) > 0.1f * std::max(size.y, size.z) ||
            size.x > 2.5f * radius || island.box.low.y - lowest_ > 0.25f * radius + 0.5f ||
            reach(island, middle.y, middle.z) > 1.1f * radius)
            continue;
        wheels_.push_back({middle.y, middle.z, radius, i});
    }
    // Must come before the islands are marked, so that with too many wheels none is marked and the
    // islands stay open to the track search.
    if (wheels_.size() > kMostWheels) wheels_.clear();
    // Largest first, since addCompanions gives an island to the first wheel that holds it. Of
    // nested wheels that is the outer one.
    std::ranges::stable_sort(wheels_, std::ranges::greater{}, &Wheel::radius);
    for (const Wheel& wheel : wheels_) islands_[wheel.island].onWheel = true;
    gear_.wheels = static_cast<std::int32_t>(wheels_.size());
}

// Hubs and whatever else sits in a wheel turn with it.
void Planner::addCompanions() {
    const auto turn = [&](const Wheel& wheel, const Island& island) {
        // The lateral place is the wheel's even for a hub that sits further in or out, so both
        // turn by the same distance.
        const Box& box = islands_[wheel.island].box;
        drive(island, Kind::Wheel, {wheel.y, wheel.z, wheel.radius, 0}, (box.low.x + box.high.x) / 2);
    };
    for (const Wheel& wheel : wheels_) {
        const Box& box = islands_[wheel.island].box;
        turn(wheel, islands_[wheel.island]);
        gear_.contacts.push_back(
            {box.low.x, box.high.x, wheel.z - wheel.radius, wheel.z + wheel.radius, false});
    }
    for (Island& island : islands_) {
        if (island.excluded || island.onWheel) continue;
        const float x = island.box.middle().x;
        for (const Wheel& wheel : wheels_) {
            const Box& tyre = islands_[wheel.island].box;
            const float aside = 0.3f * wheel.radius, around = 1.04f * wheel.radius;
            // The box tests come first because reach walks over each vertex of the island. An
            // island may stick out sideways by 0.3 of the radius, but around the axle by only
            // 0.04.
            if (x < tyre.low.x || x > tyre.high.x || island.box.low.x < tyre.low.x - aside ||
                island.box.high.x > tyre.high.x + aside || island.box.low.y < wheel.y - around ||
                island.box.high.y > wheel.y + around || island.box.low.z < wheel.z - around ||
                island.box.high.z > wheel.z + around || reach(island, wheel.y, wheel.z) > around)
                continue;
            turn(wheel, island);
            island.onWheel = true;
            break;
        }
    }
}

// Tracks are rings of many small islands that are all alike.
void Planner::findTracks() {
    const float height = highest_ - lowest_;
    std::vector<std::size_t> candidates;
    for (std::size_t i = 0; i < islands_.size(); ++i) {
        const Island& island = islands_[i];
        if (!island.excluded && !island.onWheel && island.vertices.size() >= 6 && island.radius > 0.05f &&
            island.radius < 0.12f * height)
            candidates.push_back(i);
    }
    if (candidates.size() > kMostLinks) return;
    // The search for a row below relies on this order: the first links of the rows then ascend in
    // x as well.
    std::ranges::stable_sort(candidates, {}, [&](std::size_t i) { return islands_[i].box.low.x; });

    std::vector<std::vector<std::size_t>> rows; // of links at the same place across the vehicle
    for (const std::size_t candidate : candidates) {
        const Island& link = islands_[candidate];
        bool found = false;
        // Goes back from the newest row and stops once a row starts more than 0.5 to the left, as
        // older rows start no further right. A link is compared with the row's first link, so
        // small differences cannot add up along a row.
        for (std::size_t r = rows.size(); r-- > 0 && !found;) {
            const Island& first = islands_[rows[r].front()];
            if (link.box.low.x - 0.5f > first.box.low.x) break;
            found = std::abs(first.box.low.x - link.box.low.x) <= 0.08f &&
                    std::abs(first.box.high.x - link.box.high.x) <= 0.08f &&
                    std::abs(first.radius - link.radius) <= 0.15f * std::max(first.radius, link.radius);
            if (found) rows[r].push_back(candidate);
        }
        if (!found) rows.push_back({candidate});
    }

    const auto distance = [&](std::size_t a, std::size_t b) {
        const Vec3 to = islands_[b].centroid;
        return sideDistance(islands_[a].centroid, to.y, to.z);
    };
    for (const std::vector<std::size_t>& row : rows) {
        if (row.size() < kFewestLinks || row.size() > kLongestRow) continue;
        std::vector<float> nearest;
        for (const std::size_t a : row) {
            float least = 1e30f;
            for (const std::size_t b : row)
                if (a != b) least = std::min(least, distance(a, b));
            nearest.push_back(least);
        }
        std::ranges::sort(nearest);
        // Four times the median distance to the nearest neighbour: links 0.5 apart join across
        // gaps below 2. A row can thus fall into several chains, such as two tracks one behind the
        // other. If most links coincide the median is 0 and nothing joins.
        const float reachable = 4 * nearest[nearest.size() / 2];
        std::vector<char> taken(row.size());
        for (std::size_t start = 0; start < row.size(); ++start) {
            if (taken[start]) continue;
            taken[start] = 1;
            std::vector<std::size_t> places{start};
            // Runs by index because places grows inside the loop: each link found is searched from
            // in its turn.
            for (std::size_t k = 0; k < places.size(); ++k)
                for (std::size_t other = 0; other < row.size(); ++other)
                    if (!taken[other] && distance(row[places[k]], row[other]) < reachable) {
                        taken[other] = 1;
                        places.push_back(other);
                    }
            if (places.size() < kFewestLinks) continue;
            // Back to the order of the row, so the chain does not depend on the order in which
            // links were reached.
            std::ranges::sort(places);
            std::vector<std::size_t> chain;
            for (const std::size_t place : places) chain.push_back(row[place]);
            findLoop(chain);
        }
    }
}

// Orders the links of a chain by angle, checks that they form a closed, even ring close to the
// ground, and gives each link the step that brings it to the next one's place. Needs a chain that
// is not empty; findTracks passes at least kFewestLinks.
void Planner::findLoop(const std::vector<std::size_t>& chain) {
    const std::size_t count = chain.size();
    Vec3 mean{};
    Box centres;
    for (const std::size_t link : chain) {
        mean = mean + islands_[link].centroid;
        centres.add(islands_[link].centroid);
    }
    mean = mean * (1 / static_cast<float>(count));

    std::vector<std::size_t> ring = chain; // round the mean
    // The angle starts at up and grows towards larger z. Descending, the ring climbs on the side
    // of larger z, runs along the top towards smaller z and comes down there.
    std::ranges::stable_sort(ring, std::ranges::greater{}, [&](std::size_t link) {
        const Vec3 at = islands_[link].centroid;
        return std::atan2(at.z - mean.z, at.y - mean.y);
    });
    const auto at = [&](std::size_t i) { return islands_[ring[i % count]].centroid; };
    std::vector<float> gaps;
    for (std::size_t i = 0; i < count; ++i) gaps.push_back(sideDistance(at(i), at(i + 1).y, at(i + 1).z));
    std::vector<float> sorted = gaps;
    std::ranges::sort(sorted);
    // The median, so a few holes do not disturb it. With a pitch of 0.5, a gap above 0.9 is a
    // hole, and gaps from 0.3 to 0.75 are regular.
    const float pitch = sorted[count / 2];
    const auto large = [&](std::size_t i) { return gaps[i % count] > 1.8f * pitch; };
    std::size_t largeGaps = 0, regular = 0;
    for (const float gap : gaps) {
        largeGaps += gap > 1.8f * pitch;
        regular += gap >= 0.6f * pitch && gap <= 1.5f * pitch;
    }
    const Vec3 size = centres.high - centres.low;
    if (pitch < 0.05f || largeGaps >= 5 || static_cast<float>(regular) < 0.75f * static_cast<float>(count) ||
        size.y < 3 * pitch || size.z < 3 * pitch || centres.low.y - lowest_ > 0.35f * size.y + 1)
        return;

    // Which way the ring runs at a link; a neighbour beyond a large gap is none.
    const auto tangent = [&](std::size_t i) {
        // The difference of both neighbours, with the link itself standing in where a hole lies.
        // Adding count - 1 steps back by one without going below zero.
        return at(large(i) ? i : i + 1) - at(large(i + count - 1) ? i : i + count - 1);
    };
    const auto sideLength = [](Vec3 v) { return std::hypot(v.y, v.z); };
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    for (std::size_t i = 0; i < count; ++i) {
        if (large(i) && large(i + count - 1)) continue;
        const Vec3 along = tangent(i);
        const float length = sideLength(along);
        if (length <= 1e-6f) continue;
        const Island& link = islands_[ring[i]];
        ++gear_.links;
        // No next link to aim at, so this one slides straight on by one pitch along its own
        // direction.
        if (large(i)) {
            drive(link, Kind::SlidingLink, {along.y / length * pitch, along.z / length * pitch, 0, pitch},
                  mean.x);
            continue;
        }
        Vec3 next = tangent((i + 1) % count);
        if (sideLength(next) <= 1e-6f) next = along;
        float angle = std::atan2(next.z, next.y) - std::atan2(along.z, along.y);
        // Brings the difference back into half a turn either way: 3.5 becomes about -2.78.
        // Otherwise a link could go the long way round.
        if (angle > kTurn / 2) angle -= kTurn;
        if (angle <= -kTurn / 2) angle += kTurn;
        const Vec3 p = at(i), q = at(i + 1);
        // On a nearly straight run the pivot would lie very far off and 2 - 2 * c would come close
        // to 0, so the link slides instead.
        if (std::abs(angle) < 0.02f) {
            drive(link, Kind::SlidingLink, {q.y - p.y, q.z - p.z, 0, pitch}, mean.x);
            continue;
        }
        // The point about which that turn brings the link to the next one's place.
        const float c = std::cos(angle), s = std::sin(angle);
        // Solves q = pivot + R(p - pivot), where u and v are q - R p. For a quarter turn from (2,
        // 1) to (1, 2), u is 2 and v is 0, which gives the pivot (1, 1).
        const float u = q.y - (c * p.y - s * p.z), v = q.z - (s * p.y + c * p.z);
        drive(link, Kind::TurningLink,
              {((1 - c) * u - s * v) / (2 - 2 * c), (s * u + (1 - c) * v) / (2 - 2 * c), angle, pitch},
              mean.x);
    }
    ++gear_.loops;
    const Box& first = islands_[chain.front()].box;
    gear_.contacts.push_back({first.low.x, first.high.x, centres.low.z, centres.high.z, true});
}

DriveGear Planner::plan() {
    // The limits stay equal for a model without height, where the sizes below would mean nothing.
    if (vertices_.empty() || highest_ <= lowest_) return std::move(gear_);
    findWheels();
    addCompanions();
    findTracks();
    return std::move(gear_);
}

} // namespace

DriveGear planDriveGear(std::span<const MeshPart* const> parts, std::span<const std::uint8_t> nodeFlags) {
    return Planner(parts, nodeFlags).plan();
}

} // namespace vyr::render3d
