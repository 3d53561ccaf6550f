/*
 * Writes frames one after another, each with a heading and either 16-bit or indexed pixels. The
 * one thing carried from frame to frame is whether the palette has been written.
 */
#include "sampledata/writers/r16_writer.h"

#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <stdexcept>

namespace sampledata {

std::vector<std::uint8_t> r16Bytes(std::span<const Frame> frames, std::span<const std::uint16_t> palette,
                                   vyr::formats::R16Layout layout) {
    ByteWriter out;
    // An empty palette counts as written, so no frame brings one.
    bool paletteStands = palette.empty();
    for (std::size_t i = 0; i < frames.size(); ++i) {
        // In the grouped layout 8 zeros stand before frames 0, 3, 6 and so on to 42, also when
        // that frame is empty.
        if (layout == vyr::formats::R16Layout::Grouped && i <= 44 && i % 3 == 0) out.fill(8);
        const Frame& frame = frames[i];
        // An empty frame is a single zero byte but still holds its place in the numbering.
        if (frame.width == 0 || frame.height == 0) {
            out.u8(0);
            continue;
        }
        const bool wide = !frame.rgb555.empty();
        const std::size_t area =
            static_cast<std::size_t>(frame.width) * static_cast<std::size_t>(frame.height);
        if ((wide ? frame.rgb555.size() : frame.indexed.size()) != area)
            throw std::runtime_error("a picture's size and its pixels disagree");
        const bool bringsPalette = !wide && !paletteStands;
        out.u8(1);
        out.i32(frame.width);
        out.i32(frame.height);
        out.i32(frame.x);
        out.i32(frame.y);
        out.fill(4);
        out.u32(bringsPalette);
        out.u8(wide ? 16 : 8);
        // These bytes repeat the size as far as it fits; the full one stands above.
        out.u8(static_cast<unsigned>(std::min(frame.height, 255)));
        out.u8(static_cast<unsigned>(std::min(frame.width, 255)));
        out.u8(0);
        for (const std::uint16_t pixel : frame.rgb555) out.u16(pixel);
        if (!wide) out.raw(frame.indexed);
        if (bringsPalette) {
            out.fill(8);
            // A short palette is filled up with zeros to 256 entries.
            for (std::size_t colour = 0; colour < 256; ++colour)
                out.u16(colour < palette.size() ? palette[colour] : 0);
            paletteStands = true;
        }
    }
    return std::move(out.bytes);
}

} // namespace sampledata
