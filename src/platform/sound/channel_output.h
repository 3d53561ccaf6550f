// What the sound system decides is heard: it plays the bank's clips on the device.
#pragma once

#include "game/sound/sound_system.h"
#include "platform/sound/audio.h"
#include "platform/sound/sound_bank.h"

namespace vyr::platform {

class ChannelOutput : public game::SoundOutput {
public:
    ChannelOutput(Audio* audio, SoundBank* bank); // not owned; null: silent

    bool busy(int channel) const override;
    int sample(int channel) const override;
    int volume(int channel) const override;
    void start(int channel, int sample, int pan, int volume) override;

private:
    Audio* audio_;
    SoundBank* bank_;
    bool log_;
};

// Tells a running game's sound system which of the bank's lines are announcements and warnings.
void classifySpeech(game::SoundSystem& sound, const SoundBank& bank);

} // namespace vyr::platform
