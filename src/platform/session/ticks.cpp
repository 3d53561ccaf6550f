// Frame time becomes ticks, and what a tick leaves behind becomes messages, sounds and moves of the view.
#include "game/world/world_check.h"
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/session/session.h"
#include "platform/session/unit_dump.h"
#include "render/frame_probe.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace vyr::platform {

namespace {

// The limit for replays is higher because replaySpeedFactor multiplies the ticks they owe.
constexpr int kMostTicks = 10, kMostReplayTicks = 80; // in one frame
constexpr std::uint32_t kMessageTicks = 400;
[[maybe_unused]] constexpr std::uint32_t kCheckEvery = 256; // ticks

} // namespace

// Time is saved up as fractions of ticks: at 30 ticks a second, a frame of 0.05 seconds adds 1.5,
// so one tick runs and 0.5 waits for the next frame. Whole ticks beyond the limit are dropped at
// the end.
void Session::stepSimulation(double seconds) {
    ticksOwed_ += seconds * ruleTicksPerSecond() * (replayPlayer_ ? replaySpeedFactor() : 1);
    const int most = replayPlayer_ ? kMostReplayTicks : kMostTicks;
    if (replayPlayer_) world->discardPendingOrders(); // also when it stands still: the lists would show them
    for (int done = 0; ticksOwed_ >= 1 && done < most; ++done) {
        if (replayPlayer_ && world->ticks >= replayPlayer_->endTick) {
            // Returning here passes by the rounding below, which would turn this 1 into 0.
            ticksOwed_ = 1; // everything stands where the last tick brought it
            return;
        }
        // Must see the world before the tick changes it.
        motion_.beforeTick(*world);
        ++render::FrameProbe::get().ticks;
        {
            const render::FrameProbe::Scope scope("tick");
            if (replayPlayer_) {
                world->discardPendingOrders();
                playVfxDemo();
                replayPlayer_->step(*world);
            } else {
                // Only a live game has these hooks and auto-saves; a replay gets its steps from
                // the recording. The hooks run first and so compare with the number of ticks
                // already done.
                localHooks();
                playVfxDemo();
                world->tick();
                autoSaveTick();
            }
        }
        // Called for each tick, not each frame, so that messages, view requests and sounds are
        // collected before the next tick runs.
        afterTick();
        ticksOwed_ -= 1;
    }
    // A slow machine slows the game; it never has to catch up.
    ticksOwed_ -= std::floor(ticksOwed_);
}

void Session::afterTick() {
#ifdef CORVANE_CHECKS_WORLD // debug builds
    if (world->ticks % kCheckEvery == 0) {
        const std::vector<std::string> faults = game::findFaults(*world);
        for (const std::string& fault : faults) SDL_Log("Tick %u: %s", world->ticks, fault.c_str());
        if (!faults.empty()) std::abort();
    }
#endif
    // What waits for its place is gone when its yard falls, or when a partner places it.
    const game::ProductionSlot& built = ownSide().buildingSlot;
    const bool ready =
        input.placing >= 0 && built.type == input.placing && built.progress == game::kProgressDone;
    // Cancels only on the change from ready to not ready, by comparing with the value of the tick
    // before. A placement that was never ready, such as one set by the sidebar word "place", is
    // left alone.
    if (std::exchange(input.canPlace, ready) && !ready) cancelPlacement();
    // A mission may hand the player another side.
    if (!world->mpRules && world->localSide != side) playSide(world->localSide);
    for (const game::MissionMessage& message : world->messages)
        messages.push_back({messageText(message.code), world->ticks + kMessageTicks});
    // They are copied with the tick at which they end, 1400 for one from tick 1000; left here,
    // they would be added again after the next tick.
    world->messages.clear();
    takeMissionRequests();
    playSoundEvents();
}

