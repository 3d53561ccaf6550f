// One tick of a unit: its bookkeeping, then what its state asks for. Attacks, harvesting, flight, capture,
// deployment and worms have files of their own; the general states, repair pads and the palace weapons are
// here.
#include "formats/data/names.h"
#include "game/world/pickup.h"
#include "game/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace vyr::game {

namespace {

constexpr int kLongestMovingAway = 150; // ticks held up
constexpr int kLongestWayBack = 250;    // ticks held up, after which a guard's post is where it stands
constexpr int kPassedOn = 10;           // the same, for each neighbour a request comes by
// Both bits are needed: updateIdle() compares the masked flags with this whole value.
constexpr u32 kBringsCargo = unit::DeliveryFlyer | unit::Carried;

// States that restartInState() refuses to replace. Code that has to leave one of them regardless
// assigns u.state directly, as updateSelfdestruct() does.
bool isProtected(UnitState state) {
    switch (state) {
    case UnitState::EnteringRefinery:
    case UnitState::UnloadingSpice:
    case UnitState::LeavingRefinery:
    case UnitState::Dead:
    case UnitState::Infiltrating:
    case UnitState::Deploying:
    case UnitState::Selfdestruct: return true;
    default: return false;
    }
}

// Drops the route, the path and all waiting, but leaves the destination and stepsLeft alone, so a
// step that has begun can still be finished by the state that follows.
void clearMovement(Unit& u) {
    u.routeLen = 0;
    u.flags = (u.flags & ~unit::ReplanAfterTurn) | unit::FreshOrder;
    u.passLevel = passes::Nobody;
    u.waitTimer = 0;
    u.pathLen = 0;
    u.waiting = 0;
}

} // namespace

static bool updateUnitState(World& world, Unit& u);
static void updateMoving(World& world, Unit& u);
static void updateAttackingBlocker(World& world, Unit& u);

// The movement is cleared even when the state is protected or already the wanted one. Nothing is
// returned, so a caller that depends on the change must look at u.state afterwards. Target and
// resumeState stay as they were.
void World::restartInState(Unit& u, UnitState state) {
    clearMovement(u);
    if (u.state == state || isProtected(u.state)) return;
    u.state = state;
}

// Whether the unit's target is still there and can be aimed at.
static bool unitTargetLives(const World& world, const Unit& u) {
    // Sides run from 0 to 7; a larger number, such as the 255 that updateGuarding() writes, means
    // that there is no target.
    if (u.targetSide > 7) return false;
    const int side = static_cast<int>(u.targetSide);
    if (const Building* b = world.building(side, static_cast<int>(u.targetSlot)))
        return b->state != UnitState::Dead;
    const Unit* target = world.unit(side, static_cast<int>(u.targetSlot));
    if (!target || target->state == UnitState::Dead) return false;
    if (!(target->flags & (unit::Gone | unit::Carried | unit::Cloaked))) return true;
    // A target that is carried without being airborne is lost to everybody. One that is gone,
    // cloaked or carried in the air stays a target for its friends alone, for whom the alliance
    // entry is 0.
    const bool carried = (target->flags & (unit::Carried | unit::Airborne)) == unit::Carried;
    return !carried && world.alliance[u.side][u.targetSide] == 0;
}

static void smokeUnit(World& world, Unit& u) {
    // With a maximum of 101 the half is 50, so the smoke ends as soon as health reaches 51.
    if (u.health > static_cast<int>(world.templateOf(u).maxHealth) / 2) {
        u.smokeLeft = 0;
        return;
    }
    // This draw is made in every tick of smoking, whether or not a puff follows, and its result is
    // read from the seed. Skipping it in the quiet ticks would shift all later random numbers.
    world.draw();
    // A random bit moves the moment of the puff by one tick, so the smoke does not come in an even
    // beat.
    if (((world.ticks + (world.seed >> 16 & 1)) & 3) == 0) {
        world.draw();
        // The offsets range from -2 to 1 downwards and from -4 to 3 sideways.
        const int dy = static_cast<int>(world.seed >> 16 & 3) - 2;
        world.draw();
        const int dx = static_cast<int>(world.seed >> 16 & 7) - 4;
        world.addExplosion(static_cast<int>(u.side), world.special(Special::DamageSmoke), u.x / 65536 + dx,
                           u.y / 65536 + dy, u.z);
    }
    // One is taken off every fourth tick, so a value of 10 lasts about 40 ticks.
    if ((world.ticks & 3) == 0) --u.smokeLeft;
}

static void updateUnitDamage(World& world, Unit& u, bool eighth) {
    if (u.flags & unit::Hit) {
        u.sinceHit = 0;
        u.flags &= ~unit::Hit;
        // A hit shortens the deviation by 30 and stops at zero: 50 becomes 20, then 0. The return
        // to the old side is not tried here but in a later call without a hit.
        if (world.deviatedOwnerAlive(u)) u.deviateLeft = static_cast<u8>(std::max(u.deviateLeft - 30, 0));
        return;
    }
    if (!eighth || (u.flags & unit::Carried)) return;
    // sinceHit grows once in eight ticks, so 100 stands for about 800 ticks without a hit. It
    // stops at 255 instead of wrapping to 0, which would look like a fresh hit.
    if (u.sinceHit >= 100) u.flags &= ~(unit::Hit | unit::RecentlyHit);
    if (u.sinceHit != 255) ++u.sinceHit;
    if (!(u.flags & unit::Deviated) || !world.deviatedOwnerAlive(u)) return;
    if (u.deviateLeft != 0) --u.deviateLeft;
    // A counter at zero stays there, so a unit that cannot change sides now, being over a
    // building, gone or without room on its old side, tries again eight ticks later.
    if (u.deviateLeft != 0 || world.unitTileOccupiedByBuilding(u) || (u.flags & unit::Gone) ||
        !world.sides[u.rightfulSide].hasRoom(world.poolsGrow == 1))
        return;
    // The flags are switched before the change of owner and switched back if it fails; otherwise
    // the unit would count as returned while still serving the other side.
    u.flags = (u.flags & ~unit::Deviated) | unit::Returned;
    if (u.side != u.rightfulSide &&
        !world.changeUnitOwner(static_cast<int>(u.side), u.rightfulSide, static_cast<int>(u.slot), false))
        u.flags = (u.flags & ~unit::Returned) | unit::Deviated; // it cannot be set down yet
}

