// What a game is made from besides the map: the skirmish set-up, and a map read without a world for
// previews and the pages before a game.
#pragma once

#include "game/world/types.h"

#include <array>
#include <vector>

namespace vyr::formats {
struct MapFile;
struct MisFile;
struct Templates;
struct TechPos;
struct TileDataEntry;
} // namespace vyr::formats

namespace vyr::game {

// Flyers waiting outside the map use the cells up to 255.
inline constexpr int kLargestMap = 248;

using TileData = std::array<formats::TileDataEntry, 1000>;

struct SkirmishPlayer {
    i32 house = 0;
    i32 colour = 0;
    i32 team = 0;           // 0 none
    i32 startPosition = -1; // out of range: chosen by the game
    u32 rgb = 0;            // a colour of the player's own, 0 for the preset
};

struct SkirmishSetup {
    const formats::TechPos* techPositions = nullptr; // null: no starting units
    i32 house = 0;
    i32 aiPlayers = 0;
    u8 techLevel = 0;
    i32 credits = 0;
    i32 startingUnits = 0;
    i32 worms = 0;
    i32 difficulty = 1;
    u32 seed = 1;
    i32 colour = 0;
    u8 crates = 0;
    std::vector<SkirmishPlayer> players; // side i is player i
    std::vector<i32> aiTeams;
    u32 mpRules = 0; // MpRule bits
};

struct MapObject {
    i32 kind = 0; // 0 building, 1 unit, 2..6 markers; 3 a player start, 4 a spice bloom
    i32 x = 0, y = 0;
    i32 side = 0;
    i32 house = 0;
    i32 templ = 0;
    i32 zero = 0; // -1 for markers
    u16 raw = 0;
};

struct Scenario {
    i32 width = 0, height = 0;
    std::vector<u16> tiles;
    std::vector<u8> spice; // 0 none, 1 thin, 2 thick
    std::vector<MapObject> objects;
};

Scenario buildScenario(const formats::MapFile& map, const formats::MisFile& mission,
                       const formats::Templates& templates, const TileData& tileData);
// Units and buildings the map places, by side.
std::array<int, kSides> sideObjectCounts(const formats::MapFile& map, const TileData& tileData);

} // namespace vyr::game
