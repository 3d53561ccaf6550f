// The sample game's models on its ground, drawn by the GPU driver that the machine has.
#include "render3d/models/renderer/model_renderer.h"

#include "render/battlefield/bloom.h"
#include "render/battlefield/building_state.h"
#include "render/battlefield/hdr.h"
#include "render/battlefield/scene_light.h"
#include "render/hud/skirmish.h"
#include "render3d/core/gpu.h"
#include "render3d/core/renderer3d.h"
#include "support/pixels.h"

#include <gtest/gtest.h>

#include <functional>
#include <numeric>

using namespace vyr;
using namespace vyr::render3d;

namespace {

// The members are built from top to bottom and destroyed from bottom to top. The sprites, the
// atlas and the renderer use the screen's SDL renderer, so the screen has to come before them. The
// renderer holds a bare pointer to the models, so it must stand below them. Moving a member may
// break this.
struct Battlefield {
    const test::SkirmishData& data = test::skirmishData();
    game::World world = test::newSkirmish();

    test::TestScreen screen{640, 400, test::TestScreen::Gpu};
    render::SpriteCache sprites{screen.renderer, data.sprites, data.colours};
    render::TileAtlas atlas{screen.renderer, data.tiles, true};
    std::unique_ptr<ModelRenderer> models;
    std::unique_ptr<Renderer3D> renderer;

    // Leaves the renderer empty when none can be created, so a test must assert it before its
    // first draw. The library goes into the models and is reached through them from then on.
    Battlefield() {
        auto library = std::make_unique<ModelLibrary>(data.templates);
        library->load(ModelLibrary::Source::GltfPack, "", CORVANE_SAMPLE_DIR "/artpacks/sample3d");
        models = std::make_unique<ModelRenderer>(std::move(library), data.colours);
        renderer = Renderer3D::create(screen.renderer, sprites, data.templates, {1, 1, false});
        if (!renderer) return;
        renderer->setAtlas(atlas);
        // Only a pointer: whoever replaces the renderer has to set the atlas and this again.
        renderer->view.hook = models.get();
    }
    Options3D options{{.healthBarMode = 0, .shroudOn = false}};
    // Puts a construction yard five cells along x from the first living unit. It needs both such a
    // unit and such a type in the data, as the search has no end of its own. Should addBuilding
    // answer with a negative slot, the cast makes it a huge index and at() throws.
    const game::Building& addYard() {
        int type = 0;
        while (data.templates.building(type).buildingClass != game::buildingclass::ConstructionYard) ++type;
        const game::Unit& near = *liveUnits(world.sides[0]).begin();
        const int slot = world.addBuilding(0, type, near.cellX + 5, near.cellY, true, true, true);
        return world.sides[0].buildings.at(static_cast<std::size_t>(slot));
    }
    void draw(float x, float y) {
        screen.clear();
        renderer->render(world, {x, y, 1.5f, 0.4f, 0.6f}, 640, 400, 0.05f, options);
    }
    std::vector<render::Colour> pixels() { return test::pixelsOf(screen); }
    int addUnit(int type, int cellX, int cellY) {
        return world.addUnit(0, type, cellX, cellY, cellX, cellY, 0, 0);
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
    // Positions have 16 bits of fraction; the shift leaves whole pixels, of which a cell has 32.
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
        // Five above the foot point, so that the ray meets the body and not the ground beside it.
        const Vec3 at = view.unitPoint(*unit) + Vec3{0, 5, 0};
        // Units within 20 pixels of the edge are left out; the check after the loop makes sure
        // that three are still compared.
        if (!view.camera.project(at, sx, sy) || sx < 20 || sy < 20 || sx > 620 || sy > 380) continue;
        ASSERT_TRUE(view.pick(field.world, sx, sy, foundX, foundY));
        EXPECT_NEAR(foundX, static_cast<float>(unit->x >> 16), 1);
        EXPECT_NEAR(foundY, static_cast<float>(unit->y >> 16), 1);
        const int px = static_cast<int>(sx), py = static_cast<int>(sy);
        seen.push_back({px, py, field.screen.pixel(px, py)});
    }
    EXPECT_GE(seen.size(), 3u);

