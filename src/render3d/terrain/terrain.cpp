/*
 * Turns a map's cells into a lattice of ground heights and answers questions about it. build gives
 * each cell a class and an elevation, blurs the ridges, lays out the lattice and blends the four
 * nearest cells into each vertex. Its steps depend on their order, since each reads arrays that an
 * earlier one has filled. computeHeights writes baseHeights and ends with applyFoundations, while
 * height, maxHeight, markFade and raycast read only heights and are of use once build has run.
 */
#include "render3d/terrain/terrain.h"

#include "game/world/world.h"
#include "render3d/terrain/parallel.h"
#include "render3d/terrain/terrain_guide.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace {

// Marks a cell that no search has reached. Cells that keep it count as far inside: raiseRock gives
// them full height and raiseCliffs the greatest extra height.
constexpr int kFar = 1048576; // more steps than any map has
constexpr std::array<std::array<int, 2>, 4> kNeighbours{{{1, 0}, {-1, 0}, {0, 1}, {0, -1}}};

// The Sand flag wins over all others, so sand with a building on it stays sand. A cell with
// neither Sand nor one of the open rock flags is a cliff.
Terrain::CellClass classOf(const game::Cell& cell) {
    constexpr std::uint32_t kOpenRock = game::cell::Buildable | game::cell::InfantryPasses |
                                        game::cell::VehiclesPass | game::cell::Concrete | game::cell::Wall |
                                        game::cell::Building;
    return cell.flags & game::cell::Sand ? Terrain::Sand
           : cell.flags & kOpenRock      ? Terrain::Rock
                                         : Terrain::Cliff;
}

int newGeneration() {
    static int count = 0;
    return ++count;
}

} // namespace

// Both corners belong to the box, so a single point gives x0 == x1. An empty box is replaced, as
// its bounds are no point to compare with.
void Terrain::VertexBox::add(int x, int y) {
    if (empty()) {
        *this = {x, y, x, y};
    } else {
        x0 = std::min(x0, x);
        y0 = std::min(y0, y);
        x1 = std::max(x1, x);
        y1 = std::max(y1, y);
    }
}

// An empty box is skipped, or its bounds would be taken for points and widen this one.
void Terrain::VertexBox::add(const VertexBox& other) {
    if (other.empty()) return;
    add(other.x0, other.y0);
    add(other.x1, other.y1);
}

Terrain::Terrain() = default;

// A box wholly outside comes back with its start past its end, and loops over it run zero times:
// columns 10 to 12 on a lattice 9 wide become 10 to 8.
Terrain::VertexBox Terrain::within(VertexBox box) const {
    return {std::max(box.x0, 0), std::max(box.y0, 0), std::min(box.x1, vertsX - 1),
            std::min(box.y1, vertsY - 1)};
}

// One span is enough because the vertices of a row lie side by side. The 1 is added because
// undrawn.x1 is itself part of the box.
std::span<const TerrainVertex> Terrain::undrawnPart(int row) const {
    return std::span(vertices).subspan(vertexIndex(undrawn.x0, row),
                                       static_cast<std::size_t>(undrawn.x1 + 1 - undrawn.x0));
}

// An FNV-1a hash taken over whole 32-bit values. Of the flags only Sand and the bits from
// TerrainShift up count, so the others can change without a new key.
std::uint64_t groundKey(const game::World& world) {
    std::uint64_t key = 0xcbf29ce484222325u;
    const auto add = [&](std::uint32_t value) { key = (key ^ value) * 0x100000001b3u; };
    add(static_cast<std::uint32_t>(world.width));
    for (const game::Cell& cell : world.cells) {
        add(cell.tile);
        add(cell.flags & (game::cell::Sand | ~0u << game::cell::TerrainShift));
    }
    return key;
}

// --- Building it -------------------------------------------------------------------------------------------

