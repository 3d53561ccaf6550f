#pragma once

#include "sampledata/art/canvas.h"

#include <string_view>

namespace sampledata {

int lettersIn(std::string_view words);
// Words in UTF-8 about `centreX`, `size` pixels high; returns their width.
int write(ColourCanvas& canvas, std::string_view words, double centreX, int top, double size,
          std::uint16_t colour);

} // namespace sampledata