// Bookkeeping comes before the state's own update, so that this one no longer meets a target found
// dead here. False means that the unit is finished, and modelUpdate() then frees it.
bool World::updateUnit(Unit& u) {
    const auto& traits = templateOf(u);
    // True in one tick of eight, and in different ticks for neighbouring slots, which spreads the
    // costly work. Slot 13 has its turn when the low three bits of the tick are 5: in ticks 5, 13,
    // 21 and so on.
    const bool eighth = ((u.slot ^ ticks) & 7) == 0;
    u.flags &= ~unit::UnderVehicle;
    if (traits.isInfantry) {
        if (const Cell* cell = cellAt(u.cellX, u.cellY); cell && (cell->flags & cell::Vehicle)) {
            u.flags |= unit::UnderVehicle;
            crushCheck(u);
        }
        advanceInfantryAnim(u);
    }
    // Healing stops at half: with a maximum of 100, health 49 still rises to 50 and then stays.
    // The product is taken in 64 bits so that it cannot overflow.
    if ((u.flags & unit::HealsItself) && 2 * i64{u.health} < traits.maxHealth && (ticks & 3) == 0) ++u.health;
    // The counter moves once in 16 ticks, up by 1 while the saboteur is visible and down by 4
    // while it is hidden. A full 160 is thus used up in 40 turns, or 640 ticks.
    if (traits.kind == kind::Saboteur && (ticks & 15) == 0) {
        if (!(u.flags & unit::CanCloak)) {
            if (u.cloakCounter < 160) ++u.cloakCounter;
        } else if (u.cloakCounter != 0) {
            u.cloakCounter = static_cast<u8>(std::max(u.cloakCounter - 4, 0));
            if (u.cloakCounter == 0) { // also if somebody near has just given it away
                u.flags &= ~unit::CanCloak;
                unitDecloak(u);
            }
        }
    }
    if (u.reload != 0) --u.reload;
    updateStealth(u);
    if (u.trackedSlot != kNoSlot && u.trackedSide <= 7) {
        const Building* b = building(u.trackedSide, static_cast<int>(u.trackedSlot));
        const Unit* other = unit(u.trackedSide, static_cast<int>(u.trackedSlot));
        if ((b && b->state == UnitState::Dead) || (other && other->state == UnitState::Dead))
            u.trackedSlot = kNoSlot;
    }
    // A carryall is left out because its target fields name its cargo, which is a carried unit and
    // would fail the test.
    if (traits.kind != kind::Carryall && u.targetSlot != kNoSlot && !unitTargetLives(*this, u))
        u.targetSlot = kNoSlot;
    if (!traits.isInfantry && u.smokeLeft != 0) smokeUnit(*this, u);
    // Counts in steps of eight ticks how long the position has matched the recorded cell. Being
    // between two cells sets it back to 0.
    if (eighth && !(u.flags & unit::Airborne)) {
        if ((u.x >> 21) != u.cellX || (u.y >> 21) != u.cellY)
            u.stillTicks = 0;
        else if (u.stillTicks != 255)
            ++u.stillTicks;
    }
    updateUnitDamage(*this, u, eighth);
    if (u.flags & unit::Fired) {
        u.sinceFired = 0;
        u.flags &= ~unit::Fired;
    } else if (eighth && u.sinceFired != 255) {
        ++u.sinceFired;
    }
    // A unit that is about to be freed must not drag cargo any more, so the call below is skipped.
    if (!updateUnitState(*this, u)) return false;
    dragCargo(u);
    return true;
}

// Runs the one function that belongs to the state. Only a dead unit can report false. An attacker
// that is still looking for a place to fire from is handled first, and its state function is then
// left out for this tick.
static bool updateUnitState(World& world, Unit& u) {
    if (attacks(u) && world.seekFiringPlace(u)) return true;
    switch (u.state) {
    case UnitState::Idle: world.updateIdle(u); break;
    case UnitState::Guarding: world.updateGuarding(u); break;
    case UnitState::AttackUnit:
    case UnitState::AttackBuilding:
        // A step under way is finished before the next attack is tried. When the attack is no
        // longer possible the unit goes over to Moving without a target, and from there to rest
        // once it has nowhere to go.
        if (u.stepsLeft != 0) {
            world.moveUnit(u);
        } else if (!(u.state == UnitState::AttackUnit ? world.attackUnit(u) : world.attackBuilding(u))) {
            world.unitAdjustState(u, UnitState::Moving);
            u.resumeState = UnitState::None;
            u.targetSlot = kNoSlot;
        }
        break;
    case UnitState::AttackTile:
        if (!world.attackTile(u)) world.unitAdjustState(u, UnitState::Idle);
        break;
    case UnitState::Moving: updateMoving(world, u); break;
    case UnitState::LeavingBuilding: world.updateLeavingBuilding(u); break;
    case UnitState::MovingAway: world.updateMovingAway(u); break;
    case UnitState::AttackingBlocker: updateAttackingBlocker(world, u); break;
    case UnitState::MovingToHarvest: world.updateMovingToHarvest(u); break;
    case UnitState::Harvesting: world.updateHarvesting(u); break;
    case UnitState::MovingToRefinery: world.updateMovingToRefinery(u); break;
    case UnitState::EnteringRefinery: world.updateEnteringRefinery(u); break;
    case UnitState::UnloadingSpice: world.updateUnloadingSpice(u); break;
    case UnitState::LeavingRefinery: world.updateLeavingRefinery(u); break;
    case UnitState::Dead: return world.updateDead(u);
    case UnitState::AwaitingAirlift: world.updateAwaitingAirlift(u); break;
    case UnitState::FlyingDown: world.updateFlyingDown(u); break;
    case UnitState::FlyingUp: world.updateFlyingUp(u); break;
    case UnitState::Infiltrating: world.updateInfiltrating(u); break;
    case UnitState::MovingToRepairPad: world.updateMovingToRepairPad(u); break;
    case UnitState::Repairing: world.updateRepairing(u); break;
    case UnitState::LeavingRepairPad: world.updateLeavingRepairPad(u); break;
    case UnitState::WormWandering: world.updateWormWandering(u); break;
    case UnitState::WormEating: world.updateWormEating(u); break;
    case UnitState::WormSleeping: world.updateWormSleeping(u); break;
    case UnitState::Deploying: world.updateDeploying(u); break;
    case UnitState::Selfdestruct: world.updateSelfdestruct(u); break;
    case UnitState::Thumper: world.updateThumper(u); break;
    // The cloak counter serves as the waiting time here. At 1 it reaches 0 and the unit turns idle
    // in the same tick.
    case UnitState::Waiting:
        if (u.cloakCounter != 0) --u.cloakCounter;
        if (u.cloakCounter == 0) world.unitAdjustState(u, UnitState::Idle);
        break;
    default: break;
    }
    return true;
}

