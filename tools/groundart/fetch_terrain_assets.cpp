// Makes the materials and rocks of the designed ground: fetch_terrain_assets FOLDER
#include "groundart/ground_material.h"
#include "sampledata/art/solid.h"
#include "sampledata/parallel.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/glb_writer.h"

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <functional>
#include <numbers>
#include <random>
#include <string>

using groundart::GroundMaterial;
using sampledata::Solid;
using sampledata::Vec;

namespace {

// Writes two sets of files under one folder: JPEG pictures of ground materials, and rock models as
// GLB files, each with a JPEG of its surface. writeAll makes one job for each material and a
// single one for all the rocks, then runs them together. The materials come from groundMaterial,
// while rock builds its shapes here from a seed, a size and a number of cutting planes. Each job
// writes to paths of its own, so the order in which they finish does not matter.
constexpr int kSize = 1024;

// The folder is the name on disk and kind is what groundMaterial is asked for. They differ only
// for "torvs", which gets ripples.
struct Material {
    const char *folder, *kind;
    double worldSize; // as the game lays them out
};
constexpr Material kMaterials[] = {
    {"sand", "sand", 224},  {"torvs", "ripples", 150}, {"rock", "rock", 150},        {"cliff", "cliff", 120},
    {"rough", "rough", 80}, {"spice", "spice", 60},    {"concrete", "concrete", 72}, {"crag", "crag", 44}};

// Pixels must hold kSize * kSize * channels bytes, row after row.
void writeJpg(const std::filesystem::path& path, const void* pixels, int channels) {
    std::vector<std::uint8_t> file;
    // stb hands over the file in pieces and this adds each to the end. It takes a plain function
    // pointer, so the lambda captures nothing and gets the vector through the void pointer.
    const auto add = [](void* to, void* data, int size) {
        const auto* bytes = static_cast<const std::uint8_t*>(data);
        static_cast<std::vector<std::uint8_t>*>(to)->insert(
            static_cast<std::vector<std::uint8_t>*>(to)->end(), bytes, bytes + size);
    };
    stbi_write_jpg_to_func(add, &file, kSize, kSize, channels, pixels, 92);
    sampledata::writeFile(path, file);
}

// A stone with flat sides: what is left between planes that cut a ball, and a little rubbed off.
Solid rock(unsigned seed, Vec size, int planes) {
    std::mt19937 random(seed);
    // Gives 0 to 1 with both ends included. The generator's numbers are fixed by the C++ standard
    // while those of its distributions are not, so a seed gives the same draws with any library.
    const auto chance = [&] { return static_cast<double>(random() & 0xffff) / 0xffff; };
    struct Plane {
        Vec way;
        double away;
    };
    std::vector<Plane> cuts;
    for (int i = 0; i < planes; ++i) { // all around, with a few on top
        // The height of the direction sinks from 1 to -0.5 as i grows, so no cut faces steeply
        // down: with 13 planes the first lies between 0.88 and 1. Turning by about 2.4 radians
        // each time keeps neighbours in the list far apart around the stone. The third value
        // brings the direction to length 1, and max keeps rounding from putting a negative number
        // under the root.
        const double up = 1 - 1.5 * (i + chance()) / planes, turn = 2.4 * i + 1.2 * chance(),
                     out = std::sqrt(std::max(1 - up * up, 0.0));
        // The distance lies between 0.68 and 0.92, inside the ball of radius 1, so every plane
        // takes something off it.
        cuts.push_back({{out * std::cos(turn), out * std::sin(turn), up}, 0.68 + 0.24 * chance()});
    }
    constexpr int kSides = 18, kRings = 9;
    const auto at = [&](int side, int ring) {
        // Side 18 wraps to side 0, so the last column of faces ends on exactly the points where
        // the first began. Rise starts 0.35 radians below the middle and ends straight up, which
        // leaves the stone open underneath.
        const double turn = 2 * std::numbers::pi * (side % kSides) / kSides,
                     rise = -0.35 + (std::numbers::pi / 2 + 0.35) * ring / kRings;
        const Vec way{std::cos(rise) * std::cos(turn), std::cos(rise) * std::sin(turn), std::sin(rise)};
        double away = 1;
        // A ray from the centre meets a plane at away / facing, and the nearest plane wins. With
        // 0.8 away, a facing of 0.9 cuts at 0.89, but 0.5 gives 1.6 and the ball's own 1 stays.
        // Planes seen edge-on or from behind are left out, as they would give huge or negative
        // distances.
        for (const Plane& cut : cuts)
            if (const double facing = dot(way, cut.way); facing > 0.1)
                away = std::min(away, cut.away / facing);
        // Moves the surface by at most 5 percent. The whole multiples of turn make the waves meet
        // again after a full round.
        away *=
            1 + 0.03 * std::sin(5 * turn + seed) * std::cos(4 * rise) + 0.02 * std::sin(11 * turn + 7 * rise);
        return Vec{way.x * away * size.x, way.y * away * size.y, way.z * away * size.z};
    };
    Solid solid;
    // The corners run anticlockwise as seen from outside; another order would turn the faces
    // inwards. There are 18 * 9 = 162 of them.
    for (int side = 0; side < kSides; ++side)
        for (int ring = 0; ring < kRings; ++ring)
            solid.quad(at(side, ring), at(side + 1, ring), at(side + 1, ring + 1), at(side, ring + 1),
                       sampledata::Finish::Sand);
    return solid;
}

void writeAll(const std::filesystem::path& root) {
    std::vector<std::function<void()>> jobs;
    for (const Material& material : kMaterials)
        jobs.emplace_back([&root, &material] {
            const GroundMaterial ground = groundart::groundMaterial(material.kind, kSize, material.worldSize);
            const std::filesystem::path folder = root / "materials" / material.folder;
            writeJpg(folder / "albedo.jpg", ground.colour.data(), 3);
            writeJpg(folder / "normal.jpg", ground.normal.data(), 3);
            writeJpg(folder / "height.jpg", ground.height.data(), 1);
            writeJpg(folder / "ao.jpg", ground.open.data(), 1);
        });
    jobs.emplace_back([&root] {
        // Computed once for all six rocks, which is why they share a job; each still gets its own
        // copy of the picture under its own name.
        const GroundMaterial side = groundart::groundMaterial("boulder", kSize, 32);
        const auto write = [&](const std::string& name, const Solid& solid) {
            writeJpg(root / "rocks" / (name + ".jpg"), side.colour.data(), 3);
            sampledata::writeFile(root / "rocks" / (name + ".glb"),
                                  sampledata::glbFile({{name, -1, {}, solid}}, true));
        };
        // The arguments are the seed, the size along x, y and z, and the number of cuts. Every
        // rock starts a generator of its own, so changing one line leaves the other shapes as they
        // were.
        write("boulder_a", rock(3, {16, 14, 17}, 13));
        write("boulder_b", rock(8, {16, 15, 13}, 11));
        write("boulder_c", rock(21, {15, 16, 20}, 12));
        write("boulder_d", rock(34, {16, 12, 12}, 10));
        write("boulder_e", rock(55, {14, 16, 15}, 15));
        write("cliff_a", rock(89, {20, 11, 20}, 16));
    });
    sampledata::runAll(jobs);
}

} // namespace

// Returns 2 for a wrong number of arguments and 1 when an exception arrives, so a script can tell
// wrong use from failed work.
int main(int count, char** arguments) {
    if (count != 2) {
        std::fputs("usage: fetch_terrain_assets FOLDER\n", stderr);
        return 2;
    }
    try {
        writeAll(arguments[1]);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "fetch_terrain_assets: %s\n", error.what());
        return 1;
    }
    return 0;
}
