// The stones and rocks on the designed ground. Each place is a hash of where it is, so that a map always has
// the same ones.
#include "render3d/terrain/designed_terrain.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace {

// Fills the terrain's `rocks` list and groups it by mesh, either from the stones listed in the
// guide or from the class of each map cell. Both paths clear the list, build a RockPlacer over the
// meshes that have vertices, add instances through it, and finish with sortRocks, which writes the
// range of each mesh. The draws keep no state between calls: a value depends on a position and a
// key alone, so skipping one rock does not change the others.
constexpr float kPi = std::numbers::pi_v<float>, kTurn = 2 * kPi;
// Added to the keys once per side or stone, so that each gets its own draws. The unsigned sums may
// wrap.
constexpr std::uint32_t kNextSlot = 0xCB1AB31Fu, kShade = 0x8DBAE5D9u;

// Random numbers that belong to a place.
struct Luck {
    std::uint32_t seed;

    Luck(int x, int y) : seed(cellSeed(x, y)) {}
    // The same key at the same place gives the same number again, so independent properties need
    // different keys.
    float operator()(std::uint32_t key) const { return hash01(seed ^ key); }
};

// Positions are cut to whole units, so rocks within the same unit square share a shade. Draws from
// 0 to 1 give 0.88 to 1.12.
float shadeAt(float x, float z) {
    return 0.88f + 0.24f * Luck(static_cast<int>(x), static_cast<int>(z))(kShade);
}

} // namespace

// The meshes that there are, and where they stand.
struct DesignedTerrain::RockPlacer {
    // Meshes without vertices are left out, so they can't be drawn by luck. Owner and terrain are
    // held by reference and must outlive the placer.
    RockPlacer(DesignedTerrain& owner, const Terrain& ground) : self(owner), terrain(ground) {
        for (std::size_t r = 0; r < kRocks; ++r)
            if (self.rockVertexCount[r] != 0) meshes.push_back(r);
    }
    // Needs a non-empty `meshes`, which the callers check first. With 5 meshes a luck of 0.5 gives
    // entry 2, and a luck of 1 would give 5, which is held to 4.
    std::size_t mesh(float luck) const {
        return meshes[std::min(meshes.size() - 1,
                               static_cast<std::size_t>(luck * static_cast<float>(meshes.size())))];
    }
    // Takes the sun of the nearest vertex, without blending. Positions past the border use the
    // edge vertex; vertices are stored row by row along x.
    float sunAt(float x, float z) const {
        const auto nearest = [&](float at, int count) {
            return std::clamp(static_cast<int>(std::lround(at / terrain.spacing)), 0, count - 1);
        };
        return terrain
            .vertices[static_cast<std::size_t>(nearest(z, terrain.vertsY)) *
                          static_cast<std::size_t>(terrain.vertsX) +
                      static_cast<std::size_t>(nearest(x, terrain.vertsX))]
            .sun;
    }
    // `sunk`: how deep it stands in the ground.
    void add(std::size_t rock, float x, float z, float ground, float sunk, float yaw, Vec3 scale,
             float brightness) {
        // The base goes below the ground, and the top is measured from that base: ground 10, sunk
        // 1.5 and a scaled height of 16 put the top at 24.5.
        const float foot = ground - sunk;
        self.rocks.push_back({{x, foot, z},
                              yaw,
                              scale,
                              static_cast<float>(rock),
                              sunAt(x, z),
                              ground,
                              foot + self.rockHeight[rock] * scale.y,
                              brightness});
    }
    void cliffEdge(int cx, int cy);
    void roughGround(int cx, int cy);
    void cliffFeet();

    DesignedTerrain& self;
    const Terrain& terrain;
    std::vector<std::size_t> meshes;
};

