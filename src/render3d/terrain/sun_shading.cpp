/*
 * Gives each vertex its normal and its share of sunlight, and decides where the grid is drawn with
 * all its vertices and where with every second one. Light is found by marching from a vertex
 * towards the sun over the heights. Triangles are chosen in two passes, first a flag for each
 * block in blockFine, then the index list, because a block's triangles depend on its neighbours'
 * flags. buildAdaptiveIndices() does this at once; refine() spreads it over several calls and
 * swaps the finished list in. `indices` holds the adaptive list up to adaptiveIndexCount and a
 * wholly coarse one after it.
 */
#include "render3d/terrain/parallel.h"
#include "render3d/terrain/terrain.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::render3d {

namespace {

struct March {
    int steps;
    float length; // world pixels a step
};

March marchOf(const Terrain& terrain) {
    const bool fine = terrain.designed && terrain.guideActive && terrain.reimagined;
    return fine ? March{20, 12} : March{40, 0.75f * terrain.spacing};
}

} // namespace

int Terrain::sunReach() const {
    const March march = marchOf(*this);
    // From world pixels to vertices, rounded up: 240 pixels at a spacing of 4 are 60 vertices.
    return static_cast<int>(std::ceil(static_cast<float>(march.steps) * march.length / spacing));
}

// Reads `heights` for the slope and the vertex's own position for the ray, so both must be up to
// date. Rows run on several threads; each writes only the normals and light of its own vertices.
void Terrain::computeNormalsAndSun(VertexBox box) {
    undrawn.add(box);
    const March march = marchOf(*this);
    const float flat = std::hypot(sun.x, sun.z);
    // A sun straight above gives no direction to march in; the divisions and the march are
    // skipped, and all is lit.
    const bool overhead = !(flat > 0);
    const float rise = overhead ? 0 : sun.y / flat;
    const float stepX = overhead ? 0 : sun.x / flat * march.length,
                stepZ = overhead ? 0 : sun.z / flat * march.length;
    eachRow(box.y0, box.y1, [&](int r) {
        for (int c = box.x0; c <= box.x1; ++c) {
            TerrainVertex& vertex = vertices[vertexIndex(c, r)];
            // Beyond the grid the height at its edge is repeated, so border vertices need no case
            // of their own.
            const auto at = [&](int x, int y) {
                return heights[vertexIndex(std::clamp(x, 0, vertsX - 1), std::clamp(y, 0, vertsY - 1))];
            };
            // Slopes from the neighbours on both sides. Ground that rises by gx and gz has the
            // normal (-gx, 1, -gz) before it is scaled to length 1.
            const float gx = (at(c + 1, r) - at(c - 1, r)) / (2 * spacing),
                        gz = (at(c, r + 1) - at(c, r - 1)) / (2 * spacing);
            vertex.nrm = formats::normalised({-gx, 1, -gz});

            // Ridges towards the sun take its light away; their shadows are softer farther off.
            float seen = 1;
            // Half a pixel up, so that level ground does not shade itself.
            const float base = vertex.pos.y + 0.5f;
            for (int n = 1; n <= march.steps && seen > 0 && !overhead; ++n) {
                const auto k = static_cast<float>(n);
                const float along = k * march.length;
                const float ground = height(vertex.pos.x + k * stepX, vertex.pos.z + k * stepZ);
                // The worst step decides. A ray that just touches the ground gives 0.5, and the
                // soft band widens with distance: at 50 pixels it is 1.5 + 3 = 4.5, so clearing
                // the ground by 4.5 gives full light and passing as far below gives none.
                seen = std::min(
                    seen, clamp01((along * rise + base - ground) / (2 * (1.5f + 0.06f * along)) + 0.5f));
            }
            vertex.sun = seen;
        }
    });
}

// --- Fine triangles only where the ground needs them -------------------------------------------------------
// A block is 2 x 2 squares of the grid.

bool Terrain::quadWantsFine(int bx, int by) const {
    // First of the nine vertices of the block; neighbouring blocks share their border vertices.
    const std::size_t tl = vertexIndex(2 * bx, 2 * by), stride = static_cast<std::size_t>(vertsX);
    float top = 0, raised = 0;
    for (std::size_t row = 0; row < 3; ++row)
        for (std::size_t column = 0; column < 3; ++column) {
            const std::size_t v = tl + row * stride + column;
            top = std::max(top, heights[v]);
            if (!preSpiceHeights_.empty()) raised = std::max(raised, baseHeights[v] - preSpiceHeights_[v]);
        }
    const int blocksX = (vertsX - 1) / 2, blocksY = (vertsY - 1) / 2;
    // Spice counts only two blocks or more from the edge of the grid.
    const bool spice = raised > 0.05f && bx >= 2 && by >= 2 && bx < blocksX - 2 && by < blocksY - 2;
    // Low ground stays coarse however it bends, unless spice has raised it.
    if (top <= 12 && !spice) return false;
    const auto h = [&](std::size_t row, std::size_t column) { return heights[tl + row * stride + column]; };
    const float nw = h(0, 0), ne = h(0, 2), sw = h(2, 0), se = h(2, 2);
    // Coarse triangles leave out the five vertices between the corners. Fine ones are wanted if
    // one of these is more than 0.15 off the corners' mean: between 12 and 16, a middle of 14.1
    // passes and 14.3 does not.
    const auto bends = [](float at, float expected) { return std::abs(at - expected) > 0.15f; };
    return bends(h(0, 1), (nw + ne) / 2) || bends(h(2, 1), (sw + se) / 2) || bends(h(1, 0), (nw + sw) / 2) ||
           bends(h(1, 2), (ne + se) / 2) || bends(h(1, 1), (nw + ne + sw + se) / 4);
}

