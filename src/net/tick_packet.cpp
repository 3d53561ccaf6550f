// The packet of a running game: everything its receiver may still lack.
#include "net/session.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace vyr::net {

using game::SaveError;
using game::SaveReader;
using game::SaveWriter;
using game::StampedOrder;

namespace {

// Counts the header too. writeBatches may exceed it for a single batch, which cannot be split.
constexpr std::size_t kFullPacket = 1200;     // bytes: more would travel in pieces
constexpr int kMostPackets = 8;               // at once
constexpr std::size_t kLongestBatch = 20'000; // bytes: honest ones are shorter, and others must find room
constexpr std::size_t kLongestLine = 120;
constexpr int kMostLines = 8, kMostHashes = 4;
// An allowance that grows with the session: 60 lines at once, and 100 after ten seconds.
constexpr std::size_t kLinesAtOnce = 60, kMsPerLine = 250; // that one player may say
constexpr u32 kLongestDelay = 60;                          // ticks
// Real round trips are capped at 60000 when written, so they never look like this mark.
constexpr u16 kNoRtt = 65535;
// The leading byte 1 tells takeChat to make a ping of the line instead of showing it as chat.
constexpr std::string_view kPing = "\1PING ";

// Relies on Pause and MovieDone being the ends of the kinds. The side must be in range because
// applyRecord uses it as an index into takenOver_.
bool wellFormed(const NetControl& control) {
    if (control.kind < NetControl::Pause || control.kind > NetControl::MovieDone) return false;
    if (control.kind == NetControl::Surrender || control.kind == NetControl::Takeover)
        return control.value < game::kSides;
    return control.kind != NetControl::InputDelay || (control.value >= 1 && control.value <= kLongestDelay);
}

} // namespace

// A datagram in decoded form. decodeTick fills it without touching the session, and handleTick
// then applies it piece by piece.
struct NetSession::Packet {
    struct From {
        int player;
        u32 tick;
        Batch batch;
    };
    struct Line {
        int author;
        u32 number; // from 1
        std::string text;
    };
    struct Row { // of one player
        Reported reported;
        u32 resumeMark = 0;
    };

    u32 stamp = 0, echo = 0, hold = 0, tick = 0, desyncTick = 0;
    int rtt = -1, rttDev = 0;
    // In the order of players, one row each: what the sender holds of that player.
    std::vector<Row> rows;
    std::vector<std::pair<u32, u64>> hashes;
    std::vector<From> batches;
    std::vector<Line> lines;
};

// --- Out ---------------------------------------------------------------------------------------------------

// As many as it takes to carry all that the receiver may lack, unless he seems to be away. When his packets
// do not arrive, his orders by way of others tell how far he is: at most the longest delay behind them.
void NetSession::sendPackets(LinkState& link, u64 now) {
    const Player& receiver = players[link.player];
    // Stops at 0 instead of wrapping. A receiver known up to tick 500 must have had everything to
    // 440, so sending starts at 441 even if his last report said 300.
    const u32 run = receiver.knownTick - std::min(receiver.knownTick, kLongestDelay);
    // Shared by all packets of this call: each goes on where the one before ran out of room.
    std::vector<u32> next; // batch of each player
    for (const Reported& reported : link.reported) next.push_back(std::max(reported.knownTick, run) + 1);
    link.lastSentMs = now;
    SaveWriter out = header(MsgType::Tick);
    out.u8(static_cast<u8>(localPlayer));
    out.u8(static_cast<u8>(players.size()));
    out.u32(static_cast<u32>(now) | 1); // never 0: that is "none"
    // The peer's own stamp goes back with the time it lay here, so that measure on his side can
    // subtract the wait. A hold above 65535 ms is written as 65535.
    out.u32(link.peerStamp);
    out.u16(link.peerStamp ? static_cast<u16>(std::min<u64>(now - link.stampAtMs, 65535)) : 0);
    out.u32(currentTick);

    const auto [rtt, deviation] = worstLink(now);
    out.u16(rtt < 0 ? kNoRtt : static_cast<u16>(std::min(rtt, 60000.0)));
    out.u16(static_cast<u16>(std::min(deviation, 60000.0)));

    // One column after the other, not one player after the other; decodeTick reads them in just
    // this order.
    for (const Player& player : players) out.u32(player.knownTick);
    for (const Player& player : players) out.u32(player.leftAt);
    for (const Player& player : players) out.u32(static_cast<u32>(player.chat.size()));
    for (const Player& player : players) out.u32(player.resumeMark);
    out.u32(desyncTick);

    const int hashes = std::min(static_cast<int>(hashes_.size()), kMostHashes);
    out.u8(static_cast<u8>(hashes));
    // Newest first, so a receiver that is level with us settles the latest tick at once and skips
    // the older ones.
    auto hash = hashes_.rbegin();
    for (int i = 0; i < hashes; ++i, ++hash) {
        out.u32(hash->first);
        out.u64(hash->second);
    }
    const std::size_t head = out.buf.size();
    // News of the receiver that came through others counts as a sign of life too. After a second
    // without either, one packet a call keeps the contact without flooding a dead line.
    const int most = now - std::max(link.lastHeardMs, receiver.newsMs) < 1000 ? kMostPackets : 1;
    bool more = true;
    for (int i = 0; i < most && more; ++i) {
        // Cuts back to the common head, so each packet can be read alone if the others are lost.
        // At least one goes out even when there are no batches.
        out.buf.resize(head);
        more = writeBatches(out, link, next);
        writeChat(out, link);
        transport.send(link.peer, out.buf);
    }
}

