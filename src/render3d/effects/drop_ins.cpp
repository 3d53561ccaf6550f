// Dust around a building that comes down from the sky, and around one that is placed.
#include "game/world/world.h"
#include "render/colour.h"
#include "render3d/core/switches.h"
#include "render3d/effects/cinematic_fx.h"
#include "render3d/effects/emitters.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render3d {

namespace {

// The edge of a building's footprint.
struct Rim {
    // Two opposite corners on the ground. at() counts on x0 <= x1 and z0 <= z1; otherwise its
    // outward directions would point inward.
    float x0, z0, x1, z1;

    struct Spot {
        float x, z;       // on the edge
        float outX, outZ; // away from the building
    };

    float width() const { return x1 - x0; }
    float depth() const { return z1 - z0; }
    // Half the way around, used as the measure of a building's size: 192 for 96 by 96.
    float half() const { return width() + depth(); }
    float middleX() const { return (x0 + x1) / 2; }
    float middleZ() const { return (z0 + z1) / 2; }

    // `share` 0 to 1 of the way around. The dust leaves straight from an edge by the share `straight`, for
    // the rest away from the middle.
    Spot at(float share, float straight) const {
        // Distance walked from the corner (x0, z0), first along z0, then x1, z1 and back along x0.
        // With 64 by 32, a share of 0.5 gives t = 96, the opposite corner (x1, z1).
        const float t = share * 2 * half(), w = width(), d = depth();
        // Starts with the values for the fourth edge; the branches below replace them for the
        // other three.
        float x = x0, z = z1 - (t - 2 * w - d), nx = -1, nz = 0;
        if (t < w) {
            x = x0 + t, z = z0, nx = 0, nz = -1;
        } else if (t < w + d) {
            x = x1, z = z0 + t - w, nx = 1;
        } else if (t < 2 * w + d) {
            x = x1 - (t - w - d), z = z1, nx = 0, nz = 1;
        }
        // The small addition avoids a division by zero when the footprint has no size and the
        // point is the middle itself.
        const float dx = x - middleX(), dz = z - middleZ(), away = std::hypot(dx, dz) + 0.001f;
        // In the middle of an edge both directions agree; towards the corners they differ, and the
        // mix fans the dust out there. The mix is shorter than 1, so it is brought back to unit
        // length below, or corner dust would be slower.
        const float vx = std::lerp(dx / away, nx, straight), vz = std::lerp(dz / away, nz, straight);
        const float length = std::hypot(vx, vz) + 0.001f;
        return {x, z, vx / length, vz / length};
    }
};

} // namespace

