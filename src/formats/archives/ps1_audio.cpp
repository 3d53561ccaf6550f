/*
 * Expands four-bit sound to 16-bit samples. Both decoders unpack nibbles and pass them in playing
 * order to a Predictor, whose two remembered samples carry over from block to block, so blocks of
 * a channel must be decoded in sequence.
 */
#include "formats/archives/ps1_audio.h"

#include <algorithm>

namespace vyr::formats::ps1 {

std::int16_t Predictor::decode(int nibble, int filter, int shift) {
    static constexpr std::array<int, 5> kLast{0, 60, 115, 98, 122}, kBefore{0, 0, -52, -55, -60}; // of 64
    const auto f = static_cast<std::size_t>(filter);
    // The shift and cast make the nibble signed: 15 with shift 8 becomes -4096 >> 8 = -16.
    const int difference = static_cast<std::int16_t>(nibble << 12) >> shift;
    const int foretold = (kLast[f] * last + kBefore[f] * before + 32) >> 6;
    before = last;
    last = std::clamp(difference + foretold, -32768, 32767);
    return static_cast<std::int16_t>(last);
}

static int filterOf(std::uint8_t parameter) {
    // Larger values fall back to filter 0, as the tables have five entries.
    return parameter >= 0x50 ? 0 : parameter >> 4;
}

void decodeXaSector(std::span<const std::uint8_t, kXaSectorSize> data, bool stereo,
                    std::array<Predictor, 2>& channels, std::vector<std::int16_t>& out) {
    constexpr std::size_t kUnits = 8, kSamples = 28;
    for (std::size_t group = 0; group < data.size(); group += 128) {
        std::array<std::int16_t, kUnits * kSamples> samples;
        for (std::size_t unit = 0; unit < kUnits; unit++) {
            const std::uint8_t parameter = data[group + 4 + unit];
            Predictor& channel = channels[stereo ? unit & 1 : 0];
            // Two units, left and right, are woven into each other.
            std::size_t to = stereo ? unit / 2 * 2 * kSamples + (unit & 1) : unit * kSamples;
            for (std::size_t i = 0; i < kSamples; i++, to += stereo ? 2 : 1) {
                // Each row of four bytes holds one sample of all eight units, the even unit in the
                // low nibble.
                const int byte = data[group + 16 + 4 * i + unit / 2];
                samples[to] =
                    channel.decode(unit & 1 ? byte >> 4 : byte & 15, filterOf(parameter), parameter & 15);
            }
        }
        out.insert(out.end(), samples.begin(), samples.end());
    }
}

std::vector<std::int16_t> decodeSpuAdpcm(std::span<const std::uint8_t> bytes) {
    std::vector<std::int16_t> samples;
    samples.reserve(bytes.size() / 16 * 28);
    Predictor channel;
    for (; bytes.size() >= 16; bytes = bytes.subspan(16)) {
        const int shift = (bytes[0] & 15) > 12 ? 9 : bytes[0] & 15;
        for (const std::uint8_t byte : bytes.subspan(2, 14))
            for (const int nibble : {byte & 15, byte >> 4})
                samples.push_back(channel.decode(nibble, filterOf(bytes[0]), shift));
        // The flag ends the sound after this block's samples.
        if (bytes[1] & 1) break;
    }
    return samples;
}

} // namespace vyr::formats::ps1
