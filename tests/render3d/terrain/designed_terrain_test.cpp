/*
 * Checks the ground that is mixed from materials: the splat texels, the resource texture, the
 * colours taken from the map's tiles and the rocks. Ground lays out a small map with known areas
 * and builds the terrain before the designed one that depends on it. Later changes go through
 * update(), which must end with the same texels as a new build. Most tests run without a device
 * and read the arrays directly; the one about lost submissions needs a real one.
 */
#include "render3d/terrain/designed_terrain.h"

#include "coloured_tiles.h"
#include "game/support/flat_world.h"
#include "render3d/core/gpu.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace testworld;
using vyr::render3d::DesignedTerrain;
using vyr::render3d::Rgb;
using vyr::render3d::Terrain;
using vyr::test::ColouredTiles;
using vyr::test::kPlainRock;
using vyr::test::kPlainSand;

namespace {

// Sand with a block of cliffs in its middle, and rough ground in a corner.
struct Ground {
    ColouredTiles tiles;
    Game game{32, 32};
    Terrain terrain;
    DesignedTerrain designed;

    explicit Ground(SDL_GPUDevice* device = nullptr) : designed(device) {
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 32; ++x) {
                // Both areas have 8 * 8 = 64 cells, which the numbers of rocks further down rely
                // on.
                const bool cliff = x >= 12 && x < 20 && y >= 12 && y < 20, rough = x >= 24 && y >= 24;
                Cell& each = *game.world.cellAt(x, y);
                each.flags = cliff ? 0 : rough ? cell::Buildable | 3u << cell::TerrainShift : kPlainSand;
                each.tile = cliff || rough ? ColouredTiles::Rock : ColouredTiles::Sand;
            }
    }
    void build() {
        terrain.build(game.world, {}, true, nullptr);
        designed.build(game.world, terrain, DesignedTerrain::tileMeans(&tiles.atlas));
    }
    // Stands in for a loaded mesh: the count makes it usable for placing rocks, and the height of
    // 20 gives their tops. No vertices exist.
    void addMesh(std::size_t mesh) {
        designed.rockVertexCount[mesh] = 300;
        designed.rockHeight[mesh] = 20;
    }
    u32& flags(int x, int y) { return game.world.cellAt(x, y)->flags; }
    // Of the texel in the middle of a cell.
    int share(const std::vector<std::uint32_t>& splat, int x, int y, int channel) const {
        // A cell has 8 by 8 texels, so a row of 32 cells is 256 long, and + 4 reaches the middle,
        // away from blending at the edges. Each channel is one byte, the lowest first.
        return static_cast<int>(
            splat[static_cast<std::size_t>((8 * y + 4) * 256 + 8 * x + 4)] >> 8 * channel & 255);
    }
};

} // namespace

TEST(DesignedTerrain, MixesTheMaterialsOfTheCells) {
    Ground ground;
    ground.flags(5, 5) |= cell::Concrete;
    ground.build();
    const auto& [a, b] = std::tie(ground.designed.splatA, ground.designed.splatB);
    EXPECT_EQ(ground.share(a, 2, 20, 0), 255);  // sand
    EXPECT_EQ(ground.share(a, 16, 16, 3), 255); // cliff
    EXPECT_EQ(ground.share(b, 28, 28, 0), 255); // rough
    // The window covers cells 4 to 6 both ways, so the texels next to the slab are checked too: 40
    // to 47 are full and their neighbours at 39 and 48 are zero.
    for (int y = 32; y < 56; ++y)               // concrete has hard edges
        for (int x = 32; x < 56; ++x)
            ASSERT_EQ(b[static_cast<std::size_t>(y * 256 + x)] >> 8 & 255,
                      x / 8 == 5 && y / 8 == 5 ? 255u : 0u)
                << x << ' ' << y;
}

