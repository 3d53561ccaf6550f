// Puts things into a live world for demonstrations: at the wished-for cell, or at the nearest one within four
// cells that can take them. What was moved or left out is logged.
#pragma once

#include <string_view>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::platform {

// Types by the names in the rules; -1: none.
int demoBuildingType(const game::World& world, std::string_view name);
int demoUnitType(const game::World& world, std::string_view name);

int demoEnemyOf(const game::World& world, int side); // always a side

bool demoBuildingFits(const game::World& world, int type, int x, int y);
bool demoUnitFits(const game::World& world, int type, int x, int y);

// Return the new object's slot, or -1. The flags are those of World::addBuilding.
int demoAddBuilding(game::World& world, int side, int type, int x, int y, bool initial, bool noFreeHarvester,
                    bool keepYardStill);
int demoAddUnit(game::World& world, int side, int type, int x, int y);
void demoMove(game::World& world, int side, int unit, int x, int y);

} // namespace vyr::platform
