/*
 * Checks how installers and CDs become an import: a folder in root named after its source, with a
 * marker file and a Torvana folder inside. The fixtures write a source, import it and look at the
 * result and at what is left in root. A new import is moved into place at the end, while an older
 * one is set aside as .old, so a failure or a cancel must leave the older one whole. A progress
 * callback cancels by returning false. Further tests run imports on a background task and watch a
 * download folder.
 */
#include "platform/data/game_import.h"

#include "formats/text/ini_file.h"
#include "platform/base/folder_lock.h"
#include "platform/data/data_folder.h"
#include "platform/data/download_watch.h"
#include "platform/data/import_task.h"
#include "support/cd_maker.h"
#include "support/nsis_maker.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <chrono>
#include <cstdlib>
#include <map>
#include <thread>

namespace vyr::platform {
namespace {

namespace fs = std::filesystem;
using test::installerOf, test::readText, test::writeText;
using testing::HasSubstr, testing::StartsWith, testing::UnorderedElementsAre;

// The data folder is spelled in two ways, yet both files must land in one folder. readme.txt lies
// outside Torvana and is left behind, so an import of these four counts three files.
const std::vector<test::InstallerFile> kGame{{"Torvana/DATA/data.r16", "sprites"},
                                             {"Torvana/data/bin/templates.bin", "rules"},
                                             {"Torvana/movies/a.vqa", "film"},
                                             {"readme.txt", "x"}};

class GameImport : public testing::Test {
protected:
    // used is the data folder that the player has at the moment. An import of films alone hands it
    // back as its dataDir, and an edition of another name takes the player's own files from it.
    ImportResult import(const std::string& name, const std::vector<test::InstallerFile>& files,
                        const ImportProgress& progress = {}, const std::string& used = "in use") {
        writeText(dir / name, installerOf(files));
        return importInstaller((dir / name).string(), used, root, progress);
    }
    // Lists everything in root, so a .partial or .old folder that stays behind makes the
    // comparison fail.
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
    // The folder name has _ in place of : and ? and loses .exe, while the marker keeps the name as
    // given, along with the size and the number of files.
    EXPECT_THAT(readText(root + "/Edition_ 0.1_/" + kExtractedMarker),
                StartsWith("installer=Edition: 0.1?.exe\nsize=" + std::to_string(first.sourceBytes) +
                           "\nfiles=3\nNSIS Unicode"));

    const ImportResult second = import("Edition: 0.1?.exe", kGame, [](const auto&) {
        ADD_FAILURE() << "nothing is unpacked again";
        return true;
    });
    EXPECT_TRUE(second.ok && second.reused);
    EXPECT_EQ(second.dataDir, first.dataDir);

