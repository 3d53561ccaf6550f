/*
 * Draws units on the ground, wrecks and flyers as sprites. For each object the code chooses a
 * frame from facing and animation, works out a position from fixed-point coordinates and ends in
 * blitUnit. Settings such as pivot, pose and wreck look are put into object_ before that call.
 * drawUnit also serves the shadow passes: silhouettePass_ decides whether it only marks the shadow
 * or draws the unit too. Flyers need two calls of drawFlyers, low and then high.
 */
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/motion.h"
#include "render/effects/effects.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render {

namespace {

// A height in 16.16 fixed point, so 20 world pixels, in the same units as unit.z.
constexpr int kLowFlight = 20 << 16; // below this, what flies is drawn first

// Drops the fraction by rounding down, also below zero: -0.5 becomes -1.
float whole(std::int32_t position) {
    return static_cast<float>(position >> 16);
}

// A facing picks one of the art's pictures; what is left over is a turn of that picture in degrees.
struct Facing {
    int picture;
    float rotation;
};

Facing splitFacing(const formats::Templates& templates, int art, float facing) {
    // Facings count 32 steps to the turn, 11.25 degrees each. 31.6 rounds to 32, which wraps to
    // picture 0 with a turn of -4.5 degrees. Art with fewer than 32 facings is not turned, as its
    // nearest picture may be far from the true direction.
    const float nearest = std::round(facing);
    return {static_cast<int>(nearest) & 31,
            templates.unitArtFacings(art) == 32 ? (facing - nearest) * 11.25f : 0};
}

} // namespace

const Sprite* MapRenderer::unitSprite(const formats::UnitTemplate& traits, int art, float facing, int colour,
                                      bool grey, float& rotation) {
    // A unit without a turret ends here as well. The caller's rotation is then left untouched.
    if (!formats::Templates::isUnitArt(art)) return nullptr;
    const Facing split = splitFacing(templates_, art, facing);
    rotation = split.rotation;
    return sprites_.get(templates_.unitArtFrames[art] + traits.facingFrames[split.picture], colour, grey);
}

// The body, which may also be marching, working or docking.
const Sprite* MapRenderer::bodySprite(const game::Unit& unit, const formats::UnitTemplate& traits,
                                      float facing, int colour, bool grey, float& rotation) {
    const int art = traits.bodyArt;
    if (!formats::Templates::isUnitArt(art)) return nullptr;
    const Facing split = splitFacing(templates_, art, facing);
    rotation = split.rotation;
    constexpr int kOwnFrames = 9; // from this state on the picture does not depend on the facing
    int frame =
        unit.animState >= kOwnFrames ? unit.animState - kOwnFrames : traits.facingFrames[split.picture];
    // Each animation step is a block of as many frames as the art has facings. With a first frame
    // of 200, 8 facings, facing frame 3 and step 2 the result is 200 + 3 + 16 = 219.
    frame += templates_.unitArtFrames[art] + templates_.unitArtFacings(art) * unit.animFrame;
    // A harvester in an animation step is docking: the frame comes from the docking animation,
    // which has no facings, so the leftover turn is dropped. Without such an animation the frame
    // worked out above stays.
    if (traits.kind == game::kind::Harvester && unit.animFrame != 0) {
        rotation = 0;
        const int docking = templates_.dockingAnimation();
        if (docking >= 0) frame = templates_.explosionArtFrames[docking] + unit.animFrame;
    }
    return sprites_.get(frame, colour, grey);
}

