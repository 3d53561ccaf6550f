// Missing files go from the host to a joining player, inside the lobby: first the list of them, then those
// that he asks for. Both ends are polled once a frame with a clock in milliseconds.
#pragma once

#include "net/chunk_stream.h"
#include "net/transport.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace vyr::net {

// What the two ends have in common.
class FileTransfer {
public:
    enum State { Offer, List, Files, Done, Failed };

    void cancel(const std::string& reason) { fail(reason, true); }
    bool ended() const { return state == Done || state == Failed; }

    const int peer;
    const u32 session;
    State state = Offer;
    std::string error; // why it failed

protected:
    FileTransfer(Transport& transport, int otherEnd, u32 number, u64 now)
        : peer(otherEnd), session(number), transport_(transport), lastHeard_(now) {}

    void fail(const std::string& reason, bool notify);
    void send(const std::vector<u8>& datagram) { transport_.send(peer, datagram); }
    bool silent(u64 now) const { return now - lastHeard_ > 20'000; }

    Transport& transport_;
    u64 lastHeard_;
};

class FileSender : public FileTransfer { // the host's end
public:
    // Reads the entry's source; false when it cannot.
    using Reader = std::function<bool(const formats::TransferEntry&, std::vector<u8>&)>;

    FileSender(Transport& transport, int joiner, u32 number, formats::TransferManifest manifest,
               Reader reader, u64 now);
    void onMessage(MsgType type, Bytes datagram, u64 now);
    void poll(u64 now);
    float progress() const; // 0 to 1

private:
    struct Segment { // a file in the stream
        u64 streamEnd, fileBytes;
    };

    void sendOffer(u64 now);
    void request(const XferRequest& request, u64 now);
    void produce(u64 bytes);
    void stream(ChunkSender& chunks, XferStream number, u64 now);

    formats::TransferManifest manifest_;
    Reader reader_;
    ChunkSender list_, files_;
    std::vector<std::size_t> wanted_; // entries
    std::size_t produced_ = 0;        // of them are in the stream
    std::vector<Segment> segments_;
    u64 wantedBytes_ = 0;
    u64 lastOffer_ = 0;
};

class FileReceiver : public FileTransfer { // the joining player's end
public:
    struct Hooks { // each false with a reason
        // Which entries to ask for.
        std::function<bool(const formats::TransferManifest&, std::vector<bool>& want, std::string& error,
                           bool& missingGameData)>
            plan;
        std::function<bool(const formats::TransferManifest&, std::size_t index, const std::vector<u8>& bytes,
                           std::string& error)>
            store;
        std::function<bool(std::string& error)> finish; // all files are stored
    };

    FileReceiver(Transport& transport, int host, u64 content, u32 number, Hooks hooks, u64 now)
        : FileTransfer(transport, host, number, now), contentKey(content), hooks_(std::move(hooks)) {}
    void onMessage(MsgType type, Bytes datagram, u64 now);
    void poll(u64 now);
    float progress() const; // 0 to 1

    const u64 contentKey;
    bool missingGameData = false; // why it failed
    u64 wantedBytes = 0, storedBytes = 0;

private:
    void takeOffer(const XferOffer& offer, u64 now);
    void takeChunk(const XferChunk& chunk, u64 now);
    void takeList(u64 now);
    void parseFiles(u64 now);
    bool parseFile(); // false: not all of it is here, or the transfer failed
    void finish(u64 now);
    void ask(u64 now);
    void acknowledge(u64 now);

    Hooks hooks_;
    ChunkReceiver list_, files_;
    formats::TransferManifest manifest_;
    std::vector<bool> want_, stored_;
    std::size_t wantedCount_ = 0, storedCount_ = 0;
    u64 partialBytes_ = 0; // of the file that is arriving
    u64 mostBytes_ = 0;    // in the stream of files
    std::size_t parsed_ = 0;
    u64 lastRequest_ = 0, lastAck_ = 0, lastDone_ = 0;
    bool listAckDue_ = false, filesAckDue_ = false;
    int doneSends_ = 0;
    bool offerSeen_ = false;
};

} // namespace vyr::net
