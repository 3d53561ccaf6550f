// Fragment shaders of our own inside SDL's 2D renderer. They need its GPU backend; everywhere else their
// users have a plainer way to draw.
#pragma once

#include <SDL3/SDL_gpu.h>
#include <SDL3/SDL_render.h>

#include <memory>
#include <span>

namespace vyr::render {

// The program may have to do without them on some drivers.
inline bool gShadersAllowed = true;

struct GpuStateDeleter {
    void operator()(SDL_GPURenderState* state) const { SDL_DestroyGPURenderState(state); }
};
using GpuStatePtr = std::unique_ptr<SDL_GPURenderState, GpuStateDeleter>;

// SDL's renderer keeps what it compiled for a shader until it goes itself. So each is made once for all of
// these, and lasts while there is any: the program has one as long as its renderer.
class GpuShader {
public:
    explicit GpuShader(SDL_Renderer* renderer);
    ~GpuShader();
    GpuShader(const GpuShader&) = delete;
    GpuShader& operator=(const GpuShader&) = delete;

    // SPIR-V with one block of uniforms, and so many textures besides the drawn one. False: SDL's error says
    // why.
    bool create(std::span<const unsigned char> code, int textures = 1);
    // With these bound for as long as the state lives.
    GpuStatePtr state(std::span<const SDL_GPUTextureSamplerBinding> textures) const;
    GpuStatePtr state(SDL_Texture* texture) const;
    SDL_GPUDevice* device() const { return device_; }

private:
    struct Shared;

    SDL_Renderer* renderer_;
    std::shared_ptr<Shared> shared_;
    SDL_GPUDevice* device_ = nullptr;
    SDL_GPUShader* shader_ = nullptr;
    SDL_GPUSampler* sampler_ = nullptr;
};

SDL_GPUTexture* gpuTextureOf(SDL_Texture* texture);

} // namespace vyr::render
