// Every setting in one row: what settings.ini and the command line call it, which values it takes, and the
// words that menus show. A new setting is a field of Settings and a row of the table in setting_rows.cpp; a
// menu shows it by naming the field (platform/options/option_rows.h).
#pragma once

#include "platform/base/settings.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::platform {

struct SettingRow {
    using Read = std::function<void(Settings&, const std::string&)>;

    // In settings.ini.
    std::string_view key;
    Read read{};                                         // none: only the line's presence counts
    std::function<std::string(const Settings&)> write{}; // none: a key of older files
    bool changesInPlay = false;                          // by itself, without the player's wish

    // In menus. Labels are English; each has a row in render/text/ui_texts.tsv.
    struct Value {
        std::string_view words; // of settings.ini, "dropin|drop-in": the first is written, all are read
        const char* label;
        int value = kItsPlace;
        static constexpr int kItsPlace = -1000; // in the list
    };
    const char* label = "";
    std::vector<Value> values{}; // as menus offer them; a switch has none, or two
    int lowest = 0, highest = 0; // of a number
    bool Settings::* flag = nullptr;
    int Settings::* number = nullptr;
    std::string Settings::* text = nullptr;

    // On the command line.
    struct Option {
        std::string_view name{}; // none: it cannot be set there
        std::string_view help{};
        std::string values{};                              // their shape, as the help shows it
        Read apply{};                                      // none: as settings.ini is read
        std::function<bool(const std::string&)> accepts{}; // none: everything
        bool scriptedOnly = false;                         // the player's own choice stays
    } option{};

    void apply(Settings& settings, const std::string& value) const {
        (option.apply ? option.apply : read)(settings, value);
    }
    // The place in `values` of what the settings hold; another value counts as the first.
    std::size_t placeOf(const Settings& settings) const;
    void choose(Settings& settings, std::size_t place) const;
};

const std::vector<SettingRow>& settingRows(); // in the order of settings.ini
const SettingRow& rowOf(bool Settings::* field);
const SettingRow& rowOf(int Settings::* field);
const SettingRow& rowOf(std::string Settings::* field);

// Writes only what differs from `before` into settings.ini: another program may have changed the rest since.
bool saveChanges(const Settings& settings, const Settings& before);

// Is the word one of "original|enhanced|3d"?
bool isOneOf(std::string_view word, std::string_view choices);

} // namespace vyr::platform
