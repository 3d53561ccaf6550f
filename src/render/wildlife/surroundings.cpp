// What the animals know of the battlefield: where they may stand, what hides them, what scares them.
#include "render/wildlife/wildlife.h"

#include "game/world/world.h"
#include "render/cells.h"

#include <cmath>

namespace vyr::render {

namespace {

// Answers what the animals ask about the ground and gathers what frightens them. The cell tests
// read flags and shroud bits from the world; off the map there is no cell, which counts as blocked
// and fails the other tests. gatherThreats fills two lists afresh on each frame, before the
// animals move, and nearestThreat searches the one for the ground. The show mode empties both
// lists and lets animals be seen on covered cells.
constexpr std::size_t kAirThreats = 512;
// What no animal should stand on or be drawn over; openSand and bareRock refuse it too.
constexpr std::uint32_t kCovered =
    game::cell::Building | game::cell::Wall | game::cell::Concrete | game::cell::Worm;

// True if all of `bits` are set and nothing of `none`. Keep the two apart: a flag in both would be
// demanded, not refused.
bool has(const game::Cell& cell, std::uint32_t bits, std::uint32_t none) {
    return (cell.flags & (bits | none)) == bits;
}

// 0: nothing hides the cell; 1: all of it is hidden.
int shroudBits(const game::Cell& cell) {
    return cell.shroudByte & 15;
}
// World positions are fixed-point with 65536 steps to a pixel: 98304 becomes 1.5.
Wildlife::Pt pixels(std::int32_t x, std::int32_t y) {
    return {static_cast<float>(x) / 65536, static_cast<float>(y) / 65536};
}

} // namespace

bool Wildlife::blocked(const game::World& world, float x, float y) const {
    const game::Cell* cell = cellUnder(world, x, y);
    return !cell || cell->flags & kCovered;
}

// Spice is ruled out here on top of the covered cells, so mice don't come up in it.
bool Wildlife::openSand(const game::World& world, int cellX, int cellY) const {
    const game::Cell* cell = world.cellAt(cellX, cellY);
    return cell && has(*cell, game::cell::VehiclesPass | game::cell::Sand, kCovered | game::cell::Spice);
}

bool Wildlife::bareRock(const game::World& world, int cellX, int cellY) const {
    const game::Cell* cell = world.cellAt(cellX, cellY);
    return cell && has(*cell, game::cell::InfantryPasses, kCovered | game::cell::Sand);
}

// Looks for bare rock beside a cell that neither vehicles nor infantry can enter and that isn't a
// wall or building. The first match wins, in the order right, left, below, above. outX and outY
// are set only on success.
bool Wildlife::rockEdge(const game::World& world, int cellX, int cellY, int& outX, int& outY) const {
    if (!bareRock(world, cellX, cellY)) return false;
    constexpr int kBeside[4][2] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};
    for (const auto& [dx, dy] : kBeside) {
        const game::Cell* cell = world.cellAt(cellX + dx, cellY + dy);
        constexpr std::uint32_t kOpen = game::cell::VehiclesPass | game::cell::InfantryPasses;
        if (!cell || cell->flags & (kOpen | game::cell::Wall | game::cell::Building)) continue;
        outX = cellX + dx;
        outY = cellY + dy;
        return true;
    }
    return false;
}

bool Wildlife::clearCell(const game::World& world, int cellX, int cellY) const {
    const game::Cell* cell = world.cellAt(cellX, cellY);
    return cell && (!shroud_ || shroudBits(*cell) == 0);
}

// With the shroud off, being on the map is enough. Strict asks for a cell with nothing hidden;
// otherwise a partly hidden one will do, and only the value 1 fails.
bool Wildlife::groundVisible(const game::World& world, float x, float y, bool strict) const {
    const game::Cell* cell = cellUnder(world, x, y);
    if (!cell || !shroud_) return cell != nullptr;
    return strict ? shroudBits(*cell) == 0 : shroudBits(*cell) != 1;
}

// Fliers may show over partly hidden cells and over buildings. Ground animals need a clear cell
// and, outside the show, one that isn't covered.
bool Wildlife::visible(const game::World& world, const Critter& c) const {
    if (c.life <= 0.01f) return false;
    if (flies(c)) return c.sink < 0.98f && groundVisible(world, c.x, c.y, false);
    return groundVisible(world, c.x, c.y, true) && (showMode() || !blocked(world, c.x, c.y));
}

bool Wildlife::inView(float x, float y, float margin) const {
    return x >= view_[0] - margin && x <= view_[2] + margin && y >= view_[1] - margin &&
           y <= view_[3] + margin;
}

void Wildlife::gatherThreats(const game::World& world) {
    threats_.clear();
    airThreats_.clear();
    if (showMode()) return;
    // A viewSide below zero means none is set, and the local side is used.
    const int viewer = world.viewSide >= 0 ? world.viewSide : world.localSide;
    const auto nearView = [&](Pt p) {
        // 192 pixels are six cells: threats just outside the view still count for animals near its
        // edge.
        if (inView(p.x, p.y, 192)) threats_.push_back(p);
    };
    const auto inAir = [&](Pt p) {
        // Once the list is full the rest is dropped, so sides with a low index have the first
        // claim.
        if (airThreats_.size() < kAirThreats) airThreats_.push_back(p);
    };
    for (int s = 0; s < game::kSides; ++s) {
        const game::Side& side = world.sides[static_cast<std::size_t>(s)];
        for (const game::Unit& unit : liveUnits(side)) {
            // Units that aren't on the ground, or aren't to be seen, frighten nobody.
            if (!unit.inUse || unit.flags & (game::unit::Hidden | game::unit::Carried | game::unit::Airborne))
                continue;
            // A cloaked enemy must not be betrayed by a fleeing mouse.
            if (!(unit.flags & game::unit::Cloaked) || s == viewer) nearView(pixels(unit.x, unit.y));
        }
        // Explosions go into both lists; bullets trouble only the fliers, and units only the
        // ground.
        for (const game::Explosion& explosion : liveExplosions(side)) {
            nearView(pixels(explosion.x, explosion.y));
            inAir(pixels(explosion.x, explosion.y));
        }
        for (const game::Bullet& bullet : liveBullets(side)) inAir(pixels(bullet.x, bullet.y));
    }
}

// Compares squares and takes one root at the end. With no threats it gives 1e15, beyond any
// distance the callers test for, and leaves `threat` untouched.
float Wildlife::nearestThreat(float x, float y, Pt& threat) const {
    float nearest = 1e30f;
    for (const Pt& p : threats_) {
        const float d = (p.x - x) * (p.x - x) + (p.y - y) * (p.y - y);
        if (d >= nearest) continue;
        nearest = d;
        threat = p;
    }
    return std::sqrt(nearest);
}

} // namespace vyr::render
