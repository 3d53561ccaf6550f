// The sample game from end to end: everything in its lists can be loaded.
#include "formats/data/string_table.h"
#include "formats/text/community.h"
#include "platform/base/safefs.h"
#include "platform/data/catalog.h"
#include "platform/data/game_data.h"
#include "platform/data/game_text.h"
#include "platform/data/language.h"
#include "render/sprites/art_pack.h"
#include "render3d/scenery/ground_clutter.h"
#include "render3d/terrain/photo_terrain.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

namespace vyr::platform {
namespace {

using formats::lang::Id;

// Both strings are built at program start in the order they stand here, because kData is put
// together from kRoot.
const std::string kRoot = CORVANE_SAMPLE_DIR;
const std::string kData = kRoot + "/data";

// Gives a copy, so the result may outlive the catalog. An unknown id throws, which fails the
// calling test with the id in the message and keeps the end iterator from being read.
formats::CommunityCampaign campaignOf(const Catalog& catalog, const std::string& id) {
    const auto found = std::ranges::find(catalog.communityCampaigns, id, &formats::CommunityCampaign::id);
    if (found == catalog.communityCampaigns.end()) throw std::runtime_error("no campaign " + id);
    return *found;
}

// Collects the starts from three lists of the catalog first and loads them afterwards, so that
// their number can be checked too: loops over empty lists would pass without testing anything.
TEST(SampleGame, EverythingListedCanBeLoaded) {
    const Catalog catalog = Catalog::load(kData);
    std::vector<GameStart> games;
    const auto add = [&](const std::string& map, bool skirmish) {
        games.emplace_back().map = map;
        games.back().skirmish = skirmish;
    };
    for (const auto& missions : catalog.campaignMissions) {
        // Holds for each campaign by itself; the total below would not notice one short list.
        EXPECT_GE(missions.size(), 9u);
        for (const MissionInfo& mission : missions) {
            EXPECT_NE(mission.briefing, "") << mission.name;
            add(mission.mapFile, false);
        }
    }
    for (const MissionInfo& mission : catalog.customMissions) add(mission.mapFile, false);
    for (const SkirmishMap& map : catalog.skirmishMaps) add(map.mapFile, true);
    EXPECT_GT(games.size(), 80u);
    for (const GameStart& start : games) EXPECT_NO_THROW(loadGameData(kData, start)) << start.map;
}

// A look that lacks its pack is not offered, or is plainer, without an error.
TEST(SampleGame, BringsThePacksOfEveryLook) {
    // The folder is set for the whole process and put back on the last line. The checks between
    // are EXPECT and not ASSERT, since a failed ASSERT would leave the test before that line.
    render::ArtPack::setExclusiveDir(kRoot + "/artpacks");
    EXPECT_TRUE(Settings::modelPackInstalled());
    EXPECT_NE(render3d::PhotoTerrain::packDir(), "");
    EXPECT_NE(render3d::GroundClutter::packDir(), "");
    const auto pictures = render::ArtPack::open("sample");
    EXPECT_TRUE(pictures && !pictures->frames.empty());
    render::ArtPack::setExclusiveDir("");
}

TEST(SampleGame, CommunityMissionsFormTheirCampaigns) {
    const Catalog catalog = Catalog::load(kData);
    const formats::CommunityCampaign coast = campaignOf(catalog, "iron_coast");
    ASSERT_EQ(coast.steps.size(), 3u);
    EXPECT_EQ(coast.steps[0].title, "Landfall");
    // One step may cover several mission files, and their order counts: WonMissionsStayWon takes
    // the last.
    EXPECT_THAT(coast.steps[1].stems, testing::ElementsAre("IC02", "IC02x"));
    EXPECT_EQ(coast.steps[2].arc, 3);
    const formats::CommunityCampaign saltline = campaignOf(catalog, "saltline_velantis");
    EXPECT_EQ(saltline.steps.size(), 4u);
    EXPECT_TRUE(saltline.steps.back().optional);

    const auto yellow = std::ranges::find(catalog.customMissions, "T1", &MissionInfo::name);
    ASSERT_NE(yellow, catalog.customMissions.end());
    EXPECT_EQ(yellow->title, "Жёлтые пески");
    EXPECT_EQ(yellow->briefing, "Держите гребень.\nПотом идите на юго-восток.");
}

TEST(SampleGame, WonMissionsStayWon) {
    const Catalog catalog = Catalog::load(kData);
    const test::TempDir user;
    // The folder "new" has not been made in the fresh TempDir, so saving has to create it.
    const std::string file = (user / "new/community_progress.ini").string();
    const formats::FileWriter writer = [](const std::string& path, std::span<const std::uint8_t> bytes) {
        std::string error;
        return writeFileAtomic(path, bytes, error);
    };
    // A title without Latin letters, a file name with a comma.
    formats::CommunityProgress progress;
    // Marks just the last stem of a step. The step at index 1 of iron_coast has IC02 and IC02x, so
    // IC02x alone has to make it count as won.
    for (const formats::CommunityCampaign& campaign : catalog.communityCampaigns)
        for (const formats::CommunityStep& step : campaign.steps)
            progress.markWon(campaign.id, step.stems.back());
    ASSERT_TRUE(progress.save(file, writer));
    // A second object reads the file, so the checks below see what was written and not what is
    // still in memory.
    const auto restarted = formats::CommunityProgress::load(file);
    for (const formats::CommunityCampaign& campaign : catalog.communityCampaigns)
        for (int step = 0; step < std::ssize(campaign.steps); step++)
            EXPECT_TRUE(communityStepWon(campaign, step, restarted)) << campaign.title << step;
}

TEST(SampleGame, ACampaignBringsItsOwnRulesAndNames) {
    GameStart start;
    // The map name is all that is given; loadGameData() has to find the campaign from it and lay
    // the campaign's rules over those of the installation.
    start.map = "IC01.MAP";
    const GameData data = loadGameData(kData, start);
    EXPECT_EQ(data.vars.cratecash, 250);
    EXPECT_EQ(data.vars.sandwormappetite, 4) << "from the installation's rules";
    EXPECT_EQ(data.sideNames[0], "Osmara");
    EXPECT_EQ(data.music, "AMBUSH");
    EXPECT_THAT(data.modsDataDir, testing::EndsWith("CustomCampaignData/IronCoast/Mod/data"));
    EXPECT_FALSE(data.modArt.active) << "no pictures of its own";
}

TEST(SampleGame, SpeaksEveryLanguage) {
    Settings settings;
    settings.graphics = Settings::kEnhancedLook;
    settings.translationDir = kRoot + "/ru-pc";
    // Switches the whole program to a language and returns one text in UTF-8. applyLanguage()
    // comes first because the text and its code page follow the language in force. settings is
    // captured by reference, so a change made between two calls reaches the next one. The key has
    // to exist, as the result of findNoCase() is dereferenced.
    const auto ready = [&](const char* language, const char* key = "Ready") {
        settings.language = language;
        applyLanguage(settings, kData);
        loadGameFont(kData, false);
        return formats::lang::toUtf8(*loadGameText(kData).findNoCase(key), formats::lang::activeCodepage());
    };
    EXPECT_EQ(ready("fr"), "Prêt");
    EXPECT_EQ(ready("de"), "Fertig");
    EXPECT_EQ(ready("es"), "Listo");
    EXPECT_EQ(ready("ru-pc"), "Готово");
    EXPECT_EQ(ready("ru-pc", "Hold"), "Остановлено") << "from the text fixes";
    EXPECT_EQ(ready("ru-pc", "Guard"), "Охранять");
    EXPECT_EQ(activeLanguage().voices, Id::RussianPc);
    settings.russianText = "corvane";
    settings.aiVoicesDir = kRoot + "/voices";
    EXPECT_EQ(ready("ru-ai"), "Всё готово");
    EXPECT_EQ(activeLanguage().voices, Id::RussianAi);
    // Called for its effect alone: the catalog takes its titles from the language in force when it
    // is loaded.
    ready("de");
    const Catalog german = Catalog::load(kData);
    const auto harbour = std::ranges::find(german.customMissions, "IC03", &MissionInfo::name);
    EXPECT_EQ(harbour->title, "Der Hafen");
    // Progress is kept under the id.
    EXPECT_EQ(campaignOf(german, "saltline_velantis").steps.size(), 4u);
    // Also leaves the program in English for tests that follow in the same process.
    EXPECT_EQ(ready("en"), "Ready");
}

TEST(SampleGame, EveryTextIsTranslated) {
    const formats::StringTable english = formats::loadUib(kData + "/UI_DATA/Text.UIB");
    for (const std::string file : {"data/UI_DATA/TextFre.UIB", "data/UI_DATA/TextGer.UIB",
                                   "data/UI_DATA/TextSpa.UIB", "ru-pc/Ui_data/Text.uib"}) {
        const formats::StringTable translated = formats::loadUib(kRoot + "/" + file);
        std::vector<std::string> missing; // names, and what nobody reads
        for (const auto& [key, text] : english.entries)
            if (!text.empty() && !translated.findNoCase(key)) missing.push_back(key);
        // The list has to match exactly, in any order. A new gap fails the test, and so does a key
        // that has since been translated and must be taken off the list.
        EXPECT_THAT(missing, testing::UnorderedElementsAre("KHEMRATIS", "DALVIS", "ZAZIV_UVUR",
                                                           "VersionNumber", "mve_fast", "OddBytes"))
            << file;
    }
}

TEST(SampleGame, MapsHaveTheirNamesInEveryLanguage) {
    setenv("VYR_SAMPLE_GAME", kRoot.c_str(), 1); // its Russian text is found without a setting
    Settings settings;
    settings.graphics = Settings::kEnhancedLook;
    // English comes last, so the program is left in it.
    for (const auto& [language, title] : {std::pair{"fr", "Trois puits (3 joueurs)"},
                                          {"de", "Drei Brunnen (3 Spieler)"},
                                          {"es", "Tres pozos (3 jugadores)"},
                                          {"ru-pc", "Три колодца (3 игрока)"},
                                          {"en", "Three Wells (3 players)"}}) {
        settings.language = language;
        applyLanguage(settings, kData);
        const Catalog catalog = Catalog::load(kData);
        EXPECT_TRUE(std::ranges::contains(catalog.skirmishMaps, title, &SkirmishMap::title)) << title;
    }
    unsetenv("VYR_SAMPLE_GAME");
}

} // namespace
} // namespace vyr::platform
