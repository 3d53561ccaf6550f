// The ground, the marks on it, and the tiles of the shroud.
#include "formats/data/r16_file.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/terrain_layer.h"
#include "render/cells.h"
#include "render/effects/effects.h"
#include "render/sprites/tile_atlas.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

// The screen's edges of columns or rows of cells. Neighbours share them exactly, whatever the zoom.
class Grid {
public:
    // The camera is rounded once and each edge on its own, so a cell's width is the gap between
    // two rounded edges. At zoom 1.1 the edges of cells 0 to 3 fall on 0, 35, 70 and 106 before
    // the origin is taken off: widths 35, 35 and 36, with no seam or overlap.
    Grid(float camera, float zoom) : zoom_(zoom), origin_(std::round(static_cast<double>(camera) * zoom)) {}
    float operator()(int cell) const { return static_cast<float>(std::round(cell * 32 * zoom_) - origin_); }

private:
    double zoom_, origin_;
};

} // namespace

MapRenderer::Cells MapRenderer::visibleCells(const game::World& world, const Camera& camera, int w,
                                             int h) const {
    // The ranges are half open: x1 and y1 are one past the last cell. The 2 covers the part lost
    // in the division and the part of the first cell that lies outside the view. A view 650 pixels
    // wide at zoom 1 that starts 31 pixels into cell 0 ends at pixel 681, in cell 21, so x1 has to
    // be 20 + 2.
    Cells cells{};
    cells.x0 = std::max(0, cellOfPixel(camera.x));
    cells.y0 = std::max(0, cellOfPixel(camera.y));
    cells.x1 =
        std::min(world.width, cells.x0 + static_cast<int>(static_cast<float>(w) / (32 * camera.zoom)) + 2);
    cells.y1 =
        std::min(world.height, cells.y0 + static_cast<int>(static_cast<float>(h) / (32 * camera.zoom)) + 2);
    return cells;
}

bool MapRenderer::isShrouded(const game::World& world, int cellX, int cellY) const {
    const game::Cell* cell = world.cellAt(cellX, cellY);
    // The low four bits hold the state: 0 is open, 1 is fully covered, anything else is an edge
    // with a picture of its own. A cell that cellAt does not find counts as open.
    return cell && (cell->shroudByte & 15) == 1;
}

void MapRenderer::drawTerrain(const game::World& world, const Camera& camera, int w, int h) {
    const Cells cells = visibleCells(world, camera, w, h);
    // The tiles are the fallback, used when there is no layer or when it reports that it drew
    // nothing.
    if (!terrainLayer || !terrainLayer->drawTerrain(renderer_, camera, w, h)) {
        SDL_Texture* texture = atlas->textureFor(camera.zoom);
        const Grid gridX(camera.x, camera.zoom), gridY(camera.y, camera.zoom);
        for (int y = cells.y0; y < cells.y1; ++y) {
            const float top = gridY(y), height = gridY(y + 1) - top;
            // Points at column 0, so row[x] takes the map column directly; this relies on a row's
            // cells lying side by side.
            const game::Cell* row = &world.cells[world.cellIndex(0, y)];
            for (int x = cells.x0; x < cells.x1; ++x) {
                // A tile number past the atlas has no picture, and the cell keeps what was on the
                // target before.
                if (row[x].tile >= atlas->count) continue;
                const float left = gridX(x);
                const SDL_FRect source = atlas->sourceRect(row[x].tile, camera.zoom);
                const SDL_FRect target{left, top, gridX(x + 1) - left, height};
                SDL_RenderTexture(renderer_, texture, &source, &target);
            }
        }
    }
    // The effects get the first try at the marks; the plain decals follow only when there are no
    // effects or drawCraters returns false.
    if (!effects_ ||
        !effects_->drawCraters(world, *atlas, camera, cells.x0, cells.y0, cells.x1, cells.y1, shroudOn))
        drawDecals(world, camera, cells);
}

void MapRenderer::drawDecals(const game::World& world, const Camera& camera, const Cells& cells) {
    struct Offset {
        std::int8_t x, y; // world pixels
    };
    // The offset depends on the cell alone, so a mark stays put from frame to frame. All offsets
    // point up and left of the cell's corner.
    static constexpr Offset kJitter[16] = {{-9, -2},  {-5, -7},  {-9, -2},  {-1, -5}, {-11, -3}, {-12, -10},
                                           {-2, -12}, {-8, -6},  {-4, -12}, {-8, -1}, {-11, -7}, {-10, -8},
                                           {-8, -11}, {-12, -1}, {-5, -9},  {-9, -8}};
    constexpr int kRockMarks = 114, kSandMarks = 146;
    for (int y = cells.y0; y < cells.y1; ++y) {
        for (int x = cells.x0; x < cells.x1; ++x) {
            const game::Cell& cell = world.cells[world.cellIndex(x, y)];
            // Marks up to 16 are too faint to show, so mark >> 4 is at least 1 below. Fully
            // covered cells are passed over while the shroud is on.
            if (cell.mark <= 16 || (shroudOn && (cell.shroudByte & 15) == 1)) continue;
            int frame = 0;
            if (cell.flags & game::cell::Buildable) {
                frame = kRockMarks;
            } else if (cell.flags & game::cell::Sand) {
                frame = kSandMarks;
            } else {
                // Ground that is neither buildable nor sand shows no marks.
                continue;
            }
            // Odd and even cells use two sets of 16 frames, and the mark's upper bits pick the
            // strength. Mark 40 on buildable ground at cell (3, 4) gives 114 + 16 + 2 = 132; its
            // offset is entry 7, (-8, -6), so it is drawn at world pixel (88, 122).
            frame += ((x + y) & 1) * 16 + (cell.mark >> 4);
            const Sprite* sprite = sprites_.get(frame);
            if (!sprite) continue;
            const Offset& offset = kJitter[(x + y) & 15];
            blitScreen(*sprite, camera.screenX(static_cast<float>(x * 32 + offset.x)),
                       camera.screenY(static_cast<float>(y * 32 + offset.y)), camera.zoom);
        }
    }
}

