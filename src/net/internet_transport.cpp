/*
 * Enters an online room as host or joiner through a rendezvous server and keeps the membership
 * alive. open() must come first, as it resolves the server's address and opens the socket; host()
 * or join() then sends a registration, which service(), run from receive(), repeats until the
 * server answers and afterwards as a keep-alive. Answers pass through hearServer(), which moves
 * the state from Registering to InRoom and fills peers_, shared with the code that looks for
 * direct paths. An index in peers_ is the peer number callers use; entries are appended and not
 * removed, so a number keeps its meaning until join() resets the list.
 */
#include "net/internet_transport.h"

#include "net/clock.h"
#include "rendezvous/room_code.h"
#include "switches/switches.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdlib>
#include <random>
#include <string_view>

namespace vyr::net {

using corvane::RvError;
using corvane::RvType;

namespace {

constexpr u64 kRegisterTimeoutMs = 5000, kRegisterRetryMs = 400, kKeepAliveMs = 2000, kServerLostMs = 15'000;
constexpr std::string_view kMeshPrefix = "member#";

// The clock is mixed in because std::random_device may be deterministic on some platforms. Zero is
// never returned; 1 takes its place.
u64 randomId() {
    std::random_device random;
    const u64 id = (u64{random()} << 32 | random()) ^
                   static_cast<u64>(std::chrono::steady_clock::now().time_since_epoch().count());
    return id == 0 ? 1 : id;
}

} // namespace

std::string onlineServerUnavailable(const std::string& server) {
    return "Online server not available (" + server + ")";
}

InternetTransport::InternetTransport() : sessionId_(randomId()) {
    const char* const off = switchValue("VYR_NET_NO_PUNCH");
    // Unset, empty or starting with 0 leaves punching on; VYR_NET_NO_PUNCH=1 turns it off.
    punchEnabled = !off || *off == 0 || *off == '0';
}

u64 InternetTransport::now() const {
    return clock ? clock() : clockMs();
}

void InternetTransport::fail(std::string why) {
    state = Failed;
    error = std::move(why);
}

// --- Entering a room ---------------------------------------------------------------------------------------

bool InternetTransport::open(const std::string& serverText, std::string& failure) {
    server = serverText;
    if (!corvane::resolveEndpoint(server, corvane::kServerPort, serverAddress_, failure)) {
        failure = onlineServerUnavailable(server) + ": " + failure;
        return false;
    }
    return socket_.open(0, failure);
}

void InternetTransport::host(const OnlineRoom& description) {
    role = Host;
    room = description;
    passwordHash_ = corvane::passwordHash(room.password);
    state = Registering;
    registerStartMs_ = now();
    sendRegistration();
}

void InternetTransport::join(const std::string& text, const std::string& password) {
    role = Joiner;
    if (!corvane::parseRoomCode(text, region, joinCode_)) joinCode_.clear();
    roomCode = joinCode_;
    passwordHash_ = corvane::passwordHash(password);
    state = Registering;
    registerStartMs_ = now();
    // Peer 0 exists before the server answers, with member number 0 and not yet known, so
    // service() passes him over until learn() has his addresses. hearServer() relies on this
    // entry.
    peers_.assign(1, Peer{}); // the host
    if (joinCode_.empty())
        fail("Not a room code: \"" + text + "\" (e.g. EU-K7QZ3M)");
    else
        sendRegistration();
}

void InternetTransport::leave() {
    // May be called repeatedly: the destructor comes here too, and left_ keeps it from sending
    // again.
    if (left_ || role == None || !socket_.isOpen()) return;
    left_ = true;
    for (int i = 0; i < 2; ++i) sendServer(encode(corvane::LeaveMsg{sessionId_})); // one may get lost
}

std::vector<corvane::Endpoint> InternetTransport::localCandidates() const {
    std::vector<corvane::Endpoint> candidates;
    for (const std::uint32_t ip : corvane::localIPv4Addresses())
        if (candidates.size() < corvane::kMaxCandidates) candidates.push_back({ip, socket_.localPort()});
    return candidates;
}

void InternetTransport::sendRegistration() {
    // Each registration carries the whole description, so a change whose datagram is lost still
    // arrives with a later keep-alive.
    roomDirty_ = false;
    lastRegistrationMs_ = now();
    if (role == Host)
        sendServer(encode(corvane::HostRegisterMsg{
            .sessionId = sessionId_,
            .protocol = kProtocol,
            .flags = static_cast<u8>((room.publicRoom ? corvane::kPublicRoom : 0) |
                                     (room.password.empty() ? 0 : corvane::kPasswordSet) |
                                     (room.joinable ? corvane::kJoinable : 0)),
            .passwordHash = passwordHash_,
            .mode = room.mode,
            .players = room.players,
            .capacity = room.capacity,
            .name = room.name,
            .map = room.map,
            .version = room.version,
            .candidates = localCandidates(),
            .roster = room.roster}));
    if (role == Joiner)
        sendServer(
            encode(corvane::JoinMsg{sessionId_, kProtocol, joinCode_, passwordHash_, localCandidates()}));
}

void InternetTransport::updateRoom(int players, int capacity, bool joinable) {
    // Clamped before narrowing: a bare cast would turn 300 into 44.
    const u8 seated = static_cast<u8>(std::clamp(players, 0, 255));
    const u8 most = static_cast<u8>(std::clamp(capacity, 0, 255));
    if (seated == room.players && most == room.capacity && joinable == room.joinable) return;
    room.players = seated;
    room.capacity = most;
    room.joinable = joinable;
    roomDirty_ = true;
}

void InternetTransport::setRoomDetails(u8 mode, const std::string& map, const std::vector<u8>& roster) {
    if (mode == room.mode && map == room.map && roster == room.roster) return;
    room.mode = mode;
    room.map = map;
    room.roster = roster;
    roomDirty_ = true;
}

bool InternetTransport::serverLost() const {
    return state == InRoom && now() - lastServerHeardMs_ > kServerLostMs;
}

// --- What the server says ----------------------------------------------------------------------------------

void InternetTransport::enterRoom(const std::string& code, const std::string& inRegion, u64 key, u8 self) {
    roomCode = code;
    region = inRegion;
    roomKey_ = key;
    memberId_ = self;
    // An answer that arrives after the timeout fills the fields but does not bring a Failed
    // transport back.
    if (state == Registering) state = InRoom;
}

bool InternetTransport::refused(RvError code) {
    // Only an attempt to enter can fail this way. Once in the room, an error answer is discarded
    // and the state stays InRoom.
    if (code != RvError::Ok && state == Registering) fail(corvane::rvErrorText(code));
    return code != RvError::Ok;
}

bool InternetTransport::hearServer(int& peer, std::vector<u8>& datagram) {
    const auto type = corvane::rvType(datagram);
    if (!type) return false;
    lastServerHeardMs_ = now();
    if (type == RvType::RelayData) {
        std::size_t payloadAt = 0;
        // True, because a member's datagram can arrive before the server's list names him; he then
        // has a number but no addresses until learn().
        peer = peerOfMember(corvane::decodeRelayData(datagram, payloadAt), true);
        if (peer < 0) return false;
        datagram.erase(datagram.begin(), datagram.begin() + static_cast<std::ptrdiff_t>(payloadAt));
        // Under the relay header may lie a punch instead of game data; it serves to measure the
        // way through the server and is not handed on.
        if (corvane::rvType(datagram) != RvType::Punch) return true;
        hearPunch(serverAddress_, datagram, true);
        return false;
    }
    std::vector<corvane::MemberInfo> members;
    if (type == RvType::JoinState && role == Joiner) {
        corvane::JoinStateMsg answer = corvane::decodeJoinState(datagram);
        if (refused(answer.error)) return false;
        // Has to come before the loop below: peerOfMember() needs memberId_ to pass over this
        // player's own entry, and refuses a joiner new peers until InRoom.
        enterRoom(answer.code, answer.region, answer.roomKey, answer.memberId);
        learn(peers_[0], answer.host);
        members = std::move(answer.members);
    } else if (type == RvType::RoomState && role == Host) {
        corvane::RoomStateMsg answer = corvane::decodeRoomState(datagram);
        if (refused(answer.error)) return false;
        enterRoom(answer.code, answer.region, answer.roomKey, 0);
        members = std::move(answer.members);
    }
    for (const corvane::MemberInfo& member : members)
        if (const int found = peerOfMember(member.member, true); found >= 0) learn(peers_[found], member);
    return false;
}

void InternetTransport::learn(Peer& peer, const corvane::MemberInfo& info) {
    peer.publicAddress = info.publicAddress;
    peer.candidates = info.candidates;
    // The addresses are renewed each time, but only the first call starts the punch window;
    // otherwise repeated lists could keep an unreachable peer Connecting for good.
    if (peer.known) return;
    peer.known = true;
    peer.punchStartMs = now();
    peer.lastPingMs = 0;
}

int InternetTransport::peerOfMember(u8 member, bool create) {
    const auto found = std::ranges::find(peers_, member, &Peer::member);
    if (found != peers_.end()) return static_cast<int>(found - peers_.begin());
    if (!create || role == None || member == memberId_ || (role == Joiner && state != InRoom)) return -1;
    // Growing the vector may move the peers, so no Peer reference may be held across this call.
    peers_.push_back({.member = member});
    return static_cast<int>(peers_.size()) - 1;
}

void InternetTransport::service() {
    const u64 time = now();
    lastServiceMs_ = time;
    if (role == None || left_ || state == Failed) return;
    if (state == Registering && time - registerStartMs_ > kRegisterTimeoutMs) {
        fail(onlineServerUnavailable(server));
        return;
    }
    // What is relayed doesn't count: the server keeps a room for as long as its host registers it.
    const u64 silence = time - lastRegistrationMs_;
    // While registering, the request is repeated every 400 ms up to the limit of 5 s. In the room
    // a change goes out on the next run, and without changes a registration follows about every 2
    // s.
    if (state == Registering ? silence >= kRegisterRetryMs : roomDirty_ || silence >= kKeepAliveMs)
        sendRegistration();
    for (Peer& peer : peers_)
        if (peer.known) servicePeer(peer, time);
}

// --- Names of peers ----------------------------------------------------------------------------------------

int InternetTransport::memberOf(int peer) const {
    return knownPeer(peer) ? peers_[static_cast<std::size_t>(peer)].member : -1;
}

int InternetTransport::peerForMember(int member) {
    // Checked before narrowing, or 256 would become 0, the host.
    return member >= 0 && member <= 255 ? peerOfMember(static_cast<u8>(member), true) : -1;
}

std::string InternetTransport::meshAddress(int peer) const {
    // Peer numbers are local to each machine, so the address names the member instead: member 3
    // gives "member#3".
    return knownPeer(peer) ? std::string(kMeshPrefix) + std::to_string(memberOf(peer)) : "";
}

std::function<int(const std::string&)> InternetTransport::meshResolver() {
    // The returned function holds this, so it must not outlive the transport.
    return [this](const std::string& address) {
        if (!address.starts_with(kMeshPrefix)) return -1;
        const std::string_view digits = std::string_view(address).substr(kMeshPrefix.size());
        unsigned member = 0;
        const auto [end, problem] = std::from_chars(digits.data(), digits.data() + digits.size(), member);
        const bool number = problem == std::errc() && end == digits.data() + digits.size();
        // "3x", "-1" and an empty rest are no numbers; "0003" is refused for its length, and "300"
        // by peerForMember().
        return number && digits.size() <= 3 ? peerForMember(static_cast<int>(member)) : -1;
    };
}

std::string InternetTransport::peerName(int peer) const {
    if (!knownPeer(peer)) return "";
    const int member = memberOf(peer);
    const std::string name = member == 0 ? "the host" : "player " + std::to_string(member);
    switch (path(peer)) {
    case Relayed: return name + " (relay)";
    case Direct: return name + " (direct)";
    default: return name + " (room " + corvane::displayRoomCode(region, roomCode) + ")";
    }
}

} // namespace vyr::net
