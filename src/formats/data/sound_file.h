// Sounds: WAV files, the older game's compressed .AUD files, and its archive of many WAV files.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vyr::formats {

struct AudClip {
    std::uint32_t rate = 0;     // samples a second for each channel
    std::uint32_t channels = 1; // or 2: left and right take turns
    std::vector<std::int16_t> samples;
};

AudClip parseAud(std::span<const std::uint8_t> bytes);
AudClip loadAud(const std::string& path);
AudClip parseWav(std::span<const std::uint8_t> bytes);

// Four bits a sample, each the difference to the one before.
struct ImaAdpcmState {
    std::int32_t predictor = 0; // the last sample
    std::int32_t stepIndex = 0;

    std::int16_t decode(int code);
};

// Keeps the whole file; a clip is decoded each time it is asked for. Names are matched without regard to
// case.
struct SoundArchive {
    struct Entry {
        std::uint32_t offset = 0, size = 0;
    };
    std::vector<std::uint8_t> bytes;
    std::unordered_map<std::string, Entry> entries; // by lower-cased name

    static SoundArchive parse(std::vector<std::uint8_t> file);
    static SoundArchive load(const std::string& path);
    bool contains(std::string_view name) const;
    AudClip clip(std::string_view name) const; // throws when there is none
};

} // namespace vyr::formats
