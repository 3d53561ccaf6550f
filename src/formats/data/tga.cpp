/*
 * Decodes true-colour TGA data into 32-bit pixels with red in the lowest byte and the top row
 * first. loadTga reads a file and hands its bytes to parseTga, which checks the header, weighs the
 * data left against the picture's size and then fills the pixels through readPixel. Rows are
 * turned over once the pixels are in, and an empty alpha channel is filled last. Unsupported kinds
 * and data too short for the picture end in an exception.
 */
#include "formats/data/tga.h"

#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/data/r16_file.h"

#include <algorithm>
#include <stdexcept>

namespace vyr::formats {

namespace {

std::uint32_t readPixel(ByteReader& reader, int bits) {
    // Five bits a channel take up 15 bits, so the top bit is masked off.
    if (bits == 16) return rgb555ToRgba(reader.u16() & 0x7fff);
    const auto bgr = reader.take(static_cast<std::size_t>(bits / 8));
    const std::uint32_t alpha = bits == 32 ? bgr[3] : 255;
    // The file has blue first: the bytes 10 20 30 in hex become 0xff102030.
    return static_cast<std::uint32_t>(bgr[2] | bgr[1] << 8 | bgr[0] << 16) | alpha << 24;
}

} // namespace

TgaImage parseTga(std::span<const std::uint8_t> bytes) {
    constexpr int kPlain = 2, kPacked = 10;
    ByteReader reader(bytes);
    const auto header = reader.take(18);
    const int type = header[2], bits = header[16];
    if (header[1] != 0 || (type != kPlain && type != kPacked) || (bits != 16 && bits != 24 && bits != 32))
        throw std::runtime_error("unsupported TGA");
    // The first header byte is the length of an identification field between header and pixels.
    reader.skip(header[0]);

    TgaImage image;
    image.width = static_cast<std::uint32_t>(header[12] | header[13] << 8);
    image.height = static_cast<std::uint32_t>(header[14] | header[15] << 8);
    const std::size_t count = std::size_t{image.width} * image.height;
    // One packet gives at most 128 pixels, so a short file cannot ask for much memory.
    const std::size_t smallest = type == kPlain
                                     ? count * static_cast<std::size_t>(bits / 8)
                                     : (count + 127) / 128 * static_cast<std::size_t>(1 + bits / 8);
    if (reader.remaining() < smallest) throw std::runtime_error("unexpected end of data");

    std::vector<std::uint32_t>& pixels = image.pixels;
    pixels.reserve(count);
    while (pixels.size() < count) {
        if (type == kPlain) {
            pixels.push_back(readPixel(reader, bits));
            continue;
        }
        const int packet = reader.u8();
        // The low seven bits hold the length less one, so 0x83 repeats one colour over 4 pixels. A
        // last packet that runs past the picture is cut.
        const std::size_t length = std::min<std::size_t>((packet & 0x7f) + 1, count - pixels.size());
        if (packet & 0x80) {
            pixels.insert(pixels.end(), length, readPixel(reader, bits));
        } else {
            for (std::size_t i = 0; i < length; ++i) pixels.push_back(readPixel(reader, bits));
        }
    }

    const bool fromTop = header[17] & 0x20;
    // With 5 rows, 0 and 4 change places, then 1 and 3; row 2 stays.
    for (std::size_t y = 0; !fromTop && y < image.height / 2; ++y) {
        const auto row = pixels.begin() + static_cast<std::ptrdiff_t>(y * image.width);
        const auto other = pixels.end() - static_cast<std::ptrdiff_t>((y + 1) * image.width);
        std::swap_ranges(row, row + image.width, other);
    }
    // An empty alpha channel was never meant.
    if (bits == 32 && std::ranges::none_of(pixels, [](std::uint32_t pixel) { return pixel >> 24; }))
        for (std::uint32_t& pixel : pixels) pixel |= 0xff000000u;
    return image;
}

TgaImage loadTga(const std::string& path) {
    return parseTga(readFile(path));
}

} // namespace vyr::formats
