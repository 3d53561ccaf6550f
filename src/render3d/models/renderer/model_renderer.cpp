#include "render3d/models/renderer/model_renderer.h"

#include "render3d/core/view3d.h"

#include <algorithm>

namespace vyr::render3d {

ModelRenderer::ModelRenderer(std::unique_ptr<ModelLibrary> models, const render::HouseColours& colours)
    : library_(std::move(models)), colours_(colours) {}

ModelRenderer::~ModelRenderer() = default;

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
    collect(frame);
    if (!draws_.empty()) uploadPalette(device, commands);
}

} // namespace vyr::render3d
