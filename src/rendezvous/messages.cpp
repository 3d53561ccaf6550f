/*
 * Turns the rendezvous messages into datagrams and back. Each starts with four magic bytes, the
 * type and the version; the fields follow without names or padding, numbers with the lowest byte
 * first. For most messages one fields function lists the contents, and running it with a Writer or
 * a Reader gives the two directions, so both agree on the order. Relay and status messages are put
 * together by hand. Decoding throws DecodeError on a wrong header or when needed bytes are
 * missing, while rvType lets a receiver learn the type first without exceptions.
 */
#include "rendezvous/messages.h"

#include <algorithm>
#include <array>
#include <concepts>
#include <type_traits>
#include <utility>

namespace corvane {

namespace {

constexpr std::array<std::uint8_t, 4> kMagic{'V', 'Y', 'R', 'R'};
constexpr std::uint8_t kVersion = 1;
// The status text's limit fits the 16-bit length written in front of it.
constexpr std::size_t kHeaderSize = 6, kTitleSize = 40, kRegionSize = 8, kMaxStatusText = 60'000;

// Writer and Reader have the same operations, so that each message lists its fields once, for both.
class Writer {
public:
    static constexpr bool reading = false;
    explicit Writer(RvType type) {
        bytes.assign(kMagic.begin(), kMagic.end());
        bytes.push_back(std::to_underlying(type));
        bytes.push_back(kVersion);
    }

    // Shifting makes the bytes independent of the machine's own order: a 16-bit 0x1234 is sent as
    // 34 12.
    void number(std::unsigned_integral auto value) {
        for (std::size_t i = 0; i < sizeof value; ++i)
            bytes.push_back(static_cast<std::uint8_t>(std::uint64_t{value} >> 8 * i));
    }
    // The length takes one byte, so writeAtMost must not exceed 255. If a two-byte letter sits at
    // bytes 39 and 40 and the limit is 40, byte 40 is a continuation byte, so the size steps back
    // to 39 and the letter is dropped whole.
    void text(const std::string& value, std::size_t /*readAtMost*/, std::size_t writeAtMost = 255) {
        std::size_t size = std::min(value.size(), writeAtMost);
        while (size > 0 && size < value.size() && (value[size] & 0xc0) == 0x80) --size; // no half letter
        number(static_cast<std::uint8_t>(size));
        bytes.insert(bytes.end(), value.begin(), value.begin() + static_cast<std::ptrdiff_t>(size));
    }
    // A count, then each element.
    template<class T> void list(const std::vector<T>& values, std::size_t atMost, auto&& element) {
        // Elements past atMost are dropped silently. The count is a single byte, so atMost may be
        // 255 at the highest.
        const std::size_t size = std::min(values.size(), atMost);
        number(static_cast<std::uint8_t>(size));
        for (std::size_t i = 0; i < size; ++i) element(*this, values[i]);
    }
    void rest(ByteView payload) { bytes.insert(bytes.end(), payload.begin(), payload.end()); }

    Bytes bytes;
};

class Reader {
public:
    static constexpr bool reading = true;
    // Checks and consumes the header, so the first field is next. The reader keeps only a view:
    // the datagram has to outlive it.
    Reader(ByteView datagram, RvType type) : bytes_(datagram) {
        if (!std::ranges::equal(take(kMagic.size()), kMagic)) throw DecodeError("rv: magic");
        if (take(1)[0] != std::to_underlying(type)) throw DecodeError("rv: type");
        if (take(1)[0] != kVersion) throw DecodeError("rv: version");
    }

