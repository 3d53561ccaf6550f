/*
 * Runs a mission's extended script, a flat list of event records gated by conditions. extLoad
 * copies the records into the world's mission state and works out where blocks end; extInitMap,
 * which needs that done, notes the map's original tiles. extCheckEvents then does one tick: it
 * evaluates the conditions, runs events postponed by earlier ticks and walks the top level. Events
 * that pass go to executeEvent, which looks up their operands and calls executeAction once or for
 * the matches of a filter. Work counters live in a runner made anew for the tick; variables, break
 * counts and postponed events stay in the mission.
 */
#include "game/missions/ext_runner.h"

#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace vyr::game {

namespace field = eventrecord;

namespace {

// An event record is read for at most this many conditions, whatever its ConditionCount byte says.
constexpr int kListed = 12;
constexpr int kAllSides = 8;
// Nested calls recurse on the native stack, so a block that calls itself must be stopped at some
// depth.
constexpr int kDeepestCall = 64;
constexpr int kMostCalledEvents = 65536; // run inside called blocks in one tick

// Relies on the numeric order of the kinds: a new kind put between If and EachSide is taken for a
// block opener too.
bool opensBlock(int kind) {
    return kind == eventkind::CallableBlock || kind == eventkind::UnusedBlock ||
           (kind >= eventkind::If && kind <= eventkind::EachSide);
}

bool selects(int kind) {
    return kind == eventkind::SelectUnit || kind == eventkind::SelectBuilding;
}

// What a kind acts on.
enum class Visits { Nothing, Units, Buildings, Bullets, Explosions, Crates, Cells, Sides };

// Kinds that lie in a row are caught by the ranges, scattered ones by the switch. A kind in
// neither is run by executeEvent a single time, without a search for matches.
Visits visitsOf(int kind) {
    using namespace eventkind;
    const auto within = [kind](int first, int last) { return kind >= first && kind <= last; };
    if (within(KillUnit, LastOnUnits)) return Visits::Units;
    if (within(KillBuilding, LastOnBuildings)) return Visits::Buildings;
    if (within(RemoveCrate, LastOnCrates)) return Visits::Crates;
    if (within(CellTile, LastOnCells)) return Visits::Cells;
    switch (kind) {
    case RepairUnit:
    case AttackUnit:
    case Deploy:
    case ReselectBuildings:
    case EachUnit:
    case CountUnits: return Visits::Units;
    case Dock:
    case RepairAt:
    case AttackBuilding:
    case ReselectBuildingsToo:
    case RepairBuilding:
    case SellBuilding:
    case EachBuilding:
    case CountBuildings: return Visits::Buildings;
    case OnBullets:
    case EachBullet:
    case CountBullets: return Visits::Bullets;
    case OnExplosions:
    case EachExplosion:
    case CountExplosions: return Visits::Explosions;
    case EachCrate:
    case CountCrates: return Visits::Crates;
    case EachCell:
    case CountCells:
    case CountSpice:
    case CountMarks: return Visits::Cells;
    case EachSide:
    case CountSides: return Visits::Sides;
    default: return Visits::Nothing;
    }
}

bool actsOnOne(int kind) {
    using namespace eventkind;
    return kind == AttackUnit || kind == ReselectBuildings || kind == Dock || kind == RepairAt ||
           kind == AttackBuilding || kind == ReselectBuildingsToo;
}

} // namespace

