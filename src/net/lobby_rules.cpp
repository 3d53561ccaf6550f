/*
 * These functions work on a lobby state without changing it: they settle which colours are free,
 * who gets which saved seat, what still prevents the start, and what start record results. The
 * order of the rows matters, as row 0 is the host and the second human is the partner in a
 * mission. lobbyBlocker gives the first obstacle as text for the players, and an empty text means
 * that the game can start. startFromLobby relies on that check having passed and builds either a
 * resumed or a new record.
 */
#include "net/lobby_rules.h"

#include "game/world/world.h"

#include <algorithm>
#include <array>
#include <format>
#include <ranges>
#include <set>

namespace vyr::net {

using game::MpPlayer;
using game::MpStart;

namespace {

constexpr double kTooClose = 10;               // two colours
// Presets 4 and 7 are not given out automatically, but colourFree does not rule them out for a
// player who asks.
constexpr std::array kOrder{0, 1, 2, 3, 5, 6}; // of the presets that are handed out

bool used(const LobbySettings& settings, int colour) {
    // One bit for each preset: usedColours 5 is binary 101, so 0 and 2 are used. The mask keeps
    // the shift within 0 to 7.
    return settings.usedColours >> (colour & 7) & 1;
}

auto humans(const LobbyState& state) {
    return state.rows | std::views::filter(&LobbyPlayer::human);
}
int humanCount(const LobbyState& state) {
    return static_cast<int>(std::ranges::count(state.rows, true, &LobbyPlayer::human));
}

// The member pointer selects the mark to look at, so briefing and films share this loop. The host
// counts as well; computers do not.
std::vector<std::string> waitingFor(const LobbyState& state, bool LobbyPlayer::* done) {
    std::vector<std::string> names;
    for (const LobbyPlayer& row : humans(state))
        if (!(row.*done)) names.push_back(row.name);
    return names;
}

} // namespace

// --- Colours -----------------------------------------------------------------------------------------------

u32 rowRgb(const LobbyPlayer& row) {
    return row.rgb ? row.rgb : formats::presetRgb(row.colour);
}

// A mission's own colours are blocked, but partners may share one. In a co-op skirmish everything
// is free because all humans get the first human's look. In versus only the other humans block a
// colour, not the computers.
bool colourFree(const LobbyState& state, int row, int preset) {
    if (state.settings.mode == LobbyMode::CoopMission) return !used(state.settings, preset);
    if (state.settings.mode == LobbyMode::CoopSkirmish) return true;
    for (int i = 0; i < std::ssize(state.rows); ++i) {
        const LobbyPlayer& other = state.rows[i];
        if (i == row || !other.human) continue;
        // A custom colour blocks every preset that lies too close to it, while a preset blocks
        // only its own number.
        if (other.rgb ? formats::colourDistance(other.rgb, formats::presetRgb(preset)) < kTooClose
                      : other.colour == preset)
            return false;
    }
    return true;
}

formats::CustomColourCheck colourVerdict(const LobbyState& state, int row, u32 rgb) {
    // Stays empty in a co-op skirmish, so no other player's colour counts against the wish there.
    std::vector<u32> taken;
    if (state.settings.mode == LobbyMode::CoopMission) {
        for (int i = 0; i < 8; ++i)
            if (used(state.settings, i)) taken.push_back(formats::presetRgb(i));
    } else if (state.settings.mode == LobbyMode::Versus) {
        for (int i = 0; i < std::ssize(state.rows); ++i)
            if (i != row && state.rows[i].human) taken.push_back(rowRgb(state.rows[i]));
    }
    return formats::checkCustomColour(rgb, taken);
}

int firstFreeColour(const LobbyState& state, int row) {
    const auto* found =
        std::ranges::find_if(kOrder, [&](int preset) { return colourFree(state, row, preset); });
    // If all six are taken, preset 0 is given out a second time rather than none.
    return found == kOrder.end() ? 0 : *found;
}

int partnerColour(const LobbySettings& settings, int preset) {
    // The wish is kept if the mission does not use it. With 0, 1 and 2 used, a wish for 2 becomes
    // 3. Only when all of kOrder is used does the wish stand, cut to 0 to 7.
    if (preset >= 0 && preset <= 7 && !used(settings, preset)) return preset;
    const auto* free = std::ranges::find_if(kOrder, [&](int colour) { return !used(settings, colour); });
    return free == kOrder.end() ? preset & 7 : *free;
}

// --- Who plays what ----------------------------------------------------------------------------------------

std::vector<LobbySavedSeat> savedSeatsOf(const MpStart& start) {
    std::vector<LobbySavedSeat> seats;
    for (int i = 0; i < std::ssize(start.players); ++i) {
        const MpPlayer& player = start.players[i];
        seats.push_back({player.name, player.human, start.sideOf(i), player.house, player.colour});
    }
    return seats;
}

// First the seats that were asked for, then the next free ones.
std::vector<int> lobbySeats(const LobbyState& state) {
    const std::vector<LobbySavedSeat>& saved = state.settings.savedSeats;
    std::vector<int> seats(state.rows.size(), -1);
    // Looks at the seats by reference, so one that was just given out is no longer free for the
    // next row.
    const auto free = [&](int seat) {
        return seat >= 0 && seat < std::ssize(saved) && saved[seat].human &&
               !std::ranges::contains(seats, seat);
    };
    // Two passes, so that a row without a wish cannot take a seat that a later row asks for. If
    // the host asks for none and the next player for 0, that player gets 0 and the host 1. If two
    // ask for the same seat, the earlier row gets it.
    for (std::size_t i = 0; i < seats.size(); ++i)
        if (state.rows[i].human && free(state.rows[i].savedSeat)) seats[i] = state.rows[i].savedSeat;
    for (std::size_t i = 0; i < seats.size(); ++i) {
        if (!state.rows[i].human || seats[i] >= 0) continue;
        int seat = 0;
        while (seat < std::ssize(saved) && !free(seat)) ++seat;
        // A human beyond the last free seat keeps -1, as computers do.
        if (seat < std::ssize(saved)) seats[i] = seat;
    }
    return seats;
}

// --- Is everybody there? -----------------------------------------------------------------------------------

std::vector<std::string> briefingWaitingFor(const LobbyState& state) {
    return waitingFor(state, &LobbyPlayer::briefed);
}
std::vector<std::string> moviesWaitingFor(const LobbyState& state) {
    return waitingFor(state, &LobbyPlayer::movieDone);
}
bool briefingComplete(const LobbyState& state) {
    return state.briefingActive && briefingWaitingFor(state).empty();
}
bool moviesComplete(const LobbyState& state) {
    return state.moviesActive && moviesWaitingFor(state).empty();
}

int firstFilesProblem(const LobbyState& state, FilesState* problem) {
    // Without a hash there is nothing to compare, and a saved game is checked through hasSave
    // instead.
    if (state.settings.contentHash == 0 || state.settings.savedGame != 0) return -1;
    // Starts behind the host, whose files are the measure for the others. The caller's problem is
    // written only when a row is found.
    for (int i = 1; i < std::ssize(state.rows); ++i) {
        if (!state.rows[i].human || state.rows[i].files == FilesState::Same) continue;
        if (problem) *problem = state.rows[i].files;
        return i;
    }
    return -1;
}

std::string contentKey(const LobbySettings& settings) {
    // The hash is part of the key, so it also changes when the host's files change under the same
    // map name.
    return std::format("{}|{}|{}|{}|{}", static_cast<int>(settings.mode), settings.map, settings.mission,
                       settings.folder, settings.contentHash);
}

// In a co-op skirmish the humans are on the host's side, whatever their rows say.
static bool nobodyHasAnEnemy(const LobbyState& state) {
    const int team = state.rows[0].team;
    // Team 0 is no team, so a host without one always has an opponent here. Otherwise a single row
    // outside his team is enough.
    return team != 0 && std::ranges::all_of(state.rows, [&](const LobbyPlayer& row) {
               return row.team == team || (row.human && state.settings.mode == LobbyMode::CoopSkirmish);
           });
}

static std::string newGameBlocker(const LobbyState& state) {
    const LobbySettings& settings = state.settings;
    const int rows = static_cast<int>(state.rows.size()), computers = rows - humanCount(state);
    if (settings.mode == LobbyMode::CoopMission)
        return settings.mission.empty() || settings.missionSide < 0 ? "choose a mission" : "";
    if (settings.mode == LobbyMode::CoopSkirmish) {
        if (computers == 0) return "add a computer player to fight";
        // All humans together take one place: a map for 4 has room for 3 computers, however many
        // humans there are.
        if (computers + 1 > settings.mapPlayers) return "too many computer players for this map";
        return nobodyHasAnEnemy(state) ? "everybody is in the same team" : "";
    }
    if (rows > settings.mapPlayers) return "too many players for this map";
    if (nobodyHasAnEnemy(state)) return "everybody is in the same team"; // the game would be won at once
    std::set<int> positions;
    for (const LobbyPlayer& row : state.rows)
        if (row.startPos >= 0 && !positions.insert(row.startPos).second)
            return "two players have the same start position";
    return "";
}

// The others had left when the game was saved: nobody else has that save.
static bool savedAlone(const LobbyState& state) {
    // Counts the humans who were still playing when the game was saved. Exactly one means that he
    // may resume without anybody joining.
    const auto stayed = [](const MpPlayer& player) { return player.human && !player.left; };
    return state.settings.savedGame != 0 && state.savedStart &&
           std::ranges::count_if(state.savedStart->players, stayed) == 1;
}

// The order decides which text is shown: players first, then files, then readiness, and last the
// settings or the save. LobbyHost also uses the result to cancel a running briefing or film phase.
std::string lobbyBlocker(const LobbyState& state) {
    const LobbySettings& settings = state.settings;
    if (humanCount(state) < 2 && !savedAlone(state)) return "waiting for another player to join";
    FilesState problem{};
    if (const int row = firstFilesProblem(state, &problem); row >= 0) {
        const std::string& name = state.rows[row].name;
        const std::string what = settings.mode == LobbyMode::CoopMission ? "mission" : "map";
        if (problem == FilesState::Different) return name + " has other files than the host for this " + what;
        if (problem == FilesState::Missing) return name + " does not have the files of this " + what;
        return "checking " + name + "'s files";
    }
    // The host is left out because his own readiness is never waited for.
    for (const LobbyPlayer& row : humans(state) | std::views::drop(1))
        if (!row.ready) return "waiting for " + row.name + " to be ready";
    if (settings.savedGame == 0) return newGameBlocker(state);
    for (const LobbyPlayer& row : humans(state))
        if (!row.hasSave) return row.name + " does not have this saved game";
    return humanCount(state) > std::ranges::count(settings.savedSeats, true, &LobbySavedSeat::human)
               ? "more players than the saved game had"
               : "";
}

// --- The start record --------------------------------------------------------------------------------------

namespace {

MpStart resumedStart(const LobbyState& state) {
    MpStart start = *state.savedStart;
    start.savedGame = state.settings.savedGame;
    // Marks every human as gone, and the loop below brings back those who hold a seat in the
    // lobby. If 2 of 3 humans return, the third stays marked as left. Computers are not affected.
    for (MpPlayer& player : start.players) player.left |= player.human;
    const std::vector<int> seats = lobbySeats(state);
    for (std::size_t i = 0; i < seats.size(); ++i) {
        if (seats[i] < 0 || seats[i] >= std::ssize(start.players)) continue;
        MpPlayer& player = start.players[seats[i]];
        if (!state.rows[i].name.empty()) player.name = state.rows[i].name;
        player.left = false;
        player.seat = seats[i];
    }
    return start;
}

u8 coopModeOf(const LobbySettings& s) {
    // The wish counts only if the mission offers the mode in coopModes, bit value 4 for mode 2 and
    // 2 for mode 1, and names a side for it. Mode 2 also needs a side other than the mission's.
    // Otherwise the result is 0, where both players share the mission's side and house.
    if (s.coopMode == 2)
        return s.partnerSide >= 0 && (s.coopModes & 4) && s.partnerSide != s.missionSide ? 2 : 0;
    return s.coopMode == 1 && s.allySide >= 0 && (s.coopModes & 2) ? 1 : 0;
}

// The second player of a mission may have a side of his own.
void placePartner(MpPlayer& player, const LobbyPlayer& row, const LobbySettings& s, u8 coopMode) {
    if (coopMode == 1) {
        player.side = s.allySide;
        player.house = s.allyHouse;
        return;
    }
    player.side = s.partnerSide;
    const int house = s.partnerHouseFree ? row.house : s.missionHouse;
    // With a free choice, houses 0 to 3 and 6 are accepted, so a wish for 5 becomes 0. Without it
    // the mission's house is used, and one of 3 or more becomes 0.
    const bool known = s.partnerHouseFree ? (house >= 0 && house <= 3) || house == 6 : house < 3;
    player.house = known ? house : 0;
    player.colour = partnerColour(s, row.colour);
}

MpPlayer humanPlayer(const LobbyState& state, const LobbyPlayer& row, int index, u8 coopMode) {
    const LobbySettings& s = state.settings;
    MpPlayer player;
    player.name = row.name.empty() ? "Player " + std::to_string(index + 1) : row.name;
    player.seat = index;
    // In a co-op skirmish everybody takes colour, house, team and start position from the first
    // human, since they play one side together.
    const LobbyPlayer& look = s.mode == LobbyMode::CoopSkirmish ? *humans(state).begin() : row;
    player.colour = look.colour;
    player.rgb = look.rgb;
    if (s.mode == LobbyMode::CoopMission) {
        player.side = s.missionSide;
        player.house = s.missionHouse;
        // Index 1 is the second human in row order; any others stay on the mission's side.
        if (index == 1 && coopMode > 0) placePartner(player, row, s, coopMode);
        return player;
    }
    // In versus each human is a side of his own. In a co-op skirmish all are side 0.
    player.side = s.mode == LobbyMode::Versus ? index : 0;
    player.house = s.mode == LobbyMode::Versus ? std::clamp(look.house, 0, 2) : look.house;
    player.team = look.team;
    player.startPos = look.startPos;
    return player;
}

void copyRules(const LobbySettings& s, MpStart& start) {
    start.techLevel = s.techLevel;
    start.credits = s.credits;
    start.startingUnits = s.startingUnits;
    start.worms = s.worms;
    start.crates = s.crates;
    start.rules = s.rules;
    start.gameSpeed = s.gameSpeed;
    start.takeover = s.takeover;
    start.autoDelay = s.autoDelay;
    start.difficulty = std::clamp(s.difficulty, 0, 2);
    // Out-of-range values are pulled to the nearest limit: 0 becomes 1 and 90 becomes 60.
    start.inputDelay = std::clamp(s.inputDelay, 1, 60);
    start.pausesPerPlayer = std::max(s.pausesPerPlayer, -1);
    start.cutscenes = s.mode == LobbyMode::CoopMission ? s.cutscenes : 0;
    // The pause details count only together with this rule; without it they are set to off or 0,
    // whatever the lobby holds.
    const bool tacticalPause = s.rules & game::mprule::TacticalPause;
    start.pauseConsent = tacticalPause && s.pauseConsent;
    start.pauseMaxSeconds = tacticalPause ? std::max(s.pauseMaxSeconds, 0) : 0;
    start.ordersWhilePaused = tacticalPause && s.ordersWhilePaused;
    start.startTime = std::min<u8>(s.startTime, 4);
}

} // namespace

MpStart startFromLobby(const LobbyState& state, u32 seed) {
    const LobbySettings& s = state.settings;
    // A resumed game keeps the saved record's seed and rules, so the seed given here is not used.
    if (s.savedGame != 0 && state.savedStart) return resumedStart(state);
    MpStart start;
    start.seed = seed;
    start.map = s.map;
    if (s.mode == LobbyMode::CoopMission) {
        start.map = start.mission = s.mission;
        start.missionFolder = s.folder;
        start.missionSide = s.missionSide;
        start.coopMode = coopModeOf(s);
        if (start.coopMode == 2) {
            start.partnerSpawnX = s.partnerSpawnX;
            start.partnerSpawnY = s.partnerSpawnY;
        }
    }
    // Humans come first, and the list's size before each insertion is the new player's index.
    // LobbyHost::start numbers the seats in the same way, so the order must stay the same in both.
    for (const LobbyPlayer& row : humans(state))
        start.players.push_back(
            humanPlayer(state, row, static_cast<int>(start.players.size()), start.coopMode));
    for (const LobbyPlayer& row : state.rows) {
        // Missions get no computer rows, and the record holds at most 8 players; computers beyond
        // that are left out.
        if (row.human || s.mode == LobbyMode::CoopMission || start.players.size() >= 8) continue;
        MpPlayer& player = start.players.emplace_back();
        player.human = false;
        player.name = row.name.empty() ? "Computer" : row.name;
        player.team = row.team;
    }
    copyRules(s, start);
    return start;
}

} // namespace vyr::net
