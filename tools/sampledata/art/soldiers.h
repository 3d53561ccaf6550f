// People on foot as solids.
#pragma once

#include "sampledata/art/solid.h"

#include <string_view>

namespace sampledata {

// The steps are those of the roster; for those that do not turn, `column` tells which of them it is.
Solid soldier(std::string_view key, int step, int column = 0);

} // namespace sampledata
