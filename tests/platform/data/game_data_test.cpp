/*
 * Checks what loadGameData makes of a start request and a game folder: which files it picks, how
 * their values end up in GameData and which error it throws. Apart from the house names, the tests
 * write a TinyGame, a small game in a temporary folder, then add, replace or remove files and load
 * it. skirmishOn and missionOf build the request, and failure turns an exception into text. A load
 * reads the folder afresh, so a test can change a file between two loads. skirmishSetupOf comes
 * after the load and can point into its GameData, which must outlive the setup.
 */
#include "platform/data/game_data.h"

#include "support/tiny_game.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace vyr::platform {
namespace {

using test::littleEndian;
using test::TinyGame;
using testing::HasSubstr;

GameStart skirmishOn(const std::string& map) {
    GameStart start;
    start.map = map;
    start.skirmish = true;
    return start;
}

GameStart missionOf(const std::string& map) {
    GameStart start;
    start.map = map;
    return start;
}

// A load that works gives "loaded", which is no error text, so one comparison covers both
// outcomes. Exceptions of other types aren't caught and fail the test.
std::string failure(const TinyGame& game, const GameStart& start) {
    try {
        loadGameData(game.data, start);
        return "loaded";
    } catch (const std::runtime_error& error) {
        return error.what();
    }
}

// The INI differs in case from the other two files, and tests ask for dust.map, so the three have
// to be matched without regard to case. An empty text still writes the INI.
void addMission(const TinyGame& game, const std::string& ini) {
    game.add("data/Missions/Dust.map", test::mapBytes());
    game.add("data/Missions/Dust.mis", test::misBytes("BLOXBASE", "TILEATR1"));
    game.add("data/Missions/dust.INI", ini);
}

TEST(GameData, SkirmishTerrainFollowsTheMapsName) {
    const TinyGame game;
    game.add("data/maps/2PLAY12.MAP", test::mapBytes());
    const GameData data = loadGameData(game.data, skirmishOn("2play12.map"));
    EXPECT_EQ(data.tilesetFile, "BLOXBASE.R16");
    EXPECT_FALSE(data.isMission);
    EXPECT_EQ(data.scenario.width, 8);
    EXPECT_EQ(loadGameData(game.data, skirmishOn("2PLAY1.MAP")).tilesetFile, "BLOXTREE.R16");

    // With _SPAWN.MIS gone, _PRAC.MIS stands in for it and its own tileset counts: the same map
    // gave BLOXTREE above and now gives BLOXBASE. With neither file the load fails.
    game.add("data/maps/_PRAC.MIS", test::misBytes("BLOXBASE", "TILEATR2"));
    game.remove("data/maps/_SPAWN.MIS");
    EXPECT_EQ(loadGameData(game.data, skirmishOn("2PLAY1.MAP")).tilesetFile, "BLOXBASE.R16");
    game.remove("data/maps/_PRAC.MIS");
    EXPECT_EQ(failure(game, skirmishOn("2PLAY1.MAP")), "mission file not found");
}

TEST(GameData, AChosenTilesetIsNamedWithOrWithoutItsEnding) {
    const TinyGame game;
    GameStart start = skirmishOn("2PLAY1.MAP");
    for (const char* name : {"BLOXBASE", "BLOXBASE.R16"}) {
        start.tileset = name;
        EXPECT_EQ(loadGameData(game.data, start).tilesetFile, "BLOXBASE.R16") << name;
    }
}

TEST(GameData, WinterTilesetsTakeTheirColoursFromThePalette) {
    const TinyGame game;
    game.add("data/maps/2PLAY13.MAP", test::mapBytes());
    // 256 colours of three bytes, of which colour 5 alone isn't black. Its components 63 and 32
    // have six bits and lose one on the way to a 16-bit pixel: 63 becomes 31 and shows as 31 * 8 +
    // 7 = 255, 32 becomes 16 and shows as 16 * 8 + 4 = 132.
    std::string palette(768, '\0');
    palette.replace(3 * 5, 2, "\x3F\x20");
    game.add("data/bin/PALETTE.BIN", palette);
    const GameData data = loadGameData(game.data, skirmishOn("2PLAY13.MAP"));
    EXPECT_EQ(data.tilesetFile, "BLOXXMAS.R8");
    EXPECT_TRUE(skirmishTiles(game.data, "2PLAY13.MAP").ends_with("/BLOXXMAS.R8")) << "for its small picture";
    const formats::R16Frame& tile = data.tiles.frames[5];
    EXPECT_EQ(tile.bits, 16);
    EXPECT_EQ(formats::decodeFrame(data.tiles, tile, false)[0], render::rgba(255, 132, 0));
    game.add("data/bin/PALETTE.BIN", "short");
    EXPECT_EQ(failure(game, skirmishOn("2PLAY13.MAP")), "bin/Palette.bin: too short");
}

TEST(GameData, ErrorsNameTheMissingFile) {
    for (const auto& [file, error] :
         std::vector<std::pair<const char*, const char*>>{{"maps/2PLAY1.MAP", "map 2PLAY1.MAP not found"},
                                                          {"BLOXTREE.R16", "tileset BLOXTREE.R16 not found"},
                                                          {"DATA.R16", "DATA.R16 not found"},
                                                          {"bin/Templates.bin", "Templates.bin not found"},
                                                          {"bin/TILEDATA.BIN", "TILEDATA.BIN not found"},
                                                          {"bin/COLOURS.BIN", "COLOURS.BIN not found"},
                                                          {"bin/SPEED.BIN", "SPEED.BIN not found"},
                                                          {"bin/ARMOUR.BIN", "ARMOUR.BIN not found"},
                                                          {"bin/TILEATR1.BIN", "TILEATR1.BIN not found"},
                                                          {"FONT.FNT", "FONT.FNT not found"}}) {
        const TinyGame game;
        game.remove(std::string("data/") + file);
        EXPECT_EQ(failure(game, skirmishOn("2PLAY1.MAP")), error);
    }
}

TEST(GameData, ErrorsNameTheDamagedFile) {
    for (const auto& [file, error] : std::vector<std::pair<const char*, const char*>>{
             {"maps/2PLAY1.MAP", "2PLAY1.MAP: unexpected end of data"},
             {"maps/_SPAWN.MIS", "_SPAWN.MIS: MIS: file too small (1 bytes)"},
             {"BLOXTREE.R16", "BLOXTREE.R16: R16: truncated frame header at 0"},
             {"DATA.R16", "DATA.R16: R16: truncated frame header at 0"},
             {"bin/Templates.bin", "Templates.bin: unexpected size 1"},
             {"bin/SPEED.BIN", "SPEED.BIN: unexpected size"},
             {"UI_DATA/Text.UIB", "Text.UIB: unexpected end of data"},
             {"FONT.FNT", "FONT.FNT: FNT: too small"}}) {
        const TinyGame game;
        game.add(std::string("data/") + file, "x");
        EXPECT_EQ(failure(game, skirmishOn("2PLAY1.MAP")), error);
    }
}

TEST(GameData, NamesFromAHostStayInTheDataFolders) {
    const TinyGame game;
    // Both files exist one level above the data folder, so ../ would reach them. The error
    // therefore comes from the name and not from an absent file.
    game.add("x.R16", test::r16Bytes(test::tinyFrames(0, 1)));
    game.add("x.MAP", test::mapBytes());
    GameStart start = skirmishOn("2PLAY1.MAP");
    start.tileset = "../x.R16";
    EXPECT_EQ(failure(game, start), "tileset ../x.R16 not found");
    EXPECT_EQ(failure(game, skirmishOn("../x.MAP")), "map ../x.MAP not found");
}

TEST(GameData, MissionsReadNothingOutsideTheirCampaign) {
    const TinyGame game;
    game.add("secret.ini", "[Player1]\nname=Secret\n");
    game.add("secret.uib", test::uibBytes({{"VM1Text2", "Secret"}}));
    game.add("secret.bin", std::string(256, '\x7F'));
    game.add("outside/data/DATA.R16", test::r16Bytes(test::tinyFrames(0, 1)));
    game.add("CustomCampaignData/Coast/readme.txt", "x");
    // The relative paths climb just far enough to reach what was written in the game's root, such
    // as three steps up from Coast/Players to secret.ini, and the colours use an absolute path.
    // The two long numbers don't fit an int and the text isn't valid UTF-8. None of this may stop
    // the load.
    addMission(game, "[Basic]\nSideId=99999999999\nTextUib=../../secret.uib\n[Data]\nCampaignFolder=Coast\n"
                     "ModsFolder=../../outside\nPlayersFile=../../../secret.ini\n"
                     "ColoursFile=" +
                         game.root + "/secret.bin\n[Text]\n99999999999=\xC3\xFF\n");
    const GameData data = loadGameData(game.data, missionOf("dust.map"));
    EXPECT_EQ(data.modsDataDir, "");
    EXPECT_EQ(data.sprites.frames.size(), 250u);
    EXPECT_EQ(data.sideNames[1], "");
    EXPECT_EQ(data.houseColours[0][0], render::rgba(0, 0, 0));
    EXPECT_EQ(*data.text.findNoCase("VM1Text2"), "Hold the ridge.__Then march.");
}

TEST(GameData, MissionsBringTheirSideTextsAndRules) {
    const TinyGame game;
    game.add("Rules.ini", "[Vars]\nCrateCash=7\nInfiniteSpice=1\nCratesPerPlayer=1\n");
    game.add("CustomCampaignData/Coast/Players/p.ini", "[Player2]\nName=Été\n");
    // Side 9 is out of range and ends as side 1. The players file goes over [Sides], so side 2 is
    // called Été and not Blues, and the unknown variable doesn't stop the load.
    addMission(game, "[Basic]\nSideId=9\nMusic=CALM.AUD\n[Data]\nCampaignFolder=coast\nPlayersFile=P.INI\n"
                     "[Vars]\nSandwormAppetite=7\nNumberOfCrates=300\nCostPercentageEasy=50\nUnknown=1\n"
                     "[Text]\n4=Garçon\n[Sides]\n1=Reds\n2=Blues\n");
    const GameData data = loadGameData(game.data, missionOf("DUST.MAP"));
    EXPECT_TRUE(data.isMission);
    EXPECT_EQ(data.side, 1);
    EXPECT_EQ(data.music, "CALM");
    EXPECT_EQ(data.missionTexts.at(4), "Gar\xE7on") << "in the game's code page";
    EXPECT_EQ(data.sideNames[1], "Reds");
    EXPECT_EQ(data.sideNames[2], "\xC9t\xE9");
    EXPECT_EQ(data.vars.cratecash, 7);
    EXPECT_EQ(data.vars.cratesperplayer, 1);
    EXPECT_EQ(data.vars.sandwormappetite, 7);
    EXPECT_EQ(data.vars.numberofcrates, 44) << "the low eight bits of 300";
    EXPECT_EQ(data.vars.starportupdatedelay, 1500) << "built in";
    EXPECT_EQ(data.rulesExt.costPercentEasy, 50);
    EXPECT_EQ(data.rulesExt.infiniteSpice, 0) << "only a mission may";

    GameStart other = missionOf("dust.map");
    // playAs changes the side that the player takes, while missionSide keeps the one that comes
    // from the mission.
    other.playAs = 3;
    const GameData played = loadGameData(game.data, other);
    EXPECT_EQ(played.side, 3);
    EXPECT_EQ(played.missionSide, 1);
}

TEST(GameData, FaultsOfAScriptAreNamed) {
    const TinyGame game;
    std::string templates(133140, '\0');
    // With 20 unit types and 20 building types the valid numbers are 0 to 19, so 20 is the first
    // that doesn't exist.
    templates[formats::place::UnitCount] = 20;
    templates[formats::place::BuildingCount] = 20;
    game.add("data/bin/Templates.bin", templates);
    // The length has to be given, as the literal would otherwise end at its first zero byte. The
    // values 7 and 1 match the events 0 to 6 and the condition 0 set below.
    std::string mission = test::misBytes("BLOXBASE", "TILEATR1") + std::string("\7\0\1\0", 4);
    const auto event = [&](int number, const std::vector<std::pair<int, int>>& bytes) {
        // Events are records of 72 bytes from 61016, so byte 13 of event 1 is at 61016 + 72 + 13 =
        // 61101. There is room for 64 of them before the conditions at 65624.
        for (const auto& [place, value] : bytes)
            mission[61016 + 72 * number + place] = static_cast<char>(value);
    };
    mission[65624 + 26] = 20;                                  // condition 0: a building of this type exists
    event(0, {{13, 0}, {14, 2}, {47, 19}, {48, 20}});          // the second of two units
    event(1, {{13, 23}, {16, 20}, {12, 2}, {19, 0}, {20, 1}}); // and a condition too many
    event(2, {{13, 24}, {16, 20}, {32, 4}});                   // the type is a variable's
    // 233 opens a block and 255 closes it, so events 3 and 4 are a pair and event 5 stays open.
    // Its fault stands last in the list, after that of event 6, because a missing end shows only
    // once all events are read.
    event(3, {{13, 233}});
    event(4, {{13, 255}});
    event(5, {{13, 233}});
    event(6, {{13, 34}, {16, 21}});
    addMission(game, "");
    // Replaces the plain mission that addMission wrote, so it has to come after that call.
    game.add("data/Missions/Dust.mis", mission);
    const GameData data = loadGameData(game.data, missionOf("dust.map"));
    EXPECT_THAT(scriptFaults(data.mission, data.templates),
                testing::ElementsAre(
                    "condition 0: building type 20 does not exist", "event 0: unit type 20 does not exist",
                    "event 1: condition 1 does not exist", "event 1: unit type 20 does not exist",
                    "event 6: building type 21 does not exist",
                    "event 5: its block has no end (255), so all later events belong to it"));
}

TEST(GameData, ACampaignsOwnFilesWin) {
    const TinyGame game;
    const std::string mods = "CustomCampaignData/Coast/Mod/data/";
    addMission(game,
               "[Data]\nCampaignFolder=Coast\nModsFolder=Mod\nColoursFile=c.bin\n[Basic]\nTextUib=own.uib\n");
    game.add(mods + "DATA.R16", test::r16Bytes(test::tinyFrames(5, 100)));
    game.add(mods + "UI_DATA/Own.uib", test::uibBytes({{"K", "own"}}));
    // Two bytes 7F 7F make the 16-bit colour 0x7F7F: red and blue are 31, which gives 255, and
    // green is 27, which gives 27 * 8 + 6 = 222 = 0xDE.
    game.add("CustomCampaignData/Coast/Colours/C.BIN", std::string(256, '\x7F'));
    const GameData data = loadGameData(game.data, missionOf("dust.map"));
    EXPECT_EQ(data.sprites.frames.size(), 100u);
    EXPECT_TRUE(data.modArt.active);
    EXPECT_EQ(data.text.entries.at(0).second, "own");
    EXPECT_EQ(data.houseColours[0][0], 0xFFFFDEFF);

    // The variable takes effect at the next load and holds for the whole process, so it is taken
    // away again for later tests.
    setenv("VYR_MOD_ART", "0", 1);
    EXPECT_FALSE(loadGameData(game.data, missionOf("dust.map")).modArt.active);
    unsetenv("VYR_MOD_ART");
}

TEST(GameData, BuiltinMissionsRunOnTheGamesMap) {
    const TinyGame game;
    const GameData data = loadGameData(game.data, missionOf("alpha.MAP"));
    EXPECT_EQ(data.side, 2);
    EXPECT_TRUE(data.mission.hasExtension);
    EXPECT_EQ(failure(game, missionOf("beta.MAP")),
              "mission beta runs on the original map none.MAP, which is not in this game data");
}

TEST(GameData, CampaignMissionsPlayTheirMusic) {
    const TinyGame game;
    game.add("data/Missions/M2V1.MAP", test::mapBytes());
    game.add("data/Missions/M2V1.MIS", test::misBytes("BLOXBASE", "TILEATR1"));
    std::string table(7800, '\0');
    // The name lies at 2600 + 520 + 244 = 3364. Cutting the table at 3300 below drops it, and the
    // music is then empty instead of the load failing.
    table.replace(2600 + 2 * 260 + 244, 4, "WARS");
    game.add("data/UI_DATA/Campaign.uib", table);
    const GameData data = loadGameData(game.data, missionOf("M2V1.MAP"));
    EXPECT_EQ(data.side, 1);
    EXPECT_EQ(data.music, "WARS");
    game.add("data/UI_DATA/Campaign.uib", table.substr(0, 3300));
    EXPECT_EQ(loadGameData(game.data, missionOf("M2V1.MAP")).music, "");
}

TEST(GameData, OptionalTables) {
    const TinyGame game;
    std::string vars(78, '\0'), positions(500, '\0');
    vars.replace(72, 4, littleEndian(250, 4));
    // The byte FE is read as a signed number and gives -2.
    positions[3] = '\xFE';
    game.add("data/bin/VARS.BIN", vars);
    game.add("data/bin/TECHPOS.BIN", positions);
    game.add("data/bin/BUILEXP.BIN", std::string(3300, '\2'));
    game.add("data/bin/CIRCLES.BIN", std::string(680, '\1'));
    // A copy of the last frame is enlarged. Its pixels must number 1000 * 512 = 512,000 to fit the
    // new size. With this frame spritesRaw is filled, while the bare game below leaves it empty.
    auto frames = test::tinyFrames(0, 250);
    frames.push_back(frames.back());
    frames.back().width = 1000;
    frames.back().height = 512;
    frames.back().pixels.assign(512'000, 1);
    game.add("data/DATA.R16", test::r16Bytes(frames));
    const GameData data = loadGameData(game.data, skirmishOn("2PLAY1.MAP"));
    EXPECT_EQ(data.vars.cratecash, 250);
    EXPECT_EQ(data.techPos.levels[0][0].dx, -2);
    EXPECT_EQ(skirmishSetupOf(data).techPositions, &data.techPos);
    EXPECT_EQ(rulesOf(data).buildingEffects->size(), 100u);
    EXPECT_EQ(rulesOf(data).revealMasks->size(), 680u);
    EXPECT_FALSE(data.spritesRaw.empty());

    // Without the optional tables the load still works, and the pointers are null rather than
    // leading to empty tables, so whoever uses them has to test them first.
    const TinyGame bare;
    const GameData none = loadGameData(bare.data, skirmishOn("2PLAY1.MAP"));
    EXPECT_EQ(rulesOf(none).buildingEffects, nullptr);
    EXPECT_EQ(rulesOf(none).revealMasks, nullptr);
    EXPECT_EQ(skirmishSetupOf(none).techPositions, nullptr);
    EXPECT_TRUE(none.spritesRaw.empty());
}

TEST(GameData, SkirmishSetups) {
    const TinyGame game;
    GameStart start = skirmishOn("2PLAY1.MAP");
    start.house = 2;
    start.opponents = 3;
    EXPECT_EQ(skirmishSetupOf(loadGameData(game.data, start)).aiPlayers, 3);

    start.mp.emplace();
    start.mp->seed = 99;
    // The two humans share one entry in setup.players, and the computer player goes into aiTeams
    // with its team 4. Once mp is set, the house comes from its first player: 1, not the 2 chosen
    // above.
    start.mp->players.resize(3); // two humans on one side and a computer player
    start.mp->players[0].house = 1;
    start.mp->players[1].side = 0;
    start.mp->players[1].house = 2;
    start.mp->players[2].human = false;
    start.mp->players[2].team = 4;
    const game::SkirmishSetup setup = skirmishSetupOf(loadGameData(game.data, start));
    EXPECT_EQ(setup.seed, 99u);
    EXPECT_EQ(setup.house, 1);
    EXPECT_EQ(setup.players.size(), 1u);
    EXPECT_THAT(setup.aiTeams, testing::ElementsAre(4));
}

TEST(GameData, LobbyDownloadsSupplyMapAndMission) {
    const TinyGame game;
    game.add("get/data/Missions/New.map", test::mapBytes());
    game.add("get/data/Missions/New.mis", test::misBytes("BLOXBASE", "TILEATR1"));
    GameStart start = missionOf("new.map");
    EXPECT_EQ(failure(game, start), "map new.map not found");
    start.lobbyDownload = game.root + "/get";
    EXPECT_EQ(failure(game, start), "loaded");
    // A community map's own mission file sets the terrain of a network game.
    start.skirmish = true;
    EXPECT_EQ(loadGameData(game.data, start).tilesetFile, "BLOXTREE.R16");
    start.mp.emplace();
    EXPECT_EQ(loadGameData(game.data, start).tilesetFile, "BLOXBASE.R16");
}

TEST(PlayAs, ListsSidesWithSomethingOnTheMap) {
    const TinyGame game;
    std::string objects(4000, '\xFF');
    // Entry 10 + side of the table carries the side from bit 16 upwards, and the other entries are
    // all ones. So object 12 on the map belongs to side 2.
    for (int side = 0; side < 4; side++) objects.replace(4 * (side + 10), 4, littleEndian(side << 16, 4));
    game.add("data/bin/TILEDATA.BIN", objects);
    addMission(game, "[Basic]\nSideId=9\n");
    // One object of side 0, two of side 2 and one of side 3. The map that addMission wrote is
    // removed, so that this one is found under the name.
    game.add("data/Missions/dust.map", test::mapBytes({10, 12, 12, 13}));
    game.remove("data/Missions/Dust.map");
    // Side 3 gets the value 7, the number that houseName calls Sandworm, and so drops out of the
    // list. Side 1 is the mission's own and comes first, even with no objects at all.
    game.add("data/Missions/Dust.mis", test::misBytes("BLOXBASE", "TILEATR1", std::string("\0\1\2\7", 4)));
    std::string sides;
    for (const PlayAsOption& option : playAsOptions(game.data, "dust.map"))
        sides += std::to_string(option.side) + (option.own ? "*" : "") + "=" +
                 std::to_string(option.objects) + " ";
    EXPECT_EQ(sides, "1*=0 0=1 2=2 ") << "nobody plays the worms";
    game.add("data/Missions/Dust.mis", "damaged");
    EXPECT_TRUE(playAsOptions(game.data, "dust.map").empty());
    EXPECT_TRUE(playAsOptions(game.data, "none.map").empty());
}

TEST(GameData, Houses) {
    EXPECT_STREQ(houseName(0), "Velantis");
    EXPECT_STREQ(houseName(7), "Sandworm");
    EXPECT_STREQ(houseName(8), "?");
    EXPECT_STREQ(houseName(-1), "?");
}

} // namespace
} // namespace vyr::platform
