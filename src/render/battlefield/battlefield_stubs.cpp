// Stand-ins for parts of the battlefield's picture that are still to come.
#include "formats/data/r16_file.h"
#include "render/battlefield/cursors.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/scene_light.h"
#include "render/battlefield/terrain_layer.h"
#include "render/battlefield/ui_images.h"
#include "render/effects/effects.h"
#include "render/wildlife/wildlife.h"

namespace vyr::render {

// Wildlife
WildlifeSprites::WildlifeSprites(SDL_Renderer* renderer) : renderer_(renderer) {}
void WildlifeSprites::draw(const Wildlife&, const game::World&, const Camera&, int, int, Pass,
                           const std::array<float, 3>&, float) {}

// Effects
Effects::Effects(SDL_Renderer* renderer, const formats::Templates& templates)
    : renderer_(renderer), templates_(templates) {}
void Effects::setHouseColours(const HouseColours&) {}
void Effects::reset() {}
void Effects::update(const game::World&, const TileAtlas&, float seconds, const Camera&, int, int, bool) {
    clock += seconds;
}
void Effects::drawGround(const Camera&) {}
void Effects::drawMarks(const Camera&) {}
void Effects::drawAir(const Camera&) {}
void Effects::drawPost(int, int) {}
bool Effects::drawCraters(const game::World&, const TileAtlas&, const Camera&, int, int, int, int, bool) {
    return false;
}
void Effects::buildHaze(std::vector<SDL_Vertex>&, std::vector<int>&, const Project&, float, float,
                        bool) const {}
const Effects::UnitVisual* Effects::unitVisual(int, int) const {
    return nullptr;
}
Effects::HulkLook Effects::hulkLook(const Hulk&, double) const {
    return {};
}
bool Effects::collapseLook(int, int, CollapseLook&, float) const {
    return false;
}

float dropInFade(float progress) {
    return progress < 1 ? 0 : 1;
}

} // namespace vyr::render
