// Vehicles turn smoothly, leave prints on sand and raise dust.
#include "game/world/world.h"
#include "render/battlefield/motion.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

// Facings run to 32 a turn.
float turnTowards(float from, int to, float share) {
    // The shorter way round, from -16 to 16: from 31 to 1 is 2 steps forward, not 30 back.
    const float difference = std::remainder(static_cast<float>(to) - from, 32.0f);
    // More than 6 steps off is not smoothed but taken over at once.
    const float turned = std::abs(difference) > 6 ? static_cast<float>(to) : from + difference * share;
    return turned < 0 ? turned + 32 : turned >= 32 ? turned - 32 : turned;
}

} // namespace

void Effects::watchUnits(const Frame& frame) {
    for (const game::Side& side : frame.world.sides) {
        // The visuals run parallel to the side's unit slots. An empty slot gets type -1, so the
        // next unit in it starts afresh even if it is of the same type.
        auto& visuals = unitVisuals_[static_cast<std::size_t>(side.index)];
        visuals.resize(side.units.size());
        for (std::size_t slot = 0; slot < visuals.size(); ++slot)
            if (!side.units[slot].inUse) visuals[slot].type = -1;
        for (const game::Unit& unit : liveUnits(side))
            if (unit.type < game::kUnitTypes) watchUnit(frame, unit, visuals[unit.slot]);
    }
}

void Effects::watchUnit(const Frame& frame, const game::Unit& unit, UnitVisual& visual) {
    constexpr std::uint32_t kAway = game::unit::Airborne | game::unit::Carried | game::unit::Hidden;
    const formats::UnitTemplate& traits = templates_.unit(static_cast<int>(unit.type));
    const auto type = static_cast<std::int32_t>(unit.type);
    // Positions are fixed point with 16 bits of fraction; the result is in world pixels.
    const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
    const bool away = traits.isInfantry || (unit.flags & kAway) || traits.kind == game::kind::Worm;
    // A unit that is away is reset in every frame. When it returns, its type differs from -1, so
    // it begins where it now stands, without a trail from where it left.
    if (away || visual.type != type) {
        visual = {.type = away ? -1 : type,
                  .facing = static_cast<float>(unit.facing & 31),
                  .turretFacing = static_cast<float>(unit.turretFacing & 31),
                  .x = x,
                  .y = y};
        return;
    }
    const float dx = x - visual.x, dy = y - visual.y, moved = std::hypot(dx, dy);
    // Stored before the early returns below, so that the next frame measures from here whatever
    // happens in this one.
    visual.x = x;
    visual.y = y;
    if (frame.seconds <= 0) return;
    // A cell and a half in one frame is no driving. Dropping the trail avoids a mark drawn
    // straight across the gap.
    if (moved > 48) { // it jumped
        visual.trail = {};
        return;
    }

    // Where the drive knows the unit, its smooth facings are used as they are; otherwise the
    // visual follows the game's facings itself.
    if (const SmoothDrive::Out* driven =
            drive ? drive->out(static_cast<int>(unit.side), static_cast<int>(unit.slot)) : nullptr) {
        visual.facing = driven->facing;
        visual.turretFacing = driven->turret;
    } else {
        // The share of the turn made in this frame, about 0.28 at 60 frames a second; the exponent
        // keeps the pace the same at other rates.
        const float share = 1 - std::exp(-20 * frame.seconds);
        visual.facing = turnTowards(visual.facing, unit.facing & 31, share);
        visual.turretFacing = turnTowards(visual.turretFacing, unit.turretFacing & 31, share);
    }
    // Read before the idle time is reset below, or a vehicle that has just started would never
    // count as rested.
    const bool rested = visual.idle > 0.6f;
    visual.moving = moved > 0.02f;
    visual.idle = visual.moving ? 0 : visual.idle + frame.seconds;

    const int viewer = frame.world.viewSide >= 0 ? frame.world.viewSide : frame.world.localSide;
    // Tracks and dust would give away a cloaked unit of another side. Its owner still sees them.
    if ((unit.flags & game::unit::Cloaked) && static_cast<int>(unit.side) != viewer) {
        visual.trail = {};
        return;
    }
    // Called for standing vehicles too, because turning on the spot also leaves marks. Dust needs
    // movement, which also keeps moved above 0 in the division below.
    layTread(frame, visual, moved);
    if (visual.moving && frame.view(64, 96).has(x, y) && !frame.hidden(x, y))
        raiseDust(frame, visual, moved, {dx / moved, dy / moved}, rested);
}