void World::freeUnit(Side& s, Unit& u) {
    const int kind = templateOf(u).kind;
    if (kind == kind::Carryall) {
        // Carryalls that merely deliver are counted among those alive but not in carryallCount, so
        // the two counters must not be lowered together blindly.
        if (!(u.flags & unit::DeliveryFlyer)) --s.carryallCount;
        --s.carryallsAlive;
    }
    if (kind == kind::Harvester) --s.harvesterCount;
    if (!attackMoves.empty()) cancelAttackMove(s.index, static_cast<int>(u.slot));
    u.state = UnitState::None;
    --s.unitsAlive[u.type];
    // Must come before the slot is released: a new object in the same slot would otherwise inherit
    // the attackers and followers of the old one.
    forget(s.index, static_cast<int>(u.slot));
    s.freeObject(static_cast<int>(u.slot));
}

void World::freeBuilding(Side& s, Building& b) {
    if (b.flags & building::RefundHalf) {
        // Half of the price is credited by way of creditsDrip. A refinery at 1500 with a harvester
        // at 700 brings 400; a harvester dearer than its refinery brings 0, not a debt.
        int price = buildingCost(static_cast<int>(b.type), 0, s.index);
        // The free harvester is not paid back.
        if (templateOf(b).buildingClass == buildingclass::Refinery)
            price -= unitCost(special(Special::HarvesterType), s.index);
        s.creditsDrip += std::max(price, 0) / 2;
    }
    forget(s.index, static_cast<int>(b.slot));
    s.freeObject(static_cast<int>(b.slot));
    updateIcons(s.index);
}

// Whoever remembers a unit or building that is gone forgets it: its slot will soon be somebody else's.
void World::forget(int side, int slot) {
    // Slot numbers repeat from side to side, so both must match. The remembered fields may be
    // signed or unsigned, and std::cmp_equal compares them by value without converting a negative
    // number into a large one.
    const auto drop = [&](auto ofSide, auto& remembered) {
        if (std::cmp_equal(remembered, slot) && std::cmp_equal(ofSide, side)) remembered = kNoSlot;
    };
    for (Side& s : sides) {
        for (Unit& u : liveUnits(s)) {
            drop(kindOf(u) == kind::Carryall ? u.side : u.targetSide, u.targetSlot); // that is its cargo
            drop(u.trackedSide, u.trackedSlot);
            drop(u.aside.targetSide, u.aside.targetSlot);
            drop(u.side, u.homeSlot);
            drop(u.side, u.padSlot);
        }
        for (Building& b : liveBuildings(s)) {
            drop(b.targetSide, b.targetSlot);
            drop(b.attackerSide, b.attackerSlot);
        }
    }
}

void World::updateIdle(Unit& u) {
    const auto& traits = templateOf(u);
    forgetJourney(u);
    if (traits.isInfantry) setInfantryAnim(u, 0);
    if (traits.kind == kind::Carryall || traits.kind == kind::Frigate) {
        // Noted before updateCarryallIdle(), which may change state and flags. If that call
        // started the descent with the cargo, the rest of the idle behaviour would only disturb
        // it.
        const bool bringsCargo = (u.flags & kBringsCargo) == kBringsCargo && !(u.flags & unit::LeavingMap) &&
                                 u.state == UnitState::Idle;
        updateCarryallIdle(u);
        if (bringsCargo && u.state == UnitState::FlyingDown) return;
    } else if (traits.kind == kind::Missile) {
        restartInState(u, UnitState::Moving);
    } else if (traits.kind == kind::Wanderer) {
        // Two separate statements fix the sequence of the two draws: first the column, then the
        // row.
        u.destX = draw() % width;
        u.destY = draw() % height;
        restartInState(u, UnitState::Moving);
    }
    // A harvester goes back to work only if it stands on spice, and it leaves before the search
    // for targets below.
    if (traits.kind == kind::Harvester) {
        const Cell* cell = cellAt(u.cellX, u.cellY);
        if (cell && (cell->flags & cell::Spice)) restartInState(u, UnitState::Harvesting);
        return;
    }
    // Without a target the search runs once in eight ticks, with one in every tick. The turret
    // wanders only if the search finds nothing.
    if ((((u.slot ^ ticks) & 7) == 0 || u.targetSlot != kNoSlot) && !unitIsHiddenStealth(u) &&
        !unitAutoTarget(u))
        idleTurretWander(u);
}

