/*
 * Lays out the game's sounds once from constant tables and turns a row of that list into 16-bit
 * samples by plain arithmetic. allSounds puts the effects first, then each house's advisor lines
 * and unit voices, then the rows with the E_ prefixes. A row's position is its number, so
 * inserting or moving a table entry renumbers what follows. synthesise needs only the row it is
 * given: the voice picks the formula, pitch scales it, and tune seeds the noise and chooses notes
 * or syllables, so equal rows give equal samples.
 */
#include "sampledata/sounds.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

// An effect has no tune of its own: allSounds gives it the row's position, so two effects with the
// same voice still start from different noise.
struct Effect {
    std::string_view name;
    Voice voice;
    double seconds, pitch;
};

constexpr Effect kEffects[] = {
    {"BUTTON", Voice::Click, 0.07, 900},       {"S_LMG", Voice::Burst, 0.3, 1500},
    {"S_TANKGUN", Voice::Cannon, 0.45, 110},   {"S_HOWITZER", Voice::Cannon, 0.8, 70},
    {"S_MISSILE", Voice::Launch, 0.7, 500},    {"S_GRENADE", Voice::Launch, 0.3, 260},
    {"S_PLASMA", Voice::Sweep, 0.6, 700},      {"S_SONIC", Voice::Sweep, 0.9, 220},
    {"S_BOMBFALL", Voice::Fall, 0.7, 1300},    {"S_BANG1", Voice::Blast, 0.6, 320},
    {"S_BANG2", Voice::Blast, 0.9, 240},       {"S_BANG3", Voice::Blast, 1.3, 170},
    {"S_BIGBANG", Voice::Blast, 2.4, 90},      {"S_BUILDDIE", Voice::Blast, 1.6, 130},
    {"S_WALLDIE", Voice::Blast, 0.5, 420},     {"S_ROCKHIT", Voice::Blast, 0.5, 380},
    {"S_GRENHIT", Voice::Blast, 0.5, 460},     {"S_SHELLHIT", Voice::Blast, 0.4, 520},
    {"S_PLASHIT", Voice::Blast, 0.8, 600},     {"S_GASHIT", Voice::Launch, 0.9, 180},
    {"S_BLOOM", Voice::Blast, 1.2, 210},       {"S_SPICEMOUND", Voice::Blast, 1.2, 200},
    {"S_THUMP", Voice::Beat, 0.5, 60},         {"S_WORMEAT", Voice::Blast, 1.5, 80},
    {"S_CRATE", Voice::Chime, 0.5, 700},       {"S_MANDYING1", Voice::Cry, 0.5, 420},
    {"S_MANDYING2", Voice::Cry, 0.45, 390},    {"S_MANDYING3", Voice::Cry, 0.6, 360},
    {"S_MANDYING4", Voice::Cry, 0.4, 450},     {"S_MANDYING5", Voice::Cry, 0.55, 340},
    {"S_MANDYING6", Voice::Cry, 0.5, 480},     {"S_MANDYING7", Voice::Cry, 0.65, 330},
    {"S_MANDYING8", Voice::Cry, 0.4, 410},     {"S_MANDYING9", Voice::Cry, 0.5, 370},
    {"S_CRUSHMAN", Voice::Blast, 0.3, 700},    {"S_STEALTHUP", Voice::Sweep, 0.8, 900},
    {"S_STEALTHDOWN", Voice::Sweep, 0.8, 450}, {"S_BUILDCONC", Voice::Blast, 0.35, 150},
    {"S_BUILDUP", Voice::Hum, 1.4, 90},        {"S_MONEYTICK", Voice::Tick, 0.04, 2200},
    {"S_SCORETICK", Voice::Tick, 0.05, 1700},  {"S_ICONSCROLL", Voice::Tick, 0.08, 800},
    {"S_ENDSCROLL", Voice::Click, 0.1, 300},   {"S_CHATMSG", Voice::Chime, 0.25, 1200},
    {"S_RADARONLINE", Voice::Sweep, 0.7, 500}, {"S_RADAROFFLINE", Voice::Sweep, 0.7, 350},
    {"S_POWERUP", Voice::Hum, 0.9, 130},       {"S_POWERDOWN", Voice::Hum, 0.9, 70},
};

