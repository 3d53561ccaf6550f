// What the effects are made of. Places are world pixels, 32 to a cell; a height lifts things up the screen.
// Times are seconds, angles radians.
#pragma once

#include "render/colour.h"

#include <array>
#include <cstdint>

namespace vyr::render {

// The shapes that everything is drawn with, in the order of their pictures.
enum class Tex : std::uint8_t {
    Dot,
    Smoke,
    Glow,
    Chunk,
    Blob,
    Ring,
    Print,
    Light,
    ShockRing,
    DenseSmoke,
    Arc,
    Beam,
    Fireball,
    MuzzleFlash,
    Tracer,
    Slab,
    Splash,
    ThinRing,
    Rock,
    FlameTongue,
    FlameTongue2,
    Count,
};

enum class EffectBlend : std::uint8_t {
    Alpha,
    Additive,
    Lighten, // multiplies the picture by one and the colour
    SelfLit, // alpha, but neither night nor shadow darkens it
};

struct Particle {
    static constexpr std::uint8_t kDebris = 0x1;        // throws dust where it lands
    static constexpr std::uint8_t kBurningDebris = 0x2; // and leaves a small fire
    static constexpr std::uint8_t kTrail = 0x4;         // of smoke, in the air
    static constexpr std::uint8_t kLanded = 0x8;
    static constexpr std::uint8_t kHoldColour = 0x10; // fades over the last quarter of its life
    static constexpr std::uint8_t kEaseColour = 0x20; // changes colour late
    static constexpr std::uint8_t kFed3d = 0x40;      // the 3D look may show it in its own way

    struct Vector { // over the ground, and up
        float x = 0, y = 0, z = 0;
    };
    Vector at{};
    Vector speed{};    // a second
    float gravity = 0; // added to speed.z each second
    float drag = 0;    // damps speed.x and speed.y
    float age = 0;     // negative: waits
    float life = 1;
    std::array<float, 2> size{}; // at its beginning and its end, like the colours
    std::array<Colour, 2> colour{};
    Tex tex = Tex::Dot;
    EffectBlend blend = EffectBlend::Alpha;
    bool streak = false;      // stretched along its motion
    float length = 0;         // above 0: that long, along its angle
    bool groundAngle = false; // the angle is a direction on the ground, which a turned 3D view shows anew
    float angle = 0, spin = 0;
    std::uint8_t flags = 0;
    float trailGap = 0;   // pixels to the next puff of its trail
    float lifeCap = 0;    // above 0: ends then, for want of room
    float seeThrough = 0; // 0 to 1, thinned over a unit
};

struct EffectLight {
    float x = 0, y = 0; // as drawn
    float size = 0;
    Colour colour = 0;
    bool smooth = false; // fades in, and out when its source is gone
    bool fed3d = false;  // the 3D look may have a light of its own for it
    float height = 0;    // above the ground, by which y is drawn further north
};

// Lies flat on the ground. All are made anew for each frame from what causes them.
struct GroundMark {
    float x = 0, y = 0;
    float halfLength = 0, halfWidth = 0; // along the angle and across it
    float angle = 0;
    Tex tex = Tex::Dot;
    EffectBlend blend = EffectBlend::Alpha;
    Colour colour = 0;
};

// How an explosion of the game looks, worked out from its name.
enum class ExClass : std::uint8_t {
    None,
    Bang,
    Blast,
    Rocket,
    BulletHit,
    Muzzle,
    Puff,
    ThPuff,
    Flame,
    DevSpark,
    Deviate,
    Devastator,
    White,
    Dhm,
    Worm,
    WormDust,
    WormSign,
    HarvestDust,
    Smoke3,
    SpiceBloom,
    Ref,
    TankGun,
    Gun155,
};

enum class WeaponClass : std::uint8_t {
    SmallArms,
    Cannon,
    Rocket,
    Artillery,
    Sonic,
    Devastator,
    Deviator,
    Bomb,
    Debris,
    SpiceBloom,
    None,
};

} // namespace vyr::render
