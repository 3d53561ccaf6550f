// The older game shows nearly everything that happens as an explosion: blasts, but also smoke, flames, dust
// and the signs of worms. New ones are handed to whatever draws their kind; all that last give light.
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/missile_flight.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

// The reach is taken along each axis, so it is a square and not a circle: a point 50 to the right
// and 50 down is near, though about 71 away. Exactly 56 on either axis is no longer near.
constexpr float kCrowd = 56; // pixels

// Whether one is near already; if not, this one is noted.
bool nearOther(std::vector<SDL_FPoint>& points, float x, float y) {
    if (std::ranges::any_of(points, [&](const SDL_FPoint& p) {
            return std::abs(p.x - x) < kCrowd && std::abs(p.y - y) < kCrowd;
        }))
        return true;
    // Only a point without a neighbour is kept, so a chain cannot creep outwards. With x at 0, 50
    // and 100 in one row, 50 is near 0 and is not kept, so 100 counts as new.
    points.push_back({x, y});
    return false;
}

// Unlike nearOther this only asks and keeps nothing; with no aims the answer is no.
bool nearAim(const auto& aims, float x, float y) {
    return std::ranges::any_of(
        aims, [&](const auto& aim) { return std::abs(aim.x - x) < 24 && std::abs(aim.y - y) < 24; });
}

// Of a flyer, which drifts on, or of what it carried.
bool isInTheAir(const game::World& world, const game::Explosion& explosion) {
    // Positions carry 16 bits of fraction: 5 << 15 is 163840, and 163840 / 65536 is 2.5.
    constexpr int kNear = 5 << 15; // 2.5 pixels
    using namespace game::unit;
    if (explosion.flags & game::explosion::MovesOnce) return true;
    // Cargo is a dead unit of the same side with Carried set and Airborne clear. Only x and y are
    // compared, so its height does not matter.
    for (const game::Unit& unit : liveUnits(world.sides[explosion.side]))
        if (unit.inUse && unit.state == game::UnitState::Dead &&
            (unit.flags & (Carried | Airborne)) == Carried && std::abs(unit.x - explosion.x) <= kNear &&
            std::abs(unit.y - explosion.y) <= kNear)
            return true;
    return false;
}

} // namespace

// How far its animation has come, from 0.
float Effects::progressOf(const game::Explosion& explosion) const {
    const auto& counts = templates_.explosionFrameCounts;
    // At least one frame is assumed, as the count is divided by. A type past the end of the table
    // counts as 8 frames long, so its frame 3 gives 0.375.
    const int frames = explosion.type < counts.size() ? std::max(counts[explosion.type], 1) : 8;
    return fx::clamp01(static_cast<float>(explosion.frame) / static_cast<float>(frames));
}

