// The designed ground: photographed materials, mixed as the map's cells have them and tinted to the colours
// of its own tiles, with stones and rocks on it. One serves the 3D view, another the baked ground of the 2D
// view.
//
// The materials come from an optional pack; without it there is no designed ground. Everything is made from
// the map alone, so the same map always looks the same. Main thread only.
//
// For each map: prepareGuide, Terrain::build, build. Each frame: update (as often as the owner likes),
// cullRocks, prepare, drawShadow, draw, submitted. The functions are grouped by the file that defines them.
#pragma once

#include "render3d/core/frame_light.h"
#include "render3d/core/gpu_objects.h"
#include "render3d/core/light_grid.h"
#include "render3d/core/shaders.h"
#include "render3d/terrain/photo_terrain.h"
#include "render3d/terrain/terrain.h"
#include "render3d/terrain/terrain_guide.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <vector>

namespace vyr::render3d {

class DesignedTerrain {
public:
    // Also the layers of the material textures.
    enum Material : std::uint8_t { Sand, Ridges, Rock, Cliff, Rough, Spice, Concrete, Crag };
    static constexpr std::size_t kMaterials = 8, kTinted = 7; // Crag has no tint of its own
    static constexpr std::size_t kRocks = 6;
    static constexpr int kTextureSize = 1024; // of the pack's pictures
    static constexpr int kTexelsPerCell = 8;  // of the splat textures, along each side

    struct RockInst { // as the GPU reads it
        Vec3 position;
        float yaw = 0;
        Vec3 scale;
        float layer = 0; // the mesh
        float sun = 1, groundY = 0, topY = 0, brightness = 1;

        bool operator==(const RockInst&) const = default;
    };
    static_assert(sizeof(RockInst) == 48);
    struct RockSet { // instances of each mesh in a buffer
        SDL_GPUBuffer* buffer = nullptr;
        std::array<std::uint32_t, kRocks> first{}, count{};
    };

    struct Frame {
        Mat4 viewProj;
        Vec3 eye;
        Vec3 sunDir;
        float ambient = 0.62f, diffuse = 0.55f;
        float shadowFloor = 0.42f; // what is left of the sun's light in shadow
        std::array<float, 3> fogColor{};
        float fogStart = 0, fogEnd = 0; // world pixels
        std::array<float, 2> mapSize{}; // world pixels
        bool shroudOn = false;
        bool bakedFor2D = false;
        SDL_GPUTexture* shroudTex = nullptr;
        SDL_GPUSampler* clampSampler = nullptr;
        Mat4 lightViewProj;
        SDL_GPUTexture* shadowTex = nullptr;
        SDL_GPUSampler* shadowSampler = nullptr;
        Float4 shadowParams{}; // on, texel size, -, bias
        const PointLights* lights = nullptr;
        SDL_GPUBuffer* lightGrid = nullptr;
        Vec3 detailSun;                     // of the level ground's fine detail; y 0: sunDir
        std::array<float, 2> reliefLight{}; // ambient and diffuse on broken rock; 0: as elsewhere
        bool reimagined = false;
        float time = 0; // seconds
        bool realistic = false;
        bool photoWanted = false;
        SDL_GPUTexture* ssaoTex = nullptr;
        SDL_GPUSampler* ssaoSampler = nullptr;
        int beyond = 0;         // 0 no land around the map, 1 the map with it, 2 the land itself
        float beyondMargin = 0; // world pixels
        SDL_GPUTexture* farTex = nullptr;
        SDL_GPUSampler* mirrorSampler = nullptr;
    };

    // What the shader of the look that follows the guide is told.
    struct FaithU {
        // Set by build:
        Float4 guide; // cliff height, texels per world pixel, baked, tone relief
        std::array<Float4, 5> level;
        Float4 cragTex, roughTex, shade, face, slab, seamLight, seamDark;
        // Set for each draw:
        Float4 detailSun, reliefLight;
        std::array<Float4, 4> reim;
        std::array<Float4, 9> photo;
    };
    static_assert(sizeof(FaithU) == 448);

    // ---------------------------------------------------------------- designed_assets.cpp

    static std::filesystem::path assetsDir(); // empty: not installed
    // Null, with the reason in the log, where it cannot be shown.
    static std::unique_ptr<DesignedTerrain> create(SDL_GPUDevice* device, SDL_GPUTextureFormat colourFormat,
                                                   SDL_GPUTextureFormat depthFormat,
                                                   SDL_GPUSampleCount samples, int anisotropy);
    explicit DesignedTerrain(SDL_GPUDevice* device); // without materials, for tests
    ~DesignedTerrain();
    bool ensureFaithPipeline();

