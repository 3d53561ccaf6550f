// Checks of the simulation without a window. All return an exit code.
#pragma once

#include "platform/data/game_data.h"

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::platform {

struct ProbeOptions {
    int ticks = 30000;
    int pilot = 0; // 0 idle, 1 ai, 2 rush, 3 hold, 4 build
    int difficulty = 1;
    int seed = 0;
    int pilotFrom = 0;
    int buildLimit = -1;
    int assaultFrom = 0;
    int strikeSide = -1;
    int strikeFrom = 0;
};

int runSimTest(const GameData& data);
int runMpSelfTest(const GameData& data);
int runBalanceProbe(const GameData& data, const ProbeOptions& options);

// Every armed unit attacks its nearest enemy.
void orderBattle(game::World& world);

// Plays the show of effects that VYR_VFX_DEMO names; to be called before every tick. The place is its middle,
// in world pixels.
void vfxDemoTick(game::World& world, int px, int py);

} // namespace vyr::platform
