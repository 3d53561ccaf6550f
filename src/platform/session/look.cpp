// The player changes graphics settings while the game runs: what draws it follows them. Everything compares
// what it was built for with what the settings ask for, and does nothing when they agree.
#include "platform/session/battlefield_look.h"
#include "platform/session/session.h"
#include "render/battlefield/haze_noise.h"
#include "render3d/core/gpu.h"
#include "render3d/core/renderer3d.h"
#include "render3d/terrain/terrain_baker.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <filesystem>

namespace vyr::platform {

void Session::syncGraphics() {
    const bool another = settings_.graphics != look_;
    SDL_FPoint middle{};
    if (another) {
        screenToWorld(static_cast<float>(fieldWidth) / 2, static_cast<float>(fieldHeight) / 2, middle.x,
                      middle.y, false);
        changeLook();
    }
    syncVisuals();
    sync3d();
    if (!another || !world) return;
    layout(); // the other look's field and zoom; the middle of the view stays
    centreViewOn(middle.x, middle.y);
}

void Session::changeLook() {
    // What was opened for the look before goes first, so that the choice below finds nothing of it.
    sprites_->setArtPack(nullptr);
    artPack_.reset();
    anchors_.load(nullptr, data->templates);

    look_ = settings_.graphics;
    const bool hq = !originalLook();
    sprites_->setHq(hq);
    atlas_ = std::make_unique<render::TileAtlas>(renderer_, data->tiles, hq);
    map_->atlas = atlas_.get();
    map_->resetEffects();
    input.mode = PointerMode::None;
    input.placing = -1;
    input.leftHeld = input.rightHeld = input.minimapDrag = false;
    closePausePages();
    pause_.fresh = paused;
    artChoice_ = hq ? "upscaled" : "";
    atlasKey_ = hq ? "hq|" : "classic";
    look3d_.renderer.reset(); // it reads the old pictures
    look3d_.jump = true;
    peek_.held = peek_.toggled = false;
    if (originalLook())
        peek_ = {};
    else if (settings_.classicView != 0)
        ensureClassicPeek();
    if (hq) camera.zoom = withinZoom(startZoom()) * density; // as a new game in this look begins
    SDL_Log("Graphics: %s", look_ == Settings::k3dLook ? "3d" : hq ? "enhanced" : "original");
}

void Session::syncVisuals() {
    const bool modern = !originalLook();
    map_->setModernEffects(modern && settings_.effects == 1);
    followSettings(*map_, settings_);
    if (map_->sandstormHaze) render::hazeNoisePrewarm();
    syncArt();
    syncUiArt();
    syncTerrain();
}

bool Session::showsWholeLook() const {
    if (look_ == Settings::k3dLook) return look3d_.renderer != nullptr;
    return look_ != Settings::kEnhancedLook || settings_.terrain2d < 2 || map_->terrainLayer;
}

// Whether a pack was replaced since it was opened, or is there at last.
static bool arrived(const render::ArtPack* opened, const std::string& name) {
    return opened ? !opened->isCurrent() : render::ArtPack::isRedesign(name);
}

void Session::syncArt() {
    std::string wanted = originalLook() ? "" : settings_.artPack.empty() ? "upscaled" : settings_.artPack;
    // Pictures that came with the models show what has none.
    if (look_ == Settings::k3dLook)
        if (std::string beside = render::ArtPack::threeDPack(settings_.modelPack); !beside.empty())
            wanted = std::move(beside);
    if (wanted == artChoice_ && !arrived(artPack_.get(), wanted)) return;
    if (wanted == artChoice_) { // the ground's tiles and the models came with it
        atlasKey_.clear();
        look3d_.chosen = look3d_.readingFor = {}; // also those that are being read
    }
    artChoice_ = wanted;
    sprites_->setArtPack(nullptr);
    artPack_.reset();
    if (!originalLook()) {
        if (wanted != "original" && wanted != "upscaled") artPack_ = render::ArtPack::open(wanted);
        if (artPack_ && data->modArt.active) artPack_->modArt = &data->modArt;
        sprites_->setHq(wanted != "original");
        sprites_->setArtPack(artPack_.get());
        map_->resetEffects();
        SDL_Log("Art: %s", wanted.c_str());
    }
    anchors_.load(artPack_.get(), data->templates);
}

// Icons come from the chosen pack, else from the first one that has pictures.
void Session::syncUiArt() {
    const bool any = settings_.artPack.empty() || settings_.artPack == "upscaled";
    const std::string wanted = originalLook() || settings_.artPack == "original" ? ""
                               : any                                             ? "*"
                                                                                 : settings_.artPack;
    if (wanted == iconChoice_ && !arrived(iconPack_.get(), wanted)) return;
    iconChoice_ = wanted;
    icons_->setArtPack(nullptr);
    iconPack_.reset();
    if (wanted == "*") {
        for (const std::string& name : render::ArtPack::available()) {
            iconPack_ = render::ArtPack::open(name);
            if (iconPack_ && !iconPack_->frames.empty()) break;
            iconPack_.reset();
        }
    } else if (!wanted.empty()) {
        iconPack_ = render::ArtPack::open(wanted);
    }
    if (!iconPack_) return;
    if (data->modArt.active) iconPack_->modArt = &data->modArt;
    icons_->setArtPack(iconPack_.get());
    SDL_Log("Icon art: %s", iconPack_->id.c_str());
}

void Session::syncTerrain() {
    if (look_ != Settings::kEnhancedLook || settings_.terrain2d < 2) {
        map_->terrainLayer = nullptr;
        baker_.reset();
    } else if (!baker_ && !bakerFailed_) {
        baker_ = render3d::TerrainBaker::create(renderer_);
        bakerFailed_ = !baker_;
    }
    if (baker_) baker_->faithful = settings_.terrain2d == 3;
    if (originalLook()) return; // its tiles were built with the look
    const bool enhanced = look_ == Settings::kEnhancedLook;
    const bool hq = enhanced ? settings_.terrain2d != 0 : settings_.artPack != "original";
    const render::ArtPack* pack =
        hq && (enhanced || settings_.artPack == artChoice_) ? artPack_.get() : nullptr;
    const std::string key = std::string(hq ? "hq|" : "orig|") + (pack ? artChoice_ : "");
    if (key == atlasKey_) return;
    atlasKey_ = key;
    atlas_ = std::make_unique<render::TileAtlas>(renderer_, data->tiles, hq, pack,
                                                 std::filesystem::path(data->tilesetFile).stem().string());
    map_->atlas = atlas_.get();
}

render::Hdr* Session::hdrIfOn() {
    if (!settings_.hdr || originalLook() || !render3d::gpuHdrOk()) return nullptr;
    if (!hdr_) hdr_ = std::make_unique<render::Hdr>(renderer_);
    return hdr_->available() ? hdr_.get() : nullptr;
}

} // namespace vyr::platform
