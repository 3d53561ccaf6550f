// Draws the painted ground, and paints small tiles of it for near views.
#include "render/battlefield/camera.h"
#include "render/frame_probe.h"
#include "render3d/terrain/terrain_baker.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace vyr::render3d {

namespace {

constexpr int kTile = 4;                                                              // cells
// Must stay in rising order: detailLevel takes the first that is fine enough, and readyTile takes
// a higher level for a finer one.
constexpr std::array<int, 5> kPixels{64, 96, 128, 192, 256};                          // of a cell, by level
// Counted by frame_, which updateTiles moves on by one each call; at 60 calls a second, 1800 are
// half a minute.
constexpr std::uint64_t kForgetAfter = 1800, kLevelSettles = 6, kCalmsDownAfter = 31; // frames

std::uint64_t keyOf(int x, int y, int level) {
    // 24 bits each for x and y with the level above them. Neither may be negative, or its sign
    // would spill over the other parts.
    return static_cast<std::uint64_t>(x) | static_cast<std::uint64_t>(y) << 24 |
           static_cast<std::uint64_t>(level) << 48;
}

std::size_t pixelsOf(int level) {
    // At level 2 a tile is 4 * 128 = 512 texels wide and has 262144 in all.
    const auto side = static_cast<std::size_t>(kTile * kPixels[static_cast<std::size_t>(level)]);
    return side * side;
}

// Where cells lie on the screen. Neighbours share their edges exactly, whatever the zoom.
class Screen {
public:
    explicit Screen(const render::Camera& camera)
        : zoom_(camera.zoom), x_(std::round(zoom_ * static_cast<double>(camera.x))),
          y_(std::round(zoom_ * static_cast<double>(camera.y))) {}
    SDL_FRect of(int x0, int y0, int x1, int y1) const {
        const auto at = [&](int cell, double origin) {
            // Each edge is rounded by itself, and a width is the difference of two edges. At a
            // zoom of 0.7 a cell has 22.4 pixels, and the edges 0, 22, 45, 67 give widths of 22,
            // 23 and 22 without gaps.
            return static_cast<float>(std::round(32 * zoom_ * cell) - origin);
        };
        const float left = at(x0, x_), top = at(y0, y_);
        return {left, top, at(x1, x_) - left, at(y1, y_) - top};
    }

private:
    double zoom_, x_, y_;
};

} // namespace

int TerrainBaker::levelFor(float zoom) const {
    // Asks for up to twice the 32 * zoom pixels that a cell fills on the screen. With 64 texels a
    // cell, zoom 1 takes level 0, zoom 0.5 level 1 and zoom 0.4 level 2. The small addition keeps
    // exact matches from failing by rounding.
    const float wanted = 64 * zoom + 0.001f;
    return static_cast<float>(pxPerCell_) <= wanted ? 0 : static_cast<float>(pxPerCell_ / 2) > wanted ? 2 : 1;
}

namespace {

// To and fro over the map, for tests.
render::Camera panned(render::Camera camera, std::uint64_t frame, int mapWidth, int mapHeight, int w, int h) {
    // The switch is read once, at the first call. Without it both speeds stay 0 and the camera is
    // returned as it came.
    static const std::array<float, 2> speed = [] {
        std::array<float, 2> result{};
        if (const char* text = switchValue("VYR_BAKE_PAN"))
            std::sscanf(text, "%f %f", &result[0], &result[1]);
        return result;
    }();
    if (speed == std::array<float, 2>{}) return camera;
    const auto place = [&](float from, float by, int cells, int length) {
        const float span = 32 * static_cast<float>(cells) - static_cast<float>(length) / camera.zoom;
        // A map that fits into the window leaves no room to move.
        if (span <= 0) return 0.0f;
        // The way out and back is one round of 2 * span. With a span of 1000, a start of 200 and a
        // speed of 4, frame 300 reaches 1400, which folds back to 600.
        const float t = std::fmod(std::abs(by * static_cast<float>(frame) + from), 2 * span);
        return t < span ? t : 2 * span - t;
    };
    camera.x = place(camera.x, speed[0], mapWidth, w);
    camera.y = place(camera.y, speed[1], mapHeight, h);
    return camera;
}

} // namespace

