// The conditions of extended scripts. All are evaluated once per tick, in order, before any event runs: some
// count in their own record, which is saved. Operands may come from variables and hold anything.
#include "game/missions/ext_runner.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace vyr::game {

namespace {

// Where a record holds its operands, by their names in docs/extended-events.md.
namespace operand {
// Byte offsets into the record. The wide operands are read with wide and, where a condition
// counts, written back with store: A fills bytes 0 to 3, D bytes 20 to 23.
constexpr std::size_t A = 0, B = 4, C = 8, D = 20; // four bytes each
constexpr std::size_t P0 = 12, P1 = 13, P2 = 16, P3 = 17, P4 = 26, P5 = 27;
// Two bytes of switches, one bit for each operand that may be looked up. A set bit means that the
// operand holds the number of a variable instead of a value; operandsOfCondition pairs the bits
// with the operands.
constexpr std::size_t AreaFromVariable = 14, FromVariable = 15;
} // namespace operand

// What a condition asks with; numbers from variables are looked up already. Most operands mean something else
// to each condition, so they have a name for each meaning.
struct ConditionOperands {
    i32 a = 0, b = 0, c = 0, d = 0, p4 = 0, p5 = 0;
    i32 x = 0, width = 0, y = 0, height = 0; // P0 to P3
    i32 side = 0;
    i32 drawnAt = 0;      // D, where it may come from a variable
    bool exactly = false; // B, from UnitsKilled on A: so much and no more

