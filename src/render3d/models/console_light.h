// The console lit its models differently for each side, and gave each side a colour of its own.
#pragma once

#include "formats/data/model3d.h"

#include <array>

namespace vyr::render3d {

struct ConsoleLight {
    std::array<float, 3> house{}, ambient{};
};
// `colour`: the slot of the side's colour; `house`: that colour, red to blue, 0 to 1.
ConsoleLight consoleLight(const formats::Model3D& model, int colour, std::array<float, 3> house,
                          bool building, bool damaged);

} // namespace vyr::render3d
