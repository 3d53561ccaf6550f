// Importing game data from the menu's page, with clicks.
#include "menu_pages.h"
#include "platform/data/data_folder.h"
#include "platform/menu/imports.h"
#include "support/nsis_maker.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

namespace vyr::platform {
namespace {

namespace fs = std::filesystem;

// Gives each test its own folder, which serves both as the place of downloads and as the parent of
// the game data, so an import neither finds nor changes the user's files.
class ImportPage : public test::MenuPages {
protected:
    void SetUp() override {
        MenuPages::SetUp();
        setenv("VYR_DOWNLOADS_DIR", dir.path().c_str(), 1);
        menu.gameDataRoot = (dir / "GameData").string();
    }
    void TearDown() override {
        // The environment belongs to the whole process, so the variable must not stay set for
        // later tests.
        unsetenv("VYR_DOWNLOADS_DIR");
        MenuPages::TearDown();
    }
    void download(const std::string& bytes) {
        const fs::path file = dir / kInstaller;
        test::writeText(file, bytes);
        // Dated a minute back, so the file does not look as if it were still being written.
        fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::minutes(1));
    }
    // Clicks the offer and waits for the import's end.
    MenuResult unpack() {
        MenuResult result = click(std::string("Found: ") + kInstaller + " - Unpack");
        // The import goes on while frames are drawn. The loop ends with the first action, or when
        // Cancel has left the page, which is how a failure or a films-only import ends. If the
        // click itself brought an action, no further frame is drawn.
        for (int i = 0; i < 100'000 && result.action == MenuResult::Action::None; i++) {
            result = frame();
            if (!find("Cancel")) break;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return result;
    }

    static constexpr const char* kInstaller = "Torvana Fenwright Edition 1.exe";
    test::TempDir dir;
};

// These two files are enough for the unpacked folder to be accepted as game data.
const std::vector<test::InstallerFile> kGame{{"Torvana/data/DATA.R16", "x"},
                                             {"Torvana/data/bin/Templates.bin", "x"}};

TEST_F(ImportPage, UnpacksWhatWasDownloaded) {
    // Takes away the sample data that SetUp had chosen, so the menu has to ask for some.
    menu.setData("");
    download(test::installerOf(kGame));
    const MenuResult result = unpack();
    EXPECT_EQ(result.action, MenuResult::Action::DataFolder);
    EXPECT_TRUE(isDataDir(result.dataDir)) << result.dataDir;
}

TEST_F(ImportPage, TellsOfADamagedDownload) {
    menu.open(MenuPage::DataDir);
    const std::string installer = test::installerOf(kGame);
    // Without its last 10 bytes the installer is still offered, and the damage shows only when it
    // is unpacked.
    download(installer.substr(0, installer.size() - 10));
    EXPECT_EQ(unpack().action, MenuResult::Action::None);
    frame();
    EXPECT_TRUE(find("The installer file looks damaged or incomplete. Please download it again."));
    // The size varies with the installer made, so only the beginning of the line is compared.
    EXPECT_TRUE(
        std::ranges::any_of(drawn, [](const auto& item) { return item.text.starts_with("File size: "); }));
    const render::DrawnItem* back = find("Back");
    ASSERT_TRUE(back);
    // The screen is 800 high, and the error's extra lines must not push the button below its edge.
    EXPECT_LE(back->rect.y + back->rect.h, 800) << "the page must fit";
}

// An installer with films alone brings no new data folder, so there is no action. The film goes to
// Movies beside GameData, without the folders it had in the installer.
TEST_F(ImportPage, FilmsAreAddedToTheDataInUse) {
    menu.open(MenuPage::DataDir);
    download(test::installerOf({{"Torvana/movies/a.vqa", "film"}}));
    EXPECT_EQ(unpack().action, MenuResult::Action::None);
    frame();
    EXPECT_TRUE(find("Added 1 cutscene files to " + (dir / "Movies").string()));
    EXPECT_TRUE(fs::exists(dir / "Movies/a.vqa"));
}

TEST_F(ImportPage, HasPicturesOfItsStates) {
    for (const auto& [name, text] : std::vector<std::pair<const char*, const char*>>{
             {"datadir-notinstaller", "This file is not the Torvana Fenwright Edition installer."},
             {"datadir-nocutscenes", "Cutscenes found: 0 of 41   PS1 disc image: none"},
             {"datadir-progress", "42%   6123 / 14003 files"}}) {
        EXPECT_TRUE(menu.openByName(name));
        frame();
        EXPECT_TRUE(find(text)) << text;
    }
    EXPECT_FALSE(menu.openByName("datadir-other"));
}

// They are made in English, by whoever fails, and shown by the menu.
TEST(Messages, AreTranslatedWithWhatTheyName) {
    // The language is shared by the whole process, so it is set back to English at the end.
    render::setUiLanguage("de");
    EXPECT_EQ(trMessage("network error"), "Netzwerkfehler");
    // The two sizes are taken out of the English text and put into the German one.
    EXPECT_EQ(trMessage("download incomplete (2 MB of 3 MB)"), "Download unvollständig (2 MB von 3 MB)");
    // What follows the colon is copied as it is, so a %s in it must come through unchanged.
    EXPECT_EQ(trMessage("bad manifest: no %s"), "Paketliste unlesbar: no %s");
    // The beginning fits but the rest of the pattern is missing, so the text is returned
    // untranslated.
    EXPECT_EQ(trMessage("download incomplete (2 MB"), "download incomplete (2 MB");
    render::setUiLanguage("en");
}

} // namespace
} // namespace vyr::platform
