// Wrecks as models. Each keeps the place and pose in which its unit was drawn last; what it does from there
// on is told by Wrecks::pose.
#include "formats/data/templates.h"
#include "render/battlefield/map_renderer.h"
#include "render/cells.h"
#include "render3d/core/view3d.h"
#include "render3d/effects/wrecks.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/transforms.h"
#include "render3d/models/unit_pose.h"

#include <algorithm>
#include <cmath>

namespace vyr::render3d {

// Once for each wreck; `unit` is the dead one while it is still there, else null.
void ModelRenderer::poseWreck(const ModelFrame& frame, Wrecks::Hulk& hulk, const game::Unit* unit) {
    // Set first, so that a wreck without a model is not tried again in each frame.
    hulk.posed = true;
    const int index = library_->unitModel[static_cast<std::size_t>(hulk.type)];
    if (!uploaded(index)) {
        hulk.life = 0;
        return;
    }
    const GpuModel& model = models_[static_cast<std::size_t>(index)];
    const Vec3 pivot = library_->models[static_cast<std::size_t>(index)].turretPivot;
    const Terrain& terrain = frame.view->terrain;
    // What hung below a carrier is known by that carrier.
    const bool itself = unit && static_cast<int>(unit->type) == hulk.type;

    // These stand for cargo or a unit already gone; a dead unit of the same type supplies its own
    // below.
    Facings facings{static_cast<float>(hulk.facing), static_cast<float>(hulk.turretFacing)};
    if (itself)
        facings = facingsOf(*unit, hulk.type);
    else if (!formats::Templates::isUnitArt(library_->templates.unit(hulk.type).turretArt))
        facings.turret = facings.body;
    // Only the turret's turn against the hull: body 8 and turret 12 leave 4 steps about the pivot.
    // The hull's matrix is put in front of it later.
    hulk.turretLocal = turnedTurret(Mat4::identity(), pivot, (facings.turret - facings.body) * kFacing);

    // The low 24 bits hold the height with 16 fraction bits: 0x280000 is 40.
    const float height = hulk.crashing && unit ? static_cast<float>(unit->z & 0xffffff) / 65536 : 0;
    Placed place;
    if (itself && placeUnit(terrain, *frame.world, *unit, hulk.type, height, hulk.crashing, place)) {
        hulk.model = place.model;
        hulk.turret = place.turret;
        if (hulk.crashing) {
            hulk.from = place.at;
            // Clip, mesh and time are frozen here for addCrashing, which has no unit to ask.
            const UnitPose pose = unitPose(*library_, *unit, hulk.type, index, tickPhase_);
            hulk.animClip = pose.anim;
            hulk.animVariant = pose.mesh;
            hulk.animTime = pose.seconds;
        }
    } else {
        // Without the unit a crash begins at the `from` already in the wreck; one on the ground is
        // laid on the slope at its x and z.
        const Mat4 at = hulk.crashing ? moved(hulk.from)
                                      : moved({hulk.x, terrain.height(hulk.x, hulk.z), hulk.z}) *
                                            slopeAt(terrain, hulk.x, hulk.z);
        hulk.model = at * yawed(facings.body * kFacing);
        hulk.turret = hulk.model * hulk.turretLocal;
    }
    // A crash must not end above where it began: a `from` of 20 and a `to` of 30 give 20.
    hulk.to.y = std::min(hulk.from.y, hulk.to.y);
    // The pivot in the world, about which addStanding turns the turret.
    hulk.mount = formats::transformPoint(hulk.model, pivot);
    hulk.mountHeight = pivot.y;
    hulk.size = std::max(model.top, 4.0f);
    // addCrashing draws the wreck in one piece, so no turret is split off there.
    hulk.hasTurret = !hulk.crashing && !model.turret.empty();
    hulk.tint = colourOf(render::colourSlotOf(*frame.world, hulk.side));
}

void ModelRenderer::addWrecks(const ModelFrame& frame) {
    for (Wrecks::Hulk& hulk : wrecks_->hulks) {
        if (!hulk.active) continue;
        if (!hulk.posed) poseWreck(frame, hulk, nullptr);
        const int index = library_->unitModel[static_cast<std::size_t>(hulk.type)];
        // Aircraft are also seen to crash beyond the map.
        const bool onMap = render::cellUnder(*frame.world, hulk.x, hulk.z);
        // pointHidden is asked only for wrecks on the map. Life is also 0 where poseWreck found no
        // model.
        if (!uploaded(index) || hulk.life <= 0 || (onMap && frame.view->pointHidden(hulk.x, hulk.z)))
            continue;
        const Wrecks::HulkPose pose = Wrecks::pose(hulk);
        const Vec3 at = hulk.crashing ? pose.at : Vec3{hulk.model[12], hulk.model[13], hulk.model[14]};
        if (!frame.view->camera.sees(at, models_[static_cast<std::size_t>(index)].reach, 400)) continue;
        if (hulk.crashing)
            addCrashing(frame, hulk, pose, index);
        else
            addStanding(frame, hulk, pose, index);
    }
}

// What all parts of a wreck share; `fade` is the share of this one that has crumbled.
ModelRenderer::Draw ModelRenderer::wreckDraw(const ModelFrame& frame, const Wrecks::Hulk& hulk,
                                             const Wrecks::HulkPose& pose, int index, Vec3 ground,
                                             float fade) const {
    Draw draw;
    draw.model = index;
    draw.blob = moved(ground + Vec3{0, 0.6f, 0});
    draw.ground[3] = ground.y;
    draw.house = hulk.tint;
    draw.alpha = fade > 0.35f ? 0.999f : 1;
    draw.charred = pose.charring;
    // One field for two things: a part 40 percent crumbled stores -0.4, while one that has not
    // begun to crumble stores its embers.
    draw.ember = fade > 0 ? -fade : pose.embers;
    draw.simplified = smallOnScreen(frame, index, ground);
    return draw;
}

void ModelRenderer::addStanding(const ModelFrame& frame, const Wrecks::Hulk& hulk,
                                const Wrecks::HulkPose& pose, int index) {
    constexpr float kGone = 0.999f;
    const Vec3 at{hulk.model[12], hulk.model[13], hulk.model[14]};
    if (pose.fade < kGone) {
        Draw draw = wreckDraw(frame, hulk, pose, index, at, pose.fade);
        // The lift stands on the left and goes straight up; the tilts stand on the right and
        // follow the hull's own axes.
        draw.world = draw.turret =
            moved({0, pose.lift, 0}) * hulk.model * rolled(pose.tilt[0]) * pitched(pose.tilt[1]);
        draw.parts = Draw::Hull;
        draws_.push_back(draw);
    }
    if (hulk.hasTurret && pose.turretFade < kGone) {
        Draw draw = wreckDraw(frame, hulk, pose, index, at, pose.turretFade);
        // Read from the right: the turret as last drawn, its mount moved to the origin, twisted,
        // spun, then put back with the offset. With no offset and no turn, hulk.turret comes out
        // as it was.
        draw.world = draw.turret = moved(hulk.mount + pose.turretOffset) *
                                   turnedAbout(pose.turretAxis, pose.turretSpin) * yawed(pose.turretTwist) *
                                   moved(hulk.mount * -1) * hulk.turret;
        draw.parts = Draw::Turret;
        draws_.push_back(draw);
    }
}

// Turns about its middle in the air, and settles onto the slope where it lands.
void ModelRenderer::addCrashing(const ModelFrame& frame, const Wrecks::Hulk& hulk,
                                const Wrecks::HulkPose& pose, int index) {
    if (pose.fade >= 0.999f) return;
    const Terrain& terrain = frame.view->terrain;
    Mat4 heading = hulk.model;
    // Only the turn is kept; pose.at supplies the position, which would otherwise count twice.
    heading[12] = heading[13] = heading[14] = 0;
    Draw draw = wreckDraw(frame, hulk, pose, index,
                          {pose.at.x, terrain.height(pose.at.x, pose.at.z), pose.at.z}, pose.fade);
    // Tilts about a point pose.pivot above the model's origin. The slope comes in only once the
    // wreck no longer falls.
    draw.world = moved(pose.at + Vec3{0, pose.lift, 0}) *
                 (pose.falling ? Mat4::identity() : slopeAt(terrain, pose.at.x, pose.at.z)) *
                 yawed(pose.yaw) * heading * moved({0, pose.pivot, 0}) * rolled(pose.tilt[0]) *
                 pitched(pose.tilt[1]) * moved({0, -pose.pivot, 0});
    draw.turret = draw.world * hulk.turretLocal;
    draw.joints = jointsOf(index, hulk.animClip, hulk.animTime);
    draw.pose = meshOf(models_[static_cast<std::size_t>(index)], hulk.animVariant);
    // A mesh chosen by meshOf rules out the simplified model; only a negative index leaves it
    // allowed.
    draw.simplified = draw.simplified && draw.pose < 0;
    draws_.push_back(draw);
}

} // namespace vyr::render3d
