// The words of settings with a fixed choice, shared by settings.ini and the command line. The first word of a
// value is the one that is written; others are read as well.
#pragma once

#include <string_view>

namespace vyr::platform::words {

// A slot that a table leaves out is zeroed: empty text, value 0. Both searches pass over empty
// texts for that reason.
struct Word {
    std::string_view text;
    int value;
};

// One setting's table, searched from front to back by both methods. It holds six words at most: a
// longer table needs a larger list, or it does not compile.
struct Words {
    Word list[6];
    int fallback; // the value of any other word

    // The comparison is exact and case-sensitive, so "Off" is not "off" and yields the fallback.
    constexpr int valueOf(std::string_view text) const {
        // Without the test for empty text, an empty setting would match the first unused slot and
        // read as 0: in kTerrain3d that is "tiles" instead of the fallback 1, "designed".
        for (const Word& word : list)
            if (!word.text.empty() && word.text == text) return word.value;
        return fallback;
    }
    // Several words may share a value, and the first in the list is returned: in kInfantry3d the
    // value 1 is written as "sprites", though "sprite" and "original" read as 1 too. Reordering a
    // table therefore changes what is written.
    constexpr std::string_view wordOf(int value) const {
        for (const Word& word : list)
            if (!word.text.empty() && word.value == value) return word.text;
        // A value outside the table is written as the fallback's word. The fallback must itself be
        // in the list, or this call would repeat without end.
        return wordOf(fallback);
    }
};

inline constexpr Words kGraphics{{{"original", 0}, {"enhanced", 1}, {"3d", 2}}, 0};
inline constexpr Words kGraphicsPreset{
    {{"original", 0}, {"enhanced", 1}, {"3d", 2}, {"3d-classic", 3}, {"custom", 4}, {"none", 5}}, 5};
inline constexpr Words kModels3d{{{"new", 0}, {"ps1", 1}}, 0};
inline constexpr Words kInfantry3d{{{"models", 0}, {"sprites", 1}, {"sprite", 1}, {"original", 1}}, 0};
inline constexpr Words kTerrain3d{{{"tiles", 0}, {"designed", 1}, {"faithful", 2}}, 1};
inline constexpr Words kTerrain2d{{{"original", 0}, {"upscaled", 1}, {"designed", 2}, {"faithful", 3}}, 2};
inline constexpr Words kClassicView{{{"off", 0}, {"hold", 1}, {"toggle", 2}}, 1};
inline constexpr Words kGroundDetail{{{"off", 0}, {"sparse", 1}, {"dense", 2}}, 2};
inline constexpr Words kHeadlights{{{"warm", 0}, {"natural", 1}, {"soft", 1}}, 0};
inline constexpr Words kTimeOfDay{{{"day", 0}, {"dawn", 1}, {"dusk", 2}, {"night", 3}, {"cycle", 4}}, 0};
inline constexpr Words kLighting{{{"classic", 0}, {"modern", 1}}, 0};
// The number in the text is also the value, with 0 kept for "auto". Another number such as "90" is
// no word of the list and reads as "auto".
inline constexpr Words kResolution3d{{{"auto", 0}, {"100", 100}, {"75", 75}, {"50", 50}}, 0};
// The text "0" means off and reads as 1, while the value 0 is "on". Don't convert the text as a
// number.
inline constexpr Words kVsync{{{"on", 0}, {"off", 1}, {"0", 1}, {"adaptive", 2}}, 0};
inline constexpr Words kEffects{{{"classic", 0}, {"modern", 1}}, 1};
inline constexpr Words kEffectsIntensity{{{"clean", 0}, {"balanced", 1}, {"cinematic", 2}}, 0};
inline constexpr Words kVehicleAnimation{{{"original", 0}, {"modern", 1}}, 1};
inline constexpr Words kShroud{{{"classic", 0}, {"soft", 1}}, 1};
inline constexpr Words kShroudLook{{{"black", 0}, {"sandstorm", 1}}, 0};
inline constexpr Words kHealthBars{{{"selected", 0}, {"damaged", 1}, {"damaged-all", 2}, {"always", 3}}, 0};
inline constexpr Words kGroupNumbers{{{"off", 0}, {"selected", 1}, {"always", 2}}, 2};
inline constexpr Words kPanelTransparency{{{"off", 0}, {"light", 1}, {"medium", 2}}, 0};
inline constexpr Words kControls{{{"original", 0}, {"modern", 1}}, 0};
inline constexpr Words kRenderResolution{{{"auto", 0}, {"full", 1}, {"half", 2}}, 0};
inline constexpr Words kProductionQueue{{{"original", 0}, {"extended", 1}}, 1};
inline constexpr Words kScrollDevice{{{"auto", 0}, {"trackpad", 1}, {"mouse", 2}}, 0};
inline constexpr Words kMinimapNav{{{"auto", 0}, {"original", 1}, {"navigate", 2}}, 0};
inline constexpr Words kBuildingPlacement{{{"rise", 0}, {"dropin", 1}, {"drop-in", 1}, {"assemble", 2}}, 0};
inline constexpr Words kTouchLayout{{{"auto", 0}, {"phone", 1}, {"tablet", 2}}, 0};
inline constexpr Words kPhoneUiSize{{{"tiny", 0}, {"small", 1}, {"normal", 2}}, 1};

} // namespace vyr::platform::words
