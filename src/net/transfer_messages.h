// Messages that carry missing files from the host to a joining player. Each names its transfer, a number that
// the joining player chose.
#pragma once

#include "formats/data/transfer.h"
#include "net/messages.h"

#include <array>
#include <string>
#include <vector>

namespace vyr::net {

inline constexpr std::size_t kChunk = 1000; // bytes

struct XferRequest {
    u32 session = 0;
    u64 contentKey = 0;
    bool files = false;         // else the offer
    std::vector<bool> wanted{}; // of the manifest's entries
};
struct XferOffer {
    u32 session = 0;
    u64 contentKey = 0;
    bool ok = false;
    std::string error{}; // why not
    u32 entryCount = 0;
    u64 sendBytes = 0;
};
enum class XferStream : u8 { Manifest, Files };
struct XferChunk {
    u32 session = 0;
    XferStream stream{};
    u32 index = 0;
    bool last = false;
    Bytes data{}; // in the datagram
};
struct XferAck {
    u32 session = 0;
    XferStream stream{};
    u32 next = 0;              // all before it are here
    std::array<u8, 32> bits{}; // and these of the 256 after it

    bool has(unsigned bit) const { return bits[bit / 8] >> bit % 8 & 1; }
    void set(unsigned bit) { bits[bit / 8] |= static_cast<u8>(1 << bit % 8); }
};
struct XferCancel {
    u32 session = 0;
    std::string reason{};
};

u32 xferSessionOf(Bytes datagram); // 0 if there is none

std::vector<u8> encodeXferRequest(const XferRequest& request);
XferRequest decodeXferRequest(Bytes datagram);
std::vector<u8> encodeXferOffer(const XferOffer& offer);
XferOffer decodeXferOffer(Bytes datagram);
std::vector<u8> encodeXferChunk(const XferChunk& chunk);
XferChunk decodeXferChunk(Bytes datagram);
std::vector<u8> encodeXferAck(const XferAck& ack);
XferAck decodeXferAck(Bytes datagram);
std::vector<u8> encodeXferCancel(const XferCancel& cancel);
XferCancel decodeXferCancel(Bytes datagram);
std::vector<u8> encodeXferDone(u32 session);

std::vector<u8> encodeTransferManifest(const formats::TransferManifest& manifest);
formats::TransferManifest decodeTransferManifest(Bytes bytes);

} // namespace vyr::net
