// The giant worms of the sand, and the thumpers that call them.
#include "game/world/world.h"

#include <cstdlib>

namespace vyr::game {

namespace {

// Both bits have to be set together, so matches compare the masked flags with the whole mask; a
// plain non-zero test would also accept empty sand.
constexpr u32 kVehicleOnSand = cell::Sand | cell::Vehicle;
constexpr int kMostParticles = 4096;

// The cell nearest to (x, y) that `matches`; among equally near ones the first in reading order.
template<class F> bool nearestCell(const World& w, int x, int y, int& outX, int& outY, F matches) {
    // Coordinates are taken as bytes, so -1 becomes 255.
    x &= 0xff;
    y &= 0xff;
    // More than any distance between two cells of the map: on 64 by 64 the farthest are 126 apart
    // and this is 128.
    int nearest = w.width + w.height;
    bool found = false;
    for (int cy = 0; cy < w.height; ++cy)
        for (int cx = 0; cx < w.width; ++cx) {
            const int distance = std::abs(cx - x) + std::abs(cy - y);
            // Refusing equal distances keeps the first cell in reading order. The distance is
            // tested first, so the costlier matches runs only for cells that would win.
            if (distance >= nearest || !matches(cx, cy, w.cells[w.cellIndex(cx, cy)].flags)) continue;
            nearest = distance;
            outX = cx;
            outY = cy;
            found = true;
        }
    return found;
}

} // namespace

bool World::findThumper(int x, int y, int& outX, int& outY) {
    // The flags rule out most cells before the unit is looked up, which takes pixels, 32 to a
    // cell. A thumper counts only while its state is Thumper, not merely by its kind.
    return nearestCell(*this, x, y, outX, outY, [this](int cx, int cy, u32 flags) {
        if (!(flags & cell::Sand) || !(flags & cell::Infantry)) return false;
        int side = 0, slot = 0;
        const Unit* u = getUnitOnTile(cx * 32, cy * 32, side, slot, false);
        return u && templateOf(*u).kind == kind::Thumper && u->state == UnitState::Thumper;
    });
}

bool World::findVehicleOnSand(int x, int y, int& outX, int& outY) const {
    // A vehicle on the cell asked about counts whatever the ground; elsewhere it must stand on
    // sand.
    if (const Cell* cell = cellAt(x & 0xff, y & 0xff); cell && (cell->flags & cell::Vehicle)) {
        outX = x & 0xff;
        outY = y & 0xff;
        return true;
    }
    return nearestCell(*this, x, y, outX, outY,
                       [](int, int, u32 flags) { return (flags & kVehicleOnSand) == kVehicleOnSand; });
}

static void randomDestination(World& world, Unit& u) {
    u.destX = world.draw() % world.width & 0xff;
    u.destY = world.draw() % world.height & 0xff;
}

static void sleepWorm(World& world, Unit& worm, int periods) {
    world.restartInState(worm, UnitState::WormSleeping);
    worm.animTick = static_cast<u8>(periods);
    worm.cloakCounter = 0; // it wakes up hungry
}

// turretTurnWait counts calls and animTick the periods left, each of 101 calls. From a zero
// counter, 3 periods end in the 303rd call, which also wakes the worm with full health and a
// random goal. With animTick 0 it wakes at once.
void World::updateWormSleeping(Unit& worm) {
    worm.flags |= unit::Cloaked;
    if (worm.animTick != 0) {
        if (++worm.turretTurnWait >= 101) {
            worm.turretTurnWait = 0;
            --worm.animTick;
        }
        if (worm.animTick != 0) return;
    }
    worm.health = static_cast<int>(templateOf(worm).maxHealth);
    randomDestination(*this, worm);
    restartInState(worm, UnitState::WormWandering);
    worm.flags |= unit::Cloaked;
}

void World::updateWormWandering(Unit& worm) {
    const auto& traits = templateOf(worm);
    const int side = static_cast<int>(worm.side);
    // Below half its health the worm gives up whatever it was after; sleeping restores it.
    if (worm.health < static_cast<int>(traits.maxHealth) / 2) {
        sleepWorm(*this, worm, vars().sandwormshotsleep);
        return;
    }
    // Once moveUnit returns false, the worm surfaces and deals with whatever is on its own cell.
    if (!moveUnit(worm)) {
        int victimSide = 0, victimSlot = 0;
        Unit* victim = getUnitOnTile(worm.cellX * 32, worm.cellY * 32, victimSide, victimSlot, false);
        worm.flags &= ~unit::Cloaked;
        // Infantry is not swallowed. With animTick 0, the next call of updateWormEating already
        // picks a new goal.
        if (!victim || templateOf(*victim).isInfantry) {
            restartInState(worm, UnitState::WormEating);
            worm.animTick = 0;
            return;
        }
        restartInState(*victim, UnitState::Dead);
        victim->selected = false;
        victim->state = UnitState::Dead;
        ++sides[victimSide].unitsLost;
        ++sides[victimSide].unitsLostByType[victim->type];
        restartInState(worm, UnitState::WormEating);
        // updateWormEating counts these 50 down before the worm looks for its next goal.
        worm.animTick = 50;
        const int gulp = traits.deathExplosion;
        if (gulp >= 0 && gulp < explosionCount())
            playSound(explosionTemplate(gulp).sound, worm.cellX, worm.cellY);
        vessen(victimSide, "WORMATTACK", true, 0, 0);
        addExplosion(side, gulp & 0xff, worm.x >> 16, worm.y >> 16);
        addExplosion(side, (gulp + 1) & 0xff, worm.x >> 16, worm.y >> 16);
        // Counts the victims since the last sleep; updateWormEating holds it against
        // sandwormappetite, and sleepWorm clears it.
        ++worm.cloakCounter;
        return;
    }
    // Taken once for each time passLevel is set to something else, as it is reset here. The worm
    // surfaces and heads for a free neighbouring square, or goes to sleep when there is none.
    if (worm.passLevel != passes::Nobody) {
        worm.flags &= ~unit::Cloaked;
        worm.passLevel = passes::Nobody;
        worm.animTick = 0;
        int x = 0, y = 0;
        if (findFreeAdjacentSquare(worm.cellX, worm.cellY, worm, side, x, y, passes::Nobody)) {
            worm.destX = x;
            worm.destY = y;
        } else {
            sleepWorm(*this, worm, vars().sandwormshotsleep);
        }
        return;
    }
    // Dust needs an uncloaked worm and, if halfSteps is set, fewer than twice that many steps
    // left: with halfSteps 4, 8 steps left raise none and 7 do.
    if ((worm.flags & unit::Cloaked) || (worm.halfSteps != 0 && worm.stepsLeft >= 2 * worm.halfSteps)) return;
    // Positions have 16 fraction bits; dividing by 65536 leaves whole pixels.
    const int px = worm.x / 65536;
    const int py = worm.y / 65536;
    wormDust(px, py);
    // Passes about once in 80 calls.
    if (draw() % 80 != 0) return;
    const int sign = special(Special::WormSigns, draw() % 6);
    addExplosion(side, sign, px, py);
    for (int watcher = 0; watcher < 8; ++watcher) {
        // Each human player whose shroud value at the worm's cell is 0 gets sound events of his
        // own, marked with his side.
        if (!isHuman(watcher) || shroudOf(watcher, worm.cellX, worm.cellY) != 0) continue;
        SoundEvent line;
        line.name = "WORMSIGN";
        line.cellX = line.cellY = -1;
        line.advisor = 1;
        line.always = 1;
        line.throttle = 2000;
        line.ifVisible = 1;
        line.pixelX = px;
        line.pixelY = py;
        line.side = watcher;
        sounds.push_back(std::move(line));
        if (sign >= explosionCount()) continue;
        playSoundIfVisible(explosionTemplate(sign).sound, px, py);
        sounds.back().side = watcher;
    }
}

// After the pause a thumper comes first, then a vehicle, then a random cell. Appetite is looked at
// only when no thumper is found, so even a fed worm follows one.
void World::updateWormEating(Unit& worm) {
    if (worm.animTick != 0) {
        --worm.animTick;
        return;
    }
    int x = 0, y = 0;
    if (findThumper(worm.cellX, worm.cellY, x, y)) {
        x &= 0xff;
        y &= 0xff;
        worm.destX = x;
        worm.destY = y;
        int vx = 0, vy = 0;
        // A vehicle near the thumper is preferred to the thumper itself. Only the one nearest by
        // dx + dy is tried against the square of 4 cells: one at (5, 0) from the thumper is
        // refused, even if another stands at (3, 4).
        if (!(cells[y * width + x].flags & cell::Vehicle) &&
            nearestCell(*this, x, y, vx, vy,
                        [](int, int, u32 flags) { return (flags & kVehicleOnSand) == kVehicleOnSand; }) &&
            std::abs(vx - x) <= 4 && std::abs(vy - y) <= 4) {
            worm.destX = vx;
            worm.destY = vy;
        }
    } else if (!findVehicleOnSand(worm.cellX, worm.cellY, x, y)) {
        randomDestination(*this, worm);
    } else if (worm.cloakCounter >= vars().sandwormappetite) {
        sleepWorm(*this, worm, vars().sandwormfedsleep);
        return;
    } else {
        worm.destX = x;
        worm.destY = y;
    }
    restartInState(worm, UnitState::WormWandering);
}

void World::wormDust(int px, int py) {
    // All of it has the colour of the ground below the worm.
    const Cell* cell = cellAt(px / 32, py / 32);
    const u16 ground = cell ? cell->tile : 0;
    // Kept between puffs, so each search for a free slot goes on where the last one stopped.
    size_t next = 0;
    const auto puff = [&](int x, int y, float vx, float vy, int life) {
        if (particleCount >= kMostParticles) return;
        while (next < particles.size() && particles[next].active) ++next;
        if (next == particles.size()) return;
        Particle& p = particles[next];
        p.x = static_cast<float>(x);
        p.y = static_cast<float>(y);
        p.vx = vx;
        p.vy = vy;
        p.life = static_cast<u32>(life);
        p.tile = ground;
        // The place within the ground tile is the worm's, not the particle's, so all the dust of
        // one call shares one colour.
        p.tileX = static_cast<u8>(px & 31);
        p.tileY = static_cast<u8>(py & 31);
        p.active = true;
        ++particleCount;
    };
    for (int attempt = 0; attempt < 4; ++attempt) {
        const int dx = 12 - draw() % 25;
        const int dy = 12 - draw() % 25;
        // Keeps offsets strictly within 12 pixels: (8, 8) gives 128 and stays, (12, 0) gives 144
        // and is dropped. Up to 8 particles come of the 4 attempts.
        if (dx * dx + dy * dy > 143) continue;
        // Each number is drawn in a statement of its own, because C++ leaves the order of
        // evaluating arguments open and the draws would change places.
        const float c = static_cast<float>(draw() % 200) * 0.001f;
        const float d = static_cast<float>(draw() % 200) * 0.001f;
        const int movingLife = 10 + draw() % 30;
        const int standingLife = 50 + draw() % 30;
        // The speed takes the sign of the offset, so this particle drifts outwards while its twin
        // stays put and lasts longer.
        puff(px + dx, py + dy, dx < 0 ? -c : c, dy < 0 ? -d : d, movingLife);
        puff(px + dx, py + dy, 0, 0, standingLife);
    }
}

void World::updateThumper(Unit& u) {
    // A step under way is finished towards the ordered cell before the thumper turns and starts to
    // beat.
    if (u.stepsLeft != 0) {
        u.destX = u.orderCellX;
        u.destY = u.orderCellY;
        moveUnit(u);
        return;
    }
    if (rotateBody(u, 8)) return;
    // Has to be read before setInfantryAnim is given state 8, or the start could not be told from
    // the animation running on.
    const bool strikes = u.animState != 8; // each time the animation starts
    setInfantryAnim(u, 8);
    const int first = infantryAnimStart(u.animState);
    if (u.animFrame == first + 1) {
        // Runs from 0 to 59; when 59 wraps to 0, animTick becomes 3 instead of 0.
        u.cloakCounter = static_cast<u8>((u.cloakCounter + 1) % 60);
        u.animTick = u.cloakCounter == 0 ? 3 : 0;
    }
    if (!strikes || u.animFrame != first) return;
    const int beat = special(Special::ThumperBeat);
    const int px = u.x >> 16;
    const int py = u.y >> 16;
    addExplosion(static_cast<int>(u.side), beat, px, py);
    if (beat >= explosionCount()) return;
    for (int watcher = 0; watcher < 8; ++watcher) {
        if (!isHuman(watcher) || shroudOf(watcher, u.cellX, u.cellY) != 0) continue;
        playSoundIfVisible(explosionTemplate(beat).sound, px, py);
        sounds.back().side = watcher;
    }
}

} // namespace vyr::game