// Missiles, other flyers and ground units are told apart in this sequence, and each kind leaves
// the function by itself. A missile whose flight has ended becomes Dead and is removed by way of
// updateDead().
static void updateMoving(World& world, Unit& u) {
    const int side = static_cast<int>(u.side);
    Side& s = world.sides[side];
    if (u.flags & unit::Missile) {
        if (!world.zazivUvurFlight(u)) world.unitAdjustState(u, UnitState::Dead);
        return;
    }
    if (u.flags & unit::Airborne) {
        const bool cargo = u.flags & unit::Carried;
        // A loaded frigate marks its side's main starport as working for as long as it is on its
        // way in this state. The remainder keeps the index within the array.
        if (cargo && world.templateOf(u).kind == kind::Frigate && s.primary[primary::Starport] != kNoSlot)
            s.buildings[static_cast<size_t>(s.primary[primary::Starport]) % s.buildings.size()].flags |=
                building::WorksOnce;
        // For a flyer on a job the low five bits of the cloak counter are the number of its pickup
        // queue entry, so they must be read before anything else uses that counter.
        if (!cargo && (u.flags & unit::OnJob) &&
            s.pickupQueue[u.cloakCounter & 31].state == pickup::Finished) {
            u.flags &= ~(unit::Missile | unit::OnJob | unit::Carried | unit::Fired);
            u.destX = u.nextCellX; // it waits here, not where nobody needs it any more
            u.destY = u.nextCellY;
            world.unitAdjustState(u, UnitState::Idle);
        } else if (!world.flyUnit(u, false)) {
            world.unitAdjustState(u, UnitState::Idle);
        }
        return;
    }
    // False from moveUnit() means that the journey is over. A unit with no further task, or one
    // standing on a building's ground, may still close up or make room before it turns idle.
    if (world.moveUnit(u)) return;
    const bool stays = u.resumeState <= UnitState::Guarding;
    if ((stays || world.unitTileOccupiedByBuilding(u)) && (world.closesUp(u) || world.makesRoom(u))) return;
    world.unitAdjustState(u, UnitState::Idle);
}

static void updateAttackingBlocker(World& world, Unit& u) {
    if (u.stepsLeft != 0) {
        world.moveUnit(u);
        return;
    }
    // The low three bits of a cell's flags name the side that holds it. As soon as the cell is
    // empty or held by the unit's own side there is nothing left to shoot away.
    const Cell* cell = world.cellAt(u.destX, u.destY);
    if (cell && (cell->flags & cell::Occupied) && (cell->flags & 7) != u.side) {
        world.attackTile(u);
        return;
    }
    world.unitAdjustState(u, UnitState::Idle);
}

// Whether a friend has come to rest on a guard's post, and the guard is close to it.
static bool standsByTakenPost(const World& world, const Unit& u) {
    // The distance and the step are checked first because they are cheap; the search for the
    // occupant and the open way come last. Without this test a guard would push towards a post
    // that its friend will not leave.
    const int x = u.orderCellX, y = u.orderCellY;
    if (cellsApart(x, y, u.cellX, u.cellY) > 3 || !world.onMap(x, y) || (u.flags & unit::HoldsNextCell))
        return false;
    int side = 0, slot = 0;
    const Unit* there = world.getUnitOnTile(x * 32, y * 32, side, slot, false);
    return there && there != &u && !travels(*there) && world.alliance[u.side][side] == 0 &&
           !world.canUnitUseSquare(x, y, u, static_cast<int>(u.side), passes::Nobody) &&
           world.openGround(u.cellX, u.cellY, x, y, u);
}

// Without a target the guard walks back to its post and looks for enemies; with one it fights, as
// long as the enemy stays near. orderCellX and orderCellY are the post, and destX and destY are
// just the present goal, which attacks may change.
void World::updateGuarding(Unit& u) {
    forgetJourney(u);
    const bool eighth = ((u.slot ^ ticks) & 7) == 0;
    const auto& traits = templateOf(u);
    // Modern vehicles are left out, since for them steps left do not mean that a single step has
    // to be finished first.
    const bool stepping = u.stepsLeft != 0 && !isModernVehicle(u);
    const auto headHome = [&] {
        u.destX = u.orderCellX;
        u.destY = u.orderCellY;
    };
    if (u.targetSlot == kNoSlot || stepping) {
        if (stepping) {
            headHome();
            moveUnit(u);
            return;
        }
        // In seven ticks of eight the guard merely goes on moving. In the eighth it looks for
        // something to shoot from where it stands, and only then for enemies around its post.
        if (!eighth || unitAutoTarget(u)) {
            moveUnit(u);
            return;
        }
        // The search is centred on the middle of the post's cell, not on the guard. Cell 10 gives
        // pixel 336. Otherwise each chase would shift the guarded area along with the unit.
        const auto enemy = findNearestEnemy({.x = u.orderCellX * 32 + 16,
                                             .y = u.orderCellY * 32 + 16,
                                             .side = static_cast<int>(u.side),
                                             .weapon1 = traits.primaryWeapon,
                                             .weapon2 = traits.secondaryWeapon,
                                             .range = static_cast<u32>(rulesExt().guardModeRadius)});
        if (enemy) {
            u.targetSide = static_cast<u32>(enemy->side);
            u.targetSlot = static_cast<u32>(enemy->slot);
            attackUnit(u);
            return;
        }
        if (u.cellX == u.orderCellX && u.cellY == u.orderCellY) {
            // After 250 ticks held up, or with a friend at rest on the post, the guard takes the
            // cell it holds next as its new post and so stops trying.
            u.heldUp = 0;
        } else if (u.heldUp >= kLongestWayBack || standsByTakenPost(*this, u)) {
            u.orderCellX = u.nextCellX;
            u.orderCellY = u.nextCellY;
        }
        // Whoever waited for a way to an enemy need not wait for the way back.
        if (u.destX != u.orderCellX || u.destY != u.orderCellY) u.waitTimer = 0;
        headHome();
        u.routeLen = 0;
        if (moveUnit(u)) return;
        if (traits.isInfantry) setInfantryAnim(u, 0);
        if (!(u.flags & unit::CanCloak) && !unitAutoTarget(u)) idleTurretWander(u);
        return;
    }
    if (u.targetSide > 7 || static_cast<int>(u.targetSlot) < 0) return;
    const Unit* target = unit(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot));
    if (!target) {
        if (building(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot))) attackBuilding(u);
        return;
    }
    // The division gives whole cells, rounded towards zero. A target 5 and 3 cells away has 34 and
    // is kept; at 6 and 0 it has 36 and is given up. Worms are given up at any distance.
    const int dx = (target->x - u.x) / (1 << 21);
    const int dy = (target->y - u.y) / (1 << 21);
    if (dx * dx + dy * dy > 35 || templateOf(*target).kind == kind::Worm) {
        u.targetSlot = kNoSlot;
        u.targetSide = 255;
        // It does not go there, but goes on turning its gun to whoever is in reach.
        if (u.stepsLeft == 0 && u.destX == u.cellX && u.destY == u.cellY) unitAutoTarget(u);
    } else if (!(target->flags & (unit::Airborne | unit::Carried))) {
        attackUnit(u);
        // Flyers and carried units get a shot from the spot when the weapon is ready; the guard
        // does not go after them.
        u.heldUp = 0; // only what it loses on its way back counts
    } else if (u.reload == 0) {
        fireAt(u, target->x >> 16, target->y >> 16, static_cast<int>(u.targetSide),
               static_cast<int>(u.targetSlot), SlotKind::Unit);
    }
}