    // The marker is still there, so reuse has to look at the data folder as well and unpack again
    // when that isn't whole.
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
    // The extra file makes this a different installer under the same name, so it is unpacked and
    // not reused. The callback stops it once two files are done.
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

TEST_F(GameImport, ANewerEditionLeavesWhatThePlayerAdded) {
    const std::string data = import("a.exe", kGame).dataDir;
    // Own maps, missions, campaigns and films are kept. older.txt below is none of these and goes
    // with the old edition.
    const std::vector<std::string> own{data + "/maps/2PLAY20.MAP", data + "/Missions/RC01.MIS",
                                       root + "/a/Torvana/CustomCampaignData/RedCoast/config.ini",
                                       root + "/a/Torvana/movies/V_BR01_E.VQA"};
    for (const std::string& file : own) writeText(file, "own");
    writeText(data + "/maps/2PLAY1.MAP", "older");
    writeText(data + "/older.txt", "older");
    writeText(data + "/maps/MultiplayerMaps.ini", "[Maps]\n2PLAY1=Older\n2PLAY20=My own\n");
    auto newer = kGame;
    newer.push_back({"Torvana/DATA/Maps/2PLAY1.MAP", "newer"});
    // The section differs in case and its last line has no line end, so the player's entry must
    // join the same section on a line of its own. 2PLAY1 is in both lists, and there the
    // installer's title wins.
    newer.push_back({"Torvana/DATA/Maps/MultiplayerMaps.ini", "[maps]\n2PLAY1=Newer"});
    ASSERT_TRUE(import("a.exe", newer).ok);
    EXPECT_EQ(readText(data + "/Maps/2PLAY1.MAP"), "newer");
    EXPECT_EQ(readText(data + "/Maps/2PLAY20.MAP"), "own") << "one folder, not a second in another case";
    const formats::IniFile list = formats::readIni(data + "/Maps/MultiplayerMaps.ini");
    EXPECT_EQ(*formats::iniSection(list, "maps"),
              (formats::IniPairs{{"2PLAY1", "Newer"}, {"2PLAY20", "My own"}}));
    EXPECT_EQ(readText(own[1]), "own");
    EXPECT_EQ(readText(own[2]), "own");
    EXPECT_EQ(readText(own[3]), "own");
    EXPECT_FALSE(fs::exists(data + "/older.txt"));
    EXPECT_THAT(imports(), UnorderedElementsAre("a"));
}

TEST_F(GameImport, ADamagedInstallerLeavesRoomForAGoodOne) {
    std::string damaged = installerOf(kGame);
    // One flipped bit leaves the size as it was, so name and size can't tell this installer from
    // the good one that follows. The refused one must therefore leave nothing behind that could be
    // reused.
    damaged[damaged.size() - 20] ^= 1;
    writeText(dir / "a.exe", damaged);
    const ImportResult refused = importInstaller((dir / "a.exe").string(), "", root, {});
    EXPECT_FALSE(refused.ok);
    EXPECT_EQ(refused.errorKind, static_cast<int>(formats::nsis::ErrorKind::Corrupt)) << refused.message;
    const ImportResult good = import("a.exe", kGame);
    EXPECT_TRUE(good.ok && !good.reused) << good.message;
}

// An import can be killed before its folder is in place, between the two moves, and before the folder that it
// replaces is gone.
TEST_F(GameImport, ClearsAwayWhatAKilledOneLeft) {
    const std::string dataDir = import("a.exe", kGame).dataDir;
    writeText(root + "/a.partial/Torvana/x", "half");
    writeText(root + "/a.old/Torvana/x", "older");
    EXPECT_TRUE(import("a.exe", kGame).reused);
    EXPECT_THAT(imports(), UnorderedElementsAre("a"));

    // The state between the two moves: the older folder is set aside and nothing is in its place.
    // The next import fails, so the older one has to be moved back.
    fs::rename(root + "/a", root + "/a.old");
    EXPECT_EQ(import("a.exe", {{"Torvana/data/data.r16", "sprites"}}).ok, false);
    EXPECT_TRUE(isDataDir(dataDir)) << "the only good one stays";
    EXPECT_THAT(imports(), UnorderedElementsAre("a"));
}

TEST_F(GameImport, WhatThePlayerAddedComesAlongIntoAnEditionOfAnotherName) {
    // 2PLAY9 came with the old edition and is absent from the new one, so it isn't the player's
    // and must not come along. MINE.MAP does, as it is written after the import; the pause below
    // makes the file times tell the two apart.
    auto older = kGame;
    older.push_back({"Torvana/data/Maps/2PLAY9.MAP", "dropped since"});
    older.push_back({"Torvana/data/Maps/MultiplayerMaps.ini", "[Maps]\n"});
    const std::string used = import("1.0.exe", older).dataDir;
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // file times are coarse
    writeText(used + "/Maps/MINE.MAP", "own");
    writeText(used + "/Maps/MultiplayerMaps.ini", "[Maps]\nMINE=My own\n");
    auto newer = kGame;
    newer.push_back({"Torvana/data/Maps/MultiplayerMaps.ini", "[Maps]\n2PLAY1=Newer\n"});
    const std::string data = import("1.1.exe", newer, {}, used).dataDir;
    EXPECT_EQ(readText(data + "/Maps/MINE.MAP"), "own");
    EXPECT_FALSE(fs::exists(data + "/Maps/2PLAY9.MAP"));
    EXPECT_EQ(formats::iniGet(formats::readIni(data + "/Maps/MultiplayerMaps.ini"), "maps", "MINE"),
              "My own");
    EXPECT_EQ(readText(used + "/Maps/MINE.MAP"), "own");
}

TEST_F(GameImport, FilmsAloneGoBesideTheImports) {
    const ImportResult result = import("films.exe", {{"Torvana/Movies/a.vqa", "film"}});
    ASSERT_TRUE(result.ok) << result.message;
    EXPECT_TRUE(result.moviesOnly);
    EXPECT_EQ(result.dataDir, "in use");
    EXPECT_EQ(readText(result.moviesDir + "/a.vqa"), "film");
    EXPECT_EQ(result.moviesDir, (dir / "Movies").string());

    const ImportResult stopped = import("films.exe", {{"Torvana/Movies/a.vqa", "again"}},
                                        [](const auto& p) { return p.currentFile.empty(); });
    EXPECT_TRUE(stopped.cancelled);
    EXPECT_EQ(readText(result.moviesDir + "/a.vqa"), "film");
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
    // The folder "a" is complete and could be reused at once, so a cancelled result shows that the
    // wait for the lock comes first and asks the callback too.
    FolderLock another(root);
    ASSERT_TRUE(another.take());
    EXPECT_TRUE(importInstaller(path, "", root, [](const auto&) { return false; }).cancelled);
}

// --- From the CD -------------------------------------------------------------------------------------------

std::vector<test::CdFile> cdFiles(const std::string& spare = "OTHER/X") {
    // Seven files belong in the import: four under Game in the archive and one each from MISSIONS,
    // MUSIC and MOVIES. MUSICX merely begins like MUSIC, and the default spare lies outside Game.
    // The film of 0x280000 bytes is large enough to be stopped halfway.
    return {{"SETUP/SETUP.Z", test::setupArchiveOf({{"Game/DATA/DATA.R16", "sprites"},
                                                    {"Game/DATA/bin/Templates.bin", "rules"},
                                                    {"Game/DATA/MISSIONS/EXTRA.MIS", "extra"},
                                                    {"Game/readme.txt", "hi"},
                                                    {spare, "x"}})},
            {"MISSIONS/V1V1.MIS", "mission"},
            {"MUSIC/A.AUD", "music"},
            {"MUSICX/A.AUD", "no music"},
            {"MOVIES/A.VQA", std::string(0x280000, 'v')}};
}

class CdImport : public GameImport {
protected:
    std::string image(const std::vector<test::CdFile>& files, const std::string& label = "MY DISC!") {
        writeText(dir / "disc.iso", test::cdOf(files, label));
        return (dir / "disc.iso").string();
    }
    static ImportResult importCd(const std::string& source, const std::string& into,
                                 const ImportProgress& progress, const std::string& used = "") {
        return platform::importCd(source, used, into, progress);
    }
    static std::map<std::string, std::string> tree(const fs::path& root) {
        std::map<std::string, std::string> files;
        // The marker is left out, as it names the source, which differs between an image and a
        // folder.
        for (const auto& entry : fs::recursive_directory_iterator(root))
            if (entry.is_regular_file() && entry.path().filename() != kExtractedMarker)
                files[entry.path().lexically_relative(root).string()] = readText(entry.path());
        return files;
    }
};

TEST_F(CdImport, AnImageAndAFolderGiveTheSame) {
    const ImportResult fromImage = importCd(image(cdFiles()), root, {});
    ASSERT_TRUE(fromImage.ok) << fromImage.message;
    EXPECT_EQ(fromImage.dataDir, root + "/Torvana CD (MY DISC_)/Torvana/data");
    EXPECT_EQ(fromImage.files, 7u);
    const auto files = tree(root + "/Torvana CD (MY DISC_)/Torvana");
    EXPECT_EQ(files.size(), 7u);
    EXPECT_EQ(files.at("readme.txt"), "hi");
    EXPECT_EQ(files.at("data/MISSIONS/EXTRA.MIS"), "extra");
    EXPECT_EQ(files.at("data/MISSIONS/V1V1.MIS"), "mission") << "one folder, not a second in another case";
    EXPECT_EQ(files.at("movies/A.VQA").size(), 0x280000u);
    EXPECT_TRUE(importCd(image(cdFiles()), root, {}).reused);

    for (const test::CdFile& file : cdFiles()) writeText(dir / ("My disc!/" + file.path), file.data);
    // A link that leads nowhere must not end the walk through the folder with an error.
    fs::create_symlink("nowhere", dir / "My disc!/dead link");
    // The disc's folder, with or without a slash, and files within it all have to lead to the same
    // import, named after that folder.
    for (const char* picked : {"My disc!", "My disc!/", "My disc!/SETUP/SETUP.Z", "My disc!/MUSIC/A.AUD"}) {
        const std::string path = dir.path().string() + "/" + picked;
        EXPECT_TRUE(isCdSource(path));
        const std::string other = (dir / "other").string();
        const ImportResult fromFolder = importCd(path, other, {});
        ASSERT_TRUE(fromFolder.ok) << fromFolder.message;
        EXPECT_EQ(tree(other + "/Torvana CD (My disc_)/Torvana"), files);
    }
}

TEST_F(CdImport, TheDiscsOwnFilesReplaceThoseOfTheArchive) {
    auto files = cdFiles("Game/DATA/Music/Ambush.aud");
    // The same file in another case: the disc's content replaces that of the archive, but the
    // archive's spelling Ambush.aud stays, so there is one file and not two.
    files.push_back({"MUSIC/AMBUSH.AUD", "newer"});
    const ImportResult result = importCd(image(files), root, {});
    ASSERT_TRUE(result.ok) << result.message;
    EXPECT_EQ(tree(result.dataDir + "/Music"),
              (std::map<std::string, std::string>{{"A.AUD", "music"}, {"Ambush.aud", "newer"}}));
}

TEST_F(CdImport, WhatThePlayerAddedComesAlong) {
    const std::string used = import("1.0.exe", kGame).dataDir;
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // file times are coarse
    writeText(used + "/Maps/MINE.MAP", "own");
    const std::string data = importCd(image(cdFiles()), root, {}, used).dataDir;
    EXPECT_EQ(readText(data + "/Maps/MINE.MAP"), "own");
}

TEST_F(CdImport, StopsWithinAFilm) {
    // 0x180000 bytes lie within the film of 0x280000, since the other files are tiny. So progress
    // has to be reported during a file and not just between files.
    const ImportResult result = importCd(
        image(cdFiles()), root, [](const formats::nsis::Progress& p) { return p.bytesWritten < 0x180000; });
    EXPECT_TRUE(result.cancelled);
    EXPECT_EQ(result.message, "Cancelled");
    EXPECT_TRUE(imports().empty());
}

TEST_F(CdImport, SaysWhatIsWrongWithTheDisc) {
    // One path that climbs out of its folder refuses the whole disc, instead of leaving out that
    // file, and it does so before the first file is written.
    EXPECT_EQ(importCd(image(cdFiles("Game/../X")), root, {}).message, "unsafe path in SETUP.Z: Game/../X");
    EXPECT_TRUE(imports().empty()) << "nothing is written";
    EXPECT_EQ(importCd(image({{"A", "x"}}), root, {}).message,
              "Not a usable Torvana CD: no SETUP/SETUP.Z: not the Torvana CD");
    EXPECT_EQ(importCd(image({{"SETUP/SETUP.Z", test::setupArchiveOf({{"A", "x"}})}}), root, {}).message,
              "This CD contains no Torvana data (no DATA.R16 in SETUP.Z)");
    EXPECT_EQ(importCd(image({{"SETUP/SETUP.Z", test::setupArchiveOf({{"DATA/DATA.R16", "x"}})}}), root, {})
                  .message,
              "The CD did not contain a complete Torvana data folder");
    EXPECT_EQ(importCd(dir.path().string(), root, {}).message,
              "Not a usable Torvana CD: no SETUP/SETUP.Z found: not the Torvana CD");
}

TEST_F(CdImport, KnowsADiscWhenItSeesOne) {
    const std::string folder = dir.path().string();
    // A file is known by its ending, even when it doesn't exist. A folder is judged by the
    // SETUP/SETUP.Z inside it, in upper or lower case, and its own .iso ending counts for nothing.
    EXPECT_TRUE(isCdSource(folder + "/missing.ISO"));
    EXPECT_FALSE(isCdSource(folder + "/setup.exe"));
    EXPECT_FALSE(isCdSource(""));
    EXPECT_FALSE(isCdSource(folder));
    fs::create_directories(dir / "folder.iso");
    EXPECT_FALSE(isCdSource(folder + "/folder.iso"));
    writeText(dir / "folder.iso/setup/Setup.z", "x");
    EXPECT_TRUE(isCdSource(folder + "/folder.iso"));
}

// --- In the background -------------------------------------------------------------------------------------

const ImportResult& resultOf(const InstallerImportTask& task) {
    while (!task.done) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // The result belongs to the task's thread until done is set, so it is read only after the
    // wait. The reference leads into the task, which must outlive it.
    return task.result;
}

TEST_F(GameImport, ATaskReportsAndCleansUpWhenItIsDropped) {
    auto files = kGame;
    // Enough files that the task is still at work when it is dropped after three. With the three
    // of kGame they make the total of 3003 below.
    for (int i = 0; i < 3000; i++) files.push_back({"Torvana/many/" + std::to_string(i), std::to_string(i)});
    writeText(dir / "a.exe", installerOf(files));
    const std::string path = (dir / "a.exe").string();
    {
        // Leaving the block drops the task, whose destructor must stop the import and wait for its
        // cleaning up, as root is looked at right after.
        const InstallerImportTask dropped(path, "", root, false);
        while (dropped.filesDone < 3 && !dropped.done) std::this_thread::yield();
        EXPECT_FALSE(dropped.done);
    }
    EXPECT_TRUE(imports().empty());
    const InstallerImportTask task(path, "", root, false);
    EXPECT_TRUE(resultOf(task).ok) << task.result.message;
    EXPECT_EQ(task.filesDone, 3003u);
    EXPECT_EQ(task.filesTotal, 3003u);
    EXPECT_EQ(task.progress, 1.0f);
    EXPECT_TRUE(isDataDir(task.result.dataDir));
}

TEST_F(GameImport, ATaskCopiesWhatAPickerNames) {
    const fs::path before = fs::current_path();
    fs::current_path(dir.path()); // here the address is a path as well
    // %3A is a colon and %20 a space. The copy is named after the part behind the colon, with _
    // for *, so the import is called "Fenwright _".
    writeText("content:/picked%3AFenwright%20*.exe", installerOf(kGame));
    // Has the same name as the copy, so the copy needs a folder of its own, and removing it must
    // not touch this file.
    writeText(fs::path(prefPath()) / "Fenwright _.exe", "the player's own");
    {
        const InstallerImportTask task("content://picked%3AFenwright%20*.exe", "", root, false);
        EXPECT_TRUE(resultOf(task).ok) << task.result.message;
        EXPECT_EQ(imports(), std::vector<std::string>{"Fenwright _"});
        EXPECT_FALSE(fs::exists(fs::path(task.source).parent_path())) << "the copy is gone";
    }
    EXPECT_EQ(readText(fs::path(prefPath()) / "Fenwright _.exe"), "the player's own");
    const InstallerImportTask missing("content://17", "", root, true);
    EXPECT_THAT(resultOf(missing).message, StartsWith("Cannot open the chosen file: "));
    EXPECT_TRUE(missing.source.ends_with("/cd.iso"));
    // The working folder belongs to the whole process and has to leave the temporary one before
    // that is deleted.
    fs::current_path(before);
}

TEST(DownloadWatch, ReportsFinishedInstallers) {
    EXPECT_TRUE(isFenwrightEditionInstallerName("Torvana_Fenwright_Edition_1.0.EXE"));
    EXPECT_TRUE(isFenwrightEditionInstallerName("torvana fenwright edition.exe"));
    EXPECT_FALSE(isFenwrightEditionInstallerName("torvana fenwright edition.zip"));
    EXPECT_FALSE(isFenwrightEditionInstallerName("torvana fenwright.exe"));

    const test::TempDir dir;
    const auto add = [&](const std::string& version, int secondsAgo) {
        const fs::path path = dir / ("Torvana Fenwright Edition " + version + ".exe");
        writeText(path, version);
        fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::seconds(secondsAgo));
        return path.string();
    };
    setenv("VYR_DOWNLOADS_DIR", dir.path().c_str(), 1);
    // poll gets its time from the test, so no real waiting is needed, while the ages of the files
    // go by the real clock.
    FenwrightDownloadWatch watch;
    const std::string older = add("1", 100), newer = add("2", 50);
    add("3", 0);
    // 3 is too fresh and 4 has an unfinished download beside it, so 2 is the newest that counts.
    writeText(add("4", 10) + ".crdownload", "");
    EXPECT_EQ(watch.poll(5000), newer);
    fs::remove(newer);
    EXPECT_EQ(watch.poll(6999), newer) << "it looks every two seconds";
    EXPECT_EQ(watch.poll(7000), older);
    // The size changes, so the next look gives nothing, and the one after it, with the size
    // unchanged, gives the file again. The time is set back last, as writing renews it.
    writeText(older, "still grows");
    fs::last_write_time(older, fs::file_time_type::clock::now() - std::chrono::seconds(9));
    EXPECT_EQ(watch.poll(9000), "");
    EXPECT_EQ(watch.poll(11000), older);
    setenv("VYR_DOWNLOADS_DIR", "-", 1);
    EXPECT_EQ(watch.poll(13000), "");
    unsetenv("VYR_DOWNLOADS_DIR");
}

} // namespace
} // namespace vyr::platform
