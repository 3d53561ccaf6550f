// The settings whose change shows in a picture of the battlefield, handled alike: example pictures step
// through their values and copy them one at a time.
#pragma once

#include "platform/base/settings.h"

#include <string>

namespace vyr::platform {

enum class PictureOption {
    None,
    GraphicsMode,
    Terrain,
    Art,
    Effects,
    TimeOfDay,
    Lighting,
    Quality, // HDR, anti-aliasing and texture filtering together
    Hdr,
    AntiAliasing,
    TextureFiltering,
    Shroud,
    PanelTransparency,
    HealthBars,
    Terrain3d,
    SunShadows,
    Models3d,
};
inline constexpr int kPictureOptions = static_cast<int>(PictureOption::Models3d) + 1;

// What the player points at, or else what has the keyboard focus.
struct PictureProbe {
    PictureOption option = PictureOption::None;
    int direction = 1; // -1 over a choice's "previous" box
};

// To the next (1) or the previous (-1) value, round and round. False: no such option.
bool stepPictureOption(Settings& settings, PictureOption option, int direction);
void setPictureOption(Settings& to, const Settings& from, PictureOption option);

const char* pictureOptionLabel(PictureOption option);                           // English
std::string pictureOptionValue(const Settings& settings, PictureOption option); // in the player's language

} // namespace vyr::platform
