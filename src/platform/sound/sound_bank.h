// The game's sounds by name and number, decoded ahead of use by a thread of its own. Numbers hold until the
// overlay changes. Main thread only.
#pragma once

#include <string>

namespace vyr::formats {
struct AudClip;
}

namespace vyr::platform {

class SoundBank {
public:
    explicit SoundBank(const std::string& dataDir);
    ~SoundBank();
    SoundBank(const SoundBank&) = delete;
    SoundBank& operator=(const SoundBank&) = delete;

    int idOf(const std::string& name) const; // exact; -1: unknown
    std::string nameOf(int sample) const;    // empty past the last
    // Null when there is none; stays valid as long as the bank.
    const formats::AudClip* clip(int sample);
    std::string sourceOf(const std::string& name); // file or archive; empty: none

    // A mission's own sounds, empty for none; false when nothing changed.
    bool setOverlay(const std::string& folder);
    void startPrefetch(); // after the bank was made and whenever the overlay changed
    void stopPrefetch();
};

} // namespace vyr::platform
