/*
 * Creates GPU objects inside owning handles and records uploads into them. A failed creation gives
 * an empty handle, which callers can test. One-off uploads go through stage, which fills a fresh
 * transfer buffer, while StreamBuffer keeps its own pair of buffers and grows them on demand. In
 * both cases the caller supplies the open copy pass, and the bytes reach the GPU once its command
 * buffer is submitted.
 */
#include "render3d/core/gpu_objects.h"

#include "render3d/core/gpu.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace vyr::render3d {

namespace {

// A buffer that holds the bytes until the copy is done; empty on failure.
GpuTransfer stage(SDL_GPUDevice* device, std::span<const std::byte> bytes) {
    SDL_GPUTransferBufferCreateInfo info{};
    info.usage = SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD;
    info.size = static_cast<Uint32>(bytes.size());
    // Empty input creates nothing, so the upload functions return false for it.
    GpuTransfer transfer(device, bytes.empty() ? nullptr : SDL_CreateGPUTransferBuffer(device, &info));
    void* mapped = transfer ? SDL_MapGPUTransferBuffer(device, transfer.get(), false) : nullptr;
    // The handle releases the transfer buffer on this path.
    if (!mapped) return {};
    std::memcpy(mapped, bytes.data(), bytes.size());
    SDL_UnmapGPUTransferBuffer(device, transfer.get());
    return transfer;
}

} // namespace

GpuTexture makeTexture(SDL_GPUDevice* device, SDL_GPUTextureFormat format, int width, int height,
                       SDL_GPUTextureUsageFlags usage, int levels, int layers, SDL_GPUSampleCount samples) {
    SDL_GPUTextureCreateInfo info{};
    // Even one layer makes an array: layers = 1 gives an array of one, layers = 0 a plain 2D
    // texture whose layer count is still 1.
    info.type = layers > 0 ? SDL_GPU_TEXTURETYPE_2D_ARRAY : SDL_GPU_TEXTURETYPE_2D;
    info.format = format;
    info.usage = usage;
    info.width = static_cast<Uint32>(width);
    info.height = static_cast<Uint32>(height);
    info.layer_count_or_depth = static_cast<Uint32>(std::max(layers, 1));
    info.num_levels = static_cast<Uint32>(levels);
    info.sample_count = samples;
    return {device, SDL_CreateGPUTexture(device, &info)};
}

GpuBuffer makeBuffer(SDL_GPUDevice* device, SDL_GPUBufferUsageFlags usage, std::uint32_t bytes) {
    SDL_GPUBufferCreateInfo info{};
    info.usage = usage;
    info.size = bytes;
    return {device, SDL_CreateGPUBuffer(device, &info)};
}

// Unlike stage, leaves the buffer unfilled, so that it can be mapped anew for each upload.
GpuTransfer makeTransfer(SDL_GPUDevice* device, std::size_t bytes) {
    SDL_GPUTransferBufferCreateInfo info{};
    info.usage = SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD;
    info.size = static_cast<Uint32>(bytes);
    return {device, SDL_CreateGPUTransferBuffer(device, &info)};
}

GpuSampler makeMaterialSampler(SDL_GPUDevice* device, int anisotropy) {
    SDL_GPUSamplerCreateInfo info{};
    info.min_filter = info.mag_filter = SDL_GPU_FILTER_LINEAR;
    info.mipmap_mode = SDL_GPU_SAMPLERMIPMAPMODE_LINEAR;
    // Left at zero, this would hold sampling to the largest mip level.
    info.max_lod = 16;
    // Both the wish and the device have to agree, as a device created without the feature must not
    // be given such a sampler. A wish of 1 leaves it off; 32 is clamped to 16.
    info.enable_anisotropy = anisotropy >= 2 && gpuAnisotropy();
    info.max_anisotropy = static_cast<float>(std::clamp(anisotropy, 1, 16));
    return {device, SDL_CreateGPUSampler(device, &info)};
}

// Only the common part: shaders, vertex input and colour targets are left to the caller. It reads
// gpuDepthClamp, so call it after the renderer exists.
SDL_GPUGraphicsPipelineCreateInfo solidPipelineInfo(SDL_GPUTextureFormat depth) {
    SDL_GPUGraphicsPipelineCreateInfo info{};
    info.primitive_type = SDL_GPU_PRIMITIVETYPE_TRIANGLELIST;
    // Turning clipping off is how SDL asks for clamping, which needs the device feature.
    info.rasterizer_state.enable_depth_clip = !gpuDepthClamp();
    info.depth_stencil_state.compare_op = SDL_GPU_COMPAREOP_LESS_OR_EQUAL;
    info.depth_stencil_state.enable_depth_test = true;
    info.depth_stencil_state.enable_depth_write = true;
    info.target_info.has_depth_stencil_target = true;
    info.target_info.depth_stencil_format = depth;
    return info;
}

