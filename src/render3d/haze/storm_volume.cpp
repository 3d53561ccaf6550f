// The storm as dust with real height: a map of its columns, a march along each ray at half the scene's size,
// smoothed over the frames, and laid over the scene.
#include "render3d/haze/fullscreen.h"
#include "render3d/haze/haze_uniforms.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

constexpr auto kHalf = SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT;
constexpr auto kColour = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;

// As haze_volume.glsl reads it.
struct Haze3VU {
    Float4 region, volume, light, misc, sun, noise, eyeBefore, forwardBefore, rightBefore, upBefore;
};
static_assert(sizeof(Haze3VU) == 160);

} // namespace

// Returns false so that callers can end a chain of checks with it. The flag it sets makes
// readyVolume refuse from then on, so the message is not logged for each frame.
bool ShroudHaze3D::volumeFails(const char* what) {
    SDL_Log("3D: volumetric sandstorm %s (%s) - the flat storm", what, SDL_GetError());
    volumeFailed_ = true;
    return false;
}

// Pipelines are made on first use and kept. The first one that cannot be made ends the chain and
// turns the volume off for good.
bool ShroudHaze3D::readyVolume(SDL_GPUTextureFormat targetFormat) {
    if (volumeFailed_ || !ready(targetFormat)) return false;
    const auto make = [&](GpuPipeline& pipeline, ShaderId shader, SDL_GPUTextureFormat format, bool over,
                          const char* name) {
        if (!pipeline) pipeline = fullscreenPipeline(device_, shader, format, over, name);
        return pipeline.get() != nullptr;
    };
    // Only the composite draws into the caller's target, so only its pipeline depends on that
    // format; the other three have fixed formats and survive a change.
    if (volumeFormat_ != targetFormat) volumeOver_.reset();
    volumeFormat_ = targetFormat;
    return (make(dustMapPipe_, ShaderId::HazeDustMapFragment, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, false,
                 "storm dust map") &&
            make(march_, ShaderId::HazeMarchFragment, kHalf, false, "storm march") &&
            make(resolve_, ShaderId::HazeResolveFragment, kHalf, false, "storm resolve") &&
            make(volumeOver_, ShaderId::HazeVolumeOverFragment, targetFormat, true, "storm composite")) ||
           volumeFails("not available");
}

bool ShroudHaze3D::ensureVolumeTargets(int width, int height) {
    if (!dustMap_)
        dustMap_ =
            makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, kDustMapSize, kDustMapSize, kColour);
    // The march and both history pictures must share one size. New pictures hold nothing usable,
    // so the history is marked invalid and the next resolve is told not to lean on it.
    if (!marched_ || width != marchWidth_ || height != marchHeight_) {
        marched_ = makeTexture(device_, kHalf, width, height, kColour);
        for (GpuTexture& texture : history_) texture = makeTexture(device_, kHalf, width, height, kColour);
        marchWidth_ = width;
        marchHeight_ = height;
        historyValid_ = false;
    }
    return (dustMap_ && marched_ && history_[0] && history_[1]) || volumeFails("targets failed");
}

