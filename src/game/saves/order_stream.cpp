/*
 * Stamps the orders given in one world, carries them as bytes and hands them out at their tick in
 * a sequence that does not depend on arrival. OrderStamper empties the world's pending list,
 * encodeOrders and decodeOrders do the transport, OrderStream files by tick, and stepWithStream
 * passes the next tick's orders to runMpTick. An order has to be in the stream before its tick is
 * stepped, for later steps ask only for their own.
 */
#include "game/saves/order_stream.h"

#include "game/saves/archives.h"
#include "game/saves/mp_world.h"
#include "game/saves/world_state.h"
#include "game/world/world.h"

#include <algorithm>
#include <tuple>

namespace vyr::game {
namespace {

constexpr u32 kMagic = 0x5244524f; // "ORDR"
constexpr u32 kMostOrders = 65536;

} // namespace

void writeOrder(SaveWriter& out, const Order& order) {
    OutAr{out}(order);
}

Order readOrder(SaveReader& in) {
    Order order;
    // An order carries no version of its own, so it is read with the layout of the current one.
    InAr{in, kSaveVersion}(order);
    return order;
}

void writeStampedOrder(SaveWriter& out, const StampedOrder& order) {
    OutAr{out}(order.tick, order.side, order.player, order.sequence, order.order);
}

StampedOrder readStampedOrder(SaveReader& in, const char* badSide) {
    StampedOrder order;
    InAr{in, kSaveVersion}(order.tick, order.side, order.player, order.sequence, order.order);
    // The side is stored twice. An order of side 3 stamped with side 2 is refused, or it would be
    // sorted as one side's and executed as another's.
    if (order.side >= kSides || order.side != order.order.side) throw SaveError(badSide);
    return order;
}

bool canonicalBefore(const StampedOrder& a, const StampedOrder& b) {
    // Within tick 50, number 9 of side 1 goes before number 3 of side 2: the sequence counts only
    // between orders of the same side and player.
    return std::tie(a.tick, a.side, a.player, a.sequence) < std::tie(b.tick, b.side, b.player, b.sequence);
}

void sortCanonical(std::vector<StampedOrder>& orders) {
    // Equal stamps keep the order they arrived in, so peers agree only as long as stamps differ.
    std::ranges::stable_sort(orders, canonicalBefore);
}

std::vector<u8> encodeOrders(std::span<const StampedOrder> orders) {
    SaveWriter out;
    out.u32(kMagic);
    out.u32(static_cast<u32>(orders.size()));
    for (const StampedOrder& order : orders) writeStampedOrder(out, order);
    return std::move(out.buf);
}

std::vector<StampedOrder> decodeOrders(std::span<const u8> bytes) {
    SaveReader in(bytes);
    if (in.u32() != kMagic) throw SaveError("orders: bad magic");
    const u32 count = in.u32();
    if (count > kMostOrders) throw SaveError("orders: bad count");
    std::vector<StampedOrder> orders;
    for (u32 i = 0; i < count; ++i) orders.push_back(readStampedOrder(in, "orders: bad side"));
    if (in.left() > 0) throw SaveError("orders: trailing data");
    return orders;
}

void OrderStream::add(StampedOrder order) {
    std::vector<StampedOrder>& orders = ticks[order.tick];
    orders.push_back(std::move(order));
    sortCanonical(orders);
}

void OrderStream::add(std::span<const StampedOrder> orders) {
    for (const StampedOrder& order : orders) ticks[order.tick].push_back(order);
    // Goes over every tick held, not just those added to; a list already sorted stays as it is.
    for (auto& [tick, ofTick] : ticks) sortCanonical(ofTick);
}

std::vector<Order> OrderStream::ordersFor(u32 tick) const {
    std::vector<Order> orders;
    if (const auto found = ticks.find(tick); found != ticks.end()) {
        for (const StampedOrder& order : found->second) orders.push_back(order.order);
    }
    return orders;
}

std::size_t OrderStream::size() const {
    std::size_t count = 0;
    for (const auto& [tick, orders] : ticks) count += orders.size();
    return count;
}

std::vector<StampedOrder> OrderStream::all() const {
    std::vector<StampedOrder> all;
    for (const auto& [tick, orders] : ticks) all.insert(all.end(), orders.begin(), orders.end());
    return all;
}

void OrderStream::dropBefore(u32 tick) {
    // The given tick itself stays: with 10, 11 and 12 held, dropBefore(11) erases 10 alone.
    ticks.erase(ticks.begin(), ticks.lower_bound(tick));
}

std::vector<StampedOrder> OrderStamper::collect(World& world) {
    std::vector<StampedOrder> stamped;
    // The world's list is left empty, so its own orders come back to it through a stream, like
    // everybody else's.
    for (Order& order : std::exchange(world.pending, {})) {
        // At tick 100 with a delay of 6 the stamp is 107: the steps to 101 through 106 run first.
        // A delay of 0 means the very next step.
        stamped.push_back({.tick = world.ticks + static_cast<u32>(inputDelay) + 1,
                           .side = static_cast<u8>(order.side & 7),
                           .player = player,
                           .sequence = nextSequence++,
                           .order = std::move(order)});
    }
    return stamped;
}

void stepWithStream(World& world, const OrderStream& stream) {
    runMpTick(world, {}, stream.ordersFor(world.ticks + 1));
}

} // namespace vyr::game
