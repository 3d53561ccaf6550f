/*
 * Runs MoviePlayer with a made-up film and a sound device whose progress the test controls, so
 * that timing does not depend on the machine. TestMovie supplies numbered pictures and a matching
 * stretch of sound for each. Speaker lets the device play up to a given second, and at() turns the
 * same second into the clock value given to render, so a test advances sound and clock side by
 * side. The remaining tests cover films that cannot start, the input that ends a film, and where
 * the picture is placed.
 */
#include "platform/sound/movie_player.h"

#include "platform/sound/recording.h"
#include "support/test_screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>

using namespace vyr;
using platform::MoviePlayer;

namespace {

constexpr int kFps = 60;

// The frame counter starts at -1 and nextFrame raises it before use, so the first call yields
// picture 0 and a film of 0 frames fails at once. takeAudio reads the same counter and therefore
// belongs after nextFrame.
struct TestMovie : platform::MovieDecoder {
    int frames, rate;
    double soundSeconds;
    int frame = -1;
    std::vector<std::uint32_t> picture = std::vector<std::uint32_t>(32 * 20);

    TestMovie(int frameCount_, int sampleRate_, double seconds)
        : frames(frameCount_), rate(sampleRate_), soundSeconds(seconds) {}
    int width() const override { return 32; }
    int height() const override { return 20; }
    double fps() const override { return kFps; }
    int sampleRate() const override { return rate; }
    int channels() const override { return 1; }
    int frameCount() const override { return frames; }
    bool nextFrame() override {
        // Opaque black plus the frame number gives each picture a colour of its own.
        std::ranges::fill(picture, 0xff000000u + static_cast<std::uint32_t>(++frame));
        return frame < frames;
    }
    const std::uint32_t* pixels() const override { return picture.data(); }
    // The last call brings what is longer than the pictures.
    std::vector<std::int16_t> takeAudio() override {
        // A frame brings the sound from its own start to the start of the next, cut off at
        // soundSeconds: at 22050 Hz that is 367 samples, the half being dropped. Once frame equals
        // frames, the rest comes in one piece; with 36 frames and 4 s of sound, that is 3.4 s.
        const double from = std::min(soundSeconds, static_cast<double>(frame) / kFps);
        const double to =
            frame < frames ? std::min(soundSeconds, static_cast<double>(frame + 1) / kFps) : soundSeconds;
        return std::vector<std::int16_t>(static_cast<std::size_t>((to - from) * rate), 3000);
    }
};

// A sound device that plays as far as the test lets it, however fast the machine is.
class Speaker {
public:
    Speaker() {
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "dummy", SDL_HINT_OVERRIDE);
        SDL_SetHint(SDL_HINT_AUDIO_DUMMY_TIMESCALE, "0.01");
        audio.emplace();
        const formats::AudClip clip = test::level(0, 1000);
        // A silent clip at volume 0 gives channel 0 a stream, and through that stream the device
        // can be found.
        audio->startChannel(0, &clip, 0, 0, 64);
        device_ = SDL_GetAudioStreamDevice(audio->channels[0].stream.get());
        SDL_PauseAudioDevice(device_);
        // Set only after the pause, so what the device played while it was being opened is not
        // counted.
        SDL_SetAudioPostmixCallback(device_, heard, this);
    }
    // Each resume lets one buffer through, because heard pauses the device again. The time can
    // therefore pass the goal by up to one buffer. The inner loop needs a device that still
    // exists: a closed one does not report itself as paused, and the wait would not end.
    void playUntil(double seconds) {
        while (seconds_ < seconds) {
            SDL_ResumeAudioDevice(device_);
            while (!SDL_AudioDevicePaused(device_)) SDL_DelayNS(50'000);
        }
    }

    std::optional<platform::Audio> audio;

private:
    static void SDLCALL heard(void* data, const SDL_AudioSpec* format, float*, int bytes) {
        auto& self = *static_cast<Speaker*>(data);
        // Runs on the audio thread, hence the atomic. The time is added before the pause, so
        // whoever sees the device paused also sees the new time. A buffer of 1024 stereo float
        // frames at 44100 Hz adds 8192 / 8 / 44100 = 0.023 s.
        self.seconds_ =
            self.seconds_ + static_cast<double>(bytes) / SDL_AUDIO_FRAMESIZE(*format) / format->freq;
        SDL_PauseAudioDevice(self.device_);
    }

    SDL_AudioDeviceID device_ = 0;
    std::atomic<double> seconds_ = 0;
};

// Nanoseconds that begin at one second: at(0.5) is 1,500,000,000, and even at(0) is not zero.
std::uint64_t at(double seconds) {
    return 1'000'000'000 + static_cast<std::uint64_t>(seconds * 1e9);
}

} // namespace

