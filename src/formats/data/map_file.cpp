/*
 * Reads a map: width and height, then two 16-bit numbers for each cell, row by row.
 */
#include "formats/data/map_file.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"

#include <stdexcept>

namespace vyr::formats {

MapFile parseMap(std::span<const std::uint8_t> bytes) {
    ByteReader reader(bytes);
    MapFile map;
    map.width = reader.u16();
    map.height = reader.u16();
    // Checked before the sizes are multiplied, which keeps a map to 512 * 512 = 262144 cells.
    if (map.width < 1 || map.width > 512 || map.height < 1 || map.height > 512)
        throw std::runtime_error("MAP: invalid dimensions");
    const std::size_t count = static_cast<std::size_t>(map.width) * static_cast<std::size_t>(map.height);
    // Four bytes a cell: a map of 64 by 64 takes 16384.
    ByteReader cells(reader.take(count * 4));
    map.cells.resize(count);
    for (MapCell& cell : map.cells) {
        cell.tile = cells.u16();
        cell.special = cells.u16();
    }
    return map;
}

MapFile loadMap(const std::string& path) {
    return parseMap(readFile(path));
}

} // namespace vyr::formats
