// The shows of effects, played on a skirmish map. What a scene has put there is kept for as long as the
// process lives, so each is played once.
#include "game/saves/world_state.h"
#include "platform/selftest/demo_stage.h"
#include "platform/selftest/mission_world.h"
#include "platform/selftest/selftest.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

using namespace vyr;
using namespace vyr::platform;

namespace {

constexpr int kMiddleX = 16 * 32, kMiddleY = 21 * 32; // rock, with sand beside it

const GameData& skirmish() {
    static const GameData data = [] {
        GameStart start;
        start.map = "4PLAY1.MAP";
        start.skirmish = true;
        return loadGameData(CORVANE_SAMPLE_DIR "/data", start);
    }();
    return data;
}

std::unique_ptr<game::World> played(std::string_view scene, game::u32 ticks) {
    setenv("VYR_VFX_DEMO", std::string(scene).c_str(), 1);
    auto world = makeMissionWorld(skirmish(), 0);
    while (world->ticks < ticks) {
        vfxDemoTick(*world, kMiddleX, kMiddleY);
        world->tick();
    }
    unsetenv("VYR_VFX_DEMO");
    return world;
}

int living(const game::World& world, int side) {
    int count = 0;
    for (const game::Unit& unit : liveUnits(world.sides[static_cast<std::size_t>(side)]))
        count += unit.state != game::UnitState::Dead;
    return count;
}

} // namespace

TEST(DemoScenes, EachChangesTheGame) {
    constexpr game::u32 kTicks = 130;
    const auto plain = makeMissionWorld(skirmish(), 0);
    while (plain->ticks < kTicks) plain->tick();
    const game::u64 untouched = game::worldStateHash(*plain);
    std::size_t scenes = 0;
    for (const auto list : {baseScenes(), unitScenes(), combatScenes()})
        for (const DemoScene& scene : list) {
            ++scenes;
            if (scene.name == "airlift") continue; // shares what harvestcycle has set up
            EXPECT_NE(game::worldStateHash(*played(scene.name, kTicks)), untouched) << scene.name;
        }
    EXPECT_EQ(scenes, 42u);
}

TEST(DemoScenes, VehiclesAreWreckedOneAfterTheOther) {
    const auto fresh = makeMissionWorld(skirmish(), 0);
    int target = -1;
    ASSERT_TRUE((DemoStage{.world = *fresh, .px = kMiddleX, .py = kMiddleY, .side = 0}.findFreeSide(target)));
    setenv("VYR_VFX_DEMO_STAGGER", "10", 1);
    for (const auto& [ticks, left] : {std::pair{40u, 8}, {41u, 7}, {71u, 4}, {111u, 0}})
        EXPECT_EQ(living(*played("wrecks", ticks), target), left) << ticks;
    unsetenv("VYR_VFX_DEMO_STAGGER");
}

// It takes its time: the order goes out after 42 seconds, and the ship is 45 more under way.
TEST(DemoScenes, AShipComesToTheStarportAndLeaves) {
    for (const auto& [ticks, ships] : {std::pair{1700u, 0}, {1900u, 1}, {2300u, 0}}) {
        const auto world = played("starport", ticks);
        const int type = world->special(game::Special::FrigateType);
        EXPECT_EQ(world->sides[0].unitsAlive[static_cast<std::size_t>(type)], ships) << ticks;
        EXPECT_EQ(world->sides[0].starportPaid == 0, ticks == 2300) << ticks; // what was bought is there
    }
}

TEST(DemoScenes, AnyOtherNameOpensTheFiringRange) {
    for (const char* name : {"", "light"}) {
        const auto world = played(name, 1);
        const auto flying = [](const game::Bullet& bullet) { return bullet.inUse != 0; };
        EXPECT_GE(std::ranges::count_if(world->sides[0].bullets, flying), 9) << name;
    }
}
