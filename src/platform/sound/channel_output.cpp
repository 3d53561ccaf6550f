/*
 * Forwards the sound system's channel requests to the device and gives it the bank's sample
 * numbers for the lines it treats apart. Without a device each channel reads as idle, with sample
 * -1 and volume 0.
 */
#include "platform/sound/channel_output.h"

#include "formats/data/names.h"
#include "platform/base/environment.h"

#include <SDL3/SDL_log.h>

namespace vyr::platform {

namespace names = formats::names;

ChannelOutput::ChannelOutput(Audio* audio, SoundBank* bank)
    : audio_(audio), bank_(bank), log_(isOn("VYR_SOUND_LOG")) {}

bool ChannelOutput::busy(int channel) const {
    return audio_ && audio_->channelBusy(channel);
}

int ChannelOutput::sample(int channel) const {
    return audio_ ? audio_->channels.at(static_cast<std::size_t>(channel)).sample : -1;
}

int ChannelOutput::volume(int channel) const {
    return audio_ ? audio_->channels.at(static_cast<std::size_t>(channel)).volume : 0;
}

void ChannelOutput::start(int channel, int sample, int pan, int volume) {
    if (!audio_ || !bank_) return;
    // A clip that is not found goes on as null, so the channel still gives up its old sound.
    const formats::AudClip* clip = bank_->clip(sample);
    if (log_)
        SDL_Log("sound: ch%d %s (#%d) vol %d pan %d%s", channel, bank_->nameOf(sample).c_str(), sample,
                volume, pan, clip ? "" : " [missing]");
    audio_->startChannel(channel, clip, sample, volume, pan);
}

void classifySpeech(game::SoundSystem& sound, const SoundBank& bank) {
    using LineClass = game::SoundSystem::LineClass;
    // A negative number means the bank lacks that line, and it is skipped.
    const auto mark = [&](std::string_view prefix, const auto& lines, LineClass lineClass) {
        for (const std::string_view line : lines)
            if (const int sample = bank.idOf(std::string(prefix).append(line)); sample >= 0)
                sound.lineClass[sample] = lineClass;
    };
    // Sample numbers belong to one bank, so marks from an earlier one must go before the new ones
    // are set.
    sound.lineClass.clear();
    sound.moneyTick = bank.idOf(names::kMoneyTickSound);
    for (const std::string_view prefix : names::kAdvisorPrefixes) {
        mark(prefix, names::kAnnouncements, LineClass::Announcement);
        mark(prefix, names::kWarnings, LineClass::Warning);
    }
}

} // namespace vyr::platform
