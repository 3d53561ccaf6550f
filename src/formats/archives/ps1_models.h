// The 3D models of the older game's PS1 version, which lie in the disc's
// program file.
#pragma once

#include "formats/archives/ps1_disc.h"
#include "formats/data/model3d.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats::ps1 {

// In the order of the disc, the sixteen pieces of a wall ("wall_f0" and on)
// right after the wall. False, with the reason, when the file is not as it
// should be.
bool loadModels(Disc& disc, std::vector<Model3D>& models, std::string& error);
bool parseModels(std::span<const std::uint8_t> program, std::vector<Model3D>& models, std::string& error);

// The disc's name for the model of a type, by the names of the rules tables;
// empty: it has none.
std::string modelForUnit(std::string_view unitKey);
std::string modelForBuilding(std::string_view houseKey, std::string_view buildingKey);

} // namespace vyr::formats::ps1
