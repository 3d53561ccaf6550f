// What the player waits for: the lists of the menus and the start of a game.
#include "platform/data/catalog.h"
#include "platform/data/game_data.h"
#include "support/tiny_game.h"

#include <SDL3/SDL_log.h>
#include <benchmark/benchmark.h>

#include <format>

namespace vyr::platform {

static const std::string kSampleData = CORVANE_SAMPLE_DIR "/data";
// The comma operator runs the SDL call while statics are initialised, before the first benchmark,
// so that messages below error level don't mix with the results.
static const bool kQuiet = (SDL_SetLogPriorities(SDL_LOG_PRIORITY_ERROR), true);

static void sampleCatalog(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(Catalog::load(kSampleData));
}
BENCHMARK(sampleCatalog)->Unit(benchmark::kMillisecond);

// The game is written before the loop, so making the 6000 mission files isn't timed. With 2000
// missions the names give 200 campaigns spread over 100 folders: i = 1234 becomes "Campaign 123 -
// Mission 4" in Folder34.
static void largeCatalog(benchmark::State& state) {
    const test::TinyGame game;
    for (int i = 0; i < state.range(0); i++) {
        const std::string mission = std::format("data/Missions/Mission{}", i);
        game.add(mission + ".map", "x");
        game.add(mission + ".mis", "x");
        game.add(mission + ".ini",
                 std::format("[Basic]\nName=Campaign {} - Mission {}\nBriefing=Hold the ridge.\n[Data]\n"
                             "CampaignFolder=Folder{}\nIntelId=X\n",
                             i / 10, i % 10, i % 100));
    }
    for (auto _ : state) benchmark::DoNotOptimize(Catalog::load(game.data));
}
BENCHMARK(largeCatalog)->Arg(2000)->Unit(benchmark::kMillisecond);

static void sampleSkirmish(benchmark::State& state) {
    const Catalog catalog = Catalog::load(kSampleData);
    // front() of an empty list is undefined, so the benchmark ends here when the sample has no
    // skirmish map.
    if (catalog.skirmishMaps.empty()) return state.SkipWithError("the sample game has no maps yet");
    GameStart start;
    start.map = catalog.skirmishMaps.front().mapFile;
    start.skirmish = true;
    for (auto _ : state) benchmark::DoNotOptimize(loadGameData(kSampleData, start));
}
BENCHMARK(sampleSkirmish)->Unit(benchmark::kMillisecond);

} // namespace vyr::platform
