// What a display can show beyond white. Only some systems tell.
#pragma once

#include <SDL3/SDL_video.h>

#include <string>

namespace vyr::platform {

// The largest colour value in multiples of white; below 0: there is no way to ask, and the swapchain decides.
inline float potentialEdrHeadroom(SDL_Window*) {
    return -1;
}
// A description of the layer behind the window, for the log; empty where there is none.
inline std::string metalLayerInfo(SDL_Window*) {
    return {};
}

} // namespace vyr::platform
