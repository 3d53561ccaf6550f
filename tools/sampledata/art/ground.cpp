// The ground. Its textures repeat every two cells, so each picture knows which quarter of the texture it
// shows; looks differ in the middle of a tile only, and any of them may lie side by side.
#include "sampledata/art/art.h"
#include "sampledata/art/palette.h"

#include "sampledata/terrain.h"

#include <array>
#include <cmath>
#include <numbers>
#include <tuple>

namespace sampledata {

namespace {

constexpr int kSide = 32, kPeriod = 2 * kSide;
constexpr double kTurn = 2 * std::numbers::pi;

struct Colour {
    double red, green, blue;
};
constexpr Colour mix(const Colour& a, const Colour& b, double t) {
    return {a.red + (b.red - a.red) * t, a.green + (b.green - a.green) * t, a.blue + (b.blue - a.blue) * t};
}
constexpr Colour operator*(const Colour& colour, double light) {
    return {colour.red * light, colour.green * light, colour.blue * light};
}
double smooth(double low, double high, double value) {
    const double t = std::clamp((value - low) / (high - low), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

struct Theme {
    Colour sand, dunes, rock, mountain, spice;
};
// Rock has another hue than sand: it is told from it by that.
constexpr Theme kThemes[] = {
    {{0.82, 0.64, 0.41},
     {0.87, 0.69, 0.45},
     {0.62, 0.39, 0.22},
     {0.50, 0.30, 0.17},
     {0.73, 0.48, 0.27}}, // base
    {{0.76, 0.66, 0.43},
     {0.81, 0.72, 0.49},
     {0.42, 0.47, 0.25},
     {0.34, 0.38, 0.21},
     {0.66, 0.42, 0.22}}, // scrub
    {{0.63, 0.57, 0.51},
     {0.69, 0.63, 0.57},
     {0.41, 0.38, 0.42},
     {0.32, 0.30, 0.34},
     {0.70, 0.36, 0.18}}, // ash
    {{0.83, 0.85, 0.89},
     {0.90, 0.92, 0.95},
     {0.52, 0.58, 0.69},
     {0.42, 0.47, 0.58},
     {0.80, 0.48, 0.26}}, // frost
    {{0.84, 0.62, 0.38},
     {0.89, 0.68, 0.42},
     {0.64, 0.37, 0.21},
     {0.51, 0.29, 0.17},
     {0.79, 0.50, 0.27}}, // red rock
};

// --- Patterns that repeat every two cells ------------------------------------------------------------------

class Pattern {
public:
    template<class Value> explicit Pattern(Value value) : values_(kPeriod * kPeriod) {
        for (int y = 0; y < kPeriod; ++y)
            for (int x = 0; x < kPeriod; ++x)
                values_[static_cast<std::size_t>(y * kPeriod + x)] = static_cast<float>(value(x, y));
    }
    double at(int x, int y) const {
        return values_[static_cast<std::size_t>((y & (kPeriod - 1)) * kPeriod + (x & (kPeriod - 1)))];
    }
    // Positive where the ground, with this pattern as its height, looks towards the sun in the upper left.
    double light(int x, int y) const { return at(x + 1, y + 1) - at(x - 1, y - 1); }

private:
    std::vector<float> values_;
};

double grain(int x, int y, std::uint32_t seed) {
    return noise(x & (kPeriod - 1), y & (kPeriod - 1), seed);
}

double waves(double x, double y, int cells, std::uint32_t seed) {
    const double u = x * cells / kPeriod, v = y * cells / kPeriod;
    const int i = static_cast<int>(std::floor(u)), j = static_cast<int>(std::floor(v));
    const auto at = [&](int column, int row) {
        return noise((column % cells + cells) % cells, (row % cells + cells) % cells, seed);
    };
    const double a = smooth(0, 1, u - i), b = smooth(0, 1, v - j);
    return std::lerp(std::lerp(at(i, j), at(i + 1, j), a), std::lerp(at(i, j + 1), at(i + 1, j + 1), a), b);
}

// Plates of stone: how far a point is from the crack beside it, and how its plate is tinted.
struct Plate {
    double crack, tint;
};
Plate plateAt(int x, int y, int cells, std::uint32_t seed) {
    const double size = static_cast<double>(kPeriod) / cells;
    const double px = x + 2.5 * waves(x, y, 16, seed + 7), py = y + 2.5 * waves(x, y, 16, seed + 8);
    double nearest = 1e9, second = 1e9, tint = 0;
    const int column = static_cast<int>(std::floor(px / size)), row = static_cast<int>(std::floor(py / size));
    for (int j = row - 1; j <= row + 1; ++j) {
        for (int i = column - 1; i <= column + 1; ++i) {
            const int u = (i % cells + cells) % cells, v = (j % cells + cells) % cells;
            const double away = std::hypot(px - (i + 0.5 + 0.42 * noise(u, v, seed)) * size,
                                           py - (j + 0.5 + 0.42 * noise(u, v, seed + 1)) * size);
            if (away < nearest) {
                second = nearest;
                nearest = away;
                tint = noise(u, v, seed + 2);
            } else {
                second = std::min(second, away);
            }
        }
    }
    return {second - nearest, tint};
}

// Crests that wander and break off; dunes rise slowly towards them and fall off steeply behind.
double duneHeight(int x, int y) {
    const double bend = 0.30 * waves(x, y, 4, 31) + 0.10 * waves(x, y, 8, 32);
    const double phase = (1.0 * x + 2.0 * y) / kPeriod + bend, t = phase - std::floor(phase);
    const double size = smooth(-0.7, 0.6, waves(x, y, 3, 33));
    return (t < 0.66 ? smooth(0, 0.66, t) : 1 - smooth(0.66, 1, t)) * (0.25 + 0.75 * size);
}

// Boulders and needles of rock that lean on each other.
double cragHeight(int x, int y) {
    double height = 0;
    for (const auto& [cells, share, seed] : {std::tuple{4, 1.0, 50u}, std::tuple{10, 0.20, 54u}}) {
        const double size = static_cast<double>(kPeriod) / cells;
        const double px = x + 0.22 * size * waves(x, y, cells, seed + 3),
                     py = y + 0.22 * size * waves(x, y, cells, seed + 4);
        const int column = static_cast<int>(std::floor(px / size)),
                  row = static_cast<int>(std::floor(py / size));
        double best = 0;
        for (int j = row - 1; j <= row + 1; ++j) {
            for (int i = column - 1; i <= column + 1; ++i) {
                const int u = (i % cells + cells) % cells, v = (j % cells + cells) % cells;
                const double dx = (px - (i + 0.5 + 0.4 * noise(u, v, seed)) * size) / size,
                             dy = (py - (j + 0.5 + 0.4 * noise(u, v, seed + 1)) * size) / size;
                const double tall = 0.85 + 0.35 * noise(u, v, seed + 2);
                best = std::max(best, tall - 0.9 * std::max({std::abs(dx + 0.3 * dy), std::abs(dy),
                                                             0.8 * std::abs(dx - dy)}));
            }
        }
        height += share * best;
    }
    return height;
}

// Little heaps, the same in every cell.
double heapsInCell(int x, int y, std::uint32_t seed) {
    return waves(2 * x, 2 * y, 8, seed) + 0.7 * waves(2 * x, 2 * y, 16, seed + 1);
}

struct Patterns {
    Pattern swell{[](int x, int y) { return waves(x, y, 4, 1) + 0.5 * waves(x, y, 8, 2); }};
    Pattern ripples{[](int x, int y) {
        const double bend = 0.35 * waves(x, y, 4, 3) + 0.12 * waves(x, y, 8, 4);
        return std::sin(kTurn * ((3.0 * x + 11.0 * y) / kPeriod + bend));
    }};
    Pattern calm{[](int x, int y) { return smooth(-0.35, 0.45, waves(x, y, 4, 5)); }}; // 1: no ripples
    Pattern dunes{duneHeight};
    Pattern plates{[](int x, int y) {
        const Plate plate = plateAt(x, y, 5, 40);
        return 0.09 * plate.tint + 0.32 * smooth(0, 2.2, plate.crack) + 0.05 * waves(x, y, 32, 43);
    }};
    Pattern cracks{[](int x, int y) { return smooth(1.7, 0.5, plateAt(x, y, 5, 40).crack); }};
    Pattern wear{[](int x, int y) { return waves(x, y, 8, 44) + 0.6 * waves(x, y, 16, 45); }};
    Pattern crags{cragHeight};
    Pattern ragged{[](int x, int y) {
        return 0.13 * waves(x, y, 8, 21) + 0.09 * waves(x, y, 16, 22) + 0.03 * waves(x, y, 32, 23);
    }};
    Pattern drift{[](int x, int y) { return waves(x, y, 16, 60) + 0.7 * waves(x, y, 32, 61); }};
    // What the game lays down may lie anywhere: these repeat in every cell.
    Pattern heaps{[](int x, int y) { return heapsInCell(x, y, 288); }};
    Pattern fringe{[](int x, int y) {
        return 0.7 * waves(2 * x, 2 * y, 4, 166) + 0.7 * waves(2 * x, 2 * y, 8, 167) +
               0.35 * waves(2 * x, 2 * y, 16, 168);
    }};
};
const Patterns& patterns() {
    static const Patterns all;
    return all;
}

// --- Grounds ----------------------------------------------------------------------------------------------

// A place on the ground: inside its tile, and in the pattern.
struct Spot {
    int x, y;
    int patternX, patternY;
};

// 0 on the tile's rim, 1 in its middle.
double inside(const Spot& spot) {
    return smooth(0, 7, std::min({spot.x, spot.y, kSide - 1 - spot.x, kSide - 1 - spot.y}));
}

Colour texture(const Theme& theme, Ground ground, const Spot& spot, int look = 0) {
    const Patterns& all = patterns();
    const int x = spot.patternX, y = spot.patternY;
    const double own = look == 0 ? 0 : inside(spot);
    const double speck = grain(x, y, 70 + static_cast<std::uint32_t>(look));
    switch (ground) {
    case Ground::Sand: {
        const double calm = std::lerp(all.calm.at(x, y), look == 1 ? 1.0 : look == 2 ? 0.1 : 0.7, own);
        return theme.sand * (1 + 0.11 * all.swell.light(x, y) + 0.030 * (1 - calm) * all.ripples.light(x, y) +
                             0.022 * speck);
    }
    case Ground::Dunes: {
        const double light = std::lerp(all.dunes.light(x, y), 0.8 * all.dunes.light(x + 23, y + 37), own);
        return theme.dunes *
               (1 + std::clamp(0.85 * light, -0.26, 0.12) + 0.022 * all.ripples.light(x, y) + 0.018 * speck);
    }
    case Ground::Rock: {
        const double quiet = 1 - 0.7 * own * (look % 2);
        return theme.rock * (1 + 0.35 * quiet * all.plates.light(x, y) - 0.14 * quiet * all.cracks.at(x, y) +
                             0.045 * all.wear.at(x, y) + 0.03 * speck);
    }
    default:
        return theme.mountain * std::clamp(0.80 + 1.5 * all.crags.light(x, y) +
                                               0.30 * (all.crags.at(x, y) - 0.5) + 0.03 * speck,
                                           0.34, 1.6);
    }
}

template<class ColourAt> Frame painted(int place, ColourAt colourAt) {
    Frame tile{kSide, kSide, 0, 0, {}, {}};
    tile.rgb555.reserve(kSide * kSide);
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            const Colour colour = colourAt(Spot{x, y, x + kSide * (place & 1), y + kSide * (place >> 1)});
            // A little disorder hides the steps between the few colours there are.
            const double step = noise(x, y, 90) * 0.45 / 31;
            tile.rgb555.push_back(rgb(colour.red + step, colour.green + step, colour.blue + step));
        }
    }
    return tile;
}

// Stones that lie about; never on the rim.
void strew(Frame& tile, int count, std::uint32_t seed) {
    const auto shade = [&](int x, int y, double light) {
        std::uint16_t& pixel = tile.rgb555[static_cast<std::size_t>(y * kSide + x)];
        pixel =
            rgb((pixel >> 10) / 31.0 * light, (pixel >> 5 & 31) / 31.0 * light, (pixel & 31) / 31.0 * light);
    };
    for (int i = 0; i < count; ++i) {
        const int x = 15 + static_cast<int>(10 * noise(i, 1, seed)),
                  y = 15 + static_cast<int>(10 * noise(i, 2, seed));
        const int size = noise(i, 3, seed) > 0.3 ? 3 : 2;
        for (int j = 0; j < size; ++j) {
            for (int k = 0; k < size; ++k)
                shade(x + k, y + j, j + k == 0 ? 1.16 : j + k < size ? 0.94 : 0.74);
            shade(x + j + 1, y + size, 0.72); // its shadow
        }
        shade(x + size, y + size - 1, 0.74);
    }
}

// --- Where two grounds meet -------------------------------------------------------------------------------

// How far a point lies inside the upper ground, in tiles; negative outside. Straight rims run through the
// middle of a tile, and neighbours agree along their common edge.
double depthInside(int corners, const Spot& spot, int dx, int dy, double ragged) {
    const auto on = [&](int corner) { return corners >> corner & 1 ? 1.0 : 0.0; };
    const auto ease = [](double t) { return t * t * (3 - 2 * t); };
    const double u = ease((spot.x + dx + 0.5) / kSide), v = ease((spot.y + dy + 0.5) / kSide);
    const double cover = std::lerp(std::lerp(on(0), on(1), u), std::lerp(on(3), on(2), u), v);
    return -std::sin(std::asin(std::clamp(1 - 2 * cover, -1.0, 1.0)) / 3) +
           ragged * patterns().ragged.at(spot.patternX + dx, spot.patternY + dy);
}

Colour edgeColour(const Theme& theme, const TileEdge& edge, int corners, const Spot& spot) {
    const double here = depthInside(corners, spot, 0, 0, 1);
    const Colour lower = texture(theme, edge.lower, spot), upper = texture(theme, edge.upper, spot);
    if (edge.upper == Ground::Dunes) return mix(lower, upper, smooth(-0.3, 0.3, here));

    // The upper ground stands on a cliff. Seen from the south, its face shows where it looks south.
    const double riseX = depthInside(corners, spot, 3, 0, 0.7) - depthInside(corners, spot, -3, 0, 0.7),
                 riseY = depthInside(corners, spot, 0, 3, 0.7) - depthInside(corners, spot, 0, -3, 0.7);
    const double steep = std::max(std::hypot(riseX, riseY), 0.02);
    const double south = std::max(-riseY / steep, 0.0), sun = (riseX + riseY) / steep * 0.7071;
    const bool high = edge.upper == Ground::Mountain;
    const double face = (high ? 0.07 : 0.05) + (high ? 0.30 : 0.16) * south;
    if (here > 0) return upper * (1 + smooth(0.07, 0.015, here) * (0.20 + 0.14 * sun));

    const Patterns& all = patterns();
    const double down = -here / face; // 0 at the rim, 1 at the foot
    if (down < 1) {
        const double ribs = all.drift.at(spot.patternX * 2, spot.patternY / 2);
        const double strata = std::sin(down * 8 + 2.5 * all.wear.at(spot.patternX, spot.patternY));
        const Colour stone = mix(theme.rock, theme.mountain, high ? 0.7 : 0.25);
        return stone *
               ((high ? 0.74 : 0.84) + 0.34 * sun + 0.16 * south - 0.20 * down + 0.07 * strata + 0.13 * ribs);
    }
    // Its shadow falls to the lower right; rubble lies at its foot.
    const double away = (-here - face) / (high ? 0.26 : 0.18);
    const double shadow = std::clamp(0.3 - 1.1 * sun, 0.0, 1.0) * (1 - smooth(0.2, 1, away));
    const double rubble = all.drift.at(spot.patternX, spot.patternY) > 0.5 + 0.9 * away ? 0.85 : 1.0;
    return lower * (1 - (high ? 0.38 : 0.28) * shadow) * rubble;
}

// --- What the game lays down ------------------------------------------------------------------------------

// How far a point of a thin tile lies inside the field, in pixels. The field ends a quarter of a tile before
// neighbours that hold none; its corners are round.
double spiceDepth(std::uint8_t neighbours, double x, double y) {
    constexpr double kRim = 8;
    const auto on = [&](int bits) { return (neighbours & bits) == bits; };
    double depth = kSide;
    for (const auto& [beside, above, diagonal] :
         {std::tuple{8, 2, 1}, std::tuple{16, 2, 4}, std::tuple{8, 64, 32}, std::tuple{16, 64, 128}}) {
        const double u = (beside == 8 ? x : kSide - x) - kRim, v = (above == 2 ? y : kSide - y) - kRim;
        if (on(beside | above)) {
            if (!on(diagonal)) depth = std::min(depth, std::hypot(u + kRim, v + kRim) - kRim);
        } else if (on(beside) || on(above)) {
            depth = std::min(depth, on(beside) ? v : u);
        } else {
            const double width = kSide / (on(8 + 16 - beside) ? 1 : 2) - kRim,
                         height = kSide / (on(2 + 64 - above) ? 1 : 2) - kRim;
            const double away = std::hypot(std::max(1 - u / width, 0.0), std::max(1 - v / height, 0.0));
            depth = std::min(depth, (1 - away) * std::min(width, height));
        }
    }
    return depth;
}

// The resource covers the sand like a red dust that thins out at its edge; where it is thick it is darker.
// Any of its tiles may lie beside any other, so on their rims all are alike.
Colour spiceColour(const Theme& theme, double depth, bool thick, std::uint32_t look, const Spot& spot) {
    const Patterns& all = patterns();
    const int x = spot.x, y = spot.y;
    const double fringe = all.fringe.at(x, y), cover = smooth(-4, 6, depth + 5 * fringe);
    const double speckled = smooth(-0.25, 0.25, cover - 0.5 - 0.42 * grain(x, y, 66)); // grain by grain
    // 0 on the rim. Thick dust and thin meet in a ragged line.
    const double own = smooth(0, thick ? std::max(5 + 7 * fringe, 2.0) : 2.5,
                              std::min({x, y, kSide - 1 - x, kSide - 1 - y}));
    const double heaps = std::lerp(all.heaps.at(x, y), heapsInCell(x, y, 80 + 2 * look), thick ? own : 0);
    const double rich =
        smooth(-1.6, 1.6, heaps + (thick ? 0.8 : -0.45) * own + 0.3 * grain(x, y, 67 + 100 * look));
    const double glint = grain(x, y, 64 + 100 * look) > 0.95 ? 0.18 : 0;
    const Colour spice = theme.spice * (std::lerp(1.14, 0.87, rich) + 0.04 * all.heaps.light(x, y) +
                                        0.06 * grain(x, y, 65 + 100 * look) + glint);
    Colour sand{}; // the mean of what may lie beside it
    for (int place = 0; place < kBlock; ++place) {
        const Spot there{x, y, x + kSide * (place & 1), y + kSide * (place >> 1)};
        sand = mix(sand, texture(theme, Ground::Sand, there), 1.0 / (place + 1));
    }
    return mix(sand, spice, std::lerp(cover, speckled, 0.7) * 0.93);
}

Colour concreteColour(const Spot& spot, std::uint32_t look) {
    const int x = spot.x & 15, y = spot.y & 15;
    const double joint = x == 15 || y == 15 ? -0.20 : x == 0 || y == 0 ? 0.09 : 0;
    const double slab = 0.035 * noise(spot.x / 16, spot.y / 16, 41 + look);
    const double stain =
        0.05 * noise(spot.x * 0.15, spot.y * 0.15, 42 + look) + 0.025 * grain(spot.x, spot.y, 43 + look);
    return Colour{0.63, 0.60, 0.56} * (1 + joint + slab + stain);
}

} // namespace

std::vector<Frame> groundTiles(TileSet set) {
    const Theme& theme = kThemes[static_cast<std::size_t>(set)];
    std::vector<Frame> tiles(
        kTileCount, painted(0, [&](const Spot& spot) { return texture(theme, Ground::Sand, spot); }));
    const auto put = [&](int number, int place, const auto& colourAt) {
        return tiles[static_cast<std::size_t>(number)] = painted(place, colourAt);
    };
    const auto plain = [&](const auto& numbers, Ground ground, int stones) {
        for (int i = 0; i < std::ssize(numbers); ++i) {
            const int number = numbers[static_cast<std::size_t>(i)], look = i / kBlock;
            put(number, i % kBlock, [&](const Spot& spot) { return texture(theme, ground, spot, look); });
            strew(tiles[static_cast<std::size_t>(number)], look == 0 ? 0 : stones * look,
                  static_cast<std::uint32_t>(number));
        }
    };
    plain(kSandTiles, Ground::Sand, 1);
    plain(kDuneTiles, Ground::Dunes, 0);
    plain(kRockTiles, Ground::Rock, 3);
    plain(kMountainTiles, Ground::Mountain, 0);
    for (const TileEdge& edge : kTileEdges) {
        for (int i = 0; i < 16 * kBlock; ++i)
            put(edge.first + i, i / 16,
                [&](const Spot& spot) { return edgeColour(theme, edge, i % 16, spot); });
    }

    for (std::uint32_t look = 0; look < kThickSpiceTiles.size(); ++look)
        put(kThickSpiceTiles[look], 0,
            [&](const Spot& spot) { return spiceColour(theme, kSide, true, look, spot); });
    tiles[kMarkedThickSpice] = tiles[kThickSpiceTiles.front()];
    for (const SpiceTile& tile : kThinSpiceTiles)
        put(tile.tile, 0, [&](const Spot& spot) {
            return spiceColour(theme, spiceDepth(tile.neighbours, spot.x + 0.5, spot.y + 0.5), false, 0,
                               spot);
        });

    for (std::uint32_t look = 0; look < kConcreteTiles.size(); ++look)
        put(kConcreteTiles[look], 0, [&](const Spot& spot) { return concreteColour(spot, look); });
    for (std::uint32_t look = 0; look < kBrokenConcreteTiles.size(); ++look) {
        put(kBrokenConcreteTiles[look], 0, [&](const Spot& spot) {
            const double whole = noise(spot.x * 0.16, spot.y * 0.16, 60 + look) +
                                 0.4 * noise(spot.x * 0.5, spot.y * 0.5, 70 + look) +
                                 0.6 * (inside(spot) - 0.6);
            if (whole < 0.1) return texture(theme, Ground::Rock, spot);
            return concreteColour(spot, look) * (whole < 0.18 ? 0.7 : 0.92);
        });
    }
    for (const Apron& apron : kAprons) {
        for (int i = 0; i < apron.columns; ++i) {
            for (const int row : {0, 1}) {
                put((row == 0 ? apron.upperRow : apron.lowerRow) + i, 0, [&](const Spot& spot) {
                    // A paved yard with tracks worn into it; its southern rim fades into the ground.
                    const double worn = std::abs(std::abs(spot.x - 15.5) - 8) < 3 ? 0.90 : 1;
                    const Colour paved = concreteColour(spot, 3) * (worn * (apron.onConcrete ? 1 : 0.95));
                    const double rim = row == 1 && !apron.onConcrete
                                           ? smooth(21, 29, spot.y + 4 * patterns().drift.at(spot.x, spot.y))
                                           : 0;
                    return mix(paved, texture(theme, Ground::Rock, spot), rim);
                });
            }
        }
    }
    return tiles;
}

} // namespace sampledata
