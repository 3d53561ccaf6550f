/*
 * Holds the clutter's GPU side: pipelines, textures and buffers, and the draws for the shadow map
 * and the picture. create() loads the pack and then sets up the resources sized by it. For each
 * frame, prepare() must come after cull() and before the render passes, since it copies the culled
 * lists to the GPU and a copy pass can't be opened inside a render pass. drawShadow() and draw()
 * then use these copies. Where an upload fails, uploaded_ stays false or the list is emptied, and
 * the draws skip their work.
 */
#include "formats/data/free_memory.h"
#include "render3d/core/gpu.h"
#include "render3d/core/shaders.h"
#include "render3d/core/view3d.h"
#include "render3d/scenery/ground_clutter.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstring>
#include <span>

namespace vyr::render3d {

namespace {

// Ten levels take 512 down to a single pixel.
constexpr int kLayerSize = 512, kLevels = 10;

// Sent to the shader byte for byte, so the order and sizes of the fields must match its uniform
// block.
struct Uniforms { // clutter.frag
    Float4 sunDir, light, fogColor, fog, fog2;
    std::array<Float4, GroundClutter::kLayers> tint, look;
    Float4 dust;
    Mat4 lightVP;
    Float4 shadow;
};
// Catches a changed layout when compiling: five Float4 take 80 bytes, tint and look 384 for twelve
// layers, and dust, lightVP and shadow 96.
static_assert(sizeof(Uniforms) == 560);

// Slot 0 moves on with each vertex of a mesh, slot 1 with each piece.
constexpr std::array<SDL_GPUVertexBufferDescription, 2> kBuffers{{
    {0, sizeof(GroundClutter::Vertex), SDL_GPU_VERTEXINPUTRATE_VERTEX, 0},
    {1, sizeof(GroundClutter::Inst), SDL_GPU_VERTEXINPUTRATE_INSTANCE, 0},
}};
// Locations 0 to 2 read the mesh's position, normal and texture coordinates. Locations 3 to 6 read
// the first 64 bytes of Inst as four groups of four floats, so moving a field in Inst changes what
// the shader gets.
constexpr std::array<SDL_GPUVertexAttribute, 7> kAttributes{{
    {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 0},
    {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 12},
    {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, 24},
    {3, 1, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 0},
    {4, 1, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 16},
    {5, 1, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 32},
    {6, 1, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 48},
}};

// Shared by the colour and the depth pipeline, which draw from the same buffers. The returned info
// points at the arrays above; these are constants of the file, so the pointers outlast the call.
SDL_GPUGraphicsPipelineCreateInfo pipelineInfo(SDL_GPUTextureFormat depth) {
    SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(depth);
    info.vertex_input_state = {kBuffers.data(), kBuffers.size(), kAttributes.data(), kAttributes.size()};
    return info;
}

} // namespace

// Going without a pack is no failure: load() is still called with the empty folder and adds the
// spice pieces. Null comes back only when load() or init() fails.
std::unique_ptr<GroundClutter> GroundClutter::create(SDL_GPUDevice* device, SDL_GPUTextureFormat colour,
                                                     SDL_GPUTextureFormat depth, SDL_GPUSampleCount samples,
                                                     int anisotropy) {
    const std::string folder = packDir();
    if (folder.empty())
        SDL_Log(
            "3D: ground clutter pack not installed (artpacks/ground-clutter/clutter) - Reimagined without "
            "clutter, only the spice clumps");
    auto clutter = std::make_unique<GroundClutter>();
    clutter->device_ = device;
    // load() has to run first, because init() sizes the buffers and the texture by what it read.
    if (!clutter->load(folder) || !clutter->init(colour, depth, samples, anisotropy)) return nullptr;
    return clutter;
}

bool GroundClutter::init(SDL_GPUTextureFormat colour, SDL_GPUTextureFormat depth, SDL_GPUSampleCount samples,
                         int anisotropy) {
    const GpuShaderHandle vertex = createShader(device_, ShaderId::ClutterVertex),
                          fragment = createShader(device_, ShaderId::ClutterFragment);
    if (!vertex || !fragment) return false;
    // The pipeline info only points at this, so it must live until createPipeline() returns.
    SDL_GPUColorTargetDescription target{};
    target.format = colour;
    SDL_GPUGraphicsPipelineCreateInfo info = pipelineInfo(depth);
    info.vertex_shader = vertex.get();
    info.fragment_shader = fragment.get();
    info.multisample_state.sample_count = samples;
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = 1;
    pipe_ = {device_, createPipeline(device_, info, "ground_clutter pipe")};
    if (!pipe_) {
        SDL_Log("3D: ground clutter pipeline failed: %s", SDL_GetError());
        return false;
    }
    sampler_ = makeMaterialSampler(device_, anisotropy);
    // Also a colour target, because SDL makes the smaller levels by rendering into them.
    texture_ = makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, kLayerSize, kLayerSize,
                           SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET, kLevels,
                           std::max(2, layerCount));
    // Only room is made here; uploadPack() fills it together with the texture.
    vertexBuffer_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX,
                               static_cast<std::uint32_t>(vertices_.size() * sizeof(Vertex)));
    indexBuffer_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_INDEX,
                              static_cast<std::uint32_t>(indices_.size() * sizeof(std::uint32_t)));
    if (sampler_ && texture_ && vertexBuffer_ && indexBuffer_) return true;
    SDL_Log("3D: ground clutter: GPU resources failed: %s", SDL_GetError());
    return false;
}

