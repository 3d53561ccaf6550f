// Names of what lies under the pointer, in the older game's small boxes.
#include "formats/data/rules_tables.h"
#include "formats/data/string_table.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/hud/classic_sidebar.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>

namespace vyr::render {

using game::World;

namespace {

constexpr Colour kName = rgba(230, 230, 30), kTerrain = rgba(150, 150, 150);
constexpr int kRest = 18; // steps before most boxes show

} // namespace

// Counts how long the pointer has rested in 16 ms steps, so the delay does not depend on the frame
// rate, then asks one of the three tip methods according to the pointer's place. Movement is
// judged in world coordinates: scrolling the camera under a still pointer counts as movement too.
void ClassicSidebar::drawTooltip(const World& world, int side, int cameraX, int cameraY, int x, int y) {
    const SDL_Point at{cameraX + x, cameraY + y};
    const std::uint64_t now = SDL_GetTicks();
    if (hoverMs_ == 0) hoverMs_ = now;
    const std::uint64_t steps = (now - hoverMs_) / 16;
    // Advances by whole steps only, so the remainder carries into the next frame: 40 ms give 2
    // steps and leave 8 ms.
    hoverMs_ += steps * 16;
    const bool rests = pointerPinned || (at.x == hover_.x && at.y == hover_.y);
    if (rests) hoverSteps_ += static_cast<int>(steps);
    // Pinning works for one call. It lifts the count to at least kRest, 18 steps or 288 ms, so the
    // box can show at once.
    if (std::exchange(pointerPinned, false)) hoverSteps_ = std::max(hoverSteps_, kRest);
    hover_ = at;

    const bool waited = rests && hoverSteps_ >= kRest;
    bool shown = false;
    // The battlefield and the buttons wait for the pointer to rest. The strip ignores `waited` and
    // answers at once, even while the pointer moves.
    if (x > 0 && x < width_ - kColumn && y > kTopBar && y < height_)
        shown = waited && battlefieldTip(world, side, at.x, at.y, x, y);
    else if (x > moreWidth_ + 501 && x < moreWidth_ + 623 && y > kStripTop &&
             y < kStripTop + kRowHeight * rows_)
        shown = stripTip(world, side, x, y);
    else
        shown = waited && buttonTip(world, side, x, y);
    // When a box that was showing goes away, the count starts again from 0 and the next box needs
    // the full rest.
    if (std::exchange(tipShown_, shown) && !shown) hoverSteps_ = 0;
}

// Tries the unrevealed mark, then a unit, then a building, then the terrain; the first that
// applies decides. False means that no box was drawn.
bool ClassicSidebar::battlefieldTip(const World& world, int side, int worldX, int worldY, int x, int y) {
    // The screen position includes the top bar, which is taken off before the shift by 5 divides
    // by 32: 100 falls in cell 3.
    worldY -= kTopBar;
    const int cellX = worldX >> 5, cellY = worldY >> 5;
    const game::Cell* ground = world.cellAt(cellX, cellY);
    if (!ground) return false;
    const auto show = [&](const std::string& text, Colour colour = kName) {
        return tooltipBox(text, 0, x + 14, y + 14, width_ - kColumn, colour);
    };
    const auto relation = [&](int owner) {
        return world.alliance[static_cast<std::size_t>(side) & 7][static_cast<std::size_t>(owner) & 7];
    };
    constexpr int kFriend = 0, kNeutral = 2;
    if (showUnrevealed && (ground->shroudByte & 15) == 1) return show(lookUp("Unrevealed"));
    int owner = 0, slot = 0;
    // The lookup fills in `owner`, which relation() then needs. Friends get the unit's own name,
    // others just a word for their side.
    if (const game::Unit* unit = world.getUnitOnTile(worldX, worldY, owner, slot, false)) {
        if (relation(owner) == kFriend)
            return show(lookUp(assets_.templates->unitArtName(static_cast<int>(unit->type))));
        // A cloaked unit that is not a friend's ends the search with no box, and no building or
        // terrain is named in its place.
        return !(unit->flags & game::unit::Cloaked) &&
               show(lookUp(relation(owner) == kNeutral ? "NeutralUnit" : "EnemyUnit"));
    }
    if (const game::Building* building = world.buildingAt(cellX, cellY, owner, slot)) {
        if (relation(owner) == kFriend)
            return show(lookUp(assets_.templates->buildingArtName(static_cast<int>(building->type))));
        return show(lookUp(relation(owner) == kNeutral ? "NeutralStructure" : "EnemyStructure"));
    }
    // The tile picks an entry in the attribute table, and that entry is itself an index into the
    // strings. Both are checked against their table's size before use.
    if (!assets_.tileAtr || !assets_.strings || ground->tile >= assets_.tileAtr->values.size()) return false;
    const std::uint32_t text = assets_.tileAtr->values[ground->tile];
    return text < assets_.strings->entries.size() && show(assets_.strings->entries[text].second, kTerrain);
}

bool ClassicSidebar::stripTip(const World& world, int side, int x, int y) {
    // The cap keeps the column at 0 or 1, whatever the division gives near the right edge.
    const int column = std::min((x - moreWidth_ - 501) / kIconWidth, 1), row = (y - kStripTop) / kRowHeight;
    const SDL_Point middle{moreWidth_ + 531 + kIconWidth * ((x - moreWidth_ - 501) / kIconWidth),
                           207 + kRowHeight * row};
    const auto show = [&](std::string_view name, int price, bool second) {
        // The right limit depends on the column, so tooltipBox() pushes the box left until it ends
        // there.
        return tooltipBox(lookUp(name), price, middle.x, middle.y, moreWidth_ + (second ? 563 : 501), kName);
    };
    if (page == Page::Upgrades) {
        const Options list = upgradeList(world, side);
        // Entries run row by row in pairs: row 1, column 1 is entry 3. Places beyond 7 count as 7.
        const auto entry = static_cast<std::size_t>(std::min(2 * row + column, 7));
        if (entry >= list.size()) return false;
        const game::BuildOption& option = list[entry];
        // Entries past the number of upgradable buildings get price 0, which leaves out the price
        // box.
        const int price = entry < world.upgradableBuildings(side).size() ? option.price : 0;
        return show(assets_.templates->buildingArtName(option.type), price, entry % 2 != 0);
    }
    if (page == Page::Starport) {
        const auto market = world.starportUnits(side);
        const auto entry = static_cast<std::size_t>(2 * row + column);
        // A market entry with a negative type gets no box.
        return entry < market.size() && market[entry].type >= 0 &&
               show(assets_.templates->unitArtName(market[entry].type), market[entry].price, column != 0);
    }
    // These three pixels part the columns, buildings on the left and units on the right. Each
    // column has its own scroll offset: row 2 scrolled by 3 is entry 5.
    if (x >= moreWidth_ + 561 && x <= moreWidth_ + 563) return false;
    const bool units = x > moreWidth_ + 563;
    const Options list = units ? world.buildableUnits(side) : world.buildableBuildings(side);
    const auto entry = static_cast<std::size_t>(row + scroll_[units]);
    return entry < list.size() && show(units ? assets_.templates->unitArtName(list[entry].type)
                                             : assets_.templates->buildingArtName(list[entry].type),
                                       list[entry].price, units);
}

bool ClassicSidebar::buttonTip(const World& world, int side, int x, int y) {
    constexpr std::pair<int, const char*> kTips[] = {
        {4, "Repair"}, {5, "SellBuilding"}, {6, "MapToggle"}, {7, "Guard"}, {8, "Retreat"}};
    const int hit = buttonAt(x, y);
    for (const auto& [button, key] : kTips) {
        const Button& on = buttons_[static_cast<std::size_t>(button)];
        // Only a button in its Up state is named, and MapToggle (6) only in a skirmish. Otherwise
        // the power bar below is still tried.
        if (hit != button || on.state != Button::Up || (button == 6 && !skirmishGame)) continue;
        const int left = placeOf(on).x;
        return tooltipBox(lookUp(key), 0, left, 160, left, kName);
    }
    const int bar = moreWidth_ + 485;
    if (x < bar || x > bar + uiFrame(45).w || y < moreHeight_ + 172) return false;
    return tooltipBox(lookUp("Power") + " " + std::to_string(world.economy(side).powerPercent) + "%", 0, x, y,
                      bar, kName);
}

// The name, and the price in a second box below that opens into the first.
bool ClassicSidebar::tooltipBox(const std::string& text, int price, int x, int y, int rightLimit,
                                Colour colour) {
    // An empty text draws nothing and reports false, so drawTooltip() treats it as no box.
    if (text.empty()) return false;
    const int line = lineHeight(), w = textWidth(text);
    const std::string money = price > 0 ? "$" + std::to_string(price) : "";
    const int moneyW = price > 0 ? textWidth(money) : 0;
    y -= std::max(y + (price > 0 ? 2 * line + 1 : line + 2) - height_, 0);
    x -= std::max(x + 5 + std::max(w, moneyW) - rightLimit, 0);
    fill({x, y, w + 5, line + 2}, 0xff000000);
    outline(x, y, x + w + 5, y + line + 1, colour);
    if (price > 0) {
        fill({x, y + line + 1, moneyW + 5, line}, 0xff000000);
        outline(x, y + line + 1, x + moneyW + 5, y + 2 * line + 1, colour);
        // Wipes the border the two boxes share, over the width of the narrower one, so that they
        // look like one shape.
        fill({x + 1, y + line + 1, std::min(w, moneyW) + 3, 1}, 0xff000000);
        drawText(money, x + 3, y + line + 1, &colour);
    }
    drawText(text, x + 3, y, &colour);
    return true;
}

} // namespace vyr::render
