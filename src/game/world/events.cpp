/*
 * Queues sounds and speech as event records for a reader to play later, and steps a few
 * short-lived effects. The variants that take a side drop the request unless a human plays it, and
 * stamp the side on the event. Interface cues go to a list of their own. Particles, flashes and
 * screen shake are plain counters and flags changed in place.
 */
#include "game/world/world.h"

namespace vyr::game {

void World::playSound(int sound, int x, int y) {
    // An event with -1 here would be read as a named sample, yet carry no name.
    if (sound >= 0) sounds.push_back({.sound = sound, .cellX = x, .cellY = y});
}

void World::playNamed(const char* name, int variant, int x, int y) {
    sounds.push_back({.name = name, .variant = variant, .cellX = x, .cellY = y});
}

void World::playSoundIfVisible(int sound, int px, int py) {
    // A cell is 32 pixels wide, so pixel 100 lies in cell 3.
    sounds.push_back({.sound = sound,
                      .cellX = px >> 5,
                      .cellY = py >> 5,
                      .ifVisible = 1,
                      .noOverlap = 1,
                      .pixelX = px,
                      .pixelY = py});
}

void World::playSoundFor(int side, int sound, int x, int y) {
    if (isHuman(side)) sounds.push_back({.sound = sound, .cellX = x, .cellY = y, .side = side});
}

void World::playNamedFor(int side, const char* name, int variant, int x, int y) {
    if (isHuman(side))
        sounds.push_back({.name = name, .variant = variant, .cellX = x, .cellY = y, .side = side});
}

void World::vessen(int side, const char* cue, bool always, int throttle, int prio) {
    if (!isHuman(side)) return;
    sounds.push_back(
        {.name = cue, .advisor = 1, .always = always, .throttle = throttle, .prio = prio, .side = side});
}

// Pushes exactly one event, without a side; callers rely on that when they set the side on
// sounds.back().
void World::speech(const char* name, bool always, int throttle, int prio) {
    sounds.push_back({.name = name, .always = always, .throttle = throttle, .prio = prio});
}

void World::uiVessen(int side, const char* cue, bool always) {
    if (isHuman(side)) uiSounds.push_back({.name = cue, .advisor = 1, .always = always, .side = side});
}

void World::addParticle(float x, float y, float vx, float vy, u32 life, u16 tile, int tileX, int tileY) {
    // A full pool drops the new particle. The count must match the active flags, or free places
    // are missed.
    if (particleCount >= kParticles) return;
    for (Particle& particle : particles) {
        if (particle.active) continue;
        particle = {x, y, vx, vy, life & 0xffff, tile, static_cast<u8>(tileX), static_cast<u8>(tileY), 1};
        ++particleCount;
        return;
    }
}

void World::decayFlicker() {
    for (Side& side : sides) {
        for (Unit& unit : liveUnits(side)) unit.flash -= unit.flash != 0;
        for (Building& building : liveBuildings(side)) building.flash -= building.flash != 0;
    }
}

void World::updateScreenShake() {
    if (shakeTicks == 0) return;
    // Remainders 0 to 4 become offsets -2 to 2; the last tick recentres the view without a draw.
    shakeOffset = --shakeTicks == 0 ? 0 : draw() % 5 - 2;
}

} // namespace vyr::game
