// The halo of light around bright parts of the picture.
#pragma once

#include "render/battlefield/scene_light.h"
#include "render/drawing.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <array>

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
    // Each half the size of the one before.
    struct Level {
        TexturePtr down, blur;
    };

    bool ensure(int w, int h);
    void add(SDL_Texture* texture, const SDL_FRect& source, const SDL_FRect& target, float weight);
    void keepBright(float threshold, const Rgb* tint);

    SDL_Renderer* renderer_;
    std::array<Level, 4> levels_;
    TexturePtr white_;
    int width_ = 0, height_ = 0; // of the scene the levels were made for
    int taps_ = 4;               // along each side, and how much smaller the first level is
    bool off_ = false;           // failed once
};

} // namespace vyr::render
