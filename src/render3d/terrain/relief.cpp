// The resource raises the ground, and the designed ground has sculpted cliffs.
#include "game/world/world.h"
#include "render/cells.h"
#include "render3d/terrain/terrain.h"
#include "render3d/terrain/terrain_guide.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace {

// All guide heights pass through here before they are compared with pixel distances or with one
// another's relief.
float raised(float guided) { // world pixels
    return 30 * steepened(guided);
}

} // namespace

// Mixes the levels of the four cells around the point into `cover`, which is full from level 2,
// and `thick`, which starts above 2 and stops at 1.25. Level 1 gives 0.5 and 0, level 3 gives 1
// and 0.5.
float Terrain::spiceRelief(float x, float y) const {
    if (preSpiceHeights_.empty() || spiceLevel.empty()) return 0;
    const Corners at = cellsAround(x, y);
    float cover = 0, thick = 0;
    for (std::size_t i = 0; i < 4; ++i) {
        const auto level = static_cast<float>(spiceLevel[at.cell[i]]);
        cover += at.weight[i] * std::min(level, 2.0f) * 0.5f;
        thick += at.weight[i] * std::clamp((level - 2) * 0.5f, 0.0f, 1.25f);
    }
    // Half cover or less adds nothing, so a lone cell of level 1 does not raise the ground.
    if (cover <= 0.5f) return 0;
    // Distance to the nearest edge of the map; it fades the relief out there.
    const float border =
        std::min({x, y, 32 * static_cast<float>(mapWidth) - x, 32 * static_cast<float>(mapHeight) - y});
    const float fade = share(cover, 0.5f, 0.45f) * share(border, 4, 20);
    if (fade <= 0) return 0;
    const float patch = share(fbm(x + 211, y - 87, 34, 2), 0.34f, 0.38f);
    // The direction (0.8, 0.6) has length 1, so ripples lie 30 world pixels apart before the noise
    // bends them. `f` is the place within one ripple.
    const float p = (0.8f * x + 0.6f * y) / 30 + 1.6f * (fbm(x - 53, y + 140, 110, 2) - 0.5f),
                f = p - std::floor(p);
    // Climbs over the first 80 percent of a ripple and drops over the last 20: 24 pixels against
    // 6.
    const float ripple = f < 0.8f ? share(f, 0, 0.8f) : 1 - share(f, 0.8f, 0.2f);
    const float grain = fbm(x, y + 77, 60, 1);
    return fade *
           ((1.4f * thick + 0.5f) * (grain + 0.4f) * ripple + (2.6f * thick + 0.8f) * patch + 0.6f + thick);
}

// Low ground stays as the guide has it; cliffs get rock faces over a foot of scree.
float Terrain::reimaginedRelief(float x, float y) const {
    const float g = guide_->heightAt(x, y);
    const int cx = render::cellOfPixel(x), cy = render::cellOfPixel(y);
    // A cliff cell goes on even where the guide has no height, since scree may still lie there.
    if (g <= 0 && !(onMap(cx, cy) && cellClass[cellIndex(cx, cy)] == Cliff)) return 0;
    // Stays huge when no such ground is among the nine cells; the point then counts as deep inside
    // the cliff.
    float inside = 1e9f; // to the nearest ground that is no cliff
    for (int ny = cy - 1; ny <= cy + 1; ++ny)
        for (int nx = cx - 1; nx <= cx + 1; ++nx) {
            if (!onMap(nx, ny) || cellClass[cellIndex(nx, ny)] == Cliff) continue;
            const float left = 32 * static_cast<float>(nx), top = 32 * static_cast<float>(ny);
            // Distance from the point to the square of the cell, 0 within it. For x = 40 the cell
            // from 0 to 32 is 8 pixels away.
            inside = std::min(inside, std::hypot(std::max({left - x, x - left - 32, 0.0f}),
                                                 std::max({top - y, y - top - 32, 0.0f})));
        }
    // The outermost pixel of a cliff keeps the plain guide height, so that the sculpted part meets
    // its neighbours without a step.
    inside -= 1;
    const float inner = share(inside, 0, 5), base = raised(g);
    if (inner <= 0) return base;
    const float face = g > 0 ? base + (reimaginedSculpt(x, y, g) - base) * inner : 0;
    const float foot = share(inside, 0, 6);
    // reimaginedScree() stays below 26, so a face of that height cannot gain from it.
    if (foot <= 0 || face >= 26) return face;
    // Scree only ever adds: with a face of 4, scree of 10 and half a foot the result is 7.
    return std::max(face + (reimaginedScree(x, y) - face) * foot, face);
}

