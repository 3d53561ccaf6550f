/*
 * Draws buildings and vehicles as layered PNG files, together with their hotspots, their anchors
 * and the pack's settings. Pack only queues jobs in add(); finish() runs them on several threads,
 * and each job renders a solid at four times its size and halves it into soft-edged layers. Frame
 * numbers come from firstFrame(), so they follow the order of the sprite requests. Anchors go a
 * separate way, through section() into models.ini. finish() must run while the Pack is alive,
 * since the jobs hold its address.
 */
#include "sampledata/picture_pack.h"

#include "sampledata/art/machines.h"
#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"
#include "sampledata/art/structures.h"
#include "sampledata/parallel.h"
#include "sampledata/sprite_archive.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/png_writer.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <format>
#include <functional>
#include <mutex>
#include <span>
#include <string>
#include <string_view>

namespace sampledata {

namespace {

constexpr int kScale = 2;
constexpr int kFine = 2; // drawn so many times larger still, then made smooth

// Where effects begin, in the pixels of the solid it was drawn from.
struct Anchor {
    std::string_view name;
    double x, y, z;
    // Appended straight after the last number, so it has to bring its own leading blank.
    std::string_view rest = ""; // what follows the place
};

struct Drawn {
    std::string_view art;
    int life; // pictures of a building at rest, shown in turn
    std::vector<Anchor> anchors;
};
const std::vector<Drawn>& buildings() {
    static const std::vector<Drawn> rows{
        {"OUTPOST",
         8,
         {{"fx_weld", 16, 40, 24},
          {"fx_weld", 50, 44, 20},
          {"fx_work", 32, 34, 40},
          {"fx_landing", 32, 60, 0},
          {"fx_launch", 32, 24, 46}}},
        {"REFINERY", 4, {{"fx_weld", 24, 30, 30}, {"fx_weld", 70, 36, 24}, {"fx_landing", 48, 80, 0}}},
        {"WIND_TRAP", 8, {{"fx_work", 32, 40, 20}}},
    };
    return rows;
}
const std::vector<Drawn>& vehicles() {
    static const std::vector<Drawn> rows{
        {"HARVESTER",
         0,
         {{"fx_light_head", -7, -17, 8},
          {"fx_light_head", 7, -17, 8},
          {"fx_light_tail", 0, 17, 7},
          {"fx_light_work", 0, 4, 16}}},
        {"COMBAT_TANK_V", 0, {{"fx_light_head", 0, -14, 6}, {"fx_muzzle", 0, -20, 12, " 1 turret"}}},
    };
    return rows;
}

// The art must be in the table, as the result of the search is used unchecked. The same holds for
// buildingOf(), which takes the first of several rows with one art.
const UnitRow& unitOf(std::string_view art) {
    return *std::ranges::find(unitRows(), art, &UnitRow::art);
}
const BuildingRow& buildingOf(std::string_view art) {
    return *std::ranges::find(buildingRows(), art, &BuildingRow::art);
}

// Frames are numbered through: the fixed ones first, then each request with as many as it asks
// for. A key that was not requested gives -1.
int firstFrame(ArtKind kind, std::string_view key) {
    static const int before = static_cast<int>(fixedFrames().size());
    int frame = before;
    for (const ArtRequest& request : spriteRequests()) {
        if (request.kind == kind && request.key == key) return frame;
        frame += request.frames;
    }
    return -1;
}

class Pack {
public:
    explicit Pack(const std::filesystem::path& folder) : data(folder / "DATA") {}

    // The picture and its layers; `rows` of cells lie above the place of a building's picture.
    void add(int frame, const Solid& solid, View view, int rows = 0) {
        // The solid is copied into the job, because the caller's own is gone by the time finish()
        // runs it.
        jobs.emplace_back([this, frame, solid, view, rows] {
            View large = view;
            large.zoom = kScale * kFine;
            write(frame, render(solid, large), rows);
        });
    }
    void finish() {
        runAll(jobs);
        // Jobs end in no fixed order; sorting keeps the file the same from run to run.
        std::ranges::sort(hotspots);
        std::string lines;
        for (const auto& [frame, x, y] : hotspots) lines += std::format("{} {} {}\n", frame, x, y);
        writeFile(data / "hotspots.txt", lines);
    }

private:
    struct Hotspot {
        int frame, x, y;
        auto operator<=>(const Hotspot&) const = default;
    };

