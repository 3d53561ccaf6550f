// Draws the sandstorm where the soft shroud is dark: with a shader where the renderer takes one, else with
// layers of noise textures, else not at all.
#pragma once

#include "render/battlefield/haze_look.h"
#include "render/battlefield/haze_textures.h"
#include "render/drawing.h"
#include "render/gpu_shader.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace vyr::render {

class ShroudHaze2D {
public:
    explicit ShroudHaze2D(SDL_Renderer* renderer);
    ~ShroudHaze2D();

    // `mask` covers `map` on the screen. False when nothing was drawn: the plain shroud is needed then.
    bool draw(SDL_Texture* mask, const SDL_FRect& map, const SDL_FRect& view, const HazeLook& look);

private:
    class Layers; // of noise textures: shroud_haze_layers.cpp

    bool shaderReady();

    SDL_Renderer* renderer_;
    GpuShader shader_;
    std::unique_ptr<HazeTextures> noise_;
    GpuStatePtr state_;
    std::optional<bool> useShader_;
    std::unique_ptr<Layers> layers_;
};

} // namespace vyr::render
