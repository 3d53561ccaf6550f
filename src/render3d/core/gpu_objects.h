// GPU objects with an owner: each is released on its device.
#pragma once

#include <SDL3/SDL_gpu.h>

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

namespace vyr::render3d {

template<class Object, void (*Release)(SDL_GPUDevice*, Object*)> class GpuHandle {
public:
    GpuHandle() = default;
    GpuHandle(SDL_GPUDevice* device, Object* object) : device_(device), object_(object) {}
    GpuHandle(GpuHandle&& other) noexcept
        : device_(other.device_), object_(std::exchange(other.object_, nullptr)) {}
    GpuHandle& operator=(GpuHandle&& other) noexcept {
        std::swap(device_, other.device_);
        std::swap(object_, other.object_);
        return *this;
    }
    ~GpuHandle() { reset(); }

    void reset() {
        if (object_) Release(device_, object_);
        object_ = nullptr;
    }
    Object* get() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }

private:
    SDL_GPUDevice* device_ = nullptr;
    Object* object_ = nullptr;
};

using GpuTexture = GpuHandle<SDL_GPUTexture, SDL_ReleaseGPUTexture>;
using GpuBuffer = GpuHandle<SDL_GPUBuffer, SDL_ReleaseGPUBuffer>;
using GpuTransfer = GpuHandle<SDL_GPUTransferBuffer, SDL_ReleaseGPUTransferBuffer>;
using GpuSampler = GpuHandle<SDL_GPUSampler, SDL_ReleaseGPUSampler>;
using GpuPipeline = GpuHandle<SDL_GPUGraphicsPipeline, SDL_ReleaseGPUGraphicsPipeline>;
using GpuShaderHandle = GpuHandle<SDL_GPUShader, SDL_ReleaseGPUShader>;

GpuTexture makeTexture(SDL_GPUDevice* device, SDL_GPUTextureFormat format, int width, int height,
                       SDL_GPUTextureUsageFlags usage, int levels = 1, int layers = 0, // 0: no array
                       SDL_GPUSampleCount samples = SDL_GPU_SAMPLECOUNT_1);
GpuBuffer makeBuffer(SDL_GPUDevice* device, SDL_GPUBufferUsageFlags usage, std::uint32_t bytes);
GpuTransfer makeTransfer(SDL_GPUDevice* device, std::size_t bytes); // for uploads
// For textures on ground and models: all their levels, and sharp at a slant where the device can.
GpuSampler makeMaterialSampler(SDL_GPUDevice* device, int anisotropy);

// Triangles seen from both sides that test the depth and write it.
SDL_GPUGraphicsPipelineCreateInfo solidPipelineInfo(SDL_GPUTextureFormat depth);
// A depth target on which everything is still infinitely far.
SDL_GPUDepthStencilTargetInfo clearedDepth(SDL_GPUTexture* texture, SDL_GPUStoreOp store);

// These tell whether the copy was recorded.
bool uploadBuffer(SDL_GPUDevice* device, SDL_GPUCopyPass* pass, const GpuBuffer& buffer,
                  std::span<const std::byte> bytes);
bool uploadTexture(SDL_GPUDevice* device, SDL_GPUCopyPass* pass, const GpuTexture& texture,
                   std::span<const std::byte> bytes, int width, int height, int level = 0, int layer = 0,
                   int top = 0); // the first row that is written

// A buffer that is filled anew again and again.
class StreamBuffer : public GpuBuffer {
public:
    bool upload(SDL_GPUDevice* device, SDL_GPUCopyPass* pass, SDL_GPUBufferUsageFlags usage,
                std::span<const std::byte> bytes);

private:
    GpuTransfer transfer_;
    std::size_t room_ = 0;
};

} // namespace vyr::render3d
