// Units without a model, on the ground and in the air.
#include "formats/data/r16_file.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/missile_flight.h"
#include "render/battlefield/motion.h"
#include "render/cells.h"
#include "render3d/core/scene3d.h"
#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace vyr::render3d {

using Pipe = Card::Pipe;

namespace {

// Tested in addFlyer, where it decides whether a second picture is hung below the flyer.
constexpr std::uint32_t kCarriesOneUnit = 0x20000000;
constexpr int kOwnFrames = 9; // from this state on the picture does not depend on the facing

// The height is 16.16 fixed point. This keeps the low eight bits of the whole part and drops the
// fraction: z = 0x128000 gives 18, not 18.5.
float wholeHeight(const game::Unit& unit) {
    return static_cast<float>(unit.z >> 16 & 0xff);
}

} // namespace

// The turned picture of a type, at the step of the unit's animation.
int Scene3D::facingFrame(const game::Unit& unit, int type, int facing) const {
    // A type out of range, or one whose body is no unit art, gives -1 instead of an index into the
    // tables below.
    if (type < 0 || type >= game::kUnitTypes) return -1;
    const formats::UnitTemplate& traits = templates_.unit(type);
    if (!formats::Templates::isUnitArt(traits.bodyArt)) return -1;
    // Pictures lie step by step, with all facings of a step together, so the step is multiplied by
    // the number of facings. The mask wraps what the callers subtract for the camera: facing 2
    // seen at yaw step 5 is -3, which becomes 29.
    return templates_.unitArtFrames[static_cast<std::size_t>(traits.bodyArt)] +
           templates_.unitArtFacings(traits.bodyArt) * unit.animFrame +
           traits.facingFrames[static_cast<std::size_t>(facing & 31)];
}

// Adds up to three cards in a fixed order: the shadow on the ground, the body, then the turret.
// Body and turret share one look, position and lift, so whatever moves the body moves the turret
// too.
void Scene3D::addUnit(const game::World& world, const game::Unit& unit) {
    const int type = static_cast<int>(unit.type), side = static_cast<int>(unit.side),
              slot = static_cast<int>(unit.slot);
    const formats::UnitTemplate& traits = templates_.unit(type);
    const bool cloaked = unit.flags & game::unit::Cloaked;
    if (traits.kind == game::kind::Worm || (cloaked && side != view_.viewerSide)) return;
    const int colour = render::colourSlotOf(world, side);
    // A running cloak timer already makes the unit half transparent, and a half transparent unit
    // gets neither flash nor shadow.
    const bool half = cloaked || unit.cloakTimer != 0;
    Cards::Look look{Pipe::Alpha, {1, 1, 1, half ? 0.5f : 1}, !half && unit.flash & 2 ? 0.43f : 0};

    // Position keeps its fraction here, unlike the height, so movement below one pixel shows.
    float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536,
          lift = wholeHeight(unit);
    SDL_FPoint turretKick{0, 0};
    // The kicks push against the direction in kickX and kickY. The turret's kick is added to an x
    // and y that the body's kick has already moved, so the turret recoils by the sum of both.
    if (const auto* pose = options_->vehicleMotion ? options_->vehicleMotion->pose(side, slot) : nullptr) {
        x -= pose->bodyKick * pose->kickX;
        y -= pose->bodyKick * pose->kickY;
        lift += pose->bounce;
        turretKick = {-pose->turretKick * pose->kickX, -pose->turretKick * pose->kickY};
    }
    if (view_.models()) { // it may stand on a model
        // Asked at the kicked position, and only while models are in use. The deck's height raises
        // the body and turret alike, since both use this lift.
        const float deck = view_.hook->groundOffset(world, x, y);
        lift += deck;
        look.bias = deck > 0 ? 3 : view_.hook->walkableBias(world, x, y);
    }
    // Scale and pivot are state of the card list and apply to the cards added after them. The
    // scale must be back at 1 before this method ends, or the next cards of others would be scaled
    // as infantry.
    cards.scale = traits.isInfantry ? view_.infantryScale : 1;
    cards.pivot = {x, y + 4};

    auto facing = static_cast<float>(unit.facing & 31),
         turretFacing = static_cast<float>(unit.turretFacing & 31);
    // These facings may lie between two of the 32 steps; without them the unit's own whole steps
    // are used.
    if (const auto* visual = effects_ ? effects_->unitVisual(side, slot) : nullptr) {
        facing = visual->facing;
        turretFacing = visual->turretFacing;
    }
    // What no picture shows of a facing, the picture is turned by.
    const auto rotation = [&](int art, float at) {
        // One of 32 steps is 11.25 degrees. At facing 5.25 picture 5 is chosen and the remaining
        // 0.25 turns it by about 2.8 degrees. Art with another number of facings is left unturned.
        return templates_.unitArtFacings(art) == 32 ? (at - std::round(at)) * 11.25f : 0;
    };
    if (formats::Templates::isUnitArt(traits.bodyArt)) {
        const int towards = static_cast<int>(std::round(facing));
        // The standing picture must allow for the camera's yaw step. The shadow lies on the map,
        // so its frame uses the facing alone.
        int frame = facingFrame(unit, type, towards - yawStep_), onGround = facingFrame(unit, type, towards);
        float turn = rotation(traits.bodyArt, facing);
        // Such states count on from the first picture of the animation step: state 9 takes that
        // picture itself, state 11 the one two further on.
        if (unit.animState >= kOwnFrames)
            frame = onGround = templates_.unitArtFrames[static_cast<std::size_t>(traits.bodyArt)] +
                               templates_.unitArtFacings(traits.bodyArt) * unit.animFrame + unit.animState -
                               kOwnFrames;
        // A harvester in a later animation step takes its picture from the explosion art instead.
        // Where there is no docking animation the frame chosen above stays, but it is still not
        // turned.
        if (traits.kind == game::kind::Harvester && unit.animFrame != 0) {
            turn = 0;
            if (const int docking = templates_.dockingAnimation(); docking >= 0)
                frame = onGround =
                    templates_.explosionArtFrames[static_cast<std::size_t>(docking)] + unit.animFrame;
        }
        const render::Sprite* shadow = half ? nullptr : objectSprite(onGround, colour, {'u', "unit", type});
        if (shadow && shadow->shadow)
            cards.decal(shadow, true, x - static_cast<float>(shadow->frame->x),
                        y - static_cast<float>(shadow->frame->y), -1, {Pipe::Multiply});
        cards.billboard(objectSprite(frame, colour, {'u', "unit", type}), x, y, lift, look, {}, turn);
    }
    // The turret's index leaves out animFrame, so it keeps its picture while the body's animation
    // runs.
    if (formats::Templates::isUnitArt(traits.turretArt)) {
        const int towards = static_cast<int>(std::round(turretFacing)) - yawStep_;
        const int frame = templates_.unitArtFrames[static_cast<std::size_t>(traits.turretArt)] +
                          traits.facingFrames[static_cast<std::size_t>(towards & 31)];
        // Body and turret stand at almost the same point; the extra bias keeps their depths from
        // being equal.
        look.bias += 0.5f;
        cards.billboard(objectSprite(frame, colour, {'u', "unit turret", type}), x + turretKick.x,
                        y + turretKick.y, lift, look, {}, rotation(traits.turretArt, turretFacing));
    }
    cards.scale = 1;
}

