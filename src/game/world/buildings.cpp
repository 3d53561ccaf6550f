// What a building does each tick: its animations, decay and smoke, its turret, and its end.
#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace vyr::game {

namespace {

// The ground a skirt cell without concrete gets back.
constexpr std::array<u16, 8> kSkirtDamagedConcrete{552, 553, 554, 555, 556, 572, 573, 574};
constexpr u16 kConcreteTile = 651;

struct Skirt {
    int column, row, width; // two rows from `row` on; width 0 when the type has none
};

// The skirt covers the bottom two rows of the building. Widths of 64 to 95 pixels give two columns
// and 96 to 127 give three; others have no skirt. A building at row 10 that is 96 pixels high has
// its skirt on rows 11 and 12.
Skirt skirtOf(const formats::BuildingTemplate& traits, int x, int y) {
    const int shape = traits.pixelWidth;
    if (shape < 64 || shape > 127) return {0, 0, 0};
    return {x & 0xff, (y + traits.pixelHeight / 32 - 2) & 0xff, shape >> 5};
}

} // namespace

// Turns the turret by at most one of 32 steps per call, the shorter way round, with templ6
// counting the wait between steps.
void World::rotateBuildingTurret(Building& b, int facing) {
    if (b.turretFacing == facing) return;
    if (b.templ6 != 0) {
        --b.templ6;
        return;
    }
    // From 30 to 2 the gap of 28 is not below 16, so the turret goes up through 31 and 0. From 10
    // to 4 the gap is 6 and it goes down. The mask with 31 closes the circle in both directions.
    const bool upward = (b.turretFacing > facing) != (std::abs(b.turretFacing - facing) < 16);
    b.turretFacing = (b.turretFacing + (upward ? 1 : -1)) & 31;
    b.templ6 = templateOf(b).turretTurnDelay;
}

// Makes one attempt to fire at a pixel position. A turret that points elsewhere is turned and the
// call ends, so a shot may take many calls. Callers check templ7 first, since the reload time is
// not tested here.
void World::buildingFireAt(Building& b, int tx, int ty, int targetSide, int targetSlot, SlotKind targetKind) {
    const auto& traits = templateOf(b);
    if (traits.primaryWeapon == -1) return;
    const int side = static_cast<int>(b.side);
    const int cx = static_cast<u16>((b.x >> 16) + 16);
    // A building's y is its lower edge, so taking off the height and adding 16 gives the middle of
    // its top left cell, where the shot starts.
    const int cy = static_cast<u16>((b.y >> 16) - traits.pixelHeight + 16);
    // A full turn is 4096 after the first shift, or 128 for each of the 32 directions. Adding 64
    // rounds to the nearest: 100 gives 1, and 4040 gives 32, which the mask turns back into 0.
    const int facing = (((headingOf(tx - cx, ty - cy) >> 4) + 64) >> 7) & 31;
    if (!traits.canFire || (traits.weaponsNeedPower && sides[side].powerPercent <= 99)) return;
    if (facing != b.turretFacing) {
        rotateBuildingTurret(b, facing);
        return;
    }
    const double dx = cx - tx;
    const double dy = cy - ty;
    const int distance = static_cast<u16>(toInt(std::sqrt(dx * dx + dy * dy)));
    const int weapon = newBestBullet(traits.primaryWeapon, traits.secondaryWeapon, distance * distance,
                                     targetSide, targetSlot, targetKind);
    if (weapon < 0) return;
    // The scatter grows with distance. At 160 pixels scatter is 5, so each coordinate moves by -20
    // to +19 pixels. Below 32 pixels the shot goes exactly where it was aimed and draws no random
    // numbers.
    if (distance >= 32) {
        const int scatter = distance / 32;
        // A point beyond the left or top edge would wrap round to the far side of the map.
        tx = std::max(tx + draw() % (8 * scatter) - 4 * scatter, 0);
        ty = std::max(ty + draw() % (8 * scatter) - 4 * scatter, 0);
    }
    if (traits.muzzleFlash != -1) {
        const int shift = buildingFrameSize(traits.art, traits.turretFrames[b.turretFacing]).width >> 1;
        const int flash = addExplosion(side, traits.muzzleFlash, (b.x >> 16) + traits.exitX + shift,
                                       (b.y >> 16) + traits.exitY - shift);
        // The flash starts at the frame that matches the turret's direction. The check is needed
        // because addExplosion returns -1 when it has no slot to give.
        if (flash != -1) sides[side].explosions[flash].frame = static_cast<u8>(b.turretFacing);
    }
    playSound(weaponTemplate(weapon).sound, cx >> 5, cy >> 5);
    if (targetSide >= 0 && targetSide < 8 && isHuman(targetSide)) {
        // The target sees who shoots.
        const int x = cx >> 5;
        const int y = cy >> 5;
        if (const ShroudRef seen = shroudRef(targetSide); seen && onMap(x, y))
            seen[static_cast<int>(cellIndex(x, y))] = 0;
        updateShroudInRegionOf(targetSide, x - 2, y - 2, x + 2, y + 2);
    }
    // A target unit is passed on so that the bullet can follow it. For buildings and bare ground
    // the bullet gets just the point.
    addBullet(side, weapon, 0, static_cast<int>(b.slot), cx, cy, tx, ty,
              targetKind == SlotKind::Unit ? targetSlot : kNoSlot,
              targetKind == SlotKind::Unit ? targetSide : -1);
    // The reload time starts only after a shot, so turning the turret or failing to find a weapon
    // costs none.
    b.templ7 = traits.reloadDelay;
}