// Leans the unit with its vehicle's motion. Returns how far the turret is thrown back besides.
SDL_FPoint MapRenderer::poseBody(const game::Unit& unit, float x, float y, float facing,
                                 const Camera& camera) {
    // No motion in the original look, nor for a unit that has no pose; object_.pose is then left
    // alone and the turret gets no kick.
    const VehicleMotion::Pose* pose =
        vehicleMotion && !originalLook ? vehicleMotion->pose(unit.side, unit.slot) : nullptr;
    if (!pose) return {0, 0};
    constexpr float kTilt = 0.70710677f; // the view looks down at 45 degrees
    const float angle = facing * std::numbers::pi_v<float> / 16;
    const float s = std::sin(angle), c = std::cos(angle);
    // Pitch and roll are relative to the vehicle and are turned here into screen axes. At facing 0
    // the pitch goes wholly into the third value and the roll into the second; at facing 8, a
    // quarter turn, they change places. The kicks are negative because kickX and kickY point at
    // the target and the gun throws the vehicle the other way.
    object_.pose = {true,
                    -kTilt * (pose->pitch * s - pose->roll * c),
                    pose->pitch * c + pose->roll * s,
                    -pose->kickX * pose->bodyKick * camera.zoom,
                    -kTilt * pose->bounce * camera.zoom,
                    -kTilt * pose->bodyKick * pose->kickY * camera.zoom,
                    camera.screenX(x),
                    camera.screenY(y)};
    // Handed back instead of stored, because the body is drawn first and must not move with the
    // turret.
    return {-pose->kickX * pose->turretKick * camera.zoom,
            -kTilt * pose->kickY * pose->turretKick * camera.zoom};
}

void MapRenderer::drawUnit(const game::World& world, const game::Unit& unit, const Camera& camera) {
    const formats::UnitTemplate& traits = templates_.unit(unit.type);
    if (traits.kind == game::kind::Worm) return;
    const ObjectScope scope(*this);
    const int side = static_cast<int>(unit.side);
    const bool flashes = unit.flash & 2, cloaked = unit.flags & game::unit::Cloaked;
    // A cloaked unit is drawn for its own side only, half transparent.
    if (cloaked && side != viewerSide) return;
    Blend blend = Blend::Normal;
    // The order of these tests matters. In the original look a flash keeps the normal blend and
    // turns the sprite grey, even while cloaking; otherwise cloaking wins over the flash.
    if (flashes && originalLook) {
        // Drawn in grey instead.
    } else if (cloaked || unit.cloakTimer != 0) {
        blend = Blend::Half;
    } else if (flashes) {
        blend = Blend::Flash;
    }
    const bool grey = flashes && originalLook;
    const int colour = colourSlotOf(world, side);

    // Height moves the unit up the screen, so it is taken off y while both are still fixed point.
    // The original look then keeps whole pixels only.
    const std::int32_t rise = unit.y - unit.z;
    const float x = originalLook ? whole(unit.x) : static_cast<float>(unit.x) / 65536;
    const float y = originalLook ? whole(rise) : static_cast<float>(rise) / 65536;
    auto facing = static_cast<float>(unit.facing & 31),
         turretFacing = static_cast<float>(unit.turretFacing & 31);
    // The effects supply facings with fractions, which bodySprite and unitSprite turn into a
    // rotation. Without them the unit moves in whole steps of 32.
    if (const Effects::UnitVisual* visual =
            effects_ ? effects_->unitVisual(side, static_cast<int>(unit.slot)) : nullptr) {
        facing = visual->facing;
        turretFacing = visual->turretFacing;
    }

    float reach = 7;
    if (traits.isInfantry) {
        object_.unitScale = infantryScale;
        reach = infantryScale * 2.5f;
    }
    // The reach is in world pixels and grows with the zoom: 7 for vehicles, 2.5 times the scale
    // for infantry.
    object_.pivot = {true, camera.exactX(x), camera.exactY(y), reach * camera.zoom, reach * camera.zoom};
    const SDL_FPoint turretKick = poseBody(unit, x, y, facing, camera);

    float rotation = 0, turretRotation = 0;
    const Sprite* body = bodySprite(unit, traits, facing, colour, grey, rotation);
    const Sprite* turret = unitSprite(traits, traits.turretArt, turretFacing, colour, grey, turretRotation);

    // Units drawn half transparent cast no silhouette.
    if (shadowWarp_.on && shadowWarp_.silhouette > 0 && body && body->packHotspot &&
        (blend == Blend::Normal || blend == Blend::Flash)) {
        prepareSilhouette(*body, x, y, camera, traits.isInfantry);
        const bool turretToo = turret && turret->packHotspot;
        if (silhouettePass_ == SilhouettePass::Mask) {
            // Infantry whose picture is not turned and is at least three quarters as high as wide
            // counts as standing: 12 high and 16 wide just passes. It is projected as an upright
            // figure; everything else is swept along the ground, turret included.
            const bool upright = traits.isInfantry && rotation == 0 &&
                                 body->bottom - body->top >= 0.75f * (body->right - body->left);
            if (upright) {
                projectSilhouette(*body, x, y, camera, 0.8f);
            } else {
                sweepSilhouette(*body, x, y, camera, rotation);
                if (turretToo) sweepSilhouette(*turret, x, y, camera, turretRotation);
            }
        } else if (silhouettePass_ == SilhouettePass::None) {
            // A body under a vehicle gets no silhouette shadow of its own.
            if (!(unit.flags & game::unit::UnderVehicle)) drawSilhouetteShadow(*body, x, y, camera, rotation);
            if (turretToo) drawSilhouetteShadow(*turret, x, y, camera, turretRotation);
        }
        // The two kinds of shadow share the strength: a silhouette of 0.7 leaves 0.3. This has to
        // be set before blitUnit.
        object_.shadowFade = 1 - shadowWarp_.silhouette;
    }
    // The mask pass needs the shadow shapes only.
    if (silhouettePass_ == SilhouettePass::Mask) return;

    if (body) blitUnit(*body, x, y, camera, blend, rotation);
    if (!turret) return;
    // The body is already drawn, so adding the kick now moves the turret alone, on top of the pose
    // they share.
    if (object_.pose.on) {
        object_.pose.offsetX += turretKick.x;
        object_.pose.lift += turretKick.y;
    }
    blitUnit(*turret, x, y, camera, blend, turretRotation);
}

