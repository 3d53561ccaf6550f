/*
 * Draws small scenes through the map renderer and judges them by pixels read back. Most tests take
 * one picture, change a single thing in the world or in the map's settings, take another and
 * compare. Flat ground and a loud background colour make sure that a difference comes from the
 * object under test. The last test needs no picture: it asks directly which colour slot each side
 * gets.
 */
#include "render/battlefield/map_renderer.h"

#include "formats/data/templates.h"
#include "render/battlefield/battle_scene.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

using namespace vyr;
using namespace testworld;
using render::Colour;
using test::BattleScene;
using test::TestScreen;

namespace {

constexpr Colour kMagenta = render::rgba(255, 0, 255);

// A snapshot: the constructor clears, draws and copies the screen, so the picture stays as it was
// when the scene changes later. This lets two states of one scene be compared.
struct Picture {
    explicit Picture(BattleScene& scene, const render::Camera& camera, Colour background = kMagenta) {
        scene.screen.clear(background);
        scene.draw(camera);
        surface.reset(scene.screen.read());
    }
    Colour at(int x, int y) const {
        // The pitch counts bytes, and rows may be padded, so the row is found in bytes before the
        // cast to whole pixels.
        return reinterpret_cast<const Colour*>(static_cast<const std::uint8_t*>(surface->pixels) +
                                               y * surface->pitch)[x];
    }
    int light(int x, int y) const {
        return render::redOf(at(x, y)) + render::greenOf(at(x, y)) + render::blueOf(at(x, y));
    }
    // Exact, pixel by pixel. Both pictures must have the same size, as only this one's is used for
    // the bounds.
    bool operator==(const Picture& other) const {
        for (int y = 0; y < surface->h; ++y)
            for (int x = 0; x < surface->w; ++x)
                if (at(x, y) != other.at(x, y)) return false;
        return true;
    }

    struct Free {
        void operator()(SDL_Surface* s) const { SDL_DestroySurface(s); }
    };
    std::unique_ptr<SDL_Surface, Free> surface;
};

// Plain ground, so that everything else stands out.
void flatten(BattleScene& scene) {
    for (game::Cell& cell : scene.game.world.cells) cell.tile = test::Blue;
}

Colour houseColour(int side) {
    return test::battleArt().colours[side][11];
}

// Near zero for greys, positive towards red and negative towards blue.
int redness(Colour colour) {
    return render::redOf(colour) - render::blueOf(colour);
}

} // namespace

TEST(MapRenderer, TilesMeetWithoutSeamsAtOddZooms) {
    for (const bool hq : {false, true}) {
        BattleScene scene(200, 120, hq ? TestScreen::Gpu : TestScreen::Software, hq);
        for (std::size_t i = 0; i < scene.game.world.cells.size(); ++i)
            scene.game.world.cells[i].tile = i % 2 ? test::Red : test::Blue;
        const Picture picture(scene, {10, 0, 1.37f});
        std::vector<int> starts;
        for (int x = 1; x < 200; ++x) {
            EXPECT_NE(picture.at(x, 60), kMagenta) << x;
            if ((redness(picture.at(x, 60)) > 50) != (redness(picture.at(x - 1, 60)) > 50))
                starts.push_back(x);
        }
        // A tile is 32 * 1.37 = 43.84 pixels wide, and the camera's 13.7 counts as 14. The edges
        // fall at 29.84, 73.68, 117.52 and 161.36, rounded to whole pixels.
        EXPECT_THAT(starts, testing::ElementsAre(30, 74, 118, 161)) << hq;
    }
}

TEST(MapRenderer, DrawsLaterSidesBehindEarlierOnesOnOneRow) {
    BattleScene scene(200, 200);
    flatten(scene);
    scene.game.building(3, PowerPlant, 2, 2);
    const auto unitOnRow = [&](int side) {
        Unit& unit = scene.game.at(side, scene.game.unit(side, Tank, 9, 9));
        // Positions have 16 fraction bits, so 112 << 16 is world pixel 112.
        unit.x = 112 << 16;
        unit.y = 64 << 16; // the building's row
        return &unit;
    };
    const render::Camera camera{0, 0, 1};
    const Colour roof = Picture(scene, camera).at(112, 62);
    Unit* own = unitOnRow(3);
    EXPECT_EQ(Picture(scene, camera).at(112, 62), roof); // behind the building of its own side
    own->y += 1 << 16;
    EXPECT_NE(Picture(scene, camera).at(112, 62), roof); // one row further down it stands before it
    // Put back behind the building, so that the next change can come only from the unit of side 2.
    own->y -= 1 << 16;
    unitOnRow(2);
    EXPECT_NE(Picture(scene, camera).at(112, 62), roof);
}

