/*
 * Finds, for sand and for rock, the tiles that best stand for plain ground. It counts tiles in
 * cells whose whole neighbourhood is alike, drops the rare and the busy ones, and repeats the rest
 * to fill a row. Sand must come first, because rock may borrow its row and colour.
 */
#include "render3d/core/plain_tiles.h"

#include "game/world/world.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <cstddef>
#include <utility>

namespace vyr::render3d {

namespace {

constexpr std::size_t kPlainTiles = 16; // in each row

// How much a tile's pixels differ from one another.
double contrast(const render::TileAtlas& atlas, std::size_t tile) {
    // Variance of the green part over the 1024 pixels of a tile: the mean of the squares less the
    // square of the mean. Half at 100 and half at 104 gives 10408 - 10404 = 4.
    double sum = 0, squares = 0;
    for (std::size_t i = 1024 * tile; i < std::min(1024 * (tile + 1), atlas.pixels.size()); ++i) {
        const double green = atlas.pixels[i] >> 8 & 255;
        sum += green / 1024;
        squares += green * green / 1024;
    }
    return squares - sum * sum;
}

// The lowest byte of a pixel becomes the first component, each scaled to 0 to 1.
Vec3 meanOf(const render::TileAtlas& atlas, std::size_t tile) {
    Vec3 sum;
    for (std::size_t i = 1024 * tile; i < std::min(1024 * (tile + 1), atlas.pixels.size()); ++i) {
        const auto part = [&](int shift) { return static_cast<float>(atlas.pixels[i] >> shift & 255); };
        sum = sum + Vec3{part(0), part(8), part(16)} * (1 / 1024.0f / 255);
    }
    return sum;
}

} // namespace

PlainTiles plainTiles(const game::World& world, const Terrain& terrain, const render::TileAtlas& atlas) {
    PlainTiles result;
    std::vector<float>& rows = result.tiles;
    const auto cell = [&](int x, int y) { return static_cast<std::size_t>(y * terrain.mapWidth + x); };
    for (const auto kind : {Terrain::Sand, Terrain::Rock}) {
        std::vector<int> counts(static_cast<std::size_t>(std::max(atlas.count, 1)), 0);
        // Leaves out the map's border, so that all nine cells looked at exist.
        for (int y = 1; y + 1 < terrain.mapHeight; ++y)
            for (int x = 1; x + 1 < terrain.mapWidth; ++x) {
                bool plain = true;
                for (int i = 0; i < 9 && plain; ++i) {
                    const std::size_t near = cell(x - 1 + i % 3, y - 1 + i / 3);
                    plain = terrain.cellClass[near] == kind && terrain.spiceLevel[near] == 0 &&
                            !(world.cells[near].flags & kBuiltOver);
                }
                const std::size_t tile = world.cells[cell(x, y)].tile;
                if (plain && tile < counts.size()) ++counts[tile];
            }
        const int most = std::ranges::max(counts);
        // If it is sand that is missing, rows is still empty and the work goes on: with most at 0,
        // every tile counts as common.
        if (most == 0 && !rows.empty()) { // a map without rock lies in sand
            rows.resize(2 * kPlainTiles);
            std::copy_n(rows.begin(), kPlainTiles, rows.begin() + kPlainTiles);
            result.rock = result.sand;
            continue;
        }
        // Rare tiles and those of much contrast belong to shapes of several.
        std::vector<std::pair<double, std::size_t>> common;
        // With 400 for the most frequent tile, those counted 50 times or more stay.
        for (std::size_t tile = 0; tile < counts.size(); ++tile)
            if (8 * counts[tile] >= most) common.emplace_back(contrast(atlas, tile), tile);
        const double plainest = std::ranges::min(common).first;
        // The 4 leaves some room when the plainest has no contrast. At 10, tiles up to 19 stay;
        // the plainest itself passes, so the list does not run empty.
        std::erase_if(common, [&](const auto& each) { return each.first > 1.5 * plainest + 4; });
        // Three tiles left over fill the row as 0, 1, 2, 0, 1 and so on.
        for (std::size_t i = 0; i < kPlainTiles; ++i)
            rows.push_back(static_cast<float>(common[i % common.size()].second));
        (kind == Terrain::Sand ? result.sand : result.rock) = meanOf(atlas, common.front().second);
    }
    return result;
}

} // namespace vyr::render3d
