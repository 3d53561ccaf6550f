/*
 * Checks the small things strewn over the ground: where they are placed, when they are hidden, how
 * the resource is heaped, and which lines of a pack are accepted. A Desert loads a pack into a map
 * of plain sand; build() makes the terrain first, since the clutter is placed on it, and drawn()
 * then culls and counts what is left. The exact counts hold because the same map gives the same
 * pieces on every build, so a change to the placing will change them.
 */
#include "render3d/scenery/ground_clutter.h"

#include "game/support/flat_world.h"
#include "render3d/terrain/coloured_tiles.h"
#include "render3d/terrain/surround.h"
#include "render3d/terrain/terrain.h"
#include "render3d/terrain/terrain_guide.h"
#include "support/temp_dir.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

using namespace testworld;
using vyr::render3d::GroundClutter;
using vyr::render3d::Surround;
using vyr::render3d::Terrain;

namespace {

const std::string kPack = CORVANE_SAMPLE_DIR "/artpacks/ground-clutter/clutter";

struct Desert {
    Game game;
    Terrain terrain;
    GroundClutter clutter;

    // Loading must succeed even with an empty path, which leaves the clutter with its built-in
    // types.
    explicit Desert(const std::string& pack = kPack, int size = 64) : game(size, size) {
        for (auto& each : game.world.cells)
            each.flags = cell::Sand | cell::VehiclesPass | cell::InfantryPasses;
        EXPECT_TRUE(clutter.load(pack));
    }
    void build(float density = 1) {
        terrain.build(game.world, {}, false, nullptr);
        clutter.build(game.world, terrain, {0.8f, 0.6f, 0.35f}, {0.6f, 0.4f, 0.25f}, density);
    }
    // All that is in view from straight above.
    std::size_t drawn(float pixels) {
        // This matrix takes each point to the middle of the view, since only the last element is
        // set. Nothing falls outside, and what cull() drops is dropped for its size or its cell.
        vyr::render3d::Mat4 all{};
        all[15] = 1;
        clutter.cull(game.world, terrain, all, &all, pixels);
        return clutter.drawn.pieces.size();
    }
    int count(GroundClutter::Class kind) const {
        return static_cast<int>(std::ranges::count(clutter.metas, kind, &GroundClutter::Meta::pieceClass));
    }
};

} // namespace

TEST(GroundClutter, LiesWhereTheCellsPutIt) {
    Desert desert;
    desert.build();
    using enum GroundClutter::Class;
    // The four classes below add up to this: 194 + 77 + 48 + 129 = 448.
    EXPECT_EQ(desert.clutter.pieces.size(), 448u);
    EXPECT_EQ(
        (std::array{desert.count(Pebble), desert.count(Gravel), desert.count(Slab), desert.count(Tuft)}),
        (std::array{194, 77, 48, 129}));
    const auto pieces = desert.clutter.pieces;
    for (const auto& piece : pieces) EXPECT_LE(piece.height, 3.001f); // nothing to hide behind
    desert.build();
    EXPECT_EQ(desert.clutter.pieces, pieces);
    // Half the density gives about half the pieces, not exactly 224.
    desert.build(0.5f);
    EXPECT_EQ(desert.clutter.pieces.size(), 222u);
}

TEST(GroundClutter, HidesUnderWhatIsBuilt) {
    Desert desert;
    desert.build();
    const std::size_t before = desert.drawn(2);
    EXPECT_EQ(before, 448u);
    // Culling reads the flags anew, so concrete hides the pieces of its cell without a build, and
    // they return when it goes. The first piece's cell is taken because it surely has one to hide.
    std::uint32_t& flags =
        desert.game.world.cells[static_cast<std::size_t>(desert.clutter.metas[0].cell)].flags;
    flags |= cell::Concrete;
    EXPECT_LT(desert.drawn(2), before);
    flags &= ~cell::Concrete;
    EXPECT_EQ(desert.drawn(2), before);
    using enum GroundClutter::Class;
    // The smaller the scale, the fewer classes are worth drawing: at 0.8 pebbles and tufts are
    // gone, at 0.7 the rest as well.
    EXPECT_EQ(desert.drawn(0.8f), static_cast<std::size_t>(desert.count(Gravel) + desert.count(Slab)));
    EXPECT_EQ(desert.drawn(0.7f), 0u);
}

