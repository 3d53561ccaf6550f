// Harvesters: finding the resource, loading, docking, unloading, and asking carryalls for a lift.
// The searches for a free cell or the nearest building that others use too live here.
#include "game/world/pickup.h"
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vyr::game {

namespace {

// Compared with cloakCounter, which holds a harvester's load here: updateHarvesting adds one for
// each loading, and updateUnloadingSpice takes one off.
constexpr int kFullLoad = 7;
// harvestCell picks from these with draw() & 7, so there must stay eight of them.
constexpr std::array<u16, 8> kBareSand{48, 49, 50, 51, 68, 69, 70, 71};

// The level sits in bits 20 to 22 of the flags and runs from 0, which means none, to 7. Flags of
// 0x300000 give 3.
int spiceLevel(const Cell& cell) {
    return static_cast<int>(cell.flags >> 20 & 7);
}
bool alreadyThick(const Cell& cell) {
    return spiceLevel(cell) == 3 || spiceLevel(cell) == 4;
}
// Both values are cut to their low byte first, and the distance does not wrap: 250 and 5 are 245
// apart.
int byteDistance(int a, int b) {
    return std::abs((a & 0xff) - (b & 0xff));
}

} // namespace

// The refinery a harvester belongs to; null when it has none (any more).
static const Building* homeRefinery(const World& world, const Unit& u) {
    // The class is checked as well as the slot, so a home slot that holds some other kind of
    // building gives null.
    const Building* b = world.building(static_cast<int>(u.side), static_cast<int>(u.homeSlot));
    return b && world.templateOf(*b).buildingClass == buildingclass::Refinery ? b : nullptr;
}

// Works from the building's pixel position, with y taken pixelHeight higher. At y 384 with a
// height of 64 the exit row counts from cell (384 - 64) / 32 = 10. The result is not checked
// against the map.
void World::refineryDock(const Building& b, int& x, int& y) const {
    const auto& traits = templateOf(b);
    x = ((b.x >> 16) / 32 + traits.exitX) & 0xff;
    y = (((b.y >> 16) - traits.pixelHeight) / 32 + traits.exitY) & 0xff;
}

// Gives the side's refinery that the fewest harvesters call home, or kNoSlot if it has none. The
// count is kept in templ7 of the refineries and made anew with each call.
u32 World::getRefineryIndex(int side) {
    Side& s = sides[side & 7];
    const auto isRefinery = [&](int slot) {
        return templateOf(s.buildings[slot]).buildingClass == buildingclass::Refinery;
    };
    for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot))
        if (isRefinery(slot)) s.buildings[slot].templ7 = 0;
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        const Unit& u = s.units[slot];
        // homeRefinery also guards the index: without it a harvester whose refinery is gone would
        // count up templ7 of whatever lies in that slot.
        if (templateOf(u).kind == kind::Harvester && homeRefinery(*this, u)) ++s.buildings[u.homeSlot].templ7;
    }
    u32 best = kNoSlot;
    int fewest = 255;
    // Only a smaller count replaces the best, so the first of equals stays: counts of 2, 1, 1 give
    // the second refinery.
    for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot))
        if (isRefinery(slot) && s.buildings[slot].templ7 < fewest) {
            fewest = s.buildings[slot].templ7;
            best = static_cast<u32>(slot);
        }
    return best;
}

// Measures from the building's right bottom cell to the given point, but hands back its exit cell.
// If there is no such building, the result is null and outX and outY keep their values.
Building* World::nearestBuildingWithBehaviour(int x, int y, int side, int buildingClass, int& outX,
                                              int& outY) {
    Side& s = sides[side & 7];
    Building* best = nullptr;
    // More than two byte distances can add up to (510), so the first building of the class is
    // accepted however far away it is.
    int nearest = 16384;
    for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
        Building& b = s.buildings[slot];
        if (templateOf(b).buildingClass != buildingClass) continue;
        const int distance = byteDistance(b.rightCell, x) + byteDistance(b.bottomCell, y);
        if (distance >= nearest) continue;
        nearest = distance;
        best = &b;
    }
    if (best) {
        const auto& traits = templateOf(*best);
        outX = (best->cellX + traits.exitX) & 0xff;
        outY = (best->cellY + traits.exitY) & 0xff;
    }
    return best;
}

