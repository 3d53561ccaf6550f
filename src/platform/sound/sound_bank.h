// The game's sounds by name and number, decoded ahead of use.
#pragma once

#include <string>

namespace vyr::platform {

class SoundBank {
public:
    explicit SoundBank(const std::string& /*dataDir*/) {}

    void startPrefetch() {}
    // A mission's own sounds, empty for none; false when nothing changed.
    bool setOverlay(const std::string& /*folder*/) { return false; }
    int idOf(const std::string& /*name*/) const { return -1; }
    std::string nameOf(int /*sample*/) const { return {}; }          // empty past the last
    std::string sourceOf(const std::string& /*name*/) { return {}; } // file or archive; empty: none
};

} // namespace vyr::platform
