/*
 * Sets up the lasting GPU side of the 3D picture: formats, pipelines, samplers, the shadow map,
 * the render targets and the layered tile texture. create() checks the device and its shaders,
 * constructs the object and runs init(), which has to settle the formats before it builds anything
 * from them; a failed step gives the caller null. Later, ensureTargets() makes the textures that
 * depend on the picture size, and buildTileArray() turns the atlas noted by setAtlas() into
 * texture layers. Pipelines and targets share sceneFormat_, depthFormat_ and samples_, so these
 * must stay unchanged once init() has used them.
 */
#include "render3d/core/renderer3d.h"

#include "render/battlefield/soft_shroud.h"
#include "render/gpu_shader.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/core/gpu.h"
#include "render3d/core/shaders.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <bit>
#include <cmath>

namespace vyr::render3d {

namespace {

// Texels along each side of the square shadow map. At four bytes a texel, 4096 x 4096 takes 64 MB,
// and doubling the side takes four times as much.
constexpr int kShadowSize = 4096;

// SDL's enum holds the exponent and not the number: SDL_GPU_SAMPLECOUNT_4 has the value 2, and 1
// << 2 gives 4.
int samplesOf(SDL_GPUSampleCount count) {
    return 1 << count;
}

// One buffer in slot 0 that advances per vertex; the pitch is the number of bytes from one vertex
// to the next.
constexpr SDL_GPUVertexBufferDescription vertexBuffer(Uint32 pitch) {
    return {0, pitch, SDL_GPU_VERTEXINPUTRATE_VERTEX, 0};
}
constexpr auto kTerrainBuffer = vertexBuffer(sizeof(TerrainVertex));
// Each entry is shader location, buffer slot, format and byte offset. The offsets must follow the
// layout of TerrainVertex: three floats, three floats and one float, at 0, 12 and 24.
constexpr std::array<SDL_GPUVertexAttribute, 3> kTerrainVertex{{
    {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 0},
    {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 12},
    {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT, 24},
}};
// The pitch is the sum of the attributes below: 12 + 12 + 8 + 16 + 16 + 12 = 76 bytes. Whatever
// fills the card buffer has to write exactly this layout, so a new attribute changes both the
// offsets and the pitch.
constexpr auto kCardBuffer = vertexBuffer(76);
constexpr std::array<SDL_GPUVertexAttribute, 6> kCardVertex{{
    {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 0},
    {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 12},
    {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, 24},
    {3, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 32},
    {4, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, 48},
    {5, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, 64},
}};

// The result only points at its arguments, so both must outlive the creation of the pipeline. The
// constants above do; a temporary would leave dangling pointers.
template<std::size_t N>
SDL_GPUVertexInputState inputOf(const SDL_GPUVertexBufferDescription& buffer,
                                const std::array<SDL_GPUVertexAttribute, N>& attributes) {
    return {&buffer, 1, attributes.data(), N};
}

} // namespace

// --- Making it ---------------------------------------------------------------------------------------------

std::unique_ptr<Renderer3D> Renderer3D::create(SDL_Renderer* renderer, render::SpriteCache& sprites,
                                               const formats::Templates& templates, const Quality& wanted) {
    // The 3D picture is handed to the 2D renderer as a texture without a copy, so both must work
    // on the same SDL_GPUDevice; a renderer without one ends the attempt here.
    SDL_GPUDevice* device = gpuDeviceOf(renderer);
    if (!device) {
        SDL_Log("3D mode: the renderer is not the SDL GPU renderer (%s)",
                renderer ? SDL_GetRendererName(renderer) : "none");
        return nullptr;
    }
    if (!deviceHasShaders(device)) {
        SDL_Log("3D mode: no shaders for GPU driver %s in this build (formats 0x%x, built 0x%x)",
                SDL_GetGPUDeviceDriver(device), SDL_GetGPUShaderFormats(device), SDL_GPU_SHADERFORMAT_SPIRV);
        return nullptr;
    }
    // The constructor is private, which std::make_unique cannot reach, hence the plain new.
    std::unique_ptr<Renderer3D> result(new Renderer3D(renderer, sprites, templates, wanted));
    // When init() fails, the half-built object is destroyed on return. The explicit move is needed
    // because a conditional expression does not move a local variable by itself.
    return result->init() ? std::move(result) : nullptr;
}

// Members are initialised in the order of their declaration: view comes before scene, which is
// given it, and device_ before ssao_. Keep that order in the class.
Renderer3D::Renderer3D(SDL_Renderer* renderer, render::SpriteCache& sprites,
                       const formats::Templates& templates, const Quality& wanted)
    : quality(wanted), view(templates), scene(renderer, sprites, view), renderer_(renderer),
      device_(gpuDeviceOf(renderer)), sprites_(sprites), ssao_(device_) {
    // The scene gets a plain pointer back to this object. It stays valid when ownership passes on,
    // since moving the unique_ptr does not move the renderer itself.
    scene.modelAnchors = this;
}

// Defined here because the header only forward-declares SoftShroud, and destroying the unique_ptr
// to it needs the complete type.
Renderer3D::~Renderer3D() = default;

void Renderer3D::setAtlas(const render::TileAtlas& tiles) {
    // Atlases are told apart by address alone, so passing the same object again changes nothing.
    // The pointer is borrowed, and the atlas has to live as long as it is set here.
    if (atlas_ == &tiles) return;
    atlas_ = scene.atlas = &tiles;
    tilesChanged_ = true;
    // They are made anew when packs arrive, and those of the ground may be among them.
    clutter_.reset();
    // An earlier failure may have come from the old pictures, so the clutter gets another chance
    // with the new ones.
    clutterFailed_ = false;
    // Designed ground that already has its photoGround stays marked as tried; ground without one
    // is marked untried again.
    if (designed_) designed_->photoTried = designed_->photoGround != nullptr;
}

void Renderer3D::chooseFormats() {
    // A format fits if the device supports it for this usage and, above one sample, also at that
    // sample count. One sample needs no separate question.
    const auto fits = [&](SDL_GPUTextureFormat format, SDL_GPUTextureUsageFlags usage,
                          SDL_GPUSampleCount samples) {
        return SDL_GPUTextureSupportsFormat(device_, format, SDL_GPU_TEXTURETYPE_2D, usage) &&
               (samples == SDL_GPU_SAMPLECOUNT_1 ||
                SDL_GPUTextureSupportsSampleCount(device_, format, samples));
    };
    // Rounds down to a supported step: a quality of 3 gives 2 samples, 8 gives 4, and 0 or 1 turns
    // multisampling off.
    const SDL_GPUSampleCount wanted = quality.msaa >= 4   ? SDL_GPU_SAMPLECOUNT_4
                                      : quality.msaa >= 2 ? SDL_GPU_SAMPLECOUNT_2
                                                          : SDL_GPU_SAMPLECOUNT_1;
    constexpr auto kDepth = SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET;
    constexpr auto kColour = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    // D16 is what remains if none of the candidates below fits.
    depthFormat_ = SDL_GPU_TEXTUREFORMAT_D16_UNORM;
    // The first fit wins. Formats with stencil come first and must support the wanted sample
    // count; the depth-only ones are accepted with a single sample, and the loop at the end then
    // lowers samples_ if they cannot do more.
    for (const auto& [format, samples] : {std::pair{SDL_GPU_TEXTUREFORMAT_D32_FLOAT_S8_UINT, wanted},
                                          {SDL_GPU_TEXTUREFORMAT_D24_UNORM_S8_UINT, wanted},
                                          {SDL_GPU_TEXTUREFORMAT_D32_FLOAT, SDL_GPU_SAMPLECOUNT_1},
                                          {SDL_GPU_TEXTUREFORMAT_D24_UNORM, SDL_GPU_SAMPLECOUNT_1}})
        if (fits(format, kDepth, samples)) {
            depthFormat_ = format;
            break;
        }
    const bool half =
        quality.hdr && gpuHdrOk() && fits(SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT, kColour, wanted);
    sceneFormat_ = half ? SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT : SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
    // Colour and depth are attached to the same pass and must have equal sample counts, so this
    // steps down from 4 to 2 to 1 until both formats agree. Subtracting 1 works because the enum
    // values are consecutive.
    for (samples_ = wanted; samples_ != SDL_GPU_SAMPLECOUNT_1;
         samples_ = static_cast<SDL_GPUSampleCount>(samples_ - 1))
        if (SDL_GPUTextureSupportsSampleCount(device_, sceneFormat_, samples_) &&
            SDL_GPUTextureSupportsSampleCount(device_, depthFormat_, samples_))
            break;
}

bool Renderer3D::init() {
    // Has to come first: the pipelines have the formats and the sample count built into them.
    chooseFormats();
    if (!initPipelines()) return false;

    SDL_GPUSamplerCreateInfo info{};
    info.address_mode_u = info.address_mode_v = info.address_mode_w =
        SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    // Reads info by reference at each call, so every sampler below takes over whatever was set
    // before it. Moving a line between two calls changes the samplers that follow.
    const auto sampler = [&] { return GpuSampler(device_, SDL_CreateGPUSampler(device_, &info)); };
    // The filters are still zero, which is nearest, and max_lod is 0, so this sampler and the next
    // two read only the largest mip level.
    info.mipmap_mode = SDL_GPU_SAMPLERMIPMAPMODE_NEAREST;
    nearest_ = sampler();
    info.min_filter = info.mag_filter = SDL_GPU_FILTER_LINEAR;
    linear_ = sampler();
    info.address_mode_u = info.address_mode_v = SDL_GPU_SAMPLERADDRESSMODE_MIRRORED_REPEAT;
    mirror_ = sampler();
    info.address_mode_u = info.address_mode_v = SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    info.mipmap_mode = SDL_GPU_SAMPLERMIPMAPMODE_LINEAR;
    info.max_lod = 16;
    // Anisotropy needs both the device and a quality of at least 2; the maximum below is kept at 1
    // or more even if the setting is 0.
    info.enable_anisotropy = gpuAnisotropy() && quality.anisotropy >= 2;
    info.max_anisotropy = static_cast<float>(std::max(quality.anisotropy, 1));
    trilinear_ = sampler();
    info.max_lod = 2.5f; // or the patterns side by side would mix
    // Tracks repeat along v, while u stays clamped from the samplers before.
    info.address_mode_v = SDL_GPU_SAMPLERADDRESSMODE_REPEAT;
    // Switches anisotropy off for the track sampler and keeps the old value, so that the log line
    // reports what trilinear_ got.
    const bool anisotropic = std::exchange(info.enable_anisotropy, false);
    trackSampler_ = sampler();

    const auto picture = [&](int size) {
        return makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, size, size,
                           SDL_GPU_TEXTUREUSAGE_SAMPLER);
    };
    // These are only allocated here; their texels are not written in init().
    white_ = picture(1);
    clear_ = picture(1);
    ring_ = picture(64);
    disc_ = picture(32);
    tracks_ = makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, kTrackTextureWidth,
                          kTrackTextureHeight, SDL_GPU_TEXTUREUSAGE_SAMPLER, kTrackTextureLevels);
    // The results are checked together, and initShadows() runs only if all before it succeeded.
    if (!nearest_ || !linear_ || !mirror_ || !trilinear_ || !white_ || !clear_ || !ring_ || !disc_ ||
        !tracks_ || !trackSampler_ || !initShadows())
        return false;
    softShroud_ = std::make_unique<render::SoftShroud>(renderer_);
    SDL_Log("3D mode: SDL_gpu %s, %dx MSAA, anisotropy %dx, %s scene", SDL_GetGPUDeviceDriver(device_),
            samplesOf(samples_), anisotropic ? quality.anisotropy : 1,
            sceneFormat_ == SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT ? "half-float (HDR)" : "8-bit");
    return true;
}

