// Stand-ins for what is still to come say so when they are asked to work.
#pragma once

#include <SDL3/SDL_log.h>

#include <stdexcept>
#include <string>

namespace vyr::platform {

inline int notBuilt(const char* what) { // the exit code of the mode
    SDL_LogError(SDL_LOG_CATEGORY_APPLICATION, "%s: not available in this version yet", what);
    return 1;
}

struct NotBuilt : std::runtime_error {
    explicit NotBuilt(const std::string& what)
        : std::runtime_error(what + ": not available in this version yet") {}
};

} // namespace vyr::platform
