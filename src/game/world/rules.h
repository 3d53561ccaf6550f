// What the simulation reads of the loaded game data. The data outlives every world that refers to it.
#pragma once

#include "game/world/types.h"

#include <array>
#include <vector>

namespace vyr::formats {
struct Templates;
struct SpeedTable;
struct ArmourTable;
struct Vars;
} // namespace vyr::formats

namespace vyr::game {

// The size bytes of a building picture's frame record.
struct ArtSize {
    u8 height = 0, width = 0;
    u16 offset = 0;
    i32 value = 0;
};

struct BuildingSizes {
    std::vector<ArtSize> arts;   // one per building art: its first frame
    std::vector<ArtSize> frames; // art * 32 + k: the frames that follow it
};

// The smoke emitters of one building type; offsets in pixels, periods in ticks.
struct BuildingEffects {
    u8 count = 0;
    std::array<i8, 8> x{}, y{};
    std::array<u8, 8> explosion{};
    std::array<u8, 8> period{};
};
static_assert(sizeof(BuildingEffects) == 33);

// Switches and percentages a mission may set.
struct RulesExt {
    u8 infiniteSpice = 0;
    u8 buildingsAlwaysNeedPrerequisites = 0;
    i32 guardModeRadius = 192;
    i32 costPercentEasy = 75;
    i32 costPercentHard = 125;
    i32 buildSpeedPercentEasy = 125;
    i32 buildSpeedPercentHard = 75;
    u8 returnCreditsToSpiceStorage = 0;
    u8 infantryReleaseLimit = 4;
    u8 infantryReleaseChance = 5;
    u8 uncloakRemainingStealthUnit = 1;
    u8 showNeutralBecomeHostileMsg = 1;
    u8 intervalsAreOffByOneTick = 1;
};

// A world replaces the null references for which it has something built in: `templates`, `gameRules`
// and `missionRules` are never null inside a World.
struct Rules {
    const formats::Templates* templates = nullptr;                 // null: no types at all
    const formats::SpeedTable* terrainSpeeds = nullptr;            // null: every factor is 1
    const formats::ArmourTable* warheads = nullptr;                // null: every weapon does full damage
    const BuildingSizes* buildingSizes = nullptr;                  // null: sizes 0
    const std::vector<BuildingEffects>* buildingEffects = nullptr; // by building type; null: no smoke
    const formats::Vars* gameRules = nullptr;                      // null: the built-in values
    const std::vector<u8>* revealMasks = nullptr;                  // null: circles
    const RulesExt* missionRules = nullptr;                        // null: the defaults above
    u8 poolsMayGrow = 0;
};

} // namespace vyr::game
