// Landscapes with the game's own vehicles, for the menus.
#pragma once

#include "sampledata/art/canvas.h"

namespace sampledata {

// Draws an indexed picture with its place at (x, y), in a side's colours; the shadow darkens what is there.
void paste(ColourCanvas& canvas, const Frame& picture, int x, int y, int side);

enum class Scene { Evening, Morning, Storm, Night };
// Dunes under a wide sky; `side` is whose vehicles cross them.
void paintDesert(ColourCanvas& canvas, Scene scene, int side);
// The land from high above, with mountains, plains and dunes.
void paintRelief(ColourCanvas& canvas);

} // namespace sampledata
