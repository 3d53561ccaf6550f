/*
 * Turns a time of day and a lighting style into the colours, sun position and glow of the scene,
 * and that light into the shape and strength of the shadows. sceneLight takes a fixed light or,
 * for the cycle, blends two neighbouring ones by the clock. The result can then be softened by
 * calmDayCast and handed to spriteShadowWarp; the softening changes the sun's colour, which the
 * shadows read, so it matters which comes first. Apart from the cycle's length, which is read
 * once, nothing is remembered between calls.
 */
#include "render/battlefield/scene_light.h"
#include "render/battlefield/noise.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <string_view>

namespace vyr::render {

namespace {

constexpr float kDegree = std::numbers::pi_v<float> / 180;
// The order must match the values of TimeOfDay, as the names are looked up by index and the index
// is cast back.
constexpr const char* kTimes[] = {"day", "dawn", "dusk", "night", "cycle"};

// The weights add up to 1, so a grey keeps its value.
float luminance(const Rgb& colour) {
    return 0.3f * colour[0] + 0.59f * colour[1] + 0.11f * colour[2];
}

SceneLight fixedTime(TimeOfDay time, LightingStyle style) {
    SceneLight light;
    light.neutral = time == TimeOfDay::Day;
    switch (time) {
    case TimeOfDay::Dawn:
        light.sunAzimuth = -40;
        light.sunElevation = 0.62f;
        light.sun = {1.06f, 0.92f, 0.9f};
        light.ambient = {0.76f, 0.76f, 0.94f};
        light.tint = {0.95f, 0.85f, 0.92f};
        light.night = 0.3f;
        light.saturation = 0.72f;
        break;
    case TimeOfDay::Dusk:
        light.sunAzimuth = 28;
        light.sunElevation = 0.6f;
        light.sun = {1.04f, 0.78f, 0.5f};
        light.ambient = {0.48f, 0.48f, 0.64f};
        light.tint = {0.85f, 0.6f, 0.5f};
        light.night = 0.6f;
        light.saturation = 0.78f;
        break;
    case TimeOfDay::Night:
        light.sunAzimuth = 12;
        light.sunElevation = 1.1f;
        light.sun = {0.36f, 0.44f, 0.62f};
        light.ambient = {0.31f, 0.36f, 0.5f};
        light.tint = {0.24f, 0.29f, 0.42f};
        light.night = 1;
        light.saturation = 0.62f;
        break;
    case TimeOfDay::Day:
    case TimeOfDay::Cycle: break;
    }
    // The classic style ends here, and its day is simply the default light. The modern one keeps
    // the dawn, dusk and night colours from above and adds glow and gloss.
    if (style == LightingStyle::Classic) return light;

    light.neutral = false;
    light.modern = true;
    light.bloom = 0.5f;
    light.bloomThreshold = 0.78f;
    light.specular = 1.6f;
    // Day gets colours of its own in the modern style, since the switch above sets none for it.
    if (time == TimeOfDay::Day) {
        light.sun = {1.2f, 1.05f, 0.84f};
        light.ambient = {0.86f, 0.9f, 1};
        light.tint = {1.04f, 0.99f, 0.9f};
        light.night = 0.12f;
        light.saturation = 1.06f;
        light.bloom = 0.3f;
        light.bloomThreshold = 0.92f;
    } else if (time == TimeOfDay::Night) {
        light.bloom = 0.75f;
        light.bloomThreshold = 0.6f;
        light.specular = 0.8f;
    }
    return light;
}

// The light on its way from one time of day to the next.
SceneLight between(const SceneLight& a, const SceneLight& b, float t) {
    const auto mix = [t](float from, float to) { return from + (to - from) * t; };
    const auto mixRgb = [&](const Rgb& from, const Rgb& to) {
        return Rgb{mix(from[0], to[0]), mix(from[1], to[1]), mix(from[2], to[2])};
    };
    SceneLight light;
    light.sunAzimuth = mix(a.sunAzimuth, b.sunAzimuth);
    light.sunElevation = mix(a.sunElevation, b.sunElevation);
    light.sun = mixRgb(a.sun, b.sun);
    light.ambient = mixRgb(a.ambient, b.ambient);
    light.tint = mixRgb(a.tint, b.tint);
    light.night = mix(a.night, b.night);
    light.bloom = mix(a.bloom, b.bloom);
    light.bloomThreshold = mix(a.bloomThreshold, b.bloomThreshold);
    light.specular = mix(a.specular, b.specular);
    light.saturation = mix(a.saturation, b.saturation);
    // A mixture is never neutral, even if both ends are. The style comes from a alone, because
    // cycleLight builds both with the same one.
    light.neutral = false;
    light.modern = a.modern;
    return light;
}

SceneLight cycleLight(LightingStyle style, double clockSeconds) {
    struct Key {
        float at; // fraction of the cycle
        TimeOfDay time;
    };
    // The times must rise from 0 to 1. Two neighbours with the same time of day hold the light
    // still, as between 0 and 0.4; the others are transitions.
    static constexpr Key kKeys[] = {{0, TimeOfDay::Day},       {0.4f, TimeOfDay::Day},
                                    {0.5f, TimeOfDay::Dusk},   {0.58f, TimeOfDay::Night},
                                    {0.84f, TimeOfDay::Night}, {0.92f, TimeOfDay::Dawn},
                                    {1, TimeOfDay::Day}};
    // A negative clock counts as 0, and the remainder keeps t below 1.
    const double t = std::fmod(std::max(clockSeconds, 0.0), cycleLength()) / cycleLength();
    // Stops at 5 at the latest, so that i + 1 is still a valid key. For t = 0.54 it ends at 2,
    // halfway from dusk to night.
    std::size_t i = 0;
    while (i < 5 && t >= kKeys[i + 1].at) ++i;
    const Key &from = kKeys[i], &to = kKeys[i + 1];
    const SceneLight a = fixedTime(from.time, style);
    if (from.time == to.time) return a;
    const SceneLight b = fixedTime(to.time, style);
    const float eased = smoothstep(
        std::clamp(static_cast<float>((t - from.at) / std::max(static_cast<double>(to.at) - from.at, 1e-6)),
                   0.0f, 1.0f));
    SceneLight light = between(a, b, eased);
    if (from.time == TimeOfDay::Night || to.time == TimeOfDay::Night) {
        // Sun and moon stand apart: the shadows of one fade out before those of the other appear.
        const SceneLight& source = eased < 0.5f ? a : b;
        // The source changes at eased = 0.5, exactly where the fade is 0, so the jump in direction
        // isn't seen. At 0.25 the shadows of the first light are at half strength.
        light.shadowSunOverride = true;
        light.shadowAzimuth = source.sunAzimuth;
        light.shadowElevation = source.sunElevation;
        light.shadowFade = smoothstep(std::abs(1 - 2 * eased));
    }
    return light;
}

} // namespace

double cycleLength() {
    static const double length = [] {
        const char* value = switchValue("VYR_CYCLE_SECONDS");
        const double seconds = value ? std::atof(value) : 0;
        // Values of 1 or less, and text that atof can't read, give 5400 seconds.
        return seconds > 1 ? seconds : 5400;
    }();
    return length;
}

// Depends only on the start phase, the tick and the cycle's length, so equal ticks give equal
// light. The fractions are the keys of cycleLight for day, dusk, night and dawn: phase 3 at tick
// 200 gives 10 + 0.58 * 5400 = 3142 seconds.
double syncedCycleSeconds(int startPhase, std::uint32_t tick, double fraction) {
    static constexpr double kStart[] = {0, 0.5, 0.58, 0.92};
    return (tick + fraction) / 20 + kStart[std::clamp(startPhase, 1, 4) - 1] * cycleLength();
}

SceneLight sceneLight(TimeOfDay time, LightingStyle style, double clockSeconds, bool lampsOff) {
    SceneLight light = time == TimeOfDay::Cycle ? cycleLight(style, clockSeconds) : fixedTime(time, style);
    // Only lamps and glow go out; the colours of the hour stay as dark as they were.
    if (lampsOff) light.night = light.bloom = 0;
    return light;
}

std::array<float, 3> SceneLight::sunDirection(const std::array<float, 3>& base) const {
    // An unchanged sun returns the base itself, neither clamped nor rounded.
    if (sunAzimuth == 0 && sunElevation == 1) return base;
    // sunElevation is a factor on the base's angle, not an angle. The limits are about 20 and 80
    // degrees, which keeps shadows from growing endlessly or vanishing.
    const float elevation =
        std::clamp(std::atan2(base[1], std::hypot(base[0], base[2])) * sunElevation, 0.349f, 1.4f);
    // Measured from -z towards +x, and the return below uses the same convention, so an azimuth of
    // 0 keeps the base's direction.
    const float azimuth = sunAzimuth * kDegree + std::atan2(base[0], -base[2]);
    return {std::sin(azimuth) * std::cos(elevation), std::sin(elevation),
            -std::cos(azimuth) * std::cos(elevation)};
}

void calmDayCast(SceneLight& light) {
    if (!light.modern || light.neutral) return;
    // Full at the modern day's night value of 0.12 and gone at 0.27, so modern dawn at 0.3 is left
    // alone and the cycle passes over without a jump.
    const float weight = std::clamp(1 - (light.night - 0.12f) / 0.15f, 0.0f, 1.0f);
    if (weight <= 0) return;
    const Rgb calm{1.1f, 1.07f, 0.89f};
    const float grey = luminance(light.tint);
    for (std::size_t i = 0; i < 3; ++i) {
        light.sun[i] += (calm[i] - light.sun[i]) * weight;
        light.tint[i] += (grey - light.tint[i]) * 0.5f * weight;
    }
    // Only ever lowers the saturation, towards 1; a value below that stays.
    light.saturation += (std::min(1.0f, light.saturation) - light.saturation) * weight;
}

ShadowWarp spriteShadowWarp(const SceneLight& light, float artAzimuth) {
    ShadowWarp warp;
    // The classic style, a neutral light and a sun in its original place all keep the default
    // warp, as the shadows in the pictures already fit.
    if (!light.modern || light.neutral ||
        (std::abs(light.sunAzimuth) < 0.001f && std::abs(light.sunElevation - 1) < 1e-4f))
        return warp;
    const float azimuth = light.shadowSunOverride ? light.shadowAzimuth : light.sunAzimuth;
    const float height = light.shadowSunOverride ? light.shadowElevation : light.sunElevation;
    // The painted shadows come from a sun at 40 degrees, those of pictures made from models from 58.
    constexpr float kPainted = 0.6981317f, kModel = 1.0122910f;
    const float painted = std::clamp(height * kPainted, 0.349f, 1.4f);
    const float model = std::clamp(height * kModel, 0.349f, 1.4f);
    // The length relative to the painted shadow. At dusk 0.6 * 40 = 24 degrees, and tan 40 / tan
    // 24 makes it about 1.88 times as long.
    warp.length = std::clamp(std::tan(kPainted) / std::tan(painted), 0.35f, 2.2f);
    warp.modelLength = std::clamp(std::tan(kModel) / std::tan(model), 0.35f, 2.4f);
    // An azimuth of 0 gives (0.707, 0.707), and the shadows turn with the sun from there.
    const float fall = (azimuth + 135) * kDegree;
    warp.sunDir = {std::sin(fall), -std::cos(fall)};
    const float over = std::clamp(artAzimuth + azimuth, 45.0f, 170.0f) * kDegree;
    warp.lightDir = {std::sin(over), -std::cos(over)};

    const float sunlight = luminance(light.sun);
    const float ambient = 0.46f * luminance(light.ambient);
    const float total = ambient + 0.78f * std::sin(painted) * sunlight;
    // The share of the light that comes from the sun and is missing in the shadow. Without any
    // light the lower limit is used, which avoids a division by zero.
    const float contrast =
        total > 1e-4f ? std::clamp((1 - ambient / total) / 0.5651356f, 0.55f, 1.0f) : 0.55f;
    // Begins when the sunlight falls below 0.8 and is complete at 0.44, about where the night's
    // sun lies.
    const float dim = std::clamp((0.8f - sunlight) / 0.36f, 0.0f, 1.0f);
    // Longer shadows are fainter: at twice the length 0.75 remains.
    const float longer = warp.length < 1 ? 1 : 1 - 0.25f * std::min(1.0f, warp.length - 1);
    const float strength =
        (1 - 0.3f * dim) * (light.shadowSunOverride ? std::clamp(light.shadowFade, 0.0f, 1.0f) : 1);
    warp.opacity = longer * contrast * strength;
    warp.silhouetteOpacity = 0.6f * contrast * strength;
    // Grows with the distance from the pictures' own sun and is full from 10 degrees of azimuth or
    // a fifth of difference in length. At 0 drawSilhouettes draws nothing.
    warp.silhouette = std::min(1.0f, std::max(std::abs(azimuth) / 10, std::abs(warp.modelLength - 1) / 0.2f));
    warp.silhouetteLength = warp.modelLength * 0.6249f;
    const float stretched = (warp.modelLength - 1) / 1.3f;
    // World pixels, from 0.35 to 1.65: a dim light and a long shadow both soften the edge.
    warp.silhouetteBlur = 0.5f * dim + 0.35f + 0.8f * std::clamp(stretched, 0.0f, 1.0f);
    warp.on = true;
    return warp;
}

// A value outside the table gives the name of the day.
const char* timeOfDayName(TimeOfDay time) {
    const auto index = static_cast<std::size_t>(time);
    return index < std::size(kTimes) ? kTimes[index] : kTimes[0];
}

// Null and unknown names give the day; upper and lower case count as different.
TimeOfDay timeOfDayFrom(const char* name) {
    for (std::size_t i = 0; name && i < std::size(kTimes); ++i)
        if (std::string_view(name) == kTimes[i]) return static_cast<TimeOfDay>(i);
    return TimeOfDay::Day;
}

const char* lightingStyleName(LightingStyle style) {
    return style == LightingStyle::Modern ? "modern" : "classic";
}

// Anything but exactly "modern", null included, is the classic style.
LightingStyle lightingStyleFrom(const char* name) {
    return name && std::string_view(name) == "modern" ? LightingStyle::Modern : LightingStyle::Classic;
}

} // namespace vyr::render
