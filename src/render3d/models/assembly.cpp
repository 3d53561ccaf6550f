/*
 * Plans how a model puts itself together from parts that arrive one after another. planAssembly
 * welds triangles into connected pieces, gathers these around large seeds and merges them down to
 * a handful of parts; a model that yields fewer than two is cut by height instead. Classifier
 * gives each part a motion and a sort key, and scheduleParts then sets the times, relying on that
 * sorted order. The triangles' part numbers are translated last, to match it. assemblyPartAt and
 * assemblyVertexAttrs work on the finished plan.
 */
#include "render3d/models/assembly.h"

#include "render3d/models/mesh_islands.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <span>

namespace vyr::render3d {

using formats::MeshVertex;
using formats::Vec3;
using Motion = AssemblyPart::Motion;

namespace {

constexpr std::size_t kMostTriangles = 524'280;
constexpr std::size_t kMostSeeds = 512; // of parts; buildings have some dozens
constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;

// Triangles that belong together, on their way to become a part.
struct Group {
    Box box{};
    std::int32_t triangles = 0;
    // A merged group is only marked dead and keeps its place, so that the indices in `groupOf`
    // stay valid.
    bool alive = true;
};

struct Split {
    std::vector<Box> parts{};
    std::vector<std::uint16_t> triangleParts{};
    bool layers = false;
};

// The triangles that hang together, with the number of the piece of each.
std::vector<Group> connectedPieces(std::span<const MeshVertex> vertices,
                                   std::vector<std::uint32_t>& pieceOf) {
    const std::size_t triangles = vertices.size() / 3;
    Union corners(vertices.size());
    Welder welder(triangles * 2);
    std::vector<std::uint32_t> welded(vertices.size());
    // The vertices come as loose triples without shared indices, so triangles can only be found to
    // touch by the positions of their corners.
    for (std::uint32_t i = 0; i < vertices.size(); ++i) welded[i] = welder.weld(vertices[i].position, i);
    for (std::size_t t = 0; t < triangles; ++t) {
        corners.join(welded[3 * t], welded[3 * t + 1]);
        corners.join(welded[3 * t], welded[3 * t + 2]);
    }
    std::vector<Group> pieces;
    constexpr std::uint32_t kNone = 0xffffffff;
    std::vector<std::uint32_t> numberOf(vertices.size(), kNone);
    pieceOf.resize(triangles);
    for (std::size_t t = 0; t < triangles; ++t) {
        // Pieces are numbered by their first triangle in the mesh, and a root without a number
        // opens a new piece. All three corners are joined by now, so asking for the first one is
        // enough.
        std::uint32_t& number = numberOf[corners.root(welded[3 * t])];
        if (number == kNone) {
            number = static_cast<std::uint32_t>(pieces.size());
            pieces.emplace_back();
        }
        pieceOf[t] = number;
        ++pieces[number].triangles;
        for (std::size_t k = 0; k < 3; ++k) pieces[number].box.add(vertices[3 * t + k].position);
    }
    return pieces;
}

// Large pieces are seeds; the others join the seed that they sit in or stand nearest to. `groupOf` gets each
// piece's group.
std::vector<Group> growGroups(const std::vector<Group>& pieces, float modelDiagonal,
                              std::vector<std::uint32_t>& groupOf) {
    std::vector<std::uint32_t> order(pieces.size());
    std::iota(order.begin(), order.end(), 0u);
    std::ranges::stable_sort(order, std::ranges::greater{},
                             [&](std::uint32_t piece) { return pieces[piece].box.diagonal(); });
    // A seed needs 7% of the model's diagonal, but at least 3 units: a diagonal of 100 asks for 7,
    // one of 30 for 3 instead of 2.1.
    const float threshold = std::max(0.07f * std::max(1.0f, modelDiagonal), 3.0f);
    std::vector<std::uint32_t> seeds;
    for (const std::uint32_t piece : order)
        if (pieces[piece].box.diagonal() >= threshold && pieces[piece].triangles >= 8 &&
            seeds.size() < kMostSeeds)
            seeds.push_back(piece);
    // A model of nothing but small pieces still needs one group, so its largest piece becomes the
    // seed. This requires at least one piece, which planAssembly ensures by turning away empty
    // models.
    if (seeds.empty()) seeds.push_back(order.front());

    std::vector<Group> groups;
    constexpr std::uint32_t kNone = 0xffffffff;
    groupOf.assign(pieces.size(), kNone);
    std::vector<float> diagonals;
    for (const std::uint32_t seed : seeds) {
        groupOf[seed] = static_cast<std::uint32_t>(groups.size());
        groups.push_back(pieces[seed]);
        diagonals.push_back(pieces[seed].box.diagonal());
    }
    for (const std::uint32_t piece : order) {
        if (groupOf[piece] != kNone) continue;
        const Box& box = pieces[piece].box;
        const Vec3 middle = box.middle();
        std::uint32_t best = kNone;
        // Of the seeds whose box holds the piece's middle, the smallest wins, so a detail joins
        // the chimney it sits in and not the hall around both. The seeds' own boxes are compared,
        // not the growing groups, so earlier joins don't sway later ones.
        for (std::uint32_t s = 0; s < seeds.size(); ++s)
            if (pieces[seeds[s]].box.holds(middle, 1) && (best == kNone || diagonals[s] < diagonals[best]))
                best = s;
        if (best == kNone) {
            float nearest = std::numeric_limits<float>::max();
            for (std::uint32_t s = 0; s < seeds.size(); ++s) {
                const float distance = pieces[seeds[s]].box.distance(box);
                // The first seed is accepted whatever its distance, so `best` is a valid index
                // when the group is looked up below.
                if (best != kNone && distance >= nearest) continue;
                nearest = distance;
                best = s;
            }
        }
        groupOf[piece] = best;
        groups[best].box.add(box);
        groups[best].triangles += pieces[piece].triangles;
    }
    return groups;
}

// The smallest group joins the one that suits it best, until there are no more than `most`.
void mergeGroups(std::vector<Group>& groups, std::size_t most, std::vector<std::uint32_t>& groupOf) {
    for (std::size_t alive = groups.size(); alive > most; --alive) {
        std::size_t smallest = groups.size();
        for (std::size_t g = 0; g < groups.size(); ++g)
            if (groups[g].alive &&
                (smallest == groups.size() || groups[g].box.diagonal() < groups[smallest].box.diagonal()))
                smallest = g;
        const Box& small = groups[smallest].box;
        std::size_t winner = groups.size();
        float lowest = 0;
        for (std::size_t g = 0; g < groups.size(); ++g) {
            if (!groups[g].alive || g == smallest) continue;
            const Box& box = groups[g].box;
            // The cost adds the gap, half the difference in foot height and 5% of the other's
            // diagonal. A touching group of diagonal 40 with its foot 10 higher costs 0 + 5 + 2 =
            // 7; one 3 away on the same level with diagonal 20 costs 4 and wins.
            const float cost =
                small.distance(box) + 0.5f * std::abs(small.low.y - box.low.y) + 0.05f * box.diagonal();
            if (winner != groups.size() && cost >= lowest) continue;
            lowest = cost;
            winner = g;
        }
        if (winner == groups.size()) return;
        groups[winner].box.add(small);
        groups[winner].triangles += groups[smallest].triangles;
        groups[smallest].alive = false;
        // Pieces of the absorbed group must point to a living one, since splitByPieces gives part
        // numbers only to those.
        std::ranges::replace(groupOf, static_cast<std::uint32_t>(smallest),
                             static_cast<std::uint32_t>(winner));
    }
}

// Also grows `model` to the bounds of all pieces, which planAssembly needs later even if it
// discards this split.
Split splitByPieces(std::span<const MeshVertex> vertices, Box& model) {
    std::vector<std::uint32_t> pieceOf, groupOf;
    const std::vector<Group> pieces = connectedPieces(vertices, pieceOf);
    for (const Group& piece : pieces) model.add(piece.box);
    std::vector<Group> groups = growGroups(pieces, model.diagonal(), groupOf);
    // The limit grows with the root of the triangle count: 10,000 triangles give 100 / 7, so 14
    // parts. It stays within 6 and 22, and a model with fewer groups keeps them as they are.
    const long wanted = std::lround(std::sqrt(static_cast<double>(pieceOf.size())) / 7);
    mergeGroups(groups, static_cast<std::size_t>(std::clamp(wanted, 6l, 22l)), groupOf);

    Split split;
    std::vector<std::uint16_t> partOf(groups.size());
    for (std::size_t g = 0; g < groups.size(); ++g) {
        if (!groups[g].alive) continue;
        // Dead groups are skipped, so the part numbers run without gaps and can index
        // `split.parts`.
        partOf[g] = static_cast<std::uint16_t>(split.parts.size());
        split.parts.push_back(groups[g].box);
    }
    for (const std::uint32_t piece : pieceOf) split.triangleParts.push_back(partOf[groupOf[piece]]);
    return split;
}

// For a model in one piece: by height.
Split splitByLayers(std::span<const MeshVertex> vertices, float top) {
    // One layer for each 7 units of height, from 3 to 6: a top of 30 gives 4. The cap of 100 keeps
    // the cast to int within range for huge models.
    const int layers = std::clamp(static_cast<int>(std::min(top / 7, 100.0f)), 3, 6);
    std::array<Box, 6> boxes{};
    std::array<bool, 6> used{};
    Split split{.layers = true};
    for (std::size_t i = 0; i + 2 < vertices.size(); i += 3) {
        const float y =
            (vertices[i].position.y + vertices[i + 1].position.y + vertices[i + 2].position.y) / 3;
        // A triangle goes whole into the layer of its middle: with a top of 30 and 4 layers, a
        // height of 20 gives 2.67, so layer 2. The clamp puts the very top into the last layer and
        // anything below zero into the first.
        const float at =
            std::clamp(y / top * static_cast<float>(layers), 0.0f, static_cast<float>(layers - 1));
        const auto layer = static_cast<std::size_t>(at);
        used[layer] = true;
        for (std::size_t k = 0; k < 3; ++k) boxes[layer].add(vertices[i + k].position);
        split.triangleParts.push_back(static_cast<std::uint16_t>(layer));
    }
    std::array<std::uint16_t, 6> partOf{};
    for (std::size_t layer = 0; layer < boxes.size(); ++layer) {
        if (!used[layer]) continue;
        partOf[layer] = static_cast<std::uint16_t>(split.parts.size());
        split.parts.push_back(boxes[layer]);
    }
    // Until here the entries are layer numbers. Empty layers got no part, so if only 0, 2 and 3
    // are used, they become parts 0, 1 and 2.
    for (std::uint16_t& part : split.triangleParts) part = partOf[part];
    return split;
}

// Decides how parts of a model move in.
class Classifier {
public:
    Classifier(const Box& model, float top, bool layers) : model_(model), top_(top), layers_(layers) {
        // Sizes of at least 1 keep the divisions below sound for a model without width or depth.
        width_ = std::max(1.0f, model.high.x - model.low.x);
        depth_ = std::max(1.0f, model.high.z - model.low.z);
        radius_ = std::max(1.0f, 0.5f * std::hypot(width_, depth_));
    }

