/*
 * Checks what Catalog::load finds in a game folder: missions with their texts, campaign missions
 * by house, built-in missions, and maps for skirmish. TinyGame provides a small folder that
 * already holds one built-in mission and one map, 2PLAY1, so those turn up beside what a test
 * adds. Every load reads the folder afresh, and a test that changes a file loads again to see the
 * effect. The last test covers the splitting of map titles and needs no folder.
 */
#include "platform/data/catalog.h"

#include "support/tiny_game.h"

#include <gmock/gmock.h>

namespace vyr::platform {
namespace {

using test::TinyGame;
using testing::ElementsAre;

class CatalogTest : public testing::Test {
protected:
    // Writes the three files of a loose mission. The MIS file has an underscore before the stem,
    // while the map and the ini do not.
    void addMission(const std::string& stem, const std::string& ini) const {
        game.add("data/Missions/" + stem + ".map", test::mapBytes());
        game.add("data/Missions/_" + stem + ".MIS", test::misBytes("BLOXBASE", "TILEATR1"));
        game.add("data/Missions/" + stem + ".ini", ini);
    }
    std::vector<std::string> titles() const {
        std::vector<std::string> result;
        for (const MissionInfo& mission : Catalog::load(game.data).customMissions)
            result.push_back(mission.title);
        return result;
    }

