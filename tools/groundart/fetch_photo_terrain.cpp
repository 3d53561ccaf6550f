// Makes a pack of close-up ground pictures: fetch_photo_terrain FOLDER
#include "groundart/ground_material.h"
#include "render3d/models/texture.h"
#include "sampledata/parallel.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <functional>
#include <string>

using groundart::GroundMaterial;
using Pixels = std::vector<GroundMaterial::Pixel>;
using vyr::render3d::encodeBc1;
using vyr::render3d::encodeBc4;

namespace {

// Generates ground materials and stores each as three block-compressed textures: colour,
// directions, and a third that packs three single values into one picture. writePack makes one job
// for each role, and every job computes its material and hands the pictures to writeTexture. That
// writes a header and then each level from 512 down to 4 pixels, shrinking the picture with halved
// in between. The levels stop at 4 because a compressed block covers 4 x 4 pixels.
constexpr int kSize = 512, kSmallest = 4;

// The name both picks the material to generate and begins the names of its three files.
struct Role {
    const char* name;
    double worldSize; // as the game lays them out
};
constexpr Role kRoles[] = {{"sand", 160},  {"ripples", 200}, {"gravel", 220}, {"rock", 150},
                           {"rough", 130}, {"cliff", 104},   {"concrete", 96}};

// Averages each square of 2 x 2 pixels. Size is the width and height of the picture passed in and
// has to be even.
Pixels halved(const Pixels& from, int size) {
    Pixels result;
    for (int y = 0; y < size; y += 2)
        for (int x = 0; x < size; x += 2) {
            GroundMaterial::Pixel pixel{};
            for (std::size_t part = 0; part < 3; ++part) {
                const auto at = [&](int dx, int dy) {
                    return from[static_cast<std::size_t>((y + dy) * size + x + dx)][part];
                };
                // The bytes are added as int, so they cannot overflow, and the 2 rounds to
                // nearest: 1, 2, 2, 2 gives 9 / 4 = 2, where 7 / 4 would give 1.
                pixel[part] = static_cast<std::uint8_t>((at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1) + 2) / 4);
            }
            result.push_back(pixel);
        }
    return result;
}

// Block-compressed with all its smaller levels: three parts, or for directions two.
void writeTexture(const std::filesystem::path& path, Pixels pixels, bool directions) {
    sampledata::ByteWriter out;
    out.text("VYRTEX1");
    out.u8(0);
    // This number goes with the choice of encoder further down: 5 for two BC4 blocks, 1 for a BC1
    // block.
    out.u32(directions ? 5 : 1);
    out.u32(kSize);
    out.u32(kSize);
    // The number of levels, which has to agree with the loop below: 512 / 4 = 128 is 8 bits wide,
    // and 512, 256 and so on down to 4 are 8 sizes.
    out.u32(std::bit_width(static_cast<unsigned>(kSize / kSmallest)));
    // The mean of each part, from 0 to 1, stored as the bits of a float. It is taken here because
    // the loop below overwrites the pixels with smaller levels.
    for (std::size_t part = 0; part < 3; ++part) {
        double sum = 0;
        for (const auto& pixel : pixels) sum += pixel[part];
        out.u32(
            std::bit_cast<std::uint32_t>(static_cast<float>(sum / 255 / static_cast<double>(pixels.size()))));
    }
    out.u32(0);
    for (int size = kSize; size >= kSmallest; size /= 2) {
        for (int y = 0; y < size; y += 4)
            for (int x = 0; x < size; x += 4) {
                std::array<std::uint32_t, 16> colours{};
                std::array<std::array<std::uint8_t, 16>, 2> parts{};
                for (int i = 0; i < 16; ++i) {
                    const auto at = static_cast<std::size_t>(i);
                    // Counts through the block row by row: i = 6 is the pixel in row 1, column 2.
                    const auto& pixel = pixels[static_cast<std::size_t>((y + i / 4) * size + x + i % 4)];
                    // The first part lands in the lowest byte and alpha is full, so 16, 32, 48
                    // becomes 0xff302010.
                    colours[at] = pixel[0] | static_cast<std::uint32_t>(pixel[1]) << 8 |
                                  static_cast<std::uint32_t>(pixel[2]) << 16 | 0xff000000u;
                    parts[0][at] = pixel[0];
                    parts[1][at] = pixel[1];
                }
                // Directions keep their first two parts, each in a block of its own; the third is
                // not stored.
                if (directions)
                    for (const auto& part : parts) out.raw(encodeBc4(part));
                else
                    out.raw(encodeBc1(colours));
            }
        // Comes after the level is written and while size still belongs to it. The last round
        // makes a 2 x 2 picture that nobody uses.
        pixels = halved(pixels, size);
    }
    sampledata::writeFile(path, out.bytes);
}

// The jobs hold references: role is an element of the static kRoles and folder belongs to the
// caller, so both outlive the loop that makes the jobs.
void writePack(const std::filesystem::path& folder) {
    std::vector<std::function<void()>> jobs;
    for (const Role& role : kRoles)
        jobs.emplace_back([&folder, &role] {
            const GroundMaterial ground = groundart::groundMaterial(role.name, kSize, role.worldSize);
            Pixels light;
            // One value from each of three lists makes a pixel, in the order openness, roughness,
            // height. The lists have to be equally long, as height sets the count.
            for (std::size_t i = 0; i < ground.height.size(); ++i)
                light.push_back({ground.open[i], ground.rough[i], ground.height[i]});
            const std::string name = role.name;
            writeTexture(folder / (name + "_albedo.vyrt"), ground.colour, false);
            writeTexture(folder / (name + "_normal.vyrt"), ground.normal, true);
            writeTexture(folder / (name + "_orh.vyrt"), light, false);
        });
    sampledata::runAll(jobs);
}

} // namespace

// Returns 2 for a wrong number of arguments and 1 when an exception arrives, with its text on
// stderr.
int main(int count, char** arguments) {
    if (count != 2) {
        std::fputs("usage: fetch_photo_terrain FOLDER\n", stderr);
        return 2;
    }
    try {
        writePack(arguments[1]);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "fetch_photo_terrain: %s\n", error.what());
        return 1;
    }
    return 0;
}