    // ---------------------------------------------------------------- designed_terrain.cpp

    // Three numbers for each tile; empty without tiles.
    static std::vector<float> tileMeans(const render::TileAtlas* atlas);
    // The guide for Terrain::build, or null: then the ground follows the cells alone. `faithful` is set
    // before.
    const TerrainGuide* prepareGuide(const game::World& world, const render::TileAtlas* atlas,
                                     bool reimagined);
    // The terrain was built for the same world.
    void build(const game::World& world, const Terrain& terrain, const std::vector<float>& tileMeans);
    Rgb reimaginedSand(bool photo) const; // 0 to 1
    bool setGroundOcclusion(bool on);     // true when it changed; update follows it

    // Where the sun stands for each look.
    static constexpr Vec3 faithfulBakeSun() { return {-0.5674551f, 0.7431449f, 0.3545850f}; }
    static constexpr Vec3 reimaginedSun3D() { return {-0.6824373f, 0.5f, 0.5331785f}; }
    static constexpr Vec3 faithfulBakeShadowSun() { return {-0.6302227f, 0.6691306f, 0.3938065f}; }

    // ---------------------------------------------------------------- ground_splat.cpp

    // Follows the running game. `changed` is given the cells whose resource or concrete changed.
    void update(const game::World& world, std::vector<int>* changed);
    bool beginsAgain = false; // set before an update to a new game on the same map, which clears it
    void buildSpiceTex();     // before spiceTexels is uploaded
    static std::vector<std::uint8_t> dilateCells(const std::vector<std::uint8_t>& mask, int width, int height,
                                                 int radius);

    // ---------------------------------------------------------------- designed_drawing.cpp

    // A colour of the map's tiles as the reimagined ground has it.
    static Rgb paled(Rgb colour, bool realistic);
    void cullRocks(const Mat4& viewProj, const Mat4* lightViewProj);
    void prepare(SDL_GPUCommandBuffer* commands);
    void submitted(bool done); // what prepare recorded into; false: it was lost
    // These return the number of draw calls. No set: all rocks.
    int draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, SDL_GPUBuffer* vertices,
             SDL_GPUBuffer* indices, std::uint32_t indexCount, const Frame& frame, std::uint32_t firstIndex,
             const RockSet* rockSet);
    int drawShadow(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Mat4& matrix,
                   SDL_GPUTextureFormat depthFormat, const RockSet* rockSet, bool sunShadow);
    static float surroundFog2(const Frame& frame);
    bool ensurePhoto(); // whether there are close-up pictures

    bool baked2D = false; // set by the owner right after create
    bool faithful = false;

    // --- The pack: filled by create ------------------------------------------------------------------------
    // 1024 x 1024 pixels each, released once they are on the GPU.
    std::array<std::vector<std::uint32_t>, kMaterials> materialAlbedo, materialNormal;
    std::array<std::vector<std::uint32_t>, kRocks> rockAlbedo;
    std::vector<float> rockVertices;                                        // position, normal, uv
    std::array<std::uint32_t, kRocks> rockFirstVertex{}, rockVertexCount{}; // count 0: no such rock
    std::array<float, kRocks> rockHeight{};
    std::array<bool, kRocks> rockLongZ{}; // longer along z than along x
    std::array<Rgb, kMaterials> materialMean{};
    std::array<Rgb, kRocks> rockMean{};
    bool hasCrag = false;

    // --- The map: filled by build and update ---------------------------------------------------------------
    int mapWidth = 0, mapHeight = 0; // cells
    std::vector<std::uint8_t> cellMaterial, spiceAmount, cellOcclusion;
    std::vector<std::uint8_t> builtMaterial; // as build left cellMaterial
    std::vector<std::uint32_t> concreteBits;
    std::vector<std::uint8_t> guideReach;      // 1: near relief of the guide; empty without one
    std::vector<std::uint32_t> splatA, splatB; // 8 x 8 texels a cell; ground_splat.cpp tells the channels
    std::vector<std::uint32_t> spiceTexels;    // one for each cell
    std::vector<RockInst> rocks;               // by mesh
    std::array<std::uint32_t, kRocks> rockRangeFirst{}, rockRangeCount{};
    TerrainGuide guide;

    // Colours: in materialTint and materialLum w is the size of one repeat and the strength of the normals.
    std::array<Rgb, kTinted> lockColour{};
    std::array<Float4, kTinted> materialTint{}, materialLum{};
    std::array<Float4, kRocks> rockTint{};
    Float4 concreteLook0{}, concreteLook1{};
    FaithU faithLook{};

