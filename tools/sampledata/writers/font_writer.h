// Fonts, and tile sets in 256 colours with their palette beside them.
#pragma once

#include "sampledata/art/art.h"

#include <filesystem>
#include <span>
#include <string_view>

namespace sampledata {

// FONT.FNT, FONTCOL.FNT with its colours, and the table from text bytes to characters, for texts in a code
// page.
void writeFonts(const std::filesystem::path& data, int codepage);

// Finds 255 colours that serve all tiles; the palette goes to bin/PALETTE.BIN.
void writeIndexedTiles(const std::filesystem::path& data, std::string_view name,
                       std::span<const Frame> tiles);

} // namespace sampledata
