// A full battle on 1280 x 800: 600 objects in view.
#include "render/battlefield/battle_scene.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/shroud_field.h"

#include <benchmark/benchmark.h>

using namespace vyr;

namespace {

struct Battle : test::BattleScene {
    Battle(test::TestScreen::Kind kind, bool hq) : BattleScene(1280, 800, kind, hq) {
        deploy(180);
        map.healthBarMode = 3;
    }
};

const render::Camera kView{120, 150, 1};

// Our own part of a frame: everything up to handing the drawing over to the renderer.
void ownTime(benchmark::State& state, bool hq) {
    Battle battle(test::TestScreen::Gpu, hq);
    battle.draw(kView);
    for (auto _ : state) {
        battle.draw(kView);
        state.PauseTiming();
        battle.screen.pixel(0, 0); // waits until it is drawn
        state.ResumeTiming();
    }
}
void BM_OwnTimeOriginal(benchmark::State& state) {
    ownTime(state, false);
}
void BM_OwnTimeEnhanced(benchmark::State& state) {
    ownTime(state, true);
}
BENCHMARK(BM_OwnTimeOriginal)->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK(BM_OwnTimeEnhanced)->Unit(benchmark::kMillisecond)->Iterations(100);

// The whole frame of the original look where there is no graphics card.
void BM_WholeFrameSoftware(benchmark::State& state) {
    Battle battle(test::TestScreen::Software, false);
    for (auto _ : state) {
        battle.draw(kView);
        SDL_FlushRenderer(battle.screen.renderer);
    }
}
BENCHMARK(BM_WholeFrameSoftware)->Unit(benchmark::kMillisecond);

void BM_SmoothMotion(benchmark::State& state) {
    Battle battle(test::TestScreen::Software, false);
    game::World& world = battle.game.world;
    for (game::Side& side : world.sides)
        for (game::Unit& unit : liveUnits(side))
            world.orderMove(side.index, static_cast<int>(unit.slot), 40, 40);
    render::MotionInterpolator motion;
    render::SmoothDrive drive;
    for (int i = 0; i < 40; ++i) {
        motion.beforeTick(world);
        world.tick();
    }
    for (auto _ : state) {
        drive.beginFrame(world.ticks + 0.5, 0.5f, 1.0f / 60);
        const render::MotionGuard guard(motion, world, 0.5f, 1.0f / 60, &drive);
    }
}
BENCHMARK(BM_SmoothMotion)->Unit(benchmark::kMillisecond);

// The soft shroud of a large map while three columns of units explore it.
void BM_SoftShroudExploring(benchmark::State& state) {
    constexpr int kSide = 256;
    render::ShroudField field;
    std::vector<std::uint8_t> shroud(kSide * kSide, 17);
    field.reset(kSide, kSide, 300, {});
    std::vector<render::ShroudField::Source> units(300);
    int step = 0;
    for (auto _ : state) {
        ++step;
        for (std::uint32_t i = 0; i < units.size(); ++i) {
            const float x = 32 * (20 + step / 20 % 200) + i % 10 * 24,
                        y = 32 * (40 + 80 * (i % 3)) + i / 10 * 24;
            units[i] = {i, x, y, x, y};
        }
        for (int column = 0; column < 3; ++column)
            for (int y = 0; y < 24; ++y) shroud[(30 + 80 * column + y) * kSide + 26 + step / 20 % 200] = 0;
        field.update(shroud, units, 1.0f / 60, true, false);
    }
}
BENCHMARK(BM_SoftShroudExploring)->Unit(benchmark::kMillisecond);

} // namespace
