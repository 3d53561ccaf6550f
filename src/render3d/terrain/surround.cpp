/*
 * Makes the land around a map, which carries its heights and rock on, drifts into dunes and rock
 * of its own and ends in a flat plain. build() lays a lattice around the map, stores what farAt()
 * invents for each point, and then has refresh() blend this with the terrain, normals() light it
 * and buildIndices() join it all. After a change of the terrain refresh() redoes only the points
 * that depend on it; the invented land and its sunlight stay as built. height(), rockAt() and
 * raycast() answer from the stored points, so build() has to come first.
 */
#include "render3d/terrain/surround.h"

#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

constexpr float kHorizon = 60000; // world pixels from the band to the end of the plain

// Spreads the middle of the noise over -1 to 1: 0.5 becomes 0, 0.6 becomes 0.34, and from about
// 0.8 or 0.2 on the ends are reached.
float signedNoise(float value) {
    return std::clamp(3.4f * (value - 0.5f), -1.0f, 1.0f);
}

// Heights of rock as a byte holds them: low ones finer than high ones.
float decodeHeight(float code) {
    // Code 1 stands for 30 * 2.4 = 72, which is where encodeHeight() stops.
    return 30 * code * (1.6f + 0.8f * share(code, 0.1333f, 0.8667f));
}
float encodeHeight(float height) {
    if (height <= 0) return 0;
    if (height >= 72) return 1;
    float low = 0, high = 1;
    // Searches for the code by halving, as decodeHeight() grows steadily. After 14 rounds the gap
    // is 1 / 16384, far finer than a byte needs.
    for (int i = 0; i < 14; ++i) {
        const float middle = (low + high) / 2;
        (decodeHeight(middle) < height ? low : high) = middle;
    }
    return (low + high) / 2;
}
std::uint32_t byteOf(float value) {
    return static_cast<std::uint32_t>(std::lround(255 * clamp01(value)));
}

// Two passes with the weights 1, 2, 1 in both directions, which add up to 16. Each writes to a
// list of its own, so that no blurred value is read in the same pass. Beyond the edge the
// outermost value is repeated.
void blur(std::vector<float>& values, int width, int height) {
    const auto at = [&](int x, int y) {
        return values[static_cast<std::size_t>(std::clamp(y, 0, height - 1) * width +
                                               std::clamp(x, 0, width - 1))];
    };
    for (int pass = 0; pass < 2; ++pass) {
        std::vector<float> result(values.size());
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const auto row = [&](int r) { return at(x - 1, r) + 2 * at(x, r) + at(x + 1, r); };
                result[static_cast<std::size_t>(y * width + x)] = (row(y - 1) + 2 * row(y) + row(y + 1)) / 16;
            }
        values = std::move(result);
    }
}

} // namespace

// --- The lattice -------------------------------------------------------------------------------------------

void Surround::clear() {
    vertices.clear();
    indices.clear();
    farTexel.clear();
    farHeight_.clear();
    seedRock_.clear();
    seedHeight_.clear();
    mapWidth_ = mapHeight_ = cols = rows = 0;
    edgeCount = skirtEnd = indexCount = storedCount_ = 0;
    topHeight = 0;
}

// Numbers the stored points row by row and leaves a hole where the map lies. Only its edge is
// stored, not what is inside, so inner points give -1, as do points beyond the lattice. Callers
// must test for it before they use the number.
int Surround::vid(int a, int b) const {
    if (a < 0 || b < 0 || a >= cols || b >= rows) return -1;
    if (b <= kRing) return b * cols + a;
    // Rows down to the map's upper edge are complete. Each of the innerH_ - 1 rows between the
    // edges has only kRing + 1 points on either side.
    const int above = (kRing + 1) * cols, wide = 2 * (kRing + 1);
    if (b >= kRing + innerH_) return above + wide * (innerH_ - 1) + (b - kRing - innerH_) * cols + a;
    const int row = above + wide * (b - kRing - 1);
    if (a <= kRing) return row + a;
    // The first point on the right follows straight after the kRing + 1 on the left: a = kRing +
    // innerW_ gives row + kRing + 1.
    return a >= kRing + innerW_ ? row + a - innerW_ + 1 : -1;
}