// From `next` on; true: not all found room. The local player's come first: from nobody else can they come.
bool NetSession::writeBatches(SaveWriter& out, const LinkState& link, std::vector<u32>& next) const {
    // The count is known only at the end; two bytes are held free here and filled in below, low
    // byte first.
    const std::size_t countAt = out.buf.size();
    const int all = static_cast<int>(players.size());
    u16 count = 0;
    bool full = false;
    out.u16(0);
    for (int turn = 0; turn < all && !full; ++turn) {
        // With player 2 of 4 here the turns are 2, 3, 0, 1. The receiver is left out, as he has
        // his own orders.
        const int i = (localPlayer + turn) % all;
        if (i == link.player) continue;
        const Player& player = players[i];
        for (auto at = player.batches.lower_bound(next[i]);
             at != player.batches.end() && at->first <= player.knownTick; ++at) {
            const std::size_t before = out.buf.size();
            const Batch& batch = at->second;
            out.u8(static_cast<u8>(i));
            out.u32(at->first);
            out.u16(static_cast<u16>(batch.orders.size()));
            for (const StampedOrder& order : batch.orders) {
                // Tick and player are not repeated for each order: the batch names them, and
                // decodeTick puts them back.
                out.u32(order.sequence);
                out.u8(order.side);
                writeOrder(out, order.order);
            }
            const std::size_t controls = std::min<std::size_t>(batch.controls.size(), 255);
            out.u8(static_cast<u8>(controls));
            for (std::size_t c = 0; c < controls; ++c) {
                out.u8(batch.controls[c].kind);
                out.u8(batch.controls[c].value);
            }
            // The batch is written first and taken back if it went over. At 700 bytes, one of 600
            // gives 1300, so the buffer returns to 700 and the batch opens the next packet.
            // Without the test of count, a batch too large for any packet would never leave.
            if (out.buf.size() > kFullPacket && count > 0) {
                out.buf.resize(before);
                full = true;
                break;
            }
            next[i] = at->first + 1;
            ++count;
        }
    }
    out.buf[countAt] = static_cast<u8>(count);
    out.buf[countAt + 1] = static_cast<u8>(count >> 8);
    return full;
}

void NetSession::writeChat(SaveWriter& out, const LinkState& link) const {
    const std::size_t countAt = out.buf.size();
    int count = 0;
    out.u8(0);
    const int all = static_cast<int>(players.size());
    for (int turn = 0; turn < all; ++turn) { // the own ones first
        const int i = (localPlayer + turn) % all;
        if (i == link.player) continue;
        const std::vector<std::string>& lines = players[i].chat;
        for (std::size_t line = link.reported[i].chat; line < lines.size() && count < kMostLines;
             ++line, ++count) {
            out.u8(static_cast<u8>(i));
            out.u32(static_cast<u32>(line + 1));
            out.str(lines[line]);
        }
    }
    out.buf[countAt] = static_cast<u8>(count);
}

// --- In ----------------------------------------------------------------------------------------------------

