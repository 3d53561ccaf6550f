// Decides how two people can play a mission together, and where the second one could have a base.
#include "formats/data/mis_file.h"
#include "formats/data/player_colours.h"
#include "game/missions/coop_spot.h"
#include "game/missions/script_codes.h"
#include "game/world/world.h"

#include <algorithm>
#include <bit>

namespace vyr::game {

namespace {

// Both tables of a mission file in one form: the extended one when it has one, else the classic one.
struct Script {
    // Both tables are references into the mission file, which must outlive this.
    const std::vector<std::array<u8, 72>>& events;
    const std::vector<std::array<u8, 28>>& conditions;
    bool extended;
};

Script scriptOf(const formats::MisFile& mission) {
    return mission.hasExtension ? Script{mission.extEvents, mission.extConditions, true}
                                : Script{mission.events, mission.conditions, false};
}

// Marks the conditions that are about spice, spreads the mark to conditions set by events that
// need a marked one, then looks for a win event that needs one.
bool wonByHarvesting(const Script& script) {
    std::vector<bool> spice(script.conditions.size());
    for (std::size_t i = 0; i < spice.size(); ++i) {
        const int kind = script.conditions[i][conditionrecord::Kind];
        // SpiceHarvested counts only in the extended form; in a classic table that number is not
        // taken as a spice goal.
        spice[i] =
            kind == conditionkind::Credits || (script.extended && kind == conditionkind::SpiceHarvested);
    }
    const auto depends = [&](const std::array<u8, 72>& event) {
        // At most 12 entries are read, so a larger count cannot run past the list into other bytes
        // of the event.
        for (std::size_t i = 0; i < std::min<std::size_t>(event[eventrecord::ConditionCount], 12); ++i) {
            const u8 listed = event[eventrecord::Conditions + i];
            // A negated condition does not count, since the event then waits for the spice goal to
            // be unmet. Numbers beyond the table are ignored.
            if (listed < spice.size() && spice[listed] && !event[eventrecord::Negate + i]) return true;
        }
        return false;
    };
    // The second pass is for events listed before the ones they rely on. If event 0 sets condition
    // 5 from 4, and event 1 sets 4 from the spice condition 3, the first pass marks 4 and the
    // second marks 5.
    for (int pass = 0; pass < 2; ++pass)
        for (const auto& event : script.events) {
            const u8 set = event[eventrecord::Side]; // this kind names a condition there
            if (event[eventrecord::Kind] == eventkind::SetCondition && set < spice.size() && depends(event))
                spice[set] = true;
        }
    return std::ranges::any_of(script.events, [&](const auto& event) {
        return event[eventrecord::Kind] == eventkind::Win && depends(event);
    });
}

// The first side that is friend to the player's, as that is to it, and has more than one thing to command.
int allyOf(const World& world, const formats::MisFile& mission, int player) {
    for (int i = 0; i < kSides; ++i) {
        // An alliance value of 0 means friend, and it must be 0 in both directions.
        if (i == player || mission.house[i] == kWormHouse || mission.alliance[player][i] != 0 ||
            mission.alliance[i][player] != 0)
            continue;
        int objects = 0;
        // Worms add nothing, as the comparison counts as 0 for them and 1 for other units.
        for (const Unit& u : liveUnits(world.sides[i])) objects += world.kindOf(u) != kind::Worm;
        for ([[maybe_unused]] const Building& b : liveBuildings(world.sides[i])) ++objects;
        if (objects >= 2) return i;
    }
    return -1;
}

bool canBuild(const World& world, const Side& side) {
    // A construction vehicle is enough, because it can still become a yard.
    for (const Unit& u : liveUnits(side))
        if (world.kindOf(u) == kind::Mcv) return true;
    for (const Building& b : liveBuildings(side))
        if (world.classOf(b) == buildingclass::ConstructionYard) return true;
    return false;
}

// The sides, a bit each, that have something on the map or a part in the script.
u32 usedSides(const World& world, const Script& script) {
    // The player's own side is taken even when it has nothing on the map, so it is never given to
    // the partner.
    u32 used = 1u << (world.localSide & 7);
    for (int i = 0; i < kSides; ++i)
        if (world.sides[i].first(SlotKind::Unit) != -1 || world.sides[i].first(SlotKind::Building) != -1)
            used |= 1u << i;
    // SetCondition keeps a condition's number in the side byte, which would otherwise mark an
    // unrelated side as used.
    for (const auto& event : script.events)
        if (event[eventrecord::Kind] != eventkind::SetCondition && event[eventrecord::Side] < kSides)
            used |= 1u << event[eventrecord::Side];
    for (const auto& c : script.conditions) {
        const int kind = c[conditionrecord::Kind], side = c[conditionrecord::Side];
        // For kinds outside these two ranges the side byte is not read as a side.
        const bool ofSide = kind <= conditionkind::UnitExists ||
                            (kind >= conditionkind::Casualties && kind <= conditionkind::UnitsDestroyed);
        if (ofSide && side < kSides) used |= 1u << side;
    }
    return used;
}

// Returns one bit for each colour preset worn by the given sides.
u8 coloursOf(const World& world, const formats::MisFile& mission, u32 sides) {
    u32 colours = 0;
    for (int i = 0; i < kSides; ++i) {
        const int house = mission.house[i];
        if (!(sides >> i & 1) || house == kWormHouse) continue;
        const i32 colour = world.sideColours[i];
        // A negative colour means none was set, so the house number serves as the preset. Results
        // of 8 or more have no bit here and are left out.
        const int preset = colour < 0 ? house : formats::presetIn(colour);
        if (preset < 8) colours |= 1u << preset;
    }
    return static_cast<u8>(colours);
}

} // namespace

// A base of one's own comes first; otherwise the mode found by the analysis stands, which is Ally
// with a friendly side and Shared without.
CoopMode bestCoopMode(const CoopPlan& plan) {
    return plan.ownBaseOffered ? CoopMode::OwnBase : plan.mode;
}

CoopReasonWords coopReasonWords(CoopReason reason) {
    switch (reason) {
    case CoopReason::NoAlly: return {"No allied side in this mission"};
    case CoopReason::SpiceGoal:
        return {"This mission's goal is to harvest spice; a second base would make it trivial"};
    case CoopReason::NoBase: return {"The player starts without a base"};
    case CoopReason::AllSidesUsed: return {"All eight sides are used by this mission"};
    // The first number in the text is the plan's reasonValue and the second is the limit returned
    // here, so their order must stay the same in both texts that use them.
    case CoopReason::NoSpace:
        return {"Not enough free buildable space on this map for a second base (largest safe area %d cells, "
                "needs %d)",
                kSmallestCoopBase};
    case CoopReason::NotOffered: return {"Not offered for this mission"};
    case CoopReason::TooFar:
        return {"The only free buildable space is too far from the player's base (%d cells away, at most %d)",
                kFarthestCoopBase};
    case CoopReason::TooCloseToEnemy:
        return {"The free buildable space within reach is too close to the enemy"};
    default: return {""};
    }
}

CoopPlan analyseCoopMission(const World& world, const formats::MisFile& mission, std::vector<u8>* grid) {
    const Script script = scriptOf(mission);
    const int player = world.localSide & 7;
    const u32 used = usedSides(world, script);
    CoopPlan plan;
    plan.missionSide = world.localSide;
    plan.missionHouse = mission.house[player];
    plan.techLevel = std::clamp(world.sides[player].techLevel, 0, 9);
    plan.credits = mission.credits[player];
    plan.usedColours = coloursOf(world, mission, used);
    // Counting the low set bits gives the lowest free side: used bits 00001011 give side 2. With
    // all eight set the count is 8 and partnerSide stays -1, which is tested further down.
    if (const int free = std::countr_one(used); free < kSides) plan.partnerSide = free;

    plan.allySide = allyOf(world, mission, player);
    if (plan.allySide >= 0) {
        plan.allyHouse = mission.house[plan.allySide];
        plan.mode = CoopMode::Ally;
    } else {
        plan.allyReason = CoopReason::NoAlly;
    }

    // The plan goes in with its sides and ally already filled, and the search leaves spawnX at -1
    // when it finds no spot. It runs before the refusals, so a plan can hold a spot and still not
    // offer a base.
    const CoopRoom room = chooseCoopSpot(world, mission, plan, grid);
    const auto refuse = [&plan](CoopReason reason, int value = 0) {
        plan.ownBaseReason = reason;
        plan.reasonValue = value;
    };
    // The first reason that holds is the one reported, so obstacles in the mission itself come
    // before those of the ground. For NoSpace the room for a yard is reported if there was some;
    // otherwise the largest area is capped just below kSmallestCoopBase, so that the text does not
    // name a size that would have been enough.
    if (wonByHarvesting(script))
        refuse(CoopReason::SpiceGoal);
    else if (!canBuild(world, world.sides[player]))
        refuse(CoopReason::NoBase);
    else if (plan.partnerSide == -1)
        refuse(CoopReason::AllSidesUsed);
    else if (plan.spawnX >= 0)
        plan.ownBaseOffered = true;
    else if (room.enemiesNear)
        refuse(CoopReason::TooCloseToEnemy);
    else if (room.nearestTooFar)
        refuse(CoopReason::TooFar, *room.nearestTooFar);
    else
        refuse(CoopReason::NoSpace, room.mostRoomForYard > 0
                                        ? room.mostRoomForYard
                                        : std::min(room.mostRoom, kSmallestCoopBase - 1));
    return plan;
}

} // namespace vyr::game
