// How particles move, bounce, leave trails and end.
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <cmath>

namespace vyr::render {

// True: it has hit the ground and is to bounce.
bool Effects::move(Particle& p, float seconds) {
    // The exponential makes drag independent of the frame rate: two steps of 0.01 slow a particle
    // exactly as one of 0.02 does. Height is left out, as only gravity changes the vertical speed.
    const float damping = std::exp(-p.drag * seconds);
    p.speed.x *= damping;
    p.speed.y *= damping;
    p.speed.z += p.gravity * seconds;
    p.at.x += p.speed.x * seconds;
    p.at.y += p.speed.y * seconds;
    p.at.z += p.speed.z * seconds;
    if (p.at.z >= 0) return false;
    p.at.z = 0;
    // Only particles pulled downwards bounce. Those without gravity, or with lift, are just held
    // at height 0.
    return p.gravity < 0;
}

// Expects a downward speed, as move() leaves it on a hit: -100 becomes 30, so each bounce is much
// lower than the last.
static void bounce(Particle& p) {
    p.speed.z *= -0.3f;
    p.speed.x *= 0.5f;
    p.speed.y *= 0.5f;
    p.spin *= 0.5f;
}

// Survivors are packed to the front in place; kept never passes i, so nothing unread is
// overwritten. What is born on the way waits in pending_ and is added after the resize, so the
// loop does not age it in the step that made it.
void Effects::step(float seconds) {
    std::size_t kept = 0;
    for (std::size_t i = 0; i < particles_.size(); ++i) {
        Particle p = particles_[i];
        const float before = p.age;
        p.age += seconds;
        // Skipping the copy back is what removes a particle. A lifeCap of 0 means no cap.
        if (p.age >= p.life || (p.lifeCap > 0 && p.age >= p.lifeCap)) continue;
        if (p.age >= 0) {
            // A negative age is a delay. If it ends within this step, only the rest counts: from
            // -0.01 with a step of 0.016, it moves for 0.006.
            if (move(p, before < 0 ? p.age : seconds)) {
                constexpr std::uint8_t kThrown = Particle::kDebris | Particle::kBurningDebris;
                // Dust rises once for each piece, and only on a hard hit. This must come before
                // bounce(), which turns the falling speed round.
                if ((p.flags & kThrown) && !(p.flags & Particle::kLanded) && p.speed.z < -40) {
                    p.flags |= Particle::kLanded;
                    landed(p);
                }
                bounce(p);
            }
            p.angle += p.spin * seconds;
            if ((p.flags & Particle::kTrail) && p.at.z > 1) {
                p.trailGap -= std::hypot(p.speed.x, p.speed.y, p.speed.z) * seconds;
                if (p.trailGap <= 0) {
                    // Adding to the gap, not setting it, keeps the overshoot and so the mean
                    // spacing: a gap of 1 after 3 pixels is -2 and becomes 2.5.
                    p.trailGap += 4.5f;
                    const auto turn = static_cast<float>(i % 7);
                    const std::uint8_t fed = p.flags & Particle::kFed3d;
                    pending_.push_back({.at = p.at,
                                        .speed = {3.5f, -1, 4},
                                        .drag = 0.8f,
                                        .life = 0.5f + 0.075f * static_cast<float>(i % 5),
                                        .size = {2.5f, 9},
                                        .colour = {rgba(52, 48, 44, 110), rgba(110, 106, 100, 0)},
                                        .tex = Tex::Smoke,
                                        .angle = turn,
                                        .spin = 0.6f,
                                        .flags = fed});
                    pending_.push_back({.at = p.at,
                                        .speed = {3.5f, -1},
                                        .drag = 0.8f,
                                        .life = 0.14f,
                                        .size = {5, 2},
                                        .colour = {0xd25abeff, 0x00145aff},
                                        .tex = Tex::Blob,
                                        .blend = EffectBlend::Additive,
                                        .angle = turn,
                                        .spin = 0.6f,
                                        .flags = fed});
                }
            }
        }
        particles_[kept++] = p;
    }
    particles_.resize(kept);
    {
        const BudgetScope budget(*this);
        for (const Particle& p : pending_) add(p);
    }
    pending_.clear();
    for (Tread& tread : treads_) tread.age += seconds;
}

// A burst that began a while ago has gone on since.
void Effects::preAge(std::size_t first, float seconds) {
    if (seconds <= 0.002f) return;
    for (std::size_t i = first; i < particles_.size(); ++i) {
        Particle& p = particles_[i];
        // Short parts keep the arcs and bounces close to those of live steps; 0.1 is split into
        // 0.04, 0.04 and 0.02. No dust or trails arise here, and particles past their life stay
        // until step() drops them.
        for (float left = seconds; left > 0; left -= 0.04f) {
            const float part = std::min(left, 0.04f);
            p.age += part;
            if (p.age < 0) continue;
            if (move(p, part)) bounce(p);
            p.angle += p.spin * part;
        }
    }
}

// Called from within the loop of step(), hence pending_. The puffs inherit kFed3d alone, so they
// cannot land or leave trails themselves.
void Effects::landed(const Particle& p) {
    for (int i = 0; i < 2; ++i)
        pending_.push_back(
            {.at = {p.at.x + rnd(-2, 2), p.at.y + rnd(-2, 2), 1},
             .speed = {0.3f * p.speed.x + rnd(-6, 6), 0.3f * p.speed.y + rnd(-4, 4), rnd(4, 12)},
             .drag = 2,
             .life = rnd(0.7f, 1.2f),
             .size = {1.2f * p.size[0] + 2, 3 * p.size[0] + rnd(8, 14)},
             .colour = {rgba(150, 122, 92, 120), rgba(170, 145, 115, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1, 1),
             .flags = static_cast<std::uint8_t>(p.flags & Particle::kFed3d)});
    // Burning pieces light a small fire where they fall; once kMostFires burn, further ones only
    // raise dust.
    if ((p.flags & Particle::kBurningDebris) && fires_.size() < kMostFires)
        fires_.push_back({p.at.x, p.at.y, 0, rnd(2.5f, 6), rnd(0.3f, 0.45f), 0, 0.18f});
}

} // namespace vyr::render
