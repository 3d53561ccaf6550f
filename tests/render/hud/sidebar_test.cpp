/*
 * Drives the sidebar by clicks and scrolling and compares each answer, an action with an id, with
 * what the state of the world calls for; the last test checks the names of units. A click is
 * judged by the items that the last draw laid out, so after a change to the world or the tab a
 * draw must come first. The click() helper sees to that itself, while clickAt() and clickTab() do
 * not. The sidebar only reports an action, so a test that needs its effect gives the order to the
 * world itself.
 */
#include "render/drawn_items.h"
#include "render/hud/skirmish.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace vyr;
using render::Sidebar;
using Action = Sidebar::Action;
using Click = Sidebar::Click;
using Kind = Sidebar::Kind;
using Tab = Sidebar::Tab;

namespace {

constexpr int kLeft = 1, kRight = 3;

// A sidebar over a world with one building of every kind; clicks go to what was drawn last.
struct Clicks : testing::Test {
    // side refers into world and sidebar into panels, so each must stay declared after what it
    // refers to.
    game::World world = test::skirmishWorld();
    game::Side& side = world.sides[0];
    test::Panels panels{1280, 800};
    Sidebar& sidebar = panels.sidebar;

    Click clickAt(const SDL_FRect& rect, int button = kLeft) {
        // Aims near the top right corner, because a cancel row answers only at its button, which
        // sits at that end.
        return sidebar.click(rect.x + rect.w - 3, rect.y + 3, button, world, 0);
    }
    Click clickTab(Tab tab, int button = kLeft) {
        return clickAt(sidebar.tabRects[static_cast<std::size_t>(tab)], button);
    }
    // Scrolls to the item and clicks it.
    Click click(Tab tab, Kind kind, int type, int button = kLeft) {
        sidebar.tab = tab;
        panels.draw(world);
        // Searches anew at each call, since a draw lays the items out again and an iterator from
        // before it may dangle. A type below 0 matches any item of the kind.
        const auto place = [&] {
            return std::ranges::find_if(sidebar.laidOut, [&](const Sidebar::Item& item) {
                return item.kind == kind && (type < 0 || item.type == type);
            });
        };
        if (place() == sidebar.laidOut.end()) {
            ADD_FAILURE() << "no item of kind " << static_cast<int>(kind) << " and type " << type;
            return {};
        }
        // Brings the item to 10 pixels below the top of the list, as far as the list can scroll.
        // The draw after it renews the positions before the click.
        sidebar.scrollBy(place()->rect.y - sidebar.listRect.y - 10);
        panels.draw(world);
        return clickAt(place()->rect, button);
    }
    int special(int kind) const {
        for (const game::BuildOption& unit : world.buildableUnits(0))
            if (world.unitTemplate(unit.type).kind == kind) return unit.type;
        return -1;
    }
    static void produce(game::ProductionSlot& slot, int type, int progress) {
        // Starts from an empty slot, so nothing of an earlier step in the same test stays behind.
        slot = {};
        slot.type = type;
        slot.progress = static_cast<game::u16>(progress);
    }
};

} // namespace

TEST_F(Clicks, BuildingsAreBuiltHeldAndPlaced) {
    const auto options = world.buildableBuildings(0);
    const int first = options[0].type, second = options[1].type;
    EXPECT_EQ(click(Tab::Buildings, Kind::Building, first), (Click{Action::BuildBuilding, first}));
    // With nothing in work there is nothing to cancel, so the right button gives an empty answer.
    EXPECT_EQ(click(Tab::Buildings, Kind::Building, first, kRight), Click{});
    // The slot is filled by hand, as the click above only named the order and started nothing.
    produce(side.buildingSlot, first, 100);
    EXPECT_EQ(click(Tab::Buildings, Kind::Building, first), (Click{Action::BuildBuilding, first}));
    EXPECT_EQ(click(Tab::Buildings, Kind::Building, first, kRight), (Click{Action::CancelBuilding, first}));
    EXPECT_EQ(click(Tab::Buildings, Kind::Building, second, kRight), Click{});
    // At kProgressDone the same left click turns from building into placing, but only for the type
    // in the slot.
    produce(side.buildingSlot, first, game::kProgressDone);
    EXPECT_EQ(click(Tab::Buildings, Kind::Building, first), (Click{Action::PlaceBuilding, first}));
    EXPECT_EQ(click(Tab::Buildings, Kind::Building, second), (Click{Action::BuildBuilding, second}));
}

