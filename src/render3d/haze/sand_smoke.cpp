// The smoke over the storm: puffs that follow from their places in a grid over the world and from the clock,
// so that nothing is remembered of them. They are drawn without order into a small picture first.
#include "render3d/core/gpu.h"
#include "render3d/core/switches.h"
#include "render3d/haze/fullscreen.h"
#include "render3d/haze/haze_uniforms.h"
#include "render3d/haze/smoke_volume.h"
#include "render3d/terrain/parallel.h"
#include "render3d/terrain/terrain.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace vyr::render3d {

namespace {

// Floating point, because many puffs add up in one texel and the sum may pass 1.
constexpr auto kSum = SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT;
constexpr auto kColour = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;

// As haze_puff.vert reads it.
struct PuffVU {
    // Ten vectors of 16 bytes and 24 more for the disc make the 544 bytes asserted below. The
    // order is the shader's, so a field moved here must move there too.
    Float4 eye, forward, right, up, view, grid, wind, region, flags, size;
    std::array<render::Vec4, 24> disc;
};
static_assert(sizeof(PuffVU) == 544);

} // namespace

// Returns false so that callers can end with it. The flag makes readyPuffs refuse from then on,
// which also keeps the message from coming back with each frame.
bool ShroudHaze3D::smokeFails(const char* what) {
    SDL_Log("3D: sand smoke %s (%s) - the flat storm", what, SDL_GetError());
    smokeFailed_ = true;
    return false;
}

// --- Pipelines and targets ---------------------------------------------------------------------------------

bool ShroudHaze3D::makePuffPipeline() {
    const GpuShaderHandle vertex = createShader(device_, ShaderId::HazePuffVertex),
                          fragment = createShader(device_, ShaderId::HazePuffFragment);
    if (!vertex || !fragment) return false;
    // Both add up: not every driver can blend each target in a way of its own.
    std::array<SDL_GPUColorTargetDescription, 2> targets{};
    // A sum does not depend on the order of its parts, which is why the puffs need no sorting.
    targets[0].format = kSum;
    targets[1].format = thicknessFormat_;
    for (SDL_GPUColorTargetDescription& target : targets) {
        target.blend_state.enable_blend = true;
        target.blend_state.src_color_blendfactor = target.blend_state.dst_color_blendfactor =
            target.blend_state.src_alpha_blendfactor = target.blend_state.dst_alpha_blendfactor =
                SDL_GPU_BLENDFACTOR_ONE;
        target.blend_state.color_blend_op = target.blend_state.alpha_blend_op = SDL_GPU_BLENDOP_ADD;
    }
    SDL_GPUGraphicsPipelineCreateInfo info{};
    info.primitive_type = SDL_GPU_PRIMITIVETYPE_TRIANGLELIST;
    info.vertex_shader = vertex.get();
    info.fragment_shader = fragment.get();
    info.target_info.color_target_descriptions = targets.data();
    info.target_info.num_color_targets = targets.size();
    puff_ = {device_, createPipeline(device_, info, "storm puffs")};
    return puff_.get() != nullptr;
}

bool ShroudHaze3D::readyPuffs(SDL_GPUTextureFormat targetFormat) {
    // ready comes first because the passes here also use the point and linear samplers that it
    // makes.
    if (smokeFailed_ || !ready(targetFormat)) return false;
    if (puff_ && ease_ && puffDepth_ && puffOver_ && overFormat_ == targetFormat) return true;
    // The choice must fall before makePuffPipeline and ensurePuffTargets, for the pipeline and the
    // texture have to agree on the format.
    if (!SDL_GPUTextureSupportsFormat(device_, thicknessFormat_, SDL_GPU_TEXTURETYPE_2D, kColour))
        thicknessFormat_ = kSum;
    if (!ease_)
        ease_ = fullscreenPipeline(device_, ShaderId::HazeEaseFragment, kSum, false, "storm puffs mask");
    if (!puffDepth_)
        puffDepth_ = fullscreenPipeline(device_, ShaderId::HazePuffDepthFragment,
                                        SDL_GPU_TEXTUREFORMAT_R32_FLOAT, false, "storm puffs depth");
    // Of the four pipelines only this one draws into the caller's target, so a new target format
    // rebuilds it alone.
    if (!puffOver_ || overFormat_ != targetFormat)
        puffOver_ = fullscreenPipeline(device_, ShaderId::HazePuffOverFragment, targetFormat, true,
                                       "storm puffs composite");
    overFormat_ = targetFormat;
    if (!puff_) makePuffPipeline();
    return (puff_ && ease_ && puffDepth_ && puffOver_) || smokeFails("not available");
}

