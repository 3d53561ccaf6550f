// The larger changes that script events make: deliveries, money, spawned objects, blooms, the ground.
#include "game/computer/ai_controller.h"
#include "game/missions/ext_runner.h"

#include <algorithm>

namespace vyr::game {

namespace {

// The place a unit is sent to, by the event's placement number 2 (north-west) to 9 (west).
constexpr int kPlacement[10][2] = {{0, 0}, {0, 0}, {-1, -1}, {0, -1}, {1, -1},
                                   {1, 0}, {1, 1}, {0, 1},   {-1, 1}, {-1, 0}};

int facingOfScript(int direction) {
    return (direction * 4) & 31;
}

} // namespace

void ExtEventRunner::refreshSpice(int x, int y, int right, int bottom) {
    world.updateSpiceInRegion(std::max(x, 1) - 1, std::max(y, 1) - 1, std::min(world.width, right),
                              std::min(world.height, bottom));
}

void ExtEventRunner::addDelivery(int x, int y, int side, int count, int extra, int tag, int delay, int method,
                                 const u8* types) {
    Side& s = world.sides[static_cast<u32>(side) & 7];
    if (method == 2 && s.primary[primary::Starport] == kNoSlot) return;
    // The event carries 25 types at the most.
    const int slot = world.startReinforcement(side & 7, x, y, types, std::clamp(count, 0, 25), tag, method);
    if (slot == -1) return;
    Delivery& d = s.deliveries[static_cast<u32>(slot)];
    d.tick = static_cast<i32>(world.ticks + static_cast<u32>(delay));
    d.tag = static_cast<u8>(extra);
    if (method == 2) s.frigateBusy = 1;
}

void ExtEventRunner::setCash(int side, int op, int value) {
    Side& s = world.sides[static_cast<u32>(side) & 7];
    const i64 stored = i64{s.spiceDrip} + s.spice;
    const i64 total = stored + s.credits + s.creditsDrip;
    const i64 removed = std::min<i64>(total - valueOperation(static_cast<i32>(total), value, op), total);
    if (removed <= 0) {
        s.creditsDrip -= static_cast<i32>(removed);
    } else if (stored - removed > 0) {
        s.spiceDrip -= static_cast<i32>(removed);
    } else {
        s.creditsDrip += static_cast<i32>(stored - removed);
        s.spiceDrip = -s.spice;
    }
}

void ExtEventRunner::transferCredits(int side, int op, int amount) {
    Side& s = world.sides[static_cast<u32>(side) & 7];
    const int room = s.storage - (s.spiceDrip + s.spice);
    const auto store = [&s](int a) {
        const int moved = s.creditsDrip < 0 || a < 0 ? 0 : std::min(a, s.creditsDrip);
        s.spiceDrip += moved;
        s.creditsDrip -= moved;
        const int cash = std::min(a - moved, s.credits);
        s.credits -= cash;
        s.spice = std::min(s.spice + cash, s.storage);
    };
    switch (op) {
    case 0:
        s.creditsDrip += s.spiceDrip;
        s.credits += s.spice;
        s.spiceDrip = s.spice = 0;
        break;
    case 1: store(room); break;
    case 2: store(s.credits + s.creditsDrip); break;
    case 3: {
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

void ExtEventRunner::unitSpawn(int x, int y, int side, int count, int direction, int tag, const u8* types) {
    const int facing = facingOfScript(direction);
    for (int i = 0; i < std::min(count, 25); ++i) {
        const int type = types[i];
        if (type >= kUnitTypes) continue;
        int cx = x & 255;
        int cy = y & 255;
        if (world.unitTemplate(type).kind != kind::Worm) world.nearestFreeTile(cx, cy, 12);
        Unit* u = world.unit(side, world.addUnit(side, type, cx, cy, cx, cy, 0, 0));
        if (!u) continue;
        u->facing = u->turretFacing = u->turretWanted = facing;
        u->dropMark = static_cast<u8>(tag);
    }
}

void ExtEventRunner::randomSpread(int& x, int& y, int spreadX, int spreadY, bool polar) {
    const auto offset = [this](int spread) {
        const i64 r = world.draw();
        return static_cast<int>(r % (2 * i64{spread} + 1) - spread);
    };
    if (!polar) {
        if (spreadX != 0) x += offset(spreadX);
        if (spreadY != 0) y += offset(spreadY);
        return;
    }
    const int direction = world.draw() & 31;
    if (spreadX != 0) x += sinTableFlat(direction * 512 + world.draw() % spreadX) / 2048;
    if (spreadY != 0) y += cosTableFlat(direction * 512 + world.draw() % spreadY) / 2048;
}

void ExtEventRunner::addUnit(int x, int y, int side, int flags, int type, int placement, int direction,
                             int tag, int resultVariable) {
    Cell* cell = world.cellAt(x, y);
    int slot = -1;
    const auto fits = [&] {
        if (!cell || type < 0 || type >= kUnitTypes) return false;
        const auto& traits = world.unitTemplate(type);
        return !((cell->flags & cell::Vehicle) && traits.kind != kind::Worm) &&
               !(traits.isInfantry && (cell->flags & cell::Infantry) == cell::Infantry);
    };
    if (fits()) {
        const u32 owner = cell->flags & cell::Side;
        const bool borrowed = (cell->flags & cell::Building) && owner != static_cast<u32>(side);
        if (borrowed) cell->flags = (cell->flags & ~cell::Side) | static_cast<u32>(side);
        int toX = x;
        int toY = y;
        if (placement == 1) {
            world.getRandomAdjacentTileExt(toX, toY);
        } else if (placement >= 2 && placement <= 9) {
            toX += kPlacement[placement][0];
            toY += kPlacement[placement][1];
        }
        slot = world.addUnit(side, type, x, y, toX & 255, toY & 255, 0, 0);
        if (borrowed) cell->flags = (cell->flags & ~cell::Side) | owner;
        if (Unit* u = world.unit(side, slot)) {
            if (placement == 0) u->facing = u->turretFacing = u->turretWanted = facingOfScript(direction);
            if (flags & 1) u->flags |= unit::CanCloak;
            u->dropMark = static_cast<u8>(tag);
        }
    }
    setVariable(resultVariable, slot);
}

void ExtEventRunner::addBuilding(int x, int y, int side, int flags, int type, int mode, int direction,
                                 int tag, int resultVariable) {
    int slot = -1;
    if (type >= 0 && type < kBuildingTypes && world.onMap(x, y)) {
        if (mode == 1 || mode == 4) {
            const int concrete = concreteFor(side);
            if (concrete != -1)
                world.addConcrete(side, concrete, x, y, world.buildingTemplate(type).placementMask);
        }
        const bool initial = mode == 2 || mode == 5;
        const bool still = mode >= 3 && mode <= 5;
        slot = world.addBuilding(side, type, x, y, initial, still, still);
        if (Building* b = world.building(side, slot)) {
            if (world.classOf(*b) == buildingclass::Turret) b->turretFacing = facingOfScript(direction);
            if (flags & 1) world.setBuildingAsPrimary(side, slot);
            b->mapMark = static_cast<u8>(tag);
        }
    }
    setVariable(resultVariable, slot);
}

// The side's version of the concrete slab; -1 for none.
int ExtEventRunner::concreteFor(int side) const {
    for (int type = 0; type < world.buildingTypeCount(); ++type)
        if (world.buildingTemplate(type).buildingClass == buildingclass::Concrete)
            return world.sideVersionOfBuilding(side, world.buildingTemplate(type).group, false);
    return -1;
}

void ExtEventRunner::layConcrete(const std::array<i32, 4>& x, const std::array<i32, 4>& y, int side,
                                 int mask) {
    if (mask != 0) {
        const int type = concreteFor(side);
        if (type != -1 && world.onMap(x[0], y[0]))
            world.addConcrete(side, type, x[0], y[0], static_cast<u32>(mask));
        return;
    }
    for (int cy = std::max(y[0], 0); cy <= std::min(y[1], world.height - 1); ++cy)
        for (int cx = std::max(x[0], 0); cx <= std::min(x[1], world.width - 1); ++cx) {
            Cell& cell = *world.cellAt(cx, cy);
            if ((cell.flags & (cell::Buildable | cell::Concrete)) != cell::Buildable) continue;
            cell.flags = (cell.flags & ~cell::ConcreteSide) |
                         static_cast<u32>(side) << cell::ConcreteSideShift | cell::Concrete;
            cell.tile = static_cast<u16>(651 + world.draw() % 3 * 20);
        }
}

void ExtEventRunner::spiceBloom(int x, int y, int radius, int mode, bool ragged) {
    if (mode == 0) {
        world.spiceMound(x, y, radius);
        return;
    }
    const bool round = mode == 2 || mode == 3;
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
        if (ragged && (cx != x || cy != y) && world.draw() % 100 < 40) return;
        if (amount(cell) < top) write(cell, std::min(amount(cell) + 2, top));
    });
    if (mode == 3) {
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
    if (!cell || tile == 0xffff) return;
    const std::size_t index = world.cellIndex(x, y);
    u16 none = cell->tile;
    u16& initial = index < script.initialTiles.size() ? script.initialTiles[index] : none;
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
            slot = kNoSlot;
            const bool noInfantry = !cell::holds(a, cell::InfantryPasses, cell::Occupied);
            const bool vehicles = cell::isFreeForVehicles(a);
            while (Unit* u = world.getNextUnitOnTile(x, y, side, slot)) {
                const auto& traits = world.templateOf(*u);
                const bool infantry = traits.isInfantry != 0;
                const bool crushes = traits.crushes != 0;
                const bool drivable = cell::holds(a, cell::VehiclesPass, cell::Building | cell::Vehicle);
                const bool dies = (noInfantry && infantry) || !(vehicles || infantry || crushes) ||
                                  (!drivable && crushes && !infantry);
                if (dies)
                    world.destroyUnit(*u);
                else
                    stays = true;
            }
        }
    }
    if (!(a & cell::Buildable) && (cell->flags & cell::Concrete)) {
        cell->tile = before;
        cell->flags &= ~cell::Concrete;
    }
    if (!(a & cell::Sand) && (cell->flags & cell::Spice)) {
        cell->tile = before;
        cell->flags &= ~cell::Spice;
    }
    if (cell->tile == before) cell->tile = static_cast<u16>(tile);
    initial = static_cast<u16>(tile);
    cell->flags = (cell->flags & ~attributes(before)) | a;
    if (stays) cell->flags = (cell->flags & ~cell::Side) | static_cast<u32>(owner);
    cell->mark = 0;
    world.cellChanged(*cell);
}

void ExtEventRunner::setBuildingUpgrades(int side, int type, int op, int value) {
    const u32 group = static_cast<u32>(type) & 255;
    if (group >= kBuildingTypes) return;
    Side& s = world.sides[static_cast<u32>(side)];
    const int level = s.upgradeLevel[group];
    const int next = std::max(valueOperation(level, value, op), 0);
    const int version = world.sideVersionOfBuilding(side, static_cast<int>(group), false);
    if (next > level && version >= 0 && s.upgradeSlot.type == version) {
        // Paid back while its own level still tells the price.
        s.upgradeSlot.onHold = 1;
        world.upgradeCancel(side, version);
    }
    s.upgradeLevel[group] = static_cast<u8>(next);
    world.updateIcons(side);
}

void ExtEventRunner::airliftUnit(int side, int x, int y, bool ownDestination, int slot) {
    Unit* u = world.unit(side, slot);
    // Who flies himself would only keep a carryall from the others.
    if (!u || u->state == UnitState::AwaitingAirlift || kind::holdsNoCell(world.kindOf(*u))) return;
    if (ownDestination) {
        x = u->destX;
        y = u->destY;
    }
    if (!world.onMap(x, y) || (x == u->cellX && y == u->cellY)) return;
    Side& s = world.sides[static_cast<u32>(side)];
    const int entry = world.pickupQueuePos(s, *u);
    if (entry == -1) return;
    u->destX = x;
    u->destY = y;
    if (u->flags & unit::HoldsNextCell) {
        world.leaveCell(*u, u->nextCellX, u->nextCellY, u->nextSpot);
        u->flags &= ~unit::HoldsNextCell;
        u->nextCellX = u->cellX;
        u->nextCellY = u->cellY;
        u->x = cellCentre(u->cellX);
        u->y = cellCentre(u->cellY);
        u->halfSteps = u->stepsLeft = 0;
    }
    if (world.addToPickupQueue(s, *u, entry, 100)) world.unitAdjustState(*u, UnitState::AwaitingAirlift);
}

void ExtEventRunner::hideTile(int x, int y) {
    for (int cy = y - 1; cy <= y + 1; ++cy)
        for (int cx = x - 1; cx <= x + 1; ++cx)
            if (Cell* cell = world.cellAt(cx, cy)) cell->shroudByte = 1;
    world.updateShroudInRegion(x - 2, y - 2, x + 3, y + 3);
}

void ExtEventRunner::hideMap() {
    for (Cell& cell : world.cells) cell.shroudByte = 1;
    world.revealTilesSeenByBuildingsAndUnits(world.localSide);
}

void ExtEventRunner::switchMySide(int side, int flags, bool reveal) {
    // With several players, "the player" is nobody in particular.
    if (world.playAsSide >= 0 || world.mpRules) return;
    const bool computers = world.aiActive(side);
    if (flags & 2) {
        const int left = world.localSide & 7;
        if (!world.aiActive(left)) AiController(world, left).endPlans();
        writeField(world.ai[static_cast<u32>(left)], mind::active, 1);
    }
    world.localSide = side;
    if (reveal) world.revealTilesSeenByBuildingsAndUnits(side);
    if (!(flags & 1)) return;
    writeField(world.ai[static_cast<u32>(side)], mind::active, 0);
    if (!computers) return;
    // The computer player's armies are no groups of the player's.
    for (Unit& u : liveUnits(world.sides[static_cast<u32>(side)])) u.group = 0xff;
}

} // namespace vyr::game
