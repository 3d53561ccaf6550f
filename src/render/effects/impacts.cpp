// Bullets and shells that hit the ground, or something on it.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <cmath>

namespace vyr::render {

namespace {

constexpr std::uint32_t kTargets = game::cell::Vehicle | game::cell::Building;

} // namespace

void Effects::spawnImpact(const Frame& frame, float x, float y, float z, float scale) {
    const BudgetScope budget(*this);
    const std::uint32_t flags = cellFlags(frame.world, x, y);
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
        for (int i = busy ? 2 : 3 + static_cast<int>(2 * rnd()); i > 0; --i) {
            const Way way = anyWay();
            const float speed = rnd(60, 160) * scale;
            add({.x = x,
                 .y = y,
                 .z = z + 4,
                 .vx = speed * way.x,
                 .vy = 0.7f * speed * way.y,
                 .vz = rnd(10, 70),
                 .gravity = -300,
                 .life = rnd(0.08f, 0.2f),
                 .size0 = 2.2f,
                 .size1 = 1,
                 .colour0 = 0xffcdf4ff,
                 .colour1 = 0x003c96ff,
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive,
                 .streak = true});
        }
        add({.x = x,
             .y = y,
             .z = z + 4,
             .life = 0.06f,
             .size0 = 12 * scale,
             .size1 = 16 * scale,
             .colour0 = 0xc8aae4ff,
             .colour1 = 0x0050a0ff,
             .blend = EffectBlend::Additive});
        addFlash(x, y - z - 4, z + 4, 30 * scale, 0x968ccdff, 0.07f);
        flashes_.back().fed3d = false; // the 3D look has no other light for it
        add({.x = x,
             .y = y,
             .z = z + 5,
             .vx = 3.5f,
             .vz = 8,
             .drag = 1.5f,
             .life = rnd(0.45f, 0.7f),
             .size0 = 4,
             .size1 = 12,
             .colour0 = 0x506e7478,
             .colour1 = 0x008c9296,
             .tex = Tex::Smoke,
             .angle = 6.28f * rnd()});
        return;
    }

    const bool sand = flags & game::cell::Sand;
    const Colour ground = terrainColour(frame, x, y), dust = fx::times(ground, sand ? 1.04f : 0.95f);
    for (const bool second : {false, true})
        add({.x = x + rnd(-2, 2),
             .y = y,
             .z = z,
             .vx = rnd(-6, 6) + 2.8f,
             .vy = rnd(-4, 4),
             .vz = rnd(6, 16),
             .drag = 1.8f,
             .life = rnd(0.5f, 0.9f),
             .size0 = (second ? 6 : 4) * scale,
             .size1 = (second ? 18 : 13) * scale,
             .colour0 = withAlpha(dust, second ? 100 : 140),
             .colour1 = withAlpha(ground, 0),
             .tex = Tex::Smoke,
             .angle = 6.28f * rnd(),
             .spin = rnd(-1, 1)});
    const Colour chip = fx::times(ground, 0.78f);
    for (int i = busy ? 1 : 3; i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(15, 45), size = rnd(1.3f, 2.1f);
        add({.x = x,
             .y = y,
             .z = z,
             .vx = speed * way.x,
             .vy = 0.7f * speed * way.y,
             .vz = rnd(40, 90),
             .gravity = -320,
             .life = rnd(0.35f, 0.6f),
             .size0 = size,
             .size1 = size,
             .colour0 = withAlpha(chip, 255),
             .colour1 = withAlpha(chip, 0),
             .tex = Tex::Chunk,
             .angle = 6.28f * rnd(),
             .spin = rnd(-10, 10)});
    }
    if (sand || rnd() >= 0.6f) return;
    const Way way = anyWay();
    const float speed = rnd(50, 120);
    add({.x = x,
         .y = y,
         .z = z,
         .vx = speed * way.x,
         .vy = 0.7f * speed * way.y,
         .vz = rnd(20, 60),
         .gravity = -300,
         .life = rnd(0.08f, 0.16f),
         .size0 = 2,
         .size1 = 1,
         .colour0 = 0xffc8eeff,
         .colour1 = 0x003c96ff,
         .tex = Tex::Glow,
         .blend = EffectBlend::Additive,
         .streak = true});
}