// Moves x and y to a neighbouring cell of level 3 or more. The last one in row order wins, not the
// richest: with 4 at the upper left and 3 at the lower right, the lower right is taken. Whether
// somebody stands there is left to the caller.
bool World::betterSpiceNearby(int& x, int& y) const {
    const Cell* own = cellAt(x, y);
    if (own && alreadyThick(*own)) return false;
    // The window is fixed before the search, because x and y change during it.
    const int left = std::max(x - 1, 0), right = std::min(x + 1, width - 1);
    const int top = std::max(y - 1, 0), bottom = std::min(y + 1, height - 1);
    bool found = false;
    for (int cy = top; cy <= bottom; ++cy)
        for (int cx = left; cx <= right; ++cx)
            if (spiceLevel(cells[cy * width + cx]) >= 3 && (cx != x || cy != y)) {
                x = cx;
                y = cy;
                found = true;
            }
    return found;
}

// Looks first at the cell of the order, then over the whole map for the cell nearest to it,
// counted in steps along x and y. Among equally near ones, that closer to the home refinery wins.
// Without a find, outX and outY stay as they were.
bool World::findNearestSpice(const Unit& u, int& outX, int& outY) const {
    const int ox = u.orderCellX & 0xff;
    const int oy = u.orderCellY & 0xff;
    // The cell of the order is taken even when it is occupied, unlike those of the search below.
    if (const Cell* cell = cellAt(ox, oy); cell && spiceLevel(*cell) != 0) {
        outX = ox;
        outY = oy;
        return true;
    }
    // Without a home both distances are measured from the same cell, so the tie-break changes
    // nothing and the first cell in row order stays.
    int refX = ox;
    int refY = oy;
    if (const Building* home = homeRefinery(*this, u)) {
        refX = (home->x >> 16) / 32;
        refY = (home->y >> 16) / 32;
    }
    int nearest = width + height;
    int nearestHome = width + height;
    bool found = false;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const Cell& cell = cells[y * width + x];
            if (spiceLevel(cell) == 0 || (cell.flags & cell::Occupied)) continue;
            const int distance = std::abs(x - ox) + std::abs(y - oy);
            // An equal distance must pass on to the next test. With 5 cells to go and 9 from home
            // as the best so far, a cell at 5 and 7 replaces it, and one at 5 and 9 does not.
            if (distance > nearest) continue;
            const int home = std::abs(x - refX) + std::abs(y - refY);
            if (distance == nearest && home >= nearestHome) continue;
            nearest = distance;
            nearestHome = home;
            outX = x;
            outY = y;
            found = true;
        }
    // The richer neighbour is sought on copies, so that the cell found above remains if a modern
    // vehicle would find the neighbour occupied.
    int richX = outX, richY = outY;
    if (found && betterSpiceNearby(richX, richY) &&
        !(isModernVehicle(u) && cells[richY * width + richX].flags & cell::Occupied)) {
        outX = richX;
        outY = richY;
    }
    return found;
}

// Searches the 3 by 3 cells around x and y, the middle one included, and takes the last match. The
// result is true only for a cell free for vehicles. The second choice, a passable cell marked with
// the own side, also changes x and y but still gives false.
bool World::findDriveOnTileNear(int side, int& x, int& y) const {
    const int centreX = x & 0xff;
    const int centreY = y & 0xff;
    const auto lastMatch = [&](auto matches) {
        bool found = false;
        for (int cy = std::max(centreY - 1, 0); cy <= std::min(centreY + 1, height - 1); ++cy)
            for (int cx = std::max(centreX - 1, 0); cx <= std::min(centreX + 1, width - 1); ++cx)
                if (matches(cells[cy * width + cx].flags)) {
                    x = cx;
                    y = cy;
                    found = true;
                }
        return found;
    };
    if (lastMatch(cell::isFreeForVehicles)) return true;
    lastMatch([side](u32 flags) {
        return (flags & cell::VehiclesPass) && (flags & cell::Side) == static_cast<u32>(side) &&
               (flags & cell::Occupied) != cell::Building;
    });
    return false;
}

