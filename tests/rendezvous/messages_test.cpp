/*
 * Checks the datagrams exchanged with the rendezvous service, in both directions. Exact bytes pin
 * the layout: four letters, a type, a version, then the fields with the lowest byte first. The
 * other tests encode a message, damage or shorten it, and look at what the decoder makes of it. A
 * decoder either returns a message or throws DecodeError, and the failure helper turns that into
 * text. Some endings may be missing, others are refused.
 */
#include "rendezvous/messages.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

using namespace corvane;

namespace {

// More endpoints than the four a message carries, so that encoding has something to cut.
const std::vector<Endpoint> kSix(6, {0x0a000005, 47100});

// Gives the reason for a refusal, or an empty text when the decoder accepted the bytes. Another
// kind of exception is not caught and fails the test.
std::string failure(const std::function<void()>& decode) {
    try {
        decode();
    } catch (const DecodeError& error) {
        return error.what();
    }
    return "";
}

// Works on its own copy. The number of bytes to take off must not exceed the size, or the unsigned
// subtraction wraps.
Bytes cut(Bytes datagram, std::size_t less) {
    datagram.resize(datagram.size() - less);
    return datagram;
}

} // namespace

TEST(RvMessages, TheBytesOnTheWireAreFixed) {
    EXPECT_EQ(encode(PunchMsg{1, 2, 3, true, 0x04050607}),
              (Bytes{'V', 'Y', 'R', 'R', 10, 1, 1, 0, 0, 0, 0, 0, 0, 0, 2, 3, 1, 7, 6, 5, 4}));
    // 1019 is 0x3fb and goes out as fb 3 0 0; 258 is 0x102 and takes two bytes, 2 1.
    EXPECT_EQ(encode(ListMsg{1019, 258}), (Bytes{'V', 'Y', 'R', 'R', 6, 1, 0xfb, 3, 0, 0, 2, 1}));
    EXPECT_EQ(encodeRelaySend(1, 9, Bytes{7}),
              (Bytes{'V', 'Y', 'R', 'R', 8, 1, 1, 0, 0, 0, 0, 0, 0, 0, 9, 7}));
    // 6 bytes of header, 8 + 4 + 1 + 8 + 3 of fixed fields, three empty texts of one length byte
    // each and two counts of zero.
    EXPECT_EQ(encode(HostRegisterMsg{}).size(), 35u);
    EXPECT_EQ(encode(LeaveMsg{}).size(), 14u);
    EXPECT_EQ(encodeStatusQuery(), (Bytes{'V', 'Y', 'R', 'R', 11, 1}));

    // A host with everything set: each field has its place.
    const Bytes host = encode(HostRegisterMsg{.sessionId = 1,
                                              .protocol = 2,
                                              .flags = 3,
                                              .passwordHash = 4,
                                              .mode = 5,
                                              .players = 6,
                                              .capacity = 7,
                                              .name = "n",
                                              .map = "ma",
                                              .version = "",
                                              .candidates = {{0x01020304, 0x0506}},
                                              .roster = {8, 9}});
    // Without the header. Texts and lists begin with their count, as in 2 'm' 'a', and an endpoint
    // takes six bytes, the address before the port.
    EXPECT_EQ(Bytes(host.begin() + 6, host.end()),
              (Bytes{1, 0, 0, 0, 0, 0,   0, 0,   2,   0, 0, 0, 3, 4, 0, 0, 0, 0, 0, 0,
                     0, 5, 6, 7, 1, 'n', 2, 'm', 'a', 0, 1, 4, 3, 2, 1, 6, 5, 2, 8, 9}));
}

