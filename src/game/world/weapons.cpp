/*
 * Finds targets, picks between a shooter's two weapons, fires, and lets stealth units hide or show
 * themselves. Target searches walk a Spiral over map cells outward from the shooter, after a
 * coarse unitGrid test that ends hopeless searches early. The attack methods are meant to be
 * called again and again: a call moves the unit, waits for its reload or hands over to fireAt.
 * fireAt turns, uncloaks or shoots, one of these per call, and sets the reload that its callers
 * here test first. Distances are pixels, 32 to a cell, and are compared as squares.
 */
#include "game/world/world.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace vyr::game {
namespace {

constexpr u8 kCloakChange = 22; // ticks a cloak or uncloak takes

// A square spiral around a cell: left 1, down 1, right 2, up 2, left 3 ... in 8-bit cell numbers.
struct Spiral {
    u8 x, y;
    int direction = 0, leg = 1, left = 1;

    void step() {
        static constexpr std::array<int, 4> kDx{-1, 0, 1, 0}, kDy{0, 1, 0, -1}, kInc{0, 1, 0, 1};
        x = static_cast<u8>(x + kDx[direction]);
        y = static_cast<u8>(y + kDy[direction]);
        if (--left == 0) {
            leg += kInc[direction];
            left = leg;
            direction = (direction + 1) & 3;
        }
    }
};
// Legs of this length have seen every cell, since cell numbers have 8 bits. Ranges come from data files,
// which may name any number.
constexpr int kLongestLeg = 258;
// Ring r around the start is finished during the leg of length 2r + 1, and the searches stop when
// the leg reaches this bound. A range of 64 pixels, two cells, gives 64 / 16 + 2 = 6, so legs up
// to length 5 are walked, which completes ring 2.
constexpr int spiralBound(u32 range) {
    return static_cast<int>(std::min<u32>(range / 16 + 2, kLongestLeg));
}
// The range as a distance: comparisons use its lower 16 bits alone.
constexpr int boxReach(u32 range) {
    return static_cast<int>(std::min<u32>(range, 0xffff));
}

// The first factor is widened before multiplying, because 65535 * 65535 does not fit an int. A
// range of 65536 counts as 0 here.
i64 square16(u32 range) {
    return static_cast<i64>(static_cast<u16>(range)) * static_cast<u16>(range);
}

Spiral spiralAround(const EnemySearch& search) {
    return {static_cast<u8>(search.x / 32), static_cast<u8>(search.y / 32)};
}
// Measures from the exact start of the search to the centre of the cell, not to whatever stands on
// it.
bool inRange(const EnemySearch& search, int x, int y, u32 range) {
    return distance2(static_cast<u16>(search.x), static_cast<u16>(search.y), x * 32 + 16, y * 32 + 16) <=
           square16(range);
}

// What a shooter with these two weapons reaches; none without a weapon for the kind of target.
struct Reach {
    u32 first = 0, second = 0;
    bool firstAntiAir = false, secondAntiAir = false;

    Reach(const World& world, int weapon1, int weapon2) {
        if (weapon1 >= 0) {
            first = world.weaponTemplate(weapon1).range;
            firstAntiAir = world.weaponTemplate(weapon1).antiAir;
        }
        if (weapon2 >= 0) {
            second = world.weaponTemplate(weapon2).range;
            secondAntiAir = world.weaponTemplate(weapon2).antiAir;
        }
    }
    u32 ground() const { return std::max(first, second); }
    // Counts the ranges of anti-air weapons alone. With a primary of range 200 that cannot shoot
    // at aircraft and an anti-air secondary of range 120, the result is 120, while ground() gives
    // 200.
    std::optional<u32> air() const {
        if (firstAntiAir && secondAntiAir) return ground();
        if (firstAntiAir) return first;
        if (secondAntiAir) return second;
        return std::nullopt;
    }
};

// Without a primary weapon there is no reach at all, even if a secondary exists.
std::optional<u32> reachOf(const World& world, int weapon1, int weapon2, bool air) {
    if (weapon1 < 0) return std::nullopt;
    const Reach reach(world, weapon1, weapon2);
    return air ? reach.air() : reach.ground();
}

// Measures between the upper left corners of both cells, which equals the distance between their
// centres. A target 3 columns and 4 rows away is 96 and 128 pixels off, so a range of 160 just
// reaches it.
bool unitReaches(const Unit& unit, int x, int y, u32 range) {
    return distance2(static_cast<u16>(unit.cellX * 32), static_cast<u16>(unit.cellY * 32), (x & 0xff) * 32,
                     (y & 0xff) * 32) <= square16(range);
}

// Rounds a heading to the nearest of 32 facings. One facing spans 2048 heading units and the 64
// adds half a facing: 1000 becomes 62 + 64 = 126 and facing 0, 1024 becomes 128 and facing 1. The
// mask turns a rounded-up 32 back into 0.
int turretFacingTo(int fromX, int fromY, int toX, int toY) {
    return ((headingOf(toX - fromX, toY - fromY) >> 4) + 64) >> 7 & 31;
}

// The Cloaked flag goes at once, while the timer keeps counting the change. A running timer with
// the flag set thus means cloaking, without it uncloaking.
void startUncloaking(Unit& unit) {
    unit.cloakTimer = kCloakChange;
    unit.flags &= ~unit::Cloaked;
}

} // namespace