    // The same pixels without the units: a colour that stays the same would mean that the ground
    // was seen there all along.
    for (game::Unit* unit : units) unit->flags |= game::unit::Hidden;
    field.draw(x, y);
    for (const auto& [px, py, colour] : seen)
        EXPECT_NE(field.screen.pixel(px, py), colour) << px << ", " << py;
    EXPECT_EQ(gpuFailures(), 0);
}

// In the air the cargo almost touches its carrier; on the ground it stands, and the carrier above it.
TEST(ModelRenderer, CargoHangsBelowItsCarryall) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    game::World& world = field.world;
    game::Side& side = world.sides[0];
    game::Unit* cargo = nullptr;
    for (game::Unit& unit : liveUnits(side))
        if (!field.data.templates.unit(static_cast<int>(unit.type)).isInfantry) cargo = &unit;
    ASSERT_TRUE(cargo);
    const auto cargoSlot = static_cast<int>(cargo->slot);
    const int slot = world.addUnit(0, world.special(game::Special::CarryallType), cargo->cellX, cargo->cellY,
                                   cargo->cellX, cargo->cellY, 0, 0);
    ASSERT_GE(slot, 0);
    game::Unit& carrier = side.units[static_cast<std::size_t>(slot)];
    // Fetched again by its slot, so that it is right even if adding the carrier has moved the
    // units.
    cargo = &side.units[static_cast<std::size_t>(cargoSlot)];
    carrier.flags |= game::unit::Airborne | game::unit::Carried;
    carrier.targetSlot = cargo->slot;
    cargo->flags |= game::unit::Carried;
    carrier.x = cargo->x;
    carrier.y = cargo->y;
    const float x = static_cast<float>(cargo->x) / 65536, z = static_cast<float>(cargo->y) / 65536;

    const Terrain& ground = field.renderer->view.terrain;
    for (const int height : {60, 10}) {
        carrier.z = height << 16;
        cargo->z = (height - 10) << 16;
        field.draw(x, z);
        field.draw(x, z);
        field.screen.save(height == 60 ? "carried" : "set_down");
        // A ray from 900 down meets the top of the cargo, at 900 - down. Those from -100 up meet
        // undersides, the cargo's at up - 100 and the carrier's at over - 100. With down 845 and
        // over 160 the top is at 55 and the carrier's underside at 60, and the gap of 5 passes.
        const float down = field.models->rayUnit(world, ground, 0, cargoSlot, {x, 900, z}, {0, -1, 0}),
                    up = field.models->rayUnit(world, ground, 0, cargoSlot, {x, -100, z}, {0, 1, 0}),
                    over = field.models->rayUnit(world, ground, 0, slot, {x, -100, z}, {0, 1, 0});
        // A miss is not positive, so it must be ruled out before the distances are used.
        ASSERT_GT(std::min({down, up, over}), 0);
        EXPECT_NEAR((over - 100) - (900 - down), 0, 8) << "between the two, at " << height;
        if (height == 10) {
            EXPECT_NEAR(up - 100, ground.height(x, z), 3);
        }
    }
}

// Whoever is drawn as a picture is one under a carryall's model, too.
TEST(ModelRenderer, SoldiersAreSeenUnderTheirCarryall) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    game::Side& side = field.world.sides[0];
    const int slot = field.addUnit(field.world.special(game::Special::CarryallType), 10, 10);
    ASSERT_GE(slot, 0);
    game::Unit& carrier = side.units[static_cast<std::size_t>(slot)];
    carrier.flags |= FlyerGhosts::kBringsUnit;
    // The middle of cell 10: 10 * 32 + 16.
    carrier.x = carrier.y = 336 << 16;
    // stillTicks picks the delivery, and the remainder keeps it within the list. Its first type
    // becomes the first kind of infantry.
    auto& brought = side.deliveries[carrier.stillTicks % side.deliveries.size()].types[0];
    brought = 0;
    while (!field.data.templates.unit(brought).isInfantry) ++brought;
    const auto cardsInTheAir = [&] {
        field.draw(336, 336);
        return std::ranges::count_if(field.renderer->scene.cards.list, &Card::air);
    };
    EXPECT_EQ(cardsInTheAir(), 0) << "it has a model";
    ModelLibrary& library = field.models->library();
    library.infantryAsSprites = field.options.originalInfantry = true;
    field.renderer->scene.originalSprites = &field.sprites;
    EXPECT_EQ(cardsInTheAir(), 1) << "by choice";
    field.options.originalInfantry = false;
    library.source = ModelLibrary::Source::Ps1Disc;
    EXPECT_EQ(cardsInTheAir(), 1) << "the console's disc has no soldiers";
}

