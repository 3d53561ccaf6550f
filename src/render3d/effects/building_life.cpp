// What standing buildings show at points of their models: smoke, lamps, dust and fire. All of it runs on one
// clock, and the key of each source shifts it, so that two buildings never blink alike.
#include "render3d/core/switches.h"
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/emitters.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

namespace vyr::render3d {

namespace {

using Colour = CinematicFx::Colour;
using LifeEvt = CinematicFx::LifeEvt;
using LifeKind = CinematicFx::LifeKind;
using LifeSource = CinematicFx::LifeSource;
using Mode = CinematicFx::Mode;
using Part = CinematicFx::Part;
using Smoke = CinematicFx::Smoke;

constexpr float kPi = std::numbers::pi_v<float>, kTurn = 2 * kPi;
// Past this many entries buildingLife empties a whole map at once. That costs little: an absent
// latch or debt reads as 0, an absent LifeEvt has a timer of 1e9 and no burst planned, so each
// source simply starts afresh.
constexpr std::size_t kMostStates = 1024;
// It is odd, so multiplying by it modulo 2^32 keeps different keys different.
constexpr std::uint32_t kGolden = 0x9E3779B1;

// What a source keeps from frame to frame is found by its key and one of these.
namespace state {
// Snort, roar and sparks keep a LifeEvt in lifeEvents, the others a float in lifeAcc. The values
// need only differ from each other, so that two uses of one key in the same map do not share an
// entry.
constexpr std::uint32_t kGlint = 0x6A09E667, kSnort = 0x51ED270B, kRoar = 0x2545F491, kFlames = 0x7F4A7C15,
                        kBrazierSmoke = 0x1B873593, kMotes = 0x3C6EF372, kLamp = 0x9B05688C,
                        kHornglow = 0xC2B2AE35, kSparks = 0x27D4EB2F;
} // namespace state

// Shifts bind tighter than ^, so the index is moved first and then mixed with key and purpose.
// With the usual shift of 24 the whole index, which has eight bits, fills the top byte.
std::uint32_t keyOf(const LifeSource& source, std::uint32_t what, int shift = 24) {
    return source.key ^ static_cast<std::uint32_t>(source.index) << shift ^ what;
}

// Spreads the bits of a key, so that keys close together get unlike rhythms. The products wrap
// modulo 2^32 on purpose.
std::uint32_t mixed(std::uint32_t h) {
    h = (h ^ h >> 16) * 0x7FEB352Du;
    return (h ^ h >> 15) * 0x846CA68Bu;
}

// A period of `shortest` seconds and up to `more`, and the moment within it.
struct Rhythm {
    // Both are doubles, like the life clock, so that short steps are still told apart after a long
    // game.
    double period, clock;

    // The two halves of the hash folded together give 0 to 65535, so the period lies from
    // `shortest` to just under `shortest + more`: 8 and 7 give 8 to almost 15 seconds. Ten bits of
    // the upper half push the clock ahead by up to 1023 times `offset`, about 11.6 seconds for
    // 0.0113.
    Rhythm(std::uint32_t hash, double shortest, double more, double offset, double now)
        : period(((hash & 0xffff) ^ hash >> 16) * more / 65536 + shortest),
          clock(now + (hash >> 16 & 0x3ff) * offset) {}
    // The number of the current period. With `earlier` set to the frame's length it tells the
    // number one frame ago, and a difference means that a new period began in this frame.
    double round(double earlier = 0) const { return std::floor((clock - earlier) / period); }
    double phase() const { return clock - round() * period; }
};

// True in the one frame that reaches `moment`.
bool reaches(float before, float after, float moment) {
    // Open below and closed above: the end of one frame is the start of the next, so a moment on
    // the border counts once and none is missed, however long the frame.
    return before < moment && after >= moment;
}

// The fades are shares of the life: 0.25 of 0.18 seconds is a rise of 0.045. All that is not set
// here stays as plain() gives it.
Part flash(CinematicFx& fx, Vec3 at, float life, float size0, float size1, Colour emit, float fadeIn,
           float fadeOut) {
    Part part = fx.plain(Mode::Flash);
    part.pos = at;
    part.life = life;
    part.size0 = size0;
    part.size1 = size1;
    part.emit = emit;
    part.fadeIn = fadeIn;
    part.fadeOut = fadeOut;
    return part;
}

// Refers to the source rather than copying it, and is built anew for each source in buildingLife,
// so no effect may keep it.
struct Site {
    const LifeSource& source;
    Vec3 at;        // in the world
    Vec3 direction; // of length 1

