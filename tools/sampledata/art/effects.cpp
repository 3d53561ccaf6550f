// Fire, smoke, dust and what flies through the air.
#include "sampledata/art/effects.h"

#include "sampledata/art/machines.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"
#include "sampledata/terrain.h"

#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

enum class Look { Fire, Smoke, Ring };
struct CloudRow {
    std::string_view start; // of the explosion's name; the first that fits
    Look look;
    Ramp ramp;
    double radius; // pixels, at its largest
};
constexpr CloudRow kClouds[] = {
    {"EX_BANG11", Look::Fire, kFireRamp, 15},
    {"EX_BANG13", Look::Fire, kFireRamp, 20},
    {"EX_BANG14", Look::Fire, kFireRamp, 28},
    {"EX_BUILDING", Look::Fire, kFireRamp, 22},
    {"EX_DEVDEATH", Look::Fire, kFireRamp, 34},
    {"EX_ZAZIVUVUR", Look::Fire, kFireRamp, 46},
    {"EX_NEW ROCKET", Look::Fire, kFireRamp, 14},
    {"EX_ROCKET", Look::Fire, kFireRamp, 11},
    {"EX_BAZOOKA", Look::Fire, kFireRamp, 10},
    {"EX_GRENADE", Look::Fire, kFireRamp, 12},
    {"EX_TANKGUN", Look::Fire, kFireRamp, 9},
    {"EX_155MMGUN", Look::Fire, kFireRamp, 17},
    {"EX_MG", Look::Smoke, kDustRamp, 3},
    {"EX_HMG", Look::Smoke, kDustRamp, 4},
    {"EX_FLASH", Look::Fire, kLampRamp, 10},
    {"EX_FLAME", Look::Fire, kFireRamp, 9},
    {"EX_WHITEN1", Look::Fire, kFireRamp, 11},
    {"EX_DEVASTATOR", Look::Fire, kGreenRamp, 15},
    {"EX_DEVSPARK", Look::Fire, kGreenRamp, 5},
    {"EX_DEVIATE", Look::Smoke, kGreenRamp, 24},
    {"EX_GREENEXP", Look::Fire, kGreenRamp, 16},
    {"EX_WALL", Look::Smoke, kStoneRamp, 13},
    {"EX_WORMSN", Look::Ring, kDustRamp, 15},
    {"EX_WORMDUST", Look::Smoke, kDustRamp, 20},
    {"EX_WORM", Look::Ring, kDustRamp, 40},
    {"EX_HARVDUST", Look::Smoke, kDustRamp, 9},
    {"EX_SPICEBLOOM", Look::Smoke, kSpiceRamp, 26},
    {"EX_THPUFF", Look::Ring, kDustRamp, 14},
    {"EX_CRATE", Look::Ring, kLampRamp, 16},
    {"EX_PUFF", Look::Smoke, kDustRamp, 6},
    {"EX_", Look::Smoke, kSmokeRamp, 9}, // every other trail and cloud
};

Frame cloud(const CloudRow& row, double time, std::uint32_t seed) {
    const int half = static_cast<int>(row.radius) + 2, side = 2 * half;
    Frame frame{side, side, half, half, std::vector<std::uint8_t>(static_cast<std::size_t>(side * side)), {}};
    const double grown = row.radius * (0.35 + 0.65 * std::sqrt(time));
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const double dx = x - half + 0.5, dy = y - half + 0.5, away = std::hypot(dx, dy) / grown;
            const double curl = noise(dx * 4 / row.radius + 9, dy * 4 / row.radius - 3 * time, seed) +
                                0.5 * noise(dx * 9 / row.radius, dy * 9 / row.radius + 5 * time, seed + 1);
            double heat = 0;
            if (row.look == Look::Fire) heat = 1.25 - away - time * 0.75 + 0.5 * curl;
            if (row.look == Look::Smoke) heat = 0.9 - away * 0.75 - time * 0.45 + 0.4 * curl;
            if (row.look == Look::Ring) heat = 0.85 - 3.2 * std::abs(away - 0.8) - 0.4 * time + 0.3 * curl;
            std::uint8_t& pixel = frame.indexed[static_cast<std::size_t>(y * side + x)];
            if (heat <= 0.12) continue;
            // Fire burns out into smoke at its rim.
            const bool soot = row.look == Look::Fire && row.ramp == kFireRamp && time > 0.45 && heat < 0.4;
            pixel = soot ? shadeOf(kSmokeRamp, 0.2 + heat) : shadeOf(row.ramp, heat);
        }
    }
    return frame;
}

