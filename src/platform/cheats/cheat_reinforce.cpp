// Units that arrive later, from a chosen edge of the map.
#include "game/world/world.h"
#include "platform/cheats/cheat_menu.h"

#include <algorithm>
#include <numeric>

namespace vyr::platform {

using game::World;
using render::tr;
using render::trf;

namespace {

// reinforceDelay_ is an index into this table, and drawReinforce() builds the list of choices from
// it in the same order, so entries can be added or changed here alone.
constexpr int kDelays[] = {0, 5, 10, 20, 30, 45, 60, 90, 120, 180, 300, 600, 900, 1200, 1800}; // seconds
// Holds for one type, not for the whole order. Both the grid and the -1 and +1 buttons keep to it.
constexpr int kMostOfAType = 200;

// Minutes and seconds with a leading zero: 65 gives "1:05". Minutes do not roll over into hours,
// so 3600 gives "60:00".
std::string clockText(std::uint32_t seconds) {
    const std::string rest = std::to_string(seconds % 60);
    return std::to_string(seconds / 60) + (rest.size() < 2 ? ":0" : ":") + rest;
}

} // namespace

// Spells the counts out as one entry per unit, in rising order of type: two of type 3 and one of
// type 7 become 3, 3, 7. A count must not be negative, as the cast would turn it into a huge
// number.
std::vector<std::uint8_t> CheatMenu::reinforceUnits() const {
    std::vector<std::uint8_t> units;
    for (std::size_t type = 0; type < reinforceCounts_.size(); ++type)
        units.insert(units.end(), static_cast<std::size_t>(reinforceCounts_[type]),
                     static_cast<std::uint8_t>(type));
    return units;
}

std::uint32_t CheatMenu::reinforceDelayTicks() const {
    // At 20 ticks a second, choice 4 (30 seconds) makes 600 ticks.
    return static_cast<std::uint32_t>(ticksPerSecond * kDelays[reinforceDelay_]);
}

std::string CheatMenu::timeText(std::uint32_t ticks) const {
    const auto rate = static_cast<std::uint32_t>(ticksPerSecond);
    // Rounds up, so that the last tick still shows "0:01" and not "0:00": at 20 ticks a second, 21
    // ticks give 40 / 20 = 2 seconds. The rate must not be zero.
    return clockText((ticks + rate - 1) / rate);
}

// Draws the unit grid on the left and the order on the right. An order for the base goes to the
// world from here; for a chosen drop point the method sets placingDrop_, keeps the counts for
// click() and returns true.
bool CheatMenu::drawReinforce(Ui& ui, World& world, const SDL_FRect& area, render::SpriteCache* sprites) {
    const float s = m_.unit;
    // The column takes 42% of the width up to 560 units, but not less than 300 units or half the
    // area, whichever is smaller. At unit 1, a width of 1000 gives 420 and a width of 500 gives
    // 250.
    const float columnW = std::max(std::min(300 * s, 0.5f * area.w), std::min(560 * s, 0.42f * area.w));
    const SDL_FRect left{area.x, area.y, area.w - columnW - 16 * s, area.h};
    ui.text(ui.ellipsize(tr("Click a unit: +1, Shift+click: -1"), left.w, m_.text), left.x, left.y,
            theme::kDim, m_.text);
    SDL_FRect gridArea{left.x, left.y + m_.line + 8 * s, left.w, 0};
    gridArea.h = left.y + left.h - m_.row - 12 * s - m_.line - 6 * s - gridArea.y;
    // Clicks in the grid change the counts and the pick through the references, so everything that
    // reads them comes after this call.
    const std::string under = countGrid(ui, world, gridArea, reinforceScroll_, sprites, reinforceCounts_,
                                        reinforcePick_, kMostOfAType);

    // Under the grid: the picked type and its count.
    const float bottom = area.y + area.h - m_.row;
    const float step = std::max(24 * s + ui.textWidth("+1", m_.text), 60 * s),
                clear = std::max(30 * s + ui.textWidth(tr("Clear"), m_.text), 100 * s);
    const float x = left.x + left.w - (12 * s + 2 * step + clear);
    const bool picked = reinforcePick_ >= 0;
    pickedName(ui, gridArea, bottom, x - 8 * s - left.x, reinforcePick_, under);
    for (const int change : {-1, 1}) {
        const SDL_FRect place{change < 0 ? x : x + step + 6 * s, bottom, step, m_.row};
        // The buttons are enabled only with a unit picked; the index below depends on that, since
        // reinforcePick_ is -1 otherwise.
        if (!ui.button(place, change < 0 ? "-1" : "+1", ButtonStyle::Normal, picked)) continue;
        int& count = reinforceCounts_[static_cast<std::size_t>(reinforcePick_)];
        count = std::clamp(count + change, 0, kMostOfAType);
    }
    int sum = std::accumulate(reinforceCounts_.begin(), reinforceCounts_.end(), 0);
    if (ui.button({x + 2 * step + 12 * s, bottom, clear, m_.row}, tr("Clear"), ButtonStyle::Normal,
                  sum > 0)) {
        reinforceCounts_ = {};
        // Keeps the summary and the order buttons further down in step with the emptied counts
        // within this frame.
        sum = 0;
    }

    // The column on the right: when, where from, and the order.
    const SDL_FRect right{area.x + area.w - columnW, area.y, columnW, area.h};
    std::vector<std::string> delays, edges;
    for (const int delay : kDelays)
        delays.push_back(delay == 0 ? tr("Now")
                                    : trf("in %s", clockText(static_cast<std::uint32_t>(delay)).c_str()));
    // The order matters: the index less one is what the world gets as the edge, with -1 for
    // "Nearest".
    for (const char* edge : {"Nearest", "North", "East", "South", "West"}) edges.push_back(tr(edge));
    float y = right.y;
    ui.choice({right.x, y, right.w, m_.row}, tr("When"), reinforceDelay_, delays);
    y += m_.row + 4 * s;
    ui.choice({right.x, y, right.w, m_.row}, tr("From edge"), reinforceEdge_, edges);
    y += m_.row + 8 * s;

    std::string summary = tr("No units picked");
    if (sum > 0) {
        // A flight carries 25 units, rounded up: 25 units need 49 / 25 = 1 flight, 26 need 50 / 25
        // = 2.
        const int flights = (sum + 24) / 25;
        summary = sum == 1       ? trf("%d unit (%d carryall): ", sum, flights)
                  : flights == 1 ? trf("%d units (%d carryall): ", sum, flights)
                                 : trf("%d units (%d carryalls): ", sum, flights);
        const char* comma = "";
        for (int type = 0; type < static_cast<int>(reinforceCounts_.size()); ++type) {
            const int count = reinforceCounts_[static_cast<std::size_t>(type)];
            if (count == 0) continue;
            summary += comma + std::to_string(count) + " " + name({type, false});
            comma = ", ";
        }
    }
    ui.text(ui.ellipsize(summary, right.w, m_.text), right.x, y, sum > 0 ? theme::kText : theme::kDim,
            m_.text);
    y += m_.line + 8 * s;

    const std::string house = houseOf(world, side_);
    // Each call moves y down by a row, so the buttons stand in the order of the calls. With no
    // units picked they are disabled.
    const auto button = [&](const std::string& label, ButtonStyle style) {
        const bool clicked = ui.button({right.x, y, right.w, m_.row},
                                       ui.ellipsize(label, right.w - 12 * s, m_.text), style, sum > 0);
        y += m_.row;
        return clicked;
    };
    // The position -1, -1 stands for no chosen point. If the world refuses the order, the counts
    // and the status stay as they were.
    if (button(trf("Order - drop at the %s base", house.c_str()), ButtonStyle::Emphasised) &&
        world.orderCheatReinforce(side_, reinforceUnits(), reinforceDelayTicks(), -1, -1,
                                  reinforceEdge_ - 1)) {
        status_ = trf("%d units ordered for %s (%s)", sum, house.c_str(),
                      delays[static_cast<std::size_t>(reinforceDelay_)].c_str());
        statusWantsRunNote_ = true;
        reinforceCounts_ = {};
    }
    y += 4 * s;
    const bool place = button(tr("Order - pick the drop point..."), ButtonStyle::Normal);
    placingDrop_ |= place;
    drawPending(ui, world, right, y + 8 * s);
    // The note is added once, while orders still wait in the world; clearing the flag keeps it
    // from being appended again in every frame.
    if (statusWantsRunNote_ && !world.pending.empty()) {
        status_ += tr(" (when the game runs)");
        statusWantsRunNote_ = false;
    }
    return place;
}

void CheatMenu::drawPending(Ui& ui, World& world, const SDL_FRect& area, float y) {
    const float s = m_.unit;
    const auto& waiting = world.cheats.reinforcements;
    const int count = static_cast<int>(waiting.size());
    ui.text(count == 0 ? std::string(tr("Pending - none")) : trf("Pending (%d)", count), area.x, y,
            theme::kDim, m_.text);
    y += m_.line + 4 * s;
    // The list gets shorter as units arrive or are cancelled. The pick then falls back to the last
    // entry, or to -1 when the list is empty, which disables the cancel button.
    pendingPick_ = std::min(pendingPick_, count - 1);
    const float bottom = area.y + area.h - m_.row, height = bottom - 6 * s - y;
    // With too little height the list is left out, while the heading and the button remain.
    if (height > 20 * s) {
        std::vector<ListRow> rows;
        for (const game::ScheduledReinforcement& record : waiting) {
            // The mask keeps the side used for the house name within 0 to 7; the label prints the
            // number as recorded.
            const std::string house = houseOf(world, record.side & 7);
            const int units = static_cast<int>(record.types.size());
            std::string label = units == 1 ? trf("%s (%d): %d unit", house.c_str(), record.side, units)
                                           : trf("%s (%d): %d units", house.c_str(), record.side, units);
            if (record.x >= 0) label += trf(" to %d,%d", record.x, record.y);
            const auto now = static_cast<int>(world.ticks);
            // The difference is taken only while the due tick lies ahead; otherwise it could be
            // negative and the cast would make it a huge time.
            rows.push_back(
                {label, now < record.dueTick
                            ? trf("in %s", timeText(static_cast<std::uint32_t>(record.dueTick - now)).c_str())
                            : tr("arriving")});
        }
        ui.list({area.x, y, area.w, height}, rows, pendingPick_, pendingScroll_);
    }
    const std::string label = ui.ellipsize(tr("Cancel selected"), area.w - 12 * s, m_.text);
    if (!ui.button({area.x, bottom, area.w, m_.row}, label, ButtonStyle::Normal, pendingPick_ >= 0)) return;
    // Names the reinforcement by its id, because positions in the list can shift before the order
    // is carried out.
    world.orderCheatCancelReinforcement(waiting[static_cast<std::size_t>(pendingPick_)].id);
    status_ = tr("Reinforcement cancelled");
}

} // namespace vyr::platform
