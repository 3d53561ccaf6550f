// Smoke, dust, fire, sparks, flashes and marks of the 3D look. All of them are one kind of record, a Part, in
// one pool; the emitters put them there, one update a frame moves them, and the GPU draws them as quads.
//
// The world and the ground are only read, and all chance comes from a generator of this system's own. Places
// are world pixels with y up, `h` is a height above the ground, times are seconds, angles radians. Colours
// are linear with red in x; those that shine may exceed 1.
//
// The functions are grouped by the file that defines them. Main thread only, but for the noise that a thread
// of its own computes once.
#pragma once

#include "render/effects/effects.h"
#include "render3d/core/frame_light.h"
#include "render3d/core/game_clock.h"
#include "render3d/core/gpu_objects.h"
#include "render3d/effects/wrecks.h"
#include "render3d/terrain/terrain.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

namespace vyr::render3d {

class CinematicFx {
public:
    using Colour = Vec3; // red, green, blue
    using DustTint = Colour;
    using Effects = render::Effects;
    // Whether a point of the ground may show nothing, such as one under the shroud.
    using Hidden = std::function<bool(float x, float z)>;

    static constexpr std::size_t kMostParts = 7000, kMostBlasts = 96, kMostBurners = 64;

    enum class Mode : std::uint8_t {
        Puff,   // smoke, dust, steam and fire
        Spark,  // a streak
        Flash,  // a glow, a star of rays or a glint
        Debris, // a solid piece that bounces once
        Scorch, // this and the rest lie on the ground
        Ring,
        DustShadow, // made for the frame, never kept
    };

    // What an emitter leaves alone is as here. puff() gives the usual puff.
    struct Part {
        Vec3 pos{};
        Vec3 vel{};    // of a scorch: the colour of its rim
        Vec3 dir{};    // where a flash points; zero: nowhere
        float age = 0; // negative: not yet born
        float life = 1;
        float size0 = 8, size1 = 8; // side of its square at birth and at death
        float angle = 0, spin = 0;
        float drag = 0; // how fast it takes on the wind's speed, per second
        float gravity = 0, lift = 0;
        float wind = 0; // share of the wind it drifts with
        Colour colour0{0.3f, 0.3f, 0.3f}, colour1{0.3f, 0.3f, 0.3f};
        float opacity = 1;
        float fadeIn = 0, fadeOut = 0; // shares of its life
        Colour emit{};
        float heatTime = 0; // seconds until it has cooled; 0: a puff is cold, all else stays hot
        float streak = 0;   // length for each pixel per second
        float erode0 = 0.2f, erode1 = 0.55f;
        float noiseScale = 1;
        float soft = 0.3f; // share of its size over which a puff fades towards the ground
        float seed = 0;    // 0 to 1
        float rays = 0;    // of a flash: positive a star, negative a glint
        float soot = 0;    // 0 pale dust to 1 black smoke
        float trailStep = 0,
              trailRun = 0;             // pixels between the puffs of its trail (0: none), and since the last
        std::array<float, 4> corners{}; // heights of what lies on the ground, set by groundMark
        float cutoff = 0;               // age at which the budget ends it; 0: never
        float hide = 0;                 // 0 to 1, over units
        float dust = 0;                 // strength of its shadow on the ground
        float dustMix = 0;              // share of the ground's colour near the ground
        Colour dustColour{};
        std::uint32_t id = 0;
        Mode mode = Mode::Puff;
        bool bounced = false;
        bool sticky = false; // a spark that stays where it lands
        bool stuck = false;  // a spark that no longer meets the ground
    };
    enum class Smoke : std::uint8_t { Dusty, Oily, Thin, Short, Flue, Steam, Shimmer };

    struct Light {
        float x = 0, z = 0, height = 0; // above the ground
        float radius = 0;
        float r = 0, g = 0, b = 0;
    };
    struct Glow { // the light of a blast
        float x = 0, z = 0, height = 0;
        float radius = 0;
        Colour colour;
        float age = 0, life = 1;
    };
    struct Burner { // a fire that lasts
        float x = 0, z = 0, height = 0;
        float strength = 1;
        float age = 0, life = 1;
        float acc = 0; // smoke that is owed
    };
    struct DelayedBlast {
        float delay = 0;
        float x = 0, z = 0, height = 0;
        float size = 1;
        bool sand = false;
    };
    struct Shell { // in flight
        Vec3 pos;
        float acc = 0; // pixels flown since its last puff
        std::uint32_t seen = 0;
    };
    struct Track { // of a vehicle
        float x = 0, z = 0;
        float acc = 0; // dust that is owed
        std::uint32_t lastSeen = 0;
        float speed = 0; // pixels per second, smoothed
        float dirX = 1, dirZ = 0;
        std::uint32_t count = 0; // puffs so far
    };

