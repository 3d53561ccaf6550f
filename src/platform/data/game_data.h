// Everything one game needs of the older game's files, loaded once before it starts and owned by the running
// game. The World, the renderers and the sidebar refer to it, so it must outlive them and not move.
#pragma once

#include "formats/data/fonts.h"
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/r16_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/string_table.h"
#include "formats/data/templates.h"
#include "formats/text/ini_file.h"
#include "game/world/rules.h"
#include "game/world/scenario.h"
#include "platform/data/game_start.h"
#include "render/sprites/mod_art.h"
#include "render/sprites/sprite_cache.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace vyr::platform {

struct GameData {
    GameData() = default;
    GameData(GameData&&) = default;
    GameData& operator=(GameData&&) = default;

    std::string dataDir;
    GameStart start; // the request

    // --- Pictures, texts and fonts -------------------------------------------------------------------------
    formats::R16File tiles;
    std::string tilesetFile;
    formats::R16File sprites;
    std::vector<std::uint8_t> spritesRaw; // the sprite file as it is, when it is as large as a real one
    formats::R16File uiSprites;
    render::HouseColours houseColours{};
    render::ModArt modArt;
    formats::Font font;
    formats::Font colourFont;
    std::array<std::uint32_t, 16> colourFontPalette{};
    bool hasColourFont = false;
    formats::StringTable text; // in the active code page, like the next two
    std::map<std::int32_t, std::string> missionTexts;
    std::array<std::string, 8> sideNames; // empty: the house's name

    // --- Map and mission -----------------------------------------------------------------------------------
    formats::MapFile map;
    formats::MisFile mission;
    game::Scenario scenario;
    bool isMission = false;       // else a skirmish
    std::int32_t side = 0;        // the local player's
    std::int32_t missionSide = 0; // the one the mission was made for
    std::string music;            // track name; empty: any
    std::string modsDataDir;      // the campaign's folder of replacement files; empty: none

    // --- Rules ---------------------------------------------------------------------------------------------
    formats::Templates templates;
    game::TileData tileData{};
    formats::TileAtr tileAtr;
    formats::SpeedTable speed;
    formats::ArmourTable armour;
    formats::Vars vars;
    game::RulesExt rulesExt;
    formats::TechPos techPos;
    bool hasTechPos = false;
    game::BuildingSizes buildingSizes;
    std::vector<game::BuildingEffects> buildingEffects; // empty: none
    std::vector<std::uint8_t> revealMasks;              // empty: circles
};

// Throws with a text for the player when a file is missing or damaged. Any thread.
GameData loadGameData(const std::string& dataDir, const GameStart& start);

// For pictures of a map: the file of a tile set, or of the common one; the file a skirmish map is played
// with; and a tile set's pictures, all in colour.
std::string tilesetPath(const std::string& dataDir, const std::string& tileset);
std::string skirmishTiles(const std::string& dataDir, const std::string& map);
formats::R16File loadTiles(const std::string& path, const std::string& palettePath);

game::Rules rulesOf(const GameData& data);
game::SkirmishSetup skirmishSetupOf(const GameData& data);
const char* houseName(std::int32_t house); // English; "?" for numbers that no house has

// One [Vars] section laid over the rules. Only a mission itself may make spice endless.
void applyMissionVars(const formats::IniPairs& vars, formats::Vars& rules, game::RulesExt& rulesExt,
                      bool fromMission);

// What a mission's script names and does not exist, in words for its maker. The game passes over all of it.
std::vector<std::string> scriptFaults(const formats::MisFile& mission, const formats::Templates& templates);

// A side a mission can be played as.
struct PlayAsOption {
    std::int32_t side = 0;
    std::int32_t house = 0;
    std::int32_t objects = 0; // on the map
    bool own = false;         // the mission was made for it
};
std::vector<PlayAsOption> playAsOptions(const std::string& dataDir, const std::string& map);

} // namespace vyr::platform
