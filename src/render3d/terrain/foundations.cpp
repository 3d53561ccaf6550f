// Buildings stand on flat ground. Around a pad the ground slopes up or down to it, and where a building has
// gone its pad stays, so that the ground never jumps.
#include "game/world/world.h"
#include "render3d/core/switches.h"
#include "render3d/terrain/parallel.h"
#include "render3d/terrain/terrain.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <queue>
#include <tuple>

namespace vyr::render3d {

namespace {

// Works out flat pads under the buildings and bends the ground to them. updateFoundations runs the
// whole path: setFoundations finds the pads, gives them heights and reports the places that
// changed; these wait in pending_, and workIn has applyFoundations recompute the heights there.
// baseHeights, the ground without pads, is only read, so the heights can be worked out afresh each
// time. foundations stays sorted, as find depends on it, and cellFoundation_ holds indexes into
// it. A change either shows at once or is kept as an offset that stepFoundationEase lets fade.
constexpr float kReach = 160; // world pixels around a pad that lead over to it
constexpr float kNone = 1e30f;
// Six cells of 32 pixels are 192, more than kReach, so the cells marked as near a pad contain all
// that its slopes can touch.
constexpr int kNear = 6; // cells

bool before(const Terrain::Foundation& a, const Terrain::Foundation& b) {
    return std::tie(a.cy, a.cx, a.footprint) < std::tie(b.cy, b.cx, b.footprint);
}

// The footprint is a square of 4 x 4 cells, one bit each, row by row: bit 6 is column 2 of row 1.
// Cells off the map are passed on too, so callers that index by cell test onMap.
template<class Use> void forCells(const Terrain::Foundation& pad, Use use) {
    for (int i = 0; i < 16; ++i)
        if (pad.footprint >> i & 1) use(pad.cx + i % 4, pad.cy + i / 4, static_cast<std::uint16_t>(1 << i));
}

// Takes away the cells that the other one covers.
void removeCells(Terrain::Foundation& pad, const Terrain::Foundation& other) {
    forCells(other, [&](int cx, int cy, std::uint16_t) {
        // Turns the cell into a bit of this pad's own square: for a pad at 10,10 the cell 11,12 is
        // column 1, row 2, so bit 9. Cells outside the square have no bit here.
        const int column = cx - pad.cx, row = cy - pad.cy;
        if (column >= 0 && row >= 0 && column < 4 && row < 4)
            pad.footprint &= static_cast<std::uint16_t>(~(1 << (4 * row + column)));
    });
    pad.occupied &= pad.footprint;
}

const Terrain::Foundation* find(const std::vector<Terrain::Foundation>& sorted,
                                const Terrain::Foundation& key) {
    const auto at = std::ranges::lower_bound(sorted, key, before);
    return at != sorted.end() && at->sameKey(key) ? &*at : nullptr;
}

} // namespace

// --- Which pads there are ----------------------------------------------------------------------------------

std::vector<Terrain::Foundation> Terrain::buildingPads(const game::World& world) const {
    std::vector<Foundation> pads;
    if (!foundationsEnabled) return pads;
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side)) {
            const formats::BuildingTemplate& traits = world.buildingTemplate(static_cast<int>(building.type));
            const auto cells = static_cast<std::uint16_t>(traits.placementMask);
            if (cells)
                pads.push_back({building.cellX, building.cellY, cells, 0,
                                static_cast<std::uint16_t>(cells & traits.occupiedMask)});
        }
    std::ranges::sort(pads, before);
    return pads;
}

