// From what an animal does to how its body moves. Most parts swing to their new place, so the body follows
// itself.
#include "render/effects/effect_maths.h"
#include "render/wildlife/critters.h"
#include "render/wildlife/wildlife.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::render {

namespace {

using Critter = Wildlife::Critter;

// Damped spring, stepped in slices of at most 8 ms so that a long frame does not make the stiff
// ones overshoot wildly: 33 ms becomes 5 steps of 6.6 ms. The velocity is updated first and then
// moves the value, which is steadier than the other order. A dt of 0 makes one step that changes
// nothing.
void spring(Critter& c, std::size_t channel, float goal, float stiffness, float damping, float dt) {
    const int steps = std::max(1, static_cast<int>(std::ceil(dt / 0.008f)));
    const float h = dt / static_cast<float>(steps);
    for (int i = 0; i < steps; ++i) {
        c.animVel[channel] += (stiffness * (goal - c.anim[channel]) - damping * c.animVel[channel]) * h;
        c.anim[channel] += c.animVel[channel] * h;
    }
}

// A mouse in the air: its body and hind legs at five moments of the leap.
using Keys = std::array<float, 5>;
// Each array holds its values at the moments in kWhen, which must rise from 0 to 1 since sample
// divides by their differences. Foot positions are relative to the body. The first and last values
// meet the end of PushOff and the start of Landing, so changing them alone makes the mouse jerk.
constexpr Keys kWhen{0, 0.22f, 0.5f, 0.8f, 1}, kPitch{0.62f, 0.52f, 0.24f, 0.02f, -0.04f},
    kFootX{0.25f, -1.75f, -0.55f, 1.15f, 1.85f}, kFootY{-3.25f, -2.05f, -1.45f, -1.8f, -2.25f},
    kFootAngle{1.15f, 1.3f, 0.9f, 0.2f, 0.12f}, kSquash{-0.75f, -0.4f, 0.2f, -0.1f, -0.3f};

// Catmull-Rom curve that passes through the keys, with the end keys repeated where a neighbour is
// lacking. For kPitch at 0.36, i is 1 and t is 0.5, which gives about 0.39 between 0.52 and 0.24.
float sample(const Keys& v, float at) {
    // Stops at 3 at the latest, so that i + 1 is still a key.
    std::size_t i = 0;
    while (i < 3 && at > kWhen[i + 1]) ++i;
    const float t = std::clamp((at - kWhen[i]) / (kWhen[i + 1] - kWhen[i]), 0.0f, 1.0f);
    const float p0 = v[i == 0 ? 0 : i - 1], p1 = v[i], p2 = v[i + 1], p3 = v[std::min<std::size_t>(i + 2, 4)];
    return 0.5f * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * t * t +
                   (-p0 + 3 * p1 - 3 * p2 + p3) * t * t * t);
}

