// Notices, the performance overlay, the pointer, a lost GPU, pictures of the frame.
#include "platform/app/app.h"
#include "platform/base/environment.h"
#include "platform/base/output_size.h"
#include "platform/data/save_slots.h"
#include "platform/ui/device.h"
#include "platform/ui/modern_text.h"
#include "render/text/translate.h"
#include "render3d/core/gpu.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using render::tr;
using render::trf;

namespace {

// Overlays are drawn over everything, in the modern typeface.
struct OverlayText {
    // The frame may have left a viewport or a clip rectangle behind. Null resets both to the whole
    // target, or the overlay would be shifted or cut.
    OverlayText(SDL_Renderer* renderer, Ui& ui) : modern(ui) {
        SDL_SetRenderViewport(renderer, nullptr);
        SDL_SetRenderClipRect(renderer, nullptr);
    }

    ModernText modern;
};

// In window points. A fullscreen window with the keyboard follows the pointer beyond its edge.
bool cursorPosition(SDL_Window* window, bool followGlobal, float& x, float& y) {
    // With mouse focus SDL already gives a position relative to the window. The rest is for a
    // pointer that has left it.
    const SDL_WindowFlags flags = SDL_GetWindowFlags(window);
    if (flags & SDL_WINDOW_MOUSE_FOCUS) {
        SDL_GetMouseState(&x, &y);
        return true;
    }
    if (!followGlobal || !(flags & SDL_WINDOW_INPUT_FOCUS)) return false;
    SDL_GetGlobalMouseState(&x, &y);
    SDL_Rect place{}, area{};
    SDL_GetWindowPosition(window, &place.x, &place.y);
    SDL_GetWindowSize(window, &place.w, &place.h);
    // Without a usable safe area the whole window serves as the limit.
    if (!SDL_GetWindowSafeArea(window, &area) || area.w <= 0 || area.h <= 0) area = {0, 0, place.w, place.h};
    // The upper end is the last point inside: start 0 and size 1920 allow 0 to 1919. A size below
    // 1 counts as 1, since clamp needs an upper bound that is not below the lower one.
    const auto within = [](float value, int start, int size) {
        return std::clamp(value, static_cast<float>(start),
                          static_cast<float>(start + std::max(size, 1) - 1));
    };
    // From desktop to window coordinates: with the window at 100, a pointer at 90 gives -10 and is
    // held at the left edge.
    x = within(x - static_cast<float>(place.x), area.x, area.w);
    y = within(y - static_cast<float>(place.y), area.y, area.h);
    return true;
}

} // namespace

void App::drawGameNotice() {
    if (gameNotice.empty()) return;
    // After 15 seconds the text is cleared, so later frames leave at the first test. Whoever sets
    // gameNotice must set gameNoticeAt with it.
    if (SDL_GetTicks() - gameNoticeAt > 15000) {
        gameNotice.clear();
        return;
    }
    const OverlayText overlay(renderer, *ui);
    const SDL_Point size = drawingSize(renderer);
    const auto w = static_cast<float>(size.x), h = static_cast<float>(size.y);
    // The scale is 1 up to a height of 720 and 2 at 1440. It does not fall below 1, so the text
    // stays readable in a small window.
    const float s = std::max(h / 720, 1.0f), margin = 10 * s;
    const float width = std::min(640 * s, w - 32), inner = width - 2 * margin;
    // The text is laid out twice: this pass supplies the height that the box needs, and the one at
    // the end draws over the filled box.
    const float height = ui->wrapped(gameNotice, {0, 0, inner, 10000}, 0, s, 0, false).height;
    const SDL_FRect box{std::round((w - width) / 2), std::round(40 * s), width, height + 2 * margin};
    ui->fill(box, 0xc8000000);
    ui->outline(box, 0xff5a6ef0);
    ui->wrapped(gameNotice, {box.x + margin, box.y + margin, inner, height + 4}, 0xffc4e0ee, s);
}

