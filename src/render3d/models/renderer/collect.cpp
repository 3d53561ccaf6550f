// The frame's list of models: what the player can see of the world, placed, posed and coloured.
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/building_state.h"
#include "render/battlefield/buildup.h"
#include "render/battlefield/map_renderer.h"
#include "render/battlefield/motion.h"
#include "render/battlefield/scene_lights.h"
#include "render3d/core/switches.h"
#include "render3d/core/view3d.h"
#include "render3d/models/console_light.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/transforms.h"
#include "render3d/models/skinning.h"
#include "render3d/models/unit_pose.h"
#include "render3d/models/wing_beat.h"
#include "render3d/terrain/value_noise.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

namespace vyr::render3d {

namespace {

constexpr float kFlash = 0.43f;
constexpr int kMostWalkIds = 254; // the stencil's last number marks shadows

// For pictures of the running gear: as if every vehicle had driven and turned this much further.
std::array<float, 2> gearTest() {
    // Zeros stay where the text gives no number, so "10" alone adds travel and no turn.
    std::array<float, 2> moved{};
    const std::string text(switchText("VYR_GEAR_ODO"));
    std::sscanf(text.c_str(), "%f,%f", &moved[0], &moved[1]);
    return moved;
}

} // namespace

// Buildings go first: linkToBuilding looks through `walkBuildings_` and writes into building draws
// already in `draws_`, so a unit collected earlier would find no floor to stand on. Both the walk
// list and the id counter start afresh here, since they refer to places in this frame's list.
void ModelRenderer::collect(const ModelFrame& frame) {
    const game::World& world = *frame.world;
    walkBuildings_.clear();
    walkIds_ = 0;
    flyerFloors_.clear();
    updateSettled(world);
    life_.beginFrame(world, frame.dt, frame.night);
    moveFlyers(frame);
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side)) addBuilding(frame, building);
    for (const game::Side& side : world.sides)
        for (const game::Unit& unit : liveUnits(side)) {
            if (unit.flags & game::unit::Hidden) continue;
            if (wrecks_ && unit.state == game::UnitState::Dead) {
                // A dead unit that left a hulk is shown through the hulk, not as a unit. The
                // `posed` test keeps a hulk that has its pose from being posed again, and the
                // `continue` skips the ordinary draw either way.
                if (Wrecks::Hulk* hulk =
                        wrecks_->owner(static_cast<int>(unit.side), static_cast<int>(unit.slot))) {
                    if (hulk->crashing && !hulk->posed) noteFloor(frame, unit);
                    if (!hulk->posed) poseWreck(frame, *hulk, &unit);
                    continue;
                }
            }
            if (unit.flags & game::unit::Flies) {
                addFlyer(frame, unit, false);
            } else if (!hidesUnits() && !frame.view->cellHidden(unit.cellX, unit.cellY)) {
                const std::size_t first = draws_.size();
                // Positions are fixed point with 16 fraction bits, so the shift leaves whole
                // pixels of height.
                addUnit(frame, unit, static_cast<int>(unit.type), static_cast<float>(unit.z >> 16), false, 1);
                // addUnit adds nothing for a unit that is out of view or cloaked, so the size is
                // compared before the first new draw is touched.
                if (draws_.size() > first) linkToBuilding(unit, draws_[first]);
            }
        }
    for (const FlyerGhosts::Ghost& ghost : *frame.ghosts) addFlyer(frame, ghost.unit, true);
    if (wrecks_ && wrecks_->count > 0) addWrecks(frame);
    if (hasCrateModel()) addCrates(frame);
}

// --- Buildings ---------------------------------------------------------------------------------------------

