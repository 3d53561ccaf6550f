// All ground tiles of one tile set in one texture, each with a gutter of its own edge pixels.
#pragma once

#include "render/colour.h"
#include "render/drawing.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <cstdint>
#include <string_view>
#include <vector>

namespace vyr::formats {
struct R16File;
} // namespace vyr::formats

namespace vyr::render {

class ArtPack;

class TileAtlas {
public:
    // `hq` enlarges the tiles four times. An art pack with pictures for `tileSet` sets the scale instead.
    // Throws when the texture cannot be made.
    TileAtlas(SDL_Renderer* renderer, const formats::R16File& tiles, bool hq = false,
              const ArtPack* pack = nullptr, std::string_view tileSet = {});

    // A pixel of the game's own tile, 32 x 32; opaque black outside.
    Colour pixel(int tile, int x, int y) const;

    // The texture to draw from at `zoom` screen pixels per world pixel, and the tile's place in it.
    SDL_Texture* textureFor(float zoom) const;
    SDL_FRect sourceRect(int tile, float zoom) const;
    // The tile's place in the full texture.
    SDL_FRect sourceRect(int tile) const;

    std::vector<Colour> pixels; // 1024 a tile, the game's own pixels even where a pack replaces the tile
    TexturePtr texture;
    TexturePtr halfTexture; // for zoomed-out views; null below scale 4
    std::int32_t count = 0; // tiles
    std::int32_t scale = 1; // texture pixels per world pixel
    std::int32_t packTiles = 0;

private:
    SDL_FRect rectAt(int tile, float atlasScale) const;
    bool usesHalf(float zoom) const;
    std::vector<Colour> plainPicture(const formats::R16File& tiles);
    std::vector<Colour> scaledPicture(const std::vector<Colour>& plain, const ArtPack* pack,
                                      std::string_view tileSet);
};

} // namespace vyr::render
