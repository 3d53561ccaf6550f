// Which pointer tells the player what a click would do. The answers mirror the orders that the click gives.
#pragma once

#include "render/battlefield/cursors.h"

#include <cstdint>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

// What the next click on the battlefield is for; the values are those of the command line.
enum class PointerMode : std::uint8_t {
    None = 0,
    Placement = 1,
    Repair = 2,
    Sell = 3,
    AirStrike = 4,
    Weapon = 5
};

struct CursorQuery {
    int side = 0;
    PointerMode mode = PointerMode::None;
    bool modern = false;  // the controls
    bool overMap = false; // the battlefield, and no panel over it
    int worldX = 0, worldY = 0;
    bool onRadar = false;
    bool shroud = false; // what is unexplored is hidden
    bool ctrl = false, shift = false, alt = false;
    bool attackMove = false;
};

Cursor pickCursor(const game::World& world, const CursorQuery& query);
// Lays the arrow of a scrolling view over it. Directions are -1, 0 or 1; blocked: the view is at its limit.
Cursor scrollCursor(Cursor cursor, int dx, int dy, bool blockedX, bool blockedY);

} // namespace vyr::render