NetSession::Packet NetSession::decodeTick(const LinkState& link, Bytes datagram) const {
    // Reads field by field what sendPackets, writeBatches and writeChat wrote, so a change there
    // needs the same one here. Anything out of range throws, and the session stays as it was.
    SaveReader in = body(datagram, MsgType::Tick);
    const int sender = in.u8(), count = in.u8();
    // The table must be as long as ours, since rows and players are indexed side by side from here
    // on.
    if (sender != link.player || count != std::ssize(players)) throw SaveError("net: wrong player table");
    const auto playerByte = [&](const char* error) {
        const int player = in.u8();
        if (player >= count) throw SaveError(error);
        return player;
    };

    Packet packet;
    packet.stamp = in.u32();
    packet.echo = in.u32();
    packet.hold = in.u16();
    packet.tick = in.u32();
    const u16 rtt = in.u16();
    packet.rtt = rtt == kNoRtt ? -1 : rtt;
    packet.rttDev = in.u16();
    packet.rows.resize(players.size());
    for (Packet::Row& row : packet.rows) row.reported.knownTick = in.u32();
    for (Packet::Row& row : packet.rows) row.reported.leftAt = in.u32();
    for (Packet::Row& row : packet.rows) row.reported.chat = in.u32();
    for (Packet::Row& row : packet.rows) row.resumeMark = in.u32();
    packet.desyncTick = in.u32();
    for (int left = in.u8(); left > 0; --left) {
        // Read on its own line because the order in which a call's arguments are evaluated is not
        // fixed.
        const u32 tick = in.u32();
        packet.hashes.emplace_back(tick, in.u64());
    }

    for (int left = in.u16(); left > 0; --left) {
        Packet::From& from = packet.batches.emplace_back();
        from.player = playerByte("net: bad batch player");
        from.tick = in.u32();
        const std::size_t before = in.left();
        for (int orders = in.u16(); orders > 0; --orders) {
            StampedOrder order;
            order.tick = from.tick;
            order.player = static_cast<u8>(from.player);
            order.sequence = in.u32();
            order.side = in.u8();
            order.order = game::readOrder(in);
            // Both sides must agree: mayOrder judges by the stamp's side, but the world is given
            // only the inner order.
            if (order.side >= game::kSides || order.side != order.order.side)
                throw SaveError("net: bad order side");
            from.batch.orders.push_back(std::move(order));
        }
        for (int controls = in.u8(); controls > 0; --controls) {
            NetControl control{.kind = in.u8()};
            control.value = in.u8();
            if (!wellFormed(control)) throw SaveError("net: bad control");
            from.batch.controls.push_back(control);
        }
        // Measured by what the reader used up, orders and controls together.
        if (before - in.left() > kLongestBatch) throw SaveError("net: batch too long");
    }
    for (int left = in.u8(); left > 0; --left) {
        const int author = playerByte("net: bad chat author");
        const u32 number = in.u32();
        // Cut here as well, since the sender's own limit binds only his program.
        packet.lines.push_back({author, number, cut(in.str(), kLongestLine)});
    }
    expectEnd(in, "net");
    return packet;
}

// The whole packet is read before anything changes.
void NetSession::handleTick(LinkState& link, Bytes datagram, u64 now) {
    Packet packet = decodeTick(link, datagram);
    link.lastHeardMs = now;
    measure(link, packet.echo, packet.hold, now);
    // The signed difference survives the wrap of the 32-bit clock: stamp 5 after 4294967291 is 10
    // later, not far earlier.
    const bool latest = static_cast<game::i32>(packet.stamp - link.peerStamp) >= 0 || link.peerStamp == 0;
    link.peerStamp = packet.stamp;
    link.stampAtMs = now;
    link.peerTick = packet.tick;
    link.peerTickAtMs = now;
    link.peerRtt = packet.rtt;
    link.peerRttDev = packet.rttDev;
    for (std::size_t i = 0; i < players.size(); ++i) {
        const Reported& reported = packet.rows[i].reported;
        Reported& held = link.reported[i];
        // An older packet that comes late must not set this back. The cap matters because prune
        // drops batches by this number: one too high would cost the peer orders he still lacks.
        if (latest) held.knownTick = std::min(reported.knownTick, furthestTick());
        held.chat = std::max(held.chat, reported.chat);
        held.leftAt = reported.leftAt;
    }
    takeBatches(link, packet, now);
    takeChat(link, packet, now);

    for (int i = 0; i < std::ssize(players); ++i) {
        const u32 mark = packet.rows[i].resumeMark; // of the next pause at most: the peer may be ahead
        // Marks only rise, and our own is never learned from others. In pause 2, marks up to 3 are
        // taken.
        if (i == localPlayer || mark <= players[i].resumeMark || mark > pauseNumber_ + 1) continue;
        players[i].resumeMark = mark;
        dirty_ = true;
    }
    checkResume();

    for (const auto& [tick, hash] : packet.hashes) compare(link, tick, hash);
    // Worlds are compared at certain ticks only: a damaged packet would name another one.
    const bool compared = packet.desyncTick > firstTick() && packet.desyncTick <= furthestTick() &&
                          packet.desyncTick % std::max(start.syncInterval, 1u) == 0;
    // A difference that compare found itself is kept, since its detail shows both hashes.
    if (compared && link.oddTick == 0) {
        link.oddTick = packet.desyncTick;
        link.oddDetail =
            playerName(link.player) + " reports a desync at tick " + std::to_string(packet.desyncTick);
    }
    for (int i = 0; i < std::ssize(players) && state != Desynced; ++i) {
        u32 left = packet.rows[i].reported.leftAt;
        // If a peer says he left at 300 but his batches are known up to 306, then 306 counts:
        // those ticks may have been run already.
        if (i == link.player) left = std::max(left, players[i].knownTick); // nothing is taken back
        if (left < players[i].leftAt && i != localPlayer && believes(link, i, left, now))
            markLeft(i, left, NetEvent::Left,
                     i == link.player && link.oddTick != 0 ? "the simulations differ" : "", now);
    }
}