// Tries the remembered target first, then the nearest enemy unit, then the nearest enemy building,
// and remembers what it finds. True means that a target was dealt with, not that a shot was fired:
// buildingFireAt may have just turned the turret.
bool World::buildingAutoTarget(Building& b) {
    const auto& traits = templateOf(b);
    if (b.templ7 != 0 || (traits.primaryWeapon == -1 && traits.secondaryWeapon == -1)) return false;
    const int side = static_cast<int>(b.side);
    const int px = b.x >> 16;
    const int py = (b.y >> 16) - traits.pixelHeight;
    if (b.targetSlot != kNoSlot && b.targetSide >= 0 && b.targetSide < 8 && b.targetSide != side) {
        if (const Building* other = building(b.targetSide, b.targetSlot)) {
            // A remembered building is kept as the target only if it is a turret. Any other gives
            // way to a new search, so that units coming near are noticed.
            if (templateOf(*other).buildingClass == buildingclass::Turret) {
                int hx = 0, hy = 0;
                closestBuildingTile(px / 32, py / 32, *other, hx, hy);
                if (canBuildingAttackTile(b, hx, hy, false)) {
                    buildingFireAt(b, hx * 32 + 16, hy * 32 + 16, b.targetSide, b.targetSlot,
                                   SlotKind::Building);
                    return true;
                }
            }
        } else if (const Unit* target = unit(b.targetSide, b.targetSlot)) {
            const int ux = target->x >> 16;
            const int uy = target->y >> 16;
            if (canBuildingAttackTile(b, ux / 32, uy / 32, false)) {
                buildingFireAt(b, ux, uy, b.targetSide, b.targetSlot, SlotKind::Unit);
                return true;
            }
        }
    }
    // A player's own defences leave enemy buildings alone unless they are turrets.
    const EnemySearch search{.x = px + 16,
                             .y = py + 16,
                             .side = side,
                             .weapon1 = traits.primaryWeapon,
                             .weapon2 = traits.secondaryWeapon,
                             .aircraft = true,
                             .worms = true,
                             .turretsOnly = !aiActive(side)};
    if (const auto found = findNearestEnemy(search)) {
        if (const Unit* target = unit(found->side, found->slot)) {
            int otherSide = 0, otherSlot = 0;
            if (templateOf(*target).kind == kind::Worm &&
                getUnitOnTile(found->x, found->y, otherSide, otherSlot, false))
                return true;
            buildingFireAt(b, found->x, found->y, found->side, found->slot, SlotKind::Unit);
        }
        b.targetSide = found->side;
        b.targetSlot = found->slot;
        return true;
    }
    // Buildings are searched for only when no enemy unit was found.
    if (const auto found = findNearestEnemyBuilding(search)) {
        buildingFireAt(b, found->x, found->y, found->side, found->slot, SlotKind::Building);
        b.targetSide = found->side;
        b.targetSlot = found->slot;
        return true;
    }
    return false;
}

// The unit a building in state 4 fires at; null once it is gone or out of range.
static const Unit* attackedUnit(const World& world, const Building& b) {
    const Unit* target = world.unit(b.targetSide, b.targetSlot);
    if (!target || target->state == UnitState::Dead) return nullptr;
    const bool inRange =
        world.canBuildingAttackTile(b, target->cellX, target->cellY, (target->flags & unit::Airborne) != 0);
    return inRange ? target : nullptr;
}

