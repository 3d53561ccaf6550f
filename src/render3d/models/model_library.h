// The 3D models of one game: which model each unit and building type uses, read from a model pack or the PS1
// disc. A type's model may be read only when the first of its kind appears. Models are known by their index
// in `models`, which stays the same until the next load.
#pragma once

#include "formats/data/model3d.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render3d/models/adjust.h"
#include "render3d/models/assembly.h"
#include "render3d/models/footprint_fit.h"
#include "render3d/models/frame_map.h"
#include "render3d/models/track_marks.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vyr::render3d {

using formats::Model3D;

inline constexpr std::size_t kUnitModels = 60, kBuildingModels = 100;

// Which types a world needs from its start: those on the map, and those that its houses can build.
struct WantedTypes {
    std::array<bool, kUnitModels> units{};
    std::array<bool, kBuildingModels> buildings{};
};
WantedTypes wantedFor(const formats::Templates& templates, const game::World& world);

class ModelLibrary {
public:
    enum class Source : std::int32_t { None, Ps1Disc, GltfPack };

    // What ties the older game's pictures to a model's animations and poses.
    struct AnimInfo {
        FrameMap frameMap{};
        std::vector<std::int32_t> frameAnims{}; // the animation of each entry of the frame map, -1 for none
        std::int32_t poseAnim = -1;             // the animation made of the poses
        std::int32_t poseCount = 0;             // the highest pose and 1
        PoseSpec poses{};
        bool artRows = false;
        std::int32_t wingBeat = -1; // the first of the mesh poses that beat a flyer's wings
        std::int32_t wingBlur = -1;
    };
    // The surface on which units stand on a building, in squares of 2 units; -1 where there is none.
    struct Deck {
        float originX = 0, originZ = 0;
        std::int32_t cols = 0, rows = 0; // none: no deck
        std::vector<float> heights{};
    };
    // Where a harvester's model meets the refinery.
    struct DockTip {
        bool valid = false;
        formats::Vec3 at{};
    };
    struct Keys {
        std::vector<std::string> types{}, arts{};
    };

    explicit ModelLibrary(const formats::Templates& templates);
    ~ModelLibrary();
    ModelLibrary(const ModelLibrary&) = delete;
    ModelLibrary& operator=(const ModelLibrary&) = delete;

    // --- The packs that are installed: model_packs.cpp -----------------------------------------------------
    static std::vector<std::string> availablePacks();
    static std::string builtInModelsDir(); // empty: none
    // The pack's folder, empty when it is not installed. Without a name, the pack that comes with the art
    // choice, or the first.
    static std::string packPath(const std::string& name, const std::string& artChoice = "");

    // --- Set before load -----------------------------------------------------------------------------------
    // For campaigns with rules of their own: the names under which the types' models are looked up.
    Keys campaignUnits{}, campaignBuildings{};
    std::string reimaginedRoot{}; // a pack that is laid over the other; may be empty
    TexCaps textureCaps{};
    bool lazy = false; // only the wanted types are read now
    WantedTypes wanted{};

    // --- Loading: model_library.cpp. May run on any thread while no other knows the library. ---------------
    // False when there are no models; the log then says why.
    bool load(Source from, const std::string& discImage, const std::string& packFolder);
    // Reads the models of types that have appeared since. True when there are new ones. Call it each frame.
    bool loadPending(const game::World& world);
    void account(); // tells the memory accounting what has changed

    // --- Questions: model_queries.cpp ----------------------------------------------------------------------
    bool active() const { return source != Source::None && (!models.empty() || pendingTypes); }
    int unitModels() const;
    int buildingModels() const;
    bool spriteInfantry(int unitType) const;
    bool hasUnitModel(int unitType) const; // also when it is yet to be read
    bool hasBuildingModel(int buildingType) const;
    float unitModelHeight(int unitType) const; // -1: unknown
    float buildingModelHeight(int buildingType) const;
    GltfAdjust::Glow buildingGlowBlink(int buildingType) const;
    bool unitTrackContact(int unitType, TrackContact& out) const;
    // The model to draw for the building as it stands there, or -1: walls join, damage shows.
    int modelOf(const game::Building& building, const game::World* world) const;
    bool usesRodededBarracks(const game::Building& building) const;
    bool isBuilding(int model) const;

