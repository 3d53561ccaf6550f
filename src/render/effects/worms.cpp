// Giant worms: the furrow and dust of one that travels, the mound over its back, and the sand it throws up.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

constexpr Colour kPale = rgba(255, 242, 214);

// This tint and the two below come from the ground under the worm, so its sand suits the terrain
// that it crosses.
Colour lightSand(Colour ground) {
    return fx::towards(ground, kPale, 0.35f);
}
Colour darkSand(Colour ground) {
    return fx::times(ground, 0.82f);
}
Colour dustOf(Colour ground) {
    return fx::towards(ground, rgba(250, 226, 184), 0.4f);
}

} // namespace

// Marks and sweeps: each look is first taken as gone, the live worms mark theirs as seen, and what
// stays unmarked is erased at the end. A look thus lasts just as long as its unit.
void Effects::updateWorms(const Frame& frame) {
    for (WormLook& worm : worms_) worm.seen = false;
    const Area view = frame.view(96, 128);
    for (const game::Side& side : frame.world.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            if (!unit.inUse || unit.type >= game::kUnitTypes ||
                templates_.unit(static_cast<int>(unit.type)).kind != game::kind::Worm)
                continue;
            const auto slot = static_cast<std::int32_t>(unit.slot);
            const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
            // Side and slot together name a worm, as slots repeat between sides.
            auto worm = std::ranges::find_if(
                worms_, [&](const WormLook& w) { return w.side == side.index && w.slot == slot; });
            if (worm == worms_.end()) {
                // Starts at the present position, so the first update sees no movement and leaves
                // no furrow. The hash comes from slot and side, and so stays the same for the life
                // of the look.
                worms_.push_back(
                    {.side = side.index,
                     .slot = slot,
                     .x = x,
                     .y = y,
                     .hash = lowbias32(static_cast<std::uint32_t>(slot * 7919 + side.index * 977 + 1))});
                // The append may have moved the list in memory, so the iterator has to be taken
                // afresh.
                worm = worms_.end() - 1;
            }
            worm->seen = true;
            // Has to be set before updateWorm, which leaves out the marks and particles of a worm
            // that can't be seen.
            worm->visible = view.has(x, y) && !frame.hidden(x, y);
            updateWorm(frame, unit, *worm);
        }
    }
    std::erase_if(worms_, [](const WormLook& worm) { return !worm.seen; });
}

