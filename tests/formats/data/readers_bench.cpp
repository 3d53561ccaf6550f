// How fast the game's data files are read, on the sample game.
#include "formats/data/files.h"
#include "formats/data/fonts.h"
#include "formats/data/names.h"
#include "formats/data/r16_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/sound_file.h"
#include "formats/data/templates.h"
#include "formats/data/vqa.h"

#include <benchmark/benchmark.h>

#include <string>

namespace vyr::formats {

// The macro must be a string literal from the build, as it is joined to the next literal at
// compile time.
static const std::string kData = CORVANE_SAMPLE_DIR "/data/";

// All that one game needs: tables, sprites, ground tiles.
static void wholeGame(benchmark::State& state) {
    const std::string bin = kData + names::kRules + "/";
    for (auto _ : state) {
        // DoNotOptimize keeps results that nobody uses from being dropped by the compiler. The
        // files are opened anew in each round, so file access is part of the measured time.
        benchmark::DoNotOptimize(loadTemplates(bin + "Templates.bin"));
        benchmark::DoNotOptimize(loadVars(bin + "VARS.BIN"));
        benchmark::DoNotOptimize(loadSpeed(bin + "SPEED.BIN"));
        benchmark::DoNotOptimize(loadArmour(bin + "ARMOUR.BIN"));
        benchmark::DoNotOptimize(loadTileData(bin + "TILEDATA.BIN"));
        benchmark::DoNotOptimize(loadTechPos(bin + "TECHPOS.BIN"));
        benchmark::DoNotOptimize(loadTileAtr(bin + "TILEATR1.BIN"));
        benchmark::DoNotOptimize(loadColours(bin + "COLOURS.BIN"));
        benchmark::DoNotOptimize(loadFont(kData + "FONT.FNT", ""));
        benchmark::DoNotOptimize(loadR16(kData + "DATA.R16"));
        benchmark::DoNotOptimize(loadR16(kData + "BLOXBASE.R16"));
        benchmark::DoNotOptimize(loadR16(kData + "MOUSE.R16"));
        // This file has extra blocks between its pictures, so it needs the grouped layout to be
        // read at all.
        benchmark::DoNotOptimize(loadR16(kData + "UI_ENG.R16", R16Layout::Grouped));
    }
}
BENCHMARK(wholeGame)->Unit(benchmark::kMillisecond);

static void spriteFrames(benchmark::State& state) {
    // Loaded before the loop, so that only the decoding of the frames is timed.
    const R16File sprites = loadR16(kData + "DATA.R16");
    for (auto _ : state)
        for (const R16Frame& frame : sprites.frames)
            benchmark::DoNotOptimize(decodeFrame(sprites, frame, true));
    // Rounds times frames; the report then shows frames per second.
    state.SetItemsProcessed(state.iterations() * std::ssize(sprites.frames));
}
BENCHMARK(spriteFrames)->Unit(benchmark::kMillisecond);

static void filmFrames(benchmark::State& state) {
    // Held in memory, which keeps the disk out of the measurement.
    const std::vector<std::uint8_t> film = readFile(CORVANE_SAMPLE_DIR "/Movies/g_int1_e.vqa");
    // Counts over all rounds, so the total is passed on below without multiplying by the
    // iterations.
    std::int64_t frames = 0;
    for (auto _ : state) {
        // A decoder that has reached the end of the film gives no more frames, so each round
        // starts with a new one; opening it is timed too.
        VqaDecoder decoder;
        decoder.openMemory(film);
        while (decoder.nextFrame()) frames++;
    }
    state.SetItemsProcessed(frames);
}
BENCHMARK(filmFrames)->Unit(benchmark::kMillisecond);

static void music(benchmark::State& state) {
    const std::vector<std::uint8_t> track = readFile(kData + "Music/AMBUSH.AUD");
    std::int64_t samples = 0;
    // Parses the whole track each time and sums the decoded samples, which also makes use of the
    // result.
    for (auto _ : state) samples += std::ssize(parseAud(track).samples);
    state.SetItemsProcessed(samples);
}
BENCHMARK(music)->Unit(benchmark::kMillisecond);

} // namespace vyr::formats
