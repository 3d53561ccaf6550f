#include "platform/options/picture_options.h"

#include "render/sprites/art_pack.h"
#include "render/text/translate.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

namespace vyr::platform {

using render::tr;

namespace {

constexpr std::array kModes{"Original", "Enhanced", "3D"};
constexpr std::array kTerrains{"Original tiles", "Upscaled", "Designed", "Faithful"};
constexpr std::array kTerrains3d{"Original tiles", "Designed", "Faithful"};
constexpr std::array kClassicModern{"Classic", "Modern"};
constexpr std::array kTimes{"Day", "Dawn", "Dusk", "Night", "Cycle"};
constexpr std::array kQualities{"Low", "Medium", "High", "Custom"};
constexpr std::array kSwitch{"Off", "On"};
constexpr std::array kSamples{"Off", "2x", "4x"};
constexpr std::array kFilters{"Off", "4x", "16x"};
constexpr std::array kShrouds{"Classic", "Soft"};
constexpr std::array kTransparencies{"Off", "Light", "Medium"};
constexpr std::array kBars{"Selected", "Buildings", "Damaged", "Always"};
constexpr std::array kModels{"New (art pack)", "PS1"};

// Options that store a plain number: the field, and a text for each of its values.
struct Numbered {
    int Settings::*value = nullptr;
    std::span<const char* const> texts{};
};
Numbered numbered(PictureOption option) {
    switch (option) {
    case PictureOption::GraphicsMode: return {&Settings::graphics, kModes};
    case PictureOption::Terrain: return {&Settings::terrain2d, kTerrains};
    case PictureOption::Effects: return {&Settings::effects, kClassicModern};
    case PictureOption::TimeOfDay: return {&Settings::timeOfDay, kTimes};
    case PictureOption::Lighting: return {&Settings::lighting, kClassicModern};
    case PictureOption::Shroud: return {&Settings::shroud, kShrouds};
    case PictureOption::PanelTransparency: return {&Settings::panelTransparency, kTransparencies};
    case PictureOption::HealthBars: return {&Settings::healthBars, kBars};
    case PictureOption::Terrain3d: return {&Settings::terrain3d, kTerrains3d};
    case PictureOption::Models3d: return {&Settings::models3d, kModels};
    default: return {};
    }
}

int wrapped(int value, int count) {
    return (value % count + count) % count;
}
std::string textOf(std::span<const char* const> texts, int value) {
    return tr(texts[static_cast<std::size_t>(std::clamp(value, 0, static_cast<int>(texts.size()) - 1))]);
}

// Options that store powers of two: how many of the steps a value reaches.
int stepOf(int value, const std::array<int, 2>& steps) {
    return static_cast<int>(std::ranges::count_if(steps, [&](int step) { return value >= step; }));
}
constexpr std::array kSampleSteps{2, 4}, kFilterSteps{4, 16};

// A pack that is not installed counts as the upscaled art.
void stepArt(Settings& settings, int direction) {
    std::vector<std::string> choices{"original", "upscaled"};
    choices.append_range(render::ArtPack::available());
    const auto at = std::ranges::find(choices, settings.artPack);
    const int index = at == choices.end() ? 1 : static_cast<int>(at - choices.begin());
    settings.artPack =
        choices[static_cast<std::size_t>(wrapped(index + direction, static_cast<int>(choices.size())))];
}

// "Custom" is what other settings lead to; nothing can be set to it.
void stepQuality(Settings& settings, int direction) {
    constexpr int kCustom = static_cast<int>(Settings::Quality::Custom);
    int level = wrapped(static_cast<int>(settings.quality()) + direction, kCustom + 1);
    if (level == kCustom) level = wrapped(direction - 1, kCustom + 1);
    settings.applyQuality(static_cast<Settings::Quality>(level));
}

} // namespace

bool stepPictureOption(Settings& settings, PictureOption option, int direction) {
    switch (option) {
    case PictureOption::Art: stepArt(settings, direction); return true;
    case PictureOption::Quality: stepQuality(settings, direction); return true;
    case PictureOption::Hdr: settings.hdr = !settings.hdr; return true;
    case PictureOption::SunShadows: settings.shadows3d = !settings.shadows3d; return true;
    case PictureOption::AntiAliasing:
        settings.msaa = 1 << wrapped(stepOf(settings.msaa, kSampleSteps) + direction, 3);
        return true;
    case PictureOption::TextureFiltering:
        settings.aniso = 1 << 2 * wrapped(stepOf(settings.aniso, kFilterSteps) + direction, 3);
        return true;
    default: break;
    }
    const Numbered number = numbered(option);
    if (!number.value) return false;
    int& value = settings.*number.value;
    const int count = static_cast<int>(number.texts.size());
    value = count == 2 ? value != 1 : wrapped(value + direction, count);
    return true;
}

void setPictureOption(Settings& to, const Settings& from, PictureOption option) {
    switch (option) {
    case PictureOption::Art: to.artPack = from.artPack; return;
    case PictureOption::Quality:
        to.hdr = from.hdr;
        to.msaa = from.msaa;
        to.aniso = from.aniso;
        return;
    case PictureOption::Hdr: to.hdr = from.hdr; return;
    case PictureOption::SunShadows: to.shadows3d = from.shadows3d; return;
    case PictureOption::AntiAliasing: to.msaa = from.msaa; return;
    case PictureOption::TextureFiltering: to.aniso = from.aniso; return;
    default: break;
    }
    if (const Numbered number = numbered(option); number.value) to.*number.value = from.*number.value;
}

const char* pictureOptionLabel(PictureOption option) {
    constexpr std::array<const char*, kPictureOptions> kLabels{"",
                                                               "Graphics mode",
                                                               "Terrain",
                                                               "Art",
                                                               "Effects",
                                                               "Time of day",
                                                               "Lighting",
                                                               "Quality",
                                                               "HDR rendering",
                                                               "Anti-aliasing (3D)",
                                                               "Texture filtering (3D)",
                                                               "Shroud",
                                                               "Panel transparency",
                                                               "Health bars",
                                                               "3D terrain",
                                                               "Sun shadows",
                                                               "3D models"};
    return kLabels.at(static_cast<std::size_t>(option));
}

std::string pictureOptionValue(const Settings& settings, PictureOption option) {
    switch (option) {
    case PictureOption::Art:
        if (settings.artPack == "original") return tr("Original");
        return settings.artPack.empty() || settings.artPack == "upscaled" ? tr("Upscaled") : settings.artPack;
    case PictureOption::Quality: return textOf(kQualities, static_cast<int>(settings.quality()));
    case PictureOption::Hdr: return textOf(kSwitch, settings.hdr);
    case PictureOption::SunShadows: return textOf(kSwitch, settings.shadows3d);
    case PictureOption::AntiAliasing: return textOf(kSamples, stepOf(settings.msaa, kSampleSteps));
    case PictureOption::TextureFiltering: return textOf(kFilters, stepOf(settings.aniso, kFilterSteps));
    default: break;
    }
    const Numbered number = numbered(option);
    return number.value ? textOf(number.texts, settings.*number.value) : "";
}

} // namespace vyr::platform