// Walks a square spiral outward, with sides of 1, 1, 2, 2, 3, 3 and so on, and stops at the first
// free cell. A radius of 1 gives a limit of 4, thus sides up to 3: all eight neighbours and four
// cells beyond them. The starting cell itself is not tested.
bool World::nearestFreeTile(int& x, int& y, int radius) const {
    static constexpr int kStep[4][2] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};
    int cx = x & 0xff;
    int cy = y & 0xff;
    const int limit = 2 * (radius & 0xff) + 2;
    int direction = 0;
    for (int length = 1; length < limit;) {
        for (int i = 0; i < length; ++i) {
            cx += kStep[direction][0];
            cy += kStep[direction][1];
            // Cells off the map, and those in the last column and row, are skipped but still
            // walked over, or the spiral would lose its shape.
            if (cx < 0 || cy < 0 || cx >= width - 1 || cy >= height - 1) continue;
            if (!cell::isFreePassable(cells[cy * width + cx].flags)) continue;
            x = cx;
            y = cy;
            return true;
        }
        // The sides grow after every second turn, that is after each leg down or up.
        if (direction & 1) ++length;
        direction = (direction + 1) & 3;
    }
    return false;
}

// A harvester has not arrived before it loads: if its way ended short of the field, it presses on at last.
static void stayHeldUp(World& world, Unit& u, UnitState state) {
    constexpr int kWayInVain = 16; // ticks
    // Read before the change of state, so that the delay so far can be counted again after it.
    // With 40 ticks held up, countDelay is given 56.
    const int heldUp = u.heldUp;
    world.unitAdjustState(u, state);
    World::countDelay(u, heldUp + kWayInVain);
}

void World::updateMovingToHarvest(Unit& u) {
    if (moveUnit(u))
        harvesterAirliftCheck(u);
    else
        stayHeldUp(*this, u, UnitState::Harvesting);
}

// The order of the checks matters: the loading delay runs out first, then a full load sends the
// harvester home, then a richer cell beside it draws it away, and only then does it load where it
// stands.
void World::updateHarvesting(Unit& u) {
    if (u.animTick != 0) {
        --u.animTick;
        return;
    }
    if (u.cloakCounter >= kFullLoad) {
        unitAdjustState(u, UnitState::MovingToRefinery);
        return;
    }
    const int x = u.cellX;
    const int y = u.cellY;
    Cell* cell = cellAt(x, y);
    if (!cell) return;
    int tx = x;
    int ty = y;
    // Were it to wait for a taken one, two could wait for each other.
    if (betterSpiceNearby(tx, ty) && canUnitUseSquare(tx, ty, u, static_cast<int>(u.side), passes::Nobody) &&
        openGround(x, y, tx, ty, u)) {
        // The order moves along with the destination, because findNearestSpice begins its next
        // search at the cell of the order.
        u.orderCellX = u.destX = tx;
        u.orderCellY = u.destY = ty;
        unitAdjustState(u, UnitState::MovingToHarvest);
        return;
    }
    u.orderCellX = x;
    u.orderCellY = y;
    // The field was emptied before the harvester could load. It goes on to the next one and keeps
    // its delay, so that vain trips add up until a loading sets heldUp back to 0. With no field
    // left, a part load is still taken to the refinery.
    if (spiceLevel(*cell) == 0) {
        int fx = 0, fy = 0;
        if (findNearestSpice(u, fx, fy)) {
            u.orderCellX = u.destX = fx;
            u.orderCellY = u.destY = fy;
            stayHeldUp(*this, u, UnitState::MovingToHarvest);
        } else {
            unitAdjustState(u, u.cloakCounter ? UnitState::MovingToRefinery : UnitState::Idle);
        }
        return;
    }
    u.heldUp = 0;
    harvestCell(*cell);
    updateSpiceInRegion(x - 1, y - 1, x + 2, y + 2);
    // Only the low byte of the setting counts: 300 would become 44 ticks.
    u.animTick = static_cast<u8>(vars().harvestloadspicedelay);
    ++u.cloakCounter;
    // The 32 facings are reduced to eight directions: 20 gives 5. From 64 on, the value means that
    // no dust is shown.
    const int dust = special(Special::HarvestDust, u.facing / 4 & 7);
    if (dust < 64) addExplosion(static_cast<int>(u.side), dust, u.x >> 16, u.y >> 16);
}

