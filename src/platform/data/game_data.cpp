/*
 * Reads the files that one game needs and gathers them in a single GameData, then offers small
 * helpers that turn that data into rules and setup for the game. A Loader lives for one load: it
 * first settles which map, mission and campaign folder apply, and the later steps look their files
 * up through that choice, so their order matters. Lookups report a missing file as an empty path;
 * required() turns that into an exception where the game can't go on, while optional files leave
 * their part of the data empty. Errors from the readers pass through reading(), which adds the
 * file name. The tile set helpers at the end also work without a load, for pictures of maps.
 */
#include "platform/data/game_data.h"

#include "formats/data/files.h"
#include "formats/data/free_memory.h"
#include "formats/data/names.h"
#include "formats/text/folders.h"
#include "formats/text/languages.h"
#include "formats/text/lobby_files.h"
#include "formats/text/mission_ini.h"
#include "formats/text/text_tools.h"
#include "platform/data/data_folder.h"
#include "platform/data/game_text.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <format>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace vyr::platform {

namespace lang = formats::lang;
namespace names = formats::names;
using formats::findFileInFolder;

namespace {

constexpr std::size_t kRawSpritesFrom = 512'000; // bytes; smaller sprite files are not the game's own
constexpr const char* kWinterTileset = "BLOXXMAS";

// Skirmish maps of the older game whose terrain is set by their name, not by their mission file.
struct MapTerrain {
    std::string_view map;
    const char* tileset;
    const char* attributes;
};
// Map names must stay in upper case here, since terrainOf() raises the stem before it compares.
constexpr std::array kMapTerrains{
    MapTerrain{"2PLAY11", "BLOXTREE", "TILEATR1"},     MapTerrain{"2PLAY12", "BLOXBASE", "TILEATR2"},
    MapTerrain{"6PLAY3", "BLOXWAST", "TILEATR4"},      MapTerrain{"2PLAY13", kWinterTileset, "TILEATR7"},
    MapTerrain{"2PLAY14", kWinterTileset, "TILEATR7"}, MapTerrain{"4PLAY8", kWinterTileset, "TILEATR7"},
    MapTerrain{"4PLAY9", kWinterTileset, "TILEATR7"},  MapTerrain{"4PLAY10", kWinterTileset, "TILEATR7"},
    MapTerrain{"6PLAY4", kWinterTileset, "TILEATR7"},  MapTerrain{"6PLAY5", kWinterTileset, "TILEATR7"},
};

// Null for all others.
const MapTerrain* terrainOf(const std::string& stem) {
    // The search ignores the case of the stem: "2play11" becomes "2PLAY11" and gives BLOXTREE with
    // TILEATR1. The pointer leads into the constant table, so it stays valid.
    const auto known = std::ranges::find(kMapTerrains, formats::upperCase(stem), &MapTerrain::map);
    return known == kMapTerrains.end() ? nullptr : &*known;
}

// Its pictures have their colours in a file of their own.
bool isWinter(const std::string& tilesetFile) {
    // Compares the stem, so a bare set name, a file name and a full path all work; loadTiles()
    // passes a path, tilesetPath() a set name.
    return formats::sameNoCase(formats::fileStem(tilesetFile), kWinterTileset);
}

// Passes a found path through unchanged, so it can wrap a lookup in place. The description becomes
// the start of the message, as in "map X.MAP not found".
std::string required(std::string path, const std::string& description) {
    if (path.empty()) throw std::runtime_error(description + " not found");
    return path;
}

// Lets a reader's complaint say which file it is about.
template<class Read> auto reading(const std::string& path, const Read& read) {
    // Catches runtime errors alone; other exceptions, such as running out of memory, go on
    // unchanged.
    try {
        return read(path);
    } catch (const std::runtime_error& error) {
        // Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole path serves as
        // the name.
        const std::string name = path.substr(path.rfind('/') + 1), text = error.what();
        // A message that already holds the name, in whatever case, is thrown on as it is, so the
        // name doesn't appear twice. The bare throw also keeps the exception's own type.
        if (formats::lowerCase(text).contains(formats::lowerCase(name))) throw;
        throw std::runtime_error(name + ": " + text);
    }
}

// loadR16 can also take a layout, so this wrapper gives reading() something to call with the path
// alone.
formats::R16File readPictures(const std::string& path) {
    return formats::loadR16(path);
}

// An empty path counts as an empty file. A path that was found is still read in earnest, so a
// failure there is not hidden.
std::vector<std::uint8_t> readOptional(const std::string& path) {
    return path.empty() ? std::vector<std::uint8_t>{} : formats::readFile(path);
}

// Turns pictures of palette indices into 16-bit ones.
void applyPalette(formats::R16File& file, const std::vector<std::uint8_t>& palette) {
    // 256 colours of three bytes each make 768; the loop below reads that many without further
    // checks.
    if (palette.size() < 768) throw std::runtime_error("bin/Palette.bin: too short");
    std::array<std::uint16_t, 256> colours;
    for (std::size_t i = 0; i < colours.size(); i++) {
        // The shift binds tighter than the mask: the lowest bit goes and the next five stay, so 63
        // becomes 31 and 32 becomes 16.
        const auto five = [&](std::size_t channel) { return palette[i * 3 + channel] >> 1 & 31; };
        // Channel 0 lands in bits 10 to 14, channel 1 in 5 to 9, channel 2 in 0 to 4. The bytes
        // 63, 0, 63 give 31 << 10 | 31, which is 0x7C1F.
        colours[i] = static_cast<std::uint16_t>(five(0) << 10 | five(1) << 5 | five(2));
    }
    for (formats::R16Frame& frame : file.frames) {
        // Empty frames have nothing to convert, and frames that are not 8 bits deep hold no
        // palette indices. As converted frames are marked 16 bits below, a second call would leave
        // them alone.
        if (frame.type == 0 || frame.width == 0 || frame.height == 0 || frame.bits != 8) continue;
        // Each index grows into two bytes, the low one first. A separate buffer is needed because
        // the indices are still being read while the colours are written.
        std::vector<std::uint8_t> pixels(frame.pixels.size() * 2);
        for (std::size_t i = 0; i < frame.pixels.size(); i++) {
            pixels[i * 2] = static_cast<std::uint8_t>(colours[frame.pixels[i]]);
            pixels[i * 2 + 1] = static_cast<std::uint8_t>(colours[frame.pixels[i]] >> 8);
        }
        frame.pixels = std::move(pixels);
        frame.bits = 16;
        frame.palette = -1;
    }
}

// Gives an empty size for a number outside the sprite file and for a frame without a picture, so
// callers may pass numbers straight from the templates, negative ones included.
game::ArtSize artSize(const formats::R16File& sprites, std::int64_t index) {
    if (index < 0 || index >= std::ssize(sprites.frames)) return {};
    const formats::R16Frame& frame = sprites.frames[index];
    if (frame.type == 0 || frame.width == 0 || frame.height == 0) return {};
    return {static_cast<std::uint8_t>(frame.headerByte26), static_cast<std::uint8_t>(frame.headerByte27), 0,
            frame.y};
}

// Lays the sizes of all building pictures out flat, 32 slots for each art. Picture 3 of art 2 is
// at 2 * 32 + 3 = 67 and comes from the sprite first + 1 + 3. States beyond the 32nd are dropped,
// as they would run into the next art's slots; unused slots keep an empty size.
game::BuildingSizes buildingSizesOf(const formats::Templates& templates, const formats::R16File& sprites) {
    constexpr int framesPerArt = 32;
    const auto arts =
        std::min(templates.buildingArtCount(), static_cast<int>(templates.buildingArtFrames.size()));
    game::BuildingSizes sizes;
    sizes.arts.resize(arts);
    sizes.frames.resize(arts * framesPerArt);
    for (int art = 0; art < arts; art++) {
        // Negative means that the art has no pictures. The loop below must check this itself: with
        // -1 its first index would be -1 + 1 + 0 = 0, a valid sprite of something else.
        const std::int64_t first = templates.buildingArtFrames[art];
        sizes.arts[art] = artSize(sprites, first);
        // The base picture comes first, then the pictures of the building itself.
        for (int k = 0; k < std::min(templates.buildingArtStates(art), framesPerArt) && first >= 0; k++)
            sizes.frames[art * framesPerArt + k] = artSize(sprites, first + 1 + k);
    }
    return sizes;
}

// Takes the file as an array of BuildingEffects, byte for byte, so that struct's layout must match
// the file. The division drops an incomplete record at the end.
std::vector<game::BuildingEffects> buildingEffectsOf(const std::vector<std::uint8_t>& file) {
    std::vector<game::BuildingEffects> effects(file.size() / sizeof(game::BuildingEffects));
    if (!effects.empty()) std::memcpy(effects.data(), file.data(), effects.size() * sizeof effects[0]);
    return effects;
}

// One load, step by step. What a mission names is looked for in its campaign's folder of replacement files
// first and then in the data folder; the map and the mission itself may come from a lobby download.
class Loader {
public:
    Loader(const std::string& dir, const GameStart& request)
        : dataDir(dir), stem(formats::fileStem(request.map)) {
        data.dataDir = dir;
        data.start = request;
        data.isMission = !request.skirmish;
    }

