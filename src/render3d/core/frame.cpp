/*
 * Draws one frame of the 3D view and holds the steps that prepare it. The render method first
 * brings ground, camera, light and scene up to date on the CPU, then records all passes into one
 * command buffer, submits it and composes the result. The steps hand results on through members
 * such as the shroud texture, the light matrix and the change flags, so their order matters. A new
 * ground also asks the camera to snap, which is why the ground comes before the camera.
 */
#include "game/world/world.h"
#include "render/battlefield/scene_light.h"
#include "render/battlefield/soft_shroud.h"
#include "render/frame_probe.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/core/gpu.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace vyr::render3d {

using render::FrameProbe;

void Renderer3D::render(const game::World& world, const CameraPose& pose, int width, int height, float dt,
                        const Options3D& options) {
    const std::uint64_t start = SDL_GetTicksNS();
    drawCalls = 0;
    // Room for the largest scale that is to come: a change of scale within it makes no new targets.
    const float most = std::clamp(std::max(options.renderScale, options.targetScale), 0.25f, 1.0f),
                scale = std::clamp(options.renderScale, 0.25f, most);
    // Rounds to whole pixels and keeps at least one; from 0.999 up the size stays exact.
    const auto scaled = [](int size, float by) {
        return by < 0.999f ? std::max(static_cast<int>(std::lround(static_cast<float>(size) * by)), 1) : size;
    };
    if (!ensureTargets(scaled(width, most), scaled(height, most))) return;
    // The frame may fill only part of the targets: at 1920x1080 with a render scale of 0.5 and a
    // target scale of 0.75, targets of 1440x810 are asked for and 960x540 of them is drawn.
    frameWidth_ = std::min(scaled(width, scale), targetWidth_);
    frameHeight_ = std::min(scaled(height, scale), targetHeight_);
    // Filtering helps only when the picture is stretched; at one to one it could only blur.
    SDL_SetTextureScaleMode(sceneView_.get(), frameWidth_ != width || frameHeight_ != height
                                                  ? SDL_SCALEMODE_LINEAR
                                                  : SDL_SCALEMODE_NEAREST);
    timing_.nextFrame();
    view.world = &world;
    view.shroudShown = options.shroudOn;
    view.viewerSide = options.viewerSide;
    view.infantryScale = options.infantryScale;

    // Passed by reference: updateGround sets it when the ground is new, and the camera and the
    // point lights then snap as well.
    bool snap = options.snapCamera;
    updateGround(world, options, dt, snap);
    updateSurround(options);
    updateClutter(world, options);
    updateCamera(pose, width, height, dt, snap, options);
    updateLight(options);
    updateAir(world, dt, options);
    // Cleared before the first step that may ask for textures; what is set from here on decides
    // below whether the 2D renderer's work is submitted early.
    scene.cards.texturesAdded = false;
    particlesOn_ = wantsParticles(options);
    scene.particles3d = particlesOn_;
    scene.designedGround = ground_.designed;
    {
        const FrameProbe::Scope scope("3dCollect");
        scene.sun = sun_;
        scene.modelShade = groundOcclusion_ ? air_.grade[0] : 1;
        scene.collect(world, options, *softShroud_, dt,
                      {white_.get(), ring_.get(), disc_.get(), tracks_.get()});
    }
    updateWrecks(world, dt, options);
    updateParticles(world, dt, options);
    syncShroud(world, dt, options);
    // Asked for ahead of the check below, because buildTileArray runs after it.
    if (tilesChanged_ && atlas_) scene.cards.textureOf(atlas_->texture.get());
    // Pictures that the 2D renderer has yet to send must be there before they are read.
    if (scene.cards.texturesAdded) submitRendererWork(renderer_);
    packCards();
    if (tilesChanged_) buildTileArray();

    SDL_GPUCommandBuffer* commands = gpuAcquire(device_, "3D frame");
    if (!commands) return;
    upload(commands);
    surroundSeen_ = seesSurround();
    const bool shadows = options.shadows && terrainVertices_ && terrainIndices_;
    float depthRange = 1;
    lightVP_ = shadows ? fitLight(depthRange) : Mat4::identity();
    // The second number is one texel of the 4096 steps that fitLight counts in. The last turns
    // world depth into shadow depth and is 0 without shadows.
    shadow_ = {shadows ? 1.0f : 0, 1 / 4096.0f, 0.12f, shadows ? 1 / depthRange : 0};
    prepareParticles(world, commands, options);
    buildPointLights(options, commands, dt, snap);
    if (ground_.designed) {
        designed_->cullRocks(view.camera.viewProj, shadows ? &lightVP_ : nullptr);
        designed_->prepare(commands);
    }
    cullClutter(world, commands, shadows);
    // Copies the light matrix, the shadow numbers and the shroud texture, so it has to come after
    // the steps that set them.
    ModelFrame models = modelFrame(world, options, dt);
    if (view.models()) {
        const FrameProbe::Scope scope("3dModelPrep");
        view.hook->prepare(device_, commands, models);
    }
    if (scene.wildlife) scene.wildlife->prepare(commands);
    if (shadows) shadowPass(commands, models);
    occlusionPass(commands, models, options);
    prepareStorm(commands, models, dt, options);
    // If the main pass fails, the passes that build on it are left out, but the command buffer is
    // still submitted, as SDL wants for one that was acquired.
    if (mainPass(commands, models, options)) {
        halfParticlePass(commands, models, options);
        drawStorm(world, commands, dt, options);
    }
    const bool submitted = submit(commands, start);
    if (ground_.designed) designed_->submitted(submitted);
    const FrameProbe::Scope scope("3dPost");
    compose(width, height, options);
}

