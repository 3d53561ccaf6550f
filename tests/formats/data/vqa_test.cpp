/*
 * Writes tiny VQA films into memory and steps a decoder through them, comparing pixels, sound and
 * error texts. film() puts a 42-byte VQHD header and the given chunks into a FORM; a test opens
 * the result and calls nextFrame, which returns false both at the end and on bad data, so that
 * only the error text tells the two apart. The Format80 unpacker is checked by itself first, and
 * the last test reads back a film made by the sample writer.
 */
#include "formats/data/vqa.h"

#include "sampledata/writers/vqa_writer.h"
#include "support/bytes.h"
#include "support/temp_dir.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

namespace vyr::formats {
namespace {

using test::bytesOf;
using test::littleEndian;
using testing::Each;
using testing::ElementsAre;

std::string chunk(const std::string& name, const std::string& body) {
    std::string size = littleEndian(body.size(), 4);
    // Chunk sizes are big-endian, whereas the numbers inside the VQHD header are little-endian.
    std::ranges::reverse(size);
    return name + size + body + std::string(body.size() % 2, '\0');
}

// Films of one row of blocks, four of one pixel if nothing else is said.
struct Header {
    int version = 2, flags = 0, frames = 0, width = 4, blockWidth = 1, blockHeight = 1, parts = 1,
        colours = 256, entries = 4;
    int rate = 0, channels = 0, bits = 0;
};

std::string film(const Header& header, const std::string& chunks) {
    std::string start;
    const auto add = [&](int value, int bytes) { start += littleEndian(value, bytes); };
    // The block height is written as the picture height too, which is what keeps a film to one row
    // of blocks.
    for (const int value : {header.version, header.flags, header.frames, header.width, header.blockHeight})
        add(value, 2);
    for (const int value : {header.blockWidth, header.blockHeight, 0, header.parts}) add(value, 1);
    add(header.colours, 2);
    add(header.entries, 2);
    add(0, 6);
    add(header.rate, 2);
    add(header.channels, 1);
    add(header.bits, 1);
    start += std::string(14, '\0');
    return chunk("FORM", "WVQA" + chunk("VQHD", start) + chunks);
}

std::string unpacked(const std::string& source, std::size_t expected, bool relative = false) {
    std::vector<std::uint8_t> output;
    // Failure is folded into the word "bad" so that one table can hold both outcomes; no case
    // unpacks to that text.
    return decompressFormat80(bytesOf(source), output, expected, relative) ? test::textOf(output) : "bad";
}

// 0x81 takes one literal byte, and 0x00 0x01 copies three bytes from one back, running over what
// it has just written, so "A" becomes "AAAA". 0x80 ends the data, and the "xx" behind it has no
// effect.
TEST(Format80, Unpacks) {
    const struct {
        // The literals are split after \x81 and \x83 because the letters A, a, b and c would be
        // read as further hex digits. Those with zero bytes need a length, or they would end at
        // the first zero.
        std::string source, result;
        // Turns the positions of long copies into distances back. After "abc", C0 01 00 copies
        // three bytes from index 1 and adds "bcb", or from one byte back and adds "ccc".
        bool relative = false;
        // A limit and no demand: "abc" passes with 12, while a fill of 65,535 bytes stops at 3.
        std::size_t expected = 12;
    } cases[]{{"", ""},
              {std::string("\x81"
                           "A\0\1\x80xx",
                           6),
               "AAAA"},
              {"\x83"
               "abc\x80",
               "abc"},
              {std::string("\x83"
                           "abc\xC0\1\0",
                           7),
               "abcbcb"},
              {std::string("\x83"
                           "abc\xC0\1\0",
                           7),
               "abcccc", true},
              {std::string("\x83"
                           "abc\xFF\4\0\0\0",
                           9),
               "abcabca"},
              {"\xFE\xFF\xFFz", "zzz", false, 3},
              {std::string("\x81"
                           "A\xFF\xFF\xFF\0\0",
                           7),
               "AAA", false, 3},
              // Copies from where nothing stands yet, and commands cut short.
              {std::string("\x81"
                           "A\0\0",
                           4),
               "bad"},
              {std::string("\x81"
                           "A\0\2",
                           4),
               "bad"},
              {std::string("\x81"
                           "A\xC0\1\0",
                           5),
               "bad"},
              {std::string("\x81"
                           "A\xC0\0\0",
                           5),
               "bad", true},
              {std::string("\x81"
                           "A\xC0\2\0",
                           5),
               "bad", true},
              {"\x83"
               "ab",
               "bad"},
              {"\1", "bad"},
              {"\xFE\1\1", "bad"},
              {"\xFF\1\1\1", "bad"}};
    for (const auto& [source, result, relative, expected] : cases)
        EXPECT_EQ(unpacked(source, expected, relative), result) << testing::PrintToString(source);
}

TEST(Vqa, SaysWhatIsWrong) {
    const Header good;
    Header odd = good, wide = good, huge = good;
    // Four pixels cannot be divided into blocks of three.
    odd.blockWidth = 3;
    wide.width = 4100;
    // One block fills this picture exactly, so the division is in order and only the codebook is
    // too big: 65,535 entries of 255 * 255 pixels.
    huge.width = huge.blockWidth = huge.blockHeight = 255;
    huge.entries = 0; // which means 65,535: gigabytes
    const auto frame = [](const std::string& body) { return chunk("VQFR", body); };
    const std::string cutPart = "CBF0" + std::string("\0\0\0\5", 4) + "ab";
    // Frames count from zero, so the second one is "frame 1". A chunk that runs past the end is an
    // error in VQFR or VQFL, but a sound chunk or an unknown one just ends the film.
    const std::pair<std::string, std::string> cases[]{
        {"FORM", "not a VQA movie"},
        {chunk("FORM", "WVQB"), "not a VQA movie"},
        {chunk("FORM", "WVQA" + chunk("VQHD", std::string(41, '\1'))), "VQA: missing VQHD"},
        {film(good, "").substr(0, 40), "VQA: missing VQHD"},
        {film(odd, ""), "VQA: bad dimensions"},
        {film(wide, ""), "VQA: bad dimensions"},
        {film(huge, ""), "VQA: bad dimensions"},
        {film(good, frame("") + frame(cutPart)), "VQA: bad frame 1"},
        {film(good, frame(chunk("VPTZ", "\x83"))), "VQA: bad frame 0"},
        {film(good, std::string("VQFR\xFF\xFF\xFF\xFF", 8)), "VQA: bad frame 0"},
        {film(good, chunk("VQFL", cutPart)), "VQA: bad VQFL"},
        {film(good, "SND0\xFF\xFF\xFF\xFF"), ""},
        {film(good, "NONE\xFF\xFF\xFF\xFF"), ""}};
    for (const auto& [file, error] : cases) {
        VqaDecoder decoder;
        // The good header counts zero frames, and yet the second frame is reached: zero sets no
        // limit.
        for (bool going = decoder.openMemory(bytesOf(file)); going;) going = decoder.nextFrame();
        EXPECT_EQ(decoder.error, error);
    }
    VqaDecoder decoder;
    EXPECT_FALSE(decoder.nextFrame());
    EXPECT_FALSE(decoder.open("/none/film.vqa"));
    EXPECT_EQ(decoder.error, "cannot open /none/film.vqa");
}

TEST(Vqa, ANewCodebookNeedsAllItsParts) {
    const std::string palette = chunk("CPL0", std::string("\0\0\0\x3F\0\0\0\x20\0", 9)); // six bits a channel
    // The low bytes of all four blocks come first, then the high ones. The first two blocks take
    // entries 0 and 1; a high byte of 0x0F fills the block with the colour in its low byte, here 1
    // and 2.
    const std::string table = chunk("VPT0", std::string("\0\1\1\2\0\0\x0F\x0F", 8)); // two blocks are plain
    const auto frame = [&](const std::string& part) { return chunk("VQFR", chunk("CBP0", part) + table); };
    Header header;
    header.parts = 2;
    header.frames = 3;
    VqaDecoder decoder;
    ASSERT_TRUE(decoder.openMemory(
        bytesOf(film(header, chunk("VQFL", palette) + frame("\1") + frame("\2") + frame("") + frame("")))));
    // film() has no frame rate to set, so this is what the decoder falls back on.
    EXPECT_EQ(decoder.fps, 15u);
    // Six bits widen to eight by repeating the top ones: 0x20 << 2 | 0x20 >> 4 = 0x82.
    constexpr std::uint32_t black = 0xFF000000, red = 0xFFFF0000, green = 0xFF008200;
    ASSERT_TRUE(decoder.nextFrame());
    // Only one of two parts has come, so the blocks that need the codebook are black.
    EXPECT_THAT(decoder.pixels, ElementsAre(black, black, red, green));
    ASSERT_TRUE(decoder.nextFrame());
    // The second part completes the entries 1 and 2, which already serve the frame that brought
    // it.
    EXPECT_THAT(decoder.pixels, ElementsAre(red, green, red, green));
    EXPECT_TRUE(decoder.nextFrame());
    EXPECT_FALSE(decoder.nextFrame()) << "the header counts three frames";
    EXPECT_EQ(decoder.error, "");
}

TEST(Vqa, HighColourPicturesAreDrawnByOpcodes) {
    constexpr std::uint32_t b = 0xFF0000FF, g = 0xFF00FF00, r = 0xFFFF0000, o = 0xFF000000;
    const std::string codebook =
        chunk("CBF0", littleEndian(0x1F, 2) + littleEndian(0x3E0, 2) + littleEndian(0x7C00, 2));
    // The top three bits choose the opcode. In 0x2102 the next five hold 1, so entry 2 is drawn (1
    // + 1) * 2 = 4 times. 0xA002 takes its count from a single byte, the 03 of 0x6003, so the
    // words after it start at an odd offset: 60 60 asks for entry 0x60, which does not exist, and
    // one byte is left over. A missing entry still uses up its place, as the last case shows.
    const std::pair<std::vector<int>, std::vector<std::uint32_t>> cases[]{
        {{0x0001, 0x2001}, {o, g, g, o}},                 // skip one, two of entry 1
        {{0x2102}, {r, r, r, r}},                         // four of entry 2
        {{0x4000, 0x0201}, {b, g, r, o}},                 // entry 0, then entries by single bytes
        {{0x6001, 0x6002, 0x8000, 0x6001}, {g, r, o, o}}, // one each, then the end
        {{0xA002, 0x6003, 0x6060}, {r, r, r, o}}, // three of entry 2; the rest is no whole opcode that draws
        {{0xC000, 0x6001}, {o, o, o, o}},
        {{0x6003, 0x6000}, {o, b, o, o}}}; // there is no entry 3
    for (const auto& [words, pixels] : cases) {
        std::string table;
        for (const int word : words) table += littleEndian(word, 2);
        Header header;
        // Without palette colours the codebook holds 16-bit pixels, five bits a channel.
        header.colours = 0;
        // A fresh decoder for each case, so that blocks no opcode draws are black and not left
        // from the case before.
        VqaDecoder decoder;
        ASSERT_TRUE(
            decoder.openMemory(bytesOf(film(header, chunk("VQFR", codebook + chunk("VPTR", table))))));
        ASSERT_TRUE(decoder.nextFrame());
        EXPECT_EQ(decoder.pixels, pixels) << std::hex << words[0];
    }
}

TEST(Vqa, SoundComesWithItsChannelsInTurn) {
    Header header;
    header.flags = 1;
    header.rate = 22050;
    header.channels = 5;
    header.bits = 8;
    // SND0 is raw and unsigned, so 0x81 and 0x7F give 256 and -256. SND2 holds four bits a sample,
    // one half of its bytes for each channel; the halves are equal here, so each value is heard
    // twice.
    const std::string sound =
        chunk("SND0", "\x81\x7F") + chunk("SND2", "\x17\x7F\x17\x7F") + chunk("VQFR", "");
    const auto heard = [&] {
        VqaDecoder decoder;
        EXPECT_TRUE(decoder.openMemory(bytesOf(film(header, sound))));
        EXPECT_TRUE(decoder.nextFrame());
        return decoder.takeAudio();
    };
    EXPECT_THAT(heard(), ElementsAre(256, -256, 11, 11, 17, 17, -8, -8, 48, 48));
    header.channels = 0;
    // A channel count of zero still gives two samples from SND0 and eight from SND2.
    EXPECT_EQ(heard().size(), 10u);
    header.flags = 0;
    // Without the flag the sound chunks are passed over, though rate and bits are still set.
    EXPECT_EQ(heard().size(), 0u);
}

TEST(Vqa, GivesBackWhatWasWritten) {
    sampledata::Film made{.width = 32, .height = 16, .frames = 5, .palette = {}, .draw = {}, .sound = {}};
    // The film draws with the first 64 colours only, each with a red of its own, so a wrong index
    // shows up as a wrong pixel.
    for (std::size_t i = 0; i < 64; i++) made.palette[i][0] = static_cast<std::uint8_t>(i);
    made.draw = [](int frame, std::span<std::uint8_t> pixels) {
        // The pattern moves on by one colour a frame, so a frame shown twice or left out would not
        // match.
        for (std::size_t i = 0; i < pixels.size(); i++)
            pixels[i] = static_cast<std::uint8_t>((i / 5 + static_cast<std::size_t>(frame)) % 64);
    };
    const test::TempDir dir;
    test::writeText(dir / "film.vqa", test::textOf(sampledata::vqaFile(made)));
    VqaDecoder decoder;
    ASSERT_TRUE(decoder.open((dir / "film.vqa").string()));
    std::vector<std::uint8_t> drawn(32 * 16);
    for (int frame = 0; frame < made.frames; frame++) {
        ASSERT_TRUE(decoder.nextFrame());
        made.draw(frame, drawn);
        for (std::size_t i = 0; i < drawn.size(); i++) {
            const std::uint32_t red = drawn[i] << 2 | drawn[i] >> 4;
            ASSERT_EQ(decoder.pixels[i], 0xFF000000 | red << 16);
        }
    }
    EXPECT_FALSE(decoder.nextFrame());
}

} // namespace
} // namespace vyr::formats
