// Pauses and the votes on them, surrender, saves, leaving: what the player asks for, and what comes of it at
// the same tick on every machine.
#include "net/session.h"

#include <algorithm>
#include <ranges>

namespace vyr::net {

void NetSession::queue(NetControl::Kind kind, int value) {
    pendingControls_.push_back({kind, static_cast<u8>(value)});
    dirty_ = true;
}

bool NetSession::queued(std::initializer_list<NetControl::Kind> kinds) const {
    return std::ranges::any_of(pendingControls_, [&](const NetControl& control) {
        return std::ranges::find(kinds, control.kind) != kinds.end();
    });
}

int NetSession::queuedPauses() const {
    return static_cast<int>(std::ranges::count_if(pendingControls_, [](const NetControl& control) {
        return control.kind == NetControl::Pause || control.kind == NetControl::PauseRequest;
    }));
}

// --- Pauses ------------------------------------------------------------------------------------------------

bool NetSession::canPause(int player) const {
    if (player < 0 || player >= std::ssize(players)) return false;
    return start.pausesPerPlayer < 0 || players[player].pausesUsed < start.pausesPerPlayer;
}

int NetSession::pausesLeft(int player) const {
    if (player < 0 || player >= std::ssize(players)) return 0;
    if (start.pausesPerPlayer < 0) return 9999;
    const int asked = player == localPlayer ? queuedPauses() : 0;
    return std::max(start.pausesPerPlayer - players[player].pausesUsed - asked, 0);
}

bool NetSession::requestPause() {
    if (state != Running || paused || pausesLeft(localPlayer) < 1 || queuedPauses() > 0) return false;
    if (start.pauseConsent && !alone()) {
        if (voteRequester >= 0) return false;
        queue(NetControl::PauseRequest, static_cast<int>(pauseNumber_));
    } else {
        queue(NetControl::Pause, static_cast<int>(pauseNumber_));
    }
    return true;
}

void NetSession::votePause(bool accept) {
    if (state != Running || voteRequester < 0 || voteRequester == localPlayer || voted) return;
    voted = true;
    queue(NetControl::Vote, voteRequester | (accept ? 128 : 0));
}

// Any player can end a pause.
void NetSession::requestResume() {
    if (!paused) return;
    local().resumeMark = pauseNumber_;
    dirty_ = true;
    checkResume();
}

void NetSession::applyPause(int player) {
    ++players[player].pausesUsed;
    ++pauseNumber_;
    paused = true;
    pausedBy = player;
    pauseStartMs_ = 0;
    pauseStartPending_ = true;
    voteRequester = -1;
    voted = false;
    events.push_back({.kind = NetEvent::Paused, .player = player, .value2 = static_cast<int>(currentTick)});
    checkResume();
}

void NetSession::checkResume() {
    if (!paused) return;
    const auto who = std::ranges::find_if(
        players, [this](const Player& player) { return player.resumeMark >= pauseNumber_; });
    if (who == players.end()) return;
    paused = false;
    dirty_ = true;
    events.push_back({.kind = NetEvent::Resumed, .player = static_cast<int>(who - players.begin())});
}

std::int64_t NetSession::pauseTimeLeftMs(u64 now) const {
    if (!paused || start.pauseMaxSeconds <= 0) return -1;
    const std::int64_t limit = start.pauseMaxSeconds * std::int64_t{1000};
    if (pauseStartMs_ == 0) return limit;
    return std::max<std::int64_t>(limit - static_cast<std::int64_t>(now - pauseStartMs_), 0);
}

void NetSession::checkPauseLimit(u64 now) {
    if (state != Running || pauseStartMs_ == 0 || pauseTimeLeftMs(now) != 0 ||
        local().resumeMark >= pauseNumber_)
        return;
    local().resumeMark = pauseNumber_;
    dirty_ = true;
    paused = false;
    events.push_back({.kind = NetEvent::Resumed, .player = localPlayer, .text = "time"});
}

void NetSession::declineVote(int player) {
    events.push_back({.kind = NetEvent::PauseDeclined,
                      .player = player,
                      .value = std::exchange(voteRequester, -1),
                      .value2 = static_cast<int>(currentTick)});
    voted = false;
}

void NetSession::resolveVote() {
    if (voteRequester < 0 || paused) return;
    bool all = true;
    for (int i = 0; i < humans_; ++i)
        all &= i == voteRequester || players[i].leftAt < currentTick || players[i].vote;
    if (all)
        applyPause(voteRequester);
    else if (currentTick - voteTick_ >= 20 * ticksPerSecond)
        declineVote(-1);
}

// Each save stops the game for a moment. So a player's next one waits for a while, a longer one each time
// that they come in quick succession.
static constexpr u32 kSecondsBetweenSaves = 5;

void NetSession::startSaves() {
    constexpr int kMostWaits = 12;
    for (int i = 0; i < humans_; ++i) {
        Player& player = players[i];
        const u32 since = currentTick - player.savedAt, step = kSecondsBetweenSaves * ticksPerSecond;
        if (!player.save || since < step * static_cast<u32>(player.saves)) continue;
        player.save = false;
        player.savedAt = currentTick;
        player.saves = since < step * kMostWaits ? std::min(player.saves + 1, kMostWaits) : 1;
        startSave(i);
    }
}

void NetSession::startSave(int player) {
    saveAsked_ = false;
    saveAskedMs_ = 0; // from now on the others' answers are awaited, whoever asked
    if (!std::exchange(savePending, true))
        events.push_back(
            {.kind = NetEvent::SaveDue, .player = player, .value2 = static_cast<int>(currentTick)});
}

// No tick carries the wish while the game is paused or waits for somebody. But all stand at the same one
// then, or soon will, and save there; also whoever they waited for, since the one who asked may be gone when
// he is back. Whoever hears of it when his game has gone on asks for another save, for all.
void NetSession::saveWhereItStands(u64 now) {
    constexpr u64 kStandsMs = 2500; // slow machines stop for less, and a tick soon carries the wish
    if (saveAskedMs_ == 0) saveAskedMs_ = now;
    const bool stands = paused || waitedMs(now) >= kStandsMs;
    if (stands && saveAsked_) {
        std::erase_if(pendingControls_, [](const NetControl& each) { return each.kind == NetControl::Save; });
        sendChat(std::string(kSaveHere) + std::to_string(currentTick));
        saveTick_ = currentTick;
        saver_ = localPlayer;
    }
    if (saveTick_ > currentTick) return;
    const u32 held = local().saveHeld;
    const bool soon = held != 0 && currentTick - held < kSecondsBetweenSaves * ticksPerSecond;
    if (std::exchange(saveTick_, kNever) == currentTick && (stands || !soon))
        startSave(saver_);
    else
        requestSave();
}

bool NetSession::requestSave() {
    if (state != Running || saveAsked_) return false;
    saveAsked_ = true;
    saveAskedMs_ = 0; // the next poll knows the time
    queue(NetControl::Save, 0);
    return true;
}

static constexpr u64 kLongestSaveMs = 10'000;

// Also until the others say that they have it: whoever went on just then asks for another one, for all.
bool NetSession::awaitsSave(u64 now) const {
    constexpr u64 kAnswerMs = 4000; // the player has been told by then who lacks it
    const u64 waited = saveAskedMs_ == 0 ? 0 : now - saveAskedMs_;
    if (state != Running) return false;
    if (saveAsked_ || savePending) return waited < kLongestSaveMs;
    for (int i = 0; i < humans_; ++i)
        if (active(i) && players[i].saveHeld != local().saveHeld) return waited < kAnswerMs;
    return false;
}

bool NetSession::giveUpSave(u64 now) {
    const bool late = saveAskedMs_ != 0 && now - saveAskedMs_ >= kLongestSaveMs;
    return state == Running && late && std::exchange(saveAsked_, false);
}

void NetSession::saved(bool written) {
    savePending = false;
    if (!written) return;
    local().saveHeld = currentTick;
    sendChat(std::string(kSaveHeld) + std::to_string(currentTick));
}

// --- The rest ----------------------------------------------------------------------------------------------

void NetSession::surrender() {
    if (state == Running && !queued({NetControl::Surrender}))
        queue(NetControl::Surrender, start.sideOf(localPlayer));
}

void NetSession::sendMovieDone() {
    if (state == Running && !queued({NetControl::MovieDone}) && !local().movieDone)
        queue(NetControl::MovieDone, 0);
}

bool NetSession::movieDone(int player) const {
    return !active(player) || players[player].movieDone;
}

bool NetSession::drop(int player) {
    if (!authority() || player == localPlayer || !(active(player) || missing(player, currentTick + 1)))
        return false;
    markLeft(player, dropTick(player), NetEvent::Dropped, "dropped", polledMs_);
    return true;
}

void NetSession::leave(u64 now) {
    if (state == Leaving || state == Finished) return;
    local().leftAt = local().knownTick;
    state = Leaving;
    leaveStartMs_ = now;
    dirty_ = true;
}

bool NetSession::leaveDone(u64 now) const {
    if (state != Leaving || now - leaveStartMs_ > 2000) return true;
    return std::ranges::all_of(links, [this](const LinkState& link) {
        const Reported& seen = link.reported[localPlayer];
        return !active(link.player) || (seen.leftAt != kNever && seen.knownTick >= local().leftAt);
    });
}

// After the tick; surrender and takeover came before it.
void NetSession::applyControl(int player, const NetControl& control) {
    const int tick = static_cast<int>(currentTick);
    const bool newPause = !paused && canPause(player) && control.value == static_cast<u8>(pauseNumber_);
    const auto playing = [&](int other) { return players[other].leftAt >= currentTick; };
    switch (control.kind) {
    case NetControl::Pause: {
        bool others = false; // whom the player has to ask
        for (int i = 0; i < humans_; ++i) others |= i != player && playing(i);
        if (newPause && !(start.pauseConsent && others)) applyPause(player);
        break;
    }
    case NetControl::InputDelay:
        delayChangePending_ = false;
        // What an honest leader sets, who lowers a longer delay of the start step by step.
        if (!start.autoDelay || control.value < kShortestAutoDelay ||
            control.value > std::max(inputDelay, kLongestAutoDelay))
            break;
        if (control.value == inputDelay || std::ranges::any_of(std::views::iota(0, player), playing)) break;
        inputDelay = control.value;
        stamper_.inputDelay = control.value;
        events.push_back(
            {.kind = NetEvent::InputDelay, .player = player, .value2 = control.value, .value3 = tick});
        break;
    case NetControl::Save: players[player].save = true; break;
    case NetControl::PauseRequest:
        if (!newPause || voteRequester >= 0) break;
        voteRequester = player;
        voteTick_ = currentTick;
        voted = false;
        for (Player& each : players) each.vote = false;
        events.push_back({.kind = NetEvent::PauseRequested, .player = player, .value2 = tick});
        break;
    case NetControl::Vote:
        if (voteRequester < 0 || player == voteRequester || (control.value & 127) != voteRequester) break;
        if (control.value & 128)
            players[player].vote = true;
        else
            declineVote(player);
        break;
    case NetControl::MovieDone:
        if (std::exchange(players[player].movieDone, true)) break;
        events.push_back({.kind = NetEvent::MovieDone, .player = player, .value2 = tick});
        break;
    default: break;
    }
}

} // namespace vyr::net
