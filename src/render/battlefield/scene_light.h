// The light of one frame: time of day, its colours, and how the sun bends the shadows that are painted into
// the sprites.
#pragma once

#include <array>
#include <cstdint>

namespace vyr::render {

using Rgb = std::array<float, 3>;

enum class TimeOfDay : std::uint8_t { Day, Dawn, Dusk, Night, Cycle };
enum class LightingStyle : std::uint8_t { Classic, Modern };

// As it stands here: plain daylight, for which every user skips its lighting work.
struct SceneLight {
    float sunAzimuth = 0;   // degrees added to the base sun's compass direction
    float sunElevation = 1; // factor on the base sun's height
    Rgb sun{1, 1, 1};
    Rgb ambient{1, 1, 1};
    Rgb tint{1, 1, 1}; // of the air
    float night = 0;   // 0 full day, 1 full night
    float bloom = 0;   // strength; 0: none
    float bloomThreshold = 0.8f;
    float specular = 1;
    float saturation = 1;
    bool neutral = true;
    bool modern = false;
    bool shadowSunOverride = false; // shadows use the three values below
    float shadowAzimuth = 0;
    float shadowElevation = 1;
    float shadowFade = 1;

    // The direction to the light: x and z on the ground, y up.
    std::array<float, 3> sunDirection(const std::array<float, 3>& base) const;
};

// As it stands here: nothing is bent.
struct ShadowWarp {
    static constexpr float kDiagonal = 0.70710677f;

    bool on = false;
    std::array<float, 2> artDir{kDiagonal, kDiagonal}; // where the painted shadows fall, on the screen
    std::array<float, 2> sunDir{kDiagonal, kDiagonal}; // where they fall under this sun
    float length = 1;                                  // relative to the painted ones
    float opacity = 1;
    float modelLength = 1; // the same for pictures made from models
    float silhouette = 0;  // 0 to 1: how far the light departs from the painted one
    float silhouetteLength = 0.6249f;
    float silhouetteBlur = 0; // world pixels
    float silhouetteOpacity = 0.5f;
    std::array<float, 2> lightDir{kDiagonal, kDiagonal};
};

// `clockSeconds` drives the cycle; `lampsOff` drops night level and bloom.
SceneLight sceneLight(TimeOfDay time, LightingStyle style, double clockSeconds, bool lampsOff);
double cycleLength(); // seconds
// The cycle's clock of a game whose peers must see the same time of day. Start phases are 1 day, 2 dusk,
// 3 night, 4 dawn.
double syncedCycleSeconds(int startPhase, std::uint32_t tick, double fraction);
void calmDayCast(SceneLight& light);
ShadowWarp spriteShadowWarp(const SceneLight& light, float artAzimuth);

// A soft round glow, in world pixels.
struct GlowSpot {
    float x = 0, y = 0, height = 0;
    float size = 0;
    Rgb colour{};
    float alpha = 1;
};

const char* timeOfDayName(TimeOfDay time);
TimeOfDay timeOfDayFrom(const char* name);
const char* lightingStyleName(LightingStyle style);
LightingStyle lightingStyleFrom(const char* name);

} // namespace vyr::render
