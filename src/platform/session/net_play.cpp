/*
 * Drives a network game from the frame loop and turns what the session reports into things the
 * player sees. In each update the session is polled, ticks run as far as time and the other
 * players allow, and the results are flushed; then events become notices, pings, saves or the text
 * that ends the game. The session decides whether a tick may run, and this code only keeps count
 * of the time owed. Notices, pings and markers carry their times, and takeEvents clears out the
 * old ones, so the drawing code need only read them.
 */
#include "platform/session/net_play.h"

#include "game/computer/scripted_players.h"
#include "game/missions/campaign.h"
#include "net/clock.h"
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/multiplayer/net_connect.h"
#include "platform/multiplayer/net_text.h"
#include "platform/session/session.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

namespace vyr::platform {

using net::NetEvent;
using net::NetSession;
using render::tr;
using render::trf;

namespace {

constexpr std::size_t kMostNotices = 8, kMostMarkers = 200;
// The ping time matches the drawing, which has faded a ping out after 4 s. The film time bounds
// how long the end of a mission waits for other players.
constexpr std::uint64_t kPingMs = 4000, kMarkerMs = 1600, kLongestFilmMs = 600'000;
constexpr int kMostTicks = 10; // in one frame

} // namespace

// The reference is taken through net_, since net has been moved from by then. The net game must
// exist and hold a session; the shared pointer keeps it alive as long as session_ is used.
NetPlay::NetPlay(Session& game, std::shared_ptr<NetGame> net)
    : game_(game), net_(std::move(net)), session_(*net_->session) {}

// The replay needs the world and the settings of game_, so this object has to go while the Session
// is still whole.
NetPlay::~NetPlay() {
    closeChat();
    writeReplay();
}

// Polling comes first, so that what has just arrived counts for this frame's ticks, and flushing
// comes after them. The pace factor stretches the time passed: 0.020 s at 1.05 counts as 0.021 s,
// which lets programs drift back together.
void NetPlay::update(double seconds) {
    const std::uint64_t now = net::clockMs();
    session_.poll(now);
    session_.collect(*game_.world);
    step(seconds * session_.paceFactor(now));
    session_.flush(now);
    takeEvents();
    // A player who wanted to leave once the game is saved must not hang here: when the session
    // gives up, saveFailed says so and cancels the leaving.
    if (game_.leave != Session::Leave::Stay && session_.giveUpSave(now))
        saveFailed(tr("Too many attempts - wait a moment and try again"));
    updateEndFilm();
}

void NetPlay::step(double seconds) {
    // Fractions carry over between frames: 0.05 s at 30 ticks a second adds 1.5, so one tick runs
    // now and half a tick stays owed.
    game_.ticksOwed_ += seconds * game_.ruleTicksPerSecond();
    for (int done = 0; game_.ticksOwed_ >= 1 && done < kMostTicks; ++done) {
        if (!session_.canTick(*game_.world)) {
            // While others are waited for, time goes on but no debt builds up. After the wait one
            // tick can run at once, and play goes on at normal speed.
            game_.ticksOwed_ = std::min(game_.ticksOwed_, 1.5);
            return;
        }
        game_.motion_.beforeTick(*game_.world);
        testHooks();
        session_.step(*game_.world);
        // Has to follow the session's step, as it reads the orders of the tick just run.
        markOrders();
        game_.afterTick();
        game_.ticksOwed_ -= 1;
    }
    // What was too much for a frame is not made up for: left alone, the game would race.
    game_.ticksOwed_ -= std::floor(game_.ticksOwed_);
}

// Scripted orders and a ping at a given tick, for tests with several programs.
void NetPlay::testHooks() {
    static const bool scripted = !environment("VYR_MP_SCRIPT").empty();
    // Without the variable this is -1, which no ordinary tick count equals, so no ping is sent.
    static const int pingTick = intFrom(environment("VYR_MP_PING")).value_or(-1);
    game::World& world = *game_.world;
    if (scripted) {
        // A player other than the first who shares the first player's side gets the partner's
        // script, so the two don't give the same orders to one army.
        const bool partner = session_.localPlayer > 0 && session_.start.sideOf(0) == game_.side;
        (partner ? game::coopPartnerOrders : game::mpScriptedOrders)(world, game_.side, world.ticks);
    }
    if (static_cast<int>(world.ticks) != pingTick) return;
    Ping ping{.x = 0, .y = 0, .player = session_.localPlayer, .at = net::clockMs()};
    game_.screenToWorld(static_cast<float>(game_.viewWidth) * 0.5f,
                        static_cast<float>(game_.fieldHeight) * 0.45f, ping.x, ping.y, false);
    session_.sendPing(static_cast<int>(ping.x), static_cast<int>(ping.y));
    pings_.push_back(ping);
}

// --- Pauses ------------------------------------------------------------------------------------------------

bool NetPlay::pausedHard() const {
    // A pause that allows orders is not a hard one.
    return session_.paused && !session_.start.ordersWhilePaused;
}

void NetPlay::togglePause() {
    // Anyone may ask to resume, and it costs no pause. Outside a running game the key does
    // nothing. If a request is refused, an open vote is named as the reason before the pauses used
    // up, as either can be the cause.
    if (session_.paused) return session_.requestResume();
    if (session_.state != NetSession::Running) return;
    if (session_.requestPause())
        notify(tr("Pause requested"), 3);
    else if (session_.voteRequester >= 0)
        notify(tr("A pause request is already open"), 4);
    else
        notify(tr(session_.start.pausesPerPlayer == 0 ? "Pausing is off in this game" : "No pauses left"), 4);
}

// --- Events ------------------------------------------------------------------------------------------------

void NetPlay::notify(std::string text, int seconds) {
    notices_.push_back({std::move(text), net::clockMs() + static_cast<std::uint64_t>(seconds) * 1000});
}

void NetPlay::takeEvents() {
    for (const NetEvent& event : session_.takeEvents()) takeEvent(event);
    tellWhoLacksSave();
    // Read after the events are handled: a ping just added would otherwise be newer than now, and
    // the unsigned difference below would wrap and erase it at once.
    const std::uint64_t now = net::clockMs();
    std::erase_if(notices_, [now](const Notice& notice) { return notice.until < now; });
    // Keeps the newest, which are at the end: of 11 notices the first three go, even if their time
    // isn't up.
    if (notices_.size() > kMostNotices)
        notices_.erase(notices_.begin(), notices_.end() - static_cast<std::ptrdiff_t>(kMostNotices));
    std::erase_if(pings_, [now](const Ping& ping) { return now - ping.at > kPingMs; });
    std::erase_if(markers_, [now](const Marker& marker) { return marker.until < now; });
}

void NetPlay::takeEvent(const NetEvent& event) {
    const char* name = session_.playerName(event.player).c_str();
    const unsigned tick = game_.world->ticks;
    switch (event.kind) {
    case NetEvent::Left:
    case NetEvent::Dropped:
        notify(leaverText(event), 15);
        // Relies on notify having just added its text at the end.
        SDL_Log("Multiplayer: %s", notices_.back().text.c_str());
        break;
    case NetEvent::Chat: notify(name + (": " + event.text), 12); break;
    case NetEvent::Desync:
    case NetEvent::Ended: stopped(event); break;
    case NetEvent::Paused:
        notify(trf("%s paused the game", name), 6);
        SDL_Log("Multiplayer: paused by %s after tick %d", name, event.value2);
        break;
    case NetEvent::Resumed:
        notify(event.text == "time" ? tr("The pause reached its time limit")
                                    : trf("%s resumed the game", name),
               6);
        SDL_Log("Multiplayer: resumed by %s at tick %u%s", name, tick,
                event.text == "time" ? " (time limit)" : "");
        break;
    case NetEvent::Surrendered: notify(trf("%s surrendered", name), 12); break;
    case NetEvent::TakenOver:
        notify(tr("The computer player takes over the leaver's side"), 10);
        SDL_Log("Multiplayer: AI takeover of side %d at tick %u", event.value, tick);
        break;
    case NetEvent::Ping:
        notify(trf("%s pinged the map", name), 5);
        pings_.push_back({static_cast<float>(event.value2), static_cast<float>(event.value3), event.player,
                          net::clockMs()});
        break;
    case NetEvent::InputDelay:
        SDL_Log("Multiplayer: input delay %d ticks from tick %d", event.value2, event.value3);
        break;
    case NetEvent::PauseRequested:
        notify(event.player == session_.localPlayer ? tr("Pause requested - the other players must accept")
                                                    : trf("%s asks for a pause", name),
               6);
        SDL_Log("Multiplayer: %s asks for a pause (tick %d)", name, event.value2);
        break;
    case NetEvent::MovieDone:
        SDL_Log("Multiplayer: %s finished the end movie (tick %d)", name, event.value2);
        break;
    case NetEvent::PauseDeclined:
        notify(event.player < 0 ? tr("Nobody answered the pause request in time")
                                : trf("%s declined the pause", name),
               6);
        // Here event.value is the player who asked for the pause, while event.player is the one
        // who declined, or negative if time ran out.
        SDL_Log("Multiplayer: the pause request of %s was declined (tick %d)",
                session_.playerName(event.value).c_str(), event.value2);
        break;
    case NetEvent::SaveDue: save(event.player); break;
    }
}

// Who left, why, and what becomes of the side.
std::string NetPlay::leaverText(const NetEvent& event) const {
    const game::MpStart& start = session_.start;
    std::string text = trf(event.kind == NetEvent::Left ? "%s left the game" : "%s was disconnected",
                           session_.playerName(event.player).c_str());
    if (!event.text.empty()) text += " (" + trNet(event.text) + ")";
    const int side = start.sideOf(event.player);
    // Looks for another human on the same side who has not left. With sides 0, 0 and 1, when the
    // second player leaves, the first reads that they keep their shared side, and the third reads
    // that the partner keeps it. Takeover by the computer matters only if no such human is left.
    bool partner = false;
    for (int i = 0; i < start.humanCount(); ++i)
        partner |= i != event.player && start.sideOf(i) == side &&
                   session_.players[static_cast<std::size_t>(i)].leftAt == NetSession::kNever;
    const char* then = partner && side == start.sideOf(session_.localPlayer)
                           ? "you keep commanding your shared side"
                       : partner        ? "their partner keeps commanding the side"
                       : start.takeover ? "the computer takes over the side"
                                        : "the side stays, idle";
    return text + " - " + tr(then);
}

void NetPlay::stopped(const NetEvent& event) {
    if (event.kind == NetEvent::Ended) {
        stopText_ = trf("Game over: %s", trNet(event.text).c_str());
        SDL_Log("Multiplayer: %s", event.text.c_str());
        return;
    }
    // An empty path means the report could not be written; the game stops all the same, and the
    // text says so. Once stopText_ is set, it takes precedence over everything else in the middle
    // panel.
    const std::string path = writeDesyncReport(session_.report, net_->reportDir);
    const std::string report = std::string(" ") + (path.empty() ? tr("(the report could not be written)")
                                                                : trf("Report: %s", path.c_str()));
    stopText_ =
        std::string(tr("The game stopped: the simulations differ.")) + " (" + event.text + ")" + report;
    SDL_Log("Multiplayer: DESYNC %s%s", event.text.c_str(), report.c_str());
}

// All players write the world of the same tick; the game waits for it.
void NetPlay::save(int asker) {
    game::SaveMeta meta = saveMetaOf(game_.data->start, game_.side);
    game_.saveView(meta);
    std::string error;
    const std::string path = writeMpSave(session_.resumeStart(), meta, *game_.world, error);
    // The session hears of the outcome before the early return, so a failed write is reported to
    // it as well.
    session_.saved(!path.empty());
    if (path.empty()) return saveFailed(error);
    const char* name = session_.playerName(asker).c_str();
    notify(trf("Game saved (asked by %s): %s", name, std::filesystem::path(path).filename().string().c_str()),
           8);
    // Starts the wait after which tellWhoLacksSave compares the answers. A failed save never gets
    // here, so no check follows it.
    savedMs_ = net::clockMs();
    game_.vessenSpeech("GAMESAVED", true);
    SDL_Log("Multiplayer: saved after tick %u (asked by %s): %s", game_.world->ticks, name, path.c_str());
}

void NetPlay::saveFailed(const std::string& why) {
    notify(trf("The game could not be saved: %s", why.c_str()), 8);
    SDL_Log("Multiplayer: save failed: %s", why.c_str());
    game_.leave = Session::Leave::Stay; // who wanted to leave with it has to know
}

// Others may be out of reach, or have no room for it.
void NetPlay::tellWhoLacksSave() {
    constexpr std::uint64_t kAnswerMs = 3000;
    // Zero means no check is due. The time is cleared before the loop, so each save is checked
    // once, 3 s after it was written, when the others have had time to answer.
    if (savedMs_ == 0 || net::clockMs() - savedMs_ < kAnswerMs) return;
    savedMs_ = 0;
    const auto held = [this](int player) {
        return session_.players[static_cast<std::size_t>(player)].saveHeld;
    };
    for (int i = 0; i < session_.start.humanCount(); ++i) {
        // Players who have left are not reported. The local player always matches their own answer
        // and so is passed over without a test.
        if (!session_.activeAt(i, NetSession::kNever) || held(i) == held(session_.localPlayer)) continue;
        notify(trf("%s does not have this saved game", session_.playerName(i).c_str()), 8);
        game_.leave = Session::Leave::Stay; // who wanted to leave with it has to know
    }
}

void NetPlay::markOrders() {
    const game::World& world = *game_.world;
    const std::uint64_t until = net::clockMs() + kMarkerMs;
    for (const game::StampedOrder& stamped : session_.tickOrders) {
        const game::Order& order = stamped.order;
        // An entry of 0 in the alliance table counts as allied. Orders of other sides must not be
        // marked, as that would give away what an opponent does.
        const bool allied = order.side == game_.side || world.alliance[game_.side][order.side & 7] == 0;
        if (stamped.player == session_.localPlayer || !allied || !game::rowOf(order.type).showsOnMap ||
            !game_.world->unit(order.side, order.slot))
            continue;
        // One marker for each unit: a new order renews the time and takes the colour of whoever
        // gave it. At the limit, new units go unmarked while known ones are still renewed.
        const auto known = std::ranges::find_if(markers_, [&](const Marker& marker) {
            return marker.side == order.side && marker.unit == order.slot;
        });
        if (known != markers_.end())
            *known = {order.side, order.slot, stamped.player, until};
        else if (markers_.size() < kMostMarkers)
            markers_.push_back({order.side, order.slot, stamped.player, until});
    }
}

// --- The end -----------------------------------------------------------------------------------------------

// After a mission played together everybody sees its film; the last one to finish lets all go on.
void NetPlay::updateEndFilm() {
    constexpr const char* kWins[]{"mve_velantis_wins", "mve_morvaskar_wins", "mve_ilvar_wins"};
    const game::MpStart& start = session_.start;
    if (endPhase_ == EndPhase::Done || start.mission.empty() || start.cutscenes != 2 || !game_.movies) return;
    const std::uint64_t now = net::clockMs();
    // The phases run from Playing through Film to Waiting and Done. Without a film, Film is
    // skipped, and the code below goes on to Waiting's work in the same call.
    if (endPhase_ == EndPhase::Playing) {
        const Session::End end = game_.endState();
        if (end == Session::End::Running) return;
        const int house = std::clamp(static_cast<int>(game_.world->sides[game_.side].house), 0, 2);
        int ofHouse = 0, number = 0;
        const bool last = game::parseCampaignMap(start.mission, ofHouse, number) && number == 9;
        // A lost mission has its own film, and the ninth mission, if not lost, has one for each
        // house; any other end has none. The house was clamped to 0 to 2 because it indexes the
        // table.
        const char* film = end == Session::End::Lost ? "mve_lost" : last ? kWins[house] : nullptr;
        game_.endMoviePlays =
            film && game_.movies->available(film, house) && game_.movies->play(film, house, true);
        endPhase_ = game_.endMoviePlays ? EndPhase::Film : EndPhase::Waiting;
        endPhaseSince_ = now;
        SDL_Log("Multiplayer: end of the mission, movie %s (%s)", film ? film : "-",
                game_.endMoviePlays ? "playing" : "none here");
    }
    if (endPhase_ == EndPhase::Film) {
        if (game_.movies->playing()) return;
        game_.endMoviePlays = false;
        endPhase_ = EndPhase::Waiting;
        endPhaseSince_ = now;
    }
    // Sent again on each update until the phase is Done, so it has to bear being repeated.
    session_.sendMovieDone();
    bool all = true;
    // A player counts as finished after reporting the film done, or if the gameEndState of their
    // side is 0.
    for (int i = 0; i < start.humanCount(); ++i)
        all &= session_.movieDone(i) || game_.world->gameEndState(start.sideOf(i)) == 0;
    // Two ways out besides everybody being finished: the session no longer runs, or more than ten
    // minutes have passed since the waiting began. Without them, one silent player could hold up
    // the rest.
    if (all || session_.state != NetSession::Running || now - endPhaseSince_ > kLongestFilmMs)
        endPhase_ = EndPhase::Done;
}

void NetPlay::writeReplay() {
    // No replay without a tick played: a game resumed at tick 500 and left at tick 500 writes
    // nothing.
    if (!game_.world || !game_.config_.interactive || game_.world->ticks <= session_.start.startTick) return;
    std::string error;
    const std::string path = writeReplayFile(session_.replay(), *game_.world, resumed, game_.title(), error);
    SDL_Log("Multiplayer: replay %s", path.empty() ? ("not written: " + error).c_str() : path.c_str());
}

} // namespace vyr::platform
