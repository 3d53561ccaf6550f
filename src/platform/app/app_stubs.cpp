#include "platform/app/app.h"
#include "platform/app/log.h"
#include "platform/app/safefs.h"
#include "platform/app/user_folders.h"
#include "platform/app/watchdog.h"

namespace vyr::platform {
App::App(Options o) : options(std::move(o)) {}
int App::run() {
    return 0;
}
Options parseArgs(int, const char* const*) {
    return {};
}
std::string optionsHelp() {
    return {};
}
std::string printableArguments(const std::vector<std::string>&) {
    return {};
}
void startLogFile(const std::string&, const std::string&) {}
std::string prefPath() {
    return {};
}
void setUserDir(const std::string&) {}
UserDirChoice chooseUserDir(const std::string&, const std::string&, const std::filesystem::path&) {
    return {};
}
bool portableMarkerPresent(const std::filesystem::path&, std::string*) {
    return false;
}
std::string portableDir() {
    return {};
}
std::string portableWritableDir() {
    return {};
}
std::string portablePath(const std::string&) {
    return {};
}
std::string expandPortablePath(const std::string& s) {
    return s;
}
std::string contractPortablePath(const std::string& s) {
    return s;
}
void watchdog::beat() {}
void watchdog::phase(const char*) {}
void watchdog::setInfo(const std::string&) {}
void watchdog::start() {}
void watchdog::stop() {}
bool safefs::ensureDir(std::filesystem::path, std::string*) {
    return false;
}
bool safefs::writeRaw(const std::filesystem::path&, std::span<const std::uint8_t>, std::string&) {
    return false;
}
bool safefs::readAll(const std::filesystem::path&, Bytes&, std::string*) {
    return false;
}
bool safefs::movePath(const std::filesystem::path&, const std::filesystem::path&, std::string&) {
    return false;
}
bool safefs::writeFileVerified(const std::filesystem::path&, std::span<const std::uint8_t>, std::string&,
                               const WriteHooks*) {
    return false;
}
bool writeFileAtomic(const std::string&, std::span<const std::uint8_t>, std::string&) {
    return false;
}
Settings Settings::load() {
    return {};
}
bool Settings::save() const {
    return false;
}
void Settings::write(std::ostream&) const {}
std::string Settings::path() {
    return {};
}
std::string Settings::previewCacheDir() {
    return {};
}
void Settings::applyPreset(GraphicsPreset) {}
bool Settings::matchesPreset(GraphicsPreset) const {
    return false;
}
Settings::GraphicsPreset Settings::activePreset() const {
    return GraphicsPreset::Custom;
}
Settings::PresetValues Settings::presetValues() const {
    return {};
}
void Settings::applyQuality(Quality) {}
Settings::Quality Settings::quality() const {
    return Quality::Custom;
}
bool Settings::modelPackInstalled() {
    return false;
}
int Settings::gameTicksPerSecond(int) {
    return 20;
}
const std::vector<std::string>& Settings::resolutionChoices() {
    static const std::vector<std::string> choices{"auto"};
    return choices;
}
const std::vector<std::string>& Settings::uiScaleChoices() {
    return resolutionChoices();
}
std::string Settings::resolutionLabel(const std::string& value) {
    return value;
}
std::string Settings::uiScaleLabel(const std::string& value) {
    return value;
}
float Settings::uiScaleFor(const std::string&, float automatic, int) {
    return automatic;
}
void Settings::gameResolution(const std::string&, int w, int h, int& width, int& height) {
    width = w;
    height = h;
}
Settings::GraphicsPreset Settings::graphicsPresetFrom(std::string_view) {
    return GraphicsPreset::None;
}
int Settings::models3dFrom(std::string_view) {
    return 0;
}
int Settings::infantry3dFrom(std::string_view) {
    return 0;
}
int Settings::terrain3dFrom(std::string_view) {
    return 0;
}
int Settings::terrain2dFrom(std::string_view) {
    return 0;
}
int Settings::classicViewFrom(std::string_view) {
    return 0;
}
int Settings::groundDetailFrom(std::string_view) {
    return 0;
}
int Settings::headlightsFrom(std::string_view) {
    return 0;
}
int Settings::timeOfDayFrom(std::string_view) {
    return 0;
}
int Settings::lightingFrom(std::string_view) {
    return 0;
}
int Settings::resolution3dFrom(std::string_view) {
    return 0;
}
int Settings::vsyncFrom(std::string_view) {
    return 0;
}
int Settings::effectsIntensityFrom(std::string_view) {
    return 0;
}
int Settings::panelTransparencyFrom(std::string_view) {
    return 0;
}
int Settings::groupNumbersFrom(std::string_view) {
    return 0;
}
int Settings::buildingPlacementFrom(std::string_view) {
    return 0;
}
int Settings::renderResolutionFrom(std::string_view) {
    return 0;
}
int Settings::scrollDeviceFrom(std::string_view) {
    return 0;
}
int Settings::minimapNavFrom(std::string_view) {
    return 0;
}
int Settings::touchLayoutFrom(std::string_view) {
    return 0;
}
int Settings::phoneUiSizeFrom(std::string_view) {
    return 0;
}
int Settings::infantryScaleFrom(std::string_view) {
    return 0;
}
} // namespace vyr::platform