    // What a building shows at a point of its model.
    enum class LifeKind : std::uint8_t {
        Flue,
        Steam,
        Vent,
        Beacon,
        Glint,
        Snort,
        Roar,
        Brazier,
        Beam,
        Hornglow,
        Spark,
    };
    struct LifeSource {
        float x = 0, z = 0, height = 0;
        float scale = 1;
        std::uint32_t key = 0; // the same in every frame
        LifeKind kind = LifeKind::Flue;
        std::uint8_t index = 0, count = 1; // among the building's points of that name
        float dirX = 0, dirZ = 0, dirY = 0;
        bool ready = false; // a new unit was seen in this frame
        std::uint8_t tint = 0;
        float strength = 1; // of a beam
    };
    struct LifeEvt {
        float timer = 1e9f; // since a unit was ready
        double next = -1;   // burst of sparks on the clock; negative: none is planned
    };

    struct Frame { // the camera and the light
        Mat4 viewProj = Mat4::identity();
        Vec3 eye, right, up, forward;
        Vec3 sunDir;
        Colour sunColour, ambient, fogColour;
        float fogStart = 0, fogEnd = 1;
        float fogCut = 0; // 1 less the most fog that a particle takes; 0: any
        float pixelScale = 1;
    };
    struct UnitPin { // what smoke must not hide
        Vec3 pos;
        float radius = 0;
        bool selected = false;
    };
    struct Order {
        std::uint32_t tag = 0; // 0 scorches and dust shadows, 1 rings, 2 the rest, 3 at half resolution
        float depth = 0;
        std::uint32_t id = 0;
        std::int32_t index = 0; // in the pool; -1 - index for its dust shadow
    };
    struct Inst { // as the GPU reads it
        Float4 posSize, velRot, albedo, emit, extra, light, aux, corners;
    };
    static_assert(sizeof(Inst) == 128);

    // ---------------------------------------------------------------- particles.cpp

    CinematicFx();
    ~CinematicFx();
    float rnd(); // 0 to 1
    float rnd(float from, float to) { return from + (to - from) * rnd(); }
    float load() const; // emitters take fewer particles the fuller the pool is: 0.1 to 1
    Part puff();
    Part plain(Mode mode); // a Part as it stands, with a seed
    // The record in the pool, which the caller may change until the next call. One that the budget refuses
    // goes to `scratch`.
    Part* add(const Part& part);

    // Where much burns, fires smoke less: 0.45 to 1.
    float smokeShare() const;
    static void sootColour(Part& part, float soot);
    Part* smokePuff(const Terrain& terrain, float x, float z, float h, float scale, float soot,
                    float lifeScale, Smoke look);
    void dustPuff(const Terrain& terrain, float x, float z, float scale, Colour colour, float opacity);
    void trailPuff(Vec3 pos, float size, bool heavy);
    static float fireballRadius(float strength);

    // ---------------------------------------------------------------- ground_marks.cpp

    static DustTint dustTint(const game::World& world, float x, float z);
    DustTint groundDust(float x, float z, bool sand) const;
    // Share of sand around a point, 0 to 1.
    static float sandShare(const game::World& world, float x, float z);
    void mixGround(Part& part, float weight) const;
    static void groundMark(Part& part, const Terrain& terrain); // sets its corners
    // A negative glow time follows from the strength.
    void scorchMark(const Terrain& terrain, float x, float z, float size, float strength, bool paleRim,
                    float glowTime);
    int emitGroundMark(const Inst& inst, const Terrain& terrain); // returns how many it became

    // ---------------------------------------------------------------- update.cpp

    void update(const Effects& effects, const game::World& world, const Terrain& terrain, float dt,
                const Hidden& hidden);
    void reset();

    // ---------------------------------------------------------------- explosions.cpp

    // `grounded`: near enough to the ground to raise dust. `primary`: it may leave a scorch.
    void explosion(const Terrain& terrain, float x, float z, float h, float size, bool sand, bool grounded,
                   bool primary);
    void addBurner(float x, float z, float height, float strength, float life);
    // A ring of dust that runs over the ground.
    void shockRing(const Terrain& terrain, float x, float z, float life, float size0, float size1,
                   Colour colour, float opacity);

    // ---------------------------------------------------------------- impacts.cpp

    void impact(const Terrain& terrain, float x, float z, float h, float size, bool sand, bool hard);
    void artillery(const Terrain& terrain, float x, float z, float h, float size, bool sand, bool hard);

