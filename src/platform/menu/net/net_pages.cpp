// What the pages for network games share: the connection, the lists of maps and missions, the preview.
#include "platform/menu/net/net_pages.h"

#include "formats/data/files.h"
#include "formats/data/map_file.h"
#include "formats/text/folders.h"
#include "net/lobby_rules.h"
#include "platform/data/game_data.h"
#include "platform/multiplayer/coop_table.h"
#include "platform/sound/movies.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <exception>
#include <map>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

// --- The connection ----------------------------------------------------------------------------------------

void NetPages::drop() {
    fields_.stop();
    if (connect_) connect_->leave();
    connect_.reset();
    previewPeer_.reset();
}

void NetPages::poll(MenuResult& result) {
    if (!connect_) return;
    connect_->poll(SDL_GetTicks());
    if (previewPeer_) previewPeer_->poll(SDL_GetTicks());
    const bool ownPage = menu_.page == MenuPage::Multiplayer || menu_.page == MenuPage::Lobby;
    if (const std::string error = connect_->error; !error.empty()) {
        drop();
        if (ownPage) menu_.open(MenuPage::Multiplayer);
        menu_.showNotice(error);
        return;
    }
    if (connect_->started()) {
        result.action = MenuResult::Action::NetGame;
        return;
    }
    if (net::LobbyHost* host = connect_->lobbyHost.get(); host && lobbyBlocker(host->state).empty()) {
        const bool briefed = briefingComplete(host->state) && !host->beginMovies();
        if (briefed || moviesComplete(host->state)) connect_->hostStart(menu_.dataDir_, 0);
    }
    const bool joined = connect_->lobbyClient && connect_->lobbyClient->status == net::LobbyClient::InLobby;
    if (menu_.page == MenuPage::Multiplayer && joined) {
        fields_.stop();
        menu_.open(MenuPage::Lobby);
    }
}

// No film keeps a player from the game that starts, and the lobby's own ends with the wait for it.
void NetPages::pollDuringMovie() {
    MenuResult result;
    poll(result);
    const bool unwanted = moviePlays_ && !(connect_ && connect_->lobby().moviesActive);
    if (menu_.movies_ && (unwanted || result.action == MenuResult::Action::NetGame)) menu_.movies_->stop();
}

std::unique_ptr<NetConnect> NetPages::take() {
    scanner_.reset();
    fields_.stop();
    return std::move(connect_);
}

std::string NetPages::playerName() {
    if (settings_.playerName.empty()) settings_.playerName = "Player";
    menu_.dirty = true;
    return settings_.playerName;
}

// --- Maps and missions -------------------------------------------------------------------------------------

void NetPages::dataChanged() {
    listed_ = false;
    previewed_.clear();
    choice_ = {};
}

const std::vector<MpMap>& NetPages::maps() {
    if (!std::exchange(listed_, true)) {
        maps_ = mpMapList(menu_.catalog_, menu_.dataDir_);
        missions_ = mpMissionList(menu_.catalog_);
    }
    return maps_;
}

const std::vector<MpMission>& NetPages::missions() {
    maps();
    return missions_;
}

std::vector<NetPages::Entry> NetPages::entries(bool ofMissions) {
    std::vector<Entry> list;
    if (ofMissions)
        for (const MpMission& mission : missions()) list.push_back({mission.label, "", mission.group});
    else
        for (const MpMap& map : maps()) list.push_back({map.title, map.detail, map.group});
    return list;
}

