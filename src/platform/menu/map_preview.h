// A small picture of a map: a pixel for each cell, in the mean colour of its tile, with the players' starts.
#pragma once

#include "render/colour.h"
#include "render/drawing.h"

#include <SDL3/SDL_render.h>

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace vyr::formats {
struct MapFile;
} // namespace vyr::formats

namespace vyr::platform {

class MapPreview {
public:
    explicit MapPreview(SDL_Renderer* renderer) : renderer_(renderer) {}

    // `tiles` is the path of the map's tile set. One that cannot be read gives black ground.
    void build(const formats::MapFile& map, const std::string& tiles);
    // Fitted into it. Returns the marks of the players' starts, in their order.
    std::vector<SDL_FRect> draw(const SDL_FRect& rect) const;
    void clear();

    int width = 0, height = 0; // cells; 0: nothing was built

private:
    const std::vector<render::Colour>& meanColours(const std::string& tiles);

    SDL_Renderer* renderer_;
    render::TexturePtr texture_;
    std::vector<SDL_Point> starts_;
    std::map<std::string, std::vector<render::Colour>> tileColours_;
};

} // namespace vyr::platform