    // --- What is loaded ------------------------------------------------------------------------------------
    const formats::Templates& templates;
    Source source = Source::None;
    std::vector<Model3D> models{};
    // By type; -1 for none.
    std::array<std::int32_t, kUnitModels> unitModel{};
    std::array<std::int32_t, kBuildingModels> buildingModel{}, damagedModel{};
    std::int32_t crateModel = -1;
    std::array<std::int32_t, 16> wallModels{}; // by wall frame
    // By model.
    std::vector<float> modelHeights{};
    std::vector<AnimInfo> animInfo{};
    std::vector<GltfAdjust::Glow> glow{};
    std::vector<ModelFit> fits{}; // how a building's model was moved onto its cells
    std::vector<Deck> decks{};
    std::vector<DockTip> dockTips{};
    std::vector<std::vector<DriveContact>> driveContacts{}; // filled by whoever plans the running gear
    bool pendingTypes = false;
    std::int32_t reimaginedCount = 0; // models of the pack laid over the other

    // The game's settings, which may change with every frame.
    bool infantryAsSprites = false;
    float infantryHeightScale = 1;

private:
    struct PreRead {
        bool ok = false;
        bool ready = false;
        Model3D model{};
        std::string error{};
    };
    struct Job { // a model file and the section of models.ini that adjusts it
        std::string file, section;
    };
    enum class Kind { Unit, Building, Prop };

    void reset();
    void chooseKeys();
    bool loadDisc(const std::string& discImage);
    void loadPack(const std::string& packFolder);
    int pendingCount() const;
    void finishModels(std::size_t first);
    void findDockTip(int unitType);

    // model_files.cpp
    std::string fileFor(Kind kind, const std::string& key) const;
    bool isOverlay(const std::string& file) const;
    GltfAdjust adjustFor(const std::string& file, const std::string& section) const;
    int getModel(Kind kind, const std::string& key, const std::string& section = "");
    void readSimplified(Model3D& model, const std::string& file, const std::string& key, GltfAdjust adjust);
    void readFrameMap(int index, Kind kind, const std::string& key);
    bool loadVariants(int index, const std::string& root, const std::string& key, const std::string& file,
                      const GltfAdjust& adjust);
    void addJob(std::vector<Job>& jobs, Kind kind, const std::string& key) const;
    void addDamaged(std::vector<Job>& jobs) const;
    void readAhead(const std::vector<Job>& jobs);

    // model_types.cpp
    void resolveUnit(int unitType);
    void resolveBuilding(int buildingType);
    int modelOfKeys(Kind kind, const Keys& keys, int type, std::string& key);
    // Once for each model: a model that several types share goes by the first.
    bool takeFit(int model);
    void fitModel(int model, int buildingType, const std::string& key);
    int readDamaged(int model, const std::string& key);
    bool isBarracksType(int buildingType) const;
    bool resolveRodededBarracks(int buildingType);
    void buildDeck(int model);

    std::map<std::string, PreRead> preRead_{};
    std::map<std::string, int> modelByFile_{}; // -1: it could not be read
    std::string packRoot_{}, packDir_{}, overlayDir_{};
    AdjustMap adjusts_{}, overlayAdjusts_{};
    Keys units_{}, buildings_{};
    std::array<bool, kUnitModels> unitPending_{};
    std::array<bool, kBuildingModels> buildingPending_{};
    std::vector<bool> fitted_{};
    std::int32_t rodededBarracks_ = -1, rodededBarracksDamaged_ = -1;
    bool rodededBarracksTried_ = false;
    std::array<std::int32_t, 8> sideHouses_{};
    std::int64_t accountedGeometry_ = 0, accountedImages_ = 0;
};

} // namespace vyr::render3d
