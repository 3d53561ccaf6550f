/*
 * Converts packed RGB to CIE Lab and OKLab and back, to judge and to shade the colours of sides. A
 * chosen colour goes through rgbToLab, is held against limits of lightness and chroma and then, by
 * deltaE2000, against the taken colours; if it fails, a grid search around it looks for a
 * replacement by the same tests. Ramps are built in OKLab instead, where lightness and colour
 * strength are changed separately. The HSV functions stand apart from both. Nothing outlives a
 * call but a lookup table that is filled once.
 */
#include "formats/data/player_colours.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

namespace vyr::formats {

namespace {

using Vector = std::array<double, 3>;
using Matrix = std::array<Vector, 3>;

// The position is the preset's number, which customColourOf packs into three bits, so there is no
// room for a ninth.
constexpr std::array<std::uint32_t, 8> kPreset{0x5A7394, 0xD64A42, 0x5A9473, 0x73007B,
                                               0x848484, 0x7B2910, 0x9C8408, 0x8C6342};

// What a side's colour must keep to.
constexpr double kDarkest = 22, kLightest = 88, kGreyest = 14, kClosest = 10;

// Each row sums to the matching entry of kWhite, so full white comes out with L near 100 and a and
// b near 0. Change the two together.
constexpr Matrix kRgbToXyz{
    {{0.4124564, 0.3575761, 0.1804375}, {0.2126729, 0.7151522, 0.072175}, {0.0193339, 0.119192, 0.9503041}}};
constexpr Matrix kXyzToRgb{{{3.2404542, -1.5371385, -0.4985314},
                            {-0.969266, 1.8760108, 0.041556},
                            {0.0556434, -0.2040259, 1.0572252}}};
constexpr Vector kWhite{0.95047, 1, 1.08883};
// Where the cube root gives way to a straight line. Both pieces give 6/29 at kEpsilon, so there is
// no jump; that point is L = 8.
constexpr double kEpsilon = 216.0 / 24389, kKappa = 24389.0 / 27;

// OKLab, by way of the eye's three cones.
constexpr Matrix kRgbToCones{{{0.4122214708, 0.5363325363, 0.0514459929},
                              {0.2119034982, 0.6806995451, 0.1073969566},
                              {0.0883024619, 0.2817188376, 0.6299787005}}};
constexpr Matrix kConesToOklab{{{0.2104542553, 0.7936177850, -0.0040720468},
                                {1.9779984951, -2.4285922050, 0.4505937099},
                                {0.0259040371, 0.7827717662, -0.8086757660}}};
// Undoes kConesToOklab, as kConesToRgb undoes kRgbToCones; a change to one matrix of a pair needs
// a new inverse.
constexpr Matrix kOklabToCones{
    {{1, 0.3963377774, 0.2158037573}, {1, -0.1055613458, -0.0638541728}, {1, -0.0894841775, -1.2914855480}}};
constexpr Matrix kConesToRgb{{{4.0767416621, -3.3077115913, 0.2309699292},
                              {-1.2684380046, 2.6097574011, -0.3413193965},
                              {-0.0041960863, -0.7034186147, 1.7076147010}}};

// The shades of a side: how dark or light, and how colourful, next to its colour.
constexpr std::array<double, 8> kDark{0.409, 0.481, 0.59, 0.654, 0.718, 0.801, 0.864, 0.941};
// Shares of the way from the colour's own lightness to white, for shades 8 to 15, whereas kDark
// multiplies the lightness.
constexpr std::array<double, 8> kLight{0, 0.081, 0.163, 0.283, 0.371, 0.465, 0.571, 0.685};
constexpr std::array<double, 16> kChroma{0.532, 0.686, 0.732, 0.836, 0.911, 0.98,  0.975, 1.044,
                                         1.0,   0.992, 0.946, 0.911, 0.858, 0.835, 0.763, 0.636};

Vector multiply(const Matrix& matrix, const Vector& v) {
    Vector result;
    for (std::size_t i = 0; i < 3; i++)
        result[i] = matrix[i][0] * v[0] + matrix[i][1] * v[1] + matrix[i][2] * v[2];
    return result;
}

double radians(double degrees) {
    return degrees * std::numbers::pi / 180;
}

// Undoes the sRGB curve through a table built on the first call. The masks drop whatever stands
// above the 24 colour bits.
Vector linearRgb(std::uint32_t rgb) {
    static const std::array<double, 256> kLinear = [] {
        std::array<double, 256> table;
        for (std::size_t i = 0; i < table.size(); i++) {
            const double c = static_cast<double>(i) / 255;
            table[i] = c <= 0.04045 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4);
        }
        return table;
    }();
    return {kLinear[rgb >> 16 & 255], kLinear[rgb >> 8 & 255], kLinear[rgb & 255]};
}

// A channel slightly below 0 takes the straight branch, so pow never gets a negative base, and the
// clamp then brings it to 0.
std::uint32_t encodeChannel(double linear) {
    const double encoded = linear <= 0.0031308 ? 12.92 * linear : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
    return static_cast<std::uint32_t>(std::lround(std::clamp(encoded, 0.0, 1.0) * 255));
}

std::uint32_t encodeRgb(const Vector& linear) {
    return encodeChannel(linear[0]) << 16 | encodeChannel(linear[1]) << 8 | encodeChannel(linear[2]);
}

bool within(const Vector& colour, double tolerance) {
    return std::ranges::all_of(colour, [=](double c) { return c >= -tolerance && c <= 1 + tolerance; });
}

// The inverse of rgbToLab up to linear light. Many Lab values have no RGB colour, so the channels
// can fall outside 0 to 1 and the caller has to test them with within.
Vector labToLinearRgb(const Lab& lab) {
    const double y = (lab.L + 16) / 116;
    Vector xyz{y + lab.a / 500, y, y - lab.b / 200};
    for (std::size_t i = 0; i < 3; i++) {
        const double cube = xyz[i] * xyz[i] * xyz[i];
        xyz[i] = (cube > kEpsilon ? cube : (116 * xyz[i] - 16) / kKappa) * kWhite[i];
    }
    return multiply(kXyzToRgb, xyz);
}

// The order decides when several limits are broken: black is also grey but gets 1, and white gets
// 2. A colour exactly on a limit passes.
std::int32_t extremeOf(const Lab& lab) {
    if (lab.L < kDarkest) return 1;
    if (lab.L > kLightest) return 2;
    return std::hypot(lab.a, lab.b) < kGreyest ? 3 : 0;
}

// The colour nearest to this one that sides can have beside the taken ones.
std::uint32_t suggestColour(const Lab& wanted, std::span<const Lab> taken) {
    const double chroma = std::hypot(wanted.a, wanted.b), hue = std::atan2(wanted.b, wanted.a);
    std::uint32_t suggestion = 0;
    double nearest = std::numeric_limits<double>::infinity();
    // Tries 31 hues, 21 lightnesses and 15 strengths, 9765 candidates in all, and keeps the one
    // nearest to the wanted colour.
    for (int turn = -90; turn <= 90; turn += 6)
        for (int lighter = -40; lighter <= 40; lighter += 4)
            for (int stronger = -30; stronger <= 40; stronger += 5) {
                // The floor of 16 here, and 24 to 86 for lightness below, lie two units inside the
                // limits of extremeOf, which leaves room for rounding to whole channels.
                const double newHue = hue + radians(turn), newChroma = std::max(16.0, chroma + stronger);
                const Vector linear =
                    labToLinearRgb({std::clamp(wanted.L + lighter, 24.0, 86.0), newChroma * std::cos(newHue),
                                    newChroma * std::sin(newHue)});
                if (!within(linear, 0.002)) continue;
                const std::uint32_t rgb = encodeRgb(linear);
                // The tests use the rounded colour, not the grid point, because the rounded one is
                // what gets returned.
                const Lab lab = rgbToLab(rgb);
                const auto tooClose = [&](const Lab& other) { return deltaE2000(lab, other) < kClosest; };
                if (extremeOf(lab) != 0) continue;
                const double distance = deltaE2000(lab, wanted);
                // The distance is compared first, so the walk over the taken colours is spared for
                // candidates that could not win anyway.
                if (distance >= nearest || std::ranges::any_of(taken, tooClose)) continue;
                nearest = distance;
                suggestion = rgb;
            }
    // Still 0 if no candidate passed. That cannot be mistaken for a find, since black is too dark
    // to be suggested.
    return suggestion;
}

} // namespace

