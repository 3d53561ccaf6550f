// Wheels that are parts of a model's skeleton: they turn about their own axles as the vehicle drives.
#pragma once

#include "formats/data/model3d.h"
#include "render3d/models/running_gear.h"

#include <string_view>
#include <vector>

namespace vyr::render3d {

struct WheelNode {
    std::size_t node = 0;
    float radius = 0;                                                                 // model units
    formats::Mat4 rest = formats::Mat4::identity(), back = formats::Mat4::identity(); // x is the axle
};

// By its name.
bool isWheelNode(std::string_view name);
// Needs the vertices of the model. Adds where they touch the ground to `contacts`.
std::vector<WheelNode> findWheelNodes(const formats::Model3D& model, std::vector<DriveContact>& contacts);
// Appends a matrix for each of the skeleton's nodes. `way`: driven so far; `turned`: by the whole vehicle,
// in radians.
void poseWheelNodes(const std::vector<WheelNode>& wheels, std::size_t nodes, float way, float turned,
                    std::vector<float>& palette);

} // namespace vyr::render3d
