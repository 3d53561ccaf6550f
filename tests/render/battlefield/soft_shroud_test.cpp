#include "render/battlefield/soft_shroud.h"

#include "game/support/flat_world.h"
#include "render/battlefield/battle_scene.h"

#include <gtest/gtest.h>

using namespace vyr;
using render::ShroudField;

namespace {

struct Field : ShroudField {
    static constexpr int kSide = 40; // cells
    std::vector<std::uint8_t> shroud = std::vector<std::uint8_t>(kSide * kSide, 17);

    explicit Field(std::size_t sources = 0) { reset(kSide, kSide, sources, {}); }
    void reveal(int x0, int y0, int x1, int y1) {
        for (int y = y0; y < y1; ++y) std::fill_n(&shroud[y * kSide + x0], x1 - x0, 0);
    }
    void step(float seconds, bool jump = false, std::span<const Source> sources = {}) {
        update(shroud, sources, seconds, true, jump);
    }
    float dark(float cellX, float cellY) const { return darknessAt(cellX * 32, cellY * 32); }
};

} // namespace

TEST(SoftShroud, DarkensSmoothlyTowardsUnexploredGround) {
    Field field;
    field.reveal(0, 0, 20, 40);
    field.step(0);
    EXPECT_EQ(field.dark(10, 20), 0);
    EXPECT_EQ(field.dark(20.5f, 20), 1);
    EXPECT_EQ(field.dark(-1, 20), 1);
    for (float x = 16; x < 20; x += 0.25f) {
        EXPECT_LE(field.dark(x, 20), field.dark(x + 0.25f, 20)) << x;
        EXPECT_LT(field.dark(x + 0.25f, 20) - field.dark(x, 20), 0.35f) << x;
    }
}

// Changing a few cells at a time must lead to the same field as starting with them.
TEST(SoftShroud, ChangesGiveTheSameFieldAsAFreshStart) {
    Field grown;
    grown.step(0);
    std::uint32_t seed = 1;
    for (int i = 0; i < 60; ++i) {
        seed = seed * 214013 + 2531011;
        const int x = seed >> 16 & 31, y = seed >> 21 & 31;
        grown.reveal(x, y, x + 3, y + 2);
        grown.step(0.05f);
    }
    grown.step(10);
    Field fresh;
    fresh.shroud = grown.shroud;
    fresh.step(0);
    int different = 0;
    for (std::size_t i = 0; i < fresh.pixels.size(); ++i) {
        // Spots that were once small stay a little brighter.
        different += (grown.pixels[i] >> 24) > (fresh.pixels[i] >> 24) + 1;
    }
    EXPECT_EQ(different, 0);
}

TEST(SoftShroud, RevealsFadeInAndDarknessComesAtOnce) {
    Field field;
    field.step(0);
    field.reveal(10, 10, 25, 25);
    field.step(0.1f);
    const float early = field.dark(17, 17);
    EXPECT_GT(early, 0.02f);
    EXPECT_LT(early, 0.98f);
    field.step(0.1f);
    EXPECT_LT(field.dark(17, 17), early);
    field.step(0.3f);
    EXPECT_EQ(field.dark(17, 17), 0);
    field.step(0.1f);
    EXPECT_TRUE(field.dirtyRects.empty()); // at rest nothing is uploaded
    std::ranges::fill(field.shroud, 17);
    field.step(0.01f);
    EXPECT_EQ(field.dark(17, 17), 1);
}

TEST(SoftShroud, UnitsLightTheEdgeAroundThem) {
    Field field(8);
    field.reveal(0, 0, 20, 40);
    field.step(0);
    const float before = field.dark(18.5f, 20);
    const ShroudField::Source unit{3, 18.5f * 32, 20 * 32, 18.5f * 32, 20 * 32};
    for (int i = 0; i < 10; ++i) field.step(0.1f, false, {&unit, 1});
    EXPECT_LT(field.dark(18.5f, 20), before - 0.2f);
    EXPECT_EQ(field.dark(20.5f, 20), 1); // never into the unexplored
    for (int i = 0; i < 10; ++i) field.step(0.1f);
    EXPECT_EQ(field.dark(18.5f, 20), before);
}

TEST(SoftShroud, CoversTheBattlefield) {
    test::BattleScene scene(640, 400, test::TestScreen::Gpu, true);
    scene.map.shroudOn = scene.map.softShroudOn = true;
    game::World& world = scene.game.world;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            world.cells[world.cellIndex(x, y)].shroudByte =
                (x - 10) * (x - 10) + (y - 6) * (y - 6) < 30 ? 0 : 1;
    scene.game.unit(0, testworld::Tank, 13, 6);
    for (int i = 0; i < 5; ++i) {
        scene.map.frameSeconds = 0.1f;
        scene.draw({0, 0, 1});
    }
    scene.screen.save("soft_shroud");
    EXPECT_NE(scene.screen.pixel(330, 240), render::rgba(0, 0, 0));
    EXPECT_EQ(scene.screen.pixel(20, 20), render::rgba(0, 0, 0));
    EXPECT_FALSE(scene.map.softShroud()->anyDark(330, 200, 345, 215));
    EXPECT_EQ(scene.map.softShroud()->flyerFadeBeyond(-300, 100, 2048, 2048), 0);
}
