// What surfaces look like, in the order of Finish.
#pragma once

#include "sampledata/art/solid.h"

namespace sampledata {

struct FinishRow {
    const char* name; // as a material: those named HOUSE take the side's colour
    double red, green, blue;
    double gloss = 0;
    bool shines = false;
};
inline constexpr FinishRow kFinishes[] = {
    {"HOUSE", 1, 1, 1, 0.25},
    {"ARMOUR", 0.74, 0.63, 0.47, 0.10},
    {"PLASTER", 0.72, 0.62, 0.48},
    {"CONCRETE", 0.57, 0.54, 0.50},
    {"STEEL", 0.64, 0.67, 0.71, 0.40},
    {"IRON", 0.38, 0.37, 0.38, 0.20},
    {"RUBBER", 0.25, 0.23, 0.22},
    {"GLASS", 0.22, 0.40, 0.52, 0.90},
    {"COPPER", 0.70, 0.43, 0.26, 0.30},
    {"CLOTH", 0.58, 0.49, 0.34},
    {"SKIN", 0.88, 0.66, 0.48},
    {"SPICE", 0.90, 0.46, 0.14},
    {"WHITE", 0.95, 0.93, 0.88, 0.15},
    {"BLACK", 0.10, 0.09, 0.10},
    {"SAND", 0.78, 0.61, 0.39},
    {"HIDE", 0.66, 0.48, 0.33, 0.15},
    {"LAMP", 1.00, 0.92, 0.62, 0, true},
    {"LAMP_RED", 1.00, 0.30, 0.20, 0, true},
    {"LAMP_BLUE", 0.50, 0.78, 1.00, 0, true},
    {"LAMP_FLAME", 1.00, 0.62, 0.18, 0, true},
};

} // namespace sampledata
