// Beams of sound: wavering strands from the gun to the wave's front, and rings where it ends.
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <cmath>

namespace vyr::render {

namespace {

// The strands of every beam differ in the same way.
struct Strand {
    // All values come from j alone, so a strand made anew for each beam and each call looks the
    // same and does not flicker. As 37 and 10 share no factor, the ten strands get ten different
    // wavelengths, from 30 to 60.6; j = 1 gives 30 + 3.4 * 7 = 53.8.
    explicit Strand(int j)
        : reach(5.5f * share(j) + 3.5f), speed(5 * share(j) + 9),
          wave(30 + 3.4f * static_cast<float>(37 * j % 10)),
          width(1.3f + 1.3f * static_cast<float>(53 * j % 7) / 6),
          strength(0.55f + 0.1125f * static_cast<float>(29 * j % 5)), phase(1.7f * static_cast<float>(j)),
          colour(kTints[j % 4]) {}
    static float share(int j) { return fx::hash01(0x1eefu * static_cast<std::uint32_t>(j) + 13); }

    static constexpr Colour kTints[] = {0xffffe678, 0xffffc38c, 0xfffff5e1, 0xffffafb9};
    float reach, speed, wave, width, strength, phase;
    Colour colour;
};

} // namespace

// Nothing of the shape is kept between calls: it follows from the beam's ends, its times and the
// clock. Each piece goes into looks_ as a finished look, not as a particle that moves by itself.
void Effects::buildBeams() {
    for (const SonicBeam& beam : beams_) {
        const float dx = beam.endX - beam.startX, dy = beam.endY - beam.startY, length = std::hypot(dx, dy);
        // A negative age means the beam is still on, and it comes up within 0.08. From age 0 it
        // dies away over 0.45, so age 0.09 leaves a power of 0.8.
        const float power = beam.age < 0 ? std::min(beam.time / 0.08f, 1.0f) : 1 - beam.age / 0.45f;
        // This also keeps the divisions by length below away from zero.
        if (length < 3 || power <= 0) continue;
        const float ux = dx / length, uy = dy / length, t = static_cast<float>(clock) + beam.phase;
        // The bright spot runs from 30 before the start to 30 past the end, so its jump back
        // happens off the beam. A length of 240 makes one pass take 300 / 300 = 1.
        const float highlight = std::fmod(beam.time * 300, length + 60) - 30; // travels along it
        // Pieces are 3 to 4.5 long, coarser on long beams to limit their number: 240 gives 60
        // pieces of 4. The minimum of 2 matters for the shortest beams, where the division leaves
        // 1.
        const int parts = std::max(2, static_cast<int>(length / std::clamp(length / 60, 3.0f, 4.5f)));
        const float part = length / static_cast<float>(parts);
        // The factor is 0 at the gun and full from 16 on; at the far end it falls over the last
        // 7.5, but to 0.25, so the beam does not vanish at its front.
        const auto ends = [&](float d) { // thinner at both
            return std::max(std::min(d / 16, 1.0f), 0.0f) *
                   std::max(std::min((length - d) / 10 + 0.25f, 1.0f), 0.0f);
        };
        // A bell curve around the bright spot: 2.1 at its centre, about 1.4 at 22 away, and close
        // to 1 further off.
        const auto bright = [&](float d) {
            const float off = (d - highlight) / 22;
            return 1.1f * std::exp(-off * off) + 1;
        };
        const auto at = [&](float d, float aside) {
            return SDL_FPoint{beam.startX + ux * d - uy * aside, beam.startY + uy * d + ux * aside};
        };
        // The piece is placed by its middle. Adding z to y cancels the lift in the picture, so
        // height affects how it is sorted and not where it shows. The extra 8% of length overlaps
        // the neighbours and closes gaps at the bends.
        const auto look = [&](SDL_FPoint a, SDL_FPoint b, float lift, float width, EffectBlend blend,
                              Colour colour, float alpha) {
            const Colour shade = fx::faded(colour, alpha);
            const float x = (a.x + b.x) / 2, y = (a.y + b.y) / 2;
            // The middle is projected onto the axis, so swinging aside does not change the height
            // of a piece.
            const float share = ((x - beam.startX) * ux + (y - beam.startY) * uy) / length,
                        z = std::lerp(beam.startZ, beam.endZ, share) + lift;
            looks_.push_back({.at = {x, y + z, z},
                              .size = {width, width},
                              .colour = {shade, shade},
                              .tex = Tex::Beam,
                              .blend = blend,
                              .length = 1.08f * std::hypot(b.x - a.x, b.y - a.y),
                              .groundAngle = true,
                              .angle = std::atan2(b.y - a.y, b.x - a.x)});
        };

        for (int i = 0; i < parts; ++i) {
            const float d = static_cast<float>(i) * part, c = d + part / 2;
            const float w = 0.4f * std::sin(0.35f * c - 14 * t) + 0.6f;
            look(at(d, 0), at(d + part, 0), 0, 4 * w + 18, EffectBlend::Alpha, rgba(80, 160, 255),
                 ends(c) * 46 * w * power);
        }
        for (int j = 0; j < 10; ++j) {
            const Strand strand(j);
            const auto aside = [&](float d) {
                // A slower wave varies the swing between half and full, so a strand does not
                // repeat itself evenly along the beam.
                const float slow = 0.25f * std::sin(2.3f * strand.phase + 0.4f * strand.speed * t +
                                                    fx::kTurn * d / (2.3f * strand.wave)) +
                                   0.75f;
                return (0.65f * std::min(d / 70, 1.0f) + 0.35f) * strand.reach * ends(d) *
                       std::sin(fx::kTurn * d / strand.wave - strand.speed * t + strand.phase) * slow;
            };
            // The swing is 0 at the gun because ends(0) is 0, so the strand can start on the axis.
            // After that each piece starts where the last one ended.
            SDL_FPoint from = at(0, 0);
            for (int i = 1; i <= parts; ++i) {
                const float d = static_cast<float>(i) * part;
                const SDL_FPoint to = at(d, aside(d));
                const float strength = bright(d) * ends(d) * strand.strength * power;
                // Additive light hardly shows on bright ground, so a darker alpha strand lies with
                // the glowing one.
                look(from, to, 2, strand.width, EffectBlend::Alpha, fx::times(strand.colour, 0.78f),
                     80 * strength);
                look(from, to, 2, 0.7f * strand.width, EffectBlend::Additive, strand.colour, 34 * strength);
                from = to;
            }
        }
        for (int i = 0; i < parts; ++i) {
            const float d = static_cast<float>(i) * part, c = d + part / 2;
            // The core is a function of the place along the beam, so the end of one piece is
            // exactly the start of the next.
            const auto core = [&](float where) { return at(where, 1.2f * std::sin(0.25f * where - 18 * t)); };
            const float strength = bright(c) * ends(c) * power;
            look(core(d), core(d + part), 2, 12, EffectBlend::Alpha, rgba(70, 150, 255), 50 * strength);
            look(core(d), core(d + part), 2, 6, EffectBlend::Additive, rgba(150, 215, 255), 34 * strength);
            look(core(d), core(d + part), 2, 2.4f, EffectBlend::Additive, rgba(230, 248, 255),
                 105 * strength);
        }
    }
}

void Effects::spawnSonicRipple(float x, float y) {
    struct Ring {
        float age, life;
        std::array<float, 2> size;
        std::array<Colour, 2> colour;
        EffectBlend blend;
    };
    constexpr auto kAdd = EffectBlend::Additive, kMix = EffectBlend::Alpha;
    // The first six rings are three pairs, additive and alpha, of the same size. The negative ages
    // start the pairs 0.09 apart, and later ones end smaller, at 64, 52 and 40, so they stay
    // nested. The last ring is slower, fainter and wider.
    static constexpr Ring kRings[] = {{0, 0.6f, {8, 64}, {0xbeffebb9, 0x00ff9650}, kAdd},
                                      {0, 0.6f, {8, 64}, {0x78ff9646, 0x00ffbe6e}, kMix},
                                      {-0.09f, 0.6f, {8, 52}, {0x96ffebb9, 0x00ff9650}, kAdd},
                                      {-0.09f, 0.6f, {8, 52}, {0x5fff9646, 0x00ffbe6e}, kMix},
                                      {-0.18f, 0.6f, {8, 40}, {0x6effebb9, 0x00ff9650}, kAdd},
                                      {-0.18f, 0.6f, {8, 40}, {0x46ff9646, 0x00ffbe6e}, kMix},
                                      {0, 0.9f, {20, 96}, {0x3cffaa5a, 0x00ffc878}, kMix}};
    for (const Ring& ring : kRings)
        add({.at = {x, y},
             .age = ring.age,
             .life = ring.life,
             .size = ring.size,
             .colour = ring.colour,
             .tex = Tex::ShockRing,
             .blend = ring.blend});
    addFlash(x, y, 0, 80, 0xaaffc882, 0.45f);
    // The sparks spread as a flattened circle, 0.7 as high as wide, and every third one, from the
    // first on, is paler.
    for (int i = 0; i < 16; ++i) {
        const Way way = anyWay();
        const float speed = rnd(30, 110);
        add({.at = {x, y},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(5, 40)},
             .drag = 2.2f,
             .life = rnd(0.4f, 0.8f),
             .size = {rnd(2.6f, 3.6f), 1.2f},
             .colour = {i % 3 == 0 ? 0xfffffaf0 : 0xf0ffe6aa, 0x00ff9650},
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive});
    }
}

} // namespace vyr::render
