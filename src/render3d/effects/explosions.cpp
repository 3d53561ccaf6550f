// Blasts: what a vehicle, a building or a bomb leaves in the air and on the ground as it goes up, and the
// fires that burn on afterwards.
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/emitters.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

using fx::direction;
using fx::kTurn;

// Turns one blast into particles in the air, a glow and traces on the ground. The scale comes from
// size: fireballRadius gives the radius, a square root steers counts and lives, and load() thins
// the numbers. explosion adds the parts in the air, hands the same measurements to blastGround in
// a Burst when the blast is grounded, and raises the smoke last, unless hulkBlast is set.
// addBurner stands apart from this path: it keeps a capped list of fires and merges those that lie
// close together.
void CinematicFx::explosion(const Terrain& terrain, float x, float z, float h, float size, bool sand,
                            bool grounded, bool primary) {
    const float ground = terrain.height(x, z), room = load();
    // The floor of 0.25 keeps root at 0.5 or more, so tiny blasts still get a share of parts and a
    // fair life.
    const float radius = fireballRadius(size), root = std::sqrt(std::max(size, 0.25f));
    // It is 1 at a radius of 24 and grows with the square root: a radius of 54 gives 1.5, so
    // sparks and pieces fly 1.5 times as fast.
    const float force = std::sqrt(radius / 24); // of everything that is thrown
    const float y = ground + h + 0.25f * radius;
    const float lasts = hulkBlast ? 0.6f : 1.0f; // a wreck goes on burning by itself
    // The cast drops the fraction: with root 1 and room 0.5, count(4, 3) is 3. A small room can
    // bring it to 0, and the loops that count down from it then add nothing.
    const auto count = [&](float fixed, float perRoot) {
        return static_cast<int>((fixed + perRoot * root) * room);
    };
    // An offset to either side of zero, at most the given share of the radius.
    const auto near = [&](float share) { return rnd(-share, share) * radius; };

    add({.pos = {x, y + 0.3f * radius, z},
         .life = 0.08f + 0.035f * root,
         .size0 = 1.7f * radius,
         .size1 = 2.7f * radius,
         .fadeIn = 0,
         .fadeOut = 0.7f,
         .emit = {7, 4.8f, 2.6f},
         .seed = rnd(),
         .mode = Mode::Flash});
    glows.push_back({.x = x,
                     .z = z,
                     .height = h + 0.7f * radius,
                     .radius = 2.4f * radius + 24,
                     .colour = {1.5f, 0.7f, 0.26f},
                     .life = 0.45f + 0.12f * size});

    const Vec3 soot{0.18f, 0.14f, 0.105f}, smoke{0.54f, 0.5f, 0.45f};
    // From size 1.6 a second ball is laid over the first. Life and heatTime stretch by the same
    // factor of root, and even the shortened life of a hulk blast (at least 1.4 * 0.6 = 0.84)
    // outlasts the longest heat of 0.8.
    for (int i = size >= 1.6f ? 2 : 1; i > 0; --i) // the fireball
        add({.pos = {x + near(0.1f), y + rnd(0.1f, 0.3f) * radius, z + near(0.1f)},
             .vel = {near(0.3f), rnd(0.6f, 1.1f) * radius * force, near(0.3f)},
             .life = rnd(1.4f, 1.8f) * (0.85f + 0.15f * root) * lasts,
             .size0 = rnd(0.75f, 0.9f) * radius,
             .size1 = rnd(1.5f, 1.8f) * radius,
             .angle = kTurn * rnd(),
             .spin = rnd(-1, 1),
             .drag = 3,
             .lift = 20 * force,
             .wind = 0.3f,
             .colour0 = soot,
             .colour1 = smoke,
             .fadeIn = 0,
             .fadeOut = 0.5f,
             .emit = {2.3f, 2.3f, 2.3f},
             .heatTime = rnd(0.6f, 0.8f) * (0.85f + 0.15f * root),
             .erode0 = 0,
             .erode1 = 0.5f,
             .noiseScale = 0.75f,
             .soft = 0.12f,
             .seed = rnd(),
             .soot = 1});

    // At least two clouds are made however small room is, so a crowded scene still shows the blast
    // spreading.
    for (int i = std::max(2, count(4, 3)); i > 0; --i) { // burning clouds that roll outwards
        const Vec3 way = direction(kTurn * rnd(), rnd(0.1f, 1));
        const float heat = rnd(1.3f, 1.9f);
        // The cloud starts some way out along the direction it then flies in, so the clouds part
        // from the centre at once. The age starts a little below zero, by a different amount for
        // each, which keeps them out of step.
        Part part{.pos = Vec3{x, y, z} + way * (rnd(0.15f, 0.45f) * radius),
                  .vel = way * (rnd(1.8f, 3.2f) * radius) + Vec3{0, rnd(0.3f, 0.9f) * radius, 0},
                  .age = -0.08f * rnd() * force,
                  .life = rnd(2.2f, 3.2f) * (0.85f + 0.15f * root) * lasts,
                  .size0 = rnd(0.7f, 0.85f) * radius,
                  .size1 = rnd(1.4f, 1.8f) * radius,
                  .angle = kTurn * rnd(),
                  .spin = rnd(-1, 1),
                  .drag = 3.2f,
                  .lift = 24 * force,
                  .wind = 0.4f,
                  .colour0 = soot,
                  .colour1 = smoke,
                  .opacity = 0.85f,
                  .fadeIn = 0.02f,
                  .fadeOut = 0.6f,
                  .emit = {heat, heat, heat},
                  .heatTime = std::min(rnd(0.8f, 1.2f) * (0.8f + 0.2f * root), 1.9f),
                  .erode0 = 0.02f,
                  .erode1 = 0.64f,
                  .noiseScale = 1.05f,
                  .soft = 0.15f,
                  .seed = rnd(),
                  .soot = 1};
        // The ground colour is taken at the cloud's own position, already shifted from the centre,
        // so this has to follow the setting of pos. A blast in the air or on a unit keeps plain
        // soot and smoke.
        if (grounded && !onUnit) mixGround(part, 0.25f);
        add(part);
    }

    for (int i = count(8, 8); i > 0; --i) { // sparks, of which some glow on where they land
        // One draw decides three things together: a sticky spark lives 2 to 4 instead of under 1,
        // fades later in its life and has a heatTime equal to that life; the others have none.
        const bool sticky = rnd() < 0.33f;
        const float life = sticky ? rnd(2, 4) : rnd(0.35f, 0.9f), width = rnd(1.3f, 2.2f);
        add({.pos = {x, y + 0.2f * rnd() * radius, z},
             .vel = direction(kTurn * rnd(), rnd(0.15f, 1.35f)) * (rnd(110, 300) * force),
             .life = life,
             .size0 = width,
             .size1 = width,
             .drag = 1.2f,
             .gravity = 320,
             .fadeIn = 0,
             .fadeOut = sticky ? 0.35f : 0.5f,
             .emit = Vec3{14, 7.5f, 2.6f} * rnd(0.8f, 1.25f),
             .heatTime = sticky ? life : 0,
             .streak = 0.045f,
             .seed = rnd(),
             .mode = Mode::Spark,
             .sticky = sticky});
    }

    for (int i = count(3, 3); i > 0; --i) { // glowing pieces
        const float angle = kTurn * rnd(), speed = rnd(40, 130) * force;
        const float width = rnd(2.4f, 4.2f) * std::sqrt(force);
        const Vec3 colour = Vec3{1.08f, 1, 0.88f} * rnd(0.16f, 0.3f);
        // The trail is drawn for only from size 1.6 on; below that the condition stops early, no
        // random number is used and trailStep stays 0.
        add({.pos = {x, y, z},
             .vel = {speed * std::cos(angle), rnd(80, 180) * force, speed * std::sin(angle)},
             .life = rnd(1.8f, 2.8f),
             .size0 = width,
             .size1 = width,
             .angle = kTurn * rnd(),
             .spin = rnd(-9, 9),
             .drag = 0.3f,
             .gravity = 320,
             .colour0 = colour,
             .colour1 = colour,
             .fadeIn = 0,
             .fadeOut = 0.25f,
             .emit = {3.5f, 1.3f, 0.3f},
             .heatTime = 0.7f,
             .seed = rnd(),
             .trailStep = size >= 1.6f && rnd() < 0.35f ? 3.0f : 0.0f,
             .mode = Mode::Debris});
    }

    // The values must stand in the order of Burst's fields, since blastGround unpacks them by
    // position.
    if (grounded) blastGround(terrain, {x, z, ground, size, radius, root, room}, sand, primary);
    // A hulk blast still marks the ground, which is why this comes after blastGround; it only goes
    // without the column of smoke.
    if (hulkBlast) return;

    // The column of smoke. Over a vehicle it rises beside it, so that the vehicle stays in view.
    const float windSpeed = std::max(std::hypot(wind.x, wind.z), 0.001f);
    for (int i = count(2, 1.5f); i > 0; --i) {
        float px = x + near(0.3f), pz = z + near(0.3f);
        if (onUnit) {
            // Dividing by the wind speed cancels it again, so the shift depends on the radius
            // alone. With wind (3, 4), radius 40 and a draw of 0.75, away is 30 / 5 = 6 and the
            // shift (18, 24), which is 30 long. In still air the floor under windSpeed prevents a
            // division by zero, and the shift is zero.
            const float away = rnd(0.6f, 0.9f) * radius / windSpeed;
            px = x + away * wind.x + near(0.15f);
            pz = z + away * wind.z + near(0.15f);
        }
        Part* puff = smokePuff(terrain, px, pz, onUnit ? h + 18 : h + 0.4f * radius, radius / 34,
                               onUnit ? 0.7f : 1.0f, 0.75f + 0.2f * root, Smoke::Dusty);
        // Set after smokePuff has made the puff, so that it replaces the age given there; the
        // smoke then lags behind the fireball.
        puff->age = -rnd(0.4f, 1.2f);
    }
}

