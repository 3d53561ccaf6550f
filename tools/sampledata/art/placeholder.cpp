// Stands in for pictures that nobody has drawn yet: a block in the side's colour with the key's letters.
#include "sampledata/art/placeholder.h"

#include <algorithm>
#include <array>

namespace sampledata {

namespace {

// 3 x 5 dots, the highest row first.
constexpr std::array<std::uint16_t, 36> kLetters{
    075557, 026227, 071747, 071717, 055711, 074717, 074757, 071111, 075757, 075717, 025755, 065656,
    034443, 065556, 074747, 074744, 034553, 055755, 072227, 011153, 055655, 044447, 057755, 065555,
    025552, 065644, 025563, 065655, 034216, 072222, 055557, 055552, 055775, 055255, 055222, 071247};

// Drops what lies outside the frame, so placeholder() may write past its edges when the key is too
// long or the block too small.
void dot(Frame& frame, int x, int y, std::uint8_t colour) {
    if (x >= 0 && y >= 0 && x < frame.width && y < frame.height)
        frame.indexed[static_cast<std::size_t>(y * frame.width + x)] = colour;
}

} // namespace

// Lower case letters, spaces and signs give 0, which placeholder() takes as nothing to draw.
std::uint16_t letterDots(char letter) {
    if (letter >= '0' && letter <= '9') return kLetters[static_cast<std::size_t>(letter - '0')];
    if (letter >= 'A' && letter <= 'Z') return kLetters[static_cast<std::size_t>(letter - 'A' + 10)];
    return 0;
}

Frame placeholder(std::string_view key, int width, int height, int number) {
    Frame frame{width, height, width / 2, height / 2, {}, {}};
    frame.indexed.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), 248);
    for (int x = 0; x < width; ++x) {
        dot(frame, x, 0, 255);
        dot(frame, x, height - 1, 242);
    }
    int x = 2, y = 2;
    for (const char letter : key) {
        const std::uint16_t dots = letterDots(letter);
        // Such characters take no room either, so the letters around them move together.
        if (dots == 0) continue;
        // Starts a new row when three more dots don't fit: at width 10 letters stand at 2 and 6,
        // and the third goes to the next row.
        if (x + 3 > width) {
            x = 2;
            y += 6;
        }
        // Bit 0 here is the highest of the 15, the upper left dot.
        for (int bit = 0; bit < 15; ++bit) {
            if (dots >> (14 - bit) & 1) dot(frame, x + bit % 3, y + bit / 3, 240);
        }
        x += 4;
    }
    // The mark walks through columns 1 to width - 2 and then starts again. max() avoids a division
    // by zero in very narrow blocks.
    dot(frame, 1 + number % std::max(width - 2, 1), height - 2, 255); // tells the steps apart
    return frame;
}

} // namespace sampledata
