#include "platform/sound/music.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/data/sound_file.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace vyr::platform {

namespace names = formats::names;

namespace {
constexpr std::string_view kExtension = ".aud";
} // namespace

MusicPlayer::MusicPlayer(const std::string& dataDir)
    : random_(static_cast<std::uint32_t>(SDL_GetTicks()) ^ 0x9e3779b9u) {
    const std::string folder = formats::dataSubdir(dataDir, names::kMusic);
    for (const auto& [lower, file] : formats::indexFolder(folder))
        if (lower.ends_with(kExtension)) tracks_[lower] = folder + "/" + file;
}

bool MusicPlayer::trackForHouse(int house, std::string_view file) {
    const std::string lower = formats::lowerCase(file);
    return std::ranges::contains(names::kSharedTracks, lower) ||
           std::ranges::contains(names::kHouseTracks, std::pair<int, std::string_view>(house, lower));
}

void MusicPlayer::play(const std::string& track, int house) {
    house_ = house;
    changed_ = true;
    wanted_.clear();
    wanted_ = track == "*" ? pickRandom() : formats::lowerCase(track);
}

void MusicPlayer::stop() {
    wanted_.clear();
    changed_ = true;
}

// Another track than the wanted one, if the house has another.
std::string MusicPlayer::pickRandom() {
    std::vector<std::string> names;
    for (const auto& [file, path] : tracks_)
        if (trackForHouse(house_, file)) names.push_back(file.substr(0, file.size() - kExtension.size()));
    if (names.size() > 1) std::erase(names, wanted_);
    if (names.empty()) return wanted_;
    random_ = random_ * 214013 + 2531011;
    return names[(random_ >> 16 & 0x7fff) % names.size()];
}

void MusicPlayer::silenceForMovie(Audio& audio, const char* reason) {
    if (!silenced_)
        SDL_Log("Music: paused for movie %s (was %s)", reason, wanted_.empty() ? "silent" : wanted_.c_str());
    silenced_ = true;
    wanted_.clear();
    changed_ = false;
    audio.stopMusic();
}

void MusicPlayer::update(Audio& audio, float volume) {
    silenced_ = false;
    if (!audio.open()) return;
    if (volume != lastVolume_) audio.setMusicVolume(volume);
    lastVolume_ = volume;
    if (!changed_) {
        if (wanted_.empty() || audio.musicPlaying()) return;
        if (house_ >= 0) wanted_ = pickRandom();
    }
    changed_ = false;
    audio.stopMusic();
    if (!wanted_.empty() && !start(audio, volume)) wanted_.clear(); // else it would be tried every frame
}

bool MusicPlayer::start(Audio& audio, float volume) {
    if (tracks_.empty()) return false;
    const auto found = tracks_.find(wanted_ + std::string(kExtension));
    if (found == tracks_.end()) {
        SDL_Log("Music: %s.aud not found", wanted_.c_str());
        return false;
    }
    try {
        audio.playMusic(formats::loadAud(found->second), volume);
    } catch (const std::exception& error) {
        SDL_Log("Music: %s", error.what());
        return false;
    }
    if (!audio.musicPlaying()) {
        SDL_Log("Music: %s.aud cannot be played", wanted_.c_str());
        return false;
    }
    SDL_Log("Music: %s.aud%s", wanted_.c_str(), house_ < 0 ? " (looped)" : " (then random house tracks)");
    return true;
}

} // namespace vyr::platform
