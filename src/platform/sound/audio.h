// The sound device and everything that plays on it: six channels for effects and speech, music, and the sound
// of a film. Without a device all is silent and nothing fails. Main thread only.
#pragma once

#include "game/sound/sound_system.h"

#include <SDL3/SDL_audio.h>

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace vyr::formats {
struct AudClip;
}

namespace vyr::platform {

class Audio {
public:
    Audio();
    ~Audio();
    Audio(const Audio&) = delete;
    Audio& operator=(const Audio&) = delete;

    void update(); // once a frame: reopens a device that went away

    // --- Channels ------------------------------------------------------------------------------------------
    // Pan, for mono clips: 0 left to 127 right. A null clip only empties the channel.
    void startChannel(int channel, const formats::AudClip* clip, int sample, int volume, int pan);
    bool channelBusy(int channel) const;
    void stopAll();

    // --- Music and films -----------------------------------------------------------------------------------
    void playMusic(const formats::AudClip& clip, float gain);
    bool musicPlaying() const;
    void setMusicVolume(float gain);
    void stopMusic();

    bool openMovieAudio(int sampleRate, int channelCount, float gain); // silent until it is played
    void playMovieAudio();
    void queueMovieAudio(std::span<const std::int16_t> samples);
    void endMovieAudio(); // nothing more will be queued
    std::uint64_t movieAudioQueuedBytes() const;
    bool movieAudioOpen() const { return movie_ != nullptr; } // false once its device is gone
    void stopMovieAudio();

    // --- The device ----------------------------------------------------------------------------------------
    bool open() const { return device_ != 0; }
    void deviceEvent(bool removed);
    void foreground();
    void setDevicePaused(bool paused);
    bool devicePaused() const { return paused_; }

    struct DestroyStream {
        void operator()(SDL_AudioStream* stream) const { SDL_DestroyAudioStream(stream); }
    };
    using Stream = std::unique_ptr<SDL_AudioStream, DestroyStream>;
    struct Channel {
        Stream stream;   // null: idle
        int sample = -1; // last started, like the volume; kept until stopAll
        int volume = 0;
    };
    std::array<Channel, game::kSoundChannels> channels; // to be read by others
    std::uint64_t stallMs = 2500; // queued sound that stands still for so long means a lost device

private:
    Stream makeStream(const SDL_AudioSpec& spec, const void* data, std::size_t byteCount, float gain) const;
    void fadeOut(Stream stream);
    void dropStreams();
    void reopen(const char* reason);
    void checkForStall();

    SDL_AudioDeviceID device_ = 0; // 0: none
    bool paused_ = false;
    bool recheck_ = false;
    std::uint64_t lastQueued_ = ~std::uint64_t{0}; // bytes
    std::uint64_t lastChangeMs_ = 0;
    Stream music_;
    Stream movie_;
    std::vector<Stream> fading_; // the ends of sounds that were cut off
};

} // namespace vyr::platform