    // `weight`: how much later than its height says a part comes.
    AssemblyPart classify(const Box& box, float& orderKey) const {
        const Vec3 middle = model_.middle();
        AssemblyPart part{.boxMin = box.low, .boxMax = box.high};
        part.foot = {(box.low.x + box.high.x) / 2, box.low.y, (box.low.z + box.high.z) / 2};
        const float dx = part.foot.x - middle.x, dz = part.foot.z - middle.z;
        const float out = std::hypot(dx, dz) / radius_;
        // Near the middle the offset is too small to give a meaningful angle, so such parts get a
        // fixed quarter turn, towards positive z.
        part.direction = out > 0.05f ? std::atan2(dz, dx) : kQuarterTurn;
        const float weight = chooseMotion(part, box, out);
        const float height = std::max(0.0f, box.high.y - box.low.y);
        // Low parts come first, and the weight holds some back. With a top of 40, a part on the
        // ground, 20 high, with weight 0.35 and `out` 0.6 gets 0 + 5 + 14 + 1.2 = 20.2, so it
        // follows a central part that starts at 15 and is 8 high, with a key of 17.
        orderKey = box.low.y + 0.25f * height + weight * top_ + 0.05f * out * top_;
        return part;
    }

private:
    // The tests run from the most specific case to the rest, and later ones rely on earlier
    // returns. The result is the weight for the sort key. What `param` holds depends on the
    // motion: the height for Extrude and Telescope, a length for Slide and Lower, 0 for Hinge.
    float chooseMotion(AssemblyPart& part, const Box& box, float out) const {
        const float height = std::max(0.0f, box.high.y - box.low.y);
        const float width = std::max(0.0f, box.high.x - box.low.x);
        const float depth = std::max(0.0f, box.high.z - box.low.z);
        const float across = std::max(width, depth), larger = std::max(width_, depth_);
        const bool tall = height > 10 && height > 2 * across;
        // The tolerance grows with the model: with a top of 50, a foot up to 4 above the lowest
        // point still counts as on the ground.
        const bool onGround = box.low.y <= model_.low.y + 2 + 0.04f * top_;
        part.param = std::max(0.5f, height);
        part.motion = Motion::Extrude;
        // Parts on the ground that cover 12% of the footprint or stand near the middle extrude,
        // and so do all layers.
        if (layers_ || (onGround && (width * depth >= 0.12f * width_ * depth_ || out < 0.35f))) return 0;
        if (onGround && !tall) {
            part.motion = Motion::Slide;
            const float inward = 0.8f * across + 4;
            // A part 10 across in a model 60 wide slides by 12, as half the model's width would be
            // 30; one 2 across would get 5.6 and is raised to 6.
            part.param = inward < 6 ? 6 : std::min(0.5f * larger, inward);
            return 0.35f;
        }
        if (tall && (onGround || out > 0.5f)) {
            part.motion = Motion::Hinge;
            part.param = 0;
            return onGround ? 0.3f : 0;
        }
        // Parts on the ground that aren't tall have returned by now, so this takes only raised
        // ones that are broad or flat. A height of 5 gives a `param` of 16.
        if (!tall && (across >= 0.4f * larger || 0.7f * across > height)) {
            part.motion = Motion::Lower;
            part.param = std::clamp(1.2f * height + 10, 12.0f, 40.0f);
            return 0;
        }
        part.motion = Motion::Telescope;
        return 0;
    }

