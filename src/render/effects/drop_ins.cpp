// What a building that drops in does to the ground: its shadow, the dust of its landing, and a stain.
#include "render/effects/drop_ins.h"

#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

// Works out how a building that drops in moves, and what its arrival does to the ground. The pose
// follows from the progress alone, without stored state. Once a frame, updateDropIns matches the
// buildings under way with the records in dropIns_, notes how strongly the engine burns and
// catches the moment of landing, which raises dust particles. From the same records dropInMarks
// adds the shadow, the stain and a spreading ring to marks_, so it needs the update to have run
// first to show the current state.
DropInPose dropInPose(float progress, bool popsUp, float extra) {
    const float t = fx::clamp01(progress), lands = dropInLands(popsUp);
    DropInPose pose;
    if (!popsUp && t < lands) {
        const float fallen = t / lands;
        // Falls ever faster: halfway through the fall's time it is still at 75% of its height,
        // 82.5 pixels without extra, and it reaches 0 just as t reaches lands.
        pose.height = (1 - fallen * fallen) * (std::max(extra, 0.0f) + 110);
        pose.burn = 0.25f + 0.75f * fallen;
    } else if (!popsUp) {
        // The engine dies down within 0.05 of progress after landing. Buildings that pop up never
        // burn.
        pose.burn = 1 - smoothstep((t - lands) / 0.05f);
    }
    float bulge = 1;
    // One bounce, over the 0.07 of progress after landing. In its middle a fallen building is 10%
    // lower and 4% wider. It ends at 0.31, where the unfolding starts.
    if (const float b = (t - lands) / 0.07f; b > 0 && b < 1) {
        const float bounce = (1 - 0.4f * b) * std::sin(fx::kPi * b);
        pose.squash = 1 - bounce * (popsUp ? 0.05f : 0.13f);
        bulge = 1 + bounce * (popsUp ? 0.02f : 0.05f);
    }
    pose.unfolded = fx::clamp01((t - 0.31f) / 0.61f);
    const float s = fx::clamp01((pose.unfolded - 0.35f) / 0.6f), u = s - 1;
    // At s = 0 the curve gives 1 - 2.1 + 1.1 = 0, so the scale leaves 0.9 without a jump. It
    // passes 1 slightly, by under half a percent near s = 0.65, and settles there.
    pose.scale = (0.9f + 0.1f * (s > 0 ? 1 + 2.1f * u * u * u + 1.1f * u * u : 0)) * bulge;
    pose.finish = smoothstep((t - 0.84f) / 0.16f);
    return pose;
}

void Effects::updateDropIns(const Frame& frame) {
    constexpr double kStays = 3.2; // seconds
    // Whatever is still unmarked after the loop is no longer dropping in, and the clean-up at the
    // end deals with it.
    for (DropIn& known : dropIns_) known.seen = false;
    for (const game::Side& side : frame.world.sides) {
        if (!dropInSource) break;
        for (const game::Building& building : liveBuildings(side)) {
            const auto slot = static_cast<int>(building.slot), type = static_cast<int>(building.type);
            const float progress = dropInSource->buildingDropIn(frame.world, side.index, slot);
            if (progress < 0) continue;
            // Type and cell are compared as well, so another building in the same slot gets a
            // record of its own instead of inheriting this progress.
            auto known = std::ranges::find_if(dropIns_, [&](const DropIn& d) {
                return d.side == side.index && d.slot == slot && d.type == type &&
                       d.cellX == building.cellX && d.cellY == building.cellY;
            });
            if (known == dropIns_.end()) {
                DropIn fresh{.side = side.index,
                             .slot = slot,
                             .type = type,
                             .cellX = building.cellX,
                             .cellY = building.cellY,
                             .progress =
                                 building.sellCountdown <= 3 ? 0 : progress, // just begun: not landed yet
                             .area = siteOf(building),
                             .popsUp = templates_.building(type).buildingClass ==
                                       game::buildingclass::ConstructionYard};
                // Sampled 6 pixels below the middle of the lower edge, beside the building and not
                // under it.
                fresh.ground =
                    terrainColour(frame, fresh.area.x + fresh.area.w / 2, fresh.area.y + fresh.area.h + 6);
                known = dropIns_.insert(dropIns_.end(), fresh);
            }
            // Taken only now, since inserting may have moved the records.
            DropIn& drop = *known;
            const float x = drop.area.x + drop.area.w / 2, y = drop.area.y + drop.area.h / 2,
                        lands = dropInLands(drop.popsUp);
            const bool visible = frame.view(96, 160).has(x, y) && !frame.hidden(x, y);
            drop.seen = true;
            // Just the burn is wanted here, and that doesn't depend on the extra height.
            drop.burn = visible ? dropInPose(progress, drop.popsUp, 0).burn : 0;
            // Landing is the step across `lands`: from 0.23 to 0.25 counts for a falling building.
            // A jump from 0.1 to 0.5 does not, as the moment is too long past.
            if (frame.seconds > 0 && (building.flags & game::building::BuildingUp) && drop.progress < lands &&
                progress >= lands && progress - lands < 0.2f) {
                // Noted even out of sight, because the stain and ring are timed from it.
                drop.landed = clock;
                if (visible) {
                    landings.push_back({drop.area, drop.ground, drop.popsUp});
                    if (!cinematicFeed) raiseLandingDust(drop);
                }
            }
            // Must come after the landing test, which needs the progress of the frame before.
            drop.progress = progress;
        }
    }
    std::erase_if(dropIns_, [&](DropIn& drop) {
        if (drop.seen) return false;
        drop.burn = 0;
        // Kept until the stain has faded, so this time has to match the 3.2 seconds in
        // dropInMarks.
        return clock - drop.landed > kStays;
    });
}

