// One frame of the effects: what the game did becomes particles, what lasts goes on, and all of them move.
#include "game/world/world.h"
#include "render/battlefield/noise.h"
#include "render3d/effects/cinematic_fx.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

using render::smoothstep;
using Kind = render::Effects::FxEvent::Kind;

// Without keeping the order.
template<class T> void removeAt(std::vector<T>& list, std::size_t i) {
    // The last element fills the gap, so a loop that removes at i must look at i again before it
    // moves on. The test avoids assigning an element to itself.
    if (i + 1 != list.size()) list[i] = list.back();
    list.pop_back();
}

} // namespace

// The frame counter, the serial number and the random state are left to run on.
void CinematicFx::reset() {
    parts.clear();
    burners.clear();
    delayedBlasts.clear();
    glows.clear();
    lifeLights.clear();
    sourceAcc.clear();
    lifeAcc.clear();
    lifeEvents.clear();
    tracks.clear();
    shells.clear();
    placed.clear();
    primed = false;
}

// The order matters: the budget is read before anything spawns, wrecks claim their events before
// the rest are shown, emitters run next and motion comes last. The world pointer holds only during
// this call.
void CinematicFx::update(const Effects& effects, const game::World& game, const Terrain& terrain, float dt,
                         const Hidden& hidden) {
    parts.reserve(kMostParts); // emitters add to it while it is walked
    ++frameNo;
    // Must be compared before the clock is advanced to the new tick.
    if (game.ticks < clock_.tick) { // an earlier game was loaded
        placed.clear();
        tracks.clear();
        primed = false;
    }
    frameDt = clock_.advance(game.ticks, dt);
    world = &game;
    const Effects::Budget budget = effects.budget();
    // budgetSpawn(), smokeShare() and capBurners() read these copies, so they have to be set
    // before the first event is shown.
    intensity = budget.level;
    eventLoad = budget.load;
    busy = budget.busy;
    area = budget.area;
    exempt = false;

    taken_.assign(effects.events.size(), 0);
    if (wrecks && wrecks->count > 0) startWrecks(effects, terrain, hidden);
    for (std::size_t i = 0; i < effects.events.size(); ++i)
        if (const Effects::FxEvent& event = effects.events[i]; !taken_[i] && !hidden(event.x, event.y))
            show(event, terrain);
    // Parts of a landing are not thinned, however busy the battle is.
    exempt = true;
    for (const Effects::DropInImpact& drop : effects.landings)
        dropIn(terrain, drop.area.x, drop.area.y, drop.area.x + drop.area.w, drop.area.y + drop.area.h,
               drop.ground, drop.popsUp);
    exempt = false;
    placementRings(game, terrain, hidden);
    // An entry can outlive its shell by some frames, as the sweep runs only every 64th. It drops
    // those not seen for more than 30.
    if (frameNo % 64 == 0) std::erase_if(shells, [&](const auto& s) { return frameNo - s.second.seen > 30; });

    // With no time passed, events are still shown but nothing ages, emits or moves. The calls
    // below divide by the time step and rely on this test.
    if (frameDt > 0) {
        // Read once, before the emitters run, so that all of them slow down by the same factor.
        const float room = load();
        fireDelayedBlasts(terrain, hidden);
        for (std::size_t i = 0; i < glows.size();)
            if ((glows[i].age += frameDt) >= glows[i].life)
                removeAt(glows, i);
            else
                ++i;
        if (glows.size() > kMostBlasts) glows.erase(glows.begin(), glows.end() - kMostBlasts);
        // Has to come before runBurners(), so that a shortened life already counts in this frame.
        capBurners(hidden);
        // Burners and sources scale their own output by smokeShare(), so the budget must not thin
        // their puffs again.
        exempt = true;
        runBurners(terrain, room, hidden);
        runSmokeSources(effects, terrain, room, hidden);
        if (wrecks && wrecks->count > 0) burnWrecks(terrain, frameDt, room, hidden);
        exempt = false;
        vehicleDust(effects, game, terrain, frameDt, hidden);
        move(terrain);
    }
    world = nullptr;
}

// --- What happened -----------------------------------------------------------------------------------------

