// What was bought at the starport and is on its way. Behind the list of its units a delivery keeps what each
// of them cost, so that the loss of the starport returns to the credit what has not been set down.
#pragma once

#include "game/world/economy.h"

#include <cstring>

namespace vyr::game {

// Delivery::value of a purchase; missions and cheats send ships too.
inline constexpr i32 kPurchase = 256;
inline constexpr std::size_t kMostPicked = 6;

inline void setPurchasePrice(Delivery& delivery, std::size_t unit, i32 price) {
    if (unit < kMostPicked) std::memcpy(&delivery.types[16 + 4 * unit], &price, sizeof price);
}
inline i32 purchasePrice(const Delivery& delivery, std::size_t unit) {
    i32 price = 0;
    if (unit < kMostPicked) std::memcpy(&price, &delivery.types[16 + 4 * unit], sizeof price);
    return price;
}

} // namespace vyr::game
