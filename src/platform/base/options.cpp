// One row for each option: its name, the shape of its values, what it does for the user, and how it is read.
#include "platform/base/options.h"
#include "formats/data/names.h"
#include "platform/base/numbers.h"

#include "platform/base/setting_rows.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>
#include <format>
#include <functional>
#include <ranges>
#include <span>
#include <stdexcept>
#include <string_view>

namespace vyr::platform {

namespace {

// The arguments that follow an option's name; a missing one is the empty text.
class Values {
public:
    // Holds a reference to the loop index of parseArgs(), so each value read here also moves that
    // loop past the argument.
    Values(std::span<const std::string> args, std::size_t& index) : args_(args), index_(index) {}

    // Does not look at what the argument is: in "--map --mute" the text "--mute" becomes the map's
    // name. At the end of the list the index stays put and the text is empty.
    std::string text() { return index_ + 1 < args_.size() ? args_[++index_] : std::string(); }
    // These throw when there is no number, and the option is skipped.
    int number() { return std::stoi(text()); }
    // As with number(), digits followed by something else still count: "1.5x" gives 1.5.
    float real() { return std::stof(text()); }
    // No number: 0.
    int loose() { return std::atoi(text().c_str()); }

private:
    // Only a view: the vector of arguments has to live as long as this object.
    std::span<const std::string> args_;
    std::size_t& index_;
};

// The views point at texts that must live as long as the table, such as literals. read may throw
// on a bad value; parseArgs() catches it and goes on with the next option, so a reader should
// fetch its values before it changes anything.
struct Option {
    std::string_view name;
    std::string_view values; // their shape, for the help
    std::string_view help;
    std::function<void(Options&, Values&)> read;
};

// --- Kinds of options --------------------------------------------------------------------------------------

Option flag(std::string_view name, bool Options::* field, std::string_view help) {
    // The captures are copies, because the function outlives this call inside the table.
    return {name, "", help, [=](Options& o, Values&) { o.*field = true; }};
}
Option text(std::string_view name, std::string Options::* field, std::string_view values,
            std::string_view help) {
    // A missing value stores the empty text, which for many options means the same as not giving
    // them.
    return {name, values, help, [=](Options& o, Values& v) { o.*field = v.text(); }};
}
Option number(std::string_view name, int Options::* field, std::string_view help) {
    // number() throws before the assignment, so a bad value keeps the field's default or the value
    // of an earlier option.
    return {name, "N", help, [=](Options& o, Values& v) { o.*field = v.number(); }};
}
Option loose(std::string_view name, int Options::* field, std::string_view help) {
    // Unlike number(), a missing or unreadable value is not refused: it stores 0.
    return {name, "N", help, [=](Options& o, Values& v) { o.*field = v.loose(); }};
}
// The 0 of an unreadable value is clamped too: with the limits 2 and 8, "--players" without a
// number gives 2 and "--players 12" gives 8.
Option loose(std::string_view name, int Options::* field, int lowest, int highest, std::string_view help) {
    return {name, "N", help,
            [=](Options& o, Values& v) { o.*field = std::clamp(v.loose(), lowest, highest); }};
}

// "original, enhanced or 3d" of "original|enhanced|3d".
std::string spoken(std::string_view choices) {
    // The last bar must go first, while it can still be told from the others: "idle|ai|rush"
    // becomes "idle|ai or rush" and then "idle, ai or rush". A single word has no bar and stays as
    // it is.
    std::string result(choices);
    if (const std::size_t last = result.rfind('|'); last != std::string::npos)
        result.replace(last, 1, " or ");
    for (std::size_t at; (at = result.find('|')) != std::string::npos;) result.replace(at, 1, ", ");
    return result;
}
// Any other word is refused with a message and leaves the option as if it were not given.
void refuse(std::string_view name, std::string_view choices, std::string& value) {
    // Copied into strings because a view need not end with a zero, which %s requires. The message
    // comes before the value is cleared, as it quotes it.
    SDL_Log("%s wants %s, not '%s'", std::string(name).c_str(), spoken(choices).c_str(), value.c_str());
    value.clear();
}
Option choice(std::string_view name, std::string Options::* field, std::string_view choices,
              std::string_view help) {
    return {name, choices, help, [=](Options& o, Values& v) {
                // The field is overwritten before the test, so a refused word also wipes out a
                // good one given earlier: "--pilot ai --pilot x" leaves no pilot.
                o.*field = v.text();
                if (!isOneOf(o.*field, choices)) refuse(name, choices, o.*field);
            }};
}

// The option of a setting.
Option setting(const SettingRow& row) {
    // The row is captured by reference, so the rows must live as long as the table of options. The
    // name, values and help are taken from the row itself, and the chosen value goes into
    // o.settings as text; applyOptions() hands it to the row later.
    return {row.option.name, row.option.values, row.option.help, [&row](Options& o, Values& v) {
                const SettingRow::Option& option = row.option;
                // An option without a value shape is a switch: it stores "on" and takes no
                // argument from the list.
                std::string value = option.values.empty() ? "on" : v.text();
                // Throws before the map is touched, so an earlier value of the same setting stays.
                // The text is stored as it was written, not as the parsed number.
                if (option.values == "N") static_cast<void>(std::stoi(value)); // throws when it is none
                if (option.accepts && !option.accepts(value)) refuse(option.name, option.values, value);
                // Empty means missing or refused. Erasing the key also drops an earlier value, and
                // applyOptions() then finds nothing to apply for this row. Otherwise the last of
                // several values wins.
                if (value.empty())
                    o.settings.erase(row.key);
                else
                    o.settings[row.key] = value;
            }};
}

// Splits at commas and leaves out empty parts: "3,,5" gives 3 and 5, and an empty text gives an
// empty list. read turns each part into a value.
template<class T> std::vector<T> listOf(const std::string& text, T (*read)(const std::string&)) {
    std::vector<T> result;
    for (std::size_t at = 0; at <= text.size();) {
        // The last part has no comma, so the end of the text stands in for it. The next start then
        // lies one past the end, which stops the loop.
        const std::size_t comma = std::min(text.find(',', at), text.size());
        if (comma > at) result.push_back(read(text.substr(at, comma - at)));
        at = comma + 1;
    }
    return result;
}

constexpr std::string_view kOnOff = "on|off";

// --- The options of settings -------------------------------------------------------------------------------

// Where the help tells of them: after the first option of each line. Settings that are not named here follow
// at the end.
constexpr std::string_view kPlaces[] = {
    "--camera-yaw --graphics",
    "--graphics-preset --art-pack --models3d --model-pack --infantry3d --terrain2d --terrain3d --shadows3d "
    "--reimagined --ground-detail --dust-haze --ground-dust --natural-grade --vehicle-wrecks --headlights "
    "--photo-terrain --ambient-occlusion --game-speed --map-surroundings --sand-drift --tilt-with-zoom "
    "--aerial-haze --time-of-day --lighting",
    "--quality --hdr --hdr-output --vsync",
    "--display --msaa --aniso --fps-limit --resolution3d --effects --effects-intensity --controls "
    "--smooth-driving --upgrade-reminder --smooth-camera --building-placement --attack-move "
    "--minimap-without-radar --wildlife --vehicle-animation --infantry-scale --panel-transparency --shroud "
    "--shroud-look --storm-lightning --health-bars --smooth-motion --group-numbers",
    "--tactical-pause --perf-overlay",
    "--window --resolution --render-resolution --ui-scale",
    "--tablet-layout --ui-size",
    "--language --text-language --voices-language --movies-language --translation --ai-voices --ru-text",
};

// Builds the full table from the hand-written options and one option for each setting that has an
// option name. The order decides only where the help shows them, except that the first of two
// equal names would win the search in parseArgs().
std::vector<Option> withSettings(std::vector<Option> others) {
    std::vector<Option> settings, all;
    for (const SettingRow& row : settingRows())
        if (!row.option.name.empty()) settings.push_back(setting(row));
    // Erasing makes iterators into settings invalid, so options are moved one by one and each is
    // searched for anew. Since a moved option leaves the list, it cannot appear in the table
    // twice.
    const auto move = [&](std::vector<Option>::iterator option) {
        all.push_back(std::move(*option));
        settings.erase(option);
    };
    for (Option& other : others) {
        // From here on the name is read from all.back(), because other has been moved from.
        all.push_back(std::move(other));
        for (const std::string_view place : kPlaces) {
            // The blank after the name makes it match as a whole; without it an option whose name
            // merely begins like the first word of a line would pull in that line's settings.
            if (!place.starts_with(std::format("{} ", all.back().name))) continue;
            // The first word is the option that has just been added. A word without a setting of
            // that name is passed over.
            for (const auto word : place | std::views::split(' ') | std::views::drop(1))
                if (const auto found = std::ranges::find(settings, std::string_view(word), &Option::name);
                    found != settings.end())
                    move(found);
            // An option has one line at most, so the other places need no look.
            break;
        }
    }
    while (!settings.empty()) move(settings.begin());
    return all;
}

// --- The table ---------------------------------------------------------------------------------------------

std::vector<Option> makeTable() {
    using O = Options;
    // The order here is the order of the help. Options are carried out in the order of the command
    // line instead, so where two write the same field the later argument wins.
    std::vector<Option> options{
        {"--help", "", "show this list", [](O& o, Values&) { o.help = true; }},

        text("--data", &O::dataDir, "DIR", "folder with the older game's data"),
        text("--install-from", &O::installFrom, "PATH",
             "import the game data from an installer or a disc first"),
        {"--install-from-cd", "PATH", "the same from a disc image or a disc's folder",
         [](O& o, Values& v) {
             // Shares the field with --install-from; the flag tells the two apart.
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
             // Takes two arguments, and the statements must keep this order: the address comes
             // first, the file second.
             o.httpGetUrl = v.text();
             o.httpGetFile = v.text();
         }},

        text("--map", &O::map, "NAME", "start this map or mission"),
        number("--play-as", &O::playAs, "side to play, 0 to 7"),
        text("--tileset", &O::tileset, "NAME", "draw the map with another tile set"),
        {"--screenshot", "FILE", "save a picture of the last frame and end",
         [](O& o, Values& v) {
             // A picture implies a scripted run, so --smoke need not be given with it.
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
             // At least 1, since the number is a rate that frame time is divided by. A bad number
             // throws here, and then recordFpsGiven stays false as well.
             o.recordFps = std::max(v.number(), 1);
             o.recordFpsGiven = true;
         }},
        {"--at", "X Y", "start with the view on this cell",
         [](O& o, Values& v) {
             // X is read before Y. If either is no number the exception comes before the
             // assignment, so the cell keeps its former value.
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
             // Any word other than easy and hard, even a missing one, counts as normal: 1.
             const std::string word = v.text();
             o.difficulty = word == "easy" ? 0 : word == "hard" ? 2 : 1;
         }},
        {"--seed", "N", "seed of the random numbers",
         [](O& o, Values& v) { o.seed = static_cast<std::uint32_t>(std::stoul(v.text())); }},
        number("--pilot-from", &O::pilotFrom, "tick at which the probe's player starts"),
        number("--build-limit", &O::buildLimit, "buildings after which the probe's player builds only silos"),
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

        {"--hq", "", "the same as --graphics enhanced",
         [](O& o, Values&) { o.settings["graphics"] = "enhanced"; }},
        {"--classic-ui", "", "the same as --graphics original",
         [](O& o, Values&) { o.settings["graphics"] = "original"; }},
        choice("--graphics-preset", &O::graphicsPreset, "original|enhanced|3d|3d-classic",
               "a look with everything that goes with it"),
        text("--quality", &O::quality, "low|medium|high", "quality of the 3D look"),
        text("--display", &O::display, "B,C,G,S", "brightness, contrast, gamma and saturation"),

        flag("--reveal", &O::reveal, "draw the whole map"),
        flag("--classic-peek", &O::classicPeek, "show the original look as its key does"),
        flag("--tactical-pause", &O::tacticalPause, "start paused, with orders allowed"),
        {"--kill-building", "X Y", "destroy the building on this cell",
         [](O& o, Values& v) {
             // Both numbers have to be there before the field changes, as with --at.
             const int x = v.number();
             o.killBuilding = {x, v.number()};
         }},
        flag("--no-music", &O::noMusic, "no music"),

        flag("--skirmish", &O::skirmish, "play --map as a skirmish"),
        loose("--skirmish-ai", &O::skirmishAi, "computer opponents, 1 to 7"),
        {"--mp-local-sides", "A,B,...", "sides that are played on this computer",
         [](O& o, Values& v) {
             // The type is named because it cannot be deduced from a lambda; with it, the lambda
             // converts to the function pointer. Each entry is forced into 0 to 7: "0,9,x" gives
             // 0, 7 and 0. Equal sides are not merged.
             o.mpLocalSides = listOf<int>(
                 v.text(), [](const std::string& s) { return std::clamp(std::atoi(s.c_str()), 0, 7); });
             o.skirmish = true;
         }},
        {"--mp-colours", "RRGGBB,...", "their colours",
         [](O& o, Values& v) {
             // Read as hexadecimal without a leading mark, and cut to the low 24 bits: "FF8000"
             // gives 0xFF8000, and "80FF8000" gives the same. A part that is no number becomes 0,
             // which is black.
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
             // May be an address, a link or a room's code; completeOptions() sorts that out once
             // all options are known.
             o.join = v.text();
             o.skirmish = true;
         }},
        loose("--port", &O::port, "port of a hosted network game"),
        loose("--players", &O::players, 2, 8, "human players to wait for"),
        flag("--mp-headless", &O::mpHeadless, "play the network game without a window"),
        loose("--mp-sabotage", &O::mpSabotage, "tick at which this player goes out of step"),
        text("--name", &O::name, "TEXT", "player name"),
        loose("--mp-timeout", &O::mpTimeout, "seconds until a headless game gives up"),
        loose("--mp-delay", &O::mpDelay, 0, 60, "ticks between an order and its execution"),
        {"--mp-rules", "RULE,...",
         "rules of a hosted game: modern, modern-ai, rally, queue, attack-move,\n"
         "pause, unlimited-units, unlimited-orders, starport-retry, top-row or none",
         [](O& o, Values& v) {
             // The flag keeps an empty list of rules apart from an option that was not given.
             o.mpRules = v.text();
             o.mpRulesGiven = true;
         }},
        text("--mp-mode", &O::mpMode, "versus|coop|campaign", "kind of a hosted game"),
        {"--mp-mission", "NAME", "host this campaign mission",
         [](O& o, Values& v) {
             // A mission implies the campaign mode, but a --mp-mode that stands later on the
             // command line replaces it again.
             o.mpMission = v.text();
             o.mpMode = "campaign";
         }},
        flag("--mp-ally", &O::mpAlly, "the partner plays the mission's ally, as --mp-coop ally does"),
        text("--mp-coop", &O::mpCoop, "shared|ally|own", "what the partner plays in a mission"),
        text("--coop-table", &O::coopTable, "FILE", "write the table of co-op missions and end"),
        text("--coop-review", &O::coopReview, "DIR", "with a picture of each mission in this folder"),
        loose("--mp-pause-test", &O::mpPauseTest, "tick at which a headless player pauses"),
        loose("--mp-surrender", &O::mpSurrender, "tick at which a headless player gives up"),
        {"--mp-pauses", "N|unlimited", "pauses each player has",
         [](O& o, Values& v) {
             const std::string value = v.text();
             // -1 is kept for "unlimited" alone: a typed "-1" is clamped to 0, and "200" to 99.
             o.mpPauses = value == "unlimited" ? -1 : std::clamp(std::atoi(value.c_str()), 0, 99);
         }},
        text("--mp-pause-who", &O::mpPauseWho, "free|consent",
             "with the rule pause: must the others agree to one?"),
        loose("--mp-pause-max", &O::mpPauseMax, 0, 3600, "with the rule pause: the longest in seconds"),
        {"--mp-pause-orders", kOnOff, "with the rule pause: orders during one",
         [](O& o, Values& v) { o.mpPauseOrders = v.text() == "off" ? 0 : 1; }},
        {"--mp-day-night", "off|day|dusk|night|dawn", "time of day of a hosted game",
         [](O& o, Values& v) {
             // The position in this list plus one is the stored number: "day" gives 1, "dusk" 2,
             // "night" 3 and "dawn" 4. "off" is not listed and gives 0, as does an unknown word,
             // so the order of the words must not change.
             constexpr std::string_view words[] = {"day", "dusk", "night", "dawn"};
             const auto* found = std::ranges::find(words, v.text());
             o.mpDayNight = found == std::end(words) ? 0 : static_cast<int>(found - words) + 1;
         }},
        {"--mp-load", "FILE", "host a saved network game",
         [](O& o, Values& v) {
             // Loading makes this computer the host, so --host is not needed with it.
             o.mpLoad = v.text();
             o.host = o.skirmish = true;
         }},
        loose("--mp-leave", &O::mpLeave, "tick at which a headless player leaves"),
        loose("--mp-save", &O::mpSave, "tick at which a headless player saves"),
        text("--mp-vote", &O::mpVote, "yes|no", "how a headless player answers who asks for a pause"),
        text("--mp-replay", &O::mpReplay, "FILE", "where a headless game writes its replay"),
        text("--replay", &O::replay, "FILE", "play a replay"),
        flag("--replay-verify", &O::replayVerify, "check it without a window and end"),
        text("--server", &O::server, "ADDRESS", "server of online games, or several: EU=HOST:PORT,US=..."),
        text("--region", &O::region, "NAME", "region of online games"),
        {"--room", "public|private", "host an online game; a private one is in no list",
         [](O& o, Values& v) {
             // The word is stored unchecked; giving the option at all already makes this run a
             // host.
             o.room = v.text();
             o.host = o.skirmish = true;
         }},
        text("--room-password", &O::roomPassword, "TEXT", "password of the room"),
        text("--room-name", &O::roomName, "TEXT", "name of the room"),
        {"--join-room", "CODE", "join an online game; a corvane:// link alone does the same",
         [](O& o, Values& v) {
             // completeOptions() copies this into join when no --join was given.
             o.joinRoom = v.text();
             o.skirmish = true;
         }},
        flag("--mp-no-punch", &O::mpNoPunch, "connect through the server only"),

        text("--menu-screenshot", &O::menuScreenshot, "FILE", "save a picture of a menu page and end"),
        text("--menu-page", &O::menuPage, "NAME", "that page"),
        text("--render-previews", &O::renderPreviews, "DIR",
             "draw the example pictures of the graphics options and end"),
        text("--preview-pack", &O::previewPack, "DIR", "the only art pack for them"),
        text("--render-clips", &O::renderClips, "DIR", "draw the clips of the options' help and end"),
        text("--only-clip", &O::onlyClip, "NAME", "of them this one"),
        flag("--paint-previews", &O::paintPreviews, "draw the example pictures that the input asks for"),
        {"--cursor-at", "X Y", "draw the pointer here",
         [](O& o, Values& v) {
             // Two reals in a fixed order; a missing one leaves the pointer's place unchanged.
             const float x = v.real();
             o.cursorAt = {x, v.real()};
         }},
        number("--cursor-mode", &O::cursorMode, "order that the pointer gives"),
        text("--sidebar-page", &O::sidebarPage, "NAME", "state of the panels at start"),
        number("--load", &O::load, "load this save slot; the menu's first one is 0"),
        number("--save", &O::save, "save into this slot at start, over what is there"),
        text("--saves-dir", &O::savesDir, "DIR", "folder for saved games"),
        text("--user-dir", &O::userDir, "DIR", "folder for settings, saves and the log"),
        text("--mp-downloads", &O::mpDownloads, "DIR", "folder for maps received from hosts"),
        {"--window", "WxH", "size of the window",
         [](O& o, Values& v) {
             const std::string size = v.text();
             const std::size_t x = size.find('x');
             // Without an "x" there are no two numbers to read. The exception makes parseArgs()
             // log the option as a bad value. "1280x720" is cut into "1280" and "720".
             if (x == std::string::npos) throw std::invalid_argument("window");
             o.windowWidth = std::stoi(size.substr(0, x));
             o.windowHeight = std::stoi(size.substr(x + 1));
         }},
        {"--phone-layout", "", "panels for a phone",
         [](O& o, Values&) { o.settings["touchLayout"] = "phone"; }},
        {"--tablet-layout", "", "buttons for a tablet, from the first frame on",
         [](O& o, Values&) { o.settings["touchLayout"] = "tablet"; }},
        {"--phone-menus", "F", "a phone with so many pixels to a point",
         [](O& o, Values& v) { o.phoneMenus = v.real(); }},
        {"--safe-insets", "auto|L,T,R,B", "edges that the display covers, in points",
         [](O& o, Values& v) {
             const std::string edges = v.text();
             // Tested here so that the user is told at once; the text itself is what gets stored.
             // "44,0,44,21" passes, while three numbers or a word other than "auto" throw and
             // leave an earlier setting in place.
             if (edges != "auto" && !insetsFrom(edges)) throw std::invalid_argument("insets");
             o.settings["safeInsets"] = edges;
         }},

        text("--movie", &O::movie, "NAME|FILE", "play this film at start"),
        number("--movie-house", &O::movieHouse, "house it is played for"),
        text("--ps1", &O::ps1, "PATH", "image of the console version's disc"),
        text("--language", &O::language, "CODE",
             "language of everything: en, fr, de, es, ru-ps1, ru-pc or ru-ai"),
        flag("--sound-test", &O::soundTest, "say where sounds come from and end"),
        flag("--safe-mode", &O::safeMode, "start in a window with careful graphics"),
    };
    return withSettings(std::move(options));
}

// Built at the first call and then kept, so parseArgs() can compare iterators from separate calls
// and optionsHelp() shows exactly what can be parsed.
const std::vector<Option>& table() {
    static const std::vector<Option> options = makeTable();
    return options;
}

// What one option means for others, once all are read.
void completeOptions(Options& o) {
    // The order of these steps matters. A link given to --join is first recognised as a room; then
    // a room alone fills join, so that later code finds a target there; last, a server turns a
    // plain --join value into a room's code. For example, "--server S --join ABCD" ends with ABCD
    // in both fields, whereas "--join HOST" without a server leaves joinRoom empty.
    if (o.joinRoom.empty() && (o.join.starts_with("corvane:") || o.join.contains("/join/")))
        o.joinRoom = o.join;
    if (o.join.empty()) o.join = o.joinRoom;
    if (!o.server.empty() && o.joinRoom.empty()) o.joinRoom = o.join;
    // Scripted runs need something to play. The default map is used only if no map and no save
    // slot was given; a picture of a menu page needs no map either, unless the simulation test is
    // on.
    if (o.map.empty() && o.load < 0 && (o.simtest || (o.smoke && o.menuScreenshot.empty())))
        o.map = formats::names::kTwoPlayerMap;
}

} // namespace

// Goes through the arguments once, from left to right. Unknown options and bad values are logged
// and skipped, so this returns usable options for whatever is typed. Relations between options are
// settled at the end, when their order no longer matters.
Options parseArgs(int argc, const char* const* argv) {
    Options options;
    // Leaves out the program's name. The test also covers an argc of 0, where argv + 1 would lie
    // beyond the end of the range.
    if (argc > 1) options.args.assign(argv + 1, argv + argc);
    // Values looks into this copy, so a reader that changes options cannot move the arguments away
    // beneath it.
    const std::vector<std::string> args = options.args;
    for (std::size_t i = 0; i < args.size(); ++i) {
        const std::string& name = args[i];
        // The whole argument must equal the name: "--map=X" is not split and counts as unknown.
        const auto option = std::ranges::find(table(), name, &Option::name);
        if (option == table().end()) {
            // A link needs no option in front, so that the desktop can start the program with it.
            if (name.starts_with("corvane://")) {
                options.joinRoom = name;
                options.skirmish = true;
            } else if (!name.starts_with("-psn_")) { // the desktop's process number
                SDL_Log("Ignoring unknown option %s", name.c_str());
            }
            continue;
        }
        try {
            // Advances i past what the option reads. An argument that turns out to be bad has been
            // passed by then too, so it is not looked up as an option in the next round.
            Values values(args, i);
            option->read(options, values);
        } catch (const std::exception&) {
            SDL_Log("Bad value for option %s", std::string(option->name).c_str());
        }
    }
    // Has to wait until the loop is done, because it asks which options are still empty.
    completeOptions(options);
    return options;
}

std::string optionsHelp() {
    std::string help = "usage: corvane [OPTION...] [corvane://LINK]\n\n";
    for (const Option& option : table()) {
        // The column is 38 characters wide, with two blanks in front of the name. Options without
        // values get a trailing blank, which the padding hides.
        const std::string left = std::format("  {} {}", option.name, option.values);
        std::string wrapped(option.help);
        // Indents what follows the first line break, so a help text can have two lines in the
        // column; a third would begin at the left edge.
        if (const std::size_t end = wrapped.find('\n'); end != std::string::npos)
            wrapped.insert(end + 1, 38, ' ');
        // A left part of 38 characters or more would touch the help text, so the help then starts
        // on a line of its own, indented by 38. Shorter ones are padded to the column.
        help +=
            std::format("{:<38}{}{}\n", left, left.size() < 38 ? "" : "\n" + std::string(38, ' '), wrapped);
    }
    return help;
}

// Joins the arguments for output, each with a blank in front, and replaces the one after
// --room-password: "--room-password abc" becomes " --room-password ***". All other values appear
// as they were given.
std::string printableArguments(const std::vector<std::string>& args) {
    std::string result;
    for (std::size_t i = 0; i < args.size(); ++i)
        result += " " + (i > 0 && args[i - 1] == "--room-password" ? "***" : args[i]);
    return result;
}

} // namespace vyr::platform
