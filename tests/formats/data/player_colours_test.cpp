/*
 * Checks the colour arithmetic for players: the perceived difference of two colours, the nearest
 * preset, the verdict on a custom colour, its ramp of shades and the way to hue and back. The
 * difference formula is held against published values. Plain colours are written as 0xRRGGBB,
 * while the ramp has red in the lowest byte and alpha in the highest.
 */
#include "formats/data/player_colours.h"

#include <gtest/gtest.h>

namespace vyr::formats {
namespace {

// Pairs published with the formula; they cover its hues on both sides of zero and colours without hue.
TEST(PlayerColours, DifferAsPublished) {
    // The third and fourth pair differ by 0.0002 in one value, but the hues pass from just under
    // to just over 180 degrees apart, so the mean hue jumps to the other side and 7.1792 becomes
    // 7.2195.
    const struct {
        Lab a, b;
        double difference;
    } pairs[] = {{{50, 2.6772, -79.7751}, {50, 0, -82.7485}, 2.0425},
                 {{50, 0, 0}, {50, -1, 2}, 2.3669},
                 {{50, 2.49, -0.001}, {50, -2.49, 0.0009}, 7.1792},
                 {{50, 2.49, -0.001}, {50, -2.49, 0.0011}, 7.2195},
                 {{50, 2.5, 0}, {50, 0, -2.5}, 4.3065},
                 {{50, 2.5, 0}, {73, 25, -18}, 27.1492},
                 {{60.2574, -34.0099, 36.2677}, {60.4626, -34.1751, 39.4387}, 1.2644},
                 {{2.0776, 0.0795, -1.135}, {0.9033, -0.0636, -0.5514}, 0.9082}};
    for (const auto& [a, b, difference] : pairs) {
        // Half a unit of the fourth decimal, which is the precision of the table.
        EXPECT_NEAR(deltaE2000(a, b), difference, 0.00005);
        EXPECT_NEAR(deltaE2000(b, a), difference, 0.00005);
    }
}

TEST(PlayerColours, PresetsAreTheirOwnNearest) {
    for (int i = 0; i < 8; i++) EXPECT_EQ(nearestPreset(presetRgb(i)), i);
    // An index outside 0 to 7 still gives a colour.
    EXPECT_EQ(presetRgb(-5), 0x5A7394u);
    EXPECT_EQ(presetRgb(12), 0x8C6342u);
}

TEST(PlayerColours, UnusableOnesGetASuggestion) {
    // With no colours taken, the verdict depends on the colour alone: 1 for black, 2 for white, 3
    // for grey.
    EXPECT_EQ(checkCustomColour(0x000000, {}).verdict, 1);
    EXPECT_EQ(checkCustomColour(0x000000, {}).suggestion, 0x413821u);
    EXPECT_EQ(checkCustomColour(0xFFFFFF, {}).verdict, 2);
    EXPECT_EQ(checkCustomColour(0x808080, {}).verdict, 3);

    const std::uint32_t taken[]{presetRgb(0), presetRgb(1), presetRgb(2)};
    const CustomColourCheck free = checkCustomColour(presetRgb(3), taken);
    EXPECT_EQ(free.verdict, 0);
    // A usable colour has no conflict and no suggestion, shown as -1 and 0.
    EXPECT_EQ(free.conflict, -1);
    EXPECT_EQ(free.suggestion, 0u);
    const CustomColourCheck close = checkCustomColour(presetRgb(2), taken);
    EXPECT_EQ(close.verdict, 4);
    // The place in the list of taken colours, which here equals the number of the preset.
    EXPECT_EQ(close.conflict, 2);
    EXPECT_EQ(close.suggestion, 0x65AD6Eu);
}

TEST(PlayerColours, ShadesRunFromDarkToLight) {
    const auto ramp = makeColourRamp(0x5A7394);
    // Shade 8 is the colour itself with red and blue swapped: 5A7394 becomes 94735A below the
    // alpha byte.
    EXPECT_EQ(ramp[8], 0xFF94735Au);
    for (const auto& [shade, expected] : {std::pair{ramp[0], 0xFF2A1C11u}, std::pair{ramp[15], 0xFFE9D2C0u}})
        for (int shift = 0; shift < 32; shift += 8)
            EXPECT_NEAR(shade >> shift & 255, expected >> shift & 255, 1) << std::hex << shade;
    // Colours that no screen can show in all shades still give shades.
    for (const std::uint32_t strong : {0xFF0000u, 0x00FF00u, 0x0000FFu, 0xFFFF00u})
        EXPECT_LT(rgbToLab(makeColourRamp(strong)[0]).L, 60);
}

TEST(PlayerColours, HueAndBack) {
    for (const std::uint32_t rgb : {0xD64A42u, 0x5A9473u, 0x73007Bu, 0x123456u, 0xFF0001u}) {
        float hue = 0, saturation = 0, value = 0;
        rgbToHsv(rgb, hue, saturation, value);
        EXPECT_EQ(hsvToRgb(hue, saturation, value), rgb);
        // Hue is a circle, so a full turn less must give the same colour.
        EXPECT_EQ(hsvToRgb(hue - 360, saturation, value), rgb);
    }
    // Grey has no hue: the old value stays, so that a hue chosen before is not lost, and only the
    // saturation drops to 0.
    float hue = 77, saturation = 1, value = 1;
    rgbToHsv(0x808080, hue, saturation, value);
    EXPECT_EQ(hue, 77);
    EXPECT_EQ(saturation, 0);
}

} // namespace
} // namespace vyr::formats
