/*
 * Decodes little-endian numbers and text fields, with every read going through ByteReader::take,
 * and computes FNV-1a hashes.
 */
#include "formats/data/bytes.h"

#include <algorithm>
#include <stdexcept>

namespace vyr::formats {

std::span<const std::uint8_t> ByteReader::take(std::size_t count) {
    // Compares with what is left, since pos + count could wrap.
    if (count > remaining()) throw std::runtime_error("unexpected end of data");
    const std::span bytes(data + pos, count);
    pos += count;
    return bytes;
}

std::uint16_t ByteReader::u16() {
    const auto bytes = take(2);
    // The bytes 34 12 give 0x1234.
    return static_cast<std::uint16_t>(bytes[0] | bytes[1] << 8);
}

std::uint32_t ByteReader::u32() {
    const auto bytes = take(4);
    // Widened to unsigned first, as 0x80 shifted by 24 would reach an int's sign bit.
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | std::uint32_t{bytes[3]} << 24;
}

// Consumes the full width, also behind the zero byte.
std::string fixedName(ByteReader& reader, std::size_t width) {
    const auto bytes = reader.take(width);
    return std::string(bytes.begin(), std::ranges::find(bytes, 0));
}

std::string readString(ByteReader& reader) {
    return fixedName(reader, reader.u16());
}

std::uint64_t fnv1a64(std::span<const std::uint8_t> bytes, std::uint64_t state) {
    // The product wraps modulo 2^64, as FNV requires.
    for (const std::uint8_t byte : bytes) state = (state ^ byte) * 0x100000001b3;
    return state;
}

std::uint64_t fnv1a64(std::string_view text, std::uint64_t state) {
    return fnv1a64(std::span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()), state);
}

} // namespace vyr::formats
