/*
 * Plays known clips through platform::Audio and checks what comes out. Each test builds a
 * Recording and starts sounds on its Audio; runUntil and runFor call update while the sound runs.
 * Where samples are compared, heard() closes the device, so questions to the Audio have to come
 * before it. The other tests cover lost and stalled devices and the processor time that mixing
 * takes.
 */
#include "platform/sound/audio.h"

#include "platform/sound/recording.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>

using namespace vyr;
using test::Recording;

TEST(Audio, VolumeAndPanAreHeard) {
    struct Case {
        int volume, pan;
        int left, right; // of 12700
    };
    // One volume step is worth 100 here, since 12700 / 127 = 100, so volume 50 gives 5000. The
    // middle of the pan range is 63.5: pan 64 leaves the left side 63 / 63.5 of that, 4960, and
    // the right side the whole. Values outside 0 to 127 count as the nearest end, so 300 sounds
    // like 127 and -5 is silent.
    for (const Case& c : {Case{127, 64, 12600, 12700},
                          {127, 0, 12700, 0},
                          {127, 200, 0, 12700},
                          {50, 64, 4960, 5000},
                          {300, 127, 0, 12700},
                          {-5, 64, 0, 0}}) {
        Recording recording(0.2);
        const formats::AudClip clip = test::level(12700, 100);
        recording.audio->startChannel(3, &clip, 42, c.volume, c.pan);
        EXPECT_TRUE(recording.audio->channelBusy(3));
        EXPECT_TRUE(recording.runUntil([&] { return !recording.audio->channelBusy(3); }));
        EXPECT_EQ(recording.audio->channels[3].sample, 42);
        // The channel keeps the volume as it was given, even 300 or -5; the limits show only in
        // the sound.
        EXPECT_EQ(recording.audio->channels[3].volume, c.volume);
        int left = 0, right = 0, length = 0;
        for (const Recording::Frame& frame : recording.heard()) {
            left = std::max<int>(left, frame.left);
            right = std::max<int>(right, frame.right);
            length += frame.left != 0 || frame.right != 0 ? 1 : 0;
        }
        EXPECT_NEAR(left, c.left, 30) << c.volume << " " << c.pan;
        EXPECT_NEAR(right, c.right, 30) << c.volume << " " << c.pan;
        EXPECT_NEAR(length, c.volume > 0 ? 4410 : 0, 2);
    }
}

// Sounds on the right that cut each other off, over music on both sides: the wave never jumps, and the music
// is always there.
TEST(Audio, ManySoundsPlayWithoutClicksOrGaps) {
    constexpr int kMusic = 6000, kTone = 1500;
    Recording recording;
    const formats::AudClip music = test::level(kMusic, 30'000), sound = test::tone(110, 400, kTone);
    recording.audio->playMusic(music, 1);
    for (int i = 0; i < 64; ++i) {
        // Six channels taken in turn every 7 ms come round after 42 ms, long before the 400 ms
        // tone is over, so from the seventh on each start cuts off a sound. Pan 127 leaves the
        // left side to the music alone.
        recording.audio->startChannel(i % 6, &sound, i, 127, 127);
        recording.runFor(7);
    }
    EXPECT_TRUE(recording.runUntil([&] { return recording.seconds() > 0.4; }));
    EXPECT_TRUE(recording.audio->musicPlaying());
    const std::vector<Recording::Frame> heard = recording.heard();
    const auto start = std::ranges::find_if(heard, [](const auto& frame) { return frame.left != 0; });
    const auto end = std::min(start + 15000, heard.end());
    ASSERT_EQ(end - start, 15000);

    // A tone moves by 24 a frame at most; one that fades, by 4 more.
    constexpr int kSteepest = 13 * 28;
    int steepest = 0, loudest = 0;
    for (auto frame = start + 1; frame < end; ++frame) {
        ASSERT_NEAR(frame->left, kMusic, 1);
        steepest = std::max(steepest, std::abs(frame->right - frame[-1].right));
        loudest = std::max<int>(loudest, frame->right);
    }
    EXPECT_LT(steepest, kSteepest);
    // Music and a single tone reach 7500 at most, so a higher peak means that tones were heard
    // together.
    EXPECT_GT(loudest, kMusic + kTone);
}

TEST(Audio, ALostDeviceIsOpenedAgain) {
    Recording recording;
    const formats::AudClip clip = test::level(5000, 3000);
    recording.audio->playMusic(clip, 1);
    recording.audio->deviceEvent(true);
    EXPECT_TRUE(recording.audio->open());
    EXPECT_FALSE(recording.audio->musicPlaying());
    recording.audio->deviceEvent(false); // another device appears: nothing is cut off
    recording.audio->playMusic(clip, 1);
    recording.runFor(50);
    EXPECT_TRUE(recording.audio->musicPlaying());
}

TEST(Audio, ADeviceThatStandsStillIsOpenedAgainUnlessItIsPaused) {
    Recording recording(30); // 0.7 s for each buffer
    recording.audio->stallMs = 150;
    const formats::AudClip clip = test::level(5000, 3000);
    recording.audio->setDevicePaused(true);
    recording.audio->playMusic(clip, 1);
    // Twice stallMs passes without a new buffer, yet the music must survive because the pause
    // explains the silence.
    recording.runFor(300);
    EXPECT_TRUE(recording.audio->musicPlaying());
    recording.audio->setDevicePaused(false);
    EXPECT_TRUE(recording.runUntil([&] { return !recording.audio->musicPlaying(); }));
    EXPECT_TRUE(recording.audio->open());
}

TEST(SlowAudio, MixingTakesLittleTime) {
    constexpr int kMilliseconds = 3000, kRate = 22050; // like the game's own sounds
    Recording recording;
    const formats::AudClip clip = test::tone(300, 10 * kMilliseconds, 3000, kRate);
    recording.audio->playMusic(clip, 1);
    recording.audio->openMovieAudio(kRate, 1, 1);
    recording.audio->queueMovieAudio(clip.samples);
    recording.audio->playMovieAudio();
    for (int channel = 0; channel < 6; ++channel) recording.audio->startChannel(channel, &clip, 0, 100, 30);
    const std::clock_t start = std::clock(); // of all threads
    SDL_Delay(kMilliseconds);
    const std::clock_t mixing = std::clock() - start;
    EXPECT_TRUE(recording.audio->channelBusy(5));
    // The device is closed first, or its mixing would be counted in the time of the conversion
    // below.
    recording.audio.reset();

    // As much sound as was heard of the eight, brought to the rate of the device at once.
    const SDL_AudioSpec own{SDL_AUDIO_S16, 1, kRate}, device{SDL_AUDIO_F32, 2, Recording::kRate};
    // This is 24 * 22050 * 2 = 1,058,400 bytes; the 30 s clip holds 1,323,000, so one clip can
    // stand for all eight sounds.
    const int bytes = 8 * kMilliseconds / 1000 * kRate * 2;
    Uint8* converted = nullptr;
    int length = 0;
    const std::clock_t begun = std::clock();
    ASSERT_TRUE(SDL_ConvertAudioSamples(&own, reinterpret_cast<const Uint8*>(clip.samples.data()), bytes,
                                        &device, &converted, &length));
    EXPECT_LT(mixing, 10 * (std::clock() - begun));
    SDL_free(converted);
}
