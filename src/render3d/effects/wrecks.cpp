/*
 * Keeps a fixed pool of wrecks for units that have died and works out how each looks at its age.
 * In each frame, update matches explosion events with dead units, makes a hulk for each match,
 * ages the hulks and lets vehicles and infantry flatten them. A flyer also gets a planned fall,
 * with a landing point and a time, and whatever it carried falls beside it. The pose is computed
 * afresh from the hulk's stored numbers, so update, crush and the drawing of fires agree on where
 * a wreck is.
 */
#include "render3d/effects/wrecks.h"

#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/cells.h"
#include "render3d/core/view3d.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace {

using game::Unit;

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kSinks = 1.8f; // seconds, the last of its life
// Units with either flag leave no ground wreck and flatten none.
constexpr std::uint32_t kNotOnGround = game::unit::OffMap | game::unit::Hidden;

struct Heading {
    float x, z;
};
// The facing has 32 steps, clockwise from north, which is negative z: 0 gives (0, -1) and 8 gives
// (1, 0).
Heading headingOf(const Unit& unit) {
    const float angle = static_cast<float>(unit.facing & 31) * kPi / 16;
    return {std::sin(angle), -std::cos(angle)};
}

// Positions are fixed point with 16 bits of fraction: 98304 is 1.5. The y of the game becomes z
// here, as y is height in 3D.
float xOf(const Unit& unit) {
    return static_cast<float>(unit.x) / 65536;
}
float zOf(const Unit& unit) {
    return static_cast<float>(unit.y) / 65536;
}

// The type check lets callers use the type as an index for the templates.
bool isDead(const Unit& unit) {
    return unit.inUse && unit.state == game::UnitState::Dead && unit.type < game::kUnitTypes;
}

// A point without a cell counts as not free.
bool isFree(const game::World& world, float x, float z) {
    const game::Cell* cell = render::cellUnder(world, x, z);
    return cell && !(cell->flags & game::cell::Building);
}

// The first dead unit for which `wanted` holds.
template<class Wanted> const Unit* findDead(const game::World& world, const Wanted& wanted) {
    // With several matches, the order of the sides and of their units decides.
    for (const game::Side& side : world.sides)
        for (const Unit& unit : liveUnits(side))
            if (isDead(unit) && wanted(unit)) return &unit;
    return nullptr;
}

} // namespace

// An xorshift generator; random_ must not be zero, as it would stay zero for good. The low 24 bits
// divided by 2^24 give 0 up to, but not including, 1.
float Wrecks::rnd() {
    random_ ^= random_ << 13;
    random_ ^= random_ >> 17;
    random_ ^= random_ << 5;
    return static_cast<float>(random_ & 0xffffff) / 0x1000000;
}

// serial_ runs on, so numbers stay unique and later wrecks still count as newer.
void Wrecks::reset() {
    for (Hulk& hulk : hulks) hulk.active = false;
    count = 0;
    clock_ = {};
}

// Finds the wreck of a unit by side and slot. A hulk with slot -1 is never found for a real unit.
Wrecks::Hulk* Wrecks::owner(int side, int slot) {
    if (count == 0) return nullptr;
    const auto found = std::ranges::find_if(
        hulks, [&](const Hulk& hulk) { return hulk.active && hulk.side == side && hulk.slot == slot; });
    return found == hulks.end() ? nullptr : &*found;
}

// The one that would be gone first makes room.
Wrecks::Hulk& Wrecks::take() {
    // Without a free place, the wreck with the least time left is overwritten: 2 seconds left goes
    // before 4. The count grows only when a free place is taken, because a replaced wreck was
    // counted already. The place comes back emptied, and the caller must set it active or the
    // count is wrong.
    auto place = std::ranges::find(hulks, false, &Hulk::active);
    if (place == hulks.end())
        place = std::ranges::min_element(hulks, {}, [](const Hulk& hulk) { return hulk.life - hulk.age; });
    else
        ++count;
    return *place = {};
}

// --- A new one ---------------------------------------------------------------------------------------------

