// What the marks of units and buildings have in common in the flat and the 3D look.
#pragma once

#include <SDL3/SDL_render.h>

#include <cstdint>

namespace vyr::formats {
struct BuildingTemplate;
struct UnitTemplate;
} // namespace vyr::formats

namespace vyr::game {
struct Building;
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {

class TtfFont;
struct BattlefieldLook;

// Who is marked. Whether he is in view is the caller's to know.
bool showsHealth(const BattlefieldLook& look, const game::Building& building,
                 const formats::BuildingTemplate& traits);
bool showsHealth(const BattlefieldLook& look, const game::Unit& unit, const formats::UnitTemplate& traits);
int shownGroup(const BattlefieldLook& look, const game::Unit& unit); // 0: no number

// Marks grow more slowly than the picture.
float markScale(float zoom);
float healthShare(int health, std::uint32_t maxHealth); // 0 to 1
void drawHealthBar(SDL_Renderer* renderer, float x, float y, float w, float h, float fraction);
// The number of a player's group beside a unit's bar: its right edge is at x, its middle at y.
void drawGroupBadge(SDL_Renderer* renderer, TtfFont* font, int group, float x, float y, float scale);

// A refinery and a silo show how full the side's stores are; other buildings have no pips.
int spicePips(const formats::BuildingTemplate& traits);
int filledPips(const game::World& world, const game::Building& building, int pips); // -1: it has none

} // namespace vyr::render
