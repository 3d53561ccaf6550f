// The films of a PS1 disc: pictures and sound lie in the disc's sectors by turns.
#pragma once

#include "formats/archives/ps1_audio.h"
#include "formats/archives/ps1_disc.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace vyr::formats::ps1 {

class StrDecoder {
public:
    // The disc must outlive the decoder.
    bool open(Disc& disc, const FatEntry& entry);
    bool nextFrame();                      // false at the end
    std::vector<std::int16_t> takeAudio(); // what was heard up to here

    std::int32_t width = 0, height = 0;
    std::int32_t audioRate = 0; // 0: silent
    bool stereo = false;
    std::vector<std::uint32_t> pixels; // 0xAARRGGBB

private:
    using Sector = std::span<const std::uint8_t, kRawSector>;
    bool takeChunk(Sector sector); // true: a picture is complete

    Disc* disc_ = nullptr;
    std::uint32_t firstSector_ = 0, sectors_ = 0, cursor_ = 0;
    std::int32_t audioChannel_ = -1;
    std::array<Predictor, 2> predictors_;
    std::vector<std::uint8_t> frameData_; // of the picture being gathered
    std::vector<bool> received_;
    std::size_t receivedCount_ = 0;
    std::int64_t frameNumber_ = -1;
    std::vector<std::int16_t> audio_;
};

// Draws one packed picture. What was drawn before a fault stays; false then.
bool decodeMdecFrame(std::span<const std::uint8_t> data, int width, int height, std::span<std::uint32_t> out);

} // namespace vyr::formats::ps1
