// Makes the clips that the help of some graphics options shows: the example battle, first with one value of
// the option, then with another. option-clips DATA FOLDER
#include "platform/data/game_text.h"
#include "platform/previews/graphics_previews.h"
#include "platform/previews/preview_game.h"

#include <SDL3/SDL.h>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

#include <cstdio>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

using namespace vyr;
using namespace vyr::platform;

namespace {

struct Wanted {
    const char* clip;
    PictureOption option;
    // How often makeClip calls stepPictureOption for each half of the clip; 0 keeps the value of
    // the standard scene.
    int first, second; // steps from the usual value
};
constexpr Wanted kClips[]{{"effects", PictureOption::Effects, 1, 0},
                          {"time-of-day", PictureOption::TimeOfDay, 0, 4},
                          {"lighting", PictureOption::Lighting, 1, 0},
                          {"shroud-edge", PictureOption::Shroud, 1, 0},
                          {"health-bars", PictureOption::HealthBars, 0, 3},
                          {"graphics-mode", PictureOption::GraphicsMode, 2, 0},
                          {"panel-transparency", PictureOption::PanelTransparency, 0, 2}};

// Two halves of 12 frames in 6 columns make 4 rows, a sheet of 1440 x 600. The frames of both
// halves must fill whole rows, as the sheet's height is a whole-number division.
constexpr int kWidth = 240, kHeight = 150, kFramesEach = 12, kColumns = 6, kFps = 10;

// The middle of the picture, in the clip's shape and size.
void copyFrame(SDL_Surface& from, SDL_Surface& sheet, int frame) {
    // The largest part with the clip's shape that fits. A picture of 800 x 400 gives w = 640 and h
    // = 400, with 80 cut from each side; a tall one is limited by its width instead.
    const int w = std::min(from.w, from.h * kWidth / kHeight), h = w * kHeight / kWidth;
    const SDL_Rect part{(from.w - w) / 2, (from.h - h) / 2, w, h};
    // Frames run along the rows: frame 13 is column 1 of row 2, at 240, 300.
    const SDL_Rect to{frame % kColumns * kWidth, frame / kColumns * kHeight, kWidth, kHeight};
    SDL_BlitSurfaceScaled(&from, &part, &sheet, &to, SDL_SCALEMODE_LINEAR);
}

void makeClip(PreviewGame& game, const Wanted& wanted, const std::string& folder) {
    constexpr int kFrames = 2 * kFramesEach;
    // Three bytes a pixel, to match the 3 passed to stbi_write_jpg. That call takes no row length
    // and expects rows without padding, so a new width must keep the surface's rows packed.
    const PreviewPicture sheet(
        SDL_CreateSurface(kColumns * kWidth, kFrames / kColumns * kHeight, SDL_PIXELFORMAT_RGB24));
    Settings usual;
    usual.graphics = Settings::kEnhancedLook;
    for (int half = 0; half < 2; ++half) {
        // Each half starts again from the standard scene, so the steps of the first value don't
        // add to those of the second.
        Settings settings = standardScene(usual);
        for (int step = half == 0 ? wanted.first : wanted.second; step > 0; --step)
            stepPictureOption(settings, wanted.option, 1);
        game.begin(settings, previewShotFor(wanted.option));
        // Runs the scene until step returns true; only then are frames taken.
        while (!game.step()) {
        }
        for (int i = 0; i < kFramesEach; ++i) {
            // The second half begins at frame 12, the start of the third row.
            copyFrame(*game.picture(false), *sheet, half * kFramesEach + i);
            // Two steps for each frame kept, so the clip shows every second step of the game.
            game.step();
            game.step();
        }
    }
    const std::string file = folder + "/" + wanted.clip;
    // 80 is the JPEG quality; the call returns 0 when it fails.
    if (!stbi_write_jpg((file + ".jpg").c_str(), sheet->w, sheet->h, 3, sheet->pixels, 80))
        throw std::runtime_error("cannot write " + file + ".jpg");
    // Tells the reader of the sheet how to cut and play it: frames=24 cols=6 w=240 h=150 fps=10.
    std::ofstream(file + ".txt") << "frames=" << kFrames << " cols=" << kColumns << " w=" << kWidth
                                 << " h=" << kHeight << " fps=" << kFps << "\n";
}

} // namespace

int main(int argc, char** argv) try {
    if (argc != 3) {
        std::fputs("option-clips DATA FOLDER: writes the clips of the option help\n", stderr);
        return 2;
    }
    // Hints count only if set before SDL starts and the renderer is made. The GPU renderer is
    // needed for the device asked for below.
    SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen");
    SDL_SetHint(SDL_HINT_RENDER_DRIVER, "gpu");
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    if (!SDL_Init(SDL_INIT_VIDEO) ||
        !SDL_CreateWindowAndRenderer("option clips", 640, 400, SDL_WINDOW_HIDDEN, &window, &renderer))
        throw std::runtime_error(SDL_GetError());
    render::uploadsOneByOne() = static_cast<SDL_GPUDevice*>(SDL_GetPointerProperty(
        SDL_GetRendererProperties(renderer), SDL_PROP_RENDERER_GPU_DEVICE_POINTER, nullptr));
    {
        // The block makes the game, text renderer and font go, in that order, before the renderer
        // they were built with is destroyed.
        const formats::Font font = loadGameFont(argv[1], false);
        render::TextRenderer text(renderer, font);
        PreviewGame game(renderer, text, loadPreviewScene(argv[1]), Settings());
        for (const Wanted& wanted : kClips) makeClip(game, wanted, argv[2]);
    }
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    SDL_Quit();
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "option-clips: %s\n", error.what());
    return 1;
}
