// Where models stand: buildings on their pads, vehicles leaning on the slope, flyers in the air.
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/building_state.h"
#include "render/battlefield/buildup.h"
#include "render/battlefield/missile_flight.h"
#include "render/battlefield/motion.h"
#include "render/cells.h"
#include "render/effects/effects.h"
#include "render3d/core/switches.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/transforms.h"
#include "render3d/models/unit_pose.h"
#include "render3d/terrain/terrain.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace vyr::render3d {

namespace {

// Turns game state into the matrices with which models are drawn and picked. Buildings get a
// ground height, a footprint centre and perhaps an arrival pose; units get a facing, a ground
// height with the decks under them, a lean and their animation, and in both cases the turret is
// derived last from the finished body matrix. Deck heights and docking place the building
// themselves, on flat ground, to read points off its model. Arrival progress is shared state:
// updateSettled keeps the list that arrivalProgress consults. In these functions -1 mostly means
// that there is nothing to show.
constexpr float kAbovePad = 0.75f;

// The mask is a 4 by 4 grid, a row to each four bits: dx 1, dy 2 tests bit 9. The range is checked
// first, since a dx of 4 would otherwise read the next row.
bool covers(std::uint32_t mask, int dx, int dy) {
    return dx >= 0 && dy >= 0 && dx < 4 && dy < 4 && (mask >> (4 * dy + dx) & 1);
}

// One default terrain, made on first use, for callers that need a building's plan position, or
// heights relative to its own ground, and have no terrain at hand.
const Terrain& flatGround() {
    static const Terrain terrain;
    return terrain;
}

} // namespace

// --- Buildings ---------------------------------------------------------------------------------------------

bool ModelRenderer::turnsTurret(const formats::BuildingTemplate& traits) {
    return formats::Templates::isBuildingArt(traits.art) || traits.canFire;
}

// Leaves `out` untouched and returns false when the building is not in use or its model is not
// uploaded.
bool ModelRenderer::placeBuilding(const Terrain& terrain, const game::Building& building, Placed& out) const {
    const int index = building.inUse == 1 ? library_->modelOf(building, nullptr) : -1;
    if (!uploaded(index)) return false;
    const Model3D& model = library_->models[static_cast<std::size_t>(index)];
    const formats::BuildingTemplate& traits = library_->templates.building(static_cast<int>(building.type));
    const int columns = std::max(traits.pixelWidth / 32, 1), rows = std::max(traits.pixelHeight / 32, 1);
    int count = 0, sumX = 0, sumY = 0, firstX = 4, firstY = 4;
    for (int i = 0; i < 16; ++i)
        if (traits.placementMask >> i & 1) {
            ++count;
            sumX += i % 4;
            sumY += i / 4;
            firstX = std::min(firstX, i % 4);
            firstY = std::min(firstY, i / 4);
        }
    const float left = 32 * static_cast<float>(building.cellX), top = 32 * static_cast<float>(building.cellY);
    const auto middle = [&](int sum, int cells) {
        // With an empty mask, half the picture's size in cells stands in: two columns also give
        // 32.
        return count > 0 ? 32 * (static_cast<float>(sum) / static_cast<float>(count) + 0.5f)
                         : 16 * static_cast<float>(cells);
    };
    if (count == 0) firstX = firstY = 0;
    // The console's buildings begin at their south-west corner.
    const bool corner = model.ps1Kind == 2;
    const float x = left + (corner ? 0 : middle(sumX, columns)),
                z = top + (corner ? 32 * static_cast<float>(rows) : middle(sumY, rows));
    out.ground =
        terrain.foundationAt(building.cellX + firstX, building.cellY + firstY,
                             terrain.maxHeight(building.cellX, building.cellY, building.cellX + columns - 1,
                                               building.cellY + rows - 1));
    out.model = moved({x, out.ground + kAbovePad, z});
    // Squashes and lifts about the footprint's centre on the pad, not about the model's origin,
    // which for some models is a corner. Read the product from right to left: to the centre,
    // shape, back and up.
    if (const float progress = arrivalProgress(building, DropIn); progress >= 0) {
        const render::DropInPose pose =
            render::dropInPose(progress, traits.buildingClass == game::buildingclass::ConstructionYard,
                               std::max(models_[static_cast<std::size_t>(index)].top, 2.0f));
        const Vec3 centre{left + middle(sumX, columns), out.ground + kAbovePad, top + middle(sumY, rows)};
        Mat4 shape = scaled(pose.scale);
        // Replaces the upright scale alone, so the model can flatten without changing its width.
        shape[5] = pose.squash;
        out.model = moved(centre + Vec3{0, pose.height, 0}) * shape * moved(centre * -1) * out.model;
    }
    const float angle = turnsTurret(traits) ? static_cast<float>(building.turretFacing & 31) * kFacing : 0;
    // Has to follow the arrival pose, because the turret inherits the body's matrix, squash and
    // all.
    out.turret = turnedTurret(out.model, model.turretPivot, angle);
    return true;
}

