// The land around the map: 20 cells of made-up ground that go on from the map's edge without a gap, and a
// plain as far as a camera can see. It depends on the map alone, so the same map always lies in the same
// land.
//
// Points lie on a lattice that takes every second vertex of a finely shaped map; other maps end at their
// edge. The map's inside is left out.
#pragma once

#include "render3d/terrain/terrain.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vyr::render3d {

class Surround {
public:
    static constexpr int kMargin = 640; // world pixels around the map

    void clear();
    // Leaves it empty for coarsely shaped maps and those of fewer than 8 cells along a side.
    void build(const Terrain& terrain);
    // Follows the terrain's edge after a change of that part of it; true when the ground changed.
    bool refresh(const Terrain& terrain, const Terrain::VertexBox& part);

    bool empty() const { return vertices.empty(); }
    float height(float x, float y) const;                         // 0 on the map and far away
    float rockAt(const Terrain& terrain, float x, float y) const; // 0 sand to 1 rock
    // False for a ray that does not go down.
    bool raycast(Vec3 origin, Vec3 dir, Vec3& hit) const;

    // --- Read by those who draw it -------------------------------------------------------------------------
    std::vector<TerrainVertex> vertices;
    // Two ranges, each the whole land: [0, skirtEnd) fits the terrain's fine triangles at the map's edge,
    // [edgeCount, indexCount) its coarse ones. May be released; the numbers stay.
    std::vector<std::uint32_t> indices;
    std::uint32_t edgeCount = 0, skirtEnd = 0, indexCount = 0;
    // A texel for each point: rock, its height, weight against the mirrored map, high rock; red lowest.
    std::vector<std::uint32_t> farTexel;
    int cols = 0, rows = 0; // points
    float topHeight = 0;

private:
    static constexpr float kStep = 8;         // world pixels between two points
    static constexpr int kRing = kMargin / 8; // steps around the map
    struct FarSample {
        float height = 0, rock = 0, rockHeight = 0, farWeight = 1, raised = 0;
    };
    struct EdgeQuad { // a square between the map's edge and the first points outside
        int col = 0, row = 0;
        bool fine = false;
        int inner0 = 0, inner1 = 0, outer0 = 0, outer1 = 0, mid = 0;
    };

    int vid(int a, int b) const; // number of a point; -1: not stored
    std::size_t texel(int a, int b) const {
        return static_cast<std::size_t>(b) * static_cast<std::size_t>(cols) + static_cast<std::size_t>(a);
    }
    float place(int a) const { return kStep * static_cast<float>(a - kRing); }
    bool onMap(float x, float y) const { return x >= 0 && y >= 0 && x <= worldW_ && y <= worldH_; }
    std::array<float, 2> mirrored(float x, float y) const; // into the map
    const TerrainVertex& mapVertex(const Terrain& terrain, int a, int b) const;

    void readMap(const Terrain& terrain);
    FarSample farAt(float x, float y) const;
    void seedSample(float x, float y, float& rock, float& height) const;
    float blended(const Terrain& terrain, int a, int b) const;
    void normals(const Terrain& terrain, const Terrain::VertexBox& part, bool withSun);
    // The columns and rows of points whose height hangs on that part of the terrain.
    std::array<std::vector<int>, 2> pointsOf(const Terrain& terrain, const Terrain::VertexBox& part) const;
    float sunAt(const Terrain& terrain, Vec3 point) const;
    std::vector<EdgeQuad> edgeQuads(const Terrain& terrain) const;
    void buildIndices(const Terrain& terrain);
    void addQuad(int col, int row);

    int mapWidth_ = 0, mapHeight_ = 0; // cells
    int innerW_ = 0, innerH_ = 0;      // steps along and down the map
    float worldW_ = 0, worldH_ = 0;
    std::array<float, 2> noise_{}; // where this map looks the noise up
    Vec3 sun_;
    std::vector<float> seedRock_, seedHeight_; // of each cell of the map, blurred
    std::vector<float> farHeight_;             // of each stored point, before it is fitted to the map
    std::uint32_t storedCount_ = 0;
};

} // namespace vyr::render3d
