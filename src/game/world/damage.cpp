/*
 * Turns an explosion at a map pixel into harm for units, buildings and the ground, and carries out
 * the deaths that follow. damageTiles collects what lies in reach and passes each target, with one
 * shared description of the blast, to the routine for buildings or the one for units, which lower
 * health, note the attacker and keep the tallies. Lethal hits go on to destroyBuilding or
 * destroyUnit. A dying unit may set off damageTiles again, so the list of targets is used as a
 * stack, and a unit must be marked dead before its own blast. Fallen buildings can also release
 * infantry inside their footprint.
 */
#include "game/world/world.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace vyr::game {
namespace {

constexpr std::array<u16, 8> kDamagedConcreteTiles{552, 553, 554, 555, 556, 572, 573, 574};
constexpr i32 kAirHeight = 0x60000; // a blast above this hits only what flies
constexpr int kDeathAnimation = 9;  // the first of the infantry deaths
constexpr int kLastAnimation = 15;

// What hits whoever stands in its reach.
struct Blast {
    // Index of a weapon template; damageTiles has checked it to be 0 to 63 before a Blast is made.
    int weapon;
    int attacker; // side in the low byte, 0xff for nobody
    int attackerSlot;
    bool anonymous;
    // Such a blast harms like any other, but provokes nobody, is never noted as an attacker and
    // earns no kill.
    bool spice;
    // A hit that leaves the unit alive may hand it over to the attacker's side.
    bool deviator;
};

} // namespace

static bool anyBuildingWithin(const World& world, int px, int py, int radius);
static void damageBuilding(World& world, Building& building, int damage, const Blast& blast);
static void damageUnit(World& world, Unit& unit, int damage, const Blast& blast);
static void throwDebris(World& world, const Building& building, int px, int py);

