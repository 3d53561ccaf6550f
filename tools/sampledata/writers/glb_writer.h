// Writes 3D models as glTF binaries: 32 of a solid's units make a cell, up is y, a nose points to -z.
#pragma once

#include "sampledata/art/solid.h"

#include <cstdint>
#include <string>
#include <vector>

namespace sampledata {

struct ModelNode {
    std::string name;
    int parent = -1;
    Vec at = {}; // from its parent
    Solid shape = {};
    bool toSouth = false; // its up axis points there
};

// `mapped`: with places on a texture as large as a cell, which the file does not bring.
std::vector<std::uint8_t> glbFile(const std::vector<ModelNode>& nodes, bool mapped = false);

} // namespace sampledata
