// Keys of the sprite cache: ordered by frame, then house (-1 first), then grey.
#pragma once

#include <cstdint>

namespace vyr::render {

constexpr std::int64_t spriteKey(std::int32_t frame, std::int32_t house, bool grey) {
    return std::int64_t{frame} << 8 | (house + 1) << 1 | (grey ? 1 : 0);
}

} // namespace vyr::render
