// Who is still in the game: players who fall silent, players who left or are said to have left, worlds that
// differ.
#include "net/session.h"

#include <algorithm>

namespace vyr::net {

namespace {

constexpr u64 kDirectMs = 150;     // of silence, after which a player's orders may come by way of others
constexpr u64 kLateMs = 1000;      // for orders: longer than a few lost packets take
constexpr u64 kSettledMs = 1000;   // after which all have what one of them has got
constexpr u64 kQuietMs = 2000;     // after which the last orders of one who left come no more
constexpr u32 kFurthestAhead = 61; // ticks beyond the newest batch of this machine: the longest delay

} // namespace

const NetSession::LinkState* NetSession::linkTo(int player) const {
    const auto link = std::ranges::find(links, player, &LinkState::player);
    return link == links.end() ? nullptr : &*link;
}

// Nobody runs past a tick for which this player's batch is missing.
u32 NetSession::furthestTick() const {
    return lastBatchTick_ + kFurthestAhead;
}

void NetSession::markLeft(int player, u32 tick, NetEvent::Kind kind, const std::string& text, u64 now) {
    u32& leftAt = players[player].leftAt;
    if (tick >= leftAt) return;
    if (leftAt == kNever) {
        events.push_back({.kind = kind, .player = player, .text = text});
        players[player].onTimeMs = now; // his last orders may still be on their way
    }
    leftAt = tick;
    dirty_ = true;
}

u32 NetSession::dropTick(int player) const {
    u32 tick = players[player].knownTick;
    for (const LinkState& link : links)
        if (link.player != player && active(link.player))
            tick = std::max(tick, link.reported[player].knownTick);
    return tick;
}

// --- Silence -----------------------------------------------------------------------------------------------

void NetSession::noteWhoIsOnTime(u64 now) {
    for (int i = 0; i < std::ssize(players); ++i)
        if (paused || savePending || !missing(i, currentTick + 1)) players[i].onTimeMs = now;
}

u64 NetSession::longestSilenceMs(const LinkState& link) const {
    return link.heard ? linkTimeoutMs : firstContactTimeoutMs;
}

// What counts is how long the game has waited for the player: his orders may come by way of others, and in a
// pause there are none.
bool NetSession::lost(const LinkState& link, u64 now) const {
    return now >= players[link.player].onTimeMs + longestSilenceMs(link);
}

// The first player who is heard says for all who is gone.
int NetSession::leader(u64 now) const {
    for (int i = 0; i < localPlayer; ++i) {
        const LinkState* link = linkTo(i);
        if (active(i) && link && !lost(*link, now) && now - link->lastHeardMs < longestSilenceMs(*link))
            return i;
    }
    return localPlayer;
}

// Who is lost is listened to no more, and a moment later he is gone: some might get his orders too late.
void NetSession::checkSilence(u64 now) {
    noteWhoIsOnTime(now);
    if (state != Running) return;
    std::vector<int> all, gone;
    bool heard = false;
    for (const LinkState& link : links) {
        if (!active(link.player)) continue;
        all.push_back(link.player);
        if (lost(link, now - kSettledMs)) gone.push_back(link.player);
        heard |= now - link.lastHeardMs < longestSilenceMs(link);
    }
    if (!gone.empty() && !heard) {
        if (!host) return end("the connection to the other players was lost");
        gone = all;
    }
    if (leader(now) == localPlayer)
        for (const int player : gone)
            markLeft(player, dropTick(player), NetEvent::Dropped, "connection lost", now);

    // The last orders of one who left may be lost with him.
    for (int i = 0; i < humans_; ++i)
        if (!active(i) && now - players[i].onTimeMs > kQuietMs)
            markLeft(i, players[i].knownTick, NetEvent::Left, "", now);
}

// --- What one player says of another -----------------------------------------------------------------------

// Do the player's orders and lines count when the peer sends them? Those of others only while they do not
// come from themselves.
bool NetSession::speaksFor(const LinkState& link, int player, u64 now) const {
    // Whoever lost all of them was away himself.
    const bool away = std::ranges::all_of(
        links, [&](const LinkState& each) { return !active(each.player) || lost(each, polledMs_); });
    if (player == localPlayer || (lost(link, polledMs_) && !away)) return false;
    const LinkState* direct = linkTo(player);
    return link.player == player || !direct || now - direct->lastHeardMs > kDirectMs ||
           now - players[player].onTimeMs > kLateMs ||
           // Heard, but not with his orders: those that he sends to others only.
           (now - direct->orderedMs > kDirectMs && missing(player, currentTick + inputDelay / 2));
}

// Has a player left at that tick, as the peer says? Of others he is believed only while the game waits for
// them.
bool NetSession::believes(const LinkState& link, int gone, u32 leftAt, u64 now) const {
    if (leftAt > furthestTick()) return false;
    if (link.player == gone) return active(gone) && leftAt >= players[gone].knownTick;
    return active(link.player) && now - players[gone].onTimeMs >= kLateMs;
}

// Do all say that the local player has left? They have waited for him, then. Whoever says it of one who was
// on time does not want to play on himself.
void NetSession::checkDropped(u64 now) {
    bool heard = false, late = false;
    for (const LinkState& link : links) {
        if (!active(link.player) || now - link.lastHeardMs > kQuietMs) continue;
        const Reported& reported = link.reported[localPlayer];
        if (reported.leftAt == kNever) return;
        heard = true;
        late |= reported.knownTick <= link.peerTick;
    }
    if (!heard) return;
    if (late) return end("you were dropped from the game");
    for (const LinkState& link : links)
        if (active(link.player)) markLeft(link.player, dropTick(link.player), NetEvent::Left, "", now);
}

// Whose world differs from those of most players stops alone. Without a majority nobody knows who is right,
// and the game stops.
void NetSession::checkDifference() {
    int all = 1, odd = 0;
    const LinkState* first = nullptr;
    for (const LinkState& link : links) {
        const bool goesOnAlone = link.reported[localPlayer].leftAt != kNever;
        if (!active(link.player) || goesOnAlone) continue;
        ++all;
        if (link.oddTick == 0) continue;
        ++odd;
        if (!first || link.oddTick < first->oddTick) first = &link;
    }
    if (first && 2 * odd >= all) enterDesync(first->oddTick, first->oddDetail);
}

} // namespace vyr::net
