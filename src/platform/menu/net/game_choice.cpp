/*
 * Supplies the lists of maps and missions, remembers what is chosen in each, copies a choice into
 * the lobby settings and draws its picture. The lists are built on first use and kept until
 * dataChanged(). Indices from chosen(), entries() and list() all count in the order of maps() or
 * missions(), so they can be handed to mapInto(), missionInto() and summary(). Pictures are built
 * only when the shown key changes, and they live in the menu's preview_, which another page uses
 * too.
 */
#include "platform/menu/net/game_choice.h"

#include "formats/data/content.h"
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"
#include "platform/data/data_folder.h"
#include "platform/data/game_data.h"
#include "platform/menu/menu.h"
#include "platform/multiplayer/coop_table.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/start_records.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <exception>
#include <map>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

// Clearing previewed_ makes the next drawPreview() build again even for the same name. With map_
// at -1, chosen() looks up the map played last again; a mission_ of -1 is clamped to the first
// mission.
void GameChoice::dataChanged() {
    listed_ = false;
    previewed_.clear();
    map_ = mission_ = -1;
}

const std::vector<MpMap>& GameChoice::maps() {
    // Both lists are filled in one go under one flag, which is why missions() calls maps() first.
    // References handed out earlier see the new contents after a rebuild, but pointers to single
    // elements do not survive it.
    if (!std::exchange(listed_, true)) {
        maps_ = mpMapList(menu_.catalog_, menu_.dataDir_);
        missions_ = mpMissionList(menu_.catalog_);
    }
    return maps_;
}

const std::vector<MpMission>& GameChoice::missions() {
    maps();
    return missions_;
}

// Searches the three campaign lists and then the custom missions, and the first match wins. The
// pointer leads into the catalogue itself, so it holds only while those lists stay unchanged.
const MissionInfo* GameChoice::missionInfo(const std::string& name) const {
    const Catalog& catalog = menu_.catalog_;
    for (const std::vector<MissionInfo>* list : {&catalog.campaignMissions[0], &catalog.campaignMissions[1],
                                                 &catalog.campaignMissions[2], &catalog.customMissions})
        if (const auto found = std::ranges::find(*list, name, &MissionInfo::mapFile); found != list->end())
            return &*found;
    return nullptr;
}

// Returns the member itself, so a caller such as list() can change the selection through it. The
// index is clamped on each call: 7 in a list of 5 becomes 4. An empty list gives 0, so callers
// must check for entries before they use it.
int& GameChoice::chosen(bool mission) {
    if (map_ < 0) { // the one played last
        const auto last = std::ranges::find(maps(), menu_.settings_.skirmishMap, &MpMap::name);
        map_ = last == maps().end() ? 0 : static_cast<int>(last - maps().begin());
    }
    int& choice = mission ? mission_ : map_;
    const std::size_t count = mission ? missions().size() : maps().size();
    return choice = std::clamp(choice, 0, std::max(static_cast<int>(count) - 1, 0));
}

std::vector<GameChoice::Entry> GameChoice::entries(bool ofMissions) {
    std::vector<Entry> list;
    if (ofMissions)
        for (const MpMission& mission : missions())
            list.push_back({mission.label, mission.name, mission.group});
    else
        for (const MpMap& map : maps()) list.push_back({map.title, map.detail, map.group});
    return list;
}

// --- Into the lobby ----------------------------------------------------------------------------------------

void GameChoice::mapInto(net::LobbySettings& settings, int index) {
    // With no maps the lobby settings and the remembered map stay as they were.
    if (maps().empty()) return;
    const MpMap& map = maps()[std::clamp(index, 0, static_cast<int>(maps().size()) - 1)];
    settings.map = map.mapFile;
    settings.mapTitle = map.title;
    settings.mapPlayers = map.players;
    // Remembered by name, since an index could mean another map once the list is rebuilt; chosen()
    // finds it again by this name.
    menu_.settings_.skirmishMap = map.name;
}

bool GameChoice::missionInto(net::LobbySettings& settings, int index) {
    // The key holds the data folder, so the same mission in another folder is read separately. The
    // cache is shared by all GameChoice objects and outlives dataChanged(), so an entry is read
    // once per run of the program.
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
    // The settings are filled in even when the result is false, so callers must check it before
    // they use them.
    return info->second.ok;
}

// Mode 1 is what remains after the two tests; it names the ally's house only if the mission has an
// ally side.
std::string coopModeLabel(const net::LobbySettings& settings, int mode) {
    if (mode == 0) return tr("Shared base");
    if (mode == 2) return tr("Own base");
    return settings.allySide < 0 ? tr("Play the ally")
                                 : trf("Play the ally (%s)", tr(houseName(settings.allyHouse)));
}

std::string GameChoice::summary(bool mission, int index) {
    if (!mission) {
        if (maps().empty()) return "";
        const MpMap& map = maps()[std::clamp(index, 0, static_cast<int>(maps().size()) - 1)];
        std::string text = trf("Up to %d players", map.players);
        if (map.community) text += std::string("  -  ") + tr("community map");
        if (menu_.settings_.mpMode == 1)
            text += std::string("  -  ") + tr("all players share one base against the computer");
        return text;
    }
    // A scratch copy: missionInto() fills it for the text only, and the real lobby is not touched.
    net::LobbySettings settings;
    if (!missionInto(settings, index)) return tr("This mission cannot be played here");
    std::string modes;
    // One bit per mode, with the shift done before the &. A coopModes of 5 (binary 101) lists
    // modes 0 and 2: "Shared base, Own base".
    for (int mode = 0; mode < 3; ++mode)
        if (settings.coopModes >> mode & 1)
            modes += (modes.empty() ? "" : ", ") + coopModeLabel(settings, mode);
    return trf("You play %s", tr(houseName(settings.missionHouse))) + "  -  " +
           trf("Co-op modes: %s", modes.c_str());
}