// Takes one level of the resource off the cell.
void World::harvestCell(Cell& cell) {
    // Indexed by the level before: 4 becomes 3 and 3 becomes 2, but 6 and 7 fall straight to 2.
    // With infiniteSpice a cell stops at 3, while one that is already at 2 or 1 still runs out.
    static constexpr std::array<u8, 8> kLevelAfter{0, 0, 1, 2, 3, 4, 2, 2};
    const int before = spiceLevel(cell);
    int after = kLevelAfter[before];
    if (before == 3 && rulesExt().infiniteSpice) after = 3;
    cell.flags = (cell.flags & ~cell::Spice) | static_cast<u32>(after) << 20;
    if (before == 1)
        cell.tile = kBareSand[draw() & 7];
    else
        cell.tile = before <= 3 ? 793 : 749;
}

// A harvester that an enemy keeps from its dock goes to the nearest refinery with an open dock to which there
// is a way, if there is one.
static void seekOpenDock(World& world, Unit& u) {
    // Each harvester searches once in 32 ticks, at a tick set by its slot, since every refinery
    // may cost a path search. Slot 5 has its turn at ticks 5, 37 and so on.
    if (((u.slot ^ world.ticks) & 31) != 0) return;
    const auto leadsTo = [&](int x, int y) {
        // The way is tried with a copy, so the harvester's own destination stays untouched. It
        // counts only if the front cell of routePath is the dock itself.
        Unit scout = u;
        scout.destX = x;
        scout.destY = y;
        return world.findShortestWay(scout) && world.routePath.front() == y * world.width + x;
    };
    int nearest = INT32_MAX;
    for (const Building& b : liveBuildings(world.sides[u.side])) {
        if (world.templateOf(b).buildingClass != buildingclass::Refinery) continue;
        int x = 0, y = 0, side = 0, slot = 0;
        world.refineryDock(b, x, y);
        const int away = cellsApart(u.cellX, u.cellY, x, y);
        // The path search comes last, after the cheap tests for distance and for an enemy on the
        // dock have ruled out what they can.
        if (away >= nearest ||
            (world.getUnitOnTile(x * 32, y * 32, side, slot, false) && world.alliance[u.side][side] != 0) ||
            !leadsTo(x, y))
            continue;
        nearest = away;
        u.homeSlot = b.slot;
    }
    if (nearest != INT32_MAX) world.unitAdjustState(u, UnitState::MovingToRefinery);
}