std::array<float, 2> Surround::mirrored(float x, float y) const {
    // Reflects a place beyond the map back into it: with size 1000, -30 becomes 30 and 1030
    // becomes 970. Places farther out than the map is wide stop at the opposite edge.
    const auto fold = [](float at, float size) {
        return at < 0 ? std::min(size, -at) : at > size ? std::max(0.0f, 2 * size - at) : at;
    };
    return {fold(x, worldW_), fold(y, worldH_)};
}

// One step of the lattice is two vertices of the terrain. Only for points on the map, its edge
// included.
const TerrainVertex& Surround::mapVertex(const Terrain& terrain, int a, int b) const {
    return terrain
        .vertices[static_cast<std::size_t>(2 * (b - kRing)) * static_cast<std::size_t>(terrain.vertsX) +
                  static_cast<std::size_t>(2 * (a - kRing))];
}

// --- Building it -------------------------------------------------------------------------------------------

void Surround::build(const Terrain& terrain) {
    clear();
    // The lattice counts on every second vertex of a terrain with 8 to a cell. Any other terrain
    // gets no surroundings, and clear() has already dropped the former ones.
    if (terrain.vertsPerCell != 8 || terrain.mapWidth < 8 || terrain.mapHeight < 8) return;
    mapWidth_ = terrain.mapWidth;
    mapHeight_ = terrain.mapHeight;
    worldW_ = 32 * static_cast<float>(mapWidth_);
    worldH_ = 32 * static_cast<float>(mapHeight_);
    innerW_ = 4 * mapWidth_;
    innerH_ = 4 * mapHeight_;
    cols = innerW_ + 2 * kRing + 1;
    rows = innerH_ + 2 * kRing + 1;
    sun_ = terrain.sun;
    readMap(terrain);

    // vid() counts upwards without gaps, so the last corner's number plus one is the number of
    // stored points.
    storedCount_ = static_cast<std::uint32_t>(vid(cols - 1, rows - 1) + 1);
    // Three parts in a fixed order: the lattice, the terrain's vertices halfway between lattice
    // points along the map's edge, and the eight corners of the plain.
    vertices.resize(storedCount_ + 2 * static_cast<std::size_t>(innerW_ + innerH_) + 8);
    farHeight_.assign(storedCount_, 0);
    // Unlike the vertices, this has an entry for every point, the hole included, so that it can be
    // read as a plain cols x rows picture.
    farTexel.assign(static_cast<std::size_t>(cols) * static_cast<std::size_t>(rows), 0);
    for (int b = 0; b < rows; ++b)
        for (int a = 0; a < cols; ++a) {
            const int id = vid(a, b);
            if (id < 0) continue;
            const auto point = static_cast<std::size_t>(id);
            const float x = place(a), y = place(b);
            vertices[point].pos = {x, 0, y};
            // Points of the map keep 0 in both lists; blended() takes their height from the
            // terrain.
            if (onMap(x, y)) continue;
            // The outermost ring gets a default sample instead of noise, so that the land has the
            // same end all round.
            const bool outermost = a == 0 || b == 0 || a == cols - 1 || b == rows - 1;
            const FarSample sample = outermost ? FarSample{} : farAt(x, y);
            farHeight_[point] = sample.height;
            // From the lowest byte up: rock, the coded rock height, the weight of the far land and
            // the raised share. blended() and rockAt() unpack the third byte, and rockAt() the
            // first too.
            farTexel[texel(a, b)] = byteOf(sample.rock) | byteOf(encodeHeight(sample.rockHeight)) << 8 |
                                    byteOf(sample.farWeight) << 16 | byteOf(sample.raised) << 24;
        }

    TerrainVertex* plain = &vertices[vertices.size() - 8];
    // Four corners near the land, then four at the horizon, both in the same turn. buildIndices()
    // relies on corner k + 4 lying outwards from corner k.
    for (const float away : {kMargin - 16.0f, kMargin + kHorizon})
        for (const auto& [right, down] :
             {std::array{false, false}, {true, false}, {true, true}, {false, true}})
            (plain++)->pos = {right ? worldW_ + away : -away, -0.5f, down ? worldH_ + away : -away};
    const Terrain::VertexBox all{0, 0, terrain.vertsX - 1, terrain.vertsY - 1};
    // Sunlight comes after all heights are set, because sunAt() marches over the finished lattice.
    refresh(terrain, all);
    normals(terrain, all, true);
    buildIndices(terrain);
}

