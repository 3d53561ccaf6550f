// What a world keeps for its computer players: one block of bytes per side, in the layout of the
// mission files, and one record of the modern army layer per side.
#pragma once

#include "game/world/types.h"

#include <array>

namespace vyr::game {

inline constexpr int kAiBlockSize = 7608;
using AiBlock = std::array<u8, kAiBlockSize>;

struct ModernAiState {
    i32 phase = 0;  // 0 idle, 1 gather, 2 march, 3 assault, 4 hold, 5 approach
    i32 group = -1; // the block's group that holds the army
    i32 targetSide = -1;
    i32 targetX = 0, targetY = 0;
    i32 stageX = 0, stageY = 0;
    i32 rallyX = 0, rallyY = 0;
    i32 legs = 0;
    i32 reserved1 = 0, reserved2 = 0;
    u32 phaseStart = 0;
    u32 lastAdvance = 0;
    i32 bestGathered = 0;
    u32 bestGatheredAt = 0;
    i32 marchSize = 0;
    i32 nearCentreAtAssault = 0;
    i32 waves = 0;
    u8 skipHarvesters = 0;
    i32 waypointX = 0, waypointY = 0;
    u32 stagePlacedAt = 0;
};

} // namespace vyr::game
