// The resource lies in lumps, crusts and drifts, with a few strays on the sand around a field. Their shapes
// and their grain are made here.
#include "game/world/world.h"
#include "render3d/core/switches.h"
#include "render3d/scenery/ground_clutter.h"
#include "render3d/scenery/scatter.h"
#include "render3d/terrain/terrain.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

// Makes four low meshes and one tiling grey texture layer for the resource, then strews instances
// of them over the map in chunks of 8 by 8 cells. addSpicePieces must have registered the types
// before anything is placed; buildSpice then records each cell's level and fills the chunks
// through placeSpice, and refreshSpice later re-places just those that a changed level can touch.
// Random choices come from hashes of a cell's seed and fixed keys, so placing a chunk again puts
// unchanged cells' clumps back where they were, unless a limit cuts in.
constexpr std::size_t kMostInChunk = 640;
// Both limits are kept by clump, which silently drops further pieces. A rich cell can ask for four
// clumps with several lumps around each, so a chunk of 64 such cells can reach its limit, and the
// cells scanned last go short.
constexpr int kMostClumps = 24000;
constexpr int kLayerSize = 512;

// The order is shared: these values index kRatio, kDetail, kNames and spiceTypes_, so a new shape
// needs an entry at the same place in each.
enum Shape : std::uint8_t { Lump, OtherLump, Crust, Drift };
constexpr std::array<float, 4> kRatio{0.34f, 0.3f, 0.13f, 0.24f};
struct Detail {
    int rings, segments;
};
// The finer mesh, then the coarser. A lump with 4 rings of 10 has 1 + 40 = 41 points and 10 + 3 *
// 20 = 70 triangles; with 2 rings of 6 it has 13 and 18.
constexpr std::array<std::array<Detail, 2>, 4> kDetail{
    {{{{4, 10}, {2, 6}}}, {{{4, 10}, {2, 6}}}, {{{3, 12}, {2, 6}}}, {{{4, 12}, {2, 8}}}}};

// Noise around a ring, without a seam.
float ringNoise(float u, std::uint32_t seed) {
    const auto octave = [&](int period, std::uint32_t key) {
        const float at = u * static_cast<float>(period), whole = std::floor(at);
        const auto corner = [&](int step) {
            // Corners wrap at the period, which closes the ring: with period 3, u = 1 lands on
            // step 3, taken as 0, the corner that u = 0 starts from. Adding the period before the
            // second remainder keeps the index from going negative.
            const int k = ((static_cast<int>(whole) + step) % period + period) % period;
            return hash01(static_cast<std::uint32_t>(k) * 0x8DA6B343u ^ seed * 0xD8163841u ^ key);
        };
        return corner(0) + (corner(1) - corner(0)) * smoothstep(at - whole);
    };
    return (octave(3, 0x9DDB8FC) + 0.5f * octave(6, 0xD4F86C1B) + 0.25f * octave(12, 0xA0131F3A)) / 1.75f;
}

// Takes the highest of a middle dome, two smaller domes beside it and a low floor, so the domes
// meet in creases instead of piling up. The side domes are placed by hashes of k, which makes the
// two lump shapes differ.
float lumpHeight(std::uint32_t k, float angle, float t, float x, float z) {
    const std::uint32_t q = k * 0xD8163841u;
    const auto bump = [&](float cx, float cz, float radius) {
        const float d2 = (x - cx) * (x - cx) + (z - cz) * (z - cz);
        return d2 < radius * radius ? std::pow(1 - d2 / (radius * radius), 0.7f) : 0.0f;
    };
    const auto side = [&](std::uint32_t turn, std::uint32_t away, std::uint32_t size, std::uint32_t weight) {
        const float a = kTurn * hash01(q ^ turn), m = 0.16f + 0.1f * hash01(q ^ away);
        return (0.62f + 0.25f * hash01(q ^ weight)) *
               bump(m * std::cos(a), m * std::sin(a), 0.24f + 0.08f * hash01(q ^ size));
    };
    const float edge = std::clamp(4 * (1 - t), 0.0f, 1.0f);
    const float grain = 0.82f + 0.36f * hash01((k * 0xCB1AB31Fu - 0x311A736Eu) ^
                                               static_cast<std::uint32_t>(100 * angle) * 0x8DA6B343u ^
                                               static_cast<std::uint32_t>(100 * t) * 0xD8163841u);
    return grain * kRatio[k] * edge *
           std::max({0.25f * edge, bump(0, 0, 0.46f), side(0x2FDC7355, 0xE033C076, 0xB5169517, 0x8E6C6A30),
                     side(0xB937A690, 0x76D815B3, 0x23FD40D2, 0x1887BFF5)});
}

