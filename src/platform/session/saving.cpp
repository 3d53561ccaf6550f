// The running game written into slots, by itself too, and a loaded one taken over.
#include "platform/app/environment.h"
#include "platform/app/numbers.h"
#include "platform/session/session.h"
#include "render/text/translate.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <ctime>

namespace vyr::platform {

bool Session::saveToSlot(int slot, std::string& error, const std::string& label, bool quiet) {
    game::SaveMeta meta = saveMetaOf(data->start, side);
    if (!label.empty()) meta.title = label;
    meta.savedAt = static_cast<std::uint64_t>(std::time(nullptr));
    meta.cameraX = camera.x;
    meta.cameraY = camera.y;
    meta.zoom = camera.zoom / density;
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
        if (saveToSlot(slot, error, label, true))
            SDL_Log("Auto save: slot %d%s%s", slot - kManualSlots + 1, label.empty() ? "" : " - ",
                    label.c_str());
        else
            SDL_Log("Auto save failed: %s", error.c_str());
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

void Session::applySave(const game::SaveMeta& meta, std::span<const std::uint8_t> bytes) {
    game::loadWorldState(*world, bytes, meta.version);
    groups.setUseWorld(!world->mpRules);
    groups.clear();
    side = (world->mpRules && world->viewSide >= 0 ? world->viewSide : world->localSide) & 7;
    map_->viewerSide = side;
    map_->forgetWorld();

    // A damaged file must not lose the view.
    layout();
    if (std::isfinite(meta.cameraX) && std::isfinite(meta.cameraY)) {
        camera.x = meta.cameraX;
        camera.y = meta.cameraY;
    }
    if (std::isfinite(meta.zoom) && meta.zoom > 0.1f && !classicOn())
        camera.zoom = std::clamp(meta.zoom, render::kMinZoom, render::kMaxZoom) * density;

    motion_.reset();
    drive_.reset();
    vehicles_->reset();
    smoother.reset();
    look3d_.jump = true;
    lastMotionTick_ = -1;
    minimap_->rebuild(*world, side, false);
    ticksOwed_ = 0;
    messages.clear();
    input = Input{.x = input.x, .y = input.y};
    pause_.endShownAt = 0;
    feedback_.clear();
    lastFrameNs_ = SDL_GetTicksNS();
    sound.reset();
    vessenSpeech("GAMELOADED", true);
    SDL_Log("Loaded %s at tick %u (side %d)", meta.title.c_str(), world->ticks, side);
}

} // namespace vyr::platform