TEST_F(Clicks, UnitsAndSpecialWeapons) {
    const int trike = sidebar.items(Tab::Vehicles, world, 0)[0].type;
    EXPECT_EQ(click(Tab::Vehicles, Kind::Unit, trike), (Click{Action::UnitLeft, trike}));
    EXPECT_EQ(click(Tab::Vehicles, Kind::Unit, trike, kRight), (Click{Action::UnitRight, trike}));

    const int weapon = sidebar.items(Tab::Special, world, 0)[1].type;
    game::ProductionSlot& slot = side.unitSlots[0];
    produce(slot, weapon, 5);
    // A weapon that is still loading, here at 5, answers no click.
    EXPECT_EQ(click(Tab::Special, Kind::Unit, weapon), Click{});
    produce(slot, weapon, game::kProgressDone);
    // Bombers and missiles are aimed, the others start at once; the order names the kind, not the type.
    formats::Templates templates = *world.rules.templates;
    // The rules hold only a pointer, so they are turned to a copy and the changes below do not
    // touch the templates they came with.
    world.rules.templates = &templates;
    for (const auto& [kind, action] : {std::pair{game::kind::Saboteur, Action::LaunchWeapon},
                                       {game::kind::StealthInfantry, Action::LaunchWeapon},
                                       {game::kind::Bomber, Action::AimWeapon},
                                       {game::kind::Missile, Action::AimWeapon}}) {
        templates.unit(weapon).kind = static_cast<game::u8>(kind);
        EXPECT_EQ(click(Tab::Special, Kind::Unit, weapon), (Click{action, kind}));
        EXPECT_EQ(click(Tab::Special, Kind::Unit, weapon, kRight), Click{});
    }
}

TEST_F(Clicks, Upgrades) {
    const auto options = world.upgradableBuildings(0);
    const game::BuildOption first = options[0], second = options[1];
    EXPECT_EQ(click(Tab::Special, Kind::Upgrade, first.type), (Click{Action::Upgrade, first.group}));
    EXPECT_EQ(click(Tab::Special, Kind::Upgrade, first.type, kRight), Click{});
    produce(side.upgradeSlot, first.type, 100);
    EXPECT_EQ(click(Tab::Special, Kind::Upgrade, first.type), (Click{Action::Upgrade, first.group}));
    // A start names the group and a cancel names the type, both in the same id field, so whoever
    // carries out the click must tell them apart by the action.
    EXPECT_EQ(click(Tab::Special, Kind::Upgrade, first.type, kRight),
              (Click{Action::CancelUpgrade, first.type}));
    // There is one upgrade slot: while it is taken, the other upgrades do not answer.
    EXPECT_EQ(click(Tab::Special, Kind::Upgrade, second.type), Click{});
}

TEST_F(Clicks, StarportPicksAreDroppedWithTheTab) {
    const int type = side.starportOffer[0];
    side.starportStock[type] = 3;
    side.starportPrice[type] = 200;
    const int credits = world.credits(0);
    // Both rows are laid out before anything is picked, or click() would report a failure, but
    // they answer nothing yet.
    EXPECT_EQ(click(Tab::Special, Kind::PurchaseRow, -1), Click{});
    EXPECT_EQ(click(Tab::Special, Kind::CancelRow, -1), Click{});
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(click(Tab::Special, Kind::StarportOffer, type), (Click{Action::StarportPick, type}));
        // The click reports the pick and the world carries it out here, which makes 2 * 200 = 400
        // paid below.
        world.starportPick(world.sides[0], type);
    }
    EXPECT_EQ(side.starportPaid, 400);
    // This unpick is never passed on to the world, so both picks still stand when the rows are
    // clicked next.
    EXPECT_EQ(click(Tab::Special, Kind::StarportOffer, type, kRight), (Click{Action::StarportUnpick, type}));
    EXPECT_EQ(click(Tab::Special, Kind::PurchaseRow, -1), (Click{Action::StarportPurchase, -1}));
    EXPECT_EQ(click(Tab::Special, Kind::PurchaseRow, -1, kRight), Click{});
    EXPECT_EQ(click(Tab::Special, Kind::CancelRow, -1, kRight), (Click{Action::StarportCancel, -1}));
    // Only its button cancels, not the whole row.
    const auto row = std::ranges::find(sidebar.laidOut, Kind::CancelRow, &Sidebar::Item::kind);
    EXPECT_EQ(sidebar.click(row->rect.x + 5, row->rect.y + 5, kLeft, world, 0), Click{});

    // Leaving the tab with picks open asks for their cancelling. The world is told in the next
    // line, and the ticks give the refund time to arrive.
    EXPECT_EQ(clickTab(Tab::Buildings), (Click{Action::StarportCancel, -1}));
    world.starportCancel(world.sides[0]);
    for (int i = 0; i < 20; ++i) world.tick();
    EXPECT_EQ(world.credits(0), credits);
    EXPECT_EQ(side.starportStock[type], 3);
    clickTab(Tab::Special);
    EXPECT_EQ(clickTab(Tab::Buildings), Click{}) << "nothing picked";
    // This pick reaches the world without a click on this sidebar, as a partner's on the same side
    // would, so leaving the tab must not cancel it.
    world.starportPick(world.sides[0], type);
    clickTab(Tab::Special);
    EXPECT_EQ(clickTab(Tab::Buildings), Click{}) << "only a partner has picked";
}

