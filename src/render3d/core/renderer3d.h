// The 3D look of the battlefield. One frame keeps the ground up to date, collects what stands on it, and
// draws it with the GPU into a picture of its own, which then goes into the window through the 2D renderer.
// Main thread only. Nothing here reports a failure: a frame leaves out what cannot be drawn, and
// gpuFailures() counts.
//
// The functions are grouped by the file that defines them.
#pragma once

#include "render/battlefield/storm.h"
#include "render/sprites/effect_anchors.h"
#include "render3d/core/air.h"
#include "render3d/core/frame_timing.h"
#include "render3d/core/gpu_objects.h"
#include "render3d/core/light_grid.h"
#include "render3d/core/scene3d.h"
#include "render3d/core/ssao.h"
#include "render3d/core/sun_glare.h"
#include "render3d/core/view3d.h"
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/life_sources.h"
#include "render3d/effects/wrecks.h"
#include "render3d/haze/shroud_haze3d.h"
#include "render3d/scenery/ground_clutter.h"
#include "render3d/terrain/designed_terrain.h"

#include <array>
#include <memory>
#include <unordered_map>
#include <vector>

namespace vyr::render {
class SoftShroud;
} // namespace vyr::render

namespace vyr::render3d {

class Renderer3D : public render::EffectAnchors {
public:
    struct Quality {
        int msaa = 4; // samples
        int anisotropy = 16;
        bool hdr = false;

        bool operator==(const Quality&) const = default;
    };

    // ---------------------------------------------------------------- renderer3d.cpp

    // Null, with the reason in the log, where the 3D look cannot be shown.
    static std::unique_ptr<Renderer3D> create(SDL_Renderer* renderer, render::SpriteCache& sprites,
                                              const formats::Templates& templates, const Quality& wanted);
    ~Renderer3D() override;
    void setAtlas(const render::TileAtlas& tiles); // again whenever it is rebuilt

    const Quality quality;
    View3D view;
    Scene3D scene;
    Wrecks wrecks;

    // ---------------------------------------------------------------- particles3d.cpp

    void forgetWorld(); // wrecks, scorch marks and smoke of a game that is over

    // ---------------------------------------------------------------- frame.cpp

    void render(const game::World& world, const CameraPose& pose, int width, int height, float dt,
                const Options3D& options);
    bool drawn() const { return view.camera.valid && view.built; }

    int drawCalls = 0; // of the last frame

    // ---------------------------------------------------------------- overlays3d.cpp

    // Health bars, group numbers and loads, flat over the finished picture.
    void drawOverlays(const game::World& world, const Options3D& options);
    // A rectangle of the map, laid on the ground.
    void fillGroundRect(const SDL_FRect& place, SDL_FColor fill, SDL_FColor line);

    // ---------------------------------------------------------------- anchors3d.cpp: asked of the models

    bool buildingAnchors(const game::World& world, int side, int index, std::string_view kind,
                         std::vector<render::EffectAnchor>& out) const override;
    bool unitAnchors(const game::World& world, int side, int index, std::string_view kind,
                     std::vector<render::EffectAnchor>& out) const override;
    bool buildingSurface(const game::World& world, int side, int index, float& x, float& y,
                         float& height) const override;
    int buildingGlowBlink(int type) const override;

private:
    struct Uploads; // the copies of one frame
    struct Pass {
        SDL_GPURenderPass* pass;
        SDL_GPUCommandBuffer* commands;
    };

    Renderer3D(SDL_Renderer* renderer, render::SpriteCache& sprites, const formats::Templates& templates,
               const Quality& wanted);

    struct IndexRange {
        std::uint32_t first = 0, count = 0;
    };
    struct GroundLook { // what the terrain was built for, whether or not its guide could be made
        bool designed = false, faithful = false, reimagined = false;

        bool operator==(const GroundLook&) const = default;
    };

    // renderer3d.cpp
    bool init();
    bool initPipelines();
    bool initShadows();
    void chooseFormats();
    bool ensureTargets(int width, int height);
    void releaseTargets();
    void buildTileArray();

    // frame.cpp
    void updateGround(const game::World& world, const Options3D& options, float dt, bool& snap);
    void updateCamera(const CameraPose& pose, int width, int height, float dt, bool snap,
                      const Options3D& options);
    bool submit(SDL_GPUCommandBuffer* commands, std::uint64_t start); // ns
    void syncShroud(const game::World& world, float dt, const Options3D& options);
    Mat4 fitLight(float& depthRange) const;
    ModelFrame modelFrame(const game::World& world, const Options3D& options, float dt);

