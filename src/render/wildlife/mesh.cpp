/*
 * Turns outlines into shaded triangles and gives the coats their noise. Swept pieces go through a
 * table of ring angles and, for tubes, sections taken along a smooth curve; sheets are filled by
 * the caller, faced, and then added as layers. Both kinds sum triangle normals into their vertices
 * and bring them to unit length at the end. The sheet's points, normals and facing are kept
 * between calls, so those steps must follow one another. place() comes last, for it turns and
 * scales what has been built.
 */
#include "render/wildlife/mesh.h"

#include <array>

namespace vyr::render::wild {

// Mixes the corner's coordinates and the key into one hash and maps its low 16 bits to the range:
// 0 gives -1 and 65535 gives 1. The same input gives the same value, so nothing has to be stored.
float noiseCorner(int x, int y, std::uint32_t key) {
    std::uint32_t h =
        static_cast<std::uint32_t>(x) * 0x9E3779B1u ^ key ^ static_cast<std::uint32_t>(y) * 0x85EBCA77u;
    h ^= h >> 15;
    h *= 0x2C1B3C6Du;
    h ^= h >> 12;
    h *= 0x297A2D39u;
    h ^= h >> 15;
    return static_cast<float>(h & 0xffff) / 32767.5f - 1;
}

float valueNoise(float x, float y, std::uint32_t key) {
    // floor, not a plain cast, keeps the cells even below zero: x = -0.25 lies in cell -1 at 0.75,
    // where a cast would give cell 0 and a negative share.
    const int left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
    const float sx = smoothstep(x - static_cast<float>(left)), sy = smoothstep(y - static_cast<float>(top));
    const auto row = [&](int j) {
        const float a = noiseCorner(left, j, key);
        return a + (noiseCorner(left + 1, j, key) - a) * sx;
    };
    const float a = row(top);
    return a + (row(top + 1) - a) * sy;
}

void Builder::prepareTable(int sides) {
    const auto n = static_cast<std::size_t>(sides);
    // The table depends only on the side count, so its size tells whether it still fits.
    if (ringTable_.size() == 2 * (n + 1)) return;
    ringTable_.resize(2 * (n + 1));
    for (std::size_t k = 0; k <= n; ++k) {
        // k % n makes the last entry repeat the first exactly, so the two edges of the seam
        // coincide without a crack.
        const float angle = kTurn * static_cast<float>(k % n) / static_cast<float>(sides);
        ringTable_[2 * k] = std::cos(angle);
        ringTable_[2 * k + 1] = std::sin(angle);
    }
}

// Large triangles weigh more.
void Builder::addNormals(std::size_t firstIndex) {
    for (std::size_t i = firstIndex; i + 2 < mesh.indices.size(); i += 3) {
        WildVertex &a = mesh.vertices[mesh.indices[i]], &b = mesh.vertices[mesh.indices[i + 1]],
                   &c = mesh.vertices[mesh.indices[i + 2]];
        // The cross product is left at its full length, twice the triangle's area, which does the
        // weighing.
        const V3 n = cross(b.pos - a.pos, c.pos - a.pos);
        a.normal += n;
        b.normal += n;
        c.normal += n;
    }
}

void Builder::finishNormals(std::size_t first) {
    // Vertices that touch only triangles without area have no sum to scale and get a normal that
    // points up. The limit is tiny because small triangles give very short sums.
    for (std::size_t i = first; i < mesh.vertices.size(); ++i)
        mesh.vertices[i].normal = unit(mesh.vertices[i].normal, {0, 1, 0}, 1e-12f);
}

Ring Builder::tubeRing(const Node* nodes, int count, int i, int rings, V3 up, bool carried, V3& kept) {
    const float u = static_cast<float>(count - 1) * (static_cast<float>(i) / static_cast<float>(rings - 1));
    // The last ring lands on the last node, where u = count - 1; it is taken as t = 1 of the last
    // span, so that seg + 1 remains a valid node. At least two nodes are needed.
    const int seg = std::min(static_cast<int>(u), count - 2);
    const float t = u - static_cast<float>(seg), t2 = t * t, t3 = t2 * t;
    // Catmull-Rom weights and their derivatives: the curve passes through the nodes and its
    // tangent is continuous there.
    const std::array<float, 4> weight{-0.5f * t3 + t2 - 0.5f * t, 1.5f * t3 - 2.5f * t2 + 1,
                                      -1.5f * t3 + 2 * t2 + 0.5f * t, 0.5f * t3 - 0.5f * t2},
        slope{-1.5f * t2 + 2 * t - 0.5f, 4.5f * t2 - 5 * t, -4.5f * t2 + 4 * t + 0.5f, 1.5f * t2 - t};
    const auto place = [&](int n) {
        // The curve needs a neighbour beyond each end; mirroring the next node makes the tube
        // leave its end straight along the first or last span.
        if (n < 0) return nodes[0].pos * 2 - nodes[1].pos;
        if (n >= count) return nodes[count - 1].pos * 2 - nodes[count - 2].pos;
        return nodes[n].pos;
    };
    V3 centre, tangent;
    for (int k = 0; k < 4; ++k) {
        const V3 p = place(seg - 1 + k);
        centre += p * weight[static_cast<std::size_t>(k)];
        tangent += p * slope[static_cast<std::size_t>(k)];
    }
    tangent = unit(tangent, {1, 0, 0});

    const V3 reference = carried && i > 0 ? kept : up;
    V3 normal = reference - tangent * dot(tangent, reference);
    // The wanted direction runs along the tube here and leaves nothing to project. The kept
    // direction is tried next, then an axis well away from the tangent. Rings must be asked for in
    // order from 0, because `kept` passes from one to the next.
    if (length(normal) < 1e-4f) normal = kept - tangent * dot(tangent, kept);
    if (length(normal) < 1e-4f)
        normal = cross(tangent, std::abs(tangent.x) < 0.7f ? V3{1, 0, 0} : V3{0, 0, 1});
    normal = unit(normal);
    if (carried || i == 0) kept = normal;

    // A section never bulges past its two neighbours.
    const auto size = [&](float Node::* half) {
        float sum = 0;
        for (int k = 0; k < 4; ++k)
            sum += nodes[std::clamp(seg - 1 + k, 0, count - 1)].*half * weight[static_cast<std::size_t>(k)];
        const auto [low, high] = std::minmax(nodes[seg].*half, nodes[seg + 1].*half);
        return std::clamp(sum, low, high);
    };
    const float top = size(&Node::halfTop);
    return {centre, cross(tangent, normal) * size(&Node::halfWidth), normal * top,
            top > 1e-6f ? size(&Node::halfBottom) / top : 1};
}

void Builder::ball(V3 centre, V3 axis, V3 across, V3 up, int rings, int sides, Paint paint) {
    // The first and last rings shrink to the poles, so no caps are needed. `across` must point
    // along axis x up, or the faces turn inwards.
    loft(
        rings, sides,
        [&](int i) {
            const float angle = static_cast<float>(i) * kPi / static_cast<float>(rings - 1);
            const float s = std::sin(angle);
            return Ring{centre - axis * std::cos(angle), across * s, up * s};
        },
        [&](float, float, float) { return paint; }, None);
}

std::vector<V3>& Builder::sheet(int rows, int columns) {
    rows_ = rows;
    columns_ = columns;
    // The buffer is reused and may hold old points, so the caller must write each one. Pointers
    // into it hold only until the next call.
    sheetPoints_.resize(static_cast<std::size_t>(rows * columns));
    return sheetPoints_;
}

void Builder::faceSheet(V3 front) {
    sheetNormals_.assign(sheetPoints_.size(), {});
    V3 sum;
    for (int i = 0; i + 1 < rows_; ++i) {
        for (int j = 0; j + 1 < columns_; ++j) {
            const auto a = static_cast<std::size_t>(i * columns_ + j), b = a + 1,
                       c = a + static_cast<std::size_t>(columns_), d = c + 1;
            // The cells are split along the same diagonal as in quad(), so these normals fit the
            // triangles that layer() adds.
            const V3 across = sheetPoints_[d] - sheetPoints_[a];
            const V3 upper = cross(sheetPoints_[b] - sheetPoints_[a], across),
                     lower = cross(across, sheetPoints_[c] - sheetPoints_[a]);
            sheetNormals_[a] += upper + lower;
            sheetNormals_[b] += upper;
            sheetNormals_[c] += lower;
            sheetNormals_[d] += upper + lower;
            sum += upper + lower;
        }
    }
    // The summed normal decides for the whole sheet, so a few cells of a curved one may look the
    // other way.
    sheetReversed_ = dot(sum, front) < 0;
    for (V3& normal : sheetNormals_) normal = unit(normal) * (sheetReversed_ ? -1.0f : 1.0f);
}

V3 Builder::joint(V3 root, V3& end, float a, float b, V3 bend) {
    V3 way = end - root;
    float distance = length(way);
    // Stopping just short of full stretch keeps a slight bend, so the joint does not snap
    // straight.
    const float far = 0.999f * (a + b);
    if (distance > far) {
        end = root + way * (far / distance);
        way = end - root;
        distance = far;
    }
    distance = std::max(std::abs(a - b) + 0.001f, distance);
    const V3 along = way * (1 / distance);
    const V3 out = unit(bend - along * dot(bend, along));
    // The law of cosines gives how far along the line the joint lies: for a = b = 1 and distance
    // 1, x = 0.5 and it stands 0.87 out.
    const float x = (a * a - b * b + distance * distance) / (2 * distance);
    return root + along * x + out * std::sqrt(std::max(0.0f, a * a - x * x));
}

void Builder::shadeNearGround(float reach, float strength, float height) {
    for (std::size_t i = firstVertex; i < mesh.vertices.size(); ++i) {
        WildVertex& v = mesh.vertices[i];
        const float near = 1 - ramp(0, reach, v.pos.y + height);
        // Surfaces that look down take the full shade, level ones that look up 0.55 of it. This
        // needs finished normals and the unturned pose, so it belongs before place().
        const float facing = 0.55f + 0.45f * clamp01(0.35f - 1.4f * v.normal.y);
        v.paint.colour = v.paint.colour * (1 - strength * near * facing);
    }
}

void Builder::place(float heading, float pitch, float roll, float scale, float lift) {
    // The three turns in one: where the axes go.
    const auto turn = [&](V3 v) { return turned(pitched(rolled(v, roll), pitch), heading); };
    // Turning the three axes once saves the sines and cosines for each vertex. Roll comes first,
    // then pitch, then heading; another order would tilt the animal about the wrong axes.
    const V3 x = turn({1, 0, 0}), y = turn({0, 1, 0}), z = turn({0, 0, 1});
    const auto placed = [&](V3 v) { return x * v.x + y * v.y + z * v.z; };
    for (std::size_t i = firstVertex; i < mesh.vertices.size(); ++i) {
        WildVertex& v = mesh.vertices[i];
        v.pos = placed(v.pos) * scale;
        // The lift is added after scaling, so it counts in final units.
        v.pos.y += lift;
        v.normal = placed(v.normal);
    }
}

} // namespace vyr::render::wild