TEST_F(Clicks, TabsSwitchOnlyWhereThereIsSomething) {
    panels.draw(world);
    EXPECT_EQ(clickTab(Tab::Vehicles, kRight), Click{});
    EXPECT_EQ(sidebar.tab, Tab::Buildings);
    clickTab(Tab::Vehicles);
    EXPECT_EQ(sidebar.tab, Tab::Vehicles);

    // Without a factory nothing is left on its tab: the first tab that has something shows.
    side.buildableUnits.clear();
    // The draw is what leaves the emptied tab, so it has to come before the check.
    panels.draw(world);
    EXPECT_EQ(sidebar.tab, Tab::Buildings);
    clickTab(Tab::Vehicles);
    EXPECT_EQ(sidebar.tab, Tab::Buildings);
}

TEST_F(Clicks, ListScrollsByRowsAndStops) {
    panels.draw(world);
    // Each tab keeps an offset of its own; 0 is the one for buildings, which shows at the start.
    const auto offset = [&] { return sidebar.scrollY[0]; };
    clickAt(sidebar.arrowRect(1));
    EXPECT_EQ(offset(), sidebar.rowPitch);
    EXPECT_EQ(sidebar.pressedArrow, 1);
    sidebar.release();
    EXPECT_EQ(sidebar.pressedArrow, -1);
    // The arrows take the right button too, unlike the tabs.
    clickAt(sidebar.arrowRect(0), kRight);
    EXPECT_EQ(offset(), 0);
    // A wheel step of -1 goes down by half a row, where an arrow goes by a whole one.
    sidebar.scroll(sidebar.panel.x + 5, sidebar.panel.y + 5, -1);
    EXPECT_EQ(offset(), sidebar.rowPitch / 2);
    sidebar.scroll(5, 5, -1);
    EXPECT_EQ(offset(), sidebar.rowPitch / 2) << "the pointer is elsewhere";
    // Asks for far more than the list is long: the offset must be cut back until the last item
    // ends inside the list.
    sidebar.scrollBy(1e6f);
    panels.draw(world);
    const SDL_FRect& last = sidebar.laidOut.back().rect;
    EXPECT_LE(last.y + last.h, sidebar.listRect.y + sidebar.listRect.h);

    sidebar.openSection(Sidebar::Starport);
    // The jump to the section is done by this draw, which also clears jumpToSection, so that later
    // draws leave the player's scrolling alone.
    panels.draw(world);
    const auto header = std::ranges::find(sidebar.laidOut, int{Sidebar::Starport}, &Sidebar::Item::section);
    EXPECT_LT(header->rect.y, sidebar.listRect.y + sidebar.listRect.h);
    EXPECT_FALSE(sidebar.jumpToSection);
}

