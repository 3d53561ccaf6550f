// A network game without a window, for tests and scripted matches: connects, plays its side by scripted
// orders, and tells the result in one line.
#include "game/computer/scripted_players.h"
#include "game/saves/world_state.h"
#include "game/world/world.h"
#include "net/clock.h"
#include "platform/base/environment.h"
#include "platform/data/game_data.h"
#include "platform/data/save_slots.h"
#include "platform/multiplayer/from_options.h"
#include "platform/multiplayer/game_folders.h"
#include "platform/multiplayer/start_records.h"
#include "rendezvous/room_code.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <chrono>
#include <cinttypes>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <format>
#include <stdexcept>
#include <thread>

namespace vyr::platform {

using game::World;
using net::NetEvent;
using net::NetSession;

namespace {

void rest(int ms) {
    std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}

// Names and reasons of other players must not forge a second line.
std::string oneLine(std::string text) {
    // The cast matters where char is signed: bytes of UTF-8 text above 127 would be negative there
    // and be blanked as control characters.
    for (char& c : text)
        if (static_cast<unsigned char>(c) < 32 || c == 127) c = ' ';
    return text;
}

// Ends the match with a status=error line. run() catches this type alone, so any other exception
// passes on to the caller.
struct Failure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Plays one match from start to end: connect() waits for the start record, begin() builds the
// world from it, and play() steps that world until the tick budget is used up, this player leaves,
// or the session ends or desyncs. The later steps rely on members that the earlier ones set, so
// the order is fixed.
class HeadlessGame {
public:
    // The arguments are kept as references and must outlive the object. Options that are zero or
    // negative fall back to 3000 ticks and 120 seconds, the latter held as 120000 ms.
    HeadlessGame(const Options& options, const Settings& settings, const std::string& dataDir,
                 const std::string& reportDir)
        : options_(options), settings_(settings), dataDir_(dataDir), reportDir_(reportDir),
          budget_(options.ticks > 0 ? static_cast<std::uint32_t>(options.ticks) : 3000),
          limitMs_(static_cast<std::uint64_t>(options.mpTimeout > 0 ? options.mpTimeout : 120) * 1000) {}

    // The exit code is 0 for a match played to its end or left on request, 1 for a failure and 2
    // for a desync.
    int run() {
        try {
            connect();
            begin();
            return play();
        } catch (const Failure& failure) {
            result("status=error error=\"" + oneLine(failure.what()) + "\"");
            return 1;
        }
    }

private:
    void result(const std::string& fields) const {
        std::printf("MP-RESULT role=%s %s\n", options_.host ? "host" : "join", fields.c_str());
        // Output to a pipe is buffered, so without the flush a waiting script would see the line
        // late.
        std::fflush(stdout);
    }
    std::uint64_t worldHash() const { return game::worldSyncHash(*world_); }
    std::string seconds() const { return std::to_string(limitMs_ / 1000) + " s"; }

    void connect();
    void tellRoom(const net::InternetTransport& room) const;
    void begin();
    int play();
    void tick();
    void sabotage();
    void handle(const NetEvent& event, std::uint64_t now);
    void save(const NetEvent& event);
    bool finished(std::uint64_t now);
    int leave();
    int desync();
    std::string writeReplay();
    void reportResult(const std::string& replay);

    const Options& options_;
    const Settings& settings_;
    const std::string &dataDir_, &reportDir_;
    const std::uint32_t budget_;  // ticks
    const std::uint64_t limitMs_; // without progress

    std::unique_ptr<NetConnect> connect_;
    game::MpStart start_;
    std::unique_ptr<GameData> data_;
    std::unique_ptr<World> world_;
    std::unique_ptr<NetGame> net_;
    // Borrowed from net_, which owns it; valid only from begin() on.
    NetSession* session_ = nullptr;
    int player_ = 0, side_ = 0;
    std::uint32_t endTick_ = 0;
    bool partner_ = false; // another player commands the same side
    // The last tick that was given scripted orders. The wider signed type leaves room for -1, so
    // that tick 0 counts as new.
    std::int64_t scriptedTick_ = -1;
    bool roomTold_ = false;