float Terrain::reimaginedSculpt(float x, float y, float g) const {
    const auto h = [&](float p, float q) { return guide_->heightAt(p, q); };
    float bend = 0, top = g;
    // Four looks 8 pixels away give the largest change and the highest ground near the point.
    // Where nothing changes, the plain height will do.
    for (const float sample : {h(x - 8, y), h(x + 8, y), h(x, y - 8), h(x, y + 8)}) {
        bend = std::max(bend, std::abs(sample - g));
        top = std::max(top, sample);
    }
    if (bend < 0.0001f) return raised(g);
    const float edge = share(top, 0.25f, 0.2f);
    if (edge <= 0) return raised(g);
    const float slope = 15 * std::hypot(h(x + 2, y) - h(x - 2, y), h(x, y + 2) - h(x, y - 2));
    const auto wander = [&](float dx, float dy, float scale) {
        return 2 * (fbm(x + dx, y + dy, scale, 2) - 0.5f);
    };
    // Reads the guide at a displaced point, with a wide sway and a small one, so that outlines
    // wander. Both shrink with `edge`, so low ground is hardly moved.
    float height = raised(h(x + edge * (40 * wander(311, -97, 70) + 12 * wander(-61, 29, 26)),
                            y + edge * (40 * wander(-173, 411, 70) + 12 * wander(97, 203, 26))));
    if (height > 8) { // peaks are worn down
        // Turns the ring of six samples from place to place, so that its hexagon does not show as
        // a pattern.
        const float turn = 0.6f * fbm(x, y, 31, 1);
        float mean = 0;
        for (int k = 0; k < 6; ++k) {
            const float angle = turn + static_cast<float>(k) * std::numbers::pi_v<float> / 3;
            mean += h(x + 6 * std::cos(angle), y + 6 * std::sin(angle)) / 6;
        }
        // Only what stands above its surroundings is lowered. At full `edge` and noise 1, a height
        // of 30 among 20 loses 0.4 * 10 and becomes 26.
        if (const float around = raised(mean); height > around)
            height -= 0.4f * (height - around) * (0.55f + 0.45f * fbm(x + 19, y + 71, 12, 2)) * edge;
    }
    if (const float e = edge * share(slope, 0.5f, 1.5f); e > 0 && height > 4)
        height *= 1 + 0.45f * (fbm(x + 401, y - 233, 38, 2) - 0.5f) * e;
    if (const float e = edge * share(slope, 0.8f, 1.6f); e > 0 && height > 4) { // terraces
        const float step = 9 + 9 * fbm(x, y, 90, 1);
        // Counts terraces upwards from height 4; noise shifts their edges.
        const float v = (14 * (fbm(x + 5, y + 9, 17, 2) - 0.5f) + height - 4) / step, whole = std::floor(v);
        // The first 30 percent of a step are flat, the rest climbs to the next. With step 10 and
        // no shift, height 16 gives v = 1.2 and a terrace at 14.
        const float terrace = (whole + std::max(0.0f, (v - whole - 0.3f) / 0.7f)) * step + 4;
        // The smaller of the two is the target, so terraces cut into the rock and never build it
        // up.
        height += 0.85f * e * (std::min(height, terrace) - height);
    }
    // A floor against holes: the displaced lookup may land on low ground, but the result does not
    // sink below a noisy foot, or below the plain height where that is lower.
    return std::max(height, std::min(6 + 8 * fbm(x + 7, y - 3, 17, 2), raised(g)));
}

// Cones of rubble around high ground.
float Terrain::reimaginedScree(float x, float y) const {
    // Half the square root of two, so that the slanted ways are as long as the straight ones.
    constexpr float kDiagonal = 0.7071f;
    constexpr std::array<std::array<float, 2>, 8> kWays{{{1, 0},
                                                         {kDiagonal, kDiagonal},
                                                         {0, 1},
                                                         {-kDiagonal, kDiagonal},
                                                         {-1, 0},
                                                         {-kDiagonal, -kDiagonal},
                                                         {0, -1},
                                                         {kDiagonal, -kDiagonal}}};
    const float scale = 0.8f + 0.4f * fbm(x + 33, y + 5, 20, 2);
    float best = 0;
    for (int ring = 0; ring < 3; ++ring) {
        // Radii of 6, 13 and 20 pixels, stretched by the noise.
        const float r = (7 * static_cast<float>(ring) + 6) * scale;
        // Each high point sends out a cone of 0.3 of its height, at most 26, that falls by one
        // pixel for each pixel of distance. Ground of 60 seen from 6 away gives 18 - 6 = 12.
        for (const auto& way : kWays)
            best = std::max(
                best, std::min(26.0f, 0.3f * raised(guide_->heightAt(x + r * way[0], y + r * way[1]))) - r);
    }
    return best;
}

