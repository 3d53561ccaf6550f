// What a network game shows over the battlefield: notices, votes, who is waited for, chat, the players, and
// the menu.
#include "net/clock.h"
#include "platform/base/environment.h"
#include "platform/multiplayer/net_text.h"
#include "platform/session/net_play.h"
#include "platform/session/session.h"
#include "platform/ui/modern_text.h"
#include "render/text/translate.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::platform {

using net::NetSession;
using render::rgba;
using render::tr;
using render::trf;

namespace {

constexpr Colour kPanel = rgba(30, 20, 13, 214), kAmber = rgba(240, 180, 84), kStop = rgba(240, 110, 90),
                 kTitle = rgba(255, 214, 140), kBody = rgba(238, 224, 196), kDim = rgba(176, 156, 124);
// How long the authority must have waited before panel offers Drop buttons. The hint before that
// divides the same constant by 1000 and so reads 15 s, which keeps text and behaviour in step.
constexpr std::uint64_t kMayDropMs = 15'000;
// A count of pauses left at or above this stands for no limit: the panel and the menu then leave
// the number out, and the board shows a dash.
constexpr int kUnlimited = 9999;

// The mask keeps the index within the eight rows, so player 8 shares the colour of player 0 and no
// player number reads outside the table. An alpha from 0 to 1 becomes 0 to 255; 0.5 gives 127.
Colour playerColour(int player, float alpha = 1) {
    static constexpr int kColours[8][3]{{255, 214, 90}, {90, 220, 255},  {255, 120, 220}, {150, 255, 120},
                                        {255, 150, 90}, {190, 160, 255}, {255, 255, 255}, {120, 255, 210}};
    const auto& [red, green, blue] = kColours[player & 7];
    return rgba(red, green, blue, static_cast<int>(255 * alpha));
}

// The program's own font and scales while it lives.
struct OverlayText {
    // Swaps the label scale in and keeps the old one for the destructor. These objects have to be
    // scoped like a stack: the one made last must go first, or a wrong scale is put back.
    explicit OverlayText(Ui& theUi, float label)
        : ui(theUi), modern(theUi), scale(std::exchange(theUi.labelScale, label)) {}
    ~OverlayText() { ui.labelScale = scale; }
    // A copy would put the scale back a second time, at a moment when somebody else may have set
    // it.
    OverlayText(const OverlayText&) = delete;
    OverlayText& operator=(const OverlayText&) = delete;

    Ui& ui;
    const ModernText modern;
    const float scale;
};

} // namespace

void NetPlay::draw(Ui& ui) {
    // Read once, at the first draw; a later change of the variable has no effect while the program
    // runs.
    static const bool boardAlways = !environment("VYR_MP_BOARD").empty();
    // Empties the list so that drawPanel can fill it anew. If no panel is drawn it stays empty,
    // and no click area is left behind from the last frame.
    const std::vector<Button> before = std::exchange(buttons_, {});
    const OverlayText text(ui, Ui::labelScaleFor(game_.outputWidth, game_.outputHeight));
    // The open menu says itself who paused, and resumes.
    if (!game_.paused || !session_.paused || !stopText_.empty()) drawPanel(ui, panel(net::clockMs()));
    // Button::does compares each old button with the new one in its place. When the row differs in
    // length or in any pair, buttonsFrom_ moves to patience milliseconds from now, counted in
    // nanoseconds: a patience of 300 adds 300,000,000. An unchanged row leaves the time alone,
    // otherwise it would be pushed on with every frame.
    if (!std::ranges::equal(before, buttons_, &Button::does))
        buttonsFrom_ = SDL_GetTicksNS() + ui.patience * 1'000'000;
    drawNotices(ui);
    if (showBoard_ || boardAlways) drawBoard(ui);
}

// --- The panel in the middle -------------------------------------------------------------------------------

