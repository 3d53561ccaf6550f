// What the effects cost in a battle where thousands of particles are in the air.
#include "render/effects/effects.h"
#include "render/effects/plain_tiles.h"

#include "game/support/flat_world.h"

#include <benchmark/benchmark.h>

using namespace vyr;

static void BM_Update(benchmark::State& state) {
    static const testworld::Data rules = [] {
        testworld::Data own;
        own.templates.explosionNames = {"EX_BUILDING"};
        return own;
    }();
    test::TestScreen screen(1280, 800);
    testworld::Game game(64, 64, 0, rules);
    render::TileAtlas atlas(screen.renderer, test::plainTiles());
    render::Effects effects(screen.renderer, rules.templates);
    effects.level = render::Effects::Cinematic;
    for (int i = 0; i < 200; ++i) game.unit(i % 8, testworld::Tank, 2 + i % 30, 2 + i / 30 * 3);
    const auto update = [&] { effects.update(game.world, atlas, 0.016f, {0, 0, 1}, 1280, 800, false); };
    update();
    for (auto _ : state) {
        state.PauseTiming();
        if (effects.particleCount < 4000) {
            game.run(60); // the last ones are over
            update();
            for (int i = 0; i < 60; ++i)
                game.world.addExplosion(0, 0, 60 + 18 * i, 100 + i * 37 % 600, 0, 0, 0, 0, 0);
            update();
        }
        state.ResumeTiming();
        update();
    }
    state.counters["particles"] = effects.particleCount;
}
BENCHMARK(BM_Update)->Unit(benchmark::kMicrosecond);

// The pictures are painted once, when the first battlefield with effects opens.
static void BM_Construct(benchmark::State& state) {
    test::TestScreen screen(64, 64);
    for (auto _ : state) render::Effects effects(screen.renderer, testworld::data().templates);
}
BENCHMARK(BM_Construct)->Unit(benchmark::kMillisecond)->Iterations(1);
