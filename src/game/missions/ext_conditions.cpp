// The conditions of extended scripts. All are evaluated once per tick, in order, before any event runs.
#include "game/missions/ext_runner.h"

#include <bit>
#include <cstring>

namespace vyr::game {

namespace {

void store(u8* bytes, i32 value) {
    std::memcpy(bytes, &value, sizeof value);
}

// A value of a per-type table; types outside it measure 0.
template<class Table> int entry(const Table& table, int type) {
    return type >= 0 && static_cast<std::size_t>(type) < table.size()
               ? static_cast<int>(table[static_cast<u32>(type)])
               : 0;
}

} // namespace

// The counts of objects that match a filter: at least or exactly so many.
bool ExtEventRunner::countingCondition(const ExtCondition& c) {
    Filter filter;
    std::memcpy(&filter, c.data(), sizeof filter);
    const int only = c[24];
    const bool exactly = c[26] & 1;
    const int wanted = c[27] ? c[27] : 1;
    int count = 0;
    // True when the answer is known.
    const auto counted = [&] { return ++count > wanted - (exactly ? 0 : 1); };
    const auto done = [&](bool decided) { return decided ? !exactly : exactly && count == wanted; };
    const int kind = c[conditionrecord::Kind];
    if (kind == conditionkind::CrateCount) {
        for (const Crate& crate : world.crates)
            if (crateMatches(filter, crate) && counted()) return done(true);
        return done(false);
    }
    if (kind == conditionkind::CellCount) {
        int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
        boundsForPosFilter(filter, x0, y0, x1, y1);
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x)
                if (tileMatches(filter, x, y) && counted()) return done(true);
        return done(false);
    }
    for (int side = 0; side < kSides; ++side) {
        if (only != 8 && only != side) continue;
        Side& s = world.sides[static_cast<u32>(side)];
        if (kind == conditionkind::UnitCount) {
            for (Unit& u : liveUnits(s))
                if (unitMatches(filter, u, side) && counted()) return done(true);
        } else {
            for (Building& b : liveBuildings(s))
                if (buildingMatches(filter, b, side) && counted()) return done(true);
        }
    }
    return done(false);
}