// The ground that a building covers.
SDL_FRect Effects::siteOf(const game::Building& building) const {
    // Cells are 32 pixels wide, so cell 10, 4 begins at 320, 128; the footprint's own offset comes
    // on top.
    const Box box = footprintBox(static_cast<int>(building.type));
    return {static_cast<float>(32 * building.cellX) + box.left,
            static_cast<float>(32 * building.cellY) + box.top, box.right - box.left, box.bottom - box.top};
}

// Walks the rim from the top left corner along the top, down the right, back along the bottom and
// up the left, and gives the outward direction too. On 64 by 32, d = 80 is halfway down the right
// side. d should stay between 0 and the full way round.
Effects::RimSpot Effects::rimSpot(const SDL_FRect& area, float d) {
    const auto [left, top, w, h] = area;
    if (d < w) return {left + d, top, 0, -1};
    if (d < w + h) return {left + w, top + d - w, 1, 0};
    if (d < 2 * w + h) return {left + w - (d - w - h), top + h, 0, 1};
    return {left, top + h - (d - 2 * w - h), -1, 0};
}

void Effects::raiseLandingDust(const DropIn& drop) {
    const auto [left, top, w, h] = drop.area;
    const float way = 2 * (w + h), strength = drop.popsUp ? 0.55f : 1,
                size = std::clamp((w + h) / 192, 0.5f, 1.4f);
    const Colour dust = fx::towards(drop.ground, rgba(246, 222, 184, 255), 0.35f);
    const auto around = [&](float d) { // outward from the edge and from the middle
        const RimSpot spot = rimSpot(drop.area, d);
        // The small addition avoids dividing by zero. Mixing both directions turns the dust
        // diagonally near the corners, so it spreads as a rounded cloud and not as four straight
        // fronts.
        const float dx = spot.x - left - w / 2, dy = spot.y - top - h / 2, far = std::hypot(dx, dy) + 0.001f;
        const float x = 0.55f * spot.outX + 0.45f * dx / far, y = 0.55f * spot.outY + 0.45f * dy / far,
                    length = std::hypot(x, y) + 0.001f;
        return RimSpot{spot.x, spot.y, x / length, y / length};
    };
    const auto tinted = [&](float factor, float alpha) { return fx::faded(fx::times(dust, factor), alpha); };

    // A 64 by 64 site at density 1 gives 25 puffs, or 14 when popping up. The lower limits leave
    // at least 6, so the division by ring is sound.
    const int ring =
        static_cast<int>(std::max(0.5f, density) * std::clamp((w + h) / 5, 22.0f, 60.0f) * strength);
    for (int i = 0; i < ring; ++i) {
        // Each puff has its own stretch of the rim and varies only within it, so chance leaves no
        // big gaps.
        const RimSpot at =
            around(std::min((static_cast<float>(i) + 0.8f * rnd()) / static_cast<float>(ring), 0.999f) * way);
        const float speed = rnd(70, 135) * (0.7f + 0.3f * strength) * size;
        add({.at = {at.x + rnd(0, 4) * at.outX, at.y + rnd(0, 4) * at.outY, rnd(0.5f, 3)},
             .speed = {speed * at.outX + 3.5f, speed * at.outY - 1, rnd(3, 12)},
             .drag = 2.6f,
             .life = rnd(1.5f, 2.5f),
             .size = {rnd(9, 14) * size, rnd(46, 66) * size * (0.7f + 0.3f * strength)},
             .colour = {tinted(rnd(0.93f, 1.05f), rnd(190, 235) * (0.6f + 0.4f * strength)), fx::faded(dust)},
             .tex = Tex::Smoke,
             .angle = rnd(0, fx::kTurn),
             .spin = rnd(-0.8f, 0.8f)});
    }
    // Slower puffs that start higher, rise faster and last longer, so some dust still hangs there
    // when the ring has gone. 12 of them, or 6 when popping up.
    for (int i = 0; i < static_cast<int>(12 * strength); ++i) {
        const RimSpot at = around(rnd() * way);
        const float speed = rnd(18, 40);
        add({.at = {at.x, at.y, rnd(2, 6)},
             .speed = {speed * at.outX + 7, speed * at.outY - 2, rnd(16, 32)},
             .drag = 1.4f,
             .life = rnd(2.2f, 3.2f),
             .size = {rnd(14, 20) * size, rnd(56, 78) * size},
             .colour = {tinted(1.04f, rnd(95, 135) * strength), fx::faded(dust)},
             .tex = Tex::Smoke,
             .angle = rnd(0, fx::kTurn),
             .spin = rnd(-0.5f, 0.5f)});
    }
    // Clods in the darkened colour of the ground. Thrown up at 105 at most against a gravity of
    // 320, they are down again in under 0.7 seconds, the shortest life.
    for (int i = 0; i < static_cast<int>(14 * strength * size); ++i) {
        const RimSpot at = around(rnd() * way);
        const float speed = rnd(35, 95), chunk = rnd(2, 3.6f);
        const Colour colour = fx::times(drop.ground, 0.55f * rnd(0.8f, 1));
        add({.at = {at.x, at.y, 2},
             .speed = {speed * at.outX + rnd(-12, 12), speed * at.outY + rnd(-12, 12), rnd(45, 105)},
             .gravity = -320,
             .drag = 0.4f,
             .life = rnd(0.7f, 1.2f),
             .size = {chunk, chunk},
             .colour = {fx::faded(colour, 245), fx::faded(colour, 180)},
             .tex = Tex::Chunk,
             .angle = rnd(0, fx::kTurn),
             .spin = rnd(-12, 12),
             .flags = Particle::kDebris | Particle::kHoldColour});
    }
}

