// Small things on the ground: stones, dry plants and scrap from an optional pack, and clumps of the resource,
// which need none. Everything lies where the map's own cells put it, the same on every machine; nothing in
// the game knows of it. The functions are grouped by the file that defines them.
#pragma once

#include "render3d/core/gpu_objects.h"
#include "render3d/core/model_hook.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace vyr::render3d {

class Surround;
class Terrain;

class GroundClutter {
public:
    enum class Class : std::uint8_t { Pebble, Gravel, Slab, Tuft, Boulder, Rubble, Shrub, Deadwood, Scrap };
    enum class LayerKind : std::uint8_t { Default, Wood, Plant, Metal, Spice };
    static constexpr std::size_t kClasses = 9, kLayers = 12, kMostTypes = 48;

    struct Type {
        std::string name;
        int layer = 0;
        Class pieceClass = Class::Pebble;
        float heightRatio = 0.3f; // of its scale
        // Of the full mesh and the simpler one.
        std::array<std::uint32_t, 2> firstIndex{}, indexCount{};
    };
    struct Vertex {
        Vec3 pos, nrm;
        std::array<float, 2> uv{};
    };
    static_assert(sizeof(Vertex) == 32);
    struct Inst { // as the GPU reads it
        Vec3 pos;
        float yaw = 0;
        Vec3 scale;
        float layer = 0;
        float sun = 1, height = 0, dust = 0, brightness = 1;
        float slopeX = 0, slopeZ = 0, hue = 0;
        float sink = 0; // of clumps

        bool operator==(const Inst&) const = default;
    };
    static_assert(sizeof(Inst) == 64);
    struct Meta {
        int cell = 0;
        std::uint8_t type = 0;
        Class pieceClass = Class::Pebble;
        float sink = 0;
        float radius = 0;
    };
    struct Bounds {
        Vec3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};

        void add(Vec3 point, float around, float above);
    };
    struct Chunk { // pieces that lie together
        std::uint32_t first = 0, count = 0;
        Bounds bounds{};
    };
    struct SpiceChunk {
        std::vector<Inst> pieces{};
        std::vector<std::uint8_t> types{};
        Bounds bounds{};
        bool stale = false;
    };

    // ---------------------------------------------------------------- clutter_pack.cpp

    GroundClutter();
    // Of the installed pack; empty when there is none.
    static std::string packDir();
    // An empty folder, or one that cannot be read, gives the resource's clumps alone.
    bool load(const std::string& folder);

    // ---------------------------------------------------------------- clutter_placement.cpp

    // The colours of the map's own ground, 0 to 1, set the pieces'.
    void build(const game::World& world, const Terrain& terrain, Vec3 sand, Vec3 rock, float wantedDensity);

    // ---------------------------------------------------------------- clutter_beyond.cpp

    void placeBeyond(const Terrain& terrain, const Surround& surround); // none on an empty one

    // ---------------------------------------------------------------- spice_clumps.cpp

    // Follows the resource as it is harvested or blooms.
    void refreshSpice(const game::World& world, const Terrain& terrain);

    // ---------------------------------------------------------------- clutter_culling.cpp

    void refreshHeights(const Terrain& terrain);
    void refreshBeyond(const Surround& surround);
    // What the frame shows; `light` is null without a shadow pass. `pixels`: on the screen for a world pixel.
    void cull(const game::World& world, const Terrain& terrain, const Mat4& camera, const Mat4* light,
              float pixels);

    // ---------------------------------------------------------------- clutter_drawing.cpp

    // Null, with the reason in the log, when the GPU cannot draw it.
    static std::unique_ptr<GroundClutter> create(SDL_GPUDevice* device, SDL_GPUTextureFormat colour,
                                                 SDL_GPUTextureFormat depth, SDL_GPUSampleCount samples,
                                                 int anisotropy);
    void prepare(SDL_GPUCommandBuffer* commands); // before the frame's passes
    // These return the number of draw calls.
    int drawShadow(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame);
    int draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame);

    // --- Read by tests -------------------------------------------------------------------------------------
    std::vector<Type> types;
    int layerCount = 0;
    std::vector<Inst> pieces, beyondPieces;
    std::vector<Meta> metas, beyondMetas; // of each piece
    std::vector<Chunk> chunks, beyondChunks;
    std::vector<SpiceChunk> spiceChunks;
    int clumpCount = 0;
    struct DrawList {
        std::vector<Inst> pieces;
        std::array<std::uint32_t, kMostTypes> first{}, count{};
    };
    DrawList drawn, casting;

private:
    struct Placing; // one build
    struct Layer {
        std::vector<std::uint32_t> pixels; // until they are on the GPU
        float luma = 0;
        LayerKind kind = LayerKind::Default;
        std::array<float, 4> tint{}, look{}; // clutter.frag
    };
    struct InstBuffer {
        GpuBuffer buffer;
        std::uint32_t room = 0; // bytes
    };

    // clutter_pack.cpp
    void readLayer(const std::string& folder, std::size_t index, const std::string& image,
                   const std::string& kind);
    void readPiece(const std::string& folder, Type type);
    bool readMesh(const std::string& path, std::uint32_t& first, std::uint32_t& count, std::string& error);

    // clutter_placement.cpp
    void setColours(Vec3 sand, Vec3 rock);

    // spice_clumps.cpp
    void addSpicePieces();
    void buildSpice(const game::World& world, const Terrain& terrain);
    void placeSpice(const game::World& world, const Terrain& terrain, int chunk);

    // clutter_culling.cpp
    void collect(const Mat4& matrix, bool shadow, float pixels, DrawList& out);
    std::array<std::vector<const Inst*>, kMostTypes> byType_; // while it runs

    // clutter_drawing.cpp
    bool init(SDL_GPUTextureFormat colour, SDL_GPUTextureFormat depth, SDL_GPUSampleCount samples,
              int anisotropy);
    bool uploadPack(SDL_GPUCommandBuffer* commands);
    bool ensureRoom(InstBuffer& buffer, const std::vector<Inst>& list);
    int drawTypes(SDL_GPURenderPass* pass, const DrawList& list, const InstBuffer& buffer,
                  std::size_t detail) const;

    float density_ = 1;
    int mapWidth_ = 0, mapHeight_ = 0;  // cells
    int chunksAcross_ = 0;              // on the map
    std::vector<std::uint8_t> blocked_; // of each cell: 3 built on, 1 resource

    std::vector<Vertex> vertices_;
    std::vector<std::uint32_t> indices_;
    std::array<Layer, kLayers> layers_;
    std::array<std::vector<std::uint8_t>, kClasses> classTypes_;
    Vec3 dust_;
    int spiceLayer_ = -1;
    std::array<int, 4> spiceTypes_{-1, -1, -1, -1};
    std::vector<std::uint8_t> spiceLevel_; // of each cell
    std::size_t detail_ = 0;               // 1: the simpler meshes

    SDL_GPUDevice* device_ = nullptr;
    GpuPipeline pipe_, depthPipe_;
    GpuSampler sampler_;
    GpuTexture texture_;
    GpuBuffer vertexBuffer_, indexBuffer_;
    InstBuffer drawnBuffer_, castingBuffer_;
    GpuTransfer transfer_;
    std::uint32_t transferRoom_ = 0;
    bool uploaded_ = false, depthFailed_ = false;
};

} // namespace vyr::render3d
