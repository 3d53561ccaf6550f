/*
 * Holds the program's own version, which the update check compares with the release's.
 */
#pragma once

namespace vyr::platform {

inline const char* appVersion() {
    return "0.0.5";
}

} // namespace vyr::platform
