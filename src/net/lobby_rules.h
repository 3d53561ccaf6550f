// What a lobby allows, why its game cannot start yet, and the record it starts with.
#pragma once

#include "formats/data/player_colours.h"
#include "net/lobby_state.h"

#include <string>
#include <vector>

namespace vyr::net {

u32 rowRgb(const LobbyPlayer& row); // its own colour, else the preset's
bool colourFree(const LobbyState& state, int row, int preset);
formats::CustomColourCheck colourVerdict(const LobbyState& state, int row, u32 rgb);
int firstFreeColour(const LobbyState& state, int row);
int partnerColour(const LobbySettings& settings, int preset); // free in the mission; else the first that is

std::vector<LobbySavedSeat> savedSeatsOf(const game::MpStart& start);
std::vector<int> lobbySeats(const LobbyState& state); // the saved seat that each row plays, or -1

bool briefingComplete(const LobbyState& state);
bool moviesComplete(const LobbyState& state);
std::vector<std::string> briefingWaitingFor(const LobbyState& state);
std::vector<std::string> moviesWaitingFor(const LobbyState& state);

// The first joined player whose files are not the host's, or -1.
int firstFilesProblem(const LobbyState& state, FilesState* problem = nullptr);
std::string contentKey(const LobbySettings& settings); // changes with the files that the game needs
std::string lobbyBlocker(const LobbyState& state);     // in English; empty: the game can start
game::MpStart startFromLobby(const LobbyState& state, u32 seed);

} // namespace vyr::net
