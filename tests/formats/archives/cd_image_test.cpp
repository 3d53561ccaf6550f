/*
 * Tests the reading of CD images and of setup archives, mostly on data built in memory. The good
 * data comes from the cd_maker helpers; the tests then change single bytes at known places or cut
 * the end off, and check the fallback or the error text. MemorySource stands between these strings
 * and the readers, which take a ByteSource.
 */
#include "formats/archives/cd_image.h"

#include "formats/archives/setup_archive.h"
#include "support/bytes.h"
#include "support/cd_maker.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

namespace vyr::formats {
namespace {

using test::cdOf, test::rawCd, test::setupArchiveOf, test::writeText;
using testing::ElementsAre, testing::HasSubstr;

class MemorySource : public ByteSource {
public:
    explicit MemorySource(std::string bytes) : bytes_(std::move(bytes)) {}
    std::uint64_t size() const override { return bytes_.size(); }
    bool read(std::uint64_t offset, std::span<std::uint8_t> to) override {
        // The offset is checked first, so the subtraction cannot wrap; adding offset and length
        // could.
        if (offset > bytes_.size() || to.size() > bytes_.size() - offset) return false;
        std::copy_n(bytes_.begin() + static_cast<std::ptrdiff_t>(offset), to.size(), to.begin());
        return true;
    }

private:
    std::string bytes_;
};

// Gives failures as text, so that a failed comparison shows what happened instead of crashing on a
// null entry.
std::string contentOf(const iso9660::Image& image, const std::string& path) {
    const iso9660::Entry* entry = image.find(path);
    if (!entry) return "not found";
    const auto file = image.openFile(*entry);
    std::vector<std::uint8_t> bytes(file->size());
    return file->read(0, bytes) ? test::textOf(bytes) : "unreadable";
}

// Keeps the order of the entries and marks folders with a slash, so one comparison covers order,
// names and kind.
std::vector<std::string> pathsOf(const iso9660::Image& image) {
    std::vector<std::string> paths;
    for (const auto& entry : image.entries) paths.push_back(entry.path + (entry.isDir ? "/" : ""));
    return paths;
}

TEST(CdImage, ReadsEveryKindOfImage) {
    const test::TempDir dir;
    // Longer than two sectors of 2048 bytes, so reading it from a raw image has to step over what
    // lies between the sectors.
    const std::string longText(5000, 'z');
    const std::string image =
        cdOf({{"Setup/setup.z", "archive"}, {"Readme.", "hi"}, {"movies/a.vqa", longText}});
    writeText(dir / "disc.iso", image);
    writeText(dir / "disc1.bin", rawCd(image, 1));
    writeText(dir / "DISC 2.BIN", rawCd(image, 2));
    // The .cue differs from the file in the case of the name, and has a lower-case keyword and
    // extra spaces.
    writeText(dir / "disc.CUE", "REM x\r\n  file  \"disc 2.bin\" BINARY\r\n  TRACK 01 MODE2/2352\r\n");
    writeText(dir / "marked.cue", "\xEF\xBB\xBF"
                                  "FILE\t\"disc1.bin\" BINARY\n");
    // The folder in this path does not exist here, so the image must be found by its last part,
    // beside the .cue.
    writeText(dir / "moved.cue", "FILE \"D:\\Images\\disc1.bin\" BINARY\n");
    for (const char* name : {"disc.iso", "disc1.bin", "DISC 2.BIN", "disc.CUE", "marked.cue", "moved.cue"}) {
        SCOPED_TRACE(name);
        iso9660::Image disc;
        ASSERT_TRUE(disc.open((dir / name).string())) << disc.error;
        EXPECT_EQ(disc.volumeId, "SAMPLE");
        EXPECT_THAT(pathsOf(disc),
                    ElementsAre("SETUP/", "README", "MOVIES/", "SETUP/SETUP.Z", "MOVIES/A.VQA"));
        // A path is found with either slash, with one in front and in any case.
        EXPECT_EQ(contentOf(disc, "\\setup\\Setup.z"), "archive");
        EXPECT_EQ(contentOf(disc, "/movies/a.vqa"), longText);
    }
}

TEST(CdImage, UsesLongNamesWhileTheyAreSound) {
    std::string image = cdOf({{"Long folder name/File.txt", "x"}}, "L", true);
    iso9660::Image disc;
    ASSERT_TRUE(disc.open(std::make_unique<MemorySource>(image)));
    EXPECT_TRUE(disc.joliet);
    EXPECT_THAT(pathsOf(disc), ElementsAre("Long folder name/", "Long folder name/File.txt"));
    // A directory record has 33 bytes before its name, so 5 cannot be right. The long names become
    // unusable, and the same disc must open with the short ones.
    image[image.size() - 2 * test::kCdSector] = 5; // the length of the root's first record
    ASSERT_TRUE(disc.open(std::make_unique<MemorySource>(image))) << disc.error;
    EXPECT_FALSE(disc.joliet);
    EXPECT_THAT(pathsOf(disc), ElementsAre("LONG FOLDER NAME/", "LONG FOLDER NAME/FILE.TXT"));
}

TEST(CdImage, JoinsTheRecordsOfALargeFile) {
    // On the disc "a" and "A" both become "A", which gives two neighbouring records of one name
    // with a byte in each.
    std::string image = cdOf({{"a", "1"}, {"A", "2"}, {"b", "3"}});
    iso9660::Image disc;
    ASSERT_TRUE(disc.open(std::make_unique<MemorySource>(image)));
    EXPECT_EQ(disc.find("A")->size, 1u) << "a second file of the same name does not count";
    // The name starts 33 bytes into a directory record, and the flags are at byte 25.
    const std::size_t record = image.find("A;1") - 33;
    image[record + 25] = '\x80'; // more follows
    ASSERT_TRUE(disc.open(std::make_unique<MemorySource>(image)));
    // With the flag set the second record continues the first: 1 + 1 bytes in one entry, and B is
    // the other.
    EXPECT_EQ(disc.find("A")->size, 2u);
    EXPECT_EQ(disc.entries.size(), 2u);
}

TEST(CdImage, SaysWhatIsWrong) {
    const test::TempDir dir;
    writeText(dir / "empty.cue", "TRACK 01\nFILE \"unclosed\n");
    iso9660::Image disc;
    const auto error = [&](const std::string& image) {
        EXPECT_FALSE(disc.open(std::make_unique<MemorySource>(image)));
        return disc.error;
    };
    EXPECT_FALSE(disc.open((dir / "empty.cue").string()));
    EXPECT_EQ(disc.error, "the .cue names no image file");
    EXPECT_EQ(error(std::string(100000, 'x')), "not an ISO 9660 CD image");
    const std::string good = cdOf({{"a/b", "1"}});
    // The volume descriptors are still there, so opening gets as far as the directories before it
    // fails.
    EXPECT_EQ(error(good.substr(0, good.size() - 3 * test::kCdSector)), "cannot read a directory");
    // A folder that holds itself by way of another.
    std::string loop = good;
    const std::size_t record = good.find("B;1") - 33;
    // Puts the root's position into B's record. In the volume descriptor at sector 16 the root's
    // record starts at byte 156, and the position is 2 bytes into a record.
    loop.replace(record + 2, 4, good, 16 * test::kCdSector + 158, 4); // the root's sector
    // The length, lowest byte first: 0x0800 is 2048, one sector.
    loop.replace(record + 10, 2, std::string("\0\x8", 2));
    // Marks B as a folder. Now the root holds A, A holds B, and B is the root again, so only a
    // limit on depth ends the walk.
    loop[record + 25] = 2;
    EXPECT_EQ(error(loop), "directory tree too deep");
}

TEST(SetupArchive, UnpacksItsFiles) {
    MemorySource source(
        setupArchiveOf({{"top", "hi"}, {"GAME/DATA/X.BIN", "data"}, {"GAME/DATA/EMPTY", ""}}));
    const is3::Archive archive = is3::open(source);
    EXPECT_THAT(archive.directories, ElementsAre("", "GAME/DATA"));
    ASSERT_EQ(archive.files.size(), 3u);
    EXPECT_EQ(archive.files[0].path, "top");
    EXPECT_EQ(archive.files[1].path, "GAME/DATA/X.BIN");
    EXPECT_EQ(test::textOf(is3::readFile(source, archive.files[1])), "data");
    EXPECT_TRUE(is3::readFile(source, archive.files[2]).empty());
    // A copy with another size, so the packed data stays good and only the expectation is wrong:
    // too large is noticed after unpacking, too small while it runs.
    auto wrong = archive.files[1];
    wrong.unpackedSize = 5;
    EXPECT_EQ(test::errorOf([&] { is3::readFile(source, wrong); }),
              "InstallShield archive: GAME/DATA/X.BIN: unpacked 4 bytes, expected 5");
    wrong.unpackedSize = 3;
    EXPECT_THAT(test::errorOf([&] { is3::readFile(source, wrong); }), HasSubstr("(DCL error 1)"));
}

TEST(SetupArchive, UnpacksCopies) {
    // Eight bytes that unpack to thirteen letters, which takes copies of earlier output. Without
    // the last two the input ends too soon.
    const std::vector<std::uint8_t> packed{0x00, 0x04, 0x82, 0x24, 0x25, 0x8f, 0x80, 0x7f};
    EXPECT_EQ(test::textOf(is3::explode(packed, 13)), "AIAIAIAIAIAIA");
    EXPECT_THAT(test::errorOf([&] { is3::explode(std::span(packed).first(6), 13); }),
                HasSubstr("DCL error 2"));
}

TEST(SetupArchive, DamageGivesAnError) {
    const std::string good = setupArchiveOf({{"DATA/X.BIN", "some data"}, {"Y", "more"}});
    // A fixed start makes each run damage the same bytes, so a failure can be repeated.
    std::uint32_t random = 1;
    for (std::size_t i = 0; i < 2000; i++) {
        std::string bad = good;
        random = random * 1664525 + 1013904223;
        // Skips the lowest eight bits for the position, as they repeat after short periods in such
        // a generator.
        bad[random / 256 % bad.size()] = static_cast<char>(random >> 24);
        // As long as i is below the size, the archive is cut to its first i bytes instead, so cuts
        // start with an empty one.
        if (i < good.size()) bad = good.substr(0, i);
        MemorySource source(bad);
        const std::string error = test::errorOf([&] {
            for (const is3::File& file : is3::open(source).files) is3::readFile(source, file);
        });
        // A cut archive must give an error. A changed byte may go unnoticed, but an error that
        // does come must be the archive reader's own.
        EXPECT_TRUE(error.empty() ? i >= good.size() : error.starts_with("InstallShield archive: ")) << error;
    }
}

} // namespace
} // namespace vyr::formats
