#include "render3d/core/flight.h"

#include "game/support/flat_world.h"
#include "render3d/terrain/terrain.h"

#include <gtest/gtest.h>

using namespace testworld;
using vyr::render3d::FlightSmoother;
using vyr::render3d::Terrain;

namespace {

// A flyer 60 pixels over flat sand, and its frames.
struct Flight {
    Game game{32, 32};
    Terrain terrain;
    FlightSmoother flight;
    Unit& flyer;

    Flight() : flyer(game.at(0, game.unit(0, Carryall, 5, 5))) {
        for (Cell& cell : game.world.cells) cell.flags = cell::Sand;
        terrain.build(game.world, {}, false, nullptr);
        flyer.flags |= unit::Airborne;
        flyer.z = 60 << 16;
    }
    // Rows of cells from the bottom up become a plateau.
    void raise(int rows, float height) {
        for (int y = terrain.vertsY - 2 * rows; y < terrain.vertsY; ++y)
            for (int x = 0; x < terrain.vertsX; ++x)
                terrain.heights[static_cast<std::size_t>(y * terrain.vertsX + x)] = height;
        ++terrain.generation;
    }
    float lift(const Unit& unit) { return flight.lift(terrain, unit); }
    void run(int frames) {
        for (int i = 0; i < frames; ++i) {
            flight.beginFrame(1.0f / 60);
            lift(flyer);
        }
    }
};

} // namespace

// All flyers clear nearly all of the map's ground; one that is landing comes down to what lies under it.
TEST(Flight, KeepsToOneHeightOverTheMap) {
    Flight f;
    f.run(1);
    EXPECT_EQ(f.lift(f.flyer), 0);
    f.raise(4, 100);
    f.flight = {};
    f.run(1);
    for (const auto& [height, lift] : {std::pair{60, 100}, {50, 100}, {30, 50}, {10, 0}, {0, 0}}) {
        f.flyer.z = height << 16;
        EXPECT_NEAR(f.lift(f.flyer), lift, 0.01f) << height;
    }
}

TEST(Flight, RisesAndSinksGently) {
    Flight f;
    f.run(1);
    f.raise(4, 100);
    f.run(60);
    EXPECT_NEAR(f.lift(f.flyer), 67.5f, 1);
    f.run(600);
    EXPECT_NEAR(f.lift(f.flyer), 100, 0.5f);
    f.raise(4, 0);
    f.run(60);
    EXPECT_GT(f.lift(f.flyer), 100 - 32);
    f.flyer.x += 97 << 16; // put somewhere else: it does not come from there
    f.run(1);
    EXPECT_EQ(f.lift(f.flyer), 0);
}

// What hangs under a carrier rises with it, however long it has been there itself.
TEST(Flight, CargoFollowsItsCarrier) {
    Flight f;
    Unit& cargo = f.game.at(0, f.game.unit(0, Tank, 5, 5));
    cargo.x = f.flyer.x;
    cargo.y = f.flyer.y;
    cargo.z = 50 << 16;
    cargo.flags |= unit::Carried;
    f.run(1);
    f.raise(4, 100);
    f.run(30);
    EXPECT_GT(f.lift(f.flyer), 5);
    EXPECT_EQ(f.lift(cargo), f.lift(f.flyer));
}