Wrecks::Hulk& Wrecks::make(const View3D& view, const Unit& unit, int type) {
    // The type is passed separately, because a carrier's cargo may be made from the carrier's own
    // unit with another type.
    const formats::UnitTemplate& traits = view.templates.unit(type);
    using namespace game::kind;
    // Seconds by weight, to which up to 0.8 are added, so that wrecks made together do not vanish
    // together.
    constexpr std::array<float, 3> kLife{7, 8.5f, 10};
    Hulk& hulk = take();
    hulk.active = hulk.fresh = true;
    hulk.serial = ++serial_;
    hulk.side = static_cast<int>(unit.side);
    hulk.slot = static_cast<int>(unit.slot);
    hulk.type = type;
    // The weight, 0 to 2, indexes the tables for life, hop and tilt and also sets the reach for
    // crushing and the amount of fire.
    hulk.weight = traits.kind == Harvester || traits.kind == Mcv || traits.kind == SelfDestructing ? 2
                  : traits.crushes                                                                 ? 1
                                                                                                   : 0;
    hulk.x = xOf(unit);
    hulk.z = zOf(unit);
    hulk.originX = hulk.x;
    hulk.originZ = hulk.z;
    hulk.facing = unit.facing & 31;
    hulk.turretFacing = unit.turretFacing & 31;
    // Drawn once and kept: the pose is recomputed each frame and would jitter with fresh numbers.
    for (float& value : hulk.rand) value = rnd();
    hulk.life = kLife[static_cast<std::size_t>(hulk.weight)] + 0.8f * rnd();
    return hulk;
}

// Who blew up at that point? A vehicle stood there; a flyer may have drifted on.
void Wrecks::find(const game::World& world, View3D& view, float x, float z, const HasModel& hasModel) {
    using namespace game::unit;
    const auto isInfantry = [&](const Unit& unit) {
        return view.templates.unit(static_cast<int>(unit.type)).isInfantry != 0;
    };
    // A dead unit stays in its slot for some ticks, so a second explosion nearby could find it
    // again; this prevents a second wreck.
    const auto isNew = [&](const Unit& unit) {
        return !owner(static_cast<int>(unit.side), static_cast<int>(unit.slot));
    };
    // Ground units are tried first, within 2.5 units on each axis. Only if none fits is a flyer
    // looked for.
    const Unit* unit = findDead(world, [&](const Unit& dead) {
        return !(dead.flags & kNotOnGround) && dead.z == 0 && !isInfantry(dead) &&
               std::abs(x - xOf(dead)) <= 2.5f && std::abs(z - zOf(dead)) <= 2.5f && isNew(dead);
    });
    if (unit) {
        make(view, *unit, static_cast<int>(unit->type));
        return;
    }

    constexpr int kJustDied = 5; // ticks that a dead unit still has
    // Splits the way from the flyer to the explosion into a part along its heading and a part
    // across. The explosion may lie up to 40 behind, 16 ahead and 3 to the side: a flyer heading
    // east at x = 130 still matches an explosion at x = 100, where along is -30.
    unit = findDead(world, [&](const Unit& dead) {
        const formats::UnitTemplate& traits = view.templates.unit(static_cast<int>(dead.type));
        const auto [hx, hz] = headingOf(dead);
        const float dx = x - xOf(dead), dz = z - zOf(dead), along = dx * hx + dz * hz;
        return (dead.flags & (Hidden | Airborne | game::unit::Missile)) == Airborne &&
               traits.kind != game::kind::Missile && traits.deathExplosion >= 0 && !traits.isInfantry &&
               along >= -40 && along <= 16 && std::abs(dx * hz - dz * hx) <= 3 &&
               dead.deathTicks >= kJustDied && hasModel(static_cast<int>(dead.type)) && isNew(dead);
    });
    if (!unit) return;
    // The origin becomes the point of the explosion, while x and z stay where the flyer is now, as
    // crashOf starts the fall from there.
    const auto fall = [&](const Unit& dead, int type, const Hulk* leader) -> Hulk& {
        Hulk& hulk = make(view, dead, type);
        hulk.originX = x;
        hulk.originZ = z;
        crashOf(hulk, world, view, dead, leader);
        return hulk;
    };
    // A copy, not a reference: making the cargo's wreck calls take again, which in a full pool may
    // overwrite the leader's place.
    const Hulk leader = fall(*unit, static_cast<int>(unit->type), nullptr);

    const game::Side& side = world.sides[unit->side];
    if (unit->flags & FlyerGhosts::kBringsUnit) {
        // This cargo has no unit of its own, so its wreck is made from the carrier with the
        // delivered type. Slot -1 then keeps it from being taken for the carrier's wreck, which
        // has the same side.
        const int type = side.deliveries[unit->stillTicks % side.deliveries.size()].types[0];
        if (type < static_cast<int>(game::kUnitTypes) && !view.templates.unit(type).isInfantry &&
            hasModel(type))
            fall(*unit, type, &leader).slot = -1;
    } else if ((unit->flags & Carried) && unit->targetSlot < side.units.size()) {
        // Here the cargo is a real unit in the slot the carrier points to. It falls along only if
        // it is dead too and has no wreck yet.
        const Unit& cargo = side.units[unit->targetSlot];
        if (isDead(cargo) && (cargo.flags & (Carried | Airborne)) == Carried && !isInfantry(cargo) &&
            hasModel(static_cast<int>(cargo.type)) && isNew(cargo))
            fall(cargo, static_cast<int>(cargo.type), &leader);
    }
}