TEST(MapRenderer, ACloakedEnemyLeavesNoTrace) {
    for (const bool original : {false, true}) {
        BattleScene scene(200, 200);
        scene.map.originalLook = original;
        scene.map.shroudOn = true;
        const render::Camera camera{0, 0, 1};
        // The scene without the unit is the measure for everything below.
        const Picture empty(scene, camera);
        Unit& unit = scene.game.at(1, scene.game.unit(1, StealthRaider, 3, 3));
        unit.selected = false;
        // Seen uncloaked first: without this, the equality that follows would also hold for a unit
        // that is never drawn.
        EXPECT_FALSE(Picture(scene, camera) == empty);
        unit.flags |= game::unit::Cloaked;
        EXPECT_TRUE(Picture(scene, camera) == empty);
        scene.map.viewerSide = 1; // its owner sees it, half transparent
        EXPECT_FALSE(Picture(scene, camera) == empty);
    }
}

TEST(MapRenderer, HidesUnexploredGroundAndDarkensItsEdge) {
    BattleScene scene(128, 64, TestScreen::Gpu);
    flatten(scene);
    scene.map.shroudOn = true;
    scene.game.world.cells[0].shroudByte = 1;
    scene.game.world.cells[1].shroudByte = 0x12;
    // Cell 64 is the first of the second row, which is why 16, 48 is looked at below.
    scene.game.world.cells[64].shroudByte = 0x11; // the low half alone says "unexplored"
    const Picture picture(scene, {0, 0, 1});
    EXPECT_EQ(picture.light(16, 16), 0);
    EXPECT_EQ(picture.light(16, 48), 0);
    // Cell 1 is partly covered: its top is darker than its bottom, and its middle darker than the
    // open cell 2.
    EXPECT_LT(picture.light(48, 2), picture.light(48, 30));
    EXPECT_LT(picture.light(48, 16), picture.light(80, 16));
    EXPECT_GT(picture.light(80, 16), 600);
}

TEST(MapRenderer, ASiloShowsHowFullTheStoresAre) {
    BattleScene scene(100, 100);
    scene.game.building(0, Silo, 0, 1);
    Side& side = scene.game.world.sides[0];
    const render::Camera camera{0, 0, 1};
    std::vector<Colour> stripes;
    // The last pair is as full as the third with far larger numbers. Their product, 4 * 10^12,
    // does not fit into 32 bits, so a fill level worked out that way would go wrong.
    for (const auto& [spice, storage] :
         {std::pair{0, 1000}, {400, 1000}, {1000, 1000}, {2'000'000, 2'000'000}}) {
        side.spice = spice;
        side.storage = storage;
        stripes.push_back(Picture(scene, camera).at(50, 40));
    }
    EXPECT_NE(stripes[0], stripes[2]);
    EXPECT_NE(stripes[1], stripes[2]);
    EXPECT_EQ(stripes[2], stripes[3]);
    EXPECT_EQ(stripes[2], houseColour(0));
}

TEST(MapRenderer, ASideWithoutStoresHasNoPips) {
    BattleScene scene(100, 100);
    scene.map.originalLook = true;
    scene.game.buildingAt(0, scene.game.building(0, Silo, 0, 1)).selected = 1;
    Side& side = scene.game.world.sides[0];
    // Draws the same silo for its owner and for another side; any difference is something only the
    // owner gets to see.
    const auto ownerSeesMore = [&](i32 storage) {
        side.storage = storage;
        scene.map.viewerSide = 0;
        const Picture own(scene, {0, 0, 1});
        scene.map.viewerSide = 1;
        return !(Picture(scene, {0, 0, 1}) == own);
    };
    EXPECT_TRUE(ownerSeesMore(1000));
    // With no storage there is nothing to divide by, so no fill level exists.
    EXPECT_FALSE(ownerSeesMore(0));
}

// A building whose pictures come from an art pack rises out of the sand.
TEST(MapRenderer, APackBuildingRisesBehindAStraightEdge) {
    BattleScene scene(120, 120);
    flatten(scene);
    const int slot = scene.game.building(0, PowerPlant, 1, 1);
    Building& building = scene.game.buildingAt(0, slot);
    building.flags |= game::building::BuildingUp;
    scene.map.originalLook = false;
    scene.map.healthBarMode = 0;
    const int first = test::battleArt().rules.templates.buildingArtFrames[PowerPlant];
    // The marks are set on the cached sprites themselves, so every later draw finds them.
    for (const int frame : {first, first + 1}) // the cache would mark them so
        const_cast<render::Sprite*>(scene.sprites.get(frame, 0))->fromPack = true;

    const render::Camera camera{0, 0, 1};
    // Walks down a column over the bright ground and returns the first darker row, which is the
    // top of the building at that stage. A smaller result means a higher building; 119 means that
    // nothing was found.
    const auto top = [&](int stage, int x) {
        building.sellCountdown = static_cast<u8>(stage); // of 30
        const Picture picture(scene, camera);
        int y = 0;
        while (y < 119 && picture.light(x, y) > 600) ++y;
        return y;
    };
    const int ground = top(1, 64), half = top(15, 64), full = top(28, 64);
    // The building's cell starts at row 32; up to 5 rows are allowed for the jagged edge.
    EXPECT_GE(ground, 32 - 5); // the edge is jagged
    EXPECT_LT(half, ground);
    EXPECT_LT(full, half);
    EXPECT_EQ(full, top(28, 50)); // straight at the end
    EXPECT_EQ(full, top(30, 64));
    building.sellCountdown = 15;
    const Picture rising(scene, camera);
    // The same stage drawn twice must match exactly: an edge rolled anew for each frame would
    // flicker.
    EXPECT_TRUE(Picture(scene, camera) == rising);
}

