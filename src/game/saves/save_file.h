// Saved games: what a save says about itself, and the bytes of its world.
#pragma once

#include "game/world/types.h"

#include <span>
#include <stdexcept>
#include <string>
#include <vector>

namespace vyr::game {

class World;

struct SaveMeta {
    struct Message {
        std::string text;
        u32 tick = 0; // at which it goes away
    };

    u8 kind = 0; // 0 a battle, 1 the territory map between two missions
    i32 territoryMission = 0;
    std::string title;
    u64 savedAt = 0; // seconds since 1970
    std::string mission;
    std::string folder;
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
    u32 version = 16;
};

// Throws when the file is damaged. `world` lies in `file`.
inline SaveMeta readSaveFile(std::span<const u8>, std::span<const u8>&) {
    throw std::runtime_error("saved games cannot be read yet");
}
inline void loadWorldState(World&, std::span<const u8>, u32) {
    throw std::runtime_error("saved games cannot be read yet");
}

} // namespace vyr::game
