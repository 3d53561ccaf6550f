// The colours of a map's broken rock, and the stones that lie where its pictures show dark specks.
#include "game/world/records.h"
#include "render/sprites/tile_atlas.h"
#include "render3d/terrain/guide_map.h"
#include "render3d/terrain/value_noise.h"

#include <array>
#include <cmath>

namespace vyr::render3d {

namespace {

constexpr int kCell = GuideMap::kCell;

} // namespace

// Sorts the rugged pixels that are not sand into five levels of tone and averages the atlas
// colours in each. A level with too few pixels gets a mix of the guide's colours instead, so the
// guide's rock and sand colours must be measured first.
std::array<Rgb, 5> GuideRelief::toneColours(const render::TileAtlas& atlas, const TerrainGuide& guide) const {
    // Upper bounds, not included: a tone of -0.3 falls in level 2 and 0.05 in level 3. From 0.2
    // on, no bound is found and the end of the list gives level 4.
    constexpr std::array<float, 4> kUpTo{-0.58f, -0.3f, -0.07f, 0.2f};
    struct Level {
        std::array<std::uint64_t, 3> sum{};
        std::uint64_t count = 0;
    };
    std::array<Level, 5> levels;
    for (int cy = 0; cy < map_.cellsY; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            const GuideMap::Cell& cell = map_.cells[map_.cellAt(cx, cy)];
            const GuideMap::Tile* detail = map_.detail(map_.cellAt(cx, cy));
            if (!detail) continue;
            for (int y = 0; y < kCell; ++y)
                for (int x = 0; x < kCell; ++x) {
                    const std::size_t pixel = GuideMap::inTile(x, y);
                    // Smooth pixels are left out, so that plain ground does not wash out the
                    // colours of the broken rock.
                    if (map_.sand[map_.at(kCell * cx + x, kCell * cy + y)] || detail->rugged[pixel] <= 95)
                        continue;
                    // Undoes the scaling by 127 with which analyse() stores tones.
                    const float tone = static_cast<float>(detail->tone[pixel]) / 127;
                    Level& level = levels[static_cast<std::size_t>(
                        std::ranges::find_if(kUpTo, [&](float edge) { return tone < edge; }) -
                        kUpTo.begin())];
                    const render::Colour colour = atlas.pixel(cell.tile, x, y);
                    // The shift binds tighter than the mask, so this picks byte c, red lowest.
                    for (std::size_t c = 0; c < 3; ++c) level.sum[c] += colour >> 8 * c & 255;
                    ++level.count;
                }
        }
    // Shares of the rock colour for levels that lack pixels. The palest level adds 0.65 of the
    // sand colour to its 0.35 of rock.
    constexpr std::array<float, 5> kOfRock{0.27f, 0.57f, 0.82f, 1.0f, 0.35f};
    std::array<Rgb, 5> colours{};
    for (std::size_t i = 0; i < colours.size(); ++i)
        for (std::size_t c = 0; c < 3; ++c)
            colours[i][c] = levels[i].count >= 64 ? static_cast<float>(static_cast<double>(levels[i].sum[c]) /
                                                                       static_cast<double>(levels[i].count))
                                                  : kOfRock[i] * guide.rockColour[c] +
                                                        (i == 4 ? 0.65f * guide.sandColour[c] : 0);
    return colours;
}

// Collects candidate places for each low blocked cell, the best first, then takes them in that
// order until enough stones lie far enough apart. Random choices come from hashes of positions, so
// the same map gives the same stones.
std::vector<TerrainGuide::Stone> GuideRelief::stones() const {
    constexpr std::size_t kMost = 64;
    constexpr std::uint32_t kNext = 0xCB1AB31Fu;
    struct Place {
        int x = 0, y = 0; // pixels of the map
        int value = 0;    // the lowest first
    };
    std::vector<TerrainGuide::Stone> stones;
    std::vector<Place> places, placed;
    for (int cy = 0; cy < map_.cellsY; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            const Cell& cell = cells[map_.cellAt(cx, cy)];
            // Only open, partial cells that are not rough bring their height; others count as 0
            // and so pass the limit below.
            const float height =
                cell.code == Code::Partial && !cell.enclosed && !cell.rough ? cell.height : 0;
            if (!cell.blocked || height >= 0.45f) continue;
            const int left = kCell * cx, top = kCell * cy;

            // Specks: rock that is darker than all around it.
            const GuideMap::Tile& detail = *map_.detail(map_.cellAt(cx, cy));
            places.clear();
            // The search starts one pixel inside the cell, so the nine pixels compared below stay
            // within its tile.
            for (int y = top + 1; y < top + kCell - 1; ++y)
                for (int x = left + 1; x < left + kCell - 1 && places.size() < kMost; ++x) {
                    const std::size_t pixel = GuideMap::inTile(x, y);
                    // Tones are stored times 127, so -38 means about -0.3.
                    if (map_.sand[map_.at(x, y)] || detail.tone[pixel] > -38) continue;
                    const std::uint8_t luma = detail.luma[pixel];
                    bool darkest = true;
                    // i runs through the 3 by 3 square, with the pixel itself at 4. Equal
                    // neighbours do not rule a pixel out, so an even dark patch yields several
                    // candidates; the distance test further down thins them.
                    for (int i = 0; i < 9 && darkest; ++i)
                        darkest = luma <= detail.luma[GuideMap::inTile(x + i % 3 - 1, y + i / 3 - 1)];
                    if (darkest) places.push_back({x, y, luma});
                }
            // Stable, so that equally dark specks keep their order by rows. The places added later
            // are not sorted and stay behind the specks.
            std::ranges::stable_sort(places, {}, &Place::value);

            // Then anywhere well inside the rock, then anywhere.
            const std::uint32_t seed = cellSeed(cx, cy);
            // Margin 2 and range 28 give offsets from 2 to 29 for a hash below 1. The sample
            // number changes the hash from one try to the next.
            const auto place = [&](std::uint32_t sample, std::uint32_t keyX, std::uint32_t keyY, int margin,
                                   float range, int value) {
                const auto offset = [&](std::uint32_t key) {
                    return margin + static_cast<int>(range * hash01(seed ^ (sample + key)));
                };
                return Place{left + offset(keyX), top + offset(keyY), value};
            };
            // Asks for 5 by 5 pixels without sand, cut off at the edge of the map.
            const auto insideRock = [&](const Place& at) {
                for (int y = std::max(at.y - 2, 0); y <= std::min(at.y + 2, map_.height - 1); ++y)
                    for (int x = std::max(at.x - 2, 0); x <= std::min(at.x + 2, map_.width - 1); ++x)
                        if (map_.sand[map_.at(x, y)]) return false;
                return true;
            };
            for (std::uint32_t i = 0; i < 16 && places.size() < kMost; ++i) {
                const Place at = place(i * kNext, 0xACDBF038u, 0x0349E854u, 2, 28, 255);
                if (insideRock(at)) places.push_back(at);
            }
            // The room is taken once, before the list grows, so these places cannot push it past
            // kMost. They are not tested for sand, which leaves candidates even where little rock
            // shows.
            for (std::uint32_t i = 0, room = static_cast<std::uint32_t>(kMost - places.size());
                 i < std::min(room, 8u); ++i)
                places.push_back(place(i * kNext, 0x59B7E070u, 0xB025D88Cu, 7, 18, 256));

            // Higher cells get fewer stones: a cell full of rock gets 7 at height 0, but at 0.2
            // the factor is 0.4 + 0.6 * 0.56 = 0.736, which makes 5.
            const int wanted =
                std::clamp(static_cast<int>(std::lround(cell.rock * (cell.rough ? 4.0f : 7.0f) *
                                                        (0.4f + 0.6f * clamp01(1 - 2.2f * height)))),
                           cell.rough ? 2 : 3, 8);
            placed.clear();
            // A copy, because the place may be moved below.
            for (Place at : places) {
                if (static_cast<int>(placed.size()) >= wanted) break;
                // The first stone is drawn from the upper quarter of the range, so a cell has at
                // least one large stone: 13.5 to 15, against 9 to 15 for the rest, or 8.25 to 9 in
                // rough cells.
                const float chance = hash01(cellSeed(at.x, at.y) ^ 0x8DBAE5D9u),
                            large = placed.empty() ? 0.75f + 0.25f * chance : chance;
                const float size = cell.rough ? 6 + 3 * large : 9 + 6 * large;
                // A stone lies within its cell, or reaches into one like it.
                const int half = static_cast<int>(size / 2);
                // The map test comes first and guards the index.
                const auto leads = [&](int dx, int dy) {
                    return map_.onMap(cx + dx, cy + dy) && cells[map_.cellAt(cx + dx, cy + dy)].blocked;
                };
                if (!leads(-1, 0)) at.x = std::max(at.x, left + half);
                if (!leads(1, 0)) at.x = std::min(at.x, left + kCell - 1 - half);
                if (!leads(0, -1)) at.y = std::max(at.y, top + half);
                if (!leads(0, 1)) at.y = std::min(at.y, top + kCell - 1 - half);
                // Tested after the move, which can bring two stones together. Offsets of 8 and 4
                // give exactly 80 and are too close; 9 and 0 give 81 and pass. Stones of
                // neighbouring cells are not compared.
                const bool close = std::ranges::any_of(placed, [&](const Place& other) {
                    const int dx = at.x - other.x, dy = at.y - other.y;
                    return dx * dx + dy * dy <= 80;
                });
                if (close) continue;
                placed.push_back(at);
                stones.push_back({static_cast<float>(at.x), static_cast<float>(at.y) + 0.5f, size});
            }
        }
    return stones;
}

// Writes two pictures with a pixel for each cell, to check the relief by eye. The first shows
// blocked, type and height as red, green and blue, the second the share of rock, the kind of
// ground and who may pass.
void GuideRelief::dump(const char* folder) const {
    const auto byte = [](float share) { return static_cast<std::uint8_t>(clamp01(share) * 255 + 0.5f); };
    saveGuidePicture(folder, "guide_cells", map_.cellsX, map_.cellsY, [&](std::size_t i) {
        const Cell& cell = cells[i];
        // The first match wins, so a cell that is both rough and flat shows as rough.
        const int green = cell.rough ? 255 : cell.flat ? 128 : cell.enclosed ? 64 : 0;
        return std::array<std::uint8_t, 3>{static_cast<std::uint8_t>(cell.blocked ? 255 : 0),
                                           static_cast<std::uint8_t>(green), byte(cell.height)};
    });
    saveGuidePicture(folder, "guide_flags", map_.cellsX, map_.cellsY, [&](std::size_t i) {
        const GuideMap::Cell& cell = map_.cells[i];
        const int green = cell.kind == GuideMap::Kind::Sand   ? 0
                          : cell.kind == GuideMap::Kind::Rock ? 128
                                                              : 255;
        const int blue = cell.flags & game::cell::VehiclesPass     ? 255
                         : cell.flags & game::cell::InfantryPasses ? 128
                                                                   : 0;
        return std::array<std::uint8_t, 3>{byte(cells[i].rock), static_cast<std::uint8_t>(green),
                                           static_cast<std::uint8_t>(blue)};
    });
}

} // namespace vyr::render3d
