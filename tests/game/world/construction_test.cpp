/*
 * Builds worlds in three ways and looks at them before a single tick has run: from bare
 * dimensions, from a map with its mission, and from a map with a skirmish setup. Map supplies a
 * blank set of input files; a test writes special codes into its cells, gives those codes a
 * meaning where needed and hands the parts to the constructor. Its sides differ in credits, so a
 * mix-up between them would show.
 */
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

TEST(World, TheGeneratorGivesTheSequenceEveryPeerExpects) {
    World world(4, 4, {}, 0);
    EXPECT_EQ(world.draw(), 41);
    // A draw moves the seed to seed * 214013 + 2531011 and returns bits of its upper half: 1
    // becomes 2745024, and 2745024 >> 16 is 41.
    EXPECT_EQ(world.seed, 2745024u);
    EXPECT_EQ(world.draw(), 18467);
    EXPECT_EQ(world.draw(), 6334);
    EXPECT_EQ(world.seed, 415139642u);
}

TEST(World, AnEmptyOneHasEightHostileSides) {
    const World world(64, 64, data().rules(), 3);
    EXPECT_EQ(world.ticks, 0u);
    EXPECT_EQ(world.seed, 1u);
    for (int a = 0; a < kSides; ++a) {
        EXPECT_EQ(world.sides[a].house, a);
        EXPECT_TRUE(world.sides[a].present);
        for (int b = 0; b < kSides; ++b) EXPECT_EQ(world.hostile(a, b), a != b);
    }
}

namespace {

// A 32 x 32 map of plain rock with the given special codes.
struct Map {
    vyr::formats::MapFile file;
    vyr::formats::MisFile mission{};
    vyr::formats::TileAtr attributes{};
    TileData codes{};

    Map() {
        file.width = file.height = 32;
        file.cells.resize(32 * 32);
        attributes.attributes.fill(kRock);
        // Filler for codes without a meaning; a test overwrites the entries it uses, as with code
        // 100, which becomes a yard of side 3.
        for (auto& code : codes) code = {0xffff, 0xff, 0xff};
        for (int i = 0; i < kSides; ++i) {
            mission.house[i] = static_cast<u8>(i);
            mission.credits[i] = 1000 * i;
            for (int j = 0; j < kSides; ++j) mission.alliance[i][j] = i != j;
        }
        mission.timer = -1;
    }
    // The row length is fixed at 32, so this must not be called after file.width has been changed.
    void put(int x, int y, int special) {
        file.cells[static_cast<std::size_t>(y) * 32 + x].special = static_cast<u16>(special);
    }
};

} // namespace

TEST(World, AMissionPlacesWhatItsMapSays) {
    Map map;
    map.put(3, 4, 0x4000 | Tank | 2 << 6 | 2 << 9);         // side 2, facing 8
    map.put(10, 10, 0x2000 | GunTurret | 1 << 7 | 3 << 10); // side 1, turret facing 24
    map.put(20, 20, 1);                                     // thin spice
    map.put(5, 5, 100);
    map.codes[100] = {Yard, 3, 128};
    map.put(25, 5, 60); // a slab of concrete
    map.codes[60] = {0, 0, 0};

    const World world(map.file, map.mission, map.attributes, map.codes, data().rules(), 3, 11, 7);
    EXPECT_EQ(world.difficulty, 2);
    EXPECT_EQ(world.playAsSide, -1) << "side 11 is side 3, who is played anyway";
    const Unit& tank = world.sides[2].units[world.sides[2].first(SlotKind::Unit)];
    EXPECT_EQ(tank.type, static_cast<u32>(Tank));
    EXPECT_EQ(tank.facing, 8);
    // Positions are 16.16 fixed point pixels, here at the middle of a 32 pixel cell: 3 * 32 + 16
    // is 112.
    EXPECT_EQ(tank.x, 112 << 16);
    EXPECT_EQ(tank.y, 144 << 16);
    EXPECT_EQ(world.sides[1].buildings[world.sides[1].first(SlotKind::Building)].turretFacing, 24);
    EXPECT_EQ(world.sides[3].groupCount[Yard], 1);
    EXPECT_EQ(world.cellAt(20, 20)->flags, 0x216000u);
    // The code lies at 25, 5; the slab spreads from there at least one cell right and down.
    EXPECT_TRUE(world.cellAt(26, 6)->flags & cell::Concrete);
    EXPECT_EQ(world.sides[5].credits, 5000);
}

TEST(World, ASkirmishSeatsItsPlayersFarApart) {
    Map map;
    // Positions are numbered row by row, not in the order given here: 5, 5 is 0, then 7, 5 is 1,
    // then 5, 27 is 2 and 27, 27 is 3.
    for (const auto& [x, y] : {std::pair{5, 5}, {7, 5}, {27, 27}, {5, 27}}) map.put(x, y, 23);
    vyr::formats::TechPos tech{};
    for (auto& level : tech.levels) level.fill({{255, 255, 255}, 0, 0});
    tech.levels[4][0] = {{Infantry, Tank, Launcher}, 1, 0};
    SkirmishSetup setup;
    setup.techPositions = &tech;
    setup.techLevel = 4;
    setup.startingUnits = 10;
    setup.credits = 5000;
    setup.aiPlayers = 2;
    setup.players = {{.house = 5, .colour = 1, .startPosition = 0}, {.house = 1, .colour = 2}};
    const World world(map.file, map.mission, map.attributes, map.codes, data().rules(), setup);

    EXPECT_EQ(world.humanMask, 3);
    EXPECT_EQ(world.sides[0].house, 2);
    EXPECT_EQ(world.sides[0].credits, 5000);
    EXPECT_EQ(world.sides[2].credits, 10500);
    EXPECT_EQ(world.sides[0].unitsAlive[Launcher], 1);
    EXPECT_EQ(world.sides[1].unitsAlive[Tank], 1);
    for (int side = 0; side < 4; ++side) EXPECT_EQ(world.sides[side].unitsAlive[Mcv], 1);
    EXPECT_EQ(world.sides[4].unitCount, 0);
    const auto mcv = [&](int side) {
        return world.sides[side].units[world.sides[side].first(SlotKind::Unit)];
    };
    EXPECT_LT(mcv(0).cellX, 10);
    // Both lower corners are 22 rows away from 5, 5, but 27, 27 is also 22 columns away, and a
    // cellX above 20 singles it out.
    EXPECT_GT(mcv(1).cellX, 20) << "the corner farthest from player 0";

    // Who leaves his place to the game gets none that another one chose.
    setup.players = {{.house = 0, .colour = 1}, {.house = 1, .colour = 2, .startPosition = 2}};
    // One seed could miss the taken place by luck, so eight are tried.
    for (setup.seed = 1; setup.seed < 9; ++setup.seed) {
        const World other(map.file, map.mission, map.attributes, map.codes, data().rules(), setup);
        const Side& side = other.sides[1];
        const Unit& second = side.units[side.first(SlotKind::Unit)];
        EXPECT_LT(second.cellX, 10);
        EXPECT_GT(second.cellY, 20);
    }
}

TEST(World, AMapTooLargeForEightBitCellsIsRefused) {
    Map map;
    map.file.width = kLargestMap + 1;
    // The cells are made to match the new width, so that the width alone is the reason for the
    // refusal.
    map.file.cells.resize(static_cast<std::size_t>(map.file.width) * map.file.height);
    EXPECT_THROW(World(map.file, map.mission, map.attributes, map.codes, data().rules(), 0, -1, 1),
                 std::runtime_error);
}