TEST(GroundClutter, HeapsTheResourceWithoutAPack) {
    Desert desert("");
    EXPECT_EQ(desert.clutter.types.size(), 4u);
    EXPECT_EQ(desert.clutter.layerCount, 1);
    const auto spice = [&](int x, int y, std::uint32_t amount) {
        std::uint32_t& flags = desert.game.world.cellAt(x, y)->flags;
        // The old amount is cleared first, as the new bits would otherwise mix with it.
        flags = (flags & ~cell::Spice) | amount << cell::SpiceShift;
    };
    spice(5, 7, 7);
    desert.build();
    EXPECT_EQ(desert.clutter.clumpCount, 10);
    EXPECT_EQ(desert.drawn(1), 10u);
    for (int y = 8; y < 16; ++y)
        for (int x = 8; x < 16; ++x) spice(x, y, 7);
    // The single heap goes as 64 full cells come. Its 10 clumps must not be counted on top of the
    // 650, so a refresh has to replace the old ones.
    spice(5, 7, 0);
    desert.clutter.refreshSpice(desert.game.world, desert.terrain);
    EXPECT_EQ(desert.clutter.clumpCount, 650);
}

TEST(GroundClutter, GoesOnBeyondTheMap) {
    Desert desert(kPack, 16);
    desert.build();
    Surround land;
    // The surround has not been built yet, so there is no land to put anything on.
    desert.clutter.placeBeyond(desert.terrain, land);
    EXPECT_TRUE(desert.clutter.beyondPieces.empty());
    const vyr::test::ColouredTiles tiles;
    vyr::render3d::TerrainGuide guide;
    ASSERT_TRUE(guide.build(desert.game.world, &tiles.atlas, {.reimagined = true}));
    desert.terrain.reimagined = true;
    desert.terrain.build(desert.game.world, {}, true, &guide);
    // The order matters: the surround is built from the finished terrain, and the pieces beyond
    // are placed on the surround.
    land.build(desert.terrain);
    desert.clutter.placeBeyond(desert.terrain, land);
    ASSERT_FALSE(desert.clutter.beyondPieces.empty());
    std::uint32_t next = 0;
    // The chunks must cover the pieces in order, without gaps or overlaps, so that each piece
    // belongs to exactly one.
    for (const GroundClutter::Chunk& chunk : desert.clutter.beyondChunks) {
        EXPECT_EQ(chunk.first, next);
        next += chunk.count;
    }
    EXPECT_EQ(next, desert.clutter.beyondPieces.size());
    for (const auto& piece : desert.clutter.beyondPieces) {
        const auto [x, y, z] = piece.pos;
        // The map is 16 * 32 = 512 wide. The greatest of the four distances is how far a piece
        // lies outside, and it must be at least 6.
        EXPECT_GE(std::max({-x, -z, x - 512, z - 512}), 6);
    }
}

// Packs come from elsewhere: what they name wrongly is left out.
TEST(GroundClutter, LeavesOutWhatAPackNamesWrongly) {
    const vyr::test::TempDir folder;
    const std::filesystem::path pack = folder / "pack";
    std::filesystem::create_directories(pack);
    for (const char* file : {"stone.png", "slab.glb"})
        std::filesystem::copy_file(std::filesystem::path(kPack) / file, pack / file);
    // This file really exists, so the line that names it can only be refused for leading out of
    // the pack.
    std::filesystem::copy_file(pack / "slab.glb", folder / "outside.glb");
    std::ofstream(pack / "clutter.ini")
        << "layer 0 stone.png\nlayer 12 stone.png\nlayer 1 none.png\n"
           "piece slab 0 slab 0.2\npiece slab 0 Slab\npiece slab 12 slab\n"
           "piece ../outside 0 slab\npiece none 0 slab\npiece slab 0 pebble\n";
    GroundClutter clutter;
    ASSERT_TRUE(clutter.load(pack.string()));
    // Two of the six piece lines are accepted; the other four types are the built-in ones.
    ASSERT_EQ(clutter.types.size(), 2u + 4);
    EXPECT_EQ(clutter.types[0].heightRatio, 0.2f);
    // Only the first line gives a ratio; without one it is 0.3.
    EXPECT_EQ(clutter.types[1].heightRatio, 0.3f);
    EXPECT_EQ(clutter.types[0].indexCount[1], clutter.types[0].indexCount[0]); // it has no simpler mesh
    EXPECT_EQ(clutter.layerCount, 2);                                          // with that of the resource
}
