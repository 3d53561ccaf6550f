// Numbers as users write them: leading blanks and a sign are fine, whatever follows the digits is ignored.
#pragma once

#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string>

namespace vyr::platform {

inline std::optional<int> intFrom(const std::string& text) {
    char* end = nullptr;
    const long value = std::strtol(text.c_str(), &end, 10);
    const bool inRange = value >= std::numeric_limits<int>::min() && value <= std::numeric_limits<int>::max();
    return end != text.c_str() && inRange ? std::optional(static_cast<int>(value)) : std::nullopt;
}

inline std::optional<double> realFrom(const std::string& text) {
    char* end = nullptr;
    const double value = std::strtod(text.c_str(), &end);
    return end != text.c_str() && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// "44,0,44,21": left, top, right and bottom, in points.
inline std::optional<std::array<float, 4>> insetsFrom(const std::string& text) {
    std::array<float, 4> edges{};
    const int read = std::sscanf(text.c_str(), "%f,%f,%f,%f", &edges[0], &edges[1], &edges[2], &edges[3]);
    for (const float edge : edges)
        if (read != 4 || !std::isfinite(edge)) return {};
    return edges;
}

} // namespace vyr::platform