// The scorch, and the dust and sand that a blast drives outwards.
void CinematicFx::blastGround(const Terrain& terrain, const Burst& burst, bool sand, bool primary) {
    const auto [x, z, ground, size, radius, root, room] = burst;
    // Secondary and small blasts leave no scorch. The -1 asks scorchMark to work out the glow from
    // size: 3.5 for size 1, 5 for size 4.
    if (primary && size >= 0.8f) scorchMark(terrain, x, z, rnd(2.3f, 2.8f) * radius, size, sand, -1);
    const Vec3 tint = groundDust(x, z, sand) * 0.92f;
    // Sizes of ground marks are full widths, so the ring ends 2.5 radii from the centre. At size 2
    // it lives 0.75.
    if (size >= 1.4f)
        shockRing(terrain, x, z, 0.1f * size + 0.55f, 0.5f * radius, 5 * radius, tint * 1.05f, 0.65f);
    // This may come out as 0; the loop is then skipped, and with it the division by puffs.
    const int puffs = static_cast<int>((5 + 3 * root) * room);
    for (int i = 0; i < puffs; ++i) {
        // Each puff has its own slice of the circle and strays over at most 0.6 of it. With 8
        // puffs a slice is 45 degrees, so neighbours stay at least 18 degrees apart and the ring
        // of dust has no bare side.
        const float angle = kTurn * (static_cast<float>(i) + 0.6f * rnd()) / static_cast<float>(puffs);
        const float c = std::cos(angle), s = std::sin(angle), speed = rnd(3, 5) * radius;
        add({.pos = {x + 0.3f * radius * c, ground + 3, z + 0.3f * radius * s},
             .vel = {speed * c, rnd(2, 9), speed * s},
             .life = rnd(2.5f, 4) * (0.85f + 0.15f * root),
             .size0 = rnd(0.4f, 0.55f) * radius,
             .size1 = rnd(1.4f, 1.9f) * radius,
             .angle = kTurn * rnd(),
             .spin = rnd(-0.5f, 0.5f),
             .drag = 2.6f,
             .wind = 0.5f,
             .colour0 = tint,
             .colour1 = tint,
             .opacity = 0.55f,
             .fadeIn = 0.04f,
             .fadeOut = 0.55f,
             .erode0 = 0.25f,
             .erode1 = 0.72f,
             .noiseScale = 1.25f,
             .soft = 0.2f,
             .seed = rnd()});
    }
    if (!sand) return;
    const Vec3 bright = tint * 1.04f;
    // Sand is also thrown up, at 2 to 3.6 radii against 0.6 to 1.6 sideways, where the puffs above
    // stay low.
    for (int i = static_cast<int>((2 + root) * room); i > 0; --i) {
        const float angle = kTurn * rnd(), speed = rnd(0.6f, 1.6f) * radius;
        add({.pos = {x + rnd(-0.2f, 0.2f) * radius, ground + 4, z + rnd(-0.2f, 0.2f) * radius},
             .vel = {speed * std::cos(angle), rnd(2, 3.6f) * radius, speed * std::sin(angle)},
             .life = rnd(3, 5),
             .size0 = rnd(0.5f, 0.65f) * radius,
             .size1 = rnd(1.6f, 2.1f) * radius,
             .angle = kTurn * rnd(),
             .spin = rnd(-0.3f, 0.3f),
             .drag = 1.8f,
             .gravity = 18,
             .wind = 0.8f,
             .colour0 = bright,
             .colour1 = bright,
             .opacity = 0.5f,
             .fadeIn = 0.04f,
             .fadeOut = 0.6f,
             .erode0 = 0.22f,
             .erode1 = 0.7f,
             .noiseScale = 1.2f,
             .soft = 0.3f,
             .seed = rnd()});
    }
}

