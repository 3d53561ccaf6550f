#include "formats/data/r16_file.h"

#include <stdexcept>

namespace vyr::formats {

R16File parseR16(std::span<const std::uint8_t>, R16Layout) {
    throw std::runtime_error("R16 archives cannot be read yet");
}

R16File loadR16(const std::string&, R16Layout layout) {
    return parseR16({}, layout);
}

std::uint32_t rgb555ToRgba(std::uint16_t value) {
    const auto widen = [](unsigned channel) { return (channel & 31) << 3 | (channel & 31) >> 2; };
    return widen(value >> 10) | widen(value >> 5) << 8 | widen(value) << 16 | 0xff000000u;
}

std::vector<std::uint32_t> decodeFrame(const R16File& file, const R16Frame& frame, bool transparentZero) {
    std::vector<std::uint32_t> result(static_cast<std::size_t>(frame.width) *
                                      static_cast<std::size_t>(frame.height));
    const auto* palette = frame.palette >= 0 && !file.palettes.empty()
                              ? &file.palettes[static_cast<std::size_t>(frame.palette)]
                              : nullptr;
    for (std::size_t i = 0; i < result.size(); ++i) {
        if (frame.bits == 16) {
            const auto value = static_cast<std::uint16_t>(frame.pixels[2 * i] | frame.pixels[2 * i + 1] << 8);
            if (value != 0 || !transparentZero) result[i] = rgb555ToRgba(value);
        } else {
            const std::uint8_t index = frame.pixels[i];
            if (index != 0 || !transparentZero)
                result[i] = palette ? (*palette)[index] : index * 0x010101u | 0xff000000u;
        }
    }
    return result;
}

} // namespace vyr::formats