void Terrain::build(const game::World& world, const std::vector<float>& tileMeans, bool designedGround,
                    const TerrainGuide* heightGuide) {
    designed = designedGround;
    // The guide is borrowed: guide_ is set back to null at the end of build, so designedHeight
    // sees it only during the build, while guideActive stays.
    guideActive = designed && heightGuide && heightGuide->active;
    guide_ = guideActive ? heightGuide : nullptr;
    // A cell is 32 world pixels wide, so 2, 4 or 8 steps put the vertices 16, 8 or 4 pixels apart.
    vertsPerCell = !designed ? 2 : guideActive && reimagined ? 8 : 4;
    spacing = 32 / static_cast<float>(vertsPerCell);
    mapWidth = world.width;
    mapHeight = world.height;
    generation = newGeneration();

    classifyCells(world);
    if (!tileMeans.empty()) findSandByColour(world, tileMeans);
    raiseRock();
    // Must follow raiseRock, because cliffs take their heights from the rock and sand beside them.
    raiseCliffs();
    for (int pass = 0; pass < 2; ++pass) { // ridges have soft ends
        // Each pass reads a copy, or cells already blurred would leak into the next ones. A lone
        // ridge cell of weight 1 becomes 1/9 over 3 by 3 cells, then spreads over 5 by 5 with 1/9
        // left in its middle.
        const std::vector<float> before = ridgeWeight_;
        for (int cy = 0; cy < mapHeight; ++cy)
            for (int cx = 0; cx < mapWidth; ++cx) {
                float sum = 0;
                for (int dy = -1; dy <= 1; ++dy)
                    for (int dx = -1; dx <= 1; ++dx)
                        sum += before[cellIndex(std::clamp(cx + dx, 0, mapWidth - 1),
                                                std::clamp(cy + dy, 0, mapHeight - 1))];
                ridgeWeight_[cellIndex(cx, cy)] = sum / 9;
            }
    }
    layOutMesh();

    undrawn = {};
    wantsFiner_ = false;
    refined_ = 0;
    finer_.clear();
    pending_.clear();
    spiceChanged_.clear();
    foundations.clear();
    sticky_.clear();
    easeOffset_.clear();
    easeVelocity_.clear();
    easing = false;
    easeBox_ = {};
    const std::size_t cells = cellClass.size();
    cellFoundation_.assign(cells, -1);
    cellNearPad_.assign(cells, 0);
    computeHeights(wholeGrid());
    // The lists were emptied above, so applyFoundations has run once without foundations. It runs
    // again only when setFoundations returns true, and before the normals are computed.
    if (std::vector<CellBox> changed; setFoundations(world, changed)) applyFoundations(wholeGrid(), nullptr);
    computeNormalsAndSun(wholeGrid());
    if (vertsPerCell == 8) buildAdaptiveIndices();
    guide_ = nullptr;
}

void Terrain::classifyCells(const game::World& world) {
    const std::size_t cells = world.cells.size();
    cellClass.assign(cells, Sand);
    spiceLevel.assign(cells, 0);
    elevation.assign(cells, 0);
    ridgeWeight_.assign(cells, 0);
    roughWeight_.assign(cells, 0);
    for (std::size_t i = 0; i < cells; ++i) {
        const std::uint32_t flags = world.cells[i].flags;
        cellClass[i] = classOf(world.cells[i]);
        spiceLevel[i] = static_cast<std::uint8_t>((flags & game::cell::Spice) >> game::cell::SpiceShift);
        // The bits from TerrainShift up form one number, so a cell can't be both ridge and rough.
        const std::uint32_t kind = flags >> game::cell::TerrainShift;
        ridgeWeight_[i] = kind == 2;
        roughWeight_[i] = kind == 3 || kind == 5;
    }
    // Copied before findSandByColour can turn cliffs into sand, so that fits compares what the
    // flags alone say.
    land_ = cellClass;
}

// Also false when the number of cells differs. Flag changes that leave a cell's class as it was do
// not matter.
bool Terrain::fits(const game::World& world) const {
    return std::ranges::equal(land_, world.cells, {}, {}, classOf);
}