// What the advisor says: one phrase of chimes for each line, in the voice of the house.
constexpr std::string_view kLines[] = {
    "BUILDREADY",    "UNITREADY",   "BUILDING",      "TRAINING",    "ONHOLD",      "CANCELLED",
    "BUILDUPGRADE",  "NEWOPTIONS",  "LOWPOWER",      "LOWMONEY",    "SILOSNEEDED", "CANTBUILD",
    "CANTDEPLOY",    "SELL",        "PRIMARY",       "GUARDING",    "RETREAT",     "GAMESAVED",
    "GAMELOADED",    "MISSIONWON",  "MISSIONFAILED", "UNDERATTACK", "HARVATTACK",  "UNITLOST",
    "BUILDINGLOST",  "WORMATTACK",  "WORMSIGN",      "CAPTURE",     "REINFORCE",   "REPAIRUNIT",
    "UNITREPAIRED",  "FRIGATEIN1",  "FRIGATEIN2",    "FRIGATEIN3",  "FRIGATEIN4",  "FRIGATEIN5",
    "DEATHPREPPING", "DEATHREADY",  "DEATHLAUNCHED", "PORTORDER",   "REPAIR",      "RADARONLINE",
    "RADAROFFLINE",  "ENEMYSIGHTED"};

// The prefixes must differ between houses, or the later house's rows would be dropped as
// duplicates. The pitch is the advisor's; the units' voices are derived from it.
constexpr struct {
    std::string_view advisor, units;
    double pitch;
} kHouseVoices[] = {{"S_", "S_VL_", 520}, {"M_", "M_MK_", 390}, {"I_", "I_IV_", 460}};

std::vector<SoundRow> allSounds() {
    std::vector<SoundRow> rows;
    // The first row with a name wins. S_RADARONLINE is both an effect and an advisor line of the
    // S_ house, so the sweep stays, the chimes are dropped and later rows move up.
    const auto add = [&](SoundRow row) {
        if (std::ranges::find(rows, row.name, &SoundRow::name) == rows.end()) rows.push_back(std::move(row));
    };
    for (const Effect& effect : kEffects)
        add({std::string(effect.name), effect.voice, effect.seconds, effect.pitch,
             static_cast<int>(rows.size())});
    for (const auto& house : kHouseVoices) {
        // The tune is the line's index, not the row's, so the three houses play the same phrase
        // for a line and differ only in pitch.
        for (std::size_t i = 0; i < std::size(kLines); ++i)
            add({std::string(house.advisor).append(kLines[i]), Voice::Chime, 0.9, house.pitch,
                 static_cast<int>(i)});
        // Twelve rows for each house, pitched below its advisor: 520 Hz becomes about 173 Hz for
        // INF_ and 130 Hz for VEH_.
        for (const std::string_view who : {"INF_", "VEH_"}) {
            for (const std::string_view what : {"REP", "CON"}) {
                for (int i = 1; i <= 3; ++i)
                    add({std::string(house.units).append(who).append(what) + std::to_string(i), Voice::Radio,
                         0.55, who == "INF_" ? house.pitch / 3 : house.pitch / 4,
                         static_cast<int>(rows.size())});
            }
        }
    }
    for (const std::string_view name : {"E_ISEL", "E_ICONF", "E_VSEL", "E_VCONF"}) {
        for (int i = 1; i <= 3; ++i)
            add({std::string(name) + std::to_string(i), Voice::Radio, 0.55, 100,
                 static_cast<int>(rows.size())});
    }
    return rows;
}