// --- On the pages ------------------------------------------------------------------------------------------

// A row for every heading; the selection stays on real entries.
bool GameChoice::list(const SDL_FRect& rect, const std::vector<Entry>& entries, int& selected,
                      float& scroll) {
    if (entries.empty()) return false;
    std::vector<ListRow> rows;
    // entryOf leads from a row to its entry, with -1 for a heading, and rowOf leads back. Entries
    // A and B in group X and C in group Y give the rows X, A, B, Y, C, so entryOf is -1, 0, 1, -1,
    // 2 and rowOf is 1, 2, 4.
    std::vector<int> entryOf, rowOf;
    for (int i = 0; i < std::ssize(entries); ++i) {
        const Entry& entry = entries[i];
        if (!entry.group.empty() && (i == 0 || entries[i - 1].group != entry.group)) {
            rows.push_back({entry.group, "", false, true});
            entryOf.push_back(-1);
        }
        rowOf.push_back(static_cast<int>(rows.size()));
        rows.push_back({entry.label, entry.detail});
        entryOf.push_back(i);
    }
    selected = std::clamp(selected, 0, static_cast<int>(entries.size()) - 1);
    const int before = rowOf[selected];
    int row = before;
    const bool chosen = menu_.ui_.list(rect, rows, row, scroll) >= 0;
    // A selection that lands on a heading moves on in the direction it came from: up from C to Y
    // goes on to B, down from B to Y goes on to C. Row 0 has to turn downwards. A heading is
    // directly followed by an entry, so the loop ends after one step.
    const int step = row < before && row > 0 ? -1 : 1; // above the first heading is nothing
    while (entryOf[row] < 0) row += step;
    selected = entryOf[row];
    return chosen;
}

void GameChoice::buildPreview(const std::string& name, bool mission) {
    const std::string& dataDir = menu_.dataDir_;
    formats::BuiltinMission files;
    // The built-in mission folders come first, by file stem; whatever they leave empty is looked
    // up in the data folder by the full name.
    if (mission) files = formats::findBuiltinMission(dataDir, builtinMissionDirs(), formats::fileStem(name));
    if (files.mapPath.empty()) files.mapPath = formats::findDataMap(dataDir, name);
    if (mission && files.misPath.empty()) files.misPath = formats::findDataMission(dataDir, name);
    buildPicture(files.mapPath, files.misPath, name);
}

void GameChoice::buildPicture(const std::string& mapPath, const std::string& missionPath,
                              const std::string& name) {
    if (mapPath.empty()) return; // another player's, not here yet
    const std::string& dataDir = menu_.dataDir_;
    // pictured_ is set only after this call, so a file that fails to load throws past it and no
    // picture is drawn.
    menu_.preview_.build(formats::loadMap(mapPath),
                         missionPath.empty() ? skirmishTiles(dataDir, name)
                                             : tilesetPath(dataDir, formats::loadMis(missionPath).tileSet));
    pictured_ = true;
}

// The skirmish page shares the picture, and notes its own map there.
void GameChoice::drawPreview(const std::string& shown, const SDL_FRect& frame,
                             const std::function<void()>& build) {
    // previewed_ takes the new key before the build, so a failed build is not tried again in every
    // frame. A previewMap_ other than -1 means that the skirmish page has replaced the shared
    // picture, which forces a build for the same key. An empty key builds nothing.
    if (!shown.empty() && (std::exchange(previewed_, shown) != shown || menu_.previewMap_ != -1)) {
        menu_.previewMap_ = -1;
        pictured_ = false;
        try {
            build();
        } catch (const std::exception& error) {
            SDL_Log("Map preview: %s", error.what());
        }
    }
    Ui& ui = menu_.ui_;
    ui.fill(frame, 0xaa000000);
    if (pictured_) {
        const float s = ui.labelScale;
        const std::vector<SDL_FRect> marks = menu_.preview_.draw(render::grown(frame, -4));
        for (int number = 1; const SDL_FRect& mark : marks) // the lobby's "Position"
            ui.text(std::to_string(number++), mark.x + mark.w + 2 * s,
                    mark.y + (mark.h - ui.textHeight(s)) / 2, theme::kText, s);
    }
    ui.outline(frame, 0xdc000000);
}

void GameChoice::preview(const std::string& name, bool mission, const SDL_FRect& frame) {
    drawPreview(name, frame, [&] { buildPreview(name, mission); });
}

void GameChoice::preview(const net::LobbySettings& settings, const SDL_FRect& frame) {
    const bool mission = settings.mode == net::LobbyMode::CoopMission;
    const std::string& name = mission ? settings.mission : settings.map;
    // A hash of 0 means that the map or mission is looked up by name in the player's own data.
    // Otherwise the download folder serves as the preview key, so two contents with the same map
    // name do not share a picture.
    const std::string received = settings.contentHash == 0 ? "" : mpDownloadDir(settings.contentHash);
    if (received.empty()) return preview(name, mission, frame);
    drawPreview(received, frame, [&] {
        const formats::ContentManifest content =
            mpContent(menu_.dataDir_, mission, name, settings.folder, received);
        // A part that is not listed or not present yet gives an empty path. Without "map" there is
        // no picture; without the second part the tiles are chosen by the map's name.
        const auto path = [&](std::string_view part) {
            const auto file = std::ranges::find(content.files, part, &formats::ContentFile::name);
            return file == content.files.end() || !file->present ? "" : file->path;
        };
        buildPicture(path("map"), path(mission ? "mission" : "tilesource"), name);
    });
}

} // namespace vyr::platform