// Cells that nobody can enter are cliffs, unless they look much more like sand than like rock.
void Terrain::findSandByColour(const game::World& world, const std::vector<float>& tileMeans) {
    // Three floats for each tile; null for a tile beyond the end of the list, whose cells then
    // keep their class.
    const auto meanOf = [&](std::size_t i) -> const float* {
        const std::size_t tile = world.cells[i].tile & 0xfffu;
        return 3 * tile + 2 < tileMeans.size() ? &tileMeans[3 * tile] : nullptr;
    };
    std::array<std::array<double, 3>, 2> sums{};
    std::array<double, 2> counts{};
    for (std::size_t i = 0; i < cellClass.size(); ++i) {
        const float* mean = meanOf(i);
        // The class is the index into two sums, so a cliff must not get past this line. Spice is
        // left out, as its colour would shift the mean.
        if (cellClass[i] == Cliff || spiceLevel[i] != 0 || !mean) continue;
        for (std::size_t c = 0; c < 3; ++c) sums[cellClass[i]][c] += static_cast<double>(mean[c]);
        ++counts[cellClass[i]];
    }
    // Without both kinds there is nothing to compare, and the means would divide by zero.
    if (counts[Sand] == 0 || counts[Rock] == 0) return;
    const auto distance = [&](const float* mean, std::size_t kind) {
        double sum = 0;
        for (std::size_t c = 0; c < 3; ++c) {
            const double difference = static_cast<double>(mean[c]) - sums[kind][c] / counts[kind];
            sum += difference * difference;
        }
        return sum;
    };
    for (std::size_t i = 0; i < cellClass.size(); ++i) {
        const float* mean = meanOf(i);
        // The distances are squared, so sand must be about 1.6 times nearer than rock. With 10 to
        // sand and 26 to rock the cell turns to sand (25 < 26); with 24 it stays a cliff. The
        // means were summed before, so changes here do not move them.
        if (cellClass[i] == Cliff && mean && 2.5 * distance(mean, Sand) < distance(mean, Rock))
            cellClass[i] = Sand;
    }
}

// Rock rises from its edge with the sand over four cells.
void Terrain::raiseRock() {
    // Steps from the nearest sand, through rock only. Rock that borders on sand has 1, and the
    // search spreads from all such cells at once.
    std::vector<int> steps(cellClass.size(), kFar);
    std::vector<std::array<int, 2>> queue;
    for (int cy = 0; cy < mapHeight; ++cy)
        for (int cx = 0; cx < mapWidth; ++cx) {
            if (cellClass[cellIndex(cx, cy)] != Rock) continue;
            const bool atSand = std::ranges::any_of(kNeighbours, [&](const auto& step) {
                const int x = cx + step[0], y = cy + step[1];
                return onMap(x, y) && cellClass[cellIndex(x, y)] == Sand;
            });
            if (!atSand) continue;
            steps[cellIndex(cx, cy)] = 1;
            queue.push_back({cx, cy});
        }
    for (std::size_t next = 0; next < queue.size(); ++next) {
        const auto [cx, cy] = queue[next];
        const int here = steps[cellIndex(cx, cy)];
        for (const auto& step : kNeighbours) {
            const int x = cx + step[0], y = cy + step[1];
            if (!onMap(x, y) || cellClass[cellIndex(x, y)] != Rock) continue;
            int& there = steps[cellIndex(x, y)];
            // The queue runs in order of distance, so the first number a cell gets is its smallest
            // and it is queued at most once.
            if (here + 1 >= there) continue;
            there = here + 1;
            // Cells five steps in get their number but lead no further: from step 4 on the height
            // is full, so greater distances make no difference.
            if (here < 4) queue.push_back({x, y});
        }
    }
    for (std::size_t i = 0; i < cellClass.size(); ++i)
        if (cellClass[i] == Rock)
            elevation[i] = 0.2f + 0.8f * smoothstep(clamp01((static_cast<float>(steps[i]) - 0.5f) / 3));
}