// Heading, surface and strike move on even when the worm is out of view, so that it looks right as
// it comes back. Only the furrow, rings, dust and grains wait for it to be visible.
void Effects::updateWorm(const Frame& frame, const game::Unit& unit, WormLook& worm) {
    const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
    const float dx = x - worm.x, dy = y - worm.y, moved = std::hypot(dx, dy), dt = frame.seconds;
    // Movement of up to 0.01 pixels keeps the old heading, as its direction would be noise. A step
    // of 24 or more counts as a jump and neither turns the worm nor leaves a furrow.
    const bool goes = moved > 0.01f && moved < 24;
    if (goes) worm.heading = std::atan2(dy, dx);
    worm.x = x;
    worm.y = y;
    const bool travels = unit.state == game::UnitState::WormWandering &&
                         !(unit.flags & game::unit::Cloaked); // asleep otherwise
    // The position above is stored even when no time passes, so the next frame doesn't measure the
    // same step again.
    if (dt <= 0) return;
    // Closes a share of the gap to 1 or 0 with each frame, faster when rising than when sinking.
    // At 0.1 seconds a frame it rises from 0 to 0.5 and then 0.75, but sinks from 1 to 0.84. The
    // limit of 1 stops a long frame from overshooting.
    worm.surface += std::min((travels ? 5 : 1.6f) * dt, 1.0f) * ((travels ? 1.0f : 0.0f) - worm.surface);
    // Begins once the eating animation is past tick 40, and not again before the last strike has
    // run out.
    if (unit.state == game::UnitState::WormEating && unit.animTick > 40 && worm.strike <= 0)
        worm.strike = 2.6f;
    worm.strike = std::max(worm.strike - dt, 0.0f);
    if (!worm.visible) return;

    // The colour is kept with the worm because wormMarks needs it later and doesn't look it up
    // itself.
    const Colour ground = worm.ground = terrainColour(frame, x, y);
    const float c = std::cos(worm.heading), s = std::sin(worm.heading);
    if (travels && goes) {
        // Counts distance, not frames: one furrow for each 6 pixels, with the rest carried over. A
        // rest of 3 and a step of 4 make 7, which leaves one furrow and carries 1.
        for (worm.trail += moved; worm.trail >= 6; worm.trail -= 6)
            if (Scorch* furrow =
                    addScorch(x - 9 * c, y - 7 * s, rnd(22, 28), rnd(4, 5), ScorchKind::Furrow, 1, ground))
                furrow->angle = worm.heading;
    }
    // The time counts only while the worm travels, since the sum stands behind the first test. The
    // random restart puts rings about 0.33 to 0.45 seconds apart.
    if (travels && (worm.sinceRing += dt) > 0.45f) {
        worm.sinceRing = rnd(0, 0.12f);
        addScorch(x + 4 * c, y + 3 * s, rnd(46, 64), 1.3f, ScorchKind::LargeRing, 0.45f, ground);
    }
    // A worm at rest stirs sand only during a strike. That gives 0.7 until the last second and
    // then fades: 0.5 seconds left give 0.35. Without a strike the weight is 0 and nothing more is
    // spawned.
    const float weight = travels ? 1 : std::min(worm.strike, 1.0f) * 0.7f;
    if (weight <= 0) return;
    const Colour dust = dustOf(ground), light = lightSand(ground), dark = darkSand(ground);
    // Nine puffs a second at full weight and load, whatever the frame rate. A frame of 0.05
    // seconds adds 0.45, and the fraction waits in worm.dust until it makes a whole puff.
    for (worm.dust += 9 * dt * weight * load(); worm.dust >= 1; --worm.dust) {
        const Way way = anyWay();
        const float spread = rnd(4, 12);
        // Puffs start around the worm but shifted back against its heading, so the dust trails
        // behind it. The smaller factor on y flattens the circle to suit the slanted view.
        add({.at = {x + spread * way.x - rnd(0, 10) * c, y + 0.8f * spread * way.y - rnd(0, 8) * s,
                    rnd(0, 3)},
             .speed = {rnd(4, 12) * way.x + 4.2f, rnd(3, 8) * way.y, rnd(4, 12)},
             .drag = 1.1f,
             .life = rnd(1.1f, 1.9f),
             .size = {rnd(6, 9), rnd(20, 30)},
             .colour = {fx::faded(fx::towards(dust, light, rnd(0, 0.5f)), rnd(70, 110)), withAlpha(dust, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.7f, 0.7f)});
    }
    // The same carried count as for the dust, at 16 a second. Grains leap up and fall again under
    // gravity, and they keep some of the worm's direction.
    for (worm.grains += 16 * dt * weight * load(); worm.grains >= 1; --worm.grains) {
        const Way way = anyWay();
        const float speed = rnd(10, 34), size = rnd(1.1f, 2.1f);
        const Colour colour = withAlpha(rnd() < 0.5f ? dark : light, 0xeb);
        add({.at = {x + rnd(2, 9) * way.x, y + rnd(2, 7) * way.y, rnd(1, 4)},
             .speed = {speed * way.x + 8 * c, 0.75f * speed * way.y + 6 * s, rnd(30, 75)},
             .gravity = -220,
             .drag = 0.4f,
             .life = rnd(0.45f, 0.8f),
             .size = {size, size},
             .colour = {colour, colour},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-10, 10),
             .flags = Particle::kHoldColour});
    }
}

