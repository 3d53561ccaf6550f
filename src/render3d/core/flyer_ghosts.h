// Flyers that leave the map are gone for the simulation. Where the view goes on beyond the edge they are seen
// to fly on for a while.
#pragma once

#include "game/world/records.h"

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render3d {

class FlyerGhosts {
public:
    // How visible a flyer is at a map point, 0 to 1. An empty one ends all ghosts.
    using Fade = std::function<float(float x, float y)>;
    // Marks a flyer that delivers a single unit.
    static constexpr std::uint32_t kBringsUnit = 0x20000000;

    void update(const game::World& world, float seconds, const Fade& fade);

    struct Ghost {
        game::Unit unit; // under a slot number of its own
        float x = 0, y = 0, vx = 0, vy = 0;
        float age = 0;
        std::uint32_t slot = 0; // of the unit it was
    };
    std::vector<Ghost> ghosts; // the oldest first

private:
    struct Track {
        game::Unit unit;
        float x = 0, y = 0, vx = 0, vy = 0;
        float still = 0; // seconds since it last moved
        float fade = 0;
        bool moving = false;
        std::uint64_t frame = 0;
    };

    void watch(const game::World& world, float seconds, const Fade& fade);

    const game::World* world_ = nullptr; // only compared
    std::uint32_t tick_ = 0;
    std::uint64_t frame_ = 0;
    std::uint32_t serial_ = 0;
    std::unordered_map<std::uint32_t, Track> tracks_;
};

} // namespace vyr::render3d