// --- Following the world -----------------------------------------------------------------------------------

bool Terrain::refreshSpice(const game::World& world) {
    if (world.width != mapWidth || world.height != mapHeight || spiceLevel.empty()) return false;
    VertexBox cells;
    for (std::size_t i = 0; i < spiceLevel.size(); ++i) {
        const auto level =
            static_cast<std::uint8_t>((world.cells[i].flags & game::cell::Spice) >> game::cell::SpiceShift);
        if (level == spiceLevel[i]) continue;
        spiceLevel[i] = level;
        const int cx = static_cast<int>(i) % mapWidth, cy = static_cast<int>(i) / mapWidth;
        cells.add(cx, cy);
        if (preSpiceHeights_.empty()) continue;
        constexpr int kTile = 8; // cells along each side of the places that are worked in as one
        // Changes are gathered by tile: cells (3, 5) and (7, 0) share one box, and (8, 0) starts
        // another. workInSpice() takes one box a call.
        const auto tile = std::ranges::find_if(spiceChanged_, [&](const VertexBox& changed) {
            return changed.x0 / kTile == cx / kTile && changed.y0 / kTile == cy / kTile;
        });
        (tile != spiceChanged_.end() ? *tile : spiceChanged_.emplace_back()).add(cx, cy);
    }
    // Designed ground stops here; its changes wait in spiceChanged_. True is returned only when
    // vertices were computed anew.
    if (cells.empty() || designed) return false;
    // One cell more on each side, because a vertex takes its height from the cells around it. At 8
    // vertices a cell, a change in cell 5 covers vertices 32 to 56.
    const VertexBox box = within({vertsPerCell * (cells.x0 - 1), vertsPerCell * (cells.y0 - 1),
                                  vertsPerCell * (cells.x1 + 2), vertsPerCell * (cells.y1 + 2)});
    computeHeights(box);
    const int reach = sunReach() + 2;
    computeNormalsAndSun(within({box.x0 - 1, box.y0 - 1, box.x1 + reach, box.y1 + reach}));
    return true;
}

void Terrain::workInSpice() {
    // Needs at least one waiting box. It is copied, since the next line removes it from the list.
    const VertexBox cells = spiceChanged_.front();
    spiceChanged_.erase(spiceChanged_.begin());
    const VertexBox box = within({vertsPerCell * (cells.x0 - 1), vertsPerCell * (cells.y0 - 1),
                                  vertsPerCell * (cells.x1 + 2), vertsPerCell * (cells.y1 + 2)});
    for (int y = box.y0; y <= box.y1; ++y)
        for (int x = box.x0; x <= box.x1; ++x) {
            const std::size_t v = vertexIndex(x, y);
            // Starts again from the ground without spice, so repeated changes do not pile up.
            baseHeights[v] = preSpiceHeights_[v] +
                             spiceRelief(static_cast<float>(x) * spacing, static_cast<float>(y) * spacing);
        }
    keepEase_ = true;
    applyFoundations(box, nullptr);
    keepEase_ = false;
    const int blocksX = (vertsX - 1) / 2, blocksY = (vertsY - 1) / 2; // the outermost stay as they are
    const int lastX = std::min(box.x1 / 2, blocksX - 2), lastY = std::min(box.y1 / 2, blocksY - 2);
    // Stops at the first coarse block that now needs fine triangles and leaves the work to
    // refine(). Blocks that have become flat do not ask for it.
    for (int by = std::max(box.y0 / 2, 1); vertsPerCell == 8 && !wantsFiner_ && by <= lastY; ++by)
        for (int bx = std::max(box.x0 / 2, 1); !wantsFiner_ && bx <= lastX; ++bx)
            wantsFiner_ = !blockFine[static_cast<std::size_t>(by) * static_cast<std::size_t>(blocksX) +
                                     static_cast<std::size_t>(bx)] &&
                          quadWantsFine(bx, by);

    // Shadows fall away from the sun.
    const int far = sunReach() + 3;
    // Without a horizontal part the sun has no side. With sun.x below 0, the vertices to the right
    // look across the changed ground, so the box grows far to the right and by one vertex to the
    // left.
    const bool low = sun.x * sun.x + sun.z * sun.z > 0;
    const int below = low && sun.z < 0 ? far : 1, above = low && sun.z < 0 ? 1 : far;
    const int right = low && sun.x < 0 ? far : 1, left = low && sun.x < 0 ? 1 : far;
    computeNormalsAndSun(within({box.x0 - left, box.y0 - above, box.x1 + right, box.y1 + below}));
}

} // namespace vyr::render3d
