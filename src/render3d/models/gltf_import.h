// Reads glTF models into the model record. Nothing here throws for bad files, and all of it may run on any
// thread.
#pragma once

#include "formats/data/model3d.h"
#include "render3d/models/adjust.h"

#include <string>
#include <vector>

namespace vyr::render3d {

using formats::Model3D;

// False, with the reason, when there is no model in the file.
bool loadGltfModel(const std::string& path, const GltfAdjust& adjust, Model3D& model, std::string& error);

// The nodes' names in the file's order; false when the file cannot be read.
bool loadGltfNodeNames(const std::string& path, std::vector<std::string>& names);

// Where the nodes rest in a file that shows the same skeleton in another pose: 10 numbers for each node, its
// translation, rotation (x, y, z, w) and scale. False, with the reason, when the nodes are not those of
// `names`.
bool loadGltfNodeTrs(const std::string& path, const std::vector<std::string>& names, std::vector<float>& trs,
                     std::string& error);

} // namespace vyr::render3d
