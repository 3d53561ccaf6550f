/*
 * Measures the throughput of the JSON parser and of SHA-256 on input that is built once, outside
 * the timed loops.
 */
#include "formats/archives/json.h"
#include "formats/archives/sha256.h"

#include <benchmark/benchmark.h>

#include <format>
#include <string>
#include <vector>

using namespace vyr::formats;

// Like the descriptions of 3D models: many small objects with numbers and lists of numbers.
static void parseJson(benchmark::State& state) {
    std::string text = R"({"nodes":[)";
    for (int i = 0; i < 10'000; ++i)
        text += std::format(R"({}{{"name":"node {}","mesh":{},"translation":[{}.25,-0.5,1e-3],)"
                            R"("extras":{{"id":{},"kind":"part"}}}})",
                            i ? "," : "", i, i, i, i);
    text += "]}";
    for (auto _ : state) {
        // A fresh value for each round, so its destruction is timed as well.
        json::Value value;
        std::string error;
        benchmark::DoNotOptimize(json::parse(text, value, error));
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}
BENCHMARK(parseJson)->Unit(benchmark::kMillisecond);

static void hash(benchmark::State& state) {
    const std::vector<std::uint8_t> bytes(1 << 20, 7);
    for (auto _ : state) benchmark::DoNotOptimize(Sha256::hex(bytes));
    // The shift multiplies by the size of bytes, 1 << 20; change both together.
    state.SetBytesProcessed(state.iterations() << 20);
}
BENCHMARK(hash);
