// Stand-ins for parts of the battlefield's picture that are still to come.
#include "formats/data/r16_file.h"
#include "render/battlefield/cursors.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/scene_light.h"
#include "render/battlefield/scene_lights.h"
#include "render/battlefield/terrain_layer.h"
#include "render/battlefield/ui_images.h"
#include "render/wildlife/wildlife.h"

namespace vyr::render {

// Wildlife
WildlifeSprites::WildlifeSprites(SDL_Renderer* renderer) : renderer_(renderer) {}
void WildlifeSprites::draw(const Wildlife&, const game::World&, const Camera&, int, int, Pass,
                           const std::array<float, 3>&, float) {}

float dropInFade(float progress) {
    return progress < 1 ? 0 : 1;
}

} // namespace vyr::render
