// Buildings that are taken over, weld, launch, or burn off what their harvesters bring.
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/scene_lights.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace vyr::render {

// A flash in the new owner's colours.
void Effects::spawnCaptureFlash(const Frame& frame, const game::Building& taken) {
    const auto cornerX = static_cast<float>(taken.cellX * 32), cornerY = static_cast<float>(taken.cellY * 32);
    // Visibility is judged at one point a cell's width in from the corner on both axes: a building
    // at cell (10, 5) is tested at (352, 192), whatever its real size.
    if (!frame.view(160, 220).has(cornerX + 32, cornerY + 32) || frame.hidden(cornerX + 32, cornerY + 32))
        return;

    // footprintBox fills this mask besides returning the box. The number of set bits later decides
    // how many motes rise, so the call has to come before that loop.
    std::uint32_t mask = 0;
    const auto type = static_cast<int>(taken.type);
    const Box box = footprintBox(type, &mask);
    const int colour = colourSlotOf(frame.world, static_cast<int>(taken.side));
    const Colour glow = gasGlow(colour), body = gasBody(colour);
    const float left = cornerX + box.left, top = cornerY + box.top, right = cornerX + box.right,
                bottom = cornerY + box.bottom;
    // The glow, the scorch and the flash are sized by half the longer side, so a long narrow
    // building is still covered from end to end.
    const float x = (left + right) / 2, y = (top + bottom) / 2,
                half = std::max(right - left, bottom - top) / 2;
    const float height = 0.3f * templates_.building(type).pixelHeight;
    addGlow({x, y, height}, 0.55f, {1.8f * half, 2.7f * half}, {withAlpha(glow, 0x5f), withAlpha(body, 0)});
    addScorch(x, y, 40 + 4 * half, 0.75f, ScorchKind::DustRing, 0.9f, glow);
    // Ten motes and two more for each set bit of the mask: four bits give 18. The negative age
    // holds a mote back by up to a quarter of a second, so that they don't all rise at once.
    for (int i = 2 * std::popcount(mask) + 10; i > 0; --i)
        add({.at = {rnd(left + 4, right - 4), rnd(top + 4, bottom - 2), 2 + rnd() * (4 + height)},
             .speed = {rnd(-4, 4), rnd(-3, 3), rnd(18, 42)},
             .drag = 0.9f,
             .age = -rnd(0, 0.25f),
             .life = rnd(0.8f, 1.4f),
             .size = {rnd(2.4f, 3.4f), 1.1f},
             .colour = {withAlpha(glow, 0xeb), withAlpha(body, 0)},
             .tex = Tex::Glow,
             .blend = EffectBlend::Additive});
    // A light is placed where it appears on the picture, so the height is taken off y, and the
    // height is handed over as well. The refinery lights below follow the same rule.
    addFlash(x, y - height, height, 4 * half + 60, withAlpha(glow, 0x96), 0.6f, 0.08f);
}

// Sparks where a building welds, and exhaust under what it launches.
void Effects::updateWorkshops(const Frame& frame) {
    // Both effects hang on anchors, so without a source of them there is nothing to place. A frame
    // in which no time passes would yield a count of zero for each of them anyway.
    if (frame.seconds <= 0 || !anchors) return;
    const Area view = frame.view(96, 160);
    // Turns a fractional count into a whole one without losing the average: 2.3 gives 2, and in
    // three cases of ten 3. At a rate of 40 a second and 60 frames a second, 0.67 is wanted per
    // frame, so about two frames in three add one.
    const auto due = [&](float wanted) { // whole ones, and the rest by chance
        const int whole = static_cast<int>(wanted);
        return whole + (rnd() < wanted - static_cast<float>(whole));
    };
    for (const game::Side& side : frame.world.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            constexpr std::uint32_t kWorking = game::building::Producing | game::building::WorksOnce;
            // One of the two working flags is enough, but a building that is changing is passed
            // over even when it has them.
            if (!building.inUse || (building.flags & game::building::Changing) ||
                !(building.flags & kWorking))
                continue;
            const auto left = static_cast<float>(building.cellX * 32),
                       top = static_cast<float>(building.cellY * 32);
            // The corner may lie up to 128 pixels, four cells, left of or above the view, since
            // the building extends right and down from it. This cheap test comes before the anchor
            // lookups.
            if (left + 128 < view.left || top + 128 < view.top || left > view.right || top > view.bottom ||
                frame.hidden(left + 32, top + 32))
                continue;
            const int slot = static_cast<int>(building.slot);
            float strength = 0, size = 0;
            // Both lookups in this loop fill the same anchorScratch_, so the launch smoke must be
            // finished before the welding points are fetched. A building that launches still goes
            // on to the welding test.
            if (anchors->buildingAnchors(frame.world, side.index, slot, "fx_launch", anchorScratch_) &&
                launchFlame(frame.world, building, templates_, strength, size)) {
                for (const EffectAnchor& a : anchorScratch_) {
                    // The rate is scaled by the frame's length and by load(), so the density of
                    // the smoke doesn't hang on the frame rate.
                    for (int i = due(load() * strength * 40 * frame.seconds); i > 0; --i) {
                        const Way way = anyWay();
                        // Puffs start up to three anchor sizes from the anchor. The y part is
                        // multiplied by 0.7 so that the ring looks flattened, like a circle on the
                        // ground seen at a slant.
                        const float spread = rnd(0, 3);
                        // One random level c sets both colours, so a puff keeps its tone. With c =
                        // 170 it starts at red 230, green 170, blue 110 and ends at the nearly
                        // grey 150, 148, 146 with no alpha.
                        const int c = static_cast<int>(rnd(150, 190));
                        add({.at = {a.x + spread * a.size * way.x, a.y + 0.7f * spread * a.size * way.y,
                                    a.height + rnd(0, 4)},
                             .speed = {rnd(8, 22) * way.x + 7, rnd(6, 16) * way.y - 2, rnd(10, 40)},
                             .drag = 0.9f,
                             .life = rnd(1.4f, 2.4f),
                             .size = {rnd(7, 10) * a.size, rnd(30, 44) * a.size},
                             .colour = {fx::colourOf(static_cast<float>(std::min(c, 195) + 60),
                                                     static_cast<float>(c), static_cast<float>(c - 60),
                                                     rnd(150, 190)),
                                        rgba(c - 20, c - 22, c - 24, 0)},
                             .tex = Tex::Smoke,
                             .angle = fx::kTurn * rnd(),
                             .spin = rnd(-0.6f, 0.6f)});
                    }
                }
            }
            WeldFlash flash;
            // The order of these tests matters: weldFlash is given the number of anchors, which
            // must not be zero, and the index it leaves in flash.which is used on the same list
            // just below.
            if (!anchors->buildingAnchors(frame.world, side.index, slot, "fx_weld", anchorScratch_) ||
                anchorScratch_.empty() ||
                !weldFlash(frame.world, building, templates_, static_cast<int>(anchorScratch_.size()), flash))
                continue;
            const EffectAnchor& a = anchorScratch_[static_cast<std::size_t>(flash.which)];
            // The anchor's size drives the speed of the sparks and not their number. The bounds
            // keep a tiny or huge anchor between half and one and a half times the usual speed.
            const float force = std::clamp(a.size, 0.5f, 1.5f);
            for (int i = due(load() * flash.intensity * 30 * frame.seconds); i > 0; --i) {
                const Way way = anyWay();
                const float speed = rnd(18, 55) * force;
                // Colour literals run alpha, blue, green, red from the high byte down, so a spark
                // starts bluish white and ends orange with no alpha. Gravity bends the path
                // quickly: one that leaves upwards at 35 turns down after about 0.13 seconds, drag
                // aside, within a life of at most 0.3.
                add({.at = {a.x + rnd(-0.8f, 0.8f), a.y + rnd(-0.8f, 0.8f), a.height},
                     .speed = {speed * way.x, 0.7f * speed * way.y, rnd(5, 35)},
                     .gravity = -260,
                     .drag = 1.6f,
                     .life = rnd(0.12f, 0.3f),
                     .size = {rnd(1.2f, 1.8f), 0.6f},
                     .colour = {0xfffff0e1, 0x0046aaff},
                     .tex = Tex::Glow,
                     .blend = EffectBlend::Additive,
                     .streak = true});
            }
        }
    }
}

