// Stand-ins for parts of the battlefield's picture that are still to come.
#include "formats/data/r16_file.h"
#include "render/battlefield/cursors.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/scene_light.h"
#include "render/battlefield/scene_lights.h"
#include "render/battlefield/terrain_layer.h"
#include "render/battlefield/ui_images.h"

namespace vyr::render {

float dropInFade(float progress) {
    return progress < 1 ? 0 : 1;
}

} // namespace vyr::render