void App::drawPerfOverlay() {
    if (!settings.perfOverlay || perfFrameMs.empty()) return;
    // Averages cover at most 60 frames, or fewer while less has been recorded.
    const std::size_t count = perfFrameMs.size(), used = std::min<std::size_t>(count, 60);
    double frame = 0, cpu = 0, longest = 0;
    for (std::size_t i = 0; i < used; ++i) {
        // Walks backward through the ring from the entry before perfIndex. With 120 entries and
        // perfIndex 0 the first step reads 119. Adding count first keeps the unsigned subtraction
        // from falling below zero. perfCpuMs shares the index, so it must be as long as
        // perfFrameMs.
        const std::size_t at = (perfIndex + count - 1 - i) % count;
        frame += static_cast<double>(perfFrameMs[at]);
        cpu += static_cast<double>(perfCpuMs[at]);
        longest = std::max(longest, static_cast<double>(perfFrameMs[at]));
    }
    frame /= static_cast<double>(used);
    cpu /= static_cast<double>(used);

    // Static, so the device is asked only once and not in every frame.
    static const std::string model = deviceModel();
    const SDL_Point size = drawingSize(renderer);
    char line[200];
    std::snprintf(line, sizeof line, "%.0f fps   frame %.1f ms (max %.1f)   cpu %.1f ms   %dx%d   %s %s",
                  frame > 0 ? 1000 / frame : 0, frame, longest, cpu, size.x, size.y, model.c_str(),
                  settings.deviceProfile.c_str());
    const OverlayText overlay(renderer, *ui);
    const float s = std::max(static_cast<float>(size.y) / 540, 1.0f);
    ui->fill({4, 4, ui->textWidth(line, s) + 16, ui->textHeight(s) + 8}, 0xaa000000);
    // The colour changes above 20 ms on average, which is below 50 frames per second.
    ui->text(line, 12, 8, frame > 20 ? 0xff5a78ff : 0xffa0f0c8, s);
}

// Finds the position in pixels, asks the game or the menu for the shape, then tries the system
// cursor and draws the picture itself when that is not possible.
void App::drawCursor() {
    if (!cursors || !mouseInUse) return;
    const bool drawn = environmentOr("VYR_CURSOR_STYLE", settings.cursorStyle) == "game";
    if (std::exchange(pointerMode, drawn ? 1 : 0) != pointerMode)
        SDL_Log("Pointer: %s", drawn ? "drawn by the game" : "the system cursor (animated)");

    float x = 0, y = 0;
    SDL_Point points{};
    SDL_GetWindowSize(window, &points.x, &points.y);
    const SDL_Point size = drawingSize(renderer);
    // Pixels per window point: 1600 pixels across 800 points give 2. A window without width counts
    // as 1 to avoid a division by zero.
    const float perPoint = points.x > 0 ? static_cast<float>(size.x) / static_cast<float>(points.x) : 1;
    if (options.cursorAt) {
        // A position from the options is used as it stands; only the mouse position is converted
        // from points to pixels.
        std::tie(x, y) = *options.cursorAt;
    } else {
        if (!cursorPosition(window, settings.fullscreen, x, y)) return;
        x *= perPoint;
        y *= points.y > 0 ? static_cast<float>(size.y) / static_cast<float>(points.y) : 1;
    }
    SDL_SetRenderViewport(renderer, nullptr);
    SDL_SetRenderClipRect(renderer, nullptr);

    Session::Pointer pointer;
    if (runningGame) {
        pointer = runningGame->cursorAt(x, y);
    } else {
        // Without a game the scale is the number of whole 640x400 screens that fit: 1920x1080
        // gives the smaller of 3 and 2, so 2.
        pointer.scale = static_cast<float>(std::max(1, std::min(size.x / 640, size.y / 400)));
        pointer.cursor = static_cast<render::Cursor>(menu->cursorId());
        pointer.hq = settings.graphics != Settings::kOriginalLook;
    }
    if (settings.graphics != Settings::kOriginalLook) pointer.scale = cursorSized(pointer.scale, size.y);

    const bool bySystem = interactive && !options.cursorAt && !drawn && !systemCursorFailed &&
                          (SDL_GetWindowFlags(window) & SDL_WINDOW_MOUSE_FOCUS);
    if (bySystem) {
        // The system cursor is measured in points, so the scale is divided: 2 in pixels at 2
        // pixels per point becomes 1.
        if (cursors->showSystem(pointer.cursor, pointer.scale / perPoint, pointer.hq,
                                SDL_GetWindowDisplayScale(window))) {
            if (!SDL_CursorVisible()) SDL_ShowCursor();
            return;
        }
        // Remembered so that the following frames go straight to the drawn pointer instead of
        // failing again.
        systemCursorFailed = true;
    }
    // Otherwise two pointers would be seen, the system's and the drawn one.
    if (SDL_CursorVisible()) SDL_HideCursor();
    cursors->draw(pointer.cursor, x, y, pointer.scale, pointer.hq);
}

