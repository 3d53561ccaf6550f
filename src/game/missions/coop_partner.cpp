// The second human side of a mission played together, and what keeps the mission fair for it.
#include "formats/data/player_colours.h"
#include "formats/data/rules_tables.h"
#include "game/computer/ai_fields.h"
#include "game/missions/coop.h"
#include "game/missions/script_codes.h"
#include "game/world/world.h"

#include <algorithm>
#include <cstring>

namespace vyr::game {

namespace {

// A negative colour entry means that none is set; the side then shows the preset with the number
// of its house.
int presetOf(const World& w, int side) {
    const i32 colour = w.sideColours[static_cast<u32>(side)];
    return colour < 0 ? w.sides[static_cast<u32>(side)].house : formats::presetIn(colour);
}

// A custom colour carries its RGB in the low 24 bits; otherwise the colour comes from the preset
// that presetOf finds.
u32 rgbOf(const World& w, int side) {
    const i32 colour = w.sideColours[static_cast<u32>(side)];
    return formats::isCustomColour(colour) ? static_cast<u32>(colour) & 0xffffff
                                           : formats::presetRgb(presetOf(w, side));
}

// Worms and sides with neither unit nor building do not block a colour, so the partner may take
// theirs.
bool showsColour(const Side& s) {
    return s.house != kWormHouse && (s.first(SlotKind::Unit) != -1 || s.first(SlotKind::Building) != -1);
}

// The house whose column of the starting-unit table a house uses.
u32 startingGroup(int house) {
    return house == 1 || house == 3 ? 1 : house == 2 || house == 6 ? 2 : 0;
}

// Moves an offset two further from zero: -1 becomes -3 and 1 becomes 3. A 0 becomes 2 only with
// zeroCounts; setting that for one axis is enough to get the pair (0, 0) off the spot.
int away(int offset, bool zeroCounts) {
    return offset < 0 ? offset - 2 : offset > 0 || zeroCounts ? offset + 2 : offset;
}

bool isHarvester(const World& w, int type) {
    return type < kUnitTypes && w.unitTemplate(type).kind == kind::Harvester;
}

} // namespace

// Makes a side into the partner of the mission's own side: it takes over tech level, starting
// credits and alliances, gets a colour, and receives an MCV and up to four starting units. House
// and tech level must be set before the units are added, since both decide which units it gets. If
// both sides are the same after masking, nothing changes.
void World::coopAddPartner(const CoopPartnerSetup& setup) {
    const int p = setup.partnerSide & 7;
    const int m = setup.missionSide & 7;
    if (p == m) return;
    Side& partner = sides[static_cast<u32>(p)];
    const Side& own = sides[static_cast<u32>(m)];
    partner.house =
        std::ranges::find(kCoopFreeHouses, setup.house) != kCoopFreeHouses.end() ? setup.house : 0;
    partner.techLevel = own.techLevel;
    partner.startCredits = partner.credits = own.startCredits;
    partner.present = true;
    // Alliances are stored per direction, so both the row and the column of the own side are
    // copied. Otherwise an enemy could attack the partner without being its enemy in turn.
    for (int j = 0; j < kSides; ++j) {
        if (j == p) continue;
        alliance[static_cast<u32>(p)][static_cast<u32>(j)] =
            alliance[static_cast<u32>(m)][static_cast<u32>(j)];
        alliance[static_cast<u32>(j)][static_cast<u32>(p)] =
            alliance[static_cast<u32>(j)][static_cast<u32>(m)];
    }
    // The loop gave the pair whatever the own side holds towards itself; here both directions and
    // the partner's own entry are set to 0 explicitly.
    alliance[static_cast<u32>(m)][static_cast<u32>(p)] = alliance[static_cast<u32>(p)][static_cast<u32>(m)] =
        alliance[static_cast<u32>(p)][static_cast<u32>(p)] = 0;

    std::vector<u32> shown;
    u32 used = 0;
    for (int side = 0; side < kSides; ++side) {
        if (side == p || (side != m && !showsColour(sides[static_cast<u32>(side)]))) continue;
        shown.push_back(rgbOf(*this, side));
        const int preset = presetOf(*this, side);
        // Bit n stands for preset n: presets 0 and 3 in use give 0b1001. Custom colours also count
        // here, through the preset that presetOf returns for them.
        if (preset >= 0 && preset < 8) used |= 1u << preset;
    }
    i32& colour = sideColours[static_cast<u32>(p)];
    if (setup.colour >= 0 && setup.colour <= 7 && !(used >> setup.colour & 1)) {
        colour = setup.colour;
    } else {
        // Reached when the wish is out of range or taken. Presets 4 and 7 are not handed out here,
        // and if all six listed are in use the side keeps the colour it had.
        for (int preset : {0, 1, 2, 3, 5, 6}) {
            if (used >> preset & 1) continue;
            colour = preset;
            break;
        }
    }
    // An rgb of 0 means no custom colour is wanted. One that fails the check against the shown
    // colours is dropped, and the preset chosen above stays.
    if (setup.rgb != 0 && formats::checkCustomColour(setup.rgb, shown).verdict == 0)
        colour = formats::customColourOf(formats::nearestPreset(setup.rgb), setup.rgb);
    // A human plays this side, so its computer player is switched off.
    writeField(ai[static_cast<u32>(p)], mind::active, 0);

    // Row 0 is left out, as it is in the search for the spot.
    const int spawnX = std::clamp(setup.spawnX, 0, width - 1);
    const int spawnY = std::clamp(setup.spawnY, 1, height - 1);
    const auto addAt = [&](int id, int x, int y) {
        const int type = unitFor(id, partner.house);
        return type != -1 && addUnit(p, type, x, y, x, y, 0, 0) != -1;
    };
    for (int type = 0; type < unitTypeCount(); ++type) {
        // The first MCV template supplies the group, from which unitFor picks the type for the
        // partner's house. One vehicle is enough, hence the break.
        if (unitTemplate(type).kind != kind::Mcv) continue;
        int x = spawnX;
        int y = spawnY;
        if (!freePassableGround(x, y)) nearestFreeTile(x, y, 6);
        addAt(unitTemplate(type).group, x, y);
        break;
    }
    if (setup.techPos) {
        int added = 0;
        for (const auto& entry :
             setup.techPos->levels[static_cast<u32>(std::clamp(partner.techLevel, 0, 9))]) {
            // Counts units really placed, so an entry skipped or refused does not use up one of
            // the four.
            if (added == 4) break;
            const int id = entry.unitTypes[startingGroup(partner.house)];
            if (entry.unitTypes[0] == 0xff || unitFor(id, partner.house) == -1) continue;
            int dx = entry.dx;
            int dy = entry.dy;
            // Entries this close would stand on or right beside the MCV's place, so they are moved
            // out: (1, 0) becomes (3, 2).
            if (std::abs(dx) <= 1 && std::abs(dy) <= 1) {
                dx = away(dx, false);
                dy = away(dy, true);
            }
            int x = std::clamp(spawnX + dx, 0, width - 1);
            int y = std::clamp(spawnY + dy, 1, height - 1);
            if (!freePassableGround(x, y) && !nearestFreeTile(x, y, 6)) continue;
            // Clamping at the map's edge or the search for a free tile may have brought the unit
            // back beside the spot, so the distance is tested again.
            if (cellsApart(x, y, spawnX, spawnY) > 1 && addAt(id, x, y)) ++added;
        }
    }
    updateIcons(p);
    // What the partner can build from the start counts as already announced.
    partner.announcedBuildingCount = partner.buildableBuildings.size();
    partner.announcedUnitCount = partner.buildableUnits.size();
    initStarport(partner);
    evaluateAllExists();
    // A value from 0 to 7 leaves bit 0x80 clear, which is what partnerCountsFor tests.
    coopPartner = static_cast<u8>(p);
}

// Strengthens the computer sides that are hostile to the human, to make up for the second player.
// Nothing records that it ran, so a second call scales again: 1000 credits become 1500, then 2250.
void World::coopScaleEnemies() {
    for (int side = 0; side < kSides; ++side) {
        if (!aiActive(side) || isHuman(side) || !hostileToHuman(side)) continue;
        Side& s = sides[static_cast<u32>(side)];
        s.credits += s.credits / 2;
        AiBlock& block = ai[static_cast<u32>(side)];
        for (std::size_t offset : {7468, 3880}) {
            i32 interval;
            std::memcpy(&interval, &block[offset], sizeof interval);
            // Takes off a third, rounded down: 100 becomes 67. The result is 0 only if the
            // interval was 0 before, and that is raised to 1.
            interval -= interval / 3;
            if (interval == 0) interval = 1;
            std::memcpy(&block[offset], &interval, sizeof interval);
        }
        u8& percent = block[3901];
        // Adds a quarter up to a ceiling of 100: 60 becomes 75, and 90 would be 112 and becomes
        // 100.
        percent = static_cast<u8>(std::min(percent + percent / 4, 100));
    }
}

namespace {

// The interval at which the mission sends its own side new harvesters; 0 for no interval, -1 when it never
// does.
struct ListedCondition {
    // Both mission formats are brought into this shape, so that one test can serve them.
    int kind, side, unitType;
    i32 interval;
};

// Looks for a delivery of nothing but harvesters to this side that depends on a negated
// harvester-exists condition. The first such event decides; its interval comes from the first
// matching timer condition that is not 0.
int harvesterInterval(const World& w, int side) {
    const auto look = [&](int eventKind, int eventSide, int count, int listed, const u8* conditions,
                          const u8* negate, const u8* types, auto conditionAt, std::size_t conditionCount) {
        if (eventKind != eventkind::CarryallDelivery || eventSide != side || count < 1 || count > 25 ||
            listed < 1)
            return -1;
        for (int i = 0; i < count; ++i)
            if (!isHarvester(w, types[i])) return -1;
        constexpr int kEvery = 3; // the timer's comparison stands where others hold a unit's type
        bool whenGone = false;
        int interval = 0;
        for (int i = 0; i < std::min(listed, 12); ++i) {
            if (conditions[i] >= conditionCount) continue;
            const ListedCondition c = conditionAt(conditions[i]);
            if (negate[i] && c.kind == conditionkind::UnitExists && c.side == side &&
                isHarvester(w, c.unitType))
                whenGone = true;
            if (interval == 0 && c.kind == conditionkind::Timer && c.unitType == kEvery)
                interval = c.interval;
        }
        return whenGone ? interval : -1;
    };
    // With the extended mission data enabled the ordinary events are not consulted, even if no
    // match is found.
    if (w.mission.enabled) {
        const auto conditionAt = [&](std::size_t i) {
            const ExtCondition& c = w.mission.conditions[i];
            i32 interval;
            std::memcpy(&interval, &c[0], sizeof interval);
            return ListedCondition{c[conditionrecord::Kind], c[conditionrecord::Side],
                                   c[conditionrecord::UnitType], interval};
        };
        for (const ExtEvent& e : w.mission.events) {
            const int found =
                look(e[eventrecord::Kind], e[eventrecord::Side], e[eventrecord::ObjectCount],
                     e[eventrecord::ConditionCount], &e[eventrecord::Conditions], &e[eventrecord::Negate],
                     &e[eventrecord::Data], conditionAt, w.mission.conditions.size());
            if (found != -1) return found;
        }
        return -1;
    }
    const auto conditionAt = [&](std::size_t i) {
        const MisCondition& c = w.conditions[i];
        return ListedCondition{c.kind, c.side, c.unitType, c.interval};
    };
    for (const MisEvent& e : w.events) {
        const int found = look(e.kind, e.side, e.count, e.conditionCount, e.conditions.data(),
                               e.negate.data(), e.data.data(), conditionAt, w.conditions.size());
        if (found != -1) return found;
    }
    return -1;
}

} // namespace

// Gives other human sides the harvester replacement that the mission's script provides for the own
// side alone. Tick 0 is left out because its remainder is 0 for every interval. A script without
// an interval is checked every 500 ticks.
void World::coopHarvesterReplacement() {
    if (!mpRules || skirmish || ticks == 0) return;
    const int own = playerSide();
    const int found = harvesterInterval(*this, own);
    const u32 interval = found <= 0 ? 500 : static_cast<u32>(found);
    if (found == -1 || ticks % interval != 0) return;
    for (int side = 0; side < kSides; ++side) {
        if (side == own || !isHuman(side)) continue;
        Side& s = sides[static_cast<u32>(side)];
        const Building* refinery = nullptr;
        for (const Building& b : liveBuildings(s)) {
            if (classOf(b) != buildingclass::Refinery) continue;
            refinery = &b;
            break;
        }
        if (!refinery) continue;
        // A harvester already on its way counts like a living one; without that, another would be
        // queued at each interval until the first arrives.
        bool served = false;
        for (const Unit& u : liveUnits(s))
            served |= kindOf(u) == kind::Harvester && u.state != UnitState::Dead;
        for (const Delivery& d : s.deliveries) {
            if (!d.active || d.method != 1) continue;
            for (u8 type : d.types) {
                if (type == 255) break;
                served |= isHarvester(*this, type);
            }
        }
        // Dividing by 0x200000 turns a position into a cell: a refinery at cell (10, 20) gets its
        // harvester at (12, 21).
        if (!served)
            queueDelivery(s, refinery->x / 0x200000 + 2, refinery->y / 0x200000 + 1,
                          special(Special::HarvesterType), 1, 0);
    }
}

// The partner counts for the own side, but not the other way round: questions about the partner's
// side or an enemy's see that side alone.
static bool partnerCountsFor(const World& world, int side) {
    return world.mpRules && !(world.coopPartner & 0x80) && side == world.playerSide();
}

bool World::buildingsExistFor(int side) const {
    side &= 7;
    return hasBuildings[static_cast<u32>(side)] ||
           (partnerCountsFor(*this, side) && hasBuildings[coopPartner & 7]);
}

bool World::unitsExistFor(int side) const {
    side &= 7;
    return hasUnits[static_cast<u32>(side)] || (partnerCountsFor(*this, side) && hasUnits[coopPartner & 7]);
}

} // namespace vyr::game
