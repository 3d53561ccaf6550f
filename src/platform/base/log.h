// The log file: every SDL_Log line of an interactive run, and a last line when the program crashes.
#pragma once

#include <string>

namespace vyr::platform {

// Opens "corvane.log" in the folder; the last run's file becomes "corvane.prev.log". Only the first call
// acts.
void startLogFile(const std::string& dir, const std::string& header);

} // namespace vyr::platform