// --- Refineries --------------------------------------------------------------------------------------------

// The flues of the refinery: those of its picture, or two at their usual places.
int Effects::ventPoints(const game::World& world, const RefineryVent& vent,
                        std::array<EffectAnchor, 8>& out) {
    // A vent knows its place but not its building, so the refinery is looked up anew by asking
    // whose picture contains the point. The right and lower bounds are exclusive, so a point on
    // the seam between two pictures belongs to one of them.
    for (const game::Side& side : world.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            // The type is checked before it is used to look up the template. Without an anchor
            // source every building is skipped and the two usual places below are used.
            if (!anchors || building.type >= game::kBuildingTypes) continue;
            const formats::BuildingTemplate& traits = templates_.building(static_cast<int>(building.type));
            const auto left = static_cast<float>(building.cellX * 32),
                       top = static_cast<float>(building.cellY * 32);
            if (traits.buildingClass != game::buildingclass::Refinery || vent.x < left || vent.y < top ||
                vent.x >= left + traits.pixelWidth || vent.y >= top + traits.pixelHeight)
                continue;
            // This leaves the loop over the current side's buildings; the remaining sides are
            // still searched before the usual places are taken.
            if (!anchors->buildingAnchors(world, side.index, static_cast<int>(building.slot), "fx_flue",
                                          anchorScratch_))
                break;
            // Flues beyond the eighth are dropped. The order of the points matters to
            // updateRefineryVents, which keeps its unfinished smoke and flames under the same
            // index from frame to frame.
            const std::size_t count = std::min(anchorScratch_.size(), out.size());
            for (std::size_t i = 0; i < count; ++i) {
                out[i] = anchorScratch_[i];
                // The lower bound also keeps the jet in spawnRefineryVent from being empty: at 0.2
                // it still has 10 particles, at 1.5 it has 72.
                out[i].size = std::clamp(out[i].size, 0.2f, 1.5f);
            }
            if (count > 0) return static_cast<int>(count);
        }
    }
    // These offsets count from the vent's own point. With the height taken off y, the first flue
    // appears 9 pixels above that point and the second 37.
    out[0] = {.x = vent.x - 34.5f, .y = vent.y + 65, .height = 74, .size = 1};
    out[1] = {.x = vent.x + 8, .y = vent.y + 65, .height = 102, .size = 0.85f};
    if (viewTilt) // on the picture, as the tilted camera sees it stand
        for (const std::size_t i : {0, 1}) {
            // The length up the picture is split by the tilt, in radians, into a step back on the
            // ground and a height. At a third of pi the first flue moves to vent.y + 35 and gets a
            // height of about 76.
            const float above = i == 0 ? 88 : 116;
            out[i].y = vent.y + 79 - std::cos(*viewTilt) * above;
            out[i].height = std::sin(*viewTilt) * above;
        }
    return 2;
}

