// Crates and resource blooms.
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

namespace {

// Marks both a crate that was not found and a rule entry that names nothing.
constexpr int kNone = 255;
// The effects shown when a crate is taken, by their place in the templates.
enum PickupEffect { kRevealEffect = 53, kMoneyEffect, kShroudEffect, kStealthEffect, kExplosionEffect = 58 };

bool isBloom(CrateType type) {
    return type >= CrateType::BloomSeed && type <= CrateType::BloomLarge;
}

} // namespace

// A draw of 0 to 999 gives 2000 to 2999 updates, so blooms do not all grow in step.
static int bloomTimer(World& world) {
    return world.draw() % 1000 + 2000;
}

static void freeCrate(World& world, Crate& crate) {
    crate.active = false;
    if (u32* flags = world.linearCellFlags(crate.x, crate.y)) *flags &= ~cell::Crate;
}

// A burst bloom starts again while it has lives left; everything else is gone.
static void restartOrFree(World& world, Crate& crate) {
    // With lives left the crate stays active on its cell as a seed, so its cell flag is left set;
    // only freeCrate clears it.
    if (crate.respawns == 0) {
        freeCrate(world, crate);
        return;
    }
    --crate.respawns;
    crate.stage = 4;
    crate.timer = bloomTimer(world);
    crate.type = CrateType::BloomSeed;
}

int World::freeCrateIndex() const {
    const auto free =
        std::ranges::find(crates, false, [](const Crate& c) { return static_cast<bool>(c.active); });
    return free == crates.end() ? -1 : static_cast<int>(free - crates.begin());
}

// With no slot free the crate is silently dropped. Coordinates are cut to 8 bits both in the crate
// and in the flag lookup, so the two agree on the cell.
void World::placeCrate(int x, int y, unsigned timer, int type, int stage, int respawns) {
    const int index = freeCrateIndex();
    if (index == -1) return;
    Crate& crate = crates[index];
    crate.active = true;
    crate.x = static_cast<u8>(x);
    crate.y = static_cast<u8>(y);
    crate.type = static_cast<CrateType>(type);
    crate.stage = static_cast<u8>(stage);
    crate.respawns = static_cast<u8>(respawns);
    crate.timer = static_cast<int>(timer);
    if (u32* flags = linearCellFlags(x & 0xff, y & 0xff)) *flags |= cell::Crate;
}

int World::crateTypeAt(int x, int y, int& index) const {
    for (size_t i = 0; i < crates.size(); ++i)
        if (crates[i].active && crates[i].x == x && crates[i].y == y) {
            index = static_cast<int>(i);
            return static_cast<int>(crates[i].type);
        }
    index = kNone;
    return kNone;
}

// Takes the crate off its cell, or sends a bloom back to its seed, and returns the type it had.
// Type 7 is reported but left alone, and 11 means no crate was there; pickupCrate does nothing for
// either.
int World::getCrateFromMap(int x, int y) {
    int index = 0;
    const int type = crateTypeAt(x, y, index);
    if (index == kNone) return 11;
    if (type == 7) return type;
    if (isBloom(static_cast<CrateType>(type)))
        restartOrFree(*this, crates[index]);
    else
        freeCrate(*this, crates[index]);
    return type;
}

void World::recycleCrate(int index) {
    index &= 0xff;
    if (index < static_cast<int>(crates.size())) restartOrFree(*this, crates[index]);
}

