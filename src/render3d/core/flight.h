// Where flyers fly. The simulation keeps their height above the ground right under them; drawn like that they
// would copy every rise. Once in the air they follow a smooth floor instead that looks ahead along their way.
#pragma once

#include "game/world/records.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render3d {

class Terrain;

inline float heightOf(const game::Unit& unit) { // as the simulation has it, above the ground
    return static_cast<float>(unit.z & 0xffffff) / 65536;
}

class FlightSmoother {
public:
    // Once a frame, before any flyer is placed.
    void beginFrame(float seconds);
    // The height, on the terrain's scale, from which the flyer's own height counts. Carried units fly with
    // their carrier.
    float ground(const Terrain& terrain, const game::Unit& unit);
    // How far that is above the terrain; 0 for a unit on the ground.
    float lift(const Terrain& terrain, const game::Unit& unit);
    // The same for a point without a flyer of its own.
    float groundAt(const Terrain& terrain, float x, float y, float height);
    // The state of one flyer goes on as that of another.
    void adopt(std::uint32_t from, std::uint32_t to);

    static std::uint32_t keyOf(const game::Unit& unit);

private:
    struct State {
        float floor = 0, rate = 0; // world pixels, and a second
        float x = 0, y = 0, vx = 0, vy = 0;
        std::uint32_t frame = 0;
        bool valid = false, carried = false;
    };

    float cruise(const Terrain& terrain, const game::Unit& unit);
    float ceiling(const Terrain& terrain); // over nearly all of the map

    std::unordered_map<std::uint32_t, State> states_;
    std::uint32_t frame_ = 0;
    float seconds_ = 0;
    int ceilingOf_ = 0; // the terrain's generation
    float ceiling_ = 0;
};

} // namespace vyr::render3d
