/*
 * Drives the sound system against an output that merely records what it was told to play. The
 * first two tests cover the static part, which works out pan and volume from a place and picks a
 * channel. The others cover the announcer, whose queueEx decides whether a line may wait and whose
 * update moves waiting lines to channel 0. Nothing ends by itself here: a test marks a channel as
 * no longer busy, and the next update notices it.
 */
#include "game/sound/sound_system.h"

#include <gtest/gtest.h>

#include <array>

using namespace vyr::game;
using Result = SoundSystem::Result;
using WhenBusy = SoundSystem::WhenBusy;

namespace {

// Starting a sound replaces whatever the channel held, without a check. A channel number out of
// range throws from at() and so fails the test.
struct TestOutput : SoundOutput {
    struct Channel {
        bool busy = false;
        int sample = -1, pan = 0, volume = 0;
    };
    std::array<Channel, kSoundChannels> channels;

    bool busy(int channel) const override { return channels.at(static_cast<std::size_t>(channel)).busy; }
    int sample(int channel) const override { return channels.at(static_cast<std::size_t>(channel)).sample; }
    int volume(int channel) const override { return channels.at(static_cast<std::size_t>(channel)).volume; }
    void start(int channel, int sample, int pan, int volume) override {
        channels.at(static_cast<std::size_t>(channel)) = {true, sample, pan, volume};
    }
};

// 20 by 12 cells around cell 32, 32 of a map 64 cells wide.
constexpr SoundView kView{22 * 32, 26 * 32, 20 * 32, 12 * 32};

} // namespace

TEST(SoundSystem, SoundsFadeAndTurnWithTheirPlace) {
    struct Case {
        int cellX, cellY, pan, volume;
    };
    // On the screen the pan stays at 64 and the volume at half of the 100 given. Beyond it the pan
    // moves by one for each cell from the middle: 20 cells to the left give 64 - 20 = 44, and the
    // volume has fallen to 25. Far away it is still 5, not silent.
    for (const Case& c : {Case{32, 32, 64, 50}, // the middle
                          {42, 38, 64, 50},     // a corner of the screen
                          {12, 32, 44, 25},
                          {52, 32, 84, 25},
                          {32, 52, 64, 25}, // below the screen
                          {32, 95, 64, 5}}) {
        const SoundSystem::Mix mix = SoundSystem::positionalMix(c.cellX, c.cellY, kView, 64, 100);
        EXPECT_EQ(mix.pan, c.pan) << c.cellX << " " << c.cellY;
        EXPECT_EQ(mix.volume, c.volume) << c.cellX << " " << c.cellY;
    }
    // Large maps have more cells than a byte counts.
    constexpr SoundView kEast{290 * 32, 26 * 32, 20 * 32, 12 * 32};
    EXPECT_EQ(SoundSystem::positionalMix(300, 32, kEast, 400, 100).volume, 50);
    EXPECT_LT(SoundSystem::positionalMix(356, 32, kView, 400, 100).volume, 50);
    // Beyond the range: as far to the side as the device goes.
    EXPECT_GE(SoundSystem::positionalMix(102, 32, kView, 64, 100).pan, 127);
    constexpr SoundView kRight{130 * 32, 26 * 32, 20 * 32, 12 * 32};
    // The middle of this view is cell 140, so the sound is 130 cells to the left.
    EXPECT_LE(SoundSystem::positionalMix(10, 32, kRight, 64, 100).pan, 0);
}

TEST(SoundSystem, FreeChannelsComeFirstThenTheQuietest) {
    TestOutput out;
    // The two numbers before the last argument are the first channel and how many may be used.
    EXPECT_EQ(SoundSystem::startSample(out, 7, 64, 100, 3, 1, WhenBusy::Refuse), 3);
    EXPECT_EQ(SoundSystem::startSample(out, 7, 64, 100, 3, 1, WhenBusy::Refuse), -1); // 3 alone
    // Six channels from 0 reach past the last one, and the request is refused although there are
    // free ones.
    EXPECT_EQ(SoundSystem::startSample(out, 7, 64, 100, 0, 6, WhenBusy::TakeQuietest), -1);
    EXPECT_EQ(SoundSystem::startSample(out, -1, 64, 100, 0, 5, WhenBusy::TakeQuietest), -1);

    for (int channel = 0; channel < kSoundChannels; ++channel)
        out.start(channel, channel, 64, channel == 2 || channel == 4 ? 40 : 90);
    EXPECT_EQ(SoundSystem::startSample(out, 7, 64, 100, 0, 5, WhenBusy::Refuse), -1);
    EXPECT_EQ(SoundSystem::startSample(out, 7, 64, 40, 0, 5, WhenBusy::TakeQuieter), -1);
    // To be taken, a channel must be strictly quieter than the new sound: 40 does not displace 40,
    // but 41 does. Of the equal channels 2 and 4 the lower one goes.
    EXPECT_EQ(SoundSystem::startSample(out, 7, 64, 41, 0, 5, WhenBusy::TakeQuieter), 2);
    // Channel 2 now plays at 41, which leaves 4 as the quietest. It is taken even for a sound of
    // volume 1.
    EXPECT_EQ(SoundSystem::startSample(out, 8, 64, 1, 0, 5, WhenBusy::TakeQuietest), 4);
    EXPECT_TRUE(SoundSystem::playing(out, 7));
    EXPECT_FALSE(SoundSystem::playing(out, 2));

    // Effects leave the speech channel alone, however quiet it is.
    out.channels[0].volume = 0;
    EXPECT_NE(SoundSystem::playAt(out, 9, 32, 32, kView, 64, 100), 0);
}

