// Notices when the main thread stops finishing frames and writes to the log what it was doing. It reports
// and never acts.
#pragma once

#include <string>

namespace vyr::platform::watchdog {

void beat();                  // a frame is finished
void phase(const char* name); // what comes now; a constant text, kept by address
void setInfo(const std::string& text);
void start();
void stop();

} // namespace vyr::platform::watchdog