TEST(ModelRenderer, AHarvesterSlidesToTheInletOfItsRefinery) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    game::World& world = field.world;
    int type = 0;
    while (field.data.templates.building(type).buildingClass != game::buildingclass::Refinery) ++type;
    const game::Unit& near = *liveUnits(world.sides[0]).begin();
    const int home = world.addBuilding(0, type, near.cellX + 5, near.cellY, true, true, true);
    ASSERT_GE(home, 0);
    const game::Building& refinery = world.sides[0].buildings[static_cast<std::size_t>(home)];
    const formats::BuildingTemplate& traits = field.data.templates.building(type);
    const int x = refinery.cellX + traits.exitX, y = refinery.cellY + traits.exitY,
              slot = world.addUnit(0, world.special(game::Special::HarvesterType), x, y, x, y, 0, 0);
    ASSERT_GE(slot, 0);
    game::Unit& harvester = world.sides[0].units[static_cast<std::size_t>(slot)];
    harvester.homeSlot = static_cast<game::u32>(home);
    harvester.facing = 12; // as it turns before it docks
    field.draw(static_cast<float>(32 * x), static_cast<float>(32 * y));
    field.draw(static_cast<float>(32 * x), static_cast<float>(32 * y));

    const Terrain& ground = field.renderer->view.terrain;
    std::vector<ModelHook::AnchorWorld> inlet, nozzle;
    ASSERT_TRUE(field.models->buildingAnchors(world, ground, 0, home, "fx_inlet", inlet));
    // Sets the step of the animation and measures how far nozzle and inlet are apart on the ground
    // plan, leaving out the height.
    const auto gap = [&](int step) {
        harvester.animFrame = step;
        EXPECT_TRUE(field.models->unitAnchors(world, ground, 0, slot, "fx_nozzle", nozzle));
        const Vec3 between = inlet.at(0).at - nozzle.at(0).at;
        return std::hypot(between.x, between.z);
    };
    const float first = gap(0);
    ASSERT_GT(first, 1);
    // The way is covered evenly in 7 steps: after 3 of them 4 / 7 is left, so a gap of 14 would
    // have become 8. At 7 it has arrived, and later steps must not carry it past the inlet.
    EXPECT_NEAR(gap(3), first * 4 / 7, 0.1f);
    EXPECT_NEAR(gap(7), 0, 0.1f);
    EXPECT_NEAR(gap(20), 0, 0.1f);
}

// Models move to another place in memory when a later type brings more of them.
TEST(ModelRenderer, BuildingsAreStillFoundAfterMoreModelsWereRead) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    const game::Building& yard = field.addYard();
    // 40 pixels are a cell and a quarter, which leads from the corner of the yard well into it.
    const float x = 32 * static_cast<float>(yard.cellX) + 40, z = 32 * static_cast<float>(yard.cellY) + 40;
    field.draw(x, z);
    field.draw(x, z);
    const auto hit = [&] {
        return field.models->rayBuilding(field.world, field.renderer->view.terrain, 0,
                                         static_cast<int>(yard.slot), {x, 900, z}, {0, -1, 0});
    };
    const float distance = hit();
    ASSERT_GT(distance, 0);
    auto& models = field.models->library().models;
    // Asking for more than the capacity makes the vector move its elements, so a pointer kept from
    // the earlier frames would now lead nowhere. The same ray must still give exactly the same
    // distance.
    models.reserve(models.capacity() + 1);
    EXPECT_EQ(hit(), distance);
}

