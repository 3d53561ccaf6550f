// Makes a building's model stand on the cells of its building: moved in from the sides and, when need be, a
// little smaller.
#pragma once

#include "formats/data/model3d.h"
#include "formats/data/templates.h"
#include "render3d/models/adjust.h"

#include <string>

namespace vyr::render3d {

// A point of the model's file became (x * scale + east, y * scale, z * scale + south).
struct ModelFit {
    float scale = 1, east = 0, south = 0;

    bool moves() const { return scale != 1 || east != 0 || south != 0; }
};

// The ground that the body, turret and house-coloured part cover. False for a model without any.
bool planBounds(const formats::Model3D& model, float& minX, float& minZ, float& maxX, float& maxZ);

void applyFit(formats::Model3D& model, const ModelFit& fit);

struct Placement {
    ModelFit fit{};
    float east = 0, south = 0; // how far the model's middle moved
};
Placement fitToFootprint(formats::Model3D& model, const formats::BuildingTemplate& building,
                         const GltfAdjust& adjust);

// How far the fitted model stands out over its cells, for the makers of packs.
std::string fitReport(const formats::Model3D& model, const formats::BuildingTemplate& building,
                      const std::string& key);

} // namespace vyr::render3d
