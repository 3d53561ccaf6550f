/*
 * Packs an RGBA picture into a PNG: its rows are filtered, compressed by zlib as one stream, and
 * set between a header and an end chunk.
 */
#include "sampledata/writers/png_writer.h"

#include <stdexcept>
#include <string_view>
#include <zlib.h>

namespace sampledata {

namespace {

// PNG puts the highest byte first, unlike ByteWriter: 258 becomes 0, 0, 1, 2.
void put32(std::vector<std::uint8_t>& out, std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) out.push_back(static_cast<std::uint8_t>(value >> shift));
}

void chunk(std::vector<std::uint8_t>& out, std::string_view name, const std::vector<std::uint8_t>& body) {
    // The length counts the body alone, but the checksum covers the name as well.
    put32(out, static_cast<std::uint32_t>(body.size()));
    const std::size_t start = out.size();
    out.insert(out.end(), name.begin(), name.end());
    out.insert(out.end(), body.begin(), body.end());
    put32(out, static_cast<std::uint32_t>(
                   crc32(0, out.data() + start, static_cast<unsigned>(out.size() - start))));
}

} // namespace

std::vector<std::uint8_t> pngFile(const Picture& picture) {
    const std::size_t row = static_cast<std::size_t>(picture.width) * 4;
    std::vector<std::uint8_t> lines; // each begins with its filter: 1, the difference to the left pixel
    lines.reserve((row + 1) * static_cast<std::size_t>(picture.height));
    for (std::size_t start = 0; start < picture.rgba.size(); start += row) {
        lines.push_back(1);
        // Differences wrap at 256, which the reader's addition undoes: 10 after 250 is stored as
        // 16. The first pixel has nothing to its left and is stored as it is.
        for (std::size_t i = 0; i < row; ++i)
            lines.push_back(static_cast<std::uint8_t>(picture.rgba[start + i] -
                                                      (i < 4 ? 0 : picture.rgba[start + i - 4])));
    }
    uLongf size = compressBound(lines.size());
    std::vector<std::uint8_t> packed(size);
    if (compress2(packed.data(), &size, lines.data(), lines.size(), 3) != Z_OK)
        throw std::runtime_error("a picture cannot be packed");
    // compress2 has put the true length into size, which was the upper bound before.
    packed.resize(size);

    std::vector<std::uint8_t> out{0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'}, header;
    put32(header, static_cast<std::uint32_t>(picture.width));
    put32(header, static_cast<std::uint32_t>(picture.height));
    // 8 bits a channel, colour type 6 for RGBA, standard compression and filters, no interlacing.
    header.insert(header.end(), {8, 6, 0, 0, 0});
    chunk(out, "IHDR", header);
    chunk(out, "IDAT", packed);
    chunk(out, "IEND", {});
    return out;
}

} // namespace sampledata