void ModelRenderer::addBuilding(const ModelFrame& frame, const game::Building& building) {
    using namespace game::building;
    // Read once for the whole run. Burning out is on unless its switch starts with 0, and turning
    // building life off turns it off as well.
    static const bool lifeless = isOne("VYR_BUILDING_LIFE_OFF"),
                      burnsOut = !lifeless && !switchText("VYR_BUILDING_DEATH_FADE").starts_with('0');
    const game::World& world = *frame.world;
    const int index = library_->modelOf(building, &world), side = static_cast<int>(building.side);
    Placed place;
    if (!uploaded(index) || frame.view->buildingHidden(building) ||
        !placeBuilding(frame.view->terrain, building, place))
        return;
    const Vec3 at{place.model[12], place.ground, place.model[14]};
    const GpuModel& model = models_[static_cast<std::size_t>(index)];
    if (!frame.view->camera.sees(at, model.reach, 600)) return;
    const formats::BuildingTemplate& traits = library_->templates.building(static_cast<int>(building.type));

    Draw draw;
    draw.model = index;
    draw.world = place.model;
    draw.turret = place.turret;
    draw.blob = moved(at + Vec3{0, 0.6f, 0});
    draw.ground[3] = place.ground;
    colour(draw, render::colourSlotOf(world, side), true, render::isDamaged(building, traits));
    // The second bit of the counter makes the flash blink: 2, 3, 6 and 7 light the building, 0, 1,
    // 4 and 5 do not.
    draw.flash = building.flash & 2 ? kFlash : 0;
    draw.dustBand = std::clamp(0.15f * model.top, 3.0f, 12.0f);
    if (model.glows)
        draw.glow = 1.6f * render::buildingGlow(world, library_->templates, side,
                                                static_cast<int>(building.slot), frame.night, frame.seconds,
                                                true, buildingGlowBlink(static_cast<int>(building.type)));

    const float height = std::max(model.top, 2.0f);
    // At most one way of arriving is applied: assembly, then dropping in, then the plain build-up.
    // A settled building leaves the chain early, so the later effects cannot start on it. The 1
    // added to the progress keeps a beginning assembly, at 0, apart from none at all.
    const float built = arrivalProgress(building, Assemble);
    if (built >= 0) {
        draw.assembly = 1 + built;
        // The lights come on in the last 16 percent of the assembly: at 0.92 the ramp is halfway
        // and the glow is at half strength.
        draw.glow *= smoothstep(clamp01((built - 0.84f) / 0.16f));
    } else if (built == kSettled) {
        // It is shown as it will be.
    } else if (const float dropped = arrivalProgress(building, DropIn); dropped >= 0) {
        const render::DropInPose pose = render::dropInPose(dropped, false, 0);
        draw.unfolding = 1 + pose.unfolded;
        draw.height = height;
        draw.glow *= pose.finish;
    } else if (const float risen = render::buildupProgress(library_->templates, building, tickPhase_);
               risen >= 0) {
        // The cutting height climbs with the progress: a model 21 high on ground 0 is cut at 12.25
        // when half built.
        draw.cut = (height - 1) * risen + place.ground + 2.25f;
        // The band is 4 wide for most of the rise and narrows within the first and last twelfth.
        // The small addition keeps its width above zero at both ends.
        draw.cutBand = 4 * clamp01(12 * std::min(risen, 1 - risen)) + 0.001f;
        // Wrapped before it is narrowed to float, so the value stays below 3 however long the
        // clock has run.
        draw.drift = static_cast<float>(std::fmod(6 * frame.seconds, 3));
        draw.shadowScale = std::max(risen, 0.02f);
    }
    if (burnsOut && building.state == game::UnitState::Dead && building.deathTimer >= 2 &&
        building.deathTimer <= 30) {
        // It burns out, sinks into its ground and crumbles, finished or not.
        const float gone = clamp01(1 - (static_cast<float>(building.deathTimer) + 1 - tickPhase_) / 31),
                    crumbled = smoothstep(clamp01((gone - 0.4f) / 0.55f)),
                    left = 1 - 0.9f * smoothstep(clamp01((gone - 0.35f) / 0.6f));
        draw.charred = smoothstep(clamp01(gone / 0.4f));
        // One field carries two stages: a positive value is the fading fire, a negative one the
        // crumbling, which starts at 40 percent.
        draw.ember = crumbled > 0 ? -crumbled : 0.7f * (1 - gone);
        draw.glow *= 1 - smoothstep(clamp01(2 * gone));
        if (crumbled > 0.55f) draw.alpha = 0.999f;
        // Squashes the height towards the ground line and leaves that line in place: with ground
        // 10 and `left` 0.5, height 10 stays 10 and height 30 becomes 20. Multiplying from the
        // left applies this after the building has been placed.
        Mat4 sunk = Mat4::identity();
        sunk[5] = left;
        sunk[13] = place.ground * (1 - left);
        draw.world = sunk * draw.world;
        draw.turret = sunk * draw.turret;
    }

    const auto slot = static_cast<std::size_t>(index);
    // A model with a dish of its own does not show the pictures' dish.
    if (const int pose = life_.hasDish(slot) ? -1 : buildingPose(world, building, index); pose >= 0) {
        // Poses lie 24 to the second in the animation made of them, so pose 12 is found at 0.5
        // seconds.
        draw.joints = jointsOf(index, library_->animInfo[slot].poseAnim, static_cast<float>(pose) / 24);
        draw.pose = meshOf(model, pose);
    }
    const bool changing = (building.flags & (BuildingUp | Selling)) || draw.ember != 0;
    float sway = 0;
    // Asked even when a picture pose has set the joints, because the call also yields the turret's
    // sway. Its joints are used below only if the pictures gave none.
    const int moving = lifeless || animationOff()
                           ? -1
                           : life_.pose(world, building, library_->models[slot], slot, changing,
                                        !model.turret.empty() && turnsTurret(traits), palette_, sway);
    if (draw.joints < 0) draw.joints = moving;
    if (sway != 0) draw.turret = turnedTurret(draw.turret, library_->models[slot].turretPivot, sway);
    // A pose with a mesh of its own rules out the simpler version, here and for units.
    draw.simplified = draw.pose < 0 && smallOnScreen(frame, index, at);
    if (const std::uint16_t mask = pipes_[Walk] ? walkMask(static_cast<int>(building.type)) : 0) {
        draw.walk = {32 * static_cast<float>(building.cellX), 32 * static_cast<float>(building.cellY),
                     static_cast<float>(mask), place.ground + 1.25f};
        // Stores the place that this draw is about to take, so it must come before the push_back.
        walkBuildings_.push_back({building.cellX, building.cellY, mask, draws_.size()});
    }
    draws_.push_back(draw);
}

