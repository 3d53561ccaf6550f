/*
 * Builds a pack of ground clutter from numbers alone: textures as PNG, models as GLB, and
 * clutter.ini, the list that names them. writeClutterPack paints the pictures, then passes each
 * shape to a local helper that writes the model, a coarser one where it is given, and adds a line
 * to the list, which goes out last. Shapes and pictures take their irregularity from one hash,
 * chance, and not from a random generator, so the same seeds give the same shapes and pictures on
 * each run.
 */
#include "sampledata/clutter.h"

#include "sampledata/art/solid.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/glb_writer.h"
#include "sampledata/writers/png_writer.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <string>

namespace sampledata {

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kWide = 16; // half a piece: each is one cell wide, and scaled by who places it

// Hashes two numbers to a value from 0 to 1, both ends included: 16 bits of the hash over 65535.
// It keeps no state, so whoever asks for the same pair gets the same value, and neighbouring faces
// or cells agree on the points they share.
double chance(std::uint32_t x, std::uint32_t y) {
    std::uint32_t h = x * 0x9E3779B1u ^ (y + 0x7F4A7C15u) * 0x85EBCA77u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    return static_cast<double>((h ^ h >> 13) & 0xffff) / 0xffff;
}

// --- Shapes ------------------------------------------------------------------------------------------------

// A stone: rings of points around an axis, each pushed in or out by chance, closed on top.
Solid stone(std::uint32_t seed, Vec middle, double radius, double height, int sides, double ragged) {
    constexpr int kRings = 4;
    // The first ring lies 0.12 of the height below the middle, so the open underside is sunk in
    // the ground. The last has no width: its points fall on the axis and close the top.
    constexpr double kOut[kRings] = {1, 0.94, 0.66, 0}, kUp[kRings] = {-0.12, 0.38, 0.84, 1};
    const auto at = [&](int side, int ring) {
        // The side after the last wraps to column 0, so the last face ends on the very points
        // where the first began. The push only goes inwards: with ragged at 0.35 a point keeps
        // 0.65 to 1 of the radius. The angle strays by at most 0.4 of a side, so columns never
        // change places.
        const auto column = static_cast<std::uint32_t>(side % sides);
        const double push = 1 - ragged * chance(seed + column, static_cast<std::uint32_t>(ring) / 2),
                     angle = kTurn * (column + 0.4 * chance(seed, column)) / sides;
        return middle + Vec{std::cos(angle) * radius * push * kOut[ring],
                            std::sin(angle) * radius * push * kOut[ring],
                            height * kUp[ring] * (1 - 0.2 * ragged * chance(column, seed + 7))};
    };
    Solid solid;
    for (int side = 0; side < sides; ++side)
        for (int ring = 0; ring + 1 < kRings; ++ring)
            solid.quad(at(side, ring), at(side + 1, ring), at(side + 1, ring + 1), at(side, ring + 1),
                       Finish::Sand);
    return solid;
}

Solid stones(std::uint32_t seed, int count, double radius, double height, int sides) {
    Solid solid;
    for (int i = 0; i < count; ++i) {
        const auto k = static_cast<std::uint32_t>(i);
        // Steps of 2.4 radians, close to the golden angle, keep stones from lining up, and the
        // square root spreads them evenly over the area. For 9 stones of radius 3.6 the middles
        // lie 2.9 to 12.1 out, so the outermost still ends inside kWide.
        const double angle = 2.4 * i + 0.8 * chance(seed, k), size = 0.55 + 0.45 * chance(seed + k, 3),
                     away = (kWide - radius) * std::sqrt((i + 0.5) / count); // all over the piece
        solid.add(stone(seed + 31 * k, {std::cos(angle) * away, std::sin(angle) * away, 0}, radius * size,
                        height * size, sides, 0.35));
    }
    return solid;
}

// Dry blades or twigs that grow apart; each is a thin leaf seen from both sides.
Solid plant(std::uint32_t seed, int count, double height, double lean, double wide) {
    Solid solid;
    for (int i = 0; i < count; ++i) {
        const auto k = static_cast<std::uint32_t>(i);
        const double angle = kTurn * (i + 0.8 * chance(seed, k)) / count,
                     tall = height * (0.55 + 0.45 * chance(k, seed)),
                     out = lean * (0.5 + 0.5 * chance(seed + k, 5));
        // across is level and at right angles to way; wide is thus half the width of a leaf.
        const Vec way{std::cos(angle), std::sin(angle)}, across{-way.y * wide, way.x * wide};
        // At 0.65 of its height a leaf has gone only 0.45 of the way out, so it rises steeply and
        // then bends over.
        const Vec foot = way * 1.5, bend = way * (0.45 * out) + Vec{0, 0, 0.65 * tall},
                  tip = way * out + Vec{0, 0, tall};
        solid.quad(foot - across, foot + across, bend + across, bend - across, Finish::Sand);
        solid.quad(bend - across, bend + across, tip + across * 0.2, tip - across * 0.2, Finish::Sand);
    }
    return solid;
}

// The first two tubes form the stem: the second starts at the point and thickness where the first
// ends. Move both together, or the stem breaks.
Solid branch() {
    Solid solid;
    solid.tube({-15, -2, 1.5}, {1, 1, 3}, 2.2, 1.7, Finish::Sand, 6);
    solid.tube({1, 1, 3}, {15, -4, 1.5}, 1.7, 0.7, Finish::Sand, 6);
    solid.tube({-3, 0, 3}, {5, 10, 5}, 1.2, 0.4, Finish::Sand, 5);
    solid.tube({4, 0, 3}, {10, -11, 6}, 1, 0.3, Finish::Sand, 5);
    return solid;
}

Solid scrap() {
    Solid solid;
    solid.box({-14, -8, -1}, {4, 6, 1.6}, Finish::Sand, 0.3);
    solid.tube({-6, 2, 2}, {13, 8, 4}, 2.6, 2.6, Finish::Sand, 8);
    solid.box({3, -12, 0}, {9, -3, 6}, Finish::Sand, 0.5);
    solid.box({-11, -5, 1}, {-6, 0, 5}, Finish::Sand, 0.4);
    return solid;
}

// --- Pictures ----------------------------------------------------------------------------------------------

// Smooth noise that repeats after the picture's width.
double noise(int x, int y, int cell, std::uint32_t seed, int size) {
    // The corners wrap by count, so with cells of 32 in 128 the fourth cell blends back into the
    // first. This needs a cell that divides size and coordinates that are not negative.
    const int count = size / cell, ix = x / cell, iy = y / cell;
    const auto smooth = [](double t) { return t * t * (3 - 2 * t); };
    const double tx = smooth(static_cast<double>(x % cell) / cell),
                 ty = smooth(static_cast<double>(y % cell) / cell);
    const auto corner = [&](int i, int j) {
        return chance(static_cast<std::uint32_t>((ix + i) % count) + seed,
                      static_cast<std::uint32_t>((iy + j) % count));
    };
    return std::lerp(std::lerp(corner(0, 0), corner(1, 0), tx), std::lerp(corner(0, 1), corner(1, 1), tx),
                     ty);
}

struct Grain {
    const char* file;
    std::uint32_t seed;
    double red, green, blue;
    int along, across; // cells of the noise; long fibres where they differ
};

std::vector<std::uint8_t> picture(const Grain& grain) {
    constexpr int kSize = 128;
    Picture result(kSize, kSize);
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) {
            // Dividing by along stretches the fine noise in x: for wood, 4 to 1, a cell of 8
            // covers 32 pixels across and 8 down.
            const double wide = noise(x, y, 32, grain.seed, kSize),
                         fine = noise(x * grain.across / grain.along % kSize, y, 8, grain.seed + 50, kSize),
                         speck = chance(static_cast<std::uint32_t>(x),
                                        static_cast<std::uint32_t>(y) + grain.seed);
            // Runs from 0.62 to 1.38, so a tint above 184 can pass 255; the clamp keeps the
            // conversion to a byte defined.
            const double shade = 0.62 + 0.34 * wide + 0.3 * fine + 0.12 * speck;
            std::uint8_t* pixel = result.at(x, y);
            pixel[0] = static_cast<std::uint8_t>(std::clamp(grain.red * shade, 0.0, 255.0));
            pixel[1] = static_cast<std::uint8_t>(std::clamp(grain.green * shade, 0.0, 255.0));
            pixel[2] = static_cast<std::uint8_t>(std::clamp(grain.blue * shade, 0.0, 255.0));
            pixel[3] = 255;
        }
    return pngFile(result);
}

} // namespace