    // --- Waiting for the GPU: set by build and update, cleared by prepare, set again when it was in vain ---
    struct CellRect { // inclusive
        int x0 = 0, y0 = 0, x1 = -1, y1 = -1;

        bool empty() const { return x1 < x0; }
        void add(int x, int y);
    };
    std::vector<CellRect> splatDirty; // their rows
    bool spiceDirty = false, rocksDirty = false, guideDirty = false;
    bool uploaded = false; // the pack

    // --- On the GPU ----------------------------------------------------------------------------------------
    GpuTexture splatTexA, splatTexB, spiceTex, guideTex; // made by build
    std::array<int, 2> splatTexSize{}, guideTexSize{};
    GpuPipeline terrainPipe, rockPipe, faithPipe, rockDepthPipe, rockViewDepthPipe;
    bool faithUnavailable = false, rockDepthFailed = false;
    GpuSampler materialSampler, guideClampSampler, guideMirrorSampler;
    GpuTexture albedoArray, normalArray, rockArray;
    GpuBuffer rockVertexBuffer, rockInstanceBuffer;
    std::uint32_t rockInstanceCapacity = 0;
    LightGridBuffer emptyLightGrid;
    std::unique_ptr<PhotoTerrain> photoGround;
    bool photoTried = false;

    // The rocks in view, and those whose shadow may be.
    std::vector<RockInst> culledView, culledLight;
    StreamBuffer culledViewBuffer, culledLightBuffer;
    RockSet viewRocks, lightRocks;
    bool viewCulled = false, lightCulled = false, culledUploadPending = false;

private:
    struct RockPlacer;
    struct Copied { // by the last prepare
        bool pack = false, splat = false, spice = false, guide = false, rocks = false;
    };

    // designed_assets.cpp
    bool loadAssets(const std::filesystem::path& dir);
    bool loadRock(std::size_t rock, const std::filesystem::path& file,
                  const std::vector<std::uint8_t>& colours);
    bool init(SDL_GPUTextureFormat colour, SDL_GPUTextureFormat depth, SDL_GPUSampleCount samples);
    GpuPipeline scenePipeline(const SDL_GPUVertexInputState& input, ShaderId vertex, ShaderId fragment,
                              const char* name) const;

    // designed_drawing.cpp
    void uploadCulled(SDL_GPUCommandBuffer* commands);
    bool uploadPack(SDL_GPUCopyPass* pass);
    bool uploadRocks(SDL_GPUCopyPass* pass);
    void bindLightGrid(SDL_GPURenderPass* pass, const Frame& frame);
    FaithU faithUniforms(const Frame& frame, bool mirrored) const;
    void drawGround(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Frame& frame);
    SDL_GPUTextureSamplerBinding occlusionTexture(const Frame& frame) const;
    int drawRocks(SDL_GPURenderPass* pass, const RockSet& set) const;
    RockSet drawableRocks(const RockSet* set) const;

    // designed_terrain.cpp
    // RGBA, for sampling; more than one level: also a colour target, for making them. Failures are logged.
    GpuTexture newTexture(int width, int height, int levels = 1, int layers = 0) const;
    std::size_t cellIndex(int cx, int cy) const {
        return static_cast<std::size_t>(cy) * static_cast<std::size_t>(mapWidth) +
               static_cast<std::size_t>(cx);
    }
    void lockColours(const game::World& world, const std::vector<float>& tileMeans);
    void tintRocks(const Rgb& colour);
    void faithfulLook(const std::vector<float>& tileMeans);
    void findGuideReach();

    // ground_splat.cpp
    static std::uint8_t spiceAmountOf(std::uint32_t flags);
    static std::uint8_t occlusionOf(std::uint32_t flags);
    CellRect grown(CellRect rect, int by) const; // on the map
    void buildWholeSplat();
    void buildSplat(CellRect cells);

    // ground_rocks.cpp
    void placeStones(const Terrain& terrain);
    void placeRocks(const Terrain& terrain);
    void sortRocks();

    SDL_GPUDevice* device_;
    SDL_GPUTextureFormat colourFormat_{}, depthFormat_{};
    SDL_GPUSampleCount samples_ = SDL_GPU_SAMPLECOUNT_1;
    int anisotropy_ = 8;
    bool groundOcclusion_ = false, occlusionChanged_ = false;
    Copied copied_;
};

} // namespace vyr::render3d