// An index out of range gives the nearest end: -1 the first preset, 9 the last.
std::uint32_t presetRgb(std::int32_t index) {
    return kPreset[static_cast<std::size_t>(std::clamp(index, 0, 7))];
}

// On a tie the lower index wins, as min_element returns the first smallest.
std::int32_t nearestPreset(std::uint32_t rgb) {
    const auto distance = [rgb](std::uint32_t preset) { return colourDistance(rgb, preset); };
    return static_cast<std::int32_t>(std::ranges::min_element(kPreset, {}, distance) - kPreset.begin());
}

std::int32_t colourExtreme(std::uint32_t rgb) {
    return extremeOf(rgbToLab(rgb));
}

// The limits come before the taken colours: a colour that breaks one is not compared with the
// others, and conflict stays -1.
CustomColourCheck checkCustomColour(std::uint32_t rgb, std::span<const std::uint32_t> taken) {
    const Lab wanted = rgbToLab(rgb);
    std::vector<Lab> others;
    for (const std::uint32_t colour : taken) others.push_back(rgbToLab(colour));
    CustomColourCheck check;
    check.verdict = extremeOf(wanted);
    // Starting at the limit makes one comparison do two jobs: distances of 12, 8, 9 and 6 skip the
    // first, take the second, skip the third and end with conflict 3.
    double nearest = kClosest;
    if (check.verdict == 0) {
        for (std::size_t i = 0; i < others.size(); i++) {
            const double distance = deltaE2000(wanted, others[i]);
            if (distance >= nearest) continue;
            nearest = distance;
            check.verdict = 4;
            check.conflict = static_cast<std::int32_t>(i);
        }
    }
    if (check.verdict != 0) check.suggestion = suggestColour(wanted, others);
    return check;
}