float App::cursorSized(float scale, int height) const {
    // Automatic size only enlarges: a height of 1080 asks for at least 1, 1440 and 1600 for 1.5,
    // and anything above 1600 for 2.
    if (settings.cursorSize.empty() || settings.cursorSize == "auto")
        return std::max(scale, height > 1600 ? 2.0f : height >= 1440 ? 1.5f : 1.0f);
    // Text that is no number becomes 0 and, like any value outside 50 to 400, leaves the scale
    // unchanged.
    const int percent = std::atoi(settings.cursorSize.c_str());
    if (percent < 50 || percent > 400) return scale;
    // A percentage replaces the given scale: 150 at a pixel density of 2 gives 3.
    return static_cast<float>(percent) * std::max(SDL_GetWindowPixelDensity(window), 1.0f) / 100;
}

// True tells the caller that the device is gone and the program has to end. Settings and game are
// saved before the message box opens, because that call blocks until somebody answers it.
bool App::handleLostGpu() {
    if (!render3d::gpuDeviceLost()) return false;
    const std::string failure = render3d::gpuFailureText();
    const bool in3d = settings.graphics == Settings::k3dLook;
    SDL_LogError(SDL_LOG_CATEGORY_APPLICATION, "GPU device lost (%s)%s - closing", failure.c_str(),
                 in3d ? ", Graphics set to Enhanced for the next start" : "");
    keepMarker = true; // a start that ends like this is no good start
    if (in3d) {
        settings.applyPreset(Settings::GraphicsPreset::Enhanced);
        persistSettings();
    }
    // A capture run has nobody to answer a message box, so it ends here.
    if (capturing()) return true;
    std::string message =
        trf("The graphics driver stopped responding (GPU device lost: %s), so Corvane has to close.",
            failure.c_str());
    // Its pictures are lost, the game is not. One that has just begun pushes no other out of its slot.
    if (runningGame && !runningGame->data->start.mp && runningGame->world->ticks > 1000 &&
        runningGame->endState() == Session::End::Running) {
        std::string error;
        // A failed save does not stop the shutdown; its reason only becomes part of the message.
        const bool saved = runningGame->saveToSlot(nextAutoSaveSlot(), error, "", true);
        message += "\n\n" + (saved ? trf("Saved: %s", runningGame->title().c_str())
                                   : trf("The game could not be saved: %s", error.c_str()));
    }
    if (runningGame && runningGame->netGame) runningGame.reset(); // nobody waits for who reads this
    if (in3d)
        message +=
            std::string("\n\n") + tr("Graphics was set to Enhanced for the next start. Graphics: 3D can be "
                                     "turned on again in Options > Graphics.");
    message += std::string("\n\n") + tr("Please report it with corvane.log (Options > Open data folder).");
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Corvane", message.c_str(), window);
    return true;
}

bool App::saveScreenshot(const std::string& path) {
    SDL_Surface* picture = SDL_RenderReadPixels(renderer, nullptr);
    // Frames that are not plain 32-bit pixels, such as half floats with 64 bits, are converted to
    // 8 bits per channel in sRGB before they are written.
    if (picture && (SDL_BITSPERPIXEL(picture->format) != 32 || SDL_ISPIXELFORMAT_FOURCC(picture->format))) {
        SDL_SetSurfaceColorspace(picture, SDL_COLORSPACE_SRGB);
        SDL_Surface* plain = SDL_ConvertSurfaceAndColorspace(picture, SDL_PIXELFORMAT_ARGB8888, nullptr,
                                                             SDL_COLORSPACE_SRGB, 0);
        SDL_DestroySurface(picture);
        // A failed conversion leaves null here. The save is then skipped and false returned, and
        // SDL_DestroySurface accepts null.
        picture = plain;
    }
    // The ending decides the format: ".png" gives PNG, any other name a BMP.
    const bool png = path.ends_with(".png");
    const bool saved =
        picture && (png ? SDL_SavePNG(picture, path.c_str()) : SDL_SaveBMP(picture, path.c_str()));
    SDL_DestroySurface(picture);
    return saved;
}

} // namespace vyr::platform
