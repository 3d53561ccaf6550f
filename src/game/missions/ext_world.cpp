// The larger changes that script events make: to the mission and its sides, to money, to the ground.
#include "game/computer/ai_controller.h"
#include "game/missions/ext_runner.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace vyr::game {

// ---------------------------------------------------------------- The mission and its sides

void ExtEventRunner::addDelivery(const Operands& e, int method) {
    constexpr int kByFrigate = 2;
    const int side = e.side & 7, tag = e.type, task = e.option;
    Side& s = world.sides[side];
    if (method == kByFrigate && s.primary[primary::Starport] == kNoSlot) return;
    // The event carries 25 types at the most.
    const int slot =
        world.startReinforcement(side, e.x[0], e.y[0], e.data, std::clamp(e.count, 0, 25), task, method);
    if (slot == -1) return;
    // The delivery is stamped e.value ticks from now. The sum is made in u32, so a huge value
    // wraps instead of overflowing.
    s.deliveries[slot].tick = static_cast<i32>(world.ticks + static_cast<u32>(e.value));
    s.deliveries[slot].tag = static_cast<u8>(tag);
    if (method == kByFrigate) s.frigateBusy = 1;
}

void ExtEventRunner::setRelation(int side, int other, int relation, bool both) {
    // A relation has a direction: without `both`, what `other` holds towards `side` stays as it
    // was.
    world.setRelation(side, other, static_cast<u8>(relation));
    if (both) world.setRelation(other, side, static_cast<u8>(relation));
}

// Objects already dead are passed over so that they are not destroyed a second time, and worms
// outlive their side.
void ExtEventRunner::eliminateSide(Side& s) {
    for (Building& b : liveBuildings(s))
        if (b.state != UnitState::Dead) world.destroyBuilding(b, true);
    for (Unit& u : liveUnits(s))
        if (u.state != UnitState::Dead && world.kindOf(u) != kind::Worm) world.destroyUnit(u);
    s.present = false;
}

// A sound that everybody hears, from nowhere.
void ExtEventRunner::soundForAll(i32 sound, bool first) {
    SoundEvent event;
    event.sound = sound;
    event.always = 1;
    event.prio = first;
    world.sounds.push_back(event);
}

void ExtEventRunner::moveView(int x, int y, bool centre, bool pixels) {
    // Cell 10 centred becomes 10 * 32 + 16 = 336, the middle of the cell; pixels are taken as they
    // are. The sums are made in i64, so huge numbers from a script wrap instead of overflowing.
    const int scale = pixels ? 1 : 32, middle = centre && !pixels ? 16 : 0;
    world.cameraRequest = {1, wrap(i64{x} * scale + middle), wrap(i64{y} * scale + middle), centre};
}

// Switches a flag, or gives a condition more turns.
void ExtEventRunner::setCondition(int number, i32 value) {
    const int count = static_cast<int>(script.conditions.size());
    // The remainder keeps the write inside the list whatever the number is. With 3 conditions,
    // number 2 writes to condition 2 and number 5 is ignored.
    if (count > 0 && ((number & 7) < count || number < count))
        std::memcpy(&script.conditions[(number & 255) % count][8], &value, sizeof value);
}

void ExtEventRunner::restartCondition(int number) {
    if (number < 0 || static_cast<u32>(number) >= script.conditions.size()) return;
    ExtCondition& c = script.conditions[number];
    const int kind = c[conditionrecord::Kind];
    // Only these kinds are restarted; bytes 20 to 23 hold the tick they count from. For other
    // kinds the call does nothing.
    if (kind != conditionkind::Interval && kind != conditionkind::Timer &&
        kind != conditionkind::RandomInterval)
        return;
    const i32 now = static_cast<i32>(world.ticks);
    c[26] = 0;
    std::memcpy(&c[20], &now, sizeof now);
}