// --- Flyers ------------------------------------------------------------------------------------------------

void Scene3D::addFlyers(const game::World& world) {
    for (const game::Side& side : world.sides)
        for (const game::Unit& unit : liveUnits(side)) addFlyer(world, unit);
    // Ghosts carry a whole unit and so take the same path as live flyers, with the same tests for
    // hiding and fading.
    for (const FlyerGhosts::Ghost& ghost : ghosts.ghosts) addFlyer(world, ghost.unit);
}

void Scene3D::addFlyer(const game::World& world, const game::Unit& unit) {
    if (!(unit.flags & game::unit::Flies) || (unit.flags & game::unit::Hidden)) return;
    const int type = static_cast<int>(unit.type);
    const game::Side& side = world.sides[unit.side];
    const float x = static_cast<float>(unit.x >> 16);
    const auto missile = render::missileFlight(world, unit);
    // A missile is drawn at the y of its flight path. For everything else arc is -1, and the sign
    // is what the code below asks.
    const float y = missile ? missile->y : static_cast<float>(unit.y >> 16),
                arc = missile ? missile->above + wholeHeight(unit) : -1;

    const bool onMap = render::cellUnder(world, x, y);
    // On the map a flyer is either hidden with its cell or fully drawn. Beyond the edge flyerSeen
    // gives a gradual value, which is multiplied into the cards at the end.
    const float fade = onMap ? 1 : view_.flyerSeen(x, y);
    if (fade <= 0 || (onMap && view_.pointHidden(x, y))) return;

    const int colour = render::colourSlotOf(world, side.index);
    // A lift counts from the terrain below, so the terrain's height is taken off the missile's own
    // ground level. With arc 40, ground level 20 and terrain 12 the lift is 48, which agrees with
    // View3D::unitPoint.
    const float lift = arc >= 0 ? arc + view_.flight.groundAt(view_.terrain, x, y, wholeHeight(unit)) -
                                      view_.terrain.height(x, y)
                                : wholeHeight(unit) + view_.flight.lift(view_.terrain, unit);
    // Remembers where this flyer's cards begin, so that the last loop leaves earlier cards alone.
    const std::size_t before = cards.list.size();
    const auto cargo = [&] {
        if (!(unit.flags & kCarriesOneUnit) || arc >= 0) return;
        // Without a link from the carrier to its load, the still ticks pick one of the side's
        // deliveries, and its first type is shown.
        const int carried = side.deliveries[unit.stillTicks % side.deliveries.size()].types[0];
        // A carrier's model brings its cargo's along, where there is one.
        if (carried >= game::kUnitTypes || (view_.hasModel(unit) && view_.hook->hasUnitModel(carried)))
            return;
        // Hung 10 below the carrier, with a negative bias because both stand at the same x and y.
        cards.billboard(objectSprite(facingFrame(unit, carried, unit.facing - yawStep_), colour,
                                     {'c', "carried unit", carried}),
                        x, y, lift - 10, {Pipe::Alpha, kWhite, 0, -0.5f});
    };
    if (!view_.hasModel(unit)) {
        const Object flyer{'f', "flyer", type};
        const render::Sprite* picture =
            objectSprite(facingFrame(unit, type, unit.facing - yawStep_), colour, flyer);
        // Leaving here also skips the cargo, so a load is not seen without its carrier.
        if (!picture) return;
        // The Missile bit must be clear for a shadow. It is the flyer's own picture in black at
        // half strength, at the facing without the camera's yaw.
        if ((unit.flags & (game::unit::Missile | game::unit::Airborne)) == game::unit::Airborne) {
            if (const render::Sprite* shadow =
                    objectSprite(facingFrame(unit, type, unit.facing), colour, flyer))
                cards.decal(shadow, false, x - static_cast<float>(shadow->frame->x),
                            y - static_cast<float>(shadow->frame->y), -1, {Pipe::Alpha, {0, 0, 0, 0.5f}});
        }
        cards.billboard(picture, x, y, lift, {});
    }
    cargo();
    // Only standing cards are marked as in the air, the shadow stays a ground card, but the fade
    // applies to both.
    for (std::size_t i = before; i < cards.list.size(); ++i) {
        cards.list[i].air = cards.list[i].billboard;
        cards.list[i].color[3] *= fade;
    }
}

