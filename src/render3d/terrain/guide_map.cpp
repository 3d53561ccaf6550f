/*
 * Splits a map's pictures into sand and rock, pixel by pixel. The cells' flags settle what is
 * plainly sand or rock; from those cells the two mean colours are measured, and they become the
 * yardstick for the tiles of mixed cells. A mixed tile is analysed once, at its first use, and its
 * result is copied to the cells that show it. Pixels that merely look like sand stay undecided
 * until a flood fill over the whole map has joined them to certain sand or left them as rock. The
 * steps build on each other, so their order in read() matters.
 */
#include "render3d/terrain/guide_map.h"

#include "game/world/world.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_log.h>

#include <array>
#include <cmath>
#include <span>

namespace vyr::render3d {

namespace {

constexpr int kSide = GuideMap::kCell, kPixels = kSide * kSide;
using Plane = std::array<float, kPixels>;

// Index within one tile. GuideMap::at() hides it inside the members and counts over the whole map,
// hence the full name in read().
constexpr std::size_t at(int x, int y) {
    return static_cast<std::size_t>(y * kSide + x);
}

// One atlas tile split into planes of floats from 0 to 255, with red in the lowest byte of a
// colour.
struct Picture {
    Plane red, green, blue, luma;

    Picture(const render::TileAtlas& atlas, int tile) {
        for (int y = 0; y < kSide; ++y)
            for (int x = 0; x < kSide; ++x) {
                const render::Colour colour = atlas.pixel(tile, x, y);
                const std::size_t i = at(x, y);
                red[i] = static_cast<float>(colour & 255);
                green[i] = static_cast<float>(colour >> 8 & 255);
                blue[i] = static_cast<float>(colour >> 16 & 255);
                luma[i] = lumaOf({red[i], green[i], blue[i]});
            }
    }
};

// Means over the squares around each pixel; those beyond the tile's edge count as the edge.
template<class Value> Plane meansAround(int radius, const Value& value) {
    const auto inside = [](int i) { return std::clamp(i, 0, kSide - 1); };
    const auto width = static_cast<float>(2 * radius + 1);
    Plane rows, result;
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            float sum = 0;
            for (int d = -radius; d <= radius; ++d) sum += value(at(inside(x + d), y));
            rows[at(x, y)] = sum;
        }
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            float sum = 0;
            for (int d = -radius; d <= radius; ++d) sum += rows[at(x, inside(y + d))];
            // Both sums are still undivided, so one division by the square's area is enough: 9 for
            // radius 1.
            result[at(x, y)] = sum / (width * width);
        }
    return result;
}

Plane smoothed(const Plane& plane) {
    return meansAround(1, [&](std::size_t i) { return plane[i]; });
}

// How much the pixels around each one differ.
Plane deviation(const Plane& plane) {
    // The root of the mean square less the squared mean, over 5 by 5 pixels. An even patch gives
    // 0.
    Plane result = meansAround(2, [&](std::size_t i) { return plane[i] * plane[i]; });
    const Plane mean = meansAround(2, [&](std::size_t i) { return plane[i]; });
    // Rounding can push the difference slightly below 0, and the root of that would not be a
    // number.
    for (std::size_t i = 0; i < result.size(); ++i)
        result[i] = std::sqrt(std::max(result[i] - mean[i] * mean[i], 0.0f));
    return result;
}

// Buildings stand on rock, so their yards are rock too, whatever the yard's picture looks like.
GuideMap::Kind kindOf(const game::Cell& cell) {
    using namespace game::cell;
    // Sand is tested first and wins over the flags below.
    if (cell.flags & Sand) return GuideMap::Kind::Sand;
    const bool rock =
        cell.flags & (Buildable | Concrete | Wall | Building) || game::isBareYard(cell.tile & 0xfff);
    return rock ? GuideMap::Kind::Rock : GuideMap::Kind::Mixed;
}

// A passing state beside 0 for rock and 1 for sand. floodSand() turns it into one of the two
// before read() succeeds.
constexpr std::uint8_t kUnknown = 2; // looks like sand, but may be a pale patch of rock

} // namespace

