// When a tick may run, what it does, and how far ahead orders are given.
#include "game/saves/world_state.h"
#include "game/world/world.h"
#include "net/session.h"

#include <algorithm>
#include <cmath>

namespace vyr::net {

using game::StampedOrder;
using game::World;

// Orders to a large group go in a few batches that fit into a packet each: some lines drop what is larger.
static constexpr std::size_t kBatchBytes = 900;

bool NetSession::authority() const {
    int first = 0;
    while (first < humans_ && !active(first)) ++first;
    return first == localPlayer;
}

bool NetSession::missing(int player, u32 tick) const {
    return player != localPlayer && activeAt(player, tick) && players[player].knownTick < tick;
}

void NetSession::collect(World& world) {
    currentTick = world.ticks;
    std::vector<StampedOrder> orders = stamper_.collect(world);
    if (state != Running || (paused && !start.ordersWhilePaused)) return;
    // A unit that still waits for an order gets its next one instead: whoever leads a large army with many
    // clicks would else wait for them all.
    const auto waiting = std::ssize(pendingOrders_);
    const auto forUnit = [](const StampedOrder& each) {
        const game::OrderRow& row = game::rowOf(each.order.type);
        return row.byUnit || row.showsOnMap;
    };
    const auto deploys = [](const StampedOrder& each) { return each.order.type == game::OrderType::Deploy; };
    for (StampedOrder& order : orders) {
        const auto older = std::ranges::find_last_if(
            pendingOrders_.begin(), pendingOrders_.begin() + waiting, [&](const StampedOrder& each) {
                return forUnit(each) && each.side == order.side && each.order.slot == order.order.slot;
            });
        if (forUnit(order) && !older.empty() && !deploys(order) && !deploys(older.front()))
            older.front().order = std::move(order.order);
        else
            pendingOrders_.push_back(std::move(order));
    }
}

bool NetSession::canTick(const World& world) const {
    if (state != Running || paused || savePending) return false;
    if (world.ticks == saveTick_) return false; // saved before it goes on
    for (int i = 0; i < humans_; ++i)
        if (missing(i, world.ticks + 1)) return false;
    return true;
}

// The local player's part in a tick to come. After the delay was lowered no batch is due for a while.
void NetSession::closeBatch(u32 tick) {
    if (lastBatchTick_ >= tick) return;
    while (++lastBatchTick_ < tick) local().batches[lastBatchTick_] = {};
    Batch& batch = local().batches[tick];
    std::vector<std::size_t> ends; // of the orders written one behind the other
    scratch_.buf.clear();
    for (StampedOrder& order : pendingOrders_) {
        order.tick = tick;
        writeStampedOrder(scratch_, order);
        ends.push_back(scratch_.buf.size());
    }
    const auto fitting = std::ranges::upper_bound(ends, kBatchBytes) - ends.begin();
    const auto taken = std::min(std::max<std::ptrdiff_t>(fitting, 1), std::ssize(pendingOrders_));
    const auto rest = pendingOrders_.begin() + taken;
    batch.orders.assign(std::make_move_iterator(pendingOrders_.begin()), std::make_move_iterator(rest));
    pendingOrders_.erase(pendingOrders_.begin(), rest);
    batch.controls = std::exchange(pendingControls_, {});
    local().knownTick = tick;
    dirty_ = true;
}

// Players command their own side. What a mission's computer players had pending at the start comes with the
// first batches, and is the same on all machines.
bool NetSession::mayOrder(int player, const StampedOrder& order) const {
    if (order.side == start.sideOf(player)) return true;
    if (order.tick != openingTick() + 1 || (start.humanMask() >> order.side & 1) != 0) return false;
    const auto own = local().batches.find(order.tick);
    return own != local().batches.end() &&
           std::ranges::contains(own->second.orders, order.order, &StampedOrder::order);
}

void NetSession::step(World& world) {
    collect(world);
    closeBatch(inputDelay + world.ticks + 1);
    const u32 tick = world.ticks + 1;
    tickOrders.clear();
    std::vector<std::pair<int, NetControl>> controls;
    for (int i = 0; i < std::ssize(players); ++i) {
        const auto batch = players[i].batches.find(tick);
        if (players[i].leftAt < tick || batch == players[i].batches.end()) continue;
        std::ranges::copy_if(batch->second.orders, std::back_inserter(tickOrders),
                             [&](const StampedOrder& order) { return mayOrder(i, order); });
        for (const NetControl& control : batch->second.controls) controls.emplace_back(i, control);
    }
    history.insert(history.end(), tickOrders.begin(), tickOrders.end());
    game::sortCanonical(tickOrders);

    for (const auto& [player, control] : controls)
        if (control.kind == NetControl::Surrender || control.kind == NetControl::Takeover)
            applyRecord(world, player, control);
    std::vector<game::Order> orders;
    for (const StampedOrder& order : tickOrders) orders.push_back(order.order);
    std::ranges::move(std::exchange(localOnlyOrders, {}), std::back_inserter(orders));
    game::runMpTick(world, {}, std::move(orders));

    currentTick = world.ticks;
    waiting_ = false;
    for (const auto& [player, control] : controls) applyControl(player, control);
    startSaves();
    resolveVote();
    checkTakeovers(world);
    prune();
    if (currentTick % std::max(start.syncInterval, 1u) == 0) recordHash(world);
}

void NetSession::applyRecord(World& world, int player, const NetControl& control) {
    const bool surrenders = control.kind == NetControl::Surrender;
    if (surrenders && control.value != start.sideOf(player)) return;
    if (!surrenders) { // only a side that nobody plays any more, and once
        for (int i = 0; i < humans_; ++i)
            if (start.sideOf(i) == control.value && players[i].leftAt > world.ticks) return;
        if (std::exchange(takenOver_[control.value], true)) return;
    }
    const game::MpRecord record{.tick = world.ticks + 1,
                                .player = static_cast<u8>(player),
                                .kind = control.kind,
                                .side = control.value};
    if (!applyMpRecord(world, record)) return;
    records.push_back(record);
    events.push_back({.kind = surrenders ? NetEvent::Surrendered : NetEvent::TakenOver,
                      .player = player,
                      .value = control.value,
                      .value2 = static_cast<int>(record.tick)});
}

// Batches that were executed here and are held by everybody are of no more use.
void NetSession::prune() {
    for (int i = 0; i < std::ssize(players); ++i) {
        u32 held = currentTick;
        for (const LinkState& link : links)
            if (active(link.player)) held = std::min(held, link.reported[i].knownTick);
        players[i].batches.erase(players[i].batches.begin(), players[i].batches.upper_bound(held));
    }
}

// The computer goes on for those who left, unless a partner still commands their side. Asked for until it has
// happened: whoever leads may leave too.
void NetSession::checkTakeovers(const World& world) {
    if (!start.takeover || state != Running) return;
    for (int i = 0; i < humans_; ++i) {
        const int side = start.sideOf(i);
        // The others do it for a leader who does not.
        if (!authority() && currentTick - std::min(players[i].leftAt, currentTick) < 5 * ticksPerSecond)
            continue;
        if (players[i].leftAt > currentTick || takenOver_[side] || !world.isHuman(side)) continue;
        bool partner = false;
        for (int j = 0; j < humans_; ++j) partner |= active(j) && start.sideOf(j) == side;
        if (!partner) queue(NetControl::Takeover, side);
    }
}

// --- Input delay and pace ----------------------------------------------------------------------------------

// Before the packets are read that came while this machine drew a picture.
void NetSession::noteSpareTicks(u64 passedMs) {
    constexpr double kGrows = 0.002; // ticks a millisecond
    const double grown = kGrows * static_cast<double>(std::min<u64>(passedMs, 1000));
    for (Player& player : players)
        player.spareTicks =
            std::min(player.spareTicks + grown, static_cast<double>(player.knownTick) - currentTick);
}

// Whom this machine reaches only by way of others is as far as two links. A player's program may answer late,
// or claim to; but no connection is slower than the orders that come over it.
std::pair<double, double> NetSession::worstLink(u64 now) const {
    double rtt = -1, deviation = 0;
    bool detour = false;
    for (const LinkState& link : links) {
        if (!active(link.player)) continue;
        if (now - link.stampAtMs > 1000 || link.holdMs > 1000) {
            detour = true;
            continue;
        }
        if (link.rtt < 0) continue;
        const double spare = players[link.player].spareTicks;
        const double trip =
            spare < 1 ? 60'000 : std::max(inputDelay + 1 - spare, 0.0) * 1000 / ticksPerSecond;
        const double counted = std::min(link.rtt, 2 * trip);
        rtt = std::max(rtt, counted);
        deviation = std::max(deviation, std::min(link.rttDev, (trip - counted / 2) / 2));
    }
    return {detour ? 2 * rtt : rtt, deviation};
}

// The delay covers the worst round trip: raised when that is wanted twice in a row or the game stands still,
// lowered in steps when it is too long for two seconds.
void NetSession::evaluateDelay(u64 now) {
    if (!start.autoDelay || state != Running || paused || delayChangePending_ || !authority() ||
        now - lastDelayCheckMs_ < 500)
        return;
    lastDelayCheckMs_ = now;
    if (currentTick < firstTick() + 3 * ticksPerSecond) return;
    auto [rtt, deviation] = worstLink(now);
    // A connection between two others is as slow as both of them say.
    std::pair<int, int> rtts{-1, -1}, deviations{-1, -1}; // the two longest
    const auto add = [](std::pair<int, int>& most, int value) {
        most = {std::max(most.first, value), std::max(std::min(most.first, value), most.second)};
    };
    for (const LinkState& link : links) {
        if (!active(link.player) || link.peerRtt < 0) continue;
        add(rtts, link.peerRtt);
        add(deviations, link.peerRttDev);
    }
    rtt = std::max(rtt, static_cast<double>(rtts.second));
    deviation = std::max(deviation, static_cast<double>(deviations.second));
    if (rtt < 0) return;
    const double ticks = std::ceil((0.5 * rtt + 2 * deviation + 25) * ticksPerSecond / 1000) + 1;
    const auto target = static_cast<u32>(std::clamp<double>(ticks, kShortestAutoDelay, kLongestAutoDelay));

    u32 wanted = inputDelay;
    if (target > inputDelay) {
        lowerSinceMs_ = 0;
        if (raiseArmed_ || (waiting_ && now - waitSinceMs_ >= 251)) wanted = target;
        raiseArmed_ = wanted == inputDelay;
    } else {
        raiseArmed_ = false;
        if (target + 2 > inputDelay) {
            lowerSinceMs_ = 0;
        } else if (lowerSinceMs_ == 0) {
            lowerSinceMs_ = now;
        } else if (now - lowerSinceMs_ >= 2000) {
            lowerSinceMs_ = 0;
            wanted = inputDelay - (inputDelay - target) / 2;
        }
    }
    if (wanted == inputDelay) return;
    queue(NetControl::InputDelay, static_cast<int>(wanted));
    delayChangePending_ = true;
}

double NetSession::paceFactor(u64 now) {
    if (state != Running || paused) return pace_ = 1;
    const double rate = ticksPerSecond / 1000.0;
    double slowest = 1e18;
    for (const LinkState& link : links) {
        if (!active(link.player) || link.peerTickAtMs == 0) continue;
        const double since = static_cast<double>(now - link.peerTickAtMs) + 0.5 * std::max(link.rtt, 0.0);
        // Whoever gave orders for a tick was not further from it than the delay.
        const double least = static_cast<double>(players[link.player].knownTick) - inputDelay;
        slowest = std::min(slowest, std::max(link.peerTick + rate * since, least));
    }
    if (slowest > 1e17) return 1;
    const double ahead = currentTick - slowest;
    double target = 1;
    if (ahead > 1) target = std::max(0.85, 1 - 0.04 * (ahead - 1));
    if (ahead < -2) target = std::min(1.05, 1 + 0.02 * (-2 - ahead));

    // Whoever runs out of the others' orders slows down before the game has to stop.
    double margin = 2;
    for (int i = 0; i < humans_; ++i)
        if (i != localPlayer && players[i].leftAt > currentTick)
            margin = std::min(margin, static_cast<double>(players[i].knownTick) - currentTick);
    if (margin < 2) target = std::min(target, 0.6 + 0.2 * std::max(margin, 0.0));
    return pace_ += (target < pace_ ? 0.25 : 0.08) * (target - pace_);
}

std::vector<int> NetSession::waitingPlayers() const {
    std::vector<int> awaited;
    if (!waiting_ || state != Running) return awaited;
    for (int i = 0; i < humans_; ++i)
        if (missing(i, currentTick + 1)) awaited.push_back(i);
    return awaited;
}

std::string NetSession::waitingFor(u64 now) const {
    std::string names;
    if (waitedMs(now) < waitNoticeMs) return names;
    for (const int player : waitingPlayers()) names += (names.empty() ? "" : ", ") + playerName(player);
    return names;
}

} // namespace vyr::net
