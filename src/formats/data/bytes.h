// Reading little-endian values from bytes, with a check before every read.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vyr::formats {

// Owns nothing. A read that would pass the end throws "unexpected end of data" and moves nothing.
class ByteReader {
public:
    explicit ByteReader(std::span<const std::uint8_t> bytes, std::size_t start = 0)
        : data(bytes.data()), size(bytes.size()), pos(start) {}

    std::size_t remaining() const { return size - pos; }
    std::uint8_t u8() { return take(1)[0]; }
    std::uint16_t u16();
    std::uint32_t u32();
    std::int32_t i32() { return static_cast<std::int32_t>(u32()); }
    void skip(std::size_t count) { take(count); }
    std::span<const std::uint8_t> take(std::size_t count);

    const std::uint8_t* data;
    std::size_t size;
    std::size_t pos;
};

// Numbers at a place that was checked already.
constexpr std::uint32_t u16At(std::span<const std::uint8_t> bytes, std::size_t at) {
    return bytes[at] | bytes[at + 1] << 8;
}
constexpr std::uint32_t u32At(std::span<const std::uint8_t> bytes, std::size_t at) {
    return u16At(bytes, at) | u16At(bytes, at + 2) << 16;
}

// A text field of fixed width: it ends at its first zero byte, if there is one.
std::string fixedName(ByteReader& reader, std::size_t width);
// The same behind its own width of 16 bits.
std::string readString(ByteReader& reader);

// FNV-1a, 64 bits; further data continues an earlier result.
inline constexpr std::uint64_t kFnvStart = 0xcbf29ce484222325;
std::uint64_t fnv1a64(std::span<const std::uint8_t> bytes, std::uint64_t state = kFnvStart);
std::uint64_t fnv1a64(std::string_view text, std::uint64_t state = kFnvStart);

} // namespace vyr::formats
