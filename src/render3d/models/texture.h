// Model textures on their way to the GPU: reduced to what the screen can show, with all their mip levels, and
// block-compressed where the graphics card allows. All of these only compute and may run on any thread.
#pragma once

#include "formats/data/model3d.h"
#include "render3d/models/adjust.h"

#include <array>
#include <cstdint>
#include <span>

namespace vyr::render3d {

using formats::PreparedTexture;

enum class TexKind : std::uint8_t { Colour, FourChannels, TwoChannels };

// Pixels have red in the lowest byte. `density` is how many of them cover one model unit; 0: unknown. Empty
// when there are fewer pixels than the size asks for.
PreparedTexture prepareTexture(std::span<const std::uint32_t> pixels, std::int32_t width, std::int32_t height,
                               TexKind kind, float density, TexCaps caps);

// One block of 4 x 4 pixels, row by row. Alpha is neither read nor written.
using Block = std::array<std::uint8_t, 8>;
Block encodeBc1(const std::array<std::uint32_t, 16>& pixels);
std::array<std::uint32_t, 16> decodeBc1(const Block& block);
Block encodeBc4(const std::array<std::uint8_t, 16>& values);
std::array<std::uint8_t, 16> decodeBc4(const Block& block);

} // namespace vyr::render3d
