// Writes picture archives as formats::parseR16 reads them.
#pragma once

#include "formats/data/r16_file.h"
#include "sampledata/art/art.h"

#include <cstdint>
#include <span>
#include <vector>

namespace sampledata {

// The palette stands behind the first indexed frame and serves all of them; without one they have none (R8).
std::vector<std::uint8_t> r16Bytes(std::span<const Frame> frames, std::span<const std::uint16_t> palette = {},
                                   vyr::formats::R16Layout layout = vyr::formats::R16Layout::Plain);

} // namespace sampledata