    const TinyGame game;
};

TEST_F(CatalogTest, ListsMissionsWithTheirTexts) {
    // The texts are not UTF-8: byte C0 has to become À. In the briefing the leading underscore is
    // dropped and byte AC turns into a line break.
    addMission("Dust", "[Basic]\nName=Coast - Part - Landfall\nAuthor=\xC0nn\nSideId=5\nMissionNumber=3\n"
                       "Briefing=_Go\xAC"
                       "now\n[Data]\nCampaignFolder=Coast\nIntelId=X\n");
    // Has no name, so the stem serves as title, and the briefing is fetched from the game's texts
    // by its key.
    addMission("keyed", "[Basic]\nTextUibBriefingKey=VM1Text2\nSideId=-1\n");
    // An ini without a map is no mission. The three that are counted are Dust, keyed and the
    // built-in one.
    game.add("data/Missions/nomap.ini", "");
    // Entries are found whatever the case of their names and come in the order of their numbers.
    // The empty second one is skipped, and the line end becomes a plain line feed.
    game.add("CustomCampaignData/Coast/Intel/entries/X_1.txt", "One\r\n");
    game.add("CustomCampaignData/Coast/Intel/entries/x_3.TXT", "Three");
    game.add("CustomCampaignData/Coast/Intel/entries/X_2.txt", "");
    const Catalog catalog = Catalog::load(game.data);
    ASSERT_EQ(catalog.customMissions.size(), 3u);
    const MissionInfo& dust = catalog.customMissions[0];
    EXPECT_EQ(dust.title, "Coast - Part - Landfall");
    // The label is the part after the last dash of the title.
    EXPECT_EQ(dust.label, "Landfall");
    EXPECT_EQ(dust.author, "Ànn");
    EXPECT_EQ(dust.briefing, "Go\nnow");
    EXPECT_EQ(dust.side, 5);
    EXPECT_EQ(dust.house, -1);
    EXPECT_EQ(dust.number, 3);
    EXPECT_EQ(dust.mapFile, "Dust.map");
    EXPECT_THAT(dust.intel, ElementsAre("One\n", "Three"));
    EXPECT_FALSE(dust.hasExtension);
    const MissionInfo& keyed = catalog.customMissions[1];
    EXPECT_EQ(keyed.title, "keyed");
    EXPECT_EQ(keyed.briefing, "Hold the ridge.\n\nThen march.");
    EXPECT_EQ(keyed.house, 0);
}

TEST_F(CatalogTest, CampaignMissionsGoToTheirHouse) {
    for (const char* file :
         {"V1V1.MAP", "v1v2.map", "V3V1.MAP", "M1V3.MAP", "M1V1.MAP", "S1V1.MAP", "V4V1.MAP"})
        game.add(std::string("data/Missions/") + file, "x");
    // M1V1 and V4V1 get no MIS file and must not be listed. The file may be named with or without
    // the underscore.
    for (const char* file : {"V1V1.MIS", "_V1V2.MIS", "V3V1.MIS", "M1V3.MIS", "S1V1.MIS"})
        game.add(std::string("data/Missions/") + file, "x");
    addMission("I2V1", "[Basic]\nName=New - Ilvar Mission 2\nSideId=4\n");
    const Catalog catalog = Catalog::load(game.data);
    const auto labels = [&](int house) {
        std::vector<std::string> result;
        for (const MissionInfo& mission : catalog.campaignMissions[house]) result.push_back(mission.label);
        return result;
    };
    // The second digit becomes a letter, so V1V2 is 1b. V3V1 is the single one of its number and
    // goes without, whereas M1V3 below keeps its c although it stands alone.
    EXPECT_THAT(labels(0), ElementsAre("Mission 1a", "Mission 1b", "Mission 3"));
    EXPECT_THAT(labels(1), ElementsAre("Mission 1c"));
    EXPECT_THAT(labels(2), ElementsAre("Mission 2"));
    EXPECT_EQ(catalog.campaignMissions[0][0].title, "Velantis Mission 1a");
    EXPECT_EQ(catalog.campaignMissions[0][0].briefing, "Hold the ridge.\n\nThen march.");
    // House and side are different numbers: this mission is in the list of house 2 and plays side
    // 4.
    EXPECT_EQ(catalog.campaignMissions[2][0].house, 2);
    EXPECT_EQ(catalog.campaignMissions[2][0].side, 4);
}

TEST_F(CatalogTest, BuiltinMissionsReplaceLooseOnes) {
    // Differs from the built-in alpha only in case, so both count as the same mission and the
    // loose title must not appear.
    addMission("ALPHA", "[Basic]\nName=Loose\n");
    const Catalog catalog = Catalog::load(game.data);
    ASSERT_EQ(catalog.customMissions.size(), 1u);
    const MissionInfo& alpha = catalog.customMissions[0];
    EXPECT_EQ(alpha.title, "Sample - Mission 1");
    EXPECT_EQ(alpha.builtinCampaign, "sample");
    EXPECT_EQ(alpha.mapFile, "alpha.MAP");
    EXPECT_EQ(alpha.mapName, "2PLAY1");
    EXPECT_TRUE(alpha.hasExtension);
    // Does not fit into one byte; reading the low byte alone would give 5.
    EXPECT_EQ(alpha.extensionCount, 0x105);
    ASSERT_EQ(catalog.communityCampaigns.size(), 1u);
    EXPECT_EQ(catalog.communityCampaigns[0].id, "corvane_sample");
    EXPECT_TRUE(catalog.communityCampaigns[0].allMissionsOpen);
}

TEST_F(CatalogTest, TitlesSortByTheirNumbers) {
    addMission("a", "[Basic]\nName=Dune 10\n");
    addMission("b", "[Basic]\nName=dune 2\n");
    addMission("c", "[Basic]\nName=Dune 2a\n");
    addMission("d", "[Basic]\nName=Dune 002b\n");
    // Case is ignored and digits compare as whole numbers: 2 comes before 10, and 002 equals 2, so
    // the letters a and b decide between those two.
    EXPECT_THAT(titles(), ElementsAre("dune 2", "Dune 2a", "Dune 002b", "Dune 10", "Sample - Mission 1"));
    // Neither is less than the other, so sorting treats them as equal.
    EXPECT_FALSE(naturalLess("7", "007"));
    EXPECT_FALSE(naturalLess("007", "7"));
}

TEST_F(CatalogTest, SkirmishMapsAreListedOrFound) {
    for (const char* name :
         {"4PLAY10.MAP", "4play2.map", "8PLAY1.MAP", "1PLAY1.MAP", "2PLAY20.MIS", "Odd.MAP"})
        game.add(std::string("data/maps/") + name, "x");
    const auto maps = [&] {
        std::string text;
        for (const SkirmishMap& map : Catalog::load(game.data).skirmishMaps)
            text += map.title + "=" + std::to_string(map.players) + " ";
        return text;
    };
    // Without a list the file names decide: sorted by players, then by number, so 2 comes before
    // 10. A name for one player still counts as two. 2PLAY20 has no map file, and Odd does not fit
    // the pattern.
    EXPECT_EQ(maps(), "1PLAY1=2 2PLAY1=2 4play2=4 4PLAY10=4 8PLAY1=8 ");

    using namespace std::string_literals;
    // The suffix makes a string that keeps the zero bytes; a plain literal would end at the first.
    game.add("data/maps/Wells.MAP", "\3\0\1\0\0\0\x17\0\0\0\x17\0\0\0\x17\0"s); // three starts
    game.add("data/maps/MultiplayerMaps.ini",
             "[Maps]\nOdd=D\xFCne\n4PLAY2=Ridge (6 players)\n1play1=One\nGone=x\nWells=Wells\n");
    // Once there is a list, it alone decides on maps, titles and order. Gone is left out because
    // it has no file. The players come from the title, as with Ridge, otherwise from the starts in
    // the map, and are 8 where the file cannot be read.
    EXPECT_EQ(maps(), "Düne=8 Ridge (6 players)=6 One=8 Wells=3 ");
    // A list without entries means no maps; the file names are not used instead.
    game.add("data/maps/MultiplayerMaps.ini", "[Maps]\n");
    EXPECT_EQ(maps(), "");
}

TEST_F(CatalogTest, NothingThereGivesNothing) {
    const Catalog catalog = Catalog::load("/no/such/folder");
    EXPECT_TRUE(catalog.gameText.entries.empty());
    EXPECT_TRUE(catalog.skirmishMaps.empty());
    // A damaged text file must not stop the rest from loading: the map 2PLAY1 is still found.
    game.add("data/UI_DATA/Text.UIB", "damaged");
    EXPECT_EQ(Catalog::load(game.data).skirmishMaps.size(), 1u);
}

TEST(MpMaps, SplitTheirTitles) {
    // The text in brackets moves from the title to the detail. The number of players is kept
    // between 2 and 8, so 10 becomes 8 and the 1 below becomes 2, whatever the file name says.
    const MpMap community = mpMapOf({"Ridge", "Ridge (by Ann)", "ridge.map", 10});
    EXPECT_EQ(community.title, "Ridge");
    EXPECT_EQ(community.detail, "by Ann");
    EXPECT_EQ(community.players, 8);
    EXPECT_TRUE(community.community);
    const MpMap stock = mpMapOf({"8play6", "Plain", "8PLAY6.MAP", 1});
    EXPECT_EQ(stock.title, "Plain");
    EXPECT_EQ(stock.detail, "");
    EXPECT_EQ(stock.players, 2);
    EXPECT_FALSE(stock.community);
}

} // namespace
} // namespace vyr::platform
