/*
 * Works out what the build sidebar offers and what a click on it means. items() builds a tab's
 * rows from the world, while the tests for the pointer use the rectangles stored when the sidebar
 * was last drawn. click() handles tabs, scroll arrows and rows in that order, and changes just the
 * sidebar's own state; what it wants from the game goes back as an action with an id. Each tab
 * keeps its own scroll offset. The functions at the end find the names of units and buildings.
 */
#include "render/hud/sidebar.h"

#include "formats/data/string_table.h"
#include "formats/text/languages.h"
#include "game/world/world.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::render {

using game::World;

namespace {

// The level is passed on for upgrades alone; other kinds keep 0. The fields not named here, such
// as the rectangle, keep their defaults.
Sidebar::Item itemOf(Sidebar::Kind kind, const game::BuildOption& option) {
    return {.kind = kind,
            .type = option.type,
            .group = option.group,
            .icon = option.icon,
            .price = option.price,
            .level = kind == Sidebar::Kind::Upgrade ? option.level : 0};
}

Sidebar::Item headerOf(Sidebar::Section section) {
    return {.kind = Sidebar::Kind::Header, .section = section};
}

} // namespace

Sidebar::Sidebar(UiSkin& skin, SpriteCache& sprites, const formats::StringTable* names)
    : skin_(skin), sprites_(sprites), names_(names) {}

std::vector<Sidebar::Item> Sidebar::items(Tab ofTab, const World& world, int side) const {
    std::vector<Item> list;
    if (ofTab == Tab::Buildings) {
        for (const game::BuildOption& option : world.buildableBuildings(side))
            list.push_back(itemOf(Kind::Building, option));
        return list;
    }
    // One list from the world holds both ordinary units and special weapons. Those that can be
    // queued go to Infantry or Vehicles, the rest to Special, so no unit appears in two tabs.
    const std::vector<game::BuildOption> units = world.buildableUnits(side);
    if (ofTab != Tab::Special) {
        for (const game::BuildOption& option : units) {
            const bool infantry = world.unitTemplate(option.type).isInfantry != 0;
            if (world.canBeQueued(option.type) && infantry == (ofTab == Tab::Infantry))
                list.push_back(itemOf(Kind::Unit, option));
        }
        return list;
    }

    for (const game::BuildOption& option : units) {
        if (world.canBeQueued(option.type)) continue;
        // The weapons come first, so an empty list means that this is the first of them. Without
        // any weapon there is no header either.
        if (list.empty()) list.push_back(headerOf(Weapons));
        list.push_back(itemOf(Kind::Unit, option));
    }
    if (const std::vector<game::BuildOption> upgrades = upgradeList(world, side); !upgrades.empty()) {
        list.push_back(headerOf(Upgrades));
        for (const game::BuildOption& option : upgrades) list.push_back(itemOf(Kind::Upgrade, option));
    }
    if (world.starportOpen(side)) {
        list.push_back(headerOf(Starport));
        // The two rows for the whole order stand above the offers, and they are there even if no
        // offer follows.
        list.push_back({.kind = Kind::PurchaseRow});
        list.push_back({.kind = Kind::CancelRow});
        for (const game::StarportOption& offer : world.starportUnits(side)) {
            if (offer.type < 0) continue;
            list.push_back({.kind = Kind::StarportOffer,
                            .type = offer.type,
                            .icon = offer.icon,
                            .price = offer.price,
                            .stock = offer.stock,
                            .picked = offer.picked,
                            .enabled = offer.canPick});
        }
    }
    return list;
}

std::vector<game::BuildOption> Sidebar::upgradeList(const World& world, int side) const {
    std::vector<game::BuildOption> list = world.upgradableBuildings(side);
    const game::QueueState running = world.upgradeQueue(side);
    // An upgrade that is running may no longer be among the buildings the world offers. It is then
    // added at the end, so that its row stays and a right click can still cancel it.
    if (running.active && std::ranges::none_of(list, [&](const game::BuildOption& option) {
            return option.type == running.type;
        })) {
        const int group = world.buildingTemplate(running.type).group;
        // Building icons lie one after another from buildingIconFrame on, so the type is added to
        // it. The mask and the remainder keep both indices inside their tables.
        list.push_back({running.type, group, running.price,
                        running.type + world.templates().buildingIconFrame,
                        world.sides[static_cast<std::size_t>(side & 7)]
                            .upgradeLevel[static_cast<std::size_t>(group) % game::kBuildingTypes]});
    }
    return list;
}

// --- The pointer -----------------------------------------------------------------------------------------

