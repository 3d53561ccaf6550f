// Buildings as solids.
#pragma once

#include "sampledata/art/solid.h"
#include "sampledata/roster.h"

namespace sampledata {

struct Structure {
    Solid ground; // what lies flat under it
    Solid body;
    Solid gun; // turns about the middle of its cell
    std::vector<Part> parts;
};
// `state`: a silo's filling, or the joints of a wall: 1 west, 2 north, 4 east, 8 south. `work`: the moment of
// its work, 0 to 1; 0 when it rests.
Structure structure(const BuildingRow& row, int state = 0, double work = 0);
// The same in pieces and without shading, for models.
Structure structureInParts(const BuildingRow& row, int state = 0, double work = 0);

// The state that a building's picture of this number shows.
int stateOfPicture(const BuildingRow& row, int picture);

// Poles and planks around what is being built, up to a height.
Solid scaffold(const BuildingRow& row, double height);

} // namespace sampledata
