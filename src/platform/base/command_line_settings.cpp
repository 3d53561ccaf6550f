/*
 * Writes the command line's options into the settings, from the broadest to the most specific:
 * preset, scripted look, quality, language and display, then the rows of single settings. Empty
 * options change nothing, and a later step overwrites what an earlier one set.
 */
#include "platform/base/command_line_settings.h"

#include "platform/base/setting_rows.h"

#include <cstdio>

namespace vyr::platform {

namespace {

void applyDisplay(const std::string& text, Settings& s) {
    int brightness = 0, contrast = 0, gamma = 100, saturation = 0;
    // Missing values take the defaults above: "10" gives brightness 10, contrast 0, gamma 100 and
    // saturation 0. An empty text leaves all four settings alone.
    if (std::sscanf(text.c_str(), "%d,%d,%d,%d", &brightness, &contrast, &gamma, &saturation) < 1) return;
    s.set("brightness", std::to_string(brightness));
    s.set("contrast", std::to_string(contrast));
    s.set("gamma", std::to_string(gamma));
    s.set("saturation", std::to_string(saturation));
}

// Looks that a scripted run has unless it asks for others.
void applyScripted(const Options& o, Settings& s) {
    s.renderResolution = 2;
    s.infantryScale = 100;
    s.panelTransparency = 0;
    s.shroudLook = 0;
    s.stormLightning = true;
    if (!o.ps1.empty()) s.ps1Image = o.ps1;
}

} // namespace

void applyOptions(const Options& o, Settings& s, bool interactive) {
    // Bundles first, so that single options can change what they set.
    if (!o.graphicsPreset.empty()) s.applyPreset(Settings::graphicsPresetFrom(o.graphicsPreset));
    if (!interactive) applyScripted(o, s);
    if (o.quality == "low") s.applyQuality(Settings::Quality::Low);
    if (o.quality == "medium") s.applyQuality(Settings::Quality::Medium);
    if (o.quality == "high") s.applyQuality(Settings::Quality::High);
    if (!o.language.empty()) {
        s.language = o.language;
        // Cleared before the rows are applied, so that a row can still fill one of them.
        s.languageText = s.languageVoices = s.languageMovies = "";
    }
    applyDisplay(o.display, s);
    if (!o.server.empty()) s.mpServers = o.server;
    if (o.tacticalPause) s.tacticalPause = true;

    for (const SettingRow& row : settingRows())
        if (const auto given = o.settings.find(row.key);
            given != o.settings.end() && !(interactive && row.option.scriptedOnly))
            row.apply(s, given->second);
    // Comes after the rows because it depends on the final value of effects.
    if (!interactive && !o.settings.contains("shroud")) s.shroud = s.effects == 1 ? 1 : 0;
}

} // namespace vyr::platform
