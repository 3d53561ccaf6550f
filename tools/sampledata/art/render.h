// Draws solids as the battlefield shows them: from the south and above, with the sun in the upper left.
#pragma once

#include "sampledata/art/art.h"
#include "sampledata/art/solid.h"

namespace sampledata {

struct View {
    double facing = 0; // in 32 steps, clockwise from north
    double zoom = 1;
    double flatness = 1, tallness = 0.7; // how much of a distance to the north and of a height shows
    bool shadow = true;                  // on the ground
    double cutAbove = 1e9;               // leaves out what is higher
    double damage = 0;                   // 0 to 1
};

// The frame's place is where the origin lies.
Frame render(const Solid& solid, const View& view);

// The sprites' palette's nearest colour; those of the sides are left out.
std::uint8_t nearestIndex(double red, double green, double blue);

} // namespace sampledata
