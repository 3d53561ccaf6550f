/*
 * Gives ground vehicles a body that leans, bounces and recoils. Each side and slot has a state
 * with springs; update feeds them from the change in position, heading and ground since the last
 * call and writes the clamped result into a pose, which pose() hands out. Shots are handled after
 * all vehicles, as pushes on the springs that swing out from the next update on. typePlus1 tells
 * whether a state is live, and a state that is not starts afresh.
 */
#include "formats/data/names.h"
#include "formats/data/templates.h"
#include "formats/text/text_tools.h"
#include "game/world/world.h"
#include "render/battlefield/motion.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <numbers>
#include <string>

namespace vyr::render {

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
// Units with any of these flags have no wheels on the ground and get no pose.
constexpr std::uint32_t kNoGroundUnit = game::unit::Hidden | game::unit::Carried | game::unit::Airborne;

// How much a shot shakes a type: heavy guns more, light vehicles hardly.
float shotWeight(const formats::UnitTemplate& traits, std::string_view unitName) {
    // A weight of 0 makes recoil skip the type.
    if (traits.isInfantry || traits.primaryWeapon < 0) return 0;
    const std::string name = formats::upperCase(unitName);
    // The first word found in the name decides, so the order of the table matters when a name
    // contains several.
    for (const auto& [word, weight] : formats::names::kShotWeights)
        if (name.contains(word)) return weight;
    // Types without a listed word count fully with a turret and half without one.
    return traits.turretArt >= 0 ? 1.0f : 0.5f;
}

} // namespace

VehicleMotion::VehicleMotion(const formats::Templates& templates) : templates_(templates) {
    // Worked out once per type, so that a shot costs no text search.
    for (int type = 0; type < game::kUnitTypes; ++type)
        weights_[type] = shotWeight(templates.unit(type), templates.unitName(type));
}

// With the states gone every vehicle is seeded anew, and the next update takes its own tick as the
// start, so shots from before the reset give no kick.
void VehicleMotion::reset() {
    for (std::vector<State>& side : states_) side.clear();
    shotTickSet_ = false;
}

const VehicleMotion::Pose* VehicleMotion::pose(int side, int slot) const {
    if (side < 0 || side >= game::kSides || slot < 0) return nullptr;
    const std::vector<State>& states = states_[side];
    if (static_cast<std::size_t>(slot) >= states.size()) return nullptr;
    const State& state = states[slot];
    // A live state holds the type plus one, a dropped one -1. The pointer leads into a vector that
    // update resizes and reset clears, so it should not be kept across those calls.
    return state.typePlus1 > 0 ? &state.pose : nullptr;
}

float VehicleMotion::random() {
    random_ = random_ * 1664525 + 1013904223;
    // Drops the weak low 8 bits; the 24 that remain fit a float exactly, so the result stays below
    // 1.
    return static_cast<float>(random_ >> 8) / (1 << 24);
}

void VehicleMotion::swing(Spring& spring, float target, float stiffness, float damping, float seconds) {
    // Stiff springs blow up with long steps, so no step exceeds 1/120 second: 0.03 seconds make 4
    // steps of 0.0075. Zero seconds make one step that changes nothing.
    const int steps = std::max(1, static_cast<int>(std::ceil(seconds * 120)));
    const float h = seconds / static_cast<float>(steps);
    for (int i = 0; i < steps; ++i) {
        // The velocity is updated before the value that uses it, which keeps the swing stable.
        spring.velocity += ((target - spring.value) * stiffness - spring.velocity * damping) * h;
        spring.value += spring.velocity * h;
    }
}

