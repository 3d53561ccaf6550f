// The ground. Textures repeat every tile and meet at its edges; looks differ in the middle only.
#include "sampledata/art/art.h"
#include "sampledata/art/palette.h"

#include "sampledata/terrain.h"

#include <array>
#include <cmath>
#include <numbers>

namespace sampledata {

namespace {

constexpr int kSide = 32;
constexpr double kTurn = 2 * std::numbers::pi;

struct Colour {
    double red, green, blue;
};
Colour mix(const Colour& a, const Colour& b, double t) {
    return {std::lerp(a.red, b.red, t), std::lerp(a.green, b.green, t), std::lerp(a.blue, b.blue, t)};
}
Colour operator*(const Colour& colour, double light) {
    return {colour.red * light, colour.green * light, colour.blue * light};
}

struct Theme {
    Colour sand, dunes, rock, mountain, spice;
};
constexpr Theme kThemes[] = {
    {{0.80, 0.62, 0.40},
     {0.87, 0.70, 0.47},
     {0.56, 0.38, 0.25},
     {0.40, 0.27, 0.19},
     {0.72, 0.35, 0.12}}, // base
    {{0.74, 0.64, 0.42},
     {0.80, 0.72, 0.50},
     {0.42, 0.44, 0.27},
     {0.29, 0.31, 0.20},
     {0.70, 0.38, 0.12}}, // green rock
    {{0.60, 0.55, 0.50},
     {0.68, 0.63, 0.57},
     {0.40, 0.36, 0.35},
     {0.26, 0.23, 0.23},
     {0.62, 0.30, 0.14}}, // ash
    {{0.82, 0.84, 0.88},
     {0.90, 0.91, 0.94},
     {0.56, 0.58, 0.66},
     {0.40, 0.42, 0.50},
     {0.74, 0.44, 0.24}}, // frost
    {{0.82, 0.61, 0.37},
     {0.89, 0.69, 0.44},
     {0.58, 0.36, 0.23},
     {0.42, 0.25, 0.17},
     {0.73, 0.33, 0.10}}, // the usual
};

// Noise that repeats every tile.
double grain(double x, double y, int cells, std::uint32_t seed) {
    const double u = x * cells / kSide, v = y * cells / kSide;
    const auto at = [&](int i, int j) {
        return noise((i % cells + cells) % cells, (j % cells + cells) % cells, seed);
    };
    const int i = static_cast<int>(std::floor(u)), j = static_cast<int>(std::floor(v));
    const auto ease = [](double t) { return t * t * (3 - 2 * t); };
    return std::lerp(std::lerp(at(i, j), at(i + 1, j), ease(u - i)),
                     std::lerp(at(i, j + 1), at(i + 1, j + 1), ease(u - i)), ease(v - j));
}

// 0 on the tile's rim, 1 in its middle.
double inside(int x, int y) {
    const double u = (x + 0.5) / kSide, v = (y + 0.5) / kSide;
    return std::min(1.0, 5 * std::min({u, v, 1 - u, 1 - v}));
}

Colour texture(const Theme& theme, Ground ground, int x, int y, std::uint32_t look) {
    const double own = look == 0 ? 0 : inside(x, y);
    const auto varied = [&](int cells, std::uint32_t seed) {
        return std::lerp(grain(x, y, cells, seed), grain(x, y, cells, seed + 100 * look), own);
    };
    switch (ground) {
    case Ground::Sand: return theme.sand * (1 + 0.045 * varied(4, 1) + 0.035 * varied(16, 2));
    case Ground::Dunes: {
        const double bend = 1.1 * varied(2, 3);
        const double wave = std::sin(kTurn * (2.0 * y + 1.0 * x) / kSide + bend);
        return theme.dunes * (1 + 0.075 * wave + 0.03 * varied(16, 4));
    }
    case Ground::Rock: {
        const double crack = std::abs(varied(5, 5));
        return theme.rock * (1 + 0.12 * varied(8, 6) + 0.06 * varied(16, 7) - (crack < 0.05 ? 0.22 : 0));
    }
    default: {
        // Lit from the west, as everything is.
        const double slope =
            varied(5, 8) - std::lerp(grain(x + 2, y + 1, 5, 8), grain(x + 2, y + 1, 5, 8 + 100 * look), own);
        return theme.mountain * (1 + 1.1 * slope + 0.12 * varied(16, 9));
    }
    }
}

Frame painted(const auto& colourAt) {
    Frame tile{kSide, kSide, 0, 0, {}, {}};
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            const Colour colour = colourAt(x, y);
            // A little disorder hides the steps between the few colours there are.
            const double step = ((x * 5 + y * 3) % 8 - 3.5) / 8 / 31;
            tile.rgb555.push_back(rgb(colour.red + step, colour.green + step, colour.blue + step));
        }
    }
    return tile;
}

// Where two grounds meet: the higher one stands above the lower, with a lit and a shaded rim.
Colour edgeColour(const Theme& theme, const TileEdge& edge, int corners, int x, int y, std::uint32_t look) {
    const auto cover = [&](double px, double py) {
        const auto on = [&](int corner) { return corners >> corner & 1 ? 1.0 : 0.0; };
        const double u = (px + 0.5) / kSide, v = (py + 0.5) / kSide;
        const double ragged = 0.16 * grain(px, py, 4, 21) + 0.07 * grain(px, py, 10, 22);
        return std::lerp(std::lerp(on(0), on(1), u), std::lerp(on(3), on(2), u), v) + ragged;
    };
    const double here = cover(x, y);
    const bool up = here > 0.5;
    Colour colour = texture(theme, up ? edge.upper : edge.lower, x, y, look);
    if (edge.upper == Ground::Dunes)
        return mix(texture(theme, edge.lower, x, y, look), texture(theme, edge.upper, x, y, look),
                   std::clamp((here - 0.3) * 2.5, 0.0, 1.0));
    const double fall =
        cover(x + 2, y - 1) - cover(x - 2, y + 1); // rises towards the east: the rim looks west
    if (std::abs(here - 0.5) < 0.09) return colour * (fall > 0 ? 1.25 : 0.62);
    if (!up && here > 0.32 && fall < 0) colour = colour * 0.8; // in its shadow
    return colour;
}

