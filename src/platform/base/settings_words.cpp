/*
 * Turns the words used for settings into the numbers that Settings holds. Nearly every function
 * hands its text to valueOf() of one table in `words` and returns the result unchanged, so a new
 * word or another number belongs in the table, not here. The infantry scale has no table: it
 * compares the text itself, because one size can be written in several ways.
 */
#include "platform/base/settings_words.h"

#include "platform/base/settings.h"

namespace vyr::platform {

// The cast checks nothing, so the table's numbers must follow the order of the enum, from 0 for
// Original to 5 for None.
Settings::GraphicsPreset Settings::graphicsPresetFrom(std::string_view text) {
    return static_cast<GraphicsPreset>(words::kGraphicsPreset.valueOf(text));
}
int Settings::models3dFrom(std::string_view text) {
    return words::kModels3d.valueOf(text);
}
int Settings::infantry3dFrom(std::string_view text) {
    return words::kInfantry3d.valueOf(text);
}
int Settings::terrain3dFrom(std::string_view text) {
    return words::kTerrain3d.valueOf(text);
}
int Settings::terrain2dFrom(std::string_view text) {
    return words::kTerrain2d.valueOf(text);
}
int Settings::classicViewFrom(std::string_view text) {
    return words::kClassicView.valueOf(text);
}
int Settings::groundDetailFrom(std::string_view text) {
    return words::kGroundDetail.valueOf(text);
}
int Settings::headlightsFrom(std::string_view text) {
    return words::kHeadlights.valueOf(text);
}
int Settings::timeOfDayFrom(std::string_view text) {
    return words::kTimeOfDay.valueOf(text);
}
int Settings::lightingFrom(std::string_view text) {
    return words::kLighting.valueOf(text);
}
int Settings::resolution3dFrom(std::string_view text) {
    return words::kResolution3d.valueOf(text);
}
int Settings::vsyncFrom(std::string_view text) {
    return words::kVsync.valueOf(text);
}
int Settings::effectsIntensityFrom(std::string_view text) {
    return words::kEffectsIntensity.valueOf(text);
}
int Settings::panelTransparencyFrom(std::string_view text) {
    return words::kPanelTransparency.valueOf(text);
}
int Settings::groupNumbersFrom(std::string_view text) {
    return words::kGroupNumbers.valueOf(text);
}
int Settings::buildingPlacementFrom(std::string_view text) {
    return words::kBuildingPlacement.valueOf(text);
}
int Settings::renderResolutionFrom(std::string_view text) {
    return words::kRenderResolution.valueOf(text);
}
int Settings::scrollDeviceFrom(std::string_view text) {
    return words::kScrollDevice.valueOf(text);
}
int Settings::minimapNavFrom(std::string_view text) {
    return words::kMinimapNav.valueOf(text);
}
int Settings::touchLayoutFrom(std::string_view text) {
    return words::kTouchLayout.valueOf(text);
}
int Settings::phoneUiSizeFrom(std::string_view text) {
    return words::kPhoneUiSize.valueOf(text);
}

// Percent, or a factor: "1.5", "1.5x", "150%".
int Settings::infantryScaleFrom(std::string_view text) {
    // One closing sign is dropped, whichever it is: "1.5x" becomes "1.5" and "150%" becomes "150".
    // Empty text passes untouched.
    if (text.ends_with('x') || text.ends_with('%')) text.remove_suffix(1);
    // Compared as text, not as a number: "1.50" matches nothing and ends at 100.
    if (text == "125" || text == "1.25") return 125;
    if (text == "150" || text == "1.5") return 150;
    if (text == "80" || text == "0.8") return 80;
    // Also the answer for "100", "1" and empty text; the field's own default is 125.
    return 100;
}

} // namespace vyr::platform
