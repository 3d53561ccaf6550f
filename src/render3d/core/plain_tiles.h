// The map's plainest ground, from which the land around it and the colours of small things on it are made.
#pragma once

#include "formats/data/vectors.h"
#include "game/world/records.h"

#include <cstdint>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game
namespace vyr::render {
class TileAtlas;
} // namespace vyr::render

namespace vyr::render3d {

using formats::Vec3;
class Terrain;

// Marks of cells whose ground is not the desert's own.
constexpr std::uint32_t kBuiltOver = game::cell::Concrete | game::cell::Wall | game::cell::Building;

struct PlainTiles {
    std::vector<float> tiles; // sixteen of sand, then sixteen of rock
    Vec3 sand, rock;          // mean colours, 0 to 1
};

// Of the tiles that the map has most of, where all around is the same, those with the least contrast.
PlainTiles plainTiles(const game::World& world, const Terrain& terrain, const render::TileAtlas& atlas);

} // namespace vyr::render3d
