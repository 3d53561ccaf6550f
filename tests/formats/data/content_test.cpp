/*
 * Checks the lists of files that players need for the same game, and the fingerprints by which
 * they compare them. Each test lays out a small installation on disk, asks for the content of a
 * skirmish map or a mission, and compares the entries as lines of text. Such a line tells whether
 * the file exists, whether it belongs to the installed game, and the relative path it has
 * elsewhere. Names are looked up without regard to case, and missions may name further folders, so
 * spelling and escape from the installation are tested as well.
 */
#include "formats/data/content.h"

#include "formats/data/bytes.h"
#include "support/temp_dir.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace vyr::formats {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// Every entry as "name origin target", with a "-" in front when the file is missing.
std::vector<std::string> listed(const ContentManifest& manifest) {
    // The order of the manifest is kept, so the comparisons below check the order too.
    std::vector<std::string> lines;
    for (const ContentFile& file : manifest.files)
        lines.push_back((file.present ? "" : "-") + file.name +
                        (file.origin == ContentOrigin::Installed ? " installed" : "") +
                        (file.target.empty() ? "" : " > " + file.target));
    return lines;
}

// Points into the manifest, which must outlive the result; null when no entry has the name.
const ContentFile* entryOf(const ContentManifest& manifest, const std::string& name) {
    const auto found = std::ranges::find(manifest.files, name, &ContentFile::name);
    return found == manifest.files.end() ? nullptr : &*found;
}

// The game lies one level below the temporary folder, which leaves room beside it for files that
// must not be reached. The members are initialised in the order of their declaration: root needs
// dir, and data needs root.
struct Installation {
    test::TempDir dir;
    std::string root = dir.path().string() + "/game", data = root + "/data";

    Installation() { std::filesystem::create_directories(data); }
    // The path starts at the root and not at data, so files beside the data folder can be made as
    // well.
    void add(const std::string& path, const std::string& text = "x") const {
        test::writeText(root + "/" + path, text);
    }
};

// What other players' programs compute from the same files.
TEST(Content, FingerprintsStayTheSame) {
    const Installation game;
    // Empty and missing content has fixed numbers too. If one of these values changes, players
    // with different builds no longer agree on equal files.
    EXPECT_EQ(ContentManifest().fingerprint(), 0xcbf29ce484222325u);
    EXPECT_EQ(rulesFingerprint(game.data), 0x2e2ac280d562fb31u);
    EXPECT_EQ(skirmishContent(game.data, "2PLAY1.MAP", "").fingerprint(), 0xc07c3da8e7d7b1e3u);
    // The length is given because the bytes contain zeros, which would end the text after the
    // first byte.
    game.add("data/maps/2PLAY1.MAP", std::string("\1\0\1\0\0\0\0\0", 8));
    EXPECT_EQ(skirmishContent(game.data, "2PLAY1.MAP", "").fingerprint(), 0x0c8f6d5758f138d0u);
}

// The same path is written three times. A remembered result would miss the change, and the old
// text must bring back the old number.
TEST(Content, RulesAreFoundInAnyCaseAndReadAgainWhenTheyChange) {
    const Installation game;
    game.add("data/Bin/templates.BIN", "rules");
    const std::uint64_t first = rulesFingerprint(game.data);
    game.add("data/Bin/templates.BIN", "rules, changed");
    EXPECT_NE(rulesFingerprint(game.data), first);
    game.add("data/Bin/templates.BIN", "rules");
    EXPECT_EQ(rulesFingerprint(game.data), first);
    // A folder in the file's place cannot be read; players with good files must notice.
    std::filesystem::remove(game.data + "/Bin/templates.BIN");
    const std::uint64_t missing = rulesFingerprint(game.data);
    std::filesystem::create_directory(game.data + "/Bin/templates.BIN");
    EXPECT_NE(rulesFingerprint(game.data), missing);
}

