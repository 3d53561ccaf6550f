// Every sound of the sample game: effects, the advisor's lines for three houses, the units' voices. A sound's
// number in the rules file is its place in this list.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace sampledata {

enum class Voice : std::uint8_t {
    Click,  // short and dry
    Tick,   // softer
    Shot,   // a crack with a short tail
    Burst,  // several shots in a row
    Cannon, // a thump
    Launch, // a rising hiss
    Fall,   // a falling whistle
    Blast,  // noise that sinks and dies away
    Sweep,  // a tone that slides
    Hum,    // machinery
    Chime,  // a few notes, the advisor's
    Radio,  // a short phrase of formants, a unit's
    Cry,
    Beat, // a slow drum
};

struct SoundRow {
    std::string name;
    Voice voice = Voice::Click;
    double seconds = 0.2;
    double pitch = 440; // Hz
    int tune = 0;       // which notes or syllables
};
const std::vector<SoundRow>& soundRows();
int soundNumber(std::string_view name); // -1: none; the name may be empty

std::vector<std::int16_t> synthesise(const SoundRow& row, int samplesPerSecond);

} // namespace sampledata
