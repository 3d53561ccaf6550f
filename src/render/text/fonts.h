// How fonts come to be: the program's built-in faces, and the places of a bitmap font's glyphs.
#pragma once

#include "render/text/text.h"

#include <SDL3/SDL_rect.h>

#include <memory>
#include <string_view>
#include <vector>

namespace vyr::render {

std::unique_ptr<TtfFont> builtInFont(SDL_Renderer* renderer, std::string_view name); // null: there is none

// The place of each glyph in a picture of that width, in rows; `height` becomes the picture's.
std::vector<SDL_Rect> placeGlyphs(const formats::Font& font, int width, int& height);

} // namespace vyr::render