// The peer returned a stamp of ours and says how long it held it.
void NetSession::measure(LinkState& link, u32 echo, u32 hold, u64 now) {
    if (echo == 0) return;
    // Kept even if the sample is thrown away below: worstLink takes a long hold as the sign of a
    // detour.
    link.holdMs = hold;
    // At 5000, a stamp of 4801 held for 120 ms gives 79. A stamp may be 1 ms ahead of the clock it
    // was made from, so an instant answer can fall below 0 and wrap.
    const u32 sample = static_cast<u32>(now) - (echo + hold);
    if (sample >= 10'000) return; // also what is below 0
    if (link.rtt < 0) {
        link.rtt = sample;
        link.rttDev = sample / 2.0;
    } else {
        // The deviation goes first, as it needs the old average. From 80 and 40, a sample of 120
        // gives a deviation of 40 and then an average of 85.
        link.rttDev = 0.75 * link.rttDev + 0.25 * std::abs(link.rtt - sample);
        link.rtt = 0.875 * link.rtt + 0.125 * sample;
    }
}

void NetSession::takeBatches(LinkState& link, Packet& packet, u64 now) {
    for (Packet::From& from : packet.batches) {
        Player& player = players[from.player];
        // A repeat of his newest batch counts too, so a player who waits for others still shows
        // that his orders get through.
        if (link.player == from.player && from.tick >= player.knownTick) link.orderedMs = now;
        if (!speaksFor(link, from.player, now) || from.tick <= player.knownTick ||
            from.tick > std::min(player.leftAt, furthestTick()))
            continue;
        // The first batch for a tick stays and a second is ignored: replacing orders that were
        // perhaps run or passed on would split the worlds.
        player.batches.try_emplace(from.tick, std::move(from.batch));
        // Moves on only without gaps, as canTick relies on every tick up to knownTick being there.
        // With 10 known and 12 held, the arrival of 11 leads to 12.
        while (player.batches.contains(player.knownTick + 1)) {
            ++player.knownTick;
            player.newsMs = now;
            dirty_ = true;
        }
    }
}

void NetSession::takeChat(const LinkState& link, const Packet& packet, u64 now) {
    for (const Packet::Line& line : packet.lines) {
        std::vector<std::string>& held = players[line.author].chat;
        // Lines are taken strictly in turn: with 5 held only number 6 fits. Repeats fall out here,
        // and so do lines that overtook another.
        if (!speaksFor(link, line.author, now) || line.number != held.size() + 1) continue; // it comes again
        // A refused line is not counted in our report, so the peers go on sending it until there
        // is room.
        if (held.size() >= kLinesAtOnce + (now - startMs_) / kMsPerLine) continue;          // later
        held.push_back(line.text);
        dirty_ = true;
        u32 tick = 0;
        // True only if a number follows the prefix; it is left in tick for the two cases below.
        const auto says = [&](std::string_view what) {
            return line.text.starts_with(what) &&
                   std::sscanf(line.text.c_str() + what.size(), "%u", &tick) == 1;
        };
        // Notices about saves travel as chat to gain its order and repetition. They stay in the
        // list, so they are numbered and passed on, but make no event.
        if (says(kSaveHeld)) {
            players[line.author].saveHeld = tick;
            continue;
        }
        if (says(kSaveHere)) {
            // canTick holds the world at this tick.
            saveTick_ = tick;
            saver_ = line.author;
            continue;
        }
        NetEvent event{.kind = NetEvent::Chat, .player = line.author, .text = line.text};
        if (line.text.starts_with(kPing)) {
            event = {.kind = NetEvent::Ping, .player = line.author};
            // If numbers are missing, the event keeps its defaults for them.
            std::sscanf(line.text.c_str() + kPing.size(), "%d %d", &event.value2, &event.value3);
        }
        events.push_back(std::move(event));
    }
}

void NetSession::sendChat(const std::string& text) {
    if (text.empty() || state == Finished) return;
    // Sending is only adding: writeChat offers the line until each receiver reports it. Its place
    // in the list is its number, so lines may be added at the end only.
    local().chat.push_back(cut(text, kLongestLine));
    dirty_ = true;
}

void NetSession::sendPing(int x, int y) {
    // The space between the numbers and the prefix must fit what takeChat scans.
    sendChat(std::string(kPing) + std::to_string(x) + " " + std::to_string(y));
}

} // namespace vyr::net