TEST(MoviePlayer, EveryFilmEndsInTime) {
    enum Trouble { None, DeviceRemoved, DeviceStandsStill, NoAudio };
    struct Case {
        const char* name;
        int rate;
        double soundSeconds;
        Trouble trouble;
        double length;
    };
    constexpr int kFrames = 36; // 0.6 s, and more than are decoded ahead
    // The pictures take 36 / 60 = 0.6 s. Late sound may prolong the film, to 0.9 s here, but 4 s
    // of it is cut one second after the pictures, at 1.6. A device that stands still costs 0.25 s
    // more than the pictures need.
    for (const Case& c : {Case{"with sound", 22050, 0.6, None, 0.6},
                          {"the sound ends early", 22050, 0.05, None, 0.6},
                          {"the sound is only announced", 22050, 0, None, 0.6},
                          {"silent", 0, 0, None, 0.6},
                          {"without a device", 22050, 0.6, NoAudio, 0.6},
                          {"the sound ends late", 22050, 0.9, None, 0.9},
                          {"far too late", 22050, 4, None, 1.6},
                          {"the device is lost", 22050, 0.6, DeviceRemoved, 0.6},
                          {"the device stands still", 22050, 0.6, DeviceStandsStill, 0.85}}) {
        SCOPED_TRACE(c.name);
        test::TestScreen screen(64, 40);
        Speaker speaker;
        MoviePlayer player(screen.renderer);
        ASSERT_TRUE(player.start(std::make_unique<TestMovie>(kFrames, c.rate, c.soundSeconds),
                                 c.trouble == NoAudio ? nullptr : &*speaker.audio, 1));
        int shown = -1, longestStep = 0;
        double seconds = 0;
        // With plays false from the start, the Speaker stays paused and the player waits for sound
        // that does not move.
        bool plays = c.trouble != DeviceStandsStill;
        for (; player.playing() && seconds < 5; seconds += 0.004) {
            if (c.trouble == DeviceRemoved && plays && seconds > 0.3) {
                speaker.audio->deviceEvent(true);
                // The device that Speaker knows is gone, so playUntil must not be called any more.
                plays = false;
            }
            if (plays) speaker.playUntil(seconds);
            player.render(true, at(seconds));
            // Leaves before shown is overwritten, so it still holds the last picture seen while
            // the film ran.
            if (!player.playing()) break;
            longestStep = std::max(longestStep, player.shownFrame() - shown);
            shown = player.shownFrame();
        }
        EXPECT_NEAR(seconds, c.length, 0.05);
        EXPECT_EQ(shown, kFrames - 1);
        EXPECT_LE(longestStep, 3);
    }
}

