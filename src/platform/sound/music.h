// Background music, one track at a time. Requests take effect at the next update. Main thread only.
#pragma once

#include "formats/data/sound_file.h"
#include "platform/sound/audio.h"

#include <cstdint>
#include <future>
#include <map>
#include <string>
#include <string_view>

namespace vyr::platform {

class MusicPlayer {
public:
    MusicPlayer() = default; // no tracks: plays nothing
    explicit MusicPlayer(const std::string& dataDir);

    // A track's file name without its extension; "*" takes any that suits the house. Random tracks of the
    // house follow; with house -1 the track is repeated.
    void play(const std::string& track, int house);
    void setHouse(int house) { house_ = house; } // for what follows the track that plays
    void stop();
    void silenceForMovie(Audio& audio, const char* reason); // until the next request
    void update(Audio& audio, float volume);

    static bool trackForHouse(int house, std::string_view file);

private:
    std::string pickRandom();
    void load();
    void startLoaded(Audio& audio);

    std::map<std::string, std::string> tracks_; // lower-cased file name to path
    std::string wanted_;                        // lower-cased, without ".aud"; empty: silence
    int house_ = -1;
    bool changed_ = false;
    bool silenced_ = false; // since the last update
    float lastVolume_ = -1;
    std::uint32_t random_ = 0;
    std::future<formats::AudClip> loading_; // the wanted track, unless that changed
};

} // namespace vyr::platform
