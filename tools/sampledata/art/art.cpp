/*
 * Passes each request for pictures to the routine that draws its kind, and works out the two
 * colour tables. Both tables are made of runs of 16 shades from dark to light, so a pixel's index
 * is the start of a run plus a shade. Nothing is kept between calls.
 */
#include "sampledata/art/art.h"

#include "sampledata/art/effects.h"
#include "sampledata/art/figures.h"
#include "sampledata/art/palette.h"

#include <cmath>

namespace sampledata {

std::vector<Frame> framesFor(const ArtRequest& request) {
    switch (request.kind) {
    case ArtKind::Unit:
    case ArtKind::Turret: return unitFrames(request);
    case ArtKind::Building:
    case ArtKind::GunTop:
    case ArtKind::BuildUp:
    case ArtKind::Working: return buildingFrames(request);
    case ArtKind::Bullet: return bulletFrames(request);
    case ArtKind::Explosion: return explosionFrames(request);
    case ArtKind::UnitIcon:
    case ArtKind::BuildingIcon: return iconFrames(request);
    }
    // Reached only by a value that is none of the enumerators. The switch has no default, so
    // compilers can warn when a new kind lacks a case.
    return {};
}

std::array<std::uint16_t, 256> spritePalette() {
    struct RampRow {
        Ramp ramp;
        double bright[3], dark[3];
    };
    constexpr RampRow kRamps[] = {
        {kHullRamp, {0.97, 0.86, 0.67}, {0.10, 0.08, 0.07}},
        {kDarkRamp, {0.58, 0.55, 0.54}, {0.03, 0.03, 0.04}},
        {kLampRamp, {1.00, 0.95, 0.70}, {0.38, 0.27, 0.12}},
        {kSmokeRamp, {0.66, 0.63, 0.61}, {0.10, 0.09, 0.09}},
        {kDustRamp, {0.96, 0.78, 0.53}, {0.22, 0.15, 0.10}},
        {kSpiceRamp, {1.00, 0.62, 0.24}, {0.24, 0.09, 0.03}},
        {kGreenRamp, {0.74, 1.00, 0.56}, {0.04, 0.14, 0.05}},
        {kBlueRamp, {0.62, 0.84, 1.00}, {0.04, 0.07, 0.13}},
        {kStoneRamp, {0.84, 0.80, 0.74}, {0.12, 0.11, 0.11}},
        {kRedRamp, {1.00, 0.42, 0.32}, {0.16, 0.03, 0.03}},
        {kSteelRamp, {0.90, 0.94, 0.98}, {0.10, 0.11, 0.14}},
        {kCopperRamp, {0.86, 0.58, 0.38}, {0.12, 0.06, 0.04}},
        {kClothRamp, {0.76, 0.66, 0.48}, {0.13, 0.10, 0.06}},
        {kHouseRamp, {0.95, 0.95, 0.95}, {0.12, 0.12, 0.12}},
    };
    // Starts as zeros, and indices outside the ramps and the slot keep 0.
    std::array<std::uint16_t, 256> palette{};
    for (const RampRow& row : kRamps) {
        for (int i = 0; i < 16; ++i) {
            // Divided by 15, not 16, so that shade 0 is exactly the dark end and shade 15 the
            // bright one.
            const double t = i / 15.0;
            palette[static_cast<std::size_t>(row.ramp + i)] =
                rgb(std::lerp(row.dark[0], row.bright[0], t), std::lerp(row.dark[1], row.bright[1], t),
                    std::lerp(row.dark[2], row.bright[2], t));
        }
    }
    // Set after the loop, so that no row of the table can overwrite it.
    palette[kSlotIndex] = 0x0c02;  // what the game paints behind the icon strips, where they leave a rest
    for (int i = 0; i < 16; ++i) { // from embers over flame to white
        const double t = i / 15.0;
        // Red passes 1 from shade 8 on and blue is below 0 up to that shade, so rgb has to cope
        // with values outside 0 to 1.
        palette[static_cast<std::size_t>(kFireRamp + i)] =
            rgb(0.25 + 1.6 * t, 1.5 * t * t + 0.05, 1.6 * (t - 0.55));
    }
    return palette;
}

std::array<std::uint16_t, 128> sideColours() {
    // Blue, red, green, purple, grey, brown, gold and white, as the menus call them.
    constexpr double kColours[8][3] = {{0.20, 0.40, 0.86}, {0.80, 0.15, 0.12}, {0.20, 0.62, 0.26},
                                       {0.55, 0.24, 0.70}, {0.52, 0.53, 0.55}, {0.48, 0.29, 0.14},
                                       {0.90, 0.70, 0.14}, {0.90, 0.90, 0.92}};
    std::array<std::uint16_t, 128> colours{};
    for (int i = 0; i < 128; ++i) {
        const double* colour = kColours[i / 16];
        // % and / go from left to right, so this is (i % 16) / 15.0. For i = 20 that is side 1,
        // shade 4, t = 0.27. `pale` starts above t = 0.62 and adds up to 0.21 to all channels
        // alike, which turns the lightest shades whitish.
        const double t = i % 16 / 15.0, light = 0.14 + 1.02 * t, pale = 0.55 * std::max(0.0, t - 0.62);
        colours[static_cast<std::size_t>(i)] =
            rgb(colour[0] * light + pale, colour[1] * light + pale, colour[2] * light + pale);
    }
    return colours;
}

} // namespace sampledata