// Turns the state that updateWorm left into five flat marks for each visible worm. The surface
// value scales their opacity, so the mound fades in and out instead of popping.
void Effects::wormMarks() {
    for (const WormLook& worm : worms_) {
        // The ground colour is still 0 until updateWorm has run for a visible worm with time
        // passing, and there is nothing to tint before that.
        if (!worm.visible || worm.surface < 0.02f || worm.ground == 0) continue;
        const float a = worm.surface, h = worm.heading, x = worm.x, y = worm.y;
        // The mound swells and shrinks by 8 percent, about once in 1.2 seconds. The low byte of
        // the hash shifts the phase, so that several worms don't breathe in step.
        const float breath =
            1 + 0.08f * std::sin(5.3f * static_cast<float>(clock) + static_cast<float>(worm.hash & 0xff));
        const float w = 15 * breath, high = 9 * breath;
        // Offsets are from the middle of the worm, and each mark is turned to its heading.
        const auto mark = [&](float dx, float dy, float length, float width, Tex tex, Colour colour,
                              float alpha) {
            marks_.push_back(
                {x + dx, y + dy, length, width, h, tex, EffectBlend::Alpha, fx::faded(colour, alpha)});
        };
        mark(0, 0, 1.6f * w, 1.7f * high, Tex::Splash, fx::times(worm.ground, 0.7f), 55 * a);
        mark(3, 3, 1.1f * w, 1.05f * high, Tex::Dot, 0x182e46, 80 * a);
        mark(0, 0, w, high, Tex::Rock, fx::towards(worm.ground, kPale, 0.55f), 235 * a);
        mark(-3, -3, 0.45f * w, 0.4f * high, Tex::Dot, fx::towards(worm.ground, kPale, 0.7f), 70 * a);
        // Lies ahead of the middle along the heading: with w at 15 and heading 0 it is 12.75
        // pixels to the right.
        mark(0.85f * w * std::cos(h), 0.7f * w * std::sin(h), 1.1f * high, 0.8f * high, Tex::Arc,
             fx::towards(worm.ground, kPale, 0.4f), 120 * a);
    }
}

// Throws count grains outwards from a flattened ring around the point; a count of 0 throws none.
// Slow and fast bound the speed along the ground, low and high the speed upwards. The given flags
// go to about three grains in ten, the rest get just the held colour.
void Effects::throwSand(float x, float y, int count, Colour ground, float spread, float slow, float fast,
                        float low, float high, float gravity, std::uint8_t flags) {
    const Colour light = lightSand(ground), dark = darkSand(ground);
    for (int i = 0; i < count; ++i) {
        const Way way = anyWay();
        const float speed = rnd(slow, fast), size = rnd(1.4f, 2.8f);
        const Colour colour = withAlpha(rnd() < 0.5f ? dark : light, 0xf8);
        add({.at = {x + spread * way.x, y + 0.75f * spread * way.y, rnd(2, 10)},
             .speed = {speed * way.x, 0.75f * speed * way.y, rnd(low, high)},
             .gravity = gravity,
             .drag = 0.3f,
             .life = rnd(0.8f, 1.6f),
             .size = {size, size},
             .colour = {colour, colour},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-12, 12),
             .flags = static_cast<std::uint8_t>(Particle::kHoldColour | (rnd() < 0.3f ? flags : 0))});
    }
}