// Takes map pixels, 32 to a cell, and harms the targets in reach before it wears the cell beneath.
// It can be entered again through destroyUnit while an outer call is still walking its own
// targets, so it must leave the scratch list as long as it found it.
void World::damageTiles(int px, int py, i32 z, int weapon, int attackerSide, int attackerSlot,
                        bool deviator) {
    const bool inAir = z > kAirHeight;
    const int blastX = px / 32, blastY = py / 32;
    if (!inAir) {
        // A ground blast on a bloom sets off the bloom instead: the crate is recycled and the
        // weapon itself does no damage.
        int crate = 0;
        const int type = crateTypeAt(blastX, blastY, crate);
        if (type >= static_cast<int>(CrateType::BloomSmall) &&
            type <= static_cast<int>(CrateType::BloomLarge)) {
            spiceMound(blastX, blastY, type - 4);
            recycleCrate(crate);
            return;
        }
    }
    // Negative pixels need their own test because division rounds toward zero: px = -5 would give
    // cell 0, which is on the map.
    if (weapon < 0 || weapon > 63 || px < 0 || py < 0 || !onMap(blastX, blastY)) return;

    const formats::WeaponTemplate& traits = weaponTemplate(weapon);
    const int radius = warheadRadius(weapon);
    // Masking turns a side of -1 into 0xff, the value for nobody.
    const int attacker = attackerSide & 0xff;
    const bool spiceBlast = weapon == special(Special::SpiceWeapon);
    const Blast blast{.weapon = weapon,
                      .attacker = attacker,
                      .attackerSlot = attackerSlot,
                      .anonymous = attacker == 0xff,
                      .spice = spiceBlast,
                      .deviator = deviator};

    // The damage at a distance: full in the centre, nothing at the radius; negative when out of reach.
    const auto damageAt = [&](int dx, int dy, int armour) {
        // A quick test against the square around the blast comes before the root. With a radius of
        // 0 it rejects every distance, so the division below never has a zero divisor.
        if (std::abs(dx) >= radius || std::abs(dy) >= radius) return -1;
        const double distance = std::sqrt(static_cast<double>(dx * dx + dy * dy));
        if (!(distance < radius)) return -1;
        // The armour value is a percentage. With damage 200 against 50 percent, full is 100; at
        // distance 8 of radius 32 the target takes 24/32 of that, 75.
        const u32 full =
            static_cast<u32>(warheadVersus(weapon, armour)) * static_cast<u32>(traits.damage) / 100;
        return toInt((radius - distance) / radius * full);
    };

    // The sign of dy does not matter, since damageAt uses only its size and its square.
    const auto hitUnit = [&](Unit& unit) {
        const int dx = px - pixelOf(unit.x), dy = pixelOf(unit.y) - py;
        if (std::abs(dx) >= radius || std::abs(dy) >= radius) return;
        // Blasts in the air reach only airborne units and blasts on the ground only the others:
        // the unit's flag must equal the layer of the blast.
        if (unit.state == UnitState::Dead || unit.state == UnitState::Infiltrating ||
            unit.flags & (unit::Unharmed | unit::Carried) ||
            (unit.flags & unit::Airborne) != (inAir ? unit::Airborne : 0)) {
            return;
        }
        // A unit on its way out is sheltered for as long as it still stands on the building's
        // tiles.
        if (unit.state == UnitState::LeavingBuilding && unitTileOccupiedByBuilding(unit)) return;
        const int damage = damageAt(dx, dy, templateOf(unit).armour);
        // Zero damage is still a hit: it marks the unit and can provoke its side. Only a negative
        // result means out of reach.
        if (damage >= 0) damageUnit(*this, unit, damage, blast);
    };

    // The units near the blast, side by side and in the order of their lists. A unit that dies may cause
    // another blast, so several calls share the scratch list as a stack.
    const std::size_t first = blastTargets.size();
    std::array<int, kSides> lastUnit{};
    if (unitGrid.ready()) {
        // Remembers the end of each side's list before any harm is done, so that units appended by
        // the blast can be found afterwards.
        for (int i = 0; i < kSides; ++i) lastUnit[i] = sides[i].tail[static_cast<int>(SlotKind::Unit)];
        unitGrid.visit(px - radius, py - radius, px + radius, py + radius,
                       [&](u32 order, int side, int slot) {
                           // A free slot may be given to a unit that this blast brings over.
                           if (!sides[side].holds(slot, SlotKind::Unit)) return;
                           // One sortable key: side above bit 48, place in the list above bit 16,
                           // slot below. Side 2, order 5, slot 7 gives 0x0002000000050007, so
                           // sorting yields sides in turn and list order within each.
                           blastTargets.push_back(static_cast<u64>(side) << 48 |
                                                  static_cast<u64>(order) << 16 | static_cast<u64>(slot));
                       });
        std::sort(blastTargets.begin() + static_cast<std::ptrdiff_t>(first), blastTargets.end());
    }
    // Blasts nested in this one push beyond this index and shrink the list back, so the range from
    // first to end stays intact. The vector may move in memory meanwhile, which is why entries are
    // read by index and not through iterators.
    const std::size_t end = blastTargets.size();
    // Saves walking every building list when no cell in the square holds a building.
    const bool buildingsNear = !inAir && anyBuildingWithin(*this, px, py, radius);

    std::size_t next = first;
    for (Side& side : sides) {
        if (buildingsNear) {
            for (Building& building : liveBuildings(side)) {
                if (building.state == UnitState::Dead ||
                    building.flags & (building::BuildingUp | building::Selling))
                    continue;
                int cx = 0, cy = 0;
                // Distance is taken to the centre of the building's tile nearest the blast, not to
                // the building's origin: for tile column 3 that is pixel 3 * 32 + 16 = 112.
                closestBuildingTileManhattan(building, blastX, blastY, cx, cy);
                const int damage =
                    damageAt(px - (cx * 32 + 16), py - (cy * 32 + 16), templateOf(building).armour);
                if (damage >= 0) damageBuilding(*this, building, damage, blast);
            }
        }
        if (!unitGrid.ready()) {
            for (Unit& unit : liveUnits(side)) hitUnit(unit);
            continue;
        }
        // The keys are sorted by side, so one cursor serves all sides and stops at the first key
        // of a later one.
        for (; next < end && static_cast<int>(blastTargets[next] >> 48) == side.index; ++next) {
            hitUnit(side.units[blastTargets[next] & 0xffff]);
        }
        // Units that the blast itself brought to this side.
        const int last = lastUnit[side.index];
        // A negative last means the list was empty before the blast, so everything in it now is
        // new.
        for (int slot = last < 0 ? side.first(SlotKind::Unit) : side.next(last); slot >= 0;
             slot = side.next(slot)) {
            hitUnit(side.units[slot]);
        }
    }
    // Gives the scratch list back at its old length, as an enclosing call expects.
    blastTargets.resize(first);

    if (inAir) return;
    Cell& cell = cells[cellIndex(blastX, blastY)];
    if (!cell::holds(cell.flags, cell::InfantryPasses, cell::Building | cell::Spice)) return;
    // Wear adds up in the cell over many blasts. Damage 200 at 100 percent adds 200 / 40 = 5;
    // damage below 40 after the percentage adds nothing.
    const u32 wear =
        static_cast<u32>(warheadVersus(weapon, 0)) * static_cast<u32>(traits.damage) / 100 / 40 + cell.mark;
    // The mark is a byte, so it stops at 255 instead of wrapping round to a fresh cell.
    if (wear > 254) {
        cell.mark = 255;
        return;
    }
    cell.mark = static_cast<u8>(wear);
    // Concrete breaks once the wear passes 16. Clearing its flag also keeps this branch from
    // running again for the same slab.
    if (wear > 16 && cell.flags & cell::Concrete && cell.flags & cell::Buildable) {
        cell.flags &= ~(cell::Building | cell::Concrete | cell::Spice);
        cellChanged(cell);
        // Called only to advance the seed; the next line reads three of its bits, giving 0 to 7
        // for the eight tiles.
        draw();
        cell.tile = kDamagedConcreteTiles[seed >> 16 & 7];
    }
}