void World::extLoad(const formats::MisFile& file) {
    mission = {};
    mission.enabled = 1;
    mission.events = file.extEvents;
    mission.conditions = file.extConditions;
    if (mission.conditions.empty()) mission.conditions.emplace_back();
    for (ExtCondition& c : mission.conditions) {
        const int kind = c[conditionrecord::Kind];
        // restartCondition later writes the current tick into the same bytes, so zero stands for a
        // start at tick 0.
        if (kind == conditionkind::Interval || kind == conditionkind::Timer)
            std::fill_n(c.begin() + 20, 4, u8{0});
        // setCondition stores a flag's value in these bytes; a flag therefore begins at 0 whatever
        // the file holds.
        if (kind == conditionkind::Flag) std::fill_n(c.begin() + 8, 4, u8{0});
    }
    // These two bits are notes of a running game. Left in from a file, they would make
    // runOwedEvents run the event without regard to its conditions.
    for (ExtEvent& event : mission.events)
        event[field::Flags] &= static_cast<u8>(~(eventflag::Owed | eventflag::Turn));
    mission.next.assign(mission.events.size(), 0);
    // Must be filled before the loop below, because findEndMarker writes into it; -1 stands for no
    // else found.
    mission.elseIndex.assign(mission.events.size(), -1);
    ExtEventRunner runner(*this);
    for (std::size_t i = 0; i < mission.events.size(); ++i) {
        const int index = static_cast<int>(i);
        // An If at 3 closed by an End at 7 gets 8, so a walk steps over its body; a plain event at
        // 3 gets 4.
        mission.next[i] =
            (opensBlock(mission.events[i][field::Kind]) ? runner.findEndMarker(index) : index) + 1;
    }
}

void World::extInitMap(const formats::MapFile& map, const formats::TileAtr& tileAttributes) {
    if (!mission.enabled) return;
    mission.initialTiles.assign(cells.size(), 0);
    for (std::size_t i = 0; i < std::min(cells.size(), map.cells.size()); ++i)
        mission.initialTiles[i] = map.cells[i].tile & 0xfff;
    mission.tileAttributes.assign(tileAttributes.attributes.begin(), tileAttributes.attributes.end());
}

void World::extCheckEvents() {
    mission.random = draw();
    ExtEventRunner runner(*this);
    // Conditions are answered before the first event runs. An event names a condition by one byte,
    // so those past 256 could not be reached.
    for (std::size_t i = 0; i < std::min<std::size_t>(mission.conditions.size(), 256); ++i)
        runner.results[i] = runner.evaluateCondition(static_cast<int>(i));
    // Owed events go straight to executeEvent, without the resets that executeRange makes between
    // events. What they leave behind must be wiped before the top level is walked.
    const auto clear = [this] { mission.breakCount = mission.loopBreak = mission.skipFlag = 0; };
    runner.runOwedEvents();
    clear();
    runner.executeRange(0, static_cast<int>(mission.events.size()), ExtEventRunner::BlockType::TopLevel);
    clear();
}

// The end marker that closes the block opened at `index`. Blocks are nested by the file's author, at most
// as deep as there are events; the walk keeps its own stack.
int ExtEventRunner::findEndMarker(int index) {
    struct Open {
        int at;
        bool choice; // these also note their first "else"
    };
    const int count = static_cast<int>(script.events.size());
    const auto kindAt = [this](int i) {
        return static_cast<int>(script.events[static_cast<u32>(i)][field::Kind]);
    };
    const auto isChoice = [](int kind) { return kind == eventkind::If || kind == eventkind::ElseIf; };
    std::vector<Open> open{{index, isChoice(kindAt(index))}};
    int a = index + 1;
    for (; a < count; ++a) {
        const int kind = kindAt(a);
        if (kind == eventkind::End) {
            open.pop_back();
            if (open.empty()) break;
        } else if (open.back().choice && (kind == eventkind::ElseIf || kind == eventkind::Else)) {
            // Only the first else is noted. With If 0, ElseIf 2, Else 4 and End 6, the walk from 0
            // notes 2 for the If; a walk begun at the ElseIf notes 4 for that one and stops at the
            // same End.
            i32& marker = script.elseIndex[static_cast<u32>(open.back().at)];
            if (marker == -1) marker = a;
        } else if (opensBlock(kind) && kind != eventkind::ElseIf && kind != eventkind::Else) {
            open.push_back({a, isChoice(kind)});
        }
    }
    // A block that is not closed ends at the last event, so its `next` becomes the event count and
    // a walk stops there.
    return std::min(a, count - 1);
}

