// Bullets and shells that hit the ground, or something on it.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <cmath>

namespace vyr::render {

namespace {

// Draws hits of bullets and shells as short bursts of particles, with glows, flashes and scorch
// marks. Each hit is first sorted by what it struck: a vehicle, a building or something above the
// ground gives sparks, while open ground throws up earth in its own colour. spawnArtillery makes
// the same choice for large shells, and either builds on spawnImpact or hands over to
// spawnArtilleryGround. Counts shrink when many particles are alive or the load asks for it.
constexpr std::uint32_t kTargets = game::cell::Vehicle | game::cell::Building;

} // namespace

// On something hard it draws sparks, a flash and a wisp of smoke, and returns. On the ground it
// draws dust, chips and sometimes a spark. The event is noted before the two ways part, so both
// report it.
void Effects::spawnImpact(const Frame& frame, float x, float y, float z, float scale) {
    // spawnArtillery holds a scope of its own while it calls this, so these scopes nest.
    const BudgetScope budget(*this);
    const std::uint32_t flags = cellFlags(frame.world, x, y);
    // A hit more than 4 above the ground counts as hard even over an empty cell, since there is no
    // earth at that height to throw up.
    const bool busy = particles_.size() > 3600, hard = (flags & kTargets) || z > 4;
    const FedScope fed(*this);
    note({.kind = FxEvent::Kind::Impact,
          .x = x,
          .y = y,
          .height = z,
          .size = scale,
          .sand = (flags & game::cell::Sand) != 0,
          .hard = hard});
    if (hard) {
        // 3 or 4 sparks, or 2 when more than 3600 particles are alive. Their speed in y is cut to
        // 0.7, so the burst spreads as a flat ellipse, as a circle on the ground looks from above
        // at an angle.
        for (int i = busy ? 2 : 3 + static_cast<int>(2 * rnd()); i > 0; --i) {
            const Way way = anyWay();
            const float speed = rnd(60, 160) * scale;
            add({.at = {x, y, z + 4},
                 .speed = {speed * way.x, 0.7f * speed * way.y, rnd(10, 70)},
                 .gravity = -300,
                 .life = rnd(0.08f, 0.2f),
                 .size = {2.2f, 1},
                 .colour = {0xffcdf4ff, 0x003c96ff},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive,
                 .streak = true});
        }
        addGlow({x, y, z + 4}, 0.06f, {12 * scale, 16 * scale}, {0xc8aae4ff, 0x0050a0ff});
        addFlash(x, y - z - 4, z + 4, 30 * scale, 0x968ccdff, 0.07f);
        // Must follow addFlash directly, since back() stands for the flash just added.
        flashes_.back().fed3d = false; // the 3D look has no other light for it
        add({.at = {x, y, z + 5},
             .speed = {3.5f, 0, 8},
             .drag = 1.5f,
             .life = rnd(0.45f, 0.7f),
             .size = {4, 12},
             .colour = {0x506e7478, 0x008c9296},
             .tex = Tex::Smoke,
             .angle = 6.28f * rnd()});
        return;
    }

    const bool sand = flags & game::cell::Sand;
    const Colour ground = terrainColour(frame, x, y), dust = fx::times(ground, sand ? 1.04f : 0.95f);
    // Two puffs: a small dense one, then a larger and fainter one around it.
    for (const bool second : {false, true})
        add({.at = {x + rnd(-2, 2), y, z},
             .speed = {rnd(-6, 6) + 2.8f, rnd(-4, 4), rnd(6, 16)},
             .drag = 1.8f,
             .life = rnd(0.5f, 0.9f),
             .size = {(second ? 6 : 4) * scale, (second ? 18 : 13) * scale},
             .colour = {withAlpha(dust, second ? 100 : 140), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = 6.28f * rnd(),
             .spin = rnd(-1, 1)});
    const Colour chip = fx::times(ground, 0.78f);
    for (int i = busy ? 1 : 3; i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(15, 45), size = rnd(1.3f, 2.1f);
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(40, 90)},
             .gravity = -320,
             .life = rnd(0.35f, 0.6f),
             .size = {size, size},
             .colour = {withAlpha(chip, 255), withAlpha(chip, 0)},
             .tex = Tex::Chunk,
             .angle = 6.28f * rnd(),
             .spin = rnd(-10, 10)});
    }
    // Sand gives no spark, other ground in 6 of 10 cases.
    if (sand || rnd() >= 0.6f) return;
    const Way way = anyWay();
    const float speed = rnd(50, 120);
    add({.at = {x, y, z},
         .speed = {speed * way.x, 0.7f * speed * way.y, rnd(20, 60)},
         .gravity = -300,
         .life = rnd(0.08f, 0.16f),
         .size = {2, 1},
         .colour = {0xffc8eeff, 0x003c96ff},
         .tex = Tex::Glow,
         .blend = EffectBlend::Additive,
         .streak = true});
}