// Nothing pops away: what is hit while it rises, or while it is taken down, is as good as gone at its end.
TEST(ModelRenderer, DestroyedBuildingsCrumbleWhileTheyAreBuiltOrSoldToo) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    for (game::Unit& unit : liveUnits(field.world.sides[0])) unit.flags |= game::unit::Hidden;
    const auto slot = static_cast<std::size_t>(field.addYard().slot);
    game::Building& yard = field.world.sides[0].buildings.at(slot);
    const float x = 32 * static_cast<float>(yard.cellX) + 40, z = 32 * static_cast<float>(yard.cellY) + 40;
    const auto picture = [&] {
        field.draw(x, z);
        field.draw(x, z);
        return field.pixels();
    };
    // The bare ground, taken with the yard out of use for a moment, is what the later pictures are
    // compared with.
    const auto inUse = std::exchange(yard.inUse, 0);
    const auto ground = picture();
    yard.inUse = inUse;
    // Counts the pixels that differ from the bare ground: inner_product compares the pictures
    // pixel by pixel and adds up the differences, 1 for each.
    const auto covered = [&](int deathTimer) {
        yard.deathTimer = static_cast<std::uint8_t>(deathTimer);
        const auto seen = picture();
        return std::inner_product(seen.begin(), seen.end(), ground.begin(), 0, std::plus{},
                                  std::not_equal_to{});
    };
    for (const std::uint32_t flag : {0u, game::building::BuildingUp, game::building::Selling}) {
        yard.flags = flag;
        yard.sellCountdown = 20;
        yard.state = game::UnitState::Idle;
        const int whole = covered(0);
        yard.state = game::UnitState::Dead;
        // Makes sure that there was something to lose: of 1200 pixels fewer than 300 may remain.
        EXPECT_GT(whole, 1000) << flag;
        EXPECT_LT(covered(2), whole / 4) << flag;
    }
}

// The simulation removes it out there; it is seen to fly on.
TEST(ModelRenderer, AnAircraftThatLeavesTheMapFadesAway) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    field.options.shroudOn = field.options.sandstormHaze = field.options.surround = true;
    field.options.designed = field.options.faithful = field.options.reimagined = true;
    for (game::Cell& cell : field.world.cells) cell.shroudByte = 0;
    game::Side& side = field.world.sides[0];
    const int slot = field.addUnit(field.world.special(game::Special::CarryallType), 0, 12);
    ASSERT_GE(slot, 0);
    game::Unit& flyer = side.units[static_cast<std::size_t>(slot)];
    flyer.flags |= game::unit::Airborne;
    flyer.facing = 24;
    flyer.z = 50 << 16;
    // Copied, as it is still needed after the unit has been freed.
    const std::uint32_t type = flyer.type;
    // Compares the last frame with one in which the type has no model, then puts the index back.
    // It relies on a frame drawn just before, and leaves behind the count of the frame without the
    // model.
    const auto seen = [&] { // how many draws there are fewer without it
        std::int32_t& model = field.models->library().unitModel[type];
        const int with = field.renderer->drawCalls, index = std::exchange(model, -1);
        field.draw(0, 400);
        model = index;
        return with - field.renderer->drawCalls;
    };
    // Five positions, 10 pixels apart, lead from 10 to -30, past the edge of the map at 0. Each
    // gets a tick and a frame of its own.
    for (int x = 10; x >= -30; x -= 10) {
        flyer.x = x << 16;
        ++field.world.ticks;
        field.draw(0, 400);
    }
    EXPECT_GT(seen(), 0) << "30 pixels outside";
    // The last frame in seen() had no model; this one shows it once more before the unit goes.
    field.draw(0, 400);
    side.freeObject(slot);
    // No tick passes here, so only the drawing can move it on.
    for (int i = 0; i < 4; ++i) field.draw(0, 400);
    ASSERT_EQ(field.renderer->scene.ghosts.ghosts.size(), 1u);
    // Further out than -30, where the unit was last, so it has gone on to the west.
    EXPECT_LT(field.renderer->scene.ghosts.ghosts[0].x, -30);
    EXPECT_GT(seen(), 0) << "after it has left the game";
}