// A point of a shape: the angle around its middle, and the share of the way to its rim.
Vec3 shapePoint(std::uint32_t k, float angle, float t) {
    const float v = angle / kTurn;
    // An uneven outline: half the unit width times 0.72 to 1.22, or 0.8 to 1.2 for a crust, puts
    // the rim 0.36 to 0.61 from the middle.
    const float reach =
        0.5f * (k == Crust ? 0.8f + 0.4f * ringNoise(v, 42) : 0.72f + 0.5f * ringNoise(v, 40 + k));
    float x = std::cos(angle) * t * reach, z = std::sin(angle) * t * reach, y = 0;
    if (k == Crust) {
        const float f = t < 0.62f ? 1 : 1 - std::min(1.0f, (t - 0.62f) / 0.38f);
        y = ((ringNoise(3 * v, 60) - 0.5f) * 0.12f + 0.86f + 0.14f * t) * 0.13f * smoothstep(f);
    } else if (k == Drift) { // steep on its lee side
        const bool lee = z < 0;
        x *= 1.25f;
        z *= lee ? 0.42f : 0.8f;
        // The smaller exponent keeps the lee side high until close to the rim: at t = 0.9 the
        // power is about 0.47 there against 0.22 on the other side. As the lee is also squeezed
        // more in z, it falls off steeply. The max keeps a negative base out of pow.
        y = 0.24f * (0.85f + 0.3f * ringNoise(v, 70)) *
            std::pow(std::max(1 - t * t, 0.0f), lee ? 0.45f : 0.9f);
    } else {
        y = lumpHeight(k, angle, t, x, z);
    }
    // The outermost ring goes below the mesh's origin plane, whatever height was worked out for
    // it, so that the edge dips into the ground.
    return {x, t >= 0.999f ? -0.04f : y, z};
}

// Appends one mesh to the shared lists. Point 0 is the middle, and ring r starts at 1 + s * (r -
// 1). Indices are offset by the vertices already there, so several shapes can share one buffer.
void addShape(std::uint32_t k, Detail detail, std::vector<GroundClutter::Vertex>& vertices,
              std::vector<std::uint32_t>& indices) {
    const auto start = static_cast<std::uint32_t>(vertices.size());
    const std::uint32_t s = static_cast<std::uint32_t>(detail.segments);
    std::vector<Vec3> points{shapePoint(k, 0, 0)};
    for (int ring = 1; ring <= detail.rings; ++ring)
        for (std::uint32_t i = 0; i < s; ++i)
            points.push_back(shapePoint(
                k, (static_cast<float>(i) + (ring % 2 ? 0.0f : 0.5f)) * kTurn / static_cast<float>(s),
                static_cast<float>(ring) / static_cast<float>(detail.rings)));
    std::vector<Vec3> normals(points.size());
    // Turns over a triangle that faces down, so the calls below need not mind the winding, and
    // adds its normal to its three corners. The cross product is not normalised, so larger
    // triangles weigh more in the smooth normals.
    const auto triangle = [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        Vec3 n = formats::cross(points[b] - points[a], points[c] - points[a]);
        if (n.y < 0) {
            std::swap(b, c);
            n = n * -1;
        }
        for (const std::uint32_t corner : {a, b, c}) {
            normals[corner] = normals[corner] + n;
            indices.push_back(start + corner);
        }
    };
    for (std::uint32_t i = 0; i < s; ++i) triangle(0, 1 + (i + 1) % s, 1 + i);
    // Joins ring to ring with two triangles a step. Even rings are turned by half a step, so the
    // outer point between b + j and b + next is c + j after an odd ring and c + next after an even
    // one.
    for (int ring = 1; ring < detail.rings; ++ring) {
        const std::uint32_t b = 1 + s * static_cast<std::uint32_t>(ring - 1), c = b + s;
        for (std::uint32_t j = 0; j < s; ++j) {
            const std::uint32_t next = (j + 1) % s, before = (j + s - 1) % s;
            triangle(b + j, b + next, ring % 2 ? c + j : c + next);
            if (ring % 2)
                triangle(b + j, c + j, c + before);
            else
                triangle(b + j, c + next, c + j);
        }
    }
    for (std::size_t i = 0; i < points.size(); ++i)
        vertices.push_back(
            {points[i],
             formats::length(normals[i]) > 1e-8f ? formats::normalised(normals[i]) : Vec3{0, 1, 0},
             {points[i].x + 0.5f, points[i].z + 0.5f}});
}

