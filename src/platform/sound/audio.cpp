/*
 * Plays sound effects on numbered channels, music and the sound of films, with an SDL stream for
 * each on one shared device. Effects and music are put whole into a new stream by makeStream(); a
 * film's stream is opened, fed piece by piece and started separately. A stream that is stopped or
 * replaced goes through fadeOut() and may live on in fading_ until its tail has played. update()
 * must be called regularly: it frees finished streams and reopens a device that has gone or stands
 * still. Reopening drops the streams, so sounds do not resume by themselves.
 */
#include "platform/sound/audio.h"

#include "formats/data/sound_file.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

namespace vyr::platform {

namespace {

constexpr int kFullVolume = 127, kHardRight = 127;

std::uint64_t queuedBytes(const Audio::Stream& stream) {
    // No stream counts as empty, and so does SDL's -1 for a failure, which would otherwise turn
    // into a huge number.
    return stream ? static_cast<std::uint64_t>(std::max(SDL_GetAudioStreamQueued(stream.get()), 0)) : 0;
}

SDL_AudioSpec pcm(int channels, int rate) {
    return {SDL_AUDIO_S16LE, channels, rate};
}

// Left and right for each sample of a mono clip.
std::vector<std::int16_t> panned(const std::vector<std::int16_t>& mono, int pan) {
    constexpr float kHalf = kHardRight / 2.0f;
    const auto right = static_cast<float>(std::clamp(pan, 0, kHardRight));
    // The nearer side stays at full volume and the other one sinks: pan 96 gives left 31 / 63.5,
    // about 0.49, and right 1. In the middle both are 1. No gain exceeds 1, so samples cannot
    // overflow.
    const float leftGain = std::min(1.0f, (kHardRight - right) / kHalf);
    const float rightGain = std::min(1.0f, right / kHalf);
    std::vector<std::int16_t> stereo(2 * mono.size());
    for (std::size_t i = 0; i < mono.size(); ++i) {
        stereo[2 * i] = static_cast<std::int16_t>(static_cast<float>(mono[i]) * leftGain);
        stereo[2 * i + 1] = static_cast<std::int16_t>(static_cast<float>(mono[i]) * rightGain);
    }
    return stereo;
}

} // namespace

Audio::Audio() {
    if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) {
        SDL_Log("Audio init failed: %s", SDL_GetError());
        return;
    }
    // On failure device_ stays 0, and the methods that start sounds test for that.
    device_ = SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, nullptr);
    if (!device_) SDL_Log("Audio device failed: %s", SDL_GetError());
}

