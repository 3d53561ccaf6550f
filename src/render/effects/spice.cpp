// Blooms of the resource: mounds that grow, breathe and burst, and what their splashes leave.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

constexpr Colour kSand = rgba(240, 168, 96), kDarkGrain = 0xff1c4696, kLightGrain = 0xff3272ce;

} // namespace

// Where blobs and grenades in the air will land. Their explosions are told from others by it.
void Effects::trackAims(const Frame& frame) {
    const auto now = static_cast<float>(clock);
    // Old points are dropped even if the weapon is missing. A point outlives the last sight of its
    // bullet by 0.6 or 0.4, since the bullet may be gone by the time its explosion is looked at.
    for (const bool spice : {false, true}) {
        std::vector<AimPoint>& aims = spice ? spiceAims_ : grenadeAims_;
        const int weapon = spice ? spiceWeapon_ : grenadeWeapon_;
        std::erase_if(aims, [&](const AimPoint& aim) { return aim.expiry < now; });
        if (weapon < 0) continue;
        for (const game::Side& side : frame.world.sides) {
            for (const game::Bullet& bullet : liveBullets(side)) {
                if (!bullet.inUse || static_cast<int>(bullet.weapon) != weapon) continue;
                // Slots repeat between sides, so the side is part of the number; with slots below
                // kPoolLimit no two sides overlap. A slot used again simply takes over the old
                // point.
                const std::int32_t id =
                    side.index * game::kPoolLimit + static_cast<std::int32_t>(bullet.slot);
                auto aim = std::ranges::find(aims, id, &AimPoint::id);
                if (aim == aims.end()) {
                    aims.push_back({id});
                    // Adding may move the whole vector, so the iterator has to be taken anew.
                    aim = aims.end() - 1;
                }
                aim->x = bullet.targetX;
                aim->y = bullet.targetY;
                aim->expiry = now + (spice ? 0.6f : 0.4f);
            }
        }
    }
}

float Effects::bloomPulse(const BloomLook& bloom) const {
    float speed = 1.3f + 0.45f * static_cast<float>(bloom.stage);
    if (bloom.stage == 3 && bloom.countdown < 300)
        speed += 5 * (1 - static_cast<float>(bloom.countdown) / 300);
    // The hash shifts the wave by up to 10.23 radians, so neighbouring blooms do not breathe
    // together. Squaring keeps the result within 0 to 1 but makes it rest longer near 0: a wave of
    // 0.5 gives 0.25.
    const float wave =
        0.5f * std::sin(static_cast<float>(bloom.hash & 1023) * 0.01f + static_cast<float>(clock) * speed) +
        0.5f;
    return wave * wave;
}

