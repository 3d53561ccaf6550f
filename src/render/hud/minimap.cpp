/*
 * Turns the map into a texture with one pixel per cell and draws it in a frame, with an outline of
 * the area in view on top. The constructor boils the tiles down to mean colours, rebuild turns
 * cells and units into pixels and uploads them, and draw places the result. draw also stores
 * drawOrigin and drawScale, which screenToWorld reads back, so a press is converted by the
 * placement that was drawn last. Without a texture from rebuild, draw returns at once and leaves
 * both values alone.
 */
#include "render/hud/minimap.h"

#include "formats/data/r16_file.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

namespace vyr::render {

namespace {

constexpr Colour kBlack = 0xff000000;
constexpr Colour kWorm = 0xffa5b5c6;
constexpr std::size_t kRadarShade = 8; // of a house's colours
constexpr int kTileBits = 0xfff;

// Compares the low four bits alone: 0x01 and 0x11 both count as unexplored, 0 and 2 as explored.
bool isExplored(const game::Cell& cell) {
    return (cell.shroudByte & 0xf) != 1;
}

} // namespace

Minimap::Minimap(SDL_Renderer* renderer, const formats::R16File& tiles, const HouseColours& houseColours)
    : renderer_(renderer), houseColours_(houseColours) {
    // A colour's position is its tile number in paint, so no frame may be skipped here.
    tileColours.reserve(tiles.frames.size());
    for (const formats::R16Frame& frame : tiles.frames)
        tileColours.push_back(meanColour(formats::decodeFrame(tiles, frame, false)));
}

void Minimap::rebuild(const game::World& world, int viewSide, bool blank) {
    if (!texture_ || mapWidth != world.width || mapHeight != world.height) {
        mapWidth = world.width;
        mapHeight = world.height;
        texture_.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC,
                                         mapWidth, mapHeight));
        // The new size is already stored at this point, but the null texture makes the next
        // rebuild try again.
        if (!texture_) return;
        SDL_SetTextureBlendMode(texture_.get(), SDL_BLENDMODE_BLEND);
    }
    // The upload gets a bare pointer and the map size, so world.cells has to hold width times
    // height entries.
    const std::vector<Colour> pixels =
        blank ? std::vector<Colour>(world.cells.size(), kBlack) : paint(world, viewSide);
    uploadTexture(texture_.get(), pixels.data(), mapWidth, mapHeight);
}

std::vector<Colour> Minimap::paint(const game::World& world, int viewSide) const {
    std::array<Colour, game::kSides> sideColour{};
    for (int side = 0; side < game::kSides; ++side)
        sideColour[static_cast<std::size_t>(side)] = withAlpha(
            houseColours_[static_cast<std::size_t>(colourSlotOf(world, side)) & 15][kRadarShade], 255);

    std::vector<Colour> pixels;
    pixels.reserve(world.cells.size());
    for (const game::Cell& cell : world.cells) {
        // The low twelve bits are the tile number: 0x3012 gives 0x012, or 18. A number past the
        // end of tileColours is painted black.
        const std::size_t tile = cell.tile & kTileBits;
        // Tested before the building flag, so a building on unexplored ground stays black.
        if (shroudOn && !isExplored(cell))
            pixels.push_back(kBlack);
        else if (cell.flags & game::cell::Building)
            pixels.push_back(sideColour[cell.flags & game::cell::Side]);
        else
            pixels.push_back(tile < tileColours.size() ? tileColours[tile] : kBlack);
    }

    // Units come after the ground because they overwrite its pixels; in a shared cell the unit
    // painted last wins.
    for (const game::Side& side : world.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            if (!unit.inUse || unit.x < 0 || unit.y < 0) continue;
            const int x = game::cellOf(unit.x), y = game::cellOf(unit.y);
            const game::Cell* cell = world.cellAt(x, y);
            // Stricter than isExplored: with a shroudByte of 2 the ground is painted but a unit on
            // it is left out.
            if (!cell || (shroudOn && cell->shroudByte != 0)) continue;
            if (side.index != viewSide && (unit.flags & game::unit::Cloaked)) continue;
            const int kind = world.kindOf(unit);
            // Worms are tested first and so keep their own colour whatever their side. Of the
            // other units, airborne ones are skipped unless they are of the Bomber kind.
            if (kind == game::kind::Worm)
                pixels[world.cellIndex(x, y)] = kWorm;
            else if (kind == game::kind::Bomber || !(unit.flags & game::unit::Airborne))
                pixels[world.cellIndex(x, y)] = sideColour[static_cast<std::size_t>(side.index)];
        }
    }
    return pixels;
}

