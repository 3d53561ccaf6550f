// Smoke thins out where it would hide a unit.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace vyr::render {

// What the budget cut short fades out, and what lies over a unit lets it through.
float Effects::budgetAlpha(const Particle& p) {
    // The fade covers the last 45% of lifeCap but at most 1: a cap of 1 starts to fade at age
    // 0.55, a cap of 4 at age 3. A cap of 0 means no cut, so left stays 1.
    const float left = p.lifeCap > 0 ? (p.lifeCap - p.age) / std::min(0.45f * p.lifeCap, 1.0f) : 1;
    return (1 - p.seeThrough) * smoothstep(left);
}

void Effects::updateSeeThrough(const Frame& frame) {
    if (frame.seconds <= 0) return;
    constexpr float kRow = 64;
    struct Pin { // a place to keep clear
        // The row comes from y, which must therefore be declared before it; the pushes below give
        // the first four values and leave row to this initialiser.
        float x, y, radius, keep, row = std::floor(y / kRow);
    };
    static constexpr float kSelected[] = {0.12f, 0.2f, 0.55f}, kOther[] = {0.25f, 0.38f, 0.75f},
                           kBuilding[] = {0.56f, 0.6f, 0.775f};
    const auto chosen = static_cast<std::size_t>(std::clamp(level, 0, 2));
    const int viewer = frame.world.viewSide >= 0 ? frame.world.viewSide : frame.world.localSide;
    const Area view = frame.view(96, 128); // further out nobody sees it
    std::vector<Pin> pins;
    for (const game::Side& side : frame.world.sides) {
        const bool own = side.index == viewer;
        for (const game::Unit& unit : liveUnits(side)) {
            const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
            // A foreign cloaked unit gets no pin, or the gap in the smoke would give it away. The
            // type is checked here because it picks the template below.
            if (!unit.inUse || unit.type >= game::kUnitTypes || (unit.flags & game::unit::Hidden) ||
                ((unit.flags & game::unit::Cloaked) && !own) || !view.has(x, y))
                continue;
            const bool infantry = templates_.unit(static_cast<int>(unit.type)).isInfantry;
            pins.push_back({x, y - (infantry ? 4 : 6), infantry ? 8.0f : 17.0f,
                            own && unit.selected ? kSelected[chosen] : kOther[chosen]});
        }
        if (!own) continue;
        for (const game::Building& building : liveBuildings(side)) {
            if (!building.inUse || !building.selected || building.type >= game::kBuildingTypes) continue;
            const formats::BuildingTemplate& traits = templates_.building(static_cast<int>(building.type));
            const float w = std::max<float>(traits.pixelWidth, 32),
                        h = std::max<float>(traits.pixelHeight, 32);
            pins.push_back({static_cast<float>(building.cellX * 32) + w / 2,
                            static_cast<float>(building.cellY * 32) + h / 2, 0.45f * std::max(w, h),
                            kBuilding[chosen]});
        }
    }

    // By rows of the map, so that each puff asks only the units near it.
    const auto place = [](const Pin& pin) { return std::pair(pin.row, pin.x); };
    std::ranges::sort(pins, {}, place);
    // A pin's radius is not known until it is found, so the search has to reach as far as the
    // widest one.
    float widest = 0;
    for (const Pin& pin : pins) widest = std::max(widest, pin.radius);
    // An exponential share makes the easing independent of the frame rate: two steps of half the
    // time move as far as one whole step.
    const float share = 1 - std::exp(-10 * frame.seconds);
    for (Particle& p : particles_) {
        const bool soft =
            p.blend == EffectBlend::Alpha && (p.tex == Tex::Smoke || p.tex == Tex::Print ||
                                              p.tex == Tex::DenseSmoke || p.tex == Tex::Fireball);
        if (!soft || p.age < 0) continue;
        const float left = 1 - p.age / p.life, size = p.size[0] + (p.size[1] - p.size[0]) * (1 - left * left);
        const float own = 0.85f * size / 2, reach = own + widest, x = p.at.x, y = p.at.y - p.at.z;
        float target = 0;
        for (float row = std::floor((y - reach) / kRow); row <= std::floor((y + reach) / kRow); ++row) {
            // The sort used the same key, so a row's pins lie together by x and the walk can stop
            // at the first one beyond reach.
            for (auto pin = std::ranges::lower_bound(pins, std::pair(row, x - reach), {}, place);
                 pin != pins.end() && pin->row == row && pin->x <= x + reach; ++pin) {
                // Touching circles give 0 and the effect is full within 0.375 of far. With far 40,
                // distance 20 and keep 0.25, the target is 0.75 * 0.8 = 0.6.
                const float far = own + pin->radius, distance = std::hypot(pin->x - x, pin->y - y);
                if (distance < far)
                    target = std::max(target, (1 - pin->keep) * std::min(1.6f * (1 - distance / far), 1.0f));
            }
        }
        p.seeThrough += (target - p.seeThrough) * share;
        // Easing towards 0 only gets closer to it, so the small rest is cut off.
        if (p.seeThrough < 0.001f) p.seeThrough = 0;
    }
}

} // namespace vyr::render