// Returns -1 unless `how` is the arrival in force and the building takes part in it; walls and
// concrete never do. Assembly also needs an uploaded model with parts to assemble.
float ModelRenderer::arrivalProgress(const game::Building& building, Arrival how) const {
    const int kind = library_->templates.building(static_cast<int>(building.type)).buildingClass;
    if (arrival != how || kind == game::buildingclass::Wall || kind == game::buildingclass::Concrete)
        return -1;
    const float progress = render::buildupProgress(library_->templates, building, tickPhase_);
    if (how != Assemble || progress < 0) return progress;
    const int model = library_->modelOf(building, nullptr);
    if (!uploaded(model) || assemblies_[static_cast<std::size_t>(model)].empty()) return -1;
    // Buildings on the settled list report kSettled in place of their real progress for as long as
    // they are still rising.
    return (building.flags & game::building::BuildingUp) && std::ranges::contains(settled_, keyOf(building))
               ? kSettled
               : progress;
}

// Type and cell belong to the key because a slot can be used again: a different building in the
// same slot must not pass for the settled one.
ModelRenderer::Settled ModelRenderer::keyOf(const game::Building& building) {
    return {building.side, building.slot, building.type, building.cellX, building.cellY};
}

// Buildings that were rising already when the 3D look began, in a loaded game perhaps, do not put themselves
// together from the middle on.
void ModelRenderer::updateSettled(const game::World& world) {
    using namespace game::building;
    if (!settledKnown_) {
        // Set before the switch is looked at, so the first call is the only one that can fill the
        // list. With the switch set the list stays empty and rising buildings assemble from
        // wherever they are.
        settledKnown_ = true;
        if (isSet("VYR_BUILDUP")) return;
        for (const game::Side& side : world.sides)
            for (const game::Building& building : liveBuildings(side))
                if (building.flags & (BuildingUp | Selling)) settled_.push_back(keyOf(building));
        return;
    }
    // An entry goes once its building has finished rising, is gone, or has given its slot to
    // another.
    std::erase_if(settled_, [&](const Settled& settled) {
        const game::Building* building =
            world.building(static_cast<int>(settled.side), static_cast<int>(settled.slot));
        return !building || !(building->flags & BuildingUp) || keyOf(*building) != settled;
    });
}

// Answers for either animated arrival, since it passes on the one in force. A negative slot turns
// into a huge index and fails the size test.
float ModelRenderer::buildingDropIn(const game::World& world, int side, int slot) const {
    const auto& buildings = world.sides[static_cast<std::size_t>(side)].buildings;
    const auto at = static_cast<std::size_t>(slot);
    if (!active() || arrival == Rise || at >= buildings.size() || buildings[at].inUse != 1 ||
        !library_->hasBuildingModel(static_cast<int>(buildings[at].type)))
        return -1;
    const float progress = arrivalProgress(buildings[at], arrival);
    // kSettled is a marker for a building that counts as complete, so callers get 1.
    return progress == kSettled ? 1 : progress;
}