bool ShroudHaze3D::ensurePuffTargets(int width, int height) {
    // The three textures share one size and are replaced together. The sizes are whole pixels, as
    // drawPuffs has rounded them up.
    if (sum_ && thickness_ && smallDepth_ && width == puffWidth_ && height == puffHeight_) return true;
    sum_ = makeTexture(device_, kSum, width, height, kColour);
    thickness_ = makeTexture(device_, thicknessFormat_, width, height, kColour);
    smallDepth_ = makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R32_FLOAT, width, height, kColour);
    puffWidth_ = width;
    puffHeight_ = height;
    return (sum_ && thickness_ && smallDepth_) || smokeFails("targets failed");
}

// --- What the smoke follows --------------------------------------------------------------------------------

SDL_GPUTexture* ShroudHaze3D::easeMask(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* mask, int maskWidth,
                                       int maskHeight, SDL_GPUTextureFormat targetFormat, const View& view) {
    // The switch is read once per run. Whatever goes wrong in this method, the plain mask is
    // handed back, so the caller still has a mask to draw with.
    static const bool off = isOne("VYR_STORM_SMOOTH_OFF");
    if (!mask || off || maskWidth <= 0 || maskHeight <= 0 || !readyPuffs(targetFormat)) return mask;
    // A new mask size throws the history away. With easedBefore_ cleared, the third uniform is 0
    // on the next pass, which tells the shader that the other texture holds nothing usable yet.
    if (!eased_[0] || !eased_[1] || maskWidth != easedWidth_ || maskHeight != easedHeight_) {
        for (GpuTexture& texture : eased_)
            texture = makeTexture(device_, kSum, maskWidth, maskHeight, kColour);
        easedWidth_ = maskWidth;
        easedHeight_ = maskHeight;
        easedBefore_ = false;
        if (!eased_[0] || !eased_[1]) return mask;
    }
    // A long pause counts as a quarter of a second at most, so the mask does not leap after a
    // stall.
    const float seconds = std::clamp(view.seconds, 0.0f, 0.25f);
    // The exponential makes the decay independent of the frame rate: two frames of 0.02 s give
    // 0.995 * 0.995 = 0.990, the same as one of 0.04 s.
    const Float4 uniforms{seconds, std::exp(-0.25f * seconds), easedBefore_ && !view.maskReset ? 1.0f : 0,
                          0.02f * seconds};
    const std::array<SDL_GPUTextureSamplerBinding, 2> textures{
        {{mask, point_.get()}, {eased_[easedNow_].get(), point_.get()}}};
    // A texture cannot be sampled and drawn into in the same pass, so the two take turns: the last
    // result is read and the other one is written.
    const FullscreenTarget target{eased_[1 - easedNow_].get(), static_cast<float>(maskWidth),
                                  static_cast<float>(maskHeight), SDL_GPU_LOADOP_DONT_CARE};
    if (!fullscreenPass(commands, target, ease_, {bytesOfBlock(uniforms)}, textures)) return mask;
    // The turn changes only once the pass is recorded; after a failure the last good result stays
    // the current one.
    easedNow_ = 1 - easedNow_;
    easedBefore_ = true;
    return eased_[easedNow_].get();
}

