/*
 * Turns the record that a network game starts from into bytes and back, and works out which side
 * each player takes. encodeStart and decodeStart must go through the same fields in the same order
 * and widths, since nothing in the bytes names a field. The questions about human sides rest on
 * sideOf, and skirmishSetupOf uses them to arrange the players by side.
 */
#include "game/saves/mp_start.h"

#include "game/saves/serializer.h"
#include "game/world/scenario.h"

#include <algorithm>
#include <initializer_list>

namespace vyr::game {
namespace {

constexpr u32 kMagic = 0x5452414d; // "MART"

// Highest is itself allowed: with 2, the bytes 0, 1 and 2 pass and 3 throws.
u8 readChoice(SaveReader& in, u8 highest, const char* error) {
    const u8 value = in.u8();
    if (value > highest) throw SaveError(error);
    return value;
}

void writePlayer(SaveWriter& out, const MpPlayer& player) {
    out.str(player.name);
    out.u8(player.human);
    // Negative numbers travel as their unsigned pattern, -1 as 0xffffffff, and readPlayer casts
    // them back.
    for (const i32 value : {player.side, player.house, player.colour}) out.u32(static_cast<u32>(value));
    out.u32(player.rgb);
    for (const i32 value : {player.team, player.startPos, player.seat}) out.u32(static_cast<u32>(value));
    out.u8(player.left);
    out.u32(static_cast<u32>(player.pausesUsed));
}

MpPlayer readPlayer(SaveReader& in) {
    MpPlayer player;
    player.name = in.str();
    player.human = in.u8() != 0;
    for (i32* value : {&player.side, &player.house, &player.colour}) *value = static_cast<i32>(in.u32());
    // Only the low 24 bits are kept, so 0x01ff8000 is read as 0xff8000.
    player.rgb = in.u32() & 0xffffff;
    for (i32* value : {&player.team, &player.startPos, &player.seat}) *value = static_cast<i32>(in.u32());
    player.left = in.u8() != 0;
    player.pausesUsed = static_cast<i32>(in.u32());
    return player;
}

} // namespace

std::vector<u8> encodeStart(const MpStart& start) {
    SaveWriter out;
    const auto numbers = [&out](std::initializer_list<i32> values) {
        for (const i32 value : values) out.u32(static_cast<u32>(value));
    };
    out.u32(kMagic);
    // Writes the record's own version, but decodeStart accepts nothing except MpStart::kVersion. A
    // start with another number here can't be read back.
    out.u32(start.version);
    out.str(start.map);
    out.str(start.folder);
    out.u32(start.seed);
    out.u32(static_cast<u32>(start.players.size()));
    for (const MpPlayer& player : start.players) writePlayer(out, player);
    numbers({start.techLevel, start.credits, start.startingUnits, start.worms, start.difficulty});
    out.u8(start.crates);
    out.u32(start.rules);
    numbers({start.gameSpeed, start.inputDelay});
    out.u32(start.syncInterval);
    out.u64(start.dataHash);
    out.str(start.mission);
    out.str(start.missionFolder);
    numbers({start.missionSide, start.pausesPerPlayer});
    out.u8(start.takeover);
    out.u8(start.coopMode);
    numbers({start.partnerSpawnX, start.partnerSpawnY});
    out.u8(start.autoDelay);
    out.u8(start.pauseConsent);
    numbers({start.pauseMaxSeconds});
    out.u8(start.ordersWhilePaused);
    out.u32(start.startTick);
    out.u64(start.savedGame);
    out.u8(start.cutscenes);
    out.u8(start.startTime);
    return std::move(out.buf);
}

MpStart decodeStart(std::span<const u8> bytes) {
    SaveReader in(bytes);
    const auto numbers = [&in](std::initializer_list<i32*> values) {
        for (i32* value : values) *value = static_cast<i32>(in.u32());
    };
    MpStart start;
    if (in.u32() != kMagic) throw SaveError("game start: bad magic");
    if (in.u32() != MpStart::kVersion) throw SaveError("game start: another protocol version");
    start.map = in.str();
    start.folder = in.str();
    start.seed = in.u32();
    const u32 players = in.u32();
    // Checked before the loop, so a wrong count can't make the list grow past kSides.
    if (players < 1 || players > kSides) throw SaveError("game start: bad player count");
    for (u32 i = 0; i < players; ++i) start.players.push_back(readPlayer(in));
    numbers({&start.techLevel, &start.credits, &start.startingUnits, &start.worms, &start.difficulty});
    start.crates = in.u8() != 0;
    start.rules = in.u32();
    numbers({&start.gameSpeed, &start.inputDelay});
    start.syncInterval = in.u32();
    start.dataHash = in.u64();
    start.mission = in.str();
    start.missionFolder = in.str();
    numbers({&start.missionSide, &start.pausesPerPlayer});
    start.takeover = in.u8() != 0;
    start.coopMode = readChoice(in, 2, "game start: bad co-op mode");
    numbers({&start.partnerSpawnX, &start.partnerSpawnY});
    start.autoDelay = in.u8() != 0;
    start.pauseConsent = readChoice(in, 1, "game start: bad pause rule");
    numbers({&start.pauseMaxSeconds});
    start.ordersWhilePaused = in.u8() != 0;
    start.startTick = in.u32();
    start.savedGame = in.u64();
    start.cutscenes = readChoice(in, 2, "game start: bad cutscene rule");
    start.startTime = readChoice(in, 4, "game start: bad day/night rule");
    // The cast catches negative sides as well, since -1 becomes 4294967295. Without a mission the
    // side is not looked at.
    if (!start.mission.empty() && static_cast<u32>(start.missionSide) >= kSides)
        throw SaveError("game start: bad mission side");
    // Bytes left over mean that writer and reader disagree about the fields, even if each value
    // looked valid.
    if (in.left() > 0) throw SaveError("game start: trailing data");
    return start;
}

bool isPlainFileName(std::string_view name) {
    return name != "." && name != ".." && std::ranges::none_of(name, [](char c) {
               // The cast matters where char is signed: a byte of 0x80 or more would be negative
               // there, and every name with UTF-8 letters would be refused as holding control
               // characters.
               return c == '/' || c == '\\' || static_cast<u8>(c) < 0x20 || c == 0x7f;
           });
}

// Counts the humans at the head of the list, up to the first player who isn't one: human, human,
// computer, human gives 2. The result is at least 1 even for an empty list, so callers that index
// players must also limit it by the list's size.
i32 MpStart::humanCount() const {
    const auto end = std::ranges::find(players, false, &MpPlayer::human);
    return std::clamp(static_cast<i32>(end - players.begin()), 1, kSides);
}

// Walks the list from its start, because a player without a side of their own (a negative one)
// gets the number above the highest taken so far. Sides -1, 2, -1 come out as 0, 2, 3. An index
// past the end gives the last player's side, and an empty list gives 0.
i32 MpStart::sideOf(i32 player) const {
    if (player < 0) return 0;
    // In 64 bits, side + 1 can't overflow even for the largest i32 that a decoded record may hold.
    i64 side = 0, nextFree = 0;
    for (i32 i = 0; i < std::ssize(players) && i <= player; i++) {
        side = players[i].side >= 0 ? players[i].side : nextFree;
        nextFree = std::max(nextFree, side + 1);
    }
    return static_cast<i32>(std::clamp<i64>(side, 0, kSides - 1));
}

// The highest human side plus one, not the number of different sides: humans on sides 0 and 3 give
// 4. That makes it the right size for a list indexed by side.
i32 MpStart::humanSideCount() const {
    i32 count = 1;
    for (i32 i = 0; i < humanCount(); i++) count = std::max(count, sideOf(i) + 1);
    return count;
}

u32 MpStart::humanMask() const {
    u32 mask = 0;
    // Humans who share a side set the same bit, so sides 0, 2 and 2 give 5.
    for (i32 i = 0; i < humanCount(); i++) mask |= 1u << sideOf(i);
    return mask;
}

// Gives the first human side that isn't the mission's own, or -1 if there is no mission, the mode
// isn't 2, or all humans play the mission side.
i32 MpStart::coopPartnerSide() const {
    if (mission.empty() || coopMode != 2) return -1;
    for (i32 i = 0; i < std::min<i32>(humanCount(), static_cast<i32>(players.size())); i++)
        if (sideOf(i) != missionSide) return sideOf(i);
    return -1;
}

SkirmishSetup skirmishSetupOf(const MpStart& start, const formats::TechPos* techPositions) {
    SkirmishSetup setup;
    setup.techPositions = techPositions;
    setup.techLevel = static_cast<u8>(start.techLevel);
    setup.credits = start.credits;
    setup.startingUnits = start.startingUnits;
    setup.worms = start.worms;
    setup.difficulty = std::clamp(start.difficulty, 0, 2);
    setup.seed = start.seed;
    setup.crates = start.crates;
    setup.mpRules = start.rules;

    const i32 humans = std::min<i32>(start.humanCount(), static_cast<i32>(start.players.size()));
    // Sized by the highest human side, so the index below always fits. Sides in between that no
    // human holds keep a default entry.
    setup.players.resize(start.humanSideCount());
    u32 filled = 0; // two humans may share a side: the first one's choices hold
    for (i32 i = 0; i < humans; i++) {
        const i32 side = start.sideOf(i);
        if (filled & 1u << side) continue;
        filled |= 1u << side;
        const MpPlayer& player = start.players[i];
        setup.players[side] = {player.house, player.colour, player.team, player.startPos, player.rgb};
    }
    // Entry 0 always exists, as humanSideCount is never below 1. If no human holds side 0, these
    // are its defaults.
    setup.house = setup.players[0].house;
    setup.colour = setup.players[0].colour;
    // Everybody from the first non-human on goes in here in list order, whatever their own human
    // flag says. For an empty list the loop starts at 1, past the end, and adds nobody.
    for (std::size_t i = start.humanCount(); i < start.players.size(); i++)
        setup.aiTeams.push_back(start.players[i].team);
    setup.aiPlayers = static_cast<i32>(setup.aiTeams.size());
    return setup;
}

} // namespace vyr::game
