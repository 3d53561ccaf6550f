// The triangle meshes of the animals, and the tools that build them: tubes that follow a curve, balls, and
// thin sheets. A mesh is built anew for every pose. It lies in world pixels around the animal: x to the right
// of the map, y up, z down the map. Triangles wind so that (b - a) x (c - a) points out of the surface.
#pragma once

#include "formats/data/vectors.h"
#include "render/effects/effect_maths.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

namespace vyr::render {

namespace wild {

using fx::clamp01;
using fx::kPi;
using fx::kTurn;

// A point, a direction or a colour (red, green, blue from 0 to 1).
using V3 = formats::Vec3;

inline V3 unit(V3 v, V3 otherwise = {0, 1, 0}, float least = 1e-7f) {
    const float l = length(v);
    return l > least ? v * (1 / l) : otherwise;
}

// A bank about the body's length, a pitch that raises the nose, and a turn to a heading.
inline V3 rolled(V3 v, float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {v.x, v.y * c - v.z * s, v.y * s + v.z * c};
}
inline V3 pitched(V3 v, float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {v.x * c - v.y * s, v.x * s + v.y * c, v.z};
}
inline V3 turned(V3 v, float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {v.x * c - v.z * s, v.y, v.x * s + v.z * c};
}

// 0 to 1 between two edges, with soft ends; it falls when `from` is the greater.
inline float ramp(float from, float to, float x) {
    return smoothstep((x - from) / (to - from));
}
// One hump of a sine between 0 and 1, nothing beside it.
inline float bump(float x) {
    return x >= 0 && x <= 1 ? std::sin(kPi * x) : 0;
}

// Noise for the coats, -1 to 1. An animal's key keeps its patches in place from pose to pose.
float valueNoise(float x, float y, std::uint32_t key);
float noiseCorner(int x, int y, std::uint32_t key);
constexpr std::uint32_t noiseKey(std::uint32_t seed) {
    return seed * 0xC2B2AE3Du;
}

// Gloss: to 0.1 matte, below 0.3 a highlight for each vertex, from there on for each pixel (eyes).
struct Paint {
    V3 colour;
    float gloss = 0;
};

struct Node { // a point of a tube's spine, and its section there
    V3 pos;
    float halfWidth, halfTop, halfBottom;
};

struct Ring { // one section of a swept surface; the lengths of `across` and `up` are its half sizes
    V3 centre, across, up;
    float bottomRatio = 1; // of the lower half's height to the upper's
};

} // namespace wild

struct WildVertex {
    wild::V3 pos, normal;
    wild::Paint paint;
};

struct WildMesh {
    std::vector<WildVertex> vertices;
    std::vector<std::uint32_t> indices; // three for each triangle

    void clear() {
        vertices.clear();
        indices.clear();
    }
};

namespace wild {

enum Caps { None, AtEnd, AtBoth };

// Appends to a mesh; lives for one pose.
class Builder {
public:
    Builder(WildMesh& target, float wantedDetail)
        : mesh(target), detail(std::clamp(wantedDetail, 0.25f, 1.0f)), firstVertex(target.vertices.size()) {}

    WildMesh& mesh;
    const float detail;
    const std::size_t firstVertex; // of this animal

    // How many rings or sides a piece gets that has `full` of them at full detail.
    int count(float full, int least) const {
        return std::max(least, static_cast<int>(std::lround(full * detail)));
    }

    // The general swept surface. ring(i) gives its sections; paint(t, c, s) a vertex's paint, with t from 0
    // at the first ring to 1 at the last, c the cosine around the ring (1 on top) and s the sine (1 along
    // `across`).
    template<class RingFn, class PaintFn>
    void loft(int rings, int sides, RingFn&& ring, PaintFn&& paint, Caps caps) {
        if (rings < 2 || sides < 3) return;
        const auto first = static_cast<std::uint32_t>(mesh.vertices.size());
        const std::size_t firstIndex = mesh.indices.size();
        prepareTable(sides);
        const auto row = static_cast<std::uint32_t>(sides) + 1;
        V3 startCentre, endCentre;
        for (int i = 0; i < rings; ++i) {
            const Ring r = ring(i);
            const float t = static_cast<float>(i) / static_cast<float>(rings - 1);
            for (std::uint32_t k = 0; k < row; ++k) {
                const float c = ringTable_[2 * k], s = ringTable_[2 * k + 1];
                add(r.centre + r.across * s + r.up * (c >= 0 ? c : c * r.bottomRatio), paint(t, c, s));
            }
            if (i == 0) startCentre = r.centre;
            endCentre = r.centre;
        }
        const std::uint32_t last = first + static_cast<std::uint32_t>(rings - 1) * row;
        for (std::uint32_t a = first; a < last; a += row)
            for (std::uint32_t k = a; k < a + row - 1; ++k) quad(k, k + 1, k + row, k + row + 1, false);
        if (caps == AtBoth) {
            const std::uint32_t cap = add(startCentre, paint(0.0f, 0.0f, 0.0f));
            for (std::uint32_t k = first; k < first + row - 1; ++k) triangle(cap, k + 1, k);
        }
        if (caps != None) {
            const std::uint32_t cap = add(endCentre, paint(1.0f, 0.0f, 0.0f));
            for (std::uint32_t k = last; k < last + row - 1; ++k) triangle(cap, k, k + 1);
        }
        addNormals(firstIndex);
        for (std::uint32_t a = first; a <= last; a += row) { // the seam
            V3 &left = mesh.vertices[a].normal, &right = mesh.vertices[a + row - 1].normal;
            left = right = left + right;
        }
        finishNormals(first);
    }

