/*
 * Checks the description of a multiplayer game that is passed on before play, from its bytes to
 * the world it starts. An MpStart goes through encodeStart and decodeStart and must come back
 * equal, while bad values must end in a SaveError with an exact text. Further tests look at how
 * players are given sides, which records a world accepts, and who controls a side when a saved
 * game is resumed. The helpers build small starts, and the worlds come from the flat test game.
 */
#include "game/saves/mp_start.h"

#include "game/saves/mp_world.h"
#include "game/saves/serializer.h"
#include "game/saves/world_state.h"
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;

namespace {

MpPlayer player(bool human, i32 side) {
    MpPlayer one;
    one.human = human;
    one.side = side;
    return one;
}

MpStart startWith(std::vector<MpPlayer> players) {
    MpStart start;
    start.players = std::move(players);
    return start;
}

// Encoding stands inside the try as well, so a refusal by either half of the trip is reported by
// its text.
std::string errorOf(const MpStart& start) {
    try {
        decodeStart(encodeStart(start));
        return "";
    } catch (const SaveError& error) {
        return error.what();
    }
}

} // namespace

TEST(MpStart, TravelsWhole) {
    // The second player keeps side -1 and its other defaults, so a negative side has to survive
    // the trip too. Most fields below get a number of their own, so two of them swapped in the
    // encoding would break the comparison.
    MpStart start = startWith({player(true, 3), player(false, -1)});
    start.map = "4PLAY1.MAP";
    start.folder = "BLOXTREE.R16";
    start.seed = 2;
    start.players[0].name = "Ann";
    start.players[0].house = 1;
    start.players[0].colour = 4;
    start.players[0].team = 5;
    start.players[0].startPos = 6;
    start.players[0].seat = 7;
    start.players[0].left = true;
    start.players[0].pausesUsed = 8;
    start.players[0].rgb = 0xabcdef;
    start.techLevel = 9;
    start.credits = 10;
    start.startingUnits = 11;
    start.worms = 12;
    start.difficulty = 13;
    start.crates = true;
    start.rules = 14;
    start.gameSpeed = 15;
    start.inputDelay = 16;
    start.syncInterval = 17;
    start.dataHash = 0x1234567890abcdef;
    start.mission = "V4V1";
    start.missionFolder = "RIVERS";
    start.missionSide = 7;
    start.pausesPerPlayer = -1;
    start.cutscenes = 1;
    start.takeover = false;
    start.coopMode = 2;
    start.partnerSpawnX = 18;
    start.partnerSpawnY = 19;
    start.autoDelay = false;
    start.pauseConsent = 1;
    start.pauseMaxSeconds = 20;
    start.ordersWhilePaused = false;
    start.startTick = 21;
    start.savedGame = 22;
    start.startTime = 4;
    EXPECT_EQ(decodeStart(encodeStart(start)), start);

    // Only the low 24 bits of the colour travel: 0x5abcdef goes in and 0xabcdef comes out.
    start.players[0].rgb |= 0x5000000;
    EXPECT_EQ(decodeStart(encodeStart(start)).players[0].rgb, 0xabcdefu);
}

TEST(MpStart, RefusesWhatNoHostSends) {
    // One default player makes a valid start. Each case below changes a single thing in it, so the
    // error can come from nothing else.
    const MpStart good = startWith({MpPlayer()});
    EXPECT_EQ(errorOf(good), "");
    const struct {
        const char* error;
        void (*change)(MpStart&);
    } cases[] = {
        {"game start: another protocol version", [](MpStart& s) { s.version = 18; }},
        {"game start: bad player count", [](MpStart& s) { s.players.clear(); }},
        {"game start: bad player count", [](MpStart& s) { s.players.resize(9); }},
        {"game start: bad co-op mode", [](MpStart& s) { s.coopMode = 3; }},
        {"game start: bad pause rule", [](MpStart& s) { s.pauseConsent = 2; }},
        {"game start: bad cutscene rule", [](MpStart& s) { s.cutscenes = 3; }},
        {"game start: bad day/night rule", [](MpStart& s) { s.startTime = 5; }},
        {"game start: bad mission side", [](MpStart& s) { s.mission = "V4V1"; }},
    };
    // A fresh copy for each case keeps one damage from hiding the next.
    for (const auto& test : cases) {
        MpStart start = good;
        test.change(start);
        EXPECT_EQ(errorOf(start), test.error);
    }
    // Dots within a name are fine, but a name of nothing but one or two dots, a slash, a backslash
    // or a line break is refused.
    for (const char* name : {"", "4PLAY1.MAP", "a..b", "Ünten"}) EXPECT_TRUE(isPlainFileName(name)) << name;
    for (const char* name : {".", "..", "../x", "/etc", "a\\b", "a\nb"})
        EXPECT_FALSE(isPlainFileName(name)) << name;
}