// Where the map has rock, how high, and a number of its own for the noise.
void Surround::readMap(const Terrain& terrain) {
    const std::size_t cells = terrain.cellClass.size();
    seedRock_.assign(cells, 0);
    seedHeight_.assign(cells, 0);
    // Size, classes and elevations of the map feed the hash, so the same map is given the same
    // noise each time it is built.
    std::uint32_t hash = static_cast<std::uint32_t>(mapWidth_ * 131 + mapHeight_) ^ 0x811C9DC5u;
    for (int cy = 0; cy < mapHeight_; ++cy)
        for (int cx = 0; cx < mapWidth_; ++cx) {
            const auto i = static_cast<std::size_t>(cy * mapWidth_ + cx);
            // Every class but sand counts as rock; its height is taken at the middle of the cell.
            if (terrain.cellClass[i] != Terrain::Sand) {
                seedRock_[i] = 1;
                seedHeight_[i] =
                    terrain.height(32 * static_cast<float>(cx) + 16, 32 * static_cast<float>(cy) + 16);
            }
            const long level = std::lround(16 * terrain.elevation[i]);
            hash = (hash ^ static_cast<std::uint32_t>(terrain.cellClass[i] + 4 * level)) * 16777619u;
        }
    // Two separate groups of ten bits shift the noise in x and y, so that maps do not share one
    // landscape.
    noise_ = {static_cast<float>(37 * (hash & 1023)), static_cast<float>(41 * (hash >> 10 & 1023))};
    // Both lists must be blurred alike, since farAt() divides one by the other.
    blur(seedRock_, mapWidth_, mapHeight_);
    blur(seedHeight_, mapWidth_, mapHeight_);
}

void Surround::seedSample(float x, float y, float& rock, float& height) const {
    // Values belong to the middles of cells: x = 48 gives 1, exactly cell 1. Beyond the outermost
    // middles the value stays the same.
    const float cx = std::clamp(x / 32 - 0.5f, 0.0f, static_cast<float>(mapWidth_ - 1)),
                cy = std::clamp(y / 32 - 0.5f, 0.0f, static_cast<float>(mapHeight_ - 1));
    // Stops one cell short of the last, so that a right and a lower neighbour exist. At the far
    // edge the fraction is then 1.
    const int ix = std::min(static_cast<int>(cx), mapWidth_ - 2),
              iy = std::min(static_cast<int>(cy), mapHeight_ - 2);
    const float tx = cx - static_cast<float>(ix), ty = cy - static_cast<float>(iy);
    const auto corner = static_cast<std::size_t>(iy * mapWidth_ + ix),
               below = corner + static_cast<std::size_t>(mapWidth_);
    const auto mix = [&](const std::vector<float>& seed) {
        return (1 - ty) * ((1 - tx) * seed[corner] + tx * seed[corner + 1]) +
               ty * ((1 - tx) * seed[below] + tx * seed[below + 1]);
    };
    rock = mix(seedRock_);
    height = mix(seedHeight_);
}

