#include "sampledata/art/render.h"

#include "sampledata/art/palette.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

constexpr int kFine = 3; // samples of a pixel in each direction

struct Vec {
    double x, y, z;
};
Vec operator-(Vec a, Vec b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
Vec cross(Vec a, Vec b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
constexpr Vec kSun{-0.52, 0.75, 0.41}; // towards it

constexpr Ramp kPaintRamps[] = {kHullRamp, kDarkRamp, kHouseRamp, kLampRamp};

struct Triangle {
    Vec corners[3];
    Ramp ramp;
    double light;
};

bool belongsToTurret(const std::vector<ModelNode>& nodes, int node) {
    for (; node >= 0; node = nodes[static_cast<std::size_t>(node)].parent) {
        if (nodes[static_cast<std::size_t>(node)].name == "turret") return true;
    }
    return false;
}

std::vector<Triangle> trianglesOf(const std::vector<ModelNode>& nodes, const View& view) {
    const double turn = view.facing * std::numbers::pi / 16, s = std::sin(turn), c = std::cos(turn);
    std::vector<Triangle> triangles;
    for (int i = 0; i < std::ssize(nodes); ++i) {
        const bool turret = belongsToTurret(nodes, i);
        if ((view.parts == Parts::WithoutTurret && turret) || (view.parts == Parts::TurretOnly && !turret))
            continue;
        Vec at{0, 0, 0};
        for (int node = i; node >= 0; node = nodes[static_cast<std::size_t>(node)].parent) {
            const Point& move = nodes[static_cast<std::size_t>(node)].at;
            at = {at.x + move[0], at.y + move[1], at.z + move[2]};
        }
        for (std::size_t paint = 0; paint < 4; ++paint) {
            const auto& corners = nodes[static_cast<std::size_t>(i)].corners[paint];
            for (std::size_t k = 0; k + 2 < corners.size(); k += 3) {
                Triangle triangle{{}, kPaintRamps[paint], 0};
                for (std::size_t j = 0; j < 3; ++j) {
                    const Point& p = corners[k + j];
                    const double x = p[0] + at.x, z = p[2] + at.z;
                    triangle.corners[j] = {x * c - z * s, std::min(p[1] + at.y, view.cutAbove),
                                           x * s + z * c};
                }
                const Vec normal = cross(triangle.corners[1] - triangle.corners[0],
                                         triangle.corners[2] - triangle.corners[0]);
                const double length =
                    std::sqrt(normal.x * normal.x + normal.y * normal.y + normal.z * normal.z);
                if (length < 1e-9) continue;
                const double sun = (normal.x * kSun.x + normal.y * kSun.y + normal.z * kSun.z) / length;
                triangle.light = triangle.ramp == kLampRamp ? 0.95 : 0.22 + 0.68 * std::max(sun, 0.0);
                triangles.push_back(triangle);
            }
        }
    }
    return triangles;
}

} // namespace

Frame renderModel(const std::vector<ModelNode>& nodes, const View& view) {
    const std::vector<Triangle> triangles = trianglesOf(nodes, view);
    const double scale = view.cell * kFine;
    const auto seen = [&](Vec p) { return Vec{p.x * scale, p.y, (p.z - view.tallness * p.y) * scale}; };
    const auto shadow = [&](Vec p) {
        return Vec{(p.x - kSun.x / kSun.y * p.y) * scale, 0, (p.z - kSun.z / kSun.y * p.y) * scale};
    };

    double left = 0, right = 0, top = 0, bottom = 0;
    for (const Triangle& triangle : triangles) {
        for (const Vec& corner : triangle.corners) {
            for (const Vec& p : {seen(corner), view.shadow ? shadow(corner) : seen(corner)}) {
                left = std::min(left, p.x);
                right = std::max(right, p.x);
                top = std::min(top, p.z);
                bottom = std::max(bottom, p.z);
            }
        }
    }
    const int x0 = static_cast<int>(std::floor(left / kFine)) - 1,
              y0 = static_cast<int>(std::floor(top / kFine)) - 1;
    Frame frame{static_cast<int>(std::ceil(right / kFine)) + 1 - x0,
                static_cast<int>(std::ceil(bottom / kFine)) + 1 - y0,
                -x0,
                -y0,
                {},
                {}};
    const int width = frame.width * kFine, height = frame.height * kFine;
    struct Sample {
        float up = -1; // height of what is seen there; below 0 nothing
        std::uint8_t ramp = 0;
        float light = 0;
        bool shaded = false;
    };
    std::vector<Sample> samples(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));

    const auto fill = [&](const Vec(&p)[3], auto visit) {
        const double area = (p[1].x - p[0].x) * (p[2].z - p[0].z) - (p[2].x - p[0].x) * (p[1].z - p[0].z);
        if (std::abs(area) < 1e-6) return;
        const auto [lowX, highX] = std::minmax({p[0].x, p[1].x, p[2].x});
        const auto [lowZ, highZ] = std::minmax({p[0].z, p[1].z, p[2].z});
        for (int y = static_cast<int>(lowZ) - 1 - y0 * kFine; y <= static_cast<int>(highZ) + 1 - y0 * kFine;
             ++y) {
            for (int x = static_cast<int>(lowX) - 1 - x0 * kFine;
                 x <= static_cast<int>(highX) + 1 - x0 * kFine; ++x) {
                if (x < 0 || y < 0 || x >= width || y >= height) continue;
                const double px = x + x0 * kFine + 0.5, pz = y + y0 * kFine + 0.5;
                const double b =
                    ((px - p[0].x) * (p[2].z - p[0].z) - (p[2].x - p[0].x) * (pz - p[0].z)) / area;
                const double c =
                    ((p[1].x - p[0].x) * (pz - p[0].z) - (px - p[0].x) * (p[1].z - p[0].z)) / area;
                if (b < 0 || c < 0 || b + c > 1) continue;
                visit(samples[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) +
                              static_cast<std::size_t>(x)],
                      p[0].y + b * (p[1].y - p[0].y) + c * (p[2].y - p[0].y));
            }
        }
    };
    for (const Triangle& triangle : triangles) {
        const Vec points[3] = {seen(triangle.corners[0]), seen(triangle.corners[1]),
                               seen(triangle.corners[2])};
        fill(points, [&](Sample& sample, double up) {
            if (up <= sample.up) return;
            sample.up = static_cast<float>(up);
            sample.ramp = triangle.ramp;
            sample.light = static_cast<float>(triangle.light);
        });
        if (!view.shadow) continue;
        const Vec ground[3] = {shadow(triangle.corners[0]), shadow(triangle.corners[1]),
                               shadow(triangle.corners[2])};
        fill(ground, [](Sample& sample, double) { sample.shaded = true; });
    }

    frame.indexed.resize(static_cast<std::size_t>(frame.width) * static_cast<std::size_t>(frame.height));
    for (int y = 0; y < frame.height; ++y) {
        for (int x = 0; x < frame.width; ++x) {
            int covered = 0, shaded = 0, counts[256] = {};
            double light[256] = {};
            for (int i = 0; i < kFine * kFine; ++i) {
                const Sample& sample = samples[static_cast<std::size_t>((y * kFine + i / kFine) * width +
                                                                        x * kFine + i % kFine)];
                shaded += sample.shaded;
                if (sample.up < 0) continue;
                ++covered;
                ++counts[sample.ramp];
                light[sample.ramp] += sample.light;
            }
            std::uint8_t& pixel = frame.indexed[static_cast<std::size_t>(y * frame.width + x)];
            if (2 * covered < kFine * kFine) {
                if (2 * shaded > kFine * kFine) pixel = kShadowIndex;
                continue;
            }
            int best = kHullRamp;
            for (const Ramp ramp : kPaintRamps) {
                if (counts[ramp] > counts[best]) best = ramp;
            }
            double bright = light[best] / counts[best];
            const double grain = noise(x * 0.7 + 5, y * 0.7, 77) * 0.05;
            if (view.damage > 0) {
                const double burn = noise(x * 0.13, y * 0.13, 78) + 0.35 * noise(x * 0.5, y * 0.5, 79);
                if (burn > 0.2) {
                    bright *= burn > 0.45 ? 0.35 : 0.6;
                    if (burn > 0.3) best = kDarkRamp;
                    if (burn > 0.72) { // embers
                        best = kFireRamp;
                        bright = burn - 0.35;
                    }
                }
            }
            pixel = shadeOf(static_cast<Ramp>(best), bright + grain);
        }
    }
    return frame;
}

} // namespace sampledata
