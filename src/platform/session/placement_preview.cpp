// Where a building that is to be placed would stand, cell by cell.
#include "platform/session/session.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

// The footprint's top left cell; the footprint lies around the pointer.
SDL_Point Session::placementTile(float screenX, float screenY) const {
    float worldX = 0, worldY = 0;
    screenToWorld(screenX, screenY, worldX, worldY, false);
    SDL_Point cell{static_cast<int>(worldX) / 32, static_cast<int>(worldY) / 32};
    const auto& rules = world->buildingTemplate(std::max(input.placing, 0));
    if (rules.buildingClass == game::buildingclass::Concrete) return cell;
    cell.x -= (std::max(rules.pixelWidth >> 5, 1) - 1) / 2;
    cell.y -= (std::max(rules.offsetY >> 5, 1) - 1) / 2;
    return cell;
}

void Session::drawPlacement() {
    if (input.placing < 0 || !onBattlefield(input.x, input.y)) return;
    const SDL_Point corner = placementTile(input.x, input.y);
    game::PlacementCells allowed{};
    world->canPlaceBuilding(side, input.placing, corner.x, corner.y, &allowed);
    const auto& rules = world->buildingTemplate(input.placing);
    const std::uint32_t mask =
        rules.buildingClass == game::buildingclass::Concrete ? rules.footprint : rules.placementMask;

    const render::DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    for (int i = 0; i < 16; ++i) {
        if (!(mask >> i & 1)) continue;
        const bool can = allowed[static_cast<std::size_t>(i)];
        if (in3d()) {
            fillCell3d(corner.x + i % 4, corner.y + i / 4,
                       can ? SDL_FColor{0.24f, 0.86f, 0.35f, 0.35f} : SDL_FColor{0.9f, 0.2f, 0.16f, 0.43f},
                       {1, 1, 1, 0.47f});
            continue;
        }
        const float size = 32 * camera.zoom;
        const SDL_FRect cell{
            std::round((static_cast<float>((corner.x + i % 4) * 32) - camera.x) * camera.zoom),
            std::round((static_cast<float>((corner.y + i / 4) * 32) - camera.y) * camera.zoom), size, size};
        if (classicOn()) {
            if (const render::Sprite* mark = sprites_->get(can ? 0 : 1, -1, false); mark && mark->colour)
                SDL_RenderTexture(renderer_, mark->colour, nullptr, &cell);
            continue;
        }
        if (can)
            SDL_SetRenderDrawColor(renderer_, 60, 220, 90, 90);
        else
            SDL_SetRenderDrawColor(renderer_, 230, 50, 40, 110);
        SDL_RenderFillRect(renderer_, &cell);
        SDL_SetRenderDrawColor(renderer_, 255, 255, 255, 120);
        SDL_RenderRect(renderer_, &cell);
    }
}

} // namespace vyr::platform