// A row for every heading; the selection stays on real entries.
bool NetPages::groupedList(const SDL_FRect& rect, const std::vector<Entry>& entries, int& selected,
                           float& scroll) {
    if (entries.empty()) return false;
    std::vector<ListRow> rows;
    std::vector<int> entryOf, rowOf;
    for (int i = 0; i < std::ssize(entries); ++i) {
        const Entry& entry = entries[i];
        if (!entry.group.empty() && (i == 0 || entries[i - 1].group != entry.group)) {
            rows.push_back({entry.group, "", false});
            entryOf.push_back(-1);
        }
        rowOf.push_back(static_cast<int>(rows.size()));
        rows.push_back({entry.label, entry.detail});
        entryOf.push_back(i);
    }
    selected = std::clamp(selected, 0, static_cast<int>(entries.size()) - 1);
    const int before = rowOf[selected];
    int row = before;
    ui_.list(rect, rows, row, scroll);
    for (const int step = row < before ? -1 : 1; row >= 0 && row < std::ssize(rows); row += step) {
        if (entryOf[row] < 0) continue;
        return std::exchange(selected, entryOf[row]) != entryOf[row];
    }
    return false;
}

void NetPages::mapInto(net::LobbySettings& settings, int index) {
    if (maps().empty()) return;
    const MpMap& map = maps()[std::clamp(index, 0, static_cast<int>(maps().size()) - 1)];
    settings.map = map.mapFile;
    settings.mapTitle = map.title;
    settings.mapPlayers = map.players;
    settings_.skirmishMap = map.name;
}

bool NetPages::missionInto(net::LobbySettings& settings, int index) {
    static std::map<std::pair<std::string, std::string>, CoopMissionInfo> known; // each takes a moment
    if (missions().empty()) return false;
    const MpMission& mission = missions()[std::clamp(index, 0, static_cast<int>(missions().size()) - 1)];
    const auto [info, isNew] = known.try_emplace({menu_.dataDir_, mission.name});
    if (isNew) info->second = coopMissionInfo(menu_.dataDir_, mission.name);
    settings.mission = mission.name;
    settings.missionTitle = mission.label;
    settings.folder = mission.folder;
    settings.mapPlayers = 4;
    coopInto(settings, info->second);
    return info->second.ok;
}

std::string coopModeLabel(const net::LobbySettings& settings, int mode) {
    if (mode == 0) return tr("Shared base");
    if (mode == 2) return tr("Own base");
    return settings.allySide < 0 ? tr("Play the ally")
                                 : trf("Play the ally (%s)", tr(houseName(settings.allyHouse)));
}

std::string NetPages::choiceSummary(bool mission, int index) {
    if (!mission) {
        if (maps().empty()) return "";
        const MpMap& map = maps()[std::clamp(index, 0, static_cast<int>(maps().size()) - 1)];
        std::string text = trf("Up to %d players", map.players);
        if (map.community) text += std::string("  -  ") + tr("community map");
        if (settings_.mpMode == 1)
            text += std::string("  -  ") + tr("all players share one base against the computer");
        return text;
    }
    net::LobbySettings settings;
    if (!missionInto(settings, index)) return tr("This mission cannot be played here");
    std::string modes;
    for (int mode = 0; mode < 3; ++mode)
        if (settings.coopModes >> mode & 1)
            modes += (modes.empty() ? "" : ", ") + coopModeLabel(settings, mode);
    return trf("You play %s", tr(houseName(settings.missionHouse))) + "  -  " +
           trf("Co-op modes: %s", modes.c_str());
}

// The skirmish page shares the picture.
void NetPages::preview(const std::string& name, const SDL_FRect& frame) {
    if (!name.empty() && std::exchange(previewed_, name) != name) {
        menu_.previewMap_ = -1;
        try {
            const std::string tiles = formats::findFileNoCase(menu_.dataDir_, formats::names::kCommonTiles),
                              path = formats::findDataMap(menu_.dataDir_, name);
            if (!path.empty()) menu_.preview_.build(formats::loadMap(path), tiles);
        } catch (const std::exception& error) {
            SDL_Log("Map preview: %s", error.what());
        }
    }
    ui_.fill(frame, 0xaa000000);
    menu_.preview_.draw({frame.x + 4, frame.y + 4, frame.w - 8, frame.h - 8});
    ui_.outline(frame, 0xdc000000);
}

} // namespace vyr::platform
