/*
 * Loads SPIR-V fragment shaders into the GPU device behind SDL's renderer and wraps them in render
 * states for drawing. The constructor joins a cache of shaders shared by the objects alive on the
 * same device, create() fills in the shader and sampler, and state() needs that shader, so
 * create() comes first. Each object owns its sampler; the last holder of the cache releases the
 * shaders, so the device must still exist then.
 */
#include "render/gpu_shader.h"

#include <SDL3/SDL_error.h>

#include <map>

namespace vyr::render {

struct GpuShader::Shared {
    SDL_GPUDevice* device;
    // Keyed by the address of the code, not its bytes, so the code must stay unchanged at that
    // address while the cache lives.
    std::map<const unsigned char*, SDL_GPUShader*> byCode;

    ~Shared() {
        for (const auto& [code, shader] : byCode) SDL_ReleaseGPUShader(device, shader);
    }
};

SDL_GPUTexture* gpuTextureOf(SDL_Texture* texture) {
    if (!texture) return nullptr;
    return static_cast<SDL_GPUTexture*>(SDL_GetPointerProperty(
        SDL_GetTextureProperties(texture), SDL_PROP_TEXTURE_GPU_TEXTURE_POINTER, nullptr));
}

GpuShader::GpuShader(SDL_Renderer* renderer) : renderer_(renderer) {
    static std::weak_ptr<Shared> latest;
    SDL_GPUDevice* device = SDL_GetGPURendererDevice(renderer);
    shared_ = latest.lock();
    // The weak pointer keeps nothing alive. Another device gets a new cache, while objects on the
    // old one go on holding theirs.
    if (!shared_ || shared_->device != device) latest = shared_ = std::make_shared<Shared>(device);
}

GpuShader::~GpuShader() {
    if (sampler_) SDL_ReleaseGPUSampler(device_, sampler_);
}

bool GpuShader::create(std::span<const unsigned char> code, int textures) {
    device_ = SDL_GetGPURendererDevice(renderer_);
    if (!device_) return false;
    if (!(SDL_GetGPUShaderFormats(device_) & SDL_GPU_SHADERFORMAT_SPIRV))
        return SDL_SetError("the GPU device takes no shaders of this program");
    if (!gShadersAllowed)
        return SDL_SetError("custom renderer shaders are off on %s", SDL_GetGPUDeviceDriver(device_));
    SDL_GPUShaderCreateInfo info{};
    info.code = code.data();
    info.code_size = code.size();
    info.entrypoint = "main";
    info.format = SDL_GPU_SHADERFORMAT_SPIRV;
    info.stage = SDL_GPU_SHADERSTAGE_FRAGMENT;
    info.num_samplers = static_cast<Uint32>(textures + 1);
    info.num_uniform_buffers = 1;
    SDL_GPUShader*& shader = shared_->byCode[code.data()];
    // A failed creation leaves null here, so the next create() with this code tries again.
    if (!shader) shader = SDL_CreateGPUShader(device_, &info);
    shader_ = shader;
    SDL_GPUSamplerCreateInfo linear{};
    linear.min_filter = linear.mag_filter = SDL_GPU_FILTER_LINEAR;
    linear.address_mode_u = linear.address_mode_v = linear.address_mode_w =
        SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    sampler_ = SDL_CreateGPUSampler(device_, &linear);
    return shader_ && sampler_;
}

GpuStatePtr GpuShader::state(SDL_Texture* texture) const {
    const SDL_GPUTextureSamplerBinding binding{gpuTextureOf(texture), sampler_};
    return binding.texture ? state({&binding, 1}) : nullptr;
}

GpuStatePtr GpuShader::state(std::span<const SDL_GPUTextureSamplerBinding> textures) const {
    if (!shader_) return nullptr;
    SDL_GPURenderStateCreateInfo info{};
    info.fragment_shader = shader_;
    info.num_sampler_bindings = static_cast<Sint32>(textures.size());
    info.sampler_bindings = textures.data();
    return GpuStatePtr(SDL_CreateGPURenderState(renderer_, &info));
}

} // namespace vyr::render