// --- What flies beside them --------------------------------------------------------------------------------

void Scene3D::noteAirborne(const game::World& world) {
    // Each point ages first and a unit still flying sets its own back to 0. A point without its
    // unit lasts for 24 more calls, so smoke does not drop at once when an aircraft is gone.
    for (AirPoint& point : airPoints_) ++point.age;
    for (const game::Side& side : world.sides)
        for (const game::Unit& unit : liveUnits(side)) {
            const float height = static_cast<float>(unit.z & 0xffffff) / 65536;
            // Flies covers more than one bit; the comparison accepts units that have Airborne
            // alone among them.
            if ((unit.flags & game::unit::Flies) != game::unit::Airborne || height < 10) continue;
            const std::uint32_t key = FlightSmoother::keyOf(unit);
            // The key keeps one point per unit: a known one is overwritten, a new one appended.
            auto point = std::ranges::find(airPoints_, key, &AirPoint::key);
            if (point == airPoints_.end()) point = airPoints_.insert(point, AirPoint{});
            *point = {static_cast<float>(unit.x) / 65536,
                      static_cast<float>(unit.y) / 65536,
                      height,
                      view_.flight.lift(view_.terrain, unit),
                      key,
                      0};
        }
    std::erase_if(airPoints_, [](const AirPoint& point) { return point.age > 24; });
}

// Smoke and explosions high in the air follow the aircraft that they belong to.
float Scene3D::airLiftNear(float x, float y, float height) const {
    if (height < 10) return 0;
    // The effect grows from nothing at height 10 to full at 50, so smoke rising from the ground
    // does not jump.
    const float high = clamp01((height - 10) / 40);
    float best = 0, lift = 0;
    for (const AirPoint& point : airPoints_) {
        const float distance = std::hypot(point.x - x, point.y - y);
        if (distance >= 48 || std::abs(point.height - height) > 40) continue;
        // Full weight up to 24 pixels away, none at 48. At 36 pixels and height 30 both factors
        // are 0.5, so a quarter of the aircraft's lift is used.
        const float weight = smoothstep(clamp01(2 - distance / 24)) * high;
        // The strongest point wins; lifts of several aircraft close together are not added up.
        if (weight <= best) continue;
        best = weight;
        lift = weight * point.lift;
    }
    return lift;
}

// A shot at an aircraft meets it where it is drawn.
float Scene3D::bulletLift(const game::World& world, const game::Bullet& bullet, float height) {
    float lift = 0;
    const game::Unit* target = bullet.targetSlot != game::kNoSlot
                                   ? world.unit(bullet.targetSide, static_cast<int>(bullet.targetSlot))
                                   : nullptr;
    if (target && (target->flags & game::unit::Flies) == game::unit::Airborne) {
        lift = view_.flight.lift(view_.terrain, *target);
    } else {
        // Without a flying target unit, the nearest noted aircraft within 40 pixels of the aimed
        // point lends its lift. If there is none, the lift stays 0.
        float nearest = 40;
        for (const AirPoint& point : airPoints_) {
            const float distance = std::hypot(point.x - static_cast<float>(bullet.targetX),
                                              point.y - static_cast<float>(bullet.targetY));
            if (point.height < 20 || distance >= nearest) continue;
            nearest = distance;
            lift = point.lift;
        }
    }
    // Follows the shot's own height, so it leaves a gun on the ground unshifted and has the whole
    // lift from height 50 on.
    return smoothstep(clamp01((height - 10) / 40)) * lift;
}

} // namespace vyr::render3d