bool TerrainBaker::drawTerrain(SDL_Renderer* renderer, const render::Camera& view, int w, int h) {
    if (!ready_ || chunks_.empty()) return false;
    const render::Camera camera = panned(view, frame_, mapWidth_, mapHeight_, w, h);
    // Kept for cellSource, which has no camera of its own and must choose the same level.
    zoom_ = camera.zoom;
    const Screen screen(camera);
    const auto draw = [&](const Surface& surface, int level) {
        const Cells& place = surface.place;
        const SDL_FRect to = screen.of(place.x0, place.y0, place.x1, place.y1);
        if (to.x >= static_cast<float>(w) || to.y >= static_cast<float>(h) || to.x + to.w <= 0 ||
            to.y + to.h <= 0)
            return;
        const int pixels = surface.pxPerCell >> level;
        // Only the part that lies on the map, as a surface at its edge is larger than its place.
        const SDL_FRect from{0, 0, static_cast<float>((place.x1 - place.x0) * pixels),
                             static_cast<float>((place.y1 - place.y0) * pixels)};
        SDL_RenderTexture(renderer, surface.views[static_cast<std::size_t>(level)].get(), &from, &to);
    };
    // The chunks cover everything first. Tiles are laid over them, so a tile that is not there yet
    // leaves coarser ground and no hole.
    for (const Surface& chunk : chunks_) draw(chunk, levelFor(camera.zoom));
    // Comes before the tiles are drawn, because it settles level_ and moves frame_ on, and tiles
    // it has just submitted are shown at once.
    updateTiles(camera, w, h);
    if (level_ < 0 || tiles_.empty()) return true;
    const Cells visible = visibleTiles(camera, w, h);
    for (int y = visible.y0; y < visible.y1; ++y)
        for (int x = visible.x0; x < visible.x1; ++x)
            if (const Tile* tile = readyTile(x, y)) draw(*tile, 0);
    return true;
}

SDL_Texture* TerrainBaker::cellSource(int cellX, int cellY, SDL_FRect& source) const {
    if (!ready_ || cellX < 0 || cellY < 0 || cellX >= mapWidth_ || cellY >= mapHeight_) return nullptr;
    // Chunks are 16 cells wide and stored row by row: with 4 in a row, cell (35, 18) is in chunk 1
    // * 4 + 2 = 6.
    const Surface& chunk = chunks_[static_cast<std::size_t>(cellY / 16 * chunksX_ + cellX / 16)];
    const int level = levelFor(zoom_), pixels = pxPerCell_ >> level;
    const auto size = static_cast<float>(pixels);
    source = {static_cast<float>((cellX - chunk.place.x0) * pixels),
              static_cast<float>((cellY - chunk.place.y0) * pixels), size, size};
    return chunk.views[static_cast<std::size_t>(level)].get();
}

// --- Tiles for near views ----------------------------------------------------------------------------------

int TerrainBaker::detailLevel(float zoom, int pixelsPerCell) {
    const float onScreen = 32 * zoom;
    // The chunks may be stretched by a tenth before tiles are worth their cost: with 64 texels a
    // cell, up to a zoom of 2.2.
    if (onScreen <= 1.1f * static_cast<float>(pixelsPerCell)) return -1;
    for (int i = 0; i < 4; ++i) {
        const int pixels = kPixels[static_cast<std::size_t>(i)];
        // Takes the coarsest level that is finer than the chunks and nearly fills the screen's
        // pixels. At zoom 4.2 a cell has 134.4 pixels, of which 92% are 123.6, so 128 will do.
        // Beyond the fourth level the finest is taken, however much it is stretched.
        if (pixelsPerCell < pixels && 0.92f * onScreen <= static_cast<float>(pixels)) return i;
    }
    return 4;
}

TerrainBaker::Cells TerrainBaker::visibleTiles(const render::Camera& camera, int w, int h) const {
    const auto range = [&](float from, int length, int cells, int& first, int& end) {
        // Rounds up, so a map of 130 cells has 33 tiles and the last index is 32.
        const int last = (cells + kTile - 1) / kTile - 1;
        const auto at = [&](float world) {
            return std::clamp(static_cast<int>(std::floor(world / (32 * kTile))), 0, last);
        };
        first = at(from);
        // The end is exclusive. The small step back keeps a view that stops exactly on a tile's
        // edge from counting the next tile: 512 world pixels from 0 give an end of 4, not 5.
        end = at(from + static_cast<float>(length) / camera.zoom - 0.01f) + 1;
    };
    Cells result;
    range(camera.x, w, mapWidth_, result.x0, result.x1);
    range(camera.y, h, mapHeight_, result.y0, result.y1);
    return result;
}

