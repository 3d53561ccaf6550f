// The music: one short piece for each track the game asks for, made to be played round and round.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace sampledata {

struct TrackRow {
    std::string_view file;  // without its ending
    int beatsAMinute, bars; // of four beats
    int root;               // semitones above A
    bool minor;
    double drums, pad, lead; // how loud
    int seed;
};
std::span<const TrackRow> trackRows();

inline constexpr int kMusicRate = 22050;
std::vector<std::int16_t> compose(const TrackRow& track);

} // namespace sampledata
