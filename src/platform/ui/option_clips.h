// Short looping animations that illustrate options in the help panel. A clip is a sheet of equal frames and a
// text that says how they lie in it. Missing clips are silent. Main thread only.
#pragma once

#include <SDL3/SDL_render.h>

#include <cstdint>
#include <string>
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
    struct Meta {
        int frames = 0, cols = 0, w = 0, h = 0, fps = 10;
        bool operator==(const Meta&) const = default;
    };

    // The frame of the named clip to show at a time, in nanoseconds.
    static Frame frame(SDL_Renderer* renderer, std::string_view name, std::uint64_t time);
    static void release();                               // all textures; pages call it when they are left
    static void setDirectory(const std::string& folder); // that is searched first
    // "w=64 h=48 cols=4 frames=10 fps=12"; false when it says nothing usable.
    static bool parseMeta(std::string_view text, Meta& meta);
};

} // namespace vyr::platform
