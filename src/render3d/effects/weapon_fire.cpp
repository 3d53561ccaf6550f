// Shots: the flash and the smoke at the muzzle, and the streaks of machine guns.
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/emitters.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::render3d {

namespace {

// One row per weapon class. A row may leave out trailing fields, which then keep these defaults:
// machine guns name no way or smokeSize and get 1 for both.
struct Muzzle {
    float size = 0, life = 0;
    float rays = 0; // of the star; 0: a round glow
    float brightness = 1;
    float smoke = 0; // puffs
    float way = 1;   // of the smoke; -1: backwards
    float smokeSize = 1;
};
// Machine guns, cannons, rockets, heavy guns.
constexpr std::array<Muzzle, 4> kMuzzles{{{13, 0.05f, 4, 1, 0},
                                          {26, 0.08f, 5, 1.3f, 2},
                                          {20, 0.08f, 0, 1.1f, 2, -1},
                                          {34, 0.08f, 6, 1.5f, 3, 1, 1.3f}}};

} // namespace

// Adds one Flash part a little ahead of the muzzle tip, then the smoke puffs. The class is the
// index into kMuzzles, so the rows must keep the order of the enum, and a class beyond the fourth
// row draws nothing.
void CinematicFx::muzzle(const Terrain& terrain, float x, float z, float h, float dx, float dz,
                         render::WeaponClass kind) {
    const auto row = static_cast<std::size_t>(kind);
    if (row >= kMuzzles.size()) return; // special weapons show their own way
    const Muzzle& look = kMuzzles[row];
    const Vec3 way = formats::normalised({dx, 0, dz}), tip{x, terrain.height(x, z) + h, z};
    add({.pos = tip + way * (0.18f * look.size),
         .dir = way,
         .life = look.life,
         .size0 = look.size,
         .size1 = 1.2f * look.size,
         .fadeIn = 0,
         .fadeOut = 0.8f,
         .emit = Vec3{16, 10.5f, 4.5f} * look.brightness,
         .seed = rnd(),
         .rays = look.rays,
         .mode = Mode::Flash});

    const Vec3 grey{0.6f, 0.58f, 0.55f};
    // Adding a half before the cast rounds to the nearest count. Two puffs at a load of 0.6 make
    // 1.7, so one is added; at 0.2 they make 0.9, so none is.
    for (int i = static_cast<int>(look.smoke * load() + 0.5f); i > 0; --i)
        add({.pos = tip + way * (4 * look.way),
             .vel = way * (rnd(20, 45) * look.way) + Vec3{rnd(-8, 8), rnd(4, 12), rnd(-8, 8)},
             .age = -look.life, // it would darken the flash
             .life = rnd(1, 1.8f),
             .size0 = 4,
             .size1 = rnd(16, 26) * look.smokeSize,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.3f, 0.3f),
             .drag = 2.2f,
             .lift = 4,
             .wind = 0.6f,
             .colour0 = grey,
             .colour1 = grey,
             .opacity = 0.42f,
             .fadeIn = 0.04f,
             .fadeOut = 0.6f,
             .erode0 = 0.25f,
             .erode1 = 0.72f,
             .noiseScale = 1.2f,
             .soft = 0.15f,
             .seed = rnd()});
}

// One Spark part flies the straight line between the two points, both measured from the terrain,
// the far one raised by 2.
void CinematicFx::tracer(const Terrain& terrain, float x0, float z0, float h0, float x1, float z1, float h1) {
    constexpr float kSpeed = 1500;
    const Vec3 from{x0, terrain.height(x0, z0) + h0, z0}, to{x1, terrain.height(x1, z1) + h1 + 2, z1};
    const float distance = length(to - from);
    // This also keeps the division by distance below away from zero.
    if (distance < 8) return;
    // At distance 300 it lives 300 / 1500 = 0.2 seconds; below 60 the floor of 0.04 holds. The
    // streak is a time as well: 30 / 1500 = 0.02 seconds of flight, and less when half the
    // distance is under 30.
    add({.pos = from,
         .vel = (to - from) * (kSpeed / distance),
         .life = std::max(distance / kSpeed, 0.04f),
         .size0 = 1.6f,
         .size1 = 1.6f,
         .fadeIn = 0,
         .fadeOut = 0.15f,
         .emit = {18, 13, 7},
         .streak = std::min(distance / 2, 30.0f) / kSpeed,
         .seed = rnd(),
         .mode = Mode::Spark,
         .stuck = true}); // flies through whatever the ground does below it
}

} // namespace vyr::render3d