// Compares the pads of the last call, still in foundations, with those of the buildings that stand
// now, and adds what is left of the pads whose buildings have gone.
void Terrain::keepPadsOfGone(std::vector<Foundation>& pads) {
    static const bool easeBack = isSet("VYR_FOUNDATION_EASEBACK");
    if (easeBack || !foundationsEnabled) {
        sticky_.clear();
        return;
    }
    for (const Foundation& old : foundations) {
        if (old.sticky || find(pads, old)) continue;
        // The newest pad takes shared cells from the older ones, so that no cell has two sticky
        // heights; a pad left without cells goes.
        for (Foundation& pad : sticky_) removeCells(pad, old);
        std::erase_if(sticky_, [](const Foundation& pad) { return pad.footprint == 0; });
        sticky_.push_back(old);
        sticky_.back().sticky = true;
    }
    if (sticky_.empty()) return;
    // Counted before sticky pads are appended, so that each is cut only by buildings that stand.
    const std::size_t standing = pads.size();
    // A copy is cut, not the entry itself: sticky_ keeps the cells under a new building, where
    // settle looks up the old height.
    for (Foundation pad : sticky_) {
        for (std::size_t i = 0; i < standing; ++i)
            if (std::abs(pads[i].cx - pad.cx) < 4 && std::abs(pads[i].cy - pad.cy) < 4)
                removeCells(pad, pads[i]);
        if (pad.footprint) pads.push_back(pad);
    }
    std::ranges::sort(pads, before);
}

// False means that no ground has to move. That can also happen when the list changed: a building
// that goes may leave a sticky pad of the same height in its place.
bool Terrain::setFoundations(const game::World& world, std::vector<CellBox>& changed) {
    std::vector<Foundation> pads = buildingPads(world);
    keepPadsOfGone(pads);
    if (std::ranges::equal(pads, foundations, [](const Foundation& a, const Foundation& b) {
            return a.sameKey(b) && a.sticky == b.sticky;
        }))
        return false;

    std::ranges::fill(cellFoundation_, -1);
    for (std::size_t i = 0; i < pads.size(); ++i)
        forCells(pads[i], [&](int cx, int cy, std::uint16_t) {
            if (onMap(cx, cy)) cellFoundation_[cellIndex(cx, cy)] = static_cast<int>(i);
        });
    // harmonise moves only pads that settle has not marked as settled, so settle comes first. It
    // and the comparison below still need the old list, which is why foundations is replaced last.
    settle(pads);
    harmonise(pads, cellFoundation_);

    // Far apart they are kept apart: bases at both ends of the map often change in the same frame.
    changed.clear();
    foundationAdded_ = false;
    const auto grow = [&](const Foundation& pad) {
        CellBox box{mapWidth, mapHeight, -1, -1};
        const auto add = [&box](const CellBox& other) {
            box = {std::min(box.x0, other.x0), std::min(box.y0, other.y0), std::max(box.x1, other.x1),
                   std::max(box.y1, other.y1)};
        };
        forCells(pad, [&](int cx, int cy, std::uint16_t) { add({cx, cy, cx, cy}); });
        // The ground around both boxes reaches kNear cells outwards, with 2 to spare: 14 in all.
        // In the same rows, a box that ends at column 10 merges with one that starts at 24, not
        // with one at 25.
        constexpr int kApart = 2 * kNear + 2; // cells
        for (std::size_t i = 0; i < changed.size();) {
            const CellBox other = changed[i];
            if (other.x0 - box.x1 > kApart || box.x0 - other.x1 > kApart || other.y0 - box.y1 > kApart ||
                box.y0 - other.y1 > kApart) {
                ++i;
                continue;
            }
            add(other);
            changed.erase(changed.begin() + static_cast<std::ptrdiff_t>(i));
            i = 0; // the larger one may reach others
        }
        if (box.x1 >= 0) changed.push_back(box);
    };
    for (const Foundation& pad : pads) {
        const Foundation* old = find(foundations, pad);
        if (old && std::abs(old->padHeight - pad.padHeight) <= 0.0001f) continue;
        foundationAdded_ |= !old;
        grow(pad);
    }
    for (const Foundation& old : foundations)
        if (!find(pads, old)) grow(old);

    // Marks a square of 13 x 13 cells around each pad cell, cut off at the edge of the map.
    // applyFoundations uses it to pass over ground that no pad can reach.
    std::ranges::fill(cellNearPad_, 0);
    for (int cy = 0; cy < mapHeight; ++cy)
        for (int cx = 0; cx < mapWidth; ++cx) {
            if (cellFoundation_[cellIndex(cx, cy)] < 0) continue;
            for (int y = std::max(cy - kNear, 0); y <= std::min(cy + kNear, mapHeight - 1); ++y)
                std::fill_n(&cellNearPad_[cellIndex(std::max(cx - kNear, 0), y)],
                            std::min(cx + kNear, mapWidth - 1) - std::max(cx - kNear, 0) + 1,
                            std::uint8_t{1});
        }
    foundations = std::move(pads);
    return !changed.empty();
}

