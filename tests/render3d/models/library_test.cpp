/*
 * Runs ModelLibrary against packs of plain boxes in a temporary folder and a small test world.
 * Each test names the building types in the rules, writes the box files, sets the library's
 * options and only then calls load(). Afterwards it checks the lists that lead from a unit or
 * building type to an index in `models`, where -1 means no model. Parallel lists such as fits and
 * animInfo use the same index. The lazy tests also change the world and call loadPending, which
 * tells whether it read something new. One test checks only how walls join.
 */
#include "render/battlefield/building_state.h"
#include "render3d/models/model_library.h"

#include "game/support/flat_world.h"
#include "render3d/models/glb.h"
#include "render3d/models/memory.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <format>

namespace vyr::render3d {
namespace {

using Source = ModelLibrary::Source;

// A box round the origin that stands on the ground, of that size in pixels.
std::string boxFile(float width, float height, float depth, const std::string& nodes = R"({"mesh":0})") {
    std::vector<float> corners;
    // At 32 pixels to the unit, half of the width is width / 64, while the height counts in full
    // from the ground.
    const float x = width / 64, y = height / 32, z = depth / 64;
    for (const float up : {0.0f, y})
        corners.insert(corners.end(), {-x, up, -z, x, up, -z, x, up, z, -x, up, z});
    GlbMaker glb;
    const std::string position = glb.floats("VEC3", 3, corners);
    // The floor, the top and the two sides across z; the other two sides are open. Corners 0 to 3
    // are the floor and 4 to 7 the top. The 24 indices become 24 vertices, the first six of them
    // the floor.
    const std::string indices = glb.accessor<std::uint8_t>(
        "SCALAR", 5121, {0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7, 0, 1, 5, 0, 5, 4, 2, 3, 7, 2, 7, 6}, 1);
    return glb.file(std::format(
        R"("meshes":[{{"primitives":[{{"attributes":{{"POSITION":{}}},"indices":{}}}]}}],"nodes":[{}])",
        position, indices, nodes));
}

class Library : public testing::Test {
protected:
    Library() {
        name(testworld::Palace, "ROYAL PALACE");
        name(testworld::Barracks, "OLD BARRACKS");
        // From pack/models/building this leads up to the secret.glb that one test puts beside the
        // pack.
        name(testworld::Wall, "../../../secret");
    }
    void name(int building, std::string_view text) {
        // Only the characters are copied, with no closing zero, so a name shorter than the one
        // already there would keep the old one's tail.
        std::ranges::copy(text, rules.templates.image.begin() + 46196 + 450 * building);
    }
    void model(const std::string& file, float width = 20, float height = 10, float depth = 20) {
        test::writeText(folder / file, boxFile(width, height, depth));
    }
    bool load() { return library.load(Source::GltfPack, "", (folder / "pack").string()); }
    // A type without a model has -1, which turns into a huge index here, so at() throws and the
    // test fails.
    const Model3D& building(int type) {
        return library.models.at(
            static_cast<std::size_t>(library.buildingModel.at(static_cast<std::size_t>(type))));
    }

