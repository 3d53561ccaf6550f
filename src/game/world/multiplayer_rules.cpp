#include "formats/data/player_colours.h"
#include "game/computer/ai_controller.h"
#include "game/world/world.h"

#include <algorithm>
#include <bit>

namespace vyr::game {

void World::setHumanSides(u8 mask, bool reveal) {
    mpRules = 1;
    if (mask == 0) mask = static_cast<u8>(1 << (localSide & 7));
    humanMask = mask;
    if (!(mask >> (localSide & 7) & 1)) localSide = std::countr_zero(mask);

    for (int side = 0; side < kSides; ++side) {
        if (!(mask >> side & 1)) {
            shroud[side].clear();
            continue;
        }
        writeField(ai[side], mind::active, 0);
        if (side == (localSide & 7)) {
            shroud[side].clear(); // the local view lives in the cells
        } else if (shroud[side].size() != cells.size()) {
            shroud[side].assign(cells.size(), 17);
            if (reveal) revealTilesSeenByBuildingsAndUnits(side);
        }
    }
}

void World::setMpRules(u32 bits) {
    mpRuleBits = bits;
    applyMpRules();
}

void World::applyMpRules() {
    if (mpRules != 1) return;
    rallyEnabled = (mpRuleBits & mprule::RallyPoints) != 0;
    modernMovement = (mpRuleBits & mprule::ModernMovement) != 0;
    starportRetry = (mpRuleBits & mprule::StarportRetry) != 0;
    buildTopRow = (mpRuleBits & mprule::BuildTopRow) != 0;
    modernAi = (mpRuleBits & mprule::ModernAi) != 0;
    groupOrderLimit = mpRuleBits & mprule::NoGroupLimit ? 0 : 64;
}

bool World::orderAllowed(const Order& order) const {
    if (mpRules != 1) return true;
    const OrderRow& row = rowOf(order.type);
    if (row.cheat) return false;
    if (row.rule == 0 || mpRuleBits & row.rule) return true;
    // The computer that plays on for somebody leads its army like the others.
    return mpRuleBits & row.computerRule && (!isHuman(order.side) || aiActive(order.side));
}

void World::surrender(int which) {
    if (!mpRules) return;
    const int side = which & 7;
    if (!skirmish) {
        if (!won) lost = 1;
        return;
    }
    Side& s = sides[side];
    // Whoever came out of a falling building, or was set down, would keep the side in the game.
    s.unitSlots.fill({});
    s.buildingSlot = {};
    s.autoQueue.clear();
    for (Delivery& delivery : s.deliveries) delivery.active = 0;
    // His gassed vehicles stay with whoever has them.
    for (Side& other : sides)
        for (Unit& unit : liveUnits(other))
            if (unit.rightfulSide == side) unit.flags &= ~unit::Deviated;
    // Copies: what dies may take other objects with it.
    std::vector<int> buildings, units;
    for (Building& b : liveBuildings(s)) {
        b.flags |= building::NoSurvivors;
        buildings.push_back(static_cast<int>(b.slot));
    }
    for (const Unit& unit : liveUnits(s)) units.push_back(static_cast<int>(unit.slot));
    for (const int slot : buildings) {
        Building* target = building(side, slot);
        if (target && target->state != UnitState::Dead) destroyBuilding(*target, true);
    }
    for (const int slot : units) {
        Unit* target = unit(side, slot);
        if (!target || target->state == UnitState::Dead) continue;
        // An engineer inside a building would still capture it.
        if (!(target->flags & unit::Gone) || target->state == UnitState::Infiltrating) destroyUnit(*target);
    }
    if (humanMask >> side & 1 && sideOutcome[side] == 0) sideOutcome[side] = 2;
}

void World::aiTakeover(int which) {
    const int side = which & 7;
    if (!mpRules || aiActive(side)) return;
    for (Unit& unit : liveUnits(sides[side])) unit.selected = false;
    for (Building& building : liveBuildings(sides[side])) building.selected = false;
    AiController(*this, side).endPlans();
    // Missions know nothing of a partner's own base, and many have no plan for the side that people play.
    const bool unplanned = side == coopPartner || (!skirmish && side == playerSide() &&
                                                   !readField(ai[side], mind::rebuildBuildings));
    if (unplanned) {
        aiDefaults(side);
        writeField(ai[side], mind::rebuildMcv, 1);
        writeField(ai[side], mind::rebuildBuildings, 1);
        writeField(ai[side], mind::unitBuildInterval, 45); // ticks; the usual pace would be one in 1000
    }
    writeField(ai[side], mind::sideNumber, static_cast<u8>(side));
    writeField(ai[side], mind::active, 1);
    if (skirmish || unplanned) aiActivate(side);
}

// A neutral relation counts as hostile here.
bool World::hostileToHuman(int which) const {
    const int side = which & 7;
    if (!mpRules) return alliance[side][localSide & 7] != 0;
    if (humanMask >> side & 1) return false;
    for (int human = 0; human < kSides; ++human) {
        if (humanMask >> human & 1 && alliance[side][human]) return true;
    }
    return false;
}

void World::applyTeams(const SkirmishSetup& setup, int humans) {
    const int count = std::clamp(setup.aiPlayers + humans, 0, kSides);
    std::array<int, kSides> teams{};
    for (int i = 0; i < count; ++i) {
        const std::size_t index = static_cast<std::size_t>(i < humans ? i : i - humans);
        if (i < humans) {
            teams[i] = index < setup.players.size() ? setup.players[index].team : 0;
        } else {
            teams[i] = index < setup.aiTeams.size() ? setup.aiTeams[index] : 0;
        }
    }
    if (std::ranges::all_of(teams, [](int team) { return team == 0; })) return;
    for (int a = 0; a < count; ++a) {
        for (int b = 0; b < count; ++b) alliance[a][b] = a != b && (teams[a] == 0 || teams[a] != teams[b]);
    }
}

void World::assignSkirmishColours(const std::array<i32, kSides>& colours, int count) {
    const int players = std::clamp(count, 1, kSides);
    for (int i = 0; i < players; ++i)
        sideColours[i] = formats::isCustomColour(colours[i]) ? colours[i] : colours[i] & 0xff;
    if (count > 5) return;

    // Every other side draws a preset that no earlier side has and that no player's own colour resembles.
    const auto clashes = [&](int side, int colour) {
        for (int i = 0; i < players; ++i) {
            if (formats::isCustomColour(colours[i]) &&
                formats::colourDistance(formats::presetRgb(colour), static_cast<u32>(colours[i]) & 0xffffff) <
                    10.0) {
                return true;
            }
        }
        return std::find(sideColours.begin(), sideColours.begin() + side, colour) !=
               sideColours.begin() + side;
    };
    for (int side = players; side <= 5; ++side) {
        int colour = 0;
        do {
            do colour = draw() & 7;
            while (colour == 4 || colour == 7);
        } while (clashes(side, colour));
        sideColours[side] = colour;
    }
}

} // namespace vyr::game