static u32 hostileMask(const World& world, int side);
static void enterBuilding(World& world, Unit& unit, Building& target, int x, int y);

// Percentage of damage a weapon does to an armour class. Without a warhead table all weapons count
// in full, so newBestBullet then compares plain damage; numbers beyond the table's 12 armours or
// 30 warheads give 0.
int World::warheadVersus(int weapon, int armour) const {
    if (!rules.warheads) return 100;
    const int warhead = weaponTemplate(weapon).warhead;
    return armour > 11 || warhead > 29 ? 0 : rules.warheads->warheads[warhead].versus[armour];
}

// Unlike warheadVersus, this falls back to 0 when there is no table.
int World::warheadRadius(int weapon) const {
    const int warhead = weaponTemplate(weapon).warhead;
    return !rules.warheads || warhead > 29 ? 0 : rules.warheads->warheads[warhead].value1;
}

// Frame sizes lie in one flat list, 32 to an art: art 2, frame 5 is entry 69. An entry with both
// sides 0 counts as absent, and the size of the whole art takes its place, or an empty size if the
// art is unknown too.
ArtSize World::buildingFrameSize(int art, int frame) const {
    if (!rules.buildingSizes || art < 0) return {};
    const auto& [arts, frames] = *rules.buildingSizes;
    const std::size_t index = static_cast<std::size_t>(art) * 32 + static_cast<std::size_t>(frame);
    if (frame >= 0 && index < frames.size() && (frames[index].height || frames[index].width))
        return frames[index];
    return static_cast<std::size_t>(art) < arts.size() ? arts[art] : ArtSize{};
}

// Uses the art's first frame. If that has no size, the template's pixel size stands in, but the
// offset that was found is kept.
ArtSize World::buildingImageSize(const Building& building) const {
    const formats::BuildingTemplate& traits = templateOf(building);
    const ArtSize size = buildingFrameSize(traits.imageArt, 0);
    if (size.height || size.width) return size;
    return {traits.pixelHeight, traits.pixelWidth, size.offset, 0};
}

// The mask describes a 4 by 4 block, row by row from the upper left: bit 6 is column left + 2, row
// top + 1. A building's y is its lower edge, so its height is taken off to get the top row. At
// equal distance the lower bit wins, and an empty mask yields the upper left cell.
void World::closestBuildingTile(int x, int y, const Building& building, int& cx, int& cy) const {
    const formats::BuildingTemplate& traits = templateOf(building);
    const int left = (pixelOf(building.x) + 16) / 32,
              top = (pixelOf(building.y) - traits.pixelHeight + 16) / 32;
    cx = left;
    cy = top;
    int best = INT32_MAX;
    for (int bit = 0; bit < 16; ++bit) {
        if (!(traits.occupiedMask >> bit & 1)) continue;
        const int column = left + bit % 4, row = top + bit / 4;
        const int distance = (column - x) * (column - x) + (row - y) * (row - y);
        if (distance >= best) continue;
        best = distance;
        cx = column;
        cy = row;
    }
}

// Counts columns plus rows and returns that count. It differs from closestBuildingTile in another
// way: the corner is not rounded to the nearest cell by adding 16. With an empty mask the result
// stays 2048 and cx, cy name the upper left cell.
int World::closestBuildingTileManhattan(const Building& building, int x, int y, int& cx, int& cy) const {
    const formats::BuildingTemplate& traits = templateOf(building);
    const int left = pixelOf(building.x) / 32, top = (pixelOf(building.y) - traits.pixelHeight) / 32;
    cx = left;
    cy = top;
    int best = 2048;
    for (int bit = 0; bit < 16; ++bit) {
        if (!(traits.occupiedMask >> bit & 1)) continue;
        const int column = left + bit % 4, row = top + bit / 4;
        const int distance = std::abs(x - column) + std::abs(y - row);
        if (distance >= best) continue;
        best = distance;
        cx = column;
        cy = row;
    }
    return best;
}

bool World::canUnitAttackTile(const Unit& unit, int x, int y, bool air) const {
    const formats::UnitTemplate& traits = templateOf(unit);
    const auto range = reachOf(*this, traits.primaryWeapon, traits.secondaryWeapon, air);
    return range && unitReaches(unit, x, y, *range);
}

