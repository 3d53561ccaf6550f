// What lies between the eye and the battlefield in one frame, and how the finished picture is graded. Filled
// in one place; every pass reads it.
#pragma once

#include "render/battlefield/hdr.h"
#include "render3d/core/frame_light.h"

namespace vyr::render3d {

struct Air {
    std::array<float, 3> fogColor{0.5f, 0.42f, 0.33f};
    float fogStart = 0, fogEnd = 1; // world pixels from the eye
    float fogCut = 0;               // the part of the fog that is left out
    // As every lit shader reads them (lighting.glsl)
    Float4 haze{}, drift{}, driftColor{}, drift2{};
    Float4 grade{}, dustColor{}; // of models
    // Of the finished picture
    float bloom = 0, bloomThreshold = 1;
    render::Grade pictureGrade{};
};

} // namespace vyr::render3d
