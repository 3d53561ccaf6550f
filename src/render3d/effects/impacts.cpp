// What hits the ground or a wall: bullets, shells, and the large shells of artillery.
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/emitters.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

using fx::direction;
using fx::kTurn;

// Makes the particles for shots that strike the ground or something hard. impact covers the small
// ones: sparks and a flash on a hard target, dust and clods on open ground. artillery adds its own
// flash and glow, then splits: a hard target gets impact together with hotBurst, open ground gets
// throwEarth, which also leaves a ring and a scorch. The measurements of a large shell are taken
// once and passed on in a Burst, and load() thins the counts of parts, with a small fixed number
// added so that some remain.
void CinematicFx::impact(const Terrain& terrain, float x, float z, float h, float size, bool sand,
                         bool hard) {
    const float ground = terrain.height(x, z), room = load();
    // sparks is the caller's count, run down to 0; above is added to the height of the hit, and
    // speed is the upper limit, with 0.6 of it the lower.
    const auto spray = [&](int sparks, float above, float speed) {
        for (; sparks > 0; --sparks) {
            const float width = rnd(1.1f, 1.6f);
            add({.pos = {x, ground + h + above, z},
                 .vel = direction(kTurn * rnd(), rnd(0.2f, 1.25f)) * (rnd(0.6f, 1) * speed),
                 .life = rnd(0.2f, 0.5f),
                 .size0 = width,
                 .size1 = width,
                 .drag = 1.5f,
                 .gravity = 320,
                 .fadeIn = 0,
                 .fadeOut = 0.5f,
                 .emit = {15, 9, 3.5f},
                 .streak = 0.045f,
                 .seed = rnd(),
                 .mode = Mode::Spark});
        }
    };
    if (hard) {
        // The 2 stands outside the product: 9 sparks at room 1, and still 2 when room is near 0.
        spray(static_cast<int>(7 * room) + 2, 6, 200);
        add({.pos = {x, ground + h + 7, z},
             .life = 0.07f,
             .size0 = 14 * size,
             .size1 = 22 * size,
             .fadeIn = 0,
             .fadeOut = 0.7f,
             .emit = {12, 8, 4},
             .seed = rnd(),
             .mode = Mode::Flash});
        // Hard targets give no dust or clods, so sand plays no part for them.
        return;
    }
    // Sand swallows the sparks; other open ground gives fewer and slower ones than a hard target.
    if (!sand) spray(static_cast<int>(3 * room) + 1, 2, 150);

    const Vec3 tint = groundDust(x, z, sand) * 0.92f;
    // At size 1 and room 1 this is 6 puffs. They start just above the ground whatever h is, since
    // the dust comes from the soil and not from the point of the hit.
    for (int i = static_cast<int>((3 + 2 * size) * room) + 1; i > 0; --i) {
        const float angle = kTurn * rnd(), speed = rnd(10, 32);
        add({.pos = {x + rnd(-2, 2), ground + 2, z + rnd(-2, 2)},
             .vel = {speed * std::cos(angle), rnd(35, 70), speed * std::sin(angle)},
             .life = rnd(1.4f, 2.3f),
             .size0 = rnd(5, 8) * size,
             .size1 = rnd(20, 30) * size,
             .angle = kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f),
             .drag = 2.2f,
             .gravity = 25,
             .wind = 0.5f,
             .colour0 = tint,
             .colour1 = tint,
             .opacity = 0.62f,
             .fadeIn = 0.03f,
             .fadeOut = 0.5f,
             .erode0 = 0.2f,
             .erode1 = 0.7f,
             .noiseScale = 1.35f,
             .soft = 0.2f,
             .seed = rnd()});
    }
    // Clods have no drag and the full gravity of 320, against 25 for the dust, so they drop out of
    // the cloud while it still hangs. Their colour is 0.6 of the dust's, to stand out against it.
    for (int i = static_cast<int>(3 * room) + 1; i > 0; --i) { // clods
        const float angle = kTurn * rnd(), speed = rnd(20, 60), width = rnd(1.2f, 2);
        add({.pos = {x, ground + 2, z},
             .vel = {speed * std::cos(angle), rnd(60, 120), speed * std::sin(angle)},
             .life = rnd(0.8f, 1.3f),
             .size0 = width,
             .size1 = width,
             .angle = kTurn * rnd(),
             .spin = rnd(-9, 9),
             .gravity = 320,
             .colour0 = tint * 0.6f,
             .colour1 = tint * 0.6f,
             .fadeIn = 0,
             .fadeOut = 0.3f,
             .seed = rnd(),
             .mode = Mode::Debris});
    }
}

