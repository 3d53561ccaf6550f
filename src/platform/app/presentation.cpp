// Between drawing and the screen: canvas, present, VSync, render scale, size changes, frame pacing.
#include "platform/app/app.h"
#include "platform/app/display_headroom.h"
#include "platform/app/frame_pace.h"
#include "platform/app/watchdog.h"
#include "platform/base/environment.h"
#include "platform/base/output_size.h"
#include "platform/base/render_scale.h"
#include "platform/base/window_mode.h"
#include "render3d/core/gpu.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <format>

namespace vyr::platform {

using render3d::gpuBreadcrumb;
using render3d::gpuDeviceOf;

namespace {

// Both limits must be passed before presentFrame takes the start marker away. At 60 frames a
// second the 30 frames are over in half a second and the five seconds decide; at two a second the
// frames take 15 seconds and they decide.
constexpr std::uint64_t kGoodStartNs = 5'000'000'000;
constexpr std::uint64_t kGoodStartFrames = 30;

// Wording for the log, while the real pace is set in paceFrame. A limit of 0 means none and a
// negative one follows the display. A positive limit that framePace does not mark as precise falls
// through to the display texts, so the log names the cap that holds and not the one that was asked
// for.
std::string frameCapName(int limit, bool vsync, float refresh) {
    if (limit == 0) return "none (Unlimited)";
    if (limit > 0 && framePace(limit, vsync, refresh).precise) return "frame limit setting";
    if (vsync) return "display rate x1.02 (VSync)";
    return refresh > 0 ? "display rate" : "144 (display rate unknown)";
}

// Steps that may hang are announced to the watchdog first.
void announce(const char* phase, const char* call) {
    watchdog::phase(phase);
    gpuBreadcrumb(call);
}

} // namespace

// Asked anew on each call, so a window moved to another display is paced by that one. 0 stands for
// an unknown rate, and whoever uses the result has to cope with it.
float App::refreshRate() const {
    const SDL_DisplayMode* mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window));
    return mode ? mode->refresh_rate : 0;
}

void App::updateWatchdogInfo() const {
    watchdog::setInfo(std::format("resizeFlush={}, presentMode={}", resizeFlushMode(), presentModeName));
}

// The order matters: VSync is requested, then read back, then the present mode may overrule it,
// and the log and the frame cap use what is left in vsyncActive.
void App::applySync() {
    vsyncApplied = settings.vsync;
    // The setting counts 1 as off and 2 as adaptive, and any other value as on, while SDL wants 0
    // for off and 1 for on. Passing the setting straight through would turn VSync on for a player
    // who chose off.
    const int wanted = settings.vsync == 1 ? 0 : settings.vsync == 2 ? SDL_RENDERER_VSYNC_ADAPTIVE : 1;
    if (!SDL_SetRenderVSync(renderer, wanted)) {
        if (wanted == SDL_RENDERER_VSYNC_ADAPTIVE) {
            SDL_Log("Adaptive VSync unavailable (%s): VSync on", SDL_GetError());
            SDL_SetRenderVSync(renderer, 1);
        } else if (wanted == 0) {
            SDL_Log("VSync off unavailable (%s)", SDL_GetError());
        }
    }
    int vsync = 0;
    // Read back instead of taken from the request, because the request can fail and adaptive can
    // fall back to plain VSync. paceFrame relies on this flag to know whether presenting already
    // holds the frame rate.
    vsyncActive = SDL_GetRenderVSync(renderer, &vsync) && vsync != 0;
    if (!vsyncActive && settings.vsync != 1)
        SDL_Log("VSync unavailable (%s): pacing frames to the display rate", SDL_GetError());
    applyPresentMode();

    const float refresh = refreshRate();
    const char* display = SDL_GetDisplayName(SDL_GetDisplayForWindow(window));
    const int limit = settings.fpsLimit;
    SDL_Log("Display: %s at %.0f Hz, VSync %s (%d), frame limit %s", display ? display : "?", refresh,
            settings.vsync == 1   ? "off"
            : settings.vsync == 2 ? "adaptive"
                                  : "on",
            vsync,
            limit > 0    ? std::to_string(limit).c_str()
            : limit == 0 ? "unlimited"
                         : "display refresh");
    const char* name = SDL_GetRendererName(renderer);
    SDL_Log("Present: renderer %s, present mode %s, VSync %s, frame cap: %s (menus/pause/unfocused 30, "
            "minimized 10)",
            name ? name : "?", presentModeName.c_str(), vsyncActive ? "effective" : "not effective",
            frameCapName(limit, vsyncActive, refresh).c_str());
    // Last, because applyPresentMode leaves the swapchain alone while HDR is active and the VSync
    // call above may have set it up differently.
    if (hdrActive) setHdrSwapchain(true);
}

