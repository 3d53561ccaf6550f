// Short looping animations that illustrate options in the help panel.
#pragma once

#include <SDL3/SDL_render.h>

#include <cstdint>
#include <string_view>

namespace vyr::platform {

class OptionClips {
public:
    struct Frame {
        SDL_Texture* texture = nullptr; // not owned; null: nothing to draw
        SDL_FRect source{};
        float aspect = 1; // width / height
        float width = 0;  // in texture pixels
    };

    // The frame of the named clip to show at a time, in nanoseconds.
    static Frame frame(SDL_Renderer* renderer, std::string_view name, std::uint64_t time);
};

} // namespace vyr::platform
