// What is heard of the world: effects near the view, the voices of units, and the advisor.
#include "formats/data/names.h"
#include "platform/base/environment.h"
#include "platform/session/session.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>

namespace vyr::platform {

// Turns world events, unit replies and interface clicks into bank samples and plays them by two
// roads. Effects go straight to SoundSystem with a volume from 0 to 100, while spoken lines pass
// through requestSpeech into the queue of sound. playSoundEvents parts the two by whether an event
// has a cell. audible() is asked before anything is played or queued.
int Session::sfxVolume() const {
    return static_cast<int>(std::lround(std::clamp(settings_.soundVolume, 0.0f, 1.0f) * 100));
}

// In world pixels, hence the division by the zoom: 1280 screen pixels at zoom 2 cover 640.
game::SoundView Session::soundView() const {
    return {static_cast<int>(camera.x), static_cast<int>(camera.y),
            static_cast<int>(static_cast<float>(viewWidth) / camera.zoom),
            static_cast<int>(static_cast<float>(fieldHeight) / camera.zoom)};
}

void Session::uiSound(const char* name) {
    if (audible()) game::SoundSystem::playPlain(soundOut_, bank_->idOf(name), sfxVolume());
}

// The mask keeps the index between 0 and 7. The entry can be null, so callers test it before they
// add a cue.
const char* Session::vessenPrefix() const {
    return formats::names::kAdvisors[static_cast<std::size_t>(ownSide().house) & 7];
}

void Session::requestSpeech(int sample, bool always, int throttle, int priority) {
    if (!audible() || sample < 0) return;
    sound.modern = settings_.announcer;
    const auto result = sound.queueEx(soundOut_, sample, always, throttle, priority, world->ticks);
    // Read once for the process. The first character must exist and not be 0: 1 switches the log
    // on, while an empty value, 0 or 01 leaves it off.
    static const bool log = environment("VYR_SPEECH_LOG").find_first_not_of('0') == 0;
    if (log)
        SDL_Log("speech: tick %u %s always=%d throttle=%d prio=%d -> %s (waiting %d+%d)", world->ticks,
                bank_->nameOf(sample).c_str(), always, throttle, priority,
                game::SoundSystem::resultName(result), sound.waiting(0), sound.waiting(1));
}

void Session::vessenSpeech(const char* cue, bool always) {
    const char* prefix = vessenPrefix();
    if (audible() && prefix) requestSpeech(bank_->idOf(std::string(prefix) + cue), always, 0, 0);
}

// A nameless event carries its sample number itself. Otherwise variant 2 puts a 2 behind the name
// and variant 0 leaves it bare; advisor lines ignore the variant. -1 means there is nothing to
// play.
int Session::sampleOf(const game::SoundEvent& event) const {
    if (!event.name) return event.sound;
    std::string name = event.name;
    if (event.advisor) {
        const char* prefix = vessenPrefix();
        if (!prefix) return -1;
        name = prefix + name;
    } else if (event.variant != 0) {
        name += std::to_string(event.variant);
    }
    return bank_->idOf(name);
}

void Session::playSoundEvents() {
    const int listener = world->viewSide >= 0 ? world->viewSide : world->localSide;
    const game::SoundView view = soundView();
    const int volume = sfxVolume();
    const auto play = [&](const game::SoundEvent& event) {
        if (event.side >= 0 && event.side != listener) return;
        const int sample = sampleOf(event);
        if (sample < 0) return;
        if (event.ifVisible && (event.pixelX < view.x || event.pixelX > view.x + view.width ||
                                event.pixelY < view.y || event.pixelY > view.y + view.height))
            return;
        if (event.cellX < 0) return requestSpeech(sample, event.always, event.throttle, event.prio);
        if (event.noOverlap && game::SoundSystem::playing(soundOut_, sample)) return;
        game::SoundSystem::playAt(soundOut_, sample, event.cellX, event.cellY, view, world->width, volume);
    };
    if (!audible()) return;
    for (const game::SoundEvent& event : world->sounds) play(event);
}

void Session::unitResponse(bool confirm) {
    int type = -1;
    for (const game::Unit& unit : liveUnits(ownSide())) {
        if (!unit.selected) continue;
        // The highest priority answers for the group, and a later unit wins a tie: of 2, 5 and 5
        // the third speaks. type < 0 must be tested first, as there is no template to compare with
        // yet.
        if (type < 0 || world->templateOf(unit).ackPriority >= world->unitTemplate(type).ackPriority)
            type = static_cast<int>(unit.type);
    }
    if (type >= 0) unitVoice(type, confirm);
}

void Session::unitVoice(int type, bool confirm) {
    if (!audible()) return;
    constexpr int kFourthHouse = 3;
    const int variant = static_cast<int>(world->ticks % 3);
    int house = std::clamp(ownSide().house, 0, 2);
    if (ownSide().house == kFourthHouse) {
        // It has voices of its own; where they are missing its soldiers speak as the stealth infantry does.
        house = 0;
        if (world->unitTemplate(type).kind != game::kind::Exploding) {
            const std::string name = std::string("E_") + (world->unitTemplate(type).isInfantry ? "I" : "V") +
                                     (confirm ? "CONF" : "SEL") + static_cast<char>('1' + variant);
            // Confirming infantry with variant 1 asks for E_ICONF2, a selected vehicle with
            // variant 0 for E_VSEL1.
            if (const int sample = bank_->idOf(name); sample >= 0) return requestSpeech(sample, false, 0, 0);
            for (int i = 0; i < world->unitTypeCount(); ++i)
                if (world->unitTemplate(i).kind == game::kind::Exploding) {
                    type = i;
                    break;
                }
        }
    }
    const auto& voices = world->unitTemplate(type).voices;
    // Nine entries for selecting come before nine for confirming, three to a house: variant 1,
    // confirming, house 2 reads 1 + 9 + 6 = 16.
    requestSpeech(voices[static_cast<std::size_t>(variant + 9 * confirm + 3 * house)], false, 0, 0);
}

// The thud of a delivered building, once a frame.
void Session::playDropInSounds() {
    render::Effects* effects = map_->effects();
    if (!effects || !audible()) return;
    if (effects->landings.empty()) return;
    // -2 stands for not looked up yet; any other result is kept, so the bank is not searched again
    // each frame.
    if (landingSound_ == -2) landingSound_ = bank_->idOf(formats::names::kLandingSound);
    if (landingSound_ < 0) return;
    // Several landings in one frame give one thud, at the middle of the first. With x 320 and
    // width 96 that is pixel 368, cell 11.
    const SDL_FRect& area = effects->landings.front().area;
    game::SoundSystem::playAt(soundOut_, landingSound_, static_cast<int>(area.x + area.w / 2) / 32,
                              static_cast<int>(area.y + area.h / 2) / 32, soundView(), world->width,
                              sfxVolume());
}

} // namespace vyr::platform