// A lost submission costs a frame, not the ground of the rest of the game.
TEST(DesignedTerrain, CopiesAgainWhatTheGpuLost) {
    // Declared before the ground, so it is destroyed after what was made with its device.
    const vyr::test::TestScreen screen(8, 8, vyr::test::TestScreen::Gpu);
    SDL_GPUDevice* const device = vyr::render3d::gpuDeviceOf(screen.renderer);
    ASSERT_TRUE(device);
    Ground ground(device);
    ground.build();
    DesignedTerrain& designed = ground.designed;
    // Some contents to watch: they have to be kept until a submission has arrived, as they may be
    // needed for another copy.
    designed.materialAlbedo[0].assign(16, 1);
    // The first round is cancelled and the second submitted. prepare() marks all as copied before
    // the outcome is known, so submitted(false) must mark it dirty again; the checks at the start
    // of the second round prove it.
    for (const bool arrives : {false, true}) {
        ASSERT_TRUE(!designed.uploaded && !designed.splatDirty.empty() && designed.spiceDirty &&
                    designed.rocksDirty);
        EXPECT_FALSE(designed.materialAlbedo[0].empty());
        SDL_GPUCommandBuffer* const commands = SDL_AcquireGPUCommandBuffer(device);
        designed.prepare(commands);
        EXPECT_TRUE(designed.uploaded && designed.splatDirty.empty() && !designed.spiceDirty &&
                    !designed.rocksDirty);
        EXPECT_TRUE(arrives ? SDL_SubmitGPUCommandBuffer(commands) : SDL_CancelGPUCommandBuffer(commands));
        designed.submitted(arrives);
    }
    EXPECT_TRUE(designed.uploaded && designed.splatDirty.empty());
    EXPECT_TRUE(designed.materialAlbedo[0].empty());
}

// What changes in the game is drawn as if the map had been built so, near and far apart.
TEST(DesignedTerrain, FollowsTheGame) {
    Ground ground;
    ground.flags(8, 2) |= 7u << cell::SpiceShift;
    ground.build();
    std::vector<int> changed;
    // The build left its marks; clearing them shows what update() adds by itself.
    ground.designed.splatDirty = {};
    ground.designed.spiceDirty = false;
    ground.designed.update(ground.game.world, &changed);
    EXPECT_TRUE(changed.empty());
    EXPECT_TRUE(ground.designed.splatDirty.empty());

    // The resource is drawn from its own texture, so taking it away touches that and not the
    // splats.
    ground.flags(8, 2) &= ~cell::Spice;
    ground.designed.update(ground.game.world, &changed);
    EXPECT_EQ(changed, std::vector{2 * 32 + 8});
    EXPECT_TRUE(ground.designed.spiceDirty);
    EXPECT_TRUE(ground.designed.splatDirty.empty());

    // One update for each slab, with neighbours in the first two, so later changes meet texels
    // that earlier ones have already altered.
    for (const auto& [x, y] : {std::pair{3, 3}, {4, 3}, {7, 8}, {28, 30}}) {
        ground.flags(x, y) |= cell::Concrete;
        ground.designed.update(ground.game.world, nullptr);
    }
    ground.flags(3, 3) &= ~cell::Concrete; // leaves rock
    // Several changes in one update, far apart and at the borders of the map, where the
    // surroundings of a cell are cut off.
    for (const auto& [x, y] : {std::pair{0, 31}, {31, 0}, {16, 9}}) ground.flags(x, y) |= cell::Concrete;
    // Switching there and back must leave no trace in the splats.
    ground.designed.setGroundOcclusion(true);
    ground.designed.setGroundOcclusion(false);
    ground.designed.update(ground.game.world, nullptr);
    // Copied before the new build overwrites them.
    const auto splatA = ground.designed.splatA, splatB = ground.designed.splatB;
    ground.flags(3, 3) = kPlainRock;
    ground.build();
    EXPECT_EQ(splatA, ground.designed.splatA);
    EXPECT_EQ(splatB, ground.designed.splatB);
}

// The slabs of the last game leave nothing behind when the map is played again.
TEST(DesignedTerrain, ANewGameHasTheGroundOfTheMap) {
    Ground ground;
    ground.build();
    const auto fresh = ground.designed.splatB;
    for (const int x : {26, 28}) ground.flags(x, 28) |= cell::Concrete;
    ground.designed.update(ground.game.world, nullptr);
    ground.flags(26, 28) &= ~cell::Concrete; // broken in the same game
    ground.designed.update(ground.game.world, nullptr);
    ground.flags(28, 28) &= ~cell::Concrete;
    // The slab at 28 goes together with the start of a new game and must not leave broken ground.
    // The one at 26 went earlier, so its flags do not change now, yet its cell is restored and
    // reported as well.
    ground.designed.beginsAgain = true;
    std::vector<int> changed;
    ground.designed.update(ground.game.world, &changed);
    EXPECT_EQ(ground.designed.splatB, fresh);
    EXPECT_EQ(changed, (std::vector{28 * 32 + 26, 28 * 32 + 28}));
}

