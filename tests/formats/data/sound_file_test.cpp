/*
 * Builds AUD, WAV and sound archive files byte by byte from strings and compares what the parsers
 * return, or the exact text of their errors. The builders nest: chunks go into a WAV, and whole
 * WAVs go into an archive behind its table of names. The second size in an AUD chunk and the RIFF
 * size are left at zero, and the expected results hold all the same.
 */
#include "formats/data/sound_file.h"

#include "support/bytes.h"
#include "support/tiny_game.h"

#include <gmock/gmock.h>

namespace vyr::formats {
namespace {

using test::bytesOf;
using test::errorOf;
using test::littleEndian;
using testing::ElementsAre;

// The length counts decoded bytes, two to a sample: 16 stands for the eight samples packed into
// four bytes.
std::string audHeader(int length, int flags = 2) {
    return littleEndian(22050, 2) + littleEndian(0, 4) + littleEndian(length, 4) + littleEndian(flags, 1) +
           littleEndian(99, 1);
}

std::string audChunk(const std::string& body) {
    return littleEndian(body.size(), 2) + littleEndian(0, 2) + littleEndian(0xDEAF, 4) + body;
}

std::string chunk(const std::string& name, const std::string& body) {
    // The size leaves out the padding byte: a body of three bytes is written as size 3 and four
    // bytes, so a reader has to step over the fourth to find the next chunk.
    return name + littleEndian(body.size(), 4) + body + std::string(body.size() % 2, '\0');
}

std::string format(int channels, int rate, int bits, int tag = 1) {
    return chunk("fmt ", littleEndian(tag, 2) + littleEndian(channels, 2) + littleEndian(rate, 4) +
                             littleEndian(0, 6) + littleEndian(bits, 2));
}

std::string wav(const std::string& chunks) {
    return "RIFF" + littleEndian(0, 4) + "WAVE" + chunks;
}

TEST(Aud, DecodesAcrossChunks) {
    const std::vector<std::int16_t> samples{11, 17, -8, 48, 56, 49, 110, 167};
    // A byte gives two samples, low half first. In 0x17 the 7 meets step 7 and adds 7 + 3 + 1 =
    // 11; the 1 then meets step 16 and adds 2 + 4, which makes 17.
    const AudClip whole = parseAud(bytesOf(audHeader(16) + audChunk("\x17\x7F\x80\x34")));
    EXPECT_EQ(whole.samples, samples);
    EXPECT_EQ(whole.rate, 22050u);
    EXPECT_EQ(whole.channels, 1u);
    // Predictor and step carry over from one chunk to the next, or the third sample would differ.
    // A length of 99 is more than the data holds, and decoding ends with the data.
    EXPECT_EQ(parseAud(bytesOf(audHeader(99) + audChunk("\x17\x7F") + audChunk("\x80\x34"))).samples,
              samples);
    EXPECT_THAT(parseAud(bytesOf(audHeader(7) + audChunk("\x17\x7F"))).samples, ElementsAre(11, 17, -8));
    const std::string file = audHeader(99) + audChunk("\x17\x7F");
    // The chunk still claims two bytes but only the first is there, and its two samples are kept.
    EXPECT_THAT(parseAud(bytesOf(file.substr(0, file.size() - 1))).samples, ElementsAre(11, 17));
    EXPECT_LT(parseAud(bytesOf(audHeader(-1))).samples.capacity(), 100u) << "whatever the header claims";
    EXPECT_EQ(errorOf([] { parseAud(bytesOf(audHeader(8, 3))); }), "AUD: unsupported encoding (comp 99)");
    EXPECT_EQ(errorOf([] { parseAud(bytesOf(audHeader(8) + "12345678")); }), "AUD: bad chunk magic");
}

TEST(Wav, ReadsBothDepths) {
    // Eight-bit samples are unsigned around 128, so 0x81 becomes (129 - 128) * 256 = 256. The
    // second data chunk is appended to the first, past the padding and the unknown chunk.
    EXPECT_THAT(parseWav(bytesOf(wav(format(1, 8000, 8) + chunk("data", std::string("\0\x80\xFF", 3)) +
                                     chunk("note", "abc") + chunk("data", "\x81"))))
                    .samples,
                ElementsAre(-32768, 0, 32512, 256));
    const AudClip stereo =
        parseWav(bytesOf(wav(format(2, 8000, 16) + chunk("data", std::string("\1\0\xFE\xFF\7", 5)))));
    EXPECT_THAT(stereo.samples, ElementsAre(1, -2));
    EXPECT_EQ(stereo.channels, 2u);
}

TEST(Wav, SaysWhatIsWrong) {
    const std::pair<std::string, std::string> cases[]{
        {"RIF", "unexpected end of data"},
        {"RIFX", "WAV: not RIFF"},
        {"RIFF1234WAVX", "WAV: not WAVE"},
        {wav(""), "WAV: no fmt chunk"},
        {wav(format(1, 0, 8)), "WAV: no fmt chunk"},
        {wav(format(1, 8000, 8, 2)), "WAV: not PCM"},
        {wav(format(3, 8000, 8)), "WAV: unsupported channel count"},
        {wav(chunk("data", "a") + format(1, 8000, 8)), "WAV: unsupported bit depth"}};
    for (const auto& [file, error] : cases) EXPECT_EQ(errorOf([&] { parseWav(bytesOf(file)); }), error);
}

TEST(SoundArchive, FindsSoundsInAnyCase) {
    const std::string first = wav(format(1, 8000, 8) + chunk("data", "\x81")), second = wav("");
    // Four bytes for this number itself, nine an entry for terminator, offset and size, and five
    // letters of names: 36.
    const std::uint64_t start = 4 + 3 * 9 + 5;
    // Offsets count from the start of the file. The third entry points at the first four bytes of
    // the header, which are in range but no WAV.
    const std::string file = littleEndian(start, 4) + std::string("Ab\0", 3) + littleEndian(start, 4) +
                             littleEndian(first.size(), 4) + std::string("aB\0", 3) +
                             littleEndian(start + first.size(), 4) + littleEndian(second.size(), 4) +
                             std::string("c\0", 2) + littleEndian(0, 4) + littleEndian(4, 4) + first + second;
    const auto archive = [](const std::string& text) {
        return SoundArchive::parse({text.begin(), text.end()});
    };
    const SoundArchive sounds = archive(file);
    EXPECT_EQ(sounds.entries.size(), 2u);
    EXPECT_TRUE(sounds.contains("AB"));
    EXPECT_THAT(sounds.clip("AB").samples, ElementsAre(256)) << "the first of equal names";
    EXPECT_EQ(errorOf([&] { sounds.clip("C"); }), "WAV: not RIFF");
    EXPECT_EQ(errorOf([&] { sounds.clip("None"); }), "SOUND.RS: no entry None");
    EXPECT_EQ(errorOf([&] { archive(file.substr(0, 30)); }), "SOUND.RS: bad header size");
    // The table is whole, but the first sound would run from 36 to 82.
    EXPECT_EQ(errorOf([&] { archive(file.substr(0, 60)); }), "SOUND.RS: entry out of range");
    EXPECT_TRUE(archive(littleEndian(4, 4) + "rest").entries.empty());
}

} // namespace
} // namespace vyr::formats