// Compares each live explosion of one side with what its slot held at the last call. A new one
// goes to showExplosion once, while lightExplosion is called again for as long as it lasts. The
// order matters, since showExplosion sets the done mark that the light depends on.
void Effects::watchExplosions(const Frame& frame, int sideIndex) {
    const game::Side& side = frame.world.sides[static_cast<std::size_t>(sideIndex)];
    auto& all = explosionsSeen_[static_cast<std::size_t>(sideIndex)];
    all.resize(side.explosions.size());
    // A free slot forgets its explosion, so the next one there is new even if it has the same
    // type.
    for (std::size_t slot = 0; slot < all.size(); ++slot)
        if (!side.explosions[slot].inUse) all[slot].key = -1;

    const Area view = frame.view(96, 128);
    for (const game::Explosion& explosion : liveExplosions(side)) {
        // Left before its slot record is touched, so a delayed one still counts as new once the
        // flag is gone.
        if (!explosion.inUse || (explosion.flags & game::explosion::Delayed)) continue;
        SlotSeen& seen = all[explosion.slot];
        // Type 0 gives 1, so no type can match the -1 of a free slot.
        const auto key = static_cast<std::int32_t>(explosion.type) + 1;
        // A frame that runs backwards tells of a slot used again between two calls: the same type
        // at frame 2 after frame 6 is another explosion.
        const bool fresh = seen.key != key || explosion.frame < seen.counter;
        // Kept up before the tests of sight below. One that began out of view is therefore not new
        // when it scrolls in, and gets its light but not a late burst.
        seen.key = key;
        seen.counter = explosion.frame;
        if (fresh) seen.done = false;
        if (explosion.type >= exClasses_.size()) continue;

        const ExClass kind = exClasses_[explosion.type];
        const float x = static_cast<float>(explosion.x) / 65536;
        float y = static_cast<float>(explosion.y) / 65536, z = static_cast<float>(explosion.z) / 65536;
        if (kind == ExClass::Dhm && viewTilt) followMissile(frame.world, sideIndex, x, y, z);
        // This stands before the test of the view, so deaths beyond its edge are noted too, but
        // not hidden ones.
        if (kind == ExClass::White && hulksOn && fresh && z < 8 &&
            !(explosion.flags & game::explosion::MovesOnce) && !frame.hidden(x, y))
            deathPoints_.push_back({x, y});
        if (!view.has(x, y) || frame.hidden(x, y)) continue;

        if (kind == ExClass::HarvestDust) {
            // A new one gets its dust at once. Later the chance grows with the time passed, about
            // ten puffs a second: a step of 0.02 seconds gives 0.2.
            if (fresh || (frame.seconds > 0 && rnd() < 10 * frame.seconds))
                spawnHarvestDust(frame, x, y, harvestDirections_[explosion.type], fresh);
            continue;
        }
        const Wreck* wreck = nullptr; // that it belongs to
        if (kind == ExClass::Blast) {
            // Only wrecks still alive count, each with its box widened by 20 pixels on all sides.
            // Where boxes overlap, the first in the list is taken.
            const auto found = std::ranges::find_if(wrecks_, [&](const Wreck& w) {
                return w.alive && x >= w.x0 - 20 && x <= w.x1 + 20 && y >= w.y0 - 20 && y <= w.y1 + 20;
            });
            if (found != wrecks_.end()) wreck = &*found;
        }
        if (fresh && kind != ExClass::None) showExplosion(frame, explosion, seen, x, y, z, kind, wreck);
        if (!seen.done && !(explosion.flags & game::explosion::Hidden))
            lightExplosion(explosion, sideIndex, frame.world, kind, wreck != nullptr);
    }
}

