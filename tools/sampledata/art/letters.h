#pragma once

#include <cstdint>

namespace sampledata {

// A digit or capital letter as 3 x 5 dots, the highest row in the highest bits; 0 for others.
std::uint16_t letterDots(char letter);

} // namespace sampledata