// Like valueOperation. The bits of "not a number" differ between processors.
static i32 fractionOperation(i32 bits, i32 operandBits, int op) {
    constexpr i32 kNotANumber = 0x7fc00000;
    const float f = std::bit_cast<float>(bits), g = std::bit_cast<float>(operandBits);
    float result = f;
    // Op 4 is a percentage: 50 with operand 150 gives 75. A division by zero or an op without a
    // case keeps the old value.
    switch (op) {
    case 0: return operandBits;
    case 1: result = f + g; break;
    case 2: result = f - g; break;
    case 3: result = g * f; break;
    case 4: result = static_cast<float>(static_cast<double>(f * g) / 100.0); break;
    case 5: result = g == 0 ? f : f / g; break;
    case 7: result = g < f ? g : f; break;
    case 8: result = g > f ? g : f; break;
    default: break;
    }
    return std::isnan(result) ? kNotANumber : std::bit_cast<i32>(result);
}

void ExtEventRunner::changeComputerValue(AiBlock& computer, const Operands& e) {
    enum Form { Byte, Half, Word, Fraction };
    const int form = e.count, place = e.wideData(), width = form == Byte ? 1 : form == Half ? 2 : 4;
    // Comparing with the block size less the width keeps the last byte touched inside the block,
    // and no sum with a huge place can overflow.
    if (form < Byte || form > Fraction || place < 0 || place > kAiBlockSize - width) return;
    i32 value = 0;
    std::memcpy(&value, &computer[place], width);
    // Small forms are widened with their sign: byte 0xff is -1, so adding 3 gives 2 and not 258.
    if (form == Byte) value = static_cast<i8>(value);
    if (form == Half) value = static_cast<i16>(value);
    value =
        form == Fraction ? fractionOperation(value, e.value, e.mode) : valueOperation(value, e.value, e.mode);
    // Only the form's own bytes go back: a byte result of 128 is stored as 0x80 and read as -128
    // the next time.
    std::memcpy(&computer[place], &value, width);
}

// ---------------------------------------------------------------- Money and production

void ExtEventRunner::setCash(int side, int op, int value) {
    // A side's money is four numbers: spice, credits and a pending change, the drip, of each. The
    // operation works on their sum, and only the two drips are altered to reach the result.
    Side& s = world.sides[static_cast<u32>(side) & 7];
    const i64 stored = i64{s.spiceDrip} + s.spice;
    const i64 total = stored + s.credits + s.creditsDrip;
    // Capped at the total, so a result below zero takes everything there is but leaves no debt.
    const i64 removed = std::min<i64>(total - valueOperation(static_cast<i32>(total), value, op), total);
    if (removed <= 0) {
        s.creditsDrip -= static_cast<i32>(removed);
    } else if (stored - removed > 0) {
        s.spiceDrip -= static_cast<i32>(removed);
    } else {
        // The store pays first and credits cover the rest. With spice 300, credits 500, no drips
        // and a new total of 100, 700 must go: spiceDrip becomes -300 and creditsDrip -400, which
        // leaves 100.
        s.creditsDrip += static_cast<i32>(stored - removed);
        s.spiceDrip = -s.spice;
    }
}

