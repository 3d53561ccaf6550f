/*
 * Turns a map into a texture with one pixel per cell and paints it, fitted and centred, into a
 * rectangle. build() takes the ground colours from meanColours(), which caches them by tile set
 * path, lets resources override them and notes the start cells. draw() then scales the texture and
 * lays a mark over each start. It relies on width and height still matching the texture, so before
 * build(), or after clear(), it paints nothing and returns no marks.
 */
#include "platform/menu/map_preview.h"

#include "formats/data/map_file.h"
#include "formats/data/names.h"
#include "formats/data/r16_file.h"
#include "formats/text/folders.h"
#include "platform/data/game_data.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <exception>
#include <utility>

namespace vyr::platform {

using render::Colour;

namespace {

constexpr Colour kBlack = 0xff000000;
constexpr int kResource = 1, kThickResource = 2, kStart = 23; // map-object codes

} // namespace

const std::vector<Colour>& MapPreview::meanColours(const std::string& tiles) {
    // The entry is made before the file is read, so a tile set that failed keeps its empty list
    // and is neither read nor logged again.
    const auto [entry, isNew] = tileColours_.try_emplace(tiles);
    std::vector<Colour>& colours = entry->second;
    if (!isNew) return colours;
    try {
        const formats::R16File file =
            loadTiles(tiles, formats::findOverlayFile({}, formats::parentFolder(tiles),
                                                      formats::names::kRules, formats::names::kPalette));
        // All frames start black: if decoding throws halfway, the colours found so far stay and
        // the rest remain black.
        colours.assign(file.frames.size(), kBlack);
        for (std::size_t i = 0; i < colours.size(); ++i)
            colours[i] = render::meanColour(formats::decodeFrame(file, file.frames[i], false));
    } catch (const std::exception& error) {
        SDL_Log("Map preview: %s", error.what());
    }
    return colours;
}

void MapPreview::build(const formats::MapFile& map, const std::string& tiles) {
    const std::vector<Colour>& colours = meanColours(tiles);
    if (!texture_ || map.width != width || map.height != height) {
        width = map.width;
        height = map.height;
        texture_.reset();
        if (width > 0 && height > 0)
            texture_.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC,
                                             width, height));
        if (texture_) SDL_SetTextureScaleMode(texture_.get(), SDL_SCALEMODE_NEAREST);
    }
    starts_.clear();
    std::vector<Colour> pixels(map.cells.size(), kBlack);
    for (std::size_t i = 0; i < map.cells.size(); ++i) {
        const formats::MapCell& cell = map.cells[i];
        // The low twelve bits select the tile, so 0x1005 gives tile 5. An index past the end of
        // the colours leaves the cell black.
        const std::size_t tile = cell.tile & 0xfff;
        if (tile < colours.size()) pixels[i] = colours[tile];
        if (cell.special == kResource) pixels[i] = 0xff2f7fd8;
        if (cell.special == kThickResource) pixels[i] = 0xff1f5fb0;
        // Cells lie row by row: on a map 64 wide, index 130 gives x = 130 % 64 = 2 and y = 130 /
        // 64 = 2.
        if (cell.special == kStart)
            starts_.push_back({static_cast<int>(i) % map.width, static_cast<int>(i) / map.width});
    }
    if (texture_) render::uploadTexture(texture_.get(), pixels.data(), width, height);
}

void MapPreview::clear() {
    // The start cells may stay, since draw() stops at the missing texture, and the cached colours
    // serve the next build().
    texture_.reset();
    width = height = 0;
}

std::vector<SDL_FRect> MapPreview::draw(const SDL_FRect& rect) const {
    std::vector<SDL_FRect> marks;
    if (!texture_) return marks;
    // The smaller ratio keeps the whole map inside: 64 x 32 cells in 200 x 200 give k = 3.125, a
    // picture of 200 x 100 and 50 free above and below.
    const float k = std::min(rect.w / static_cast<float>(width), rect.h / static_cast<float>(height));
    const float w = k * static_cast<float>(width), h = k * static_cast<float>(height);
    const SDL_FRect picture{std::round(rect.x + (rect.w - w) / 2), std::round(rect.y + (rect.h - h) / 2), w,
                            h};
    SDL_RenderTexture(renderer_, texture_.get(), nullptr, &picture);

    const render::DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_BLEND);
    const float size = std::max(3 * k, 4.0f);
    for (const SDL_Point& start : starts_) {
        // Half a cell leads to the cell's centre. With k = 2 the mark is 6 wide, so x = 10 puts it
        // at 21 - 3 = 18 from the picture's edge.
        const float x = picture.x + (static_cast<float>(start.x) + 0.5f) * k - size / 2;
        const float y = picture.y + (static_cast<float>(start.y) + 0.5f) * k - size / 2;
        const SDL_FRect edge{x - 1, y - 1, size + 2, size + 2}, mark{x, y, size, size};
        SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 220);
        SDL_RenderFillRect(renderer_, &edge);
        SDL_SetRenderDrawColor(renderer_, 255, 230, 120, 255);
        SDL_RenderFillRect(renderer_, &mark);
        marks.push_back(mark);
    }
    return marks;
}

} // namespace vyr::platform