// Reads effects_ without a test, so it may be called only when effects exist.
void MapRenderer::drawHulks(const game::World& world, const Camera& camera) {
    for (const Effects::Hulk& hulk : effects_->hulks) {
        // The type is used to look up a template below, so values out of range are dropped first.
        if (hulk.type < 0 || hulk.type >= game::kUnitTypes) continue;
        const Effects::HulkLook look = effects_->hulkLook(hulk, effects_->clock);
        // Hulk positions are in world pixels, 32 to a cell. Wrecks that have all but faded or lie
        // under full shroud are left out.
        if (look.alpha <= 0.01f ||
            (shroudOn && isShrouded(world, static_cast<int>(hulk.x / 32), static_cast<int>(hulk.y / 32))))
            continue;
        const ObjectScope scope(*this);
        object_.wreck = {look.brightness, look.ember, look.alpha};
        object_.pivot = {true, camera.exactX(hulk.x), camera.exactY(hulk.y), 7 * camera.zoom,
                         7 * camera.zoom};
        const formats::UnitTemplate& traits = templates_.unit(hulk.type);
        float rotation = 0;
        if (const Sprite* body =
                unitSprite(traits, traits.bodyArt, hulk.facing, hulk.colour, false, rotation))
            blitUnit(*body, hulk.x, hulk.y, camera, Blend::Wreck, rotation);
        // Sharing rotation with the body does no harm: unitSprite sets it anew before it returns a
        // sprite.
        if (const Sprite* turret =
                unitSprite(traits, traits.turretArt, hulk.turretFacing, hulk.colour, false, rotation))
            blitUnit(*turret, hulk.x, hulk.y, camera, Blend::Wreck, rotation);
    }
}

