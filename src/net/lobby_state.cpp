/*
 * Turns the lobby into datagrams and back: the host's whole state one way, a joined player's
 * wanted row and chat lines the other. Settings, saved seats and rows each have a single walk
 * function, which an Out archive runs to write and an In archive runs to read, so both directions
 * keep the same order of fields. Around the walks, the encoders cap lists and texts, and the
 * decoders refuse a bad mode, a bad count or trailing data with SaveError. Fields that no walk
 * names, such as peer and savedStart, keep their defaults on the receiving side.
 */
#include "net/lobby_state.h"

#include <algorithm>
#include <ranges>

namespace vyr::net {

using game::SaveError;
using game::SaveReader;
using game::SaveWriter;

namespace {

constexpr std::size_t kLongestSaveName = 96;
constexpr std::size_t kMostSeats = 8, kMostLines = 8; // of a save; of a player's message
constexpr std::size_t kFullState = 1350; // bytes: more would travel in pieces, which some lines drop

// One walk over a record serves writing and reading: `Out` takes every member, `In` fills it. What lies
// outside a member's range is mended, not refused.
struct Out {
    SaveWriter& to;

    // The ranges are accepted only so that one walk suits both archives; nothing is clamped on the
    // way out. A byte keeps the low eight bits, so -1 would leave as 255.
    template<class Value> void byte(Value value, i32 = 0, i32 = 0) { to.u8(static_cast<u8>(value)); }
    void number(i32 value, i32 = 0, i32 = 0) { to.u32(static_cast<u32>(value)); }
    void bits(u32 value) { to.u32(value); }
    void wide(u64 value) { to.u64(value); }
    void flag(bool value) { to.u8(value); }
    void text(const std::string& value, std::size_t longest = std::string::npos) {
        to.str(cut(value, longest));
    }
};

struct In {
    SaveReader& from;