    // ---------------------------------------------------------------- weapon_fire.cpp

    void muzzle(const Terrain& terrain, float x, float z, float h, float dx, float dz,
                render::WeaponClass kind);
    void tracer(const Terrain& terrain, float x0, float z0, float h0, float x1, float z1, float h1);

    // ---------------------------------------------------------------- vehicle_dust.cpp

    float groundDustK() const;
    static bool groundVehicleAt(const game::World& world, float x, float z);
    void vehicleDust(const Effects& effects, const game::World& world, const Terrain& terrain, float dt,
                     const Hidden& hidden);
    void trailDust(const Terrain& terrain, float x, float z, float fx, float fz, float side, float weight,
                   float amount, bool sandy, const DustTint& tint);

    // ---------------------------------------------------------------- drop_ins.cpp

    void dropIn(const Terrain& terrain, float x0, float z0, float x1, float z1, render::Colour ground,
                bool alternative);
    void placementRings(const game::World& world, const Terrain& terrain, const Hidden& hidden);
    void placementRing(const game::World& world, const Terrain& terrain, float x0, float z0, float x1,
                       float z1, bool sandy);

    // ---------------------------------------------------------------- wreck_fires.cpp

    void burnWrecks(const Terrain& terrain, float dt, float room, const Hidden& hidden);
    void wreckBlast(const Terrain& terrain, const Wrecks::Hulk& hulk, float scale, bool sand);
    void wreckDebris(Vec3 origin, int sizeStep, Vec3 velocity, int chunks, int fragments);
    void crashTrail(Wrecks::Hulk& hulk, float dt, float room);
    void crashImpact(const Terrain& terrain, const Wrecks::Hulk& hulk);

    // ---------------------------------------------------------------- building_life.cpp

    // After the frame's update.
    void buildingLife(const Terrain& terrain, const LifeSource* sources, int count, float night);

    // ---------------------------------------------------------------- see_through.cpp

    void seeThrough(const Frame& frame);

    // ---------------------------------------------------------------- instances.cpp

    void lights(std::vector<Light>& out) const;
    // Fills `instances` with what the frame shows.
    void buildInstances(const Frame& frame, const Effects& effects, const Terrain& terrain,
                        const Hidden& hidden);

    // ---------------------------------------------------------------- drawing.cpp

    // Null, with the reason in the log, when the GPU cannot draw it.
    static std::unique_ptr<CinematicFx> create(SDL_GPUDevice* device, SDL_GPUTextureFormat colour,
                                               SDL_GPUTextureFormat depth, SDL_GPUSampleCount samples);
    void prepare(SDL_GPUCommandBuffer* commands, const Frame& frame, const Effects& effects,
                 const Terrain& terrain, const Hidden& hidden); // before the frame's passes
    // Whether large soft particles can be drawn at half the scene's size.
    bool ensureHalf(int width, int height, SDL_GPUTextureFormat depth);
    bool hasHalfParts() const { return instCount > sceneCount && halfCount > 0 && noiseUploaded_; }
    SDL_GPUTexture* halfColour() const { return halfColour_.get(); }
    SDL_GPUTexture* halfDepth() const { return halfDepth_.get(); }
    bool draw(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Frame& frame);
    bool drawHalf(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Frame& frame);
    void composite(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* scene, int width, int height);

    // --- Set by the renderer for each frame ----------------------------------------------------------------
    Wrecks* wrecks = nullptr; // null: there are none
    bool groundDustOn = true, ringsOn = true;
    std::vector<UnitPin> pins;
    bool halfActive = false; // what ensureHalf returned

    // --- The pool and the clock ----------------------------------------------------------------------------
    std::vector<Part> parts;
    Part scratch;
    std::uint32_t serial = 0, thinCount = 0;
    std::uint32_t frameNo = 0;
    float frameDt = 0; // 0 while the game stands still
    const Vec3 wind{13, 0, -6};
    const game::World* world = nullptr; // during an update

    // --- How much may be shown: see Effects ----------------------------------------------------------------
    int intensity = Effects::Balanced;
    float eventLoad = 0, busy = 0, area = 1;
    bool exempt = false; // what is added now is kept as it is