// Tests the square of cells around the blast, clipped to the map. It may say yes for a building
// outside the circle; damageAt decides that later.
static bool anyBuildingWithin(const World& world, int px, int py, int radius) {
    const int right = std::min((px + radius) / 32, world.width - 1),
              bottom = std::min((py + radius) / 32, world.height - 1);
    for (int y = std::max((py - radius) / 32, 0); y <= bottom; ++y) {
        for (int x = std::max((px - radius) / 32, 0); x <= right; ++x) {
            if (world.cells[world.cellIndex(x, y)].flags & cell::Building) return true;
        }
    }
    return false;
}

// A neutral side turns hostile to whoever harms it.
static void provoke(World& world, int victim, const Blast& blast) {
    // The anonymous test comes first because 0xff & 7 would otherwise read the entry of side 7.
    if (!blast.anonymous && !blast.spice && world.alliance[victim][blast.attacker & 7] == 2)
        world.breakAlliance(victim, blast.attacker);
}

// Either lowers the health and returns, or books the loss and starts the collapse. Damage equal to
// the health is lethal.
static void damageBuilding(World& world, Building& building, int damage, const Blast& blast) {
    const formats::BuildingTemplate& traits = world.templateOf(building);
    const int side = static_cast<int>(building.side);
    const bool foreign = side != blast.attacker;
    if (foreign) {
        building.flags |= building::Hit;
        world.vessen(side, "UNDERATTACK", true, 300, 0);
    }
    provoke(world, side, blast);
    // A building whose death timer runs is never destroyed twice: more damage only holds its
    // health at zero.
    if (building.health > damage || building.deathTimer) {
        // The first attacker is kept; later ones do not replace it while the building survives.
        if (foreign && building.attackerSlot == kNoSlot && !blast.spice) {
            building.attackerSide = static_cast<u8>(blast.attacker);
            building.attackerSlot = static_cast<u32>(blast.attackerSlot);
        }
        building.health = std::max(building.health - damage, 0);
        if (static_cast<u32>(building.health) < traits.maxHealth / 2 && traits.burns()) {
            // Gives 64 to 191, which fits the byte.
            building.smokeTimer = static_cast<u8>((world.draw() & 0x7f) + 64);
            // Emitters are added to those already smoking, so repeated hits thicken the smoke.
            building.smokeEmitters |= static_cast<u32>(world.draw());
        }
        return;
    }
    if (traits.buildingClass != buildingclass::Wall) world.vessen(side, "BUILDINGLOST", false, 0, 0);
    if (!blast.spice) {
        building.attackerSide = static_cast<u8>(blast.attacker);
        building.attackerSlot = static_cast<u32>(blast.attackerSlot);
        ++world.sides[blast.attacker & 7].buildingsKilled;
    }
    ++world.sides[side].buildingsLost;
    world.destroyBuilding(building, false);
}