bool Renderer3D::initPipelines() {
    const GpuShaderHandle terrainVertex = createShader(device_, ShaderId::TerrainVertex),
                          terrainFragment = createShader(device_, ShaderId::TerrainFragment),
                          cardVertex = createShader(device_, ShaderId::SpriteVertex),
                          cardFragment = createShader(device_, ShaderId::SpriteFragment);
    if (!terrainVertex || !terrainFragment || !cardVertex || !cardFragment) return false;

    // info keeps a pointer to this description, so the blend states set further down reach the
    // card pipelines without assigning it again. It has to live until the last pipeline is made.
    SDL_GPUColorTargetDescription target{};
    target.format = sceneFormat_;
    SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(depthFormat_);
    info.multisample_state.sample_count = samples_;
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = 1;
    info.vertex_shader = terrainVertex.get();
    info.fragment_shader = terrainFragment.get();
    info.vertex_input_state = inputOf(kTerrainBuffer, kTerrainVertex);
    terrainPipe_ = {device_, createPipeline(device_, info, "renderer3d terrainPipe")};
    if (!terrainPipe_) {
        SDL_Log("3D: terrain pipeline failed: %s", SDL_GetError());
        return false;
    }

    struct Blend {
        SDL_GPUBlendFactor source, destination;
        SDL_GPUBlendOp operation = SDL_GPU_BLENDOP_ADD;
    };
    // The position in this table is the index in cardPipes_, so the order matters. With source s,
    // alpha a and destination d, the colours become: 0 and 5 s*a + d*(1-a), 1 d + s*a, 2 d - s*a,
    // 3 d*s, 4 d*(1+s), 6 2*s*d. In the last one a source of 0.5 leaves the ground as it was,
    // darker values darken and brighter ones brighten.
    constexpr std::array<Blend, Card::kPipes> kBlends{{
        {SDL_GPU_BLENDFACTOR_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA},
        {SDL_GPU_BLENDFACTOR_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE},
        {SDL_GPU_BLENDFACTOR_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE, SDL_GPU_BLENDOP_REVERSE_SUBTRACT},
        {SDL_GPU_BLENDFACTOR_DST_COLOR, SDL_GPU_BLENDFACTOR_ZERO},
        {SDL_GPU_BLENDFACTOR_DST_COLOR, SDL_GPU_BLENDFACTOR_ONE},
        {SDL_GPU_BLENDFACTOR_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA},
        {SDL_GPU_BLENDFACTOR_DST_COLOR, SDL_GPU_BLENDFACTOR_SRC_COLOR},
    }};
    info.vertex_shader = cardVertex.get();
    info.fragment_shader = cardFragment.get();
    info.vertex_input_state = inputOf(kCardBuffer, kCardVertex);
    // Cards blend with what is behind them. If they wrote depth, a nearly transparent card could
    // hide another one drawn after it.
    info.depth_stencil_state.enable_depth_write = false;
    target.blend_state.enable_blend = true;
    // Source times zero plus destination times one: cards change the colour but leave the alpha of
    // the target alone.
    target.blend_state.src_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ZERO;
    target.blend_state.dst_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ONE;
    target.blend_state.alpha_blend_op = SDL_GPU_BLENDOP_ADD;
    for (std::size_t i = 0; i < kBlends.size(); ++i) {
        target.blend_state.src_color_blendfactor = kBlends[i].source;
        target.blend_state.dst_color_blendfactor = kBlends[i].destination;
        target.blend_state.color_blend_op = kBlends[i].operation;
        cardPipes_[i] = {device_, createPipeline(device_, info, "renderer3d spritePipe_[]")};
        if (!cardPipes_[i]) {
            SDL_Log("3D: sprite pipeline %d failed: %s", static_cast<int>(i), SDL_GetError());
            return false;
        }
    }
    return true;
}