// --- How high they lie -------------------------------------------------------------------------------------

// Low in the ground it covers: three tenths of it lie deeper. What two cells share counts for both.
float Terrain::naturalPadHeight(const Foundation& pad) const {
    std::vector<float> ground;
    forCells(pad, [&](int cx, int cy, std::uint16_t) {
        if (!onMap(cx, cy)) return;
        for (int y = cy * vertsPerCell; y <= (cy + 1) * vertsPerCell; ++y)
            for (int x = cx * vertsPerCell; x <= (cx + 1) * vertsPerCell; ++x)
                ground.push_back(baseHeights[vertexIndex(x, y)]);
    });
    if (ground.empty()) return 0;
    // With 81 samples the rank is 0.3 x 80 = 24; nth_element puts that one in place without
    // sorting the rest.
    const auto rank = std::lround(0.3 * static_cast<double>(ground.size() - 1));
    std::ranges::nth_element(ground, ground.begin() + rank);
    return ground[static_cast<std::size_t>(rank)];
}

// Settled pads hold their height through harmonise; for the others the height set here is only a
// first proposal.
void Terrain::settle(std::vector<Foundation>& pads) const {
    std::vector<int> stickyOf;
    if (!sticky_.empty()) {
        stickyOf.assign(cellClass.size(), -1);
        for (std::size_t i = 0; i < sticky_.size(); ++i)
            forCells(sticky_[i], [&](int cx, int cy, std::uint16_t) {
                if (onMap(cx, cy)) stickyOf[cellIndex(cx, cy)] = static_cast<int>(i);
            });
    }
    for (Foundation& pad : pads) {
        if (pad.sticky) {
            pad.settled = true;
            continue;
        }
        // A building keeps the height it got, whatever comes next to it. A sticky pad with the
        // same key does not count: that is a new building on the old place, handled below.
        if (const Foundation* old = find(foundations, pad); old && !old->sticky) {
            pad.padHeight = old->padHeight;
            pad.settled = true;
            continue;
        }
        // On the place of an earlier building the ground is level already.
        std::vector<int> under; // by cell
        int cells = 0;
        forCells(pad, [&](int cx, int cy, std::uint16_t) {
            if (!onMap(cx, cy)) return;
            ++cells;
            if (!stickyOf.empty() && stickyOf[cellIndex(cx, cy)] >= 0)
                under.push_back(stickyOf[cellIndex(cx, cy)]);
        });
        if (under.empty()) {
            pad.padHeight = naturalPadHeight(pad);
            continue;
        }
        const auto heightOf = [&](int i) { return sticky_[static_cast<std::size_t>(i)].padHeight; };
        float low = kNone, high = -kNone, sum = 0;
        for (const int i : under) {
            low = std::min(low, heightOf(i));
            high = std::max(high, heightOf(i));
            sum += heightOf(i);
        }
        // Wholly on old pads of nearly one height, it takes the commonest of them: 10, 10 and 11
        // give 10, so most of that ground stays still. Otherwise it takes their mean, in which
        // cells without an old pad have no part.
        if (static_cast<int>(under.size()) == cells && high - low <= 1.5f) {
            const auto most =
                std::ranges::max_element(under, {}, [&](int i) { return std::ranges::count(under, i); });
            pad.padHeight = heightOf(*most);
        } else {
            pad.padHeight = sum / static_cast<float>(under.size());
        }
    }
}