void VehicleMotion::update(const game::World& world, float seconds, const SmoothDrive* drive, bool bumps) {
    // After a long pause the springs move on by a tenth of a second at most.
    seconds = std::clamp(seconds, 0.0f, 0.1f);
    const auto now = static_cast<std::int32_t>(world.ticks);
    // On the first call, or when the world's clock has gone back, counting starts at the present
    // tick.
    if (!shotTickSet_ || lastShotTick_ > now) lastShotTick_ = now;
    shotTickSet_ = true;
    for (const game::Side& side : world.sides) {
        std::vector<State>& states = states_[side.index & 7];
        states.resize(side.units.size());
        // Freed slots are marked so that the next unit there does not inherit the old motion.
        for (std::size_t slot = 0; slot < states.size(); ++slot)
            if (side.units[slot].inUse != 1) states[slot].typePlus1 = -1;
        for (const game::Unit& unit : liveUnits(side)) {
            const formats::UnitTemplate& traits = templates_.unit(unit.type);
            State& state = states[unit.slot];
            // Dropping the state here also means that a unit set down elsewhere is seeded at its
            // new place instead of seeming to race there.
            if (traits.isInfantry || (unit.flags & kNoGroundUnit) || traits.kind == game::kind::Worm ||
                (traits.kind == game::kind::Harvester && unit.animFrame != 0)) {
                state.typePlus1 = -1;
                continue;
            }
            updateVehicle(world, unit, traits, state, seconds, drive, bumps);
        }
    }
    // With no time passed the shot tick stays where it is, so those shots are still counted by a
    // later update.
    if (seconds > 0) recoil(world, now);
}

void VehicleMotion::updateVehicle(const game::World& world, const game::Unit& unit,
                                  const formats::UnitTemplate& traits, State& state, float seconds,
                                  const SmoothDrive* drive, bool bumps) {
    const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
    float heading = static_cast<float>(unit.facing & 31) * kPi / 16, rollFactor = 0.008f;
    const SmoothDrive::Out* out = drive ? drive->out(unit.side, unit.slot) : nullptr;
    // The drive gives a heading with fractions, and its vehicles roll more strongly in turns.
    if (out) {
        heading = out->facing * kPi / 16;
        rollFactor = 0.03f;
    }
    const auto typePlus1 = static_cast<std::int32_t>(unit.type) + 1;
    // A new or changed unit only records where it is. Its pose stays at rest until the next update
    // can measure a movement.
    if (state.typePlus1 != typePlus1) {
        state = {};
        state.typePlus1 = typePlus1;
        state.x = x;
        state.y = y;
        state.heading = heading;
        return;
    }

    const float moved = std::hypot(x - state.x, y - state.y);
    state.x = x;
    state.y = y;
    float pace = 0; // share of the top speed
    if (seconds > 0) {
        // The lower bound keeps the divisions below from blowing up for types with little or no
        // speed.
        const float top = std::max(15.0f, static_cast<float>(traits.speed) / 65536 * 20);
        // More than one and a half cells in one update is a jump, not driving.
        if (moved > 48) {
            state.speed = state.slowSpeed = 0;
        } else {
            // Following by an exponential gives the same result at any frame rate. One speed
            // follows quickly and one slowly; their difference is positive while speeding up and
            // negative while braking, and it drives the pitch.
            state.speed += (moved / seconds - state.speed) * (1 - std::exp(-seconds / 0.06f));
            state.slowSpeed += (state.speed - state.slowSpeed) * (1 - std::exp(-seconds / 0.28f));
        }
        const float push = (state.speed - state.slowSpeed) / top;
        pace = std::clamp(state.speed / top, 0.0f, 1.2f);

        // Takes the short way round: from facing 31 to facing 1 is 2 steps forward, not 30 back.
        const float difference = std::remainder(heading - state.heading, 2 * kPi);
        float turn = 0;
        // A change of more than a quarter turn is taken over at once and causes no roll.
        if (std::abs(difference) > kPi / 2) {
            state.heading += difference;
        } else {
            const float step = difference * (1 - std::exp(-seconds / 0.06f));
            state.heading += step;
            turn = step / seconds;
        }
        state.turnRate += (turn - state.turnRate) * (1 - std::exp(-seconds / 0.15f));
        swing(state.pitch, std::clamp(push, -1.3f, 1.3f) * 0.075f, 191.07556f, 11.611327f, seconds);
        // The roll grows with both turn rate and pace, so a vehicle turning on the spot stays
        // level.
        swing(state.roll, -rollFactor * std::clamp(state.turnRate, -6.0f, 6.0f) * pace, 127.91007f,
              11.309733f, seconds);
    }

    // Another kind of ground under the wheels gives a jolt, rough ground shakes all the time.
    const game::Cell* cell = world.cellAt(static_cast<int>(x) / 32, static_cast<int>(y) / 32);
    if (cell) {
        const int surface = cell->flags & game::cell::Concrete
                                ? 8
                                : static_cast<int>(cell->flags >> game::cell::TerrainShift);
        // The jolt needs an earlier surface to compare with and more than a fifth of the top
        // speed. At pace 0.5 it adds 11 to the bounce velocity; the nod goes forward or back at
        // random.
        if (state.surface >= 0 && surface != state.surface && pace > 0.2f) {
            state.bounce.velocity += pace * 22;
            state.pitch.velocity += (random() < 0.5f ? -0.35f : 0.35f) * pace;
        }
        state.surface = surface;
    }
    if (seconds > 0) swing(state.bounce, 0, 456.37054f, 13.672212f, seconds);
    state.distance += moved;
    float pitchNoise = 0, bounceNoise = 0;
    // The shaking depends on the distance driven, not on time, so it stops with the vehicle.
    // Concrete and sand are smooth.
    if (bumps && cell && pace > 0.1f && !(cell->flags & (game::cell::Concrete | game::cell::Sand))) {
        const float strength = std::min(1.0f, pace), d = state.distance;
        pitchNoise = std::sin(0.23f * d + 1.3f) * strength * 0.012f;
        bounceNoise = std::sin(0.31f * d) * strength * 0.35f * (0.4f * std::sin(0.113f * d) + 0.6f);
    }
    if (seconds > 0) {
        swing(state.kick, 0, 266.87408f, 17.96991f, seconds);
        swing(state.turretKick, 0, 799.438f, 42.4115f, seconds);
    }
    // Only the pose is limited; the springs swing on freely behind it. The bounce may go further
    // one way than the other.
    state.pose.pitch = std::clamp(pitchNoise + state.pitch.value, -0.14f, 0.14f);
    state.pose.roll = std::clamp(state.roll.value, -0.09f, 0.09f);
    state.pose.bounce = std::clamp(bounceNoise + state.bounce.value, -1.5f, 2.5f);
    state.pose.bodyKick = std::clamp(state.kick.value, -1.0f, 3.0f);
    state.pose.turretKick = std::clamp(state.turretKick.value, -1.0f, 3.5f);
}

