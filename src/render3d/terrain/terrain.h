// The ground of the 3D look: a regular grid of heights made from the map's cells, drawn as one mesh, on which
// everything else stands. Buildings get flat pads; the resource raises the ground a little.
//
// Map points are world pixels (32 to a cell); the map's y axis is the 3D view's z axis, heights are y. All
// arrays are row by row. The functions are grouped by the file that defines them.
#pragma once

#include "formats/data/vectors.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render3d {

using formats::Mat4;
using formats::Vec3;

struct TerrainVertex {
    Vec3 pos;
    Vec3 nrm{0, 1, 0};
    float sun = 1; // how much of the sun it sees
};
static_assert(sizeof(TerrainVertex) == 28);

class TerrainGuide;

// A number for what the ground is made from. Two games on one map have the same.
std::uint64_t groundKey(const game::World& world);

class Terrain {
public:
    enum CellClass : std::uint8_t { Sand, Rock, Cliff };
    struct VertexBox { // inclusive
        int x0 = 0, y0 = 0, x1 = -1, y1 = -1;

        bool empty() const { return x1 < x0 || y1 < y0; }
        void add(int x, int y);
        void add(const VertexBox& other);
    };
    // The flat ground under one building.
    struct Foundation {
        int cx = 0, cy = 0;
        std::uint16_t footprint = 0; // of 4 x 4 cells from there: bit 4 * row + column
        float padHeight = 0;
        std::uint16_t occupied = 0; // those of them that nobody can walk on
        bool settled = false;       // its height is kept
        bool sticky = false;        // its building is gone

        bool sameKey(const Foundation& other) const {
            return cx == other.cx && cy == other.cy && footprint == other.footprint;
        }
    };

    // ---------------------------------------------------------------- terrain.cpp

    Terrain();
    static constexpr Vec3 sunDirection() { return {-0.5416731f, 0.6427912f, -0.5416731f}; }

    // `tileMeans` holds the mean colour of each tile, three numbers each, and may be empty. The guide is read
    // while this runs.
    void build(const game::World& world, const std::vector<float>& tileMeans, bool designedGround,
               const TerrainGuide* heightGuide);
    // Whether sand, rock and cliffs still lie where they lay. Only a mission's script moves them.
    bool fits(const game::World& world) const;

    float height(float x, float y) const; // 0 beyond the map
    float maxHeight(int cx0, int cy0, int cx1, int cy1) const;
    // How much shows of a mark that lies at height h: none on steep ground or under it.
    float markFade(float x, float y, float h) const;
    // False for a ray that does not go down.
    bool raycast(Vec3 origin, Vec3 dir, Vec3& hit) const;

    // ---------------------------------------------------------------- sun_shading.cpp

    void computeNormalsAndSun(VertexBox box);
    void buildAdaptiveIndices();
    int sunReach() const; // vertices that a changed height may shade or light

    // ---------------------------------------------------------------- foundations.cpp

    // Once a frame; true when the ground changed.
    bool updateFoundations(const game::World& world, float dt);
    // The same map in another game, for which nothing needs to be built: what stood there before is
    // forgotten.
    void beginAgain(const game::World& world);
    // The height on which a building on this cell stands.
    float foundationAt(int cx, int cy, float fallback) const;

    // ---------------------------------------------------------------- relief.cpp

    // Follows the resource as it is harvested or blooms; true when the ground changed. Designed ground
    // follows with updateFoundations.
    bool refreshSpice(const game::World& world);
    // Finer triangles where the resource now needs them. That takes several calls, in frames with nothing
    // else to do. True when there are new ones.
    bool refine();

    bool foundationsEnabled = true;
    bool reimagined = false; // like the next, set before build
    Vec3 sun = sunDirection();

    std::span<const TerrainVertex> undrawnPart(int row) const; // one of those of `undrawn`

