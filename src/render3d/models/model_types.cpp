/*
 * Turns unit and building types into indices in `models` and prepares the building models. A type
 * is looked up by its key; a building's model is then moved onto its cells, once per model, and
 * its damaged form takes over the same fit. takeFit sizes `fitted_` and `fits`, so it has to run
 * before a fit is written. The barracks of one house have a separate pair of models, chosen by the
 * owner's house. buildDeck measures a model's geometry as it stands at the call.
 */
#include "formats/data/names.h"
#include "render3d/models/model_library.h"
#include "render3d/models/surface_grid.h"
#include "switches/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

namespace vyr::render3d {

namespace names = formats::names;
using formats::MeshPart;

namespace {

constexpr int kRodeded = 3; // the house
constexpr float kDeckSquare = 2, kHighestDeck = 8;
constexpr double kLargestDeck = 1 << 20; // squares

std::string withUnderscores(std::string key) {
    std::ranges::replace(key, ' ', '_');
    return key;
}

} // namespace

// By the type's own name, or else by that of its pictures.
int ModelLibrary::modelOfKeys(Kind kind, const Keys& keys, int type, std::string& key) {
    const auto at = static_cast<std::size_t>(type);
    key = withUnderscores(keys.types[at]);
    int model = getModel(kind, key);
    // The art key is used as it stands, without underscores. `key` leaves with the name tried
    // last, which the fit and the damaged form are then looked up by.
    if (model < 0) {
        key = keys.arts[at];
        model = getModel(kind, key);
    }
    return model;
}

void ModelLibrary::resolveUnit(int unitType) {
    const auto type = static_cast<std::size_t>(unitType);
    // Cleared whatever the outcome: a type whose model fails to load is no longer pending, and
    // hasUnitModel then says no.
    unitPending_[type] = false;
    std::string key;
    unitModel[type] = modelOfKeys(Kind::Unit, units_, unitType, key);
}

bool ModelLibrary::takeFit(int model) {
    // `models` grows while types are read, so both lists catch up here; marks already set are
    // kept.
    fitted_.resize(models.size());
    fits.resize(models.size());
    const auto at = static_cast<std::size_t>(model);
    if (fitted_[at]) return false;
    fitted_[at] = true;
    return true;
}

void ModelLibrary::fitModel(int model, int buildingType, const std::string& key) {
    const auto at = static_cast<std::size_t>(model);
    const formats::BuildingTemplate& building = templates.building(buildingType);
    const Placement placed =
        fitToFootprint(models[at], building, adjustFor(fileFor(Kind::Building, key), key));
    fits[at] = placed.fit;
    const bool housed = key == names::kHousedBarracksModel;
    if (housed || placed.fit.scale != 1 || placed.east != 0 || placed.south != 0)
        SDL_Log("3D models: %s%s placed on its cells: moved %.1f px east, %.1f px south, scaled %.3f",
                key.c_str(),
                housed ? (std::string(" (") + names::kHouses[kRodeded] + "-owned barracks)").c_str() : "",
                static_cast<double>(placed.east), static_cast<double>(placed.south),
                static_cast<double>(placed.fit.scale));
    static const bool report = [] {
        const char* value = switchValue("VYR_MODEL_FIT_REPORT");
        return value && *value == '1';
    }();
    if (report && !housed) SDL_Log("3D models: %s", fitReport(models[at], building, key).c_str());
}

// The damaged form of a building stands as the intact one does. -1: there is none.
int ModelLibrary::readDamaged(int model, const std::string& key) {
    const std::string damagedKey = key + "_damaged";
    // Damaged forms are taken from the laid-over pack alone.
    if (!isOverlay(fileFor(Kind::Building, damagedKey))) return -1;
    // The intact key goes along as the section, so the damaged form shares its adjustments.
    const int damaged = getModel(Kind::Building, damagedKey, key);
    if (damaged < 0 || damaged == model) return -1;
    if (takeFit(damaged)) {
        // Read after takeFit, whose resize may have moved `fits`. The intact model must have been
        // fitted by now, as both callers see to.
        const ModelFit fit = fits[static_cast<std::size_t>(model)];
        fits[static_cast<std::size_t>(damaged)] = fit;
        applyFit(models[static_cast<std::size_t>(damaged)], fit);
    }
    return damaged;
}

void ModelLibrary::resolveBuilding(int buildingType) {
    const auto type = static_cast<std::size_t>(buildingType);
    buildingPending_[type] = false;
    std::string key;
    const int model = modelOfKeys(Kind::Building, buildings_, buildingType, key);
    buildingModel[type] = model;
    damagedModel[type] = -1;
    if (model < 0) return;
    // A model shared by two types is fitted for the first one resolved and left as it is for the
    // second.
    if (takeFit(model)) fitModel(model, buildingType, key);
    if (isOverlay(fileFor(Kind::Building, key))) damagedModel[type] = readDamaged(model, key);
}

bool ModelLibrary::isBarracksType(int buildingType) const {
    const auto type = static_cast<std::size_t>(buildingType);
    return type < buildings_.types.size() && buildings_.types[type].ends_with(names::kBarracksEnding);
}

bool ModelLibrary::usesRodededBarracks(const game::Building& building) const {
    return rodededBarracks_ >= 0 && building.side < sideHouses_.size() &&
           sideHouses_[building.side] == kRodeded && building.type < buildingModel.size() &&
           buildingModel[building.type] >= 0 && isBarracksType(static_cast<int>(building.type));
}

// The house whose barracks look different has them from the laid-over pack alone.
bool ModelLibrary::resolveRodededBarracks(int buildingType) {
    // Set before the early return, so a failed try counts as well.
    rodededBarracksTried_ = true;
    const std::string key = names::kHousedBarracksModel;
    const std::string file = fileFor(Kind::Building, key);
    std::vector<Job> jobs;
    if (isOverlay(file)) addJob(jobs, Kind::Building, key);
    if (jobs.empty()) return false;
    addDamaged(jobs);
    readAhead(jobs);
    const int model = getModel(Kind::Building, key);
    if (model >= 0) {
        if (takeFit(model)) fitModel(model, buildingType, key);
        rodededBarracks_ = model;
        rodededBarracksDamaged_ = readDamaged(model, key);
    }
    preRead_.clear();
    return model >= 0;
}

void ModelLibrary::buildDeck(int model) {
    const auto at = static_cast<std::size_t>(model);
    decks.resize(std::max(decks.size(), at + 1));
    // Starts from an empty deck, so a model without a grid ends with zero columns.
    Deck& deck = decks[at] = {};
    SurfaceGrid grid(models[at], kDeckSquare, kLargestDeck);
    if (grid.columns == 0) return;
    deck = {grid.originX, grid.originZ, grid.columns, grid.rows, {}};
    deck.heights.assign(static_cast<std::size_t>(deck.cols) * static_cast<std::size_t>(deck.rows), -1);
    for (const MeshPart* part : {&models[at].body, &models[at].housePart})
        grid.fill(*part, [&](std::size_t square, float height) {
            // Surfaces that are too high are skipped, not cut down: with 3, 7 and 20 over one
            // square the deck lies at 7. A square with nothing suitable keeps its -1.
            if (height <= kHighestDeck) deck.heights[square] = std::max(deck.heights[square], height);
        });
}

} // namespace vyr::render3d