// Layers four things: a low skirt rolling outwards, slower clouds that rise, a shock ring and
// thrown debris. load() scales the number of particles, not their look.
void CinematicFx::dropIn(const Terrain& terrain, float x0, float z0, float x1, float z1,
                         render::Colour colour, bool alternative) {
    const Rim rim{x0, z0, x1, z1};
    // A footprint of 96 by 96 has size 1; the limits keep tiny and huge buildings from getting
    // specks or walls of dust.
    const float room = load(), around = rim.half(), size = std::clamp(around / 192, 0.5f, 1.4f);
    const float amount = alternative ? 0.55f : 1.0f, reach = 0.7f + 0.3f * amount;
    const auto channel = [](int value) { return static_cast<float>(value) / 255; };
    const Vec3 ground{channel(render::redOf(colour)), channel(render::greenOf(colour)),
                      channel(render::blueOf(colour))};
    // Mostly the colour of the ground, with a pale sandy share so that it stands out from it.
    const Vec3 dust = ground * 0.6f + Vec3{0.96f, 0.87f, 0.72f} * 0.4f;

    // For 96 by 96 at full load this is 192 / 6 = 32, and 17 for the alternative. It can reach 0
    // at low load; then the loop, and with it the division by skirt, is skipped.
    const int skirt = static_cast<int>(std::clamp(around / 6, 18.0f, 48.0f) * amount * room);
    for (int i = 0; i < skirt; ++i) {
        // Each particle gets its own slot along the edge and is shifted only within it, which
        // leaves no large gaps or clumps.
        const Rim::Spot p = rim.at((static_cast<float>(i) + 0.8f * rnd()) / static_cast<float>(skirt), 0.55f);
        const float speed = rnd(80, 150) * reach * size, ahead = 4 * rnd();
        add({.pos = {p.x + ahead * p.outX, terrain.height(p.x, p.z) + 3, p.z + ahead * p.outZ},
             .vel = {speed * p.outX, rnd(3, 10), speed * p.outZ},
             .life = rnd(2.6f, 4.2f),
             .size0 = rnd(12, 18) * size,
             .size1 = rnd(50, 72) * size * reach,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.5f, 0.5f),
             .drag = 2.3f,
             .wind = 0.5f,
             .colour0 = dust,
             .colour1 = dust,
             .opacity = 0.6f,
             .fadeIn = 0.03f,
             .fadeOut = 0.55f,
             .erode0 = 0.22f,
             .erode1 = 0.72f,
             .noiseScale = 1.35f,
             .soft = 0.2f,
             .seed = rnd()});
    }
    // Counts down to and including 0, so there is always one cloud: a value of 8 makes nine.
    for (int i = static_cast<int>(8 * amount * room); i >= 0; --i) {
        const Rim::Spot p = rim.at(rnd(), 0.55f);
        add({.pos = {p.x, terrain.height(p.x, p.z) + 4, p.z},
             .vel = {rnd(20, 45) * p.outX, rnd(18, 38) * amount, rnd(20, 45) * p.outZ},
             .life = rnd(3.5f, 5.5f),
             .size0 = rnd(16, 22) * size,
             .size1 = rnd(60, 85) * size * amount,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.3f, 0.3f),
             .drag = 1.6f,
             .gravity = 6,
             .wind = 0.8f,
             .colour0 = dust,
             .colour1 = dust,
             .opacity = 0.5f,
             .fadeIn = 0.05f,
             .fadeOut = 0.6f,
             .erode0 = 0.22f,
             .erode1 = 0.72f,
             .noiseScale = 1.3f,
             .soft = 0.3f,
             .seed = rnd()});
    }
    // Starts near the edge and ends well outside: for 96 by 96 the distances are 96 and 288, or 96
    // and about 236 for the alternative.
    shockRing(terrain, rim.middleX(), rim.middleZ(), 0.9f, 0.5f * around,
              1.5f * around * (0.6f + 0.4f * amount), dust, 0.55f * amount);
    // Unlike the clouds this stops above 0, so at low load there may be no debris at all.
    for (int i = static_cast<int>(10 * amount * room); i > 0; --i) {
        const Rim::Spot p = rim.at(rnd(), 0.55f);
        const float speed = rnd(40, 90), width = rnd(1.4f, 2.4f);
        add({.pos = {p.x, terrain.height(p.x, p.z) + 3, p.z},
             .vel = {speed * p.outX, rnd(50, 110), speed * p.outZ},
             .life = rnd(1, 1.6f),
             .size0 = width,
             .size1 = width,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-9, 9),
             .gravity = 320,
             .colour0 = dust * 0.55f,
             .colour1 = dust * 0.55f,
             .fadeIn = 0,
             .fadeOut = 0.3f,
             .seed = rnd(),
             .mode = Mode::Debris});
    }
}

// Buildings that stand there already ring no more: only those seen to appear do.
void CinematicFx::placementRings(const game::World& map, const Terrain& terrain, const Hidden& hidden) {
    // Read once, on the first call. Text without a number gives 0, which leaves the replay off.
    static const float demo = std::strtof(switchText("VYR_RING_DEMO").data(), nullptr); // seconds
    constexpr int kFresh = 12; // steps of the build-up
    const bool on = ringsOn && groundDustK() > 0;
    bool replay = false;
    // The clock advances only while the demo and the rings are on. Subtracting the period instead
    // of setting 0 keeps the remainder, so the rhythm doesn't drift.
    if (demo > 0 && on && (ringClock += frameDt) >= demo) {
        ringClock -= demo;
        replay = true;
    }
    for (const game::Side& side : map.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            if (building.inUse != 1) continue;
            const auto born = static_cast<std::uint32_t>(building.creationTick) + 1;
            // Side in the upper 16 bits, slot in the lower: side 2, slot 5 gives 131077. Slots
            // must stay below 65536 or sides would mix. The stored tick tells a new building from
            // an earlier one in the same slot.
            const auto [entry, added] =
                placed.try_emplace(static_cast<std::uint32_t>(side.index) << 16 | building.slot, born);
            if (!replay) {
                if (!added && entry->second == born) continue;
                // Recorded before the tests below, so a building that fails them now is not looked
                // at again later and can't ring late.
                entry->second = born;
                // On the first pass everything standing is only recorded. After that a ring needs
                // a building that is going up and still within its first steps.
                if (!primed || !on || !(building.flags & game::building::BuildingUp) ||
                    building.sellCountdown > kFresh)
                    continue;
            }
            // A cell is 32 units wide, and the right and bottom cells belong to the building,
            // hence the + 1: cells 3 to 4 reach from 96 to 160.
            const auto edge = [](int cell) { return static_cast<float>(32 * cell); };
            const float x0 = edge(building.cellX), x1 = edge(building.rightCell + 1);
            const float z0 = edge(building.cellY), z1 = edge(building.bottomCell + 1);
            const float x = (x0 + x1) / 2, z = (z0 + z1) / 2;
            // A building hidden at its middle gets no ring, and none when it comes into view, as
            // it is already recorded.
            if (!hidden(x, z)) placementRing(map, terrain, x0, z0, x1, z1, sandShare(map, x, z) > 0.3f);
        }
    }
    primed = true;
    // Entries of buildings that are gone stay in the map, so it is emptied when it grows too
    // large. Clearing primed makes the next call record the standing buildings again without a
    // ring for each.
    if (placed.size() > 4096) {
        placed.clear();
        primed = false;
    }
}

