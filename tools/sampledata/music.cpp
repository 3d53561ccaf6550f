/*
 * Turns a row of the track table into a loop of 16-bit samples, wholly by arithmetic. compose
 * walks the bars, adds a held chord, then bass, lead and drums on the half beats, and mixes them
 * as floats in one Mixer as long as the piece, before squeezing the sum into range. Notes and drum
 * noise draw on the same random state, so a draw that is added, dropped or moved alters what
 * follows it, while the same row gives the same piece again.
 */
#include "sampledata/music.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

constexpr TrackRow kTracks[] = {
    {"OPTIONS", 76, 8, 0, true, 0, 0.9, 0.5, 1},      {"SCORE", 92, 8, 3, false, 0.3, 0.7, 0.7, 2},
    {"VELAGAIN", 100, 8, 2, false, 0.7, 0.6, 0.7, 3}, {"MORV_BAT", 112, 8, 7, true, 1, 0.6, 0.6, 4},
    {"RISEMORV", 96, 8, 5, true, 0.8, 0.8, 0.5, 5},   {"ENTILVAR", 104, 8, 9, true, 0.7, 0.5, 0.8, 6},
    {"SORVATAK", 116, 8, 0, true, 1, 0.5, 0.7, 7},    {"FIGHTPWR", 120, 8, 4, true, 1, 0.5, 0.8, 8},
    {"LANDSAND", 84, 8, 2, true, 0.4, 0.9, 0.5, 9},   {"SPICESCT", 88, 8, 7, false, 0.5, 0.8, 0.6, 10},
    {"UNDERCON", 96, 8, 10, true, 0.7, 0.7, 0.6, 11}, {"WAITGAME", 72, 6, 5, true, 0.2, 1, 0.4, 12},
    {"SOLDAPPR", 108, 8, 0, true, 0.9, 0.6, 0.6, 13}, {"PLOTTING", 80, 6, 8, true, 0.3, 0.9, 0.6, 14},
    {"ROBOTIX", 124, 8, 3, true, 0.9, 0.4, 0.9, 15},  {"DALVIS", 90, 8, 1, true, 0.6, 0.8, 0.6, 16},
    {"AMBUSH", 118, 8, 6, true, 1, 0.5, 0.7, 17},
};

constexpr int kMinor[] = {0, 2, 3, 5, 7, 8, 10}, kMajor[] = {0, 2, 4, 5, 7, 9, 11};
// Steps of the scale on which each bar's chord stands.
constexpr int kProgressions[][4] = {{0, 5, 3, 4}, {0, 3, 5, 6}, {0, 6, 5, 4}, {0, 2, 3, 5}};

// Counts scale steps up from 110 Hz at root 0, seven to the octave. In minor, step 9 is octave 1,
// place 2, so 3 + 12 = 15 semitones and about 262 Hz. Steps must not be negative, since the
// remainder would then index before the scale.
double pitch(const TrackRow& track, int step) {
    const auto& scale = track.minor ? kMinor : kMajor;
    const int octave = step / 7, place = step % 7;
    return 110 * std::exp2((track.root + scale[place] + 12 * octave) / 12.0);
}

// Adds a note; what sounds past the end comes back at the beginning, so that the piece joins itself.
class Mixer {
public:
    explicit Mixer(std::size_t length) : sum(length) {}

    // Calls the sound once for each sample, with t rising in seconds from 0, and is done with it
    // on return. The drums rely on that order, as they carry state from one sample to the next.
    template<class Sound> void add(double start, double seconds, Sound sound) {
        const auto first = static_cast<std::size_t>(start * kMusicRate);
        const int count = static_cast<int>(seconds * kMusicRate);
        for (int i = 0; i < count; ++i)
            sum[(first + static_cast<std::size_t>(i)) % sum.size()] +=
                static_cast<float>(sound(static_cast<double>(i) / kMusicRate));
    }

    std::vector<float> sum;
};

} // namespace

