// How a network game ended, and by which rules it was played.
#include "platform/data/game_data.h"
#include "platform/menu/net/net_pages.h"
#include "platform/multiplayer/game_rules.h"

#include <algorithm>
#include <utility>

namespace vyr::platform {

using render::tr;

namespace {

// The sides of a mission wear the colours of their houses; only a partner with a base of his own chose one.
Colour colourOf(const game::MpStart& start, int index, int preset) {
    const game::MpPlayer& player = start.players[static_cast<std::size_t>(index)];
    if (!start.mission.empty() && start.sideOf(index) != start.coopPartnerSide())
        return swatchColour(0, player.house);
    return swatchColour(player.rgb, preset);
}

} // namespace

void NetPages::showResult(const game::MpStart& start, bool won, const game::ScoreInput* score) {
    // Start and score are copied, so the caller's objects may go once this returns. A null score
    // is remembered as scored = false, and the page then says "You left the game" whatever won
    // holds.
    ended_ = Ended{.start = start, .won = won, .scored = score != nullptr, .score = {}};
    if (score) ended_->score = *score;
    menu_.open(MenuPage::MpResult);
}

MenuResult NetPages::resultPage() {
    menu_.backdrop(menu_.backPicture_, 0.25f);
    if (!ended_) {
        menu_.open(MenuPage::Multiplayer);
        return {};
    }
    // These names bind by position to the fields of Ended. Swapping won and scored there would
    // still compile and exchange their meaning here.
    const auto& [start, won, scored, score] = *ended_;
    menu_.title(tr(!scored ? "You left the game" : won ? "Victory" : "Defeat"), 30, 18);
    menu_.keepTextsLow(11, 13);
    const float t = menu_.bodyScale_;
    const auto text = [&](const std::string& words, float x, float y, Colour colour, float width = 0,
                          Align align = Align::Left) {
        const SDL_FRect place = at(x, y, width, 0);
        // A width of 0 means no limit. Otherwise the words are cut to the width that at has
        // converted, not to the stage units passed in.
        ui_.text(width > 0 ? ui_.ellipsize(words, place.w, t) : words, place.x, place.y, colour, t, align);
    };

    constexpr const char* kHeads[]{"Killed", "Lost", "Destroyed", "Lost", "Spice"};
    constexpr float kColumns[]{142, 196, 242, 300, 348, 408}; // the last is the table's end
    float small = t;                                          // long words stay in their columns
    for (int i = 0; const char* head : kHeads) {
        const float width = at(0, 0, kColumns[i + 1] - kColumns[i] - 3, 0).w;
        // The tightest head sets the scale for all of them. "Killed" has 196 - 142 - 3 = 51 stage
        // units; a head twice as wide as its room halves the scale. The 1.0f keeps an empty text
        // from dividing by zero.
        small = std::min(small, t * width / std::max(ui_.textWidth(tr(head), t), 1.0f));
        ++i;
    }
    const auto head = [&](const char* words, float x, float y) {
        const SDL_FRect place = at(x, y, 0, 0);
        ui_.text(tr(words), place.x, place.y, theme::kDim, small);
    };
    ui_.panel(at(20, 52, 390, 300), theme::kPanel);
    head("Player", 42, 58);
    for (int i = 0; const char* words : kHeads) head(words, kColumns[i++], 58);
    head("units", kColumns[0], 70);
    head("buildings", kColumns[2], 70);
    for (int i = 0; i < std::ssize(start.players); ++i) {
        const game::MpPlayer& player = start.players[i];
        const int side = start.sideOf(i);
        // Counts belong to the side, so players who share one show the same numbers.
        const game::ScoreInput::SideScore& row = score.sides[side];
        const float y = 86 + 18 * static_cast<float>(i);
        if (scored && side == score.side && player.human)
            ui_.fill(at(22, y - 2, 386, 18), render::rgba(255, 200, 120, 26));
        // Without a score there is no side colour to read, so the player's own entry is used.
        ui_.fill(at(28, y + 2, 8, 8), colourOf(start, i, scored ? row.colour : player.colour));
        const std::string name =
            player.human ? player.name : std::string(tr("Computer")) + " - " + tr(houseName(row.house));
        text(name, 42, y, player.human ? theme::kText : theme::kDim, 97);
        int column = 0;
        // The order has to follow kHeads, since column only counts upwards.
        for (const int value :
             {row.unitsKilled, row.unitsLost, row.buildingsKilled, row.buildingsLost, row.spice})
            text(std::to_string(value), kColumns[column++], y, theme::kText);
    }

    ui_.panel(at(420, 52, 204, 300), theme::kPanel);
    text(tr("Rules of this game"), 428, 58, theme::kTitle);
    const auto rules = mpRulesRows(start);
    // 274 units reach from y = 74 to 348, just inside the panel's end at 352. Up to 21 rows keep
    // the step of 13; 30 rows get about 9.1.
    const float step = std::min(13.0f, 274 / static_cast<float>(rules.size())); // all stay on the panel
    float y = 74;
    for (const auto& [label, value] : rules) {
        const SDL_FRect row = at(428, y, 188, 0);
        // The label is first scaled towards 60% of the row and then cut if still too long; the
        // value has the other 40%, aligned right.
        const float narrow = ui_.scaleWithin(label, 0.6f * row.w, t);
        ui_.text(ui_.ellipsize(label, 0.6f * row.w, narrow), row.x, row.y, theme::kDim, narrow);
        ui_.text(ui_.ellipsize(value, 0.4f * row.w, t), row.x + row.w, row.y, theme::kText, t, Align::Right);
        y += step;
    }
    if (ui_.button(at(520, 367, 104, 22), tr("Continue"), ButtonStyle::Emphasised) ||
        std::exchange(ui_.back, false) || std::exchange(ui_.activate, false))
        menu_.open(MenuPage::Multiplayer);
    return {};
}

} // namespace vyr::platform