bool ExtEventRunner::evaluateCondition(int index) {
    ExtCondition& r = script.conditions[static_cast<u32>(index)];
    const int kind = r[conditionrecord::Kind];
    if (kind >= conditionkind::UnitCount && kind <= conditionkind::CellCount) return countingCondition(r);

    const auto variable = [this](int i) { return script.variables[static_cast<u32>(i) & 0xff].value; };
    const auto byte = [&](std::size_t offset, u8 bits, int bit) -> i32 {
        return bits >> bit & 1 ? variable(r[offset]) : r[offset];
    };
    const auto number = [&](std::size_t offset, int bit) {
        const i32 value = wide(&r[offset]);
        return r[15] >> bit & 1 ? variable(value) : value;
    };
    const i32 p0 = byte(12, r[14], 0), p1 = byte(13, r[14], 2), p2 = byte(16, r[14], 1),
              p3 = byte(17, r[14], 3);
    const i32 p4 = byte(26, r[15], 1), p5 = byte(27, r[15], 2);
    const i32 a = number(0, 4), b = number(4, 3), c = number(8, 5);
    const i32 d = wide(&r[20]);
    const int side = byte(24, r[15], 0) & 7;
    Side& s = world.sides[static_cast<u32>(side)];
    const i32 now = static_cast<i32>(world.ticks);
    const auto compare = [](i64 measured, i64 value, i32 exact) {
        return exact == 0 ? measured >= value : measured == value;
    };
    const auto ratio = [&] {
        const u32 lost = static_cast<u32>(s.unitsLost);
        const u32 killed = static_cast<u32>(s.unitsKilled);
        return killed == 0 ? static_cast<double>(lost)
                           : static_cast<double>(lost * 100 / killed) * 0.0099999998;
    };
    // Calls f for each cell of the rectangle that lies on the map.
    const auto overArea = [&](auto f) {
        const i64 right = std::min<i64>(i64{p0} + p1, world.width);
        const i64 bottom = std::min<i64>(i64{p2} + p3, world.height);
        for (i64 y = std::max(p2, 0); y < bottom; ++y)
            for (i64 x = std::max(p0, 0); x < right; ++x)
                f(*world.cellAt(static_cast<int>(x), static_cast<int>(y)));
    };
    const auto offered = [&](const auto& table) {
        int sum = 0;
        for (i32 type : s.starportOffer) sum += entry(table, type);
        return p5 == 0 ? entry(table, p4) : sum;
    };

    switch (kind) {
    case conditionkind::BuildingExists:
        for (const Building& building : liveBuildings(s))
            if (static_cast<int>(building.type) == p4) return true;
        return false;
    case conditionkind::UnitExists:
        for (const Unit& unit : liveUnits(s))
            if (static_cast<int>(unit.type) == p5) return true;
        return false;
    case conditionkind::Interval: {
        const i64 late = world.rulesExt().intervalsAreOffByOneTick ? 1 : 0;
        const i64 t = i64{now} - (i64{b} + d + late);
        const i64 period = a + late;
        return p4 == 0 && t >= 0 && period != 0 && t % period == 0 && (c == 0 || t / period < c);
    }
    case conditionkind::Timer: {
        const i64 t = i64{now} - d;
        if (p4 != 0 || t < 0) return false;
        switch (p5) {
        case 0: return t > a;
        case 1: return t < a;
        case 2: return t == a;
        case 3: return a != 0 && (t + c) % a == 0;
        default: return false;
        }
    }
    case conditionkind::Casualties:
        return s.unitsLost > c && ratio() > static_cast<double>(std::bit_cast<float>(d));
    case conditionkind::BaseDestroyed: return !world.buildingsExistFor(side);
    case conditionkind::UnitsDestroyed: return !world.unitsExistFor(side);
    case conditionkind::CellRevealed: {
        const Cell* cell = world.cellAt(p0, p2);
        if (c == 0 || !cell || cell->shroudByte != 0) return false;
        store(&r[8], c - 1);
        return true;
    }
    case conditionkind::Credits: {
        const Side& owner = p5 == 0 ? world.sides[static_cast<u32>(world.playerSide())] : s;
        switch (p4) {
        case 0: return owner.credits + owner.spice >= c;
        case 1: return owner.spice >= c;
        case 2: return owner.credits >= c;
        case 3: return owner.storage >= c;
        default: return false;
        }
    }
    case conditionkind::Flag: return c != 0;
    case conditionkind::Chance: {
        const i32 at = number(20, 6);
        if (at != 0 && now < at) return false;
        if (at != 0 && now > at) return r[26] != 0;
        const i64 chance = b == 0 ? 1 : i64{script.random} % b + 1;
        r[26] = a <= chance && chance <= c;
        return r[26] != 0;
    }
    case conditionkind::RandomInterval: {
        const i64 range = i64{c} - a;
        const auto pick = [&]() -> i32 {
            return range < 0 ? 0 : static_cast<i32>(world.draw() % (range + 1));
        };
        i32 countdown = d;
        if (r[26] == 1) return false;
        if (r[26] != 2) {
            r[24] = static_cast<u8>(p5);
            countdown =
                static_cast<i32>(static_cast<u32>(b) + static_cast<u32>(a) + static_cast<u32>(pick()));
            r[26] = 2;
        }
        if (countdown != 0) {
            store(&r[20], countdown - 1);
            return false;
        }
        if (--r[24] == 0 && p5 != 0) {
            r[26] = 1;
            return true;
        }
        store(&r[20], static_cast<i32>(static_cast<u32>(a) + static_cast<u32>(pick())));
        return true;
    }
    case conditionkind::Relation:
        return world.alliance[static_cast<u32>(side)][static_cast<u32>(p4) & 7] == p5;
    case conditionkind::Difficulty: return world.difficulty == c;
    case conditionkind::SpiceInArea: {
        i64 sum = 0;
        overArea([&](const Cell& cell) { sum += (cell.flags & cell::Spice) >> cell::SpiceShift; });
        return sum >= c;
    }
    case conditionkind::MarksInArea: {
        i64 sum = 0;
        overArea([&](const Cell& cell) {
            if (p4 == 0 || static_cast<i32>(cell.flags >> cell::TerrainShift) == p5) sum += cell.mark;
        });
        return sum >= c;
    }
    case conditionkind::Power: {
        const std::array<i32, 5> power{static_cast<i32>(s.powerPercent), s.powerOutput, s.powerDrain,
                                       s.powerOutput - s.powerDrain, s.powerDrain - s.powerOutput};
        return p4 >= 0 && p4 < 5 && compare(power[static_cast<u32>(p4)], c, b);
    }
    case conditionkind::UpgradeLevel:
        return (p4 & 0xff) < kBuildingTypes && compare(s.upgradeLevel[static_cast<u32>(p4) & 0xff], c, b);
    case conditionkind::StarportStock: return compare(offered(s.starportStock), c, b);
    case conditionkind::StarportPrice:
        return p4 >= 0 && p4 < kUnitTypes && compare(s.starportPrice[static_cast<u32>(p4)], c, b);
    case conditionkind::StarportPicks: return compare(offered(s.starportPicked), c, b);
    case conditionkind::StarportBusy: return s.frigateBusy != 0;
    case conditionkind::BuildingInProduction: {
        const ProductionSlot& slot = s.buildingSlot;
        const int group = slot.type < 0 ? -1 : world.buildingTemplate(slot.type).group;
        return (p4 == 0 || slot.progress == kProgressDone) && (group == a || (group != -1 && p5 != 0));
    }
    case conditionkind::UnitInProduction:
        for (const ProductionSlot& slot : s.unitSlots) {
            if (slot.type < 0) continue;
            const bool matches = p5 == 0 ? world.unitTemplate(slot.type).group == a : isMadeAt(slot.type, b);
            if (matches) return p4 == 0 || slot.progress == kProgressDone;
        }
        return false;
    case conditionkind::UpgradeInProduction: {
        const int type = s.upgradeSlot.type;
        const int group = type < 0 ? -1 : world.buildingTemplate(type).group;
        return group == a || (group != -1 && p5 != 0);
    }
    case conditionkind::SpiceHarvested: return compare(s.spiceHarvested, c, b);
    case conditionkind::UnitsBuilt: return compare(p5 != 0 ? s.unitCount : entry(s.unitsMade, p4), c, b);
    case conditionkind::BuildingsBuilt:
        return compare(p5 != 0 ? s.buildingCount : entry(s.buildingsMade, p4), c, b);
    case conditionkind::UnitsLost: return compare(p5 != 0 ? s.unitsLost : entry(s.unitsLostByType, p4), c, b);
    case conditionkind::BuildingsLost: return compare(s.buildingsLost, c, b);
    case conditionkind::UnitsKilled: return compare(b != 0 ? s.unitsKilled : 0, c, a);
    case conditionkind::BuildingsKilled: return compare(b != 0 ? s.buildingsKilled : 0, c, a);
    case conditionkind::ComputerValue: {
        const AiBlock& block = world.ai[static_cast<u32>(side)];
        const int width = p4 == 0 ? 1 : p4 == 1 ? 2 : 4;
        i32 value = 0;
        if (b >= 0 && b <= kAiBlockSize - width)
            std::memcpy(&value, &block[static_cast<u32>(b)], static_cast<u32>(width));
        if (p4 == 0) value = static_cast<i8>(value);
        if (p4 == 1) value = static_cast<i16>(value);
        if (p4 != 3) return compare(value, c, a);
        const float measured = std::bit_cast<float>(value);
        const float wanted = std::bit_cast<float>(c);
        return a == 0 ? measured >= wanted : measured == wanted;
    }
    case conditionkind::Variable: return compare(variable(p4), c, a);
    case conditionkind::VariableChanged: {
        ScriptVariable& watched = script.variables[static_cast<u32>(p4) & 0xff];
        const bool changed = watched.value != watched.previous;
        watched.previous = watched.value;
        return changed;
    }
    default: return false;
    }
}

} // namespace vyr::game