std::array<std::uint32_t, 16> makeColourRamp(std::uint32_t rgb) {
    Vector cones = multiply(kRgbToCones, linearRgb(rgb));
    for (double& cone : cones) cone = std::cbrt(cone);
    const auto [lightness, a, b] = multiply(kConesToOklab, cones);

    std::array<std::uint32_t, 16> ramp;
    for (std::size_t i = 0; i < ramp.size(); i++) {
        std::uint32_t shade = rgb;
        // The colour itself is passed on untouched, so it cannot shift by rounding on the way
        // through OKLab and back.
        if (i != 8) {
            // With a lightness of 0.6, shade 0 gets 0.409 * 0.6 = 0.245 and shade 15 gets 0.6 +
            // 0.685 * 0.4 = 0.874.
            const double light = i < 8 ? kDark[i] * lightness : lightness + kLight[i - 8] * (1 - lightness);
            Vector linear{};
            double strength = kChroma[i];
            // Scaling a and b alike keeps the hue while the colour fades. If the 25th try still
            // does not fit, its result is used and encodeRgb clamps it.
            for (int tries = 0; tries <= 24; tries++, strength *= 0.9) { // weaker until it can be shown
                linear = multiply(kOklabToCones, {light, strength * a, strength * b});
                for (double& cone : linear) cone = cone * cone * cone;
                linear = multiply(kConesToRgb, linear);
                if (within(linear, 0.0005)) break;
            }
            shade = encodeRgb(linear);
        }
        // Swaps red and blue and sets full alpha: 0xD64A42 becomes 0xFF424AD6.
        ramp[i] = (shade >> 16 & 255) | (shade & 0xff00) | (shade & 255) << 16 | 0xff000000u;
    }
    return ramp;
}

double colourDistance(std::uint32_t a, std::uint32_t b) {
    return deltaE2000(rgbToLab(a), rgbToLab(b));
}

Lab rgbToLab(std::uint32_t rgb) {
    Vector f = multiply(kRgbToXyz, linearRgb(rgb));
    for (std::size_t i = 0; i < 3; i++) {
        f[i] /= kWhite[i];
        f[i] = f[i] > kEpsilon ? std::cbrt(f[i]) : (kKappa * f[i] + 16) / 116;
    }
    return {116 * f[1] - 16, 500 * (f[0] - f[1]), 200 * (f[1] - f[2])};
}