Audio::~Audio() {
    // Streams are released while their device and the audio subsystem still exist.
    dropStreams();
    if (device_) SDL_CloseAudioDevice(device_);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

Audio::Stream Audio::makeStream(const SDL_AudioSpec& spec, const void* data, std::size_t byteCount,
                                float gain) const {
    // The output format is left open, as binding to the device sets it.
    Stream stream(SDL_CreateAudioStream(&spec, nullptr));
    if (!stream) return nullptr;
    SDL_SetAudioStreamGain(stream.get(), gain);
    if (SDL_BindAudioStream(device_, stream.get()) &&
        SDL_PutAudioStreamData(stream.get(), data, static_cast<int>(byteCount)) &&
        SDL_FlushAudioStream(stream.get()))
        return stream;
    SDL_Log("Audio: %s", SDL_GetError());
    return nullptr;
}

// A sound cut off in the middle of a wave would click, so its next moment is played while it fades. The
// stream keeps its place on the device and is locked meanwhile: no gap can come between.
void Audio::fadeOut(Stream stream) {
    constexpr int kFadesPerSecond = 100;
    // With nothing to fade, the stream is freed on return, as the parameter owns it. That includes
    // a film's stream not yet bound to the device.
    if (!device_ || queuedBytes(stream) == 0 || !SDL_GetAudioStreamDevice(stream.get())) return;
    SDL_AudioSpec heard{};
    SDL_LockAudioStream(stream.get());
    const bool fades = SDL_GetAudioStreamFormat(stream.get(), nullptr, &heard) && [&] {
        // A hundredth of a second in the stream's output format: at 48000 Hz that is 480 frames,
        // or 3840 bytes for two channels of floats.
        std::vector<std::uint8_t> next(static_cast<std::size_t>(heard.freq / kFadesPerSecond) *
                                       SDL_AUDIO_FRAMESIZE(heard));
        const int bytes = SDL_GetAudioStreamData(stream.get(), next.data(), static_cast<int>(next.size()));
        const SDL_AudioSpec mixed{SDL_AUDIO_F32, heard.channels, heard.freq};
        Uint8* converted = nullptr;
        int size = 0;
        if (bytes <= 0 || !SDL_ConvertAudioSamples(&heard, next.data(), bytes, &mixed, &converted, &size))
            return false;
        const std::unique_ptr<Uint8, decltype(&SDL_free)> owner(converted, SDL_free);
        std::vector<float> tail(static_cast<std::size_t>(size) / sizeof(float));
        std::memcpy(tail.data(), converted, tail.size() * sizeof(float));
        const auto channelCount = static_cast<std::size_t>(heard.channels);
        const std::size_t frames = tail.size() / channelCount;
        // The samples of one frame share a gain, hence the division by the channels. With 480
        // frames it falls from 479/480 to exactly 0 at the last one.
        for (std::size_t i = 0; i < tail.size(); ++i)
            tail[i] *= 1 - static_cast<float>(i / channelCount + 1) / static_cast<float>(frames);
        // Clearing throws away the rest of the old sound, so just the tail remains. The tail was
        // read with the stream's volume already applied, so the gain goes back to 1 lest it count
        // twice.
        return SDL_ClearAudioStream(stream.get()) &&
               SDL_SetAudioStreamFormat(stream.get(), &mixed, nullptr) &&
               SDL_SetAudioStreamGain(stream.get(), 1) &&
               SDL_PutAudioStreamData(stream.get(), tail.data(),
                                      static_cast<int>(tail.size() * sizeof(float))) &&
               SDL_FlushAudioStream(stream.get());
    }();
    SDL_UnlockAudioStream(stream.get());
    // If any step failed, the stream is freed here and the sound ends without a fade.
    if (fades) fading_.push_back(std::move(stream));
}

// --- Channels ----------------------------------------------------------------------------------------------

void Audio::startChannel(int number, const formats::AudClip* clip, int sample, int volume, int pan) {
    if (number < 0 || number >= game::kSoundChannels) return;
    Channel& channel = channels[static_cast<std::size_t>(number)];
    fadeOut(std::move(channel.stream));
    // The old sound has already been sent off and the new values are noted before the clip is
    // looked at, so a null or empty clip silences the channel.
    channel = {nullptr, sample, volume};
    if (!device_ || !clip || clip->samples.empty()) return;

    // Volume runs from 0 to 127: 64 gives about 0.5.
    const float gain = static_cast<float>(std::clamp(volume, 0, kFullVolume)) / kFullVolume;
    const auto rate = static_cast<int>(clip->rate);
    if (clip->channels == 1) {
        // Pan works on mono clips alone; others play as they are. SDL copies the samples into the
        // stream, so this buffer may go at the end of the block.
        const std::vector<std::int16_t> stereo = panned(clip->samples, pan);
        channel.stream = makeStream(pcm(2, rate), stereo.data(), stereo.size() * 2, gain);
    } else {
        channel.stream = makeStream(pcm(static_cast<int>(clip->channels), rate), clip->samples.data(),
                                    clip->samples.size() * 2, gain);
    }
}

bool Audio::channelBusy(int channel) const {
    return channel >= 0 && channel < game::kSoundChannels &&
           queuedBytes(channels[static_cast<std::size_t>(channel)].stream) > 0;
}

void Audio::stopAll() {
    for (Channel& channel : channels) {
        fadeOut(std::move(channel.stream));
        channel = {};
    }
}

// --- Music and films ---------------------------------------------------------------------------------------

void Audio::playMusic(const formats::AudClip& clip, float gain) {
    // Checked before stopMusic(): an empty clip leaves the present music playing.
    if (!device_ || clip.samples.empty()) return;
    stopMusic();
    music_ = makeStream(pcm(static_cast<int>(clip.channels), static_cast<int>(clip.rate)),
                        clip.samples.data(), clip.samples.size() * 2, gain);
}

bool Audio::musicPlaying() const {
    return queuedBytes(music_) > 0;
}

void Audio::setMusicVolume(float gain) {
    if (music_) SDL_SetAudioStreamGain(music_.get(), gain);
}

void Audio::stopMusic() {
    fadeOut(std::move(music_));
}

bool Audio::openMovieAudio(int sampleRate, int channelCount, float gain) {
    stopMovieAudio();
    if (channelCount <= 0 || sampleRate <= 0 || !device_) return false;
    const SDL_AudioSpec spec = pcm(channelCount, sampleRate);
    // Not bound to the device yet, so samples can be queued ahead and stay silent until
    // playMovieAudio().
    movie_.reset(SDL_CreateAudioStream(&spec, &spec));
    if (movie_) SDL_SetAudioStreamGain(movie_.get(), gain);
    return movie_ != nullptr;
}

void Audio::playMovieAudio() {
    if (!movie_ || SDL_BindAudioStream(device_, movie_.get())) return;
    SDL_Log("Audio: %s", SDL_GetError());
    // Without a binding nothing would ever take the samples out; with the stream gone, later calls
    // to queue or end do nothing.
    movie_.reset();
}

void Audio::queueMovieAudio(std::span<const std::int16_t> samples) {
    if (movie_) SDL_PutAudioStreamData(movie_.get(), samples.data(), static_cast<int>(samples.size_bytes()));
}

void Audio::endMovieAudio() {
    if (movie_) SDL_FlushAudioStream(movie_.get()); // else its last bytes wait for more for ever
}

std::uint64_t Audio::movieAudioQueuedBytes() const {
    return queuedBytes(movie_);
}

void Audio::stopMovieAudio() {
    fadeOut(std::move(movie_));
}

// --- The device --------------------------------------------------------------------------------------------

void Audio::update() {
    // Set by a new device or a return to the foreground, and cleared as it is read, so the device
    // is tested once for it.
    if (std::exchange(recheck_, false)) {
        SDL_AudioSpec spec;
        if (!device_)
            reopen("no device");
        else if (!SDL_GetAudioDeviceFormat(device_, &spec, nullptr))
            reopen("the device is no longer valid");
    }
    if (device_) checkForStall();
    for (Channel& channel : channels)
        if (channel.stream && queuedBytes(channel.stream) == 0) channel.stream.reset();
    // A faded stream is freed once its tail has been taken; until then it has to stay alive to be
    // heard.
    std::erase_if(fading_, [](const Stream& stream) { return queuedBytes(stream) == 0; });
}

// Some systems take the sound away without a word: what is queued then stands still.
void Audio::checkForStall() {
    // Music and channels are added up: playing lowers the sum and a new sound raises it, and
    // either change shows that things move. Film and fading streams are not counted.
    std::uint64_t queued = queuedBytes(music_);
    for (const Channel& channel : channels) queued += queuedBytes(channel.stream);
    const std::uint64_t now = SDL_GetTicks();
    // Silence and a pause also restart the clock, since an unchanged sum means nothing then.
    if (paused_ || queued == 0 || queued != lastQueued_ || SDL_AudioDevicePaused(device_)) {
        lastQueued_ = queued;
        lastChangeMs_ = now;
    } else if (now - lastChangeMs_ >= stallMs) {
        // Restarted before reopening, so another attempt has to wait the full stallMs again.
        lastChangeMs_ = now;
        reopen("the device stopped playing (audio focus lost?)");
    }
}

void Audio::dropStreams() {
    channels = {};
    fading_.clear();
    music_.reset();
    movie_.reset();
}

void Audio::reopen(const char* reason) {
    SDL_Log("Audio: %s - reopening the audio device", reason);
    // The streams belong to the old device, so they go before it is closed, at once and without a
    // fade.
    dropStreams();
    if (device_) SDL_CloseAudioDevice(device_);
    device_ = SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, nullptr);
    if (!device_) {
        SDL_Log("Audio: reopen failed: %s (sound stays off until the next device event)", SDL_GetError());
        return;
    }
    // A newly opened device runs, so a pause in force must be applied to it again.
    setDevicePaused(paused_);
    // A value that no real sum reaches, so the next check sees a change and starts the clock
    // afresh.
    lastQueued_ = ~std::uint64_t{0};
    SDL_Log("Audio: device recovered");
}

void Audio::deviceEvent(bool removed) {
    SDL_Log("Audio: device %s", removed ? "removed" : "added");
    // A removal reopens at once, whichever device it was. An added one is just noted for update(),
    // which leaves a working device alone, so its sounds are not cut off.
    if (removed)
        reopen("a device was removed");
    else
        recheck_ = true;
}

void Audio::foreground() {
    SDL_Log("Audio: back in the foreground");
    recheck_ = true;
    // Resumes only if the game itself has not asked for a pause.
    if (device_ && !paused_) SDL_ResumeAudioDevice(device_);
}

void Audio::setDevicePaused(bool paused) {
    // Remembered even without a device, so that reopen() can apply it to the next one.
    paused_ = paused;
    if (!device_) return;
    if (paused)
        SDL_PauseAudioDevice(device_);
    else
        SDL_ResumeAudioDevice(device_);
}

} // namespace vyr::platform
