// The sandstorm over unexplored ground: when it is drawn, and what it is told.
#include "game/world/world.h"
#include "render/battlefield/soft_shroud.h"
#include "render/frame_probe.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>
#include <utility>

namespace vyr::render3d {

// Where the view's corners meet the ground it looks at, in the order of a ViewQuad; beyond a limit it ends.
// Returns whether all of it is near.
bool Renderer3D::viewOnGround(render::ViewQuad& corners) const {
    const Camera3D& camera = view.camera;
    const float tangent = static_cast<float>(camera.height) / 2 / camera.focal,
                aspect = static_cast<float>(camera.width) / static_cast<float>(std::max(camera.height, 1)),
                limit = 3 * camera.distance;
    // Upper left, upper right, lower right, lower left: the first number goes along camera.right,
    // the second along camera.up.
    constexpr std::array<std::array<float, 2>, 4> kCorners{{{-1, 1}, {1, 1}, {1, -1}, {-1, -1}}};
    bool near = true;
    for (std::size_t i = 0; i < 4; ++i) {
        const Vec3 way = camera.forward + camera.right * (kCorners[i][0] * tangent * aspect) +
                         camera.up * (kCorners[i][1] * tangent);
        // Solves for the plane at focusHeight, with t counted in lengths of way. An eye 500 above
        // it and way.y of -0.5 give t = 1000. With a camera distance of 400 the limit is 1200, so
        // that corner is near; way.y of -0.25 gives 2000, which is cut to 1200 and makes the
        // result false. A ray that is level or rises gets limit + 1 and so counts as far.
        float t = way.y < -0.0001f ? (camera.focusHeight - camera.eye.y) / way.y : limit + 1;
        near = near && t <= limit;
        t = std::min(t, limit);
        corners[i] = {camera.eye.x + way.x * t, camera.eye.z + way.z * t};
    }
    return near;
}

bool Renderer3D::stormInView() const {
    constexpr float kRoom = 256; // dust drifts this far from what is dark
    static const bool always = isOne("VYR_SANDSTORM_ALWAYS");
    render::ViewQuad corners;
    // Corners that were cut off do not bound what is seen, so a far view counts as having the
    // storm in it without a look at the shroud.
    if (always || !viewOnGround(corners)) return true;
    const auto [left, right] = std::minmax({corners[0][0], corners[1][0], corners[2][0], corners[3][0]});
    const auto [top, bottom] = std::minmax({corners[0][1], corners[1][1], corners[2][1], corners[3][1]});
    // A cell is 32 world pixels wide, so a map of 64 cells ends at 2048. A view past any border
    // counts as stormy, whatever the shroud holds.
    if (left < 0 || top < 0 || right > 32 * static_cast<float>(view.terrain.mapWidth) ||
        bottom > 32 * static_cast<float>(view.terrain.mapHeight))
        return true;
    return softShroud_->anyDark(left - kRoom, top - kRoom, right + kRoom, bottom + kRoom);
}

namespace {

// The storm of the richer look has height.
bool rich(const Options3D& options) {
    static const bool flat = isOne("VYR_STORM_FLAT");
    return options.reimagined && !flat;
}

// It is marched through, not drawn as smoke.
bool marches() {
    static const bool on = isOne("VYR_STORM_RAYMARCH");
    return on;
}

} // namespace

// Decides whether this frame has a storm and gets the depth it needs. A stormDepth_ that is not
// null is the sign drawStorm() goes by, so this has to run first in each frame.
void Renderer3D::prepareStorm(SDL_GPUCommandBuffer* commands, const ModelFrame& models, float dt,
                              const Options3D& options) {
    static const bool frozen = isOne("VYR_STORM_FREEZE");
    // Cleared before the first early return, so that no depth of the last frame is taken for this
    // one's.
    stormDepth_ = stormFullDepth_ = nullptr;
    if (!options.sandstormHaze || !options.shroudOn || shroudTexture_ == clear_.get() || !terrainVertices_ ||
        !terrainIndices_ || isSet("VYR_SANDSTORM_OFF") || timing_.leavesOut(FrameTiming::Sandstorm))
        return;
    // A negative clock has not been started yet.
    if (stormClock_ < 0) stormClock_ = render::hazeClockStart();
    // Wrapped at 3600 so that the float keeps its fine steps: 3599.9 and a dt of 0.2 give 0.1.
    if (!frozen) stormClock_ = std::fmod(stormClock_ + dt, 3600);
    if (!stormInView()) {
        if (storm_) storm_->forgetMask(); // it is not followed meanwhile
        return;
    }
    if (!storm_) storm_ = std::make_unique<ShroudHaze3D>(device_);
    if (!storm_->ready(sceneFormat_)) return;
    // The depth drawn for ambient occlusion has the same half size, so it is used again. Otherwise
    // the scene's depth is drawn here at scale 0.5.
    if (occlusionDepthDrawn_) {
        stormDepth_ = ssao_.depth();
    } else {
        SDL_GPUTexture* depth = storm_->ensureDepth(targetWidth_, targetHeight_, shadowFormat_);
        if (depth && viewDepthPass(commands, depth, 0.5f, models, options)) stormDepth_ = depth;
    }
    if (!stormDepth_) return;
    lights_.storm[0] = 1;
    // Only the smoke uses depth at full size. When it cannot be had, stormFullDepth_ stays null
    // and drawSmoke() makes do with the half-size one.
    if (rich(options) && !marches())
        if (SDL_GPUTexture* full = storm_->ensureFullDepth(targetWidth_, targetHeight_, shadowFormat_);
            full && viewDepthPass(commands, full, 1, models, options))
            stormFullDepth_ = full;
}

// Gathers the view and the look of the storm, then picks one of three ways to draw it: smoke,
// marched, or flat. The look is changed step by step, so lightning, gusts and clear discs all have
// to be applied before the first draw.
void Renderer3D::drawStorm(const game::World& world, SDL_GPUCommandBuffer* commands, float dt,
                           const Options3D& options) {
    if (!stormDepth_) return;
    const render::FrameProbe::Scope scope("3dSandstorm");
    const Camera3D& camera = view.camera;
    ShroudHaze3D::View seen;
    seen.eye = camera.eye;
    seen.forward = camera.forward;
    seen.right = camera.right;
    seen.up = camera.up;
    // Half the height over the focal length: 1080 and 1080 give 0.5, and a width of 1920 then
    // gives 0.89 across.
    seen.tanHalfFovY = static_cast<float>(camera.height) / 2 / camera.focal;
    seen.tanHalfFovX =
        seen.tanHalfFovY * static_cast<float>(camera.width) / static_cast<float>(std::max(camera.height, 1));
    seen.nearPlane = 0.05f * camera.distance;
    seen.farPlane = 12 * camera.distance;
    seen.width = static_cast<float>(frameWidth_);
    seen.height = static_cast<float>(frameHeight_);
    // Rounded up just as Ssao::ensure() does it, because stormDepth_ may be the texture made
    // there.
    seen.depthSize = {static_cast<float>(std::max((targetWidth_ + 1) / 2, 1)),
                      static_cast<float>(std::max((targetHeight_ + 1) / 2, 1))};
    seen.hazePlaneY = camera.focusHeight;
    seen.edgeFade = lights_.edge[0] <= 0.5f;
    seen.edge = lights_.edge;

    const Vec3 sun = view.terrain.sun;
    const std::array<float, 3> baseSun{sun.x, sun.y, sun.z};
    render::HazeLook look =
        render::hazeLook(options.sceneLight, stormClock_, 32 * static_cast<float>(world.width),
                         32 * static_cast<float>(world.height), &baseSun);
    look.flashCol[2] *= 1 - 0.13f * look.sun[2];
    render::ViewQuad corners;
    // The result is not needed: corners cut at the limit serve the effects below as well.
    viewOnGround(corners);
    // A place without a cell counts as not covered; otherwise the low four bits of shroudByte have
    // to be exactly 1.
    const render::StormCovers covered = [&](int x, int y) {
        const game::Cell* cell = world.cellAt(x, y);
        return cell && (cell->shroudByte & 15) == 1;
    };
    if (options.stormLightning) {
        lightning_.update(stormClock_, corners, world.width, world.height, covered);
        lightning_.apply(look, 1);
    }
    gusts_.update(stormClock_, corners, look.wind[0], look.wind[1], world.width, world.height, covered);
    gusts_.apply(look);
    render::stormClearDiscs(world, view.templates, options.viewerSide, corners, !seen.edgeFade, look);
    seen.mapWidth = 32 * static_cast<float>(world.width);
    seen.mapHeight = 32 * static_cast<float>(world.height);
    seen.terrain = &view.terrain;
    seen.terrainRevision = terrainRevision_;
    seen.sun = sun;
    seen.lightHeight = std::max(0.2f, sun.y);
    seen.cameraDistance = camera.distance;
    if (rich(options) && !marches()) return drawSmoke(commands, look, seen, dt);
    // A failed march returns false and falls through to the flat storm below, which is also the
    // way for the plain look.
    if (rich(options) && drawMarched(commands, look, seen)) return;
    storm_->draw(commands, scene_.get(), sceneFormat_, stormDepth_, shroudTexture_, nullptr, look, seen);
}

bool Renderer3D::drawMarched(SDL_GPUCommandBuffer* commands, const render::HazeLook& look,
                             const ShroudHaze3D::View& seen) {
    static const int wanted = std::atoi(std::string(switchText("VYR_STORM_STEPS")).c_str());
    static const bool still = isSet("VYR_STORM_NO_JITTER");
    static bool logged = false;
    // Text that is no number becomes 0 and so leaves the choice to the size. Half of 2560x1440 has
    // 0.92 million pixels and gets 8 steps; half of 3840x2160 has 2.07 million and gets 6.
    storm_->dust.steps = wanted > 0 ? wanted : seen.depthSize[0] * seen.depthSize[1] <= 1.3e6f ? 8 : 6;
    storm_->dust.jitter = !still;
    const bool drawn =
        storm_->drawVolume(commands, scene_.get(), sceneFormat_, stormDepth_, shroudTexture_, look, seen);
    if (!std::exchange(logged, true))
        SDL_Log("3D: sandstorm %s (%d steps)", drawn ? "volumetric" : "volumetric failed - flat",
                storm_->dust.steps);
    return drawn;
}

// Draws a thin layer first and the puffs over it. The view comes by value because it is changed
// here.
void Renderer3D::drawSmoke(SDL_GPUCommandBuffer* commands, const render::HazeLook& look,
                           ShroudHaze3D::View seen, float dt) {
    static const bool noPuffs = isSet("VYR_STORM_PUFFS_OFF");
    static bool logged = false;
    seen.hazePlaneY = 0;
    seen.sun = sun_;
    seen.seconds = dt;
    seen.maskReset = softShroud_->jumped;
    SDL_GPUTexture* depth = stormDepth_;
    // Texture, depthSize and depthScale belong together and are switched as one.
    if (stormFullDepth_) {
        depth = stormFullDepth_;
        seen.depthSize = {static_cast<float>(targetWidth_), static_cast<float>(targetHeight_)};
        seen.depthScale = 1;
    }
    // Eased once, before both draws, which share the result.
    SDL_GPUTexture* eased = storm_->easeMask(commands, shroudTexture_, softShroud_->textureWidth(),
                                             softShroud_->textureHeight(), sceneFormat_, seen);

    // A copy, since drawPuffs() still needs the full look. The layer underneath keeps 45 percent
    // of mid[3] and has its own puffs turned off.
    render::HazeLook floor = look;
    floor.mid[3] *= 0.45f;
    for (render::Vec4& puff : floor.puff) puff[3] = 0;
    ShroudHaze3D::View under = seen;
    // Goes from 0 to 1 as abs(forward.y) goes from 0.45 to 0.85, so edgeWiden eases from 1.4 down
    // to 1 the steeper the camera looks down. At 0.65, s is 0.5 and edgeWiden 1.2.
    const float s = std::clamp((std::abs(seen.forward.y) - 0.45f) / 0.4f, 0.0f, 1.0f);
    under.smokeFalloff = 26;
    under.edgeWiden = 1.4f - 0.4f * s * s * (3 - 2 * s);
    storm_->draw(commands, scene_.get(), sceneFormat_, depth, shroudTexture_, eased, floor, under);
    if (noPuffs || timing_.leavesOut(FrameTiming::StormPuffs)) return;
    const bool drawn =
        storm_->drawPuffs(commands, scene_.get(), sceneFormat_, depth, shroudTexture_, eased, look, seen);
    if (!std::exchange(logged, true))
        SDL_Log("3D: sandstorm %s (%d puffs)", drawn ? "sand smoke" : "sand smoke failed - flat",
                storm_->puffCount);
}

} // namespace vyr::render3d