void VehicleMotion::recoil(const game::World& world, std::int32_t now) {
    for (const game::ShotEvent& shot : world.shots) {
        // A shot counts from its tick plus its delay. The window leaves out the last tick handled
        // and includes the present one, so a shot kicks once: with 100 handled and now at 103,
        // tick 99 with delay 2 falls on 101 and counts.
        const std::int32_t fired = static_cast<std::int32_t>(shot.tick) + std::max(shot.delay, 0);
        const game::Unit* unit =
            fired > lastShotTick_ && fired <= now ? world.unit(shot.side, shot.sourceSlot) : nullptr;
        // Shooters without a live state, such as infantry, get no kick.
        if (!unit || !pose(shot.side, shot.sourceSlot)) continue;
        const float weight = weights_[unit->type];
        if (weight <= 0) continue;
        State& state = states_[unit->side][unit->slot];
        const float dx = static_cast<float>(shot.toX - shot.fromX),
                    dy = static_cast<float>(shot.toY - shot.fromY);
        // Shots with hardly any distance keep the earlier direction, which also avoids dividing by
        // zero.
        if (const float distance = std::hypot(dx, dy); distance > 0.5f) {
            state.pose.kickX = dx / distance;
            state.pose.kickY = dy / distance;
        }
        state.kick.velocity += 26 * weight;
        // The turret is pushed harder than the body, and its stiffer spring brings it back sooner.
        if (templates_.unit(unit->type).turretArt >= 0) state.turretKick.velocity += 70 * weight;
        const float angle = static_cast<float>(unit->facing & 31) * kPi / 16, s = std::sin(angle),
                    c = std::cos(angle);
        // Splits the kick into a part along the facing and a part across it. At facing 0 a shot
        // straight up the map has kickX 0 and kickY -1: the pitch gains 0.55 times the weight and
        // the roll nothing. A shot to the side goes into the roll alone.
        state.pitch.velocity += 0.55f * weight * (state.pose.kickX * s - state.pose.kickY * c);
        state.roll.velocity -= 0.45f * weight * (state.pose.kickX * c + state.pose.kickY * s);
        state.bounce.velocity += 4 * weight;
    }
    lastShotTick_ = now;
}

} // namespace vyr::render
