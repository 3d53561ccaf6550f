// SHA-256, which proves that a download is what was promised.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

namespace vyr::formats {

class Sha256 {
public:
    void update(std::span<const std::uint8_t> bytes);
    // These end the computation: a new one needs a new object.
    std::array<std::uint8_t, 32> finish();
    std::string finishHex(); // 64 lower-case digits

    static std::string hex(std::span<const std::uint8_t> bytes);
    static std::string fileHex(const std::string& path); // empty when the file cannot be read

private:
    void block(const std::uint8_t* bytes);

    std::array<std::uint32_t, 8> state_{0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a,
                                        0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
    std::array<std::uint8_t, 64> buffer_{};
    std::size_t buffered_ = 0; // below 64 between calls
    std::uint64_t total_ = 0;  // bytes
};

} // namespace vyr::formats
