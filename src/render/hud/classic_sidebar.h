// The older game's own panels beside the battlefield: its radar, strips of icons, pages, buttons and
// tooltips, built from its interface art. They live in a picture of at least 640 x 400 pixels that the
// running game scales to the window; every place here is in that picture. A press comes back as an action for
// the caller, who also sets the switches below. Main thread only.
//
// classic_sidebar.cpp draws, classic_art.cpp makes the pictures and the frame around everything,
// classic_input.cpp takes presses, classic_tooltips.cpp names what lies under the pointer.
#pragma once

#include "render/colour.h"
#include "render/drawing.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

namespace vyr::formats {
struct Font;
struct R16File;
struct StringTable;
struct Templates;
struct TileAtr;
} // namespace vyr::formats

namespace vyr::game {
struct BuildOption;
struct QueueState;
class World;
} // namespace vyr::game

namespace vyr::render {

struct ClassicAction {
    enum Kind {
        None,
        BuildBuilding,
        CancelBuilding,
        PlaceBuilding,
        UnitLeft,
        UnitRight,
        LaunchWeapon,
        AimWeapon,
        Upgrade,
        CancelUpgrade,
        Repair,
        Sell,
        Guard,
        Retreat,
        Options,
        MoveView,   // to a world pixel
        RadarOrder, // at a cell
        Deselect,
        StarportPick,
        StarportUnpick,
        StarportPurchase,
        StarportCancel,
    };
    Kind kind = None;
    int value = -1; // type, or kind of special weapon
    int x = 0, y = 0;
};

class ClassicSidebar {
public:
    static constexpr int kLeastFrames = 55; // of the interface art

    // What it is made from; the pointers must outlive it, and may be null where it says so.
    struct Assets {
        const formats::R16File* uiArt;
        std::vector<std::uint8_t> backdrop; // 640 x 400 RGB555; empty: none
        const formats::Font* font;          // may be null
        std::array<std::uint32_t, 16> fontColours{};
        const formats::R16File* sprites;
        const HouseColours* houseColours;
        const formats::Templates* templates;
        const formats::StringTable* strings;
        const formats::TileAtr* tileAtr;
    };

    ClassicSidebar(SDL_Renderer* renderer, Assets assets);

    void layout(int w, int h);
    SDL_Rect battlefield() const { return {0, kTopBar, width_ - kColumn, height_ - kTopBar}; }
    bool inBattlefield(float x, float y) const;

    // Over the finished battlefield, whose upper left corner shows the world pixel (cameraX, cameraY).
    void draw(const game::World& world, int side, int cameraX, int cameraY,
              std::span<const std::string> messages, float mouseX, float mouseY);

    ClassicAction mouseDown(float x, float y, int button, const game::World& world, int side,
                            bool unitSelected);
    void mouseUp() { pressed_ = -1; }
    // What a press on the build list there orders; None: there is nothing, or it takes no order now.
    ClassicAction listPress(float x, float y, bool rightButton, const game::World& world, int side) const;
    void wheel(float x, float y, float amount, const game::World& world, int side);
    SDL_FRect radarPlace(const game::World& world) const;
    bool radarToWorld(float x, float y, const game::World& world, int side, int& worldX, int& worldY) const;

    // Pages by name, for pictures and tests.
    enum class Page { Strips, Starport, Upgrades };
    Page page = Page::Strips;

    // --- Set by the running game ---------------------------------------------------------------------------
    float upgradePulse = -1; // 0 to 1; negative: no reminder
    bool productionQueue = false;
    bool radarWithoutBuilding = false;
    bool shroudOn = true; // on the radar
    bool showUnrevealed = true;
    bool skirmishGame = false;
    bool tooltipsOn = true;
    int toolInHand = -1;        // button of the repair or sell tool that no pointer shows
    bool pointerPinned = false; // the pointer was put there, and has waited long enough

    std::vector<std::string> sounds; // to be played by whoever pressed

private:
    static constexpr int kTopBar = 20, kColumn = 160, kStripTop = 184, kRowHeight = 47, kIconWidth = 60;
    struct Picture {
        TexturePtr texture;
        int w = 0, h = 0;
    };
    struct Button {
        int x = 0, y = 0;
        enum State { Hidden, Up, Held } state = Hidden;
    };
    struct WorkIcon { // partly grey, for something in production
        Picture picture;
        int frame = -1, house = -1, angle = -1;
    };
    using Options = std::vector<game::BuildOption>;