void Effects::spawnRefineryVent(const Frame& frame, float x, float y) {
    // Deliveries within 6 pixels of a known vent on both axes feed that vent instead of starting
    // another, so repeated loads build up its intensity and don't double the smoke.
    auto vent = std::ranges::find_if(
        vents_, [&](const RefineryVent& v) { return std::abs(v.x - x) < 6 && std::abs(v.y - y) < 6; });
    if (vent == vents_.end()) {
        // The detour over a signed integer keeps negative coordinates well defined, as a negative
        // float must not be converted straight to an unsigned type. The same whole pixel yields
        // the same seed.
        const auto place = [](float v) { return static_cast<std::uint32_t>(static_cast<std::int32_t>(v)); };
        vents_.push_back({.x = x, .y = y, .seed = lowbias32(place(x) * 73856093u ^ place(y) * 19349663u)});
        // Adding to the vector may move its contents, so the iterator has to be taken afresh.
        vent = vents_.end() - 1;
    }
    // A load adds 0.3 within fixed bounds: 0.1 is lifted to 0.55, and 1.2 stops at 1.3. Resetting
    // `since` brings back the slow decay and the flames in updateRefineryVents.
    vent->intensity = std::clamp(vent->intensity + 0.3f, 0.55f, 1.3f);
    vent->since = 0;

    std::array<EffectAnchor, 8> points;
    const int count = ventPoints(frame.world, *vent, points);
    for (const EffectAnchor& p : std::span(points).first(static_cast<std::size_t>(count))) {
        const int jet = static_cast<int>(48 * p.size + 0.5f);
        for (int j = 0; j < jet; ++j) {
            // l runs from 0 to just under 1 along the jet. Later particles start later, slower and
            // smaller, so the burst dies down instead of stopping short: at l = 0.25 the delay is
            // 0.1 seconds, near the end almost 0.8.
            const float l = static_cast<float>(j) / static_cast<float>(jet);
            add({.at = {p.x + rnd(-1.2f, 1.2f), p.y + rnd(-0.8f, 0.8f), p.height + rnd(0, 2)},
                 .speed = {rnd(-5, 5) + 4.2f, rnd(-2, 2), p.size * rnd(55, 85) * (1.15f - 0.5f * l)},
                 .drag = 1,
                 .age = -0.8f * l * std::sqrt(l),
                 .life = rnd(0.3f, 0.45f),
                 .size = {(1.1f - 0.35f * l) * rnd(7, 9) * p.size, rnd(5, 6.5f) * p.size},
                 .colour = {j % 2 ? 0xd23287ff : 0xe678cdff, j % 2 ? 0x000a2896u : 0x00145affu},
                 .tex = j % 2 ? Tex::Blob : Tex::Fireball,
                 .blend = EffectBlend::Additive,
                 .angle = fx::kTurn * rnd(),
                 .spin = rnd(-3, 3),
                 .flags = Particle::kEaseColour});
        }
        addGlow({p.x, p.y, p.height + 1}, 0.4f, {9 * p.size, 15 * p.size}, {0xbe78c8ff, 0x00286eff});
        // Two embers at least; a flue of size 1 throws two to four. The constant added to the
        // sideways speed here and in the smoke makes everything drift to the right, as in a wind.
        for (int i = static_cast<int>(2.5f * rnd() * p.size) + 2; i > 0; --i)
            add({.at = {p.x + rnd(-1.5f, 1.5f), p.y + rnd(-1, 1), p.height + 3},
                 .speed = {rnd(-14, 14) + 10.5f, rnd(-6, 6), rnd(40, 75)},
                 .gravity = -45,
                 .drag = 0.9f,
                 .life = rnd(0.8f, 1.5f),
                 .size = {rnd(1.6f, 2.4f), 0.8f},
                 .colour = {0xff78d2ff, 0x001450ff},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive});
        // Two smoke puffs follow the flame after 0.1 and 0.22 seconds, the wait being given as a
        // negative age.
        for (const float wait : {0.1f, 0.22f})
            add({.at = {p.x + rnd(-1.5f, 1.5f), p.y + rnd(-1, 1), p.height + rnd(5, 8)},
                 .speed = {rnd(-3, 3) + 9.1f, rnd(-4, 0), rnd(22, 32)},
                 .drag = 0.45f,
                 .age = -wait,
                 .life = rnd(2.2f, 3),
                 .size = {rnd(7, 9), rnd(28, 36)},
                 .colour = {0xf019345b, 0x006a8096},
                 .tex = Tex::Smoke,
                 .angle = fx::kTurn * rnd(),
                 .spin = rnd(-0.5f, 0.5f)});
        addFlash(p.x, p.y - p.height - 3, p.height + 3, 64 * p.size, 0xaf3c96ff, 0.55f, 0.04f);
    }
}