// Each crate slot is compared with what it held at the last call, which is how a burst is noticed.
// The list of blooms is then built anew for bloomMarks, which has to run after this to draw the
// current state.
void Effects::updateBlooms(const Frame& frame) {
    trackAims(frame);
    const Area view = frame.view(96, 128);
    // A bloom can also go without bursting, so a spice bullet within 8 of its centre has to
    // confirm it.
    const auto bursts = [&](float x, float y) { // a blob is still where it came from
        for (const game::Side& side : frame.world.sides)
            for (const game::Bullet& bullet : liveBullets(side))
                if (bullet.inUse && static_cast<int>(bullet.weapon) == spiceWeapon_ &&
                    std::abs(static_cast<float>(bullet.x) / 65536 - x) < 8 &&
                    std::abs(static_cast<float>(bullet.y) / 65536 - y) < 8)
                    return true;
        return false;
    };
    constexpr int kSeed = static_cast<int>(game::CrateType::BloomSeed),
                  kLargest = static_cast<int>(game::CrateType::BloomLarge);
    blooms_.clear();
    for (std::size_t slot = 0; slot < bloomsSeen_.size(); ++slot) {
        const game::Crate& crate = frame.world.crates[slot];
        const int type = static_cast<int>(crate.type);
        const BloomSeen now{crate.active && type >= kSeed && type <= kLargest, type, crate.x, crate.y};
        // The memory is updated before any test can skip the slot, so blooms out of view or hidden
        // are followed too and do not seem to change when they appear.
        const BloomSeen before = std::exchange(bloomsSeen_[slot], now);
        const auto centre = [](int cell) { return static_cast<float>(cell * 32 + 16); };
        // Seeds do not burst, and growing to a larger type does not count. A different cell does,
        // because then the slot has been given to another bloom and the old one is gone.
        const bool shrank =
            before.bloom && before.type > kSeed &&
            (!now.bloom || now.type < before.type || now.cellX != before.cellX || now.cellY != before.cellY);
        // The old cell is used, as the slot may already hold something elsewhere. On the first
        // frame there is nothing valid to compare with, and the scan over all bullets comes last
        // because it costs the most.
        if (const float x = centre(before.cellX), y = centre(before.cellY);
            !frame.first && shrank && spiceWeapon_ >= 0 && view.has(x, y) && !frame.hidden(x, y) &&
            bursts(x, y))
            spawnBloomBurst(frame, x, y);

        const float x = centre(now.cellX), y = centre(now.cellY);
        if (!now.bloom || type == kSeed || !view.has(x, y) || frame.hidden(x, y)) continue;
        const auto number = [](int value) { return static_cast<std::uint32_t>(value); };
        // The hash depends on slot and cell alone, so a bloom keeps its rhythm and the turn of its
        // stain from call to call, although its look is made anew.
        const BloomLook& bloom = blooms_.emplace_back(
            BloomLook{x, y, type - kSeed, crate.timer,
                      lowbias32(number(now.cellX * 131) ^ number(static_cast<int>(slot) * 7919) ^
                                number(now.cellY * 977))});
        const auto stage = static_cast<float>(bloom.stage);
        const float pulse = bloomPulse(bloom), wide = 4 + 2.4f * stage;
        // The chance is a rate times the frame's time, so the number of puffs does not depend on
        // the frame rate: stage 2 has 1.8 a second, or 3.6% in a frame of 0.02. Stage 3 adds up to
        // 2.5 as it swells. While time stands still no random number is drawn.
        if (frame.seconds > 0 &&
            rnd() < (0.9f * stage + (bloom.stage == 3 ? 2.5f * pulse : 0)) * frame.seconds)
            add({.at = {x + 0.6f * rnd(-wide, wide), y + 0.5f * rnd(-wide, wide), stage + 2},
                 .speed = {rnd(-3, 3) + 4.2f, rnd(-2, 2), rnd(6, 14)},
                 .drag = 0.8f,
                 .life = rnd(1, 1.8f),
                 .size = {rnd(3, 5), rnd(9, 14)},
                 .colour = {0x5a60a8f0, 0x0060a8f0},
                 .tex = Tex::Smoke,
                 .angle = fx::kTurn * rnd(),
                 .spin = rnd(-0.6f, 0.6f)});
        // The light uses the same pulse as the mound, its radius going from 44 to 54, so both
        // swell together.
        if (bloom.stage == 3)
            addLight(x, y - 4, 44 + 10 * pulse, fx::colourOf(255, 150, 60, 26 + 34 * pulse), true, 4);
    }
}