// Smooth noise that repeats after the layer's width.
float grain(int x, int y, int cell, std::uint32_t seed) {
    // The cell must divide 512 evenly for the noise to tile. With a cell of 128 the period is 4: x
    // = 511 blends corner 3 with corner 4, which wraps to 0, where x = 0 starts.
    const int period = kLayerSize / cell;
    const float gx = static_cast<float>(x) / static_cast<float>(cell),
                gy = static_cast<float>(y) / static_cast<float>(cell);
    const int ix = x / cell, iy = y / cell;
    const float sx = smoothstep(gx - static_cast<float>(ix)), sy = smoothstep(gy - static_cast<float>(iy));
    const auto corner = [&](int i, int j) {
        return hash01(static_cast<std::uint32_t>((ix + i) % period) * 0x8DA6B343u ^
                      static_cast<std::uint32_t>((iy + j) % period) * 0xD8163841u ^ seed);
    };
    return (1 - sy) * ((1 - sx) * corner(0, 0) + sx * corner(1, 0)) +
           sy * ((1 - sx) * corner(0, 1) + sx * corner(1, 1));
}

} // namespace

void GroundClutter::addSpicePieces() {
    if (types.size() + spiceTypes_.size() > kMostTypes) return;
    // Takes the next free layer, or gives up the last one when all are in use. Its old pixels are
    // cleared below, and layerCount grows only in the first case.
    spiceLayer_ = std::min(layerCount, static_cast<int>(kLayers) - 1);
    Layer& layer = layers_[static_cast<std::size_t>(spiceLayer_)];
    layer.pixels.clear();
    double sum = 0;
    for (int y = 0; y < kLayerSize; ++y)
        for (int x = 0; x < kLayerSize; ++x) {
            const float white = hash01(static_cast<std::uint32_t>(x) * 0x8DA6B343u ^
                                       static_cast<std::uint32_t>(y) * 0xD8163841u ^ 0x6150195Du);
            float g = 0.52f + 0.42f * (grain(x, y, 128, 0xCB1AB31F) - 0.5f) +
                      0.3f * (grain(x, y, 64, 0x9635663E) - 0.5f) +
                      0.14f * (grain(x, y, 16, 0xF7857F9B) - 0.5f) + 0.1f * (white - 0.5f);
            if (grain(x, y, 32, 0x2C6ACC7C) > 0.7f) g *= 0.7f; // darker patches
            const auto shade = static_cast<std::uint32_t>(std::clamp(g * 255 + 0.5f, 0.0f, 255.0f));
            layer.pixels.push_back(shade * 0x10101u | 0xff000000u);
            sum += shade / 255.0;
        }
    layer.luma = static_cast<float>(sum / (kLayerSize * kLayerSize));
    layer.kind = LayerKind::Spice;
    layerCount = std::max(layerCount, spiceLayer_ + 1);
    constexpr std::array<const char*, 4> kNames{"spice_lump", "spice_lump", "spice_crust", "spice_drift"};
    for (std::uint32_t k = 0; k < kNames.size(); ++k) {
        Type type{.name = kNames[k], .layer = spiceLayer_, .heightRatio = kRatio[k]};
        for (std::size_t detail = 0; detail < 2; ++detail) {
            type.firstIndex[detail] = static_cast<std::uint32_t>(indices_.size());
            addShape(k, kDetail[k][detail], vertices_, indices_);
            type.indexCount[detail] = static_cast<std::uint32_t>(indices_.size()) - type.firstIndex[detail];
        }
        spiceTypes_[k] = static_cast<int>(types.size());
        types.push_back(std::move(type));
    }
}

