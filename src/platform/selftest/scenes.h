// Small staged worlds: the battle of the example pictures, and things to try out by hand.
#pragma once

#include <string_view>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::platform {

// A base, a harvester and two small armies at war. Needs 22 x 15 free cells in the map's upper left corner.
void presetPreviewScene(game::World& world, int side);
// A selected squad before a scattered enemy line; nobody has orders.
void attackMoveDemoScene(game::World& world, int side, int cellX, int cellY);
// Rows of units that face every eighth direction. The list names types, each with its number of rows:
// "QUAD*2,TRIKE".
void facingDemoScene(game::World& world, int side, std::string_view list, int cellX, int cellY);

} // namespace vyr::platform
