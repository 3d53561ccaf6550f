// Smooth drawing moves the world's objects for the length of a frame. Nothing of that may stay behind.
#include "platform/selftest/mission_world.h"
#include "platform/selftest/selftest.h"
#include "render/battlefield/motion.h"

#include <SDL3/SDL_log.h>

#include <algorithm>

namespace vyr::platform {
namespace {

using game::World;

constexpr int kTicks = 1500;

// Looks at x only, so a unit shifted purely up or down is not counted. The number goes to the log
// and decides nothing. Both worlds must hold the same units in the same slots.
int movedUnits(const World& drawn, const World& reference) {
    int count = 0;
    for (std::size_t side = 0; side < game::kSides; ++side) {
        for (const game::Unit& unit : liveUnits(drawn.sides[side]))
            count += unit.x != reference.sides[side].units[unit.slot].x;
    }
    return count;
}

template<class Record>
bool samePlaces(const std::vector<Record>& a, const std::vector<Record>& b, bool height) {
    // ranges::equal also compares the lengths, so an object that exists in one world only is a
    // difference. Every Record needs a z, even where height is false.
    return std::ranges::equal(a, b, [height](const Record& one, const Record& other) {
        return one.x == other.x && one.y == other.y && (!height || one.z == other.z);
    });
}

bool sameGame(const World& a, const World& b) {
    // Cheap test first; a different seed means the worlds have already parted, even if everything
    // still stands in the same place.
    if (a.seed != b.seed) return false;
    for (std::size_t side = 0; side < game::kSides; ++side) {
        if (!samePlaces(a.sides[side].units, b.sides[side].units, true) ||
            !samePlaces(a.sides[side].bullets, b.sides[side].bullets, false) ||
            !samePlaces(a.sides[side].explosions, b.sides[side].explosions, false)) {
            return false;
        }
    }
    return true;
}

} // namespace

bool runMotionTest(const GameData& data) {
    // Two equal worlds with equal orders. Only drawn is handed to the interpolator, so any
    // difference between them comes from smoothing.
    const std::unique_ptr<World> reference = makeMissionWorld(data, 0), drawn = makeMissionWorld(data, 0);
    orderBattle(*reference);
    orderBattle(*drawn);
    render::MotionInterpolator motion;
    int moved = 0;
    for (int tick = 1; tick <= kTicks; ++tick) {
        // Has to see the world before the tick moves it.
        motion.beforeTick(*drawn);
        reference->tick();
        drawn->tick();
        for (const float alpha : {0.25f, 0.5f, 0.9f}) {
            motion.apply(*drawn, alpha, 1.0f / 180, nullptr);
            // Must stand between apply and restore, while the shifted places are in the world.
            moved += movedUnits(*drawn, *reference);
            motion.restore(*drawn);
            motion.applyDrawn(*drawn);
            motion.restoreDrawn(*drawn);
        }
        if (sameGame(*drawn, *reference)) continue;
        SDL_Log("simtest: motion smoothing CHANGED the simulation at tick %d", tick);
        return false;
    }
    SDL_Log("simtest: motion smoothing: %d ticks bit-identical, %d interpolated unit draws", kTicks, moved);
    return true;
}

} // namespace vyr::platform
