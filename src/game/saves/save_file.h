// Saved games: what a save says about itself, and the bytes of its world.
#pragma once

#include "game/saves/world_state.h"

#include <array>
#include <span>
#include <string>
#include <vector>

namespace vyr::game {

class World;

struct SaveMeta {
    struct Message {
        std::string text;
        u32 tick = 0; // at which it goes away

        bool operator==(const Message&) const = default;
    };

    u8 kind = 0; // 0 a battle, 1 the territory map between two missions
    i32 territoryMission = 0;
    std::string title;
    u64 savedAt = 0; // seconds since 1970
    std::string mission;
    std::string folder; // the file name that replaces the mission's tile set
    bool isMap = false;
    i32 house = 0;
    i32 computerPlayers = 1;
    i32 techLevel = 7;
    i32 credits = 5000;
    i32 startingUnits = 10;
    i32 worms = 1;
    i32 difficulty = 1;
    i32 campaignHouse = -1;
    i32 campaignMission = -1;
    i32 localSide = 0;
    i32 playAsSide = -1;
    bool starportRetries = false;
    bool topRowBuilding = false;
    bool modernAi = false;
    bool modernMovement = false;
    float cameraX = 0, cameraY = 0; // world pixels
    float zoom = 1;
    u32 tick = 0;
    std::vector<Message> messages;
    u32 version = kSaveVersion;

    bool operator==(const SaveMeta&) const = default;
};

inline constexpr std::array<u8, 8> kSaveMagic{'V', 'Y', 'R', 'S', 'A', 'V', 'E', 0};

std::vector<u8> writeSaveFile(const SaveMeta& meta, const World& world);
// The same on every peer of a network game: without what is each player's own.
std::vector<u8> writeSharedSaveFile(const SaveMeta& meta, const World& world);
std::vector<u8> writeCampaignSaveFile(const SaveMeta& meta);

// These throw SaveError when the file is damaged. The first reads no further than it needs, for lists of
// saves; the second checks everything. `world` lies in `file`.
SaveMeta readSaveMeta(std::span<const u8> file);
SaveMeta readSaveFile(std::span<const u8> file, std::span<const u8>& world);

} // namespace vyr::game
