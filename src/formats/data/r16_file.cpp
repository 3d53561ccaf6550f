/*
 * Reads an R16 archive into frames and palettes, and turns single frames into 32-bit pixels.
 * parseR16 walks the bytes once from front to back, as frames have no index and each one's length
 * follows from its header. Palettes are kept apart from the frames, which refer to them by number,
 * so decodeFrame needs the same R16File that the frame came from. Broken headers end the parse
 * with an exception, not with a partial result.
 */
#include "formats/data/r16_file.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"

#include <format>
#include <stdexcept>
#include <utility>

namespace vyr::formats {

namespace {

// Takes 520 bytes: 8 that are skipped, then 256 colours of two bytes each.
std::array<std::uint32_t, 256> readPalette(ByteReader& reader) {
    reader.skip(8);
    ByteReader colours(reader.take(512));
    std::array<std::uint32_t, 256> palette;
    for (auto& colour : palette) colour = rgb555ToRgba(colours.u16());
    return palette;
}

} // namespace

R16File parseR16(std::span<const std::uint8_t> bytes, R16Layout layout) {
    constexpr std::size_t headerSize = 28; // behind the type
    constexpr std::int32_t largestSide = 4096;
    constexpr std::size_t mostFrames = 65536; // a file of zeros is made of empty frames
    ByteReader reader(bytes);
    R16File file;
    while (reader.remaining() > 0) {
        if (file.frames.size() == mostFrames) throw std::runtime_error("R16: too many frames");
        // Skips a block before frames 0, 3, 6 and so on up to 42, 15 in all. Empty slots count
        // too, so they must stay in the list.
        if (layout == R16Layout::Grouped && file.frames.size() <= 44 && file.frames.size() % 3 == 0)
            reader.skip(8);
        const std::size_t start = reader.pos;
        R16Frame frame;
        frame.type = reader.u8();
        if (frame.type != 0) {
            if (reader.remaining() < headerSize)
                throw std::runtime_error(std::format("R16: truncated frame header at {}", start));
            frame.width = reader.i32();
            frame.height = reader.i32();
            frame.x = reader.i32();
            frame.y = reader.i32();
            reader.skip(4);
            // The word is read before the type is tested; the other way round, other types would
            // leave it unread and shift the fields after it.
            const bool hasPalette = reader.u32() != 0 && frame.type == 1;
            frame.bits = reader.u8();
            frame.headerByte26 = reader.u8();
            frame.headerByte27 = reader.u8();
            reader.skip(1);
            if ((frame.bits != 8 && frame.bits != 16) || frame.width < 1 || frame.width > largestSide ||
                frame.height < 1 || frame.height > largestSide)
                throw std::runtime_error(std::format("R16: invalid frame at {}", start));
            // Both sides are known to lie between 1 and 4096 here, so the product is positive and
            // at most 32 MiB.
            const auto pixels =
                reader.take(static_cast<std::size_t>(frame.width) * frame.height * frame.bits / 8);
            frame.pixels.assign(pixels.begin(), pixels.end());
            if (frame.bits == 8) {
                // The palette follows the pixels, so it can only be read after them.
                if (hasPalette) file.palettes.push_back(readPalette(reader));
                // A frame without its own palette shares the last one read before it. If there was
                // none yet, this gives -1.
                frame.palette = static_cast<std::int32_t>(file.palettes.size()) - 1;
            }
        }
        file.frames.push_back(std::move(frame));
    }
    return file;
}

R16File loadR16(const std::string& path, R16Layout layout) {
    return parseR16(readFile(path), layout);
}

std::uint32_t rgb555ToRgba(std::uint16_t value) {
    // Repeats the top bits at the bottom so that the full range is reached: 31 becomes 255, 16
    // becomes 132 and 0 stays 0.
    const auto widen = [](unsigned channel) { return (channel & 31) << 3 | (channel & 31) >> 2; };
    return widen(value >> 10) | widen(value >> 5) << 8 | widen(value) << 16 | 0xff000000u;
}

// A transparent pixel keeps the 0 that the vector starts with, alpha included. An empty slot has
// no width or height and gives an empty result.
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
            // Without a palette the index itself becomes a grey, 0x40 giving 0xFF404040.
            if (index != 0 || !transparentZero)
                result[i] = palette ? (*palette)[index] : index * 0x010101u | 0xff000000u;
        }
    }
    return result;
}

} // namespace vyr::formats