bool Renderer3D::initShadows() {
    constexpr auto kUsage = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET;
    // The map is both drawn into and sampled, so the format must support both uses; D16 replaces
    // the preferred one otherwise, and the pipelines below follow that choice.
    if (!SDL_GPUTextureSupportsFormat(device_, shadowFormat_, SDL_GPU_TEXTURETYPE_2D, kUsage))
        shadowFormat_ = SDL_GPU_TEXTUREFORMAT_D16_UNORM;
    shadowMap_ = makeTexture(device_, shadowFormat_, kShadowSize, kShadowSize, kUsage);
    SDL_GPUSamplerCreateInfo sampler{};
    sampler.min_filter = sampler.mag_filter = SDL_GPU_FILTER_LINEAR;
    sampler.mipmap_mode = SDL_GPU_SAMPLERMIPMAPMODE_NEAREST;
    sampler.address_mode_u = sampler.address_mode_v = sampler.address_mode_w =
        SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    // Sampling returns the result of a comparison instead of the stored depth: 1 where the
    // reference is not farther than the map, else 0. With linear filtering the results of
    // neighbouring texels are blended, which softens the edge.
    sampler.enable_compare = true;
    sampler.compare_op = SDL_GPU_COMPAREOP_LESS_OR_EQUAL;
    shadowSampler_ = {device_, SDL_CreateGPUSampler(device_, &sampler)};

    const GpuShaderHandle vertex = createShader(device_, ShaderId::TerrainVertex),
                          fragment = createShader(device_, ShaderId::DepthFragment);
    SDL_GPUGraphicsPipelineCreateInfo info = solidPipelineInfo(shadowFormat_);
    info.vertex_shader = vertex.get();
    info.fragment_shader = fragment.get();
    info.vertex_input_state = inputOf(kTerrainBuffer, kTerrainVertex);
    // Pushes the depth in the map away from the light, more so on steep slopes, so that rounding
    // does not make lit ground shadow itself.
    info.rasterizer_state.enable_depth_bias = true;
    info.rasterizer_state.depth_bias_constant_factor = 2;
    info.rasterizer_state.depth_bias_slope_factor = 2.5f;
    if (vertex && fragment)
        terrainDepthPipe_ = {device_, createPipeline(device_, info, "renderer3d terrainDepthPipe")};
    // The second pipeline draws depth without that offset. It is built for shadowFormat_ too, not
    // depthFormat_, so a pass that uses it needs a depth target of that format.
    info.rasterizer_state.enable_depth_bias = false;
    if (terrainDepthPipe_)
        terrainViewDepthPipe_ = {device_, createPipeline(device_, info, "renderer3d terrainViewDepthPipe")};
    // terrainViewDepthPipe_ is made only after both shaders and terrainDepthPipe_ exist, so
    // testing it covers them as well.
    if (shadowMap_ && shadowSampler_ && terrainViewDepthPipe_) return true;
    SDL_Log("3D: shadow map failed: %s", SDL_GetError());
    return false;
}

