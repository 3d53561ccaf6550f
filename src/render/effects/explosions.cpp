// The recipes of explosions. A large one is a core, balls of fire that turn to soot, smoke, sparks and
// debris, and dirt from the ground; many at one place are each made of less.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <optional>

namespace vyr::render {

namespace {

// The tests against it are strict: 7.9 still marks the ground, exactly 8 counts as in the air.
constexpr float kLow = 8; // below this height the ground is hit

// What a fireball is made of, in turns: fire, its bright core, embers and soot. The numbers are factors.
struct Ball {
    // The colours are those at the start and at the end of a ball's life.
    std::array<Colour, 2> colour;
    float life = 1, reach = 1, rise = 1, grown = 1;
    bool shines = false;
    std::uint8_t flags = Particle::kEaseColour;
};
// The order counts: spawnFireball picks by i % 4 and holds back number 3 as the soot. Another
// order would delay the wrong ball.
constexpr Ball kBalls[] = {
    {.colour = {0xa069c4ff, 0x000f46ff}, .life = 0.7f, .shines = true},
    {.colour = {0xaab4e8ff, 0x00145aff}, .life = 0.7f, .reach = 0.5f, .grown = 0.8f, .shines = true},
    {.colour = {0xf02480ff, 0x000a1646}},
    {.colour = {0xe61e3460, 0x00101216}, .life = 1.35f, .rise = 1.4f, .flags = 0}};

// The share an explosion adds to blastLoad_: a Blast of size 1.2 adds 3. Kinds that are not named
// add nothing.
float loadOf(ExClass kind, float size) {
    switch (kind) {
    case ExClass::Bang: return 1.5f * size;
    case ExClass::Blast: return 2.5f * size;
    case ExClass::Rocket:
    case ExClass::Gun155: return size;
    case ExClass::BulletHit: return 0.15f;
    case ExClass::Deviate:
    case ExClass::Devastator: return 1;
    case ExClass::TankGun: return 0.8f;
    default: return 0;
    }
}

} // namespace

// Notes the explosion, runs the recipe of its kind, then shakes the view and ages what was made.
// The recipes only add particles, lights and marks; how strong the shake is gets decided here.
void Effects::spawnExplosion(const Frame& frame, ExClass kind, float x, float y, float z,
                             const Blast& blast) {
    // It needs a name to last until the function returns; without one it would end on this very
    // line.
    const BudgetScope budget(*this);
    // Everything added from this index on belongs to this explosion, which is how preAge finds it
    // at the end. An index stays right when the vector grows and moves, a pointer would not.
    const std::size_t first = particles_.size();
    // One that was already well under way is only drawn. It adds no load and is not noted as an
    // event.
    if (blast.late <= 0.05f) {
        blastLoad_ += loadOf(kind, blast.size);
        noteExplosion(frame, kind, x, y, z, blast.size);
    }
    // Only four kinds need this scope, but it has to last to the end of the function. Made inside
    // the if, it would be gone before the recipe runs.
    std::optional<FedScope> fed;
    if (kind == ExClass::Bang || kind == ExClass::Blast || kind == ExClass::Rocket || kind == ExClass::Gun155)
        fed.emplace(*this);
    float shake = 0;
    // The growth applies to fire and dirt but not to the shake, whose size is capped at 1.6. A
    // Blast of size 2 burns as size 3 and shakes with 1.6 * 0.5 = 0.8.
    const auto burst = [&](float grown, float shakes) {
        shake = std::min(blast.size, 1.6f) * shakes;
        spawnFireball(frame, kind, x, y, z, blast.size * grown, blast.crowded);
        if (z < kLow) dirtyGround(frame, kind, x, y, blast.size * grown, blast.crowded);
    };
    switch (kind) {
    case ExClass::Bang: burst(1.15f, 0.22f); break;
    case ExClass::Blast: burst(1.5f, 0.5f); break;
    // At size 1 this gives 0.62, which is below the 0.75 where spawnFireball starts to throw
    // debris for rockets. A rocket needs a size above about 1.21 for that.
    case ExClass::Rocket: burst(0.62f, 0.04f); break;
    case ExClass::BulletHit: spawnImpact(frame, x, y, z, 1); break;
    case ExClass::ThPuff: {
        const Colour ground = terrainColour(frame, x, y);
        for (int i = 0; i < 2; ++i)
            add({.at = {x + rnd(-8, 8), y + rnd(-6, 6), z},
                 .speed = {rnd(-8, 8) + 7, rnd(-5, 5), rnd(3, 10)},
                 .drag = 1,
                 .life = rnd(1, 1.8f),
                 .size = {rnd(8, 12), rnd(24, 34)},
                 .colour = {withAlpha(fx::times(ground, 1.05f), 120), withAlpha(ground, 0)},
                 .tex = Tex::Smoke,
                 .angle = fx::kTurn * rnd()});
        break;
    }
    case ExClass::Flame: spawnFlame(frame, x, y, z); break;
    case ExClass::DevSpark:
        for (int i = 0; i < 4; ++i) {
            const Way way = anyWay();
            const float speed = rnd(30, 90);
            add({.at = {x, y, z},
                 .speed = {speed * way.x, 0.7f * speed * way.y, rnd(10, 50)},
                 .gravity = -150,
                 .life = rnd(0.2f, 0.45f),
                 .size = {2.6f, 1},
                 .colour = {0xffc8ffbe, 0x0078dc3c},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive,
                 .streak = true});
        }
        // A flash wants y already lifted by the height, and the height as well. Particles get the
        // y on the ground and keep z apart.
        addFlash(x, y - z, z, 40, 0x7896ff78, 0.2f);
        break;
    case ExClass::Deviate: spawnGas(x, y, z, blast.house); break;
    case ExClass::Devastator:
        spawnPlasma(x, y, z);
        if (z < kLow) addScorch(x, y, 36, 28, ScorchKind::Scorch, 0.9f);
        shake = 0.06f;
        break;
    case ExClass::White:
        // Higher up this kind leaves nothing at all, as noteExplosion drops it too.
        if (z < kLow) igniteGround(x, y);
        break;
    case ExClass::Dhm:
        add({.at = {x, y, z},
             .speed = {rnd(-4, 4) + 3.5f, rnd(-4, 4) - 1, rnd(-2, 4)},
             .drag = 0.8f,
             .life = rnd(2.4f, 3.8f),
             .size = {rnd(7, 10), rnd(28, 40)},
             .colour = {0xb9ccd6de, 0x00a4aab0},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.8f, 0.8f)});
        add({.at = {x, y, z},
             .life = 0.14f,
             .size = {15, 6},
             .colour = {0xeb8cd7ff, 0x001e6eff},
             .tex = Tex::Fireball,
             .blend = EffectBlend::Additive,
             .angle = fx::kTurn * rnd()});
        addGlow({x, y, z}, 0.1f, {22, 22}, {0x966ebeff, 0x002878ff});
        addFlash(x, y - z, z, 90, 0xaa50aaff, 0.12f);
        break;
    case ExClass::TankGun:
        spawnImpact(frame, x, y, z, 2);
        // Dirt flies only if the shell ends within 4 of the ground, in a cell with neither vehicle
        // nor building.
        if (z <= 4 && !(cellFlags(frame.world, x, y) & (game::cell::Vehicle | game::cell::Building)))
            spawnShellDirt(frame, x, y);
        shake = 0.015f;
        break;
    case ExClass::Gun155:
        spawnArtillery(frame, x, y, z, blast.size);
        shake = 0.05f * blast.size;
        break;
    default: break;
    }
    // The product is tested, so a kind that does not shake and a blast whose own factor is 0 both
    // add nothing.
    if (shake * blast.shake > 0) addTrauma(frame, x, y, shake * blast.shake);
    // Has to come last, since it can only age what the recipe has already added.
    preAge(first, blast.late);
}

