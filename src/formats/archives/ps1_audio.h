// The two forms of four-bit sound on a PS1 disc: that of films and that of the sound chip.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vyr::formats::ps1 {

// The last two samples of a channel: the next ones are differences to what these foretell.
struct Predictor {
    std::int32_t last = 0, before = 0;
    std::int16_t decode(int nibble, int filter, int shift);
};

inline constexpr std::size_t kXaSectorSize = 18 * 128;

// Appends the 4032 samples of a film's sound sector; with stereo, left and right take turns.
void decodeXaSector(std::span<const std::uint8_t, kXaSectorSize> data, bool stereo,
                    std::array<Predictor, 2>& channels, std::vector<std::int16_t>& out);
std::vector<std::int16_t> decodeSpuAdpcm(std::span<const std::uint8_t> bytes);

} // namespace vyr::formats::ps1
