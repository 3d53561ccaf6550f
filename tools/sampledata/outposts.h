// What a battlefield holds when it is played as a mission. A skirmish brings its own units.
#pragma once

#include "sampledata/terrain.h"

#include <span>
#include <utility>

namespace sampledata {

// A small base for each of the first two sides, around these cells.
void placeOutposts(Terrain& terrain, std::span<const std::pair<double, double>> places);

} // namespace sampledata
