// What a tick leaves for the presentation side: sounds, shots, message lines and sand particles.
#pragma once

#include "game/world/types.h"

namespace vyr::game {

struct SoundEvent {
    i32 sound = -1;             // -1: the sample is named
    const char* name = nullptr; // always a text of static lifetime
    i32 variant = 0;            // appended to the name in decimal when not 0
    i32 cellX = -1, cellY = -1; // -1 marks a speech line
    u8 advisor = 0;             // the reader puts the listener's house prefix before the name
    u8 always = 0;
    i32 throttle = 0; // speech: ticks before the same line is accepted again
    i32 prio = 0;     // speech: which queue
    u8 ifVisible = 0; // only when the pixel below is on the screen
    u8 noOverlap = 0;
    i32 pixelX = -1, pixelY = -1;
    i32 side = -1; // the only side that hears it
};

struct ShotEvent {
    u32 tick = 0;
    i32 side = 0;
    i32 weapon = 0;
    i32 delay = 0;
    i32 sourceSlot = 0;
    i32 fromX = 0, fromY = 0; // pixels
    i32 toX = 0, toY = 0;
};

struct MissionMessage {
    i32 code = 0;
    u32 tick = 0;
};
inline constexpr i32 kPoolFullMessage = -2;

// Part of the deterministic state: every peer keeps and moves them, whatever it draws.
struct Particle {
    float x = 0, y = 0;
    float vx = 0, vy = 0;
    u32 life = 0;
    u16 tile = 0;
    u8 tileX = 0, tileY = 0;
    u8 active = 0;
};
inline constexpr int kParticles = 4096;

} // namespace vyr::game