std::span<const TrackRow> trackRows() {
    return kTracks;
}

std::vector<std::int16_t> compose(const TrackRow& track) {
    const double beat = 60.0 / track.beatsAMinute;
    Mixer mixer(static_cast<std::size_t>(4 * track.bars * beat * kMusicRate));
    std::uint32_t state = static_cast<std::uint32_t>(track.seed) * 2654435761u;
    const auto random = [&](int choices) {
        state = state * 1664525u + 1013904223u;
        return static_cast<int>(state >> 16) % choices;
    };
    const auto& progression = kProgressions[track.seed % 4];
    constexpr double kTurn = 2 * std::numbers::pi;

    for (int bar = 0; bar < track.bars; ++bar) {
        const int chord = progression[bar % 4];
        const double start = 4 * bar * beat;
        for (const int note : {0, 2, 4}) {
            // The chord lasts 4.4 beats in a bar of 4, so it fades out under the next one, and the
            // last bar's tail wraps round to the start.
            const double f = pitch(track, chord + note) * 2, length = 4.4 * beat;
            mixer.add(start, length, [&](double t) {
                const double swell = std::min({1.0, t / 0.5, (length - t) / 0.6});
                return 0.055 * track.pad * swell *
                       (std::sin(kTurn * f * t) + 0.6 * std::sin(kTurn * f * 1.004 * t) +
                        0.25 * std::sin(kTurn * 2 * f * t));
            });
        }
        for (int half = 0; half < 8; ++half) {
            const double at = start + half * beat / 2;
            // Even halves get a bass note without a draw; odd ones get it when the draw out of
            // three is 0.
            if (half % 2 == 0 || random(3) == 0) { // bass
                const double f = pitch(track, chord) / (half == 6 ? 1 : 2);
                mixer.add(at, 0.6 * beat, [&](double t) {
                    return 0.16 * std::exp(-5 * t) *
                           (std::sin(kTurn * f * t) + 0.4 * std::sin(kTurn * 2 * f * t)) *
                           std::min(1.0, t * 200);
                });
            }
            if (random(4) != 0) { // plucked lead
                constexpr int kNotes[] = {0, 2, 4, 7, 9, 4};
                const double f = pitch(track, chord + kNotes[random(6)]) * 4;
                mixer.add(at, 0.9, [&](double t) {
                    return 0.09 * track.lead * std::exp(-4.5 * t) *
                           (std::sin(kTurn * f * t) + 0.35 * std::sin(kTurn * 3 * f * t) * std::exp(-9 * t)) *
                           std::min(1.0, t * 300);
                });
            }
            if (track.drums <= 0) continue;
            if (half % 4 == 0) {
                double phase = 0;
                mixer.add(at, 0.3, [&](double t) {
                    // The frequency falls from 138 towards 48 Hz, so the phase is summed sample by
                    // sample; multiplying the current frequency by t would bend the pitch wrongly.
                    phase += kTurn * (48 + 90 * std::exp(-30 * t)) / kMusicRate;
                    return 0.3 * track.drums * std::exp(-11 * t) * std::sin(phase);
                });
            }
            const bool snare = half % 4 == 2;
            double last = 0;
            mixer.add(at, snare ? 0.2 : 0.05, [&](double t) {
                // Subtracting the last value takes the low part out of the noise.
                const double hiss = random(2000) / 1000.0 - 1, high = hiss - last;
                last = hiss;
                return (snare ? 0.07 : 0.025) * track.drums * std::exp(-(snare ? 18 : 70) * t) * high;
            });
        }
    }
    std::vector<std::int16_t> samples;
    samples.reserve(mixer.sum.size());
    // tanh rounds off loud sums that would not fit the range: 0.5 becomes about 0.54, then about
    // 16100.
    for (const float value : mixer.sum)
        samples.push_back(
            static_cast<std::int16_t>(std::clamp(std::tanh(1.2f * value), -1.0f, 1.0f) * 30000));
    return samples;
}

} // namespace sampledata