double deltaE2000(const Lab& first, const Lab& second) {
    constexpr double kPower25 = 6103515625; // 25 to the seventh
    // Rises from 0 for greys towards 1 for strong colours, and is about 0.71 at a chroma of 25.
    const auto share = [](double chroma) {
        const double power = std::pow(chroma, 7);
        return std::sqrt(power / (power + kPower25));
    };
    const auto hueOf = [](double a, double b) {
        const double hue = a == 0 && b == 0 ? 0 : std::atan2(b, a) * 180 / std::numbers::pi;
        return hue < 0 ? hue + 360 : hue;
    };
    const double grey =
        0.5 * (1 - share((std::hypot(first.a, first.b) + std::hypot(second.a, second.b)) / 2));
    // Stretches a by up to half for near greys and hardly at all for strong colours. Chroma and
    // hue below must use the stretched values.
    const double a1 = first.a * (1 + grey), a2 = second.a * (1 + grey);
    const double chroma1 = std::hypot(a1, first.b), chroma2 = std::hypot(a2, second.b);
    const double hue1 = hueOf(a1, first.b), hue2 = hueOf(a2, second.b);

    // A grey has hue 0 here, so when either colour is grey the undivided sum is simply the other
    // one's hue.
    double turn = 0, meanHue = hue1 + hue2;
    if (chroma1 * chroma2 != 0) {
        turn = hue2 - hue1;
        // Goes the short way round the circle: hues 340 and 10 give a turn of 30, not -330, and a
        // mean of (350 + 360) / 2 = 355.
        if (std::abs(turn) > 180) {
            turn += turn > 0 ? -360 : 360;
            meanHue += meanHue < 360 ? 360 : -360;
        }
        meanHue /= 2;
    }
    const double lightness = second.L - first.L, chroma = chroma2 - chroma1;
    const double hue = 2 * std::sqrt(chroma1 * chroma2) * std::sin(radians(turn / 2));

    const double meanChroma = (chroma1 + chroma2) / 2;
    // Differences in lightness count in full at a mean L of 50 and less towards both ends.
    const double fromMiddle = std::pow((first.L + second.L) / 2 - 50, 2);
    const double t = 1 - 0.17 * std::cos(radians(meanHue - 30)) + 0.24 * std::cos(radians(2 * meanHue)) +
                     0.32 * std::cos(radians(3 * meanHue + 6)) - 0.20 * std::cos(radians(4 * meanHue - 63));
    const double l = lightness / (1 + 0.015 * fromMiddle / std::sqrt(20 + fromMiddle));
    const double c = chroma / (1 + 0.045 * meanChroma);
    const double h = hue / (1 + 0.015 * meanChroma * t);
    // A correction for blues, strongest at a mean hue of 275 and fading quickly to either side; it
    // ties the chroma and hue differences together in the last term.
    const double rotation = 30 * std::exp(-std::pow((meanHue - 275) / 25, 2));
    return std::sqrt(l * l + c * c + h * h - 2 * share(meanChroma) * std::sin(radians(2 * rotation)) * c * h);
}

std::uint32_t hsvToRgb(float hue, float saturation, float value) {
    hue = std::fmod(hue, 360.0f);
    // fmod keeps the sign, so -30 becomes 330. A tiny negative hue can round to exactly 360, which
    // the % 6 below brings back to the first sector.
    if (hue < 0) hue += 360;
    value = std::clamp(value, 0.0f, 1.0f);
    const float strong = value * std::clamp(saturation, 0.0f, 1.0f);
    const float sector = hue / 60;
    const float middle = strong * (1 - std::abs(std::fmod(sector, 2.0f) - 1));
    const std::array<std::array<float, 3>, 6> sectors{{{strong, middle, 0},
                                                       {middle, strong, 0},
                                                       {0, strong, middle},
                                                       {0, middle, strong},
                                                       {middle, 0, strong},
                                                       {strong, 0, middle}}};
    std::uint32_t rgb = 0;
    // Adding value - strong lifts all three channels by the same grey part. Hue 90 at full
    // saturation and value lies in sector 1 with middle 0.5, which gives 0x80FF00.
    for (const float channel : sectors[static_cast<std::size_t>(sector) % 6])
        rgb = rgb << 8 | static_cast<std::uint32_t>(std::lround((channel + value - strong) * 255));
    return rgb;
}

void rgbToHsv(std::uint32_t rgb, float& hue, float& saturation, float& value) {
    const float r = static_cast<float>(rgb >> 16 & 255) / 255, g = static_cast<float>(rgb >> 8 & 255) / 255,
                b = static_cast<float>(rgb & 255) / 255;
    value = std::max({r, g, b});
    const float range = value - std::min({r, g, b});
    saturation = value == 0 ? 0 : range / value;
    // Leaves before dividing by a range of 0, with value and saturation already set. The caller
    // must therefore have given hue a value beforehand.
    if (range == 0) return;
    if (value == r) {
        hue = 60 * std::fmod((g - b) / range, 6.0f);
    } else {
        hue = 60 * (value == g ? (b - r) / range + 2 : (r - g) / range + 4);
    }
    // Only the red branch can go below 0: 0xFF0080 gives about -30, which becomes 330.
    if (hue < 0) hue += 360;
}

} // namespace vyr::formats
