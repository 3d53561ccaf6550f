// The command half of the modern panels: the radar's frame and six buttons at the top of the right-hand
// column, and the bar above the battlefield with OPTIONS, the mission timer, power and credits. The build
// sidebar lies below it in the same column.
//
// Each frame: layout() when sizes change, drawBlock(), the minimap and the sidebar, drawTopBar(), and then
// tooltipAt() for the pointer.
#pragma once

#include "render/hud/ui_skin.h"

#include <SDL3/SDL_rect.h>

#include <cstdint>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class CommandPanel {
public:
    enum Button : std::int32_t { NoButton = -1, Repair, Sell, Guard, Retreat, Upgrade, Starport, Options };
    static constexpr int kButtons = 7;

    // What a click asks for.
    enum class Command : std::int32_t {
        None,
        OpenMenu,
        ToggleRepair,
        ToggleSell,
        Guard,
        Retreat,
        ShowUpgrades,
        ShowStarport,
    };

    // Lengths in skin units.
    static constexpr float kColumnWidth = 160;
    static constexpr float kBlockHeight = 212; // the build sidebar begins here

    // The skin must outlive the panel.
    explicit CommandPanel(UiSkin& skin);

    // `battlefieldWidth` is where the column begins.
    void layout(float newBattlefieldWidth, int newScreenWidth, int newScreenHeight);
    SDL_FRect radarRect() const; // the minimap's place
    SDL_FRect buttonRect(int button) const;
    SDL_FRect creditsRect() const;
    SDL_FRect powerRect() const;
    SDL_FRect timerRect() const;

    bool enabled(int button, const game::World& world, int side) const;
    int hit(float x, float y) const; // the button there, enabled or not; -1: none
    bool contains(float x, float y) const;
    // `mouseButton` is SDL's. Set `pressed` back to -1 on release.
    Command mouseDown(float x, float y, int mouseButton, const game::World& world, int side);

    // The flags tell which of its lists the build sidebar shows.
    void drawBlock(const game::World& world, int side, int pointerMode, bool upgradeListShown,
                   bool starportListShown, float mouseX, float mouseY);
    void drawTopBar(const game::World& world, int side, float mouseX, float mouseY);
    std::vector<UiSkin::TipLine> tooltipAt(float x, float y, const game::World& world, int side) const;

    // Values of pointerMode that light a button.
    static constexpr int kRepairMode = 2, kSellMode = 3;

    float battlefieldWidth = 0;
    std::int32_t screenWidth = 0, screenHeight = 0;
    std::int32_t pressed = -1;
    float upgradePulse = -1; // phase of the upgrade reminder, 0 to 1; negative: off
    bool timerShown = false; // by the top bar drawn last

private:
    void drawButton(int button, bool isEnabled, bool lit, float mouseX, float mouseY);
    void drawCredits(int credits);
    void drawPower(const game::World& world, int side);
    void drawTimer(int ticks);

    UiSkin& skin_;
};

} // namespace vyr::render
