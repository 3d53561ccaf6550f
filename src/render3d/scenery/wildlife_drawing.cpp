// Brings the animals' bodies and shadows to the GPU and draws them with the model shaders.
#include "render3d/core/gpu.h"
#include "render3d/core/shaders.h"
#include "render3d/core/view3d.h"
#include "render3d/scenery/wildlife3d.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstring>
#include <span>

namespace vyr::render3d {

namespace {

// Sends a frame's animal mesh and the used part of the shadow atlas to the GPU in one copy pass,
// then draws ranges of that mesh into colour and depth passes. prepare has to run before the
// render passes, and draw and drawDepth return 0 until it has once uploaded a mesh. Both make
// their pipelines on first use and remember a failure instead of trying again. The solid bodies
// take a single call, while each fading range needs its own for its alpha.
template<class T> std::uint32_t sizeOf(const std::vector<T>& list) {
    return static_cast<std::uint32_t>(list.size() * sizeof(T));
}
// Doubles from at least 65536, so buffers are made anew only now and then as the mesh grows:
// 150000 bytes with no room yet give 262144. The room never shrinks.
std::uint32_t roomFor(std::uint32_t bytes, std::uint32_t room) {
    room = std::max(room, 65536u);
    while (room < bytes) room *= 2;
    return room;
}

} // namespace

// Drawing shadows takes both the texture and its transfer buffer, so one without the other gives
// null. Whatever could not be made is tried again at the next call.
SDL_GPUTexture* Wildlife3D::shadowTexture() {
    if (!atlasTexture_)
        atlasTexture_ = makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, kAtlas, kAtlas,
                                    SDL_GPU_TEXTUREUSAGE_SAMPLER);
    if (!atlasTransfer_) atlasTransfer_ = makeTransfer(device_, 4 * kAtlas * kAtlas);
    return atlasTransfer_ ? atlasTexture_.get() : nullptr;
}

void Wildlife3D::prepare(SDL_GPUCommandBuffer* commands) {
    const std::uint32_t vertexBytes = sizeOf(vertices), indexBytes = sizeOf(indices);
    // Only the filled shelves and one row more are sent: with the last shelf at 100 and 20 high,
    // that is 121 rows of 512.
    const int rows = shadows.empty() ? 0 : std::min(shelfY_ + shelfHeight_ + 1, kAtlas);
    if (indexBytes == 0 && rows == 0) return;
    if (!joints_) joints_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_GRAPHICS_STORAGE_READ, sizeof(Mat4));
    // A replaced buffer loses its contents, which does not matter because the whole mesh is
    // written again. Testing the buffer as well as the room makes a failed creation try again,
    // although room has already grown by then.
    const auto grow = [&](GpuBuffer& buffer, std::uint32_t& room, std::uint32_t bytes,
                          SDL_GPUBufferUsageFlags usage) {
        if (buffer && bytes <= room) return;
        room = roomFor(bytes, room);
        buffer = makeBuffer(device_, usage, room);
    };
    void* mapped = nullptr;
    if (indexBytes > 0) {
        grow(vertexBuffer_, vertexRoom_, vertexBytes, SDL_GPU_BUFFERUSAGE_VERTEX);
        grow(indexBuffer_, indexRoom_, indexBytes, SDL_GPU_BUFFERUSAGE_INDEX);
        if (!transfer_ || transferRoom_ < vertexBytes + indexBytes) {
            transferRoom_ = roomFor(vertexBytes + indexBytes, transferRoom_);
            transfer_ = makeTransfer(device_, transferRoom_);
        }
        // Mapping with cycling gives other memory if the GPU still has to read the last data.
        // Vertices come first and indices right behind them, at offset vertexBytes, as the uploads
        // below expect.
        if (vertexBuffer_ && indexBuffer_ && joints_ && transfer_)
            mapped = SDL_MapGPUTransferBuffer(device_, transfer_.get(), true);
    }
    if (mapped) {
        std::memcpy(mapped, vertices.data(), vertexBytes);
        std::memcpy(static_cast<std::byte*>(mapped) + vertexBytes, indices.data(), indexBytes);
        SDL_UnmapGPUTransferBuffer(device_, transfer_.get());
    }
    // shadowTexture has to be called first, since it makes the transfer buffer that is mapped
    // here.
    void* picture =
        rows > 0 && shadowTexture() ? SDL_MapGPUTransferBuffer(device_, atlasTransfer_.get(), true) : nullptr;
    if (picture) {
        std::memcpy(picture, atlas_.data(), std::size_t{4} * kAtlas * static_cast<std::size_t>(rows));
        SDL_UnmapGPUTransferBuffer(device_, atlasTransfer_.get());
    }
    SDL_GPUCopyPass* pass = mapped || picture ? SDL_BeginGPUCopyPass(commands) : nullptr;
    if (!pass) return;
    if (mapped) {
        const auto upload = [&](const GpuBuffer& to, std::uint32_t from, std::uint32_t bytes) {
            const SDL_GPUTransferBufferLocation source{transfer_.get(), from};
            const SDL_GPUBufferRegion region{to.get(), 0, bytes};
            SDL_UploadToGPUBuffer(pass, &source, &region, true);
        };
        upload(vertexBuffer_, 0, vertexBytes);
        upload(indexBuffer_, vertexBytes, indexBytes);
        uploaded_ = true;
    }
    if (picture) {
        const SDL_GPUTextureTransferInfo from{atlasTransfer_.get(), 0, kAtlas, static_cast<Uint32>(rows)};
        const SDL_GPUTextureRegion to{atlasTexture_.get(),       0, 0, 0, 0, 0, kAtlas,
                                      static_cast<Uint32>(rows), 1};
        // Cycling may swap in a texture whose contents are undefined, so the upload starts at the
        // top row each time and covers all the rows in use.
        SDL_UploadToGPUTexture(pass, &from, &to, true);
    }
    SDL_EndGPUCopyPass(pass);
}