// Brings a new or released unit from its building's ground to destX and destY. Each tick it
// decides between walking, asking a friend to move and getting past an enemy. It ends when no step
// is left and the ground below is free of buildings.
void World::updateLeavingBuilding(Unit& u) {
    const auto& traits = templateOf(u);
    if (traits.kind == kind::Carryall) {
        unitAdjustState(u, UnitState::Idle);
        return;
    }
    const int side = static_cast<int>(u.side);
    // A harvester without another task starts harvesting right away; the comparison relies on the
    // sequence of the states.
    const bool harvests = traits.kind == kind::Harvester && u.resumeState <= UnitState::Idle;
    const UnitState then = harvests ? UnitState::Harvesting : UnitState::Idle;
    int otherSide = 0, otherSlot = 0;
    const Unit* other = getUnitOnTile(u.destX * 32, u.destY * 32, otherSide, otherSlot, false);
    const bool hostile = other && alliance[side][otherSide] != 0;
    bool walk = true;
    if (other && otherSide == side) {
        const Cell* cell = cellAt(u.destX, u.destY);
        // Soldiers of one side may share the cell until all its infantry bits are set. Anybody
        // else waits, unless the unit already holds that cell as its next one.
        const bool room = traits.isInfantry && templateOf(*other).isInfantry &&
                          (cell->flags & cell::Infantry) != cell::Infantry;
        walk = room || (u.nextCellX == u.destX && u.nextCellY == u.destY);
    } else if (other) {
        // A step that has begun is finished, even under the enemy's tracks: a soldier who stopped half-way
        // could neither be seen nor hit.
        walk = hostile && (u.stepsLeft != 0 || canUnitUseSquare(u.destX, u.destY, u, side, passes::Nobody));
    }
    if (walk) {
        if (!moveUnitSimple(u, true, true)) unitAdjustState(u, then);
    } else if (other != &u && !hostile) {
        askUnitsOnTileToMoveAway(&u, u.destX, u.destY);
    } else if (hostile) {
        // An enemy parked before the door would shut the building for good. Whoever finds no way past it
        // fights its way out.
        int x = 0, y = 0;
        // A free cell that belongs to a building does not count, because the unit would remain on
        // ground that it has to leave.
        if (findFreeAdjacentSquare(u.cellX, u.cellY, u, side, x, y, passes::Nobody) &&
            !(cellAt(x, y)->flags & cell::Building)) {
            u.destX = x;
            u.destY = y;
        } else {
            unitAutoTarget(u);
        }
    }
    // Checked even if the unit did not walk in this tick, so one that already stands clear is let
    // go.
    if (u.stepsLeft == 0 && !unitTileOccupiedByBuilding(u)) unitAdjustState(u, then);
}

// A unit without free ground around it asks its neighbours to make room; false when none could be asked. The
// request ages as it is passed on, or it would go round a packed place for ever.
static bool askNeighboursToMove(World& world, Unit& u) {
    if (u.heldUp >= kLongestMovingAway) return false;
    // The first unit is at 1 and hands on 11, the next one goes to 12 and hands on 22. If all pass
    // it on at once, the fourteenth neighbour gets 154 and asks nobody.
    ++u.heldUp;
    const int side = static_cast<int>(u.side);
    bool asked = false;
    // Facings run from 0 to 31, so steps of four give the eight neighbouring cells.
    for (int facing = 0; facing < 32; facing += 4) {
        int x = u.cellX;
        int y = u.cellY;
        stepInDirection(x, y, facing);
        int otherSide = 0, otherSlot = 0;
        Unit* other =
            world.cellAt(x, y) ? world.getUnitOnTile(x * 32, y * 32, otherSide, otherSlot, false) : nullptr;
        if (!other || world.alliance[side][otherSide] != 0 || !world.unitCanTakeOrders(other, false) ||
            travels(*other) || other->state == UnitState::MovingAway ||
            other->state == UnitState::LeavingRepairPad || kind::isAircraft(world.templateOf(*other).kind))
            continue;
        // An attacker who is still under way waits for this very unit, perhaps, and would be back at once.
        if (attacks(*other) && !world.modernWantsStop(*other)) continue;
        // Counts as asked even if the neighbour does not change its state; the caller then waits
        // one more tick instead of giving up.
        asked = true;
        if (world.unitAdjustState(*other, UnitState::MovingAway)) other->heldUp = u.heldUp + kPassedOn;
    }
    return asked;
}

