// A building that is put together: the site opens in a ring of dust and a glowing outline, sparks follow the
// moving parts, and each part that finds its seat gives sparks and a flash.
#include "render/effects/assembly.h"

#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

namespace {

constexpr float kWindX = 4.2f, kWindY = -1.2f;
constexpr float kOnGround = 2.5f; // parts that begin no higher stand on the ground

// True in the one frame in which progress passes the border, in either direction. From 0.48 to
// 0.52 passes 0.5; in the next frame before is already beyond it. A negative before never counts
// as rising past a border, so a site first met at 0.6 does not set off all its finished parts at
// once.
bool crossed(float before, float now, float border) {
    return (before >= 0 && before < border && border <= now) || (now <= border && border < before);
}

} // namespace

// Marks every site as unseen, marks those still under assembly and drops the rest at the end.
// buildingAssembly() gets assemblyParts_ to fill for one building at a time, so workAtSite() must
// use the list before the loop moves on.
void Effects::updateAssemblies(const Frame& frame) {
    for (AssemblySeen& site : assemblies_) site.seen = false;
    for (const game::Side& side : frame.world.sides) {
        if (!assemblySource) break;
        for (const game::Building& building : liveBuildings(side)) {
            const auto slot = static_cast<int>(building.slot), type = static_cast<int>(building.type);
            const float progress =
                assemblySource->buildingAssembly(frame.world, side.index, slot, &assemblyParts_);
            if (progress < 0) continue;
            // A slot alone is not enough: when another type or another place appears in it, that
            // counts as a new site with fresh progress.
            auto known = std::ranges::find_if(assemblies_, [&](const AssemblySeen& s) {
                return s.side == side.index && s.slot == slot && s.type == type &&
                       s.cellX == building.cellX && s.cellY == building.cellY;
            });
            if (known == assemblies_.end()) {
                const SDL_FRect area = siteOf(building);
                known = assemblies_.insert(
                    assemblies_.end(),
                    {.side = side.index,
                     .slot = slot,
                     .type = type,
                     .cellX = building.cellX,
                     .cellY = building.cellY,
                     .area = area,
                     .ground = terrainColour(frame, area.x + area.w / 2, area.y + area.h + 6)});
            }
            AssemblySeen& site = *known;
            // Stored for sites out of view as well. Otherwise a site that scrolls into view would
            // fire the effects of every part finished in the meantime.
            const float before = std::exchange(site.lastProgress, progress);
            const float x = site.area.x + site.area.w / 2, y = site.area.y + site.area.h / 2;
            site.seen = true;
            site.progress = progress;
            site.visible = frame.view(96, 160).has(x, y) && !frame.hidden(x, y);
            // Nothing is thrown up while time stands still, though progress and visibility are
            // still kept up to date.
            if (site.visible && frame.seconds > 0) workAtSite(frame, site, building, before);
        }
    }
    std::erase_if(assemblies_, [](const AssemblySeen& site) { return !site.seen; });
}

