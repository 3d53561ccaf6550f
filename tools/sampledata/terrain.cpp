/*
 * Shapes a map as levels on the corners of cells, places objects and the resource in the cells,
 * and works out the tiles only when the map is written. shape comes first, then bareMountains,
 * which breaks the rule of single steps that shape enforces. addSpice and placeOnSand follow,
 * since they test the finished ground and skip occupied cells. Randomness comes from hashing
 * coordinates with the seed, so no generator state is kept and the same calls give the same map.
 */
#include "sampledata/terrain.h"

#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

namespace sampledata {

namespace {

// Hashes a position and a seed into 32 evenly scattered bits. The products wrap on purpose, and
// the shifts carry high bits down to the low ones, which the remainders in tile depend on.
std::uint32_t mix(std::uint32_t x, std::uint32_t y, std::uint32_t seed) {
    std::uint32_t value = x * 0x9e3779b1u ^ (y + 0x7f4a7c15u) * 0x85ebca77u ^ seed * 0xc2b2ae3du;
    value = (value ^ value >> 15) * 0x2c1b3c6du;
    value = (value ^ value >> 12) * 0x297a2d39u;
    return value ^ value >> 15;
}

double lattice(int x, int y, std::uint32_t seed) {
    // The divisor is half of the largest 32-bit value, so the result runs from -1 to 1 with both
    // ends included.
    return mix(static_cast<std::uint32_t>(x), static_cast<std::uint32_t>(y), seed) / 2147483647.5 - 1;
}

// From level -1 on.
constexpr Ground kGrounds[] = {Ground::Dunes, Ground::Sand, Ground::Rock, Ground::Mountain};

std::span<const int> plainTiles(Ground ground) {
    switch (ground) {
    case Ground::Dunes: return kDuneTiles;
    case Ground::Rock: return kRockTiles;
    case Ground::Mountain: return kMountainTiles;
    default: return kSandTiles;
    }
}

} // namespace

double noise(double x, double y, std::uint32_t seed) {
    // floor, not a plain cast: -0.25 belongs to cell -1, three quarters of the way across.
    // Rounding towards zero would mirror the pattern around the axes.
    const int cellX = static_cast<int>(std::floor(x)), cellY = static_cast<int>(std::floor(y));
    // The easing is flat at both ends, so neighbouring cells meet without a visible crease.
    const auto ease = [](double t) { return t * t * (3 - 2 * t); };
    const double u = ease(x - cellX), v = ease(y - cellY);
    const double upper = std::lerp(lattice(cellX, cellY, seed), lattice(cellX + 1, cellY, seed), u);
    const double lower = std::lerp(lattice(cellX, cellY + 1, seed), lattice(cellX + 1, cellY + 1, seed), u);
    return std::lerp(upper, lower, v);
}

// Corners outnumber cells by one in each direction: a map of 32 by 32 has 1089 levels and 1024
// specials. All start at 0, which is empty sand.
Terrain::Terrain(int w, int h, std::uint32_t seed)
    : width(w), height(h), seed_(seed), levels_(static_cast<std::size_t>((w + 1) * (h + 1))),
      specials_(static_cast<std::size_t>(w * h)) {}

void Terrain::shape(const std::function<double(double, double)>& heightAt) {
    for (int y = 0; y <= height; ++y) {
        for (int x = 0; x <= width; ++x) {
            const double value = heightAt(x, y);
            // A height right on a limit belongs to the higher ground: -1 is sand, 1 is rock and
            // 2.5 is mountain.
            level(x, y) = value < -1 ? -1 : value < 1 ? 0 : value < 2.5 ? 1 : 2;
        }
    }
    // A cell's corners may differ by one level only: cut down what stands too steep.
    for (bool changed = true; changed;) {
        changed = false;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                int* corners[] = {&level(x, y), &level(x + 1, y), &level(x + 1, y + 1), &level(x, y + 1)};
                const int lowest =
                    **std::ranges::min_element(corners, {}, [](int* corner) { return *corner; });
                for (int* corner : corners) {
                    if (*corner <= lowest + 1) continue;
                    *corner = lowest + 1;
                    changed = true;
                }
            }
        }
    }
}

// Collects each connected patch of rock and mountain by flood fill, diagonals included, then
// lowers its rock to sand if the patch is small and mountainous enough. This leaves steps of two
// levels, so shape must not run afterwards: it would cut the mountains down.
void Terrain::bareMountains() {
    std::vector<bool> seen(levels_.size());
    for (int startY = 0; startY <= height; ++startY) {
        for (int startX = 0; startX <= width; ++startX) {
            std::vector<std::pair<int, int>> outcrop;
            const auto visit = [&](int x, int y) {
                if (x < 0 || y < 0 || x > width || y > height || level(x, y) < 1) return;
                const auto corner = static_cast<std::size_t>(y * (width + 1) + x);
                if (seen[corner]) return;
                seen[corner] = true;
                outcrop.emplace_back(x, y);
            };
            visit(startX, startY);
            for (std::size_t next = 0; next < outcrop.size(); ++next) {
                // Copied, not referenced: visit appends to the same vector and may move its
                // contents. The loop counts by index for the same reason.
                const auto [x, y] = outcrop[next];
                for (int i = 0; i < 9; ++i) visit(x + i % 3 - 1, y + i / 3 - 1);
            }
            const auto high = std::ranges::count_if(
                outcrop, [&](const auto& corner) { return level(corner.first, corner.second) == 2; });
            // Rock stays if the patch has more than 400 corners or less than a sixth of them are
            // mountain. Of 30 corners, 5 high ones are enough to bare it, 4 are not.
            if (outcrop.size() > 400 || 6 * high < static_cast<std::ptrdiff_t>(outcrop.size())) continue;
            for (const auto& [x, y] : outcrop)
                if (level(x, y) == 1) level(x, y) = 0;
        }
    }
}