// The progress is returned even when `parts` is null or the building cannot be placed; in the
// latter case the list stays empty.
float ModelRenderer::buildingAssembly(const game::World& world, int side, int slot,
                                      std::vector<render::AssemblyPartWorld>* parts) const {
    if (parts) parts->clear();
    const game::Building* building = world.building(side, slot);
    if (!active() || !building || !library_->hasBuildingModel(static_cast<int>(building->type))) return -1;
    const float progress = arrivalProgress(*building, Assemble);
    if (progress < 0) return -1;
    Placed placed;
    if (!parts || !placeBuilding(flatGround(), *building, placed)) return progress;
    // A progress that is not negative has already shown that the model is uploaded and has parts,
    // so the index is good here.
    for (const AssemblyPart& part :
         assemblies_[static_cast<std::size_t>(library_->modelOf(*building, nullptr))]) {
        const Vec3 foot = formats::transformPoint(placed.model, part.foot), size = part.boxMax - part.boxMin;
        // Swaps axes: the model's y is up, while the result has y along the map and z as height.
        // Taking off the placed ground makes that height relative, so the flat terrain does not
        // show in it.
        parts->push_back({.x = foot.x,
                          .y = foot.z,
                          .z = foot.y - placed.ground,
                          .sizeX = size.x,
                          .sizeY = size.z,
                          .height = size.y,
                          .start = part.start,
                          .end = part.start + part.duration,
                          .kind = static_cast<std::uint8_t>(part.motion)});
    }
    return progress;
}

// The cells that belong to the building but do not block: placement 0x77 without occupied 0x33
// leaves 0x44, the third column of the first two rows.
std::uint16_t ModelRenderer::walkMask(int type) const {
    if (!library_->hasBuildingModel(type)) return 0;
    const formats::BuildingTemplate& traits = library_->templates.building(type);
    return static_cast<std::uint16_t>(traits.placementMask & ~traits.occupiedMask);
}

// Which numbered pose the building shows; -1: as it was made.
int ModelRenderer::buildingPose(const game::World& world, const game::Building& building, int model) const {
    using namespace game::building;
    const ModelLibrary::AnimInfo& info = library_->animInfo[static_cast<std::size_t>(model)];
    // A building that is going up or being sold shows no numbered pose, whatever else it is doing.
    if (info.poseCount == 0 || (building.flags & (BuildingUp | Selling))) return -1;
    const formats::Templates& templates = library_->templates;
    const formats::BuildingTemplate& traits = templates.building(static_cast<int>(building.type));
    // Without a map, frames count from 1: frame 1 is pose 0, and frame 0 is -1, the model as made.
    // With a map the frame is looked up. Either way a pose that the model lacks becomes -1.
    const auto from = [&](const std::vector<std::int32_t>& map, int frame) {
        const int pose = map.empty() ? frame - 1
                         : frame >= 0 && static_cast<std::size_t>(frame) < map.size()
                             ? map[static_cast<std::size_t>(frame)]
                             : -1;
        return pose < info.poseCount ? pose : -1;
    };
    // Work comes first and always returns from here, so a working building never falls through to
    // fill levels or wall shapes. A damaged one skips its working frames.
    if ((building.flags & HasWorkingArt) && (building.flags & (Producing | WorksOnce)) &&
        !render::isDamaged(building, traits)) {
        if (traits.workingArt >= 100) return -1;
        // Ticks divided by the speed: tick 25 at speed 10 is frame 2. The minimum of 1 prevents a
        // division by zero.
        const int frame =
            building.animTick / std::max<int>(templates.building(traits.workingArt).workingSpeed, 1);
        return frame < templates.workingFrames(traits.workingArt) ? from(info.poses.animFrames, frame) : -1;
    }
    // The number of fill steps comes from the building's picture, with at least one even when it
    // has no art of its own.
    if (traits.buildingClass == game::buildingclass::Silo)
        return from(info.poses.levels,
                    render::fillLevel(world.sides[building.side],
                                      formats::Templates::isBuildingArt(traits.imageArt)
                                          ? std::max(templates.buildingArtStates(traits.imageArt), 1)
                                          : 1));
    if (render::isWallPiece(traits) && !info.poses.levels.empty())
        return from(info.poses.levels, render::wallShape(world, templates, building));
    return -1;
}

