// What lies on the ground and follows it, and the colour of the dust that rises from it.
#include "game/world/world.h"
#include "render3d/core/switches.h"
#include "render3d/effects/cinematic_fx.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

namespace {

using DustTint = CinematicFx::DustTint;

// Works out the colour of dust from the map cells around a point, and fits flat marks to uneven
// ground. cellsAround weighs the four nearest cells for dustTint and sandShare; groundDust uses
// that blend when a world is set and a fixed colour otherwise. groundMark stores corner heights in
// a part, which scorchMark relies on when it lays or enlarges a scorch. emitGroundMark samples the
// terrain afresh and appends one instance, or a grid of them, to instances.
constexpr DustTint kSand{0.95f, 0.84f, 0.65f}, kRock{0.74f, 0.68f, 0.60f};
constexpr float kAbove = 0.6f; // the ground

bool isSand(const game::Cell& cell) {
    return game::cell::holds(cell.flags, game::cell::Sand, game::cell::Concrete);
}

// Calls `visit` for the four cells around a point, with their shares.
template<class Visit> void cellsAround(const game::World& world, float x, float z, Visit visit) {
    // Cells are 32 wide and the half moves whole numbers to their centres. At x = 40, fx is 0.75:
    // cell 0, centred at 16, gets a quarter and cell 1, centred at 48, three quarters.
    const float fx = x / 32 - 0.5f, fz = z / 32 - 0.5f;
    // floor is needed left of the first centre: x = 8 gives -0.25, which must become column -1
    // with tx 0.75, where a plain cast would give 0.
    const float column = std::floor(fx), row = std::floor(fz), tx = fx - column, tz = fz - row;
    for (int i = 0; i < 4; ++i) {
        const int right = i & 1, below = i >> 1;
        // Beyond the edge both neighbours fall on the same border cell, which is then visited
        // twice, and its shares still add up. The world must be at least one cell wide and high
        // for the clamp to hold.
        const int cx = std::clamp(static_cast<int>(column) + right, 0, world.width - 1),
                  cy = std::clamp(static_cast<int>(row) + below, 0, world.height - 1);
        if (const game::Cell* cell = world.cellAt(cx, cy))
            visit(*cell, (right ? tx : 1 - tx) * (below ? tz : 1 - tz));
    }
}

} // namespace

DustTint CinematicFx::dustTint(const game::World& world, float x, float z) {
    DustTint tint;
    cellsAround(world, x, z, [&](const game::Cell& cell, float share) {
        // Three bits of the flags, halved and capped: 0 gives 0, 1 gives 0.5, and 2 to 7 give 1.
        // At 1 sand turns from (0.95, 0.84, 0.65) to (0.94, 0.60, 0.36); rock ignores it.
        const float spice = std::min(static_cast<float>(cell.flags >> 20 & 7) * 0.5f, 1.0f);
        tint = tint + (isSand(cell) ? kSand - Vec3{0.01f, 0.24f, 0.29f} * spice : kRock) * share;
    });
    return tint;
}

DustTint CinematicFx::groundDust(float x, float z, bool sand) const {
    // With a world set, the map decides and the caller's sand flag has no effect.
    if (world) return dustTint(*world, x, z);
    return sand ? kSand : kRock;
}

// From 0 to 1, changing smoothly across a border between cells: midway between sand and rock it is
// 0.5.
float CinematicFx::sandShare(const game::World& world, float x, float z) {
    float sand = 0;
    cellsAround(world, x, z, [&](const game::Cell& cell, float share) { sand += isSand(cell) ? share : 0; });
    return sand;
}

void CinematicFx::mixGround(Part& part, float weight) const {
    part.dustMix = weight;
    // Reads the part's position, so pos must be set first. The true matters only without a world,
    // when sand is assumed.
    part.dustColour = groundDust(part.pos.x, part.pos.z, true) * 0.8f;
}