// A building shoots from the centre of its upper left cell, whatever its size, so a large one
// reaches less far beyond its right and lower sides.
bool World::canBuildingAttackTile(const Building& building, int x, int y, bool air) const {
    const formats::BuildingTemplate& traits = templateOf(building);
    const auto range = reachOf(*this, traits.primaryWeapon, traits.secondaryWeapon, air);
    return range && distance2(static_cast<u16>(pixelOf(building.x) + 16),
                              static_cast<u16>(pixelOf(building.y) - traits.pixelHeight + 16),
                              (x & 0xff) * 32 + 16, (y & 0xff) * 32 + 16) <= square16(*range);
}

// cx and cy receive the target's closest tile even when the answer is false.
bool World::isBuildingInRange(const Building& shooter, const Building& target, int& cx, int& cy) const {
    const int x = (pixelOf(shooter.x) + 16) / 32;
    const int y = (pixelOf(shooter.y) - templateOf(shooter).pixelHeight + 16) / 32;
    closestBuildingTile(x, y, target, cx, cy);
    return canBuildingAttackTile(shooter, cx, cy, false);
}

// A moving unit can hold two cells; the next one is looked at only while the unit has claimed it.
bool World::unitTileOccupiedByBuilding(const Unit& unit) const {
    const auto built = [this](int x, int y) {
        const Cell* cell = cellAt(x, y);
        return cell && cell->flags & cell::Building;
    };
    return built(unit.cellX, unit.cellY) ||
           (unit.flags & unit::HoldsNextCell && built(unit.nextCellX, unit.nextCellY));
}

// The three sorts of enemies: whoever of them is on a cell within range, or null.
static const Unit* enemyOnGround(const World& world, const EnemySearch& search, u32 range, int x, int y) {
    // The cell's flags already tell whether a unit is there and whose it is, so the unit lookup is
    // done just for cells that can give a result.
    const u32 flags = world.cells[world.cellIndex(x, y)].flags;
    if (!(flags & cell::Units) || !world.hostile(search.side, static_cast<int>(flags & cell::Side)) ||
        !inRange(search, x, y, range))
        return nullptr;
    int owner = 0, slot = 0;
    const Unit* unit = world.getUnitOnTile(x * 32 + 16, y * 32 + 16, owner, slot, !search.seeCloaked);
    return unit && unit->state != UnitState::Dead ? unit : nullptr;
}

static const Unit* enemyInTheAir(const World& world, const EnemySearch& search, u32 range, int x, int y) {
    const u32 flags = world.cells[world.cellIndex(x, y)].flags;
    if (!(flags & cell::Aircraft) || !inRange(search, x, y, range)) return nullptr;
    // Frigates are passed over by this search although they fly.
    const u32 frigate = static_cast<u32>(world.special(Special::FrigateType));
    for (const Side& other : world.sides) {
        if (!world.hostile(search.side, other.index)) continue;
        for (const Unit& unit : liveUnits(other)) {
            // Column and row are matched separately. An aircraft flying from (3, 4) to (4, 5) is
            // therefore also found on (3, 5) and (4, 4), the two cells it passes between.
            if (unit.flags & unit::Airborne && unit.type != frigate &&
                (unit.cellX == x || unit.nextCellX == x) && (unit.cellY == y || unit.nextCellY == y))
                return &unit;
        }
    }
    return nullptr;
}

// Hostility is not asked: a wandering worm of any side counts, even of the searcher's own. Cloaked
// worms are left out whatever search.seeCloaked says.
static const Unit* wanderingWorm(const World& world, const EnemySearch& search, u32 range, int x, int y) {
    const u32 flags = world.cells[world.cellIndex(x, y)].flags;
    if (!(flags & cell::Worm) || !inRange(search, x, y, range)) return nullptr;
    for (const Side& other : world.sides) {
        for (const Unit& unit : liveUnits(other)) {
            if (unit.state == UnitState::WormWandering && !(unit.flags & unit::Cloaked) && unit.cellX == x &&
                unit.cellY == y)
                return &unit;
        }
    }
    return nullptr;
}

// Goes through the cells around the start ring by ring. The start itself is left out.
template<auto enemyOn> static const Unit* nearest(const World& world, const EnemySearch& search, u32 range) {
    const int bound = spiralBound(range);
    Spiral spiral = spiralAround(search);
    do {
        spiral.step();
        if (!world.onMap(spiral.x, spiral.y)) continue;
        if (const Unit* enemy = enemyOn(world, search, range, spiral.x, spiral.y)) return enemy;
    } while (spiral.leg < bound);
    return nullptr;
}

