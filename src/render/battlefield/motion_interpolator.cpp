/*
 * Shifts units, bullets and explosions to in-between places for one drawn frame and puts them back
 * afterwards. The order is beforeTick, the tick, apply, drawing, restore: beforeTick records the
 * old places by side and slot, apply writes blended places into the world itself, and restore
 * writes the simulated ones back from saved_. Units also pass through an optional drive and a
 * smoothing step, and drawn_ remembers where each ended up. Between frames, applyDrawn,
 * restoreDrawn and toSim use drawn_ to translate between the picture and the simulation.
 */
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/motion.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

// Whoever moved further than this was put there, and did not drive.
constexpr int kJump = 48 << 16;
// Places are 16.16 fixed point, so a bullet may cover 128 pixels per axis in one tick before it
// counts as moved by other means.
constexpr int kBulletJump = 128 << 16;
// A unit with one of these flags is still blended between ticks, but gets neither the drive nor
// the smoothing.
constexpr std::uint32_t kNoGroundUnit = game::unit::Hidden | game::unit::Carried | game::unit::Airborne;

// Tests each axis on its own, limit included, so with 48 pixels a step of 48 by 48 still passes.
// The 64-bit difference cannot overflow for coordinates at opposite ends of the range.
bool within(std::int32_t x0, std::int32_t y0, std::int32_t x1, std::int32_t y1, int distance) {
    return std::abs(static_cast<std::int64_t>(x0) - x1) <= distance &&
           std::abs(static_cast<std::int64_t>(y0) - y1) <= distance;
}

std::int32_t between(std::int32_t before, std::int32_t now, double alpha) {
    return before + static_cast<std::int32_t>((static_cast<double>(now) - before) * alpha);
}

} // namespace

// The fine heading counts only while it agrees with the unit's 32-step facing. Otherwise the
// facing decides, at 2048 per step: facing 8 gives 16384, a quarter of 65536.
int headingAsDrawn(const game::World& world, const game::Unit& unit) {
    const int heading = unit.modernHeading;
    if (heading >= 0 && game::facingOf(heading) == (unit.facing & 31) && world.isModernVehicle(unit))
        return heading;
    return (unit.facing & 31) * 2048;
}

// Forgets the saved places without writing them back, so it must not come between apply and
// restore. The per-tick tables may keep old entries because nothing reads them while recorded_ is
// false.
void MotionInterpolator::reset() {
    recorded_ = false;
    saved_.clear();
    for (std::vector<Drawn>& side : drawn_) side.clear();
}

// Must see the simulated places, so an earlier apply has to be restored first. Each table is
// rebuilt at the list's present size, which leaves no entry from an earlier tick in a free slot.
void MotionInterpolator::beforeTick(const game::World& world) {
    for (std::size_t s = 0; s < world.sides.size(); ++s) {
        const game::Side& side = world.sides[s];
        units_[s].assign(side.units.size(), {});
        bullets_[s].assign(side.bullets.size(), {});
        explosions_[s].assign(side.explosions.size(), {});
        for (const game::Unit& unit : liveUnits(side))
            units_[s][unit.slot] = {unit.x,
                                    unit.y,
                                    unit.z,
                                    static_cast<std::int32_t>(unit.type),
                                    0,
                                    unit.facing,
                                    unit.turretFacing,
                                    headingAsDrawn(world, unit)};
        // The remaining ticks are kept as the stamp by which apply tells a bullet from a later one
        // in the same slot.
        for (const game::Bullet& bullet : liveBullets(side))
            bullets_[s][bullet.slot] = {
                bullet.x,         bullet.y, bullet.z, static_cast<std::int32_t>(bullet.weapon),
                bullet.ticksLeft, 0,        0,        0};
        for (const game::Explosion& explosion : liveExplosions(side))
            explosions_[s][explosion.slot] = {
                explosion.x, explosion.y, explosion.z, static_cast<std::int32_t>(explosion.type), 0, 0, 0, 0};
    }
    recorded_ = true;
}

