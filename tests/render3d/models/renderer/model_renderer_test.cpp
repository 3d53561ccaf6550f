// The sample game's models on its ground, drawn by the GPU driver that the machine has.
#include "render3d/models/renderer/model_renderer.h"

#include "render/hud/skirmish.h"
#include "render3d/core/gpu.h"
#include "render3d/core/renderer3d.h"

#include <gtest/gtest.h>

using namespace vyr;
using namespace vyr::render3d;

namespace {

struct Battlefield {
    const test::SkirmishData& data = test::skirmishData();
    game::World world = skirmish();

    test::TestScreen screen{640, 400, test::TestScreen::Gpu};
    render::SpriteCache sprites{screen.renderer, data.sprites, data.colours};
    render::TileAtlas atlas{screen.renderer, data.tiles, true};
    std::unique_ptr<ModelRenderer> models;
    std::unique_ptr<Renderer3D> renderer;

    Battlefield() {
        auto library = std::make_unique<ModelLibrary>(data.templates);
        library->load(ModelLibrary::Source::GltfPack, "", CORVANE_SAMPLE_DIR "/artpacks/sample3d");
        models = std::make_unique<ModelRenderer>(std::move(library), data.colours);
        renderer = Renderer3D::create(screen.renderer, sprites, data.templates, {1, 1, false});
        if (!renderer) return;
        renderer->setAtlas(atlas);
        renderer->view.hook = models.get();
    }
    game::World skirmish() const {
        game::SkirmishSetup setup;
        setup.techPositions = &data.techPositions;
        setup.aiPlayers = 1;
        setup.techLevel = 9;
        setup.startingUnits = 9;
        return {data.map,
                data.mission,
                data.tileAttributes,
                data.tileData,
                {.templates = &data.templates, .terrainSpeeds = &data.speeds, .warheads = &data.armour},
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
