/*
 * Looks up the dots of a letter in a table of octal numbers, where one octal digit is one row of
 * three dots: 075557 gives the rows 7, 5, 5, 5, 7.
 */
#include "sampledata/art/letters.h"

#include <array>

namespace sampledata {

namespace {

// 3 x 5 dots, the highest row first.
constexpr std::array<std::uint16_t, 36> kLetters{
    075557, 026227, 071747, 071717, 055711, 074717, 074757, 071111, 075757, 075717, 025755, 065656,
    034443, 065556, 074747, 074744, 034553, 055755, 072227, 011153, 055655, 044447, 057755, 065555,
    025552, 065644, 025563, 065655, 034216, 072222, 055557, 055552, 055775, 055255, 055222, 071247};

} // namespace

std::uint16_t letterDots(char letter) {
    if (letter >= '0' && letter <= '9') return kLetters[static_cast<std::size_t>(letter - '0')];
    // Capitals follow the ten digits, so 'A' is entry 10 and 'Z' entry 35.
    if (letter >= 'A' && letter <= 'Z') return kLetters[static_cast<std::size_t>(letter - 'A' + 10)];
    return 0;
}

} // namespace sampledata
