// Collects little-endian bytes for a file.
#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string_view>
#include <vector>

namespace sampledata {

class ByteWriter {
public:
    std::vector<std::uint8_t> bytes;

    void u8(unsigned value) { bytes.push_back(static_cast<std::uint8_t>(value)); }
    void u16(unsigned value) {
        u8(value);
        u8(value >> 8);
    }
    void u32(std::uint32_t value) {
        u16(value & 0xffff);
        u16(value >> 16);
    }
    void i32(std::int32_t value) { u32(static_cast<std::uint32_t>(value)); }
    void fill(std::size_t count, std::uint8_t value = 0) { bytes.insert(bytes.end(), count, value); }
    void raw(std::span<const std::uint8_t> data) { bytes.insert(bytes.end(), data.begin(), data.end()); }
    void text(std::string_view value) { bytes.insert(bytes.end(), value.begin(), value.end()); }
    // A text field of fixed width, ended by at least one zero.
    void field(std::string_view value, std::size_t width) {
        const std::string_view kept = value.substr(0, width - 1);
        text(kept);
        fill(width - kept.size());
    }
};

// Writes a whole file and makes its folder when there is none. Throws when it cannot be written.
void writeFile(const std::filesystem::path& path, std::span<const std::uint8_t> bytes);
void writeFile(const std::filesystem::path& path, std::string_view text);

} // namespace sampledata