bool Sidebar::contains(float x, float y) const {
    return covers(panel, x, y) || covers(powerRect, x, y);
}

SDL_FRect Sidebar::arrowRect(int arrow) const {
    // Two equal arrows side by side under the list. With a list 104 wide and a gap of 4 pixels
    // each gets 50, and the second starts 54 from the left.
    const float gap = skin_.px(4);
    const float width = std::floor((listRect.w - gap) * 0.5f);
    return {std::round(listRect.x + static_cast<float>(arrow) * (gap + width)), footerRect.y + skin_.px(3),
            width, footerRect.h - skin_.px(6)};
}

int Sidebar::arrowAt(float x, float y) const {
    if (covers(arrowRect(0), x, y)) return 0;
    return covers(arrowRect(1), x, y) ? 1 : -1;
}

const Sidebar::Item* Sidebar::itemAt(float x, float y) const {
    // Rows that are scrolled partly out of the list keep their full rectangles, so the list's own
    // area is tested first. The pointer returned leads into `laidOut` and must not be kept once
    // that is filled again.
    if (!covers(listRect, x, y)) return nullptr;
    const auto found =
        std::ranges::find_if(laidOut, [&](const Item& item) { return covers(item.rect, x, y); });
    return found == laidOut.end() ? nullptr : &*found;
}

bool Sidebar::onCancelButton(const Item& row, float x) const {
    // Tests x alone, so the caller must already know that the pointer is on this row.
    return x >= row.rect.x + row.rect.w - skin_.px(kCancelWidth);
}

float Sidebar::maxScroll() const {
    // Content 500 high in a list of 306, with 6 pixels of margin, can scroll by 200. If everything
    // fits, the result is 0, which also keeps the limits of the clamp in scrollBy() in order.
    return std::max(0.0f, contentHeight - (listRect.h - skin_.px(6)));
}

void Sidebar::scrollBy(float pixels) {
    offset() = std::clamp(offset() + pixels, 0.0f, maxScroll());
}

void Sidebar::scroll(float x, float y, float wheel) {
    // Turning the wheel up is positive and lowers the offset. A notch moves half a row, but at
    // least one pixel, as rowPitch is 0 until it has been set.
    if (contains(x, y)) scrollBy(-wheel * std::max(1.0f, rowPitch * 0.5f));
}

void Sidebar::release() {
    leftPressed = false;
    pressedArrow = -1;
}

void Sidebar::openSection(Section which) {
    // Just leaves a note for the next frame. The offset is not touched here, because the place of
    // the section is known only once the rows are laid out.
    tab = Tab::Special;
    section = which;
    jumpToSection = true;
}

Sidebar::Click Sidebar::click(float x, float y, int button, const World& world, int side) {
    if (!contains(x, y)) return {};
    if (button == SDL_BUTTON_LEFT) {
        for (int i = 0; i < kTabs; ++i) {
            if (!covers(tabRects[static_cast<std::size_t>(i)], x, y)) continue;
            const Tab chosen{i};
            // A click on the open tab or on one without items ends here, before the picks or the
            // section are touched.
            if (chosen == tab || items(chosen, world, side).empty()) return {};
            // What only a partner has picked stays: he is still choosing.
            const bool leavesPicks =
                tab == Tab::Special && std::exchange(hasPicked, false) && world.starportPickedTotal(side) > 0;
            // By now hasPicked is cleared if the Special tab was left, whether or not anything was
            // still picked. The cancel is returned only if this player had picked something and
            // the starport still holds picks.
            tab = chosen;
            section = NoSection;
            return leavesPicks ? Click{Action::StarportCancel, -1} : Click{};
        }
    }
    if (const int arrow = arrowAt(x, y); arrow >= 0) {
        pressedArrow = arrow;
        // With rows 40 high, the right button scrolls 120 pixels and the others 40.
        scrollBy((arrow == 0 ? -1.0f : 1.0f) * rowPitch * (button == SDL_BUTTON_RIGHT ? 3.0f : 1.0f));
        return {};
    }
    const Item* item = itemAt(x, y);
    if (!item) return {};
    leftPressed = button == SDL_BUTTON_LEFT;
    const Click made = clickItem(*item, x, button, world, side);
    // Only adds to the flag: a later click on something else must not forget an earlier pick.
    hasPicked |= made.action == Action::StarportPick;
    return made;
}

