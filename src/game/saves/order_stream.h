// Orders with the tick at which every peer executes them. All peers execute the orders of a tick in one
// order, whatever order they arrived in.
#pragma once

#include "game/saves/serializer.h"
#include "game/world/orders.h"

#include <map>
#include <span>
#include <vector>

namespace vyr::game {

class World;

struct StampedOrder {
    u32 tick = 0; // executed in the step that makes the world's tick this one
    u8 side = 0;
    u8 player = 0;
    u32 sequence = 0; // counts the player's orders
    Order order;

    bool operator==(const StampedOrder&) const = default;
};

void writeOrder(SaveWriter& out, const Order& order);
Order readOrder(SaveReader& in);
void writeStampedOrder(SaveWriter& out, const StampedOrder& order);
// The text is thrown when the side is none, or not that of the order itself.
StampedOrder readStampedOrder(SaveReader& in, const char* badSide);

bool canonicalBefore(const StampedOrder& a, const StampedOrder& b);
void sortCanonical(std::vector<StampedOrder>& orders);

std::vector<u8> encodeOrders(std::span<const StampedOrder> orders);
std::vector<StampedOrder> decodeOrders(std::span<const u8> bytes); // throws SaveError

class OrderStream {
public:
    void add(StampedOrder order);
    void add(std::span<const StampedOrder> orders);
    std::vector<Order> ordersFor(u32 tick) const;
    std::size_t size() const;
    std::vector<StampedOrder> all() const;
    void dropBefore(u32 tick);

private:
    std::map<u32, std::vector<StampedOrder>> ticks;
};

struct OrderStamper {
    i32 inputDelay = 0; // ticks
    u8 player = 0;
    u32 nextSequence = 0;

    // Takes the world's pending orders.
    std::vector<StampedOrder> collect(World& world);
};

void stepWithStream(World& world, const OrderStream& stream);

} // namespace vyr::game
