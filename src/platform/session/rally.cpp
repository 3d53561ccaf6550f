/*
 * Decides whether a click concerns a factory's rally point, gives the matching order, and draws a
 * dashed line and a flag to the point. Click and drawing ask the same selection test, so they
 * agree on the building, and both stop when it gives -1. The point itself is kept by the world;
 * nothing is stored here between calls. Positions are world pixels, 32 to a cell, until the
 * caller's function turns them into places on the screen.
 */
#include "platform/session/rally.h"

#include "render/drawing.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

// The building's picture; its place in the world is the picture's lower left corner.
SDL_Rect pictureOf(const game::World& world, const game::Building& building) {
    const auto& traits = world.templateOf(building);
    return {building.cellX * 32, building.cellY * 32, traits.pixelWidth, traits.pixelHeight};
}

} // namespace

int selectedRallyFactory(const game::World& world, int side) {
    if (side < 0 || side >= game::kSides) return -1;
    const game::Side& own = world.sides[static_cast<std::size_t>(side)];
    // A single selected unit is enough to give up, which leaves the click to the units.
    for (const game::Unit& unit : liveUnits(own))
        if (unit.selected) return -1;
    int found = -1;
    for (const game::Building& building : liveBuildings(own)) {
        if (!building.selected) continue;
        const int slot = static_cast<int>(building.slot);
        // A second selected building spoils the result even if the first one qualifies, and so
        // does one that cannot have a rally point.
        if (found >= 0 || !world.canHaveRallyPoint(side, slot)) return -1;
        found = slot;
    }
    return found;
}

bool rallyClick(game::World& world, int side, int worldX, int worldY) {
    const int slot = selectedRallyFactory(world, side);
    if (slot < 0) return false;
    const SDL_Point at{worldX, worldY};
    const SDL_Rect picture = pictureOf(world, *world.building(side, slot));
    // The building's own picture is tested first, so no point can be set beneath it. Shifting by 5
    // divides by 32 and rounds down: -5 becomes cell -1, where a plain division would give 0.
    if (SDL_PointInRect(&at, &picture))
        world.orderClearRallyPoint(side, slot);
    else if (world.onMap(worldX >> 5, worldY >> 5))
        world.orderSetRallyPoint(side, slot, worldX >> 5, worldY >> 5);
    // The click counts as used even when it fell outside the map and gave no order.
    return true;
}

void drawRallyPoint(SDL_Renderer* renderer, const game::World& world, int side, float zoom,
                    const std::function<std::optional<SDL_FPoint>(int worldX, int worldY)>& screen) {
    const int slot = selectedRallyFactory(world, side);
    int cellX = 0, cellY = 0;
    if (slot < 0 || !world.rallyPoint(side, slot, cellX, cellY)) return;
    const SDL_Rect picture = pictureOf(world, *world.building(side, slot));
    // The line runs from the middle of the picture to the middle of the cell, three quarters down:
    // cell 3, 5 gives 112, 184.
    const auto start = screen(picture.x + picture.w / 2, picture.y + picture.h / 2),
               end = screen(cellX * 32 + 16, cellY * 32 + 24);
    if (!start || !end) return;
    const SDL_FPoint from = *start, foot = *end;
    // Zooming out does not shrink the flag and dashes below their basic size.
    const float s = std::max(zoom, 1.0f);

    const render::DrawStateGuard guard(renderer);
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
    const auto colour = [&](int r, int g, int b, int a) {
        SDL_SetRenderDrawColor(renderer, static_cast<Uint8>(r), static_cast<Uint8>(g), static_cast<Uint8>(b),
                               static_cast<Uint8>(a));
    };
    const float length = std::hypot(foot.x - from.x, foot.y - from.y);
    // The lower limit of 1 keeps two coinciding places from dividing by zero.
    const SDL_FPoint step{(foot.x - from.x) / std::max(length, 1.0f),
                          (foot.y - from.y) / std::max(length, 1.0f)};
    // Dashes are 6 * s long and start every 12 * s, with the last one cut at the end: a length of
    // 15 at s = 1 gives 0 to 6 and 12 to 15.
    for (float at = 0; at < length; at += 12 * s) {
        const float to = std::min(at + 6 * s, length);
        // shade is both the choice of colour and the offset in pixels: the dark dash goes down
        // first, one pixel off, and the light one covers it.
        for (const float shade : {1.0f, 0.0f}) {
            shade > 0 ? colour(0, 0, 0, 150) : colour(255, 226, 150, 220);
            SDL_RenderLine(renderer, from.x + step.x * at + shade, from.y + step.y * at + shade,
                           from.x + step.x * to + shade, from.y + step.y * to + shade);
        }
    }
    const SDL_FRect shadow{foot.x - s + 1, foot.y - 20 * s + 1, 2 * s, 20 * s};
    // The pole stands on foot and rises 20 * s, so the marked place is its lower end and not the
    // flag.
    const SDL_FRect pole{foot.x - s, foot.y - 20 * s, 2 * s, 20 * s};
    colour(0, 0, 0, 160);
    SDL_RenderFillRect(renderer, &shadow);
    colour(230, 220, 200, 255);
    SDL_RenderFillRect(renderer, &pole);
    constexpr SDL_FColor kFlag{0.94f, 0.66f, 0.20f, 1};
    const SDL_Vertex flag[3] = {{{foot.x + s, foot.y - 20 * s}, kFlag, {}},
                                {{foot.x + 13 * s, foot.y - 15 * s}, kFlag, {}},
                                {{foot.x + s, foot.y - 10 * s}, kFlag, {}}};
    SDL_RenderGeometry(renderer, nullptr, flag, 3, nullptr, 0);
    const SDL_FRect ring{foot.x - 6 * s, foot.y - 2 * s, 12 * s, 4 * s};
    colour(255, 226, 150, 200);
    SDL_RenderRect(renderer, &ring);
}

} // namespace vyr::platform
