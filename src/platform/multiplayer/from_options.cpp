/*
 * Turns command line options, backed by the player's stored settings, into a lobby connection.
 * connectFrom is the way in: it hosts or joins, directly or through an online room, and an online
 * host first settles on a region. A step that fails leaves its reason in `error` and returns null,
 * which the callers pass up. The host's path depends on its order: lobby settings, connection,
 * content, then computer players or a saved game, and last the automatic start, whose data hash is
 * taken from the lobby state as it then stands.
 */
#include "platform/multiplayer/from_options.h"

#include "formats/data/content.h"
#include "net/clock.h"
#include "net/lobby_rules.h"
#include "net/region_directory.h"
#include "platform/multiplayer/coop_table.h"
#include "platform/multiplayer/game_rules.h"
#include "platform/multiplayer/start_records.h"
#include "rendezvous/room_code.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <ctime>

namespace vyr::platform {

std::uint32_t parseMpRules(std::string_view text) {
    std::uint32_t rules = 0;
    // Walks the words between commas. For "pause,rally" the first end is 5 and start becomes 6;
    // then no comma is found, end is cut to the size 11, and start 12 ends the loop. Empty words,
    // as from a doubled comma, are skipped silently, and so is "none".
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find(',', start), text.size());
        const std::string word(text.substr(start, end - start));
        // "pause" is accepted as a short form of "tactical-pause".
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
    // coopInto comes before the wish below, so an explicit wish overrides the mode it leaves in
    // the lobby.
    coopInto(lobby, info);
    // Only logged here; hostFrom refuses the game when the mission side is still negative.
    if (!info.ok) SDL_Log("mp: %s: %s", lobby.mission.c_str(), info.error.c_str());
    // mpAlly outranks mpCoop. A text that is none of the three words leaves the mode as it is.
    const std::string wanted = options.mpAlly ? "ally" : options.mpCoop;
    if (wanted == "shared") lobby.coopMode = 0;
    if (wanted == "ally") lobby.coopMode = 1;
    if (wanted == "own") lobby.coopMode = 2;
    // coopModes has one bit per mode. With 5 (binary 101) modes 0 and 2 are offered: 5 >> 2 & 1 is
    // 1 and passes, 5 >> 1 & 1 is 0 and falls back to the shared base.
    if (lobby.coopModes >> lobby.coopMode & 1) return;
    SDL_Log("mp: %s does not offer that co-op mode: shared base", lobby.mission.c_str());
    lobby.coopMode = 0;
}

net::LobbySettings lobbySettingsFrom(const Options& options, const Settings& settings,
                                     const std::string& dataDir) {
    // Laid down in layers: the lobby's own defaults, then the stored skirmish settings, then
    // whatever was given on the command line. Later lines win.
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
    // Given rules replace the stored ones as a whole and are not added to them, so "none" switches
    // them all off.
    lobby.rules = options.mpRulesGiven ? parseMpRules(options.mpRules) : lobbyRulesOf(settings);
    lobby.gameSpeed = nearestMpSpeed(settings.gameSpeed);
    // A negative delay means none was given. A given one is fixed, hence no automatic delay, and 0
    // is raised to 1.
    if (options.mpDelay >= 0) {
        lobby.inputDelay = std::max(options.mpDelay, 1);
        lobby.autoDelay = false;
    }
    // -1 is itself a value that can be asked for here, so "not given" has to lie below it, unlike
    // in the options that follow.
    if (options.mpPauses >= -1) lobby.pausesPerPlayer = options.mpPauses;
    lobby.pauseConsent = options.mpPauseWho == "consent";
    if (options.mpPauseMax >= 0) lobby.pauseMaxSeconds = options.mpPauseMax;
    if (options.mpPauseOrders >= 0) lobby.ordersWhilePaused = options.mpPauseOrders == 1;
    if (options.mpDayNight >= 0) lobby.startTime = static_cast<std::uint8_t>(options.mpDayNight);
    if (options.mpMode == "coop") lobby.mode = net::LobbyMode::CoopSkirmish;
    // Comes last because it sets the mode again: naming a mission is enough for a campaign game,
    // even together with "coop".
    if (options.mpMode == "campaign" || !options.mpMission.empty()) chooseMission(options, dataDir, lobby);
    return lobby;
}