// --- What stands on buildings ------------------------------------------------------------------------------

static const game::Building* buildingOn(const formats::Templates& templates, const game::World& world, int cx,
                                        int cy) {
    // Tests the whole footprint, walkable cells included, and returns the first match. It goes
    // through all live buildings, so callers with several points should not repeat it for the same
    // cell.
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side))
            if (covers(templates.building(static_cast<int>(building.type)).placementMask, cx - building.cellX,
                       cy - building.cellY))
                return &building;
    return nullptr;
}

// The cell is passed apart from the point, because a docking harvester is drawn away from the cell
// in which the game has it. Returns 0 where nothing raises the unit.
float ModelRenderer::deckAt(const game::World& world, float x, float z, int cx, int cy) const {
    const game::Building* building = buildingOn(library_->templates, world, cx, cy);
    if (!building) return 0;
    const formats::BuildingTemplate& traits = library_->templates.building(static_cast<int>(building->type));
    const int dx = cx - building->cellX, dy = cy - building->cellY, kind = traits.buildingClass;
    // Only these cells carry a vehicle on a deck. Elsewhere in the footprint the model's height
    // must not count, or a unit would be lifted to the roof.
    const bool pad = kind == game::buildingclass::RepairPad ||
                     (kind == game::buildingclass::Refinery && dx == traits.exitX && dy == traits.exitY) ||
                     (kind == game::buildingclass::LightFactory && dx == 2 && dy == 1) ||
                     (kind == game::buildingclass::HeavyFactory && dx == 0 && dy == 2);
    const int model = pad ? library_->modelOf(*building, &world) : -1;
    Placed place;
    if (!uploaded(model) || !placeBuilding(flatGround(), *building, place)) return 0;
    const ModelLibrary::Deck& deck = library_->decks[static_cast<std::size_t>(model)];
    float highest = -1;
    // Takes the highest of nine samples around the point, so a narrow gap in the deck does not
    // drop the unit. Deck cells are 2 wide: at 7 from the deck's edge the samples at 2, 7 and 12
    // read columns 1, 3 and 6.
    for (const float a : {-5.0f, 0.0f, 5.0f})
        for (const float b : {-5.0f, 0.0f, 5.0f}) {
            const int column = static_cast<int>(std::floor((x - place.model[12] + a - deck.originX) / 2)),
                      row = static_cast<int>(std::floor((z - place.model[14] + b - deck.originZ) / 2));
            if (column >= 0 && row >= 0 && column < deck.cols && row < deck.rows)
                highest = std::max(highest, deck.heights[static_cast<std::size_t>(row * deck.cols + column)]);
        }
    // Deck heights are measured from the model's base, which itself stands kAbovePad over the
    // ground.
    return highest > 0 ? highest + kAbovePad : 0;
}

// Here the point and the cell agree, unlike in placeUnit, where docking can part them.
float ModelRenderer::groundOffset(const game::World& world, float x, float z) const {
    return active() ? deckAt(world, x, z, render::cellOfPixel(x), render::cellOfPixel(z)) : 0;
}

// Gives the same bias on any walkable cell of a building's footprint and 0 elsewhere, or when the
// Walk pipeline is absent.
float ModelRenderer::walkableBias(const game::World& world, float x, float z) const {
    if (!active() || !pipes_[Walk]) return 0;
    const int cx = render::cellOfPixel(x), cy = render::cellOfPixel(z);
    for (const game::Side& side : world.sides)
        for (const game::Building& building : liveBuildings(side))
            if (covers(walkMask(static_cast<int>(building.type)), cx - building.cellX, cy - building.cellY))
                return 14;
    return 0;
}

