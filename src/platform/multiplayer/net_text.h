#pragma once

#include <string>

namespace vyr::platform {

// Shows an English message of the network code in the player's language, with the names and numbers in it.
std::string trNet(const std::string& text);

} // namespace vyr::platform
