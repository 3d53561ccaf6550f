/*
 * Turns a map's grid of explored cells into a picture of darkness with soft borders, where new
 * ground fades in and light sources brighten the edge around them. Changed cells lead to new
 * distances from unexplored ground, these are blurred and become a goal for each texel, and the
 * shown value moves towards that goal. Source light is then worked out from the shown values, and
 * composing turns both into alpha. reset has to come first, since it sizes the arrays; each update
 * then runs the stages in this order. Marks left on the way limit composing to what may have
 * changed, and dirtyRects tells what did.
 */
#include "render/battlefield/shroud_field.h"
#include "render/battlefield/noise.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

// World pixels. The kPerCell texels of a cell must together be this wide, as measureRow compares
// texel centres with cell borders.
constexpr int kCell = 32;
constexpr int kCellTile = 16;  // changes are gathered by blocks of so many cells
constexpr int kTexelTile = 64; // and uploaded by blocks of so many texels
constexpr int kBucket = 128;   // world pixels

// Rounds down below zero too: -1 / 32 gives -1, where a plain cast would give 0. Margins around
// sources reach past the map's left and top edges.
int floorDiv(float value, int size) {
    return static_cast<int>(std::floor(value / static_cast<float>(size)));
}

// The texel's middle in world pixels.
float centre(int texel) {
    return (static_cast<float>(texel) + 0.5f) * ShroudField::kTexel;
}

} // namespace

// The right and bottom ends are exclusive, so a single place is a box of size 1.
void ShroudField::Rect::add(int x, int y) {
    add({x, y, x + 1, y + 1});
}

void ShroudField::Rect::add(const Rect& other) {
    x0 = std::min(x0, other.x0);
    y0 = std::min(y0, other.y0);
    x1 = std::max(x1, other.x1);
    y1 = std::max(y1, other.y1);
}

// Throws away all earlier state, so the next update takes its shroud as a fresh start, without
// fades. Negative sizes count as 0, and update then does nothing.
void ShroudField::reset(int cellsWide, int cellsHigh, std::size_t sourceIds, const Tuning& wanted) {
    *this = {};
    width_ = std::max(cellsWide, 0);
    height_ = std::max(cellsHigh, 0);
    texWidth = width_ * kPerCell;
    texHeight = height_ * kPerCell;

    tuning_ = wanted;
    tuning_.edge = std::clamp(wanted.edge, 1.0f, 8.0f);
    tuning_.rampStart = std::clamp(wanted.rampStart, 8.0f, 24.0f);
    tuning_.smooth = std::clamp(wanted.smooth, 0.0f, 48.0f);
    tuning_.outer = std::clamp(wanted.outer, 16.0f, 192.0f);
    // Keeps inner at least 8 below outer, the difference gainAt divides by. In the same way the
    // bounds on edge and rampStart leave rebuildGoals a ramp of at least 32 - 24 = 8.
    tuning_.inner = std::clamp(wanted.inner, 0.0f, tuning_.outer - 8);
    // Distances are cut off here, one cell past the end of the ramp. An edge of 3 gives 128 pixels
    // and 4 rows to search on either side.
    reach_ = tuning_.edge * kCell + kCell;
    reachRows_ = static_cast<int>(std::ceil(reach_ / kCell));

    const float sigma = tuning_.smooth / kTexel;
    // Almost no smoothing means no blur: the kernel is then a single weight of 1, and the
    // exponential, which would divide by zero, isn't used.
    blurRadius_ = sigma > 0.05f ? static_cast<int>(std::ceil(2.2f * sigma)) : 0;
    float sum = 0;
    for (int k = -blurRadius_; k <= blurRadius_; ++k) {
        kernel_.push_back(blurRadius_ == 0 ? 1 : std::exp(-static_cast<float>(k * k) / (2 * sigma * sigma)));
        sum += kernel_.back();
    }
    // The weights add up to 1, so an even stretch of distances comes out of the blur unchanged.
    for (float& weight : kernel_) weight /= sum;

    const std::size_t cells = static_cast<std::size_t>(width_) * height_,
                      texels = cells * kPerCell * kPerCell;
    cells_.assign(cells, 17);
    soft_.assign(cells, 0);
    cellStamp_.assign(cells, 0);
    rowDistance_.assign(cells * kPerCell, 0);
    blurTemp_.assign(texels, 0);
    texels_.assign(texels, {});
    // Black and fully dark until the first update.
    pixels.assign(texels, 0xff000000u);
    // Rounds up, so a last, partly filled tile counts too.
    const auto tiles = [](int size, int tile) { return (size + tile - 1) / tile; };
    dirtyTiles_.assign(tiles(texWidth, kTexelTile) * tiles(texHeight, kTexelTile), {});
    slots_.assign(sourceIds, {});
    bucketsWide_ = tiles(width_ * kCell, kBucket) + 1;
    buckets_.resize(bucketsWide_ * (tiles(height_ * kCell, kBucket) + 1));
}

