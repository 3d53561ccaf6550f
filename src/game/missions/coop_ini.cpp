/*
 * Turns a finished coop plan into readable text: an INI section with the modes on offer, the
 * default mode, and either the figures of a spot or the reason why a mode is not offered.
 * coopPlanIni appends it line by line and takes its words from one name table that serves both
 * modes and kinds of spot.
 */
#include "game/missions/coop.h"

#include <cstdio>
#include <format>

namespace vyr::game {

namespace {

// Modes index this table from the front, while spot kinds 1 to 4 read entries 3 to 6, which is why
// Shared stands in it twice. Reordering it changes both.
constexpr std::string_view kNames[] = {"Shared",    "Ally",   "OwnBase",      "Separate",
                                       "SharedBig", "Shared", "SmallSeparate"};

std::string_view modeName(CoopMode mode) {
    return kNames[static_cast<int>(mode)];
}

} // namespace

std::string coopReasonText(CoopReason reason, int value) {
    const auto [format, limit] = coopReasonWords(reason);
    char text[256];
    // The words serve as the printf format, so they must take the value first and the limit
    // second. Text beyond 255 characters is cut.
    std::snprintf(text, sizeof text, format, value, limit);
    return text;
}

std::string_view coopSpotName(CoopSpot spot) {
    const int index = static_cast<int>(spot);
    return index >= 1 && index <= 4 ? kNames[2 + index] : "None";
}

std::string coopPlanIni(std::string_view name, const CoopPlan& plan) {
    std::string modes;
    const auto offer = [&modes](bool offered, CoopMode mode) {
        if (!offered) return;
        if (!modes.empty()) modes += ',';
        modes += modeName(mode);
    };
    offer(plan.sharedOffered, CoopMode::Shared);
    offer(plan.mode == CoopMode::Ally, CoopMode::Ally);
    offer(plan.ownBaseOffered, CoopMode::OwnBase);

    std::string text = std::format("[{}]\nMissionSide={}\nMissionHouse={}\nModes={}\nDefault={}\n", name,
                                   plan.missionSide, plan.missionHouse, modes, modeName(bestCoopMode(plan)));
    text += plan.allySide < 0 ? std::format("AllyReason={}\n", coopReasonText(plan.allyReason, 0))
                              : std::format("AllySide={}\n", plan.allySide);
    if (plan.ownBaseOffered)
        text += std::format(
            "PartnerSide={}\nUsedColours={}\nSpawn={},{}\nSpawnArea={}\nSpawnDistance={}\nSpawnType={}\n"
            "PlateauArea={}\nEnemyDistance={}\nSpiceNear={}\nScore={}\n",
            plan.partnerSide, static_cast<unsigned>(plan.usedColours), plan.spawnX, plan.spawnY,
            plan.spawnArea, plan.spawnDistance, coopSpotName(plan.spawnType), plan.plateauArea,
            plan.enemyDistance, plan.spiceNear, plan.score);
    else
        text += std::format("OwnBaseReason={}\n", coopReasonText(plan.ownBaseReason, plan.reasonValue));
    if (plan.override) text += "Override=yes\n";
    return text;
}

} // namespace vyr::game
