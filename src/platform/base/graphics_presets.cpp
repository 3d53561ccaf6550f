/*
 * Turns named choices into settings and recognises them again. applyPreset() writes a whole group
 * of values and remembers the preset; activePreset() later compares the values with it, so that a
 * changed value can show up as another preset or as Custom. applyQuality() and quality() do the
 * same for three rendering values without storing a name. The rest turns stored texts and numbers
 * into labels, tick rates, interface scales and the size of the game picture.
 */
#include "platform/base/numbers.h"
#include "platform/base/settings.h"
#include "render/sprites/art_pack.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using render::ArtPack;

namespace {

constexpr const char* kRedesignPack = "corvane-redesign";

bool isRedesign(const std::string& artPack) {
    return artPack != "original" && ArtPack::isRedesign(artPack);
}

// Prefers the pack named above, then takes the first installed redesign, and falls back to
// "original" when there is none.
std::string installedRedesign() {
    const std::string pack = ArtPack::threeDPack(kRedesignPack);
    if (!pack.empty() && isRedesign(pack)) return pack;
    const std::vector<std::string> packs = ArtPack::available();
    const auto found = std::ranges::find_if(packs, isRedesign);
    return found == packs.end() ? "original" : *found;
}

// Leaves the art pack and the rendering values as they are; matchesPreset() looks only at graphics
// for this preset.
void playAsOriginally(Settings& s) {
    s.graphics = Settings::kOriginalLook;
    s.orderLimit = s.unitLimit = false;
    s.attackMove = s.tacticalPause = s.smoothDriving = s.starportRetry = s.buildTopRow = s.modernAi = false;
    s.smoothCamera = s.upgradeReminder = false;
    s.announcer = s.unitMovement = false;
    s.autoSave = 0;
    s.buildingPlacement = 0;
    s.reimagined = s.tiltWithZoom = s.wildlife = false;
}

// A value that is set here and tested in matchesPreset() has to change in both places, or a preset
// just applied would no longer be recognised.
void playModern(Settings& s, bool in3d) {
    s.graphics = in3d ? Settings::k3dLook : Settings::kEnhancedLook;
    // A redesign that is already chosen stays; only another pack is replaced.
    if (!isRedesign(s.artPack)) s.artPack = installedRedesign();
    s.terrain2d = 3;
    s.effects = 1;
    s.vehicleAnimation = 1;
    s.shroud = 1;
    s.shroudLook = 1;
    s.healthBars = 0;
    s.panelTransparency = 0;
    s.classicView = 1;
    s.timeOfDay = 4;
    s.lighting = 1;
    s.applyQuality(Settings::Quality::High);
    s.orderLimit = s.unitLimit = true;
    s.attackMove = s.tacticalPause = s.smoothDriving = s.starportRetry = s.buildTopRow = true;
    s.smoothCamera = s.upgradeReminder = true;
    s.announcer = s.unitMovement = true;
    s.autoSave = 10;
    s.buildingPlacement = 2;
    s.wildlife = true;
    s.reimagined = false;
    s.tiltWithZoom = in3d;
}

} // namespace

void Settings::applyPreset(GraphicsPreset preset) {
    switch (preset) {
    case GraphicsPreset::Original: playAsOriginally(*this); break;
    case GraphicsPreset::Enhanced: playModern(*this, false); break;
    case GraphicsPreset::ThreeD:
        playModern(*this, true);
        terrain3d = 2;
        shadows3d = true;
        models3d = 0;
        // Has to follow playModern(), which turns it off. matchesPreset() repeats this condition,
        // so the "lite" profile still counts as ThreeD with reimagined off.
        reimagined = deviceProfile != "lite";
        break;
    case GraphicsPreset::ThreeDClassic:
        playModern(*this, true);
        terrain3d = 0;
        shadows3d = true;
        models3d = 0;
        break;
    // Custom and None write nothing, and the remembered preset stays too.
    default: return;
    }
    graphicsPreset = preset;
}

bool Settings::matchesPreset(GraphicsPreset preset) const {
    if (preset == GraphicsPreset::Original) return graphics == kOriginalLook;

    // "original" is accepted as well, because installedRedesign() gives it when no redesign is
    // installed.
    const bool modern = (artPack == "original" || isRedesign(artPack)) && effects == 1 && shroud == 1 &&
                        shroudLook == 1 && healthBars == 0 && panelTransparency == 0 && classicView == 1 &&
                        timeOfDay == 4 && lighting == 1 && vehicleAnimation == 1;
    const bool in3d = graphics == k3dLook && shadows3d && models3d == 0;
    switch (preset) {
    case GraphicsPreset::Enhanced: return modern && graphics == kEnhancedLook && terrain2d == 3;
    case GraphicsPreset::ThreeD:
        return modern && in3d && terrain3d == 2 && reimagined == (deviceProfile != "lite");
    case GraphicsPreset::ThreeDClassic: return modern && in3d && terrain3d == 0 && !reimagined;
    default: return false;
    }
}

