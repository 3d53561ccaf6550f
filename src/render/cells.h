// The map's cells under places that are told in world pixels.
#pragma once

#include "game/world/world.h"

#include <cmath>

namespace vyr::render {

inline int cellOfPixel(float pixel) {
    return static_cast<int>(std::floor(pixel / 32));
}
inline const game::Cell* cellUnder(const game::World& world, float x, float y) { // null off the map
    return world.cellAt(cellOfPixel(x), cellOfPixel(y));
}

} // namespace vyr::render