// Turns an explosion into an event for note. It is also called straight from showExplosion for a
// death in the air that gets no fire. Kinds that are not listed leave without an event.
void Effects::noteExplosion(const Frame& frame, ExClass kind, float x, float y, float z, float size) {
    using Kind = FxEvent::Kind;
    const std::uint32_t cell = cellFlags(frame.world, x, y);
    FxEvent event{.x = x, .y = y, .height = z, .sand = (cell & game::cell::Sand) != 0};
    switch (kind) {
    // Bang, Blast and Rocket keep the default kind of the event and differ only in weight: at size
    // 1 they give 2, 3 and 1.
    case ExClass::Bang: event.size = 2 * size; break;
    case ExClass::Blast: event.size = 3 * size; break;
    case ExClass::Rocket: event.size = size; break;
    case ExClass::White:
        if (z >= kLow) return;
        event.kind = Kind::GroundFire;
        break;
    case ExClass::Gun155:
        event.kind = Kind::Shell;
        event.size = size;
        // The exact opposite of the test by which a tank shell throws up dirt: above 4, or on a
        // cell with a vehicle or a building.
        event.hard = z > 4 || (cell & (game::cell::Vehicle | game::cell::Building));
        break;
    default: return;
    }
    note(event);
}

// Builds a fireball in layers: core and flash, balls, later bursts, smoke, sparks and debris. Here
// s is the size after the growth set in spawnExplosion, and most counts and speeds follow from it.
void Effects::spawnFireball(const Frame&, ExClass kind, float x, float y, float z, float s, bool crowded) {
    // Three ways to follow the size. At s = 2, n is about 1.52 for widths, q about 1.41 for speeds
    // and times, and m is 2 for counts. Below 1, m stays at 1, so that small blasts do not lose
    // balls twice over.
    const float n = s <= 1 ? s : std::pow(s, 0.6f), q = std::sqrt(s), m = std::max(s, 1.0f);
    const float less = load() * (crowded ? 0.55f : 1);
    // Cuts off the fraction and adds a fixed few, so some remain however low the load factor is:
    // 0.4 wanted balls still give 2. The test keeps a negative wish from giving a negative count.
    const auto count = [](float wanted, int more) {
        const int whole = static_cast<int>(wanted);
        return whole < -more ? 0 : whole + more;
    };

    // A crowded one goes without core and flash, as the neighbour that came first had its own.
    // Many at one spot would otherwise add up to plain white.
    if (!crowded) {
        addGlow({x, y, z}, 0.08f + 0.04f * s, {6 + 14 * n, 8 + 40 * n}, {0xd2dcf6ff, 0x005aaaff});
        // The strength would pass 255 from a size of about 2.1 on, hence the limit.
        addFlash(x, y - z, z, 120 * s + 40, rgba(255, 150, 70, std::min(static_cast<int>(40 * s + 170), 255)),
                 0.25f * s + 0.25f);
    }

    // At s = 1 and full load this is 21 + 2 = 23 balls, and 11 + 2 = 13 when crowded.
    const int balls = count((12 * s + 9) * m * less, 2);
    for (int i = 0; i < balls; ++i) {
        // Taking turns gives every four balls one of each sort, so even a small fireball has fire,
        // core, embers and soot.
        const Ball& ball = kBalls[i % 4];
        const Way way = anyWay();
        const float away = 4 * rnd() * s * ball.reach;
        float speed = rnd(12, 52) * s * ball.reach, age = 0;
        // From the sixth ball on, every third one waits and moves slower: i = 5, 8, 11 and so on.
        // A negative age is the time until a particle appears. Rockets are over too soon for this.
        if (kind != ExClass::Rocket && i > 3 && i % 3 == 2) { // some follow later
            age = -rnd(0.12f, 0.6f) * q;
            speed *= 0.35f;
        }
        // Replaces the longer wait where both apply, as at i = 11, which keeps its lower speed.
        if (i % 4 == 3) age = -rnd(0.03f, 0.1f); // the soot comes after the fire
        // The factors on y flatten the ring of balls into an ellipse. Near the ground they only
        // rise; in the air the added -12 to 12 sends some of them down as well.
        add({.at = {x + away * way.x, y + 0.75f * away * way.y, z},
             .speed = {speed * way.x, 0.72f * speed * way.y,
                       rnd(8, 34) * q * ball.rise + (z >= kLow ? rnd(-12, 12) : 0)},
             .drag = 3,
             .age = age,
             .life = rnd(0.45f, 0.85f) * (0.2f * q + 0.85f) * ball.life,
             .size = {rnd(8, 13) * n, rnd(20, 32) * n * ball.grown},
             .colour = ball.colour,
             .tex = Tex::Fireball,
             .blend = ball.shines ? EffectBlend::Additive : EffectBlend::Alpha,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1.6f, 1.6f),
             .flags = ball.flags});
    }

    // Needs more than 1.3 after growth. A Blast of size 1 has 1.5 and gets two bursts at full
    // load, a Bang of size 1 has 1.15 and gets none.
    const int bursts = s > 1.3f ? static_cast<int>((s - 1) * 4 * less) : 0;
    for (int i = 0; i < bursts; ++i) {
        const Way way = anyWay();
        // One wait is drawn for the whole burst, so its four balls and its flash go off together.
        const float away = rnd(14, 36) * s, wait = rnd(0.08f, 0.45f);
        const float atX = x + away * way.x, atY = y + 0.75f * away * way.y;
        static constexpr std::array<Colour, 2> kColours[] = {{0x966ec8ff, 0x000f46ff},
                                                             {0xf5a0e6ff, 0x000e1a3c},
                                                             {0xeb3c8cf0, 0x000e1a3c},
                                                             {0xeb3c8cf0, 0x000e1a3c}};
        for (int k = 0; k < 4; ++k)
            add({.at = {atX + rnd(-5, 5), atY + rnd(-4, 4), z + rnd(0, 10)},
                 .speed = {rnd(5, 20) * way.x, rnd(4, 14) * way.y, rnd(10, 30)},
                 .drag = 2.5f,
                 .age = -wait,
                 .life = rnd(0.35f, 0.6f),
                 .size = {0.7f * rnd(8, 12) * n, 0.7f * rnd(20, 30) * n},
                 .colour = kColours[k],
                 .tex = Tex::Fireball,
                 .blend = k == 0 ? EffectBlend::Additive : EffectBlend::Alpha,
                 .angle = fx::kTurn * rnd(),
                 .spin = rnd(-1.5f, 1.5f),
                 .flags = Particle::kEaseColour});
        addFlash(atX, atY - z, z, 70 * n, 0xa04696ff, wait + 0.25f, wait);
    }

    const int puffs = count((8 * s + 6) * m * less, 1);
    for (int i = 0; i < puffs; ++i) {
        // Runs from 0 for the first puff to 1 for the last. The lower limit of 1 avoids a division
        // by zero when there is a single puff.
        const float f = static_cast<float>(i) / static_cast<float>(std::max(puffs - 1, 1));
        const int g = static_cast<int>(rnd(38, 60));
        // Puffs start one after another, so that a column builds up. At s = 1 the first waits 0.1
        // to 0.18 seconds and the last 0.9 to 0.98. Those with f below 0.3 take the colour of the
        // fire, the first five of 15.
        add({.at = {x + rnd(-6, 6) * n, y + rnd(-4, 4) * n, z + rnd(2, 8) * n},
             .speed = {rnd(0, 14), rnd(-6, 2), rnd(22, 40) * q},
             .drag = 0.35f,
             .age = -(f * (0.35f * q + 0.45f) + rnd(0.1f, 0.18f)),
             .life = rnd(2, 3.4f) * q * (kind == ExClass::Blast ? 1.3f : 1),
             .size = {rnd(9, 14) * n, rnd(34, 50) * n},
             .colour = {f < 0.3f ? 0xb92c4c7c : rgba(g, g - 3, g - 6, 170), rgba(g + 70, g + 66, g + 62, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
    }

    // No fixed few are added here, so under a heavy load the sparks can vanish altogether. At s =
    // 1 and full load there are 7.
    for (int i = static_cast<int>((4 * s + 3) * less); i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(70, 200) * q;
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(30, 120)},
             .gravity = -320,
             .drag = 1.3f,
             .life = rnd(0.25f, 0.6f),
             .size = {rnd(2.2f, 3), 1.1f},
             .colour = {0xffb4ecff, 0x001e6eff},
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive,
             .streak = true});
    }

    // Debris comes last in this function, so leaving here drops nothing else.
    if (kind == ExClass::Rocket && s <= 0.75f) return;
    for (int i = count((4 * s + 2) * less, 1); i > 0; --i) {
        const Way way = anyWay();
        const float speed = rnd(35, 120) * q, size = rnd(2.2f, 4.2f);
        const int g = static_cast<int>(rnd(70, 100));
        const Colour grey = rgba(g, g - 8, g - 14);
        const bool trail = rnd() < 0.35f;
        // Size and colour are the same at both ends, since a solid piece neither grows nor fades
        // into another colour. The cast is needed because joining the flags gives an int, which
        // braces do not narrow.
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(70, 180)},
             .gravity = -420,
             .drag = 0.4f,
             .life = rnd(1.4f, 2.4f),
             .size = {size, size},
             .colour = {grey, grey},
             .tex = Tex::Chunk,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-12, 12),
             .flags = static_cast<std::uint8_t>(Particle::kDebris | Particle::kHoldColour |
                                                (trail ? Particle::kTrail : 0))});
    }
}