// Neighbours end at heights that a slope between them can join.
void Terrain::harmonise(std::vector<Foundation>& pads, const std::vector<int>& padOfCell) const {
    // Collects the pairs of pads with cells at most 4 apart, then moves them towards each other,
    // sweep by sweep, until no pair that can move is too steep or the sweeps run out.
    std::vector<Pair> pairs;
    std::map<std::pair<int, int>, std::size_t> known;
    std::vector<int> cells(pads.size(), 0);
    const auto solid = [&](const Foundation& pad, int cx, int cy) {
        return pad.occupied >> (4 * (cy - pad.cy) + cx - pad.cx) & 1;
    };
    for (int cy = 0; cy < mapHeight; ++cy)
        for (int cx = 0; cx < mapWidth; ++cx) {
            const int a = padOfCell[cellIndex(cx, cy)];
            if (a < 0) continue;
            ++cells[static_cast<std::size_t>(a)];
            for (int y = std::max(cy - 4, 0); y <= std::min(cy + 4, mapHeight - 1); ++y)
                for (int x = std::max(cx - 4, 0); x <= std::min(cx + 4, mapWidth - 1); ++x) {
                    const int b = padOfCell[cellIndex(x, y)];
                    if (b <= a) continue;
                    // The free cells between the two, in pixels: three columns apart in one row
                    // leaves two, so 64; neighbours, diagonal ones too, give 0.
                    const float gap = 32 * std::hypot(static_cast<float>(std::max(std::abs(x - cx) - 1, 0)),
                                                      static_cast<float>(std::max(std::abs(y - cy) - 1, 0)));
                    const bool touch = gap == 0 && !(solid(pads[static_cast<std::size_t>(a)], cx, cy) &&
                                                     solid(pads[static_cast<std::size_t>(b)], x, y));
                    const auto [at, isNew] = known.try_emplace({a, b}, pairs.size());
                    if (isNew) pairs.push_back({a, b, gap, false});
                    Pair& pair = pairs[at->second];
                    pair.gap = std::min(pair.gap, gap);
                    pair.touch |= touch;
                }
        }
    bool moved = true;
    // Moving one pad can upset a pair already dealt with, hence the repeats; 64 is the limit if
    // they do not come to rest.
    for (int sweep = 0; sweep < 64 && moved; ++sweep) {
        moved = false;
        for (const Pair& pair : pairs) {
            Foundation &a = pads[static_cast<std::size_t>(pair.a)],
                       &b = pads[static_cast<std::size_t>(pair.b)];
            // Pads that meet only where both cells are occupied may keep any step between them,
            // and two settled pads cannot move.
            if ((pair.gap == 0 && !pair.touch) || (a.settled && b.settled)) continue;
            const float difference = b.padHeight - a.padHeight;
            // Pads that touch may differ by 3, others by 0.42 for each pixel between them: 26.88
            // across a gap of 64.
            const float excess = std::abs(difference) - (pair.touch ? 3 : 0.42f * pair.gap);
            if (!(excess > 0.01f)) continue;
            const auto cellsA = static_cast<float>(cells[static_cast<std::size_t>(pair.a)]),
                       cellsB = static_cast<float>(cells[static_cast<std::size_t>(pair.b)]);
            // The larger pad moves less, a settled one not at all. With 6 cells in a, 2 in b and
            // an excess of 8, the share is 0.25: a moves by 2, b by 6 the other way.
            const float share = a.settled ? 0 : b.settled ? 1 : cellsB / (cellsA + cellsB);
            const float way = std::copysign(excess, difference);
            a.padHeight += share * way;
            b.padHeight -= (1 - share) * way;
            moved = true;
        }
    }
}

// --- The ground around them --------------------------------------------------------------------------------

void Terrain::commit(int x, int y, float h, VertexBox* changed) {
    const std::size_t v = vertexIndex(x, y);
    if (changed && h != heights[v]) changed->add(x, y);
    // h is the height to end at; during an ease, heights holds that plus the offset. Either the
    // offset is kept on top, or it is dropped and the vertex is at its goal at once.
    if (!easeOffset_.empty()) {
        if (keepEase_)
            h += easeOffset_[v];
        else
            easeOffset_[v] = 0;
    }
    heights[v] = vertices[v].pos.y = h;
    topHeight = std::max(topHeight, h);
}