// The blast of a new wreck stands for the explosion that the game showed there.
void CinematicFx::startWrecks(const Effects& effects, const Terrain& terrain, const Hidden& hidden) {
    for (Wrecks::Hulk& hulk : wrecks->hulks) {
        if (!hulk.active || !hulk.fresh) continue;
        // Cleared before any test of what is in view, so a wreck gets one chance at its blast and
        // does not go off late when it comes into sight.
        hulk.fresh = false;
        float scale = hulk.weight == 0 ? 1 : hulk.weight == 1 ? 2 : 2.6f;
        bool sand = false;
        // A crashing hulk is matched over a wider area and with events at any height, while one on
        // the ground takes only events below 8.
        const float reach = hulk.crashing ? 12 : 3;
        for (std::size_t i = 0; i < effects.events.size(); ++i) {
            const Effects::FxEvent& event = effects.events[i];
            if (taken_[i] || (event.kind != Kind::Blast && event.kind != Kind::GroundFire) ||
                std::abs(event.x - hulk.originX) > reach || std::abs(event.y - hulk.originZ) > reach ||
                (event.height >= 8 && !hulk.crashing))
                continue;
            // The search goes on after a match, so several events at the same spot are all
            // claimed, and the last one decides the sand and, if it is a blast, the scale.
            taken_[i] = 1;
            sand = event.sand;
            if (event.kind == Kind::Blast) scale = std::clamp(event.size, 0.6f, 8.0f);
        }
        if (!hulk.crashing) {
            wreckBlast(terrain, hulk, scale, sand);
        } else if (!hulk.carried && !hidden(hulk.originX, hulk.originZ)) {
            const Vec3 from = hulk.from, way = hulk.to - from;
            // The floor keeps the division below finite. Debris takes 0.8 of the mean speed of the
            // fall: 60 to the side in 1.5 seconds gives 32.
            const float time = std::max(hulk.fallTime, 0.3f);
            // Marks this one explosion and is taken back at once, so that later ones do not count
            // as a hulk's.
            hulkBlast = true;
            explosion(terrain, from.x, from.z, std::max(from.y - terrain.height(from.x, from.z), 0.0f) - 4,
                      hulk.airframe ? 1.1f : 0.8f, false, false, false);
            hulkBlast = false;
            wreckDebris({from.x, from.y + 0.4f * hulk.size, from.z}, 0,
                        {0.8f * way.x / time, -110, 0.8f * way.z / time}, hulk.airframe ? 5 : 3, 0);
        }
    }
}

// The event's y is the z of the 3D world, and its height is measured from the ground. Sizes are
// clamped here for each kind, before they scale anything.
void CinematicFx::show(const Effects::FxEvent& event, const Terrain& terrain) {
    const float x = event.x, z = event.y, h = event.height;
    switch (event.kind) {
    case Kind::Blast:
        // Looks through the units by way of world, which is set only while update() runs.
        onUnit = groundVehicleAt(*world, x, z);
        explosion(terrain, x, z, h, std::clamp(event.size, 0.3f, 8.0f), event.sand, h < 8, true);
        onUnit = false;
        break;
    case Kind::Impact:
        impact(terrain, x, z, h, std::clamp(event.size, 0.5f, 2.0f), event.sand, event.hard);
        break;
    case Kind::GroundFire: addBurner(x, z, 4, 1, rnd(16, 22)); break;
    case Kind::Wreck: collapse(event, terrain); break;
    case Kind::Muzzle: muzzle(terrain, x, z, h, event.extra[0], event.extra[1], event.weaponClass); break;
    case Kind::Tracer: tracer(terrain, x, z, h, event.extra[0], event.extra[1], event.extra[2]); break;
    case Kind::Projectile: followShell(event, terrain); break;
    case Kind::Shell:
        artillery(terrain, x, z, h, std::clamp(event.size, 0.3f, 3.0f), event.sand, event.hard);
        break;
    case Kind::Smoke: {
        // Smaller sizes mean heavier smoke: 0 gives 1, and 0.5 or more gives 0. At 0.2 heavy is
        // 0.6, so the puff has a scale of 1.08 and a soot of 0.49.
        const float heavy = std::clamp(1 - 2 * event.size, 0.0f, 1.0f),
                    chance = intensity == Effects::Clean ? 0.45f : 1 - 0.35f * busy;
        // Thinned here by the same share as smokeShare(), then exempt, so that budgetSpawn()
        // neither drops the puff a second time nor shortens it.
        if (chance < 1 && thinningHash() >= chance) break;
        exempt = true;
        smokePuff(terrain, x, z, h, 0.9f + 0.3f * heavy, 0.25f + 0.4f * heavy, 1, Smoke::Short);
        exempt = false;
        break;
    }
    }
}

