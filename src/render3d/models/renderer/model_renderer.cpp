/*
 * Gets one frame's list of models ready. prepare empties the last frame's list first, so that an
 * early return leaves the passes nothing to draw, then makes pipelines, loads, uploads, collects
 * and sends the joint palette, in that order. setMotion keeps bare pointers, which must stay valid
 * while collect runs. With statistics switched on, prepare also times its last steps and report
 * averages them over 120 frames.
 */
#include "render3d/models/renderer/model_renderer.h"

#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>

namespace vyr::render3d {

ModelRenderer::ModelRenderer(std::unique_ptr<ModelLibrary> models, const render::HouseColours& colours)
    : library_(std::move(models)), colours_(colours) {}

ModelRenderer::~ModelRenderer() {
    countMemory(-textureBytes_, -bufferBytes_);
}

int ModelRenderer::buildingGlowBlink(int type) const {
    return static_cast<int>(library_->buildingGlowBlink(type));
}

void ModelRenderer::setMotion(const render::VehicleMotion* vehicles, const render::SmoothDrive* drive,
                              const render::Effects* effects, float tickPhase) {
    vehicles_ = vehicles;
    drive_ = drive;
    effects_ = effects;
    tickPhase_ = std::clamp(tickPhase, 0.0f, 1.0f);
}

void ModelRenderer::prepare(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands, const ModelFrame& frame) {
    draws_.clear();
    palette_.clear();
    framePoses_.clear();
    if (!active() || !ensurePipelines(device, frame)) return;
    library_->loadPending(*frame.world);
    upload(device);
    if (models_.empty()) return;
    static const bool reports = isOne("VYR_ANIM_STATS");
    const std::uint64_t start = SDL_GetTicksNS();
    // poses_ keeps its entries from frame to frame, so its growth during collect is the number of
    // poses computed anew.
    const std::size_t known = poses_.size();
    collect(frame);
    // This empties draws_ when the palette cannot be sent; the report then counts no models for
    // the frame.
    if (!draws_.empty()) uploadPalette(device, commands);
    if (reports) report(static_cast<double>(SDL_GetTicksNS() - start) / 1e6, poses_.size() - known);
}

void ModelRenderer::report(double milliseconds, std::size_t computed) {
    constexpr double kFrames = 120;
    Statistics& sum = statistics_;
    sum.milliseconds += milliseconds;
    sum.computed += computed;
    sum.models += draws_.size();
    sum.posed += static_cast<std::size_t>(
        std::ranges::count_if(draws_, [](const Draw& draw) { return draw.joints >= 0 || draw.pose >= 0; }));
    // A matrix is 16 floats of four bytes, hence the 64 below: 160 matrices a frame are logged as
    // 10.0 KB.
    sum.matrices += palette_.size() / 16;
    if (++sum.frames < static_cast<int>(kFrames)) return;
    const auto each = [&](std::size_t count) { return static_cast<double>(count) / kFrames; };
    SDL_Log("3D models: %.1f models drawn, %.1f posed, %.1f palette matrices (%.1f KB) per frame; %zu poses "
            "cached (%.2f new per frame); collect + palette %.3f ms per frame",
            each(sum.models), each(sum.posed), each(sum.matrices), each(sum.matrices) * 64 / 1024,
            poses_.size(), each(sum.computed), sum.milliseconds / kFrames);
    sum = {};
}

} // namespace vyr::render3d