TEST(DesignedTerrain, TellsTheShadersWhereTheResourceLies) {
    Ground ground;
    for (int y = 2; y < 9; ++y)
        for (int x = 2; x < 9; ++x) ground.flags(x, y) |= 7u << cell::SpiceShift;
    ground.flags(20, 5) |= 1u << cell::SpiceShift;
    ground.build();
    ground.designed.buildSpiceTex();
    const auto at = [&](int x, int y) {
        return ground.designed.spiceTexels[static_cast<std::size_t>(y * 32 + x)];
    };
    // The lowest byte is how much lies there: 254 for the full amount of 7, and 127 for an amount
    // of 1.
    EXPECT_EQ(at(5, 5), 0xffffffffu - 1); // 254 of presence
    EXPECT_EQ(at(20, 5), 0xffff007fu);
    // The third byte marks the surroundings: it is 255 up to three cells away, diagonals included,
    // as here from 20, 5 to 23, 8. One cell further it is 0.
    EXPECT_EQ(at(23, 8), 0xffff0000u);
    EXPECT_EQ(at(24, 8), 0xff000000u);
}

TEST(DesignedTerrain, TakesItsColoursFromTheMapsTiles) {
    Ground ground;
    // An even mean makes the tint easy to follow: it is the wanted colour over the material's
    // mean, 206 / 100 = 2.06 for the red of sand.
    ground.designed.materialMean.fill({100, 100, 100});
    ground.build();
    const auto& lock = ground.designed.lockColour;
    const auto near = [](const Rgb& colour, const Rgb& wanted) {
        for (std::size_t c = 0; c < 3; ++c) EXPECT_NEAR(colour[c], wanted[c], 0.6f) << c;
    };
    near(lock[DesignedTerrain::Sand], {206, 140.3f, 76.7f});   // the tile's 200, 150, 100, richer
    // Made from the sand instead, slightly brighter: 206 * 1.02 is about 210.
    near(lock[DesignedTerrain::Ridges], {210, 143.1f, 78.2f}); // the map has none
    near(lock[DesignedTerrain::Rock], {177.1f, 104.9f, 51});   // neither this, nor rock to make it from
    near(lock[DesignedTerrain::Spice], {205, 110, 50});
    near(lock[DesignedTerrain::Concrete], {196, 142, 92});
    EXPECT_NEAR(ground.designed.materialTint[DesignedTerrain::Sand][0], 2.06f, 0.01f);
    EXPECT_EQ(ground.designed.materialTint[DesignedTerrain::Sand][3], 224);
}

TEST(DesignedTerrain, PutsRocksWhereTheMapHasThem) {
    Ground ground;
    ground.build();
    EXPECT_TRUE(ground.designed.rocks.empty()); // there are no meshes
    ground.addMesh(2);
    ground.build();
    const auto rocks = ground.designed.rocks;
    EXPECT_EQ(ground.designed.rockRangeFirst[2], 0u);
    EXPECT_EQ(ground.designed.rockRangeCount[2], rocks.size());
    int cliff = 0, rough = 0;
    for (const auto& rock : rocks) {
        // Positions in cells. Rocks of the cliffs may reach up to one cell beyond them, hence 11
        // to 21 around cells 12 to 19.
        const float x = rock.position.x / 32, z = rock.position.z / 32;
        cliff += x > 11 && x < 21 && z > 11 && z < 21;
        rough += x >= 24 && z >= 24;
        EXPECT_NEAR(rock.topY, rock.position.y + 20 * rock.scale.y, 0.001f);
    }
    // Together the two areas account for all rocks, so none lies on the plain sand.
    EXPECT_EQ(static_cast<std::size_t>(cliff + rough), rocks.size());
    EXPECT_GE(cliff, 64); // at least one for each cell
    // The 3 is the terrain value of the rough cells: 64 * 3 * 0.6 = 115.2 rocks are expected, with
    // 25 allowed for chance.
    EXPECT_NEAR(rough, 64 * 3 * 0.6, 25);
    ground.build();
    EXPECT_EQ(rocks, ground.designed.rocks);
    ground.addMesh(4);
    ground.build();
    // The rocks of one mesh lie together, and the next mesh begins where the last one ends, so a
    // range is enough to find them.
    EXPECT_EQ(ground.designed.rockRangeFirst[4], ground.designed.rockRangeCount[2]);
    EXPECT_TRUE(std::ranges::is_sorted(ground.designed.rocks, {}, &DesignedTerrain::RockInst::layer));
}