void Effects::workAtSite(const Frame& frame, AssemblySeen& site, const game::Building& building,
                         float before) {
    const float w = site.area.w, h = site.area.h, p = site.progress;
    // A site of 96 x 96 has size 1 and one of 64 x 64 has 0.67. way is the length of the outline,
    // along which rimSpot() is given its positions.
    const float size = std::clamp((w + h) / 192, 0.5f, 1.4f), way = 2 * (w + h);
    const Colour dust = fx::towards(site.ground, rgba(246, 222, 184, 255), 0.35f);
    const bool rises = building.flags & game::building::BuildingUp;
    // Also switches off the flash when a part finds its seat; dust is not affected.
    const bool sparks = !templates_.buildingName(site.type).contains("BARRACKS");
    const auto puff = [&](float x, float y, float z, float vx, float vy, float life, float reach,
                          float alpha) {
        add({.at = {x, y, z},
             .speed = {vx + kWindX, vy + kWindY, rnd(4, 14)},
             .drag = 1.6f,
             .life = life,
             .size = {0.35f * reach * size, reach * size},
             .colour = {fx::faded(fx::times(dust, rnd(0.93f, 1.05f)), alpha), fx::faded(dust)},
             .tex = Tex::Smoke,
             .angle = rnd(0, fx::kTurn),
             .spin = rnd(-0.6f, 0.6f)});
    };

    // Only the first sight of a rising site opens the ring, and only early on. A site that begins
    // out of view gets none later, because before is no longer negative by then. At density 1 a
    // site of 64 x 64 throws 32 puffs.
    if (p < 0.08f && rises && before < 0) {
        const int count = static_cast<int>(std::max(0.5f, density) * std::clamp((w + h) / 4, 24.0f, 70.0f));
        for (int j = 0; j < count; ++j) {
            // Each puff has its own equal slice of the outline and is shifted at random within it,
            // so the ring stays closed without looking regular.
            const RimSpot at =
                rimSpot(site.area, (static_cast<float>(j) + 0.8f * rnd()) / static_cast<float>(count) * way);
            const float speed = rnd(18, 46) * size;
            puff(at.x, at.y, rnd(0.5f, 3), speed * at.outX, speed * at.outY, rnd(2, 3.2f), rnd(36, 58),
                 rnd(150, 200));
        }
    }
    if (p > 0.03f && p < 0.92f) {
        // Collects fractions of a puff across frames, which makes the amount independent of the
        // frame rate. With all factors at 1, 60 frames a second add 0.2 each, so every fifth frame
        // gives a puff; the loop leaves the remainder for later.
        site.dust += std::max(0.5f, density) * load() * 12 * frame.seconds * size;
        for (; site.dust >= 1; --site.dust) {
            const RimSpot at = rimSpot(site.area, rnd() * way);
            const float speed = rnd(8, 22);
            puff(at.x, at.y, rnd(0.5f, 4), speed * at.outX, speed * at.outY, rnd(1.8f, 2.8f), rnd(30, 48),
                 rnd(90, 130));
        }
    }
    for (const AssemblyPartWorld& part : assemblyParts_) {
        // At least 2 in each direction, so that a flat or tiny part still has an outline to pick
        // spots from.
        const float sx = std::max(2.0f, part.sizeX), sy = std::max(2.0f, part.sizeY);
        const SDL_FRect box{part.x - sx / 2, part.y - sy / 2, sx, sy};
        const auto spot = [&] { return rimSpot(box, rnd() * 2 * (sx + sy)); };
        const auto spark = [&](float z, float speed, float rise) {
            const RimSpot at = spot();
            const float turn = fx::kTurn * rnd(), fast = rnd(0.4f, 1) * speed;
            add({.at = {at.x, at.y, z},
                 .speed = {fast * std::cos(turn), 0.7f * fast * std::sin(turn), rnd(0.3f, 1) * rise},
                 .gravity = -280,
                 .drag = 1.4f,
                 .life = rnd(0.25f, 0.55f),
                 .size = {rnd(1.8f, 2.8f), 0.8f},
                 .colour = {rgba(255, 244, 215), rgba(255, 150, 50, 0)},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive,
                 .streak = true});
        };
        const bool grows = part.kind == 0, onGround = part.z < kOnGround;
        if (grows && onGround && rises && crossed(before, p, part.start)) {
            for (int i = static_cast<int>(std::clamp((sx + sy) / 6, 4.0f, 14.0f)); i > 0; --i) {
                const RimSpot at = spot();
                // The small addend keeps the division below defined for a spot in the very middle
                // of the part. dx / far and dy / far point outwards.
                const float dx = at.x - part.x, dy = at.y - part.y, far = std::hypot(dx, dy) + 0.001f;
                puff(at.x, at.y, 1, rnd(18, 40) * dx / far, rnd(18, 40) * dy / far, rnd(1.4f, 2.4f),
                     rnd(26, 42), rnd(130, 175));
            }
        }
        if (sparks && (grows || part.kind == 4) && part.start < p && p < part.end) {
            // The cut climbs the part.
            const float k = (p - part.start) / std::max(part.end - part.start, 0.001f);
            // Rises quickly and then slows: halfway through the part's time the sparks are at 0.75
            // of its height. Parts of kind 4 spark at their base height instead.
            const float z = part.z + (grows ? (1 - (1 - k) * (1 - k)) * part.height : 0);
            const float count = std::clamp((sx + sy) / 2, 10.0f, 34.0f) * frame.seconds * load();
            const int whole = static_cast<int>(count);
            // The fraction becomes a chance: a count of 0.4 gives one spark in about 40% of
            // frames, so the average holds at any frame rate.
            for (int i = whole + (rnd() < count - static_cast<float>(whole)); i > 0; --i) spark(z, 38, 30);
        }
        // Everything below belongs to the single frame in which the part's end is passed, also
        // when progress runs backwards.
        if (!crossed(before, p, part.end)) continue;
        // A part with height and both sides of 16 has weight 1 and gives 26 sparks; the limits
        // keep this between 16 and 34.
        const float heavy = std::clamp((part.height + sx + sy) / 48, 0.4f, 1.5f);
        if (sparks) {
            for (int i = static_cast<int>(std::lround(16 * heavy + 10)); i > 0; --i)
                spark(part.z + rnd(0, 1.5f), 60 * heavy + 20, 45);
            addFlash(part.x, part.y - part.z - 2, part.z + 2, 26 * heavy + 10, rgba(255, 214, 160), 0.22f);
        }
        // Parts that are set down whole on the ground push out a little dust; growing ones had
        // theirs when they started.
        if (onGround && !grows) {
            for (int i = 0; i < 3; ++i) {
                const RimSpot at = spot();
                puff(at.x, at.y, 1, rnd(-12, 12), rnd(-12, 12), rnd(0.9f, 1.5f), rnd(16, 26), rnd(80, 115));
            }
        }
    }
}