void Effects::spawnBloomBurst(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y + 20);
    // Load scales the column, the grains and the falling glints; the ring of dust keeps its twelve
    // puffs, as fewer would leave gaps in the circle.
    const float less = load();
    addFlash(x, y - 10, 10, 150, 0xaa5aaaff, 0.4f, 0.02f);
    addGlow({x, y, 6}, 0.3f, {34, 70}, {0x8278beff, 0x003282ff});
    for (int i = static_cast<int>(30 * less); i > 0; --i) {
        // The column goes up much faster than outwards, 90 to 240 against at most 22, which keeps
        // it narrow.
        const Way way = anyWay();
        // One draw of e moves all three channels together, so the colours lie on a line from 150,
        // 70, 28 to 240, 168, 96, the latter being kSand. Separate draws would give stray hues.
        const float speed = rnd(0, 22), e = rnd();
        add({.at = {x + 2 * way.x, y + 2 * way.y, rnd(0, 6)},
             .speed = {speed * way.x, 0.75f * speed * way.y, rnd(90, 240)},
             .gravity = -210,
             .drag = 0.7f,
             .life = rnd(1.4f, 2.4f),
             .size = {rnd(6, 9), rnd(26, 40)},
             .colour = {fx::colourOf(150 + 90 * e, 70 + 98 * e, 28 + 68 * e, rnd(205, 240)),
                        withAlpha(fx::towards(ground, kSand, 0.6f), 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1.5f, 1.5f)});
    }
    // Leaving drag aside, the fastest grain is back at its starting height after 2 * 190 / 330 =
    // 1.15, which is within the shortest life of 1.2.
    for (int i = static_cast<int>(22 * less); i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(30, 120), size = rnd(2.2f, 4.2f);
        const Colour colour = rnd() < 0.5f ? kDarkGrain : kLightGrain;
        add({.at = {x, y, rnd(4, 12)},
             .speed = {speed * way.x, 0.75f * speed * way.y, rnd(80, 190)},
             .gravity = -330,
             .drag = 0.3f,
             .life = rnd(1.2f, 2),
             .size = {size, size},
             .colour = {colour, colour},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-12, 12),
             .flags =
                 static_cast<std::uint8_t>(Particle::kHoldColour | (rnd() < 0.35f ? Particle::kDebris : 0))});
    }
    // The puffs start 30 degrees apart and stray by 0.2 radians at most, about 11 degrees, so
    // neighbours cannot change places and the ring stays closed.
    for (int i = 0; i < 12; ++i) {
        const float angle = fx::kTurn * static_cast<float>(i) / 12 + rnd(-0.2f, 0.2f), speed = rnd(30, 60);
        add({.at = {x + 6 * std::cos(angle), y + 5 * std::sin(angle), rnd(0, 3)},
             .speed = {3.5f + speed * std::cos(angle), 0.75f * speed * std::sin(angle), rnd(2, 8)},
             .drag = 1.4f,
             .life = rnd(2, 3),
             .size = {rnd(10, 14), rnd(36, 50)},
             .colour = {withAlpha(fx::towards(ground, kSand, 0.35f), 0x78), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
    }
    // The glints start high, sink slowly and wait 0.3 to 0.9 through their negative age, so they
    // come after the first blast.
    for (int i = static_cast<int>(26 * less); i > 0; --i) {
        const float size = rnd(1.4f, 2.4f);
        add({.at = {x + rnd(-30, 30), y + rnd(-24, 24), rnd(30, 80)},
             .speed = {rnd(3, 11), rnd(-3, 3), -rnd(6, 14)},
             .drag = 0.4f,
             .age = -rnd(0.3f, 0.9f),
             .life = rnd(2.4f, 3.8f),
             .size = {size, size},
             .colour = {0xd278c4ff, 0x005096e6},
             .tex = Tex::Glow,
             .flags = Particle::kHoldColour});
    }
    addScorch(x, y, 190, 1, ScorchKind::DustRing, 1, fx::towards(ground, kSand, 0.3f));
    addScorch(x, y, 110, 0.7f, ScorchKind::ShockRing, 0.35f);
    addScorch(x, y, 54, 9, ScorchKind::Splash, 1, kDarkGrain);
}

void Effects::spawnBloomGrow(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y + 12);
    for (int i = 0; i < 6; ++i) {
        // The same direction serves for offset and speed, so the grains leave the mound outwards.
        // With 50 upwards and a pull of 180 the fastest is down again after about 0.56.
        const Way way = anyWay();
        const float speed = rnd(10, 30), size = rnd(1.6f, 2.6f);
        add({.at = {x + 3 * way.x, y + 3 * way.y, 3},
             .speed = {speed * way.x, 0.8f * speed * way.y, rnd(25, 50)},
             .gravity = -180,
             .life = rnd(0.4f, 0.7f),
             .size = {size, size},
             .colour = {withAlpha(rnd() < 0.5f ? kDarkGrain : kLightGrain, 0xf0),
                        withAlpha(kLightGrain, 0xa0)},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-10, 10),
             .flags = Particle::kHoldColour});
    }
    // The dust ends in the ground's own colour with no alpha, so it melts into the terrain around
    // it.
    for (int i = 0; i < 2; ++i)
        add({.at = {x + rnd(-4, 4), y + rnd(-3, 3), 2},
             .speed = {rnd(-6, 6) + 3.5f, rnd(-4, 4), rnd(5, 12)},
             .drag = 1,
             .life = rnd(1, 1.5f),
             .size = {rnd(6, 9), rnd(18, 26)},
             .colour = {withAlpha(fx::towards(ground, kSand, 0.5f), 0x6e), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
    addScorch(x, y, 54, 0.6f, ScorchKind::DustRing, 0.6f, fx::times(ground, 0.9f));
}

void Effects::spawnSpiceSplash(const Frame& frame, float x, float y) {
    const Colour ground = terrainColour(frame, x, y);
    for (int i = 0; i < 8; ++i) {
        const Way way = anyWay();
        const float speed = rnd(18, 60), size = rnd(1.6f, 3);
        // The colour is drawn once and used for both start and end; two draws could make a grain
        // change from dark to light in flight.
        const Colour colour = rnd() < 0.5f ? kDarkGrain : kLightGrain;
        add({.at = {x, y, 2},
             .speed = {speed * way.x, 0.75f * speed * way.y, rnd(30, 80)},
             .gravity = -260,
             .life = rnd(0.5f, 0.9f),
             .size = {size, size},
             .colour = {colour, colour},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-10, 10),
             .flags = Particle::kHoldColour});
    }
    for (int i = 0; i < 2; ++i)
        add({.at = {x + rnd(-3, 3), y + rnd(-2, 2), 1},
             .speed = {rnd(-8, 8) + 3.5f, rnd(-5, 5), rnd(6, 16)},
             .drag = 1.1f,
             .life = rnd(1, 1.6f),
             .size = {rnd(6, 9), rnd(20, 28)},
             .colour = {withAlpha(fx::towards(rgba(206, 114, 50), ground, 0.35f), 0x8c),
                        withAlpha(fx::towards(kSand, ground, 0.5f), 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.7f, 0.7f)});
    addScorch(x, y, 44, 0.5f, ScorchKind::DustRing, 0.6f, fx::towards(ground, kSand, 0.3f));
    addScorch(x, y, rnd(18, 26), 6, ScorchKind::Splash, 0.8f, kDarkGrain);
}

// The marks are added from the bottom up: stain, shadow, body, highlight and glow. This order has
// to stay if the list is painted as it stands.
void Effects::bloomMarks() {
    for (const BloomLook& bloom : blooms_) {
        const float pulse = bloomPulse(bloom), stage = static_cast<float>(bloom.stage), x = bloom.x,
                    y = bloom.y;
        const float base = 5.5f + 2.6f * stage;
        // The mound swells more at higher stages. Stage 3 has a base of 13.3 and grows by up to
        // 8.5%, to about 14.4.
        float a = base * (1 + (0.025f + 0.02f * stage) * pulse);
        // The last 300 of the countdown add up to another 8% of the base, about 1.06 at stage 3,
        // and it comes in gradually from 0.
        if (bloom.stage == 3 && bloom.countdown < 300)
            a += base * 0.08f * (1 - static_cast<float>(bloom.countdown) / 300) * pulse;
        // Sizes are given in multiples of a, but offsets in plain units, so a caller whose offset
        // should grow with the mound multiplies it by a itself.
        const auto mark = [&](float dx, float dy, float wide, float high, float angle, Tex tex, Colour colour,
                              EffectBlend blend = EffectBlend::Alpha) {
            marks_.push_back({x + dx, y + dy, wide * a, high * a, angle, tex, blend, colour});
        };
        // The turn comes from the hash and so stays fixed for a bloom; a random one would make the
        // stain spin.
        mark(1, 2, 1.75f, 1.45f, 6.28f * fx::hash01(bloom.hash ^ 0x9e3779b1u), Tex::Splash,
             fx::faded(0x1c4696, 55 + 18 * stage));
        // The shadow lies down and to the right and the highlight up and to the left, as if lit
        // from the upper left. Both have to change together.
        mark(0.28f * a, 0.32f * a, 1.25f, 1, 0, Tex::Dot, 0x960a1e46);
        mark(0, 0, 1, 0.86f, 0, Tex::Rock,
             fx::colourOf(206 + 6.5f * pulse, 114 + 3.5f * pulse, 50 + 0.5f * pulse));
        mark(-0.3f * a, -0.34f * a, 0.45f, 0.36f, 0, Tex::Dot, fx::faded(0x60a8f0, 70 + 50 * pulse));
        // The glow follows the pulse and is gone at its lowest point. Its strongest alpha is 48 at
        // stage 2 and 74 at stage 3.
        if (bloom.stage >= 2)
            mark(0, -0.05f * a, 0.5f, 0.42f, 0, Tex::Dot,
                 fx::faded(0x2d82ff, (22 + 26 * (stage - 1)) * pulse), EffectBlend::Additive);
    }
}

} // namespace vyr::render