Ground Terrain::groundOfCorner(int x, int y) const {
    return kGrounds[static_cast<std::size_t>(level(x, y) + 1)];
}

bool Terrain::isPlain(int x, int y, Ground ground) const {
    // The bounds come first, because the corners of a cell outside the map may not exist.
    return x >= 0 && y >= 0 && x < width && y < height && groundOfCorner(x, y) == ground &&
           groundOfCorner(x + 1, y) == ground && groundOfCorner(x, y + 1) == ground &&
           groundOfCorner(x + 1, y + 1) == ground;
}

void Terrain::addSpice(double centreX, double centreY, double radius) {
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // The noise moves the rim by up to 1.6 cells, which makes the circle ragged. With
            // radius 6, cells nearer than 3.9 become thick and the rest thin.
            const double distance =
                std::hypot(x + 0.5 - centreX, y + 0.5 - centreY) + 1.6 * noise(x * 0.35, y * 0.35, seed_ + 5);
            if (distance >= radius || !isFree(x, y) || !isPlain(x, y, Ground::Sand)) continue;
            special(x, y) = distance < radius * 0.65 ? 2 : 1;
        }
    }
    // Thick cells are drawn full to their rims: none lies beside bare ground.
    const auto isBare = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < width && y < height && special(x, y) != 1 && special(x, y) != 2;
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int i = 0; i < 9; ++i)
                if (special(x, y) == 2 && isBare(x + i % 3 - 1, y + i / 3 - 1)) special(x, y) = 1;
}

// Searches square rings outwards from the given cell, up to seven cells away, and takes the first
// free one. If there is none, the map stays as it is.
void Terrain::placeOnSand(double x, double y, int code) {
    for (int ring = 0; ring < 8; ++ring) {
        for (int dy = -ring; dy <= ring; ++dy) {
            for (int dx = -ring; dx <= ring; ++dx) {
                const int cellX = static_cast<int>(x) + dx, cellY = static_cast<int>(y) + dy;
                if (std::max(std::abs(dx), std::abs(dy)) != ring || !isFree(cellX, cellY) ||
                    !isPlain(cellX, cellY, Ground::Sand))
                    continue;
                special(cellX, cellY) = static_cast<std::uint16_t>(code);
                return;
            }
        }
    }
}

int Terrain::tile(int x, int y) const {
    const int corners[] = {level(x, y), level(x + 1, y), level(x + 1, y + 1), level(x, y + 1)};
    const auto [low, high] = std::ranges::minmax(corners);
    const std::uint32_t look = mix(static_cast<std::uint32_t>(x), static_cast<std::uint32_t>(y), seed_ + 9);
    const auto place = static_cast<std::size_t>(placeInBlock(x, y));
    if (low == high) {
        // Mostly the plain look; stones and ripples here and there.
        const std::span<const int> tiles = plainTiles(kGrounds[static_cast<std::size_t>(low + 1)]);
        // Nine of sixteen values give the first look. A value of 57 leaves 9 and so passes on; 57
        // / 16 = 3 then picks look 1 of two.
        const std::size_t looks = tiles.size() / kBlock, chosen = look % 16 < 9 ? 0 : look / 16 % looks;
        return tiles[kBlock * chosen + place];
    }
    // The table must list the edges from the lowest ground up, with sand against mountain last.
    // Only bareMountains leaves a difference of two.
    const TileEdge& edge =
        high - low == 2 ? kTileEdges.back() : kTileEdges[static_cast<std::size_t>(low + 1)];
    const int upper = edge.upper == Ground::Dunes ? low : high;
    int shape = 0;
    // One bit for each corner, clockwise from the upper left. Rock on the two upper corners and
    // sand below gives 1 + 2 = 3. Both grounds occur here, so 0 and 15 do not.
    for (int i = 0; i < 4; ++i) shape |= (corners[i] == upper) << i;
    return edge.first + 16 * static_cast<int>(place) + shape;
}

// Writes the width and height, then a tile and a special for each cell, row by row. Tiles follow
// from the levels at this moment, so the ground must be finished.
std::vector<std::uint8_t> Terrain::mapFile() const {
    ByteWriter out;
    out.u16(static_cast<unsigned>(width));
    out.u16(static_cast<unsigned>(height));
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            out.u16(static_cast<unsigned>(tile(x, y)));
            out.u16(specials_[index(x, y)]);
        }
    }
    return std::move(out.bytes);
}

} // namespace sampledata
