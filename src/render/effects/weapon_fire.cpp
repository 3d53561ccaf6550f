// The flash at the muzzle, and the tracers of machine guns.
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/motion.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace vyr::render {

namespace {

// The world keeps positions in 16.16 fixed point, so 0x18000 becomes 1.5 pixels. The fraction is
// kept, and effects don't snap to whole pixels.
float pixels(std::int32_t fixed) {
    return static_cast<float>(fixed) / 65536;
}

// The look of one weapon class at the muzzle. Distances are in pixels and lives in seconds;
// spawnMuzzle scales the flash and smoke at random but takes the glow and light as they stand.
struct MuzzleLook {
    Colour colour = 0;
    float length = 0, size = 0; // of the flash; 0: none
    float glow = 0;
    float light = 0;
    std::uint8_t lightAlpha = 0;
    float lightLife = 0.08f;
    int smoke = 0;
};
// Rows go by the numeric value of WeaponClass, because spawnMuzzle uses it as the index. A class
// added or moved in the enum needs its row at the same place here.
constexpr MuzzleLook kMuzzles[] = {{0xff96e2ff, 13, 8, 15, 58, 0xaa, 0.08f, 0},
                                   {0xff96e2ff, 24, 14, 26, 92, 0xcd, 0.12f, 3},
                                   {0xff78c4ff, 13, 10, 20, 64, 0xa5, 0.1f, 3},
                                   {0xff96e2ff, 30, 18, 32, 112, 0xdc, 0.14f, 4},
                                   {0xc8ffd796, 0, 0, 30, 70, 0x96, 0.08f, 0},
                                   {0xffff82ec, 18, 15, 30, 90, 0xd2, 0.08f, 0},
                                   {0, 0, 0, 26, 60, 0x6e, 0.08f, 0}}; // the last takes the gas's colour

} // namespace

// Fits the side's list to its number of units before it hands out a pointer, so that pointer holds
// only until a later call resizes the list. The side must be a valid index; a slot without a unit
// gives null.
Effects::LastShot* Effects::lastShot(const game::World& world, int side, int slot) {
    const auto s = static_cast<std::size_t>(side);
    const game::Side& owner = world.sides[s];
    auto& all = lastShots_[s];
    all.resize(owner.units.size());
    return owner.holds(slot, game::SlotKind::Unit) ? &all[static_cast<std::size_t>(slot)] : nullptr;
}

// Tries three sources in turn: the anchors of the model, a fixed offset for infantry, and the
// muzzle tip for the rest. On false the list is empty; the two fallbacks give exactly one point.
bool Effects::muzzlePoints(const game::World& world, int side, int slot,
                           std::vector<EffectAnchor>& out) const {
    out.clear();
    if (side < 0 || side >= game::kSides) return false;
    const game::Side& owner = world.sides[static_cast<std::size_t>(side)];
    if (!owner.holds(slot, game::SlotKind::Unit)) return false;
    const game::Unit& unit = owner.units[static_cast<std::size_t>(slot)];
    if (!unit.inUse || unit.type >= game::kUnitTypes) return false;
    if (anchors && anchors->unitAnchors(world, side, slot, "fx_muzzle", out) && !out.empty()) return true;
    // Drops whatever a failed anchor lookup left behind, so that a fallback point stands alone.
    out.clear();

    const float x = pixels(unit.x), y = pixels(unit.y), z = pixels(unit.z);
    const auto type = static_cast<int>(unit.type);
    if (templates_.unit(type).isInfantry) {
        // Facing has 32 steps, and step 0 looks towards smaller y. The muzzle lies 7 pixels ahead
        // and 1.5 to the right: step 0 gives (+1.5, -7), step 8 gives (+7, +1.5).
        const float angle = static_cast<float>(unit.facing & 31) * fx::kPi / 16;
        const float s = std::sin(angle), c = std::cos(angle);
        out.push_back({.x = x + 7 * s + 1.5f * c, .y = y - 7 * c + 1.5f * s, .height = z + 6});
        return true;
    }
    if (!muzzleTips) return false;
    const bool turret = muzzleTips->turreted(type);
    const UnitVisual* visual = unitVisual(side, slot);
    // The facing of the visual comes first, so that the flash sits on the barrel as it is drawn.
    // Without a visual the unit's own step of 0 to 31 serves. A turreted type uses the turret in
    // both cases.
    const float facing = visual ? (turret ? visual->turretFacing : visual->facing)
                                : static_cast<float>((turret ? unit.turretFacing : unit.facing) & 31);
    float dx = 0, dy = 0, dz = 0;
    if (!muzzleTips->tip(unit, facing, dx, dy, dz)) return false;
    out.push_back({.x = x + dx, .y = y + dy, .height = z + dz});
    return true;
}

// Starts from real muzzle points where muzzlePoints finds them, and otherwise estimates one from
// the origin of the shot. The check on the kind also keeps the index into kMuzzles within the
// table.
void Effects::spawnShot(const Frame& frame, const game::ShotEvent& shot, WeaponClass kind) {
    if (kind > WeaponClass::Deviator) return;
    const BudgetScope budget(*this);
    const int house = colourSlotOf(frame.world, shot.side);
    const auto toX = static_cast<float>(shot.toX), toY = static_cast<float>(shot.toY);
    const bool twin = kind == WeaponClass::Devastator;
    // The length is at least 1, so a target right at the muzzle doesn't divide by zero. The twin
    // flashes lie 4 pixels to either side of the line of fire: a shot along x puts them at y - 4
    // and y + 4.
    const auto fire = [&](float x, float y, float z) {
        const float dx = toX - x, dy = toY - y, length = std::max(std::hypot(dx, dy), 1.0f);
        if (twin) { // two barrels side by side
            spawnMuzzle(kind, x + 4 * dy / length, y - 4 * dx / length, z, dx, dy, house);
            spawnMuzzle(kind, x - 4 * dy / length, y + 4 * dx / length, z, dx, dy, house);
            return;
        }
        spawnMuzzle(kind, x, y, z, dx, dy, house);
        // The tracer ends at height 0, on the ground, whatever the height of its muzzle.
        if (kind == WeaponClass::SmallArms) spawnTracer(x, y, z, toX, toY, 0);
    };

    const game::Side& owner = frame.world.sides[static_cast<std::size_t>(shot.side)];
    if (muzzlePoints(frame.world, shot.side, shot.sourceSlot, anchorScratch_)) {
        const std::vector<EffectAnchor>& all = anchorScratch_;
        // This can't be null: muzzlePoints has just returned true, which needs the same unit in
        // the slot that lastShot asks for.
        LastShot& last = *lastShot(frame.world, shot.side, shot.sourceSlot);
        // With a single anchor a Devastator goes through the lambda above, which spreads two
        // flashes around that point. With two or more it flashes at the first two anchors
        // themselves.
        const bool both = twin && all.size() >= 2;
        last.muzzle = all[both ? 0 : last.barrel % all.size()]; // the barrels take turns
        // A delayed shot is recorded at the tick when it goes off; a negative delay counts as
        // none.
        last.tick = static_cast<std::int32_t>(shot.tick) + std::max(shot.delay, 0);
        ++last.barrel;
        last.valid = true;
        if (!both) return fire(last.muzzle.x, last.muzzle.y, last.muzzle.height);
        // Each barrel aims from its own place, so the two flashes turn slightly towards the
        // target.
        for (const EffectAnchor& muzzle : {all[0], all[1]})
            spawnMuzzle(kind, muzzle.x, muzzle.y, muzzle.height, toX - muzzle.x, toY - muzzle.y, house);
        // After a double shot the remembered muzzle is the middle of the two: anchors at x 10 and
        // 18 leave 14.
        last.muzzle.x = (all[0].x + all[1].x) / 2;
        last.muzzle.y = (all[0].y + all[1].y) / 2;
        last.muzzle.height = (all[0].height + all[1].height) / 2;
        return;
    }

    // These values stay when the slot holds neither a building nor a unit, for example when the
    // shooter is gone by now.
    float height = 6, forward = 0;
    if (owner.holds(shot.sourceSlot, game::SlotKind::Building)) {
        height = 10;
        forward = 12;
    } else if (owner.holds(shot.sourceSlot, game::SlotKind::Unit)) {
        const game::Unit& unit = owner.units[static_cast<std::size_t>(shot.sourceSlot)];
        height = pixels(unit.z) + 6;
        if (unit.type < game::kUnitTypes) {
            const formats::UnitTemplate& traits = templates_.unit(static_cast<int>(unit.type));
            // The offset is read as a signed byte, and a negative one counts as 0. An offset of 4
            // puts the flash 2 pixels ahead for infantry and 8 for other units.
            const auto offset =
                static_cast<float>(std::max<int>(static_cast<std::int8_t>(traits.muzzleOffset), 0));
            forward = traits.isInfantry ? std::max(6 - offset, 0.0f) : offset + 4;
            if (traits.isInfantry) height -= 1;
        }
    }
    const auto fromX = static_cast<float>(shot.fromX), fromY = static_cast<float>(shot.fromY);
    const float dx = toX - fromX, dy = toY - fromY, distance = std::hypot(dx, dy);
    // A share of the way to the target, at most half of it, so that the flash never passes a near
    // target. With forward 12, a distance of 100 gives 0.12 and 12 pixels; a distance of 10 gives
    // 0.5 and 5 pixels.
    const float ahead = std::min(distance / 2, forward) / std::max(distance, 1.0f);
    fire(fromX + dx * ahead, fromY + dy * ahead, height);
}

// Takes dx and dy as a direction of any length. The kind isn't checked here, so a caller must keep
// it at Deviator or below.
void Effects::spawnMuzzle(WeaponClass kind, float x, float y, float z, float dx, float dy, int house) {
    const MuzzleLook& look = kMuzzles[static_cast<std::size_t>(kind)];
    const float distance = std::hypot(dx, dy);
    // A shot without a direction points towards larger y instead of dividing by zero.
    const Way way = distance > 0 ? Way{dx / distance, dy / distance} : Way{0, 1};
    const float angle = std::atan2(way.y, way.x), scale = rnd(0.8f, 1.2f);
    const bool small = kind == WeaponClass::SmallArms, gas = kind == WeaponClass::Deviator;
    // Optional, so that the scope can start on a condition and still last to the end of the
    // function. The flash, glow, light and smoke below fall within it.
    std::optional<FedScope> fed; // other weapons keep what they have
    if (kind <= WeaponClass::Artillery) fed.emplace(*this);
    note({.kind = FxEvent::Kind::Muzzle,
          .x = x,
          .y = y,
          .height = z,
          .weaponClass = kind,
          .extra = {way.x, way.y, 0}});
    const Colour colour = gas ? withAlpha(gasGlow(house), 0x78) : look.colour;

    // The middle of the flash lies 0.42 of its length ahead: 10.08 pixels for length 24 at scale
    // 1. One random scale serves for place, length and width, so the shape keeps its proportions.
    if (look.length > 0)
        add({.at = {x + 0.42f * look.length * scale * way.x, y + 0.42f * look.length * scale * way.y, z},
             .life = small ? 0.07f : 0.075f,
             .size = {look.size * scale, look.size * scale},
             .colour = {colour, withAlpha(colour, 60)},
             .tex = Tex::MuzzleFlash,
             .blend = EffectBlend::Additive,
             .length = look.length * scale,
             .groundAngle = true,
             .angle = angle});
    const Particle glow{.at = {x + 3 * way.x, y + 3 * way.y, z},
                        .life = small ? 0.08f : 0.1f,
                        .size = {look.glow, 1.3f * look.glow},
                        .colour = {withAlpha(colour, gas ? 0x5a : 0xd2), withAlpha(colour, 0)},
                        .blend = EffectBlend::Additive};
    add(glow);
    // The light gets its lifted place, y less the height, and the height once more by itself. The
    // most common flash colour lights its surroundings in a tint of its own.
    addFlash(x + 6 * way.x, y + 6 * way.y - z, z, look.light,
             withAlpha(colour == 0xff96e2ff ? 0x78c8ff : colour, look.lightAlpha), look.lightLife);
    // Works on the entry that addFlash has just appended, so no other flash may be added between
    // the two.
    flashes_.back().fed3d = false; // the 3D look has no other light for it

    // Two rings of the same size and life, one additive and one blended. The second starts at a
    // negative age and so follows 0.05 seconds behind.
    if (kind == WeaponClass::Sonic) {
        Particle ring = glow;
        ring.tex = Tex::ShockRing;
        ring.life = 0.4f;
        ring.size = {8, 40};
        ring.colour = {0xaaffebbe, 0x00ffebbe};
        add(ring);
        ring.age = -0.05f;
        ring.blend = EffectBlend::Alpha;
        ring.colour = {0x6effa55a, 0x00ffa55a};
        add(ring);
    }
    for (int i = 0; gas && i < 4; ++i)
        add({.at = glow.at,
             .speed = {way.x * rnd(15, 40) + rnd(-8, 8), way.y * rnd(15, 40) + rnd(-8, 8), rnd(2, 8)},
             .drag = 2,
             .life = rnd(0.8f, 1.4f),
             .size = {5, rnd(18, 26)},
             .colour = {withAlpha(gasBody(house), 150), withAlpha(gasBody(house), 0)},
             .tex = Tex::DenseSmoke,
             .angle = 6.28f * rnd(),
             .spin = rnd(-1.5f, 1.5f)});
    const bool back = kind == WeaponClass::Rocket, heavy = kind == WeaponClass::Artillery;
    // The first puff keeps close to the line of fire, within 0.21 radians, and the others spread
    // up to 0.7. Rocket smoke leaves at the back: both its start and its speed are turned round.
    for (int i = 0; i < look.smoke; ++i) {
        const float spread = rnd(-0.7f, 0.7f) * (i == 0 ? 0.3f : 1), away = back ? -4.0f : 6.0f;
        const float speed = rnd(18, 42) * (heavy ? 1.3f : 1) * (back ? -1 : 1);
        const float c = std::cos(spread), s = std::sin(spread);
        add({.at = {x + away * way.x, y + away * way.y, z},
             .speed = {(way.x * c - way.y * s) * speed + 2.8f, (way.x * s + way.y * c) * speed, rnd(4, 10)},
             .drag = 2.2f,
             .life = rnd(0.6f, 1.1f) * (heavy ? 1.3f : 1),
             .size = {5, rnd(16, 24) * (heavy ? 1.25f : 1)},
             .colour = {0x78bcc6cc, 0x00a0a6aa},
             .tex = Tex::Smoke,
             .angle = 6.28f * rnd(),
             .spin = rnd(-1, 1)});
    }
}

void Effects::spawnTracer(float x0, float y0, float z0, float x1, float y1, float z1) {
    const float dx = x1 - x0, dy = y1 - y0, distance = std::hypot(dx, dy);
    // Too short a way to show a streak. The check also keeps the divisions by the distance below
    // from meeting zero.
    if (distance < 6) return;
    // The streak flies at 1100 pixels a second, so 110 pixels take 0.1 seconds. The limits hold
    // the life between 0.05 and 0.16 seconds, which makes very short shots slower and long ones
    // faster.
    const float length = std::min(0.6f * distance, 24.0f), life = std::clamp(distance / 1100, 0.05f, 0.16f);
    const float ahead = length / 2 / distance, angle = std::atan2(dy, dx);
    const FedScope fed(*this);
    note({.kind = FxEvent::Kind::Tracer, .x = x0, .y = y0, .height = z0, .extra = {x1, y1, z1}});
    // The middle starts half a length out, so the tail begins at the muzzle, and it covers the
    // rest of the way in exactly its life. For distance 120 and length 24 it starts at 0.1 of the
    // way.
    add({.at = {x0 + ahead * dx, y0 + ahead * dy, z0},
         .speed = {dx * (1 - ahead) / life, dy * (1 - ahead) / life, (z1 - z0) / life},
         .life = life,
         .size = {3, 3},
         .colour = {0xffcdf4ff, 0xd296d6ff},
         .tex = Tex::Tracer,
         .blend = EffectBlend::Additive,
         .length = length,
         .groundAngle = true,
         .angle = angle});
    // A faint line over the whole path, centred halfway. It doesn't move, and it is gone after
    // 0.06 seconds.
    add({.at = {x0 + dx / 2, y0 + dy / 2, (z0 + z1) / 2},
         .life = 0.06f,
         .size = {2.2f, 1.2f},
         .colour = {0x5aa0dcff, 0x008cc8ff},
         .tex = Tex::Beam,
         .blend = EffectBlend::Additive,
         .length = distance,
         .groundAngle = true,
         .angle = angle});
}

} // namespace vyr::render