// --- Targets -----------------------------------------------------------------------------------------------

void Renderer3D::releaseTargets() {
    // The view wraps the texture held by scene_, so it goes before the texture does.
    sceneView_.reset();
    scene_.reset();
    multisampled_.reset();
    depth_.reset();
    targetWidth_ = targetHeight_ = 0;
}

bool Renderer3D::ensureTargets(int width, int height) {
    // Only an exact match is reused; a smaller size also builds new targets.
    if (width == targetWidth_ && height == targetHeight_ && sceneView_) return true;
    releaseTargets();
    // An empty size frees the old targets and returns false without counting as a failure.
    if (width <= 0 || height <= 0) return false;
    const bool half = sceneFormat_ == SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT,
               many = samples_ != SDL_GPU_SAMPLECOUNT_1;
    constexpr auto kColour = SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    scene_ = makeTexture(device_, sceneFormat_, width, height, kColour | SDL_GPU_TEXTUREUSAGE_SAMPLER);
    // With multisampling, drawing needs this texture beside scene_, which has one sample per pixel
    // and can be read by a sampler.
    if (many) multisampled_ = makeTexture(device_, sceneFormat_, width, height, kColour, 1, 0, samples_);
    depth_ = makeTexture(device_, depthFormat_, width, height, SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET, 1,
                         0, samples_);
    // A rough figure for the log: colour and depth take 8 + 4 or 4 + 4 bytes, counted once and,
    // with multisampling, again for each sample. At 1920 x 1080, 8-bit and 4 samples this is 8 + 8
    // * 4 = 40 bytes a pixel, about 79 MB.
    const double pixel = half ? 12 : 8, bytes = pixel + (many ? pixel * samplesOf(samples_) : 0);
    const double megabytes = static_cast<double>(width) * height * bytes / (1 << 20);
    // If a texture is missing, sceneView_ stays null and control falls through to the failure
    // path, as it does when wrapping fails.
    if (scene_ && depth_ && (multisampled_ || !many)) {
        if (megabytes >= 4) SDL_Log("Target 3D scene+depth %dx%d (%.1f MB)", width, height, megabytes);
        const SDL_PropertiesID props = SDL_CreateProperties();
        SDL_SetPointerProperty(props, SDL_PROP_TEXTURE_CREATE_GPU_TEXTURE_POINTER, scene_.get());
        // The pixel format must describe the same bytes as sceneFormat_. ABGR8888 names a packed
        // 32-bit value, which in little-endian memory is R, G, B, A.
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_FORMAT_NUMBER,
                              half ? SDL_PIXELFORMAT_RGBA64_FLOAT : SDL_PIXELFORMAT_ABGR8888);
        // SDL takes float textures for linear light by default; this makes it read the values as
        // sRGB, like those of the 8-bit scene.
        if (half)
            SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_COLORSPACE_NUMBER, SDL_COLORSPACE_SRGB);
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_ACCESS_NUMBER, SDL_TEXTUREACCESS_STATIC);
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_WIDTH_NUMBER, width);
        SDL_SetNumberProperty(props, SDL_PROP_TEXTURE_CREATE_HEIGHT_NUMBER, height);
        sceneView_.reset(SDL_CreateTextureWithProperties(renderer_, props));
        SDL_DestroyProperties(props);
    }
    if (sceneView_) {
        // The picture replaces what is under it, whatever its alpha holds.
        SDL_SetTextureBlendMode(sceneView_.get(), SDL_BLENDMODE_NONE);
        // The size is noted only on success, so a failed size is tried anew at the next call.
        targetWidth_ = width;
        targetHeight_ = height;
        return true;
    }
    SDL_Log("Target 3D scene+depth %dx%d (%.1f MB) FAILED: %s", width, height, megabytes, SDL_GetError());
    gpuNoteFailure("3D render targets"); // the game goes on in another look
    releaseTargets();
    return false;
}