    Box model_;
    float top_, width_, depth_, radius_;
    bool layers_;
};

// Expects the parts sorted by their keys, as each one looks only at those before it, whose start
// is already final. A delay can still make a part start later than its successor, so the starts
// need not rise along the list.
void scheduleParts(std::vector<AssemblyPart>& parts, float top) {
    const auto count = static_cast<float>(parts.size());
    // With 13 parts each lasts 0.17 and the starts are spread evenly from 0 to 0.68, so an
    // undelayed run ends at 0.85.
    const float base = std::clamp(2.21f / count, 0.07f, 0.3f);
    float end = 0;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        AssemblyPart& part = parts[i];
        // A single part starts at 0, which also avoids dividing by a count of zero.
        part.start = parts.size() > 1 ? static_cast<float>(i) * (0.85f - base) / (count - 1) : 0;
        const bool large = part.motion == Motion::Extrude && part.boxMax.y - part.boxMin.y > 0.5f * top;
        part.duration = large ? 1.3f * base : base;
        // Not before what carries it stands.
        for (std::size_t j = 0; j < i; ++j) {
            // A part rests on an earlier one if their footprints overlap and the earlier top is at
            // most 2 above its own foot. It then waits until 85% of that one's time has passed.
            const AssemblyPart& under = parts[j];
            if (under.boxMax.y <= part.boxMin.y + 2 && part.boxMax.x > under.boxMin.x &&
                under.boxMax.x > part.boxMin.x && part.boxMax.z > under.boxMin.z &&
                under.boxMax.z > part.boxMin.z)
                part.start = std::max(part.start, under.start + 0.85f * under.duration);
        }
        end = std::max(end, part.start + part.duration);
    }
    // Delays and long parts can push the end past 0.85, so everything is scaled back to that
    // length and moved by 0.05. With an end of 1, a start of 0.4 becomes 0.39. A lone part is
    // stretched to the full 0.85.
    const float scale = end > 0 ? 0.85f / end : 1;
    for (AssemblyPart& part : parts) {
        part.start = part.start * scale + 0.05f;
        part.duration = std::max(0.02f, part.duration * scale);
    }
}

// Clamped before the cast, since a value outside the byte's range would wrap around.
std::uint8_t byte(float value, long most) {
    return static_cast<std::uint8_t>(std::clamp(std::lround(value), 0l, most));
}

} // namespace

