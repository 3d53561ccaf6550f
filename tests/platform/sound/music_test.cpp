/*
 * Checks MusicPlayer by the lines it logs, since a line appears for each track it starts. The
 * fixture writes short tracks into a folder and sends SDL's log into gLines; run then calls update
 * until enough lines have arrived or the time is up. gLines outlives the single test, so it is
 * cleared at the start of each and wherever a count begins anew.
 */
#include "platform/sound/music.h"

#include "platform/sound/recording.h"
#include "sampledata/writers/audio_writer.h"
#include "sampledata/writers/bytes_writer.h"

#include <gtest/gtest.h>

#include <set>

using namespace vyr;

namespace {

// Global because SDL's log callback is a plain function here, a lambda that captures nothing.
std::vector<std::string> gLines;

// Music in a folder, played ten times as fast; what the player logs tells what it does.
class MusicTest : public testing::Test {
protected:
    MusicTest() {
        gLines.clear();
        // The old log function is kept before it is replaced, and the destructor puts it back.
        SDL_GetLogOutputFunction(&log, &logData);
        SDL_SetLogOutputFunction(
            [](void*, int, SDL_LogPriority, const char* line) {
                // The prefix "Music: " is 7 characters long, so line + 7 is the text behind it.
                if (std::string_view(line).starts_with("Music: ")) gLines.emplace_back(line + 7);
            },
            nullptr);
        // 12000 samples at 22050 Hz last 0.54 s, or about 54 ms on this fast device, so a dozen
        // tracks pass quickly.
        track("FightPwr", 12000);
        track("VELAGAIN", 12000);
        track("morv_bat", 12000);
        track("ambush", 12000);
        track("empty", 0);
        track("other", 12000);
    }
    ~MusicTest() override { SDL_SetLogOutputFunction(log, logData); }

    void track(const std::string& name, std::size_t length) {
        sampledata::writeFile(root / "music" / (name + ".AUD"),
                              sampledata::audFile(std::vector<std::int16_t>(length, 4000), 22050));
    }
    // Until so many lines are logged.
    bool run(platform::MusicPlayer& music, std::size_t lines, int milliseconds = 100'000) {
        return recording.runUntil(
            [&] {
                music.update(*recording.audio, 0.5f);
                return gLines.size() >= lines;
            },
            milliseconds);
    }

    SDL_LogOutputFunction log = nullptr;
    void* logData = nullptr;
    test::TempDir root;
    test::Recording recording{0.1};
};

} // namespace

TEST_F(MusicTest, TracksOfTheHouseFollow) {
    platform::MusicPlayer music(root.path().string());
    music.play("FIGHTPWR", 0);
    ASSERT_TRUE(run(music, 12));
    EXPECT_EQ(gLines[0], "fightpwr.aud (then random house tracks)");
    std::set<std::string> heard;
    for (std::size_t i = 1; i < gLines.size(); ++i) {
        EXPECT_NE(gLines[i], gLines[i - 1]);
        heard.insert(gLines[i].substr(0, gLines[i].find('.')));
    }
    EXPECT_EQ(heard, (std::set<std::string>{"ambush", "fightpwr", "velagain"}));
}

TEST_F(MusicTest, ATrackWithoutHouseIsRepeatedAndGoesOnAfterALostDevice) {
    platform::MusicPlayer music(root.path().string());
    music.play("other", -1);
    ASSERT_TRUE(run(music, 2));
    recording.audio->deviceEvent(true);
    ASSERT_TRUE(run(music, 3));
    for (const std::string& line : gLines) EXPECT_EQ(line, "other.aud (looped)");

    music.silenceForMovie(*recording.audio, "playing");
    music.silenceForMovie(*recording.audio, "playing");
    // Three lines from the track and one from the movie: the second call for the same movie logs
    // nothing.
    EXPECT_EQ(gLines.size(), 4u);
    EXPECT_EQ(gLines.back(), "paused for movie playing (was other)");
    EXPECT_FALSE(run(music, 5, 50));
    EXPECT_FALSE(recording.audio->musicPlaying());
}

TEST_F(MusicTest, WhatCannotBePlayedIsTriedOnce) {
    test::writeText(root / "music" / "bad.aud", "no music");
    platform::MusicPlayer music(root.path().string());
    for (const char* name : {"empty", "missing", "bad"}) {
        gLines.clear();
        music.play(name, 0);
        run(music, 2, 100);
        // One line although update ran for 100 ms, so a failed track is not tried again on each
        // update.
        EXPECT_EQ(gLines.size(), 1u) << name;
    }
    music.play("*", 1);
    gLines.clear();
    EXPECT_TRUE(run(music, 1));
    platform::MusicPlayer none;
    none.play("*", 1);
    // The line from the run above is still in gLines, so a single one from this player, which has
    // no folder, would make two.
    EXPECT_FALSE(run(none, 2, 50));
}
