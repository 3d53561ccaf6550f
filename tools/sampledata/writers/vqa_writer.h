// Writes films as formats::VqaDecoder reads them: 256 colours, blocks of 4 x 2, compressed sound.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace sampledata {

struct Film {
    int width = 0, height = 0;
    int framesASecond = 15, frames = 0;
    std::array<std::array<std::uint8_t, 3>, 256> palette{}; // six bits a channel
    std::function<void(int frame, std::span<std::uint8_t> pixels)> draw;
    std::vector<std::int16_t> sound; // may be shorter than the film, or empty
    int rate = 22050;
};
std::vector<std::uint8_t> vqaFile(const Film& film);

} // namespace sampledata
