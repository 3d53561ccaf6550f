// The pool of particles, and the puffs that most emitters are made of.
#include "render3d/effects/cinematic_fx.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

using Colour = CinematicFx::Colour;

} // namespace

// A xorshift step on rng_, which must not be zero, since zero would stay zero for good. The low 24
// bits over 2^24 fit a float exactly, so the result reaches 0 but stays below 1.
float CinematicFx::rnd() {
    rng_ ^= rng_ << 13;
    rng_ ^= rng_ >> 17;
    rng_ ^= rng_ << 5;
    return static_cast<float>(rng_ & 0xffffff) / 16777216.0f;
}

// Stays at 1 until 55% of the pool is used, then falls in a line: at 80% it is 0.2 / 0.45, about
// 0.44. The floor of 0.1 keeps emitters going, though slowly, in a full pool.
float CinematicFx::load() const {
    const float used = static_cast<float>(parts.size()) / static_cast<float>(kMostParts);
    return std::clamp((1 - used) / 0.45f, 0.1f, 1.0f);
}

CinematicFx::Part CinematicFx::puff() {
    Part part;
    part.angle = rnd(0, 6.283f);
    part.spin = rnd(-0.3f, 0.3f);
    part.fadeIn = 0.1f;
    part.fadeOut = 0.5f;
    part.seed = rnd();
    return part;
}

CinematicFx::Part CinematicFx::plain(Mode mode) {
    Part part;
    part.mode = mode;
    part.seed = rnd();
    return part;
}

// The result is not null, so callers may write to it at once. For a refused part it points to
// scratch, which is not drawn from the pool and which the next refusal overwrites.
CinematicFx::Part* CinematicFx::add(const Part& part) {
    Part kept = part;
    if (!budgetSpawn(kept)) return &(scratch = kept);
    kept.id = serial++;
    if (parts.size() < kMostParts) return &parts.emplace_back(kept);
    // The one that ends soonest, of every seventh: another seventh in each frame.
    std::size_t worst = frameNo % 7;
    for (std::size_t i = worst + 7; i < parts.size(); i += 7)
        if (parts[i].life - parts[i].age < parts[worst].life - parts[worst].age) worst = i;
    // The new part takes the old one's slot, so the size and the other indices stay as they are
    // for a loop that is walking the pool.
    return &(parts[worst] = kept);
}

// --- What a busy battle leaves out -------------------------------------------------------------------------

float CinematicFx::thinningHash() {
    std::uint32_t h = ++thinCount * 0x9E3779B1u;
    h ^= h >> 16;
    h *= 0x7FEB352Du;
    h ^= h >> 15;
    h *= 0x846CA68Bu;
    return static_cast<float>((h & 0xffffff) ^ (h >> 16)) / 16777216.0f;
}

// Returns false if the part is to be dropped, and may shrink, fade or shorten one that stays.
// Emitters that have already cut their own rate set exempt, so that they are not thinned twice.
bool CinematicFx::budgetSpawn(Part& part) {
    if (exempt || intensity == Effects::Cinematic) return true;
    const bool puffs = part.mode == Mode::Puff, burns = part.emit.x > 2;
    const float crowd = intensity == Effects::Clean ? std::max(busy, 0.7f) : busy;
    if ((puffs && !burns) || part.mode == Mode::Spark || part.mode == Mode::Debris) {
        // With a crowd of 0.7, the least that Clean uses, keep is 0.615, so roughly four parts in
        // ten go. At a crowd of 0 the hash is not even drawn.
        const float keep = 1 - 0.55f * crowd;
        if (keep < 0.999f && thinningHash() > keep) return false;
    }
    if (!puffs) return true;
    const float longest = intensity == Effects::Clean ? 1 : 3 - 1.8f * busy;
    // Sets cutoff and leaves life alone: move() removes the part at whichever comes first. Burning
    // puffs are shortened too, from 3 seconds at rest down to 1.2 when fully busy.
    if (part.life > longest) part.cutoff = longest;
    if (crowd <= 0 || burns) return true;
    part.size0 *= 1 - 0.3f * crowd;
    part.size1 *= 1 - 0.3f * crowd;
    part.opacity *= 1 - 0.4f * crowd;
    // Puffs that give off no light also turn towards a sandy tone, at most half of the way, and
    // lose up to 70% of their soot. Faintly glowing ones keep their colours.
    if (part.emit.x <= 0) {
        part.colour0 = mix(part.colour0, {0.66f, 0.58f, 0.47f}, 0.5f * crowd);
        part.colour1 = mix(part.colour1, {0.70f, 0.63f, 0.52f}, 0.5f * crowd);
        part.soot *= 1 - 0.7f * crowd;
    }
    return true;
}

