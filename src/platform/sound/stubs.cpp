// Silence until the real thing is here.
#include "platform/sound/channel_output.h"
#include "platform/sound/movies.h"
#include "platform/sound/music.h"

namespace vyr::platform {

Audio::Audio() = default;
Audio::~Audio() = default;
void Audio::update() {}
void Audio::startChannel(int, const formats::AudClip*, int, int, int) {}
bool Audio::channelBusy(int) const { return false; }
void Audio::stopAll() {}
void Audio::playMusic(const formats::AudClip&, float) {}
// Stays false even after playMusic, so a caller that tests it to see whether a track started, as
// startLoaded in music.cpp does, takes the start as failed.
bool Audio::musicPlaying() const { return false; }
void Audio::setMusicVolume(float) {}
void Audio::stopMusic() {}
// False agrees with movieAudioQueuedBytes, which stays at 0 whatever is queued.
bool Audio::startMovieAudio(int, int, float) { return false; }
void Audio::queueMovieAudio(std::span<const std::int16_t>) {}
void Audio::endMovieAudio() {}
std::uint64_t Audio::movieAudioQueuedBytes() const { return 0; }
void Audio::stopMovieAudio() {}
void Audio::deviceEvent(bool) {}
void Audio::foreground() {}
void Audio::setDevicePaused(bool) {}

// The members defined here for SoundBank and, further down, MusicPlayer have definitions in
// sound_bank.cpp and music.cpp too; a program may contain only one of each.
SoundBank::SoundBank(const std::string&) {}
// The default is enough because startPrefetch starts no thread that would need joining.
SoundBank::~SoundBank() = default;
// The answer for an unknown name, in keeping with the null that clip returns.
int SoundBank::idOf(const std::string&) const { return -1; }
std::string SoundBank::nameOf(int) const { return {}; }
const formats::AudClip* SoundBank::clip(int) { return nullptr; }
std::string SoundBank::sourceOf(const std::string&) { return {}; }
// Tells the caller that nothing changed, so numbers it holds need no new lookup.
bool SoundBank::setOverlay(const std::string&) { return false; }
void SoundBank::startPrefetch() {}
void SoundBank::stopPrefetch() {}

ChannelOutput::ChannelOutput(Audio* audio, SoundBank* bank) : audio_(audio), bank_(bank), log_(false) {}
bool ChannelOutput::busy(int) const { return false; }
int ChannelOutput::sample(int) const { return -1; }
int ChannelOutput::volume(int) const { return 0; }
void ChannelOutput::start(int, int, int, int) {}
void classifySpeech(game::SoundSystem&, const SoundBank&) {}

MusicPlayer::MusicPlayer(const std::string&) {}
void MusicPlayer::play(const std::string&, int) {}
void MusicPlayer::stop() {}
void MusicPlayer::silenceForMovie(Audio&, const char*) {}
void MusicPlayer::update(Audio&, float) {}

void MoviePlayer::stop() {}
void MoviePlayer::handleEvent(const SDL_Event&) {}

void Movies::setData(const std::string&) {}
bool Movies::play(const std::string&, int, bool) { return false; }
bool Movies::playFile(const std::string&) { return false; }
// pending_ stays empty, so playing() depends on player_ alone.
void Movies::queue(const std::string&, int) {}
void Movies::stop() {}
void Movies::render() {}
bool Movies::available(const std::string&, int) const { return false; }
std::vector<std::string> Movies::searchFolders() const { return {}; }
std::string Movies::checkPs1Image(const std::string&) { return {}; }
const std::vector<Movies::Entry>& Movies::gallery() {
    // Static because the caller gets a reference, which has to outlive the call.
    static const std::vector<Entry> none;
    return none;
}

} // namespace vyr::platform