    template<class Value> void byte(Value& value, i32 least = 0, i32 most = 255) {
        // The clamp comes before the cast, so an enum or a narrow member never holds a number
        // outside its range: with the range 1 to 8, a 0 is read as 1 and a 200 as 8.
        value = static_cast<Value>(std::clamp<i32>(from.u8(), least, most));
    }
    void number(i32& value, i32 least = INT32_MIN, i32 most = INT32_MAX) {
        value = std::clamp(static_cast<i32>(from.u32()), least, most);
    }
    void bits(u32& value) { value = from.u32(); }
    void wide(u64& value) { value = from.u64(); }
    void flag(bool& value) { value = from.u8() != 0; }
    void text(std::string& value, std::size_t longest = std::string::npos) {
        // Cut again although the sender did so too, since the datagram may hold anything. Even
        // without a limit, cut still turns line breaks into blanks.
        value = cut(from.str(), longest);
    }
};

// The order of these calls is the format itself. A member added, moved or given another width
// changes what every later byte means, so both ends must run the same walk. Settings is deduced as
// const for writing and as mutable for reading. The mode and the saved seats are missing here
// because the callers handle them with checks of their own.
template<class Archive, class Settings> void walkSettings(Archive a, Settings& s) {
    a.text(s.map);
    a.text(s.mapTitle);
    a.byte(s.mapPlayers, 1, 8);
    a.wide(s.contentHash);
    a.byte(s.filesOffer, 0, 2);
    a.wide(s.filesBytes);
    a.flag(s.autoSendFiles);
    a.text(s.mission);
    a.text(s.missionTitle);
    a.text(s.folder);
    // A side may be -1, so it travels as a full number: -1 leaves as 0xffffffff and comes back as
    // -1, where a byte would bring back 255.
    a.number(s.missionSide);
    a.number(s.allySide);
    a.byte(s.missionHouse);
    a.byte(s.allyHouse);
    a.byte(s.coopMode, 0, 2);
    a.byte(s.coopModes);
    a.byte(s.coopHint);
    a.byte(s.allyReason);
    a.byte(s.ownBaseReason);
    a.bits(s.ownBaseReasonValue);
    a.number(s.partnerSide);
    a.number(s.partnerSpawnX);
    a.number(s.partnerSpawnY);
    a.byte(s.usedColours);
    a.number(s.techLevel);
    a.number(s.credits);
    a.number(s.startingUnits);
    a.number(s.worms);
    a.number(s.difficulty);
    a.flag(s.crates);
    a.flag(s.sharedBriefing);
    a.flag(s.partnerHouseFree);
    a.byte(s.cutscenes, 0, 2);
    a.bits(s.rules);
    a.number(s.gameSpeed);
    a.number(s.inputDelay);
    a.number(s.pausesPerPlayer);
    a.flag(s.takeover);
    a.flag(s.autoDelay);
    a.flag(s.pauseConsent);
    a.number(s.pauseMaxSeconds, 0, 3600);
    a.flag(s.ordersWhilePaused);
    a.byte(s.startTime, 0, 4);
    a.wide(s.savedGame);
    a.text(s.savedName, kLongestSaveName);
    a.bits(s.savedTick);
}

template<class Archive, class Seat> void walkSeat(Archive a, Seat& seat) {
    a.text(seat.name, kLongestName);
    a.flag(seat.human);
    a.byte(seat.side);
    a.byte(seat.house);
    a.byte(seat.colour);
}

template<class Archive, class Row> void walkRow(Archive a, Row& row) {
    a.flag(row.human);
    a.text(row.name, kLongestName);
    a.byte(row.house);
    a.byte(row.colour);
    a.bits(row.rgb);
    a.byte(row.team, 0, 4);
    // Sent as a number for the sake of -1, which means automatic; anything above 7 is read as 7.
    a.number(row.startPos, -1, 7);
    a.flag(row.ready);
    a.number(row.savedSeat, -1, 7);
    a.flag(row.hasSave);
    a.flag(row.briefed);
    a.flag(row.movieDone);
    a.wide(row.contentHash);
    a.wide(row.contentFor);
    a.byte(row.files, 0, static_cast<i32>(FilesState::Different));
    a.byte(row.transferState, 0, 4);
    a.byte(row.transferPercent, 0, 100);
}

// Takes the row by value, so that masking the colour to 24 bits leaves the caller's row alone.
void writeRow(SaveWriter& out, LobbyPlayer row) {
    row.rgb &= 0xffffff;
    walkRow(Out{out}, row);
}

LobbyPlayer readRow(SaveReader& in) {
    LobbyPlayer row;
    walkRow(In{in}, row);
    // The valid houses have a gap, which a clamp can't express: 0 to 3 and 6 stay, while 4, 5 and
    // everything from 7 up become 2. The colour below wraps instead, so 9 becomes 1.
    if (row.house > 3 && row.house != 6) row.house = 2;
    row.colour &= 7;
    row.rgb &= 0xffffff;
    return row;
}

} // namespace

std::vector<u8> encodeLobbyState(const LobbyState& state, int you, u32 chatAck) {
    SaveWriter out = header(MsgType::LobbyState);
    out.u32(static_cast<u32>(you));
    out.u32(chatAck);
    out.u32(state.revision);
    out.u8(state.briefingActive);
    out.u8(state.moviesActive);
    // Written apart from the settings because the decoder refuses an unknown mode, where a walk
    // would bend it to the nearest known one.
    out.u8(static_cast<u8>(state.settings.mode));
    walkSettings(Out{out}, state.settings);
    const std::size_t seats = std::min(state.settings.savedSeats.size(), kMostSeats);
    out.u8(static_cast<u8>(seats));
    for (std::size_t i = 0; i < seats; ++i) walkSeat(Out{out}, state.settings.savedSeats[i]);
    // The rows aren't capped here as the seats are: the caller must hold between 1 and
    // LobbyState::kMostRows of them, or the receiver refuses the whole state.
    out.u8(static_cast<u8>(state.rows.size()));
    for (const LobbyPlayer& row : state.rows) writeRow(out, row);
    // The extra 1 is the count byte. With 1200 bytes written, counting starts at 1201; lines of 50
    // bytes each, the 8 included, bring it to 1251 and 1301, and a third would make 1351, so two
    // go out. The loop stops at the first line that doesn't fit, which keeps the sent lines
    // consecutive. At 8 bytes or more a line, the count also stays well within its byte. Only chat
    // gives way: a state that is too long by itself is still sent.
    std::size_t lines = 0, size = out.buf.size() + 1; // the newest that fit
    for (const LobbyChatLine& line : state.chat | std::views::reverse) {
        size += 8 + line.author.size() + line.text.size();
        if (size > kFullState) break;
        ++lines;
    }
    out.u8(static_cast<u8>(lines));
    // Skips the oldest lines, so those that remain travel in the order in which they were said.
    for (const LobbyChatLine& line : state.chat | std::views::drop(state.chat.size() - lines)) {
        out.str(cut(line.author, kLongestName));
        out.str(cut(line.text, kLongestLine));
    }
    // A member of a local object isn't moved by itself on return; without std::move the buffer
    // would be copied.
    return std::move(out.buf);
}

LobbyStateMsg decodeLobbyState(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::LobbyState);
    LobbyStateMsg message;
    LobbyState& state = message.state;
    message.you = static_cast<i32>(in.u32());
    message.chatAck = in.u32();
    state.revision = in.u32();
    state.briefingActive = in.u8() != 0;
    state.moviesActive = in.u8() != 0;
    const u8 mode = in.u8();
    if (mode > static_cast<u8>(LobbyMode::CoopMission)) throw SaveError("lobby: bad mode");
    state.settings.mode = static_cast<LobbyMode>(mode);
    walkSettings(In{in}, state.settings);

