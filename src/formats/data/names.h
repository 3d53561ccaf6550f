// Every word and file name that must match the older game's files.
#pragma once

#include <string_view>

namespace vyr::formats::names {

inline constexpr std::string_view kStealthUnit = "Stealth Raider";
inline constexpr std::string_view kGrenadier = "Grenadier";

} // namespace vyr::formats::names