void World::updateMovingToRefinery(Unit& u) {
    const int side = static_cast<int>(u.side);
    if (const Building* home = homeRefinery(*this, u)) {
        int dockX = 0, dockY = 0;
        refineryDock(*home, dockX, dockY);
        // Set anew each tick, so the harvester follows a change of its home at once.
        u.destX = dockX;
        u.destY = dockY;
        if (yieldsDock(u))
            countDelay(u, 1);
        else
            moveUnit(u);
        // It counts as docked as soon as it holds the dock as its next cell.
        // updateEnteringRefinery then finishes the step before anything else happens.
        const bool docked = (u.cellX == dockX && u.cellY == dockY) ||
                            ((u.flags & unit::HoldsNextCell) && u.nextCellX == dockX && u.nextCellY == dockY);
        if (docked) {
            u.animFrame = 0;
            unitAdjustState(u, UnitState::EnteringRefinery);
        }
        int otherSide = 0, otherSlot = 0;
        Unit* other = getUnitOnTile(dockX * 32, dockY * 32, otherSide, otherSlot, false);
        if (other && alliance[side][otherSide] != 0) {
            // With an unarmed enemy it changes places instead, and keeps its home.
            if (pressesOn(u) && templateOf(*other).primaryWeapon != -1) seekOpenDock(*this, u);
        } else if (other && unitCanTakeOrders(other, false) &&
                   (other->state == UnitState::Idle || other->state == UnitState::Guarding)) {
            unitAdjustState(*other, UnitState::MovingAway);
        }
    } else {
        int dockX = 0, dockY = 0;
        if (const Building* nearest =
                nearestBuildingWithBehaviour(u.cellX, u.cellY, side, buildingclass::Refinery, dockX, dockY)) {
            u.destX = dockX;
            u.destY = dockY;
            // The nearest refinery becomes the home, so from the next tick on the branch above
            // does the work.
            u.homeSlot = nearest->slot;
            if (!moveUnit(u) && u.cellX == dockX && u.cellY == dockY) {
                u.animFrame = 0;
                unitAdjustState(u, UnitState::EnteringRefinery);
            }
        } else if (u.stepsLeft != 0) {
            moveUnit(u);
        } else {
            unitAdjustState(u, UnitState::Idle);
        }
    }
    // This also runs after the harvester has just docked, but airliftRequestPoint refuses there,
    // both on the dock and while it is held as the next cell.
    harvesterAirliftCheck(u);
}

static bool standsOnDock(const World& world, const Unit& u) {
    const Building* home = homeRefinery(world, u);
    if (!home) return false;
    int x = 0, y = 0;
    world.refineryDock(*home, x, y);
    return u.cellX == x && u.cellY == y;
}

void World::updateEnteringRefinery(Unit& u) {
    if (u.stepsLeft != 0) {
        moveUnit(u);
        return;
    }
    // Checked each tick, so a harvester that is empty or no longer on its dock breaks off and
    // leaves.
    if (u.cloakCounter == 0 || !standsOnDock(*this, u)) {
        unitAdjustState(u, UnitState::LeavingRefinery);
        return;
    }
    if (rotateBody(u, 12)) return;
    if (u.animTick != 0) {
        --u.animTick;
        return;
    }
    u.animTick = 5;
    u.animFrame = (u.animFrame + 1) & 0xff;
    // With 8 frames the unloading begins once animFrame reaches 7. updateLeavingRefinery counts
    // the frames back to 0.
    if (u.animFrame < animationFrames(special(Special::DockingAnimation)) - 1) return;
    unitAdjustState(u, UnitState::UnloadingSpice);
    u.animTick = static_cast<u8>(vars().harvestunloaddelay);
}

void World::updateUnloadingSpice(Unit& u) {
    if (u.animTick != 0) {
        --u.animTick;
        return;
    }
    // Docking is tested before each portion is paid. That also assures that homeRefinery is not
    // null further down, where the explosion is placed.
    const bool docked = standsOnDock(*this, u);
    if (docked) u.animTick = static_cast<u8>(vars().harvestunloaddelay);
    if (!docked || u.cloakCounter == 0) {
        unitAdjustState(u, UnitState::LeavingRefinery);
        return;
    }
    Side& s = sides[u.side];
    // One portion for each unit of load: with a blob value of 100, a full load of 7 brings 700.
    s.spiceDrip += vars().harvestblobvalue;
    s.spiceHarvested += vars().harvestblobvalue;
    --u.cloakCounter;
    const int explosion = special(Special::Unloading);
    const Building* home = homeRefinery(*this, u);
    if (explosion != 255)
        addExplosion(static_cast<int>(u.side), explosion, (home->x >> 16) + vars().refineryexplosionoffsetx,
                     (home->y >> 16) + vars().refineryexplosionoffsety);
}

