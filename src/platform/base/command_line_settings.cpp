#include "platform/base/command_line_settings.h"

#include "formats/text/translations.h"

#include <algorithm>
#include <cstdio>

namespace vyr::platform {

namespace {

using O = Options;
using S = Settings;

// Read as in settings.ini, which has the words and ranges.
struct AsInFile {
    std::string O::* option;
    const char* key;
};
constexpr AsInFile kAsInFile[]{
    {&O::graphics, "graphics"},
    {&O::models3d, "models3d"},
    {&O::infantry3d, "infantry3d"},
    {&O::terrain3d, "terrain3d"},
    {&O::terrain2d, "terrain2d"},
    {&O::groundDetail, "groundDetail"},
    {&O::headlights, "headlights"},
    {&O::timeOfDay, "timeOfDay"},
    {&O::lighting, "lighting"},
    {&O::resolution3d, "resolution3d"},
    {&O::vsync, "vsync"},
    {&O::layout, "touchLayout"},
    {&O::uiSize, "phoneUiSize"},
    {&O::renderResolution, "renderResolution"},
    {&O::effects, "effects"},
    {&O::effectsIntensity, "effectsIntensity"},
    {&O::controls, "controls"},
    {&O::buildingPlacement, "buildingPlacement"},
    {&O::vehicleAnimation, "vehicleAnimation"},
    {&O::panelTransparency, "panelTransparency"},
    {&O::shroud, "shroud"},
    {&O::shroudLook, "shroudLook"},
    {&O::infantryScale, "infantryScale"},
    {&O::modelPack, "modelPack"},
    {&O::resolution, "resolution"},
    {&O::uiScale, "uiScale"},
    {&O::artPack, "artPack"},
    {&O::textLanguage, "languageText"},
    {&O::voicesLanguage, "languageVoices"},
    {&O::moviesLanguage, "languageMovies"},
    {&O::translation, "translationDir"},
    {&O::aiVoices, "aiVoicesDir"},
};

struct Switch {
    std::string O::* option;
    bool S::* setting;
};
// On unless "off" or "0".
constexpr Switch kOnUnlessOff[]{
    {&O::shadows3d, &S::shadows3d},
    {&O::reimagined, &S::reimagined},
    {&O::dustHaze, &S::dustHaze},
    {&O::groundDust, &S::groundDust},
    {&O::tiltWithZoom, &S::tiltWithZoom},
    {&O::aerialHaze, &S::aerialHaze},
    {&O::sandDrift, &S::sandDrift},
    {&O::mapSurroundings, &S::mapSurroundings},
    {&O::naturalGrade, &S::naturalGrade},
    {&O::vehicleWrecks, &S::vehicleWrecks},
    {&O::photoTerrain, &S::photoTerrain},
    {&O::ambientOcclusion, &S::ambientOcclusion},
    {&O::stormLightning, &S::stormLightning},
};
// Off unless "1", "on" or "true".
constexpr Switch kOffUnlessOn[]{
    {&O::hdr, &S::hdr},
    {&O::hdrOutput, &S::hdrOutput},
    {&O::attackMove, &S::attackMove},
    {&O::wildlife, &S::wildlife},
    {&O::upgradeReminder, &S::upgradeReminder},
    {&O::smoothCamera, &S::smoothCamera},
    {&O::smoothDriving, &S::smoothDriving},
};

bool yes(const std::string& text) {
    return text == "1" || text == "on" || text == "true";
}
bool off(const std::string& text) {
    return text == "off" || text == "0";
}

void applyDisplay(const std::string& text, Settings& s) {
    int brightness = 0, contrast = 0, gamma = 100, saturation = 0;
    if (std::sscanf(text.c_str(), "%d,%d,%d,%d", &brightness, &contrast, &gamma, &saturation) < 1) return;
    s.brightness = std::clamp(brightness, -50, 50);
    s.contrast = std::clamp(contrast, -50, 50);
    s.gamma = std::clamp(gamma, 80, 140);
    s.saturation = std::clamp(saturation, -50, 50);
}

// Looks that a scripted run has unless it asks for others, and options that only such a run takes.
void applyScripted(const Options& o, Settings& s) {
    s.renderResolution = 2;
    s.infantryScale = 100;
    s.panelTransparency = 0;
    s.shroudLook = 0;
    s.stormLightning = true;
    if (!o.ps1.empty()) s.ps1Image = o.ps1;
    if (!o.healthBars.empty()) s.set("healthBars", o.healthBars);
    if (!o.smoothMotion.empty()) s.smoothMotion = yes(o.smoothMotion);
    if (!o.groupNumbers.empty()) s.set("groupNumbers", o.groupNumbers);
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
        s.languageText = s.languageVoices = s.languageMovies = "";
    }

    for (const auto& [option, key] : kAsInFile)
        if (!(o.*option).empty()) s.set(key, o.*option);
    for (const auto& [option, setting] : kOnUnlessOff)
        if (!(o.*option).empty()) s.*setting = !off(o.*option);
    for (const auto& [option, setting] : kOffUnlessOn)
        if (!(o.*option).empty()) s.*setting = yes(o.*option);

    if (!o.headlights.empty()) s.headlightsForced = s.headlights == 1;
    if (o.mapSurroundings == "full") s.mapSurroundingsFull = true;
    if (o.mapSurroundings == "band" || o.mapSurroundings == "on") s.mapSurroundingsFull = false;
    if (o.gameSpeed >= 0) s.gameSpeed = std::min(o.gameSpeed, Settings::kMaxGameSpeed);
    applyDisplay(o.display, s);
    if (o.msaa > 0) s.set("msaa", std::to_string(o.msaa));
    if (o.aniso > 0) s.set("aniso", std::to_string(o.aniso));
    if (o.fpsLimit >= 0) s.fpsLimit = o.fpsLimit;
    if (!o.server.empty()) s.mpServers = o.server;
    if (o.perfOverlay) s.perfOverlay = true;
    if (o.tacticalPause) s.tacticalPause = true;
    if (!o.minimapWithoutRadar.empty())
        s.minimapWithoutRadar = o.minimapWithoutRadar == "auto"                                     ? 0
                                : yes(o.minimapWithoutRadar) || o.minimapWithoutRadar == "navigate" ? 2
                                                                                                    : 1;
    if (formats::lang::ruTextFromCode(o.ruText)) s.russianText = o.ruText;
    if (!interactive && o.shroud.empty()) s.shroud = s.effects == 1 ? 1 : 0;
}

} // namespace vyr::platform