// shroud must hold at least one byte for each cell, row by row. The caller has to use dirtyRects
// before the next call, which clears them.
void ShroudField::update(std::span<const std::uint8_t> shroud, std::span<const Source> sources, float seconds,
                         bool animate, bool jump) {
    dirtyRects.clear();
    if (texWidth == 0 || texHeight == 0) return;
    clock_ += std::max(seconds, 0.0f);
    if (started_) {
        takeShroud(shroud, animate, jump);
    } else {
        // instant_ has to be set before the goals are built, as setGoal reads it.
        started_ = instant_ = true;
        std::ranges::copy(shroud.first(cells_.size()), cells_.begin());
        // Distances are put together from the measured rows, and goals from the distances, so the
        // order is fixed.
        for (int row = 0; row < height_; ++row) measureRow(row);
        const Rect all{0, 0, width_, height_};
        rebuildDistance(all);
        rebuildGoals(all, {0, 0, texWidth, texHeight});
    }
    // Without animation the huge time step ends all running fades at once. Fades must move before
    // the sources, whose light depends on what is shown, and composing needs both.
    if (!fading_.empty()) advanceFades(animate && !jump ? seconds : 1e9f);
    updateSources(sources, seconds);
    composeMarked();
}

// What `at` tells of texels, between them.
template<class At> static float blended(const ShroudField& field, float x, float y, const At& at) {
    const float u = std::clamp(x / ShroudField::kTexel - 0.5f, 0.0f, static_cast<float>(field.texWidth - 1));
    const float v = std::clamp(y / ShroudField::kTexel - 0.5f, 0.0f, static_cast<float>(field.texHeight - 1));
    const int x0 = static_cast<int>(u), y0 = static_cast<int>(v);
    const int x1 = std::min(x0 + 1, field.texWidth - 1), y1 = std::min(y0 + 1, field.texHeight - 1);
    const float fx = u - static_cast<float>(x0), fy = v - static_cast<float>(y0);
    return std::lerp(std::lerp(at(x0, y0), at(x1, y0), fx), std::lerp(at(x0, y1), at(x1, y1), fx), fy);
}

// Reads the finished pixels, source light included. Off the map, and before there is one, it is
// fully dark.
float ShroudField::darknessAt(float x, float y) const {
    if (pixels.empty() || x < 0 || y < 0 || x > static_cast<float>(width_ * kCell) ||
        y > static_cast<float>(height_ * kCell))
        return 1;
    return blended(*this, x, y,
                   [&](int tx, int ty) { return static_cast<float>(pixels[texelAt(tx, ty)] >> 24) / 255; });
}

// Reads the faded values without source light. lightOf relies on this: it would otherwise answer
// to its own light and swing.
float ShroudField::shownAt(float x, float y) const {
    return blended(*this, x, y, [&](int tx, int ty) { return texels_[texelAt(tx, ty)].shown; });
}

// ---------------------------------------------------------------- From cells to visibility