// Runs the events from `first` up to, but not including, `end` whose conditions pass. Blocks in
// the range are stepped over as a whole through `next`; their bodies are not walked here.
void ExtEventRunner::executeRange(int first, int end, BlockType type) {
    const int count = static_cast<int>(script.events.size());
    for (int a = first; a >= 0 && a < std::min(end, count);) {
        const ExtEvent& event = script.events[static_cast<u32>(a)];
        const int listed = std::min<int>(event[field::ConditionCount], kListed);
        const bool any = event[field::Flags] & eventflag::AnyCondition;
        // An event without conditions passes when all are asked for, and fails when one of them
        // would do.
        bool pass = !any;
        for (int i = 0; i < listed; ++i) {
            const u32 at = static_cast<u32>(i);
            const bool satisfied = results[event[field::Conditions + at]] != (event[field::Negate + at] != 0);
            pass = any ? pass || satisfied : pass && satisfied;
        }
        if (pass) {
            if (type == BlockType::Called && ++calledEvents > kMostCalledEvents) return;
            executeEvent(a);
            const bool leaves = script.breakCount != 0;
            // A break count of 2 raised in a block called from another block leaves both: the
            // inner walk lowers it to 1 and returns, the outer one lowers it to 0 and returns too.
            // The top level drops the count and goes on with the next event.
            if (leaves) script.breakCount = type == BlockType::Called ? script.breakCount - 1 : 0;
            if (leaves && type == BlockType::Called) return;
            script.loopBreak = script.skipFlag = 0;
        }
        const int next = script.next[static_cast<u32>(a)];
        // A link that does not lead forward would repeat events endlessly.
        if (next <= a) return;
        a = next;
    }
}

// What earlier ticks had no time for, whatever the conditions say by now. New debts wait until all older ones
// have had their turn: else events that fill every tick would keep a later one from ever acting.
void ExtEventRunner::runOwedEvents() {
    const auto has = [](int flag) {
        return [flag](const ExtEvent& event) { return (event[field::Flags] & flag) != 0; };
    };
    // The XOR moves the mark from Owed to Turn, which works because no event has Turn at this
    // point. Say 5 and 9 have their Turn and 5 uses up the tick: even if 5 is owed again, 9 still
    // has Turn and goes first in the next tick.
    if (std::ranges::none_of(script.events, has(eventflag::Turn)))
        for (ExtEvent& event : script.events)
            if (has(eventflag::Owed)(event)) event[field::Flags] ^= eventflag::Owed | eventflag::Turn;
    for (std::size_t i = 0; i < script.events.size() && work <= kMostWork; ++i) {
        if (!has(eventflag::Turn)(script.events[i])) continue;
        script.events[i][field::Flags] &= static_cast<u8>(~eventflag::Turn);
        executeEvent(static_cast<int>(i));
    }
}

void ExtEventRunner::callBlock(int index) {
    // The index comes from the script; a number out of range or naming another kind of event is
    // ignored.
    if (index < 0 || static_cast<u32>(index) >= script.events.size()) return;
    if (script.events[static_cast<u32>(index)][field::Kind] != eventkind::CallableBlock) return;
    if (callDepth >= kDeepestCall || calledEvents > kMostCalledEvents) return;
    ++callDepth;
    // `next` points past the End, so one less is the End itself, which the range leaves out. For a
    // block at 10 with its End at 15, events 11 to 14 are walked.
    executeRange(index + 1, script.next[static_cast<u32>(index)] - 1, BlockType::Called);
    --callDepth;
}

