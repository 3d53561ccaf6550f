// Eight sides with every slot of their pools in use: the largest ordinary game.
#include "game/saves/save_file.h"

#include "game/support/flat_world.h"

#include <benchmark/benchmark.h>

using namespace testworld;

namespace {

// Built once, on the first call, and shared by the benchmarks. The pools are filled, emptied and
// filled again, so that the slots in use have a past. A side's tanks stand in rows of 128, on
// every second row of its band of 16: tank 130 of side 1 is at column 2, row 18. Up to 1024 tanks
// fit a band.
World& fullWorld() {
    static Game game = [] {
        Game made(128, 128);
        for (int side = 0; side < kSides; ++side) {
            for (int i = 0; i < kPoolStep; ++i) made.unit(side, Tank, i % 128, side * 16 + i / 128 * 2);
            // Most slots have held something before.
            std::vector<int> slots;
            // The slots are gathered before the first is freed, so that the walk does not run over
            // a list that is being changed.
            for (const Unit& unit : liveUnits(made.world.sides[side]))
                slots.push_back(static_cast<int>(unit.slot));
            for (const int slot : slots) made.world.sides[side].freeObject(slot);
            for (int i = 0; i < kPoolStep; ++i) made.unit(side, Tank, i % 128, side * 16 + i / 128 * 2);
        }
        return made;
    }();
    return game.world;
}

void save(benchmark::State& state) {
    const SaveMeta meta;
    std::size_t size = 0;
    for (auto _ : state) size = writeSaveFile(meta, fullWorld()).size();
    state.counters["bytes"] = static_cast<double>(size);
}

void load(benchmark::State& state) {
    // Written outside the timed loop, which then measures reading alone.
    const std::vector<u8> file = writeSaveFile({}, fullWorld());
    Game target(128, 128);
    for (auto _ : state) {
        std::span<const u8> world;
        const SaveMeta meta = readSaveFile(file, world);
        // After the first pass the target is already full, and loading has to replace it.
        loadWorldState(target.world, world, meta.version);
    }
}

void syncHash(benchmark::State& state) {
    SaveWriter scratch;
    for (auto _ : state) benchmark::DoNotOptimize(worldSyncHash(fullWorld(), scratch));
}

void syncHashWithSnapshot(benchmark::State& state) {
    SaveWriter sync, snapshot;
    for (auto _ : state) writeSyncAndSnapshot(fullWorld(), sync, snapshot);
}

BENCHMARK(save)->Unit(benchmark::kMillisecond);
BENCHMARK(load)->Unit(benchmark::kMillisecond);
BENCHMARK(syncHash)->Unit(benchmark::kMillisecond);
BENCHMARK(syncHashWithSnapshot)->Unit(benchmark::kMillisecond);

} // namespace
