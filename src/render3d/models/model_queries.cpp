/*
 * Answers what may be drawn for a type or a standing building, from the tables that loading fills.
 * A type is mapped to an index in `models` and from there to per-model data, with -1 or a neutral
 * value when a step finds nothing. Nothing here reads files or changes the library. hasUnitModel
 * says no for infantry shown as sprites and yes for a type still waiting to be read.
 */
#include "render3d/models/model_library.h"

#include "render/battlefield/building_state.h"

#include <algorithm>

namespace vyr::render3d {

namespace {

namespace buildingclass = game::buildingclass;

template<std::size_t N> int entry(const std::array<std::int32_t, N>& models, int type) {
    // The sign is tested before the cast, so a negative type gives -1 instead of a huge index.
    return type >= 0 && static_cast<std::size_t>(type) < N ? models[static_cast<std::size_t>(type)] : -1;
}

float heightOf(const std::vector<float>& heights, int model) {
    return model >= 0 && static_cast<std::size_t>(model) < heights.size()
               ? heights[static_cast<std::size_t>(model)]
               : -1;
}

} // namespace

int ModelLibrary::unitModels() const {
    return static_cast<int>(std::ranges::count_if(unitModel, [](int model) { return model >= 0; }));
}

int ModelLibrary::buildingModels() const {
    return static_cast<int>(std::ranges::count_if(buildingModel, [](int model) { return model >= 0; }));
}

bool ModelLibrary::spriteInfantry(int unitType) const {
    return infantryAsSprites && unitType >= 0 && unitType < static_cast<int>(kUnitModels) &&
           templates.unit(unitType).isInfantry;
}

bool ModelLibrary::hasUnitModel(int unitType) const {
    if (!active() || unitType < 0 || unitType >= static_cast<int>(kUnitModels) || spriteInfantry(unitType))
        return false;
    const auto type = static_cast<std::size_t>(unitType);
    return unitModel[type] >= 0 || unitPending_[type];
}

bool ModelLibrary::hasBuildingModel(int buildingType) const {
    if (!active() || buildingType < 0 || buildingType >= static_cast<int>(kBuildingModels)) return false;
    const auto type = static_cast<std::size_t>(buildingType);
    return buildingModel[type] >= 0 || buildingPending_[type];
}

float ModelLibrary::unitModelHeight(int unitType) const {
    if (!active() || spriteInfantry(unitType)) return -1;
    const float height = heightOf(modelHeights, entry(unitModel, unitType));
    // The -1 for unknown is passed on unscaled, so callers can still test for it.
    return height >= 0 && templates.unit(unitType).isInfantry ? height * infantryHeightScale : height;
}

float ModelLibrary::buildingModelHeight(int buildingType) const {
    return active() ? heightOf(modelHeights, entry(buildingModel, buildingType)) : -1;
}

GltfAdjust::Glow ModelLibrary::buildingGlowBlink(int buildingType) const {
    // A missing model's -1 becomes the largest std::size_t here, so the size test below turns it
    // away too.
    const auto model = static_cast<std::size_t>(entry(buildingModel, buildingType));
    return active() && model < glow.size() ? glow[model] : GltfAdjust::Glow::None;
}

bool ModelLibrary::unitTrackContact(int unitType, TrackContact& out) const {
    const auto model = static_cast<std::size_t>(entry(unitModel, unitType));
    return active() && model < driveContacts.size() && trackContactFromGear(driveContacts[model], out);
}

int ModelLibrary::modelOf(const game::Building& building, const game::World* world) const {
    if (building.type >= buildingModel.size()) return -1;
    const formats::BuildingTemplate& traits = templates.building(static_cast<int>(building.type));
    int intact = buildingModel[building.type], damaged = damagedModel[building.type];
    // Disc walls are chosen by how they join their neighbours and do not show damage. Without a
    // world there are no neighbours to look at, so frame 0 stands in.
    if (source == Source::Ps1Disc && wallModels[0] >= 0 && traits.buildingClass == buildingclass::Wall &&
        intact >= 0) {
        if (!world) return wallModels[0];
        const int wall = wallModels[static_cast<std::size_t>(render::wallShape(*world, templates, building))];
        return wall >= 0 ? wall : intact;
    }
    if (usesRodededBarracks(building)) {
        intact = rodededBarracks_;
        damaged = rodededBarracksDamaged_;
    }
    // Damage shows strictly below half health: of 400, 199 shows it and 200 does not. The product
    // is taken in 64 bits so that doubling cannot overflow. Buildings that are rising, being sold
    // or dead keep the intact model.
    const bool showsDamage = building.state != game::UnitState::Dead &&
                             !(building.flags & (game::building::BuildingUp | game::building::Selling)) &&
                             2 * std::int64_t{building.health} < traits.maxHealth;
    return damaged >= 0 && showsDamage ? damaged : intact;
}

bool ModelLibrary::isBuilding(int model) const {
    // Without the sign test, -1 would match the table entries that hold -1 for no model.
    return model >= 0 &&
           (std::ranges::contains(buildingModel, model) || std::ranges::contains(damagedModel, model) ||
            model == rodededBarracks_ || model == rodededBarracksDamaged_);
}

} // namespace vyr::render3d
