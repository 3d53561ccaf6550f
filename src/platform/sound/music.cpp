/*
 * Plays one music track at a time from the .aud files of the data folder. play and stop leave
 * their request in wanted_ and changed_; update turns it into sound: it stops the old track, has
 * the new one decoded on another thread and hands the clip to Audio once it is ready. When a track
 * ends, update picks the next one for the house, or starts the same one again for house -1.
 */
#include "platform/sound/music.h"

#include "formats/data/files.h"
#include "formats/data/names.h"
#include "formats/data/sound_file.h"
#include "formats/text/folders.h"
#include "formats/text/text_tools.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <chrono>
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
    // Cleared first, so that pickRandom has no track to leave out and may choose the one that
    // plays now.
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
    // With tracks a, b and c and wanted_ b, the choice is between a and c; a sole candidate is
    // kept, even if it has just played.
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
    // Drops a request that update has not taken up yet; a decode still running is discarded in
    // startLoaded, as wanted_ is empty.
    changed_ = false;
    audio.stopMusic();
}

void MusicPlayer::update(Audio& audio, float volume) {
    silenced_ = false;
    if (!audio.open()) return;
    if (volume != lastVolume_) audio.setMusicVolume(volume);
    lastVolume_ = volume;
    if (loading_.valid()) {
        // Polls without waiting. While a decode runs, newer requests stay in changed_ and wanted_,
        // so load never overwrites a running future, whose assignment would block.
        if (loading_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        startLoaded(audio);
    }
    if (!changed_) {
        if (wanted_.empty() || audio.musicPlaying()) return;
        if (house_ >= 0) wanted_ = pickRandom();
    }
    changed_ = false;
    audio.stopMusic();
    if (!wanted_.empty()) load();
}

// A long track takes several frames to decode.
void MusicPlayer::load() {
    const auto found = tracks_.find(wanted_ + std::string(kExtension));
    if (found != tracks_.end()) {
        loading_ = std::async(std::launch::async, formats::loadAud, found->second);
        return;
    }
    if (!tracks_.empty()) SDL_Log("Music: %s.aud not found", wanted_.c_str());
    wanted_.clear();
}

void MusicPlayer::startLoaded(Audio& audio) {
    std::string problem = wanted_ + ".aud cannot be played";
    try {
        const formats::AudClip clip = loading_.get();
        if (changed_ || wanted_.empty()) return; // something else is wanted by now
        audio.playMusic(clip, lastVolume_);
    } catch (const std::exception& error) {
        problem = error.what();
    }
    if (audio.musicPlaying()) {
        SDL_Log("Music: %s.aud%s", wanted_.c_str(), house_ < 0 ? " (looped)" : " (then random house tracks)");
        return;
    }
    SDL_Log("Music: %s", problem.c_str());
    // changed_ here means that the decode threw after a new request came; wanted_ then names the
    // new track and must stay.
    if (!changed_) wanted_.clear(); // else it would be tried again in every frame
}

} // namespace vyr::platform
