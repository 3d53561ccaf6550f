// Wrecks burn and smoke, shot flyers trail fire on their way down, and both end in a blast.
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/emitters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace {

using Colour = CinematicFx::Colour;
using DelayedBlast = CinematicFx::DelayedBlast;
using Part = CinematicFx::Part;

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// A flame that ends in smoke.
Part burning(Part puff) {
    // These settings are common to the flames of lying and of falling wrecks. Both callers set
    // place, speed, life, size and heat on the returned copy.
    puff.drag = 1.5f;
    puff.colour0 = {0.18f, 0.14f, 0.105f};
    puff.colour1 = {0.54f, 0.5f, 0.45f};
    puff.soot = 1;
    puff.fadeOut = 0.5f;
    puff.erode0 = 0.1f;
    puff.erode1 = 0.7f;
    puff.soft = 0.1f;
    return puff;
}

} // namespace

// Runs once a frame over the hulks. One still falling gets only crashTrail; one that has come down
// gets crashImpact a single time and, if it landed, goes on to burn like a wreck that died on the
// ground. How strong the fire is comes from Wrecks::pose, so it dies down together with the model.
void CinematicFx::burnWrecks(const Terrain& terrain, float dt, float room, const Hidden& hidden) {
    // Thins the smoke, in number and in strength: a busy scene goes down to 0.65, and Clean is
    // fixed at 0.45.
    const float k = intensity != Effects::Clean ? 1 - 0.35f * busy : 0.45f;
    // Cinematic lets every wreck smoke. Otherwise the limit shrinks as area grows: with Clean,
    // area 1 allows 3 and area 3 would allow 1, which the floor lifts to 2.
    int mostSmoking = static_cast<int>(Wrecks::kMost);
    if (intensity != Effects::Cinematic)
        mostSmoking = std::max(static_cast<int>(std::lround((intensity == Effects::Clean ? 3.0f : 7.0f) /
                                                            std::clamp(area, 0.35f, 3.0f))),
                               2);

    for (Wrecks::Hulk& hulk : wrecks->hulks) {
        if (!hulk.active || hulk.life <= 0 || hidden(hulk.x, hulk.z)) continue;
        const Wrecks::HulkPose pose = Wrecks::pose(hulk);
        if (hulk.crashing) {
            if (pose.falling) {
                crashTrail(hulk, dt, room);
                continue;
            }
            // The flag makes the blast happen once, in the first frame in which the pose no longer
            // falls.
            if (!hulk.impacted) {
                hulk.impacted = true;
                exempt = false;
                crashImpact(terrain, hulk);
                // This has to come after the call: crashImpact can end in wreckDebris, which
                // leaves exempt false, and the parts added further down in this loop are to have
                // it true.
                exempt = true;
            }
            // A wreck that found no open ground ends with its blast; there is nothing left to
            // burn.
            if (!hulk.landed) continue;
        }

        // Fading and burning out both reduce the fire: half faded and burning at 0.6 gives 0.3.
        const float fire = (1 - pose.fade) * pose.burning, w = static_cast<float>(hulk.weight);
        // Weight 2 makes 18 flames a second at full fire, weight 0 makes 10. The rate grows from
        // zero over the first half second of age.
        fx::emitDue(hulk.fireAcc, std::min(2 * hulk.age, 1.0f) * (4 * w + 10) * dt * fire * room, [&] {
            const float reach = 2.5f * w + 4, scale = 0.85f + 0.2f * w;
            Part flame = burning(puff());
            flame.pos = {hulk.x + rnd(-reach, reach),
                         terrain.height(hulk.x, hulk.z) + pose.lift + rnd(0.45f, 0.8f) * hulk.size,
                         hulk.z + rnd(-reach, reach)};
            flame.vel = {rnd(-4, 4), rnd(14, 26), rnd(-4, 4)};
            flame.life = rnd(0.45f, 0.8f);
            flame.size0 = rnd(3, 4.5f) * scale;
            flame.size1 = rnd(5.5f, 8) * scale;
            flame.spin = rnd(-1.5f, 1.5f);
            flame.lift = 40;
            flame.wind = 0.5f;
            flame.opacity = 0.8f;
            flame.fadeIn = 0.06f;
            const float heat = rnd(0.85f, 1.2f);
            flame.emit = {heat, heat, heat};
            // The heat runs out after 75 to 95 percent of the life, so the rest of the puff is
            // seen as smoke.
            flame.heatTime = flame.life * rnd(0.75f, 0.95f);
            flame.noiseScale = 1.7f;
            add(flame);
        });

        // Counts the visible wrecks that are younger than this one. With a limit of 3, the wreck
        // that has three younger ones stops smoking while its flames go on, so the smoke stays
        // with the latest kills.
        const auto newer = std::ranges::count_if(wrecks->hulks, [&](const Wrecks::Hulk& other) {
            return other.active && other.serial > hulk.serial && !hidden(other.x, other.z);
        });
        if (newer < mostSmoking)
            fx::emitDue(hulk.smokeAcc, std::min(hulk.age, 1.0f) * (0.3f * w + 1) * dt * fire * room * k, [&] {
                const float x = hulk.x + rnd(-3, 3), z = hulk.z + rnd(-3, 3);
                smokePuff(terrain, x, z, 0.85f * hulk.size + pose.lift,
                          (0.65f + 0.35f * fire) * (0.4f + 0.13f * w), 0.45f, 0.85f * k, Smoke::Thin);
            });

        if (!hulk.hasTurret || !hulk.posed) continue;
        const Vec3 turret = hulk.mount + pose.turretOffset;
        if (pose.turretFlying && hulk.age > 0.55f) {
            fx::emitDue(hulk.trailAcc, 26 * dt * room,
                        [&] { trailPuff(turret + Vec3{rnd(-2, 2), rnd(-2, 2), rnd(-2, 2)}, 1.1f, false); });
        } else if (!hulk.dusted) {
            hulk.dusted = true;
            const Colour dust = groundDust(turret.x, turret.z, true) * 0.9f;
            for (int i = 0; i < 3; ++i) {
                const float x = turret.x + rnd(-5, 5), z = turret.z + rnd(-5, 5);
                dustPuff(terrain, x, z, 0.5f, dust, 0.4f);
            }
        }
    }
}

