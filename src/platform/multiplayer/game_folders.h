// Where saved network games, replays and files received from hosts lie, and the lists of them.
#pragma once

#include "game/saves/mp_save.h"
#include "game/saves/replay.h"

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::platform {

// --- Saved network games -----------------------------------------------------------------------------------

struct MpSaveEntry {
    std::string path, name;
    bool ok = false;
    std::string error; // why not
    game::MpStart start;
    game::SaveMeta meta;
    std::uint64_t id = 0;
    std::filesystem::file_time_type written{};
};
std::string mpSavesDir(); // empty: there is no user folder
std::string mpSaveFileName(const game::MpStart& start);
MpSaveEntry readMpSave(const std::string& path);
// The newest first. Of those known from before only the changed ones are read again.
std::vector<MpSaveEntry> listMpSaves(const std::vector<MpSaveEntry>& known = {});
std::string findMpSave(std::uint64_t id);
// The world as it is now; `start` is the record to go on with. The path, or nothing with a reason.
std::string writeMpSave(const game::MpStart& start, game::SaveMeta meta, const game::World& world,
                        std::string& error);

struct ResumedWorld { // as a game found it in its save, for the replay; empty: the game is a new one
    std::vector<std::uint8_t> state;
    std::uint32_t version = 0;
};
// The world of a failed load is of no use.
bool loadMpSaveWorld(game::World& world, const game::MpStart& start, const std::string& path,
                     ResumedWorld& resumed, std::string& error);

// --- Replays -----------------------------------------------------------------------------------------------

struct ReplayEntry {
    std::string path, name;
    bool ok = false;
    std::string error;
    std::string title, map;
    std::uint64_t writtenAt = 0;
    std::uint32_t ticks = 0;
    std::uint32_t ticksPerSecond = 1; // at the speed that it was played at
    int humans = 0;
    std::string players; // their names
};
std::string replaysDir();
game::Replay readReplayFile(const std::string& path); // throws with a text for the player
std::vector<ReplayEntry> listReplays();               // the newest first
// Of a game that stands at `world` now. Without a target it gets a name of its own in the folder of replays.
std::string writeReplayFile(game::Replay replay, const game::World& world, const ResumedWorld& resumed,
                            const std::string& title, std::string& error, const std::string& target = {});

// --- Files received from hosts: a folder for each content
// ---------------------------------------------------

void setMpDownloadsRoot(const std::string& folder);
std::string mpDownloadPath(std::uint64_t content);  // empty: no folder, or nothing to receive
std::string mpDownloadStage(std::uint64_t content); // while files arrive
std::string mpDownloadDir(std::uint64_t content);   // the path if there is such a folder

} // namespace vyr::platform
