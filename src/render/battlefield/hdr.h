// The scene in more than 8 bits: brought to the screen through tone mapping, a colour grade and the player's
// picture settings.
#pragma once

#include "render/drawing.h"
#include "render/gpu_shader.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <span>

namespace vyr::render {

struct DisplayAdjust {
    float brightness = 0;
    float contrast = 0;
    float gamma = 1;
    float saturation = 0;

    bool operator==(const DisplayAdjust&) const = default;
    static DisplayAdjust fromSettings(int brightness, int contrast, int gamma, int saturation);
};

struct Grade {
    float desaturation = 0; // 0: no grade
    float toe = 0;
    float cool = 0;
    float lift = 0;

    static Grade natural(float strength);
};

// What the window can show, told by the program whenever it changes.
void setHdrOutput(bool extended, float headroom);
bool hdrOutputExtended();
float hdrOutputHeadroom();
// The texture that stands for the screen; null: the window itself.
void setScreenTarget(SDL_Texture* texture);
SDL_Texture* screenTarget();

// The part of a scene's texture that a frame of w x h fills. Smoothing must not reach what lies beyond.
SDL_FRect frameIn(const SDL_Texture& scene, int w, int h);

class Hdr {
public:
    explicit Hdr(SDL_Renderer* renderer);

    // Tested once; the reason of a "no" is logged.
    bool available();
    static TexturePtr createTarget(SDL_Renderer* renderer, int w, int h);
    // Draws the scene's top left w x h pixels, with the halo (may be null), onto the current target.
    bool compose(SDL_Texture* scene, int w, int h, SDL_Texture* bloom, float bloomStrength,
                 const SDL_FRect& target, bool toneMap, const Grade& grade);
    // Parts of the scene composed last once more, through a mesh over its texture.
    bool composeMesh(SDL_Texture* scene, std::span<const SDL_Vertex> vertices, std::span<const int> indices);
    bool presentCanvas(SDL_Texture* canvas, const SDL_FRect& target, bool extended,
                       const DisplayAdjust& adjust);

private:
    bool bindHalo(SDL_Texture* halo); // null: none

    SDL_Renderer* renderer_;
    GpuShader shader_;
    TexturePtr black_; // where there is no halo
    GpuStatePtr composeState_, presentState_;
    SDL_GPUTexture* bound_ = nullptr; // in composeState_
    bool tested_ = false, usable_ = false;
    float exposure_, knee_;
};

} // namespace vyr::render