// A folder in front, the case and a single leading underscore do not matter. One digit more, two
// underscores, a foreign ending or none make it another name.
TEST(Content, TheGamesOwnFilesAreKnownByName) {
    for (const char* name : {"data/maps/_spawn.mis", "2play4.map", "_PRAC.INI", "_V1V2.MIS", "testi.map"})
        EXPECT_TRUE(isOriginalGameFileName(name)) << name;
    for (const char* name :
         {"2PLAY11.MAP", "MYMAP.MAP", "2PLAY1.TXT", "PRAC.TXT", "__SPAWN.MIS", "2PLAY1", ""})
        EXPECT_FALSE(isOriginalGameFileName(name)) << name;
}

TEST(Content, OfSkirmishMaps) {
    const Installation game;
    game.add("data/maps/4PLAY1.MAP");
    game.add("data/maps/_PRAC.MIS");
    game.add("data/maps/Mine.map");
    game.add("data/Missions/Own.MAP");
    game.add("data/Missions/_own.mis");
    // Files of the game itself are present everywhere, so they carry no target path.
    const ContentManifest stock = skirmishContent(game.data, "4PLAY1.MAP", "");
    EXPECT_THAT(listed(stock), ElementsAre("rules", "map installed", "mission installed"));
    EXPECT_TRUE(stock.loadable);
    // The target takes the spelling found on disk, "Mine.map", not the one asked for.
    EXPECT_THAT(listed(skirmishContent(game.data, "MINE.MAP", "")),
                ElementsAre("rules", "map > data/maps/Mine.map", "mission installed"));
    // For a map among the missions, its own mission file becomes the "tilesource" while the rules
    // of play stay with the installed one. The absent ini is still listed, marked as missing.
    EXPECT_THAT(listed(skirmishContent(game.data, "own.map", "")),
                ElementsAre("rules", "map > data/Missions/Own.MAP", "mission installed",
                            "tilesource > data/Missions/_own.mis", "-ini installed"));
    EXPECT_FALSE(skirmishContent(game.data, "../../secret", "").loadable);

    // A downloaded map brings its files; the mission is still the installed one.
    game.add("downloads/data/Missions/New.MAP");
    game.add("downloads/data/Missions/New.MIS");
    game.add("downloads/data/Missions/New.ini");
    const ContentManifest fetched = skirmishContent(game.data, "New.MAP", game.root + "/downloads");
    EXPECT_THAT(listed(fetched),
                ElementsAre("rules", "map > data/Missions/New.MAP", "mission installed",
                            "tilesource > data/Missions/New.MIS", "ini > data/Missions/New.ini"));
    // The line of text does not show which folder a file came from; the path does, as the
    // downloads lie outside data.
    EXPECT_THAT(entryOf(fetched, "mission")->path, StartsWith(game.data));
}

