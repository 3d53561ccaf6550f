// The game's sounds by name and number, decoded ahead of use by a thread of its own. Numbers hold until the
// overlay changes. Main thread only.
#pragma once

#include "formats/archives/ps1_speech.h"
#include "formats/data/sound_file.h"

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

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

private:
    // Where a sound's clip is: a name to look for in all sources, or the one file.
    struct Sample {
        std::string name;
        std::string file;
        bool isPath = false;
    };
    struct Table {
        std::vector<Sample> samples;
        std::unordered_map<std::string, int> index; // by name, the first of equals

        void add(Sample sample);
    };
    struct Resolved {
        std::optional<formats::AudClip> clip;
        std::string source;
    };

    Table loadTable(const std::string& path) const;
    void findHouseVoices();
    const Resolved& resolve(const Sample& sample);
    Resolved find(const Sample& sample);

    std::string dataDir_;
    std::string voicesDir_; // of the language in use; empty: none
    bool log_ = false;
    std::vector<Sample> houseVoices_; // lines that come with the program, by name
    Table baseTable_;
    Table table_; // written only while no thread runs
    std::optional<formats::SoundArchive> archive_;
    std::optional<formats::SoundArchive> voices_; // of the language in use
    std::string overlay_;
    std::optional<formats::SoundArchive> overlayArchive_;

    std::mutex mutex_; // guards the clips and the disc
    formats::ps1::SpeechBanks ps1Speech_;
    std::map<std::string, Resolved> clips_;
    std::thread thread_;
    std::atomic<bool> stop_ = false;
};

} // namespace vyr::platform