    // These are copies, filled by default initializers from the members above, so they must stay
    // declared after a to d, p4 and p5. Whoever sets a thereby sets ticks, least and group too.
    i32 ticks = a, least = a, group = a;
    i32 delay = b, highest = b, factory = b, place = b;
    i32 amount = c, most = c, turns = c, ahead = c;
    i32 since = d, ticksLeft = d;
    i32 type = p4, which = p4, otherSide = p4, variable = p4;
    i32 unitType = p5, mode = p5, times = p5, relation = p5, ground = p5;
    // D holds the bits of a float for this meaning, so they are reinterpreted and not converted:
    // 0x3F800000 gives 1.0.
    float ratio = std::bit_cast<float>(d);
    bool counts = b != 0;
    bool stopped = p4 != 0, onlyFinished = p4 != 0, onlyOnGround = p4 != 0;
    bool all = p5 != 0, ofSide = p5 != 0;
};

// Decodes the operands into a copy. What a condition stores in its record while it is evaluated
// does not change this copy; it is read back on the next tick.
ConditionOperands operandsOfCondition(const ExtCondition& record, const ExtMission& script) {
    // A number as it stands in the condition, or of the variable that it names.
    const auto read = [&](i32 number, std::size_t switches, int bit) {
        const bool named = record[switches] >> bit & 1;
        // The cast keeps the low eight bits, so a number outside 0 to 255 still names a variable:
        // 259 names variable 3.
        return named ? script.variables[static_cast<u8>(number)].value : number;
    };
    using namespace operand;
    // A and B are read ahead because one of them also decides exactly: B for kinds before
    // UnitsKilled, A from there on, where B is taken by counts or place. The side below is cut to
    // three bits, so a variable that holds 9 means side 1 and the result can index the sides.
    const i32 a = read(wide(&record[A]), FromVariable, 4), b = read(wide(&record[B]), FromVariable, 3);
    return {.a = a,
            .b = b,
            .c = read(wide(&record[C]), FromVariable, 5),
            .d = wide(&record[D]),
            .p4 = read(record[P4], FromVariable, 1),
            .p5 = read(record[P5], FromVariable, 2),
            .x = read(record[P0], AreaFromVariable, 0),
            .width = read(record[P1], AreaFromVariable, 2),
            .y = read(record[P2], AreaFromVariable, 1),
            .height = read(record[P3], AreaFromVariable, 3),
            .side = read(record[conditionrecord::Side], FromVariable, 0) & 7,
            .drawnAt = read(wide(&record[D]), FromVariable, 6),
            .exactly = (record[conditionrecord::Kind] < conditionkind::UnitsKilled ? b : a) != 0};
}

void store(u8* bytes, i32 value) {
    std::memcpy(bytes, &value, sizeof value);
}

// A value of a per-type table; types outside it measure 0.
template<class Table> int entry(const Table& table, int type) {
    // Both bounds are tested before the table is read, since the type may come from a variable.
    return type >= 0 && static_cast<std::size_t>(type) < table.size() ? static_cast<int>(table[type]) : 0;
}

template<class Objects> bool anyOfType(const Objects& objects, int type) {
    for (const auto& object : objects)
        if (static_cast<int>(object.type) == type) return true;
    return false;
}

// ---------------------------------------------------------------- Time

i64 ticksSince(const World& world, i32 start) {
    // Subtracts in 64 bits, as the start is whatever the script holds and the difference may not
    // fit in 32. The result is negative until the start is reached.
    return i64{static_cast<i32>(world.ticks)} - start;
}

// Holds on the tick that ends the delay and then once each period, for as many turns as asked, or
// without end if turns is 0. With ticks 100, delay 10, turns 3 and a start of 0 that is on ticks
// 10, 110 and 210; with the rule of the late tick the period is 101 and the ticks are 11, 112 and
// 213.
bool intervalEnds(const World& world, const ConditionOperands& c) {
    const int late = world.rulesExt().intervalsAreOffByOneTick ? 1 : 0;
    const i64 period = i64{c.ticks} + late, passed = ticksSince(world, c.since) - c.delay - late;
    // The period has to be tested before the remainder is taken, as dividing by 0 is undefined. It
    // is 0 for ticks 0, or for -1 when a tick is added.
    if (c.stopped || passed < 0 || period == 0 || passed % period != 0) return false;
    return c.turns == 0 || passed / period < c.turns;
}

bool timerHolds(const World& world, const ConditionOperands& c) {
    const i64 passed = ticksSince(world, c.since);
    if (c.stopped || passed < 0) return false;
    switch (c.mode) {
    case 0: return passed > c.ticks;
    case 1: return passed < c.ticks;
    case 2: return passed == c.ticks;
    // Periodic, with a phase: ticks 50 and ahead 10 hold when 40, 90 and 140 ticks have passed.
    // The test for 0 must come first, as it guards the division.
    case 3: return c.ticks != 0 && (passed + c.ahead) % c.ticks == 0;
    default: return false;
    }
}

// Drawn on one tick, or anew on each. The record keeps what came of it.
bool chanceHolds(const World& world, const ConditionOperands& c, ExtCondition& record) {
    u8& held = record[operand::P4];
    // A start of 0 counts as this very tick, so the draw is repeated on each evaluation. With
    // another start the condition fails before that tick, draws on it, and afterwards repeats the
    // answer held in P4.
    const i64 passed = c.drawnAt == 0 ? 0 : ticksSince(world, c.drawnAt);
    if (passed < 0) return false;
    if (passed == 0) {
        // Takes the mission's random number as it stands and does not advance it. A random number
        // of 1024 with highest 100 gives 25, which lies within least 1 and most 25. A highest of 0
        // would divide by 0, so 1 is taken as drawn.
        const i64 drawn = c.highest == 0 ? 1 : i64{world.mission.random} % c.highest + 1;
        held = c.least <= drawn && drawn <= c.most;
    }
    return held != 0;
}

// The record counts down: the ticks of a wait, and how often it still ends.
bool randomIntervalEnds(World& world, const ConditionOperands& c, ExtCondition& record) {
    // These values are kept in the record, which is saved, so their numbers must not change. A
    // byte that is neither Over nor Waiting is treated as New.
    enum State : u8 { New, Over, Waiting };
    u8 &state = record[operand::P4], &timesLeft = record[conditionrecord::Side];
    const auto wait = [&] {
        // Both ends are included: least 10 and most 20 give a range of 10, and the remainder by 11
        // adds 0 to 10. If most is below least, the wait is least and no random number is drawn.
        const i64 range = i64{c.most} - c.least;
        return range < 0 ? c.least : c.least + world.draw() % (range + 1);
    };
    i32 ticksLeft = c.ticksLeft;
    if (state == Over) return false;
    if (state != Waiting) {
        state = Waiting;
        timesLeft = static_cast<u8>(c.times);
        // The first wait starts to count on this same tick, as control goes on to the countdown
        // below. A wait of 5 therefore ends on the fifth tick after this one.
        ticksLeft = wrap(c.delay + wait());
    }
    if (ticksLeft != 0) {
        store(&record[operand::D], ticksLeft - 1);
        return false;
    }
    // The decrement comes first, so that it happens at each end. With times 3 the third end brings
    // it to 0, still holds, and closes the condition for good. With times 0 the byte wraps to 255
    // and goes round, and the second test keeps the condition running.
    if (--timesLeft == 0 && c.times != 0) {
        state = Over;
        return true;
    }
    // A new wait is stored whole and first counted down on the next tick, so a wait of 5 ends six
    // ticks after this one.
    store(&record[operand::D], wrap(wait()));
    return true;
}

// ---------------------------------------------------------------- The map and the sides

bool cellIsRevealed(const World& world, const ConditionOperands& c, ExtCondition& record) {
    const Cell* cell = world.cellAt(c.x, c.y);
    // The cell is null off the map, which must be ruled out before its shroud is read. The turns
    // are used up in the record: with 3 in C the condition holds on three ticks on which the cell
    // is revealed, then no more.
    if (c.turns == 0 || !cell || cell->shroudByte != 0) return false;
    store(&record[operand::C], c.turns - 1);
    return true;
}

// Adds up what `measure` finds on each cell of the area that lies on the map.
template<class Measure> i64 sumOfArea(const World& world, const ConditionOperands& c, Measure measure) {
    // Right and bottom are exclusive and computed in 64 bits, because x and width may both be
    // large numbers from variables. Clipping to the map is what allows the unchecked cellAt below:
    // x -2 with width 5 visits columns 0 to 2, and a width of 0 or less visits nothing.
    const i64 right = std::min<i64>(i64{c.x} + c.width, world.width);
    const i64 bottom = std::min<i64>(i64{c.y} + c.height, world.height);
    i64 sum = 0;
    for (i64 y = std::max(c.y, 0); y < bottom; ++y)
        for (i64 x = std::max(c.x, 0); x < right; ++x)
            sum += measure(*world.cellAt(static_cast<int>(x), static_cast<int>(y)));
    return sum;
}

i64 spiceInArea(const World& world, const ConditionOperands& c) {
    return sumOfArea(world, c,
                     [](const Cell& cell) { return (cell.flags & cell::Spice) >> cell::SpiceShift; });
}

i64 marksInArea(const World& world, const ConditionOperands& c) {
    return sumOfArea(world, c, [&](const Cell& cell) {
        const i32 ground = static_cast<i32>(cell.flags >> cell::TerrainShift);
        return c.onlyOnGround && ground != c.ground ? 0 : cell.mark;
    });
}

double lostForEachKilled(const Side& s) {
    const u32 lost = static_cast<u32>(s.unitsLost), killed = static_cast<u32>(s.unitsKilled);
    // The ratio is cut to whole hundredths before it is scaled: 7 lost and 3 killed give 700 / 3 =
    // 233, so about 2.33. Equal numbers give 0.99999998, just under 1. Without kills the losses
    // themselves are the ratio.
    return killed == 0 ? static_cast<double>(lost) : static_cast<double>(lost * 100 / killed) * 0.0099999998;
}

bool computerValueReached(const AiBlock& computer, const ConditionOperands& c) {
    enum Form { Byte, Half, Word, Fraction };
    // A form other than 0 to 3 is read as four bytes and compared as a whole number, like Word.
    const int form = c.which, width = form == Byte ? 1 : form == Half ? 2 : 4;
    i32 value = 0; // what lies outside counts as 0
    // The whole width must fit into the block, not just its first byte. Narrow values land in the
    // low bytes of value, which relies on little-endian order, and get their sign below: a byte of
    // 0xFF is read as 255 and becomes -1.
    if (c.place >= 0 && c.place <= kAiBlockSize - width) std::memcpy(&value, &computer[c.place], width);
    if (form == Byte) value = static_cast<i8>(value);
    if (form == Half) value = static_cast<i16>(value);
    if (form != Fraction) return compared(value, c.amount, !c.exactly);
    const float measured = std::bit_cast<float>(value), wanted = std::bit_cast<float>(c.amount);
    return c.exactly ? measured == wanted : measured >= wanted;
}

} // namespace

