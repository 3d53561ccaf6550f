// Does everybody hold the same orders? A player's program may tell one something else than the rest, or hand
// on what another never said. So the players report to each other, beside the packets of the game, digests of
// the orders that they hold of each. Where these differ, the version of most of those who got the orders
// counts, at a tie that of the first of them. Whoever holds another takes theirs, and plays the last ticks
// again.
//
// The report has a number of its own among the messages: programs that do not know it pass over it. Whose
// reports a player does not get, as their connection is broken, he gets by way of the others, as they are.
#include "game/saves/world_state.h"
#include "game/world/world.h"
#include "net/session.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace vyr::net {

using game::SaveReader;
using game::SaveWriter;

namespace {

constexpr u32 kMarkEvery = 8; // ticks between those whose digests are compared
constexpr u32 kMarksKept = 24;
constexpr u32 kFarBack = 30; // ticks
constexpr u64 kReportEveryMs = 100, kUnheardMs = 400, kSilentMs = 150, kFreshMs = 1000;
constexpr u64 kDistrustMs = 10'000;
constexpr u64 kAllHeardMs = 1500; // after which those who say nothing are not waited for
constexpr std::size_t kSnapshotsKept = 3;

u64 digestOf(u64 before, u64 next) {
    SaveWriter out;
    out.u64(before);
    out.u64(next);
    return game::fnv1a64(out.buf);
}

} // namespace

// --- Digests -----------------------------------------------------------------------------------------------

// After the one of the tick before.
void NetSession::addDigest(int player, u32 tick) {
    if (humans_ < 3) return;
    Batch& batch = players[player].batches.at(tick);
    SaveWriter out;
    out.u64(digestAt(player, tick - 1));
    for (const game::StampedOrder& order : batch.orders) writeStampedOrder(out, order);
    for (const NetControl& control : batch.controls) {
        out.u8(control.kind);
        out.u8(control.value);
    }
    batch.digest = game::fnv1a64(out.buf);
}

u64 NetSession::digestAt(int player, u32 tick) const {
    const Player& from = players[player];
    if (tick > from.leftAt) {
        const u64 whole = digestAt(player, from.leftAt);
        return whole == 0 ? 0 : digestOf(whole, from.leftAt);
    }
    if (tick <= openingTick()) return 1;
    const auto batch = from.batches.find(tick);
    return batch == from.batches.end() ? 0 : batch->second.digest;
}

u32 NetSession::newestMark(int player) const {
    const u32 newest = active(player) ? players[player].knownTick : lastBatchTick_;
    return newest - newest % kMarkEvery;
}

// --- Reports -----------------------------------------------------------------------------------------------

void NetSession::sendReport(LinkState& link, u64 now) {
    const u32 mark = newestMark(localPlayer);
    if (humans_ < 3 || state != Running ||
        (mark == link.reportSentMark && now - link.reportSentMs < kReportEveryMs))
        return;
    link.reportSentMark = mark;
    link.reportSentMs = now;
    SaveWriter out = header(MsgType::OrderReport);
    out.u8(static_cast<u8>(localPlayer));
    out.u8(static_cast<u8>(humans_));
    for (int i = 0; i < humans_; ++i) {
        const Player& player = players[i];
        const u32 tick = newestMark(i);
        const u64 digest = player.doubt != 0 && tick >= player.doubt ? 0 : digestAt(i, tick);
        out.u32(player.knownTick);
        out.u32(digest == 0 ? 0 : tick);
        out.u64(digest);
    }
    u8 unheard = 0;
    for (int i = 0; i < humans_; ++i) {
        const LinkState* other = linkTo(i);
        if (i != localPlayer && active(i) && (!other || now - other->reportedMs > kUnheardMs))
            unheard |= static_cast<u8>(1 << i);
    }
    out.u8(unheard);
    transport.send(link.peer, out.buf);
}

// To those who do not get it from the player himself.
void NetSession::handOn(const LinkState& from, Bytes datagram) {
    for (const LinkState& link : links)
        if (&link != &from && active(link.player) && (link.unheard >> from.player & 1) != 0)
            transport.send(link.peer, datagram);
}

void NetSession::takeMark(Digests& digests, int player, u32 tick, u64 digest) const {
    if (tick == 0 || tick % kMarkEvery != 0 || tick > furthestTick()) return;
    std::map<u32, u64>& marks = digests[player];
    marks[tick] = digest;
    if (marks.size() > kMarksKept) marks.erase(marks.begin());
}

