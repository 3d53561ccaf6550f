// What a map's file has put into a cell beside its ground: numbers of the tile data, a few of which have a
// meaning of their own, and above them whole objects packed into their bits.
#pragma once

namespace vyr::game::mapcode {

inline constexpr int ThinSpice = 1;
inline constexpr int ThickSpice = 2;
inline constexpr int StartPosition = 23;
inline constexpr int FirstBloom = 41, LastBloom = 45;
inline constexpr int FirstConcrete = 60, LastConcrete = 62; // slabs of three sizes
inline constexpr int PackedBuilding = 0x2000;               // up to PackedUnit
inline constexpr int PackedUnit = 0x4000;                   // up to PackedCrate
inline constexpr int PackedCrate = 0x8000;                  // and other markers

constexpr int buildingSide(int packed) {
    return packed >> 7 & 7;
}
constexpr int buildingType(int packed) {
    return packed & 0x7f;
}
constexpr int unitSide(int packed) {
    return packed >> 6 & 7;
}
constexpr int unitType(int packed) {
    return packed & 0x3f;
}

// Flags of an entry in the tile data. Neither: it is a unit.
inline constexpr int MarkerFlags = 0x7f;
inline constexpr int BuildingFlag = 0x80;

} // namespace vyr::game::mapcode
