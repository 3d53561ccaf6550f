// One frame of the effects: what is new in the world becomes particles, lights and marks; the old ones go on.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render {

// The visible part of the world in world pixels, widened by `margin` on three sides and by `below`
// at the bottom. With w = 1280, zoom 2 and margin 64, the right side lies 704 past the camera.
Effects::Area Effects::Frame::view(float margin, float below) const {
    return {camera.x - margin, camera.y - margin, camera.x + static_cast<float>(w) / camera.zoom + margin,
            camera.y + static_cast<float>(h) / camera.zoom + below};
}

bool Effects::Frame::hidden(float x, float y) const {
    if (!shroudOn) return false;
    // Cells are 32 pixels wide, so x = 100 falls in cell 3. Where the map has no cell, nothing
    // counts as hidden.
    const game::Cell* cell = world.cellAt(static_cast<int>(x) >> 5, static_cast<int>(y) >> 5);
    return cell && (cell->shroudByte & 15) == 1;
}

void Effects::update(const game::World& world, const TileAtlas& atlas, float seconds, const Camera& camera,
                     int w, int h, bool shroudOn) {
    const Frame frame{world, atlas, seconds, camera, w, h, shroudOn, !primed_};
    const float zoom = camera.zoom;
    // 1 when the window shows 1200 by 1200 world pixels, 4 when it shows half of that each way.
    // The max guards against a window without size.
    areaScale_ = 1200 * 1200 / std::max(static_cast<float>(w) / zoom * (static_cast<float>(h) / zoom), 1.0f);
    // These lists hold one frame only and are filled anew below, even while the game is paused.
    lights_.clear();
    looks_.clear();
    blastPoints_.clear();
    lightPoints_.clear();
    landings.clear();
    events.clear();
    clock += static_cast<double>(seconds);

    if (frame.first) { // units that stand there have stood for a while
        // Runs two seconds ahead in 40 steps. The clock moves along, and the idle time of standing
        // vehicles passes the 0.6 seconds after which a start throws up dust.
        const Frame before{world, atlas, 0.05f, camera, w, h, shroudOn, true};
        for (int i = 0; i < 40; ++i) {
            watchUnits(before);
            step(0.05f);
            clock += 0.05;
        }
    }
    watchUnits(frame);
    capColumns(frame);
    updateWrecks(frame);
    updateBlooms(frame);
    updateWorms(frame);
    updateRefineryVents(frame);
    updateWorkshops(frame);
    updateBurns(frame);
    updateDropIns(frame);
    updateAssemblies(frame);
    showShots(frame);
    for (int side = 0; side < game::kSides; ++side) {
        watchExplosions(frame, side);
        watchProjectiles(frame, side);
    }
    updateHulks(frame);
    primed_ = true;
    ageBeams(seconds);
    buildBeams();
    // With no time passed, particles and budget stand still; the lights and marks below are still
    // rebuilt.
    if (seconds > 0) {
        step(seconds);
        updateBudget(frame);
    }
    updateSeeThrough(frame);
    lightFlashes(frame);
    // The test also does the ageing, once for each scorch.
    std::erase_if(scorches_, [&](Scorch& scorch) { return (scorch.age += seconds) >= scorch.life; });
    buildMarks();
    // Must come after everything that adds lights, since it matches the finished list with that of
    // earlier frames.
    smoothLights(frame.first);
    shake(seconds);
    particleCount = static_cast<int>(particles_.size());
    hasHaze = !beams_.empty();
}

// Each shot shows once, in the first frame that reaches its tick. Those from before the first frame are past.
void Effects::showShots(const Frame& frame) {
    const std::uint32_t now = frame.world.ticks;
    // A tick count that went backwards means another state of the world, so the old mark no longer
    // fits. Setting it to now shows nothing this frame.
    if (frame.first || now < lastShotTick_) lastShotTick_ = now;
    // Leaves the mark alone during a pause, so shots that are due appear once time runs again.
    if (frame.seconds <= 0 || lastShotTick_ == now) return;
    const Area view = frame.view(96, 128);
    for (const game::ShotEvent& shot : frame.world.shots) {
        // A shot of tick 100 with delay 3 counts as 103. If one frame ends at tick 102 and the
        // next at 105, it shows in the second. A negative delay counts as none.
        const std::uint32_t tick = shot.tick + static_cast<std::uint32_t>(std::max(shot.delay, 0));
        if (tick <= lastShotTick_ || tick > now || shot.side < 0 || shot.side >= game::kSides) continue;
        if (shot.weapon < 0 || shot.weapon >= static_cast<int>(weaponClasses.size())) continue;
        const auto x = static_cast<float>(shot.fromX), y = static_cast<float>(shot.fromY);
        // A shot out of sight is dropped for good, because the mark moves past it anyway.
        if (view.has(x, y) && !frame.hidden(x, y))
            spawnShot(frame, shot, weaponClasses[static_cast<std::size_t>(shot.weapon)]);
    }
    lastShotTick_ = now;
}

void Effects::ageBeams(float seconds) {
    // A negative age means the beam is still being fed. The first frame in which nobody touched it
    // starts the age, and 0.45 seconds later it goes. The flag is cleared here, so a living beam
    // must be touched again before each call.
    std::erase_if(beams_, [&](SonicBeam& beam) {
        beam.time += seconds;
        if (beam.age >= 0)
            beam.age += seconds;
        else if (!beam.touched)
            beam.age = seconds;
        beam.touched = false;
        return beam.age > 0.45f;
    });
}