// Where it comes down: ahead of where it was hit, on open ground if there is any near. `leader` is the
// carrier that falls with it.
void Wrecks::crashOf(Hulk& hulk, const game::World& world, View3D& view, const Unit& unit,
                     const Hulk* leader) {
    // Sets the start, end and duration of the fall and, from these, the life. landed tells whether
    // a wreck will remain at the end.
    const Terrain& terrain = view.terrain;
    const auto [hx, hz] = headingOf(unit);
    // Keeps a point 20 units away from the edges of the map, at 32 units a cell, and puts it on
    // the terrain. The inner max keeps the bounds in order on a tiny map: one cell would give an
    // upper bound of 12, below the lower one.
    const auto within = [&](float x, float z) {
        const auto kept = [](float at, int cells) {
            return std::clamp(at, 20.0f, std::max(20.0f, 32 * static_cast<float>(cells) - 20));
        };
        x = kept(x, world.width);
        z = kept(z, world.height);
        return Vec3{x, terrain.height(x, z), z};
    };
    hulk.crashing = true;
    if (leader) {
        hulk.carried = true;
        hulk.from = leader->from - Vec3{0, 10, 0};
        const float aside = 15 + 3 * static_cast<float>(hulk.weight);
        // Tries one side of the carrier's landing point, then the other, in random order. The
        // offset is 15 to 21 sideways and 9 back, so the two wrecks do not lie in each other. If
        // neither side is open, the second stays as the end of the fall and landed is false.
        for (const float k : hulk.rand[0] < 0.5f ? std::array{-1.0f, 1.0f} : std::array{1.0f, -1.0f}) {
            hulk.to = within(leader->to.x - 9 * hx - k * aside * hz, leader->to.z - 9 * hz + k * aside * hx);
            hulk.landed = isFree(world, hulk.to.x, hulk.to.z);
            if (hulk.landed) break;
        }
        // Cargo strikes just before its carrier: 1.0 becomes 0.93 seconds.
        hulk.fallTime = std::max(leader->fallTime - 0.07f, 0.5f);
        hulk.life = hulk.fallTime + 5 + 0.8f * rnd();
    } else {
        const int kind = view.templates.unit(static_cast<int>(unit.type)).kind;
        hulk.airframe = kind == game::kind::Carryall || kind == game::kind::Frigate;
        // Replaces the weight from make: 1 for an airframe, 0 for another flyer.
        hulk.weight = hulk.airframe;
        const float height = static_cast<float>(unit.z & 0xffffff) / 65536;
        hulk.from = {hulk.x, view.flight.ground(terrain, unit) + height, hulk.z};
        // More height carries it further. From 30 up the factor is 0.5, so it glides 19 to 30
        // units; from 50 on it is the full 38 to 60.
        const float glide = std::clamp((height - 10) / 40, 0.15f, 1.0f) * (38 + 22 * hulk.rand[1]);
        hulk.landed = false;
        // Looks for open ground at the wanted distance, then a little further and a little shorter
        // in turn. The point must also lie more than 4 below the start, so that there is a fall to
        // see.
        for (const float more : {0, 16, -16, 32, -32, 48}) {
            const float way = std::max(glide + more, 0.0f);
            hulk.to = within(hulk.from.x + hx * way, hulk.from.z + hz * way);
            hulk.landed = isFree(world, hulk.to.x, hulk.to.z) && hulk.to.y < hulk.from.y - 4;
            if (hulk.landed) break;
        }
        // With no such ground it drops straight down.
        if (!hulk.landed) hulk.to = within(hulk.from.x, hulk.from.z);
        // A drop of 40 takes 40 / 57 + 0.55, about 1.25 seconds.
        hulk.fallTime = std::clamp((hulk.from.y - hulk.to.y) / 57 + 0.55f, 0.7f, 1.6f);
        hulk.life = hulk.fallTime + 4.5f + rnd();
    }
    // The path must not climb, even if the ground at its end is higher than its start.
    hulk.to.y = std::min(hulk.from.y, hulk.to.y);
    // Replaces the longer life set above: without a landing place the wreck is needed only until
    // its impact has been shown.
    if (!hulk.landed) hulk.life = hulk.fallTime + 0.3f;
    const game::Cell* cell = render::cellUnder(world, hulk.to.x, hulk.to.z);
    hulk.onSand = cell && (cell->flags & game::cell::Sand);
    hulk.altitude = hulk.from.y;
    hulk.clearance = hulk.from.y - terrain.height(hulk.from.x, hulk.from.z);
}

