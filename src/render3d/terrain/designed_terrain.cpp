// What the designed ground of one map is made of, and its colours: those of the map's own tiles.
#include "render3d/terrain/designed_terrain.h"

namespace vyr::render3d {

std::vector<float> DesignedTerrain::tileMeans(const render::TileAtlas*) {
    return {};
}
const TerrainGuide* DesignedTerrain::prepareGuide(const game::World&, const render::TileAtlas*, bool) {
    return nullptr;
}
void DesignedTerrain::build(const game::World&, const Terrain&, const std::vector<float>&) {}
Rgb DesignedTerrain::reimaginedSand(bool) const {
    return {};
}
bool DesignedTerrain::setGroundOcclusion(bool) {
    return false;
}
void DesignedTerrain::update(const game::World&, std::vector<int>*) {}
void DesignedTerrain::buildSpiceTex() {}

} // namespace vyr::render3d