    void write(int number, const Frame& fine, int rows) {
        static const std::array<std::uint16_t, 256> palette = spritePalette();
        // The place must fall between whole pixels of the smaller picture.
        const int left = (kFine - fine.x % kFine) % kFine, top = (kFine - fine.y % kFine) % kFine;
        const int width = (fine.width + left + kFine - 1) / kFine,
                  height = (fine.height + top + kFine - 1) / kFine;
        Picture colour(width, height), house(width, height), shadow(width, height), glow(width, height);
        bool glows = false;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                int seen = 0, side = 0, shaded = 0, shining = 0;
                std::array<int, 3> sum{};
                for (int part = 0; part < kFine * kFine; ++part) {
                    const int fx = x * kFine + part % kFine - left, fy = y * kFine + part / kFine - top;
                    if (fx < 0 || fy < 0 || fx >= fine.width || fy >= fine.height) continue;
                    const std::uint8_t index = fine.indexed[static_cast<std::size_t>(fy * fine.width + fx)];
                    // Shadow is counted before the next line drops it, so it reaches its own layer
                    // but never the colour.
                    shaded += index == kShadowIndex;
                    if (index <= kShadowIndex) continue;
                    ++seen;
                    side += index >= kHouseRamp;
                    shining += index >= kLampRamp + 10 && index < kFireRamp;
                    for (std::size_t i = 0; i < 3; ++i)
                        sum[i] += (palette[index] >> (10 - 5 * i) & 31) * 255 / 31;
                }
                constexpr int kParts = kFine * kFine;
                std::uint8_t* pixel = colour.at(x, y);
                // Divided by the parts seen and not by all four, so that edges keep their full
                // colour; only the alpha tells how much is covered. Three parts of four give 255 *
                // 3 / 4 = 191.
                for (std::size_t i = 0; i < 3 && seen > 0; ++i)
                    pixel[i] = static_cast<std::uint8_t>(sum[i] / seen);
                pixel[3] = static_cast<std::uint8_t>(255 * seen / kParts);
                const auto mark = [&](Picture& layer, int parts, int of) {
                    if (parts == 0) return;
                    layer.at(x, y)[0] = static_cast<std::uint8_t>(255 * parts / of);
                    layer.at(x, y)[3] = 255;
                };
                // The share is of the seen parts, as the alpha of the colour already holds the
                // rest: one of three gives 85. side is 0 whenever seen is, so mark() returns
                // before dividing.
                mark(house, side, seen);
                mark(shadow, shaded, kParts);
                // At least two of the four parts must shine. A picture without such a pixel gets
                // no glow file.
                if (2 * shining >= kParts) {
                    glows = true;
                    std::copy_n(pixel, 3, glow.at(x, y));
                    glow.at(x, y)[3] = 255;
                }
            }
        }
        const std::string name = (data / std::to_string(number)).string();
        writeFile(name + ".png", pngFile(colour));
        writeFile(name + ".house.png", pngFile(house));
        writeFile(name + ".shadow.png", pngFile(shadow));
        if (glows) writeFile(name + ".glow.png", pngFile(glow));
        // Only the shared list needs the lock; the files have names of their own for each frame.
        const std::lock_guard guard(lock);
        hotspots.push_back({number, (fine.x + left) / kFine, (fine.y + top) / kFine + 32 * kScale * rows});
    }

    std::filesystem::path data;
    std::vector<std::function<void()>> jobs;
    std::mutex lock;
    std::vector<Hotspot> hotspots;
};

constexpr double kSlant = 32 * 0.7071;

