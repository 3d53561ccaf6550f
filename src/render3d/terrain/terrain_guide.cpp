/*
 * Turns a map's tile pictures into a grid of texels that tells rock share, height, tone and
 * ruggedness at a point. build reads the pictures into a GuideMap, has GuideRelief work out
 * heights, tone colours and stones from it, then averages the pixels under a texel into four
 * packed bytes, with rows of cells done in parallel. active is set only once the texels are
 * complete; before that sample and heightAt answer 0, afterwards they blend the four texels around
 * the point. The results lie in the guide's own fields, which build clears first, so nobody may
 * ask while it runs.
 */
#include "render3d/terrain/terrain_guide.h"

#include "game/world/world.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/guide_map.h"
#include "render3d/terrain/parallel.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_surface.h>
#include <SDL3/SDL_timer.h>

#include <cmath>
#include <format>
#include <memory>

namespace vyr::render3d {

namespace {

constexpr int kCell = GuideMap::kCell;

// The sums of a map of bytes over the squares of one row of texels, once it is smoothed over 3 x 3 pixels.
template<class Value>
void addSmoothed(const GuideMap& map, int texelRow, int texelSize, const Value& value,
                 std::vector<unsigned>& sums) {
    // One row of texels needs its own texelSize rows of pixels and one more on either side, since
    // the smoothing reaches a pixel up and down. Smoothing goes along the rows first and then
    // across them.
    const auto width = static_cast<std::size_t>(map.width);
    std::vector<std::uint8_t> rows(width * static_cast<std::size_t>(texelSize + 2));
    const auto rowAt = [&](int i) { return &rows[width * static_cast<std::size_t>(i)]; };
    const int top = texelRow * texelSize;
    for (int i = 0; i < texelSize + 2; ++i) {
        // At the top and bottom of the map the outermost row stands in for the missing one: for
        // texel row 0, pixel row -1 becomes row 0.
        const std::size_t from = map.at(0, std::clamp(top + i - 1, 0, map.height - 1));
        std::uint8_t* row = rowAt(i);
        unsigned before = value(from), here = before;
        for (std::size_t x = 0; x < width; ++x) {
            const unsigned after = x + 1 < width ? value(from + x + 1) : here;
            // The added 1 rounds to the nearest: a sum of 2 gives 1, a sum of 1 gives 0.
            row[x] = static_cast<std::uint8_t>((before + here + after + 1) / 3);
            before = here;
            here = after;
        }
    }
    // Sums, not means: the caller divides by the pixels of a texel, so that precision is lost only
    // once.
    sums.assign(width / static_cast<std::size_t>(texelSize), 0);
    for (int i = 0; i < texelSize; ++i) {
        const std::uint8_t *above = rowAt(i), *here = rowAt(i + 1), *below = rowAt(i + 2);
        for (std::size_t x = 0; x < width; ++x)
            sums[x / static_cast<std::size_t>(texelSize)] += (above[x] + here[x] + below[x] + 1u) / 3;
    }
}

} // namespace

// Resets every field but the resolution, which outlives a failed build.
void TerrainGuide::clear() {
    const int resolution = texelsPerCell;
    *this = {};
    texelsPerCell = resolution;
}

bool TerrainGuide::build(const game::World& world, const render::TileAtlas* atlas, const Params& params) {
    clear();
    if (!atlas || atlas->count <= 0 || world.width < 1 || world.height < 1) return false;
    if (isSet("VYR_GUIDE_OFF")) {
        SDL_Log("Terrain (faithful): VYR_GUIDE_OFF - using the cell-based layout");
        return false;
    }
    const std::uint64_t start = SDL_GetTicksNS();
    GuideMap map;
    // The guide itself is handed to the reader, so whatever a failed read has left in it is
    // cleared again.
    if (!map.read(world, *atlas, *this)) {
        clear();
        return false;
    }
    const GuideRelief relief(map, params);
    blockedCells.resize(relief.cells.size());
    std::ranges::transform(relief.cells, blockedCells.begin(), &GuideRelief::Cell::blocked);
    std::vector<std::uint8_t> bake;
    // bake is filled only on request; further down, its being empty is what tells that no 2D
    // heights are wanted.
    const std::vector<std::uint8_t> heights = relief.heights(params.bake2D ? &bake : nullptr);
    toneColours = relief.toneColours(*atlas, *this);
    stones = relief.stones();

    const auto isResolution = [](int texelCount) { return texelCount == 16 || texelCount == 32; };
    // A valid request wins, then the map's size decides: 96 x 96 cells get 32 texels per cell, 97
    // x 96 get 16. The switch below overrides both, but only with 16 or 32; text that is no number
    // reads as 0 and changes nothing.
    texelsPerCell = isResolution(params.texelsPerCell)    ? params.texelsPerCell
                    : std::max(mapWidth, mapHeight) <= 96 ? 32
                                                          : 16;
    if (const int wanted = std::atoi(std::string(switchText("VYR_GUIDE_RES")).c_str()); isResolution(wanted))
        texelsPerCell = wanted;
    texWidth = mapWidth * texelsPerCell;
    texHeight = mapHeight * texelsPerCell;
    const auto row = static_cast<std::size_t>(texWidth);
    texels.resize(row * static_cast<std::size_t>(texHeight));
    if (params.bake2D) bakeHeight.resize(texels.size());
    const int size = kCell / texelsPerCell; // pixels along each side of a texel
    const auto area = static_cast<unsigned>(size * size);
    // A call writes only the texel rows of its own row of cells and keeps its sums to itself, so
    // no locks are needed. The shared vectors must have their full size before this starts.
    inParallel(mapHeight, [&](int cy) {
        std::vector<unsigned> rock, high;
        for (int ty = texelsPerCell * cy; ty < texelsPerCell * (cy + 1); ++ty) {
            addSmoothed(map, ty, size, [&](std::size_t i) { return map.sand[i] ? 0u : 255u; }, rock);
            addSmoothed(map, ty, size, [&](std::size_t i) { return unsigned{heights[i]}; }, high);
            for (int tx = 0; tx < texWidth; ++tx) {
                const std::size_t cell = map.cellAt(tx / texelsPerCell, cy);
                const GuideMap::Tile* detail = map.detail(cell);
                int count = 0, tones = 0, ruggedness = 0;
                unsigned baked = 0;
                // Cells without any rock skip their pixels, which leaves tone, ruggedness and
                // baked height at 0.
                for (int y = size * ty; y < size * (ty + 1) && relief.cells[cell].rock > 0; ++y)
                    for (int px = size * tx; px < size * (tx + 1); ++px) {
                        const std::size_t i = map.at(px, y);
                        if (!bake.empty()) baked += bake[i];
                        // Tone and ruggedness are means over the rock pixels alone; sand in the
                        // same texel would pull them towards 0.
                        if (!detail || map.sand[i]) continue;
                        ++count;
                        tones += detail->tone[GuideMap::inTile(px, y)];
                        ruggedness += detail->rugged[GuideMap::inTile(px, y)];
                    }
                const auto x = static_cast<std::size_t>(tx), texel = row * static_cast<std::size_t>(ty) + x;
                const int tone = count > 0 ? tones / count : 0, rugged = count > 0 ? ruggedness / count : 0;
                // The byte order has to match Channel, which sample uses as a shift. Tone is
                // signed and stored around 128: rock 255, height 100, tone -8 and ruggedness 40
                // become 0x287864FF. A part outside 0 to 255 would spill into its neighbour.
                texels[texel] = rock[x] / area | high[x] / area << 8 |
                                static_cast<unsigned>(128 + tone) << 16 | static_cast<unsigned>(rugged) << 24;
                // Divided by the whole area, not by the rock pixels, so sand counts with the
                // height it has in bake.
                if (!bake.empty()) bakeHeight[texel] = static_cast<std::uint8_t>(baked / area);
            }
        }
    });
    // Has to come before the dump below, which writes nothing for an inactive guide.
    active = true;

    const auto text = [](const Rgb& colour) {
        return std::format("{:.0f},{:.0f},{:.0f}", colour[0], colour[1], colour[2]);
    };
    std::string tones;
    for (const Rgb& colour : toneColours) tones += (tones.empty() ? "" : " / ") + text(colour);
    SDL_Log(
        "Terrain (faithful): guide %dx%d (%d per cell) from the map's tiles in %.0f ms - sand %s rock %s, "
        "broken rock %s, %zu stones",
        texWidth, texHeight, texelsPerCell, static_cast<double>(SDL_GetTicksNS() - start) / 1e6,
        text(sandColour).c_str(), text(rockColour).c_str(), tones.c_str(), stones.size());
    if (const char* folder = switchValue("VYR_GUIDE_DUMP")) {
        dump(folder);
        relief.dump(folder);
    }
    return true;
}

// --- Questions ---------------------------------------------------------------------------------------------

namespace {

// Between the four texels around a point of the map.
template<class Value> float between(const TerrainGuide& guide, float x, float y, const Value& value) {
    const float scale = static_cast<float>(guide.texelsPerCell) / kCell;
    // A texel's value belongs to its centre, hence the half. With 16 texels per cell, x = 1 gives
    // u = 0, exactly texel 0, and x = 2 gives 0.5, midway between texels 0 and 1.
    const float u = x * scale - 0.5f, v = y * scale - 0.5f, left = std::floor(u), top = std::floor(v);
    const auto column = [&](float at) {
        // Clamped while still a float, as a negative one must not be converted to an unsigned
        // index. Beyond the edge both columns are the same, so the border value simply goes on.
        return static_cast<std::size_t>(std::clamp(at, 0.0f, static_cast<float>(guide.texWidth - 1)));
    };
    const auto row = [&](float at) {
        return static_cast<std::size_t>(std::clamp(at, 0.0f, static_cast<float>(guide.texHeight - 1))) *
               static_cast<std::size_t>(guide.texWidth);
    };
    const std::size_t x0 = column(left), x1 = column(left + 1), y0 = row(top), y1 = row(top + 1);
    const float fu = u - left, fv = v - top;
    return ((1 - fv) * ((1 - fu) * value(y0 + x0) + fu * value(y0 + x1)) +
            fv * ((1 - fu) * value(y1 + x0) + fu * value(y1 + x1))) /
           255;
}

} // namespace

float TerrainGuide::sample(Channel channel, float x, float y) const {
    if (!active || texels.empty()) return 0;
    // Tone comes out around 128 / 255, not around 0.
    return between(*this, x, y,
                   [&](std::size_t i) { return static_cast<float>(texels[i] >> 8 * channel & 255); });
}

// Without heights baked for the 2D view it falls back on the smoothed height channel.
float TerrainGuide::heightAt(float x, float y) const {
    if (!active || bakeHeight.empty()) return sample(Height, x, y);
    return between(*this, x, y, [&](std::size_t i) { return static_cast<float>(bakeHeight[i]); });
}

// --- Pictures for those who tune it ------------------------------------------------------------------------

bool saveGuidePicture(const char* folder, const char* name, int width, int height,
                      const std::function<std::array<std::uint8_t, 3>(std::size_t)>& colourOf) {
    const std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> picture(
        SDL_CreateSurface(width, height, SDL_PIXELFORMAT_RGB24), SDL_DestroySurface);
    if (!picture) return false;
    std::size_t i = 0;
    for (int y = 0; y < height; ++y) {
        // Rows of a surface may be padded, so each starts at its pitch rather than where the last
        // one ended.
        auto* out =
            static_cast<std::uint8_t*>(picture->pixels) + static_cast<std::ptrdiff_t>(y) * picture->pitch;
        for (int x = 0; x < width; ++x)
            for (const std::uint8_t part : colourOf(i + static_cast<std::size_t>(x))) *out++ = part;
        i += static_cast<std::size_t>(width);
    }
    const std::string path = std::format("{}/{}.bmp", folder, name);
    // A failed write is logged but still returns true, so dump goes on to the next picture; only a
    // missing surface stops it.
    if (!SDL_SaveBMP(picture.get(), path.c_str()))
        SDL_Log("Terrain (faithful): could not write %s: %s", path.c_str(), SDL_GetError());
    return true;
}

void TerrainGuide::dump(const char* folder) const {
    if (!active || texels.empty()) return;
    // In the order of Channel, since the index picks the byte.
    constexpr std::array<const char*, 4> kNames{"guide_rock", "guide_height", "guide_tone", "guide_rugged"};
    for (std::size_t channel = 0; channel < kNames.size(); ++channel) {
        const auto grey = [&](std::size_t i) {
            const auto value = static_cast<std::uint8_t>(texels[i] >> 8 * channel & 255);
            return std::array{value, value, value};
        };
        if (!saveGuidePicture(folder, kNames[channel], texWidth, texHeight, grey)) return;
    }
}

} // namespace vyr::render3d