void ShroudField::takeShroud(std::span<const std::uint8_t> shroud, bool animate, bool jump) {
    constexpr int kMostFades = 400; // more cells at once are a jump
    const int tilesWide = (width_ + kCellTile - 1) / kCellTile,
              tilesHigh = (height_ + kCellTile - 1) / kCellTile;
    std::vector<Rect> boxes;
    int changes = 0;
    for (int y = 0; y < height_; ++y) {
        bool rowChanged = false;
        for (int x = 0; x < width_; ++x) {
            std::uint8_t& old = cells_[cellAt(x, y)];
            const std::uint8_t now = shroud[cellAt(x, y)];
            if (now == old) continue;
            const int before = old & 15, after = now & 15;
            old = now;
            // Only the low four bits count, and of them just whether they are 1, 0 or something
            // else. A change from 5 to 7 is stored but needs no work; one from 5 to 0 does.
            if ((before == 1) == (after == 1) && (before == 0) == (after == 0)) continue;
            // Sized at the first real change, so an unchanged shroud costs no allocation.
            boxes.resize(tilesWide * tilesHigh);
            boxes[y / kCellTile * tilesWide + x / kCellTile].add(x, y);
            ++changes;
            rowChanged = true;
        }
        if (rowChanged) measureRow(y);
    }
    // Must be settled before rebuildGoals below, which passes through setGoal.
    instant_ = !animate || jump || changes > kMostFades;
    std::erase_if(boxes, [](const Rect& box) { return box.empty(); });

    // All distances come first: the goals of one block look at those of its neighbours.
    std::vector<Rect> changed;
    for (const Rect& box : boxes) changed.push_back(rebuildDistance(box));
    // Only events from before this call can start a chain; blocks changed together would otherwise
    // chain to each other with age 0.
    const std::size_t earlier = events_.size();
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        chainTo(boxes[i], earlier);
        rebuildGoals(boxes[i], changed[i]);
        events_.push_back({boxes[i], clock_});
    }
    // chainTo accepts an age of 1 second at most, so older events are of no more use.
    std::erase_if(events_, [&](const Event& event) { return clock_ - event.time > 1; });
}

// A unit that reveals cell after cell gives one wave instead of a row of single fades.
void ShroudField::chainTo(const Rect& cells, std::size_t earlierEvents) {
    double age = 1e9;
    for (const Event& event : std::span(events_).first(earlierEvents)) {
        if (event.cells.x0 < cells.x1 + 3 && cells.x0 < event.cells.x1 + 3 && event.cells.y0 < cells.y1 + 3 &&
            cells.y0 < event.cells.y1 + 3)
            age = std::min(age, clock_ - event.time);
    }
    nextLinear_ = tuning_.chain && age <= 1;
    // The fade lasts as long as the pause since the last reveal, so one ends about when the next
    // begins. Being linear, it keeps an even speed throughout.
    nextSeconds_ = nextLinear_ ? std::max(kFade, static_cast<float>(age)) : kFade;
}

// How far every texel column of a row of cells lies from unexplored ground in that row.
void ShroudField::measureRow(int row) {
    float* const distance = &rowDistance_[static_cast<std::size_t>(row) * texWidth];
    int nearest = -1;
    for (int x = 0; x < width_; ++x) {
        if (unexplored(x, row)) nearest = x;
        for (int t = x * kPerCell; t < (x + 1) * kPerCell; ++t)
            distance[t] = nearest == x  ? 0
                          : nearest < 0 ? 2 * reach_
                                        : centre(t) - static_cast<float>((nearest + 1) * kCell);
    }
    nearest = -1;
    for (int x = width_ - 1; x >= 0; --x) {
        if (unexplored(x, row)) {
            nearest = x;
        } else if (nearest >= 0) {
            for (int t = x * kPerCell; t < (x + 1) * kPerCell; ++t)
                distance[t] = std::min(distance[t], static_cast<float>(nearest * kCell) - centre(t));
        }
    }
}

// Joins the distance along each row with the way up or down to that row, which gives the
// straight-line distance: 20 up and 15 along make 25. Needs measureRow to be up to date for the
// rows around.
float ShroudField::distanceAt(int x, int y) const {
    const int row = y / kPerCell;
    const auto inRow = [&](int r) { return rowDistance_[static_cast<std::size_t>(r) * texWidth + x]; };
    if (inRow(row) <= 0) return 0;
    float best = std::min(inRow(row), reach_);
    const float inCell = centre(y % kPerCell);
    for (int j = 0; j < reachRows_; ++j) {
        const float up = inCell + static_cast<float>(kCell * j),
                    down = kCell - inCell + static_cast<float>(kCell * j);
        // Rows further away are at least this far in height alone, so none can be nearer.
        if (best <= std::min(up, down)) break;
        if (row - 1 - j >= 0 && best > up) best = std::min(best, std::hypot(up, inRow(row - 1 - j)));
        if (row + 1 + j < height_ && best > down) best = std::min(best, std::hypot(down, inRow(row + 1 + j)));
    }
    return best;
}