// --- Marks -------------------------------------------------------------------------------------------------

void CinematicFx::groundMark(Part& part, const Terrain& terrain) {
    // The corners run round the square, the same order in which emitGroundMark fills its cells.
    constexpr std::array<std::array<float, 2>, 4> kCorners{{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}};
    // size1 is the full width at the end of life, so a growing ring gets the heights for its
    // largest extent. The half width is already multiplied into s and c.
    const float half = part.size1 / 2, s = std::sin(part.angle) * half, c = std::cos(part.angle) * half;
    for (std::size_t i = 0; i < 4; ++i) {
        const auto [u, v] = kCorners[i];
        // Heights are kept relative to pos.y, which must therefore be set before this runs.
        part.corners[i] =
            terrain.height(part.pos.x + u * c - v * s, part.pos.z + u * s + v * c) + kAbove - part.pos.y;
    }
}

void CinematicFx::scorchMark(const Terrain& terrain, float x, float z, float size, float strength,
                             bool paleRim, float glowTime) {
    const float glow = glowTime >= 0 ? std::max(glowTime, 0.05f) : std::sqrt(strength) * 1.5f + 2;
    // Near means within 0.3 of the larger width: a mark of 100 takes in a new one of 60 up to 30
    // away. Repeated hits thus renew one scorch instead of piling up parts.
    const auto near = std::ranges::find_if(parts, [&](const Part& part) {
        return part.mode == Mode::Scorch &&
               std::hypot(part.pos.x - x, part.pos.z - z) <= 0.3f * std::max(size, part.size1);
    });
    if (near != parts.end()) { // the same place again
        near->age = std::min(near->age, 1.0f);
        if (size > near->size1) {
            // Growth is limited to a quarter for each hit: 40 hit by 60 becomes 50, while 50 hit
            // by 52 becomes 57.2. The corners depend on size1 and have to be computed again.
            near->size0 = near->size1 = std::min(near->size1 * 1.25f, size * 1.1f);
            groundMark(*near, terrain);
        }
        // heatTime counts from the birth of the mark, so the age is added, after it was cut back
        // above: at age 1 a glow of 3.5 lasts until 4.5.
        near->heatTime = std::max(near->heatTime, glow + near->age);
        return;
    }
    Part mark = plain(Mode::Scorch);
    mark.pos = {x, terrain.height(x, z), z};
    // A scorch does not move, so vel carries the colour of its rim; code that handles Mode::Scorch
    // must not take it for motion.
    mark.vel = paleRim ? Colour{0.78f, 0.66f, 0.50f} : Colour{0.58f, 0.54f, 0.48f};
    mark.life = rnd(50, 70);
    mark.size0 = mark.size1 = size;
    mark.angle = rnd(0, 6.283f);
    mark.colour0 = mark.colour1 = {0.05f, 0.042f, 0.036f};
    mark.opacity = 0.9f;
    mark.fadeIn = 0.003f;
    mark.fadeOut = 0.45f;
    mark.heatTime = glow;
    groundMark(mark, terrain);
    add(mark);
}