// Steps aside to a free neighbouring cell, then turns idle or goes on as an ordinary mover.
// Without a free cell it stays in this state as long as a neighbour can be asked, and tries again
// in the next tick.
void World::updateMovingAway(Unit& u) {
    if (u.stepsLeft != 0) {
        if (isModernVehicle(u)) { // it would drive on to its goal
            u.destX = u.cellX;
            u.destY = u.cellY;
        }
        moveUnit(u);
        return;
    }
    int x = 0, y = 0;
    // Compared for equality, so the neighbours are asked at a wait of exactly 50 and not in all
    // the ticks after it. At 150 the attempt is given up.
    if (u.modernWait == kLongestMovingAway / 3)
        askNeighboursToMove(*this, u); // they narrow the free way aside
    if (u.modernWait >= kLongestMovingAway) {
        u.modernWait = 0; // others in the way of every step aside: it has tried
    } else if (!findFreeAdjacentSquare(u.cellX, u.cellY, u, static_cast<int>(u.side), x, y, passes::Nobody)) {
        if (askNeighboursToMove(*this, u)) return;
    } else {
        u.destX = x;
        u.destY = y;
        if (moveUnit(u)) {
            // Once it is under way it changes to Moving. Staying here would have it look for
            // another free cell as soon as the step is done.
            if ((u.flags & unit::HoldsNextCell) || (u.stepsLeft != 0 && isModernVehicle(u)))
                restartInState(u, UnitState::Moving);
            return;
        }
    }
    unitAdjustState(u, UnitState::Idle);
}

// Counts deathTicks down and returns true until they are used up; false then has the unit freed.
// Before that its traces on the map must go, or the cell would stay occupied by nobody.
bool World::updateDead(Unit& u) {
    const int side = static_cast<int>(u.side);
    // The counter passes 46 once, so the grenadier's blast comes a single time.
    if (u.deathTicks == 46 && unitNamed(static_cast<int>(u.type), formats::names::kGrenadier))
        damageTiles(u.cellX * 32, u.cellY * 32, 0, 33, side, kNoSlot, false);
    if (u.deathTicks != 0) {
        --u.deathTicks;
        // What dies in the air goes on flying while it is dying. The result of the flight no
        // longer matters, because the counter alone decides the end.
        if (u.flags & unit::Airborne) {
            if (u.flags & unit::Missile)
                zazivUvurFlight(u);
            else
                flyUnit(u, false);
        }
        return true;
    }
    if (u.flags & unit::Airborne) markFlyer(u.cellX, u.cellY, false);
    // A flyer has had its mark taken off above and a unit that is gone returns as well; neither
    // goes through leaveCells().
    if (u.flags & (unit::Airborne | unit::Gone)) return false;
    leaveCells(u);
    return false;
}

// The cloak counter is the fuse: small explosions accompany it, and at zero comes the large one
// with the damage.
void World::updateSelfdestruct(Unit& u) {
    const int side = static_cast<int>(u.side);
    if (u.stepsLeft != 0) {
        const bool modern = isModernVehicle(u);
        u.destX = modern ? u.cellX : u.orderCellX;
        u.destY = modern ? u.cellY : u.orderCellY;
        moveUnit(u);
    }
    const int px = u.x >> 16;
    const int py = u.y >> 16;
    // A draw decides with a chance of one in three, and a second draw, made only then, picks one
    // of three explosions.
    if (draw() % 3 == 0) addExplosion(side, special(Special::SmallSelfDestructs, draw() % 3), px, py);
    if (u.cloakCounter != 0) {
        --u.cloakCounter;
        return;
    }
    clearMovement(u);
    // Assigned directly because Selfdestruct is protected and restartInState() would leave it in
    // place. Being Dead before the damage is dealt, the unit cannot start its fuse again.
    u.state = UnitState::Dead;
    u.selected = false;
    addExplosion(side, special(Special::LargeSelfDestruct), px, py);
    ++sides[side].unitsLost;
    ++sides[side].unitsLostByType[u.type];
    damageTiles(px, py, 6, special(Special::SelfDestructWeapon), side, static_cast<int>(u.slot), false);
}

// The first tick usually finds the nearest pad and stores it in padSlot; later ticks steer to that
// pad's exit cell. If the pad is lost, forget() clears the slot and the search begins anew.
void World::updateMovingToRepairPad(Unit& u) {
    const int side = static_cast<int>(u.side);
    const bool aircraft = kind::isAircraft(templateOf(u).kind);
    bool arrived = false;
    const Building* pad = building(side, static_cast<int>(u.padSlot));
    if (pad && templateOf(*pad).buildingClass == buildingclass::RepairPad) {
        const auto& traits = templateOf(*pad);
        const int x = (cellOf(pad->x) + traits.exitX) & 0xff;
        const int y = (((pad->y >> 16) - traits.pixelHeight) / 32 + traits.exitY) & 0xff;
        u.destX = x;
        u.destY = y;
        moveUnit(u); // without a way there it waits for one
        // Holding the pad's cell as the next one is enough; updateRepairing() finishes the step.
        arrived = (u.cellX == x && u.cellY == y) ||
                  ((u.flags & unit::HoldsNextCell) && u.nextCellX == x && u.nextCellY == y);
    } else {
        int x = 0, y = 0;
        if (const Building* nearest =
                nearestBuildingWithBehaviour(u.cellX, u.cellY, side, buildingclass::RepairPad, x, y)) {
            u.destX = x;
            u.destY = y;
            u.padSlot = nearest->slot;
            arrived = !moveUnit(u) && u.cellX == x && u.cellY == y;
        } else if (u.stepsLeft != 0) {
            moveUnit(u);
        } else {
            unitAdjustState(u, UnitState::Idle);
        }
    }
    if (arrived) {
        vessen(side, "REPAIRUNIT", false, 0, 0);
        if (credits(side) == 0) vessen(side, "LOWMONEY", true, 0, 0);
        if (!aircraft) restartInState(u, UnitState::Repairing);
        return;
    }
    const int dx = u.destX - u.cellX;
    const int dy = u.destY - u.cellY;
    // The setting is compared with a squared distance: 6 and 8 cells give 100. Farther away than
    // that the unit asks for a carryall, and if there is no place in the queue it drives on and
    // asks again in the next tick.
    if (dx * dx + dy * dy <= vars().repairdrivedistance || !airliftRequestPoint(u)) return;
    Side& s = sides[side];
    const int entry = pickupQueuePos(s, u);
    if (entry == -1 || !addToPickupQueue(s, u, entry, 100)) return;
    airliftRequested(u);
    if (!aircraft) restartInState(u, UnitState::AwaitingAirlift);
}

