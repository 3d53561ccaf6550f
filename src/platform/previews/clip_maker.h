// The short clips that the help of options shows: the example battle with an option's values one after
// another, or with what the player can do. Made once and shipped with the program.
#pragma once

#include "render/text/text.h"

#include <SDL3/SDL_render.h>

#include <string>

namespace vyr::platform {

// Draws all clips into the folder, or the one that is named. Returns the program's exit code.
int renderOptionClips(SDL_Renderer* renderer, render::TextRenderer& text, const std::string& dataDir,
                      const std::string& folder, const std::string& only);

} // namespace vyr::platform
