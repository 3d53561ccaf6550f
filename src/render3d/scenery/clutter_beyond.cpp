// The land around the map gets its stones and plants too, as its own shape has it.
#include "render3d/scenery/ground_clutter.h"
#include "render3d/scenery/scatter.h"
#include "render3d/terrain/surround.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vyr::render3d {

// Works in three steps: sample() proposes pieces for the cells around the map, sorting brings each
// chunk's pieces side by side, and refreshBeyond() gives them heights and bounds. The lists are
// emptied first, so an early return leaves nothing beyond the map.
void GroundClutter::placeBeyond(const Terrain& terrain, const Surround& surround) {
    beyondPieces.clear();
    beyondMetas.clear();
    beyondChunks.clear();
    if (surround.empty() || density_ <= 0 || types.empty() || mapWidth_ < 1 || mapHeight_ < 1) return;
    // Twenty cells are 640 units, more than kFarthest, so the distance test below sets the outer
    // edge: the middle of cell -16 lies 496 out and is taken, that of -17 lies 528 out and is not.
    constexpr int kRing = 20; // cells
    constexpr float kFarthest = 510, kGap = 6;
    const float width = 32 * static_cast<float>(mapWidth_), depth = 32 * static_cast<float>(mapHeight_);
    const auto ground = [&](float x, float z) { return surround.height(x, z); };
    std::vector<Inst> placed;
    std::vector<Meta> placedMetas;
    std::vector<int> chunkOf;

    const auto sample = [&](int cx, int cy, std::uint32_t k) {
        const Chance h{k * 0x12FB4B4Du, cellSeed(cx, cy)};
        const float x = 32 * static_cast<float>(cx) + 2 + 28 * h(0x20E31348),
                    z = 32 * static_cast<float>(cy) + 2 + 28 * h(-0x14023999);
        // Leaves a bare strip of 6 units along the map's edge: a piece at x = -4 is dropped, one
        // at -7 stays.
        if (x > -kGap && x < width + kGap && z > -kGap && z < depth + kGap) return;
        const Lie lie = lieOf(ground, x, z);
        const float rock = surround.rockAt(terrain, x, z);
        // On smooth ground without rock at density 1 a candidate passes below 0.035; full rock
        // raises that to 0.095, a ruggedness of 1 to 0.435.
        if (lie.slope > 1.3f || h(-0x48E7867A) > (0.06f * rock + 0.4f * lie.rugged + 0.035f) * density_)
            return;

        const float u = h(-0x7DCCD35B), v = h(0x4D4DDFC4), pick = h(0x186892E3);
        const bool rugged = lie.rugged > 0.4f;
        Class kind = Class::Boulder;
        if (rugged)
            kind = u < 0.28f   ? Class::Rubble
                   : u < 0.74f ? Class::Boulder
                   : u < 0.84f ? Class::Shrub
                   : u < 0.88f ? Class::Deadwood
                               : Class::Gravel;
        else if (rock > 0.5f)
            kind = u < 0.4f    ? Class::Slab
                   : u < 0.72f ? Class::Pebble
                   : u < 0.88f ? Class::Gravel
                               : Class::Boulder;
        else
            kind = u < 0.45f   ? Class::Pebble
                   : u < 0.63f ? Class::Gravel
                   : u < 0.88f ? Class::Tuft
                               : Class::Boulder;
        // Must come before the size and the type are looked up, as both go by the class.
        if (lie.slope > 0.45f && (kind == Class::Shrub || kind == Class::Deadwood)) kind = Class::Boulder;
        // In the order of Class. Squaring v keeps big boulders rare: on rugged ground v = 0.5
        // gives 12 and v = 1 gives 27. The last class is not chosen above, so its 0 goes unused.
        const std::array<float, kClasses> sizes{
            3 * v + 3,   9 * v + 10, 9 * v + 6,  3 * v + 4, v * v * (rugged ? 20 : 9) + 7,
            14 * v + 20, 7 * v + 9,  8 * v + 12, 0};
        const float size = sizes[static_cast<std::size_t>(kind)];
        const auto& list = classTypes_[static_cast<std::size_t>(kind)];
        if (list.empty()) return;
        // With four types a pick of 0.6 gives index 2; the minimum keeps a pick of 1 inside the
        // list.
        const std::uint8_t index =
            list[std::min(list.size() - 1, static_cast<std::size_t>(pick * static_cast<float>(list.size())))];
        const Type& type = types[index];

        const float p = h(-0x1C7CB9FE);
        const bool boulder = kind == Class::Boulder;
        const float vertical = (boulder ? 0.5f * p + 0.7f : 0.35f * p + 0.8f) * size,
                    tall = std::max(type.heightRatio * vertical, 0.5f);
        const float leastSink = boulder ? h(-0x516206DF) * 0.05f * size + 0.6f
                                : kind == Class::Gravel || kind == Class::Slab ? 0.2f
                                : kind == Class::Rubble                        ? 0.3f
                                                                               : 0;
        const Seat seat = seatOf(ground, x, z, size, tall, conformOf(kind), leastSink);
        const bool plain = layers_[static_cast<std::size_t>(type.layer)].kind == LayerKind::Default;
        const float shade = h(-0x2EF7142C);
        // The test against Slab for the brightness relies on the order of Class: pebbles, gravel
        // and slabs come before it or are it, and get the darker range.
        placed.push_back(
            {.pos = {x, ground(x, z) - seat.sink, z},
             .yaw = kTurn * hash01((3000 + 19 * k + 7 * static_cast<std::uint32_t>(cx)) * 0x8DA6B343u ^
                                   static_cast<std::uint32_t>(cy) * 0xF920DB4Du ^ 0x24D2938Fu),
             .scale = {size, vertical, size},
             .layer = static_cast<float>(type.layer),
             .height = tall,
             .dust = plain ? 0.35f * pick + 0.15f : 0.3f,
             .brightness = kind <= Class::Slab ? shade * 0.45f + 0.62f : shade * 0.3f + 0.8f,
             .slopeX = seat.slopeX,
             .slopeZ = seat.slopeZ,
             .hue = 2 * h(0x2776E3F0) - 1});
        placedMetas.push_back({0, index, kind, seat.sink, 0.5f * size});
        // Chunks are 8 by 8 cells. Adding kRing keeps the cell numbers from going negative, where
        // division would round towards zero. The row length is rounded up: a map 64 cells wide has
        // 104 columns with its ring, so 13 chunks to a row.
        chunkOf.push_back((cy + kRing) / 8 * ((mapWidth_ + 47) / 8) + (cx + kRing) / 8);
    };
    const auto outside = [](int cell, float size) {
        const float middle = 32 * static_cast<float>(cell) + 16;
        return std::max({0.0f, middle - size, -middle});
    };
    for (int cy = -kRing; cy < mapHeight_ + kRing; ++cy)
        for (int cx = -kRing; cx < mapWidth_ + kRing; ++cx) {
            const float away = std::max(outside(cx, width), outside(cy, depth));
            if (away <= 0 || away > kFarthest) continue;
            for (std::uint32_t k = 0; k < 3; ++k) sample(cx, cy, k);
        }

    // Sorts indices, not pieces, so that one order serves both pieces and metas, which must stay
    // in step. Chunks 3, 1, 3 give the order 1, 0, 2.
    std::vector<std::size_t> order(placed.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::ranges::stable_sort(order, {}, [&](std::size_t i) { return chunkOf[i]; });
    // No chunk has a negative number, so the first piece opens a chunk.
    int last = -1;
    for (const std::size_t i : order) {
        if (chunkOf[i] != last)
            beyondChunks.push_back({.first = static_cast<std::uint32_t>(beyondPieces.size())});
        last = chunkOf[i];
        ++beyondChunks.back().count;
        beyondPieces.push_back(placed[i]);
        beyondMetas.push_back(placedMetas[i]);
    }
    refreshBeyond(surround);
    SDL_Log("3D: ground clutter: %zu pieces beyond the map in %zu chunks", beyondPieces.size(),
            beyondChunks.size());
}

} // namespace vyr::render3d
