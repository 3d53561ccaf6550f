/*
 * Builds small installations in temporary folders and checks which file a name leads to. A name
 * may differ in case from the disk or come in an old code page, and the answer is the path as the
 * disk spells it, or an empty string when nothing fits. The tests also fix which place wins when
 * several could serve: a campaign's replacement files before the game's, the data folder before
 * the one beside it, and earlier mission folders before later ones.
 */
#include "formats/text/folders.h"

#include "formats/text/languages.h"
#include "formats/text/lobby_files.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

namespace vyr::formats {
namespace {

using test::writeText;

// An installation: the data folder with what lies beside it.
struct Installation {
    // The order matters: root is made from dir, and data from root.
    test::TempDir dir;
    std::string root = dir.path().string();
    std::string data = root + "/data";

    void add(const std::string& path, const std::string& text = "x") const {
        writeText(root + "/" + path, text);
    }
};

TEST(Folders, NamesFromOutsideStayInTheirFolder) {
    const Installation game;
    // The file really exists where the names below lead, so an empty answer means that the name
    // was refused and not that nothing was there.
    game.add("secret.map");
    game.add("data/maps/Sub/A.MAP");
    // The length 11 keeps the zero byte and the x after it in the string. Without it the name
    // would end at sub/a.map, which is a good one.
    for (const std::string& name :
         {std::string("../../secret.map"), game.root + "/secret.map", std::string("Sub/../../../secret.map"),
          std::string("..\\secret.map"), std::string("sub/a.map\0x", 11), std::string()})
        EXPECT_EQ(findDataMap(game.data, name), "") << name;
    EXPECT_EQ(findDataMap(game.data, "sub/a.map"), game.data + "/maps/Sub/A.MAP");
    EXPECT_EQ(findFileInFolder(game.data, "maps"), "") << "a folder is no file";

    MissionIni mission;
    mission.campaignFolder = "C";
    // The folder x does exist beside C, so it is the step upwards that must be refused.
    mission.modsFolder = "../x";
    game.add("CustomCampaignData/x/data/DATA.R16");
    game.add("CustomCampaignData/C/readme.txt");
    EXPECT_EQ(missionModsDataDir(game.data, mission), "");
}

TEST(Folders, NamesInACodePageMeanThoseOnTheDisk) {
    const Installation game;
    game.add("CustomCampaignData/Dünenmeer/readme.txt");
    game.add("CustomCampaignData/Берег/readme.txt");
    // The byte FC is ü in the Western code page, while the name on the disk is in UTF-8; the path
    // comes back in the disk's form.
    EXPECT_EQ(customCampaignDir(game.data, "D\xFCnenmeer"), game.root + "/CustomCampaignData/Dünenmeer");
    // The same in the Cyrillic code page, where C1 E5 F0 E5 E3 spells Берег.
    EXPECT_EQ(customCampaignDir(game.data, "\xC1\xE5\xF0\xE5\xE3"), game.root + "/CustomCampaignData/Берег");
}

TEST(Folders, MissionsLieInTheDataFolderOrBesideIt) {
    const Installation game;
    std::filesystem::create_directories(game.data);
    // With no missions folder anywhere, the usual place is named although it does not exist.
    EXPECT_EQ(missionsDir(game.data), game.data + "/Missions");
    // A plain file of the right name must not be taken for the folder, so the search goes on
    // beside the data folder.
    game.add("data/MISSIONS", "a file");
    game.add("missions/A.MAP");
    EXPECT_EQ(missionsDir(game.data), game.root + "/missions");
    // A closing slash must not change which folder counts as the one around data.
    EXPECT_EQ(missionsDir(game.data + "/"), game.root + "/missions");
    EXPECT_EQ(findDataMap(game.data, "a.map"), game.root + "/missions/A.MAP");
    // The file has to go first: on a disk that ignores case it would stand in the way of the new
    // folder.
    std::filesystem::remove(game.data + "/MISSIONS");
    game.add("data/missions/B.MAP");
    // Both places have a folder now, and the one inside data wins.
    EXPECT_EQ(missionsDir(game.data), game.data + "/missions");
}

TEST(Folders, ReplacementFilesWinOverTheGames) {
    const Installation game;
    game.add("CustomCampaignData/IronCoast/Mod/data/bin/VARS.BIN");
    game.add("data/BIN/vars.bin");
    game.add("data/BIN/speed.bin");
    MissionIni mission;
    mission.campaignFolder = "ironcoast";
    // Without a modsFolder the campaign has no replacements, even though the folder Mod is there.
    EXPECT_EQ(missionModsDataDir(game.data, mission), "");
    mission.modsFolder = "mod";
    const std::string mods = missionModsDataDir(game.data + "/", mission);
    EXPECT_EQ(mods, game.root + "/CustomCampaignData/IronCoast/Mod/data");
    EXPECT_EQ(findOverlayFile(mods, game.data, "bin", "VARS.BIN"), mods + "/bin/VARS.BIN");
    // The choice is made file by file: the replacements have no SPEED.BIN, so the game's own is
    // used.
    EXPECT_EQ(findOverlayFile(mods, game.data, "bin", "SPEED.BIN"), game.data + "/BIN/speed.bin");
    EXPECT_EQ(findOverlayFile("", game.data, "bin", "VARS.BIN"), game.data + "/BIN/vars.bin");
    // A file found in neither place gives an empty path.
    EXPECT_EQ(findOverlayFile(mods, game.data, "", "DATA.R16"), "");
    EXPECT_EQ(customCampaignDir("data", "IronCoast"), "");
}

TEST(Folders, PlayersFilesNameTheSides) {
    const Installation game;
    game.add("p.ini", lang::toCodepage("[Player3]\nName=Красные\n", lang::kCyrillic));
    // Players count from 0, so Player3 fills the fourth of eight places, and the name comes back
    // in UTF-8.
    EXPECT_THAT(loadPlayersFile(game.root + "/p.ini"),
                testing::ElementsAre("", "", "", "Красные", "", "", "", ""));
    EXPECT_THAT(loadPlayersFile(""), testing::Each(""));
}

TEST(Folders, HousesOfCampaignMissions) {
    for (const auto& [stem, house] : std::vector<std::pair<const char*, int>>{
             {"V1v2", 0}, {"m9V1", 1}, {"I1V1", 2}, {"V1V12", -1}, {"VxV1", -1}, {"S1V1", -1}, {"", -1}})
        EXPECT_EQ(originalCampaignHouse(stem), house) << stem;
}

TEST(Folders, BuiltinMissionsRunOnTheirOwnMapOrTheGames) {
    const Installation game;
    game.add("data/maps/Base.map");
    // The mission names a base map and also has a map of its own beside it; the own one is
    // expected to win.
    game.add("one/own.ini", "[Basic]\nBaseMap=Base\n");
    game.add("one/OWN.MIS");
    game.add("one/Own.Map");
    game.add("one/lent.ini", "[Basic]\nBaseMap=BASE.MAP\n");
    // A base map must be a bare name; one with a folder in it gives no map, though maps/Base
    // exists.
    game.add("one/astray.ini", "[Basic]\nBaseMap=maps/Base\n");
    game.add("two/own.ini");
    const std::vector<std::string> folders{game.root + "/none", game.root + "/one", game.root + "/two"};

    const BuiltinMission own = findBuiltinMission(game.data, folders, "OWN");
    // The folder two has an own.ini as well, but the first match in the list wins, and a folder
    // that does not exist is passed over.
    EXPECT_EQ(own.folder, folders[1]);
    EXPECT_EQ(own.misPath, folders[1] + "/OWN.MIS");
    EXPECT_EQ(own.mapPath, folders[1] + "/Own.Map");
    EXPECT_TRUE(own.mapInFolder);

    const BuiltinMission lent = findBuiltinMission(game.data, folders, "lent");
    // The extension is dropped from the base map's name, while the path keeps the spelling on the
    // disk.
    EXPECT_EQ(lent.baseMap, "BASE");
    EXPECT_EQ(lent.mapPath, game.data + "/maps/Base.map");
    EXPECT_FALSE(lent.mapInFolder);
    EXPECT_EQ(lent.misPath, "");

    EXPECT_EQ(findBuiltinMission(game.data, folders, "astray").mapPath, "");
    EXPECT_EQ(findBuiltinMission(game.data, folders, "unknown").folder, "");
}

TEST(Folders, LobbyDownloads) {
    const Installation game;
    game.add("get/data/maps/New.map");
    game.add("get/data/Missions/Own.map");
    game.add("get/data/Missions/_Own.MIS");
    game.add("get/campaigns/Story.ini");
    const std::string root = game.root + "/get", data = overlayDataDir(root);
    EXPECT_TRUE(overlayHasMap(root, "NEW.MAP"));
    EXPECT_TRUE(overlayHasMap(root, "own.map"));
    EXPECT_FALSE(overlayHasMap(root, "../../p.ini"));
    EXPECT_FALSE(overlayHasMap("", "NEW.MAP"));
    // The mission is found by its stem, so story.map leads to Story.ini.
    EXPECT_TRUE(overlayHasMission(root, "story.map"));
    EXPECT_FALSE(overlayHasMission(root, "other"));
    // The mission file has the map's name with an underscore before it, so own.map belongs to
    // _Own.MIS.
    EXPECT_EQ(communityMapMis(data, "own.map"), data + "/Missions/_Own.MIS");
    EXPECT_EQ(communityMapMis(data, "new.map"), "") << "one of the game's maps";
}

} // namespace
} // namespace vyr::formats
