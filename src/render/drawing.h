// Small helpers that every 2D renderer needs: textures and their pixels, and guards for whatever is set on
// the renderer or on a texture for one draw. A guard puts the old state back, also on an exception.
#pragma once

#include "render/colour.h"

#include <SDL3/SDL_render.h>

#include <memory>

namespace vyr::render {

struct TextureDeleter {
    void operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }
};
using TexturePtr = std::unique_ptr<SDL_Texture, TextureDeleter>;

// A w x h render target (ARGB8888), or null. Large ones and failures are logged under the name `what`, a
// failure once for each new name and size.
SDL_Texture* createTargetTexture(SDL_Renderer* renderer, int w, int h, const char* what);

// Copies a w x h picture into the texture; tall pictures go in strips when the driver refuses them whole.
bool uploadTexture(SDL_Texture* texture, const void* pixels, int w, int h);
// The same; a failure is counted and logged under the name `what` (the first 30, then every 200th).
bool uploadTextureLogged(SDL_Texture* texture, const void* pixels, int w, int h, const char* what);
// Forces strips for every picture of more than 1024 rows; set once, when video starts.
bool& uploadBandsAlways();
// The driver that must be done with one new texture before it gets the next; null: none.
SDL_GPUDevice*& uploadsOneByOne();

inline SDL_FRect grown(const SDL_FRect& rect, float by) { // on each side
    return {rect.x - by, rect.y - by, rect.w + 2 * by, rect.h + 2 * by};
}

// Draws into `target` (null: the window) while it lives.
class RenderTargetGuard {
public:
    RenderTargetGuard(SDL_Renderer* renderer, SDL_Texture* target);
    ~RenderTargetGuard();
    RenderTargetGuard(const RenderTargetGuard&) = delete;
    RenderTargetGuard& operator=(const RenderTargetGuard&) = delete;

private:
    SDL_Renderer* renderer_;
    SDL_Texture* saved_;
};

// Clips to `clip`, and to the clip in force before when `intersect` is set, while it lives.
class ClipGuard {
public:
    ClipGuard(SDL_Renderer* renderer, const SDL_Rect& clip, bool intersect = true);
    ~ClipGuard();
    ClipGuard(const ClipGuard&) = delete;
    ClipGuard& operator=(const ClipGuard&) = delete;

private:
    SDL_Renderer* renderer_;
    SDL_Rect saved_{};
    bool wasOn_;
};

// Keeps a texture's colour and alpha modulation, blend mode and scale mode as they were.
class TextureStateGuard {
public:
    explicit TextureStateGuard(SDL_Texture* texture);
    ~TextureStateGuard();
    TextureStateGuard(const TextureStateGuard&) = delete;
    TextureStateGuard& operator=(const TextureStateGuard&) = delete;

private:
    SDL_Texture* texture_;
    float red_ = 1, green_ = 1, blue_ = 1, alpha_ = 1;
    SDL_BlendMode blend_ = SDL_BLENDMODE_BLEND;
    SDL_ScaleMode scale_ = SDL_SCALEMODE_LINEAR;
};

// Keeps the renderer's draw colour and blend mode as they were.
class DrawStateGuard {
public:
    explicit DrawStateGuard(SDL_Renderer* renderer);
    ~DrawStateGuard();
    DrawStateGuard(const DrawStateGuard&) = delete;
    DrawStateGuard& operator=(const DrawStateGuard&) = delete;

private:
    SDL_Renderer* renderer_;
    float red_ = 0, green_ = 0, blue_ = 0, alpha_ = 1;
    SDL_BlendMode blend_ = SDL_BLENDMODE_NONE;
};

} // namespace vyr::render