// The best that there is: of the wanted level or the nearest to it.
const TerrainBaker::Tile* TerrainBaker::readyTile(int x, int y) {
    // At equal distance the coarser level comes first.
    for (const int away : {0, -1, 1, -2, 2, -3, 3, -4, 4}) {
        const int level = level_ + away;
        // Levels no finer than the chunks would gain nothing over them.
        if (level < 0 || level > 4 || kPixels[static_cast<std::size_t>(level)] <= pxPerCell_) continue;
        const auto found = tiles_.find(keyOf(x, y, level));
        if (found == tiles_.end() || !found->second.ready) continue;
        // Being shown keeps a tile from eviction in this frame.
        found->second.lastUsed = frame_;
        return &found->second;
    }
    return nullptr;
}

// Takes off the same full square that updateTiles added, even for a tile cut short by the map's
// edge, so that the sum stays true. Returns the next tile, so that a loop can go on.
std::map<std::uint64_t, TerrainBaker::Tile>::iterator
TerrainBaker::dropTile(std::map<std::uint64_t, Tile>::iterator tile) {
    const auto side = static_cast<std::size_t>(kTile * tile->second.pxPerCell);
    tileBytes_ -= 4 * side * side;
    ++tilesEvicted_;
    return tiles_.erase(tile);
}

void TerrainBaker::evictTiles(std::size_t to) {
    while (tileBytes_ > to) {
        const auto oldest =
            std::ranges::min_element(tiles_, {}, [](const auto& each) { return each.second.lastUsed; });
        // Tiles used in this frame stay, even if the sum is then still too large. The caller has
        // to check it again.
        if (oldest == tiles_.end() || oldest->second.lastUsed >= frame_) return;
        dropTile(oldest);
    }
}