void Effects::spawnShellDirt(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y);
    for (int i = particles_.size() <= 3600 ? 4 : 2; i > 0; --i)
        add({.x = x + rnd(-4, 4),
             .y = y + rnd(-3, 3),
             .vx = rnd(-10, 10) + 2.8f,
             .vy = rnd(-6, 6),
             .vz = rnd(20, 45),
             .drag = 1.6f,
             .life = rnd(0.9f, 1.5f),
             .size0 = rnd(6, 9),
             .size1 = rnd(20, 30),
             .colour0 = withAlpha(fx::times(ground, rnd(0.95f, 1.05f)), 150),
             .colour1 = withAlpha(ground, 0),
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1, 1)});
    addScorch(x, y, 14, 14, ScorchKind::Scorch, 0.45f);
}

void Effects::spawnArtillery(const Frame& frame, float x, float y, float z, float s) {
    const BudgetScope budget(*this);
    const float q = std::sqrt(s), less = load();
    add({.x = x,
         .y = y,
         .z = z + 3 * s,
         .life = 0.03f * s + 0.06f,
         .size0 = 20 * s + 6,
         .size1 = 38 * s + 8,
         .colour0 = 0xebdcf6ff,
         .colour1 = 0x005aaaff,
         .blend = EffectBlend::Additive});
    addFlash(x, y - z, z, 80 * s + 30, 0xbe82c4ff, 0.06f * s + 0.1f);
    if (z <= 4 && !(cellFlags(frame.world, x, y) & kTargets)) return spawnArtilleryGround(frame, x, y, z, s);

    spawnImpact(frame, x, y, z, 0.8f * s + 1.4f);
    for (int i = static_cast<int>((6 * s + 5) * less); i >= 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(70, 190) * q;
        add({.x = x,
             .y = y,
             .z = z + 5,
             .vx = speed * way.x,
             .vy = 0.7f * speed * way.y,
             .vz = rnd(30, 110),
             .gravity = -320,
             .drag = 1.2f,
             .life = rnd(0.2f, 0.45f),
             .size0 = rnd(2, 2.8f),
             .size1 = 1,
             .colour0 = 0xffbeeeff,
             .colour1 = 0x002878ff,
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive,
             .streak = true});
    }
    for (int i = static_cast<int>((2 * s + 3) * less); i >= 0; --i) {
        const Way way = anyWay();
        const int g = static_cast<int>(rnd(40, 56));
        add({.x = x,
             .y = y,
             .z = z + 6,
             .vx = rnd(8, 22) * way.x * s + 2.8f,
             .vy = rnd(5, 14) * way.y * s,
             .vz = rnd(14, 30) * q,
             .drag = 1.6f,
             .age = -rnd(0, 0.06f),
             .life = rnd(1.1f, 1.8f),
             .size0 = rnd(5, 8) * s + 2,
             .size1 = rnd(20, 28) * s + 6,
             .colour0 = rgba(g + 4, g, g - 4, 190),
             .colour1 = rgba(g + 62, g + 58, g + 54, 0),
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.8f, 0.8f)});
    }
}