    // classic_art.cpp
    Picture makePicture(std::span<const std::uint32_t> pixels, int w, int h, bool streaming = false) const;
    void buildFont();
    void buildFrame();
    const Picture& uiFrame(int i);
    std::vector<Colour> iconPixels(int frame, int house, bool grey) const;
    const Picture& icon(int frame, int house, bool grey = false);
    const Picture& workIcon(int slot, int frame, int house, int progress);
    void drawText(std::string_view text, int x, int y, const Colour* tint = nullptr) const;
    int textWidth(std::string_view text) const;
    std::size_t lineLength(std::string_view text, int width) const; // bytes, up to a space
    int lineHeight() const;
    std::string lookUp(std::string_view key) const; // the key itself where there is no text

    // classic_sidebar.cpp
    void blit(const Picture& picture, int x, int y) const;
    void blitPart(const Picture& picture, const SDL_Rect& part, int x, int y) const;
    void fill(const SDL_Rect& rect, Colour colour) const;
    void outline(int x0, int y0, int x1, int y1, Colour colour) const;
    SDL_Point placeOf(const Button& button) const;
    void drawBackdrop() const;
    void drawRadar(const game::World& world, int side, int cameraX, int cameraY);
    void paintRadar(const game::World& world, int side);
    void drawPower(const game::World& world, int side);
    void drawCredits(const game::World& world, int side);
    void drawStrip(const game::World& world, int side, bool units);
    void drawBuildingRow(const game::World& world, int side, const game::BuildOption& option, int x, int y,
                         bool still);
    void drawUnitRow(const game::World& world, int side, const game::BuildOption& option, int x, int y,
                     bool still);
    void drawInStrip(const Picture& picture, int x, int y) const;
    void drawState(const game::QueueState& queue, int x, int y);
    void drawQueueCount(const game::World& world, int side, int type, int x, int y);
    void drawUpgrades(const game::World& world, int side);
    void drawStarport(const game::World& world, int side);
    void drawButtons();
    Options upgradeList(const game::World& world, int side) const; // with the one in production
    SDL_Point pagePlace(int entry) const;
    Colour readyColour() const;

    // classic_input.cpp
    void updateButtons(const game::World& world, int side);
    int buttonAt(int x, int y) const;
    ClassicAction buttonPress(int button, const game::World& world, int side);
    ClassicAction pagePress(int row, bool rightColumn, bool rightButton, const game::World& world,
                            int side) const;
    ClassicAction stripPress(int row, bool units, bool rightButton, const game::World& world, int side) const;
    bool inStrips(float x, float y) const;
    float unitStrip() const { return static_cast<float>(moreWidth_ + 561); } // where it begins
    void scrollStrip(bool units, bool down, bool page, const game::World& world, int side);
    bool radarCell(float x, float y, const game::World& world, int& cellX, int& cellY) const;

    // classic_tooltips.cpp
    void drawTooltip(const game::World& world, int side, int cameraX, int cameraY, int x, int y);
    bool battlefieldTip(const game::World& world, int side, int worldX, int worldY, int x, int y);
    bool stripTip(const game::World& world, int side, int x, int y);
    bool buttonTip(const game::World& world, int side, int x, int y);
    bool tooltipBox(const std::string& text, int price, int x, int y, int rightLimit, Colour colour);

    SDL_Renderer* renderer_;
    Assets assets_;
    int width_ = 640, height_ = 400;
    int moreWidth_ = 0, moreHeight_ = 0; // than the older game's picture
    int rows_ = 4;                       // of icons in a strip

    std::vector<Colour> backdrop_;
    Picture frame_;
    std::vector<Picture> uiFrames_;
    std::map<std::tuple<int, int, bool>, Picture> icons_;
    std::array<WorkIcon, 12> workIcons_;
    Picture glyphs_, glyphMask_; // in the font's colours, and white to be tinted
    std::vector<SDL_Rect> glyphRects_;
    Picture radar_;
    std::vector<Colour> radarPixels_;

    std::array<Button, 15> buttons_;
    int pressed_ = -1;
    bool upgrading_ = false;
    std::array<int, 2> scroll_{}, shownScroll_{}; // first rows of the strips, now and when drawn last
    int radarOffFrames_ = 1;
    int pulse_ = 0;
    std::uint64_t pulseMs_ = 0;

    int hoverSteps_ = 0; // of 16 ms
    SDL_Point hover_{-1, -1};
    std::uint64_t hoverMs_ = 0;
    bool tipShown_ = false;
    float turned_ = 0; // part of a wheel's notch that has not moved a strip yet
};

} // namespace vyr::render
