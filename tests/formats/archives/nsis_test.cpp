/*
 * Builds installers in memory, writes them as setup.exe into a temporary folder and unpacks them
 * into the folder out beside it. The fixture's unpack chains writing, opening and extracting, so a
 * further call replaces setup.exe, while out keeps its old files until a test removes it. Trouble
 * found on opening is thrown, whereas trouble during extraction comes back in the result, so the
 * tests look in both places.
 */
#include "formats/archives/nsis.h"

#include "support/bytes.h"
#include "support/nsis_maker.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <format>
#include <random>

namespace vyr::formats::nsis {
namespace {

using test::InstallerFile, test::InstallerForm, test::installerOf, test::readText;
using testing::ElementsAre, testing::HasSubstr;

// The text is the same on every call, so tests can build it again to compare. Its lines are alike
// but not equal, which gives the packers both repeats and changes to deal with.
std::string longText() {
    std::string text;
    for (int i = 0; i < 1000; i++) text += std::format("line {}\n", i * 7919);
    return text;
}

class Nsis : public testing::Test {
protected:
    std::string write(const std::string& installer) {
        test::writeText(dir / "setup.exe", installer);
        return (dir / "setup.exe").string();
    }
    std::string openError(const std::string& installer) {
        const std::string path = write(installer);
        return test::errorOf([&] { nsis::open(path); });
    }
    std::string text(const std::string& name) { return readText(dir / ("out/" + name)); }
    // Only the extraction reports through the result; an installer that can't be opened leaves
    // this method by an exception, and then nothing is extracted.
    ExtractResult unpack(const std::string& installer, const ExtractOptions& options = {},
                         const std::function<bool(const Progress&)>& progress = {}) {
        return extract(nsis::open(write(installer)), (dir / "out").string(), options, progress);
    }