// --- Online rooms ------------------------------------------------------------------------------------------

static std::string wantedRegion(const Options& options, const Settings& settings) {
    // The command line wins over the stored region; both may be empty, which leaves the choice to
    // chooseRegion.
    return options.region.empty() ? settings.mpRegion : options.region;
}

static std::vector<net::OnlineRegion> regionsFrom(const Options& options, const Settings& settings) {
    // A server option replaces the stored list entirely and may itself name several regions.
    return options.server.empty() ? onlineRegionsOf(settings) : net::parseRegionList(options.server);
}

// The nearest region, or the wanted one, of those that answer within three seconds.
static const net::OnlineRegion* askRegions(const std::vector<net::OnlineRegion>& regions,
                                           const std::string& wanted, std::string& error) {
    using net::RegionDirectory;
    RegionDirectory directory;
    const std::uint64_t begun = net::clockMs();
    if (!directory.start(regions, net::kProtocol, begun)) {
        error = "cannot open a UDP socket";
        return nullptr;
    }
    // Blocks the caller for up to three seconds. It stops early once the directory has settled,
    // but with a wanted region only if that one is among those found; otherwise it waits out the
    // time in case it still turns up.
    for (std::uint64_t now = begun; now - begun < 3000; now = net::clockMs()) {
        directory.poll(now);
        if (directory.settled() && (wanted.empty() || directory.find(wanted) >= 0)) break;
        SDL_Delay(5);
    }
    for (const RegionDirectory::Region& each : directory.regions)
        SDL_Log("mp: region %s (%s): %s, ping %d ms", each.region.code.c_str(), each.region.server.c_str(),
                each.state == RegionDirectory::Offline ? "offline"
                : each.state == RegionDirectory::Full  ? "full"
                                                       : "online",
                each.pingMs);
    const int found = wanted.empty() ? directory.best() : directory.find(wanted);
    // The directory's index is used on the caller's list, so both must keep the same order. The
    // result points into that list, which has to outlive it.
    if (found >= 0) return &regions[static_cast<std::size_t>(found)];
    error = wanted.empty() ? net::onlineServerUnavailable(regions.empty() ? "?" : regions[0].server) +
                                 " (no region answers)"
                           : "no online server for region " + wanted;
    return nullptr;
}

static const net::OnlineRegion* chooseRegion(const std::vector<net::OnlineRegion>& regions,
                                             const std::string& text, std::string& error) {
    const std::string wanted = corvane::normalizeRegion(text);
    // The text may be a region's code, compared in its normalised form, or a server written just
    // as in the list. If normalising leaves nothing, only the server is compared.
    if (!text.empty())
        for (const net::OnlineRegion& region : regions)
            if ((!wanted.empty() && region.code == wanted) || region.server == text) return &region;
    // With a single region there is nothing to choose, which saves the wait for answers.
    return regions.size() == 1 ? regions.data() : askRegions(regions, wanted, error);
}

static std::unique_ptr<NetConnect> hostRoom(const Options& options, const Settings& settings,
                                            const net::LobbySettings& lobby, const net::LobbyPlayer& me,
                                            std::uint64_t rulesHash, std::string& error) {
    // `region` points into this list, so it must stay alive until the connection is made.
    const std::vector<net::OnlineRegion> regions = regionsFrom(options, settings);
    const net::OnlineRegion* region = chooseRegion(regions, wantedRegion(options, settings), error);
    if (!region) return nullptr;
    const OnlineHost wanted{region->server,
                            options.roomName,
                            options.roomPassword,
                            options.room != "private",
                            options.mpNoPunch || settings.mpRelayOnly,
                            regions};
    SDL_Log("mp: hosting on region %s (%s)%s", region->code.c_str(), region->server.c_str(),
            wanted.relayOnly ? ", relay only" : "");
    return NetConnect::hostOnline(lobby, me, wanted, rulesHash, error);
}