// A unit on a building is drawn over the building's floor and under nothing of its roof.
void ModelRenderer::linkToBuilding(const game::Unit& unit, Draw& draw) {
    // The unit's own point is tried first, then points 8 pixels around it, so a unit just beside
    // the floor is linked too: at pixel 62 it stands in cell 1, but 70 falls in cell 2.
    constexpr std::array<std::array<int, 2>, 9> kNear{
        {{0, 0}, {0, -8}, {0, 8}, {-8, 0}, {-8, -8}, {-8, 8}, {8, 0}, {8, -8}, {8, 8}}};
    for (const auto& [x, y] : kNear) {
        const int cx = ((unit.x >> 16) + x) >> 5, cy = ((unit.y >> 16) + y) >> 5;
        for (const WalkBuilding& building : walkBuildings_) {
            const int dx = cx - building.cellX, dy = cy - building.cellY;
            // The mask covers 4 by 4 cells from the building's corner, one bit a cell, row by row:
            // the cell 2 east and 1 south is bit 6. The range test must come first, or a
            // neighbouring cell would read the bit of another row.
            if (dx < 0 || dy < 0 || dx > 3 || dy > 3 || !(building.mask >> (4 * dy + dx) & 1)) continue;
            int& id = draws_[building.draw].walkId;
            // A building gets its number when the first unit steps on it; later units share it.
            // Once the numbers have run out, further buildings and their units stay at 0.
            if (id == 0 && walkIds_ < kMostWalkIds) id = ++walkIds_;
            draw.walkId = id;
            return;
        }
    }
}

// --- Units -------------------------------------------------------------------------------------------------

