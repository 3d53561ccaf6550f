// Ground as seen from close above, made from noise. Every picture goes on without a seam at its edges.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

namespace groundart {

struct GroundMaterial {
    using Pixel = std::array<std::uint8_t, 3>;

    int size = 0; // pixels, along each side
    std::vector<Pixel> colour;
    std::vector<Pixel> normal; // x to the right, y up the picture, z out of it; each from -1 to 1
    std::vector<std::uint8_t> height, open, rough; // open: how much of the sky it sees
};

// sand, ripples, gravel, rock, cliff, rough, spice, concrete, crag or boulder; `worldSize`: of one repeat, in
// world pixels.
GroundMaterial groundMaterial(std::string_view kind, int size, double worldSize);

} // namespace groundart