// Upgrades stand above the starport's goods: when the last one is done, the goods stay under the pointer.
TEST_F(Clicks, GoodsStayInPlaceWhileUpgradesEnd) {
    sidebar.tab = Tab::Special;
    panels.draw(world);
    sidebar.scrollBy(1e6f);
    // One row short of the end. At the very end the shorter list would be cut back to its new end,
    // and the last item would keep its place by that alone.
    sidebar.scrollBy(-sidebar.rowPitch);
    panels.draw(world);
    // A copy, because the next draw fills laidOut anew.
    const Sidebar::Item last = sidebar.laidOut.back();
    const std::size_t count = sidebar.laidOut.size();
    // Level 3 everywhere leaves nothing to upgrade, so those rows vanish from above the goods.
    side.upgradeLevel.fill(3);
    panels.draw(world);
    ASSERT_LT(sidebar.laidOut.size(), count);
    // An offset still above 0 shows that the list had room to make up for the lost rows; at 0 it
    // could not scroll back any further.
    EXPECT_GT(sidebar.scrollY[3], 0);
    EXPECT_EQ(sidebar.laidOut.back().type, last.type);
    EXPECT_EQ(sidebar.laidOut.back().rect.y, last.rect.y);
}

// From the first click to the building on the ground, by clicks alone.
TEST_F(Clicks, ABuildingIsBuiltAndPlaced) {
    const game::BuildOption option = world.buildableBuildings(0)[1];
    const int credits = world.credits(0), count = side.buildingCount;
    std::vector<render::DrawnItem> drawn;
    // Plays the part of the caller: a build order is passed on to the world, while placing is only
    // reported, as it still needs a cell.
    const auto act = [&](const Click& click) {
        if (click.action == Action::BuildBuilding) world.orderBuildBuilding(0, click.id);
        return click.action;
    };
    EXPECT_EQ(act(click(Tab::Buildings, Kind::Building, option.type)), Action::BuildBuilding);
    // The limit of 5000 ticks lets a building that never gets ready fail the checks below instead
    // of hanging the test.
    for (int i = 0; i < 5000 && !world.buildingQueue(0).ready; ++i) world.tick();
    render::gDrawnItems = &drawn;
    panels.draw(world);
    render::gDrawnItems = nullptr;
    EXPECT_TRUE(test::shows(drawn, "READY") && test::shows(drawn, "1"));
    EXPECT_EQ(act(click(Tab::Buildings, Kind::Building, option.type)), Action::PlaceBuilding);
    bool placed = false;
    // Tries the cells row by row, with cell % width as x and cell / width as y. The order is given
    // only where placing is allowed, and the first success ends the search.
    for (int cell = 0; cell < world.width * world.height && !placed; ++cell)
        placed = world.canPlaceBuilding(0, option.type, cell % world.width, cell / world.width, nullptr) &&
                 world.orderPlaceBuilding(0, option.type, cell % world.width, cell / world.width);
    ASSERT_TRUE(placed);
    world.tick();
    EXPECT_EQ(side.buildingCount, count + 1);
    for (int i = 0; i < 50; ++i) world.tick();
    EXPECT_EQ(world.credits(0), credits - option.price);
}

TEST_F(Clicks, NamesComeFromTheGameOrTheRules) {
    formats::Templates templates = *world.rules.templates;
    world.rules.templates = &templates;
    const int type = world.buildableUnits(0)[0].type;
    const std::string name = "HEAVY-TANK mk2 x";
    // Writes the name into the raw image of the rules, where the names of the types lie 450 bytes
    // apart. The zero ends it, so nothing of a longer old name shows.
    std::ranges::copy(name + '\0', templates.image.begin() + 97596 + 450 * type);
    // A hyphen or a blank starts a new word, and each word gets one capital: HEAVY becomes Heavy
    // and mk2 becomes Mk2.
    EXPECT_EQ(render::unitDisplayName(world, nullptr, type), "Heavy-Tank Mk2 X");

    formats::StringTable table;
    table.entries.emplace_back("", "Our tank");
    std::string key(templates.unitArtName(type));
    // The table is searched by the art name in lower case, and the index leads to the entry's
    // position, here 0.
    std::ranges::transform(key, key.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    table.lowerIndex[key] = 0;
    EXPECT_EQ(render::unitDisplayName(world, &table, type), "Our tank");
    // The art name goes by the group, so without one there is no key and the name from the rules
    // steps in, although the table is still given.
    templates.unit(type).group = 200; // beyond the names that the rules hold
    EXPECT_EQ(render::unitDisplayName(world, &table, type), "Heavy-Tank Mk2 X");
}