// --- Where they lie ----------------------------------------------------------------------------------------

void GroundClutter::buildSpice(const game::World& world, const Terrain& terrain) {
    const std::uint64_t start = SDL_GetTicksNS();
    spiceChunks.assign(chunks.size(), {});
    spiceLevel_.clear();
    // All levels have to be known before the first chunk is placed, because border looks at
    // neighbouring cells, which may belong to a chunk further on.
    for (const game::Cell& cell : world.cells)
        spiceLevel_.push_back(
            static_cast<std::uint8_t>((cell.flags & game::cell::Spice) >> game::cell::SpiceShift));
    clumpCount = 0;
    for (int i = 0; i < static_cast<int>(spiceChunks.size()); ++i) placeSpice(world, terrain, i);
    SDL_Log("3D: spice clumps: %d in %.1f ms", clumpCount,
            static_cast<double>(SDL_GetTicksNS() - start) / 1e6);
}

void GroundClutter::placeSpice(const game::World& world, const Terrain& terrain, int index) {
    if (index < 0 || index >= static_cast<int>(spiceChunks.size()) || spiceTypes_[0] < 0) return;
    SpiceChunk& chunk = spiceChunks[static_cast<std::size_t>(index)];
    // The old pieces leave the total before they are cleared, or each re-placing would count them
    // again. From here until the last line clumpCount covers the other chunks only, which is why
    // clump adds this chunk's own pieces when it checks the limit.
    clumpCount -= static_cast<int>(chunk.pieces.size());
    chunk = {};
    // The lambdas below read these by reference; the cell loop at the end sets all three before it
    // calls field or border.
    int cx = 0, cy = 0;
    std::uint32_t seed = 0;

    const auto clump = [&](std::uint32_t k, std::uint32_t salt, float x, float z, float size, float factor,
                           float brightness) {
        if (chunk.pieces.size() >= kMostInChunk ||
            clumpCount + static_cast<int>(chunk.pieces.size()) >= kMostClumps)
            return;
        // Height is held to about 2.7: a drift of size 12 with factor 1.15 asks for a vertical
        // scale of 13.8 but gets 2.7 / 0.24 = 11.25, so it counts as 2.7 tall and sinks by 0.81.
        // Very flat pieces count as 0.3 tall.
        const float ratio = kRatio[k], vertical = std::min(factor * size, 2.7f / ratio),
                    tall = std::max(ratio * vertical, 0.3f), sink = (k == Crust ? 0.35f : 0.3f) * tall,
                    probe = std::max(0.3f * size, 2.0f);
        const auto slope = [&](float higher, float lower) {
            return std::clamp((higher - lower) / (2 * probe), -1.0f, 1.0f);
        };
        const float u = hash01((salt * 0xCB1AB31Fu - 0x2473C33Du) ^ seed);
        const auto vertex = [&](float at, int count) {
            return static_cast<std::size_t>(
                std::clamp(static_cast<int>(std::lround(at / terrain.spacing)), 0, count - 1));
        };
        chunk.pieces.push_back(
            {.pos = {x, terrain.height(x, z) - sink, z},
             .yaw = k == Drift ? std::atan2(0.8f, -0.6f) + (u - 0.5f) * 0.7f : kTurn * u, // one wind for all
             .scale = {size, vertical, size},
             .layer = static_cast<float>(spiceLayer_),
             .sun = terrain
                        .vertices[vertex(z, terrain.vertsY) * static_cast<std::size_t>(terrain.vertsX) +
                                  vertex(x, terrain.vertsX)]
                        .sun,
             .height = tall,
             .brightness = brightness,
             .slopeX = slope(terrain.height(x + probe, z), terrain.height(x - probe, z)),
             .slopeZ = slope(terrain.height(x, z + probe), terrain.height(x, z - probe)),
             .hue = (2 * hash01((salt * 0xCB1AB31Fu - 0x5959101Eu) ^ seed) - 1) * 0.6f,
             .sink = sink});
        chunk.types.push_back(static_cast<std::uint8_t>(spiceTypes_[k]));
    };

    const auto field = [&](int level) {
        const auto h = [&](std::uint32_t key) { return hash01(key ^ seed); };
        const float a = static_cast<float>(std::min(level, 2)) * 0.5f,
                    s = std::clamp(static_cast<float>(level - 2) * 0.5f, 0.0f, 1.25f);
        // The hash decides whether a fraction becomes one more clump: level 2 at density 1 gives
        // 0.8, so 1 if h is at least 0.2 and otherwise 0. As h stays the same for a cell, a
        // falling level drops the last clumps and leaves the first at their spots.
        const int count = std::min(4, static_cast<int>((0.8f * a + 1.7f * s) * density_ + h(0xBA039188)));
        const float x0 = 32 * static_cast<float>(cx), z0 = 32 * static_cast<float>(cy);
        const float factor = 0.25f * a + 0.6f + 0.3f * std::min(s, 1.0f);
        for (std::uint32_t w = 0; static_cast<int>(w) < count; ++w) {
            const std::uint32_t b = w * 0xBA25B255u;
            const float kind = h(b + 0x3F43F6FC), r = h(b + 0x0A5EAA1B);
            std::uint32_t k = Drift;
            float size = 3 * s + 5 * r + 7;
            // Richer fields get more drifts: at s = 0 lumps end at 0.58 and crusts at 0.84, which
            // leaves 0.16 for drifts; at s = 1 the bounds are 0.46 and 0.76, which leaves 0.24.
            if (kind < 0.58f - 0.12f * s) {
                k = kind < 0.29f ? Lump : OtherLump;
                size = 1.2f * s + 2.5f * r + 3;
            } else if (kind < 0.84f - 0.08f * s) {
                k = Crust;
                size = 5 * r + 5 + 2 * s;
            }
            const float x = x0 + 3 + 26 * h(b - 0x56F16F42u), z = z0 + 3 + 26 * h(b + 0x742943DD);
            const float bright = (0.84f + 0.28f * h(b - 0x2A86A2C6u)) * (1 - 0.1f * std::min(s, 1.0f));
            clump(k, 11 * w, x, z, size, factor, bright);
            const int around = static_cast<int>(h(b - 0x5F6BEFA7u) * (2 * s + 1.5f) + 1);
            for (std::uint32_t i = 0; static_cast<int>(i) < around; ++i) {
                const std::uint32_t key = w * 0x1707E053u + i * 0x6150195Du, k1 = 0x98198FF4u + key;
                // Lumps start near the rim of the main clump, at 0.45 of its size, and lie 1 to
                // 4.5 further out. The clamp below then keeps their middles inside the cell, so a
                // cell's pieces stay with its own chunk.
                const float away = 0.45f * size + 1 + 3.5f * h(k1 + 0x69CA99C2),
                            angle = kTurn * h(0x36C97697u + key);
                clump(i & 1, 41 + 77 * w + 3 * i,
                      std::clamp(x + std::cos(angle) * away, x0 + 0.5f, x0 + 31.5f),
                      std::clamp(z + std::sin(angle) * away, z0 + 0.5f, z0 + 31.5f),
                      1.5f + 1.4f * h(k1 + 0x34E54CE1), factor, bright * (0.92f + 0.16f * h(k1)));
            }
        }
    };

    // Strays lean towards the field.
    const auto border = [&] {
        const auto h = [&](std::uint32_t key) { return hash01(key ^ seed); };
        int near = 0, sumX = 0, sumY = 0;
        for (int dy = -1; dy <= 1; ++dy)
            for (int dx = -1; dx <= 1; ++dx) {
                const int x = cx + dx, y = cy + dy;
                if (x < 0 || y < 0 || x >= mapWidth_ || y >= mapHeight_ ||
                    spiceLevel_[static_cast<std::size_t>(y * mapWidth_ + x)] == 0)
                    continue;
                ++near;
                sumX += dx;
                sumY += dy;
            }
        if (near == 0) return;
        // One neighbour with spice gives a chance of 0.145 and all eight give 0.46, times the
        // density, for each of the two tries below.
        const float chance = (0.045f * static_cast<float>(near) + 0.1f) * density_;
        const auto lean = [](int sum) { return sum == 0 ? 0.5f : sum > 0 ? 0.72f : 0.28f; };
        const auto stray = [&](std::uint32_t keyX, std::uint32_t keyZ, std::uint32_t keyKind,
                               std::uint32_t salt) {
            const float px = std::clamp((h(keyX) - 0.5f) * 0.5f + lean(sumX), 0.05f, 0.95f),
                        pz = std::clamp((h(keyZ) - 0.5f) * 0.5f + lean(sumY), 0.05f, 0.95f), y = h(keyKind);
            const bool lump = y < 0.3f;
            clump(lump ? Lump : Crust, salt, 32 * (static_cast<float>(cx) + px),
                  32 * (static_cast<float>(cy) + pz), lump ? 2 * y + 2 : 3 * y + 3.5f, 0.45f,
                  0.85f + 0.25f * y);
        };
        if (h(0x9B637848) <= chance) stray(0x667E2B67, 0x3198DE86, 0xFCB391A5, 300);
        if (h(0xEBBE90DB) <= chance) stray(0xB6D943FA, 0x81F3F719, 0x4D0EAA38, 313);
    };

    constexpr std::uint32_t kBuilt = game::cell::Building | game::cell::Wall | game::cell::Concrete;
    const int left = index % chunksAcross_ * 8, top = index / chunksAcross_ * 8;
    for (cy = top; cy < std::min(top + 8, mapHeight_); ++cy)
        for (cx = left; cx < std::min(left + 8, mapWidth_); ++cx) {
            const auto cell = static_cast<std::size_t>(cy * mapWidth_ + cx);
            const std::uint32_t flags = world.cells[cell].flags;
            if ((flags & kBuilt) || terrain.foundationAt(cx, cy, -1e9f) > -1e8f) continue;
            seed = cellSeed(cx, cy);
            if (spiceLevel_[cell] > 0)
                field(spiceLevel_[cell]);
            else if (flags & game::cell::Sand)
                border();
        }
    for (const Inst& piece : chunk.pieces) chunk.bounds.add(piece.pos, piece.scale.x, piece.height);
    clumpCount += static_cast<int>(chunk.pieces.size());
}

