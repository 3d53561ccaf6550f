// The sample game's own pictures, rules and maps on the battlefield; saved when CORVANE_SCREENSHOTS names a
// folder.
#include "render/battlefield/motion.h"
#include "render/hud/skirmish.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <format>

using namespace vyr;

namespace {

// A line of every building and every unit, in the middle of the map.
void showRoster(game::World& world, const formats::Templates& templates) {
    const int buildings = templates.image[46195], units = templates.image[45188];
    for (int i = 0, x = 4, y = 4; i < buildings; ++i) {
        if (templates.building(i).maxHealth == 0) continue;
        world.addBuilding(i % 3, i, x, y, true, true, true);
        if ((x += 4) > 44) {
            x = 4;
            y += 4;
        }
    }
    for (int i = 0; i < units; ++i) {
        const int slot = world.addUnit(i % 3, i, 4 + i % 20 * 2, 30 + i / 20 * 2, 4, 30, 0, 0);
        if (slot >= 0)
            world.sides[i % 3].units[slot].facing = world.sides[i % 3].units[slot].turretFacing = i * 3 & 31;
    }
}

} // namespace

TEST(SampleGame, LooksRightOnTheBattlefield) {
    const test::SkirmishData& data = test::skirmishData();
    game::World world = test::newSkirmish();
    showRoster(world, data.templates);
    for (int i = 0; i < 100; ++i) world.tick(); // units look around
    const game::Scenario scenario;
    for (const bool hq : {false, true}) {
        test::TestScreen screen(1280, 800, test::TestScreen::Gpu);
        render::SpriteCache sprites(screen.renderer, data.sprites, data.colours);
        sprites.setHq(hq);
        render::TileAtlas atlas(screen.renderer, data.tiles, hq);
        render::MapRenderer map(screen.renderer, atlas, sprites, data.templates);
        map.originalLook = !hq;
        map.infantryScale = hq ? 1.2f : 1;
        for (const bool shroud : {false, true}) {
            map.shroudOn = shroud;
            for (const float zoom : {0.5f, 1.0f, 2.0f, 4.0f}) {
                screen.clear(render::rgba(255, 0, 255));
                map.draw(world, scenario, {100, 100, zoom}, 1280, 800);
                const int gaps = screen.count(render::rgba(255, 0, 255));
                EXPECT_TRUE(zoom < 1 || gaps == 0) << zoom << " " << gaps;
                screen.save(std::format("sample_{}{}_{}", hq ? "enhanced" : "original",
                                        shroud ? "_shroud" : "", zoom));
            }
        }
    }
}