// The land as it lies beyond the map: the map's rock runs out, other rock and dunes begin, and all ends in
// the plain.
Surround::FarSample Surround::farAt(float x, float y) const {
    const auto [ox, oy] = noise_;
    // How far the point lies outside the map along each axis, 0 beside it, and the straight
    // distance.
    const float dx = std::max({0.0f, x - worldW_, -x}), dy = std::max({0.0f, y - worldH_, -y}),
                d = std::hypot(dx, dy);
    FarSample result;
    // Close to the map the weight is 0 and blended() shows its mirror image. The noise makes the
    // change to the invented land uneven.
    result.farWeight = share(d - 30 * fbm(x + ox, y + oy, 150, 2), 34, 64);

    // The nearest part of the map, looked up with a wandering finger.
    const float wander = std::min(1.0f, d / 220), sway = 30 * std::min(1.0f, d / 90);
    // Looks at most 24 pixels into the map, so only the rock along its edge is carried outwards,
    // however far away the point is.
    const auto fold = [](float at, float size) {
        if (at < 0) return std::min({size, 24.0f, -at});
        return at > size ? std::max(0.0f, size - std::min(24.0f, at - size)) : at;
    };
    // Both displacements grow from 0 at the map's edge, so rock goes on there without a break and
    // strays only farther out.
    const float wx = fold(x + 115 * wander * signedNoise(fbm(x + 11 + ox, y - 7 + oy, 300, 2)) +
                              2 * sway * (valueNoise((x + ox) / 85, (y - oy) / 85) - 0.5f),
                          worldW_),
                wy = fold(y + 115 * wander * signedNoise(fbm(x - 31 + ox, y + 53 + oy, 300, 2)) +
                              2 * sway * (valueNoise((x - ox) / 85 + 9, (y + oy) / 85 + 4) - 0.5f),
                          worldH_);
    float mapRock = 0, mapRise = 0;
    seedSample(wx, wy, mapRock, mapRise);
    // The blur mixes sand into both numbers, and the quotient takes it out again: a height of 10
    // with a rock share of 0.5 means rock 20 high. The floor avoids a division by zero.
    const float mapHeight = mapRise / std::max(0.001f, mapRock);

    // Noise decides where all rock and dunes run out. With an `ending` of 0.5 this begins 410 - 55
    // = 355 pixels from the map along the farther axis.
    const float ending = fbm(x + 2 * ox, y - 2 * oy, 330, 2),
                keep = 1 - share(110 * ending + std::max(dx, dy), 410, 100);

    // Rock that comes out of the map.
    const float reach = fbm(x + 3 * ox, y + 3 * oy, 260, 3), thin = fbm(x + 4 * ox + 70, y - 4 * oy, 120, 3);
    // At the map's edge this is the map's own rock share. Outwards one noise thins it and another
    // cuts it off, between tongues that reach far and gaps.
    const float edge =
        ((1 - 0.3f * wander) * mapRock - std::min(1.0f, d / 110) * (0.06f + 0.34f * signedNoise(thin))) *
        (1 - share(d - 190 * signedNoise(reach), 210, 70));
    // The same value with a higher bar gives the inner part of the rock, which keeps its full
    // height while the rim is lowered to 0.62. Rock of 14 or less is not scaled.
    const float carried = share(edge, 0.4f, 0.2f), core = share(edge, 0.52f, 0.1f);
    const float carriedScale =
        mapHeight > 14 ? (1 + 0.22f * wander * signedNoise(fbm(x - ox + 300, y + oy - 200, 240, 2))) *
                             (0.62f + 0.38f * core)
                       : 1;

    // Rock of its own, less of it close to the map.
    const float bias = 0.24f * (1 - share(130 * (ending - 0.5f) + d, 100, 280));
    // Broad noise for great masses, finer noise for small outcrops. The bias taken from both is
    // largest near the map, so fewer pass the bars there.
    const float mass = fbm(x + 5 * ox + 900, y + 5 * oy - 400, 270, 3),
                crop = fbm(x + 7 * ox - 300, y + 7 * oy + 700, 115, 2);
    const float masses = share(mass - bias, 0.6f, 0.05f), crops = share(crop - bias, 0.68f, 0.035f);
    // A mass starts from 30 and an outcrop from 8; each is scaled by its share, so it rises from
    // the ground at its rim.
    const float massHeight = masses * (90 * std::max(0.0f, mass - bias - 0.625f) + 30 +
                                       55 * valueNoise((x + ox) / 640, (y + oy) / 640)),
                cropHeight = crops * (8 + 16 * valueNoise((x - ox) / 210, (y - oy) / 210));

    // The largest wins instead of the sum, so overlapping kinds of rock merge without a heap where
    // they meet.
    result.rock = keep * std::max({crops, masses, carried});
    result.rockHeight = keep * std::max({cropHeight, massHeight, mapHeight * carried * carriedScale});
    result.raised = share(result.rockHeight, 9, 10);

    // Dunes rise slowly and fall steeply.
    const float s = 0.55f * valueNoise((x - ox) / 140, (y + ox) / 140) +
                    2.3f * valueNoise((x + ox) / 430, (y + oy) / 430) + (0.908f * x - 0.419f * y) / 230;
    // `f` is the place within one dune: it climbs up to 0.68 and falls over the remaining 0.32.
    // Both 0.34 and 0.84 are halfway up.
    const float f = s - std::floor(s), ridge = smoothstep(clamp01(f < 0.68f ? f / 0.68f : (1 - f) / 0.32f));
    // Broad swells begin at the map's edge, the ridges only 40 pixels out.
    const float sand = std::max(
        0.0f, 12 * share(d, 0, 250) * (fbm(x + ox, y - oy, 700, 2) - 0.35f) +
                  20 * share(d, 40, 200) * share(fbm(x + ox + 50, y + oy + 90, 360, 2), 0.3f, 0.4f) * ridge);
    // Sand fills in where rock is missing; on full rock it adds nothing.
    result.height = result.rockHeight + (1 - result.rock) * keep * sand;
    return result;
}

