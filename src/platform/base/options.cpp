// One row for each option: its name, the shape of its values, what it does for the user, and how it is read.
#include "platform/base/options.h"
#include "formats/data/names.h"

#include "platform/base/settings.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>
#include <format>
#include <functional>
#include <span>
#include <stdexcept>
#include <string_view>

namespace vyr::platform {

namespace {

// The arguments that follow an option's name; a missing one is the empty text.
class Values {
public:
    Values(std::span<const std::string> args, std::size_t& index) : args_(args), index_(index) {}

    std::string text() { return index_ + 1 < args_.size() ? args_[++index_] : std::string(); }
    // These throw when there is no number, and the option is skipped.
    int number() { return std::stoi(text()); }
    float real() { return std::stof(text()); }
    // No number: 0.
    int loose() { return std::atoi(text().c_str()); }

private:
    std::span<const std::string> args_;
    std::size_t& index_;
};

struct Option {
    std::string_view name;
    std::string_view values; // their shape, for the help
    std::string_view help;
    std::function<void(Options&, Values&)> read;
};

// --- Kinds of options --------------------------------------------------------------------------------------

Option flag(std::string_view name, bool Options::* field, std::string_view help) {
    return {name, "", help, [=](Options& o, Values&) { o.*field = true; }};
}
Option text(std::string_view name, std::string Options::* field, std::string_view values,
            std::string_view help) {
    return {name, values, help, [=](Options& o, Values& v) { o.*field = v.text(); }};
}
Option number(std::string_view name, int Options::* field, std::string_view help) {
    return {name, "N", help, [=](Options& o, Values& v) { o.*field = v.number(); }};
}
Option loose(std::string_view name, int Options::* field, std::string_view help) {
    return {name, "N", help, [=](Options& o, Values& v) { o.*field = v.loose(); }};
}
Option loose(std::string_view name, int Options::* field, int lowest, int highest, std::string_view help) {
    return {name, "N", help,
            [=](Options& o, Values& v) { o.*field = std::clamp(v.loose(), lowest, highest); }};
}

// "original, enhanced or 3d" of "original|enhanced|3d".
std::string spoken(std::string_view choices) {
    std::string result(choices);
    if (const std::size_t last = result.rfind('|'); last != std::string::npos)
        result.replace(last, 1, " or ");
    for (std::size_t at; (at = result.find('|')) != std::string::npos;) result.replace(at, 1, ", ");
    return result;
}
bool isOneOf(std::string_view value, std::string_view choices) {
    return !value.empty() && !value.contains('|') &&
           std::format("|{}|", choices).contains(std::format("|{}|", value));
}
// Any other word is refused with a message and leaves the field empty.
Option choice(std::string_view name, std::string Options::* field, std::string_view choices,
              std::string_view help, bool (*accept)(std::string_view, std::string_view) = isOneOf) {
    return {name, choices, help, [=](Options& o, Values& v) {
                o.*field = v.text();
                if (accept(o.*field, choices)) return;
                SDL_Log("%s wants %s, not '%s'", std::string(name).c_str(), spoken(choices).c_str(),
                        (o.*field).c_str());
                (o.*field).clear();
            }};
}
bool isInfantryScale(std::string_view value, std::string_view) {
    return Settings::infantryScaleFrom(value) != 100 || isOneOf(value, "1|100|1x|1.0");
}

template<class T> std::vector<T> listOf(const std::string& text, T (*read)(const std::string&)) {
    std::vector<T> result;
    for (std::size_t at = 0; at <= text.size();) {
        const std::size_t comma = std::min(text.find(',', at), text.size());
        if (comma > at) result.push_back(read(text.substr(at, comma - at)));
        at = comma + 1;
    }
    return result;
}

constexpr std::string_view kOnOff = "on|off";

// --- The table ---------------------------------------------------------------------------------------------

const std::vector<Option>& table() {
    using O = Options;
    static const std::vector<Option> options{
        {"--help", "", "show this list", [](O& o, Values&) { o.help = true; }},

        text("--data", &O::dataDir, "DIR", "folder with the older game's data"),
        text("--install-from", &O::installFrom, "PATH",
             "import the game data from an installer or a disc first"),
        {"--install-from-cd", "PATH", "the same from a disc image or a disc's folder",
         [](O& o, Values& v) {
             o.installFrom = v.text();
             o.installFromCd = true;
         }},
        flag("--install-only", &O::installOnly, "end after the import"),
        text("--game-data-root", &O::gameDataRoot, "DIR", "where imported game data goes"),
        text("--artpack-manifest", &O::artpackManifest, "URL", "list of art packs to download"),
        text("--artpack-dir", &O::artpackDir, "DIR", "folder for installed art packs"),
        flag("--artpack-check", &O::artpackCheck, "look for a newer art pack and end"),
        flag("--artpack-install", &O::artpackInstall, "install the newest art pack and end"),
        text("--update-url", &O::updateUrl, "URL", "where to look for a newer release"),
        flag("--update-check", &O::updateCheck, "look for a newer release and end"),
        {"--http-get", "URL FILE", "download a file and end",
         [](O& o, Values& v) {
             o.httpGetUrl = v.text();
             o.httpGetFile = v.text();
         }},

        text("--map", &O::map, "NAME", "start this map or mission"),
        number("--play-as", &O::playAs, "side to play, 0 to 7"),
        text("--tileset", &O::tileset, "NAME", "draw the map with another tile set"),
        {"--screenshot", "FILE", "save a picture of the last frame and end",
         [](O& o, Values& v) {
             o.screenshot = v.text();
             o.smoke = true;
         }},
        {"--record", "DIR", "save every frame as a picture",
         [](O& o, Values& v) {
             o.record = v.text();
             o.smoke = true;
         }},
        {"--record-fps", "N", "game time between recorded frames: 1/N second",
         [](O& o, Values& v) {
             o.recordFps = std::max(v.number(), 1);
             o.recordFpsGiven = true;
         }},
        {"--at", "X Y", "start with the view on this cell",
         [](O& o, Values& v) {
             const int x = v.number();
             o.at = {x, v.number()};
         }},
        {"--zoom", "F", "start with this zoom", [](O& o, Values& v) { o.zoom = v.real(); }},
        flag("--smoke", &O::smoke, "draw without a visible window, change no user files, and end"),
        {"--frames", "N", "frames to draw before a scripted run ends",
         [](O& o, Values& v) { o.frames = std::max(v.number(), 1); }},
        flag("--simtest", &O::simtest, "test the simulation and end"),
        {"--balance-probe", "", "let a scripted player play a mission and end",
         [](O& o, Values&) { o.simtest = o.balanceProbe = true; }},
        choice("--pilot", &O::pilot, "idle|ai|rush|hold|build", "how the probe's player plays"),
        {"--difficulty", "easy|normal|hard", "difficulty of the probe",
         [](O& o, Values& v) {
             const std::string word = v.text();
             o.difficulty = word == "easy" ? 0 : word == "hard" ? 2 : 1;
         }},
        {"--seed", "N", "seed of the random numbers",
         [](O& o, Values& v) { o.seed = static_cast<std::uint32_t>(std::stoul(v.text())); }},
        number("--pilot-from", &O::pilotFrom, "tick at which the probe's player starts"),
        number("--build-limit", &O::buildLimit, "buildings the probe's player may build"),
        number("--assault-from", &O::assaultFrom, "tick of the probe's assault"),
        number("--strike-side", &O::strikeSide, "side that the probe strikes"),
        number("--strike-from", &O::strikeFrom, "tick of that strike"),
        number("--ticks", &O::ticks, "run the game this many ticks before the first frame"),
        {"--movement", "modern|original", "how units move in new games",
         [](O& o, Values& v) { o.movement = v.text() == "modern" ? 1 : 0; }},
        flag("--battle", &O::battle, "start with a scripted battle"),
        flag("--vfx-demo", &O::vfxDemo, "start with a show of effects"),
        flag("--select", &O::select, "start with units selected"),
        flag("--mute", &O::mute, "no sound at all"),
        {"--camera-tilt", "DEGREES", "tilt of the 3D view", [](O& o, Values& v) { o.cameraTilt = v.real(); }},
        {"--camera-yaw", "DEGREES", "direction of the 3D view",
         [](O& o, Values& v) { o.cameraYaw = v.real(); }},

        choice("--graphics", &O::graphics, "original|enhanced|3d", "look of the battlefield"),
        {"--hq", "", "the same as --graphics enhanced", [](O& o, Values&) { o.graphics = "enhanced"; }},
        {"--classic-ui", "", "the same as --graphics original",
         [](O& o, Values&) { o.graphics = "original"; }},
        choice("--graphics-preset", &O::graphicsPreset, "original|enhanced|3d|3d-classic",
               "a look with everything that goes with it"),
        text("--art-pack", &O::artPack, "NAME", "art pack of the 2D looks"),
        text("--models3d", &O::models3d, "new|ps1", "source of the 3D models"),
        text("--model-pack", &O::modelPack, "NAME", "art pack that supplies the 3D models"),
        text("--infantry3d", &O::infantry3d, "models|sprites", "infantry of the 3D look"),
        text("--terrain2d", &O::terrain2d, "original|upscaled|designed|faithful",
             "ground of the Enhanced look"),
        text("--terrain3d", &O::terrain3d, "tiles|designed|faithful", "ground of the 3D look"),
        text("--shadows3d", &O::shadows3d, kOnOff, "sun shadows of the 3D look"),
        text("--reimagined", &O::reimagined, kOnOff, "the reimagined look"),
        text("--ground-detail", &O::groundDetail, "off|sparse|dense", "stones and plants on the ground"),
        text("--dust-haze", &O::dustHaze, kOnOff, "dust in the air"),
        text("--ground-dust", &O::groundDust, kOnOff, "dust on the ground"),
        text("--natural-grade", &O::naturalGrade, kOnOff, "realistic colours"),
        text("--vehicle-wrecks", &O::vehicleWrecks, kOnOff, "destroyed vehicles leave wrecks"),
        text("--headlights", &O::headlights, "warm|natural", "colour of headlights"),
        text("--photo-terrain", &O::photoTerrain, kOnOff, "photographed ground"),
        text("--ambient-occlusion", &O::ambientOcclusion, kOnOff, "soft shadows in corners"),
        number("--game-speed", &O::gameSpeed, "0 to 100"),
        text("--map-surroundings", &O::mapSurroundings, "off|band|full", "ground beyond the map"),
        text("--sand-drift", &O::sandDrift, kOnOff, "drifting sand"),
        text("--tilt-with-zoom", &O::tiltWithZoom, kOnOff, "the 3D view tilts when it comes closer"),
        text("--aerial-haze", &O::aerialHaze, kOnOff, "haze in the distance"),
        text("--time-of-day", &O::timeOfDay, "day|dawn|dusk|night|cycle", "light of the battlefield"),
        text("--lighting", &O::lighting, "classic|modern", "kind of lighting"),
        text("--quality", &O::quality, "low|medium|high", "quality of the 3D look"),
        text("--hdr", &O::hdr, kOnOff, "draw with a high dynamic range"),
        text("--hdr-output", &O::hdrOutput, kOnOff, "show it on a display that can"),
        text("--vsync", &O::vsync, "on|off|adaptive", "wait for the display"),
        text("--display", &O::display, "B,C,G,S", "brightness, contrast, gamma and saturation"),
        number("--msaa", &O::msaa, "anti-aliasing samples: 1, 2, 4"),
        number("--aniso", &O::aniso, "texture filtering: 1, 4, 16"),
        number("--fps-limit", &O::fpsLimit, "frames per second, 0 for no limit"),
        text("--resolution3d", &O::resolution3d, "auto|100|75|50", "resolution of the 3D look in percent"),
        choice("--effects", &O::effects, "classic|modern", "explosions, smoke and fire"),
        choice("--effects-intensity", &O::effectsIntensity, "clean|balanced|cinematic", "how many of them"),

        text("--controls", &O::controls, "original|modern", "what the mouse buttons do"),
        text("--smooth-driving", &O::smoothDriving, kOnOff, "vehicles drive in curves"),
        text("--upgrade-reminder", &O::upgradeReminder, kOnOff, "remind of upgrades"),
        text("--smooth-camera", &O::smoothCamera, kOnOff, "the view glides"),
        text("--building-placement", &O::buildingPlacement, "rise|dropin|assemble", "how buildings arrive"),
        text("--attack-move", &O::attackMove, kOnOff, "orders to advance and fight"),
        text("--minimap-without-radar", &O::minimapWithoutRadar, "auto|original|navigate",
             "the minimap before there is a radar"),
        text("--wildlife", &O::wildlife, kOnOff, "small animals"),
        text("--vehicle-animation", &O::vehicleAnimation, "original|modern", "how vehicles move"),
        choice("--infantry-scale", &O::infantryScale, "0.8|1|1.25|1.5", "size of infantry", isInfantryScale),
        text("--panel-transparency", &O::panelTransparency, "off|light|medium", "see through the panels"),
        choice("--shroud", &O::shroud, "classic|soft", "edge of the unexplored"),
        choice("--shroud-look", &O::shroudLook, "black|sandstorm", "look of the unexplored"),
        text("--storm-lightning", &O::stormLightning, kOnOff, "lightning in the sandstorm"),
        text("--health-bars", &O::healthBars, "selected|damaged|damaged-all|always",
             "who shows one (scripted runs)"),
        text("--smooth-motion", &O::smoothMotion, kOnOff, "units glide between cells (scripted runs)"),
        text("--group-numbers", &O::groupNumbers, "off|selected|always", "who shows one (scripted runs)"),
        flag("--reveal", &O::reveal, "draw the whole map"),
        flag("--classic-peek", &O::classicPeek, "show the original look as its key does"),
        flag("--tactical-pause", &O::tacticalPause, "start paused, with orders allowed"),
        flag("--perf-overlay", &O::perfOverlay, "show frame times"),
        {"--kill-building", "X Y", "destroy the building on this cell",
         [](O& o, Values& v) {
             const int x = v.number();
             o.killBuilding = {x, v.number()};
         }},
        flag("--no-music", &O::noMusic, "no music"),

        flag("--skirmish", &O::skirmish, "play --map as a skirmish"),
        loose("--skirmish-ai", &O::skirmishAi, "computer opponents, 1 to 7"),
        {"--mp-local-sides", "A,B,...", "sides that are played on this computer",
         [](O& o, Values& v) {
             o.mpLocalSides = listOf<int>(
                 v.text(), [](const std::string& s) { return std::clamp(std::atoi(s.c_str()), 0, 7); });
             o.skirmish = true;
         }},
        {"--mp-colours", "RRGGBB,...", "their colours",
         [](O& o, Values& v) {
             o.mpColours = listOf<std::uint32_t>(v.text(), [](const std::string& s) {
                 return static_cast<std::uint32_t>(std::strtoul(s.c_str(), nullptr, 16)) & 0xFFFFFF;
             });
         }},
        loose("--mp-view", &O::mpView, "player whose view is shown"),
        {"--mp-selftest", "", "test network games in one process and end",
         [](O& o, Values&) { o.mpSelftest = o.simtest = true; }},
        {"--host", "", "host a network game", [](O& o, Values&) { o.host = o.skirmish = true; }},
        {"--join", "ADDRESS", "join a network game",
         [](O& o, Values& v) {
             o.join = v.text();
             o.skirmish = true;
         }},
        loose("--port", &O::port, "port of network games"),
        loose("--players", &O::players, 2, 8, "human players to wait for"),
        flag("--mp-headless", &O::mpHeadless, "play the network game without a window"),
        loose("--mp-sabotage", &O::mpSabotage, "tick at which this player goes out of step"),
        text("--name", &O::name, "TEXT", "player name"),
        loose("--mp-timeout", &O::mpTimeout, "seconds until a headless game gives up"),
        loose("--mp-delay", &O::mpDelay, 0, 60, "ticks between an order and its execution"),
        {"--mp-rules", "TEXT", "rules of a hosted game",
         [](O& o, Values& v) {
             o.mpRules = v.text();
             o.mpRulesGiven = true;
         }},
        text("--mp-mode", &O::mpMode, "versus|coop|campaign", "kind of a hosted game"),
        {"--mp-mission", "NAME", "host this campaign mission",
         [](O& o, Values& v) {
             o.mpMission = v.text();
             o.mpMode = "campaign";
         }},
        flag("--mp-ally", &O::mpAlly, "the players are allied"),
        text("--mp-coop", &O::mpCoop, "TEXT", "how the players share a mission"),
        text("--coop-table", &O::coopTable, "FILE", "write the table of co-op missions and end"),
        text("--coop-review", &O::coopReview, "TEXT", "missions to review in it"),
        loose("--mp-pause-test", &O::mpPauseTest, "tick at which a headless player pauses"),
        loose("--mp-surrender", &O::mpSurrender, "tick at which a headless player gives up"),
        {"--mp-pauses", "N|unlimited", "pauses each player has",
         [](O& o, Values& v) {
             const std::string value = v.text();
             o.mpPauses = value == "unlimited" ? -1 : std::clamp(std::atoi(value.c_str()), 0, 99);
         }},
        text("--mp-pause-who", &O::mpPauseWho, "TEXT", "who may pause"),
        loose("--mp-pause-max", &O::mpPauseMax, 0, 3600, "longest pause in seconds"),
        {"--mp-pause-orders", kOnOff, "orders during a pause",
         [](O& o, Values& v) { o.mpPauseOrders = v.text() == "off" ? 0 : 1; }},
        {"--mp-day-night", "off|day|dusk|night|dawn", "time of day of a hosted game",
         [](O& o, Values& v) {
             constexpr std::string_view words[] = {"day", "dusk", "night", "dawn"};
             const auto* found = std::ranges::find(words, v.text());
             o.mpDayNight = found == std::end(words) ? 0 : static_cast<int>(found - words) + 1;
         }},
        {"--mp-load", "FILE", "host a saved network game",
         [](O& o, Values& v) {
             o.mpLoad = v.text();
             o.host = o.skirmish = true;
         }},
        loose("--mp-leave", &O::mpLeave, "tick at which a headless player leaves"),
        loose("--mp-save", &O::mpSave, "tick at which a headless player saves"),
        text("--mp-vote", &O::mpVote, "TEXT", "how a headless player votes"),
        text("--mp-replay", &O::mpReplay, "FILE", "where a headless game writes its replay"),
        text("--replay", &O::replay, "FILE", "play a replay"),
        flag("--replay-verify", &O::replayVerify, "check it without a window and end"),
        text("--server", &O::server, "ADDRESS", "server of online games"),
        text("--region", &O::region, "NAME", "region of online games"),
        {"--room", "CODE", "host an online game in this room",
         [](O& o, Values& v) {
             o.room = v.text();
             o.host = o.skirmish = true;
         }},
        text("--room-password", &O::roomPassword, "TEXT", "password of the room"),
        text("--room-name", &O::roomName, "TEXT", "name of the room"),
        {"--join-room", "CODE", "join an online game; a corvane:// link alone does the same",
         [](O& o, Values& v) {
             o.joinRoom = v.text();
             o.skirmish = true;
         }},
        flag("--mp-no-punch", &O::mpNoPunch, "connect through the server only"),

        text("--menu-screenshot", &O::menuScreenshot, "FILE", "save a picture of a menu page and end"),
        text("--menu-page", &O::menuPage, "NAME", "that page"),
        text("--render-previews", &O::renderPreviews, "DIR", "draw the example pictures and end"),
        text("--preview-pack", &O::previewPack, "DIR", "art pack for them"),
        flag("--paint-previews", &O::paintPreviews, "draw the example pictures that the input asks for"),
        {"--cursor-at", "X Y", "draw the pointer here",
         [](O& o, Values& v) {
             const float x = v.real();
             o.cursorAt = {x, v.real()};
         }},
        number("--cursor-mode", &O::cursorMode, "order that the pointer gives"),
        text("--sidebar-page", &O::sidebarPage, "NAME", "state of the panels at start"),
        number("--load", &O::load, "load this save slot"),
        number("--save", &O::save, "save into this slot at start"),
        text("--saves-dir", &O::savesDir, "DIR", "folder for saved games"),
        text("--user-dir", &O::userDir, "DIR", "folder for settings, saves and the log"),
        text("--mp-downloads", &O::mpDownloads, "DIR", "folder for maps received from hosts"),
        {"--window", "WxH", "size of the window",
         [](O& o, Values& v) {
             const std::string size = v.text();
             const std::size_t x = size.find('x');
             if (x == std::string::npos) throw std::invalid_argument("window");
             o.windowWidth = std::stoi(size.substr(0, x));
             o.windowHeight = std::stoi(size.substr(x + 1));
         }},
        text("--resolution", &O::resolution, "auto|native|WxH", "resolution of the game"),
        text("--render-resolution", &O::renderResolution, "auto|full|half",
             "pixels of a high-density display"),
        text("--ui-scale", &O::uiScale, "auto|PERCENT", "size of panels and text"),
        {"--phone-layout", "", "panels for a phone", [](O& o, Values&) { o.layout = "phone"; }},
        {"--tablet-layout", "", "panels for a tablet", [](O& o, Values&) { o.layout = "tablet"; }},
        text("--ui-size", &O::uiSize, "tiny|small|normal", "size of the phone's panels"),
        {"--phone-menus", "F", "menus for a phone, in this scale",
         [](O& o, Values& v) { o.phoneMenus = v.real(); }},
        {"--safe-insets", "L,T,R,B", "edges that a display covers",
         [](O& o, Values& v) {
             std::array<float, 4> edges{};
             if (std::sscanf(v.text().c_str(), "%f,%f,%f,%f", &edges[0], &edges[1], &edges[2], &edges[3]) !=
                 4)
                 throw std::invalid_argument("insets");
             o.safeInsets = edges;
         }},

        text("--movie", &O::movie, "NAME|FILE", "play this film at start"),
        number("--movie-house", &O::movieHouse, "house it is played for"),
        text("--ps1", &O::ps1, "PATH", "image of the console version's disc"),
        text("--language", &O::language, "CODE", "language of everything"),
        text("--text-language", &O::textLanguage, "CODE", "language of texts"),
        text("--voices-language", &O::voicesLanguage, "CODE", "language of voices"),
        text("--movies-language", &O::moviesLanguage, "CODE", "language of films"),
        text("--translation", &O::translation, "DIR", "folder with a translation"),
        text("--ai-voices", &O::aiVoices, "DIR", "folder with generated voices"),
        text("--ru-text", &O::ruText, "pavrel|fixes|corvane|own", "which Russian text"),
        flag("--sound-test", &O::soundTest, "say where sounds come from and end"),
        flag("--safe-mode", &O::safeMode, "start in a window with careful graphics"),
    };
    return options;
}

// What one option means for others, once all are read.
void completeOptions(Options& o) {
    if (o.joinRoom.empty() && (o.join.starts_with("corvane:") || o.join.contains("/join/")))
        o.joinRoom = o.join;
    if (o.join.empty()) o.join = o.joinRoom;
    if (!o.server.empty() && o.joinRoom.empty()) o.joinRoom = o.join;
    if (o.map.empty() && o.load < 0 && (o.simtest || (o.smoke && o.menuScreenshot.empty())))
        o.map = formats::names::kTwoPlayerMap;
}

} // namespace

Options parseArgs(int argc, const char* const* argv) {
    Options options;
    if (argc > 1) options.args.assign(argv + 1, argv + argc);
    const std::vector<std::string> args = options.args;
    for (std::size_t i = 0; i < args.size(); ++i) {
        const std::string& name = args[i];
        const auto option = std::ranges::find(table(), name, &Option::name);
        if (option == table().end()) {
            if (name.starts_with("corvane://")) {
                options.joinRoom = name;
                options.skirmish = true;
            } else if (!name.starts_with("-psn_")) { // the desktop's process number
                SDL_Log("Ignoring unknown option %s", name.c_str());
            }
            continue;
        }
        try {
            Values values(args, i);
            option->read(options, values);
        } catch (const std::exception&) {
            SDL_Log("Bad value for option %s", std::string(option->name).c_str());
        }
    }
    completeOptions(options);
    return options;
}

std::string optionsHelp() {
    std::string help = "usage: corvane [OPTION...] [corvane://LINK]\n\n";
    for (const Option& option : table()) {
        const std::string left = std::format("  {} {}", option.name, option.values);
        help += std::format("{:<38}{}{}\n", left, left.size() < 38 ? "" : "\n" + std::string(38, ' '),
                            option.help);
    }
    return help;
}

std::string printableArguments(const std::vector<std::string>& args) {
    std::string result;
    for (std::size_t i = 0; i < args.size(); ++i)
        result += " " + (i > 0 && args[i - 1] == "--room-password" ? "***" : args[i]);
    return result;
}

} // namespace vyr::platform
