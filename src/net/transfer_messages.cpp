/*
 * Turns the messages of a file transfer into datagrams and back, and the manifest into plain bytes
 * and back. Each message begins with what start() writes, the type's header and then the session,
 * so xferSessionOf() can read the session without decoding the rest. Each decoder reads its fields
 * in the order its encoder wrote them, so a change to one side needs the same change to the other.
 * Values out of range end in a SaveError.
 */
#include "net/transfer_messages.h"

namespace vyr::net {

using formats::TransferEntry;
using formats::TransferManifest;
using game::SaveError;
using game::SaveReader;
using game::SaveWriter;

namespace {

// Only the decoder holds to these limits, so whoever fills a manifest must keep within them for it
// to be readable.
constexpr std::size_t kLongestEntry = 300, kLongestPath = 240;

SaveWriter start(MsgType type, u32 session) {
    SaveWriter out = header(type);
    out.u32(session);
    return out;
}

std::string limited(SaveReader& in, std::size_t most) {
    std::string text = in.str();
    if (text.size() > most) throw SaveError("transfer: string too long");
    return text;
}

XferStream streamOf(u8 value, const char* complaint) {
    if (value > 1) throw SaveError(complaint);
    return static_cast<XferStream>(value);
}

} // namespace

// The session lies in bytes 5 to 8, so 9 bytes are the least that hold it. The type is not looked
// at, and a session of 0 looks the same as none.
u32 xferSessionOf(Bytes datagram) {
    return datagram.size() < 9 ? 0 : SaveReader(datagram.subspan(5)).u32();
}

std::vector<u8> encodeXferRequest(const XferRequest& request) {
    SaveWriter out = start(MsgType::XferRequest, request.session);
    out.u64(request.contentKey);
    out.u8(request.files);
    out.u32(static_cast<u32>(request.wanted.size()));
    std::vector<u8> flags((request.wanted.size() + 7) / 8);
    // Lowest bit first: entry 10 is bit 2 of byte 1, and 10 entries need (10 + 7) / 8 = 2 bytes.
    for (std::size_t i = 0; i < request.wanted.size(); ++i)
        if (request.wanted[i]) flags[i / 8] |= static_cast<u8>(1 << i % 8);
    out.bytes(flags.data(), flags.size());
    return std::move(out.buf);
}

XferRequest decodeXferRequest(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::XferRequest);
    XferRequest request;
    request.session = in.u32();
    request.contentKey = in.u64();
    const u8 kind = in.u8();
    const u32 count = in.u32();
    // Must stand before the count is used: 4294967295 + 7 would wrap to 6 in 32 bits, so no flag
    // bytes would be taken for a huge `wanted`.
    if (count > formats::kMostTransferFiles || kind > 1) throw SaveError("transfer: bad request");
    request.files = kind == 1;
    const Bytes flags = in.take((count + 7) / 8);
    request.wanted.resize(count);
    for (u32 i = 0; i < count; ++i) request.wanted[i] = flags[i / 8] >> i % 8 & 1;
    return request;
}

std::vector<u8> encodeXferOffer(const XferOffer& offer) {
    SaveWriter out = start(MsgType::XferOffer, offer.session);
    out.u64(offer.contentKey);
    out.u8(offer.ok);
    // decodeXferOffer() refuses a longer text, and the whole offer with it.
    out.str(cut(offer.error, kLongestReason));
    out.u32(offer.entryCount);
    out.u64(offer.sendBytes);
    return std::move(out.buf);
}

XferOffer decodeXferOffer(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::XferOffer);
    XferOffer offer;
    offer.session = in.u32();
    offer.contentKey = in.u64();
    offer.ok = in.u8() != 0;
    offer.error = limited(in, kLongestReason);
    offer.entryCount = in.u32();
    offer.sendBytes = in.u64();
    return offer;
}