void World::updateCrates() {
    int count = 0;
    for (Crate& crate : crates) {
        if (!crate.active) continue;
        // Blooms are not counted towards the target, and a crate whose time runs out in this
        // update still is.
        if (crate.type < CrateType::Empty) ++count;
        // The timer acts on reaching exactly 0, so a crate placed with 0 goes straight to -1 and
        // does not run out.
        if (--crate.timer != 0) continue;
        if (!isBloom(crate.type)) {
            freeCrate(*this, crate);
            continue;
        }
        const Cell* cell = cellAt(crate.x, crate.y);
        // A bloom under spice or an occupant neither grows nor bursts; it waits another full
        // interval.
        if (cell && (cell->flags & (cell::Spice | cell::Occupied))) {
            crate.timer = bloomTimer(*this);
        } else if (crate.type == CrateType::BloomLarge) {
            spiceMound(crate.x, crate.y, 6);
            restartOrFree(*this, crate);
        } else {
            ++crate.stage;
            // Growing steps to the next enumerator, so the bloom types must stay declared in order
            // of size.
            crate.type = static_cast<CrateType>(static_cast<int>(crate.type) + 1);
            const int growth = special(Special::BloomGrowth);
            if (growth != kNone)
                addExplosion(static_cast<int>(ticks & 7), growth, crate.x * 32 + 16, crate.y * 32);
            crate.timer = bloomTimer(*this);
        }
    }
    // At most one crate is added per update, so a shortage is made good over several.
    if (count < crateTarget) spawnRandomCrate();
}

