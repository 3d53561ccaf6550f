// What the running game tells the 3D view for one frame, beside what both looks share. Pointers are borrowed
// for the frame; null switches off what needs them.
#pragma once

#include "render/battlefield/battlefield_look.h"

namespace vyr::render {
class Effects;
} // namespace vyr::render

namespace vyr::render3d {

struct Options3D : render::BattlefieldLook {
    bool snapCamera = false;      // it jumps
    float shakeX = 0, shakeY = 0; // world pixels
    const render::Effects* effects = nullptr;
    bool hidePlacementRings = false; // of dust around new buildings
    render::Hdr* grading = nullptr;  // of a picture without `hdr`
    // Of the window's size, 0.25 to 1: the picture, and the largest that is to be expected.
    float renderScale = 1, targetScale = 1;
};

} // namespace vyr::render3d