    // The order carries dependencies. findMission() sets modsDataDir, which every overlay() lookup
    // needs; loadTerrain() picks the attribute file that loadTables() reads; analyseArt() and
    // buildScenario() need the tables in place; loadRules() needs the mission's ini. Call it once,
    // as it moves the result out.
    GameData load() {
        findMission();
        loadTerrain();
        loadTables();
        // Faults in the script are logged and the load goes on.
        if (data.isMission)
            for (const std::string& fault : scriptFaults(data.mission, data.templates))
                SDL_Log("Mission script: %s", fault.c_str());
        analyseArt();
        loadTexts();
        data.scenario = game::buildScenario(data.map, data.mission, data.templates, data.tileData);
        loadRules();
        chooseSide();
        data.buildingSizes = buildingSizesOf(data.templates, data.sprites);
        // The move must be spelled out: data is a member, which a plain return would copy, and
        // GameData can only be moved.
        return std::move(data);
    }

private:
    GameData data;
    const std::string dataDir;
    const std::string stem;
    std::string baseDir; // data folder of the map and the mission
    formats::MissionIni ini;
    formats::BuiltinMission builtin;
    std::string tileAttributesFile;

    // Follows modsDataDir, so before findMission() has set it this finds the data folder's files
    // alone.
    std::string overlay(const std::string& subfolder, const std::string& name) const {
        return formats::findOverlayFile(data.modsDataDir, dataDir, subfolder, name);
    }
    // The same lookup without the campaign's folder. Comparing its result with overlay() tells
    // whether a campaign replaces the file.
    std::string ownFile(const std::string& subfolder, const std::string& name) const {
        return formats::findOverlayFile({}, dataDir, subfolder, name);
    }
    std::string binFile(const std::string& name) const {
        return required(overlay(names::kRules, name), name);
    }
    // A file that the mission names, in a folder of its campaign.
    std::string campaignFile(const char* folder, const std::string& name) const {
        // Starts from baseDir, so a mission that came with a lobby download also takes these files
        // from the download.
        const std::string campaign = formats::customCampaignDir(baseDir, ini.campaignFolder);
        return findFileInFolder(formats::findInFolder(campaign, folder), name);
    }

