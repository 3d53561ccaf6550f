#include "render3d/terrain/terrain_guide.h"

namespace vyr::render3d {

void TerrainGuide::clear() {
    const int resolution = texelsPerCell;
    *this = {};
    texelsPerCell = resolution;
}

bool TerrainGuide::build(const game::World&, const render::TileAtlas*, const Params&) {
    clear();
    return false;
}

float TerrainGuide::sample(Channel, float, float) const {
    return 0;
}
float TerrainGuide::heightAt(float, float) const {
    return 0;
}

} // namespace vyr::render3d
