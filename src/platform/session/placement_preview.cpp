// Where a building that is to be placed would stand, cell by cell.
#include "platform/session/session.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

using render::rgba;

// The footprint's top left cell; the footprint lies around the pointer.
SDL_Point Session::placementTile(float screenX, float screenY) const {
    float worldX = 0, worldY = 0;
    screenToWorld(screenX, screenY, worldX, worldY, false);
    // A cell is 32 world units wide, so worldX 100 falls into cell 3.
    SDL_Point cell{static_cast<int>(worldX) / 32, static_cast<int>(worldY) / 32};
    // With nothing being placed the number is negative and no valid template, so template 0 is
    // measured instead.
    const auto& traits = world->buildingTemplate(std::max(input.placing, 0));
    if (traits.buildingClass != game::buildingclass::Concrete) {
        // Half the extra cells go to the left. A width of 96 is 3 cells and shifts by 1; 64 is 2
        // cells and shifts by 0, so an even footprint reaches further right and down.
        cell.x -= (std::max(traits.pixelWidth >> 5, 1) - 1) / 2;
        cell.y -= (std::max(traits.pixelHeight >> 5, 1) - 1) / 2;
    }
    cell.y = std::max(cell.y, world->buildTopRow ? 0 : 1); // where the order would put it
    return cell;
}

void Session::drawPlacement() {
    if (input.placing < 0 || !onBattlefield(input.x, input.y)) return;
    const SDL_Point corner = placementTile(input.x, input.y);
    game::PlacementCells allowed{};
    // The overall answer is not used, since each cell is coloured by its own entry in allowed.
    world->canPlaceBuilding(side, input.placing, corner.x, corner.y, &allowed);
    const auto& traits = world->buildingTemplate(input.placing);
    const std::uint32_t mask =
        traits.buildingClass == game::buildingclass::Concrete ? traits.occupiedMask : traits.placementMask;

    // The mask is a grid of four by four, row by row: bit 6 is column 2, row 1.
    for (int i = 0; i < 16; ++i) {
        if (!(mask >> i & 1)) continue;
        const bool free = allowed[static_cast<std::size_t>(i)];
        paintPlacementCell(corner.x + i % 4, corner.y + i / 4, free,
                           free ? rgba(60, 220, 90, 90) : rgba(230, 50, 40, 110), rgba(255, 255, 255, 120));
    }
}

// The original look has its own marks in place of the colours.
void Session::paintPlacementCell(int cellX, int cellY, bool free, render::Colour fill, render::Colour line) {
    if (in3d()) return fillCell3d(cellX, cellY, render::floatColour(fill), render::floatColour(line));
    const float size = 32 * camera.zoom;
    // World to screen: cell 5 with the camera at 100 and zoom 2 starts at (160 - 100) * 2 = 120
    // and is 64 wide.
    const SDL_FRect cell{std::round((static_cast<float>(cellX * 32) - camera.x) * camera.zoom),
                         std::round((static_cast<float>(cellY * 32) - camera.y) * camera.zoom), size, size};
    if (classicOn()) {
        if (const render::Sprite* mark = sprites_->get(free ? 0 : 1, -1, false); mark && mark->colour)
            SDL_RenderTexture(renderer_, mark->colour, nullptr, &cell);
        // Returns even if the mark is missing, so the colours never show in this look.
        return;
    }
    const render::DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    const auto use = [&](render::Colour colour) {
        SDL_SetRenderDrawColor(renderer_, render::redOf(colour), render::greenOf(colour),
                               render::blueOf(colour), render::alphaOf(colour));
    };
    // The fill comes first, or it would tint the border.
    use(fill);
    SDL_RenderFillRect(renderer_, &cell);
    use(line);
    SDL_RenderRect(renderer_, &cell);
}

} // namespace vyr::platform
