// The palace's great missile. The simulation, and the flat view with it, moves it north over the map as it
// climbs and south as it comes down. Where there are real heights, it climbs steeply from its launch line and
// dives onto that of its target.
#pragma once

#include <optional>

namespace vyr::game {
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {

struct MissileFlight {
    float y = 0;     // over the map, world pixels
    float above = 0; // its own height
    bool climbs = true;
};
// Nothing for all other units.
std::optional<MissileFlight> missileFlight(const game::World& world, const game::Unit& unit);
// Moves a point of the trail of one of the side's missiles the same way.
void followMissile(const game::World& world, int side, float x, float& y, float& z);

} // namespace vyr::render
