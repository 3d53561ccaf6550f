// How a new building puts itself together: its model in parts, each with its own way of moving into place and
// its share of the build-up's time.
#pragma once

#include "formats/data/model3d.h"

#include <array>
#include <cstdint>
#include <vector>

namespace vyr::render3d {

struct AssemblyPart {
    enum class Motion : std::uint8_t {
        Extrude,   // out of its foot
        Lower,     // from `param` above
        Slide,     // outward, from `param` further in
        Hinge,     // up from lying outward
        Telescope, // out of what it stands on
    };

    formats::Vec3 boxMin{}, boxMax{};
    formats::Vec3 foot{}; // the middle of the box, at its lowest
    float param = 0;
    float direction = 0;           // radians, from the model's middle to the foot
    float start = 0, duration = 0; // of the build-up's 0 to 1
    Motion motion = Motion::Extrude;
};

struct AssemblyPlan {
    std::vector<AssemblyPart> parts{}; // in the order in which they come; none: the building just appears
    std::vector<std::uint16_t> triangleParts{}; // for each triangle of the body
};

AssemblyPlan planAssembly(const formats::Model3D& model);

// The part that holds the point, or the nearest; -1 when there are none.
std::int32_t assemblyPartAt(const AssemblyPlan& plan, formats::Vec3 point);

// What the vertex shader reads of a part. The last byte is never 0.
struct AssemblyAttrs {
    std::array<float, 4> floats{};
    std::array<std::uint8_t, 4> bytes{};
};
AssemblyAttrs assemblyVertexAttrs(const AssemblyPart& part);

} // namespace vyr::render3d