// How much the explosions of the last seconds ask of the machine, for the area that is seen.
void Effects::updateBudget(const Frame& frame) {
    // Exponential decay, so the result does not depend on the frame rate: after 5 seconds about
    // 14% is left.
    blastLoad_ *= std::exp(-frame.seconds / 2.5f);
    const float area = std::clamp(areaScale_, 0.35f, 3.0f);
    // Up to 5 the load is free, from 25 on the target is 1; a load of 15 at area 1 gives one half.
    // Cinematic never asks for savings.
    const float target = level == Cinematic ? 0 : smoothstep((blastLoad_ * area - 5) / 20);
    // Climbs quickly, within about 0.6 seconds, and sinks slowly over about 4, so that the effects
    // don't flicker between rich and sparse.
    busy_ += (1 - std::exp(-frame.seconds / (busy_ < target ? 0.6f : 4.0f))) * (target - busy_);
    // The approach alone would never quite arrive at 0.
    if (busy_ < 0.0001f) busy_ = 0;

    static const bool logs = switchValue("VYR_FX_BUDGET_LOG") != nullptr;
    // True once when the clock passes a whole second. The area it logs is the one before clamping.
    if (logs && static_cast<int>(clock) != static_cast<int>(clock - static_cast<double>(frame.seconds))) {
        static constexpr const char* kLevels[] = {"clean", "balanced", "cinematic"};
        SDL_Log("fx budget: t %.0f s, %s, load %.1f x area %.2f, busy %.2f, particles %zu", clock,
                kLevels[std::clamp(level, 0, 2)], static_cast<double>(blastLoad_),
                static_cast<double>(areaScale_), static_cast<double>(busy_), particles_.size());
    }
}

void Effects::lightFlashes(const Frame& frame) {
    std::erase_if(flashes_, [&](Flash& flash) { return (flash.age += frame.seconds) >= flash.life; });
    for (const Flash& flash : flashes_) {
        if (frame.hidden(flash.x, flash.y + flash.z)) continue;
        // After the rise the light falls with the square of the time left. With rise 0.1 and life
        // 0.5, at age 0.3 half is left and the strength is 0.25. The max covers a life no longer
        // than the rise.
        const float left = 1 - (flash.age - flash.rise) / std::max(flash.life - flash.rise, 0.001f);
        const float strength = flash.age < flash.rise ? flash.age / flash.rise : left * left;
        addLight(flash.x, flash.y, flash.radius * (0.75f + 0.25f * strength),
                 fx::faded(flash.colour, alphaOf(flash.colour) * strength * 0.5f), false, flash.z);
        // Relies on addLight having just put its light at the end of the list; nothing may be
        // added in between.
        lights_.back().fed3d = flash.fed3d;
    }
}

void Effects::shake(float seconds) {
    trauma_ = std::max(trauma_ - 1.3f * seconds, 0.0f);
    // The square makes small knocks faint: trauma 1 reaches 6, trauma 0.5 only 1.5. The sine
    // weights add up to 1, so the shake stays within that reach.
    const float reach = 6 * trauma_ * trauma_, c = static_cast<float>(clock);
    shakeX = reach * (0.6f * std::sin(47.3f * c) + 0.4f * std::sin(83.1f * c + 1.3f));
    shakeY = reach * (0.6f * std::sin(53.7f * c + 0.7f) + 0.4f * std::sin(71.9f * c + 2.1f));
}

// Lights neither pop up nor vanish when what gives them blinks: each is followed from frame to frame.
void Effects::smoothLights(bool first) {
    const auto now = static_cast<float>(clock);
    // A tail may follow only one light per frame, so two lights close together don't share one.
    for (TailLight& tail : tailLights_) tail.matched = false;
    for (EffectLight& light : lights_) {
        if (!light.smooth) continue;
        TailLight* nearest = nullptr;
        // A squared distance: a light may have moved 6 pixels at most. Sizes must also agree
        // within a factor of 1.6, and `best` shrinks to find the nearest.
        float best = 36;
        for (TailLight& tail : tailLights_) {
            const float dx = tail.light.x - light.x, dy = tail.light.y - light.y,
                        distance = dx * dx + dy * dy;
            if (tail.matched || distance > best || light.size > 1.6f * tail.light.size ||
                tail.light.size > 1.6f * light.size)
                continue;
            best = distance;
            nearest = &tail;
        }
        // A new light starts dark and is full after 0.15 seconds. In the first frame it is born a
        // second early and so is at full strength at once. The pointer is used up before another
        // tail can be added, which might move the vector.
        if (!nearest) nearest = &tailLights_.emplace_back(TailLight{light, first ? now - 1 : now, now, true});
        nearest->matched = true;
        nearest->seen = now;
        light.colour =
            fx::faded(light.colour, alphaOf(light.colour) * smoothstep((now - nearest->born) / 0.15f));
        // Keeps the light as already faded, so one that vanishes while still coming up fades from
        // that strength instead of leaping to full.
        nearest->light = light;
    }
    std::erase_if(tailLights_, [&](const TailLight& tail) {
        const float left = 1 - (now - tail.seen) / 0.45f;
        if (tail.matched) return false;
        if (left <= 0) return true;
        // A tail without its light goes on as a copy, dimming over 0.45 seconds. A matched one
        // adds nothing, as its light is already in the list.
        EffectLight& last = lights_.emplace_back(tail.light);
        last.colour = fx::faded(last.colour, alphaOf(last.colour) * smoothstep(left));
        return false;
    });
}

} // namespace vyr::render
