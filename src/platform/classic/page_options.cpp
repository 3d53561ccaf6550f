// The OPTIONS page: the older game's own, with the switches that this program adds.
#include "platform/classic/page_stack.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyr::platform {

namespace {

// The name is both the checkbox's widget name and its key in the state's checks; the label is the
// English text to translate.
struct Switch {
    const char* name;
    const char* label;
};
// The order decides the cell on the page. Each name must match the strings in enterOptions and
// applyOptions, or the switch shows or changes nothing.
constexpr std::array<Switch, 7> kSwitches{{{"extQueue", "Extended queue"},
                                           {"cheats", "Cheats"},
                                           {"modernFx", "Modern effects"},
                                           {"hdArt", "HD art"},
                                           {"rally", "Rally points"},
                                           {"orderLimit", "Unlimited orders"},
                                           {"unitLimit", "Unlimited units"}}};

// The older widgets move up to make room.
struct Place {
    const char* name;
    int y;
};
// A caption and its bar share a height. The four rows end at 163, which frees 178 for the
// switches, whose last row ends at 226 + 16 = 242, just above the buttons at 247.
constexpr std::array<Place, 10> kPlaces{{{"gsText", 118},
                                         {"gameSpeed", 118},
                                         {"ssText", 133},
                                         {"scrollSpeed", 133},
                                         {"cdvolText", 148},
                                         {"cdVol", 148},
                                         {"sfxvolText", 163},
                                         {"fxVol", 163},
                                         {"music", 247},
                                         {"done", 247}}};

// A label starts 20 after its box and columns are 118 apart, so 98 is all the room before the next
// box.
constexpr int kLabelWidth = 98, kResolutionWidth = 84;

// Rounds to the nearest, so a volume stored as 0.5699999 shows as 57 and not 56.
int percent(float volume) {
    return static_cast<int>(std::lround(volume * 100));
}

} // namespace

const formats::UilPage* UilPageStack::buildOptions() {
    // Built once and then reused, so pointers into the page stay valid between calls.
    if (optionsBuilt_) return &optionsPage_;
    const formats::UilPage* original = originalUi.page(pageFile("OPTIONS"));
    const formats::UilWidget* text = original ? original->find("gsText") : nullptr;
    // Without the page or its "gsText", the layout is returned as found, possibly null, and
    // building is tried again on the next call.
    if (!text) return original;

    // Works on a copy, which leaves the layout kept by originalUi unchanged. It also keeps text
    // valid below: it points into the original, not into the vector that grows here.
    optionsPage_ = *original;
    optionsBuilt_ = true;
    std::vector<formats::UilWidget>& widgets = optionsPage_.widgets;
    for (formats::UilWidget& widget : widgets)
        if (const auto* place = std::ranges::find(kPlaces, widget.name, &Place::name); place != kPlaces.end())
            widget.y = place->y;

    // Two columns; the resolution has the cell after the fifth switch.
    for (int i = 0; i < std::ssize(kSwitches); ++i) {
        // Cell 5 is skipped for the resolution button. Switch 5, "orderLimit", gets cell 6: column
        // 0, row 3, so x = 200 and y = 178 + 16 * 3 = 226.
        const int cell = i < 5 ? i : i + 1, column = cell % 2;
        const std::string name = kSwitches[static_cast<std::size_t>(i)].name;
        // Field 3, "tick", is the picture whose size page_focus takes for a checkbox.
        formats::UilWidget box{.kind = "CHECKBOX",
                               .variant = "",
                               .name = name,
                               .x = 200 + 118 * column,
                               .y = 178 + 16 * (cell / 2),
                               .width = 16,
                               .height = 16,
                               .fields = {"JBoxOutLine", "JHighLightText", "Black", "tick", "cross",
                                          "SetValueBFTo gVyr TOGGLE"}};
        // Copying the "gsText" caption takes over its look. Its wording comes from
        // optionsOverrides, which finds the label by the same name with "Text" added.
        formats::UilWidget label = *text;
        label.name = name + "Text";
        label.x = box.x + 20;
        label.y = box.y + 1;
        label.width = kLabelWidth;
        label.height = 16;
        widgets.push_back(std::move(box));
        widgets.push_back(std::move(label));
    }
    // This is cell 5: x = 200 + 118 and y = 178 + 16 * 2. Field 7 is "None", so page_focus uses
    // the width and height given here instead of a picture's.
    widgets.push_back({.kind = "BUTTON",
                       .variant = "",
                       .name = "resolution",
                       .x = 318,
                       .y = 210,
                       .width = kResolutionWidth,
                       .height = 16,
                       .fields = {"NoText", "LightRed", "VDarkRed", "Red", "DarkRed", "JRubberText",
                                  "JRubberTextDn", "None", "None", "VyrCycleResolution"}});
    return &optionsPage_;
}