// Missions may move the view and choose the music.
void Session::takeMissionRequests() {
    game::CameraRequest& request = world->cameraRequest;
    if (request.pending) {
        // The visible part in world pixels: a field 800 wide at zoom 2 shows 400.
        const float w = static_cast<float>(fieldWidth) / camera.zoom,
                    h = static_cast<float>(fieldHeight) / camera.zoom;
        camera.x = static_cast<float>(request.x) - (request.centre ? w / 2 : 0);
        camera.y = static_cast<float>(request.y) - (request.centre ? h / 2 : 0);
        // On a map smaller than the view the upper limit would be negative; raising it to 0 keeps
        // the range valid for clamp and puts the view at the edge.
        camera.x = std::clamp(camera.x, 0.0f, std::max(static_cast<float>(world->width) * 32 - w, 0.0f));
        camera.y = std::clamp(camera.y, 0.0f, std::max(static_cast<float>(world->height) * 32 - h, 0.0f));
        // A glide still under way would carry the view off again.
        smoother.gliding = false;
        // Clears pending, so the request moves the view once and the player can scroll away
        // afterwards.
        request = {};
    }
    if (!world->missionText.empty()) musicRequest = std::exchange(world->missionText, {});
}

// The mission's own texts win over the general table, and a code found in neither is shown as a
// number, so there is always something to read.
std::string Session::messageText(int code) const {
    if (code == game::kPoolFullMessage) {
        const std::string* text = data->text.findNoCase("ReachedUnitLimit");
        return text ? *text : "You may not build any more units or buildings at this time.";
    }
    if (const auto own = data->missionTexts.find(code); own != data->missionTexts.end()) return own->second;
    // The sign is tested before the cast, which would turn a negative code into a huge index.
    if (code >= 0 && static_cast<std::size_t>(code) < data->text.entries.size())
        return data->text.entries[static_cast<std::size_t>(code)].second;
    return "(message " + std::to_string(code) + ")";
}

// Buildings that fall or appear at a given tick, for pictures and tests.
void Session::localHooks() {
    // Static, because this runs before every live tick and the environment need be asked only
    // once.
    static const std::string kill = environment("VYR_KILL_AT_TICK"), spawn = environment("VYR_SPAWN_AT");
    const auto [killX, killY] = config_.killBuilding;
    // A value that is no number becomes -1, which no tick of a running game matches.
    if (killX >= 0 && !kill.empty() && static_cast<int>(world->ticks) == intFrom(kill).value_or(-1)) {
        int owner = 0, slot = 0;
        game::Building* building = world->buildingAt(killX, killY, owner, slot);
        if (building && !environment("VYR_KILL_SELL").empty())
            world->orderSellBuilding(owner, slot);
        else if (building)
            world->destroyBuilding(*building, false);
        SDL_Log("--kill-building %d %d at tick %u: %s", killX, killY, world->ticks,
                building ? "destroyed" : "no building there");
    }
    int tick = 0, owner = 0, type = 0, x = 0, y = 0, length = 0;
    // Entries read "tick:side:type:x:y" with semicolons between them. The whole list is walked at
    // every tick and only entries for the present one act, so their order does not matter.
    for (const char* at = spawn.c_str();
         std::sscanf(at, "%d:%d:%d:%d:%d%n", &tick, &owner, &type, &x, &y, &length) == 5; at += *at == ';') {
        at += length;
        if (tick != static_cast<int>(world->ticks)) continue;
        // Side, type and cell come straight from text and are checked before the order may use
        // them.
        const bool valid = owner >= 0 && owner < game::kSides && type >= 0 &&
                           type < world->buildingTypeCount() && world->onMap(x, y);
        const bool ordered = valid && world->orderCheatSpawnBuilding(owner, type, x, y, false);
        SDL_Log("VYR_SPAWN_AT: type %d at %d,%d: %s", type, x, y, ordered ? "ordered" : "refused");
    }
}

// Runs ticks in one go, without frame time, localHooks or afterTick, and gives the dump a look at
// the world after each.
void Session::runTicks(int count) {
    if (environment("VYR_FORCE_MOVEMENT") == "original" && world->modernMovement)
        forceOriginalMovement(*world);
    UnitDump dump(*world, data->templates);
    for (int i = 1; i <= count; ++i) {
        world->tick();
        dump.afterTick(i);
    }
    dump.finish();
    render::FrameProbe::get().ticks += count;

    // The world has jumped by many ticks, so what was remembered for smooth drawing no longer fits
    // it. Without the resets the next frame could start from old places.
    motion_.reset();
    drive_.reset();
    smoother.reset();
    lastMotionTick_ = -1;
    minimap_->rebuild(*world, side, !radarOn());
}

} // namespace vyr::platform
