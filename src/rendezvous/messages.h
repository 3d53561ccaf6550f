// What the game and a rendezvous server say to each other, one message in a datagram. Decoders throw
// DecodeError for anything malformed.
#pragma once

#include "rendezvous/udp.h"

#include <cstdint>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

namespace corvane {

inline constexpr std::uint16_t kServerPort = 47200;
inline constexpr std::size_t kMaxCandidates = 4, kMaxRoster = 8;

enum class RvType : std::uint8_t {
    HostRegister = 1,
    RoomState,
    Join,
    JoinState,
    Leave,
    List,
    ListReply,
    RelaySend,
    RelayData,
    Punch,
    StatusQuery,
    StatusReply
};

enum class RvError : std::uint8_t {
    Ok,
    NoSuchRoom,
    WrongPassword,
    RoomFull,
    AlreadyStarted,
    VersionMismatch,
    TooManyAttempts,
    ServerFull,
    TooManyRooms,
    BadRequest
};
const char* rvErrorText(RvError error);

struct DecodeError : std::runtime_error {
    using runtime_error::runtime_error;
};

enum RoomFlags : std::uint8_t { kPublicRoom = 1, kPasswordSet = 2, kJoinable = 4 };

struct HostRegisterMsg { // a host's, answered by RoomState; repeated, it keeps the room alive
    std::uint64_t sessionId = 0;
    std::uint32_t protocol = 0;
    std::uint8_t flags = kPublicRoom | kJoinable;
    std::uint64_t passwordHash = 0; // 0: no password
    std::uint8_t mode = 0, players = 1, capacity = 2;
    std::string name{}, map{}, version{};
    std::vector<Endpoint> candidates{}; // the sender's addresses in his own network
    std::vector<std::uint8_t> roster{};
};

struct MemberInfo {
    std::uint8_t member = 0;  // 0: the host
    Endpoint publicAddress{}; // as the server sees it
    std::vector<Endpoint> candidates{};
};

struct RoomStateMsg {
    RvError error = RvError::Ok;
    std::string region{}, code{};
    std::uint64_t roomKey = 0;
    Endpoint publicAddress{};
    std::vector<MemberInfo> members{};
};

struct JoinMsg { // answered by JoinState
    std::uint64_t sessionId = 0;
    std::uint32_t protocol = 0;
    std::string code{};
    std::uint64_t passwordHash = 0;
    std::vector<Endpoint> candidates{};
};

struct JoinStateMsg {
    RvError error = RvError::Ok;
    std::string region{}, code{};
    std::uint8_t memberId = 0;
    std::uint64_t roomKey = 0;
    Endpoint publicAddress{};
    MemberInfo host{};
    std::vector<MemberInfo> members{};
};

struct LeaveMsg {
    std::uint64_t sessionId = 0;
};

struct ListMsg {
    std::uint32_t protocol = 0;
    std::uint16_t offset = 0; // of the first room wanted
};

struct RoomListing {
    std::string code{}, name{}, map{}, version{};
    std::uint8_t mode = 0, players = 0, capacity = 0, flags = 0;
    std::uint32_t protocol = 0;
};

struct ListReplyMsg {
    std::string region{};
    std::uint16_t total = 0, offset = 0;
    std::vector<RoomListing> rooms{};
};

struct PunchMsg { // between members: a probe, and its answer with the same time
    std::uint64_t roomKey = 0;
    std::uint8_t from = 0, to = 0;
    bool reply = false;
    std::uint32_t timeMs = 0;
};

struct RelaySendMsg { // what follows it in the datagram goes to the member
    std::uint64_t sessionId = 0;
    std::uint8_t member = 0;
};

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

std::optional<RvType> rvType(ByteView datagram); // nothing: no message of this protocol

Bytes encode(const HostRegisterMsg& message);
Bytes encode(const RoomStateMsg& message);
Bytes encode(const JoinMsg& message);
Bytes encode(const JoinStateMsg& message);
Bytes encode(const LeaveMsg& message);
Bytes encode(const ListMsg& message);
Bytes encode(const ListReplyMsg& message);
Bytes encode(const PunchMsg& message);
Bytes encodeRelaySend(std::uint64_t sessionId, std::uint8_t member, ByteView payload);
Bytes encodeRelayData(std::uint8_t member, ByteView payload);
Bytes encodeStatusQuery();
Bytes encodeStatusReply(const std::string& text);

HostRegisterMsg decodeHostRegister(ByteView datagram);
RoomStateMsg decodeRoomState(ByteView datagram);
JoinMsg decodeJoin(ByteView datagram);
JoinStateMsg decodeJoinState(ByteView datagram);
LeaveMsg decodeLeave(ByteView datagram);
ListMsg decodeList(ByteView datagram);
ListReplyMsg decodeListReply(ByteView datagram);
PunchMsg decodePunch(ByteView datagram);
RelaySendMsg decodeRelaySend(ByteView datagram, std::size_t& payloadAt);
std::uint8_t decodeRelayData(ByteView datagram, std::size_t& payloadAt); // gives the sender
std::string decodeStatusReply(ByteView datagram);

} // namespace corvane
