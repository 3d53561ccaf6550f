// Stand-ins for parts of the battlefield's picture that are still to come.
#include "formats/data/r16_file.h"
#include "render/battlefield/cursors.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/scene_light.h"
#include "render/battlefield/shroud_haze.h"
#include "render/battlefield/storm.h"
#include "render/battlefield/terrain_layer.h"
#include "render/battlefield/ui_images.h"
#include "render/effects/effects.h"
#include "render/wildlife/wildlife.h"

namespace vyr::render {

// Soft shroud, storm and wind
double hazeClockStart() {
    return 0;
}
HazeLook hazeLook(const SceneLight*, double, float, float) {
    return {};
}
void StormLightning::update(double, const ViewQuad&, int, int, const StormCovers&) {}
void StormLightning::apply(HazeLook&, float) const {}
void StormGusts::update(double, const ViewQuad&, float, float, int, int, const StormCovers&) {}
void StormGusts::apply(HazeLook&) const {}
int stormClearDiscs(const game::World&, const formats::Templates&, int, const ViewQuad&, bool, HazeLook&) {
    return 0;
}
ShroudHaze2D::ShroudHaze2D(SDL_Renderer* renderer) : renderer_(renderer) {}
bool ShroudHaze2D::draw(SDL_Texture*, const SDL_FRect&, const SDL_FRect&, const HazeLook&) {
    return false;
}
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
