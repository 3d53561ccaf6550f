// The particles on the GPU: one draw for those in the scene, and one at half its size for smoke and fire.
#include "render3d/core/gpu.h"
#include "render3d/core/shaders.h"
#include "render3d/core/switches.h"
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/noise_volume.h"
#include "render3d/haze/fullscreen.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <atomic>
#include <span>
#include <system_error>
#include <thread>

namespace vyr::render3d {

// --- The noise: computed on a thread of its own, then given to the GPU once --------------------------------

struct CinematicFx::Noise {
    // Written only by compute. Others may read it only after ready has become true, and it is
    // freed with the whole Noise once the volume has gone to the GPU.
    std::vector<NoiseTexel> texels;
    std::atomic<bool> ready = false;
    // Its destructor joins, so destroying the Noise while the computation still runs waits for it
    // to finish.
    std::jthread worker; // the last member: it ends before the others

    Noise() {
        // The lambda keeps a plain pointer to this object, so the Noise must stay at one address
        // until the worker has ended. CinematicFx therefore holds it through a pointer.
        const auto compute = [this] {
            const std::uint64_t start = SDL_GetTicksNS();
            texels = noiseVolume();
            SDL_Log("3D cinematic effects: noise ready (%.0f ms, worker thread)",
                    static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
            // Must come after the texels are in place. The release store pairs with the acquire
            // load in prepare(), so a frame that sees true also sees the finished volume.
            ready.store(true, std::memory_order_release);
        };
        // std::jthread throws std::system_error if no thread can be started. The volume is then
        // computed right here: the constructor takes longer, but ready is already true when it
        // returns.
        try {
            worker = std::jthread(compute);
        } catch (const std::system_error&) {
            compute();
        }
    }
};

namespace {

constexpr std::uint32_t kFirstRoom = 1024; // instances

// Copies `data` to the start of the transfer buffer, which must be at least that large. Gives
// false if the buffer is null or can't be mapped. With `cycle` SDL may hand out fresh memory when
// an earlier frame still uses the old, instead of overwriting it.
bool fill(SDL_GPUDevice* device, const GpuTransfer& transfer, std::span<const std::byte> data, bool cycle) {
    auto* mapped =
        transfer ? static_cast<std::byte*>(SDL_MapGPUTransferBuffer(device, transfer.get(), cycle)) : nullptr;
    if (!mapped) return false;
    std::ranges::copy(data, mapped);
    SDL_UnmapGPUTransferBuffer(device, transfer.get());
    return true;
}

// The noise repeats, so that it can be read beyond 0 to 1; the half-size image is clamped, so that
// filtering at one border doesn't mix in the opposite one.
GpuSampler makeSampler(SDL_GPUDevice* device, SDL_GPUSamplerAddressMode mode) {
    SDL_GPUSamplerCreateInfo info{};
    info.min_filter = info.mag_filter = SDL_GPU_FILTER_LINEAR;
    info.address_mode_u = info.address_mode_v = info.address_mode_w = mode;
    return {device, SDL_CreateGPUSampler(device, &info)};
}

// Colours come multiplied by their transparency.
SDL_GPUColorTargetDescription blended(SDL_GPUTextureFormat format) {
    SDL_GPUColorTargetDescription target{};
    target.format = format;
    target.blend_state.enable_blend = true;
    // The source factor is one because alpha is already in the colour: 0.3 with alpha 0.5 over 0.8
    // gives 0.3 + 0.8 * 0.5 = 0.7. Multiplying by alpha again would darken the edges of the smoke.
    target.blend_state.src_color_blendfactor = SDL_GPU_BLENDFACTOR_ONE;
    target.blend_state.dst_color_blendfactor = SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA;
    target.blend_state.color_blend_op = SDL_GPU_BLENDOP_ADD;
    // Alpha adds up the same way, so the half-size image collects how much its particles cover
    // together: 0.5 over 0.5 gives 0.75.
    target.blend_state.src_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ONE;
    target.blend_state.dst_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA;
    target.blend_state.alpha_blend_op = SDL_GPU_BLENDOP_ADD;
    return target;
}

// Builds the particle pipeline for one kind of target: create() uses it for the scene,
// ensureHalf() for the half-size image. The formats and the sample count must match those of the
// pass it is bound in. An empty result means failure.
GpuPipeline makeFxPipe(SDL_GPUDevice* device, SDL_GPUTextureFormat colour, SDL_GPUTextureFormat depth,
                       SDL_GPUSampleCount samples) {
    const GpuShaderHandle vertex = createShader(device, ShaderId::ParticleVertex),
                          fragment = createShader(device, ShaderId::ParticleFragment);
    if (!vertex || !fragment) {
        SDL_Log("3D cinematic effects: shaders failed");
        return {};
    }
    // The buffer advances once per instance, so the six vertices of a particle all read the same
    // Inst.
    const SDL_GPUVertexBufferDescription buffer{0, sizeof(CinematicFx::Inst),
                                                SDL_GPU_VERTEXINPUTRATE_INSTANCE, 0};
    // Eight attributes of four floats at offsets 0, 16 and so on up to 112: together 128 bytes of
    // Inst. A change to the layout of Inst has to be matched here and in the shader.
    std::array<SDL_GPUVertexAttribute, 8> attributes{};
    for (Uint32 i = 0; i < attributes.size(); ++i)
        attributes[i] = {i, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 16 * i};
    const SDL_GPUColorTargetDescription target = blended(colour);
    SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(depth);
    info.vertex_shader = vertex.get();
    info.fragment_shader = fragment.get();
    info.vertex_input_state = {&buffer, 1, attributes.data(), attributes.size()};
    info.multisample_state.sample_count = samples;
    // Particles are translucent: if one wrote depth, it could cut out others that are drawn later
    // but lie behind it.
    info.depth_stencil_state.enable_depth_write = false;
    // `info` only points to `target`, `buffer` and `attributes`, so these locals have to live
    // until createPipeline() has returned.
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = 1;
    GpuPipeline pipe{device, createPipeline(device, info, "cinematic_fx p")};
    if (!pipe) SDL_Log("3D cinematic effects: pipeline failed: %s", SDL_GetError());
    return pipe;
}

} // namespace

// --- The objects -------------------------------------------------------------------------------------------

CinematicFx::CinematicFx() = default;
// Defaulted here and not in the class, because deleting the Noise needs its complete type, which
// only this file defines.
CinematicFx::~CinematicFx() = default;

// Returns null if anything needed for the scene pass can't be made. The half-size objects are left
// to ensureHalf(), as their size and depth format are not known yet.
std::unique_ptr<CinematicFx> CinematicFx::create(SDL_GPUDevice* device, SDL_GPUTextureFormat colour,
                                                 SDL_GPUTextureFormat depth, SDL_GPUSampleCount samples) {
    auto fx = std::make_unique<CinematicFx>();
    fx->device_ = device;
    fx->colourFormat_ = colour;
    fx->pipe_ = makeFxPipe(device, colour, depth, samples);
    if (!fx->pipe_) return nullptr;
    SDL_GPUTextureCreateInfo info{};
    info.type = SDL_GPU_TEXTURETYPE_3D;
    info.format = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
    info.usage = SDL_GPU_TEXTUREUSAGE_SAMPLER;
    // A cube: the upload in prepare() relies on the same side in all three directions.
    info.width = info.height = info.layer_count_or_depth = kNoiseSide;
    info.num_levels = 1;
    fx->noiseTexture_ = {device, SDL_CreateGPUTexture(device, &info)};
    fx->noiseSampler_ = makeSampler(device, SDL_GPU_SAMPLERADDRESSMODE_REPEAT);
    fx->halfSampler_ = makeSampler(device, SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE);
    if (!fx->noiseTexture_ || !fx->noiseSampler_ || !fx->halfSampler_) {
        SDL_Log("3D cinematic effects: noise texture failed: %s", SDL_GetError());
        return nullptr;
    }
    // Comes last, so that no worker is started for an object that is then given up.
    fx->noise_ = std::make_unique<Noise>();
    return fx;
}

// Makes the half-size targets and their pipelines, or keeps them if size and depth format are
// unchanged. False means that the half-size pass can't be used.
bool CinematicFx::ensureHalf(int width, int height, SDL_GPUTextureFormat depth) {
    // One failure is final for this object, so a device that can't do it isn't asked again, and
    // the log not filled, every frame.
    if (halfFailed_) return false;
    // Rounds up, so an odd size loses no column or row: 1921 becomes 961. The lower limit of 1
    // keeps a size of zero from asking for an empty texture.
    const int w = std::max((width + 1) / 2, 1), h = std::max((height + 1) / 2, 1);
    if (halfColour_ && w == halfWidth_ && h == halfHeight_ && depth == halfDepthFormat_) return true;
    halfColour_.reset();
    halfDepth_.reset();
    constexpr auto kColour = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    constexpr auto kWide = SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT;
    // Half floats keep values above 1 and fine steps while many faint layers add up. If the device
    // can't both draw to and sample that format, the scene's own is used.
    const SDL_GPUTextureFormat format =
        SDL_GPUTextureSupportsFormat(device_, kWide, SDL_GPU_TEXTURETYPE_2D, kColour) ? kWide : colourFormat_;
    // A pipeline is tied to its depth format but not to a size, so a resize keeps it. The
    // comparison needs the old halfDepthFormat_, which is why that is updated only further down.
    if (!halfPipe_ || depth != halfDepthFormat_)
        halfPipe_ = makeFxPipe(device_, format, depth, SDL_GPU_SAMPLECOUNT_1);
    if (!compositePipe_)
        compositePipe_ = fullscreenPipeline(device_, ShaderId::ParticleHalfFragment, colourFormat_, true,
                                            "cinematic_fx compPipe");
    halfColour_ = makeTexture(device_, format, w, h, kColour);
    halfDepth_ = makeTexture(device_, depth, w, h, SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET);
    halfWidth_ = w;
    halfHeight_ = h;
    halfDepthFormat_ = depth;
    if (halfPipe_ && compositePipe_ && halfColour_ && halfDepth_) return true;
    SDL_Log("3D cinematic effects: half-resolution pass not available (%s) - particles drawn at full "
            "resolution",
            SDL_GetError());
    halfFailed_ = true;
    return false;
}

// --- One frame ---------------------------------------------------------------------------------------------

void CinematicFx::prepare(SDL_GPUCommandBuffer* commands, const Frame& frame, const Effects& effects,
                          const Terrain& terrain, const Hidden& hidden) {
    // Both steps come first because the counts and the upload below work on the instances of this
    // frame.
    seeThrough(frame);
    buildInstances(frame, effects, terrain, hidden);
    // noise_ is null once the volume has been sent, so null counts as ready here. Until then no
    // particles are drawn.
    const bool noiseReady = !noise_ || noise_->ready.load(std::memory_order_acquire);
    instCount = noiseReady && !Effects::hideParticles() ? static_cast<std::uint32_t>(instances.size()) : 0;
    countPixels(frame);
    const bool sendNoise = noise_ && noiseReady;
    if (instCount == 0 && !sendNoise) return;
    if (instCount > instRoom_) {
        // Doubles until it fits, so a slowly growing number doesn't make new buffers each frame:
        // 3000 instances go from 1024 over 2048 to 4096. The room never shrinks while allocation
        // succeeds.
        std::uint32_t room = std::max(instRoom_, kFirstRoom);
        while (room < instCount) room *= 2;
        const auto bytes = room * static_cast<std::uint32_t>(sizeof(Inst));
        instBuffer_ = makeBuffer(device_, SDL_GPU_BUFFERUSAGE_VERTEX, bytes);
        instTransfer_ = makeTransfer(device_, bytes);
        // If either buffer is missing, a room of 0 makes the next frame with particles try again;
        // this one draws none.
        instRoom_ = instBuffer_ && instTransfer_ ? room : 0;
        if (instRoom_ == 0) instCount = 0;
    }
    const auto data = std::as_bytes(std::span(instances).first(instCount));
    if (instCount > 0 && !fill(device_, instTransfer_, data, true)) instCount = 0;
    GpuTransfer noise;
    if (sendNoise) {
        const auto texels = std::as_bytes(std::span(noise_->texels));
        noise = makeTransfer(device_, texels.size());
        if (!fill(device_, noise, texels, false)) noise.reset(); // again in the next frame
    }
    // SDL allows no copy pass inside another pass, so prepare() has to run before the frame's
    // render passes begin.
    SDL_GPUCopyPass* pass = instCount > 0 || noise ? SDL_BeginGPUCopyPass(commands) : nullptr;
    if (!pass) {
        instCount = 0;
        return;
    }
    if (noise) {
        const SDL_GPUTextureTransferInfo from{noise.get(), 0, kNoiseSide, kNoiseSide};
        const SDL_GPUTextureRegion to{noiseTexture_.get(), 0, 0, 0, 0, 0, kNoiseSide, kNoiseSide, kNoiseSide};
        SDL_UploadToGPUTexture(pass, &from, &to, false);
        // The texels are already in the transfer buffer, so the CPU copy can go. The null pointer
        // also tells later frames not to send it again.
        noise_.reset();
        noiseUploaded_ = true;
    }
    if (instCount > 0) {
        const SDL_GPUTransferBufferLocation from{instTransfer_.get(), 0};
        const SDL_GPUBufferRegion to{instBuffer_.get(), 0, static_cast<Uint32>(data.size())};
        // Cycling gives this frame its own storage if the GPU still reads the buffer for an
        // earlier one.
        SDL_UploadToGPUBuffer(pass, &from, &to, true);
    }
    SDL_EndGPUCopyPass(pass);
}

// For VYR_FX_STATS: how much the particles ask of the GPU.
void CinematicFx::countPixels(const Frame& frame) {
    static const bool on = isSet("VYR_FX_STATS");
    constexpr int kFrames = 120;
    if (!on) return;
    stats_.scene += sceneCount;
    stats_.half += halfCount;
    for (const Order& order : orders) {
        // A negative index is a second way to name a part: -1 stands for part 0, -5 for part 4.
        const Part& part = parts[static_cast<std::size_t>(order.index < 0 ? -1 - order.index : order.index)];
        // Side of the quad in pixels, smaller with distance: size 20 at scale 1000 and depth 500
        // gives 40, so 1600 pixels. The limit of 1 keeps a depth near zero from blowing up the
        // sum.
        const double side =
            static_cast<double>(sizeNow(part) * frame.pixelScale / std::max(order.depth, 1.0f));
        (order.tag == kHalfTag ? stats_.halfPixels : stats_.scenePixels) += side * side;
    }
    if (++stats_.frames < kFrames) return;
    SDL_Log("fx stats: %.0f + %.0f particles (scene pass + half), %.2f + %.2f Mpx quads (full-resolution "
            "pixels)",
            stats_.scene / kFrames, stats_.half / kFrames, stats_.scenePixels / kFrames / 1e6,
            stats_.halfPixels / kFrames / 1e6);
    stats_ = {};
}

// Sets all that both particle passes share; only the pipeline differs. Must be called inside the
// open pass, before its draw call.
void CinematicFx::bindCommon(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Frame& frame,
                             const GpuPipeline& pipe) const {
    const auto row = [](Vec3 v, float w) { return Float4{v.x, v.y, v.z, w}; };
    struct {
        Mat4 viewProj;
        Float4 right, up, eye;
    } const vertex{frame.viewProj, row(frame.right, 0), row(frame.up, 0), row(frame.eye, 1)};
    // 64 bytes of matrix and three rows of 16. The shader reads this block by offset, so a changed
    // size must fail here and not on the screen.
    static_assert(sizeof vertex == 112);
    // Spare fourth components carry the fog: its start rides with the eye, and its end and cut
    // fill the last row.
    const std::array<Float4, 6> fragment{row(frame.sunDir, 0),           row(frame.sunColour, 1),
                                         row(frame.ambient, 1),          row(frame.fogColour, 1),
                                         row(frame.eye, frame.fogStart), {frame.fogEnd, frame.fogCut, 0, 0}};
    SDL_BindGPUGraphicsPipeline(pass, pipe.get());
    SDL_PushGPUVertexUniformData(commands, 0, &vertex, sizeof vertex);
    SDL_PushGPUFragmentUniformData(commands, 0, fragment.data(), sizeof fragment);
    const SDL_GPUBufferBinding buffer{instBuffer_.get(), 0};
    SDL_BindGPUVertexBuffers(pass, 0, &buffer, 1);
    const SDL_GPUTextureSamplerBinding texture{noiseTexture_.get(), noiseSampler_.get()};
    SDL_BindGPUFragmentSamplers(pass, 0, &texture, 1);
}

bool CinematicFx::draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Frame& frame) {
    // The instances for the scene come first, those for the half-size pass after them. With 300
    // and 200, this draws 0 to 299 and drawHalf() starts at 300; without the half-size pass this
    // draws all 500. The minimum respects an instCount that prepare() set to 0.
    const std::uint32_t count = halfActive ? std::min(sceneCount, instCount) : instCount;
    if (count == 0 || !noiseUploaded_) return false;
    bindCommon(pass, commands, frame, pipe_);
    SDL_DrawGPUPrimitives(pass, 6, count, 0, 0);
    return true;
}

bool CinematicFx::drawHalf(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Frame& frame) {
    if (!halfActive || !hasHalfParts() || !halfPipe_) return false;
    bindCommon(pass, commands, frame, halfPipe_);
    SDL_DrawGPUPrimitives(pass, 6, halfCount, 0, sceneCount);
    return true;
}

// Lays the half-size image over the scene. It opens a pass of its own, so no other may be open,
// and drawHalf()'s pass must have ended.
void CinematicFx::composite(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* scene, int width, int height) {
    if (!halfActive || !compositePipe_ || !halfColour_) return;
    SDL_GPUColorTargetInfo target{};
    target.texture = scene;
    // The scene must be kept, as the particles are blended onto it.
    target.load_op = SDL_GPU_LOADOP_LOAD;
    target.store_op = SDL_GPU_STOREOP_STORE;
    SDL_GPURenderPass* pass = SDL_BeginGPURenderPass(commands, &target, 1, nullptr);
    if (!pass) return;
    const SDL_GPUViewport viewport{0, 0, static_cast<float>(width), static_cast<float>(height), 0, 1};
    const SDL_Rect scissor{0, 0, width, height};
    SDL_SetGPUViewport(pass, &viewport);
    SDL_SetGPUScissor(pass, &scissor);
    SDL_BindGPUGraphicsPipeline(pass, compositePipe_.get());
    // Takes a full-resolution pixel position to 0 to 1 in the half-size image: at a width of 1920
    // the half is 960, the factor 1/1920, and pixel 960 lands at 0.5.
    const Float4 scale{0.5f / static_cast<float>(halfWidth_), 0.5f / static_cast<float>(halfHeight_), 0, 0};
    SDL_PushGPUFragmentUniformData(commands, 0, &scale, sizeof scale);
    const SDL_GPUTextureSamplerBinding texture{halfColour_.get(), halfSampler_.get()};
    SDL_BindGPUFragmentSamplers(pass, 0, &texture, 1);
    SDL_DrawGPUPrimitives(pass, 3, 1, 0, 0);
    SDL_EndGPURenderPass(pass);
}

} // namespace vyr::render3d
