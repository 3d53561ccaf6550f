/*
 * Checks how a mission's points are shared out and counted up, and how the table of best scores
 * keeps its order. The counter works out its targets from the sides' losses and spice, then moves
 * towards them as the caller passes the time to step, or at once through finish.
 */
#include "game/missions/score.h"

#include <gmock/gmock.h>

using namespace vyr::game;
using testing::ElementsAre;

TEST(Score, SharesThePointsByLosses) {
    ScoreInput input;
    input.sides[0] = {.present = true, .unitsLost = 10, .spice = 300};
    input.sides[3] = {.present = true, .unitsLost = 30, .spice = 100};
    input.sides[4] = {.unitsLost = 1000}; // took no part
    // The enemy lost 30 of 40 units, so the player gets 30 / 40 of 150, cut to 112, and the enemy
    // the other 38. Spice shares out 50 in the same way, as 37 and 13.
    EXPECT_THAT(ScoreCounter(input, 1).targets, ElementsAre(112, 0, 37, 38, 0, 13));
    EXPECT_THAT(ScoreCounter({}, 1).targets, ElementsAre(0, 0, 0, 0, 0, 0));
}

TEST(Score, CountsCategoryByCategoryAndALostMissionHalf) {
    ScoreInput input;
    input.lost = true;
    ScoreCounter counter(input, 1);
    counter.targets = {100, 50, 20, 0, 0, 0};
    u32 ms = 1;
    for (int i = 0; i < 100; ++i) EXPECT_TRUE(counter.step(ms += 33));
    // The 100 steps have filled the first category. The second starts only when 2000 ms have
    // passed since the last of them.
    EXPECT_FALSE(counter.step(ms + 1999));
    EXPECT_TRUE(counter.step(ms + 2000));
    EXPECT_EQ(counter.counts[1], 1);
    EXPECT_EQ(counter.barWidth(true, 0), 66);
    counter.finish();
    EXPECT_TRUE(counter.finished);
    EXPECT_EQ(counter.shown(true, 0), 50);
    EXPECT_EQ(counter.shown(true, 1), 25);
    EXPECT_EQ(counter.playerTotal, 42);
}

TEST(HighScoreTable, KeepsTheSixBest) {
    HighScores table;
    for (const int score : {300, 100, 500, 200, 400, 250}) insertHighScore(table, score, 1, 4);
    // The table is full and its lowest score is 100, so an equal one finds no place.
    EXPECT_EQ(insertHighScore(table, 100, 1, 4), -1);
    EXPECT_EQ(insertHighScore(table, 500, 1, 1), 1); // below its equal
    EXPECT_EQ(insertHighScore(table, 1350, 9, 10), 0);
    std::vector<int> scores;
    for (const HighScore& entry : table) scores.push_back(entry.score);
    EXPECT_THAT(scores, ElementsAre(1350, 500, 500, 400, 300, 250));
    EXPECT_EQ(table[0].rank, 11);
    EXPECT_EQ(table[0].house, 3);
    EXPECT_EQ(table[0].mission, 9);
    EXPECT_EQ(table[2].mission, 1);
    EXPECT_EQ(scoreRank(249), 0);
    EXPECT_EQ(scoreRank(250), 1);
}
