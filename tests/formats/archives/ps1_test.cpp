/*
 * Makes small disc images and reads them back through the disc, film and speech classes, and feeds
 * the sound and picture decoders directly with hand-made bytes. A film or a speech bank needs a
 * disc that opens first, so the disc tests come before them. Expected samples and colours are
 * worked out from the bit patterns, which makes the decoders' arithmetic visible here.
 */
#include "formats/archives/ps1_movie.h"
#include "formats/archives/ps1_speech.h"

#include "support/bytes.h"
#include "support/ps1_maker.h"
#include "support/temp_dir.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace vyr::formats::ps1 {
namespace {

using test::padded, test::ps1DiscOf, test::writeText;
using testing::Each, testing::ElementsAre;

class Ps1 : public testing::Test {
protected:
    std::string write(const std::string& image) {
        writeText(dir / "disc.bin", image);
        return (dir / "disc.bin").string();
    }
    test::TempDir dir;
};

// --- The disc ----------------------------------------------------------------------------------------------

TEST_F(Ps1, DiscHoldsPackedFiles) {
    const std::string longFile(3000, 'x');
    write(ps1DiscOf({{"a.dat", "data"}, {"sixteen-letters.", longFile}},
                    {{"FILM.STR", {std::string(2352, 'f')}}}));
    // The first FILE line lacks its closing quote and is passed over, so the second one names the
    // image. That name is looked up in the folder of the cue file, and the ending .CUE counts in
    // capitals too.
    writeText(dir / "disc.CUE", "FILE \"unclosed\n  FILE \"disc.bin\" BINARY\n");
    Disc disc;
    ASSERT_TRUE(disc.open((dir / "disc.CUE").string())) << disc.error;
    EXPECT_EQ(test::textOf(disc.readMixFile("A.DAT")), "data");
    // The name has exactly sixteen characters, and the 3000 bytes need more than one sector of
    // 2048, so both a full-length name and reading on into the next sector are covered.
    EXPECT_EQ(test::textOf(disc.readMixFile("sixteen-letters.")), longFile);
    // Films are not among the packed files; they are found through xaEntry, whose sector counts
    // from xaStart.
    EXPECT_TRUE(disc.readMixFile("film.str").empty());
    Disc::DirEntry entry;
    EXPECT_TRUE(disc.find("data.mix", entry));
    EXPECT_EQ(entry.lba, disc.mixStart);
    ASSERT_TRUE(disc.xaEntry("film.str"));
    std::array<std::uint8_t, kRawSector> sector;
    EXPECT_TRUE(disc.readRaw(disc.xaStart + disc.xaEntry("film.str")->sector, sector));
    EXPECT_THAT(sector, Each('f'));
    // Sectors count from 0, so the number equal to sectorCount is the first one past the end.
    EXPECT_FALSE(disc.readRaw(disc.sectorCount, sector));
}

TEST_F(Ps1, DiscSaysWhatIsWrong) {
    Disc disc;
    writeText(dir / "empty.cue", "file \"disc.bin\n");
    EXPECT_FALSE(disc.open((dir / "empty.cue").string()));
    EXPECT_EQ(disc.error, "no FILE line in " + (dir / "empty.cue").string());
    // Twenty raw sectors of 2352 bytes make 47040. One byte less is refused outright, while the
    // exact size gets as far as the check of the format.
    const std::string path = write(std::string(47039, 'x'));
    EXPECT_FALSE(disc.open(path));
    EXPECT_EQ(disc.error, "cannot open " + path);
    EXPECT_FALSE(disc.open(write(std::string(47040, 'x'))));
    EXPECT_EQ(disc.error, "not a MODE2/2352 ISO9660 image");

    const std::string whole = ps1DiscOf({{"a.dat", std::string(50000, 'x')}});
    // The directory lies in the half that is left, so opening works; the file itself runs past the
    // end and is given back empty rather than cut short.
    EXPECT_TRUE(disc.open(write(whole.substr(0, whole.size() / 2))));
    EXPECT_TRUE(disc.readMixFile("a.dat").empty()) << "half a file is none";
}

// --- Sound -------------------------------------------------------------------------------------------------

TEST(Ps1Audio, DecodesBlocksOfTheSoundChip) {
    // A block is 16 bytes and gives 28 samples, the low half of a byte first. The low half of the
    // parameter is the shift and the high half the filter.
    const auto block = [](char parameter, char flags, char samples) {
        return std::string{parameter, flags} + std::string(14, samples);
    };
    const auto decoded = [](const std::string& bytes) { return decodeSpuAdpcm(test::bytesOf(bytes)); };
    // With a shift of 12, the halves of 0x1f give 0xF000 >> 12 = -1 and then 0x1000 >> 12 = 1. The
    // flag 1 ends the sound after its own block, so two blocks count, 56 samples, and the third is
    // not read.
    const auto plain = decoded(block(0x0c, 0, 0x1f) + block(0x0c, 1, 0) + block(0, 0, 0x11));
    ASSERT_EQ(plain.size(), 56u) << "a block ends the sound";
    EXPECT_EQ(plain[0], -1);
    EXPECT_EQ(plain[1], 1);
    // A shift of 15 is treated as 9, so the sample is 4096 >> 9 = 8.
    EXPECT_EQ(decoded(block(0x0f, 0, 0x11))[0], 0x1000 >> 9) << "a shift too large";
    EXPECT_EQ(decoded(block(0x5c, 0, 0x11))[1], 1) << "a filter that does not exist";
    // 60/64 of the last sample stays.
    const auto filtered = decoded(block(0x00, 0, 0x11) + block(0x10, 0, 0));
    EXPECT_EQ(filtered[28], 0x1000 * 60 / 64);
    // Each sample adds 0x7000 to 60/64 of the one before. The second would already be 28672 +
    // 26880 = 55552, so the output has to stop at the largest 16-bit value instead of wrapping
    // round.
    EXPECT_EQ(decoded(block(0x10, 0, 0x77))[27], 32767);
}

TEST(Ps1Audio, DecodesSectorsOfFilms) {
    std::string group(128, '\0');
    // A group has 16 bytes of parameters and then 28 words, one sample of each of its eight units
    // per word. The first byte of a word holds unit 0 in its low half and unit 1 in its high half,
    // so these get 1 and 2. A sector gives 18 * 8 * 28 = 4032 samples.
    for (std::size_t i = 16; i < 128; i += 4) group[i] = 0x21; // units 0 and 1
    std::string sector;
    for (int i = 0; i < 18; i++) sector += group;
    const auto data = test::bytesOf(sector).first<kXaSectorSize>();
    std::array<Predictor, 2> channels;
    std::vector<std::int16_t> out;
    decodeXaSector(data, true, channels, out);
    ASSERT_EQ(out.size(), 4032u);
    EXPECT_THAT(std::span(out).first(2), ElementsAre(0x1000, 0x2000));
    // In stereo, units 0 and 1 are the left and right side and alternate in the output, so the
    // last sample of unit 0 is at 27 * 2 = 54. In mono the units follow one another, and unit 1
    // begins at 28.
    EXPECT_EQ(out[54], 0x1000);
    EXPECT_EQ(out[56], 0) << "the next units are silent";
    out.clear();
    decodeXaSector(data, false, channels, out);
    EXPECT_EQ(out[27], 0x1000);
    EXPECT_EQ(out[28], 0x2000);
}

// --- Films -------------------------------------------------------------------------------------------------

class Ps1Film : public Ps1 {
protected:
    // Both steps must succeed, and a second call in the same test replaces the image and opens
    // disc and film anew.
    bool open(const std::vector<std::string>& sectors) {
        const std::vector<test::Film> films{{"F.STR", sectors}};
        return disc.open(write(ps1DiscOf({}, films))) && film.open(disc, *disc.xaEntry("f.str"));
    }
    Disc disc;
    StrDecoder film;
};

TEST_F(Ps1Film, PlaysPicturesAndSound) {
    // Pictures are coded in squares of 16 pixels, so 40 x 20 is rounded up to 3 x 2 = 6 of them.
    // The level 0 is middle grey, 0x80; the level 100 adds 100 / 4 = 25, which makes 0x99.
    const auto grey = test::pictureSectors(1, 40, 20, test::plainPicture(6, 0));
    const auto bright = test::pictureSectors(2, 40, 20, test::plainPicture(6, 100));
    const auto unknown = test::pictureSectors(3, 40, 20, test::plainPicture(6, 0, 3));
    const std::string sound = test::soundSector(1, true, ""), other = test::soundSector(2, true, "");
    // A sound sector of channel 1 stands before each of the first two pictures, so each frame
    // brings 4032 samples. The sector of channel 2 lies between them and would double the second
    // amount if it were heard.
    ASSERT_TRUE(open({sound, grey[0], other, sound, bright[0], unknown[0]}));
    EXPECT_EQ(film.width, 40);
    EXPECT_EQ(film.height, 20);
    EXPECT_EQ(film.audioRate, 37800);
    EXPECT_TRUE(film.stereo);
    EXPECT_TRUE(film.nextFrame());
    EXPECT_THAT(film.pixels, Each(0xFF808080));
    EXPECT_EQ(film.takeAudio().size(), 4032u);
    EXPECT_TRUE(film.nextFrame());
    EXPECT_THAT(film.pixels, Each(0xFF999999));
    EXPECT_EQ(film.takeAudio().size(), 4032u) << "the other channel is not heard";
    EXPECT_TRUE(film.nextFrame());
    EXPECT_THAT(film.pixels, Each(0xFF999999)) << "an unknown picture changes nothing";
    EXPECT_FALSE(film.nextFrame());
}

TEST_F(Ps1Film, GathersPicturesFromTheirParts) {
    const auto first = test::pictureSectors(6, 16, 16, padded(test::plainPicture(1, 0), 5000));
    const auto second = test::pictureSectors(7, 16, 16, padded(test::plainPicture(1, 100), 5000));
    ASSERT_EQ(first.size(), 3u);
    // The first picture lacks its third part and is given up when parts of the second arrive.
    // Those come out of order and one comes twice: counting sectors alone would call the picture
    // whole after 2, 0, 0, before part 1 is there.
    ASSERT_TRUE(open({first[0], first[1], second[2], second[0], second[0], second[1]}));
    EXPECT_TRUE(film.nextFrame());
    EXPECT_THAT(film.pixels, Each(0xFF999999));
    EXPECT_FALSE(film.nextFrame());
    EXPECT_FALSE(open({test::soundSector(1, false, "")})) << "no picture";
    EXPECT_FALSE(open({test::pictureSectors(1, 1025, 16, "x")[0]}));
}

TEST(Ps1Picture, DamageEndsThePicture) {
    std::vector<std::uint32_t> pixels(256, 7);
    const auto draw = [&](const std::string& picture) {
        return decodeMdecFrame(test::bytesOf(picture), 16, 16, pixels);
    };
    // After the start value at place 0, the escape code 1 is followed by a run of 63 and a level
    // of 5. That leads to place 64, while a block ends at 63. The zeros added behind it make sure
    // that the run is the cause and not a lack of data.
    test::PictureBits escape; // a run past the block's end
    escape.put(0, 10);
    escape.put(1, 6);
    escape.put(63, 6);
    escape.put(5, 10);
    EXPECT_FALSE(draw(escape.picture(1) + std::string(100, '\0')));
    const std::string whole = test::plainPicture(1, 0x200);
    // A picture cut at any length must fail and, as the check after the loop shows, leave the
    // pixels as they were.
    for (std::size_t length = 0; length < whole.size(); length++)
        EXPECT_FALSE(draw(whole.substr(0, length))) << length;
    EXPECT_THAT(pixels, Each(7u));
    // As a signed number of ten bits 0x200 is -512, and 128 - 512 / 4 is 0, so the picture is
    // black.
    EXPECT_TRUE(draw(whole));
    EXPECT_THAT(pixels, Each(0xFF000000)) << "the darkest there is";
    std::uint32_t random = 1;
    std::string noise = test::plainPicture(1, 0);
    noise.resize(2000);
    for (int i = 0; i < 300; i++) {
        // The first eight bytes stay sound so that the decoder gets as far as the noise. The
        // outcome doesn't matter here; the decoder just has to come to an end and keep within its
        // buffers.
        for (std::size_t at = 8; at < noise.size(); at++) {
            random = random * 1664525 + 1013904223;
            noise[at] = static_cast<char>(random >> 24);
        }
        draw(noise);
    }
}

// --- Speech ------------------------------------------------------------------------------------------------

TEST(Ps1Speech, KnowsWhereTheLinesAre) {
    // Case and an ending .AUD make no difference, while another ending or a second one makes the
    // name unknown. The bank follows from the start of the name, except that VI_HATTK is found in
    // the common bank mvel.
    const std::vector<std::pair<const char*, SpeechSlot>> lines{
        {"vi_guard", {"svel", 107}},     {"MI_MFAIL.AUD", {"smor", 116}}, {"II_NROOM", {"silv", 149}},
        {"VI_CAPT", {"svel", 122}},      {"VI_BDRDY", {"svel", 136}},     {"VI_HATTK", {"mvel", 0}},
        {"mi_enemy.aud", {"smor", 151}}, {"V_ISEL1", {"svel", 55}},       {"M_ECONF3", {"smor", 78}},
        {"I_SSEL2", {"silv", 68}},       {"V_FCONF4", {"svel", 86}},      {"G_SCONF2", {"svel", 90}}};
    for (const auto& [name, place] : lines) EXPECT_EQ(speechSlotFor(name), place) << name;
    for (const char* name : {"VI_1MIN.WAV", "VI_1MIN.AUD.BAK", "VI_1MIM", "VI_", "", "_", "V_SSEL1",
                             "M_FSEL1", "G_SSEL3", "V_ISEL0", "XI_GUARD", "GI_GUARD"})
        EXPECT_FALSE(speechSlotFor(name)) << name;
}

TEST_F(Ps1, SpeechBanksGiveClips) {
    const auto sound = [](char sample) { // 28 samples, then as many of silence
        return std::string{'\0', '\0'} + std::string(14, sample) + std::string{'\0', '\1'} +
               std::string(14, '\0');
    };
    const auto table = [](const std::vector<std::pair<int, int>>& slots) {
        // The count promises five slots more than follow, so the reader has to go by the size of
        // the table; slotCount must then give 5 and not 10.
        std::string bytes = test::little(slots.size() + 5, 4); // more than there are
        for (const auto& [offset, size] : slots)
            bytes += test::little(static_cast<std::uint64_t>(offset), 4) +
                     test::little(static_cast<std::uint64_t>(size), 4);
        return bytes;
    };
    SpeechBanks banks;
    const std::string other = write(ps1DiscOf({{"svel.dat", "x"}}));
    EXPECT_FALSE(banks.open(other));
    EXPECT_EQ(banks.error, "no PS1 Torvana sound banks (DATA.MIX svel.dat) on " + other);
    ASSERT_TRUE(
        banks.open(write(ps1DiscOf({{"svel.dat", table({{0, 32}, {32, 32}, {64, 32}, {-32, 64}, {0, 0}})},
                                    {"svel00.snd", sound(0x11)},
                                    {"svel01.snd", sound(0x22)},
                                    {"mvel.dat", table({{0, 32}})},
                                    {"mvel00.snd", sound(0x33)}}))))
        << banks.error;
    EXPECT_EQ(banks.slotCount("svel"), 5u);
    const auto clip = banks.slotClip("svel", 1);
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->rate, 6998u);
    EXPECT_EQ(clip->samples, std::vector<std::int16_t>(28, 0x2000)) << "without the silence";
    for (const std::size_t slot : {2, 3, 4}) EXPECT_FALSE(banks.slotClip("svel", slot)) << slot;
    // Numbers past a bank's own slots carry on in mvel: 5 - 5 = 0 is its first slot. VI_GUARD asks
    // for slot 107, which lies beyond both tables, so it has no clip.
    EXPECT_EQ(banks.slotClip("svel", 5)->samples[0], 0x3000) << "the common bank goes on";
    EXPECT_EQ(banks.clip("VI_HATTK")->samples[0], 0x3000);
    EXPECT_FALSE(banks.clip("VI_GUARD"));
}

} // namespace
} // namespace vyr::formats::ps1
