// Co-operative play of a single-player mission: what a mission offers to a second player, and the
// partner's set-up in the world.
#pragma once

#include "game/world/types.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {
struct MisFile;
struct TechPos;
} // namespace vyr::formats

namespace vyr::game {

class World;

enum class CoopMode : u8 { Shared, Ally, OwnBase };
enum class CoopSpot : u8 { None, Separate, SharedBig, Shared, SmallSeparate };
enum class CoopReason : u8 {
    None,
    NoAlly,
    SpiceGoal,
    NoBase,
    AllSidesUsed,
    NoSpace,
    NotOffered,
    TooFar,
    TooCloseToEnemy,
};

struct CoopPlan {
    i32 missionSide = 0;
    i32 missionHouse = 0;
    i32 allySide = -1;
    i32 allyHouse = 0;
    u8 usedColours = 0;
    bool sharedOffered = true;
    CoopMode mode = CoopMode::Shared;
    bool ownBaseOffered = false;
    CoopReason allyReason = CoopReason::None;
    CoopReason ownBaseReason = CoopReason::None;
    i32 reasonValue = 0;
    i32 partnerSide = -1;
    i32 spawnX = -1, spawnY = -1;
    i32 spawnArea = 0;
    i32 spawnDistance = 0;
    CoopSpot spawnType = CoopSpot::None;
    i32 plateauArea = 0;
    i32 enemyDistance = 0;
    i32 spiceNear = 0;
    i32 score = 0;
    i32 techLevel = 0;
    i32 credits = 0;
    bool override = false; // set by hand
};

struct CoopPartnerSetup {
    i32 partnerSide = 0;
    i32 missionSide = 0;
    i32 house = 0;
    i32 colour = -1; // outside 0..7: choose one
    u32 rgb = 0;
    i32 spawnX = 0, spawnY = 0;
    const formats::TechPos* techPos = nullptr;
};

// The houses a partner may take.
inline constexpr std::array<i32, 5> kCoopFreeHouses{0, 1, 2, 3, 6};
inline constexpr i32 kWormHouse = 7; // nobody plays it, and it wears no colour

// coop_analysis.cpp. `grid`, when given, receives the chosen spot's area for a preview.
CoopPlan analyseCoopMission(const World& world, const formats::MisFile& mission, std::vector<u8>* grid);
CoopMode bestCoopMode(const CoopPlan& plan);
// Why a mode is not offered: a printf text, which may want the plan's reasonValue and the limit.
struct CoopReasonWords {
    const char* format;
    int limit = 0;
};
CoopReasonWords coopReasonWords(CoopReason reason);
std::string_view coopSpotName(CoopSpot spot);

// coop_ini.cpp
std::string coopReasonText(CoopReason reason, int value); // in English
std::string coopPlanIni(std::string_view name, const CoopPlan& plan);

} // namespace vyr::game