void TerrainBaker::updateTiles(const render::Camera& camera, int w, int h) {
    ++frame_;
    if (tilesOff_ || camera.zoom <= 0) return;
    // Each change of level restarts the wait that must pass before new tiles are begun.
    if (const int level = detailLevel(camera.zoom, pxPerCell_); level != level_) {
        level_ = level;
        levelSince_ = frame_;
    }
    const bool first = std::exchange(firstView_, false); // all that it shows at once
    // Only asks whether the last batch is done and never waits for it.
    if (pending_ && SDL_QueryGPUFence(device_, pending_)) {
        SDL_ReleaseGPUFence(device_, pending_);
        pending_ = nullptr;
    }
    for (auto tile = tiles_.begin(); tile != tiles_.end();) {
        // A tile that needs repainting but has not been used for more than two frames is dropped,
        // which is cheaper than painting it for nobody.
        const bool stale = !tile->second.dirty.empty() && tile->second.lastUsed + 2 < frame_;
        tile = stale || tile->second.lastUsed + kForgetAfter < frame_ ? dropTile(tile) : std::next(tile);
    }
    // One batch at a time; only the first view does not wait.
    if (pending_ && !first) return;
    // It begins slowly, so that coming nearer does not stutter.
    if (!tuning_.ramp)
        allowance_ = tuning_.pixelsPerFrame;
    else if (allowance_ == 0 || frame_ - tilesPaintedAt_ >= kCalmsDownAfter)
        allowance_ = tuning_.pixelsPerFrame / 8;

    std::vector<Job> jobs;
    std::vector<Tile*> painted;
    std::size_t pixels = 0;
    // The first piece always fits; otherwise one larger than the allowance would never be painted.
    const auto fits = [&](std::size_t more) { return first || pixels == 0 || pixels + more <= allowance_; };
    // Repairs come before new tiles. One that is too large is passed over, and a smaller one after
    // it may still fit.
    for (auto& [key, tile] : tiles_) {
        const std::size_t cost = static_cast<std::size_t>(tile.dirty.count()) *
                                 static_cast<std::size_t>(tile.pxPerCell) *
                                 static_cast<std::size_t>(tile.pxPerCell);
        if (cost == 0 || !fits(cost)) continue;
        tile.lastUsed = frame_; // so that it does not make room for new ones
        jobs.push_back({&tile, tile.dirty});
        painted.push_back(&tile);
        pixels += cost;
    }

    struct Candidate {
        float order;
        int x, y;
    };
    std::vector<Candidate> wanted;
    // While the zoom is moving through the levels, nothing is painted for those it only passes.
    if (level_ >= 0 && (first || frame_ - levelSince_ >= kLevelSettles)) {
        const Cells visible = visibleTiles(camera, w, h);
        const int ring = first ? 0 : 1; // what comes into view next
        const Cells all =
            Cells{visible.x0 - ring, visible.y0 - ring, visible.x1 + ring, visible.y1 + ring}.within(
                {0, 0, (mapWidth_ + kTile - 1) / kTile, (mapHeight_ + kTile - 1) / kTile});
        // In tiles, less half a tile, because tile x has its middle at x + 0.5.
        const float middleX = (camera.x + static_cast<float>(w) / camera.zoom / 2) / (32 * kTile) - 0.5f,
                    middleY = (camera.y + static_cast<float>(h) / camera.zoom / 2) / (32 * kTile) - 0.5f;
        for (int y = all.y0; y < all.y1; ++y)
            for (int x = all.x0; x < all.x1; ++x) {
                if (const auto found = tiles_.find(keyOf(x, y, level_)); found != tiles_.end()) {
                    // Tiles in the ring count as used too, so they are not evicted just before
                    // they come into view.
                    found->second.lastUsed = frame_;
                    continue;
                }
                const bool seen = x >= visible.x0 && x < visible.x1 && y >= visible.y0 && y < visible.y1;
                // Nearest to the middle first. The 1000 puts what is not yet seen behind what is.
                wanted.push_back(
                    {std::hypot(static_cast<float>(x) - middleX, static_cast<float>(y) - middleY) +
                         (seen ? 0.0f : 1000.0f),
                     x, y});
            }
        std::ranges::sort(wanted, {}, &Candidate::order);
    }
    for (const Candidate& each : wanted) {
        const std::size_t cost = pixelsOf(level_), bytes = 4 * cost;
        // Stops instead of looking for others, as all new tiles cost the same.
        if (!fits(cost)) break;
        // Makes room for one more tile. The minimum keeps the unsigned difference from wrapping
        // when a tile is larger than the whole budget.
        evictTiles(tuning_.tileBytes - std::min(bytes, tuning_.tileBytes));
        if (tileBytes_ + bytes > tuning_.tileBytes) break;
        const std::uint64_t key = keyOf(each.x, each.y, level_);
        // Pointers into a map stay good while others are added or dropped. The tiles in jobs were
        // all used in this frame, so evictTiles leaves them alone.
        Tile& tile = tiles_[key];
        tile.place = Cells{kTile * each.x, kTile * each.y, kTile * (each.x + 1), kTile * (each.y + 1)}.within(
            {0, 0, mapWidth_, mapHeight_});
        tile.cells = kTile;
        tile.pxPerCell = kPixels[static_cast<std::size_t>(level_)];
        tile.lastUsed = frame_;
        // Giving up empties the map, so the jobs gathered so far point to nothing and must not be
        // painted; hence the return. The chunks alone are drawn from then on.
        if (!makeTextures(tile, 1)) {
            tiles_.clear(); // nobody would paint them again when the game goes on
            tileBytes_ = 0;
            level_ = -1;
            tilesOff_ = true;
            SDL_Log("Terrain: Designed (2D) detail tiles off");
            return;
        }
        tileBytes_ += bytes;
        mostTileBytes_ = std::max(mostTileBytes_, tileBytes_);
        ++tilesPainted_;
        jobs.push_back({&tile, tile.place});
        painted.push_back(&tile);
        pixels += cost;
    }
    if (jobs.empty()) return;
    render::FrameProbe::addNumber("detailMTexels", static_cast<double>(pixels) / 1e6);
    const bool submitted = paint(std::move(jobs), false, first ? "first view" : "tiles");
    tilesPaintedAt_ = frame_;
    allowance_ = std::min(tuning_.pixelsPerFrame, 2 * allowance_);
    for (Tile* tile : painted) {
        // If the batch failed, a new tile is marked dirty as a whole and taken up with the
        // repairs. One that was ready before keeps its dirty part and goes on showing its old
        // picture.
        if (submitted) {
            tile->ready = true;
            tile->dirty = {};
            if (first && tuning_.selfTest) markTestPlaces(*tile);
        } else if (!tile->ready) {
            tile->dirty = tile->place; // painted with the next frame
        }
    }
}

} // namespace vyr::render3d
