// One drawable picture of the game's sprite file, in one house's colours or in grey. The textures belong to
// the sprite cache; a sprite is good for the frame in which it was handed out.
#pragma once

#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <vector>

namespace vyr::formats {
struct R16Frame;
} // namespace vyr::formats

namespace vyr::render {

struct Sprite {
    struct Level {
        SDL_Texture* colour = nullptr; // alpha blending
        SDL_Texture* shadow = nullptr; // multiplies: white leaves the ground as it is; may be null
        float scale = 1;               // texture pixels per world pixel
        SDL_Texture* glow = nullptr;   // additive; art packs only
    };

    SDL_Texture* colour = nullptr; // of the first level
    SDL_Texture* shadow = nullptr; // of the first level, or null
    std::int32_t width = 0;        // in world pixels, 32 to a cell
    std::int32_t height = 0;
    float drawW = 0; // size at which the picture is drawn, in world pixels
    float drawH = 0;
    const formats::R16Frame* frame = nullptr; // its x and y place the picture; never null in a cached sprite
    std::vector<Level> levels;                // largest first
    bool fromPack = false;
    bool packHotspot = false;
    float top = 0, bottom = 0, left = 0,
          right = 0;              // box of the solid pixels, in world pixels; art packs only
    std::array<float, 25> foot{}; // ground line of art-pack buildings
    bool hasFoot = false;
    std::uint64_t bytes = 0; // texture memory of all levels
    std::uint64_t lastUse = 0;

    // The level to draw at `zoom` screen pixels per world pixel. Only for sprites with at least one level.
    const Level& level(float zoom) const;
};

} // namespace vyr::render