TEST(SoundSystem, SpeaksOneLineAtATimeTheUrgentOneFirst) {
    TestOutput out;
    SoundSystem sound;
    // After the sample come whether it may wait behind others, the ticks before it may be
    // repeated, the queue, with 1 the urgent one, and the present tick.
    EXPECT_EQ(sound.queueEx(out, 1, true, 0, 0, 0), Result::Queued);
    EXPECT_EQ(sound.queueEx(out, 2, true, 0, 1, 0), Result::Queued);
    sound.update(out, 80);
    EXPECT_EQ(out.sample(0), 2);
    EXPECT_EQ(out.volume(0), 80);
    sound.update(out, 80);
    EXPECT_EQ(out.sample(0), 2);
    EXPECT_TRUE(sound.speaking);
    out.channels[0].busy = false;
    sound.update(out, 80); // sees the end
    sound.update(out, 80);
    EXPECT_EQ(out.sample(0), 1);
}

TEST(SoundSystem, DropsWhatNeedNotBeSaid) {
    TestOutput out;
    SoundSystem sound;
    sound.moneyTick = 50;
    EXPECT_EQ(sound.queueEx(out, -1, true, 0, 0, 0), Result::UnknownSample);

    EXPECT_EQ(sound.queueEx(out, 1, true, 100, 0, 1000), Result::Queued);
    // Counted from the accepted request: 1099 is 99 ticks after it. At 1100 the time is up, but
    // the line itself still waits.
    EXPECT_EQ(sound.queueEx(out, 1, true, 100, 0, 1099), Result::TooSoon);
    EXPECT_EQ(sound.queueEx(out, 1, true, 100, 0, 1100), Result::AlreadyWaiting);
    EXPECT_EQ(sound.queueEx(out, 1, true, 0, 1, 1100), Result::Queued); // waits in the other queue
    EXPECT_EQ(sound.queueEx(out, 3, false, 0, 1, 1100), Result::NotIdle);
    for (int line = 10; line < 13; ++line) EXPECT_EQ(sound.queueEx(out, line, true, 0, 0, 0), Result::Queued);
    EXPECT_EQ(sound.queueEx(out, 13, true, 0, 0, 0), Result::Full);

    // A mission that starts again warns again, although its ticks start again too.
    sound.reset();
    EXPECT_EQ(sound.queueEx(out, 1, true, 100, 0, 100), Result::Queued);

    sound.reset();
    out.start(0, 50, 64, 100);
    // Channel 0 is busy with the money tick, and a line that may not wait gets an answer of its
    // own for that.
    EXPECT_EQ(sound.queueEx(out, 1, false, 0, 0, 0), Result::MoneyTick);
    EXPECT_EQ(sound.queueEx(out, 50, true, 0, 0, 0), Result::Playing);
    EXPECT_EQ(sound.queueEx(out, 1, true, 0, 0, 0), Result::Queued);
}

TEST(SoundSystem, TheModernAnnouncerPrefersAnnouncementsToWarnings) {
    using LineClass = SoundSystem::LineClass;
    TestOutput out;
    SoundSystem sound;
    sound.modern = true;
    for (int line = 1; line <= 4; ++line) sound.lineClass[line] = LineClass::Warning;
    for (int line = 20; line <= 29; ++line) sound.lineClass[line] = LineClass::Announcement;

    for (int line = 1; line <= 4; ++line) sound.queueEx(out, line, true, 0, 0, 0);
    // The modern announcer looks in both queues for the same line.
    EXPECT_EQ(sound.queueEx(out, 1, true, 0, 1, 0), Result::AlreadyWaiting);
    EXPECT_EQ(sound.queueEx(out, 20, true, 0, 0, 0), Result::ReplacedWarning);
    EXPECT_EQ(sound.queueEx(out, 4, true, 0, 0, 0), Result::Full); // it was the newest

    sound.reset();
    for (int line = 10; line < 14; ++line) sound.queueEx(out, line, true, 0, 0, 0);
    for (int line = 20; line < 24; ++line) EXPECT_EQ(sound.queueEx(out, line, true, 0, 0, 0), Result::Waits);
    EXPECT_EQ(sound.queueEx(out, 23, true, 0, 0, 0), Result::AlreadyWaiting);
    EXPECT_EQ(sound.queueEx(out, 24, true, 0, 0, 0), Result::Full);

    std::vector<int> spoken;
    // A line takes two updates, one to start it and one to see its end, so eight lines fit well
    // within 20.
    for (int frame = 0; frame < 20; ++frame) {
        const bool wasSpeaking = sound.speaking;
        sound.update(out, 100);
        if (!wasSpeaking && sound.speaking) spoken.push_back(out.sample(0));
        out.channels[0].busy = false;
    }
    EXPECT_EQ(spoken, (std::vector{10, 11, 12, 13, 20, 21, 22, 23}));
}