Colour spiceColour(const Theme& theme, double amount, int x, int y) {
    const double speckle = grain(x, y, 16, 31) + 0.6 * grain(x, y, 6, 32);
    const Colour sand = texture(theme, Ground::Sand, x, y, 0);
    return mix(sand, theme.spice * (1 + 0.25 * speckle), std::clamp(amount + 0.25 * speckle, 0.0, 1.0));
}

// How thick thin spice lies: in full towards neighbours that hold spice, nothing towards the others.
double thinSpice(std::uint8_t neighbours, int x, int y) {
    const auto on = [&](int bits) { return (neighbours & bits) == bits ? 1.0 : 0.0; };
    const double grid[3][3] = {{on(1 | 2 | 8), on(2), on(2 | 4 | 16)},
                               {on(8), 1, on(16)},
                               {on(8 | 32 | 64), on(64), on(16 | 64 | 128)}};
    const double u = (x + 0.5) / kSide * 2, v = (y + 0.5) / kSide * 2;
    const int i = std::min(static_cast<int>(u), 1), j = std::min(static_cast<int>(v), 1);
    return std::lerp(std::lerp(grid[j][i], grid[j][i + 1], u - i),
                     std::lerp(grid[j + 1][i], grid[j + 1][i + 1], u - i), v - j);
}

Colour concreteColour(int x, int y, std::uint32_t look) {
    const bool joint = x == 0 || y == 0 || x == 16 || y == 16;
    const bool lit = x == 1 || y == 1 || x == 17 || y == 17;
    const double stain =
        0.05 * noise(x * 0.2, y * 0.2, 40 + look) + 0.03 * noise(x * 0.9, y * 0.9, 50 + look);
    return Colour{0.60, 0.57, 0.53} * ((joint ? 0.7 : lit ? 1.12 : 1.0) + stain);
}

} // namespace

std::vector<Frame> groundTiles(TileSet set) {
    const Theme& theme = kThemes[static_cast<std::size_t>(set)];
    std::vector<Frame> tiles(kTileCount,
                             painted([&](int x, int y) { return texture(theme, Ground::Sand, x, y, 0); }));
    const auto put = [&](int number, const auto& colourAt) {
        tiles[static_cast<std::size_t>(number)] = painted(colourAt);
    };
    const auto plain = [&](const auto& numbers, Ground ground) {
        for (std::uint32_t look = 0; look < numbers.size(); ++look)
            put(numbers[look], [&](int x, int y) { return texture(theme, ground, x, y, look); });
    };
    plain(kSandTiles, Ground::Sand);
    plain(kDuneTiles, Ground::Dunes);
    plain(kRockTiles, Ground::Rock);
    plain(kMountainTiles, Ground::Mountain);
    for (const TileEdge& edge : kTileEdges) {
        for (int i = 0; i < 16 * kEdgeLooks; ++i)
            put(edge.first + i, [&](int x, int y) {
                return edgeColour(theme, edge, i % 16, x, y, static_cast<std::uint32_t>(i / 16));
            });
    }
    for (const int number : kThickSpiceTiles)
        put(number,
            [&](int x, int y) { return spiceColour(theme, 0.92, x, y) * (0.96 - 0.05 * inside(x, y)); });
    put(kMarkedThickSpice,
        [&](int x, int y) { return spiceColour(theme, 0.92, x, y) * (0.96 - 0.05 * inside(x, y)); });
    for (const SpiceTile& tile : kThinSpiceTiles)
        put(tile.tile,
            [&](int x, int y) { return spiceColour(theme, 0.85 * thinSpice(tile.neighbours, x, y), x, y); });
    for (std::uint32_t look = 0; look < kConcreteTiles.size(); ++look)
        put(kConcreteTiles[look], [&](int x, int y) { return concreteColour(x, y, look); });
    for (std::uint32_t look = 0; look < kBrokenConcreteTiles.size(); ++look) {
        put(kBrokenConcreteTiles[look], [&](int x, int y) {
            const double whole = noise(x * 0.16, y * 0.16, 60 + look) +
                                 0.4 * noise(x * 0.5, y * 0.5, 70 + look) + 0.6 * (inside(x, y) - 0.6);
            return whole > 0.1 ? concreteColour(x, y, look) * (whole < 0.18 ? 0.7 : 0.92)
                               : texture(theme, Ground::Rock, x, y, 0);
        });
    }
    for (const Apron& apron : kAprons) {
        for (int i = 0; i < apron.columns; ++i) {
            for (const int row : {0, 1}) {
                put((row == 0 ? apron.upperRow : apron.lowerRow) + i, [&](int x, int y) {
                    // A paved yard with tracks worn into it; its southern rim fades into the ground.
                    const double worn = std::abs(std::abs(x - 15.5) - 8) < 3 ? 0.86 : 1;
                    const Colour paved = concreteColour(x, y, 3) * (worn * (apron.onConcrete ? 1 : 0.92));
                    const double rim = row == 1 && !apron.onConcrete
                                           ? std::clamp((y - 22 + 4 * grain(x, y, 6, 80)) / 6, 0.0, 1.0)
                                           : 0;
                    return mix(paved, texture(theme, Ground::Rock, x, y, 0), rim);
                });
            }
        }
    }
    return tiles;
}

} // namespace sampledata