void CinematicFx::artillery(const Terrain& terrain, float x, float z, float h, float size, bool sand,
                            bool hard) {
    // The order of the values is that of Burst's fields, which hotBurst and throwEarth unpack by
    // position. radius depends on size through fireballRadius, as it does for explosions, so both
    // kinds of blast share one scale.
    const Burst burst{x, z, terrain.height(x, z), size, fireballRadius(size), std::sqrt(size), load()};
    const float radius = burst.radius;
    add({.pos = {x, burst.ground + h + 0.35f * radius, z},
         .life = 0.06f + 0.03f * burst.root,
         .size0 = 1.5f * radius,
         .size1 = 2.4f * radius,
         .fadeIn = 0,
         .fadeOut = 0.7f,
         .emit = {9, 6.5f, 3.6f},
         .seed = rnd(),
         .mode = Mode::Flash});
    // Smaller and shorter than the glow of an explosion of the same size: 0.25 instead of 0.57 at
    // size 1.
    glows.push_back({.x = x,
                     .z = z,
                     .height = h + 0.5f * radius,
                     .radius = 2 * radius + 20,
                     .colour = {1.5f, 0.95f, 0.55f},
                     .life = 0.2f + 0.05f * size});
    if (hard) {
        // Borrows the sparks and flash of a small hit at a larger size: a shell of size 2 passes
        // 2.6, so the flash grows from 36.4 to 57.2. As hard is true, impact returns before its
        // dust, and the smoke is left to hotBurst.
        impact(terrain, x, z, h, 0.6f * size + 1.4f, sand, true);
        hotBurst(burst, h);
    } else {
        throwEarth(terrain, burst, h, sand);
    }
}

// A large shell on hard ground or a wall.
void CinematicFx::hotBurst(const Burst& burst, float h) {
    const auto [x, z, ground, size, radius, root, room] = burst;
    // Everything in this burst starts from the height of the hit, so on a wall the smoke comes
    // from the wall and not from its foot.
    const float y = ground + h;
    for (int i = static_cast<int>((6 + 6 * size) * room) + 1; i > 0; --i) {
        // A sticky spark lives longer and has a heatTime equal to its life; for the others it is
        // 0. The draw is lower than for an explosion, 0.2 against 0.33, so fewer sparks stay
        // behind.
        const bool sticky = rnd() < 0.2f;
        const float life = sticky ? rnd(1.2f, 2.4f) : rnd(0.25f, 0.6f), width = rnd(1.2f, 1.9f);
        add({.pos = {x, y + 7, z},
             .vel = direction(kTurn * rnd(), rnd(0.2f, 1.3f)) * (rnd(120, 260) * root),
             .life = life,
             .size0 = width,
             .size1 = width,
             .drag = 1.3f,
             .gravity = 320,
             .fadeIn = 0,
             .fadeOut = 0.5f,
             .emit = {15, 8.5f, 3},
             .heatTime = sticky ? life : 0,
             .streak = 0.045f,
             .seed = rnd(),
             .mode = Mode::Spark,
             .sticky = sticky});
    }
    for (int i = static_cast<int>((3 + 2 * size) * room) + 1; i > 0; --i) {
        // The same angle sets where a puff starts and which way it moves, so the smoke opens
        // outwards. The speeds along x and z are drawn separately, which bends the path a little
        // off the exact angle.
        const float angle = kTurn * rnd(), c = std::cos(angle), s = std::sin(angle);
        // Ages start up to 0.06 below zero, so the puffs do not all swell in step.
        add({.pos = {x + 0.2f * radius * c, y + 6 + 0.3f * rnd() * radius, z + 0.2f * radius * s},
             .vel = {rnd(0.4f, 1) * radius * c, rnd(0.8f, 1.5f) * radius, rnd(0.4f, 1) * radius * s},
             .age = -0.06f * rnd(),
             .life = rnd(1.6f, 2.6f),
             .size0 = rnd(0.35f, 0.5f) * radius,
             .size1 = rnd(1.2f, 1.6f) * radius,
             .angle = kTurn * rnd(),
             .spin = rnd(-0.3f, 0.3f),
             .drag = 2,
             .lift = 10,
             .wind = 0.6f,
             .colour0 = {0.21f, 0.172f, 0.139f},
             .colour1 = {0.556f, 0.52f, 0.474f},
             .opacity = 0.55f,
             .fadeIn = 0.03f,
             .fadeOut = 0.6f,
             .erode0 = 0.15f,
             .erode1 = 0.68f,
             .noiseScale = 1.1f,
             .soft = 0.2f,
             .seed = rnd(),
             .soot = 0.8f});
    }
}