TEST(MoviePlayer, PicturesKeepToTheSound) {
    test::TestScreen screen(64, 40);
    Speaker speaker;
    MoviePlayer player(screen.renderer);
    ASSERT_TRUE(player.start(std::make_unique<TestMovie>(kFps, 22050, 1), &*speaker.audio, 1));
    player.render(true, at(0));
    constexpr double kStart = 0.3; // the sound waits until the first picture is on the screen
    speaker.playUntil(kStart);
    for (double seconds = kStart; player.shownFrame() < kFps - 1;) {
        player.render(true, at(seconds));
        ASSERT_TRUE(player.playing());
        // The film's time zero is kStart, so at 0.8 s picture 30 is due. The tolerance of 0.04 s
        // is a little over two pictures.
        EXPECT_NEAR(static_cast<double>(player.shownFrame()) / kFps, seconds - kStart, 0.04);
        // A slow frame now and then must not lead them apart.
        seconds += player.shownFrame() % 20 == 19 ? 0.12 : 0.004;
        speaker.playUntil(seconds);
    }
}

TEST(MoviePlayer, WithoutAPictureNothingPlays) {
    test::TestScreen screen(64, 40);
    MoviePlayer player(screen.renderer);
    EXPECT_FALSE(player.start(std::make_unique<TestMovie>(0, 22050, 1), nullptr, 1));
    EXPECT_FALSE(player.start(nullptr, nullptr, 1));
    EXPECT_FALSE(player.playing());
    player.render(true);
}

TEST(MoviePlayer, KeysAndClicksEndAFilm) {
    test::TestScreen screen(64, 40);
    MoviePlayer player(screen.renderer);
    // Starts a fresh film for each event, also when the last one was not ended. Nothing is
    // rendered in between, so the event alone decides the result.
    const auto endedBy = [&](SDL_EventType type, SDL_Keycode key, bool repeat) {
        player.start(std::make_unique<TestMovie>(15, 0, 0), nullptr, 1);
        SDL_Event event{};
        event.type = type;
        // SDL_Event is a union, so the key fields are filled in only for key events.
        if (type == SDL_EVENT_KEY_DOWN) {
            event.key.key = key;
            event.key.repeat = repeat;
        }
        player.handleEvent(event);
        return !player.playing();
    };
    EXPECT_TRUE(endedBy(SDL_EVENT_KEY_DOWN, SDLK_ESCAPE, false));
    EXPECT_TRUE(endedBy(SDL_EVENT_KEY_DOWN, SDLK_KP_ENTER, false));
    EXPECT_TRUE(endedBy(SDL_EVENT_MOUSE_BUTTON_DOWN, 0, false));
    // Repeats of a held key do not count, so a Return that is still down leaves the film running.
    EXPECT_FALSE(endedBy(SDL_EVENT_KEY_DOWN, SDLK_RETURN, true));
    EXPECT_FALSE(endedBy(SDL_EVENT_KEY_DOWN, SDLK_A, false));
}

TEST(MoviePlayer, ThePictureFillsTheScreenInItsOwnShape) {
    struct Case {
        int w, h;
        bool smooth;
        SDL_FRect place;
    };
    // Without smooth the factor is rounded down to a whole number: 1280x800 allows 3.33, so
    // 320x240 becomes 960x720 with 160 and 40 left at the sides. With smooth it stays 3.33 and the
    // height is filled. A screen smaller than the picture gets the fraction even without smooth,
    // here 0.5, as rounding down would leave nothing.
    for (const Case& c : {Case{1280, 800, false, {160, 40, 960, 720}},
                          {1280, 800, true, {106.67f, 0, 1066.67f, 800}},
                          {600, 900, true, {0, 225, 600, 450}},
                          {160, 120, false, {0, 0, 160, 120}}}) {
        const SDL_FRect place =
            MoviePlayer::placeOf(320, 240, static_cast<float>(c.w), static_cast<float>(c.h), c.smooth);
        EXPECT_NEAR(place.x, c.place.x, 0.01);
        EXPECT_NEAR(place.y, c.place.y, 0.01);
        EXPECT_NEAR(place.w, c.place.w, 0.01);
        EXPECT_NEAR(place.h, c.place.h, 0.01);
    }
}
