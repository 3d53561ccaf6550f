// Vehicles raise dust behind their tracks, more of it the faster they drive and the sandier the ground.
#include "game/world/world.h"
#include "render/effects/effects.h"
#include "render3d/core/switches.h"
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/emitters.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

float CinematicFx::groundDustK() const {
    // Read once, on the first call, so a later change of the switch has no effect while the
    // program runs.
    static const bool off = isSet("VYR_GROUND_DUST_OFF");
    if (!groundDustOn || off) return 0;
    return intensity <= 0 ? 0.6f : intensity == 1 ? 0.8f : 1.0f;
}

// True if a unit that is not infantry stands within 16 on both axes, a square rather than a
// circle. Units above the ground and hidden ones do not count.
bool CinematicFx::groundVehicleAt(const game::World& map, float x, float z) {
    for (const game::Side& side : map.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            // Positions are fixed point with 16 bits of fraction, hence the 65536. The type is
            // checked here because it picks the template below.
            if (!unit.inUse || unit.z != 0 || (unit.flags & game::unit::Hidden) ||
                unit.type >= game::kUnitTypes || std::abs(static_cast<float>(unit.x) / 65536 - x) >= 16 ||
                std::abs(static_cast<float>(unit.y) / 65536 - z) >= 16)
                continue;
            if (!map.unitTemplate(static_cast<int>(unit.type)).isInfantry) return true;
        }
    }
    return false;
}

// Follows each vehicle from frame to frame, smooths its speed and heading, and saves up puffs by
// the distance driven. Needs dt above zero, as it divides by it.
void CinematicFx::vehicleDust(const Effects& effects, const game::World& map, const Terrain& terrain,
                              float dt, const Hidden& hidden) {
    constexpr float kJump = 48; // pixels a frame: no vehicle drives that fast
    constexpr int kMostPuffs = 6;
    const float rate = groundDustK();
    // Forgetting the tracks makes each vehicle start afresh when dust comes back, instead of
    // puffing for the way driven meanwhile.
    if (rate <= 0) return tracks.clear();
    const float room = load(), follow = 1 - std::exp(-6 * dt);
    const int viewer = map.viewSide >= 0 ? map.viewSide : map.localSide;
    exempt = true;
    for (const game::Side& side : map.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            // Dust would give away a cloaked unit, so only its own side sees it.
            if (!unit.inUse || ((unit.flags & game::unit::Cloaked) && side.index != viewer)) continue;
            const auto* visual = effects.unitVisual(side.index, static_cast<int>(unit.slot));
            if (!visual || visual->type < 0) continue;
            const float x = visual->x, z = visual->y;
            const auto [entry, fresh] =
                tracks.try_emplace(static_cast<std::uint32_t>(side.index) << 16 | unit.slot);
            Track& track = entry->second;
            const float dx = x - track.x, dz = z - track.z, moved = std::hypot(dx, dz);
            // Stored before any of the tests below can leave the loop, so the next frame measures
            // from here even after a jump or a stretch out of view.
            track.x = x;
            track.z = z;
            track.lastSeen = frameNo;
            if (fresh) {
                track.acc = rnd(); // those who set off together do not puff in step
                continue;
            }
            if (moved > kJump || hidden(x, z)) {
                track.speed = 0;
                continue;
            }
            // Eased, so that uneven steps of the game do not make the dust flicker. A vehicle that
            // stops loses speed gradually.
            track.speed += (moved / dt - track.speed) * follow;
            // Also keeps the division by moved below away from zero. A standing vehicle keeps its
            // last heading.
            if (moved < 0.01f) continue;
            const float turn = std::min(2 * follow, 1.0f);
            track.dirX += (dx / moved - track.dirX) * turn;
            track.dirZ += (dz / moved - track.dirZ) * turn;
            // A sharp reversal can bring the eased direction close to zero, and then it is left
            // unscaled for this frame.
            if (const float l = std::hypot(track.dirX, track.dirZ); l > 0.001f) {
                track.dirX /= l;
                track.dirZ /= l;
            }
            if (track.speed < 3) continue;
            const game::Cell* cell = map.cellAt(static_cast<int>(x / 32), static_cast<int>(z / 32));
            if (cell && (cell->flags & game::cell::Concrete)) continue;

            const float sand = sandShare(map, x, z), strength = 0.2f + 0.8f * sand;
            const float weight = std::clamp(track.speed / 40, 0.25f, 1.4f);
            // Counts distance, not time. On full sand at speed 40, with rate and room at 1, each
            // pixel adds 0.26, so a puff comes about every 4 pixels.
            track.acc += (0.4f + 0.6f * strength) * moved * (0.12f + 0.14f * weight) * rate * room;
            if (track.acc < 1) continue;
            // The ground is sampled 8 behind the centre, about where the dust rises.
            const DustTint tint = dustTint(map, x - 8 * track.dirX, z - 8 * track.dirZ);
            for (int i = 0; i < kMostPuffs && track.acc >= 1; ++i) {
                --track.acc;
                // The running count changes sides with each puff, also across frames, so both
                // tracks smoke evenly.
                trailDust(terrain, x, z, track.dirX, track.dirZ, track.count++ % 2 ? 1.0f : -1.0f, weight,
                          strength * (0.75f + 0.25f * rate), sand > 0.5f, tint);
            }
            if (track.acc > 1) track.acc = 0; // after a stall nothing is made up for
        }
    }
    exempt = false;
    // Unsigned frame numbers aside, an entry must go unseen for more than 120 frames, so a unit
    // missing for a moment keeps its heading.
    if (frameNo % 256 == 0)
        std::erase_if(tracks, [&](const auto& track) { return frameNo - track.second.lastSeen > 120; });
}