// --- Fitting it to the map ---------------------------------------------------------------------------------

float Surround::blended(const Terrain& terrain, int a, int b) const {
    const float x = place(a), y = place(b);
    // On the map's edge the height is the terrain's own, which closes the seam.
    if (onMap(x, y)) return mapVertex(terrain, a, b).pos.y;
    float h = farHeight_[static_cast<std::size_t>(vid(a, b))];
    // A weight of 255 leaves the far land alone, 0 gives the mirrored terrain, and between them
    // the two are mixed.
    const float w = static_cast<float>(farTexel[texel(a, b)] >> 16 & 255) / 255;
    if (w < 1) {
        const auto [mx, my] = mirrored(x, y);
        h = w * h + (1 - w) * terrain.height(mx, my);
    }
    // No steeper than this from the map's edge, so that no wall stands around the map.
    const float ex = std::clamp(x, 0.0f, worldW_), ey = std::clamp(y, 0.0f, worldH_);
    // (ex, ey) is the nearest place on the map. A point 100 pixels from it may stand at most 42
    // above the ground there.
    return std::min(h, terrain.height(ex, ey) + 0.42f * std::hypot(x - ex, y - ey));
}

bool Surround::refresh(const Terrain& terrain, const Terrain::VertexBox& part) {
    // A terrain of another size does not fit the lattice; that takes a new build().
    if (vertices.empty() || part.empty() || terrain.mapWidth != mapWidth_ ||
        terrain.mapHeight != mapHeight_ || terrain.vertsPerCell != 8)
        return false;
    bool changed = false;
    const auto set = [&](float& at, float h) {
        changed |= at != h;
        at = h;
    };
    const auto [columns, lines] = pointsOf(terrain, part);
    for (const int b : lines)
        for (const int a : columns) {
            const int id = vid(a, b);
            if (id < 0) continue;
            const float h = blended(terrain, a, b);
            set(vertices[static_cast<std::size_t>(id)].pos.y, h);
            // Never lowered here. raycast() needs only an upper bound, and one that is too high
            // just makes it start earlier.
            topHeight = std::max(topHeight, h);
        }
    // The halfway vertices follow in the order top, bottom, left, right, on which the numbers in
    // edgeQuads() depend. All are copied whatever part has changed, with normal and light.
    std::size_t next = storedCount_;
    const auto copy = [&](int column, int row) {
        const TerrainVertex& from =
            terrain.vertices[static_cast<std::size_t>(row) * static_cast<std::size_t>(terrain.vertsX) +
                             static_cast<std::size_t>(column)];
        changed |= vertices[next].pos.y != from.pos.y;
        vertices[next++] = from;
    };
    for (const int row : {0, terrain.vertsY - 1})
        for (int i = 0; i < innerW_; ++i) copy(2 * i + 1, row);
    for (const int column : {0, terrain.vertsX - 1})
        for (int i = 0; i < innerH_; ++i) copy(column, 2 * i + 1);
    // Only after all heights are set, since a normal reads its neighbours. Sunlight is left out,
    // as the flag says.
    if (changed) normals(terrain, part, false);
    return changed;
}