// Returns false when the map's colours give no basis for telling sand from rock. The guide's size
// and the cells are set by then, but the sand and the tiles are not renewed.
bool GuideMap::read(const game::World& world, const render::TileAtlas& atlas, TerrainGuide& guide) {
    cellsX = guide.mapWidth = world.width;
    cellsY = guide.mapHeight = world.height;
    width = kCell * cellsX;
    height = kCell * cellsY;
    cells.resize(world.cells.size());
    for (std::size_t i = 0; i < cells.size(); ++i) {
        // The low 12 bits are the tile's number; one beyond the atlas becomes 0, so later lookups
        // stay in range.
        const int tile = world.cells[i].tile & 0xfff;
        cells[i] = {kindOf(world.cells[i]), static_cast<std::uint16_t>(tile < atlas.count ? tile : 0),
                    world.cells[i].flags};
    }
    Colours colours;
    if (!measureColours(atlas, guide, colours)) return false;

    const std::size_t pixels = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    sand.assign(pixels, 0);
    // Emptied tiles count as not yet analysed, which the test on tile.sand below relies on.
    tiles.assign(static_cast<std::size_t>(atlas.count), {});
    for (int cy = 0; cy < cellsY; ++cy)
        for (int cx = 0; cx < cellsX; ++cx) {
            const Cell& cell = cells[cellAt(cx, cy)];
            // Rock needs no work, as the plane starts out as 0.
            if (cell.kind == Kind::Rock) continue;
            Tile& tile = tiles[cell.tile];
            if (cell.kind == Kind::Mixed && tile.sand.empty()) tile = analyse(atlas, cell.tile, colours);
            for (int y = 0; y < kCell; ++y) {
                const std::size_t to = at(kCell * cx, kCell * cy + y), from = vyr::render3d::at(0, y);
                if (cell.kind == Kind::Sand) {
                    std::fill_n(&sand[to], kCell, std::uint8_t{1});
                    continue;
                }
                // A tile that is at least 85 percent sand is taken at its word and can start the
                // flood; in other tiles the sand must first prove that it touches some.
                const std::uint8_t mark = tile.sandShare < 0.85f ? kUnknown : 1;
                for (std::size_t x = 0; x < kCell; ++x) sand[to + x] = tile.sand[from + x] ? mark : 0;
            }
        }
    // Must wait until the last cell is filled in, since patches run across cell borders.
    floodSand();
    return true;
}

// Plain ground is what only sand or only rock lies on.
bool GuideMap::measureColours(const render::TileAtlas& atlas, TerrainGuide& guide, Colours& colours) const {
    struct Uses {
        int sand = 0, rock = 0;
    };
    std::vector<Uses> uses(static_cast<std::size_t>(atlas.count));
    for (const Cell& cell : cells) {
        using namespace game::cell;
        // Here the picture shows something built, not the ground.
        if (cell.flags & (Concrete | Wall | Building)) continue;
        if (cell.kind == Kind::Sand && (cell.flags & (VehiclesPass | InfantryPasses)) &&
            !(cell.flags & Spice))
            ++uses[cell.tile].sand;
        if (cell.kind == Kind::Rock && cell.flags & Buildable) ++uses[cell.tile].rock;
    }
    std::array<double, 3> sandSum{}, rockSum{};
    double sandWeight = 0, rockWeight = 0, deviationSum = 0;
    int measured = 0;
    for (int tile = 0; tile < atlas.count; ++tile) {
        const auto [sandUses, rockUses] = uses[static_cast<std::size_t>(tile)];
        if (sandUses == 0 && rockUses == 0) continue;
        const Picture picture(atlas, tile);
        const std::array<const Plane*, 3> planes{&picture.red, &picture.green, &picture.blue};
        // Weighted by use: a mean of 200 used three times and one of 180 used once give 195.
        for (std::size_t c = 0; c < 3; ++c) {
            double mean = 0;
            for (const float value : *planes[c]) mean += static_cast<double>(value) / kPixels;
            sandSum[c] += sandUses * mean;
            rockSum[c] += rockUses * mean;
        }
        sandWeight += sandUses;
        rockWeight += rockUses;
        // The first twelve rock tiles are enough to judge how uneven rock normally is.
        if (rockUses > 0 && measured < 12) {
            ++measured;
            for (const float value : deviation(picture.luma)) deviationSum += static_cast<double>(value);
        }
    }
    if (sandWeight < 8) {
        SDL_Log("Terrain (faithful): no plain sand cells on this map - using the cell-based layout");
        return false;
    }
    // Stands in when fewer than 8 cells of plain rock are found.
    guide.rockColour = {204, 132, 68};
    for (std::size_t c = 0; c < 3; ++c) {
        guide.sandColour[c] = static_cast<float>(sandSum[c] / sandWeight);
        if (rockWeight >= 8) guide.rockColour[c] = static_cast<float>(rockSum[c] / rockWeight);
    }
    // A colour's share of its own sum leaves brightness out, so shaded sand still compares as
    // sand. The default rock has 204 / 404 = 0.505 red. The lower limit of 1 avoids dividing by 0
    // for black.
    const auto share = [](const Rgb& colour, std::size_t c) {
        return colour[c] / std::max(colour[0] + colour[1] + colour[2], 1.0f);
    };
    colours.rockRed = share(guide.rockColour, 0);
    colours.rockBlue = share(guide.rockColour, 2);
    colours.towardsSandRed = share(guide.sandColour, 0) - colours.rockRed;
    colours.towardsSandBlue = share(guide.sandColour, 2) - colours.rockBlue;
    // This is the squared distance, as analyse() divides by it. The limit of 0.0016 below
    // therefore means 0.04 between the two colours' shares.
    colours.distance =
        colours.towardsSandRed * colours.towardsSandRed + colours.towardsSandBlue * colours.towardsSandBlue;
    colours.rockLuma = lumaOf(guide.rockColour);
    colours.rockDeviation = measured > 0 ? static_cast<float>(deviationSum / (measured * kPixels)) : 13;
    if (colours.distance >= 0.0016f) return true;
    SDL_Log(
        "Terrain (faithful): sand and rock are too close in colour on this tileset - using the cell-based "
        "layout");
    return false;
}