Sidebar::Click Sidebar::clickItem(const Item& item, float x, int button, const World& world, int side) const {
    // Any button but the right one counts as the left here. The exceptions are the purchase row,
    // which insists on the left, and the cancel row, which takes any.
    const bool right = button == SDL_BUTTON_RIGHT;
    switch (item.kind) {
    case Kind::Building: {
        const game::QueueState queue = world.buildingQueue(side);
        // The right button cancels only on the row of the building in the queue. The left one
        // places that building once it is ready and otherwise asks to build the clicked type, even
        // while another is in progress; this method does not refuse it.
        const bool its = queue.active && queue.type == item.type;
        if (right) return its ? Click{Action::CancelBuilding, item.type} : Click{};
        return {its && queue.ready ? Action::PlaceBuilding : Action::BuildBuilding, item.type};
    }
    case Kind::Unit: {
        // Ordinary units pass on both buttons without a look at their queue. A special weapon
        // reacts only when it is ready and not to the right button, and its id is the unit kind
        // instead of the type.
        if (world.canBeQueued(item.type)) return {right ? Action::UnitRight : Action::UnitLeft, item.type};
        if (right || !world.unitQueueFor(side, item.type).ready) return {};
        const int kind = world.unitTemplate(item.type).kind;
        const bool aimed = kind == game::kind::Bomber || kind == game::kind::Missile;
        return {aimed ? Action::AimWeapon : Action::LaunchWeapon, kind};
    }
    case Kind::Upgrade: {
        const game::QueueState queue = world.upgradeQueue(side);
        const bool its = queue.active && queue.type == item.type;
        if (right) return its ? Click{Action::CancelUpgrade, queue.type} : Click{};
        // Starting is by building group, cancelling by type. While one upgrade runs, the rows of
        // the others do nothing.
        return queue.active && !its ? Click{} : Click{Action::Upgrade, item.group};
    }
    case Kind::StarportOffer:
        if (world.starportBusy(side)) return {};
        return {right ? Action::StarportUnpick : Action::StarportPick, item.type};
    case Kind::Header: return {};
    case Kind::PurchaseRow:
        return button == SDL_BUTTON_LEFT && world.starportPickedTotal(side) > 0 && !world.starportBusy(side)
                   ? Click{Action::StarportPurchase, -1}
                   : Click{};
    case Kind::CancelRow:
        // Unlike purchasing, this does not ask whether the starport is busy.
        return onCancelButton(item, x) && world.starportPickedTotal(side) > 0
                   ? Click{Action::StarportCancel, -1}
                   : Click{};
    }
    return {};
}

// --- Names -----------------------------------------------------------------------------------------------

namespace {

// "HEAVY-TANK MK2" becomes "Heavy-Tank Mk2".
std::string titleCase(std::string_view name) {
    std::string result(name);
    bool inWord = false;
    for (char& c : result) {
        // Both flags are taken before the letter changes, so `inWord` stays right. Digits and
        // bytes from 0x80 on, such as accented letters, continue a word: "MK2A" becomes "Mk2a".
        // The cast is needed because a plain char may be signed and would never reach 0x80.
        const bool upper = c >= 'A' && c <= 'Z', lower = c >= 'a' && c <= 'z';
        if (upper && inWord) c = static_cast<char>(c + 32);
        if (lower && !inWord) c = static_cast<char>(c - 32);
        inWord = upper || lower || (c >= '0' && c <= '9') || static_cast<unsigned char>(c) >= 0x80;
    }
    return result;
}

std::string displayName(const formats::StringTable* table, std::string_view key, std::string_view ownName) {
    if (table && !key.empty()) {
        // A text from the table is used as it stands; title case is only for the name from the
        // rules, when the key is empty or has no entry.
        if (const std::string* text = table->findNoCase(std::string(key))) return *text;
    }
    return titleCase(ownName);
}

// The conversion comes last, after titleCase() has worked on single bytes of the game's code page.
// Names from the two free functions below have not been through it, so text meant as UTF-8 should
// come from the members.
std::string inUtf8(const std::string& text) {
    return formats::lang::toUtf8(text, formats::lang::activeCodepage());
}

} // namespace

std::string unitDisplayName(const World& world, const formats::StringTable* table, int type) {
    const formats::Templates& templates = world.templates();
    return displayName(table, templates.unitArtName(type), templates.unitName(type));
}

std::string buildingDisplayName(const World& world, const formats::StringTable* table, int type) {
    const formats::Templates& templates = world.templates();
    return displayName(table, templates.buildingArtName(type), templates.buildingName(type));
}

std::string Sidebar::unitName(const World& world, int type) const {
    return inUtf8(unitDisplayName(world, names_, type));
}

std::string Sidebar::buildingName(const World& world, int type) const {
    return inUtf8(buildingDisplayName(world, names_, type));
}

} // namespace vyr::render
