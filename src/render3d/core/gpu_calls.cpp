/*
 * Wraps the acquiring and submitting of GPU command buffers so that the last call and the failures
 * are on record. A wrapper leaves a breadcrumb, makes the SDL call and passes an error to
 * noteFailure, which counts it, keeps the first text and marks a lost device. A hook on SDL's log
 * feeds the same record with losses that SDL reports only there. The record is shared between
 * threads through atomics and one mutex. FrameQueueLimit uses the breadcrumbs too and stops the
 * program from running ahead of the GPU.
 */
#include "render3d/core/gpu.h"

#include "render/drawing.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <string_view>
#include <utility>

namespace vyr::render3d {

namespace {

std::atomic<int> gFailures = 0;
std::atomic<bool> gDeviceLost = false;
std::atomic<const char*> gLastCall = "none yet";

std::mutex gFailMutex; // guards the next two
std::string gFailText;
int gFailLogged = 0;

// The output function that was in place before the hook; gpuLogHook passes each message on to it.
SDL_LogOutputFunction gPrevLogFn = nullptr;
void* gPrevLogData = nullptr;

// Searches for a part of the text, so that both VK_ERROR_DEVICE_LOST and DXGI_ERROR_DEVICE_REMOVED
// match. Case matters.
bool soundsLost(std::string_view message) {
    for (const char* mark : {"DEVICE_LOST", "DEVICE_REMOVED", "DEVICE_RESET", "DEVICE_HUNG"})
        if (message.find(mark) != std::string_view::npos) return true;
    return false;
}

// The one place where failures are recorded. The lost flag is set here and not cleared again.
void noteFailure(const char* label, std::string_view message, bool lost, bool log) {
    ++gFailures;
    if (lost) gDeviceLost = true;
    const std::string text =
        std::string(label) + ": " + std::string(message.empty() ? "unknown error" : message);
    {
        const std::lock_guard lock(gFailMutex);
        if (gFailText.empty()) gFailText = text;
        // Five messages are logged at most; a sixth failure is still counted. Calls with log false
        // do not use up the five.
        log = log && gFailLogged < 5;
        if (log) ++gFailLogged;
    }
    // Outside the lock: SDL logs under a lock of its own, and another thread may come from there to here.
    if (log)
        SDL_LogError(SDL_LOG_CATEGORY_GPU, "GPU failure: %s%s", text.c_str(), lost ? " (device lost)" : "");
}

// VYR_GPU_FAIL=kind:N lets the N-th submission fail; "lost" stands for a lost device, "sdllost" for one that
// SDL reports in its log only.
bool injectedFailure(bool& lost) {
    static const char* const value = switchValue("VYR_GPU_FAIL");
    static std::atomic<int> submissions = 0;
    if (!value || !*value) return false;
    const std::string_view text = value;
    const std::size_t colon = text.find(':');
    // Without a colon the first submission fails. "lost:3" lets two pass and fails the third as a
    // lost device; the comparison is for equality, so the fourth goes through. An N of 0 never
    // matches, as counting starts at 1.
    const int wanted = colon == std::string_view::npos ? 1 : std::atoi(value + colon + 1);
    if (++submissions != wanted) return false;
    if (text.starts_with("sdllost")) {
        SDL_LogError(SDL_LOG_CATEGORY_RENDER, "Failed to acquire swapchain texture: vkWaitForFences "
                                              "VK_ERROR_DEVICE_LOST (VYR_GPU_FAIL)");
        // The real submission goes ahead; the loss has to be picked up by gpuLogHook from the line
        // just logged.
        return false;
    }
    lost = text.starts_with("lost");
    return true;
}

// True when the submission was made to fail; the buffer is gone then.
bool cancelledByTest(SDL_GPUCommandBuffer* commands, const char* label) {
    bool lost = false;
    if (!injectedFailure(lost)) return false;
    SDL_CancelGPUCommandBuffer(commands);
    noteFailure(label,
                lost ? "VYR_GPU_FAIL: simulated VK_ERROR_DEVICE_LOST" : "VYR_GPU_FAIL: simulated failure",
                lost, true);
    return true;
}

void SDLCALL gpuLogHook(void*, int category, SDL_LogPriority priority, const char* message) {
    if (gPrevLogFn) gPrevLogFn(gPrevLogData, category, priority, message);
    if (priority < SDL_LOG_PRIORITY_ERROR || !message || gDeviceLost) return;
    // Lines written by noteFailure are already on record and must not count again.
    if (!soundsLost(message) || std::string_view(message).find("GPU failure:") != std::string_view::npos)
        return;
    // Logging is off because SDL has just put this message out, and doing so here would enter the
    // hook again.
    noteFailure("SDL", message, true, false);
}

} // namespace

// A failure is only logged, not counted. If its error text names a lost device, the log hook
// records that.
SDL_GPUGraphicsPipeline* createPipeline(SDL_GPUDevice* device, const SDL_GPUGraphicsPipelineCreateInfo& info,
                                        const char* name) {
    if (!device) return nullptr;
    SDL_GPUGraphicsPipeline* pipeline = SDL_CreateGPUGraphicsPipeline(device, &info);
    if (!pipeline)
        SDL_LogError(SDL_LOG_CATEGORY_GPU, "3D: pipeline '%s' failed to create on %s: %s", name,
                     SDL_GetGPUDeviceDriver(device), SDL_GetError());
    return pipeline;
}

SDL_GPUCommandBuffer* gpuAcquire(SDL_GPUDevice* device, const char* label) {
    if (!device) return nullptr;
    gpuBreadcrumb(label);
    SDL_GPUCommandBuffer* commands = SDL_AcquireGPUCommandBuffer(device);
    if (!commands) gpuNoteFailure(label);
    return commands;
}

// A null buffer returns false without a new record, because gpuAcquire has already noted that
// failure.
bool gpuSubmit(SDL_GPUCommandBuffer* commands, const char* label) {
    if (!commands) return false;
    gpuBreadcrumb(label);
    if (cancelledByTest(commands, label)) return false;
    if (SDL_SubmitGPUCommandBuffer(commands)) return true;
    gpuNoteFailure(label);
    return false;
}

SDL_GPUFence* gpuSubmitWithFence(SDL_GPUCommandBuffer* commands, const char* label) {
    if (!commands) return nullptr;
    gpuBreadcrumb(label);
    if (cancelledByTest(commands, label)) return nullptr;
    SDL_GPUFence* fence = SDL_SubmitGPUCommandBufferAndAcquireFence(commands);
    if (!fence) gpuNoteFailure(label);
    return fence;
}

// Reading back a single pixel makes the renderer submit what it has queued and wait for it. The
// pixel itself is thrown away.
void submitRendererWork(SDL_Renderer* renderer) {
    gpuBreadcrumb("submitRendererWork (SDL_RenderReadPixels: submit + wait)");
    const SDL_Rect pixel{0, 0, 1, 1};
    SDL_DestroySurface(SDL_RenderReadPixels(renderer, &pixel));
}

// Reads gpuIsSoftware, so it must be built after createWindowAndRenderer has examined the device.
FrameQueueLimit::FrameQueueLimit(SDL_GPUDevice* device) : device_(device) {
    if (gpuIsSoftware()) render::uploadsOneByOne() = device;
}

FrameQueueLimit::~FrameQueueLimit() {
    // The slot is shared, so keep to one FrameQueueLimit at a time: the end of any one clears it.
    render::uploadsOneByOne() = nullptr;
    if (earlier_) SDL_ReleaseGPUFence(device_, earlier_);
}

void FrameQueueLimit::framePresented() {
    if (gpuDeviceLost()) return;
    if (gpuIsSoftware()) {
        gpuBreadcrumb("FrameQueueLimit (wait for this frame)");
        SDL_WaitForGPUIdle(device_);
        return;
    }
    // An empty submission is done when all before it are.
    gpuBreadcrumb("FrameQueueLimit (submit)");
    SDL_GPUCommandBuffer* marker = SDL_AcquireGPUCommandBuffer(device_);
    SDL_GPUFence* fence = marker ? SDL_SubmitGPUCommandBufferAndAcquireFence(marker) : nullptr;
    // The new fence is stored before the old one is waited for. Frame 1 stores its fence and finds
    // none to wait for; frame 2 stores its own and waits for that of frame 1. If the submission
    // failed, null is stored and the next frame does not wait.
    if (SDL_GPUFence* earlier = std::exchange(earlier_, fence)) {
        gpuBreadcrumb("FrameQueueLimit (wait for the earlier frame)");
        SDL_WaitForGPUFences(device_, true, &earlier, 1);
        SDL_ReleaseGPUFence(device_, earlier);
    }
}

void gpuBreadcrumb(const char* label) {
    // Relaxed order is enough: the pointer leads to constant text, and no other data is published
    // with it.
    gLastCall.store(label, std::memory_order_relaxed);
}

const char* gpuLastCall() {
    return gLastCall.load(std::memory_order_relaxed);
}

void gpuNoteFailure(const char* label) {
    // Copied at once, since later SDL calls may overwrite the error text.
    const std::string message = SDL_GetError();
    noteFailure(label, message, soundsLost(message), true);
}

int gpuFailures() {
    return gFailures;
}

bool gpuDeviceLost() {
    return gDeviceLost;
}

std::string gpuFailureText() {
    // The text is copied out under the lock, so the caller shares nothing with a thread that is
    // noting a failure.
    const std::lock_guard lock(gFailMutex);
    return gFailText;
}

void installGpuLogHook() {
    static bool installed = false;
    // A second installation would save gpuLogHook as its own predecessor, and the first message
    // would then call it without end.
    if (installed) return;
    installed = true;
    SDL_GetLogOutputFunction(&gPrevLogFn, &gPrevLogData);
    SDL_SetLogOutputFunction(gpuLogHook, nullptr);
}

} // namespace vyr::render3d
