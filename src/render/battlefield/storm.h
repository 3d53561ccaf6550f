// What happens in the sandstorm over unexplored ground: lightning, gusts at its edge, and the clear ground
// around the player's buildings. Everything follows from the haze clock.
#pragma once

#include "render/battlefield/haze_look.h"

#include <array>
#include <functional>

namespace vyr::formats {
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

// The view's corners in world pixels: top left, top right, bottom right, bottom left.
using ViewQuad = std::array<std::array<float, 2>, 4>;
// Does this cell of the map lie under the storm?
using StormCovers = std::function<bool(int cellX, int cellY)>;

class StormLightning {
public:
    void update(double clockSeconds, const ViewQuad& view, int mapWidth, int mapHeight,
                const StormCovers& covered);
    void apply(HazeLook& look, float scale) const;
};

class StormGusts {
public:
    void update(double clockSeconds, const ViewQuad& view, float windX, float windY, int mapWidth,
                int mapHeight, const StormCovers& covered);
    void apply(HazeLook& look) const;
};

// Returns how many discs it wrote.
int stormClearDiscs(const game::World& world, const formats::Templates& templates, int side,
                    const ViewQuad& view, bool beyondMap, HazeLook& look);

} // namespace vyr::render