// Computes the heights in box afresh from baseHeights and the pads. Without `changed` to tell what
// moved, it returns true in any case.
bool Terrain::applyFoundations(VertexBox box, VertexBox* changed) {
    bool near = false;
    if (!foundations.empty() && !box.empty())
        for (int cy = std::max(box.y0 / vertsPerCell - 1, 0);
             cy <= std::min(box.y1 / vertsPerCell, mapHeight - 1); ++cy)
            for (int cx = std::max(box.x0 / vertsPerCell - 1, 0);
                 cx <= std::min(box.x1 / vertsPerCell, mapWidth - 1); ++cx)
                near |= cellNearPad_[cellIndex(cx, cy)] != 0;
    // Also puts back the natural ground where a pad has gone.
    if (!near) {
        for (int y = box.y0; y <= box.y1; ++y)
            for (int x = box.x0; x <= box.x1; ++x) commit(x, y, baseHeights[vertexIndex(x, y)], changed);
        return !changed || !changed->empty();
    }

    // The highest and the lowest ground that slopes from the pads allow, and how far away the pad is.
    struct Node {
        float cost = -1; // of a step here; negative: too far from any pad
        // down holds negated heights, so that one search for the smallest value finds the highest
        // floor as well as the lowest ceiling.
        float up = kNone, down = kNone, upWay = kNone, downWay = kNone;
        bool onPad = false;
    };
    // A pad outside the box can shape ground within it, so the search covers kReach more on each
    // side, though only box is written. A spacing of 4 gives 160 / 4 + 1 = 41 vertices.
    const int margin = static_cast<int>(std::ceil(kReach / spacing)) + 1;
    const VertexBox wide = within({box.x0 - margin, box.y0 - margin, box.x1 + margin, box.y1 + margin});
    const int width = wide.x1 - wide.x0 + 1, depth = wide.y1 - wide.y0 + 1;
    std::vector<Node> nodes(static_cast<std::size_t>(width) * static_cast<std::size_t>(depth));
    const auto nodeAt = [&](int x, int y) {
        return static_cast<std::size_t>(y - wide.y0) * static_cast<std::size_t>(width) +
               static_cast<std::size_t>(x - wide.x0);
    };
    using Entry = std::pair<float, std::size_t>;
    const int stride = std::max(static_cast<int>(std::lround(8 / spacing)), 1);
    for (int y = wide.y0; y <= wide.y1; ++y)
        for (int x = wide.x0; x <= wide.x1; ++x) {
            Node& node = nodes[nodeAt(x, y)];
            bool isNear = false;
            // A vertex on the border of two cells belongs to both, at a corner to four: with 8
            // steps a cell, x = 16 is in cells 1 and 2.
            for (int cy = y % vertsPerCell == 0 ? y / vertsPerCell - 1 : y / vertsPerCell;
                 cy <= y / vertsPerCell; ++cy)
                for (int cx = x % vertsPerCell == 0 ? x / vertsPerCell - 1 : x / vertsPerCell;
                     cx <= x / vertsPerCell; ++cx) {
                    if (!onMap(cx, cy)) continue;
                    isNear |= cellNearPad_[cellIndex(cx, cy)] != 0;
                    const int pad = cellFoundation_[cellIndex(cx, cy)];
                    if (pad < 0) continue;
                    const float h = foundations[static_cast<std::size_t>(pad)].padHeight;
                    // Where pads share a vertex, up takes the lowest and down the highest of them;
                    // the final height is the middle.
                    node.up = std::min(node.up, h);
                    node.down = std::min(node.down, -h);
                    node.onPad = true;
                }
            if (isNear) {
                const auto base = [&](int vx, int vy) {
                    return baseHeights[vertexIndex(std::clamp(vx, 0, vertsX - 1),
                                                   std::clamp(vy, 0, vertsY - 1))];
                };
                const float run = 2 * static_cast<float>(stride) * spacing;
                // How much height a slope may gain for each pixel: 0.3 on level ground, 0.62 where
                // the natural ground rises by 0.5, so slopes on a hillside may be steeper.
                node.cost = std::max(0.3f, 0.12f + std::hypot(base(x + stride, y) - base(x - stride, y),
                                                              base(x, y + stride) - base(x, y - stride)) /
                                                       run);
            }
            if (node.onPad) node.upWay = node.downWay = 0;
        }
    std::vector<std::size_t> starts; // the edges of the pads, where slopes begin
    // Vertices inside a pad have only pad around them, where spread does not go, so they need not
    // be queued.
    const auto atEdge = [&](int x, int y) {
        for (int toY = std::max(y - 1, wide.y0); toY <= std::min(y + 1, wide.y1); ++toY)
            for (int toX = std::max(x - 1, wide.x0); toX <= std::min(x + 1, wide.x1); ++toX)
                if (!nodes[nodeAt(toX, toY)].onPad) return true;
        return false;
    };
    for (int y = wide.y0; y <= wide.y1; ++y)
        for (int x = wide.x0; x <= wide.x1; ++x)
            if (nodes[nodeAt(x, y)].onPad && atEdge(x, y)) starts.push_back(nodeAt(x, y));
    // Dijkstra's search from all pad edges at once, with height as the distance: value ends as the
    // height of a pad plus the climb along the cheapest path found, way as the length of that
    // path.
    const auto spread = [&](float Node::* value, float Node::* way) {
        std::priority_queue<Entry, std::vector<Entry>, std::greater<>> queue;
        for (const std::size_t i : starts) queue.emplace(nodes[i].*value, i);
        constexpr std::array<std::array<int, 2>, 8> kSteps{
            {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}}};
        while (!queue.empty()) {
            const auto [height, i] = queue.top();
            queue.pop();
            const Node& from = nodes[i];
            // An older entry for a vertex that has since got a better value.
            if (height > from.*value) continue;
            const int x = static_cast<int>(i % static_cast<std::size_t>(width)),
                      y = static_cast<int>(i / static_cast<std::size_t>(width));
            for (std::size_t k = 0; k < kSteps.size(); ++k) {
                const int toX = x + kSteps[k][0], toY = y + kSteps[k][1];
                if (toX < 0 || toY < 0 || toX >= width || toY >= depth) continue;
                const std::size_t j = static_cast<std::size_t>(toY) * static_cast<std::size_t>(width) +
                                      static_cast<std::size_t>(toX);
                Node& to = nodes[j];
                const float length = k < 4 ? spacing : 1.4142135f * spacing;
                // Slopes stop at other pads, which keep their own height, and at kReach.
                if (to.cost < 0 || to.onPad || from.*way + length > kReach) continue;
                // The mean cost of both ends counts: from height 10 over 4 pixels at 0.3 it comes
                // to 11.2.
                const float candidate = height + length * (to.cost + std::max(from.cost, 0.0f)) / 2;
                if (candidate >= to.*value) continue;
                to.*value = candidate;
                to.*way = from.*way + length;
                queue.emplace(candidate, j);
            }
        }
    };
    // The two can run at once because each writes its own pair of fields, and both only read cost
    // and onPad.
    inParallel(2, [&](int part) {
        part == 0 ? spread(&Node::up, &Node::upWay) : spread(&Node::down, &Node::downWay);
    });

    for (int y = box.y0; y <= box.y1; ++y)
        for (int x = box.x0; x <= box.x1; ++x) {
            const Node& node = nodes[nodeAt(x, y)];
            const float upper = node.up, lower = node.down < kNone ? -node.down : -kNone;
            const float base = baseHeights[vertexIndex(x, y)];
            float h = base;
            if (node.onPad) {
                h = (upper + lower) / 2;
            } else if (upper < kNone || lower > -kNone) {
                // Ground between floor and ceiling stays as it is; higher ground is cut to the
                // ceiling, lower ground filled up to the floor.
                float target = base, way = kReach;
                if (lower > upper) { // the slopes of two pads cross
                    target = (upper + lower) / 2;
                    way = std::min(node.upWay, node.downWay);
                } else if (base > upper) {
                    target = upper;
                    way = node.upWay;
                } else if (base < lower) {
                    target = lower;
                    way = node.downWay;
                }
                // The pad's hold fades over the last 32 pixels, or the ground would jump at
                // kReach: up to 128 pixels away the full target counts, at 144 the fraction is 0.5
                // before smoothing, at 160 nothing is left.
                h = base + (target - base) * smoothstep(clamp01((kReach - way) / 32));
            }
            commit(x, y, h, changed);
        }
    return !changed || !changed->empty();
}

