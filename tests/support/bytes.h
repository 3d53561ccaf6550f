// Texts as the bytes of small files, and what a reader says about them.
#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>

namespace vyr::test {

inline std::span<const std::uint8_t> bytesOf(const std::string& text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

inline std::string textOf(std::span<const std::uint8_t> bytes) {
    return {bytes.begin(), bytes.end()};
}

// The error's text; empty when there is none.
template<class Read> std::string errorOf(const Read& read) {
    try {
        read();
        return "";
    } catch (const std::runtime_error& error) {
        return error.what();
    }
}

} // namespace vyr::test