// Returns the texels whose distance changed.
ShroudField::Rect ShroudField::rebuildDistance(const Rect& cells) {
    Rect changed;
    // A changed cell can alter distances as far as reach_, so the box grows by that many rows and
    // columns.
    const int x0 = std::max(cells.x0 - reachRows_, 0) * kPerCell,
              y0 = std::max(cells.y0 - reachRows_, 0) * kPerCell;
    const int x1 = std::min(cells.x1 + reachRows_, width_) * kPerCell;
    const int y1 = std::min(cells.y1 + reachRows_, height_) * kPerCell;
    for (int y = y0; y < y1; ++y) {
        for (int x = x0; x < x1; ++x) {
            float& stored = texels_[texelAt(x, y)].distance;
            const float distance = distanceAt(x, y);
            // An exact comparison is right here, since unchanged input gives the very same number.
            if (distance == stored) continue;
            stored = distance;
            changed.add(x, y);
        }
    }
    return changed;
}

// Blurs along the rows into blurTemp_, then down the columns into `blurred`. The source distances
// stay untouched, so areas may overlap or be done again.
void ShroudField::blur(const Rect& area) {
    const int r = blurRadius_;
    // The second pass reads r rows above and below the area, so the first has to fill these as
    // well.
    for (int y = std::max(area.y0 - r, 0); y < std::min(area.y1 + r, texHeight); ++y) {
        for (int x = area.x0; x < area.x1; ++x) {
            float sum = 0;
            for (int k = -r; k <= r; ++k)
                sum += kernel_[k + r] * texels_[texelAt(std::clamp(x + k, 0, texWidth - 1), y)].distance;
            blurTemp_[texelAt(x, y)] = sum;
        }
    }
    for (int y = area.y0; y < area.y1; ++y) {
        for (int x = area.x0; x < area.x1; ++x) {
            float sum = 0;
            for (int k = -r; k <= r; ++k)
                sum += kernel_[k + r] * blurTemp_[texelAt(x, std::clamp(y + k, 0, texHeight - 1))];
            texels_[texelAt(x, y)].blurred = sum;
        }
    }
}

// Places off the map count as not revealed.
bool ShroudField::revealed(int x, int y) const {
    return x >= 0 && y >= 0 && x < width_ && y < height_ && (cells_[cellAt(x, y)] & 15) == 0;
}

// A small revealed spot, which the soft edge would swallow.
bool ShroudField::isPocket(int x, int y) const {
    if (!revealed(x, y)) return false;
    int open = 0;
    for (int dy = -2; dy <= 2; ++dy)
        for (int dx = -2; dx <= 2; ++dx) open += revealed(x + dx, y + dy);
    // Fewer than 5 of the 25 cells around, itself included: a block of 2 by 2 is a pocket, a cross
    // of five cells isn't.
    return open < 5;
}

