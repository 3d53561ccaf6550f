// Draws 3D models as the battlefield shows them: from the south and above, with light from the west and a
// shadow.
#pragma once

#include "sampledata/art/art.h"
#include "sampledata/writers/glb_writer.h"

#include <vector>

namespace sampledata {

enum class Parts { All, WithoutTurret, TurretOnly };

struct View {
    double facing = 0;      // in 32 steps, clockwise from north
    double cell = 32;       // pixels
    double tallness = 0.85; // how much of a height shows
    Parts parts = Parts::All;
    double cutAbove = 99; // leaves out what is higher, in cells
    double damage = 0;    // 0 to 1
    bool shadow = true;
};

// The frame's place is where the model's origin lies.
Frame renderModel(const std::vector<ModelNode>& nodes, const View& view);

} // namespace sampledata
