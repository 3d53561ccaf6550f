#include "game/support/battle.h"

#include <benchmark/benchmark.h>

#include <chrono>

using namespace testworld;

// One tick of a battle of eight sides, with as many units each as the argument says. `worst_ms` is the
// slowest tick seen.
static void battleTick(benchmark::State& state, bool modern) {
    const int units = static_cast<int>(state.range(0));
    Battle battle(units, units > 500 ? kLargestMap : 128, modern);
    for (int i = 0; i < 200; ++i) battle.step();
    double worst = 0;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        battle.step();
        worst = std::max(
            worst,
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    state.counters["worst_ms"] = worst;
}
BENCHMARK_CAPTURE(battleTick, classic, false)
    ->Arg(50)
    ->Arg(250)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(300);
BENCHMARK_CAPTURE(battleTick, modern, true)
    ->Arg(50)
    ->Arg(250)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(300);