// Starts by dropping saved_, so a second call without restore would lose the simulated places. At
// alpha 1 or above nothing is blended, but units still go through moveUnit for drive and
// smoothing.
void MotionInterpolator::apply(game::World& world, float alpha, float smoothSeconds, SmoothDrive* drive) {
    saved_.clear();
    applied_ = true;
    // moveUnit compares this count with the unit's last drawn frame to notice a gap.
    ++frame_;
    // The blend share depends on elapsed time, not on the number of frames: 0.016 seconds close
    // about 33% of the gap, and two frames of 0.008 close just as much. Zero seconds close
    // nothing.
    const Frame frame{recorded_ && alpha < 1, std::clamp(static_cast<double>(alpha), 0.0, 1.0), smoothSeconds,
                      smoothSeconds > 0 ? 1 - std::exp(-smoothSeconds / 0.04) : 0, drive};

    // Bullets and explosions only have their place between two ticks.
    const auto move = [&](auto& object, Kind kind, std::uint8_t side, const Previous& before, int jump) {
        // Objects that stayed put need no entry in saved_, and those that jumped are drawn at
        // their new place at once.
        if ((before.x == object.x && before.y == object.y && before.z == object.z) ||
            !within(before.x, before.y, object.x, object.y, jump))
            return;
        saved_.push_back({kind, side, object.slot, object.x, object.y, object.z});
        object.x = between(before.x, object.x, frame.alpha);
        object.y = between(before.y, object.y, frame.alpha);
        object.z = between(before.z, object.z, frame.alpha);
    };
    for (std::uint8_t s = 0; s < world.sides.size(); ++s) {
        game::Side& side = world.sides[s];
        // Resizing keeps the existing entries, which carry the smoothing from frame to frame, and
        // makes room for the slots that moveUnit indexes unchecked.
        drawn_[s].resize(side.units.size());
        for (game::Unit& unit : liveUnits(side)) moveUnit(world, unit, frame);
        if (!frame.interpolate) continue;
        for (game::Bullet& bullet : liveBullets(side)) {
            // The list may have grown during the tick, and a new slot has no record to blend from.
            if (bullet.slot >= bullets_[s].size()) continue;
            const Previous& before = bullets_[s][bullet.slot];
            // More ticks left than before means a new bullet in an old slot: recorded with 3 and
            // now at 40, it is not blended.
            if (before.kind == static_cast<std::int32_t>(bullet.weapon) && before.stamp >= bullet.ticksLeft)
                move(bullet, Kind::Bullet, s, before, kBulletJump);
        }
        for (game::Explosion& explosion : liveExplosions(side)) {
            if (explosion.slot >= explosions_[s].size()) continue;
            const Previous& before = explosions_[s][explosion.slot];
            if (before.kind == static_cast<std::int32_t>(explosion.type))
                move(explosion, Kind::Explosion, s, before, kJump);
        }
    }
}

// Works on local copies in three stages: blend between ticks, let the drive adjust, then smooth.
// The unit is written only at the end, so the drive still finds the simulated place in it.
void MotionInterpolator::moveUnit(const game::World& world, game::Unit& unit, const Frame& frame) {
    const std::size_t side = unit.side;
    const auto type = static_cast<std::int32_t>(unit.type);
    const Previous* before = nullptr;
    // A slot that now holds another type is treated as having no past.
    if (recorded_ && unit.slot < units_[side].size() && units_[side][unit.slot].kind == type)
        before = &units_[side][unit.slot];

    std::int32_t x = unit.x, y = unit.y, z = unit.z;
    if (frame.interpolate && before && within(before->x, before->y, x, y, kJump)) {
        x = between(before->x, x, frame.alpha);
        y = between(before->y, y, frame.alpha);
        z = between(before->z, z, frame.alpha);
    }

    const formats::UnitTemplate& traits = world.unitTemplate(unit.type);
    const bool onGround = !(unit.flags & kNoGroundUnit);
    const bool worm = traits.kind == game::kind::Worm;
    const bool docking = traits.kind == game::kind::Harvester && unit.animFrame != 0;
    if (frame.drive && onGround && !traits.isInfantry && !worm && !docking) {
        float driveX = static_cast<float>(x) / 65536, driveY = static_cast<float>(y) / 65536;
        const float fromX = driveX, fromY = driveY;
        // Without a record the unit's present directions stand in for the previous ones, so no
        // turn appears between them.
        if (before) {
            frame.drive->unit(world, unit, before->facing, before->turretFacing, before->heading, driveX,
                              driveY);
        } else {
            frame.drive->unit(world, unit, unit.facing, unit.turretFacing, headingAsDrawn(world, unit),
                              driveX, driveY);
        }
        // A place that the drive left alone keeps its last bits.
        if (driveX != fromX) x = static_cast<std::int32_t>(std::lround(static_cast<double>(driveX) * 65536));
        if (driveY != fromY) y = static_cast<std::int32_t>(std::lround(static_cast<double>(driveY) * 65536));
    }

    Drawn& drawn = drawn_[side][unit.slot];
    // True for a unit that is new in its slot or was not handled in the previous frame. Last drawn
    // in frame 99 and now in 101, it is set down directly and does not glide from a stale place.
    const bool jumped = (recorded_ && !before) || drawn.frame + 1 != frame_;
    if (frame.smoothSeconds >= 0 && onGround) {
        if (!jumped && !worm && drawn.valid && drawn.type == type && within(drawn.x, drawn.y, x, y, kJump)) {
            // With a gap of 10 pixels and a blend of 0.33, the unit covers 3.3 pixels now and a
            // third of the rest next time.
            drawn.smoothX += (x - drawn.smoothX) * frame.blend;
            drawn.smoothY += (y - drawn.smoothY) * frame.blend;
            // Such an approach never quite arrives by itself, so the last 1/1024 of a pixel (64 of
            // 65536) is skipped.
            if (std::abs(x - drawn.smoothX) < 64 && std::abs(y - drawn.smoothY) < 64) {
                drawn.smoothX = x;
                drawn.smoothY = y;
            }
            x = static_cast<std::int32_t>(std::lround(drawn.smoothX));
            y = static_cast<std::int32_t>(std::lround(drawn.smoothY));
        } else {
            drawn.smoothX = x;
            drawn.smoothY = y;
            drawn.valid = !worm;
        }
    } else {
        // Clearing valid makes the unit start afresh at its real place when smoothing next
        // applies, for example after landing.
        drawn.smoothX = x;
        drawn.smoothY = y;
        drawn.valid = false;
    }
    drawn.type = type;
    drawn.x = x;
    drawn.y = y;
    drawn.z = z;
    drawn.frame = frame_;

    // Comes after drawn_ is filled, because standsElsewhere needs the drawn place even of a unit
    // that was not shifted in this frame.
    if (x == unit.x && y == unit.y && z == unit.z) return;
    saved_.push_back({Kind::Unit, static_cast<std::uint8_t>(side), unit.slot, unit.x, unit.y, unit.z});
    unit.x = x;
    unit.y = y;
    unit.z = z;
}