// Four up for one along: the flat view shows its height as a way to the north.
TEST(ModelRenderer, TheGreatMissileClimbsFromItsLaunchLine) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    const int slot = field.addUnit(field.world.special(game::Special::MissileType), 10, 12);
    ASSERT_GE(slot, 0);
    game::Unit& missile = field.world.sides[0].units[static_cast<std::size_t>(slot)];
    missile.flags |= game::unit::Missile | game::unit::Airborne;
    missile.facing = 0;
    field.draw(336, 400);
    // Draws a frame and returns the first anchor found on the missile, trying the names that its
    // model has one after another. Height and direction are read from there.
    const auto middle = [&] {
        field.draw(336, 400);
        std::vector<ModelHook::AnchorWorld> found;
        const Terrain& ground = field.renderer->view.terrain;
        for (const auto& anchor :
             field.models->library()
                 .models[static_cast<std::size_t>(field.models->library().unitModel[missile.type])]
                 .anchors)
            if (field.models->unitAnchors(field.world, ground, 0, slot, anchor.name, found)) break;
        EXPECT_FALSE(found.empty());
        return found.at(0);
    };
    missile.y = 400 << 16;
    const auto low = middle();
    // 64 pixels to the north must give 64 of height and a quarter of that, 16, along the ground; z
    // falls towards the north.
    missile.y = (400 - 64) << 16;
    const auto high = middle();
    EXPECT_NEAR(high.at.y - low.at.y, 64, 4);
    EXPECT_NEAR(low.at.z - high.at.z, 16, 1);
    // 4 / sqrt(4 * 4 + 1 * 1) = 0.970, the upward share of a unit vector along that slope.
    EXPECT_NEAR(high.direction.y, 0.97f, 0.01f) << "nose up";
}

// Models of a whole game would fill the main memory; only what a click needs stays there.
TEST(ModelRenderer, KeepsNoCopyOfWhatTheGpuHolds) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    field.draw(300, 300);
    std::size_t kept = 0;
    for (const Model3D& model : field.models->library().models) {
        // The capacity and not the size, since a vector that was merely cleared still holds its
        // memory.
        kept += model.body.vertices.capacity() + model.turret.vertices.capacity() + model.albedo.capacity();
        EXPECT_FALSE(model.body.points.empty()) << model.name;
    }
    EXPECT_EQ(kept, 0u);
}

// A layer of a flattened model more must not make its shadow darker.
TEST(ModelRenderer, ShadowsWithoutSunAreEven) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    field.options.shadows = false;
    const game::Building& yard = field.addYard();
    const float x = 32 * static_cast<float>(yard.cellX) + 40, z = 32 * static_cast<float>(yard.cellY) + 40;
    field.draw(x, z);
    field.draw(x, z);
    field.screen.save("flat_shadows");
    const std::vector<render::Colour> pixels = field.pixels();
    int black = 0; // around the building
    for (std::size_t row = 100; row < 300; ++row)
        for (std::size_t column = 200; column < 460; ++column) {
            const render::Colour c = pixels[640 * row + column];
            // The three channels add up to 765 at most, so less than 60 is nearly black; the
            // comparison counts as 1.
            black += render::redOf(c) + render::greenOf(c) + render::blueOf(c) < 60;
        }
    EXPECT_LT(black, 300);
}

// Anti-aliasing and the like may change while the game runs.
TEST(ModelRenderer, AnotherQualityLooksLikeAFreshStartWithIt) {
    const auto& data = test::skirmishData();
    const Renderer3D::Quality smooth{4, 4, false};
    const auto shot = [&](Battlefield& field) {
        field.draw(300, 300);
        field.draw(300, 300);
        return field.pixels();
    };
    // Replaces the renderer while the models live on. The old one goes before the new one is made,
    // and the new one knows neither atlas nor models until they are set.
    const auto renew = [&](Battlefield& field) {
        field.renderer.reset();
        field.renderer = Renderer3D::create(field.screen.renderer, field.sprites, data.templates, smooth);
        field.renderer->setAtlas(field.atlas);
        field.renderer->view.hook = field.models.get();
    };
    Battlefield fresh;
    ASSERT_TRUE(fresh.renderer);
    renew(fresh);
    const auto wanted = shot(fresh);
    Battlefield changed;
    // Unlike the fresh one, this field has drawn with the first quality before, so anything left
    // over from it would show in the comparison.
    shot(changed);
    renew(changed);
    EXPECT_EQ(shot(changed), wanted);
    EXPECT_EQ(gpuFailures(), 0);
}

