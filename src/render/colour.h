// Colours and pixels of everything that is drawn: one 32-bit word with red in the lowest byte, then green,
// blue, and alpha in the highest, which is SDL_PIXELFORMAT_ABGR8888 (in memory the bytes R, G, B, A).
#pragma once

#include <SDL3/SDL_pixels.h>

#include <cstdint>
#include <span>

namespace vyr::render {

using Colour = std::uint32_t;

constexpr Colour rgba(int red, int green, int blue, int alpha = 255) {
    return static_cast<Colour>(red) | static_cast<Colour>(green) << 8 | static_cast<Colour>(blue) << 16 |
           static_cast<Colour>(alpha) << 24;
}

constexpr Colour fromRgb(std::uint32_t rgb) { // 0xRRGGBB
    return rgba(static_cast<int>(rgb >> 16 & 255), static_cast<int>(rgb >> 8 & 255),
                static_cast<int>(rgb & 255));
}

constexpr std::uint8_t redOf(Colour colour) {
    return static_cast<std::uint8_t>(colour);
}
constexpr std::uint8_t greenOf(Colour colour) {
    return static_cast<std::uint8_t>(colour >> 8);
}
constexpr std::uint8_t blueOf(Colour colour) {
    return static_cast<std::uint8_t>(colour >> 16);
}
constexpr std::uint8_t alphaOf(Colour colour) {
    return static_cast<std::uint8_t>(colour >> 24);
}

constexpr Colour withAlpha(Colour colour, int alpha) {
    return (colour & 0x00ffffffu) | static_cast<Colour>(alpha) << 24;
}

// Of opaque pixels; black when there are none.
constexpr Colour meanColour(std::span<const Colour> pixels) {
    if (pixels.empty()) return rgba(0, 0, 0);
    std::uint64_t red = 0, green = 0, blue = 0;
    for (const Colour pixel : pixels) {
        red += redOf(pixel);
        green += greenOf(pixel);
        blue += blueOf(pixel);
    }
    const auto mean = [&](std::uint64_t sum) { return static_cast<int>(sum / pixels.size()); };
    return rgba(mean(red), mean(green), mean(blue));
}

// For vertices.
constexpr SDL_FColor floatColour(Colour colour) {
    return {static_cast<float>(redOf(colour)) / 255.0f, static_cast<float>(greenOf(colour)) / 255.0f,
            static_cast<float>(blueOf(colour)) / 255.0f, static_cast<float>(alphaOf(colour)) / 255.0f};
}

} // namespace vyr::render