    // --- What lasts ----------------------------------------------------------------------------------------
    std::vector<Glow> glows;
    std::vector<Burner> burners;
    std::vector<DelayedBlast> delayedBlasts;
    bool onUnit = false;    // the explosion hits a vehicle
    bool hulkBlast = false; // the explosion is that of a wreck
    std::unordered_map<std::uint32_t, Shell> shells;
    std::unordered_map<std::uint32_t, float> sourceAcc;      // smoke that each source owes
    std::unordered_map<std::uint32_t, Track> tracks;         // by side << 16 | slot, like the next
    std::unordered_map<std::uint32_t, std::uint32_t> placed; // creation ticks, plus one
    bool primed = false;                                     // the buildings on the map are known
    float ringClock = 0;
    double lifeClock = 0;
    std::unordered_map<std::uint32_t, float> lifeAcc;
    std::unordered_map<std::uint32_t, LifeEvt> lifeEvents;
    std::vector<Light> lifeLights;

    // --- The frame's instances: the scene pass's first -----------------------------------------------------
    std::vector<Order> orders;
    std::vector<Inst> instances;
    std::uint32_t instCount = 0, sceneCount = 0, halfCount = 0;
    // Of the ground under those at half resolution: west, north, east, south.
    std::array<float, 4> halfBounds{};

private:
    struct Burst { // what the layers of one explosion share
        float x = 0, z = 0, ground = 0;
        float size = 0, radius = 0;
        float root = 0; // of the size
        float room = 1; // see load()
    };

    // explosions.cpp, impacts.cpp
    void blastGround(const Terrain& terrain, const Burst& burst, bool sand, bool primary);
    void hotBurst(const Burst& burst, float h);
    void throwEarth(const Terrain& terrain, const Burst& burst, float h, bool sand);

    static constexpr std::uint32_t kHalfTag = 3; // of orders: drawn at half the scene's size
    struct Noise;                                // the volume that gives smoke its shape

    // particles.cpp
    bool budgetSpawn(Part& part);
    float thinningHash();

    struct SeenPin { // on the camera's plane
        float x = 0, y = 0, depth = 0;
        float radius = 0, thinned = 0;
    };
    struct SmokeLight {
        Vec3 pos;
        float reach2 = 0; // squared
        Colour colour;
    };

    // instances.cpp
    static float sizeNow(const Part& part);
    void gatherLights(const Effects& effects, const Terrain& terrain);
    Colour lightAt(Vec3 pos) const;
    Inst instanceOf(const Part& part, const Frame& frame, const Terrain& terrain) const;
    void addDustShadow(const Part& part, const Frame& frame, const Terrain& terrain);

    // update.cpp
    void startWrecks(const Effects& effects, const Terrain& terrain, const Hidden& hidden);
    void show(const Effects::FxEvent& event, const Terrain& terrain);
    void collapse(const Effects::FxEvent& event, const Terrain& terrain);
    void followShell(const Effects::FxEvent& event, const Terrain& terrain);
    void fireDelayedBlasts(const Terrain& terrain, const Hidden& hidden);
    void capBurners(const Hidden& hidden);
    void runBurners(const Terrain& terrain, float room, const Hidden& hidden);
    void runSmokeSources(const Effects& effects, const Terrain& terrain, float room, const Hidden& hidden);
    void move(const Terrain& terrain);
    void land(Part& part, Vec3 before, const Terrain& terrain);

    // drawing.cpp
    void countPixels(const Frame& frame);
    void bindCommon(SDL_GPURenderPass* pass, SDL_GPUCommandBuffer* commands, const Frame& frame,
                    const GpuPipeline& pipe) const;

    std::uint32_t rng_ = 0x2545f491;
    GameClock clock_;
    std::vector<std::uint8_t> taken_; // by event: a wreck's blast stands for it
    std::vector<std::size_t> order_;  // scratch, like the next
    std::vector<Effects::SmokeSource> sources_;
    std::vector<SeenPin> seenPins_;
    std::vector<std::uint32_t> pinStarts_; // by cell of a grid
    std::vector<Light> ownLights_;
    std::vector<SmokeLight> smokeLights_;

    SDL_GPUDevice* device_ = nullptr;
    SDL_GPUTextureFormat colourFormat_{}, halfDepthFormat_{};
    GpuPipeline pipe_, halfPipe_, compositePipe_;
    GpuTexture noiseTexture_, halfColour_, halfDepth_;
    GpuSampler noiseSampler_, halfSampler_;
    std::unique_ptr<Noise> noise_; // until it is on the GPU
    bool noiseUploaded_ = false;
    int halfWidth_ = 0, halfHeight_ = 0;
    bool halfFailed_ = false;
    GpuBuffer instBuffer_;
    GpuTransfer instTransfer_;
    std::uint32_t instRoom_ = 0;
    struct { // sums
        int frames = 0;
        double scene = 0, half = 0, scenePixels = 0, halfPixels = 0;
    } stats_;
};

} // namespace vyr::render3d