// Looking round, sitting up, twitching an ear, sniffing.
void fidget(Critter& c, float dt) {
    using M = Wildlife::Mouse;
    // A linear congruential step. The low eight bits are the least random and are dropped; the 24
    // that remain of a 32-bit state fit a float exactly, so the result is at least 0 and below 1.
    const auto next = [&] {
        c.rng = c.rng * 1664525u + 1013904223u;
        return static_cast<float>(c.rng >> 8) / 16777216;
    };
    // Outside idling and walking the look, rear, twitch and sniff timers stand still, and a sniff
    // already begun runs out. States not named below keep the last look and posture.
    if ((c.state != Wildlife::Idle && c.state != Wildlife::Moving) || c.hop != Wildlife::NoHop) {
        if (c.hop != Wildlife::NoHop || c.state == Wildlife::Fleeing || c.state == Wildlife::Hiding) {
            c.lookYaw = c.rear = 0;
        } else if (c.state == Wildlife::Alert) {
            c.rear = 1;
            const float threat = std::atan2(c.threatY - c.y, c.threatX - c.x);
            // Wrapped before it is clamped: heading 3 and threat at -3 differ by -6, which is
            // about 0.28 the short way round. Unwrapped, the head would turn fully to the wrong
            // side.
            c.lookYaw = std::clamp(fx::wrapAngle(threat - c.heading), -1.25f, 1.25f);
        }
        c.sniff = std::max(c.sniff - dt, 0.0f);
        return;
    }
    // A new look after 0.7 to 2.6 seconds: straight ahead three times in ten, otherwise up to 0.85
    // to either side.
    if ((c.lookTimer -= dt) <= 0) {
        c.lookTimer = 0.7f + 1.9f * next();
        const bool ahead = next() < 0.3f;
        c.lookYaw = ahead ? 0 : 1.7f * next() - 0.85f;
    }
    if ((c.rearTimer -= dt) <= 0) {
        // Only an idle mouse sits up, for 0.9 to 2 seconds; a walking one can only come down when
        // the timer ends. It then stays down for 3 to 8 seconds.
        const bool up = c.rear < 0.5f && c.state == Wildlife::Idle;
        c.rear = up ? 1.0f : 0.0f;
        c.rearTimer = up ? 0.9f + 1.1f * next() : 3 + 5 * next();
    }
    if ((c.twitchTimer -= dt) <= 0) {
        c.twitchTimer = 0.5f + 1.7f * next();
        float kick = 4 + 5 * next();
        if (next() >= 0.7f) kick = -kick;
        // The kick goes into the velocity, not the position, so the ear springs in animateMouse
        // carry it out and bring it back.
        c.animVel[next() < 0.5f ? M::LeftEar : M::RightEar] += kick;
    }
    if ((c.sniffTimer -= dt) <= 0) {
        c.sniffTimer = 1.2f + 2.3f * next();
        // Lasts at most 1.1 seconds and the next begins after 1.2 at the earliest, so sniffs do
        // not run together.
        c.sniff = 0.5f + 0.6f * next();
    } else {
        c.sniff = std::max(c.sniff - dt, 0.0f);
    }
}