// Anchors are told in cells, as models are: x to the east, then up, then to the south, both seen at a slant.
// What turns would carry its lamps before it when it faces east: its depth is that of a whole cell.
std::string section(std::string_view name, std::span<const Anchor> anchors, double middleX, double middleY,
                    double depth) {
    constexpr double kTallness = 0.7;
    std::string text = std::format("[{}]\n", name);
    // For the first anchor of OUTPOST, 16 40 24 around the middle 32 32, this writes -0.500 0.742
    // 0.354: -16 / 32, then 24 * 0.7 / 22.63, then 8 / 22.63.
    for (const Anchor& anchor : anchors)
        text += std::format("anchor.{} = {:.3f} {:.3f} {:.3f}{}\n", anchor.name, (anchor.x - middleX) / 32,
                            anchor.z * kTallness / kSlant, (anchor.y - middleY) / depth, anchor.rest);
    return text;
}

void addBuilding(Pack& pack, const Drawn& drawn) {
    const BuildingRow& row = buildingOf(drawn.art);
    const int first = firstFrame(ArtKind::Building, drawn.art);
    const Structure rest = structure(row);
    pack.add(first, rest.ground, {.shadow = false}, row.rows);
    pack.add(first + 1, rest.body, {}, row.rows);
    pack.add(first + 2, rest.body, {.damage = 1}, row.rows);
    // Each frame has 16 numbers to itself, so life must not exceed 16. With first = 100 and life =
    // 8 these are 501617 to 501623.
    for (int i = 1; i < drawn.life; ++i)
        pack.add(500000 + 16 * (first + 1) + i, structure(row, 0, static_cast<double>(i) / drawn.life).body,
                 {}, row.rows);
}

void addVehicle(Pack& pack, const Drawn& drawn) {
    const Machine shape = machine(drawn.art);
    const UnitRow& row = unitOf(drawn.art);
    for (int facing = 0; facing < 32; ++facing) {
        const double turned = facing;
        pack.add(firstFrame(ArtKind::Unit, drawn.art) + facing, shape.body, {.facing = turned});
        if (!row.turret.empty())
            pack.add(firstFrame(ArtKind::Turret, row.turret) + facing, shape.turret,
                     {.facing = turned, .shadow = false});
    }
}

// A tile, enlarged.
Picture ground(const Frame& tile) {
    Picture picture(tile.width * kScale, tile.height * kScale);
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const int colour = tile.rgb555[static_cast<std::size_t>(y / kScale * tile.width + x / kScale)];
            for (int i = 0; i < 3; ++i)
                picture.at(x, y)[i] = static_cast<std::uint8_t>((colour >> (10 - 5 * i) & 31) * 255 / 31);
            picture.at(x, y)[3] = 255;
        }
    }
    return picture;
}

} // namespace

void writePicturePack(const std::filesystem::path& folder) {
    Pack pack(folder);
    std::string models;
    for (const Drawn& drawn : buildings()) {
        addBuilding(pack, drawn);
        const BuildingRow& row = buildingOf(drawn.art);
        double x = 0, y = 0;
        // The middle is the mean of the solid cells' centres, by 4 * row + column. Three by two
        // cells give 48 and 32; cells that are ground only do not count.
        for (int cell = 0; cell < 16; ++cell) {
            if (!(row.solid >> cell & 1)) continue;
            x += cell % 4 * 32 + 16;
            y += cell / 4 * 32 + 16;
        }
        const int cells = std::popcount(row.solid);
        models += section(row.group, drawn.anchors, x / cells, y / cells, kSlant);
    }
    for (const Drawn& drawn : vehicles()) {
        addVehicle(pack, drawn);
        models += section(unitOf(drawn.art).group, drawn.anchors, 0, 0, 32);
    }
    // Until here no picture has been drawn.
    pack.finish();
    writeFile(folder / "BLOXBASE" / "0.png", pngFile(ground(groundTiles(TileSet::Base).front())));
    writeFile(folder / "models.ini", models);
    writeFile(folder / "pack.ini", std::format("name = Sharp Samples\nscale = {}\nversion = 1\n", kScale));
}

} // namespace sampledata
