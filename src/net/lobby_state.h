// The lobby before a network game: the host's choice of game, a row for every player, and the chat. The host
// owns it and sends it whole; joined players answer with the row that they want.
#pragma once

#include "game/saves/mp_start.h"
#include "net/messages.h"

#include <optional>
#include <string>
#include <vector>

namespace vyr::net {

enum class LobbyMode : u8 {
    Versus,       // everybody has a side of his own
    CoopSkirmish, // all share one side against computer players
    CoopMission,
};

enum class FilesState : u8 { Checking, Same, Missing, Different }; // a player's files beside the host's

struct LobbySavedSeat {
    std::string name;
    bool human = false;
    i32 side = 0, house = 0, colour = 0;

    bool operator==(const LobbySavedSeat&) const = default;
};

struct LobbySettings {
    LobbyMode mode = LobbyMode::Versus;
    std::string map = "2PLAY1.MAP";
    std::string mapTitle;
    i32 mapPlayers = 2;  // 1 to 8
    u64 contentHash = 0; // of the files of the chosen game; 0: none need checking
    u8 filesOffer = 0;   // 0 nothing to send, 1 the host offers its files, 2 it cannot send them
    u64 filesBytes = 0;
    bool autoSendFiles = true;
    std::string mission;
    std::string missionTitle;
    std::string folder; // of a community campaign: an identifier, never a path
    i32 missionSide = -1, allySide = -1;
    i32 missionHouse = 0, allyHouse = 0;
    u8 coopMode = 0;                                    // 0 shared base, 1 ally, 2 own base
    u8 coopModes = 1;                                   // bits of those that the mission offers
    u8 coopHint = 0, allyReason = 0, ownBaseReason = 0; // for the pages, from the mission's analysis
    u32 ownBaseReasonValue = 0;
    i32 partnerSide = -1, partnerSpawnX = -1, partnerSpawnY = -1; // of a partner with a base of his own
    bool partnerHouseFree = false;                                // who chooses his house himself
    u8 usedColours = 0;                                           // bits of the mission's own sides
    i32 techLevel = 7, credits = 5000, startingUnits = 10, worms = 1, difficulty = 1;
    bool crates = false;
    u8 cutscenes = 2; // 2: the films before the mission are watched together
    bool sharedBriefing = true;
    u32 rules = 0; // as in the start record, like the following
    i32 gameSpeed = 100;
    i32 inputDelay = 6;
    bool autoDelay = true;
    i32 pausesPerPlayer = 3;
    bool takeover = true;
    bool pauseConsent = false;
    i32 pauseMaxSeconds = 0;
    bool ordersWhilePaused = true;
    u8 startTime = 0;
    u64 savedGame = 0; // the save that the game goes on from; 0: a new game
    std::string savedName;
    u32 savedTick = 0;
    std::vector<LobbySavedSeat> savedSeats;

    bool operator==(const LobbySettings&) const = default;
};

struct LobbyPlayer {
    bool human = true;
    std::string name;
    i32 house = 0, colour = 0;
    i32 team = 0;
    i32 startPos = -1; // -1: automatic
    bool ready = false;
    i32 peer = -1;      // the host's; never sent
    i32 savedSeat = -1; // asked for
    bool hasSave = false;
    bool movieDone = false, briefed = false;
    u64 contentHash = 0; // of the player's own files; 0: some are missing
    u64 contentFor = 0;  // the host's hash that this answers
    FilesState files = FilesState::Checking;
    u8 transferState = 0, transferPercent = 0;
    u32 rgb = 0; // 0xRRGGBB; 0: the preset colour

    bool operator==(const LobbyPlayer&) const = default;
};

struct LobbyChatLine {
    std::string author, text;

    bool operator==(const LobbyChatLine&) const = default;
};

struct LobbyState {
    static constexpr int kMostRows = 8;

    u32 revision = 0; // raised with every change
    LobbySettings settings;
    bool moviesActive = false, briefingActive = false;
    std::vector<LobbyPlayer> rows; // the host, the other humans, the computer players
    std::vector<LobbyChatLine> chat;
    std::optional<game::MpStart> savedStart; // of the save; never sent

    bool operator==(const LobbyState&) const = default;
};

inline constexpr std::size_t kLongestLine = 160;

struct LobbyStateMsg {
    LobbyState state;
    i32 you = -1;    // the receiver's row
    u32 chatAck = 0; // lines of the receiver that the host has taken
};
std::vector<u8> encodeLobbyState(const LobbyState& state, int you, u32 chatAck);
LobbyStateMsg decodeLobbyState(Bytes datagram);

struct LobbyClientMsg {
    LobbyPlayer row;       // that the player wants
    u32 readyRevision = 0; // of the newest state he saw before he got ready
    u32 chatSeq = 0;       // number of the first line
    std::vector<std::string> chat{};
};
std::vector<u8> encodeLobbyClient(const LobbyClientMsg& message);
LobbyClientMsg decodeLobbyClient(Bytes datagram);

} // namespace vyr::net
