// From the record that describes a game of several players to the game itself.
#pragma once

#include "formats/data/content.h"
#include "game/saves/replay.h"
#include "game/world/world.h"
#include "net/lobby_state.h"
#include "platform/base/settings.h"
#include "platform/data/game_data.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace vyr::platform {

std::uint32_t lobbyRulesOf(const Settings& settings); // the rule bits of the switches that are on
// Humans at one computer, with as many computer players as the request asks for. Colours are 0xRRGGBB, 0 for
// the preset ones.
game::MpStart hotSeatStart(const GameStart& request, const std::vector<int>& humanSides,
                           const Settings& settings, std::uint32_t seed,
                           const std::vector<std::uint32_t>& colours);
// The files of a map or mission; `received` is a folder of files from a host, or empty.
formats::ContentManifest mpContent(const std::string& dataDir, bool mission, const std::string& name,
                                   const std::string& campaign, const std::string& received);
// Condenses the files that a game needs, those received from its host included. Players compare it at the
// start.
std::uint64_t mpDataHash(const std::string& dataDir, const game::MpStart& start);
// The same for a choice in the lobby; 0 when something is missing.
std::uint64_t mpContentHash(const std::string& dataDir, const net::LobbySettings& settings);

// The record may come from somebody else: throws when it names files outside the game's folders.
GameStart gameStartOf(const game::MpStart& start);
std::unique_ptr<game::World> makeMpWorld(const GameData& data, const game::MpStart& start);
std::unique_ptr<game::World> makeReplayWorld(const GameData& data, const game::Replay& replay);

} // namespace vyr::platform