// The welds of a building that is put together are hot, but they never flood the view with light.
TEST(ModelRenderer, WeldsGlowWithinBounds) {
    Battlefield field;
    ASSERT_TRUE(field.renderer);
    SDL_Renderer* renderer = field.screen.renderer;
    field.renderer.reset();
    field.renderer = Renderer3D::create(renderer, field.sprites, field.data.templates, {4, 16, true});
    field.renderer->setAtlas(field.atlas);
    field.renderer->view.hook = field.models.get();
    field.models->arrival = ModelRenderer::Arrival::Assemble;
    render::Bloom bloom{renderer};
    render::Hdr hdr{renderer};
    render::SceneLight light = render::sceneLight({}, {}, 0, false);
    light.bloom = 0.35f;
    // The options hold only pointers to these locals, so nothing may be drawn with them once the
    // locals are gone.
    field.options.bloom = &bloom;
    field.options.hdr = &hdr;
    field.options.sceneLight = &light;

    int type = 0;
    while (field.data.templates.building(type).buildingClass != game::buildingclass::Plain ||
           field.data.templates.building(type).power == 0)
        ++type;
    const game::Unit& near = *liveUnits(field.world.sides[0]).begin();
    const auto x = static_cast<float>(near.x >> 16), z = static_cast<float>(near.y >> 16);
    field.draw(x, z); // what is put up from now on is seen in the making
    for (int i = 0; i < 6; ++i)
        field.world.addBuilding(0, type, near.cellX - 8 + 3 * i, near.cellY + 3, false, true, false);
    for (int frame = 0; frame < 30; ++frame) {
        field.world.tick();
        // All 30 ticks run, but only the last six are drawn, each at two zooms.
        if (frame < 24) continue;
        for (const float zoom : {0.88f, 0.99f}) {
            field.screen.clear();
            field.renderer->render(field.world, {x, z, zoom, 0.4f, 0.6f}, 640, 400, 0.02f, field.options);
            // The mask keeps the upper five bits of each channel, so a pixel counts when red,
            // green and blue are all 248 or more.
            const auto white = std::ranges::count_if(
                field.pixels(), [](render::Colour colour) { return (colour & 0xf8f8f8) == 0xf8f8f8; });
            EXPECT_LT(white, 300) << frame << ", " << zoom;
        }
    }
}

// Every joint of a wall or a turret has a mesh of its own; only the piece without neighbours is the model.
TEST(ModelRenderer, WallsOfTheSampleGameJoin) {
    const formats::Templates& templates = test::skirmishData().templates;
    ModelLibrary library(templates);
    library.load(ModelLibrary::Source::GltfPack, "", CORVANE_SAMPLE_DIR "/artpacks/sample3d");
    int pieces = 0;
    for (std::size_t type = 0; type < kBuildingModels; ++type) {
        const int model = library.buildingModel[type];
        // Types without a model have a negative index, which must be sorted out before it is used
        // as one.
        if (model < 0 || !render::isWallPiece(templates.building(static_cast<int>(type)))) continue;
        ++pieces;
        const auto at = static_cast<std::size_t>(model);
        ASSERT_EQ(library.animInfo[at].poses.levels.size(), 16u);
        ASSERT_EQ(library.models[at].meshPoses.size(), 16u);
        // Shape 0 is the model itself, so only 1 to 15 need a mesh.
        for (std::size_t shape = 1; shape < 16; ++shape)
            EXPECT_FALSE(library.models[at].meshPoses[shape].empty()) << type << ' ' << shape;
    }
    // Without this the test would also pass if it found no walls at all.
    EXPECT_GE(pieces, 3);
}
