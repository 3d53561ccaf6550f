// Rally points: which factory a click is about, what it does, and the flag at the place.
#pragma once

#include "game/world/world.h"

#include <SDL3/SDL_render.h>

#include <functional>
#include <optional>

namespace vyr::platform {

// The one selected building that can have a rally point, while no unit is selected; -1: none.
int selectedRallyFactory(const game::World& world, int side);
// Sets its point, or clears it by a click on the building itself. False: the click is free.
bool rallyClick(game::World& world, int side, int worldX, int worldY);
// `screen` tells where a place is seen, if it is.
void drawRallyPoint(SDL_Renderer* renderer, const game::World& world, int side, float zoom,
                    const std::function<std::optional<SDL_FPoint>(int worldX, int worldY)>& screen);

} // namespace vyr::platform
