// Where saved games, replays and received maps lie, and the numbered slots.
#pragma once

#include "game/saves/replay.h"
#include "game/saves/save_file.h"
#include "platform/app/not_built.h"
#include "platform/data/game_start.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vyr::platform {

inline void setSavesDirOverride(const std::string&) {}
inline void setMpDownloadsRoot(const std::string&) {}

// Empty on failure, with the reason in `error`.
inline std::vector<std::uint8_t> readSaveSlot(int, std::string& error) {
    error = NotBuilt("Saved games").what();
    return {};
}
inline GameStart gameStartOf(const game::SaveMeta&) {
    return {};
}

inline game::Replay readReplayFile(const std::string&) {
    throw NotBuilt("Replays");
}

} // namespace vyr::platform