// --- Over time ---------------------------------------------------------------------------------------------

bool Terrain::updateFoundations(const game::World& world, float dt) {
    static const bool logJumps = isSet("VYR_TERRAIN_JUMP_LOG");
    // A world of another size does not fit the arrays, which are indexed by the cells of this map.
    if (world.width != mapWidth || world.height != mapHeight || baseHeights.empty()) return false;
    if (!logJumps) return moveFoundations(world, dt);
    const std::vector<float> before = heights;
    const bool result = moveFoundations(world, dt);
    std::size_t farthest = 0;
    int changed = 0;
    const auto moved = [&](std::size_t v) { return std::abs(heights[v] - before[v]); };
    for (std::size_t v = 0; v < heights.size(); ++v) {
        changed += moved(v) > 0;
        if (moved(v) > moved(farthest)) farthest = v;
    }
    if (changed > 0)
        SDL_Log("TERRAIN-JUMP max %.3f px at vertex %d,%d ease=%d (%d vertices changed)",
                static_cast<double>(moved(farthest)), static_cast<int>(farthest) % vertsX,
                static_cast<int>(farthest) / vertsX, easing, changed);
    return result;
}

// A negative dt asks for everything in this one call: new changes do not ease, and the loop runs
// until no work is left.
bool Terrain::moveFoundations(const game::World& world, float dt) {
    static const bool instant = isSet("VYR_FOUNDATION_INSTANT"), logJumps = isSet("VYR_TERRAIN_JUMP_LOG");
    bool result = false;
    if (std::vector<CellBox> places; setFoundations(world, places)) {
        // New buildings flatten their ground at once.
        const bool ease = dt >= 0 && !foundationAdded_ && !instant;
        if (logJumps)
            SDL_Log("TERRAIN-JUMP footprints changed: ease=%d foundAdded=%d", ease, foundationAdded_);
        // The ease flag is stored with each place, since it may be worked in some frames later,
        // when foundationAdded_ tells of another change.
        for (const CellBox& cells : places) pending_.push_back({cells, ease});
    }
    // Each takes a few milliseconds: during a game the others follow with the next frames.
    while (!pending_.empty() || !spiceChanged_.empty()) {
        if (pending_.empty()) {
            workInSpice();
            result = true;
        } else {
            const Change change = pending_.front();
            pending_.erase(pending_.begin());
            result |= workIn(change);
        }
        if (dt >= 0) break;
    }
    if (dt >= 0 && easing) result |= stepFoundationEase(dt);
    return result;
}