// --- One frame ---------------------------------------------------------------------------------------------

void Wrecks::update(const game::World& world, View3D& view, std::span<const FxEvent> events, float seconds,
                    const HasModel& hasModel) {
    // Must come before the clock advances, since reset clears the clock as well.
    if (world.ticks < clock_.tick) reset(); // another game, or an earlier moment of it
    seconds = clock_.advance(world.ticks, seconds);

    // New wrecks are made before the ageing below, so they already age in this frame. Points
    // hidden from view make none.
    for (const FxEvent& event : events)
        if (event.kind == FxEvent::Kind::GroundFire && !view.pointHidden(event.x, event.y))
            find(world, view, event.x, event.y, hasModel);

    for (Hulk& hulk : hulks) {
        if (!hulk.active) continue;
        hulk.age += seconds;
        // A wreck goes when its time is up or when it is flat. Its count is given back here, the
        // counterpart of take.
        if (hulk.age >= hulk.life || hulk.crush >= 0.999f) {
            hulk.active = false;
            --count;
        } else if (hulk.crashing) {
            // The age has just moved on, so the stored position follows the pose of this frame.
            // crashTrail and crush read these fields.
            const Vec3 at = pose(hulk).at;
            hulk.x = at.x;
            hulk.z = at.z;
            hulk.altitude = at.y;
            hulk.clearance = std::max(0.0f, at.y - view.terrain.height(at.x, at.z));
        }
    }
    if (seconds > 0 && count > 0) crush(world, view, seconds);
}

// What drives over a wreck flattens it, so that none lies under a vehicle.
void Wrecks::crush(const game::World& world, const View3D& view, float seconds) {
    // What a wreck needs for the tests below, worked out once instead of for each unit.
    struct Lying {
        Hulk* hulk;
        bool turretLies;
        float turretX, turretZ;
        bool touched = false, turretTouched = false;
    };
    std::array<Lying, kMost> lying{};
    std::size_t all = 0;
    for (Hulk& hulk : hulks) {
        // A wreck still in the air cannot be driven over.
        if (!hulk.active || (hulk.crashing && hulk.fallTime > hulk.age)) continue;
        Lying& one = lying[all++] = {&hulk, false, 0, 0};
        if (!hulk.hasTurret) continue;
        const HulkPose look = pose(hulk);
        // The turret is tested by itself, as it lies away from the hull, and only once it has come
        // down.
        one.turretLies = !look.turretFlying;
        one.turretX = hulk.mount.x + look.turretOffset.x;
        one.turretZ = hulk.mount.z + look.turretOffset.z;
    }
    const std::span wrecks(lying.data(), all);

    // The two tests on single axes sort out distant pairs before the circle is computed.
    const auto near = [](float dx, float dz, float reach) {
        return std::abs(dx) < reach && std::abs(dz) < reach && dx * dx + dz * dz < reach * reach;
    };
    // Other sides' cloaked units are skipped below, because a wreck flattened by nothing visible
    // would give them away.
    const int viewer = world.viewSide >= 0 ? world.viewSide : world.localSide;
    for (const game::Side& side : world.sides)
        for (const Unit& unit : liveUnits(side)) {
            if (!unit.inUse || unit.state == game::UnitState::Dead || unit.type >= game::kUnitTypes ||
                (unit.flags & kNotOnGround) ||
                ((unit.flags & game::unit::Cloaked) && static_cast<int>(unit.side) != viewer))
                continue;
            const bool infantry = view.templates.unit(static_cast<int>(unit.type)).isInfantry;
            const float x = xOf(unit), z = zOf(unit);
            for (Lying& wreck : wrecks) {
                // A vehicle reaches a wreck of weight 2 at 25 + 6 = 31 units, infantry at 17.
                const float reach = (infantry ? 11.0f : 25.0f) + 3 * static_cast<float>(wreck.hulk->weight);
                wreck.touched = wreck.touched || near(x - wreck.hulk->x, z - wreck.hulk->z, reach);
                wreck.turretTouched =
                    wreck.turretTouched ||
                    (wreck.turretLies && near(x - wreck.turretX, z - wreck.turretZ, infantry ? 8.0f : 19.0f));
            }
        }
    for (const Lying& wreck : wrecks) {
        Hulk& hulk = *wreck.hulk;
        // Crushing never goes back. It takes 0.22 seconds under contact and, once begun, continues
        // at a third of that speed when the unit has left. The next update removes the wreck when
        // it is flat.
        if (wreck.touched || hulk.crush > 0)
            hulk.crush = std::min(hulk.crush + seconds / (wreck.touched ? 0.22f : 0.66f), 1.0f);
        if (wreck.turretTouched || hulk.turretCrush > 0)
            hulk.turretCrush = std::min(hulk.turretCrush + seconds / 0.22f, 1.0f);
    }
}

