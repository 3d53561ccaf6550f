/*
 * Lets flyers that have left the map coast on as ghosts at their last speed. Once a frame, update
 * has watch refresh a track for each unit that is airborne or carried and not hidden. A track left
 * without a refresh belongs to a unit that is gone, and it becomes a ghost if the unit was last
 * seen moving and visible beyond the edge. Both methods tell this by the shared frame number, so
 * it must go up before watch runs.
 */
#include "render3d/core/flyer_ghosts.h"

#include "game/world/world.h"
#include "render/cells.h"
#include "render3d/core/flight.h"
#include "render3d/core/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace vyr::render3d {

namespace {

constexpr std::size_t kMostGhosts = 24;
constexpr std::uint32_t kFirstSlot = 60000; // beyond the slots of any living unit

bool overMap(const game::World& world, float x, float y) {
    return render::cellUnder(world, x, y) != nullptr;
}

} // namespace

void FlyerGhosts::update(const game::World& world, float seconds, const Fade& fade) {
    // After a change of world or a step back in time, the old tracks would all look like departed
    // flyers and turn into false ghosts.
    if (world_ != &world || world.ticks < tick_ || !fade) {
        tracks_.clear();
        ghosts.clear();
    }
    world_ = &world;
    tick_ = world.ticks;
    if (!fade) return;
    seconds = std::clamp(seconds, 0.0f, 0.1f);
    ++frame_;
    watch(world, seconds, fade);

    std::erase_if(tracks_, [&](const auto& entry) {
        const Track& track = entry.second;
        if (track.frame == frame_) return false;
        // One that was destroyed has no health left.
        if (track.frame + 1 == frame_ && track.fade > 0 && track.moving &&
            std::hypot(track.vx, track.vy) > 4 && track.unit.health >= 1 && ghosts.size() < kMostGhosts) {
            Ghost& ghost = ghosts.emplace_back();
            ghost.unit = track.unit;
            ghost.slot = track.unit.slot;
            // Slots run from 60000 to 60999 and then start over, which leaves the few ghosts alive
            // at once with different ones.
            ghost.unit.slot = kFirstSlot + serial_++ % 1000;
            ghost.unit.flags &= ~kBringsUnit;
            ghost.x = static_cast<float>(track.unit.x) / 65536;
            ghost.y = static_cast<float>(track.unit.y) / 65536;
            ghost.vx = track.vx;
            ghost.vy = track.vy;
            if (isSet("VYR_GHOST_LOG"))
                std::fprintf(stderr, "GHOST born type %u at %.0f,%.0f v %.1f,%.1f alpha %.2f tick %u\n",
                             ghost.unit.type, static_cast<double>(ghost.x), static_cast<double>(ghost.y),
                             static_cast<double>(ghost.vx), static_cast<double>(ghost.vy),
                             static_cast<double>(track.fade), world.ticks);
        }
        return true;
    });
    std::erase_if(ghosts, [&](Ghost& ghost) {
        ghost.x += ghost.vx * seconds;
        ghost.y += ghost.vy * seconds;
        ghost.age += seconds;
        if (overMap(world, ghost.x, ghost.y) || ghost.age > 12 || fade(ghost.x, ghost.y) <= 0) {
            if (isSet("VYR_GHOST_LOG"))
                std::fprintf(stderr, "GHOST gone at %.0f,%.0f age %.2f fade %.2f\n",
                             static_cast<double>(ghost.x), static_cast<double>(ghost.y),
                             static_cast<double>(ghost.age), static_cast<double>(fade(ghost.x, ghost.y)));
            return true;
        }
        // The ghost moves in floats and is written back as 16.16 fixed point, so 10.5 becomes
        // 688128.
        ghost.unit.x = static_cast<game::i32>(std::lround(ghost.x * 65536));
        ghost.unit.y = static_cast<game::i32>(std::lround(ghost.y * 65536));
        return false;
    });
}

void FlyerGhosts::watch(const game::World& world, float seconds, const Fade& fade) {
    for (const game::Side& side : world.sides)
        for (const game::Unit& unit : liveUnits(side)) {
            if (!(unit.flags & (game::unit::Airborne | game::unit::Carried)) ||
                (unit.flags & game::unit::Hidden))
                continue;
            const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
            Track& track = tracks_[FlightSmoother::keyOf(unit)];
            if (track.frame + 1 != frame_ || track.unit.type != unit.type) {
                track = {};
                track.x = x;
                track.y = y;
            }
            // Positions may stand still for several frames between ticks, so the time adds up
            // until the next move: 2 pixels after three frames of 1/60 s make 40 a second, not
            // 120.
            track.still += seconds;
            if ((x != track.x || y != track.y) && track.still > 0) {
                const float vx = (x - track.x) / track.still, vy = (y - track.y) / track.still;
                // The first measured speed is taken whole, later ones by 0.4 of the difference:
                // from 40 towards 50 gives 44.
                track.vx = track.moving ? track.vx + 0.4f * (vx - track.vx) : vx;
                track.vy = track.moving ? track.vy + 0.4f * (vy - track.vy) : vy;
                track.moving = true;
                track.x = x;
                track.y = y;
                track.still = 0;
            }
            track.frame = frame_;
            track.unit = unit;
            // Zero over the map, so a unit that vanishes there leaves no ghost.
            track.fade = overMap(world, x, y) ? 0 : fade(x, y);
        }
}

} // namespace vyr::render3d
