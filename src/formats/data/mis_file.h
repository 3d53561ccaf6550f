// A mission: its eight sides, their computer players, and the mission script.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::formats {

struct MisFile {
    std::array<std::uint8_t, 8> techLevel{};
    std::array<std::int32_t, 8> credits{};
    std::array<std::uint8_t, 8> house{};
    std::array<std::array<std::uint8_t, 8>, 8> alliance{}; // how side i regards side j
    std::vector<std::array<std::uint8_t, 7608>> aiBlocks;
    std::vector<std::array<std::uint8_t, 72>> events;
    std::vector<std::array<std::uint8_t, 28>> conditions;
    std::string tileSet;
    std::string tileAtr;
    std::int32_t timer = -1; // ticks, -1 for none
    bool hasExtension = false;
    std::int32_t extEventCount = 0;
    std::int32_t extConditionCount = 0;
    std::vector<std::array<std::uint8_t, 72>> extEvents;
    std::vector<std::array<std::uint8_t, 28>> extConditions;
};

MisFile parseMis(std::span<const std::uint8_t> bytes);
MisFile loadMis(const std::string& path);

} // namespace vyr::formats