// Leans with the ground.
Mat4 ModelRenderer::slopeAt(const Terrain& terrain, float x, float z) {
    const auto h = [&](float dx, float dz) { return terrain.height(x + dx, z + dz); };
    // Slopes are taken across 16 pixels, 8 to each side. Ground that rises by 4 towards +x gives
    // (-4, 16, 0), a lean of about 14 degrees about the z axis.
    const Vec3 normal = formats::normalised({h(-8, 0) - h(8, 0), 16, h(0, -8) - h(0, 8)});
    const float steep = std::hypot(normal.x, normal.z);
    // On level ground the lean has no axis, and dividing by a length near zero would spoil the
    // matrix.
    return steep < 1e-5f ? Mat4::identity()
                         : turnedAbout({normal.z / steep, 0, -normal.x / steep}, std::acos(normal.y));
}

// --- Units -------------------------------------------------------------------------------------------------

ModelRenderer::Facings ModelRenderer::facingsOf(const game::Unit& unit, int type) const {
    Facings result{static_cast<float>(unit.facing & 31), static_cast<float>(unit.turretFacing & 31)};
    const int side = static_cast<int>(unit.side), slot = static_cast<int>(unit.slot);
    // Smoothed facings belong to the unit as it is now, so they are left out when another type's
    // model is being placed for it. The drive state has precedence over the effects.
    if (type == static_cast<int>(unit.type)) {
        if (const auto* driven = drive_ ? drive_->out(side, slot) : nullptr)
            result = {driven->facing, driven->turret};
        else if (const auto* seen = effects_ ? effects_->unitVisual(side, slot) : nullptr)
            result = {seen->facing, seen->turretFacing};
    }
    // Without turret art of its own, the turret follows the body even if the game's turret facing
    // has drifted from it.
    if (!formats::Templates::isUnitArt(library_->templates.unit(type).turretArt)) result.turret = result.body;
    if (const Flyer* flyer = type == static_cast<int>(unit.type) ? flyerOf(unit) : nullptr) {
        // Moves the turret by as much as the body, keeping the angle between them: body 4, turret
        // 6 and a flyer facing of 10 give turret 12. This must happen before the body is
        // overwritten.
        result.turret += flyer->facing - result.body;
        result.body = flyer->facing;
    }
    return result;
}

// Turns about the pivot instead of the model's origin. The kick sits inside the turn, so recoil
// runs along the turret's own z axis wherever it points.
Mat4 ModelRenderer::turnedTurret(const Mat4& model, Vec3 pivot, float angle, float kick) {
    return model * moved(pivot) * yawed(angle) * moved(Vec3{0, 0, kick} - pivot);
}

// A harvester slides until its rear meets the refinery's inlet.
void ModelRenderer::dock(const game::World& world, const game::Unit& unit, int model, float& x,
                         float& z) const {
    constexpr float kReach = 32, kSteps = 7; // world pixels, steps of docking
    const ModelLibrary::DockTip& tip = library_->dockTips[static_cast<std::size_t>(model)];
    // Nothing moves before docking begins, or for a model without a known docking point.
    if (unit.animFrame == 0 || !tip.valid || unit.side >= world.sides.size()) return;
    const auto& buildings = world.sides[unit.side].buildings;
    if (unit.homeSlot >= buildings.size() || !buildings[unit.homeSlot].inUse) return;
    const game::Building& refinery = buildings[unit.homeSlot];
    const formats::BuildingTemplate& traits = library_->templates.building(static_cast<int>(refinery.type));
    const int index = library_->modelOf(refinery, &world);
    Placed place;
    // The harvester must stand on the exit cell of its own side's home refinery; a unit that is
    // merely passing any other building is left alone.
    if (traits.buildingClass != game::buildingclass::Refinery ||
        unit.cellX != refinery.cellX + traits.exitX || unit.cellY != refinery.cellY + traits.exitY ||
        !uploaded(index) || !placeBuilding(flatGround(), refinery, place))
        return;
    const auto& anchors = library_->models[static_cast<std::size_t>(index)].anchors;
    const auto inlet =
        std::ranges::find_if(anchors, [](const auto& anchor) { return anchor.name.starts_with("fx_inlet"); });
    if (inlet == anchors.end()) return;
    // Compares the inlet in the world with where the tip would be at the current x and z. Heights
    // are ignored, so it does not matter that both stand on flat ground.
    const Vec3 goal = formats::transformPoint(place.model, inlet->position),
               now = formats::transformPoint(
                   moved({x, 0, z}) * yawed(static_cast<float>(unit.facing & 31) * kFacing), tip.at);
    const float dx = goal.x - now.x, dz = goal.z - now.z;
    // A gap this wide is no docking position, and closing it would drag the unit visibly across
    // the map.
    if (std::hypot(dx, dz) > kReach) return;
    // The share applies to the unit's undocked position, which placeUnit reads afresh each time,
    // so it does not build up from call to call. Frame 3 covers 3/7 of the gap; from frame 7 on it
    // is closed.
    const float share = std::min(static_cast<float>(unit.animFrame) / kSteps, 1.0f);
    x += dx * share;
    z += dz * share;
}

