// The session's life: packets in and out, and links that fall silent.
#include "net/session.h"

#include <algorithm>
#include <utility>

namespace vyr::net {

using game::SaveError;

// Members are initialised in the order of their declaration: start comes before what reads it, and
// inputDelay before stamper_ and lastBatchTick_. Ticks up to lastBatchTick_ count as held from the
// outset: a start at tick 0 with a delay of 6 gives knownTick 6 for each player.
NetSession::NetSession(Transport& theTransport, NetConfig config, u64 now)
    : transport(theTransport), start(std::move(config.start)), localPlayer(config.localPlayer),
      host(config.host), linkTimeoutMs(config.linkTimeoutMs),
      firstContactTimeoutMs(config.firstContactTimeoutMs), waitNoticeMs(config.waitNoticeMs),
      ticksPerSecond(std::max(config.ticksPerSecond, 1u)), currentTick(start.startTick),
      inputDelay(static_cast<u32>(std::clamp(start.inputDelay, 1, 60))), humans_(start.humanCount()),
      stamper_{.inputDelay = static_cast<i32>(inputDelay), .player = static_cast<u8>(localPlayer)},
      lastBatchTick_(inputDelay + firstTick()), startMs_(now), polledMs_(now), lastHashedTick_(firstTick()) {
    for (int i = 0; i < std::ssize(start.players); ++i) {
        Player& player = players.emplace_back();
        player.knownTick = lastBatchTick_;
        player.onTimeMs = now;
        player.pausesUsed = std::max(start.players[i].pausesUsed, 0);
        // In a resumed game, a human who had left before stays out from the first tick on; the
        // local player is exempt.
        if (firstTick() > 0 && human(i) && i != localPlayer && start.players[i].left)
            player.leftAt = firstTick();
    }
    for (NetLink& link : config.links) {
        LinkState& made = links.emplace_back();
        made.peer = link.peer;
        made.player = link.player;
        made.startMessage = std::move(link.startMessage);
        made.reported.assign(players.size(), {.knownTick = lastBatchTick_});
        made.lastHeardMs = now;
    }
    // A loop of its own, so that markLeft and dropTick find all players and links already built.
    for (const NetLink& link : config.links)
        if (link.left) markLeft(link.player, dropTick(link.player), NetEvent::Left, "", now);
    report.player = localPlayer;
}

const std::string& NetSession::playerName(int player) const {
    static const std::string nobody = "?";
    return player >= 0 && player < std::ssize(start.players) ? start.players[player].name : nobody;
}

// kNever is the largest u32, so a player who is still there passes for any tick. With leftAt 500,
// tick 500 still counts and 501 does not.
bool NetSession::activeAt(int player, u32 tick) const {
    return human(player) && players[player].leftAt >= tick;
}

// Reckoned from start and not from inputDelay, which is not constant; this gives the value that
// lastBatchTick_ began with.
u32 NetSession::openingTick() const {
    return firstTick() + static_cast<u32>(std::clamp(start.inputDelay, 1, 60));
}

bool NetSession::alone() const {
    for (int i = 0; i < humans_; ++i)
        if (i != localPlayer && active(i)) return false;
    return true;
}

// Links of players who have left hold nothing up, and with no links at all the answer is true.
bool NetSession::peersHave(u32 tick) const {
    return std::ranges::all_of(links, [&](const LinkState& link) {
        return !active(link.player) || link.reported[localPlayer].knownTick >= tick;
    });
}

int NetSession::rttMs(int player) const {
    if (player == localPlayer) return 0;
    const auto link = std::ranges::find(links, player, &LinkState::player);
    return link == links.end() || link->rtt < 0 ? -1 : static_cast<int>(link->rtt + 0.5);
}

void NetSession::end(const std::string& reason) {
    state = Finished;
    endReason = reason;
    events.push_back({.kind = NetEvent::Ended, .text = reason});
}

void NetSession::poll(u64 now) {
    // What came while this machine drew a picture or was away itself is read only now: nobody is late for
    // that.
    noteWhoIsOnTime(now);
    noteSpareTicks(now - polledMs_);
    int peer = -1;
    std::vector<u8> datagram;
    while (transport.receive(peer, datagram)) {
        try {
            receive(peer, datagram, now);
        } catch (const SaveError&) { // only this datagram is lost
        }
    }
    polledMs_ = now;
    // The flag marks a pause whose start has no time yet; whichever of poll and flush sees it
    // first supplies its own.
    if (std::exchange(pauseStartPending_, false)) pauseStartMs_ = now;
    // The state is tested anew each time because the check before may have changed it. Silence is
    // also watched while Leaving or Desynced.
    if (state == Running) saveWhereItStands(now);
    if (state == Running) checkDropped(now);
    if (state == Running) checkDifference();
    if (state != Finished) checkSilence(now);
}

void NetSession::receive(int peer, Bytes datagram, u64 now) {
    // When no link fits, find_last gives an empty range at the end, so begin equals links.end().
    const auto link = std::ranges::find_last(links, peer, &LinkState::peer).begin();
    const auto type = messageType(datagram);
    if (link == links.end()) {
        if (host && type == MsgType::Hello)
            transport.send(peer, encodeReject("the game has already started"));
    } else if (type == MsgType::Tick) {
        // He has loaded the game, even if this packet is damaged: only now is he late.
        if (!std::exchange(link->heard, true)) players[link->player].onTimeMs = now;
        handleTick(*link, datagram, now);
    } else if (host && (type == MsgType::Hello || type == MsgType::LobbyClient)) {
        // A known peer who still sends lobby messages has missed the start, so he gets it again.
        if (!link->startMessage.empty()) transport.send(peer, link->startMessage);
    } else if (host && type == MsgType::Abort) {
        // Decoded before the link is touched: if this throws, the player is not marked as gone.
        const std::string reason = decodeAbort(datagram).second;
        link->lastHeardMs = now;
        link->heard = true;
        markLeft(link->player, dropTick(link->player), NetEvent::Left, reason, now);
    }
}

void NetSession::flush(u64 now) {
    if (state == Finished) return;
    // A step between poll and flush may have begun a pause, and checkPauseLimit must see its start
    // time.
    if (std::exchange(pauseStartPending_, false)) pauseStartMs_ = now;
    checkPauseLimit(now);
    evaluateDelay(now);

    const bool stalled = state == Running && !paused && [&] {
        for (int i = 0; i < humans_; ++i)
            if (missing(i, currentTick + 1)) return true;
        return false;
    }();
    // Set only when a stall begins, so waitedMs covers the whole of it: one noticed at 5000 still
    // counts from 5000 at the next flush.
    if (stalled && !waiting_) waitSinceMs_ = now;
    waiting_ = stalled;

    for (LinkState& link : links) {
        const bool live = active(link.player) || state == Leaving;
        const u64 since = now - link.lastSentMs;
        // A live link gets a packet at once when dirty_ is set, otherwise 40 ms after the last.
        // One whose player has left gets one after 200 ms, whatever dirty_ says.
        if (live ? !dirty_ && since < 40 : since < 200) continue;
        sendPackets(link, now);
    }
    // Cleared after the loop, so that the news reaches each live link and not just the first.
    dirty_ = false;
}

} // namespace vyr::net