bool ShroudHaze3D::drawVolume(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target,
                              SDL_GPUTextureFormat targetFormat, SDL_GPUTexture* depth, SDL_GPUTexture* mask,
                              const render::HazeLook& look, const View& view) {
    // Missing inputs only skip this frame, and they are tested first so that they cannot switch
    // the volume off for good.
    if (!target || !depth || !mask || !view.terrain || view.mapWidth <= 0 || view.mapHeight <= 0 ||
        !readyVolume(targetFormat) ||
        !ensureVolumeTargets(static_cast<int>(view.depthSize[0]), static_cast<int>(view.depthSize[1])))
        return false;
    if (!uploadSmokeInputs(commands, view)) return volumeFails("inputs failed");
    ++frames_;

    View low = view; // everything counts from the camera's ground
    low.eye.y -= view.hazePlaneY;
    low.hazePlaneY = 0;
    // The old frames count only if the camera moved no more than half its height above the ground,
    // but at least 64, and turned little. At a height of 400 it may move 200; a dot product of
    // 0.97 is about 14 degrees between unit vectors.
    const Vec3 moved = view.eye - before_.eye;
    const bool steady = historyValid_ &&
                        formats::dot(moved, moved) <= std::pow(std::max(low.eye.y / 2, 64.0f), 2.0f) &&
                        formats::dot(view.forward, before_.forward) >= 0.97f;
    const int steps = std::clamp(dust.steps, 1, 32);
    const float extent = stormExtent(view);
    const View& b = before_;
    // The jitter number runs from 1 to 64 and repeats, so that 0 is left to mean no jitter. The
    // previous eye is lowered by the present plane's height, to be measured from the same ground
    // as the eye in `low`.
    const Haze3VU volume{
        {-kStormBeyond, -kStormBeyond, extent, extent},
        {dust.lowest, dust.highest, view.hazePlaneY, static_cast<float>(steps)},
        {view.lightHeight, 0.78f, 1.12f, dust.jitter ? static_cast<float>(1 + frames_ % 64) : 0},
        {1 / static_cast<float>(steps), dust.scaleHeight, dust.plumes, dust.density},
        {view.sun.x, view.sun.y, view.sun.z, dust.sunProbe},
        {1 / dust.noisePeriod, dust.noiseRise, dust.noiseWarp, dust.noiseDrift},
        {b.eye.x, b.eye.y - view.hazePlaneY, b.eye.z, steady ? 1.0f : 0},
        {b.forward.x, b.forward.y, b.forward.z, b.tanHalfFovX},
        {b.right.x, b.right.y, b.right.z, b.tanHalfFovY},
        {b.up.x, b.up.y, b.up.z, std::clamp(dust.newWeight, 0.02f, 1.0f)}};
    // Must come after the block above is filled, since `b` refers to this same member. The view is
    // kept with its true heights, as `moved` compares true positions.
    before_ = view;

    const SDL_GPUTextureSamplerBinding scene{depth, point_.get()}, shroud{mask, linear_.get()},
        columns{dustMap_.get(), linear_.get()};
    const auto pass = [&](const FullscreenTarget& to, const GpuPipeline& pipeline, const View& seen,
                          SDL_GPUTextureSamplerBinding fourth, SDL_GPUTextureSamplerBinding fifth) {
        const Haze3U uniforms(seen);
        const std::array<SDL_GPUTextureSamplerBinding, 6> textures{
            {scene, noise_->bindings[0], noise_->bindings[1], shroud, fourth, fifth}};
        // The dust map's pass has no sixth texture, so it binds only the first five. The pipeline
        // is recognised by its address, so the member itself has to be passed in, not a copy.
        return fullscreenPass(commands, to, pipeline,
                              {bytesOfBlock(look), bytesOfBlock(uniforms), bytesOfBlock(volume)},
                              std::span(textures).first(&pipeline == &dustMapPipe_ ? 5 : 6));
    };

    // Full storm on flat ground wherever nothing is drawn.
    const auto texels = [&](float size) {
        // Counts the map texels that the land and its margin on both sides cover, rounded up and
        // capped at the map's size. If they take up half of the extent, half of the texels are
        // drawn and the rest keep the clear colour.
        return std::min(std::ceil((size + 2 * kStormBeyond) * kDustMapSize / extent), float{kDustMapSize});
    };
    View map = low;
    map.width = map.height = kDustMapSize;
    FullscreenTarget mapTarget{
        dustMap_.get(), kDustMapSize, kDustMapSize, SDL_GPU_LOADOP_CLEAR, {1, 1, 0.5f, 0.2f}};
    mapTarget.drawnWidth = texels(view.mapWidth);
    mapTarget.drawnHeight = texels(view.mapHeight);
    const float width = view.width * view.depthScale, height = view.height * view.depthScale;
    // One history picture is read while the other is written, as a pass cannot sample its own
    // target. The order of the passes is fixed: the march reads the dust map, and the resolve
    // reads the march.
    const GpuTexture &old = history_[historyNow_], &fresh = history_[1 - historyNow_];
    if (!pass(mapTarget, dustMapPipe_, map, {heights_.get(), linear_.get()}, {}) ||
        !pass({marched_.get(), width, height, SDL_GPU_LOADOP_DONT_CARE}, march_, low, columns,
              {volume_.get(), repeat_.get()}) ||
        !pass({fresh.get(), width, height, SDL_GPU_LOADOP_DONT_CARE}, resolve_, low,
              {marched_.get(), point_.get()}, {old.get(), linear_.get()}))
        return false;
    // Swapped only once all three passes have succeeded, so a failed frame leaves the last good
    // picture in place. The composite below then reads the picture just written.
    historyNow_ = 1 - historyNow_;
    historyValid_ = true;
    return pass({target, view.width, view.height}, volumeOver_, low, columns,
                {history_[historyNow_].get(), point_.get()});
}

} // namespace vyr::render3d
