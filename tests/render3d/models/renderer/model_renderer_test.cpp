// The sample game's models on its ground, drawn by the GPU driver that the machine has.
#include "render3d/models/renderer/model_renderer.h"

#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/r16_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/core/gpu.h"
#include "render3d/core/renderer3d.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

using namespace vyr;
using namespace vyr::render3d;

namespace {

const std::string kSample = CORVANE_SAMPLE_DIR, kData = kSample + "/data/";

struct Battlefield {
    formats::Templates templates = formats::loadTemplates(kData + "bin/Templates.bin");
    formats::R16File pictures = formats::loadR16(kData + "DATA.R16");
    formats::R16File tiles = formats::loadR16(kData + "BLOXBASE.R16");
    formats::MapFile map = formats::loadMap(kData + "maps/2PLAY1.MAP");
    formats::MisFile mission = formats::loadMis(kData + "maps/_SPAWN.MIS");
    formats::TileAtr tileAttributes = formats::loadTileAtr(kData + "bin/TILEATR2.BIN");
    game::TileData tileData = formats::loadTileData(kData + "bin/TILEDATA.BIN");
    formats::SpeedTable speeds = formats::loadSpeed(kData + "bin/SPEED.BIN");
    formats::ArmourTable armour = formats::loadArmour(kData + "bin/ARMOUR.BIN");
    formats::TechPos techPositions = formats::loadTechPos(kData + "bin/TECHPOS.BIN");
    render::HouseColours colours{};
    game::World world = skirmish();

    test::TestScreen screen{640, 400, test::TestScreen::Gpu};
    render::SpriteCache sprites{screen.renderer, pictures, colours};
    render::TileAtlas atlas{screen.renderer, tiles, true};
    std::unique_ptr<ModelRenderer> models;
    std::unique_ptr<Renderer3D> renderer;

    Battlefield() {
        const auto table = formats::loadColours(kData + "bin/COLOURS.BIN");
        for (std::size_t i = 0; i < table.size(); ++i) colours[i / 16][i % 16] = table[i];
        auto library = std::make_unique<ModelLibrary>(templates);
        library->load(ModelLibrary::Source::GltfPack, "", kSample + "/artpacks/sample3d");
        models = std::make_unique<ModelRenderer>(std::move(library), colours);
        renderer = Renderer3D::create(screen.renderer, sprites, templates, {1, 1, false});
        if (!renderer) return;
        renderer->setAtlas(atlas);
        renderer->view.hook = models.get();
    }
    game::World skirmish() const {
        game::SkirmishSetup setup;
        setup.techPositions = &techPositions;
        setup.aiPlayers = 1;
        setup.techLevel = 9;
        setup.startingUnits = 9;
        return {map,
                mission,
                tileAttributes,
                tileData,
                {.templates = &templates, .terrainSpeeds = &speeds, .warheads = &armour},
                setup};
    }
    void draw(float x, float y) {
        Options3D options;
        options.shroud = false;
        options.healthBars = 0;
        screen.clear();
        renderer->render(world, {x, y, 1.5f, 0.4f, 0.6f}, 640, 400, 0.05f, options);
    }
};

} // namespace

// Each unit is seen where it stands, and a click there finds it.
TEST(ModelRenderer, ShowsUnitsWhereTheyAreClicked) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    std::vector<game::Unit*> units;
    for (game::Unit& unit : field.world.sides[0].units)
        if (unit.inUse) units.push_back(&unit);
    ASSERT_GE(units.size(), 3u);
    const float x = static_cast<float>(units[0]->x >> 16), y = static_cast<float>(units[0]->y >> 16);
    field.draw(x, y); // the first frame brings the models to the GPU
    field.draw(x, y);
    field.screen.save("models");

    struct Seen {
        int x, y;
        render::Colour colour;
    };
    std::vector<Seen> seen;
    View3D& view = field.renderer->view;
    for (const game::Unit* unit : units) {
        float sx = 0, sy = 0, foundX = 0, foundY = 0;
        const Vec3 at = view.unitPoint(*unit) + Vec3{0, 5, 0};
        if (!view.camera.project(at, sx, sy) || sx < 20 || sy < 20 || sx > 620 || sy > 380) continue;
        ASSERT_TRUE(view.pick(field.world, sx, sy, foundX, foundY));
        EXPECT_NEAR(foundX, static_cast<float>(unit->x >> 16), 1);
        EXPECT_NEAR(foundY, static_cast<float>(unit->y >> 16), 1);
        const int px = static_cast<int>(sx), py = static_cast<int>(sy);
        seen.push_back({px, py, field.screen.pixel(px, py)});
    }
    EXPECT_GE(seen.size(), 3u);

    for (game::Unit* unit : units) unit->flags |= game::unit::LaunchDelay;
    field.draw(x, y);
    for (const auto& [px, py, colour] : seen)
        EXPECT_NE(field.screen.pixel(px, py), colour) << px << ", " << py;
    EXPECT_EQ(gpuFailures(), 0);
}
