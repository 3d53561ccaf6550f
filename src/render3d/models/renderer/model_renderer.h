// Draws units, buildings and crates of the 3D look as 3D models. A frame goes: prepare collects what is to be
// drawn and where, then the passes draw that list.
//
// The functions are grouped by the file that defines them. Main thread only.
#pragma once

#include "render/effects/drop_ins.h"
#include "render/sprites/sprite_cache.h"
#include "render3d/core/gpu_objects.h"
#include "render3d/core/model_hook.h"
#include "render3d/effects/wrecks.h"
#include "render3d/models/building_life.h"
#include "render3d/models/flyer_motion.h"
#include "render3d/models/model_library.h"
#include "render3d/models/renderer/model_shading.h"
#include "render3d/models/wheel_nodes.h"

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

namespace vyr::game {
struct Building;
struct Unit;
} // namespace vyr::game

namespace vyr::render3d {

struct Camera3D;

class ModelRenderer final : public ModelHook, public render::DropInSource, public render::AssemblySource {
public:
    ModelRenderer(std::unique_ptr<ModelLibrary> models, const render::HouseColours& colours);
    ~ModelRenderer() override;

    ModelLibrary& library() { return *library_; }

    // How new buildings arrive, as the settings number it.
    enum Arrival : std::uint8_t { Rise, DropIn, Assemble };
    Arrival arrival = Rise;
    bool flyerMotion = false; // flyers lean into their turns, hover and beat their wings

    // ---------------------------------------------------------------- model_renderer.cpp

    bool active() const override { return !failed_ && library_->active(); }
    bool fixedYaw() const override { return library_->source == ModelLibrary::Source::Ps1Disc; }
    bool originalFallback() const override { return fixedYaw(); }
    bool hasUnitModel(int type) const override { return library_->hasUnitModel(type); }
    bool hasBuildingModel(int type) const override { return library_->hasBuildingModel(type); }
    bool buildingModelVariant(const game::Building& building) const override {
        return library_->usesRodededBarracks(building);
    }
    bool hasCrateModel() const override { return uploaded(library_->crateModel); }
    float unitModelHeight(int type) const override { return library_->unitModelHeight(type); }
    float buildingModelHeight(int type) const override { return library_->buildingModelHeight(type); }
    bool unitTrackContact(int type, TrackContact& out) const override {
        return library_->unitTrackContact(type, out);
    }
    int buildingGlowBlink(int type) const override;
    void setMotion(const render::VehicleMotion* vehicles, const render::SmoothDrive* drive,
                   const render::Effects* effects, float tickPhase) override;
    void setWrecks(Wrecks* wrecks) override { wrecks_ = wrecks; }
    void prepare(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands, const ModelFrame& frame) override;

    // ---------------------------------------------------------------- upload.cpp

    // Does ahead what the first frame with new models would do. May run on any thread that alone knows this.
    void plan();

    // ---------------------------------------------------------------- placement.cpp

    float buildingDropIn(const game::World& world, int side, int slot) const override;
    float buildingAssembly(const game::World& world, int side, int slot,
                           std::vector<render::AssemblyPartWorld>* parts) const override;
    float groundOffset(const game::World& world, float x, float z) const override;
    float walkableBias(const game::World& world, float x, float z) const override;

    // ---------------------------------------------------------------- picking.cpp

    bool buildingAnchors(const game::World& world, const Terrain& terrain, int side, int slot,
                         std::string_view name, std::vector<AnchorWorld>& out) const override;
    bool unitAnchors(const game::World& world, const Terrain& terrain, int side, int slot,
                     std::string_view name, std::vector<AnchorWorld>& out) const override;
    bool buildingSurface(const game::World& world, const Terrain& terrain, int side, int slot, float& x,
                         float& y, float& top) const override;
    float rayUnit(const game::World& world, const Terrain& terrain, int side, int slot, Vec3 origin,
                  Vec3 direction) const override;
    float rayBuilding(const game::World& world, const Terrain& terrain, int side, int slot, Vec3 origin,
                      Vec3 direction) const override;

    // ---------------------------------------------------------------- passes.cpp