    int pauses_ = 0, takeovers_ = 0, delayChanges_ = 0, declined_ = 0;
    std::uint32_t pausedAt_ = 0, takeoverAt_ = 0, savedAt_ = 0;
    // The last two are clock times in milliseconds, where 0 means not set. saveHash_ is the id
    // read from the written save.
    std::uint64_t saveHash_ = 0, resumeAt_ = 0, doneSince_ = 0;
    ResumedWorld resumed_;
};

// Polls every 5 ms until the game starts. The time limit covers the whole wait from the first
// call, whatever happens in between, unlike in play(), where progress restarts it.
void HeadlessGame::connect() {
    const std::uint64_t begun = net::clockMs();
    std::string error;
    const std::string name = !options_.name.empty() ? options_.name : options_.host ? "Host" : "Joiner";
    connect_ = connectFrom(options_, settings_, dataDir_, name, begun, error);
    if (!connect_) throw Failure(error);
    for (std::size_t logged = 0; !connect_->started(); rest(5)) {
        const std::uint64_t now = net::clockMs();
        connect_->poll(now);
        if (!connect_->error.empty()) throw Failure(connect_->error);
        // The exchange stands last in the condition, so the flag is set only once a room is there,
        // and the room line is printed a single time.
        if (connect_->online && connect_->online->state == net::InternetTransport::InRoom &&
            !std::exchange(roomTold_, true))
            tellRoom(*connect_->online);
        const std::vector<std::string> lines = connect_->statusLines();
        // Logs only when the number of lines has changed, and then all of them again: going from
        // two to three logs three.
        if (std::exchange(logged, lines.size()) != lines.size())
            for (const std::string& line : lines) SDL_Log("mp: %s", line.c_str());
        if (now - begun > limitMs_) throw Failure("timed out waiting (" + seconds() + ")");
    }
    start_ = connect_->start();
}

void HeadlessGame::tellRoom(const net::InternetTransport& room) const {
    const std::string code = corvane::displayRoomCode(room.region, room.roomCode);
    // Lets a script pass the room code on while this process still waits for players. A missing
    // region is written as "-", so the field is not empty.
    std::printf("MP-ROOM role=%s code=%s region=%s server=%s\n", options_.host ? "host" : "join",
                oneLine(code).c_str(), room.region.empty() ? "-" : oneLine(room.region).c_str(),
                oneLine(room.server).c_str());
    std::fflush(stdout);
}

void HeadlessGame::begin() {
    // Gives the reason to the connection before failing. It serves only the checks made before
    // takeGame().
    const auto giveUp = [this](const std::string& why) {
        connect_->abort(why);
        throw Failure(why);
    };
    try {
        data_ = std::make_unique<GameData>(loadGameData(dataDir_, gameStartOf(start_)));
    } catch (const std::exception& error) {
        giveUp(std::string("cannot load the game: ") + error.what());
    }
    // Only a joiner compares, since the hash in the start record stands for the host's data. This
    // comes before the game is taken over, so a mismatch can still be reported through the
    // connection.
    if (const std::uint64_t hash = mpDataHash(dataDir_, start_); !options_.host && hash != start_.dataHash)
        giveUp(std::format("map / data mismatch: {} or its mission file differs (host {:016x}, here {:016x})",
                           start_.mission.empty() ? start_.map : start_.mission, start_.dataHash, hash));
    // The world is made from data_, so the record has to be in place before makeMpWorld().
    data_->start.mp = start_;
    net_ = connect_->takeGame(net::clockMs());
    session_ = net_->session.get();
    world_ = makeMpWorld(*data_, start_);
    // A resumed game first gets a fresh world, into which the save is then loaded. resumed_ keeps
    // what was found there, because the replay needs it at the end.
    if (std::string error;
        start_.savedGame != 0 && !loadMpSaveWorld(*world_, start_, connect_->resumePath, resumed_, error))
        throw Failure("cannot load the saved game: " + error);

    player_ = session_->localPlayer;
    side_ = start_.sideOf(player_);
    // The budget counts from where the game begins: a save resumed at tick 500 with a budget of
    // 3000 ends at 3500.
    endTick_ = budget_ + start_.startTick;
    for (int i = 0; i < start_.humanCount(); ++i) partner_ |= i != player_ && start_.sideOf(i) == side_;
    SDL_Log("mp: started as player %d (%s), side %d, ticks %u..%u, input delay %u%s, sync every %u%s",
            player_, session_->playerName(player_).c_str(), side_, start_.startTick, endTick_,
            session_->inputDelay, start_.autoDelay ? " (adaptive)" : "", start_.syncInterval,
            start_.mission.empty() ? "" : (" - co-op mission " + start_.mission).c_str());
}

// Each round takes in network data, runs the ticks that are ready, sends what they produced and
// then handles events. The session's state is checked only after that, so the events that explain
// an ending are logged before the match stops.
int HeadlessGame::play() {
    std::uint32_t lastTick = 0;
    for (std::uint64_t lastProgress = net::clockMs();;) {
        const std::uint64_t now = net::clockMs();
        session_->poll(now);
        // Leaving waits until the session is running and no longer awaits a save.
        if (options_.mpLeave > 0 && world_->ticks >= static_cast<std::uint32_t>(options_.mpLeave) &&
            session_->state == NetSession::Running && !session_->awaitsSave(now))
            return leave();
        int ticks = 0;
        // At most 20 ticks a round, so a player who is catching up still polls and sends in
        // between.
        for (; ticks < 20 && world_->ticks < endTick_ && session_->canTick(*world_); ++ticks) tick();
        session_->flush(now);
        for (const NetEvent& event : session_->takeEvents()) handle(event, now);
        // Cleared before the request, so one pause leads to one request to resume.
        if (resumeAt_ != 0 && now >= resumeAt_) {
            resumeAt_ = 0;
            session_->requestResume();
        }
        // A pause counts as progress, otherwise a long one would run into the time limit.
        if (world_->ticks != lastTick || session_->paused) {
            // Comparing thousands catches a round that jumps over the exact number: from 995 to
            // 1007 the quotient goes from 0 to 1.
            if (world_->ticks / 1000 != lastTick / 1000) SDL_Log("mp: tick %u", world_->ticks);
            lastTick = world_->ticks;
            lastProgress = now;
        }
        // A session that finishes before the loop ends by itself is reported as an error, with the
        // session's reason.
        if (session_->state == NetSession::Finished) throw Failure(session_->endReason);
        if (session_->state == NetSession::Desynced) return desync();
        // Past the last tick the limit on progress no longer applies; finished() has waiting times
        // of its own.
        if (world_->ticks >= endTick_) {
            if (finished(now)) break;
        } else if (now - lastProgress > limitMs_) {
            throw Failure(std::format("no progress for {} at tick {} (waiting for {})", seconds(),
                                      world_->ticks, session_->waitingFor(now)));
        }
        // Sleeps only when no tick was ready, so catching up is not slowed down.
        if (ticks == 0) rest(1);
    }
    reportResult(writeReplay());
    return 0;
}

// The others may still need this player's help to get to the end.
bool HeadlessGame::finished(std::uint64_t now) {
    // The wait counts from the first call, not from when the others arrive. If they get there
    // after 3 seconds, the next call already returns true, as 3000 is more than 1000. If they
    // never do, it ends after 5 seconds.
    if (doneSince_ == 0) doneSince_ = now;
    bool all = session_->peersHave(endTick_);
    for (int i = 0; i < start_.humanCount(); ++i) {
        const NetSession::Player& player = session_->players[static_cast<std::size_t>(i)];
        // A player who has left is not waited for. The others must be known to have reached the
        // last tick.
        all &= i == player_ || player.leftAt != NetSession::kNever || player.knownTick >= endTick_;
    }
    return now - doneSince_ > (all ? 1000 : 5000);
}

void HeadlessGame::tick() {
    const std::uint32_t tick = world_->ticks;
    // An option of zero or below is off; otherwise it names the exact tick to act on.
    const auto due = [tick](int option) { return option > 0 && tick == static_cast<std::uint32_t>(option); };
    // Remembers the tick first, so a further call while the world still stands at it gives no
    // second set of orders.
    if (std::exchange(scriptedTick_, tick) != tick) {
        // On a shared side, players other than number 0 use the partner script. Games without a
        // mission, and a mission's separate partner side, use the multiplayer script; what remains
        // is the mission's main side.
        if (partner_ && player_ > 0)
            game::coopPartnerOrders(*world_, side_, tick);
        else if (start_.mission.empty() || side_ == start_.coopPartnerSide())
            game::mpScriptedOrders(*world_, side_, tick);
        else
            game::scriptedOrders(*world_, side_, tick);
    }
    // Acts one tick ahead of the option: 100 queues the order in the call for tick 99.
    if (options_.mpSabotage > 0 && tick + 1 == static_cast<std::uint32_t>(options_.mpSabotage)) sabotage();
    if (due(options_.mpPauseTest)) session_->requestPause();
    if (due(options_.mpSurrender)) session_->surrender();
    if (due(options_.mpSave)) session_->requestSave();
    // Comes last, so that the orders and requests above are made before the world moves on.
    session_->step(*world_);
}

// One order that only this machine executes.
void HeadlessGame::sabotage() {
    for (const game::Unit& unit : liveUnits(world_->sides[side_])) {
        // The first ordinary unit is enough, and the function returns after it. A side without one
        // gets no extra order.
        if (world_->kindOf(unit) != game::kind::Ordinary) continue;
        // Moves towards the middle: on a map 64 cells wide a unit at x 10 is sent to 16 and one at
        // 50 to 44.
        const int step = unit.cellX < world_->width / 2 ? 6 : -6;
        session_->localOnlyOrders.push_back({.type = game::OrderType::Move,
                                             .side = side_,
                                             .slot = static_cast<int>(unit.slot),
                                             .x = unit.cellX + step,
                                             .y = unit.cellY});
        SDL_Log("mp: sabotage - one extra local order at tick %d", options_.mpSabotage);
        return;
    }
}

// Mostly logs and counts for the result line. Leaving the match is decided in play() by the
// session's state, not here.
void HeadlessGame::handle(const NetEvent& event, std::uint64_t now) {
    const char* name = session_->playerName(event.player).c_str();
    const std::uint32_t tick = world_->ticks;
    switch (event.kind) {
    case NetEvent::Left:
    case NetEvent::Dropped:
        SDL_Log("mp: %s %s%s%s", name, event.kind == NetEvent::Left ? "left" : "was dropped",
                event.text.empty() ? "" : ": ", event.text.c_str());
        break;
    case NetEvent::Desync: SDL_Log("mp: DESYNC - %s", event.text.c_str()); break;
    case NetEvent::Ended: SDL_Log("mp: game over - %s", event.text.c_str()); break;
    case NetEvent::Paused:
        SDL_Log("mp: paused by %s after tick %u", name, tick);
        ++pauses_;
        pausedAt_ = tick;
        // Only the player who paused asks to resume, 300 ms later, through resumeAt_ in play().
        if (event.player == player_) resumeAt_ = now + 300;
        break;
    case NetEvent::Resumed: SDL_Log("mp: resumed by %s at tick %u", name, tick); break;
    case NetEvent::Surrendered: SDL_Log("mp: side %d surrendered at tick %u", event.value, tick); break;
    case NetEvent::TakenOver:
        SDL_Log("mp: the computer player takes over side %d at tick %u", event.value, tick);
        ++takeovers_;
        // Takes the tick that the event carries, which need not be the one the world stands at
        // now.
        takeoverAt_ = static_cast<std::uint32_t>(event.value2);
        break;
    case NetEvent::InputDelay:
        SDL_Log("mp: input delay %d ticks from tick %d", event.value2, event.value3);
        ++delayChanges_;
        break;
    case NetEvent::PauseRequested:
        SDL_Log("mp: %s asks for a pause (tick %d)", name, event.value2);
        // With any other value of the option no vote is cast.
        if (options_.mpVote == "yes" || options_.mpVote == "no")
            session_->votePause(options_.mpVote == "yes");
        break;
    case NetEvent::PauseDeclined:
        SDL_Log("mp: the pause was declined (tick %d)", event.value2);
        ++declined_;
        break;
    case NetEvent::SaveDue: save(event); break;
    default: break;
    }
}

void HeadlessGame::save(const NetEvent& event) {
    game::SaveMeta meta = saveMetaOf(gameStartOf(start_), side_);
    meta.title = "Multiplayer - " + (start_.mission.empty() ? start_.map : start_.mission);
    std::string error;
    // Writes the session's own record for going on, not start_, which describes how this match
    // began.
    const std::string path = writeMpSave(session_->resumeStart(), meta, *world_, error);
    savedAt_ = world_->ticks;
    // The id is read back from the file just written. After a failed save the earlier value stays,
    // or 0 if there was none.
    if (!path.empty()) saveHash_ = readMpSave(path).id;
    SDL_Log("mp: saved after tick %u (asked by %s): %s", savedAt_, session_->playerName(event.player).c_str(),
            path.empty() ? error.c_str() : path.c_str());
    // The session is told of a failure as well as a success, after the file has been dealt with.
    session_->saved(!path.empty());
}

// Keeps polling and sending until the session says that the leave is done. The replay and the
// result line follow, with the world as it stood at that point.
int HeadlessGame::leave() {
    for (session_->leave(net::clockMs()); !session_->leaveDone(net::clockMs()); rest(5)) {
        session_->poll(net::clockMs());
        session_->flush(net::clockMs());
    }
    const std::string replay = writeReplay();
    result(std::format("status=left player={} side={} ticks={} hash={:016x} replay=\"{}\"", player_, side_,
                       world_->ticks, worldHash(), replay));
    return 0;
}

// The result line goes out before the closing wait, so a script learns of the desync at once.
// Polling then goes on for 1.5 seconds before the exit code 2 is returned.
int HeadlessGame::desync() {
    const std::string report = writeDesyncReport(session_->report, reportDir_);
    result(std::format("status=desync tick={} stopped={} detail=\"{}\" report=\"{}\"", session_->report.tick,
                       world_->ticks, oneLine(session_->report.detail), report));
    // The others learn it.
    for (const std::uint64_t until = net::clockMs() + 1500; net::clockMs() < until; rest(10)) {
        session_->poll(net::clockMs());
        session_->flush(net::clockMs());
    }
    return 2;
}

// Writes only if the option names a target or the environment switch is on. A failure is logged
// and gives an empty path, but does not change the exit code.
std::string HeadlessGame::writeReplay() {
    if (options_.mpReplay.empty() && !switchValue("VYR_MP_REPLAY_DIR")) return "";
    std::string error;
    const std::string path = writeReplayFile(session_->replay(), *world_, resumed_, gameStartOf(start_).title,
                                             error, options_.mpReplay);
    if (path.empty()) SDL_Log("mp: replay not written: %s", error.c_str());
    return path;
}

void HeadlessGame::reportResult(const std::string& replay) {
    // Rounds the end down to a multiple of the sync interval: 3000 with an interval of 64 gives
    // 2944. The lower bound of 1 prevents a division by zero.
    const std::uint32_t interval = std::max(start_.syncInterval, 1u),
                        lastSync = endTick_ - endTick_ % interval;
    const int partnerSide = start_.coopPartnerSide();
    // -1 says that there is no partner side, while 0 says that it has no buildings left.
    int buildings = partnerSide >= 0 ? 0 : -1;
    if (partnerSide >= 0)
        for ([[maybe_unused]] const game::Building& each : liveBuildings(world_->sides[partnerSide]))
            ++buildings;
    // A mission is told apart by whether the partner has a side of its own, a skirmish by whether
    // people share one.
    const char* mode = !start_.mission.empty() ? partnerSide >= 0 ? "campaign-own" : "campaign"
                       : start_.humanSideCount() < start_.humanCount() ? "coop"
                                                                       : "versus";
    // Null for a game without an online room; the path then reads "lan" and both byte counts are
    // 0.
    const net::InternetTransport* const room = net_->online;
    result(std::format(
        "status=ok player={} side={} ticks={} hash={:016x} checks={} last_sync={} sync_hash={:016x} "
        "pauses={} "
        "paused_at={} takeovers={} takeover_at={} mode={} partner_buildings={} delay={} delay_changes={} "
        "declined={} saved_at={} save_hash={:016x} start_tick={} replay=\"{}\" path=\"{}\" relayed={} "
        "direct={}",
        player_, side_, world_->ticks, worldHash(), session_->checksPassed, lastSync,
        session_->hashAt(lastSync), pauses_, pausedAt_, takeovers_, takeoverAt_, mode, buildings,
        session_->inputDelay, delayChanges_, declined_, savedAt_, saveHash_, start_.startTick, replay,
        room ? room->pathSummary() : "lan", room ? room->relayedBytes : 0, room ? room->directBytes : 0));
}

} // namespace

// The temporary object lives until run() returns, so its references to the arguments stay valid
// throughout.
int runMpHeadless(const Options& options, const Settings& settings, const std::string& dataDir,
                  const std::string& reportDir) {
    return HeadlessGame(options, settings, dataDir, reportDir).run();
}

} // namespace vyr::platform