// Returns true while reloading as well, so the building stays in its attack state between shots.
// False sends updateBuilding back to Idle.
bool World::buildingAttackUnit(Building& b) {
    const Unit* target = attackedUnit(*this, b);
    if (!target) return false;
    if (b.templ7 == 0)
        buildingFireAt(b, target->x >> 16, target->y >> 16, b.targetSide, b.targetSlot, SlotKind::Unit);
    return true;
}

// Unlike an attacked unit, a building out of range doesn't end the attack: the state holds until
// the target is dead or gone.
bool World::buildingAttackBuilding(Building& b) {
    const Building* target = building(b.targetSide, b.targetSlot);
    if (!target || target->state == UnitState::Dead) return false;
    int hx = 0, hy = 0;
    if (b.templ7 == 0 && isBuildingInRange(b, *target, hx, hy))
        buildingFireAt(b, hx * 32 + 16, hy * 32 + 16, b.targetSide, b.targetSlot, SlotKind::Building);
    return true;
}

// Runs one of three animations, in this order of precedence: being built, being sold, working.
static void animateBuilding(World& world, Building& b) {
    const auto& traits = world.templateOf(b);
    if (b.flags & building::BuildingUp) {
        // The same counter runs up while building and down while selling, three ticks to a frame.
        // With 20 build-up frames the building is finished when the counter reaches 60.
        ++b.sellCountdown;
        if (b.sellCountdown / 3 >= world.templates().buildUpFrames(traits.buildUpArt % 100))
            b.flags &= ~(building::BuildingUp | building::Selling);
    } else if (b.flags & building::Selling) {
        // A construction yard ends its sale at 60 instead of 1, leaving out the last part of the
        // countdown. SoldAtOnce is picked up by updateBuilding in the same tick.
        if (b.sellCountdown == 1 ||
            (b.sellCountdown == 60 && traits.buildingClass == buildingclass::ConstructionYard)) {
            b.state = UnitState::Dead;
            b.flags |= building::SoldAtOnce;
        } else {
            --b.sellCountdown;
        }
    } else if ((b.flags & building::HasWorkingArt) &&
               (b.flags & (building::Producing | building::WorksOnce)) &&
               b.health >= static_cast<int>(traits.maxHealth) / 2) {
        ++b.animTick;
        // With a working speed of 4 and 5 frames, one round takes 20 ticks. The lower limit of 1
        // avoids a division by zero.
        if (b.animTick / std::max<int>(traits.workingSpeed, 1) >=
            world.templates().workingFrames(traits.workingArt % 100)) {
            b.animTick = 0;
            if (b.flags & building::WorksOnce)
                b.flags &= ~(building::WorksOnce | building::Selling | building::BuildingUp);
        }
    }
}

// Hidden and cloaked units count as lost, and so do carried ones unless they are also airborne.
static bool buildingTargetLives(const World& world, const Building& b) {
    if (b.targetSide < 0 || b.targetSide > 7) return false;
    if (const Building* target = world.building(b.targetSide, b.targetSlot))
        return target->state != UnitState::Dead;
    const Unit* target = world.unit(b.targetSide, b.targetSlot);
    return target && target->state != UnitState::Dead && !(target->flags & (unit::Hidden | unit::Cloaked)) &&
           (target->flags & (unit::Carried | unit::Airborne)) != unit::Carried;
}

// Each emitter has one bit in smokeEmitters, and once it is cleared here the emitter stays silent
// for the rest of this smoke.
static void smokeBuilding(World& world, Building& b) {
    const auto& traits = world.templateOf(b);
    if (const auto* effects = world.rules.buildingEffects; effects && b.type < effects->size()) {
        const auto& emitters = (*effects)[b.type];
        for (int j = 0; j < std::min<int>(emitters.count, 8); ++j) {
            // Both draws for an emitter are made whether or not it smokes, so the random sequence
            // moves on by the same amount for all buildings of the type. The code then reads bits
            // of the seed directly.
            world.draw();
            const u32 jitter = world.seed >> 16 & 1;
            const u32 bit = 1u << j;
            if (emitters.period[j] != 0 && (world.ticks + jitter) % emitters.period[j] == 0 &&
                (b.smokeEmitters & bit))
                world.addExplosion(static_cast<int>(b.side), emitters.explosion[j],
                                   (b.x >> 16) + emitters.x[j],
                                   (b.y >> 16) + emitters.y[j] - world.buildingImageSize(b).height);
            world.draw();
            // In the last 50 steps of the timer an emitter goes out when seven seed bits are all
            // 0. Above half health it goes out at once.
            if (((world.seed & 0x7f0000) == 0 && b.smokeTimer < 50) ||
                b.health > static_cast<int>(traits.maxHealth) / 2)
                b.smokeEmitters &= ~bit;
        }
    }
    // The timer loses one every four ticks, so 50 steps last about 200 ticks. updateBuilding stops
    // calling when it reaches 0.
    if ((world.ticks & 3) == 0) --b.smokeTimer;
}