void ExtEventRunner::transferCredits(int side, int op, int amount) {
    Side& s = world.sides[static_cast<u32>(side) & 7];
    // Pending spice counts as stored, so the room can be negative when more is on its way than
    // fits.
    const int room = s.storage - (s.spiceDrip + s.spice);
    const auto store = [&s](int a) {
        // Pending credits move first and become pending spice; cash covers the rest. With
        // creditsDrip 100 and credits 1000, store(400) shifts 100 between the drips and takes 300
        // from credits. A negative amount runs backwards: store(-50) adds 50 to credits and takes
        // 50 from spice.
        const int moved = s.creditsDrip < 0 || a < 0 ? 0 : std::min(a, s.creditsDrip);
        s.spiceDrip += moved;
        s.creditsDrip -= moved;
        const int cash = std::min(a - moved, s.credits);
        s.credits -= cash;
        // What does not fit is lost: 300 in cash on top of spice 900 with storage 1000 leaves
        // 1000, and 200 are gone.
        s.spice = std::min(s.spice + cash, s.storage);
    };
    switch (op) {
    case 0:
        s.creditsDrip += s.spiceDrip;
        s.credits += s.spice;
        s.spiceDrip = s.spice = 0;
        break;
    // Ops 1 and 4 ask for no more than the room; 2 and 5 do not look at it and can lose the
    // surplus.
    case 1: store(room); break;
    case 2: store(s.credits + s.creditsDrip); break;
    case 3: {
        // A negative drip is settled on the way. With spiceDrip -50, spice 500 and amount 100,
        // spiceDrip becomes 0, creditsDrip falls by 50 and 150 go from spice to credits: 100 in
        // all.
        const int pending = std::min(s.spiceDrip, amount);
        s.spiceDrip -= pending;
        s.creditsDrip += pending;
        const int stored = std::min(amount - pending, s.spice);
        s.spice -= stored;
        s.credits += stored;
        break;
    }
    case 4: store(std::min(amount, room)); break;
    case 5: store(amount); break;
    default: break;
    }
}

void ExtEventRunner::setBuildingUpgrades(int side, int type, int op, int value) {
    const u32 group = static_cast<u32>(type) & 255;
    if (group >= kBuildingTypes) return;
    // The side is not masked here as it is in setCash, so the caller must pass a valid one.
    Side& s = world.sides[static_cast<u32>(side)];
    const int level = s.upgradeLevel[group];
    const int next = std::max(valueOperation(level, value, op), 0);
    const int version = world.sideVersionOfBuilding(side, static_cast<int>(group), false);
    // Only a raise calls off an upgrade of the same building that is under way; an equal or lower
    // level lets it run on.
    if (next > level && version >= 0 && s.upgradeSlot.type == version) {
        // Paid back while its own level still tells the price.
        s.upgradeSlot.onHold = 1;
        world.advise(side, world.upgradeCancel(s, version));
    }
    s.upgradeLevel[group] = static_cast<u8>(next);
    world.updateIcons(side);
}

// ---------------------------------------------------------------- The ground

void ExtEventRunner::refreshSpice(int x, int y, int right, int bottom) {
    // The region is widened by a cell at the left and top only. `right` and `bottom` are exclusive
    // ends in which the caller must already have counted the border. Taking the maximum before
    // subtracting keeps 0 at 0 and the lowest int from overflowing.
    world.updateSpiceInRegion(std::max(x, 1) - 1, std::max(y, 1) - 1, std::min(world.width, right),
                              std::min(world.height, bottom));
}

// The side's version of the concrete slab; -1 for none.
int ExtEventRunner::concreteFor(int side) const {
    for (int type = 0; type < world.buildingTypeCount(); ++type)
        if (world.buildingTemplate(type).buildingClass == buildingclass::Concrete)
            return world.sideVersionOfBuilding(side, world.buildingTemplate(type).group, false);
    return -1;
}

void ExtEventRunner::layConcrete(const Operands& e) {
    const int side = e.side & 7;
    // A value other than 0 is a pattern laid from one corner; 0 means the rectangle from X0, Y0 to
    // X1, Y1, both ends included.
    if (const auto pattern = static_cast<u32>(e.value)) {
        const int type = concreteFor(side);
        if (type != -1 && world.onMap(e.x[0], e.y[0])) world.addConcrete(side, type, e.x[0], e.y[0], pattern);
        return;
    }
    for (int cy = std::max(e.y[0], 0); cy <= std::min(e.y[1], world.height - 1); ++cy)
        for (int cx = std::max(e.x[0], 0); cx <= std::min(e.x[1], world.width - 1); ++cx) {
            Cell& cell = *world.cellAt(cx, cy);
            // Lets through cells that are buildable and not yet concrete, so existing slabs keep
            // their owner and tile.
            if ((cell.flags & (cell::Buildable | cell::Concrete)) != cell::Buildable) continue;
            cell.flags = (cell.flags & ~cell::ConcreteSide) |
                         static_cast<u32>(side) << cell::ConcreteSideShift | cell::Concrete;
            // Gives 651, 671 or 691. A number is drawn just for the cells laid, so the order of
            // this walk decides which cell gets which tile.
            cell.tile = static_cast<u16>(651 + world.draw() % 3 * 20);
        }
}

