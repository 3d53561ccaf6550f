// The tabs that change values and lists.
#include "game/world/world.h"
#include "platform/cheats/cheat_menu.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vyr::platform {

using game::World;
using render::Colour;
using render::tr;
using render::trf;

namespace {

// Keys of ordered values: a hundred to a side, and for build lists the type.
enum Key { Credits = 1000, TechLevel = 2000, BuildingRule = 3000, UnitRule = 4000, InstantBuild = 5000 };

// Gives each value its own number in ordered_: unit type 12 of side 3 is 4000 + 300 + 12 = 4312.
// This holds while types stay below 100 and sides below 10; beyond that, keys would run into each
// other.
int keyOf(Key key, int side, int type = 0) {
    return key + side * 100 + type;
}

} // namespace

// Shows the ordered amount if there is one, else the side's credits. Each button sends an order
// and notes the expected result in ordered_, from which the next frame draws. Returns the height
// used, for scrolling.
float CheatMenu::drawMoney(Ui& ui, World& world, const SDL_FRect& area) {
    const float s = m_.unit;
    const int now = world.credits(side_), key = keyOf(Credits, side_), ordered = shown(key, now);
    std::string header = trf("Credits: %d", ordered);
    // The real amount is added only while it differs from the ordered one, that is, while an order
    // has yet to take effect.
    if (ordered != now) header += trf("   (now %d, applied when the game runs)", now);
    ui.text(header, area.x, area.y, theme::kText, m_.text + 1);

    float y = area.y + ui.textHeight(m_.text + 1) + 18 * s;
    // Six buttons share the row with five gaps of 8 units, hence the 40. Their width follows the
    // longest label, but is cut to a sixth of the rest in a narrow window.
    const float width =
        std::min((area.w - 40 * s) / 6, std::max(ui.textWidth("+100000", m_.text) + 24 * s, 150 * s));
    float x = area.x;
    for (const int amount : {1000, 5000, 10000, 50000, 100000}) {
        if (ui.button({x, y, width, m_.row}, "+" + std::to_string(amount))) {
            world.orderCheatAddCredits(side_, amount);
            // Adds to the ordered amount and not to the present one, so that clicks add up while
            // the game is paused: from 500, two clicks on +1000 show 1500 and then 2500.
            ordered_[key] = ordered + amount;
            status_ = trf("+%d credits", amount);
        }
        x += width + 8 * s;
    }
    // Shared by "Zero" and "Set exactly". An exact amount replaces what was noted before, while
    // the buttons above add to it.
    const auto set = [&](int amount) {
        world.orderCheatSetCredits(side_, amount);
        ordered_[key] = amount;
        status_ = trf("Credits set to %d", amount);
    };
    if (ui.button({x, y, width, m_.row}, tr("Zero"))) set(0);

    y += m_.row + 24 * s;
    ui.text(tr("Exact amount"), area.x, y, theme::kDim, m_.text);
    y += m_.line + 8 * s;
    const char* label = tr("Set exactly");
    const float button = std::max(ui.textWidth(label, m_.text) + 30 * s, 180 * s),
                slider = std::min(area.w - button - 12 * s, ui.textWidth(tr("Credits"), m_.text) + 620 * s);
    // The slider counts in hundreds, so 37 stands for 3700 credits and its end at 2000 for 200000.
    ui.slider({area.x, y, slider, m_.row}, tr("Credits"), creditsSlider_, 0, 2000,
              std::to_string(creditsSlider_ * 100));
    if (ui.button({area.x + slider + 12 * s, y, button, m_.row}, label)) set(creditsSlider_ * 100);
    return help(ui, area, y + m_.row + 18 * s,
                tr("Credits are cash plus stored spice. Setting an exact amount also drops pending (not yet "
                   "counted) payouts. Left/Right on the slider step by 100.")) -
           area.y;
}