void World::updateRepairing(Unit& u) {
    const auto& traits = templateOf(u);
    const int side = static_cast<int>(u.side);
    const int maxHealth = static_cast<int>(traits.maxHealth);
    const bool aircraft = kind::isAircraft(traits.kind);
    if (u.stepsLeft != 0) moveUnit(u);
    // Works as an equality because health is cut to the maximum below. The message and the
    // departure come in the tick after the last repair step.
    if (u.health == maxHealth) {
        u.resumeState = UnitState::Idle;
        vessen(side, "UNITREPAIRED", false, 0, 0);
        if (!aircraft) restartInState(u, UnitState::LeavingRepairPad);
        return;
    }
    Building* pad = nullptr;
    if (const Cell* cell = cellAt(u.cellX, u.cellY); cell && (cell->flags & cell::Building)) {
        int owner = 0, slot = 0;
        pad = buildingAt(u.cellX, u.cellY, owner, slot);
        if (owner != side) pad = nullptr;
    }
    // Pushed off the pad, or on a pad of another side, the unit leaves without being repaired.
    if (!pad) {
        if (!aircraft) restartInState(u, UnitState::LeavingRepairPad);
        return;
    }
    const int step = vars().unitrepairvalue;
    // The price follows the share of health restored, and half of it is charged. A step of 5 for a
    // unit costing 600 with 200 health gives 15, so 7 credits are paid. Below 3 the charge is 1,
    // so that no repair is free.
    const u32 price = static_cast<u32>(step) * static_cast<u32>(unitCost(static_cast<int>(u.type), side)) /
                      std::max<u32>(traits.maxHealth, 1);
    if (sides[side].spend(price < 3 ? 1 : static_cast<int>(price / 2))) {
        pad->flags |= building::WorksOnce;
        u.health += step;
        if (u.health > maxHealth) {
            u.health = maxHealth;
            return;
        }
    }
    if (!isHuman(side)) return;
    // The message comes once when the money is gone and is armed again at 100 credits. Going from
    // 0 to 50 and back to 0 stays silent.
    u8& latch = side == localSide ? localLatches[0] : noMoneyLatch[side];
    const int money = credits(side);
    if (money >= 100) {
        latch = 0;
    } else if (money == 0 && !latch) {
        latch = 1;
        vessen(side, "LOWMONEY", true, 0, 0);
    }
}

// Leaves a repair pad or a starport.
void World::updateLeavingRepairPad(Unit& u) {
    const int side = static_cast<int>(u.side);
    if (u.animTick != 0) --u.animTick;
    int x = 0, y = 0, owner = 0, slot = 0;
    const bool free = findFreeAdjacentSquare(u.cellX, u.cellY, u, side, x, y, passes::Nobody);
    const Building* from = buildingAt(u.cellX, u.cellY, owner, slot);
    if (from && templateOf(*from).buildingClass == buildingclass::RepairPad) {
        // By way of the pad's rim, past those who wait there.
        if (!unitAdjustState(u, UnitState::Moving)) return;
        // Without a free cell the goal is the pad's own corner cell, and pressOnFromHere() follows
        // so that the unit does not simply wait.
        sendTo(u, free ? x : from->cellX, free ? y : from->cellY);
        if (!free) pressOnFromHere(u);
        if (kindOf(u) == kind::Harvester) u.resumeState = UnitState::Harvesting;
        return;
    }
    if (free) {
        u.destX = x;
        u.destY = y;
        if (!kind::isAircraft(templateOf(u).kind)) restartInState(u, UnitState::LeavingBuilding);
        return;
    }
    // After a neighbour has been asked, 50 ticks pass before the next one is.
    if (u.animTick != 0) return;
    // Picks one of the nine cells around and including its own, the column drawn first. A useless
    // pick just ends this tick, and the next one draws again.
    x = (u.cellX + draw() % 3 - 1) & 0xff;
    y = (u.cellY + draw() % 3 - 1) & 0xff;
    int otherSide = 0, otherSlot = 0;
    Unit* other = getUnitOnTile(x * 32, y * 32, otherSide, otherSlot, false);
    if (!other || other == &u || other->state == UnitState::Moving || alliance[side][otherSide] != 0 ||
        !unitCanTakeOrders(other, false))
        return;
    unitAdjustState(*other, UnitState::MovingAway);
    u.animTick = 50;
}

void World::launchZazivUvur(int side, int x, int y) {
    Side& s = sides[side];
    if (s.primary[primary::MissilePalace] == kNoSlot) return;
    Building& palace =
        s.buildings[static_cast<size_t>(s.primary[primary::MissilePalace]) % s.buildings.size()];
    const auto& traits = templateOf(palace);
    const int px = cellOf(palace.x);
    const int py = cellOf(palace.y);
    const int slot =
        addUnit(side, special(Special::MissileType), px, py, px, py, traits.exitToX, traits.exitToY);
    if (slot == -1) return;
    Unit& missile = s.units[slot];
    missile.destX = x & 0xff;
    missile.destY = y & 0xff;
    // The missile stays hidden for 20 calls of zazivUvurFlight() and begins to move in the one
    // after.
    missile.cloakCounter = 20;
    restartInState(missile, UnitState::Moving);
    missile.flags |= unit::Hidden;
    palace.flags |= building::WorksOnce;
    // One event per side, each addressed to its listener and without a place on the map, so all
    // eight can be told of the launch.
    for (int listener = 0; listener < 8; ++listener) {
        SoundEvent line;
        line.name = "DEATHLAUNCHED";
        line.cellX = line.cellY = -1;
        line.advisor = 1;
        line.always = 1;
        line.prio = 1;
        line.side = listener;
        sounds.push_back(std::move(line));
    }
}

