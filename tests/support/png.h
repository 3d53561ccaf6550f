// Writes small pictures for tests.
#pragma once

#include "render/colour.h"

#include <SDL3/SDL_surface.h>

#include <filesystem>
#include <vector>

namespace vyr::test {

inline void writePng(const std::filesystem::path& path, int w, int h, std::vector<render::Colour> pixels) {
    std::filesystem::create_directories(path.parent_path());
    // One colour is enough for a plain picture: missing pixels repeat the last one given, or are 0
    // if there are none.
    pixels.resize(static_cast<std::size_t>(w * h), pixels.empty() ? 0 : pixels.back());
    // The surface uses the vector's memory without copying it, so `pixels` must outlive it.
    SDL_Surface* picture = SDL_CreateSurfaceFrom(w, h, SDL_PIXELFORMAT_ABGR8888, pixels.data(), w * 4);
    SDL_SavePNG(picture, path.c_str());
    SDL_DestroySurface(picture);
}

} // namespace vyr::test