// A survivor is marked, may smoke, notes its attacker and may change sides. A lethal hit books the
// kill, picks a death animation and calls destroyUnit, except for worms, which stay alive at
// health 1.
static void damageUnit(World& world, Unit& unit, int damage, const Blast& blast) {
    const formats::UnitTemplate& traits = world.templateOf(unit);
    const int side = static_cast<int>(unit.side);
    const bool worm = traits.kind == kind::Worm;
    unit.flags |= unit::Hit;
    provoke(world, side, blast);

    if (unit.health > damage) {
        unit.health -= damage;
        // The first hit on such a harvester passes without a message and uses up the flag; later
        // ones are announced.
        if (unit.flags & unit::QuietHarvester) {
            unit.flags &= ~unit::QuietHarvester;
        } else if (traits.kind == kind::Harvester && blast.attackerSlot != kNoSlot) {
            world.vessen(side, "HARVATTACK", true, 300, 0);
        }
        if (!worm && static_cast<u32>(unit.health) < traits.maxHealth / 2) {
            unit.smokeLeft = static_cast<u8>((world.draw() & 0x7f) + 64);
        }
        if (side != blast.attacker && unit.trackedSlot == kNoSlot && !blast.spice) {
            unit.trackedSide = static_cast<u8>(blast.attacker);
            unit.trackedSlot = static_cast<u32>(blast.attackerSlot);
        }
        if (!blast.deviator || worm) return;
        // The deviator's hit does not count as one, so the mark set above is taken back.
        unit.flags &= ~unit::Hit;
        // These keep their owner: the attacker's own units, infantry, and whatever stands on a
        // building's tiles.
        if (side == blast.attacker || traits.isInfantry || world.unitTileOccupiedByBuilding(unit)) {
            unit.sinceHit = 1;
            return;
        }
        // Set only on the first change of sides, so a unit deviated twice still remembers its
        // original owner.
        if (!(unit.flags & unit::Deviated)) unit.rightfulSide = static_cast<u8>(side);
        // From here on the unit must be reached through the returned pointer, which is null when
        // the change failed.
        if (Unit* taken = world.changeUnitOwner(side, blast.attacker, static_cast<int>(unit.slot), false)) {
            taken->deviateLeft = 240;
            taken->flags |= unit::Deviated;
        }
        return;
    }

    if (!blast.spice) {
        unit.trackedSide = static_cast<u8>(blast.attacker);
        unit.trackedSlot = static_cast<u32>(blast.attackerSlot);
        const bool beaten = worm && unit.health <= 1; // it lives on, and counts once
        if (!beaten) ++world.sides[blast.attacker & 7].unitsKilled;
    }
    if (traits.isInfantry && world.rules.warheads && world.weaponTemplate(blast.weapon).warhead <= 29) {
        // The warhead picks the death: a value of 2 gives animation 2 + 9 = 11. The clamp keeps
        // odd rule data within 0 to 15.
        const int death = world.rules.warheads->warheads[world.weaponTemplate(blast.weapon).warhead].value2 +
                          kDeathAnimation;
        world.setInfantryAnim(unit, std::clamp(death, 0, kLastAnimation));
    }
    if (worm) {
        unit.health = 1;
        return;
    }
    world.vessen(side, "UNITLOST", false, 0, 0);
    ++world.sides[side].unitsLost;
    ++world.sides[side].unitsLostByType[unit.type];
    world.destroyUnit(unit);
}

// Starts the collapse: effects, timer and dead state. The building keeps its slot here, and the
// dead state makes later blasts pass over it.
void World::destroyBuilding(Building& building, bool surrendered) {
    const formats::BuildingTemplate& traits = templateOf(building);
    const int side = static_cast<int>(building.side);
    building.selected = false;
    if (traits.deathExplosion >= 0) {
        const int px = pixelOf(building.x), py = pixelOf(building.y) - traits.pixelHeight;
        if (traits.deathExplosion < explosionCount()) {
            playSound(explosionTemplate(traits.deathExplosion).sound, px >> 5, py >> 5);
        }
        if (traits.shakes) shakeTicks = 10;

        // Two explosions for each occupied cell: a 2 by 2 building gets 8.
        const int blasts = 2 * std::popcount(traits.occupiedMask & 0xffff);
        for (int i = 0; i < blasts; ++i) {
            int column = 0, row = 0;
            // Draws cells of the 4 by 4 grid until one belongs to the building. This ends because
            // blasts is above zero only if the mask has a bit set.
            do {
                column = draw() & 3;
                row = draw() & 3;
            } while (!(traits.occupiedMask >> (row * 4 + column) & 1));
            const int offX = draw() & 31;
            const int offY = draw() & 31;
            // Delay is 1 in 31 of 32 cases and otherwise 0.
            const int delay = (draw() & 31) != 0;
            addExplosion(side, traits.deathExplosion, static_cast<u16>(px) + column * 32 + offX,
                         static_cast<u16>(py) + row * 32 + offY, 0, explosion::Delayed, delay, 0, 0);
        }
        throwDebris(*this, building, px, py);
    }
    building.deathTimer = 30;
    if (surrendered) building.flags |= building::NoSurvivors;
    building.state = UnitState::Dead;
}