// Soldiers turn evenly from one direction of their pictures to the next.
void ModelRenderer::turnSoldier(const game::Unit& unit, int type) {
    constexpr double kForgotten = 0.5; // seconds
    if (type < 0 || type >= static_cast<int>(kUnitModels)) return;
    const UnitPose pose =
        unitPose(*library_, unit, type, library_->unitModel[static_cast<std::size_t>(type)], tickPhase_);
    if (!pose.framed) return;
    // Limits how many old entries pile up. It has to come before the entry is fetched, since
    // clearing would destroy it; soldiers then simply start afresh from their pose.
    if (yaws_.size() > 4096) yaws_.clear();
    const auto [entry, fresh] = yaws_.try_emplace(unit.side << 16 | unit.slot);
    Yaw& yaw = entry->second;
    const double passed = clock_ - yaw.clock;
    // Snaps to the pose instead of turning when there is nothing sensible to turn from: a new
    // entry, another type in the slot, or a gap of over half a second.
    if (fresh || yaw.type != type || passed > kForgotten || !smoothAnimation()) {
        yaw.degrees = pose.yaw;
    } else {
        // The shorter way round: from 350 to 10 the difference of -340 becomes +20.
        const float left = std::remainder(pose.yaw - yaw.degrees, 360.0f);
        // Closes a share of the gap that depends on elapsed time, about 63 percent in each 0.045
        // seconds, so the turn looks the same at any frame rate.
        yaw.degrees += left * (1 - std::exp(static_cast<float>(-passed / 0.045)));
    }
    yaw.type = type;
    yaw.clock = clock_;
}