// Burners and smoke sources multiply both their rate and the life of their puffs by this, so the
// smoke in the air falls with its square: 0.45 leaves about a fifth.
float CinematicFx::smokeShare() const {
    return intensity == Effects::Clean ? 0.45f : 1 - 0.35f * busy;
}

// --- Puffs -------------------------------------------------------------------------------------------------

void CinematicFx::sootColour(Part& part, float soot) {
    const float s = std::clamp(soot, 0.0f, 1.0f);
    part.colour0 = {0.33f - 0.15f * s, 0.30f - 0.16f * s, 0.275f - 0.17f * s};
    part.colour1 = {0.62f - 0.08f * s, 0.60f - 0.10f * s, 0.57f - 0.12f * s};
}

// Sets up a large, slow column first, then lets the look replace what differs. A look without a
// case keeps the column as it is. What add() returns may be scratch.
CinematicFx::Part* CinematicFx::smokePuff(const Terrain& terrain, float x, float z, float h, float scale,
                                          float soot, float lifeScale, Smoke look) {
    const float y = terrain.height(x, z) + h;
    const auto around = [&](float reach) { return Vec3{x + rnd(-reach, reach), y, z + rnd(-reach, reach)}; };
    // Speeds: up to aside either way along the ground, and from slow to fast upwards.
    const auto rising = [&](float aside, float slow, float fast) {
        return Vec3{rnd(-aside, aside), rnd(slow, fast), rnd(-aside, aside)};
    };
    Part part = puff();
    const auto shape = [&](float opacity, float erode0, float erode1, float noiseScale, float soft) {
        part.opacity = opacity;
        part.erode0 = erode0;
        part.erode1 = erode1;
        part.noiseScale = noiseScale;
        part.soft = soft;
    };
    part.pos = around(4 * scale);
    part.vel = rising(5, 16, 28);
    // Bigger smoke climbs faster, by 1.3 at scale 2. Looks that call rising() again replace the
    // whole velocity and so lose this factor.
    part.vel.y *= 0.7f + 0.3f * scale;
    part.life = rnd(9, 13) * (0.8f + 0.2f * scale) * lifeScale;
    part.size0 = rnd(14, 20) * scale;
    part.size1 = rnd(72, 105) * scale;
    part.spin = rnd(-0.15f, 0.15f);
    part.drag = 0.35f;
    part.wind = 1;
    sootColour(part, soot);
    part.fadeIn = 0.04f;
    part.fadeOut = 0.62f;
    part.soot = soot;
    shape(0.6f, 0.16f, 0.72f, 1.05f, 0.25f);
    switch (look) {
    case Smoke::Dusty: mixGround(part, 0.3f); break;
    // Fixes colours and soot itself, so the soot argument has no effect here.
    case Smoke::Oily:
        part.colour0 = {0.27f, 0.205f, 0.15f};
        part.colour1 = {0.5f, 0.45f, 0.39f};
        part.opacity = 0.7f;
        part.soot = 0.8f;
        break;
    case Smoke::Thin: part.opacity = 0.5f; break;
    // Lives 1.6 to 2.4 seconds before lifeScale, against the column's 9 to 13, but keeps the
    // colours that came from soot.
    case Smoke::Short:
        part.vel = rising(3, 14, 24);
        part.life = rnd(1.6f, 2.4f) * lifeScale;
        part.size0 = rnd(5, 7) * scale;
        part.size1 = rnd(22, 30) * scale;
        part.drag = 0.4f;
        shape(0.34f, 0.24f, 0.76f, 1.3f, 0.15f);
        break;
    case Smoke::Flue:
        part.pos = around(0.8f);
        part.vel = rising(1.5f, 9, 14);
        part.life = rnd(4, 5.5f) * lifeScale;
        part.size0 = rnd(3, 4) * scale;
        part.size1 = rnd(36, 48) * scale;
        part.drag = 0.45f;
        part.colour0 = {0.5f, 0.49f, 0.47f};
        part.colour1 = {0.74f, 0.72f, 0.69f};
        part.fadeIn = 0.06f;
        part.fadeOut = 0.7f;
        part.soot = 0.2f;
        shape(0.55f, 0.26f, 0.82f, 1.35f, 0.1f);
        break;
    case Smoke::Steam:
        part.pos = around(0.6f);
        part.vel = rising(1.5f, 12, 18);
        part.life = rnd(1.8f, 2.6f) * lifeScale;
        part.size0 = rnd(3, 4) * scale;
        part.size1 = rnd(34, 44) * scale;
        part.drag = 0.6f;
        part.colour0 = {0.86f, 0.87f, 0.88f};
        part.colour1 = {0.93f, 0.93f, 0.93f};
        part.fadeIn = 0.08f;
        part.fadeOut = 0.75f;
        part.soot = 0;
        shape(0.5f, 0.3f, 0.86f, 1.45f, 0.1f);
        break;
    case Smoke::Shimmer:
        part.pos = around(1.5f * scale);
        part.vel = rising(1, 7, 11);
        part.life = rnd(1, 1.5f) * lifeScale;
        part.size0 = rnd(4, 5) * scale;
        part.size1 = rnd(11, 15) * scale;
        part.drag = 0.8f;
        part.wind = 0.6f;
        part.colour0 = part.colour1 = {0.9f, 0.86f, 0.8f};
        part.fadeIn = 0.2f;
        part.fadeOut = 0.6f;
        part.soot = 0;
        shape(0.07f, 0.35f, 0.85f, 1.6f, 0.1f);
        break;
    }
    return add(part);
}