static std::unique_ptr<NetConnect> joinRoom(const Options& options, const Settings& settings,
                                            const std::string& name, std::uint64_t rulesHash,
                                            std::uint64_t now, std::string& error) {
    std::string server, code, region;
    // The room text is first resolved into server, code and region; nothing is connected to when
    // that fails. The wanted region helps to place a code.
    if (!net::resolveRoom(options.joinRoom, regionsFrom(options, settings),
                          corvane::normalizeRegion(wantedRegion(options, settings)), server, code, region,
                          error))
        return nullptr;
    SDL_Log("mp: joining room %s on %s", corvane::displayRoomCode(region, code).c_str(), server.c_str());
    return NetConnect::joinOnline(server, code, options.roomPassword, name, rulesHash, now, error,
                                  options.mpNoPunch || settings.mpRelayOnly);
}

// Any one of the three options makes the game an online one. Without them it is hosted on a port
// or joined by address.
static bool inRoom(const Options& options) {
    return !options.server.empty() || !options.room.empty() || !options.joinRoom.empty();
}

// --- Hosting and joining -----------------------------------------------------------------------------------

static std::unique_ptr<NetConnect> hostFrom(const Options& options, const Settings& settings,
                                            const std::string& dataDir, const std::string& name,
                                            std::string& error) {
    const net::LobbySettings lobby = lobbySettingsFrom(options, settings, dataDir);
    // chooseMission goes on after an unreadable mission, so this is where hosting is refused,
    // before a connection exists.
    if (lobby.mode == net::LobbyMode::CoopMission && lobby.missionSide < 0) {
        error = "cannot read the mission " + lobby.mission;
        return nullptr;
    }
    net::LobbyPlayer me;
    me.name = name;
    me.house = settings.skirmishHouse;
    // Keeps the colour within 0 to 7; a stored 9 becomes 1.
    me.colour = settings.skirmishColour & 7;
    me.rgb = static_cast<std::uint32_t>(settings.customColour);
    const std::uint64_t rulesHash = formats::rulesFingerprint(dataDir);
    auto connect = inRoom(options) ? hostRoom(options, settings, lobby, me, rulesHash, error)
                                   : NetConnect::host(lobby, me, static_cast<std::uint16_t>(options.port),
                                                      rulesHash, error);
    if (!connect) return nullptr;
    connect->attachContent(dataDir);
    net::LobbyHost& host = *connect->lobbyHost;
    if (options.mpLoad.empty()) {
        // Computer players are added only to a new game, not to a loaded one.
        for (int i = 0; i < options.skirmishAi; ++i) host.addComputer();
    } else if (std::string why; !connect->hostLoad(options.mpLoad, why)) {
        // Returning null also destroys the connection made above, so no lobby is left open without
        // its saved game.
        error = "cannot load " + options.mpLoad + ": " + why;
        return nullptr;
    }
    // At least two, so that with players at 1 the host still waits for somebody to join.
    host.autoStartHumans = std::clamp(options.players, 2, 8);
    // Seed 0 means none was given. The time is then multiplied modulo 2^32; as the factor is odd,
    // different seconds give different seeds, and neighbouring ones lie far apart.
    host.autoStartSeed =
        options.seed ? options.seed : static_cast<std::uint32_t>(std::time(nullptr)) * 2654435761u;
    // Must stay behind the computers and the loaded game, since it hashes a start made from the
    // lobby's state.
    host.autoStartDataHash = mpDataHash(dataDir, net::startFromLobby(host.state, 1));
    return connect;
}

std::unique_ptr<NetConnect> connectFrom(const Options& options, const Settings& settings,
                                        const std::string& dataDir, const std::string& name,
                                        std::uint64_t now, std::string& error) {
    // The host's branch does without `now`; only joining needs the time.
    if (options.host) return hostFrom(options, settings, dataDir, name, error);
    const std::uint64_t rulesHash = formats::rulesFingerprint(dataDir);
    auto connect = inRoom(options) ? joinRoom(options, settings, name, rulesHash, now, error)
                                   : NetConnect::join(options.join, name, rulesHash, now, error);
    if (!connect) return nullptr;
    connect->attachContent(dataDir);
    connect->lobbyClient->autoReady = true;
    return connect;
}

} // namespace vyr::platform