// A mark on uneven ground is drawn as a grid of cells, each with the heights of its own corners. A corner's
// whole part is its height in quarter pixels, its fraction how much shows there.
int CinematicFx::emitGroundMark(const Inst& inst, const Terrain& terrain) {
    // Both switches are read at the first call and then kept, so a later change has no effect
    // while the program runs.
    static const bool grids = switchText("VYR_MARK_GRID") != "0";
    static const bool logs = isSet("VYR_FX_MARK_LOG");
    constexpr std::size_t kMost = 8;
    struct Point {
        float height = 0, shown = 1;
    };
    std::array<std::array<Point, kMost + 1>, kMost + 1> points;
    const auto [x, y, z, size] = inst.posSize;
    const float s = std::sin(inst.velRot[3]) * size / 2, c = std::cos(inst.velRot[3]) * size / 2;
    std::size_t n = 1;
    // One cell for every two terrain steps, but no finer than 8 and no more than 8 cells a side. A
    // mark of 100 with spacing 8 gives 100 / 16, rounded up to 7.
    if (grids)
        n = static_cast<std::size_t>(std::clamp(std::ceil(size / std::max(2 * terrain.spacing, 8.0f)), 1.0f,
                                                static_cast<float>(kMost)));
    const float centre = terrain.height(x, z);
    const auto last = static_cast<float>(n);
    // n cells need n + 1 points a side. Neighbouring cells read the same points, so their edges
    // meet without gaps.
    for (std::size_t i = 0; i <= n; ++i)
        for (std::size_t j = 0; j <= n; ++j) {
            const float u = 2 * static_cast<float>(j) / last - 1, v = 2 * static_cast<float>(i) / last - 1;
            const float px = x + u * c - v * s, pz = z + u * s + v * c;
            points[i][j] = {terrain.height(px, pz) + kAbove - y,
                            grids ? terrain.markFade(px, pz, centre) : 1};
        }
    if (n >= 2) {
        // Copies, because the points are overwritten below when the grid is given up.
        const std::array<Point, 4> corners{points[0][0], points[0][n], points[n][0], points[n][n]};
        float off = 0;
        bool fades = false;
        for (std::size_t i = 0; i <= n; ++i)
            for (std::size_t j = 0; j <= n; ++j) {
                const float u = static_cast<float>(j) / last, v = static_cast<float>(i) / last;
                // The height at this point if only the four outer corners were used. With three
                // corners at 0 and one at 8, the middle would be 2.
                const float plane = (1 - v) * ((1 - u) * corners[0].height + u * corners[1].height) +
                                    v * ((1 - u) * corners[2].height + u * corners[3].height);
                off = std::max(off, std::abs(points[i][j].height - plane));
                fades |= points[i][j].shown < 0.99f;
            }
        if (logs && off >= 2)
            SDL_Log(
                "fx ground mark at (%.0f, %.0f) size %.0f: ground off its corner plane by up to %.1f px -> "
                "%zu x %zu grid",
                static_cast<double>(x), static_cast<double>(z), static_cast<double>(size),
                static_cast<double>(off), n, n);
        // If the outer corners alone are right to within half a pixel and nothing fades, one cell
        // does the work of up to 64.
        if (off < 0.5f && !fades) {
            n = 1;
            points[0][0] = {corners[0].height, 1};
            points[0][1] = {corners[1].height, 1};
            points[1][0] = {corners[2].height, 1};
            points[1][1] = {corners[3].height, 1};
        }
    }
    const auto packed = [](const Point& point) {
        // The factor 0.99 keeps full visibility from spilling into the next whole number. Height
        // 2.3 at half visibility gives 9 + 0.495 = 9.495, read back as 2.25. Negative heights need
        // floor to unpack: -1.1 fully shown is -4 + 0.99 = -3.01, whose whole part is -4.
        return std::round(4 * point.height) + std::clamp(point.shown, 0.0f, 1.0f) * 0.99f;
    };
    for (std::size_t i = 0; i < n; ++i)
        for (std::size_t j = 0; j < n; ++j) {
            Inst& cell = instances.emplace_back(inst);
            // Packs the grid size, row and column: n = 7, i = 2, j = 3 gives 1827. Row and column
            // stay below 16, so they cannot run into each other, and 0 is free to mean a single
            // cell, as a grid starts at 512.
            cell.extra[1] = n >= 2 ? static_cast<float>(n * 256 + i * 16 + j) : 0;
            cell.corners = {packed(points[i][j]), packed(points[i][j + 1]), packed(points[i + 1][j + 1]),
                            packed(points[i + 1][j])};
        }
    // The number of instances just appended.
    return static_cast<int>(n * n);
}

} // namespace vyr::render3d