void ExtEventRunner::executeEvent(int index) {
    ExtEvent& stored = script.events[static_cast<u32>(index)];
    if (stored[field::Flags] & eventflag::HasRun) return;
    // These kinds run even when the tick's work is used up, so that the events inside a block are
    // still reached and can be marked Owed for themselves.
    const bool onlyGuides =
        stored[field::Kind] >= eventkind::CallableBlock && stored[field::Kind] != eventkind::Call;
    if (work > kMostWork && !onlyGuides) {
        // A call inside a called block may be one of an endless chain: it is not made up for.
        if (stored[field::Kind] != eventkind::Call || callDepth == 0) stored[field::Flags] |= eventflag::Owed;
        return;
    }
    // Must follow the postponement above: an event that was put off has not run yet, and HasRun
    // would stop it when its turn comes.
    if (stored[field::Flags] & eventflag::RunOnce) stored[field::Flags] |= eventflag::HasRun;
    const ExtEvent event = stored; // actions may change the script itself
    const int kind = event[field::Kind];
    const Visits visits = visitsOf(kind);
    Operands e = operandsOf(event);
    // Points into the local copy, so the operands must not outlive this call.
    e.data = &event[field::Data];
    if (event[field::Flags] & eventflag::ObjectFromVariable) {
        // Skip names the variable here. A cell takes two in a row, and the number wraps at a byte:
        // Skip 255 reads x from variable 255 and y from variable 0.
        const auto variable = [&](int next) {
            return script.variables[static_cast<u8>(event[field::Skip] + next)].value;
        };
        int object = variable(0);
        if (visits == Visits::Cells && kind <= eventkind::LastOnCells) {
            e.x[0] = std::exchange(object, 0);
            e.y[0] = variable(1);
        } else if (selects(kind)) {
            selectionBackup(e.side, kind == eventkind::SelectUnit, kind == eventkind::SelectBuilding);
        }
        executeAction(kind, e, object);
    } else if (visits == Visits::Nothing) {
        executeAction(kind, e, 0);
    } else {
        onEachMatch(event, e);
    }
}

Operands ExtEventRunner::operandsOf(const ExtEvent& event) const {
    // A number as it stands in the event, or of the variable that it names.
    const auto read = [&](i32 number, std::size_t switches, int bit) {
        const bool named = event[switches] >> bit & 1;
        return named ? script.variables[static_cast<u8>(number)].value : number;
    };
    Operands e;
    for (int i = 0; i < 4; ++i) {
        // XyFromVariable 9, binary 1001, takes x[0] (bit 0) and y[1] (bit 3) from variables and
        // the other coordinates as they stand.
        e.x[i] = read(event[field::X + i], field::XyFromVariable, 2 * i);
        e.y[i] = read(event[field::Y + i], field::XyFromVariable, 2 * i + 1);
    }
    e.side = read(event[field::Side], field::VFromVariable, 0);
    e.count = read(event[field::ObjectCount], field::VFromVariable, 1);
    e.type = read(event[field::Type], field::VFromVariable, 2);
    e.mode = read(event[field::Mode], field::VFromVariable, 3);
    e.option = read(event[field::Option], field::VFromVariable, 4);
    e.value = read(wide(&event[field::Value]), field::VFromVariable, 5);
    return e;
}

