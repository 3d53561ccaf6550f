// The build sidebar of the modern looks: what the player can produce, in four tabs. It reads the world and
// changes nothing in it: a click returns an action, and the running game gives the order.
//
// Each frame: set extendedQueue, draw(), then drawTooltip() while contains() holds for the pointer. Clicks
// are tested against the frame that was drawn last.
#pragma once

#include "game/world/economy.h"
#include "render/hud/ui_skin.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_rect.h>

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace vyr::formats {
struct StringTable;
} // namespace vyr::formats
namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class Sidebar {
public:
    enum class Tab : std::int32_t { Buildings, Infantry, Vehicles, Special };
    static constexpr int kTabs = 4;
    static constexpr std::array<const char*, kTabs> kTabNames{"Buildings", "Infantry", "Vehicles", "Special"};

    // A part of the Special tab.
    enum Section : std::int32_t { NoSection, Weapons, Upgrades, Starport };

    enum class Kind : std::int32_t {
        Building,
        Unit, // also a special weapon
        Upgrade,
        StarportOffer,
        Header,
        PurchaseRow,
        CancelRow,
    };

    struct Item {
        Kind kind = Kind::Building;
        std::int32_t type = -1;
        std::int32_t group = -1; // of buildings and units
        std::int32_t icon = -1;
        std::int32_t price = 0;
        std::int32_t level = 0; // of an upgrade: reached so far
        std::int32_t stock = 0; // of a starport offer, like `picked`
        std::int32_t picked = 0;
        bool enabled = true;        // a starport offer that takes no more picks is not
        std::int32_t section = 0;   // of a header
        SDL_FRect rect{0, 0, 0, 0}; // on the screen, set by draw()
    };

    // What a click asks for. The comment names the order, or what else to do, and what `id` is.
    enum class Action : std::int32_t {
        None,
        BuildBuilding,    // orderBuildBuilding, type
        CancelBuilding,   // orderCancelBuilding, type
        PlaceBuilding,    // let the player place it, type
        UnitLeft,         // one more of the unit, type
        UnitRight,        // one less, or without end, type
        LaunchWeapon,     // orderSpecialWeapon at once, unit kind
        AimWeapon,        // let the player choose its target, unit kind
        StarportPick,     // orderStarportPick, type
        StarportUnpick,   // orderStarportUnpick, type
        StarportPurchase, // orderStarportPurchase
        StarportCancel,   // orderStarportCancel
        Upgrade,          // orderUpgrade, building group
        CancelUpgrade,    // orderCancelUpgrade, type
    };
    struct Click {
        Action action = Action::None;
        std::int32_t id = -1;
        bool operator==(const Click&) const = default;
    };

    // The skin, the sprites and the names (null: none) must outlive the sidebar.
    Sidebar(UiSkin& skin, SpriteCache& sprites, const formats::StringTable* names);

    // --- Items and clicks: sidebar.cpp ---------------------------------------------------------------------
    std::vector<Item> items(Tab ofTab, const game::World& world, int side) const;
    std::vector<game::BuildOption> upgradeList(const game::World& world, int side) const;

    bool contains(float x, float y) const;
    const Item* itemAt(float x, float y) const; // null: none
    SDL_FRect arrowRect(int arrow) const;       // 0 up, 1 down
    int arrowAt(float x, float y) const;        // -1: none
    void scrollBy(float pixels);
    void scroll(float x, float y, float wheel);
    // `button` is SDL's: 1 left, 3 right.
    Click click(float x, float y, int button, const game::World& world, int side);
    // On every release of a mouse button, and when the game is paused.
    void release();
    // Shows the Special tab and, in the next frame, that section of it.
    void openSection(Section which);

    std::string unitName(const game::World& world, int type) const; // UTF-8, like the next
    std::string buildingName(const game::World& world, int type) const;

    // --- Drawing: sidebar_drawing.cpp ----------------------------------------------------------------------
    void draw(const SDL_FRect& rect, const game::World& world, int side, float mouseX, float mouseY);

    // --- Tooltips: sidebar_tooltips.cpp --------------------------------------------------------------------
    void drawTooltip(float mouseX, float mouseY, const game::World& world, int side, float windowWidth,
                     float windowHeight);
    std::vector<UiSkin::TipLine> tooltipAt(float x, float y, const game::World& world, int side) const;

    // --- Set by the running game ---------------------------------------------------------------------------
    bool extendedQueue = false; // queues with counts and without end
    bool hasPicked = false;     // at the starport, since the tab was opened or before the game was saved

    // --- To read -------------------------------------------------------------------------------------------
    Tab tab = Tab::Buildings;
    std::int32_t section = NoSection; // of the Special tab, brought into view last
    bool jumpToSection = false;       // the next frame scrolls to it
    std::array<float, kTabs> scrollY{};

    SDL_FRect panel{0, 0, 0, 0};
    SDL_FRect listRect{0, 0, 0, 0};
    SDL_FRect powerRect{0, 0, 0, 0};
    SDL_FRect footerRect{0, 0, 0, 0}; // with the two scroll arrows
    std::array<SDL_FRect, kTabs> tabRects{};
    std::vector<Item> laidOut; // the tab's items as drawn last
    float contentHeight = 0;
    float rowPitch = 0;
    std::int32_t pressedArrow = -1;
    bool leftPressed = false; // on an item

private:
    static constexpr float kCancelWidth = 46; // skin units, at the right of the cancel row

    // Where the list's slots lie.
    struct ListFrame {
        SDL_FRect area{0, 0, 0, 0};
        float gap = 0;
        float cellW = 0, cellH = 0;
    };
    enum class Corner : std::uint8_t { TopLeft, TopRight, BottomRight };

    float maxScroll() const;
    float& offset() { return scrollY[static_cast<std::size_t>(tab)]; }
    bool onCancelButton(const Item& row, float x) const;
    Click clickItem(const Item& item, float x, int button, const game::World& world, int side) const;

    std::vector<UiSkin::TipLine> itemTooltip(const Item& item, const game::World& world, int side) const;

    void layOut(const ListFrame& frame, const std::vector<Item>& before);
    void keepPlace(const std::vector<Item>& before, float top);
    void drawPower(const game::World& world, int side);
    void drawTabs(const game::World& world, int side, float mouseX, float mouseY);
    void drawTabBadge(const SDL_FRect& tabRect, int count);
    void drawList(const game::World& world, int side, float mouseX, float mouseY);
    void drawItem(const Item& item, const game::World& world, int side, bool hovered);
    void drawHeader(const Item& item);
    void drawCancelRow(const Item& item, const game::World& world, int side, bool hovered);
    void drawSlotIcon(const SDL_FRect& rect, int icon, bool grey, const game::QueueState& queue,
                      int colourIndex, UiSkin::Bezel bezel);
    void drawBadge(const SDL_FRect& slot, std::string_view text, Colour colour, Corner corner);
    void drawPrice(const Item& item);
    void drawReadyText(const SDL_FRect& rect, std::string_view text);
    void drawQueueCount(const SDL_FRect& rect, const game::AutoQueueState& state);
    void drawFooter(float mouseX, float mouseY);

    UiSkin& skin_;
    SpriteCache& sprites_;
    const formats::StringTable* names_;
    Tab drawnTab_ = Tab::Buildings; // what `laidOut` shows, and how far it was scrolled
    float drawnOffset_ = 0;
};

// Names of types in the game's code page: from the game's texts, else the rules' own in title case.
std::string unitDisplayName(const game::World& world, const formats::StringTable* table, int type);
std::string buildingDisplayName(const game::World& world, const formats::StringTable* table, int type);

} // namespace vyr::render
