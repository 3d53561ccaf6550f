#include "sampledata/battlefields.h"

#include "sampledata/outposts.h"
#include "sampledata/rules_files.h"
#include "sampledata/terrain.h"
#include "sampledata/writers/bytes_writer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

namespace sampledata {

namespace {

constexpr BattlefieldRow kRows[] = {
    {"2PLAY1", "Twin Shelves", 2, 64, 11},
    {"2PLAY2", "The Narrow Pass", 2, 64, 12, 1.6, 0.6},
    {"2PLAY3", "Long Sands", 2, 80, 13, 0.5, 1.5},
    {"2PLAY4", "Broken Ridge", 2, 80, 14, 1.4, 1},
    {"2PLAY5", "Dust Bowl", 2, 64, 15, 0.3, 1.8},
    {"2PLAY6", "Two Mesas", 2, 96, 16},
    {"2PLAY7", "Evening Flats", 2, 64, 17, 0.4, 0.6},
    {"2PLAY8", "The Cauldron", 2, 96, 18, 1.5, 0.8},
    {"2PLAY9", "Far Shelters", 2, 96, 19, 0.8, 1.4},
    {"2PLAY10", "Stone Garden", 2, 80, 20, 1.8, 0.4},
    {"2PLAY11", "Green Hollow", 2, 64, 21},
    {"2PLAY12", "Old Quarry", 2, 64, 22, 1.5, 0.5},
    {"2PLAY13", "First Frost", 2, 80, 23},
    {"3PLAY1", "Three Wells", 3, 80, 31},
    {"4PLAY1", "Crossroads", 4, 64, 41, 0.7, 0.8},
    {"4PLAY2", "Four Winds", 4, 96, 42},
    {"4PLAY3", "The Great Erg", 4, 96, 43, 0.4, 2},
    {"4PLAY4", "Corner Forts", 4, 96, 44, 1.5, 0.7},
    {"4PLAY5", "Sunken Plain", 4, 112, 45},
    {"4PLAY6", "Quiet Valleys", 4, 112, 46, 1.7, 0.9},
    {"4PLAY7", "Open Range", 4, 96, 47, 0.2, 1},
    {"4PLAY8", "Two Fords", 4, 96, 48, 1.2, 0.8},
    {"6PLAY1", "Ring of Rock", 6, 96, 61},
    {"6PLAY2", "Six Camps", 6, 96, 62, 0.6, 1.3},
    {"6PLAY3", "Ash Fields", 6, 96, 63, 1.3, 0.5},
    {"8PLAY1", "The Last Market", 8, 96, 81, 0.7, 1},
    {"8PLAY2", "Wheel", 8, 96, 82},
    {"8PLAY3", "Scattered Shelves", 8, 96, 83, 0.4, 0.6},
    {"8PLAY4", "Deep Desert", 8, 96, 84, 0.3, 2},
    {"8PLAY5", "Eight Gates", 8, 96, 85, 1.5, 0.7},
    {"8PLAY6", "High Noon", 8, 96, 86, 0.8, 0.8},
};

// Everybody gets the same: the map is one slice, turned around its centre, each slice its own mirror image.
class Slices {
public:
    Slices(int players, int size) : angle_(2 * std::numbers::pi / players), centre_(size / 2.0) {}

