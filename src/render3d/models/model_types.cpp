#include "formats/data/names.h"
#include "render3d/models/model_library.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>

namespace vyr::render3d {

namespace names = formats::names;
using formats::MeshPart;
using formats::Vec3;

namespace {

constexpr int kRodeded = 3; // the house
constexpr float kDeckSquare = 2, kHighestDeck = 8;
constexpr std::int64_t kLargestDeck = 1 << 20; // squares

std::string withUnderscores(std::string key) {
    std::ranges::replace(key, ' ', '_');
    return key;
}

// Raises the deck's squares under the triangle to its surface.
void addToDeck(ModelLibrary::Deck& deck, std::array<Vec3, 3> corners) {
    if (std::min({corners[0].y, corners[1].y, corners[2].y}) > kHighestDeck) return;
    float minX = 1e9f, maxX = -1e9f, minZ = 1e9f, maxZ = -1e9f;
    for (Vec3& p : corners) {
        p.x = (p.x - deck.originX) / kDeckSquare;
        p.z = (p.z - deck.originZ) / kDeckSquare;
        minX = std::min(minX, p.x);
        maxX = std::max(maxX, p.x);
        minZ = std::min(minZ, p.z);
        maxZ = std::max(maxZ, p.z);
    }
    const auto& [a, b, c] = corners;
    const float area = (b.x - a.x) * (c.z - a.z) - (c.x - a.x) * (b.z - a.z);
    if (std::abs(area) < 1e-6f) return;
    const auto square = [](float at, std::int32_t count) {
        return static_cast<std::int32_t>(std::clamp(std::floor(at), 0.0f, static_cast<float>(count - 1)));
    };
    for (std::int32_t row = square(minZ, deck.rows); row <= square(maxZ, deck.rows); ++row) {
        for (std::int32_t col = square(minX, deck.cols); col <= square(maxX, deck.cols); ++col) {
            const float x = static_cast<float>(col) + 0.5f, z = static_cast<float>(row) + 0.5f;
            const float wb = ((x - a.x) * (c.z - a.z) - (c.x - a.x) * (z - a.z)) / area;
            const float wc = ((b.x - a.x) * (z - a.z) - (x - a.x) * (b.z - a.z)) / area;
            const float wa = 1 - wb - wc;
            if (std::min({wa, wb, wc}) < -0.0001f) continue;
            const float height = wa * a.y + wb * b.y + wc * c.y;
            float& held = deck.heights[static_cast<std::size_t>(row * deck.cols + col)];
            if (height <= kHighestDeck) held = std::max(held, height);
        }
    }
}

} // namespace

// By the type's own name, or else by that of its pictures.
int ModelLibrary::modelOfKeys(Kind kind, const Keys& keys, int type, std::string& key) {
    const auto at = static_cast<std::size_t>(type);
    key = withUnderscores(keys.types[at]);
    int model = getModel(kind, key);
    if (model < 0) {
        key = keys.arts[at];
        model = getModel(kind, key);
    }
    return model;
}

void ModelLibrary::resolveUnit(int unitType) {
    const auto type = static_cast<std::size_t>(unitType);
    unitPending_[type] = false;
    std::string key;
    unitModel[type] = modelOfKeys(Kind::Unit, units_, unitType, key);
}

bool ModelLibrary::takeFit(int model) {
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
        const char* value = std::getenv("VYR_MODEL_FIT_REPORT");
        return value && *value == '1';
    }();
    if (report && !housed) SDL_Log("3D models: %s", fitReport(models[at], building, key).c_str());
}

// The damaged form of a building stands as the intact one does. -1: there is none.
int ModelLibrary::readDamaged(int model, const std::string& key) {
    const std::string damagedKey = key + "_damaged";
    if (!isOverlay(fileFor(Kind::Building, damagedKey))) return -1;
    const int damaged = getModel(Kind::Building, damagedKey, key);
    if (damaged < 0 || damaged == model) return -1;
    if (takeFit(damaged)) {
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
    if (takeFit(model)) fitModel(model, buildingType, key);
    if (isOverlay(fileFor(Kind::Building, key))) damagedModel[type] = readDamaged(model, key);
}

bool ModelLibrary::isBarracksType(int buildingType) const {
    const auto type = static_cast<std::size_t>(buildingType);
    return type < buildings_.types.size() && buildings_.types[type].ends_with(names::kBarracksEnding);
}

bool ModelLibrary::usesEmperorBarracks(const game::Building& building) const {
    return emperorBarracks_ >= 0 && building.side < sideHouses_.size() &&
           sideHouses_[building.side] == kRodeded && building.type < buildingModel.size() &&
           buildingModel[building.type] >= 0 && isBarracksType(static_cast<int>(building.type));
}

// The house whose barracks look different has them from the laid-over pack alone.
bool ModelLibrary::resolveEmperorBarracks(int buildingType) {
    emperorBarracksTried_ = true;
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
        emperorBarracks_ = model;
        emperorBarracksDamaged_ = readDamaged(model, key);
    }
    preRead_.clear();
    return model >= 0;
}

void ModelLibrary::buildDeck(int model) {
    const auto at = static_cast<std::size_t>(model);
    decks.resize(std::max(decks.size(), at + 1));
    Deck& deck = decks[at] = {};
    float minX = 0, minZ = 0, maxX = 0, maxZ = 0;
    if (!planBounds(models[at], minX, minZ, maxX, maxZ)) return;
    deck.originX = std::floor(minX);
    deck.originZ = std::floor(minZ);
    // Packs hold models of any size.
    const double cols = std::ceil((static_cast<double>(maxX) - static_cast<double>(deck.originX)) / 2) + 1;
    const double rows = std::ceil((static_cast<double>(maxZ) - static_cast<double>(deck.originZ)) / 2) + 1;
    if (!(cols >= 1 && rows >= 1 && cols * rows <= static_cast<double>(kLargestDeck))) {
        deck = {};
        return;
    }
    deck.cols = static_cast<std::int32_t>(cols);
    deck.rows = static_cast<std::int32_t>(rows);
    deck.heights.assign(static_cast<std::size_t>(deck.cols) * static_cast<std::size_t>(deck.rows), -1);
    for (const MeshPart* part : {&models[at].body, &models[at].housePart}) {
        for (std::size_t i = 0; i + 2 < part->vertices.size(); i += 3)
            addToDeck(deck, {part->vertices[i].position, part->vertices[i + 1].position,
                             part->vertices[i + 2].position});
        if (!part->vertices.empty()) continue;
        const auto point = [&](std::size_t i) {
            return Vec3{part->points[i], part->points[i + 1], part->points[i + 2]};
        };
        for (std::size_t i = 0; i + 8 < part->points.size(); i += 9)
            addToDeck(deck, {point(i), point(i + 3), point(i + 6)});
    }
}

} // namespace vyr::render3d