void ModelRenderer::addUnit(const ModelFrame& frame, const game::Unit& unit, int type, float lift, bool flyer,
                            float fade) {
    const game::World& world = *frame.world;
    Placed place;
    const bool cloaked = unit.flags & game::unit::Cloaked;
    // Comes before the early returns, so it also runs for soldiers that end up not being drawn.
    turnSoldier(unit, type);
    // Cloaked units of other sides are left out entirely; the viewer's own are drawn at half
    // strength further down.
    if ((cloaked && static_cast<int>(unit.side) != frame.view->viewerSide) ||
        !placeUnit(frame.view->terrain, world, unit, type, lift, flyer, place))
        return;
    const int index = library_->unitModel[static_cast<std::size_t>(type)];
    const GpuModel& model = models_[static_cast<std::size_t>(index)];
    if (!frame.view->camera.sees(place.at, model.reach, 400)) return;
    // A flyer's shadow lies on the terrain beneath it; for others the lift is taken off again to
    // find the ground.
    const float ground = flyer ? frame.view->terrain.height(place.at.x, place.at.z) : place.at.y - lift;

    Draw draw;
    draw.model = index;
    draw.world = place.model;
    draw.turret = place.turret;
    draw.blob = moved({place.at.x, ground + 0.6f, place.at.z}) * place.tilt *
                yawed(facingsOf(unit, type).body * kFacing);
    // The tilt's second column is the ground's normal. With the dot product it describes the plane
    // under the unit; on flat ground the normal is 0, 1, 0 and the last number is simply the
    // ground's height, which is what buildings store there.
    const Vec3 normal{place.tilt[4], place.tilt[5], place.tilt[6]};
    draw.ground = {normal.x, normal.y, normal.z, formats::dot(normal, {place.at.x, ground, place.at.z})};
    colour(draw, render::colourSlotOf(world, static_cast<int>(unit.side)), false, false);
    draw.flash = unit.flash & 2 ? kFlash : 0;
    draw.alpha = fade * (cloaked || unit.cloakTimer > 0 ? 0.5f : 1);
    draw.air = flyer;
    if (!flyer) draw.dustBand = std::clamp(0.15f * model.top, 2.5f, 6.0f);
    const UnitPose pose = unitPose(*library_, unit, type, index, tickPhase_);
    draw.alpha *= pose.alpha;
    draw.joints = jointsOf(index, pose.anim, pose.seconds);
    draw.pose = meshOf(model, pose.mesh);
    // Must come before the tests of `draw.pose` below: flapping wings set a mesh pose and drop the
    // joints, which also rules out the simpler version.
    const bool beats = beatWings(unit, type, draw);
    if (!flyer && draw.pose < 0 && !library_->templates.unit(type).isInfantry) {
        const Driven& driven = drivenBy(unit, place);
        // An animation of the model's own goes before rolling wheels, so wheels are posed only
        // when no joints were set.
        if (draw.joints < 0) draw.joints = wheelJoints(index, driven.way, driven.turned);
        static const std::array<float, 2> moved = gearTest();
        draw.drive = {1, driven.way + moved[0], driven.turned + moved[1]};
    }
    draw.simplified = draw.pose < 0 && smallOnScreen(frame, index, place.at);
    draws_.push_back(draw);
    if (!beats) return;
    // The solid draw is already in the list, so the same one is reused for two faint copies of the
    // hull, at the two ends of the beat. An end without a mesh is skipped.
    draw.alpha *= 0.22f;
    draw.parts = Draw::Hull;
    const int blur = library_->animInfo[static_cast<std::size_t>(index)].wingBlur;
    for (const int end : {blur, blur + 1}) {
        draw.pose = meshOf(model, end);
        if (draw.pose >= 0) draws_.push_back(draw);
    }
}

// Vehicles that drive in curves count their way themselves.
const ModelRenderer::Driven& ModelRenderer::drivenBy(const game::Unit& unit, const Placed& place) {
    constexpr float kJump = 48; // world pixels in a frame: not driven but put there
    // Keeps the table from growing without limit; the ways then start again from zero. It is
    // cleared before the lookup because the reference found there is handed out.
    if (driven_.size() > 4096) driven_.clear();
    Driven& driven = driven_[unit.side << 16 | unit.slot];
    const auto type = static_cast<int>(unit.type);
    if (const auto* counted =
            drive_ ? drive_->out(static_cast<int>(unit.side), static_cast<int>(unit.slot)) : nullptr) {
        driven = {counted->travel, counted->turnTotal * kFacing};
        return driven;
    }
    const float heading = facingsOf(unit, type).body * kFacing, dx = place.at.x - driven.x,
                dz = place.at.z - driven.z;
    // A slot can pass to a unit of another type, and a unit can be put somewhere else; neither
    // adds to the way. The position is still stored below, so the next frame measures from the new
    // place.
    if (driven.type == type && std::hypot(dx, dz) < kJump) {
        // The step is projected on the heading: at heading 0 a move of -5 in z adds 5, backing up
        // subtracts, and sliding sideways adds nothing.
        driven.way += dx * std::sin(heading) - dz * std::cos(heading);
        // A full turn is 32 facings, and the remainder takes the shorter way round: from facing 31
        // to 1 is +2, not -30.
        driven.turned += std::remainder(heading - driven.heading, 32 * kFacing);
    }
    driven.x = place.at.x;
    driven.z = place.at.z;
    driven.heading = heading;
    driven.type = type;
    return driven;
}

