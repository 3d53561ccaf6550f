// A stream of bytes over datagrams that get lost: cut into chunks, sent at a measured pace, sent again until
// they are acknowledged, and put together in order.
#pragma once

#include "net/transfer_messages.h"

#include <functional>
#include <map>
#include <vector>

namespace vyr::net {

struct XferLimits {
    u32 bytesPerSecond, window; // chunks under way
};
constexpr XferLimits xferLimits(bool relayed) {
    return relayed ? XferLimits{24'576, 16} : XferLimits{3'145'728, 128};
}

struct ChunkSender {
    using Send = std::function<void(u32 index, bool last, Bytes bytes)>;

    u32 chunkCount() const;                          // that may be sent now
    u64 bytesWanted(const XferLimits& limits) const; // that the owner should append
    bool done() const { return final && acked >= chunkCount(); }
    u64 ackedBytes() const;
    void poll(u64 now, const XferLimits& limits, const Send& send);
    void onAck(const XferAck& ack, u64 now);

    std::vector<u8> data; // so far; only grows
    bool final = false;   // it will not grow any more
    u32 acked = 0;        // all before it have arrived

private:
    struct Flight {
        u64 sentAt = 0;
        u32 sends = 1;
        bool acked = false;
    };

    void sendChunk(u32 index, const Send& send);
    void sample(const Flight& flight, u64 now); // of the time to the receiver and back

    u32 next_ = 0; // the first never sent
    std::map<u32, Flight> flights_;
    double tokens_ = 0; // bytes that may be sent now
    u64 lastRefill_ = 0;
    int rttMs_ = 300;
};

struct ChunkReceiver {
    // False for a chunk that no honest sender sends.
    bool onChunk(u32 index, bool last, Bytes chunk, u64 most);
    XferAck ack(u32 session, XferStream stream) const;
    bool complete() const { return lastIndex >= 0 && next > lastIndex; }

    u32 next = 0; // all before it are delivered
    game::i64 lastIndex = -1;
    std::vector<u8> data; // delivered
    u64 bytes = 0;        // ever delivered; the owner may take some out of `data`
    bool started = false;

private:
    std::map<u32, std::vector<u8>> pending_;
};

} // namespace vyr::net
