// Switches for tests and tuning, from environment variables.
#pragma once

#include <cstdlib>
#include <string_view>

namespace vyr::render3d {

// Empty when it is not set.
inline std::string_view environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}
inline bool isSet(const char* name) { // to anything
    return std::getenv(name) != nullptr;
}
inline bool isOne(const char* name) { // to a text that begins with 1
    return environment(name).starts_with('1');
}

// Models move evenly from one picture of the older game to the next.
inline bool smoothAnimation() {
    static const bool on = !environment("VYR_MODERN_ANIM").starts_with('0');
    return on;
}
// Shows the ground and the buildings alone.
inline bool hidesUnits() {
    static const bool hidden =
        !environment("VYR_HIDE_UNITS").empty() && !environment("VYR_HIDE_UNITS").starts_with('0');
    return hidden;
}

} // namespace vyr::render3d