// Called only below kLow, with the size already grown. Thrown dust takes the colour of the
// terrain; the marks stay on the ground after it.
void Effects::dirtyGround(const Frame& frame, ExClass kind, float x, float y, float s, bool crowded) {
    const float n = s <= 1 ? s : std::pow(s, 0.6f), q = std::sqrt(s);
    // The neighbour has already raised dust and rings here, so only a scorch of the usual width at
    // half strength is added.
    if (crowded) {
        addScorch(x, y, 22 * n + 16, 14 * s + 22, ScorchKind::Scorch, 0.5f);
        return;
    }
    const Colour ground = terrainColour(frame, x, y);
    const int count = static_cast<int>(load() * (4 * s + 5));
    for (int i = 0; i < count; ++i) {
        // Each cloud has its own slice of the circle and strays by at most 0.6 of it. With 9
        // clouds a slice is 40 degrees, so gaps stay between 16 and 64 and no side is left bare.
        // With none the loop does not run, and nothing is divided by zero.
        const float angle = fx::kTurn * (static_cast<float>(i) + 0.6f * rnd()) / static_cast<float>(count);
        const float speed = rnd(30, 70) * s;
        add({.at = {x, y, 1},
             .speed = {speed * std::cos(angle), 0.75f * speed * std::sin(angle), rnd(2, 8)},
             .drag = 2.2f,
             .age = -0.03f,
             .life = rnd(0.9f, 1.6f) * q,
             .size = {8 * n + 2, rnd(26, 40) * n},
             .colour = {withAlpha(fx::times(ground, rnd(0.9f, 1)), 105), withAlpha(ground, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd()});
    }
    // After growth a Bang of size 1 has 1.15 and leaves a dust ring, a rocket of size 1 has 0.62
    // and does not.
    if (s >= 0.9f)
        addScorch(x, y, 70 * s + 50, 0.15f * s + 0.55f, ScorchKind::DustRing, 1, fx::times(ground, 0.85f));
    if (kind == ExClass::Blast) addScorch(x, y, 90 * s + 80, 0.75f, ScorchKind::ShockRing, 1);
    // The strength reaches its limit at s = 1.33, so a Blast of size 1 marks in full and a Bang of
    // size 1 with about 0.95.
    addScorch(x, y, 22 * n + 16, 14 * s + 22, ScorchKind::Scorch, std::min(0.3f * s + 0.6f, 1.0f));
}

// The gas that turns vehicles, in the colours of its owner.
void Effects::spawnGas(float x, float y, float z, int house) {
    // The counts in this recipe are fixed and do not shrink with load(), so a cloud of gas looks
    // equally dense in a large battle.
    const Colour body = gasBody(house), glow = gasGlow(house);
    addGlow({x, y, z}, 0.5f, {30, 64}, {withAlpha(glow, 60), withAlpha(body, 0)});
    addFlash(x, y - z, z, 90, withAlpha(body, 90), 0.9f, 0.08f);
    // Every third puff is darker, 6 of the 18, which gives the cloud some depth. The short random
    // waits keep them from all appearing at once.
    for (int i = 0; i < 18; ++i) {
        const Way way = anyWay();
        const float speed = rnd(12, 46);
        add({.at = {x, y, z},
             .speed = {speed * way.x + 2.1f, 0.7f * speed * way.y, rnd(4, 14)},
             .drag = 1.5f,
             .age = -rnd(0, 0.15f),
             .life = rnd(1.8f, 3),
             .size = {rnd(8, 14), rnd(40, 58)},
             .colour = {i % 3 == 0 ? withAlpha(fx::times(body, 0.72f), 130) : withAlpha(body, 110),
                        withAlpha(fx::times(body, 1.15f), 0)},
             .tex = Tex::DenseSmoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-1.4f, 1.4f)});
    }
    // Slower than the puffs around them, 6 to 20 against 12 to 46, so the additive glow stays in
    // the middle of the cloud.
    for (int i = 0; i < 5; ++i) {
        const Way way = anyWay();
        const float speed = rnd(6, 20);
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(2, 8)},
             .drag = 1.2f,
             .life = rnd(0.7f, 1.2f),
             .size = {rnd(10, 16), rnd(26, 36)},
             .colour = {withAlpha(glow, 70), withAlpha(body, 0)},
             .tex = Tex::DenseSmoke,
             .blend = EffectBlend::Additive,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-2, 2)});
    }
    // Small bright specks that rise up to 30 while the gas itself rises at most 14, so they come
    // out at its top.
    for (int i = 0; i < 8; ++i) {
        const Way way = anyWay();
        const float speed = rnd(10, 40);
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(8, 30)},
             .drag = 1,
             .life = rnd(0.8f, 1.6f),
             .size = {rnd(2.4f, 3.4f), 1.2f},
             .colour = {withAlpha(glow, 230), withAlpha(body, 0)},
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive});
    }
}