// Boulders lean against each side that falls off, and one may lie on top.
void DesignedTerrain::RockPlacer::cliffEdge(int cx, int cy) {
    const bool baked = self.baked2D;
    const Luck luck(cx, cy);
    // Cells are 32 units wide, so cell 3 has its centre at 112.
    const auto centre = [](int c) { return 32 * static_cast<float>(c) + 16; };
    const float x0 = centre(cx), z0 = centre(cy), top = terrain.height(x0, z0);
    bool any = false;
    std::uint32_t slot = 0x894CFA7Au;
    for (const auto& [dx, dz] : {std::array{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
        const std::uint32_t k = slot;
        // Moves on before the skips below, so a side keeps its keys whatever happens to the other
        // sides.
        slot += kNextSlot;
        const int nx = cx + dx, nz = cy + dz;
        if (nx < 0 || nz < 0 || nx >= self.mapWidth || nz >= self.mapHeight) continue;
        const float low = terrain.height(centre(nx), centre(nz));
        if (top - low < 6) continue;
        any = true;
        const std::size_t rock = mesh(luck(k + 0x43D40328u));
        const float e = luck(k + 0x21EA0194u), g = luck(k + 0x10F500CAu), w = luck(k);
        // The inset runs from the cell centre towards the drop. It stays under 16, so the
        // boulder's middle remains in its own cell.
        const float inset = baked ? 3 + 3 * e : 8 + 4 * e, aside = 10 * (luck(k + 0x65BE04BCu) - 0.5f);
        const float along = 40 + 16 * luck(k + 0x32DF025Eu), deep = baked ? 20 + 8 * w : 24 + 12 * w;
        const auto wayX = static_cast<float>(dx), wayZ = static_cast<float>(dz);
        const float x = x0 + wayX * inset - wayZ * aside, z = z0 + wayZ * inset + wayX * aside;
        // Scaled to reach from 5 below the low ground to between 1 and 8 above the top. With top
        // 40, low 8, g 0.5 and a mesh height of 32 this is 41.5 / 32, about 1.3, which ends at
        // 44.5.
        const float tall = std::max(0.6f, (7 * g + top + 1 - (low - 5)) / self.rockHeight[rock]);
        const bool longZ = self.rockLongZ[rock];
        // Turns the mesh's long side across the drop, whichever axis it lies on; the scale below
        // swaps `along` and `deep` to match.
        const float yaw = longZ ? std::atan2(wayZ, wayX) : std::atan2(wayX, -wayZ);
        // The yaw strays by up to 0.3 radians, and half a turn shows the other face without
        // changing the direction of the long side.
        add(rock, x, z, low, 5, yaw + (g - 0.5f) * 0.6f + (w > 0.5f ? kPi : 0),
            {(longZ ? deep : along) / 32, tall, (longZ ? along : deep) / 32}, 0.88f + 0.24f * e);
    }
    // A cell with no falling side always gets its rock, and a larger one, since no boulders stand
    // around it.
    if (any && luck(0xF7857F9Bu) >= (baked ? 0.8f : 0.35f)) return;
    const float large = luck(0x8746AFF7u), v = luck(0x655CAE63u);
    const float size = (any ? 22 + 12 * large : 34 + 18 * large) / 32;
    const float x = x0 + 14 * (luck(0xBA25B255u) - 0.5f), z = z0 + 14 * (luck(0xA930B18Bu) - 0.5f);
    add(mesh(luck(0x983BB0C1u)), x, z, terrain.height(x, z), 6, v * kTurn * 3,
        {size, (0.5f + 0.5f * v) * size, size}, shadeAt(x, z));
}

void DesignedTerrain::RockPlacer::roughGround(int cx, int cy) {
    const Luck luck(cx, cy);
    for (std::uint32_t i = 0; i < 3; ++i) {
        const std::uint32_t k = i * kNextSlot;
        // Up to three stones per cell, each with its own chance. The subtraction wraps for the
        // first one, which is well defined for unsigned keys.
        if (luck(k - 0x76B30586u) > 0.6f) continue;
        const float size = (9 + 12 * luck(k + 0x4578F752u)) / 32, r = luck(k + 0x3483F688u);
        // Keeps the stone's middle 4 units or more from the cell's borders.
        const float x = 32 * static_cast<float>(cx) + 4 + 24 * luck(k + 0x6762F8E6u),
                    z = 32 * static_cast<float>(cy) + 4 + 24 * luck(k + 0x7857F9B0u);
        add(mesh(luck(k + 0x566DF81Cu)), x, z, terrain.height(x, z), 1.5f, r * kTurn * 7,
            {size, (0.8f + 0.5f * r) * size, size}, shadeAt(x, z));
    }
}

// Small stones that fell from high ground.
void DesignedTerrain::RockPlacer::cliffFeet() {
    // The diagonal is 14 / sqrt(2), so all eight probes lie 14 units from the stone.
    constexpr float kReach = 14, kDiagonal = 9.8995f;
    constexpr std::array<std::array<float, 2>, 8> kAround{{{kReach, 0},
                                                           {kDiagonal, kDiagonal},
                                                           {0, kReach},
                                                           {-kDiagonal, kDiagonal},
                                                           {-kReach, 0},
                                                           {-kDiagonal, -kDiagonal},
                                                           {0, -kReach},
                                                           {kDiagonal, -kDiagonal}}};
    for (int cy = 0; cy < self.mapHeight; ++cy)
        for (int cx = 0; cx < self.mapWidth; ++cx) {
            if (terrain.cellClass[self.cellIndex(cx, cy)] != Terrain::Cliff) continue;
            for (int i = 0; i < 16; ++i) {
                // Splits the cell into 4 by 4 squares of 8 units, each with at most one stone and
                // its own seed. For cx 2 and i 6 the column is 10, so x starts at 80.
                const int column = 4 * cx + i % 4, row = 4 * cy + i / 4;
                const Luck luck(column, row);
                if (luck(0x6701A28Du) > 0.34f) continue;
                const float x = 8 * (static_cast<float>(column) + luck(0x321C55ACu)),
                            z = 8 * (static_cast<float>(row) + luck(0xFD3708CBu));
                const float ground = terrain.height(x, z);
                if (ground < 1.5f || ground > 22) continue;
                float highest = 0;
                for (const auto& [dx, dz] : kAround)
                    highest = std::max(highest, terrain.height(x + dx, z + dz));
                // Only ground with something at least 20 higher within reach counts as the foot of
                // a cliff.
                if (highest - ground < 20) continue;
                // Squaring b makes small stones more common: b 0.5 gives about 0.2, while the
                // largest is 0.37.
                const float a = luck(0x5E872228u), b = luck(0x936C6F09u), size = 0.15f + 0.22f * b * b;
                add(mesh(luck(0xC851BBEAu)), x, z, ground, 1.5f, a * kTurn * 5,
                    {size, (0.5f + 0.35f * a) * size, size}, 0.85f + 0.2f * b);
            }
        }
}

// --- For each look -----------------------------------------------------------------------------------------

// Where the guide has them.
void DesignedTerrain::placeStones(const Terrain& terrain) {
    rocks.clear();
    RockPlacer placer(*this, terrain);
    if (!placer.meshes.empty()) {
        for (const TerrainGuide::Stone& stone : guide.stones) {
            const Luck luck(static_cast<int>(stone.x), static_cast<int>(stone.z));
            const float r = luck(0x3483F688u), size = stone.size / 32;
            placer.add(placer.mesh(luck(0x566DF81Cu)), stone.x, stone.z, terrain.height(stone.x, stone.z),
                       1.2f, r * kTurn * 7, {size, (0.5f + 0.35f * r) * size, size},
                       0.9f + 0.2f * luck(0x238EF5BEu));
        }
        if (terrain.reimagined) placer.cliffFeet();
    }
    // Runs even when nothing was placed, so that ranges from an earlier call are cleared.
    sortRocks();
}

// Where the cells have cliffs and rough ground.
void DesignedTerrain::placeRocks(const Terrain& terrain) {
    rocks.clear();
    RockPlacer placer(*this, terrain);
    // Both arrays are read with the same cell index below, so their sizes must agree.
    if (placer.meshes.empty() || terrain.cellClass.size() != cellMaterial.size()) {
        sortRocks();
        return;
    }
    for (int cy = 0; cy < mapHeight; ++cy)
        for (int cx = 0; cx < mapWidth; ++cx) {
            const std::size_t cell = cellIndex(cx, cy);
            // The material and the terrain must both say cliff; a cell where only the material
            // does gets no rocks here.
            if (cellMaterial[cell] == Cliff && terrain.cellClass[cell] == Terrain::Cliff) {
                placer.cliffEdge(cx, cy);
            } else if (cellMaterial[cell] == Rough) {
                placer.roughGround(cx, cy);
            }
        }
    if (terrain.reimagined) placer.cliffFeet();
    sortRocks();
    SDL_Log("3D terrain: %zu rocks", rocks.size());
}

// Makes each mesh's instances one unbroken run and notes its start and length. Layers 2, 0, 2
// become 0, 2, 2: mesh 0 starts at 0 with one, mesh 2 at 1 with two. Rocks of the same mesh keep
// the order they were placed in.
void DesignedTerrain::sortRocks() {
    std::ranges::stable_sort(rocks, {}, &RockInst::layer);
    rockRangeFirst = rockRangeCount = {};
    for (std::size_t i = 0; i < rocks.size(); ++i) {
        const auto mesh = static_cast<std::size_t>(rocks[i].layer);
        // The count is still zero only at a mesh's first rock, which is where its run starts.
        if (rockRangeCount[mesh]++ == 0) rockRangeFirst[mesh] = static_cast<std::uint32_t>(i);
    }
}

} // namespace vyr::render3d