// The counts of objects that match a filter: at least or exactly so many.
bool ExtEventRunner::countingCondition(const ExtCondition& record) {
    constexpr int kAllSides = 8;
    const int kind = record[conditionrecord::Kind], only = record[conditionrecord::Side];
    // A wanted number of 0 is raised to 1, so a count condition can't ask for none.
    const int wanted = std::max<int>(record[operand::P5], 1);
    const bool exactly = record[operand::P4] & 1;
    Filter filter;
    std::memcpy(&filter, record.data(), sizeof filter);

    int count = 0;
    // Asking for exactly 3, the search has to go on to a fourth match to tell 3 from more, and may
    // stop there. Asking for at least 3, it stops at the third.
    const int enough = exactly ? wanted + 1 : wanted; // further ones change nothing
    if (kind == conditionkind::CrateCount) {
        for (const Crate& crate : world.crates)
            if (crateMatches(filter, crate) && ++count == enough) break;
    } else if (kind == conditionkind::CellCount) {
        int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
        boundsForPosFilter(filter, x0, y0, x1, y1);
        // The inner break leaves one row only; the test of count in this loop ends the whole
        // search. Both bounds are inclusive.
        for (int y = y0; y <= y1 && count < enough; ++y)
            for (int x = x0; x <= x1; ++x)
                if (tileMatches(filter, x, y) && ++count == enough) break;
    } else {
        for (int side = 0; side < kSides && count < enough; ++side) {
            if (only != kAllSides && only != side) continue;
            Side& s = world.sides[side];
            if (kind == conditionkind::UnitCount) {
                for (Unit& u : liveUnits(s))
                    if (unitMatches(filter, u, side) && ++count == enough) break;
            } else {
                for (Building& b : liveBuildings(s))
                    if (buildingMatches(filter, b, side) && ++count == enough) break;
            }
        }
    }
    return compared(count, wanted, !exactly);
}