// One puff from the left (side -1) or the right track (+1) of a vehicle that heads for (dirX, dirZ).
void CinematicFx::trailDust(const Terrain& terrain, float x, float z, float dirX, float dirZ, float side,
                            float weight, float amount, bool sandy, const DustTint& tint) {
    const float aside = rnd(3.5f, 6) * side, back = rnd(4, 9) * weight, out = side * rnd(1, 5);
    // (-dirZ, dirX) is the heading turned a quarter, so aside moves the puff across the vehicle.
    // Heading (1, 0) with aside 5 puts it at z + 5 and, at weight 1, 8 to 11 behind.
    const float px = x - (rnd(6, 9) + 2 * weight) * dirX - aside * dirZ;
    const float pz = z - (rnd(6, 9) + 2 * weight) * dirZ + aside * dirX;
    // Thrown back against the heading and outwards from its own track. The high drag soon ends
    // that push and leaves the puff to the wind. Firm ground makes it grow to only three quarters
    // of the size.
    add({.pos = {px, terrain.height(px, pz) + 1.5f, pz},
         .vel = {-back * dirX - out * dirZ + rnd(-1.5f, 1.5f), (0.6f + 0.4f * weight) * rnd(2.5f, 6.5f),
                 -back * dirZ + out * dirX + rnd(-1.5f, 1.5f)},
         .life = rnd(2.5f, 3.5f) * (0.9f + 0.1f * std::min(weight, 1.4f)),
         .size0 = rnd(5, 7) * (0.7f + 0.3f * weight),
         .size1 = rnd(26, 34) * (0.65f + 0.5f * weight) * (sandy ? 1 : 0.75f),
         .angle = fx::kTurn * rnd(),
         .spin = rnd(-0.35f, 0.35f),
         .drag = 1.6f,
         .wind = 0.85f,
         .colour0 = tint,
         .colour1 = fx::paler(tint),
         .opacity = amount * (0.3f + 0.26f * std::min(weight, 1.2f)),
         .fadeIn = 0.05f,
         .fadeOut = 0.78f,
         .erode0 = 0.16f,
         .erode1 = 0.78f,
         .noiseScale = 1.45f,
         .soft = 0.3f,
         .seed = rnd(),
         .dust = 1});
}

} // namespace vyr::render3d
