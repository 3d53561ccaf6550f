/*
 * Builds small archives in memory, writes them to a temporary folder and unpacks them from there.
 * Sound archives are checked for their files and progress reports, bad ones for the exact error
 * and for leaving nothing behind. The last test goes below extractAll: it opens the archive and
 * reads entry by entry, which reaches the reading code even where unpacking would stop early.
 */
#include "formats/archives/zip.h"

#include "support/temp_dir.h"
#include "support/zip_writer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace vyr;
using namespace vyr::formats::zip;
using test::readText;
using test::TempDir;
using test::writeText;
using test::zipOf;

namespace fs = std::filesystem;

// An empty result means that unpacking succeeded. No progress function is passed, so extractAll
// has to cope without one.
static std::string unpackError(const std::string& archive, std::string_view prefix = "") {
    const TempDir dir;
    writeText(dir / "a.zip", archive);
    return extractAll(dir / "a.zip", dir / "out", prefix, {}).error;
}

TEST(Zip, UnpacksWhatLiesBelowThePrefix) {
    const TempDir dir;
    const std::string large(700'000, 'x');
    // "packed/other" shares the letters of the prefix but does not lie below it, and
    // "./pack//empty" does once the path is tidied. The comment of 65535 bytes is the longest that
    // the format permits, which puts the end record as far from the end of the file as it can be.
    writeText(dir / "a.zip", zipOf({{"pack/"},
                                    {"pack/plain.txt", "plain"},
                                    {"pack/DATA/large.txt", large, true},
                                    {"./pack//empty", "", true},
                                    {"packed/other", "other"}},
                                   std::string(65535, 'c')));
    for (const char* prefix : {"pack", "pack/"}) {
        std::vector<std::uint64_t> done;
        const ExtractResult result =
            extractAll(dir / "a.zip", dir / "out", prefix, [&](std::uint64_t bytes, std::uint64_t total) {
                // The total covers the chosen files only: 5 + 700,000 + 0, without the 5 bytes of
                // "other".
                EXPECT_EQ(total, 700'005);
                done.push_back(bytes);
                return true;
            });
        EXPECT_TRUE(result.ok) << result.error;
        EXPECT_EQ(result.files, 3);
        EXPECT_EQ(result.bytes, 700'005);
        // Progress moves in whole files: 0, then 5, then 5 + 700,000, and the same sum again
        // because the third file is empty.
        EXPECT_THAT(done, testing::ElementsAre(0, 5, 700'005, 700'005));
        EXPECT_EQ(readText(dir / "out/plain.txt"), "plain");
        EXPECT_EQ(readText(dir / "out/DATA/large.txt"), large);
        EXPECT_TRUE(fs::exists(dir / "out/empty"));
        EXPECT_FALSE(fs::exists(dir / "out/other"));
        // Without this the second prefix could pass on files left by the first.
        fs::remove_all(dir / "out");
    }
    // The function agrees at 0 and refuses at 5, after the first file. A stop by the user is told
    // apart from an error by its own flag.
    const ExtractResult stopped = extractAll(dir / "a.zip", dir / "out", "",
                                             [](std::uint64_t done, std::uint64_t) { return done < 5; });
    EXPECT_TRUE(stopped.cancelled);
    EXPECT_FALSE(stopped.ok);
}

// The good entry comes first, yet the output folder must not even exist: every entry has to be
// checked before the first write. Most bad names lie outside the prefix, so entries that would not
// be unpacked count too. 0120777 is the Unix mode of a symbolic link, which zip keeps in the upper
// 16 bits of the attributes; the last case sets the flag bit for encryption.
TEST(Zip, WritesNothingOfAnUnsafeArchive) {
    const std::vector<std::pair<test::ZipFile, std::string>> cases{
        {{"../up", "x"}, "unsafe path in the archive: ../up"},
        {{"pack/../../up", "x"}, "unsafe path in the archive: pack/../../up"},
        {{"/etc/x", "x"}, "unsafe path in the archive: /etc/x"},
        {{"a\\b", "x"}, "unsafe path in the archive: a\\b"},
        {{"c:b", "x"}, "unsafe path in the archive: c:b"},
        {{"a\nb", "x"}, "unsafe path in the archive: a\nb"},
        {{"link", "/etc", false, 0120777u << 16}, "symbolic link in the archive: link"},
        {{"secret", "x", false, 0, 1}, "encrypted zip entries are not supported"},
    };
    for (const auto& [bad, error] : cases) {
        const TempDir dir;
        writeText(dir / "a.zip", zipOf({{"pack/good", "x"}, bad}));
        EXPECT_EQ(extractAll(dir / "a.zip", dir / "out", "pack", {}).error, error);
        EXPECT_FALSE(fs::exists(dir / "out"));
    }
}

// "text" has 4 bytes. Claiming 3 or 5 must fail for packed data alike, whether the stream yields
// too much or too little.
TEST(Zip, FindsDamagedEntries) {
    EXPECT_EQ(unpackError(zipOf({{"a", "text", true, 0, 0, 1}})), "a: CRC mismatch");
    EXPECT_EQ(unpackError(zipOf({{"a", "text", false, 0, 0, 0, 3}})), "a: bad stored size");
    EXPECT_EQ(unpackError(zipOf({{"a", "text", true, 0, 0, 0, 3}})), "a: inflate failed");
    EXPECT_EQ(unpackError(zipOf({{"a", "text", true, 0, 0, 0, 5}})), "a: inflate failed");
    EXPECT_EQ(unpackError("PK"), "not a zip file (too small)");
    EXPECT_EQ(unpackError(std::string(30, 'x')), "not a zip file (no end of central directory)");
    // An archive without entries is valid.
    EXPECT_EQ(unpackError(zipOf({})), "");
}

// A few kilobytes that claim to hold more than any disk.
TEST(Zip, RefusesMoreThanTheDiskHolds) {
    std::vector<test::ZipFile> files;
    // Each entry claims almost 2 GiB, about 129 TB together, so the sum needs 64 bits. The count
    // stays below the 65,535 that the plain zip format can express.
    for (int i = 0; i < 60'000; ++i) files.push_back({std::to_string(i), "", true, 0, 0, 0, 0x7fffffff});
    EXPECT_THAT(unpackError(zipOf(files)), testing::StartsWith("not enough free disk space"));
}

// Cut at every length, and with every byte changed, an archive gives an error or its files: never a crash.
TEST(Zip, EndsCleanlyOnAnyDamage) {
    const TempDir dir;
    // A folder, a packed file and a stored file, so that damage meets both ways of reading.
    const std::string sound = zipOf({{"d/"}, {"d/a", std::string(300, 'a') + "b", true}, {"b", "plain"}});
    const auto tryAll = [&](const std::string& archive) {
        writeText(dir / "a.zip", archive);
        Archive zip;
        std::string error;
        std::vector<std::uint8_t> out;
        if (zip.open(dir / "a.zip", error))
            for (const Entry& entry : zip.entries) zip.read(entry, out, error);
    };
    for (std::size_t i = 0; i < sound.size(); ++i) {
        tryAll(sound.substr(0, i));
        std::string changed = sound;
        // Inverting all bits makes sure that the byte differs from the old one.
        changed[i] = static_cast<char>(~changed[i]);
        tryAll(changed);
    }
}
