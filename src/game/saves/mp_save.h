// A network game that all players saved together: the record it goes on with, and the world at that tick.
#pragma once

#include "game/saves/mp_start.h"
#include "game/saves/save_file.h"

#include <span>
#include <vector>

namespace vyr::game {

struct MpSave {
    MpStart start;
    std::vector<u8> save; // a save file
    u64 id = 0;
};

std::vector<u8> encodeMpSave(const MpStart& start, std::span<const u8> saveFile);
bool isMpSave(std::span<const u8> file);
MpSave decodeMpSave(std::span<const u8> file); // throws SaveError
// The same for every player of the game, whatever their names.
u64 mpSaveContentHash(const MpStart& start, std::span<const u8> world);

} // namespace vyr::game