    float scale(float least, float most) const { return std::clamp(source.scale, least, most); }
};

// Remembers when a unit was ready last; returns false while the game stands still.
bool passTime(const LifeSource& source, LifeEvt& event, float dt, float& before) {
    // Just below zero, so that the next step crosses the moment 0. This comes before the test for
    // a standing game: a unit that is ready in such a frame leaves the timer armed, and the effect
    // starts once time runs again.
    if (source.ready) event.timer = -0.0001f;
    if (dt <= 0) return false;
    before = event.timer;
    // A timer that was never armed holds 1e9, where a float is too coarse to take up a frame's
    // length. It stays there and reaches none of the moments.
    event.timer += dt;
    return true;
}

// White puffs of exhaust: twice when a unit leaves, and a weak one now and then.
void snort(CinematicFx& fx, const Site& site) {
    // The index is part of the key here, so each exhaust of a building has its own timer.
    LifeEvt& event = fx.lifeEvents[keyOf(site.source, state::kSnort)];
    float before = 0;
    if (!passTime(site.source, event, fx.frameDt, before)) return;
    // A full puff when the unit is ready and one of 0.8 after 0.28 seconds. Should one long frame
    // cross both moments, only the first counts.
    float strength = reaches(before, event.timer, 0) ? 1 : reaches(before, event.timer, 0.28f) ? 0.8f : 0;
    if (strength == 0) {
        const Rhythm idle(mixed(site.source.key * kGolden ^ 0x9E3779B9), 8, 7, 0.0113, fx.lifeClock);
        // The weak puff waits until the departure is more than 2 seconds past, then comes in the
        // frame in which a new idle period begins.
        if (event.timer <= 2 || idle.round() == idle.round(static_cast<double>(fx.frameDt))) return;
        strength = 0.3f;
    }
    const bool strong = strength >= 0.5f;
    const float size = site.scale(0.4f, 1.6f);
    for (int i = strong ? 3 : 1; i > 0; --i) {
        Part puff = fx.plain(Mode::Puff);
        puff.pos = site.at + site.direction * fx.rnd(0, 1.5f);
        puff.vel = site.direction * (fx.rnd(22, 34) * strength * size) +
                   Vec3{fx.rnd(-2, 2), fx.rnd(2, 5), fx.rnd(-2, 2)};
        puff.life = fx.rnd(1, 1.35f);
        puff.size0 = fx.rnd(1.8f, 2.6f) * size;
        // Weak puffs also grow less: strength 0.3 gives a factor of 0.72, 0.8 gives 0.92 and 1
        // gives 1.
        puff.size1 = fx.rnd(11, 15) * size * (0.6f + 0.4f * strength);
        puff.angle = fx.rnd(0, kTurn);
        puff.spin = fx.rnd(-0.3f, 0.3f);
        puff.drag = 1.6f;
        puff.lift = 4;
        puff.wind = 1;
        puff.colour0 = {0.9f, 0.9f, 0.91f};
        puff.colour1 = {0.95f, 0.95f, 0.95f};
        puff.opacity = strong ? 0.6f : 0.3f;
        puff.fadeIn = 0.05f;
        puff.fadeOut = 0.7f;
        puff.erode0 = 0.25f;
        puff.erode1 = 0.85f;
        puff.noiseScale = 1.5f;
        puff.soft = 0.1f;
        fx.add(puff);
    }
}

// Dust that is blown out before a unit that leaves.
void roar(CinematicFx& fx, const Terrain& terrain, const Site& site) {
    LifeEvt& event = fx.lifeEvents[keyOf(site.source, state::kRoar)];
    float before = 0;
    if (!passTime(site.source, event, fx.frameDt, before)) return;
    const float size = site.scale(0.4f, 1.6f);
    // Each moment is tested by itself, so a long frame that crosses several of them blows out a
    // puff for each.
    for (const float moment : {0.0f, 0.12f, 0.24f}) {
        if (!reaches(before, event.timer, moment)) continue;
        Part puff = fx.plain(Mode::Puff);
        puff.pos = site.at + site.direction * fx.rnd(0.5f, 2);
        puff.vel = site.direction * (fx.rnd(30, 40) * size) + Vec3{0, fx.rnd(1, 3), 0};
        puff.life = fx.rnd(0.8f, 1);
        puff.size0 = fx.rnd(4, 5) * size;
        puff.size1 = fx.rnd(20, 26) * size;
        puff.angle = fx.rnd(0, kTurn);
        puff.spin = fx.rnd(-0.3f, 0.3f);
        puff.drag = 1.8f;
        puff.wind = 0.5f;
        puff.colour0 = puff.colour1 = {0.92f, 0.86f, 0.76f};
        puff.opacity = 0.1f;
        puff.fadeIn = 0.15f;
        puff.fadeOut = 0.6f;
        puff.erode0 = 0.35f;
        puff.erode1 = 0.88f;
        puff.noiseScale = 1.6f;
        puff.soft = 0.1f;
        fx.add(puff);
    }
    // The ring starts a little after the first puff, and once for each departure.
    if (!reaches(before, event.timer, 0.05f)) return;
    // `level` is the horizontal part of the direction. Dividing by it puts the ring a full 10
    // pixels (times the size) away, even if the exhaust points partly up or down. When it is
    // nearly upright there is no such heading, and the ring goes towards positive z instead.
    const float level = std::hypot(site.direction.x, site.direction.z), way = 10 * size;
    const float x = site.at.x + (level > 0.1f ? way * site.direction.x / level : 0),
                z = site.at.z + (level > 0.1f ? way * site.direction.z / level : way);
    Part ring = fx.plain(Mode::Ring);
    ring.pos = {x, terrain.height(x, z), z};
    ring.size0 = 6 * size;
    ring.size1 = 40 * size;
    ring.angle = fx.rnd(0, kTurn);
    ring.colour0 = ring.colour1 = fx.groundDust(x, z, true);
    ring.opacity = 0.3f;
    ring.fadeIn = 0.05f;
    ring.fadeOut = 0.75f;
    // A ring lies on the ground, so its corners need the heights of the terrain before it joins
    // the pool.
    CinematicFx::groundMark(ring, terrain);
    fx.add(ring);
}

void brazier(CinematicFx& fx, const Terrain& terrain, const Site& site, float night, float rate) {
    const LifeSource& source = site.source;
    const float size = site.scale(0.2f, 1.6f), clock = static_cast<float>(fx.lifeClock);
    // Two sines of unlike speed keep the flicker from repeating visibly; their product moves it
    // between 0.44 and 1. The place shifts each sine, so that neighbouring fires differ.
    const float flicker =
        0.72f + 0.28f * std::sin(13 * clock + 0.37f * source.x) * std::sin(7.3f * clock + 0.29f * source.z);
    // By day, with night at 0, the light keeps 0.22 of its strength at night 1.
    const float glow = (0.78f * night + 0.22f) * 0.75f * flicker * size;
    // Comes before the test for a standing game: the list of lights is emptied in every call, so
    // the light must be given again even then.
    fx.lifeLights.push_back(
        {source.x, source.z, source.height + 3, 14 * size + 18, 1.5f * glow, 0.6f * glow, 0.18f * glow});
    if (fx.frameDt <= 0) return;
    // The debt is kept by key from frame to frame. At size 1 and rate 1 this asks for 16 flames a
    // second, or 0.32 in a frame of 0.02 seconds.
    fx::emitDue(fx.lifeAcc[source.key ^ state::kFlames], rate * 16 * fx.frameDt * size, [&] {
        Part flame = fx.plain(Mode::Puff);
        flame.pos = site.at + Vec3{fx.rnd(-1.2f, 1.2f) * size, fx.rnd(0, 0.8f), fx.rnd(-1.2f, 1.2f) * size};
        flame.vel = {fx.rnd(-1.5f, 1.5f), fx.rnd(9, 16), fx.rnd(-1.5f, 1.5f)};
        flame.life = fx.rnd(0.35f, 0.6f);
        flame.size0 = fx.rnd(1.6f, 2.4f) * size;
        flame.size1 = fx.rnd(3, 4.4f) * size;
        flame.angle = fx.rnd(0, kTurn);
        flame.spin = fx.rnd(-1.5f, 1.5f);
        flame.drag = 1.5f;
        flame.lift = 30;
        flame.wind = 0.35f;
        flame.colour0 = {0.18f, 0.14f, 0.105f};
        flame.colour1 = {0.54f, 0.5f, 0.45f};
        flame.opacity = 0.85f;
        flame.fadeIn = 0.06f;
        flame.fadeOut = 0.5f;
        const float heat = fx.rnd(0.9f, 1.2f);
        flame.emit = {heat, heat, heat};
        // Shorter than the life, so a flame cools before it ends and its last moments are dark
        // smoke.
        flame.heatTime = flame.life * fx.rnd(0.8f, 0.95f);
        flame.erode0 = 0.1f;
        flame.erode1 = 0.7f;
        flame.noiseScale = 1.7f;
        flame.soft = 0.05f;
        flame.soot = 1;
        fx.add(flame);
    });
    fx::emitDue(fx.lifeAcc[source.key ^ state::kBrazierSmoke], fx.frameDt * 2.2f * size * rate, [&] {
        Part* smoke = fx.smokePuff(terrain, source.x, source.z, source.height + 3 * size,
                                   std::max(0.5f * size, 0.35f), 0, 0.7f, Smoke::Flue);
        smoke->colour0 = {0.3f, 0.28f, 0.26f};
        smoke->opacity = 0.4f;
    });
}

// A searchlight: its lamp, the spot on the ground, and dust that shines between them.
void beam(CinematicFx& fx, const Site& site) {
    const LifeSource& source = site.source;
    // Below this the lamp counts as off: no light, no dust, and its timers rest.
    if (source.strength < 0.02f) return;
    const float strength = std::min(source.strength, 1.0f), size = site.scale(0.5f, 1.5f);
    const Vec3 way = site.direction;
    // Far enough for the spot to lie 60 pixels away on the map. The lower bound of 0.3 keeps a
    // steep beam from growing beyond 200.
    float reach = 60 / std::max(std::hypot(way.x, way.z), 0.3f);
    // A beam that points down ends at the ground, taken as level with that under the lamp. At
    // height 20 with a direction of 0.8 across and 0.6 down, 75 becomes 20.5 / 0.6, about 34.
    if (way.y < -0.05f) reach = std::min(reach, (source.height + 0.5f) / -way.y);
    fx.lifeLights.push_back({source.x + reach * way.x, source.z + reach * way.z, 7, 28, 1.6f * strength,
                             1.5f * strength, 1.25f * strength});
    fx.lifeLights.push_back(
        {source.x, source.z, source.height, 10, 0.6f * strength, 0.56f * strength, 0.45f * strength});
    if (fx.frameDt <= 0) return;
    fx::emitDue(fx.lifeAcc[source.key ^ state::kMotes], 34 * fx.frameDt * strength, [&] {
        // Squaring `u` crowds the dust near the lamp, where the beam is narrow. For 0.5 it sits at
        // 0.31 of the reach, is 10 wide at size 1 and shines with 0.35 of the strength; at the far
        // end it is 17 wide and fainter.
        const float u = fx.rnd(), width = (14 * u + 3) * size;
        fx.add(flash(fx, site.at + way * (reach * (0.92f * u * u + 0.08f)), 0.22f, width, 1.1f * width,
                     Colour{1, 0.95f, 0.8f} * (0.5f * strength * (1 - 0.6f * u)), 0.4f, 0.6f));
    });
    // A new entry is 0, so the first running frame lights the lamp at once.
    float& untilLamp = fx.lifeAcc[source.key ^ state::kLamp];
    if ((untilLamp -= fx.frameDt) > 0) return;
    // Half the life of the flash below: the next begins while the last one fades, and the lamp
    // seems to burn steadily.
    untilLamp = 0.12f;
    fx.add(flash(fx, site.at + way * 0.8f, 0.24f, 7 * size, 7 * size, Colour{2.2f, 2.1f, 1.8f} * strength,
                 0.5f, 0.5f));
}

void hornglow(CinematicFx& fx, const Site& site, float night) {
    const LifeSource& source = site.source;
    const Rhythm rhythm(mixed(source.key * kGolden ^ 0x85EBCA6B), 6, 9, 0.0097, fx.lifeClock);
    // The glow takes the first 1.5 seconds of each period, rising to its peak at 0.75. The rest of
    // the period, which lasts 6 to 15 seconds, is dark.
    const float phase = static_cast<float>(rhythm.phase()), pulse = std::sin(phase / 1.5f * kPi);
    if (phase < 1.5f && pulse > 0.02f) {
        const float glow = site.scale(0.3f, 1.5f) * (0.65f * night + 0.35f) * pulse;
        fx.lifeLights.push_back(
            {source.x, source.z, source.height, 14, 1.2f * glow, 0.32f * glow, 0.06f * glow});
    }
    float& flashed = fx.lifeAcc[keyOf(source, state::kHornglow)];
    if (phase < 0.1f && flashed == 0 && fx.frameDt > 0) {
        const float size = site.scale(0.5f, 1.5f);
        fx.add(
            flash(fx, site.at + Vec3{0, 1, 1}, 1.5f, 6 * size, 8 * size, {5.5f, 1.5f, 0.35f}, 0.45f, 0.55f));
    }
    // A latch: it is set while the period is young and falls back after 0.1 seconds, so each
    // period gets one flash although several frames fall into that time.
    flashed = phase < 0.1f;
}

// Of a damaged building
void sparks(CinematicFx& fx, const Site& site) {
    if (fx.frameDt <= 0) return;
    double& next = fx.lifeEvents[keyOf(site.source, state::kSparks)].next;
    const auto later = [&](float least, float most) {
        return fx.lifeClock + static_cast<double>(fx.rnd(least, most));
    };
    // Nothing is planned yet, so the first burst waits half a second to 3 seconds instead of
    // coming in the frame in which the source appears.
    if (next < 0) next = later(0.5f, 3);
    if (fx.lifeClock < next) return;
    next = later(2, 6);
    for (int i = 5 + static_cast<int>(fx.rnd(0, 6)); i > 0; --i) {
        // `rise` runs from a little below level to about 63 degrees up. The cosine of it shortens
        // the horizontal part, so the direction has length 1 and the random factor alone is the
        // speed.
        const float way = fx.rnd(0, kTurn), rise = fx.rnd(-0.2f, 1.1f);
        Part spark = fx.plain(Mode::Spark);
        spark.pos = site.at;
        spark.vel = Vec3{std::cos(rise) * std::cos(way), std::sin(rise), std::cos(rise) * std::sin(way)} *
                    fx.rnd(40, 110);
        spark.life = fx.rnd(0.2f, 0.5f);
        spark.size0 = spark.size1 = fx.rnd(0.9f, 1.4f);
        spark.drag = 1.5f;
        spark.gravity = 320;
        spark.fadeOut = 0.5f;
        spark.emit = {13, 11, 7};
        spark.streak = 0.045f;
        fx.add(spark);
    }
    fx.add(flash(fx, site.at, 0.08f, 5, 7, {6, 6, 7}, 0.2f, 0.6f));
}

void beacon(CinematicFx& fx, const Site& site, float night) {
    constexpr double kEvery = 1.9;
    constexpr float kLit = 0.16f; // seconds
    const LifeSource& source = site.source;
    // The key shifts the blink by up to 996 * 0.0131, about 13 seconds, before the remainder of
    // the period is taken.
    const float phase = static_cast<float>(std::fmod(source.key % 997 * 0.0131 + fx.lifeClock, kEvery));
    // The bare key, which is also where buildingLife keeps the smoke that a source owes. A beacon
    // and a smoking source must therefore not have the same key.
    float& flashed = fx.lifeAcc[source.key];
    if (phase < kLit) {
        if (flashed == 0 && fx.frameDt > 0)
            fx.add(
                flash(fx, site.at, 0.18f, 5 * source.scale, 6 * source.scale, {9, 0.9f, 0.5f}, 0.25f, 0.6f));
        const float blink = std::sin(phase / kLit * kPi), red = blink * night;
        // The flash above shows by day too; light falls on the surroundings only when it is dark
        // enough, and swells and fades within the blink.
        if (night > 0.05f && blink > 0.02f)
            fx.lifeLights.push_back({source.x, source.z, source.height, 8 * source.scale + 11, 0.8f * red,
                                     0.06f * red, 0.03f * red});
    }
    flashed = phase < kLit;
}

// The sun in a window: each time in one of the building's.
void glint(CinematicFx& fx, const Site& site) {
    constexpr std::array<Colour, 4> kTints{
        {{0.45f, 0.95f, 1}, {1, 0.16f, 0.1f}, {1, 0.5f, 0.16f}, {1, 0.7f, 0.3f}}};
    const LifeSource& source = site.source;
    const std::uint32_t hash = source.key * kGolden ^ 0x5BD1E995;
    // The period is 6 to almost 15 seconds. Period and shift hang on the key alone, so sources
    // with the same key keep the same time, which the choice of a window below relies on.
    const double period = (hash >> 8 & 0xffff) * 9.0 / 65536 + 6,
                 clock = fx.lifeClock + (hash >> 3 & 0x3ff) * 0.0137, round = std::floor(clock / period);
    const bool shines = clock - round * period < 0.12;
    // The index must be part of this key: with one latch for all windows, the first to be handled
    // would set it and keep the chosen one dark.
    float& flashed = fx.lifeAcc[keyOf(source, state::kGlint, 28)];
    if (shines && flashed == 0 && fx.frameDt > 0) {
        // Made from the number of the period and the key only, so all windows of one key find the
        // same number without sharing any state, and the next period gives another.
        std::uint32_t pick = static_cast<std::uint32_t>(static_cast<std::int64_t>(round)) * 0x9E3779B9u;
        pick ^= source.key;
        pick = (pick ^ pick >> 15) * 0x2C1B3C6Du;
        pick ^= pick >> 12;
        // Of three windows, a remainder of 1 lets only the one with index 1 shine. A count of 0 is
        // taken as 1, as nothing can be divided by 0.
        if (pick % std::max<std::uint32_t>(source.count, 1) == source.index) {
            // Masking the tint keeps it within the four colours: 5 gives the second.
            Part star = flash(fx, site.at + Vec3{0, 3, 3}, 0.35f, 9 * source.scale, 11 * source.scale,
                              kTints[source.tint & 3] * 7, 0.45f, 0.55f);
            // The low eight bits turn the star by 0 to 45 degrees, and the next bit chooses which
            // way it spins.
            star.angle = static_cast<float>(pick & 255) * kPi / 4 / 255;
            star.spin = pick & 256 ? 0.9f : -0.9f;
            star.seed = 0;
            star.rays = -4;
            fx.add(star);
            static const bool logs = isOne("VYR_LIFE_LOG");
            if (logs)
                SDL_Log("life: glint key %08x anchor %d/%d at %.1f %.1f clock %.2f period %.2f", source.key,
                        source.index, source.count, static_cast<double>(source.x),
                        static_cast<double>(source.z), fx.lifeClock, period);
        }
    }
    // Set for every window, chosen or not, so that each is ready again for the next period.
    flashed = shines;
}

} // namespace

// Advances the clock, then hands each source to the effect of its kind as a Site. Effects add
// parts to the pool and lights to lifeLights, which holds those of this call only. While the game
// stands still the steady lights are given again, but no parts are added.
void CinematicFx::buildingLife(const Terrain& terrain, const LifeSource* sources, int count, float night) {
    lifeLights.clear();
    lifeClock += static_cast<double>(frameDt);
    // A busy battle thins smoke and flames: busy at 1 leaves 0.65. The first factor never falls
    // below 0.5, which is also what Clean comes to; load() then lowers it further as the pool
    // fills.
    const float rate = std::max(intensity != Effects::Clean ? 1 - 0.35f * busy : 0.45f, 0.5f) * load();
    // From here to the end of the loop the budget leaves new parts alone. It must be switched off
    // again afterwards, or all later effects would escape the budget too.
    exempt = true;
    for (const LifeSource& source : std::span(sources, static_cast<std::size_t>(std::max(count, 0)))) {
        const Vec3 toward{source.dirX, source.dirY, source.dirZ};
        // A source without a direction has nothing that could be brought to length 1, so it gets a
        // fixed one.
        const bool aimed = std::abs(toward.x) + std::abs(toward.y) + std::abs(toward.z) >= 0.001f;
        const Site site{source,
                        {source.x, terrain.height(source.x, source.z) + source.height, source.z},
                        aimed ? formats::normalised(toward) : Vec3{0, 0, 1}};
        const auto smoke = [&](float perSecond, Smoke look) {
            const float size = site.scale(0.2f, 1.6f);
            // The amount grows with the root of the size: a flue of size 0.25 gives half as many
            // puffs as one of size 1, 3 a second instead of 6. The puffs themselves do not shrink
            // below 0.65.
            if (frameDt > 0)
                fx::emitDue(lifeAcc[source.key], perSecond * frameDt * std::sqrt(size) * rate, [&] {
                    smokePuff(terrain, source.x, source.z, source.height, std::max(size, 0.65f), 0, 1, look);
                });
        };
        switch (source.kind) {
        case LifeKind::Flue: smoke(6, Smoke::Flue); break;
        case LifeKind::Steam: smoke(5, Smoke::Steam); break;
        case LifeKind::Vent: smoke(2.5f, Smoke::Shimmer); break;
        case LifeKind::Beacon: beacon(*this, site, night); break;
        case LifeKind::Glint: glint(*this, site); break;
        case LifeKind::Snort: snort(*this, site); break;
        case LifeKind::Roar: roar(*this, terrain, site); break;
        case LifeKind::Brazier: brazier(*this, terrain, site, night, rate); break;
        case LifeKind::Beam: beam(*this, site); break;
        case LifeKind::Hornglow: hornglow(*this, site, night); break;
        case LifeKind::Spark: sparks(*this, site); break;
        }
    }
    exempt = false;
    // The states of buildings that are gone go with the rest, which soon have new ones.
    if (lifeAcc.size() > kMostStates) lifeAcc.clear();
    // Done after the loop, because the effects hold references into both maps while they run.
    if (lifeEvents.size() > kMostStates) lifeEvents.clear();
}

} // namespace vyr::render3d