// Works only on a GPU device. HDR output is left out because the call below asks for SDR
// composition, which would end the extended range. An unknown text keeps what the renderer chose,
// and presentModeName says so for the log and the watchdog.
void App::applyPresentMode() {
    SDL_GPUDevice* device = gpuDeviceOf(renderer);
    if (!device || hdrActive) return;
    const std::string wanted = environmentOr("VYR_PRESENT_MODE", settings.presentMode);
    SDL_GPUPresentMode mode = SDL_GPU_PRESENTMODE_VSYNC;
    if (wanted == "mailbox")
        mode = SDL_GPU_PRESENTMODE_MAILBOX;
    else if (wanted == "immediate")
        mode = SDL_GPU_PRESENTMODE_IMMEDIATE;
    else if (wanted != "vsync") {
        presentModeName = "vsync (renderer default)";
        updateWatchdogInfo();
        return;
    }
    gpuBreadcrumb("SDL_SetGPUSwapchainParameters (present mode)");
    const bool set = SDL_WindowSupportsGPUPresentMode(device, window, mode) &&
                     SDL_SetGPUSwapchainParameters(device, window, SDL_GPU_SWAPCHAINCOMPOSITION_SDR, mode);
    SDL_Log("Present mode %s: %s", wanted.c_str(), set ? "set" : SDL_GetError());
    // Mailbox and immediate do not hold the program to the display's rate, so VSync counts as
    // inactive and paceFrame does the waiting. If the mode was refused, the flag keeps what
    // applySync read back.
    if (set && wanted != "vsync") vsyncActive = false;
    presentModeName = set ? wanted : "vsync (" + wanted + " unavailable)";
    updateWatchdogInfo();
}

void App::applyRenderScale() {
    if (!window || !renderer) return;
    float scale = 1;
    // The setting, the run and the window's actual state must all agree, so a window that has not
    // become fullscreen yet is still drawn in full. A setting of 75 gives a scale of 0.75.
    if (settings.fullscreen && interactive && window_mode::isFullscreen(window) &&
        settings.fullscreenScale < 100)
        scale = static_cast<float>(settings.fullscreenScale) / 100;
    // Replaces the setting, in a window too. "50" gives 0.5, while "10", or a text that is no
    // number and so reads as 0, ends at the lower bound of 0.25.
    if (const char* forced = switchValue("VYR_FORCE_RENDER_SCALE"))
        scale = std::clamp(static_cast<float>(std::atof(forced)) / 100, 0.25f, 1.0f);

    SDL_Point size{};
    SDL_GetRenderOutputSize(renderer, &size.x, &size.y);
    // The output size is compared as well as the scale, because the logical size has to follow the
    // window even when the scale stays the same.
    if (scale == renderScale && size.x == outputSize.x && size.y == outputSize.y) return;
    outputSize = size;
    if (scale != renderScale)
        SDL_Log("Render scale %.0f%% (was %.0f%%), drawable %dx%d", scale * 100, renderScale * 100, size.x,
                size.y);
    // renderScaleFactor hands out a reference to a shared value. It and the member have to change
    // together, or drawing code and this class would work with different scales.
    renderScale = renderScaleFactor() = scale;
    if (scale == 1) {
        SDL_SetRenderLogicalPresentation(renderer, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED);
        return;
    }
    const SDL_Point logical = drawingSize(renderer);
    if (SDL_SetRenderLogicalPresentation(renderer, logical.x, logical.y, SDL_LOGICAL_PRESENTATION_STRETCH)) {
        int w = 0, h = 0;
        SDL_GetCurrentRenderOutputSize(renderer, &w, &h);
        SDL_Log("Render scale: drawing %dx%d (renderer reports %dx%d), scaled up to %dx%d", logical.x,
                logical.y, w, h, size.x, size.y);
        return;
    }
    // Both copies of the scale go back to 1, so that nothing goes on drawing for a smaller
    // picture. As the wanted scale then still differs from renderScale, the next call tries again.
    SDL_Log("Render scale: logical presentation failed (%s) - full resolution", SDL_GetError());
    renderScale = renderScaleFactor() = 1;
    SDL_SetRenderLogicalPresentation(renderer, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED);
}

// How a driver is brought over a change of the window's size.
const char* App::resizeFlushMode() const {
    const std::string wanted = environmentOr("VYR_RESIZE_FLUSH", settings.resizeFlush);
    // Hands back the literal and not the text of wanted, which is gone when the function ends;
    // flushAfterResize keeps a view of the result. An unknown or empty text matches nothing here
    // and gets the default at the end.
    for (const char* mode : {"blank", "idle", "skip", "wait", "hide"})
        if (wanted == mode) return mode;
    if (wanted == "rebuild") return "hide";
    return switchValue("VYR_FORCE_AMD") && render3d::gpuIsAmd() ? "wait" : "blank";
}

