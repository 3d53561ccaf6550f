/*
 * Turns the light of the hour and a clock into the record that the storm's shaders read. Three
 * dust tones are mixed from shade and direct sun, then drawn towards fixed night colours;
 * direction, wind and strengths fill the other fields. Without a light, or with a neutral one, the
 * colours are those of a plain white day. Lightning position, bolt, puffs and discs are left at
 * zero here.
 */
#include "render/battlefield/haze_look.h"
#include "render/battlefield/noise.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render {

namespace {

constexpr std::array<float, 3> kPlainSun{-0.5417f, 0.6428f, -0.5417f};

} // namespace

double hazeClockStart() {
    // The switch is read once, at the first call; text that is no number counts as 0.
    static const double start = [] {
        const char* text = switchValue("VYR_HAZE_CLOCK");
        return text && *text ? std::clamp(std::atof(text), 0.0, 3599.0) : 0.0;
    }();
    return start;
}

HazeLook hazeLook(const SceneLight* light, double clockSeconds, float mapWidth, float mapHeight,
                  const std::array<float, 3>* baseSun) {
    const std::array<float, 3> base = baseSun ? *baseSun : kPlainSun,
                               s = light ? light->sunDirection(base) : base;
    Rgb sun{1, 1, 1}, ambient{1, 1, 1};
    float elevation = 1, night = 0, boost = 1;
    if (light && !light->neutral) {
        sun = light->sun;
        ambient = light->ambient;
        elevation = std::clamp(light->sunElevation, 0.0f, 1.0f);
        // The argument runs from 0 at a night value of 0.62 to 1 at full night.
        night = smoothstep((light->night - 0.62f) / 0.38f);
        boost = 1 + (1 - night) * (1 - elevation) * 0.6f; // a low sun has stronger colours
    }

    HazeLook look;
    const auto dust = [&](Vec4& colour, float shade, float direct, const Rgb& tint, const Rgb& atNight) {
        Rgb c{};
        for (std::size_t i = 0; i < 3; ++i) c[i] = (shade * ambient[i] + direct * sun[i]) * tint[i];
        // The boost pushes each channel away from this grey, which keeps the brightness. At full
        // night the fixed colour replaces the result entirely.
        const float grey = 0.2126f * c[0] + 0.7152f * c[1] + 0.0722f * c[2];
        for (std::size_t i = 0; i < 3; ++i)
            colour[i] = std::lerp(grey + (c[i] - grey) * boost, atNight[i], night);
    };
    dust(look.lo, 0.7f, 0.3f * elevation, {0.33f, 0.23f, 0.15f}, {0.052f, 0.05f, 0.062f});
    dust(look.mid, 0.45f, 0.55f * elevation, {0.52f, 0.4f, 0.27f}, {0.125f, 0.118f, 0.142f});
    dust(look.hi, 0.25f, 0.75f * std::pow(elevation, 0.7f), {0.6f, 0.46f, 0.31f}, {0.182f, 0.172f, 0.204f});

    const float h = std::hypot(s[0], s[2]);
    // Relief grows as the sun sinks. The plain sun has h = 0.766 over a height of 0.643, so the
    // result is about 1.
    look.lo[3] = std::clamp(h / std::max(s[1], 0.2f) / 1.19f, 0.8f, 1.5f);
    look.mid[3] = 1;
    if (const char* detail = switchValue("VYR_HAZE_DETAIL"); detail && *detail)
        look.mid[3] = std::clamp(static_cast<float>(std::atof(detail)), 0.0f, 2.0f);
    look.hi[3] = 1 - 0.25f * night;
    look.wind = {0.9079593f, -0.4190582f, static_cast<float>(clockSeconds), 1};
    look.map = {mapWidth, mapHeight, 0, 0};
    // A light straight overhead has no ground direction to normalise, so a fixed diagonal is used.
    look.sun = h > 0.001f ? Vec4{s[0] / h, s[2] / h, night, 0} : Vec4{-0.7071f, -0.7071f, night, 0};
    look.warm = {std::lerp(1.1f, 1.03f, night), std::lerp(0.94f, 1.0f, night), std::lerp(0.8f, 0.96f, night),
                 1};
    look.flashCol = {std::lerp(0.27f, 0.15f, night), std::lerp(0.255f, 0.19f, night), 0.27f, 0};
    return look;
}

} // namespace vyr::render