    const u8 seats = in.u8();
    if (seats > kMostSeats) throw SaveError("lobby: bad saved seats");
    for (u8 i = 0; i < seats; ++i) {
        LobbySavedSeat& seat = state.settings.savedSeats.emplace_back();
        walkSeat(In{in}, seat);
        seat.side &= 7;
        seat.colour &= 7;
    }
    const u8 rows = in.u8();
    // The host always has a row, so a state without any is as wrong as one with too many.
    if (rows < 1 || rows > LobbyState::kMostRows) throw SaveError("lobby: bad player count");
    for (u8 i = 0; i < rows; ++i) state.rows.push_back(readRow(in));
    for (int left = in.u8(); left > 0; --left) {
        LobbyChatLine& line = state.chat.emplace_back();
        line.author = cut(in.str(), kLongestName);
        line.text = cut(in.str(), kLongestLine);
    }
    expectEnd(in, "lobby");
    // Checked only now that the number of rows is known. With three rows, 0 to 2 stand and
    // anything else becomes -1, so a caller has to test for -1 before using it as an index.
    if (message.you < 0 || message.you >= rows) message.you = -1;
    return message;
}

std::vector<u8> encodeLobbyClient(const LobbyClientMsg& message) {
    SaveWriter out = header(MsgType::LobbyClient);
    writeRow(out, message.row);
    out.u32(message.readyRevision);
    out.u32(message.chatSeq);
    // The lines are taken from the front, because chatSeq is the number of the first one. Those
    // past the eighth are not in this datagram.
    const std::size_t lines = std::min(message.chat.size(), kMostLines);
    out.u8(static_cast<u8>(lines));
    for (std::size_t i = 0; i < lines; ++i) out.str(cut(message.chat[i], kLongestLine));
    return std::move(out.buf);
}

LobbyClientMsg decodeLobbyClient(Bytes datagram) {
    SaveReader in = body(datagram, MsgType::LobbyClient);
    LobbyClientMsg message;
    message.row = readRow(in);
    // Whoever sends this message is a player, whatever the flag in his row says.
    message.row.human = true;
    message.readyRevision = in.u32();
    message.chatSeq = in.u32();
    for (int left = in.u8(); left > 0; --left) message.chat.push_back(cut(in.str(), kLongestLine));
    expectEnd(in, "lobby");
    return message;
}

} // namespace vyr::net