TEST(MpStart, ResolvesSides) {
    // A side of -1 leaves the choice to the start: beside a player on side 3, the next one comes
    // out on 4. humanSideCount there is 5, one past the highest human side and not the number of
    // sides in use, and the mask is 8 + 16 = 0x18. Two humans sharing side 0 count twice as humans
    // but set one bit.
    const struct {
        std::vector<MpPlayer> players;
        std::vector<i32> sides;
        i32 humans, humanSides;
        u32 mask;
    } cases[] = {
        {{player(true, -1), player(true, -1), player(false, -1)}, {0, 1, 2}, 2, 2, 3},
        {{player(true, 3), player(true, -1)}, {3, 4}, 2, 5, 0x18},
        {{player(true, 0), player(true, 0), player(true, 2)}, {0, 0, 2}, 3, 3, 5},
        {{player(false, -1), player(true, -1)}, {0, 1}, 1, 1, 1},
        {{}, {0}, 1, 1, 1},
    };
    for (const auto& test : cases) {
        const MpStart start = startWith(test.players);
        // The loop runs over the expected sides, not the players, so the row without players still
        // asks for side 0. Such a start answers like one with a single human.
        for (i32 i = 0; i < std::ssize(test.sides); ++i) EXPECT_EQ(start.sideOf(i), test.sides[i]);
        EXPECT_EQ(start.humanCount(), test.humans);
        EXPECT_EQ(start.humanSideCount(), test.humanSides);
        EXPECT_EQ(start.humanMask(), test.mask);
    }
    MpStart coop = startWith({player(true, 1), player(true, 4)});
    coop.mission = "V4V1";
    coop.missionSide = 1;
    // A mission alone gives no partner. It takes co-op mode 2 and a human whose side differs from
    // missionSide, so moving the second player to side 1 takes the partner away again.
    EXPECT_EQ(coop.coopPartnerSide(), -1);
    coop.coopMode = 2;
    EXPECT_EQ(coop.coopPartnerSide(), 4);
    coop.players[1].side = 1;
    EXPECT_EQ(coop.coopPartnerSide(), -1);
}

TEST(MpStart, RecordsConcernHumanSidesAlone) {
    Game game;
    game.world.skirmish = 1;
    game.unit(1, Tank, 5, 5);
    game.unit(2, Tank, 9, 9);
    // The mask 3 makes sides 0 and 1 human. Side 2 has a unit but is no human side, so its record
    // is refused like that of side 8.
    game.world.setHumanSides(3, true);
    EXPECT_FALSE(applyMpRecord(game.world, {.kind = 2, .side = 2}));
    EXPECT_FALSE(applyMpRecord(game.world, {.kind = 2, .side = 8}));
    // Side 1 is human, so here it is the kind that is refused.
    EXPECT_FALSE(applyMpRecord(game.world, {.kind = 4, .side = 1}));
    EXPECT_TRUE(applyMpRecord(game.world, {.kind = 3, .side = 0}));
    EXPECT_TRUE(game.world.aiActive(0));
    const MpRecord surrender{.kind = 2, .side = 1};
    // The same kind that was refused for side 2 now goes through a whole tick, with no orders
    // beside it, and touches the outcome of side 1 alone.
    runMpTick(game.world, {&surrender, 1}, {});
    EXPECT_EQ(game.world.sideOutcome[1], 2);
    EXPECT_EQ(game.world.sideOutcome[2], 0);
}

TEST(MpStart, WhoComesBackToASavedGameHasHisSideForHimself) {
    Game game;
    game.world.skirmish = 1;
    for (const int side : {0, 1, 2}) game.unit(side, Tank, 5 + 4 * side, 5);
    game.world.setHumanSides(7, true);
    // Both sides are under computer control when the state is saved, so any difference after
    // loading comes from the start given to resumeMpWorld.
    for (const u8 side : {u8{1}, u8{2}}) EXPECT_TRUE(applyMpRecord(game.world, {.kind = 3, .side = side}));
    const std::vector<u8> state = saveWorldState(game.world);

    MpStart start = startWith({player(true, 0), player(true, 1), player(true, 2)});
    // Being marked as left keeps side 2 with the computer. The player of side 1 is present and
    // gets his side back.
    start.players[2].left = true;
    Game resumed;
    resumeMpWorld(resumed.world, start, state, kSaveVersion);
    EXPECT_FALSE(resumed.world.aiActive(1));
    EXPECT_TRUE(resumed.world.aiActive(2));
}
