// The sandstorm over unexplored ground: its colours, lightning and gusts in one frame. The record is also
// what the storm's shaders read, so its layout is fixed.
#pragma once

#include "render/battlefield/scene_light.h"

#include <array>

namespace vyr::render {

using Vec4 = std::array<float, 4>;

struct HazeLook {
    Vec4 lo{};       // colour of the folds; relief strength
    Vec4 mid{};      // colour of the dust; detail strength
    Vec4 hi{};       // colour of the lit tops; strength of the streaks
    Vec4 wind{};     // direction, clock in seconds, world pixels per screen pixel
    Vec4 map{};      // size in world pixels; beyond the map: 0 nothing, 1 the storm, 2 the ground under it
    Vec4 sun{};      // ground direction to the light, night factor
    Vec4 warm{};     // tint of the warm patches
    Vec4 flash{};    // lightning: ground point, reach, glow
    Vec4 flashCol{}; // its colour, and the bolt's strength
    std::array<Vec4, 6> bolt{};
    std::array<Vec4, 4> puff{};
    std::array<Vec4, 24> disc{}; // clear ground around buildings: centre, inner and outer radius
};
static_assert(sizeof(HazeLook) == 688);

double hazeClockStart(); // seconds
// `baseSun`: where the light comes from by day; null: where the painted shadows have it.
HazeLook hazeLook(const SceneLight* light, double clockSeconds, float mapWidth, float mapHeight,
                  const std::array<float, 3>* baseSun = nullptr);

} // namespace vyr::render
