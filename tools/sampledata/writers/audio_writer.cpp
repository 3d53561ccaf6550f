/*
 * Turns 16-bit mono samples into sound files and packs finished files into one archive. Compressed
 * sound goes through AdpcmEncoder, whose predictor and step run on from sample to sample, so a
 * sound must reach one encoder in playing order. The plain WAV and the archive need no such state.
 */
#include "sampledata/writers/audio_writer.h"

#include "formats/data/ima_steps.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace sampledata {

namespace ima = vyr::formats::ima;

// Tries all 16 codes and keeps the one that lands nearest to the sample; on a tie the lower code
// stays. Code 0 passes the rounding test at every size, so there is always a choice.
std::uint8_t AdpcmEncoder::encode(std::int16_t sample) {
    const int size = ima::kSteps[static_cast<std::size_t>(step_)];
    int best = 0, bestError = 1 << 20, bestValue = predictor_;
    for (int code = 0; code < 16; ++code) {
        const int part = code & 7;
        const int added =
            (size >> 3) + (part & 4 ? size : 0) + (part & 2 ? size >> 1 : 0) + (part & 1 ? size >> 2 : 0);
        // The sum of shifted parts and the single product may round differently. At size 7, code 4
        // gives 7 both ways and stays; code 2 gives 3 against 4 and is passed over.
        if (added != (2 * part + 1) * size >> 3) continue;
        const int value = std::clamp(code & 8 ? predictor_ - added : predictor_ + added, -32768, 32767);
        const int error = std::abs(value - sample);
        if (error >= bestError) continue;
        best = code;
        bestError = error;
        bestValue = value;
    }
    // A decoder knows only the codes, so the next sample is measured from the value it will have
    // reached, not from the true sample.
    predictor_ = bestValue;
    step_ = std::clamp(step_ + ima::kStepChange[static_cast<std::size_t>(best)], 0, 88);
    return static_cast<std::uint8_t>(best);
}

std::vector<std::uint8_t> AdpcmEncoder::encode(std::span<const std::int16_t> samples) {
    std::vector<std::uint8_t> bytes;
    bytes.reserve(samples.size() / 2 + 1);
    for (std::size_t i = 0; i < samples.size(); i += 2) {
        const std::uint8_t first = encode(samples[i]);
        // An odd count leaves the last high half 0. The encoder's state does not move for that
        // filler, so only the last piece of a sound may be odd.
        const std::uint8_t second = i + 1 < samples.size() ? encode(samples[i + 1]) : 0;
        bytes.push_back(static_cast<std::uint8_t>(first | second << 4));
    }
    return bytes;
}

std::vector<std::uint8_t> wavFile(std::span<const std::int16_t> samples, int rate) {
    ByteWriter out;
    const auto size = static_cast<std::uint32_t>(2 * samples.size());
    out.text("RIFF");
    out.u32(36 + size);
    out.text("WAVEfmt ");
    out.u32(16);
    out.u16(1);
    out.u16(1);
    out.i32(rate);
    out.i32(2 * rate);
    out.u16(2);
    out.u16(16);
    out.text("data");
    out.u32(size);
    for (const std::int16_t sample : samples) out.u16(static_cast<std::uint16_t>(sample));
    return std::move(out.bytes);
}

std::vector<std::uint8_t> audFile(std::span<const std::int16_t> samples, int rate) {
    constexpr std::size_t kChunk = 512; // bytes
    AdpcmEncoder encoder;
    const std::vector<std::uint8_t> codes = encoder.encode(samples);
    ByteWriter out;
    out.u16(static_cast<unsigned>(rate));
    // Each begun chunk adds 8 bytes of heading: 1100 bytes of codes take 3 chunks and count as
    // 1124.
    out.u32(static_cast<std::uint32_t>(codes.size() + 8 * ((codes.size() + kChunk - 1) / kChunk)));
    out.u32(static_cast<std::uint32_t>(2 * samples.size()));
    out.u8(2);
    out.u8(99);
    for (std::size_t place = 0; place < codes.size(); place += kChunk) {
        const auto part = std::span(codes).subspan(place, std::min(kChunk, codes.size() - place));
        out.u16(static_cast<unsigned>(part.size()));
        out.u16(static_cast<unsigned>(4 * part.size()));
        out.u32(0xDEAF);
        out.raw(part);
    }
    return std::move(out.bytes);
}

std::vector<std::uint8_t>
soundArchive(std::span<const std::pair<std::string, std::vector<std::uint8_t>>> files) {
    std::size_t place = 4;
    // An entry is the name, its closing zero and two 32-bit numbers. Two names of 5 letters make 4
    // + 14 + 14 = 32, where the first file starts; the files must then follow in the order of
    // their entries.
    for (const auto& [name, bytes] : files) place += name.size() + 9;
    ByteWriter out;
    out.u32(static_cast<std::uint32_t>(place));
    for (const auto& [name, bytes] : files) {
        out.text(name);
        out.u8(0);
        out.u32(static_cast<std::uint32_t>(place));
        out.u32(static_cast<std::uint32_t>(bytes.size()));
        place += bytes.size();
    }
    for (const auto& [name, bytes] : files) out.raw(bytes);
    return std::move(out.bytes);
}

} // namespace sampledata