// --- What the GPU is given ---------------------------------------------------------------------------------

// Once; false, and nothing is drawn, until everything is there.
bool GroundClutter::uploadPack(SDL_GPUCommandBuffer* commands) {
    // The order matters: vertices, indices, then the layers, so that part i holds layer i - 2.
    std::vector<std::span<const std::byte>> parts{std::as_bytes(std::span(vertices_)),
                                                  std::as_bytes(std::span(indices_))};
    // Layers without a picture go in as empty parts, which keeps that numbering.
    for (const Layer& layer : layers_) parts.push_back(std::as_bytes(std::span(layer.pixels)));
    std::size_t size = 0;
    for (const auto& part : parts) size += part.size();
    // One transfer buffer takes all the parts end to end; the offset below walks through them in
    // the same order.
    const GpuTransfer transfer = makeTransfer(device_, size);
    auto* mapped = transfer
                       ? static_cast<std::byte*>(SDL_MapGPUTransferBuffer(device_, transfer.get(), false))
                       : nullptr;
    // uploaded_ then stays false, and the next prepare() tries again.
    if (!mapped) return false;
    for (const auto& part : parts) mapped = std::ranges::copy(part, mapped).out;
    SDL_UnmapGPUTransferBuffer(device_, transfer.get());
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    if (!pass) return false;
    Uint32 offset = 0;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const auto bytes = static_cast<Uint32>(parts[i].size());
        if (i < 2) {
            const SDL_GPUTransferBufferLocation from{transfer.get(), offset};
            const SDL_GPUBufferRegion to{i == 0 ? vertexBuffer_.get() : indexBuffer_.get(), 0, bytes};
            SDL_UploadToGPUBuffer(pass, &from, &to, false);
        } else if (bytes > 0) {
            const SDL_GPUTextureTransferInfo from{transfer.get(), offset, kLayerSize, kLayerSize};
            const SDL_GPUTextureRegion to{texture_.get(), 0, static_cast<Uint32>(i - 2), 0, 0, 0, kLayerSize,
                                          kLayerSize,     1};
            SDL_UploadToGPUTexture(pass, &from, &to, false);
        }
        offset += bytes;
    }
    SDL_EndGPUCopyPass(pass);
    // Comes after the copy pass has ended, as SDL allows no open pass here, and after level 0 is
    // filled, from which the others are made.
    SDL_GenerateMipmapsForGPUTexture(commands, texture_.get());
    // Done only once the upload is recorded, since a failed try needs the pixels again. After this
    // a second upload would have no pictures to send.
    for (Layer& layer : layers_) formats::freeMemory(layer.pixels);
    return true;
}

// Makes sure that the buffer can hold the list, growing by doubling from 64 KiB so that a slowly
// rising count doesn't mean a new buffer each frame: 100,000 bytes get 131,072. It doesn't shrink.
// The old contents are not kept, as prepare() writes the whole list anew.
bool GroundClutter::ensureRoom(InstBuffer& buffer, const std::vector<Inst>& list) {
    const std::size_t bytes = list.size() * sizeof(Inst);
    if (buffer.buffer && buffer.room >= bytes) return true;
    std::uint32_t room = std::max(buffer.room, 65536u);
    while (room < bytes) room *= 2;
    buffer.buffer = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX, room);
    // A room of 0 marks the failure, so the next call tries again.
    buffer.room = buffer.buffer ? room : 0;
    return buffer.room > 0;
}