void ExtEventRunner::spiceBloom(int x, int y, int radius, int mode, bool ragged) {
    if (mode == 0) {
        world.spiceMound(x, y, radius);
        return;
    }
    const bool round = mode == 2 || mode == 3;
    // Held in i64 so that adding it to a coordinate below cannot overflow.
    const i64 r = round ? std::clamp(radius, 0, 7) : std::max(radius, 0);
    const u32 top = mode == 3 ? 4 : 2;
    // Only the part of the square that lies on the map is walked: the radius may be anything.
    const int x0 = static_cast<int>(std::clamp<i64>(x - r, 0, world.width));
    const int y0 = static_cast<int>(std::clamp<i64>(y - r, 0, world.height));
    const int x1 = static_cast<int>(std::clamp<i64>(x + r, -1, world.width - 1));
    const int y1 = static_cast<int>(std::clamp<i64>(y + r, -1, world.height - 1));
    const auto forEligible = [&](auto f) {
        for (int cy = y0; cy <= y1; ++cy)
            for (int cx = x0; cx <= x1; ++cx) {
                // The mask is true for cells outside the circle; its row and column count from the
                // corner of a square 2r + 1 cells wide.
                if (round && world.circleMask(static_cast<int>(r), static_cast<int>(cy - y + r),
                                              static_cast<int>(cx - x + r)))
                    continue;
                Cell& cell = *world.cellAt(cx, cy);
                if ((cell.flags & (cell::Sand | cell::Concrete | cell::Building)) == cell::Sand)
                    f(cell, cx, cy);
            }
    };
    const auto amount = [](const Cell& cell) { return (cell.flags & cell::Spice) >> cell::SpiceShift; };
    const auto write = [](Cell& cell, u32 level) {
        cell.flags = (cell.flags & ~cell::Spice) | level << cell::SpiceShift;
    };
    forEligible([&](Cell& cell, int cx, int cy) {
        // A ragged bloom leaves out about 40 in 100 cells, but not the centre.
        if (ragged && (cx != x || cy != y) && world.draw() % 100 < 40) return;
        // Mode 3 turns levels 0, 1, 2 and 3 into 2, 3, 4 and 4. The other modes turn 0 and 1 into
        // 2 and leave thicker spice as it is.
        if (amount(cell) < top) write(cell, std::min(amount(cell) + 2, top));
    });
    if (mode == 3) {
        // Thick spice may not border on a cell without spice, so such cells drop to 2. This needs
        // the filling pass to be complete. As it lowers nothing to 0, it creates no new bare
        // cells, and the order of the walk does not matter.
        forEligible([&](Cell& cell, int cx, int cy) {
            if (amount(cell) < 3) return;
            for (int ny = cy - 1; ny <= cy + 1; ++ny)
                for (int nx = cx - 1; nx <= cx + 1; ++nx)
                    if (!amount(*world.cellAt(std::clamp(nx, 0, world.width - 1),
                                              std::clamp(ny, 0, world.height - 1)))) {
                        write(cell, 2);
                        return;
                    }
        });
        world.shakeTicks = 10;
        world.playNamed("S_SPICEMOUND", 0, x, y);
    }
    world.updateSpiceInRegion(std::max(x0 - 1, 0), std::max(y0 - 1, 0), std::min(world.width, x1 + 2),
                              std::min(world.height, y1 + 2));
}

