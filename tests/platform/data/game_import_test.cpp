#include "platform/data/game_import.h"

#include "platform/data/data_folder.h"
#include "support/nsis_maker.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <thread>

namespace vyr::platform {
namespace {

namespace fs = std::filesystem;
using test::installerOf, test::readText, test::writeText;
using testing::HasSubstr, testing::StartsWith, testing::UnorderedElementsAre;

const std::vector<test::InstallerFile> kGame{{"Torvana/DATA/data.r16", "sprites"},
                                             {"Torvana/data/bin/templates.bin", "rules"},
                                             {"Torvana/movies/a.vqa", "film"},
                                             {"readme.txt", "x"}};

class GameImport : public testing::Test {
protected:
    ImportResult import(const std::string& name, const std::vector<test::InstallerFile>& files,
                        const ImportProgress& progress = {}) {
        writeText(dir / name, installerOf(files));
        return importInstaller((dir / name).string(), "in use", root, progress);
    }
    std::vector<std::string> imports() const {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(root))
            names.push_back(entry.path().filename().string());
        return names;
    }

    test::TempDir dir;
    std::string root = (dir / "GameData").string();
};

TEST_F(GameImport, UnpacksAnInstallerOnce) {
    const ImportResult first = import("Edition: 0.1?.exe", kGame);
    ASSERT_TRUE(first.ok) << first.message;
    EXPECT_FALSE(first.reused);
    EXPECT_EQ(first.files, 3u);
    EXPECT_EQ(first.dataDir, root + "/Edition_ 0.1_/Torvana/DATA");
    EXPECT_TRUE(isDataDir(first.dataDir));
    EXPECT_THAT(readText(root + "/Edition_ 0.1_/" + kExtractedMarker),
                StartsWith("installer=Edition: 0.1?.exe\nsize=" + std::to_string(first.sourceBytes) +
                           "\nfiles=3\nNSIS Unicode"));

    const ImportResult second = import("Edition: 0.1?.exe", kGame, [](const auto&) {
        ADD_FAILURE() << "nothing is unpacked again";
        return true;
    });
    EXPECT_TRUE(second.ok && second.reused);
    EXPECT_EQ(second.dataDir, first.dataDir);

    fs::remove(first.dataDir + "/data.r16");
    EXPECT_FALSE(import("Edition: 0.1?.exe", kGame).reused) << "the copy was damaged";
    EXPECT_THAT(imports(), UnorderedElementsAre("Edition_ 0.1_"));
}

TEST_F(GameImport, AFailedImportLeavesTheOlderOne) {
    const std::string dataDir = import("a.exe", kGame).dataDir;
    const ImportResult incomplete = import("a.exe", {{"Torvana/data/data.r16", "sprites"}});
    EXPECT_FALSE(incomplete.ok);
    EXPECT_EQ(incomplete.message, "The installer did not contain a complete Torvana data folder");
    auto newer = kGame;
    newer.push_back({"Torvana/new.txt", "new"});
    const ImportResult cancelled =
        import("a.exe", newer, [](const formats::nsis::Progress& p) { return p.filesDone < 2; });
    EXPECT_TRUE(cancelled.cancelled);
    EXPECT_EQ(cancelled.message, "Cancelled");
    EXPECT_TRUE(isDataDir(dataDir));
    EXPECT_THAT(imports(), UnorderedElementsAre("a"));

    EXPECT_TRUE(import("a.exe", newer).ok);
    EXPECT_TRUE(fs::exists(root + "/a/Torvana/new.txt"));
    EXPECT_THAT(imports(), UnorderedElementsAre("a"));
}

TEST_F(GameImport, FilmsAloneGoBesideTheImports) {
    const ImportResult result = import("films.exe", {{"Torvana/Movies/a.vqa", "film"}});
    ASSERT_TRUE(result.ok) << result.message;
    EXPECT_TRUE(result.moviesOnly);
    EXPECT_EQ(result.dataDir, "in use");
    EXPECT_EQ(readText(result.moviesDir + "/a.vqa"), "film");
    EXPECT_EQ(result.moviesDir, (dir / "Movies").string());
}

TEST_F(GameImport, SaysWhyNothingWasImported) {
    EXPECT_EQ(import("other.exe", {{"a", "x"}}).message, "This installer contains no Torvana data");
    writeText(dir / "text.exe", "no installer at all");
    const ImportResult result = importInstaller((dir / "text.exe").string(), "", root, {});
    EXPECT_THAT(result.message, StartsWith("Not a usable installer: NSIS: not an NSIS installer"));
    EXPECT_EQ(result.errorKind, 3);
    EXPECT_EQ(result.sourceBytes, 19u);
}

TEST_F(GameImport, TwoAtOnceGiveOneWholeImport) {
    writeText(dir / "a.exe", installerOf(kGame));
    const std::string path = (dir / "a.exe").string();
    {
        const std::jthread other([&] { EXPECT_TRUE(importInstaller(path, "", root, {}).ok); });
        EXPECT_TRUE(importInstaller(path, "", root, {}).ok);
    }
    EXPECT_EQ(readText(root + "/a/Torvana/DATA/data.r16"), "sprites");
}

} // namespace
} // namespace vyr::platform
