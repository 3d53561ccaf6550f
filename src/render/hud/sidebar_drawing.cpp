/*
 * Paints the build sidebar of one side for one frame: power meter, tabs, a scrolling list and two
 * arrows. draw() stores the rectangles first, because the drawing methods and the tooltips read
 * them from members. The list is laid out afresh each time in content coordinates, corrected so
 * that visible entries stay put, then moved to the screen and painted. What was drawn, with its
 * tab and scroll offset, is kept for the next frame's comparison. Queue, power and starport states
 * come from the world, which is only read here.
 */
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/drawn_items.h"
#include "render/hud/sidebar.h"
#include "render/text/translate.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

namespace vyr::render {

using game::World;

namespace {

// The top byte is the opacity, and below it follow blue, green and red: kGold has red f0, green be
// and blue 64.
constexpr Colour kGold = 0xff64bef0; // prices, titles, counts
constexpr Colour kLevel = 0xffb4ffc8;
constexpr Colour kPicked = 0xff6ee678;
constexpr Colour kStock = 0xffc4deec;
constexpr Colour kDelivery = 0xff50cdfa;
constexpr Colour kDark = 0x8c000000; // behind small texts
constexpr Colour kBar = 0xaa000000;  // behind progress bars and READY
constexpr float kBadgeSize = 0.92f;  // of the text size
// From the edge of the list inwards; the opacity falls evenly: 120, 90, 60, 30 of 255.
constexpr std::array<Colour, 4> kScrollShadow{0x78000000, 0x5a000000, 0x3c000000, 0x1e000000};
// Indexed by the tab's number, so the order must agree with Tab and kTabNames.
constexpr std::array<UiSkin::Icon, Sidebar::kTabs> kTabIcons{UiSkin::Icon::Building, UiSkin::Icon::Infantry,
                                                             UiSkin::Icon::Vehicle, UiSkin::Icon::Star};

// Rises from 0 to 40 and starts again, three times in two seconds: what is ready glows.
int pulse() {
    // A step lasts 16 ms and a round has 41 steps, 656 ms. Callers add the result to colour
    // channels of at most 210, so the sum ends at 250 and still fits a byte.
    return static_cast<int>(SDL_GetTicks() / 16 % 41);
}

// Pressed wins over hovered. A caller that wants the pressed look only under the pointer has to
// combine the two itself, as the purchase row does.
UiSkin::State stateFor(bool pressed, bool hovered) {
    return pressed ? UiSkin::State::Pressed : hovered ? UiSkin::State::Hover : UiSkin::State::Normal;
}

} // namespace

// Each rectangle must be set before the method that reads it runs, and the tab must be settled
// before drawTabs and drawList, or the two could show different tabs in one frame.
void Sidebar::draw(const SDL_FRect& rect, const World& world, int side, float mouseX, float mouseY) {
    const auto px = [&](float units) { return skin_.px(units); };
    panel = rect;
    footerRect = {rect.x, rect.y + rect.h - px(26), rect.w, px(26)};

    // At least one pixel, or the line could fade away at small scales. A faint light line right
    // below it gives the edge some depth.
    const float line = std::max(1.0f, px(0.6f));
    skin_.fill({rect.x + px(6), rect.y, rect.w - px(12), line}, kDark);
    skin_.fill({rect.x + px(6), rect.y + line, rect.w - px(12), 1}, 0x1ed2f0ff);

    const float powerTop = rect.y + px(4);
    // Ends two units above the footer, as the list does, so both stay level at the bottom.
    powerRect = {rect.x + px(4), powerTop, px(7), footerRect.y - px(2) - powerTop};
    drawPower(world, side);

    // A tab that has lost its last item gives way to the first one, in tab order, that has some.
    // If all are empty the tab stays, and drawList shows its notice.
    if (items(tab, world, side).empty()) {
        for (int i = 0; i < kTabs; ++i) {
            if (items(Tab{i}, world, side).empty()) continue;
            tab = Tab{i};
            break;
        }
    }
    // Comes after the change of tab above, so that a forced change drops the section too. Without
    // a section layOut finds no header to jump to.
    if (tab != Tab::Special) section = NoSection;

    const float left = rect.x + px(15), width = px(141), gap = px(2);
    // Three gaps lie between four tabs, so both numbers depend on kTabs. Rounding down keeps the
    // row inside the width: at one pixel per unit (141 - 6) / 4 = 33.75 becomes 33, and the row
    // takes 138 of 141.
    const float tabWidth = std::floor((width - 3 * gap) / 4);
    for (int i = 0; i < kTabs; ++i)
        tabRects[static_cast<std::size_t>(i)] = {std::round(left + static_cast<float>(i) * (tabWidth + gap)),
                                                 rect.y + px(5), tabWidth, px(22)};
    // The tabs begin at 5 units and are 22 high, which leaves 4 units between them and the list.
    const float listTop = rect.y + px(31);
    listRect = {left, listTop, width, footerRect.y - px(2) - listTop};
    skin_.well(listRect);
    drawTabs(world, side, mouseX, mouseY);
    drawList(world, side, mouseX, mouseY);
    drawFooter(mouseX, mouseY);
}

void Sidebar::drawPower(const World& world, int side) {
    // Negative values are raised to 0, so the meter never gets a fraction below zero.
    const int percent = std::max(0, world.economy(side).powerPercent);
    // Three steps: up to 50, from 51 to 99, and from 100 on, where the demand is met.
    const Colour colour = percent <= 50 ? 0xff3246e6 : percent < 100 ? 0xff3cc8f0 : 0xff5adc5a;
    // The full meter stands for 200 percent and more is cut off. 150 percent fills 0.75 of it, and
    // 100 percent falls on 0.5, the last argument.
    skin_.meter(powerRect, static_cast<float>(std::min(percent, 200)) / 200, colour, 0.5f);
}

void Sidebar::drawTabs(const World& world, int side, float mouseX, float mouseY) {
    // Fetched once, before the loop, since several tabs look at the same queues.
    const game::QueueState building = world.buildingQueue(side);
    const game::QueueState upgrade = world.upgradeQueue(side);
    const std::vector<game::QueueState> units = world.unitQueues(side);
    for (int i = 0; i < kTabs; ++i) {
        const Tab which{i};
        const SDL_FRect& box = tabRects[static_cast<std::size_t>(i)];
        // The order matters: the open tab looks active even when it is empty, and an empty one
        // does not react to the pointer.
        const UiSkin::State state = which == tab                        ? UiSkin::State::Active
                                    : items(which, world, side).empty() ? UiSkin::State::Disabled
                                    : covers(box, mouseX, mouseY)       ? UiSkin::State::Hover
                                                                        : UiSkin::State::Normal;
        skin_.button(box, kTabIcons[static_cast<std::size_t>(i)], state);
        recordDrawn("tab", kTabNames[static_cast<std::size_t>(i)], box);

        int ready = 0;
        // Stays negative while there is nothing to show, because 0 is a valid progress of
        // something just begun and must still draw an empty bar.
        float progress = -1; // nothing in work
        // There is one building queue, so this tab shows either a badge with 1 or a bar, not both.
        if (which == Tab::Buildings) {
            if (building.ready)
                ready = 1;
            else if (building.active)
                progress = building.fraction;
        } else {
            // Sorts each unit in work to one tab: what cannot be queued belongs to Special, the
            // rest to Infantry or Vehicles by its template.
            for (const game::QueueState& unit : units) {
                const bool special = !world.canBeQueued(unit.type);
                if (special != (which == Tab::Special)) continue;
                const bool infantry = world.unitTemplate(unit.type).isInfantry != 0;
                if (!special && infantry != (which == Tab::Infantry)) continue;
                // Only special units add to the badge, as the flag counts as 1 or 0. The first
                // unfinished unit sets the bar and later ones are passed over: 0.3 followed by 0.8
                // shows 0.3.
                if (unit.ready)
                    ready += special;
                else if (progress < 0)
                    progress = unit.fraction;
            }
            // An upgrade gets the bar only if no special unit is still charging, and a held one
            // shows none.
            if (which == Tab::Special && progress < 0 && upgrade.active && !upgrade.onHold)
                progress = upgrade.fraction;
        }
        if (progress >= 0) {
            if (which == tab) // its lit line would be taken for progress
                skin_.fill({box.x + skin_.px(1.5f), box.y + box.h - skin_.px(3.5f), box.w - skin_.px(3),
                            skin_.px(2.5f)},
                           rgba(52, 36, 22));
            const float height = std::max(2.0f, skin_.px(1.5f));
            SDL_FRect bar{box.x + skin_.px(4), box.y + box.h - height - skin_.px(2), box.w - skin_.px(8),
                          height};
            skin_.fill(bar, 0xc8000000);
            // Rounded to whole pixels so that the bar ends sharply; the dark strip below keeps the
            // full width.
            bar.w = std::round(progress * bar.w);
            skin_.fill(bar, skin_.accent);
        }
        if (ready > 0) drawTabBadge(box, ready);
    }
}

// Hangs over the tab's upper right corner, by 2 units to the side and 3 upwards. It has to be
// drawn after the button, which would cover it otherwise.
void Sidebar::drawTabBadge(const SDL_FRect& tabRect, int count) {
    const std::string text = std::to_string(count);
    const float size = 0.9f * skin_.textScale;
    const float textWidth = skin_.textW(text, size, true), height = skin_.textH(size);
    // Never narrower than high, so a single digit sits in a square.
    const float width = std::max(textWidth + skin_.px(4), height);
    const SDL_FRect box =
        rounded({tabRect.x + tabRect.w - width + skin_.px(2), tabRect.y - skin_.px(3), width, height});
    const int glow = pulse();
    // One pixel larger on each side than the box painted over it, which leaves a dark border.
    skin_.fill(grown(box, 1), 0xff061e0a);
    skin_.fill(box, rgba(30 + glow, 170 + glow, 30 + glow));
    skin_.label(text, box.x + (box.w - textWidth) / 2, box.y, 0xffffffff, size, true);
}

// --- The list --------------------------------------------------------------------------------------------

// Gives every item its place, from the top of the content on, and finds the section to jump to.
void Sidebar::layOut(const ListFrame& frame, const std::vector<Item>& before) {
    // All places are counted from the top of the content, without the list's position or the
    // scroll offset. drawList adds both when it draws.
    const float gap = frame.gap;
    float y = 0;
    // Tells that the next cell goes to the right column. Only a right cell moves y on, as the left
    // one shares its row.
    bool rightCell = false;
    std::optional<float> target;
    // Ends a row that has only its left cell. After three cells y is still one rowPitch down,
    // beside the third; closing moves it to two, so a full-width row does not cover that cell.
    const auto closeRow = [&] {
        if (rightCell) y += rowPitch;
        rightCell = false;
    };
    for (Item& item : laidOut) {
        const bool fullWidth =
            item.kind == Kind::Header || item.kind == Kind::PurchaseRow || item.kind == Kind::CancelRow;
        if (!fullWidth) {
            item.rect = {frame.area.x + (rightCell ? gap + frame.cellW : 0), y, frame.cellW, frame.cellH};
            if (rightCell) y += rowPitch;
            rightCell = !rightCell;
            continue;
        }
        closeRow();
        // Only the first header of the wanted section counts, and its y is taken after the row was
        // closed.
        if (item.kind == Kind::Header && item.section == section && !target) target = y;
        const float height = skin_.px(item.kind == Kind::PurchaseRow ? 22 : 16);
        item.rect = {frame.area.x, y, frame.area.w, height};
        y += height + gap;
    }
    // An odd last cell would otherwise be left out of the content's height.
    closeRow();
    contentHeight = y;
    keepPlace(before, frame.area.y);
    // After keepPlace, so that a wanted jump wins over the kept place. The request is dropped even
    // when no header matched, or the list would jump later without a click.
    if (jumpToSection && target) offset() = *target;
    jumpToSection = false;
    scrollBy(0);
}

// When entries above the visible ones come or go, the visible ones stay under the pointer. A list that was
// not scrolled goes on showing its first ones.
void Sidebar::keepPlace(const std::vector<Item>& before, float top) {
    // The old places mean nothing for another tab. Equal counts are taken to mean that no entry
    // came or went.
    if (tab != drawnTab_ || drawnOffset_ == 0 || before.size() == laidOut.size()) return;
    for (const Item& old : before) {
        // The old rectangles are in screen coordinates, since drawList moved them when it drew. An
        // entry that ended at or above the top was out of sight and cannot serve as the anchor.
        if (old.rect.y + old.rect.h <= top) continue;
        // Compared by what the entry is, as its index has shifted. If it is gone, the next visible
        // one is tried.
        const auto now = std::ranges::find_if(laidOut, [&](const Item& item) {
            return item.kind == old.kind && item.type == old.type && item.section == old.section;
        });
        if (now == laidOut.end()) continue;
        // The bracket turns the old screen place back into a content place. Drawn at 150 with the
        // top at 100 and an offset of 60, the entry was at 110; if it is now at 160, the offset
        // grows by 50 and the entry is again drawn at 150.
        offset() += now->rect.y - (old.rect.y - top + drawnOffset_);
        return;
    }
}

void Sidebar::drawList(const World& world, int side, float mouseX, float mouseY) {
    const float margin = skin_.px(4);
    ListFrame frame{
        .area = {listRect.x + margin, listRect.y + margin, listRect.w - 2 * margin, listRect.h - 2 * margin},
        .gap = skin_.px(3)};
    // Rounded down so that two cells and the gap fit. At one pixel per unit the area is 133 wide,
    // a cell (133 - 3) / 2 = 65, its height 47 * 65 / 60, rounded to 51, and rowPitch 54.
    frame.cellW = std::floor((frame.area.w - frame.gap) * 0.5f);
    frame.cellH = std::round(47 * frame.cellW / 60);
    rowPitch = frame.gap + frame.cellH;
    // The last frame's entries, with their screen places, are taken out before the new ones
    // replace them; keepPlace needs both lists.
    const std::vector<Item> before = std::exchange(laidOut, items(tab, world, side));
    layOut(frame, before);
    const SDL_FRect& area = frame.area;
    // Read only after layOut, which may change it. Tab and offset are then noted as drawn, for
    // keepPlace in the next frame.
    const float scrolled = offset();
    drawnTab_ = tab;
    drawnOffset_ = scrolled;

    {
        // Cuts off slots that are partly scrolled away, one pixel inside the list's edge. The
        // block limits it to the list's content.
        const ClipGuard clip(skin_.renderer(),
                             {static_cast<int>(listRect.x + 1), static_cast<int>(listRect.y + 1),
                              static_cast<int>(std::ceil(listRect.w - 2)),
                              static_cast<int>(std::ceil(listRect.h - 2))});
        // Fills the free places with empty slots. The place follows from the index alone, which
        // holds for cells but not for full-width rows, hence not for a Special tab with entries.
        if (tab != Tab::Special || laidOut.empty()) {
            // Two cells for each row down to the lower edge of the view. With a height of 300, no
            // scrolling and a pitch of 54 that is 6 rows or 12 cells, so five items are followed
            // by cells 5 to 11.
            const int last = 2 * static_cast<int>(std::ceil((area.h + scrolled) / rowPitch));
            for (int i = static_cast<int>(laidOut.size()); i < last; ++i) {
                const SDL_FRect cell{area.x + static_cast<float>(i % 2) * (frame.gap + frame.cellW),
                                     area.y + static_cast<float>(i / 2) * rowPitch - scrolled, frame.cellW,
                                     frame.cellH};
                skin_.bezelUnder(cell, UiSkin::Bezel::Empty);
                skin_.bezelOver(cell, UiSkin::Bezel::Empty);
            }
        }
        for (Item& item : laidOut) {
            // From content to screen coordinates, and before hidden items are skipped: keepPlace
            // goes through all of them in the next frame and expects them moved.
            item.rect.y += area.y - scrolled;
            if (item.rect.y + item.rect.h <= area.y || item.rect.y >= area.y + area.h) continue;
            // The pointer must be inside the area as well, because a slot at the edge reaches
            // beyond what is visible. On the cancel row only the button reacts.
            const bool hovered = item.kind != Kind::Header && covers(item.rect, mouseX, mouseY) &&
                                 covers(area, mouseX, mouseY) &&
                                 (item.kind != Kind::CancelRow || onCancelButton(item, mouseX));
            drawItem(item, world, side, hovered);
        }
        if (laidOut.empty()) {
            const char* text = tr("NOTHING TO BUILD");
            const float width = skin_.textW(text), height = skin_.textH();
            // Centred across the list and on its first row of slots.
            const float x = area.x + (area.w - width) / 2, y = area.y + rowPitch / 2 - height / 2;
            skin_.fill(rounded({x - skin_.px(4), y - skin_.px(2), width + skin_.px(8), height + skin_.px(4)}),
                       0xdc040506);
            skin_.label(text, x, y, 0xff8094a0);
        }
    }

    // Shadows tell that the list goes on. They reach to the frame, where it is cut off.
    const bool above = scrolled > 0, below = contentHeight - 1 > area.h + scrolled;
    // The strips lie one beside the other from the edge inwards, the darkest outermost.
    for (std::size_t i = 0; i < kScrollShadow.size(); ++i) {
        const float from = static_cast<float>(i) * skin_.scale;
        if (above) skin_.fill({area.x, area.y + from, area.w, skin_.scale}, kScrollShadow[i]);
        if (below)
            skin_.fill({area.x, area.y + area.h - from - skin_.scale, area.w, skin_.scale}, kScrollShadow[i]);
    }
    // Carries the darkest shade on over the margin between the slots and the frame, where the
    // strips do not reach.
    if (above) skin_.fill({area.x, listRect.y + 1, area.w, margin - 1}, kScrollShadow[0]);
    if (below) skin_.fill({area.x, area.y + area.h, area.w, margin - 1}, kScrollShadow[0]);
}

void Sidebar::drawItem(const Item& item, const World& world, int side, bool hovered) {
    // Only while a record is wanted, and only for entries with a type, as the name is looked up by
    // it.
    if (gDrawnItems && item.type >= 0) {
        // Upgrades carry a building's type, the other kinds a unit's, and the two number ranges
        // have separate name tables.
        const bool building = item.kind == Kind::Building || item.kind == Kind::Upgrade;
        recordDrawn("slot", building ? buildingName(world, item.type) : unitName(world, item.type),
                    item.rect);
    }
    const int house = colourSlotOf(world, side);
    // The pressed look needs the pointer on the slot too, so a button held elsewhere changes
    // nothing here.
    const UiSkin::Bezel bezel = !hovered      ? UiSkin::Bezel::Normal
                                : leftPressed ? UiSkin::Bezel::Pressed
                                              : UiSkin::Bezel::Hover;
    switch (item.kind) {
    case Kind::Building: {
        // The side has one building queue: while it is active, every other building turns grey.
        // Those get an empty state, so that they show neither progress nor text.
        const game::QueueState queue = world.buildingQueue(side);
        const bool its = queue.active && queue.type == item.type;
        const game::QueueState own = its ? queue : game::QueueState{};
        drawSlotIcon(item.rect, item.icon, queue.active && !its, own, house, bezel);
        drawPrice(item);
        if (own.ready || own.onHold) drawReadyText(item.rect, own.ready ? tr("READY") : tr("HOLD"));
        break;
    }
    case Kind::Unit: {
        const bool special = !world.canBeQueued(item.type);
        const game::QueueState own = world.unitQueueFor(side, item.type);
        const std::vector<game::QueueState> queues = world.unitQueues(side);
        // Looks for a queueable unit in work that comes from the same kind of building. Special
        // units are left out, as they do not block a producer.
        const bool producerBusy = std::ranges::any_of(queues, [&](const game::QueueState& other) {
            return world.canBeQueued(other.type) &&
                   world.unitTemplate(other.type).builtAt == world.unitTemplate(item.type).builtAt;
        });
        // A unit in work is never grey. Special units are grey until their own entry is active;
        // others only while their producer is busy, and not with extendedQueue, where they can
        // still be lined up.
        const bool grey = (special || producerBusy) && !own.active && (!extendedQueue || special);
        drawSlotIcon(item.rect, item.icon, grey, own, house, bezel);
        if (!special) drawPrice(item);
        if (own.active && (own.ready || own.onHold))
            drawReadyText(item.rect, own.ready ? tr("READY") : tr("HOLD"));
        const game::AutoQueueState waiting = world.autoQueueFor(side, item.type);
        // A single waiting unit is counted only with extendedQueue; two or more, or an endless
        // order, show in either mode.
        if (waiting.count >= 2 || waiting.endless || (waiting.count == 1 && extendedQueue))
            drawQueueCount(item.rect, waiting);
        break;
    }
    case Kind::Upgrade: {
        // Works like the building queue, with one upgrade at a time, but has no READY text.
        const game::QueueState queue = world.upgradeQueue(side);
        const bool its = queue.active && queue.type == item.type;
        const game::QueueState own = its ? queue : game::QueueState{};
        drawSlotIcon(item.rect, item.icon, queue.active && !its, own, house, bezel);
        drawBadge(item.rect, trf("LV %d>%d", item.level, item.level + 1), kLevel, Corner::TopLeft);
        drawPrice(item);
        if (own.onHold) drawReadyText(item.rect, tr("HOLD"));
        break;
    }
    case Kind::StarportOffer: {
        // Picked wins over disabled, so an offer that can take no more picks still shows as
        // chosen.
        drawSlotIcon(item.rect, item.icon, false, {}, house,
                     item.picked > 0 ? UiSkin::Bezel::Selected
                     : !item.enabled ? UiSkin::Bezel::Disabled
                                     : bezel);
        if (!item.enabled) skin_.fill(skin_.bezelInner(item.rect), kDark);
        if (item.picked > 0)
            drawBadge(item.rect, "x" + std::to_string(item.picked), kPicked, Corner::TopRight);
        drawBadge(item.rect, std::to_string(item.stock) + " " + tr("LEFT"), kStock, Corner::TopLeft);
        drawPrice(item);
        break;
    }
    case Kind::Header: drawHeader(item); break;
    case Kind::PurchaseRow: {
        // Nothing can be bought without picks or while the starport is busy, and the row then
        // ignores the pointer.
        const bool waits = world.starportPickedTotal(side) == 0 || world.starportBusy(side);
        skin_.button(item.rect, UiSkin::Icon::Aircraft,
                     waits ? UiSkin::State::Disabled : stateFor(hovered && leftPressed, hovered),
                     tr("PURCHASE"));
        break;
    }
    case Kind::CancelRow: drawCancelRow(item, world, side, hovered); break;
    }
}

void Sidebar::drawHeader(const Item& item) {
    const SDL_FRect& rect = item.rect;
    // Any section other than the two named gets the palace title.
    const char* title = item.section == Upgrades   ? tr("UPGRADES")
                        : item.section == Starport ? tr("STARPORT")
                                                   : tr("PALACE");
    const float width = skin_.textW(title, 0, true);
    const float x = std::round(rect.x + (rect.w - width) / 2);
    skin_.label(title, x, rect.y + (rect.h - skin_.textH()) / 2, kGold, 0, true);
    // Title and line share the row's middle: the line runs from both edges and stops 5 units short
    // of the text.
    const float thick = std::max(1.0f, skin_.px(0.6f)), y = std::round(rect.y + rect.h / 2);
    const float left = rect.x + skin_.px(2), right = rect.x + rect.w - skin_.px(2);
    const Colour colour = withAlpha(skin_.accent, 0xc8);
    skin_.fill({left, y, x - skin_.px(5) - left, thick}, colour);
    const float after = x + width + skin_.px(5);
    skin_.fill({after, y, right - after, thick}, colour);
}

void Sidebar::drawCancelRow(const Item& item, const World& world, int side, bool hovered) {
    const SDL_FRect& rect = item.rect;
    // The mask keeps the index between 0 and 7.
    const game::Production own = world.productionAhead(side & 7);
    const bool busy = own.frigateBusy != 0;
    const std::string text = busy ? std::string(tr("FRIGATE ON ITS WAY"))
                                  : std::string(tr("ORDER")) + " $" + std::to_string(own.starportPaid);
    const float buttonWidth = skin_.px(kCancelWidth);
    const float room = rect.w - buttonWidth - skin_.px(5);
    // Shrinks the text in steps of an eighth until it fits beside the button. The limit is tested
    // before the step, so from 1.0 it can go over 0.875 and 0.75 down to 0.625, and a longer text
    // is drawn at that size.
    float size = skin_.textScale;
    while (size > 0.7f && skin_.textW(text, size) > room) size -= 0.125f;
    skin_.label(text, rect.x + skin_.px(3), rect.y + (rect.h - skin_.textH(size)) / 2,
                busy ? kDelivery : kStock, size);
    // Depends on the picks alone and has no pressed look.
    const UiSkin::State state =
        world.starportPickedTotal(side) == 0 ? UiSkin::State::Disabled : stateFor(false, hovered);
    skin_.button({rect.x + rect.w - buttonWidth, rect.y, buttonWidth, rect.h}, UiSkin::Icon::None, state,
                 tr("CANCEL"));
}

// --- Slots -----------------------------------------------------------------------------------------------

void Sidebar::drawSlotIcon(const SDL_FRect& rect, int icon, bool grey, const game::QueueState& queue,
                           int colourIndex, UiSkin::Bezel bezel) {
    // Both versions are needed at once, since the clock is given the coloured and the grey one.
    const Sprite* greySprite = sprites_.get(icon, colourIndex, true);
    const Sprite* colourSprite = sprites_.get(icon, colourIndex, false);
    skin_.bezelUnder(rect, bezel);
    SDL_FRect area = skin_.bezelInner(rect);
    // The picture sinks by at least one pixel, so the press shows at small scales too.
    if (bezel == UiSkin::Bezel::Pressed) area.y += std::max(1.0f, skin_.px(0.5f));
    // What is ready shows its plain coloured picture. What is on hold keeps clock and bar where
    // they stopped.
    const bool inWork = queue.active && !queue.ready && !grey;
    if (inWork) {
        skin_.clock(colourSprite, greySprite, area, queue.fraction);
        const float height = std::max(2.0f, skin_.px(1.5f));
        SDL_FRect bar{area.x, area.y + area.h - height, area.w, height};
        skin_.fill(bar, kBar);
        // Follows the same fraction as the clock: 0.25 of a 60 pixel area is 15 pixels.
        bar.w = std::round(bar.w * queue.fraction);
        skin_.fill(bar, skin_.accent);
    } else {
        skin_.sprite(grey ? greySprite : colourSprite, area);
    }
    // Last, so that this part of the frame lies over the picture and the bar.
    skin_.bezelOver(rect, bezel);
}

void Sidebar::drawBadge(const SDL_FRect& slot, std::string_view text, Colour colour, Corner corner) {
    const SDL_FRect inner = skin_.bezelInner(slot);
    const float size = kBadgeSize * skin_.textScale;
    const float width = skin_.textW(text, size, true), height = skin_.textH(size);
    // TopLeft decides the side and BottomRight the height, so TopRight takes the second choice
    // here and also below.
    const float x =
        corner == Corner::TopLeft ? inner.x + skin_.px(2) : inner.x + inner.w - width - skin_.px(2);
    const float y =
        corner == Corner::BottomRight ? inner.y + inner.h - height - skin_.px(1) : inner.y + skin_.px(1);
    // x is where the text begins; the box reaches 2 units further on both sides and so ends flush
    // with the slot's inner edge.
    skin_.fill(rounded({x - skin_.px(2), y, width + skin_.px(4), height}), kDark);
    skin_.label(text, x, y, colour, size, true);
}

void Sidebar::drawPrice(const Item& item) {
    drawBadge(item.rect, std::to_string(item.price), kGold, Corner::BottomRight);
}

void Sidebar::drawReadyText(const SDL_FRect& rect, std::string_view text) {
    const SDL_FRect inner = skin_.bezelInner(rect);
    // Taken once, so frame and text glow in step.
    const int glow = pulse();
    const Colour colour = rgba(20 + glow, 210 + glow, 20 + glow);
    skin_.outline(inner, colour, std::max(1.0f, skin_.px(0.75f)));
    const float width = skin_.textW(text, 0, true), height = skin_.textH();
    // The middle of the box lies at 36 percent of the height, at 18 of 50 pixels, which keeps it
    // off the progress bar and the price at the bottom.
    const SDL_FRect box = rounded({inner.x + (inner.w - width) / 2 - skin_.px(4),
                                   inner.y + 0.36f * inner.h - height / 2 - skin_.px(1), width + skin_.px(8),
                                   height + skin_.px(2)});
    skin_.fill(box, kBar);
    skin_.label(text, box.x + skin_.px(4), box.y + skin_.px(1), colour, 0, true);
}

void Sidebar::drawQueueCount(const SDL_FRect& rect, const game::AutoQueueState& state) {
    const SDL_FRect inner = skin_.bezelInner(rect);
    const std::string text = std::to_string(state.count);
    const float textHeight = skin_.textH();
    // An endless order shows a sign in place of the number, so its width comes from the text
    // height and not from the count.
    const float width = state.endless ? 1.7f * textHeight : skin_.textW(text, 0, true) + skin_.px(6);
    const float height = textHeight + skin_.px(1);
    const SDL_FRect box{inner.x + skin_.px(2), inner.y + skin_.px(2), std::round(width), std::round(height)};
    skin_.fill(box, 0xbe000000);
    skin_.outline(box, kGold, std::max(1.0f, skin_.px(0.6f)));
    if (!state.endless) {
        skin_.label(text, box.x + skin_.px(3), box.y + skin_.px(0.5f), kGold, 0, true);
        return;
    }
    skin_.endless({box.x, box.y, width, height}, kGold);
}

void Sidebar::drawFooter(float mouseX, float mouseY) {
    // First up, then down, as arrowRect counts them. The half pixel keeps a rounding rest from
    // leaving the lower arrow lit at the end: with a maximum of 200, an offset of 199.7 counts as
    // the bottom.
    const std::array<bool, 2> possible{offset() > 0, maxScroll() - 0.5f > offset()};
    for (int i = 0; i < 2; ++i) {
        const SDL_FRect box = arrowRect(i);
        skin_.button(box, i == 0 ? UiSkin::Icon::Up : UiSkin::Icon::Down,
                     possible[static_cast<std::size_t>(i)]
                         ? stateFor(pressedArrow == i, covers(box, mouseX, mouseY))
                         : UiSkin::State::Disabled);
    }
}

} // namespace vyr::render