void ExtEventRunner::changeMapTile(int x, int y, int tile, int mode) {
    Cell* cell = world.cellAt(x, y);
    // 0xffff leaves the cell alone, so a block of tiles can have gaps.
    if (!cell || tile == 0xffff) return;
    const std::size_t index = world.cellIndex(x, y);
    // Takes the part of the list's entry where the cell has none; what is written to it ends with
    // this call.
    u16 none = cell->tile;
    u16& initial = index < script.initialTiles.size() ? script.initialTiles[index] : none;
    // Mode 1 changes just the tile on show and mode 2 puts the noted ground tile back. Neither
    // touches flags, units or buildings; the other modes go on to change the ground itself.
    if (mode == 1) {
        cell->tile = static_cast<u16>(tile);
        return;
    }
    if (mode == 2) {
        cell->tile = initial;
        return;
    }
    const auto attributes = [this](int number) -> u32 {
        const u32 at = static_cast<u32>(number) & 0xfff;
        return at < script.tileAttributes.size() ? script.tileAttributes[at] : 0;
    };
    const u32 a = attributes(tile);
    // The ground tile until now, which may lie hidden under concrete or spice.
    const u16 before = initial;
    bool stays = false; // something still stands here afterwards
    int owner = 0;
    if (cell->flags & cell::Building) {
        int side = 0, slot = 0;
        if (Building* b = world.buildingAt(x, y, side, slot)) {
            const bool keeps = cell::holds(a, cell::Buildable, cell::Occupied) ||
                               b->state == UnitState::Dead ||
                               (world.templateOf(*b).flags & building::FullHealth);
            owner = side;
            stays = keeps;
            if (!keeps) world.destroyBuilding(*b, false);
        }
    }
    if (cell->flags & cell::Units) {
        int side = 0, slot = 0;
        if (world.getUnitOnTile(x * 32, y * 32, side, slot, false)) {
            owner = side;
            // The call above only asks whether a unit is here; the walk below starts from no slot
            // to find them all.
            slot = kNoSlot;
            const bool noInfantry = !cell::holds(a, cell::InfantryPasses, cell::Occupied);
            const bool vehicles = cell::isFreeForVehicles(a);
            while (Unit* u = world.getNextUnitOnTile(x, y, side, slot)) {
                const auto& traits = world.templateOf(*u);
                const bool infantry = traits.isInfantry != 0;
                const bool crushes = traits.crushes != 0;
                const bool drivable = cell::holds(a, cell::VehiclesPass, cell::Building | cell::Vehicle);
                // Taken by type: infantry dies where infantry cannot pass, a crushing vehicle
                // where the ground is not `drivable`, and other vehicles where it is not free for
                // vehicles.
                const bool dies = (noInfantry && infantry) || !(vehicles || infantry || crushes) ||
                                  (!drivable && crushes && !infantry);
                if (dies)
                    world.destroyUnit(*u);
                else
                    stays = true;
            }
        }
    }
    // Concrete, and below it spice, that the new ground cannot carry is taken off and the old
    // ground tile shown again. This must come before the comparison with `before`, which would
    // otherwise leave the slab's tile on show.
    if (!(a & cell::Buildable) && (cell->flags & cell::Concrete)) {
        cell->tile = before;
        cell->flags &= ~cell::Concrete;
    }
    if (!(a & cell::Sand) && (cell->flags & cell::Spice)) {
        cell->tile = before;
        cell->flags &= ~cell::Spice;
    }
    // A slab or spice that remains keeps its own tile on show. The noted ground tile changes in
    // either case, so mode 2 can bring it up later.
    if (cell->tile == before) cell->tile = static_cast<u16>(tile);
    initial = static_cast<u16>(tile);
    // Only the bits of the old ground are cleared, so flags that come from elsewhere survive.
    cell->flags = (cell->flags & ~attributes(before)) | a;
    if (stays) cell->flags = (cell->flags & ~cell::Side) | static_cast<u32>(owner);
    cell->mark = 0;
    world.cellChanged(*cell);
}

