/*
 * Runs the animals over small made-up maps and checks how many there are, where they stay, what
 * scares them and who may see them. Most tests share a desert that owns both a game world and the
 * animals; its clock drives the animals in small steps, while the game moves on only when a test
 * runs it. The animals read the world but must leave it unchanged, which one test proves by
 * comparing hashes of two games. Tests about a single mouse first let the animals appear, then
 * replace the whole list with one mouse in a known state.
 */
#include "render/wildlife/wildlife.h"

#include "game/saves/world_state.h"
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace vyr {
namespace {

using render::Wildlife;
using testworld::Game;
using Kind = Wildlife::Kind;

// Left, top, right and bottom in pixels. At 32 pixels a cell this spans columns 10 to 40 and rows
// 10 to 30, both ends included, hence the 31 x 21 cells below.
constexpr float kView[4] = {320, 320, 1280, 960};

// Open sand with a plateau of rock that has a cliff in its middle.
struct Desert : Game {
    // The rock covers columns 25 to 34 and rows 15 to 24. The cliff, columns 28 to 31 and rows 18
    // to 21, has no flags at all, so it is neither sand nor rock.
    Desert() : Game(100, 100) {
        ground(testworld::kSandGround);
        for (int y = 15; y < 25; ++y)
            for (int x = 25; x < 35; ++x)
                world.cellAt(x, y)->flags = x > 27 && x < 32 && y > 17 && y < 22 ? 0 : testworld::kRock;
    }

    // Steps of 0.02 seconds. The clock is a member, so a second call goes on where the first one
    // stopped, and a night or view passed here lasts for this call alone.
    void live(double seconds, const float (&view)[4] = kView, float night = 0, bool shroud = false) {
        for (double end = time + seconds; time < end; time += 0.02)
            animals.update(world, time, view, night, shroud);
    }
    int count(Kind kind) const {
        return static_cast<int>(std::ranges::count(animals.critters, kind, &Wildlife::Critter::kind));
    }
    // There must be an animal of this kind: the result of the search is dereferenced without a
    // check.
    Wildlife::Critter& first(Kind kind) {
        return *std::ranges::find(animals.critters, kind, &Wildlife::Critter::kind);
    }
    // The first mouse alone, at rest on open sand.
    Wildlife::Critter& loneMouse() {
        // Fills the list, as the search for a mouse needs one to find.
        live(0.1);
        // A copy, because the assignment to the list below destroys the element it was taken from.
        Wildlife::Critter mouse = first(Kind::Mouse);
        mouse.state = Wildlife::Idle;
        mouse.hop = Wildlife::NoHop;
        mouse.timer = 100;
        mouse.z = 0;
        // Pixel 500, 800 lies in column 15, row 25, well to the left of the rock.
        mouse.x = 500;
        mouse.y = 800;
        animals.critters = {mouse};
        // A reference into the list, so that the tests read what later updates make of this mouse
        // and not a stale copy.
        return animals.critters.front();
    }

    Wildlife animals;
    double time = 0;
};

TEST(Wildlife, FillsTheViewAtOnceAndStaysOnItsGround) {
    Desert desert;
    desert.animals.update(desert.world, 0, kView, 0, false);
    EXPECT_EQ(desert.count(Kind::Hawk), 2);
    EXPECT_EQ(desert.count(Kind::Mouse), 2); // 31 x 21 cells
    EXPECT_EQ(desert.count(Kind::Bat), 0);
    std::size_t grains = 0, marks = 0;
    for (int second = 0; second < 600; ++second) {
        desert.live(1);
        grains = std::max(grains, desert.animals.grains.size());
        marks = std::max(marks, desert.animals.marks.size());
        for (const Wildlife::Critter& c : desert.animals.critters) {
            // One sum is enough: a NaN or an infinity in any of the four makes the whole sum not
            // finite.
            ASSERT_TRUE(std::isfinite(c.x + c.y + c.z + c.heading));
            if (c.kind != Kind::Mouse || c.state == Wildlife::Hiding) continue;
            EXPECT_TRUE(desert.flags(static_cast<int>(c.x / 32), static_cast<int>(c.y / 32)) &
                        game::cell::Sand);
        }
    }
    EXPECT_GT(marks, 0u);
    EXPECT_LE(marks, 64u);
    EXPECT_GT(grains, 0u);
    EXPECT_LE(grains, 220u);
}

TEST(Wildlife, TheMapDecidesTheRandomNumbers) {
    Game flat;
    Wildlife one, two;
    one.update(flat.world, 0, kView, 0, false);
    // Pins the seed itself. A change in how the numbers are drawn from the map shows here, even if
    // it is still the same on each run.
    EXPECT_EQ(one.critters.front().seed, 691554923u); // the first number of an empty 64 x 64 map
    // Copied after the first update, so both start with equal animals. If they then drift apart,
    // something outside the object, the world and the time has a say.
    two = one;
    for (int i = 0; i < 500; ++i) {
        one.update(flat.world, 0.02 * i, kView, 0, false);
        two.update(flat.world, 0.02 * i, kView, 0, false);
    }
    ASSERT_EQ(one.critters.size(), two.critters.size());
    for (std::size_t i = 0; i < one.critters.size(); ++i) EXPECT_EQ(one.critters[i].x, two.critters[i].x);
}

TEST(Wildlife, AJumpToAnotherPlaceIsFullOfLifeInTheSameFrame) {
    Desert desert;
    desert.live(1);
    // As large as kView, so two mice are due again, but wholly to the right of it. A mouse left
    // over from the old place would fail the check of x.
    constexpr float kFar[4] = {1900, 1900, 2860, 2540};
    desert.animals.update(desert.world, desert.time, kFar, 0, false);
    EXPECT_EQ(desert.count(Kind::Mouse), 2);
    for (const Wildlife::Critter& c : desert.animals.critters)
        if (c.kind == Kind::Mouse) {
            EXPECT_GE(c.x, 1900);
        }
}

TEST(Wildlife, NeverTouchesTheGame) {
    Desert plain, lively;
    // Both games get the same units and the same order; the animals of the second are the one
    // difference between them.
    for (Desert* desert : {&plain, &lively}) {
        const int tank = desert->unit(0, testworld::Tank, 12, 12);
        desert->unit(1, testworld::Tank, 30, 14);
        desert->world.orderMove(0, tank, 34, 14);
    }
    for (int tick = 0; tick < 400; ++tick) {
        lively.live(0.05);
        plain.run(1);
        lively.run(1);
        // Compared after each tick, so that a failure names the first tick at which the games
        // part.
        ASSERT_EQ(game::worldSyncHash(plain.world), game::worldSyncHash(lively.world)) << tick;
    }
}

TEST(Wildlife, AMouseFleesFromATankAndDigsItselfIn) {
    Desert desert;
    const Wildlife::Critter& mouse = desert.loneMouse();
    const int tank = desert.unit(0, testworld::Tank, 13, 25); // to the left
    desert.live(0.1);
    EXPECT_EQ(mouse.state, Wildlife::Fleeing);
    desert.live(0.6);
    // It began at 500 with the tank on its left, so a larger x means that it ran away from the
    // tank.
    EXPECT_GT(mouse.x, 505);
    EXPECT_FALSE(desert.animals.marks.empty());
    for (int i = 0; i < 40 && mouse.state != Wildlife::Hiding; ++i) { // chased
        // Units count in 1/65536 of a pixel. The tank is put 60 pixels behind the mouse again each
        // tenth of a second, for four seconds at most, or the mouse might get away and have no
        // need to dig.
        desert.at(0, tank).x = static_cast<int>((mouse.x - 60) * 65536);
        desert.at(0, tank).y = static_cast<int>(mouse.y * 65536);
        desert.live(0.1);
    }
    EXPECT_EQ(mouse.state, Wildlife::Hiding);
}

TEST(Wildlife, ACloakedEnemyIsNotBetrayed) {
    // The same cloaked tank, once of side 0 and once of side 1, in the cell next to the mouse. A
    // mouse that fled from the second would show the player where it stands.
    for (const int side : {0, 1}) {
        Desert desert;
        const Wildlife::Critter& mouse = desert.loneMouse();
        desert.at(side, desert.unit(side, testworld::Tank, 14, 25)).flags |= game::unit::Cloaked;
        desert.live(0.1);
        EXPECT_EQ(mouse.state, side == 0 ? Wildlife::Fleeing : Wildlife::Idle);
    }
}

TEST(Wildlife, AtNightBatsComeAndHawksLeave) {
    Desert desert;
    desert.live(1);
    desert.live(60, kView, 1);
    EXPECT_GT(desert.count(Kind::Bat), 2);
    for (const Wildlife::Critter& c : desert.animals.critters) {
        if (c.kind == Kind::Hawk) {
            // Hawks stay in the list by night and merely change their state, so they can be back
            // by day.
            EXPECT_EQ(c.state, Wildlife::AwayForNight);
        }
        if (c.kind == Kind::Bat) {
            // 960, 640 is the middle of the rock: column 30, row 20.
            EXPECT_LT(std::hypot(c.x - 960, c.y - 640), 300);
        }
    }
    desert.live(60);
    EXPECT_EQ(desert.count(Kind::Bat), 0);
    EXPECT_EQ(desert.count(Kind::Hawk), 2);
}

TEST(Wildlife, TheShroudHidesThem) {
    Desert desert;
    const Wildlife::Critter& mouse = desert.loneMouse();
    Wildlife::Critter hawk = Wildlife::make(Kind::Hawk, 1);
    hawk.x = mouse.x;
    hawk.y = mouse.y;
    game::Cell& cell = *desert.world.cellAt(static_cast<int>(mouse.x / 32), static_cast<int>(mouse.y / 32));
    // Shroud value 2 hides what is on the ground but not the hawk over the same cell; value 1
    // hides both.
    constexpr struct {
        std::uint8_t shroud;
        bool mouse, hawk;
    } kCases[] = {{0, true, true}, {2, false, true}, {1, false, false}};
    for (const auto& c : kCases) {
        cell.shroudByte = c.shroud;
        desert.live(0.02, kView, 0, true);
        EXPECT_EQ(desert.animals.visible(desert.world, mouse), c.mouse) << int{c.shroud};
        EXPECT_EQ(desert.animals.visible(desert.world, hawk), c.hawk) << int{c.shroud};
    }
}

TEST(Wildlife, AHopGoesThroughItsPhases) {
    Wildlife::Critter mouse = Wildlife::make(Kind::Mouse, 5);
    // A hop of 8 along x, 2 high, with 0.25 seconds in the air.
    Wildlife::beginHop(mouse, 8, 0, 2, 0.25f, false);
    EXPECT_TRUE(Wildlife::stepHop(mouse, 0.2f)); // crouch 0.1, push off 0.05, a fifth of the flight
    EXPECT_EQ(mouse.hop, Wildlife::Airborne);
    // 0.2 - 0.1 - 0.05 leaves 0.05 seconds of flight, and 0.05 / 0.25 = 0.2. So x is 0.2 * 8 =
    // 1.6, and the height on the arc is 4 * 2 * 0.2 * 0.8 = 1.28.
    EXPECT_NEAR(mouse.hopT, 0.2f, 1e-3f);
    EXPECT_NEAR(mouse.x, 1.6f, 1e-2f);
    EXPECT_NEAR(mouse.z, 1.28f, 1e-2f);
    // 0.05 + 0.25 is more than the flight takes, so the rest runs on into the landing. x must then
    // be exactly 8, without a rounding error that would add up over many hops.
    Wildlife::stepHop(mouse, 0.25f);
    EXPECT_EQ(mouse.hop, Wildlife::Landing);
    EXPECT_EQ(mouse.x, 8);
    EXPECT_FALSE(Wildlife::stepHop(mouse, 0.2f));
}

} // namespace
} // namespace vyr