// Kinds of enemies are tried in a fixed order: ground units, then aircraft, then worms. A ground
// unit at the edge of the range thus beats an aircraft close by. A nonzero search.range replaces
// the weapons' reach and restricts the search to ground units.
std::optional<FoundEnemy> World::findNearestEnemy(const EnemySearch& search) const {
    if (search.weapon1 < 0) return std::nullopt;
    const Reach reach(*this, search.weapon1, search.weapon2);
    const bool groundOnly = search.range != 0;
    const u32 groundRange = groundOnly ? search.range : reach.ground();

    if (unitGrid.ready()) {
        // The box takes the larger of both ranges, since the later searches may use the weapons'
        // full reach. The extra 16 pixels are half a cell, because ranges are measured to cell
        // centres while a unit may stand off centre.
        const int box = boxReach(std::max(groundRange, reach.ground())) + 16;
        u32 enemies = hostileMask(*this, search.side);
        if (search.worms && enemies == 0) enemies = 0xff; // a worm is everybody's
        if (!unitGrid.unitsNear(sides, enemies, search.x - box, search.y - box, search.x + box,
                                search.y + box))
            return std::nullopt;
    }

    const Unit* enemy = nearest<enemyOnGround>(*this, search, groundRange);
    if (!enemy && !groundOnly && search.aircraft && (reach.firstAntiAir || reach.secondAntiAir)) {
        const u32 airRange = reach.secondAntiAir ? reach.ground() : reach.first;
        enemy = nearest<enemyInTheAir>(*this, search, airRange);
    }
    if (!enemy && !groundOnly && search.worms) enemy = nearest<wanderingWorm>(*this, search, reach.ground());
    if (!enemy) return std::nullopt;
    // Positions are fixed-point numbers with 16 fraction bits; callers get whole pixels.
    return FoundEnemy{.x = enemy->x / 65536,
                      .y = enemy->y / 65536,
                      .side = static_cast<int>(enemy->side),
                      .slot = static_cast<int>(enemy->slot)};
}

// Unlike the search for units, this looks at the start cell too, since the loop tests before it
// steps. The point returned is the centre of the building cell that was found first, not the
// centre of the building.
std::optional<FoundEnemy> World::findNearestEnemyBuilding(const EnemySearch& search) const {
    if (search.weapon1 < 0) return std::nullopt;
    const u32 range = Reach(*this, search.weapon1, search.weapon2).ground();
    if (unitGrid.ready()) {
        const int box = boxReach(range) + 64;
        if (!unitGrid.buildingsNear(hostileMask(*this, search.side), search.x - box, search.y - box,
                                    search.x + box, search.y + box))
            return std::nullopt;
    }

    const int bound = spiralBound(range);
    for (Spiral spiral = spiralAround(search); spiral.leg < bound; spiral.step()) {
        const int x = spiral.x, y = spiral.y;
        const Cell* cell = cellAt(x, y);
        if (!cell || !(cell->flags & cell::Building) ||
            !hostile(search.side, static_cast<int>(cell->flags & cell::Side)) ||
            !inRange(search, x, y, range))
            continue;
        int owner = 0, slot = 0;
        const Building* building = buildingAt(x, y, owner, slot);
        // A cell flagged as building where no building is found is treated like a wall. Walls
        // count in neither mode, so a result comes with the owner and slot of a real building.
        const int buildingClass = building ? classOf(*building) : buildingclass::Wall;
        const bool counts = search.turretsOnly ? buildingClass == buildingclass::Turret
                                               : buildingClass != buildingclass::Wall;
        if (counts) return FoundEnemy{.x = x * 32 + 16, .y = y * 32 + 16, .side = owner, .slot = slot};
    }
    return std::nullopt;
}

// The sides, a bit each, that `side` fights.
static u32 hostileMask(const World& world, int side) {
    u32 mask = 0;
    for (int other = 0; other < kSides; ++other)
        mask |= static_cast<u32>(world.hostile(side, other)) << other;
    return mask;
}

// distance is the square of the distance in pixels, as fireAt passes it. weapon1 must exist;
// weapon2 may be negative. Against something airborne the anti-air weapon is taken, the primary
// first, and neither range nor damage matters. Without a valid target the armour is 0.
int World::newBestBullet(int weapon1, int weapon2, u32 distance, int targetSide, int targetSlot,
                         SlotKind targetKind) const {
    int armour = 0;
    if (targetSide >= 0 && targetSide < kSides && targetSlot >= 0 &&
        static_cast<std::size_t>(targetSlot) < sides[targetSide].links.size() && targetSlot != kNoSlot) {
        if (targetKind == SlotKind::Building) {
            const u32 type = sides[targetSide].buildings[targetSlot].type;
            armour = type < kBuildingTypes ? buildingTemplate(static_cast<int>(type)).armour : 0;
        } else if (targetKind == SlotKind::Unit) {
            const Unit& target = sides[targetSide].units[targetSlot];
            if (target.flags & unit::Airborne) {
                if (weapon2 < 0 || weaponTemplate(weapon1).antiAir) return weapon1;
                return weaponTemplate(weapon2).antiAir ? weapon2 : weapon1;
            }
            armour = templateOf(target).armour;
        }
    }
    if (weapon2 < 0) return weapon1;

    const formats::WeaponTemplate &first = weaponTemplate(weapon1), &second = weaponTemplate(weapon2);
    // If the target is beyond the shorter range, the weapon with the longer range is taken
    // regardless of damage. With ranges 64 and 160 and a target 100 pixels away, 10000 exceeds
    // 4096, so the second weapon fires.
    const auto beyond = [distance](u32 range) { return distance > range * range; };
    if (first.range < second.range) {
        if (beyond(first.range)) return weapon2;
    } else if (beyond(second.range)) {
        return weapon1;
    }
    // Within both ranges the expected damage decides. Damage 50 at 60 percent and damage 30 at 100
    // percent both make 3000, and a tie goes to the second weapon.
    const u32 firstEffect = static_cast<u32>(warheadVersus(weapon1, armour)) * static_cast<u32>(first.damage);
    const u32 secondEffect =
        static_cast<u32>(warheadVersus(weapon2, armour)) * static_cast<u32>(second.damage);
    return secondEffect >= firstEffect ? weapon2 : weapon1;
}

