// Pages that take the lobby's place for a while: the briefing and its film, the colour, the choice of a game.
#include "formats/data/player_colours.h"
#include "game/missions/campaign.h"
#include "net/lobby_rules.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/lobby_pages.h"
#include "platform/sound/movies.h"

#include <algorithm>
#include <cmath>
#include <format>
#include <utility>

namespace vyr::platform {

using render::tr;
using render::trf;

namespace {

// Commas go only between names, so one name stays as it is and an empty list gives an empty
// string.
std::string joined(const std::vector<std::string>& names) {
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : ", ") + name;
    return text;
}

} // namespace

// Sets the mark in the row this client asks for, not in the lobby state, and flags the request as
// altered. On the host it does nothing: he reports through hostBriefed() and hostMovieDone()
// instead.
void LobbyPages::markOwnRow(bool net::LobbyPlayer::* mark) {
    if (!connect_->lobbyClient) return;
    connect_->lobbyClient->want.*mark = true;
    connect_->lobbyClient->dirty = true;
}

// Only the older game's campaign missions have one: "V3V1" is the third of the first house.
std::string LobbyPages::missionMovie(const std::string& mission, int& house) const {
    // In the order of the house numbers that parseCampaignMap() fills in: house 0 with number 3
    // gives "mve_briefing_velantis3".
    constexpr const char* kHouse[]{"velantis", "morvaskar", "ilvar"};
    int number = 0;
    // An empty result also covers a missing movie player. The callers test for it first and so
    // need no null check of their own before they use movies_.
    if (!menu_.movies_ || !game::parseCampaignMap(mission, house, number)) return "";
    return std::format("mve_briefing_{}{}", kHouse[house], number);
}

// Shared, this is a step before the mission that each player confirms with "Continue". Otherwise
// one player has opened it from the rules, and "Back" only closes it for him.
void LobbyPages::briefingPage(const net::LobbyState& state, bool shared) {
    menu_.backdrop(menu_.backPicture_, 0.6f);
    const std::string& name = state.settings.mission;
    const MissionInfo* mission = games_.missionInfo(name);

    const float t = menu_.bodyScale_, s = ui_.labelScale, unit = menu_.stageScale_, pad = 16 * unit;
    const SDL_FRect panel = at(40, 16, 560, 336);
    ui_.panel(panel, 0xe1070a0e);
    const float x = panel.x + pad, width = panel.w - 2 * pad;
    ui_.text(tr("MISSION BRIEFING"), x, panel.y + pad, theme::kAccent, t);
    ui_.text(ui_.ellipsize(missionTitle(state.settings), width, s + 1), x,
             panel.y + pad + ui_.textHeight(t) + 4 * t, theme::kTitle, s + 1);
    ui_.fill({x, panel.y + pad + 42 * unit, width, 1}, 0xb4346696);
    const float top = panel.y + pad + 50 * unit;
    const SDL_FRect area{x, top, width, panel.y + panel.h - top - pad};
    const std::string text =
        mission && !mission->briefing.empty() ? mission->briefing : tr("(No briefing text.)");
    const float scale = ui_.fitScale(text, area, {s, t});
    // The wheel is taken, not just read, so nothing drawn later in this frame scrolls with it. One
    // unit of it moves three text heights.
    if (ui_.hovered(area)) briefingScroll_ -= std::exchange(ui_.wheel, 0.0f) * 3 * ui_.textHeight(scale);
    briefingScroll_ += static_cast<float>(ui_.page) * area.h * 0.8f - ui_.touchScroll(area);
    // A first pass measures without drawing, so that the scroll position can be clamped before the
    // text is drawn. A text of 500 in an area of 300 scrolls from 0 to 200; one that fits stays at
    // 0.
    const float overflow =
        std::max(ui_.wrapped(text, area, theme::kText, scale, 0, false).height - area.h, 0.0f);
    briefingScroll_ = std::clamp(briefingScroll_, 0.0f, overflow);
    ui_.wrapped(text, area, theme::kText, scale, briefingScroll_);
    if (overflow > 0)
        ui_.text(tr("(scroll for more)"), panel.x + panel.w - pad,
                 panel.y + panel.h - pad / 2 - ui_.textHeight(t) / 2, theme::kDim, t, Align::Right);

    int house = 0;
    const std::string film = missionMovie(name, house);
    // 1 is "Each player" in the list of coopRows(). With no films, or films watched together, the
    // button is not drawn at all.
    const bool watchable = !film.empty() && state.settings.cutscenes == 1;
    const auto watch = [&](const SDL_FRect& rect, ButtonStyle style) {
        // A film that exists by name but is not available leaves the button visible and disabled.
        if (watchable && ui_.button(rect, tr("Watch cutscene"), style, menu_.movies_->available(film, house)))
            menu_.movies_->play(film, house, true);
    };
    if (!shared) {
        const bool back = ui_.button(at(40, 362, 110, 24), tr("Back"));
        watch(at(160, 362, 170, 24), ButtonStyle::Emphasised);
        if (back || std::exchange(ui_.back, false)) aside = Aside::None;
        return;
    }
    watch(at(40, 362, 120, 24), ButtonStyle::Normal);
    net::LobbyHost* host = connect_->lobbyHost.get();
    // The host sits in row 0. A client's number can be negative, hence the checks before it is
    // used as an index.
    const int me = host ? 0 : connect_->lobbyClient->you;
    // The next widget drawn gets this number, so none may come between here and "Continue". Done
    // only in the page's first frame, which leaves the focus free to move later.
    if (pageOpened_) ui_.focus = ui_.widgetCount; // on "Continue"
    bool continues = false;
    const bool briefed = me >= 0 && state.rows[me].briefed;
    if (briefed) {
        // Uses up the number "Continue" had: the focus then rests on nothing, and the buttons
        // below keep their numbers.
        ui_.nextId(); // Enter pressed once more is not meant for the next button
        const std::string names = joined(briefingWaitingFor(state));
        const SDL_FRect line = at(56, 338, 0, 0);
        ui_.text(ui_.ellipsize(names.empty() ? tr("Starting...") : trf("Waiting for %s...", names.c_str()),
                               width, t),
                 line.x, line.y, theme::kAccent, t);
    } else {
        continues = ui_.button(at(460, 362, 140, 24), tr("Continue"), ButtonStyle::Emphasised);
    }
    if (host && ui_.button(at(310, 362, 130, 24), tr("Cancel briefing"))) host->cancelBriefing();
    if (!host && ui_.button(at(170, 362, 100, 24), tr("Leave"))) left = true;
    if (continues || (!briefed && std::exchange(ui_.activate, false))) { // Enter, unless it was for a button
        if (host)
            host->hostBriefed();
        else
            markOwnRow(&net::LobbyPlayer::briefed);
    }
    // Dropped unused: the shared briefing is left by its buttons only.
    ui_.back = false;
}

