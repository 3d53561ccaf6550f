#pragma once

#include "sampledata/art/art.h"

namespace sampledata {

// An indexed block with the key's letters; its place is its middle.
Frame placeholder(std::string_view key, int width, int height, int number = 0);

// A digit or capital letter as 3 x 5 dots, the highest row in the highest bits; 0 for others.
std::uint16_t letterDots(char letter);

} // namespace sampledata
