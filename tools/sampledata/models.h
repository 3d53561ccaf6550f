// A pack of simple 3D models, one for each group of units and buildings.
#pragma once

#include "sampledata/roster.h"
#include "sampledata/writers/glb_writer.h"

#include <filesystem>
#include <string_view>
#include <vector>

namespace sampledata {

// By the unit's group. The steps of a soldier are those of the roster; the column tells deaths apart.
std::vector<ModelNode> unitModel(std::string_view group);
std::vector<ModelNode> soldierModel(std::string_view group, int step, int column);
// `state` is a silo's filling, or which joints a wall has: 1 left, 2 above, 4 right, 8 below.
std::vector<ModelNode> buildingModel(const BuildingRow& row, int state = 0);

void writeModelPack(const std::filesystem::path& packFolder);

} // namespace sampledata