// Adds slow puffs of earth and a small scorch mark. It adds no flash and notes no event itself.
void Effects::spawnShellDirt(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y);
    for (int i = particles_.size() <= 3600 ? 4 : 2; i > 0; --i)
        add({.at = {x + rnd(-4, 4), y + rnd(-3, 3)},
             .speed = {rnd(-10, 10) + 2.8f, rnd(-6, 6), rnd(20, 45)},
             .drag = 1.6f,
             .life = rnd(0.9f, 1.5f),
             .size = {rnd(6, 9), rnd(20, 30)},
             .colour = {withAlpha(fx::times(ground, rnd(0.95f, 1.05f)), 150), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1, 1)});
    addScorch(x, y, 14, 14, ScorchKind::Scorch, 0.45f);
}

// s is the size of the blast. Most speeds grow with its square root q: at an s of 4 sparks fly
// twice as fast, not four times. The glow and the flash come before the choice of ground or
// target, so both kinds of hit have them.
void Effects::spawnArtillery(const Frame& frame, float x, float y, float z, float s) {
    const BudgetScope budget(*this);
    const float q = std::sqrt(s), less = load();
    addGlow({x, y, z + 3 * s}, 0.03f * s + 0.06f, {20 * s + 6, 38 * s + 8}, {0xebdcf6ff, 0x005aaaff});
    addFlash(x, y - z, z, 80 * s + 30, 0xbe82c4ff, 0.06f * s + 0.1f);
    // The same test as in spawnImpact, turned round. Whatever passes this line is therefore hard
    // there too and gets sparks, not dust. Keep the limit of 4 equal in both.
    if (z <= 4 && !(cellFlags(frame.world, x, y) & kTargets)) return spawnArtilleryGround(frame, x, y, z, s);

    spawnImpact(frame, x, y, z, 0.8f * s + 1.4f);
    // The loop includes 0, so it runs once more than the count and gives at least one spark at any
    // load. At an s of 1 and full load that is 12.
    for (int i = static_cast<int>((6 * s + 5) * less); i >= 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(70, 190) * q;
        add({.at = {x, y, z + 5},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(30, 110)},
             .gravity = -320,
             .drag = 1.2f,
             .life = rnd(0.2f, 0.45f),
             .size = {rnd(2, 2.8f), 1},
             .colour = {0xffbeeeff, 0x002878ff},
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive,
             .streak = true});
    }
    for (int i = static_cast<int>((2 * s + 3) * less); i >= 0; --i) {
        const Way way = anyWay();
        const int g = static_cast<int>(rnd(40, 56));
        // The start ages differ by up to 0.06 seconds, so the puffs do not all grow in step.
        add({.at = {x, y, z + 6},
             .speed = {rnd(8, 22) * way.x * s + 2.8f, rnd(5, 14) * way.y * s, rnd(14, 30) * q},
             .drag = 1.6f,
             .age = -rnd(0, 0.06f),
             .life = rnd(1.1f, 1.8f),
             .size = {rnd(5, 8) * s + 2, rnd(20, 28) * s + 6},
             .colour = {rgba(g + 4, g, g - 4, 190), rgba(g + 62, g + 58, g + 54, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.8f, 0.8f)});
    }
}

