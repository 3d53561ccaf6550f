// settings.ini: one line for each setting, written whole in the order of kRows. Reading forgives everything:
// unknown lines are skipped, values out of range are brought into it, and what an older file lacks is filled
// in by migrate().
#include "platform/base/numbers.h"
#include "platform/base/safefs.h"
#include "platform/base/settings.h"
#include "platform/base/settings_words.h"
#include "platform/base/user_folders.h"

#include "formats/text/translations.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <format>
#include <functional>
#include <initializer_list>
#include <map>
#include <ostream>
#include <sstream>

namespace vyr::platform {

namespace {

struct Row {
    std::string_view key;
    std::function<void(Settings&, const std::string&)> read; // none: only the line's presence counts
    std::function<std::string(const Settings&)> write;       // none: a key of older files
};

// --- Kinds of rows -----------------------------------------------------------------------------------------

// Only the words that differ from the fallback are compared, so a flag has a safe side.
Row flag(std::string_view key, bool Settings::* field, std::string_view on, std::string_view off,
         std::initializer_list<std::string_view> special, bool specialValue) {
    const std::vector<std::string_view> list = special;
    return {
        key,
        [=](Settings& s, const std::string& v) { s.*field = std::ranges::contains(list, v) == specialValue; },
        [=](const Settings& s) { return std::string(s.*field ? on : off); }};
}
Row onOff(std::string_view key, bool Settings::* field) {
    return flag(key, field, "on", "off", {"on", "1"}, true);
}
Row onUnlessOff(std::string_view key, bool Settings::* field) {
    return flag(key, field, "on", "off", {"off", "0"}, false);
}
Row oneUnlessZero(std::string_view key, bool Settings::* field) {
    return flag(key, field, "1", "0", {"0"}, false);
}
Row zeroUnlessOne(std::string_view key, bool Settings::* field) {
    return flag(key, field, "1", "0", {"1"}, true);
}
Row twoWords(std::string_view key, bool Settings::* field, std::string_view on) {
    return flag(key, field, on, "original", {on}, true);
}

Row word(std::string_view key, int Settings::* field, const words::Words& words) {
    return {key, [=, &words](Settings& s, const std::string& v) { s.*field = words.valueOf(v); },
            [=, &words](const Settings& s) { return std::string(words.wordOf(s.*field)); }};
}

Row number(std::string_view key, int Settings::* field, int fallback, int lowest, int highest) {
    return {key,
            [=](Settings& s, const std::string& v) {
                s.*field = std::clamp(intFrom(v).value_or(fallback), lowest, highest);
            },
            [=](const Settings& s) { return std::to_string(s.*field); }};
}

struct Step {
    int from, value;
};
// The value of the first step that the number reaches, else the last one's.
Row stepped(std::string_view key, int Settings::* field, int fallback, std::initializer_list<Step> steps) {
    const std::vector<Step> list = steps;
    return {key,
            [=](Settings& s, const std::string& v) {
                const int n = intFrom(v).value_or(fallback);
                const auto step = std::ranges::find_if(list, [&](const Step& st) { return n >= st.from; });
                s.*field = step == list.end() ? list.back().value : step->value;
            },
            [=](const Settings& s) { return std::to_string(s.*field); }};
}

Row volume(std::string_view key, float Settings::* field) {
    return {key,
            [=](Settings& s, const std::string& v) {
                if (const auto n = realFrom(v)) s.*field = static_cast<float>(std::clamp(*n, 0.0, 1.0));
            },
            [=](const Settings& s) { return std::format("{:.6g}", s.*field); }};
}
template<class Real> Row real(std::string_view key, Real Settings::* field) {
    return {key,
            [=](Settings& s, const std::string& v) { s.*field = static_cast<Real>(realFrom(v).value_or(0)); },
            [=](const Settings& s) { return std::format("{:.6g}", s.*field); }};
}

Row text(std::string_view key, std::string Settings::* field, std::string_view ifEmpty = "") {
    return {key, [=](Settings& s, const std::string& v) { s.*field = v.empty() ? std::string(ifEmpty) : v; },
            [=](const Settings& s) { return s.*field; }};
}
Row folder(std::string_view key, std::string Settings::* field) {
    return {key, [=](Settings& s, const std::string& v) { s.*field = expandPortablePath(v); },
            [=](const Settings& s) { return contractPortablePath(s.*field); }};
}
// "auto" or one of the words.
Row oneOf(std::string_view key, std::string Settings::* field,
          std::initializer_list<std::string_view> words) {
    const std::vector<std::string_view> list = words;
    return {
        key,
        [=](Settings& s, const std::string& v) { s.*field = std::ranges::contains(list, v) ? v : "auto"; },
        [=](const Settings& s) { return s.*field; }};
}

// Tells a later reader that the file has been through a migration.
Row marker(std::string_view key, std::string_view value) {
    return {key, nullptr, [=](const Settings&) { return std::string(value); }};
}

// --- Rows of their own -------------------------------------------------------------------------------------

std::string_view presetToWrite(const Settings& s) {
    using enum Settings::GraphicsPreset;
    Settings::GraphicsPreset preset = s.graphicsPreset;
    if (preset != Custom && (preset == None || !s.matchesPreset(preset))) {
        const auto candidates = {Original, Enhanced, ThreeD, ThreeDClassic};
        const auto found = std::ranges::find_if(candidates, [&](auto p) { return s.matchesPreset(p); });
        preset = found == candidates.end() ? Custom : *found;
    }
    return words::kGraphicsPreset.wordOf(static_cast<int>(preset));
}

const Row kGraphicsPresetRow{
    "graphicsPreset",
    [](Settings& s, const std::string& v) { s.graphicsPreset = Settings::graphicsPresetFrom(v); },
    [](const Settings& s) { return std::string(presetToWrite(s)); }};

const Row kInfantryScaleRow{
    "infantryScale",
    [](Settings& s, const std::string& v) { s.infantryScale = Settings::infantryScaleFrom(v); },
    [](const Settings& s) { return std::to_string(s.infantryScale); }};

const Row kGameSpeedRow{"gameSpeed",
                        [](Settings& s, const std::string& v) {
                            s.gameSpeed = std::clamp(intFrom(v).value_or(75), Settings::kMinGameSpeed,
                                                     Settings::kMaxGameSpeed);
                            s.gameSpeedStored = true;
                        },
                        [](const Settings& s) { return std::to_string(s.gameSpeed); }};

const Row kAutoSaveRow{"autoSave",
                       [](Settings& s, const std::string& v) {
                           const int minutes = intFrom(v).value_or(0);
                           s.autoSave = minutes == 5 || minutes == 10 || minutes == 15 ? minutes : 0;
                       },
                       [](const Settings& s) { return std::to_string(s.autoSave); }};

const Row kRussianTextRow{
    "russianText",
    [](Settings& s, const std::string& v) { s.russianText = formats::lang::ruTextFromCode(v) ? v : "fixes"; },
    [](const Settings& s) { return s.russianText; }};
const Row kOldRussianTextRow{"russianTextFixes",
                             [](Settings& s, const std::string& v) {
                                 if (v == "0" && s.russianText == "fixes") s.russianText = "pavrel";
                             },
                             nullptr};

// --- The table ---------------------------------------------------------------------------------------------

const std::vector<Row>& rows() {
    using S = Settings;
    static const std::vector<Row> table{
        folder("dataDir", &S::dataDir),
        word("graphics", &S::graphics, words::kGraphics),
        kGraphicsPresetRow,
        text("artPack", &S::artPack, "upscaled"),
        word("models3d", &S::models3d, words::kModels3d),
        word("infantry3d", &S::infantry3d, words::kInfantry3d),
        text("modelPack", &S::modelPack),
        oneUnlessZero("artPackUpdateCheck", &S::artPackUpdateCheck),
        text("artPackManifestUrl", &S::artPackManifestUrl),
        oneUnlessZero("firstRunArtPackAsked", &S::firstRunArtPackAsked),
        text("appUpdateUrl", &S::appUpdateUrl),
        word("terrain3d", &S::terrain3d, words::kTerrain3d),
        word("terrain2d", &S::terrain2d, words::kTerrain2d),
        word("classicView", &S::classicView, words::kClassicView),
        onUnlessOff("shadows3d", &S::shadows3d),
        onOff("reimagined", &S::reimagined),
        word("groundDetail", &S::groundDetail, words::kGroundDetail),
        onOff("dustHaze", &S::dustHaze),
        onOff("groundDust", &S::groundDust),
        onOff("tiltWithZoom", &S::tiltWithZoom),
        onOff("aerialHaze", &S::aerialHaze),
        onOff("sandDrift", &S::sandDrift),
        onOff("mapSurroundings", &S::mapSurroundings),
        onOff("mapSurroundingsFull", &S::mapSurroundingsFull),
        onOff("naturalGrade", &S::naturalGrade),
        onOff("vehicleWrecks", &S::vehicleWrecks),
        word("headlights", &S::headlights, words::kHeadlights),
        onOff("photoTerrain", &S::photoTerrain),
        onOff("ambientOcclusion", &S::ambientOcclusion),
        word("timeOfDay", &S::timeOfDay, words::kTimeOfDay),
        marker("cycleDefault", "1"),
        real("cyclePhase", &S::cyclePhase),
        real("lastZoom", &S::lastZoom),
        word("lighting", &S::lighting, words::kLighting),
        onOff("hdr", &S::hdr),
        onOff("hdrOutput", &S::hdrOutput),
        stepped("msaa", &S::msaa, 4, {{4, 4}, {2, 2}, {1, 1}}),
        stepped("aniso", &S::aniso, 1, {{16, 16}, {4, 4}, {1, 1}}),
        word("resolution3d", &S::resolution3d, words::kResolution3d),
        word("vsync", &S::vsync, words::kVsync),
        oneOf("gpuDriver", &S::gpuDriver, {"vulkan", "direct3d12", "direct3d11"}),
        oneOf("fullscreenStyle", &S::fullscreenStyle, {"desktop", "window"}),
        oneOf("cursorStyle", &S::cursorStyle, {"system", "game"}),
        oneOf("resizeFlush", &S::resizeFlush, {"blank", "idle", "skip", "wait", "rebuild", "hide"}),
        oneOf("presentMode", &S::presentMode, {"vsync", "immediate"}),
        oneOf("fullscreenGap", &S::fullscreenGap, {"-1", "0", "1", "2"}),
        oneOf("gpuSync3d", &S::gpuSync3d, {"off", "fence"}),
        oneOf("vkExclusiveFullscreen", &S::vkExclusiveFullscreen, {"disallow", "allow", "default"}),
        oneOf("vkMinImages", &S::vkMinImages, {"2", "3"}),
        oneOf("fullscreenTopmost", &S::fullscreenTopmost, {"on", "off"}),
        oneOf("msaaAmdD3d12", &S::msaaAmdD3d12, {"on", "off"}),
        oneOf("uploadBands", &S::uploadBands, {"on", "off"}),
        stepped("fpsLimit", &S::fpsLimit, -1,
                {{240, 240}, {144, 144}, {120, 120}, {60, 60}, {30, 30}, {0, 0}, {-1, -1}}),
        marker("fpsLimitRev", "1"),
        marker("minimapRev", "1"),
        number("brightness", &S::brightness, 0, -50, 50),
        number("contrast", &S::contrast, 0, -50, 50),
        number("gamma", &S::gamma, 100, 80, 140),
        number("saturation", &S::saturation, 0, -50, 50),
        word("effects", &S::effects, words::kEffects),
        word("effectsIntensity", &S::effectsIntensity, words::kEffectsIntensity),
        word("vehicleAnimation", &S::vehicleAnimation, words::kVehicleAnimation),
        word("shroud", &S::shroud, words::kShroud),
        word("shroudLook", &S::shroudLook, words::kShroudLook),
        onOff("stormLightning", &S::stormLightning),
        word("healthBars", &S::healthBars, words::kHealthBars),
        word("groupNumbers", &S::groupNumbers, words::kGroupNumbers),
        kInfantryScaleRow,
        marker("infantryRev", "1"),
        word("panelTransparency", &S::panelTransparency, words::kPanelTransparency),
        zeroUnlessOne("fullscreen", &S::fullscreen),
        stepped("fullscreenScale", &S::fullscreenScale, 100, {{88, 100}, {71, 75}, {58, 67}, {0, 50}}),
        volume("musicVolume", &S::musicVolume),
        oneUnlessZero("musicShuffle", &S::musicShuffle),
        volume("soundVolume", &S::soundVolume),
        kGameSpeedRow,
        number("scrollRate", &S::scrollRate, 20, S::kMinScrollRate, S::kMaxScrollRate),
        word("controls", &S::controls, words::kControls),
        oneUnlessZero("smoothMotion", &S::smoothMotion),
        zeroUnlessOne("perfOverlay", &S::perfOverlay),
        text("deviceProfile", &S::deviceProfile),
        word("renderResolution", &S::renderResolution, words::kRenderResolution),
        word("productionQueue", &S::productionQueue, words::kProductionQueue),
        oneUnlessZero("cheats", &S::cheats),
        oneUnlessZero("rallyPoints", &S::rallyPoints),
        twoWords("unitMovement", &S::unitMovement, "modern"),
        oneUnlessZero("starportRetry", &S::starportRetry),
        oneUnlessZero("buildTopRow", &S::buildTopRow),
        oneUnlessZero("modernAi", &S::modernAi),
        oneUnlessZero("attackMove", &S::attackMove),
        word("scrollDevice", &S::scrollDevice, words::kScrollDevice),
        oneUnlessZero("rightDragKeepsSelection", &S::rightDragKeepsSelection),
        twoWords("announcer", &S::announcer, "modern"),
        oneUnlessZero("tacticalPause", &S::tacticalPause),
        word("minimapWithoutRadar", &S::minimapWithoutRadar, words::kMinimapNav),
        onOff("wildlife", &S::wildlife),
        marker("wildlifeRev", "2"),
        oneUnlessZero("smoothCamera", &S::smoothCamera),
        oneUnlessZero("upgradeReminder", &S::upgradeReminder),
        oneOf("cursorSize", &S::cursorSize, {"100", "150", "200", "300"}),
        oneUnlessZero("shiftAddsGroup", &S::shiftAddsGroup),
        kAutoSaveRow,
        oneUnlessZero("smoothDriving", &S::smoothDriving),
        word("buildingPlacement", &S::buildingPlacement, words::kBuildingPlacement),
        marker("buildingPlacementRev", "3"),
        twoWords("orderLimit", &S::orderLimit, "unlimited"),
        twoWords("unitLimit", &S::unitLimit, "unlimited"),
        oneUnlessZero("cutscenes", &S::cutscenes),
        oneUnlessZero("introOnStartup", &S::introOnStartup),
        oneUnlessZero("introSeen", &S::introSeen),
        folder("ps1Image", &S::ps1Image),
        text("language", &S::language, "en"),
        text("languageText", &S::languageText),
        text("languageVoices", &S::languageVoices),
        text("languageMovies", &S::languageMovies),
        folder("translationDir", &S::translationDir),
        folder("aiVoicesDir", &S::aiVoicesDir),
        kRussianTextRow,
        kOldRussianTextRow,
        text("resolution", &S::resolution, "auto"),
        text("uiScale", &S::uiScale, "auto"),
        word("touchLayout", &S::touchLayout, words::kTouchLayout),
        word("phoneUiSize", &S::phoneUiSize, words::kPhoneUiSize),
        text("quickBuildPins", &S::quickBuildPins),
        text("quickBuildCounts", &S::quickBuildCounts),
        text("skirmishMap", &S::skirmishMap),
        number("skirmishHouse", &S::skirmishHouse, 0, 0, 2),
        number("skirmishAi", &S::skirmishAi, 1, 1, 7),
        number("skirmishTech", &S::skirmishTech, 7, 1, 9),
        number("skirmishCredits", &S::skirmishCredits, 5000, 0, 100000),
        number("skirmishDifficulty", &S::skirmishDifficulty, 1, 0, 2),
        number("skirmishUnits", &S::skirmishUnits, 10, 0, 10),
        number("skirmishWorms", &S::skirmishWorms, 0, 0, 3),
        number("skirmishColour", &S::skirmishColour, 0, 0, 7),
        number("customColour", &S::customColour, 0, 0, 0xFFFFFF),
        zeroUnlessOne("skirmishCrates", &S::skirmishCrates),
        text("playerName", &S::playerName),
        text("mpLastIp", &S::mpLastIp),
        number("mpPort", &S::mpPort, 47100, 1024, 65535),
        number("mpMode", &S::mpMode, 0, 0, 2),
        text("mpRegion", &S::mpRegion),
        zeroUnlessOne("mpRelayOnly", &S::mpRelayOnly),
        oneUnlessZero("mpOnlinePublic", &S::mpOnlinePublic),
        text("mpRoomCode", &S::mpRoomCode),
    };
    return table;
}

// --- Reading -----------------------------------------------------------------------------------------------

using Seen = std::map<std::string, std::string>; // every key of the file with its last value

Seen readLines(Settings& settings, std::string_view all) {
    Seen seen;
    if (all.starts_with("\xEF\xBB\xBF")) all.remove_prefix(3);
    std::istringstream in{std::string(all)};
    for (std::string line; std::getline(in, line);) {
        if (line.ends_with('\r')) line.pop_back();
        const std::size_t equals = line.find('=');
        if (equals == std::string::npos || line.starts_with('#')) continue;
        const std::string key = line.substr(0, equals), value = line.substr(equals + 1);
        settings.set(key, value);
        seen[key] = value;
    }
    return seen;
}

// Gives an older file's settings what later releases made the default. The order matters.
void migrate(Settings& s, const Seen& seen) {
    using enum Settings::GraphicsPreset;
    const auto had = [&](const char* key) { return seen.contains(key); };
    const auto last = [&](const char* key) { return had(key) ? seen.at(key) : std::string(); };
    const bool modern = s.graphicsPreset == Enhanced || s.graphicsPreset == ThreeD;
    const auto on = [&](bool when, const char* key, bool Settings::* field) {
        if (when && !had(key)) s.*field = true;
    };

    if (last("hq") == "1" && !had("graphics")) s.graphics = Settings::kEnhancedLook;
    if (!had("shroud")) s.shroud = s.effects == 1 ? 1 : 0;
    if (!had("lighting") && modern) s.lighting = 1;
    if (s.timeOfDay == 0 && !had("cycleDefault") && modern) s.timeOfDay = 4;
    if (!had("orderLimit") && modern) s.orderLimit = s.unitLimit = true;
    on(modern, "attackMove", &Settings::attackMove);
    on(modern, "announcer", &Settings::announcer);
    on(modern, "tacticalPause", &Settings::tacticalPause);
    if (s.minimapWithoutRadar == 1 && !had("minimapRev")) s.minimapWithoutRadar = 0;
    if (s.fpsLimit == 0 && !had("fpsLimitRev")) s.fpsLimit = -1;
    if (!had("wildlife") || !had("wildlifeRev")) s.wildlife = s.graphics != Settings::kOriginalLook;
    if (!had("infantryRev")) s.infantryScale = 125;
    on(modern, "smoothCamera", &Settings::smoothCamera);
    if (s.graphics != Settings::kOriginalLook && !had("autoSave")) s.autoSave = 10;
    on(modern, "upgradeReminder", &Settings::upgradeReminder);
    on(modern, "smoothDriving", &Settings::smoothDriving);
    on(modern, "unitMovement", &Settings::unitMovement);
    on(modern || s.graphicsPreset == ThreeDClassic, "starportRetry", &Settings::starportRetry);
    on(modern || s.graphicsPreset == ThreeDClassic, "buildTopRow", &Settings::buildTopRow);
    on(s.graphicsPreset == ThreeD && s.deviceProfile != "lite", "reimagined", &Settings::reimagined);

    const bool placementCurrent = intFrom(last("buildingPlacementRev")).value_or(0) >= 3;
    if (s.graphicsPreset != Original &&
        (!had("buildingPlacement") || (s.buildingPlacement == 1 && !placementCurrent)))
        s.buildingPlacement = 2;

    if (!modern) return;
    if (!had("msaa")) {
        s.applyQuality(Settings::Quality::High);
        s.hdrOutput = true;
    }
    // The presets once stood on the designed ground.
    Settings faithful = s;
    if (s.terrain2d == 2) faithful.terrain2d = 3;
    if (s.graphicsPreset == ThreeD && s.terrain3d == 1) faithful.terrain3d = 2;
    if (!s.matchesPreset(s.graphicsPreset) && faithful.matchesPreset(s.graphicsPreset)) s = faithful;
}

// A file that is there but cannot be read may still hold the user's settings: it is kept aside.
void keepUnreadable(const std::string& path) {
    std::error_code ignored;
    safefs::Bytes old;
    if (!std::filesystem::exists(path, ignored) || safefs::readAll(path, old)) return;
    std::string error;
    if (safefs::movePath(path, path + ".unreadable", error))
        SDL_Log("Settings: %s cannot be read; kept as %s.unreadable", path.c_str(), path.c_str());
    else
        SDL_Log("Settings: %s cannot be read, nor renamed (%s)", path.c_str(), error.c_str());
}

} // namespace

std::string Settings::path() {
    const std::string folder = prefPath();
    return folder.empty() ? "" : folder + "settings.ini";
}

std::string Settings::previewCacheDir() {
    const std::string folder = prefPath();
    return folder.empty() ? "" : folder + "previews";
}

void Settings::set(std::string_view key, const std::string& value) {
    const auto row = std::ranges::find(rows(), key, &Row::key);
    if (row != rows().end() && row->read) row->read(*this, value);
}

Settings Settings::load() {
    Settings settings;
    const std::string file = path();
    if (file.empty()) return settings;

    // After a read error the part that came counts.
    safefs::Bytes bytes;
    std::error_code ignored;
    bool found =
        std::filesystem::is_regular_file(file, ignored) && (safefs::readAll(file, bytes) || !bytes.empty());
    if (!found) {
        const std::string shipped = portablePath("settings-default.ini");
        found = !shipped.empty() && safefs::readAll(shipped, bytes);
        if (found) SDL_Log("Portable mode: first start with %s", shipped.c_str());
    }
    if (!found) {
        settings.applyPreset(GraphicsPreset::Enhanced);
        settings.hdrOutput = true;
        settings.firstRunArtPackAsked = false;
        return settings;
    }
    migrate(settings, readLines(settings, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
    return settings;
}

void Settings::write(std::ostream& out) const {
    out << "# vyr-mac settings\n";
    for (const Row& row : rows()) {
        if (!row.write) continue;
        std::string value = row.write(*this);
        // A line break would let a pasted name set other keys.
        std::ranges::replace_if(value, [](char c) { return c == '\n' || c == '\r'; }, ' ');
        out << row.key << '=' << value << '\n';
    }
}

bool Settings::save() const {
    const std::string file = path();
    if (file.empty()) return false;
    keepUnreadable(file);
    std::ostringstream out;
    write(out);
    const std::string text = std::move(out).str();
    std::string error;
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    if (safefs::writeFileVerified(file, {bytes, text.size()}, error)) return true;
    SDL_Log("Could not save to %s: %s", file.c_str(), error.c_str());
    return false;
}

} // namespace vyr::platform
