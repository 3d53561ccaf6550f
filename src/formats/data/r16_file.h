// R16 archives: the older game's sprites, tiles and interface pictures.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vyr::formats {

enum class R16Layout : std::int32_t {
    Plain,
    Grouped, // the interface graphics, which have extra blocks between the frames
};

struct R16Frame {
    std::uint8_t type = 0; // 0: an empty slot
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t x = 0; // subtracted from where the object stands
    std::int32_t y = 0;
    std::int32_t bits = 0; // 8 or 16 a pixel
    std::int32_t headerByte27 = 0;
    std::int32_t headerByte26 = 0;
    std::int32_t palette = -1; // in the file's palettes
    std::vector<std::uint8_t> pixels;
};

struct R16File {
    std::vector<R16Frame> frames; // empty slots included: frame numbers are the older game's
    std::vector<std::array<std::uint32_t, 256>> palettes;
};

R16File parseR16(std::span<const std::uint8_t> bytes, R16Layout layout = R16Layout::Plain);
R16File loadR16(const std::string& path, R16Layout layout = R16Layout::Plain);

// Pixels as words with red in the lowest byte and alpha in the highest.
std::uint32_t rgb555ToRgba(std::uint16_t value);
std::vector<std::uint32_t> decodeFrame(const R16File& file, const R16Frame& frame, bool transparentZero);

} // namespace vyr::formats