// --- How it looks ------------------------------------------------------------------------------------------

namespace {

using Hulk = Wrecks::Hulk;
using HulkPose = Wrecks::HulkPose;

// The share of `time` that has passed, eased.
float eased(float t, float time) {
    return smoothstep(clamp01(t / time));
}

// Hops, comes down askew, and throws off its turret, which lands upside down beside it.
void poseOnGround(const Hulk& hulk, float t, float sunk, HulkPose& pose) {
    constexpr float kThrownAfter = 0.55f; // seconds
    constexpr std::array<float, 3> kHop{60, 36, 22}, kTilt{0.2f, 0.07f, 0.035f};
    const auto w = static_cast<std::size_t>(hulk.weight);
    const auto [r1, r2, r3, r4] = hulk.rand;
    // The hop is a throw at speed hop with 130 t² taken off, so it is back down at t = hop / 130.
    // Weight 0 is up for 0.46 seconds and peaks near 7 units; heavier ones hop less.
    const float hop = kHop[w], hopTime = 2 * hop / 260, tilted = eased(t, hopTime) * kTilt[w];
    pose.lift = (t < hopTime ? hop * t - 130 * t * t : 0) + sunk;
    // Two of the random numbers pick the side of each tilt, the other two its size.
    pose.tilt = {std::copysign(tilted, r1 - 0.5f) * (0.6f + 0.8f * r2),
                 std::copysign(tilted, r3 - 0.5f) * 0.5f * (0.4f + 0.8f * r4)};
    if (!hulk.hasTurret) return;

    const float angle = 2 * kPi * r3, c = std::cos(angle), s = std::sin(angle);
    const float rise = hulk.size - 2 * hulk.mountHeight + 0.5f; // from the mount to where it lies
    // A throw at speed v climbs v² / 600. The first term thus clears the resting height by at
    // least 8, which also keeps the root below real; the second gives 104 to 134.
    const float speed = std::max(std::sqrt((std::max(rise, 0.0f) + 8) * 600), 30 * r4 + 104);
    // The later time at which speed * t - 150 t² equals rise, which is on the way down. With rise
    // 0 and speed 104 it is about 0.69 seconds.
    const float flight = (speed + std::sqrt(std::max(speed * speed - 600 * rise, 0.0f))) / 300;
    // Stays 0 until the throw and 1 after the landing, so way, spin and twist stop exactly where
    // the turret lies.
    const float flown = std::clamp(t - kThrownAfter, 0.0f, flight), share = flown / flight;
    pose.turretFlying = t < flight + kThrownAfter;
    const float way = (3 * static_cast<float>(hulk.weight) + 8 * r2 + 12) * share;
    pose.turretOffset = {c * way, sunk + (pose.turretFlying ? speed * flown - 150 * flown * flown : rise),
                         s * way};
    // Lies flat and across the direction of flight, so the turret tumbles the way it flies. The
    // spin ends within a quarter radian of half a turn, hence upside down.
    pose.turretAxis = {-s, 0, c};
    pose.turretSpin = share * ((r1 - 0.5f) * 0.5f + kPi);
    pose.turretTwist = share * (r4 - 0.5f) * 2.4f;
}

// Runs out forwards while it falls faster and faster, turning and rolling, and settles when it has landed.
void poseFalling(const Hulk& hulk, float t, float flicker, float sunk, HulkPose& pose) {
    const auto [r1, r2, r3, r4] = hulk.rand;
    const float time = std::max(hulk.fallTime, 0.05f), fallen = std::min(time, t), share = fallen / time,
                since = std::max(t - time, 0.0f), down = eased(since, 0.35f);
    const Vec3 way = hulk.to - hulk.from;
    // Halfway through the time it is 0.6 of the way ahead but only 0.28 of the way down. Both
    // reach 1 at the end, so the wreck arrives exactly at hulk.to.
    const float ahead = share * (1.4f - 0.4f * share), below = share * (0.12f + 0.88f * share);
    pose.falling = time > t;
    pose.at = hulk.from + Vec3{way.x * ahead, way.y * below, way.z * ahead};

    // up and down blend the tilt of the flight into the tilt at rest during the 0.35 seconds after
    // impact, without a jump.
    const float turn = r1 < 0.5f ? -1.0f : 1.0f, roll = r3 < 0.5f ? -1.0f : 1.0f, up = 1 - down;
    float settles = 0; // share of its height that goes into the ground
    if (hulk.carried) {
        pose.yaw = turn * 0.9f * share;
        pose.tilt = {roll * (0.7f * share * up + (0.1f * r2 + 0.05f) * down),
                     (0.5f * r4 + 0.2f) * share * up + 0.05f * down};
        settles = 0.12f;
    } else if (hulk.airframe) {
        pose.yaw = turn * 0.5f * share * share;
        pose.tilt = {roll * (0.42f * share * up + 0.2f * down),
                     0.55f * smoothstep(share) * up + 0.17f * down};
        settles = 0.16f;
    } else {
        // Turns faster with the seconds fallen, not with the share: 4.6 radians after one second.
        // It stops with the impact, as fallen does.
        pose.yaw = turn * (2.2f * fallen + 2.4f * fallen * fallen);
        pose.tilt = {roll * (smoothstep(clamp01(1.15f * share)) * (0.4f * r2 + 1) * up + 0.45f * down),
                     0.45f * share * up + 0.14f * down};
        settles = 0.2f;
    }
    // Half the height during the fall, shrinking to zero at the impact.
    pose.pivot = (1 - share * share * share) * 0.5f * hulk.size;
    pose.lift = sunk - eased(since, 0.3f) * settles * hulk.size;

    // These override what pose set from the life. A wreck that will not land lives only 0.3
    // seconds past its fall, so its last 1.8 seconds can begin at once, and it would be fading in
    // mid-air.
    if (pose.falling) {
        pose.charring = 0.45f * share + 0.35f;
        pose.embers = 0.75f * flicker;
        pose.burning = 1;
        pose.fade = pose.turretFade = 0;
    } else {
        pose.charring = 0.8f + 0.2f * eased(since, 0.4f);
        // Without a landing place it disappears at the moment of impact.
        if (!hulk.landed) pose.fade = pose.turretFade = 1;
    }
}

} // namespace

