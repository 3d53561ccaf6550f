// The land around the map, as the frame sees it: kept in step with the terrain, drawn only where it is in
// view.
#include "game/world/world.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/core/renderer3d.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <utility>
#include <vector>

namespace vyr::render3d {

namespace {

constexpr std::size_t kPlainTiles = 16; // in each row

// How much a tile's pixels differ from one another.
double contrast(const render::TileAtlas& atlas, std::size_t tile) {
    double sum = 0, squares = 0;
    for (std::size_t i = 1024 * tile; i < std::min(1024 * (tile + 1), atlas.pixels.size()); ++i) {
        const double green = atlas.pixels[i] >> 8 & 255;
        sum += green / 1024;
        squares += green * green / 1024;
    }
    return squares - sum * sum;
}

// The plainest tiles that the map has, where all around is the same: a row of sand, then a row of rock.
std::vector<float> plainTiles(const game::World& world, const Terrain& terrain,
                              const render::TileAtlas& atlas) {
    constexpr std::uint32_t kBuilt = game::cell::Concrete | game::cell::Wall | game::cell::Building;
    std::vector<float> result;
    const auto cell = [&](int x, int y) { return static_cast<std::size_t>(y * terrain.mapWidth + x); };
    for (const auto kind : {Terrain::Sand, Terrain::Rock}) {
        std::vector<int> counts(static_cast<std::size_t>(std::max(atlas.count, 1)), 0);
        for (int y = 1; y + 1 < terrain.mapHeight; ++y)
            for (int x = 1; x + 1 < terrain.mapWidth; ++x) {
                bool plain = true;
                for (int i = 0; i < 9 && plain; ++i) {
                    const std::size_t near = cell(x - 1 + i % 3, y - 1 + i / 3);
                    plain = terrain.cellClass[near] == kind && terrain.spiceLevel[near] == 0 &&
                            !(world.cells[near].flags & kBuilt);
                }
                const std::size_t tile = world.cells[cell(x, y)].tile;
                if (plain && tile < counts.size()) ++counts[tile];
            }
        const int most = std::ranges::max(counts);
        if (most == 0 && !result.empty()) { // a map without rock lies in sand
            result.insert(result.end(), result.begin(), result.begin() + kPlainTiles);
            continue;
        }
        // Rare tiles and those of much contrast belong to shapes of several.
        std::vector<std::pair<double, std::size_t>> common;
        for (std::size_t tile = 0; tile < counts.size(); ++tile)
            if (8 * counts[tile] >= most) common.emplace_back(contrast(atlas, tile), tile);
        const double plainest = std::ranges::min(common).first;
        std::erase_if(common, [&](const auto& each) { return each.first > 1.5 * plainest + 4; });
        for (std::size_t i = 0; i < kPlainTiles; ++i)
            result.push_back(static_cast<float>(common[i % common.size()].second));
    }
    return result;
}

} // namespace

void Renderer3D::updateSurround(const game::World& world, const Options3D& options) {
    static const bool off = isSet("VYR_SURROUND_OFF");
    Surround& surround = view.surround;
    if (!options.surround || off || !atlas_) {
        surround.clear();
        surroundOf_ = -1;
        return;
    }
    if (surroundOf_ != view.terrain.generation) {
        const std::uint64_t start = SDL_GetTicksNS();
        surround.build(view.terrain);
        surroundOf_ = view.terrain.generation;
        surroundBuilt_ = !surround.empty();
        plainTiles_ = plainTiles(world, view.terrain, *atlas_);
        SDL_Log("3D: world beyond the map: %zu vertices, %zu triangles, far texture %dx%d in %.0f ms",
                surround.vertices.size(), surround.indices.size() / 3, surround.cols, surround.rows,
                static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
    } else if (terrainChanged_ && surround.refresh(view.terrain)) {
        surroundMoved_ = true;
    }
}

// Whether any pixel may show land beyond the map, or land there may throw its shadow into the view.
bool Renderer3D::seesSurround() const {
    if (!surroundVertices_ || !surroundIndices_ || view.surround.empty()) return false;
    constexpr float kShadow = 96; // world pixels
    const float width = 32 * static_cast<float>(view.terrain.mapWidth) - kShadow,
                height = 32 * static_cast<float>(view.terrain.mapHeight) - kShadow,
                top = std::max(maxHeight_, view.surround.topHeight);
    for (int i = 0; i < 8; ++i) {
        Vec3 origin, way;
        view.camera.ray(i % 2 ? static_cast<float>(view.camera.width) : 0,
                        i / 2 % 2 ? static_cast<float>(view.camera.height) : 0, origin, way);
        if (way.y > -0.001f) return true;
        const Vec3 at = origin + way * std::max((origin.y - (i < 4 ? -1 : top)) / -way.y, 0.0f);
        if (at.x < kShadow || at.z < kShadow || at.x > width || at.z > height) return true;
    }
    return false;
}

} // namespace vyr::render3d
