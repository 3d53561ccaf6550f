/*
 * Runs the file helpers, the choice of the user folder and the log file against real files in
 * temporary folders. The write tests compare both the target's content and the number of entries
 * beside it, so a leftover temporary file fails them as well as a damaged target. The folder tests
 * go from picking a user folder to moving an older one, and the last test crashes a child process
 * and reads the log it left.
 */
#include "platform/base/log.h"
#include "platform/base/safefs.h"
#include "platform/base/user_folders.h"
#include "support/temp_dir.h"

#include <SDL3/SDL_log.h>
#include <gmock/gmock.h>

#include <csignal>
#include <iterator>

namespace vyr::platform {
namespace {

namespace fs = std::filesystem;
using testing::StartsWith;

std::vector<std::uint8_t> bytes(std::string_view text) {
    return {text.begin(), text.end()};
}
// Counts direct children, without going into subfolders; the {} becomes a default
// directory_iterator, which is the end position.
auto entries(const fs::path& folder) {
    return std::distance(fs::directory_iterator(folder), {});
}

TEST(SafeFiles, WriteReplacesAWholeFile) {
    const test::TempDir dir;
    std::string error;
    const fs::path file = dir / "a/b/file";
    // Nothing has created a/b yet, so the write must make the missing parent folders itself.
    ASSERT_TRUE(safefs::writeFileVerified(file, bytes("old"), error)) << error;
    ASSERT_TRUE(safefs::writeFileVerified(file, bytes("newer"), error)) << error;
    EXPECT_EQ(test::readText(file), "newer");
    // Empty content is a valid write: the file stays and its length becomes 0.
    ASSERT_TRUE(safefs::writeFileVerified(file, {}, error)) << error;
    EXPECT_EQ(test::readText(file), "");
    EXPECT_EQ(entries(file.parent_path()), 1);
}

TEST(SafeFiles, AFailedWriteLeavesTheOldFileAndNothingElse) {
    const test::TempDir dir;
    const fs::path file = dir / "file";
    test::writeText(file, "old");
    std::string error;
    // Passes 2 of the 5 bytes of "newer" on and returns writeRaw's own result, so the loss has to
    // be noticed by comparing what was written with what was asked for.
    const safefs::WriteHooks shortWrite{
        [](const fs::path& path, std::span<const std::uint8_t> all, std::string& e) {
            return safefs::writeRaw(path, all.first(2), e);
        }};
    EXPECT_FALSE(safefs::writeFileVerified(file, bytes("newer"), error, &shortWrite));
    EXPECT_EQ(error, "only 2 of 5 bytes were written");
    // This hook fails without filling in the error text, so the general message has to come from
    // writeFileVerified.
    const safefs::WriteHooks noWrite{[](const fs::path&, auto, std::string&) { return false; }};
    EXPECT_FALSE(safefs::writeFileVerified(file, bytes("newer"), error, &noWrite));
    EXPECT_EQ(error, "writing failed");
    // Here the parent of the target is a regular file, so it cannot be made into a folder.
    EXPECT_FALSE(safefs::writeFileVerified(file / "below", bytes("x"), error));
    EXPECT_THAT(error, StartsWith("cannot create the folder " + file.string() + " ("));
    EXPECT_EQ(test::readText(file), "old");
    EXPECT_EQ(entries(dir.path()), 1);
}

// A folder in the place of the target refuses the rename.
TEST(SafeFiles, ARefusedRenameLeavesBothSides) {
    const test::TempDir dir;
    test::writeText(dir / "target/inside", "old");
    std::string error;
    EXPECT_FALSE(safefs::writeFileVerified(dir / "target", bytes("new"), error));
    EXPECT_THAT(error, StartsWith("cannot replace "));
    EXPECT_EQ(test::readText(dir / "target/inside"), "old");
    EXPECT_EQ(entries(dir.path()), 1);
}

TEST(SafeFiles, MovesAcrossFileSystems) {
    if (!fs::is_directory("/dev/shm")) GTEST_SKIP() << "no second file system";
    const test::TempDir dir;
    // A rename cannot cross file systems, so movePath has to bring the content over another way
    // and then remove the source. The name of the temporary folder keeps runs at the same time
    // apart in the shared /dev/shm.
    const fs::path from = "/dev/shm/corvane-test-" + dir.path().filename().string();
    test::writeText(from, "new");
    test::writeText(dir / "file", "old");
    std::string error;
    EXPECT_TRUE(safefs::movePath(from, dir / "file", error)) << error;
    EXPECT_EQ(test::readText(dir / "file"), "new");
    EXPECT_FALSE(fs::exists(from));
    EXPECT_EQ(entries(dir.path()), 1);
}

TEST(SafeFiles, ATreeIsCopiedOnceAndChecked) {
    const test::TempDir dir;
    test::writeText(dir / "from/a", "12");
    test::writeText(dir / "from/sub/b", "345");
    std::string error;
    std::uintmax_t files = 0, size = 0;
    // The sizes are added up over subfolders: 2 bytes in a and 3 in sub/b give 5.
    ASSERT_TRUE(user_data_detail::copyTreeVerified(dir / "from", dir / "to", error, files, size)) << error;
    EXPECT_EQ(files, 2u);
    EXPECT_EQ(size, 5u);
    EXPECT_EQ(test::readText(dir / "to/sub/b"), "345");
    // The target exists by now, and files already in it are not overwritten.
    EXPECT_FALSE(user_data_detail::copyTreeVerified(dir / "from", dir / "to", error, files, size));
    EXPECT_THAT(error, StartsWith("copy: "));
    // The extra file clashes with no copied name, so copying gets through and the count afterwards
    // finds 3 files where the source has 2.
    test::writeText(dir / "other/extra", "");
    EXPECT_FALSE(user_data_detail::copyTreeVerified(dir / "from", dir / "other", error, files, size));
    EXPECT_EQ(error, "verify: 3 files in the copy, 2 expected");
}

TEST(UserFolders, Choice) {
    const test::TempDir dir;
    EXPECT_EQ(chooseUserDir("", "", dir.path()).source, UserDirSource::None);
    // This makes portable.txt a folder with a file in it, which does not select the portable
    // UserData folder; once emptied, it does. After that the second argument beats portable.txt,
    // and the first beats both.
    test::writeText(dir / "portable.txt/inside", "");
    EXPECT_EQ(chooseUserDir("", "", dir.path()).source, UserDirSource::None);
    fs::remove(dir / "portable.txt/inside");
    EXPECT_EQ(chooseUserDir("", "", dir.path()).folder, dir / "UserData");
    EXPECT_EQ(chooseUserDir("", "/u", dir.path()).folder, "/u");
    EXPECT_EQ(chooseUserDir("/o", "/u", dir.path()).folder, "/o");
}

TEST(UserFolders, TheFolderOfAnOlderReleaseMovesOnce) {
    const test::TempDir dir;
    const std::string fresh = dir / "Corvane/Torvana/";
    test::writeText(dir / "vyr-mac/Torvana/settings.ini", "old");
    fs::create_directories(fresh);

    // While moving is not allowed, the old folder is returned and stays in use where it is. The
    // flag is shared by the whole process, so it is set back to true before going on.
    user_data_detail::migrationAllowed = false;
    EXPECT_EQ(user_data_detail::migrateOldPrefFolder(fresh), dir / "vyr-mac/Torvana/");
    user_data_detail::migrationAllowed = true;
    EXPECT_EQ(user_data_detail::migrateOldPrefFolder(fresh), fresh);
    EXPECT_EQ(test::readText(fresh + "settings.ini"), "old");
    EXPECT_FALSE(fs::exists(dir / "vyr-mac"));

    // The new folder now has settings of its own, so an old folder that turns up again must not
    // replace them.
    test::writeText(dir / "vyr-mac/Torvana/settings.ini", "older");
    EXPECT_EQ(user_data_detail::migrateOldPrefFolder(fresh), fresh);
    EXPECT_EQ(test::readText(fresh + "settings.ini"), "old");
}

// In a process of its own, since the log stays open and the crash is real.
TEST(LogFileDeathTest, EndsWithTheCrash) {
    const test::TempDir dir;
    test::writeText(dir / "corvane.log", "last run\n");
    test::writeText(dir / "corvane.prev.log", "the one before\n");
    // The statement runs in a child process, and the parent reads the files after its death. The
    // second startLogFile must do nothing: moving the logs on again would put "header" into
    // corvane.prev.log instead of "last run". The final "careful" is matched against the child's
    // stderr, so messages have to go there as well as into the file, and the signal must still end
    // the process after the crash line is written.
    EXPECT_EXIT(
        {
            startLogFile(dir.path(), "header");
            startLogFile(dir.path(), "again");
            SDL_Log("plain");
            SDL_LogWarn(SDL_LOG_CATEGORY_APPLICATION, "careful");
            std::raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "careful");
    EXPECT_EQ(test::readText(dir / "corvane.prev.log"), "last run\n");
    EXPECT_THAT(test::readText(dir / "corvane.log"),
                testing::MatchesRegex("header\n..:..:.. plain\n..:..:.. WARN: careful\n"
                                      "CRASH: SIGSEGV \\(invalid memory access\\)\n"));
}

} // namespace
} // namespace vyr::platform
