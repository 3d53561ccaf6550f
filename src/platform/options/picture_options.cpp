/*
 * Steps, copies and names the options of the example pictures. Most work goes through the
 * SettingRow that rowFor finds for an option: its flag is toggled, or its list of values is
 * walked. Art and quality have no such row, so each public function treats them apart before it
 * asks for one. An option without a row and without special treatment is passed over: nothing
 * changes, and its texts are empty.
 */
#include "platform/options/picture_options.h"

#include "platform/base/setting_rows.h"
#include "render/sprites/art_pack.h"
#include "render/text/translate.h"

#include <algorithm>
#include <array>
#include <vector>

namespace vyr::platform {

using render::tr;

namespace {

// Indexed by Settings::Quality, so the order must match that enum.
constexpr std::array kQualities{"Low", "Medium", "High", "Custom"};

// Null: art and quality, which are no single setting.
const SettingRow* rowFor(PictureOption option) {
    switch (option) {
    case PictureOption::GraphicsMode: return &rowOf(&Settings::graphics);
    case PictureOption::Terrain: return &rowOf(&Settings::terrain2d);
    case PictureOption::Effects: return &rowOf(&Settings::effects);
    case PictureOption::TimeOfDay: return &rowOf(&Settings::timeOfDay);
    case PictureOption::Lighting: return &rowOf(&Settings::lighting);
    case PictureOption::Hdr: return &rowOf(&Settings::hdr);
    case PictureOption::AntiAliasing: return &rowOf(&Settings::msaa);
    case PictureOption::TextureFiltering: return &rowOf(&Settings::aniso);
    case PictureOption::Shroud: return &rowOf(&Settings::shroud);
    case PictureOption::PanelTransparency: return &rowOf(&Settings::panelTransparency);
    case PictureOption::HealthBars: return &rowOf(&Settings::healthBars);
    case PictureOption::Terrain3d: return &rowOf(&Settings::terrain3d);
    case PictureOption::SunShadows: return &rowOf(&Settings::shadows3d);
    case PictureOption::Models3d: return &rowOf(&Settings::models3d);
    // An option added to the enum without a case of its own ends here and is treated like None.
    default: return nullptr;
    }
}

// The remainder keeps the sign in C++, hence the added count: -1 of 4 gives -1, then 3. The count
// must be above 0.
int wrapped(int value, int count) {
    return (value % count + count) % count;
}
// A pack that is not installed stands at the end, as long as it is chosen.
void stepArt(Settings& settings, int direction) {
    std::vector<std::string> choices{"original", "upscaled"};
    choices.append_range(render::ArtPack::available());
    // This also makes sure that the search below finds something, so the index is never past the
    // end.
    if (!std::ranges::contains(choices, settings.artPack)) choices.push_back(settings.artPack);
    const int index = static_cast<int>(std::ranges::find(choices, settings.artPack) - choices.begin());
    settings.artPack =
        choices[static_cast<std::size_t>(wrapped(index + direction, static_cast<int>(choices.size())))];
}

// "Custom" is what other settings lead to; nothing can be set to it.
void stepQuality(Settings& settings, int direction) {
    constexpr int kCustom = static_cast<int>(Settings::Quality::Custom);
    // From the level before Custom a step forward lands on Custom, and so does a step back from
    // level 0.
    int level = wrapped(static_cast<int>(settings.quality()) + direction, kCustom + 1);
    // Steps over Custom in the direction of travel: with Custom at 3, forward gives wrapped(0, 4)
    // = 0 and back gives wrapped(-2, 4) = 2. This holds for steps of 1 and -1.
    if (level == kCustom) level = wrapped(direction - 1, kCustom + 1);
    settings.applyQuality(static_cast<Settings::Quality>(level));
}

} // namespace

bool stepPictureOption(Settings& settings, PictureOption option, int direction) {
    if (option == PictureOption::Art) stepArt(settings, direction);
    if (option == PictureOption::Quality) stepQuality(settings, direction);
    const SettingRow* row = rowFor(option);
    if (!row) return option == PictureOption::Art || option == PictureOption::Quality;
    if (row->flag) {
        settings.*row->flag = !(settings.*row->flag);
        return true;
    }
    // Without the model pack the last value is left out of the round, so 3D has to stay last in
    // the row of graphics modes.
    const bool without3d = option == PictureOption::GraphicsMode && !Settings::modelPackInstalled();
    const int count = static_cast<int>(row->values.size()) - without3d;
    row->choose(settings, static_cast<std::size_t>(
                              wrapped(static_cast<int>(row->placeOf(settings)) + direction, count)));
    return true;
}

void setPictureOption(Settings& to, const Settings& from, PictureOption option) {
    if (option == PictureOption::Art) to.artPack = from.artPack;
    // The three fields are copied rather than the level, so a custom mixture arrives as it is.
    if (option == PictureOption::Quality) {
        to.hdr = from.hdr;
        to.msaa = from.msaa;
        to.aniso = from.aniso;
    }
    const SettingRow* row = rowFor(option);
    // A row has either a flag or a number, and the matching member is copied between the two
    // Settings.
    if (row && row->flag) to.*row->flag = from.*row->flag;
    if (row && row->number) to.*row->number = from.*row->number;
}

const char* pictureOptionLabel(PictureOption option) {
    if (option == PictureOption::Art) return "Art";
    if (option == PictureOption::Quality) return "Quality";
    const SettingRow* row = rowFor(option);
    return row ? row->label : "";
}

// A pack's own name is shown untranslated, and an empty art setting reads as "Upscaled".
std::string pictureOptionValue(const Settings& settings, PictureOption option) {
    if (option == PictureOption::Art) {
        if (settings.artPack == "original") return tr("Original");
        return settings.artPack.empty() || settings.artPack == "upscaled" ? tr("Upscaled") : settings.artPack;
    }
    if (option == PictureOption::Quality)
        return tr(kQualities.at(static_cast<std::size_t>(settings.quality())));
    const SettingRow* row = rowFor(option);
    if (!row) return "";
    if (row->flag) return tr(settings.*row->flag ? "On" : "Off");
    return tr(row->values[row->placeOf(settings)].label);
}

} // namespace vyr::platform