void GroundClutter::prepare(SDL_GPUCommandBuffer* commands) {
    if (!uploaded_) uploaded_ = uploadPack(commands);
    // An emptied list makes draw() and drawShadow() return early, so they don't bind a buffer that
    // is missing or too small.
    if (!ensureRoom(drawnBuffer_, drawn.pieces)) drawn.pieces.clear();
    if (!ensureRoom(castingBuffer_, casting.pieces)) casting.pieces.clear();
    // Both lists share one transfer buffer: drawn at the start, casting right behind it.
    const std::size_t first = drawn.pieces.size() * sizeof(Inst),
                      second = casting.pieces.size() * sizeof(Inst);
    if (first + second == 0) return;
    if (!transfer_ || transferRoom_ < first + second) {
        // Doubles from 128 KiB: 300,000 bytes get 524,288.
        std::uint32_t room = std::max(transferRoom_, 131072u);
        while (room < first + second) room *= 2;
        transfer_ = makeTransfer(device_, room);
        transferRoom_ = transfer_ ? room : 0;
    }
    // Mapped with cycling on, since the GPU may still be reading the last frame's pieces; SDL then
    // hands out other memory instead of overwriting them.
    auto* mapped = transfer_
                       ? static_cast<std::byte*>(SDL_MapGPUTransferBuffer(device_, transfer_.get(), true))
                       : nullptr;
    SDL_GPUCopyPass* pass = nullptr;
    if (mapped) {
        std::ranges::copy(std::as_bytes(std::span(drawn.pieces)), mapped);
        std::ranges::copy(std::as_bytes(std::span(casting.pieces)), mapped + first);
        SDL_UnmapGPUTransferBuffer(device_, transfer_.get());
        pass = SDL_BeginGPUCopyPass(commands);
    }
    // The instance buffers still hold an earlier view's pieces, which don't fit the new counts, so
    // nothing may be drawn from them.
    if (!pass) {
        drawn.pieces.clear();
        casting.pieces.clear();
        return;
    }
    const auto upload = [&](const InstBuffer& to, std::size_t offset, std::size_t bytes) {
        if (bytes == 0) return;
        const SDL_GPUTransferBufferLocation from{transfer_.get(), static_cast<Uint32>(offset)};
        const SDL_GPUBufferRegion region{to.buffer.get(), 0, static_cast<Uint32>(bytes)};
        // Cycles too, so that a frame still being drawn keeps its own instances.
        SDL_UploadToGPUBuffer(pass, &from, &region, true);
    };
    upload(drawnBuffer_, 0, first);
    upload(castingBuffer_, first, second);
    SDL_EndGPUCopyPass(pass);
}

// --- Drawing -----------------------------------------------------------------------------------------------

int GroundClutter::drawTypes(SDL_GPURenderPass* pass, const DrawList& list, const InstBuffer& buffer,
                             std::size_t detail) const {
    // The binding order follows the slots in kBuffers.
    const std::array<SDL_GPUBufferBinding, 2> buffers{{{vertexBuffer_.get(), 0}, {buffer.buffer.get(), 0}}};
    const SDL_GPUBufferBinding indices{indexBuffer_.get(), 0};
    SDL_BindGPUVertexBuffers(pass, 0, buffers.data(), buffers.size());
    SDL_BindGPUIndexBuffer(pass, &indices, SDL_GPU_INDEXELEMENTSIZE_32BIT);
    int calls = 0;
    for (std::size_t i = 0; i < types.size(); ++i) {
        // Skips types that have no piece in view or no mesh at this detail.
        if (list.count[i] == 0 || types[i].indexCount[detail] == 0) continue;
        // The vertex offset is 0 because readMesh() stores indices that already count from the
        // start of the shared vertex buffer. The last argument is where the type's run begins in
        // the list.
        SDL_DrawGPUIndexedPrimitives(pass, types[i].indexCount[detail], list.count[i],
                                     types[i].firstIndex[detail], 0, list.first[i]);
        ++calls;
    }
    return calls;
}

