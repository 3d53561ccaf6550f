// What the 3D view asks of whoever draws units and buildings as models. Without one, or while it is not
// active, they are drawn from their pictures.
#pragma once

#include "formats/data/vectors.h"
#include "render3d/core/flyer_ghosts.h"
#include "render3d/core/frame_light.h"

#include <SDL3/SDL_gpu.h>

#include <string_view>
#include <vector>

namespace vyr::game {
struct Building;
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {
class Effects;
class SmoothDrive;
class VehicleMotion;
} // namespace vyr::render

namespace vyr::render3d {

using formats::Mat4;
using formats::Vec3;
struct TrackContact;
struct View3D;
class Terrain;
class Wrecks;

// One pass of a frame.
struct ModelFrame {
    const game::World* world = nullptr;
    View3D* view = nullptr; // camera, ground and what the shroud hides
    Mat4 viewProj = Mat4::identity();
    Vec3 eye, sun;
    float ambient = 0.62f, diffuse = 0.55f;
    std::array<float, 3> fogColor{};
    float fogStart = 0, fogEnd = 1; // world pixels
    SDL_GPUTextureSamplerBinding shroud{};
    SDL_GPUTextureFormat colorFormat{}, depthFormat{}, shadowFormat{};
    SDL_GPUSampleCount samples = SDL_GPU_SAMPLECOUNT_1;
    int anisotropy = 1;
    Mat4 lightVP = Mat4::identity();
    SDL_GPUTextureSamplerBinding shadowMap{};
    Float4 shadow{}; // on, texel size, brightness in full shadow, bias
    SDL_GPUTextureSamplerBinding occlusion{};
    const PointLights* lights = nullptr;
    SDL_GPUBuffer* lightGrid = nullptr;
    const std::vector<FlyerGhosts::Ghost>* ghosts = nullptr; // flyers that have left the map
    float night = 0;                                         // 0 to 1
    double seconds = 0;                                      // of the game
    float dt = 0;
    bool forShadows = false; // depth for the sun's shadows, not for what the camera sees
};

class ModelHook {
public:
    struct AnchorWorld {
        Vec3 at;
        float size = 1;
        Vec3 direction; // of length 1, or zero: none
    };

    virtual ~ModelHook() = default;
    virtual bool active() const = 0;
    // Models of the console's disc can only be seen from one side, and what has none is shown as the older
    // game drew it.
    virtual bool fixedYaw() const = 0;
    virtual bool originalFallback() const = 0;

    virtual bool hasUnitModel(int type) const = 0;
    virtual bool hasBuildingModel(int type) const = 0;
    virtual bool buildingModelVariant(const game::Building& building) const = 0; // not its type's usual one
    virtual bool hasCrateModel() const = 0;
    virtual float unitModelHeight(int type) const = 0; // world pixels; negative without a model
    virtual bool unitTrackContact(int type, TrackContact& out) const = 0; // false: the model does not tell
    virtual float buildingModelHeight(int type) const = 0;
    // The deck of a model under a map point, and how much nearer than the ground what walks there is drawn.
    virtual float groundOffset(const game::World& world, float x, float z) const = 0;
    virtual float walkableBias(const game::World& world, float x, float z) const = 0;

    virtual bool buildingAnchors(const game::World& world, const Terrain& terrain, int side, int slot,
                                 std::string_view name, std::vector<AnchorWorld>& out) const = 0;
    virtual bool unitAnchors(const game::World& world, const Terrain& terrain, int side, int slot,
                             std::string_view name, std::vector<AnchorWorld>& out) const = 0;
    virtual bool buildingSurface(const game::World& world, const Terrain& terrain, int side, int slot,
                                 float& x, float& y, float& top) const = 0;
    virtual int buildingGlowBlink(int type) const = 0;
    // Distances along the ray; 0 or less for a miss.
    virtual float rayUnit(const game::World& world, const Terrain& terrain, int side, int slot, Vec3 origin,
                          Vec3 direction) const = 0;
    virtual float rayBuilding(const game::World& world, const Terrain& terrain, int side, int slot,
                              Vec3 origin, Vec3 direction) const = 0;

    // The frame's feeds; null for none.
    virtual void setMotion(const render::VehicleMotion* vehicles, const render::SmoothDrive* drive,
                           const render::Effects* effects, float tickPhase) = 0;
    virtual void setWrecks(Wrecks*) {} // shown as models, and posed by whoever draws them
    virtual void prepare(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands, const ModelFrame& frame) = 0;
    // These return the number of draws.
    virtual int draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const ModelFrame& frame) = 0;
    virtual int drawShadowDepth(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands,
                                const ModelFrame& frame) = 0;
};

} // namespace vyr::render3d