void ShroudField::rebuildGoals(const Rect& box, const Rect& changed) {
    // A changed cell decides about pockets 2 cells away, and a pocket glows into the cells next to
    // it, which makes 3.
    Rect cells{box.x0 - 3, box.y0 - 3, box.x1 + 3, box.y1 + 3};
    if (!changed.empty()) {
        // Texels whose distance changed affect their neighbours through the blur. The ends are
        // rounded up to whole cells.
        cells.add({std::max(changed.x0 - blurRadius_, 0) / kPerCell,
                   std::max(changed.y0 - blurRadius_, 0) / kPerCell,
                   (changed.x1 + blurRadius_ + kPerCell - 1) / kPerCell,
                   (changed.y1 + blurRadius_ + kPerCell - 1) / kPerCell});
    }
    cells = {std::max(cells.x0, 0), std::max(cells.y0, 0), std::min(cells.x1, width_),
             std::min(cells.y1, height_)};
    blur({cells.x0 * kPerCell, cells.y0 * kPerCell, cells.x1 * kPerCell, cells.y1 * kPerCell});

    const float rampLength = tuning_.edge * kCell - tuning_.rampStart;
    for (int y = cells.y0; y < cells.y1; ++y) {
        for (int x = cells.x0; x < cells.x1; ++x) {
            struct Point {
                float x, y;
            } pockets[9];
            int pocketCount = 0;
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx)
                    if (isPocket(x + dx, y + dy))
                        pockets[pocketCount++] = {static_cast<float>((x + dx) * kCell + 16),
                                                  static_cast<float>((y + dy) * kCell + 16)};
            bool soft = false;
            for (int ty = y * kPerCell; ty < (y + 1) * kPerCell; ++ty) {
                for (int tx = x * kPerCell; tx < (x + 1) * kPerCell; ++tx) {
                    Texel& texel = texels_[texelAt(tx, ty)];
                    // 0 at rampStart and 1 at the full edge. With an edge of 3 and a start of 16
                    // the ramp is 80 long, so 56 gives 0.5.
                    const float ramp = (texel.blurred - tuning_.rampStart) / rampLength;
                    // Uses the sharp distance, not the blurred one, which may be above 0 even on
                    // unexplored ground: 0 at 8 pixels and 1 from 24.
                    const float limit = (texel.distance - 8) / 16; // nothing right beside unexplored ground
                    float glow = 0;
                    // Full within 14 pixels of the pocket's centre, gone at 42.
                    for (int i = 0; limit > 0 && i < pocketCount; ++i)
                        glow = std::max(glow, std::min(1.0f, (42 - std::hypot(centre(tx) - pockets[i].x,
                                                                              centre(ty) - pockets[i].y)) /
                                                                 28));
                    // Keeps the strongest glow so far, so a spot doesn't darken when more ground
                    // opens and it stops being a pocket. Ground next to unexplored cells loses it.
                    texel.pocket = limit > 0 ? std::max(glow, texel.pocket) : 0;
                    const float goal = std::max(std::min(limit, texel.pocket),
                                                std::clamp(std::min(ramp, limit), 0.0f, 1.0f));
                    // Source light alters partly shown texels alone, so mark can pass over cells
                    // without any when a source moves.
                    soft |= goal > 0 && goal < 1;
                    setGoal(texelAt(tx, ty), goal);
                }
            }
            soft_[cellAt(x, y)] = soft;
        }
    }
    mark(cells.x0, cells.y0, cells.x1, cells.y1, false);
}

// Darkness comes at once, light fades in.
void ShroudField::setGoal(std::size_t index, float value) {
    Texel& texel = texels_[index];
    if (texel.goal == value) return;
    texel.goal = value;
    if (value <= 0 || instant_) {
        texel.fadeFrom = texel.shown = value;
        // An entry still in fading_ is dropped by the next advanceFades, as its progress is
        // complete.
        texel.progress = 1;
        return;
    }
    // Starts from what is visible now, so a goal that changes in mid-fade causes no jump.
    texel.fadeFrom = texel.shown;
    texel.progress = 0;
    texel.seconds = nextSeconds_;
    texel.linear = nextLinear_;
    // The flag keeps a texel from being listed twice, which would make it fade at double speed.
    if (!texel.listed) fading_.push_back(static_cast<std::uint32_t>(index));
    texel.listed = true;
}

void ShroudField::advanceFades(float seconds) {
    std::erase_if(fading_, [&](std::uint32_t index) {
        Texel& texel = texels_[index];
        if (texel.progress < 1) {
            texel.progress = std::min(1.0f, texel.progress + seconds / texel.seconds);
            const float left = 1 - texel.progress;
            // Single fades start fast and slow down: half the time gives 1 - 0.125 = 0.875 of the
            // way.
            const float eased = texel.linear ? texel.progress : 1 - left * left * left;
            // Sets the goal itself at the end, free of rounding, because compose treats 0 and 1 as
            // special.
            texel.shown = left <= 0 ? texel.goal : std::lerp(texel.fadeFrom, texel.goal, eased);
            markedTexels_.push_back(index);
        }
        texel.listed = texel.progress < 1;
        return !texel.listed;
    });
}

// ---------------------------------------------------------------- Light around units and buildings