std::array<std::vector<int>, 2> Surround::pointsOf(const Terrain& terrain,
                                                   const Terrain::VertexBox& part) const {
    const auto along = [&](int count, float size, int first, int last, std::size_t axis) {
        const float from = static_cast<float>(first) * terrain.spacing - 2 * kStep,
                    to = static_cast<float>(last) * terrain.spacing + 2 * kStep;
        std::vector<int> points;
        for (int i = 0; i < count; ++i) {
            // A point uses the terrain at its mirrored place and at the nearest edge, so it is
            // taken if either falls into the changed part. Two steps of margin also catch points
            // whose neighbours change. mirrored() folds both axes, and `axis` picks the one that
            // belongs to this size.
            const float at = place(i), folded = mirrored(at, at)[axis], edge = std::clamp(at, 0.0f, size);
            if ((folded >= from && folded <= to) || (edge >= from && edge <= to)) points.push_back(i);
        }
        return points;
    };
    return {along(cols, worldW_, part.x0, part.x1, 0), along(rows, worldH_, part.y0, part.y1, 1)};
}

void Surround::normals(const Terrain& terrain, const Terrain::VertexBox& part, bool withSun) {
    const auto heightAt = [&](int a, int b) {
        const int id = vid(a, b);
        // Inner points are not stored, so the terrain answers for a neighbour inside the map.
        return id >= 0 ? vertices[static_cast<std::size_t>(id)].pos.y : terrain.height(place(a), place(b));
    };
    const auto [columns, lines] = pointsOf(terrain, part);
    for (const int b : lines)
        for (const int a : columns) {
            const int id = vid(a, b);
            if (id < 0) continue;
            TerrainVertex& vertex = vertices[static_cast<std::size_t>(id)];
            // Points on the map's edge take over normal and light, so that no line shows where the
            // two meshes meet.
            if (onMap(vertex.pos.x, vertex.pos.z)) {
                const TerrainVertex& same = mapVertex(terrain, a, b);
                vertex.nrm = same.nrm;
                vertex.sun = same.sun;
                continue;
            }
            // At the rim one neighbour is missing; the division by a1 - a0, which is then 1
            // instead of 2, keeps the slope right.
            const int a0 = std::max(a - 1, 0), a1 = std::min(a + 1, cols - 1), b0 = std::max(b - 1, 0),
                      b1 = std::min(b + 1, rows - 1);
            vertex.nrm = formats::normalised(
                {-(heightAt(a1, b) - heightAt(a0, b)) / (kStep * static_cast<float>(a1 - a0)), 1,
                 -(heightAt(a, b1) - heightAt(a, b0)) / (kStep * static_cast<float>(b1 - b0))});
            if (withSun) vertex.sun = sunAt(terrain, vertex.pos);
        }
}

// Marches 20 steps of 12 pixels with the same soft band as Terrain::computeNormalsAndSun(), so
// that shadows look alike on both sides of the edge.
float Surround::sunAt(const Terrain& terrain, Vec3 point) const {
    // The floor avoids dividing by zero under a sun straight above.
    const float flat = std::max(std::hypot(sun_.x, sun_.z), 0.0001f);
    float light = 1;
    for (int n = 1; n <= 20 && light > 0; ++n) {
        const float along = 12 * static_cast<float>(n), x = point.x + along * sun_.x / flat,
                    y = point.z + along * sun_.z / flat;
        // height() gives 0 over the hole, so on the map the terrain must be asked.
        const float ground = onMap(x, y) ? terrain.height(x, y) : height(x, y);
        light = std::min(
            light,
            clamp01((point.y + 0.5f + along * sun_.y / flat - ground) / (2 * (1.5f + 0.06f * along)) + 0.5f));
    }
    return light;
}

// --- Triangles ---------------------------------------------------------------------------------------------