// True when the shading was computed anew. An ease returns false, since the ground still looks as
// before and only begins to move with stepFoundationEase.
bool Terrain::workIn(const Change& change) {
    const CellBox& cells = change.cells;
    const int margin = static_cast<int>(std::ceil(kReach / spacing)) + 1;
    const VertexBox box =
        within({vertsPerCell * cells.x0 - margin, vertsPerCell * cells.y0 - margin,
                vertsPerCell * (cells.x1 + 1) + margin, vertsPerCell * (cells.y1 + 1) + margin});
    const std::vector<float> old = change.ease ? heights : std::vector<float>();
    VertexBox changed;
    const bool any = applyFoundations(box, &changed);
    if (!change.ease) {
        if (!any) return false;
        // Normals and sunlight of a vertex depend on ground further off, so more is recomputed
        // than has moved.
        const int reach = sunReach() + 2;
        computeNormalsAndSun(
            within({changed.x0 - reach, changed.y0 - reach, changed.x1 + reach, changed.y1 + reach}));
        return true;
    }
    easeOffset_.resize(heights.size());
    easeVelocity_.resize(heights.size());
    for (int y = box.y0; y <= box.y1; ++y)
        for (int x = box.x0; x <= box.x1; ++x) {
            const std::size_t v = vertexIndex(x, y);
            if (std::abs(old[v] - heights[v]) < 0.0001f) continue;
            // Puts the vertex back where it was and remembers the way to go: from 20 to a new 12
            // the offset is 8 and the height stays 20.
            easeOffset_[v] = old[v] - heights[v];
            heights[v] = vertices[v].pos.y = old[v];
        }
    if (!easing) easeBox_ = {};
    easeBox_.add(box);
    easing = true;
    return false;
}

