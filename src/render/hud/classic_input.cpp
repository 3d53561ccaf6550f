// Presses on the older game's panels.
#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/hud/classic_sidebar.h"

#include <SDL3/SDL_mouse.h>

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

constexpr int kRadarSize = 128, kRadarX = 497, kRadarY = 8;
constexpr int kStarportClass = 13;
constexpr int kPageRows = 4; // that answer on the upgrade and starport pages

} // namespace

// Works out every button's state anew from the page and the world. mouseDown() calls it first, so
// that a press is tested against what the side has now.
void ClassicSidebar::updateButtons(const game::World& world, int side) {
    constexpr SDL_MouseButtonFlags kEither = SDL_BUTTON_LMASK | SDL_BUTTON_RMASK;
    // The release is noticed here by asking for the mouse's state; until then the pressed button
    // stays held.
    if (pressed_ >= 0 && !(SDL_GetMouseState(nullptr, nullptr) & kEither)) pressed_ = -1;
    const bool upgrades = !world.upgradableBuildings(side).empty();
    const auto shown = [&](int i) {
        // These are on every page; the rest depend on the page, and some on what the side owns or
        // can upgrade.
        if ((i >= 4 && i <= 8) || i == 11) return true;
        switch (page) {
        case Page::Strips:
            return i <= 3 || (i == 9 && upgrades) ||
                   (i == 10 && world.ownsBuildingOfClass(side, kStarportClass));
        case Page::Starport: return i == 13 || i == 14 || (i == 9 && upgrades);
        case Page::Upgrades: break;
        }
        return i == 12;
    };
    for (int i = 0; i < static_cast<int>(buttons_.size()); ++i)
        buttons_[static_cast<std::size_t>(i)].state = !shown(i)       ? Button::Hidden
                                                      : i == pressed_ ? Button::Held
                                                                      : Button::Up;
    if (page == Page::Starport && !world.starportOpen(side)) page = Page::Strips;
    // A button that has vanished must not stay pressed, or it would come back already held.
    if (pressed_ >= 0 && buttons_[static_cast<std::size_t>(pressed_)].state == Button::Hidden) pressed_ = -1;
}

// Transparent corners do not count.
int ClassicSidebar::buttonAt(int x, int y) const {
    // Button i is tested against frame 3 * i of the interface art. Where two overlap, the lower
    // number wins.
    for (std::size_t i = 0; i < buttons_.size(); ++i) {
        if (buttons_[i].state == Button::Hidden || 3 * i >= assets_.uiArt->frames.size()) continue;
        const formats::R16Frame& frame = assets_.uiArt->frames[3 * i];
        const SDL_Point corner = placeOf(buttons_[i]);
        const int dx = x - corner.x, dy = y - corner.y;
        if (frame.type == 0 || dx < 0 || dy < 0 || dx >= frame.width || dy >= frame.height) continue;
        // A 16-bit pixel counts when either of its bytes is set; with 8 bits both tests read the
        // same byte. In a 16-bit frame 24 wide, dx = 5 and dy = 2 give byte (2 * 24 + 5) * 2 =
        // 106, so 106 and 107 are read.
        const std::size_t bytes = frame.bits == 16 ? 2 : 1,
                          at = static_cast<std::size_t>(dy * frame.width + dx) * bytes;
        if (at + bytes <= frame.pixels.size() && (frame.pixels[at] || frame.pixels[at + bytes - 1]))
            return static_cast<int>(i);
    }
    return -1;
}

// Tries the buttons, then the strips, then the radar. Scrolling, page changes and sounds happen
// here; whatever concerns the game is only returned as an action for the caller to carry out.
ClassicAction ClassicSidebar::mouseDown(float x, float y, int button, const game::World& world, int side,
                                        bool unitSelected) {
    const bool left = button == SDL_BUTTON_LEFT, right = button == SDL_BUTTON_RIGHT;
    updateButtons(world, side);
    const int hit = buttonAt(static_cast<int>(x), static_cast<int>(y));
    if (left && hit >= 0) return buttonPress(hit, world, side);
    // Buttons 0 and 1 scroll the buildings up and down, 2 and 3 the units. The right button moves
    // a whole page, the left one a single row through buttonPress().
    if (right && hit >= 0 && hit <= 3) {
        pressed_ = hit;
        scrollStrip(hit >= 2, hit % 2 == 1, true, world, side);
        return {};
    }
    if (inStrips(x, y)) return listPress(x, y, right, world, side);
    int cellX = 0, cellY = 0;
    if (!radarCell(x, y, world, cellX, cellY)) return {};
    if (right) return {ClassicAction::Deselect};
    if (!left) return {};
    // An order carries cells, while MoveView below carries world positions at 32 to a cell. An
    // order needs an active radar; radarWithoutBuilding only lets the view move.
    if (world.radarActive(side) && unitSelected) return {ClassicAction::RadarOrder, -1, cellX, cellY};
    if (!world.radarActive(side) && !radarWithoutBuilding) return {};
    return {ClassicAction::MoveView, -1, cellX * 32, cellY * 32};
}