class ShadowsAtDusk : public testing::TestWithParam<TestScreen::Kind> {};

INSTANTIATE_TEST_SUITE_P(OnEachRenderer, ShadowsAtDusk,
                         testing::Values(TestScreen::Software, TestScreen::Gpu));

TEST_P(ShadowsAtDusk, AreNoDarkerWhereTheyOverlap) {
    BattleScene scene(200, 200, GetParam(), true);
    flatten(scene);
    scene.map.healthBarMode = 0;
    const render::SceneLight dusk =
        render::sceneLight(render::TimeOfDay::Dusk, render::LightingStyle::Modern, 0, false);
    scene.map.sceneLight = &dusk;
    const render::Camera camera{0, 0, 2};
    // Finds the darkest ground in the picture. Coloured pixels are left out, and so are those of
    // 240 or less, which are too dark to be counted as shadow.
    const auto darkest = [&] {
        const Picture picture(scene, camera);
        int least = 765;
        for (int y = 0; y < 200; ++y) {
            for (int x = 0; x < 200; ++x) {
                const Colour c = picture.at(x, y);
                const bool grey = std::abs(redness(c)) < 12; // ground in shadow; the tanks are blue
                if (grey && picture.light(x, y) > 240) least = std::min(least, picture.light(x, y));
            }
        }
        return least;
    };
    const auto tank = [&](int x, int y) {
        Unit& unit = scene.game.at(0, scene.game.unit(0, Harvester, 1, 1));
        unit.x = x << 16;
        unit.y = y << 16;
    };
    // Bare ground, measured before any unit stands on it.
    const int open = darkest();
    tank(40, 40);
    // What the cache knows of an art pack's pictures
    const int frame = test::battleArt().rules.templates.unitArtFrames[Harvester];
    // Both units share this sprite, so the measures set here shape both shadows.
    auto* body = const_cast<render::Sprite*>(scene.sprites.get(frame, 0));
    body->packHotspot = true;
    body->top = 8;
    body->bottom = 32;
    body->left = 12;
    body->right = 28;
    const int one = darkest();
    EXPECT_LT(one, open - 60);
    scene.screen.save("shadow_one");
    tank(44, 44);
    // The second unit stands only 4 pixels away both ways, so the shadows overlap. Darkening the
    // ground once for each would take the overlap well below the value for one.
    EXPECT_NEAR(darkest(), one, 12);
    scene.screen.save("shadow_two");
}

TEST(MapRenderer, ColoursOfPlayersFollowTheirChoice) {
    Game game;
    game.world.sides[2].house = 5;
    // Side 0 has chosen 3, side 2 has no choice and gets its house's colour, and side 3 has a
    // colour value of its own and gets slot 11. The 9 of side 4 counts as no choice.
    game.world.sideColours = {3, -1, -1, 0x10ff00aa, 9, 0, 0, 0};
    EXPECT_EQ(render::colourSlotOf(game.world, 0), 3);
    EXPECT_EQ(render::colourSlotOf(game.world, 2), 5);
    EXPECT_EQ(render::colourSlotOf(game.world, 3), 11);
    EXPECT_EQ(render::colourSlotOf(game.world, 4), game.world.sides[4].house);
    // Side 8 lies past the eight entries and must give 0 rather than be looked up.
    EXPECT_EQ(render::colourSlotOf(game.world, 8), 0);

    // No enemy in a large skirmish wears the player's colour, whatever his house.
    game.world.skirmish = 1;
    game.world.sides[6].house = game.world.sides[7].house = 0;
    // Colours 0, 1, 3, 6, 2 and 5 are taken, among them that of house 0. The two sides without a
    // choice get the free ones in order, 4 and then 7.
    game.world.sideColours = {0, 1, 3, 6, 2, 5, -1, -1};
    EXPECT_EQ(render::colourSlotOf(game.world, 6), 4);
    EXPECT_EQ(render::colourSlotOf(game.world, 7), 7);
    // Now only 0 is left over for the last side.
    game.world.sideColours = {4, 1, 3, 6, 2, 7, 5, -1};
    EXPECT_EQ(render::colourSlotOf(game.world, 7), 0);
}