// The noise that shapes the smoke, once, and the heights of the ground it stands on, again when they change.
bool ShroudHaze3D::uploadSmokeInputs(SDL_GPUCommandBuffer* commands, const View& view) {
    constexpr std::uint64_t kHeightsEvery = 2'000'000'000; // ns
    constexpr int size = kHeightsSize;
    // World pixels per texel. A map 2048 wide and high gives max(2048 + 512, 4096) / 512 = 8; one
    // of 6144 gives 6656 / 512 = 13.
    const float step = stormExtent(view) / size;
    const std::uint64_t now = SDL_GetTicksNS();
    // Missing heights or another step are served at once, since the old texels would lie in the
    // wrong places. A mere change of the ground waits until two seconds have passed since the last
    // upload, so steady changes do not resample the map in every frame.
    const bool resized = !heights_ || step != heightsStep_,
               due = resized || (view.terrainRevision != heightsOf_ && now - heightsAt_ > kHeightsEvery);
    if (volume_ && !due) return true;

    // The address modes are left at zero, which is repeat in SDL, so the noise tiles without end.
    // The clamping linear sampler would smear its border instead.
    if (!repeat_) {
        SDL_GPUSamplerCreateInfo info{};
        info.min_filter = info.mag_filter = SDL_GPU_FILTER_LINEAR;
        repeat_ = {device_, SDL_CreateGPUSampler(device_, &info)};
    }
    std::vector<std::uint8_t> noise;
    // Kept apart from volume_ until its upload is recorded. If something fails before that,
    // volume_ stays empty and is not mistaken for filled noise.
    GpuTexture volume;
    if (!volume_) {
        noise = smokeVolume();
        SDL_GPUTextureCreateInfo info{};
        info.type = SDL_GPU_TEXTURETYPE_3D;
        info.format = SDL_GPU_TEXTUREFORMAT_R8_UNORM;
        info.usage = SDL_GPU_TEXTUREUSAGE_SAMPLER;
        info.width = info.height = info.layer_count_or_depth = kSmokeVolumeSize;
        info.num_levels = 1;
        volume = {device_, SDL_CreateGPUTexture(device_, &info)};
    }
    std::vector<std::uint16_t> heights;
    if (due) {
        if (!heights_)
            heights_ = makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R16_UNORM, size, size,
                                   SDL_GPU_TEXTUREUSAGE_SAMPLER);
        heights.resize(static_cast<std::size_t>(size) * size);
        // A row writes only its own stretch of the vector, so rows can be worked on independently
        // of each other.
        eachRow(0, size - 1, [&](int j) {
            for (int i = 0; i < size; ++i) {
                // Sampled at the middle of the texel, with the map's origin kStormBeyond inside
                // the square: at a step of 8, texel 0 lies at 4 - 256 = -252.
                const float h = view.terrain->height((static_cast<float>(i) + 0.5f) * step - kStormBeyond,
                                                     (static_cast<float>(j) + 0.5f) * step - kStormBeyond);
                // Heights from -64 to 448 fill the 16 bits, and those beyond are clamped. Height 0
                // becomes 64 / 512 = 0.125, stored as 8192. Whoever reads the texture must undo
                // the same offset and scale.
                heights[static_cast<std::size_t>(j) * size + static_cast<std::size_t>(i)] =
                    static_cast<std::uint16_t>(std::lround(std::clamp((h + 64) / 512, 0.0f, 1.0f) * 65535));
            }
        });
    }
    // One buffer serves both uploads: the noise first, one byte per texel, then the heights with
    // two. Whichever is not due has size 0, so noise.size() is the right offset for the heights in
    // both cases.
    const SDL_GPUTransferBufferCreateInfo bufferInfo{
        SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD, static_cast<Uint32>(noise.size() + 2 * heights.size()), 0};
    const GpuTransfer buffer(device_, SDL_CreateGPUTransferBuffer(device_, &bufferInfo));
    // All that the upload and the later drawing need is checked before mapping, so a single test
    // below covers every failure.
    auto* mapped = buffer && repeat_ && heights_ && (volume_ || volume)
                       ? static_cast<std::byte*>(SDL_MapGPUTransferBuffer(device_, buffer.get(), false))
                       : nullptr;
    if (!mapped) return smokeFails("inputs failed");
    if (!noise.empty()) std::memcpy(mapped, noise.data(), noise.size());
    if (!heights.empty()) std::memcpy(mapped + noise.size(), heights.data(), 2 * heights.size());
    SDL_UnmapGPUTransferBuffer(device_, buffer.get());
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    if (!pass) return false;
    // Rows and layers are tightly packed, so the side of the texture is also the row length and
    // the number of rows per layer.
    const auto upload = [&](const GpuTexture& texture, std::size_t offset, int side, int depth) {
        const auto length = static_cast<Uint32>(side);
        const SDL_GPUTextureTransferInfo from{buffer.get(), static_cast<Uint32>(offset), length, length};
        const SDL_GPUTextureRegion to{
            texture.get(), 0, 0, 0, 0, 0, length, length, static_cast<Uint32>(depth)};
        SDL_UploadToGPUTexture(pass, &from, &to, false);
    };
    if (volume) {
        upload(volume, 0, kSmokeVolumeSize, kSmokeVolumeSize);
        volume_ = std::move(volume);
    }
    if (due) {
        upload(heights_, noise.size(), size, 1);
        // Noted only after the upload is recorded. Were it noted earlier, a failed copy pass would
        // leave old heights that count as current.
        heightsStep_ = step;
        heightsOf_ = view.terrainRevision;
        heightsAt_ = now;
    }
    SDL_EndGPUCopyPass(pass);
    return true;
}

