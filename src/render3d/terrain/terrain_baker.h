// The designed ground for the 2D view: painted once from straight above into large textures, and again where
// the map changes or when the light does. Where the view is nearer than those are sharp, small tiles are
// painted for what it shows. Main thread only.
//
// The functions are grouped by the file that defines them.
#pragma once

#include "render/battlefield/terrain_layer.h"
#include "render/drawing.h"
#include "render3d/terrain/designed_terrain.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

namespace vyr::render3d {

class TerrainBaker : public render::TerrainLayer {
public:
    struct Light {
        float azimuth = 0, elevation = 1; // as in render::SceneLight
        std::array<float, 3> sun{1, 1, 1}, ambient{1, 1, 1};
        float saturation = 1;

        bool operator==(const Light&) const = default;
    };

    // ---------------------------------------------------------------- terrain_baker.cpp

    // Null, with the reason in the log, where the tiles have to do.
    static std::unique_ptr<TerrainBaker> create(SDL_Renderer* renderer);
    static inline bool hasTime = false; // this run may take minutes: a graphics card is not needed
    ~TerrainBaker() override;
    // Once a frame, before the map is drawn. False: this map has no such ground.
    bool update(const game::World& world, const render::TileAtlas& atlas);

    Light light;           // set before update
    bool faithful = false; // likewise: follows the tiles' own outlines

    // ---------------------------------------------------------------- baker_tiles.cpp

    bool drawTerrain(SDL_Renderer* renderer, const render::Camera& camera, int w, int h) override;
    SDL_Texture* cellSource(int cellX, int cellY, SDL_FRect& source) const override;

    // How finely a map is painted: pixels of a cell.
    static int pixelsPerCell(int chunks);
    // Of the tiles for a near view; -1: the large textures are fine enough.
    static int detailLevel(float zoom, int pixelsPerCell);

private:
    struct Cells { // the end is not part of it
        int x0 = 0, y0 = 0, x1 = 0, y1 = 0;

        bool empty() const { return x1 <= x0 || y1 <= y0; }
        int count() const { return empty() ? 0 : (x1 - x0) * (y1 - y0); }
        Cells within(const Cells& other) const;
        void add(const Cells& other);
    };
    struct Surface { // a square of cells; what lies off the map stays unused
        Cells place;
        int cells = 0, pxPerCell = 0;
        std::vector<GpuTexture> textures{}; // each half as large as the one before
        std::vector<render::TexturePtr> views{};
        Cells dirty{};
    };
    struct Tile : Surface {
        std::uint64_t lastUsed = 0; // frame
        bool ready = false;
    };
    struct Job {
        Surface* surface;
        Cells cells;
    };
    struct Tuning { // from the environment, for tests and small graphics cards
        Tuning();
        int repeats = 0; // 0: no times are taken
        bool tiles = true, firstViewAtOnce = true, ramp = true, selfTest = false;
        std::size_t tileBytes = 160 * std::size_t{1048576}, pixelsPerFrame = 1048576;
    };
    struct SunView { // what throws its shadow on a place
        Mat4 matrix;
        float depth = 1, width = 1, height = 1; // world pixels
    };

    // terrain_baker.cpp
    explicit TerrainBaker(SDL_Renderer* renderer);
    bool init();
    void build(const game::World& world, const render::TileAtlas& atlas);
    bool makeChunks();
    bool makeTextures(Surface& surface, int levels);
    void applyLight();
    void noteChanges(const game::World& world);
    void repaintChanges();
    void paintAll();
    // False: nothing of it can be counted on. `what` is for the log of the test mode.
    bool paint(std::vector<Job> jobs, bool wait, const char* what);
    void markTestPlaces(Surface& surface) const;

    // baker_pass.cpp
    SunView sunView(const Cells& cells) const;
    bool record(SDL_GPUCommandBuffer* commands, std::vector<Job>& jobs);
    bool uploadGround(SDL_GPUCommandBuffer* commands, const std::vector<DesignedTerrain::RockInst>& rocks);
    void recordJob(SDL_GPUCommandBuffer* commands, const Job& job, const DesignedTerrain::RockSet* rocks);
    std::array<std::uint32_t, 2> indexRange(float north, float south) const; // first, count

    // baker_tiles.cpp
    int levelFor(float zoom) const;
    Cells visibleTiles(const render::Camera& camera, int w, int h) const;
    void updateTiles(const render::Camera& camera, int w, int h);
    void evictTiles(std::size_t to);
    const Tile* readyTile(int x, int y);
    std::map<std::uint64_t, Tile>::iterator dropTile(std::map<std::uint64_t, Tile>::iterator tile);

    const Tuning tuning_;
    SDL_Renderer* renderer_;
    SDL_GPUDevice* device_;
    std::unique_ptr<DesignedTerrain> designed_;
    Terrain terrain_;
    float peak_ = 0; // of the terrain

    // What is painted
    const game::World* world_ = nullptr; // only compared
    std::uint64_t groundKey_ = 0;
    const render::TileAtlas* atlas_ = nullptr;
    bool builtFaithful_ = false, ready_ = false;
    int triesLeft_ = 0;                // to paint the whole map
    std::uint64_t buildStarted_ = 0;   // ns
    int mapWidth_ = 0, mapHeight_ = 0; // cells
    Light painted_;
    PointLights lights_;
    Vec3 baseSun_, baseShadowSun_, sun_, shadowSun_, detailSun_;
    std::uint64_t polledAt_ = 0; // ns
    std::vector<int> changed_;

    int pxPerCell_ = 64, chunksX_ = 0, chunksY_ = 0;
    std::vector<Surface> chunks_;
    float zoom_ = 1; // drawn last

    // Tiles for near views, by place and level
    std::map<std::uint64_t, Tile> tiles_;
    std::size_t tileBytes_ = 0, mostTileBytes_ = 0, allowance_ = 0; // allowance_: pixels of a frame
    std::uint64_t frame_ = 0, levelSince_ = 0, tilesPaintedAt_ = 0, tilesPainted_ = 0, tilesEvicted_ = 0;
    int level_ = -1;
    bool tilesOff_ = false, firstView_ = false;
    SDL_GPUFence* pending_ = nullptr; // of the tiles painted last

    // On the GPU
    SDL_GPUTextureFormat depthFormat_{}, shadowFormat_{};
    SDL_GPUSampleCount samples_ = SDL_GPU_SAMPLECOUNT_1;
    int targetSize_ = 0;
    GpuTexture multisampled_, resolved_, depth_, shadowMap_, blank_;
    GpuSampler linear_, shadowSampler_;
    GpuPipeline depthPipe_;
    GpuBuffer vertices_, indices_, rocks_;
    std::uint32_t rockRoom_ = 0;
    bool groundChanged_ = true, blankUploaded_ = false;
};

} // namespace vyr::render3d
