// The window and its renderer, and what cannot exist without them.
#include "platform/app/app.h"
#include "platform/app/watchdog.h"
#include "platform/base/environment.h"
#include "platform/base/window_mode.h"
#include "platform/data/data_folder.h"
#include "platform/downloads/version.h"
#include "platform/options/active_display.h"
#include "render/drawing.h"
#include "render3d/core/gpu.h"

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <fstream>

#include <unistd.h>

namespace vyr::platform {

namespace {

// With a GPU device the renderer's own name would not tell which graphics interface is in use, so
// the device's driver is asked. A null name becomes an empty text, which callers can compare and
// print.
std::string driverName(SDL_Renderer* renderer) {
    SDL_GPUDevice* device = render3d::gpuDeviceOf(renderer);
    const char* name = device ? SDL_GetGPUDeviceDriver(device) : SDL_GetRendererName(renderer);
    return name ? name : "";
}

// Of a window that nobody gave a size: the usual one, on a small screen what fits with the window's frame.
SDL_Point usualWindowSize() {
    constexpr SDL_Point kUsual{1280, 800};
    constexpr int kFrame = 40;
    const std::string driver = SDL_GetCurrentVideoDriver();
    SDL_Rect room{};
    // Without a real screen, or when its size cannot be read, the usual size is taken, so pictures
    // come out equally large everywhere.
    if (driver == "offscreen" || driver == "dummy" ||
        !SDL_GetDisplayUsableBounds(SDL_GetPrimaryDisplay(), &room) ||
        (room.w >= kUsual.x && room.h >= kUsual.y))
        return kUsual;
    // A usable area of 1280x720 gives a window of 1280x680, leaving 40 for the frame. The lower
    // bounds of 320 and 200 hold even where the area is smaller.
    return {std::clamp(room.w, 320, kUsual.x), std::clamp(room.h - kFrame, 200, kUsual.y)};
}

// Any text other than the four known ones leaves the choice to the renderer: bands are then used
// for direct3d11 without a GPU device and for nothing else.
bool wantsUploadBands(const std::string& text, SDL_Renderer* renderer) {
    if (text == "on" || text == "1") return true;
    if (text == "off" || text == "0") return false;
    return !render3d::gpuDeviceOf(renderer) && driverName(renderer) == "direct3d11";
}

} // namespace

// Much of the order is fixed: hints before SDL_Init, environment variables before the renderer is
// made, and the render scale after the switch to fullscreen. False means that there is no window
// and the caller has to give up.
bool App::initVideo() {
    SDL_SetAppMetadata("Corvane", appVersion(), "corvane"); // desktops find the icon by it
    if (options.paintPreviews) {                            // beside a menu, which comes first
        // SDL picks its video driver in SDL_Init, so the hint comes first, and its priority lets
        // it win over one from the environment.
        SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "offscreen", SDL_HINT_OVERRIDE);
        // Lets the menu's process go first when the processor is busy. If it fails, the pictures
        // are just drawn at normal priority.
        [[maybe_unused]] const int niceness = nice(5);
    }
    // Quick clicks on two units side by side are no double click.
    SDL_SetHint(SDL_HINT_MOUSE_DOUBLE_CLICK_RADIUS, "8");
    if (!SDL_Init(SDL_INIT_VIDEO)) {
        SDL_Log("SDL_Init failed: %s", SDL_GetError());
        return false;
    }
    if (interactive) std::signal(SIGPIPE, SIG_IGN); // whoever reads what the game prints may end before it
    decideSafeMode();

    const bool fullDensity = settings.fullPixelDensity();
    setRenderFullActive(fullDensity);
    const bool wantFullscreen = interactive && settings.fullscreen;
    // Runs without a player get a hidden window, so that captures do not appear on the screen.
    SDL_WindowFlags flags = SDL_WINDOW_RESIZABLE | (interactive ? 0 : SDL_WINDOW_HIDDEN);
    if (fullDensity) flags |= SDL_WINDOW_HIGH_PIXEL_DENSITY;
    const SDL_Point usual = usualWindowSize();
    const int width = options.windowWidth > 0 ? options.windowWidth : usual.x;
    const int height = options.windowHeight > 0 ? options.windowHeight : usual.y;