    // air.cpp
    void updateLight(const Options3D& options);
    void updateAir(const game::World& world, float dt, const Options3D& options);

    // designed3d.cpp
    GroundLook wantedGround(const Options3D& options);
    // Only such ground has land around it, small things on it and ambient occlusion.
    bool richGround() const { return ground_.designed && view.terrain.reimagined; }
    bool ensureDesigned();
    const char* buildGround(const game::World& world); // returns its name
    DesignedTerrain::Frame groundFrame(const game::World& world, const Options3D& options) const;
    void drawDesigned(const Pass& pass, const game::World& world, const Options3D& options);

    // surround3d.cpp
    void updateSurround(const Options3D& options);
    bool seesSurround() const;

    // clutter3d.cpp
    void updateClutter(const game::World& world, const Options3D& options);
    void cullClutter(const game::World& world, SDL_GPUCommandBuffer* commands, bool shadows);

    // uploads.cpp
    void packCards();
    void upload(SDL_GPUCommandBuffer* commands);
    void uploadBuiltins(Uploads& uploads);
    void uploadTerrain(Uploads& uploads);
    bool uploadVertices(SDL_GPUCopyPass* pass);
    void uploadSurround(Uploads& uploads);

    // passes.cpp
    void shadowPass(SDL_GPUCommandBuffer* commands, const ModelFrame& models);
    void occlusionPass(SDL_GPUCommandBuffer* commands, ModelFrame& models, const Options3D& options);
    bool mainPass(SDL_GPUCommandBuffer* commands, const ModelFrame& models, const Options3D& options);
    bool viewDepthPass(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* depth, float scale,
                       const ModelFrame& models, const Options3D& options);
    IndexRange terrainRange() const;
    IndexRange surroundRange() const;
    bool seenFromNear() const;
    void drawRange(SDL_GPURenderPass* pass, IndexRange range);
    void drawTerrain(const Pass& pass, const Options3D& options);
    void drawCards(const Pass& pass, const Options3D& options);
    void bindLightGrid(const Pass& pass);

    // storm3d.cpp
    bool viewOnGround(render::ViewQuad& corners) const;
    bool stormInView() const;
    void prepareStorm(SDL_GPUCommandBuffer* commands, const ModelFrame& models, float dt,
                      const Options3D& options);
    void drawStorm(const game::World& world, SDL_GPUCommandBuffer* commands, float dt,
                   const Options3D& options);
    bool drawMarched(SDL_GPUCommandBuffer* commands, const render::HazeLook& look,
                     const ShroudHaze3D::View& seen);
    void drawSmoke(SDL_GPUCommandBuffer* commands, const render::HazeLook& look, ShroudHaze3D::View seen,
                   float dt);

    // particles3d.cpp
    bool wantsParticles(const Options3D& options);
    void updateWrecks(const game::World& world, float dt, const Options3D& options);
    void updateParticles(const game::World& world, float dt, const Options3D& options);
    void prepareParticles(const game::World& world, SDL_GPUCommandBuffer* commands, const Options3D& options);
    void pinUnits(const game::World& world);
    void halfParticlePass(SDL_GPUCommandBuffer* commands, const ModelFrame& models, const Options3D& options);

    // point_lights.cpp
    void buildPointLights(const Options3D& options, SDL_GPUCommandBuffer* commands, float dt, bool snap);

    // composition.cpp
    void compose(int width, int height, const Options3D& options);
    void drawRefraction(int width, int height, const Options3D& options, render::Hdr* composer);

    SDL_Renderer* renderer_;
    SDL_GPUDevice* device_;
    render::SpriteCache& sprites_;
    std::unique_ptr<render::SoftShroud> softShroud_;

    // Formats and pipelines
    SDL_GPUTextureFormat sceneFormat_ = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM,
                         depthFormat_ = SDL_GPU_TEXTUREFORMAT_D32_FLOAT,
                         shadowFormat_ = SDL_GPU_TEXTUREFORMAT_D32_FLOAT;
    SDL_GPUSampleCount samples_ = SDL_GPU_SAMPLECOUNT_1;
    GpuPipeline terrainPipe_, terrainDepthPipe_, terrainViewDepthPipe_;
    std::array<GpuPipeline, Card::kPipes> cardPipes_;
    GpuSampler linear_, trilinear_, nearest_, mirror_, trackSampler_, shadowSampler_;

