// Missing files on their way through a network that loses, doubles and reorders datagrams.
#include "fake_network.h"
#include "formats/data/bytes.h"
#include "net/file_transfer.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

using namespace vyr::net;
using vyr::formats::TransferEntry;
using vyr::formats::TransferManifest;
using vyr::test::FakeNetwork;
using File = std::vector<u8>;

namespace {

constexpr u64 kKey = 0x1234;

// Machine 0 is the host with the files and machine 1 the joiner who lacks them. The manifest is
// made with its hashes in the constructor, so a test that changes `sources` afterwards makes the
// two disagree.
struct Lobby {
    explicit Lobby(std::vector<File> files, int lost = 0) : sources(std::move(files)) {
        network.lost = lost;
        network.doubled = lost;
        network.delay = 20;
        network.jitter = lost / 2;
        network.largest = 1100; // what passes on every path
        manifest.contentKey = kKey;
        for (std::size_t i = 0; i < sources.size(); ++i)
            manifest.entries.push_back({.name = "mods/" + std::to_string(i),
                                        .path = "data/maps/" + std::to_string(i) + ".map",
                                        .size = sources[i].size(),
                                        .hash = vyr::formats::fnv1a64(sources[i]),
                                        .notSent = false,
                                        .source = std::to_string(i)});
    }

    FileReceiver::Hooks hooks() {
        // The hooks write into this object, so it has to outlive the receiver. `finish` succeeds
        // the first time only, and a second call would be answered with a failure.
        return {.plan =
                    [this](const TransferManifest& offered, std::vector<bool>& want, std::string&, bool&) {
                        // Asks for every file unless the test has set `wanted`.
                        want = wanted.value_or(std::vector(offered.entries.size(), true));
                        return true;
                    },
                .store =
                    [this](const TransferManifest&, std::size_t index, const File& bytes, std::string&) {
                        stored[index] = bytes;
                        return true;
                    },
                .finish = [this](std::string&) { return ++finished == 1; }};
    }

    // Until both ends are done with it, or the time is over.
    void run(u64 ms) {
        FileReceiver receiver(network[1], 0, kKey, 77, hooks(), network.now);
        std::unique_ptr<FileSender> sender;
        for (const u64 end = network.now + ms; network.now < end; network.now += 10) {
            int peer = 0;
            File datagram;
            // The host has no sender until the first datagram comes in, as the session it serves
            // is read from that one.
            while (network[0].receive(peer, datagram)) {
                if (!sender)
                    sender = std::make_unique<FileSender>(
                        network[0], 1, xferSessionOf(datagram), manifest,
                        [this](const TransferEntry& entry, File& bytes) {
                            bytes = sources[std::stoul(entry.source)];
                            return true;
                        },
                        network.now);
                sender->onMessage(*messageType(datagram), datagram, network.now);
            }
            while (network[1].receive(peer, datagram))
                receiver.onMessage(*messageType(datagram), datagram, network.now);
            if (sender) sender->poll(network.now);
            receiver.poll(network.now);
            if (receiver.ended() && sender && sender->ended()) break;
            // `halfWay` is emptied before it is called, so it runs once even though progress stays
            // above a half.
            if (halfWay && receiver.progress() > 0.5f) std::exchange(halfWay, nullptr)();
        }
        // Both ends are gone when this function returns, so their outcome is copied out. If
        // nothing ever reached the host there is no sender, and `sent` is given as Offer.
        received = receiver.state;
        sent = sender ? sender->state : FileTransfer::Offer;
        error = receiver.error;
        hostError = sender ? sender->error : "";
    }

    FakeNetwork network{2};
    std::vector<File> sources;
    TransferManifest manifest;
    std::optional<std::vector<bool>> wanted;
    std::function<void()> halfWay;
    std::map<std::size_t, File> stored;
    int finished = 0;
    FileTransfer::State received{}, sent{};
    std::string error, hostError;
};

File noise(std::size_t size) {
    // Seeded with the size, so the same size gives the same bytes on each run.
    std::mt19937 random(static_cast<unsigned>(size));
    File file(size);
    for (u8& byte : file) byte = static_cast<u8>(random());
    return file;
}

} // namespace

