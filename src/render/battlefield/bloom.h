// The halo of light around bright parts of the picture.
#pragma once

#include "render/battlefield/scene_light.h"
#include "render/drawing.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

namespace vyr::render {

class Bloom {
public:
    explicit Bloom(SDL_Renderer* renderer);

    // Drops the targets; the next use makes them again.
    void release();
    // The halo of the scene's top left w x h pixels, or null. `tint` may be null.
    SDL_Texture* compute(SDL_Texture* scene, int w, int h, float threshold, const Rgb* tint);
    // Adds it over the current target.
    bool apply(SDL_Texture* scene, int w, int h, const SDL_FRect& target, float strength, float threshold,
               const Rgb* tint);
    static Rgb nightTint(const Rgb& light);

private:
    SDL_Renderer* renderer_;
};

} // namespace vyr::render
