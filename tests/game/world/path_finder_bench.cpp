/*
 * Times findPath from the left to the right edge over randomly walled ground, with the fixed seed
 * giving the same walls and rows on each run.
 */
#include "game/world/path_finder.h"

#include <benchmark/benchmark.h>

#include <random>
#include <vector>

using namespace vyr::game;

// One route from edge to edge of a map of 128 x 128 cells, a share of which (per cent) is walled off.
static void routeAcrossTheMap(benchmark::State& state) {
    constexpr int kSize = 128;
    std::minstd_rand random(5);
    std::vector<char> open(kSize * kSize, 1);
    // Strips are five cells long, so 10 per cent gives 10 * 16384 / 500 = 327 strips, or fewer
    // cells where they overlap. They cover columns 2 to 123 only, which keeps start and goal open.
    for (int i = 0; i < static_cast<int>(state.range(0)) * kSize * kSize / 500; ++i) {
        const int x = static_cast<int>(random() % (kSize - 10)) + 2, y = static_cast<int>(random() % kSize);
        for (int k = 0; k < 5; ++k) open[y * kSize + x + k] = 0;
    }
    const auto passable = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < kSize && y < kSize && open[y * kSize + x];
    };
    CellBits ground;
    ground.resize(kSize, kSize);
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) ground.set(x, y, passable(x, y));
    PathFinder finder;
    finder.doubtful.resize(kSize, kSize);
    for (auto _ : state) {
        finder.open = ground;
        const int y = static_cast<int>(random() % kSize);
        benchmark::DoNotOptimize(finder.findPath(0, y, kSize - 1, kSize - 1 - y, passable));
    }
}
BENCHMARK(routeAcrossTheMap)->Arg(0)->Arg(10)->Arg(30);
