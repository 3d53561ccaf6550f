/*
 * Finds the wheels in a model's skeleton by name and measures them from the vertices that hang on
 * them, then builds the matrices that roll them. The search keeps each wheel's rest matrix, its
 * inverse and its radius, which the posing step needs for every new distance. On the way it
 * reports wheels that reach the ground as contacts for the marks.
 */
#include "render3d/models/wheel_nodes.h"

#include "formats/text/text_tools.h"
#include "render3d/models/skinning.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::render3d {

using formats::MeshVertex;

namespace {

constexpr std::size_t kMostNodes = 255;
constexpr float kSmallest = 0.5f; // radius

} // namespace

bool isWheelNode(std::string_view name) {
    return std::ranges::any_of(std::array{"wheel", "sprocket", "idler"}, [&](const char* beginning) {
        return formats::startsWithNoCase(name, beginning);
    });
}

std::vector<WheelNode> findWheelNodes(const formats::Model3D& model, std::vector<DriveContact>& contacts) {
    std::vector<WheelNode> wheels;
    const auto& nodes = model.skeleton.nodes;
    if (std::ranges::none_of(nodes, [](const auto& node) { return isWheelNode(node.name); })) return wheels;
    std::vector<Mat4> rest;
    restWorld(model.skeleton, rest);
    float lowest = 1e30f;
    std::vector<std::vector<Vec3>> hangsOn(std::min(nodes.size(), kMostNodes));
    for (const formats::MeshPart* part : {&model.body, &model.housePart})
        for (const MeshVertex& v : part->vertices) {
            lowest = std::min(lowest, v.position.y);
            // A vertex counts for its first joint alone, and only if that has weight.
            if (v.weights[0] != 0 && v.joints[0] < hangsOn.size()) hangsOn[v.joints[0]].push_back(v.position);
        }
    for (std::size_t i = 0; i < hangsOn.size(); ++i) {
        if (!isWheelNode(nodes[i].name) || hangsOn[i].empty()) continue;
        WheelNode wheel{.node = i, .rest = model.skeleton.rootTransform * rest[i]};
        // Matrices are stored by columns: 12 to 14 hold the position, 0 to 2 the x axis, which is
        // the axle.
        const Vec3 middle{wheel.rest[12], wheel.rest[13], wheel.rest[14]};
        Vec3 axle{wheel.rest[0], wheel.rest[1], wheel.rest[2]};
        const float length = formats::length(axle);
        if (!(length > 1e-6f) || !mat4Inverse(wheel.rest, wheel.back)) continue;
        axle = axle * (1 / length);
        float from = 1e30f, to = -1e30f;
        for (const Vec3& at : hangsOn[i]) {
            // With an axle of length 1 the cross product's length is the distance from the axle's
            // line; an offset along the axle adds nothing.
            wheel.radius = std::max(wheel.radius, formats::length(formats::cross(at - middle, axle)));
            from = std::min(from, at.x);
            to = std::max(to, at.x);
        }
        // Also keeps the radius away from 0, since posing divides by it.
        if (!(wheel.radius >= kSmallest)) continue;
        // The wheel's lowest point may lie 0.3 radii and 0.5 units above the model's: 1.7 for a
        // radius of 4.
        const bool touches = 0.3f * wheel.radius + lowest + 0.5f >= middle.y - wheel.radius;
        // The axle must lie nearly across the vehicle. Wheels that fail here leave no contact but
        // still turn.
        if (std::abs(axle.x) > 0.9f && to > from && touches &&
            !formats::lowerCase(nodes[i].name).contains("drum"))
            contacts.push_back({from, to, middle.z - wheel.radius, middle.z + wheel.radius, false});
        wheels.push_back(wheel);
    }
    return wheels;
}

void poseWheelNodes(const std::vector<WheelNode>& wheels, std::size_t nodes, float way, float turned,
                    std::vector<float>& palette) {
    const std::size_t first = palette.size();
    constexpr Mat4 kRest = Mat4::identity();
    // Nodes that aren't wheels keep the identity and so stay at rest.
    for (std::size_t i = 0; i < nodes; ++i) palette.insert(palette.end(), kRest.m.begin(), kRest.m.end());
    for (const WheelNode& wheel : wheels) {
        // Its side of the vehicle has driven further or less far than the middle.
        const float angle = -(way - turned * wheel.rest[12]) / wheel.radius;
        const float c = std::cos(angle), s = std::sin(angle);
        const Mat4 roll{{1, 0, 0, 0, 0, c, s, 0, 0, -s, c, 0, 0, 0, 0, 1}};
        // Read from the right: into the wheel's own space, round its x axis, and back to its
        // place.
        const Mat4 pose = wheel.rest * roll * wheel.back;
        // Counted from `first`, so matrices already in the palette stay untouched.
        std::ranges::copy(pose.m, palette.begin() + static_cast<std::ptrdiff_t>(first + 16 * wheel.node));
    }
}

} // namespace vyr::render3d