// Leaves fire, smoke and sparks along the path of a falling wreck. It uses the same accumulators
// in the hulk that burnWrecks uses for flames, smoke and the turret trail after landing. Cargo
// gets a smaller fire at about half the rate and neither smoke nor sparks, since its carrier falls
// beside it with its own.
void CinematicFx::crashTrail(Wrecks::Hulk& hulk, float dt, float room) {
    const float scale = hulk.carried ? 0.6f : hulk.airframe ? 1.25f : 0.9f;
    // The altitude is the one Wrecks::update took from the pose, so the update should have run
    // before this in the frame.
    const Vec3 base{hulk.x, hulk.altitude + 0.5f * hulk.size, hulk.z};
    fx::emitDue(hulk.fireAcc, (hulk.carried ? 16.0f : 34.0f) * dt * room, [&] {
        Part fire = burning(puff());
        fire.pos = base + Vec3{rnd(-3, 3) * scale, rnd(-2, 3), rnd(-3, 3) * scale};
        fire.vel = {rnd(-5, 5), rnd(4, 16), rnd(-5, 5)};
        fire.life = rnd(0.4f, 0.75f);
        fire.size0 = rnd(4, 6) * scale;
        fire.size1 = rnd(8, 12) * scale;
        fire.spin = rnd(-1.5f, 1.5f);
        fire.lift = 30;
        fire.wind = 0.4f;
        fire.opacity = 0.85f;
        fire.fadeIn = 0.04f;
        const float heat = rnd(1, 1.5f);
        fire.emit = {heat, heat, heat};
        fire.heatTime = fire.life * rnd(0.75f, 0.95f);
        fire.noiseScale = 1.6f;
        add(fire);
    });
    if (hulk.carried) return;
    fx::emitDue(hulk.smokeAcc, 24 * dt * room, [&] {
        Part smoke = puff();
        smoke.pos = base + Vec3{rnd(-2, 2), rnd(0, 4), rnd(-2, 2)};
        smoke.vel = {rnd(-4, 4), rnd(3, 10), rnd(-4, 4)};
        smoke.life = rnd(2, 3.2f);
        smoke.size0 = rnd(5, 7) * scale;
        smoke.size1 = rnd(20, 30) * scale;
        smoke.spin = rnd(-0.5f, 0.5f);
        smoke.drag = 1.4f;
        smoke.lift = 7;
        smoke.wind = 0.8f;
        smoke.colour0 = {0.1875f, 0.148f, 0.1135f};
        smoke.colour1 = {0.544f, 0.505f, 0.456f};
        smoke.soot = 0.85f;
        smoke.opacity = 0.55f;
        smoke.fadeIn = 0.05f;
        smoke.fadeOut = 0.6f;
        smoke.erode0 = 0.14f;
        smoke.erode1 = 0.68f;
        smoke.noiseScale = 1.15f;
        smoke.soft = 0.15f;
        add(smoke);
    });
    fx::emitDue(hulk.trailAcc, 14 * dt * room, [&] {
        Part spark = plain(Mode::Spark);
        spark.pos = base;
        spark.vel = {rnd(-40, 40), rnd(-20, 50), rnd(-40, 40)};
        spark.life = rnd(0.3f, 0.7f);
        spark.size0 = spark.size1 = rnd(1.1f, 1.8f);
        spark.drag = 1.2f;
        spark.gravity = 320;
        spark.fadeOut = 0.5f;
        spark.emit = Colour{14, 7.5f, 2.6f} * rnd(0.8f, 1.2f);
        spark.streak = 0.045f;
        add(spark);
    });
}

