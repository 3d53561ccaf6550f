// The small things on the ground, kept in step with the ground itself.
#include "render/frame_probe.h"
#include "render3d/core/renderer3d.h"

namespace vyr::render3d {

void Renderer3D::updateClutter(const game::World& world, const Options3D& options) {
    // Dropping the clutter also forgets which ground it was made for, so it is built anew when
    // wanted again. A failed creation is remembered and not tried each frame.
    if (!richGround() || options.groundDetail <= 0 || clutterFailed_) {
        clutter_.reset();
        clutterOf_ = -1;
        return;
    }
    const Terrain& terrain = view.terrain;
    const Surround& surround = view.surround;
    if (!clutter_) {
        clutter_ = GroundClutter::create(device_, sceneFormat_, depthFormat_, samples_, quality.anisotropy);
        clutterFailed_ = !clutter_;
        if (clutterFailed_) return;
    }
    if (clutterOf_ != terrain.generation || clutterLevel_ != options.groundDetail) {
        // Colour bytes become fractions, 51 giving 0.2. `designed_` is used unchecked, so
        // `richGround()` must imply that it exists.
        const auto locked = [&](DesignedTerrain::Material material) {
            const Rgb& colour = designed_->lockColour[material];
            return Vec3{colour[0], colour[1], colour[2]} * (1 / 255.0f);
        };
        clutter_->build(world, terrain, locked(DesignedTerrain::Sand), locked(DesignedTerrain::Rock),
                        options.groundDetail >= 2 ? 1.0f : 0.5f);
        clutterOf_ = terrain.generation;
        clutterLevel_ = options.groundDetail;
        // A new build loses what lay beyond the map; -2 makes the comparison further down place it
        // again.
        clutterBeyondOf_ = -2;
    } else if (terrainChanged_) {
        // Only without a rebuild, which has already read the new heights.
        clutter_->refreshHeights(terrain);
    }
    if (clutterSpiceAt_ != spiceCheckedAt_) {
        clutter_->refreshSpice(world, terrain);
        clutterSpiceAt_ = spiceCheckedAt_;
    }
    if (clutterBeyondOf_ != surroundOf_) {
        clutter_->placeBeyond(terrain, surround);
        clutterBeyondOf_ = surroundOf_;
    } else if (surroundMoved_) {
        clutter_->refreshBeyond(surround);
    }
}

void Renderer3D::cullClutter(const game::World& world, SDL_GPUCommandBuffer* commands, bool shadows) {
    // Kept as a member for the rest of the frame.
    clutterShown_ = clutter_ && !timing_.leavesOut(FrameTiming::Clutter);
    if (!clutterShown_) return;
    const render::FrameProbe::Scope scope("3dClutterCull");
    const Camera3D& camera = view.camera;
    // Without shadows the light's matrix is null. Culling comes before `prepare`, which hands the
    // outcome to the command buffer.
    clutter_->cull(world, view.terrain, camera.viewProj, shadows ? &lightVP_ : nullptr,
                   camera.pixelsAt(camera.distance));
    clutter_->prepare(commands);
}

} // namespace vyr::render3d