void World::spawnRandomCrate() {
    int x = 0, y = 0;
    // A map without a free cell gets no crate.
    for (int tries = 0;; ++tries) {
        if (tries == 10'000) return;
        x = draw() % width & 0xff;
        y = draw() % height & 0xff;
        const Cell* cell = cellAt(x, y);
        if (cell && cell::isFreePassable(cell->flags) && !(cell->flags & cell::Crate)) break;
    }
    const int v = draw() % 100;
    // The chances for types 0 to 5 are 50, 15, 5, 5, 20 and 5 percent; a draw of 72 gives type 3.
    const int type = v < 50 ? 0 : v < 65 ? 1 : v < 70 ? 2 : v < 75 ? 3 : v < 95 ? 4 : 5;
    placeCrate(x, y, 5000, type, 0, 0);
}

// Acts on the cell the unit is heading for. True is returned only for the crate that brings new
// units.
bool World::pickupCrate(Unit& u) {
    if (templateOf(u).kind == kind::Worm) return false;
    const int x = u.nextCellX;
    const int y = u.nextCellY;
    const Cell* cell = cellAt(x, y);
    if (!cell || !(cell->flags & cell::Crate)) return false;
    // The crate is dealt with before its effect runs, so an explosion on the cell no longer finds
    // a crate that was freed.
    const int type = getCrateFromMap(x, y);
    const int side = static_cast<int>(u.side);
    const int px = x * 32 + 16;
    const int py = y * 32 + 16;
    const auto effect = [&](int number) {
        const int explosion = special(Special::CrateEffects, number);
        if (explosion == kNone) return;
        addExplosion(side, explosion, px, py);
        if (explosion < explosionCount()) playSoundFor(side, explosionTemplate(explosion).sound, x, y);
    };
    switch (type) {
    case 0:
        sides[side].creditsDrip += vars().cratecash;
        effect(kMoneyEffect);
        return false;
    case 1: {
        effect(kExplosionEffect);
        const int weapon = special(Special::CrateWeapon);
        if (weapon != kNone) damageTiles(px, py, 0, weapon, side, 0xffff, false);
        return false;
    }
    case 2:
        effect(kRevealEffect);
        if (isHuman(side)) revealMap(side);
        return false;
    case 3:
        effect(kShroudEffect);
        // The order matters: the map is covered first, and then what the side's own buildings and
        // units see is opened again. Computer players get only the visible effect.
        if (isHuman(side)) {
            shroudMap(side);
            revealTilesSeenByBuildingsAndUnits(side);
        }
        return false;
    case 4: unitCrate(u, x, y); return true;
    case 5:
        makeUnitsStealthInRange(x, y, side);
        effect(kStealthEffect);
        return false;
    // Types 8, 9 and 10 give radius 4, 5 and 6; the last matches a large bloom bursting by itself
    // in updateCrates.
    case 8:
    case 9:
    case 10: spiceMound(x, y, type - 4); return false;
    default: return false;
    }
}

void World::unitCrate(const Unit& taker, int x, int y) {
    const int side = static_cast<int>(taker.side);
    // At least one group, since pick divides by this number.
    const int groups = std::max<int>(special(Special::CrateUnitGroups), 1);
    const auto pick = [&] { return sideVersionOfUnit(side, draw() % groups, false); };
    // One allowance shared by all the draws below, those for the soldiers included.
    int redraws = 1000; // rules may leave nothing to choose from
    int type = pick();
    while (type >= 0 && kind::holdsNoCell(unitTemplate(type).kind)) {
        if (redraws-- == 0) return;
        type = pick();
    }
    if (type < 0) return;
    // A vehicle that steers freely is already on the cell: the new units stand beside it.
    int nextX = 0, nextY = 0;
    if (taker.cellX == x && taker.cellY == y && isModernVehicle(taker) &&
        findFreeAdjacentSquare(x, y, taker, side, nextX, nextY, passes::Nobody)) {
        x = nextX;
        y = nextY;
    }
    if (!unitTemplate(type).isInfantry) {
        addUnit(side, type, x, y, x, y, 0, 0);
        return;
    }
    for (int i = 0; i < 5; ++i) {
        // The first draw only settled that infantry comes; each of the five soldiers is drawn
        // anew, so they may differ. If the redraws run out, those already added stay.
        int soldier = pick();
        while (soldier < 0 || !unitTemplate(soldier).isInfantry) {
            if (redraws-- == 0) return;
            soldier = pick();
        }
        addUnit(side, soldier, x, y, x, y, 0, 0);
    }
}

void World::spiceMound(int x, int y, int radius) {
    const int reach = radius & 0xff;
    const int cx = x & 0xff;
    const int cy = y & 0xff;
    const int weapon = special(Special::SpiceWeapon);
    const bool anyone = std::ranges::any_of(sides, [](const Side& s) { return s.present; });
    int owner = 0;
    // Radius 4 makes 32 throws and radius 6 makes 72. Throws that land off the map or on ground
    // without sand or spice are skipped, not repeated.
    for (int i = 0; i < 2 * reach * reach; ++i) {
        const int direction = draw() & 31;
        const int delay = draw() & 15;
        const int distance = draw() % reach;
        // Each of the 32 directions has 512 entries in the table, and the distance picks one of
        // the first: direction 3 at distance 2 reads entry 1538.
        const int tx = cx + sinTableFlat(direction * 512 + distance) / 2048;
        const int ty = cy + cosTableFlat(direction * 512 + distance) / 2048;
        if (tx <= 0 || tx >= width || ty <= 0 || ty >= height ||
            !(cells[ty * width + tx].flags & (cell::Spice | cell::Sand)))
            continue;
        // Bullets are dealt to the present sides in turn: with sides 0 and 2 present, the owners
        // run 2, 0, 2, 0. Without the test for anyone the search would not end when no side is
        // present.
        if (anyone) do
                owner = (owner + 1) & 7;
            while (!sides[owner].present);
        // Drawn in statements of their own, because C++ does not fix the order in which a call's
        // arguments are evaluated, and the order decides which offset gets which number.
        const int offsetY = draw() & 31;
        const int offsetX = draw() & 31;
        addBullet(owner, weapon, delay, 0xffff, cx * 32 + 16, cy * 32 + 16, tx * 32 + offsetX,
                  ty * 32 + offsetY, 0xffff, -1);
    }
    playNamed("S_SPICEMOUND", 0, x, y);
}

void World::makeUnitsStealthInRange(int x, int y, int side) {
    Side& s = sides[side & 7];
    for (int slot = s.first(SlotKind::Unit); slot != -1; slot = s.next(slot)) {
        Unit& u = s.units[slot];
        const int dx = u.cellX - (x & 0xff);
        const int dy = u.cellY - (y & 0xff);
        // Compares squared distances: a unit two cells off both ways gives 8 and is included, one
        // three cells off in a straight line gives 9 and is not.
        if (dx * dx + dy * dy > 8) continue;
        // Saboteurs get a running counter, while other units gain the ability to cloak. Those
        // already hidden are left as they are, so their cloakTimer is not reset.
        if (templateOf(u).kind == kind::Saboteur) {
            u.cloakCounter = 160;
        } else if (!unitIsHiddenStealth(u)) {
            u.cloakTimer = 0;
            u.flags |= unit::CanCloak;
        }
    }
}

} // namespace vyr::game
