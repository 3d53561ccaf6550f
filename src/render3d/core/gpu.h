// The one GPU device behind the window's renderer: how it is opened, what it may be asked for, and the
// record of what went wrong. Every command buffer is acquired and submitted here, so that a lost device is
// noticed and the watchdog can say which GPU call the program hangs in.
// The watchdog thread may call gpuLastCall and gpuDeviceLost; everything else belongs to the main thread.
#pragma once

#include <SDL3/SDL_gpu.h>
#include <SDL3/SDL_render.h>

#include <string>

namespace vyr::render3d {

// --- The device: gpu.cpp -----------------------------------------------------------------------------------

// Prefers SDL's "gpu" renderer and goes down to whatever SDL offers; the 3D look then does not exist.
// On failure both pointers are null and SDL_GetError tells why.
bool createWindowAndRenderer(const char* title, int width, int height, SDL_WindowFlags flags,
                             SDL_Window*& window, SDL_Renderer*& renderer);

SDL_GPUDevice* gpuDeviceOf(SDL_Renderer* renderer); // null: the renderer does not run on a GPU device
bool modelTextureCaps(SDL_GPUDevice* device);       // block-compressed textures may be used

// Fixed once the window exists.
const char* gpuDescription(); // empty without a device
bool gpuIsAmd();
bool gpuIsSoftware(); // the processor draws
bool gpuDepthClamp();
bool gpuAnisotropy();
bool gpuHdrOk();         // half-float targets and output
bool gpuRenderStateOk(); // shaders of our own inside the 2D renderer

// Decisions from the settings of the same names.
void gpuResolveSync3d(const std::string& setting, SDL_GPUDevice* device);
bool gpuSync3dFence(); // 3D frames wait for their fence
void gpuResolveMsaaAmdD3d12(const std::string& setting, SDL_GPUDevice* device);
inline bool gpuForceMsaa1() {
    return false;
}

// --- Calls and failures: gpu_calls.cpp ---------------------------------------------------------------------
// Labels are constant texts and are kept by address.

SDL_GPUGraphicsPipeline* createPipeline(SDL_GPUDevice* device, const SDL_GPUGraphicsPipelineCreateInfo& info,
                                        const char* name);

SDL_GPUCommandBuffer* gpuAcquire(SDL_GPUDevice* device, const char* label);
bool gpuSubmit(SDL_GPUCommandBuffer* commands, const char* label);
SDL_GPUFence* gpuSubmitWithFence(SDL_GPUCommandBuffer* commands, const char* label); // the caller releases it
void submitRendererWork(SDL_Renderer* renderer); // and waits until it is done

// While it lives, call framePresented after each present: it waits until the frame before this one is drawn,
// so that a hidden window holds the program up too. A software driver has to finish this very frame, and each
// new texture at once. It gives every descriptor a memory mapping of its own, and each texture that is made
// while others wait adds a set of them that is never given back: within minutes the process would have none
// left.
class FrameQueueLimit {
public:
    explicit FrameQueueLimit(SDL_GPUDevice* device);
    ~FrameQueueLimit();
    FrameQueueLimit(const FrameQueueLimit&) = delete;
    FrameQueueLimit& operator=(const FrameQueueLimit&) = delete;
    void framePresented();

private:
    SDL_GPUDevice* device_;
    SDL_GPUFence* earlier_ = nullptr;
};

void gpuBreadcrumb(const char* label); // before a call that may block
const char* gpuLastCall();
void gpuNoteFailure(const char* label); // with SDL's current error
int gpuFailures();
bool gpuDeviceLost();
std::string gpuFailureText(); // of the first failure

// Watches SDL's own log for a lost device.
void installGpuLogHook();

} // namespace vyr::render3d