// A call may end without a shot: while the barrel points elsewhere it just turns, and a hidden
// stealth unit first uncloaks. Callers therefore repeat the call until reload is set. The reload
// is not tested here, so whoever calls must do it. A target exactly at the shooter's own position
// is ignored, as is a unit without a primary weapon.
void World::fireAt(Unit& unit, int targetX, int targetY, int targetSide, int targetSlot,
                   SlotKind targetKind) {
    const formats::UnitTemplate& traits = templateOf(unit);
    const int px = pixelOf(unit.x), py = pixelOf(unit.y);
    if (traits.primaryWeapon < 0 || (static_cast<u16>(px) == targetX && static_cast<u16>(py) == targetY))
        return;

    const int facing = turretFacingTo(px, py, targetX, targetY);
    if (facing != (traits.hasTurret ? unit.turretFacing : unit.facing)) {
        if (traits.hasTurret) {
            rotateTurret(unit, facing);
            // A locked turret cannot aim apart from the body, so the body turns along, and its
            // waiting time is cleared to let it start now.
            if (unit.flags & unit::TurretLocked) {
                unit.bodyTurnWait = 0;
                rotateBody(unit, facing);
            }
        } else {
            rotateBody(unit, facing);
        }
        return;
    }
    if (unitIsHiddenStealth(unit)) {
        unitDecloak(unit);
        return;
    }

    const int barrel = traits.turretArt != -1 ? unit.turretFacing : unit.facing;
    const int side = static_cast<int>(unit.side);
    // The flash shows the frame for the barrel's facing. A negative result means there is no
    // explosion entry to adjust.
    if (traits.muzzleFlash != -1) {
        const int flash = addExplosion(side, traits.muzzleFlash, px, py, 0, 0, 0, 0, 0);
        if (flash >= 0) sides[side].explosions[flash].frame = barrel;
    }
    const int offset = barrel * 512 + traits.muzzleOffset * 32;
    const int muzzleX = px + sinTableFlat(offset) / 65536, muzzleY = py - cosTableFlat(offset) / 65536;
    // The distance counts from the muzzle, not from the unit's centre, so weapon choice and
    // scatter can differ slightly from the range test that let the unit fire.
    const double dx = static_cast<u16>(muzzleX) - targetX, dy = static_cast<u16>(muzzleY) - targetY;
    const u32 distance = static_cast<u16>(toInt(std::sqrt(dx * dx + dy * dy)));
    const int weapon = newBestBullet(traits.primaryWeapon, traits.secondaryWeapon, distance * distance,
                                     targetSide, targetSlot, targetKind);
    // updateStealth reads this counter to keep a unit visible for a while after a shot.
    unit.sinceFired = 0;

    // Scatter grows with distance. At 160 pixels spread is 5 and each coordinate shifts by draw()
    // % 40 - 20: a remainder of 0 gives -20, one of 39 gives 19. Below 32 pixels spread would be 0
    // and the remainder would divide by zero, so the shot goes exactly where it was aimed.
    if (distance >= 32) {
        const int spread = static_cast<int>(distance / 32);
        // A point beyond the left or top edge would wrap round to the far side of the map.
        targetX = std::max(targetX + draw() % (8 * spread) - 4 * spread, 0);
        targetY = std::max(targetY + draw() % (8 * spread) - 4 * spread, 0);
    }
    playSound(weaponTemplate(weapon).sound, muzzleX >> 5, muzzleY >> 5);

    // Whoever is shot at sees who shoots.
    if (targetSide >= 0 && targetSide < kSides && isHuman(targetSide)) {
        const int x = unit.nextCellX, y = unit.nextCellY;
        // The shooter's next cell is uncovered for the player under fire, and the shroud is
        // updated two cells around it. The map test comes first because the cell is used as an
        // index.
        if (const ShroudRef seen = shroudRef(targetSide); seen && onMap(x, y)) {
            seen[static_cast<int>(cellIndex(x, y))] = 0;
            updateShroudInRegionOf(targetSide, x - 2, y - 2, x + 2, y + 2);
        }
    }
    // The bullet is tied to a target only if that is a unit. For buildings and bare ground it gets
    // just the point to fly to.
    const bool atUnit = targetKind == SlotKind::Unit;
    addBullet(side, weapon, 0, static_cast<int>(unit.slot), static_cast<u16>(muzzleX),
              static_cast<u16>(muzzleY), static_cast<u16>(targetX), static_cast<u16>(targetY),
              atUnit ? targetSlot : kNoSlot, atUnit ? targetSide : -1);
    unit.flags |= unit::Fired;
    unit.reload = traits.reloadDelay;
    if (traits.isInfantry) setInfantryAnim(unit, 2);
}