void World::updateLeavingRefinery(Unit& u) {
    if (u.animTick != 0) {
        --u.animTick;
        return;
    }
    // Five ticks of waiting and one that acts make a step of the animation every sixth tick.
    u.animTick = 5;
    if (u.animFrame != 0) {
        --u.animFrame;
        return;
    }
    if (u.resumeState > UnitState::Idle) { // told meanwhile where to go
        unitAdjustState(u, UnitState::Idle);
        return;
    }
    int x = 0, y = 0;
    if (findNearestSpice(u, x, y)) {
        u.destX = x;
        u.destY = y;
    } else {
        // With no field left the harvester drives to a cell near its last destination. The result
        // is ignored, because that destination serves if no cell is found.
        findDriveOnTileNear(static_cast<int>(u.side), u.destX, u.destY);
    }
    unitAdjustState(u, UnitState::MovingToHarvest);
}

// Nobody waits for a carryall between two cells, in a door or where others want to dock.
bool World::airliftRequestPoint(const Unit& u) const {
    if ((u.flags & unit::HoldsNextCell) || unitTileOccupiedByBuilding(u) || standsOnDock(*this, u))
        return false;
    // In the middle of a step only a modern vehicle can be fetched, and only near the centre of a
    // cell.
    if (u.stepsLeft == 0) return true;
    return isModernVehicle(u) && modernNearCellCentre(u);
}

int World::pickupQueuePos(const Side& s, const Unit& u) const {
    if (u.state == UnitState::AwaitingAirlift) return 0;
    // One request for each carryall: who finds them all busy had better drive.
    for (int i = 0; i < std::min(s.pickupQueueLength, s.carryallCount); ++i)
        if (s.pickupQueue[i].state == pickup::Free) return i;
    return -1;
}

// Leaves the unit with at most one request. An older one that no carryall has taken is withdrawn,
// while one further on stays and makes the call fail.
bool World::addToPickupQueue(Side& s, Unit& u, int entry, int value) {
    for (int i = 0; i < s.pickupQueueLength; ++i) {
        PickupRequest& request = s.pickupQueue[i];
        if (request.unitSlot != u.slot || request.state == pickup::Free) continue;
        if (request.state != pickup::Requested) return false;
        request.state = pickup::Free;
    }
    PickupRequest& request = s.pickupQueue[entry & 31];
    request.state = pickup::Requested;
    // Must be stored before the unit changes to AwaitingAirlift, since updatePickupQueue puts it
    // back into this state when the wait is in vain.
    request.savedState = static_cast<int>(u.state);
    request.waitTicks = 0;
    request.pickupX = u.cellX;
    request.pickupY = u.cellY;
    request.destX = u.destX;
    request.destY = u.destY;
    request.unitSlot = u.slot;
    request.value = value;
    return true;
}

void World::airliftRequested(Unit& u) {
    // Other units need nothing here, as airliftRequestPoint accepts them only with no steps left.
    // A modern vehicle may still be rolling and is stopped.
    if (!isModernVehicle(u)) return;
    clearModernSteering(u);
    u.halfSteps = u.stepsLeft = 0;
}

void World::harvesterAirliftCheck(Unit& u) {
    const int dx = u.destX - u.cellX;
    const int dy = u.destY - u.cellY;
    // The setting is compared with the squared distance. At 100, a field 6 and 8 cells away is
    // still driven to, and one 7 and 8 away (113) is worth a request.
    if (dx * dx + dy * dy <= vars().harvesterdrivedistance || !airliftRequestPoint(u)) return;
    Side& s = sideOf(u);
    const int entry = pickupQueuePos(s, u);
    if (entry == -1 || !addToPickupQueue(s, u, entry, 100)) return;
    airliftRequested(u);
    unitAdjustState(u, UnitState::AwaitingAirlift);
}

void World::updateAwaitingAirlift(Unit& u) {
    const Side& s = sides[u.side];
    const auto end = s.pickupQueue.begin() + s.pickupQueueLength;
    // The request must also name the cell where the unit stands: if it has been moved, it waits in
    // vain and goes idle.
    const bool waits = std::any_of(s.pickupQueue.begin(), end, [&](const PickupRequest& request) {
        return request.unitSlot == u.slot && request.state != pickup::Free && request.pickupX == u.cellX &&
               request.pickupY == u.cellY;
    });
    if (!waits) unitAdjustState(u, UnitState::Idle);
    u.stillTicks = 0;
    const bool hidden = unitIsHiddenStealth(u);
    if (hidden) unitDecloak(u);
    if ((((ticks ^ u.slot) & 7) == 0 || u.targetSlot != kNoSlot) && !unitIsHiddenStealth(u))
        unitAutoTarget(u);
}

