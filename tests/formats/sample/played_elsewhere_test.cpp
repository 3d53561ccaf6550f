// A public player is the judge: it must see and hear in the sample game's films and music what our readers
// do.
#include "formats/data/sound_file.h"
#include "formats/data/vqa.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

namespace vyr::formats {
namespace {

const std::string kSample = CORVANE_SAMPLE_DIR;

// Value has to match the raw format asked for in output, as the bytes are taken over unchanged. A
// player that fails gives a short or empty result, not an error of its own.
template<class Value> std::vector<Value> playedElsewhere(const std::string& file, const std::string& output) {
    const std::string command = "ffmpeg -v quiet -i \"" + file + "\" " + output + " -";
    std::vector<Value> values;
    std::FILE* pipe = popen(command.c_str(), "r");
    std::vector<Value> piece(1 << 16);
    // fread counts whole values, so a partial one at the end is dropped.
    while (const std::size_t count = std::fread(piece.data(), sizeof(Value), piece.size(), pipe))
        values.insert(values.end(), piece.begin(), piece.begin() + static_cast<std::ptrdiff_t>(count));
    pclose(pipe);
    return values;
}

TEST(SampleMediaElsewhere, IsPlayedTheSame) {
    if (std::system("ffmpeg -version > /dev/null 2>&1") != 0) GTEST_SKIP() << "there is no ffmpeg";
    for (const std::string name : {"g_int1_e", "i_mntg_e"}) { // the second one is silent
        const std::string film = kSample + "/Movies/" + name + ".vqa";
        SCOPED_TRACE(film);
        VqaDecoder decoder;
        ASSERT_TRUE(decoder.open(film));
        std::vector<std::uint32_t> pixels;
        std::vector<std::int16_t> sound;
        while (decoder.nextFrame()) {
            pixels.insert(pixels.end(), decoder.pixels.begin(), decoder.pixels.end());
            // Sound is collected after each frame, which joins it in playing order into one track
            // to compare.
            const auto heard = decoder.takeAudio();
            sound.insert(sound.end(), heard.begin(), heard.end());
        }
        EXPECT_EQ(decoder.error, "");
        // bgra bytes read as little-endian words are 0xAARRGGBB, the order of the decoder's
        // pixels.
        EXPECT_TRUE(pixels == playedElsewhere<std::uint32_t>(film, "-map 0:v -f rawvideo -pix_fmt bgra"));
        EXPECT_EQ(sound.empty(), decoder.sampleRate == 0);
        // A silent film has no audio stream for "-map 0:a" to pick.
        if (!sound.empty()) {
            EXPECT_TRUE(sound == playedElsewhere<std::int16_t>(film, "-map 0:a -f s16le"));
        }
    }
    const std::string track = kSample + "/data/Music/AMBUSH.AUD";
    const std::vector<std::int16_t> ours = loadAud(track).samples;
    std::vector<std::int16_t> theirs = playedElsewhere<std::int16_t>(track, "-f s16le");
    // The difference is unsigned: if the player gave fewer samples than we do, it would wrap to a
    // huge number and fail as well.
    EXPECT_LE(theirs.size() - ours.size(), 1u) << "it plays both halves of the last byte";
    // Drops that one extra sample, since vectors of different length are never equal.
    theirs.resize(ours.size());
    EXPECT_TRUE(ours == theirs);
}

} // namespace
} // namespace vyr::formats