// --- The puffs ---------------------------------------------------------------------------------------------

// The slots whose puffs can be seen: the view's corners between the smoke's top and the lowest ground.
ShroudHaze3D::Area ShroudHaze3D::puffArea(const View& view) const {
    // The top allows for the largest puffs standing on the tallest smoke, so that a puff whose
    // centre is out of view but whose edge is not still counts.
    const float top = view.hazePlaneY + 1.6f * puffs.radiusMax + puffs.tallest, bottom = view.hazePlaneY - 64;
    float x0 = 1e9f, y0 = 1e9f, x1 = -1e9f, y1 = -1e9f;
    for (int i = 0; i < 8; ++i) {
        // The lowest bit of i picks left or right, the next one down or up, and i below 4 the
        // upper plane: four corner rays, each cut with two planes.
        const Vec3 way = view.forward + view.right * (i % 2 ? view.tanHalfFovX : -view.tanHalfFovX) +
                         view.up * (i / 2 % 2 ? view.tanHalfFovY : -view.tanHalfFovY);
        const float height = i < 4 ? top : bottom;
        // An eye at height 500 with way.y at -0.8 meets height 100 at t = -400 / -0.8 = 500. A ray
        // that is level or rises never comes down to the plane and runs to the far plane; one that
        // starts below it stops at 0.
        const float t =
            way.y < -0.0001f ? std::clamp((height - view.eye.y) / way.y, 0.0f, view.farPlane) : view.farPlane;
        const float x = view.eye.x + t * way.x, y = view.eye.z + t * way.z;
        x0 = std::min(x0, x);
        y0 = std::min(y0, y);
        x1 = std::max(x1, x);
        y1 = std::max(y1, y);
    }
    // A margin around the box for puffs centred outside that reach in: with a largest radius of
    // 100 it is 296 world pixels.
    const float room = 2 * puffs.radiusMax + 96;
    // Floor and not truncation, as slots left of the map are negative: with a spacing of 64, -300
    // is clamped to -256 and gives slot -4. The least spacing of 8 prevents a division by zero and
    // must match the one handed to the vertex shader in drawPuffs.
    const auto slot = [&](float at, float extent) {
        return static_cast<int>(
            std::floor(std::clamp(at, -kStormBeyond, extent + kStormBeyond) / std::max(puffs.spacing, 8.0f)));
    };
    // A view wholly beside the storm has to be caught here; the clamp in slot would turn it into a
    // strip of slots along the border.
    if (x1 + room < -kStormBeyond || y1 + room < -kStormBeyond || x0 - room > view.mapWidth + kStormBeyond ||
        y0 - room > view.mapHeight + kStormBeyond)
        return {};
    return {slot(x0 - room, view.mapWidth), slot(y0 - room, view.mapHeight), slot(x1 + room, view.mapWidth),
            slot(y1 + room, view.mapHeight)};
}

