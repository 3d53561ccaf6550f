#pragma once

#include "sampledata/art/art.h"

namespace sampledata {

// An indexed block with the key's letters; its place is its middle.
Frame placeholder(std::string_view key, int width, int height, int number = 0);

} // namespace sampledata
