#include "game/saves/mp_start.h"

#include "game/world/scenario.h"

#include <algorithm>

namespace vyr::game {

i32 MpStart::humanCount() const {
    const auto end = std::ranges::find(players, false, &MpPlayer::human);
    return std::clamp(static_cast<i32>(end - players.begin()), 1, kSides);
}

i32 MpStart::sideOf(i32 player) const {
    if (player < 0) return 0;
    i64 side = 0, nextFree = 0;
    for (i32 i = 0; i < std::ssize(players) && i <= player; i++) {
        side = players[i].side >= 0 ? players[i].side : nextFree;
        nextFree = std::max(nextFree, side + 1);
    }
    return static_cast<i32>(std::clamp<i64>(side, 0, kSides - 1));
}

i32 MpStart::humanSideCount() const {
    i32 count = 1;
    for (i32 i = 0; i < humanCount(); i++) count = std::max(count, sideOf(i) + 1);
    return count;
}

u32 MpStart::humanMask() const {
    u32 mask = 0;
    for (i32 i = 0; i < humanCount(); i++) mask |= 1u << sideOf(i);
    return mask;
}

i32 MpStart::coopPartnerSide() const {
    if (mission.empty() || coopMode != 2) return -1;
    for (i32 i = 0; i < std::min<i32>(humanCount(), static_cast<i32>(players.size())); i++)
        if (sideOf(i) != missionSide) return sideOf(i);
    return -1;
}

SkirmishSetup skirmishSetupOf(const MpStart& start, const formats::TechPos* techPositions) {
    SkirmishSetup setup;
    setup.techPositions = techPositions;
    setup.techLevel = static_cast<u8>(start.techLevel);
    setup.credits = start.credits;
    setup.startingUnits = start.startingUnits;
    setup.worms = start.worms;
    setup.difficulty = std::clamp(start.difficulty, 0, 2);
    setup.seed = start.seed;
    setup.crates = start.crates;
    setup.mpRules = start.rules;

    const i32 humans = std::min<i32>(start.humanCount(), static_cast<i32>(start.players.size()));
    setup.players.resize(start.humanSideCount());
    u32 filled = 0; // two humans may share a side: the first one's choices hold
    for (i32 i = 0; i < humans; i++) {
        const i32 side = start.sideOf(i);
        if (filled & 1u << side) continue;
        filled |= 1u << side;
        const MpPlayer& player = start.players[i];
        setup.players[side] = {player.house, player.colour, player.team, player.startPos, player.rgb};
    }
    setup.house = setup.players[0].house;
    setup.colour = setup.players[0].colour;
    for (std::size_t i = start.humanCount(); i < start.players.size(); i++)
        setup.aiTeams.push_back(start.players[i].team);
    setup.aiPlayers = static_cast<i32>(setup.aiTeams.size());
    return setup;
}

} // namespace vyr::game