    // Targets
    GpuTexture scene_, multisampled_, depth_;
    render::TexturePtr sceneView_; // the 2D renderer's view of it
    int targetWidth_ = 0, targetHeight_ = 0;
    int frameWidth_ = 0, frameHeight_ = 0; // the part that this frame fills

    // Pictures
    GpuTexture white_, clear_, ring_, disc_, tracks_;
    bool builtinsUploaded_ = false;
    const render::TileAtlas* atlas_ = nullptr;
    bool tilesChanged_ = false;
    GpuTexture tiles_;   // a layer for each tile
    GpuTexture tileMap_; // a texel for each cell
    std::vector<float> tileOfCell_;
    bool tileMapChanged_ = false;

    // Ground
    const game::World* terrainWorld_ = nullptr; // only compared
    std::uint64_t groundKey_ = 0;
    GroundLook ground_;
    const render::TileAtlas* groundAtlas_ = nullptr; // only compared
    std::unique_ptr<DesignedTerrain> designed_;      // null: not wanted yet, or it cannot be shown
    bool designedFailed_ = false;
    bool groundOcclusion_ = false; // the ground is darker around buildings
    bool terrainChanged_ = false;
    int terrainRevision_ = 0;          // counts what was uploaded
    std::uint64_t spiceCheckedAt_ = 0; // ns
    GpuBuffer terrainVertices_;
    StreamBuffer terrainIndices_;
    int uploadedGround_ = -1, uploadedIndices_ = -1; // generation and version
    std::size_t indexCount_ = 0;

    // Land around the map
    int surroundOf_ = -1; // generation of its terrain
    bool surroundBuilt_ = false, surroundMoved_ = false, surroundSeen_ = false;
    GpuBuffer surroundVertices_, surroundIndices_;
    GpuTexture surroundFar_;

    // Small things on the ground
    std::unique_ptr<GroundClutter> clutter_; // null: none are shown
    bool clutterFailed_ = false, clutterShown_ = false;
    int clutterOf_ = -1, clutterLevel_ = 0, clutterBeyondOf_ = -1; // what they were placed for
    std::uint64_t clutterSpiceAt_ = 0;

    // Smoke, fire and dust
    std::unique_ptr<CinematicFx> particles_; // null: not needed yet
    bool particlesFailed_ = false, particlesOn_ = false;
    CinematicFx::Frame particleFrame_;
    LifeSources lifeSources_; // on buildings
    std::vector<CinematicFx::Light> particleLights_;

    // Cards
    std::vector<const Card*> cards_; // of this frame, as they are drawn
    GpuBuffer cardBuffer_, cardIndices_;
    GpuTransfer cardTransfer_;
    std::uint32_t cardRoom_ = 0, cardsIndexed_ = 0;

    // Light
    PointLights lights_;
    Vec3 sun_ = Terrain::sunDirection();
    Air air_;
    double driftClock_ = 0; // seconds
    FrameTiming timing_;
    GpuTexture shadowMap_;
    Mat4 lightVP_ = Mat4::identity();
    Float4 shadow_{}; // on, texel size, -, bias
    Ssao ssao_;
    SunGlare glare_;
    SDL_GPUTextureSamplerBinding occlusion_{}; // of this frame
    bool occlusionDepthDrawn_ = false;         // likewise
    SDL_GPUTexture* shroudTexture_ = nullptr;
    std::vector<GridLight> gridLights_;
    LightGrid grid_;
    LightGridBuffer gridBuffer_;
    std::unordered_map<std::uint32_t, float> lampWeights_; // how far each has faded in

    // Sandstorm over unexplored ground
    std::unique_ptr<ShroudHaze3D> storm_;  // null: not needed yet
    double stormClock_ = -1;               // seconds; below 0: not started
    SDL_GPUTexture* stormDepth_ = nullptr; // null: no storm in this frame
    SDL_GPUTexture* stormFullDepth_ = nullptr;
    render::StormLightning lightning_;
    render::StormGusts gusts_;
};

} // namespace vyr::render3d