std::vector<Surround::EdgeQuad> Surround::edgeQuads(const Terrain& terrain) const {
    std::vector<EdgeQuad> quads;
    // Blocks of the terrain are as large as squares of the lattice, so its flags can be read with
    // innerW_ blocks to a row. Without a flag a block counts as coarse.
    const auto fine = [&](int bx, int by) {
        const auto block = static_cast<std::size_t>(by * innerW_ + bx);
        return block < terrain.blockFine.size() && terrain.blockFine[block] != 0;
    };
    const auto stored = static_cast<int>(storedCount_);
    const int right = kRing + innerW_, bottom = kRing + innerH_;
    for (int p = 0; p < innerW_; ++p) {
        const int a = kRing + p;
        // The inner pair lies on the map's edge and the outer pair one ring out. The last number
        // is the halfway vertex that refresh() copies for this square.
        quads.push_back({a, kRing - 1, fine(p, 0), vid(a, kRing), vid(a + 1, kRing), vid(a, kRing - 1),
                         vid(a + 1, kRing - 1), stored + p});
        quads.push_back({a, bottom, fine(p, innerH_ - 1), vid(a, bottom), vid(a + 1, bottom),
                         vid(a, bottom + 1), vid(a + 1, bottom + 1), stored + innerW_ + p});
    }
    for (int q = 0; q < innerH_; ++q) {
        const int b = kRing + q;
        quads.push_back({kRing - 1, b, fine(0, q), vid(kRing, b), vid(kRing, b + 1), vid(kRing - 1, b),
                         vid(kRing - 1, b + 1), stored + 2 * innerW_ + q});
        quads.push_back({right, b, fine(innerW_ - 1, q), vid(right, b), vid(right, b + 1), vid(right + 1, b),
                         vid(right + 1, b + 1), stored + 2 * innerW_ + innerH_ + q});
    }
    return quads;
}

// All four corners must be stored points: a -1 from vid() would become a huge index.
void Surround::addQuad(int col, int row) {
    const auto at = [&](int a, int b) { return static_cast<std::uint32_t>(vid(a, b)); };
    const std::uint32_t c00 = at(col, row), c10 = at(col + 1, row), c01 = at(col, row + 1),
                        c11 = at(col + 1, row + 1);
    if ((col + row) % 2 == 0)
        indices.insert(indices.end(), {c00, c01, c11, c00, c11, c10});
    else
        indices.insert(indices.end(), {c00, c01, c10, c10, c01, c11});
}

void Surround::buildIndices(const Terrain& terrain) {
    indices.clear();
    const std::vector<EdgeQuad> edges = edgeQuads(terrain);
    const auto count = [&] { return static_cast<std::uint32_t>(indices.size()); };
    for (const EdgeQuad& quad : edges) {
        if (!quad.fine) {
            addQuad(quad.col, quad.row);
            continue;
        }
        // Three triangles that meet in the halfway vertex, because a fine block has one there too;
        // a plain square would leave a crack beside it.
        for (const int v : {quad.inner0, quad.mid, quad.outer0, quad.mid, quad.outer1, quad.outer0, quad.mid,
                            quad.inner1, quad.outer1})
            indices.push_back(static_cast<std::uint32_t>(v));
    }
    // The list has three ranges: edge squares fitted to fine blocks, then the remaining land with
    // the plain up to skirtEnd, and last the same edge squares without halfway vertices, to go
    // with a coarse terrain.
    edgeCount = count();
    const auto along = [this](int i, int inner) { return i >= kRing && i < kRing + inner; };
    const auto beside = [this](int i, int inner) { return i == kRing - 1 || i == kRing + inner; };
    for (int i = 0; i + 1 < rows; ++i)
        for (int j = 0; j + 1 < cols; ++j) {
            const bool inX = along(j, innerW_), inY = along(i, innerH_);
            // Leaves out the hole and the edge squares, which have ranges of their own. Squares
            // that touch only a corner of the map are added here.
            if ((inX && inY) || (inX && beside(i, innerH_)) || (inY && beside(j, innerW_))) continue;
            addQuad(j, i);
        }
    const auto plain = static_cast<std::uint32_t>(vertices.size() - 8);
    for (std::uint32_t k = 0; k < 4; ++k) {
        // The remainder joins the last corner to the first and closes the ring of eight triangles.
        const std::uint32_t a = plain + k, b = plain + (k + 1) % 4;
        indices.insert(indices.end(), {a, a + 4, b, b, a + 4, b + 4});
    }
    skirtEnd = count();
    for (const EdgeQuad& quad : edges) addQuad(quad.col, quad.row);
    indexCount = count();
}

