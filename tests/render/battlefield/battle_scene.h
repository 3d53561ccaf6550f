// A battlefield to draw: the hand-made rules of the simulation's tests, with simple pictures for everything.
#pragma once

#include "formats/data/r16_file.h"
#include "game/support/flat_world.h"
#include "render/battlefield/map_renderer.h"
#include "render/sprites/sprite_cache.h"
#include "render/sprites/tile_atlas.h"
#include "support/test_screen.h"

namespace vyr::test {

// Ground tiles: four shades of sand, four of rock, and two in plain colours.
enum Tile { Sand = 0, Rock = 4, Red = 8, Blue = 9, Tiles = 10 };

struct BattleArt {
    BattleArt();

    testworld::Data rules;
    formats::R16File sprites, tiles;
    render::HouseColours colours{};

private:
    void paintSprites();
    void paintTiles();
};

const BattleArt& battleArt();

// The world, and a renderer that draws it on a screen of its own.
struct BattleScene {
    BattleScene(int w, int h, TestScreen::Kind kind = TestScreen::Software, bool hq = false);

    // Bases and armies of three sides around the middle of the map.
    void deploy(int unitsOfEachSide);
    void draw(const render::Camera& camera);

    int width, height;
    testworld::Game game;
    game::Scenario scenario;
    TestScreen screen;
    render::SpriteCache sprites;
    render::TileAtlas atlas;
    render::MapRenderer map;
};

} // namespace vyr::test
