// A model's surface as heights over a grid of squares on the ground: for decks and roofs.
#pragma once

#include "render3d/models/footprint_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace vyr::render3d {

class SurfaceGrid {
public:
    // Without columns and rows for a model without triangles, or one that needs more squares than `most`.
    SurfaceGrid(const formats::Model3D& model, float square, double most) : square_(square) {
        float maxX = 0, maxZ = 0;
        if (!planBounds(model, originX, originZ, maxX, maxZ)) return;
        originX = std::floor(originX);
        originZ = std::floor(originZ);
        const auto count = [&](float from, float to) { // packs hold models of any size
            return std::ceil((static_cast<double>(to) - static_cast<double>(from)) /
                             static_cast<double>(square)) +
                   1;
        };
        const double across = count(originX, maxX), along = count(originZ, maxZ);
        if (!(across >= 1 && along >= 1 && across * along <= most)) return;
        columns = static_cast<int>(across);
        rows = static_cast<int>(along);
    }

    // Calls put(square, height) wherever a triangle lies over the middle of a square.
    template<class Put> void fill(const formats::MeshPart& part, const Put& put) {
        if (columns == 0) return;
        for (std::size_t i = 0; i + 2 < part.vertices.size(); i += 3)
            fill({part.vertices[i].position, part.vertices[i + 1].position, part.vertices[i + 2].position},
                 put);
        if (!part.vertices.empty()) return;
        const auto point = [&](std::size_t i) {
            return formats::Vec3{part.points[i], part.points[i + 1], part.points[i + 2]};
        };
        for (std::size_t i = 0; i + 8 < part.points.size(); i += 9)
            fill({point(i), point(i + 3), point(i + 6)}, put);
    }

    float originX = 0, originZ = 0;
    int columns = 0, rows = 0;

private:
    template<class Put> void fill(std::array<formats::Vec3, 3> corners, const Put& put) {
        for (formats::Vec3& p : corners) p = {(p.x - originX) / square_, p.y, (p.z - originZ) / square_};
        const auto& [a, b, c] = corners;
        const float area = (b.x - a.x) * (c.z - a.z) - (c.x - a.x) * (b.z - a.z);
        if (!(std::abs(area) >= 1e-6f)) return;
        const auto within = [](float at, int count) {
            return static_cast<int>(std::clamp(std::floor(at), 0.0f, static_cast<float>(count - 1)));
        };
        const int left = within(std::min({a.x, b.x, c.x}), columns),
                  right = within(std::max({a.x, b.x, c.x}), columns),
                  far = within(std::min({a.z, b.z, c.z}), rows),
                  near = within(std::max({a.z, b.z, c.z}), rows);
        left_ -= static_cast<std::int64_t>(right - left + 1) * (near - far + 1);
        if (left_ < 0) return;
        for (int row = far; row <= near; ++row)
            for (int column = left; column <= right; ++column) {
                const float x = static_cast<float>(column) + 0.5f, z = static_cast<float>(row) + 0.5f;
                const float ofB = ((x - a.x) * (c.z - a.z) - (c.x - a.x) * (z - a.z)) / area,
                            ofC = ((b.x - a.x) * (z - a.z) - (x - a.x) * (b.z - a.z)) / area,
                            ofA = 1 - ofB - ofC;
                if (std::min({ofA, ofB, ofC}) < -0.0001f) continue;
                put(static_cast<std::size_t>(row * columns + column), ofA * a.y + ofB * b.y + ofC * c.y);
            }
    }

    float square_;
    // A tiny file can hold any number of triangles that each cover all squares.
    std::int64_t left_ = 16 << 20;
};

} // namespace vyr::render3d
