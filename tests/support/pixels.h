/*
 * Copies what a TestScreen has drawn into a vector of colours that tests can compare.
 */
#pragma once

#include "support/test_screen.h"

#include <cstddef>
#include <vector>

namespace vyr::test {

// All that is drawn, row by row.
inline std::vector<render::Colour> pixelsOf(TestScreen& screen) {
    SDL_Surface* drawn = screen.read();
    const auto* first = static_cast<const render::Colour*>(drawn->pixels);
    // The row length comes from the pitch, at four bytes a pixel, so any padding is copied too.
    std::vector<render::Colour> result(first,
                                       first + static_cast<std::ptrdiff_t>(drawn->pitch / 4) * drawn->h);
    SDL_DestroySurface(drawn);
    return result;
}

} // namespace vyr::test
