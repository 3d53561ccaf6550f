// Where the designed ground has which material. Each texel of the splat textures holds shares, 0 to 255, red
// lowest:
//   splatA  sand, ridges, rock, cliff; with a guide, instead of cliff: 255 where no vehicle passes
//   splatB  rough ground, concrete (all or nothing), what buildings shade, concrete with soft edges
// The spice texture has a texel for each cell: there is some, how rich, some is near, relief is near.
#include "game/world/world.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/designed_terrain.h"
#include "render3d/terrain/parallel.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <utility>

namespace vyr::render3d {

namespace {

// kBlock is the side of the squares that update() rebuilds one by one, and the height of the bands
// in buildWholeSplat().
constexpr int kTexels = DesignedTerrain::kTexelsPerCell, kBlock = 8; // cells
using Layer = std::vector<float>;

// The first byte lands lowest, so {1, 2} gives 0x0201. A value above 255 would spill into the next
// byte, and a fifth value would need a shift by 32, which is undefined.
std::uint32_t packed(std::initializer_list<std::uint32_t> bytes) {
    std::uint32_t result = 0;
    int shift = 0;
    for (const std::uint32_t byte : bytes) result |= byte << std::exchange(shift, shift + 8);
    return result;
}

// The mean of five texels, first along the rows, then along the columns; all of it twice.
void soften(Layer& layer, int width, int height) {
    // The columns are summed from this copy, because summing in place would read rows that are
    // already softened. Two passes reach four texels each way: along a row, a lone 1 becomes 1, 2,
    // 3, 4, 5, 4, 3, 2, 1 twenty-fifths. Beyond the layer's edge the edge texel counts again.
    Layer rows(layer.size());
    const auto w = static_cast<std::size_t>(width);
    for (int pass = 0; pass < 2; ++pass) {
        for (int y = 0; y < height; ++y) {
            const float* from = &layer[w * static_cast<std::size_t>(y)];
            float* to = &rows[w * static_cast<std::size_t>(y)];
            for (int x = 0; x < width; ++x) {
                float sum = 0;
                for (int d = -2; d <= 2; ++d) sum += from[std::clamp(x + d, 0, width - 1)];
                to[x] = sum / 5;
            }
        }
        for (int y = 0; y < height; ++y) {
            float* to = &layer[w * static_cast<std::size_t>(y)];
            std::fill_n(to, w, 0.0f);
            for (int d = -2; d <= 2; ++d) {
                const float* from = &rows[w * static_cast<std::size_t>(std::clamp(y + d, 0, height - 1))];
                for (std::size_t x = 0; x < w; ++x) to[x] += from[x] / 5;
            }
        }
    }
}

int spiceLevelOf(std::uint8_t amount) { // 0 to 7
    // Rounds amount * 7 / 255 to the nearest level in fixed point, which undoes spiceAmountOf():
    // level 3 is kept as 109, and 109 * 28791 + 522351 = 3660570, shifted by 20, is 3 again.
    return (amount * 28791 + 522351) >> 20;
}

} // namespace

std::uint8_t DesignedTerrain::spiceAmountOf(std::uint32_t flags) {
    // The division rounds down: levels 1, 2 and 3 become 36, 72 and 109.
    return static_cast<std::uint8_t>(((flags & game::cell::Spice) >> game::cell::SpiceShift) * 255 / 7);
}
std::uint8_t DesignedTerrain::occlusionOf(std::uint32_t flags) {
    // A building outranks a wall on the same cell. buildSplat() turns 2 into full shade and 1 into
    // 0.7.
    return flags & game::cell::Building ? 2 : flags & game::cell::Wall ? 1 : 0;
}

// Both corners belong to the rectangle, so the first cell added to an empty one gives a rectangle
// of one cell.
void DesignedTerrain::CellRect::add(int x, int y) {
    *this = empty() ? CellRect{x, y, x, y}
                    : CellRect{std::min(x0, x), std::min(y0, y), std::max(x1, x), std::max(y1, y)};
}

DesignedTerrain::CellRect DesignedTerrain::grown(CellRect rect, int by) const {
    // Clipped to the map, so the result can be used for indexing without further checks.
    return {std::max(rect.x0 - by, 0), std::max(rect.y0 - by, 0), std::min(rect.x1 + by, mapWidth - 1),
            std::min(rect.y1 + by, mapHeight - 1)};
}

void DesignedTerrain::buildWholeSplat() {
    // The bands can run side by side because each writes its own rows of texels only. The count
    // rounds up and the last band is cut short: 62 rows make 8 bands, the last from 56 to 61.
    inParallel((mapHeight + kBlock - 1) / kBlock, [&](int band) {
        buildSplat({0, kBlock * band, mapWidth - 1, std::min(kBlock * (band + 1), mapHeight) - 1});
    });
}

// Texels of these cells alone are written; their neighbours are only read.
void DesignedTerrain::buildSplat(CellRect cells) {
    // One more cell on each side is worked out but not written, so that softening at the border
    // sees the real neighbours instead of repeating the edge.
    const CellRect work = grown(cells, 1);
    const int left = kTexels * work.x0, top = kTexels * work.y0, width = kTexels * (work.x1 + 1 - work.x0),
              height = kTexels * (work.y1 + 1 - work.y0);
    const std::size_t count = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    // Indexed by material. Concrete has no layer here, so it must never be used as an index.
    std::array<Layer, 5> ground; // up to rough
    for (Layer& layer : ground) layer.resize(count);
    // Without occlusion these stay empty, so they may be read only behind the same test.
    Layer shaded(groundOcclusion_ ? count : 0), slabs(groundOcclusion_ ? count : 0);

    // A point that wandered off the map takes the nearest cell at its edge.
    const auto cellOf = [&](float x, float y) {
        return cellIndex(std::clamp(static_cast<int>(std::floor(x)), 0, mapWidth - 1),
                         std::clamp(static_cast<int>(std::floor(y)), 0, mapHeight - 1));
    };
    std::size_t i = 0;
    for (int ty = top; ty < top + height; ++ty)
        for (int tx = left; tx < left + width; ++tx, ++i) {
            const std::size_t own = cellIndex(tx / kTexels, ty / kTexels);
            const bool concrete = cellMaterial[own] == Concrete;
            if (groundOcclusion_) {
                shaded[i] = cellOcclusion[own] == 2 ? 1 : cellOcclusion[own] == 1 ? 0.7f : 0;
                slabs[i] = concrete;
            }
            // Concrete leaves its texels at 0 in the five layers, so the softened ground fades out
            // towards a slab. The loop head advances i, which keeps it in step despite the skip.
            if (concrete) continue;
            // Borders wander.
            const float x = (static_cast<float>(tx) + 0.5f) / kTexels,
                        y = (static_cast<float>(ty) + 0.5f) / kTexels;
            // The offset is in cells: a broad wave plus a finer, weaker one. x and y use different
            // seeds, otherwise borders would shift along one diagonal only.
            const auto away = [&](std::uint32_t wide, std::uint32_t fine) {
                return 0.6f * (valueNoise(0.9f * x, 0.9f * y, wide) - 0.5f) +
                       0.3f * (valueNoise(2.7f * x, 2.7f * y, fine) - 0.5f);
            };
            const std::size_t there =
                cellOf(x + away(0xCB1AB31Fu, 0x9635663Eu), y + away(0x6150195Du, 0x2C6ACC7Cu));
            // Ground never wanders into concrete: where the shifted point hits a slab, the texel
            // keeps its own cell's material, which is known not to be concrete here.
            ground[cellMaterial[cellMaterial[there] == Concrete ? own : there]][i] = 1;
        }
    for (Layer& layer : ground) soften(layer, width, height);
    if (groundOcclusion_) {
        soften(shaded, width, height);
        soften(slabs, width, height);
    }

    // The size test keeps a guide made for a map of another size from being indexed by this map's
    // cells.
    const bool guided = faithful && guide.active && guide.blockedCells.size() == cellMaterial.size();
    for (int ty = kTexels * cells.y0; ty < kTexels * (cells.y1 + 1); ++ty)
        for (int tx = kTexels * cells.x0; tx < kTexels * (cells.x1 + 1); ++tx) {
            // "from" counts within the enlarged work area, "to" within the texture of the whole
            // map.
            const std::size_t cell = cellIndex(tx / kTexels, ty / kTexels),
                              from = static_cast<std::size_t>(ty - top) * static_cast<std::size_t>(width) +
                                     static_cast<std::size_t>(tx - left),
                              to = static_cast<std::size_t>(ty) *
                                       static_cast<std::size_t>(kTexels * mapWidth) +
                                   static_cast<std::size_t>(tx);
            const std::uint32_t last =
                guided ? (guide.blockedCells[cell] ? 255 : 0) : toByte(ground[Cliff][from]);
            splatA[to] = packed(
                {toByte(ground[Sand][from]), toByte(ground[Ridges][from]), toByte(ground[Rock][from]), last});
            // The second share comes straight from the cell and has hard edges; the fourth is the
            // same concrete after softening.
            splatB[to] = packed({toByte(ground[Rough][from]), cellMaterial[cell] == Concrete ? 255u : 0u,
                                 groundOcclusion_ ? toByte(shaded[from]) : 0u,
                                 groundOcclusion_ ? toByte(slabs[from]) : 0u});
        }
}

std::vector<std::uint8_t> DesignedTerrain::dilateCells(const std::vector<std::uint8_t>& mask, int width,
                                                       int height, int radius) {
    // Spreading along rows and then along columns fills a square: with radius 3, a cell at (5, 5)
    // marks 2 to 8 both ways. The result goes to a new vector, since marks set in place would
    // spread again.
    const auto spread = [&](const std::vector<std::uint8_t>& from, bool down) {
        std::vector<std::uint8_t> to(from.size(), 0);
        const int length = down ? height : width;
        const std::ptrdiff_t step = down ? width : 1;
        for (int y = 0; y < height && !from.empty(); ++y)
            for (int x = 0; x < width; ++x) {
                const int at = down ? y : x;
                const std::ptrdiff_t here = static_cast<std::ptrdiff_t>(y) * width + x;
                std::uint8_t& value = to[static_cast<std::size_t>(here)];
                for (int i = std::max(at - radius, 0); i <= std::min(at + radius, length - 1) && value == 0;
                     ++i)
                    value = from[static_cast<std::size_t>(here + (i - at) * step)];
            }
        return to;
    };
    return spread(spread(mask, false), true);
}

// --- Following the game ------------------------------------------------------------------------------------

void DesignedTerrain::update(const game::World& world, std::vector<int>* changed) {
    // A world of another size is ignored before any flag is consumed, so beginsAgain and
    // occlusionChanged_ stay set for a later call.
    if (world.width != mapWidth || world.height != mapHeight) return;
    const int blocksX = (mapWidth + kBlock - 1) / kBlock, blocksY = (mapHeight + kBlock - 1) / kBlock;
    std::vector<CellRect> blocks;
    CellRect all;
    // The blocks are allocated at the first change, so an update without changes costs no memory.
    const auto mark = [&](std::size_t cell) {
        const int x = static_cast<int>(cell) % mapWidth, y = static_cast<int>(cell) / mapWidth;
        if (blocks.empty())
            blocks.resize(static_cast<std::size_t>(blocksX) * static_cast<std::size_t>(blocksY));
        blocks[static_cast<std::size_t>(y / kBlock * blocksX + x / kBlock)].add(x, y);
        all.add(x, y);
    };
    const bool anew = std::exchange(beginsAgain, false);
    for (std::size_t i = 0; i < cellMaterial.size(); ++i) {
        const std::uint32_t flags = world.cells[i].flags, concrete = flags & game::cell::Concrete;
        bool differs = false;
        // Spice has its own texture, so a change here is reported but does not mark the splat for
        // rebuilding.
        if (const std::uint8_t amount = spiceAmountOf(flags); amount != spiceAmount[i]) {
            spiceAmount[i] = amount;
            spiceDirty = differs = true;
        }
        // A slab that breaks leaves bare rock; in a new game it never was there.
        std::uint8_t material = cellMaterial[i];
        // A cell built as rough ground and later paved turns to rock when the slab goes in a
        // running game, but back to rough ground when the game begins again. If it was built as
        // concrete, it turns to rock in both cases.
        if (concrete)
            material = Concrete;
        else if (anew && builtMaterial[i] != Concrete)
            material = builtMaterial[i];
        else if (material == Concrete)
            material = Rock;
        if (concrete != concreteBits[i] || material != cellMaterial[i]) {
            concreteBits[i] = concrete;
            cellMaterial[i] = material;
            mark(i);
            differs = true;
        }
        // Changed shade rebuilds the splat but is not reported in "changed", which gets cells with
        // new spice or material.
        if (groundOcclusion_ && occlusionOf(flags) != cellOcclusion[i]) {
            cellOcclusion[i] = occlusionOf(flags);
            mark(i);
        }
        if (differs && changed) changed->push_back(static_cast<int>(i));
    }
    const bool whole = std::exchange(occlusionChanged_, false);
    if (all.empty() && !whole) return;
    const std::uint64_t start = SDL_GetTicksNS();
    const auto write = [&](CellRect cells) {
        buildSplat(cells);
        // Whole rows are sent: blocks side by side go together.
        if (splatDirty.empty() || cells.y0 > splatDirty.back().y1) splatDirty.push_back(cells);
        splatDirty.back().add(cells.x0, cells.y0);
        splatDirty.back().add(cells.x1, cells.y1);
    };
    // The whole map replaces the rectangles still waiting, since it covers them.
    if (whole) {
        all = {0, 0, mapWidth - 1, mapHeight - 1};
        buildWholeSplat();
        splatDirty = {all};
    } else if (all.x1 - all.x0 >= 12 || all.y1 - all.y0 >= 12) { // few cells far apart
        // Cells at (2, 2) and (60, 50) cost two patches of 3 by 3 cells this way, instead of one
        // of 61 by 51. The extra cell around each block is needed because wandering and softening
        // carry a change over its border.
        for (const CellRect& block : blocks)
            if (!block.empty()) write(grown(block, 1));
    } else {
        write(grown(all, 1));
    }
    static const bool logs = isSet("VYR_SPLAT_LOG");
    if (logs)
        SDL_Log("3D terrain: splat rebuilt for cells %d,%d..%d,%d in %.2f ms", all.x0, all.y0, all.x1, all.y1,
                static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
}

void DesignedTerrain::buildSpiceTex() {
    const std::size_t cells = spiceAmount.size();
    std::vector<float> rich(cells), rows(cells);
    std::vector<std::uint8_t> some(cells);
    for (std::size_t i = 0; i < cells; ++i) {
        // Levels up to 2 add no richness; level 6 gives 2, which the halving at the end makes a
        // full share.
        rich[i] = static_cast<float>(std::max(spiceLevelOf(spiceAmount[i]) - 2, 0)) * 0.5f;
        // The same border as level 1 in spiceLevelOf(): 18 still rounds to 0, 19 to 1.
        some[i] = spiceAmount[i] > 18;
    }
    // The weights add up to 1, so an even field keeps its value.
    constexpr std::array<float, 5> kWeights{1 / 16.0f, 4 / 16.0f, 6 / 16.0f, 4 / 16.0f, 1 / 16.0f};
    const auto blur = [&](const std::vector<float>& from, std::vector<float>& to, int dx, int dy) {
        for (int y = 0; y < mapHeight; ++y)
            for (int x = 0; x < mapWidth; ++x) {
                float sum = 0;
                for (int d = -2; d <= 2; ++d)
                    sum += kWeights[static_cast<std::size_t>(d + 2)] *
                           from[cellIndex(std::clamp(x + d * dx, 0, mapWidth - 1),
                                          std::clamp(y + d * dy, 0, mapHeight - 1))];
                to[cellIndex(x, y)] = sum;
            }
    };
    // The two buffers swap roles, because blur() must not write what it still reads.
    blur(rich, rows, 1, 0);
    blur(rows, rich, 0, 1);
    const std::vector<std::uint8_t> near = dilateCells(some, mapWidth, mapHeight, 3);
    spiceTexels.resize(cells);
    // The first share is 0, 127 or 254 for level 0, 1, or 2 and above. Without a reach for this
    // map, the last one is 255 everywhere.
    for (std::size_t i = 0; i < cells; ++i)
        spiceTexels[i] = packed({static_cast<std::uint32_t>(std::min(spiceLevelOf(spiceAmount[i]), 2) * 127),
                                 toByte(rich[i] * 0.5f), near[i] ? 255u : 0u,
                                 guideReach.size() != cells || guideReach[i] ? 255u : 0u});
}

} // namespace vyr::render3d