// --- Tiles -------------------------------------------------------------------------------------------------

// The atlas's tiles as layers of their own, each with its smaller copies: in one picture they would run into
// one another on ground far away.
void Renderer3D::buildTileArray() {
    // Lowered before anything can fail, so a failed build does not ask for itself again.
    tilesChanged_ = false;
    tiles_.reset();
    SDL_GPUTexture* atlas =
        atlas_ && atlas_->count > 0 ? render::gpuTextureOf(atlas_->texture.get()) : nullptr;
    if (!atlas) return;
    // Tiles keep their size up to 96 texels and are otherwise stored at 128: scales 1, 2 and 3
    // give 32, 64 and 96, scale 5 gives 128 instead of 160.
    const int source = 32 * atlas_->scale, size = source < 97 ? source : 128, count = atlas_->count;
    // One level less than a full chain, so it ends at 2 or 3 texels: 128 has bit width 8 and gets
    // 7 levels, from 128 down to 2; 96 gets 6, down to 3.
    const int levels = std::bit_width(static_cast<unsigned>(size)) - 1;
    constexpr int kBatch = 64;
    constexpr auto kFormat = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
    tiles_ = makeTexture(device_, kFormat, size, size, SDL_GPU_TEXTUREUSAGE_SAMPLER, levels, count);
    // Blitting and making mip levels need a colour target, which tiles_ is not. The work is done
    // in this smaller array and copied over, and 150 tiles go through it in batches of 64, 64 and
    // 22.
    const GpuTexture staging = makeTexture(device_, kFormat, size, size,
                                           SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET,
                                           levels, std::min(count, kBatch));
    if (!tiles_ || !staging) {
        SDL_Log("3D: tile array failed: %s", SDL_GetError());
        // tiles_ may exist although the staging array failed; it is dropped so that no unfilled
        // array remains.
        tiles_.reset();
        return;
    }
    for (int first = 0; first < count; first += kBatch) {
        SDL_GPUCommandBuffer* commands = gpuAcquire(device_, "3D tile array");
        if (!commands) break;
        const int batch = std::min(kBatch, count - first);
        for (int i = 0; i < batch; ++i) {
            const SDL_FRect place = atlas_->sourceRect(first + i);
            SDL_GPUBlitInfo blit{};
            blit.source = {atlas,
                           0,
                           0,
                           static_cast<Uint32>(place.x),
                           static_cast<Uint32>(place.y),
                           static_cast<Uint32>(place.w),
                           static_cast<Uint32>(place.h)};
            blit.destination = {staging.get(),
                                0,
                                static_cast<Uint32>(i),
                                0,
                                0,
                                static_cast<Uint32>(size),
                                static_cast<Uint32>(size)};
            blit.load_op = SDL_GPU_LOADOP_DONT_CARE;
            // Linear filtering matters where the tile in the atlas is not of the layer's size and
            // the blit scales it.
            blit.filter = SDL_GPU_FILTER_LINEAR;
            SDL_BlitGPUTexture(commands, &blit);
        }
        // Must come after the blits, which fill only level 0, and before the copy pass, since SDL
        // allows neither blits nor mipmap generation inside a pass.
        if (levels > 1) SDL_GenerateMipmapsForGPUTexture(commands, staging.get());
        if (SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands)) {
            for (int level = 0; level < levels; ++level)
                for (int i = 0; i < batch; ++i) {
                    // Layer i of the batch becomes layer first + i of the whole: in the second
                    // batch, layer 5 goes to 69.
                    const SDL_GPUTextureLocation from{
                        staging.get(), static_cast<Uint32>(level), static_cast<Uint32>(i), 0, 0, 0},
                        to{tiles_.get(), static_cast<Uint32>(level), static_cast<Uint32>(first + i), 0, 0, 0};
                    const auto side = static_cast<Uint32>(std::max(size >> level, 1));
                    SDL_CopyGPUTextureToTexture(pass, &from, &to, side, side, 1, false);
                }
            SDL_EndGPUCopyPass(pass);
        }
        // One batch after the other: each blit holds memory of the driver until its batch is through.
        if (!gpuSubmit(commands, "3D tile array") || !SDL_WaitForGPUIdle(device_)) break;
    }
    SDL_Log("3D: %d tiles, %dx%d texels, %d mip levels", count, size, size, levels);
}

} // namespace vyr::render3d