// Returns true when the unit is occupied with a target or still reloading, false when nothing is
// there to shoot at. The target it already has is tried first, and a new one is searched only if
// that is out of reach or gone. For such a known target it is enough that the side differs;
// hostility is not asked again.
bool World::unitAutoTarget(Unit& unit) {
    if (unit.reload) return true;
    const formats::UnitTemplate& traits = templateOf(unit);
    const int weapon1 = traits.primaryWeapon, weapon2 = traits.secondaryWeapon;
    if (weapon1 < 0 && weapon2 < 0) return false;

    const int targetSide = static_cast<int>(unit.targetSide), targetSlot = static_cast<int>(unit.targetSlot);
    if (targetSlot != kNoSlot && targetSide < kSides && targetSide != static_cast<int>(unit.side)) {
        if (const Building* target = building(targetSide, targetSlot);
            target && classOf(*target) == buildingclass::Turret) {
            int cx = 0, cy = 0;
            closestBuildingTile(unit.cellX, unit.cellY, *target, cx, cy);
            if (canUnitAttackTile(unit, cx, cy, false)) {
                fireAt(unit, cx * 32 + 16, cy * 32 + 16, targetSide, targetSlot, SlotKind::Building);
                return true;
            }
        } else if (const Unit* enemy = this->unit(targetSide, targetSlot); enemy && weapon1 >= 0) {
            const int x = static_cast<i16>(pixelOf(enemy->x)) / 32,
                      y = static_cast<i16>(pixelOf(enemy->y)) / 32;
            if (unitReaches(unit, x, y, Reach(*this, weapon1, weapon2).ground())) {
                fireAt(unit, pixelOf(enemy->x), pixelOf(enemy->y), targetSide, targetSlot, SlotKind::Unit);
                return true;
            }
        }
    }

    // Whoever was sent against somebody shoots at others while it waits, but does not forget him.
    const auto aimAt = [&](const FoundEnemy& enemy) {
        if (attacksObject(unit)) return;
        unit.targetSide = static_cast<u32>(enemy.side);
        unit.targetSlot = static_cast<u32>(enemy.slot);
    };
    // The search starts at the centre of the unit's cell. turretsOnly matters for the second
    // search alone: left to itself, a unit shoots at turrets but not at other buildings, and at
    // those only if no enemy unit was found.
    const EnemySearch search{.x = unit.cellX * 32 + 16,
                             .y = unit.cellY * 32 + 16,
                             .side = static_cast<int>(unit.side),
                             .weapon1 = weapon1,
                             .weapon2 = weapon2,
                             .aircraft = true,
                             .worms = true,
                             .turretsOnly = true};
    if (const auto found = findNearestEnemy(search)) {
        aimAt(*found);
        const Unit* enemy = this->unit(found->side, found->slot);
        if (!enemy) return true;
        // A worm under somebody's feet is left alone.
        int standingSide = 0, standingSlot = 0;
        if (kindOf(*enemy) == kind::Worm &&
            getUnitOnTile(found->x, found->y, standingSide, standingSlot, false))
            return true;
        fireAt(unit, found->x, found->y, found->side, found->slot, SlotKind::Unit);
        return true;
    }
    if (const auto found = findNearestEnemyBuilding(search)) {
        aimAt(*found);
        fireAt(unit, found->x, found->y, found->side, found->slot, SlotKind::Building);
        return true;
    }
    return false;
}

