// How menus show example pictures.
#pragma once

#include "platform/previews/graphics_previews.h"
#include "platform/ui/ui.h"

#include <string_view>

namespace vyr::platform {

// The picture as large as it fits; until there is one the title and word of what goes on, or the message when
// no picture will come.
void drawPreviewCard(Ui& ui, const SDL_FRect& rect, const GraphicsPreviews::Picture& picture,
                     std::string_view title, std::string_view message, float scale);
// The values of the option that the player points at, side by side; without one the player's settings.
void customPreviewColumn(Ui& ui, GraphicsPreviews& previews, const Settings& settings,
                         const PictureProbe& probe, const SDL_FRect& rect, float scale);

} // namespace vyr::platform