std::uint32_t Effects::addTread(Tread tread) {
    // Serial 0 stands for no tread, so the count skips it when it wraps round.
    if (++lastTread_ == 0) ++lastTread_;
    tread.serial = lastTread_;
    // A ring: new treads overwrite the oldest. A `before` may thus name a tread that is gone,
    // which shows when the serial in its place differs.
    treads_[lastTread_ % treads_.size()] = tread;
    return lastTread_;
}

// A point every few pixels and in every bend. The mark fades out where the vehicle leaves the sand, and in
// again from there when it comes back.
void Effects::layTread(const Frame& frame, UnitVisual& visual, float moved) {
    constexpr float kGap = 4, kBend = 0.12f;
    Trail& trail = visual.trail;
    // Far outside the view the trail is forgotten; when the vehicle comes near again it starts a
    // new one.
    if (!frame.view(576, 608).has(visual.x, visual.y)) {
        trail = {};
        return;
    }
    // Facing 0 becomes -pi/2, which is up as y runs downwards, and facing 8 becomes 0, to the
    // right.
    const float heading = visual.facing * fx::kPi / 16 - fx::kPi / 2;
    if (!trail.begun) {
        trail.begun = true;
        trail.heading = trail.laidHeading = heading;
    }
    // Adds up the signed turns, taking the shorter way, so passing from 31 to 0 makes no jump.
    trail.turned += std::remainder(heading - trail.heading, fx::kTurn);
    trail.heading = heading;
    trail.travel += moved;
    trail.sinceTread += moved;
    const bool far = trail.sinceTread >= kGap;
    // Compared with the heading of the last laid point, not of the last frame, so slow turning
    // adds up until it passes 0.12 radians, about 7 degrees.
    if (!far && std::abs(std::remainder(heading - trail.laidHeading, fx::kTurn)) < kBend) return;
    // Keeps the rest for an even spacing: 9.5 pixels leave 1.5. A single point is laid even if
    // several gaps were crossed.
    if (far) trail.sinceTread = std::fmod(trail.sinceTread, kGap);
    trail.laidHeading = heading;

    // Counted between cell centres: x = 48 gives 1.0, the middle of cell 1, and x = 64 gives 1.5,
    // halfway to cell 2.
    const float cornerX = visual.x / 32 - 0.5f, cornerY = visual.y / 32 - 0.5f;
    const int left = static_cast<int>(std::floor(cornerX)), top = static_cast<int>(std::floor(cornerY));
    const auto takes = [&](int cellX, int cellY) {
        // Beyond the map the nearest edge cell counts, so marks don't fade just because the map
        // ends.
        const game::Cell* cell = frame.world.cellAt(std::clamp(cellX, 0, frame.world.width - 1),
                                                    std::clamp(cellY, 0, frame.world.height - 1));
        return cell && (cell->flags & (game::cell::Sand | game::cell::Concrete)) == game::cell::Sand ? 1.0f
                                                                                                     : 0.0f;
    };
    const float u = cornerX - static_cast<float>(left), v = cornerY - static_cast<float>(top);
    // Blends the four cells around the point, so the grip changes gradually over the width of a
    // cell rather than at its border.
    const float grip = std::lerp(std::lerp(takes(left, top), takes(left + 1, top), u),
                                 std::lerp(takes(left, top + 1), takes(left + 1, top + 1), u), v);

    // Prints need full grip, a full gap of travel and a vehicle without wheels; points laid for a
    // bend alone carry none.
    Tread tread{.x = visual.x,
                .y = visual.y,
                .angle = heading,
                .travel = trail.travel,
                .turned = trail.turned,
                .grip = grip,
                .before = trail.last,
                .type = visual.type,
                .onSpot = !far && !visual.moving,
                .print = far && grip >= 0.999f && !wheeled_[static_cast<std::size_t>(visual.type)]};
    if (grip <= 0) {
        // One last point with grip 0 lets the mark fade out towards it. After that, points off the
        // sand are not laid; only the latest is remembered in `left`.
        if (trail.last != 0) addTread(tread);
        trail.last = 0;
        tread.before = 0;
        tread.onSpot = false;
        trail.left = tread;
        return;
    }
    // The remembered point goes into the ring first, so that the new one can name it as its
    // predecessor and the mark fades in from grip 0.
    if (trail.last == 0 && trail.left) tread.before = addTread(*trail.left);
    trail.left.reset();
    trail.last = addTread(tread);
}

