/*
 * Fills a colour canvas pixel by pixel from noise, then lays rendered machines over it.
 * paintDesert works from back to front: the sky over the whole canvas, then layers of land that
 * cover what is below their crests, and last the vehicles, whose shadows need finished ground to
 * darken. paintRelief has a single height function instead and lights it by its slope. Both take
 * their colours through shade(), which returns them packed, so a second blend has to unpack them
 * first.
 */
#include "sampledata/art/scene.h"

#include "sampledata/art/machines.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"
#include "sampledata/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sampledata {

namespace {

// Colours are red, green and blue as shares from 0 to 1. Dunes run from `shade` where they are
// dark to `sand` where they are fully lit.
struct Light {
    double high[3], low[3]; // the sky above and at the horizon
    double sand[3], shade[3];
    double sunX, sunY; // share of the picture
};
// The value of Scene is the index, so the rows must keep the order of that enum.
constexpr Light kLights[] = {
    {{0.24, 0.16, 0.30}, {0.98, 0.62, 0.30}, {0.93, 0.60, 0.32}, {0.30, 0.17, 0.17}, 0.72, 0.36},
    {{0.36, 0.52, 0.70}, {0.97, 0.86, 0.66}, {0.95, 0.76, 0.48}, {0.44, 0.30, 0.23}, 0.24, 0.28},
    {{0.42, 0.30, 0.20}, {0.84, 0.58, 0.34}, {0.80, 0.55, 0.32}, {0.30, 0.19, 0.13}, 0.55, 0.25},
    {{0.04, 0.05, 0.12}, {0.30, 0.30, 0.46}, {0.46, 0.44, 0.52}, {0.08, 0.08, 0.15}, 0.80, 0.20},
};

// `more` brightens red in full, green by 0.8 and blue by half, so added light looks warm.
std::uint16_t shade(const double (&from)[3], const double (&to)[3], double t, double more = 0) {
    return rgb(std::lerp(from[0], to[0], t) + more, std::lerp(from[1], to[1], t) + more * 0.8,
               std::lerp(from[2], to[2], t) + more * 0.5);
}

struct Traveller {
    std::string_view key;
    double x, y; // share of the picture
    double size;
    double facing;
};

} // namespace

// picture.x and picture.y are taken off, so (x, y) is where the origin comes to lie and not the
// corner. Pixels outside the canvas are skipped, which lets a picture hang over an edge. `side`
// picks 16 of the 128 side colours and must be 0 to 7.
void paste(ColourCanvas& canvas, const Frame& picture, int x, int y, int side) {
    static const std::array<std::uint16_t, 256> palette = spritePalette();
    static const std::array<std::uint16_t, 128> sides = sideColours();
    for (int row = 0; row < picture.height; ++row) {
        for (int column = 0; column < picture.width; ++column) {
            const std::uint8_t pixel =
                picture.indexed[static_cast<std::size_t>(row * picture.width + column)];
            const int px = x - picture.x + column, py = y - picture.y + row;
            if (pixel == 0 || px < 0 || py < 0 || px >= canvas.width || py >= canvas.height) continue;
            std::uint16_t& below = canvas.pixels[static_cast<std::size_t>(py * canvas.width + px)];
            // The shift halves all three channels at once, but the low bit of one slides into the
            // next; 0x3def clears those bits. White, 0x7fff, becomes 0x3def, which is 15 of 31 in
            // each channel.
            below = pixel == kShadowIndex ? static_cast<std::uint16_t>(below >> 1 & 0x3def)
                    : pixel >= kHouseRamp ? sides[static_cast<std::size_t>(16 * side + pixel - kHouseRamp)]
                                          : palette[pixel];
        }
    }
}