// Acts on what the event's filter finds, one after the other.
void ExtEventRunner::onEachMatch(const ExtEvent& event, Operands& e) {
    const int kind = event[field::Kind];
    const Visits visits = visitsOf(kind);
    const auto number = [&](std::size_t place, int flag) -> int {
        return event[field::Flags] & flag ? script.variables[event[place]].value : event[place];
    };
    const int skip = number(field::Skip, eventflag::SkipFromVariable);
    // Zero or less means no limit, as `full` shows. The limit sits in the first data byte and the
    // filter in the 24 after it.
    const int limit = actsOnOne(kind) ? 1 : number(field::Data, eventflag::LimitFromVariable);
    // Reset first, so that a search without matches leaves 0 and not an earlier count.
    if (kind >= eventkind::CountUnits && kind <= eventkind::CountMarks) setVariable(e.count, 0);
    Filter filter;
    std::memcpy(&filter, &event[field::Data + 1], sizeof filter);

    int passed = 0, acted = 0;
    const auto full = [&] { return limit > 0 && acted >= limit; };
    // Acts on one match; true when the visit is over.
    const auto act = [&](int object) {
        // With skip 2 and limit 3 on six matches, two are passed over and three acted on; the last
        // of these returns true, so the sixth is not reached.
        if (passed < skip) {
            ++passed;
            return false;
        }
        executeAction(kind, e, object);
        ++acted;
        return script.loopBreak != 0 || full();
    };
    const auto endBreak = [&] {
        if (script.loopBreak != 0) --script.loopBreak;
    };

    if (visits == Visits::Cells) {
        int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
        boundsForPosFilter(filter, x0, y0, x1, y1);
        for (int y = y0; y <= y1 && !full(); ++y) {
            for (int x = x0; x <= x1; ++x) {
                ++work;
                if (!tileMatches(filter, x, y)) continue;
                e.x[0] = x;
                e.y[0] = y;
                if (!act(0)) continue;
                // After a break the next row counts its skipped cells afresh, while `acted` runs
                // on, so the limit holds for the whole area. Once it is reached, the outer loop
                // ends as well.
                if (!full()) passed = 0; // a break ends only the row
                endBreak();
                break;
            }
        }
        return;
    }
    if (visits == Visits::Crates) {
        for (std::size_t i = 0; i < world.crates.size(); ++i)
            if (crateMatches(filter, world.crates[i]) && act(static_cast<int>(i))) return endBreak();
        return;
    }
    if (visits == Visits::Sides) {
        for (int side = 0; side < kSides; ++side)
            if (sideMatches(filter, side) && act(side)) return endBreak();
        return;
    }

    // Indexed by Visits, so the entries must keep the order of that enum. Crates, cells and sides
    // have returned by now.
    constexpr SlotKind kSlotKind[] = {SlotKind::Free, SlotKind::Unit, SlotKind::Building, SlotKind::Bullet,
                                      SlotKind::Explosion};
    const SlotKind wanted = kSlotKind[static_cast<int>(visits)];
    const auto matches = [&](Side& s, int slot, int side) {
        switch (visits) {
        case Visits::Units: return unitMatches(filter, s.units[slot], side);
        case Visits::Buildings: return buildingMatches(filter, s.buildings[slot], side);
        case Visits::Bullets: return bulletMatches(filter, s.bullets[slot]);
        default: return explosionMatches(filter, s.explosions[slot]);
        }
    };
    // Noted here because e.side is overwritten below with the side being visited.
    const int only = e.side;
    std::vector<int> slots;
    for (int side = 0; side < kSides; ++side) {
        if (only != kAllSides && only != side) continue;
        if (selects(kind))
            selectionBackup(side, kind == eventkind::SelectUnit, kind == eventkind::SelectBuilding);
        Side& s = world.sides[side];
        // Actions may move or end objects of the list: it is noted first, and what is gone is skipped.
        slots.clear();
        for (int slot = s.first(wanted); slot != -1; slot = s.next(slot)) slots.push_back(slot);
        work += slots.size();
        for (const int slot : slots) {
            if (!s.holds(slot, wanted) || !matches(s, slot, side)) continue;
            e.side = side;
            if (act(slot)) return endBreak();
        }
    }
}

void ExtEventRunner::setVariable(int index, i32 value) {
    ScriptVariable& variable = script.variables[static_cast<u32>(index) & 0xff];
    const i32 now = static_cast<i32>(world.ticks);
    // `previous` keeps the value from before the tick's first change: 5 set to 7 and then to 9 in
    // one tick leaves previous 5 and value 9.
    if (variable.changedTick != now) {
        variable.previous = variable.value;
        variable.changedTick = now;
    }
    variable.value = value;
}

} // namespace vyr::game