    template<std::unsigned_integral T> void number(T& value) {
        std::uint64_t sum = 0;
        const ByteView from = take(sizeof value);
        // Each byte is widened before the shift, since the upper bytes of a 64-bit number would be
        // shifted out of an int.
        for (std::size_t i = 0; i < sizeof value; ++i) sum |= std::uint64_t{from[i]} << 8 * i;
        value = static_cast<T>(sum);
    }
    void text(std::string& value, std::size_t atMost, std::size_t /*writeAtMost*/ = 255) {
        // Takes as many bytes as the sender announced, even if fewer are kept; otherwise the next
        // field would start inside this text.
        const ByteView from = take(take(1)[0]);
        value.assign(from.begin(), from.begin() + static_cast<std::ptrdiff_t>(std::min(from.size(), atMost)));
        for (char& c : value)
            if (static_cast<unsigned char>(c) < 0x20) c = ' ';
    }
    template<class T> void list(std::vector<T>& values, std::size_t /*atMost*/, auto&& element) {
        const std::size_t size = take(1)[0];
        // Only endpoint lists have a limit of their own; for others the count byte allows up to
        // 255. An announced element that is not there makes take throw.
        if (std::is_same_v<T, Endpoint> && size > kMaxCandidates) throw DecodeError("rv: too many endpoints");
        values.clear();
        for (std::size_t i = 0; i < size; ++i) element(*this, values.emplace_back());
    }