TEST(RvMessages, LongFieldsAreCutAndControlCharactersBecomeSpaces) {
    HostRegisterMsg host{.name = std::string(60, 'n'), .map = "a\tb\n", .candidates = kSix};
    host.roster.assign(10, 1);
    const HostRegisterMsg read = decodeHostRegister(encode(host));
    EXPECT_EQ(read.name, std::string(40, 'n'));
    EXPECT_EQ(read.map, "a b ");
    EXPECT_EQ(read.candidates.size(), 4u);
    EXPECT_EQ(read.roster.size(), 8u);
    // The roster ends the datagram and may be cut short: 8 entries less 5 leave 3. Taking 9 bytes
    // removes the count as well, which reads as no roster.
    EXPECT_EQ(decodeHostRegister(cut(encode(host), 5)).roster.size(), 3u);
    EXPECT_EQ(decodeHostRegister(cut(encode(host), 9)).roster.size(), 0u);

    const ListReplyMsg list{"EU", 1, 0, {{.code = "ABCDEFGHJ", .name = "x", .protocol = 1019}}};
    const RoomListing room = decodeListReply(encode(list)).rooms.at(0);
    EXPECT_EQ(room.code, "ABCDEF");
    // The protocol comes through although the code was shortened, so the fields still line up.
    EXPECT_EQ(room.protocol, 1019u);
    EXPECT_EQ(decodeStatusReply(encodeStatusReply(std::string(70'000, 's'))).size(), 60'000u);

    Bytes punch = encode(PunchMsg{});
    // Byte 16 is the reply flag, after the header, the session and two single bytes. Anything but
    // zero counts as true.
    punch[16] = 7;
    EXPECT_TRUE(decodePunch(punch).reply);
}

TEST(RvMessages, MalformedDatagramsAreRefusedWithAReason) {
    const Bytes room = encode(RoomStateMsg{.code = "ABCDEF"});
    Bytes otherMagic = room, otherVersion = room, five = encode(JoinMsg{.candidates = kSix});
    otherMagic[0] = 'X';
    otherVersion[5] = 2;
    // The four endpoints at the end take 24 bytes, so the 25th from the end is their count. A
    // sender's long list is cut when encoding, but a count above four is refused when reading.
    five[five.size() - 25] = 5;
    EXPECT_EQ(failure([&] { decodeRoomState(Bytes{'V', 'Y'}); }), "rv: truncated");
    EXPECT_EQ(failure([&] { decodeRoomState(cut(room, 1)); }), "rv: truncated");
    EXPECT_EQ(failure([&] { decodeRoomState(otherMagic); }), "rv: magic");
    EXPECT_EQ(failure([&] { decodeJoinState(room); }), "rv: type");
    EXPECT_EQ(failure([&] { decodeRoomState(otherVersion); }), "rv: version");
    EXPECT_EQ(failure([&] { decodeJoin(five); }), "rv: too many endpoints");
    EXPECT_EQ(failure([&] { decodeStatusReply(cut(encodeStatusReply("abc"), 1)); }), "rv: truncated status");
    // Here the missing byte is the count of members, and its absence means there are none.
    EXPECT_TRUE(decodeJoinState(cut(encode(JoinStateMsg{}), 1)).members.empty());

    EXPECT_EQ(rvType(encodeStatusQuery()), RvType::StatusQuery);
    // Types run from 1 to 12, so 0 and 13 are refused, as are five bytes, which lack the version.
    for (const Bytes& none : {cut(encodeStatusQuery(), 1), otherMagic, otherVersion,
                              Bytes{'V', 'Y', 'R', 'R', 0, 1}, Bytes{'V', 'Y', 'R', 'R', 13, 1}})
        EXPECT_FALSE(rvType(none));
    EXPECT_STREQ(rvErrorText(RvError::RoomFull), "The game is full");
    EXPECT_STREQ(rvErrorText(static_cast<RvError>(10)), "error");
}

TEST(RvMessages, AnyBytesAreReadOrRefused) {
    // The fixed seed makes a failure come back in the same round.
    std::mt19937 random(5);
    const MemberInfo member{3, {1, 2}, kSix};
    const std::vector<Bytes> messages{
        encode(HostRegisterMsg{.name = "name", .candidates = kSix, .roster = {1, 2}}),
        encode(RoomStateMsg{.members = {member, member}}),
        encode(JoinMsg{.code = "ABCDEF"}),
        encode(JoinStateMsg{.host = member, .members = {member}}),
        encode(ListReplyMsg{"EU", 2, 0, {{}, {}}}),
        encodeStatusReply("\nrooms=1"),
        encodeRelaySend(1, 1, {}),
        encodeRelayData(1, {})};
    for (int i = 0; i < 20'000; ++i) {
        Bytes bytes = messages[random() % messages.size()];
        // The type is put back after the changes, so the datagram matches the decoder chosen below
        // and gets past the type check more often. It is kept apart because the shortening may
        // remove even this byte.
        const std::uint8_t type = bytes[4];
        for (int change = 0; change < 3; ++change) bytes[random() % bytes.size()] = random() & 255;
        bytes[4] = type;
        // Any length from nothing to the whole message.
        bytes.resize(random() % (bytes.size() + 1));
        std::size_t at = 0;
        failure([&] {
            switch (static_cast<RvType>(type)) {
            case RvType::HostRegister: decodeHostRegister(bytes); break;
            case RvType::RoomState: decodeRoomState(bytes); break;
            case RvType::Join: decodeJoin(bytes); break;
            case RvType::JoinState: decodeJoinState(bytes); break;
            case RvType::ListReply: decodeListReply(bytes); break;
            case RvType::StatusReply: decodeStatusReply(bytes); break;
            case RvType::RelaySend: decodeRelaySend(bytes, at); break;
            default: decodeRelayData(bytes, at);
            }
        });
        // Relay messages give back a position in the datagram, which may never point past its end.
        EXPECT_LE(at, bytes.size());
    }
}