// Relies on visible and progress as updateAssemblies() last left them, so it has to run after
// that.
void Effects::assemblyMarks() {
    for (const AssemblySeen& site : assemblies_) {
        if (!site.visible) continue;
        const float hx = site.area.w / 2, hy = site.area.h / 2, x = site.area.x + hx, y = site.area.y + hy,
                    p = site.progress;
        // The dark stain is full from progress 0.06 to 0.85 and gone at 1, when the building is
        // complete.
        if (const float stain = smoothstep(p / 0.06f) * (1 - smoothstep((p - 0.85f) / 0.15f)); stain > 0)
            marks_.push_back({x, y + 2, 1.35f * hx, 1.3f * hy, 0, Tex::Dot, EffectBlend::Alpha,
                              fx::faded(fx::times(site.ground, 0.55f), 85 * stain)});
        // The outline lights up by 0.025, holds until 0.1 and is out at 0.24; at 0.17 it has half
        // its strength.
        const float glow = smoothstep(p / 0.025f) * (1 - smoothstep((p - 0.1f) / 0.14f));
        if (glow <= 0) continue;
        const Colour line = fx::colourOf(255, 196, 92, 210 * glow),
                     dot = fx::colourOf(255, 228, 170, 230 * glow);
        // Each pass draws one horizontal and one vertical edge on opposite sides, the vertical one
        // as a beam turned by a quarter, and the inner loop adds the two corner dots of that side.
        for (const float out : {-1.0f, 1.0f}) {
            marks_.push_back({x, y + out * (hy - 1), hx, 1.1f, 0, Tex::Beam, EffectBlend::Additive, line});
            marks_.push_back(
                {x + out * (hx - 1), y, hy, 1.1f, fx::kPi / 2, Tex::Beam, EffectBlend::Additive, line});
            for (const float down : {-1.0f, 1.0f})
                marks_.push_back(
                    {x + out * (hx - 1), y + down * (hy - 1), 5, 5, 0, Tex::Dot, EffectBlend::Additive, dot});
        }
    }
}

} // namespace vyr::render