    int draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame) override;
    int drawShadowDepth(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands,
                        const ModelFrame& frame) override;

private:
    struct Range { // of a page's indices
        std::uint32_t first = 0, count = 0;

        bool empty() const { return count == 0; }
    };
    struct Page { // what one upload brought
        GpuBuffer vertices, indices;
    };
    struct GpuModel {
        std::size_t page = 0;
        Range body, turret, blob, rider;
        Range simpleBody, simpleTurret, simpleRider;
        std::vector<Range> poses;
        float top = 0, bottom = 0, reach = 0; // the last from its origin, in all directions
        bool simplified = false, riderOnTurret = false, ownShadow = false, pointSampled = false,
             glows = false, consoleLit = false;
        GpuTexture albedo, material, relief;

        bool pbr() const { return material && relief; }
    };
    struct Draw {
        int model = -1;
        Mat4 world = Mat4::identity(), turret = Mat4::identity(), blob = Mat4::identity();
        Float4 ground{0, 1, 0, 0}; // the plane it stands on: normal, distance
        std::array<float, 3> house{1, 1, 1};
        float flash = 0, alpha = 1, glow = 0;
        float cut = 0, cutBand = 0, drift = 0; // building up: the height it has reached
        float shadowScale = 1;
        Float4 consoleAmbient{};         // of the console's models; the last one: on
        float assembly = 0;              // 1 and how far it is put together; 0: not at all
        float unfolding = 0, height = 0; // the same for one that drops in, and how high it gets
        int joints = -1;                 // in the frame's palette
        int pose = -1;                   // drawn in place of the body
        int walkId = 0;                  // shared by a building and the units on it
        Float4 walk{};
        std::array<float, 3> drive{};
        float dustBand = 0;
        float charred = 0, ember = 0; // below 0: the share that has crumbled away
        bool simplified = false, air = false;
        enum Parts : std::uint8_t { All, Hull, Turret };
        Parts parts = All;
        bool onlyShadow = false; // of what has faded
    };
    struct Placed {
        Mat4 model = Mat4::identity(), turret = Mat4::identity(), tilt = Mat4::identity();
        Vec3 at;          // of a unit
        float ground = 0; // under a building
    };
    struct WalkBuilding {
        int cellX, cellY;
        std::uint16_t mask;
        std::size_t draw;
    };
    struct Yaw { // of a soldier as drawn last
        float degrees = 0;
        int type = -1;
        double clock = 0;
    };
    struct Facings {
        float body, turret; // of 32 steps
    };
    struct Driven {                // by a vehicle since it was first seen
        float way = 0, turned = 0; // world pixels forwards, radians
        float x = 0, z = 0, heading = 0;
        int type = -1;
    };
    struct RoofGrid {
        static constexpr float kCell = 3, kNone = 1e30f; // model units; no surface
        int columns = 0, rows = 0;
        float originX = 0, originZ = 0, top = 0;
        std::vector<float> heights; // -1: none
        std::vector<float> bottoms; // the lowest surface there, kNone for none
    };
    struct Flyer { // in the air
        FlyerMotion motion;
        std::uint32_t type = 0, frame = 0;
        float facing = 0; // of 32 steps, smoothed
        float apart = 0;  // from what it carries or is about to lift, more than by the game's rules
    };
    struct Fading { // how much was seen of a flyer last
        float seen = 0;
        bool shadow = false;
        double clock = 0;
    };
    struct Settled { // a building that was rising when the first frame was drawn
        std::uint32_t side, slot, type;
        int cellX, cellY;

        bool operator==(const Settled&) const = default;
    };
    struct PickRun {
        std::size_t part;         // of kSolidParts: models move in memory when more are read
        bool turns;               // with the turret
        std::size_t first, count; // triangles
        Vec3 low, high;
    };
    struct PickBox {
        Vec3 bodyLow, bodyHigh, turretLow, turretHigh;
        std::vector<PickRun> runs;
    };
    enum Pipe : std::uint8_t {
        Blended,
        Opaque,
        Walk,
        BlendedPbr,
        OpaquePbr,
        WalkPbr,
        Blob,
        FlatShadow,
        kPipes
    };
    struct Drawing; // what one pass has bound

