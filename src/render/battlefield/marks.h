// What the marks of units and buildings have in common in the flat and the 3D look.
#pragma once

#include <SDL3/SDL_render.h>

#include <cstdint>

namespace vyr::formats {
struct BuildingTemplate;
} // namespace vyr::formats

namespace vyr::game {
struct Building;
class World;
} // namespace vyr::game

namespace vyr::render {

class TtfFont;

// Marks grow more slowly than the picture.
float markScale(float zoom);
float healthShare(int health, std::uint32_t maxHealth); // 0 to 1
void drawHealthBar(SDL_Renderer* renderer, float x, float y, float w, float h, float fraction);
// The number of a player's group beside a unit's bar: its right edge is at x, its middle at y.
void drawGroupBadge(SDL_Renderer* renderer, TtfFont* font, int group, float x, float y, float scale);

// A refinery and a silo show how full the side's stores are; other buildings have no pips.
int spicePips(const formats::BuildingTemplate& rules);
int filledPips(const game::World& world, const game::Building& building, int pips);

} // namespace vyr::render