// What is in the air, low or high. The low pass first draws the shadows on the ground and carried units.
void MapRenderer::drawFlyers(const game::World& world, const Camera& camera, bool high) {
    // Flyers use the stored facing in whole steps, so there is no leftover turn to hand back.
    const auto picture = [&](const game::Unit& flyer, std::uint32_t type, int colour) -> const Sprite* {
        const formats::UnitTemplate& traits = templates_.unit(type);
        const int art = traits.bodyArt;
        if (!formats::Templates::isUnitArt(art)) return nullptr;
        return sprites_.get(templates_.unitArtFrames[art] + traits.facingFrames[flyer.facing & 31] +
                                templates_.unitArtFacings(art) * flyer.animFrame,
                            colour);
    };
    // The point under the unit, with no height taken off; shadows go there, and pictures are moved
    // up from it.
    const auto ground = [&](const game::Unit& unit) {
        return SDL_FPoint{originalLook ? whole(unit.x) : static_cast<float>(unit.x) / 65536,
                          originalLook ? whole(unit.y) : static_cast<float>(unit.y) / 65536};
    };

    if (!high) {
        for (const game::Side& side : world.sides) {
            const int colour = colourSlotOf(world, side.index);
            for (const game::Unit& unit : liveUnits(side)) {
                const SDL_FPoint at = ground(unit);
                // A high flyer can be outside the view while the ground below it is inside, so
                // either place is enough to keep it.
                if (!(unit.flags & (game::unit::Airborne | game::unit::Carried)) ||
                    (unit.flags & game::unit::Hidden) ||
                    (!nearView(unit, camera) && !nearView(at.x, at.y, 96, camera))) // its shadow may be
                    continue;
                const float height = whole(unit.z);
                const Sprite* sprite = picture(unit, unit.type, colour);
                flyersDrawn_ = true;
                // A flyer leaves its shadow on the ground. Missiles and carried units that are not
                // airborne get their picture at their height instead.
                if (sprite && (unit.flags & game::unit::Airborne) && !(unit.flags & game::unit::Missile)) {
                    blitUnit(*sprite, at.x, at.y, camera, Blend::Shadow);
                } else if (sprite) {
                    blitUnit(*sprite, at.x, at.y - height, camera);
                }
                if (!(unit.flags & game::unit::ShowsCargo)) continue;
                // The carrier's tick count picks one of the deliveries, wrapped to their number,
                // and the first type in it is shown. A value outside the unit types means no cargo
                // picture.
                const std::uint32_t cargo =
                    side.deliveries[unit.stillTicks % side.deliveries.size()].types[0];
                const Sprite* below = cargo < game::kUnitTypes ? picture(unit, cargo, colour) : nullptr;
                // The cargo hangs 10 pixels below its carrier and uses the carrier's facing and
                // animation step. At height 30 it is drawn 20 above the ground.
                if (below) blitUnit(*below, at.x, at.y - (height - 10), camera);
            }
        }
    }
    for (const game::Side& side : world.sides) {
        const int colour = colourSlotOf(world, side.index);
        for (const game::Unit& unit : liveUnits(side)) {
            // Comparing with high puts each flyer into exactly one of the two passes. A height of
            // exactly 20 belongs to the high one.
            if (!(unit.flags & game::unit::Airborne) || (unit.flags & game::unit::Hidden) ||
                (unit.z >= kLowFlight) != high || !nearView(unit, camera))
                continue;
            const SDL_FPoint at = ground(unit);
            // Cleared for each flyer, so that the test after the drawing speaks of this one and
            // not of the last.
            flyerCoverHit_ = false;
            if (const Sprite* sprite = picture(unit, unit.type, colour))
                blitUnit(*sprite, at.x, at.y - whole(unit.z), camera);
            flyersDrawn_ = true;
            // With the cover on, the selection is shown only for a flyer that hit it.
            if (!originalLook && unit.selected && (!flyerCoverOn_ || flyerCoverHit_))
                drawSelection(unit, camera);
        }
    }
}

} // namespace vyr::render
