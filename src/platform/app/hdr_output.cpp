// Showing highlights brighter than white, on a display that can: the swapchain's extended range, switched
// while the program runs as the window moves between displays. Every refusal means ordinary output.
#include "platform/app/app.h"
#include "platform/app/display_headroom.h"
#include "platform/base/environment.h"
#include "platform/base/window_mode.h"
#include "platform/options/active_display.h"
#include "render3d/core/gpu.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

// Decides whether the window may show values above SDR white and switches the swapchain to match.
// startHdr makes the first choice, and retargetHdr makes it again for another display; both ask
// edrDisplay and then setHdrSwapchain. hdrActive holds the outcome, which updateHdrHeadroom passes
// on to the renderer with the measured headroom. checkHdrBackbuffer takes the switch back when the
// pixels turn out not to be floats.
float headroomOf(SDL_Window* window) {
    const SDL_PropertiesID props = SDL_GetWindowProperties(window);
    if (!SDL_GetBooleanProperty(props, SDL_PROP_WINDOW_HDR_ENABLED_BOOLEAN, false)) return 1;
    return std::max(1.0f, SDL_GetFloatProperty(props, SDL_PROP_WINDOW_HDR_HEADROOM_FLOAT, 1));
}

} // namespace

// The chain stops at the first refusal, so the swapchain is touched only when GPU, settings object
// and display agree. hdrWanted can stay true while hdrActive is false, which lets retargetHdr turn
// the range on later.
void App::startHdr() {
    hdrWanted = render3d::gpuHdrOk() && hdr->available();
    hdrActive = hdrWanted && edrDisplay(true) && setHdrSwapchain(true);
    hdrCheckIn = hdrActive ? 3 : 0;
}

// A negative headroom counts as unknown and is answered with yes, which leaves the refusal to
// setHdrSwapchain: 2.0 and -1 give true, 1.0 gives false. VYR_EDR overrides the measurement.
bool App::edrDisplay(bool log) const {
    const std::string forced = environment("VYR_EDR");
    if (forced == "force" || forced == "off") return forced == "force";
    const float headroom = potentialEdrHeadroom(window);
    if (log || headroom >= 0) {
        const char* display = SDL_GetDisplayName(SDL_GetDisplayForWindow(window));
        SDL_Log("HDR output: %s - potential EDR headroom %.2f%s", display ? display : "?", headroom,
                headroom >= 0 && headroom <= 1 ? " (an SDR display: SDR swapchain)" : "");
    }
    return headroom > 1 || headroom < 0;
}

bool App::setHdrSwapchain(bool on) {
    SDL_GPUDevice* device = render3d::gpuDeviceOf(renderer);
    if (!device) return false;
    const SDL_GPUSwapchainComposition composition =
        on ? SDL_GPU_SWAPCHAINCOMPOSITION_HDR_EXTENDED_LINEAR : SDL_GPU_SWAPCHAINCOMPOSITION_SDR;
    if (!SDL_WindowSupportsGPUSwapchainComposition(device, window, composition)) {
        SDL_Log("HDR output: the display has no extended range swapchain - SDR");
        return false;
    }
    // The call below sets composition and present mode together, so the present mode must be
    // worked out anew or turning vsync off would be lost. If the query fails, vsync stays on.
    int vsync = 1;
    SDL_GetRenderVSync(renderer, &vsync);
    SDL_GPUPresentMode mode = SDL_GPU_PRESENTMODE_VSYNC;
    // The last supported mode wins: immediate if there is one, else mailbox, else vsync.
    if (vsync == 0)
        for (const auto free : {SDL_GPU_PRESENTMODE_MAILBOX, SDL_GPU_PRESENTMODE_IMMEDIATE})
            if (SDL_WindowSupportsGPUPresentMode(device, window, free)) mode = free;
    if (SDL_SetGPUSwapchainParameters(device, window, composition, mode)) return true;
    SDL_Log("HDR output: swapchain change failed (%s) - SDR", SDL_GetError());
    return false;
}

void App::updateHdrHeadroom(bool force) {
    const float headroom = headroomOf(window);
    // The threshold spares the log only; the renderer gets the new value every time.
    if (force || std::abs(headroom - hdrHeadroom) > 0.01f)
        SDL_Log("HDR output: %s, display headroom %.2fx SDR white%s", hdrActive ? "extended range" : "SDR",
                headroom, hdrActive ? " (highlights use up to 4x)" : "");
    hdrHeadroom = headroom;
    render::setHdrOutput(hdrActive, headroom);
}

// The window is on another display.
void App::retargetHdr() {
    if (!hdrWanted) return;
    const bool able = edrDisplay(false);
    if (able == hdrActive) return;
    if (able) {
        // A fullscreen window is not resized. hdrActive stays false, so a later call tries again.
        if (window_mode::isFullscreen(window) || !setHdrSwapchain(true)) return;
        hdrActive = true;
        hdrCheckIn = 4;
        // The swapchain is only built anew when the size changes; the next present puts it right.
        int width = 0, height = 0;
        SDL_GetWindowSize(window, &width, &height);
        // A height of 720 becomes 719 for the moment, and pendingHeight keeps the 720 to return
        // to.
        SDL_SetWindowSize(window, width, height - 1);
        pendingHeight = height;
        SDL_Log("HDR output: EDR display - extended range again");
    } else {
        setHdrSwapchain(false);
        hdrActive = false;
        dropCanvas();
        SDL_Log("HDR output: SDR display - SDR swapchain");
    }
    setHdrOutputStart(settings.hdrOutput, hdrActive);
}

// Some drivers accept extended range and go on with 8 bits.
void App::checkHdrBackbuffer() {
    const SDL_Rect pixel{0, 0, 1, 1};
    // One pixel is enough to learn the format. A failed read gives null, which counts as not
    // float.
    SDL_Surface* surface = SDL_RenderReadPixels(renderer, &pixel);
    const bool isFloat = surface && SDL_ISPIXELFORMAT_FLOAT(surface->format);
    SDL_DestroySurface(surface);
    if (isFloat) {
        SDL_Log("HDR output: extended range active (half-float backbuffer)");
        return;
    }
    SDL_Log("HDR output: the backbuffer stayed 8-bit - SDR");
    setHdrSwapchain(false);
    hdrActive = false;
    setHdrOutputStart(settings.hdrOutput, false);
    updateHdrHeadroom(true);
}

} // namespace vyr::platform