    // Fills baseDir, ini, builtin, modsDataDir, the map and the mission. A missing map or mission
    // file ends the load.
    void findMission() {
        const GameStart& start = data.start;
        const std::string& download = start.lobbyDownload;
        // The download is used when it really holds what was asked for: the map for a skirmish,
        // the mission otherwise. If not, the data folder serves for both.
        const bool downloaded = start.skirmish ? formats::overlayHasMap(download, start.map)
                                               : formats::overlayHasMission(download, start.map);
        baseDir = downloaded ? formats::overlayDataDir(download) : dataDir;
        if (downloaded) SDL_Log("Community files from the lobby download: %s", download.c_str());

        const std::string missions = formats::missionsDir(baseDir);
        // A skirmish skips this and keeps ini and builtin as they were created, so loadRules()
        // later stops before the mission's texts and names.
        if (!start.skirmish) {
            findBuiltin(downloaded ? std::vector{formats::overlayCampaignsDir(download)}
                                   : builtinMissionDirs());
            ini = formats::loadMissionIni(builtin.folder.empty() ? findFileInFolder(missions, stem + ".ini")
                                                                 : builtin.iniPath,
                                          campaignTextSuffix());
        }
        data.modsDataDir = formats::missionModsDataDir(baseDir, ini);
        if (!data.modsDataDir.empty())
            SDL_Log("Mission data overrides: %s", data.modsDataDir.c_str());
        else if (!ini.campaignFolder.empty() &&
                 formats::customCampaignDir(baseDir, ini.campaignFolder).empty())
            SDL_Log("CampaignFolder %s not found", ini.campaignFolder.c_str());
        else if (!ini.modsFolder.empty())
            SDL_Log("ModsFolder %s/data not found", ini.modsFolder.c_str());

        const std::string maps = formats::dataSubdir(baseDir, names::kMaps);
        // The first hit wins: the built-in mission's map, then the maps folder, then the missions
        // folder.
        std::string mapPath = builtin.mapPath;
        if (mapPath.empty()) mapPath = findFileInFolder(maps, start.map);
        if (mapPath.empty()) mapPath = findFileInFolder(missions, start.map);
        data.map = reading(required(mapPath, "map " + start.map), formats::loadMap);

        // For a map ALPHA.MAP without a built-in mission this tries _ALPHA.MIS among the maps,
        // then ALPHA.MIS and _ALPHA.MIS among the missions.
        std::string misPath = builtin.misPath;
        if (!start.skirmish) {
            if (misPath.empty()) misPath = findFileInFolder(maps, "_" + stem + ".MIS");
            if (misPath.empty()) misPath = findFileInFolder(missions, stem + ".MIS");
            if (misPath.empty()) misPath = findFileInFolder(missions, "_" + stem + ".MIS");
            if (misPath.empty())
                SDL_Log("No mission file for %s: no _%s.MIS", start.map.c_str(), stem.c_str());
        }
        // A skirmish arrives here without a mission file, and so does a mission whose own wasn't
        // found; both take the first of the skirmish missions that exists. These are looked for in
        // dataDir, not in baseDir.
        const std::string ownMaps = formats::dataSubdir(dataDir, names::kMaps);
        for (const char* name : names::kSkirmishMissions)
            if (misPath.empty()) misPath = findFileInFolder(ownMaps, name);
        data.mission = reading(required(misPath, "mission file"), formats::loadMis);
        SDL_Log("Mission: %s", misPath.c_str());
    }

