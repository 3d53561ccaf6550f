// Which pictures and types of a campaign with art of its own still stand for the base game's, so that an art
// pack can be used with it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {
struct R16File;
struct Templates;
} // namespace vyr::formats

namespace vyr::render {

// Owns nothing; the loaded objects must outlive the call.
struct ModArtInput {
    const formats::R16File* frames = nullptr;
    std::string framesPath;
    std::string baseFramesPath;
    const formats::Templates* templates = nullptr;
    std::string templatesPath;
    std::string baseTemplatesPath;
    const formats::R16File* tiles = nullptr;
    std::string tilesetName;
    std::string tilesPath;
    std::string baseTilesPath;
    bool noBaseTiles = false;
    bool ownTileAttributes = false;
};

struct ModArt {
    ModArt() = default;
    ModArt(ModArt&&) = default;
    ModArt& operator=(ModArt&&) = default;

    bool active = false; // the campaign's files differ from the base game's; else all below is empty
    std::vector<std::int32_t> frameMap; // base frame of each campaign frame, -1: its own; empty: all the same
    std::vector<std::int32_t> unitBase; // base type whose art each type may use, -1: its own
    std::vector<std::int32_t> buildingBase;
    std::vector<std::string> unitBaseName;
    std::vector<std::string> unitBaseArt;
    std::vector<std::string> buildingBaseName;
    std::vector<std::string> buildingBaseArt;
    std::string tileset; // the set that tileMap translates; empty: the base one
    std::vector<std::int32_t> tileMap;
    bool ownTileAttributes = false;
    std::int32_t newFrames = 0;
    std::int32_t movedFrames = 0;
    std::int32_t ownUnits = 0;
    std::int32_t ownBuildings = 0;
    std::int32_t newTiles = 0;
    std::string summary;
    std::vector<std::string> notes;

    // Whether the campaign brought that picture itself, or uses it for a type of its own.
    bool ownsFrame(std::int32_t frame) const;
    bool ownsPicture(std::int32_t frame, bool ofBuilding, std::int32_t type) const;
    // The tile number to look up in an art pack, or -1.
    std::int32_t packTile(std::string_view set, std::int32_t tile) const;
};

ModArt analyseModArt(const ModArtInput& input);

} // namespace vyr::render
