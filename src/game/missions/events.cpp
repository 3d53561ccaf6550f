// The classic mission events and conditions, and the flags that say which sides still exist.
#include "formats/data/mis_file.h"
#include "game/computer/ai_fields.h"
#include "game/missions/script_codes.h"
#include "game/world/world.h"

#include <algorithm>
#include <cstring>

namespace vyr::game {

namespace {

// Turns a mission's fixed-size event and condition records into lists and works through them on
// each tick. loadMissionEvents fills the lists. checkEvents refreshes the existence flags of one
// side, then, outside skirmishes and extended missions, evaluates the conditions into a table and
// runs the events whose listed conditions agree with it. Some conditions carry counters that
// change when they are evaluated, and an event can overwrite a condition's amount, which counts
// from the next tick on. Deliveries that events order go into a free slot of their side.
constexpr int kMostConditions = 48;
constexpr int kListed = 12;

// Copied rather than cast, because the bytes may lie at any alignment: the message number, for
// one, starts at byte 21 of an event's data. The caller must have sizeof(T) bytes left to read.
template<class T> T read(const u8* bytes) {
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

template<std::size_t N> void copyBytes(std::array<u8, N>& to, const u8* from) {
    std::memcpy(to.data(), from, N);
}

MisCondition conditionOf(const std::array<u8, 28>& r) {
    MisCondition c;
    c.interval = read<i32>(&r[0]);
    c.counter = read<i32>(&r[4]);
    c.amount = read<i32>(&r[8]);
    c.x = read<i32>(&r[12]);
    c.y = read<i32>(&r[16]);
    c.ratio = read<float>(&r[20]);
    c.side = r[24];
    c.kind = r[25];
    c.buildingType = r[26];
    c.unitType = r[27];
    return c;
}

MisEvent eventOf(const std::array<u8, 72>& r) {
    MisEvent e;
    // Of the places only the bytes at 0 and 4 are taken, so x and y lie between 0 and 255.
    e.x = r[0];
    e.y = r[4];
    e.value = read<i32>(&r[8]);
    e.conditionCount = r[12];
    e.kind = r[13];
    e.count = r[14];
    e.side = r[15];
    e.targetSide = r[16];
    e.allianceValue = r[17];
    e.deliveryTag = r[18];
    copyBytes(e.conditions, &r[19]);
    copyBytes(e.negate, &r[33]);
    copyBytes(e.data, &r[47]);
    return e;
}

// Evaluated every tick, whether or not an event asks: the counters go on.
bool holds(World& w, MisCondition& c) {
    const int side = c.side & 7;
    const Side& s = w.sides[static_cast<u32>(side)];
    switch (c.kind) {
    case conditionkind::BuildingExists:
        for (const Building& b : liveBuildings(s)) {
            if (static_cast<int>(b.type) == c.buildingType) return true;
        }
        return false;
    case conditionkind::UnitExists:
        for (const Unit& u : liveUnits(s)) {
            if (static_cast<int>(u.type) == c.unitType) return true;
        }
        return false;
    case conditionkind::Interval:
        // Fires once the counter is down to 0, as long as some amount is left. With interval 3,
        // amount 2 and counter 0 it holds on the 1st and the 5th tick and then no more: the ticks
        // in between bring the counter from 3 back to 0.
        if (c.counter != 0) {
            --c.counter;
            return false;
        }
        if (c.amount == 0) return false;
        --c.amount;
        c.counter = c.interval;
        return true;
    case conditionkind::Timer: {
        // The counter goes up before it is compared, so from 0 the first tick counts as 1. The
        // unitType byte chooses the comparison: with a limit of 3, case 2 holds on the 3rd tick
        // alone, case 3 on the 3rd, 6th, 9th and so on.
        const u32 count = static_cast<u32>(++c.counter);
        const u32 limit = static_cast<u32>(c.interval);
        switch (c.unitType) {
        case 0: return count > limit;
        case 1: return count < limit;
        case 2: return count == limit;
        case 3: return limit != 0 && count % limit == 0;
        default: return false;
        }
    }
    case conditionkind::Casualties: {
        const u32 lost = static_cast<u32>(s.unitsLost);
        const u32 killed = static_cast<u32>(s.unitsKilled);
        // Whole hundredths, cut off: 5 lost and 3 killed give 166, so 1.66. With nothing killed
        // the number lost stands in for the ratio, which also avoids a division by zero.
        const float ratio =
            killed == 0 ? static_cast<float>(lost) : static_cast<float>(lost * 100 / killed) * 0.01f;
        return lost > static_cast<u32>(c.amount) && ratio > c.ratio;
    }
    case conditionkind::BaseDestroyed: return !w.buildingsExistFor(side);
    case conditionkind::UnitsDestroyed: return !w.unitsExistFor(side);
    case conditionkind::CellRevealed: {
        const Cell* cell = w.cellAt(c.x, c.y);
        // A place off the map or still shrouded uses up none of the amount; each time the
        // condition holds takes one off.
        if (c.amount == 0 || !cell || cell->shroudByte != 0) return false;
        --c.amount;
        return true;
    }
    case conditionkind::Credits:
        // The condition's side plays no part here: it is the player's credits that count.
        return static_cast<u32>(w.credits(w.playerSide())) >= static_cast<u32>(c.amount);
    // Changes when a SetCondition event writes the amount.
    case conditionkind::Flag: return c.amount != 0;
    default: return false;
    }
}

} // namespace

void World::loadMissionEvents(const formats::MisFile& file) {
    won = lost = 0;
    events.clear();
    conditions.clear();
    for (const auto& record : file.events) events.push_back(eventOf(record));
    for (const auto& record : file.conditions) conditions.push_back(conditionOf(record));
    missionTimer = file.timer;
    // Emptied before extLoad, so nothing of an earlier mission's script stays behind.
    mission = {};
    if (file.hasExtension) extLoad(file);
}

void World::checkEvents() {
    // One side and one kind per tick, so a full round takes 16 ticks: tick 10 looks at the
    // buildings of side 5, tick 11 at its units. Buildings come first because the pass over units
    // reads their flag.
    evaluateExists(static_cast<int>(ticks >> 1 & 7), (ticks & 1) != 0);
    if (mpRules) coopHarvesterReplacement();
    if (skirmish) {
        decideSkirmish();
        return;
    }
    if (mission.enabled) {
        extCheckEvents();
    } else {
        // An event names a condition by a byte, hence 256 places. Those without an evaluated
        // condition stay false, so a negated entry for one of them is met.
        std::array<bool, 256> results{};
        const std::size_t count = std::min<std::size_t>(conditions.size(), kMostConditions);
        // All conditions are evaluated before the first event runs, so every event of a tick sees
        // the same results.
        for (std::size_t i = 0; i < count; ++i) results[i] = holds(*this, conditions[i]);
        for (std::size_t i = 0; i < events.size(); ++i) {
            const MisEvent& event = events[i];
            bool runs = true;
            // All listed conditions must agree, and an event without any runs on every tick.
            // Nothing here remembers that an event has already run.
            for (int j = 0; j < std::min(event.conditionCount, kListed) && runs; ++j) {
                const u32 at = static_cast<u32>(j);
                runs = results[event.conditions[at]] != (event.negate[at] != 0);
            }
            if (runs) executeEvent(event);
        }
    }
    if (playAsSide >= 0) checkPlayAsEnd();
    // A partner's base keeps up with the mission's own side.
    const int level = sides[playerSide()].techLevel;
    // Comparing first means the icons are updated only when the level has changed. A partner
    // number above 7 ends it here.
    if (coopPartner > 7 || sides[coopPartner].techLevel == level) return;
    sides[coopPartner].techLevel = level;
    updateIcons(coopPartner);
}

void World::executeEvent(const MisEvent& event) {
    const int side = event.side & 7;
    Side& s = sides[static_cast<u32>(side)];
    const int types = std::clamp(event.count, 0, static_cast<int>(event.data.size()));
    AiBlock& block = ai[static_cast<u32>(side)];
    switch (event.kind) {
    case eventkind::CarryallDelivery:
        startReinforcement(side, event.x, event.y, event.data.data(), types, event.deliveryTag, 1);
        break;
    case eventkind::StarportDelivery:
        if (s.primary[primary::Starport] != kNoSlot) {
            startReinforcement(side, event.x, event.y, event.data.data(), types, event.deliveryTag, 2);
        }
        break;
    case eventkind::SetRelation:
        setRelation(side, event.targetSide & 7, static_cast<u8>(event.allianceValue));
        break;
    case eventkind::SellOff: writeField(block, mind::sellOffMode, 1); break;
    case eventkind::UnitBuildInterval:
        writeField(block, mind::unitBuildInterval, static_cast<u32>(event.value));
        break;
    case eventkind::AttackInterval: writeField(block, mind::attackInterval, event.value); break;
    case eventkind::Credits: s.startCredits = event.value; break;
    case eventkind::TechLevel:
        // Only the low byte counts: a value of 300 gives level 44.
        s.techLevel = event.value & 0xff;
        updateIcons(side);
        break;
    case eventkind::Win: missionOutcome(true); break;
    case eventkind::Lose: missionOutcome(false); break;
    case eventkind::Reveal: revealCircle(event.x, event.y, event.count); break;
    case eventkind::ShowTimer: missionTimer = event.value; break;
    case eventkind::HideTimer: missionTimer = -1; break;
    case eventkind::Message:
        speech("S_CHATMSG", false, 0, 0);
        messages.push_back({read<i32>(&event.data[21]), ticks});
        break;
    case eventkind::SpawnUnits:
        for (int i = 0; i < types; ++i) {
            const int type = event.data[static_cast<u32>(i)];
            int x = event.x;
            int y = event.y;
            nearestFreeTile(x, y, 12);
            if (type < kUnitTypes) addUnit(side, type, x, y, x, y, 0, 0);
        }
        break;
    case eventkind::SetCondition:
        // Here the side byte is the index of a condition, so it is taken whole and checked against
        // the list, not cut to 0 to 7.
        if (event.side >= 0 && static_cast<u32>(event.side) < conditions.size()) {
            conditions[static_cast<u32>(event.side)].amount = event.value;
        }
        break;
    default: break;
    }
}

// Refreshes the flags for the buildings or the units of one side and returns true when none that
// count are left. Walls, airborne units and worms do not count.
bool World::evaluateExists(int side, bool units) {
    const u32 index = static_cast<u32>(side) & 7;
    const Side& s = sides[index];
    if (!units) {
        hasBuildings[index] = 0;
        for (const Building& b : liveBuildings(s)) {
            if (classOf(b) != buildingclass::Wall) hasBuildings[index] = 1;
        }
        return hasBuildings[index] == 0;
    }
    hasUnits[index] = 0;
    u8 defenceless = 3; // bit 0: no unarmed infantry, bit 1: no unarmed vehicle; 0: the side can act
    for (const Unit& u : liveUnits(s)) {
        const auto& traits = templateOf(u);
        if ((u.flags & unit::Airborne) || traits.kind == kind::Worm) continue;
        hasUnits[index] = 1;
        // Any building, any armed unit or an McvType vehicle brings the value to 0, and it stays
        // there. Otherwise unarmed infantry alone leaves 2, unarmed vehicles alone leave 1, and
        // both together leave 0. With no unit that counts it stays 3.
        if (hasBuildings[index] || traits.primaryWeapon != -1 ||
            (!traits.isInfantry && static_cast<int>(u.type) == special(Special::McvType))) {
            defenceless = 0;
        } else {
            defenceless &= traits.isInfantry ? 2 : 1;
        }
    }
    hasObjects[index] = defenceless;
    return hasUnits[index] == 0;
}

// Refreshes all sides at once instead of over 16 ticks, again with buildings before units.
void World::evaluateAllExists() {
    for (int side = 0; side < kSides; ++side) {
        evaluateExists(side, false);
        evaluateExists(side, true);
    }
}

// Returns the index of the delivery slot it filled, or -1 if none is free or none of the wanted
// types exists. The slot is written last, so a refusal leaves it as it was.
int World::startReinforcement(int side, int x, int y, const u8* types, int count, int tag, int method) {
    Side& s = sides[static_cast<u32>(side) & 7];
    const auto free = std::ranges::find_if(s.deliveries, [](const Delivery& d) { return d.active != 1; });
    if (free == s.deliveries.end()) return -1;
    Delivery d;
    d.x = x & 0xff;
    d.y = y & 0xff;
    d.active = 1;
    d.tick = static_cast<i32>(ticks);
    d.method = method;
    d.value = tag;
    std::size_t used = 0;
    // At most 39 types, so that the closing 255 still has a place behind them. Unknown types are
    // skipped without leaving a gap.
    for (int i = 0; i < std::min(count, 39); ++i) {
        if (types[i] < kUnitTypes) d.types[used++] = types[i];
    }
    if (used == 0 && count > 0) return -1; // nothing that exists: no empty transport comes
    d.types[used] = 255;
    *free = d;
    return static_cast<int>(free - s.deliveries.begin());
}

void World::returnCredits(Production& own, int amount) const {
    if (!rulesExt().returnCreditsToSpiceStorage) {
        own.creditsDrip += amount;
        return;
    }
    // Spice still on its way in counts as stored. With storage 1000, spice 700, 100 on its way and
    // 300 to return, 200 go to spice and 100 to credits. If more is held than fits, all of it
    // becomes credits.
    const int room = own.storage - (own.spice + own.spiceDrip);
    const int stored = std::min(amount, std::max(room, 0));
    own.spiceDrip += stored;
    own.creditsDrip += amount - stored;
}

} // namespace vyr::game