// Returns false once the order is over: the target is dead, missing or off the map, and the unit
// stands still. In the middle of a step it first finishes that, so that it does not stop between
// two cells.
bool World::attackUnit(Unit& unit) {
    const int targetSide = static_cast<int>(unit.targetSide), targetSlot = static_cast<int>(unit.targetSlot);
    const Unit* target = targetSlot == kNoSlot ? nullptr : this->unit(targetSide, targetSlot);
    if (!target || target->state == UnitState::Dead || !onMap(target->nextCellX, target->nextCellY)) {
        if (!unit.stepsLeft) return false;
        moveUnit(unit); // finish the step
        return true;
    }
    if (!unit.stepsLeft && canUnitAttackTile(unit, target->cellX, target->cellY, false)) {
        if (unit.reload) return true;
        // Making its own cell the destination ends the pursuit; otherwise the unit would still
        // have the target's old cell as its goal.
        unit.destX = unit.cellX;
        unit.destY = unit.cellY;
        fireAt(unit, pixelOf(target->x), pixelOf(target->y), targetSide, targetSlot, SlotKind::Unit);
        return true;
    }
    // The pursuit heads for the cell the target is entering, and the goal is renewed on each call
    // that gets here, so it follows a moving target.
    unit.destX = target->nextCellX;
    unit.destY = target->nextCellY;
    moveUnit(unit);
    return true;
}

// Works like attackUnit, with the closest occupied tile as the aim. Capturers and saboteurs branch
// off before any range is asked, since they have to go inside. Other units without a primary
// weapon just walk up to the building.
bool World::attackBuilding(Unit& unit) {
    const int targetSide = static_cast<int>(unit.targetSide), targetSlot = static_cast<int>(unit.targetSlot);
    Building* target = targetSlot == kNoSlot ? nullptr : building(targetSide, targetSlot);
    if (!target || target->state == UnitState::Dead) {
        if (!unit.stepsLeft) return false;
        moveUnit(unit);
        return true;
    }
    const formats::UnitTemplate& traits = templateOf(unit);
    const int x = pixelOf(unit.x) >> 5, y = pixelOf(unit.y) >> 5;
    if (traits.kind == kind::Capturer || traits.kind == kind::Saboteur) {
        enterBuilding(*this, unit, *target, x, y);
        return true;
    }
    int cx = 0, cy = 0;
    closestBuildingTile(x, y, *target, cx, cy);
    const auto range = reachOf(*this, traits.primaryWeapon, traits.secondaryWeapon, false);
    if (!range || unit.stepsLeft || !unitReaches(unit, cx, cy, *range)) {
        unit.destX = cx;
        unit.destY = cy;
        moveUnit(unit);
        return true;
    }
    if (unit.reload) return true;
    unit.destX = unit.nextCellX;
    unit.destY = unit.nextCellY;
    fireAt(unit, cx * 32 + 16, cy * 32 + 16, targetSide, targetSlot, SlotKind::Building);
    return true;
}

// Capturing and sabotaging infantry walk up to the building and into it.
static void enterBuilding(World& world, Unit& unit, Building& target, int x, int y) {
    const formats::BuildingTemplate& traits = world.templateOf(target);
    const int left = static_cast<i16>(pixelOf(target.x)) / 32;
    const int top = static_cast<i16>(pixelOf(target.y) - traits.pixelHeight) / 32;
    // Takes the first occupied tile, in mask order, that is at most one cell away in both
    // directions, diagonals included. entryX stays -1 if there is none, and then, or during a
    // step, the unit keeps walking towards the closest tile.
    int entryX = -1, entryY = -1;
    for (int bit = 0; bit < 16 && entryX < 0; ++bit) {
        const int column = left + bit % 4, row = top + bit / 4;
        if (!(traits.occupiedMask >> bit & 1) || std::abs(y - row) > 1 || std::abs(x - column) > 1) continue;
        entryX = column;
        entryY = row;
    }
    if (entryX < 0 || unit.stepsLeft) {
        world.closestBuildingTile(x, y, target, unit.destX, unit.destY);
        world.moveUnit(unit);
        return;
    }
    const u32 allowed =
        world.kindOf(unit) == kind::Capturer ? building::MayBeCaptured : building::MayBeSabotaged;
    // InfiltratorEntering lets one infiltrator in at a time: a second one arriving meanwhile goes
    // idle, as it does if the building is being sold or lacks the flag for its kind.
    if (target.flags & (building::Selling | building::SoldAtOnce | building::InfiltratorEntering) ||
        !(target.flags & allowed)) {
        world.unitAdjustState(unit, UnitState::Idle);
        return;
    }
    // From here on the unit gives up its cells and is marked Gone, and the building is marked as
    // being entered. These belong together: the mark on the building is what turns others away in
    // the test above.
    world.leaveCells(unit);
    unit.destX = entryX;
    unit.destY = entryY;
    world.unitAdjustState(unit, UnitState::Infiltrating);
    unit.flags |= unit::Gone;
    target.flags |= building::InfiltratorEntering;
    world.unitDecloak(unit);
}

