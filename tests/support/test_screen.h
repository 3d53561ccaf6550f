// A screen without a display, for tests that draw. Software draws into memory and is the quick one; Gpu is
// the renderer that the game itself uses.
#pragma once

#include "render/colour.h"
#include "render/drawing.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <string>

#ifdef __SANITIZE_ADDRESS__
#include <dlfcn.h>
#include <sanitizer/lsan_interface.h>
#endif

namespace vyr::test {

class TestScreen {
public:
    enum Kind { Software, Gpu };

    TestScreen(int w, int h, Kind kind = Software) {
        if (kind == Software) {
            surface_ = SDL_CreateSurface(w, h, SDL_PIXELFORMAT_ABGR8888);
            renderer = SDL_CreateSoftwareRenderer(surface_);
        } else {
#ifdef __SANITIZE_ADDRESS__
            // What the driver keeps for the next screen would look lost once it is unloaded.
            dlopen("libvulkan_lvp.so", RTLD_LAZY | RTLD_NODELETE);
            const __lsan::ScopedDisabler driverKeepsSomeMemory;
#endif
            SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen");
            SDL_Init(SDL_INIT_VIDEO);
            window_ = SDL_CreateWindow("test", w, h, SDL_WINDOW_HIDDEN);
            const SDL_PropertiesID properties = SDL_CreateProperties();
            SDL_SetStringProperty(properties, SDL_PROP_RENDERER_CREATE_NAME_STRING, "gpu");
            SDL_SetPointerProperty(properties, SDL_PROP_RENDERER_CREATE_WINDOW_POINTER, window_);
            SDL_SetBooleanProperty(properties, SDL_PROP_RENDERER_CREATE_GPU_SHADERS_SPIRV_BOOLEAN, true);
            renderer = SDL_CreateRendererWithProperties(properties);
            SDL_DestroyProperties(properties);
            target_ = render::createTargetTexture(renderer, w, h, "test screen");
            SDL_SetRenderTarget(renderer, target_);
        }
        if (!renderer) throw std::runtime_error(std::string("no test screen: ") + SDL_GetError());
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
        clear();
    }
    ~TestScreen() {
        if (target_) SDL_DestroyTexture(target_);
        SDL_DestroyRenderer(renderer);
        if (surface_) SDL_DestroySurface(surface_);
        if (window_) {
            SDL_DestroyWindow(window_);
            SDL_QuitSubSystem(SDL_INIT_VIDEO);
        }
    }
    TestScreen(const TestScreen&) = delete;
    TestScreen& operator=(const TestScreen&) = delete;

    void clear(render::Colour colour = 0xff000000) {
        SDL_SetRenderDrawColor(renderer, render::redOf(colour), render::greenOf(colour),
                               render::blueOf(colour), 255);
        SDL_RenderClear(renderer);
    }

    // A copy of what is drawn, as Colours; the caller destroys it.
    SDL_Surface* read() {
        SDL_Surface* drawn = SDL_RenderReadPixels(renderer, nullptr);
        SDL_Surface* result = SDL_ConvertSurface(drawn, SDL_PIXELFORMAT_ABGR8888);
        SDL_DestroySurface(drawn);
        return result;
    }
    render::Colour pixel(int x, int y) {
        const SDL_Rect one{x, y, 1, 1};
        SDL_Surface* drawn = SDL_RenderReadPixels(renderer, &one);
        Uint8 r = 0, g = 0, b = 0, a = 0;
        SDL_ReadSurfacePixel(drawn, 0, 0, &r, &g, &b, &a);
        SDL_DestroySurface(drawn);
        return render::rgba(r, g, b, a);
    }

    // How many pixels have exactly this colour.
    int count(render::Colour colour) {
        SDL_Surface* drawn = read();
        int found = 0;
        for (int y = 0; y < drawn->h; ++y) {
            const auto* row = reinterpret_cast<const render::Colour*>(
                static_cast<const char*>(drawn->pixels) + y * drawn->pitch);
            found += static_cast<int>(std::count(row, row + drawn->w, colour));
        }
        SDL_DestroySurface(drawn);
        return found;
    }

    // Saves NAME.png in the folder that CORVANE_SCREENSHOTS names, if it does: to look at.
    void save(const std::string& name) {
        const char* folder = std::getenv("CORVANE_SCREENSHOTS");
        if (!folder) return;
        SDL_Surface* drawn = read();
        SDL_SavePNG(drawn, (std::string(folder) + "/" + name + ".png").c_str());
        SDL_DestroySurface(drawn);
    }

    SDL_Renderer* renderer = nullptr;

private:
    SDL_Surface* surface_ = nullptr;
    SDL_Window* window_ = nullptr;
    SDL_Texture* target_ = nullptr;
};

} // namespace vyr::test
