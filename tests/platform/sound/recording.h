// A sound device that writes what would be heard into a file.
#pragma once

#include "formats/data/sound_file.h"
#include "platform/sound/audio.h"
#include "support/temp_dir.h"

#include <SDL3/SDL.h>

#include <cmath>
#include <cstring>
#include <numbers>
#include <optional>
#include <string>
#include <vector>

namespace vyr::test {

class Recording {
public:
    static constexpr int kRate = 44100;
    // Matches the raw file byte for byte: two 16-bit samples, 4 bytes a frame, so that heard() can
    // copy the file straight into frames.
    struct Frame {
        std::int16_t left = 0, right = 0;
    };

    // A slow device lets sound stand still for a while.
    explicit Recording(double slowness = 1) {
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, (folder_ / "heard.raw").c_str(),
                                SDL_HINT_OVERRIDE);
        SDL_SetHint(SDL_HINT_AUDIO_DISK_TIMESCALE, std::to_string(slowness).c_str());
        audio.emplace();
    }

    // Frames until the condition holds, like the game's; false: it never did.
    template<typename Condition> bool runUntil(Condition condition, int milliseconds = 100'000) {
        const std::uint64_t end = SDL_GetTicks() + static_cast<std::uint64_t>(milliseconds);
        // The condition is tested before the clock, so one that already holds returns true without
        // an update, even with no time left.
        while (!condition()) {
            if (SDL_GetTicks() > end) return false;
            audio->update();
            SDL_Delay(2);
        }
        return true;
    }
    void runFor(int milliseconds) {
        runUntil([] { return false; }, milliseconds);
    }

    double seconds() const { // recorded so far
        // One second is 44100 * 4 = 176,400 bytes.
        return static_cast<double>(std::filesystem::file_size(folder_ / "heard.raw")) / sizeof(Frame) / kRate;
    }
    // Closes the device.
    std::vector<Frame> heard() {
        const double end = seconds() + 0.1; // what was played last is still on its way
        runUntil([&] { return seconds() >= end; });
        audio.reset();
        const std::string bytes = readText(folder_ / "heard.raw");
        // The division drops a frame that was only partly written.
        std::vector<Frame> frames(bytes.size() / sizeof(Frame));
        std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(Frame));
        return frames;
    }

    std::optional<platform::Audio> audio;

private:
    TempDir folder_;
};

inline formats::AudClip tone(double hertz, int milliseconds, int amplitude = 10000, int rate = 44100) {
    formats::AudClip clip{static_cast<std::uint32_t>(rate), 1, {}};
    // The product is an int: at 44100 Hz it overflows beyond about 48 s, while the 30 s used in
    // the tests fit.
    clip.samples.resize(static_cast<std::size_t>(rate * milliseconds / 1000));
    for (std::size_t i = 0; i < clip.samples.size(); ++i)
        clip.samples[i] = static_cast<std::int16_t>(
            amplitude * std::sin(2 * std::numbers::pi * hertz * static_cast<double>(i) / rate));
    return clip;
}
// A constant value makes loudness and gaps easy to read: level(12700, 100) is 4410 equal samples.
inline formats::AudClip level(int value, int milliseconds) {
    return {44100, 1,
            std::vector<std::int16_t>(static_cast<std::size_t>(44100 * milliseconds / 1000),
                                      static_cast<std::int16_t>(value))};
}

} // namespace vyr::test
