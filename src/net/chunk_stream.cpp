/*
 * Carries a growing run of bytes as numbered chunks over a connection that may lose or reorder
 * them. On the sending side, poll refills a byte budget, repeats chunks whose acknowledgement is
 * late, then sends new ones within the window. The receiver appends chunks strictly in order and
 * answers with the next index it needs and a bitmap of later ones, by which onAck moves the window
 * on.
 */
#include "net/chunk_stream.h"

#include <algorithm>

namespace vyr::net {

namespace {

constexpr u64 kSmallest = 64; // bytes that a datagram costs at least
constexpr u32 kAhead = 1024;  // chunks that a receiver keeps before their turn

} // namespace

u32 ChunkSender::chunkCount() const {
    // Until final is set more bytes may follow, so a part-filled chunk is held back.
    if (!final) return static_cast<u32>(data.size() / kChunk);
    // Empty data still makes one chunk, to carry the mark of the last.
    return data.empty() ? 1 : static_cast<u32>((data.size() + kChunk - 1) / kChunk);
}

u64 ChunkSender::bytesWanted(const XferLimits& limits) const {
    const u64 wanted = (u64{limits.window} + acked + 1) * kChunk;
    return final || wanted < data.size() ? 0 : wanted - data.size();
}

u64 ChunkSender::ackedBytes() const {
    return std::min<u64>(data.size(), u64{acked} * kChunk);
}

void ChunkSender::sendChunk(u32 index, const Send& send) {
    const std::size_t from = std::size_t{index} * kChunk;
    const Bytes bytes = Bytes(data).subspan(from, std::min(kChunk, data.size() - from));
    send(index, final && index + 1 == chunkCount(), bytes);
    tokens_ -= static_cast<double>(std::max<u64>(bytes.size(), kSmallest));
}

void ChunkSender::poll(u64 now, const XferLimits& limits, const Send& send) {
    const double capacity = std::max(0.05 * limits.bytesPerSecond, 4000.0);
    const double earned = static_cast<double>(now - lastRefill_) * limits.bytesPerSecond / 1000;
    // The first poll starts with a full budget; later ones never save up more than capacity.
    tokens_ = lastRefill_ == 0 ? capacity : std::min(tokens_ + earned, capacity);
    lastRefill_ = now;

    // A round trip of 100 ms gives 260 ms. The wait is multiplied by the number of sends, up to 4.
    const u64 timeout = rttMs_ < 30 ? 120 : static_cast<u64>(std::min(2 * rttMs_, 2940)) + 60;
    for (auto& [index, flight] : flights_) {
        if (flight.acked || now - flight.sentAt < std::min<u64>(flight.sends, 4) * timeout) continue;
        if (tokens_ < kChunk) break;
        sendChunk(index, send);
        flight.sentAt = now;
        ++flight.sends;
    }
    for (const u32 count = chunkCount(); next_ < count && next_ < limits.window + acked && tokens_ >= kChunk;
         ++next_) {
        sendChunk(next_, send);
        flights_[next_] = {.sentAt = now};
    }
}

void ChunkSender::sample(const Flight& flight, u64 now) {
    if (flight.sends == 1) // of one sent again nobody knows which arrived
        rttMs_ = (7 * rttMs_ + static_cast<int>(std::min<u64>(now - flight.sentAt, 5000))) / 8;
}

void ChunkSender::onAck(const XferAck& ack, u64 now) {
    // Bounded by next_, so an acknowledgement cannot cover chunks that were never sent.
    const auto end = flights_.lower_bound(std::min(next_, ack.next));
    for (auto flight = flights_.begin(); flight != end; flight = flights_.erase(flight))
        if (!flight->second.acked) sample(flight->second, now);
    acked = std::max(acked, std::min(next_, ack.next));
    for (unsigned bit = 0; bit < 256; ++bit) {
        if (!ack.has(bit)) continue;
        // Bit 0 stands for the chunk after ack.next, which is itself the one still needed.
        const auto flight = flights_.find(ack.next + 1 + bit);
        if (flight == flights_.end() || flight->second.acked) continue;
        sample(flight->second, now);
        flight->second.acked = true;
    }
    for (auto first = flights_.find(acked); first != flights_.end() && first->second.acked;
         first = flights_.find(acked)) {
        flights_.erase(first);
        ++acked;
    }
}

bool ChunkReceiver::onChunk(u32 index, bool last, Bytes chunk, u64 most) {
    started = true;
    // Computed in 64 bits, as a large index times kChunk could overflow 32.
    if (chunk.size() > kChunk || u64{index} * kChunk + chunk.size() > most) return false;
    if (last) {
        if (lastIndex >= 0 && lastIndex != index) return false;
        lastIndex = index;
    } else if (chunk.size() != kChunk || (lastIndex >= 0 && index > lastIndex)) {
        return false;
    }
    if (index < next || index - next >= kAhead) return true; // known, or too early: it will come again
    // Of duplicates the first copy stays.
    pending_.try_emplace(index, chunk.begin(), chunk.end());
    for (auto first = pending_.find(next); first != pending_.end(); first = pending_.find(++next)) {
        data.insert(data.end(), first->second.begin(), first->second.end());
        bytes += first->second.size();
        pending_.erase(first);
    }
    return true;
}

XferAck ChunkReceiver::ack(u32 session, XferStream stream) const {
    XferAck ack{.session = session, .stream = stream, .next = next};
    for (const auto& [index, chunk] : pending_)
        if (index - next - 1 < 256) ack.set(index - next - 1);
    return ack;
}

} // namespace vyr::net
