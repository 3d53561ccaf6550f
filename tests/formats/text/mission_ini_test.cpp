/*
 * Checks how INI text becomes a MissionIni and how a translation beside the mission file is laid
 * over it. Literals go through parseIni and parseMissionIni; loadMissionIni starts from a path and
 * a language code instead. The codepage field tells which encoding the names and texts ended up
 * in.
 */
#include "formats/text/mission_ini.h"

#include "formats/text/languages.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

namespace vyr::formats {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(MissionIni, ReadsEveryValue) {
    // Keys in [Text] count by their leading number, so 05 repeats 5 and loses to the first entry,
    // 7a means 7 and x1 is dropped. For [Sides] an empty value does not claim its place: "2=" is
    // passed over, Reds is taken and Late comes too late. 8 lies beyond the eight sides, and 00
    // does not fill side 0.
    const MissionIni mission =
        parseMissionIni(parseIni("[Basic]\nName=Dust\nAuthor=Ann\nMusic=CALM.AUD\nSideId=3\n"
                                 "MissionNumber=12\nTextUib=T.uib\nTextUibBriefingKey=K\n"
                                 "Briefing=Go\nBaseMap=V1V1\n"
                                 "[Data]\nCampaignFolder=C\nModsFolder=M\nColoursFile=Col\n"
                                 "PlayersFile=P\nIntelId=X\n"
                                 "[Vars]\nCrateCash=5\ncratecash=6\n"
                                 "[Text]\n5=five\n05=again\n7a=seven\nx1=no\n"
                                 "[Sides]\n2=\n2=Reds\n2=Late\n8=no\n00=no\n"));
    EXPECT_TRUE(mission.loaded);
    EXPECT_THAT((std::array{mission.name, mission.author, mission.music, mission.textUib,
                            mission.textUibBriefingKey, mission.briefing, mission.baseMap}),
                ElementsAre("Dust", "Ann", "CALM.AUD", "T.uib", "K", "Go", "V1V1"));
    EXPECT_THAT((std::array{mission.campaignFolder, mission.modsFolder, mission.coloursFile,
                            mission.playersFile, mission.intelId}),
                ElementsAre("C", "M", "Col", "P", "X"));
    EXPECT_EQ(mission.sideId, 3);
    EXPECT_EQ(mission.missionNumber, 12);
    EXPECT_THAT(mission.vars, ElementsAre(Pair("CrateCash", "5"), Pair("cratecash", "6")));
    EXPECT_THAT(mission.text, ElementsAre(Pair(5, "five"), Pair(7, "seven")));
    EXPECT_THAT(mission.sides, ElementsAre("", "", "Reds", "", "", "", "", ""));
    EXPECT_EQ(mission.codepage, lang::kWestern);
}

TEST(MissionIni, DefaultsAndNumbers) {
    EXPECT_FALSE(loadMissionIni("").loaded);
    EXPECT_FALSE(loadMissionIni("/no/such.ini", "fr").loaded);
    EXPECT_TRUE(loadMissionIni("/").loaded); // something is there, though nothing can be read
    // A missing or empty SideId gives -1, a word gives 0, and 9 is passed on unchanged. Check the
    // range before using it as an index into sides.
    for (const auto& [text, side] : std::vector<std::pair<const char*, int>>{
             {"", -1}, {"[Basic]\nSideId=\n", -1}, {"[Basic]\nSideId=word", 0}, {"[Basic]\nSideId=9", 9}})
        EXPECT_EQ(parseMissionIni(parseIni(text)).sideId, side) << text;
}

TEST(MissionIni, TranslationGoesOverNamesAndTextsAlone) {
    const test::TempDir dir;
    const std::string base = (dir / "T1.INI").string();
    test::writeText(
        base, lang::toCodepage("[Basic]\nName=Пески\nAuthor=Иван\n[Sides]\n1=Красные\n[Text]\n1=Вперёд\n",
                               lang::kCyrillic));
    // The name differs from the base file's in case as well as in the language code, and must be
    // found all the same. Its bytes are Western while the base is Cyrillic; no single-byte page
    // holds both, so the merged result is UTF-8.
    test::writeText(dir / "t1.fr.ini",
                    "[Basic]\nNAME=Sables d'\xE9t\xE9\nAuthor=\nBriefing=Allez\n[Sides]\n1=Rouges\n"
                    "[Text]\n2=Deux\n");

    EXPECT_EQ(localizedIniPath(base, "fr"), (dir / "t1.fr.ini").string());
    EXPECT_EQ(localizedIniPath(base, ""), "");
    const MissionIni french = loadMissionIni(base, "fr");
    EXPECT_EQ(french.name, "Sables d'été");
    // The empty Author in the translation does not wipe out the base's.
    EXPECT_EQ(french.author, "Иван");
    EXPECT_EQ(french.briefing, "Allez");
    // Side names are left out of the merge, while texts are joined by number: 1 comes from the
    // base and 2 from the translation.
    EXPECT_EQ(french.sides[1], "Красные");
    EXPECT_THAT(french.text, ElementsAre(Pair(1, "Вперёд"), Pair(2, "Deux")));
    EXPECT_EQ(french.codepage, lang::kUtf8);

    EXPECT_EQ(loadMissionIni(base, "de").codepage, lang::kCyrillic);
}

TEST(MissionIni, ATranslationLeavesNamesOfFoldersAsTheyAre) {
    const test::TempDir dir;
    const std::string base = (dir / "T1.ini").string();
    test::writeText(
        base,
        lang::toCodepage("[Basic]\nName=Пески\nMusic=Марш\n[Data]\nCampaignFolder=Берег\nModsFolder=Дом\n",
                         lang::kCyrillic));
    test::writeText(dir / "T1.fr.ini", "[Basic]\nName=Sables\n");
    const MissionIni plain = loadMissionIni(base), french = loadMissionIni(base, "fr");
    EXPECT_EQ(french.name, "Sables");
    // These values name files and folders, so they must equal those of a load without translation,
    // byte for byte. Converted along with the texts, they would no longer match the names on disk.
    EXPECT_EQ(french.music, plain.music);
    EXPECT_EQ(french.campaignFolder, plain.campaignFolder);
    EXPECT_EQ(french.modsFolder, plain.modsFolder);
}

TEST(MissionIni, NamesOfTranslations) {
    for (const char* name : {"T1.fr.ini", "T1.RU.INI", "a.b.de.ini"})
        EXPECT_TRUE(isLocalizedIniName(name)) << name;
    // A name needs something before the language code, a known code and the .ini ending; "fr.ini"
    // lacks the first.
    for (const char* name : {"T1.it.ini", "T1.fr.txt", ".ini", "T1.ini", "fr.ini"})
        EXPECT_FALSE(isLocalizedIniName(name)) << name;
}

TEST(MissionIni, BriefingsBreakLinesAtUnderscores) {
    // Breaks and spaces at the front are dropped, but a break at the end stays. A briefing of
    // nothing else comes out empty.
    EXPECT_EQ(missionBriefingText("__ Go_now_"), "Go\nnow\n");
    EXPECT_EQ(missionBriefingText("_ "), "");
}

} // namespace
} // namespace vyr::formats
