#include "game/computer/skirmish.h"

#include <benchmark/benchmark.h>

using namespace testworld;

// One tick of a game of eight computer players, half-way through.
static void skirmishTick(benchmark::State& state) {
    const auto world =
        computerSkirmish({.map = "8PLAY1.MAP", .sides = 8, .modernMovement = state.range(0) != 0});
    const auto step = [&] {
        world->tick();
        world->messages.clear();
    };
    for (int tick = 0; tick < 20000; ++tick) step();
    for (auto _ : state) step();
}
BENCHMARK(skirmishTick)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond)->Iterations(10000);
