/*
 * Computes square ground pictures that repeat without a seam, from coordinates and fixed seeds
 * alone. The function of a kind turns a place (u, v) into a Point, layering lattice noise and
 * cell-based stones whose lattice numbers wrap at the picture's edge. groundMaterial first samples
 * that function for the whole picture, then blurs the heights at two widths, and in a second pass
 * derives colour, normal, openness and the other bytes. The passes can't be merged, because slopes
 * and hollows read heights on all sides of a pixel. Nothing is changed between calls; the table of
 * kinds is constant.
 */
#include "groundart/ground_material.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <stdexcept>
#include <string>

namespace groundart {

namespace {

// One full turn in radians. The sines over u and v take whole multiples of it, so they end at one
// edge as they began at the other.
constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// --- Noise that repeats after the whole picture: u and v go from 0 to 1
// -------------------------------------

std::uint32_t scramble(int x, int y, std::uint32_t seed) {
    // Unsigned products wrap on overflow, which is defined and part of the mixing. seed + 1 keeps
    // seed 0 from dropping its term.
    std::uint32_t h = static_cast<std::uint32_t>(x) * 0x9E3779B1u ^
                      static_cast<std::uint32_t>(y) * 0x85EBCA77u ^ (seed + 1) * 0xC2B2AE3Du;
    // The shift binds tighter than ^, so this is h ^ (h >> 15). It brings high bits down, which
    // the callers need because they keep only the low bits.
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return h ^ h >> 15;
}
float chance(int x, int y, std::uint32_t seed) {
    // 24 bits fit a float exactly. Both ends can occur, so the result may be 1 itself.
    return static_cast<float>(scramble(x, y, seed) & 0xffffff) / 0xffffff;
}
int wrap(int i, int count) {
    // % keeps the sign of i, hence the second round: with 6 cells, -1 gives -1, then 5, then 5.
    // The count must be above 0.
    return (i % count + count) % count;
}
float step(float low, float high, float value) {
    // Rises from 0 at low to 1 at high with level ends, and stays there outside. step(0.1, 0.5,
    // 0.2) has t = 0.25 and gives 0.156. low and high must differ, since their distance is the
    // divisor.
    const float t = std::clamp((value - low) / (high - low), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// About -1 to 1, around 0.
float noise(float u, float v, int cells, std::uint32_t seed) {
    // cells must be whole and above 0: only then does u = 1 fall on a lattice line, where the
    // pattern can start again.
    const float x = u * static_cast<float>(cells), y = v * static_cast<float>(cells);
    const int i = static_cast<int>(std::floor(x)), j = static_cast<int>(std::floor(y));
    const float fx = x - static_cast<float>(i), fy = y - static_cast<float>(j);
    const auto corner = [&](int di, int dj) {
        static constexpr float kWays[8][2] = {{1, 0},
                                              {0, 1},
                                              {-1, 0},
                                              {0, -1},
                                              {0.7071f, 0.7071f},
                                              {-0.7071f, 0.7071f},
                                              {0.7071f, -0.7071f},
                                              {-0.7071f, -0.7071f}};
        // Wrapping the corner makes the noise repeat. With 6 cells the corner right of cell 5 is
        // number 6, which becomes 0, so both edges share one direction.
        const float* way = kWays[scramble(wrap(i + di, cells), wrap(j + dj, cells), seed) & 7];
        // The slope along the corner's direction, measured from that corner, so it is 0 at the
        // corner itself.
        return way[0] * (fx - static_cast<float>(di)) + way[1] * (fy - static_cast<float>(dj));
    };
    // First and second derivatives are 0 at both ends, so neither slope nor bend jumps from one
    // cell to the next, which the normals would show as lines.
    const auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    const float a = fade(fx), b = fade(fy);
    // Unscaled the mix reaches about 0.71 at the most, in the middle of a cell; 1.5 stretches that
    // to about 1.
    return 1.5f *
           std::lerp(std::lerp(corner(0, 0), corner(1, 0), a), std::lerp(corner(0, 1), corner(1, 1), a), b);
}

// Adds finer and fainter layers: 3 cells and 4 octaves give 3, 6, 12 and 24 cells, weighted 1,
// 0.5, 0.25 and 0.125. Doubling keeps the count whole, so the sum repeats too. Each octave has its
// own seed, or the layers would be related.
float clouds(float u, float v, int cells, int octaves, std::uint32_t seed, float share = 0.5f) {
    float sum = 0, weight = 1, total = 0;
    for (int i = 0; i < octaves; ++i, cells *= 2, weight *= share) {
        sum += weight * noise(u, v, cells, seed + static_cast<std::uint32_t>(i));
        total += weight;
    }
    // Dividing by the weights (1.875 in that case) keeps the range of a single noise for any
    // number of octaves. It needs at least one octave, otherwise this is 0 / 0.
    return sum / total;
}

// Stones that lie close together: each has flat sides, and the highest is seen.
struct Stone {
    float height = 0; // 0 between them
    float gap = 0;    // how far the point is from the next stone
    float own = 0;    // a number of this stone, 0 to 1
};
// Puts one stone in each cell and compares those of the 3 x 3 cells around the point. `round` goes
// from 0 for flat sides to 1 for a circular outline; `tilt` leans the tops.
Stone stones(float u, float v, int cells, std::uint32_t seed, float round, float tilt) {
    const float x = u * static_cast<float>(cells), y = v * static_cast<float>(cells);
    const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    float best = -9, second = -9;
    Stone result;
    for (int j = row - 1; j <= row + 1; ++j)
        for (int i = column - 1; i <= column + 1; ++i) {
            // A stone's random numbers come from the wrapped cell, but its position from the plain
            // one. That way a stone reached across the edge is the same stone, in its proper place
            // beside the point.
            const int a = wrap(i, cells), b = wrap(j, cells);
            // The middle lies 0.1 to 0.9 into its cell, which breaks up the grid.
            const float dx = x - (static_cast<float>(i) + 0.1f + 0.8f * chance(a, b, seed)),
                        dy = y - (static_cast<float>(j) + 0.1f + 0.8f * chance(a, b, seed + 1));
            const float turn = kTurn * chance(a, b, seed + 2), c = std::cos(turn), s = std::sin(turn);
            const float px = c * dx - s * dy, py = (s * dx + c * dy) * (1 + 0.5f * chance(a, b, seed + 3));
            // The largest of four distances gives an outline with eight sides. 0.74 is a little
            // more than the 0.707 of a regular octagon, so the diagonal sides lie slightly closer
            // in.
            const float angular =
                std::max({std::abs(px), std::abs(py), 0.74f * std::abs(px + py), 0.74f * std::abs(px - py)});
            const float away = std::lerp(angular, std::hypot(px, py), round);
            const float size = 0.55f + 0.45f * chance(a, b, seed + 4);
            // Falls evenly from the middle outwards, so flat sides become flat slopes. It drops
            // below 0 outside the stone.
            const float height = size - away + tilt * (chance(a, b, seed + 5) - 0.5f) * (px + py);
            // The old best must move to second before it is replaced, or the gap would be measured
            // against the wrong stone.
            if (height > best) {
                second = best;
                best = height;
                result.own = chance(a, b, seed + 6);
            } else {
                second = std::max(second, height);
            }
        }
    result.height = std::max(best, 0.0f);
    // A second stone below 0 counts as bare ground: best 0.3 with second -0.1 gives 0.3, with
    // second 0.25 it gives 0.05. Where no stone rises above 0 the gap is negative, which the
    // callers' steps take as a full crack. `own` is set even there.
    result.gap = best - std::max(second, 0.0f);
    return result;
}

// --- Kinds -------------------------------------------------------------------------------------------------

struct Point {
    float height = 0.5f; // 0 to 1
    float shade = 1;     // against the kind's colour
    float warm = 0;      // redder above 0, greyer below
    float rough = 0.9f;
};

struct Kind {
    // On a scale of 0 to 255; groundMaterial divides by 255 before it writes them.
    float red, green, blue;
    float relief; // of its whole height, in world pixels
    float cavity; // how dark hollows are
    // Called once for each pixel with its middle. It must repeat after 1 in both u and v, or the
    // picture shows a seam.
    std::function<Point(float u, float v)> at;
};

// Grains and a few tiny stones on it.
void sprinkle(Point& p, float u, float v, int cells, float share, std::uint32_t seed) {
    const Stone pebble = stones(u, v, cells, seed, 0.8f, 0.2f);
    // `own` is spread evenly over 0 to 1, so a share of 0.06 keeps about 6 stones in 100.
    if (pebble.own > share) return;
    const float dome = step(0.12f, 0.42f, pebble.height);
    p.height += 0.16f * dome;
    // The stones that remain have `own` from 0 to share; dividing stretches that to 0 to 1 again.
    // At full dome the factor runs from 0.68 to 1.18.
    p.shade *= 1 + dome * (0.5f * pebble.own / share - 0.32f);
    p.warm -= 0.3f * dome;
}

Point sand(float u, float v) {
    Point p;
    const float wide = clouds(u, v, 3, 4, 11), fine = clouds(u, v, 90, 3, 31, 0.7f);
    // Low traces of the wind, broken off everywhere.
    const float bend = 0.06f * noise(u, v, 5, 17) + 0.02f * noise(u, v, 13, 18);
    // 31 and 9 are whole, so the wave closes at the edges. `bend` repeats by itself and only
    // shifts the phase.
    const float wave = std::sin(kTurn * (31 * v + 9 * u + 24 * bend));
    const float where = step(-0.15f, 0.5f, noise(u, v, 6, 19));
    p.height = 0.45f + 0.16f * wide + 0.05f * wave * where + 0.07f * fine;
    p.shade = 1 + 0.07f * wide + 0.07f * fine + 0.03f * wave * where + 0.05f * clouds(u, v, 12, 3, 41);
    p.warm = 0.5f * clouds(u, v, 4, 3, 51);
    // Has to come last: it adds to height and warmth and multiplies the shade, which the lines
    // above assign outright.
    sprinkle(p, u, v, 64, 0.06f, 61);
    return p;
}

Point ripples(float u, float v) {
    Point p;
    const float bend =
        0.035f * noise(u, v, 4, 71) + 0.018f * noise(u, v, 9, 72) + 0.004f * noise(u, v, 24, 73);
    // `t` is the place within one ripple, 0 to 1. Across the picture the phase grows by a whole
    // number, so `t` meets itself at the edges.
    const float phase = 19 * v + 5 * u + 19 * bend, t = phase - std::floor(phase);
    // They rise slowly and fall off steeply.
    const float wave = t < 0.68f ? step(0, 0.68f, t) : 1 - step(0.68f, 1, t);
    const float size = 0.45f + 0.55f * step(-0.5f, 0.5f, noise(u, v, 5, 75));
    const float fine = clouds(u, v, 80, 3, 81, 0.7f);
    p.height = 0.22f + 0.42f * wave * size + 0.1f * clouds(u, v, 3, 3, 85) + 0.05f * fine;
    p.shade = 0.95f + 0.09f * wave * size + 0.07f * fine + 0.05f * clouds(u, v, 6, 3, 87);
    p.warm = 0.4f * (wave - 0.5f) * size + 0.3f * clouds(u, v, 4, 2, 88);
    return p;
}

// Weathered stone that lies flat, in plates with cracks between them.
Point rock(float u, float v) {
    Point p;
    // Small shifts of the place looked up, so that the straight sides of the stones wander. The
    // shifts repeat with the picture and so leave no seam.
    const float du = 0.02f * noise(u, v, 8, 101) + 0.006f * noise(u, v, 26, 102),
                dv = 0.02f * noise(u, v, 8, 103) + 0.006f * noise(u, v, 26, 104);
    // The small stones take the shifts the other way round, so their edges don't bend in step with
    // the plates.
    const Stone plate = stones(u + du, v + dv, 6, 111, 0.35f, 0.5f),
                small = stones(u + dv, v + du, 15, 121, 0.3f, 0.7f);
    const float deep = step(-0.3f, 0.3f, noise(u, v, 7, 171)); // sand fills many of the cracks
    // A crack is full up to a gap of 0.01 and gone from 0.075. Filled ones keep a quarter of their
    // depth, while the fine ones vanish where `deep` is 0.
    const float crack = (0.25f + 0.75f * deep) * (1 - step(0.01f, 0.075f, plate.gap)),
                fine = (1 - step(0.02f, 0.12f, small.gap)) * deep;
    const float broken = step(0.05f, 0.45f, noise(u, v, 4, 131)); // where plates fell to pieces
    const float face = clouds(u, v, 10, 5, 141, 0.6f), pits = step(0.25f, 0.6f, clouds(u, v, 48, 2, 151));
    p.height = 0.5f + 0.24f * (plate.own - 0.5f) + 0.26f * face - 0.22f * crack - 0.16f * fine * broken +
               0.1f * broken * (small.own - 0.5f) - 0.08f * pits;
    p.shade =
        1 + 0.16f * (plate.own - 0.5f) + 0.24f * face - 0.12f * crack - 0.08f * fine * broken - 0.1f * pits;
    p.warm = 0.7f * (small.own - 0.5f) * broken + 0.8f * clouds(u, v, 5, 3, 161);
    p.rough = 0.78f;
    return p;
}

// Steep rock: blocks that broke along upright joints and level beds.
Point cliff(float u, float v) {
    Point p;
    const float du = 0.03f * noise(u, v, 6, 201) + 0.01f * noise(u, v, 20, 202),
                dv = 0.02f * noise(u, v, 6, 203) + 0.008f * noise(u, v, 24, 204);
    // v adds 9 whole beds over the picture, so the fraction is the same at both edges.
    const float beds = 9 * (v + dv) + 0.5f * noise(u, v, 3, 205), bed = beds - std::floor(beds);
    const Stone block = stones(u + du, v + dv, 7, 211, 0.15f, 0.9f),
                chip = stones(u + dv, v + du, 18, 221, 0.1f, 1);
    // `ledge` is 0 at both ends of a bed, which hides the jump of the fraction from 1 back to 0.
    const float joint = (1 - step(0.01f, 0.1f, block.gap)) * step(-0.4f, 0.3f, noise(u, v, 6, 251)),
                ledge = step(0, 0.22f, bed) * (1 - step(0.78f, 1, bed));
    const float face = clouds(u, v, 14, 4, 231, 0.6f);
    p.height = 0.3f + 0.28f * block.own + 0.16f * block.height + 0.13f * chip.height + 0.12f * ledge +
               0.22f * face - 0.14f * joint;
    p.shade = 0.96f + 0.2f * (block.own - 0.5f) + 0.28f * face + 0.1f * ledge - 0.14f * joint +
              0.12f * (chip.own - 0.5f);
    p.warm = 0.9f * (block.own - 0.5f) + 0.5f * clouds(u, v, 4, 3, 241);
    p.rough = 0.8f;
    return p;
}

// Rubble of all sizes.
Point rough(float u, float v) {
    Point p;
    const float du = 0.01f * noise(u, v, 12, 301), dv = 0.01f * noise(u, v, 12, 302);
    const Stone large = stones(u + du, v + dv, 7, 311, 0.35f, 0.5f),
                middle = stones(u + du, v, 15, 321, 0.4f, 0.5f),
                small = stones(u, v + dv, 33, 331, 0.5f, 0.4f);
    // Only stones with `own` above 0.45 stand, a little over half of them; the smaller sizes show
    // in the places left.
    const float rises =
        large.own > 0.45f ? step(0.02f, 0.3f, large.height) * (0.4f + 0.6f * large.height) : 0;
    const float second =
        middle.own > 0.3f ? 0.55f * step(0.02f, 0.3f, middle.height) * (0.4f + 0.6f * middle.height) : 0;
    const float third = 0.28f * step(0.05f, 0.35f, small.height);
    const float top = std::max({rises, second, third});
    // `top` is a copy of one of the three, so comparing for equality is exact. With 0, 0.3 and 0.2
    // the middle stone gives its number; a tie goes to the larger size.
    const float own = top == rises ? large.own : top == second ? middle.own : small.own;
    const float face = clouds(u, v, 26, 3, 341, 0.6f);
    p.height = 0.12f + 0.8f * top + 0.08f * face;
    p.shade = 0.72f + 0.5f * top + 0.26f * (own - 0.5f) + 0.14f * face;
    p.warm = 0.9f * (own - 0.6f) + 0.3f * clouds(u, v, 4, 2, 351);
    p.rough = 0.82f;
    return p;
}

Point gravel(float u, float v) {
    Point p = sand(u, v);
    const Stone large = stones(u, v, 60, 361, 0.35f, 0.5f), small = stones(u, v, 130, 371, 0.5f, 0.4f);
    const float a = (large.own > 0.6f ? 1.0f : 0.0f) * step(0.06f, 0.4f, large.height),
                b = 0.6f * (small.own > 0.3f ? 1.0f : 0.0f) * step(0.1f, 0.45f, small.height);
    const float top = std::max(a, b), own = a >= b ? large.own : small.own;
    // Sand at 0.45 lands on 0.3 with its relief pressed to 30 percent, and stones draw the height
    // towards 0.75.
    p.height = std::lerp(0.3f + 0.3f * (p.height - 0.45f), 0.75f, top);
    p.shade =
        std::lerp(p.shade, 0.7f + 0.42f * own + 0.1f * clouds(u, v, 120, 2, 391), std::min(top * 1.3f, 1.0f));
    // Wherever `top` is above 0, the tests above have already made `own` greater than 0.3, so this
    // only takes warmth away.
    p.warm -= 0.8f * top * (own - 0.3f);
    return p;
}

Point spice(float u, float v) {
    Point p;
    const Stone lump = stones(u, v, 17, 401, 0.85f, 0.3f), grain = stones(u, v, 46, 411, 0.8f, 0.3f);
    const float wide = clouds(u, v, 4, 3, 421), fine = clouds(u, v, 80, 2, 431);
    // About half the lumps rise fully, the others to 35 percent.
    const float lumps = step(0.1f, 0.6f, lump.height) * (lump.own > 0.5f ? 1.0f : 0.35f);
    p.height = 0.3f + 0.12f * wide + 0.26f * lumps + 0.2f * step(0.1f, 0.6f, grain.height) + 0.05f * fine;
    p.shade = 0.86f + 0.1f * wide + 0.16f * lumps + 0.3f * (grain.own - 0.5f) + 0.1f * fine;
    p.warm = 0.9f * (grain.own - 0.4f);
    return p;
}

Point concrete(float u, float v) {
    Point p;
    // Only the peaks of the pore noise count: nothing up to 0.42, a full pore from 0.62.
    const float wide = clouds(u, v, 3, 4, 501), fine = clouds(u, v, 60, 3, 511, 0.75f),
                pores = step(0.42f, 0.62f, clouds(u, v, 70, 2, 521));
    p.height = 0.6f + 0.05f * wide + 0.06f * fine - 0.22f * pores;
    p.shade = 1 + 0.08f * wide + 0.06f * fine - 0.16f * pores + 0.05f * clouds(u, v, 9, 3, 531);
    p.warm = 0.3f * clouds(u, v, 3, 3, 541);
    p.rough = 0.7f;
    return p;
}

// Broken rock seen from near: large blocks with sharp edges.
Point crag(float u, float v) {
    Point p;
    const float du = 0.03f * noise(u, v, 5, 601) + 0.012f * noise(u, v, 17, 602),
                dv = 0.03f * noise(u, v, 5, 603) + 0.012f * noise(u, v, 17, 604);
    const Stone large = stones(u + du, v + dv, 4, 611, 0.1f, 0.9f),
                middle = stones(u + dv, v + du, 9, 621, 0.1f, 0.9f),
                small = stones(u + du, v + dv, 22, 631, 0.2f, 0.8f);
    const float face = clouds(u, v, 12, 5, 641, 0.6f);
    const float joint = 1 - step(0.02f, 0.2f, large.gap), crack = 1 - step(0.02f, 0.18f, middle.gap);
    // The stone heights go in without a step, so their even slopes survive as flat faces in the
    // normals.
    p.height = 0.1f + 0.5f * large.height + 0.2f * large.own + 0.2f * middle.height + 0.08f * small.height +
               0.14f * face - 0.12f * joint - 0.08f * crack;
    p.shade = 0.86f + 0.3f * (large.own - 0.5f) + 0.2f * (middle.own - 0.5f) + 0.26f * face - 0.34f * joint -
              0.2f * crack + 0.16f * large.height;
    p.warm = 0.8f * (middle.own - 0.5f) + 0.5f * clouds(u, v, 4, 3, 651);
    p.rough = 0.8f;
    return p;
}

// The side of a single stone.
Point boulder(float u, float v) {
    Point p;
    const float face = clouds(u, v, 4, 6, 701, 0.62f),
                beds = std::sin(kTurn * (7 * v + 1.2f * noise(u, v, 3, 711))),
                pits = step(0.3f, 0.6f, clouds(u, v, 22, 2, 721));
    // The noise is 0 along thin winding lines. Taking the distance from 0 turns those lines into
    // cracks, full within 0.01 and gone at 0.05.
    const float bend = noise(u, v, 5, 731) + 0.4f * noise(u, v, 13, 732),
                crack = 1 - step(0.01f, 0.05f, std::abs(bend));
    p.height = 0.55f + 0.4f * face + 0.05f * beds - 0.12f * pits - 0.14f * crack;
    p.shade = 0.98f + 0.36f * face + 0.05f * beds - 0.12f * pits - 0.16f * crack;
    p.warm = 0.8f * clouds(u, v, 3, 3, 741);
    return p;
}

// Values stand in the order of Kind's fields. std::less<> lets find take a string_view without
// building a string. The map is filled at start-up, so static initialisers elsewhere must not
// count on it.
const std::map<std::string, Kind, std::less<>> kKinds{
    {"sand", {214, 178, 126, 5, 0.5f, sand}},        {"ripples", {212, 172, 118, 3.4f, 0.5f, ripples}},
    {"gravel", {190, 158, 116, 3.2f, 0.9f, gravel}}, {"rock", {158, 122, 88, 7, 0.9f, rock}},
    {"cliff", {140, 100, 70, 11, 1.1f, cliff}},      {"rough", {146, 110, 80, 7, 1.1f, rough}},
    {"spice", {196, 108, 52, 4, 0.8f, spice}},       {"concrete", {160, 154, 142, 1.6f, 0.6f, concrete}},
    {"crag", {140, 104, 76, 9, 1.1f, crag}},         {"boulder", {150, 122, 96, 3, 0.8f, boulder}},
};

// --- Pictures ----------------------------------------------------------------------------------------------

// The mean of a square around each pixel.
std::vector<float> blurred(const std::vector<float>& from, int size, int reach) {
    // `line` holds the untouched row or column, because the means are written over `result` while
    // later ones still need the old values.
    std::vector<float> result = from, line(static_cast<std::size_t>(size));
    const float share = 1 / static_cast<float>(2 * reach + 1);
    // First along the rows, then down the columns of what that gave; together they make the mean
    // of the square.
    for (const int across : {1, size})
        for (int i = 0; i < size; ++i) {
            const auto at = [&](int k) -> float& {
                return result[static_cast<std::size_t>(across == 1 ? i * size + k : k * size + i)];
            };
            for (int k = 0; k < size; ++k) line[static_cast<std::size_t>(k)] = at(k);
            float sum = 0;
            for (int k = -reach; k <= reach; ++k) sum += line[static_cast<std::size_t>(wrap(k, size))];
            for (int k = 0; k < size; ++k) {
                at(k) = sum * share;
                // Slides the window instead of adding it up anew, so a wide reach costs no more
                // per pixel. With size 8 and reach 2, going on from k = 0 adds pixel 3 and drops
                // -2, which wraps to 6.
                sum += line[static_cast<std::size_t>(wrap(k + reach + 1, size))] -
                       line[static_cast<std::size_t>(wrap(k - reach, size))];
            }
        }
    return result;
}

std::uint8_t byte(float value) { // from 0 to 1
    // The limit must come before the cast, which is undefined for values a byte can't hold. Adding
    // 0.5 rounds to nearest: 0.5 becomes 128, 1 becomes 255.
    return static_cast<std::uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
}

} // namespace

// Throws std::invalid_argument for a name not in the table. `size` and `worldSize` must be above
// 0, as both are divided by.
GroundMaterial groundMaterial(std::string_view name, int size, double worldSize) {
    const auto found = kKinds.find(name);
    if (found == kKinds.end()) throw std::invalid_argument("no ground named " + std::string(name));
    const Kind& kind = found->second;
    const auto count = static_cast<std::size_t>(size) * static_cast<std::size_t>(size);
    std::vector<Point> points;
    std::vector<float> height;
    points.reserve(count);
    height.reserve(count);
    const float pixel = 1 / static_cast<float>(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Samples pixel middles: size 4 gives 0.125, 0.375, 0.625 and 0.875, so the step
            // across the edge is as wide as the others.
            points.push_back(
                kind.at((static_cast<float>(x) + 0.5f) * pixel, (static_cast<float>(y) + 0.5f) * pixel));
            // Not limited to 0 to 1 here; slopes and hollows use the full value, and only the byte
            // written later is cut.
            height.push_back(points.back().height);
        }

    const float perPixel = static_cast<float>(size / worldSize); // pixels to a world pixel
    // 512 pixels for 64 world pixels make perPixel 8, near 6 and far 24. The lower limits keep a
    // blur even in coarse pictures.
    const int near = std::max(static_cast<int>(0.8f * perPixel), 1),
              far = std::max(static_cast<int>(3 * perPixel), 2);
    // Blurring twice weights near pixels more than far ones, so hollows don't show the square's
    // outline.
    const std::vector<float> closeBy = blurred(blurred(height, size, near), size, near),
                             around = blurred(blurred(height, size, far), size, far);
    GroundMaterial result;
    result.size = size;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const auto at = [&](int dx, int dy) {
                return height[static_cast<std::size_t>(wrap(y + dy, size) * size + wrap(x + dx, size))];
            };
            const auto i = static_cast<std::size_t>(y * size + x);
            const Point& p = points[i];
            // Half the difference of two neighbours is the rise per pixel, and relief * perPixel
            // brings it to picture pixels. nx is above 0 where the ground falls to the right. Rows
            // run downwards, so ny takes the row below minus the row above to point up.
            const float slope = kind.relief * perPixel / 2, nx = (at(-1, 0) - at(1, 0)) * slope,
                        ny = (at(0, 1) - at(0, -1)) * slope, length = std::sqrt(nx * nx + ny * ny + 1);
            const auto part = [&](float value) { return byte(0.5f + 0.5f * value / length); };
            // Above 0 where the surroundings are higher than the pixel, below 0 on ridges.
            const float hollow =
                kind.cavity * (0.5f * (closeBy[i] - height[i]) + 0.9f * (around[i] - height[i]));
            // Ridges and level ground stay at 1. A hollow of 0.1 gives 0.78, and no hollow goes
            // below 0.25.
            const float open = std::clamp(1 - 2.2f * std::max(hollow, 0.0f), 0.25f, 1.0f);
            // Hollows darken to 0.67 at the most, ridges brighten to about 1.14.
            const float shade = p.shade * (1 - 0.55f * std::clamp(hollow, -0.25f, 0.6f)) / 255;
            // Warmth of 1 raises red by 5 percent and lowers blue by 10; negative warmth does the
            // reverse. Green stays, so the brightness hardly moves.
            result.colour.push_back({byte(kind.red * shade * (1 + 0.05f * p.warm)), byte(kind.green * shade),
                                     byte(kind.blue * shade * (1 - 0.1f * p.warm))});
            result.normal.push_back({part(nx), part(ny), part(1)});
            result.height.push_back(byte(p.height));
            result.open.push_back(byte(open));
            result.rough.push_back(byte(p.rough));
        }
    return result;
}

} // namespace groundart