// --- Pipelines ---------------------------------------------------------------------------------------------
// Made in a map's first frame, even with no animal in it yet: later they would hold up a frame of the game.

bool Wildlife3D::ensurePipelines(const ModelFrame& frame) {
    // The formats and sample count of the first frame stay built in, as the pipelines are made
    // just once.
    if (solidPipe_ || failed_) return !failed_;
    const GpuShaderHandle vertex = createShader(device_, ShaderId::ModelVertex),
                          fragment = createShader(device_, ShaderId::ModelFragment);
    const auto make = [&](const SDL_GPUColorTargetBlendState& blend, const char* name) {
        SDL_GPUColorTargetDescription colour{frame.colorFormat, blend};
        SDL_GPUGraphicsPipelineCreateInfo info = modelPipelineInfo(frame.depthFormat);
        info.vertex_shader = vertex.get();
        info.fragment_shader = fragment.get();
        info.multisample_state.sample_count = frame.samples;
        info.target_info.color_target_descriptions = &colour;
        info.target_info.num_color_targets = 1;
        return GpuPipeline(device_, vertex && fragment ? createPipeline(device_, info, name) : nullptr);
    };
    solidPipe_ = make(colourOnly(), "wildlife3d pipe");
    fadingPipe_ = make(alphaBlend(), "wildlife3d blendPipe");
    failed_ = !solidPipe_ || !fadingPipe_;
    if (failed_) SDL_Log("3D wildlife: pipeline failed: %s", SDL_GetError());
    return !failed_;
}

bool Wildlife3D::ensureDepthPipelines(SDL_GPUTextureFormat depth) {
    if (sunPipe_ || depthFailed_) return !depthFailed_;
    const GpuShaderHandle vertex = createShader(device_, ShaderId::ModelVertex),
                          fragment = createShader(device_, ShaderId::DepthFragment);
    SDL_GPUGraphicsPipelineCreateInfo info = modelPipelineInfo(depth);
    info.vertex_shader = vertex.get();
    info.fragment_shader = fragment.get();
    if (vertex && fragment) {
        // The unbiased pipeline must be made before info is changed. The sun's pipeline then
        // shifts depths, more so on steep faces, which keeps bodies from casting shadows on
        // themselves through the map's coarse steps.
        depthPipe_ = {device_, createPipeline(device_, info, "wildlife3d viewDepthPipe")};
        info.rasterizer_state.enable_depth_bias = true;
        info.rasterizer_state.depth_bias_constant_factor = 1;
        info.rasterizer_state.depth_bias_slope_factor = 1.5f;
        sunPipe_ = {device_, createPipeline(device_, info, "wildlife3d depthPipe")};
    }
    depthFailed_ = !sunPipe_ || !depthPipe_;
    if (depthFailed_) SDL_Log("3D wildlife: depth pipeline failed: %s", SDL_GetError());
    return !depthFailed_;
}

