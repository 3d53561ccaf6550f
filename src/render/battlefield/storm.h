// What happens in the sandstorm over unexplored ground: lightning, gusts at its edge, and the clear ground
// around the player's own. Everything follows from the haze clock, cut into slots: the same clock shows the
// same events on every machine. Only their places depend on the view at the moment a slot begins.
#pragma once

#include "render/battlefield/haze_look.h"

#include <array>
#include <cstdint>
#include <functional>

namespace vyr::formats {
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

// The view's corners in world pixels: top left, top right, bottom right, bottom left.
using ViewQuad = std::array<std::array<float, 2>, 4>;
// Does this cell of the map lie under the storm?
using StormCovers = std::function<bool(int cellX, int cellY)>;

struct StormPoint {
    float x = 0, y = 0; // world pixels
};

// One flash in every slot of 28/15 seconds, some with a bolt.
class StormLightning {
public:
    static double startOf(std::int64_t slot); // clock seconds
    static bool hasBolt(std::int64_t slot);
    static float glowAt(double age); // brightness over a flash's age in seconds
    static float boltAt(double age);

    void update(double clockSeconds, const ViewQuad& view, int mapWidth, int mapHeight,
                const StormCovers& covered);
    void apply(HazeLook& look, float scale) const;

    bool active = false;
    StormPoint at;
    float reach = 0;
    float glow = 0, strike = 0; // of the flash and of its bolt, now

private:
    void place(std::int64_t slot, const ViewQuad& view, int mapWidth, int mapHeight,
               const StormCovers& covered);
    void shapeBolt(std::int64_t slot);

    std::array<StormPoint, 8> path_;
    std::array<StormPoint, 4> branch_;
    std::int64_t slot_ = -1;
    bool placed_ = false;
    float maxReach_ = 0;
};

// Puffs of dust that break off the storm's edge and drift over explored ground.
class StormGusts {
public:
    static constexpr int kChannels = 4;
    static double slotLength(int channel); // seconds of the gusts' slower clock, like all below
    static float lifeOf(int channel, std::int64_t slot);
    static double startOf(int channel, std::int64_t slot);
    static float envelope(float share);

    void update(double clockSeconds, const ViewQuad& view, float windX, float windY, int mapWidth,
                int mapHeight, const StormCovers& covered);
    void apply(HazeLook& look) const;

private:
    struct Channel {
        std::int64_t slot = -1;
        bool placed = false;
        StormPoint origin;
    };
    struct Puff {
        StormPoint at;
        float halfLength = 0, strength = 0; // along the wind
    };
    static void place(Channel& channel, int number, std::int64_t slot, const ViewQuad& view, StormPoint wind,
                      int mapWidth, int mapHeight, const StormCovers& covered);

    std::array<Channel, kChannels> channels_;
    std::array<Puff, kChannels> puffs_;
};

// How fast the storm's time runs at a place, as its shader has it.
float stormSpeedAt(float x, float y, double clockSeconds);

// Returns how many discs it wrote.
int stormClearDiscs(const game::World& world, const formats::Templates& templates, int side,
                    const ViewQuad& view, bool beyondMap, HazeLook& look);

} // namespace vyr::render
