// How large the picture is that is being drawn, and how window points become its pixels.
#pragma once

#include <SDL3/SDL_render.h>

namespace vyr::platform {

SDL_Point drawingSize(SDL_Renderer* renderer); // 0 x 0 without a renderer
float windowToPixels(SDL_Window* window);

} // namespace vyr::platform
