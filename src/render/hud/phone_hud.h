// The display of the phone layout: a thin bar with the menu, money, power and icons to build with, a minimap
// below it, and a drawer from the right edge with six command buttons above the build list.
//
// Each frame: layout(), then hit() and its sisters for presses, and draw(). All places are in screen pixels.
// phone_hud.cpp lays out and tests, phone_hud_drawing.cpp draws.
#pragma once

#include "render/hud/ui_skin.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_rect.h>

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace vyr::game {
struct BuildOption;
class World;
} // namespace vyr::game

namespace vyr::render {

struct PhoneHudAction {
    enum Kind : std::int32_t {
        None, // the press belongs to the battlefield
        Menu,
        Cancel, // the placement or the pointer's mode
        Collapse,
        Expand,
        MinimapSize,
        DrawerTab,
        QuickBuild,
        QuickBuildAlt, // by the right button
        SpecialWeapon,
        Repair, // from here on the drawer's buttons
        Sell,
        Guard,
        Retreat,
        Upgrade,
        Starport,
        Absorb, // on the display, but nothing happens
    };
};

class PhoneHud {
public:
    using Kind = PhoneHudAction::Kind;

    struct Params {
        int screenW = 0, screenH = 0;
        float uiScale = 1;   // pixels to a window point
        SDL_FRect safe{};    // what no camera or rounded corner covers
        float iconSize = 30; // window points
        int quickSlots = 5;
        bool collapsed = false;
        bool drawerOpen = false;
        int minimapMode = 0; // 0 normal, 1 large, 2 hidden
        bool radarActive = false;
        bool minimapWithoutRadar = false;
        int mapW = 0, mapH = 0;
        float drawerWidth = 0;
        std::vector<int> pins; // unit types, the first one first
        int mode = 0;          // the pointer's: 2 repairs, 3 sells, 4 and 5 aim
        bool placing = false;
        bool keepOrder = false; // icons stay under the finger
    };

    struct Elem {
        SDL_FRect rect{}; // where it is drawn
        SDL_FRect hit{};  // where it takes presses
        Kind kind = Kind::None;
        int value = -1;       // unit type
        int specialClass = 0; // unit kind of a special weapon
        int icon = -1;
    };

    // All three must outlive it; `useCounts` tells how often the player built each unit type.
    PhoneHud(UiSkin& skin, SpriteCache& icons, const std::map<int, int>& useCounts)
        : skin_(skin), icons_(icons), useCounts_(useCounts) {}

    void layout(const Params& params, const game::World& world, int side);

    // What a press there means, and the unit type. `button` is SDL's: 1 left, 3 right.
    std::pair<Kind, int> hit(float x, float y, int button) const;
    bool contains(float x, float y) const;
    bool inDrawer(float x, float y) const;
    bool onDrawerTab(float x, float y) const;
    const Elem* elemAt(float x, float y) const; // null: none
    int quickTypeAt(float x, float y) const;    // -1: none
    std::vector<int> quickTypes() const;

    // With the production queue each icon counts its units.
    void draw(const game::World& world, int side, float alpha, bool queueMode);
    void drawDrawer(const game::World& world, int side, bool upgradesShown, bool starportShown, float px,
                    float py);

    // --- To read -------------------------------------------------------------------------------------------
    SDL_FRect bar{}, minimap{}, drawer{}, drawerList{}, tab{}, tabHit{}, credits{}, power{}, timer{};

private:
    void add(Kind kind, const SDL_FRect& rect, int value = -1, int specialClass = 0, int icon = -1);
    void layoutBar(const game::World& world, int side);
    void layoutIcons(const game::World& world, int side, float left, float right);
    void sortOptions(std::vector<game::BuildOption>& options);
    void layoutMinimap();
    void layoutDrawer();

    void drawBar();
    void drawElem(const Elem& elem, const game::World& world, int side, bool queueMode);
    void drawMoney(int money);
    void drawPower(int percent);
    void drawTimer(int ticks);
    void drawUnitIcon(const Elem& elem, const game::World& world, int side, bool special, bool queueMode);
    void drawUnitBadges(const Elem& elem, const game::World& world, int side, float size, bool queueMode);
    void progressRing(const SDL_FRect& rect, Colour colour, float fraction, float thickness);

    UiSkin& skin_;
    SpriteCache& icons_;
    const std::map<int, int>& useCounts_;
    Params params_;
    float iconPx_ = 0;
    float barBottom_ = 0, hitBottom_ = 0;
    std::vector<Elem> elems_, drawerButtons_;
    std::string label_;      // of the cancel button
    std::vector<int> order_; // of all types in the last layout
    bool timerShown_ = false;
};

} // namespace vyr::render