// A plume of earth that stands for a moment, clods, and smoke that drifts away.
void Effects::spawnArtilleryGround(const Frame& frame, float x, float y, float z, float s) {
    // The plume comes first, then jets of dust, clods, a ring along the ground and drifting smoke.
    // The scorch marks are last.
    const float q = std::sqrt(s), less = load();
    const Colour ground = terrainColour(frame, x, y), dark = fx::times(ground, 0.52f);

    // 12 rows at an s of 1 and full load, and the loop adds 2 more. Even with no rows there are
    // two puffs, one at the foot and one at the tip, and the divisor below is at least 1.
    const int rows = static_cast<int>((5 * s + 7) * less);
    for (int i = 0; i < rows + 2; ++i) {
        // f runs from 0 at the foot to 1 at the tip. The foot spreads twice as widely as the tip,
        // which gives the plume its shape.
        const float f = static_cast<float>(i) / static_cast<float>(rows + 1), w = (24 - 12 * f) * s;
        // The upward speed is the root of twice gravity times height, and 520 is twice the 260
        // below. The tip at an s of 1 aims for 90 pixels and starts at about 216, the foot for a
        // quarter of that. Drag keeps the real height lower. If gravity changes, 520 must change
        // with it.
        add({.at = {x + rnd(-4, 4) * s, y + rnd(-3, 3) * s, z},
             .speed = {rnd(-w, w), 0.6f * rnd(-w, w),
                       std::sqrt((0.75f * f + 0.25f) * 90 * s * rnd(0.85f, 1.1f) * 520)},
             .gravity = -260,
             .drag = 1.2f,
             .life = rnd(1.4f, 2) * (0.2f * q + 0.8f),
             .size = {rnd(9, 13) * s + 3, rnd(32, 46) * s + 8},
             .colour = {withAlpha(fx::towards(ground, dark, rnd(0.4f, 0.95f)), 235),
                        withAlpha(fx::times(ground, 0.85f), 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1.2f, 1.2f)});
    }
    for (int i = static_cast<int>((5 * s + 5) * less); i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(20, 70) * s;
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.65f * speed * way.y, rnd(80, 170) * q},
             .gravity = -300,
             .drag = 0.9f,
             .life = rnd(0.6f, 1),
             .size = {rnd(2.5f, 4.5f), rnd(8, 12) * q},
             .colour = {withAlpha(fx::times(ground, rnd(0.8f, 1)), 225), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd()});
    }
    // The 2 stands outside the load, so some clods fly even in a crowded scene: 14 at full load
    // and an s of 1, and 2 at no load.
    for (int i = static_cast<int>((7 * s + 5) * less) + 2; i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(20, 75) * q, size = rnd(1.8f, 3.4f) * (0.3f * q + 0.7f);
        const Colour colour = fx::times(dark, rnd(0.6f, 0.9f));
        // Clods fall faster than the dust and keep one colour from start to end. Half of them, by
        // chance, also carry the debris flag.
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(110, 220) * q},
             .gravity = -420,
             .drag = 0.4f,
             .life = rnd(1.1f, 1.7f),
             .size = {size, size},
             .colour = {colour, colour},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-12, 12),
             .flags =
                 static_cast<std::uint8_t>(Particle::kHoldColour | (rnd() < 0.5f ? Particle::kDebris : 0))});
    }
    // The 1 added here keeps the divisor below from being 0.
    const int ring = static_cast<int>((3 * s + 5) * less) + 1;
    for (int i = 0; i < ring; ++i) {
        // Each puff has its own sector and moves by at most 0.6 of it, so the ring has no large
        // holes and no two puffs meet. With 9 puffs a sector is 40 degrees and the shift up to 24.
        const float angle = fx::kTurn * (static_cast<float>(i) + 0.6f * rnd()) / static_cast<float>(ring);
        const float speed = rnd(35, 65) * s;
        add({.at = {x, y, 1},
             .speed = {speed * std::cos(angle), 0.75f * speed * std::sin(angle), rnd(2, 8)},
             .drag = 2.2f,
             .age = -0.03f,
             .life = rnd(1, 1.6f),
             .size = {8 * s + 2, rnd(24, 36) * s + 4},
             .colour = {withAlpha(fx::times(ground, rnd(0.8f, 0.95f)), 140), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
    }
    // These start ages lie further below zero than those of the ring, so this smoke comes after
    // the plume and stays longest.
    for (int i = static_cast<int>((2 * s + 2) * less); i >= 0; --i)
        add({.at = {x + rnd(-6, 6) * s, y + rnd(-4, 4) * s, z + rnd(8, 22) * s},
             .speed = {rnd(2, 12), rnd(-5, 1), rnd(6, 14)},
             .drag = 0.6f,
             .age = -rnd(0.12f, 0.4f),
             .life = rnd(2, 3) * (0.2f * q + 0.8f),
             .size = {rnd(12, 16) * s, rnd(46, 62) * s + 6},
             .colour = {withAlpha(fx::towards(rgba(70, 58, 46), dark, 0.3f), 175),
                        withAlpha(fx::towards(rgba(150, 140, 128), ground, 0.3f), 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.5f, 0.5f)});
    // A wide ring in the colour of the ground, then a smaller dark scorch in its middle. Both
    // strengths stop at 1: the ring's from an s of about 1.3, the scorch's from about 1.15.
    addScorch(x, y, 70 * s + 70, 0.15f * s + 0.45f, ScorchKind::LargeRing, std::min(0.35f * s + 0.55f, 1.0f),
              ground);
    addScorch(x, y, 22 * s + 16, 10 * s + 24, ScorchKind::Scorch, std::min(0.35f * s + 0.6f, 1.0f));
}

} // namespace vyr::render
