// Vehicles and aircraft as solids.
#pragma once

#include "sampledata/art/solid.h"

#include <string_view>

namespace sampledata {

struct Machine {
    Solid body, turret; // the turret turns about the origin
    std::vector<Part> parts;
    bool flies = false;
};
// By the unit's art or group. `wings`: how far they are raised, -1 to 1.
Machine machine(std::string_view key, double wings = 0);
// The same in pieces and without shading, for models.
Machine machineInParts(std::string_view key);

// The giant worm's mouth as it comes out of the sand, closes and sinks back: `time` from 0 to 1.
Solid worm(double time);

} // namespace sampledata
