// The lines "key = value" of a pack.ini; keys in lower case. Comments and "[...]" lines mean nothing.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::render {

std::vector<std::pair<std::string, std::string>> packSettings(std::string_view text);

} // namespace vyr::render