// Throws up a column of sand, loose grains, rocks and a ring of dust, then marks the ground. Just
// the column and the grains thin out with the load, so a busy scene still shows the strike.
void Effects::spawnWormStrike(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y), light = lightSand(ground), dark = darkSand(ground),
                 dust = dustOf(ground);
    const float less = load();
    for (int i = static_cast<int>(28 * less); i > 0; --i) {
        const Way way = anyWay();
        const float spread = rnd(8, 16), speed = rnd(6, 30);
        // Ages start up to 0.15 seconds below zero, so the column bursts out over a moment and not
        // in a single frame.
        add({.at = {x + spread * way.x, y + 0.8f * spread * way.y, rnd(0, 6)},
             .speed = {speed * way.x, 0.75f * speed * way.y, rnd(70, 200)},
             .gravity = -200,
             .drag = 0.7f,
             .age = -rnd(0, 0.15f),
             .life = rnd(1.2f, 2.1f),
             .size = {rnd(6, 10), rnd(24, 38)},
             .colour = {fx::faded(fx::towards(dark, light, rnd()), rnd(200, 240)), withAlpha(dust, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1.5f, 1.5f)});
    }
    throwSand(x, y, static_cast<int>(30 * less), ground, 8, 30, 110, 90, 200, -320, Particle::kDebris);
    // Few enough to ignore the load. The rocks leave from the very middle, under stronger gravity
    // than the sand.
    for (int i = 0; i < 7; ++i) {
        const Way way = anyWay();
        const float speed = rnd(25, 80), size = rnd(2.4f, 4.2f);
        const Colour rock = rnd() < 0.5f ? 0xff424446 : 0xff5a6268;
        add({.at = {x, y, rnd(6, 16)},
             .speed = {speed * way.x, 0.75f * speed * way.y, rnd(110, 210)},
             .gravity = -340,
             .drag = 0.25f,
             .life = rnd(1.4f, 2.2f),
             .size = {size, size},
             .colour = {rock, rock},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-14, 14),
             .flags = Particle::kHoldColour | Particle::kDebris});
    }
    // One puff for each 30 degrees, shifted by at most 0.2 radians, about 11 degrees. Neighbours
    // therefore can't swap places, and the ring has no large gaps.
    for (int i = 0; i < 12; ++i) {
        const float angle = fx::kTurn * static_cast<float>(i) / 12 + rnd(-0.2f, 0.2f), speed = rnd(28, 55);
        add({.at = {x + 10 * std::cos(angle), y + 8 * std::sin(angle), rnd(0, 3)},
             .speed = {speed * std::cos(angle) + 3.5f, 0.75f * speed * std::sin(angle), rnd(2, 8)},
             .drag = 1.4f,
             .life = rnd(1.8f, 2.8f),
             .size = {rnd(10, 14), rnd(34, 48)},
             .colour = {withAlpha(dust, 0x55), withAlpha(dust, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
    }
    addScorch(x, y, 170, 0.95f, ScorchKind::LargeRing, 1, ground);
    addScorch(x, y, 230, 1.5f, ScorchKind::DustRing, 0.8f, fx::towards(ground, light, 0.4f));
    addScorch(x, y, 64, 12, ScorchKind::Impact, 1, ground);
}

// Dust that hangs and drifts to the right after the burst. The negative ages spread its start over
// about a second, so it thickens gradually.
void Effects::spawnWormDust(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y), bright = fx::times(ground, 1.12f);
    for (int i = static_cast<int>(12 * load()); i > 0; --i) {
        const Way way = anyWay();
        const float spread = rnd(4, 20);
        add({.at = {x + spread * way.x, y + 0.8f * spread * way.y, rnd(4, 18)},
             .speed = {rnd(4, 14) * way.x + 7, rnd(3, 9) * way.y - 2, rnd(5, 16)},
             .drag = 0.9f,
             .age = -rnd(0.1f, 1),
             .life = rnd(2, 3.2f),
             .size = {rnd(12, 18), rnd(38, 56)},
             .colour = {fx::faded(fx::towards(ground, bright, rnd(0, 0.6f)), rnd(80, 115)),
                        withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.5f, 0.5f)});
    }
    // These motes begin 20 to 60 pixels up and sink at a steady pace. They have no gravity, just a
    // downward speed that drag wears off.
    for (int i = static_cast<int>(18 * load()); i > 0; --i) {
        const float size = rnd(1.2f, 2);
        add({.at = {x + rnd(-24, 24), y + rnd(-18, 18), rnd(20, 60)},
             .speed = {rnd(3, 11), rnd(-3, 3), -rnd(6, 14)},
             .drag = 0.4f,
             .age = -rnd(0.3f, 1),
             .life = rnd(2, 3.2f),
             .size = {size, size},
             .colour = {withAlpha(bright, 0xc8), withAlpha(ground, 0)},
             .tex = Tex::Glow,
             .flags = Particle::kHoldColour});
    }
}

// A smaller relative of the strike: fewer and slower plumes and grains, no rocks and a single ring
// on the ground.
void Effects::spawnWormSign(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y), light = lightSand(ground);
    for (int i = static_cast<int>(10 * load()); i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(8, 30);
        add({.at = {x + 3 * way.x, y + 2 * way.y, rnd(0, 4)},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(60, 135)},
             .gravity = -230,
             .drag = 0.8f,
             .life = rnd(0.8f, 1.3f),
             .size = {rnd(4, 7), rnd(14, 22)},
             .colour = {fx::faded(fx::towards(ground, light, rnd()), rnd(190, 230)), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1.5f, 1.5f)});
    }
    // With spread 0 the grains spring from one point, and with no extra flags none of them counts
    // as debris.
    throwSand(x, y, static_cast<int>(16 * load()), ground, 0, 20, 70, 60, 130, -300, 0);
    for (int i = 0; i < 4; ++i)
        add({.at = {x + rnd(-8, 8), y + rnd(-6, 6), rnd(1, 5)},
             .speed = {rnd(-1, 15), rnd(-5, 5), rnd(4, 12)},
             .drag = 1,
             .life = rnd(1.4f, 2.2f),
             .size = {rnd(9, 13), rnd(28, 38)},
             .colour = {withAlpha(fx::towards(ground, light, 0.3f), 0x6e), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
    addScorch(x, y, 76, 0.9f, ScorchKind::LargeRing, 0.8f, ground);
}

} // namespace vyr::render