// Runs at the start of beginFrame, before anything is drawn at the new size. The new size is
// remembered at once, so one change is handled once, however many frames follow.
void App::flushAfterResize() {
    SDL_GPUDevice* device = gpuDeviceOf(renderer);
    if (!window || !device) return;
    SDL_Point size{};
    SDL_GetWindowSizeInPixels(window, &size.x, &size.y);
    // A size of zero is ignored without being remembered, so a window that comes back from it with
    // its old size needs no flush.
    if (size.x <= 0 || size.y <= 0 || (size.x == drawableSize.x && size.y == drawableSize.y)) return;
    drawableSize = size;
    const std::string_view mode = resizeFlushMode();
    SDL_Log("Window: size changed to %dx%d - resizeFlush=%s", size.x, size.y, resizeFlushMode());
    updateWatchdogInfo();

    // The GPU is emptied while the window is hidden, so no earlier frame is still under way when
    // it is shown again. Each SDL_SyncWindow waits for the window system to carry out the request
    // before the next step.
    if (mode == "hide") {
        announce("window size: SDL_HideWindow", "SDL_HideWindow (resizeFlush=hide)");
        SDL_HideWindow(window);
        SDL_SyncWindow(window);
        announce("window size: SDL_WaitForGPUIdle (hidden)", "SDL_WaitForGPUIdle (hidden window)");
        SDL_WaitForGPUIdle(device);
        announce("window size: SDL_ShowWindow", "SDL_ShowWindow (resizeFlush=hide)");
        SDL_ShowWindow(window);
        SDL_SyncWindow(window);
        SDL_Log("Window: hidden and shown again around the size change (resizeFlush=hide)");
    }
    // "idle" and "wait" both empty the GPU here. They part further down: "idle" goes on to a blank
    // present, "wait" leaves the next frames undrawn.
    if (mode == "idle" || mode == "wait") {
        announce("window size: SDL_SyncWindow", "SDL_SyncWindow (after a window size change)");
        SDL_SyncWindow(window);
        announce("window size: SDL_WaitForGPUIdle", "SDL_WaitForGPUIdle (after a window size change)");
        SDL_WaitForGPUIdle(device);
    }
    // The logical size was worked out from the old output. Clearing outputSize as well keeps
    // applyRenderScale from returning early the next time it is called.
    if (renderScale < 1) { // applied anew for the new size
        SDL_SetRenderTarget(renderer, nullptr);
        SDL_SetRenderLogicalPresentation(renderer, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED);
        renderScale = renderScaleFactor() = 1;
        outputSize = {};
    }
    if (mode == "blank" || mode == "idle") {
        SDL_Texture* target = SDL_GetRenderTarget(renderer);
        // SDL refuses to present while a texture is the render target, so the target is taken off
        // for the blank frame and put back afterwards.
        SDL_SetRenderTarget(renderer, nullptr);
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
        SDL_RenderClear(renderer);
        announce("window size: blank present", "SDL_RenderPresent (blank, after a window size change)");
        SDL_RenderPresent(renderer);
        SDL_SetRenderTarget(renderer, target);
        int w = 0, h = 0;
        SDL_GetRenderOutputSize(renderer, &w, &h);
        SDL_Log("Window: size changed - one blank present so the GPU renderer's backbuffer is %dx%d before "
                "drawing",
                w, h);
        applyPresentMode();
    } else {
        skipFrames = 2;
        SDL_Log("Window: size changed - no blank present, the next %d frames are not drawn", skipFrames);
    }
}

// A default DisplayAdjust means no change, and beginFrame compares with it to decide whether a
// canvas is needed. Neutral settings, with gamma at 100 and the rest at 0, therefore return
// exactly that value without any calculation.
render::DisplayAdjust App::displayAdjust() const {
    if (settings.graphics == Settings::kOriginalLook) return {};
    if (settings.brightness == 0 && settings.contrast == 0 && settings.gamma == 100 &&
        settings.saturation == 0)
        return {};
    return render::DisplayAdjust::fromSettings(settings.brightness, settings.contrast, settings.gamma,
                                               settings.saturation);
}

// The drawing code was given a plain pointer to the canvas in beginFrame, so it has to be told
// when the texture goes, or it would draw into freed memory.
void App::dropCanvas() {
    canvas.reset();
    render::setScreenTarget(nullptr);
}

