// The place of the particle system in a frame.
#include "game/world/world.h"
#include "render/battlefield/scene_light.h"
#include "render/frame_probe.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace vyr::render3d {

using render::FrameProbe;

// Makes it when it is needed first; a device that cannot draw it is not asked again.
bool Renderer3D::wantsParticles(const Options3D& options) {
    if (!options.reimagined || !options.effects) return false;
    // Creation is tried only while there is neither a system nor a failure on record, so this can
    // be called in each frame.
    if (!particles_ && !particlesFailed_) {
        particles_ = CinematicFx::create(device_, sceneFormat_, depthFormat_, samples_);
        particlesFailed_ = !particles_;
    }
    return particles_ != nullptr;
}

void Renderer3D::forgetWorld() {
    wrecks.reset();
    // Empties the system but keeps the object, which spares making it again for the next world.
    if (particles_) particles_->reset();
}

void Renderer3D::updateWrecks(const game::World& world, float dt, const Options3D& options) {
    const bool shown = options.wrecks && options.effects && view.models();
    if (shown)
        wrecks.update(world, view, options.effects->events, dt,
                      [this](int type) { return view.hook->hasUnitModel(type); });
    else if (wrecks.count > 0)
        wrecks.reset();
    // Both users are told each time, also with null, so that neither goes on showing wrecks once
    // they are switched off.
    if (view.hook) view.hook->setWrecks(shown ? &wrecks : nullptr);
    if (particles_) particles_->wrecks = shown ? &wrecks : nullptr;
}

void Renderer3D::updateParticles(const game::World& world, float dt, const Options3D& options) {
    // particlesOn_ may be set only when the system exists and the options carry effects: the code
    // below uses both without a test. When it is off, leftover particles are cleared once, so that
    // they do not reappear later.
    if (!particlesOn_) {
        if (particles_ && !particles_->parts.empty()) particles_->reset();
        return;
    }
    const FrameProbe::Scope scope("3dCinematic");
    particles_->groundDustOn = options.groundDust;
    particles_->ringsOn = !options.hidePlacementRings;
    particles_->update(*options.effects, world, view.terrain, dt,
                       [this](float x, float z) { return view.pointHidden(x, z); });
    static const bool lifeless = isOne("VYR_BUILDING_LIFE_OFF");
    // The lights are cleared on this way out too; otherwise those of the last frame would stay
    // lit.
    if (!view.models() || lifeless) return particles_->lifeLights.clear();
    // Without scene light, or with a neutral one, it counts as full day.
    const float night = options.sceneLight && !options.sceneLight->neutral ? options.sceneLight->night : 0;
    const std::span sources = lifeSources_.collect(world, view, night);
    particles_->buildingLife(view.terrain, sources.data(), static_cast<int>(sources.size()), night);
}

void Renderer3D::prepareParticles(const game::World& world, SDL_GPUCommandBuffer* commands,
                                  const Options3D& options) {
    static const bool noHalf = switchText("VYR_FX_HALF").starts_with('0');
    if (!particlesOn_) return;
    const FrameProbe::Scope scope("3dCinematicPrep");
    const Camera3D& camera = view.camera;
    // Sunlight on the particles fades as the sun sinks: full from a height of 0.4 upwards, half at
    // 0.2, none at the horizon or below.
    const float day = std::clamp(2.5f * sun_.y, 0.0f, 1.0f);
    const auto colour = [](const auto& c, float k) { return Vec3{c[0], c[1], c[2]} * k; };
    // Kept in a member because halfParticlePass draws with the same values later in the frame.
    particleFrame_ = {.viewProj = camera.viewProj,
                      .eye = camera.eye,
                      .right = camera.right,
                      .up = camera.up,
                      .forward = camera.forward,
                      .sunDir = sun_,
                      .sunColour = colour(lights_.sunColor, 1.05f * day),
                      .ambient = colour(lights_.ambColor, 0.62f),
                      .fogColour = colour(air_.fogColor, 1),
                      .fogStart = air_.fogStart,
                      .fogEnd = air_.fogEnd,
                      .fogCut = air_.fogCut,
                      .pixelScale = camera.focal};
    // Before prepare, so that from there on the pins show this frame's units and not those of the
    // last.
    pinUnits(world);
    particles_->prepare(commands, particleFrame_, *options.effects, view.terrain,
                        [this](float x, float z) { return view.pointHidden(x, z); });
    // ensureHalf comes last on purpose: the half-size targets are asked for only when there is
    // something to draw into them. The result decides whether halfParticlePass does anything.
    particles_->halfActive = !noHalf && particles_->hasHalfParts() && terrainVertices_ && terrainIndices_ &&
                             particles_->ensureHalf(targetWidth_, targetHeight_, shadowFormat_);
}