void Effects::raiseDust(const Frame& frame, UnitVisual& visual, float moved, Way way, bool setsOff) {
    const std::uint32_t flags = cellFlags(frame.world, visual.x, visual.y);
    const bool concrete = flags & game::cell::Concrete, sand = !concrete && (flags & game::cell::Sand);
    // A lambda, so the terrain is looked up only when dust is really thrown.
    const auto ground = [&] { return fx::times(terrainColour(frame, visual.x, visual.y), 1.08f); };
    if (setsOff && startDust) {
        const Colour colour = ground();
        const int count = concrete ? 2 : sand ? 9 : 5;
        for (int i = 0; i < count; ++i) {
            // Puffs go alternately to the two sides; (-way.y, way.x) is the direction across the
            // way.
            const float side = i % 2 ? 1.0f : -1.0f;
            add({.at = {visual.x - 9 * way.x - side * rnd(3, 7) * way.y,
                        visual.y - 9 * way.y + side * rnd(3, 7) * way.x, 1},
                 .speed = {-rnd(14, 30) * way.x - side * rnd(4, 12) * way.y + 3.5f,
                           -rnd(14, 30) * way.y + side * rnd(4, 12) * way.x, rnd(4, 10)},
                 .drag = 2,
                 .life = rnd(0.7f, 1.3f),
                 .size = {rnd(5, 8), rnd(16, 24)},
                 .colour = {withAlpha(colour, concrete ? 60 : 105), withAlpha(colour, 0)},
                 .tex = Tex::Smoke,
                 .angle = 6.28f * rnd(),
                 .spin = rnd(-0.8f, 0.8f)});
        }
    }
    if (concrete) return;
    const bool wheels = wheeled_[static_cast<std::size_t>(visual.type)];
    // On sand one puff for every 5 pixels with wheels or 7 without; on other ground 11 and 15.4.
    const float gap = (wheels ? 5 : 7) * (sand ? 1 : 2.2f);
    // What is left over carries into the next frame: with a gap of 7, a rest of 2 and 16 moved
    // make 18, so two puffs and a new rest of 4.
    for (visual.dustGap += moved; visual.dustGap >= gap; visual.dustGap -= gap) {
        const Colour colour = ground();
        add({.at = {visual.x - 10 * way.x + rnd(-3, 3), visual.y - 10 * way.y + rnd(-3, 3), 1},
             .speed = {-8 * way.x + rnd(-5, 5) + 3.5f, -8 * way.y + rnd(-4, 4), rnd(3, 9)},
             .drag = 1.2f,
             .life = rnd(0.8f, 1.4f),
             .size = {rnd(5, 7), rnd(16, 22)},
             .colour = {withAlpha(colour, wheels ? 110 : 90), withAlpha(colour, 0)},
             .tex = Tex::Smoke,
             .angle = 6.28f * rnd(),
             .spin = rnd(-0.8f, 0.8f)});
    }
}

} // namespace vyr::render