void NetSession::takeReport(LinkState& link, Bytes datagram, u64 now) {
    if (humans_ < 3) return;
    SaveReader in = body(datagram, MsgType::OrderReport);
    const int from = in.u8();
    if (!human(from) || from == localPlayer || in.u8() != humans_) return;
    std::vector<std::pair<u32, u64>> marks;
    std::vector<u32> known;
    for (int i = 0; i < humans_; ++i) {
        known.push_back(std::min(in.u32(), furthestTick()));
        const u32 tick = in.u32();
        marks.emplace_back(tick, in.u64());
    }
    if (from != link.player) {
        HandedOn& handed = link.handedOn[from];
        handed.digests.resize(players.size());
        handed.atMs = now;
        for (int i = 0; i < humans_; ++i) takeMark(handed.digests, i, marks[i].first, marks[i].second);
        return;
    }
    const Bytes whole = datagram.first(datagram.size() - in.left());
    link.unheard = in.left() > 0 ? in.u8() : u8{0};
    // Who is wrong about the local player's own orders is not asked about those of others.
    const auto [ownTick, ownDigest] = marks[localPlayer];
    if (const u64 own = digestAt(localPlayer, ownTick);
        ownTick > openingTick() && own != 0 && own != ownDigest)
        link.distrustedUntilMs = std::max(link.distrustedUntilMs, now + kDistrustMs);
    if (std::exchange(link.reportedMs, now) != now) handOn(link, whole); // one at a time
    for (int i = 0; i < humans_; ++i) {
        // He may want batches again that he had; not all the time.
        u32& held = link.reported[i].knownTick;
        if (known[i] + kFarBack < held && now - link.behindMs > 30 * kFreshMs) link.behindMs = now;
        held = known[i];
        if (marks[i].first <= std::max(known[i], known[from])) // nobody has a digest of what he doesn't hold
            takeMark(link.digests, i, marks[i].first, marks[i].second);
    }
}

// --- Differences -------------------------------------------------------------------------------------------

void NetSession::compareOrders(u64 now) {
    if (humans_ < 3) return;
    for (int i = 0; i < humans_; ++i) {
        if (i == localPlayer) continue;
        Player& player = players[i];
        replaceSource(i, now);
        checkSource(player, i, now);
        if (player.source == i && !missing(i, currentTick + 1)) player.source = -1;
        checkHandedOn(i, now);
        if (LinkState* right = rightVersion(i, now)) adopt(i, *right, now);
    }
}

// Not asked again for a while, a longer one each time.
void NetSession::distrust(LinkState& link, u64 now) {
    link.distrustedUntilMs = now + (kDistrustMs << std::min(link.lies++, 20));
}

// When the connection to the source breaks, another who holds the same orders takes its place.
void NetSession::replaceSource(int player, u64 now) {
    Player& of = players[player];
    const LinkState* source = of.source < 0 || of.source == player ? nullptr : linkTo(of.source);
    if (!source || now - source->lastHeardMs <= kSilentMs) return;
    for (const LinkState& link : links) {
        if (link.player == player || !active(link.player) || now < link.distrustedUntilMs ||
            now - link.lastHeardMs > kSilentMs)
            continue;
        const std::map<u32, u64>& marks = link.digests[player];
        const auto common = std::find_if(marks.rbegin(), marks.rend(),
                                         [&](const auto& mark) { return digestAt(player, mark.first) != 0; });
        if (common == marks.rend() || digestAt(player, common->first) != common->second) continue;
        of.source = link.player;
        of.promisedTick = 0;
        return;
    }
}

// Does the source deliver what it said to hold?
void NetSession::checkSource(Player& player, int index, u64 now) {
    const u64 delivered = player.promisedTick == 0 ? 0 : digestAt(index, player.promisedTick);
    // What was promised has to come soon, whatever else comes meanwhile.
    const bool silent =
        now - std::max(player.onTimeMs, player.newsMs) > kFreshMs || now - player.onTimeMs > 2 * kFreshMs;
    if (delivered == player.promised) player.promisedTick = 0;
    if (player.source < 0 || player.promisedTick == 0 || (delivered == 0 && !silent)) return;
    for (LinkState& link : links)
        if (link.player == player.source) distrust(link, now);
    if (player.source != index && player.doubt == 0) player.doubt = player.promisedTick;
    player.source = -1;
    player.promisedTick = 0;
}