    // --- Read by those who draw it -------------------------------------------------------------------------
    int mapWidth = 0, mapHeight = 0; // cells
    int vertsPerCell = 2;            // along each side
    int vertsX = 0, vertsY = 0;
    float spacing = 16; // world pixels between two vertices
    bool designed = false;
    bool guideActive = false;
    bool easing = false; // some ground is still moving
    VertexBox undrawn;   // changed since whoever draws the ground last took it up
    std::vector<TerrainVertex> vertices;
    std::vector<std::uint32_t> indices;
    std::size_t adaptiveIndexCount = 0; // of the fine list; the coarse one follows. 0: there is one list
    int indexVersion = 0;
    int generation = 0; // a new number for each ground that was ever built
    std::vector<std::uint8_t> cellClass, spiceLevel;
    std::vector<float> elevation;
    std::vector<float> heights, baseHeights; // with and without pads
    float topHeight = 0;                     // no ground has been higher since it was built
    std::vector<std::uint8_t> blockFine;
    std::vector<Foundation> foundations;

private:
    struct CellBox {
        int x0 = 0, y0 = 0, x1 = -1, y1 = -1;
    };
    struct Change { // where pads changed
        CellBox cells;
        bool ease = false;
    };
    struct Corners { // of the four cells around a point, with their shares
        std::array<std::size_t, 4> cell;
        std::array<float, 4> weight;
    };
    struct Pair { // of pads that lie close to each other
        int a = 0, b = 0;
        float gap = 0;
        bool touch = false;
    };

    // terrain.cpp
    std::size_t cellIndex(int cx, int cy) const {
        return static_cast<std::size_t>(cy) * static_cast<std::size_t>(mapWidth) +
               static_cast<std::size_t>(cx);
    }
    std::size_t vertexIndex(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(vertsX) + static_cast<std::size_t>(x);
    }
    bool onMap(int cx, int cy) const { return cx >= 0 && cy >= 0 && cx < mapWidth && cy < mapHeight; }
    VertexBox wholeGrid() const { return {0, 0, vertsX - 1, vertsY - 1}; }
    VertexBox within(VertexBox box) const;
    void classifyCells(const game::World& world);
    void findSandByColour(const game::World& world, const std::vector<float>& tileMeans);
    void raiseRock();
    void raiseCliffs();
    void layOutMesh();
    Corners cellsAround(float x, float y) const;
    void computeHeights(VertexBox box);
    float plainHeight(const Corners& at, float x, float y) const;
    float designedHeight(const Corners& at, float x, float y) const;

    // sun_shading.cpp
    bool quadWantsFine(int bx, int by) const;
    void chooseBlocks(int by, int border); // a row of them
    void addBlocks(std::vector<std::uint32_t>& list, int by) const;
    void addBlock(std::vector<std::uint32_t>& list, int bx, int by) const; // its triangles
    void addCoarseBlock(std::vector<std::uint32_t>& list, int bx, int by) const;

    // foundations.cpp
    std::vector<Foundation> buildingPads(const game::World& world) const;
    void keepPadsOfGone(std::vector<Foundation>& pads);
    void settle(std::vector<Foundation>& pads) const;
    float naturalPadHeight(const Foundation& pad) const;
    void harmonise(std::vector<Foundation>& pads, const std::vector<int>& padOfCell) const;
    bool setFoundations(const game::World& world, std::vector<CellBox>& changed); // where
    bool applyFoundations(VertexBox box, VertexBox* changed);
    void commit(int x, int y, float h, VertexBox* changed);
    bool moveFoundations(const game::World& world, float dt);
    bool workIn(const Change& change);
    bool stepFoundationEase(float dt);

    // relief.cpp
    void workInSpice(); // the next of the places where it changed
    float spiceRelief(float x, float y) const;
    float reimaginedRelief(float x, float y) const;
    float reimaginedSculpt(float x, float y, float g) const;
    float reimaginedScree(float x, float y) const;

    const TerrainGuide* guide_ = nullptr; // while build runs
    std::vector<std::uint8_t> land_;      // by the rules alone
    std::vector<float> ridgeWeight_, roughWeight_;
    std::vector<float> preSpiceHeights_;  // empty: the resource raises nothing of its own
    std::vector<VertexBox> spiceChanged_; // cells, not yet worked into the ground
    bool wantsFiner_ = false;
    int refined_ = 0;                  // rows of blocks that refine has done; 0: it is not at work
    std::vector<std::uint32_t> finer_; // the list that it makes

    std::vector<Foundation> sticky_;
    std::vector<int> cellFoundation_; // -1: none
    std::vector<std::uint8_t> cellNearPad_;
    std::vector<Change> pending_; // not yet worked into the ground
    bool foundationAdded_ = false;
    std::vector<float> easeOffset_, easeVelocity_; // still to go; empty: nothing ever eased
    bool keepEase_ = false;
    VertexBox easeBox_;
};

} // namespace vyr::render3d
