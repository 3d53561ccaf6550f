// The radar picture: one pixel for each cell of the map, with the side colours of what can be seen.
#pragma once

#include "render/battlefield/camera.h"
#include "render/colour.h"
#include "render/drawing.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <cstdint>
#include <vector>

namespace vyr::formats {
struct R16File;
} // namespace vyr::formats
namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class Minimap {
public:
    // The colours must outlive the minimap; the tiles are only read here.
    Minimap(SDL_Renderer* renderer, const formats::R16File& tiles, const HouseColours& houseColours);
    Minimap(const Minimap&) = delete;
    Minimap& operator=(const Minimap&) = delete;

    // Paints the picture as that side sees the world; all black when `blank`.
    void rebuild(const game::World& world, int viewSide, bool blank);
    // Where the picture lies in a frame: in its middle.
    SDL_FRect placement(const SDL_FRect& frame) const;
    // The picture and the outline of the viewW x viewH view; `footprint` is the outline in world pixels of a
    // 3D view, or null.
    void draw(const SDL_FRect& frame, const Camera& camera, int viewW, int viewH, float alpha = 1,
              bool darkBacking = true, const std::vector<SDL_FPoint>* footprint = nullptr);
    // A point on the picture as drawn last, in world pixels; false outside it.
    bool screenToWorld(float screenX, float screenY, float& worldX, float& worldY) const;

    bool wholePixels = true;                  // enlarge by whole numbers only, or fill the frame
    bool shroudOn = true;                     // what the side has not explored stays black
    std::int32_t mapWidth = 0, mapHeight = 0; // cells
    SDL_FPoint drawOrigin{0, 0};              // of the picture drawn last
    float drawScale = 1;                      // its pixels for each cell
    std::vector<Colour> tileColours;          // the mean colour of each tile

private:
    std::vector<Colour> paint(const game::World& world, int viewSide) const;
    void drawView(const SDL_FRect& picture, const Camera& camera, int viewW, int viewH) const;
    void drawFootprint(const SDL_FRect& picture, const std::vector<SDL_FPoint>& footprint) const;

    SDL_Renderer* renderer_;
    const HouseColours& houseColours_;
    TexturePtr texture_; // null before the first rebuild
};

} // namespace vyr::render
