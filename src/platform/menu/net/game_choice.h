// The maps and missions that a host chooses from, with a picture of the chosen one.
#pragma once

#include "net/lobby_state.h"
#include "platform/data/catalog.h"
#include "platform/multiplayer/game_lists.h"

#include <SDL3/SDL_rect.h>

#include <functional>
#include <string>
#include <vector>

namespace vyr::platform {

class Menu;

std::string coopModeLabel(const net::LobbySettings& settings, int mode); // 0 to 2

class GameChoice {
public:
    struct Entry { // of a list with headings
        std::string label, detail, group;
    };

    explicit GameChoice(Menu& menu) : menu_(menu) {}

    void dataChanged(); // other maps, missions, or another language
    const std::vector<MpMap>& maps();
    const std::vector<MpMission>& missions();
    const MissionInfo* missionInfo(const std::string& name) const; // null: not in the catalogue
    int& chosen(bool mission);                                     // in the list of maps or missions
    std::vector<Entry> entries(bool ofMissions);

    void mapInto(net::LobbySettings& settings, int index);
    bool missionInto(net::LobbySettings& settings, int index); // false: it cannot be played together
    std::string summary(bool mission, int index);

    // Both in pixels. The list returns whether its entry was chosen by Enter or a double click.
    bool list(const SDL_FRect& rect, const std::vector<Entry>& entries, int& selected, float& scroll);
    void preview(const std::string& name, bool mission, const SDL_FRect& frame);
    void preview(const net::LobbySettings& settings, const SDL_FRect& frame); // also of files from the host

private:
    void buildPreview(const std::string& name, bool mission);
    void buildPicture(const std::string& mapPath, const std::string& missionPath, const std::string& name);
    void drawPreview(const std::string& shown, const SDL_FRect& frame, const std::function<void()>& build);

    Menu& menu_;
    std::vector<MpMap> maps_;
    std::vector<MpMission> missions_;
    bool listed_ = false;
    int map_ = -1, mission_ = -1; // chosen; -1: not yet
    std::string previewed_;
    bool pictured_ = false; // there is a picture of it
};

} // namespace vyr::platform