// Runs one tick of a building and returns false once it has come to its end. Animation goes first,
// because it can finish a sale that the checks below then handle. The target is checked before the
// state switch, so that no attack goes on against something lost.
bool World::updateBuilding(Building& b) {
    const auto& traits = templateOf(b);
    const int maxHealth = static_cast<int>(traits.maxHealth);
    const int side = static_cast<int>(b.side);
    animateBuilding(*this, b);
    if (b.templ7 != 0) --b.templ7;
    if (!buildingTargetLives(*this, b)) b.targetSlot = kNoSlot;

    // During a sale, the survivors come out when the countdown passes the template's
    // survivorsFrame. The flag is set here and used just below, in the same tick.
    if ((b.flags & building::Selling) && !(b.flags & building::SurvivorsReleased) &&
        b.sellCountdown / 3 == traits.survivorsFrame)
        b.flags |= building::ReleaseSurvivors;
    if ((b.flags & building::ReleaseSurvivors) && !(b.flags & building::SurvivorsReleased)) {
        releaseSurvivors(b);
        b.flags &= ~building::ReleaseSurvivors;
    }
    // A building partly on sand loses one point every 16 ticks until it is down to half: with a
    // maximum of 400 it stops at 200.
    if (b.health > maxHealth / 2 && (b.flags & building::PartlyOnSand) && (ticks & 15) == 0) --b.health;
    // RefundHalf makes this branch run once. The next tick reaches the Dead case with the flag
    // set, which skips the loss and the blast there.
    if ((b.flags & building::SoldAtOnce) && !(b.flags & building::RefundHalf)) {
        b.state = UnitState::Dead;
        b.flags |= building::RefundHalf;
        return true;
    }
    // Mixing in the slot spreads the work over eight ticks: slot 3 has its turn at ticks 3, 11 and
    // 19.
    const bool eighth = ((ticks ^ b.slot) & 7) == 0;
    if (eighth) {
        // This counts turns of eight ticks since the last hit and stops at 255 instead of wrapping
        // to 0.
        if (b.sinceHit != 255) ++b.sinceHit;
        if (b.flags & building::Hit) {
            b.sinceHit = 0;
            b.flags &= ~building::Hit;
        }
    }
    if (b.smokeTimer != 0 && traits.burns() && b.state != UnitState::Dead &&
        !(b.flags & (building::BuildingUp | building::Selling)))
        smokeBuilding(*this, b);

    switch (b.state) {
    case UnitState::Idle:
        // Without a target the search runs every eighth tick, since it is the costly part. With
        // one, the turret is served every tick.
        if (traits.primaryWeapon != -1 && (eighth || b.targetSlot != kNoSlot)) buildingAutoTarget(b);
        break;
    case UnitState::AttackUnit:
        if (!buildingAttackUnit(b)) b.state = UnitState::Idle;
        break;
    case UnitState::AttackBuilding:
        if (!buildingAttackBuilding(b)) b.state = UnitState::Idle;
        break;
    case UnitState::AttackTile:
        // The shot goes to the middle of the cell and names no target. The state stays, so the
        // building keeps shelling the cell.
        if (b.templ7 == 0 && canBuildingAttackTile(b, b.targetCellX, b.targetCellY, false))
            buildingFireAt(b, b.targetCellX * 32 + 16, b.targetCellY * 32 + 16, 255, -1, SlotKind::Free);
        break;
    case UnitState::Dead: {
        // Survivors come out at the tick where the timer stands at 25, so a timer that starts
        // lower releases none here. A timer of 0 ends the building in this same tick.
        if (!(b.flags & building::StaysWhenDestroyed) && b.deathTimer == 25) releaseSurvivors(b);
        if (b.deathTimer != 0) --b.deathTimer;
        if (b.deathTimer != 0) break;
        // The sale branch above sets RefundHalf, so this block runs for buildings that ended in
        // another way.
        if (!(b.flags & building::RefundHalf)) { // sold
            // For who plays the side later, too: the computer goes on for a partner who leaves.
            aiBuildingLost(b);
            const bool captured = b.flags & building::Hidden;
            if (!captured && traits.group == special(Special::BlastGroup) &&
                special(Special::BlastWeapon) != 255)
                damageTiles(b.x >> 16, b.y >> 16, 0, special(Special::BlastWeapon), side, kNoSlot, false);
        }
        // The primary passes on while b is still in the side's list, which is why reassignPrimary
        // has to skip b itself.
        reassignPrimary(sides[side], b);
        if (!(b.flags & building::StaysWhenDestroyed)) removeBuildingFromMap(b);
        return false;
    }
    default: break;
    }
    return true;
}