    test::TempDir dir;
};

TEST_F(Nsis, UnpacksEveryArrangement) {
    const std::vector<InstallerFile> files{{"Game/Data/a.txt", longText()},
                                           {"read me.txt", "hi"},
                                           {"Game/data/EMPTY", ""},
                                           {"Game/copy.txt", "hi"}};
    // A form left empty stands for Unicode and solid LZMA. The filter byte, the wide entries and
    // the flags change how the installer is read but not how it is described, so several forms
    // share one name.
    const std::vector<std::pair<InstallerForm, std::string>> forms{
        {{}, "Unicode, LZMA solid"},
        {{.unicode = false}, "ANSI, LZMA solid"},
        {{.filterByte = true}, "Unicode, LZMA solid"},
        {{.wideEntries = true, .flags = 4}, "Unicode, LZMA solid"},
        {{.compression = Compression::Deflate}, "Unicode, deflate solid"},
        {{.layout = Layout::NonSolid}, "Unicode, LZMA non-solid"},
        {{.layout = Layout::NonSolid, .compression = Compression::Deflate}, "Unicode, deflate non-solid"},
        {{.layout = Layout::NonSolid, .compression = Compression::Stored}, "Unicode, stored non-solid"},
        {{.layout = Layout::Chunked64, .wideEntries = true}, "Unicode, LZMA chunked64 solid"}};
    for (const auto& [form, name] : forms) {
        SCOPED_TRACE(name);
        const std::string installer = installerOf(files, form);
        const Archive archive = nsis::open(write(installer));
        EXPECT_EQ(archive.describe(), "NSIS " + name + ", 4 files under $INSTDIR");
        // The same installer must unpack alike on one thread and on several. The second round
        // writes identical bytes to setup.exe, so the archive opened before still fits the file
        // when it is read after the loop.
        for (const int threads : {1, 8}) {
            const ExtractResult result = unpack(installer, {.threads = threads});
            ASSERT_TRUE(result.ok) << result.error;
            EXPECT_EQ(result.files, 4u);
            // Two files hold "hi" but point to the same data, so they add 2 bytes and not 4; the
            // empty file adds none.
            EXPECT_EQ(result.bytes, longText().size() + 2) << "shared data counts once";
            EXPECT_EQ(text("Game/Data/a.txt"), longText());
            EXPECT_EQ(text("read me.txt") + text("Game/copy.txt"), "hihi");
            // The entry says Game/data, but Game/Data came first and its spelling wins. Otherwise
            // a file system that heeds case would end up with two folders.
            EXPECT_TRUE(std::filesystem::exists(dir / "out/Game/Data/EMPTY")) << "folders keep one spelling";
            // Without this the second round could pass on files left by the first.
            std::filesystem::remove_all(dir / "out");
        }
        EXPECT_EQ(test::textOf(readFile(archive, archive.files[0])), longText());
    }
}

// Blank data packs so small that the last read finds all input used and output still to come.
TEST_F(Nsis, DeflatedFilesKeepTheirLastBytes) {
    constexpr std::size_t kPiece = 1 << 20;
    std::string noise(60'000, ' '); // an installer is never much smaller than what it holds
    // The fixed seed gives the same noise in each run, so a failure can be repeated.
    std::minstd_rand random(7);
    for (char& c : noise) c = static_cast<char>(random());
    // The sizes go from 1 MiB + 1 in steps of 7 up to 1 MiB + 295, so the output still to come
    // after the last full piece varies from a single byte to a few hundred.
    for (std::size_t over = 1; over < 300; over += 7) {
        const std::string blank(kPiece + over, '\0');
        const ExtractResult result =
            unpack(installerOf({{"noise", noise}, {"blank", blank}},
                               {.layout = Layout::NonSolid, .compression = Compression::Deflate}));
        ASSERT_TRUE(result.ok) << result.error;
        EXPECT_EQ(std::filesystem::file_size(dir / "out/blank"), blank.size());
    }
}

TEST_F(Nsis, PlacesFilesBelowTheInstallationOnly) {
    // Seven entries become three files: three are skipped for a parent step, a name of dots alone
    // and a drive letter, and one is replaced. The two spellings of Data/A.BIN are one place,
    // where the folder keeps its first spelling but the file takes the name and content of the
    // later entry. Dots and spaces at the end of a folder name go, and the ANSI byte E9 turns into
    // UTF-8.
    const Archive archive = nsis::open(write(installerOf({{"Data/A.BIN", "1"},
                                                          {"data/a.bin", "2"},
                                                          {"../evil", "3"},
                                                          {"a/.../b", "4"},
                                                          {"a/C:", "5"},
                                                          {"trailing. /x", "6"},
                                                          {"caf\xE9", "7"}},
                                                         {.unicode = false})));
    std::vector<std::string> paths;
    for (const File& file : archive.files) paths.push_back(file.path);
    EXPECT_THAT(paths, ElementsAre("Data/a.bin", "trailing/x", "caf\xC3\xA9"));
    EXPECT_EQ(test::textOf(readFile(archive, archive.files[0])), "2")
        << "the later file replaces the earlier";
    EXPECT_EQ(archive.skipped, 3u);
    // A path that starts at a fixed drive instead of the installation folder is counted as
    // skipped, and opening still succeeds.
    EXPECT_EQ(nsis::open(write(installerOf({{"x", "1"}}, {.rootMark = "C:\\"}))).skipped, 1u);
}

TEST_F(Nsis, UnpacksWhatThePrefixNames) {
    const std::string installer = installerOf({{"Game/movies/a.vqa", "film"}, {"Game/data/x", "x"}});
    // A prefix that fits nothing is an error, and it is found before the target folder is made.
    EXPECT_EQ(unpack(installer, {.prefix = "nothing/"}).error, "NSIS: no files to extract");
    EXPECT_FALSE(std::filesystem::exists(dir / "out"));
    // The prefix fits whatever its case, and stripping removes it from the target path, so
    // Game/movies/a.vqa lands as a.vqa directly in out.
    const ExtractResult result = unpack(installer, {.prefix = "GAME/Movies/", .stripPrefix = true});
    EXPECT_TRUE(result.ok);
    EXPECT_EQ(result.files, 1u);
    EXPECT_EQ(text("a.vqa"), "film");

    // The path is changed after opening, past the checks made there, to show that extraction
    // checks paths again. From out, a/../../x would lead to an x beside out.
    Archive unsafe = nsis::open(write(installer));
    unsafe.files[0].path = "a/../../x";
    EXPECT_THAT(extract(unsafe, (dir / "out").string(), {}, {}).error, HasSubstr("unsafe path in installer"));
}

TEST_F(Nsis, CanBeCancelled) {
    // The callback agrees while no file is done and refuses once the first is, so the extraction
    // stops before b is written.
    const ExtractResult result = unpack(installerOf({{"a", longText()}, {"b", "x"}}), {},
                                        [](const Progress& p) { return p.filesDone < 1; });
    EXPECT_FALSE(result.ok);
    EXPECT_TRUE(result.cancelled);
    EXPECT_EQ(result.error, "cancelled");
    EXPECT_FALSE(std::filesystem::exists(dir / "out/b"));
}

TEST_F(Nsis, SaysWhyAFileIsNoInstaller) {
    const std::string good = installerOf({{"a", "x"}});
    EXPECT_THAT(openError("MZ" + std::string(2000, ' ')), HasSubstr("no NullsoftInst header"));
    // One byte in front moves the header from 1024, which is twice 512, to 1025, where the search
    // doesn't look.
    EXPECT_THAT(openError(" " + good), HasSubstr("no NullsoftInst header")) << "not at a multiple of 512";
    EXPECT_THAT(openError(good.substr(0, good.size() - 1)), HasSubstr("truncated"));
    EXPECT_THAT(openError(installerOf({{"a", "x"}}, {.flags = 1})), HasSubstr("uninstaller"));
    std::string filtered = installerOf({{"a", "x"}}, {.filterByte = true});
    // The packed data begins 28 bytes into the header at 1024. With a filter byte its first byte
    // tells whether the BCJ filter was used, and 1 says that it was.
    filtered[1024 + 28] = 1;
    EXPECT_THAT(openError(filtered), HasSubstr("BCJ"));
    std::string bzip = good;
    bzip.replace(1024 + 28, 4, "BZh9");
    EXPECT_THAT(openError(bzip), HasSubstr("unsupported or corrupt data block"));
    EXPECT_THAT(test::errorOf([&] { nsis::open((dir / "none").string()); }), HasSubstr("cannot open"));
}

// The checksum shows what the packing does not.
TEST_F(Nsis, ADamagedInstallerIsRefused) {
    const std::vector<InstallerFile> files{{"a", longText()}, {"b", "some text"}};
    for (const auto& [layout, compression] :
         std::vector<std::pair<Layout, Compression>>{{Layout::NonSolid, Compression::Stored},
                                                     {Layout::NonSolid, Compression::Deflate},
                                                     {Layout::Solid, Compression::Lzma},
                                                     {Layout::Chunked64, Compression::Lzma}}) {
        std::string bad = installerOf(files, {.layout = layout, .compression = compression});
        // Flipping a bit is sure to change the byte, which writing a fixed value would not be. In
        // the stored layout no unpacker can notice this, so the error has to come from the
        // checksum.
        bad[bad.size() - 30] ^= 1;
        const ExtractResult result = unpack(bad);
        EXPECT_FALSE(result.ok);
        EXPECT_EQ(result.kind, ErrorKind::Corrupt) << result.error;
        // Refusing must also leave no b behind, not merely report the damage.
        EXPECT_FALSE(std::filesystem::exists(dir / "out/b"));
        std::filesystem::remove_all(dir / "out");
    }
}

// Far more files than may be open at once.
TEST_F(Nsis, ManyFilesMayShareTheirData) {
    std::vector<InstallerFile> files;
    for (int i = 0; i < 3000; ++i) files.push_back({std::to_string(i), "the same"});
    const ExtractResult result = unpack(installerOf(files));
    EXPECT_TRUE(result.ok) << result.error;
    EXPECT_EQ(text("2999"), "the same");
}

// The last bits of a chunk without a mark at its end can look like one more byte, and a zero that ends it
// like such bits.
TEST_F(Nsis, ChunksOfAnyContentAreRead) {
    std::string noise;
    // Three bytes of noise are followed by a zero, so chunks are likely to end in many different
    // ways, some of them on a zero. The noise comes from a fixed start value and is the same in
    // each run.
    for (std::uint32_t i = 0, random = 1; i < 500000; ++i)
        noise += i % 4 == 3 ? '\0' : static_cast<char>((random = random * 1664525 + 1013904223) >> 24);
    const ExtractResult result = unpack(installerOf({{"a", noise}}, {.layout = Layout::Chunked64}));
    EXPECT_TRUE(result.ok) << result.error;
    // Comparing inside EXPECT_TRUE keeps a failure from printing half a million bytes, as
    // EXPECT_EQ would.
    EXPECT_TRUE(text("a") == noise);
}

// Whatever is damaged, the answer is an error or files below the target.
TEST_F(Nsis, DamageIsHarmless) {
    for (const auto& [layout, compression] :
         std::vector<std::pair<Layout, Compression>>{{Layout::NonSolid, Compression::Stored},
                                                     {Layout::Solid, Compression::Lzma},
                                                     {Layout::Chunked64, Compression::Lzma}}) {
        const std::string good =
            installerOf({{"a/b", "some text"}, {"c", "more"}},
                        {.layout = layout, .compression = compression, .unicode = false});
        // The sequence starts anew for each layout, so a failing round can be found again whatever
        // the other layouts do.
        std::uint32_t random = 1;
        for (int i = 0; i < 100; i++) {
            std::string bad = good;
            // A round overwrites one to three bytes, and every fourth round also cuts the file
            // short. The first 1024 bytes are left as they are, so the damage falls on the header
            // and the data behind it.
            for (int n = 0; n < 1 + i % 3; n++) {
                random = random * 1664525 + 1013904223;
                bad[1024 + random / 256 % (bad.size() - 1024)] = static_cast<char>(random >> 24);
            }
            if (i % 4 == 0) bad.resize(1024 + random / 256 % (bad.size() - 1024));
            try {
                // The result is ignored since a damaged file may still unpack. An exception of a
                // type other than Error is not caught here and fails the test.
                unpack(bad, {.threads = 1});
            } catch (const Error&) {
            }
        }
    }
    // A file that climbed one step out of the target would show up here beside setup.exe.
    for (const auto& entry : std::filesystem::directory_iterator(dir.path()))
        EXPECT_THAT(entry.path().filename().string(), testing::AnyOf("out", "setup.exe"));
}

} // namespace
} // namespace vyr::formats::nsis