HulkPose Wrecks::pose(const Hulk& hulk) {
    // Runs from 0 to 1 over the last 1.8 seconds. With a life of 7 it starts at 5.2 and is 0.5 at
    // 6.1.
    const float t = std::max(hulk.age, 0.0f), end = clamp01((t - (hulk.life - kSinks)) / kSinks);
    // Stays between 0.64 and 1; the random phases keep wrecks from flickering in step.
    const float flicker =
        0.82f + 0.18f * std::sin(9 * t + 40 * hulk.rand[0]) * std::sin(5.3f * t + 23 * hulk.rand[1]);
    HulkPose pose;
    pose.charring = 0.5f + 0.5f * eased(t, 0.5f);
    // Embers are out when end is 0.5 and the fire at 0.625, before the wreck has faded completely.
    pose.embers =
        (1 - smoothstep(clamp01(2 * end))) * ((1 - eased(t, 0.65f * hulk.life)) * 0.7f + 0.3f) * flicker;
    pose.burning = (1 - smoothstep(clamp01(1.6f * end))) * (1 - 0.8f * eased(t, 0.8f * hulk.life));
    // Whichever is further, being crushed or growing old, decides. The turret fades at least as
    // far as the hull.
    pose.fade = std::max(hulk.crush, smoothstep(clamp01((end - 0.15f) / 0.85f)));
    pose.turretFade = std::max(hulk.turretCrush, pose.fade);
    const float sunk = -0.42f * hulk.size * smoothstep(end);
    // Comes last, because poseFalling replaces some of the values set above.
    if (hulk.crashing)
        poseFalling(hulk, t, flicker, sunk, pose);
    else
        poseOnGround(hulk, t, sunk, pose);
    return pose;
}

} // namespace vyr::render3d