// Undoes the building's marks on the map. Both masks describe a 4 by 4 block with its first bit at
// the top left: bit 6 is column 2, row 1.
void World::removeBuildingFromMap(Building& b) {
    const auto& traits = templateOf(b);
    if (traits.group < 100) --sides[b.side].groupCount[traits.group];
    const int left = (b.x >> 16) / 32;
    const int top = ((b.y >> 16) - traits.pixelHeight) / 32;
    // With this template flag the cells lose the building's marks but don't become buildable or
    // passable again.
    const bool leavesGroundAlone = traits.flags & building::FullHealth;
    for (int bit = 0; bit < 16; ++bit) {
        Cell* cell = cellAt(left + bit % 4, top + bit / 4);
        if (!cell) continue;
        if (traits.placementMask >> bit & 1) {
            cell->flags &= ~cell::Wall;
            if (!leavesGroundAlone) cell->flags |= cell::Buildable;
        }
        if (traits.occupiedMask >> bit & 1) {
            cell->flags &= ~(cell::Building | cell::OwnVehiclesEnter);
            if (!leavesGroundAlone)
                cell->flags |= cell::VehiclesPass | cell::InfantryPasses | cell::Buildable;
            // The owner is cleared only if it is this building, so a cell that another has taken
            // over keeps its entry.
            if (cell->buildingSide == b.side && cell->buildingSlot == b.slot)
                cell->buildingSide = cell->buildingSlot = kNoSlot;
        }
        cellChanged(*cell);
    }
    if (traits.hasSkirt()) removeBuildingSkirt(left, top, static_cast<int>(b.type));
}

// For each primary entry that names b, takes the first other building of the same group, or leaves
// the entry empty. Entry 7 left empty is reported through starportLost.
void World::reassignPrimary(Side& s, const Building& b) {
    const u8 group = templateOf(b).group;
    for (int index = 0; index < 11; ++index) {
        if (s.primary[index] != static_cast<int>(b.slot)) continue;
        s.primary[index] = kNoSlot;
        for (int slot = s.first(SlotKind::Building); slot != -1; slot = s.next(slot)) {
            Building& other = s.buildings[slot];
            if (&other == &b || templateOf(other).group != group) continue;
            s.primary[index] = slot;
            other.flags |= building::Primary;
            break;
        }
        if (index == 7 && s.primary[index] == kNoSlot) starportLost(s);
    }
}

void World::placeBuildingSkirt(int x, int y, int type) {
    const Skirt skirt = skirtOf(buildingTemplate(type), x, y);
    for (int k = 0; k < skirt.width; ++k) {
        // The loop body is reached with widths 2 and 3 only, so two tables are enough. Each holds
        // the first tile of the two rows, and k steps along the row.
        const auto& tiles = skirt.width == 2 ? kYardTiles2 : kYardTiles3;
        for (int row = 0; row < 2; ++row) {
            const size_t index = static_cast<size_t>(width * (skirt.row + row) + skirt.column + k);
            if (index >= cells.size()) continue;
            // Tiles drawn on concrete lie at a fixed offset from the others. The concrete flag
            // itself is left alone, and removeBuildingSkirt relies on it to put the concrete back.
            const int onConcrete = cells[index].flags & cell::Concrete ? kYardOnConcrete : 0;
            cells[index].tile = static_cast<u16>(tiles[static_cast<size_t>(row)] + k + onConcrete);
        }
    }
}

void World::removeBuildingSkirt(int x, int y, int type) {
    const Skirt skirt = skirtOf(buildingTemplate(type), x, y);
    // The order of rows and columns decides which cell gets which random number, so swapping the
    // loops would change the ground.
    for (int row = skirt.row; row < skirt.row + 2; ++row)
        for (int k = 0; k < skirt.width; ++k) {
            const size_t index = static_cast<size_t>(width * row + skirt.column + k);
            const bool inside = index < cells.size();
            if (inside && (cells[index].flags & cell::Concrete)) {
                cells[index].tile = kConcreteTile;
                continue;
            }
            // Drawn for cells beyond the map too: the random sequence must not depend on its edges.
            const u16 tile = kSkirtDamagedConcrete[draw() & 7];
            if (inside) cells[index].tile = tile;
        }
}

} // namespace vyr::game