// The flight has four parts: hidden waiting, the climb with facing 0, the fall with facing 16, and
// the burst. False is returned once, at the burst, and updateMoving() then makes the missile Dead.
bool World::zazivUvurFlight(Unit& m) {
    const auto& traits = templateOf(m);
    const int side = static_cast<int>(m.side);
    if (m.flags & unit::Hidden) {
        if (m.cloakCounter != 0) --m.cloakCounter;
        if (m.cloakCounter == 0) m.flags &= ~unit::Hidden;
        return true;
    }
    if (special(Special::MissileTrail) != 255)
        addExplosion(side, special(Special::MissileTrail), m.x >> 16, m.y >> 16, m.z);
    // A facing is 512 table steps, so 32 of them make a full turn of 16384; the speed part selects
    // how far the table's values reach.
    const int step = m.facing * 512 + (m.stepSpeed >> 11 & 0xffff);
    m.x += sinTableFlat(step);
    m.y -= cosTableFlat(step);
    if (m.facing == 0) {
        // Off the top of the map it turns and comes down above its target's column.
        if (m.y <= -0x600000) {
            m.facing = 16;
            m.x = static_cast<int>(static_cast<u32>(m.destX) << 21);
        }
        return true;
    }
    // The flag marks a burst that has happened. updateDead() keeps calling this function for a
    // dying missile, which must not burst again.
    if (m.y < static_cast<int>(static_cast<u32>(m.destY) << 21) || (m.flags & unit::TurretLocked))
        return true;
    m.flags |= unit::TurretLocked; // burst
    const int px = m.x >> 16;
    const int py = m.y >> 16;
    const int sine = sinTableFlat(step);
    const int cosine = -cosTableFlat(step);
    addExplosion(side, traits.deathExplosion, px, py, m.z, explosion::MovesOnce, 0, sine, cosine);
    if (special(Special::MissileSecondImpact) != 255)
        addExplosion(side, special(Special::MissileSecondImpact), px, py, m.z, explosion::MovesOnce, 0, sine,
                     cosine);
    // Forty bullets leave in random directions with delays of 0 to 7 ticks. The draws stand in
    // statements of their own because the sequence of a call's arguments is not fixed in C++. The
    // last draw is made only if a bullet was created.
    for (int i = 0; i < 40; ++i) {
        const int direction = draw() & 31;
        const int delay = draw() & 7;
        const int target = direction * 512 + (draw() & 255);
        const int bullet =
            addBullet(side, traits.primaryWeapon, delay, static_cast<int>(m.slot), px, py,
                      px + sinTableFlat(target) / 2048, py + cosTableFlat(target) / 2048, kNoSlot, -1);
        if (bullet != -1) sides[side].bullets[bullet].vz = draw();
    }
    return false;
}

void World::launchOrnithopters(int side, int fromX, int fromY, int targetX, int targetY) {
    for (int k = 0; k < kBombers; ++k) {
        const int slot = addUnit(side, special(Special::OrnithopterType), 5, 5, 5, 5, 0, 0);
        // One bomber that cannot be created does not stop the others.
        if (slot == -1) continue;
        Unit& u = sides[side].units[slot];
        int x = fromX;
        int y = fromY;
        // x and y go in as the starting cell and are read back after the call as the entry point;
        // the 5, 5 given to addUnit() is overwritten with it. The step of 3 per bomber keeps them
        // apart.
        u.facing = u.turretFacing = carryallEntryPoint(x, y, 3 * k);
        u.x = static_cast<int>(static_cast<u32>(x) << 21);
        u.y = static_cast<int>(static_cast<u32>(y) << 21);
        u.z = 0x3c0000;
        u.destX = targetX;
        u.destY = targetY;
        u.cloakCounter = 12;
        u.flags |= unit::DeliveryFlyer | unit::KeepsSpeed;
        restartInState(u, UnitState::Moving);
    }
}

// Finds the top-left pixel of a view centred on the side's base. The construction yard is
// preferred, then the building with the lowest group, then an MCV, then the first unit. A side
// with nothing gets the corner 0, 0.
void World::homeViewPosition(int side, int& x, int& y) const {
    const Side& s = sides[side];
    x = y = 0;
    if (s.first(SlotKind::Building) != -1) {
        int base = s.first(SlotKind::Building);
        if (s.primary[primary::ConstructionYard] != kNoSlot) {
            base = static_cast<int>(static_cast<size_t>(s.primary[primary::ConstructionYard]) %
                                    s.buildings.size());
        } else {
            // On equal groups the earlier building in the list is kept.
            for (int slot = base; slot != -1; slot = s.next(slot))
                if (templateOf(s.buildings[slot]).group < templateOf(s.buildings[base]).group) base = slot;
        }
        const Building& b = s.buildings[base];
        // From pixel 241 on, half a view of 240 is taken off: a base at 500 gives 260. Nearer to
        // the edge it is 0, never negative.
        x = b.x >= 0xf10000 ? b.x / 65536 - 240 : 0;
        const int middle = b.y / 65536 - buildingImageSize(b).height / 2;
        y = middle >= 191 ? middle - 190 : 0;
    } else if (s.first(SlotKind::Unit) != -1) {
        int chosen = s.first(SlotKind::Unit);
        // The search does not stop at the first MCV, so with several the last in the list is
        // taken.
        for (int slot = chosen; slot != -1; slot = s.next(slot))
            if (templateOf(s.units[slot]).kind == kind::Mcv) chosen = slot;
        const Unit& u = s.units[chosen];
        x = u.x > 0xf0ffff ? u.x / 65536 - 240 : 0;
        y = u.y > 0xbeffff ? u.y / 65536 - 190 : 0;
    }
    // Keeps the view from running past the right and lower edges: on a map 64 cells wide x is at
    // most 1567. This comes last because the base may lie close to those edges.
    x = std::min(x, width * 32 - 481);
    y = std::min(y, height * 32 - 381);
}

} // namespace vyr::game
