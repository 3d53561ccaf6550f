// What burns: spots on the ground, and buildings. A burning building keeps the places where the game showed
// flames; each gets tongues, sparks and smoke for as long as it is fed, by how badly the building is hurt.
#include "game/world/world.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>

namespace vyr::render {

using fx::hash01;

namespace {

// Turns two kinds of fire into particles, light and soot. Ground fires live in fires_ with a fixed
// life: updateFires ages them and sends out their flames, and capColumns shortens some of them
// when many are in view. Building fires live in burnSites_: feedBurn finds the building under a
// flame and heats a point there, then updateBurns cools each site and lets burn draw the ones in
// view. burn also writes down where each point was shown, which smokeSources reads later, so
// feeding comes first, then updateBurns, then smokeSources. burnMarks draws soot from the slower
// intensity, which outlasts the flames.
constexpr float kColumn = 0.3f; // fires with more smoke than this send up a column
constexpr std::size_t kMostPoints = 8;

} // namespace

// --- Spots on the ground -----------------------------------------------------------------------------------

void Effects::updateFires(const Frame& frame) {
    // The predicate also moves the age on, so it must run once for each fire per frame. Fires at
    // the end of their life go before the loop below, which keeps t under 1 there.
    std::erase_if(fires_, [&](Fire& fire) { return (fire.age += frame.seconds) >= fire.life; });
    const Area view = frame.view(160, 220);
    for (Fire& fire : fires_) {
        // A fire out of view still ages but gathers no licks, so it does not burst out with
        // saved-up flames when it comes back into view.
        if (!view.has(fire.x, fire.y) || frame.hidden(fire.x, fire.y)) continue;
        // The fire holds its size for long and sinks late. At half its life k is 0.75 and size is
        // 0.86 of strength; at the end size is still 0.45 of it.
        const float t = fire.age / fire.life, k = 1 - t * t, size = (0.55f * k + 0.45f) * fire.strength;
        const bool column = fire.smoke > kColumn;
        const float shorter = level == Clean ? 0.45f : 1 - 0.35f * busy_;
        // licks carries the fraction over between frames, so the rate does not depend on the frame
        // rate. At 60 frames a second and k of 1 each frame adds 0.23, which gives a tongue about
        // every fourth frame.
        for (fire.licks += 14 * frame.seconds * k; fire.licks >= 1; --fire.licks) {
            const float x = fire.x + rnd(-5, 5) * size, y = fire.y + rnd(-3, 3) * size;
            flameLick(x, y, 1, std::max(0.75f * size, 0.3f), 0.3f);
            // The smoke value is the chance that a tongue also gives a puff. For columns, shorter
            // lowers both this chance and the life of the puff, so a busy scene saves twice.
            if (rnd() >= (column ? shorter : 1) * fire.smoke) continue;
            const FedScope fed(*this);
            if (!column)
                note({.kind = FxEvent::Kind::Smoke, .x = x, .y = y, .height = 6 * size, .size = 0.6f});
            add({.at = {x, y, 6 * size},
                 .speed = {rnd(-2, 2) + 7, -2, rnd(12, 22) * (column ? 1.2f : 1)},
                 .drag = 0.4f,
                 .life = rnd(1.4f, 2.4f) * (column ? 1.5f * shorter : 1),
                 .size = {6 * size, rnd(22, 32) * size * (column ? 1.3f : 1)},
                 .colour = {column ? 0xa51a1c1e : 0x8c24282c, 0x005f6469},
                 .tex = Tex::Smoke,
                 .angle = fx::kTurn * rnd(),
                 .spin = rnd(-0.5f, 0.5f)});
        }
        // The flicker runs from 0.6 to 1. The fire's x shifts the wave, so neighbouring fires do
        // not pulse together.
        const float flicker = 0.2f * std::sin(19 * static_cast<float>(clock) + fire.x) + 0.8f;
        addLight(fire.x, fire.y - 4, 50 * size + 14, fx::colourOf(255, 120, 40, flicker * 66 * k), true, 4);
    }
}

// Of many columns of smoke in view only the youngest stay as they are.
void Effects::capColumns(const Frame& frame) {
    // The changes below are made by elapsed time, so a paused frame must leave the fires alone.
    // The Cinematic level keeps every column.
    if (frame.seconds <= 0 || level == Cinematic) return;
    const Area view = frame.view(64, 96);
    std::vector<Fire*> columns;
    for (Fire& fire : fires_)
        if (fire.strength > kColumn && view.has(fire.x, fire.y)) columns.push_back(&fire);
    // The larger areaScale_ is, the fewer columns may stay: at the higher levels 7 at a scale of
    // 1, but 20 at 0.35. On Clean a scale of 3 gives 1, which the next line raises to 2.
    const float wanted = (level == Clean ? 3.0f : 7.0f) / std::clamp(areaScale_, 0.35f, 3.0f);
    const std::size_t allowed = std::max<std::size_t>(2, static_cast<std::size_t>(std::lround(wanted)));
    if (columns.size() <= allowed) return;
    // Youngest first, so all entries from index allowed onwards are the oldest ones. The pointers
    // hold because fires_ is not changed in this method.
    std::ranges::sort(columns, {}, &Fire::age);
    for (std::size_t i = allowed; i < columns.size(); ++i) {
        Fire& fire = *columns[i];
        fire.strength = std::max(fire.strength * std::exp(-0.8f * frame.seconds), 0.31f);
        // Only the first cut counts. A fire cut at age 10 gets a life of 16, and a frame later age
        // + 6 is already larger, so the minimum keeps 16. It stays cut even if it later falls
        // among the allowed ones.
        fire.life = std::min(fire.life, fire.age + 6);
    }
}

// Adds one tongue of flame, and in just over half the cases a rounder ball of fire at its root.
// Size scales with s but the speed of rising only with its square root, so large flames do not
// shoot up out of proportion. The angle starts a quarter turn back from zero and lean tilts it
// from there; a lean of 0.3 adds 0.18 to 0.33 before the jitter.
void Effects::flameLick(float x, float y, float z, float s, float lean) {
    const float length = s * rnd(17, 26), root = std::sqrt(s);
    add({.at = {x + rnd(-2, 2) * s, y + rnd(-1, 1), z + rnd(-1, 1) * s + 0.36f * length},
         .speed = {4.9f + rnd(-3, 3) * s, rnd(-2.1f, 0.9f), root * rnd(10, 18)},
         .drag = 0.8f,
         .life = (0.85f + 0.2f * s) * rnd(0.42f, 0.7f),
         .size = {s * rnd(12, 16), s * rnd(5, 7)},
         .colour = {fx::colourOf(255, 255, 255, rnd(200, 235)), rgba(255, 110, 60, 0)},
         .tex = rnd() < 0.5f ? Tex::FlameTongue : Tex::FlameTongue2,
         .blend = EffectBlend::SelfLit,
         .length = length,
         .angle = rnd(0.6f, 1.1f) * lean - fx::kPi / 2 + rnd(-0.12f, 0.12f),
         .spin = rnd(-0.35f, 0.35f),
         .flags = Particle::kEaseColour});
    // This returns before the second particle, so the code below runs for about 55 of 100 tongues.
    if (rnd() >= 0.55f) return;
    add({.at = {x + rnd(-3, 3) * s, y + rnd(-1, 1), z + rnd(1, 4) * s},
         .speed = {rnd(-3, 3) + 4.2f, rnd(-1, 1), root * rnd(12, 20)},
         .drag = 0.9f,
         .life = rnd(0.35f, 0.55f),
         .size = {s * rnd(9, 12), s * rnd(5, 8)},
         .colour = {fx::colourOf(255, 168, 60, rnd(170, 210)), rgba(150, 34, 8, 0)},
         .tex = Tex::Fireball,
         .blend = EffectBlend::SelfLit,
         .angle = fx::kTurn * rnd(),
         .spin = rnd(-2, 2),
         .flags = Particle::kEaseColour});
}

// --- Buildings ---------------------------------------------------------------------------------------------

// True when a burning building takes the flame or smoke that the game shows there.
bool Effects::feedBurn(const Frame& frame, float x, float y, bool flames) {
    // The first building that fits takes the flame. The test of burning in the loop skips all
    // later ones, since there is no break out of both loops.
    const game::Building* burning = nullptr;
    for (const game::Side& side : frame.world.sides) {
        for (const game::Building& building : liveBuildings(side)) {
            // The type is checked before it is used to look up the template, so this order must
            // stay.
            if (burning || !building.inUse || building.smokeTimer == 0 ||
                building.type >= game::kBuildingTypes)
                continue;
            const formats::BuildingTemplate& traits = templates_.building(static_cast<int>(building.type));
            const auto left = static_cast<float>(building.cellX * 32),
                       top = static_cast<float>(building.cellY * 32);
            // The picture's box is widened by 8 pixels at the sides and below, and by 48 above for
            // flames that show over the roof. A building in column 10 that is 64 wide takes x from
            // 312 to 392.
            if (x >= left - 8 && x <= left + traits.pixelWidth + 8 && y >= top - 48 &&
                y <= top + traits.pixelHeight + 8)
                burning = &building;
        }
    }
    if (!burning) return false;

    const auto side = static_cast<std::int32_t>(burning->side),
               slot = static_cast<std::int32_t>(burning->slot),
               type = static_cast<std::int32_t>(burning->type);
    // A site belongs to one building at one place. If the slot is used again for another type or
    // cell, a new site begins and the old one cools down by itself in coolDown.
    auto site = std::ranges::find_if(burnSites_, [&](const BurnSite& s) {
        return s.side == side && s.slot == slot && s.type == type && s.cellX == burning->cellX &&
               s.cellY == burning->cellY;
    });
    if (site == burnSites_.end()) {
        // The seed comes only from the owner and the place, so the same building gets the same
        // pattern of flames each time. Unsigned arithmetic lets the products wrap.
        const auto owner = static_cast<std::uint32_t>(side * 1000 + slot),
                   place = static_cast<std::uint32_t>(burning->cellX * 131 + burning->cellY);
        burnSites_.push_back({.side = side,
                              .slot = slot,
                              .type = type,
                              .cellX = burning->cellX,
                              .cellY = burning->cellY,
                              .points = {},
                              .seed = lowbias32(owner * 0x9e3779b1u ^ place)});
        // push_back may move the vector's storage, so the iterator is taken anew.
        site = burnSites_.end() - 1;
    }
    // Points are kept relative to the corner of the building's cell. burnPlace and burnMarks add
    // the corner again.
    x -= static_cast<float>(burning->cellX * 32);
    y -= static_cast<float>(burning->cellY * 32);
    // A flame less than 4 pixels away on both axes feeds the point that is already there, which
    // keeps its first position. Otherwise small shifts would use up the points.
    auto point = std::ranges::find_if(
        site->points, [&](const BurnPoint& p) { return std::abs(p.x - x) < 4 && std::abs(p.y - y) < 4; });
    if (point == site->points.end()) {
        // A ninth place is dropped, but the answer is still true because the building has taken
        // the flame. No point is fed in that case.
        if (site->points.size() == kMostPoints) return true;
        const auto number = static_cast<std::uint32_t>(site->points.size() + 1);
        site->points.push_back({.x = x, .y = y, .seed = lowbias32(number * 0x9e3779b1u ^ site->seed)});
        point = site->points.end() - 1;
    }
    // Once a point has shown flames it stays a flame point, even if only smoke feeds it
    // afterwards.
    point->flames |= flames;
    point->heat = 1;
    point->sinceFed = 0;
    return true;
}

// coolDown must run before burn, since it sets the heat that decides whether to draw and the
// health that decides how strongly. burn must not change burnSites_, because this runs inside its
// erase_if.
void Effects::updateBurns(const Frame& frame) {
    const Area view = frame.view(128, 196);
    std::erase_if(burnSites_, [&](BurnSite& site) {
        float heat = 0;
        if (!coolDown(frame, site, heat)) return true;
        // A cold site stays in the list for its fading soot, but sends out nothing. The same holds
        // while time stands still.
        if (heat <= 0 || frame.seconds <= 0) return false;
        const formats::BuildingTemplate& traits = templates_.building(site.type);
        const float x = static_cast<float>(site.cellX * 32 + traits.pixelWidth / 2),
                    y = static_cast<float>(site.cellY * 32 + traits.pixelHeight / 2);
        // The building's centre decides for all its points, so a building at the edge burns as a
        // whole or not at all.
        if (view.has(x, y) && !frame.hidden(x, y)) burn(frame, site);
        return false;
    });
}

// Answers whether the site is still needed, and gives back its hottest point through heat, which
// the caller must set to 0. The building must still be the same one: same slot, type and cell, and
// not dead. Once it is gone, health keeps its last value. A template without a maximum health
// counts as 0.3, which avoids a division by zero.
bool Effects::coolDown(const Frame& frame, BurnSite& site, float& heat) {
    const game::Side& owner = frame.world.sides[static_cast<std::size_t>(site.side)];
    bool stands = owner.holds(site.slot, game::SlotKind::Building);
    if (stands) {
        const game::Building& building = owner.buildings[static_cast<std::size_t>(site.slot)];
        stands = building.inUse && static_cast<std::int32_t>(building.type) == site.type &&
                 building.cellX == site.cellX && building.cellY == site.cellY &&
                 building.state != game::UnitState::Dead;
        const std::uint32_t whole = templates_.building(site.type).maxHealth;
        if (stands)
            site.health =
                whole ? fx::clamp01(static_cast<float>(building.health) / static_cast<float>(whole)) : 0.3f;
    }
    for (BurnPoint& point : site.points) {
        // When the building is gone its points go cold at once instead of cooling down, even in a
        // paused frame.
        if (!stands) {
            point.heat = 0;
        } else if (frame.seconds > 0) {
            point.sinceFed += frame.seconds;
            // Full heat lasts 1.3 seconds after the last feeding, which bridges the gaps between
            // the game's flames. Then it falls for 2.6 seconds: at 2.6 seconds it is 0.5, at 3.9
            // it is 0.
            if (point.sinceFed > 1.3f) point.heat = std::max(1 - (point.sinceFed - 1.3f) / 2.6f, 0.0f);
        }
        heat = std::max(heat, point.heat);
    }
    if (frame.seconds > 0) {
        // Damage is 0 down to half health and 1 from a tenth of it; at 0.3 it is 0.5. burn and
        // burnPoint use the same formula, so change all three together.
        const float damage = fx::clamp01((0.5f - site.health) / 0.4f);
        // Soot at full heat needs 20 seconds to build up at a damage of 0 and about 6 at a damage
        // of 1. It fades over 100 seconds on a standing building and over 25 once that is gone.
        site.intensity =
            heat > 0 ? std::min(site.intensity + (0.05f + 0.12f * damage) * frame.seconds * heat, 1.0f)
                     : std::max(site.intensity - frame.seconds * (stands ? 0.01f : 0.04f), 0.0f);
    }
    return heat > 0 || site.intensity > 0;
}

// Places and draws each warm point, then adds a single light for the whole building at the mean of
// its points, weighted by strength and heat.
void Effects::burn(const Frame& frame, BurnSite& site) {
    const float damage = fx::clamp01((0.5f - site.health) / 0.4f), t = static_cast<float>(clock);
    float weight = 0, sumX = 0, sumY = 0, sumZ = 0;
    for (std::size_t i = 0; i < site.points.size(); ++i) {
        BurnPoint& point = site.points[i];
        if (point.heat <= 0) continue;
        float x = 0, y = 0, z = 0;
        burnPlace(frame.world, site, i, x, y, z);
        // Kept for smokeSources, so smoke taken from there starts where the flame was drawn.
        point.shownX = x;
        point.shownY = y;
        point.shownZ = z;
        // Where there was only smoke it begins to burn when little is left.
        const float strength = point.flames    ? 0.55f + 0.85f * damage
                               : damage > 0.5f ? 0.35f + 0.7f * (damage - 0.5f)
                                               : 0;
        // A strength of 0 is passed on as well, because such a point still smokes. Flame points
        // run from 0.55 to 1.4; smoke points start at 0.35 once health is below 0.3.
        burnPoint(frame, site, point, strength, x, y, z);
        const float share = strength * point.heat;
        weight += share;
        sumX += share * x;
        sumY += share * (y - z);
        sumZ += share * z;
    }
    // With smoke points alone the weight is 0: there is no light, and the divisions below would
    // fail.
    if (weight <= 0) return;
    // Two waves of different speed keep the flicker between 0.56 and 1 without a clear beat.
    // Different bits of the seed shift them, so buildings do not pulse together.
    const float flicker = 0.78f + 0.12f * std::sin(9.7f * t + static_cast<float>(site.seed & 63)) +
                          0.1f * std::sin(21.3f * t + static_cast<float>(site.seed >> 8 & 63));
    const float size = std::min(weight, 2.4f);
    const float day = tintOn ? 0.3f * tint[0] + 0.5f * tint[1] + 0.2f * tint[2] : 1;
    // Light grows as the tint darkens. From a day value of 0.85 up the factor is 1, at 0.5 it is
    // 1.84, and from about 0.27 down it stays at 2.4.
    const float night = std::clamp(1 + 2.4f * (0.85f - day), 1.0f, 2.4f);
    addLight(sumX / weight, sumY / weight - 6,
             (0.8f + 0.2f * night) * (0.94f + 0.06f * flicker) * (56 + 40 * size),
             fx::colourOf(255, 140, 50, (36 + 32 * size) * flicker * night), true, sumZ / weight + 6);
}

// Sends out what one point owes for this frame. Tongues, sparks, puffs and smoke each keep their
// own remainder in the point, so slow rates work at any frame rate. All of them scale with heat,
// so a point that is no longer fed thins out before it stops.
void Effects::burnPoint(const Frame& frame, const BurnSite& site, BurnPoint& point, float f, float x, float y,
                        float z) {
    const float dt = frame.seconds, h = point.heat, t = static_cast<float>(clock), rate = load() * density;
    const float damage = fx::clamp01((0.5f - site.health) / 0.4f);
    const float size = (0.6f + 0.4f * h) * f;
    if (f > 0) {
        const float flicker = 0.82f + 0.1f * std::sin(11.3f * t + static_cast<float>(point.seed & 63)) +
                              0.08f * std::sin(23.7f * t + static_cast<float>(point.seed >> 6 & 63));
        const float lean = 0.2f + 0.08f * std::sin(0.9f * t + static_cast<float>(point.seed & 15));
        // The limit of 4 keeps j inside the arrays below, and there is at least one tongue at any
        // load. At a rate of 1, a strength of 0.55 gives 3 and one of 1.4 gives 4.
        const int tongues = std::clamp(static_cast<int>((1.6f * f + 1.2f) * rate + 1), 1, 4);
        // The offsets come from the seed and not from rnd, so the tongues stay in their places
        // from frame to frame. The first stands in the middle, one to its left, and the last two
        // on either side.
        const float aside = 3 + 6 * hash01(point.seed ^ 0xdaa66d13u);
        const std::array<float, 4> offsets{0, -aside, 1.3f * (3 + 6 * hash01(point.seed ^ 0x17156075u)),
                                           -1.3f * (3 + 6 * hash01(point.seed ^ 0x538453d7u))};
        const std::array<float, 4> depths{0, 3 * (hash01(point.seed ^ 0x78dde6c4u) - 0.5f),
                                          3 * (hash01(point.seed ^ 0xb54cda26u) - 0.5f),
                                          3 * (hash01(point.seed ^ 0xf1bbcd88u) - 0.5f)};
        for (std::size_t j = 0; j < static_cast<std::size_t>(tongues); ++j) {
            // The side tongues are smaller: 0.64, 0.56 and 0.48 of the first.
            const float smaller = j == 0 ? 1 : 0.72f - 0.08f * static_cast<float>(j);
            float& owed = point.tongues[j];
            for (owed += (8 * f + 16) * dt * rate * h * flicker; owed >= 1; --owed)
                flameLick(x + offsets[j] * size, y + depths[j], z, smaller * size, lean);
        }
        // The glows are put out once per call and not by a rate, so they follow the flicker
        // directly.
        const auto glow = [&](float lift, float wide, Colour colour, EffectBlend blend) {
            looks_.push_back({.at = {x, y, z + lift * size},
                              .size = {wide, wide},
                              .colour = {colour, colour},
                              .blend = blend});
        };
        glow(3, 11 * size * flicker, fx::colourOf(255, 214, 120, 150 * h * flicker), EffectBlend::Additive);
        glow(5, 26 * size * (0.9f + 0.1f * flicker), fx::colourOf(255, 128, 36, 60 * h * flicker),
             EffectBlend::SelfLit);
        for (point.sparks += (4 * f + 1.5f) * dt * rate * h; point.sparks >= 1; --point.sparks)
            add({.at = {x + rnd(-5, 5) * size, y + rnd(-2, 2), z + rnd(4, 12) * size},
                 .speed = {rnd(-8, 8) + 11.2f, rnd(-6, 2), rnd(28, 56) * std::sqrt(size)},
                 .gravity = -14,
                 .drag = 0.7f,
                 .life = rnd(0.9f, 1.8f),
                 .size = {rnd(1.6f, 2.4f), 0.8f},
                 .colour = {rgba(255, 214, 130), rgba(255, 70, 15, 0)},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive,
                 .spin = rnd(-6, 6)});
        // Brown, self-lit smoke just above the tongues, which joins the flames to the dark smoke
        // added further down.
        for (point.puffs += 3 * dt * rate * h; point.puffs >= 1; --point.puffs)
            add({.at = {x + rnd(-3, 3) * size, y + rnd(-1.5f, 1.5f), z + 14 * size},
                 .speed = {rnd(-3, 3) + 8.4f, -2, rnd(16, 24)},
                 .drag = 0.3f,
                 .life = rnd(0.8f, 1.1f),
                 .size = {9 * size, 22 * size},
                 .colour = {fx::colourOf(122, 58, 22, 150 * h), rgba(52, 40, 34, 0)},
                 .tex = Tex::Smoke,
                 .blend = EffectBlend::SelfLit,
                 .angle = fx::kTurn * rnd(),
                 .spin = rnd(-0.6f, 0.6f)});
    }
    const float less = level == Clean ? 0.45f : 1 - 0.35f * busy_;
    const FedScope fed(*this);
    // This runs for points without flames too. At full heat, before load and level, a flame point
    // gives 4.6 puffs a second at a damage of 0 and about 7.5 at a damage of 1.
    point.smoke += h * (3.2f * (0.9f * damage + (point.flames ? 0.75f : 0.5f)) + 2.2f) * dt * rate * less;
    for (; point.smoke >= 1; --point.smoke) {
        // The worse the damage, the darker the smoke: g is 26 to 40 at a damage of 1 and 88 to 102
        // at 0. The smoke starts above the flames, or just over the point if there are none.
        const int g = static_cast<int>(rnd(26, 40) + 62 * (1 - damage));
        add({.at = {x + rnd(-3, 3), y + rnd(-1.5f, 1.5f), z + (f > 0 ? 16 * f : 2) + rnd(0, 3)},
             .speed = {rnd(-3, 3) + 11.9f, rnd(-4, 0), rnd(18, 28) * (0.8f + 0.35f * damage)},
             .drag = 0.25f,
             .life = rnd(2.4f, 3.4f) * (0.75f + 0.45f * damage),
             .size = {rnd(9, 12) * (0.8f + 0.3f * f), rnd(36, 50) * (0.7f + 0.5f * damage)},
             .colour = {fx::faded(rgba(g + 4, g + 1, g - 2), rnd(150, 185) + 50 * damage),
                        rgba(g + 66, g + 63, g + 60, 0)},
             .tex = Tex::Smoke,
             .angle = fx::kTurn * rnd(),
             .spin = rnd(-0.5f, 0.5f)});
    }
}

// The ground place of a flame that shows at a place of the building's picture.
void Effects::burnPlace(const game::World& world, const BurnSite& site, std::size_t index, float& x, float& y,
                        float& z) const {
    // Places named by the building's model come first. With fewer places than points they are
    // shared in turn: with 3, points 0 and 3 get the same one.
    std::vector<EffectAnchor> places;
    if (anchors && anchors->buildingAnchors(world, site.side, site.slot, "fx_fire", places) &&
        !places.empty()) {
        const EffectAnchor& place = places[index % places.size()];
        x = place.x;
        y = place.y;
        z = place.height;
        return;
    }
    const BurnPoint& point = site.points[index];
    const Box box = footprintBox(site.type);
    const auto left = static_cast<float>(site.cellX * 32), top = static_cast<float>(site.cellY * 32);
    const float shown = top + point.y, bottom = top + templates_.building(site.type).pixelHeight;
    // The place stays 5 pixels inside the footprint. min and max are used because std::clamp needs
    // ordered limits; in a box narrower than 10 the left one wins.
    x = std::max(std::min(left + point.x, left + box.right - 5), left + box.left + 5);
    // A height in the picture is split into ground depth and height. With the picture's bottom at
    // 96 and a flame shown at 36, y becomes 96 - 0.55 * 60 = 63 and z 27, so y - z is 36 again
    // unless a limit cuts in.
    y = std::max(std::min(bottom - 0.55f * std::max(bottom - shown, 0.0f), top + box.bottom - 4),
                 top + box.top + 5);
    z = y < shown ? 0 : std::min(std::max(y - (top + box.top + 2), 0.0f), y - shown);
    if (!viewTilt || (anchors && anchors->buildingSurface(world, site.side, site.slot, x, y, z))) return;
    // On the picture, as the tilted camera sees it stand.
    const float above = std::max(bottom - shown, 0.0f);
    // The distance above the picture's bottom is split by the tilt. Since the squares of cosine
    // and sine add up to 1, a camera with this tilt sees the point at the same distance again,
    // unless the footprint's top edge limits y.
    y = std::max(bottom - std::cos(*viewTilt) * above, top + box.top);
    z = std::sin(*viewTilt) * above;
}

// Replaces what is in out with the warm points, at the places that burn wrote last, so it belongs
// after updateBurns. A smoke point counts 0.7 of a flame point. The last value comes from index
// and seed and stays the same from frame to frame.
void Effects::smokeSources(std::vector<SmokeSource>& out) const {
    out.clear();
    for (const BurnSite& site : burnSites_)
        for (std::size_t i = 0; i < site.points.size(); ++i) {
            const BurnPoint& point = site.points[i];
            if (point.heat <= 0.02f) continue;
            out.push_back({point.shownX, point.shownY, point.shownZ, point.heat * (point.flames ? 1 : 0.7f),
                           static_cast<std::uint32_t>(i) * 7919 ^ point.seed});
        }
}

// Soot at the foot of a building that burns.
void Effects::burnMarks() {
    for (const BurnSite& site : burnSites_) {
        if (site.intensity <= 0.01f) continue;
        const Box box = footprintBox(site.type);
        const auto cornerX = static_cast<float>(site.cellX * 32),
                   cornerY = static_cast<float>(site.cellY * 32);
        const float left = cornerX + box.left, right = cornerX + box.right, top = cornerY + box.top,
                    bottom = cornerY + box.bottom;
        for (const BurnPoint& point : site.points) {
            // Size and angle come from the seed, so the soot does not jump between frames. It
            // grows from 0.6 to its full size with the intensity.
            const float size = (14 + 10 * hash01(point.seed ^ 0x538453d7u)) * (0.6f + 0.4f * site.intensity);
            const float weight = (point.flames ? 1 : 0.6f) * site.intensity;
            const float angle = fx::kTurn * hash01(point.seed ^ 0x8ff34739u), x = cornerX + point.x;
            // One mark lies at the front foot, the other at the nearer side wall: with sides at 0
            // and 96, an x of 30 goes to the left. std::clamp needs ordered limits, so the
            // footprint must be at least 12 wide and 16 high.
            marks_.push_back({std::clamp(x, left + 6, right - 6), bottom - 2, 1.3f * size, 0.8f * size, angle,
                              Tex::Splash, EffectBlend::Alpha, fx::colourOf(24, 18, 14, 150 * weight)});
            marks_.push_back({x - left < right - x ? left + 2 : right - 2,
                              std::clamp(cornerY + point.y + 16, top + 8, bottom - 8), 0.7f * size, size,
                              angle + 1.3f, Tex::Splash, EffectBlend::Alpha,
                              fx::colourOf(28, 22, 16, 110 * weight)});
        }
    }
}

} // namespace vyr::render