    ByteView take(std::size_t size) {
        // at_ never passes the end, so the subtraction cannot wrap, whereas at_ + size could for a
        // huge size. On failure the position stays where it was.
        if (bytes_.size() - at_ < size) throw DecodeError("rv: truncated");
        return bytes_.subspan(std::exchange(at_, at_ + size), size);
    }
    std::size_t at() const { return at_; }
    std::size_t left() const { return bytes_.size() - at_; }

private:
    ByteView bytes_;
    std::size_t at_ = 0;
};

// A message to read into, or one to write.
template<class T, class Message>
concept Of = std::same_as<std::remove_const_t<T>, Message>;

// These three are lambdas because a function template could not be handed to list as an argument.
// auto& lets them serve const elements for writing and mutable ones for reading.
constexpr auto endpoint = [](auto& io, auto& each) { io.number(each.ip), io.number(each.port); };

constexpr auto member = [](auto& io, auto& each) {
    io.number(each.member);
    endpoint(io, each.publicAddress);
    io.list(each.candidates, kMaxCandidates, endpoint);
};

// The order of the fields here is their order in the datagram.
constexpr auto listing = [](auto& io, auto& each) {
    io.text(each.code, 6);
    for (auto* text : {&each.name, &each.map, &each.version}) io.text(*text, kTitleSize, kTitleSize);
    for (auto* number : {&each.mode, &each.players, &each.capacity, &each.flags}) io.number(*number);
    io.number(each.protocol);
};

void errorCode(Writer& io, const RvError& error) {
    io.number(std::to_underlying(error));
}
// Takes any byte, also one that no RvError has; rvErrorText answers such a code with a general
// text.
void errorCode(Reader& io, RvError& error) {
    error = static_cast<RvError>(io.take(1)[0]);
}

void roster(Writer& io, const Bytes& values) {
    io.list(values, kMaxRoster, [](Writer& to, std::uint8_t each) { to.number(each); });
}
void roster(Reader& io, Bytes& values) { // it may be cut off anywhere
    // A missing roster reads as empty, and a count of 5 with 3 bytes left gives those 3. Bytes
    // beyond kMaxRoster stay unread, so this must remain the last field of its message.
    const std::size_t size = io.left() > 0 ? std::min<std::size_t>(io.take(1)[0], kMaxRoster) : 0;
    const ByteView from = io.take(std::min(size, io.left()));
    values.assign(from.begin(), from.end());
}

// Reordering or resizing a field changes the writing and the reading side together, but a peer
// with the former layout can be told apart only by kVersion.
void fields(auto& io, Of<HostRegisterMsg> auto& m) {
    io.number(m.sessionId);
    io.number(m.protocol);
    io.number(m.flags);
    io.number(m.passwordHash);
    for (auto* number : {&m.mode, &m.players, &m.capacity}) io.number(*number);
    for (auto* text : {&m.name, &m.map, &m.version}) io.text(*text, kTitleSize, kTitleSize);
    io.list(m.candidates, kMaxCandidates, endpoint);
    roster(io, m.roster);
}

void fields(auto& io, Of<RoomStateMsg> auto& m) {
    // The remaining fields are sent along with an error too; the layout does not depend on it.
    errorCode(io, m.error);
    io.text(m.region, kRegionSize);
    io.text(m.code, 6);
    io.number(m.roomKey);
    endpoint(io, m.publicAddress);
    io.list(m.members, 255, member);
}

void fields(auto& io, Of<JoinMsg> auto& m) {
    io.number(m.sessionId);
    io.number(m.protocol);
    io.text(m.code, 16);
    io.number(m.passwordHash);
    io.list(m.candidates, kMaxCandidates, endpoint);
}

void fields(auto& io, Of<JoinStateMsg> auto& m) {
    errorCode(io, m.error);
    io.text(m.region, kRegionSize);
    io.text(m.code, 16);
    io.number(m.memberId);
    io.number(m.roomKey);
    endpoint(io, m.publicAddress);
    member(io, m.host);
    // The Writer always ends with a count, even 0, but the Reader also accepts a message that
    // stops after the host and leaves members empty.
    if constexpr (io.reading)
        if (io.left() == 0) return; // a room of two
    io.list(m.members, 255, member);
}

void fields(auto& io, Of<LeaveMsg> auto& m) {
    io.number(m.sessionId);
}

void fields(auto& io, Of<ListMsg> auto& m) {
    io.number(m.protocol);
    io.number(m.offset);
}

void fields(auto& io, Of<ListReplyMsg> auto& m) {
    io.text(m.region, kRegionSize);
    io.number(m.total);
    io.number(m.offset);
    // Nothing here limits the size of the datagram; the number of rooms put in is up to the
    // caller.
    io.list(m.rooms, 255, listing);
}

// Written out twice because reply is a bool: it is sent as one byte, and any byte but 0 reads as
// true. The two lists have to be kept in step by hand.
void fields(Writer& io, const PunchMsg& m) {
    io.number(m.roomKey);
    io.number(m.from), io.number(m.to), io.number(std::uint8_t{m.reply});
    io.number(m.timeMs);
}
void fields(Reader& io, PunchMsg& m) {
    io.number(m.roomKey);
    io.number(m.from), io.number(m.to);
    m.reply = io.take(1)[0] != 0;
    io.number(m.timeMs);
}

Bytes written(RvType type, const auto& message) {
    Writer writer(type);
    fields(writer, message);
    // A member of a local is not moved by itself on return; without the move the bytes would be
    // copied.
    return std::move(writer.bytes);
}

template<class Message> Message read(RvType type, ByteView datagram) {
    Reader reader(datagram, type);
    Message message;
    // Bytes left over after the last field are ignored.
    fields(reader, message);
    return message;
}

} // namespace

const char* rvErrorText(RvError error) {
    // Indexed by the error's number, so a new RvError value needs its text at the same position.
    static constexpr const char* kTexts[] = {"ok",
                                             "No game with this room code (it may have closed)",
                                             "Wrong password",
                                             "The game is full",
                                             "The game has already started",
                                             "The host plays another version of Corvane",
                                             "Too many attempts - wait a moment and try again",
                                             "The online server is full - try again later",
                                             "Too many games from this address",
                                             "The online server did not understand the request"};
    const std::size_t code = std::to_underlying(error);
    return code < std::size(kTexts) ? kTexts[code] : "error";
}

std::optional<RvType> rvType(ByteView datagram) {
    // The size is checked first, since the view and the indices after it need six bytes. The upper
    // bound relies on StatusReply having the highest number. Only the header is looked at, so
    // decoding may still throw.
    if (datagram.size() < kHeaderSize || !std::ranges::equal(datagram.first(kMagic.size()), kMagic) ||
        datagram[5] != kVersion || datagram[4] < 1 || datagram[4] > std::to_underlying(RvType::StatusReply))
        return {};
    return static_cast<RvType>(datagram[4]);
}

// The overloads tie each message struct to its type byte; the decode function of the same name has
// to expect the same one.
Bytes encode(const HostRegisterMsg& message) {
    return written(RvType::HostRegister, message);
}
Bytes encode(const RoomStateMsg& message) {
    return written(RvType::RoomState, message);
}
Bytes encode(const JoinMsg& message) {
    return written(RvType::Join, message);
}
Bytes encode(const JoinStateMsg& message) {
    return written(RvType::JoinState, message);
}
Bytes encode(const LeaveMsg& message) {
    return written(RvType::Leave, message);
}
Bytes encode(const ListMsg& message) {
    return written(RvType::List, message);
}
Bytes encode(const ListReplyMsg& message) {
    return written(RvType::ListReply, message);
}
Bytes encode(const PunchMsg& message) {
    return written(RvType::Punch, message);
}

// The payload has no length of its own and runs to the end of the datagram. It starts at byte 15:
// 6 for the header, 8 for the session and 1 for the member.
Bytes encodeRelaySend(std::uint64_t sessionId, std::uint8_t to, ByteView payload) {
    Writer writer(RvType::RelaySend);
    writer.number(sessionId);
    writer.number(to);
    writer.rest(payload);
    return std::move(writer.bytes);
}

Bytes encodeRelayData(std::uint8_t from, ByteView payload) {
    Writer writer(RvType::RelayData);
    writer.number(from);
    writer.rest(payload);
    return std::move(writer.bytes);
}

Bytes encodeStatusQuery() {
    // The header alone, six bytes, is the whole query.
    return Writer(RvType::StatusQuery).bytes;
}

// Has its own 16-bit length because Writer::text stops at 255 bytes. The text "hi" makes 10 bytes:
// the header, 2, 0 and the two letters. Longer texts are cut at kMaxStatusText.
Bytes encodeStatusReply(const std::string& text) {
    Writer writer(RvType::StatusReply);
    const std::size_t size = std::min(text.size(), kMaxStatusText);
    writer.number(static_cast<std::uint16_t>(size));
    writer.bytes.insert(writer.bytes.end(), text.begin(), text.begin() + static_cast<std::ptrdiff_t>(size));
    return std::move(writer.bytes);
}

HostRegisterMsg decodeHostRegister(ByteView datagram) {
    return read<HostRegisterMsg>(RvType::HostRegister, datagram);
}
RoomStateMsg decodeRoomState(ByteView datagram) {
    return read<RoomStateMsg>(RvType::RoomState, datagram);
}
JoinMsg decodeJoin(ByteView datagram) {
    return read<JoinMsg>(RvType::Join, datagram);
}
JoinStateMsg decodeJoinState(ByteView datagram) {
    return read<JoinStateMsg>(RvType::JoinState, datagram);
}
LeaveMsg decodeLeave(ByteView datagram) {
    return read<LeaveMsg>(RvType::Leave, datagram);
}
ListMsg decodeList(ByteView datagram) {
    return read<ListMsg>(RvType::List, datagram);
}
ListReplyMsg decodeListReply(ByteView datagram) {
    return read<ListReplyMsg>(RvType::ListReply, datagram);
}
PunchMsg decodePunch(ByteView datagram) {
    return read<PunchMsg>(RvType::Punch, datagram);
}

// Hands back the payload's place rather than a copy, so the caller can cut it out of the same
// datagram. With an empty payload payloadAt equals the datagram's size; if decoding throws, it is
// left untouched.
RelaySendMsg decodeRelaySend(ByteView datagram, std::size_t& payloadAt) {
    Reader reader(datagram, RvType::RelaySend);
    RelaySendMsg message;
    reader.number(message.sessionId);
    reader.number(message.member);
    payloadAt = reader.at();
    return message;
}

std::uint8_t decodeRelayData(ByteView datagram, std::size_t& payloadAt) {
    Reader reader(datagram, RvType::RelayData);
    // One byte for the sender puts the payload at byte 7.
    const std::uint8_t from = reader.take(1)[0];
    payloadAt = reader.at();
    return from;
}

std::string decodeStatusReply(ByteView datagram) {
    Reader reader(datagram, RvType::StatusReply);
    std::uint16_t size = 0;
    reader.number(size);
    // take would throw as well; checking here gives the error a text of its own.
    if (reader.left() < size) throw DecodeError("rv: truncated status");
    const ByteView text = reader.take(size);
    // Copied as sent: line breaks survive, where Reader::text would turn them into spaces.
    return {text.begin(), text.end()};
}

} // namespace corvane