// Returns true only in the call that puts the new list in place. A grid of 128 block rows needs
// 256 steps, or four calls.
bool Terrain::refine() {
    constexpr int kRows = 64; // in a frame
    const int blocksY = (vertsY - 1) / 2;
    // The wish is cleared when a pass begins, so one that arrives during the pass starts another.
    if (refined_ == 0 && !std::exchange(wantsFiner_, false)) return false;
    // First all blocks are looked at, but for the outermost: the land beyond the map is joined to them as
    // they are. Then the new list is made.
    for (const int end = std::min(refined_ + kRows, 2 * blocksY); refined_ < end; ++refined_) {
        // The second half of the count writes triangles into finer_, so `indices` stays whole and
        // drawable until the swap.
        if (refined_ >= blocksY)
            addBlocks(finer_, refined_ - blocksY);
        else if (refined_ > 0 && refined_ < blocksY - 1)
            chooseBlocks(refined_, 1);
    }
    if (refined_ < 2 * blocksY) return false;
    refined_ = 0;
    // Taken before the coarse list is appended. That list never depends on blockFine and is
    // carried over unchanged.
    const std::size_t count = finer_.size();
    finer_.insert(finer_.end(), indices.begin() + static_cast<std::ptrdiff_t>(adaptiveIndexCount),
                  indices.end());
    indices.swap(finer_);
    finer_.clear(); // the next one is made where this one was
    adaptiveIndexCount = count;
    ++indexVersion;
    return true;
}

void Terrain::buildAdaptiveIndices() {
    const int blocksX = std::max((vertsX - 1) / 2, 0), blocksY = std::max((vertsY - 1) / 2, 0);
    ++indexVersion;
    indices.clear();
    blockFine.assign(static_cast<std::size_t>(blocksX) * static_cast<std::size_t>(blocksY), 0);
    // Flags for all rows come first, as addBlock() also looks at the row below. The outermost
    // blocks are judged here and keep their flag in refine().
    for (int by = 0; by < blocksY; ++by) chooseBlocks(by, 0);
    for (int by = 0; by < blocksY; ++by) addBlocks(indices, by);
    adaptiveIndexCount = indices.size();
    for (int by = 0; by < blocksY; ++by)
        for (int bx = 0; bx < blocksX; ++bx) addCoarseBlock(indices, bx, by);
}

void Terrain::chooseBlocks(int by, int border) {
    const int blocksX = (vertsX - 1) / 2;
    for (int bx = border; bx < blocksX - border; ++bx)
        blockFine[static_cast<std::size_t>(by) * static_cast<std::size_t>(blocksX) +
                  static_cast<std::size_t>(bx)] = quadWantsFine(bx, by);
}

void Terrain::addBlocks(std::vector<std::uint32_t>& list, int by) const {
    for (int bx = 0; bx < (vertsX - 1) / 2; ++bx) addBlock(list, bx, by);
}

void Terrain::addCoarseBlock(std::vector<std::uint32_t>& list, int bx, int by) const {
    const auto tl = static_cast<std::uint32_t>(vertexIndex(2 * bx, 2 * by)), tr = tl + 2,
               bl = tl + 2 * static_cast<std::uint32_t>(vertsX), br = bl + 2;
    // Diagonals alternate like a chessboard, so that they do not all run one way.
    if ((bx + by) % 2)
        list.insert(list.end(), {tl, bl, tr, tr, bl, br});
    else
        list.insert(list.end(), {tl, bl, br, tl, br, tr});
}

void Terrain::addBlock(std::vector<std::uint32_t>& list, int bx, int by) const {
    const int blocksX = (vertsX - 1) / 2, blocksY = (vertsY - 1) / 2;
    // Outside the grid nothing is fine, so the outer edge of the map is never split for a
    // neighbour.
    const auto fine = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < blocksX && y < blocksY &&
               blockFine[static_cast<std::size_t>(y) * static_cast<std::size_t>(blocksX) +
                         static_cast<std::size_t>(x)];
    };
    const auto add = [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        list.insert(list.end(), {a, b, c});
    };
    const auto stride = static_cast<std::uint32_t>(vertsX),
               tl = static_cast<std::uint32_t>(vertexIndex(2 * bx, 2 * by));
    if (fine(bx, by)) {
        for (std::uint32_t row = 0; row < 2; ++row)
            for (std::uint32_t column = 0; column < 2; ++column) {
                const std::uint32_t a = tl + row * stride + column, b = a + 1, c = a + stride, d = c + 1;
                if (row == column) { // each diagonal runs through the block's middle
                    add(a, c, d);
                    add(a, d, b);
                } else {
                    add(a, c, b);
                    add(b, c, d);
                }
            }
        return;
    }
    // A fan that meets the finer edges of its neighbours leaves no cracks.
    const std::uint32_t tr = tl + 2, bl = tl + 2 * stride, br = bl + 2, centre = tl + stride + 1;
    // One fine neighbour makes five triangles around the centre: two on the split side and one on
    // each other. Without any, two are enough.
    const bool up = fine(bx, by - 1), down = fine(bx, by + 1), left = fine(bx - 1, by),
               right = fine(bx + 1, by);
    if (!up && !down && !left && !right) return addCoarseBlock(list, bx, by);
    const auto edge = [&](bool split, std::uint32_t from, std::uint32_t middle, std::uint32_t to) {
        if (split) {
            add(centre, from, middle);
            add(centre, middle, to);
        } else {
            add(centre, from, to);
        }
    };
    edge(up, tl, tl + 1, tr);
    edge(right, tr, tr + stride, br);
    edge(down, br, bl + 1, bl);
    edge(left, bl, tl + stride, tl);
}

} // namespace vyr::render3d