void MapRenderer::drawShroud(const game::World& world, const Camera& camera, int w, int h) {
    const Cells cells = visibleCells(world, camera, w, h);
    const Grid gridX(camera.x, camera.zoom), gridY(camera.y, camera.zoom);
    const DrawStateGuard guard(renderer_);
    SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
    for (int y = cells.y0; y < cells.y1; ++y) {
        const float top = gridY(y), height = gridY(y + 1) - top;
        for (int x = cells.x0; x < cells.x1; ++x) {
            const std::uint8_t shroud = world.cells[world.cellIndex(x, y)].shroudByte;
            if ((shroud & 15) == 0) continue;
            const int first = x;
            // A run of fully covered cells becomes one rectangle. With cells 3 to 6 covered, first
            // is 3 and x stops at 6, so the rectangle reaches from edge 3 to edge 7 and the loop
            // goes on at cell 7. Edge cells stay single, since each has its own picture.
            if ((shroud & 15) == 1) {
                while (x + 1 < cells.x1 && isShrouded(world, x + 1, y)) ++x;
            }
            const SDL_FRect rect{gridX(first), top, gridX(x + 1) - gridX(first), height};
            if ((shroud & 15) == 1) {
                // Uses the opaque black set before the loops.
                SDL_RenderFillRect(renderer_, &rect);
            } else if (SDL_Texture* edge = shroudTexture(shroud)) {
                SDL_RenderTexture(renderer_, edge, nullptr, &rect);
            }
        }
    }
}

// The shroud's edges are pictures of how much light they take away.
SDL_Texture* MapRenderer::shroudTexture(int shroudByte) {
    constexpr int kFirstFrame = 38;
    // One slot for each value of a byte, filled on first use; after the first call the resize
    // changes nothing.
    shroudTextures_.resize(256);
    TexturePtr& slot = shroudTextures_[shroudByte];
    if (slot) return slot.get();
    const auto index = static_cast<std::size_t>(shroudByte + kFirstFrame);
    // Frames that are missing or unusable leave the slot empty, so they are looked at again on the
    // next call and the cell is drawn without an edge.
    if (index >= sprites_.file.frames.size()) return nullptr;
    const formats::R16Frame& frame = sprites_.file.frames[index];
    const std::size_t size = static_cast<std::size_t>(frame.width) * static_cast<std::size_t>(frame.height);
    // The loop below reads one byte per pixel for the full size, so any other depth or a short
    // buffer is refused.
    if (!frame.type || size == 0 || frame.bits != 8 || frame.pixels.size() < size) return nullptr;

    std::vector<Colour> pixels(size);
    const auto fill = [&](bool asAlpha) {
        for (std::size_t i = 0; i < size; ++i) {
            // Levels 0 to 31 are stretched to 0 to 255, and higher ones count as 31. Level 10
            // becomes 82.
            const int dark = std::min<int>(frame.pixels[i], 31) * 255 / 31;
            pixels[i] = asAlpha ? rgba(0, 0, 0, dark) : rgba(dark, dark, dark);
        }
    };
    slot.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, frame.width,
                                 frame.height));
    if (!slot) return nullptr;
    fill(false);
    uploadTextureLogged(slot.get(), pixels.data(), frame.width, frame.height, "shroud frame");
    SDL_SetTextureScaleMode(slot.get(), SDL_SCALEMODE_NEAREST);
    // Colour becomes target minus source, and the target's alpha stays as it was. A dark of 82
    // takes a ground value of 200 down to 118.
    static const SDL_BlendMode kSubtract =
        SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_REV_SUBTRACT,
                                   SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
    // Not every renderer supports a composed blend mode. The pixels are then uploaded again as
    // black with dark as alpha, which scales instead of subtracting: 200 becomes about 136.
    if (!SDL_SetTextureBlendMode(slot.get(), kSubtract)) {
        fill(true);
        uploadTextureLogged(slot.get(), pixels.data(), frame.width, frame.height, "shroud frame (fallback)");
        SDL_SetTextureBlendMode(slot.get(), SDL_BLENDMODE_BLEND);
    }
    return slot.get();
}

} // namespace vyr::render