void GroundClutter::refreshSpice(const game::World& world, const Terrain& terrain) {
    // Levels are indexed by the cells of the map they were built from, so a map of another size
    // has to go through buildSpice first.
    if (spiceChunks.empty() || world.width != mapWidth_ || world.height != mapHeight_) return;
    bool changed = false;
    for (std::size_t i = 0; i < spiceLevel_.size(); ++i) {
        const auto level =
            static_cast<std::uint8_t>((world.cells[i].flags & game::cell::Spice) >> game::cell::SpiceShift);
        if (level == spiceLevel_[i]) continue;
        spiceLevel_[i] = level;
        changed = true;
        const int x = static_cast<int>(i) % mapWidth_, y = static_cast<int>(i) / mapWidth_;
        for (int dy = -1; dy <= 1; ++dy)
            for (int dx = -1; dx <= 1; ++dx) {
                // A cell's strays depend on the eight cells around it, so the neighbours' chunks
                // are stale too: a change at x = 8 also marks the chunk that holds x = 7.
                const int nx = std::clamp(x + dx, 0, mapWidth_ - 1),
                          ny = std::clamp(y + dy, 0, mapHeight_ - 1);
                spiceChunks[static_cast<std::size_t>(ny / 8 * chunksAcross_ + nx / 8)].stale = true;
            }
    }
    if (!changed) return;
    const std::uint64_t start = SDL_GetTicksNS();
    int placed = 0;
    // Placing waits until all levels are up to date, and a chunk marked by several cells is still
    // placed once. placeSpice resets the mark along with the chunk.
    for (int i = 0; i < static_cast<int>(spiceChunks.size()); ++i) {
        if (!spiceChunks[static_cast<std::size_t>(i)].stale) continue;
        placeSpice(world, terrain, i);
        ++placed;
    }
    static const bool logs = isSet("VYR_SPLAT_LOG");
    if (logs)
        SDL_Log("3D: spice clumps: %d chunk(s) re-placed in %.2f ms, %d clumps", placed,
                static_cast<double>(SDL_GetTicksNS() - start) / 1e6, clumpCount);
}

} // namespace vyr::render3d