// Works in three passes: the puffs are summed up in the small picture, the scene's depth is
// reduced to the same size, and both are laid over the target. False means that the smoke could
// not be drawn; true with a puffCount of 0 means that none is in view. It must be called outside
// any pass, because the inputs may need a copy pass first.
bool ShroudHaze3D::drawPuffs(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target,
                             SDL_GPUTextureFormat targetFormat, SDL_GPUTexture* depth, SDL_GPUTexture* mask,
                             SDL_GPUTexture* eased, const render::HazeLook& look, const View& view) {
    puffCount = 0;
    if (!target || !depth || !mask || !view.terrain || view.mapWidth <= 0 || view.mapHeight <= 0 ||
        !readyPuffs(targetFormat) || !uploadSmokeInputs(commands, view))
        return false;

    // However large the scene, the smoke's picture stays small.
    const float halfWidth = view.width / 2, halfHeight = view.height / 2,
                shrink = std::clamp(std::sqrt(halfWidth * halfHeight / 350000), 1.0f, 2.0f),
                width = std::max(std::ceil(halfWidth / shrink), 1.0f),
                height = std::max(std::ceil(halfHeight / shrink), 1.0f);
    // Logged only when the scale has moved noticeably, so resizing a window does not flood the
    // log.
    if (std::abs(shrink - loggedScale_) > 0.05f) {
        loggedScale_ = shrink;
        SDL_Log("3D: sand smoke at 1/%.2f of the half-size view (%.0f x %.0f)", shrink, width, height);
    }
    // For a scene of 1920 x 1080 the half size is 960 x 540, shrink is the root of 518400 /
    // 350000, about 1.217, and the picture becomes 789 x 444. At 1280 x 720 shrink stays 1 and the
    // picture is 640 x 360.
    if (!ensurePuffTargets(static_cast<int>(width), static_cast<int>(height))) return false;
    const Area area = puffArea(view);
    if (area.x1 < area.x0 || area.y1 < area.y0) return true;
    const int lives = std::clamp(puffs.perSlot, 1, 4), perRow = area.x1 - area.x0 + 1;
    // Multiplied in 64 bits, as a wide view with a small spacing could overflow an int before the
    // cap applies. 40 by 30 slots with 3 lives make 3600 puffs.
    puffCount = static_cast<int>(
        std::min<std::int64_t>(std::int64_t{perRow} * (area.y1 - area.y0 + 1) * lives, puffs.most));

    // The depth covers the whole scene; its texture may be a little larger.
    const float u = view.depthScale * view.width / view.depthSize[0],
                v = view.depthScale * view.height / view.depthSize[1];
    // Made for the full view, then refitted to the small picture: tex turns its pixels into places
    // in the depth texture. With a scene 1920 wide at depthScale 0.5 and a texture 1024 wide, u is
    // 0.9375, so the last pixel ends where the scene does and not in the unused rest.
    Haze3U uniforms(view);
    uniforms.view[0] = width;
    uniforms.view[1] = height;
    uniforms.tex[0] = u / width;
    uniforms.tex[1] = v / height;
    const float extent = stormExtent(view);
    const PuffVU vertex{{view.eye.x, view.eye.y, view.eye.z, view.hazePlaneY},
                        uniforms.forward,
                        uniforms.right,
                        uniforms.up,
                        {view.farPlane, view.cameraDistance, look.wind[2], puffs.tallest},
                        {static_cast<float>(area.x0), static_cast<float>(area.y0), static_cast<float>(perRow),
                         std::max(puffs.spacing, 8.0f)},
                        {look.wind[0], look.wind[1], view.mapWidth, view.mapHeight},
                        {-kStormBeyond, -kStormBeyond, extent, extent},
                        {view.edge[0] >= 0.5f ? 1.0f : 0, view.edgeFade ? 1.0f : 0, static_cast<float>(lives),
                         puffs.strength},
                        {puffs.radiusMin, puffs.radiusMax, puffs.lifeMin, puffs.lifeMax},
                        look.disc};
    const std::array<Float4, 2> fragment{
        {{view.sun.x, view.sun.y, view.sun.z, puffs.softness}, {view.cameraDistance, 16, 0, 0}}};

    std::array<SDL_GPUColorTargetInfo, 2> targets{};
    targets[0].texture = sum_.get();
    targets[1].texture = thickness_.get();
    // The clear colour is left at zero, the start of both sums.
    for (SDL_GPUColorTargetInfo& info : targets) {
        info.load_op = SDL_GPU_LOADOP_CLEAR;
        info.store_op = SDL_GPU_STOREOP_STORE;
    }
    // There is no depth target, so the hardware hides no puff; the fragment shader gets the
    // scene's depth as a texture instead.
    SDL_GPURenderPass* pass = SDL_BeginGPURenderPass(commands, targets.data(), targets.size(), nullptr);
    if (!pass) return false;
    SDL_BindGPUGraphicsPipeline(pass, puff_.get());
    SDL_PushGPUVertexUniformData(commands, 0, &vertex, sizeof vertex);
    SDL_PushGPUFragmentUniformData(commands, 0, &look, sizeof look);
    SDL_PushGPUFragmentUniformData(commands, 1, &uniforms, sizeof uniforms);
    SDL_PushGPUFragmentUniformData(commands, 2, fragment.data(), sizeof fragment);
    const SDL_GPUTextureSamplerBinding scene{depth, point_.get()}, shroud{mask, linear_.get()},
        noise{volume_.get(), repeat_.get()};
    const std::array<SDL_GPUTextureSamplerBinding, 2> vertexTextures{
        {{eased ? eased : mask, linear_.get()}, {heights_.get(), linear_.get()}}};
    const std::array<SDL_GPUTextureSamplerBinding, 4> puffTextures{{scene, noise, noise, shroud}};
    SDL_BindGPUVertexSamplers(pass, 0, vertexTextures.data(), vertexTextures.size());
    SDL_BindGPUFragmentSamplers(pass, 0, puffTextures.data(), puffTextures.size());
    // Six vertices, two triangles, for each instance. No vertex buffer is bound, so the shader has
    // to work from the vertex and instance numbers and the uniforms.
    SDL_DrawGPUPrimitives(pass, 6, static_cast<Uint32>(puffCount), 0, 0);
    SDL_EndGPURenderPass(pass);

    const std::array<SDL_GPUTextureSamplerBinding, 4> depthTextures{{scene, scene, scene, shroud}};
    // Has to come before the composite, which samples smallDepth_. The old contents need not be
    // loaded, because the triangle covers the whole picture.
    if (!fullscreenPass(commands, {smallDepth_.get(), width, height, SDL_GPU_LOADOP_DONT_CARE}, puffDepth_,
                        {bytesOfBlock(look), bytesOfBlock(uniforms)}, depthTextures))
        return false;
    // Back to the full size for the composite. The earlier passes are not affected, since pushing
    // uniforms copies them into the command buffer.
    uniforms.view[0] = view.width;
    uniforms.view[1] = view.height;
    uniforms.tex[0] = u / view.width;
    uniforms.tex[1] = v / view.height;
    const Float4 scale{view.width / width, view.height / height, width, height};
    const std::array<SDL_GPUTextureSamplerBinding, 5> overTextures{{{sum_.get(), point_.get()},
                                                                    {thickness_.get(), point_.get()},
                                                                    scene,
                                                                    shroud,
                                                                    {smallDepth_.get(), point_.get()}}};
    // The target is loaded and not cleared, as the smoke is blended over the scene it already
    // holds.
    return fullscreenPass(commands, {target, view.width, view.height}, puffOver_,
                          {bytesOfBlock(look), bytesOfBlock(uniforms), bytesOfBlock(scale)}, overTextures);
}

} // namespace vyr::render3d
