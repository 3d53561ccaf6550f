// Projectiles in the air: their bodies, trails and lights. Young ones are drawn from the muzzle they left.
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/effects/effect_maths.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace vyr::render {

namespace {

// Follows the bullets of a side from frame to frame and turns their movement into sprites, trail
// particles, lights and sonic beams. watchProjectiles() first ends the slots whose bullet has
// gone, then passes each live bullet to watchProjectile(), which compares it with the SlotSeen of
// its slot. That memory holds the last place, the distance flown but not yet given puffs, the
// offset to the muzzle and the serial of a beam. layTrail() and trailPuff() spend that distance on
// particles that live on, while projectileBody() adds sprites for the current frame. The old place
// has to be used before remember() overwrites it.
struct FlightLook {
    float light = 0;
    Colour colour = 0;
    float spacing = 0; // of the trail; 0: none
};
// Indexed by the value of WeaponClass, so the rows must keep the order of that enum. An empty row
// gives neither light nor trail; a row may also have a trail and no light.
constexpr std::array<FlightLook, 11> kFlights{{{},
                                               {22, rgba(255, 210, 140, 110), 8},
                                               {34, rgba(255, 150, 60, 120), 3},
                                               {20, rgba(255, 190, 110, 90), 6},
                                               {46, rgba(120, 200, 255, 130), 11},
                                               {66, rgba(215, 100, 255, 210), 4},
                                               {44, 0, 3.5f}, // in the gas's colour
                                               {},
                                               {20, rgba(255, 140, 50, 140), 6},
                                               {0, 0, 4},
                                               {}}};

} // namespace

// What it remembers of a slot ends with the projectile that was in it.
void Effects::endProjectile(SlotSeen& seen) {
    // The key is the weapon's index plus 1, as watchProjectile() stores it. For a key below 1 this
    // cast gives a useless index, which is why the key is tested first in the condition.
    const auto weapon = static_cast<std::size_t>(seen.key - 1);
    if (seen.key > 0 && weapon < weaponClasses.size() && weaponClasses[weapon] == WeaponClass::Sonic) {
        // The ripple appears only where the shot was last in sight.
        if (seen.visible) spawnSonicRipple(seen.x, seen.y);
        // A negative age marks a beam whose shot still flies; 0 starts its end. An age that
        // already runs is left alone.
        for (SonicBeam& beam : beams_)
            if (beam.serial == seen.beam && beam.age < 0) beam.age = 0;
    }
    // Clearing everything matters for the next shot in this slot, which would otherwise take over
    // the old muzzle offset and trail distance.
    seen = {};
}

void Effects::watchProjectiles(const Frame& frame, int sideIndex) {
    const game::Side& side = frame.world.sides[static_cast<std::size_t>(sideIndex)];
    auto& all = projectilesSeen_[static_cast<std::size_t>(sideIndex)];
    // One memory for each bullet slot, at the same index, so the slot number of a bullet finds it
    // directly.
    all.resize(side.bullets.size());
    // Catches slots that are now empty. A slot that was emptied and filled again between two
    // frames is recognised in watchProjectile() instead.
    for (std::size_t slot = 0; slot < all.size(); ++slot)
        if (!side.bullets[slot].inUse && all[slot].key >= 0) endProjectile(all[slot]);
    for (const game::Bullet& bullet : liveBullets(side))
        if (bullet.inUse && bullet.weapon < weaponClasses.size())
            watchProjectile(frame, bullet, sideIndex, all[bullet.slot]);
}

// Where the shot left its gun, if that is known.
void Effects::findMuzzle(const Frame& frame, const game::Bullet& bullet, int side, SlotSeen& seen) {
    // In the first frame a shot may be well on its way, so its present place says nothing about
    // the gun. With reach left unset it is drawn where it is.
    if (frame.first) return;
    // Bullet places are fixed point with 16 fraction bits, while the targets are whole pixels and
    // need no division.
    const float x = static_cast<float>(bullet.x) / 65536, y = static_cast<float>(bullet.y) / 65536,
                z = static_cast<float>(bullet.z) / 65536;
    const int slot = static_cast<int>(bullet.sourceSlot);
    const LastShot* last = lastShot(frame.world, side, slot);
    if (!last) return;
    EffectAnchor muzzle = last->muzzle;
    // A noted shot is trusted for two ticks. After that the muzzle is worked out anew from the
    // shooter as it stands now, and the first of its points is taken.
    if (!last->valid || last->tick + 2 < static_cast<std::int32_t>(frame.world.ticks)) {
        if (!muzzlePoints(frame.world, side, slot, anchorScratch_)) return;
        muzzle = anchorScratch_.front();
    }
    const float reach =
        std::hypot(static_cast<float>(bullet.targetX) - x, static_cast<float>(bullet.targetY) - y);
    // Very short shots get no correction, nor do muzzles 48 pixels or more away, which hardly
    // belong to this bullet and would pull its path visibly aside.
    if (reach <= 4 || std::hypot(muzzle.x - x, muzzle.y - y) >= 48) return;
    seen.muzzleX = muzzle.x - x;
    seen.muzzleY = muzzle.y - y;
    seen.muzzleZ = muzzle.height - z;
    seen.reach = reach;
}

void Effects::watchProjectile(const Frame& frame, const game::Bullet& bullet, int side, SlotSeen& seen) {
    const auto key = static_cast<std::int32_t>(bullet.weapon) + 1;
    // The counter is expected to run down during a flight, so a higher value means another shot in
    // the same slot even if the weapon is the same: 3 in the last frame and 40 now is a new one.
    const bool fresh = seen.key != key || bullet.ticksLeft > seen.counter;
    if (fresh) {
        if (seen.key >= 0) endProjectile(seen);
        findMuzzle(frame, bullet, side, seen);
    }
    float x = static_cast<float>(bullet.x) / 65536, y = static_cast<float>(bullet.y) / 65536,
          z = static_cast<float>(bullet.z) / 65536;
    const auto targetX = static_cast<float>(bullet.targetX), targetY = static_cast<float>(bullet.targetY);
    if (seen.reach > 0) {
        // The share of the way still to go, from 1 at the gun to 0 at the target. The offset
        // shrinks with it: a muzzle 6 pixels aside moves the shot by 6 at first, by 3 halfway and
        // not at all on arrival.
        const float left = fx::clamp01(std::hypot(targetX - x, targetY - y) / seen.reach);
        x += left * seen.muzzleX;
        y += left * seen.muzzleY;
        z = std::max(z + left * seen.muzzleZ, 0.0f);
    }
    // seen.y is the place on the screen, with the height taken off; seen.z is kept beside it so
    // that the ground place can be had back as their sum.
    const auto remember = [&] {
        seen.x = x;
        seen.y = y - z;
        seen.z = z;
    };
    // Makes the first step 0 long. Otherwise the trail would begin at the place of whatever was in
    // the slot before.
    if (fresh) remember();
    seen.key = key;
    seen.counter = bullet.ticksLeft;
    // A shot still waiting is not shown, but its key and counter are already stored, so it does
    // not count as fresh again when it sets off.
    if (bullet.delay != 0) return;

    const WeaponClass kind = weaponClasses[bullet.weapon];
    if (kind == WeaponClass::Sonic) {
        // Looked up by serial each time, since a place in beams_ need not stay the same as beams
        // are added.
        auto beam = std::ranges::find(beams_, seen.beam, &SonicBeam::serial);
        if (beam == beams_.end()) {
            seen.beam = beamSerial_++;
            beams_.push_back({.serial = seen.beam,
                              .startX = x,
                              .startY = y - z,
                              .startZ = z,
                              .phase = 100 * rnd(),
                              .time = frame.first ? 0.2f : 0});
            beam = beams_.end() - 1;
            const game::Side& owner = frame.world.sides[static_cast<std::size_t>(side)];
            const int slot = static_cast<int>(bullet.sourceSlot);
            // Seen for the first time in mid-flight, the beam would start in the air; if the
            // shooter is a unit that still stands, its place is used instead.
            if (frame.first && owner.holds(slot, game::SlotKind::Unit)) {
                const game::Unit& unit = owner.units[static_cast<std::size_t>(slot)];
                beam->startX = static_cast<float>(unit.x) / 65536;
                beam->startY = static_cast<float>(unit.y) / 65536;
                beam->startZ = 0;
            }
        }
        // The far end follows the shot even out of view, as this comes before the test for
        // visibility.
        beam->endX = x;
        beam->endY = y - z;
        beam->endZ = z;
        beam->touched = true;
    }
    seen.visible = frame.view(96, 128).has(x, y) && !frame.hidden(x, y);
    // The place is remembered for hidden shots too, so one that comes into sight measures one
    // frame's way and not the whole unseen stretch.
    if (!seen.visible) return remember();

    const float step = std::hypot(x - seen.x, y - z - seen.y);
    // Nothing is added while time stands still, and a jump of 200 pixels or more is not taken for
    // flight, so it leaves no row of puffs.
    if (frame.seconds > 0 && step < 200) seen.flown += step;
    if (kind == WeaponClass::SmallArms) return remember();

    const int house = colourSlotOf(frame.world, side);
    const FlightLook& look = kFlights[static_cast<std::size_t>(kind)];
    // Sonic shots have no body; the beam kept above and the rings of their trail stand for them.
    if (kind != WeaponClass::Sonic) {
        float dx = x - seen.x, dy = y - (seen.y + seen.z), dz = z - seen.z;
        if (std::hypot(dx, dy) < 0.05f) { // it stands still in this frame
            // Without movement since the last frame, as for a fresh shot, the direction comes from
            // the bullet's own step, or failing that from the line to its target on the ground.
            const bool moves = bullet.dxStep || bullet.dyStep;
            dx = moves ? static_cast<float>(bullet.dxStep) : targetX - x;
            dy = moves ? static_cast<float>(bullet.dyStep) : targetY - y;
            dz = moves ? 0 : -z;
        }
        projectileBody(kind, x, y, z, dx, dy, dz, house, static_cast<int>(bullet.slot));
        // The side goes into the upper bits of the id so that equal slots of two sides differ:
        // slot 5 of side 2 becomes 131077.
        note({.kind = FxEvent::Kind::Projectile,
              .x = x,
              .y = y,
              .height = z,
              .weaponClass = kind,
              .id = static_cast<std::uint32_t>(bullet.slot) + 65536 * static_cast<std::uint32_t>(side)});
    }
    // The optional lets the scope reach to the end of the method, over light and trail, yet exist
    // only for some classes. The comparison relies on the order of WeaponClass.
    std::optional<FedScope> fed;
    if (kind <= WeaponClass::Artillery) fed.emplace(*this);
    // A colour of 0 in the table stands for the gas colour of the house, which is not known until
    // now.
    if (look.light > 0)
        addLight(x, y - z, look.light, look.colour ? look.colour : withAlpha(gasGlow(house), 80), false, z);
    if (look.spacing > 0) layTrail(frame, kind, house, seen, x, y, z, step, look.spacing);
    remember();
}

// Puffs at even distances along the way of this frame.
void Effects::layTrail(const Frame&, WeaponClass kind, int house, SlotSeen& seen, float x, float y, float z,
                       float step, float spacing) {
    const float dx = x - seen.x, dy = y - z - seen.y;
    const Way way = step > 0 ? Way{dx / step, dy / step} : Way{};
    // Distance left over waits for the next frame, which keeps the spacing even at any frame rate.
    // With spacing 4 and 10 flown, puffs go 6 and 2 pixels behind the shot and 2 remain. At most
    // 16 are laid in a frame.
    for (int i = 0; i < 16 && seen.flown >= spacing; ++i) {
        seen.flown -= spacing;
        // share runs the height back towards that of the last frame, so the puffs of a climbing
        // shot lie along its slope.
        const float back = seen.flown, share = step > 0 ? std::min(back / step, 1.0f) : 0;
        trailPuff(kind, house, seen, x - back * way.x, y - z - back * way.y, z - (z - seen.z) * share, way);
    }
}

// (x, y) is the place on the screen, z the height there.
void Effects::trailPuff(WeaponClass kind, int house, const SlotSeen& seen, float x, float y, float z,
                        Way way) {
    // Particles keep ground place and height apart, so the height is added back to the screen's y.
    // (sideX, sideY) is the way turned by a quarter.
    const float sideX = -way.y, sideY = way.x, ground = y + z;
    // Sets texture, turn and spin for all plain smoke, so the cases below leave them out.
    const auto smoke = [&](Particle puff) {
        puff.tex = Tex::Smoke;
        puff.angle = 6.28f * rnd();
        puff.spin = rnd(-1, 1);
        add(puff);
    };
    switch (kind) {
    case WeaponClass::Cannon:
    case WeaponClass::Artillery:
        // The sideways range is uneven on purpose of drift: from -0.2 to 5.8 it averages 2.8, so
        // smoke moves slowly towards greater x.
        return smoke({.at = {x, ground, z},
                      .speed = {rnd(-0.2f, 5.8f), rnd(-3, 3), rnd(2, 6)},
                      .life = rnd(0.35f, 0.6f),
                      .size = {2.5f, rnd(7, 10)},
                      .colour = {rgba(225, 220, 212, kind == WeaponClass::Cannon ? 55 : 75), 0x00bec4c8}});
    case WeaponClass::Rocket: {
        // One value for both axes pushes the puff straight across the flight line, so the trail
        // widens without being smeared along it.
        const float across = rnd(-5, 5);
        return smoke({.at = {x + rnd(-1, 1) * sideX, ground + rnd(-1, 1) * sideY, z},
                      .speed = {rnd(-0.2f, 5.8f) + across * sideX, rnd(-3, 3) + across * sideY, rnd(2, 6)},
                      .drag = 0.6f,
                      .life = rnd(1.4f, 2.3f),
                      .size = {rnd(4, 5.5f), rnd(17, 25)},
                      .colour = {rgba(250, 246, 236, 175), rgba(214, 208, 198, 0)}});
    }
    case WeaponClass::Debris:
        return smoke({.at = {x, ground, z},
                      .speed = {rnd(-0.2f, 5.8f), rnd(-3, 3), rnd(2, 6)},
                      .life = rnd(0.6f, 1),
                      .size = {rnd(3, 5), rnd(12, 17)},
                      .colour = {rgba(50, 46, 42, 150), rgba(90, 86, 80, 0)}});
    case WeaponClass::SpiceBloom:
        return smoke({.at = {x, ground, z},
                      .speed = {rnd(-0.5f, 7.5f), rnd(-3, 3), rnd(-6, 2)},
                      .drag = 1.2f,
                      .life = rnd(0.7f, 1.2f),
                      .size = {rnd(3, 4.5f), rnd(10, 15)},
                      .colour = {rgba(214, 134, 66, 120), rgba(226, 170, 110, 0)}});
    case WeaponClass::Devastator: { // two bolts, 8 pixels apart
        // The 4 pixels to each side must match the offset in projectileBody(), or the trails would
        // part from their bolts.
        const float leftX = x - 4 * sideX, leftY = ground - 4 * sideY, rightX = x + 4 * sideX,
                    rightY = ground + 4 * sideY;
        for (const auto& [atX, atY] : {std::pair{leftX, leftY}, {rightX, rightY}}) {
            const float life = rnd(0.22f, 0.32f);
            addGlow({atX, atY, z}, life, {rnd(10, 13), 3}, {rgba(240, 120, 255, 150), rgba(140, 40, 255, 0)});
            add({.at = {atX, atY, z},
                 .life = life,
                 .size = {rnd(8, 10), 3},
                 .colour = {rgba(130, 30, 200, 70), rgba(110, 30, 190, 0)}});
        }
        add({.at = {rightX, rightY, z},
             .speed = {rnd(-5, 5), rnd(-5, 5), rnd(2, 6)},
             .drag = 1,
             .life = rnd(0.5f, 0.8f),
             .size = {6, rnd(16, 20)},
             .colour = {rgba(150, 60, 210, 60), rgba(110, 50, 190, 0)},
             .tex = Tex::DenseSmoke,
             .angle = 6.28f * rnd(),
             .spin = rnd(-1, 1)});
        if (rnd() < 0.6f) {
            const Way any = anyWay();
            const float speed = rnd(20, 60);
            add({.at = {rightX, rightY, z},
                 .speed = {speed * any.x, speed * any.y, rnd(0, 20)},
                 .drag = 3,
                 .life = rnd(0.2f, 0.4f),
                 .size = {3, 1},
                 .colour = {rgba(255, 200, 255), rgba(170, 60, 255, 0)},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive,
                 .streak = true});
        }
        break;
    }
    case WeaponClass::Deviator: {
        const Colour body = gasBody(house), glow = gasGlow(house);
        // s picks the side and is used again for the spin below, so gas thrown to one side also
        // curls one way, and puffs near the middle hardly turn.
        const float s = rnd(-1, 1), vx = s * rnd(6, 16) * sideX + rnd(4, 16) * way.x + 2.1f,
                    vy = s * rnd(6, 16) * sideY + rnd(4, 16) * way.y, vz = rnd(2, 8);
        add({.at = {x, ground, z},
             .speed = {0.3f * vx, 0.3f * vy, vz},
             .life = rnd(0.35f, 0.55f),
             .size = {rnd(8, 11), rnd(14, 18)},
             .colour = {withAlpha(glow, 50), withAlpha(body, 0)},
             .tex = Tex::DenseSmoke,
             .blend = EffectBlend::Additive});
        if (rnd() < 0.35f)
            add({.at = {x, ground, z},
                 .speed = {s * sideX * rnd(8, 22), s * sideY * rnd(8, 22), rnd(4, 14)},
                 .drag = 0.8f,
                 .life = rnd(0.6f, 1.1f),
                 .size = {rnd(2.2f, 3), 1.2f},
                 .colour = {withAlpha(glow, 220), withAlpha(body, 0)},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive});
        // The lasting cloud. About three in ten puffs are darker and denser, which keeps the gas
        // from looking flat.
        add({.at = {x, ground, z},
             .speed = {vx, vy, vz},
             .drag = 1.1f,
             .life = rnd(1.4f, 2.4f),
             .size = {rnd(13, 17), rnd(34, 46)},
             .colour = {rnd() < 0.3f ? withAlpha(fx::times(body, 0.75f), 175) : withAlpha(body, 150),
                        withAlpha(fx::times(body, 1.12f), 0)},
             .tex = Tex::DenseSmoke,
             .angle = 6.28f * rnd(),
             .spin = s * rnd(0.8f, 1.8f)});
        break;
    }
    case WeaponClass::Sonic: {
        const auto beam = std::ranges::find(beams_, seen.beam, &SonicBeam::serial);
        const float away = beam == beams_.end() ? 0 : std::hypot(x - beam->startX, y - beam->startY);
        // The rings widen and pale with distance from the beam's start: at 100 pixels width is 17
        // and fade about 0.72. Width stops at 22 from 150 pixels on. Without a beam the distance
        // counts as 0.
        const float width = std::clamp(0.1f * away + 7, 7.0f, 22.0f),
                    fade = std::clamp(1.1f - away / 260, 0.45f, 1.0f);
        const auto ring = [&](float back, float age, EffectBlend blend, Colour from, float alpha, Colour to) {
            add({.at = {x - back * width * way.x, ground - back * width * way.y, z},
                 .speed = {34 * way.x, 34 * way.y},
                 .age = age,
                 .life = 0.6f,
                 .size = {2 * width / 0.82f, 3.4f * width / 0.82f},
                 .colour = {fx::faded(from, alpha * fade), withAlpha(to, 0)},
                 .tex = Tex::Arc,
                 .blend = blend,
                 .groundAngle = true,
                 .angle = std::atan2(way.y, way.x)});
        };
        ring(1, 0, EffectBlend::Alpha, rgba(70, 150, 255), 150, rgba(110, 190, 255));
        ring(1, 0, EffectBlend::Additive, rgba(170, 230, 255), 115, rgba(80, 150, 255));
        // The negative age holds this ring back by 0.06, so it follows as a faint echo, a little
        // further behind.
        ring(1.25f, -0.06f, EffectBlend::Additive, rgba(150, 200, 255), 55, rgba(80, 150, 255));
        for (const Colour colour : {rgba(160, 225, 255, 230), rgba(235, 250, 255, 240)}) {
            const float s = rnd(-1, 1);
            add({.at = {x + 8 * s * sideX, ground + 8 * s * sideY, z},
                 .speed = {rnd(20, 70) * way.x + s * rnd(5, 18) * sideX,
                           rnd(20, 70) * way.y + s * rnd(5, 18) * sideY, rnd(-4, 10)},
                 .drag = 1.5f,
                 .life = rnd(0.35f, 0.7f),
                 .size = {rnd(2.6f, 3.6f), 1.2f},
                 .colour = {colour, rgba(90, 160, 255, 0)},
                 .tex = Tex::Glow,
                 .blend = EffectBlend::Additive});
        }
        break;
    }
    default: break;
    }
}

// The sprites of one projectile, for this frame only.
void Effects::projectileBody(WeaponClass kind, float x, float y, float z, float vx, float vy, float vz,
                             int house, int seed) {
    const float length = std::hypot(vx, vy), t = static_cast<float>(clock), id = static_cast<float>(seed);
    // A shot without ground movement gets a fixed direction, which avoids dividing by zero.
    const Way u = length > 0.0001f ? Way{vx / length, vy / length} : Way{1, 0};
    // Two angles, because height moves a sprite up the screen: with vx 3, vy 0 and vz 3 the ground
    // angle is 0, but on the screen it points 45 degrees upwards.
    const float onGround = std::atan2(u.y, u.x), onScreen = std::atan2(vy - vz, vx);
    // Swings between 0.7 and 1; the slot number shifts the phase so that several shots do not
    // throb together.
    const float pulse = 0.85f + 0.15f * std::sin(63 * t + 1.7f * id);
    float aside = 0; // from the way it flies
    // back is the distance behind the shot along its way. aside is captured by reference, so
    // setting it moves all sprites added afterwards.
    const auto look = [&](float back, Tex tex, EffectBlend blend, Colour colour, float size, float streak = 0,
                          float angle = 0, bool groundAngle = false) {
        looks_.push_back({.at = {x - aside * u.y - back * u.x, y + aside * u.x - back * u.y, z},
                          .size = {size, size},
                          .colour = {colour, colour},
                          .tex = tex,
                          .blend = blend,
                          .length = streak,
                          .groundAngle = groundAngle,
                          .angle = angle});
    };
    const auto shadow = [&](float least, float most, float size) {
        // The shadow lies on the ground and pales as the shot climbs: with limits 25 and 80 it is
        // 80 up to height 10, 50 at height 40 and 25 from 65 on.
        const Colour dark = fx::colourOf(0, 0, 0, std::clamp(most + 10 - z, least, most));
        looks_.push_back({.at = {x, y}, .size = {size, size}, .colour = {dark, dark}});
    };
    constexpr auto kAdd = EffectBlend::Additive, kMix = EffectBlend::Alpha;
    switch (kind) {
    case WeaponClass::Cannon:
        look(6, Tex::Tracer, kAdd, 0xf58cd6ff, 3.6f, 16, onGround, true);
        look(0, Tex::Dot, kAdd, 0xe6beecff, 6);
        break;
    case WeaponClass::Rocket:
        look(6, Tex::Dot, kAdd, 0x783c96ff, 12 * pulse);
        look(9, Tex::Tracer, kAdd, 0xeb5abeff, 4.2f * pulse, 11 * pulse, onGround, true);
        look(0, Tex::Slab, kMix, 0xffced8de, 3.2f, 10, onGround, true);
        look(5.5f, Tex::Dot, kAdd, 0xf0e1f8ff, 6);
        break;
    case WeaponClass::Artillery:
        shadow(25, 80, 8);
        look(0, Tex::Dot, kAdd, 0x7878c4ff, 9);
        look(0, Tex::Slab, kMix, 0xff40484e, 3.6f, 7, onScreen);
        // Changes the sprite just added, so no other look() may come between.
        looks_.back().streak = true; // it climbs and falls along its way
        looks_.back().speed = {vx, vy, vz};
        break;
    case WeaponClass::Devastator:
        look(0, Tex::Dot, kAdd, 0x5aff50c8, 34 * pulse);
        for (const float side : {-1.0f, 1.0f}) {
            // Each bolt has a phase of its own through side, so the pair flickers unevenly.
            const float q = 0.85f + 0.15f * std::sin(71 * t + 2.3f * (id + side));
            aside = side * 4;
            look(0, Tex::DenseSmoke, kMix, 0x5fdc32a0, 12, 0, 4 * t + side);
            look(0, Tex::Dot, kMix, 0x78d71e8c, 15);
            look(6, Tex::Tracer, kAdd, 0xc8ff82eb, 6 * q, 14, onGround, true);
            look(0, Tex::Dot, kAdd, 0xdcff78eb, 17 * q);
            look(0, Tex::Dot, kAdd, 0xfffff5ff, 7.5f);
        }
        break;
    case WeaponClass::Deviator:
        look(0, Tex::DenseSmoke, kMix, withAlpha(gasBody(house), 0x96), 11, 0, 3 * t);
        look(0, Tex::Dot, kAdd, withAlpha(gasGlow(house), 0x96), 13 * pulse);
        break;
    case WeaponClass::Bomb:
        shadow(30, 90, 9);
        look(0, Tex::Slab, kMix, 0xff3c4042, 4, 8.5f, fx::kPi / 2);
        // A fixed angle: the bomb hangs upright on the screen, whichever way it moves.
        break;
    case WeaponClass::Debris:
        // The angle grows with the clock, so the piece tumbles, and the slot number gives each one
        // another start.
        look(0, Tex::Chunk, kMix, 0xff2c323a, 4.8f, 0, 9 * t + id);
        look(0, Tex::Dot, kAdd, 0x96328cff, 8 * pulse);
        break;
    case WeaponClass::SpiceBloom:
        shadow(20, 70, 7);
        look(0, Tex::Smoke, kMix, 0xaa468ede, 7.5f, 0, 5 * t + id);
        look(0, Tex::Chunk, kMix, 0xff285cb0, 4.2f, 0, 8 * t + id);
        break;
    default: break;
    }
}

} // namespace vyr::render
