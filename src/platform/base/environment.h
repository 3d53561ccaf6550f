#pragma once

#include "switches/switches.h"

#include <string>

namespace vyr::platform {

// Empty when the variable is not set.
inline std::string environment(SwitchName name) {
    return std::string(switchText(name));
}
// A setting that a variable may replace for one run.
inline std::string environmentOr(SwitchName name, const std::string& setting) {
    const std::string value = environment(name);
    return value.empty() ? setting : value;
}

} // namespace vyr::platform