// The film before a mission plays for all at once; whoever is done waits here.
void LobbyPages::moviePage(const net::LobbyState& state) {
    // Runs in each frame: starts the film once, waits until it no longer plays, then reports this
    // player as done. After that only the waiting text and the buttons remain.
    menu_.backdrop(menu_.backPicture_, 0.6f);
    net::LobbyHost* host = connect_->lobbyHost.get();
    const int me = host ? 0 : connect_->lobbyClient->you;
    const bool done = me >= 0 && state.rows[me].movieDone;
    if (!done) {
        // Without this mark the film would start again as soon as it ended.
        if (!std::exchange(movieTried_, true)) {
            int house = 0;
            const std::string film = missionMovie(state.settings.mission, house);
            // The order matters: only a film with a name proves that movies_ is set. If it cannot
            // play, moviePlays_ stays false and the player counts as done at once, so he holds
            // nobody up.
            moviePlays_ = !film.empty() && menu_.movies_->available(film, house) &&
                          menu_.movies_->play(film, house, true);
        }
        // A client comes here in each frame until the lobby state shows his mark; setting it again
        // does no harm.
        if (!moviePlays_ || !menu_.movies_->playing()) {
            if (host)
                host->hostMovieDone();
            else
                markOwnRow(&net::LobbyPlayer::movieDone);
        }
    }
    const float t = menu_.bodyScale_, pad = 16 * menu_.stageScale_;
    const SDL_FRect panel = at(120, 120, 400, 120);
    ui_.panel(panel, 0xe1070a0e);
    ui_.text(tr("MISSION CUTSCENE"), panel.x + pad, panel.y + pad, theme::kAccent, t);
    const std::vector<std::string> waiting = moviesWaitingFor(state);
    std::string text = trf("Waiting for %s...", joined(waiting).c_str());
    // Until the own mark is in the state, no names are shown. Once it is, a single name left in a
    // lobby of two must be the partner's.
    if (waiting.empty() || !done)
        text = tr("Starting...");
    else if (waiting.size() == 1 && state.rows.size() <= 2)
        text = tr("Waiting for your partner...");
    ui_.wrapped(
        text,
        {panel.x + pad, panel.y + pad + 34 * menu_.stageScale_, panel.w - 2 * pad, 40 * menu_.stageScale_},
        theme::kText, t);
    ui_.nextId(); // so that the key which ended the film ends nothing else
    if (host && ui_.button(at(310, 202, 150, 24), tr("Cancel cutscene"))) {
        host->cancelMovies();
        // Cancelling for the lobby does not rely on the host's own film being stopped by it. The
        // button is there without a movie player too, hence the check.
        if (menu_.movies_) menu_.movies_->stop();
    }
    if (!host && ui_.button(at(170, 202, 100, 24), tr("Leave"))) left = true;
    ui_.back = false;
}