ClassicAction ClassicSidebar::listPress(float x, float y, bool rightButton, const game::World& world,
                                        int side) const {
    if (!inStrips(x, y)) return {};
    // inStrips() has made sure that y lies below the top, so the row is not negative.
    const int row = static_cast<int>(y - kStripTop) / kRowHeight;
    const bool second = x >= unitStrip();
    if (page == Page::Strips) return stripPress(row, second, rightButton, world, side);
    return row < kPageRows ? pagePress(row, second, rightButton, world, side) : ClassicAction{};
}

ClassicAction ClassicSidebar::buttonPress(int button, const game::World& world, int side) {
    pressed_ = button;
    // Shown as held at once, without waiting for the next updateButtons().
    buttons_[static_cast<std::size_t>(button)].state = Button::Held;
    const bool picked = world.starportPickedTotal(side) != 0;
    const Page before = page;
    // Changes the page and returns the given action only if something was picked at the starport,
    // so that leaving with nothing picked asks the game for nothing.
    const auto go = [&](Page to, ClassicAction::Kind ifPicked) {
        page = to;
        return ClassicAction{picked ? ifPicked : ClassicAction::None};
    };
    switch (button) {
    case 0:
    case 1:
    case 2:
    case 3: scrollStrip(button >= 2, button % 2 == 1, false, world, side); return {};
    case 4:
    case 5: sounds.push_back("BUTTON"); return {button == 4 ? ClassicAction::Repair : ClassicAction::Sell};
    case 7: return {ClassicAction::Guard};
    case 8: return {ClassicAction::Retreat};
    case 9:
        // Going to the upgrades from the starport page drops what was picked there.
        return go(Page::Upgrades,
                  before == Page::Starport ? ClassicAction::StarportCancel : ClassicAction::None);
    case 10: return go(Page::Starport, ClassicAction::None);
    case 11: return {ClassicAction::Options};
    case 12: return go(Page::Strips, ClassicAction::None);
    case 13: return go(Page::Strips, ClassicAction::StarportCancel);
    case 14: return go(Page::Strips, ClassicAction::StarportPurchase);
    default: return {};
    }
}

ClassicAction ClassicSidebar::pagePress(int row, bool rightColumn, bool rightButton, const game::World& world,
                                        int side) const {
    // Entries fill the page row by row, two to a row: row 1 on the right is entry 3.
    const auto entry = static_cast<std::size_t>(2 * row + rightColumn);
    if (page == Page::Starport) {
        const auto units = world.starportUnits(side);
        // A negative type marks a place with nothing to pick, and a busy starport takes no
        // changes.
        if (world.starportBusy(side) || entry >= units.size() || units[entry].type < 0) return {};
        return {rightButton ? ClassicAction::StarportUnpick : ClassicAction::StarportPick, units[entry].type};
    }
    // The buttons read different lists and send different numbers: Upgrade carries the group,
    // CancelUpgrade the type.
    const Options list = rightButton ? upgradeList(world, side) : world.upgradableBuildings(side);
    if (entry >= list.size()) return {};
    return rightButton ? ClassicAction{ClassicAction::CancelUpgrade, list[entry].type}
                       : ClassicAction{ClassicAction::Upgrade, list[entry].group};
}

ClassicAction ClassicSidebar::stripPress(int row, bool units, bool rightButton, const game::World& world,
                                         int side) const {
    // The flag doubles as an index: scroll_[0] belongs to the buildings, scroll_[1] to the units.
    const auto entry = static_cast<std::size_t>(row + scroll_[units]);
    if (!units) {
        const game::QueueState queue = world.buildingQueue(side);
        // Once a building is ready, a left press on any row of this strip places it, whichever
        // entry lies there.
        if (!rightButton && queue.active && queue.ready) return {ClassicAction::PlaceBuilding, queue.type};
        const Options list = world.buildableBuildings(side);
        if (entry >= list.size()) return {};
        return {rightButton ? ClassicAction::CancelBuilding : ClassicAction::BuildBuilding, list[entry].type};
    }
    const Options list = world.buildableUnits(side);
    if (entry >= list.size()) return {};
    const int type = list[entry].type, kind = world.unitTemplate(type).kind;
    // Ordinary units leave the meaning of either button to the caller. Special weapons answer only
    // the left button, and only when their queue is ready; those actions carry the kind, not the
    // type.
    if (!game::kind::isSpecialWeapon(kind))
        return {rightButton ? ClassicAction::UnitRight : ClassicAction::UnitLeft, type};
    const game::QueueState queue = world.unitQueueFor(side, type);
    if (rightButton || !queue.active || !queue.ready) return {};
    // These two need a target first; the others launch at once.
    const bool aimed = kind == game::kind::Bomber || kind == game::kind::Missile;
    return {aimed ? ClassicAction::AimWeapon : ClassicAction::LaunchWeapon, kind};
}

