// Scripts name the fields of units and buildings by the byte positions of the older game's records.
#include "game/missions/ext_runner.h"

#include <algorithm>
#include <cstring>

namespace vyr::game {

namespace {

// These count 0, 1 and 2 and are compared with the plain int width that the field functions
// receive. unitField and buildingField take a width other than Byte or Half as a word, while
// cellField writes a word only if the width equals Word.
enum Width { Byte, Half, Word };

// Writes the operation's result with the width the script asked for.
struct Setter {
    // The operation itself is left to valueOperation of the runner. The helpers below differ only
    // in how they read the old value, how they narrow the result and whether they may refuse it.
    ExtEventRunner& runner;
    int op;
    i32 value;

    i32 operator()(i32 old) const { return runner.valueOperation(old, value, op); }
    // The old byte enters the operation with its sign extended and the low eight bits of the
    // result are stored: a field of 250 goes in as -6, and a result of 300 leaves 44.
    bool byte(u8& field) const {
        field = static_cast<u8>((*this)(static_cast<i8>(field)));
        return true;
    }
    // The result is cut to eight bits before it is tested, so 256 gives false and -1 gives true.
    bool yesNo(bool& field) const {
        field = static_cast<u8>((*this)(field)) != 0;
        return true;
    }
    // A 32-bit field of ours that was a byte (or a half word) in the older record.
    template<class T> bool low(T& field) const {
        // Reads only the low byte of the wider field and stores the result without sign, which
        // clears the upper bits: a result of -1 leaves 255.
        field = static_cast<T>(static_cast<u8>((*this)(static_cast<i8>(field))));
        return true;
    }
    template<class T> bool half(T& field) const {
        field = static_cast<T>(static_cast<u16>((*this)(static_cast<i16>(field))));
        return true;
    }
    template<class T> bool word(T& field) const {
        field = static_cast<T>((*this)(static_cast<i32>(field)));
        return true;
    }
    // Low byte, kept inside 0 .. most so that it stays usable as an index.
    bool index(i32& field, int most) const {
        // A result out of range is refused, not clamped. With a most of 31, a result of 32 or of
        // -1, which is 255 as a byte, returns false and leaves the field as it was.
        const int next = static_cast<u8>((*this)(static_cast<i8>(field)));
        if (next > most) return false;
        field = next;
        return true;
    }
};

} // namespace

// Returns true once a field has been written, and false if the number names nothing at this width
// or the new value is refused. Width and number together form the key: 16 and 20 reach state and
// resumeState either as a byte or as a whole word.
bool ExtEventRunner::unitField(Unit& u, int width, int number, int op, i32 value) {
    const Setter set{*this, op, value};
    if (width == Byte) {
        switch (number) {
        case 14: return set.byte(u.dropMark);
        case 15: return set.yesNo(u.selectedBackup);
        case 16: return set.low(u.state);
        case 20: return set.low(u.resumeState);
        case 24: {
            // The new type is checked before it is stored because it selects the unit's template.
            // Only the type changes here; health, flags and speed stay, whereas becomeType carries
            // them over too.
            const u8 type = static_cast<u8>(set(static_cast<i8>(u.type)));
            if (type >= kUnitTypes) return false;
            u.type = type;
            return true;
        }
        case 25: return set.yesNo(chosen(u));
        case 26: return set.byte(u.bodyTurnWait);
        case 27: return set.byte(u.turretTurnWait);
        case 28: return set.byte(u.reload);
        case 29: return set.byte(u.flash);
        case 30: return set.low(u.animFrame);
        case 36: return set.byte(u.prone);
        case 37: return set.byte(u.animTick);
        case 38: return set.low(u.targetSide);
        case 39: return set.byte(u.smokeLeft);
        case 40: return set.byte(u.group);
        case 41: return set.byte(u.cloakCounter);
        case 42: return set.byte(u.sinceHit);
        case 43: return set.byte(u.sinceFired);
        case 44: return set.byte(u.stillTicks);
        case 45: return set.byte(u.rightfulSide);
        case 46: return set.byte(u.deviateLeft);
        case 47: return set.byte(u.deathTicks);
        case 48: return set.byte(u.trackedSide);
        case 49: return set.byte(u.cloakTimer);
        // Changing either half of the destination also resets sentX to -1, so the value it held
        // does not outlive the destination it stood beside.
        case 72: u.sentX = -1; return set.low(u.destX);
        case 73: u.sentX = -1; return set.low(u.destY);
        case 74: return set.index(u.cellX, world.width - 1);
        case 75: return set.index(u.cellY, world.height - 1);
        case 76: return set.index(u.nextCellX, world.width - 1);
        case 77: return set.index(u.nextCellY, world.height - 1);
        case 78: return set.byte(u.halfSteps);
        case 79: return set.byte(u.stepsLeft);
        case 80: return set.low(u.orderCellX);
        case 81: return set.low(u.orderCellY);
        case 82: return set.index(u.nextSpot, 4);
        case 83: return set.index(u.spot, 4);
        case 84: return set.index(u.facing, 31);
        case 85: return set.index(u.turretFacing, 31);
        case 86: return set.index(u.turretWanted, 31);
        // This is a count, not an index, so it may equal the size of the route array, one more
        // than the last valid position.
        case 116: return set.index(u.routeLen, static_cast<int>(u.routeX.size()));
        case 117: return set.low(u.passLevel);
        default: return false;
        }
    }
    if (width == Half) {
        switch (number) {
        case 12: return set.half(u.targetSlot);
        case 50: return set.half(u.trackedSlot);
        case 88: return set.half(u.homeSlot);
        case 90: return set.half(u.padSlot);
        case 118: return set.half(u.pathLen);
        case 120: return set.half(u.waitTimer);
        default: return false;
        }
    }
    // A position off the map would leave the unit on cells that do not exist.
    const auto position = [&](i32& field, int cells) {
        // The whole 32-bit value goes through the operation, but only the cell it falls in is
        // tested. cellX and cellY are separate fields, numbers 74 and 75, and do not follow a
        // change made here.
        const i32 next = set(field);
        if (cellOf(next) < 0 || cellOf(next) >= cells) return false;
        field = next;
        return true;
    };
    switch (number) {
    case 0: return set.word(u.stepSpeed);
    case 4: return set.word(u.health);
    case 8: return set.word(u.flags);
    case 16: return set.word(u.state);
    case 20: return set.word(u.resumeState);
    case 32: return set.word(u.animState);
    case 52: return position(u.x, world.width);
    case 56: return position(u.y, world.height);
    case 60: return set.word(u.z);
    case 64: return set.word(u.stepX);
    case 68: return set.word(u.stepY);
    default: return false;
    }
}

bool ExtEventRunner::buildingField(Building& b, int width, int number, int op, i32 value) {
    const Setter set{*this, op, value};
    if (width == Byte) {
        switch (number) {
        case 14: return set.byte(b.mapMark);
        case 15: return set.yesNo(b.selectedBackup);
        case 20: return set.low(b.targetCellX);
        case 21: return set.low(b.targetCellY);
        case 32: return set.low(b.scriptValue);
        case 33: return set.index(b.turretFacing, 31);
        case 44:
            // Numbers 44 and 45 are the low and the high byte of one slot number, so each keeps
            // the other half. From 0x0123, a result of 0x45 for 44 leaves 0x0145, and a result of
            // 2 for 45 leaves 0x0223.
            b.targetSlot = (b.targetSlot & 0xff00) | static_cast<u8>(set(static_cast<i8>(b.targetSlot)));
            return true;
        case 45:
            b.targetSlot = (b.targetSlot & 0xff) | static_cast<u8>(set(static_cast<i8>(b.targetSlot >> 8)))
                                                       << 8;
            return true;
        case 48: return set.low(b.state);
        case 53: return set.yesNo(chosen(b));
        case 54: return set.byte(b.templ6);
        case 55: return set.byte(b.templ7);
        case 56: return set.byte(b.flash);
        case 58: return set.byte(b.scriptByte);
        case 59: return set.byte(b.deathTimer);
        case 60: return set.low(b.targetSide);
        case 61: return set.byte(b.smokeTimer);
        case 62: return set.byte(b.sellCountdown);
        case 63: return set.byte(b.animTick);
        case 65: return set.byte(b.sinceHit);
        case 80: return set.byte(b.attackerSide);
        default: return false;
        }
    }
    if (width == Half) {
        switch (number) {
        case 44: return set.half(b.targetSlot);
        case 82: return set.half(b.attackerSlot);
        default: return false;
        }
    }
    switch (number) {
    case 0: return set.word(b.x);
    case 4: return set.word(b.y);
    case 36: return set.word(b.health);
    case 40: return set.word(b.flags);
    case 48: return set.word(b.state);
    default: return false;
    }
}

void ExtEventRunner::cellField(int x, int y, int width, int number, int op, i32 value) {
    const Setter set{*this, op, value};
    const auto byte = [&](int old) { return static_cast<u8>(set(static_cast<i8>(old))); };
    const std::size_t index = world.cellIndex(x, y);
    Cell& c = world.cells[index];
    if (width == Byte) {
        switch (number) {
        // The 16-bit tile is changed one half at a time, number 0 being the low byte and number 1
        // the high one. A half-width write to number 0 replaces both.
        case 0: c.tile = static_cast<u16>((c.tile & 0xff00) | byte(c.tile)); break;
        case 1: c.tile = static_cast<u16>((c.tile & 0xff) | byte(c.tile >> 8) << 8); break;
        case 8: set.byte(c.shroudByte); break;
        case 9: set.byte(c.mark); break;
        default: break;
        }
    } else if (width == Half && number == 0) {
        set.half(c.tile);
    } else if (width == Half && number == 2 && index < script.initialTiles.size()) {
        // This changes the script's own table of tiles, not the cell. The index was compared with
        // the table's size first, as the table need not be as long as the map.
        set.half(script.initialTiles[index]);
    } else if (width == Word && number == 4) {
        set.word(c.flags);
    }
    // Reached on every path, even when the width and number matched no field.
    world.cellChanged(c);
}

// Factory 0 accepts every type. Numbers 1 to 6 ask the table entry of the same number and 7 to 63
// the one three further on, so 7 reads entry 10 and entries 7 to 9 cannot be named. Other numbers
// match nothing.
bool ExtEventRunner::isMadeAt(int type, int factory) const {
    if (factory == 0) return true;
    return factory > 0 && factory < 64 &&
           world.unitTemplate(type).builtAt ==
               world.special(Special::CrateEffects, factory < 7 ? factory : factory + 3);
}

SlotKind ExtEventRunner::slotKind(int side, int slot) const {
    // A side outside 0 to 7 counts as holding nothing, which also keeps the array access below in
    // range.
    if (side < 0 || side > 7) return SlotKind::Free;
    const Side& s = world.sides[static_cast<u32>(side)];
    return s.holds(slot, SlotKind::Unit)       ? SlotKind::Unit
           : s.holds(slot, SlotKind::Building) ? SlotKind::Building
                                               : SlotKind::Free;
}

void ExtEventRunner::selectionBackup(int side, bool units, bool buildings) {
    if (side < 0 || side > 7) return;
    Side& s = world.sides[static_cast<u32>(side)];
    const auto park = [this](auto& object) {
        // The copy is taken before the flag from chosen is cleared, so the player's selection is
        // not lost if both are the same flag. Under mpRules no copy is made, and handBack
        // accordingly reads none.
        if (!world.mpRules) object.selectedBackup = object.selected;
        chosen(object) = false;
    };
    if (units)
        for (Unit& u : liveUnits(s)) park(u);
    if (buildings)
        for (Building& b : liveBuildings(s)) park(b);
}

namespace {

template<class Objects> void handBack(Objects objects, bool shared) {
    for (auto& object : objects) {
        if (shared) {
            object.scriptSelected = false;
            continue;
        }
        // The backup is used up here, so a second restore without a new selectionBackup would
        // leave the objects unselected. In the shared case above, selected is not touched at all.
        object.selected = object.selectedBackup;
        object.selectedBackup = false;
    }
}

} // namespace

void ExtEventRunner::restoreUnitSelection(int side, bool restore) {
    if (restore && side >= 0 && side <= 7) {
        handBack(liveUnits(world.sides[static_cast<u32>(side)]), world.mpRules);
    }
}

void ExtEventRunner::restoreBuildingSelection(int side, bool restore) {
    if (restore && side >= 0 && side <= 7) {
        handBack(liveBuildings(world.sides[static_cast<u32>(side)]), world.mpRules);
    }
}

} // namespace vyr::game