    // Finding no folder is no error: builtin.folder stays empty and findMission() goes on with the
    // ordinary files. Once a folder is found, a missing mission or map file throws, so that no
    // other file of the same name is taken instead.
    void findBuiltin(const std::vector<std::string>& folders) {
        builtin = formats::findBuiltinMission(dataDir, folders, stem);
        if (builtin.folder.empty()) return;
        if (builtin.misPath.empty())
            throw std::runtime_error(
                std::format("built-in mission {0}: {0}.MIS is missing in {1}", stem, builtin.folder));
        if (builtin.mapPath.empty())
            throw std::runtime_error(std::format(
                "mission {} runs on the original map {}, which is not in this game data", stem,
                builtin.baseMap.empty() ? "(no BaseMap= in its .ini)" : builtin.baseMap + ".MAP"));
        SDL_Log("Built-in mission %s on %s", builtin.iniPath.c_str(), builtin.mapPath.c_str());
    }

    // Later sources override earlier ones: the mission file, then the table of known skirmish
    // maps, then in network and hot-seat games the community map's own mission file. The requested
    // tile set comes last and changes the pictures but not the attributes.
    void loadTerrain() {
        std::string tileset = data.mission.tileSet, attributes = data.mission.tileAtr;
        if (data.start.skirmish) {
            if (const MapTerrain* known = terrainOf(stem)) {
                tileset = known->tileset;
                attributes = known->attributes;
            }
        }
        if (data.start.mp)
            if (const std::string own = formats::communityMapMis(baseDir, data.start.map); !own.empty()) {
                const formats::MisFile mission = reading(own, formats::loadMis);
                tileset = mission.tileSet;
                attributes = mission.tileAtr;
            }

        const std::string& chosen = data.start.tileset; // a set or its file
        // "BLOXTREE" becomes "BLOXTREE.R16", while a name with a dot is kept as it is. An empty
        // request falls back to the set chosen above.
        data.tilesetFile = chosen.contains('.') ? chosen : (chosen.empty() ? tileset : chosen) + ".R16";
        // The winter set is read from its .R8 file even if the request or the mission led to the
        // name with .R16.
        if (isWinter(data.tilesetFile)) data.tilesetFile = std::string(kWinterTileset) + ".R8";
        // The palette's path may be empty here; loadTiles() insists on it for the winter set
        // alone.
        data.tiles = loadTiles(required(overlay("", data.tilesetFile), "tileset " + data.tilesetFile),
                               overlay(names::kRules, names::kPalette));

        tileAttributesFile = attributes + ".BIN";
    }