// Those who got the player's orders too, and what each says to hold of them. Who is not heard himself counts
// as those say who hear him; not as the player says, whose orders these are.
std::vector<NetSession::Witness> NetSession::witnesses(int player, u64 now) {
    std::vector<Witness> all;
    for (int i = 0; i < humans_; ++i) {
        if (i == player || i == localPlayer || !active(i)) continue;
        Witness witness{.player = i};
        const auto own = std::ranges::find(links, i, &LinkState::player);
        if (own != links.end() && now - own->reportedMs < kFreshMs) {
            if (now < own->distrustedUntilMs) continue;
            witness.link = &*own;
            witness.marks.push_back(&own->digests[player]);
        } else {
            for (const LinkState& link : links) {
                const auto handed = link.handedOn.find(i);
                if (link.player != player && active(link.player) && now >= link.distrustedUntilMs &&
                    handed != link.handedOn.end() && now - handed->second.atMs < kFreshMs)
                    witness.marks.push_back(&handed->second.digests[player]);
            }
        }
        if (!witness.marks.empty()) all.push_back(std::move(witness));
    }
    return all;
}

// Nothing: not known yet. 0: those who hand it on contradict each other.
std::optional<u64> NetSession::Witness::digestAt(u32 tick) const {
    std::optional<u64> said;
    for (const std::map<u32, u64>* each : marks)
        if (const auto mark = each->find(tick); mark != each->end())
            said = !said || *said == mark->second ? mark->second : 0;
    return said;
}

// Who has the version of the player's orders that counts; null when it is the one held here, or not known
// yet.
NetSession::LinkState* NetSession::rightVersion(int player, u64 now) {
    const std::vector<Witness> others = witnesses(player, now);

    // One alone cannot say that a player has left who is there; nor can the local player, when the other one
    // and he himself say that he is.
    const LinkState *only = others.size() == 1 ? others[0].link : nullptr, *himself = linkTo(player);
    const bool leftThere = only && only->reported[player].leftAt != kNever;
    if (leftThere && active(player) && present(player, now)) return nullptr;
    const bool contradicted = only && !leftThere && !active(player) && himself &&
                              himself->reported[player].leftAt == kNever &&
                              now - himself->lastHeardMs < 2 * kFreshMs;

    // The newest tick of which all have reported decides, after a while also one of which some have.
    const u32 newest = newestMark(player), oldest = newest - std::min(newest, kMarkEvery * kMarksKept);
    u32 decisive = 0, oddTick = 0;
    for (u32 tick = newest; tick > oldest; tick -= kMarkEvery) {
        const u64 own = digestAt(player, tick);
        if (own == 0) continue;
        bool complete = true, odd = false;
        for (const Witness& witness : others) {
            const std::optional<u64> digest = witness.digestAt(tick);
            complete &= digest.has_value();
            odd |= digest.value_or(0) != 0 && digest != own;
        }
        if (odd && oddTick == 0) oddTick = tick;
        if (odd && complete) decisive = tick;
        if (complete) break;
    }
    u64& since = players[player].disputedMs;
    since = oddTick == 0 && !contradicted ? 0 : since == 0 ? now : since;
    if (contradicted) return now - since < kAllHeardMs ? nullptr : others[0].link;
    if (oddTick == 0 || (decisive == 0 && now - since < kAllHeardMs)) return nullptr;
    if (decisive == 0) decisive = oddTick;

    struct Version {
        u64 digest;
        int holders = 0, first = 0;
        LinkState* from = nullptr; // the first who can deliver it
    };
    std::vector<Version> versions;
    const auto add = [&](u64 digest, int holder, LinkState* from) {
        auto same = std::ranges::find(versions, digest, &Version::digest);
        if (same == versions.end()) same = versions.insert(same, {.digest = digest, .first = holder});
        ++same->holders;
        same->first = std::min(same->first, holder);
        if (!same->from) same->from = from;
    };
    const u32 doubt = players[player].doubt;
    if (doubt == 0 || decisive < doubt) add(digestAt(player, decisive), localPlayer, nullptr);
    for (const Witness& witness : others)
        if (const u64 digest = witness.digestAt(decisive).value_or(0); digest != 0)
            add(digest, witness.player, witness.link);
    if (versions.empty()) return nullptr;
    const Version& right = *std::ranges::max_element(
        versions, {}, [](const Version& version) { return std::pair(version.holders, -version.first); });
    return right.digest == digestAt(player, decisive) ? nullptr : right.from;
}

// Everybody's orders up to this tick.
bool NetSession::holdsTheSame(const LinkState& link, u32 tick) const {
    for (int i = 0; i < humans_; ++i) {
        const auto mark = link.digests[i].lower_bound(tick);
        if (mark == link.digests[i].end() || digestAt(i, mark->first) != mark->second) return false;
    }
    return true;
}