// The same everywhere: no library generator, whose results may differ.
class Noise {
public:
    // The multiplication drives neighbouring seeds such as 17 and 18 far apart. Unsigned
    // arithmetic wraps, so the sequence is defined for every seed.
    explicit Noise(std::uint32_t seed) : state(seed * 2654435761u + 1) {}
    double next() {
        state = state * 1664525u + 1013904223u;
        // The top 24 bits give 0 to 16777215; divided by 2^23 and lowered by 1 they cover -1 up
        // to, but not including, 1.
        return static_cast<double>(state >> 8) / 8388608.0 - 1;
    }

private:
    std::uint32_t state;
};

constexpr double kTurn = 2 * std::numbers::pi;
// Steps of a mild scale, in semitones.
constexpr int kScale[] = {0, 3, 5, 7, 10, 12, 15, 17};

// Gives the factor for a step of the scale. The mask wraps large steps: step 11 reads entry 3,
// which is 7 semitones or about 1.5 times the pitch.
double note(int step) {
    return std::exp2(kScale[step & 7] / 12.0);
}

} // namespace

// Built on the first call and kept, so the reference stays valid and numbers cannot change during
// a run.
const std::vector<SoundRow>& soundRows() {
    static const std::vector<SoundRow> rows = allSounds();
    return rows;
}

int soundNumber(std::string_view name) {
    const auto& rows = soundRows();
    const auto found = std::ranges::find(rows, name, &SoundRow::name);
    return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
}