// Fidget goes first because it sets the posture, look, sniff and ear kicks used below. The phase
// of the hop then sets body and feet outright, emerging or hiding bends that result, and the
// springs come last, when their goals are final.
void animateMouse(Critter& c, float dt, float clock) {
    using M = Wildlife::Mouse;
    auto& a = c.anim;
    fidget(c, dt);
    const bool hopping = c.hop != Wildlife::NoHop, alert = c.state == Wildlife::Alert;
    const bool upright = !hopping && c.state != Wildlife::Emerging && c.state != Wildlife::Hiding;
    fx::approach(a[M::SitUp], upright ? c.rear : 0, alert ? 9.0f : 5.0f, dt);
    const float up = a[M::SitUp], k = std::clamp(c.hopT, 0.0f, 1.0f);

    // Body and feet are set; the rest swings towards these.
    float tail = -0.45f, head = -0.08f, ears = 0.2f, curl = 0.3f, paws = 0;
    const auto body = [&](float x, float y, float pitch, float squash) {
        a[M::BodyX] = x;
        a[M::BodyY] = y;
        a[M::BodyPitch] = pitch;
        a[M::Squash] = squash;
    };
    const auto foot = [&](float x, float y, float angle) {
        a[M::FootX] = x;
        a[M::FootY] = y;
        a[M::FootAngle] = angle;
    };
    // The body is not smoothed, so each phase must start where the one before ended. Crouch ends
    // and PushOff begins at (0.15, 0.9) with pitch 0.2 and squash 0.6; Landing ends in the
    // standing pose at (0, 1.22) with pitch 0.44.
    switch (c.hop) {
    case Wildlife::Crouch: {
        const float s = smoothstep(k);
        body(0.15f * s, 1.22f - 0.32f * s, 0.44f - 0.24f * s, 0.6f * s);
        foot(1.3f, 0, 0);
        tail += 0.55f * s;
        ears = 0.3f;
        break;
    }
    case Wildlife::PushOff: {
        // Squared, so the push starts slowly and is fastest as the mouse leaves the ground.
        const float s = k * k;
        body(0.15f + 0.95f * s, 0.9f + 2.35f * s, 0.2f + 0.42f * s, 0.6f - 1.35f * s);
        foot(1.3f, 0, 1.15f * s);
        tail = 0.45f;
        ears = 0.95f;
        curl = 0.5f;
        break;
    }
    case Wildlife::Airborne: {
        // Runs from (1.1, 3.25) to (-0.5, 2.25), the points where PushOff ends and Landing begins.
        const float x = 1.1f - 1.6f * k, y = 3.25f - k;
        body(x, y, sample(kPitch, k), sample(kSquash, k));
        // Adding the body's place turns the keys into the same coordinates as in the other phases:
        // at k = 0 the height is -3.25 + 3.25 = 0, still on the ground.
        foot(sample(kFootX, k) + x, sample(kFootY, k) + y, sample(kFootAngle, k));
        tail = 0.5f + 0.35f * smoothstep((k - 0.35f) / 0.55f);
        head = 0.04f;
        ears = c.state == Wildlife::Fleeing ? 1.2f : 0.75f - 0.35f * k;
        curl = 0.7f;
        paws = 0.35f * smoothstep((k - 0.6f) / 0.4f);
        break;
    }
    case Wildlife::Landing: {
        // Two stages: until 0.42 the body sinks to a height of 0.92 and is squashed to 0.8, then
        // it rises to the standing pose.
        const float down = smoothstep(k / 0.42f), rise = smoothstep((k - 0.42f) / 0.58f);
        const float x = -0.5f + 0.7f * down, y = 2.25f - 1.33f * down, pitch = 0.24f * down - 0.04f;
        body(x - x * rise, y + (1.22f - y) * rise, pitch + (0.44f - pitch) * rise,
             (1.1f * down - 0.3f) * (1 - rise));
        foot(1.3f, 0, 0.12f * (1 - down));
        tail = -0.3f - 0.15f * rise;
        head = -0.2f + 0.12f * rise;
        ears = -0.25f + 0.45f * rise;
        curl = 0.45f;
        paws = 0.5f * (1 - rise);
        break;
    }
    default:
        // The clock term is a faint pulse, shifted by the animal's seed so that several mice do
        // not pulse together. Sitting fully up gives height 1.64 and pitch 0.99.
        body(0, 1.22f + 0.42f * up, 0.44f + 0.55f * up, 0.05f * std::sin(9 * clock + c.seedPart(0, 31)));
        foot(1.3f, 0, 0);
        tail -= 0.2f * up;
        if (alert) ears = 0.02f;
        break;
    }
    // Share is a part of the way and not a speed. That works for the body because the switch has
    // just written it afresh, so the blend does not build up from frame to frame.
    const auto towards = [](float& value, float goal, float share) { value += (goal - value) * share; };
    if (c.state == Wildlife::Emerging) {
        // The upright pose holds while sink is 0.9 or more and has faded into the standing one at
        // 0.25.
        const float in = smoothstep((c.sink - 0.25f) / 0.65f);
        towards(a[M::BodyY], 1.3f, in);
        towards(a[M::BodyPitch], 0.95f, in);
        towards(tail, -0.2f, in);
        towards(head, 0.1f, in);
        ears = 0.05f + 0.85f * smoothstep((c.sink - 0.6f) / 0.35f);
        paws = 0.6f * in;
    } else if (c.state == Wildlife::Hiding) {
        // These only ever grow while hiding, as phases of the digging. The hind feet join in once
        // sink passes 0.2 and reach full speed at 0.5.
        a[M::PawDig] += 9 * dt;
        a[M::FootDig] += 5.5f * dt * smoothstep((c.sink - 0.2f) / 0.3f);
        // Takes 0.28 seconds to dive nose down, which relies on age counting from the start of
        // this state.
        const float in = smoothstep(c.age / 0.28f);
        towards(a[M::BodyX], 0.25f, in);
        towards(a[M::BodyY], 1.45f, in);
        towards(a[M::BodyPitch], -0.62f, in);
        towards(head, -0.75f, in);
        tail = -0.4f;
        ears = 1.25f;
        paws = in;
        curl = 0.2f;
    }
    fx::approach(a[M::PawReach], paws, 22, dt);
    fx::approach(a[M::AlertEars], alert ? 1.0f : 0.0f, 8, dt);
    // Slightly different springs keep the two ears from moving as one.
    spring(c, M::LeftEar, ears, 240, 13, dt);
    spring(c, M::RightEar, ears, 210, 12, dt);
    spring(c, M::TailBend, tail, 150, 15, dt);
    spring(c, M::TailCurl, curl, 90, 14, dt);
    // Slow and wide on the ground, quick in flight from a threat, and nearly still in other hops.
    const float sway = !hopping ? 0.55f * std::sin(0.45f * clock + 0.1f * c.seedPart(5, 63))
                       : c.state == Wildlife::Fleeing ? 0.25f * std::sin(9 * clock)
                                                      : 0.1f;
    spring(c, M::TailSway, sway, 60, 11, dt);
    spring(c, M::HeadPitch, c.sniff > 0 ? head + 0.06f * std::sin(38 * clock) : head, 220, 22, dt);
    const float look = hopping || c.state == Wildlife::Hiding ? 0 : c.lookYaw;
    spring(c, M::HeadYaw, look, alert ? 200.0f : 110.0f, alert ? 22.0f : 17.0f, dt);
}