    // A loft along a smooth curve through the nodes. `up` orients the sections; with `carried` each takes its
    // direction from the one before it.
    template<class PaintFn>
    void tube(const Node* nodes, int nodeCount, int rings, int sides, V3 up, bool carried, PaintFn&& paint,
              Caps caps) {
        V3 kept = up;
        loft(
            rings, sides, [&](int i) { return tubeRing(nodes, nodeCount, i, rings, up, carried, kept); },
            paint, caps);
    }
    template<std::size_t Count, class PaintFn>
    void tube(const Node (&nodes)[Count], int rings, int sides, V3 up, PaintFn&& paint, Caps caps = AtBoth,
              bool carried = false) {
        tube(nodes, static_cast<int>(Count), rings, sides, up, carried, paint, caps);
    }

    // Its poles lie at centre - axis and centre + axis.
    void ball(V3 centre, V3 axis, V3 across, V3 up, int rings, int sides, Paint paint);
    void ball(V3 centre, float radius, int rings, int sides, Paint paint) {
        ball(centre, {radius, 0, 0}, {0, 0, radius}, {0, radius, 0}, rings, sides, paint);
    }

    // Thin surfaces, over a grid of points. First fill what sheet() returns, row by row; then say where its
    // front looks; then add one layer, or two that lie apart by their offsets and meet along the rim.
    std::vector<V3>& sheet(int rows, int columns);
    void faceSheet(V3 front);
    // paint(row, column)
    template<class PaintFn> void layer(float offset, bool front, PaintFn&& paint) {
        const auto first = static_cast<std::uint32_t>(mesh.vertices.size());
        const std::size_t firstIndex = mesh.indices.size();
        for (int i = 0; i < rows_; ++i) {
            for (int j = 0; j < columns_; ++j) {
                const auto at = static_cast<std::size_t>(i * columns_ + j);
                const int rim = std::min({i, rows_ - 1 - i, j, columns_ - 1 - j});
                const float share = rim == 0 ? 0.0f : rim == 1 ? 0.7f : 1.0f;
                add(sheetPoints_[at] + sheetNormals_[at] * (offset * share), paint(i, j));
            }
        }
        const auto row = static_cast<std::uint32_t>(columns_);
        for (std::uint32_t i = 0; i + 1 < static_cast<std::uint32_t>(rows_); ++i)
            for (std::uint32_t a = first + i * row; a + 1 < first + (i + 1) * row; ++a)
                quad(a, a + 1, a + row, a + row + 1, front == sheetReversed_);
        addNormals(firstIndex);
        finishNormals(first);
    }

    // The joint between two bones of lengths a and b from `root` to `end`, bent towards `bend`. An end out of
    // reach is pulled in.
    static V3 joint(V3 root, V3& end, float a, float b, V3 bend);

    // The last steps of every animal: darker close to the ground, then turned to its heading and scaled.
    void shadeNearGround(float reach, float strength, float height);
    void place(float heading, float pitch, float roll, float scale, float lift);

private:
    std::uint32_t add(V3 pos, const Paint& paint) {
        mesh.vertices.push_back({pos, {}, paint});
        return static_cast<std::uint32_t>(mesh.vertices.size() - 1);
    }
    void triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        mesh.indices.insert(mesh.indices.end(), {a, b, c});
    }
    void quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d, bool reversed) {
        if (reversed)
            mesh.indices.insert(mesh.indices.end(), {a, d, b, a, c, d});
        else
            mesh.indices.insert(mesh.indices.end(), {a, b, d, a, d, c});
    }
    void prepareTable(int sides);
    void addNormals(std::size_t firstIndex);
    void finishNormals(std::size_t first);
    static Ring tubeRing(const Node* nodes, int count, int i, int rings, V3 up, bool carried, V3& kept);

    std::vector<float> ringTable_; // cosine and sine of each side, for the side count of the last loft
    std::vector<V3> sheetPoints_, sheetNormals_;
    int rows_ = 0, columns_ = 0;
    bool sheetReversed_ = false;
};

} // namespace wild
} // namespace vyr::render
