// How a mission of the campaign is scored: three categories that count up on the score page, the ranks, and
// the table of the best.
#pragma once

#include "game/world/types.h"

#include <array>
#include <string>

namespace vyr::game {

// What the sides of a finished game lost and gained.
struct ScoreInput {
    struct SideScore {
        bool present = false;
        i32 house = 0;
        i32 unitsLost = 0, buildingsLost = 0;
        i32 spice = 0; // credits it brought
        i32 unitsKilled = 0, buildingsKilled = 0;
        i32 colour = 0;
    };
    std::array<SideScore, kSides> sides;
    i32 side = 0; // the player's
    i32 house = 0;
    bool lost = false;
    i32 mission = 1;    // of the campaign that comes next
    bool again = false; // the battle was over when it was loaded
};

// Points of each category: units, buildings, spice.
inline constexpr std::array<int, 3> kScoreCategoryMax{150, 100, 50};

struct ScoreCounter {
    ScoreCounter() = default;
    ScoreCounter(const ScoreInput& input, float scoreFactor);

    bool step(u32 ms); // counts on by one point; false while it waits or has ended
    void finish();     // all of it at once
    int shown(bool player, int category) const;
    int barWidth(bool player, int category) const; // 0 to 100

    std::array<int, 6> targets{}, counts{}; // the player's three categories, then the enemy's
    float factor = 1;
    int divisor = 1; // a lost mission counts half
    bool finished = false;
    int playerTotal = 0, enemyTotal = 0;

private:
    int category() const; // 3: all counted
    bool paused_ = false;
    u32 lastStep_ = 0; // ms
};

int scoreRank(int score); // 0 to 11

struct HighScore {
    bool used = false;
    std::string name;
    int rank = 0;
    int house = 0;
    int mission = 0;
    int score = 0;
};
using HighScores = std::array<HighScore, 6>; // the best first

// An entry without a name. `mission` is the one that comes next.
HighScore highScore(int score, int house, int mission);
// Returns the row of the new entry or -1.
int insertHighScore(HighScores& table, int score, int house, int mission);

} // namespace vyr::game