void paintDesert(ColourCanvas& canvas, Scene scene, int side) {
    const Light& light = kLights[static_cast<std::size_t>(scene)];
    const int width = canvas.width, height = canvas.height;
    // Ten apart, so that the offsets up to 8 used below do not reach the next scene's seeds.
    const auto seed = static_cast<std::uint32_t>(scene) * 10 + 3;
    const double horizon = 0.50 * height, sunX = light.sunX * width, sunY = light.sunY * height;
    const double radius = scene == Scene::Night ? 13 : 20;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const double up = std::clamp(y / horizon, 0.0, 1.0), away = std::hypot(x - sunX, y - sunY);
            // The noise changes over four times faster downwards than sideways, which stretches
            // the clouds. Taking off 0.25 leaves clear sky between them.
            const double cloud = std::max(0.0, noise(x * 0.008, y * 0.035, seed) +
                                                   0.5 * noise(x * 0.02, y * 0.09, seed + 1) - 0.25);
            // At the rim the glow drops from 1 to 0.42, which gives the disc a hard edge; 42
            // pixels further out about 0.15 is left, besides the clouds' part.
            double glow = away < radius ? 1 : 0.42 * std::exp(-(away - radius) / 42) + 0.10 * cloud;
            if (scene == Scene::Night && noise(x * 7, y * 7, seed + 2) > 0.994) glow = 0.6; // stars
            const double dither = noise(x, y, 91) * 0.014;
            // Squared, so that the high colour reaches far down: half way to the horizon just a
            // quarter of the low one is mixed in.
            canvas.dot(x, y, shade(light.high, light.low, up * up, glow + dither));
        }
    }
    // Table mountains far away, then dunes, each nearer one larger.
    constexpr int kLayers = 6;
    for (int layer = 0; layer < kLayers; ++layer) {
        // The squares crowd the far layers together: layer 1 lies 0.017 of the height below layer
        // 0, the last one 0.155 below its neighbour.
        const double near = static_cast<double>(layer) / (kLayers - 1), haze = 0.62 * (1 - near) * (1 - near);
        const double base = horizon + 0.43 * height * near * near - 6, swell = 6 + 34 * near;
        const auto crest = [&](double x) {
            if (layer == 0) {
                // Clamping at 1 cuts the rock off into flat tops, and clamping at 0 leaves gaps
                // between them.
                const double rock = noise(x * 0.018, 3, seed + 5) + 0.3 * noise(x * 0.06, 4, seed + 5);
                return base - 26 * std::clamp(rock * 3 - 0.4, 0.0, 1.0) - 3 * noise(x * 0.1, 5, seed);
            }
            // 40 * layer reads another stretch of noise, or the dunes would repeat one behind the
            // other.
            const double roll = noise(x * 0.011 / (0.5 + near) + 40 * layer, 2, seed + 6);
            return base - swell * (1 - std::abs(roll) * 1.7); // sharp crests
        };
        for (int x = 0; x < width; ++x) {
            const double top = crest(x), slope = (crest(x + 3) - crest(x - 3)) / 6;
            for (int y = std::max(0, static_cast<int>(top)); y < height; ++y) {
                const double down = (y - top) / (swell + 30);
                // y grows downwards, so a positive slope falls to the right and is lit when the
                // sun is on the right. The effect fades within 90 pixels of the sun, or the light
                // would jump from one flank to the other beneath it.
                const double facing =
                    std::clamp(0.5 + 1.3 * slope * std::clamp((sunX - x) / 90, -1.0, 1.0), 0.0, 1.0);
                const double ripple = layer == 0 ? 0.25 * noise(x * 0.15, y * 0.05, seed + 8)
                                                 : 0.10 * std::sin((y - top) * 1.1 / (0.5 + near) +
                                                                   5 * noise(x * 0.03, y * 0.05, seed + 7));
                const double lit = std::clamp((layer == 0 ? 0.35 : 0.18 + 0.80 * facing - 0.35 * down) +
                                                  ripple * (0.3 + near) + (y - top < 1.5 ? 0.25 : 0),
                                              0.0, 1.0);
                const std::uint16_t sand = shade(light.shade, light.sand, lit, noise(x, y, 92) * 0.015);
                const double far[3] = {(sand >> 10) / 31.0, (sand >> 5 & 31) / 31.0, (sand & 31) / 31.0};
                canvas.dot(x, y, shade(far, light.low, haze));
            }
        }
    }
    constexpr Traveller kTravellers[] = {{"CARRYALL", 0.92, 0.17, 0.9, 20},
                                         {"HARVESTER", 0.24, 0.80, 2.9, 10},
                                         {"COMBAT_TANK", 0.55, 0.70, 2.1, 12},
                                         {"COMBAT_TANK", 0.74, 0.86, 3.1, 13},
                                         {"TRIKE", 0.44, 0.90, 2.5, 11}};
    constexpr std::string_view kTanks[] = {"COMBAT_TANK_V", "COMBAT_TANK_M", "COMBAT_TANK_I"};
    for (const Traveller& one : kTravellers) {
        // Side 4, for example, takes 4 % 3 = 1, COMBAT_TANK_M.
        Machine drawn = machine(one.key == "COMBAT_TANK" ? kTanks[side % 3] : one.key);
        drawn.body.add(drawn.turret);
        // Less flatness and more tallness than View's defaults give a lower viewpoint, to suit a
        // picture with a horizon.
        paste(canvas,
              render(drawn.body, {.facing = one.facing,
                                  .zoom = one.size,
                                  .flatness = 0.45,
                                  .tallness = 0.90,
                                  .shadow = !drawn.flies}),
              static_cast<int>(one.x * width), static_cast<int>(one.y * height), side);
    }
}

void paintRelief(ColourCanvas& canvas) {
    const auto high = [](double x, double y) {
        // Highest where the noise passes through zero, which draws lines of ridges. Low ground is
        // then cut to 0 for the plains, and the fine roughness comes after the cut so that they
        // keep some grain.
        const double ridge = 1 - std::abs(noise(x * 0.012, y * 0.012, 11)) * 2 +
                             0.5 * (1 - std::abs(noise(x * 0.03, y * 0.03, 12)) * 2);
        return std::max(0.0, 0.9 * noise(x * 0.006 + 3, y * 0.006, 13) + 0.45 * ridge - 0.1) +
               0.05 * noise(x * 0.12, y * 0.12, 14);
    };
    constexpr double kSand[3] = {0.80, 0.62, 0.40}, kRock[3] = {0.50, 0.33, 0.23};
    for (int y = 0; y < canvas.height; ++y) {
        for (int x = 0; x < canvas.width; ++x) {
            // Ground that rises to the lower right faces the sun in the upper left and comes out
            // lighter.
            const double here = high(x, y), slope = high(x + 2, y + 2) - high(x - 2, y - 2);
            const double dunes =
                here < 0.06 ? 0.05 * std::sin(0.5 * y + 0.2 * x + 6 * noise(x * 0.03, y * 0.03, 15)) : 0;
            const double light = std::clamp(0.92 + 2.6 * slope + dunes, 0.35, 1.3);
            const std::uint16_t ground =
                shade(kSand, kRock, std::clamp(here * 2.2, 0.0, 1.0), noise(x, y, 93) * 0.015);
            canvas.dot(x, y,
                       rgb((ground >> 10) / 31.0 * light, (ground >> 5 & 31) / 31.0 * light,
                           (ground & 31) / 31.0 * light));
        }
    }
}

} // namespace sampledata