NetPlay::Panel NetPlay::panel(std::uint64_t now) const {
    const std::vector<int> waiting = session_.waitingPlayers();
    Panel panel;
    // The place stays empty here, since only drawPanel knows the layout. A player of -1 means that
    // the action is aimed at nobody in particular.
    const auto button = [&](std::string label, Button::Action action, int player = -1) {
        panel.buttons.emplace_back(std::move(label), Button{{}, action, player});
    };
    // The first case that holds wins: a stopped game hides a pause, a pause hides a vote, and a
    // vote hides the waiting. If none holds the title stays empty, which drawPanel takes as
    // nothing to show.
    if (!stopText_.empty()) {
        panel.title = tr(session_.state == NetSession::Desynced ? "DESYNC" : "GAME OVER");
        panel.body = stopText_ + "  " + tr("Esc: menu");
    } else if (session_.paused) {
        panel.title = trf("Paused by %s", session_.playerName(session_.pausedBy).c_str());
        const int left = session_.pausesLeft(session_.localPlayer);
        panel.body = left >= kUnlimited ? tr("Pauses left: unlimited.") : trf("Pauses left: %d.", left);
        // A negative time means that no limit runs, so the sentence is left out. 125,000 ms reads
        // 2:05: 125,000 / 60,000 is 2, and 125 seconds modulo 60 leave 5.
        if (const std::int64_t ms = session_.pauseTimeLeftMs(now); ms >= 0)
            panel.body += " " + trf("The game goes on by itself in %d:%02d.", static_cast<int>(ms / 60'000),
                                    static_cast<int>(ms / 1000 % 60));
        panel.body += std::string(" ") + tr("Space or Resume continues for everybody.");
        if (session_.start.ordersWhilePaused)
            panel.body +=
                std::string(" ") + tr("Tactical pause: you can give orders; they run when the game goes on.");
        button(tr("Resume"), Button::Resume);
    } else if (session_.voteRequester >= 0 && session_.state == NetSession::Running) {
        panel.title = trf("%s asks for a pause", session_.playerName(session_.voteRequester).c_str());
        const bool own = session_.voteRequester == session_.localPlayer;
        panel.body = tr(own              ? "Waiting for the other players to accept..."
                        : session_.voted ? "You answered. Waiting for the others..."
                                         : "Every player must accept. No answer in 20 s declines it.");
        // Who asked, or has answered already, sees the text without buttons, so nobody can answer
        // twice from here.
        if (!own && !session_.voted) {
            button(tr("Accept"), Button::Accept);
            button(tr("Decline"), Button::Decline);
        }
    } else if (const std::string names = session_.waitingFor(now); !names.empty()) {
        // Whole seconds, rounded down: at 14,999 ms the panel still says 14 s and gives the hint.
        // One millisecond later the hint goes and the authority gets one Drop button for each
        // player waited for.
        const std::uint64_t waited = session_.waitedMs(now);
        panel.title = trf("Waiting for %s...", names.c_str());
        panel.body = trf("%u s", static_cast<unsigned>(waited / 1000));
        if (session_.authority() && waited < kMayDropMs)
            panel.body += "  -  " + trf("you can drop a player after %u s", unsigned{kMayDropMs / 1000});
        if (session_.authority() && waited >= kMayDropMs)
            for (const int player : waiting)
                button(trf("Drop %s", session_.playerName(player).c_str()), Button::Drop, player);
    }
    return panel;
}

void NetPlay::drawPanel(Ui& ui, const Panel& panel) {
    if (panel.title.empty()) return;
    const auto w = static_cast<float>(game_.outputWidth), h = static_cast<float>(game_.outputHeight);
    const float b = game_.pageScale(), s = ui.labelScale, pad = 12 * b, width = std::min(560 * b, w - 32 * b),
                titleHeight = ui.textHeight(s + 1);
    // A measuring pass: the trailing false keeps it from drawing, and the height of 10,000 leaves
    // room for any body. Width and scale have to match the drawing call below, or the text would
    // break into other lines than the panel was sized for.
    const float bodyHeight =
        ui.wrapped(panel.body, {0, 0, width - 2 * pad, 10'000}, kBody, b, 0, false).height;
    // The 34 for a row of buttons is their height of 26 plus a gap of 8 to the body.
    const float height = 2 * pad + titleHeight + 6 * b + bodyHeight + (panel.buttons.empty() ? 0 : 34 * b);
    const float top = game_.paused ? 0.02f : 0.12f; // above the menu
    const SDL_FRect rect{std::round((w - width) / 2), std::round(top * h), width, height};
    const bool stop = !stopText_.empty();
    ui.panel(rect, kPanel);
    ui.outline(rect, stop ? kStop : kAmber);
    // Long names make the title smaller, though no smaller than what follows.
    const float fits = (s + 1) * (width - 2 * pad) / ui.textWidth(panel.title, s + 1),
                size = std::clamp(fits, b, s + 1);
    ui.text(ui.ellipsize(panel.title, width, size), rect.x + width / 2, rect.y + pad, stop ? kStop : kTitle,
            size, Align::Centre);
    ui.wrapped(panel.body,
               {rect.x + pad, rect.y + pad + titleHeight + 6 * b, width - 2 * pad, bodyHeight + 4}, kBody, b);
    float x = rect.x + pad;
    for (const auto& [label, button] : panel.buttons) {
        const SDL_FRect place{x, rect.y + height - pad - 26 * b,
                              std::min(220 * b, ui.textWidth(label, s) + 30 * b), 26 * b};
        const bool first = button.action == Button::Resume || button.action == Button::Accept;
        ui.button(place, label, first ? ButtonStyle::Emphasised : ButtonStyle::Normal); // clicks: handleEvent
        // The rectangle kept is the one just drawn, so clicks are tested against what is on the
        // screen. The target player travels with it, which is how a Drop button knows whom it
        // means.
        buttons_.push_back({place, button.action, button.player});
        x += place.w + 8 * b;
    }
}

void NetPlay::drawNotices(Ui& ui) {
    const float b = game_.pageScale(), h = static_cast<float>(game_.outputHeight),
                widest = std::min(640 * b, 0.55f * static_cast<float>(game_.outputWidth));
    // The wrap width is 16 * b less than the widest box. Measuring and drawing both go through
    // this, so they break lines alike.
    const auto place = [&](float x, float y) { return SDL_FRect{x, y, widest - 16 * b, h}; };
    const auto heightOf = [&](std::string_view text) {
        return 3 * b + ui.wrapped(text, place(0, 0), 0, b, 0, false).height;
    };
    // Changes every half second, so the cursor blinks once a second.
    const char* cursor = net::clockMs() / 500 % 2 ? "_" : " ";
    const std::string typed = std::string(tr("Say:")) + " " + chatText_ + cursor;
    // Room for the chat line is counted even while chat is closed, so opening it doesn't push the
    // notices up. Of the 12 * b, 4 are the gap above the line, 4 its extra height and 4 the margin
    // below.
    float needed = heightOf(typed) + 12 * b;
    for (const Notice& notice : notices_) needed += heightOf(notice.text) + 3 * b;
    // Starts at 60 % of the height and moves up only when the list would run off the bottom. With
    // h = 1000, a need of 300 starts at 600, and a need of 500 starts at 500.
    float y = std::min(0.6f * h, h - needed);
    for (const Notice& notice : notices_) {
        const float height = heightOf(notice.text);
        const float width = std::min(ui.textWidth(notice.text, b) + 16 * b, widest);
        ui.fill({12 * b, y, width, height}, rgba(20, 13, 8, 190));
        ui.fill({12 * b, y, 3 * b, height}, kAmber);
        ui.wrapped(notice.text, place(21 * b, y + 3 * b), rgba(255, 232, 180), b);
        y += height + 3 * b;
    }
    if (!chatOpen_) return;
    const SDL_FRect line{12 * b, y + 4 * b, widest, heightOf(typed) + 4 * b};
    ui.panel(line, kPanel);
    ui.outline(line, kAmber);
    ui.wrapped(typed, place(20 * b, y + 9 * b), kBody, b);
}

// --- The players -------------------------------------------------------------------------------------------

void NetPlay::drawBoard(Ui& ui) {
    const game::MpStart& start = session_.start;
    const auto w = static_cast<float>(game_.outputWidth), h = static_cast<float>(game_.outputHeight);
    const float b = game_.pageScale(), pad = 12 * b, row = 7 * b + ui.textHeight(b),
                width = std::min(560 * b, w - 32 * b);
    // The two extra rows are the title and the column heads. A new line on the board has to be
    // added here too, or the last player falls out of the panel.
    const float height = 2 * pad + static_cast<float>(start.players.size() + 2) * row + 4 * b;
    const SDL_FRect rect{std::round((w - width) / 2), std::round(std::min(0.4f * h, h - height)), width,
                         height};
    ui.panel(rect, kPanel);
    ui.outline(rect, kAmber);
    const float right = rect.x + width - pad;
    ui.text(tr("Players"), rect.x + pad, rect.y + pad, kTitle, b + 1);
    const unsigned delay = session_.inputDelay;
    // Ticks are turned into milliseconds by the session's own rate: 3 ticks at 20 a second are 150
    // ms.
    std::string timing = trf("Input delay %u ticks (%u ms)%s", delay, delay * 1000 / session_.ticksPerSecond,
                             start.autoDelay ? (std::string(" - ") + tr("adaptive")).c_str() : "");
    // Differences of up to half a percent stay hidden, so the line doesn't flicker around 100 %. A
    // pace of 0.97 reads 97 %.
    if (const double pace = session_.pace(); std::abs(pace - 1) > 0.005)
        timing += "  " + trf("pace %d%%", static_cast<int>(std::lround(100 * pace)));
    ui.text(ui.ellipsize(timing, 0.6f * width, b), right, rect.y + pad + 2 * b, kDim, b, Align::Right);

    const float columns[]{rect.x + pad, rect.x + 0.38f * width, rect.x + 0.52f * width,
                          rect.x + 0.74f * width};
    float y = rect.y + pad + row + 4 * b;
    for (int i = 0; const char* title : {"Player", "Side", "State", "Ping"})
        ui.text(tr(title), columns[i++], y, kDim, b);
    ui.text(tr("Pauses"), right, y, kDim, b, Align::Right);
    for (int i = 0; i < std::ssize(start.players); ++i) {
        const game::MpPlayer& player = start.players[static_cast<std::size_t>(i)];
        // The index into start.players is also the player number the session uses, so the list
        // must not be sorted or filtered here. With kNever as the tick, activeAt tells whether the
        // player is in for good or has a departure on record.
        const bool own = i == session_.localPlayer,
                   left = player.human && !session_.activeAt(i, NetSession::kNever);
        y += row;
        if (own) ui.fill({rect.x + 4 * b, y - 2 * b, width - 8 * b, row}, rgba(255, 200, 120, 26));
        // Cut to end 6 * b before the Side column, which starts at 0.38 of the width.
        ui.text(ui.ellipsize(trSeat(player.name, player.human), 0.38f * width - pad - 6 * b, b), columns[0],
                y, player.human ? playerColour(i) : kDim, b);
        ui.text(std::to_string(start.sideOf(i) + 1), columns[1], y, kBody, b);
        // The order matters: a seat without a human is never shown as left, and a player who has
        // left shows that even in the viewer's own row.
        const char* state = !player.human ? "Computer"
                            : left        ? start.takeover ? "Left (computer)" : "Left"
                            : own         ? "You"
                                          : "Playing";
        ui.text(tr(state), columns[2], y, kBody, b);
        // Ping and pauses exist for humans only; the row ends here for a computer player.
        if (!player.human) continue;
        if (!own && !left) {
            // Negative means no measurement yet, shown as a dim dash. The bounds belong to the
            // worse class: 80 ms is already yellow and 200 ms already red.
            const int ping = session_.rttMs(i);
            const Colour colour = ping < 0     ? kDim
                                  : ping < 80  ? rgba(140, 220, 120)
                                  : ping < 200 ? rgba(230, 200, 90)
                                               : kStop;
            ui.text(ping < 0 ? "-" : trf("%d ms", ping), columns[3], y, colour, b);
        }
        const int pauses = session_.pausesLeft(i);
        ui.text(pauses >= kUnlimited ? "-" : std::to_string(pauses), right, y, kBody, b, Align::Right);
    }
}

// --- In the battlefield ------------------------------------------------------------------------------------

void NetPlay::drawName(Ui& ui, int player, float x, float y, float alpha) {
    // The y given is the lower edge: the name ends 2 * b above it. Callers pass the top of their
    // mark, so the two don't overlap.
    const float b = game_.pageScale();
    ui.text(session_.playerName(player), x, y - ui.textHeight(b) - 2 * b, playerColour(player, alpha), b,
            Align::Centre);
}

void NetPlay::drawMarkers(Ui& ui) {
    if (markers_.empty() && pings_.empty()) return;
    // Keeps the current label scale; only the font is wanted here.
    const OverlayText text(ui, ui.labelScale);
    const render::DrawStateGuard state(game_.renderer_);
    SDL_SetRenderDrawBlendMode(game_.renderer_, SDL_BLENDMODE_BLEND);
    const std::uint64_t now = net::clockMs();
    const float zoom = game_.in3d() ? 1 : game_.camera.zoom;
    const float b = game_.pageScale();
    const auto colour = [&](int player, float alpha) {
        const Colour c = playerColour(player, alpha);
        SDL_SetRenderDrawColor(game_.renderer_, render::redOf(c), render::greenOf(c), render::blueOf(c),
                               static_cast<Uint8>(c >> 24));
    };

    std::vector<SDL_FPoint> named;
    for (const Marker& marker : markers_) {
        const game::Unit* unit = game_.world->unit(marker.side, marker.unit);
        float x = 0, y = 0;
        // The unit may have died since the order, so it is looked up anew in each frame. Expired
        // markers have to be skipped before the subtraction below, which is unsigned and would
        // wrap to a huge time left. Positions are fixed point with 16 fraction bits: 98,304 is
        // 1.5.
        if (!unit || marker.until <= now ||
            !game_.worldToScreen(static_cast<float>(unit->x) / 65536, static_cast<float>(unit->y) / 65536, x,
                                 y))
            continue;
        // Full strength until the last 400 ms, then down to nothing: with 200 ms left it is 0.5 *
        // 0.9 = 0.45.
        const float alpha = std::min(1.0f, static_cast<float>(marker.until - now) / 400) * 0.9f;
        colour(marker.player, alpha);
        // Draws four corner brackets. The signs pick the corner, and each line runs back towards
        // the middle. At zoom 2 the corners lie 26 and 27 pixels out, with arms of 10.
        for (const float half : {13 * zoom, 13 * zoom + 1}) // two pixels thick
            for (const float sx : {-1.0f, 1.0f})
                for (const float sy : {-1.0f, 1.0f}) {
                    const float cx = x + sx * half, cy = y + sy * half;
                    SDL_RenderLine(game_.renderer_, cx, cy, cx - sx * 5 * zoom, cy);
                    SDL_RenderLine(game_.renderer_, cx, cy, cx, cy - sy * 5 * zoom);
                }
        // Units ordered as a group stand close together, and their names would cover each other.
        // The first marker of a cluster gets the name; the others keep only their brackets, drawn
        // above.
        const bool crowded = std::ranges::any_of(named, [&](const SDL_FPoint& other) {
            return std::abs(other.x - x) < 60 * b && std::abs(other.y - y) < 24 * b;
        });
        if (crowded) continue;
        named.push_back({x, y});
        drawName(ui, marker.player, x, y - 13 * zoom, alpha);
    }

    for (const Ping& ping : pings_) {
        float x = 0, y = 0;
        if (!game_.worldToScreen(ping.x, ping.y, x, y)) continue;
        // The age is in seconds. A ping stays at full strength for 3 s and is gone at 4 s; at 3.25
        // s the fade is 0.75.
        const float age = static_cast<float>(now - ping.at) / 1000, fade = std::clamp(4 - age, 0.0f, 1.0f),
                    size = std::max(0.6f, zoom);
        // Three rings a third of a second apart in their cycle. Each grows from 6 to 40 in one
        // second while it fades, then starts over; halfway its radius is 23.
        for (const float offset : {0.0f, 0.33f, 0.66f}) {
            const float phase = std::fmod(age + offset, 1.0f), radius = (6 + 34 * phase) * size;
            colour(ping.player, (1 - phase) * 0.86f * fade);
            for (const float r : {radius, radius + 1}) {
                SDL_FPoint ring[41];
                // Steps of 9 degrees. The 41st point falls on the first again, which closes the
                // ring.
                for (int i = 0; i <= 40; ++i) {
                    const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 20;
                    ring[i] = {x + r * std::cos(angle), y + r * std::sin(angle)};
                }
                SDL_RenderLines(game_.renderer_, ring, 41);
            }
        }
        ui.fill({x - 3 * b, y - 3 * b, 6 * b, 6 * b}, playerColour(ping.player, fade));
        // 44 lies just outside the largest ring of 40, so the name is never crossed by it.
        drawName(ui, ping.player, x, y - 44 * size, fade);
    }
}

// --- Menu and end ------------------------------------------------------------------------------------------

void NetPlay::drawMenu(Ui& ui) {
    // Closes the menu for this player only and takes back a wish to leave. A pause of the session
    // is not touched; that takes requestResume.
    const auto play = [&] {
        game_.leave = Session::Leave::Stay;
        game_.setPaused(false);
    };
    // The key press is used up here, so nothing drawn later acts on it again.
    if (std::exchange(ui.back, false)) return play();

    const std::uint64_t now = net::clockMs();
    // The panel is 468 * b high, and this bound keeps b at or below a 480th of the window, so it
    // fits: at a height of 720, b is at most 1.5 and the panel 702.
    const float b = std::min(game_.pageScale(), static_cast<float>(game_.outputHeight) / 480),
                s = ui.labelScale;
    const SDL_FRect panel = game_.pausePanel(ui, 380 * b, 468 * b);
    const float middle = panel.x + panel.w / 2;
    ui.text(tr("MENU"), middle, panel.y + 16 * b, kTitle, s + 1, Align::Centre);
    const bool leaves = game_.leave != Session::Leave::Stay; // once the game is saved
    const std::string state = leaves ? tr("Save requested")
                              : session_.paused
                                  ? trf("Paused by %s", session_.playerName(session_.pausedBy).c_str())
                                  : tr("The game goes on for everybody");
    ui.text(ui.ellipsize(state, 350 * b, b), middle, panel.y + 26 * b + ui.textHeight(s + 1), kDim, b,
            Align::Centre);
    const bool running = session_.state == NetSession::Running,
               plays = running && game_.endState() == Session::End::Running;
    int rows = 0;
    // Each call takes the next place, so the order of the calls is the layout. The pause branches
    // below call it once each, which keeps the later rows from jumping. Seven rows end at 444 * b,
    // within the 468 of the panel; an eighth would not fit.
    const auto row = [&](const std::string& label, bool enabled = true,
                         ButtonStyle style = ButtonStyle::Normal, const char* loses = "") {
        const float y = panel.y + 104 * b + static_cast<float>(rows++) * 50 * b;
        return ui.button({panel.x + 24 * b, y, 332 * b, 40 * b}, label, style, enabled, 1, loses);
    };
    if (row(tr("Return to the game"), true, ButtonStyle::Emphasised)) play();
    if (row(tr("Options"))) {
        game_.pause_.options = true;
        ui.focus = 0;
        ui.focusHold = 2;
    }
    const int left = session_.pausesLeft(session_.localPlayer);
    if (session_.paused) {
        if (row(tr("Resume for everybody"), running)) session_.requestResume();
    } else if (row(left >= kUnlimited ? tr("Pause the game") : trf("Pause the game (%d left)", left),
                   running && left > 0)) {
        // The request comes first, then the menu closes. With game_.paused cleared, draw can show
        // the session's own panel, which it holds back while both are paused.
        togglePause();
        game_.setPaused(false);
    }
    // Surrender takes two clicks less than 3 s apart. Clicks at 10,000 and 12,500 ms surrender; a
    // second one at 13,000 counts as a first click again. Zero means not asked.
    const bool sure = surrenderAskedAt_ != 0 && now - surrenderAskedAt_ < 3000;
    if (row(tr(sure ? "Really surrender?" : "Surrender"), plays,
            sure ? ButtonStyle::Emphasised : ButtonStyle::Normal, sure ? "game" : "")) {
        surrenderAskedAt_ = sure ? 0 : now;
        if (sure) {
            session_.surrender();
            game_.setPaused(false);
        }
    }
    if (row(tr("Save the game (everybody)"), plays)) {
        session_.requestSave();
        // Only confirmed when the session took the request up. The file itself is written later,
        // when the SaveDue event arrives.
        if (session_.awaitsSave(now)) notify(tr("Save requested"), 3);
        game_.setPaused(false);
    }
    if (row(tr("Leave the game"), true, ButtonStyle::Normal, "game")) game_.leave = Session::Leave::ToMenu;
    if (row(tr("Quit game"), true, ButtonStyle::Normal, "game")) game_.leave = Session::Leave::Quit;
}

bool NetPlay::drawEndWaiting(Ui& ui) {
    // True tells the caller that the waiting text was drawn. The other phases leave the screen and
    // the input alone.
    if (endPhase_ != EndPhase::Waiting) return false;
    const float s = Ui::labelScaleFor(game_.outputWidth, game_.outputHeight);
    const OverlayText scales(ui, s);
    const char* text = tr("Waiting for your partner...");
    const float w = ui.textWidth(text, s) + 40;
    const SDL_FRect panel{static_cast<float>(game_.fieldWidth) / 2 - w / 2,
                          static_cast<float>(game_.fieldHeight) / 3 + 123, w, ui.textHeight(s) + 18};
    ui.panel(panel, kPanel);
    ui.text(text, panel.x + w / 2, panel.y + 9, rgba(255, 226, 170), s, Align::Centre);
    // Both keys are swallowed, so nobody leaves the end of the mission while a partner is still
    // watching.
    ui.activate = ui.back = false;
    return true;
}

} // namespace vyr::platform
