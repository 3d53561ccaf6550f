/*
 * Works out which settings an example picture is drawn with and which shot shows an option best. A
 * standard scene takes over only the user's content, language, device and look, so other choices
 * do not change the picture. A comparison then puts the option's present and stepped value on two
 * such scenes.
 */
#include "platform/previews/graphics_previews.h"
#include "render/sprites/art_pack.h"

#include <algorithm>

namespace vyr::platform {

using Preset = Settings::GraphicsPreset;

PreviewShot previewShotFor(PictureOption option) {
    switch (option) {
    case PictureOption::Terrain:
    case PictureOption::TextureFiltering:
    case PictureOption::Terrain3d:
    case PictureOption::SunShadows: return PreviewShot::Terrain;
    case PictureOption::Effects:
    case PictureOption::AntiAliasing:
    case PictureOption::HealthBars: return PreviewShot::Battle;
    case PictureOption::TimeOfDay:
    case PictureOption::Lighting:
    case PictureOption::Hdr: return PreviewShot::Base;
    default: return PreviewShot::Overview;
    }
}

bool presetSettings(Preset preset, const Settings& from, Settings& out) {
    out = from;
    out.applyPreset(std::clamp(preset, Preset::Original, Preset::ThreeDClassic));
    // Below 3D the answer is always true. From 3D on it depends on the installed model pack, yet
    // out is filled in either way.
    if (preset < Preset::ThreeD) return true;
    out.models3d = 0;
    if (render::ArtPack::threeDPack(out.modelPack) != out.modelPack) out.modelPack.clear();
    return Settings::modelPackInstalled();
}

Settings standardScene(const Settings& user) {
    Settings plain;
    plain.dataDir = user.dataDir;
    plain.language = user.language; // drawing the scene sets that of the whole menu
    plain.languageText = user.languageText;
    plain.artPack = user.artPack;
    plain.modelPack = user.modelPack;
    plain.deviceProfile = user.deviceProfile;
    plain.ps1Image = user.ps1Image;
    plain.applyPreset(Preset::Enhanced);
    Settings scene;
    // The answer is not needed here: scene is complete even without the model pack.
    presetSettings(user.graphics == Settings::k3dLook         ? Preset::ThreeD
                   : user.graphics == Settings::kOriginalLook ? Preset::Original
                                                              : Preset::Enhanced,
                   plain, scene);
    return scene;
}

Comparison previewComparison(const Settings& user, PictureOption option, int direction) {
    Comparison both{standardScene(user), standardScene(user)};
    // Both scenes are equal up to here, so only this option can make them differ.
    setPictureOption(both.now, user, option);
    Settings stepped = user;
    stepPictureOption(stepped, option, direction);
    setPictureOption(both.stepped, stepped, option);
    return both;
}

} // namespace vyr::platform