// A ring of dust that runs over the ground.
void CinematicFx::shockRing(const Terrain& terrain, float x, float z, float life, float size0, float size1,
                            Vec3 colour, float opacity) {
    Part ring{.pos = {x, terrain.height(x, z), z},
              .life = life,
              .size0 = size0,
              .size1 = size1,
              .angle = kTurn * rnd(),
              .colour0 = colour,
              .colour1 = colour,
              .opacity = opacity,
              .fadeIn = 0.02f,
              .fadeOut = 0.75f,
              .seed = rnd(),
              .mode = Mode::Ring};
    // Needs the final position, angle and size1, so it runs after the ring is filled in and before
    // it is added.
    groundMark(ring, terrain);
    add(ring);
}

// Fires close to each other burn as one.
void CinematicFx::addBurner(float x, float z, float height, float strength, float life) {
    const bool all = intensity == 2;
    const float reach = all ? 20.0f : 48.0f;
    for (Burner& burner : burners) {
        const float dx = std::abs(burner.x - x), dz = std::abs(burner.z - z);
        // With intensity 2 the test is a square of 20 to each side, otherwise a circle of 48.
        // Fires 30 apart on both axes are 42.4 apart in all: they merge in the circle but stay
        // separate in the square.
        if (all ? dx >= reach || dz >= reach : std::hypot(dx, dz) >= reach) continue;
        burner.strength = std::max(burner.strength, strength);
        // Feeding a fire never shortens it. At age 5 with life 8, a new fire of life 10 moves the
        // end to 5 + 6 = 11. The first burner found takes it and keeps its own place and height.
        burner.life = std::max(burner.life, burner.age + 0.6f * life);
        return;
    }
    // A full list drops a new fire without notice, though fires near an existing one have already
    // been merged above.
    if (burners.size() < kMostBurners)
        burners.push_back({.x = x, .z = z, .height = height, .strength = strength, .life = life});
}

} // namespace vyr::render3d