// The flues smoke on for a while, the more the more came in.
void Effects::updateRefineryVents(const Frame& frame) {
    const float dt = frame.seconds, t = static_cast<float>(clock);
    // Decay runs for vents out of sight too. It is slow for 3.6 seconds after a load and then over
    // six times as fast: a vent at 0.55 is down to 0.37 by then and gone after about 4.8 seconds,
    // one at 1.3 after about 7.1.
    std::erase_if(vents_, [&](RefineryVent& vent) {
        vent.since += dt;
        vent.intensity -= dt * (vent.since < 3.6f ? 0.05f : 0.32f);
        return vent.intensity <= 0;
    });
    if (dt <= 0) return;
    const Area view = frame.view(96, 160);
    for (RefineryVent& vent : vents_) {
        // A vent that can't be seen skips the counters below as well, so it doesn't save up smoke
        // and release it in one burst when it comes into view.
        if (!view.has(vent.x, vent.y) || frame.hidden(vent.x, vent.y + 40)) continue;
        // Intensity above 1 makes a vent last longer but not smoke harder, since f stops at 1. The
        // flame share `sparks` falls to zero 2.4 seconds after the last load, while the smoke goes
        // on.
        const float f = std::min(vent.intensity, 1.0f), g = 0.45f + 0.55f * f,
                    sparks = std::max(0.0f, 1 - vent.since / 2.4f) * f;
        // The stronger the vent, the darker and denser the smoke: at f = 1 it is 76, 44, 22 at
        // full alpha, and towards f = 0 it nears 117, 91, 69 at alpha 150.
        const Colour smoke =
            fx::colourOf(150 - 74 * g + 0.5f, 128 - 84 * g + 0.5f, 106 - 84 * g + 0.5f, 150 + 105 * f);
        const Colour dark = fx::faded(0x384e6a, 110 + 70 * f);
        std::array<EffectAnchor, 8> points;
        const auto count = static_cast<std::size_t>(ventPoints(frame.world, vent, points));
        for (std::size_t j = 0; j < count; ++j) {
            const EffectAnchor& p = points[j];
            // What is left of a puff is carried over to the next frame, which gives an even stream
            // where `due` would give a ragged one. At f = 1, size 1 and full load() of 1 that is
            // 14 a second, or one puff in a little over four frames at 60 a second.
            for (vent.smoke[j] += (5 + 9 * f) * dt * p.size * load(); vent.smoke[j] >= 1; --vent.smoke[j]) {
                const float life = rnd(2.4f, 3.4f) * (0.8f + 0.35f * f);
                // Two puffs in five take the darker tone and hold their colour, which breaks up
                // the column.
                const bool darker = rnd() < 0.4f;
                add({.at = {p.x + rnd(-1.5f, 1.5f), p.y + rnd(-1, 1), p.height + rnd(1, 3)},
                     .speed = {rnd(-2.5f, 2.5f) + 13.3f, rnd(-3.5f, -0.5f), rnd(22, 32) * (0.85f + 0.3f * f)},
                     .drag = 0.4f,
                     .age = 0.1f * life,
                     .life = life,
                     .size = {rnd(5, 7), rnd(18, 26) * (0.8f + 0.4f * f)},
                     .colour = {darker ? dark : smoke, 0x006a8096},
                     .tex = Tex::Smoke,
                     .angle = fx::kTurn * rnd(),
                     .spin = rnd(-0.45f, 0.45f),
                     .flags = darker ? Particle::kHoldColour : static_cast<std::uint8_t>(0)});
            }
            // Small flames use the same carry, but their rate follows `sparks`, so no more are
            // added to it once that has reached zero. About one in three also throws an ember.
            for (vent.licks[j] += 3.5f * dt * sparks * p.size; vent.licks[j] >= 1; --vent.licks[j]) {
                add({.at = {p.x + rnd(-1, 1), p.y, p.height + 1},
                     .speed = {rnd(-3, 3) + 5.6f, 0, rnd(22, 38)},
                     .drag = 1.2f,
                     .life = rnd(0.22f, 0.38f),
                     .size = {rnd(3.5f, 5), rnd(6, 8)},
                     .colour = {0xbe50aaff, 0x000a32a0},
                     .tex = Tex::Blob,
                     .blend = EffectBlend::Additive,
                     .angle = fx::kTurn * rnd(),
                     .flags = Particle::kEaseColour});
                if (rnd() < 0.35f)
                    add({.at = {p.x, p.y, p.height + 3},
                         .speed = {rnd(-10, 10) + 10.5f, rnd(-4, 4), rnd(30, 55)},
                         .gravity = -40,
                         .drag = 0.9f,
                         .life = rnd(0.7f, 1.2f),
                         .size = {1.8f, 0.8f},
                         .colour = {0xf06ec8ff, 0x001446ff},
                         .tex = Tex::Glow,
                         .blend = EffectBlend::Additive});
            }
            // Swings between 0.6 and 1, a little under three times a second. The index keeps the
            // flues of one refinery out of step, and the seed does so for different refineries.
            const float flicker = 0.8f + 0.2f * std::sin(2.1f * static_cast<float>(j) + 17 * t +
                                                         static_cast<float>(vent.seed & 63));
            // The flames give up to 55 and the smoke's glow up to 18. Once the flames are out the
            // light is dropped when f falls below a sixth, as 18 * f is then less than 3.
            const float strength = sparks * 55 * flicker + 18 * f;
            if (strength >= 3)
                addLight(p.x, p.y - p.height - 2, 46 * p.size, fx::colourOf(255, 130, 50, strength), true,
                         p.height + 2);
        }
    }
}

} // namespace vyr::render
