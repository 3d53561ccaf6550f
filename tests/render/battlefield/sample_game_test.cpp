// The sample game's own pictures, rules and maps on the battlefield; saved when CORVANE_SCREENSHOTS names a
// folder.
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/motion.h"
#include "render/sprites/sprite_cache.h"
#include "render/sprites/tile_atlas.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <format>

using namespace vyr;

namespace {

const std::string kData = std::string(CORVANE_SAMPLE_DIR) + "/data/";

struct SampleGame {
    formats::Templates templates = formats::loadTemplates(kData + "bin/Templates.bin");
    formats::R16File sprites = formats::loadR16(kData + "DATA.R16");
    formats::R16File tiles = formats::loadR16(kData + "BLOXBASE.R16");
    formats::MapFile map = formats::loadMap(kData + "maps/2PLAY1.MAP");
    formats::MisFile mission = formats::loadMis(kData + "maps/_SPAWN.MIS");
    formats::TileAtr tileAttributes = formats::loadTileAtr(kData + "bin/TILEATR2.BIN");
    game::TileData tileData = formats::loadTileData(kData + "bin/TILEDATA.BIN");
    formats::SpeedTable speeds = formats::loadSpeed(kData + "bin/SPEED.BIN");
    formats::ArmourTable armour = formats::loadArmour(kData + "bin/ARMOUR.BIN");
    formats::TechPos techPositions = formats::loadTechPos(kData + "bin/TECHPOS.BIN");
    render::HouseColours colours{};

    SampleGame() {
        const auto table = formats::loadColours(kData + "bin/COLOURS.BIN");
        for (std::size_t i = 0; i < table.size(); ++i) colours[i / 16][i % 16] = table[i];
    }
    game::World skirmish() const {
        game::SkirmishSetup setup;
        setup.techPositions = &techPositions;
        setup.aiPlayers = 1;
        setup.techLevel = 9;
        setup.credits = 10000;
        setup.startingUnits = 9;
        game::World world(map, mission, tileAttributes, tileData,
                          {.templates = &templates, .terrainSpeeds = &speeds, .warheads = &armour}, setup);
        return world;
    }
};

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
    const SampleGame data;
    game::World world = data.skirmish();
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
