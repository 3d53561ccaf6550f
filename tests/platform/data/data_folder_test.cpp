/*
 * Checks how a data folder is found and how the chosen language reaches the texts loaded from it.
 * The folder tests build small trees and compare the path that comes back, down to its spelling.
 * The language tests follow one path: Settings go through applyLanguage, which changes state
 * shared by the whole process, and the next loadGameText or Catalog::load reads by it. So
 * applyLanguage has to run before the load, and the test that switches to a Russian code page sets
 * it back.
 */
#include "platform/data/data_folder.h"

#include "platform/data/catalog.h"
#include "platform/data/game_data.h"
#include "platform/data/game_text.h"
#include "platform/data/language.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

namespace vyr::platform {
namespace {

namespace fs = std::filesystem;
using test::TinyGame;

// A data folder that is found, without content.
void addDataFolder(const fs::path& folder) {
    // These two files are enough for a folder to count as game data, whatever is in them. The
    // mixed case of BIN/templates.BIN also means that the search has to match names without regard
    // to case.
    test::writeText(folder / "data.r16", "x");
    test::writeText(folder / "BIN/templates.BIN", "x");
}

TEST(DataFolder, IsFoundBelowWhatPeopleName) {
    const test::TempDir dir;
    const std::string root = dir.path().string();
    EXPECT_EQ(normalizeDataDir(""), "");
    EXPECT_EQ(normalizeDataDir(root), "");
    // Each name gets its own temporary folder, so an earlier find can't answer for a later one.
    // The result keeps the spelling on disk, and a relative path comes back as a full one.
    for (const char* below : {"Data", "TORVANA/data", "game/Torvana/data", "Brannock/torvana/DATA"}) {
        const test::TempDir installation;
        addDataFolder(installation / below);
        EXPECT_EQ(normalizeDataDir(installation.path().string()), (installation / below).string());
        EXPECT_EQ(normalizeDataDir((installation / below).string()), (installation / below).string());
        EXPECT_EQ(normalizeDataDir(fs::relative(installation / below).string()),
                  (installation / below).string());
    }
    test::writeText(dir / "data.r16", "x");
    EXPECT_FALSE(isDataDir(root)) << "no templates";
    EXPECT_FALSE(isDataDir(root + "/data.r16"));
}

TEST(DataFolder, AnExplicitFolderIsTheOnlyOneTried) {
    const test::TempDir dir;
    addDataFolder(dir / "settings/data");
    const std::string settings = (dir / "settings").string(), wrong = (dir / "wrong").string();
    std::vector<std::string> examined;
    // settings/data would be usable, but a wrong explicit folder ends the search instead of
    // falling back to it.
    EXPECT_EQ(discoverDataDir(wrong, settings, &examined), "");
    EXPECT_THAT(examined, testing::ElementsAre(wrong));
    EXPECT_EQ(discoverDataDir("", settings), settings + "/data");
}

TEST(DataFolder, TheNewestWholeImportIsUsed) {
    if (!discoverDataDir("", "").empty()) GTEST_SKIP() << "there is game data beside the program";
    const std::string root = gameDataRoot({});
    const auto now = fs::file_time_type::clock::now();
    // Ages are in hours and are set after the marker is written, since writing would renew its
    // time. The damaged import is the newest but its data folder is empty, so the good one at two
    // hours wins over the old one at three.
    for (const auto& [name, age] :
         std::vector<std::pair<const char*, int>>{{"old", 3}, {"good", 2}, {"damaged", 1}}) {
        const fs::path import = fs::path(root) / name;
        test::writeText(import / kExtractedMarker, "x");
        fs::last_write_time(import / kExtractedMarker, now - std::chrono::hours(age));
        if (std::string_view(name) == "damaged")
            fs::create_directories(import / "Torvana/data");
        else
            addDataFolder(import / "Torvana/data");
    }
    // A whole data folder without the marker: it is passed over although its files are the newest.
    addDataFolder(fs::path(root) / "unfinished/Torvana/data");
    EXPECT_EQ(discoverDataDir("", ""), root + "/good/Torvana/data");
}

TEST(DataFolder, HasTheProgramsOwnCampaignsBesideIt) {
    ASSERT_EQ(builtinMissionDirs().size(), 1u) << "hidden folders do not count";
    EXPECT_EQ(builtinMissionDirs()[0], builtinCampaignsDir() + "/sample");
}

TEST(Language, EachChoiceFallsBackToTheGeneralOne) {
    using formats::lang::Id;
    Settings settings;
    settings.language = "de";
    settings.languageVoices = "en";
    // An unknown name counts like no choice at all: the text falls back to German, as do the
    // cutscenes, which have no choice of their own here.
    settings.languageText = "klingon";
    const formats::lang::Selection selection = languageSelection(settings);
    EXPECT_EQ(selection.text, Id::German);
    EXPECT_EQ(selection.voices, Id::English);
    EXPECT_EQ(selection.cutscenes, Id::German);
}

TEST(Language, TheKeyChangesWithWhatMatters) {
    Settings settings;
    settings.graphics = Settings::kOriginalLook;
    const std::string key = languageKey(settings);
    settings.languageText = "ru-pc";
    EXPECT_TRUE(languageKey(settings).ends_with("|original"));
    settings.graphics = Settings::kEnhancedLook;
    const std::string enhanced = languageKey(settings);
    settings.graphics = Settings::k3dLook;
    EXPECT_EQ(languageKey(settings), enhanced);
    // The key gains a part with a counter, so voices that change under the same settings still
    // give a new key.
    noteAiVoicesChanged();
    EXPECT_EQ(languageKey(settings), enhanced + "|voices" + std::to_string(aiVoicesGeneration()));
}

TEST(Language, GameTextIsTranslated) {
    const TinyGame game;
    game.add("data/UI_DATA/TextFre.UIB", test::uibBytes({{"VM1Text2", "Tenez la cr\xEAte."}}));
    game.add("data/UI_DATA/TextGer.UIB", "damaged");
    game.add("data/maps/own.uib", test::uibBytes({{"VM1Text2", "Edited by the campaign"}, {"Own", "x"}}));
    const auto briefing = [&](const char* language, const std::string& file = {}) {
        Settings settings;
        settings.language = language;
        applyLanguage(settings, game.data);
        return *loadGameText(game.data, file).findNoCase("vm1text2");
    };
    EXPECT_EQ(briefing("fr"), "Tenez la cr\xEAte.");
    EXPECT_EQ(briefing("fr", game.data + "/maps/own.uib"), "Edited by the campaign");
    EXPECT_EQ(briefing("de"), "Hold the ridge.__Then march.") << "a damaged translation is passed over";
    EXPECT_EQ(briefing("en"), "Hold the ridge.__Then march.");
}

TEST(Language, OwnRussianTextGoesOverTheGames) {
    const TinyGame game;
    // The file is UTF-8, but the loaded table holds the active code page, so the text is converted
    // back before it is compared.
    game.add("voices/text_ru.tsv", "VM1Text2\tДержите гребень\nmap_2PLAY1\tБлизнецы\n");
    Settings settings;
    settings.graphics = Settings::kEnhancedLook;
    settings.language = "ru-pc";
    settings.aiVoicesDir = game.root + "/voices";
    applyLanguage(settings, game.data);
    const formats::StringTable text = loadGameText(game.data);
    EXPECT_EQ(formats::lang::toUtf8(*text.findNoCase("VM1Text2"), formats::lang::activeCodepage()),
              "Держите гребень");
    EXPECT_EQ(campaignTextSuffix(), "ru");
    EXPECT_EQ(Catalog::load(game.data).skirmishMaps[0].title, "Близнецы");
    // Default settings put the process-wide language back, so later tests see the Western code
    // page again.
    applyLanguage({}, game.data);
    EXPECT_EQ(formats::lang::activeCodepage(), formats::lang::kWestern);
}

// The previews load a game on a worker while the player switches the language.
TEST(Language, CanBeSwitchedWhileAGameLoads) {
    const TinyGame game;
    game.add("data/UI_DATA/TextFre.UIB", test::uibBytes({{"VM1Text2", "Tenez la cr\xEAte."}}));
    Settings settings;
    // The reference is held across 100 switches, so a switch must not change or free the record it
    // leads to.
    const formats::lang::Resolved& first = activeLanguage();
    const std::string firstText = first.textFile;
    std::jthread worker([&](const std::stop_token& stop) {
        GameStart start;
        start.map = "2PLAY1.MAP";
        start.skirmish = true;
        while (!stop.stop_requested()) EXPECT_FALSE(loadGameData(game.data, start).text.entries.empty());
    });
    for (int i = 0; i < 100; i++) {
        settings.language = i % 2 ? "en" : "fr";
        applyLanguage(settings, game.data);
    }
    worker.request_stop();
    worker.join();
    EXPECT_EQ(first.textFile, firstText) << "records handed out stay as they are";
}

} // namespace
} // namespace vyr::platform
