// The lobby: who plays, as what, and whether all are ready.
#include "formats/data/player_colours.h"
#include "game/missions/coop.h"
#include "net/lobby_rules.h"
#include "platform/data/game_data.h"
#include "platform/menu/menu.h"
#include "platform/menu/net/lobby_pages.h"
#include "platform/multiplayer/net_text.h"
#include "rendezvous/room_code.h"

#include <SDL3/SDL_clipboard.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <utility>

namespace vyr::platform {

using net::FilesState;
using net::InternetTransport;
using net::LobbyMode;
using render::tr;
using render::trf;

namespace {

constexpr Colour kGood = render::rgba(140, 220, 120);
// Row n stands at 74 + 18n, so row 3 is at 128. The seats and the "x" buttons beside them both use
// these numbers and stay in line.
constexpr float kRowsTop = 74, kRowStep = 18;
constexpr int kChatField = 0; // of the page's fields

// A custom rgb goes before the preset, and 0 means that there is none. The mask keeps the preset
// within the eight names.
const char* colourName(const net::LobbyPlayer& row) {
    constexpr const char* kNames[]{"Blue", "Red", "Green", "Purple", "Grey", "Brown", "Gold", "White"};
    return tr(row.rgb ? "Custom" : kNames[row.colour & 7]);
}

// Counts the people above a row, without the row itself. The host gets 0 and the first person to
// join gets 1, even if a computer player stands between them; houseCell gives out the co-op roles
// by this number.
int humansBefore(const net::LobbyState& state, int row) {
    return static_cast<int>(
        std::ranges::count(state.rows.begin(), state.rows.begin() + row, true, &net::LobbyPlayer::human));
}

} // namespace

// References to the menu's ui_ and settings_ are kept, so the menu has to outlive this object, as
// do the fields, the games and the connection.
LobbyPages::LobbyPages(Menu& menu, TextFields& fields, GameChoice& games, NetConnect& connect)
    : menu_(menu), ui_(menu.ui_), settings_(menu.settings_), fields_(fields), games_(games),
      connect_(&connect) {}

// Turns the menu's stage units into screen units. Texts pass a width or height of 0 where only the
// position matters.
SDL_FRect LobbyPages::at(float x, float y, float w, float h) const {
    return menu_.onStage(x, y, w, h);
}

void LobbyPages::draw() {
    // What is typed without a click on the chat's line would press buttons, and Backspace leave the lobby.
    fields_.beginPage(ui_, page_ == Page::Seats ? kChatField : -1);
    View view;
    view.state = connect_->lobby();
    view.hosts = connect_->lobbyHost != nullptr;
    // The host is always row 0. A joined player's number may still be negative, which the code
    // below takes as having no seat yet.
    view.me = view.hosts ? 0 : connect_->lobbyClient->you;
    view.seats = lobbySeats(view.state);
    // The mean of both scales is rounded to half steps but never falls below the body scale.
    // Scales 2 and 1.4 give round(3.4) / 2 = 1.5.
    view.scale = std::max(std::round(ui_.labelScale + menu_.bodyScale_) / 2, menu_.bodyScale_);
    // beginPage above still used the page of the last pass; from here on page_ is the new one.
    // Whether it changed is kept for seatTable, which then treats the focus differently.
    const Page before = std::exchange(page_, wantedPage(view));
    pageOpened_ = page_ != before;
    if (pageOpened_) { // a key pressed just now was meant for the other one
        ui_.activate = false;
        ui_.focus = 0;
        // As long as this is not 0, seatTable does not shift the focus.
        ui_.focusHold = 2;
    }
    if (page_ != Page::Seats) fields_.stop(); // Enter is the page's, not the chat's
    switch (page_) {
    // Each other page returns at once, so the seats, the chat and the buttons of the lobby are
    // neither drawn nor can they be pressed behind it.
    case Page::Film: return moviePage(view.state);
    case Page::SharedBriefing: return briefingPage(view.state, true);
    case Page::Briefing: return briefingPage(view.state, false);
    case Page::Colour: return colourPage();
    case Page::Choice: return pickerPage();
    case Page::Seats: break;
    }
    offerOwnColour(view);

    const net::LobbySettings& settings = view.state.settings;
    menu_.title(std::string(tr("Lobby")) + "  -  " + gameTitle(settings), 30, 18, 44);
    menu_.keepTextsLow(11, 11);
    if (menu_.phoneUi()) view.scale = ui_.labelScale;
    // The widgets of the lobby are drawn with the lobby's own scale. The old one is put back at
    // the end, so a return added in between would leave the rest of the menu with the wrong size.
    const float labelScale = std::exchange(ui_.labelScale, view.scale);
    const SDL_FRect line = at(32, 44, connect_->online ? 466 : 580, 0);
    ui_.text(ui_.ellipsize(header(view), line.w, view.scale), line.x, line.y, theme::kDim, view.scale);
    if (view.hosts && connect_->online) copyLinkButton(at(504, 40, 120, 15));

    // The seats go first because seatTable may cancel the key press of this pass, and that must
    // also hold for the buttons of the panels after it.
    seatTable(view);
    filesPanel(view);
    chat(view);
    rulesPanel(view);
    bottomBar(view);
    ui_.labelScale = labelScale;
}

// What the lobby itself shows, a film or a shared briefing, goes before the page that the player
// has opened. The function also tidies up: it closes a page that no longer fits the game.
LobbyPages::Page LobbyPages::wantedPage(const View& view) {
    const net::LobbyState& state = view.state;
    const bool mission = state.settings.mode == LobbyMode::CoopMission,
               chooses = view.hosts && state.settings.savedGame == 0;
    // With no films running, both flags are cleared, so the next film starts from a clean state.
    if (!state.moviesActive) movieTried_ = moviePlays_ = false;
    // The host may change the mode or the game while a page is open. A briefing needs a mission,
    // and maps and missions can be chosen only by a host who is not resuming a saved game.
    if ((aside == Aside::Briefing && !mission) ||
        ((aside == Aside::Maps || aside == Aside::Missions) && !chooses))
        aside = Aside::None;
    if (mission && state.moviesActive) return Page::Film;
    if (mission && state.briefingActive) return Page::SharedBriefing;
    switch (aside) {
    case Aside::None: return Page::Seats;
    case Aside::Briefing: return Page::Briefing;
    case Aside::Colour: return Page::Colour;
    // Maps and missions are what is left, and they share the picker page.
    default: return Page::Choice;
    }
}

// --- How others find the game ------------------------------------------------------------------------------

std::string LobbyPages::header(const View& view) const {
    const std::string mode =
        std::string(tr(kMultiplayerModes[static_cast<int>(view.state.settings.mode)])) + "   ";
    // Row 0 is the host, so its name is what a joined player sees, together with the address he
    // connected to.
    if (!view.hosts)
        return mode + trf("Host: %s (%s)", view.state.rows[0].name.c_str(), connect_->targetText.c_str());
    if (connect_->online) return mode + roomLine(view.state);
    std::string addresses;
    for (const std::string& address : net::localAddresses())
        addresses += (addresses.empty() ? "" : ", ") + address;
    // When no address of the network is found, the loopback address is shown, which reaches this
    // computer only.
    return mode + trf("Others join: %s (UDP port %d)", addresses.empty() ? "127.0.0.1" : addresses.c_str(),
                      connect_->localPort);
}

std::string LobbyPages::roomLine(const net::LobbyState& state) const {
    const InternetTransport& online = *connect_->online;
    // Before the room is registered there is no code to show, so the line ends here.
    if (online.state != InternetTransport::InRoom)
        return tr("Registering the room with the online server...");
    std::string line = trf("Room code %s", corvane::displayRoomCode(online.region, online.roomCode).c_str()) +
                       "  (" + tr(online.room.publicRoom ? "public" : "private") + ")";
    if (!online.room.password.empty()) line += std::string(", ") + tr("password");
    bool far = false;
    // The first player is set off by blanks and the others by commas: the exchange hands out the
    // blanks once and leaves the comma behind.
    const char* before = "    ";
    for (const net::LobbyPlayer& row : state.rows) {
        // Computer players and people without a peer number have no connection to describe.
        if (!row.human || row.peer < 0) continue;
        line += std::exchange(before, ",  ") + row.name + ": " + onlinePeerLink(online, row.peer);
        // One player who is relayed and also slow is enough for the warning at the end of the
        // line. A slow direct path does not count.
        far |= online.path(row.peer) == InternetTransport::Relayed && online.rttMs(row.peer) >= kFarAwayMs;
    }
    return far ? line + "   " + tr("(relayed far away: expect more delay)") : line;
}

void LobbyPages::copyLinkButton(const SDL_FRect& rect) {
    const std::string link = connect_->inviteLink();
    // The button stays disabled until there is a link, so an empty text never reaches the
    // clipboard.
    if (!ui_.button(rect, tr("Copy invite link"), ButtonStyle::Normal, !link.empty())) return;
    SDL_SetClipboardText(link.c_str());
    menu_.showNotice(trf("Copied: %s", link.c_str()));
}
// --- The seats ---------------------------------------------------------------------------------------------

void LobbyPages::seatTable(const View& view) {
    ui_.panel(at(20, 56, 400, 168), theme::kPanel);
    // seatRow starts its cells at these same positions, so a column has to be moved in both
    // places.
    constexpr float kColumns[]{26, 140, 216, 280, 324, 372};
    for (int i = 0; const char* head : {"Player", "House", "Colour", "Team", "Position", "Ready"}) {
        const SDL_FRect place = at(kColumns[i++], 60, 0, 0);
        ui_.text(tr(head), place.x, place.y, theme::kDim, view.scale);
    }
    const bool changed = seatsShown_ != std::ssize(view.state.rows);
    seatsShown_ = static_cast<int>(std::ssize(view.state.rows));
    // Who comes or goes moves the others' buttons: a key pressed just now may mean another one.
    if (changed) ui_.activate = false;
    int fixed = 0; // the widgets before this one stay what they are
    for (int row = 0; row < std::ssize(view.state.rows); ++row) {
        seatRow(view, row);
        // The host's row comes first, so its widgets keep their numbers whoever joins or leaves.
        // Focus on them need not be corrected below.
        if (row == 0) fixed = ui_.widgetCount;
    }

    if (!view.hosts) return;
    // The keyboard stays on the button it was on, and never comes to another player's "x" by itself.
    const bool computers =
        view.state.settings.mode != LobbyMode::CoopMission && view.state.settings.savedGame == 0;
    // The "x" buttons take the numbers from first up to end, and end itself is the "Computer
    // player" button. With three rows and first at 10, the "x" buttons are 10 and 11, and end is
    // 12. rest is the first widget after this group in the last pass.
    const int first = ui_.widgetCount, end = first + seatsShown_ - 1, before = std::exchange(seatsEnd_, end),
              rest = before + std::exchange(computersOffered_, computers);
    // The numbers can also shift without a change in the count of rows, for example when a row
    // gets more or fewer buttons.
    const bool moved = changed || end != before;
    if (moved && !pageOpened_ && ui_.focusHold == 0) {
        // Focus behind the seats moves along with its widget: with end going from 12 to 13 and the
        // computer button offered both times, 15 becomes 15 + 13 + 1 - 13 = 16. Focus on the
        // computer button follows that button, and focus on another player's row or "x" goes back
        // to the first widget.
        if (ui_.focus >= rest)
            ui_.focus += end + computers - rest;
        else if (ui_.focus == before)
            ui_.focus = end;
        else if (ui_.focus >= fixed)
            ui_.focus = 0;
    }
    if ((moved || pageOpened_) && ui_.focus >= first && ui_.focus < end) ui_.focus = end;
    // The row is taken out only after the loop, so the rows do not shift while they are being
    // drawn. Row 0, the host, has no "x".
    int removed = -1;
    for (int row = 1; row < std::ssize(view.state.rows); ++row) {
        // Then the next player stands there. Computers differ in name, people may not.
        const net::LobbyPlayer& player = view.state.rows[row];
        if (ui_.button(at(402, kRowsTop + kRowStep * static_cast<float>(row), 14, 16), "x",
                       ButtonStyle::Quiet, true, 1, std::format("{} {}", player.name, player.peer)))
            removed = row;
    }
    if (removed > 0) connect_->lobbyHost->removeRow(removed);
    // The button is not drawn in a full table, but its number is still used up. The widgets after
    // it keep theirs, and the sums above, which count the button whenever computers are allowed,
    // stay right.
    if (computers && seatsShown_ == net::LobbyState::kMostRows)
        ui_.nextId(); // the last player's name stands there
    else if (computers && ui_.button(at(26, 204, 120, 16), std::string("+ ") + tr("Computer player"),
                                     ButtonStyle::Normal, connect_->lobbyHost->roomForComputer()))
        connect_->lobbyHost->addComputer();
}

// Draws a button or plain text and returns true only for a click. Text that is too wide shrinks to
// 85% at most and is then cut: in a room of 60, a width of 64 is scaled to about 0.94, while one
// of 100 gets 0.85 and an ellipsis. The max of 1 avoids a division by zero for empty text.
bool LobbyPages::cell(const View& view, float x, float y, float w, const std::string& text, bool clickable,
                      Colour colour) {
    const SDL_FRect rect = at(x, y, w, 16);
    if (clickable) return ui_.button(rect, text);
    const float room = rect.w - 3 * view.scale,
                s = view.scale *
                    std::clamp(room / std::max(ui_.textWidth(text, view.scale), 1.0f), 0.85f, 1.0f);
    ui_.text(ui_.ellipsize(text, room, s), rect.x + 3 * s, rect.y + (rect.h - ui_.textHeight(s)) / 2, colour,
             s);
    return false;
}

void LobbyPages::seatRow(const View& view, int index) {
    const net::LobbySettings& settings = view.state.settings;
    const net::LobbyPlayer& shown = view.state.rows[index];
    const bool own = index == view.me, resumed = settings.savedGame != 0;
    // A player sees his own wishes at once.
    net::LobbyPlayer row = own && !view.hosts ? connect_->lobbyClient->want : shown;
    // The cells below change only row. Comparing it with this at the end shows whether anything
    // was clicked.
    const net::LobbyPlayer before = row;
    const float y = kRowsTop + kRowStep * static_cast<float>(index), s = view.scale;
    const auto text = [&](const std::string& words, float x, float w, Colour colour) {
        const SDL_FRect place = at(x, y, w, 16);
        const float size = ui_.scaleWithin(words, place.w, s);
        ui_.text(ui_.ellipsize(words, place.w, size), place.x, place.y + (place.h - ui_.textHeight(size)) / 2,
                 colour, size);
    };
    if (own) ui_.fill(at(22, y - 1, 396, 18), render::rgba(255, 200, 120, 26));
    // Only people in a new game with a content hash have files to compare. Their names get 80
    // units instead of 110 to leave room for the files cell.
    const bool files = shown.human && settings.contentHash != 0 && !resumed;
    text(index == 0 ? shown.name + "  (" + tr("host") + ")" : trSeat(shown.name, shown.human), 26,
         files ? 80 : 110, shown.human ? theme::kText : theme::kDim);
    if (files) filesCell(view, index, y);

    if (houseCell(view, index, y, row)) { // colour, team and place are his own
        if (shown.human) {
            colourSwatch(at(216, y + 3, 10, 10), row);
            // This only opens the colour page; row itself is not changed here.
            if (cell(view, 228, y, 50, colourName(row), own, theme::kText)) chooseColour(row);
        } else {
            cell(view, 216, y, 60, "-", false, theme::kDim);
        }
        const int team = std::clamp(row.team, 0, 4);
        // Each click goes one team on, and after 4 comes 0, which is shown as "-". The host may
        // set the teams of computer players too, but not those of other people.
        if (cell(view, 280, y, 42, team ? std::to_string(team) : "-", own || (view.hosts && !shown.human),
                 theme::kText))
            row.team = (team + 1) % 5;
        // Positions count from 0 inside and from 1 on the screen; a negative one means a random
        // place.
        const std::string position = !shown.human       ? "-"
                                     : row.startPos < 0 ? tr("Random")
                                                        : std::to_string(row.startPos + 1);
        if (cell(view, 324, y, 46, position, own && shown.human, shown.human ? theme::kText : theme::kDim))
            nextPosition(view, index, row);
    }

    constexpr const char* kDifficulties[]{"Easy", "Normal", "Hard"};
    const auto state = [&](const std::string& words, Colour colour) { // a narrow column, beside "x"
        // The host's "x" begins at 402, so the text that starts at 372 has to end at 401.
        const float width = view.hosts && index > 0 ? 29 : 44;
        // The width of one stage unit on the screen turns the text's width into units. A text of
        // 50 units in a column of 29 lacks 21, so it may start at 351 instead of 372, where the
        // row leaves that space free.
        const float more = ui_.textWidth(words, s) / at(0, 0, 1, 0).w - width;
        // A computer's place is only a "-"; who resumes a game has none.
        const float extra = shown.human && !resumed ? 0 : std::clamp(more, 0.0f, 36.0f);
        text(words, 372 - extra, width + extra, colour);
    };
    // A missing save is reported before anything else, even for the host, because it keeps the
    // saved game from being resumed by this player.
    if (resumed && shown.human && !shown.hasSave)
        state(tr("No save"), theme::kBad);
    else if (index == 0)
        state(tr("Host"), theme::kDim);
    else if (!shown.human)
        state(trf("AI: %s", tr(kDifficulties[std::clamp(settings.difficulty, 0, 2)])), theme::kDim);
    else
        state(shown.ready ? tr("Ready") : "...", shown.ready ? kGood : theme::kDim);
    // Storing only real changes keeps the mere drawing of the page from marking the lobby as
    // changed on each pass.
    if (row != before) store(index, row);
}

// Returns whether the row has a colour, a team and a place of its own.
bool LobbyPages::houseCell(const View& view, int index, float y, net::LobbyPlayer& row) {
    const net::LobbySettings& settings = view.state.settings;
    const bool own = index == view.me;
    const int humans = humansBefore(view.state, index);
    // Returning false with the note tells seatRow to leave out colour, team and position, whose
    // space the note covers.
    const auto note = [&](const std::string& words) {
        cell(view, 137, y, 230, words, false, theme::kAccent);
        return false;
    };
    if (!row.human) {
        cell(view, 140, y, 70, tr("Random"), false, theme::kDim);
        return true;
    }
    if (settings.savedGame != 0) {
        const int seat = view.seats[index], count = static_cast<int>(settings.savedSeats.size());
        const std::string words = seat < 0 || seat >= count
                                      ? tr("No seat left")
                                      : trf("Plays %s (side %d)", settings.savedSeats[seat].name.c_str(),
                                            settings.savedSeats[seat].side + 1);
        // The search starts after the present seat and wraps round: from seat 2 of 4 it tries 3,
        // 0, 1, 2. Without a seat it starts at 0. Seats of computers and seats in use are passed
        // over, and if none is free the row stays as it was.
        if (cell(view, 140, y, 230, words, own, theme::kText))
            for (int step = 1; step <= count; ++step) {
                const int next = (std::max(seat, -1) + step) % count;
                if (!settings.savedSeats[next].human || std::ranges::contains(view.seats, next)) continue;
                row.savedSeat = next;
                break;
            }
        return false;
    }
    // Only the first person has a base of his own in this mode; everybody after him shares it.
    if (settings.mode == LobbyMode::CoopSkirmish && humans > 0) return note(tr("shares the host's base"));
    if (settings.mode == LobbyMode::CoopMission) {
        // The second person gets his own base if the mission has a side for a partner. His house
        // is fixed by the mission or, where partnerHouseFree is set, chosen from kCoopFreeHouses;
        // a house that does not fit is shown as house 0.
        if (humans == 1 && settings.coopMode == 2 && settings.partnerSide >= 0) {
            constexpr auto& kHouses = game::kCoopFreeHouses;
            const auto* house = std::ranges::find(kHouses, row.house);
            const int mission = settings.missionHouse,
                      shown = !settings.partnerHouseFree ? mission >= 0 && mission <= 2 ? mission : 0
                              : house == kHouses.end()   ? 0
                                                         : row.house;
            // The partner's colour may differ from the one he asked for, so a copy carries the
            // colour from partnerColour to the swatch and the colour page. row stays untouched
            // until he clicks.
            net::LobbyPlayer dressed = row;
            dressed.colour = net::partnerColour(settings, row.colour);
            if (cell(view, 140, y, 134, trf("Own base - %s", tr(houseName(shown))),
                     own && settings.partnerHouseFree, theme::kAccent)) {
                // Takes the next house of the list, and the first one after the last or when the
                // present house is not in it. That it was found must be tested first, before house
                // + 1 is formed.
                row.house = house == kHouses.end() || house + 1 == kHouses.end() ? kHouses[0] : house[1];
                row.colour = dressed.colour;
            }
            colourSwatch(at(282, y + 3, 10, 10), dressed);
            if (own && ui_.button(at(296, y, 24, 16), "...")) chooseColour(dressed);
            return false;
        }
        if (humans == 1 && settings.coopMode == 1 && settings.allySide >= 0)
            return note(trf("Ally - %s", tr(houseName(settings.allyHouse))));
        // Whoever has no side of his own plays the mission's side. Only those after the first
        // person are marked as sharing it.
        const std::string words = trf("Mission side - %s", tr(houseName(settings.missionHouse)));
        return note(humans == 0 ? words : words + "  (" + tr("shared") + ")");
    }
    if (cell(view, 140, y, 70, tr(kHouseNames[std::clamp(row.house, 0, 2)]), own, theme::kText))
        row.house = (row.house + 1) % 3;
    return true;
}

// Any rgb but 0 goes before the preset, as in colourName, so the name and the swatch agree.
Colour swatchColour(std::uint32_t rgb, int preset) {
    constexpr std::uint32_t kSwatches[]{0x3860d6, 0xce2c28, 0x30a040, 0x9646b6,
                                        0x969696, 0x8c6034, 0xe2b82e, 0xe6e6e6};
    return render::fromRgb(rgb ? rgb : kSwatches[preset & 7]);
}

void LobbyPages::colourSwatch(const SDL_FRect& rect, const net::LobbyPlayer& row) {
    ui_.fill(rect, swatchColour(row.rgb, row.colour));
    ui_.outline(rect, 0xff000000);
}

void LobbyPages::chooseColour(const net::LobbyPlayer& row) {
    // The page opens on the present colour; -1 stands for no preset, since a custom colour is none
    // of them. Setting aside makes wantedPage show the page on the next pass.
    colours.open(rowRgb(row), row.rgb ? -1 : row.colour);
    aside = Aside::Colour;
}

// A joined player gets a free preset; the colour that he once made himself is asked for once.
void LobbyPages::offerOwnColour(const View& view) {
    // The flag is set only when the first two tests are false. A joined player without a seat is
    // therefore looked at again on the next pass, and the offer is made once he has one.
    if (view.hosts || view.me < 0 || std::exchange(colourOffered_, true)) return;
    const auto rgb = static_cast<std::uint32_t>(settings_.customColour);
    net::LobbyPlayer want = connect_->lobbyClient->want;
    // Nothing is offered without a saved custom colour, over one already asked for, or in a
    // resumed game.
    if (rgb == 0 || want.rgb != 0 || view.state.settings.savedGame != 0) return;
    want.rgb = rgb;
    want.colour = formats::nearestPreset(rgb);
    store(view.me, want);
}

// Goes through -1, 0 and on up to count - 1, then back to -1 for random. With four places and
// another player on 1, a click on 0 leads to 2. Random is never taken, so count + 1 tries always
// find something.
void LobbyPages::nextPosition(const View& view, int index, net::LobbyPlayer& row) const {
    const int count = view.state.settings.mapPlayers;
    for (int tries = 0; tries <= count; ++tries) {
        row.startPos = row.startPos + 1 < count ? row.startPos + 1 : -1;
        bool taken = false;
        for (int i = 0; i < std::ssize(view.state.rows); ++i)
            taken |= i != index && row.startPos >= 0 && view.state.rows[i].startPos == row.startPos;
        if (!taken) return;
    }
}

// The host writes straight into the shared state, whatever the row. A joined player only notes his
// wish and marks it to be sent; index is not used then, which works because he can change no row
// but his own.
void LobbyPages::store(int index, const net::LobbyPlayer& row) {
    if (connect_->lobbyHost) {
        connect_->lobbyHost->state.rows[index] = row;
        connect_->lobbyHost->changed(false);
    } else {
        connect_->lobbyClient->want = row;
        connect_->lobbyClient->dirty = true;
    }
}

// --- Chat --------------------------------------------------------------------------------------------------

void LobbyPages::chat(const View& view) {
    const float s = view.scale;
    ui_.panel(at(20, 230, 400, 128), theme::kPanel);
    const SDL_FRect area = at(26, 234, 388, 98);
    const std::vector<net::LobbyChatLine>& lines = view.state.chat;
    // Drawing starts at the lower edge of the area and y moves up by the height of each message.
    float y = area.y + area.h;
    for (const auto& [author, text] : lines | std::views::reverse) { // the newest stands lowest
        const float x = area.x + ui_.textWidth(author + ": ", s);
        SDL_FRect place{x, y, area.x + area.w - x, area.h};
        // The first call only measures, so that the message can be placed above the one before it;
        // the second call below draws it.
        place.h = ui_.wrapped(text, place, theme::kText, s, 0, false).height;
        place.y = y -= place.h;
        // A message that would stick out at the top is left out whole, and the older ones would
        // stand higher still.
        if (y < area.y) break;
        ui_.text(author + ":", area.x, y, theme::kAccent, s);
        ui_.wrapped(text, place, theme::kText, s);
    }
    if (lines.empty())
        ui_.text(tr("Chat: click the line below, type, Enter sends."), area.x, area.y, theme::kDim, s);
    if (!fields_.field(ui_, at(26, 336, 388, 18), tr("Say"), chatLine_, kChatField, TextFields::kChatLine,
                       TextFields::Placeholder))
        return;
    if (view.hosts)
        connect_->lobbyHost->say(chatLine_);
    else
        connect_->lobbyClient->say(chatLine_);
    chatLine_.clear();
}

// --- Start and leave ---------------------------------------------------------------------------------------

void LobbyPages::bottomBar(const View& view) {
    const SDL_FRect line = at(130, 372, 380, 0);
    const auto note = [&](const std::string& words) {
        ui_.text(ui_.ellipsize(words, line.w, view.scale), line.x, line.y, theme::kDim, view.scale);
    };
    // Esc, "Cancel" and "Apply" have closed the page before it, perhaps with a double click.
    const bool read = ui_.hasStood({}, "lobby");
    const bool leave = ui_.button(at(20, 367, 100, 22), tr("Leave")) || std::exchange(ui_.back, false);
    const SDL_FRect main = at(520, 367, 104, 22);
    if (view.hosts) {
        // One text serves two ends: it tells the host what is still lacking, and when it is empty
        // the game can start.
        const std::string blocker = blockerText(view.state);
        note(blocker);
        if (ui_.button(main, tr("Start game"), ButtonStyle::Emphasised, blocker.empty()) && read)
            startGame(view.state);
    } else {
        // The player's own wish is used and not the host's answer, so the button and the hint
        // change as soon as he clicks.
        net::LobbyPlayer& want = connect_->lobbyClient->want;
        note(tr(want.ready ? "Waiting for the host to start the game..." : "Press Ready when you are set."));
        if (ui_.button(main, tr(want.ready ? "Not ready" : "Ready"),
                       want.ready ? ButtonStyle::Normal : ButtonStyle::Emphasised, view.me >= 0, 1,
                       want.ready ? "seat" : "")) {
            want.ready = !want.ready;
            connect_->lobbyClient->dirty = true;
        }
    }
    // A request to leave is only added and never taken back here, so it lasts until the code that
    // reads left has acted on it.
    left |= leave && read;
}

// The game does not always start at once. A new one may begin with a shared briefing or with
// films, and then the function returns after setting that off.
void LobbyPages::startGame(const net::LobbyState& state) {
    fields_.stop();
    net::LobbyHost& host = *connect_->lobbyHost;
    briefingScroll_ = 0;
    // The films are tried only if no briefing began. A resumed game skips both and starts
    // directly.
    if (state.settings.savedGame == 0 && (host.beginBriefing() || host.beginMovies())) return;
    if (!connect_->hostStart(menu_.dataDir_, 0)) menu_.showNotice(tr("The game could not start"));
}

} // namespace vyr::platform
