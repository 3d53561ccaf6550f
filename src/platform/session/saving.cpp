// The running game written into slots, by itself too, and a loaded one taken over.
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/session/session.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <ctime>

namespace vyr::platform {

// The original look shows less of the map than the others. Saved is the corner that they would show around
// the same middle, so that a save opens there in every look.
SDL_FPoint Session::savedMargin(float zoom) const {
    if (!classicOn()) return {};
    const float column =
        settings_.touchLayout == 1 ? 0 : std::round(skin_->scale * render::CommandPanel::kColumnWidth);
    return {((static_cast<float>(outputWidth) - column) / zoom - static_cast<float>(fieldWidth)) / 2,
            (static_cast<float>(outputHeight) / zoom - static_cast<float>(fieldHeight)) / 2};
}

void Session::saveView(game::SaveMeta& meta) const {
    const SDL_FPoint margin = savedMargin(camera.zoom);
    meta.cameraX = camera.x - margin.x;
    meta.cameraY = camera.y - margin.y;
    meta.zoom = camera.zoom / density;
}

bool Session::saveToSlot(int slot, std::string& error, const std::string& label, bool quiet) {
    game::SaveMeta meta = saveMetaOf(data->start, side);
    if (!label.empty()) meta.title = label;
    meta.savedAt = static_cast<std::uint64_t>(std::time(nullptr));
    saveView(meta);
    meta.tick = world->ticks;
    for (const MessageLine& line : messages) meta.messages.push_back({line.text, line.until});
    if (!writeSaveSlot(slot, game::writeSaveFile(meta, *world), error)) return false;
    if (!quiet) vessenSpeech("GAMESAVED", true);
    SDL_Log("Saved %s (tick %u) to %s", meta.title.c_str(), world->ticks, slotPath(slot).c_str());
    return true;
}

void Session::autoSaveTick() {
    if (!config_.persistent || world->mpRules || world->skirmish || replayPlayer_) return;
    const auto save = [&](const std::string& label) {
        const int slot = nextAutoSaveSlot();
        std::string error;
        if (saveToSlot(slot, error, label, true)) {
            SDL_Log("Auto save: slot %d%s%s", slot - kManualSlots + 1, label.empty() ? "" : " - ",
                    label.c_str());
        } else {
            SDL_Log("Auto save failed: %s", error.c_str());
            notice = render::trf("The game could not be saved: %s", error.c_str());
        }
    };
    const End end = endState();
    if (end == End::Won && !std::exchange(wonSaveDone_, true)) save(title() + " - " + render::tr("won"));
    if (end != End::Running) return;

    static const int every = intFrom(environment("VYR_AUTOSAVE_EVERY")).value_or(0);
    const int interval =
        every > 0 ? every : settings_.autoSave * 60 * Settings::gameTicksPerSecond(settings_.gameSpeed);
    if (interval <= 0) return;
    const int now = static_cast<int>(world->ticks);
    if (lastAutoSave_ < 0 || lastAutoSave_ > now) lastAutoSave_ = now; // a restarted game begins anew
    if (now - lastAutoSave_ < interval) return;
    lastAutoSave_ = now;
    save("");
}

// The application ends this game to load the other, which therefore has to be one that can be loaded: neither
// damaged, nor of a map that is gone or has changed its size.
bool Session::leaveForSlot(int slot, std::string& error) {
    const std::vector<std::uint8_t> file = readSaveSlot(slot, error);
    if (file.empty()) return false;
    try {
        std::span<const std::uint8_t> bytes;
        const game::SaveMeta meta = game::readSaveFile(file, bytes);
        if (meta.kind == 0) { // a battle
            const GameData other = loadGameData(data->dataDir, gameStartOf(meta));
            game::loadWorldState(*makeLocalWorld(other), bytes, meta.version);
        }
    } catch (const std::exception& failure) {
        error = failure.what();
        return false;
    }
    slotToLoad = slot;
    leave = Leave::LoadSlot;
    return true;
}

void Session::applySave(const game::SaveMeta& meta, std::span<const std::uint8_t> bytes) {
    game::loadWorldState(*world, bytes, meta.version);
    if (data->start.skirmish && !data->start.mp) { // for a restart; the rest is told by the save's head
        data->start.crates = world->crateTarget > 0;
        data->start.colour = world->sideColours[0];
    }
    groups.setUseWorld(!world->mpRules);
    groups.clear();
    side = (world->mpRules && world->viewSide >= 0 ? world->viewSide : world->localSide) & 7;
    map_->viewerSide = side;

    // A damaged file must not lose the view.
    layout();
    if (std::isfinite(meta.cameraX) && std::isfinite(meta.cameraY)) {
        const bool zoomed = std::isfinite(meta.zoom) && meta.zoom > 0.1f;
        const SDL_FPoint margin = savedMargin(zoomed ? meta.zoom * density : 1);
        camera.x = meta.cameraX + margin.x;
        camera.y = meta.cameraY + margin.y;
    }
    if (std::isfinite(meta.zoom) && meta.zoom > 0.1f && !classicOn())
        camera.zoom = withinZoom(meta.zoom) * density;

    forgetOldWorld();
    wonSaveDone_ = endState() == End::Won; // this is the save
    loadedWon_ = wonSaveDone_;
    lastFrameNs_ = SDL_GetTicksNS();
    vessenSpeech("GAMELOADED", true);
    SDL_Log("Loaded %s at tick %u (side %d)", meta.title.c_str(), world->ticks, side);
}

} // namespace vyr::platform