// A building falls: one blast, more around it, and a fire that stays.
void CinematicFx::collapse(const Effects::FxEvent& event, const Terrain& terrain) {
    const float size = std::max(event.size, 0.0f);
    if (size > 0) addBurner(event.x, event.y, 8, 0.9f * size + 1.3f, rnd(26, 34));
    explosion(terrain, event.x, event.y, 0, 1.5f * size + 2.5f, event.sand, true, true);
    // Size 0 still gives 3 more blasts, and size 2 gives 9, as long as the list has room.
    for (int i = static_cast<int>(3 * size) + 3; i > 0 && delayedBlasts.size() < kMostBlasts; --i) {
        // The lower bound of 0.3 leaves the middle to the main explosion. At size 2 the others lie
        // 21 to 70 away.
        const float angle = rnd(0, 6.283f), away = rnd(0.3f, 1) * (26 * size + 18);
        DelayedBlast blast{
            .x = event.x + away * std::cos(angle), .z = event.y + away * std::sin(angle), .sand = event.sand};
        blast.delay = rnd(0.15f, 1.3f);
        blast.height = rnd(0, 14);
        blast.size = size + rnd(1.3f, 2.2f);
        delayedBlasts.push_back(blast);
    }
    glows.push_back({event.x, event.y, 30, 130 + 90 * size, {1.6f, 0.76f, 0.28f}, 0, 1.6f});
}

// Compares the shell's place with the one stored under its id and draws what lies between: a trail
// of puffs for a rocket, a short streak for cannon and artillery. Other classes are only tracked.
void CinematicFx::followShell(const Effects::FxEvent& event, const Terrain& terrain) {
    constexpr float kJump = 64;
    const Vec3 at{event.x, terrain.height(event.x, event.y) + event.height, event.y};
    const auto [known, fresh] = shells.try_emplace(event.id, Shell{at, 0, frameNo});
    Shell& shell = known->second;
    const Vec3 way = at - shell.pos;
    const float flown = formats::length(way);
    // A first sighting has no way behind it, and a leap of more than 64 is taken for a new flight,
    // so no trail is drawn across the gap.
    if (fresh || flown > kJump) {
        shell = {at, 0, frameNo};
        return;
    }
    // Refreshed before the test for a stopped clock, so a shell that hangs still during a pause is
    // not swept out by update().
    shell.seen = frameNo;
    // Leaves the stored place alone, so the stretch is made up in a later frame, and guards the
    // divisions by frameDt below.
    if (frameDt <= 0 || flown < 0.01f) return;
    Part head;
    head.pos = at;
    head.fadeOut = 1;
    if (event.weaponClass == render::WeaponClass::Rocket) {
        shell.acc += flown;
        // One puff for every 4 travelled, with the rest carried over. If acc was 3 and the shell
        // flew 10, 13 gives 3 puffs at one third, two thirds and the end, and leaves 1. What
        // exceeds 12 puffs waits for the next frame.
        const int puffs = std::min(static_cast<int>(shell.acc / 4), 12);
        for (int i = 1; i <= puffs; ++i)
            trailPuff(shell.pos + way * (static_cast<float>(i) / static_cast<float>(puffs)), 1, true);
        shell.acc -= 4 * static_cast<float>(puffs);
        head.mode = Mode::Flash;
        head.life = 0.05f;
        head.size0 = head.size1 = 12;
        head.emit = {12, 6.5f, 2.4f};
        add(head);
    } else if (event.weaponClass == render::WeaponClass::Cannon ||
               event.weaponClass == render::WeaponClass::Artillery) {
        head.mode = Mode::Spark;
        head.vel = way * (1 / frameDt);
        head.life = 0.06f;
        head.size0 = head.size1 = event.weaponClass == render::WeaponClass::Cannon ? 1.8f : 2.2f;
        head.emit = {14, 9, 4};
        // Divided by the speed, so that streak times speed is a length of at most 16. Flying 5 in
        // 0.02 seconds gives 12.5 / 250 = 0.05.
        head.streak = std::min(2.5f * flown, 16.0f) / std::max(flown / frameDt, 1.0f);
        // Keeps move() from passing the spark to land().
        head.stuck = true;
        add(head);
    }
    shell.pos = at;
}