// --- Questions ---------------------------------------------------------------------------------------------

float Surround::height(float x, float y) const {
    if (empty()) return 0;
    const float fa = x / kStep + static_cast<float>(kRing), fb = y / kStep + static_cast<float>(kRing);
    // Written as a negation so that a NaN is turned away as well.
    if (!(fa >= 0 && fb >= 0 && fa <= static_cast<float>(cols - 1) && fb <= static_cast<float>(rows - 1)))
        return 0;
    // Places on the far rim use the last square, with a fraction of 1, so that a + 1 and b + 1
    // stay on the lattice.
    const int a = std::min(static_cast<int>(fa), cols - 2), b = std::min(static_cast<int>(fb), rows - 2);
    const std::array corner{vid(a, b), vid(a + 1, b), vid(a, b + 1), vid(a + 1, b + 1)};
    // A square with a corner in the hole has no height here and gives 0.
    if (std::ranges::min(corner) < 0) return 0;
    const auto h = [&](std::size_t i) { return vertices[static_cast<std::size_t>(corner[i])].pos.y; };
    const float tx = fa - static_cast<float>(a), ty = fb - static_cast<float>(b);
    return (1 - ty) * ((1 - tx) * h(0) + tx * h(1)) + ty * ((1 - tx) * h(2) + tx * h(3));
}

float Surround::rockAt(const Terrain& terrain, float x, float y) const {
    if (empty()) return 0;
    const auto nearest = [&](float at, int count) {
        return static_cast<int>(std::clamp(std::round(at / kStep) + static_cast<float>(kRing), 0.0f,
                                           static_cast<float>(count - 1)));
    };
    // The far land is read at the nearest point, not mixed between points.
    const std::uint32_t far = farTexel[texel(nearest(x, cols), nearest(y, rows))];
    const float rock = static_cast<float>(far & 255) / 255, w = static_cast<float>(far >> 16 & 255) / 255;
    if (w >= 1) return rock;
    const auto [mx, my] = mirrored(x, y);
    // A place right on the far edge would give the cell after the last one.
    const int cx = std::min(static_cast<int>(mx / 32), mapWidth_ - 1),
              cy = std::min(static_cast<int>(my / 32), mapHeight_ - 1);
    const auto cell = static_cast<std::size_t>(cy * mapWidth_ + cx);
    const bool onRock = cell < terrain.cellClass.size() && terrain.cellClass[cell] != Terrain::Sand;
    // Mixes as blended() does: far rock of 0.2 with a weight of 0.25, mirrored onto rock, gives
    // 0.05 + 0.75 = 0.8.
    return rock * w + (onRock ? 1 - w : 0);
}

bool Surround::raycast(Vec3 origin, Vec3 dir, Vec3& hit) const {
    // Only rays that clearly point down are followed, so `plain`, where the ray reaches height 0,
    // can be worked out without dividing by zero.
    if (empty() || !(dir.y < -0.00001f)) return false;
    // Nothing stands above topHeight, so a ray from higher up may skip ahead to that level.
    const float start = origin.y > topHeight ? (origin.y - topHeight) / -dir.y : 0, plain = origin.y / -dir.y;
    const auto above = [&](float t) {
        return origin.y + t * dir.y > height(origin.x + t * dir.x, origin.z + t * dir.z);
    };
    float low = start, high = start;
    // Counted in steps: at great distances a float no longer grows by 4.
    for (int step = 1; above(high); ++step) {
        low = high;
        high = start + 4 * static_cast<float>(step);
        // The plain catches the ray if no land does before the next step. The limit on steps ends
        // the search in the same way.
        if (plain < high || step > 1000000) {
            hit = origin + dir * plain;
            return true;
        }
    }
    // `low` is still above the ground and `high` is not. Ten halvings narrow the step of 4 to
    // about 0.004. A ray that starts below the ground has both at the start and hits there.
    for (int i = 0; i < 10; ++i) {
        const float middle = (low + high) / 2;
        (above(middle) ? low : high) = middle;
    }
    hit = origin + dir * high;
    return true;
}

} // namespace vyr::render3d