void writeClutterPack(const std::filesystem::path& folder) {
    constexpr Grain kGrains[] = {{"stone.png", 1, 150, 140, 130, 1, 1},
                                 {"wood.png", 2, 130, 110, 90, 4, 1},
                                 {"plant.png", 3, 176, 158, 98, 2, 1},
                                 {"rust.png", 4, 128, 92, 70, 1, 1}};
    for (const Grain& grain : kGrains) writeFile(folder / grain.file, picture(grain));
    std::string list =
        "# Ground clutter of the sample game\n"
        "layer 0 stone.png\nlayer 1 wood.png wood\nlayer 2 plant.png plant\nlayer 3 rust.png metal\n";
    // Writes one model and its line in the list, such as "piece slab 0 slab 0.16". The layer is
    // the number given to a picture at the head of the list, so the two must agree.
    const auto piece = [&](const std::string& name, int layer, const char* kind, const char* height,
                           Solid full, Solid simple = {}) {
        writeFile(folder / (name + ".glb"), glbFile({{name, -1, {}, std::move(full)}}, true));
        if (!simple.faces.empty())
            writeFile(folder / (name + "_lod1.glb"), glbFile({{name, -1, {}, std::move(simple)}}, true));
        list += "piece " + name + " " + std::to_string(layer) + " " + kind + " " + height + "\n";
    };
    piece("pebble_a", 0, "pebble", "0.5", stone(11, {}, kWide, 16, 7, 0.35),
          stone(11, {}, kWide, 16, 5, 0.35));
    piece("pebble_b", 0, "pebble", "0.4", stone(23, {}, kWide, 13, 6, 0.45),
          stone(23, {}, kWide, 13, 5, 0.45));
    // The coarse version has fewer stones with fewer sides, each slightly larger, to cover about
    // the same ground.
    piece("gravel_a", 0, "gravel", "0.14", stones(31, 9, 3.6, 4.5, 5), stones(31, 6, 3.8, 4.5, 4));
    piece("gravel_b", 0, "gravel", "0.12", stones(47, 12, 3, 3.8, 5), stones(47, 7, 3.2, 3.8, 4));
    piece("slab", 0, "slab", "0.16", stone(53, {}, kWide, 5, 7, 0.3), stone(53, {}, kWide, 5, 5, 0.3));
    // Here 7 blades of 1.2 stand in for 13 of 0.8.
    piece("tuft", 2, "tuft", "0.8", plant(61, 13, 26, 12, 0.8), plant(61, 7, 26, 12, 1.2));
    piece("boulder_a", 0, "boulder", "0.7", stone(71, {}, kWide, 22, 9, 0.4),
          stone(71, {}, kWide, 22, 6, 0.4));
    piece("boulder_b", 0, "boulder", "0.55", stone(83, {}, kWide, 17, 8, 0.5),
          stone(83, {}, kWide, 17, 6, 0.5));
    piece("rubble", 0, "rubble", "0.28", stones(97, 8, 6, 9, 6), stones(97, 6, 6, 9, 4));
    piece("shrub", 2, "shrub", "0.7", plant(101, 22, 22, 15, 0.9), plant(101, 11, 22, 15, 1.5));
    // No simple shape is passed for these two, so they get no _lod1 file.
    piece("deadwood", 1, "deadwood", "0.2", branch());
    piece("scrap", 3, "scrap", "0.2", scrap());
    writeFile(folder / "clutter.ini", list);
}

} // namespace sampledata