void CinematicFx::dustPuff(const Terrain& terrain, float x, float z, float scale, Colour colour,
                           float opacity) {
    Part part = puff();
    part.pos = {x, terrain.height(x, z) + 2, z};
    part.vel = {rnd(-5, 5), rnd(3, 9), rnd(-5, 5)};
    part.life = rnd(1.8f, 3);
    part.size0 = rnd(8, 12) * scale;
    part.size1 = rnd(30, 44) * scale;
    part.spin = rnd(-0.4f, 0.4f);
    part.drag = 1.2f;
    part.wind = 0.6f;
    part.colour0 = part.colour1 = colour;
    part.opacity = opacity;
    part.fadeIn = 0.12f;
    part.fadeOut = 0.45f;
    part.erode0 = 0.25f;
    part.erode1 = 0.7f;
    part.noiseScale = 1.35f;
    add(part);
}

// A heavy puff ignores size: its measures are fixed, while a light one scales with it.
void CinematicFx::trailPuff(Vec3 pos, float size, bool heavy) {
    const float grey = heavy ? 0.62f : 0.34f;
    Part part = puff();
    part.pos = pos + Vec3{rnd(-1, 1), rnd(-1, 1), rnd(-1, 1)};
    part.vel = {rnd(-3, 3), rnd(2, 8), rnd(-3, 3)};
    part.life = heavy ? rnd(1.4f, 2.2f) : rnd(1, 1.8f);
    part.size0 = heavy ? 3.5f : 2 * size;
    part.size1 = heavy ? rnd(14, 20) : rnd(7, 11) * size;
    part.drag = 1.5f;
    part.lift = 4;
    part.wind = 0.7f;
    part.colour0 = {1.03f * grey, grey, 0.95f * grey};
    part.colour1 = heavy ? Colour{0.55f, 0.53f, 0.5f} : Colour{0.46f, 0.44f, 0.41f};
    part.opacity = heavy ? 0.42f : 0.28f;
    part.fadeIn = 0.03f;
    part.fadeOut = 0.6f;
    if (heavy) { // it begins hot
        // Stays under the limit of 2 in budgetSpawn(), so the puff still counts as smoke and can
        // be thinned.
        part.emit = {0.9f, 0.9f, 0.9f};
        part.heatTime = 0.09f;
    }
    part.erode1 = 0.7f;
    part.noiseScale = 1.2f;
    part.soft = 0.15f;
    add(part);
}

// Grows more slowly than strength: 1 gives 24 and 2 gives about 41. The clamp holds the result
// between about 8 and 122.
float CinematicFx::fireballRadius(float strength) {
    return 24 * std::pow(std::clamp(strength, 0.25f, 8.0f), 0.78f);
}

} // namespace vyr::render3d
