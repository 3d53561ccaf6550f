/*
 * Makes test maps by formula and writes them as .MAP files. For each row of kRows, makeGround()
 * shapes the land, then marks the starts, adds spice and places two bases. DUEL has a shape of its
 * own, and FLAT is wiped in its finished bytes.
 */
#include "sampledata/proving_grounds.h"

#include "sampledata/outposts.h"
#include "sampledata/terrain.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace sampledata {

namespace {

struct GroundRow {
    std::string_view name;
    int size, starts;
    double rocks; // how much of the land is rock and mountain, 0 to 1
    bool animals; // concrete, a resource field and cliffs in the middle of rock
};
constexpr GroundRow kRows[] = {
    {"HILL", 64, 2, 0.5, false}, {"WILD", 100, 2, 0.35, true}, {"SOLO", 64, 1, 0.2, false},
    {"NINE", 96, 9, 0.2, false}, {"LAKE", 248, 2, 0.3, false}, // as large as maps may be
};

using Place = std::pair<double, double>;

// Something to move, to fight and to harvest.
void placeBases(Terrain& terrain, Place first, Place second) {
    const Place places[] = {first, second};
    placeOutposts(terrain, places);
    for (const auto& [x, y] : places) terrain.addSpice(x + 2, y + 13, 5);
}

Terrain makeGround(const GroundRow& row) {
    // A fixed seed gives the same map on each run; HILL has 64 + 7 * 2 = 78.
    const auto seed = static_cast<std::uint32_t>(row.size + 7 * row.starts);
    Terrain terrain(row.size, row.size, seed);
    const double middle = row.size / 2.0;
    // Starts fill a grid of three by three from the north-west, 6 cells off the edge. With size 64
    // the first three lie at x = 6, 32 and 58, and the fourth begins the next row.
    const auto start = [&](int i) {
        return Place(6 + i % 3 * (row.size / 2 - 6), 6 + i / 3 * (row.size / 2 - 6));
    };
    terrain.shape([&](double x, double y) {
        // At least two places are levelled, even for SOLO with its one start, because placeBases()
        // always gets two.
        for (int i = 0; i < std::max(row.starts, 2); ++i) {
            if (std::hypot(x - start(i).first, y - start(i).second) < 6) return 1.8;
        }
        if (row.animals && std::hypot(x - middle, y - middle) < 16)
            return std::hypot(x - middle - 4, y - middle) < 5 ? 4.0 : 1.8;
        const double land = noise(x * 0.08, y * 0.08, seed) + 0.3 * noise(x * 0.3, y * 0.3, seed + 1);
        // More rocks lower the bar: at 0.5 it is 0.1, so land of 0.3 is 0.2 over and rises to 1.2
        // + 0.8 = 2.0.
        const double over = land - (0.6 - row.rocks);
        return over > 0 ? 1.2 + 4 * over : land < -0.5 ? -1.5 : 0.0;
    });
    for (int i = 0; i < row.starts; ++i) terrain.special(start(i).first, start(i).second) = 23;
    terrain.addSpice(row.size * 0.3, row.size * 0.75, 6);
    placeBases(terrain, start(0), start(1));
    if (row.animals) {
        for (int x = 0; x < 3; ++x)
            terrain.special(static_cast<int>(middle) - 10 + 2 * x, static_cast<int>(middle)) = 60;
    }
    return terrain;
}

// A short way between two players, and little room for the second one's base: soon won.
Terrain makeDuel() {
    constexpr int kSize = 48;
    constexpr std::pair<int, int> kFirst{15, 15}, kSecond{39, 39};
    Terrain terrain(kSize, kSize, 5);
    terrain.shape([&](double x, double y) {
        const auto near = [&](std::pair<int, int> place, double radius) {
            return std::hypot(x - place.first, y - place.second) < radius;
        };
        return near(kFirst, 13) || near(kSecond, 7) ? 1.8 : 0.0;
    });
    for (const auto& [x, y] : {kFirst, kSecond}) terrain.special(x, y) = 23;
    terrain.addSpice(14, 34, 5);
    terrain.addSpice(34, 14, 5);
    return terrain;
}

} // namespace

void writeProvingGrounds(const std::filesystem::path& maps) {
    for (const GroundRow& row : kRows)
        writeFile(maps / (std::string(row.name) + ".MAP"), makeGround(row).mapFile());
    writeFile(maps / "DUEL.MAP", makeDuel().mapFile());
    // Nothing but the first tile, which is plain grey.
    constexpr int kFlat = 64;
    Terrain flat(kFlat, kFlat, 1);
    placeBases(flat, {8, 8}, {kFlat - 9, 8});
    std::vector<std::uint8_t> file = flat.mapFile();
    // Four bytes come before the cells and each cell takes four; only the first two of each are
    // cleared, so what placeBases() put in the others stays.
    for (std::size_t cell = 4; cell < file.size(); cell += 4) file[cell] = file[cell + 1] = 0;
    writeFile(maps / "FLAT.MAP", file);
}

} // namespace sampledata
