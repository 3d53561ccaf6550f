// The marks on the ground of one frame, made anew from what left them.
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <cmath>

namespace vyr::render {

using fx::clamp01, fx::hash01;

namespace {

// Turns what has happened on the ground into flat sprites in marks_, a list that buildMarks()
// empties and fills again each time it runs. Wrecks and scorches are only read here: they hold a
// seed, a size and times, and strength and reach are worked out afresh from their age. Scatter
// comes from hashing the seed with fixed salts, so a stone or ember gets the same place, size and
// turn in each rebuild, where a running random source would make it jump about. Marks that are too
// faint to matter are mostly left out before they reach the list.
constexpr Colour kPale = rgba(255, 242, 214);

} // namespace

// The clear has to come first, because wreckMarks() and scorchMarks() only append; without it the
// marks of earlier frames would pile up.
void Effects::buildMarks() {
    marks_.clear();
    bloomMarks();
    wormMarks();
    burnMarks();
    dropInMarks();
    assemblyMarks();
    for (const Wreck& wreck : wrecks_) wreckMarks(wreck);
    for (const Scorch& scorch : scorches_) scorchMarks(scorch);
}

// The burnt ground of a fallen building, its rubble, and embers in it.
void Effects::wreckMarks(const Wreck& wreck) {
    const std::uint32_t s = wreck.seed;
    // fade is 1 until age 20 and 0 from age 28; at age 24 half is left. Burnt ground and rubble
    // are multiplied by it, while the embers have an earlier end of their own.
    const float age = static_cast<float>(clock) - wreck.start, fade = 1 - smoothstep((age - 20) / 8);
    const float w = wreck.x1 - wreck.x0, h = wreck.y1 - wreck.y0, cx = wreck.centreX(), cy = wreck.centreY();
    // A hashed point in the wreck's box after the box has grown by that many pixels on each side.
    // The two salts must differ, or x and y would follow each other along a diagonal.
    const auto within = [&](float grown, std::uint32_t a, std::uint32_t b) {
        return SDL_FPoint{wreck.x0 - grown + hash01(s ^ a) * (w + 2 * grown),
                          wreck.y0 - grown + hash01(s ^ b) * (h + 2 * grown)};
    };

    if (age < 0.85f && !wreck.quiet) {
        const float b = 1 - age / 0.85f, strength = std::pow(b, 1.5f), m = wreck.half();
        // The blast ring runs out fast and then slows, as b * b falls. With half() 20 and power 1
        // it starts at 16, is at 121 halfway through and ends at 156.
        const float reach = 0.8f * m + (1 - b * b) * (40 * wreck.power + 3 * m + 40);
        marks_.push_back({cx, cy, reach, 0.82f * reach, 0, Tex::Ring, EffectBlend::Alpha,
                          fx::colourOf(80, 58, 36, 120 * strength)});
        marks_.push_back({cx, cy, 0.96f * reach, 0.79f * reach, 0, Tex::Ring, EffectBlend::Additive,
                          fx::colourOf(255, 215, 160, 70 * strength)});
    }

    // Rises from age 0.25 to 1.4. A quiet wreck gets the same burnt ground at 0.35 of the
    // strength, but neither ring nor embers.
    const float burnt = smoothstep((age - 0.25f) / 1.15f) * fade * (wreck.quiet ? 0.35f : 1);
    std::uint32_t k = 0;
    if (burnt > 0.01f) {
        marks_.push_back({cx, cy, 0.62f * (w + 12), 0.62f * (h + 12), 6.28f * hash01(s ^ 0x69029b6cu),
                          Tex::Smoke, EffectBlend::Alpha, fx::colourOf(26, 20, 15, 125 * burnt)});
        // k gives each patch its own salts. It is unsigned, so running past 32 bits merely wraps.
        for (int i = 0; i < wreck.cells + 2; ++i, k += 0x9e3779b1u) {
            const SDL_FPoint at = within(6, k + 0x972d5c56u, k + 0xf382de2au);
            const float length = (0.5f * hash01(s ^ (k + 1339580414u)) + 0.8f) * 17;
            marks_.push_back({at.x, at.y, length, 0.85f * length, 6.28f * hash01(s ^ (k - 1406279214u)),
                              Tex::Smoke, EffectBlend::Alpha, fx::colourOf(20, 16, 12, 170 * burnt)});
        }
    }

    if (const float rubble = smoothstep((age - 0.9f) / 0.6f) * fade; rubble > 0.01f) {
        static constexpr Colour kStones[] = {rgba(150, 136, 118), rgba(178, 162, 140), rgba(112, 102, 90),
                                             rgba(196, 178, 150)};
        // Starting again at 0 keeps the stones independent of the loop above. That loop is skipped
        // while burnt is faint, and a carried-over k would then move all the rubble at the
        // threshold.
        k = 0;
        for (int i = 0; i < 3 * wreck.cells + 5; ++i, k += 0x9e3779b1u) {
            const SDL_FPoint at = within(2, k + 917382288u, k + 495184162u);
            // With power 1 the stones measure from 1.3 to about 4.7; more power makes the largest
            // larger, not the smallest.
            const float size = (0.4f * wreck.power + 1) * 2.4f * hash01(s ^ (k + 72986036u)) + 1.3f;
            marks_.push_back({at.x, at.y, size, size, 6.28f * hash01(s ^ (k - 349212090u)), Tex::Chunk,
                              EffectBlend::Alpha, fx::faded(kStones[i % 4], 235 * rubble)});
        }
    }

    // Embers come up between ages 0.5 and 1.4 and die down between 4 and 14, long before the burnt
    // ground goes.
    const float embers = (1 - smoothstep((age - 4) / 10)) * smoothstep((age - 0.5f) / 0.9f);
    if (wreck.quiet || embers <= 0.01f) return;
    // Reset for the same reason: embers show before the rubble does and would jump when its loop
    // began to run.
    k = 0;
    for (int i = 0; i < wreck.cells + 2; ++i, k += 0x9e3779b1u) {
        // One hash sets size, flicker rate and phase together, so larger embers flicker faster: 4
        // to 10 radians a second for sizes 4 to 9.
        const float r = hash01(s ^ (k - 771410216u));
        const float flicker = std::sin((6 * r + 4) * static_cast<float>(clock) + 20 * r);
        const SDL_FPoint at = within(0, k + 777697452u, k + 0x8ab03a80u);
        // The flicker swings the alpha between 0.2 and 1 times 150, so an ember dims but does not
        // go out between beats.
        marks_.push_back({at.x, at.y, 5 * r + 4, 0.8f * (5 * r + 4), 0, Tex::Dot, EffectBlend::Additive,
                          fx::colourOf(255, 105, 30, (0.4f * flicker + 0.6f) * 150 * embers)});
    }
}

// Each kind makes its own curves from the same few values: t is the share of life gone, b the
// share left, and rise a short fade-in that is over at age 0.25. life must be above 0, as t
// divides by it.
void Effects::scorchMarks(const Scorch& scorch) {
    const float x = scorch.x, y = scorch.y, z = scorch.size, g = scorch.strength,
                t = scorch.age / scorch.life;
    const float b = 1 - t, rise = smoothstep(4 * scorch.age);
    const std::uint32_t s = scorch.seed;
    const Colour c = scorch.colour;
    const auto mark = [&](float atX, float atY, float halfLength, float halfWidth, float angle, Tex tex,
                          Colour colour, float alpha, EffectBlend blend = EffectBlend::Alpha) {
        marks_.push_back({atX, atY, halfLength, halfWidth, angle, tex, blend, fx::faded(colour, alpha)});
    };
    switch (scorch.kind) {
    case ScorchKind::ShockRing: {
        // size is the full width, hence the half. For size 200 the ring opens from 12 to 100 and
        // has already reached 78 at half its life.
        const float strength = std::pow(b, 1.6f) * g, reach = ((1 - b * b) * 0.88f + 0.12f) * z / 2;
        mark(x, y, 1.03f * reach, 0.83f * reach, 0, Tex::Ring, rgba(70, 52, 34), 90 * strength);
        mark(x, y, reach, 0.8f * reach, 0, Tex::ThinRing, rgba(255, 228, 185), 170 * strength,
             EffectBlend::Additive);
        break;
    }
    case ScorchKind::DustRing: {
        // The cube makes this ring quicker at first than the shock ring: it goes from 0.2 to 1 of
        // its reach and is at 0.9 by half its life.
        const float reach = z / 2 * ((1 - b * b * b) * 0.8f + 0.2f);
        mark(x, y, reach, 0.8f * reach, 0, Tex::ThinRing, c, 120 * std::pow(b, 1.3f) * g);
        break;
    }
    case ScorchKind::Splash: {
        // Full strength lasts until half the life is over, then fades to nothing at the end; the
        // size does not change.
        const float strength = (1 - smoothstep(2 * (t - 0.5f))) * rise * g;
        if (strength >= 0.01f) mark(x, y, 0.5f * z, 0.42f * z, scorch.angle, Tex::Splash, c, 150 * strength);
        break;
    }
    case ScorchKind::Furrow: {
        const float strength = rise * g * (1 - smoothstep((t - 0.2f) / 0.8f));
        if (strength < 0.01f) break;
        // The furrow keeps its hashed length but narrows with age, down to 0.45 of its first
        // width, as if filling in.
        const float length = z * (0.18f * hash01(s ^ 0x9e3779b1u) + 0.42f),
                    width = 0.36f * z * (1 - 0.55f * t);
        mark(x, y, length, 0.8f * width, scorch.angle, Tex::Splash, fx::times(c, 0.72f), 48 * strength);
        std::uint32_t m = 1640531535u;
        for (const float side : {-1.0f, 1.0f}) { // what was thrown up beside it
            const float away = (0.25f * hash01(s ^ (m - 626627309u)) + 0.62f) * width * side;
            // The sign tells which ridge lies towards smaller y, that is, higher on the screen.
            // That one is made paler, as though lit from there.
            const float pale = side * std::cos(scorch.angle) < 0 ? 0.62f : 0.4f;
            mark(x - away * std::sin(scorch.angle), y + away * std::cos(scorch.angle),
                 length * (0.7f + 0.3f * hash01(s ^ (m + 1401181143u))),
                 width * (0.34f + 0.14f * hash01(s ^ (m + 0x8ff34739u))), scorch.angle, Tex::Rock,
                 fx::towards(c, kPale, pale), 120 * strength);
            m += 1013904226u;
        }
        break;
    }
    case ScorchKind::Impact: {
        const float strength = (1 - smoothstep((t - 0.3f) / 0.7f)) * smoothstep(scorch.age / 0.4f) * g;
        if (strength < 0.01f) break;
        const Colour pale = fx::towards(c, kPale, 0.35f);
        mark(x, y, 0.62f * z, 0.52f * z, 0, Tex::Ring, pale, 110 * strength);
        mark(x, y, 0.42f * z, 0.34f * z, scorch.angle, Tex::Splash, fx::times(c, 0.68f), 105 * strength);
        std::uint32_t m = 1901463376u;
        for (int i = 0; i < 9; ++i, m -= 1640531535u) {
            // Nine clods stand 40 degrees apart, each turned on by up to 0.5 radians, about 29
            // degrees. As that is less than the gap, they stay in order round the ring.
            const float angle = fx::kTurn * static_cast<float>(i) / 9 + 0.5f * hash01(s ^ (m - 1549107668u));
            const float away = (0.16f * hash01(s ^ (m - 774553834u)) + 0.42f) * z;
            const float length = (0.05f * hash01(s ^ m) + 0.06f) * z;
            mark(x + away * std::cos(angle), y + 0.82f * away * std::sin(angle), length, 0.7f * length, angle,
                 Tex::Smoke, pale, 90 * strength);
        }
        break;
    }
    case ScorchKind::LargeRing: {
        // Two rings share this reach: a darkened broad one, slightly larger, goes in first, then
        // the pale thin one.
        const float strength = std::pow(b, 1.4f) * g, reach = z / 2 * ((1 - b * b) * 0.85f + 0.15f);
        mark(x, y, 1.04f * reach, 0.85f * reach, 0, Tex::Ring, fx::times(c, 0.6f), 130 * strength);
        mark(x, y, reach, 0.82f * reach, 0, Tex::ThinRing, fx::towards(c, kPale, 0.5f), 230 * strength);
        break;
    }
    case ScorchKind::Scorch:
    case ScorchKind::FireScorch: {
        const bool fire = scorch.kind == ScorchKind::FireScorch;
        // Comes up over the first 0.3 of age and holds until 0.6 of its life is over, then fades.
        const float strength = (1 - smoothstep((t - 0.6f) / 0.4f)) * smoothstep(scorch.age / 0.3f) * g;
        if (strength < 0.01f) break;
        const float size = (0.15f * smoothstep(scorch.age / 0.4f) + 0.85f) * z;
        mark(x, y, 0.5f * size, 0.42f * size, scorch.angle, Tex::Splash, rgba(24, 18, 14), 165 * strength);
        std::uint32_t k = 0;
        // The condition holds fire as well, so a plain scorch makes no pieces at all.
        for (int i = 0; fire && i < 5; ++i, k += 0x9e3779b1u) {
            const float length = 3.5f * hash01(s ^ (k - 1971305794u)) + 2.5f;
            // The scatter is fixed at 8 pixels across and 6 down to either side, whatever the size
            // of the scorch.
            mark(x + 16 * (hash01(s ^ (k + 774553834u)) - 0.5f),
                 y + 12 * (hash01(s ^ (k + 1549107668u)) - 0.5f), length, 0.8f * length,
                 6.28f * hash01(s ^ (k - 1196751960u)), Tex::Chunk, rgba(42, 36, 32), 240 * strength);
        }
        // The glow cools by age itself and not by share of life, so a long-lived scorch stays
        // black on the ground after its glow is gone.
        const float glow = 1 - smoothstep(scorch.age / (fire ? 7.0f : 2.2f));
        if (glow > 0.01f)
            mark(x, y, 0.26f * size, 0.21f * size, scorch.angle, Tex::Dot, rgba(255, 110, 36),
                 110 * glow *
                     (0.8f + 0.2f * std::sin(9 * static_cast<float>(clock) + static_cast<float>(s & 63))) * g,
                 EffectBlend::Additive);
        break;
    }
    }
}

} // namespace vyr::render