// Finds objects by side and slot, so the lists must not shrink between saving and this call.
// Emptying the list makes a repeated call harmless.
void MotionInterpolator::put(game::World& world, std::vector<Saved>& saved) {
    const auto write = [](auto& object, const Saved& old) {
        object.x = old.x;
        object.y = old.y;
        object.z = old.z;
    };
    for (const Saved& old : saved) {
        game::Side& side = world.sides[old.side];
        switch (old.kind) {
        case Kind::Unit: write(side.units[old.slot], old); break;
        case Kind::Bullet: write(side.bullets[old.slot], old); break;
        case Kind::Explosion: write(side.explosions[old.slot], old); break;
        }
    }
    saved.clear();
}

void MotionInterpolator::restore(game::World& world) {
    put(world, saved_);
    applied_ = false;
}

// Gives the drawn entry only if it differs from the unit's present place. Another type in the slot
// or a distance above 48 pixels on either axis means the entry no longer describes this unit.
const MotionInterpolator::Drawn* MotionInterpolator::standsElsewhere(const game::Unit& unit) const {
    const std::vector<Drawn>& side = drawn_[unit.side];
    if (unit.slot >= side.size()) return nullptr;
    const Drawn& drawn = side[unit.slot];
    if (drawn.type != static_cast<std::int32_t>(unit.type) ||
        (drawn.x == unit.x && drawn.y == unit.y && drawn.z == unit.z) ||
        !within(drawn.x, drawn.y, unit.x, unit.y, kJump))
        return nullptr;
    return &drawn;
}

// Calls may nest, and only the outermost moves units. Between apply and restore the world already
// holds the drawn places, so nothing is saved or moved.
void MotionInterpolator::applyDrawn(game::World& world) {
    if (nesting_++ > 0) return;
    savedDrawn_.clear();
    if (applied_) return;
    for (game::Side& side : world.sides) {
        for (game::Unit& unit : liveUnits(side)) {
            const Drawn* drawn = standsElsewhere(unit);
            if (!drawn) continue;
            savedDrawn_.push_back(
                {Kind::Unit, static_cast<std::uint8_t>(unit.side), unit.slot, unit.x, unit.y, unit.z});
            unit.x = drawn->x;
            unit.y = drawn->y;
            unit.z = drawn->z;
        }
    }
}

// Needs one call for each applyDrawn. Inner calls just count down, the last one puts the units
// back, and a surplus call does nothing.
void MotionInterpolator::restoreDrawn(game::World& world) {
    if (nesting_ > 0 && --nesting_ == 0) put(world, savedDrawn_);
}

// Shifts a point in the picture by the offset of the nearest displaced unit: drawn at 100 and
// simulated at 103, it turns 101 into 104. With no such unit within 20 pixels the point stays.
// While the world holds drawn places, no translation is needed.
void MotionInterpolator::toSim(const game::World& world, float& x, float& y) const {
    if (applied_ || nesting_ > 0) return;
    float nearest = 400; // 20 pixels, squared
    float moveX = 0, moveY = 0;
    for (const game::Side& side : world.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            const Drawn* drawn = standsElsewhere(unit);
            if (!drawn) continue;
            const float dx = static_cast<float>(drawn->x) / 65536 - x;
            const float dy = static_cast<float>(drawn->y) / 65536 - y;
            if (dx * dx + dy * dy >= nearest) continue;
            nearest = dx * dx + dy * dy;
            moveX = static_cast<float>(unit.x - drawn->x) / 65536;
            moveY = static_cast<float>(unit.y - drawn->y) / 65536;
        }
    }
    x += moveX;
    y += moveY;
}

} // namespace vyr::render
