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
    return {};
}

std::array<std::uint16_t, 256> spritePalette() {
    struct RampRow {
        Ramp ramp;
        double red, green, blue; // at full light
        double dark;             // how much of it is left in the darkest shade
    };
    constexpr RampRow kRamps[] = {
        {kHullRamp, 0.86, 0.74, 0.56, 0.16},  {kDarkRamp, 0.50, 0.46, 0.42, 0.08},
        {kLampRamp, 1.00, 0.94, 0.70, 0.35},  {kSmokeRamp, 0.62, 0.60, 0.58, 0.12},
        {kDustRamp, 0.92, 0.74, 0.50, 0.22},  {kSpiceRamp, 0.94, 0.50, 0.18, 0.22},
        {kGreenRamp, 0.62, 1.00, 0.50, 0.10}, {kBlueRamp, 0.50, 0.72, 1.00, 0.10},
        {kStoneRamp, 0.80, 0.78, 0.74, 0.14}, {kRedRamp, 1.00, 0.28, 0.20, 0.16},
        {kHouseRamp, 0.95, 0.95, 0.95, 0.12},
    };
    std::array<std::uint16_t, 256> palette{};
    for (const RampRow& row : kRamps) {
        for (int i = 0; i < 16; ++i) {
            const double light = std::lerp(row.dark, 1.0, i / 15.0);
            palette[static_cast<std::size_t>(row.ramp + i)] =
                rgb(row.red * light, row.green * light, row.blue * light);
        }
    }
    for (int i = 0; i < 16; ++i) { // from embers over flame to white
        const double t = i / 15.0;
        palette[static_cast<std::size_t>(kFireRamp + i)] =
            rgb(0.25 + 1.6 * t, 1.5 * t * t + 0.05, 1.6 * (t - 0.55));
    }
    return palette;
}

std::array<std::uint16_t, 128> sideColours() {
    constexpr double kColours[8][3] = {{0.24, 0.44, 0.92}, {0.86, 0.18, 0.14}, {0.22, 0.72, 0.28},
                                       {0.60, 0.26, 0.76}, {0.92, 0.66, 0.18}, {0.24, 0.74, 0.74},
                                       {0.78, 0.78, 0.78}, {0.92, 0.48, 0.64}};
    std::array<std::uint16_t, 128> colours{};
    for (int i = 0; i < 128; ++i) {
        const double* colour = kColours[i / 16];
        const double light = 0.18 + 0.9 * (i % 16) / 15, pale = std::max(0.0, (i % 16 - 11) * 0.06);
        colours[static_cast<std::size_t>(i)] =
            rgb(colour[0] * light + pale, colour[1] * light + pale, colour[2] * light + pale);
    }
    return colours;
}

} // namespace sampledata