// Sends the frame's drawing to an own texture when HDR or a colour adjustment has to be applied to
// the whole picture at the end; otherwise it goes straight to the window. Pairs with resolveFrame,
// which brings the canvas to the screen.
void App::beginFrame() {
    flushAfterResize();
    frameResolved = false;
    canvasInUse = hdrActive || (displayAdjust() != render::DisplayAdjust() && hdr->available());
    if (!canvasInUse) {
        dropCanvas();
        return;
    }

    const SDL_Point size = drawingSize(renderer);
    float w = 0, h = 0;
    if (canvas) SDL_GetTextureSize(canvas.get(), &w, &h);
    // The canvas is kept from frame to frame and made again only when the drawing size differs.
    // The lower bound of 1 avoids asking for a texture without area.
    if (!canvas || static_cast<int>(w) != size.x || static_cast<int>(h) != size.y)
        canvas = render::Hdr::createTarget(renderer, std::max(size.x, 1), std::max(size.y, 1));
    render::setScreenTarget(canvas.get());
    // If no canvas could be made, this null target is the window itself, and resolveFrame returns
    // early for the same reason, so the frame is still seen without the adjustment.
    SDL_SetRenderTarget(renderer, canvas.get());
}

// The exchange makes a second call in the same frame do nothing, so a caller may resolve early and
// presentFrame can still call it. beginFrame opens it up again.
void App::resolveFrame() {
    if (std::exchange(frameResolved, true)) return;
    if (SDL_GetRenderTarget(renderer)) SDL_SetRenderTarget(renderer, nullptr);
    if (!canvasInUse || !canvas) return;
    // A viewport or clip rectangle left from drawing would cut the canvas off on its way to the
    // window.
    SDL_SetRenderViewport(renderer, nullptr);
    SDL_SetRenderClipRect(renderer, nullptr);
    const SDL_Point size = drawingSize(renderer);
    hdr->presentCanvas(canvas.get(), {0, 0, static_cast<float>(size.x), static_cast<float>(size.y)},
                       hdrActive, displayAdjust());
}

void App::presentFrame() {
    resolveFrame();
    gpuBreadcrumb("SDL_RenderPresent");
    SDL_RenderPresent(renderer);
    if (frameQueue) frameQueue->framePresented();

    // The first present with a written marker only starts the clock. Until both limits are passed
    // the file stays, so a hang or crash in the first seconds is seen by the next start.
    if (startMarker.written()) {
        const std::uint64_t now = SDL_GetTicksNS();
        if (markerSince == 0)
            markerSince = now;
        else if (presentCount >= kGoodStartFrames && now - markerSince > kGoodStartNs)
            startMarker.remove();
    }
    if (++presentCount == 10)
        if (const std::string layer = metalLayerInfo(window); !layer.empty())
            SDL_Log("Swapchain: %s", layer.c_str());
    // A height waiting here is applied after a present, and the exchange clears it so that the
    // window is resized once.
    if (pendingHeight > 0) {
        int width = 0;
        SDL_GetWindowSize(window, &width, nullptr);
        SDL_SetWindowSize(window, width, std::exchange(pendingHeight, 0));
    }
    if (hdrCheckIn > 0 && --hdrCheckIn == 0) checkHdrBackbuffer();
}

// Waits until the next frame is due. The caller passes mayIdle to permit the lower rates for a
// minimised window, and for one that is out of focus, in a menu or paused.
void App::paceFrame(bool mayIdle) {
    FramePace pace = framePace(settings.fpsLimit, vsyncActive, refreshRate());
    if (mayIdle) {
        const SDL_WindowFlags flags = SDL_GetWindowFlags(window);
        const bool watched = (flags & SDL_WINDOW_INPUT_FOCUS) && runningGame && !runningGame->paused;
        pace = capped(pace, flags & SDL_WINDOW_MINIMIZED ? 10 : watched ? 0 : 30);
    }
    const std::uint64_t now = SDL_GetTicksNS();
    // With no cap the due time follows the clock, so a cap that is switched on later does not
    // start from an old time.
    if (pace.fps <= 0) {
        nextFrameAt = now;
        return;
    }
    // At 60 frames a second this is 16,666,666 ns. A frame due at 100 ms that comes only at 150 ms
    // makes the next one due at 150 ms, not at 116.7.
    const auto period = static_cast<std::uint64_t>(1e9 / static_cast<double>(pace.fps));
    if (nextFrameAt > now && nextFrameAt - now <= period) {
        if (pace.precise)
            SDL_DelayPrecise(nextFrameAt - now);
        else
            SDL_DelayNS(nextFrameAt - now);
    }
    // After a long frame the next one is due at once, without a burst to catch up.
    nextFrameAt = std::max(nextFrameAt + period, SDL_GetTicksNS());
}

} // namespace vyr::platform