// The destination doubles as the target, so there is no target object. Returns false if the unit
// stands on the very cell it should shoot at, because it cannot aim there.
bool World::attackTile(Unit& unit) {
    const formats::UnitTemplate& traits = templateOf(unit);
    const auto range = reachOf(*this, traits.primaryWeapon, traits.secondaryWeapon, false);
    if (unit.stepsLeft || !range || !unitReaches(unit, unit.destX, unit.destY, *range)) {
        // moveUnit may replace the destination by an intermediate one. It is put back while the
        // order still stands; if moveUnit changed the state, the new destination is left alone.
        const PathPoint target{unit.destX, unit.destY};
        moveUnit(unit);
        // Where the way ends for now, its order does not.
        if (unit.state == UnitState::AttackTile) {
            unit.destX = target.x;
            unit.destY = target.y;
        }
        return true;
    }
    if (unit.reload) return true;
    if (unit.cellX == unit.destX && unit.cellY == unit.destY) return false;
    // Side 255 and kNoSlot stand for no target object: newBestBullet then reckons with armour 0,
    // and no player's shroud is lifted.
    fireAt(unit, unit.destX * 32 + 16, unit.destY * 32 + 16, 255, kNoSlot, SlotKind::Free);
    return true;
}

// Works on a completely cloaked unit alone. While a change is still running it does nothing and
// returns false, so repeated calls do not restart the timer.
bool World::unitDecloak(Unit& unit) {
    if (!(unit.flags & unit::Cloaked) || unit.cloakTimer) return false;
    startUncloaking(unit);
    return true;
}

bool World::unitCloak(Unit& unit) {
    if (!(unit.flags & unit::CanCloak)) return false;
    // Cloaking in the middle of an uncloak takes up from where that had got to: with 15 of 22
    // ticks left, 7 have passed, so 22 - 15 = 7 ticks lead back. With the timer at 0 the full 22
    // are needed.
    unit.cloakTimer = static_cast<u8>(kCloakChange - unit.cloakTimer);
    unit.flags |= unit::Cloaked;
    return true;
}

// Infantry and armed buildings of any other side, friend or foe, give a stealth unit away.
bool World::enemyNearStealth(int centreX, int centreY, int side, int radius) const {
    for (int y = std::max(centreY - radius, 0); y <= std::min(centreY + radius, height - 2); ++y) {
        for (int x = std::max(centreX - radius, 0); x <= std::min(centreX + radius, width - 2); ++x) {
            const u32 flags = cells[cellIndex(x, y)].flags;
            if (static_cast<int>(flags & cell::Side) == side) continue;
            if (flags & cell::Infantry) return true;
            if (!(flags & cell::Wall)) continue;
            int owner = 0, slot = 0;
            const Building* building = buildingAt(x, y, owner, slot);
            if (building && templateOf(*building).primaryWeapon != -1) return true;
        }
    }
    return false;
}

// Runs the timer and decides about hiding once it has reached 0. A unit that has lost CanCloak
// keeps counting down a change already begun, and its Cloaked flag is cleared on a later call.
void World::updateStealth(Unit& unit) {
    if (!(unit.flags & unit::CanCloak) && unit.cloakTimer == 0) {
        unit.flags &= ~(unit::Cloaked | unit::CanCloak);
        return;
    }
    const int side = static_cast<int>(unit.side);
    // A unit that vanishes from the view of the side being watched must not stay selected there.
    // viewSide takes precedence; a negative one means the local side.
    if (unit.flags & unit::Cloaked && side != (viewSide >= 0 ? viewSide : localSide)) unit.selected = false;
    if (unit.cloakTimer && --unit.cloakTimer) return;

    const bool busy = unit.state == UnitState::Selfdestruct || unit.state == UnitState::Thumper;
    // Starts as true so that a unit which has just been forced to uncloak returns below instead of
    // cloaking again in the same call.
    bool near = true;
    if (unit.flags & unit::Cloaked && (unit.sinceHit < 5 || busy)) {
        startUncloaking(unit);
    } else {
        near = enemyNearStealth(unit.cellX, unit.cellY, side, 1);
        if (near) unitDecloak(unit);
    }
    const formats::UnitTemplate& traits = templateOf(unit);
    // The third is a whole number: with a maximum of 100 the limit is 33, so a hidden unit at 32
    // is revealed and one at 33 is not.
    if (static_cast<u32>(unit.health) < traits.maxHealth / 3 && unitIsHiddenStealth(unit)) {
        unitDecloak(unit);
        return;
    }
    if (near || unit.flags & unit::Cloaked) return;
    const bool waiting = unit.state == UnitState::AwaitingAirlift || unit.state == UnitState::Carried;
    // Hiding needs calm: no recent hit, no telltale state, no airlift and some time since the last
    // shot. A reloadDelay of 80 gives 80 / 8 + 1 = 11, so sinceFired must be at least 12.
    if (unit.sinceHit >= 5 && !busy && !waiting &&
        unit.sinceFired > static_cast<u8>(traits.reloadDelay / 8 + 1)) {
        unitCloak(unit);
    }
}

} // namespace vyr::game