    void loadTables() {
        const std::string spritesPath = required(overlay("", names::kSprites), names::kSprites);
        data.spritesRaw = formats::readFile(spritesPath);
        // Parses the bytes already in memory; the path is there for error messages.
        data.sprites =
            reading(spritesPath, [&](const std::string&) { return formats::parseR16(data.spritesRaw); });
        // Must come after the parsing, which reads these bytes. A file of exactly 512,000 bytes is
        // kept, one of 511,999 is not.
        if (data.spritesRaw.size() < kRawSpritesFrom) formats::freeMemory(data.spritesRaw);
        data.templates = reading(binFile(names::kTemplates), formats::loadTemplates);
        data.tileData = reading(binFile(names::kTileData), formats::loadTileData);

        // A colour file that the campaign names but doesn't have is logged, and the usual table is
        // used instead.
        std::string colours;
        if (!ini.coloursFile.empty()) {
            colours = campaignFile(names::kCampaignColours, ini.coloursFile);
            if (colours.empty()) SDL_Log("ColoursFile %s not found", ini.coloursFile.c_str());
        }
        const auto words =
            reading(colours.empty() ? binFile(names::kSideColours) : colours, formats::loadColours);
        // The words come in rows of 16, one row for each house: word 35 is colour 35 % 16 = 3 of
        // house 35 / 16 = 2.
        for (std::size_t i = 0; i < words.size(); i++) data.houseColours[i / 16][i % 16] = words[i];

        data.speed = reading(binFile(names::kSpeeds), formats::loadSpeed);
        data.armour = reading(binFile(names::kArmour), formats::loadArmour);
        data.tileAtr = reading(binFile(tileAttributesFile), formats::loadTileAtr);
    }

