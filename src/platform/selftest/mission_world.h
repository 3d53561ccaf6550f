// What the checks of the simulation share.
#pragma once

#include "game/world/world.h"
#include "platform/data/game_data.h"

#include <memory>

namespace vyr::platform {

// The mission or map that was loaded, played from one side. Every call makes the same world.
std::unique_ptr<game::World> makeMissionWorld(const GameData& data, int side);

// Each check logs its findings. The count is of failures.
bool movesAndArrives(const GameData& data, int& failures); // false: there is no unit to move
int checkCombat(const GameData& data);
int checkEconomy(const GameData& data);
int checkProduction(const GameData& data);
bool runMotionTest(const GameData& data);
int runSaveTest(const GameData& data);
int runModernTest(const GameData& data);

// A unit that can be attacked: on the map, and no aircraft or worm.
bool isBattleTarget(const game::World& world, const game::Unit& unit);
// An armed unit without a special trade.
bool isFighter(const game::World& world, const game::Unit& unit);

} // namespace vyr::platform