// Gives the first open request to which no other idle carryall of the side is closer, or -1. A
// carryall at an equal distance does not stand in the way, so neither does the asking one itself.
int World::pickupEntryFor(const Side& s, const Unit& carryall) const {
    const auto squaredDistance = [](const Unit& u, const PickupRequest& request) {
        // Positions have 16 fraction bits and cells have 32 pixels, hence 21 bits for a cell. The
        // division rounds toward zero: half a cell left of the map still gives column 0.
        const int dx = u.x / (1 << 21) - (request.pickupX & 0xff);
        const int dy = u.y / (1 << 21) - (request.pickupY & 0xff);
        return dx * dx + dy * dy;
    };
    for (int i = 0; i < s.pickupQueueLength; ++i) {
        const PickupRequest& request = s.pickupQueue[i];
        if (request.state != pickup::Requested) continue;
        const int own = squaredDistance(carryall, request);
        bool nearest = true;
        for (int slot = s.first(SlotKind::Unit); slot != -1 && nearest; slot = s.next(slot)) {
            const Unit& u = s.units[slot];
            nearest = !(templateOf(u).kind == kind::Carryall && u.state == UnitState::Idle &&
                        !(u.flags & unit::DeliveryFlyer) && squaredDistance(u, request) < own);
        }
        if (nearest) return i;
    }
    return -1;
}

// Whether a unit waits on for the carryall on its way: for one that is not far any more. Were that sent back,
// too, two carryalls could fly to and fro between two units for ever.
static bool isNearlyThere(const World& world, const Side& s, const PickupRequest& request) {
    constexpr int kFar = 64; // cells, which take some 600 ticks
    const Unit* carryall = world.unit(s.index, static_cast<int>(request.carryallSlot));
    // The slot may by now hold another unit or a carryall with another task, so its kind, its
    // state and its target are all compared with the request.
    return request.state == pickup::Taken && carryall && world.kindOf(*carryall) == kind::Carryall &&
           carryall->state != UnitState::Dead && (carryall->flags & unit::OnJob) &&
           carryall->targetSlot == request.unitSlot &&
           cellsApart(cellOf(carryall->x), cellOf(carryall->y), request.pickupX, request.pickupY) < kFar;
}

void World::updatePickupQueue(Side& s) {
    // Shortens the queue by one entry in a call, and only from a free end, so that requests in use
    // keep their index.
    if (s.pickupQueueLength > 0 && s.pickupQueueLength > s.carryallsAlive &&
        s.pickupQueue[s.pickupQueueLength - 1].state == pickup::Free)
        --s.pickupQueueLength;
    for (int i = 0; i < s.pickupQueueLength; ++i) {
        PickupRequest& request = s.pickupQueue[i];
        if (request.state == pickup::Free) continue;
        // A finished request stays visible until the next pass and is freed only then.
        if (request.state == pickup::Finished) {
            request.state = pickup::Free;
            continue;
        }
        Unit& u = s.units[request.unitSlot % s.units.size()];
        if (u.state == UnitState::AwaitingAirlift || u.state == UnitState::Carried) {
            if (request.state != pickup::Requested && request.state != pickup::Taken) continue;
            // The count goes on while a carryall is nearly there. From the 80th tick the unit is
            // thus given back its old state as soon as that carryall is lost.
            if (++request.waitTicks < 80 || isNearlyThere(*this, s, request)) continue;
            unitAdjustState(u, static_cast<UnitState>(request.savedState));
        } else if (u.state == UnitState::Dead) {
            unitAdjustState(u, static_cast<UnitState>(request.savedState));
        }
        // Units that have meanwhile gone over to another state also come here, which closes their
        // request without touching that state.
        request.state = pickup::Finished;
    }
}

} // namespace vyr::game
