// How large the picture is that is being drawn, and how window points become its pixels.
#pragma once

#include <SDL3/SDL_render.h>

#include <string>

namespace vyr::platform {

SDL_Point drawingSize(SDL_Renderer* renderer); // 0 x 0 without a renderer
float pixelsPerPoint(SDL_Window* window);      // of the screen; 1 without a window
float windowToPixels(SDL_Window* window);
// What notches, rounded corners and cameras leave free of it. The setting `safeInsets` has the last word, in
// points of so many pixels; else the system tells.
SDL_FRect safeArea(SDL_Renderer* renderer, const std::string& safeInsets, float pixelsPerPoint);

} // namespace vyr::platform