AssemblyPlan planAssembly(const formats::Model3D& model) {
    const std::size_t triangles = model.body.vertices.size() / 3;
    // An empty plan is the answer for a model without a whole triangle or with too many.
    if (triangles < 1 || triangles > kMostTriangles) return {};
    const std::span vertices = std::span(model.body.vertices).first(3 * triangles);

    Box bounds;
    Split split = splitByPieces(vertices, bounds);
    // Measured from height 0, not from the model's lowest point, and at least 1 because the layers
    // divide by it.
    const float top = std::max(1.0f, bounds.high.y);
    if (split.parts.size() < 2) split = splitByLayers(vertices, top);

    const Classifier classifier(bounds, top, split.layers);
    std::vector<AssemblyPart> parts;
    std::vector<float> keys(split.parts.size());
    for (std::size_t i = 0; i < split.parts.size(); ++i)
        parts.push_back(classifier.classify(split.parts[i], keys[i]));
    std::vector<std::uint16_t> order(parts.size()), place(parts.size());
    std::iota(order.begin(), order.end(), std::uint16_t{0});
    std::ranges::stable_sort(order, {}, [&](std::uint16_t part) { return keys[part]; });

    AssemblyPlan plan;
    for (const std::uint16_t part : order) {
        // `order` lists old part numbers by rank and `place` is its inverse. If `order` is 2, 0,
        // 1, then part 2 gets place 0, and the triangles of part 2 are renumbered to 0 below.
        place[part] = static_cast<std::uint16_t>(plan.parts.size());
        plan.parts.push_back(parts[part]);
    }
    scheduleParts(plan.parts, top);
    for (const std::uint16_t part : split.triangleParts) plan.triangleParts.push_back(place[part]);
    return plan;
}