// --- Scrolling ---------------------------------------------------------------------------------------------

bool ClassicSidebar::inStrips(float x, float y) const {
    // The edges themselves are outside, and so is any space below the last full row.
    const auto left = static_cast<float>(moreWidth_);
    return x > left + 501 && x < left + 623 && y > kStripTop &&
           y < static_cast<float>(kStripTop + kRowHeight * rows_);
}

void ClassicSidebar::scrollStrip(bool units, bool down, bool wholePage, const game::World& world, int side) {
    const auto count =
        static_cast<int>((units ? world.buildableUnits(side) : world.buildableBuildings(side)).size());
    int& first = scroll_[units];
    // At an end there is only a sound. Past this test, scrolling down has count - rows_ above
    // first, so the limit below cannot go negative.
    if (down ? first + rows_ >= count : first <= 0) {
        sounds.push_back("S_ENDSCROLL");
        return;
    }
    const int step = wholePage ? rows_ : 1;
    // The last page stays full: with 4 rows, 10 entries and first = 5, a page down stops at 6 and
    // not 9.
    first = down ? std::min(count - rows_, first + step) : std::max(0, first - step);
    sounds.push_back("S_ICONSCROLL");
}

void ClassicSidebar::wheel(float x, float y, float amount, const game::World& world, int side) {
    if (amount == 0 || page != Page::Strips || !inStrips(x, y)) return;
    // A wheel turns by whole notches, a trackpad tells of every small part of one.
    turned_ = amount * turned_ < 0 ? amount : turned_ + amount;
    // Parts summed in floating point can fall just short of 1, hence the slightly lower limit.
    // Turning the other way starts the sum afresh, and one event scrolls a single row however
    // large its amount.
    if (std::abs(turned_) < 0.999f) return;
    turned_ = 0;
    scrollStrip(x >= unitStrip(), amount < 0, false, world, side);
}

// --- The radar ---------------------------------------------------------------------------------------------

// In the middle of its place; one pixel to a cell unless the map is larger than that.
SDL_FRect ClassicSidebar::radarPlace(const game::World& world) const {
    // A 64 by 64 map gets a margin of 32 and starts at x = 529 in the art, y = 40. A 256 by 128
    // map is halved to 128 by 64, starting at x = 497, y = 40.
    const int w = world.width, h = world.height, longest = std::max({w, h, 1});
    if (longest <= kRadarSize)
        return {static_cast<float>(moreWidth_ + kRadarX + (kRadarSize - w) / 2),
                static_cast<float>(kRadarY + (kRadarSize - h) / 2), static_cast<float>(w),
                static_cast<float>(h)};
    const float scale = static_cast<float>(kRadarSize) / static_cast<float>(longest);
    const float pw = static_cast<float>(w) * scale, ph = static_cast<float>(h) * scale;
    return {static_cast<float>(moreWidth_ + kRadarX) + (kRadarSize - pw) / 2, kRadarY + (kRadarSize - ph) / 2,
            pw, ph};
}

bool ClassicSidebar::radarCell(float x, float y, const game::World& world, int& cellX, int& cellY) const {
    const SDL_FRect place = radarPlace(world);
    // Points left of or above the map must go before the conversion, which cuts towards zero and
    // would turn -0.5 into cell 0. The far edges are left to onMap(). An empty map would divide by
    // zero.
    if (place.w <= 0 || place.h <= 0 || x < place.x || y < place.y) return false;
    cellX = static_cast<int>((x - place.x) * static_cast<float>(world.width) / place.w);
    cellY = static_cast<int>((y - place.y) * static_cast<float>(world.height) / place.h);
    return world.onMap(cellX, cellY);
}

bool ClassicSidebar::radarToWorld(float x, float y, const game::World& world, int side, int& worldX,
                                  int& worldY) const {
    int cellX = 0, cellY = 0;
    // The same condition as for MoveView in mouseDown(). On false the results are left untouched.
    if ((!world.radarActive(side) && !radarWithoutBuilding) || !radarCell(x, y, world, cellX, cellY))
        return false;
    // The cell's upper left corner: cell 10 gives 320.
    worldX = cellX * 32;
    worldY = cellY * 32;
    return true;
}

} // namespace vyr::render
