// The designed ground, as the frame sees it: made when it is first wanted, and drawn in place of the map's
// tiles.
#include "game/world/world.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>

namespace vyr::render3d {

// What the terrain is built for.
Renderer3D::GroundLook Renderer3D::wantedGround(const Options3D& options) {
    GroundLook look;
    // Each look needs the one before it: `reimagined` without `faithful` gives the plain designed
    // ground. `ensureDesigned` comes last in the condition, so nothing is created unless the
    // option is on and there is an atlas.
    look.designed = options.designed && atlas_ && ensureDesigned();
    look.faithful = look.designed && options.faithful;
    look.reimagined = look.faithful && options.reimagined;
    return look;
}

bool Renderer3D::ensureDesigned() {
    // Tried once; a failure is remembered, so later frames do not repeat the attempt.
    if (!designed_ && !designedFailed_) {
        designed_ =
            DesignedTerrain::create(device_, sceneFormat_, depthFormat_, samples_, quality.anisotropy);
        designedFailed_ = !designed_;
    }
    return designed_ != nullptr;
}

namespace {

// Raises ground far from all that has been seen: a test, as nothing of it may show.
void raiseHidden(Terrain& terrain, const View3D& view) {
    for (int row = 0; row < terrain.vertsY; ++row)
        for (int column = 0; column < terrain.vertsX; ++column) {
            // A vertex is raised only if the 5 by 5 cells around its own are all hidden, with
            // cells past the edge clamped to it. Column 10 at 4 vertices per cell belongs to cell
            // 2, so cells 0 to 4 are asked.
            bool hidden = true;
            for (int i = 0; i < 25 && hidden; ++i)
                hidden = view.cellHidden(
                    std::clamp(column / terrain.vertsPerCell + i % 5 - 2, 0, terrain.mapWidth - 1),
                    std::clamp(row / terrain.vertsPerCell + i / 5 - 2, 0, terrain.mapHeight - 1));
            if (!hidden) continue;
            const auto v = static_cast<std::size_t>(row * terrain.vertsX + column);
            // The three copies of a height have to move together, or the mesh and the height
            // queries would disagree.
            for (float* height : {&terrain.heights[v], &terrain.baseHeights[v], &terrain.vertices[v].pos.y})
                *height += 60;
        }
    terrain.topHeight += 60;
    SDL_Log("VYR_LEAK_HIDDEN_BUMP: hidden ground raised");
}

} // namespace

const char* Renderer3D::buildGround(const game::World& world) {
    Terrain& terrain = view.terrain;
    // The order matters: the guide is prepared first because the terrain is shaped with it, and
    // the designed ground is built last because it reads the finished terrain. `ground_` must be
    // set before, and where it says designed, `designed_` must exist.
    const std::vector<float> means = DesignedTerrain::tileMeans(atlas_);
    const TerrainGuide* guide = nullptr;
    if (ground_.designed) {
        designed_->faithful = ground_.faithful;
        guide = designed_->prepareGuide(world, atlas_, ground_.reimagined);
    }
    // Without a guide the terrain is not reimagined, whatever was asked, and it takes the ordinary
    // sun. Both are set before `build`, which may read them.
    terrain.reimagined = guide && ground_.reimagined;
    terrain.sun = !guide               ? Terrain::sunDirection()
                  : terrain.reimagined ? DesignedTerrain::reimaginedSun3D()
                                       : DesignedTerrain::faithfulBakeSun();
    terrain.build(world, means, ground_.designed, guide);
    if (isOne("VYR_LEAK_HIDDEN_BUMP")) raiseHidden(terrain, view);
    if (ground_.designed) designed_->build(world, terrain, means);
    return !ground_.designed ? "original tiles" : guide ? "designed, faithful" : "designed";
}

DesignedTerrain::Frame Renderer3D::groundFrame(const game::World& world, const Options3D& options) const {
    static const bool photoOff = isSet("VYR_PHOTO_OFF");
    const Camera3D& camera = view.camera;
    DesignedTerrain::Frame frame;
    frame.viewProj = camera.viewProj;
    frame.eye = camera.eye;
    frame.sunDir = sun_;
    // Shadows stay darker while the first shadow parameter is above 0; otherwise the floor is
    // 0.42.
    frame.shadowFloor = shadow_[0] > 0 ? 0.12f : 0.42f;
    frame.fogColor = air_.fogColor;
    frame.fogStart = air_.fogStart;
    frame.fogEnd = air_.fogEnd;
    // World pixels, 32 to a cell: 64 cells make 2048.
    frame.mapSize = {32 * static_cast<float>(view.terrain.mapWidth),
                     32 * static_cast<float>(view.terrain.mapHeight)};
    frame.shroudOn = options.shroudOn;
    frame.shroudTex = shroudTexture_;
    frame.clampSampler = linear_.get();
    frame.lightViewProj = lightVP_;
    frame.shadowTex = shadowMap_.get();
    frame.shadowSampler = shadowSampler_.get();
    frame.shadowParams = shadow_;
    // A pointer to the renderer's own list, so the frame must not outlive it or be kept while the
    // lights change.
    frame.lights = &lights_;
    frame.lightGrid = gridBuffer_.buffer();
    frame.reimagined = view.terrain.reimagined;
    // Twenty ticks count as one second, so 30 ticks give 1.5.
    frame.time = static_cast<float>(world.ticks) / 20;
    frame.realistic = groundOcclusion_;
    // `ensurePhoto` stands last so that the photo material is asked for only when all other
    // conditions hold.
    frame.photoWanted = frame.reimagined && options.photoGround && !photoOff &&
                        !timing_.leavesOut(FrameTiming::Photo) && designed_->ensurePhoto();
    frame.ssaoTex = occlusion_.texture;
    frame.ssaoSampler = occlusion_.sampler;
    frame.beyond = surroundSeen_ ? 1 : 0;
    frame.mirrorSampler = mirror_.get();
    return frame;
}

void Renderer3D::drawDesigned(const Pass& pass, const game::World& world, const Options3D& options) {
    DesignedTerrain::Frame frame = groundFrame(world, options);
    const IndexRange range = terrainRange();
    // The map itself, with 1 in `beyond` if land outside it is in view and 0 if not. The list of
    // visible rocks is passed only after they have been culled for this view.
    drawCalls +=
        designed_->draw(pass.pass, pass.commands, terrainVertices_.get(), terrainIndices_.get(), range.count,
                        frame, range.first, designed_->viewCulled ? &designed_->viewRocks : nullptr);
    if (!surroundSeen_) return;
    // The same frame serves the land outside the map; 2 marks that second pass, which has its own
    // margin, texture, buffers and range, and no rocks.
    frame.beyond = 2;
    frame.beyondMargin = Surround::kMargin;
    frame.farTex = surroundFar_.get();
    const IndexRange land = surroundRange();
    drawCalls += designed_->draw(pass.pass, pass.commands, surroundVertices_.get(), surroundIndices_.get(),
                                 land.count, frame, land.first, nullptr);
}

} // namespace vyr::render3d
