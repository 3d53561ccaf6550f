// Records of the mission scripts that a world holds: the classic events and conditions, and the state
// of an extended script.
#pragma once

#include "game/world/types.h"

#include <array>
#include <vector>

namespace vyr::game {

struct MisCondition {
    i32 interval = 0;
    i32 counter = 0;
    i32 amount = 0;
    i32 x = 0, y = 0;
    float ratio = 0;
    i32 side = 0;
    i32 kind = 0;
    i32 buildingType = 0;
    i32 unitType = 0;
};

struct MisEvent {
    i32 x = 0, y = 0;
    i32 value = 0;
    i32 conditionCount = 0;
    i32 kind = 0;
    i32 count = 0;
    i32 side = 0;
    i32 targetSide = 0;
    i32 allianceValue = 0;
    i32 deliveryTag = 0;
    std::array<u8, 12> conditions{};
    std::array<u8, 12> negate{};
    std::array<u8, 25> data{};
};

struct ScriptVariable {
    i32 value = 0;
    i32 previous = 0; // the value before the first change on the tick in changedTick
    i32 changedTick = 0;
};

using ExtEvent = std::array<u8, 72>;
using ExtCondition = std::array<u8, 28>;

struct ExtMission {
    u8 enabled = 0;
    std::vector<ExtEvent> events;
    std::vector<ExtCondition> conditions;
    std::vector<i32> next;      // per event: the event that follows at the same nesting level
    std::vector<i32> elseIndex; // per event: -1 for none
    std::array<ScriptVariable, 256> variables{};
    i32 random = 0; // drawn for the current tick
    std::vector<u16> initialTiles;
    std::vector<u32> tileAttributes;
    i32 breakCount = 0;
    i32 loopBreak = 0;
    i32 skipFlag = 0;
};

// A script's request to move the camera.
struct CameraRequest {
    u8 pending = 0;
    i32 x = 0, y = 0; // world pixels
    u8 centre = 0;
};

} // namespace vyr::game
