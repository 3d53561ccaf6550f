// Tells a delivery that was paid for at the starport from the ships that missions and cheats send.
#pragma once

#include "game/world/types.h"

namespace vyr::game {

inline constexpr i32 kPurchase = 256; // Delivery::value

} // namespace vyr::game