void CinematicFx::placementRing(const game::World& map, const Terrain& terrain, float x0, float z0, float x1,
                                float z1, bool sandy) {
    const Rim rim{x0, z0, x1, z1};
    const float room = load(), rate = groundDustK(), around = rim.half();
    const float size = std::clamp(around / 128, 0.5f, 1.4f), faint = sandy ? 1 : 0.7f;
    // Holds for every particle added below and is taken back at the end; a return in between would
    // leave it set for other effects.
    exempt = true;
    // The 4 is added after the rounding, so the skirt is never empty and the division by it is
    // valid. For 64 by 64 at full rate and load: 128 / 7 gives 18, plus 4 is 22.
    const int skirt =
        static_cast<int>((0.5f * rate + 0.5f) * std::clamp(around / 7, 10.0f, 36.0f) * room) + 4;
    const auto tintAt = [&](const Rim::Spot& p) {
        // Looks 12 units outside the edge, so the dust takes the colour of the ground beside the
        // building, and each side can have its own.
        return dustTint(map, p.x + 12 * p.outX, p.z + 12 * p.outZ);
    };
    for (int i = 0; i < skirt; ++i) {
        const Rim::Spot p = rim.at((static_cast<float>(i) + 0.8f * rnd()) / static_cast<float>(skirt), 0.5f);
        const DustTint tint = tintAt(p);
        const float speed = rnd(55, 95) * size, ahead = 3 * rnd();
        add({.pos = {p.x + ahead * p.outX, terrain.height(p.x, p.z) + 2, p.z + ahead * p.outZ},
             .vel = {speed * p.outX, rnd(3, 8), speed * p.outZ},
             .life = rnd(1.8f, 2.8f),
             .size0 = rnd(8, 12) * size,
             .size1 = rnd(34, 48) * size,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.6f, 0.6f),
             .drag = 3.2f,
             .wind = 0.7f,
             .colour0 = tint,
             .colour1 = fx::paler(tint),
             .opacity = (0.3f + 0.16f * rate) * faint,
             .fadeIn = 0.04f,
             .fadeOut = 0.75f,
             .erode0 = 0.22f,
             .erode1 = 0.8f,
             .noiseScale = 1.4f,
             .soft = 0.22f,
             .seed = rnd(),
             .dust = 1});
    }
    // Two at least, six at full rate and load. They are slower and live longer than the skirt, so
    // some haze remains after it.
    const int bursts = static_cast<int>(4 * rate * room) + 2;
    for (int i = 0; i < bursts; ++i) {
        const Rim::Spot p = rim.at((static_cast<float>(i) + rnd()) / static_cast<float>(bursts), 0.5f);
        const DustTint tint = tintAt(p);
        add({.pos = {p.x, terrain.height(p.x, p.z) + 3, p.z},
             .vel = {rnd(15, 30) * p.outX, rnd(12, 22), rnd(15, 30) * p.outZ},
             .life = rnd(2.4f, 3.4f),
             .size0 = rnd(12, 16) * size,
             .size1 = rnd(44, 60) * size,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.3f, 0.3f),
             .drag = 2,
             .gravity = 5,
             .wind = 0.85f,
             .colour0 = tint,
             .colour1 = fx::paler(tint),
             .opacity = (0.26f + 0.12f * rate) * faint,
             .fadeIn = 0.06f,
             .fadeOut = 0.75f,
             .erode0 = 0.22f,
             .erode1 = 0.8f,
             .noiseScale = 1.35f,
             .soft = 0.3f,
             .seed = rnd(),
             .dust = 1});
    }
    // One ring has one colour, so it is taken at the middle. Away from sand it is fainter, like
    // the dust above.
    shockRing(terrain, rim.middleX(), rim.middleZ(), 0.8f, 0.5f * around, 1.1f * around,
              dustTint(map, rim.middleX(), rim.middleZ()), 0.35f * rate * (sandy ? 1 : 0.6f));
    exempt = false;
}

} // namespace vyr::render3d
