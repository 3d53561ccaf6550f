/*
 * Checks the effects that vehicles and buildings raise from the ground: dust behind what drives, a
 * skirt of puffs and debris around a building that drops in, and a ring around one newly placed.
 * The fixture moves units by writing their positions, without running the game, and then lets the
 * effects see the change, so the checks rest mainly on the particle pool in fx.parts. One
 * CinematicFx lives through a whole test, and what it remembered from earlier calls decides what
 * later ones emit; the order of the steps matters.
 */
#include "game/support/flat_world.h"
#include "render/effects/plain_tiles.h"
#include "render3d/effects/cinematic_fx.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace vyr;
using render3d::CinematicFx;
using Mode = CinematicFx::Mode;

namespace {

bool nowhere(float, float) {
    return false;
}

struct GroundDust : testing::Test {
    // Moves the vehicle east; returns how many puffs it made.
    std::size_t drive(int slot, float step, int frames) {
        // The result is a difference, so puffs of earlier drives may stay in the pool.
        const std::size_t before = fx.parts.size();
        for (int i = 0; i < frames; ++i) {
            // Positions are 16.16 fixed point: a step of 2 px adds 131072.
            game.at(0, slot).x += static_cast<int>(step * 65536);
            effects.update(game.world, atlas, 0.05f, {0, 0, 1}, 640, 400, false);
            ++fx.frameNo;
            fx.vehicleDust(effects, game.world, flat, 0.05f, nowhere);
        }
        return fx.parts.size() - before;
    }