TEST(FileTransfer, FilesArriveWholeOverABadNetwork) {
    // Among them an empty file and sizes at and one below the 1000 bytes of a full chunk.
    const std::vector files{noise(300'000), File(2'000'000, 7), File(), noise(1000), noise(999)};
    for (const int lost : {0, 25}) {
        Lobby lobby(files, lost);
        lobby.run(60'000);
        EXPECT_EQ(lobby.received, FileTransfer::Done) << lobby.error;
        EXPECT_EQ(lobby.sent, FileTransfer::Done) << lobby.hostError;
        ASSERT_EQ(lobby.stored.size(), files.size());
        for (const auto& [index, file] : lobby.stored) EXPECT_EQ(file, files[index]) << index;
        EXPECT_EQ(lobby.finished, 1);
    }
}

TEST(FileTransfer, OnlyWhatIsAskedForIsSent) {
    Lobby some({noise(5000), noise(7000)});
    some.wanted = {false, true};
    some.run(5000);
    EXPECT_EQ(some.received, FileTransfer::Done) << some.error;
    ASSERT_EQ(some.stored.size(), 1u);
    EXPECT_EQ(some.stored.begin()->first, 1u);

    // Wanting nothing is a success as well, and both ends have to reach Done without a file
    // stored.
    Lobby none({noise(5000)});
    none.wanted = {false};
    none.run(5000);
    EXPECT_EQ(none.received, FileTransfer::Done) << none.error;
    EXPECT_EQ(none.sent, FileTransfer::Done) << none.hostError;
    EXPECT_TRUE(none.stored.empty());
}

TEST(FileTransfer, BothSidesLearnWhyItEnds) {
    Lobby changed({noise(500'000), noise(500'000)});
    // One bit differs from what was hashed for the list, which is enough for the file to be
    // refused.
    changed.sources[1][0] ^= 1; // since the list was made
    changed.run(30'000);
    EXPECT_EQ(changed.error, "the host's file data/maps/1.map changed or cannot be read");
    EXPECT_EQ(changed.hostError, changed.error);

    Lobby refused({});
    refused.manifest.error = "too large to send (more than 50 MB)";
    refused.run(5000);
    EXPECT_EQ(refused.error, refused.manifest.error);

    Lobby unplugged({noise(3'000'000)});
    // From here on neither end hears the other, so each must find out by its own waiting, and the
    // texts differ.
    unplugged.halfWay = [&] { unplugged.network[0].unplugged = true; };
    unplugged.run(60'000);
    EXPECT_EQ(unplugged.error, "the transfer stalled: no data from the host for 20 s");
    EXPECT_EQ(unplugged.hostError, "the joiner stopped answering");
    EXPECT_EQ(unplugged.finished, 0);
}

TEST(FileTransfer, ASlowPathIsNotFlooded) {
    // Sender and receiver are joined directly here, with each acknowledgement handed back in the
    // same step of 16 ms, so that only the sender's own limit sets the pace.
    ChunkSender stream;
    stream.data = noise(240'000);
    stream.final = true;
    ChunkReceiver receiver;
    u64 now = 1000;
    for (; !stream.done() && now < 60'000; now += 16) {
        stream.poll(now, xferLimits(true), [&](u32 index, bool last, Bytes bytes) {
            EXPECT_TRUE(receiver.onChunk(index, last, bytes, 240'000));
        });
        stream.onAck(receiver.ack(1, XferStream::Files), now);
    }
    EXPECT_EQ(receiver.data, stream.data);
    // 24.576 bytes per ms make 240,000 bytes last about 9766 ms, so the clock should stand near
    // 10,766.
    EXPECT_NEAR(static_cast<double>(now), 1000 + 240'000 / 24.576, 500);
}

TEST(FileTransfer, DamagedMessagesAreRefused) {
    using vyr::game::SaveError;
    const std::vector<bool> tooMany(4097);
    EXPECT_THROW(decodeXferRequest(encodeXferRequest({1, kKey, true, tooMany})), SaveError);
    const File chunk = noise(1001);
    EXPECT_THROW(decodeXferChunk(encodeXferChunk({.data = chunk})), SaveError);
    TransferManifest manifest{.contentKey = kKey, .entries = {{.name = "map", .path = "data/maps/x.map"}}};
    File bytes = encodeTransferManifest(manifest);
    EXPECT_EQ(decodeTransferManifest(bytes).entries[0].path, "data/maps/x.map");
    bytes.push_back(0);
    EXPECT_THROW(decodeTransferManifest(bytes), SaveError);
    // Takes off the byte added above and one more, so the message is now a byte short.
    bytes.resize(bytes.size() - 2);
    EXPECT_THROW(decodeTransferManifest(bytes), SaveError);

    ChunkReceiver receiver;
    // A chunk that is not the last must be full, and 999 bytes are one too few.
    EXPECT_FALSE(receiver.onChunk(0, false, Bytes(chunk).first(999), 10'000));
    // Chunk 10 would begin at byte 10 * 1000, which is the limit itself.
    EXPECT_FALSE(receiver.onChunk(10, false, Bytes(chunk).first(1000), 10'000)); // past the end
    // As the last chunk this fixes the end at 2 * 1000 + 10 = 2010 bytes.
    EXPECT_TRUE(receiver.onChunk(2, true, Bytes(chunk).first(10), 10'000));
    EXPECT_FALSE(receiver.onChunk(3, true, Bytes(chunk).first(10), 10'000)); // another end
}