// A tongue of fire before a barrel that looks into one of 32 directions.
Frame muzzle(int facing, double length) {
    constexpr int kHalf = 26;
    Frame frame{2 * kHalf, 2 * kHalf, kHalf, kHalf, std::vector<std::uint8_t>(4 * kHalf * kHalf), {}};
    const double turn = facing * std::numbers::pi / 16;
    for (int y = 0; y < 2 * kHalf; ++y) {
        for (int x = 0; x < 2 * kHalf; ++x) {
            const double dx = x - kHalf + 0.5, dy = y - kHalf + 0.5;
            const double along = dx * std::sin(turn) - dy * std::cos(turn) - 12,
                         across = dx * std::cos(turn) + dy * std::sin(turn);
            if (along < 0 || along > length) continue;
            const double heat = 1 - along / length - std::abs(across) / (1 + 0.35 * (length - along));
            if (heat > 0)
                frame.indexed[static_cast<std::size_t>(y * 2 * kHalf + x)] = shadeOf(kFireRamp, 0.5 + heat);
        }
    }
    return frame;
}

} // namespace

std::vector<Frame> explosionFrames(const ArtRequest& request) {
    std::vector<Frame> frames;
    for (int i = 0; i < request.frames; ++i) {
        if (request.key == "MUZ_GUN" || request.key == "EX_TRIKEM") {
            frames.push_back(muzzle(i, request.key == "MUZ_GUN" ? 12 : 6));
        } else if (request.key == "EX_HARV") {
            frames.push_back(render(machine("HARVESTER").body, {.facing = 16}));
        } else {
            const CloudRow* row = std::begin(kClouds);
            while (!request.key.starts_with(row->start)) ++row;
            frames.push_back(cloud(*row, (i + 0.5) / request.frames,
                                   static_cast<std::uint32_t>(request.key.size() * 7 + request.key.back())));
        }
    }
    return frames;
}

std::vector<Frame> bulletFrames(const ArtRequest& request) {
    std::vector<Frame> frames;
    for (int i = 0; i < request.frames; ++i) {
        if (request.key == "SOUND") { // the game bends the picture below it
            frames.push_back({16, 16, 8, 8, {}, std::vector<std::uint16_t>(256, rgb(0.2, 0.2, 0.3))});
            continue;
        }
        const bool round = request.key == "SHELL" || request.key == "BIG_SHELL" || request.key == "BOMB" ||
                           request.key == "PLASMA" || request.key == "SPICE";
        const bool rocket = request.key.ends_with("ROCKET"), tracer = request.key == "TRACER";
        const double radius = request.key == "PLASMA"                               ? 5
                              : request.key == "BIG_SHELL" || request.key == "BOMB" ? 2.6
                                                                                    : 1.6;
        const double length = request.key == "BIG_ROCKET" ? 7
                              : rocket                    ? 5
                              : tracer                    ? 4
                                                          : 3,
                     turn = 2 * std::numbers::pi * i / request.frames;
        constexpr int kHalf = 9;
        Frame frame{2 * kHalf, 2 * kHalf, kHalf, kHalf, std::vector<std::uint8_t>(4 * kHalf * kHalf), {}};
        for (int y = 0; y < 2 * kHalf; ++y) {
            for (int x = 0; x < 2 * kHalf; ++x) {
                const double dx = x - kHalf + 0.5, dy = y - kHalf + 0.5, away = std::hypot(dx, dy);
                const double along = dx * std::sin(turn) - dy * std::cos(turn),
                             across = std::abs(dx * std::cos(turn) + dy * std::sin(turn));
                std::uint8_t& pixel = frame.indexed[static_cast<std::size_t>(y * 2 * kHalf + x)];
                if (round) {
                    const Ramp ramp = request.key == "PLASMA"  ? kGreenRamp
                                      : request.key == "SPICE" ? kSpiceRamp
                                                               : kDarkRamp;
                    if (away < radius)
                        pixel = shadeOf(ramp, ramp == kDarkRamp ? 0.9 - away / 4
                                                                : 1.1 - away / radius + 0.1 * (i % 2));
                } else if (std::abs(along) < length && across < (rocket ? 1.3 : tracer ? 0.7 : 1.6)) {
                    const bool flame = rocket && along < -length * 0.4;
                    pixel = flame    ? shadeOf(kFireRamp, 0.9)
                            : tracer ? shadeOf(kLampRamp, 0.9)
                                     : shadeOf(rocket ? kStoneRamp : kDarkRamp, 0.8 - 0.2 * across);
                }
            }
        }
        frames.push_back(std::move(frame));
    }
    return frames;
}

} // namespace sampledata