// Copies the settings into the widgets' state under their widget names; applyOptions is the way
// back and must use the same names and scales.
void UilPageStack::enterOptions(UilState& state) const {
    state.values["gameSpeed"] = settings.gameSpeed;
    state.values["scrollSpeed"] = settings.scrollRate;
    state.values["cdVol"] = percent(settings.musicVolume);
    state.values["fxVol"] = percent(settings.soundVolume);
    state.checks["extQueue"] = settings.productionQueue == 1;
    state.checks["cheats"] = settings.cheats;
    state.checks["modernFx"] = settings.effects == 1;
    // Any pack but "original" shows as on, yet switching on stores "upscaled", so turning the
    // switch off and on again does not bring back a different pack.
    state.checks["hdArt"] = settings.artPack != "original";
    state.checks["rally"] = settings.rallyPoints;
    state.checks["orderLimit"] = settings.orderLimit;
    state.checks["unitLimit"] = settings.unitLimit;
}

// Writes only the setting whose bar or switch the events name, so the others keep values that the
// page cannot show exactly.
void UilPageStack::applyOptions(const UilEvents& events, UilState& state) {
    if (const std::string& bar = events.valueChanged; !bar.empty()) {
        const int value = state.values[bar];
        // The reverse of percent: 73 on the bar becomes 0.73, and values outside 0 to 100 are cut
        // first.
        const float volume = static_cast<float>(std::clamp(value, 0, 100)) / 100;
        if (bar == "gameSpeed")
            settings.gameSpeed = std::clamp(value, Settings::kMinGameSpeed, Settings::kMaxGameSpeed);
        if (bar == "scrollSpeed")
            settings.scrollRate = std::clamp(value, Settings::kMinScrollRate, Settings::kMaxScrollRate);
        if (bar == "cdVol") settings.musicVolume = volume;
        if (bar == "fxVol") {
            settings.soundVolume = volume;
            ++ui.activations; // one click to hear how loud it is
        }
    }
    // A bar and a switch are handled independently, so one set of events may carry both.
    if (events.toggled.empty()) return;
    const bool on = state.checks[events.toggled];
    if (events.toggled == "extQueue") settings.productionQueue = on ? 1 : 0;
    if (events.toggled == "cheats") settings.cheats = on;
    if (events.toggled == "modernFx") settings.effects = on ? 1 : 0;
    if (events.toggled == "hdArt") settings.artPack = on ? "upscaled" : "original";
    if (events.toggled == "rally") settings.rallyPoints = on;
    if (events.toggled == "orderLimit") settings.orderLimit = on;
    if (events.toggled == "unitLimit") settings.unitLimit = on;
}

// Gives the added widgets their words, shortened to fit. This happens on each call, so the
// resolution button follows cycleResolution without rebuilding the page.
void UilPageStack::optionsOverrides(UilOverrides& changes) const {
    for (const Switch& row : kSwitches)
        changes.texts[std::string(row.name) + "Text"] =
            ui.ellipsize(render::trOf("Switch", row.label), kLabelWidth, 1);
    changes.texts["resolution"] = resolutionLabel(kResolutionWidth - 6);
}

std::string UilPageStack::resolutionLabel(float width) const {
    const std::string size = render::tr(Settings::resolutionLabel(settings.resolution).c_str());
    const std::string named = render::tr("Res: ") + size;
    // The prefix is the first thing to go when space is short; only then is the size itself
    // shortened.
    return ui.textWidth(named, 1) <= width ? named : ui.ellipsize(size, width, 1);
}

void UilPageStack::cycleResolution() {
    const std::vector<std::string>& choices = Settings::resolutionChoices();
    if (choices.empty()) return;
    const auto now = std::ranges::find(choices, settings.resolution);
    // After the last choice comes the first, and a resolution that is not in the list also goes to
    // the first.
    settings.resolution = now == choices.end() || now + 1 == choices.end() ? choices.front() : now[1];
}

} // namespace vyr::platform