// What smoke must not hide.
void Renderer3D::pinUnits(const game::World& world) {
    // Unit positions are fixed-point numbers with 16 bits of fraction: 98304 is 1.5 world pixels.
    constexpr float kPixel = 1 / 65536.0f;
    std::vector<CinematicFx::UnitPin>& pins = particles_->pins;
    pins.clear();
    for (const game::Side& side : world.sides) {
        const bool own = side.index == view.viewerSide;
        for (const game::Unit& unit : liveUnits(side)) {
            const float x = static_cast<float>(unit.x) * kPixel, z = static_cast<float>(unit.y) * kPixel;
            // Hidden units and the cloaked ones of other sides get no pin, since a clearing in the
            // smoke would give their place away.
            if (!unit.inUse || unit.type >= game::kUnitTypes || (unit.flags & game::unit::Hidden) ||
                ((unit.flags & game::unit::Cloaked) && !own) || view.pointHidden(x, z))
                continue;
            const bool small = view.templates.unit(static_cast<int>(unit.type)).isInfantry;
            pins.push_back({{x, view.terrain.height(x, z) + (small ? 5.0f : 9.0f), z},
                            small ? 8.0f : 18.0f,
                            own && unit.selected});
        }
        // Buildings are pinned only for the viewer's own side, and only while selected.
        if (!own) continue;
        for (const game::Building& building : liveBuildings(side)) {
            if (!building.inUse || !building.selected || building.type >= game::kBuildingTypes) continue;
            const View3D::Footprint place = view.footprint(building);
            const float x = place.centreX(), z = place.centreY();
            // A little under half the longer side: a footprint of 96 by 64 gives 43.2.
            pins.push_back({{x, view.terrain.height(x, z) + 16, z},
                            0.45f * std::max(place.width(), place.depth()),
                            true});
        }
    }
}

// Smoke and fire at half the picture's size, behind what stands before them, then laid over the scene.
void Renderer3D::halfParticlePass(SDL_GPUCommandBuffer* commands, const ModelFrame& models,
                                  const Options3D& options) {
    if (!particlesOn_ || !particles_->halfActive) return;
    // If the depth for the occlusion was already drawn in this frame it is used again. Otherwise
    // the scene's depth is drawn first, at half size, and if that fails the particles are left out
    // of this frame.
    SDL_GPUTexture* depthTexture = occlusionDepthDrawn_ ? ssao_.depth() : particles_->halfDepth();
    if (!occlusionDepthDrawn_ && !viewDepthPass(commands, depthTexture, 0.5f, models, options)) return;
    SDL_GPUColorTargetInfo colour{};
    colour.texture = particles_->halfColour();
    // The clear colour is all zeros from the initialiser, so the target starts out black with zero
    // alpha.
    colour.load_op = SDL_GPU_LOADOP_CLEAR;
    colour.store_op = SDL_GPU_STOREOP_STORE;
    SDL_GPUDepthStencilTargetInfo depth{};
    depth.texture = depthTexture;
    // The depth must be loaded, not cleared: it is what hides the particles behind the scene.
    depth.load_op = SDL_GPU_LOADOP_LOAD;
    depth.store_op = SDL_GPU_STOREOP_STORE;
    depth.stencil_load_op = SDL_GPU_LOADOP_DONT_CARE;
    depth.stencil_store_op = SDL_GPU_STOREOP_DONT_CARE;
    SDL_GPURenderPass* pass = SDL_BeginGPURenderPass(commands, &colour, 1, &depth);
    if (!pass) return;
    // The targets are sized for the largest picture, so only the part that belongs to this frame's
    // size is drawn into.
    const SDL_GPUViewport viewport{
        0, 0, static_cast<float>(frameWidth_) / 2, static_cast<float>(frameHeight_) / 2, 0, 1};
    SDL_SetGPUViewport(pass, &viewport);
    drawCalls += particles_->drawHalf(pass, commands, particleFrame_);
    // SDL allows one open pass on a command buffer at a time, so this one has to end before
    // composite lays the result over the scene.
    SDL_EndGPURenderPass(pass);
    particles_->composite(commands, scene_.get(), frameWidth_, frameHeight_);
    ++drawCalls;
}

} // namespace vyr::render3d