// --- What lasts --------------------------------------------------------------------------------------------

void CinematicFx::fireDelayedBlasts(const Terrain& terrain, const Hidden& hidden) {
    for (std::size_t i = 0; i < delayedBlasts.size();) {
        if ((delayedBlasts[i].delay -= frameDt) > 0) {
            ++i;
            continue;
        }
        // Copied, since removeAt() puts another blast into this slot. One that falls due out of
        // view is dropped, not put off.
        const DelayedBlast blast = delayedBlasts[i];
        removeAt(delayedBlasts, i);
        if (!hidden(blast.x, blast.z))
            explosion(terrain, blast.x, blast.z, blast.height, blast.size, blast.sand, blast.height < 8,
                      false);
    }
}

// Of many fires in view only the youngest burn on as long as they would.
void CinematicFx::capBurners(const Hidden& hidden) {
    if (intensity == Effects::Cinematic) return;
    // A larger area in view lowers the number: 7 over an area of 2 is 3.5, rounded to 4. At least
    // 2 fires are spared.
    const float wanted = (intensity == Effects::Clean ? 3.0f : 7.0f) / std::clamp(area, 0.35f, 3.0f);
    const auto most = static_cast<std::size_t>(std::max(std::lround(wanted), 2L));
    order_.clear();
    for (std::size_t i = 0; i < burners.size(); ++i)
        if (!hidden(burners[i].x, burners[i].z)) order_.push_back(i);
    if (order_.size() <= most) return;
    std::ranges::sort(order_, {}, [&](std::size_t i) { return burners[i].age; });
    for (std::size_t i = most; i < order_.size(); ++i) {
        Burner& burner = burners[order_[i]];
        // This runs each frame, but min keeps the end set the first time, so the 4 seconds really
        // run out.
        burner.life = std::min(burner.life, burner.age + 4);
    }
}

void CinematicFx::runBurners(const Terrain& terrain, float room, const Hidden& hidden) {
    const float less = smokeShare();
    for (std::size_t i = 0; i < burners.size();) {
        Burner& burner = burners[i];
        if ((burner.age += frameDt) >= burner.life) {
            removeAt(burners, i);
            continue;
        }
        ++i;
        // Comes after the ageing, so a fire out of view burns down all the same but saves up no
        // puffs to release later.
        if (hidden(burner.x, burner.z)) continue;
        const float fade = 1 - smoothstep(burner.age / burner.life), s = burner.strength;
        // The fraction left in acc carries over to the next frame. At strength 1 a new fire gives
        // about 2.6 puffs a second before room and less, and fewer as fade falls to 0.
        for (burner.acc += (s + 1.6f) * frameDt * fade * room * less; burner.acc >= 1; --burner.acc) {
            const float x = burner.x + rnd(-6, 6) * s, z = burner.z + rnd(-6, 6) * s;
            smokePuff(terrain, x, z, burner.height, s * (0.6f + 0.4f * fade), 0.95f, 1.25f * less,
                      Smoke::Dusty);
        }
    }
}

void CinematicFx::runSmokeSources(const Effects& effects, const Terrain& terrain, float room,
                                  const Hidden& hidden) {
    constexpr float kApart = 48;
    const bool all = intensity == Effects::Cinematic;
    const float less = smokeShare();
    effects.smokeSources(sources_);
    // Strongest first, so that of sources closer than 48 the strongest smokes and the others stay
    // silent.
    if (!all) std::ranges::stable_sort(sources_, std::ranges::greater(), &Effects::SmokeSource::strength);
    std::size_t used = 0; // those that smoke come first, as the sources that follow need only them
    // A copy, as the list is overwritten from the front while it is walked. The write index cannot
    // overtake the read index, so no unread source is lost.
    for (const Effects::SmokeSource source : sources_) {
        if (hidden(source.x, source.z)) continue;
        if (!all) {
            const auto last = sources_.begin() + static_cast<std::ptrdiff_t>(used);
            if (std::any_of(sources_.begin(), last, [&](const Effects::SmokeSource& other) {
                    return std::hypot(other.x - source.x, other.z - source.z) < kApart;
                }))
                continue;
            sources_[used++] = source;
        }
        float& acc = sourceAcc[source.id];
        for (acc += source.strength * 2.6f * frameDt * room * less; acc >= 1; --acc)
            smokePuff(terrain, source.x, source.z, source.height + 4, 0.5f * source.strength + 0.6f, 1,
                      1.2f * less, Smoke::Oily);
    }
    // Dropping the whole map costs each source no more than the fraction of a puff it had saved.
    if (sourceAcc.size() > 512) sourceAcc.clear();
}

