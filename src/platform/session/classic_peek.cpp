// A look at the battlefield as the older game drew it, while a key is held: its own tiles and pictures, one
// texture pixel for each of its own, enlarged to the view.
#include "platform/session/session.h"
#include "render/battlefield/target_scope.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vyr::platform {

using render::rgba;

namespace {

// Draws the battlefield a second time, through a tile atlas, sprite cache and map renderer of its
// own, into a texture with one pixel for each world pixel, and then stretches that texture over
// the view. Key events only change peek_.held or peek_.toggled; classicPeek() combines these with
// the setting and the config. The renderers are built once, and drawClassicPeek() makes sure of
// that itself, so building them earlier merely saves the wait. The enum values are compared
// directly with settings_.classicView, so their numbers must match the stored setting.
enum Key { kOff, kHold, kToggle }; // the setting

} // namespace

bool Session::classicPeek() const {
    if (originalLook() || settings_.classicView == kOff) return false;
    return config_.classicPeek || (settings_.classicView == kToggle ? peek_.toggled : peek_.held);
}

// False: the key is still free.
bool Session::classicPeekKey(const SDL_KeyboardEvent& event) {
    // A repeat changes nothing, or a held key would flip the toggle over and over. It only counts
    // as used while the setting claims the key.
    return event.repeat ? !originalLook() && settings_.classicView != kOff : classicPeekPress(event.down);
}

bool Session::classicPeekPress(bool down) {
    const bool off = originalLook() || settings_.classicView == kOff;
    // Drops a hold that began before the view became unavailable. The old value is returned, so
    // the release that ends such a hold still counts as used.
    if (off) return std::exchange(peek_.held, false);
    if (!down)
        peek_.held = false;
    else if (settings_.classicView == kToggle)
        peek_.toggled = !peek_.toggled;
    else
        peek_.held = true;
    return true;
}

// Before it is needed: the key is answered at once.
void Session::ensureClassicPeek() {
    // The map is made last, from the atlas and the sprites, so its presence stands for all three.
    if (peek_.map) return;
    const std::uint64_t start = SDL_GetTicksNS();
    peek_.atlas = std::make_unique<render::TileAtlas>(renderer_, data->tiles);
    peek_.sprites = std::make_unique<render::SpriteCache>(renderer_, data->sprites, data->houseColours);
    peek_.map =
        std::make_unique<render::MapRenderer>(renderer_, *peek_.atlas, *peek_.sprites, data->templates);
    peek_.map->originalLook = true;
    peek_.map->healthBarMode = 0;
    constexpr double kMegabyte = 1 << 20;
    const double all = std::accumulate(
        data->sprites.frames.begin(), data->sprites.frames.end(), 0.0,
        [](double sum, const formats::R16Frame& frame) { return sum + 4.0 * frame.width * frame.height; });
    SDL_Log(
        "Classic view: original tiles ready (%d tiles, ~%.1f MB texture + CPU copy) in %.1f ms; 1x sprites "
        "lazy (all frames once: %.1f MB)",
        peek_.atlas->count, peek_.atlas->count * 2180 * 4 / kMegabyte,
        static_cast<double>(SDL_GetTicksNS() - start) / 1e6, all / kMegabyte);
}

void Session::drawClassicPeek() {
    ensureClassicPeek();
    // The lower bound keeps the divisions finite and the texture limited: a view 800 wide never
    // needs more than 16002 pixels.
    const float zoom = std::max(camera.zoom, 0.05f);
    // Two pixels more than fit, because the picture starts at a whole pixel that may lie left of
    // the camera. At zoom 2 a view 801 wide takes 401 + 2 = 403.
    const int w = static_cast<int>(std::ceil(static_cast<float>(viewWidth) / zoom)) + 2,
              h = static_cast<int>(std::ceil(static_cast<float>(fieldHeight) / zoom)) + 2;
    if (!peek_.picture || peek_.picture->w != w || peek_.picture->h != h) {
        // Frees the old texture before the new one is created, so that the two never take up
        // memory together.
        peek_.picture.reset();
        peek_.picture.reset(render::createTargetTexture(renderer_, w, h, "classic view"));
        if (!peek_.picture) return;
        SDL_SetTextureBlendMode(peek_.picture.get(), SDL_BLENDMODE_NONE);
    }
    // Whole world pixels keep the drawing on the texture's grid; the fraction cut off here returns
    // as an offset in place.
    const float left = std::floor(camera.x), top = std::floor(camera.y);
    render::MapRenderer& map = *peek_.map;
    // This renderer has its own switches, so they are copied from the main map for every picture.
    map.viewerSide = map_->viewerSide;
    map.shroudOn = map_->shroudOn;
    map.showMarkers = map_->showMarkers;
    map.orderFeedback = &feedback_;
    peek_.sprites->pump(1);
    {
        const render::TargetScope target(renderer_, peek_.picture.get(), {0, 0, 0, 1}, false);
        map.draw(*world, data->scenario, {left, top, 1}, w, h);
    }
    // Nearest sampling is even only where a texture pixel covers a whole number of screen pixels,
    // as at zoom 2 but not at 1.5.
    const bool whole = std::abs(zoom - std::round(zoom)) < 0.001f;
    SDL_SetTextureScaleMode(peek_.picture.get(), zoom < 1 ? SDL_SCALEMODE_LINEAR
                                                 : whole  ? SDL_SCALEMODE_NEAREST
                                                          : SDL_SCALEMODE_PIXELART);
    // With camera.x at 10.25 and zoom 2 the picture starts at (10 - 10.25) * 2 = -0.5. The shake
    // offset is in world pixels too, hence inside the brackets.
    const SDL_FRect place{(left - camera.x) * zoom,
                          (top - camera.y + static_cast<float>(world->shakeOffset)) * zoom,
                          static_cast<float>(w) * zoom, static_cast<float>(h) * zoom};
    SDL_RenderTexture(renderer_, peek_.picture.get(), nullptr, &place);
}

void Session::drawClassicPeekLabel() {
    const char* text = render::tr("Original 1998 graphics");
    const float w = skin_->textW(text), h = skin_->textH(), padX = std::round(skin_->px(6)),
                padY = std::round(skin_->px(2));
    const float x = std::round((static_cast<float>(fieldWidth) - w) / 2),
                y = std::round(skin_->px(22)) + padX;
    skin_->fill({x - padX, y - padY, w + 2 * padX, h + 2 * padY}, rgba(0, 0, 0, 150));
    skin_->label(text, x, y, rgba(240, 225, 190));
}

} // namespace vyr::platform