TEST(Content, OfMissions) {
    const Installation game;
    game.add("rules.ini");
    game.add("data/Missions/Raid.MAP");
    game.add("data/Missions/_Raid.MIS");
    // The folders on disk are written in lower case, so every step of these paths has to be found
    // without regard to case.
    game.add("data/Missions/Raid.ini", "[Data]\nCampaignFolder=Camp\nModsFolder=Mods\nColoursFile=Red.BIN\n"
                                       "PlayersFile=None.ini\n");
    for (const char* mod : {"b.bin", "A/z.bin", "a.BIN"})
        game.add("CustomCampaignData/camp/mods/data/" + std::string(mod));
    game.add("CustomCampaignData/camp/colours/red.bin");
    const ContentManifest raid = missionContent(game.data, {}, "Raid.MAP", "", "");
    EXPECT_TRUE(raid.loadable);
    // The mods were added as b, A/z, a and come out sorted by their names in lower case; "." sorts
    // before "/", so "a.bin" precedes "a/z.bin". The targets keep the ini's spelling for folders
    // and the disk's for files.
    EXPECT_THAT(listed(raid),
                ElementsAre("rules", "map > data/Missions/Raid.MAP", "mission > data/Missions/_Raid.MIS",
                            "ini > data/Missions/Raid.ini", "campaign:", "rules.ini installed",
                            "mods/a.bin > CustomCampaignData/Camp/Mods/data/a.BIN",
                            "mods/a/z.bin > CustomCampaignData/Camp/Mods/data/A/z.bin",
                            "mods/b.bin > CustomCampaignData/Camp/Mods/data/b.bin",
                            "colours/red.bin > CustomCampaignData/Camp/Colours/red.bin",
                            "-players/none.ini > CustomCampaignData/Camp/Players/"));

    // The program's own campaigns; the map is one of the game's.
    game.add("data/maps/2PLAY1.MAP");
    // The map comes from BaseMap, and since it is one of the game's it needs no target. A mods
    // folder that does not exist gives one entry that says so instead of an empty list.
    game.add("own/First.ini", "[Basic]\nBaseMap=2PLAY1\n[Data]\nCampaignFolder=Camp\nModsFolder=Nothing\n");
    game.add("own/First.MIS");
    // The mission is asked for in lower case and without an ending; its target begins with
    // "campaigns/" in place of the real folder.
    EXPECT_THAT(listed(missionContent(game.data, {game.root + "/own"}, "first", "Story", "")),
                ElementsAre("rules", "map installed", "mission > campaigns/First.MIS",
                            "ini > campaigns/First.ini", "campaign:Story", "rules.ini installed",
                            "-mods (missing folder)"));
}

// Missions are downloaded: what they name must lie in the installation.
TEST(Content, NamesNothingOutsideTheInstallation) {
    const Installation game;
    // The relative paths below are counted to arrive exactly here. From CustomCampaignData/Camp,
    // three steps up lead to the folder that holds both game and secret, so a path followed
    // blindly would find a real file.
    const std::string secret = game.dir.path().string() + "/secret/data/key";
    test::writeText(secret, "private");
    game.add("CustomCampaignData/Camp/Colours/x");
    game.add("data/Missions/Raid.MAP");
    for (const std::string& lines :
         {"CampaignFolder=Camp\nModsFolder=../../../secret\nColoursFile=" + secret +
              "\nPlayersFile=../../../../secret/data/key",
          std::string("CampaignFolder=../../secret\nModsFolder=.\nColoursFile=key\nPlayersFile=..\\key"),
          "CampaignFolder=" + game.dir.path().string() + "/secret\nModsFolder=data\\..\nColoursFile=key"}) {
        game.add("data/Missions/Raid.ini", "[Data]\n" + lines + "\n");
        for (const ContentFile& file : missionContent(game.data, {}, "Raid.MAP", "", "").files) {
            // An entry without a path is fine: it was refused or not found. The slash at the end
            // keeps a sibling folder whose name merely begins like the root from passing.
            EXPECT_TRUE(file.path.empty() || file.path.starts_with(game.root + "/")) << file.path;
            EXPECT_EQ(file.target.find(".."), file.target.npos) << file.target;
        }
    }
}

// A 23 in the map marks a start position. Ten of them are reported as 8, the upper limit, and a
// file that is cut, empty or absent counts as none instead of raising an error.
TEST(Content, StartPositionsOfMaps) {
    const Installation game;
    const std::string path = game.data + "/a.map";
    const std::pair<std::string, int> cases[]{{test::mapBytes({23, 1, 23}), 2},
                                              {test::mapBytes(std::vector<int>(10, 23)), 8},
                                              {test::mapBytes({23}).substr(0, 250), 0},
                                              {"", 0}};
    for (const auto& [bytes, count] : cases) {
        test::writeText(path, bytes);
        EXPECT_EQ(mapStartPositions(path), count);
    }
    EXPECT_EQ(mapStartPositions(game.data + "/none"), 0);
}

} // namespace
} // namespace vyr::formats