    struct Point {
        double out, across; // from the centre towards the start of the slice, and to its side
    };
    Point fold(double x, double y) const {
        const double dx = x - centre_, dy = y - centre_;
        double turn = std::atan2(dy, dx) - kFirst;
        turn -= angle_ * std::round(turn / angle_);
        const double distance = std::hypot(dx, dy);
        return {distance * std::cos(turn), std::abs(distance * std::sin(turn))};
    }
    // The places on the map of a point of the slice; both sides of each slice when it lies off the axis.
    template<class Visit> void unfold(int players, Point point, Visit visit) const {
        for (int i = 0; i < players; ++i) {
            const double turn = kFirst + angle_ * i;
            for (const double side : {1.0, -1.0}) {
                if (point.across == 0 && side < 0) continue;
                visit(centre_ + point.out * std::cos(turn) - side * point.across * std::sin(turn),
                      centre_ + point.out * std::sin(turn) + side * point.across * std::cos(turn));
            }
        }
    }

private:
    static constexpr double kFirst = std::numbers::pi / 4; // the first start lies in a corner
    double angle_, centre_;
};

Terrain makeBattlefield(const BattlefieldRow& row) {
    const Slices slices(row.players, row.size);
    const double half = row.size / 2.0;
    // Starts in corners may lie further out than those between them.
    const bool corners = row.players == 2 || row.players == 4;
    const double start = half * (corners ? 0.92 : 0.76);
    // Room for every building a computer player wants: one that finds no place for the next builds nothing.
    const double shelf = corners ? 14 : 12;
    const double between = start * std::sin(std::numbers::pi / row.players); // half-way to the neighbour

    std::vector<std::pair<double, double>> starts;
    slices.unfold(row.players, {start, 0}, [&](double x, double y) { starts.emplace_back(x, y); });
    const auto nearestStart = [&](double x, double y) {
        double distance = row.size;
        for (const auto& [startX, startY] : starts)
            distance = std::min(distance, std::hypot(startX - x, startY - y));
        return distance;
    };

    Terrain terrain(row.size, row.size, row.seed);
    terrain.shape([&](double x, double y) {
        // The slices are alike but no copies: each is bent a little, and its rocks and dunes are partly its
        // own.
        const auto [out, across] = slices.fold(x + 4.5 * noise(x * 0.1, y * 0.1, row.seed + 11),
                                               y + 4.5 * noise(x * 0.1, y * 0.1, row.seed + 12));
        const auto varied = [&](double scale, std::uint32_t seed) {
            return 0.55 * noise(out * scale, across * scale + 30, seed) +
                   0.75 * noise(x * scale, y * scale, seed + 50);
        };
        const double rough = varied(0.24, row.seed) + 0.5 * varied(0.55, row.seed + 1);

        double height = 0.9 - 1.1 * row.dunes + 1.9 * varied(0.09, row.seed + 2) + 0.4 * rough;
        height = std::min(height, 0.9);
        const double rocks = varied(0.13, row.seed + 3) + 0.25 * rough + 0.12 * row.mountains;
        if (rocks > 0.5) height = 1.2 + (rocks - 0.5) * 5 * row.mountains;
        // A ridge between neighbours, open in the middle of the map and at its rim.
        const double ridge = std::hypot((out - 0.72 * start) * 0.5, across - between * 0.86) - rough;
        if (ridge < 4.5 * row.mountains) height = std::max(height, 3.8 - 0.5 * ridge + 0.8 * rough);
        // The shelf to build on, with sand all round it.
        const double base = std::min(std::hypot(out - start, across) - 2.6 * rough, nearestStart(x, y) + 3);
        if (base < shelf) return 1.8;
        if (base < shelf + 4) return std::clamp(height, -0.9, 0.9);
        // The resource lies on open sand.
        if (std::hypot(out - (start - shelf - 6), across - shelf * 0.75) < 7 ||
            std::hypot(x - half, y - half) < 9)
            return 0.0;
        return height;
    });
    terrain.bareMountains();

    slices.unfold(row.players, {start, 0}, [&](double x, double y) {
        terrain.special(std::clamp(static_cast<int>(x), 6, row.size - 7),
                        std::clamp(static_cast<int>(y), 6, row.size - 7)) = 23;
    });
    slices.unfold(row.players, {start - shelf - 6, shelf * 0.75},
                  [&](double x, double y) { terrain.addSpice(x, y, 6.5); });
    terrain.addSpice(half, half, row.players > 4 ? 8 : 6.5);
    if (row.size >= 80)
        slices.unfold(row.players, {0.45 * start, 0.4 * between},
                      [&](double x, double y) { terrain.addSpice(x, y, 4); });

    // Blooms and worms lie in open sand.
    slices.unfold(row.players, {0.55 * start, 0},
                  [&](double x, double y) { terrain.placeOnSand(x, y, kBloom); });
    for (const double turn : {0.3, 2.4, 4.5})
        terrain.placeOnSand(half + 0.35 * half * std::cos(turn), half + 0.35 * half * std::sin(turn),
                            mapCode("SANDWORM", 7));
    placeOutposts(terrain, starts);
    return terrain;
}

} // namespace

std::string titleOf(const BattlefieldRow& row) {
    std::string title(row.title);
    if (!title.contains('(')) title += " (" + std::to_string(row.players) + " players)";
    return title;
}

std::span<const BattlefieldRow> battlefieldRows() {
    return kRows;
}

void writeBattlefields(const std::filesystem::path& maps) {
    for (const BattlefieldRow& row : kRows)
        writeFile(maps / (std::string(row.name) + ".MAP"), makeBattlefield(row).mapFile());
}

} // namespace sampledata