// Computes one sample per pass. The angles and filter values outlive the pass, so a formula may
// use each of them only once per sample, or its pitch would come out wrong.
std::vector<std::int16_t> synthesise(const SoundRow& row, int samplesPerSecond) {
    // Rounded down: 0.07 seconds at 22050 samples a second gives 1543. A count of zero skips the
    // loop, so nothing is divided by it.
    const int count = static_cast<int>(row.seconds * samplesPerSecond);
    std::vector<std::int16_t> samples(static_cast<std::size_t>(count));
    Noise noise(static_cast<std::uint32_t>(row.tune + 17));
    double phase = 0, second = 0, low = 0, lower = 0;
    for (int i = 0; i < count; ++i) {
        const double t = static_cast<double>(i) / samplesPerSecond, part = static_cast<double>(i) / count;
        // Ramps up over the first 40 samples and down over the last 200, so that a sound neither
        // starts nor stops with a click.
        const double fade = std::min({1.0, i / 40.0, (count - i) / 200.0});
        const auto turn = [&](double& angle, double pitch) {
            // Adding up the angle keeps the wave continuous while the pitch slides; computing it
            // from the time and the current pitch would make it jump.
            angle += kTurn * pitch / samplesPerSecond;
            return std::sin(angle);
        };
        // Noise below a pitch: two simple filters in a row.
        const auto rumble = [&](double pitch) {
            // Capped at 1, where the filters let the noise through unchanged; a larger share would
            // overshoot.
            const double share = std::min(1.0, kTurn * pitch / samplesPerSecond);
            low += share * (noise.next() - low);
            lower += share * (low - lower);
            return lower;
        };
        double value = 0;
        switch (row.voice) {
        case Voice::Click:
            value = 0.5 * turn(phase, row.pitch) * std::exp(-9 * part) +
                    0.3 * noise.next() * std::exp(-40 * part);
            break;
        case Voice::Tick: value = 0.35 * turn(phase, row.pitch) * std::exp(-6 * part); break;
        case Voice::Shot: value = rumble(3000) * std::exp(-7 * part); break;
        case Voice::Burst:
            // The remainder restarts the decay at each quarter of the sound, which makes four
            // shots.
            value = 1.3 * rumble(row.pitch * 1.6) * std::exp(-7 * std::fmod(part * 4, 1));
            break;
        case Voice::Cannon:
            // The tone starts at three times its pitch and drops quickly: 110 Hz begins at 330 and
            // is near 128 after a tenth of the sound.
            value = 0.7 * turn(phase, row.pitch * (1 + 2 * std::exp(-25 * part))) * std::exp(-5 * part) +
                    1.2 * rumble(1400) * std::exp(-9 * part);
            break;
        case Voice::Launch:
            // The square root moves the loudest point forward to a quarter of the length, while
            // the filter opens to four times the pitch.
            value = 1.6 * rumble(row.pitch * (1 + 3 * part)) * std::sin(std::numbers::pi * std::sqrt(part));
            break;
        case Voice::Fall: value = 0.35 * turn(phase, row.pitch * (1 - 0.6 * part)); break;
        case Voice::Blast:
            // The filter closes from 3.4 times the pitch to about 0.4 times, so the noise darkens
            // as it fades. A low tone settling at 45 Hz gives it weight.
            value = 3.2 * rumble(row.pitch * (0.4 + 3 * std::exp(-6 * part))) * std::exp(-4 * part) +
                    0.5 * turn(phase, 45 + row.pitch / 5 * std::exp(-8 * part)) * std::exp(-6 * part);
            break;
        case Voice::Sweep:
            value = 0.3 * turn(phase, row.pitch * (1 + part)) +
                    0.2 * turn(second, row.pitch * 1.503 * (1 + part));
            break;
        case Voice::Hum:
            value = 0.3 * turn(phase, row.pitch * (0.7 + 0.5 * part)) +
                    0.2 * turn(second, row.pitch * 2.01 * (0.7 + 0.5 * part)) + 0.3 * rumble(500);
            break;
        case Voice::Chime: {
            const int step = static_cast<int>(part * 4);
            // The shift binds tighter than the exclusive or, so step 0 gives 0 and every phrase
            // opens on the row's own pitch. Tune 5 then gives 10, 10 and 14, masked to 2, 2 and 6:
            // 0, 5, 5 and 15 semitones.
            const double pitch = row.pitch * note(row.tune >> step ^ (step * 3 + row.tune));
            value = (0.32 * turn(phase, pitch) + 0.14 * turn(second, 2.99 * pitch)) *
                    std::exp(-2.5 * std::fmod(part * 4, 1));
            break;
        }
        case Voice::Radio: {
            // A buzz through two formants that change with each syllable.
            const int syllable = static_cast<int>(part * 3) + row.tune;
            const double pitch = row.pitch * (1 + 0.12 * std::sin(3 * t + row.tune));
            // Advanced by hand because the sixteen partials need the angle itself; whole multiples
            // of one angle stay in step with each other.
            phase += kTurn * pitch / samplesPerSecond;
            const double first = 420 + 90 * (syllable % 5), next = 1100 + 230 * (syllable % 4);
            for (int partial = 1; partial <= 16; ++partial) {
                const double f = partial * pitch;
                // Partials near the two formants are loudest: the gain peaks at 1 around the first
                // and 0.6 around the second and falls off on both sides.
                const double gain =
                    1 / (1 + std::pow((f - first) / 120, 2)) + 0.6 / (1 + std::pow((f - next) / 160, 2));
                value += 0.3 * gain * std::sin(partial * phase);
            }
            // Falls to zero at each third of the sound, exactly where the formants change, so the
            // change is not heard as a click.
            value *= std::sqrt(std::abs(std::sin(std::numbers::pi * std::fmod(part * 3, 1))));
            value += 0.03 * noise.next();
            break;
        }
        case Voice::Cry:
            value = (0.35 * turn(phase, row.pitch * (1.2 - 0.5 * part)) +
                     0.2 * turn(second, 2.4 * row.pitch * (1.2 - 0.5 * part))) *
                    std::sin(std::numbers::pi * part);
            break;
        case Voice::Beat:
            value = 0.9 * turn(phase, row.pitch * (1 + std::exp(-20 * part))) * std::exp(-6 * part);
            break;
        }
        // Some formulas can exceed 1. Clamping first keeps the result within about 32111 either
        // way, so the cast to 16 bits cannot overflow.
        samples[static_cast<std::size_t>(i)] =
            static_cast<std::int16_t>(std::clamp(value * fade, -0.98, 0.98) * 32767);
    }
    return samples;
}

} // namespace sampledata
