// Once a frame: music that fits what is on the screen, the menu's sounds, and the click of every button.
#include "formats/data/names.h"
#include "platform/app/app.h"
#include "platform/data/game_data.h"

#include <algorithm>
#include <cmath>
#include <format>

namespace vyr::platform {

// The house whose music is preferred, or -1.
int App::musicHouse(const GameData& data) const {
    // Missions know three houses, so the side is held to 0 to 2. Otherwise the side, held to 0 to
    // 7, is an index into the houses, and houses above 3 share the music of 3.
    if (data.isMission) return std::clamp(static_cast<int>(data.side), 0, 2);
    if (!settings.musicShuffle) return -1;
    const auto side = static_cast<std::size_t>(std::clamp(static_cast<int>(data.side), 0, 7));
    return std::min(static_cast<int>(data.mission.house[side]), 3);
}

// The menu's sounds are as loud as the game's, 0 to 100.
int App::menuVolume() const {
    // Rounded, not cut off, so that a product just below a whole number does not lose a step: 0.7
    // gives 70.
    return static_cast<int>(std::lround(settings.soundVolume * 100));
}

void App::updateSound() {
    if (!audio) return;
    audio->update();
    if (movies->playing()) {
        // Forgetting the game and the menu's key makes the music start anew after the film. Button
        // presses counted so far are dropped, or they would click when it ends.
        music.silenceForMovie(*audio, "playing");
        menuMusicKey.clear();
        musicGame = nullptr;
        audio->stopAll();
        gameSound.reset();
        ui->activations = 0;
        return;
    }

    // The pointer only serves to notice that the game has changed; a game that names no track asks
    // for "*".
    if (runningGame.get() != musicGame) {
        musicGame = runningGame.get();
        menuMusicKey.clear();
        if (runningGame) {
            const std::string& track = runningGame->data->music;
            music.play(track.empty() ? "*" : track, musicHouse(*runningGame->data));
        }
    }
    if (runningGame) {
        std::string track = std::exchange(runningGame->musicRequest, {});
        // Cuts off an extension: "score.aud" becomes "score". Without a dot rfind gives the
        // largest value, and the minimum leaves the name whole.
        track.resize(std::min(track.rfind('.'), track.size()));
        const int house = musicHouse(*runningGame->data);
        music.setHouse(house); // the player may have chosen otherwise
        if (!track.empty()) music.play(track, house);
        gameSound.reset();
    } else {
        updateMenuSound();
    }
    music.update(*audio, settings.musicVolume);

    // The count is cleared even without a sound bank, and several presses in one frame make one
    // click.
    if (std::exchange(ui->activations, 0) == 0 || !soundBank) return;
    if (runningGame) {
        runningGame->uiSound(formats::names::kClickSound);
    } else {
        ChannelOutput output(audio.get(), soundBank.get());
        game::SoundSystem::playPlain(output, soundBank->idOf(formats::names::kClickSound), menuVolume());
    }
}

void App::updateMenuSound() {
    const std::string track = menu->musicTrack();
    // The page is part of the key, so a new page calls play again even with the same track.
    const std::string key = std::format("{} {}", static_cast<int>(menu->page), track);
    if (key != menuMusicKey) {
        menuMusicKey = key;
        if (track.empty())
            music.stop();
        else
            music.play(track, -1);
    }
    if (!soundBank) return;
    if (soundBank->setOverlay("")) soundBank->startPrefetch();
    ChannelOutput output(audio.get(), soundBank.get());
    for (const MenuSound& sound : menu->takeSounds()) {
        const int sample = soundBank->idOf(sound.name);
        // A name that the bank does not know has a negative number and is passed over.
        if (sample < 0) continue;
        // Speech is queued in gameSound, which the update below moves on; other sounds play at
        // once. The menu then learns whether someone is still speaking.
        if (sound.speech)
            gameSound.queueEx(output, sample, false, 0, 0, static_cast<std::uint32_t>(SDL_GetTicks()));
        else
            game::SoundSystem::playPlain(output, sample, menuVolume());
    }
    gameSound.update(output, menuVolume());
    menu->setSpeechBusy(gameSound.speaking || output.busy(0));
}

} // namespace vyr::platform
