// Downloads from the command line. Each mode runs to its end and returns the program's exit code.
#pragma once

#include <functional>
#include <string>

namespace vyr::platform {

using TextSink = std::function<void(const std::string&)>; // one line each

// Fetches one file, to see whether and how that works on this machine.
int httpGetToFile(const std::string& url, const std::string& file, const TextSink& print);

} // namespace vyr::platform
