// What every datagram of the game begins with, and the messages that open and close a game.
//
// Decoders throw game::SaveError; whoever receives such a datagram drops it.
#pragma once

#include "game/saves/mp_start.h"
#include "game/saves/serializer.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace vyr::net {

using game::i32;
using game::u16;
using game::u32;
using game::u64;
using game::u8;
using Bytes = std::span<const u8>;

inline constexpr u32 kProtocol = 1028; // players of one game run the same

enum class MsgType : u8 {
    Hello = 1, // a joining player, until the host answers
    Welcome,   // reserved
    Reject,
    Start,
    Tick,
    Abort,
    LobbyState,
    LobbyClient,
    Query, // to find games on the local network
    Beacon,
    XferRequest, // these six carry files
    XferOffer,
    XferChunk,
    XferAck,
    XferCancel,
    XferDone,
};

std::optional<MsgType> messageType(Bytes datagram); // never throws
game::SaveWriter header(MsgType type);
// After the header; throws when the type is another.
game::SaveReader body(Bytes datagram, MsgType type);
void expectEnd(const game::SaveReader& in, const char* format); // "net", "lobby": names the complaint
// Names and lines are cut to a number of bytes, between two letters of UTF-8. Line breaks become blanks: one
// player's line could cover the others' display.
std::string cut(std::string text, std::size_t bytes);

inline constexpr std::size_t kLongestName = 32, kLongestReason = 200;

struct HelloMsg {
    u32 protocol = kProtocol;
    u64 rulesFingerprint = 0;
    std::string name;
};
std::vector<u8> encodeHello(const HelloMsg& hello);
HelloMsg decodeHello(Bytes datagram);

std::vector<u8> encodeReject(const std::string& reason);
std::string decodeReject(Bytes datagram);

struct StartMsg {
    int seat = 0; // the receiver's, among the players
    game::MpStart start;
    // How the receiver reaches each player: empty (not at all), "@host", or an address of the transport.
    std::vector<std::string> mesh;
};
std::vector<u8> encodeStartMsg(int seat, const game::MpStart& start, const std::vector<std::string>& mesh);
StartMsg decodeStartMsg(Bytes datagram);

std::vector<u8> encodeAbort(int seat, const std::string& reason);
std::pair<int, std::string> decodeAbort(Bytes datagram);

} // namespace vyr::net
