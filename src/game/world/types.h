// The simulation's plain number types and the few conversions that every file of it shares.
#pragma once

#include <cfloat>
#include <cstdint>

// Every player's machine must round alike.
static_assert(FLT_EVAL_METHOD == 0, "the simulation needs a processor mode without excess precision");
#ifdef __FAST_MATH__
#error "the simulation must be compiled without fast-math"
#endif

namespace vyr::game {

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;

inline constexpr int kSides = 8;
inline constexpr int kUnitTypes = 60;
inline constexpr int kBuildingTypes = 100;
// "No object" wherever a slot is named.
inline constexpr int kNoSlot = 0xffff;

// Positions are 16.16 fixed-point pixels, 32 pixels to a cell.
constexpr int cellOf(i32 position) {
    return position >> 21;
}
constexpr int pixelOf(i32 position) {
    return position >> 16;
}
constexpr i32 fromPixel(int pixel) {
    return static_cast<i32>(static_cast<u32>(pixel) << 16);
}
constexpr i32 cellCentre(int cell) {
    return static_cast<i32>((static_cast<u32>(cell) << 21) | 0x100000u);
}

// The one way from floating point to an integer: through 64 bits, the low 32 kept, and 0 for what
// no 64-bit integer holds (not a number included), so that every machine gets the same answer.
constexpr i32 toInt(double value) {
    if (!(value > -9.2e18 && value < 9.2e18)) return 0;
    return static_cast<i32>(static_cast<i64>(value));
}

} // namespace vyr::game