// As much as it takes for the ground around it to show.
float ShroudField::lightOf(const Slot& slot) const {
    const float x = (slot.x0 + slot.x1) / 2, y = (slot.y0 + slot.y1) / 2;
    float shown = shownAt(x, y);
    // A source with an area also looks at the middle of its four sides and goes by the darkest
    // place.
    if (slot.x0 < slot.x1 || slot.y0 < slot.y1)
        shown = std::min(
            {shown, shownAt(slot.x0, y), shownAt(slot.x1, y), shownAt(x, slot.y0), shownAt(x, slot.y1)});
    // The extra factor that lifts what is shown to the target: a target of 0.8 over 0.4 needs 1
    // more. Bright ground needs none, and tuning_.gain is the limit for dark ground.
    const float missing = tuning_.target / std::max(shown, 0.001f) - 1;
    return (missing < 0 ? 0 : std::min(tuning_.gain, missing)) * slot.strength;
}

void ShroudField::updateSources(std::span<const Source> sources, float seconds) {
    if (sources.empty() && previousLive_.empty()) return;
    // A new stamp tells this call's sources from those that have gone, and lets a repeated id
    // count once.
    ++sourceStamp_;
    // Light takes 0.3 seconds to grow or die away, or no time in an instant update.
    const float step = instant_ ? 1 : seconds / 0.3f;
    const bool wasLit = !lit_.empty();
    live_.clear();
    lit_.clear();
    const auto keep = [&](std::uint32_t id) {
        live_.push_back(id);
        if (slots_[id].light > 0) lit_.push_back(id);
    };
    for (const Source& source : sources) {
        if (source.id >= slots_.size() || slots_[source.id].stamp == sourceStamp_) continue;
        Slot& slot = slots_[source.id];
        slot.stamp = sourceStamp_;
        if (slot.active && (std::abs(source.x0 - slot.x0) > 96 || std::abs(source.y0 - slot.y0) > 96)) {
            // Has to happen before the light is set to 0, as markSource passes over slots without
            // light.
            markSource(slot); // put somewhere else: its light begins anew
            slot.strength = slot.light = 0;
        }
        Slot now{source.x0, source.y0,    source.x1, source.y1, std::min(1.0f, slot.strength + step),
                 0,         sourceStamp_, true};
        now.light = lightOf(now);
        const bool moved = now.x0 != slot.x0 || now.y0 != slot.y0 || now.x1 != slot.x1 || now.y1 != slot.y1;
        // Both the old and the new surroundings need new pixels.
        if (now.light != slot.light || (now.light > 0 && moved)) {
            markSource(slot);
            markSource(now);
        }
        slot = now;
        keep(source.id);
    }
    // Sources that are no longer given stay where they were and fade out. The old light is marked
    // before it sinks, so its pixels are redone even when it reaches 0.
    for (const std::uint32_t id : previousLive_) {
        Slot& slot = slots_[id];
        if (slot.stamp == sourceStamp_) continue;
        markSource(slot);
        slot.strength -= step;
        if (slot.strength <= 0) {
            slot.strength = slot.light = 0;
            slot.active = false;
            continue;
        }
        slot.light = lightOf(slot);
        markSource(slot);
        keep(id);
    }
    std::swap(live_, previousLive_);
    if (wasLit || !lit_.empty()) fillBuckets();
}

// Enters a source in each bucket its outer range touches, so gainAt need look in one bucket only.
// A source from 200 to 232 with an outer range of 64 covers 136 to 296, which is buckets 1 and 2.
void ShroudField::fillBuckets() {
    for (auto& bucket : buckets_) bucket.clear();
    const int high = static_cast<int>(buckets_.size()) / bucketsWide_;
    for (const std::uint32_t id : lit_) {
        const Slot& slot = slots_[id];
        const int x1 = std::min(floorDiv(slot.x1 + tuning_.outer, kBucket), bucketsWide_ - 1);
        const int y1 = std::min(floorDiv(slot.y1 + tuning_.outer, kBucket), high - 1);
        for (int y = std::max(floorDiv(slot.y0 - tuning_.outer, kBucket), 0); y <= y1; ++y)
            for (int x = std::max(floorDiv(slot.x0 - tuning_.outer, kBucket), 0); x <= x1; ++x)
                buckets_[y * bucketsWide_ + x].push_back(id);
    }
}

