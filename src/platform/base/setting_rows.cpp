/*
 * Builds the table that ties settings to their keys, the fields in Settings, the functions that
 * read and write their words, the places in a menu and the options of the command line. Small
 * builders make a Row whose lambdas hold a member pointer and get the Settings object with the
 * call, so one table serves any object; by and its relatives then add the option. makeRows lists
 * the rows, settingRows builds that list on first use and keeps it, and rowOf finds the row of a
 * field there. Menus then go through placeOf and choose, which work on the field directly and skip
 * both the reading and the option's function.
 */
#include "platform/base/setting_rows.h"

#include "formats/text/translations.h"
#include "platform/base/numbers.h"
#include "platform/base/user_folders.h"

#include <algorithm>
#include <filesystem>
#include <format>
#include <initializer_list>

namespace vyr::platform {

namespace {

using S = Settings;
using Text = std::string;
using Value = SettingRow::Value;

// Takes the first of several alternatives, the one that is written back: "off|0" gives "off".
// Without a bar, find returns npos and substr keeps the whole text.
std::string_view written(std::string_view words) {
    return words.substr(0, words.find('|'));
}

// A row with its option on the command line.
struct Row : SettingRow {
    // Its values are those of settings.ini, any other word counts as it does there.
    Row by(std::string_view name, std::string_view help, std::string_view shape = "") {
        // All relatives of by come through here first and then replace what they need to differ,
        // so a change here reaches them too.
        option.name = name;
        option.help = help;
        option.values = shape;
        // A given shape only describes the value. The function is left as the builder set it,
        // which is how the one from folder survives by(..., "DIR"); a switch gets no on/off
        // function on this path.
        if (!shape.empty()) return *this;
        if (flag) {
            option.values = "on|off";
            // Copies the member pointer instead of capturing this: rows are copied several times
            // before they reach the table, and this would point to a row that is gone. Any word
            // but "off" and "0" turns the switch on, whatever its read does with that word.
            option.apply = [field = flag](S& s, const Text& v) { s.*field = v != "off" && v != "0"; };
        }
        // Joins the first word of each value: "sprites|sprite|original" adds only "sprites". The
        // rows made by steps have empty words and would end with an empty list, so they pass a
        // shape of their own.
        for (const Value& value : values) {
            // A switch already has its "on|off"; places that come from between carry no words to
            // list.
            if (flag) break;
            option.values += (option.values.empty() ? "" : "|") + Text(written(value.words));
        }
        return *this;
    }
    // Other words are refused.
    Row strictly(std::string_view name, std::string_view help) {
        Row row = by(name, help);
        // by has to run first, because it fills the list that is copied here. That list holds just
        // the first word of each value, so an alternative that settings.ini takes is refused here;
        // an empty word is refused as well.
        row.option.accepts = [choices = row.option.values](const Text& v) { return isOneOf(v, choices); };
        return row;
    }
    // A switch that only a clear yes turns on.
    Row byYes(std::string_view name, std::string_view help) {
        // by sets the function that takes any word but "off" and "0" as yes; it has to be replaced
        // after that call, not before. With "maybe", by alone would turn the switch on, while this
        // turns it off.
        Row row = by(name, help);
        row.option.apply = [field = flag](S& s, const Text& v) {
            s.*field = v == "1" || v == "on" || v == "true";
        };
        return row;
    }
    Row by(std::string_view name, std::string_view help, std::string_view shape, Read apply) {
        // The function is put in last, so it wins over the one that by or the builder has set.
        Row row = by(name, help, shape);
        row.option.apply = std::move(apply);
        return row;
    }
    // Without a value: the option itself turns it on.
    Row byName(std::string_view name, std::string_view help) {
        // Only the description of the value is cleared, and after by, which would fill it again.
        // The function stays, and it takes an empty word as on, since that is neither "off" nor
        // "0".
        Row row = by(name, help);
        row.option.values.clear();
        return row;
    }
    Row inScriptedRuns() {
        option.scriptedOnly = true;
        return *this;
    }
    // A switch that menus show as a choice of two.
    Row between(const char* off, const char* on) {
        // The words stay empty because a switch is matched by number: placeOf compares 0 or 1 with
        // the field, and choose turns it on for 1. The off label therefore has to keep 0 and the
        // on label 1.
        values = {{"", off, 0}, {"", on, 1}};
        return *this;
    }
};

// --- Switches ----------------------------------------------------------------------------------------------

// Only the words that differ from the fallback are compared, so a switch has a safe side.
Row flag(std::string_view key, bool S::* field, const char* label, std::string_view on, std::string_view off,
         std::initializer_list<std::string_view> special, bool specialValue) {
    // The lambda needs a list that owns its elements; a captured initializer_list would point to
    // an array that ends with the call. The views inside point to literals of the callers.
    const std::vector<std::string_view> list = special;
    Row row;
    row.key = key;
    // Being in the list gives specialValue, anything else its opposite. With {"on", "1"} and true,
    // "yes" is not found, false == true is false, and the switch is off. With {"off", "0"} and
    // false, "yes" gives false == false, so it is on. An empty word goes the same way as "yes".
    row.read = [=](S& s, const Text& v) { s.*field = std::ranges::contains(list, v) == specialValue; };
    // What is written here must read back to the same state, so the word of the special side has
    // to be in the special list and the other word must not be.
    row.write = [=](const S& s) { return Text(s.*field ? on : off); };
    row.label = label;
    row.flag = field;
    return row;
}
Row onOff(std::string_view key, bool S::* field, const char* label = "") {
    return flag(key, field, label, "on", "off", {"on", "1"}, true);
}
Row onUnlessOff(std::string_view key, bool S::* field, const char* label = "") {
    return flag(key, field, label, "on", "off", {"off", "0"}, false);
}
Row oneUnlessZero(std::string_view key, bool S::* field, const char* label = "") {
    return flag(key, field, label, "1", "0", {"0"}, false);
}
Row zeroUnlessOne(std::string_view key, bool S::* field, const char* label = "") {
    return flag(key, field, label, "1", "0", {"1"}, true);
}
// Only the exact word for on counts; "original", like any unknown word, gives false. The list of
// one therefore has to hold the same word that is written.
Row originalOr(std::string_view key, bool S::* field, const char* label, std::string_view on,
               const char* onLabel) {
    return flag(key, field, label, on, "original", {on}, true).between("Original", onLabel);
}

// --- Numbers and words -------------------------------------------------------------------------------------

Row number(std::string_view key, int S::* field, int fallback, int lowest, int highest,
           const char* label = "") {
    Row row;
    row.key = key;
    row.read = [=](S& s, const Text& v) {
        // The fallback stands in only for text that gives no number; a number out of range goes to
        // the nearer end. For gamma, "abc" gives 100, "200" gives 140 and "10" gives 80. The
        // fallback is clamped as well, so it should lie in the range.
        s.*field = std::clamp(intFrom(v).value_or(fallback), lowest, highest);
    };
    row.write = [=](const S& s) { return std::to_string(s.*field); };
    row.label = label;
    // The same bounds that read uses. Builders that pass 0 and 0 have no range and must bring
    // their own read, since this one would turn every number into 0.
    row.lowest = lowest;
    row.highest = highest;
    row.number = field;
    return row;
}

// Any word that is not in the list gives the fallback.
Row choice(std::string_view key, int S::* field, const char* label, int fallback, std::vector<Value> values) {
    // Values without a number of their own get their index, so for those rows the order of the
    // list is what the field stores: moving "dense" in groundDetail changes what 2 means. This has
    // to happen before the lambdas below take their copies.
    for (std::size_t i = 0; i < values.size(); ++i)
        if (values[i].value == Value::kItsPlace) values[i].value = static_cast<int>(i);
    Row row;
    row.key = key;
    row.read = [=](S& s, const Text& v) {
        // Each entry may hold several words, and all of them lead to the same number: "off", "0"
        // and so on are compared whole, never as part of a longer word.
        const auto found = std::ranges::find_if(values, [&](const Value& a) { return isOneOf(v, a.words); });
        s.*field = found == values.end() ? fallback : found->value;
    };
    row.write = [=](const S& s) {
        auto found = std::ranges::find(values, s.*field, &Value::value);
        // A field may hold a number that is in no entry; then the fallback's word is written. The
        // result of this second search is used without a check, so fallback must be the number of
        // one of the values.
        if (found == values.end()) found = std::ranges::find(values, fallback, &Value::value);
        return Text(written(found->words));
    };
    row.label = label;
    row.values = values;
    row.number = field;
    return row;
}

// A few numbers: the greatest that is reached, else the least.
Row steps(std::string_view key, int S::* field, const char* label, int fallback, std::vector<Value> values) {
    // Takes the write and the field from number. The 0 and 0 are no range: the read that would
    // clamp to them is replaced at once.
    Row row = number(key, field, fallback, 0, 0, label);
    row.read = [=](S& s, const Text& v) {
        const int n = intFrom(v).value_or(fallback);
        // Starts from the least number, so the list must not be empty, and its order does not
        // matter. With 1, 2 and 4, the text "3" gives 2, "0" gives 1, "99" gives 4, and "abc" goes
        // through the fallback.
        int best = std::ranges::min(values, {}, &Value::value).value;
        for (const Value& value : values)
            if (value.value <= n) best = std::max(best, value.value);
        s.*field = best;
    };
    // The lambda above has already copied the values, so they can be moved now. Moving them first
    // would leave the lambda with an empty list.
    row.values = std::move(values);
    return row;
}

Row volume(std::string_view key, float S::* field) {
    Row row;
    row.key = key;
    row.read = [=](S& s, const Text& v) {
        // Text that is no number leaves the field as it was, unlike number, which puts in a
        // fallback. Thus "0.4" gives 0.4, "1.5" gives 1, and "loud" changes nothing.
        if (const auto n = realFrom(v)) s.*field = static_cast<float>(std::clamp(*n, 0.0, 1.0));
    };
    row.write = [=](const S& s) { return std::format("{:.6g}", s.*field); };
    return row;
}
// Where the last game ended.
template<class Real> Row lastValue(std::string_view key, Real S::* field) {
    Row row;
    row.key = key;
    // No range is applied, and unreadable text gives 0, so whoever uses the field has to cope with
    // 0 and with any size.
    row.read = [=](S& s, const Text& v) { s.*field = static_cast<Real>(realFrom(v).value_or(0)); };
    // Six significant digits are kept: 1.2345678 is written as 1.23457, so a value read back may
    // differ slightly from the one that was stored.
    row.write = [=](const S& s) { return std::format("{:.6g}", s.*field); };
    row.changesInPlay = true;
    return row;
}

// --- Texts -------------------------------------------------------------------------------------------------

Row text(std::string_view key, Text S::* field, std::string_view ifEmpty = "") {
    Row row;
    row.key = key;
    // The replacement happens only on reading. An empty field is written as empty, and the next
    // read turns it into ifEmpty, for instance "en" for the language. The view is captured as it
    // is, so it must outlive the table; callers pass literals.
    row.read = [=](S& s, const Text& v) { s.*field = v.empty() ? Text(ifEmpty) : v; };
    row.write = [=](const S& s) { return s.*field; };
    row.text = field;
    return row;
}
// The field holds the expanded path while the program runs, and the file holds the contracted one.
// The two functions replace those of text, which would store the path unchanged.
Row folder(std::string_view key, Text S::* field) {
    Row row = text(key, field);
    row.read = [=](S& s, const Text& v) { s.*field = expandPortablePath(v); };
    row.write = [=](const S& s) { return contractPortablePath(s.*field); };
    // It is kept, and the next start may come from elsewhere.
    row.option.apply = [=](S& s, const Text& v) {
        std::error_code failed;
        // Resolves a relative path against the current folder. The overload with an error code
        // reports failure through it, and then the path is kept just as it was typed.
        const std::filesystem::path whole = std::filesystem::absolute(v, failed);
        s.*field = failed ? v : whole.string();
    };
    return row;
}
// One of the words, else the first.
Row oneOf(std::string_view key, Text S::* field, const char* label, std::vector<Value> values) {
    // Here the field stores the word itself, not a number. Words are compared whole and by case,
    // without alternatives: a bar in an entry would become part of the word, and choose would
    // store it too.
    Row row = text(key, field);
    row.read = [=](S& s, const Text& v) {
        // The list needs at least one entry, and its first is the fallback. For cursorSize, "250"
        // is no entry and gives "auto".
        s.*field = std::ranges::contains(values, v, &Value::words) ? v : Text(values[0].words);
    };
    row.label = label;
    row.values = std::move(values);
    return row;
}
// "auto" or one of the words; for testing graphics drivers, in no menu.
Row driverSwitch(std::string_view key, Text S::* field, std::initializer_list<std::string_view> words) {
    // "auto" has to come first, since oneOf falls back to its first entry. Entries such as "-1" or
    // "0" stay texts here and are not read as numbers.
    std::vector<Value> values{{"auto", ""}};
    for (const std::string_view word : words) values.push_back({word, ""});
    return oneOf(key, field, "", std::move(values));
}

// --- Lines without a setting -------------------------------------------------------------------------------

// Tells a later reader that the file has been through a migration.
Row marker(std::string_view key, std::string_view value) {
    // Sets no read and no field, so nothing from Settings goes into the line and rowOf cannot find
    // it. The value is a fixed text and changes only with the table.
    Row row;
    row.key = key;
    row.write = [=](const S&) { return Text(value); };
    return row;
}

// --- Rows of their own -------------------------------------------------------------------------------------

Row graphicsPreset() {
    Row row;
    row.key = "graphicsPreset";
    row.read = [](S& s, const Text& v) { s.graphicsPreset = S::graphicsPresetFrom(v); };
    // What the settings amount to, when they have left the preset that was chosen.
    row.write = [](const S& s) {
        using enum S::GraphicsPreset;
        S::GraphicsPreset preset = s.graphicsPreset;
        // Custom is kept even if the settings happen to equal a preset. None always goes through
        // the search, so it is never written; a preset is checked only against the settings of
        // now.
        if (preset != Custom && (preset == None || !s.matchesPreset(preset))) {
            const auto candidates = {Original, Enhanced, ThreeD, ThreeDClassic};
            // The first match wins, so the order of the candidates decides if two presets fit the
            // same settings. If none fits, Custom is written.
            const auto found = std::ranges::find_if(candidates, [&](auto p) { return s.matchesPreset(p); });
            preset = found == candidates.end() ? Custom : *found;
        }
        // The number of the enumerator is the index of its word, the reverse of
        // graphicsPresetFrom. Words and enumerators must keep the same order, or files would come
        // back as another preset.
        return Text(S::kPresetWords[static_cast<std::size_t>(preset)]);
    };
    return row;
}

// The least step is -1, so unreadable text and any negative number give the display's rate. From
// the file, "100" becomes 60, "500" becomes 240 and "0" stays 0, no limit.
Row fpsLimit() {
    static constexpr int kLeast = 30;
    Row row = steps("fpsLimit", &S::fpsLimit, "Frame rate limit", -1,
                    {{"", "Display refresh", -1},
                     {"", "30", kLeast},
                     {"", "60", 60},
                     {"", "120", 120},
                     {"", "144", 144},
                     {"", "240", 240},
                     {"", "Unlimited", 0}});
    // Less would be read as no limit.
    row.write = [](const S& s) {
        // With 20 in the field, "20" would reach only the steps -1 and 0 and come back as 0.
        // Raised to 30, it comes back as 30. The values 0 and -1 are no rates and go out
        // unchanged.
        return std::to_string(s.fpsLimit > 0 ? std::max(s.fpsLimit, kLeast) : s.fpsLimit);
    };
    // Takes the number as given, without rounding it to a step: 100 stays 100 in the field and
    // becomes 60 only when it is saved and read again. Negative or unreadable words change
    // nothing, so the display's rate cannot be chosen this way.
    return row.by("--fps-limit", "frames per second, 0 for no limit", "N", [](S& s, const Text& v) {
        if (const int n = intFrom(v).value_or(-1); n >= 0) s.fpsLimit = n;
    });
}

// The file gets whole percent, because write comes from number, while read also takes factors:
// "1.25x" gives 125, which is written as "125" and read back as 125.
Row infantryScale() {
    Row row = number("infantryScale", &S::infantryScale, 100, 0, 0, "Infantry size");
    row.read = [](S& s, const Text& v) { s.infantryScale = S::infantryScaleFrom(v); };
    // Must be set before by, which makes the list "0.8|1|1.25|1.5" from these words.
    row.values = {{"0.8", "0.8x", 80}, {"1", "Original", 100}, {"1.25", "1.25x", 125}, {"1.5", "1.5x", 150}};
    row = row.by("--infantry-scale", "size of infantry");
    row.option.accepts = [](const Text& v) {
        // infantryScaleFrom answers 100 both for the original size and for words it does not know,
        // so the result alone cannot tell them apart. Words that really mean 100 are listed: "big"
        // gives 100, is not in the list and is refused.
        return S::infantryScaleFrom(v) != 100 || isOneOf(v, "1|100|1x|1.0");
    };
    return row;
}

Row fullscreenScale() {
    Row row = number("fullscreenScale", &S::fullscreenScale, 100, 0, 0, "Resolution (fullscreen)");
    row.read = [](S& s, const Text& v) {
        const int n = intFrom(v).value_or(100);
        // Brings any number to one of the four steps, with the borders about halfway between them:
        // 90 gives 100, 80 gives 75, 60 gives 67 and 20 gives 50. Unreadable text has already
        // become 100.
        s.fullscreenScale = n >= 88 ? 100 : n >= 71 ? 75 : n >= 58 ? 67 : 50;
    };
    row.values = {{"100", "Desktop (default)", 100}, {"75", "75%", 75}, {"67", "67%", 67}, {"50", "50%", 50}};
    return row;
}

Row gameSpeed() {
    Row row = number("gameSpeed", &S::gameSpeed, 75, S::kMinGameSpeed, S::kMaxGameSpeed);
    // Wraps the read that number made: the old function is copied into the capture before the new
    // one takes its place. gameSpeedStored becomes true whenever this runs, even for unreadable
    // text that ends as 75.
    row.read = [clamped = row.read](S& s, const Text& v) {
        clamped(s, v);
        s.gameSpeedStored = true;
    };
    // Does not touch gameSpeedStored, so a speed from the command line does not pass for one that
    // was read. Numbers above the maximum are cut; negative or unreadable words are ignored.
    return row.by("--game-speed", "0 to 100", "N", [](S& s, const Text& v) {
        if (const int n = intFrom(v).value_or(-1); n >= 0) s.gameSpeed = std::min(n, S::kMaxGameSpeed);
    });
}

Row autoSave() {
    Row row = number("autoSave", &S::autoSave, 0, 0, 0, "Auto save");
    row.values = {{"0", "Off", 0}, {"5", "5 min", 5}, {"10", "10 min", 10}, {"15", "15 min", 15}};
    // Only the listed minutes count, and nothing is rounded, unlike in steps: "10" gives 10, but
    // "7" and "abc" give 0, which is off. The values must be set before this line, because the
    // lambda copies them.
    row.read = [values = row.values](S& s, const Text& v) {
        const int minutes = intFrom(v).value_or(0);
        s.autoSave = std::ranges::contains(values, minutes, &Value::value) ? minutes : 0;
    };
    return row;
}

Row russianText() {
    Row row = text("russianText", &S::russianText);
    // An unknown code in the file becomes "fixes", while on the command line below it leaves the
    // setting as it is.
    row.read = [](S& s, const Text& v) { s.russianText = formats::lang::ruTextFromCode(v) ? v : "fixes"; };
    return row.by("--ru-text", "which Russian text", "pavrel|fixes|corvane|own", [](S& s, const Text& v) {
        if (formats::lang::ruTextFromCode(v)) s.russianText = v;
    });
}
// Carries an older key over: a "0" turns "fixes" into "pavrel", and any other chosen text is left
// alone. There is no write, so the row gives the file no text of its own. The read of russianText
// assigns without looking at the old value, so where both run, this one must come second.
Row oldRussianText() {
    Row row;
    row.key = "russianTextFixes";
    row.read = [](S& s, const Text& v) {
        if (v == "0" && s.russianText == "fixes") s.russianText = "pavrel";
    };
    return row;
}

Row safeInsets() {
    Row row = text("safeInsets", &S::safeInsets);
    // insetsFrom only checks the text here; the field keeps the text itself, or nothing if it
    // cannot be read.
    row.read = [](S& s, const Text& v) { s.safeInsets = insetsFrom(v) ? v : ""; };
    return row;
}

Row quickBuildCounts() {
    Row row = text("quickBuildCounts", &S::quickBuildCounts);
    row.changesInPlay = true;
    return row;
}

// Numbers of the command line that count from 1 on.
SettingRow::Read positive(std::string_view key) {
    // A word that is no number above 0 changes nothing, where the read of steps would put in a
    // fallback or the least step. Good words go through Settings::set under the key. The key is
    // held as a view and must outlive the table; callers pass literals.
    return [key](S& s, const Text& v) {
        if (intFrom(v).value_or(0) > 0) s.set(key, v);
    };
}

// --- The table ---------------------------------------------------------------------------------------------

std::vector<SettingRow> makeRows() {
    // Helpers such as by return a Row, so the calls can be chained in any line. A field should
    // stand in one row only, because rowOf gives the first that has it.
    const std::vector<Row> rows{
        folder("dataDir", &S::dataDir),
        choice("graphics", &S::graphics, "Graphics mode", 0,
               {{"original", "Original"}, {"enhanced", "Enhanced"}, {"3d", "3D"}})
            .strictly("--graphics", "look of the battlefield"),
        graphicsPreset(),
        text("artPack", &S::artPack, "upscaled").by("--art-pack", "art pack of the 2D looks", "NAME"),
        choice("models3d", &S::models3d, "3D models", 0, {{"new", "New (art pack)"}, {"ps1", "PS1"}})
            .by("--models3d", "source of the 3D models"),
        choice("infantry3d", &S::infantry3d, "Infantry", 0,
               {{"models", "Models"}, {"sprites|sprite|original", "Original sprites"}})
            .by("--infantry3d", "infantry of the 3D look"),
        text("modelPack", &S::modelPack).by("--model-pack", "art pack that supplies the 3D models", "NAME"),
        oneUnlessZero("artPackUpdateCheck", &S::artPackUpdateCheck),
        text("artPackManifestUrl", &S::artPackManifestUrl),
        oneUnlessZero("firstRunArtPackAsked", &S::firstRunArtPackAsked),
        text("appUpdateUrl", &S::appUpdateUrl),
        choice("terrain3d", &S::terrain3d, "3D terrain", 1,
               {{"tiles", "Original tiles"}, {"designed", "Designed"}, {"faithful", "Faithful"}})
            .by("--terrain3d", "ground of the 3D look"),
        choice("terrain2d", &S::terrain2d, "Terrain", 2,
               {{"original", "Original tiles"},
                {"upscaled", "Upscaled"},
                {"designed", "Designed"},
                {"faithful", "Faithful"}})
            .by("--terrain2d", "ground of the Enhanced look"),
        choice("classicView", &S::classicView, "Classic view key (Tab)", 1,
               {{"off", "Off"}, {"hold", "Hold"}, {"toggle", "Toggle"}}),
        onUnlessOff("shadows3d", &S::shadows3d, "Sun shadows")
            .by("--shadows3d", "sun shadows of the 3D look"),
        onOff("reimagined", &S::reimagined, "Reimagined (experimental)")
            .by("--reimagined", "the reimagined look"),
        choice("groundDetail", &S::groundDetail, "Ground detail", 2,
               {{"off", "Off"}, {"sparse", "Sparse"}, {"dense", "Dense"}})
            .by("--ground-detail", "stones and plants on the ground"),
        onOff("dustHaze", &S::dustHaze, "Dust haze").by("--dust-haze", "dust in the air"),
        onOff("groundDust", &S::groundDust, "Ground dust")
            .by("--ground-dust", "dust that vehicles raise in the 3D look"),
        onOff("tiltWithZoom", &S::tiltWithZoom, "Tilt with zoom")
            .by("--tilt-with-zoom", "the 3D view tilts when it comes closer"),
        onOff("aerialHaze", &S::aerialHaze, "Aerial haze").by("--aerial-haze", "haze in the distance"),
        onOff("sandDrift", &S::sandDrift, "Sand drift").by("--sand-drift", "drifting sand"),
        onOff("mapSurroundings", &S::mapSurroundings, "World beyond the map")
            .by("--map-surroundings", "ground beyond the map", "off|band|full",
                [](S& s, const Text& v) {
                    // The option sets two switches. "off" leaves the second as it was, "full" sets
                    // both, "band" and "on" clear the second, and another word such as "1" turns
                    // the ground on but keeps the extent that was set.
                    s.mapSurroundings = v != "off" && v != "0";
                    if (v == "full") s.mapSurroundingsFull = true;
                    if (v == "band" || v == "on") s.mapSurroundingsFull = false;
                }),
        onOff("mapSurroundingsFull", &S::mapSurroundingsFull),
        onOff("naturalGrade", &S::naturalGrade, "Realistic grade").by("--natural-grade", "realistic colours"),
        onOff("vehicleWrecks", &S::vehicleWrecks, "Vehicle wrecks")
            .by("--vehicle-wrecks", "destroyed vehicles leave wrecks"),
        choice("headlights", &S::headlights, "", 0, {{"warm", ""}, {"natural|soft", ""}})
            .by("--headlights", "colour of headlights", "warm|natural",
                [](S& s, const Text& v) {
                    // The word has to be set first, since the next line looks at the number that
                    // comes out of it. "natural" and "soft" are the second entry, place 1, and set
                    // headlightsForced; "warm" is place 0 and clears it.
                    s.set("headlights", v);
                    s.headlightsForced = s.headlights == 1;
                }),
        onOff("photoTerrain", &S::photoTerrain, "Photo terrain").by("--photo-terrain", "photographed ground"),
        onOff("ambientOcclusion", &S::ambientOcclusion, "Ambient occlusion")
            .by("--ambient-occlusion", "soft shadows in corners"),
        choice("timeOfDay", &S::timeOfDay, "Time of day", 0,
               {{"day", "Day"}, {"dawn", "Dawn"}, {"dusk", "Dusk"}, {"night", "Night"}, {"cycle", "Cycle"}})
            .by("--time-of-day", "light of the battlefield"),
        marker("cycleDefault", "1"),
        lastValue("cyclePhase", &S::cyclePhase),
        lastValue("lastZoom", &S::lastZoom),
        choice("lighting", &S::lighting, "Lighting", 0, {{"classic", "Classic"}, {"modern", "Modern"}})
            .by("--lighting", "kind of lighting"),
        onOff("hdr", &S::hdr, "HDR rendering").byYes("--hdr", "draw with a high dynamic range"),
        onOff("hdrOutput", &S::hdrOutput, "HDR display")
            .byYes("--hdr-output", "show it on a display that can"),
        steps("msaa", &S::msaa, "Anti-aliasing (3D)", 4, {{"", "Off", 1}, {"", "2x", 2}, {"", "4x", 4}})
            .by("--msaa", "anti-aliasing samples: 1, 2, 4", "N", positive("msaa")),
        steps("aniso", &S::aniso, "Texture filtering (3D)", 1,
              {{"", "Off", 1}, {"", "4x", 4}, {"", "16x", 16}})
            .by("--aniso", "texture filtering: 1, 4, 16", "N", positive("aniso")),
        choice("resolution3d", &S::resolution3d, "3D resolution", 0,
               {{"auto", "Auto", 0}, {"100", "100%", 100}, {"75", "75%", 75}, {"50", "50%", 50}})
            .by("--resolution3d", "resolution of the 3D look in percent"),
        choice("vsync", &S::vsync, "VSync", 0, {{"on", "On"}, {"off|0", "Off"}, {"adaptive", "Adaptive"}})
            .by("--vsync", "wait for the display"),
        driverSwitch("gpuDriver", &S::gpuDriver, {"vulkan", "direct3d12", "direct3d11"}),
        driverSwitch("fullscreenStyle", &S::fullscreenStyle, {"desktop", "window"}),
        driverSwitch("cursorStyle", &S::cursorStyle, {"system", "game"}),
        driverSwitch("resizeFlush", &S::resizeFlush, {"blank", "idle", "skip", "wait", "rebuild", "hide"}),
        driverSwitch("presentMode", &S::presentMode, {"vsync", "immediate"}),
        driverSwitch("fullscreenGap", &S::fullscreenGap, {"-1", "0", "1", "2"}),
        driverSwitch("gpuSync3d", &S::gpuSync3d, {"off", "fence"}),
        driverSwitch("vkExclusiveFullscreen", &S::vkExclusiveFullscreen, {"disallow", "allow", "default"}),
        driverSwitch("vkMinImages", &S::vkMinImages, {"2", "3"}),
        driverSwitch("fullscreenTopmost", &S::fullscreenTopmost, {"on", "off"}),
        driverSwitch("msaaAmdD3d12", &S::msaaAmdD3d12, {"on", "off"}),
        driverSwitch("uploadBands", &S::uploadBands, {"on", "off"}),
        fpsLimit(),
        marker("fpsLimitRev", "1"),
        marker("minimapRev", "1"),
        number("brightness", &S::brightness, 0, -50, 50, "Brightness"),
        number("contrast", &S::contrast, 0, -50, 50, "Contrast"),
        number("gamma", &S::gamma, 100, 80, 140, "Gamma"),
        number("saturation", &S::saturation, 0, -50, 50, "Saturation"),
        choice("effects", &S::effects, "Effects", 1, {{"classic", "Classic"}, {"modern", "Modern"}})
            .strictly("--effects", "explosions, smoke and fire"),
        choice("effectsIntensity", &S::effectsIntensity, "Intensity", 0,
               {{"clean", "Clean"}, {"balanced", "Balanced"}, {"cinematic", "Cinematic"}})
            .strictly("--effects-intensity", "how many of them"),
        choice("vehicleAnimation", &S::vehicleAnimation, "Vehicle animation", 1,
               {{"original", "Original"}, {"modern", "Modern"}})
            .by("--vehicle-animation", "how vehicles move"),
        choice("shroud", &S::shroud, "Shroud", 1, {{"classic", "Classic"}, {"soft", "Soft"}})
            .strictly("--shroud", "edge of the unexplored"),
        choice("shroudLook", &S::shroudLook, "Shroud look", 0,
               {{"black", "Black"}, {"sandstorm", "Sandstorm"}})
            .strictly("--shroud-look", "look of the unexplored"),
        onOff("stormLightning", &S::stormLightning, "Storm lightning")
            .by("--storm-lightning", "lightning in the sandstorm"),
        choice("healthBars", &S::healthBars, "Health bars", 0,
               {{"selected", "Selected"},
                {"damaged", "Buildings"},
                {"damaged-all", "Damaged"},
                {"always", "Always"}})
            .by("--health-bars", "who shows one; damaged: buildings only (scripted runs)")
            .inScriptedRuns(),
        choice("groupNumbers", &S::groupNumbers, "Group numbers", 2,
               {{"off", "Off"}, {"selected", "Selected"}, {"always", "Always"}})
            .by("--group-numbers", "who shows one (scripted runs)")
            .inScriptedRuns(),
        infantryScale(),
        marker("infantryRev", "1"),
        choice("panelTransparency", &S::panelTransparency, "Panel transparency", 0,
               {{"off", "Off"}, {"light", "Light"}, {"medium", "Medium"}})
            .by("--panel-transparency", "see through the panels"),
        zeroUnlessOne("fullscreen", &S::fullscreen, "Fullscreen"),
        fullscreenScale(),
        volume("musicVolume", &S::musicVolume),
        oneUnlessZero("musicShuffle", &S::musicShuffle, "Skirmish music")
            .between("Original (one track)", "Shuffle"),
        volume("soundVolume", &S::soundVolume),
        gameSpeed(),
        number("scrollRate", &S::scrollRate, 20, S::kMinScrollRate, S::kMaxScrollRate, "Scroll speed"),
        choice("controls", &S::controls, "Mouse controls", 0,
               {{"original", "Original"}, {"modern", "Modern"}})
            .by("--controls", "what the mouse buttons do"),
        oneUnlessZero("smoothMotion", &S::smoothMotion, "Smooth unit motion")
            .byYes("--smooth-motion", "units glide between cells (scripted runs)")
            .inScriptedRuns(),
        zeroUnlessOne("perfOverlay", &S::perfOverlay, "Frame time")
            .byName("--perf-overlay", "show frame times"),
        text("deviceProfile", &S::deviceProfile),
        choice("renderResolution", &S::renderResolution, "Render", 0,
               {{"auto", "Auto"}, {"full", "Full"}, {"half", "Half"}})
            .by("--render-resolution", "pixels of a high-density display"),
        choice("productionQueue", &S::productionQueue, "Production queue", 1,
               {{"original", "Original"}, {"extended", "Extended"}}),
        oneUnlessZero("cheats", &S::cheats, "Cheats"),
        oneUnlessZero("rallyPoints", &S::rallyPoints, "Factory rally points"),
        originalOr("unitMovement", &S::unitMovement, "Unit movement (new games)", "modern", "Modern"),
        oneUnlessZero("starportRetry", &S::starportRetry, "Starport: retry blocked deliveries"),
        oneUnlessZero("buildTopRow", &S::buildTopRow, "Build on the top row of the map"),
        oneUnlessZero("modernAi", &S::modernAi, "AI (new games)").between("Original", "Modern"),
        oneUnlessZero("attackMove", &S::attackMove, "Attack-move (A)")
            .byYes("--attack-move", "orders to advance and fight"),
        choice("scrollDevice", &S::scrollDevice, "Scroll wheel / trackpad", 0,
               {{"auto", "Auto"}, {"trackpad", "Trackpad"}, {"mouse", "Mouse"}}),
        oneUnlessZero("rightDragKeepsSelection", &S::rightDragKeepsSelection, "Drag keeps selection"),
        originalOr("announcer", &S::announcer, "Announcer", "modern", "Modern"),
        oneUnlessZero("tacticalPause", &S::tacticalPause, "Tactical pause (Space)"),
        choice("minimapWithoutRadar", &S::minimapWithoutRadar, "Minimap without radar", 0,
               {{"auto", "Auto"}, {"original", "Original"}, {"navigate", "Navigate"}})
            .by("--minimap-without-radar", "the minimap before there is a radar", "auto|original|navigate",
                [](S& s, const Text& v) {
                    // The numbers are the places in the list above: auto 0, original 1, navigate
                    // 2. An unknown word gives original here, while in the file it falls back to
                    // auto; "off" thus gives 1.
                    s.minimapWithoutRadar = v == "auto" ? 0 : isOneOf(v, "navigate|1|on|true") ? 2 : 1;
                }),
        onOff("wildlife", &S::wildlife, "Wildlife").byYes("--wildlife", "small animals"),
        marker("wildlifeRev", "2"),
        oneUnlessZero("smoothCamera", &S::smoothCamera, "Smooth camera")
            .byYes("--smooth-camera", "the view glides"),
        oneUnlessZero("upgradeReminder", &S::upgradeReminder, "Upgrade reminder")
            .byYes("--upgrade-reminder", "remind of upgrades"),
        oneOf("cursorSize", &S::cursorSize, "Cursor size",
              {{"auto", "Auto"}, {"100", "100%"}, {"150", "150%"}, {"200", "200%"}, {"300", "300%"}}),
        oneUnlessZero("shiftAddsGroup", &S::shiftAddsGroup, "Shift + group key adds the group"),
        autoSave(),
        oneUnlessZero("smoothDriving", &S::smoothDriving, "Smooth driving")
            .byYes("--smooth-driving", "vehicles drive in curves"),
        choice("buildingPlacement", &S::buildingPlacement, "Building placement", 0,
               {{"rise", "Rise from rock"}, {"dropin|drop-in", "Drop-in"}, {"assemble", "Assemble"}})
            .by("--building-placement", "how buildings arrive"),
        marker("buildingPlacementRev", "3"),
        originalOr("orderLimit", &S::orderLimit, "Order limit", "unlimited", "Unlimited"),
        originalOr("unitLimit", &S::unitLimit, "Unit limit (new games)", "unlimited", "Unlimited"),
        oneUnlessZero("cutscenes", &S::cutscenes),
        oneUnlessZero("introOnStartup", &S::introOnStartup),
        oneUnlessZero("introSeen", &S::introSeen),
        folder("ps1Image", &S::ps1Image),
        text("language", &S::language, "en"),
        text("languageText", &S::languageText).by("--text-language", "language of texts", "CODE"),
        text("languageVoices", &S::languageVoices).by("--voices-language", "language of voices", "CODE"),
        text("languageMovies", &S::languageMovies).by("--movies-language", "language of films", "CODE"),
        folder("translationDir", &S::translationDir).by("--translation", "folder with a translation", "DIR"),
        folder("aiVoicesDir", &S::aiVoicesDir).by("--ai-voices", "folder with generated voices", "DIR"),
        russianText(),
        oldRussianText(),
        text("resolution", &S::resolution, "auto")
            .by("--resolution", "resolution of the game", "auto|native|WxH"),
        text("uiScale", &S::uiScale, "auto").by("--ui-scale", "size of panels and text", "auto|PERCENT"),
        choice("touchLayout", &S::touchLayout, "Touch UI", 0,
               {{"auto", "Auto"}, {"phone", "Phone"}, {"tablet", "Tablet"}}),
        choice("phoneUiSize", &S::phoneUiSize, "HUD size", 1,
               {{"tiny", "Tiny"}, {"small", "Small"}, {"normal", "Normal"}})
            .by("--ui-size", "size of the phone's panels"),
        safeInsets(),
        text("quickBuildPins", &S::quickBuildPins),
        quickBuildCounts(),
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
    // Copies only the SettingRow part of each Row. That loses nothing as long as Row adds
    // functions but no fields; a new field has to go into SettingRow.
    return {rows.begin(), rows.end()};
}

// Uses the result without a check, so the field must have a row in the table. Switches, numbers
// and texts can be found; rows from volume and lastValue set none of these members.
template<class Field> const SettingRow& find(Field field, Field SettingRow::* member) {
    return *std::ranges::find(settingRows(), field, member);
}

} // namespace

// The place of the word is the number of the enumerator, so kPresetWords must follow the order of
// GraphicsPreset. An unknown or empty word gives None.
Settings::GraphicsPreset Settings::graphicsPresetFrom(std::string_view word) {
    const auto found = std::ranges::find(kPresetWords, word);
    return found == kPresetWords.end() ? GraphicsPreset::None
                                       : static_cast<GraphicsPreset>(found - kPresetWords.begin());
}
int Settings::infantryScaleFrom(std::string_view text) {
    // Takes off one sign only, so "1.25x", "125%" and "125" all give 125. Anything unknown gives
    // 100, even an empty text, and callers that must tell an error from the original size need a
    // check of their own.
    if (text.ends_with('x') || text.ends_with('%')) text.remove_suffix(1);
    if (isOneOf(text, "125|1.25")) return 125;
    if (isOneOf(text, "150|1.5")) return 150;
    return isOneOf(text, "80|0.8") ? 80 : 100;
}

// Looks at the members in the order flag, number, text, the same as choose, so that both work on
// the same field. A row without values never gets to the comparison and gives 0. So does a setting
// that matches no entry, and the caller cannot tell that from the first place.
std::size_t SettingRow::placeOf(const Settings& settings) const {
    const auto found = std::ranges::find_if(values, [&](const Value& value) {
        // A bool compares as 0 or 1, which is why between gives its entries these numbers.
        return flag     ? value.value == settings.*flag
               : number ? value.value == settings.*number
                        : value.words == settings.*text;
    });
    return found == values.end() ? 0 : static_cast<std::size_t>(found - values.begin());
}

void SettingRow::choose(Settings& settings, std::size_t place) const {
    // at throws std::out_of_range for a place beyond the list, which includes any place in a row
    // without values. In this table a row with values also has a flag, a number or a text, so the
    // branches below find a field.
    const Value& value = values.at(place);
    if (flag)
        settings.*flag = value.value == 1;
    else if (number)
        settings.*number = value.value;
    else
        settings.*text = value.words;
}

const std::vector<SettingRow>& settingRows() {
    // Built once, on the first call, and safely even if several threads make it at the same time.
    // It is never changed after that, so references from rowOf stay valid until the program ends.
    static const std::vector<SettingRow> rows = makeRows();
    return rows;
}
// The type of the field picks the overload and with it the member that is compared. The field
// needs a row in the table.
const SettingRow& rowOf(bool Settings::* field) {
    return find(field, &SettingRow::flag);
}
const SettingRow& rowOf(int Settings::* field) {
    return find(field, &SettingRow::number);
}
const SettingRow& rowOf(std::string Settings::* field) {
    return find(field, &SettingRow::text);
}

bool isOneOf(std::string_view word, std::string_view choices) {
    // The bars around both sides make it match whole words: "1" is not found in "125|1.25", since
    // "|1|" does not occur in "|125|1.25|". A word with a bar is refused, or "on|off" would match
    // as one piece. An empty word is refused because "||" would be found in an empty list. Case
    // counts.
    return !word.empty() && !word.contains('|') &&
           std::format("|{}|", choices).contains(std::format("|{}|", word));
}

} // namespace vyr::platform