// A plume of earth that stands for a moment, clods, and smoke that drifts away.
void Effects::spawnArtilleryGround(const Frame& frame, float x, float y, float z, float s) {
    const float q = std::sqrt(s), less = load();
    const Colour ground = terrainColour(frame, x, y), dark = fx::times(ground, 0.52f);

    const int rows = static_cast<int>((5 * s + 7) * less);
    for (int i = 0; i < rows + 2; ++i) {
        const float f = static_cast<float>(i) / static_cast<float>(rows + 1), w = (24 - 12 * f) * s;
        add({.x = x + rnd(-4, 4) * s,
             .y = y + rnd(-3, 3) * s,
             .z = z,
             .vx = rnd(-w, w),
             .vy = 0.6f * rnd(-w, w),
             .vz = std::sqrt((0.75f * f + 0.25f) * 90 * s * rnd(0.85f, 1.1f) * 520),
             .gravity = -260,
             .drag = 1.2f,
             .life = rnd(1.4f, 2) * (0.2f * q + 0.8f),
             .size0 = rnd(9, 13) * s + 3,
             .size1 = rnd(32, 46) * s + 8,
             .colour0 = withAlpha(fx::towards(ground, dark, rnd(0.4f, 0.95f)), 235),
             .colour1 = withAlpha(fx::times(ground, 0.85f), 0),
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1.2f, 1.2f)});
    }
    for (int i = static_cast<int>((5 * s + 5) * less); i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(20, 70) * s;
        add({.x = x,
             .y = y,
             .z = z,
             .vx = speed * way.x,
             .vy = 0.65f * speed * way.y,
             .vz = rnd(80, 170) * q,
             .gravity = -300,
             .drag = 0.9f,
             .life = rnd(0.6f, 1),
             .size0 = rnd(2.5f, 4.5f),
             .size1 = rnd(8, 12) * q,
             .colour0 = withAlpha(fx::times(ground, rnd(0.8f, 1)), 225),
             .colour1 = withAlpha(ground, 0),
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd()});
    }
    for (int i = static_cast<int>((7 * s + 5) * less) + 2; i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(20, 75) * q, size = rnd(1.8f, 3.4f) * (0.3f * q + 0.7f);
        const Colour colour = fx::times(dark, rnd(0.6f, 0.9f));
        add({.x = x,
             .y = y,
             .z = z,
             .vx = speed * way.x,
             .vy = 0.7f * speed * way.y,
             .vz = rnd(110, 220) * q,
             .gravity = -420,
             .drag = 0.4f,
             .life = rnd(1.1f, 1.7f),
             .size0 = size,
             .size1 = size,
             .colour0 = colour,
             .colour1 = colour,
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-12, 12),
             .flags =
                 static_cast<std::uint8_t>(Particle::kHoldColour | (rnd() < 0.5f ? Particle::kDebris : 0))});
    }
    const int ring = static_cast<int>((3 * s + 5) * less) + 1;
    for (int i = 0; i < ring; ++i) {
        const float angle = fx::kTurn * (static_cast<float>(i) + 0.6f * rnd()) / static_cast<float>(ring);
        const float speed = rnd(35, 65) * s;
        add({.x = x,
             .y = y,
             .z = 1,
             .vx = speed * std::cos(angle),
             .vy = 0.75f * speed * std::sin(angle),
             .vz = rnd(2, 8),
             .drag = 2.2f,
             .age = -0.03f,
             .life = rnd(1, 1.6f),
             .size0 = 8 * s + 2,
             .size1 = rnd(24, 36) * s + 4,
             .colour0 = withAlpha(fx::times(ground, rnd(0.8f, 0.95f)), 140),
             .colour1 = withAlpha(ground, 0),
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
    }
    for (int i = static_cast<int>((2 * s + 2) * less); i >= 0; --i)
        add({.x = x + rnd(-6, 6) * s,
             .y = y + rnd(-4, 4) * s,
             .z = z + rnd(8, 22) * s,
             .vx = rnd(2, 12),
             .vy = rnd(-5, 1),
             .vz = rnd(6, 14),
             .drag = 0.6f,
             .age = -rnd(0.12f, 0.4f),
             .life = rnd(2, 3) * (0.2f * q + 0.8f),
             .size0 = rnd(12, 16) * s,
             .size1 = rnd(46, 62) * s + 6,
             .colour0 = withAlpha(fx::towards(rgba(70, 58, 46), dark, 0.3f), 175),
             .colour1 = withAlpha(fx::towards(rgba(150, 140, 128), ground, 0.3f), 0),
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.5f, 0.5f)});
    addScorch(x, y, 70 * s + 70, 0.15f * s + 0.45f, ScorchKind::LargeRing, std::min(0.35f * s + 0.55f, 1.0f),
              ground);
    addScorch(x, y, 22 * s + 16, 10 * s + 24, ScorchKind::Scorch, std::min(0.35f * s + 0.6f, 1.0f));
}

} // namespace vyr::render
