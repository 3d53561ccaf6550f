/*
 * Bends a missile's level way over the map into a steep climb or dive, for the missile itself and
 * for points of its trail. Both public functions take a line from groundLine, keep a quarter of
 * the distance north of it and turn the whole distance into height, so trail and missile stay
 * together.
 */
#include "render/battlefield/missile_flight.h"

#include "game/world/world.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render {

namespace {

constexpr float kSlope = 0.25f; // what is left of the way over the map

bool isFlat() {
    // The switch is read once, at the first call; later changes have no effect.
    static const bool flat = [] {
        const char* value = switchValue("VYR_ZAZIV_UVUR_FLAT");
        return value && *value == '1';
    }();
    return flat;
}

// Where on the map a climb begins or a dive ends.
float groundLine(const game::World& world, const game::Unit& missile) {
    if ((missile.facing & 0xff) != 0) return static_cast<float>(32 * (missile.destY & 0xff));
    const auto side = static_cast<int>(missile.side);
    const game::Building* pad =
        world.building(side, world.sides[missile.side].primary[game::primary::MissilePalace]);
    // Without a palace the middle of the missile's own cell serves.
    return static_cast<float>(32 * (missile.cellY & 0xff) + 16 + (pad ? world.templateOf(*pad).exitToY : 0));
}

} // namespace

std::optional<MissileFlight> missileFlight(const game::World& world, const game::Unit& unit) {
    if (!unit.inUse || !(unit.flags & game::unit::Missile) || isFlat()) return std::nullopt;
    const float line = groundLine(world, unit);
    const float above = std::max(line - static_cast<float>(unit.y) / 65536, 0.0f);
    // With the line at 1000 and the missile at 800, it is drawn at 950 and 200 high.
    return MissileFlight{line - kSlope * above, above, (unit.facing & 0xff) == 0};
}

void followMissile(const game::World& world, int side, float x, float& y, float& z) {
    if (isFlat()) return;
    for (const game::Unit& unit : liveUnits(world.sides[static_cast<std::size_t>(side)])) {
        if (!(unit.flags & game::unit::Missile)) continue;
        const float atX = static_cast<float>(unit.x) / 65536, atY = static_cast<float>(unit.y) / 65536;
        // The trail lies south of a climbing missile and north of a diving one, with a pixel's
        // tolerance.
        const bool behind = (unit.facing & 0xff) == 0 ? y >= atY - 1 : y <= atY + 1;
        if (std::abs(atX - x) > 1.5f || !behind) continue;
        const float line = groundLine(world, unit), above = std::max(line - y, 0.0f);
        y = line - kSlope * above;
        z += above;
        return;
    }
}

} // namespace vyr::render
