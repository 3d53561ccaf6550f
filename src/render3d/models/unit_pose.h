// Which pose of a unit's model stands for the picture that the older game would show of it now.
#pragma once

#include "render3d/models/model_library.h"

namespace vyr::game {
struct Unit;
} // namespace vyr::game

namespace vyr::render3d {

struct UnitPose {
    int anim = -1; // of the model's skeleton; -1: none
    float seconds = 0;
    int mesh = -1; // number of a pose that may have a mesh of its own; -1: none
    // The picture's own place in the animation, which also tells where the model looks.
    bool framed = false;
    float yaw = 0; // degrees
    float shiftX = 0, shiftY = 0;
    float scale = 1, alpha = 1;
};

// `tickPhase`: how far the next tick is, 0 to 1.
UnitPose unitPose(const ModelLibrary& library, const game::Unit& unit, int type, int model, float tickPhase);

} // namespace vyr::render3d