// Builds its pipeline at the first call after the upload, when the frame tells the shadow map's
// format. A failure is remembered in depthFailed_, so it is neither tried nor logged again on
// every frame.
int GroundClutter::drawShadow(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands,
                              const ModelFrame& frame) {
    if (!uploaded_ || depthFailed_) return 0;
    if (!depthPipe_) { // in a map's first frame, even if nothing casts a shadow in it
        const GpuShaderHandle vertex = createShader(device_, ShaderId::ClutterVertex),
                              fragment = createShader(device_, ShaderId::DepthFragment);
        SDL_GPUGraphicsPipelineCreateInfo info = pipelineInfo(frame.shadowFormat);
        info.vertex_shader = vertex.get();
        info.fragment_shader = fragment.get();
        // Pushes the stored depth back a little, more on steep faces, so that lit faces don't
        // shadow themselves in stripes.
        info.rasterizer_state.enable_depth_bias = true;
        info.rasterizer_state.depth_bias_constant_factor = 2;
        info.rasterizer_state.depth_bias_slope_factor = 2.5f;
        // If a shader is missing the pipeline stays empty, and the check below deals with both
        // cases.
        if (vertex && fragment)
            depthPipe_ = {device_, createPipeline(device_, info, "ground_clutter depthPipe")};
        if (!depthPipe_) {
            SDL_Log("3D: ground clutter shadow pipeline failed: %s", SDL_GetError());
            depthFailed_ = true;
            return 0;
        }
    }
    if (casting.pieces.empty()) return 0;
    SDL_BindGPUGraphicsPipeline(pass, depthPipe_.get());
    SDL_PushGPUVertexUniformData(commands, 0, &frame.lightVP, sizeof frame.lightVP);
    return drawTypes(pass, casting, castingBuffer_, 1);
}

// Needs the light grid as well, because the fragment shader's storage buffer is bound from it.
int GroundClutter::draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame) {
    if (drawn.pieces.empty() || !uploaded_ || !frame.lightGrid) return 0;
    const View3D& view = *frame.view;
    const bool beyond = !view.surround.empty();
    constexpr float kAmbient = 0.42f, kDiffuse = 0.98f, kBlueShadows = 1.6f; // as on the ground
    const bool realistic = frame.lights && frame.lights->grade[0] > 0;
    // The third value of light scales level ground in full sun to 1: with sun.y at 0.8 it is 1 /
    // 1.204, about 0.83. The last value of fog2 packs two flags into one number: 1 for a shown
    // shroud, 2 for land beyond the map, 3 for both.
    Uniforms u{.sunDir = {frame.sun.x, frame.sun.y, frame.sun.z, 0},
               .light = {kAmbient, kDiffuse, 1 / (kAmbient + kDiffuse * frame.sun.y),
                         frame.shadow[0] > 0.5f ? 0.12f : 0.42f},
               .fogColor = {frame.fogColor[0], frame.fogColor[1], frame.fogColor[2], 1},
               .fog = {frame.eye.x, frame.eye.y, frame.eye.z, frame.fogStart},
               .fog2 = {frame.fogEnd, 32 * static_cast<float>(mapWidth_), 32 * static_cast<float>(mapHeight_),
                        (view.shroudShown ? 1.0f : 0.0f) + (beyond ? 2.0f : 0.0f)},
               .tint = {},
               .look = {},
               .dust = {dust_.x, dust_.y, dust_.z, kBlueShadows},
               .lightVP = frame.lightVP,
               .shadow = frame.shadow};
    for (std::size_t i = 0; i < kLayers; ++i) {
        u.tint[i] = layers_[i].tint;
        u.look[i] = layers_[i].look;
    }
    // Changes the copies in u only, so the layers keep their own tints when the grade is turned
    // off.
    if (realistic) {
        const auto multiply = [](Float4& colour, const std::array<float, 3>& by) {
            // Stops at three, which leaves the fourth value alone; in dust that is kBlueShadows.
            for (std::size_t c = 0; c < 3; ++c) colour[c] *= by[c];
        };
        for (std::size_t i = 0; i < kLayers; ++i) {
            if (layers_[i].kind == LayerKind::Default)
                multiply(u.tint[i], {0.9333333f, 1.0104167f, 1.0921053f});
            if (layers_[i].kind == LayerKind::Spice)
                multiply(u.tint[i], {0.64f / 0.74f, 0.33f / 0.37f, 0.17f / 0.16f});
        }
        multiply(u.dust, {0.9259259f, 0.9693877f, 1.0180724f});
    }
    SDL_BindGPUGraphicsPipeline(pass, pipe_.get());
    SDL_GPUBuffer* grid = frame.lightGrid;
    SDL_BindGPUFragmentStorageBuffers(pass, 0, &grid, 1);
    SDL_PushGPUVertexUniformData(commands, 0, &frame.viewProj, sizeof frame.viewProj);
    SDL_PushGPUFragmentUniformData(commands, 0, &u, sizeof u);
    // The order is that of the shader's sampler slots: the pictures, the shroud, the shadow map.
    const std::array<SDL_GPUTextureSamplerBinding, 3> textures{
        {{texture_.get(), sampler_.get()}, frame.shroud, frame.shadowMap}};
    SDL_BindGPUFragmentSamplers(pass, 0, textures.data(), textures.size());
    // Uses the detail that cull() chose along with the list.
    return drawTypes(pass, drawn, drawnBuffer_, detail_);
}

} // namespace vyr::render3d