// Flap is worked out first because the tuck and the tail spread below depend on it.
void animateHawk(Critter& c, float dt, float clock) {
    using H = Wildlife::Hawk;
    auto& a = c.anim;
    const bool gliding =
        c.state == Wildlife::ToThermal || c.state == Wildlife::GlidingOn || c.state == Wildlife::AwayForNight;
    // Keeps the fraction of the beat: a phase of 3.25 gives 0.25.
    a[H::Beat] = c.phase - std::floor(c.phase);
    fx::approach(a[H::Flap], c.flaps > 0 ? 1.0f : 0.0f, c.flaps > 0 ? 9.0f : 4.5f, dt);
    // Tucks by half at most, and only as far as the flapping has died down, so the wings open
    // again for a beat.
    fx::approach(a[H::Tuck], gliding ? (1 - a[H::Flap]) * 0.5f : 0, 2.2f, dt);
    // A bank widens the tail and flapping narrows it: gliding with a roll of 0.4 and no flap gives
    // 0.14 + 0.2 = 0.34.
    const float spread = 0.35f * std::abs(c.roll) - 0.25f * a[H::Flap] + (gliding ? 0.2f : 0.85f);
    fx::approach(a[H::TailSpread], fx::clamp01(spread), 2.5f, dt);
    const float twist = 0.55f * c.roll + 0.08f * std::sin(1.7f * clock + c.seedPart(0, 15));
    fx::approach(a[H::TailTwist], std::clamp(twist, -0.6f, 0.6f), 4, dt);
    // Looks into the turn; two sines at unrelated speeds keep the wandering from repeating
    // visibly.
    const float look = 1.2f * c.turnRate + 0.35f * std::sin(0.6f * clock + c.seedPart(0, 31)) +
                       0.15f * std::sin(1.9f * clock);
    spring(c, H::HeadYaw, std::clamp(look, -0.8f, 0.8f), 60, 13, dt);
    spring(c, H::HeadPitch, 0.1f * std::sin(0.43f * clock) - 0.28f, 60, 13, dt);
    fx::approach(a[H::WingCurl], 0.08f * std::sin(1.3f * clock + c.seedPart(0, 7)) + (gliding ? 0.25f : 0.6f),
                 3, dt);
}

void animateBat(Critter& c, float dt) {
    using B = Wildlife::Bat;
    c.anim[B::Beat] = c.phase - std::floor(c.phase);
    // Rests at 0.25 rather than 0, so a gliding bat's wings never go quite still.
    fx::approach(c.anim[B::Flap], c.flaps > 0 ? 1 : 0.25f, 14, dt);
    fx::approach(c.anim[B::Glide], c.flaps > 0 ? 0.0f : 1.0f, 12, dt);
}