void LobbyPages::colourPage() {
    menu_.backdrop(menu_.backPicture_, 0.4f);
    menu_.title(tr("Choose your colour"), 30, 18);
    menu_.keepTextsLow(11, 12);
    const net::LobbyState state = connect_->lobby();
    const int me = connect_->lobbyHost ? 0 : connect_->lobbyClient->you;
    if (me < 0) {
        aside = Aside::None;
        return;
    }
    // The picker calls this for a preset (0 or more) or for an own colour (negative preset). An
    // empty verdict means that the colour may be taken.
    const auto judge = [&](std::uint32_t rgb, int preset) -> ColourPicker::Verdict {
        if (preset >= 0) {
            if (colourFree(state, me, preset)) return {};
            // Tested once more, as the colour found need not be free; then 0 is passed instead of
            // a suggestion.
            const int free = firstFreeColour(state, me);
            return {"Another player or a mission side already has this colour.",
                    colourFree(state, me, free) ? formats::presetRgb(free) : 0};
        }
        constexpr const char* kMessages[]{"", "Too dark: your units would vanish against the sand.",
                                          "Too pale: your units would wash out.",
                                          "Too grey: pick a colour with more colour in it.",
                                          "Practically the same as another player's colour."};
        const formats::CustomColourCheck check = colourVerdict(state, me, rgb);
        // The check's verdict is the index into the messages, 0 being no objection. The clamp
        // keeps other values inside the table.
        return {kMessages[std::clamp(check.verdict, 0, 4)], check.suggestion};
    };
    const ColourPicker::Result result =
        colours.draw(ui_, [this](float x, float y, float w, float h) { return at(x, y, w, h); }, judge);
    if (result == ColourPicker::Result::Choosing) return;
    // Choosing and cancelling both end the page, so this comes before they part.
    aside = Aside::None;
    if (result == ColourPicker::Result::Cancel) return;
    // Starts from the whole row, so that only the colour changes. A client's is the one he last
    // asked for, which the lobby state may not show yet.
    net::LobbyPlayer row = connect_->lobbyHost ? state.rows[0] : connect_->lobbyClient->want;
    // An rgb of 0 stands for a preset colour. An own colour also gets the nearest preset, which is
    // worked out from the rgb set just before.
    row.rgb = colours.preset < 0 ? colours.rgb() : 0;
    row.colour = colours.preset < 0 ? formats::nearestPreset(row.rgb) : colours.preset;
    settings_.skirmishColour = row.colour;
    settings_.customColour = static_cast<int>(row.rgb);
    menu_.dirty = true;
    store(me, row);
}

// One page for maps and missions, told apart by aside. rulesPanel() opens it for the host only and
// sets the row and scroll position beforehand.
void LobbyPages::pickerPage() {
    menu_.backdrop(menu_.backPicture_, 0.4f);
    const bool mission = aside == Aside::Missions;
    menu_.title(tr(mission ? "Choose a mission" : "Choose a map"), 30, 18);
    const std::vector<GameChoice::Entry> list = games_.entries(mission);
    const bool picked = games_.list(at(28, 52, 330, 300), list, pickerRow_, pickerScroll_);
    if (picked) ui_.pressedId = -1; // a double click ends on the next page
    // The same row number indexes the list and the maps or missions behind it, so entries() has to
    // keep their order.
    if (!list.empty()) {
        games_.preview(mission ? games_.missions()[pickerRow_].name : games_.maps()[pickerRow_].mapFile,
                       mission, at(372, 52, 250, 130));
        ui_.wrapped(games_.summary(mission, pickerRow_) + "\n" + list[pickerRow_].group,
                    at(372, 188, 250, 80), theme::kDim, menu_.bodyScale_);
    }
    bool choose = ui_.button(at(520, 367, 104, 22), tr("Choose"), ButtonStyle::Emphasised, !list.empty());
    const bool cancel = ui_.button(at(20, 367, 100, 22), tr("Cancel")) || std::exchange(ui_.back, false);
    choose |= picked || std::exchange(ui_.activate, false); // Enter, unless it was for "Cancel"
    if (!choose && !cancel) return;
    aside = Aside::None;
    // The button is disabled for an empty list, but Enter can still choose; without this check the
    // row would index nothing.
    if (!choose || list.empty()) return;
    net::LobbyHost& host = *connect_->lobbyHost;
    // Remembered so that rulesPanel() opens the page on this row next time.
    games_.chosen(mission) = pickerRow_;
    if (mission)
        games_.missionInto(host.state.settings, pickerRow_);
    else
        games_.mapInto(host.state.settings, pickerRow_);
    // Only after the new map or mission is in the settings. The true marks a change to the rules
    // of play, as in rulesPanel().
    host.fitToMap();
    host.changed(true);
}

} // namespace vyr::platform
