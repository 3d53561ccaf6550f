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

} // namespace vyr::game::mapcode
