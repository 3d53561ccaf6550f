/*
 * Gives flyers a smooth floor to fly above, so that they do not bob with every bump of the
 * terrain. `beginFrame` must run once per frame before the queries, since `states_` is judged by
 * its frame number. `ground` and `lift` both go through `cruise`, which follows one unit from
 * frame to frame and moves its floor with a spring, and then blend that floor with the real ground
 * by the unit's height. `groundAt` does without a history and serves any point.
 */
#include "render3d/core/flight.h"

#include "game/world/records.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/terrain.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>

namespace vyr::render3d {

namespace {

constexpr float kJump = 96; // world pixels in a frame: not flown but put there
constexpr float kCarrierNear = 24;

// Nothing up to 10 pixels, all from 50 on.
float inTheAir(float height) {
    // A height of 30 is halfway, 0.5 before the smoothing.
    return smoothstep(clamp01((height - 10) / 40));
}

float highestAround(const Terrain& terrain, float x, float y) {
    float highest = terrain.height(x, y);
    // Eight points on a circle of 36 pixels, besides the centre, stand for the body of the flyer.
    for (int i = 0; i < 8; ++i) {
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 4;
        highest = std::max(highest, terrain.height(x + 36 * std::cos(angle), y + 36 * std::sin(angle)));
    }
    return highest;
}

} // namespace

std::uint32_t FlightSmoother::keyOf(const game::Unit& unit) {
    // The side fills the upper 16 bits, where `cruise` reads it back, so slots must stay below
    // 65536.
    return unit.side << 16 | unit.slot;
}

void FlightSmoother::beginFrame(float seconds) {
    ++frame_;
    // After a long pause the motion goes on as if 0.1 seconds had passed, which keeps speeds and
    // springs from leaping.
    seconds_ = std::clamp(seconds, 0.0f, 0.1f);
    // A unit not asked about is forgotten after three frames: last seen in 10, it goes in 14.
    std::erase_if(states_, [&](const auto& entry) { return entry.second.frame + 3 < frame_; });
}

void FlightSmoother::adopt(std::uint32_t from, std::uint32_t to) {
    // The state is copied before the insertion can move the table. An existing entry under the new
    // key stays as it is.
    if (const auto state = states_.find(from); state != states_.end())
        states_.try_emplace(to, State(state->second));
}

// Two in a hundred places may lie higher.
float FlightSmoother::ceiling(const Terrain& terrain) {
    if (ceilingOf_ == terrain.generation) return ceiling_;
    ceilingOf_ = terrain.generation;
    std::vector<float> samples;
    for (int cy = 0; cy < terrain.mapHeight; ++cy)
        for (int cx = 0; cx < terrain.mapWidth; ++cx) {
            const float x = 32 * static_cast<float>(cx), y = 32 * static_cast<float>(cy);
            samples.push_back(terrain.height(x, y));
            samples.push_back(terrain.height(x + 16, y + 16));
        }
    ceiling_ = 0;
    if (samples.empty()) return ceiling_;
    // Of 200 samples this is index 196, which leaves three at or above it; a lone peak thus does
    // not lift all flyers.
    const auto rank = static_cast<std::ptrdiff_t>(std::min(samples.size() * 98 / 100, samples.size() - 1));
    std::ranges::nth_element(samples, samples.begin() + rank);
    return ceiling_ = samples[static_cast<std::size_t>(rank)];
}

float FlightSmoother::cruise(const Terrain& terrain, const game::Unit& unit) {
    const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
    const std::uint32_t key = keyOf(unit);
    const bool carried = (unit.flags & game::unit::Flies) == game::unit::Carried;
    if (carried) {
        const State* carrier = nullptr;
        float best = kCarrierNear * kCarrierNear;
        // A carried unit takes the floor of the nearest carrier of its side within 24 pixels, seen
        // in this frame or the last, so that both move as one. If there is none, it is followed
        // like any other.
        for (const auto& [other, state] : states_) {
            const float distance = (state.x - x) * (state.x - x) + (state.y - y) * (state.y - y);
            if (other >> 16 != unit.side || state.carried || state.frame + 1 < frame_ || distance >= best)
                continue;
            best = distance;
            carrier = &state;
        }
        if (carrier) return carrier->floor;
    }
    State& state = states_[key];
    // A second query in the same frame must not advance the spring again.
    if (state.valid && state.frame == frame_) return state.floor;
    // After a gap or a leap of more than 96 pixels along an axis, speed and floor start afresh,
    // and the floor is put straight at its target.
    const bool goesOn = state.valid && state.frame + 1 == frame_ && std::abs(x - state.x) <= kJump &&
                        std::abs(y - state.y) <= kJump;
    if (!goesOn) state = {};
    if (goesOn && seconds_ > 0) {
        const float k = 1 - std::exp(-seconds_ / 0.15f);
        state.vx += k * ((x - state.x) / seconds_ - state.vx);
        state.vy += k * ((y - state.y) / seconds_ - state.vy);
    }

    const float here = highestAround(terrain, x, y), speed = std::hypot(state.vx, state.vy);
    float target = std::max(here, ceiling(terrain));
    // Looks 24, 48, 72 and 96 pixels ahead along the flight, so the climb begins before the hill.
    // `way` is the time to get there; slow units are left out, as their direction means little.
    for (int i = 1; i <= 4 && speed > 12; ++i) {
        const float way = 24 * static_cast<float>(i) / speed;
        target = std::max(target, highestAround(terrain, x + way * state.vx, y + way * state.vy));
    }
    if (!goesOn) {
        state.floor = target;
    } else if (seconds_ > 0) { // a damped spring, quicker upwards
        const bool rises = target > state.floor;
        // Critically damped both ways: 11.56 is 3.4 squared with 6.8 twice 3.4, and 1.69 is 1.3
        // squared with 2.6 twice 1.3.
        const float stiffness = rises ? 11.56f : 1.69f, damping = rises ? 6.8f : 2.6f;
        // Steps of at most 8 ms keep the integration stable; 0.1 seconds make 13.
        const int steps = std::max(static_cast<int>(std::ceil(seconds_ / 0.008f)), 1);
        const float h = seconds_ / static_cast<float>(steps);
        for (int i = 0; i < steps; ++i) {
            state.rate += (stiffness * (target - state.floor) - damping * state.rate) * h;
            state.rate = std::clamp(state.rate, -32.0f, 70.0f);
            state.floor += state.rate * h;
        }
    }
    // The spring may lag, but the floor never lies below the ground around the unit.
    if (here > state.floor) {
        state.floor = here;
        state.rate = std::max(state.rate, 0.0f);
    }
    static const bool logs = isSet("VYR_FLIGHT_LOG");
    if (logs && !carried)
        std::fprintf(stderr, "FLIGHT f=%u key=%u x=%.1f y=%.1f plain=%.1f old=%.1f smooth=%.1f target=%.1f\n",
                     frame_, key, static_cast<double>(x), static_cast<double>(y),
                     static_cast<double>(terrain.height(x, y)),
                     static_cast<double>(groundAt(terrain, x, y, 60)), static_cast<double>(state.floor),
                     static_cast<double>(target));
    state.x = x;
    state.y = y;
    state.frame = frame_;
    state.valid = true;
    state.carried = carried;
    return state.floor;
}

float FlightSmoother::ground(const Terrain& terrain, const game::Unit& unit) {
    const float floor = cruise(terrain, unit); // also follows it while it is low
    // It hangs below its carrier.
    const float height = heightOf(unit) + (unit.flags & game::unit::Airborne ? 0 : 10);
    const float local = terrain.height(static_cast<float>(unit.x >> 16), static_cast<float>(unit.y >> 16));
    // With ground at 20, floor at 60 and a weight of 0.5 the result is 40. A unit on the ground
    // gets the real height.
    return local + inTheAir(height) * (std::max(local, floor) - local);
}

float FlightSmoother::lift(const Terrain& terrain, const game::Unit& unit) {
    if (!(unit.flags & game::unit::Flies)) return 0;
    return ground(terrain, unit) -
           terrain.height(static_cast<float>(unit.x >> 16), static_cast<float>(unit.y >> 16));
}

float FlightSmoother::groundAt(const Terrain& terrain, float x, float y, float height) {
    const float local = terrain.height(x, y), weight = inTheAir(height);
    if (weight <= 0) return local;
    constexpr float kReach = 161;
    float highest = std::max(local, ceiling(terrain));
    // The samples lie on multiples of 16, so they stay put while the point moves.
    for (float gy = std::ceil((y - kReach) / 16) * 16; gy <= y + kReach; gy += 16)
        for (float gx = std::ceil((x - kReach) / 16) * 16; gx <= x + kReach; gx += 16) {
            const float distance = std::hypot(gx - x, gy - y);
            if (distance <= kReach)
                highest = std::max(highest, terrain.height(gx, gy) - 0.8f * std::max(distance - 36, 0.0f));
        }
    return local + weight * (highest - local);
}

} // namespace vyr::render3d
