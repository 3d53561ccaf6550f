/*
 * Creates render targets, copies pixels into textures and saves drawing state for the length of a
 * scope. Uploads go whole or in strips, as two program-wide settings and the driver's answer
 * decide. Each guard reads the old state in its constructor and writes it back in its destructor,
 * so guards must end in the reverse order of their start, and the renderer or texture must outlive
 * them.
 */
#include "render/drawing.h"

#include "render/frame_probe.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <set>
#include <string>
#include <tuple>

namespace vyr::render {

SDL_Texture* createTargetTexture(SDL_Renderer* renderer, int w, int h, const char* what) {
    // Four bytes a pixel, worked out in double so that large sizes do not overflow an int. 1920 x
    // 1080 gives 7.9 MB and is logged; 1024 x 1024 is exactly 4 and is logged too.
    const double megabytes = static_cast<double>(w) * h * 4 / (1 << 20);
    SDL_Texture* texture = nullptr;
    if (renderer && w >= 1 && h >= 1)
        texture = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET, w, h);
    if (texture) {
        if (megabytes >= 4) SDL_Log("Target %s %dx%d (%.1f MB)", what, w, h, megabytes);
        return texture;
    }
    // A renderer asks again every frame.
    static std::set<std::tuple<std::string, int, int>> reported;
    // emplace() reports true only for a name and size not yet in the set.
    if (reported.emplace(what, w, h).second)
        SDL_Log("Target %s %dx%d (%.1f MB) FAILED: %s", what, w, h, megabytes, SDL_GetError());
    return nullptr;
}

// Hands out the variable itself, so callers set it by assigning to the result.
bool& uploadBandsAlways() {
    static bool always = false;
    return always;
}

SDL_GPUDevice*& uploadsOneByOne() {
    static SDL_GPUDevice* device = nullptr;
    return device;
}

// A height of 600 goes up as 256, 256 and 88 rows. It stops at the first strip that fails, and the
// strips before it stay written.
static bool uploadBands(SDL_Texture* texture, const std::uint8_t* pixels, int w, int h) {
    constexpr int kRows = 256;
    for (int top = 0; top < h; top += kRows) {
        const SDL_Rect band{0, top, w, std::min(kRows, h - top)};
        if (!SDL_UpdateTexture(texture, &band,
                               pixels + static_cast<std::size_t>(top) * 4 * static_cast<std::size_t>(w),
                               w * 4))
            return false;
    }
    return true;
}

bool uploadTexture(SDL_Texture* texture, const void* pixels, int w, int h) {
    if (!texture || !pixels || w <= 0 || h <= 0) return false;
    const auto* bytes = static_cast<const std::uint8_t*>(pixels);
    if (uploadsOneByOne()) {
        const FrameProbe::Scope scope("driverWait");
        SDL_WaitForGPUIdle(uploadsOneByOne());
    }
    // Forced strips still fall back to one whole upload. Otherwise whole comes first, and strips
    // are tried only above 256 rows, since a lower picture would be the same single strip again.
    if (h > 1024 && uploadBandsAlways())
        return uploadBands(texture, bytes, w, h) || SDL_UpdateTexture(texture, nullptr, pixels, w * 4);
    if (SDL_UpdateTexture(texture, nullptr, pixels, w * 4)) return true;
    return h > 256 && uploadBands(texture, bytes, w, h);
}

bool uploadTextureLogged(SDL_Texture* texture, const void* pixels, int w, int h, const char* what) {
    if (uploadTexture(texture, pixels, w, h)) return true;
    static unsigned failures = 0;
    ++failures;
    if (failures <= 30 || failures % 200 == 0)
        SDL_Log("Texture upload failed: %s, %dx%d: %s (%u failed so far)", what, w, h, SDL_GetError(),
                failures);
    return false;
}

// The old target is read in the initialiser list, before the body replaces it.
RenderTargetGuard::RenderTargetGuard(SDL_Renderer* renderer, SDL_Texture* target)
    : renderer_(renderer), saved_(SDL_GetRenderTarget(renderer)) {
    SDL_SetRenderTarget(renderer, target);
}

RenderTargetGuard::~RenderTargetGuard() {
    SDL_SetRenderTarget(renderer_, saved_);
}

ClipGuard::ClipGuard(SDL_Renderer* renderer, const SDL_Rect& clip, bool intersect)
    : renderer_(renderer), wasOn_(SDL_RenderClipEnabled(renderer)) {
    SDL_GetRenderClipRect(renderer, &saved_);
    // Without an old clip, or with intersect off, the new rectangle is used unchanged. If the two
    // do not overlap, an empty one at its corner stands in.
    SDL_Rect both = clip;
    // SDL takes a rectangle without size for one that clips everything.
    if (intersect && wasOn_ && !SDL_GetRectIntersection(&clip, &saved_, &both)) both = {clip.x, clip.y, 0, 0};
    SDL_SetRenderClipRect(renderer, &both);
}

ClipGuard::~ClipGuard() {
    // Null turns clipping off. Setting saved_ when no clip was on would leave clipping switched
    // on.
    SDL_SetRenderClipRect(renderer_, wasOn_ ? &saved_ : nullptr);
}

TextureStateGuard::TextureStateGuard(SDL_Texture* texture) : texture_(texture) {
    // A null texture is allowed and makes both ends of the guard do nothing.
    if (!texture_) return;
    SDL_GetTextureColorModFloat(texture_, &red_, &green_, &blue_);
    SDL_GetTextureAlphaModFloat(texture_, &alpha_);
    SDL_GetTextureBlendMode(texture_, &blend_);
    SDL_GetTextureScaleMode(texture_, &scale_);
}

TextureStateGuard::~TextureStateGuard() {
    if (!texture_) return;
    SDL_SetTextureColorModFloat(texture_, red_, green_, blue_);
    SDL_SetTextureAlphaModFloat(texture_, alpha_);
    SDL_SetTextureBlendMode(texture_, blend_);
    SDL_SetTextureScaleMode(texture_, scale_);
}

DrawStateGuard::DrawStateGuard(SDL_Renderer* renderer) : renderer_(renderer) {
    SDL_GetRenderDrawColorFloat(renderer_, &red_, &green_, &blue_, &alpha_);
    SDL_GetRenderDrawBlendMode(renderer_, &blend_);
}

DrawStateGuard::~DrawStateGuard() {
    SDL_SetRenderDrawColorFloat(renderer_, red_, green_, blue_, alpha_);
    SDL_SetRenderDrawBlendMode(renderer_, blend_);
}

} // namespace vyr::render
