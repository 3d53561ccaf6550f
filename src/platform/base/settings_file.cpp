// settings.ini: one line for each setting, written whole in the order of settingRows(). Reading forgives
// everything: unknown lines are skipped, values out of range are brought into it, and what an older file
// lacks is filled in by migrate().
#include "platform/base/numbers.h"
#include "platform/base/safefs.h"
#include "platform/base/setting_rows.h"
#include "platform/base/user_folders.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <ostream>
#include <sstream>

namespace vyr::platform {

namespace {

// --- Reading -----------------------------------------------------------------------------------------------

using Seen = std::map<std::string, std::string>; // every key of the file with its last value

// Applies each line through Settings::set() as it comes, so the last of duplicate keys wins both
// in the settings and in the returned map. The map also holds keys that set() skips, since
// migrate() asks which keys were there at all.
Seen readLines(Settings& settings, std::string_view all) {
    Seen seen;
    // A UTF-8 byte order mark would otherwise become part of the first key, which then matches no
    // row.
    if (all.starts_with("\xEF\xBB\xBF")) all.remove_prefix(3);
    std::istringstream in{std::string(all)};
    for (std::string line; std::getline(in, line);) {
        if (line.ends_with('\r')) line.pop_back();
        const std::size_t equals = line.find('=');
        if (equals == std::string::npos || line.starts_with('#')) continue;
        // Split at the first equals sign only: "a=b=c" gives key "a" and value "b=c".
        const std::string key = line.substr(0, equals), value = line.substr(equals + 1);
        settings.set(key, value);
        seen[key] = value;
    }
    return seen;
}

// Gives an older file's settings what later releases made the default. The order matters.
void migrate(Settings& s, const Seen& seen) {
    using enum Settings::GraphicsPreset;
    // The settings alone can't tell a stored default from a missing line, hence the questions to
    // `seen`.
    const auto had = [&](const char* key) { return seen.contains(key); };
    const auto last = [&](const char* key) { return had(key) ? seen.at(key) : std::string(); };
    const bool modern = s.graphicsPreset == Enhanced || s.graphicsPreset == ThreeD;
    // A stored value stays, even if it is off; only a missing key is switched on.
    const auto on = [&](bool when, const char* key, bool Settings::* field) {
        if (when && !had(key)) s.*field = true;
    };

    // Goes before the wildlife and autoSave steps, which look at `graphics`.
    if (last("hq") == "1" && !had("graphics")) s.graphics = Settings::kEnhancedLook;
    if (!had("shroud")) s.shroud = s.effects == 1 ? 1 : 0;
    if (!had("lighting") && modern) s.lighting = 1;
    // Without cycleDefault a stored 0 counts as the old default and becomes the cycle; with it, 0
    // remains day.
    if (s.timeOfDay == 0 && !had("cycleDefault") && modern) s.timeOfDay = 4;
    if (!had("orderLimit") && modern) s.orderLimit = s.unitLimit = true;
    on(modern, "attackMove", &Settings::attackMove);
    on(modern, "announcer", &Settings::announcer);
    on(modern, "tacticalPause", &Settings::tacticalPause);
    if (s.minimapWithoutRadar == 1 && !had("minimapRev")) s.minimapWithoutRadar = 0;
    if (s.fpsLimit == 0 && !had("fpsLimitRev")) s.fpsLimit = -1;
    // Unless both keys are there, the look decides, even over a stored value.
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

    // A missing or unreadable revision counts as 0. So a stored 1 with revision 2 becomes 2, with
    // revision 3 it stays 1, and a stored 0 stays 0 with either.
    const bool placementCurrent = intFrom(last("buildingPlacementRev")).value_or(0) >= 3;
    if (s.graphicsPreset != Original &&
        (!had("buildingPlacement") || (s.buildingPlacement == 1 && !placementCurrent)))
        s.buildingPlacement = 2;

    // What follows concerns the Enhanced and ThreeD presets only.
    if (!modern) return;
    if (!had("msaa")) {
        s.applyQuality(Settings::Quality::High);
        s.hdrOutput = true;
    }
    // The presets once stood on the designed ground.
    Settings faithful = s;
    if (s.terrain2d == 2) faithful.terrain2d = 3;
    if (s.graphicsPreset == ThreeD && s.terrain3d == 1) faithful.terrain3d = 2;
    // The new ground is taken only if it is all that keeps the look from matching its preset. With
    // anything else changed as well, the player's mixture stays as it is. This comes last because
    // lighting, timeOfDay and other values set above are part of a look too.
    if (!s.matchesPreset(s.graphicsPreset) && faithful.matchesPreset(s.graphicsPreset)) s = faithful;
}

// A file that is there but cannot be read may still hold the user's settings: it is kept aside.
void keepUnreadable(const std::string& path) {
    std::error_code ignored;
    safefs::Bytes old;
    // Reading is only the test here; the bytes are dropped. A missing or readable file is left
    // where it is.
    if (!std::filesystem::exists(path, ignored) || safefs::readAll(path, old)) return;
    std::string error;
    if (safefs::movePath(path, path + ".unreadable", error))
        SDL_Log("Settings: %s cannot be read; kept as %s.unreadable", path.c_str(), path.c_str());
    else
        SDL_Log("Settings: %s cannot be read, nor renamed (%s)", path.c_str(), error.c_str());
}

} // namespace

std::string Settings::path() {
    // The file name is appended directly, so the folder has to end with a separator.
    const std::string folder = prefPath();
    return folder.empty() ? "" : folder + "settings.ini";
}

std::string Settings::previewCacheDir() {
    const std::string folder = prefPath();
    return folder.empty() ? "" : folder + "previews";
}

void Settings::set(std::string_view key, const std::string& value) {
    const auto row = std::ranges::find(settingRows(), key, &SettingRow::key);
    // Keys without a reader, such as those where only presence counts, change nothing here.
    if (row != settingRows().end() && row->read) row->read(*this, value);
}

Settings Settings::load() {
    Settings settings;
    const std::string file = path();
    if (file.empty()) return settings;

    // After a read error the part that came counts.
    safefs::Bytes bytes;
    std::error_code ignored;
    // A file read in full counts even when empty: it then gets the field defaults and migrate(),
    // not the first-start values below.
    bool found =
        std::filesystem::is_regular_file(file, ignored) && (safefs::readAll(file, bytes) || !bytes.empty());
    if (!found) {
        const std::string shipped = portablePath("settings-default.ini");
        found = !shipped.empty() && safefs::readAll(shipped, bytes);
        if (found) SDL_Log("Portable mode: first start with %s", shipped.c_str());
    }
    // First start: neither a user file nor a shipped one. Returning here skips migrate(), which
    // would take the missing keys for an older file.
    if (!found) {
        settings.applyPreset(GraphicsPreset::Enhanced);
        settings.hdrOutput = true;
        settings.firstRunArtPackAsked = false;
        return settings;
    }
    // Both calls work on the same object: readLines() has filled it before migrate() begins, so
    // the order of lines in the file doesn't affect the migration.
    migrate(settings, readLines(settings, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
    return settings;
}

void Settings::write(std::ostream& out) const {
    out << "# vyr-mac settings\n";
    for (const SettingRow& row : settingRows()) {
        // Keys of older files have no writer, so they vanish with the next save, as do unknown
        // lines and comments.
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
    // Before the write, which would replace the old contents. Saving goes on even if the rename
    // fails.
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

// Compares the written form of each row. If gameSpeed went from 75 to 80 here while the file now
// holds another language, the result has speed 80 and that language.
bool saveChanges(const Settings& settings, const Settings& before) {
    safefs::Bytes now;
    // With nothing to merge into, all settings are written.
    if (!safefs::readAll(Settings::path(), now) || now.empty()) return settings.save();
    // load() also migrates, so the merged file is written in the current form.
    Settings merged = Settings::load();
    for (const SettingRow& row : settingRows()) {
        // A changed value travels as text, which takes both a writer and a reader.
        if (!row.read || !row.write) continue;
        if (const std::string value = row.write(settings); value != row.write(before))
            row.read(merged, value);
    }
    return merged.save();
}

} // namespace vyr::platform