    test::TestScreen screen{640, 400};
    testworld::Game game;
    render::TileAtlas atlas{screen.renderer, test::plainTiles()};
    render::Effects effects{screen.renderer, testworld::data().templates};
    CinematicFx fx;
    render3d::Terrain flat;
};

TEST_F(GroundDust, FollowsTheGroundAndTheSpeed) {
    fx.intensity = render::Effects::Cinematic;
    const int tank = game.unit(0, testworld::Tank, 2, 5), soldier = game.unit(0, testworld::Infantry, 2, 9);
    // A frame at rest shows the effects where the tank stands before it moves.
    drive(tank, 0, 1);
    game.ground(testworld::kSandGround);
    const std::size_t sand = drive(tank, 2, 100); // 200 px at 40 px/s
    EXPECT_NEAR(static_cast<double>(sand), 52, 4);
    // 176 is the middle of row 5 (5 * 32 + 16), the line the tank drives along. Neighbours in the
    // pool must lie on opposite sides of it, which makes the product of their offsets negative.
    for (std::size_t i = 1; i < fx.parts.size(); ++i) // from both tracks in turn, and behind
        EXPECT_LT((fx.parts[i].pos.z - 176) * (fx.parts[i - 1].pos.z - 176), 0);
    EXPECT_EQ(drive(tank, 0, 20), 0u);
    game.ground(testworld::kRock);
    const std::size_t rock = drive(tank, 2, 100);
    // About half the dust of sand: 0.52 of 52 puffs is some 27 over the same 200 px.
    EXPECT_NEAR(static_cast<double>(rock) / static_cast<double>(sand), 0.52, 0.1);
    // Concrete wins over the sand it is combined with.
    game.ground(testworld::kSandGround | game::cell::Concrete);
    EXPECT_EQ(drive(tank, 2, 20), 0u);
    game.ground(testworld::kSandGround);
    // 60 px in a frame of 0.05 s would be 1200 px/s.
    EXPECT_EQ(drive(tank, 60, 3), 0u); // carried, not driven
    drive(soldier, 0, 1);
    EXPECT_EQ(drive(soldier, 2, 40), 0u);
    fx.groundDustOn = false;
    EXPECT_EQ(drive(tank, 2, 10), 0u);
    // Switching the dust off also forgets the tracks, so no old position is left to measure from
    // later.
    EXPECT_TRUE(fx.tracks.empty());
}

TEST_F(GroundDust, OnlyVehiclesOnTheGroundShieldIt) {
    const int tank = game.unit(0, testworld::Tank, 5, 5);
    game.unit(0, testworld::Infantry, 9, 9);
    const float x = static_cast<float>(game.at(0, tank).x) / 65536,
                z = static_cast<float>(game.at(0, tank).y) / 65536;
    // The reach is measured on each axis: this point is 21 px away on the diagonal and still
    // counts, while 16 px along x alone do not.
    EXPECT_TRUE(CinematicFx::groundVehicleAt(game.world, x + 15, z - 15));
    EXPECT_FALSE(CinematicFx::groundVehicleAt(game.world, x + 16, z));
    EXPECT_FALSE(CinematicFx::groundVehicleAt(game.world, 9 * 32 + 16, 9 * 32 + 16));
    // One pixel above the ground is enough to stop shielding it.
    game.at(0, tank).z = 1 << 16;
    EXPECT_FALSE(CinematicFx::groundVehicleAt(game.world, x, z));
}

TEST_F(GroundDust, ABuildingFromTheSkyRaisesASkirt) {
    struct Case {
        float side;
        bool popsUp;
        int puffs, debris;
    };
    // Puffs are written as skirt plus bursts. For a building that drops, the skirt follows the
    // perimeter: 256 px give 21 and 512 px give 42, about one in 12 px, but the 128 px of a single
    // cell still give 18. One that pops up gets about half.
    for (const Case& c : {Case{64, false, 21 + 9, 10}, Case{64, true, 11 + 5, 5}, Case{32, false, 18 + 9, 10},
                          Case{128, false, 42 + 9, 10}}) {
        SCOPED_TRACE(c.side);
        fx.parts.clear();
        // Exempt particles are not thinned out, which makes the counts exact.
        fx.exempt = true;
        fx.dropIn(flat, 320, 320, 320 + c.side, 320 + c.side, 0xff80a0c0, c.popsUp);
        const auto count = [&](Mode mode) {
            return std::ranges::count(fx.parts, mode, &CinematicFx::Part::mode);
        };
        EXPECT_EQ(count(Mode::Puff), c.puffs);
        EXPECT_EQ(count(Mode::Debris), c.debris);
        EXPECT_EQ(count(Mode::Ring), 1);
        for (const CinematicFx::Part& part : fx.parts) { // all leaves the footprint
            const float dx = part.pos.x - 320 - c.side / 2, dz = part.pos.z - 320 - c.side / 2;
            // The dot product with the offset from the middle is negative for anything that moves
            // inwards.
            EXPECT_GE(part.vel.x * dx + part.vel.z * dz, 0);
            if (part.mode != Mode::Ring) {
                // The larger of the two offsets is the distance in a square, so this holds on the
                // edge and outside it; 0.01 allows for rounding.
                EXPECT_GE(std::max(std::abs(dx), std::abs(dz)), c.side / 2 - 0.01f);
            }
        }
    }
}

TEST_F(GroundDust, OnlyANewBuildingRings) {
    const auto rings = [&] {
        fx.parts.clear();
        fx.placementRings(game.world, flat, nowhere);
        return std::ranges::count(fx.parts, Mode::Ring, &CinematicFx::Part::mode);
    };
    const auto place = [&](int x) {
        const int slot = game.building(0, testworld::Silo, x, 5);
        game.buildingAt(0, slot).flags |= game::building::BuildingUp;
        return slot;
    };
    place(2);
    EXPECT_EQ(rings(), 0); // it stood there already
    place(6);
    EXPECT_EQ(rings(), 1);
    EXPECT_EQ(fx.parts.size(), 1u + 20 + 5); // the skirt and the bursts at the middle level
    // A building that has had its ring is remembered.
    EXPECT_EQ(rings(), 0);
    // New in its slot, but already being sold.
    game.buildingAt(0, place(10)).sellCountdown = 13;
    EXPECT_EQ(rings(), 0);
    fx.ringsOn = false;
    const int slot = place(14);
    // The building is still noted while rings are off, so switching them on does not ring for it
    // late.
    EXPECT_EQ(rings(), 0);
    fx.ringsOn = true;
    EXPECT_EQ(rings(), 0);
    // The slot alone does not identify a building; its creation tick does too.
    game.buildingAt(0, slot).creationTick += 9; // another one in its slot
    EXPECT_EQ(rings(), 1);
    // Unprimed, the next call only takes note of what stands there.
    fx.primed = false; // as after a load
    fx.placed.clear();
    EXPECT_EQ(rings(), 0);
}

} // namespace
