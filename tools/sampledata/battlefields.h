// The maps of skirmishes and of games with several players.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>

namespace sampledata {

struct BattlefieldRow {
    std::string_view name; // of its file
    std::string_view title;
    int players, size;
    unsigned seed;
    double mountains = 1, dunes = 1; // how much of each
};
std::span<const BattlefieldRow> battlefieldRows();
std::string titleOf(const BattlefieldRow& row); // with a note in brackets: "Three Wells (3 players)"

void writeBattlefields(const std::filesystem::path& mapsFolder);

} // namespace sampledata