std::vector<u8> encodeXferChunk(const XferChunk& chunk) {
    SaveWriter out = start(MsgType::XferChunk, chunk.session);
    out.u8(static_cast<u8>(chunk.stream));
    out.u32(chunk.index);
    out.u8(chunk.last);
    out.u16(static_cast<u16>(chunk.data.size()));
    out.bytes(chunk.data.data(), chunk.data.size());
    return std::move(out.buf);
}

XferChunk decodeXferChunk(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::XferChunk);
    XferChunk chunk;
    chunk.session = in.u32();
    const u8 stream = in.u8();
    chunk.index = in.u32();
    chunk.last = in.u8() != 0;
    const u16 size = in.u16();
    // A size of 1001 turns the stream into 2, which streamOf() refuses, so one check and one
    // complaint serve both fields. It comes before the bytes are taken.
    chunk.stream = streamOf(size > kChunk ? u8{2} : stream, "transfer: bad chunk");
    // A view and no copy, so the datagram must stay unchanged for as long as the chunk is used.
    chunk.data = in.take(size);
    return chunk;
}

std::vector<u8> encodeXferAck(const XferAck& ack) {
    SaveWriter out = start(MsgType::XferAck, ack.session);
    out.u8(static_cast<u8>(ack.stream));
    out.u32(ack.next);
    out.bytes(ack.bits.data(), ack.bits.size());
    return std::move(out.buf);
}

XferAck decodeXferAck(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::XferAck);
    XferAck ack;
    ack.session = in.u32();
    const u8 stream = in.u8();
    ack.next = in.u32();
    in.bytes(ack.bits.data(), ack.bits.size());
    ack.stream = streamOf(stream, "transfer: bad ack");
    return ack;
}

std::vector<u8> encodeXferCancel(const XferCancel& cancel) {
    SaveWriter out = start(MsgType::XferCancel, cancel.session);
    out.str(cut(cancel.reason, kLongestReason));
    return std::move(out.buf);
}

XferCancel decodeXferCancel(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::XferCancel);
    XferCancel cancel;
    cancel.session = in.u32();
    cancel.reason = limited(in, kLongestReason);
    return cancel;
}

std::vector<u8> encodeXferDone(u32 session) {
    // The session is all it carries, so xferSessionOf() is enough to read it.
    return start(MsgType::XferDone, session).buf;
}

std::vector<u8> encodeTransferManifest(const TransferManifest& manifest) {
    SaveWriter out;
    out.u64(manifest.contentKey);
    out.u32(static_cast<u32>(manifest.entries.size()));
    for (const TransferEntry& entry : manifest.entries) {
        out.str(entry.name);
        out.str(entry.path);
        out.u64(entry.size);
        out.u64(entry.hash);
        out.u8(entry.notSent);
        out.str(entry.dataPath);
    }
    return std::move(out.buf);
}

TransferManifest decodeTransferManifest(Bytes bytes) {
    SaveReader in(bytes);
    TransferManifest manifest;
    manifest.contentKey = in.u64();
    const u32 count = in.u32();
    // The same limit as in decodeXferRequest(), so a request can hold a flag for each entry of an
    // accepted manifest.
    if (count > formats::kMostTransferFiles) throw SaveError("transfer: too many files");
    for (u32 i = 0; i < count; ++i) {
        TransferEntry& entry = manifest.entries.emplace_back();
        entry.name = limited(in, kLongestEntry);
        entry.path = limited(in, kLongestPath);
        entry.size = in.u64();
        entry.hash = in.u64();
        const u8 notSent = in.u8();
        if (notSent > 1) throw SaveError("transfer: bad entry");
        entry.notSent = notSent == 1;
        entry.dataPath = limited(in, kLongestPath);
    }
    // A manifest must be used up exactly: a count of 2 before three entries is refused.
    if (in.left() > 0) throw SaveError("transfer: trailing bytes");
    return manifest;
}

} // namespace vyr::net