    // A campaign with art of its own: which of it still stands for the base game's.
    void analyseArt() {
        const char* setting = switchValue("VYR_MOD_ART");
        const std::string_view chosen = setting ? setting : "";
        // Without a folder of replacement files there is nothing to compare. A setting that starts
        // with 0 turns the analysis off, one that starts with 1 adds the details to the log, and
        // no setting runs it quietly.
        if (data.modsDataDir.empty() || chosen.starts_with('0')) return;
        render::ModArtInput input;
        input.frames = &data.sprites;
        input.framesPath = overlay("", names::kSprites);
        input.baseFramesPath = ownFile("", names::kSprites);
        input.templates = &data.templates;
        input.templatesPath = overlay(names::kRules, names::kTemplates);
        input.baseTemplatesPath = ownFile(names::kRules, names::kTemplates);
        input.tiles = &data.tiles;
        input.tilesetName = formats::fileStem(data.tilesetFile);
        input.tilesPath = overlay("", data.tilesetFile);
        input.baseTilesPath = ownFile("", data.tilesetFile);
        input.noBaseTiles = data.tilesetFile == std::string(kWinterTileset) + ".R8";
        // The two paths differ when the campaign brings its own attribute file. Only the paths are
        // compared, not the contents.
        input.ownTileAttributes =
            overlay(names::kRules, tileAttributesFile) != ownFile(names::kRules, tileAttributesFile);
        data.modArt = render::analyseModArt(input);

        if (!data.modArt.active) {
            if (input.ownTileAttributes)
                SDL_Log("Mod art: none; terrain: campaign %s (designed terrain follows its flags)",
                        tileAttributesFile.c_str());
            return;
        }
        SDL_Log("%s", data.modArt.summary.c_str());
        if (chosen.starts_with('1')) logArtDetails();
    }

    void logArtDetails() const {
        for (const std::string& note : data.modArt.notes) SDL_Log("Mod art: %s", note.c_str());
        const auto& frames = data.modArt.frameMap;
        std::string ranges;
        for (std::size_t first = 0; first < frames.size(); first++) {
            // A negative entry marks a frame of the campaign's own. Neighbours are joined into
            // ranges: 5, -1, -1, 8, -1 gives " 1-2 4".
            if (frames[first] >= 0) continue;
            std::size_t last = first;
            while (last + 1 < frames.size() && frames[last + 1] < 0) last++;
            ranges += first == last ? std::format(" {}", first) : std::format(" {}-{}", first, last);
            // Continues after the run; the loop's own step then moves past its last frame.
            first = last;
        }
        if (!ranges.empty()) SDL_Log("Mod art: own frames%s", ranges.c_str());
    }

    void loadTexts() {
        std::string textPath;
        if (!ini.textUib.empty()) {
            textPath = overlay(names::kUiData, ini.textUib);
            if (textPath.empty()) SDL_Log("TextUib %s not found", ini.textUib.c_str());
        }
        // Also reached when the file named by TextUib wasn't found. If this one is missing too,
        // the text table stays empty.
        if (textPath.empty()) textPath = overlay(names::kUiData, names::kTextTable);
        if (!textPath.empty())
            data.text =
                reading(textPath, [&](const std::string& path) { return loadGameText(dataDir, path); });

        // The campaign's own pictures win over those of the language.
        std::string uiPath = overlay("", names::kUiSprites);
        // Equal paths mean that the campaign has no such file, so uiR16Path() may choose the one
        // for the language.
        if (uiPath == ownFile("", names::kUiSprites)) uiPath = uiR16Path(dataDir);
        if (!uiPath.empty())
            data.uiSprites = reading(uiPath, [](const std::string& path) {
                return formats::loadR16(path, formats::R16Layout::Grouped);
            });

        data.font = reading(required(overlay("", names::kFont), names::kFont),
                            [&](const std::string&) { return loadGameFont(dataDir, false); });
        const std::string colourFont = overlay("", names::kColourFont),
                          palette = overlay("", names::kColourFontPalette);
        // The colour font is optional and needs both files; without them hasColourFont stays
        // false.
        if (colourFont.empty() || palette.empty()) return;
        try {
            data.colourFont = loadGameFont(dataDir, true);
            data.colourFontPalette = formats::loadFontPalette(palette);
            // Set last, so a failure in either load above leaves it false even if the font itself
            // was already read. The error is logged and the game starts without it.
            data.hasColourFont = true;
        } catch (const std::exception& error) {
            SDL_Log("FONTCOL: %s", error.what());
        }
    }