bool Renderer3D::submit(SDL_GPUCommandBuffer* commands, std::uint64_t start) {
    // Timing does its own waiting, so the fence switch below has no effect while it is on.
    if (timing_.on()) return timing_.submit(device_, commands, start);
    const FrameProbe::Scope scope("3dSubmit");
    if (!gpuSync3dFence()) return gpuSubmit(commands, "3D frame");
    SDL_GPUFence* fence = gpuSubmitWithFence(commands, "3D frame (fenced)");
    if (!fence) return false;
    gpuBreadcrumb("SDL_WaitForGPUFences (3D frame)");
    SDL_WaitForGPUFences(device_, true, &fence, 1);
    SDL_ReleaseGPUFence(device_, fence);
    return true;
}

// --- Ground and camera -------------------------------------------------------------------------------------

void Renderer3D::updateGround(const game::World& world, const Options3D& options, float dt, bool& snap) {
    // Spice is compared with the terrain at most every 0.4 seconds instead of each frame.
    constexpr std::uint64_t kSpiceEvery = 400'000'000; // ns
    Terrain& terrain = view.terrain;
    const GroundLook wanted = wantedGround(options);
    groundOcclusion_ = wanted.reimagined && options.naturalGrade;
    const bool occlusionChanged = wanted.designed && designed_->setGroundOcclusion(groundOcclusion_);
    // Only the designed ground depends on the atlas; for the others a new atlas does not force a
    // rebuild.
    const bool sameLook = view.built && ground_ == wanted && (!wanted.designed || groundAtlas_ == atlas_);
    // Another world on the same ground, such as a restarted map, keeps the built terrain and only
    // resets it. The tile map stays too, and the loop at the end corrects the cells that differ.
    if (sameLook && terrainWorld_ != &world && groundKey(world) == groundKey_) {
        terrainWorld_ = &world;
        terrain.beginAgain(world);
        if (wanted.designed) {
            designed_->beginsAgain = true;
            designed_->update(world, nullptr);
        }
        terrainChanged_ = snap = true;
    } else if (!sameLook || terrainWorld_ != &world) {
        const std::uint64_t start = SDL_GetTicksNS();
        terrainWorld_ = &world;
        ground_ = wanted;
        groundAtlas_ = atlas_;
        groundKey_ = groundKey(world);
        const char* name = buildGround(world);
        SDL_Log("3D: terrain (%s) %dx%d vertices, %zu triangles in %.0f ms", name, terrain.vertsX,
                terrain.vertsY, terrain.indices.size() / 3,
                static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
        view.built = terrainChanged_ = true;
        // No cell is drawn with tile -1, so the loop below finds a difference even where the tile
        // is 0 and has the new map filled.
        tileOfCell_.assign(world.cells.size(), -1);
        tileMap_ = makeTexture(device_, SDL_GPU_TEXTUREFORMAT_R32_FLOAT, world.width, world.height,
                               SDL_GPU_TEXTUREUSAGE_SAMPLER);
        snap = true;
    } else if (const std::uint64_t now = SDL_GetTicksNS(); now - spiceCheckedAt_ > kSpiceEvery) {
        spiceCheckedAt_ = now;
        // Added to the flag rather than assigned, so that a change still waiting is not lost.
        terrainChanged_ |= terrain.refreshSpice(world);
        if (wanted.designed) designed_->update(world, nullptr);
        // Both are forgotten on purpose: with the key left in place, the next frame would take the
        // branch that reuses the terrain instead of building it.
        if (!terrain.fits(world)) { // the next frame builds it anew
            terrainWorld_ = nullptr;
            groundKey_ = 0;
        }
    } else if (occlusionChanged) {
        designed_->update(world, nullptr);
    }
    // Refining waits for a frame in which nothing else has changed the terrain; the order of the
    // conditions sees to that.
    if (terrain.updateFoundations(world, dt) || (!terrainChanged_ && terrain.refine()))
        terrainChanged_ = true;

    const int count = atlas_ ? atlas_->count : 0;
    for (std::size_t i = 0; i < tileOfCell_.size(); ++i) {
        const game::Cell& cell = world.cells[i];
        // Tiles beyond the atlas fall back to tile 0, and without an atlas all of them do.
        const float tile = cell.tile < count ? cell.tile : 0;
        if (tileOfCell_[i] == tile) continue;
        tileOfCell_[i] = tile;
        tileMapChanged_ = true;
    }
}

void Renderer3D::updateCamera(const CameraPose& pose, int width, int height, float dt, bool snap,
                              const Options3D& options) {
    static const std::string_view forced = switchText("VYR_CAMERA_GROUND");
    float ground = 0; // around the focus, so that a single hill does not lift the view
    if (!forced.empty()) {
        ground = std::strtof(forced.data(), nullptr);
    } else {
        // Samples a grid of five by five points, 64 apart, reaching 128 to each side; i = 7 is the
        // point straight at the focus in x and 64 before it in y. Hidden points add nothing but
        // still count in the 25: ten visible ones at height 50 give 20.
        for (int i = 0; i < 25; ++i) {
            const float x = pose.x + 64 * static_cast<float>(i % 5 - 2),
                        y = pose.y + 64 * static_cast<float>(i / 5 - 2);
            if (!view.pointHidden(x, y)) ground += view.terrain.height(x, y) / 25; // else it would tell
        }
    }
    CameraPose limited = pose;
    view.constrainPose(limited.yaw, limited.tilt);
    Camera3D& camera = view.camera;
    camera.width = width;
    camera.height = height;
    camera.offsetX = options.shakeX;
    camera.offsetY = options.shakeY;
    camera.update(limited, ground, dt, snap);
}

// --- Shroud and shadows ------------------------------------------------------------------------------------

void Renderer3D::syncShroud(const game::World& world, float dt, const Options3D& options) {
    shroudTexture_ = nullptr;
    if (options.shroudOn) {
        const FrameProbe::Scope scope("3dShroud");
        softShroud_->pendingSeconds += dt;
        softShroud_->animate = options.shroudFade;
        // Only a jump that begins in this sync asks for an early submission, not one already noted
        // before.
        const bool before = softShroud_->jumped;
        softShroud_->sync(world);
        // The storm snaps to what it is given in this frame, so that must not be the shroud of long ago.
        scene.cards.texturesAdded |= softShroud_->jumped && !before;
        shroudTexture_ = scene.cards.textureOf(softShroud_->texture.get());
    }
    // Passes always get a texture to bind, also with the shroud off or its picture not available.
    if (!shroudTexture_) shroudTexture_ = clear_.get();
}

// The part of the world that the camera sees, from the ground to above its highest point, as the sun sees it.
// Its size and place move in steps, counted from a point that the camera does not move, so that the shadows'
// edges do not crawl.
Mat4 Renderer3D::fitLight(float& depthRange) const {
    const Camera3D& camera = view.camera;
    const float margin = view.surround.empty() ? 64 : Surround::kMargin;
    const float mapWidth = 32 * static_cast<float>(view.terrain.mapWidth),
                mapHeight = 32 * static_cast<float>(view.terrain.mapHeight);
    const float ceiling = std::max(view.terrain.topHeight, view.surround.topHeight) + 64;
    // Each corner of the screen gives two points, one on the ground and one at the ceiling.
    std::array<Vec3, 8> slab;
    for (std::size_t i = 0; i < 4; ++i) {
        Vec3 origin, way;
        camera.ray(i % 2 ? static_cast<float>(camera.width) : 0,
                   i / 2 ? static_cast<float>(camera.height) : 0, origin, way);
        const auto at = [&](float height) {
            // From height 500 with a slope of -0.5 the ground is met at 1000. A ray that is level
            // or rises never meets it and goes 20000 far; a plane above the eye gives 0 instead of
            // a point behind it.
            const float t = way.y < -0.001f ? std::max((origin.y - height) / -way.y, 0.0f) : 20000;
            const Vec3 p = origin + way * t;
            // Held to the map and its margin, or a view towards the horizon would stretch the
            // shadow map over empty land.
            return Vec3{std::clamp(p.x, -margin, mapWidth + margin), height,
                        std::clamp(p.z, -margin, mapHeight + margin)};
        };
        slab[2 * i] = at(0);
        slab[2 * i + 1] = at(ceiling);
    }
    constexpr float kAway = 16384; // farther than any map is wide
    // Placed from the world's origin and not from the camera, so that the texel grid below stays
    // fixed to the ground while the camera moves. The sun must not stand exactly overhead, where
    // the cross product has no direction.
    const Vec3 eye = sun_ * kAway, forward = sun_ * -1,
               side = formats::normalised(formats::cross(forward, {0, 1, 0})),
               up = formats::cross(side, forward);
    const Mat4 look{{side.x, up.x, -forward.x, 0, side.y, up.y, -forward.y, 0, side.z, up.z, -forward.z, 0,
                     -formats::dot(side, eye), -formats::dot(up, eye), formats::dot(forward, eye), 1}};
    constexpr float kMost = std::numeric_limits<float>::max();
    float left = kMost, right = -kMost, bottom = kMost, top = -kMost, nearest = kMost, farthest = -kMost;
    for (const Vec3& p : slab) {
        const Vec3 seen = formats::transformPoint(look, p);
        left = std::min(left, seen.x);
        right = std::max(right, seen.x);
        bottom = std::min(bottom, seen.y);
        top = std::max(top, seen.y);
    }
    // Depth is taken over the whole map rather than the visible part, so that the range, and with
    // it the depth scale in the shadow numbers, does not change as the camera moves.
    for (const float x : {-margin, mapWidth + margin})
        for (const float y : {-16.0f, ceiling + 64})
            for (const float z : {-margin, mapHeight + margin}) {
                const float depth = formats::dot(Vec3{x, y, z} - eye, forward);
                nearest = std::min(nearest, depth);
                farthest = std::max(farthest, depth);
            }
    depthRange = std::max(farthest - nearest, 1.0f);
    // Sizes grow in steps of 64 with 48 to spare: an extent of 1000 becomes 1088. Small camera
    // moves therefore mostly keep the texel size.
    const auto stepped = [](float extent) { return std::ceil((extent + 48) / 64) * 64; };
    const float w = stepped(right - left), h = stepped(top - bottom), texelX = w / 4096, texelY = h / 4096;
    // Half of the spare room goes to this side, then the edge moves down to a whole texel; what
    // remains covers the other side.
    left = std::floor((left - 24) / texelX) * texelX;
    bottom = std::floor((bottom - 24) / texelY) * texelY;
    const float near = std::max(nearest - 1, 1.0f), depth = farthest + 1 - near;
    // Maps the box to -1 to 1 across and 0 to 1 in depth, nearest first: a point at the near
    // distance gives 0, one at the farthest plus 1 gives 1.
    const Mat4 projection{{2 / w, 0, 0, 0, 0, 2 / h, 0, 0, 0, 0, -1 / depth, 0, -(2 * left + w) / w,
                           -(2 * bottom + h) / h, -near / depth, 1}};
    return projection * look;
}

// The result points to the world, the lights and the ghosts instead of copying them, so it is good
// for this frame only.
ModelFrame Renderer3D::modelFrame(const game::World& world, const Options3D& options, float dt) {
    ModelFrame frame;
    frame.world = &world;
    frame.view = &view;
    frame.viewProj = view.camera.viewProj;
    frame.eye = view.camera.eye;
    frame.sun = sun_;
    frame.fogColor = air_.fogColor;
    frame.fogStart = air_.fogStart;
    frame.fogEnd = air_.fogEnd;
    frame.shroud = {shroudTexture_, linear_.get()};
    frame.colorFormat = sceneFormat_;
    frame.depthFormat = depthFormat_;
    frame.shadowFormat = shadowFormat_;
    frame.samples = samples_;
    frame.anisotropy = quality.anisotropy;
    frame.lightVP = lightVP_;
    frame.shadowMap = {shadowMap_.get(), shadowSampler_.get()};
    frame.shadow = shadow_;
    frame.lights = &lights_;
    frame.lightGrid = gridBuffer_.buffer();
    frame.ghosts = &scene.ghosts.ghosts;
    frame.night = options.sceneLight && !options.sceneLight->neutral ? options.sceneLight->night : 0;
    // Game time at twenty ticks a second, so 50 ticks are 2.5; it stands still when the ticks do,
    // while dt is the frame's own time.
    frame.seconds = world.ticks / 20.0;
    frame.dt = dt;
    return frame;
}

} // namespace vyr::render3d
