// Numbers as little-endian bytes, for tests that build files.
#pragma once

#include <cstdint>
#include <string>

namespace vyr::test {

inline std::string little(std::uint64_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += i < 8 ? static_cast<char>(value >> (8 * i)) : '\0';
    return text;
}

} // namespace vyr::test