Settings::GraphicsPreset Settings::activePreset() const {
    // Custom is kept even if the values happen to equal a preset.
    if (graphicsPreset == GraphicsPreset::Custom) return graphicsPreset;
    if (graphicsPreset != GraphicsPreset::None && matchesPreset(graphicsPreset)) return graphicsPreset;
    // The remembered preset no longer fits or there was none: ThreeD with terrain3d set to 0 and
    // reimagined turned off becomes ThreeDClassic, while a value that fits no preset gives Custom.
    for (const auto preset : {GraphicsPreset::Original, GraphicsPreset::Enhanced, GraphicsPreset::ThreeD,
                              GraphicsPreset::ThreeDClassic})
        if (matchesPreset(preset)) return preset;
    return GraphicsPreset::Custom;
}

Settings::PresetValues Settings::presetValues() const {
    return {graphics,    artPack,   terrain2d,  terrain3d,        shadows3d,
            effects,     shroud,    shroudLook, healthBars,       panelTransparency,
            classicView, timeOfDay, lighting,   vehicleAnimation, reimagined};
}

void Settings::applyQuality(Quality level) {
    // Relies on Low, Medium and High standing before Custom in the enum.
    if (level >= Quality::Custom) return;
    hdr = level != Quality::Low;
    msaa = level == Quality::Low ? 1 : level == Quality::Medium ? 2 : 4;
    aniso = level == Quality::Low ? 1 : level == Quality::Medium ? 4 : 16;
}

Settings::Quality Settings::quality() const {
    for (const auto level : {Quality::Low, Quality::Medium, Quality::High}) {
        // The levels are compared with what applyQuality() itself writes, so new numbers there
        // need no change here; a further field would have to join the comparison.
        Settings wanted;
        wanted.applyQuality(level);
        if (hdr == wanted.hdr && msaa == wanted.msaa && aniso == wanted.aniso) return level;
    }
    return Quality::Custom;
}

bool Settings::modelPackInstalled() {
    return !ArtPack::threeDPack("").empty();
}

int Settings::gameTicksPerSecond(int gameSpeed) {
    static constexpr struct {
        int from, ticks;
    } kSteps[] = {{95, 60}, {79, 25}, {60, 20}, {40, 15}, {24, 12}, {8, 10}};
    // The first step reached wins, so the rows must run from high to low: speed 65 misses 95 and
    // 79, reaches 60 and gives 20 ticks.
    for (const auto& step : kSteps)
        if (gameSpeed >= step.from) return step.ticks;
    return 8;
}

const std::vector<std::string>& Settings::resolutionChoices() {
    static const std::vector<std::string> choices{"auto",     "640x400",   "640x480",   "800x600",
                                                  "1024x768", "1280x720",  "1280x1024", "1366x768",
                                                  "1600x900", "1920x1080", "native"};
    return choices;
}

const std::vector<std::string>& Settings::uiScaleChoices() {
    static const std::vector<std::string> choices{"auto", "100", "125", "150", "175", "200", "250", "300"};
    return choices;
}

std::string Settings::resolutionLabel(const std::string& value) {
    return value == "auto" ? "Auto" : value == "native" ? "Native" : value;
}

std::string Settings::uiScaleLabel(const std::string& value) {
    return value == "auto" ? "Auto" : value + "%";
}

float Settings::uiScaleFor(const std::string& value, float automatic, int width) {
    float scale = automatic;
    // A text that is no number keeps the automatic scale.
    if (const auto percent = value == "auto" ? std::nullopt : realFrom(value))
        scale = static_cast<float>(*percent) / 100;
    // Panels of 160 logical pixels may take 40 % of the width.
    const float cap = std::floor(static_cast<float>(width) * 0.4f / 160 * 4) * 0.25f;
    // The cap is rounded down to quarters: a width of 1280 allows 3.2, cut to 3.0, so "400" gives
    // 3.0 and "250" stays 2.5. On narrow windows the cap falls below 1, and the clamp lifts it
    // back to 1.
    return std::clamp(std::min(scale, cap), 1.0f, 4.0f);
}

void Settings::gameResolution(const std::string& value, int windowWidth, int windowHeight, int& width,
                              int& height) {
    windowWidth = std::max(windowWidth, 1);
    windowHeight = std::max(windowHeight, 1);
    // Zero stands for "not decided": "auto" and unreadable sizes both end in the automatic branch
    // below.
    width = height = 0;
    if (value == "native") {
        width = windowWidth;
        height = windowHeight;
    } else if (const std::size_t x = value.find('x'); x != std::string::npos) {
        width = intFrom(value.substr(0, x)).value_or(0);
        height = intFrom(value.substr(x + 1)).value_or(0);
    }
    if (width < 1 || height < 1) {
        // The largest whole factor that leaves at least 640x400: a 1920x1080 window allows 3
        // across and 2 down, so the factor is 2 and the picture 960x540. Rounding up makes the
        // enlarged picture cover an odd window size.
        const int factor = std::max(1, std::min(windowWidth / 640, windowHeight / 400));
        width = (windowWidth + factor - 1) / factor;
        height = (windowHeight + factor - 1) / factor;
    }
    // Holds for all three ways, so a native window of 500x300 still gives 640x400.
    width = std::clamp(width, 640, 8192);
    height = std::clamp(height, 400, 8192);
}

} // namespace vyr::platform