// Cliffs lead over from the ground on one side to that on the other, and are higher in their middle.
void Terrain::raiseCliffs() {
    std::vector<std::array<int, 2>> cliffs;
    for (int cy = 0; cy < mapHeight; ++cy)
        for (int cx = 0; cx < mapWidth; ++cx)
            if (cellClass[cellIndex(cx, cy)] == Cliff) cliffs.push_back({cx, cy});
    for (const auto& [cx, cy] : cliffs) elevation[cellIndex(cx, cy)] = 0.5f;
    // Repeated averaging in place, with sand and rock held fixed, tends to an even slope. A long
    // cliff two cells wide between sand at 0 and rock at 1 settles near 1/3 and 2/3. At the map's
    // edge a cell stands in for its absent neighbour.
    for (int pass = 0; pass < 80; ++pass)
        for (const auto& [cx, cy] : cliffs)
            elevation[cellIndex(cx, cy)] = (elevation[cellIndex(std::min(cx + 1, mapWidth - 1), cy)] +
                                            elevation[cellIndex(std::max(cx - 1, 0), cy)] +
                                            elevation[cellIndex(cx, std::min(cy + 1, mapHeight - 1))] +
                                            elevation[cellIndex(cx, std::max(cy - 1, 0))]) /
                                           4;

    // Steps to the nearest cell that is no cliff. On a map of cliffs alone the queue stays empty
    // and all keep kFar, which the limit of 3 below takes care of.
    std::vector<int> steps(cellClass.size(), kFar);
    std::vector<std::array<int, 2>> queue;
    for (int cy = 0; cy < mapHeight; ++cy)
        for (int cx = 0; cx < mapWidth; ++cx)
            if (cellClass[cellIndex(cx, cy)] != Cliff) {
                steps[cellIndex(cx, cy)] = 0;
                queue.push_back({cx, cy});
            }
    for (std::size_t next = 0; next < queue.size(); ++next) {
        const auto [cx, cy] = queue[next];
        for (const auto& step : kNeighbours) {
            const int x = cx + step[0], y = cy + step[1];
            if (!onMap(x, y) || steps[cellIndex(cx, cy)] + 1 >= steps[cellIndex(x, y)]) continue;
            steps[cellIndex(x, y)] = steps[cellIndex(cx, cy)] + 1;
            queue.push_back({x, y});
        }
    }
    for (const auto& [cx, cy] : cliffs) {
        float& at = elevation[cellIndex(cx, cy)];
        // On designed ground a cliff between two stretches of sand would otherwise sink towards 0.
        if (designed) at = std::max(at, 0.95f);
        // The outermost cliff cells get nothing extra; the second row gets 0.35, the third 0.7 and
        // all further in 1.05.
        const int inside = std::min(steps[cellIndex(cx, cy)] - 1, 3);
        if (inside > 0) at += 0.35f * static_cast<float>(inside);
    }
}

void Terrain::layOutMesh() {
    // One more than the steps, to close the far edge: 10 cells of 4 steps need 41 vertices.
    vertsX = mapWidth * vertsPerCell + 1;
    vertsY = mapHeight * vertsPerCell + 1;
    const std::size_t count = static_cast<std::size_t>(vertsX) * static_cast<std::size_t>(vertsY);
    heights.assign(count, 0);
    topHeight = 0;
    baseHeights.assign(count, 0);
    // Left empty unless the ground is reimagined from a guide; computeHeights takes that emptiness
    // as the sign to add no spice relief.
    preSpiceHeights_.assign(designed && guideActive && reimagined ? count : 0, 0);
    vertices.assign(count, {});
    for (int y = 0; y < vertsY; ++y)
        for (int x = 0; x < vertsX; ++x) {
            Vec3& pos = vertices[vertexIndex(x, y)].pos;
            pos.x = static_cast<float>(x) * spacing;
            pos.z = static_cast<float>(y) * spacing;
        }
    adaptiveIndexCount = 0;
    blockFine.clear();
    indices.clear();
    indices.reserve(6 * count);
    ++indexVersion;
    for (int y = 0; y + 1 < vertsY; ++y)
        for (int x = 0; x + 1 < vertsX; ++x) {
            const auto tl = static_cast<std::uint32_t>(vertexIndex(x, y)), tr = tl + 1,
                       bl = tl + static_cast<std::uint32_t>(vertsX), br = bl + 1;
            // The diagonal changes from square to square like a chessboard, so slopes show no
            // common grain. All triangles keep the same winding.
            if ((x + y) % 2 == 0) {
                indices.insert(indices.end(), {tl, bl, br, tl, br, tr});
            } else {
                indices.insert(indices.end(), {tl, bl, tr, tr, bl, br});
            }
        }
}

// --- Heights -----------------------------------------------------------------------------------------------

