// One frame of all panels, and the first one, which computes their looks.
#include "render/hud/skirmish.h"

#include <benchmark/benchmark.h>

using namespace vyr;

namespace {

void drawPanels(benchmark::State& state, bool first) {
    const game::World world = test::skirmishWorld();
    test::Panels panels(1920, 1080, test::TestScreen::Gpu);
    panels.draw(world);
    float scale = panels.skin.scale;
    for (auto _ : state) {
        if (first) panels.skin.setScale(scale += 1e-4f);
        panels.draw(world);
        state.PauseTiming();
        panels.screen.pixel(0, 0); // waits until it is drawn
        state.ResumeTiming();
    }
}
void BM_EveryFrame(benchmark::State& state) {
    drawPanels(state, false);
}
void BM_FirstFrame(benchmark::State& state) {
    drawPanels(state, true);
}
BENCHMARK(BM_EveryFrame)->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK(BM_FirstFrame)->Unit(benchmark::kMillisecond)->Iterations(5);

} // namespace