// Two bolts that burst one after the other, in white and violet.
void Effects::spawnPlasma(float x, float y, float z) {
    addFlash(x, y - z, z, 175, 0xf5ff6ee1, 0.55f);
    addFlash(x, y - z, z, 120, 0xc8ffdcff, 0.18f);
    // The second bolt starts 0.09 seconds after the first and is somewhat smaller, which lets the
    // two be told apart.
    for (const bool second : {false, true}) {
        const float age = second ? -0.09f : 0;
        addGlow({x + rnd(-3, 3), y + rnd(-3, 3), z}, 0.26f, {second ? 24.0f : 30.0f, second ? 60.0f : 72.0f},
                {second ? 0x96ff8cf0 : 0xaaffebff, 0x00ff50c8}, age);
        addGlow({x, y, z}, 0.16f, {18, 8}, {0xe6ffffff, 0x00ffbeff}, age);
    }
    // Each ring starts 0.07 seconds after the one before and ends smaller, yet all live equally
    // long. The later ones thus spread more slowly and stay inside the first.
    for (const auto& [wait, size] : {std::pair{0.0f, 96.0f}, {0.07f, 78.0f}, {0.14f, 60.0f}}) {
        Particle ring{.at = {x, y, z},
                      .age = -wait,
                      .life = 0.5f,
                      .size = {12, size},
                      .colour = {0x96ffa0f5, 0x00ff3296},
                      .tex = Tex::ShockRing,
                      .blend = EffectBlend::Additive,
                      .angle = fx::kTurn * rnd()};
        add(ring);
        // Only blend and colour change, so both rings share one random angle and one wait and
        // cover each other exactly. Additive light hardly shows on bright ground; the second ring
        // does.
        ring.blend = EffectBlend::Alpha;
        ring.colour = {0x8ce628aa, 0x00c81e78};
        add(ring);
    }
    // Full load gives 24 and half gives 12, but never fewer than 8 remain.
    const int sparks = std::max(8, static_cast<int>(24 * load()));
    for (int i = 0; i < sparks; ++i) {
        const Way way = anyWay();
        const float speed = rnd(70, 240);
        // Odd sparks wait 0.09 seconds, the same as the second bolt, so each bolt throws its own
        // half.
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(10, 90)},
             .gravity = -120,
             .drag = 2.5f,
             .age = i % 2 ? -0.09f : 0,
             .life = rnd(0.3f, 0.7f),
             .size = {rnd(2.6f, 3.8f), 1},
             .colour = {i % 3 == 0 ? 0xfffff0ff : 0xffffaaff, 0x00ff3ca0},
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive,
             .streak = true});
    }
    // No texture or blend is named, so these take the defaults of Particle. They shrink to 4 where
    // smoke would grow.
    for (int i = 0; i < 6; ++i) {
        const Way way = anyWay();
        const float speed = rnd(10, 40);
        add({.at = {x, y, z},
             .speed = {speed * way.x, 0.7f * speed * way.y, rnd(5, 20)},
             .drag = 2,
             .life = rnd(0.3f, 0.55f),
             .size = {rnd(12, 18), 4},
             .colour = {0x78f03cbe, 0x00dc1e78}});
    }
    // Held back by at least 0.1 seconds, so that the smoke does not cover the first flash. It
    // drifts mostly to the right.
    for (int i = 0; i < 4; ++i)
        add({.at = {x, y, z},
             .speed = {rnd(-1, 15), rnd(-7, 3), rnd(8, 18)},
             .drag = 0.6f,
             .age = -rnd(0.1f, 0.25f),
             .life = rnd(1.2f, 2),
             .size = {rnd(8, 12), rnd(26, 36)},
             .colour = {0x96462837, 0x007d5f6e},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f)});
}

