// Splits triangles into the pieces that hang together. Corners in the same place, to a 64th of a unit, are
// one.
#pragma once

#include "formats/data/model3d.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <unordered_map>
#include <vector>

namespace vyr::render3d {

// Starts inside out, so that the first point added becomes both corners.
struct Box {
    formats::Vec3 low{1e30f, 1e30f, 1e30f}, high{-1e30f, -1e30f, -1e30f};

    void add(formats::Vec3 p) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    void add(const Box& box) {
        add(box.low);
        add(box.high);
    }
    formats::Vec3 middle() const { return (low + high) * 0.5f; }
    // Clamping each side at 0 gives a box without points the length 0.
    float diagonal() const {
        return formats::length(
            {std::max(0.0f, high.x - low.x), std::max(0.0f, high.y - low.y), std::max(0.0f, high.z - low.z)});
    }
    bool holds(formats::Vec3 p, float margin) const {
        return p.x >= low.x - margin && p.x <= high.x + margin && p.y >= low.y - margin &&
               p.y <= high.y + margin && p.z >= low.z - margin && p.z <= high.z + margin;
    }
    // On each axis the gap is 0 where the boxes overlap; spans 0..2 and 5..6 are 3 apart. The
    // three gaps together form the shortest line between the boxes.
    float distance(const Box& other) const {
        const auto gap = [](float lowA, float highA, float lowB, float highB) {
            return std::max({lowA - highB, lowB - highA, 0.0f});
        };
        return formats::length({gap(low.x, high.x, other.low.x, other.high.x),
                                gap(low.y, high.y, other.low.y, other.high.y),
                                gap(low.z, high.z, other.low.z, other.high.z)});
    }
};

// Disjoint sets of numbers 0 to count - 1: each begins as its own root, and two numbers belong
// together when root() gives the same for both.
class Union {
public:
    explicit Union(std::size_t count) : parent_(count) {
        for (std::size_t i = 0; i < count; ++i) parent_[i] = static_cast<std::uint32_t>(i);
    }
    // Points the entries it passes at their grandparents, which shortens the way for later calls.
    // This is why a lookup changes the object.
    std::uint32_t root(std::uint32_t i) {
        while (parent_[i] != i) i = parent_[i] = parent_[parent_[i]];
        return i;
    }
    // The root of `to` stays the root of the merged set.
    void join(std::uint32_t to, std::uint32_t from) { parent_[root(from)] = root(to); }

private:
    std::vector<std::uint32_t> parent_;
};

// The first vertex met in each place stands for all there.
class Welder {
public:
    explicit Welder(std::size_t expected) { seen_.reserve(expected); }
    // Packs the rounded 64ths of each axis into 21 bits of one key, so 1.5 becomes 96. Negative
    // values wrap within their bits, and places exactly 32768 units apart on an axis would share a
    // key. try_emplace keeps the vertex that came first.
    std::uint32_t weld(formats::Vec3 p, std::uint32_t vertex) {
        const auto step = [](float v) {
            return static_cast<std::uint64_t>(std::llround(static_cast<double>(v) * 64)) & 0x1fffff;
        };
        return seen_.try_emplace(step(p.x) | step(p.y) << 21 | step(p.z) << 42, vertex).first->second;
    }

private:
    std::unordered_map<std::uint64_t, std::uint32_t> seen_{};
};

} // namespace vyr::render3d
