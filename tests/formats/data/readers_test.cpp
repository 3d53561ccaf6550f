// Every reader on files that are whole, cut or damaged: equal records, or one clear error.
#include "formats/data/bytes.h"
#include "formats/data/files.h"
#include "formats/data/fonts.h"
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/string_table.h"
#include "formats/data/templates.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

#include <functional>
#include <random>

namespace vyr::formats {
namespace {

using test::littleEndian;

std::span<const std::uint8_t> bytesOf(const std::string& text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

std::string errorOf(const std::function<void()>& read) {
    try {
        read();
        return "";
    } catch (const std::runtime_error& error) {
        return error.what();
    }
}

TEST(Files, AreFoundWithoutRegardToCase) {
    const test::TempDir dir;
    const std::string root = dir.path().string();
    for (const char* name : {"data.r16", "Data.R16", "Bin/Sub/a.BIN", "Äpfel"})
        test::writeText(dir / name, "x");
    EXPECT_EQ(findFileNoCase(root, "data.r16"), root + "/data.r16");
    EXPECT_EQ(findFileNoCase(root, "DATA.R16"), root + "/Data.R16") << "the smallest of several";
    EXPECT_EQ(findFileNoCase(root, "BIN/sub/A.bin"), root + "/Bin/Sub/a.BIN");
    EXPECT_EQ(findFileNoCase(root, "äpfel"), "");
    EXPECT_EQ(findFileNoCase(root, ""), "");
    EXPECT_EQ(findFileNoCase("", "data.r16"), "");
    EXPECT_EQ(findFileNoCase(root + "/none", "a"), "");
    EXPECT_EQ(dataSubdir(root, "BIN"), root + "/Bin");
    EXPECT_EQ(dataSubdir(root, "DATA.R16"), root + "/DATA.R16") << "a file is no folder";

    EXPECT_EQ(readFile(root + "/data.r16").size(), 1u);
    EXPECT_EQ(errorOf([&] { readFile(root + "/none"); }), "cannot open " + root + "/none");
    EXPECT_EQ(errorOf([&] { readFile(root); }), "cannot read " + root);
}

TEST(Readers, SayWhatIsWrong) {
    const auto bytes = [](std::size_t size) { return std::string(size, '\0'); };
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
             {"R16: invalid frame at 0", [&] { parseR16(bytesOf("\1" + bytes(40))); }},
         })
        EXPECT_EQ(errorOf(read), expected);
}

TEST(Readers, GiveBackWhatWasWritten) {
    const R16File sprites =
        parseR16(bytesOf(test::r16Bytes({test::tinyFrame(7), R16Frame(), test::tinyFrame(9)})));
    ASSERT_EQ(sprites.frames.size(), 3u);
    EXPECT_EQ(sprites.frames[2].pixels, test::tinyFrame(9).pixels);
    EXPECT_EQ(sprites.frames[2].y, 9);
    EXPECT_EQ(sprites.frames[2].headerByte27, 30);
    EXPECT_EQ(sprites.frames[1].type, 0);

    const StringTable texts =
        parseUib(bytesOf(test::uibBytes({{"TextA", std::string("ab\0cd", 5)}, {"TEXTA", "2"}})));
    EXPECT_EQ(*texts.findNoCase("texta"), "ab");
    EXPECT_EQ(texts.index.at("TEXTA"), 1u);

    std::string file = test::misBytes("BLOXBASE", "TILEATR2");
    file[67368] = 65;
    file[67369] = 2;
    file[61016 + 72] = 5;
    MisFile mission = parseMis(bytesOf(file + littleEndian(70, 2) + littleEndian(9999, 2) + "x"));
    EXPECT_EQ(mission.events.size(), 64u);
    EXPECT_EQ(mission.events[1][0], 5);
    EXPECT_EQ(mission.conditions.size(), 2u);
    EXPECT_EQ(mission.extEvents.size(), 70u);
    EXPECT_EQ(mission.extConditions.size(), 256u);
    EXPECT_EQ(mission.extConditions[48][0], 'x');
    EXPECT_EQ(mission.tileAtr, "TILEATR2");
    EXPECT_FALSE(parseMis(bytesOf(file + "123")).hasExtension);
}

TEST(Templates, NumberFramesAndFindRecords) {
    std::string file(133140, '\0');
    const auto set = [&](std::size_t place, const std::string& value) {
        file.replace(place, value.size(), value);
    };
    set(45184, littleEndian(2, 4)); // unit arts of 3 x 2 pictures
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
    EXPECT_EQ(templates.unitArtFrames[1], 212);
    EXPECT_EQ(templates.buildingArtFrames[0], 218);
    EXPECT_EQ(templates.unitIconFrame, 227);
    EXPECT_EQ(templates.buildingIconFrame, 240);
    EXPECT_EQ(templates.buildUpArtFrames[0], 242);
    EXPECT_EQ(templates.animationArtFrames[0], 249);
    EXPECT_EQ(templates.lookup[5][0], 0);
    EXPECT_EQ(templates.lookup[5][1], 1);
    EXPECT_EQ(templates.lookup[6][3], 2);
    EXPECT_EQ(templates.lookup[7][0], -1);
}

// Damaged files end in an error or in records, never in a fault: the sanitisers watch.
TEST(Readers, SurviveDamage) {
    const std::vector<std::pair<std::string, std::function<void(std::span<const std::uint8_t>)>>> readers{
        {test::r16Bytes(test::tinyFrames(0, 20)), [](auto bytes) { parseR16(bytes); }},
        {test::r16Bytes(test::tinyFrames(0, 20)), [](auto bytes) { parseR16(bytes, R16Layout::Grouped); }},
        {test::uibBytes({{"A", "text"}, {"B", "more"}}), [](auto bytes) { parseUib(bytes); }},
        {std::string(1032, '\1') + littleEndian(3, 4) + littleEndian(2, 4) + "abcdef",
         [](auto bytes) { parseFont(bytes, {}); }},
        {test::mapBytes(), [](auto bytes) { parseMap(bytes); }},
        {std::string(133140, '\3'), [](auto bytes) { parseTemplates(bytes); }},
    };
    std::minstd_rand random(1);
    for (const auto& [whole, read] : readers)
        for (int round = 0; round < 300; round++) {
            std::string damaged = whole;
            for (int flips = 0; flips < 3; flips++)
                damaged[random() % damaged.size()] = static_cast<char>(random());
            if (round % 2) damaged.resize(random() % damaged.size());
            errorOf([&] { read(bytesOf(damaged)); });
        }
}

} // namespace
} // namespace vyr::formats