// What burns where something died. A fire that is near already is fed instead, unless there may be many.
void Effects::igniteGround(float x, float y) {
    // With the list full nothing happens at all: no near fire is fed and no scorch is left.
    if (fires_.size() >= kMostFires) return;
    // Filled by position, so a change in the order of the fields of Fire would shift these values
    // without an error.
    const Fire fresh{x + rnd(-2, 2), y + rnd(-2, 2), 0, rnd(9, 14), rnd(0.55f, 0.72f), 0, 0.6f};
    Fire* near = nullptr;
    // In Cinematic the search is left out and each death gets its own fire. Otherwise a fire
    // within 48 pixels that still smokes enough is fed; if several fit, the last in the list is
    // taken.
    if (level != Cinematic)
        for (Fire& fire : fires_)
            if (fire.smoke > 0.3f && std::hypot(fire.x - fresh.x, fire.y - fresh.y) <= 48) near = &fire;
    // The pointer leads into fires_, so it may only be used while nothing is added: push_back can
    // move the fires.
    if (near) {
        // Life counts from the start of a fire, hence the age is added. A fire aged 8 of 10, fed
        // by one of 10, now lasts to 14; one aged 1 of 12 stays at 12, as feeding never shortens
        // it.
        near->life = std::max(near->life, near->age + 0.6f * fresh.life);
        near->strength = std::max(near->strength, fresh.strength);
        near->smoke = fresh.smoke;
    } else {
        fires_.push_back(fresh);
    }
    // Laid at the place of the death itself, whether a new fire began or an old one was fed some
    // way off.
    addScorch(x, y, 30, 45, ScorchKind::FireScorch, 1);
}

} // namespace vyr::render