    bool uploaded(int model) const { return model >= 0 && static_cast<std::size_t>(model) < models_.size(); }
    static Mat4 turnedTurret(const Mat4& model, Vec3 pivot, float angle, float kick = 0);

    // model_renderer.cpp
    void report(double milliseconds, std::size_t computed);

    // collect.cpp
    void collect(const ModelFrame& frame);
    void addBuilding(const ModelFrame& frame, const game::Building& building);
    void addUnit(const ModelFrame& frame, const game::Unit& unit, int type, float lift, bool flyer,
                 float fade);
    const Driven& drivenBy(const game::Unit& unit, const Placed& place);
    bool beatWings(const game::Unit& unit, int type, Draw& draw) const;
    void addCrates(const ModelFrame& frame);
    void linkToBuilding(const game::Unit& unit, Draw& draw);
    std::array<float, 3> colourOf(int slot) const;
    void colour(Draw& draw, int slot, bool building, bool damaged) const;
    bool smallOnScreen(const ModelFrame& frame, int model, Vec3 at) const;
    static int meshOf(const GpuModel& model, int pose);
    int jointsOf(int model, int animation, float seconds);
    int wheelJoints(int model, float way, float turned);
    static bool animationOff();

    // hulks.cpp
    void poseWreck(const ModelFrame& frame, Wrecks::Hulk& hulk, const game::Unit* unit);
    void addWrecks(const ModelFrame& frame);
    Draw wreckDraw(const ModelFrame& frame, const Wrecks::Hulk& hulk, const Wrecks::HulkPose& pose, int index,
                   Vec3 ground, float fade) const;
    void addStanding(const ModelFrame& frame, const Wrecks::Hulk& hulk, const Wrecks::HulkPose& pose,
                     int index);
    void addCrashing(const ModelFrame& frame, const Wrecks::Hulk& hulk, const Wrecks::HulkPose& pose,
                     int index);

    // flyers.cpp
    void addFlyer(const ModelFrame& frame, const game::Unit& unit, bool ghost);
    Fading seenNow(const ModelFrame& frame, const game::Unit& unit, float x, float z, float height,
                   bool ghost);
    void moveFlyers(const ModelFrame& frame);
    void moveFlyer(const game::World& world, const game::Unit& unit, float seconds);
    void towardsLanding(const game::Unit& unit, float& x, float& z) const;
    float noteFloor(const ModelFrame& frame, const game::Unit& unit); // returns the unit's height above it
    const Flyer* flyerOf(const game::Unit& unit) const;               // null: it does not fly by itself
    const game::Unit* carrierOf(const game::World& world, const game::Unit& unit) const;
    int cargoOf(const game::World& world, const game::Unit& unit) const; // its type, -1 for none
    float apart(int carrierType, int cargoType) const;
    float hang(const game::World& world, const game::Unit& unit, int type, float height) const;
    void placeInAir(const Terrain& terrain, const game::World& world, const game::Unit& unit, int type,
                    float lift, float facing, Placed& out) const;

    // placement.cpp
    static Mat4 slopeAt(const Terrain& terrain, float x, float z);
    static bool turnsTurret(const formats::BuildingTemplate& traits);
    bool placeBuilding(const Terrain& terrain, const game::Building& building, Placed& out) const;
    bool placeUnit(const Terrain& terrain, const game::World& world, const game::Unit& unit, int type,
                   float lift, bool flyer, Placed& out) const;
    void dock(const game::World& world, const game::Unit& unit, int model, float& x, float& z) const;
    void turnSoldier(const game::Unit& unit, int type);
    Facings facingsOf(const game::Unit& unit, int type) const;
    float deckAt(const game::World& world, float x, float z, int cx, int cy) const;
    // 0 to 1; -1: it does not arrive so; kSettled: it would, but stood there before anybody looked.
    static constexpr float kSettled = -2;
    float arrivalProgress(const game::Building& building, Arrival how) const;
    static Settled keyOf(const game::Building& building);
    void updateSettled(const game::World& world);
    std::uint16_t walkMask(int buildingType) const;
    int buildingPose(const game::World& world, const game::Building& building, int model) const;

