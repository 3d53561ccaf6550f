// Destroyed vehicles stay as burnt hulks for a while, until they cool and crumble or something drives over
// them.
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"
#include "switches/switches.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vyr::render {

namespace {

// Leaves a hulk where a vehicle was destroyed and lets it fade or be crushed. updateHulks takes
// the points gathered in deathPoints_, and makeHulk looks for the dead unit at each and copies
// what is needed to draw it. After that a hulk depends only on its own age and crush, which
// updateHulks moves on. hulkLook works out the look from these without changing anything.
constexpr std::size_t kMostHulks = 24;
constexpr std::uint32_t kNotThere = game::unit::OffMap | game::unit::Hidden;

struct HulkSize {
    float life, reach;
};
// Life is in seconds and reach in pixels. Reach widens the distance at which others crush the
// hulk, so large vehicles are touched sooner.
HulkSize sizeOf(const formats::UnitTemplate& traits) {
    if (traits.kind == game::kind::Harvester || traits.kind == game::kind::Mcv ||
        traits.kind == game::kind::SelfDestructing)
        return {10, 6};
    return traits.crushes ? HulkSize{8.5f, 3} : HulkSize{7, 0};
}

} // namespace

// Takes the first dead ground vehicle within 2.5 pixels on each axis, so a point makes one hulk at
// most. If no unit fits, nothing happens.
void Effects::makeHulk(const game::World& world, float x, float y) {
    for (const game::Side& side : world.sides) {
        for (const game::Unit& unit : liveUnits(side)) {
            if (!unit.inUse || unit.state != game::UnitState::Dead || unit.type >= game::kUnitTypes ||
                (unit.flags & kNotThere) || unit.z != 0)
                continue;
            const formats::UnitTemplate& traits = templates_.unit(static_cast<int>(unit.type));
            // Unit positions count in 65536ths of a pixel: 6553600 is 100.
            const float unitX = static_cast<float>(unit.x) / 65536,
                        unitY = static_cast<float>(unit.y) / 65536;
            const auto slot = static_cast<std::int32_t>(unit.slot);
            // A dead unit can still be found in a later search, so side and slot are checked
            // against the hulks already lying there. Without this one vehicle could leave several.
            if (traits.isInfantry || traits.bodyArt < 0 || std::abs(unitX - x) > 2.5f ||
                std::abs(unitY - y) > 2.5f || std::ranges::any_of(hulks, [&](const Hulk& h) {
                    return h.side == side.index && h.slot == slot;
                }))
                continue;
            const UnitVisual* visual = unitVisual(side.index, slot);
            Hulk hulk{.side = side.index,
                      .slot = slot,
                      .type = static_cast<std::int32_t>(unit.type),
                      .colour = colourSlotOf(world, side.index),
                      .x = unitX,
                      .y = unitY,
                      .facing = visual ? visual->facing : static_cast<float>(unit.facing & 31),
                      .turretFacing =
                          visual ? visual->turretFacing : static_cast<float>(unit.turretFacing & 31),
                      .phase = rnd()};
            hulk.life = sizeOf(traits).life + 0.8f * rnd();
            // When all 24 places are taken, the hulk with the least time left gives way.
            if (hulks.size() < kMostHulks)
                hulks.push_back(hulk);
            else
                *std::ranges::min_element(hulks, {}, [](const Hulk& h) { return h.life - h.age; }) = hulk;
            return;
        }
    }
}

void Effects::updateHulks(const Frame& frame) {
    // Read once, at the first call. It stops new hulks, while those already there go on ageing.
    static const bool off = switchValue("VYR_WRECKS_OFF") != nullptr;
    if (hulksOn && !off)
        for (const SDL_FPoint& point : deathPoints_) makeHulk(frame.world, point.x, point.y);
    // Cleared even when hulks are off, so that old points do not pile up and turn into hulks
    // later.
    deathPoints_.clear();
    if (!hulksOn) return;
    std::erase_if(
        hulks, [&](Hulk& hulk) { return (hulk.age += frame.seconds) >= hulk.life || hulk.crush >= 0.999f; });
    if (frame.seconds <= 0) return;

    // Used for cloaked units: only those of the viewing side crush hulks, so a crumbling hulk does
    // not give away a hidden enemy.
    const int viewer = frame.world.viewSide >= 0 ? frame.world.viewSide : frame.world.localSide;
    for (Hulk& hulk : hulks) {
        const float reach = sizeOf(templates_.unit(hulk.type)).reach;
        const auto drivesOver = [&](const game::Unit& unit) {
            if (!unit.inUse || unit.state == game::UnitState::Dead || unit.type >= game::kUnitTypes ||
                (unit.flags & kNotThere) ||
                ((unit.flags & game::unit::Cloaked) && static_cast<int>(unit.side) != viewer))
                return false;
            // Infantry touches at 11 pixels and other units at 25, plus the reach: a vehicle
            // crushes a harvester's hulk from 31.
            const float r = (templates_.unit(static_cast<int>(unit.type)).isInfantry ? 11.0f : 25.0f) + reach;
            const float dx = static_cast<float>(unit.x) / 65536 - hulk.x,
                        dy = static_cast<float>(unit.y) / 65536 - hulk.y;
            return std::abs(dx) < r && std::abs(dy) < r && dx * dx + dy * dy < r * r;
        };
        bool touched = false;
        for (const game::Side& side : frame.world.sides)
            for (const game::Unit& unit : liveUnits(side)) touched = touched || drivesOver(unit);
        // Crushing takes 0.22 seconds under a unit. Once begun it goes on without one, three times
        // slower, and is not undone.
        if (touched || hulk.crush > 0)
            hulk.crush = std::min(hulk.crush + frame.seconds / (touched ? 0.22f : 0.66f), 1.0f);
    }
}

// The first value falls from 0.55 to 0.22 in 0.6 seconds. The second flickers and is gone after
// 0.55 of the life. The third falls with the crushing and over the last 1.8 seconds: with a life
// of 7, out is 0.5 at an age of 6.1.
Effects::HulkLook Effects::hulkLook(const Hulk& hulk, double clockSeconds) const {
    const float age = std::max(hulk.age, 0.0f), t = static_cast<float>(clockSeconds);
    const float flicker =
        0.8f + 0.2f * std::sin(9 * t + 40 * hulk.phase) * std::sin(5.3f * t + 23 * hulk.phase);
    const float out = fx::clamp01((age - (hulk.life - 1.8f)) / 1.8f);
    return {0.55f - 0.33f * smoothstep(age / 0.6f),
            flicker * (1 - out) * (1 - smoothstep(age / (0.55f * hulk.life))),
            (1 - hulk.crush) * (1 - smoothstep(out))};
}

} // namespace vyr::render