// Judges the pixels of one tile against the measured colours and keeps sand, luma, tone and
// ruggedness for each, in rows.
GuideMap::Tile GuideMap::analyse(const render::TileAtlas& atlas, int number, const Colours& colours) {
    const Picture picture(atlas, number);
    const Plane red = smoothed(picture.red), green = smoothed(picture.green), blue = smoothed(picture.blue),
                detail = deviation(picture.luma);
    Tile tile;
    Plane ruggedness;
    const float rock = std::max(colours.rockLuma, 1.0f);
    for (std::size_t i = 0; i < kPixels; ++i) {
        const float sum = std::max(red[i] + green[i] + blue[i], 1.0f);
        const float around = lumaOf({red[i], green[i], blue[i]}), own = picture.luma[i];
        // 0 for the colour of rock, 1 for that of sand
        const float sandy = ((red[i] / sum - colours.rockRed) * colours.towardsSandRed +
                             (blue[i] / sum - colours.rockBlue) * colours.towardsSandBlue) /
                            colours.distance;
        // Colour alone is not enough: a dark pixel with the hue of sand is taken for rock. With a
        // rock luma of 140 the limit is 74.2.
        const bool isSand = sandy >= 0.5f && around >= 0.53f * colours.rockLuma;
        tile.sand.push_back(isSand);
        tile.sandShare += isSand ? 1.0f / kPixels : 0;
        // The smoothed luma is kept, so a single odd pixel counts less when stones() looks for
        // dark specks.
        tile.luma.push_back(static_cast<std::uint8_t>(std::clamp(around, 0.0f, 255.0f)));
        // Brightness relative to rock, with contrast to the surroundings added. For rock 140, own
        // 100 and around 120 it is (-6 - 40) / 140 = -0.33, stored as -41.
        const float tone = ((own - around) * 0.3f + own - colours.rockLuma) / rock;
        tile.tone.push_back(static_cast<std::int8_t>(std::clamp(tone, -1.0f, 1.0f) * 127));
        // Both measures run from 0 to 1 over a span and are clamped below. For a rock deviation of
        // 13, roughness starts at 17.25 and is full at 30.9; darkness starts at 0.8 of the rock's
        // luma and is full at 0.55.
        const float rougher = (detail[i] - (1.25f * colours.rockDeviation + 1)) /
                              std::max(1.05f * colours.rockDeviation, 6.0f),
                    darker = (0.8f * colours.rockLuma - around) / (0.25f * rock);
        ruggedness[i] = clamp01(std::max(rougher, darker));
    }
    // A second loop, because smoothing needs the finished plane.
    for (const float value : smoothed(ruggedness))
        tile.rugged.push_back(static_cast<std::uint8_t>(clamp01(value) * 255));
    return tile;
}

// Sand-coloured patches that touch no other sand are rock.
void GuideMap::floodSand() {
    std::vector<std::size_t> open;
    const auto visit = [&](std::size_t pixel) {
        // Only undecided pixels pass and they change at once, so none is put on the list twice and
        // the flood must end.
        if (sand[pixel] != kUnknown) return;
        sand[pixel] = 1;
        open.push_back(pixel);
    };
    const auto row = static_cast<std::size_t>(width);
    const auto visitAround = [&](std::size_t pixel) {
        // The column is checked because the pixel before the start of a row belongs to the far end
        // of the row above.
        const std::size_t x = pixel % row;
        if (x > 0) visit(pixel - 1);
        if (x + 1 < row) visit(pixel + 1);
        if (pixel >= row) visit(pixel - row);
        if (pixel + row < sand.size()) visit(pixel + row);
    };
    const auto eachUnknown = [&](const auto& act) { // only mixed cells have any
        for (int cy = 0; cy < cellsY; ++cy)
            for (int cx = 0; cx < cellsX; ++cx) {
                if (cells[cellAt(cx, cy)].kind != Kind::Mixed) continue;
                for (int y = 0; y < kCell; ++y)
                    for (std::size_t i = at(kCell * cx, kCell * cy + y), end = i + kCell; i < end; ++i)
                        if (sand[i] == kUnknown) act(i);
            }
    };
    // A patch is skipped while the scan meets pixels that touch no sand, and filled whole as soon
    // as it meets one that does. The flood may run ahead of the scan, which then passes over the
    // pixels already decided.
    eachUnknown([&](std::size_t pixel) {
        const std::size_t x = pixel % row;
        if ((x > 0 && sand[pixel - 1] == 1) || (x + 1 < row && sand[pixel + 1] == 1) ||
            (pixel >= row && sand[pixel - row] == 1) || (pixel + row < sand.size() && sand[pixel + row] == 1))
            visit(pixel);
        while (!open.empty()) {
            const std::size_t next = open.back();
            open.pop_back();
            visitAround(next);
        }
    });
    // Runs after the first scan has covered the whole map; sooner, it would cut off patches whose
    // link to sand lies further on.
    eachUnknown([&](std::size_t pixel) { sand[pixel] = 0; });
}

} // namespace vyr::render3d
