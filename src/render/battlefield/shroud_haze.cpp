/*
 * Paints the haze over a mask texture, with a fragment shader or else through Layers. The first
 * draw with a mask settles which, and later frames keep that choice. The shader path sets its
 * render state, draws one quad and clears the state again; the other path passes on the result of
 * Layers, which may be false.
 */
#include "render/battlefield/shroud_haze.h"

#include "render/battlefield/shroud_haze_layers.h"
#include "switches/switches.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <cmath>
#include <cstdlib>

namespace vyr::render {

namespace {

constexpr unsigned char kShader[] = {
#embed "haze2d.frag.spv"
};

} // namespace

ShroudHaze2D::ShroudHaze2D(SDL_Renderer* renderer) : renderer_(renderer), shader_(renderer) {}
ShroudHaze2D::~ShroudHaze2D() = default;

bool ShroudHaze2D::shaderReady() {
    if (useShader_) return *useShader_;
    // Unset, empty or starting with 0 leaves the shader allowed; "1" forces the texture haze.
    const char* off = switchValue("VYR_HAZE_NO_SHADER");
    const bool forced = off && *off && *off != '0';
    if (!forced && shader_.create(kShader, 2)) {
        noise_ = std::make_unique<HazeTextures>(shader_.device());
        if (noise_->ok()) state_ = shader_.state(noise_->bindings);
    }
    // Stored even on failure, so creation and the log line happen once, not at each frame.
    useShader_ = state_ != nullptr;
    if (!state_)
        SDL_Log("Sandstorm shroud: no custom shader on this renderer (%s) - texture haze",
                forced ? "forced" : SDL_GetError());
    return *useShader_;
}

bool ShroudHaze2D::draw(SDL_Texture* mask, const SDL_FRect& map, const SDL_FRect& view,
                        const HazeLook& look) {
    if (!mask) return false;
    if (!shaderReady()) {
        if (!layers_) layers_ = std::make_unique<Layers>(renderer_);
        return layers_->draw(mask, map, view, look);
    }
    // The look goes over as raw bytes, so its layout must match the shader's uniform block.
    SDL_SetGPURenderStateFragmentUniforms(state_.get(), 0, &look, sizeof look);
    SDL_SetGPURenderState(renderer_, state_.get());
    if (look.map[2] > 0.5f && map.w > 0 && map.h > 0) {
        // One quad over the whole view: the shader goes on beyond the map.
        const SDL_Rect clip{static_cast<int>(std::floor(view.x)), static_cast<int>(std::floor(view.y)),
                            static_cast<int>(std::ceil(view.x + view.w) - std::floor(view.x)),
                            static_cast<int>(std::ceil(view.y + view.h) - std::floor(view.y))};
        const ClipGuard guard(renderer_, clip, false);
        SDL_Vertex corners[4];
        for (int i = 0; i < 4; ++i) {
            const SDL_FPoint at{view.x + (i == 1 || i == 2 ? view.w : 0), view.y + (i > 1 ? view.h : 0)};
            // Measured from the map, so corners outside it fall below 0 or above 1; clamping then
            // repeats the mask's border texels there.
            corners[i] = {at, {1, 1, 1, 1}, {(at.x - map.x) / map.w, (at.y - map.y) / map.h}};
        }
        constexpr int kTriangles[] = {0, 1, 2, 0, 2, 3};
        SDL_SetRenderTextureAddressMode(renderer_, SDL_TEXTURE_ADDRESS_CLAMP, SDL_TEXTURE_ADDRESS_CLAMP);
        SDL_RenderGeometry(renderer_, mask, corners, 4, kTriangles, 6);
        SDL_SetRenderTextureAddressMode(renderer_, SDL_TEXTURE_ADDRESS_AUTO, SDL_TEXTURE_ADDRESS_AUTO);
    } else {
        SDL_RenderTexture(renderer_, mask, nullptr, &map);
    }
    // Without this, later draws on the renderer would still run through the haze shader.
    SDL_SetGPURenderState(renderer_, nullptr);
    return true;
}

} // namespace vyr::render
