// What one picture of each animal costs: its pose, its body, its shadow.
#include "render/wildlife/raster.h"
#include "render/wildlife/wildlife.h"

#include <benchmark/benchmark.h>

namespace {

using namespace vyr::render;

// Sets up the animal for both benchmarks. The fixed seed 77 and heading keep runs comparable.
Wildlife::Critter animal(benchmark::State& state) {
    Wildlife::Critter c = Wildlife::make(static_cast<Wildlife::Kind>(state.range(0)), 77);
    c.heading = 0.7f;
    c.z = c.kind == Wildlife::Kind::Hawk ? 60 : 0;
    return c;
}

void pose(benchmark::State& state) {
    const Wildlife::Critter c = animal(state);
    WildMesh mesh;
    for (auto _ : state) {
        mesh.clear();
        // The last number grows with the zoom: 0.36 at zoom 2, 0.80 at zoom 6. The draw benchmark
        // poses with the same formula.
        Wildlife::pose(c, mesh, 0.11f * static_cast<float>(state.range(1)) + 0.14f);
    }
}

void draw(benchmark::State& state) {
    WildMesh mesh;
    // Posed once, outside the loop, so that the time measured is the raster's alone.
    Wildlife::pose(animal(state), mesh, 0.11f * static_cast<float>(state.range(1)) + 0.14f);
    WildView view;
    view.scale = static_cast<float>(state.range(1));
    view.sun = {-0.54f, 0.64f, -0.54f};
    WildRaster raster;
    WildRaster::Sprite sprite;
    for (auto _ : state) raster.body(mesh, view, 0.3f, 0.6f, sprite, 1022);
}

// Each kind meets each zoom: 4 x 2 = 8 runs per benchmark. range(0) reads the first list, range(1)
// the second.
const std::vector<std::vector<std::int64_t>> kCases{{0, 1, 2, 3}, {2, 6}}; // kind, zoom
BENCHMARK(pose)->ArgsProduct(kCases)->Unit(benchmark::kMicrosecond);
BENCHMARK(draw)->ArgsProduct(kCases)->Unit(benchmark::kMicrosecond);

} // namespace