    // The swapchain takes on extended range only when the window changes afterwards, so this one starts in a
    // smaller size and windowed.
    const std::string driver =
        interactive ? environmentOr("SDL_GPU_DRIVER", settings.gpuDriver) : environment("SDL_GPU_DRIVER");
    // Says only that HDR may be tried. Whether it works is known after startHdr, and hdrActive
    // holds that answer.
    const bool maybeHdr = settings.hdrOutput && settings.graphics != Settings::kOriginalLook &&
                          driver != "direct3d12" && interactive;
    if (wantFullscreen && !maybeHdr) flags |= SDL_WINDOW_FULLSCREEN;

    const std::string& exclusive = settings.vkExclusiveFullscreen;
    // The last argument of 0 keeps a variable that is set already, so the environment wins over
    // the setting. Any text other than the two known ones becomes "disallowed".
    setenv("VYR_VK_FSE", exclusive == "allow" || exclusive == "default" ? exclusive.c_str() : "disallowed",
           0);
    if (settings.vkMinImages == "2" || settings.vkMinImages == "3")
        setenv("VYR_VK_MIN_IMAGES", settings.vkMinImages.c_str(), 0);

    // For HDR a window of 800 starts with 799 and gets its real height after startHdr, which is
    // the change of size it needs.
    if (!render3d::createWindowAndRenderer("Corvane", width, maybeHdr ? height - 1 : height, flags, window,
                                           renderer)) {
        SDL_Log("Window creation failed: %s", SDL_GetError());
        // Tells shutdownVideo to leave the start marker, so that the next start knows that this
        // one failed.
        keepMarker = true;
        SDL_Quit();
        return false;
    }
    hdr = std::make_unique<render::Hdr>(renderer);
    if (SDL_GPUDevice* device = render3d::gpuDeviceOf(renderer))
        frameQueue = std::make_unique<render3d::FrameQueueLimit>(device);
    // Noted here so that the first beginFrame does not take the size the window was created with
    // for a change.
    SDL_GetWindowSizeInPixels(window, &drawableSize.x, &drawableSize.y);
    // The minimum must not exceed the size asked for, nor the one pixel less of an HDR start: a
    // height of 400 gives a minimum of 399 instead of 500.
    SDL_SetWindowMinimumSize(window, std::min(width, 800), std::min(height - 1, 500));
    setActiveGpuDriver(driverName(renderer));
    resolveDriverSwitches();
    window_mode::logWindowState(window, "created");
    // The marker was written before the driver was known. Written again, it names the one that is
    // really in use, should this start fail later.
    if (startMarker.written()) startMarker.write(driverName(renderer));
    applySync();

    if (maybeHdr) {
        startHdr();
        SDL_SetWindowSize(window, width, height);
    }
    // Catches up on the fullscreen that was left out of the flags for HDR, and on a window that
    // did not come up fullscreen although asked.
    if (wantFullscreen && !window_mode::isFullscreen(window)) window_mode::setFullscreen(window, true);
    setHdrOutputStart(settings.hdrOutput, hdrActive);
    updateHdrHeadroom(true);

    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
    // After the switch to fullscreen, because the scale is used only when the window is really in
    // that state.
    applyRenderScale();
    const char* name = SDL_GetRendererName(renderer);
    const Sint64 maxTexture = SDL_GetNumberProperty(SDL_GetRendererProperties(renderer),
                                                    SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER, 0);
    SDL_Log("Renderer info: %s, max texture size %lld", name ? name : "?",
            static_cast<long long>(maxTexture));
    int points[2]{}, pixels[2]{};
    SDL_GetWindowSize(window, &points[0], &points[1]);
    SDL_GetRenderOutputSize(renderer, &pixels[0], &pixels[1]);
    SDL_Log("Renderer: %s, window %dx%d points, output %dx%d pixels (render resolution %s)",
            name ? name : "?", points[0], points[1], pixels[0], pixels[1], fullDensity ? "full" : "half");

    createTopLevelObjects();
    // Added after the objects above, so that the callback does not meet an App without its menu
    // and interface.
    SDL_AddEventWatch(appEventWatch, this);
    return true;
}