bool ExtEventRunner::evaluateCondition(int index) {
    ExtCondition& record = script.conditions[index];
    const int kind = record[conditionrecord::Kind];
    // These records begin with a filter in the bytes where others have operands, so they must
    // branch off before the operands are decoded. The range test needs the count kinds to be
    // numbered without others between them.
    if (kind >= conditionkind::UnitCount && kind <= conditionkind::CellCount)
        return countingCondition(record);

    const ConditionOperands c = operandsOfCondition(record, script);
    const Side& s = world.sides[c.side];
    const auto reached = [&](i64 measured) { return compared(measured, c.amount, !c.exactly); };
    // Of one type, or of all together.
    const auto tally = [&](const auto& byType, int ofAll) { return c.all ? ofAll : entry(byType, c.type); };
    // Sums the types on offer, of which those outside the table add 0. If a single type is asked
    // for, tally reads its entry whether or not it is on offer.
    const auto onOffer = [&](const auto& byType) {
        int sum = 0;
        for (const int type : s.starportOffer) sum += entry(byType, type);
        return tally(byType, sum);
    };
    const auto isFarEnough = [&](const ProductionSlot& slot) {
        return !c.onlyFinished || slot.progress == kProgressDone;
    };
    // An empty slot is of group -1.
    const auto isOfGroup = [&](const ProductionSlot& slot) {
        // The type is tested before the template is looked up, as an empty slot has none. Asking
        // for group -1 thus holds while the slot is empty, whereas asking for all groups needs a
        // busy one.
        const int group = slot.type < 0 ? -1 : world.buildingTemplate(slot.type).group;
        return group == c.group || (c.all && group != -1);
    };

    switch (kind) {
    case conditionkind::BuildingExists: return anyOfType(liveBuildings(s), c.type);
    case conditionkind::UnitExists: return anyOfType(liveUnits(s), c.unitType);
    case conditionkind::Interval: return intervalEnds(world, c);
    case conditionkind::Timer: return timerHolds(world, c);
    case conditionkind::Casualties: return s.unitsLost > c.amount && lostForEachKilled(s) > c.ratio;
    case conditionkind::BaseDestroyed: return !world.buildingsExistFor(c.side);
    case conditionkind::UnitsDestroyed: return !world.unitsExistFor(c.side);
    case conditionkind::CellRevealed: return cellIsRevealed(world, c, record);
    case conditionkind::Credits: {
        const Side& owner = c.ofSide ? s : world.sides[world.playerSide()];
        // The order is the meaning of which: both together, spice, credits, storage. The index is
        // tested before the array is read.
        const i32 money[] = {owner.credits + owner.spice, owner.spice, owner.credits, owner.storage};
        return c.which >= 0 && c.which < 4 && money[c.which] >= c.amount;
    }
    case conditionkind::Flag: return c.amount != 0;
    case conditionkind::Chance: return chanceHolds(world, c, record);
    case conditionkind::RandomInterval: return randomIntervalEnds(world, c, record);
    case conditionkind::Relation: return world.alliance[c.side][c.otherSide & 7] == c.relation;
    case conditionkind::Difficulty: return world.difficulty == c.amount;
    case conditionkind::SpiceInArea: return spiceInArea(world, c) >= c.amount;
    case conditionkind::MarksInArea: return marksInArea(world, c) >= c.amount;
    case conditionkind::Power: {
        const i32 power[] = {static_cast<i32>(s.powerPercent), s.powerOutput, s.powerDrain,
                             s.powerOutput - s.powerDrain, s.powerDrain - s.powerOutput};
        return c.which >= 0 && c.which < 5 && reached(power[c.which]);
    }
    case conditionkind::UpgradeLevel: {
        // The cast can turn a number such as -1 into 255, so the type is tested before it indexes
        // the upgrade levels.
        const u8 group = static_cast<u8>(c.type);
        return isBuildingType(group) && reached(s.upgradeLevel[group]);
    }
    case conditionkind::StarportStock: return reached(onOffer(s.starportStock));
    case conditionkind::StarportPrice: return isUnitType(c.type) && reached(s.starportPrice[c.type]);
    case conditionkind::StarportPicks: return reached(onOffer(s.starportPicked));
    case conditionkind::StarportBusy: return s.frigateBusy != 0;
    case conditionkind::BuildingInProduction: return isOfGroup(s.buildingSlot) && isFarEnough(s.buildingSlot);
    case conditionkind::UnitInProduction:
        // The first busy slot that fits decides, finished or not, and later slots are not looked
        // at. With all set, what fits is a unit made at the given factory, not one of the group.
        for (const ProductionSlot& slot : s.unitSlots) {
            if (slot.type < 0) continue;
            if (c.all ? isMadeAt(slot.type, c.factory) : world.unitTemplate(slot.type).group == c.group)
                return isFarEnough(slot);
        }
        return false;
    case conditionkind::UpgradeInProduction: return isOfGroup(s.upgradeSlot);
    case conditionkind::SpiceHarvested: return reached(s.spiceHarvested);
    case conditionkind::UnitsBuilt: return reached(tally(s.unitsMade, s.unitCount));
    case conditionkind::BuildingsBuilt: return reached(tally(s.buildingsMade, s.buildingCount));
    case conditionkind::UnitsLost: return reached(tally(s.unitsLostByType, s.unitsLost));
    case conditionkind::BuildingsLost: return reached(s.buildingsLost);
    case conditionkind::UnitsKilled: return reached(c.counts ? s.unitsKilled : 0);
    case conditionkind::BuildingsKilled: return reached(c.counts ? s.buildingsKilled : 0);
    case conditionkind::ComputerValue: return computerValueReached(world.ai[c.side], c);
    case conditionkind::Variable: return reached(script.variables[static_cast<u8>(c.variable)].value);
    case conditionkind::VariableChanged: {
        ScriptVariable& watched = script.variables[static_cast<u8>(c.variable)];
        // Asking uses the change up: previous takes the current value, and it belongs to the
        // variable, not to the condition. If two conditions watch one variable, the earlier one
        // sees the change and the later one does not.
        return std::exchange(watched.previous, watched.value) != watched.value;
    }
    default: return false;
    }
}

} // namespace vyr::game