// The order counts: running eases are finished, waiting changes made immediate and the pads of
// gone buildings forgotten before the last call, whose dt of -1 does all remaining work at once.
void Terrain::beginAgain(const game::World& world) {
    while (easing) stepFoundationEase(0.1f);
    for (Change& change : pending_) change.ease = false;
    sticky_.clear();
    for (Foundation& pad : foundations) pad.sticky = true; // or it would be kept for a building that has gone
    refreshSpice(world);
    while (!spiceChanged_.empty()) workInSpice(); // the pads' heights follow from it
    updateFoundations(world, -1);
}

// The exact step of a critically damped spring.
bool Terrain::stepFoundationEase(float dt) {
    constexpr float kRate = 4.5f;
    // A long pause between frames counts as a tenth of a second, so that the ground does not leap.
    dt = std::min(dt, 0.1f);
    const float decay = std::exp(-kRate * dt);
    VertexBox touched, moving;
    for (int y = easeBox_.y0; y <= easeBox_.y1; ++y)
        for (int x = easeBox_.x0; x <= easeBox_.x1; ++x) {
            const std::size_t v = vertexIndex(x, y);
            float &offset = easeOffset_[v], &velocity = easeVelocity_[v];
            if (offset == 0 && velocity == 0) continue;
            // For an offset of 8 at rest and a dt of 0.1, n is 36 and decay 0.638: the offset
            // becomes 7.40 and the velocity -10.3.
            const float n = kRate * offset + velocity, before = offset;
            offset = decay * (offset + n * dt);
            velocity = decay * (velocity - kRate * n * dt);
            // The decay never quite ends by itself, so small remains are set to 0; otherwise
            // easing would stay true for long.
            if (std::abs(velocity) < 0.2f && std::abs(offset) < 0.02f) offset = velocity = 0;
            // Only the change is added, as the goal itself is not stored: height minus offset
            // stays the same.
            heights[v] += offset - before;
            vertices[v].pos.y = heights[v];
            topHeight = std::max(topHeight, heights[v]);
            touched.add(x, y);
            if (offset != 0 || velocity != 0) moving.add(x, y);
        }
    easing = !moving.empty();
    easeBox_ = moving;
    if (touched.empty()) return false;
    const int reach = sunReach() + 2;
    computeNormalsAndSun(
        within({touched.x0 - reach, touched.y0 - reach, touched.x1 + reach, touched.y1 + reach}));
    return true;
}

float Terrain::foundationAt(int cx, int cy, float fallback) const {
    if (!onMap(cx, cy) || cellFoundation_.empty()) return fallback;
    const int pad = cellFoundation_[cellIndex(cx, cy)];
    if (pad < 0) return fallback;
    const float h = foundations[static_cast<std::size_t>(pad)].padHeight;
    // During an ease the first corner of the cell stands for all of it. easeOffset_ may still be
    // empty, hence the size test.
    const std::size_t v = vertexIndex(cx * vertsPerCell, cy * vertsPerCell);
    return easing && v < easeOffset_.size() ? h + easeOffset_[v] : h;
}

} // namespace vyr::render3d