// What others handed on counts until the player himself is heard again.
void NetSession::checkHandedOn(int player, u64 now) {
    u32& doubt = players[player].doubt;
    const auto link = std::ranges::find(links, player, &LinkState::player);
    if (doubt == 0 || link == links.end()) return;
    // His own word is worth no more than theirs, or he was put out for good reason.
    if (now < link->distrustedUntilMs || (!active(player) && holdsUp(player))) {
        doubt = 0;
        return;
    }
    for (const auto& [tick, digest] : link->digests[player]) {
        const u64 own = digestAt(player, tick);
        if (tick < doubt || own == 0) continue;
        if (own != digest) return adopt(player, *link, now);
        doubt = tick >= players[player].knownTick ? 0 : tick + 1;
    }
}

// The player's orders after the last tick for which both hold the same are to come from there.
void NetSession::adopt(int player, LinkState& from, u64 now) {
    Player& of = players[player];
    const std::map<u32, u64>& theirs = from.digests[player];
    u32 agreed = 0;
    for (const auto& [tick, digest] : theirs)
        if (digestAt(player, tick) == digest) agreed = tick;
    if (from.player == player) agreed = std::max(agreed, of.doubt - 1); // up to there it was his own word
    if (agreed == 0 && theirs.begin()->first <= openingTick() + 3 * kMarkEvery) agreed = openingTick();
    // A difference shows after a few marks. Who never held the same has something else in mind.
    if (agreed == 0 || digestAt(player, agreed) == 0) return distrust(from, now);
    of.batches.erase(of.batches.upper_bound(agreed), of.batches.end());
    of.knownTick = std::min(of.knownTick, agreed);
    if (of.leftAt != kNever) of.stalledMs = 0; // or he would be put out again at once
    if (of.leftAt >= agreed) of.leftAt = kNever;
    of.source = from.player;
    std::tie(of.promisedTick, of.promised) = *theirs.rbegin();
    of.doubt = 0;
    of.disputedMs = 0;
    correct(agreed);
    dirty_ = true;
}

// --- Playing again -----------------------------------------------------------------------------------------

void NetSession::correct(u32 after) {
    if (after < currentTick) correctedAfter_ = std::min(correctedAfter_, after);
}

void NetSession::keepSnapshot(u32 tick, std::vector<u8> world) {
    snapshots_.push_back({.tick = tick,
                          .world = std::move(world),
                          .asked = {players.begin(), players.end()},
                          .inputDelay = inputDelay,
                          .pauseNumber = pauseNumber_,
                          .voteTick = voteTick_,
                          .pausedBy = pausedBy,
                          .voteRequester = voteRequester,
                          .paused = paused,
                          .takenOver = takenOver_});
    if (snapshots_.size() > kSnapshotsKept) snapshots_.pop_front();
}

void NetSession::playAgain(game::World& world) {
    const u32 after = std::exchange(correctedAfter_, kNever), until = world.ticks;
    const auto found = std::ranges::find_last_if(
        snapshots_, [after](const Snapshot& snapshot) { return snapshot.tick <= after; });
    if (found.empty()) return; // too long ago
    snapshots_.erase(found.begin() + 1, snapshots_.end());
    const Snapshot& then = snapshots_.back();
    const u32 tick = then.tick;
    game::Side& side = world.sides[start.sideOf(localPlayer)];
    std::vector<game::u32> selected;
    for (const game::Unit& unit : liveUnits(side))
        if (unit.selected) selected.push_back(unit.slot);
    loadWorldState(world, then.world, game::kSaveVersion);
    for (std::size_t i = 0; i < players.size(); ++i) static_cast<Asked&>(players[i]) = then.asked[i];
    inputDelay = then.inputDelay;
    stamper_.inputDelay = static_cast<i32>(inputDelay);
    pauseNumber_ = then.pauseNumber;
    voteTick_ = then.voteTick;
    pausedBy = then.pausedBy;
    voteRequester = then.voteRequester;
    paused = then.paused;
    takenOver_ = then.takenOver;

    const auto later = [tick](const auto& entry) { return entry.tick > tick; };
    std::erase_if(history, later);
    std::erase_if(records, later);
    std::erase_if(checkpoints_, later);
    hashes_.erase(hashes_.upper_bound(tick), hashes_.end());
    lastHashedTick_ = std::min(lastHashedTick_, tick);
    for (LinkState& link : links) {
        link.lastCompared = std::min(link.lastCompared, tick);
        link.oddTick = 0;
    }
    oddSinceMs_ = 0;

    std::vector<NetEvent> told = std::exchange(events, {});
    const bool wasPaused = paused;
    checkResume();
    while (world.ticks < until && !paused) {
        advance(world);
        savePending = false;
    }
    if (paused && !wasPaused) told.push_back(events.back());
    events = std::move(told);
    for (game::Unit& unit : liveUnits(side)) unit.selected = std::ranges::contains(selected, unit.slot);
    world.sounds.clear();
    world.messages.clear();
}

} // namespace vyr::net
