// Asks the sprite workers for what the battlefield will show next.
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "switches/switches.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::render {

// Hands over the first frame of each picture series as the borders between groups. A switch value
// that begins with 0 leaves the groups unset; negative frames are left out.
void MapRenderer::enableArtPrefetch() {
    const char* async = switchValue("VYR_SPRITE_ASYNC");
    if (async && *async == '0') return;
    std::vector<std::int32_t> first;
    for (const std::vector<std::int32_t>* art :
         {&templates_.unitArtFrames, &templates_.buildingArtFrames, &templates_.bulletArtFrames,
          &templates_.explosionArtFrames, &templates_.buildUpArtFrames, &templates_.animationArtFrames})
        std::ranges::copy_if(*art, std::back_inserter(first), [](std::int32_t frame) { return frame >= 0; });
    // An icon is a group of its own: a neighbour must never stand in for it.
    for (int type = 0; type <= templates_.unitCount(); ++type)
        first.push_back(templates_.unitIconFrame + type);
    // Runs up to and including the count, as for the units above, so a border also follows the
    // last icon: three types give starts at 0, 1, 2 and 3.
    for (int type = 0; type <= templates_.buildingCount(); ++type)
        first.push_back(templates_.buildingIconFrame + type);
    // The starts are handed over in the order of collection, neither sorted nor rid of duplicates.
    sprites_.setPrefetchGroups(std::move(first));
}

// The view is left, top, right and bottom in world pixels; null asks for the whole world.
void MapRenderer::prefetchArt(const game::World& world, const float* view) {
    constexpr float kMargin = 96;
    // How many frames to either side an object will soon show: what turns moves by one, an explosion runs on.
    constexpr int kSame = 0, kTurns = 1, kRuns = 2;
    // Unlike nearView this ignores a unit's height, and the margin has to absorb the difference.
    const auto seen = [&](const auto& object) {
        if (!view) return true;
        const auto x = static_cast<float>(object.x >> 16), y = static_cast<float>(object.y >> 16);
        return x > view[0] - kMargin && y > view[1] - kMargin && x < view[2] + kMargin &&
               y < view[3] + kMargin;
    };
    for (const game::Side& side : world.sides) {
        const int colour = colourSlotOf(world, side.index);
        for (const game::Unit& unit : liveUnits(side)) {
            if (!seen(unit)) continue;
            const formats::UnitTemplate& traits = templates_.unit(unit.type);
            if (const int art = traits.bodyArt; formats::Templates::isUnitArt(art)) {
                // The mask keeps the facing within the 32 entries of the table.
                const int frame = templates_.unitArtFrames[art] + traits.facingFrames[unit.facing & 31];
                // At least one step is requested even if the art reports none, and at most eight.
                const int steps = std::clamp(templates_.unitArtSteps(art), 1, 8);
                // The steps of an animation lie one full set of facings apart: with 32 facings,
                // step 2 begins 64 frames on. Only the step now showing also asks for its
                // neighbours in the turn.
                for (int i = 0; i < steps; ++i)
                    sprites_.prefetch(frame + i * templates_.unitArtFacings(art), colour,
                                      i == unit.animFrame ? kTurns : kSame);
            }
            if (const int art = traits.turretArt; formats::Templates::isUnitArt(art))
                sprites_.prefetch(templates_.unitArtFrames[art] + traits.facingFrames[unit.turretFacing & 31],
                                  colour, kTurns);
        }
        for (const game::Building& building : liveBuildings(side)) {
            if (!seen(building)) continue;
            const formats::BuildingTemplate& traits = templates_.building(building.type);
            // One frame on with one to either side covers the first three frames of the building.
            if (formats::Templates::isBuildingArt(traits.imageArt))
                sprites_.prefetch(templates_.buildingArtFrames[traits.imageArt] + 1, colour, kTurns);
            if (formats::Templates::isBuildingArt(traits.art))
                sprites_.prefetch(templates_.buildingArtFrames[traits.art] +
                                      traits.turretFrames[building.turretFacing & 31] + 1,
                                  colour, kTurns);
        }
        for (const game::Explosion& explosion : liveExplosions(side)) {
            // The type is used as an index directly, so it is checked against the table before
            // anything else.
            if (explosion.type >= templates_.explosionArtFrames.size() || !seen(explosion)) continue;
            constexpr std::uint32_t kHouseColours = 0x8;
            // Two frames ahead with two to either side spans the current frame and the next four:
            // at frame 3 that is 3 to 7. Without the flag, -1 stands in place of a side's colour.
            sprites_.prefetch(templates_.explosionArtFrames[explosion.type] + explosion.frame + 2,
                              explosion.flags & kHouseColours ? colour : -1, kRuns);
        }
    }
}

} // namespace vyr::render