// --- The passes --------------------------------------------------------------------------------------------

void Wildlife3D::bindMesh(SDL_GPURenderPass* pass) const {
    const SDL_GPUBufferBinding vertex{vertexBuffer_.get(), 0}, index{indexBuffer_.get(), 0};
    SDL_GPUBuffer* joints = joints_.get();
    SDL_BindGPUVertexBuffers(pass, 0, &vertex, 1);
    SDL_BindGPUIndexBuffer(pass, &index, SDL_GPU_INDEXELEMENTSIZE_32BIT);
    SDL_BindGPUVertexStorageBuffers(pass, 0, &joints, 1);
}

int Wildlife3D::draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame,
                     SDL_GPUTexture* white) {
    // ensurePipelines stands first so that it runs even when there is no mesh to draw.
    if (!ensurePipelines(frame) || !uploaded_ || !frame.lightGrid) return 0;
    const ModelVertexUniforms vertex{
        .viewProj = frame.viewProj, .model = Mat4::identity(), .skin = {-1, 0, 0, 0}};
    SDL_PushGPUVertexUniformData(commands, 0, &vertex, sizeof vertex);
    ModelFragmentUniforms fragment(frame);
    fragment.light[3] = frame.view->shroudShown ? 1.0f : 0.0f;
    fragment.ground = {0, 1, 0, 0};
    // Bodies as small as these would be black with the soft shadows of corners.
    const SDL_GPUTextureSamplerBinding plain{white, frame.shroud.sampler};
    const std::array<SDL_GPUTextureSamplerBinding, 4> textures{{plain, frame.shroud, frame.shadowMap, plain}};

    int calls = 0;
    // The fragment uniforms are pushed again for each range, because its alpha travels in
    // sunDir[3]; pushed values hold for the draws that follow.
    const auto drawRange = [&](const GpuPipeline& pipe, std::uint32_t first, std::uint32_t count,
                               float alpha) {
        SDL_BindGPUGraphicsPipeline(pass, pipe.get());
        bindMesh(pass);
        SDL_BindGPUFragmentStorageBuffers(pass, 0, &frame.lightGrid, 1);
        SDL_BindGPUFragmentSamplers(pass, 0, textures.data(), textures.size());
        fragment.sunDir[3] = alpha;
        SDL_PushGPUFragmentUniformData(commands, 0, &fragment, sizeof fragment);
        SDL_DrawGPUIndexedPrimitives(pass, count, 1, first, 0, 0);
        ++calls;
    };
    // Solid bodies go first, so that fading ones blend over them. The range starts at index 0 and
    // takes in those on the ground and those in the air.
    if (solid > 0) drawRange(solidPipe_, 0, solid, 1);
    for (const Fading& range : fading) drawRange(fadingPipe_, range.first, range.count, range.alpha);
    return calls;
}

int Wildlife3D::drawDepth(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Mat4& viewProj,
                          SDL_GPUTextureFormat depth, bool sunlit) {
    // Bodies on the ground come first in the mesh, so a shorter count leaves out the flyers: with
    // onGround at 900 and solid at 1200, the sun's map gets 900 indices and the other depth pass
    // 1200. Fading bodies are in neither.
    const std::uint32_t count = sunlit ? onGround : solid;
    if (!ensureDepthPipelines(depth) || count == 0 || !uploaded_) return 0;
    const ModelVertexUniforms vertex{.viewProj = viewProj, .model = Mat4::identity(), .skin = {-1, 0, 0, 0}};
    SDL_BindGPUGraphicsPipeline(pass, (sunlit ? sunPipe_ : depthPipe_).get());
    bindMesh(pass);
    SDL_PushGPUVertexUniformData(commands, 0, &vertex, sizeof vertex);
    SDL_DrawGPUIndexedPrimitives(pass, count, 1, 0, 0, 0);
    return 1;
}

} // namespace vyr::render3d
