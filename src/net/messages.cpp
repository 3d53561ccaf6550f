/*
 * Builds and checks the five bytes that begin each datagram, and encodes the messages for
 * greeting, refusal, start and abort on top of them. An encoder takes the writer from header and
 * appends its fields; a decoder takes the reader from body, which already stands behind the
 * header, and reads the same fields in the same order. The text helper cut and the check expectEnd
 * serve the lobby messages as well.
 */
#include "net/messages.h"

#include <algorithm>

namespace vyr::net {

using game::SaveError;
using game::SaveReader;
using game::SaveWriter;

static constexpr u32 kMagic = 0x4e525956; // "VYRN"

std::optional<MsgType> messageType(Bytes datagram) {
    // Four bytes of magic and one of type. Testing the length first lets a short datagram end in
    // an empty result before anything is read.
    if (datagram.size() < 5) return {};
    SaveReader in(datagram);
    if (in.u32() != kMagic) return {};
    const u8 type = in.u8();
    // Relies on the types being numbered without gaps from Hello to XferDone; a type added after
    // XferDone would be turned away until this bound moves with it.
    if (type < static_cast<u8>(MsgType::Hello) || type > static_cast<u8>(MsgType::XferDone)) return {};
    return static_cast<MsgType>(type);
}

SaveWriter header(MsgType type) {
    SaveWriter out;
    out.u32(kMagic);
    out.u8(static_cast<u8>(type));
    return out;
}

SaveReader body(Bytes datagram, MsgType type) {
    SaveReader in(datagram);
    // Read into a variable first, since the magic precedes the type in the datagram and the reads
    // must happen in that order.
    const u32 magic = in.u32();
    if (in.u8() != static_cast<u8>(type) || magic != kMagic) throw SaveError("net: unexpected message");
    return in;
}

void expectEnd(const SaveReader& in, const char* format) {
    if (in.left() > 0) throw SaveError(std::string(format) + ": trailing data");
}

std::string cut(std::string text, std::size_t bytes) {
    std::ranges::replace(text, '\n', ' ');
    if (text.size() <= bytes) return text;
    // text[bytes] is the first byte to go. If it continues a letter, the cut would split that
    // letter, so it moves back, at most three times, as a UTF-8 letter has no more continuation
    // bytes. Cutting "aé" (61 c3 a9) to 2 bytes finds a9, steps back to c3 and leaves "a".
    for (int i = 0; i < 3 && bytes > 0 && (text[bytes] & 0xc0) == 0x80; ++i) --bytes;
    text.resize(bytes);
    return text;
}

std::vector<u8> encodeHello(const HelloMsg& hello) {
    SaveWriter out = header(MsgType::Hello);
    out.u32(hello.protocol);
    out.u64(hello.rulesFingerprint);
    out.str(cut(hello.name, kLongestName));
    return std::move(out.buf);
}

HelloMsg decodeHello(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::Hello);
    HelloMsg hello;
    hello.protocol = in.u32();
    hello.rulesFingerprint = in.u64();
    hello.name = cut(in.str(), kLongestName);
    // Bytes after the name are tolerated, and the protocol and fingerprint are handed on unjudged:
    // comparing them is up to the caller.
    return hello;
}

std::vector<u8> encodeReject(const std::string& reason) {
    SaveWriter out = header(MsgType::Reject);
    out.str(reason);
    return std::move(out.buf);
}

std::string decodeReject(Bytes datagram) {
    return body(datagram, MsgType::Reject).str();
}

std::vector<u8> encodeStartMsg(int seat, const game::MpStart& start, const std::vector<std::string>& mesh) {
    SaveWriter out = header(MsgType::Start);
    out.u8(static_cast<u8>(seat));
    const std::vector<u8> record = encodeStart(start);
    // The length goes ahead of the record so that the decoder can hand decodeStart exactly its
    // bytes and find the mesh table behind them.
    out.u32(static_cast<u32>(record.size()));
    out.bytes(record.data(), record.size());
    const std::size_t count = std::min<std::size_t>(mesh.size(), 255);
    out.u8(static_cast<u8>(count));
    for (std::size_t i = 0; i < count; ++i) out.str(mesh[i]);
    return std::move(out.buf);
}

StartMsg decodeStartMsg(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::Start);
    StartMsg message;
    message.seat = in.u8();
    const u32 size = in.u32();
    // A length greater than the whole datagram can't be true and is refused before it is used to
    // take bytes.
    if (size > datagram.size()) throw SaveError("net: bad start size");
    message.start = game::decodeStart(in.take(size));
    const std::size_t players = message.start.players.size();
    // Also refuses a record without players, as even seat 0 is then out of range.
    if (static_cast<std::size_t>(message.seat) >= players) throw SaveError("net: bad player index");
    const u8 count = in.u8();
    // The table may be shorter than the list of players, or empty, so a user of mesh must check
    // its size before indexing by player.
    if (count > players) throw SaveError("net: bad mesh table");
    for (u8 i = 0; i < count; ++i) message.mesh.push_back(in.str());
    expectEnd(in, "net");
    return message;
}

std::vector<u8> encodeAbort(int seat, const std::string& reason) {
    SaveWriter out = header(MsgType::Abort);
    out.u8(static_cast<u8>(seat));
    out.str(reason);
    return std::move(out.buf);
}

std::pair<int, std::string> decodeAbort(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::Abort);
    // Any number from 0 to 255 can come back, since the message carries no count of players to
    // hold it against.
    const int seat = in.u8();
    return {seat, cut(in.str(), kLongestReason)};
}

} // namespace vyr::net