void animateScorpion(Critter& c, float dt, float clock) {
    using S = Wildlife::Scorpion;
    const bool alert = c.state == Wildlife::Alert, running = c.state == Wildlife::Fleeing;
    const float own = 0.1f * c.seedPart(0, 63);
    c.anim[S::Gait] = c.phase;
    // Fades the stride out when it stands, while Gait keeps the phase where it stopped.
    fx::approach(c.anim[S::Stride], alert || c.state == Wildlife::Idle ? 0.0f : 1.0f, 9, dt);
    const auto either = [&](float whenAlert, float whenRunning, float otherwise) {
        return alert ? whenAlert : running ? whenRunning : otherwise;
    };
    spring(c, S::TailCurl, 0.05f * std::sin(0.9f * clock + own) + either(0.55f, 0.8f, 1), 70, 12, dt);
    spring(c, S::TailSway, alert ? 0.22f * std::sin(7 * clock) : 0.12f * std::sin(0.6f * clock + own), 80, 12,
           dt);
    // The pincers open and close at different speeds, 0.8 and 0.67, so they drift in and out of
    // step.
    spring(c, S::LeftPincer, either(0.95f, 0.3f, 0.35f + 0.2f * std::sin(0.8f * clock + own)), 90, 14, dt);
    spring(c, S::RightPincer, either(0.95f, 0.3f, 0.35f + 0.2f * std::sin(0.67f * clock + own + 2)), 90, 14,
           dt);
    spring(c, S::PincerRaise, either(1, 0.15f, 0), 80, 14, dt);
    fx::approach(c.anim[S::BodyRaise], alert || running ? 1.0f : 0.0f, 7, dt);
}

} // namespace

// Age moves on before the kind's own function, which reads it for the dive into hiding.
void Wildlife::animate(Critter& c, float dt, float clock) {
    c.age += dt;
    switch (c.kind) {
    case Kind::Mouse: animateMouse(c, dt, clock); break;
    case Kind::Hawk: animateHawk(c, dt, clock); break;
    case Kind::Bat: animateBat(c, dt); break;
    case Kind::Scorpion: animateScorpion(c, dt, clock); break;
    }
}

float Wildlife::scale(const Critter& c) {
    return c.size * (c.kind == Kind::Mouse ? 1 : c.kind == Kind::Hawk ? 0.82f : 0.85f);
}

float Wildlife::reach(const Critter& c) {
    // Indexed by the value of Kind, so the order must match the enumeration, and a new kind needs
    // an entry here.
    constexpr float kReach[] = {10.5f, 13, 5.5f, 6.5f};
    return scale(c) * kReach[static_cast<std::size_t>(c.kind)];
}

// In seconds, shorter the faster the parts move: 40 poses a second for flapping, 60 for a busy
// mouse or scorpion, 12 for a calm one. Walking counts as busy for a scorpion, but for a mouse
// only while it hops.
double Wildlife::poseLasts(const Critter& c) {
    if (c.kind == Kind::Bat) return 0.025;
    if (c.kind == Kind::Hawk) return c.flaps > 0 ? 0.025 : 0.05;
    const bool busy = c.hop != NoHop || c.state == Emerging || c.state == Fleeing || c.state == Hiding ||
                      (c.kind == Kind::Scorpion && c.state == Moving);
    return busy ? 1.0 / 60 : 1.0 / 12;
}

float Wildlife::blobRadius(const Critter& c) {
    // Shrinks as the animal sinks and stays at 0 once sink passes 1. A mouse of size 1 sunk by
    // half has 1.2.
    return scale(c) * (c.kind == Kind::Scorpion ? 3 : 2.4f) * std::max(1 - c.sink, 0.0f);
}

// Takes the animal as const: movement advances only in animate, so posing twice does not speed it
// up.
void Wildlife::pose(const Critter& c, WildMesh& mesh, float detail) {
    switch (c.kind) {
    case Kind::Mouse: poseMouse(c, mesh, detail); break;
    case Kind::Hawk: poseHawk(c, mesh, detail); break;
    case Kind::Bat: poseBat(c, mesh, detail); break;
    case Kind::Scorpion: poseScorpion(c, mesh, detail); break;
    }
}

} // namespace vyr::render
