/*
 * Opens the window and its renderer and works out what the GPU behind it may be used for.
 * createWindowAndRenderer drives it: it tries renderers from most to least capable, and if the
 * result runs on a GPU device, describes the device, logs its abilities and applies the driver
 * limits. The answers stay in file-level variables, which the small gpu... getters read, so those
 * mean something only after that call. Environment-style switches can override many of the
 * choices, mostly by exact text or by a leading 0 or 1. The 3D sync choice is resolved separately
 * from a setting and the device.
 */
#include "render3d/core/gpu.h"

#include "formats/text/text_tools.h"
#include "render/gpu_shader.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_hints.h>
#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <string_view>

namespace vyr::render3d {

namespace {

// Filled by describeDevice; it stays empty when the renderer has no GPU device.
std::string gDescription;
bool gAmd = false;
bool gSoftware = false;
// These two record what the successful createGpuRenderer call asked for. Anisotropy can still be
// cleared afterwards by applyDriverLimits.
bool gDepthClamp = false;
bool gAnisotropy = false;
// Starts true and is decided only once a GPU device is found, so without one it still reads true.
bool gHdrOk = true;
bool gSync3dFence = false;

bool containsNoCase(std::string_view text, std::string_view part) {
    return formats::lowerCase(text).contains(formats::lowerCase(part));
}

// Returns null when no display is asked for, the index is out of range or creation fails; the
// caller then falls back to a plain SDL_CreateWindow. The switch is a zero-based index into SDL's
// display list, not a display ID: with two displays, 0 and 1 are accepted and 2 is not.
SDL_Window* createWindowOnDisplay(const char* title, int width, int height, SDL_WindowFlags flags) {
    const std::string_view wanted = switchText("VYR_DISPLAY");
    if (wanted.empty()) return nullptr;
    int count = 0;
    SDL_DisplayID* displays = SDL_GetDisplays(&count);
    const int index = std::atoi(wanted.data());
    SDL_Window* window = nullptr;
    if (displays && index >= 0 && index < count) {
        const SDL_PropertiesID props = SDL_CreateProperties();
        // The display is encoded in the position value itself, so the same value serves for x and
        // y. Properties are used because SDL_CreateWindow takes no position.
        const Sint64 centred = static_cast<Sint64>(SDL_WINDOWPOS_CENTERED_DISPLAY(displays[index]));
        SDL_SetStringProperty(props, SDL_PROP_WINDOW_CREATE_TITLE_STRING, title);
        SDL_SetNumberProperty(props, SDL_PROP_WINDOW_CREATE_X_NUMBER, centred);
        SDL_SetNumberProperty(props, SDL_PROP_WINDOW_CREATE_Y_NUMBER, centred);
        SDL_SetNumberProperty(props, SDL_PROP_WINDOW_CREATE_WIDTH_NUMBER, width);
        SDL_SetNumberProperty(props, SDL_PROP_WINDOW_CREATE_HEIGHT_NUMBER, height);
        SDL_SetNumberProperty(props, SDL_PROP_WINDOW_CREATE_FLAGS_NUMBER, static_cast<Sint64>(flags));
        window = SDL_CreateWindowWithProperties(props);
        SDL_DestroyProperties(props);
    }
    // SDL hands over the list, so it is freed on the failing paths too; freeing null is harmless.
    SDL_free(displays);
    return window;
}

// One attempt at SDL's "gpu" renderer. withShaders demands a device that takes SPIR-V shaders;
// withFeatures demands depth clamping and anisotropy, narrowed by the switch: "aniso" asks for
// anisotropy alone, "clamp" for clamping alone, other texts for both. Returns null on failure with
// SDL's error still set for the caller's log.
SDL_Renderer* createGpuRenderer(SDL_Window* window, bool withShaders, bool withFeatures) {
    const std::string_view features = switchText("VYR_GPU_FEATURES");
    const bool clamp = withFeatures && features != "aniso";
    const bool anisotropy = withFeatures && features != "clamp";

    const SDL_PropertiesID props = SDL_CreateProperties();
    SDL_SetPointerProperty(props, SDL_PROP_RENDERER_CREATE_WINDOW_POINTER, window);
    SDL_SetStringProperty(props, SDL_PROP_RENDERER_CREATE_NAME_STRING, "gpu");
    if (withShaders) SDL_SetBooleanProperty(props, SDL_PROP_RENDERER_CREATE_GPU_SHADERS_SPIRV_BOOLEAN, true);
    // Both are written even when false, because SDL otherwise requires these features and refuses
    // a device that lacks them.
    SDL_SetBooleanProperty(props, SDL_PROP_GPU_DEVICE_CREATE_FEATURE_DEPTH_CLAMPING_BOOLEAN, clamp);
    SDL_SetBooleanProperty(props, SDL_PROP_GPU_DEVICE_CREATE_FEATURE_ANISOTROPY_BOOLEAN, anisotropy);
    SDL_Renderer* renderer = SDL_CreateRendererWithProperties(props);
    SDL_DestroyProperties(props);
    // Recorded on success only, so that a failed attempt with features does not leave them marked
    // as present for the simpler attempt that follows.
    if (renderer) {
        gDepthClamp = clamp;
        gAnisotropy = anisotropy;
    }
    return renderer;
}

// Each step gives up one demand: first shaders and features, then shaders alone, then any GPU
// device, and at last SDL's own choice. VYR_RENDERER=sdl or a render driver hint that is already
// set skips the GPU attempts altogether, and VYR_GPU_FEATURES=0 skips only the first.
SDL_Renderer* createRenderer(SDL_Window* window) {
    SDL_Renderer* renderer = nullptr;
    if (switchText("VYR_RENDERER") != "sdl" && !SDL_GetHint(SDL_HINT_RENDER_DRIVER)) {
        if (switchText("VYR_GPU_FEATURES") != "0") {
            renderer = createGpuRenderer(window, true, true);
            if (!renderer)
                SDL_Log("GPU renderer with depth clamp + anisotropy unavailable (%s): trying without",
                        SDL_GetError());
        }
        if (!renderer) {
            renderer = createGpuRenderer(window, true, false);
            if (!renderer)
                SDL_Log("GPU renderer for the 3D shaders unavailable (%s): trying any GPU device",
                        SDL_GetError());
        }
        if (!renderer) {
            renderer = createGpuRenderer(window, false, false);
            if (!renderer)
                SDL_Log("GPU renderer unavailable (%s): using the default renderer (no 3D mode)",
                        SDL_GetError());
        }
    }
    return renderer ? renderer : SDL_CreateRenderer(window, nullptr);
}

void describeDevice(SDL_GPUDevice* device) {
    const SDL_PropertiesID props = SDL_GetGPUDeviceProperties(device);
    // The defaults keep std::string from being built from null when a driver leaves a property
    // out.
    const std::string name = SDL_GetStringProperty(props, SDL_PROP_GPU_DEVICE_NAME_STRING, "?");
    const std::string driver = SDL_GetStringProperty(props, SDL_PROP_GPU_DEVICE_DRIVER_NAME_STRING, "?");
    const std::string version = SDL_GetStringProperty(props, SDL_PROP_GPU_DEVICE_DRIVER_VERSION_STRING, "?");
    const std::string info = SDL_GetStringProperty(props, SDL_PROP_GPU_DEVICE_DRIVER_INFO_STRING, "");

    // The space after "ATI" keeps words that merely contain those letters, such as "compatible",
    // from matching.
    gAmd = containsNoCase(name, "AMD") || containsNoCase(name, "Radeon") || containsNoCase(name, "ATI ") ||
           containsNoCase(driver, "AMD") || containsNoCase(driver, "Radeon");
    // Comes after the detection because it overrides it both ways: a text starting with 1 forces
    // AMD on, any other non-empty text forces it off, and an empty one leaves the detected value.
    if (const std::string_view forced = switchText("VYR_FORCE_AMD"); !forced.empty())
        gAmd = forced.front() == '1';
    // Both are Vulkan drivers that draw on the processor. FrameQueueLimit picks its way of waiting
    // by this flag.
    gSoftware = containsNoCase(name, "llvmpipe") || containsNoCase(name, "SwiftShader");

    gDescription = name + ", driver " + driver + " " + version;
    if (!info.empty()) gDescription += " (" + info + ")";
    SDL_Log("GPU: %s%s", gDescription.c_str(), gAmd ? " [AMD: compatibility defaults on]" : "");
}

// For problem reports only: nothing depends on the answers.
void logCapabilities(SDL_GPUDevice* device, SDL_Window* window) {
    // The lambdas turn bool into 1 or 0 to suit the %d fields; the arguments must stay in the
    // order of the format text.
    const auto texture = [&](SDL_GPUTextureFormat format, SDL_GPUTextureUsageFlags usage) {
        return SDL_GPUTextureSupportsFormat(device, format, SDL_GPU_TEXTURETYPE_2D, usage) ? 1 : 0;
    };
    const auto msaa4 = [&](SDL_GPUTextureFormat format) {
        return SDL_GPUTextureSupportsSampleCount(device, format, SDL_GPU_SAMPLECOUNT_4) ? 1 : 0;
    };
    constexpr auto depth = SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET;
    constexpr auto sampled = SDL_GPU_TEXTUREUSAGE_SAMPLER;
    // Asks for both uses together, since a format may support each alone and still not the
    // combination.
    constexpr auto colour = SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    SDL_Log("GPU formats: depth D32S8 %d D24S8 %d D32 %d D16 %d; shadow D32 sampled %d; colour RGBA8 %d "
            "RGBA16F %d; MSAA4 on RGBA8 %d / D32S8 %d / D24S8 %d; BC1 %d BC3 %d BC5 %d",
            texture(SDL_GPU_TEXTUREFORMAT_D32_FLOAT_S8_UINT, depth),
            texture(SDL_GPU_TEXTUREFORMAT_D24_UNORM_S8_UINT, depth),
            texture(SDL_GPU_TEXTUREFORMAT_D32_FLOAT, depth), texture(SDL_GPU_TEXTUREFORMAT_D16_UNORM, depth),
            texture(SDL_GPU_TEXTUREFORMAT_D32_FLOAT, depth | sampled),
            texture(SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM, colour),
            texture(SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT, colour),
            msaa4(SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM), msaa4(SDL_GPU_TEXTUREFORMAT_D32_FLOAT_S8_UINT),
            msaa4(SDL_GPU_TEXTUREFORMAT_D24_UNORM_S8_UINT),
            texture(SDL_GPU_TEXTUREFORMAT_BC1_RGBA_UNORM, sampled),
            texture(SDL_GPU_TEXTUREFORMAT_BC3_RGBA_UNORM, sampled),
            texture(SDL_GPU_TEXTUREFORMAT_BC5_RG_UNORM, sampled));

    const auto composition = [&](SDL_GPUSwapchainComposition c) {
        return SDL_WindowSupportsGPUSwapchainComposition(device, window, c) ? 1 : 0;
    };
    const auto present = [&](SDL_GPUPresentMode m) {
        return SDL_WindowSupportsGPUPresentMode(device, window, m) ? 1 : 0;
    };
    SDL_Log(
        "GPU swapchain: composition SDR %d, HDR extended linear %d; present modes: vsync %d, immediate %d, "
        "mailbox %d",
        composition(SDL_GPU_SWAPCHAINCOMPOSITION_SDR),
        composition(SDL_GPU_SWAPCHAINCOMPOSITION_HDR_EXTENDED_LINEAR), present(SDL_GPU_PRESENTMODE_VSYNC),
        present(SDL_GPU_PRESENTMODE_IMMEDIATE), present(SDL_GPU_PRESENTMODE_MAILBOX));
}

// Several features fail on Direct3D 12 drivers and are off there unless asked for.
void applyDriverLimits(std::string_view driver) {
    // On any other driver allowed() is true whatever the switch says: VYR_D3D12_HDR=0 changes
    // nothing on Vulkan. On Direct3D 12 the switch must start with 1, so an unset one means off.
    const bool direct3d12 = driver == "direct3d12";
    const auto allowed = [&](SwitchName name) { return !direct3d12 || switchText(name).starts_with('1'); };
    // Combined with the earlier value, so the switch can keep anisotropy but cannot claim it for a
    // device that was created without it.
    gAnisotropy = gAnisotropy && allowed("VYR_D3D12_ANISO");
    gHdrOk = allowed("VYR_D3D12_HDR");
    render::gShadersAllowed = allowed("VYR_D3D12_RENDERSTATE");
    if (!gHdrOk) SDL_Log("Direct3D 12: HDR (half-float 3D scene, extended-range output) off - 8-bit / SDR");
    if (!render::gShadersAllowed)
        SDL_Log("Direct3D 12: custom renderer shaders off (no Realistic grade, no display adjustments)");
}

} // namespace

bool createWindowAndRenderer(const char* title, int width, int height, SDL_WindowFlags flags,
                             SDL_Window*& window, SDL_Renderer*& renderer) {
    // Cleared first, so that the early return for a failed window leaves both pointers null.
    renderer = nullptr;
    window = createWindowOnDisplay(title, width, height, flags);
    if (!window) window = SDL_CreateWindow(title, width, height, flags);
    if (!window) return false;

    renderer = createRenderer(window);
    if (!renderer) {
        SDL_DestroyWindow(window);
        window = nullptr;
        return false;
    }

    SDL_GPUDevice* device = gpuDeviceOf(renderer);
    // A renderer without a GPU device still counts as success; the GPU record then keeps its
    // starting values.
    if (!device) {
        SDL_Log("Renderer: %s", SDL_GetRendererName(renderer));
        return true;
    }
    // Installed before the device is questioned, so that a device loss logged from here on is
    // noticed.
    installGpuLogHook();
    describeDevice(device);
    logCapabilities(device, window);
    const char* driver = SDL_GetGPUDeviceDriver(device);
    // Runs after the renderer has set the features and before the closing log line, which
    // therefore reports anisotropy as finally decided. An unknown driver passes as empty text and
    // gets no Direct3D 12 limits.
    applyDriverLimits(driver ? driver : "");
    SDL_Log("Renderer: SDL GPU renderer on %s (depth clamp %s, anisotropy %s)", driver ? driver : "?",
            gDepthClamp ? "on" : "off", gAnisotropy ? "on" : "off");
    return true;
}

// Looks the device up in the renderer's properties. The renderer owns it, so callers must not
// destroy it, nor use it once the renderer is gone.
SDL_GPUDevice* gpuDeviceOf(SDL_Renderer* renderer) {
    if (!renderer) return nullptr;
    return static_cast<SDL_GPUDevice*>(SDL_GetPointerProperty(SDL_GetRendererProperties(renderer),
                                                              SDL_PROP_RENDERER_GPU_DEVICE_POINTER, nullptr));
}

// One answer for the whole group: if BC1, BC3 or BC5 cannot be sampled, none of them is used.
// VYR_TEX_BC starting with 0 turns them off even where they are supported.
bool modelTextureCaps(SDL_GPUDevice* device) {
    if (!device || switchText("VYR_TEX_BC").starts_with('0')) return false;
    return std::ranges::all_of(
        std::initializer_list<SDL_GPUTextureFormat>{SDL_GPU_TEXTUREFORMAT_BC1_RGBA_UNORM,
                                                    SDL_GPU_TEXTUREFORMAT_BC3_RGBA_UNORM,
                                                    SDL_GPU_TEXTUREFORMAT_BC5_RG_UNORM},
        [&](SDL_GPUTextureFormat format) {
            return SDL_GPUTextureSupportsFormat(device, format, SDL_GPU_TEXTURETYPE_2D,
                                                SDL_GPU_TEXTUREUSAGE_SAMPLER);
        });
}

// Points into gDescription, so the text changes if a window and renderer are created again.
const char* gpuDescription() {
    return gDescription.c_str();
}
bool gpuIsAmd() {
    return gAmd;
}
bool gpuIsSoftware() {
    return gSoftware;
}
bool gpuDepthClamp() {
    return gDepthClamp;
}
bool gpuAnisotropy() {
    return gAnisotropy;
}
bool gpuHdrOk() {
    return gHdrOk;
}
// The flag lives in the render code, which shares it; applyDriverLimits is what sets it here.
bool gpuRenderStateOk() {
    return render::gShadersAllowed;
}

// A non-empty VYR_3D_SYNC beats the setting: setting "fence" with the switch at "off" gives off.
// Only the exact text "fence" together with a device turns the fence on; other texts are logged as
// "auto" and leave it off.
void gpuResolveSync3d(const std::string& setting, SDL_GPUDevice* device) {
    const std::string_view given = switchText("VYR_3D_SYNC");
    const std::string_view text = given.empty() ? std::string_view(setting) : given;
    gSync3dFence = text == "fence" && device;
    SDL_Log("3D sync: %s (gpuSync3d=%s%s)",
            gSync3dFence ? "fence (submit, wait for the fence before the renderer composites)" : "off",
            text == "fence" ? "fence"
            : text == "off" ? "off"
                            : "auto",
            device ? "" : ", no GPU device");
}

bool gpuSync3dFence() {
    return gSync3dFence;
}

void gpuResolveMsaaAmdD3d12(const std::string& setting, SDL_GPUDevice*) {
    const std::string_view given = switchText("VYR_MSAA_AMD_D3D12");
    const std::string_view text = given.empty() ? std::string_view(setting) : given;
    SDL_Log("3D MSAA: %s (msaaAmdD3d12=%s)", "as set in Options (not overridden)",
            text == "on"    ? "on"
            : text == "off" ? "off"
                            : "auto");
}

} // namespace vyr::render3d
