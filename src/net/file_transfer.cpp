/*
 * Carries files from the host to a joiner in two streams, first the packed list, then the chosen
 * files one behind another. The host's offer starts it. The joiner asks until it comes, reads the
 * list, lets a hook choose, and asks for those entries by their position in the list. Each end
 * moves its own state on from incoming datagrams and from polling, and datagrams may be lost or
 * repeated, so every step has to stand being said twice. A failure can come from deep inside a
 * step, so callers look at the state again before they go on.
 */
#include "net/file_transfer.h"

#include "formats/data/bytes.h"

#include <algorithm>

namespace vyr::net {

using formats::TransferEntry;
using game::SaveError;
using game::SaveReader;
using game::SaveWriter;

namespace {

// Index, size, deflated flag and packed length: 4 + 4 + 1 + 4. produce() writes them and
// parseFile() reads them, so all three change together.
constexpr std::size_t kHead = 13;             // bytes before each file in the stream
// Holds for the list as it arrives and again for its unpacked size.
constexpr std::size_t kLongestList = 4 << 20; // bytes

// What is packed only when that makes it smaller.
struct Packed {
    // May empty the caller's vector, so whatever needs its size or content has to come before.
    explicit Packed(std::vector<u8>& raw) : deflated(formats::deflateZlib(raw, bytes)) {
        if (!deflated) bytes = std::move(raw);
    }
    // Must stay declared before the flag: members are built in this order, and building the flag
    // fills these bytes.
    std::vector<u8> bytes;
    bool deflated;
};

// The size is the one the other end announced; bytes that were not deflated must match it exactly.
bool unpack(Bytes payload, bool deflated, std::size_t size, std::vector<u8>& out) {
    if (deflated) return formats::inflateZlib(payload, size, out);
    out.assign(payload.begin(), payload.end());
    return out.size() == size;
}

} // namespace

// The first end counts: a later failure changes neither the state nor the reason. The notice goes
// out three times because nothing acknowledges it.
void FileTransfer::fail(const std::string& reason, bool notify) {
    if (ended()) return;
    state = Failed;
    error = reason;
    for (int i = 0; notify && i < 3; ++i) send(encodeXferCancel({session, reason}));
}

// --- The host's end ----------------------------------------------------------------------------------------

FileSender::FileSender(Transport& transport, int joiner, u32 number, formats::TransferManifest manifest,
                       Reader reader, u64 now)
    : FileTransfer(transport, joiner, number, now), manifest_(std::move(manifest)),
      reader_(std::move(reader)) {
    // Goes out even when there is nothing to send, since it carries the error to the joiner. That
    // is why the failure below sends no notice of its own.
    sendOffer(now);
    if (!manifest_.error.empty() || manifest_.entries.empty()) {
        fail(manifest_.error.empty() ? "nothing to send" : manifest_.error, false);
        return;
    }
    std::vector<u8> list = encodeTransferManifest(manifest_);
    SaveWriter out;
    // Taken before packing, which may move the list away. No packed length follows, because the
    // list fills the rest of its stream.
    out.u32(static_cast<u32>(list.size()));
    const Packed packed(list);
    out.u8(packed.deflated);
    out.bytes(packed.bytes.data(), packed.bytes.size());
    list_.data = std::move(out.buf);
    list_.final = true;
}

void FileSender::sendOffer(u64 now) {
    lastOffer_ = now;
    send(encodeXferOffer({.session = session,
                          .contentKey = manifest_.contentKey,
                          .ok = manifest_.error.empty() && !manifest_.entries.empty(),
                          .error = manifest_.error,
                          .entryCount = static_cast<u32>(manifest_.entries.size()),
                          .sendBytes = manifest_.sendBytes()}));
}

void FileSender::onMessage(MsgType type, Bytes datagram, u64 now) try {
    if (xferSessionOf(datagram) != session) return;
    if (type == MsgType::XferCancel)
        return fail("the joiner cancelled: " + decodeXferCancel(datagram).reason, false);
    // All three notices may have been lost, so each further request gets the reason once more.
    if (ended()) { // one who keeps asking learns why
        if (state == Failed && type == MsgType::XferRequest) send(encodeXferCancel({session, error}));
        return;
    }
    lastHeard_ = now;
    if (type == MsgType::XferDone) state = Done;
    if (type == MsgType::XferRequest) request(decodeXferRequest(datagram), now);
    if (type == MsgType::XferAck) {
        const XferAck ack = decodeXferAck(datagram);
        (ack.stream == XferStream::Manifest ? list_ : files_).onAck(ack, now);
    }
} catch (const SaveError&) {
} // not a datagram of ours

void FileSender::request(const XferRequest& request, u64 now) {
    if (request.contentKey != manifest_.contentKey) return cancel("the host chose another map");
    // The joiner has seen no offer yet. Repeats within 200 ms of the last one are ignored.
    if (!request.files) {
        if (now - lastOffer_ >= 200) sendOffer(now);
        return;
    }
    // The joiner repeats its request until the first chunk of files arrives. Without this, the
    // entries would be queued twice. A request is welcome in Offer too, as the last
    // acknowledgement of the list may still be missing.
    if (state == Files) return; // said again
    if (request.wanted.size() != manifest_.entries.size())
        return cancel("the joiner asked for unknown files");
    for (std::size_t i = 0; i < request.wanted.size(); ++i) {
        if (!request.wanted[i]) continue;
        if (manifest_.entries[i].notSent) return cancel("the joiner asked for a file that is not sent");
        wanted_.push_back(i);
        wantedBytes_ += manifest_.entries[i].size;
    }
    if (wanted_.empty()) return cancel("the joiner asked for nothing");
    state = Files;
}

// Appends whole files until the stream has grown by at least that much, so a big file overshoots
// it. Files are read only when their turn comes.
void FileSender::produce(u64 bytes) {
    const u64 target = files_.data.size() + bytes;
    while (files_.data.size() < target && produced_ < wanted_.size()) {
        const std::size_t index = wanted_[produced_++];
        const TransferEntry& entry = manifest_.entries[index];
        std::vector<u8> file;
        // The joiner chose by the list, so a file that has changed since the list was made ends
        // the transfer.
        if (!reader_(entry, file) || file.size() != entry.size || formats::fnv1a64(file) != entry.hash)
            return cancel("the host's file " + entry.path + " changed or cannot be read");
        const Packed packed(file);
        SaveWriter out;
        // The buffer is lent to the writer and taken back below, which saves copying all that is
        // already in the stream. Nothing may return in between.
        out.buf = std::move(files_.data);
        out.u32(static_cast<u32>(index));
        out.u32(static_cast<u32>(entry.size));
        out.u8(packed.deflated);
        out.u32(static_cast<u32>(packed.bytes.size()));
        out.bytes(packed.bytes.data(), packed.bytes.size());
        files_.data = std::move(out.buf);
        // Pairs the end in the stream with the unpacked size, which progress() needs to convert
        // one into the other.
        segments_.push_back({files_.data.size(), entry.size});
    }
    if (produced_ == wanted_.size()) files_.final = true;
}

void FileSender::stream(ChunkSender& chunks, XferStream number, u64 now) {
    chunks.poll(now, xferLimits(transport_.relayed(peer)), [&](u32 index, bool last, Bytes bytes) {
        send(encodeXferChunk({session, number, index, last, bytes}));
    });
}

void FileSender::poll(u64 now) {
    if (ended()) return;
    if (silent(now)) return cancel("the joiner stopped answering");
    if (!list_.done()) stream(list_, XferStream::Manifest, now);
    if (state == Files) {
        produce(files_.bytesWanted(xferLimits(transport_.relayed(peer))));
        // produce() may just have cancelled, and then no more chunks may go out.
        if (state == Files) stream(files_, XferStream::Files, now);
    }
    // After an early request the state is already Files and must not fall back.
    if (state == Offer && list_.done()) state = List;
}

// Converts acknowledged stream bytes into file bytes, file by file. With files of 1000 and 600
// bytes that end at 400 and 700 in the stream, 550 acknowledged bytes give 1000 + 600 * 150 / 300
// = 1300 of 1600. A segment is never empty, as it has at least its head.
float FileSender::progress() const {
    if (state == Done) return 1;
    if (state != Files || wantedBytes_ == 0) return 0;
    const u64 acked = files_.ackedBytes();
    u64 sent = 0, begin = 0;
    for (const Segment& segment : segments_) {
        if (acked <= begin) break;
        const u64 arrived = std::min(acked, segment.streamEnd) - begin;
        sent += segment.fileBytes * arrived / (segment.streamEnd - begin);
        begin = segment.streamEnd;
    }
    return std::min(static_cast<float>(sent) / static_cast<float>(wantedBytes_), 1.0f);
}

// --- The joining player's end ------------------------------------------------------------------------------

void FileReceiver::onMessage(MsgType type, Bytes datagram, u64 now) try {
    if (ended() || xferSessionOf(datagram) != session) return;
    if (type == MsgType::XferOffer) takeOffer(decodeXferOffer(datagram), now);
    if (type == MsgType::XferChunk) takeChunk(decodeXferChunk(datagram), now);
    if (type == MsgType::XferCancel) fail(decodeXferCancel(datagram).reason, false);
} catch (const SaveError&) {
} // not a datagram of ours

void FileReceiver::takeOffer(const XferOffer& offer, u64 now) {
    if (offer.contentKey != contentKey) return;
    offerSeen_ = true;
    lastHeard_ = now;
    // No notice, because the host failed by itself when it made such an offer.
    if (!offer.ok) return fail(offer.error.empty() ? "the host cannot send these files" : offer.error, false);
    if (offer.sendBytes > formats::kLargestTransfer || offer.entryCount > formats::kMostTransferFiles)
        return cancel("the host offered too much");
    if (state == Offer) state = List;
}

void FileReceiver::takeChunk(const XferChunk& chunk, u64 now) {
    const bool ofList = chunk.stream == XferStream::Manifest;
    if (ofList && state == Files) {
        listAckDue_ = true; // the host has missed that it is all here
        return;
    }
    if (!ofList && state != Files) return;
    ChunkReceiver& stream = ofList ? list_ : files_;
    const u64 before = stream.bytes;
    if (!stream.onChunk(chunk.index, chunk.last, chunk.data, ofList ? kLongestList : mostBytes_))
        return cancel("bad data from the host");
    (ofList ? listAckDue_ : filesAckDue_) = true;
    // Only progress counts as a sign of life, so a host that repeats old chunks still runs into
    // the time limit. The count is of bytes ever delivered, because parseFiles() shortens the
    // data.
    if (stream.bytes > before || stream.complete()) lastHeard_ = now;
    if (!ofList) return parseFiles(now);
    if (state == Offer) state = List;
    // takeList() leaves this state on every path, so the list is read only once.
    if (list_.complete()) takeList(now);
}

void FileReceiver::takeList(u64 now) {
    try {
        SaveReader in(list_.data);
        const u32 size = in.u32();
        const u8 deflated = in.u8();
        std::vector<u8> list;
        if (size > kLongestList || deflated > 1 || !unpack(in.take(in.left()), deflated, size, list))
            return cancel("cannot read the host's file list");
        manifest_ = decodeTransferManifest(list);
    } catch (const SaveError&) {
        return cancel("cannot read the host's file list");
    }
    if (manifest_.contentKey != contentKey) return cancel("the host's file list is for another map");
    std::string reason;
    bool gameData = false;
    if (!hooks_.plan || !hooks_.plan(manifest_, want_, reason, gameData)) {
        missingGameData = gameData;
        return cancel(reason.empty() ? "cannot use the host's files" : reason);
    }
    // The hook may have left the vector shorter. The host refuses a request whose length differs
    // from the list, and parseFile() uses the same indexes.
    want_.resize(manifest_.entries.size());
    stored_.assign(want_.size(), false);
    for (std::size_t i = 0; i < want_.size(); ++i) {
        if (!want_[i]) continue;
        ++wantedCount_;
        wantedBytes += manifest_.entries[i].size;
    }
    if (wantedCount_ == 0) return finish(now);
    // A packed file is never longer than the plain one, so this bounds the whole stream: two files
    // of 1000 bytes together may take 1000 + 26 + 64 = 1090.
    mostBytes_ = wantedBytes + kHead * wantedCount_ + 64;
    state = Files;
    // Lets the next poll ask at once instead of waiting out the 500 ms.
    lastRequest_ = 0;
}

bool FileReceiver::parseFile() {
    partialBytes_ = 0;
    const Bytes left = Bytes(files_.data).subspan(parsed_);
    if (left.size() < kHead) return false;
    SaveReader in(left);
    const u32 index = in.u32(), size = in.u32();
    const u8 deflated = in.u8();
    const u32 length = in.u32();
    // The index is checked first because the other tests use it. Refusing a stored file keeps it
    // from being counted twice.
    if (index >= want_.size() || !want_[index] || stored_[index] || size > formats::kLargestTransferFile ||
        size != manifest_.entries[index].size || deflated > 1 ||
        (deflated ? length > size : length != size)) {
        cancel("the host sent a file that was not asked for");
        return false;
    }
    if (in.left() < length) {
        // Scaled to unpacked bytes: 100 of 400 packed bytes of a 1000-byte file count as 250. The
        // length cannot be zero here, as fewer bytes than that are left.
        partialBytes_ = u64{in.left()} * size / length;
        return false;
    }
    std::vector<u8> file;
    std::string reason;
    if (!unpack(in.take(length), deflated, size, file)) {
        cancel(manifest_.entries[index].path + ": cannot unpack");
        return false;
    }
    if (!hooks_.store || !hooks_.store(manifest_, index, file, reason)) {
        cancel(reason);
        return false;
    }
    stored_[index] = true;
    ++storedCount_;
    storedBytes += size;
    // Moves on only after the file is stored; until then each call starts again at the same head.
    parsed_ += kHead + length;
    return true;
}

void FileReceiver::parseFiles(u64 now) {
    while (parseFile()) {
    }
    if (state != Files) return;
    // Erasing moves all that remains, so it waits for more than 1 MiB of parsed data. The offset
    // has to go back to zero with it.
    if (parsed_ > 1 << 20) {
        files_.data.erase(files_.data.begin(), files_.data.begin() + static_cast<std::ptrdiff_t>(parsed_));
        parsed_ = 0;
    }
    if (!files_.complete()) return;
    if (storedCount_ == wantedCount_)
        finish(now);
    else
        cancel("the host's data ended early");
}

void FileReceiver::finish(u64 now) {
    std::string reason;
    // Without the hook's consent the host hears a cancel, never that all is done.
    if (!hooks_.finish || !hooks_.finish(reason))
        return cancel(reason.empty() ? "the files did not pass the check" : reason);
    state = Done;
    storedBytes = wantedBytes;
    partialBytes_ = 0;
    send(encodeXferDone(session));
    doneSends_ = 1;
    lastDone_ = now;
}

void FileReceiver::ask(u64 now) {
    if (now - lastRequest_ < 500) return;
    const bool offer = state == Offer || (state == List && !offerSeen_ && !list_.started);
    const bool files = state == Files && !files_.started;
    if (!offer && !files) return;
    lastRequest_ = now;
    send(encodeXferRequest({session, contentKey, files, files ? want_ : std::vector<bool>()}));
}

// Chunks that come close together share one acknowledgement, at most every 20 ms. After 300 ms it
// is repeated even if nothing new came. Once the list is read, its own goes out only when the host
// sends a piece of it again.
void FileReceiver::acknowledge(u64 now) {
    const u64 since = now - lastAck_;
    const bool again = since >= 300; // the last one may have been lost
    if (!again && (since < 20 || (!listAckDue_ && !filesAckDue_))) return;
    if (list_.started && (listAckDue_ || (again && state != Files)))
        send(encodeXferAck(list_.ack(session, XferStream::Manifest)));
    if (files_.started && (filesAckDue_ || again))
        send(encodeXferAck(files_.ack(session, XferStream::Files)));
    listAckDue_ = filesAckDue_ = false;
    lastAck_ = now;
}

void FileReceiver::poll(u64 now) {
    // Stands before the check for the end, since Done is an end too. With the one from finish()
    // the message goes out up to five times, so the owner should keep polling for a while.
    if (state == Done && doneSends_ <= 4 && now - lastDone_ >= 200) {
        send(encodeXferDone(session));
        ++doneSends_;
        lastDone_ = now;
    }
    if (ended()) return;
    if (silent(now)) return cancel("the transfer stalled: no data from the host for 20 s");
    ask(now);
    acknowledge(now);
}

float FileReceiver::progress() const {
    if (state == Done) return 1;
    if (state != Files || wantedBytes == 0) return 0;
    return std::min(static_cast<float>(storedBytes + partialBytes_) / static_cast<float>(wantedBytes), 1.0f);
}

} // namespace vyr::net
