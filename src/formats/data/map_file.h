// A map: the ground tile and the map-object code of every cell.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::formats {

struct MapCell {
    std::uint16_t tile = 0;    // the low 12 bits number the tile
    std::uint16_t special = 0; // what the map places here, 0 for nothing
};

struct MapFile {
    std::int32_t width = 0, height = 0;
    std::vector<MapCell> cells; // row by row
};

MapFile parseMap(std::span<const std::uint8_t> bytes);
MapFile loadMap(const std::string& path);

} // namespace vyr::formats
