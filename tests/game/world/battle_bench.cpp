#include "game/support/battle.h"

#include <benchmark/benchmark.h>

#include <chrono>

using namespace testworld;

namespace {

// The same battle with a working base on each side: factories that never rest, harvesters and their fields.
class BattleOfBases : public Battle {
public:
    BattleOfBases(int unitsPerSide, int mapSize, bool modern)
        : Battle(unitsPerSide, mapSize, modern, rules(), true) {}

    void step() {
        World& world = game.world;
        const int side = static_cast<int>(world.ticks % kSides);
        for (const int type : {Tank, Infantry}) world.orderBuildUnit(side, type);
        world.orderBuildBuilding(side, Silo);
        if (world.sides[side].buildingSlot.progress == kProgressDone) world.orderCancelBuilding(side, Silo);
        Battle::step();
    }

private:
    static const Data& rules() {
        static const Data shared = [] {
            Data own;
            own.templates.unit(Tank).builtAt = Factory;
            own.templates.unit(Infantry).builtAt = Barracks;
            own.templates.building(Silo).prerequisiteGroup = Yard;
            own.templates.building(Silo).prerequisiteHouseMask = 0xff;
            return own;
        }();
        return shared;
    }
};

} // namespace

// One tick of a battle of eight sides, with as many units each as the argument says. `worst_ms` is the
// slowest tick seen.
template<class Kind> static void battleTick(benchmark::State& state, bool modern) {
    const int units = static_cast<int>(state.range(0));
    Kind battle(units, units > 500 ? kLargestMap : 128, modern);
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
static void sizes(benchmark::internal::Benchmark* run) {
    run->Arg(50)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->Iterations(300);
}
BENCHMARK_CAPTURE(battleTick<Battle>, classic, false)->Apply(sizes);
BENCHMARK_CAPTURE(battleTick<Battle>, modern, true)->Apply(sizes);
BENCHMARK_CAPTURE(battleTick<BattleOfBases>, classic, false)->Apply(sizes);
BENCHMARK_CAPTURE(battleTick<BattleOfBases>, modern, true)->Apply(sizes);