    void loadRules() {
        // A missing file leaves the table empty, and rulesOf() passes that on as null.
        data.buildingEffects =
            buildingEffectsOf(readOptional(overlay(names::kRules, names::kBuildingEffects)));
        data.revealMasks = readOptional(overlay(names::kRules, names::kRevealMasks));
        if (const std::string vars = overlay(names::kRules, names::kVars); !vars.empty())
            data.vars = reading(vars, formats::loadVars);
        if (const std::string positions = overlay(names::kRules, names::kTechPositions); !positions.empty()) {
            data.techPos = reading(positions, formats::loadTechPos);
            data.hasTechPos = true;
        }
        if (!ini.loaded) return;

        // This file lies beside the data folder, in its parent. Its values go in before the
        // mission's own, so the mission has the last word on a rule that both set.
        const formats::IniFile rules =
            formats::readIni(findFileInFolder(formats::parentFolder(dataDir), names::kRulesOverride));
        if (const formats::IniPairs* vars = formats::iniSection(rules, "Vars"))
            applyMissionVars(*vars, data.vars, data.rulesExt, false);
        applyMissionVars(ini.vars, data.vars, data.rulesExt, true);

        // The ini's texts are in the code page it states; they are converted to the active one,
        // which the rest of the game's text uses.
        const std::int32_t codepage = lang::activeCodepage();
        for (const auto& [number, text] : ini.text)
            data.missionTexts[number] = lang::recode(text, ini.codepage, codepage);
        for (std::size_t side = 0; side < ini.sides.size(); side++)
            data.sideNames[side] = lang::recode(ini.sides[side], ini.codepage, codepage);
        if (ini.playersFile.empty()) return;
        const std::string path = campaignFile(names::kCampaignPlayers, ini.playersFile);
        if (path.empty()) SDL_Log("PlayersFile %s not found", ini.playersFile.c_str());
        const auto players = formats::loadPlayersFile(path);
        // Replaces just the names that the file gives; a side with an empty entry keeps the one
        // from the ini. This file is read as UTF-8, whatever code page the ini has.
        for (std::size_t side = 0; side < players.size(); side++)
            if (!players[side].empty())
                data.sideNames[side] = lang::recode(players[side], lang::kUtf8, codepage);
    }

    void chooseSide() {
        if (data.start.skirmish) return;
        // The mask keeps the side within 0 to 7, so 10 becomes 2. An ini without a side leaves it
        // at 0. With no ini the stem decides, and a negative answer becomes 0.
        if (ini.loaded && ini.sideId >= 0)
            data.side = ini.sideId & 7;
        else if (!ini.loaded)
            data.side = std::max(formats::originalCampaignHouse(stem), 0);
        // Must be stored before playAs replaces the side. campaignMusic() below also reads
        // data.side, and it needs the side the mission was made for.
        data.missionSide = data.side;
        // Cuts the extension at the last dot; without a dot rfind gives npos and the whole name
        // stays.
        data.music = ini.music.substr(0, ini.music.rfind('.'));
        if (data.music.empty()) data.music = campaignMusic();

        const std::int32_t playAs = data.start.playAs;
        if (playAs < 0 || playAs > 7) return;
        data.side = playAs;
        SDL_Log("Play as side %d (house %d) instead of side %d", playAs, data.mission.house[playAs],
                data.missionSide);
    }