// The level highlighted is the ordered one, if any. A click sends the order and notes the level,
// so the highlight moves in the next frame even though the world has not changed yet.
float CheatMenu::drawTech(Ui& ui, World& world, const SDL_FRect& area) {
    const float s = m_.unit;
    const int key = keyOf(TechLevel, side_),
              level = shown(key, world.sides[static_cast<std::size_t>(side_)].techLevel);
    ui.text(trf("Tech level: %d", level), area.x, area.y, theme::kText, m_.text + 1);
    // Nine buttons with eight gaps of 8 units fill the row, hence the 64; in a wide window they
    // stop growing at 90 units.
    const float y = area.y + ui.textHeight(m_.text + 1) + 18 * s, height = 1.4f * m_.row,
                width = std::min((area.w - 64 * s) / 9, 90 * s);
    for (int i = 1; i <= 9; ++i) {
        const SDL_FRect place{area.x + static_cast<float>(i - 1) * (width + 8 * s), y, width, height};
        if (!ui.button(place, std::to_string(i), i == level ? ButtonStyle::Emphasised : ButtonStyle::Normal))
            continue;
        world.orderCheatTechLevel(side_, i);
        ordered_[key] = i;
        status_ = trf("Tech level %d", i);
    }
    return help(ui, area, y + height + 18 * s,
                tr("The tech level gates sidebar options and upgrades (prerequisite buildings are still "
                   "needed). Campaign missions use 1-8; level 9 also unlocks construction yards. Use Build "
                   "list to force single buildings and units on or off.")) -
           area.y;
}

// Mixes two kinds of switches: revealing the map and instant build are orders to the world, while
// the shroud and the markers are settings of the view, changed directly through pointers.
float CheatMenu::drawToggles(Ui& ui, World& world, const SDL_FRect& area) {
    const float s = m_.unit;
    float y = area.y;
    const char* reveal = tr("Reveal the whole map");
    const float width = std::min(std::max(ui.textWidth(reveal, m_.text) + 40 * s, 300 * s), area.w);
    if (ui.button({area.x, y, width, m_.row}, reveal)) {
        world.orderCheatRevealMap(-1);
        status_ = tr("Map revealed");
    }
    y += m_.row + 12 * s;
    // Draws a switch, moves y to the next row and returns whether it was flipped. The new state is
    // written to `on`, so callers hand in a copy when the change has to go through an order.
    const auto toggle = [&](const char* label, bool& on) {
        const float labelled =
            ui.textWidth(label, m_.text) + ui.textWidth(tr("Off"), m_.text) + 100 * m_.text;
        const bool changed = ui.toggle({area.x, y, std::min(labelled, area.w), m_.row}, label, on);
        y += m_.row + 12 * s;
        return changed;
    };
    const int key = keyOf(InstantBuild, side_);
    bool instant = shown(key, world.cheats.instantBuild[static_cast<std::size_t>(side_)] != 0) != 0;
    if (toggle(tr("Instant build for this side"), instant)) {
        world.orderCheatInstantBuild(side_, instant);
        // Without this note the next frame would read the old value from the world, and the switch
        // would jump back until the next tick.
        ordered_[key] = instant;
        status_ = tr(instant ? "Instant build on" : "Instant build off");
    }
    if (shroudOn) {
        // The label speaks of hiding while the setting says the shroud is on, so the value is
        // inverted on the way in and again on the way out. Without a pointer the switch is not
        // drawn and takes no room.
        bool hidden = !*shroudOn;
        if (toggle(tr("Hide the shroud (view only)"), hidden)) *shroudOn = !hidden;
    }
    if (showMarkers) toggle(tr("Debug markers (starts, worm spawners, blooms)"), *showMarkers);
    return help(ui, area, y + 6 * s,
                tr("Reveal: removes the shroud for you (it does not come back). Instant build: buildings, "
                   "units and upgrades finish in one tick; they are still paid for. Ctrl+Shift+C opens this "
                   "page during the game.")) -
           area.y;
}

// --- What can be built -------------------------------------------------------------------------------------