static void throwDebris(World& world, const Building& building, int px, int py) {
    const int pieces = world.special(Special::DebrisCount);
    // Also protects the remainder below from a zero divisor.
    if (pieces == 0) return;
    const formats::BuildingTemplate& traits = world.templateOf(building);
    ArtSize size = world.buildingFrameSize(traits.imageArt, 0);
    if (!size.height && !size.width) size = {traits.pixelHeight, traits.pixelWidth, 0, 0};

    const int piece = world.draw() % pieces;
    const int delay = (world.draw() & 15) + 8;
    // Both draws are made before this test, so the random sequence advances equally whether or not
    // a piece flies.
    if (piece > 60) return;
    const int x = static_cast<u16>(px) + size.width / 2, y = static_cast<u16>(py) + size.height / 2;
    const int side = static_cast<int>(building.side);
    // Start and goal are the same point; the random steps set below give the piece its motion.
    const int slot = world.addBullet(side, world.special(Special::DebrisWeapons, piece), delay,
                                     static_cast<int>(building.slot), x, y, x, y, kNoSlot, -1);
    if (slot < 0) return;
    Bullet& flying = world.sides[side].bullets[slot];
    // Each step is between -2 and +1.875 pixels, as 31 << 13 is 0x3e000 and 0x20000 is taken off.
    flying.dxStep = ((world.draw() & 31) << 13) - 0x20000;
    flying.dyStep = ((world.draw() & 31) << 13) - 0x20000;
    flying.z = (world.draw() & 3) << 16;
    flying.vz = -0x20000 - ((world.draw() & 1) << 16);
    flying.flags |= weapon::Bounces;
}

void World::destroyUnit(Unit& unit) {
    const formats::UnitTemplate& traits = templateOf(unit);
    const int side = static_cast<int>(unit.side);
    const int px = pixelOf(unit.x), py = pixelOf(unit.y);
    const bool airborne = unit.flags & unit::Airborne;
    // Tells landCarryall that the cargo on its hook is lost, although the Carried flag is still
    // set.
    if (!airborne && unit.flags & unit::Carried) unit.flags |= unit::Gone;
    if (unit.state == UnitState::Infiltrating) { // others may enter now
        if (Building* entered =
                building(static_cast<int>(unit.targetSide), static_cast<int>(unit.targetSlot)))
            entered->flags &= ~building::InfiltratorEntering;
    }

    if (traits.kind == kind::Carryall) {
        if (airborne && unit.flags & unit::Carried) {
            Unit* cargo = this->unit(side, static_cast<int>(unit.targetSlot));
            // A carryall shot down takes its cargo with it. The checks keep it from destroying
            // itself or a cargo that is already dead.
            if (cargo && cargo != &unit && cargo->state != UnitState::Dead) destroyUnit(*cargo);
        }
    }
    // Animations 9 to 13 are deaths chosen already, for instance by damageUnit, and are kept; any
    // other is replaced by one of 9 to 12.
    if (traits.isInfantry && (unit.animState < kDeathAnimation || unit.animState > 13)) {
        setInfantryAnim(unit, kDeathAnimation + (draw() & 3));
    }
    if (traits.kind == kind::Carryall) leaveRequest(unit);

    if (traits.deathExplosion >= 0 && unit.state != UnitState::Dead) {
        const u32 flags = airborne ? explosion::MovesOnce : 0; // drifts on as the unit flew
        // The flat tables hold 512 speeds for each of 32 facings. Facing 8 at two pixels a step
        // gives 8 * 512 + 64 = 4160; the minimum keeps the index inside the last facing.
        const int motion = std::min(unit.facing * 512 + static_cast<u16>(unit.stepSpeed >> 11), 16383);
        const int vx = sinTableFlat(motion), vy = -cosTableFlat(motion);
        addExplosion(side, special(Special::UnitDeathExplosion), px, py, 0, flags, 0, vx, vy);
        if (traits.deathExplosion < explosionCount()) {
            playSound(explosionTemplate(traits.deathExplosion).sound, px / 32, py / 32);
        }
        addExplosion(side, traits.deathExplosion, px, py, unit.z, flags, 0, vx, vy);
    }
    if (traits.isInfantry && unit.state != UnitState::Infiltrating) {
        playNamed("S_MANDYING", draw() % 9 + 1, px / 32, py / 32);
    }
    unit.health = 0;
    // Must precede the blast below: damageTiles skips dead units, so this one cannot be hit by its
    // own explosion and end up here again.
    unitAdjustState(unit, UnitState::Dead);

    const int blast = special(Special::ExplodingUnitWeapon);
    // 255 stands for no weapon.
    if ((traits.kind == kind::Saboteur || traits.kind == kind::Exploding) && blast != 255) {
        damageTiles(unit.cellX * 32, unit.cellY * 32, 0, blast, side, kNoSlot, false);
    }
}

