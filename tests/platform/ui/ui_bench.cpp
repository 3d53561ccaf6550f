/*
 * Measures the time it takes to lay out and submit a frame full of widgets of four kinds. The
 * frame is built while the clock runs, and the wait for the drawing happens while it stands still.
 */
#include "platform/ui/ui.h"

#include "support/test_screen.h"

#include <benchmark/benchmark.h>

using namespace vyr;

// 500 widgets in one frame, with TrueType text; the drawing itself is left to SDL_RenderPresent.
static void fiveHundredWidgets(benchmark::State& state) {
    test::TestScreen screen(1920, 1080, test::TestScreen::Gpu);
    platform::Ui ui(screen.renderer);
    ui.modernText = true;
    ui.labelScale = 1;
    bool on = true;
    float volume = 0.5f;
    int house = 1;
    const std::vector<std::string> houses{"Velantis", "Morvaskar", "Ilvar"};
    for (auto _ : state) {
        ui.beginFrame();
        for (int i = 0; i < 500; ++i) {
            // Five columns of 100 rows. The rows are 20 high but 10 apart, so they overlap, and
            // the last ends at 990 + 20 = 1010, still inside the 1080 of the screen.
            const SDL_FRect row{static_cast<float>(i % 5) * 380, static_cast<float>(i / 5) * 10, 370, 20};
            switch (i % 4) {
            case 0: ui.button(row, "Start mission"); break;
            case 1: ui.toggle(row, "Production queue", on); break;
            case 2: ui.slider(row, "Music volume", volume); break;
            default: ui.choice(row, "Your house", house, houses);
            }
        }
        ui.endFrame();
        // Reading a pixel makes the test wait for the renderer. Without the wait, work left from
        // one frame could slow down the next one while it is measured.
        state.PauseTiming();
        screen.pixel(0, 0); // waits until all is drawn
        state.ResumeTiming();
    }
}
BENCHMARK(fiveHundredWidgets)->Unit(benchmark::kMicrosecond);
