// Stand-ins until the readers of these files exist.
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"

#include <stdexcept>

namespace vyr::formats {

// Puts the path in the message, so the caller learns which file was asked for. The attribute lets
// the loaders below end in this call without returning a value.
[[noreturn]] static void unreadable(const std::string& path) {
    throw std::runtime_error("cannot read " + path);
}

// Throws for every path, whether or not a file is there, since nothing is opened.
MapFile loadMap(const std::string& path) {
    unreadable(path);
}
MisFile loadMis(const std::string& path) {
    unreadable(path);
}
Templates loadTemplates(const std::string& path) {
    unreadable(path);
}
std::array<TileDataEntry, 1000> loadTileData(const std::string& path) {
    unreadable(path);
}
std::array<std::uint32_t, 256> loadColours(const std::string& path) {
    unreadable(path);
}
ArmourTable loadArmour(const std::string& path) {
    unreadable(path);
}
SpeedTable loadSpeed(const std::string& path) {
    unreadable(path);
}
TileAtr loadTileAtr(const std::string& path) {
    unreadable(path);
}
// Throws instead of returning the first values of Vars, so defaults cannot pass for values read
// from a file.
Vars loadVars(const std::string& path) {
    unreadable(path);
}
TechPos loadTechPos(const std::string& path) {
    unreadable(path);
}

} // namespace vyr::formats
