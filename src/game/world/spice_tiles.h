// The tiles of spice on the ground, shared by the world and the map previews.
#pragma once

#include "game/world/types.h"

namespace vyr::game {

// Thick spice follows a fixed 8 x 8 pattern.
u16 thickSpiceTile(int x, int y);
// Thin spice by which neighbours hold spice too: bit 0 up-left, then row by row to bit 7 down-right.
u16 thinSpiceTile(u8 neighbours);

} // namespace vyr::game
