// What the map's own tile pictures tell about the ground: where there is sand and where rock, how high the
// rock is, which colours it has and where stones lie. The 3D ground follows it, so that the map keeps its
// look.
//
// Tiles are 32 x 32 pixels, one for each world pixel. Built and asked on one thread at a time.
#pragma once

#include "render3d/terrain/value_noise.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vyr::game {
class World;
} // namespace vyr::game
namespace vyr::render {
class TileAtlas;
} // namespace vyr::render

namespace vyr::render3d {

using Rgb = std::array<float, 3>; // 0 to 255

constexpr float lumaOf(const Rgb& colour) {
    return 0.299f * colour[0] + 0.587f * colour[1] + 0.114f * colour[2];
}

// From a guide's height to that of the ground, 0 to 2.4: high ground is steeper.
inline float steepened(float height) {
    return height * (1.6f + 0.8f * smoothstep(clamp01((height - 0.1333f) / 0.8667f)));
}

class TerrainGuide {
public:
    struct Params {
        // Over how many pixels rock rises from the sand: seen from below, from above, from the side.
        float rampUp = 12, rampDown = 8, rampSide = 9;
        int texelsPerCell = 0; // 16 or 32; anything else: by the map's size
        bool bake2D = false;
        bool reimagined = false;
    };
    struct Stone { // world pixels
        float x = 0, z = 0, size = 0;
    };
    enum Channel : std::uint8_t { RockShare, Height, Tone, Rugged };

    void clear();
    // False, with the reason in the log, when the map's pictures do not tell enough; it is clear then.
    bool build(const game::World& world, const render::TileAtlas* atlas, const Params& params);

    // At a point of the map, 0 to 1. All are 0 once the texels are released.
    float sample(Channel channel, float x, float y) const;
    float heightAt(float x, float y) const;
    float rockAt(float x, float y) const { return sample(RockShare, x, y); }

    void dump(const char* folder) const; // pictures of the channels

    bool active = false;
    int mapWidth = 0, mapHeight = 0; // cells
    int texelsPerCell = 16;
    int texWidth = 0, texHeight = 0;
    // A byte for each channel, the first lowest. May be released after the last question, like the next.
    std::vector<std::uint32_t> texels;
    std::vector<std::uint8_t> bakeHeight;   // for the 2D view's ground alone
    std::vector<std::uint8_t> blockedCells; // 1: sand and rock in one, and no vehicle enters
    std::vector<Stone> stones;
    Rgb sandColour{}, rockColour{};
    std::array<Rgb, 5> toneColours{}; // of broken rock, from dark to light
};

} // namespace vyr::render3d
