/*
 * Decides which model shows each unit, building, wall piece and crate, and keeps tables of indexes
 * into `models`, with -1 for none. load() empties everything, chooses the names to look up, reads
 * a disc or a pack, and ends with finishModels() and account(). In lazy mode a pack's unwanted
 * types are only marked as pending, and loadPending() reads them once the world shows them.
 * Indexes are stored in many places, so models may be appended between resets but not removed or
 * reordered.
 */
#include "render3d/models/model_library.h"

#include "formats/archives/ps1_models.h"
#include "formats/data/names.h"
#include "render3d/models/memory.h"

#include <SDL3/SDL_log.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <filesystem>
#include <format>
#include <set>

namespace vyr::render3d {

namespace mem = render::mem;
using formats::MeshPart;
using formats::Vec3;

namespace {

constexpr int kRodeded = 3; // the house

// Counts capacity, not size, because that is what the vectors really hold.
std::int64_t geometryBytes(const Model3D& model) {
    std::int64_t bytes = 0;
    const auto add = [&](const MeshPart& part) {
        bytes += static_cast<std::int64_t>(part.vertices.capacity() * sizeof(formats::MeshVertex) +
                                           part.points.capacity() * sizeof(float));
    };
    for (const MeshPart* part : {&model.body, &model.turret, &model.plainPart, &model.housePart,
                                 &model.simplifiedBody, &model.simplifiedTurret, &model.simplifiedHouse})
        add(*part);
    for (const MeshPart& pose : model.meshPoses) add(pose);
    return bytes;
}

std::int64_t imageBytes(const Model3D& model) {
    return static_cast<std::int64_t>(
        (model.albedo.capacity() + model.materialMap.capacity() + model.normalMap.capacity()) * 4 +
        model.albedoTexture.data.capacity() + model.materialTexture.data.capacity() +
        model.normalTexture.data.capacity());
}

// Flat points are x, y, z in turn, so the heights stand at 1, 4, 7 and so on. They are used only
// for a part without vertices. The result is never below 0.
float heightOf(const Model3D& model) {
    float top = 0;
    for (const MeshPart* part : {&model.body, &model.turret, &model.housePart}) {
        for (const formats::MeshVertex& v : part->vertices) top = std::max(top, v.position.y);
        if (part->vertices.empty())
            for (std::size_t i = 1; i < part->points.size(); i += 3) top = std::max(top, part->points[i]);
    }
    return top;
}

} // namespace

// Marks what stands in the world now and also whatever the houses present may own, so that most
// new units find their model already read.
WantedTypes wantedFor(const formats::Templates& templates, const game::World& world) {
    WantedTypes wanted;
    unsigned houses = 0;
    for (const game::Side& side : world.sides) {
        bool present = false;
        for (const game::Unit& unit : liveUnits(side)) {
            present = true;
            if (unit.type < kUnitModels) wanted.units[unit.type] = true;
        }
        for (const game::Building& building : liveBuildings(side)) {
            present = true;
            if (building.type < kBuildingModels) wanted.buildings[building.type] = true;
        }
        // A side without a live unit or building does not bring in its house. House 3 sets the bit
        // 8, to be compared with the house masks of the types; numbers outside 0 to 7 have no bit.
        if (present && side.house >= 0 && side.house < 8) houses |= 1u << side.house;
    }
    for (int type = 0; type < templates.unitCount(); ++type)
        if (templates.unit(type).houseMask & houses) wanted.units[static_cast<std::size_t>(type)] = true;
    for (int type = 0; type < templates.buildingCount(); ++type)
        if (templates.building(type).houseMask & houses)
            wanted.buildings[static_cast<std::size_t>(type)] = true;
    return wanted;
}

ModelLibrary::ModelLibrary(const formats::Templates& rules) : templates(rules) {
    reset();
}

// With the models gone, account() adds the negative of what was reported, which takes this library
// out of the shared counters.
ModelLibrary::~ModelLibrary() {
    models.clear();
    account();
}

// The accounted sums are left alone on purpose: account() needs them afterwards to report the
// difference.
void ModelLibrary::reset() {
    source = Source::None;
    models.clear();
    unitModel.fill(-1);
    buildingModel.fill(-1);
    damagedModel.fill(-1);
    wallModels.fill(-1);
    sideHouses_.fill(-1);
    crateModel = -1;
    modelHeights.clear();
    animInfo.clear();
    glow.clear();
    fits.clear();
    fitted_.clear();
    decks.clear();
    dockTips.clear();
    driveContacts.clear();
    modelByFile_.clear();
    preRead_.clear();
    unitPending_.fill(false);
    buildingPending_.fill(false);
    pendingTypes = false;
    reimaginedCount = 0;
    rodededBarracks_ = rodededBarracksDamaged_ = -1;
    rodededBarracksTried_ = false;
}

// The names that models are looked up by. A campaign with rules of its own says which type of the base game
// each of its types looks like; both names empty: like none.
void ModelLibrary::chooseKeys() {
    units_ = {};
    buildings_ = {};
    // The tables start with the names from the rules for every place; the campaign's then
    // overwrite them from the front.
    for (int type = 0; type < static_cast<int>(kUnitModels); ++type) {
        units_.types.emplace_back(templates.unitName(type));
        units_.arts.emplace_back(templates.unitArtName(type));
    }
    for (int type = 0; type < static_cast<int>(kBuildingModels); ++type) {
        buildings_.types.emplace_back(templates.buildingName(type));
        buildings_.arts.emplace_back(templates.buildingArtName(type));
    }
    int lookedUp = 0, ownArt = 0;
    // The shortest of the three lists sets how far names are replaced, so a campaign with fewer
    // entries leaves the rest as they were. `count` limits only the numbers in the log to types
    // that the rules have.
    const auto replace = [&](Keys& keys, const Keys& campaign, int count) {
        const std::size_t size = std::min({keys.types.size(), campaign.types.size(), campaign.arts.size()});
        for (std::size_t i = 0; i < size; ++i) {
            const bool own = campaign.types[i].empty() && campaign.arts[i].empty();
            const bool differs = campaign.types[i] != keys.types[i] || campaign.arts[i] != keys.arts[i];
            if (static_cast<int>(i) < count) {
                lookedUp += differs;
                ownArt += own;
            }
            // Empty names are copied as well: fileFor() gives no path for an empty key, and so the
            // type has no model.
            keys.types[i] = campaign.types[i];
            keys.arts[i] = campaign.arts[i];
        }
    };
    replace(units_, campaignUnits, templates.unitCount());
    replace(buildings_, campaignBuildings, templates.buildingCount());
    // `lookedUp` also holds types that lost both names, hence the subtraction: 10 changed types
    // with 3 of them empty are logged as 7 and 3.
    if (lookedUp > 0)
        SDL_Log("3D models: campaign templates - %d types looked up by their base type, %d with the "
                "campaign's own "
                "art (no model)",
                lookedUp - ownArt, ownArt);
}

bool ModelLibrary::load(Source from, const std::string& discImage, const std::string& packFolder) {
    reset();
    source = from;
    if (from == Source::None) {
        // Without a source there is nothing to read, but the memory of the models just dropped
        // still has to be taken off the counters.
        account();
        return true;
    }
    chooseKeys();
    if (from != Source::Ps1Disc)
        loadPack(packFolder);
    else if (!loadDisc(discImage))
        return false;

    finishModels(0);
    const int pending = pendingCount();
    pendingTypes = pending > 0;
    const std::string more =
        pending > 0 ? std::format(" ({} more types read when they appear)", pending) : "";
    SDL_Log("3D models: %s, %d models, %d unit types, %d building types%s",
            from == Source::Ps1Disc ? "PS1 disc" : packRoot_.c_str(), static_cast<int>(models.size()),
            unitModels(), buildingModels(), more.c_str());
    account();
    mem::releaseFreeMemory();
    // A lazy pack may have read nothing yet and still be good, as long as some types are pending.
    return !models.empty() || pendingTypes;
}

bool ModelLibrary::loadDisc(const std::string& discImage) {
    formats::ps1::Disc disc;
    if (discImage.empty() || !disc.open(discImage)) {
        SDL_Log("3D models: no PS1 disc image (%s)", discImage.empty() ? "not set" : disc.error.c_str());
        return false;
    }
    if (std::string error; !formats::ps1::loadModels(disc, models, error)) {
        SDL_Log("3D models: PS1 disc: %s", error.c_str());
        // Drops whatever was read before the error, so a failed disc leaves no models behind.
        models.clear();
        return false;
    }
    // The first model of that name, or -1 when the name is empty or unknown.
    const auto find = [&](const std::string& name) {
        const auto model = std::ranges::find(models, name, &Model3D::name);
        return name.empty() || model == models.end() ? -1 : static_cast<std::int32_t>(model - models.begin());
    };
    for (std::size_t type = 0; type < kUnitModels; ++type)
        unitModel[type] = find(formats::ps1::modelForUnit(units_.arts[type]));
    for (std::size_t type = 0; type < kBuildingModels; ++type)
        buildingModel[type] =
            find(formats::ps1::modelForBuilding(buildings_.types[type], buildings_.arts[type]));
    // Wall pieces are named by a common beginning and the frame's number, counted from 0.
    for (std::size_t frame = 0; frame < wallModels.size(); ++frame)
        wallModels[frame] = find(std::string(formats::names::kPs1WallPiece) + std::to_string(frame));
    return true;
}

int ModelLibrary::pendingCount() const {
    return static_cast<int>(std::ranges::count(unitPending_, true) +
                            std::ranges::count(buildingPending_, true));
}

void ModelLibrary::loadPack(const std::string& packFolder) {
    std::error_code ignored;
    packRoot_ = packFolder;
    packDir_ = packFolder + "/models";
    // The folder given may hold a "models" folder or be that folder itself.
    if (!std::filesystem::is_directory(packDir_, ignored)) packDir_ = packFolder;
    adjusts_ = readAdjust(packFolder + "/models.ini");
    // An empty overlayDir_ is what tells the other methods that there is no overlay.
    overlayDir_ = reimaginedRoot.empty() ? "" : reimaginedRoot + "/models";
    overlayAdjusts_ = reimaginedRoot.empty() ? AdjustMap{} : readAdjust(reimaginedRoot + "/models.ini");

    // The files are read on several threads; then each type takes its own.
    const auto jobsOf = [&](Kind kind, const Keys& keys, std::size_t type, std::vector<Job>& jobs) {
        std::string key = keys.types[type];
        std::ranges::replace(key, ' ', '_');
        addJob(jobs, kind, key);
        addJob(jobs, kind, keys.arts[type]);
    };
    // Without lazy mode every type counts as wanted.
    const auto isWanted = [&](const auto& types, std::size_t type) { return !lazy || types[type]; };
    std::vector<Job> jobs;
    for (std::size_t type = 0; type < kUnitModels; ++type)
        if (isWanted(wanted.units, type)) jobsOf(Kind::Unit, units_, type, jobs);
    for (std::size_t type = 0; type < kBuildingModels; ++type)
        if (isWanted(wanted.buildings, type)) jobsOf(Kind::Building, buildings_, type, jobs);
    // Has to follow the buildings, since it looks for the damaged forms of the jobs already in the
    // list.
    addDamaged(jobs);
    addJob(jobs, Kind::Prop, "CRATE");
    readAhead(jobs);

    // Only looks whether a file is there, without reading it. Types without one are not marked as
    // pending, so loadPending() does not wait for them.
    const auto hasFile = [&](Kind kind, const Keys& keys, std::size_t type) {
        std::vector<Job> found;
        jobsOf(kind, keys, type, found);
        return !found.empty();
    };
    // Comes after readAhead(), so that the models are taken from its results instead of being read
    // one by one on this thread.
    for (std::size_t type = 0; type < kUnitModels; ++type) {
        if (isWanted(wanted.units, type))
            resolveUnit(static_cast<int>(type));
        else
            unitPending_[type] = hasFile(Kind::Unit, units_, type);
    }
    for (std::size_t type = 0; type < kBuildingModels; ++type) {
        if (isWanted(wanted.buildings, type))
            resolveBuilding(static_cast<int>(type));
        else
            buildingPending_[type] = hasFile(Kind::Building, buildings_, type);
    }
    crateModel = getModel(Kind::Prop, "CRATE");
    // Frees the files that were read ahead but that no type took.
    preRead_.clear();
}

bool ModelLibrary::loadPending(const game::World& world) {
    // Done on every call, before the early returns, so the houses stay current for other sources
    // too.
    for (std::size_t side = 0; side < sideHouses_.size(); ++side) sideHouses_[side] = world.sides[side].house;
    if (source != Source::GltfPack) return false;

    std::vector<int> appearedUnits, appearedBuildings;
    int barracks = -1;
    // Skips types that have no place in the table, are not pending or were already noted, so each
    // is handled once however many of it stand there.
    const auto add = [](std::vector<int>& types, const auto& pending, std::uint32_t type) {
        if (type < pending.size() && pending[type] && !std::ranges::contains(types, static_cast<int>(type)))
            types.push_back(static_cast<int>(type));
    };
    for (const game::Side& side : world.sides) {
        // Looked for only with an overlay and a side of this house, and only until it has been
        // tried.
        const bool lookForBarracks = !rodededBarracksTried_ && side.house == kRodeded && !overlayDir_.empty();
        if (!pendingTypes && !lookForBarracks) continue;
        for (const game::Unit& unit : liveUnits(side)) {
            add(appearedUnits, unitPending_, unit.type);
            // Such a unit also shows a type from its side's deliveries, which may not be among the
            // live units yet. The remainder keeps the choice within the list.
            if (unit.flags & game::unit::ShowsCargo)
                add(appearedUnits, unitPending_,
                    side.deliveries[unit.stillTicks % side.deliveries.size()].types[0]);
        }
        for (const game::Building& building : liveBuildings(side)) {
            add(appearedBuildings, buildingPending_, building.type);
            if (barracks < 0 && lookForBarracks && isBarracksType(static_cast<int>(building.type)))
                barracks = static_cast<int>(building.type);
        }
    }
    if (appearedUnits.empty() && appearedBuildings.empty() && barracks < 0) return false;

    const std::uint64_t start = SDL_GetTicks();
    // Models from this index on are new: finishModels() works on those, and the result depends on
    // them.
    const std::size_t before = models.size();
    if (barracks >= 0) resolveRodededBarracks(barracks);
    std::vector<Job> jobs;
    const auto addJobs = [&](Kind kind, const Keys& keys, const std::vector<int>& types) {
        for (const int type : types) {
            std::string key = keys.types[static_cast<std::size_t>(type)];
            std::ranges::replace(key, ' ', '_');
            addJob(jobs, kind, key);
            addJob(jobs, kind, keys.arts[static_cast<std::size_t>(type)]);
        }
    };
    addJobs(Kind::Unit, units_, appearedUnits);
    addJobs(Kind::Building, buildings_, appearedBuildings);
    // The same order as in loadPack(): damaged forms after their buildings, then reading, then
    // handing out.
    addDamaged(jobs);
    readAhead(jobs);
    for (const int type : appearedUnits) resolveUnit(type);
    for (const int type : appearedBuildings) resolveBuilding(type);
    preRead_.clear();
    finishModels(before);
    pendingTypes = pendingCount() > 0;
    SDL_Log("3D models: %zu unit + %zu building types appeared, %zu models read in %llu ms",
            appearedUnits.size(), appearedBuildings.size(), models.size() - before,
            static_cast<unsigned long long>(SDL_GetTicks() - start));
    account();
    // False when types appeared but nothing was added, as when their files are damaged or the
    // model was already there for another type.
    return models.size() > before;
}

// A harvester's mouth: its anchor, or the rearmost part of its last pose.
void ModelLibrary::findDockTip(int unitType) {
    const auto at = static_cast<std::size_t>(unitModel[static_cast<std::size_t>(unitType)]);
    DockTip& tip = dockTips[at];
    // Unit types can share a model, and its tip is worked out once.
    if (tip.valid) return;
    // If several anchors fit, the last one is used.
    for (const Model3D::AnchorPoint& anchor : models[at].anchors)
        if (anchor.name.starts_with("fx_nozzle")) tip = {true, anchor.position};
    if (tip.valid) return;
    const auto& poses = models[at].meshPoses;
    // Searches from the end, as places without a mesh of their own are empty.
    const auto pose = std::ranges::find_if(poses.rbegin(), poses.rend(),
                                           [](const MeshPart& part) { return !part.vertices.empty(); });
    if (pose == poses.rend()) return;
    float rear = -1e30f;
    for (const formats::MeshVertex& v : pose->vertices) rear = std::max(rear, v.position.z);
    Vec3 sum{};
    float count = 0;
    for (const formats::MeshVertex& v : pose->vertices) {
        // Averages the vertices within half a unit of the rear. With z at 10, 9.8 and 9.4, the
        // first two give x and y, and z becomes 10. The rearmost vertex itself always passes, so
        // `count` is not 0.
        if (v.position.z <= rear - 0.5f) continue;
        sum = sum + v.position;
        ++count;
    }
    tip = {true, {sum.x / count, sum.y / count, rear}};
}

// Expects `first` to be the number of models before the new ones were read; 0 treats all as new.
// The lists that go with `models` are lengthened first, because findDockTip() writes into one by
// index.
void ModelLibrary::finishModels(std::size_t first) {
    animInfo.resize(models.size());
    glow.resize(models.size());
    fits.resize(models.size());
    dockTips.resize(models.size());
    const auto isNew = [&](int model) { return model >= 0 && static_cast<std::size_t>(model) >= first; };
    for (int type = 0; type < static_cast<int>(kUnitModels); ++type)
        if (isNew(unitModel[static_cast<std::size_t>(type)]) &&
            templates.unit(type).kind == game::kind::Harvester)
            findDockTip(type);

    // A set, so a model shared by several types is handled once. It can hold -1 from empty places,
    // which isNew() refuses.
    std::set<int> standing(buildingModel.begin(), buildingModel.end());
    standing.insert(damagedModel.begin(), damagedModel.end());
    standing.insert({rodededBarracks_, rodededBarracksDamaged_});
    for (const int model : standing)
        if (isNew(model)) buildDeck(model);
    decks.resize(models.size());
    // Goes on from the number of heights already known, so that each model is measured once and
    // the list stays in step with `models`.
    for (std::size_t model = modelHeights.size(); model < models.size(); ++model)
        modelHeights.push_back(heightOf(models[model]));
}

// Adds only the change since the last call: 30 MB before and 50 MB now add 20. It must run after
// models are added or dropped, or the counters go stale.
void ModelLibrary::account() {
    std::int64_t geometry = 0, images = 0;
    for (const Model3D& model : models) {
        geometry += geometryBytes(model);
        images += imageBytes(model);
    }
    mem::add(mem::Cat::ModelCpuGeometry, geometry - accountedGeometry_);
    mem::add(mem::Cat::ModelCpuImages, images - accountedImages_);
    accountedGeometry_ = geometry;
    accountedImages_ = images;
}

} // namespace vyr::render3d