// Everything is centred on hulk.to, the planned end of the fall. The strength depends on what
// fell: cargo of weight 2 gives 0.9 + 0.5 = 1.4, an airframe 2.4, another flyer 1.8.
void CinematicFx::crashImpact(const Terrain& terrain, const Wrecks::Hulk& hulk) {
    const float x = hulk.to.x, z = hulk.to.z;
    const float strength =
        hulk.carried ? 0.9f + 0.25f * static_cast<float>(hulk.weight) : (hulk.airframe ? 2.4f : 1.8f);
    // The flag is set only for the length of the explosion call, and here only if a wreck stays
    // behind. It must be cleared again, or later explosions would inherit it.
    hulkBlast = hulk.landed;
    explosion(terrain, x, z, 0, strength, hulk.onSand, true, false);
    hulkBlast = false;
    scorchMark(terrain, x, z, fireballRadius(0.7f * strength) * rnd(2, 2.4f), 0.7f * strength, hulk.onSand,
               -1);

    const int puffs = static_cast<int>(load() * (hulk.carried ? 4.0f : 8.0f));
    const Colour dust = groundDust(x, z, hulk.onSand) * 0.92f;
    for (int i = 0; i < puffs; ++i) {
        // Each puff has its own sector of the circle and strays over at most 0.7 of it: eight
        // puffs have 45 degrees each and move up to 31.5, so two never share a direction. With no
        // puffs the loop does not run, and the division by zero is never reached.
        const float angle = (static_cast<float>(i) + rnd(0, 0.7f)) * kTurn / static_cast<float>(puffs),
                    way = rnd(10, 22) * (hulk.carried ? 0.7f : 1);
        dustPuff(terrain, x + std::cos(angle) * way, z + std::sin(angle) * way, hulk.carried ? 0.6f : 0.9f,
                 dust, 0.42f);
    }
    if (hulk.carried) return;

    // A second, smaller blast follows only where a wreck lies. The list is capped, and when it is
    // full the blast is simply left out.
    if (hulk.landed && delayedBlasts.size() < kMostBlasts) {
        DelayedBlast& blast = delayedBlasts.emplace_back();
        blast.delay = rnd(0.25f, 0.4f);
        blast.x = x + rnd(-6, 6);
        blast.z = z + rnd(-6, 6);
        blast.height = rnd(6, 10);
        blast.size = rnd(0.45f, 0.65f);
        blast.sand = hulk.onSand;
    }
    // The debris keeps half the mean ground speed of the fall: 40 units in one second give 20 a
    // second. The floor keeps a very short fall from hurling it away.
    const float time = std::max(hulk.fallTime, 0.3f);
    const int more = hulk.airframe ? 2 : 0;
    wreckDebris({x, terrain.height(x, z) + 6, z}, hulk.airframe,
                {0.5f * (hulk.to.x - hulk.from.x) / time, 0, 0.5f * (hulk.to.z - hulk.from.z) / time},
                5 + more, hulk.landed ? 3 + more : 0);
}

