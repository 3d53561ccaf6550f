// A running network game in lockstep. Every player runs the same world; only orders and a few controls
// travel, stamped for a tick a little ahead. A tick runs once every player's batch for it is there. Packets
// carry whatever the receiver may still lack, so a lost one needs no answer: the next brings the same again.
//
// Each frame: poll, collect, then step while canTick, then flush and takeEvents. Times are milliseconds of
// one clock that never goes back. Main thread only.
#pragma once

#include "game/saves/mp_start.h"
#include "game/saves/mp_world.h"
#include "game/saves/order_stream.h"
#include "game/saves/replay.h"
#include "net/messages.h"
#include "net/transport.h"

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::net {

struct NetLink {
    int peer = -1; // of the transport
    int player = 0;
    std::vector<u8> startMessage{}; // a host's: for a player who missed his
    bool left = false;              // before the game was loaded
};

// What the lobby hands over.
struct NetConfig {
    game::MpStart start;
    int localPlayer = 0;
    bool host = false;
    std::vector<NetLink> links{};
    u32 linkTimeoutMs = 15'000;         // silence after which a link counts as lost
    u32 firstContactTimeoutMs = 90'000; // after this machine has loaded the game
    u32 waitNoticeMs = 1'000;           // of a stall, before the player is told whom the game waits for
    u32 ticksPerSecond = 60;
};

// What must happen at the same tick everywhere, but is no order to a unit.
struct NetControl {
    enum Kind : u8 {
        Pause = 1, // value: the number of pauses so far, like PauseRequest's
        Surrender, // a side
        Takeover,  // a side
        InputDelay,
        Save,
        PauseRequest,
        Vote, // the one who asked, plus 128 for yes
        MovieDone,
    };
    u8 kind = 0;
    u8 value = 0;
};

struct NetEvent {
    enum Kind {
        Left,
        Dropped,
        Chat,
        Desync,
        Ended,
        Paused,
        Resumed,
        Surrendered, // value: the side; value2: the tick
        TakenOver,
        Ping, // value2, value3: the place
        InputDelay,
        PauseRequested,
        MovieDone,
        PauseDeclined, // value: who asked
        SaveDue,
    };
    Kind kind = Left;
    int player = -1;
    std::string text{};
    int value = -1;
    int value2 = 0;
    int value3 = 0;
};

struct DesyncReport {
    u32 tick = 0;
    std::string detail;
    u32 worldTick = 0; // of `world`, the newest snapshot before the difference
    std::vector<u8> world;
    std::vector<u8> orders;
    std::vector<u8> start;
    int player = 0;
    u64 localHash = 0;
};
// A folder of files below `folder`; its path, or nothing when something could not be written.
std::string writeDesyncReport(const DesyncReport& report, const std::string& folder);

class NetSession {
public:
    enum State { Running, Leaving, Desynced, Finished };
    static constexpr u32 kNever = 0xffffffff;                            // of leftAt
    static constexpr u32 kShortestAutoDelay = 2, kLongestAutoDelay = 20; // ticks

    NetSession(Transport& transport, NetConfig config, u64 now);

    // --- Packets in and out: session.cpp, tick_packet.cpp, presence.cpp
    // -------------------------------------
    void poll(u64 now);
    void flush(u64 now);
    bool peersHave(u32 tick) const; // all players hold the local orders up to this tick
    int rttMs(int player) const;    // -1: not known
    const std::string& playerName(int player) const;
    bool activeAt(int player, u32 tick) const;
    void end(const std::string& reason);
    std::vector<NetEvent> takeEvents() { return std::exchange(events, {}); }

    // --- Ticks: stepping.cpp -------------------------------------------------------------------------------
    void collect(game::World& world); // its new orders
    bool canTick(const game::World& world) const;
    void step(game::World& world);
    double paceFactor(u64 now); // for the caller's clock of ticks
    double pace() const { return pace_; }
    bool authority() const; // the first player still there decides what needs one to decide
    std::vector<int> waitingPlayers() const;
    u64 waitedMs(u64 now) const { return waiting_ ? now - waitSinceMs_ : 0; }
    std::string waitingFor(u64 now) const; // names; empty for a short stall

    // --- What the player asks for: controls.cpp ------------------------------------------------------------
    bool requestPause();
    void votePause(bool accept);
    void requestResume();
    void surrender();
    bool requestSave();
    bool awaitsSave(u64 now) const; // the local player asked for it a moment ago
    bool giveUpSave(u64 now);       // true: it was asked for long ago, and is awaited no more
    void saved(bool written);       // by the owner, when he has dealt with SaveDue
    void sendMovieDone();
    bool drop(int player);
    void leave(u64 now);
    bool leaveDone(u64 now) const;
    void sendChat(const std::string& text);
    void sendPing(int x, int y);

    bool canPause(int player) const;
    int pausesLeft(int player) const;
    std::int64_t pauseTimeLeftMs(u64 now) const; // -1: no limit, or no pause
    bool movieDone(int player) const;

    // --- Are the worlds equal? sync_check.cpp --------------------------------------------------------------
    u64 hashAt(u32 tick) const; // 0: no longer held
    game::MpStart resumeStart() const;
    game::Replay replay() const;

    struct Batch { // of one player, for one tick
        std::vector<game::StampedOrder> orders;
        std::vector<NetControl> controls;
    };
    struct Player {
        std::map<u32, Batch> batches; // not executed yet, or not held by everybody
        u32 knownTick = 0;            // the batches up to here are all held
        u32 leftAt = kNever;          // the last tick for which the orders count
        u64 newsMs = 0;               // when the last of them came, from whomever
        u64 onTimeMs = 0;             // when the game last did not wait for the player
        double spareTicks = 0;        // by which his orders lately came too early at least
        std::vector<std::string> chat;
        u32 resumeMark = 0; // the number of the pause that the player last asked to end
        u32 saveHeld = 0;   // the tick of the newest save that the player has
        int pausesUsed = 0;
        int saves = 0;
        u32 savedAt = 0;   // the last of them
        bool save = false; // one is still to be made
        bool vote = false; // for the open request
        bool movieDone = false;
    };
    struct Reported { // by a peer, of one player
        u32 knownTick = 0;
        u32 chat = 0; // lines held
        u32 leftAt = kNever;
    };
    struct LinkState {
        int peer = -1, player = 0;
        std::vector<u8> startMessage;
        std::vector<Reported> reported;
        std::map<u32, u64> pendingHashes; // of ticks that this machine has not reached
        u32 lastCompared = 0;
        u64 lastHeardMs = 0, lastSentMs = 0;
        u64 orderedMs = 0; // when the player himself last sent his newest orders
        bool heard = false;
        u32 oddTick = 0; // first at which the player's world differed; 0: it does not
        std::string oddDetail{};
        u32 peerStamp = 0; // to echo
        u64 stampAtMs = 0;
        u32 holdMs = 0;              // how long ago the peer last heard the local player
        double rtt = -1, rttDev = 0; // ms; negative: no sample yet
        u32 peerTick = 0;
        u64 peerTickAtMs = 0;             // 0: never
        int peerRtt = -1, peerRttDev = 0; // the worst of its own links
    };

    Transport& transport;
    const game::MpStart start;
    const int localPlayer;
    const bool host;
    const u32 linkTimeoutMs, firstContactTimeoutMs, waitNoticeMs, ticksPerSecond;

    State state = Running;
    std::string endReason;
    std::vector<Player> players;
    std::vector<LinkState> links;
    std::vector<NetEvent> events;
    u32 currentTick;
    u32 inputDelay;

    std::vector<game::Order> localOnlyOrders;   // executed here and never sent: to provoke a desync
    std::vector<game::StampedOrder> tickOrders; // of the last tick
    std::vector<game::StampedOrder> history;
    std::vector<game::MpRecord> records;

    bool paused = false;
    int pausedBy = -1;
    int voteRequester = -1;   // of the open request for a pause
    bool voted = false;       // the local player, on it
    bool savePending = false; // until the owner has written the save for this tick

    DesyncReport report;
    u32 desyncTick = 0;
    int checksPassed = 0;

private:
    // Lines that are no chat, with a tick behind them: save the game there; this player has that save.
    static constexpr std::string_view kSaveHere = "\1SAVE ", kSaveHeld = "\1SAVED ";

    struct Packet;

    bool human(int player) const { return player >= 0 && player < humans_; }
    bool active(int player) const { return human(player) && players[player].leftAt == kNever; }
    bool alone() const; // no other player is left
    Player& local() { return players[localPlayer]; }
    const Player& local() const { return players[localPlayer]; }
    u32 firstTick() const { return start.startTick; }
    u32 openingTick() const; // up to which nobody can have given orders

    void receive(int peer, Bytes datagram, u64 now);
    void markLeft(int player, u32 tick, NetEvent::Kind kind, const std::string& text, u64 now);
    u32 dropTick(int player) const; // the newest batch that anybody holds

    const LinkState* linkTo(int player) const;
    u32 furthestTick() const; // no honest player can be beyond it
    u64 longestSilenceMs(const LinkState& link) const;
    bool lost(const LinkState& link, u64 now) const;
    int leader(u64 now) const;
    bool believes(const LinkState& link, int gone, u32 leftAt, u64 now) const;
    bool speaksFor(const LinkState& link, int player, u64 now) const;
    void noteWhoIsOnTime(u64 now);
    void checkSilence(u64 now);
    void checkDropped(u64 now);
    void checkDifference();

    Packet decodeTick(const LinkState& link, Bytes datagram) const;
    void handleTick(LinkState& link, Bytes datagram, u64 now);
    void measure(LinkState& link, u32 echo, u32 hold, u64 now);
    void takeBatches(LinkState& link, Packet& packet, u64 now);
    void takeChat(const LinkState& link, const Packet& packet, u64 now);
    std::pair<double, double> worstLink(u64 now) const; // round trip, negative if not known, and deviation
    void sendPackets(LinkState& link, u64 now);
    bool writeBatches(game::SaveWriter& out, const LinkState& link, std::vector<u32>& next) const;
    void writeChat(game::SaveWriter& out, const LinkState& link) const;

    void closeBatch(u32 tick);
    bool mayOrder(int player, const game::StampedOrder& order) const;
    bool missing(int player, u32 tick) const;
    void applyRecord(game::World& world, int player, const NetControl& control);
    void prune();
    void checkTakeovers(const game::World& world);
    void noteSpareTicks(u64 passedMs);
    void evaluateDelay(u64 now);

    void applyControl(int player, const NetControl& control);
    bool queued(std::initializer_list<NetControl::Kind> kinds) const;
    void queue(NetControl::Kind kind, int value);
    int queuedPauses() const;
    void applyPause(int player);
    void checkResume();
    void checkPauseLimit(u64 now);
    void startSaves();
    void startSave(int player);
    void saveWhereItStands(u64 now);
    void resolveVote();
    void declineVote(int player);

    void recordHash(const game::World& world);
    void compare(LinkState& link, u32 tick, u64 hash);
    void enterDesync(u32 tick, const std::string& detail);

    const int humans_;
    game::OrderStamper stamper_;
    std::vector<game::StampedOrder> pendingOrders_; // stamped, in no batch yet
    std::vector<NetControl> pendingControls_;
    u32 lastBatchTick_;
    bool dirty_ = true; // peers should learn something at once

    bool delayChangePending_ = false, raiseArmed_ = false;
    u64 lastDelayCheckMs_ = 0, lowerSinceMs_ = 0;
    bool waiting_ = false; // for somebody's batch
    u64 waitSinceMs_ = 0;
    double pace_ = 1;

    u32 pauseNumber_ = 0;
    u64 pauseStartMs_ = 0;
    bool pauseStartPending_ = false;
    u32 voteTick_ = 0;
    bool saveAsked_ = false; // by the local player
    u64 saveAskedMs_ = 0;
    u32 saveTick_ = kNever; // at which a game that stands still is to be saved
    int saver_ = -1;        // who asked for it
    std::array<bool, game::kSides> takenOver_{};
    u64 leaveStartMs_ = 0;

    std::map<u32, u64> hashes_; // the newest
    std::vector<game::ReplayCheckpoint> checkpoints_;
    std::deque<std::pair<u32, std::vector<u8>>> snapshots_; // of the world after a tick
    const u64 startMs_;
    u64 polledMs_;
    game::SaveWriter scratch_;
    u32 lastHashedTick_;
};

} // namespace vyr::net
