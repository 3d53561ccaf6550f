// How one game is started and shown, beside its data: from the command line and the program's state.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <utility>

namespace vyr::game {
struct Replay;
} // namespace vyr::game

namespace vyr::platform {

struct NetGame;

struct SessionConfig {
    std::optional<std::pair<int, int>> at; // cell in the middle of the first view
    float zoom = 1;
    int ticks = 0; // run before the first frame
    bool battle = false;
    bool vfxDemo = false;
    bool persistent = false; // may write auto-saves
    bool select = false;
    bool previewFlag = false; // an example picture: writes nothing back to the settings
    bool reveal = false;
    std::pair<int, int> killBuilding{-1, -1}; // cell
    int cursorMode = 0;
    std::optional<std::pair<float, float>> cursorAt;
    std::string sidebarPage;
    std::optional<float> cameraTilt; // degrees
    std::optional<float> cameraYaw;
    bool classicPeek = false;
    bool tacticalPause = false;
    float pixelsPerPoint = 0; // of a phone; 0: as the window says
    bool fixedView = false;   // of this size, whatever the window's
    bool interactive = false;
    int fixedViewWidth = 0;
    int fixedViewHeight = 0;
    int viewSide = -1; // -1: the player's
    std::shared_ptr<NetGame> netGame;
    std::shared_ptr<game::Replay> replay;
};

} // namespace vyr::platform