    // The older game's campaign table names the music of its missions.
    std::string campaignMusic() const {
        // A house takes 2600 bytes, ten missions of 260. The name fills the last 16 bytes of a
        // mission's record, 244 to 259.
        constexpr std::size_t houseSize = 2600, missionSize = 260, musicAt = 244, musicSize = 16;
        // The length is tested first, so reading the first two characters stays in range. Sides
        // above 2 have no records here.
        if (stem.size() < 4 || !names::kHouseInitials.contains(formats::upperChar(stem[0])) ||
            !formats::isDigit(stem[1]) || data.side > 2)
            return {};
        const std::int64_t number = formats::leadingNumber(std::string_view(stem).substr(1));
        // Number 10 would start at 10 * 260 = 2600, which is already the next house's first
        // record.
        if (number >= 10) return {};
        const auto table =
            readOptional(findFileInFolder(formats::dataSubdir(dataDir, names::kUiData), "campaign.uib"));
        // Side 1 and number 3 give 2600 + 780 = 3380, so the name starts at byte 3624. The table
        // must reach the end of that record, 3640, or there is no name.
        const std::size_t record = data.side * houseSize + number * missionSize;
        if (table.size() < record + missionSize) return {};
        const std::string_view name(reinterpret_cast<const char*>(table.data()) + record + musicAt,
                                    musicSize);
        // A name that fills all 16 bytes has no closing zero; find then gives npos and the whole
        // field is taken.
        return std::string(name.substr(0, name.find('\0')));
    }
};

} // namespace

GameData loadGameData(const std::string& dataDir, const GameStart& start) {
    return Loader(dataDir, start).load();
}

// Falls back to the common tiles when the set has no file. The result is empty if those are
// missing too.
std::string tilesetPath(const std::string& dataDir, const std::string& tileset) {
    const std::string path = findFileInFolder(dataDir, tileset + (isWinter(tileset) ? ".R8" : ".R16"));
    return path.empty() ? findFileInFolder(dataDir, names::kCommonTiles) : path;
}

// A community map's own mission file goes before the table of known maps. A map in neither asks
// for a set without a name, which leads to the common tiles.
std::string skirmishTiles(const std::string& dataDir, const std::string& map) {
    if (const std::string own = formats::communityMapMis(dataDir, map); !own.empty())
        return tilesetPath(dataDir, formats::loadMis(own).tileSet);
    const MapTerrain* known = terrainOf(formats::fileStem(map));
    return tilesetPath(dataDir, known ? known->tileset : "");
}

// Only the winter set needs the palette, so the path may be empty for others. Their frames are
// returned as they were read.
formats::R16File loadTiles(const std::string& path, const std::string& palettePath) {
    formats::R16File tiles = reading(path, readPictures);
    if (isWinter(path)) applyPalette(tiles, formats::readFile(required(palettePath, "bin/Palette.bin")));
    return tiles;
}

// The rules point into data and copy none of its tables, so they hold as long as data stays where
// it is. Empty effects and reveal masks become null, which tells the game that there are none.
game::Rules rulesOf(const GameData& data) {
    game::Rules rules;
    rules.templates = &data.templates;
    rules.terrainSpeeds = &data.speed;
    rules.warheads = &data.armour;
    rules.buildingSizes = &data.buildingSizes;
    rules.buildingEffects = data.buildingEffects.empty() ? nullptr : &data.buildingEffects;
    rules.gameRules = &data.vars;
    rules.revealMasks = data.revealMasks.empty() ? nullptr : &data.revealMasks;
    rules.missionRules = &data.rulesExt;
    return rules;
}

game::SkirmishSetup skirmishSetupOf(const GameData& data) {
    const formats::TechPos* positions = data.hasTechPos ? &data.techPos : nullptr;
    const GameStart& start = data.start;
    // With a multiplayer start its own settings decide, and the skirmish fields of the request are
    // not read. The namespace must be written out, since the plain name would find this function.
    if (start.mp) return game::skirmishSetupOf(*start.mp, positions);
    game::SkirmishSetup setup;
    setup.techPositions = positions;
    setup.house = start.house;
    setup.aiPlayers = start.opponents;
    setup.techLevel = static_cast<std::uint8_t>(start.techLevel);
    setup.credits = start.credits;
    setup.startingUnits = start.units;
    setup.worms = start.worms;
    setup.difficulty = start.difficulty;
    setup.colour = start.colour;
    setup.crates = start.crates;
    return setup;
}

const char* houseName(std::int32_t house) {
    return house >= 0 && house < std::ssize(names::kHouses) ? names::kHouses[house] : "?";
}

} // namespace vyr::platform
