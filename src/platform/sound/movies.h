// Films: the queue and the one that plays.
#pragma once

#include "platform/app/settings.h"
#include "platform/sound/audio.h"

#include <SDL3/SDL_events.h>
#include <SDL3/SDL_render.h>

#include <string>

namespace vyr::platform {

class Movies {
public:
    Movies(SDL_Renderer*, const Settings&) {}

    void setData(const std::string& /*dataDir*/) {}
    bool playing() const { return false; } // one plays or waits
    bool play(const std::string& /*name*/, int /*house*/, bool /*skippable*/) { return false; }
    bool playFile(const std::string& /*path*/) { return false; }
    void queue(const std::string& /*name*/, int /*house*/) {}
    void handleEvent(const SDL_Event&) {}
    void render() {}

    Audio* audio = nullptr; // not owned; null: silent
    std::string moviesDir;
    std::string ps1Image;
};

} // namespace vyr::platform