// `lift`: above the ground, or for a flyer above the floor it flies over.
bool ModelRenderer::placeUnit(const Terrain& terrain, const game::World& world, const game::Unit& unit,
                              int type, float lift, bool flyer, Placed& out) const {
    // Refuses types outside the model table and infantry that is drawn as sprites; the range check
    // has to come first, as the type is an index below.
    if (type < 0 || type >= static_cast<int>(kUnitModels) || library_->spriteInfantry(type)) return false;
    const int index = library_->unitModel[static_cast<std::size_t>(type)];
    if (!uploaded(index)) return false;
    float x = static_cast<float>(unit.x) / 65536, z = static_cast<float>(unit.y) / 65536;
    const float fromX = x, fromZ = z; // what it stands on does not change as it docks
    const Facings facings = facingsOf(unit, type);
    if (flyer)
        towardsLanding(unit, x, z);
    else
        dock(world, unit, index, x, z);
    // Read after docking or landing has shifted x and z, so the height fits the place where the
    // model is drawn.
    float ground = terrain.height(x, z);
    if (flyer) {
        // A recorded floor replaces the terrain's height, so a flyer does not bob with each hill
        // beneath it.
        if (const auto floor = flyerFloors_.find(unit.side << 16 | unit.slot); floor != flyerFloors_.end())
            ground = floor->second;
    } else {
        // Over its length, so that it does not fall off the edge of a deck at once.
        const float heading = facings.body * kFacing;
        constexpr std::array<float, 5> kAlong{-8, -4, 0, 4, 8};
        std::pair cell{-1, -1}; // the search for a building is made once for each
        bool built = false;
        // Averages five points along the body: with two of them on a deck 10 high the unit rises
        // by 4. Cells come from the undocked position and heights from the shifted one.
        for (const float way : kAlong) {
            const float dx = way * std::sin(heading), dz = -way * std::cos(heading);
            const std::pair at{render::cellOfPixel(fromX + dx), render::cellOfPixel(fromZ + dz)};
            // Neighbouring samples mostly share a cell, so the last answer is used again until the
            // cell changes.
            if (std::exchange(cell, at) != at)
                built = buildingOn(library_->templates, world, at.first, at.second) != nullptr;
            if (built)
                ground +=
                    deckAt(world, x + dx, z + dz, at.first, at.second) / static_cast<float>(kAlong.size());
        }
        out.tilt = slopeAt(terrain, x, z);
    }
    // A missile in flight takes its whole pose from here and returns early, with no lean, sway or
    // separate turret.
    if (const auto missile = flyer && type == static_cast<int>(unit.type) ? render::missileFlight(world, unit)
                                                                          : std::nullopt) {
        constexpr float kSteep = 1.3258177f; // four up for one along
        out.at = {x, ground + lift + missile->above, missile->y};
        out.model = out.turret =
            moved(out.at) *
            (missile->climbs ? pitched(kSteep) : yawed(std::numbers::pi_v<float>) * pitched(-kSteep));
        return true;
    }
    out.at = {x, ground + lift, z};
    // A copy, so that bounce and recoil shake the model while out.at stays the steady position.
    Vec3 at = out.at;
    Mat4 body = yawed(facings.body * kFacing);
    float kick = 0;
    const auto* pose = vehicles_ && !flyer
                           ? vehicles_->pose(static_cast<int>(unit.side), static_cast<int>(unit.slot))
                           : nullptr;
    if (pose) {
        // The recoil direction is given in map axes, so it shifts the position and is not put
        // through the body's turn.
        at = at + Vec3{-pose->bodyKick * pose->kickX, pose->bounce, -pose->bodyKick * pose->kickY};
        body = body * rolled(pose->roll) * pitched(pose->pitch);
        kick = pose->turretKick;
    }
    // The lean is worked out in world axes, so it must act after the body has been turned; the
    // other way round, a vehicle would lean in a different direction with each facing.
    out.model = moved(at) * out.tilt * body;
    if (flyer) placeInAir(terrain, world, unit, type, lift, facings.body * kFacing, out);
    // Framed figures replace the matrix built so far: they start from out.at without the lean, so
    // they stand upright on a slope.
    if (const UnitPose shown = unitPose(*library_, unit, type, index, tickPhase_); shown.framed) {
        constexpr int kFlattened = 13; // run over
        const auto turned = yaws_.find(unit.side << 16 | unit.slot);
        // The smoothed yaw is used only if it was stored for this type; otherwise the pose's own
        // direction serves.
        const float yaw =
            turned != yaws_.end() && turned->second.type == type ? turned->second.degrees : shown.yaw;
        Mat4 size = scaled(shown.scale);
        // Only the upright scale shrinks, to 8 percent, leaving the figure flat but as wide as
        // before.
        if (unit.animState == kFlattened) size[5] *= 0.08f;
        out.model = moved(out.at + Vec3{shown.shiftX, 0, -shown.shiftY}) *
                    yawed(yaw * std::numbers::pi_v<float> / 180) * size;
        out.tilt = Mat4::identity();
    }
    // Multiplied on the right, so the figure grows about its own origin and its place in the world
    // does not change.
    if (!flyer && library_->templates.unit(type).isInfantry)
        out.model = out.model * scaled(library_->infantryHeightScale);
    // The body's turn is already in out.model, so the turret adds just the difference between the
    // two facings.
    out.turret = turnedTurret(out.model, library_->models[static_cast<std::size_t>(index)].turretPivot,
                              (facings.turret - facings.body) * kFacing, kick);
    return true;
}

} // namespace vyr::render3d
