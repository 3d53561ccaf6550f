/*
 * Carries shots and explosions from launch to their end. addBullet works out step, flight time and
 * starting height from the weapon; updateBullet then moves the bullet one tick per call and hands
 * homing ones to flyHoming. A hit does its damage through damageTiles and then adds an explosion,
 * which updateExplosion animates until its frames run out. Both update methods return false when
 * the object is finished. Bullets and explosions take their slots from the same allocator of a
 * side and are linked once their fields are set. Positions are 16.16 fixed-point pixels, while a
 * bullet's target is in whole pixels.
 */
#include "game/world/world.h"

#include <algorithm>
#include <cmath>

namespace vyr::game {
namespace {

constexpr i32 kGravity = 0x2000;       // 16.16 pixels per tick and tick
constexpr i32 kLaunchHeight = 6 << 16; // 16.16 pixels

int angle12(int dx, int dy) {
    return headingOf(dx, dy) >> 4;
}

// One of `directions` drawn directions; 0 for a bullet drawn from all sides alike.
int directionIndex(int directions, int dx, int dy) {
    // The heading is rounded to one of 32 and then divided down: with 8 directions, facing 13
    // becomes 3. The caller must pass 1 to 32 directions, or the division by 32 / directions
    // fails.
    const int facing = dx == 0 && dy == 0 ? 0 : (angle12(dx, dy) + 64) >> 7 & 31;
    return facing / (32 / directions);
}

// Converts a range in pixels into ticks of flight: 256 pixels at 8 pixels per tick (0x80000) give
// 32. The speed must not be 0, and the range must stay below 65536 for the shift to fit.
int range16(u32 range, i32 speed) {
    return static_cast<i32>((range << 16) / static_cast<u32>(speed));
}

} // namespace

static bool flyHoming(World& world, Bullet& bullet);

int World::projectileDirections(int weapon) const {
    return templates().projectileDirections(weapon);
}

int World::explosionCount() const {
    return static_cast<int>(templates().explosions.size());
}
const formats::ExplosionTemplate& World::explosionTemplate(int type) const {
    return templates().explosions[type];
}

// An unknown type has 0 frames, which makes updateExplosion end it at its first frame change.
int World::animationFrames(int type) const {
    const auto& frames = templates().explosionFrameCounts;
    return type >= 0 && static_cast<std::size_t>(type) < frames.size() ? frames[type] : 0;
}
int World::animationFlags(int type) const {
    const auto& flags = templates().explosionValues;
    return type >= 0 && static_cast<std::size_t>(type) < flags.size() ? flags[type] : 0;
}

// Returns the new slot, or -1 for an unknown type or when no slot is free. The mask turns a type
// of -1 into 255, which the next test rejects.
int World::addExplosion(int side, int type, int px, int py, i32 z, u32 flags, int delay, i32 dx, i32 dy) {
    type &= 0xff;
    if (type > 63 || type >= explosionCount()) return -1;
    Side& owner = sides[side & 7];
    const int slot = owner.allocObject(poolsGrow == 1);
    if (slot < 0) return -1;
    Explosion& explosion = owner.explosions[slot] = {};
    explosion.inUse = 1;
    explosion.slot = static_cast<u32>(slot);
    explosion.side = static_cast<u32>(side & 7);
    explosion.type = static_cast<u32>(type);
    explosion.x = fromPixel(px);
    explosion.y = fromPixel(py);
    explosion.z = z;
    explosion.countdown = flags & explosion::Delayed ? static_cast<u8>(delay) : 0;
    // The caller's flags are combined by exclusive or, so passing a flag that the type already has
    // switches it off. The tests that follow use the combined result.
    explosion.flags = flags ^ static_cast<u32>(animationFlags(type));
    if (explosion.flags & explosion::MovesOnce) {
        explosion.dx = dx;
        explosion.dy = dy;
    }
    owner.linkObject(slot, SlotKind::Explosion);
    return slot;
}

bool World::updateExplosion(Explosion& explosion) {
    // An explosion tied to a unit ends when that unit is dead. If the slot holds no unit any more,
    // it is cut loose and plays on.
    if (explosion.attachedSlot != kNoSlot) {
        const Unit* bearer = unit(static_cast<int>(explosion.side), static_cast<int>(explosion.attachedSlot));
        if (!bearer) {
            explosion.attachedSlot = kNoSlot;
        } else if (bearer->state == UnitState::Dead) {
            return false;
        }
    }
    // The offset is used up in one step, so the explosion jumps once and then stays.
    if (explosion.flags & explosion::MovesOnce) {
        explosion.x += explosion.dx;
        explosion.y += explosion.dy;
        explosion.dx = explosion.dy = 0;
    }
    const int type = static_cast<int>(explosion.type);
    // A blinking explosion lives until the countdown reaches 8 and reads one bit of the blink mask
    // per tick. Starting from 0, a mask of 0x0f shows it for four ticks and hides it for four.
    if (explosion.flags & explosion::Blinks) {
        const bool shown =
            type < explosionCount() && explosionTemplate(type).blink >> (explosion.countdown & 7) & 1;
        explosion.flags = shown ? explosion.flags & ~explosion::Hidden : explosion.flags | explosion::Hidden;
        return ++explosion.countdown < 8;
    }
    if (explosion.countdown) {
        --explosion.countdown;
    } else {
        explosion.flags &= ~(explosion::Blinks | explosion::Delayed);
        // The wait of 2 makes each frame last three ticks: two calls count down and the third
        // moves on.
        explosion.countdown = 2;
        explosion.frame = (explosion.frame + 1) & 0xff;
        if (explosion.frame >= animationFrames(type)) {
            explosion.frame = 0;
            return false;
        }
    }
    if (explosion.flags & explosion::Rises) explosion.z += 2 << 16;
    return true;
}

// Returns the slot, or -1 for a weapon out of range, a shot without distance or a side with no
// free slot.
int World::addBullet(int side, int weapon, int delay, int sourceSlot, int fromX, int fromY, int toX, int toY,
                     int targetSlot, int targetSide) {
    if (weapon < 0 || weapon > 63) return -1;
    const formats::WeaponTemplate& traits = weaponTemplate(weapon);
    // The start is read as signed, so a shot from just beyond the top or left edge keeps its small
    // negative position.
    const int dx = static_cast<u16>(toX) - static_cast<i16>(fromX),
              dy = static_cast<u16>(toY) - static_cast<i16>(fromY);
    const int distance = toInt(std::sqrt(static_cast<double>(dx) * dx + static_cast<double>(dy) * dy));
    // Without distance there is no direction to fly in, which matters to all weapons but those
    // that simply fall.
    if (distance == 0 && !(traits.flags & weapon::Falls)) return -1;
    Side& owner = sides[side & 7];
    const int slot = owner.allocObject(poolsGrow == 1);
    if (slot < 0) return -1;

    Bullet& bullet = owner.bullets[slot] = {};
    bullet.inUse = 1;
    bullet.slot = static_cast<u32>(slot);
    bullet.side = static_cast<u32>(side & 7);
    bullet.sourceSlot = static_cast<u16>(sourceSlot);
    bullet.targetSlot = static_cast<u16>(targetSlot);
    bullet.targetSide = static_cast<i8>(targetSide);
    bullet.weapon = static_cast<u32>(weapon);
    bullet.weaponByte = traits.byte19;
    bullet.flags = traits.flags;
    bullet.delay = delay;
    bullet.x = fromPixel(fromX);
    bullet.y = fromPixel(fromY);
    bullet.z = kLaunchHeight;
    bullet.targetX = static_cast<u16>(toX);
    bullet.targetY = static_cast<u16>(toY);

    // A speed of 0 becomes 1, because the flight time and the range are divided by it.
    bullet.speed = traits.speed ? traits.speed : 1;
    // 320 pixels at 8 pixels per tick give 40 ticks. The 64-bit step is needed because distance
    // times 65536 overflows 32 bits from 32768 pixels on.
    bullet.ticksLeft = static_cast<i32>(static_cast<i64>(distance) * 65536 / bullet.speed);
    if (traits.flags & weapon::FullRange) bullet.ticksLeft = range16(traits.range, bullet.speed);
    if (distance) {
        // Splits the speed along the line of flight: with dx 192, dy 256 and distance 320, a speed
        // of 8 pixels gives steps of 4.8 and 6.4.
        bullet.dxStep = static_cast<i32>(static_cast<i64>(dx) * bullet.speed / distance);
        bullet.dyStep = static_cast<i32>(static_cast<i64>(dy) * bullet.speed / distance);
    }
    if (traits.flags & weapon::Arcs) {
        // Negative vz means upward. The start value is half of what gravity adds over the flight,
        // so the arc returns to launch height on arrival: 40 ticks give -2.5 pixels per tick,
        // which reaches 0 after 20. Changing kGravity means changing this shift too.
        bullet.vz = -(bullet.ticksLeft << 12);
        bullet.flags |= weapon::ChangesHeight;
    }
    if (traits.flags & weapon::Falls) {
        const Unit* dropper = unit(side & 7, static_cast<int>(bullet.sourceSlot));
        bullet.flags |= weapon::ChangesHeight;
        bullet.vz = 0;
        // A falling bullet starts at the height of the unit that drops it, or on the ground if
        // there is none.
        bullet.z = dropper ? dropper->z : 0;
    }
    // A homing bullet flies in curves, so it gets twice the time of the straight line.
    if (traits.flags & weapon::Homing) bullet.ticksLeft *= 2;

    const int directions = projectileDirections(weapon);
    if (directions >= 2 && directions <= 32 && !(traits.flags & weapon::CyclesFrames)) {
        bullet.frame = bullet.direction = bullet.lastDirection = directionIndex(directions, dx, dy);
    }
    owner.linkObject(slot, SlotKind::Bullet);
    // Only bullets that really got a slot are recorded as shots.
    shots.push_back({ticks, side & 7, weapon, delay, sourceSlot, static_cast<u16>(fromX),
                     static_cast<u16>(fromY), static_cast<u16>(toX), static_cast<u16>(toY)});
    return slot;
}

// The blast's look and sound where a bullet ends.
static void bulletImpact(World& world, const Bullet& bullet, int px, int py) {
    const int type = world.weaponTemplate(static_cast<int>(bullet.weapon)).hitExplosion;
    if (type < 0 || type >= world.explosionCount()) return;
    world.playSound(world.explosionTemplate(type).sound, px >> 5, py >> 5);
    world.addExplosion(static_cast<int>(bullet.side), type, px, py, bullet.z, 0, 0, 0, 0);
}

static void bulletHits(World& world, const Bullet& bullet, int px, int py) {
    world.damageTiles(px, py, bullet.z, static_cast<int>(bullet.weapon), static_cast<int>(bullet.side),
                      static_cast<int>(bullet.sourceSlot), (bullet.flags & weapon::Deviator) != 0);
    bulletImpact(world, bullet, px, py);
}

// The damage falls on the aimed point, not on the bullet's own position, which rounding of the
// steps can leave slightly off. A bullet off the map ends without effect, and an aimed point off
// the map gets a blast but no damage.
static void bulletArrives(World& world, const Bullet& bullet) {
    if (!world.onMap(cellOf(bullet.x), cellOf(bullet.y))) return;
    const int px = bullet.targetX, py = bullet.targetY, x = px >> 5, y = py >> 5;
    Cell* target = world.cellAt(x, y);
    if (!target) return bulletImpact(world, bullet, px, py);

    if (static_cast<int>(bullet.weapon) == world.special(Special::SpiceWeapon)) {
        // Stays true only if the cell and all eight neighbours hold spice; a neighbour beyond the
        // map counts as bare. This has to be read before the cell is rewritten below, and it
        // decides between an amount of 4 and one of 2.
        bool surrounded = target->flags & cell::Spice;
        for (int dy = -1; dy <= 1 && surrounded; ++dy) {
            for (int dx = -1; dx <= 1 && surrounded; ++dx) {
                const Cell* near = world.cellAt(x + dx, y + dy);
                surrounded = near && near->flags & cell::Spice;
            }
        }
        target->tile = 794;
        target->mark = 0;
        target->flags = (target->flags & ~cell::Spice) | (surrounded ? 4u : 2u) << cell::SpiceShift;
        world.updateSpiceInRegion(x - 1, y - 1, x + 2, y + 2);
    }
    bulletHits(world, bullet, px, py);
}

// Moves the bullet by one tick; false means it has ended. The order matters: walls and the damage
// along the way are checked at the present position, before any movement.
bool World::updateBullet(Bullet& bullet) {
    const int side = static_cast<int>(bullet.side), weapon = static_cast<int>(bullet.weapon);
    // Once the shooter is dead or gone the bullet forgets its slot, so that whatever uses the slot
    // later is not taken for the shooter. This runs during the launch delay as well.
    if (bullet.sourceSlot != kNoSlot) {
        const int source = static_cast<int>(bullet.sourceSlot);
        const Unit* shooter = unit(side, source);
        const Building* turret = building(side, source);
        if (!(shooter && shooter->state != UnitState::Dead) &&
            !(turret && turret->state != UnitState::Dead)) {
            bullet.sourceSlot = kNoSlot;
        }
    }
    if (bullet.delay) {
        --bullet.delay;
        return true;
    }
    const Cell* below = cellAt(cellOf(bullet.x), cellOf(bullet.y));
    if (!below) return false;
    const int px = pixelOf(bullet.x), py = pixelOf(bullet.y);
    const formats::WeaponTemplate& traits = weaponTemplate(weapon);

    if (bullet.flags & weapon::StopsAtWalls && below->flags & cell::Wall) {
        bulletHits(*this, bullet, px, py);
        return false;
    }
    // In the second half of its flight such a bullet damages what lies beneath it every tick. With
    // 32 ticks in all, that begins at 15 left.
    if (bullet.flags & weapon::FullRange && bullet.speed &&
        static_cast<i64>(bullet.ticksLeft) * 2 < range16(traits.range, bullet.speed)) {
        damageTiles(px, py, bullet.z, weapon, side, static_cast<int>(bullet.sourceSlot), false);
    }
    if (bullet.flags & weapon::LeavesTrail) {
        addExplosion(side, traits.trailExplosion, px & 0x7fff, py, bullet.z, 0, 0, 0, 0);
    }
    if (bullet.flags & weapon::Homing) return flyHoming(*this, bullet);

    const int directions = projectileDirections(weapon);
    if (bullet.flags & weapon::CyclesFrames)
        bullet.frame = directions < 1 ? 0 : (bullet.frame + 1) % directions;

    if (bullet.flags & weapon::Falls) {
        const i32 landingSpeed = bullet.vz;
        bullet.vz += kGravity;
        // A falling bullet has no fixed aim: its target follows its position, so bulletArrives
        // strikes where it comes down.
        bullet.targetX = static_cast<u16>(px);
        bullet.targetY = static_cast<u16>(py);
        const i32 below0 = bullet.z - bullet.vz;
        if (below0 > 0) {
            bullet.z = below0;
        } else {
            // A bounce keeps the height and turns half the speed upward. It happens three times in
            // four, and only if the fall has reached 6554 (8192 of gravity less 1638), about a
            // tenth of a pixel per tick. This ends the ever smaller bounces.
            if (bullet.flags & weapon::Bounces && (draw() & 3) != 1 && landingSpeed >= -1638) {
                bullet.vz = -(bullet.vz >> 1);
            } else {
                bullet.z = 0;
                bulletArrives(*this, bullet);
                return false;
            }
        }
    } else if (bullet.ticksLeft == 0) {
        bulletArrives(*this, bullet);
        return false;
    } else {
        --bullet.ticksLeft;
    }
    if (bullet.flags & weapon::Arcs) {
        bullet.vz += kGravity;
        bullet.z -= bullet.vz;
    }
    bullet.x += bullet.dxStep;
    bullet.y += bullet.dyStep;
    return true;
}

// Steers towards the target, moves one step and bursts when it is reached or the time is up. While
// the target unit exists its position is copied each tick; if it dies, the bullet goes on to the
// last point copied.
static bool flyHoming(World& world, Bullet& bullet) {
    i32 targetHeight = 0;
    if (bullet.targetSlot != kNoSlot && bullet.targetSide != -1) {
        if (const Unit* target = world.unit(bullet.targetSide & 7, static_cast<int>(bullet.targetSlot))) {
            bullet.targetX = static_cast<u16>(pixelOf(target->x));
            bullet.targetY = static_cast<u16>(pixelOf(target->y));
            targetHeight = target->z;
            if (target->state == UnitState::Dead) {
                bullet.targetSlot = kNoSlot;
                bullet.targetSide = -1;
            }
        }
    }

    // The closer it is, the sharper it may turn.
    const int cellsX = (bullet.targetX >> 5) - cellOf(bullet.x),
              cellsY = (bullet.targetY >> 5) - cellOf(bullet.y);
    // This is the squared distance in cells. At 3 cells across and 1 down it is 10, which allows 6
    // direction steps in this tick; at 6 or less, 32 steps reach any direction.
    const int near = static_cast<u16>(cellsX * cellsX + cellsY * cellsY);
    const int turns = near > 16   ? 1
                      : near > 14 ? 2
                      : near > 12 ? 3
                      : near > 10 ? 4
                      : near > 8  ? 6
                      : near > 6  ? 8
                                  : 32;
    bullet.speed = world.weaponTemplate(static_cast<int>(bullet.weapon)).speed;
    const int directions = world.projectileDirections(static_cast<int>(bullet.weapon)) & 0xff;
    if (directions < 1 || directions > 32) return false;

    const int px = pixelOf(bullet.x), py = pixelOf(bullet.y);
    const int wanted = angle12(bullet.targetX - px, bullet.targetY - py) / (4096 / directions) % directions;
    int current = bullet.direction;
    for (int i = 0; i < turns && current != wanted; ++i) {
        // Compares both ways round and takes the shorter. With 16 directions, going from 14 to 2
        // is 4 steps clockwise against 12, so it passes 15, 0 and 1. A tie goes counterclockwise.
        const int clockwise = (directions + wanted - current) % directions;
        const int counter = (directions + current - wanted) % directions;
        current = (current + directions + (clockwise < counter ? 1 : -1)) % directions;
    }
    // A difference of 16 is an about-turn for weapons with 32 directions, and it can't occur with
    // 16 or fewer. The bullet then moves once more and bursts in the next call at the latest.
    const int turned = bullet.lastDirection - current + 16;
    if ((turned == 0 || turned == 32) && bullet.ticksLeft) bullet.ticksLeft = 1;
    bullet.lastDirection = bullet.direction = current;
    bullet.frame = bullet.flags & weapon::CyclesFrames ? (bullet.frame + 1) % directions : current;

    // The table has 512 entries for each of 32 headings, indexed by speed in 32nds of a pixel.
    // With 16 directions, heading 5 at 8 pixels per tick reads 10 * 512 + 256 = 5376. A speed of
    // 16 pixels or more would run into the next heading's entries.
    const int index =
        current * (32 / directions) * 512 + static_cast<int>(static_cast<i64>(bullet.speed) * 32 / 65536);
    bullet.x += sinTableFlat(index);
    bullet.y -= cosTableFlat(index);
    if (bullet.x < 0 || bullet.y < 0 || !world.onMap(cellOf(bullet.x), cellOf(bullet.y))) return false;

    // Closes half the height gap each tick, but at most 2 pixels. A target height of 0 leaves the
    // bullet's height as it is.
    if (targetHeight) {
        const i32 climb = targetHeight - bullet.z, half = climb / 2;
        bullet.z += climb >= 2 ? std::min(half, 0x20000) : std::max(half, -0x20000);
    }
    // Both helpers give the 8-pixel block of a position, and the target counts as reached when the
    // blocks agree on both axes. Pixels 100 and 103 share block 12, while 104 is in block 13.
    const auto block = [](i32 position) { return (static_cast<i64>(position) + 4) / (1 << 19); };
    const auto targetBlock = [](int pixel) { return (static_cast<i64>(pixel) << 16 | 4) / (1 << 19); };
    const bool reached =
        block(bullet.x) == targetBlock(bullet.targetX) && block(bullet.y) == targetBlock(bullet.targetY);
    // The time is counted down only if some is left, so it can't go below 0. When it runs out, the
    // bullet bursts where it is, even far from its target.
    if (bullet.ticksLeft == 0 || (--bullet.ticksLeft, reached)) {
        bulletHits(world, bullet, pixelOf(bullet.x), pixelOf(bullet.y));
        return false;
    }
    return true;
}

} // namespace vyr::game
