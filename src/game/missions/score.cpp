/*
 * Turns what the sides lost and earned into points for units, buildings and spice, and counts them
 * up for display. The constructor fixes six targets; step raises the counts towards them, one
 * category after another, and renews the totals until category returns 3 and finished is set.
 * finish drives the same steps with made-up times. The high score functions work apart from the
 * counter, on a table kept in descending order.
 */
#include "game/missions/score.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::game {

namespace {

constexpr u32 kPause = 2000; // ms between two categories
// The rank is the number of limits the score exceeds: 249 gives 0, 250 gives 1 and 1350 gives 11.
constexpr std::array kRanks{249, 299, 349, 499, 649, 799, 949, 1099, 1199, 1299, 1349};

// Rounds down, and an empty whole gives 0 instead of a division by zero: 3 of 7 at 150 points is
// 450 / 7 = 64.
int share(u64 part, u64 whole, int points) {
    return whole == 0 ? 0 : static_cast<int>(part * static_cast<u64>(points) / whole);
}

} // namespace

ScoreCounter::ScoreCounter(const ScoreInput& input, float scoreFactor)
    : factor(scoreFactor), divisor(input.lost ? 2 : 1) {
    const auto count = [](i32 value) { return static_cast<u64>(static_cast<u32>(value)); };
    u64 units = 0, buildings = 0, spice = 0;
    for (const ScoreInput::SideScore& side : input.sides) {
        if (!side.present) continue;
        units += count(side.unitsLost);
        buildings += count(side.buildingsLost);
        spice += count(side.spice);
    }
    const ScoreInput::SideScore& own =
        input.sides[static_cast<std::size_t>(std::clamp(input.side, 0, kSides - 1))];
    const auto others = [](u64 all, u64 mine) { return all - std::min(all, mine); };
    const std::array<u64, 3> all{units, buildings, spice};
    // For units and buildings the player scores by what the others lost: with 2 of 8 lost units
    // his own, 6 * 150 / 8 = 112 points are his and 38 the enemy's.
    const std::array<u64, 3> mine{others(units, count(own.unitsLost)),
                                  others(buildings, count(own.buildingsLost)), count(own.spice)};
    for (std::size_t i = 0; i < 3; ++i) {
        targets[i] = share(std::min(mine[i], all[i]), all[i], kScoreCategoryMax[i]);
        targets[i + 3] = all[i] == 0 ? 0 : kScoreCategoryMax[i] - targets[i];
    }
}

int ScoreCounter::category() const {
    for (std::size_t i = 0; i < 3; ++i)
        if (counts[i] < targets[i] || counts[i + 3] < targets[i + 3]) return static_cast<int>(i);
    return 3;
}

bool ScoreCounter::step(u32 ms) {
    // The unsigned difference stays right when ms wraps round to 0.
    if (paused_ && ms - lastStep_ < kPause) return false;
    paused_ = false;
    lastStep_ = ms;
    const int now = category();
    if (now == 3) {
        finished = true;
        return false;
    }
    for (const std::size_t i : {static_cast<std::size_t>(now), static_cast<std::size_t>(now) + 3})
        if (counts[i] < targets[i]) ++counts[i];
    paused_ = now < 2 && category() != now;

    playerTotal = enemyTotal = 0;
    for (int i = 0; i < 3; ++i) {
        playerTotal += shown(true, i);
        enemyTotal += shown(false, i);
    }
    // shown has halved each part already: full counts at factor 1 give 75 + 50 + 25 = 150, then
    // 75.
    playerTotal /= divisor; // once more: a lost mission is worth little
    return true;
}

void ScoreCounter::finish() {
    // Each pass moves on 2001 ms, so no pause holds it up. The limit allows 2000 passes, while the
    // targets need at most 150 + 100 + 50 = 300 counting steps.
    for (u32 ms = 0; !finished && ms < 2'000 * 2001; ms += kPause + 1) step(ms);
}

int ScoreCounter::shown(bool player, int wanted) const {
    const auto index = static_cast<std::size_t>(wanted + (player ? 0 : 3));
    const int value = static_cast<int>(factor * static_cast<float>(counts[index]));
    return player ? value / divisor : value;
}

int ScoreCounter::barWidth(bool player, int wanted) const {
    return counts[static_cast<std::size_t>(wanted + (player ? 0 : 3))] * 100 /
           kScoreCategoryMax[static_cast<std::size_t>(wanted)];
}

// Scores are compared as unsigned numbers, so that a negative one counts as the highest.
int scoreRank(int score) {
    return static_cast<int>(std::ranges::count_if(
        kRanks, [&](int limit) { return static_cast<u32>(score) > static_cast<u32>(limit); }));
}

HighScore highScore(int score, int house, int mission) {
    return {.used = true,
            .name = "",
            .rank = scoreRank(score),
            .house = std::clamp(house, 0, 3),
            .mission = std::max(mission - 1, 1),
            .score = score};
}

int insertHighScore(HighScores& table, int score, int house, int mission) {
    const auto place = std::ranges::find_if(table, [&](const HighScore& entry) {
        // Only a strictly lower score gives way, so a tie goes below the older entry.
        return !entry.used || static_cast<u32>(entry.score) < static_cast<u32>(score);
    });
    if (place == table.end()) return -1;
    std::shift_right(place, table.end(), 1);
    *place = highScore(score, house, mission);
    return static_cast<int>(place - table.begin());
}

} // namespace vyr::game