Terrain::Corners Terrain::cellsAround(float x, float y) const {
    // Values belong to cell centres, hence the half. At x = 40, y = 16 the weights are 0.25 for
    // cell 0 and 0.75 for cell 1, with none for the row below.
    const float fx = x / 32 - 0.5f, fy = y / 32 - 0.5f;
    const float i = std::floor(fx), j = std::floor(fy), tx = fx - i, ty = fy - j;
    // Within half a cell of the map's edge both columns become the same cell, so the weights still
    // add up to 1.
    const auto column = [&](int step) { return std::clamp(static_cast<int>(i) + step, 0, mapWidth - 1); };
    const auto row = [&](int step) { return std::clamp(static_cast<int>(j) + step, 0, mapHeight - 1); };
    return {{cellIndex(column(0), row(0)), cellIndex(column(1), row(0)), cellIndex(column(0), row(1)),
             cellIndex(column(1), row(1))},
            {(1 - ty) * (1 - tx), (1 - ty) * tx, ty * (1 - tx), ty * tx}};
}

void Terrain::computeHeights(VertexBox box) {
    eachRow(box.y0, box.y1, [&](int r) {
        for (int c = box.x0; c <= box.x1; ++c) {
            const float x = static_cast<float>(c) * spacing, y = static_cast<float>(r) * spacing;
            const Corners at = cellsAround(x, y);
            float h = designed ? designedHeight(at, x, y) : plainHeight(at, x, y);
            const std::size_t v = vertexIndex(c, r);
            if (!preSpiceHeights_.empty()) {
                preSpiceHeights_[v] = h;
                h += spiceRelief(x, y);
            }
            baseHeights[v] = h;
        }
    });
    // Comes last because it needs baseHeights of the box; the loop above does not touch heights.
    applyFoundations(box, nullptr);
}

float Terrain::plainHeight(const Corners& at, float x, float y) const {
    float rise = 0, ridges = 0, spice = 0;
    for (std::size_t i = 0; i < 4; ++i) {
        rise += at.weight[i] * elevation[at.cell[i]];
        ridges += at.weight[i] * ridgeWeight_[at.cell[i]];
        spice += at.weight[i] * static_cast<float>(spiceLevel[at.cell[i]]);
    }
    // Ridges repeat every 170 pixels along (0.8, 0.6), and the sine bends them by up to 35 pixels.
    const float wave =
        1.3f * std::sin(0.0241661f * (0.85f * y - 0.5f * x)) + 0.03695992f * (0.8f * x + 0.6f * y);
    return 22 * rise + 7 * ridges * (0.5f + 0.5f * std::sin(wave)) + 0.6f * spice;
}

float Terrain::designedHeight(const Corners& at, float x, float y) const {
    float rise = 0, dunes = 0, rock = 0, cliff = 0, rough = 0;
    for (std::size_t i = 0; i < 4; ++i) {
        const std::size_t cell = at.cell[i];
        rise += at.weight[i] * elevation[cell];
        dunes += at.weight[i] * ridgeWeight_[cell];
        if (cellClass[cell] == Rock) {
            rock += at.weight[i];
            rough += at.weight[i] * roughWeight_[cell];
        }
        if (cellClass[cell] == Cliff) cliff += at.weight[i];
    }
    // What rock and cliff leave over; the limit catches rounding just below 0.
    const float sand = std::max(0.0f, 1 - rock - cliff);
    // Dunes rise slowly and fall steeply.
    const float p = (0.8f * x + 0.6f * y) / 145 + 2.2f * (fbm(x, y, 300, 2) - 0.5f), f = p - std::floor(p);
    // f runs from 0 to 1 across a dune. Of its 145 pixels, before the noise bends it, about 104
    // rise and 41 fall.
    const float ridge =
        f < 0.72f ? smoothstep(clamp01(f / 0.72f)) : 1 - smoothstep(clamp01((f - 0.72f) / 0.28f));
    const float ground = 9 * dunes * (0.35f + 0.65f * ridge) * (0.7f + 0.6f * fbm(x, y, 180, 2)) +
                         3 * (1 - dunes) * sand * (fbm(x, y, 230, 3) - 0.5f);
    // With a guide the cells' elevation plays no part: the guide gives the large shapes, and only
    // dunes and sand waves are added.
    if (guide_) return ground + (reimagined ? reimaginedRelief(x, y) : 30 * guide_->heightAt(x, y));
    // The rock's own relief starts where rise passes 0.8, so the ramps up from the sand stay
    // smooth.
    return 22 * rise + ground +
           3.5f * smoothstep(clamp01((rise - 0.8f) / 0.2f)) * rock * (fbm(x + 500, y, 110, 3) - 0.5f) +
           9 * cliff * (fbm(x, y + 700, 36, 3) - 0.5f) + 8 * rough * (fbm(x - 300, y, 26, 3) - 0.3f);
}

