#pragma once

#include <cstdlib>
#include <string>

namespace vyr::platform {

// Empty when the variable is not set.
inline std::string environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}
// A setting that a variable may replace for one run.
inline std::string environmentOr(const char* name, const std::string& setting) {
    const std::string value = environment(name);
    return value.empty() ? setting : value;
}
// Switched on: set, and not to something that begins with "0".
inline bool environmentFlag(const char* name) {
    const std::string value = environment(name);
    return !value.empty() && value[0] != '0';
}

} // namespace vyr::platform