// Flapping wings: their pose now, and the draw is solid. Both ends of the beat shimmer through.
bool ModelRenderer::beatWings(const game::Unit& unit, int type, Draw& draw) const {
    const ModelLibrary::AnimInfo& info = library_->animInfo[static_cast<std::size_t>(draw.model)];
    if (info.wingBeat < 0 || !flyerMotion || type != static_cast<int>(unit.type) || !flyerOf(unit))
        return false;
    // The slot shifts the rate by up to 5 percent either way, so it runs from 12.35 to 13.65. Slot
    // 1 gives 37 % 11 = 4 and thus 12.87. The slot also offsets the start of the beat, which keeps
    // a flock from flapping in step.
    const double rate = 13 * (1 + (unit.slot * 37 % 11 / 5.0 - 1) * 0.05); // beats a second
    const double beat = unit.slot * 0.618034 + rate * clock_;
    // A fraction close to 1 rounds up to kWingBeats itself, one past the last pose; the modulo
    // brings it back to the first.
    const int pose =
        info.wingBeat + static_cast<int>(std::lround((beat - std::floor(beat)) * kWingBeats)) % kWingBeats;
    if (meshOf(models_[static_cast<std::size_t>(draw.model)], pose) < 0) return false;
    draw.pose = pose;
    draw.joints = -1;
    return true;
}

// --- Crates ------------------------------------------------------------------------------------------------

void ModelRenderer::addCrates(const ModelFrame& frame) {
    constexpr std::array<std::array<float, 3>, 4> kTints{
        {{0.2f, 0.66f, 0.7f}, {0.85f, 0.24f, 0.2f}, {0.5f, 0.68f, 0.26f}, {0.68f, 0.3f, 0.74f}}};
    const float clock = static_cast<float>(SDL_GetTicks()) * 0.001f;
    for (const game::Crate& crate : frame.world->crates) {
        // The stage picks the tint below, so one beyond the table must be turned away here.
        if (!crate.active || crate.type >= game::CrateType::BloomSeed || crate.stage >= kTints.size() ||
            frame.view->cellHidden(crate.x, crate.y))
            continue;
        const float x = 32 * static_cast<float>(crate.x) + 16, z = 32 * static_cast<float>(crate.y) + 16,
                    ground = frame.view->terrain.height(x, z);
        if (!frame.view->camera.sees({x, 0, z}, 0, 200)) continue;
        // Turn and bobbing phase come from the cell alone, so a crate keeps them from frame to
        // frame with nothing stored. The turn stays within a quarter radian either way, and the
        // phase spans a full circle.
        const std::uint32_t hash =
            static_cast<std::uint32_t>(crate.x) * 73856093u ^ static_cast<std::uint32_t>(crate.y) * 19349663u;
        const float turn = (static_cast<float>(hash % 1000) / 1000 - 0.5f) / 2,
                    phase = static_cast<float>((hash >> 10) % 628) / 100;
        Draw draw;
        draw.model = library_->crateModel;
        // The crate floats between 0.5 and 2.7 above the ground, while its blob below stays put.
        draw.world = draw.turret =
            moved({x, ground + 1.6f + 1.1f * std::sin(2.2f * clock + phase), z}) * yawed(turn);
        draw.blob = moved({x, ground + 0.6f, z}) * yawed(turn);
        draw.ground[3] = ground;
        draw.house = kTints[crate.stage];
        draws_.push_back(draw);
    }
}

// --- Shared ------------------------------------------------------------------------------------------------