// Prefers the smallest box that holds the point, so a detail wins over the hall around it; failing
// that, the nearest box is taken. The result is -1 only for a plan without parts.
std::int32_t assemblyPartAt(const AssemblyPlan& plan, Vec3 point) {
    std::int32_t inside = -1, nearest = -1;
    float smallest = 0, shortest = 0;
    Box spot;
    spot.add(point);
    for (std::size_t i = 0; i < plan.parts.size(); ++i) {
        const Box box{plan.parts[i].boxMin, plan.parts[i].boxMax};
        const auto index = static_cast<std::int32_t>(i);
        if (const float diagonal = box.diagonal();
            box.holds(point, 0.5f) && (inside < 0 || diagonal < smallest)) {
            inside = index;
            smallest = diagonal;
        }
        if (const float distance = box.distance(spot); nearest < 0 || distance < shortest) {
            nearest = index;
            shortest = distance;
        }
    }
    return inside >= 0 ? inside : nearest;
}

AssemblyAttrs assemblyVertexAttrs(const AssemblyPart& part) {
    float turn = part.direction / (4 * kQuarterTurn);
    // Brings negative angles into a single turn: an eighth of a turn backwards, -0.125, becomes
    // 0.875.
    turn -= std::floor(turn);
    // Times become bytes, so a start of 0.05 is stored as 13. The motion sits in the top three
    // bits, which leaves room for eight values. The direction uses 1 to 255 and is never 0: half a
    // turn gives 127 + 1 = 128.
    return {{part.foot.x, part.foot.y, part.foot.z, part.param},
            {byte(part.start * 255, 255), byte(part.duration * 255, 255),
             static_cast<std::uint8_t>(static_cast<int>(part.motion) << 5),
             static_cast<std::uint8_t>(1 + byte(turn * 254, 254))}};
}

} // namespace vyr::render3d