// --- Motion ------------------------------------------------------------------------------------------------

void CinematicFx::move(const Terrain& terrain) {
    const std::size_t before = parts.size(); // what is added meanwhile moves from the next frame on
    // Both bounds are needed: the first leaves out new parts, the second holds when removals have
    // shrunk the pool.
    for (std::size_t i = 0; i < std::min(before, parts.size());) {
        Part& part = parts[i];
        part.age += frameDt;
        if (part.age >= part.life || (part.cutoff > 0 && part.age >= part.cutoff)) {
            removeAt(parts, i);
            continue;
        }
        ++i;
        // A part with a negative age waits for its start: its age runs, but it stays in place.
        if (part.age < 0 || part.mode == Mode::Scorch || part.mode == Mode::Ring ||
            (part.mode == Mode::Spark && part.stuck && part.sticky))
            continue;

        const bool puffs = part.mode == Mode::Puff;
        const float under = puffs ? terrain.height(part.pos.x, part.pos.z) : 0;
        float share = part.wind; // it blows harder higher up
        // Sooty puffs feel 0.35 of their wind at the ground, 1.35 at a height of 45 and at most
        // 2.4, from about 92 up.
        if (puffs && part.soot > 0) share *= std::clamp((part.pos.y - under) / 45 + 0.35f, 0.35f, 2.4f);
        const Vec3 air = wind * share, old = part.pos;
        // Drag acts on the speed relative to the air, so a part ends up drifting with the wind
        // instead of stopping. The exponential stays stable in long frames.
        part.vel = (part.vel - air) * std::exp(-part.drag * frameDt) + air;
        part.vel.y += (part.lift - part.gravity) * frameDt;
        part.pos = part.pos + part.vel * frameDt;
        part.angle += part.spin * frameDt;
        if (puffs) part.pos.y = std::max(part.pos.y, under - 4);
        if (part.mode == Mode::Debris || (part.mode == Mode::Spark && !part.stuck)) land(part, old, terrain);
    }
}

// May add puffs, for which the pool has room without moving.
void CinematicFx::land(Part& part, Vec3 before, const Terrain& terrain) {
    if (const float ground = terrain.height(part.pos.x, part.pos.z) + 1; part.pos.y < ground) {
        part.pos.y = ground;
        if (part.sticky) {
            part.stuck = true;
            part.vel = {};
        } else if (!part.bounced && part.vel.y < -20) {
            part.vel = {0.35f * part.vel.x, -0.28f * part.vel.y, 0.35f * part.vel.z};
            part.spin *= 0.4f;
            part.bounced = true;
        } else {
            part.vel = {};
            // With trailStep at 0 the test below ends the trail of a part that has come to rest.
            part.spin = part.trailStep = 0;
        }
    }
    if (part.trailStep <= 0 || part.age >= 1.2f) return;
    part.trailRun += formats::length(part.pos - before);
    const float steps = std::floor(part.trailRun / part.trailStep);
    // Takes off all steps, though at most 3 puffs follow: a run of 23 with a step of 5 makes 4
    // steps, leaves 3 and skips one puff.
    part.trailRun -= steps * part.trailStep;
    // Copied before the loop, as in a full pool add() may put the new puff into the very slot that
    // part refers to.
    const Vec3 at = part.pos;
    const float size = 0.3f * part.size0;
    for (int i = std::min(static_cast<int>(steps), 3); i > 0; --i) trailPuff(at, size, false);
}

} // namespace vyr::render3d