std::array<float, 3> ModelRenderer::colourOf(int slot) const {
    // The lowest byte becomes the first channel: 0xff8000 gives 0, about 0.5 and 1.
    const std::uint32_t colour = colours_[static_cast<std::size_t>(std::clamp(slot, 0, 15))][8];
    const auto channel = [&](int shift) { return static_cast<float>(colour >> shift & 255) / 255; };
    return {channel(0), channel(8), channel(16)};
}

void ModelRenderer::colour(Draw& draw, int slot, bool building, bool damaged) const {
    draw.house = colourOf(slot);
    if (!models_[static_cast<std::size_t>(draw.model)].consoleLit) return;
    // Reads the plain house colour set above and then replaces it, so that order matters.
    const ConsoleLight light = consoleLight(library_->models[static_cast<std::size_t>(draw.model)], slot,
                                            draw.house, building, damaged);
    draw.house = light.house;
    draw.consoleAmbient = {light.ambient[0], light.ambient[1], light.ambient[2], 1};
}

// A model with a simpler version shows it from afar.
bool ModelRenderer::smallOnScreen(const ModelFrame& frame, int model, Vec3 at) const {
    static const float cellOnScreen =
        isSet("VYR_MODEL_LOD") ? std::strtof(switchText("VYR_MODEL_LOD").data(), nullptr) : 44;
    // Compares the size of a 32-pixel cell on screen with the limit. With 44, a scale of 1.3 gives
    // 41.6 and the simpler version; 1.5 gives 48 and the full one.
    return models_[static_cast<std::size_t>(model)].simplified &&
           32 * frame.view->pixelsPerWorldPixel(at) < cellOnScreen;
}

bool ModelRenderer::animationOff() {
    static const bool off = isOne("VYR_ANIM_OFF");
    return off;
}

// The pose's number when it has a mesh of its own, else -1.
int ModelRenderer::meshOf(const GpuModel& model, int pose) {
    const auto at = static_cast<std::size_t>(pose);
    return pose >= 0 && at < model.poses.size() && !model.poses[at].empty() ? pose : -1;
}

// The joints of a model at a moment, which all models in that pose share; -1 for none.
int ModelRenderer::jointsOf(int model, int animation, float seconds) {
    const Model3D::Skeleton& skeleton = library_->models[static_cast<std::size_t>(model)].skeleton;
    if (animation < 0 || skeleton.nodes.empty() || animationOff()) return -1;
    // Packs the model, the animation and the time into one number, 20 bits each for the last two.
    // Time is counted in steps of 1/1536 second, so the 24ths used by building poses fall on whole
    // steps, 64 apart. The mask wraps times beyond about 682 seconds.
    const std::uint64_t key =
        static_cast<std::uint64_t>(model) << 40 | static_cast<std::uint64_t>(animation) << 20 |
        (static_cast<std::uint64_t>(std::lround(std::max(seconds, 0.0f) * 1536)) & 0xfffff);
    // The value is the first matrix's place in the palette, at 16 floats a matrix: with 480 floats
    // present it is 30. It is worked out before the insertion below, and a new key must be
    // followed by that insertion or its place would point at other joints.
    const auto [place, fresh] = framePoses_.try_emplace(key, static_cast<int>(palette_.size() / 16));
    if (fresh) {
        std::vector<float>& pose = poses_[key];
        // The computed matrices are kept under the same key, so a pose already in `poses_` is
        // copied instead of computed again.
        if (pose.empty()) posePalette(skeleton, animation, std::max(seconds, 0.0f), pose);
        palette_.insert(palette_.end(), pose.begin(), pose.end());
    }
    return place->second;
}

// Of a model whose wheels are joints: they roll.
int ModelRenderer::wheelJoints(int model, float way, float turned) {
    const auto wheels = wheels_.find(model);
    if (wheels == wheels_.end() || animationOff()) return -1;
    // Taken before poseWheelNodes appends to the palette. Unlike jointsOf, nothing is shared here,
    // since vehicles of one model have driven different distances.
    const auto first = static_cast<int>(palette_.size() / 16);
    poseWheelNodes(wheels->second, library_->models[static_cast<std::size_t>(model)].skeleton.nodes.size(),
                   way, turned, palette_);
    return first;
}

} // namespace vyr::render3d
