// How high a map's rock is. Closed rock stands high and falls off towards the sand; loose rock in the sand is
// as high as it is dark.
#include "game/world/records.h"
#include "render3d/terrain/guide_map.h"
#include "render3d/terrain/parallel.h"
#include "render3d/terrain/value_noise.h"

#include <array>
#include <cmath>
#include <optional>

namespace vyr::render3d {

namespace {

// Sorts a map's cells into open, partial, rim and solid ground, gives them heights, and turns
// these into a byte for each pixel. The constructor runs findCodes, findEnclosed and relax in that
// order, since each reads what the one before left in `cells`. After that heights() only reads
// `cells`: bands of cell rows go to bandHeights in parallel, where cell heights are blended, loose
// rock is ramped up from the sand and the foot of rock is lifted. With reimagined terrain and no
// bake, limitSlopes then works on the float heights of the whole map and rewrites the bytes of
// what sank.
constexpr int kCell = GuideMap::kCell;
// Each band builds its own distance tables, with a margin. Four rows of cells are 128 rows of
// pixels.
constexpr int kBand = 4;    // rows of cells that are worked on as one
// It has to stay below a cell's 32 pixels, because Blend looks no further than the eight cells
// around, and below the reach of the window in limitSlopes.
constexpr float kNear = 24; // pixels over which neighbouring cells blend

struct Step {
    int dx, dy;
};
// RampDistance keeps its costs in this same order, so cost[i] belongs to kSteps[i].
constexpr std::array<Step, 8> kSteps{{{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

// Rows of pixels with some more on both sides, so that distances within them are right.
struct Rows {
    // Held by reference: the map must outlive the rows.
    const GuideMap& map;
    // `end` is one past the last row.
    int first, end; // rows of the map

    // The margin is cut off at the top and bottom of the map, so there may be none on one side.
    Rows(const GuideMap& source, int from, int to, int margin)
        : map(source), first(std::max(from - margin, 0)), end(std::min(to + margin, source.height)) {}
    std::size_t size() const { return static_cast<std::size_t>(end - first) * row(); }
    std::size_t row() const { return static_cast<std::size_t>(map.width); }
    // Takes pixels of the map, with y from `first` to below `end`, and gives the place in a table
    // that starts at row `first`.
    std::size_t at(int x, int y) const { return map.at(x, y - first); }
};

// 0 on sand, 128 from eight pixels on.
struct SandDistance : Rows {
    // A step sideways counts 16 and a diagonal one 23, about 16 times the root of 2. Two steps
    // sideways and a diagonal one make 55; eight sideways make 128.
    static constexpr std::uint8_t kMost = 128, kSide = 16, kCorner = 23;
    std::vector<std::uint8_t> distance;

    // Nine rows of margin are one more than a distance can span, so sand just outside the band
    // still counts inside it. Rock starts at kMost and is only ever shortened, which keeps the
    // values within a byte.
    SandDistance(const GuideMap& source, int from, int to) : Rows(source, from, to, 9), distance(size()) {
        for (std::size_t i = 0, at = source.at(0, first); i < distance.size(); ++i, ++at)
            distance[i] = source.sand[at] ? 0 : kMost;
        const int width = source.width;
        // Takes the way through one neighbour if that is shorter. Neighbours off the map or
        // outside the rows are passed over, so the map's edge does not count as sand.
        const auto shorten = [&](int x, int y, int dx, int dy) {
            if (x + dx < 0 || x + dx >= width || y + dy < first || y + dy >= end) return;
            std::uint8_t& here = distance[at(x, y)];
            const int through = distance[at(x + dx, y + dy)] + (dx != 0 && dy != 0 ? kCorner : kSide);
            here = static_cast<std::uint8_t>(std::min<int>(here, through));
        };
        // The first sweep brings distances from the left and from above, out of pixels it has
        // already settled; the second brings them from the right and from below. Both are needed,
        // as sand can lie on either side.
        for (int y = first; y < end; ++y)
            for (int x = 0; x < width; ++x) {
                if (distance[at(x, y)] == 0) continue;
                for (const auto& [dx, dy] : {Step{-1, 0}, {0, -1}, {-1, -1}, {1, -1}}) shorten(x, y, dx, dy);
            }
        for (int y = end - 1; y >= first; --y)
            for (int x = width - 1; x >= 0; --x) {
                if (distance[at(x, y)] == 0) continue;
                for (const auto& [dx, dy] : {Step{1, 0}, {0, 1}, {1, 1}, {-1, 1}}) shorten(x, y, dx, dy);
            }
    }
};

// How far rock has risen from the sand: the way up the map, down and sideways counts differently. Known in
// the cells that `wanted` names and good in those whose neighbours are all among them: no ramp is wider than
// a cell.
struct RampDistance : Rows {
    // A distance of kFull is the top of a ramp. The search goes a little past it and then stops,
    // since anything beyond counts as fully risen anyway.
    static constexpr int kFull = 2048, kLast = 2170;
    // Larger than any distance the search can set, so the first way found always replaces it. Rock
    // that is never reached keeps it and comes out as fully risen.
    static constexpr std::uint16_t kUnreached = 0xffff;
    std::vector<std::uint16_t> distance;

    // A shortest-path search from the sand into the rock, with a cost for each of the eight
    // directions. The margin is one whole cell, so the rows begin and end at cell borders.
    RampDistance(const GuideMap& source, const TerrainGuide::Params& params, const std::vector<bool>& wanted,
                 int from, int to)
        : Rows(source, from, to, kCell), distance(size(), kUnreached) {
        std::array<int, 8> cost{};
        for (std::size_t i = 0; i < kSteps.size(); ++i) {
            const auto [dx, dy] = kSteps[i];
            const float length = std::hypot(static_cast<float>(dx), static_cast<float>(dy)),
                        down = static_cast<float>(dy) / length;
            // Blends the widths by direction: straight up the map gives rampUp, straight down
            // rampDown, sideways rampSide, and a diagonal lies about 0.7 of the way from rampSide
            // to one of the others.
            const float width = params.rampSide + (params.rampUp - params.rampSide) * std::max(0.0f, -down) +
                                (params.rampDown - params.rampSide) * std::max(0.0f, down);
            // With a width of 16 a straight step costs 2048 / 16 = 128, so 16 steps reach the top.
            // Widths below 1 count as 1, which avoids a division by zero, and no step is free.
            cost[i] = std::max(static_cast<int>(std::lround(kFull * length / std::max(width, 1.0f))), 1);
        }
        // Pixels wait in a list for each distance.
        struct Entry {
            std::uint32_t pixel;
            // The entry after this one in the same list, or -1 at the end.
            int next;
        };
        std::vector<Entry> entries;
        // An entry is added at most one step beyond kLast, so the dearest step on top of that
        // gives the number of lists needed.
        std::vector<int> lists(static_cast<std::size_t>(*std::ranges::max_element(cost) + kLast + 1), -1);
        // Puts the pixel at the head of its list. The reference points into `lists`, so it stays
        // good when `entries` grows.
        const auto add = [&](std::size_t pixel, int at) {
            int& list = lists[static_cast<std::size_t>(at)];
            entries.push_back({static_cast<std::uint32_t>(pixel), list});
            list = static_cast<int>(entries.size()) - 1;
        };
        // Visits rock alone, and only in wanted cells. Sand is therefore never entered again, and
        // the search does not spread over the rest of the map.
        const auto eachNeighbour = [&](int x, int y, const auto& act) {
            for (std::size_t i = 0; i < kSteps.size(); ++i) {
                const int nx = x + kSteps[i].dx, ny = y + kSteps[i].dy;
                if (nx >= 0 && nx < map.width && ny >= first && ny < end && !map.sand[map.at(nx, ny)] &&
                    wanted[map.cellAt(nx / kCell, ny / kCell)])
                    act(at(nx, ny), cost[i]);
            }
        };
        for (int cy = first / kCell; cy < end / kCell; ++cy)
            for (int cx = 0; cx < map.cellsX; ++cx) {
                if (!wanted[map.cellAt(cx, cy)]) continue;
                for (int y = kCell * cy; y < kCell * (cy + 1); ++y)
                    for (int x = kCell * cx; x < kCell * (cx + 1); ++x) {
                        // All sand gets 0, but only sand that touches rock is put in a list, as no
                        // other sand can lead anywhere.
                        if (!map.sand[map.at(x, y)]) continue;
                        distance[at(x, y)] = 0;
                        bool atRock = false;
                        eachNeighbour(x, y, [&](std::size_t, int) { atRock = true; });
                        if (atRock) add(at(x, y), 0);
                    }
            }
        // The lists are emptied from the nearest to the farthest. Each step costs at least 1, so
        // new entries land in later lists and a pixel's distance is final when its turn comes.
        for (int d = 0; d <= kLast; ++d)
            while (lists[static_cast<std::size_t>(d)] >= 0) {
                const Entry entry = entries[static_cast<std::size_t>(lists[static_cast<std::size_t>(d)])];
                lists[static_cast<std::size_t>(d)] = entry.next;
                // A pixel that was reached by a shorter way later on is still in its old list too;
                // that entry is dropped here.
                if (distance[entry.pixel] != d) continue;
                const int x = static_cast<int>(entry.pixel % row()),
                          y = first + static_cast<int>(entry.pixel / row());
                eachNeighbour(x, y, [&](std::size_t pixel, int step) {
                    if (d + step >= distance[pixel]) return;
                    distance[pixel] = static_cast<std::uint16_t>(d + step);
                    add(pixel, d + step);
                });
            }
    }
    // From 0 at the sand to 1 at the top of the ramp: a distance of 512 gives 0.25.
    float risen(int x, int y) const { return std::min(1.0f, static_cast<float>(distance[at(x, y)]) / kFull); }
};

} // namespace

// --- Cells -------------------------------------------------------------------------------------------------

GuideRelief::GuideRelief(const GuideMap& map, const TerrainGuide::Params& params)
    : cells(map.cells.size()), map_(map), params_(params) {
    findCodes();
    findEnclosed();
    relax();
}

// Works in two passes, because a rim can be told from solid rock only once the codes of all
// neighbours are known.
void GuideRelief::findCodes() {
    for (int cy = 0; cy < map_.cellsY; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            Cell& cell = cells[map_.cellAt(cx, cy)];
            const GuideMap::Cell& source = map_.cells[map_.cellAt(cx, cy)];
            // Starts from all 1024 pixels and takes away the sand ones, which are stored as 1.
            int rock = kCell * kCell;
            for (int y = 0; y < kCell; ++y)
                for (std::size_t i = map_.at(kCell * cx, kCell * cy + y), end = i + kCell; i < end; ++i)
                    rock -= map_.sand[i];
            cell.rock = static_cast<float>(rock) / (kCell * kCell);
            cell.blocked = source.kind == GuideMap::Kind::Mixed && !(source.flags & game::cell::VehiclesPass);
            cell.rough = cell.blocked && (source.flags & game::cell::InfantryPasses);
            // The order of the tests matters. Up to 40 rock pixels of 1024 fall below 0.04 and
            // leave a cell open, whatever its flags. Above that, a cell that is not blocked is
            // solid, even a mixed one with little rock. A blocked cell needs at least 205 rock
            // pixels to be partial.
            cell.code = source.kind == GuideMap::Kind::Sand || cell.rock < 0.04f ? Code::Open
                        : !cell.blocked                                          ? Code::Solid
                        : cell.rock > 0.2f                                       ? Code::Partial
                                                                                 : Code::Open;
        }
    for (int cy = 0; cy < map_.cellsY; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            // Beyond the map's edge this looks at the cell itself, which is solid when it is
            // asked, so the edge alone makes no rim.
            const auto open = [&](int dx, int dy) {
                return cells[map_.clampedCell(cx + dx, cy + dy)].code == Code::Open;
            };
            Cell& cell = cells[map_.cellAt(cx, cy)];
            // Changing codes in place is harmless here: the test asks only for open cells, and
            // none is made or lost in this pass.
            if (cell.code == Code::Solid && (open(-1, 0) || open(1, 0) || open(0, -1) || open(0, 1)))
                cell.code = Code::Rim;
        }
}

// Gathers partial cells that join by their sides into groups, each once. A group touching open
// ground even at a corner is not enclosed. Enclosed cells then count as firm and free, which
// changes how bandHeights treats them.
void GuideRelief::findEnclosed() {
    std::vector<bool> seen(cells.size());
    for (int cy = 0; cy < map_.cellsY; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            std::vector<std::array<int, 2>> group;
            const auto add = [&](int x, int y) {
                const std::size_t i = map_.cellAt(x, y);
                if (seen[i] || cells[i].code != Code::Partial) return;
                seen[i] = true;
                group.push_back({x, y});
            };
            add(cx, cy);
            bool atOpen = false;
            // The group grows while it is walked, so this goes by index and copies each cell's
            // position; a reference could dangle after a push.
            for (std::size_t next = 0; next < group.size(); ++next) {
                const auto [x, y] = group[next];
                for (const auto& [dx, dy] : kSteps) {
                    // The outside of the map does not count as open ground.
                    if (!map_.onMap(x + dx, y + dy)) continue;
                    atOpen |= cells[map_.cellAt(x + dx, y + dy)].code == Code::Open;
                    if (dx == 0 || dy == 0) add(x + dx, y + dy);
                }
            }
            for (const auto& [x, y] : group) cells[map_.cellAt(x, y)].enclosed = !atOpen;
        }
}

// How much darker than usual the rock of a cell is, with what lies around each pixel: 0 to 1.
float GuideRelief::darkness(int cx, int cy) const {
    // The window is 13 x 13 pixels. Together with 6 more on each side, a cell needs 44 x 44
    // pixels.
    constexpr int kReach = 6, kWindow = 2 * kReach + 1, kAll = kCell + 2 * kReach;
    struct Sum {
        int tone = 0, count = 0;
    };
    // For each row, the sums over 13 pixels centred on each column of the cell. Adding 13 such
    // rows then gives a window without visiting all its 169 pixels.
    std::array<std::array<Sum, kCell>, kAll> rows{};
    for (int j = 0; j < kAll; ++j) {
        const int y = std::clamp(kCell * cy + j - kReach, 0, map_.height - 1);
        // Running sums: upTo[i] covers the first i pixels of the row, so the difference of two
        // entries is the sum between them.
        std::array<Sum, kAll + 1> upTo{};
        for (std::size_t i = 0; i < kAll; ++i) {
            const int x = std::clamp(kCell * cx + static_cast<int>(i) - kReach, 0, map_.width - 1);
            upTo[i + 1] = upTo[i];
            if (map_.sand[map_.at(x, y)]) continue;
            const GuideMap::Tile* detail = map_.detail(map_.cellAt(x / kCell, y / kCell));
            // Cells that are all rock have no detail and count as tone 0, which pulls the mean
            // towards usual rock.
            upTo[i + 1].tone += detail ? detail->tone[GuideMap::inTile(x, y)] : 0;
            ++upTo[i + 1].count;
        }
        for (std::size_t x = 0; x < kCell; ++x)
            rows[static_cast<std::size_t>(j)][x] = {upTo[x + kWindow].tone - upTo[x].tone,
                                                    upTo[x + kWindow].count - upTo[x].count};
    }
    int total = 0, pixels = 0;
    for (int x = 0; x < kCell; ++x)
        for (int y = 0; y < kCell; ++y) {
            if (map_.sand[map_.at(kCell * cx + x, kCell * cy + y)]) continue;
            Sum sum;
            for (int j = y; j < y + kWindow; ++j) {
                const Sum& row = rows[static_cast<std::size_t>(j)][static_cast<std::size_t>(x)];
                sum.tone += row.tone;
                sum.count += row.count;
            }
            // The pixel itself is rock and lies in the window, so the count is never 0. Dark tones
            // are negative, hence the -127: a mean tone of -21.6 gives 0.17, halfway up the range
            // from 0.1 to 0.24, and so about 0.5.
            const float darker = static_cast<float>(sum.tone) / (-127 * static_cast<float>(sum.count));
            total += toByte(smoothstep(clamp01((darker - 0.1f) / 0.14f)));
            ++pixels;
        }
    // A cell without rock has no darkness, rather than a division by zero.
    return pixels > 0 ? static_cast<float>(total) / (255 * static_cast<float>(pixels)) : 0;
}

// Heights settle between the edges, which are low, and what is held up: dark loose rock.
void GuideRelief::relax() {
    for (int cy = 0; cy < map_.cellsY; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            Cell& cell = cells[map_.cellAt(cx, cy)];
            // Only a start for the sweeps. Rim and open cells keep their 0 and are never changed,
            // so they are the low edges that the rest settles against.
            if (cell.code == Code::Solid) cell.height = 0.5f;
            if (cell.code != Code::Partial) continue;
            // A darkness of 0.23 becomes 0.5; from 0.34 on it is 1.
            const float dark = clamp01((darkness(cx, cy) - 0.12f) / 0.22f);
            const bool loose = !cell.rough && !cell.enclosed;
            // Loose rock has to be dark to stand up, but a cell with at least 85% rock is never
            // flat. If such a cell is not loose it gets no shade of its own and just follows its
            // neighbours.
            cell.flat = !(loose && dark >= 0.35f) && cell.rock < 0.85f;
            cell.shade = cell.height = loose && !cell.flat ? dark : 0;
        }
    // Heights are replaced in place, so cells later in a sweep already use the new ones. The
    // number of sweeps is fixed, with no test for whether anything still moves.
    for (int sweep = 0; sweep < 200; ++sweep)
        for (int cy = 0; cy < map_.cellsY; ++cy)
            for (int cx = 0; cx < map_.cellsX; ++cx) {
                Cell& cell = cells[map_.cellAt(cx, cy)];
                if ((cell.code != Code::Partial && cell.code != Code::Solid) || cell.flat) continue;
                // At the map's edge the cell stands in for its absent neighbour, so the edge pulls
                // it neither up nor down.
                const auto height = [&](int dx, int dy) {
                    return cells[map_.clampedCell(cx + dx, cy + dy)].height;
                };
                const float mean = 0.25f * (height(-1, 0) + height(1, 0) + height(0, -1) + height(0, 1));
                // Shade is how firmly a partial cell holds its height: with shade 0.5 and a mean
                // of 0.2 it gets 0.6, and with shade 1 it stays at 1.
                cell.height = cell.code == Code::Partial ? (1 - cell.shade) * mean + cell.shade : mean;
            }
}

// --- Pixels ------------------------------------------------------------------------------------------------

// A cell with the eight around it, for the heights of its pixels.
struct GuideRelief::Blend {
    // Row by row, with the cell itself at 4. Off the map the nearest cell is repeated; `onMap`
    // tells those copies apart.
    std::array<const Cell*, 9> around{};
    std::array<bool, 9> onMap{};

    Blend(const GuideRelief& relief, int cx, int cy) {
        for (std::size_t i = 0; i < 9; ++i) {
            const int x = cx + static_cast<int>(i % 3) - 1, y = cy + static_cast<int>(i / 3) - 1;
            around[i] = &relief.cells[relief.map_.clampedCell(x, y)];
            onMap[i] = relief.map_.onMap(x, y);
        }
    }
    // Between the four nearest cells, or those of them that are high ground.
    float height(int x, int y, bool firmOnly) const {
        // Measured in cells from the middle of this one. At x = 0, u is -0.484: the left cell and
        // this one are blended, with fx = 0.516 as this one's share.
        const float u = (static_cast<float>(x) + 0.5f) / kCell - 0.5f,
                    v = (static_cast<float>(y) + 0.5f) / kCell - 0.5f;
        const std::size_t left = u < 0 ? 0 : 1, top = v < 0 ? 0 : 1;
        const float fx = u < 0 ? u + 1 : u, fy = v < 0 ? v + 1 : v;
        float sum = 0, weights = 0;
        for (std::size_t k = 0; k < 4; ++k) {
            const Cell& cell = *around[3 * (top + k / 2) + left + k % 2];
            if (firmOnly ? !cell.firm() : cell.code == Code::Open) continue;
            const float weight = (k % 2 ? fx : 1 - fx) * (k / 2 ? fy : 1 - fy);
            sum += weight * cell.height;
            weights += weight;
        }
        // None of the four counted.
        return weights > 0.0001f ? sum / weights : 0;
    }
    struct Firm {
        float height = 0, away = kNear; // pixels
    };
    // The high ground around, as it counts at a pixel.
    Firm firmAround(int x, int y) const {
        Firm result;
        float weights = 0;
        for (std::size_t i = 0; i < 9; ++i) {
            // Copies from beyond the edge are skipped; otherwise a firm cell at the border would
            // count as its own neighbour.
            if (i == 4 || !onMap[i] || !around[i]->firm()) continue;
            const auto steps = [](std::size_t side, int at) {
                // The first pixel beside a neighbour is 1 away from it, at either side: at = 0
                // gives 1 on the left, and at = 31 gives 32 - 31 = 1 on the right.
                return static_cast<float>(side == 0 ? at + 1 : side == 2 ? kCell - at : 0);
            };
            const float away = std::hypot(steps(i % 3, x), steps(i / 3, y));
            if (away >= kNear) continue;
            // Nearer cells count for much more: at 4 and 14 pixels the weights are 400 and 100.
            // They fade to 0 at kNear, so a cell drops out without a jump.
            const float weight = (kNear - away) * (kNear - away);
            result.height += weight * around[i]->height;
            weights += weight;
            result.away = std::min(result.away, away);
        }
        if (weights > 0) result.height /= weights;
        return result;
    }
    // Such a cell can be skipped, as its pixels would come out as 0, which is what the arrays were
    // filled with.
    bool level() const { // nothing rises in the cell
        return around[4]->rock == 0 && std::ranges::none_of(around, [](const Cell* cell) {
                   return cell->firm() && cell->height > 0;
               });
    }
};

std::vector<std::uint8_t> GuideRelief::heights(std::vector<std::uint8_t>* bake) const {
    const std::size_t pixels = map_.sand.size();
    std::vector<std::uint8_t> bytes(pixels, 0);
    if (bake) bake->assign(pixels, 0);
    // Only then are float heights kept; otherwise the bytes from the bands are final.
    const bool limited = params_.reimagined && !bake;
    std::vector<float> values(limited ? pixels : 0, 0);
    // Rounded up, so that 10 rows of cells make 3 bands, the last with 2 rows. Bands write to
    // separate pixels and need no lock.
    inParallel((map_.cellsY + kBand - 1) / kBand,
               [&](int band) { bandHeights(band, bytes, bake, limited ? &values : nullptr); });
    if (limited) limitSlopes(values, bytes);
    return bytes;
}

void GuideRelief::bandHeights(int band, std::vector<std::uint8_t>& bytes, std::vector<std::uint8_t>* bake,
                              std::vector<float>* values) const {
    const int from = kBand * band, to = std::min(from + kBand, map_.cellsY);
    const SandDistance sand(map_, kCell * from, kCell * to);
    // Stays empty when the band has no loose rock, and then no ramp distances are worked out. The
    // cells around are included because their sand can be the nearest.
    std::vector<bool> wanted; // cells around loose rock
    for (int cy = from; cy < to; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            if (cells[map_.cellAt(cx, cy)].free()) continue;
            wanted.resize(cells.size());
            wanted[map_.cellAt(cx, cy)] = true;
            for (const auto& [dx, dy] : kSteps) wanted[map_.clampedCell(cx + dx, cy + dy)] = true;
        }
    std::optional<RampDistance> ramp;
    if (!wanted.empty()) ramp.emplace(map_, params_, wanted, kCell * from, kCell * to);
    for (int cy = from; cy < to; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            const Blend blend(*this, cx, cy);
            if (blend.level()) continue;
            const bool free = cells[map_.cellAt(cx, cy)].free();
            for (int y = 0; y < kCell; ++y)
                for (int x = 0; x < kCell; ++x) {
                    const int px = kCell * cx + x, py = kCell * cy + y;
                    const std::size_t pixel = map_.at(px, py);
                    const bool rock = !map_.sand[pixel];
                    // Sand stays at 0 unless slopes are to be limited; then it too is raised
                    // beside high ground.
                    if (!rock && !values) continue;
                    float height = 0, own = 0; // own: without the high ground beside it
                    if (free) {
                        height = blend.height(x, y, true);
                    } else {
                        // `ramp` is always set here: a cell that is not free has put itself into
                        // `wanted`.
                        if (rock) own = blend.height(x, y, false) * ramp->risen(px, py);
                        const Blend::Firm firm = blend.firmAround(x, y);
                        // Fades between the pixel's own height and the high ground beside it. At
                        // 12 pixels away t is 0.5 and both count half.
                        const float t = smoothstep(firm.away / kNear);
                        own *= t;
                        height = own + (1 - t) * firm.height;
                    }
                    // Rock is never as low as sand.
                    const float foot =
                        0.13333334f *
                        smoothstep(static_cast<float>(sand.distance[sand.at(px, py)]) / SandDistance::kMost);
                    // Squeezes the height into the range above the foot: 0 becomes the foot, at
                    // most 0.133, and 1 stays 1.
                    height = clamp01((1 - foot) * height + foot);
                    bytes[pixel] = toByte(height);
                    if (values) (*values)[pixel] = height;
                    // The bake leaves out the high ground: free cells show their foot alone, and
                    // loose rock rises to 0.5 at most.
                    if (bake) (*bake)[pixel] = toByte((0.5f - foot) * own + foot);
                }
        }
}

// --- Slopes ------------------------------------------------------------------------------------------------

namespace {

// The height that `steepened` turns into a given one.
struct Flattened {
    std::array<float, 1025> table{};

    // Samples `steepened` at 1024 even steps. The search below needs the entries in ascending
    // order.
    Flattened() {
        for (std::size_t i = 0; i < table.size(); ++i) table[i] = steepened(static_cast<float>(i) / 1024);
        // Matches the upper clamp in the search, so lower_bound always finds an entry.
        table.back() = 2.4f;
    }
    float operator()(float height) const {
        const auto above = std::lower_bound(table.begin(), table.end(), std::clamp(height, 0.0f, 2.4f));
        if (above == table.begin()) return 0;
        const float low = *(above - 1), part = *above > low ? (height - low) / (*above - low) : 0;
        // Interpolates between two entries: halfway between 511 and 512 gives 511.5 / 1024.
        return (static_cast<float>(above - table.begin() - 1) + part) / 1024;
    }
};

} // namespace

// High ground rises no more than a third of a pixel with each one; what lies beside it follows.
void GuideRelief::limitSlopes(std::vector<float>& heights, std::vector<std::uint8_t>& bytes) const {
    // The most that a height may differ from a neighbour's, sideways and diagonally, on the scale
    // of `steepened`. kNone marks pixels that are not free and the border; being so large, it
    // never lowers anything.
    constexpr float kSide = 0.011666667f, kCorner = 0.016499158f, kNone = 1e9f;
    // Changed in place: from here on `heights` is on the steepened scale and has to go through
    // Flattened to become bytes.
    for (float& height : heights) height = steepened(height);

    // Free ground alone, with a border, so that every pixel has eight neighbours.
    const std::size_t row = static_cast<std::size_t>(map_.width) + 2;
    std::vector<float> limit(row * (static_cast<std::size_t>(map_.height) + 2), kNone);
    const auto at = [&](int x, int y) {
        return static_cast<std::size_t>(y + 1) * row + static_cast<std::size_t>(x + 1);
    };
    // Free cells without any height are not marked, but their pixels are in `limit` and still hold
    // down those beside them.
    std::vector<std::uint8_t> high(cells.size(), 0); // free cells that may sink
    for (int cy = 0; cy < map_.cellsY; ++cy)
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            if (!cells[map_.cellAt(cx, cy)].free()) continue;
            for (int y = kCell * cy; y < kCell * (cy + 1); ++y) {
                const float* from = &heights[map_.at(kCell * cx, y)];
                std::copy_n(from, kCell, &limit[at(kCell * cx, y)]);
                if (std::any_of(from, from + kCell, [](float h) { return h > 0; }))
                    high[map_.cellAt(cx, cy)] = 1;
            }
        }

    // Each pass goes over the map in one direction. What no neighbour has touched since the pass before
    // stays.
    std::vector<int> lowered(cells.size(), -1); // the last pass that did
    // True if this cell or one around it was lowered in the pass before or already in this one.
    // Called with pass 1, it asks whether any pass did so.
    const auto stirred = [&](int cx, int cy, int pass) {
        for (int y = std::max(cy - 1, 0); y <= std::min(cy + 1, map_.cellsY - 1); ++y)
            for (int x = std::max(cx - 1, 0); x <= std::min(cx + 1, map_.cellsX - 1); ++x)
                if (lowered[map_.cellAt(x, y)] >= pass - 1) return true;
        return false;
    };
    for (int pass = 0; pass < 16; ++pass) {
        const bool back = pass % 2 != 0;
        // Going forward, the neighbours read are the left one and the three above; going back, the
        // right one and the three below. These are the ones the pass has already dealt with, so a
        // low spot spreads far in a single pass.
        const std::ptrdiff_t step = back ? 1 : -1, line = step * static_cast<std::ptrdiff_t>(row);
        bool any = false;
        for (int i = 0; i < map_.height; ++i)
            for (int j = 0; j < map_.cellsX; ++j) {
                const int y = back ? map_.height - 1 - i : i, cx = back ? map_.cellsX - 1 - j : j;
                const std::size_t cell = map_.cellAt(cx, y / kCell);
                // The first two passes visit all marked cells, one in each direction, before
                // `lowered` can be relied on.
                if (!high[cell] || (pass > 1 && !stirred(cx, y / kCell, pass))) continue;
                bool less = false;
                float* here = &limit[at(kCell * cx + (back ? kCell - 1 : 0), y)];
                for (int k = 0; k < kCell; ++k, here -= step) {
                    // Beside a pixel at 0.5, one at 0.9 sinks to about 0.512.
                    const float most = std::min(std::min(here[step], here[line]) + kSide,
                                                std::min(here[line - 1], here[line + 1]) + kCorner);
                    if (most >= *here) continue;
                    *here = most;
                    less = true;
                }
                if (less) {
                    lowered[cell] = pass;
                    any = true;
                }
            }
        // The forward pass before has settled one half of the neighbours, and this one found
        // nothing to do for the other.
        if (!any && back) break;
    }

    const Flattened flattened;
    // The arrays are only read now, and each task writes bytes in its own row of cells.
    inParallel(map_.cellsY, [&](int cy) {
        // One pixel more than kNear, so all free ground that can have an effect lies in the
        // window.
        constexpr int kReach = 25, kAll = kCell + 2 * kReach;
        for (int cx = 0; cx < map_.cellsX; ++cx) {
            if (!stirred(cx, cy, 1)) continue; // nothing sank here or beside it
            if (cells[map_.cellAt(cx, cy)].free()) {
                // Nothing sank in the cell itself, so its bytes from the bands still hold.
                if (lowered[map_.cellAt(cx, cy)] < 0) continue;
                for (int y = kCell * cy; y < kCell * (cy + 1); ++y)
                    for (int x = kCell * cx; x < kCell * (cx + 1); ++x)
                        bytes[map_.at(x, y)] = toByte(flattened(limit[at(x, y)]));
                continue;
            }
            // How far free ground is, and how much it sank there.
            struct Sunk {
                float away = kNone, drop = 0;
            };
            std::vector<Sunk> sunk(kAll * kAll);
            const auto local = [&](int x, int y) -> Sunk& {
                return sunk[static_cast<std::size_t>((y - kCell * cy + kReach) * kAll + x - kCell * cx +
                                                     kReach)];
            };
            const int x0 = std::max(kCell * cx - kReach, 0), y0 = std::max(kCell * cy - kReach, 0),
                      x1 = std::min(kCell * (cx + 1) + kReach, map_.width) - 1,
                      y1 = std::min(kCell * (cy + 1) + kReach, map_.height) - 1;
            // Pixels of cells that are not free were left at kNone.
            const auto isFree = [&](int x, int y) { return limit[at(x, y)] < kNone; };
            for (int y = y0; y <= y1; ++y)
                for (int x = x0; x <= x1; ++x)
                    if (isFree(x, y)) local(x, y) = {0, heights[map_.at(x, y)] - limit[at(x, y)]};
            // Passes on the distance and the drop together, so each pixel ends up with the drop of
            // the free ground its shortest way leads to. Nothing is passed on from kNear outwards.
            const auto reach = [&](int x, int y, int dx, int dy) {
                if (x + dx < x0 || x + dx > x1 || y + dy < y0 || y + dy > y1) return;
                const Sunk& from = local(x + dx, y + dy);
                const float away = from.away + (dx != 0 && dy != 0 ? 1.4142135f : 1);
                if (from.away < kNear && away < local(x, y).away) local(x, y) = {away, from.drop};
            };
            for (int y = y0; y <= y1; ++y)
                for (int x = x0; x <= x1; ++x)
                    for (const auto& [dx, dy] : {Step{-1, 0}, {0, -1}, {-1, -1}, {1, -1}})
                        if (!isFree(x, y)) reach(x, y, dx, dy);
            for (int y = y1; y >= y0; --y)
                for (int x = x1; x >= x0; --x)
                    for (const auto& [dx, dy] : {Step{1, 0}, {0, 1}, {1, 1}, {-1, 1}})
                        if (!isFree(x, y)) reach(x, y, dx, dy);
            for (int y = kCell * cy; y < kCell * (cy + 1); ++y)
                for (int x = kCell * cx; x < kCell * (cx + 1); ++x) {
                    const Sunk& nearest = local(x, y);
                    // The same fade with which bandHeights mixed in the high ground, so what lies
                    // beside it sinks in proportion. At 12 pixels the share is 0.5, and a drop of
                    // 0.2 lowers the pixel by 0.1.
                    const float share = 1 - smoothstep(clamp01(nearest.away / kNear));
                    if (share > 0 && nearest.drop > 0)
                        bytes[map_.at(x, y)] =
                            toByte(flattened(heights[map_.at(x, y)] - share * nearest.drop));
                }
        }
    });
}

} // namespace vyr::render3d