    test::TempDir folder;
    testworld::Data rules;
    testworld::Game game{64, 64, 0, rules};
    // Built from the rules, so `rules` has to stand above it.
    ModelLibrary library{rules.templates};
};

TEST_F(Library, ReadsAtFirstWhatTheWorldNeedsAndTheRestWhenItAppears) {
    for (const char* unit : {"Tank", "Harvester", "Light_infantry"})
        model(std::string("pack/models/unit/") + unit + ".glb");
    model("pack/models/building/ROYAL_PALACE.glb", 90, 40, 90);
    model("pack/models/prop/CRATE.glb");
    model("secret.glb");
    // The mask 2 has only bit 1 set, while side 0 below plays house 0. This keeps what the side
    // could build out of the wanted models.
    for (int type = 0; type < testworld::UnitTypes; ++type) rules.templates.unit(type).houseMask = 2;
    for (int type = 0; type < testworld::BuildingTypes; ++type) rules.templates.building(type).houseMask = 2;
    game.world.sides[0].house = 0;
    game.unit(0, testworld::Harvester, 5, 5);
    library.lazy = true;
    // Taken after the harvester is placed and before load(), as load() goes by this list when the
    // library is lazy.
    library.wanted = wantedFor(rules.templates, game.world);
    ASSERT_TRUE(load());
    EXPECT_EQ(library.models.size(), 2u); // the harvester and the crate
    EXPECT_GE(library.crateModel, 0);
    // A type counts as having a model as soon as its file is known. The height of -1 shows that it
    // is not read yet.
    EXPECT_TRUE(library.hasUnitModel(testworld::Tank));
    EXPECT_EQ(library.unitModelHeight(testworld::Tank), -1);
    EXPECT_NEAR(library.unitModelHeight(testworld::Harvester), 10, 0.01f);
    EXPECT_FALSE(library.hasBuildingModel(testworld::Wall)); // its name leads out of the pack
    EXPECT_FALSE(library.loadPending(game.world));

    game.unit(3, testworld::Tank, 9, 9);
    // A second tank needs no second model: the tank and the palace bring the count from 2 to 4.
    game.unit(4, testworld::Tank, 12, 9);
    game.building(1, testworld::Palace, 20, 20);
    EXPECT_TRUE(library.loadPending(game.world));
    EXPECT_EQ(library.models.size(), 4u);
    EXPECT_NEAR(library.unitModelHeight(testworld::Tank), 10, 0.01f);
    EXPECT_EQ(library.decks.at(3).cols, 46);
    // Cell (20, 20) of the 46 columns lies near the middle of the palace, under its roof 40 pixels
    // up.
    EXPECT_EQ(library.decks.at(3).heights.at(46 * 20 + 20), 0); // the roof is too high to stand on
    EXPECT_FALSE(library.loadPending(game.world));

    const int slot = game.unit(0, testworld::Harvester, 7, 7);
    game::Unit& carrier = game.world.sides[0].units[static_cast<std::size_t>(slot)];
    carrier.flags |= game::unit::ShowsCargo;
    // Cargo has to be found too: the soldier stands nowhere in the world, only in the delivery
    // that the carrier shows, picked by the last digit of stillTicks.
    game.world.sides[0].deliveries[carrier.stillTicks % 10].types[0] = testworld::Infantry;
    EXPECT_TRUE(library.loadPending(game.world));

    EXPECT_FALSE(library.spriteInfantry(testworld::Infantry));
    library.infantryAsSprites = true;
    // The model has been read by now, but the option hides it.
    EXPECT_FALSE(library.hasUnitModel(testworld::Infantry));
}

TEST_F(Library, BuildingsStandOnTheirCells) {
    name(testworld::Silo, "SILO");
    name(testworld::Radar, "RADAR");
    // 0x31 sets bits 0, 4 and 5, with rows four bits apart: one cell above two.
    rules.templates.building(testworld::Radar).placementMask = 0x31; // an L of three cells
    model("pack/models/building/SILO.glb", 80, 10, 60);
    model("pack/models/building/RADAR.glb", 60, 10, 60);
    model("pack/models/building/ROYAL_PALACE.glb", 40, 10, 40);
    model("pack/models/building/OLD_BARRACKS.glb", 80, 10, 60);
    test::writeText(folder / "pack/models.ini", "[OLD_BARRACKS]\nfit=off\nx=1\n[ROYAL_PALACE]\nglow=blink\n");
    ASSERT_TRUE(load());
    float x0 = 0, z0 = 0, x1 = 0, z1 = 0;
    ASSERT_TRUE(planBounds(building(testworld::Silo), x0, z0, x1, z1));
    // The box is 80 wide and gets shrunk, evenly about its middle.
    EXPECT_NEAR(x1 - x0, 66, 0.5f); // a little over its 64
    EXPECT_NEAR(x0 + x1, 0, 0.01f);
    ASSERT_TRUE(planBounds(building(testworld::Radar), x0, z0, x1, z1));
    // 60 would fit the width of two cells, but the missing corner of the L makes it smaller.
    EXPECT_LT(x1 - x0, 60);
    ASSERT_TRUE(planBounds(building(testworld::Barracks), x0, z0, x1, z1));
    // With the fit off the 80 pixels stay: half of them is 40, and x=1 moves the box by 32.
    EXPECT_NEAR(x1, 72, 0.01f);
    EXPECT_EQ(library.buildingGlowBlink(testworld::Palace), GltfAdjust::Glow::Blink);
}

TEST_F(Library, TheLaidOverPackWinsAndShowsDamage) {
    model("pack/models/building/ROYAL_PALACE.glb", 40, 10, 40);
    model("over/models/building/ROYAL_PALACE.glb", 90, 20, 130);
    model("over/models/building/ROYAL_PALACE_damaged.glb", 90, 15, 130);
    model("over/models/building/ROYAL_PALACE_lod1.glb", 90, 20, 130);
    model("over/models/building/EMPEROR_BARRACKS.glb", 60, 30, 60);
    model("pack/models/building/OLD_BARRACKS.glb", 60, 10, 60);
    library.reimaginedRoot = (folder / "over").string();
    ASSERT_TRUE(load());
    EXPECT_EQ(library.reimaginedCount, 2);
    // The simplified body comes from the _lod1 file, which does not become a building of its own.
    EXPECT_FALSE(building(testworld::Palace).simplifiedBody.empty());
    EXPECT_LT(library.fits.at(static_cast<std::size_t>(library.buildingModel[testworld::Palace])).scale, 1);

    // House 3 is the one whose buildings look for a file with EMPEROR_ before the name.
    game.world.sides[2].house = 3;
    game::Building& palace = game.buildingAt(0, game.building(0, testworld::Palace, 5, 5));
    palace.health = 500;
    // 500 still shows the whole palace; one point less shows the damaged one.
    EXPECT_EQ(library.modelOf(palace, nullptr), library.buildingModel[testworld::Palace]);
    palace.health = 499;
    const int damaged = library.modelOf(palace, nullptr);
    EXPECT_EQ(library.models.at(static_cast<std::size_t>(damaged)).name, "ROYAL_PALACE_damaged");
    // Both states share one scale, or the palace would change its size when it is hit.
    EXPECT_EQ(library.fits.at(static_cast<std::size_t>(damaged)).scale,
              library.fits.at(static_cast<std::size_t>(library.buildingModel[testworld::Palace])).scale);
    // A palace being sold leaves the damaged model, even at the same health.
    palace.flags |= game::building::Selling;
    EXPECT_NE(library.modelOf(palace, nullptr), damaged);

    game::Building& barracks = game.buildingAt(2, game.building(2, testworld::Barracks, 12, 5));
    game::Building& others = game.buildingAt(0, game.building(0, testworld::Barracks, 16, 5));
    // The barracks of house 3 were not there at load(), so their own model is read only now. Side
    // 0 keeps the common one.
    EXPECT_TRUE(library.loadPending(game.world));
    EXPECT_EQ(library.models.at(static_cast<std::size_t>(library.modelOf(barracks, nullptr))).name,
              "EMPEROR_BARRACKS");
    EXPECT_EQ(library.modelOf(others, nullptr), library.buildingModel[testworld::Barracks]);
    EXPECT_FALSE(library.loadPending(game.world));
}

TEST_F(Library, DamagedFilesOfTheLaidOverPackDoNotHideTheOthers) {
    model("pack/models/unit/Tank.glb");
    model("pack/models/building/ROYAL_PALACE.glb", 90, 10, 90);
    model("over/models/building/ROYAL_PALACE_damaged.glb", 90, 15, 130);
    // Four bytes that begin like a model but cannot be read. The file of the lower pack has to
    // step in.
    test::writeText(folder / "over/models/unit/Tank.glb", "glTF");
    test::writeText(folder / "over/models/building/ROYAL_PALACE.glb", "glTF");
    library.reimaginedRoot = (folder / "over").string();
    ASSERT_TRUE(load());
    EXPECT_NEAR(library.unitModelHeight(testworld::Tank), 10, 0.01f);
    EXPECT_GE(library.buildingModel[testworld::Palace], 0);
    // The lower palace is shown whole at any health, since the damaged file was made for the one
    // that failed.
    EXPECT_EQ(library.damagedModel[testworld::Palace], -1); // it belongs to the other palace
}

TEST_F(Library, PosesBecomeAnAnimationOrMeshes) {
    const auto nodes = [](float x) {
        return std::format(R"({{"name":"arm","mesh":0,"translation":[{},0,0]}})", x);
    };
    test::writeText(folder / "pack/models/unit/Tank.glb", boxFile(20, 10, 20, nodes(0)));
    test::writeText(folder / "pack/variants/Tank_pose02.glb", boxFile(20, 10, 20, nodes(3)));
    // With one digit this is not a pose file: the values for pose 1 below stay at 0 instead of 3.
    test::writeText(folder / "pack/variants/Tank_pose1.glb", boxFile(20, 10, 20, nodes(3)));
    test::writeText(folder / "pack/variants/Tank_row04.glb", boxFile(20, 10, 20, nodes(0)));
    test::writeText(folder / "pack/models/unit/Tank.anim.json",
                    R"({"frames":{"1":{"anim":"pose"},"2":{"anim":"walk"}}})");
    ASSERT_TRUE(load());
    const ModelLibrary::AnimInfo& info = library.animInfo.at(0);
    // The highest number counts, not the number of files: row04 makes room for poses 0 to 4.
    EXPECT_EQ(info.poseCount, 5);
    EXPECT_TRUE(info.artRows);
    EXPECT_EQ(info.poseAnim, 0);
    // One entry for each frame up to the highest, 2. The model has neither "pose" nor "walk", so
    // none leads to an animation.
    EXPECT_EQ(info.frameAnims, (std::vector<std::int32_t>{-1, -1, -1}));
    const auto& channels = library.models[0].skeleton.animations.at(0).channels;
    ASSERT_EQ(channels.size(), 3u);
    // Three floats for each of the five poses. Only pose 2 moves the arm; poses without a file
    // repeat the model's own place.
    EXPECT_EQ(channels[0].values, (std::vector<float>{0, 0, 0, 0, 0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0}));
    ASSERT_EQ(library.models[0].meshPoses.size(), 5u);
    EXPECT_EQ(library.models[0].meshPoses[4].vertices.size(), 24u);
    // Pose 2 differs only in where its node stands and is covered by the animation. The row file
    // is kept as a mesh.
    EXPECT_TRUE(library.models[0].meshPoses[2].empty());
}

TEST_F(Library, FlyersBeatTheirWings) {
    // The three rows are 10, 14 and 18 pixels high, so the height of a pose tells which row it
    // comes from.
    for (const int pose : {0, 1, 2})
        test::writeText(folder / std::format("pack/variants/Ornithopter_row{:02}.glb", pose),
                        boxFile(20, 10.0f + 4 * static_cast<float>(pose), 20));
    model("pack/models/unit/Ornithopter.glb", 20, 14, 20);
    ASSERT_TRUE(load());
    const ModelLibrary::AnimInfo& info = library.animInfo.at(0);
    // The beat follows the three rows and fills poses 3 to 18, which is 16 steps; the blurred
    // wings start at 19.
    EXPECT_EQ(info.wingBeat, 3);
    EXPECT_EQ(info.wingBlur, 19);
    ASSERT_EQ(library.models[0].meshPoses.size(), 21u);
    // Step 4 is a quarter of the beat, where the wings are highest. Vertex 6 is the first one of
    // the top.
    EXPECT_NEAR(library.models[0].meshPoses[3 + 4].vertices[6].position.y, 18, 0.01f);
    EXPECT_EQ(library.models[0].meshPoses[19].vertices.size(), 18u); // all but the floor
}

TEST_F(Library, WallsJoin) {
    game::Building* walls[3];
    for (int i = 0; i < 3; ++i) walls[i] = &game.buildingAt(0, game.building(0, testworld::Wall, 10 + i, 10));
    // The walls stand at x = 10, 11 and 12. The middle one touches both others yet is 6, not 1 +
    // 2, so the shape is no plain sum of its neighbours.
    EXPECT_EQ(render::wallShape(game.world, rules.templates, *walls[0]), 1);
    EXPECT_EQ(render::wallShape(game.world, rules.templates, *walls[1]), 6);
    EXPECT_EQ(render::wallShape(game.world, rules.templates, *walls[2]), 2);
}

TEST_F(Library, ForgetsEverythingWithTheNextLoad) {
    const auto bytes = [] { return render::mem::get(render::mem::Cat::ModelCpuGeometry); };
    // The counter covers the whole program, so it is compared with its value before the first load
    // and not with 0.
    const std::int64_t before = bytes();
    model("pack/models/unit/Tank.glb");
    test::writeText(folder / "pack/models/unit/Harvester.glb", "no model");
    ASSERT_TRUE(load());
    // One unreadable file costs only its own unit; load() still succeeds.
    EXPECT_EQ(library.unitModel[testworld::Harvester], -1);
    EXPECT_GT(bytes(), before);
    EXPECT_FALSE(library.load(Source::Ps1Disc, (folder / "none.bin").string(), ""));
    // A failed load leaves nothing of the pack that was shown before.
    EXPECT_FALSE(library.active());
    ASSERT_TRUE(load());
    // The tank is there once: the second load starts from empty lists instead of adding to them.
    EXPECT_EQ(library.models.size(), 1u);
    EXPECT_TRUE(library.load(Source::None, "", ""));
    // Loading no source counts as success and gives back all the memory that was counted.
    EXPECT_EQ(bytes(), before);
    EXPECT_FALSE(library.hasUnitModel(testworld::Tank));
}

} // namespace
} // namespace vyr::render3d