// Needs the renderer, as several answers depend on its device. The effective values are stored
// with the code that uses them, and the log sets them beside the raw settings to show where the
// two differ.
void App::resolveDriverSwitches() {
    SDL_GPUDevice* device = render3d::gpuDeviceOf(renderer);
    window_mode::setStyle(window_mode::resolveStyle(settings.fullscreenStyle));
    render3d::gpuResolveSync3d(settings.gpuSync3d, device);
    window_mode::setGap(window_mode::resolveGap(settings.fullscreenGap));
    window_mode::setTopmost(window_mode::resolveTopmost(settings.fullscreenTopmost));
    const std::string bands = environmentOr("VYR_UPLOAD_BANDS", settings.uploadBands);
    render::uploadBandsAlways() = wantsUploadBands(bands, renderer);
    render3d::gpuResolveMsaaAmdD3d12(settings.msaaAmdD3d12, device);

    // A variable that is not set is printed as a dash, because %s must not be given a null
    // pointer.
    const auto variable = [](SwitchName name) {
        const char* value = switchValue(name);
        return value ? value : "-";
    };
    SDL_Log(
        "AMD test switches: amd=%d driver=%s vkExclusiveFullscreen=%s (VYR_VK_FSE=%s; SDL's own log line "
        "says "
        "what the swapchain got) vkMinImages=%s (VYR_VK_MIN_IMAGES=%s) fullscreenGap=%s (effective %d) "
        "fullscreenTopmost=%s (effective %s) fullscreenStyle=%s (effective %s) resizeFlush=%s presentMode=%s "
        "gpuSync3d=%s (effective %s) msaaAmdD3d12=%s (effective %s) uploadBands=%s (effective %s) "
        "gpuDriver=%s",
        render3d::gpuIsAmd() ? 1 : 0, device ? SDL_GetGPUDeviceDriver(device) : "(renderer)",
        settings.vkExclusiveFullscreen.c_str(), variable("VYR_VK_FSE"), settings.vkMinImages.c_str(),
        variable("VYR_VK_MIN_IMAGES"), settings.fullscreenGap.c_str(), window_mode::gap(),
        settings.fullscreenTopmost.c_str(), window_mode::topmost() ? "on" : "off",
        settings.fullscreenStyle.c_str(), window_mode::styleName(window_mode::style()),
        settings.resizeFlush.c_str(), settings.presentMode.c_str(), settings.gpuSync3d.c_str(),
        render3d::gpuSync3dFence() ? "fence" : "off", settings.msaaAmdD3d12.c_str(),
        render3d::gpuForceMsaa1() ? "off (1x)" : "on", bands.c_str(),
        render::uploadBandsAlways() ? "on" : "off", settings.gpuDriver.c_str());
}

// Ui comes first because the menu is given a reference to it, and the movies come before setMovies
// hands the menu a plain pointer. Both have to live as long as the menu uses them.
void App::createTopLevelObjects() {
    ui = std::make_unique<Ui>(renderer);
    menu = std::make_unique<Menu>(window, renderer, *ui, settings);
    if (options.phoneMenus > 0) menu->forcePhoneUi(options.phoneMenus);
    menu->setPersistent(interactive);
    movies = std::make_unique<Movies>(renderer, settings);
    if (!options.gameDataRoot.empty()) movies->moviesDir = appMoviesDir(options.gameDataRoot);
    if (!options.ps1.empty()) movies->ps1Image = options.ps1;
    menu->setMovies(movies.get());
    menu->gameDataRoot = options.gameDataRoot;
    touch = std::make_unique<TouchControls>(settings);
}

// Takes things down in reverse: first whatever may still call into this object, then what was made
// with the renderer, then the renderer and at last the window.
void App::shutdownVideo() {
    watchdog::stop();
    // An orderly end counts as a good start even before the five seconds are over. Only a failed
    // window creation seen in initVideo keeps the file here.
    if (!keepMarker) startMarker.remove();
    if (window) SDL_RemoveEventWatch(appEventWatch, this);
    // Canvas and HDR objects were made with the renderer, and destroying it frees its textures.
    // Released afterwards, they would be freed a second time.
    hdr.reset();
    dropCanvas();
    frameQueue.reset();
    if (renderer) SDL_DestroyRenderer(renderer);
    if (window) SDL_DestroyWindow(window);
    // Cleared so that a late call such as applyRenderScale sees that nothing is left and returns.
    renderer = nullptr;
    window = nullptr;
    SDL_Quit();
}

} // namespace vyr::platform
