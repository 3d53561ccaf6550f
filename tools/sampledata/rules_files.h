// The files of data/bin: the rules of the sample game as the game reads them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>
#include <vector>

namespace sampledata {

// Numbers of groups (units and buildings count separately); -1 when nothing has the name.
int unitGroup(std::string_view name);
int buildingGroup(std::string_view name);
// What a map writes into a cell to place a unit or building of a group for a side.
int mapCode(std::string_view group, int side);

std::vector<std::uint8_t> templatesFile();
void writeRules(const std::filesystem::path& binFolder);

} // namespace sampledata
