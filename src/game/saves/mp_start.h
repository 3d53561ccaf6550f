// What fixes a network game for every peer: map, seed, players and rules. Local games and replays describe
// themselves with it too.
#pragma once

#include "game/world/types.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::formats {
struct TechPos;
} // namespace vyr::formats

namespace vyr::game {

struct SkirmishSetup;

struct MpPlayer {
    std::string name;
    bool human = true;
    i32 side = -1; // -1: the next free one
    i32 house = 0;
    i32 colour = 0;
    i32 team = 0;      // equal ones are allies; 0: none
    i32 startPos = -1; // -1: chosen by the game
    i32 seat = -1;     // index among the humans of a lobby
    bool left = false; // in the record of a resumed game
    i32 pausesUsed = 0;
    u32 rgb = 0; // 0xRRGGBB; 0: the preset colour

    bool operator==(const MpPlayer&) const = default;
};

struct MpStart {
    static constexpr u32 kVersion = 19;

    u32 version = kVersion;
    std::string map; // a mission game's: the mission's name
    std::string folder;
    u32 seed = 1;
    std::vector<MpPlayer> players; // humans first
    i32 techLevel = 7;
    i32 credits = 5000;
    i32 startingUnits = 10;
    i32 worms = 1;
    i32 difficulty = 1; // 0 to 2
    bool crates = false;
    u32 rules = 0; // MpRule bits of the world
    i32 gameSpeed = 100;
    i32 inputDelay = 6; // ticks, 1 to 60
    u32 syncInterval = 100;
    u64 dataHash = 0;
    std::string mission; // empty: a skirmish
    std::string missionFolder;
    i32 missionSide = -1;
    i32 pausesPerPlayer = 3; // negative: any number
    u8 cutscenes = 2;        // 0 to 2
    bool takeover = true;    // a leaver's side goes to the computer
    u8 coopMode = 0;         // 0 shared base, 1 ally, 2 own base
    i32 partnerSpawnX = -1;
    i32 partnerSpawnY = -1;
    bool autoDelay = true;
    u8 pauseConsent = 0; // 1: a pause needs the others' consent
    i32 pauseMaxSeconds = 0;
    bool ordersWhilePaused = true;
    u32 startTick = 0; // of a resumed game
    u64 savedGame = 0; // the save it resumes
    u8 startTime = 0;  // of the day-night cycle, 0 to 4

    bool operator==(const MpStart&) const = default;

    i32 humanCount() const;       // 1 to 8: those before the first computer player
    i32 sideOf(i32 player) const; // 0 to 7
    i32 humanSideCount() const;   // one more than the highest side of a human
    u32 humanMask() const;        // the humans' sides
    i32 coopPartnerSide() const;  // of a partner with a base of his own, or -1
};

std::vector<u8> encodeStart(const MpStart& start);
MpStart decodeStart(std::span<const u8> bytes); // throws SaveError
// File names in a record may come from somebody else and are joined to folders of the game: nothing in them
// may lead elsewhere. Empty is fine.
bool isPlainFileName(std::string_view name);

// The table may be null. The set-up refers to it.
SkirmishSetup skirmishSetupOf(const MpStart& start, const formats::TechPos* techPositions);

} // namespace vyr::game