// Sends a new explosion to its recipe. When something else takes it over, seen.done stays set,
// which also keeps its light off in later calls.
void Effects::showExplosion(const Frame& frame, const game::Explosion& explosion, SlotSeen& seen, float x,
                            float y, float z, ExClass kind, const Wreck* wreck) {
    // Where a blob of a bloom comes down
    seen.done = spiceWeapon_ >= 0 && nearAim(spiceAims_, x, y) &&
                static_cast<int>(explosion.type) == templates_.weapon(spiceWeapon_).hitExplosion;
    if (seen.done) return spawnSpiceSplash(frame, x, y);
    switch (kind) {
    case ExClass::Flame:
        seen.done = feedBurn(frame, x, y - z, true);
        if (seen.done) return;
        break;
    case ExClass::Smoke3:
        seen.done = feedBurn(frame, x, y - z, false);
        // Both branches are of type void, which is what lets the return stand in one line.
        return seen.done ? void() : spawnDamageSmoke(frame, x, y, z);
    case ExClass::Worm: return spawnWormStrike(frame, x, y);
    case ExClass::WormDust: return spawnWormDust(frame, x, y);
    case ExClass::WormSign: return spawnWormSign(frame, x, y);
    case ExClass::SpiceBloom: return spawnBloomGrow(frame, x, y + 16);
    case ExClass::Ref: return spawnRefineryVent(frame, x, y);
    default: break;
    }

    // Only in the first frame can an explosion be found half over. One at 0.5 of its animation
    // gets 0.3 here, by which spawnExplosion ages its particles.
    Blast blast{.late = frame.first ? 0.6f * progressOf(explosion) : 0,
                .house = colourSlotOf(frame.world, static_cast<int>(explosion.side)),
                .size = exScales_[explosion.type]};
    if (kind == ExClass::Gun155 && nearAim(grenadeAims_, x, y)) blast.size *= 0.6f;
    if (wreck) { // the wreck has its own end; this only shakes it once more
        // Asked before the wreck's state is looked at, so the place is noted either way. Near
        // another, a quiet wreck is always crowded, a louder one in about 60 of 100 cases.
        const bool near = nearOther(blastPoints_, x, y);
        blast.crowded = near && (wreck->quiet || rnd() < 0.6f);
        blast.size = wreck->quiet ? rnd(0.7f, 0.9f) : rnd(0.7f, 1.05f);
        const float dx = rnd(-4, 4), dy = rnd(-4, 4), dz = rnd(0, wreck->quiet ? 4.0f : 10.0f);
        return spawnExplosion(frame, wreck->quiet ? ExClass::Rocket : ExClass::Bang, x + dx, y + dy, z + dz,
                              blast);
    }
    // The 3D look shows how it comes down, so nothing burns on the ground yet.
    if (kind == ExClass::White && wrecks3d && isInTheAir(frame.world, explosion))
        return noteExplosion(frame, kind, x, y, z, blast.size);
    // The first of a cluster is drawn in full and those near it with less; other kinds neither
    // look at these points nor add any.
    if (kind == ExClass::Bang || kind == ExClass::Blast || kind == ExClass::Rocket)
        blast.crowded = nearOther(blastPoints_, x, y);
    spawnExplosion(frame, kind, x, y, z, blast);
}

void Effects::lightExplosion(const game::Explosion& explosion, int side, const game::World& world,
                             ExClass kind, bool inWreck) {
    const float x = static_cast<float>(explosion.x) / 65536,
                y = static_cast<float>(explosion.y - explosion.z) / 65536,
                z = static_cast<float>(explosion.z) / 65536;
    const bool large = kind == ExClass::Bang || kind == ExClass::Blast;
    // One light stands for a cluster of large blasts. nearOther is asked first, so a blast in a
    // wreck takes its place in the list though it adds no light.
    if (large && (nearOther(lightPoints_, x, y) || inWreck)) return;
    // Swings between 0.7 and 1. The slot shifts the phase, so that neighbours do not pulse
    // together.
    const float flicker =
        0.15f * std::sin(31 * static_cast<float>(clock) + static_cast<float>(explosion.slot)) + 0.85f;
    // Falls from 1 to 0.3 over the animation, with 0.65 half way. The kinds below that leave it
    // out shine evenly to their end.
    const float fade = 1 - 0.7f * progressOf(explosion), size = exScales_[explosion.type];
    switch (kind) {
    case ExClass::Bang:
        return addLight(x, y, 115 * size, fx::colourOf(255, 130, 45, flicker * 52 * fade), true, z);
    case ExClass::Blast:
        return addLight(x, y, 170 * size, fx::colourOf(255, 130, 45, flicker * 64 * fade), true, z);
    case ExClass::Rocket:
        return addLight(x, y, 66 * size, fx::colourOf(255, 150, 60, flicker * 48 * fade), true, z);
    case ExClass::Flame: return addLight(x, y, 46, fx::colourOf(255, 140, 50, flicker * 60), true, z);
    case ExClass::DevSpark: return addLight(x, y, 30, rgba(120, 255, 150, 90), false, z);
    case ExClass::Deviate:
        return addLight(x, y, 60, fx::faded(gasBody(colourSlotOf(world, side)), flicker * 40), true, z);
    case ExClass::Devastator: return addLight(x, y, 96, fx::colourOf(220, 100, 255, flicker * 110), true, z);
    default: return;
    }
}

} // namespace vyr::render
