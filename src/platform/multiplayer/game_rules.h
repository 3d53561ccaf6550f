// The switches and lists of values of a network game's rules, for the lobby, its result page and the command
// line.
#pragma once

#include "game/saves/mp_start.h"
#include "game/world/world.h"

#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace vyr::platform {

struct RuleSwitch {
    std::uint32_t bit;
    const char* word; // on the command line
    const char* label;
    const char *off, *on;
};
inline constexpr std::array kRuleSwitches{
    RuleSwitch{game::mprule::ModernMovement, "modern", "Unit movement", "Original", "Modern"},
    RuleSwitch{game::mprule::StarportRetry, "starport-retry", "Starport retries", "Off", "On"},
    RuleSwitch{game::mprule::BuildTopRow, "top-row", "Build on top row", "Off", "On"},
    RuleSwitch{game::mprule::ModernAi, "modern-ai", "AI", "Original", "Modern"},
    RuleSwitch{game::mprule::RallyPoints, "rally", "Rally points", "Off", "On"},
    RuleSwitch{game::mprule::AutoQueue, "queue", "Extended queue", "Off", "On"},
    RuleSwitch{game::mprule::AttackMove, "attack-move", "Attack-move", "Off", "On"},
    RuleSwitch{game::mprule::PoolsGrow, "unlimited-units", "Unit limit", "Original", "Unlimited"},
    RuleSwitch{game::mprule::TacticalPause, "tactical-pause", "Tactical pause", "Off", "On"},
};

inline constexpr std::array kMpCredits{1000, 2500, 3000, 3500, 4000,  4500,  5000,
                                       5500, 6000, 6500, 7000, 10000, 15000, 20000};
inline constexpr std::array kMpUnits{0, 3, 5, 10}; // beside the construction vehicle
inline constexpr std::array kMpSpeeds{40, 60, 80, 100};
int nearestMpSpeed(int gameSpeed);                      // a player's own may lie between them
inline constexpr std::array kMpPauses{0, 1, 3, 5, -1};  // -1: any number
inline constexpr std::array kMpPauseSeconds{0, 30, 60}; // 0: no limit

std::vector<std::string> wormWords(); // how many worms there are, translated

// What was played by, as label and value, translated.
std::vector<std::pair<std::string, std::string>> mpRulesRows(const game::MpStart& start);

} // namespace vyr::platform
