#include "platform/multiplayer/from_options.h"

#include "formats/data/content.h"
#include "net/lobby_rules.h"
#include "platform/multiplayer/coop_table.h"
#include "platform/multiplayer/game_rules.h"
#include "platform/multiplayer/start_records.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <ctime>

namespace vyr::platform {

std::uint32_t parseMpRules(std::string_view text) {
    std::uint32_t rules = 0;
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find(',', start), text.size());
        const std::string word(text.substr(start, end - start));
        const auto* known =
            std::ranges::find(kRuleSwitches, word == "pause" ? "tactical-pause" : word, &RuleSwitch::word);
        if (known != kRuleSwitches.end())
            rules |= known->bit;
        else if (word == "unlimited-orders")
            rules |= game::mprule::NoGroupLimit;
        else if (!word.empty() && word != "none")
            SDL_Log("--mp-rules: unknown rule '%s'", word.c_str());
        start = end + 1;
    }
    return rules;
}

static void chooseMission(const Options& options, const std::string& dataDir, net::LobbySettings& lobby) {
    lobby.mode = net::LobbyMode::CoopMission;
    lobby.mission = lobby.missionTitle = options.mpMission.empty() ? "V4V1.MAP" : options.mpMission;
    const CoopMissionInfo info = coopMissionInfo(dataDir, lobby.mission);
    coopInto(lobby, info);
    if (!info.ok) SDL_Log("mp: %s: %s", lobby.mission.c_str(), info.error.c_str());
    const std::string wanted = options.mpAlly ? "ally" : options.mpCoop;
    if (wanted == "shared") lobby.coopMode = 0;
    if (wanted == "ally") lobby.coopMode = 1;
    if (wanted == "own") lobby.coopMode = 2;
    if (lobby.coopModes >> lobby.coopMode & 1) return;
    SDL_Log("mp: %s does not offer that co-op mode: shared base", lobby.mission.c_str());
    lobby.coopMode = 0;
}

net::LobbySettings lobbySettingsFrom(const Options& options, const Settings& settings,
                                     const std::string& dataDir) {
    net::LobbySettings lobby;
    if (!options.map.empty()) lobby.map = options.map;
    lobby.mapTitle = lobby.map;
    lobby.mapPlayers = 8;
    lobby.techLevel = settings.skirmishTech;
    lobby.credits = settings.skirmishCredits;
    lobby.startingUnits = settings.skirmishUnits;
    lobby.worms = settings.skirmishWorms;
    lobby.difficulty = settings.skirmishDifficulty;
    lobby.crates = settings.skirmishCrates;
    lobby.rules = options.mpRulesGiven ? parseMpRules(options.mpRules) : lobbyRulesOf(settings);
    lobby.gameSpeed = settings.gameSpeed;
    if (options.mpDelay >= 0) {
        lobby.inputDelay = std::max(options.mpDelay, 1);
        lobby.autoDelay = false;
    }
    if (options.mpPauses >= -1) lobby.pausesPerPlayer = options.mpPauses;
    lobby.pauseConsent = options.mpPauseWho == "consent";
    if (options.mpPauseMax >= 0) lobby.pauseMaxSeconds = options.mpPauseMax;
    if (options.mpPauseOrders >= 0) lobby.ordersWhilePaused = options.mpPauseOrders == 1;
    if (options.mpDayNight >= 0) lobby.startTime = static_cast<std::uint8_t>(options.mpDayNight);
    if (options.mpMode == "coop") lobby.mode = net::LobbyMode::CoopSkirmish;
    if (options.mpMode == "campaign" || !options.mpMission.empty()) chooseMission(options, dataDir, lobby);
    return lobby;
}

static std::unique_ptr<NetConnect> hostFrom(const Options& options, const Settings& settings,
                                            const std::string& dataDir, const std::string& name,
                                            std::string& error) {
    const net::LobbySettings lobby = lobbySettingsFrom(options, settings, dataDir);
    if (lobby.mode == net::LobbyMode::CoopMission && lobby.missionSide < 0) {
        error = "cannot read the mission " + lobby.mission;
        return nullptr;
    }
    net::LobbyPlayer me;
    me.name = name;
    me.house = settings.skirmishHouse;
    me.colour = settings.skirmishColour & 7;
    me.rgb = static_cast<std::uint32_t>(settings.customColour);
    auto connect = NetConnect::host(lobby, me, static_cast<std::uint16_t>(options.port),
                                    formats::rulesFingerprint(dataDir), error);
    if (!connect) return nullptr;
    connect->attachContent(dataDir);
    net::LobbyHost& host = *connect->lobbyHost;
    if (options.mpLoad.empty()) {
        for (int i = 0; i < options.skirmishAi; ++i) host.addComputer();
    } else if (std::string why; !connect->hostLoad(options.mpLoad, why)) {
        error = "cannot load " + options.mpLoad + ": " + why;
        return nullptr;
    }
    host.autoStartHumans = std::clamp(options.players, 2, 8);
    host.autoStartSeed =
        options.seed ? options.seed : static_cast<std::uint32_t>(std::time(nullptr)) * 2654435761u;
    host.autoStartDataHash = mpDataHash(dataDir, net::startFromLobby(host.state, 1));
    return connect;
}

std::unique_ptr<NetConnect> connectFrom(const Options& options, const Settings& settings,
                                        const std::string& dataDir, const std::string& name,
                                        std::uint64_t now, std::string& error) {
    if (!options.server.empty() || !options.room.empty() || !options.joinRoom.empty()) {
        error = "internet rooms are not available yet: use --host and --join ADDRESS";
        return nullptr;
    }
    if (options.host) return hostFrom(options, settings, dataDir, name, error);
    auto connect = NetConnect::join(options.join, name, formats::rulesFingerprint(dataDir), now, error);
    if (!connect) return nullptr;
    connect->attachContent(dataDir);
    connect->lobbyClient->autoReady = true;
    return connect;
}

} // namespace vyr::platform
