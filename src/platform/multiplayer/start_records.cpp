/*
 * Builds the MpStart record that describes a game of several players, and turns such a record back
 * into something that can be played. A record made by hotSeatStart or taken from elsewhere goes
 * through gameStartOf, which checks its file names and unpacks it into a GameStart, and through
 * makeMpWorld, which builds the world from game data and the same record. The hash functions
 * condense the needed files through mpContent, first with the player's own files and then with
 * those downloaded from a host. Nothing is remembered between calls, so the record has to carry
 * whatever a later step needs.
 */
#include "platform/multiplayer/start_records.h"

#include "formats/data/player_colours.h"
#include "game/saves/mp_world.h"
#include "game/saves/serializer.h"
#include "platform/data/data_folder.h"
#include "platform/multiplayer/game_folders.h"
#include "render/text/translate.h"

#include <algorithm>
#include <array>
#include <format>

namespace vyr::platform {

namespace mprule = game::mprule;

std::uint32_t lobbyRulesOf(const Settings& settings) {
    std::uint32_t rules = 0;
    const auto add = [&rules](bool on, std::uint32_t bit) { rules |= on ? bit : 0; };
    add(settings.unitMovement, mprule::ModernMovement);
    add(settings.unitLimit, mprule::PoolsGrow);
    add(settings.rallyPoints, mprule::RallyPoints);
    // This setting is a number and not a switch: only the value 1 sets the bit.
    add(settings.productionQueue == 1, mprule::AutoQueue);
    add(settings.attackMove, mprule::AttackMove);
    add(settings.orderLimit, mprule::NoGroupLimit);
    add(settings.tacticalPause, mprule::TacticalPause);
    add(settings.starportRetry, mprule::StarportRetry);
    add(settings.buildTopRow, mprule::BuildTopRow);
    add(settings.modernAi, mprule::ModernAi);
    return rules;
}

game::MpStart hotSeatStart(const GameStart& request, const std::vector<int>& humanSides,
                           const Settings& settings, std::uint32_t seed,
                           const std::vector<std::uint32_t>& colours) {
    // Entry 0 is not read, as side 0 takes the colour of the request. Sides 6 and 7 share presets
    // 0 and 1. The index is a side clamped to kSides - 1, so the table needs an entry for every
    // side.
    constexpr std::array kColours{0, 1, 2, 3, 5, 6, 0, 1}; // by side
    game::MpStart start;
    start.map = request.map;
    start.folder = request.tileset;
    start.seed = seed;
    const std::size_t humans = std::min<std::size_t>(humanSides.size(), game::kSides);
    for (std::size_t i = 0; i < humans; ++i) {
        game::MpPlayer player;
        player.name = std::format("Player {}", i + 1);
        player.side = std::clamp(humanSides[i], 0, game::kSides - 1);
        // Counts on from the house of the request, so neighbouring sides differ: with house 2,
        // sides 0, 1 and 2 get houses 2, 0 and 1.
        player.house = (player.side + request.house) % 3;
        player.colour =
            player.side == 0 ? request.colour & 7 : kColours[static_cast<std::size_t>(player.side)];
        player.seat = 0;
        // Colours go by place in humanSides, not by side, and the list may be shorter. A chosen
        // colour also sets the nearest preset, so both fields agree.
        if (i < colours.size() && colours[i] != 0) {
            player.rgb = colours[i];
            player.colour = formats::nearestPreset(colours[i]);
        }
        start.players.push_back(player);
    }

    // Has to be counted after the humans are in the list and before computers join it. Computers
    // get only a name and human = false here; side, house and colour keep the defaults of
    // MpPlayer.
    const int free = game::kSides - start.humanSideCount(); // computer players come after the humans
    for (int i = 0; i < std::min(request.opponents, free); ++i) {
        game::MpPlayer player;
        player.name = std::format("Computer {}", i + 1);
        player.human = false;
        start.players.push_back(player);
    }
    start.techLevel = request.techLevel;
    start.credits = request.credits;
    start.startingUnits = request.units;
    start.worms = request.worms;
    start.difficulty = request.difficulty;
    start.crates = request.crates;
    start.rules = lobbyRulesOf(settings);
    start.gameSpeed = settings.gameSpeed;
    return start;
}

// The campaign matters for missions only; a skirmish ignores it.
formats::ContentManifest mpContent(const std::string& dataDir, bool mission, const std::string& name,
                                   const std::string& campaign, const std::string& received) {
    return mission ? formats::missionContent(dataDir, builtinMissionDirs(), name, campaign, received)
                   : formats::skirmishContent(dataDir, name, received);
}

// Returns the hash of the own files if it matches the record or if nothing was downloaded for the
// record's hash. Otherwise it returns the hash with the downloaded files, which may still differ
// from start.dataHash: the comparison is left to the caller.
std::uint64_t mpDataHash(const std::string& dataDir, const game::MpStart& start) {
    const bool mission = !start.mission.empty();
    const auto hash = [&](const std::string& received) {
        return mpContent(dataDir, mission, mission ? start.mission : start.map, start.missionFolder, received)
            .fingerprint();
    };
    const std::uint64_t own = hash("");
    const std::string received = own == start.dataHash ? "" : mpDownloadDir(start.dataHash);
    return received.empty() ? own : hash(received);
}

// Stricter than mpDataHash: the download counts only if it gives exactly the wanted hash. With own
// 5 and wanted 9, a download that hashes to 9 gives 9, while one that hashes to 7 gives 5.
std::uint64_t mpContentHash(const std::string& dataDir, const net::LobbySettings& settings) {
    const bool mission = settings.mode == net::LobbyMode::CoopMission;
    const std::string& name = mission ? settings.mission : settings.map;
    if (settings.savedGame != 0 || name.empty()) return 0; // a save brings its own state
    const auto hash = [&](const std::string& received) -> std::uint64_t {
        const formats::ContentManifest content = mpContent(dataDir, mission, name, settings.folder, received);
        return content.loadable ? content.fingerprint() : 0;
    };
    const std::uint64_t own = hash(""), wanted = settings.contentHash;
    const std::string received = own == wanted ? "" : mpDownloadDir(wanted);
    return !received.empty() && hash(received) == wanted ? wanted : own;
}

GameStart gameStartOf(const game::MpStart& start) {
    // Checked before anything is taken from the record, so a bad name ends in SaveError and no
    // GameStart is returned.
    if (!game::isPlainFileName(start.map) || !game::isPlainFileName(start.mission) ||
        !game::isPlainFileName(start.folder)) {
        throw game::SaveError("game start: bad file name");
    }
    GameStart game;
    const bool mission = !start.mission.empty();
    // A record with a mission name is a mission, even if it names a map too.
    game.map = mission ? start.mission : start.map;
    game.tileset = start.folder;
    game.skirmish = !mission;
    game.title = render::trf(mission ? "Co-op - %s" : "Multiplayer - %s", game.map.c_str());
    game.house = start.players.empty() ? 0 : start.players.front().house;
    game.opponents = std::max(0, static_cast<int>(start.players.size()) - start.humanCount());
    game.techLevel = start.techLevel;
    game.credits = start.credits;
    game.units = start.startingUnits;
    game.worms = start.worms;
    game.difficulty = start.difficulty;
    game.crates = start.crates;
    // Only these four rules have fields of their own in GameStart that are filled here; the other
    // bits travel in the copy of the record.
    const auto rule = [&](std::uint32_t bit) { return start.rules & bit ? 1 : 0; };
    game.unitMovement = rule(mprule::ModernMovement);
    game.starportRetry = rule(mprule::StarportRetry);
    game.buildTopRow = rule(mprule::BuildTopRow);
    game.modernAi = rule(mprule::ModernAi);
    game.mp = start;
    game.lobbyDownload = mpDownloadDir(start.dataHash);
    return game;
}

// A skirmish hands its whole setup to the constructor. A mission is first built for missionSide
// alone and then changed by applyMpCampaign, which therefore needs the finished world.
std::unique_ptr<game::World> makeMpWorld(const GameData& data, const game::MpStart& start) {
    // Points into data, or is null if the data has no such positions.
    const formats::TechPos* positions = data.hasTechPos ? &data.techPos : nullptr;
    game::Rules rules = rulesOf(data);
    if (start.mission.empty())
        return std::make_unique<game::World>(data.map, data.mission, data.tileAtr, data.tileData, rules,
                                             skirmishSetupOf(start, positions));
    rules.poolsMayGrow = (start.rules & mprule::PoolsGrow) != 0;
    auto world = std::make_unique<game::World>(data.map, data.mission, data.tileAtr, data.tileData, rules,
                                               start.missionSide, -1, std::clamp(start.difficulty, 0, 2));
    applyMpCampaign(*world, start, positions);
    return world;
}

// The world is first built as for a new game; a replay that begins in the middle then has its
// stored state put on top.
std::unique_ptr<game::World> makeReplayWorld(const GameData& data, const game::Replay& replay) {
    auto world = makeMpWorld(data, replay.start);
    if (!replay.resumeWorld.empty())
        game::resumeMpWorld(*world, replay.start, replay.resumeWorld, replay.resumeVersion);
    return world;
}

} // namespace vyr::platform