// The same sequence for a wreck at its present place: explosion, scorch mark, delayed blasts, then
// debris. The explosion stops growing at 8, which a scale of about 4.8 reaches, while the scorch
// mark goes on growing with the scale.
void CinematicFx::wreckBlast(const Terrain& terrain, const Wrecks::Hulk& hulk, float scale, bool sand) {
    hulkBlast = true;
    explosion(terrain, hulk.x, hulk.z, 0, std::min(1.68f * scale, 8.0f), sand, true, false);
    hulkBlast = false;
    scorchMark(terrain, hulk.x, hulk.z, fireballRadius(scale) * rnd(2, 2.4f), scale, sand, -1);
    // Three blasts for weight 2, else two, fewer if the list fills up. The first comes after 0.16
    // to 0.3 seconds and the second after 0.32 to 0.6, so these keep their order; the third, after
    // 0.48 to 0.9, may overtake the second.
    for (int i = 1; i <= (hulk.weight == 2 ? 3 : 2) && delayedBlasts.size() < kMostBlasts; ++i) {
        DelayedBlast& blast = delayedBlasts.emplace_back();
        blast.delay = static_cast<float>(i) * rnd(0.16f, 0.3f);
        blast.x = hulk.x + rnd(-7, 7);
        blast.z = hulk.z + rnd(-7, 7);
        blast.height = rnd(9, 15);
        blast.size = rnd(0.45f, 0.7f) * (0.8f + 0.2f * static_cast<float>(hulk.weight));
        blast.sand = sand;
    }
    wreckDebris({hulk.x, terrain.height(hulk.x, hulk.z) + 8, hulk.z}, hulk.weight, {}, 3 * hulk.weight + 5,
                2 * hulk.weight + 4);
}

// Chunks fly far and trail smoke; fragments stay near and lie about for a while.
void CinematicFx::wreckDebris(Vec3 origin, int sizeStep, Vec3 velocity, int chunks, int fragments) {
    // What both kinds share: a random direction on the ground with a speed along it, a separate
    // upward speed, and the velocity of the wreck added on top.
    const auto thrown = [&](float slow, float fast, float low, float high) {
        Part piece = plain(Mode::Debris);
        const float way = rnd(0, kTurn), speed = rnd(slow, fast);
        piece.pos = origin;
        piece.vel = velocity + Vec3{std::cos(way) * speed, rnd(low, high), std::sin(way) * speed};
        piece.angle = rnd(0, kTurn);
        piece.gravity = 320;
        return piece;
    };
    // The cast cuts off, so 5 chunks at half load become 2. The number of fragments below does not
    // depend on the load.
    for (int i = static_cast<int>(static_cast<float>(chunks) * load()); i > 0; --i) {
        Part chunk = thrown(45, 135, 150, 250);
        chunk.life = rnd(2.2f, 3.2f);
        chunk.size0 = chunk.size1 = rnd(2.4f, 3.8f) + 0.4f * static_cast<float>(sizeStep);
        chunk.spin = rnd(-10, 10);
        chunk.drag = 0.25f;
        chunk.colour0 = chunk.colour1 = Colour{1.08f, 1, 0.88f} * rnd(0.14f, 0.24f);
        chunk.fadeOut = 0.25f;
        chunk.emit = {7, 2.6f, 0.5f};
        chunk.heatTime = rnd(1.1f, 1.7f);
        chunk.trailStep = 2.6f;
        add(chunk);
    }
    // Holds for the fragments only, not for the chunks above. It ends as false whatever it was
    // before, so a caller that needs it true must set it again, as burnWrecks does.
    exempt = true;
    for (int i = 0; i < fragments; ++i) {
        Part fragment = thrown(28, 80, 70, 150);
        fragment.life = rnd(16, 24);
        fragment.size0 = fragment.size1 = rnd(1.8f, 3.2f);
        fragment.spin = rnd(-8, 8);
        fragment.drag = 0.3f;
        fragment.colour0 = fragment.colour1 = Colour{1.1f, 1, 0.86f} * rnd(0.07f, 0.14f);
        fragment.fadeOut = 0.3f;
        fragment.emit = {3, 1.1f, 0.25f};
        fragment.heatTime = 0.9f;
        add(fragment);
    }
    exempt = false;
}

} // namespace vyr::render3d
