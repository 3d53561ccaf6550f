// Which sounds play, on which channel and how loud, and the queue of spoken lines. Knows neither files nor
// devices: whatever makes the sound implements SoundOutput. No part of a game's state.
#pragma once

#include "game/world/types.h"

#include <array>
#include <unordered_map>
#include <vector>

namespace vyr::game {

inline constexpr int kSoundChannels = 6;
inline constexpr int kSpeechChannel = 0; // the others carry effects
inline constexpr int kPanMiddle = 64;    // of 0 left to 127 right

class SoundOutput {
public:
    virtual ~SoundOutput() = default;
    virtual bool busy(int channel) const = 0;
    virtual int sample(int channel) const = 0; // last started there, like its volume
    virtual int volume(int channel) const = 0;
    virtual void start(int channel, int sample, int pan, int volume) = 0; // in place of what plays there
};

// The part of the map on the screen, in world pixels.
struct SoundView {
    i32 x = 0, y = 0;
    i32 width = 0, height = 0;
};

class SoundSystem {
public:
    // --- Effects -------------------------------------------------------------------------------------------
    enum class WhenBusy {
        TakeQuietest, // channel
        Refuse,
        TakeQuieter, // the quietest channel, when it is quieter than the new sound
    };
    // These return the channel, or -1 when the sound does not play. Volumes go from 0 to 100.
    static int startSample(SoundOutput& out, int sample, int pan, int volume, int first, int last,
                           WhenBusy whenBusy);
    // A click of the interface: in the middle, on any channel.
    static int playPlain(SoundOutput& out, int sample, int volume) {
        return startSample(out, sample, kPanMiddle, volume, 0, kSoundChannels - 1, WhenBusy::TakeQuietest);
    }
    // A sound on the map fades over `range` cells, as a rule the map's width.
    static int playAt(SoundOutput& out, int sample, int cellX, int cellY, const SoundView& view, int range,
                      int volume);
    static bool playing(const SoundOutput& out, int sample);

    struct Mix {
        int pan = kPanMiddle; // far outside 0 to 127 for a sound beyond the range
        int volume = 0;
    };
    static Mix positionalMix(int cellX, int cellY, const SoundView& view, int range, int volume);

    // --- Speech --------------------------------------------------------------------------------------------
    enum class Result {
        Queued,
        ReplacedWarning, // the newest that waited
        Waits,           // for a free slot
        TooSoon,
        NotIdle,
        MoneyTick,
        Playing,
        AlreadyWaiting,
        Full,
        UnknownSample,
    };
    static const char* resultName(Result result); // for the log

    // Offers a line. `always` false: only wanted while nothing else waits. A line offered again within
    // `throttle` ticks is dropped; 0 never drops. Priority 1 speaks before 0.
    Result queueEx(const SoundOutput& out, int sample, bool always, int throttle, int priority, u32 tick);
    void update(SoundOutput& out, int volume); // once a frame: starts the next line
    void reset();                              // forgets every line
    int waiting(int priority) const { return static_cast<int>(queues[priority & 1].size()); }

    // --- Set by the game -----------------------------------------------------------------------------------
    enum class LineClass : u8 { Ordinary, Announcement, Warning };
    std::unordered_map<int, LineClass> lineClass; // by sample; ordinary ones are left out
    int moneyTick = -1;                           // the sample that gives way to every line
    bool modern = false; // the modern announcer: announcements push out warnings, no line waits twice

    bool speaking = false; // a line was started and has not ended

private:
    static constexpr std::size_t kMostWaiting = 4;
    struct Pending {
        int priority = 0;
        int sample = -1;
    };

    LineClass classOf(int sample) const;
    bool waits(int priority, int sample) const;
    bool replaceNewestWarning(int priority);
    void flushPending();

    std::array<std::vector<int>, 2> queues; // by priority, the oldest first
    std::vector<Pending> pending;           // announcements that found their queue full
    std::unordered_map<int, u32> lastTick;  // when a throttled line was last let through
};

} // namespace vyr::game