SDL_GPUDepthStencilTargetInfo clearedDepth(SDL_GPUTexture* texture, SDL_GPUStoreOp store) {
    SDL_GPUDepthStencilTargetInfo target{};
    target.texture = texture;
    // Matches the LESS_OR_EQUAL test of solidPipelineInfo: a surface at the far limit of exactly 1
    // still passes.
    target.clear_depth = 1;
    target.load_op = SDL_GPU_LOADOP_CLEAR;
    target.store_op = store;
    // The stencil contents are undefined at the start and after the pass.
    target.stencil_load_op = SDL_GPU_LOADOP_DONT_CARE;
    target.stencil_store_op = SDL_GPU_STOREOP_DONT_CARE;
    return target;
}

bool uploadBuffer(SDL_GPUDevice* device, SDL_GPUCopyPass* pass, const GpuBuffer& buffer,
                  std::span<const std::byte> bytes) {
    // The transfer handle ends with this function, before the copy has run; SDL puts the real
    // release off until the GPU has finished with the buffer.
    const GpuTransfer transfer = buffer ? stage(device, bytes) : GpuTransfer();
    if (!transfer) return false;
    const SDL_GPUTransferBufferLocation from{transfer.get(), 0};
    const SDL_GPUBufferRegion to{buffer.get(), 0, static_cast<Uint32>(bytes.size())};
    SDL_UploadToGPUBuffer(pass, &from, &to, false);
    return true;
}

bool uploadTexture(SDL_GPUDevice* device, SDL_GPUCopyPass* pass, const GpuTexture& texture,
                   std::span<const std::byte> bytes, int width, int height, int level, int layer, int top) {
    const GpuTransfer transfer = texture ? stage(device, bytes) : GpuTransfer();
    if (!transfer) return false;
    const auto w = static_cast<Uint32>(width), h = static_cast<Uint32>(height);
    // The bytes must be tightly packed rows of the given width.
    const SDL_GPUTextureTransferInfo from{transfer.get(), 0, w, h};
    SDL_GPUTextureRegion to{
        texture.get(), static_cast<Uint32>(level), static_cast<Uint32>(layer), 0, 0, 0, w, h, 1};
    // Lets a texture be filled in strips: top = 64 with height = 32 writes rows 64 to 95.
    to.y = static_cast<Uint32>(top);
    // No cycling here: it could swap in fresh storage and lose the levels, layers and strips
    // uploaded before.
    SDL_UploadToGPUTexture(pass, &from, &to, false);
    return true;
}

bool StreamBuffer::upload(SDL_GPUDevice* device, SDL_GPUCopyPass* pass, SDL_GPUBufferUsageFlags usage,
                          std::span<const std::byte> bytes) {
    // Nothing to do counts as success, and the earlier contents stay.
    if (bytes.empty()) return true;
    if (!*this || bytes.size() > room_) {
        // Rounding up to a power of two avoids a new buffer for each small increase: 5000 bytes
        // make room for 8192, and 6000 later still fit. The usage matters only when a buffer is
        // made.
        const std::size_t room = std::bit_ceil(bytes.size());
        // The move assignment swaps, so the old buffer goes into the temporary and is released
        // with it.
        GpuBuffer::operator=(makeBuffer(device, usage, static_cast<std::uint32_t>(room)));
        transfer_ = makeTransfer(device, room);
        // If either half is missing the room is 0, which fails this upload and makes the next one
        // try again.
        room_ = *this && transfer_ ? room : 0;
    }
    // Cycling gives fresh storage when earlier frames still use the old one, so nothing is
    // overwritten under them. The same goes for the copy below; bytes past the new size are then
    // undefined.
    void* mapped = room_ > 0 ? SDL_MapGPUTransferBuffer(device, transfer_.get(), true) : nullptr;
    if (!mapped) return false;
    std::memcpy(mapped, bytes.data(), bytes.size());
    SDL_UnmapGPUTransferBuffer(device, transfer_.get());
    const SDL_GPUTransferBufferLocation from{transfer_.get(), 0};
    const SDL_GPUBufferRegion to{get(), 0, static_cast<Uint32>(bytes.size())};
    SDL_UploadToGPUBuffer(pass, &from, &to, true);
    return true;
}

} // namespace vyr::render3d