SDL_FRect Minimap::placement(const SDL_FRect& frame) const {
    if (mapWidth <= 0 || mapHeight <= 0) return frame;
    const auto w = static_cast<float>(mapWidth), h = static_cast<float>(mapHeight);
    float pixelsPerCell = std::min(frame.w / w, frame.h / h);
    // A 200 x 200 frame and a 64 x 64 map give 3.125, floored to 3: a picture of 192 pixels, 4 in
    // from each edge. Below 1 the floor would be 0 and the picture would vanish, so the fraction
    // stays.
    if (wholePixels && pixelsPerCell >= 1) pixelsPerCell = std::floor(pixelsPerCell);
    const float width = pixelsPerCell * w, height = pixelsPerCell * h;
    return {std::round(frame.x + (frame.w - width) / 2), std::round(frame.y + (frame.h - height) / 2), width,
            height};
}

void Minimap::draw(const SDL_FRect& frame, const Camera& camera, int viewW, int viewH, float alpha,
                   bool darkBacking, const std::vector<SDL_FPoint>* footprint) {
    if (!texture_) return;
    const SDL_FRect picture = placement(frame);
    drawOrigin = {picture.x, picture.y};
    drawScale = picture.w / static_cast<float>(mapWidth);

    const DrawStateGuard keep(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    if (darkBacking) {
        SDL_SetRenderDrawColor(renderer_, 0, 0, 0, static_cast<Uint8>(200 * alpha));
        SDL_RenderFillRect(renderer_, &frame);
    }
    // At a whole scale nearest sampling makes all cells equally large; at a fractional one it
    // would make them uneven.
    SDL_SetTextureScaleMode(texture_.get(), drawScale == std::floor(drawScale) ? SDL_SCALEMODE_NEAREST
                                                                               : SDL_SCALEMODE_PIXELART);
    SDL_SetTextureAlphaModFloat(texture_.get(), alpha);
    SDL_RenderTexture(renderer_, texture_.get(), nullptr, &picture);

    // The outline fades later than the picture: at alpha 0.5 it still has 0.65 of its strength.
    SDL_SetRenderDrawColor(renderer_, 255, 255, 255, static_cast<Uint8>(std::min(1.0f, 1.3f * alpha) * 230));
    if (footprint && footprint->size() >= 2)
        drawFootprint(picture, *footprint);
    else
        drawView(picture, camera, viewW, viewH);
}

void Minimap::drawView(const SDL_FRect& picture, const Camera& camera, int viewW, int viewH) const {
    // A cell is 32 world pixels wide. With drawScale 3, camera.x 640 lies 60 pixels into the
    // picture, and a 1280 pixel view at zoom 2 is 60 wide.
    const float scale = drawScale / 32;
    const float left = std::round(camera.x * scale + picture.x),
                top = std::round(camera.y * scale + picture.y);
    const float width = std::round(static_cast<float>(viewW) / camera.zoom * scale);
    const float height = std::round(static_cast<float>(viewH) / camera.zoom * scale);
    const float endX = picture.x + picture.w, endY = picture.y + picture.h;
    // Both corners are clamped, not the size, so a view that hangs over the map's edge is cut off
    // there instead of being pushed inwards.
    const SDL_FPoint from{std::clamp(left, picture.x, endX), std::clamp(top, picture.y, endY)};
    const SDL_FPoint to{std::clamp(left + width, picture.x, endX), std::clamp(top + height, picture.y, endY)};
    const SDL_FRect view{from.x, from.y, to.x - from.x, to.y - from.y};
    SDL_RenderRect(renderer_, &view);
}

void Minimap::drawFootprint(const SDL_FRect& picture, const std::vector<SDL_FPoint>& footprint) const {
    const float scale = drawScale / 32;
    std::vector<SDL_FPoint> line;
    line.reserve(footprint.size() + 1);
    for (const SDL_FPoint& point : footprint)
        line.push_back(
            {std::clamp(std::round(point.x * scale + picture.x), picture.x, picture.x + picture.w - 1),
             std::clamp(std::round(point.y * scale + picture.y), picture.y, picture.y + picture.h - 1)});
    // Repeating the first point closes the outline. This needs a point to be there, which draw
    // ensures by asking for two.
    line.push_back(line.front());
    SDL_RenderLines(renderer_, line.data(), static_cast<int>(line.size()));
}

// Undoes the placement: with origin 4 and scale 3, screen x 64 is cell 20, world x 640. On false
// the outputs are untouched, and before the first rebuild the map size of 0 makes every point fall
// outside.
bool Minimap::screenToWorld(float screenX, float screenY, float& worldX, float& worldY) const {
    const float x = (screenX - drawOrigin.x) / drawScale, y = (screenY - drawOrigin.y) / drawScale;
    if (x < 0 || y < 0 || x >= static_cast<float>(mapWidth) || y >= static_cast<float>(mapHeight))
        return false;
    worldX = 32 * x;
    worldY = 32 * y;
    return true;
}

} // namespace vyr::render
