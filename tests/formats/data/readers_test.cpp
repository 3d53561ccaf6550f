// Every reader on files that are whole, cut or damaged: equal records, or one clear error.
#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/data/fonts.h"
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/sound_file.h"
#include "formats/data/string_table.h"
#include "formats/data/templates.h"
#include "formats/data/tga.h"
#include "formats/data/ui_pages.h"
#include "formats/data/vqa.h"
#include "sampledata/writers/audio_writer.h"
#include "sampledata/writers/vqa_writer.h"
#include "support/bytes.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

#include <functional>
#include <random>

namespace vyr::formats {
namespace {

using test::bytesOf;
using test::errorOf;
using test::littleEndian;
using test::textOf;

// Needs a file system that tells case apart, because data.r16 and Data.R16 must be two files.
TEST(Files, AreFoundWithoutRegardToCase) {
    const test::TempDir dir;
    const std::string root = dir.path().string();
    for (const char* name : {"data.r16", "Data.R16", "Bin/Sub/a.BIN", "Äpfel"})
        test::writeText(dir / name, "x");
    // An exact match wins, even though "Data.R16" would sort first.
    EXPECT_EQ(findFileNoCase(root, "data.r16"), root + "/data.r16");
    // Neither file matches exactly; "D" comes before "d" in ASCII, so the choice does not depend
    // on the order in which the folder is listed.
    EXPECT_EQ(findFileNoCase(root, "DATA.R16"), root + "/Data.R16") << "the smallest of several";
    // Folders within the name are matched in the same way as the file.
    EXPECT_EQ(findFileNoCase(root, "BIN/sub/A.bin"), root + "/Bin/Sub/a.BIN");
    // Only ASCII letters are folded, so the two umlauts remain different.
    EXPECT_EQ(findFileNoCase(root, "äpfel"), "");
    EXPECT_EQ(findFileNoCase(root, ""), "");
    EXPECT_EQ(findFileNoCase("", "data.r16"), "");
    EXPECT_EQ(findFileNoCase(root + "/none", "a"), "");
    EXPECT_EQ(dataSubdir(root, "BIN"), root + "/Bin");
    // Without a matching folder the name is appended as it was given, not as it is spelled on
    // disk.
    EXPECT_EQ(dataSubdir(root, "DATA.R16"), root + "/DATA.R16") << "a file is no folder";

    EXPECT_EQ(readFile(root + "/data.r16").size(), 1u);
    EXPECT_EQ(errorOf([&] { readFile(root + "/none"); }), "cannot open " + root + "/none");
    // A folder is a different failure from a missing file, with its own message.
    EXPECT_EQ(errorOf([&] { readFile(root); }), "cannot read " + root);
}

// Many sizes miss the accepted one by a single byte: TECHPOS is refused at 499 and accepted at 500
// in the damage test below, the font at 1031 and 1032. A count of 100,001 entries is refused as
// such, while 100,000 passes that check and then fails for want of data.
TEST(Readers, SayWhatIsWrong) {
    const auto bytes = [](std::size_t size) { return std::string(size, '\0'); };
    // The shortest accepted header and one glyph whose first size is 257.
    const std::string glyph = bytes(1032) + littleEndian(257, 4) + littleEndian(1, 4);
    for (const auto& [expected, read] : std::vector<std::pair<std::string, std::function<void()>>>{
             {"unexpected end of data", [&] { parseMap(bytesOf(bytes(3))); }},
             {"MAP: invalid dimensions", [&] { parseMap(bytesOf(bytes(4))); }},
             {"unexpected end of data", [&] { parseMap(bytesOf(test::mapBytes().substr(0, 259))); }},
             {"MIS: file too small (68065 bytes)", [&] { parseMis(bytesOf(bytes(68065))); }},
             {"Templates.bin: unexpected size 7", [&] { parseTemplates(bytesOf(bytes(7))); }},
             {"TILEDATA.BIN: unexpected size", [&] { parseTileData(bytesOf(bytes(4001))); }},
             {"COLOURS.BIN: unexpected size", [&] { parseColours(bytesOf(bytes(255))); }},
             {"ARMOUR.BIN: unexpected size", [&] { parseArmour(bytesOf(bytes(2701))); }},
             {"SPEED.BIN: unexpected size", [&] { parseSpeed(bytesOf(bytes(385))); }},
             {"TILEATR: unexpected size", [&] { parseTileAtr(bytesOf(bytes(6399))); }},
             {"VARS.BIN too short", [&] { parseVars(bytesOf(bytes(77))); }},
             {"TECHPOS.BIN: file too small", [&] { parseTechPos(bytesOf(bytes(499))); }},
             {"FNT: too small", [&] { parseFont(bytesOf(bytes(1031)), {}); }},
             {"FNT: bad glyph size", [&] { parseFont(bytesOf(glyph), {}); }},
             {"FPL: too small", [&] { parseFontPalette(bytesOf(bytes(63))); }},
             {"UIB: implausible entry count", [&] { parseUib(bytesOf(littleEndian(100'001, 4))); }},
             {"unexpected end of data", [&] { parseUib(bytesOf(littleEndian(100'000, 4))); }},
             {"R16: truncated frame header at 1", [&] { parseR16(bytesOf(std::string("\0\1", 2))); }},
             {"R16: too many frames", [&] { parseR16(bytesOf(std::string(70000, '\0'))); }},
             {"R16: invalid frame at 0", [&] { parseR16(bytesOf("\1" + bytes(40))); }},
         })
        EXPECT_EQ(errorOf(read), expected);
}

// The interface graphics have a block of 8 bytes before each of the first 15 groups of three pictures.
std::string groupedSprites(int count) {
    std::string file;
    // Every picture is written as a file of its own with its number as y, and the files are simply
    // joined. The blocks precede the pictures 0, 3, 6 and so on up to 42.
    for (int i = 0; i < count; i++)
        file += (i <= 42 && i % 3 == 0 ? "grouping" : "") + test::r16Bytes({test::tinyFrame(i)});
    return file;
}

// Fifty pictures reach past the last block: 45 and 48 also begin a group of three but have nothing
// before them, so a reader that skipped 8 bytes there would lose its place.
TEST(R16, GroupedPicturesAreFound) {
    const R16File file = parseR16(bytesOf(groupedSprites(50)), R16Layout::Grouped);
    ASSERT_EQ(file.frames.size(), 50u);
    // The number in y proves that each picture was read from its own start.
    for (int i = 0; i < 50; i++) EXPECT_EQ(file.frames[static_cast<std::size_t>(i)].y, i);
}

// The file holds five pieces: a picture without a palette, the same picture marked as having one,
// the palette, the unmarked picture again, and one of 16 bits. The palette thus has to reach the
// picture that follows but not the one before it.
TEST(R16, PalettesServeThePicturesBehindThem) {
    std::string first = test::r16Bytes({test::tinyFrame(1)});
    // Eight bytes to be skipped, then 256 colours of two bytes: these two and the 508 zeros added
    // below make 512. Colour 1 is 0x7C00, pure red with five bits for each channel.
    const std::string indexed = first, palette = "unknown." + littleEndian(0, 2) + littleEndian(0x7C00, 2);
    // These two bytes are all that sets the marked picture apart from the unmarked one.
    first[0] = 1;
    first[21] = 1;
    R16Frame deep = test::tinyFrame(0);
    deep.bits = 16;
    // Four pixels with the low byte first: 0x0000, 0x001F, 0x03E0 and 0x7FFF, that is zero, blue,
    // green and white.
    deep.pixels = {0, 0, 0x1F, 0, 0xE0, 3, 0xFF, 0x7F};
    const R16File file = parseR16(
        bytesOf(indexed + first + palette + std::string(508, '\0') + indexed + test::r16Bytes({deep})));
    ASSERT_EQ(file.frames.size(), 4u);
    const auto pixels = [&](std::size_t frame, bool transparentZero) {
        return decodeFrame(file, file.frames[frame], transparentZero);
    };
    // Before any palette the index itself serves as grey: 1 becomes 01 in all three channels.
    EXPECT_THAT(pixels(0, true), testing::Each(0xFF010101u));
    // Red lies in the lowest byte of a decoded pixel and alpha in the highest.
    EXPECT_THAT(pixels(1, true), testing::Each(0xFF0000FFu));
    EXPECT_THAT(pixels(2, true), testing::Each(0xFF0000FFu));
    EXPECT_THAT(pixels(3, true), testing::ElementsAre(0u, 0xFFFF0000u, 0xFF00FF00u, 0xFFFFFFFFu));
    // The same zero pixel is opaque black when zero is not to be transparent.
    EXPECT_EQ(pixels(3, false)[0], 0xFF000000u);
}

TEST(Readers, GiveBackWhatWasWritten) {
    // The empty picture in the middle has to keep its place, or 9 would move to index 1 and the
    // numbers used elsewhere would shift.
    const R16File sprites =
        parseR16(bytesOf(test::r16Bytes({test::tinyFrame(7), R16Frame(), test::tinyFrame(9)})));
    ASSERT_EQ(sprites.frames.size(), 3u);
    EXPECT_EQ(sprites.frames[2].pixels, test::tinyFrame(9).pixels);
    EXPECT_EQ(sprites.frames[2].y, 9);
    EXPECT_EQ(sprites.frames[2].headerByte27, 30);
    EXPECT_EQ(sprites.frames[1].type, 0);

    // The text is cut at its zero byte, but all five bytes must be passed over to reach the second
    // entry. Two names are equal without case: the search gives the first, while the index keeps
    // both spellings.
    const StringTable texts =
        parseUib(bytesOf(test::uibBytes({{"TextA", std::string("ab\0cd", 5)}, {"TEXTA", "2"}})));
    EXPECT_EQ(*texts.findNoCase("texta"), "ab");
    EXPECT_EQ(texts.index.at("TEXTA"), 1u);

    std::string file = test::misBytes("BLOXBASE", "TILEATR2");
    // These two bytes count the events and conditions. 65 is more than the 64 that fit and is cut
    // down; 2 is taken as it is.
    file[67368] = 65;
    file[67369] = 2;
    // Events are 72 bytes long, so this is the first byte of the second one.
    file[61016 + 72] = 5;
    // The extension begins with its own two counts: 70 is kept and 9999 cut to 256. Only one byte
    // of data follows, which lands in condition 48; the records that the data does not reach still
    // exist.
    MisFile mission = parseMis(bytesOf(file + littleEndian(70, 2) + littleEndian(9999, 2) + "x"));
    EXPECT_EQ(mission.events.size(), 64u);
    EXPECT_EQ(mission.events[1][0], 5);
    EXPECT_EQ(mission.conditions.size(), 2u);
    EXPECT_EQ(mission.extEvents.size(), 70u);
    EXPECT_EQ(mission.extConditions.size(), 256u);
    EXPECT_EQ(mission.extConditions[48][0], 'x');
    EXPECT_EQ(mission.tileAtr, "TILEATR2");
    // Three bytes cannot hold the two counts, so they are no extension, and no error either.
    EXPECT_FALSE(parseMis(bytesOf(file + "123")).hasExtension);
}

TEST(Templates, NumberFramesAndFindRecords) {
    // The file has a fixed size, and all that is not set below must be zero so that it adds
    // nothing to the counts.
    std::string file(133140, '\0');
    // Overwrites in place, so the length stays as the parser demands.
    const auto set = [&](std::size_t place, const std::string& value) {
        file.replace(place, value.size(), value);
    };
    set(45184, littleEndian(2, 4)); // unit arts of 3 x 2 pictures
    // Two tables of four-byte numbers hold the two factors of each art: 3 x 2 = 6 pictures.
    for (int art = 0; art < 2; art++) {
        set(44464 + 4 * art, littleEndian(3, 4));
        set(44824 + 4 * art, littleEndian(2, 4));
    }
    set(45711, littleEndian(1, 4)); // one building art: 2 x 4 + 1
    set(45715, littleEndian(4, 4));
    set(45188, "\3"); // units: two of type 5, for all and for house 1, and one of type 6
    set(46195, "\1");
    set(0, "\xFF\5");
    set(256, "\2\5");
    set(512, std::string("\0\6", 2));
    set(133038, "\7");
    const Templates templates = parseTemplates(bytesOf(file));
    // The frames are numbered on from one kind to the next. The second unit art starts at 212, its
    // 6 pictures end before 218, and the 9 pictures of the building art lead to the unit icons at
    // 227.
    EXPECT_EQ(templates.unitArtFrames[1], 212);
    EXPECT_EQ(templates.buildingArtFrames[0], 218);
    EXPECT_EQ(templates.unitIconFrame, 227);
    EXPECT_EQ(templates.buildingIconFrame, 240);
    EXPECT_EQ(templates.buildUpArtFrames[0], 242);
    EXPECT_EQ(templates.animationArtFrames[0], 249);
    // Indexed by type and then by house. Record 0 serves every house, but house 1 has a record of
    // its own, which wins there.
    EXPECT_EQ(templates.lookup[5][0], 0);
    EXPECT_EQ(templates.lookup[5][1], 1);
    EXPECT_EQ(templates.lookup[6][3], 2);
    // No record has type 7.
    EXPECT_EQ(templates.lookup[7][0], -1);
}

// A small film whose frames each have one colour of their own, with sound, so that both kinds of
// data are present to be damaged.
std::string film() {
    sampledata::Film film{.width = 16, .height = 8, .frames = 3, .palette = {}, .draw = {}, .sound = {}};
    film.draw = [](int frame, std::span<std::uint8_t> pixels) { std::ranges::fill(pixels, frame + 1); };
    film.sound.assign(9000, 500);
    return textOf(sampledata::vqaFile(film));
}

// The header gives 8 x 8 pixels of 24 bits. Plain pixels (type 2) need 192 of the 200 bytes. In
// run-length form (type 10) a 7 opens a packet of 8 plain pixels, 1 + 24 bytes, and 8 such packets
// use exactly 200.
std::string tga(int type) {
    std::string header(18, '\0');
    header[2] = static_cast<char>(type);
    header[12] = header[14] = 8;
    header[16] = 24;
    return header + std::string(200, '\7');
}

// Damaged files end in an error or in records, never in a fault: the sanitisers watch.
TEST(Readers, SurviveDamage) {
    using Bytes = std::span<const std::uint8_t>;
    // Clips are asked for by name after parsing, so each has to be fetched for its data to be
    // covered.
    const auto archived = [](Bytes bytes) {
        const SoundArchive archive = SoundArchive::parse({bytes.begin(), bytes.end()});
        for (const auto& [name, entry] : archive.entries) archive.clip(name);
    };
    // Plays until the decoder refuses, which also covers a film that cannot be opened.
    const auto played = [](Bytes bytes) {
        VqaDecoder decoder;
        for (bool going = decoder.openMemory(bytes); going;) going = decoder.nextFrame();
    };
    const std::vector<std::int16_t> sound(300, 1000);
    const std::vector<std::uint8_t> wav = sampledata::wavFile(sound, 22050);
    const std::vector<std::pair<std::string, std::vector<std::uint8_t>>> sounds{{"A", wav}, {"B", wav}};
    const std::string rules(133140, '\3'), map = test::mapBytes(), mission = test::misBytes("A", "B");
    // A string as these files store it: two bytes of length, then the characters.
    const auto text = [](const std::string& value) { return littleEndian(value.size(), 2) + value; };
    const std::string page =
        littleEndian(4, 4) + text("BUTTON a") + text("1,2") + text("3,4") + text("END_BUTTON");
    // Each whole input stands beside the call that reads it; a new reader is covered by adding a
    // pair here.
    const std::vector<std::pair<std::string, std::function<void(Bytes)>>> readers{
        {test::r16Bytes(test::tinyFrames(0, 20)), [](Bytes bytes) { parseR16(bytes); }},
        {groupedSprites(20), [](Bytes bytes) { parseR16(bytes, R16Layout::Grouped); }},
        {test::uibBytes({{"A", "text"}, {"B", "more"}}), [](Bytes bytes) { parseUib(bytes); }},
        {std::string(1032, '\1') + littleEndian(3, 4) + littleEndian(2, 4) + "abcdef",
         [](Bytes bytes) { parseFont(bytes, {}); }},
        {std::string(64, '\1'), [](Bytes bytes) { parseFontPalette(bytes); }},
        {map, [](Bytes bytes) { parseMap(bytes); }},
        {mission + std::string(200, '\1'), [](Bytes bytes) { parseMis(bytes); }},
        {rules, [](Bytes bytes) { parseTemplates(bytes); }},
        {std::string(4000, '\1'), [](Bytes bytes) { parseTileData(bytes); }},
        {std::string(2702, '\1'), [](Bytes bytes) { parseArmour(bytes); }},
        {std::string(384, '\1'), [](Bytes bytes) { parseSpeed(bytes); }},
        {std::string(6400, '\1'), [](Bytes bytes) { parseTileAtr(bytes); }},
        {std::string(500, '\1'), [](Bytes bytes) { parseTechPos(bytes); }},
        {textOf(sampledata::audFile(sound, 22050)), [](Bytes bytes) { parseAud(bytes); }},
        {textOf(wav), [](Bytes bytes) { parseWav(bytes); }},
        {textOf(sampledata::soundArchive(sounds)), archived},
        {tga(2), [](Bytes bytes) { parseTga(bytes); }},
        {tga(10), [](Bytes bytes) { parseTga(bytes); }},
        {page, [](Bytes bytes) { parseUil(bytes); }},
        {littleEndian(1, 4) + text("A") + text("B") + "12345678", [](Bytes bytes) { parseMenus(bytes); }},
        {film(), played},
    };
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::minstd_rand random(1);
    for (const auto& [whole, read] : readers) {
        // The undamaged input must be accepted first; otherwise all rounds below might end at the
        // same early refusal and test nothing.
        EXPECT_EQ(errorOf([&] { read(bytesOf(whole)); }), "");
        for (int round = 0; round < 300; round++) {
            std::string damaged = whole;
            // The front holds the sizes: half of the damage goes there.
            const std::size_t front = std::min<std::size_t>(whole.size(), 100);
            // A write can put back the value that was there or hit the same byte twice, so a round
            // may leave the file as it was.
            for (int flips = 0; flips < 3; flips++)
                damaged[random() % (flips % 2 ? front : whole.size())] = static_cast<char>(random());
            // Every second round also shortens the file, at times down to nothing.
            if (round % 2) damaged.resize(random() % damaged.size());
            damaged.shrink_to_fit(); // so that a read beyond the end is seen
            // The message is not compared, as success and failure are both right here.
            errorOf([&] { read(bytesOf(damaged)); });
        }
    }
}

} // namespace
} // namespace vyr::formats
