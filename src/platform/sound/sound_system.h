// Which sounds play, on which channel and how loud, and the queue of spoken lines.
#pragma once

#include "platform/sound/audio.h"
#include "platform/sound/sound_bank.h"

#include <cstdint>

namespace vyr::game {

class SoundOutput {
public:
    virtual ~SoundOutput() = default;
    virtual bool busy(int channel) const = 0;
};

class SoundSystem {
public:
    // Mode 0 takes the quietest channel when all are busy. Returns the channel or -1.
    static int startSample(SoundOutput&, int /*sample*/, int /*pan*/, int /*volume*/, int /*first*/,
                           int /*last*/, int /*mode*/) {
        return -1;
    }
    void queueEx(SoundOutput&, int /*sample*/, bool /*always*/, int /*repeatMs*/, int /*queue*/,
                 std::uint32_t /*now*/) {}
    void update(SoundOutput&, int /*volume*/) {}
    void reset() {}

    bool speaking = false;
};

} // namespace vyr::game

namespace vyr::platform {

class ChannelOutput : public game::SoundOutput {
public:
    ChannelOutput(Audio*, SoundBank*) {}
    bool busy(int) const override { return false; }
};

} // namespace vyr::platform
