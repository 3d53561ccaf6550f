/*
 * Chooses which pieces the camera and the light get to draw, and sets the pieces back on the
 * ground after its heights change. cull() marks the blocked cells and picks the level of detail,
 * then runs collect() for the camera and, if there is a light, again for the shadows. Both runs
 * share blocked_ and byType_. collect() rejects whole chunks by the bounds that settle() and
 * refreshHeights() work out, so these must be refreshed after the ground changes and before the
 * next cull.
 */
#include "game/world/world.h"
#include "render/cells.h"
#include "render3d/core/switches.h"
#include "render3d/scenery/ground_clutter.h"
#include "render3d/terrain/surround.h"
#include "render3d/terrain/terrain.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <span>

namespace vyr::render3d {

namespace {

using Class = GroundClutter::Class;

// The four sides of a view.
struct Sides {
    // Each plane is a, b, c, d; a point is inside when ax + by + cz + d is not negative.
    std::array<std::array<float, 4>, 4> planes{};

    // Adds a row of the matrix to its w row or subtracts it, which is the clip test -w <= x <= w
    // and the same for y, written as planes. Near and far are left out.
    explicit Sides(const Mat4& matrix) {
        for (std::size_t side = 0; side < 4; ++side)
            for (std::size_t i = 0; i < 4; ++i)
                planes[side][i] = matrix[4 * i + 3] + (side % 2 ? -1.0f : 1.0f) * matrix[4 * i + side / 2];
    }
    // Tries only the corner that reaches farthest along each plane's normal: if that one is
    // outside, the whole box is. A box close to a corner of the view may still pass without being
    // seen, which costs some drawing but loses no piece.
    bool see(const GroundClutter::Bounds& box) const {
        return std::ranges::all_of(planes, [&](const auto& p) {
            return p[0] * (p[0] > 0 ? box.high.x : box.low.x) + p[1] * (p[1] > 0 ? box.high.y : box.low.y) +
                       p[2] * (p[2] > 0 ? box.high.z : box.low.z) + p[3] >=
                   0;
        });
    }
};

} // namespace

// A point at height 5 with 3 around and 10 above reaches from 2 to 18.
void GroundClutter::Bounds::add(Vec3 point, float around, float above) {
    low = {std::min(low.x, point.x - around), std::min(low.y, point.y - around),
           std::min(low.z, point.z - around)};
    high = {std::max(high.x, point.x + around), std::max(high.y, point.y + above + around),
            std::max(high.z, point.z + around)};
}

// Puts the pieces on the ground as it is now.
template<class Ground>
static void settle(std::vector<GroundClutter::Chunk>& chunks, std::vector<GroundClutter::Inst>& pieces,
                   const std::vector<GroundClutter::Meta>& metas, const Ground& ground) {
    // Bounds start afresh, since add() can only widen them.
    for (GroundClutter::Chunk& chunk : chunks) {
        chunk.bounds = {};
        for (std::uint32_t i = chunk.first; i < chunk.first + chunk.count; ++i) {
            GroundClutter::Inst& piece = pieces[i];
            // Works from the ground and the stored sink, not from the old height, so repeated
            // calls don't let a piece drift.
            piece.pos.y = ground.height(piece.pos.x, piece.pos.z) - metas[i].sink;
            chunk.bounds.add(piece.pos, 1.2f * metas[i].radius + 2, piece.height);
        }
    }
}

void GroundClutter::refreshBeyond(const Surround& surround) {
    settle(beyondChunks, beyondPieces, beyondMetas, surround);
}

void GroundClutter::refreshHeights(const Terrain& terrain) {
    settle(chunks, pieces, metas, terrain);
    // Spice pieces carry their own sink, so they need no metas.
    for (SpiceChunk& chunk : spiceChunks) {
        chunk.bounds = {};
        for (Inst& piece : chunk.pieces) {
            piece.pos.y = terrain.height(piece.pos.x, piece.pos.z) - piece.sink;
            chunk.bounds.add(piece.pos, piece.scale.x, piece.height);
        }
    }
}

void GroundClutter::cull(const game::World& world, const Terrain& terrain, const Mat4& camera,
                         const Mat4* light, float pixels) {
    // Cleared before the checks below, so that a return there leaves nothing to draw from an
    // earlier view.
    for (DrawList* list : {&drawn, &casting}) {
        list->pieces.clear();
        list->count = {};
    }
    // blocked_ and the pieces belong to a map of one size; the cells of another would be read at
    // the wrong places.
    if (world.width != mapWidth_ || world.height != mapHeight_ ||
        (pieces.empty() && beyondPieces.empty() && clumpCount == 0))
        return;
    constexpr std::uint32_t kBuilt = game::cell::Building | game::cell::Wall | game::cell::Concrete;
    // 3 keeps everything off the cell, 1 is spice, where only the spice clumps may lie, and 0 is
    // free. What is built comes first, so it wins over spice.
    for (std::size_t i = 0; i < blocked_.size(); ++i) {
        const std::uint32_t flags = world.cells[i].flags;
        const int x = static_cast<int>(i) % mapWidth_, y = static_cast<int>(i) / mapWidth_;
        blocked_[i] = (flags & kBuilt) || terrain.foundationAt(x, y, -1e9f) > -1e8f ? 3
                      : flags & game::cell::Spice                                   ? 1
                                                                                    : 0;
    }
    // Concerns the camera's list alone; shadows are drawn with detail 1.
    detail_ = pixels < 2 ? 1 : 0;
    collect(camera, false, pixels, drawn);
    if (light) collect(*light, true, pixels, casting);

    static const bool logs = isOne("VYR_CLUTTER_STATS");
    static int frames = 0;
    if (!logs || ++frames % 120 != 0) return;
    const auto triangles = [&](const DrawList& list, std::size_t detail) {
        std::size_t sum = 0;
        for (std::size_t i = 0; i < types.size(); ++i)
            sum += std::size_t{list.count[i]} * types[i].indexCount[detail] / 3;
        return sum;
    };
    SDL_Log("3D: ground clutter: %.2f screen px per world px, LOD %d, %zu drawn (%zu triangles), %zu casting "
            "(%zu triangles)",
            static_cast<double>(pixels), static_cast<int>(detail_), drawn.pieces.size(),
            triangles(drawn, detail_), casting.pieces.size(), triangles(casting, 1));
}

void GroundClutter::collect(const Mat4& matrix, bool shadow, float pixels, DrawList& out) {
    const Sides sides(matrix);
    // byType_ holds pointers into the piece lists, good only for the current run.
    for (auto& list : byType_) list.clear();
    const auto blockAt = [&](float x, float z) -> int {
        const int cx = render::cellOfPixel(x), cy = render::cellOfPixel(z);
        return cx >= 0 && cy >= 0 && cx < mapWidth_ && cy < mapHeight_
                   ? blocked_[static_cast<std::size_t>(cy * mapWidth_ + cx)]
                   : 3;
    };
    // What is too small to be seen from here is left out.
    const auto shown = [&](Class kind) {
        // Relies on the order of Class: those after Tuft are shown at any scale. At 0.8 gravel and
        // slabs are drawn but pebbles and tufts are not, and a shadow needs 1.6.
        if (kind > Class::Tuft) return true;
        const float least = kind == Class::Pebble || kind == Class::Tuft ? 0.9f : 0.75f;
        return pixels >= (shadow ? 1.6f : least);
    };
    const auto addChunks = [&](const std::vector<Chunk>& list, const std::vector<Inst>& from,
                               const std::vector<Meta>& about, auto free) {
        for (const Chunk& chunk : list) {
            if (chunk.count == 0 || !sides.see(chunk.bounds)) continue;
            for (std::uint32_t i = chunk.first; i < chunk.first + chunk.count; ++i)
                if (shown(about[i].pieceClass) && free(from[i].pos, about[i].radius))
                    byType_[about[i].type].push_back(&from[i]);
        }
    };
    // Asks at the middle and at four points one radius away, so a stone goes as soon as a
    // neighbouring wall or spice field reaches under it. Off the map counts as blocked.
    addChunks(chunks, pieces, metas, [&](Vec3 at, float r) {
        return blockAt(at.x, at.z) == 0 && blockAt(at.x - r, at.z) == 0 && blockAt(at.x + r, at.z) == 0 &&
               blockAt(at.x, at.z - r) == 0 && blockAt(at.x, at.z + r) == 0;
    });
    if (pixels >= (shadow ? 1.2f : 0.6f))
        for (const SpiceChunk& chunk : spiceChunks) {
            if (chunk.pieces.empty() || !sides.see(chunk.bounds)) continue;
            for (std::size_t i = 0; i < chunk.pieces.size(); ++i)
                if (blockAt(chunk.pieces[i].pos.x, chunk.pieces[i].pos.z) != 3)
                    byType_[chunk.types[i]].push_back(&chunk.pieces[i]);
        }
    // No cell test here: blockAt() answers 3 off the map and would drop them all.
    addChunks(beyondChunks, beyondPieces, beyondMetas, [](Vec3, float) { return true; });
    // Lays the types end to end, as each is one instanced draw over a single run: counts of 3, 0
    // and 2 start at 0, 3 and 3.
    for (std::size_t i = 0; i < types.size(); ++i) {
        out.first[i] = static_cast<std::uint32_t>(out.pieces.size());
        out.count[i] = static_cast<std::uint32_t>(byType_[i].size());
        // Copies the piece, so that shrinking it for the shadows leaves the original as it was.
        for (const Inst* piece : byType_[i]) out.pieces.push_back(*piece);
        if (!shadow) continue;
        // The simpler meshes that throw the shadows must not reach out of the full ones and darken them.
        for (Inst& piece : std::span(out.pieces).subspan(out.first[i])) piece.scale = piece.scale * 0.88f;
    }
}

} // namespace vyr::render3d
