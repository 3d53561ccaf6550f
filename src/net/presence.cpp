// Who is still in the game: silent links, players who left or are said to have left, worlds that differ. A
// player's program may say anything, so what it says of others counts only as far as it can harm nobody but
// him.
#include "net/session.h"

#include <algorithm>
#include <limits>
#include <ranges>
#include <utility>

namespace vyr::net {

namespace {

constexpr u64 kDirectMs = 150;       // after which a player's orders and lines may come by way of others
constexpr u64 kQuietMs = 2000;       // after which anybody may say that a player has left
constexpr u64 kPresentMs = 1000;     // within which a player is heard who is there
constexpr u64 kStopMs = 300;         // of a game that waits longer than for a lost packet
constexpr u64 kAdaptedStopMs = 100;  // the same where the delay covers the connections
constexpr double kSlowest = 1 / 6.0; // share of its speed; below it every wait counts as a stop
constexpr double kCrawlMs = 500;
constexpr double kHoldsUp = 2 / 3.0;  // share of the longest stall
constexpr u64 kSetRightMs = 2500;     // for orders that differ between the players
constexpr double kSpareGrows = 0.002; // ticks a millisecond
constexpr u32 kFurthestAhead = 61;    // ticks beyond the newest batch of this machine: the longest delay

} // namespace

const NetSession::LinkState* NetSession::linkTo(int player) const {
    const auto link = std::ranges::find(links, player, &LinkState::player);
    return link == links.end() ? nullptr : &*link;
}

// Nobody runs past a tick for which this player's batch is missing.
u32 NetSession::furthestTick() const {
    return lastBatchTick_ + kFurthestAhead;
}

void NetSession::markLeft(int player, u32 tick, NetEvent::Kind kind, const std::string& text) {
    u32& leftAt = players[player].leftAt;
    if (tick >= leftAt) return;
    const bool first = leftAt == kNever;
    leftAt = tick;
    correct(tick);
    dirty_ = true;
    if (first) events.push_back({.kind = kind, .player = player, .text = text});
}

u32 NetSession::dropTick(int player) const {
    u32 tick = players[player].knownTick;
    for (const LinkState& link : links)
        if (link.player != player && active(link.player))
            tick = std::max(tick, link.reported[player].knownTick);
    return tick;
}

// --- Silence -----------------------------------------------------------------------------------------------

// The game has waited for the player for too long, and he is silent or talks about other things. Whose orders
// come by way of others is never waited for that long, nor is anybody during a pause. Many stops count like a
// long one.
bool NetSession::lost(const LinkState& link, u64 now) const {
    const u64 limit = longestSilenceMs(link), awaited = now - players[link.player].onTimeMs;
    return players[link.player].stalledMs >= mostStalledMs(link.player) ||
           (awaited >= limit && (now - link.lastHeardMs >= limit || awaited >= 2 * limit));
}

// In all, of one player. Where others wait too, one of them may not hold up the game again and again; of two
// nobody gains from being alone, and both may have slow machines. The same holds when all others are slow.
double NetSession::mostStalledMs(int player) const {
    const auto waits = [&](int i) {
        return i != player && active(i) && players[i].stalledMs < linkTimeoutMs * kHoldsUp;
    };
    return std::ranges::count_if(std::views::iota(0, humans_), waits) > 1
               ? linkTimeoutMs
               : std::numeric_limits<double>::infinity();
}

u64 NetSession::longestSilenceMs(const LinkState& link) const {
    return link.heard ? linkTimeoutMs : firstContactTimeoutMs;
}

// From the player, or of him by way of others.
u64 NetSession::lastHeardMs(int player) const {
    const LinkState* direct = linkTo(player);
    u64 heard = std::max(players[player].newsMs, direct ? direct->lastHeardMs : 0);
    for (const LinkState& link : links)
        if (const auto handed = link.handedOn.find(player); handed != link.handedOn.end())
            heard = std::max(heard, handed->second.atMs);
    return heard;
}

// Who has fallen silent leads no more, even if the game waits for somebody else: nobody would say that that
// one is gone.
int NetSession::leader(u64 now) const {
    for (int i = 0; i < humans_; ++i) {
        if (!active(i)) continue;
        const LinkState* link = linkTo(i);
        if (i == localPlayer || (link && !lost(*link, now) && now - lastHeardMs(i) < longestSilenceMs(*link)))
            return i;
    }
    return localPlayer;
}

// Before the packets are read that came while this machine drew a picture or was away itself: their senders
// are not late.
void NetSession::noteWhoWasOnTime(u64 now) {
    const u64 since = now - notedMs_, passed = std::min(since, kPresentMs);
    if (since > kPresentMs) backMs_ = now;
    for (int i = 0; i < std::ssize(players); ++i) {
        Player& player = players[i];
        player.spareTicks = std::min(player.spareTicks + kSpareGrows * static_cast<double>(passed),
                                     static_cast<double>(player.knownTick) - currentTick);
        if (paused || savePending || !missing(i, currentTick + 1)) player.onTimeMs = now;
    }
}

void NetSession::noteWhoIsOnTime(u64 now) {
    const u64 passed = std::min(now - std::exchange(notedMs_, now), kPresentMs);
    const u32 ticks = currentTick - std::min(std::exchange(notedTick_, currentTick), currentTick);
    if (!paused && !savePending)
        crawledMs_ =
            std::clamp(crawledMs_ + kSlowest * static_cast<double>(passed) - 1000.0 * ticks / ticksPerSecond,
                       0.0, 2 * kCrawlMs);
    const u64 stop = crawledMs_ > kCrawlMs                               ? 0
                     : start.autoDelay && inputDelay < kLongestAutoDelay ? kAdaptedStopMs
                                                                         : kStopMs;
    constexpr double kFades = 1 / 20.0;
    for (int i = 0; i < std::ssize(players); ++i) {
        Player& player = players[i];
        if (paused || savePending || !missing(i, currentTick + 1)) {
            player.onTimeMs = now;
            if (active(i))
                player.stalledMs -= std::min(player.stalledMs, kFades * static_cast<double>(passed));
        } else if (const LinkState* link = linkTo(i);
                   now - player.onTimeMs > stop && (!link || link->heard)) {
            // The whole stop, but not while he loads the game, and not what the game makes up for.
            const u64 stood = now - passed - player.onTimeMs <= stop ? now - player.onTimeMs : passed;
            player.stalledMs += std::max(0.0, static_cast<double>(stood) - 1000.0 * ticks / ticksPerSecond);
        }
    }
}

// The leader marks the lost ones as gone, for all.
void NetSession::checkSilence(u64 now) {
    noteWhoIsOnTime(now);
    std::vector<int> gone;
    bool heard = false;
    for (const LinkState& link : links) {
        if (lost(link, now))
            gone.push_back(link.player);
        else
            heard |= active(link.player);
    }
    if (state == Running) forgetMissingBatches(now);
    if (gone.empty() || state != Running) return;
    if (!heard && !host && !alone()) return end("the connection to the other players was lost");
    if (leader(now) != localPlayer) return;
    for (const int player : gone) markLeft(player, dropTick(player), NetEvent::Dropped, "connection lost");
}

// The last orders of one who is gone, which somebody said to hold, would have come by now.
void NetSession::forgetMissingBatches(u64 now) {
    for (int i = 0; i < humans_; ++i)
        if (!active(i) && now - players[i].onTimeMs > kQuietMs)
            markLeft(i, players[i].knownTick, NetEvent::Left, "");
}

// --- What one player says of another -----------------------------------------------------------------------

// Null when anybody's word counts, or the source is silent.
const NetSession::LinkState* NetSession::sourceOf(int player, u64 now) const {
    const int source = players[player].source;
    const LinkState* link = source < 0 ? nullptr : linkTo(source);
    return link && active(source) && now - link->lastHeardMs <= kQuietMs ? link : nullptr;
}

// May the peer hand on the player's orders and lines?
bool NetSession::speaksFor(const LinkState& link, int player, u64 now) const {
    if (player == localPlayer) return false;
    const LinkState* direct = linkTo(player);
    if (const LinkState* only = sourceOf(player, now)) return &link == only;
    return link.player == player || !direct || now - direct->lastHeardMs > kDirectMs ||
           now - players[player].onTimeMs > kPresentMs ||
           // Heard, but not with his orders: those that he sends to others only.
           (now - direct->orderedMs > kDirectMs && missing(player, currentTick + inputDelay / 2));
}

// Null when the leader is not heard, or is the local player: then others hand on what he says.
static const NetSession::LinkState* ifHeard(const NetSession::LinkState* leader, u64 now) {
    return leader && now - leader->lastHeardMs <= kQuietMs ? leader : nullptr;
}

// Has the game stood still for the player so long that this machine would soon say itself that he is gone?
bool NetSession::holdsUp(int player) const {
    return players[player].stalledMs >= mostStalledMs(player) * kHoldsUp;
}

// The game does not wait for him, and he or his orders are heard.
bool NetSession::present(int player, u64 now) const {
    if (holdsUp(player)) return false;
    return now - players[player].onTimeMs < kPresentMs && now - lastHeardMs(player) < kPresentMs;
}

bool NetSession::believes(const LinkState& link, int gone, u32 leftAt, u64 now) const {
    if (leftAt > furthestTick()) return false;
    const Player& player = players[gone];
    if (const LinkState* only = sourceOf(gone, now)) return &link == only;
    if (link.player == gone) return active(gone) && leftAt >= player.knownTick;
    if (!active(link.player) || present(gone, now)) return false;
    const LinkState* first = ifHeard(linkTo(leader(now)), now);
    if (first == &link || (!first && leader(now) != localPlayer)) return true;
    const LinkState* direct = linkTo(gone);
    return active(gone) && now - player.newsMs > kQuietMs &&
           (!direct || now - direct->lastHeardMs > kQuietMs);
}

// Has the game gone on without the local player? All say so then. Whoever says it of one who was on time does
// not want to play on himself.
void NetSession::checkDropped(u64 now) {
    int heard = 0, agree = 0, late = 0;
    for (const LinkState& link : links) {
        if (!active(link.player) || now - link.lastHeardMs > kQuietMs) continue;
        ++heard;
        agree += link.reported[localPlayer].leftAt != kNever;
        late += link.threwOut;
    }
    if (heard == 0 || agree < heard) return;
    if (late > 0) return end("you were dropped from the game");
    for (const LinkState& link : links)
        if (active(link.player)) markLeft(link.player, dropTick(link.player), NetEvent::Left, "");
}

// A world that differs from those of most players is its owner's trouble alone. Without a majority nobody
// knows who is right, and the game stops.
void NetSession::checkDifference(u64 now) {
    if (correctedAfter_ != kNever) return; // the next tick sets it right
    u32 tick = kNever;
    const std::string* detail = nullptr;
    for (const LinkState& link : links) {
        if (!active(link.player) || link.oddTick == 0 || link.oddTick >= tick) continue;
        tick = link.oddTick;
        detail = &link.oddDetail;
    }
    if (!detail) {
        oddSinceMs_ = 0;
        return;
    }
    int all = 1, same = 1, open = 0;
    bool reported = false, sameOrders = true;
    for (const LinkState& link : links) {
        if (!active(link.player)) continue;
        ++all;
        reported |= now - link.reportedMs < kQuietMs;
        if (link.oddTick != 0) {
            sameOrders &= holdsTheSame(link, link.oddTick);
            continue;
        }
        ++(link.lastCompared >= tick ? same : open);
    }
    if (2 * (same + open) > all) {
        oddSinceMs_ = 0;
        return;
    }
    if (oddSinceMs_ == 0) oddSinceMs_ = now;
    // With more than two players the orders may turn out to differ, and be set right.
    if (humans_ > 2 && reported && !sameOrders && now - oddSinceMs_ < kSetRightMs) return;
    enterDesync(tick, std::string(*detail));
}

} // namespace vyr::net
