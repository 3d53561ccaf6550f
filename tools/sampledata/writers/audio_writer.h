// Sound files: WAV, archives of them, and the compressed form that music and films use.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace sampledata {

// Four bits a sample. Decoders differ in how they round; only codes on which all agree are used.
class AdpcmEncoder {
public:
    std::uint8_t encode(std::int16_t sample);
    std::vector<std::uint8_t> encode(std::span<const std::int16_t> samples); // two codes a byte

private:
    int predictor_ = 0, step_ = 0;
};

std::vector<std::uint8_t> wavFile(std::span<const std::int16_t> samples, int rate);
std::vector<std::uint8_t> audFile(std::span<const std::int16_t> samples, int rate);
// Names with their files.
std::vector<std::uint8_t>
soundArchive(std::span<const std::pair<std::string, std::vector<std::uint8_t>>> files);

} // namespace sampledata