// Pays about a third of the building's cost back as infantry, each started on a random tile of the
// footprint and sent to a free neighbouring one.
void World::releaseSurvivors(Building& building) {
    const formats::BuildingTemplate& traits = templateOf(building);
    if (!traits.burns() || building.flags & building::NoSurvivors) return;
    building.flags |= building::SurvivorsReleased;

    int type = 0;
    while (type < kUnitTypes && !unitTemplate(type).isInfantry) ++type;
    if (type == kUnitTypes) return;
    const int side = static_cast<int>(building.side);
    const u32 percent = !isHuman(side) ? 100 : difficulty == 0 ? 75 : difficulty == 1 ? 100 : 125;
    const u32 unitPrice = percent * static_cast<u32>(unitTemplate(type).cost);
    // Prices here are in hundredths; below 100 the division in the next step would be by zero.
    if (unitPrice < 100) return;
    const RulesExt& ext = rulesExt();
    // With percent 100, a building of 900 and infantry of 60 give 90000 / 300 / (6000 / 100) = 5
    // survivors.
    const u32 worth = percent * static_cast<u32>(traits.cost) / 300 / (unitPrice / 100);
    const int count = static_cast<int>(std::min<u32>(worth, ext.infantryReleaseLimit));
    const int allowedTries = ext.infantryReleaseChance * ext.infantryReleaseLimit;

    const int left = building.cellX, top = building.cellY;
    // The tries are shared by all survivors, so one that is hard to place leaves fewer for the
    // rest.
    int tries = 0;
    for (int i = 0; i < count; ++i) {
        bool accepted = false;
        int x = 0, y = 0, toX = 0, toY = 0;
        do {
            ++tries;
            // One number gives the column in its low two bits and the row in the upper two: 6 is
            // column 2, row 1.
            const int bit = draw() & 15;
            toX = x = (left + (bit & 3)) & 0xff;
            toY = y = (top + (bit >> 2)) & 0xff;
            const bool free = getRandomAdjacentTileExt(toX, toY);
            const Cell* cell = cellAt(x, y);
            accepted = free && cell && traits.occupiedMask >> bit & 1 && !(cell->flags & cell::Units);
        } while (!accepted && tries < allowedTries);
        // Once the tries are used up, each remaining survivor still runs the loop once, but the
        // count then exceeds the limit and nothing is added.
        if (accepted && tries <= allowedTries) addUnit(side, type, x, y, toX, toY, 0, 0);
    }
}

// Goes through the tile and its neighbours row by row and takes each free one with a chance of one
// half, so the upper left is favoured. x and y are overwritten even by tiles that lose the toss.
bool World::getRandomAdjacentTileExt(int& x, int& y) {
    const int fromX = x, fromY = y;
    for (int row = std::max(fromY - 1, 0); row <= std::min(fromY + 1, height - 2); ++row) {
        for (int column = std::max(fromX - 1, 0); column <= std::min(fromX + 1, width - 2); ++column) {
            if ((cells[cellIndex(column, row)].flags & (cell::VehiclesPass | cell::Occupied)) !=
                cell::VehiclesPass)
                continue;
            x = column;
            y = row;
            if (draw() & 1) return true;
        }
    }
    // When every toss failed, the last free tile found stands, unless it is the starting tile or
    // there was none.
    return x != fromX || y != fromY;
}

} // namespace vyr::game
