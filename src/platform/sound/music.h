// Background music. Requests take effect at the next update.
#pragma once

#include "platform/sound/audio.h"

#include <string>

namespace vyr::platform {

class MusicPlayer {
public:
    MusicPlayer() = default; // no tracks: plays nothing
    explicit MusicPlayer(const std::string& /*dataDir*/) {}

    void play(const std::string& /*track*/, int /*house*/) {} // house -1: none preferred
    void stop() {}
    void silenceForMovie(Audio&, const char* /*reason*/) {}
    void update(Audio&, float /*volume*/) {}
};

} // namespace vyr::platform