float ShroudField::gainAt(int x, int y) const {
    if (lit_.empty()) return 1;
    const float px = centre(x), py = centre(y);
    float sum = 0;
    for (const std::uint32_t id : buckets_[floorDiv(py, kBucket) * bucketsWide_ + floorDiv(px, kBucket)]) {
        const Slot& slot = slots_[id];
        // Distance to the source's rectangle, 0 inside it.
        const float distance = std::hypot(std::max({slot.x0 - px, px - slot.x1, 0.0f}),
                                          std::max({slot.y0 - py, py - slot.y1, 0.0f}));
        if (distance >= tuning_.outer) continue;
        const float t = std::clamp((distance - tuning_.inner) / (tuning_.outer - tuning_.inner), 0.0f, 1.0f);
        sum += (1 - smoothstep(t)) * slot.light;
        // More light would be cut off below anyway.
        if (sum >= tuning_.gain) break;
    }
    return 1 + std::min(tuning_.gain, sum);
}

// ---------------------------------------------------------------- Pixels

void ShroudField::markSource(const Slot& slot) {
    if (slot.light <= 0) return;
    // The ends are exclusive, hence the 1.
    mark(floorDiv(slot.x0 - tuning_.outer, kCell), floorDiv(slot.y0 - tuning_.outer, kCell),
         floorDiv(slot.x1 + tuning_.outer, kCell) + 1, floorDiv(slot.y1 + tuning_.outer, kCell) + 1, true);
}

// These cells' pixels are to be computed again, each once.
void ShroudField::mark(int cellX0, int cellY0, int cellX1, int cellY1, bool softOnly) {
    for (int y = std::max(cellY0, 0); y < std::min(cellY1, height_); ++y) {
        for (int x = std::max(cellX0, 0); x < std::min(cellX1, width_); ++x) {
            const std::size_t cell = cellAt(x, y);
            // A cell passed over for not being soft gets no stamp, so a later full mark can still
            // take it.
            if (cellStamp_[cell] == markStamp_ || (softOnly && !soft_[cell])) continue;
            cellStamp_[cell] = markStamp_;
            markedCells_.push_back(static_cast<std::uint32_t>(cell));
        }
    }
}

void ShroudField::compose(int x, int y) {
    const std::size_t index = texelAt(x, y);
    const float shown = texels_[index].shown;
    // Source light can't touch the two ends: hidden ground stays black however near a source is,
    // and open ground is already clear. Between them it multiplies, so 0.5 shown with a gain of
    // 1.5 counts as 0.75.
    std::uint32_t darkness = shown >= 1 ? 0 : 255;
    if (shown > 0 && shown < 1)
        darkness = static_cast<std::uint32_t>(
            std::lround((1 - smoothstep(std::min(1.0f, shown * gainAt(x, y)))) * 255));
    // Equal pixels don't dirty their tile, which keeps the uploads small.
    if (pixels[index] >> 24 == darkness) return;
    pixels[index] = darkness << 24;
    dirtyTiles_[y / kTexelTile * ((texWidth + kTexelTile - 1) / kTexelTile) + x / kTexelTile].add(x, y);
}

void ShroudField::composeMarked() {
    for (const std::uint32_t cell : markedCells_) {
        const int x0 = static_cast<int>(cell) % width_ * kPerCell,
                  y0 = static_cast<int>(cell) / width_ * kPerCell;
        for (int y = y0; y < y0 + kPerCell; ++y)
            for (int x = x0; x < x0 + kPerCell; ++x) compose(x, y);
    }
    for (const std::uint32_t texel : markedTexels_) {
        const int x = static_cast<int>(texel) % texWidth, y = static_cast<int>(texel) / texWidth;
        // Fading texels in a marked cell were composed with it. This needs the current stamp, so
        // the stamp may move on only afterwards.
        if (cellStamp_[cellAt(x / kPerCell, y / kPerCell)] != markStamp_) compose(x, y);
    }
    markedCells_.clear();
    markedTexels_.clear();
    // Unmarks all cells at once, without clearing the array.
    ++markStamp_;
    for (Rect& tile : dirtyTiles_) {
        // In texels, at most one rectangle for each tile, drawn tightly around its changed pixels.
        if (!tile.empty()) dirtyRects.push_back(tile);
        tile = {};
    }
}

} // namespace vyr::render
