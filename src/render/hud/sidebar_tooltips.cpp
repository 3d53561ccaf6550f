/*
 * Finds the text for whatever the pointer is on in the sidebar and hands it to the skin. The panel
 * is tested first, then tabs, power meter, arrows and list entries, and the first hit decides.
 * Tabs and meter are found by the rectangles that draw() stored, so it has to run before; queues
 * and power are read from the world at each call. The hints name the clicks that make sense in the
 * entry's present state.
 */
#include "game/world/world.h"
#include "render/hud/sidebar.h"
#include "render/text/translate.h"

#include <array>
#include <format>

namespace vyr::render {

using game::World;

namespace {

constexpr Colour kTitle = 0xff64bef0; // names and prices
constexpr Colour kHint = 0xff7d9baa;
constexpr Colour kGood = 0xff6ee678;

// Cuts the fraction off, so 0.999 gives 99 and 100 appears only when the work is complete.
int percentOf(const game::QueueState& queue) {
    return static_cast<int>(queue.fraction * 100);
}

} // namespace

void Sidebar::drawTooltip(float mouseX, float mouseY, const World& world, int side, float windowWidth,
                          float windowHeight) {
    // An empty list is passed on as well when the pointer is on nothing that has a text.
    skin_.tooltip(tooltipAt(mouseX, mouseY, world, side), mouseX, mouseY, windowWidth, windowHeight);
}

std::vector<UiSkin::TipLine> Sidebar::tooltipAt(float x, float y, const World& world, int side) const {
    if (!contains(x, y)) return {};
    // Returns at the first tab hit; an empty tab gets a reason in place of the click hint.
    for (int i = 0; i < kTabs; ++i) {
        if (!covers(tabRects[static_cast<std::size_t>(i)], x, y)) continue;
        return {{tr(kTabNames[static_cast<std::size_t>(i)]), kTitle},
                {items(Tab{i}, world, side).empty() ? tr("Nothing to build here yet")
                                                    : tr("Click to show this tab"),
                 kHint}};
    }
    if (covers(powerRect, x, y)) {
        const game::SideEconomy economy = world.economy(side);
        // Shows the percentage as it is, while the meter itself is kept between 0 and 200.
        return {{std::format("{} {}%", tr("Power"), economy.powerPercent), kTitle},
                {std::format("{} {}   {} {}", tr("Output"), economy.powerOutput, tr("Demand"),
                             economy.powerDrain),
                 kHint}};
    }
    if (arrowAt(x, y) >= 0) return {{tr("Scroll"), kTitle}, {tr("Right click: a page"), kHint}};
    const Item* item = itemAt(x, y);
    // The space between slots has no entry and gives no lines.
    return item ? itemTooltip(*item, world, side) : std::vector<UiSkin::TipLine>{};
}

std::vector<UiSkin::TipLine> Sidebar::itemTooltip(const Item& item, const World& world, int side) const {
    const std::string price = "$" + std::to_string(item.price);
    switch (item.kind) {
    case Kind::Building: {
        std::vector<UiSkin::TipLine> lines{{buildingName(world, item.type), kTitle}, {price, kTitle}};
        const game::QueueState queue = world.buildingQueue(side);
        // An idle queue and one busy with another building get the same hint. Ready is asked
        // before hold, in the order drawItem uses for its text.
        if (!queue.active || queue.type != item.type)
            lines.push_back({tr("Left: build"), kHint});
        else if (queue.ready)
            lines.push_back({tr("Ready - left click, then place it"), kGood});
        else if (queue.onHold)
            lines.push_back({tr("On hold - left: resume, right: cancel"), kHint});
        else
            lines.push_back({trf("Building %d%%   Right: hold", percentOf(queue)), kHint});
        return lines;
    }
    case Kind::Unit:
        // Special units have no price line, just as their slots have no price. They count as
        // charging until their own queue entry is ready.
        if (!world.canBeQueued(item.type)) {
            const bool ready = world.unitQueueFor(side, item.type).ready != 0;
            return {{unitName(world, item.type), kTitle},
                    {ready ? tr("Ready - left click to launch") : tr("Charging (palace / airstrike)"),
                     ready ? kGood : kHint}};
        }
        // The clicks mean something else with extendedQueue, so the hint changes with it.
        return {{unitName(world, item.type), kTitle},
                {price, kTitle},
                {extendedQueue ? tr("Left: +1  Shift: +10  Right: repeat")
                               : tr("Left: build   Right: hold / cancel"),
                 kHint}};
    case Kind::Upgrade: {
        // At level 1 and a price of 400 the second line reads "Level 1 to 2   $400".
        std::vector<UiSkin::TipLine> lines{
            {trf("Upgrade %s", buildingName(world, item.type).c_str()), kTitle},
            {trf("Level %d to %d", item.level, item.level + 1) + "   " + price, kTitle}};
        const game::QueueState queue = world.upgradeQueue(side);
        // The type is compared only for an active queue; an idle one is free for any upgrade.
        if (!queue.active) {
            lines.push_back({tr("Left: upgrade"), kHint});
        } else if (queue.type != item.type) {
            lines.push_back({tr("Another upgrade is running"), kHint});
        } else {
            // Status first, then the clicks that fit it: a held upgrade can be resumed or
            // cancelled, a running one only held.
            lines.push_back({queue.onHold ? tr("On hold") : trf("Upgrading %d%%", percentOf(queue)), kGood});
            lines.push_back({queue.onHold ? tr("Left: resume   Right: cancel") : tr("Right: hold"), kHint});
        }
        return lines;
    }
    case Kind::StarportOffer:
        return {{unitName(world, item.type), kTitle},
                {price + "   " + trf("%d in stock", item.stock), kTitle},
                {tr("Left: pick   Right: unpick"), kHint}};
    case Kind::Header:
        // Sections are told apart as in drawHeader, with the palace as the remaining case.
        if (item.section == Starport)
            return {{tr("Starport"), kTitle}, {tr("Order units at today's prices (VORLA)"), kHint}};
        if (item.section == Upgrades)
            return {{tr("Building upgrades"), kTitle},
                    {tr("Upgrades unlock new units and structures"), kHint}};
        return {{tr("PALACE"), kTitle}, {tr("Special weapons, launched when charged"), kHint}};
    case Kind::PurchaseRow:
        return {{tr("Purchase"), kTitle}, {tr("Pay and send the frigate with the picks"), kHint}};
    case Kind::CancelRow: return {{tr("Cancel"), kTitle}, {tr("Drop all picks"), kHint}};
    }
    // Each case above returns, so only a kind outside them gets here.
    return {};
}

} // namespace vyr::render
