/*
 * Turns the cell-by-cell driving of the simulation into smooth motion for drawing. beginFrame sets
 * the clock and the blend between ticks, then unit runs once a frame for a vehicle: it blends the
 * facings, lets followWay foresee and remember corners, has curve round them off, and fades out
 * sudden changes of the offset. The moved position goes back through x and y, while travel, speed
 * and turning gather in a state kept by side and slot, which out hands over for the current frame.
 * A vehicle that misses a frame, changes type or jumps far starts with a new state.
 */
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/motion.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <numbers>

namespace vyr::render {

namespace {

constexpr float kStep = std::numbers::pi_v<float> / 16; // radians in a facing

// Into 0 .. 32.
float turn(float facing) {
    // fmod keeps the sign, so -3 stays -3 and needs the 32 added to become 29.
    facing = std::fmod(facing, 32.0f);
    return facing < 0 ? facing + 32 : facing;
}

// The short way round, -16 .. 16.
float wrapped(float difference) {
    // From 30 to 2 the difference is -28, which becomes 4: on through 0, not back through 16.
    // Exactly half a turn comes out as +16 whatever its sign was.
    difference = turn(difference);
    return difference > 16 ? difference - 32 : difference;
}

float length(float x, float y) {
    return std::sqrt(x * x + y * y);
}

// How far the simulated body or turret has turned between two ticks.
float simulatedFacing(int now, int before, int wanted, int delay, int wait, float alpha) {
    const int facing = now & 31;
    // The part of a facing turned in one tick, as a turn by one facing is spread over delay + 1
    // ticks.
    const float rate = 1.0f / static_cast<float>(delay + 1);
    const float turned = wrapped(static_cast<float>(facing - (before & 31)));
    if (wanted < 0 || wanted == facing) {
        // The last facing was reached in this tick, so only the rest of that step is drawn: with
        // delay 3, going from 4 to 5 runs from 4.75 at alpha 0 to 5 at alpha 1. A change of more
        // than one facing is no ordinary turn and is shown at once.
        if (turned == 0 || std::abs(turned) > 1.01f) return static_cast<float>(facing);
        return turn(static_cast<float>(facing) + rate * (alpha - 1) * (turned > 0 ? 1.0f : -1.0f));
    }
    // Still turning: the wait left tells how far the body is on its way to the next whole facing.
    // With delay 3, a wait of 3 gives -0.25 to 0 over the tick, and a wait of 0 gives 0.5 to 0.75.
    float ahead = (static_cast<float>(delay - wait - 1) + alpha) * rate;
    // Without a step in this tick there is nothing to catch up on, and a negative value would
    // swing the body backwards first.
    if (turned == 0) ahead = std::max(ahead, 0.0f);
    ahead = std::clamp(ahead, -rate, 1.0f);
    return turn(static_cast<float>(facing) +
                (wrapped(static_cast<float>(wanted - facing)) < 0 ? -ahead : ahead));
}

} // namespace

// Facing 0 points to negative y and 8 to positive x, hence the swapped arguments and the minus.
// Two zeros give no useful direction, so callers check the length first.
float SmoothDrive::facingOf(float dx, float dy) {
    return turn(std::atan2(dx, -dy) / kStep);
}

void SmoothDrive::reset() {
    // Empty lists are enough: unit makes them long enough again and treats what it finds there as
    // new.
    for (std::vector<State>& side : states_) side.clear();
}

void SmoothDrive::beginFrame(double clock, float alpha, float seconds) {
    // Counting up here makes every earlier result stale for out, and lets unit see whether a
    // vehicle was also handled in the frame before.
    ++frame_;
    clock_ = clock;
    alpha_ = std::clamp(alpha, 0.0f, 1.0f);
    // The cap keeps one long frame from counting as a long stretch of driving. Zero means time
    // stands still, and the smoothing then leaves its values alone.
    seconds_ = std::clamp(seconds, 0.0f, 0.1f);
}

const SmoothDrive::Out* SmoothDrive::out(int side, int slot) const {
    if (side < 0 || side >= game::kSides || slot < 0) return nullptr;
    const std::vector<State>& states = states_[side];
    if (static_cast<std::size_t>(slot) >= states.size()) return nullptr;
    const State& state = states[slot];
    // Null also for a slot not handled in this frame. The pointer leads into the list of the side,
    // which unit may resize, so it must not be kept across calls of unit.
    return state.type >= 0 && state.frame == frame_ ? &state.out : nullptr;
}

// Describes the bend at b on the way from a to c. On false the corner passed in is left untouched.
bool SmoothDrive::makeCorner(Corner& corner, Vec a, Vec b, Vec c) {
    const float before = length(b.x - a.x, b.y - a.y);
    const float after = length(c.x - b.x, c.y - b.y);
    // Legs this short give no reliable direction, and a length of zero would be divided by below.
    if (before < 4 || after < 4) return false;
    const Vec in{(b.x - a.x) / before, (b.y - a.y) / before};
    const Vec out{(c.x - b.x) / after, (c.y - b.y) / after};
    const float along = in.x * out.x + in.y * out.y;
    // The limits are cosines: bends under about 6 degrees need no curve, and those over about 139
    // degrees get none. A turn of 135 degrees still passes.
    if (along > 0.995f || along < -0.75f) return false; // straight on, or back
    corner = {};
    corner.valid = true;
    corner.at = b;
    corner.in = in;
    corner.out = out;
    // The curve starts and ends this far from the corner. Its middle lies cut * |out - in| / 4 off
    // the corner, so the 22 holds that to 5.5. A right angle between legs of 32 gives the least of
    // 15.6, 14, 14.4 and 14.4, so 14. With 0.45 of a leg at most, the curves at its two ends
    // cannot overlap.
    corner.cut = std::min({22 / length(out.x - in.x, out.y - in.y), 14.0f, 0.45f * before, 0.45f * after});
    const int inFacing = static_cast<int>(std::lround(facingOf(in.x, in.y))) & 31;
    // The mask leaves the eight directions 0, 4 .. 28, the same form as the step facing in unit.
    corner.outFacing = static_cast<int>(std::lround(facingOf(out.x, out.y))) & 28;
    const int steps = static_cast<int>(std::abs(wrapped(static_cast<float>(corner.outFacing - inFacing))));
    // At least 1, because curve divides by it.
    corner.turnSteps = std::max(1, steps);
    // A right angle is 8 facings and counts as sharp, half of that does not. For sharp corners
    // this part of the curve on either side of its middle is kept for turning on the spot.
    corner.slow = steps > 6 ? 0.18f : 0;
    return true;
}

// Notes the corner that was passed and the one ahead.
void SmoothDrive::followWay(State& state, const game::Unit& unit, Vec at) {
    const Vec way{static_cast<float>(unit.stepX) / 65536, static_cast<float>(unit.stepY) / 65536};
    // A new target of the step means the old one was reached or given up. This has to be settled
    // before the corner ahead is looked for, since that starts from the new segment.
    if (unit.stepX != state.wayX || unit.stepY != state.wayY) {
        const Vec old{static_cast<float>(state.wayX) / 65536, static_cast<float>(state.wayY) / 65536};
        // Far from the old target the vehicle was sent elsewhere on its way, and the new segment
        // then starts where it is now.
        const bool passedOld = length(at.x - old.x, at.y - old.y) < 24;
        const float step = length(way.x - old.x, way.y - old.y);
        const Corner& next = state.next;
        // Did the vehicle turn as the curve foresaw?
        if (passedOld && next.valid && state.committed && std::abs(next.at.x - old.x) <= 1 &&
            std::abs(next.at.y - old.y) <= 1 && step > 1 &&
            ((way.x - old.x) * next.out.x + (way.y - old.y) * next.out.y) / step > 0.99f) {
            // Must be copied before next is made invalid below, as next refers to the same corner.
            // The second half of its curve is drawn from previous.
            state.previous = next;
        } else {
            state.previous.valid = false;
        }
        state.segmentValid = true;
        state.segment = passedOld ? old : at;
        state.next.valid = false;
        state.wayX = unit.stepX;
        state.wayY = unit.stepY;
    }

    const bool moving = unit.stepsLeft != 0;
    int cellX = -1, cellY = -1;
    if (moving) {
        // The next cell is the last entry of the route in use. It counts only if it touches the
        // cell now being driven to, otherwise the corner would be drawn towards a place not next
        // on the way.
        if (unit.routeLen >= 1 && unit.routeLen <= 12) {
            const auto step = static_cast<std::size_t>(unit.routeLen - 1);
            const int dx = std::abs(unit.routeX[step] - game::cellOf(unit.stepX));
            const int dy = std::abs(unit.routeY[step] - game::cellOf(unit.stepY));
            if (std::max(dx, dy) == 1) {
                cellX = unit.routeX[step];
                cellY = unit.routeY[step];
            }
        }
    } else if (unit.cellX != unit.nextCellX || unit.cellY != unit.nextCellY) {
        // Standing, but with a next cell set: the body may still be turning towards it, so the
        // corner stays known meanwhile.
        cellX = unit.nextCellX;
        cellY = unit.nextCellY;
    }
    Corner ahead;
    if (cellX >= 0 && cellY >= 0 && state.segmentValid &&
        makeCorner(ahead, state.segment, way,
                   {static_cast<float>(cellX * 32 + 16), static_cast<float>(cellY * 32 + 16)})) {
        // The same corner is worked out anew in each frame; this recognises it, so that the choice
        // below holds once made.
        const bool same =
            state.next.valid && state.committed && std::abs(state.next.at.x - ahead.at.x) <= 1 &&
            std::abs(state.next.at.y - ahead.at.y) <= 1 && state.next.outFacing == ahead.outFacing;
        // A new corner is taken only while its curve still lies ahead. Noticed later, with 10 left
        // of a cut of 14, it would pull the vehicle sideways into the middle of the curve, so it
        // is driven straight.
        state.committed =
            same || (ahead.at.x - at.x) * ahead.in.x + (ahead.at.y - at.y) * ahead.in.y >= ahead.cut;
        // What remains is a vehicle standing at the corner with no next cell yet. It keeps the
        // corner for up to 3 units of the clock, so a short stop between two steps does not break
        // the curve.
        state.next = ahead;
    } else if (cellX >= 0 || moving || state.idle > 3 || std::abs(state.next.at.x - way.x) > 1 ||
               std::abs(state.next.at.y - way.y) > 1) {
        state.next.valid = false; // it goes another way than foreseen
    }
}

// How far the curve lies from the straight way, and its direction there.
SmoothDrive::Vec SmoothDrive::curve(const State& state, Vec at, bool moving, float simulated,
                                    Vec& direction) const {
    Vec shift;
    // A quadratic Bezier curve with the corner as its control point. Shifts add up if both corners
    // apply, but the direction is that of the last one, the corner ahead. It is not of unit
    // length, and without a curve it stays as passed in.
    const auto onCurve = [&](const Corner& corner, float u, Vec straight) {
        const Vec a{corner.at.x - corner.cut * corner.in.x, corner.at.y - corner.cut * corner.in.y};
        const Vec c{corner.at.x + corner.cut * corner.out.x, corner.at.y + corner.cut * corner.out.y};
        const float p = (1 - u) * (1 - u), q = 2 * u * (1 - u), r = u * u;
        shift.x += p * a.x + q * corner.at.x + r * c.x - straight.x;
        shift.y += p * a.y + q * corner.at.y + r * c.y - straight.y;
        direction = {u * corner.out.x + (1 - u) * corner.in.x, u * corner.out.y + (1 - u) * corner.in.y};
    };
    if (const Corner& corner = state.previous; corner.valid) {
        // Distance driven since the corner. The slack of 2 allows for a position just short of it;
        // such a value counts as 0 below.
        const float d = (at.x - corner.at.x) * corner.out.x + (at.y - corner.at.y) * corner.out.y;
        if (d > -2 && d < corner.cut) {
            const float t = std::clamp(d / corner.cut, 0.0f, 1.0f), t2 = t * t, t3 = t2 * t;
            const float s = corner.slow, k = s > 0 ? 0.35f : 0.8f;
            // Goes on from 0.5 + s at the corner to 1 at the end of the cut. The slope there makes
            // the drawn speed equal to that on the straight way, so leaving the curve gives no
            // jerk; k sets the slope at the corner, lower for sharp turns.
            const float u =
                ((t3 - t2) / (1 - 2 * s) + 3 * t2 - 2 * t3 + (t3 - 2 * t2 + t) * k) * (0.5f - s) + s + 0.5f;
            const float along = std::max(d, 0.0f);
            onCurve(corner, u, {corner.at.x + along * corner.out.x, corner.at.y + along * corner.out.y});
        }
    }
    if (const Corner& corner = state.next; corner.valid && state.committed) {
        const float d = (corner.at.x - at.x) * corner.in.x + (corner.at.y - at.y) * corner.in.y;
        if (d > -2 && d < corner.cut) {
            const float t = std::clamp(1 - d / corner.cut, 0.0f, 1.0f), t2 = t * t, t3 = t2 * t;
            const float s = corner.slow, k = s > 0 ? 0.35f : 0.8f;
            // The mirror image for the way in: from 0 at the start of the cut to 0.5 - s at the
            // corner.
            float u = ((t3 - t2) * k + 3 * t2 - 2 * t3 + (t3 - 2 * t2 + t) / (1 - 2 * s)) * (0.5f - s);
            // A sharp turn is made on the spot: the curve goes on with the turning body.
            if (!moving && s > 0)
                u += 2 * s *
                     std::clamp(1 - std::abs(wrapped(simulated - static_cast<float>(corner.outFacing))) /
                                        static_cast<float>(corner.turnSteps),
                                0.0f, 1.0f);
            const float along = std::max(d, 0.0f);
            onCurve(corner, u, {corner.at.x - along * corner.in.x, corner.at.y - along * corner.in.y});
        }
    }
    return shift;
}

void SmoothDrive::turnTurret(State& state, float target) const {
    if (seconds_ <= 0) return;
    // Covers about 63 percent of the difference in 0.03 seconds, whatever the frame rate. Beyond a
    // quarter circle the turret goes to its target at once.
    const float difference = wrapped(target - state.drawnTurret);
    state.drawnTurret = std::abs(difference) <= 8
                            ? turn(state.drawnTurret + difference * (1 - std::exp(-seconds_ / 0.03f)))
                            : target;
}

void SmoothDrive::measure(State& state, Vec at, float turned) const {
    // Works on what is drawn, so drawnFacing and drawnTurret must be final for the frame before
    // this is called.
    const float dx = at.x - state.lastOut.x, dy = at.y - state.lastOut.y;
    const float distance = length(dx, dy);
    if (distance < 48) {
        const float angle = state.drawnFacing * kStep;
        // The sign comes from the part of the movement along the body: driving backwards takes
        // distance away. A jump of 48 or more adds nothing.
        state.out.travel += dx * std::sin(angle) - dy * std::cos(angle) >= 0 ? distance : -distance;
    }
    state.lastOut = at;
    state.out.turnTotal += turned;
    state.out.facing = state.drawnFacing;
    state.out.turret = state.drawnTurret;
    // While time stands still the last speed and turn rate stay.
    if (seconds_ > 0) {
        state.out.speed = distance < 48 ? distance / seconds_ : 0;
        state.out.turnRate = turned / seconds_;
    }
}

void SmoothDrive::unit(const game::World& world, const game::Unit& unit, int facing, int turret, int heading,
                       float& x, float& y) {
    // The facing, turret and heading passed in are those before the tick, those in the unit are
    // after it. x and y come in as the simulated position and go out as the drawn one.
    std::vector<State>& states = states_[unit.side & 7];
    // May move the states, so the reference is taken only afterwards.
    states.resize(world.sides[unit.side & 7].units.size());
    State& state = states[unit.slot];
    const formats::UnitTemplate& traits = world.unitTemplate(unit.type);
    const Vec at{x, y};

    int stepFacing = -1;
    if (unit.cellX != unit.nextCellX || unit.cellY != unit.nextCellY)
        stepFacing =
            game::facingOf(game::headingOf(unit.nextCellX - unit.cellX, unit.nextCellY - unit.cellY)) & 28;
    const bool fixedTurret = unit.flags & game::unit::TurretLocked;
    const bool modern = world.isModernVehicle(unit);
    float simulated =
        simulatedFacing(unit.facing, facing, stepFacing, traits.bodyTurnDelay, unit.bodyTurnWait, alpha_);
    if (modern) {
        // 2048 of the heading make one facing. The blend goes the short way, so that passing
        // through 0 does not spin the body round.
        const float before = static_cast<float>(heading) / 2048;
        const float now = static_cast<float>(headingAsDrawn(world, unit)) / 2048;
        simulated = turn(before + wrapped(now - before) * alpha_);
    }
    const float simulatedTurret = fixedTurret
                                      ? simulated
                                      : simulatedFacing(unit.turretFacing, turret, unit.turretWanted & 31,
                                                        traits.turretTurnDelay, unit.turretTurnWait, alpha_);

    // The check on the frame must come before the number is updated below. It also means that a
    // second call for the same unit in one frame would start it afresh.
    const bool fresh = state.type != static_cast<std::int32_t>(unit.type) || state.frame + 1 != frame_ ||
                       length(at.x - state.lastIn.x, at.y - state.lastIn.y) > 48;
    state.frame = frame_;
    if (fresh) {
        // Travel and turning start again from their defaults, and x and y stay as they came.
        state = {};
        state.type = static_cast<std::int32_t>(unit.type);
        state.frame = frame_;
        state.wayX = unit.stepX;
        state.wayY = unit.stepY;
        state.drawnFacing = state.out.facing = simulated;
        state.drawnTurret = state.out.turret = simulatedTurret;
        state.lastIn = state.lastOut = at;
        state.clock = clock_;
        return;
    }

    // These already have a fine heading, so they get neither corners nor a shift: the facing is
    // taken as it is and the turret smoothed.
    if (modern) {
        const float turned = wrapped(simulated - state.drawnFacing);
        state.drawnFacing = simulated;
        turnTurret(state, simulatedTurret);
        if (fixedTurret) state.drawnTurret = simulated;
        state.lastIn = at;
        state.clock = clock_;
        measure(state, at, turned);
        return;
    }

    const float elapsed = static_cast<float>(std::clamp(clock_ - state.clock, 0.0, 8.0));
    state.clock = clock_;
    const bool moving = unit.stepsLeft != 0;
    state.idle = !moving && stepFacing < 0 ? state.idle + elapsed : 0;
    // Has to come before curve, which reads the corners set here.
    followWay(state, unit, at);

    Vec direction;
    const Vec shift = curve(state, at, moving, simulated, direction);
    const bool curved = direction.x != 0 || direction.y != 0;

    // A curve that begins or ends at once must not make the vehicle jump.
    const float moved = length(at.x - state.lastIn.x, at.y - state.lastIn.y);
    // On a curve the shift changes about as fast as the vehicle drives. A larger change goes into
    // the correction, so that the sum stays where it was: from 4 to 0 with 1 moved exceeds 2.1, so
    // 4 is added and fades over the next frames.
    if (length(shift.x - state.lastShift.x, shift.y - state.lastShift.y) > 1.6f * moved + 0.5f) {
        state.correction.x += state.lastShift.x - shift.x;
        state.correction.y += state.lastShift.y - shift.y;
    }
    state.lastShift = shift;
    if (seconds_ > 0) {
        const float fade = std::exp(-seconds_ / 0.09f);
        state.correction.x *= fade;
        state.correction.y *= fade;
        if (std::abs(state.correction.x) < 0.01f && std::abs(state.correction.y) < 0.01f)
            state.correction = {};
    }
    Vec offset{shift.x + state.correction.x, shift.y + state.correction.y};
    // However shift and correction add up, the picture stays within 8 of the simulated position.
    if (const float size = length(offset.x, offset.y); size > 8) {
        offset.x *= 8 / size;
        offset.y *= 8 / size;
    }
    x = at.x + offset.x;
    y = at.y + offset.y;
    state.lastIn = at;

    // Standing vehicles follow the simulated body. Driving ones look along the curve or their
    // segment, and if both points are too close to tell a direction, the simulated facing stays.
    float target = simulated;
    if (curved) {
        target = facingOf(direction.x, direction.y);
    } else if (moving) {
        const Vec way{static_cast<float>(unit.stepX) / 65536, static_cast<float>(unit.stepY) / 65536};
        if (state.segmentValid && length(way.x - state.segment.x, way.y - state.segment.y) > 4) {
            target = facingOf(way.x - state.segment.x, way.y - state.segment.y);
        } else if (length(way.x - at.x, way.y - at.y) > 3) {
            target = facingOf(way.x - at.x, way.y - at.y);
        }
    }
    float turned = 0;
    if (seconds_ > 0) {
        turned = wrapped(target - state.drawnFacing);
        if (std::abs(turned) <= 14) {
            // At most one and a half times the simulated turning speed: with delay 3 and 0.5
            // elapsed, 0.1875 of a facing. The lower bound keeps slow turns from sticking. A
            // difference above 14, nearly a reversal, skips this and is taken at once.
            const float most = std::max(0.05f, elapsed * 1.5f / static_cast<float>(traits.bodyTurnDelay + 1));
            turned = std::clamp(turned * (1 - std::exp(-seconds_ / (curved ? 0.03f : 0.05f))), -most, most);
        }
        state.drawnFacing = turn(state.drawnFacing + turned);
    }
    // A locked turret aims at the drawn body, which may differ from the simulated one on a curve.
    turnTurret(state, fixedTurret ? state.drawnFacing : simulatedTurret);
    measure(state, {x, y}, turned);

    // Read once for the whole run. Only the slot is compared, so units with that number on
    // different sides are all printed.
    static const char* const debug = switchValue("VYR_DRIVE_DEBUG");
    if (debug && std::atoi(debug) == static_cast<int>(unit.slot))
        std::fprintf(
            stderr,
            "drive %.3f P %.2f,%.2f B %.1f,%.1f A %.1f,%.1f ps %d bt %d,%d bf %d,%d rs %d f %d simF %.2f "
            "idle %.1f prev %d(%.0f,%.0f c%.2f) next %d%d(%.0f,%.0f c%.2f fb%d) d %.2f,%.2f corr %.2f,%.2f\n",
            clock_, at.x, at.y, unit.stepX / 65536.0, unit.stepY / 65536.0, state.segment.x, state.segment.y,
            unit.stepsLeft, unit.nextCellX, unit.nextCellY, unit.cellX, unit.cellY, unit.routeLen,
            unit.facing, simulated, state.idle, state.previous.valid, state.previous.at.x,
            state.previous.at.y, state.previous.slow, state.next.valid, state.committed, state.next.at.x,
            state.next.at.y, state.next.slow, state.next.outFacing, shift.x, shift.y, state.correction.x,
            state.correction.y);
}

} // namespace vyr::render