void Effects::dropInMarks() {
    for (const DropIn& drop : dropIns_) {
        const float hw = drop.area.w / 2, hh = drop.area.h / 2, x = drop.area.x + hw, y = drop.area.y + hh;
        // The shadow widens and darkens as the engine burns harder: at 0.25 its opacity is 49 and
        // it spans 0.69 of the site's width, at 1 it is 190 and 1.15.
        if (const float b = drop.burn; b > 0)
            marks_.push_back({x + 2, y + 3, (0.55f + 0.6f * b) * hw, (0.5f + 0.6f * b) * hh, 0, Tex::Dot,
                              EffectBlend::Alpha, fx::colourOf(18, 12, 6, 150 * b * b + 40)});
        const auto age = static_cast<float>(clock - drop.landed);
        if (age < 0 || age >= 3.2f) continue;
        // Fades with the square of the time left: a fallen building's stain starts at 120 and has
        // 30 after 1.6 seconds.
        const float left = 1 - age / 3.2f, strength = drop.popsUp ? 0.5f : 1;
        marks_.push_back({x, y + 2, 1.45f * hw, 1.4f * hh, 0, Tex::Dot, EffectBlend::Alpha,
                          fx::faded(fx::times(drop.ground, 0.5f), 120 * left * left * strength)});
        if (age >= 0.6f) continue;
        // The ring spreads from 1.1 to 2.2 times the larger half of the site, fast at first:
        // halfway through its 0.6 seconds it is already at 1.9.
        const float u = 1 - age / 0.6f, reach = (1.1f + 1.1f * (1 - u * u)) * std::max(hw, hh);
        marks_.push_back({x, y, reach, 0.9f * reach, 0, Tex::ThinRing, EffectBlend::Alpha,
                          fx::faded(fx::times(drop.ground, 0.62f), 110 * u * strength)});
    }
}

} // namespace vyr::render
