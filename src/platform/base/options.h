// The command line. parseArgs reads it once, before anything else exists; every option has one row in
// options.cpp, or in setting_rows.cpp when it is for a setting. Texts are kept as they were given: whoever
// uses them reads them.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::platform {

struct Options {
    using Cell = std::pair<int, int>;

    // --- Data folder, import, art packs and updates --------------------------------------------------------
    std::string dataDir;
    std::string installFrom; // an installer, a disc image or a disc's folder
    bool installFromCd = false;
    bool installOnly = false;
    std::string gameDataRoot;
    std::string artpackManifest;
    std::string artpackDir;
    bool artpackCheck = false;
    bool artpackInstall = false;
    std::string updateUrl;
    bool updateCheck = false;
    std::string httpGetUrl;
    std::string httpGetFile;

    // --- Starting a game, captures and scripted runs -------------------------------------------------------
    std::string map;
    int playAs = -1;
    std::string tileset;
    std::string screenshot;
    std::string record; // a folder for frames
    int recordFps = 30;
    bool recordFpsGiven = false;
    std::optional<Cell> at;
    float zoom = 1;
    bool smoke = false;            // a capture run: hidden window, a number of frames, no user files
    std::vector<std::string> args; // as given, without the program
    int frames = 1;
    bool simtest = false;
    bool balanceProbe = false;
    std::string pilot;
    int difficulty = -1; // 0 easy, 1 normal, 2 hard
    std::uint32_t seed = 0;
    int pilotFrom = 0;
    int buildLimit = -1;
    int assaultFrom = 0;
    int strikeSide = -1;
    int strikeFrom = 0;
    int ticks = 0;
    int movement = -1; // 1 modern
    bool battle = false;
    bool vfxDemo = false;
    bool select = false;
    bool mute = false;
    std::optional<float> cameraTilt;
    std::optional<float> cameraYaw;

    // --- Settings for this run -----------------------------------------------------------------------------
    // By their key in settings.ini: setting_rows.cpp has the options, applyOptions() gives them their effect.
    std::map<std::string_view, std::string> settings;
    std::string graphicsPreset;
    std::string quality;
    std::string display; // "brightness,contrast,gamma,saturation"

    // --- In the running game -------------------------------------------------------------------------------
    bool reveal = false;
    bool classicPeek = false;
    bool tacticalPause = false;
    std::optional<Cell> killBuilding;
    bool noMusic = false;

    // --- Skirmish and multiplayer --------------------------------------------------------------------------
    bool skirmish = false;
    int skirmishAi = 0;
    std::vector<int> mpLocalSides;
    std::vector<std::uint32_t> mpColours; // 0xRRGGBB
    int mpView = -1;
    bool mpSelftest = false;
    bool host = false;
    std::string join;
    int port = 0;
    int players = 2;
    bool mpHeadless = false;
    int mpSabotage = 0;
    std::string name;
    int mpTimeout = 0;
    int mpDelay = -1;
    std::string mpRules;
    bool mpRulesGiven = false;
    std::string mpMode = "versus";
    std::string mpMission;
    bool mpAlly = false;
    std::string mpCoop;
    std::string coopTable;
    std::string coopReview;
    int mpPauseTest = 0;
    int mpSurrender = 0;
    int mpPauses = -2; // -1 unlimited, -2 not given
    std::string mpPauseWho;
    int mpPauseMax = -1;
    int mpPauseOrders = -1;
    int mpDayNight = -1;
    std::string mpLoad;
    int mpLeave = 0;
    int mpSave = 0;
    std::string mpVote;
    std::string mpReplay;
    std::string replay;
    bool replayVerify = false;
    std::string server;
    std::string region;
    std::string room;
    std::string roomPassword;
    std::string roomName;
    std::string joinRoom; // a room code or a "corvane://" link
    bool mpNoPunch = false;

    // --- Menus, previews, saves, window and interface ------------------------------------------------------
    std::string menuScreenshot;
    std::string renderPreviews;
    std::string previewPack;
    bool paintPreviews = false;
    std::string renderClips, onlyClip;
    std::optional<std::pair<float, float>> cursorAt;
    int cursorMode = 0;
    std::string sidebarPage;
    std::string menuPage;
    int load = -1;
    int save = -1;
    std::string savesDir;
    std::string userDir;
    std::string mpDownloads;
    int windowWidth = 0;
    int windowHeight = 0;
    float phoneMenus = 0;

    // --- Films, language and last switches -----------------------------------------------------------------
    std::string movie;
    int movieHouse = 0;
    std::string ps1;
    std::string language;
    bool soundTest = false;
    bool safeMode = false;
    bool help = false;
};

// Never fails: a value that cannot be read is logged and its option skipped.
Options parseArgs(int argc, const char* const* argv);
// The list of options that --help prints.
std::string optionsHelp();
// Each argument after a blank, fit for a log that users hand on: passwords are replaced by "***".
std::string printableArguments(const std::vector<std::string>& args);

} // namespace vyr::platform
