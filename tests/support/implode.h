// Packs bytes for the older game's CD archive, without any copies.
#pragma once

#include <string>

namespace vyr::test {

inline std::string imploded(const std::string& data) {
    std::string out{'\0', 6};
    int used = 8; // bits of the last byte
    const auto put = [&](unsigned value, int bits) {
        for (int i = 0; i < bits; i++, used++) {
            if (used == 8) {
                out += '\0';
                used = 0;
            }
            out.back() = static_cast<char>(out.back() | (value >> i & 1) << used);
        }
    };
    for (const char c : data) {
        put(0, 1);
        put(static_cast<unsigned char>(c), 8);
    }
    put(1, 1); // the end: the longest copy
    put(0, 7);
    put(255, 8);
    return out;
}

} // namespace vyr::test