// --- Questions ---------------------------------------------------------------------------------------------

float Terrain::height(float x, float y) const {
    if (vertsX < 2 || vertsY < 2) return 0;
    const float gx = x / spacing, gy = y / spacing;
    // Written as a negation so that NaN also ends here and never becomes an index.
    if (!(gx >= 0 && gy >= 0 && gx <= static_cast<float>(vertsX - 1) && gy <= static_cast<float>(vertsY - 1)))
        return 0;
    // On the last vertex the square before it is used with a fraction of 1, so that the reads to
    // the right and below stay inside.
    const int ix = std::min(static_cast<int>(gx), vertsX - 2),
              iy = std::min(static_cast<int>(gy), vertsY - 2);
    const float tx = gx - static_cast<float>(ix), ty = gy - static_cast<float>(iy);
    const float* top = &heights[vertexIndex(ix, iy)];
    const float* bottom = top + vertsX;
    // Blends all four corners, so within a square it can differ a little from the two flat
    // triangles of the mesh.
    return (1 - ty) * ((1 - tx) * top[0] + tx * top[1]) + ty * ((1 - tx) * bottom[0] + tx * bottom[1]);
}

float Terrain::maxHeight(int cx0, int cy0, int cx1, int cy1) const {
    // The last cell counts too, with its far edge: cells 2 to 3 at 4 steps cover vertices 8 to 16.
    // The result is never below 0.
    const VertexBox box =
        within({cx0 * vertsPerCell, cy0 * vertsPerCell, (cx1 + 1) * vertsPerCell, (cy1 + 1) * vertsPerCell});
    float highest = 0;
    for (int y = box.y0; y <= box.y1; ++y)
        for (int x = box.x0; x <= box.x1; ++x) highest = std::max(highest, heights[vertexIndex(x, y)]);
    return highest;
}

float Terrain::markFade(float x, float y, float h) const {
    const float e = std::max(spacing, 2.0f);
    const float gx = (height(x + e, y) - height(x - e, y)) / (2 * e),
                gy = (height(x, y + e) - height(x, y - e)) / (2 * e);
    // The upward part of the ground's unit normal: 1 on level ground, less on slopes.
    const float up = 1 / std::sqrt(gx * gx + gy * gy + 1);
    // A mark may lie 4 under the ground without fading and is gone at 8. It also fades with the
    // slope, from full at up = 0.85 to nothing at 0.55.
    const float buried = clamp01((height(x, y) - h - 4) * 0.25f), flat = clamp01((up - 0.55f) / 0.3f);
    return (1 - smoothstep(buried)) * smoothstep(flat);
}

bool Terrain::raycast(Vec3 origin, Vec3 dir, Vec3& hit) const {
    if (!(dir.y < -0.00001f)) return false;
    // Nothing rises above topHeight, so the search starts there and ends at height -1. From height
    // 99 with dir.y = -0.5 and topHeight 49 it runs from 100 to 200, in steps of 3.
    const float start = origin.y > topHeight ? (origin.y - topHeight) / -dir.y : 0,
                end = (1 + origin.y) / -dir.y;
    const auto above = [&](float t) {
        return origin.y + t * dir.y > height(origin.x + t * dir.x, origin.z + t * dir.z);
    };
    float before = start;
    // Counted in steps: at great distances a float no longer grows by 3.
    const int steps = end >= start ? static_cast<int>(std::min((end - start) / 3, 1e6f)) : -1;
    for (int step = 0; step <= steps; ++step) {
        const float t = start + 3 * static_cast<float>(step);
        if (above(t)) {
            before = t;
            continue;
        }
        // The ray is above ground at low and not at high. Twelve halvings shrink the 3 to under
        // 0.001. If the very first point is already in the ground, both are equal and that point
        // is the hit.
        float low = before, high = t;
        for (int i = 0; i < 12; ++i) {
            const float middle = (low + high) / 2;
            (above(middle) ? low : high) = middle;
        }
        hit = origin + dir * high;
        return true;
    }
    // No step met the ground: the hit is where the ray's line crosses height -1, and the answer is
    // still true.
    hit = origin + dir * end;
    return true;
}

} // namespace vyr::render3d
