// A skirmish of the sample game with a grown base, and the panels around it as a running game draws them.
#pragma once

#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/string_table.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/drawn_items.h"
#include "render/hud/command_panel.h"
#include "render/hud/minimap.h"
#include "render/hud/sidebar.h"
#include "render/hud/ui_skin.h"
#include "render/sprites/sprite_cache.h"
#include "render/sprites/tile_atlas.h"
#include "support/test_screen.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::test {

// Loads the tables and pictures of the sample game that a skirmish world and its panels need. The
// member initialisers read the files in the order of declaration, and the constructor body then
// fills the house colours.
struct SkirmishData {
    SkirmishData() {
        const auto table = formats::loadColours(kData + "bin/COLOURS.BIN");
        // Splits the flat colour table into rows of 16, so entry 35 lands in colours[2][3].
        for (std::size_t i = 0; i < table.size(); ++i) colours[i / 16][i % 16] = table[i];
    }

    // Has to stay the first member: the initialisers below run in declaration order and build
    // their paths from it.
    const std::string kData = std::string(CORVANE_SAMPLE_DIR) + "/data/";
    formats::Templates templates = formats::loadTemplates(kData + "bin/Templates.bin");
    formats::R16File sprites = formats::loadR16(kData + "DATA.R16");
    formats::R16File tiles = formats::loadR16(kData + "BLOXBASE.R16");
    formats::MapFile map = formats::loadMap(kData + "maps/2PLAY1.MAP");
    formats::MisFile mission = formats::loadMis(kData + "maps/_SPAWN.MIS");
    formats::TileAtr tileAttributes = formats::loadTileAtr(kData + "bin/TILEATR2.BIN");
    game::TileData tileData = formats::loadTileData(kData + "bin/TILEDATA.BIN");
    formats::SpeedTable speeds = formats::loadSpeed(kData + "bin/SPEED.BIN");
    formats::ArmourTable armour = formats::loadArmour(kData + "bin/ARMOUR.BIN");
    formats::Vars vars = formats::loadVars(kData + "bin/VARS.BIN");
    formats::TechPos techPositions = formats::loadTechPos(kData + "bin/TECHPOS.BIN");
    formats::StringTable texts = formats::loadUib(kData + "UI_DATA/Text.UIB");
    render::HouseColours colours{};
};

// The files are read once, on the first call. The object then lives to the end of the program,
// which newSkirmish() relies on when it hands out pointers into it.
inline const SkirmishData& skirmishData() {
    static const SkirmishData data;
    return data;
}

// Compares whole texts, so a part of a longer text does not count.
inline bool shows(const std::vector<render::DrawnItem>& drawn, std::string_view text) {
    return std::ranges::any_of(drawn, [&](const render::DrawnItem& item) { return item.text == text; });
}

// With money.
inline game::World newSkirmish() {
    const SkirmishData& data = skirmishData();
    game::SkirmishSetup setup;
    setup.techPositions = &data.techPositions;
    setup.aiPlayers = 1;
    setup.techLevel = 9;
    setup.credits = 25000;
    setup.startingUnits = 9;
    return {data.map,
            data.mission,
            data.tileAttributes,
            data.tileData,
            {.templates = &data.templates,
             .terrainSpeeds = &data.speeds,
             .warheads = &data.armour,
             .gameRules = &data.vars},
            setup};
}

// Side 0 has one building of every kind its house can have.
inline game::World skirmishWorld() {
    const SkirmishData& data = skirmishData();
    game::World world = newSkirmish();
    // Seven buildings fit in a row: x runs 4, 8 up to 28, and the step to 32 passes 30, so it
    // returns to 4 and y moves down by 4. Skipped groups leave no gap, as the step comes after the
    // check.
    int x = 4, y = 4;
    for (int group = 0; group < data.templates.buildingCount(); ++group) {
        const int type = world.buildingFor(group, world.sides[0].house);
        // A negative type means that the house has no building of this group. It must be tested
        // first, as the type is used as an index right after.
        if (type < 0 || data.templates.building(type).maxHealth == 0) continue;
        world.addBuilding(0, type, x, y, true, true, true);
        if ((x += 4) > 30) {
            x = 4;
            y += 4;
        }
    }
    // The ticks run after the last building is placed, so the world that callers get has already
    // been updated with the whole base.
    for (int i = 0; i < 50; ++i) world.tick();
    return world;
}

// The members depend on each other in declaration order: the screen's renderer goes to the
// sprites, the skin and the minimap, and the skin to the command panel and the sidebar. Reordering
// them would pass on objects that are not yet constructed.
struct Panels {
    Panels(int w, int h, TestScreen::Kind kind = TestScreen::Software)
        : width(w), height(h), screen(w, h, kind),
          sprites(screen.renderer, skirmishData().sprites, skirmishData().colours),
          skin(screen.renderer, nullptr, skirmishData().colours), commands(skin),
          sidebar(skin, sprites, &skirmishData().texts),
          minimap(screen.renderer, skirmishData().tiles, skirmishData().colours) {
        sprites.setHq(true);
        // The scale is set before the layout, because the width taken off for the side column is
        // asked from skin.px().
        skin.setScale(render::UiSkin::scaleFor(w, h));
        commands.layout(static_cast<float>(w) - skin.px(160), w, h);
    }

    // Draws everything for side 0, though the skin takes its colour from world.localSide. The
    // default mouse position of -1, -1 lies outside the screen.
    void draw(const game::World& world, float mouseX = -1, float mouseY = -1) {
        const auto w = static_cast<float>(width), h = static_cast<float>(height);
        const float left = commands.battlefieldWidth;
        skin.setHouse(render::colourSlotOf(world, world.localSide));
        // The command block is told which section of the Special tab is open; on other tabs both
        // flags are false.
        const bool special = sidebar.tab == render::Sidebar::Tab::Special;
        commands.drawBlock(world, 0, 0, special && sidebar.section == render::Sidebar::Upgrades,
                           special && sidebar.section == render::Sidebar::Starport, mouseX, mouseY);
        // The minimap is rebuilt from the given world before it is drawn, so one Panels object can
        // draw different worlds in turn.
        minimap.rebuild(world, 0, false);
        minimap.draw(commands.radarRect(), camera, static_cast<int>(left), height);
        const float top = skin.px(render::CommandPanel::kBlockHeight);
        sidebar.draw({left, top, w - left, h - top}, world, 0, mouseX, mouseY);
        commands.drawTopBar(world, 0, mouseX, mouseY);
        // The tooltip comes last so that it lies over the panels, and either the sidebar or the
        // command panel supplies it.
        if (sidebar.contains(mouseX, mouseY))
            sidebar.drawTooltip(mouseX, mouseY, world, 0, w, h);
        else
            skin.tooltip(commands.tooltipAt(mouseX, mouseY, world, 0), mouseX, mouseY, w, h);
    }

    int width, height;
    TestScreen screen;
    render::SpriteCache sprites;
    render::UiSkin skin;
    render::CommandPanel commands;
    render::Sidebar sidebar;
    render::Minimap minimap;
    render::Camera camera{100, 60, 1.5f};
};

} // namespace vyr::test