    // picking.cpp
    bool placeDrawn(const Terrain& terrain, const game::World& world, const game::Unit& unit,
                    Placed& out) const;
    const RoofGrid& roofOf(int model) const;
    const PickBox& pickBox(int model) const;

    // upload.cpp
    void upload(SDL_GPUDevice* device);
    void countMemory(std::int64_t textures, std::int64_t buffers);

    // passes.cpp
    bool ensurePipelines(SDL_GPUDevice* device, const ModelFrame& frame);
    void drawFlatShadows(Drawing& to) const;
    static Mat4 builtPart(const Draw& draw); // presses a shadow down to what already stands
    void uploadPalette(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands);
    bool bindPage(Drawing& to, const GpuModel& model) const;
    void drawRange(Drawing& to, Range range, const Mat4& place) const;
    void drawOne(Drawing& to, const Draw& draw, float walkMode) const;
    void drawParts(Drawing& to, const Draw& draw, const Mat4& before) const;

    std::unique_ptr<ModelLibrary> library_;
    const render::HouseColours& colours_;
    bool failed_ = false;
    const render::VehicleMotion* vehicles_ = nullptr;
    const render::SmoothDrive* drive_ = nullptr;
    const render::Effects* effects_ = nullptr;
    Wrecks* wrecks_ = nullptr;
    float tickPhase_ = 0;

    // On the GPU
    std::vector<Page> pages_;
    std::vector<GpuModel> models_; // by the library's index
    std::size_t onGpu_ = 0;        // of them
    struct {
        std::vector<ModelVertex> vertices;
        std::vector<std::uint32_t> indices;
    } planned_; // of the others
    std::int64_t textureBytes_ = 0, bufferBytes_ = 0;
    GpuTexture white_;
    std::array<GpuPipeline, kPipes> pipes_;
    GpuPipeline depthPipe_, viewDepthPipe_;
    GpuSampler pointSampler_, linearSampler_;
    struct MadeFor { // what the pipelines and samplers were made for
        SDL_GPUTextureFormat color{}, depth{}, shadow{};
        SDL_GPUSampleCount samples{};
        int anisotropy = 0;
        bool pbr = false;

        bool operator==(const MadeFor&) const = default;
    } madeFor_;
    bool walkStencil_ = false;
    StreamBuffer paletteBuffer_;

    // Of this frame
    std::vector<Draw> draws_;
    struct Statistics { // of the frames since the last report
        int frames = 0;
        std::size_t models = 0, posed = 0, matrices = 0, computed = 0;
        double milliseconds = 0;
    } statistics_;
    std::vector<float> palette_;                        // 16 for each joint
    std::unordered_map<std::uint64_t, int> framePoses_; // where a pose begins in it
    std::vector<WalkBuilding> walkBuildings_;
    int walkIds_ = 0;
    std::vector<std::vector<AssemblyPart>> assemblies_; // by model; empty: it is not put together
    std::vector<Settled> settled_;
    bool settledKnown_ = false;
    BuildingLife life_;
    std::unordered_map<int, std::vector<WheelNode>> wheels_; // by model; those without have no entry
    std::unordered_map<std::uint32_t, float> flyerFloors_;   // what a flyer's height counts from

    std::unordered_map<std::uint32_t, Flyer> flyers_; // by FlightSmoother::keyOf
    std::uint32_t flyerFrame_ = 0;
    std::unordered_map<std::uint32_t, Fading> fadings_; // likewise
    double clock_ = 0, clockTicks_ = 0;                 // seconds the game ran; the tick then
    std::unordered_map<std::uint32_t, Yaw> yaws_;
    std::unordered_map<std::uint32_t, Driven> driven_;
    mutable std::unordered_map<int, float> apart_; // by carrier's and cargo's type

    std::unordered_map<std::uint64_t, std::vector<float>> poses_; // all that were ever needed
    mutable std::unordered_map<int, RoofGrid> roofs_;
    mutable std::unordered_map<int, PickBox> pickBoxes_;
};

} // namespace vyr::render3d
