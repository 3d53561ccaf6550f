// The folder of saved games and its numbered slots: 0 to 9 are the player's, 10 to 12 the automatic ones.
// Nothing here throws; what fails says why in `error`.
#pragma once

#include "game/saves/save_file.h"
#include "platform/data/game_start.h"

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

namespace vyr::platform {

inline constexpr int kManualSlots = 10;
inline constexpr int kAutoSlots = 3;

struct SaveSlot {
    std::int32_t slot = 0;
    bool exists = false;
    bool readable = false;
    game::SaveMeta meta;
    std::filesystem::file_time_type writtenAt{};
    std::string error; // why it is not readable
};

void setSavesDirOverride(const std::string& folder);
std::string savesDir();         // empty: there is no user folder
std::string slotPath(int slot); // likewise

std::vector<std::uint8_t> readSaveSlot(int slot, std::string& error); // empty on failure
bool writeSaveSlot(int slot, std::span<const std::uint8_t> file, std::string& error);
bool deleteSaveSlot(int slot, std::string& error);
// Says of each slot what its file says of itself; damage further in shows only when it is loaded.
std::vector<SaveSlot> listSaveSlots(bool withAutosaves);
int nextAutoSaveSlot(); // a free or unreadable one, else the oldest
// Saves tell only the second in which they were made; of two in one second, their files know which was first.
bool savedBefore(const SaveSlot& one, const SaveSlot& other);
int newestSave(std::span<const SaveSlot> slots); // its place among them, -1 when none is readable

// Lines of the slot lists.
std::string slotTitle(const SaveSlot& slot, bool translate);
std::string slotDetail(const SaveSlot& slot);
std::string dateOf(std::uint64_t seconds); // since 1970, as the player's clock shows it; empty for 0
std::string slotKindLabel(const SaveSlot& slot, bool translate);
bool isCampaignMapSave(const SaveSlot& slot);

game::SaveMeta campaignSaveMeta(int house, int mission, int difficulty, const std::string& name);
GameStart gameStartOf(const game::SaveMeta& meta);
game::SaveMeta saveMetaOf(const GameStart& start, int localSide);

} // namespace vyr::platform