void ExtEventRunner::changeTiles(const Operands& e) {
    constexpr int kMostTiles = 12;
    const i64 columns = e.x[1], rows = e.y[1];
    // Twelve tiles of two bytes fill D1 to D24. With 4 columns, row 1 and column 2 is tile 6, read
    // from D13 and D14.
    if (columns * rows > kMostTiles) return;
    // The test of `columns` stands in the outer loop because 0 columns with a huge number of rows
    // gets past the limit above and would spin through all those rows.
    for (i64 row = 0; row < rows && columns > 0; ++row)
        for (i64 column = 0; column < columns; ++column)
            changeMapTile(wrap(e.x[0] + column), wrap(e.y[0] + row),
                          half(e.data + 1 + 2 * (row * columns + column)), e.mode);
    refreshSpice(e.x[0], e.y[0], static_cast<int>(std::clamp<i64>(e.x[0] + columns + 1, 0, world.width)),
                 static_cast<int>(std::clamp<i64>(e.y[0] + rows + 1, 0, world.height)));
}

// The event's data are pairs of an old and a new tile.
void ExtEventRunner::replaceTiles(const Operands& e) {
    constexpr int kMostPairs = 6;
    // Six pairs of four bytes fill D1 to D24.
    if (e.count > kMostPairs) return;
    for (int y = 0; y < world.height; ++y)
        for (int x = 0; x < world.width; ++x)
            for (int i = 0; i < e.count; ++i) {
                const u8* pair = e.data + 1 + 4 * i;
                if (world.cellAt(x, y)->tile != half(pair)) continue;
                changeMapTile(x, y, half(pair + 2), e.mode);
                // One pair for each cell: with pairs 1 to 2 and 2 to 3, a cell of tile 1 becomes 2
                // and is not carried on to 3.
                break;
            }
}

// ---------------------------------------------------------------- The view and who plays

void ExtEventRunner::hideTile(int x, int y) {
    for (int side = 0; side < kSides; ++side) {
        ShroudRef shroud = world.shroudRef(side);
        if (!shroud) continue;
        for (int cy = y - 1; cy <= y + 1; ++cy)
            for (int cx = x - 1; cx <= x + 1; ++cx)
                if (world.onMap(cx, cy)) shroud[world.cellIndex(cx, cy)] = 1;
        // One cell wider than what was hidden, with exclusive ends at the right and bottom.
        world.updateShroudInRegionOf(side, x - 2, y - 2, x + 3, y + 3);
    }
}

void ExtEventRunner::hideMap() {
    for (int side = 0; side < kSides; ++side) {
        if (!world.isHuman(side)) continue;
        world.shroudMap(side);
        world.revealTilesSeenByBuildingsAndUnits(side);
    }
}

void ExtEventRunner::switchMySide(int side, int flags, bool reveal) {
    // With several players, "the player" is nobody in particular.
    if (world.playAsSide >= 0 || world.mpRules) return;
    // Asked before `active` is written below; the answer decides at the end whether groups are
    // cleared.
    const bool computers = world.aiActive(side);
    // Bit 2 leaves the old side to the computer; plans are ended only if the computer was not
    // running it already.
    if (flags & 2) {
        const int left = world.localSide & 7;
        if (!world.aiActive(left)) AiController(world, left).endPlans();
        writeField(world.ai[static_cast<u32>(left)], mind::active, 1);
    }
    world.localSide = side;
    if (reveal) world.revealTilesSeenByBuildingsAndUnits(side);
    if (!(flags & 1)) return;
    // Comes after the write for bit 2, so with both bits set and the side unchanged the computer
    // ends up switched off.
    writeField(world.ai[static_cast<u32>(side)], mind::active, 0);
    if (!computers) return;
    // The computer player's armies are no groups of the player's.
    for (Unit& u : liveUnits(world.sides[static_cast<u32>(side)])) u.group = 0xff;
}

} // namespace vyr::game
