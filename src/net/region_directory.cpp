/*
 * Finds region servers by name on background threads, then asks them over one UDP socket for their
 * ping, room count, fullness and public games. start opens the socket and begins the look-ups;
 * poll must then run regularly, as it collects finished look-ups, reads the datagrams and runs the
 * timers that repeat or give up queries. The first answer of a silent region begins a list
 * request, whose pages gather in collecting and replace games once complete. The const methods at
 * the end read the resulting state and send nothing.
 */
#include "net/region_directory.h"

#include "rendezvous/room_code.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <iterator>
#include <ranges>
#include <thread>
#include <utility>

namespace vyr::net {

namespace {

constexpr u64 kStatusTimeoutMs = 1500, kStatusGapMs = 200, kListRetryMs = 700;
constexpr int kFirstQueries = 3, kLostToOffline = 2, kListTries = 4;
constexpr std::size_t kMostGames = 400;

// The value in a text of "key=value" lines. A line break stands before each key.
std::string valueOf(const std::string& text, const std::string& key) {
    // The line break in front keeps a key from matching the tail of a longer one: "rooms" is not
    // found in "\nmaxrooms=5".
    const std::string start = "\n" + key + "=";
    const std::size_t found = text.find(start);
    if (found == text.npos) return "";
    const std::size_t from = found + start.size();
    // On the last line find gives npos; the count then exceeds what remains, and substr stops at
    // the end of the text.
    return text.substr(from, text.find('\n', from) - from);
}

} // namespace

bool RegionDirectory::start(const std::vector<OnlineRegion>& list, u32 protocol, u64 now) {
    protocol_ = protocol;
    regions.clear();
    std::string ignored;
    if (!socket_.isOpen() && !socket_.open(0, ignored)) return false;
    for (const OnlineRegion& each : list) lookUp(regions.emplace_back(Region{.region = each}));
    started_ = true;
    refreshedMs = now;
    return true;
}

// Without a network it may take half a minute.
void RegionDirectory::lookUp(Region& region) {
    // The thread works on its own copy of the server name, as regions may move or be cleared while
    // it runs. Dropping a packaged_task's future does not wait for the thread.
    std::packaged_task<corvane::Endpoint()> ask([server = region.region.server] {
        corvane::Endpoint address;
        std::string ignored;
        const bool found = corvane::resolveEndpoint(server, corvane::kServerPort, address, ignored);
        return found ? address : corvane::Endpoint{};
    });
    region.lookUp = ask.get_future();
    std::thread(std::move(ask)).detach();
}

void RegionDirectory::sendStatus(Region& region, u64 now) {
    socket_.sendTo(region.address, corvane::encodeStatusQuery());
    region.pending.push_back(now);
    region.lastStatusMs = now;
}

void RegionDirectory::askList(Region& region, u64 now) {
    if (!region.listing) {
        region.listing = true;
        region.listOffset = 0;
        region.collecting.clear();
        region.listTries = 0;
    }
    socket_.sendTo(region.address, encode(corvane::ListMsg{protocol_, region.listOffset}));
    region.lastListMs = now;
    ++region.listTries;
}

void RegionDirectory::refresh(u64 now) {
    refreshedMs = now;
    for (Region& region : regions) {
        if (!region.address.valid()) {
            // A valid future means that a look-up still runs. poll empties it with get, so a
            // failed name is tried again here.
            if (!region.lookUp.valid()) lookUp(region);
            continue;
        }
        sendStatus(region, now);
        if (region.state != Online && region.state != Full) continue;
        region.listing = false;
        askList(region, now);
    }
}

void RegionDirectory::poll(u64 now) {
    if (!started_) return;
    for (Region& region : regions) {
        // valid comes first because waiting on an emptied future is undefined. The wait of zero
        // seconds keeps poll from blocking.
        if (!region.lookUp.valid() ||
            region.lookUp.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            continue;
        region.address = region.lookUp.get();
        if (region.address.valid())
            sendStatus(region, now);
        else
            region.state = Offline;
    }
    corvane::Endpoint from;
    for (std::vector<u8> datagram; socket_.receiveFrom(from, datagram);) {
        const auto sender = std::ranges::find(regions | std::views::reverse, from, &Region::address);
        if (sender == regions.rend()) continue;
        try {
            hear(*sender, datagram, now);
        } catch (const corvane::DecodeError&) { // a stranger's, or damaged
        }
    }
    // Runs after the datagrams are read, so an answer that already lies in the socket counts
    // before its query can time out.
    for (Region& region : regions)
        if (region.address.valid()) runTimers(region, now);
}

void RegionDirectory::hear(Region& region, Bytes datagram, u64 now) {
    const auto type = corvane::rvType(datagram);
    // hearStatus takes the front of pending, so a reply with no open query is dropped. Decoding
    // comes before any change to the region: a DecodeError leaves it as it was.
    if (type == corvane::RvType::StatusReply && !region.pending.empty())
        hearStatus(region, corvane::decodeStatusReply(datagram), now);
    if (type == corvane::RvType::ListReply && region.listing)
        hearList(region, corvane::decodeListReply(datagram), now);
}

void RegionDirectory::nameAfter(Region& region, const std::string& code) {
    if (region.region.code.empty()) region.region.code = corvane::normalizeRegion(code);
    if (region.region.label.empty()) region.region.label = builtInLabel(region.region.code);
}

void RegionDirectory::hearStatus(Region& region, const std::string& text, u64 now) {
    // A reply counts for the oldest open query. With queries at 1000 and 1200 and the first lost,
    // a reply at 1240 gives 240 instead of 40; keeping the minimum lets a later, shorter sample
    // replace it.
    const int ping = static_cast<int>(now - region.pending.front());
    region.pending.erase(region.pending.begin());
    ++region.answers;
    region.lost = 0;
    region.pingMs = region.pingMs < 0 ? ping : std::min(region.pingMs, ping);
    nameAfter(region, valueOf(text, "region"));
    const std::string rooms = valueOf(text, "rooms");
    region.rooms = 0;
    // from_chars leaves its target alone when it fails, so a missing or unreadable number stays at
    // the 0 set above.
    std::from_chars(rooms.data(), rooms.data() + rooms.size(), region.rooms);
    const bool wasSilent = region.state == Pending || region.state == Offline;
    region.state = valueOf(text, "full") == "1" ? Full : Online;
    if (wasSilent) askList(region, now);
}

void RegionDirectory::hearList(Region& region, corvane::ListReplyMsg reply, u64 now) {
    if (reply.offset != region.listOffset) return; // an old page once more
    nameAfter(region, reply.region);
    // Moves the elements out but leaves the vector's length, so the test for an empty page below
    // still holds.
    std::ranges::move(reply.rooms, std::back_inserter(region.collecting));
    region.listTries = 0;
    const std::size_t wanted = std::min<std::size_t>(reply.total, kMostGames);
    // An empty page ends the list even short of the total; otherwise the same offset would be
    // asked for again. The cap is tested per page, so the last page may exceed it: 390 games plus
    // 30 make 420.
    if (reply.rooms.empty() || region.collecting.size() >= wanted) {
        region.games = std::exchange(region.collecting, {});
        region.listing = false;
        region.listed = true;
    } else {
        region.listOffset = static_cast<u16>(region.collecting.size());
        askList(region, now);
    }
}

void RegionDirectory::runTimers(Region& region, u64 now) {
    while (!region.pending.empty() && now - region.pending.front() > kStatusTimeoutMs) {
        region.pending.erase(region.pending.begin());
        ++region.lost;
    }
    // An address found at 1000 is asked at 1000, 1200 and 1400. An answer sets lost back to 0, so
    // a query lost before it is made up for by another.
    if (static_cast<int>(region.pending.size()) + region.answers + region.lost < kFirstQueries &&
        now - region.lastStatusMs >= kStatusGapMs)
        sendStatus(region, now);
    if (region.lost >= kLostToOffline) {
        region.state = Offline;
        region.listing = false;
    } else if (region.listing && now - region.lastListMs >= kListRetryMs) {
        // Each page is asked for up to four times, as hearList resets the count. After that games
        // keeps the previous complete list.
        if (region.listTries < kListTries)
            askList(region, now);
        else
            region.listing = false;
    }
}

bool RegionDirectory::settled() const {
    // Without started_ an empty directory would count as settled before start.
    return started_ && !std::ranges::contains(regions, Pending, &Region::state);
}

bool RegionDirectory::anyOnline() const {
    return std::ranges::any_of(
        regions, [](State state) { return state == Online || state == Full; }, &Region::state);
}

int RegionDirectory::best() const {
    int best = -1;
    for (int i = 0; i < std::ssize(regions); ++i)
        if (regions[i].state == Online && (best < 0 || regions[i].pingMs < regions[best].pingMs)) best = i;
    return best;
}

int RegionDirectory::find(const std::string& code) const {
    // A region that has not yet learned its code holds an empty one, which an empty search must
    // not match.
    for (int i = 0; i < std::ssize(regions) && !code.empty(); ++i)
        if (regions[i].region.code == code) return i;
    return -1;
}

std::vector<RegionDirectory::Game> RegionDirectory::games() const {
    std::vector<Game> all;
    for (int i = 0; i < std::ssize(regions); ++i)
        if (regions[i].state != Offline)
            for (const corvane::RoomListing& room : regions[i].games) all.push_back({room, i});
    std::ranges::stable_sort(all, {}, [this](const Game& game) { return regions[game.region].pingMs; });
    return all;
}

} // namespace vyr::net