void CheatMenu::drawBuild(Ui& ui, World& world, const SDL_FRect& area, render::SpriteCache* sprites) {
    constexpr Colour kAllowed = 0xff6ee65a, kBlocked = 0xff3c50f0, kListed = 0x96ffa06e;
    const float s = m_.unit;
    const auto style = [&](bool units) {
        return buildListUnits_ == units ? ButtonStyle::Emphasised : ButtonStyle::Normal;
    };
    // Both buttons are handled before anything reads buildListUnits_ for the list, so the rule,
    // the options and the cells below belong to the same list in the frame of the click.
    if (ui.button({area.x, area.y, 180 * s, m_.row}, tr("Buildings"), style(false))) buildListUnits_ = false;
    if (ui.button({area.x + 188 * s, area.y, 180 * s, m_.row}, tr("Units"), style(true)))
        buildListUnits_ = true;
    const Key rule = buildListUnits_ ? UnitRule : BuildingRule;
    const char* reset = tr("Reset all");
    const float resetWidth = std::max(ui.textWidth(reset, m_.text) + 40 * s, 180 * s);
    if (ui.button({area.x + area.w - resetWidth, area.y, resetWidth, m_.row}, reset)) {
        world.orderCheatResetOverrides(side_);
        // One loop serves both lists, so it reaches the last unit type only as long as there are
        // at least as many building types as unit types.
        for (int type = 0; type < game::kBuildingTypes; ++type) {
            // Zero is stored instead of erasing the entry: without an entry, shown() would fall
            // back to the world, which still has the old override until the order takes effect.
            ordered_[keyOf(BuildingRule, side_, type)] = 0;
            if (type < game::kUnitTypes) ordered_[keyOf(UnitRule, side_, type)] = 0;
        }
        status_ = tr("All overrides back to the original rules");
    }

    const char* text = tr("Click: Default -> Allowed (green) -> Blocked (red); blue = on the sidebar now. "
                          "Allowed ignores prerequisites, tech level and house.");
    SDL_FRect box{area.x, area.y + m_.row + 8 * s, area.w, 2 * (m_.line + 3 * m_.text)};
    // The height the text needs is found first in a box that is practically endless. The real box
    // takes that height, but at most two lines, so the grid moves up when the text is short.
    box.h = std::min(ui.wrapped(text, {box.x, box.y, box.w, 10'000}, theme::kDim, m_.text, 0, false).height,
                     box.h);
    ui.wrapped(text, box, theme::kDim, m_.text);

    SDL_FRect gridArea{area.x, box.y + box.h + 8 * s, area.w, 0};
    gridArea.h = area.y + area.h - 10 * s - m_.line - gridArea.y;
    const std::vector<Cell> cells = buildListUnits_ ? unitCells(false) : buildingCells();
    const auto options = buildListUnits_ ? world.buildableUnits(side_) : world.buildableBuildings(side_);
    // The state is 0 for default, 1 for allowed and 2 for blocked, taken from what was ordered,
    // else from the world's override.
    const auto stateOf = [&](const Cell& cell) {
        const auto current =
            cell.building ? world.buildingOverride(side_, cell.type) : world.unitOverride(side_, cell.type);
        return shown(keyOf(rule, side_, cell.type), static_cast<int>(current));
    };
    const auto listed = [&](const Cell& cell) {
        return std::ranges::contains(options, cell.type, [](const auto& option) { return option.type; });
    };
    const Picked picked = grid(ui, world, gridArea, cells, buildScroll_, sprites, [&](const Cell& cell) {
        // An override goes before the sidebar mark: a type that is allowed and also on the sidebar
        // shows "ON", and the blue is left to types in the default state.
        const int state = stateOf(cell);
        return state == 1     ? Look{kAllowed, "ON"}
               : state == 2   ? Look{kBlocked, "OFF"}
               : listed(cell) ? Look{kListed, ""}
                              : Look{};
    });
    // The index is the state, and the same number is cast to BuildOverride below, so the order
    // here has to match the values of that enum.
    constexpr const char* kStates[] = {"default", "allowed", "blocked"};
    if (picked.clicked >= 0) {
        const Cell& cell = cells[static_cast<std::size_t>(picked.clicked)];
        // Goes round in the order default, allowed, blocked: from 2 the next is (2 + 1) % 3 = 0.
        // Since stateOf() looks at ordered_ first, repeated clicks move on even while the game is
        // paused.
        const int state = (stateOf(cell) + 1) % 3;
        if (cell.building)
            world.orderCheatBuildingOverride(side_, cell.type, static_cast<game::BuildOverride>(state));
        else
            world.orderCheatUnitOverride(side_, cell.type, static_cast<game::BuildOverride>(state));
        ordered_[keyOf(rule, side_, cell.type)] = state;
        status_ = name(cell) + ": " + tr(kStates[state]);
    }
    if (picked.hovered >= 0) {
        const Cell& cell = cells[static_cast<std::size_t>(picked.hovered)];
        // Read again after the click has been handled, so the hint names the new state at once,
        // while the colour in the grid follows in the next frame.
        const int state = stateOf(cell);
        hint(ui, gridArea,
             name(cell) + " - " +
                 tr(state > 0      ? kStates[state]
                    : listed(cell) ? "default (on the sidebar now)"
                                   : "default (not available now)"),
             6);
    }
}

// --- Free units --------------------------------------------------------------------------------------------

void CheatMenu::drawDeliver(Ui& ui, World& world, const SDL_FRect& area, render::SpriteCache* sprites) {
    const float s = m_.unit;
    // Decides only the wording here, in the line on top and in the status; the orders sent below
    // are the same either way.
    const bool frigate = world.starportOpen(side_);
    std::string mode = tr(frigate ? "By starport frigate (no stock, price or 6-unit limits)"
                                  : "By carryall to the base (no starport)");
    if (const int waiting = world.cheatDeliveriesPending(side_); waiting > 0)
        mode += trf("  -  %d waiting for a trip", waiting);
    ui.text(ui.ellipsize(mode, area.w, m_.text), area.x, area.y, theme::kDim, m_.text);

    SDL_FRect gridArea{area.x, area.y + m_.line + 8 * s, area.w, 0};
    gridArea.h = area.y + area.h - m_.row - 12 * s - m_.line - 6 * s - gridArea.y;
    // Changes the counts and the pick through the references, up to 999 of a type, and gives the
    // name of the unit under the pointer, or an empty text, for which no click help is added.
    std::string under =
        countGrid(ui, world, gridArea, deliverScroll_, sprites, deliverCounts_, deliverPick_, 999);
    if (!under.empty()) under += tr("   (click +1, Shift+click -1)");

    const float y = area.y + area.h - m_.row;
    // In a small window the buttons take the whole row.
    const float steps = 4 * 76 * s + 116 * s,
                most = ui.textWidth(trf("Deliver %d units", 9999), m_.text) + 12 * s;
    // Room for the picked name is kept only if the "Deliver" button still fits its longest label.
    // At unit 1 the steps take 420; with a label of 200, a width of 1000 leaves 380, enough for
    // the 210, but 750 leaves 130 and the name gives way.
    const float before = area.w - steps - most >= 210 * s ? 210 * s : 0;
    // Without that room the value passed is negative, and the name goes below the grid.
    pickedName(ui, gridArea, y, before - 10 * s, deliverPick_, under);
    const bool picked = deliverPick_ >= 0;
    float x = area.x + before;
    for (const int step : {-10, -1, 1, 10}) {
        const std::string label = (step > 0 ? "+" : "") + std::to_string(step);
        if (ui.button({x, y, 70 * s, m_.row}, label, ButtonStyle::Normal, picked)) {
            int& count = deliverCounts_[static_cast<std::size_t>(deliverPick_)];
            // The picked index is valid here because the buttons are enabled only with a pick.
            // Steps that go past an end stop there: 5 with -10 becomes 0.
            count = std::clamp(count + step, 0, 999);
        }
        x += 76 * s;
    }
    // Summed after the step buttons, so the label and the enabled state include a step clicked in
    // this frame.
    const int sum = std::accumulate(deliverCounts_.begin(), deliverCounts_.end(), 0);
    if (ui.button({x, y, 110 * s, m_.row}, tr("Clear"), ButtonStyle::Normal, sum > 0)) deliverCounts_ = {};
    x += 116 * s;
    const float width = area.x + area.w - x;
    const std::string label = sum == 1 ? trf("Deliver %d unit", sum) : trf("Deliver %d units", sum);
    if (!ui.button({x, y, width, m_.row}, ui.ellipsize(label, width - 12 * s, m_.text),
                   ButtonStyle::Emphasised, sum > 0))
        return;
    // Sends one order per type with its count, skipping types that were not chosen.
    for (int type = 0; type < static_cast<int>(deliverCounts_.size()); ++type)
        if (const int count = deliverCounts_[static_cast<std::size_t>(type)]; count > 0)
            world.orderCheatDeliver(side_, type, count);
    status_ = frigate ? trf("%d units ordered for free (frigate)", sum)
                      : trf("%d units ordered for free (carryall)", sum);
    // Emptied once ordered, so that a second click does not send the same units again.
    deliverCounts_ = {};
}

} // namespace vyr::platform