// A large shell on open ground: a tall column of earth, and what falls out of it.
void CinematicFx::throwEarth(const Terrain& terrain, const Burst& burst, float h, bool sand) {
    const auto [x, z, ground, size, radius, root, room] = burst;
    // Takes size where the count in explosion takes a root, so large shells gain parts faster. At
    // size 2 and room 0.5, count(9, 6) is 21 * 0.5, cut to 10.
    const auto count = [&burst](float fixed, float perSize) {
        return static_cast<int>((fixed + perSize * burst.size) * burst.room);
    };
    const Vec3 tint = groundDust(x, z, sand) * 0.92f;
    // Blue is cut more than green and green more than red, so the earth is both darker and browner
    // than the dust, whatever the ground colour.
    const Vec3 earth{0.42f * tint.x, 0.37f * tint.y, 0.33f * tint.z};

    // The added 2 keeps top above zero, which the division for t needs. The loop includes top
    // itself, so t runs from exactly 0 to exactly 1 and there are top + 1 parts.
    const int top = count(9, 6) + 2;
    for (int i = 0; i <= top; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(top); // how high in the column
        // The sideways spread shrinks from 1.3 radii at the foot to 0.6 at the top, while the
        // upward speed rises from about 90 to 260 times root. All parts start near the ground;
        // these speeds alone draw the column out, wide below and narrow above.
        const float aside = (1.3f - 0.7f * t) * radius;
        // The ages step through 0, -0.012, -0.024 and -0.036 and repeat, so neighbours in the
        // column do not appear at the same moment. Each part mixes dust and earth in its own
        // proportion, which keeps the column from being one flat colour.
        add({.pos = {x + rnd(-0.2f, 0.2f) * radius, ground + 3 + 0.2f * rnd() * radius,
                     z + rnd(-0.2f, 0.2f) * radius},
             .vel = {rnd(-1, 1) * aside, rnd(0.9f, 1.08f) * (90 + 170 * t) * root, rnd(-1, 1) * aside},
             .age = -0.012f * static_cast<float>(i % 4),
             .life = rnd(1.8f, 2.6f) * (0.8f + 0.2f * root),
             .size0 = rnd(0.45f, 0.6f) * radius,
             .size1 = rnd(1.6f, 2.1f) * radius * (0.85f + 0.3f * t),
             .angle = kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f),
             .drag = 1,
             .gravity = 140,
             .wind = 0.3f,
             .colour0 = tint + (earth - tint) * rnd(0.35f, 0.9f),
             .colour1 = tint * 0.9f,
             .opacity = 0.88f,
             .fadeIn = 0.06f,
             .fadeOut = 0.55f,
             .erode0 = 0.1f,
             .erode1 = 0.7f,
             .noiseScale = 1.3f,
             .soft = 0.2f,
             .seed = rnd()});
    }

    // Small clods that fly high, and larger pieces.
    const auto throwPiece = [&](float slow, float fast, float low, float high, float life, float width,
                                float drag, float fadeOut, Vec3 colour) {
        // Sideways and upward speeds both grow with root, so a larger shell throws its pieces
        // wider and higher in the same shape. The ranges are drawn here, but life and width arrive
        // as fixed values, so callers draw them anew for each piece.
        const float angle = kTurn * rnd(), speed = rnd(slow, fast) * root;
        add({.pos = {x, ground + h + 2, z},
             .vel = {speed * std::cos(angle), rnd(low, high) * root, speed * std::sin(angle)},
             .life = life,
             .size0 = width,
             .size1 = width,
             .angle = kTurn * rnd(),
             .spin = rnd(-9, 9),
             .drag = drag,
             .gravity = 320,
             .colour0 = colour,
             .colour1 = colour,
             .fadeIn = 0,
             .fadeOut = fadeOut,
             .seed = rnd(),
             .mode = Mode::Debris});
    };
    // Small clods, 22 at size 1 and room 1: slow sideways and fast upwards, so they rise steeply
    // with the column.
    for (int i = count(10, 10) + 2; i > 0; --i)
        throwPiece(10, 70, 130, 260, rnd(0.9f, 1.5f), rnd(0.9f, 1.5f), 0.5f, 0.3f, earth * 0.8f);
    // Half as many larger pieces, flung wider and lower. Here the width also grows with root, and
    // each piece has its own shade.
    for (int i = count(4, 5) + 2; i > 0; --i)
        throwPiece(30, 95, 100, 200, rnd(1.5f, 2.4f), rnd(2, 3.6f) * (0.7f + 0.3f * root), 0.3f, 0.25f,
                   earth * rnd(0.6f, 0.9f));

    // The added 1 means there is always a puff, so the division by puffs below is sound even when
    // room is 0.
    const int puffs = count(5, 3) + 1;
    for (int i = 0; i < puffs; ++i) {
        // One slice of the circle for each puff, with a random shift of up to 0.6 of a slice. At
        // size 1 and room 1 there are 9 puffs, 40 degrees to a slice.
        const float angle = kTurn * (static_cast<float>(i) + 0.6f * rnd()) / static_cast<float>(puffs);
        const float c = std::cos(angle), s = std::sin(angle), speed = rnd(2.6f, 4.2f) * radius;
        add({.pos = {x + 0.3f * radius * c, ground + 3, z + 0.3f * radius * s},
             .vel = {speed * c, rnd(2, 8), speed * s},
             .life = rnd(2, 3.2f),
             .size0 = rnd(0.4f, 0.55f) * radius,
             .size1 = rnd(1.3f, 1.7f) * radius,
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

    // Unlike the ring of an explosion, which starts at size 1.4, this one comes with each shell on
    // open ground. At size 1 it lives 0.6 and ends 4.5 radii wide.
    shockRing(terrain, x, z, 0.1f * size + 0.5f, 0.5f * radius, 4.5f * radius, tint * 1.05f, 0.6f);

    // The pall starts with an age of -0.25 to -0.55, behind the column, and lives 4 to 6 before
    // scaling against 1.8 to 2.6. It has no gravity and takes more wind than the column, 1 against
    // 0.3, so it drifts off instead of falling.
    for (int i = count(2, 2) + 1; i > 0; --i) // a pall that stays when the column has fallen
        add({.pos = {x + rnd(-0.4f, 0.4f) * radius, ground + rnd(0.6f, 1.8f) * radius,
                     z + rnd(-0.4f, 0.4f) * radius},
             .vel = {rnd(-4, 4), rnd(6, 14) * root, rnd(-4, 4)},
             .age = -rnd(0.25f, 0.55f),
             .life = rnd(4, 6) * (0.8f + 0.2f * root),
             .size0 = rnd(1, 1.3f) * radius,
             .size1 = rnd(2.8f, 3.4f) * radius,
             .angle = kTurn * rnd(),
             .spin = rnd(-0.15f, 0.15f),
             .drag = 0.5f,
             .wind = 1,
             .colour0 = {0.25f, 0.215f, 0.18f},
             .colour1 = (tint + Vec3{0.42f, 0.4f, 0.37f}) * 0.5f,
             .opacity = 0.58f,
             .fadeIn = 0.08f,
             .fadeOut = 0.6f,
             .erode0 = 0.2f,
             .erode1 = 0.7f,
             .noiseScale = 1.15f,
             .soft = 0.25f,
             .seed = rnd(),
             .soot = 0.3f});

    // The glow is given as 0.35, which replaces the length scorchMark would derive from size, 3.5
    // at size 1: thrown earth leaves a mark that cools almost at once. Shells that land on the
    // same spot renew the mark there.
    scorchMark(terrain, x, z, rnd(2, 2.4f) * radius, size, sand, 0.35f);
}

} // namespace vyr::render3d
