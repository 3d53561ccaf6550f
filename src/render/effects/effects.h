// Smoke, fire, sparks, lights and marks of the enhanced looks. They watch the world and never change it; all
// chance comes from a generator of their own. The game's explosions and projectiles are only signs here: what
// they look like is told by their names.
//
// The functions are grouped by the file that defines them. Main thread only.
#pragma once

#include "formats/data/templates.h"
#include "render/battlefield/camera.h"
#include "render/drawing.h"
#include "render/effects/assembly.h"
#include "render/effects/drop_ins.h"
#include "render/effects/effect_records.h"
#include "render/sprites/effect_anchors.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace vyr::game {
struct Building;
struct Bullet;
struct Explosion;
struct ShotEvent;
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {

class MuzzleTips;
class SmoothDrive;
class TileAtlas;

class Effects {
public:
    enum Level { Clean, Balanced, Cinematic };
    // The wreck of a vehicle, drawn with its sprites.
    struct Hulk {
        std::int32_t side = 0, slot = 0;
        std::int32_t type = 0;
        std::int32_t colour = 0; // house colour slot
        float x = 0, y = 0;      // world pixels
        float facing = 0, turretFacing = 0;
        float age = 0, life = 0;
        float crush = 0; // 0 to 1, by what drives over it
        float phase = 0; // of its embers
    };
    struct HulkLook {
        float brightness = 1, ember = 0, alpha = 1;
    };
    // What the effects keep of a living unit.
    struct Tread { // a point of the mark that a vehicle leaves
        float x = 0, y = 0, angle = 0;
        float age = 0;                // seconds
        float travel = 0, turned = 0; // how far the vehicle had driven, and turned (radians)
        float grip = 0;               // the share of ground there that takes marks
        std::uint32_t serial = 0;     // 0: none
        std::uint32_t before = 0;     // the serial of the mark's point before it; 0: it begins here
        std::int32_t type = -1;       // of the unit
        bool onSpot = false;          // it only turned
        bool print = false;           // shows in the flat view
    };
    struct Trail { // what a vehicle needs to go on with its mark
        bool begun = false;
        float heading = 0, laidHeading = 0; // radians
        float travel = 0, turned = 0, sinceTread = 0;
        std::uint32_t last = 0;      // 0: no mark is open
        std::optional<Tread> left{}; // where it last left the ground that takes marks
    };
    struct UnitVisual {
        std::int32_t type = -1;             // -1: nothing to tell
        float facing = 0, turretFacing = 0; // smoothed, 32 to a turn
        float x = 0, y = 0;
        float dustGap = 0; // pixels driven
        float idle = 0;    // seconds
        bool moving = false;
        Trail trail{};
    };
    // How a falling building's picture is cut into slabs and sinks.
    struct CollapseLook {
        struct Slab {
            float u0 = 0, u1 = 1; // left and right edge, as fractions of the picture's width
            float drop = 0;       // fraction of its height
            float lean = 0;       // world pixels by which the top edge is shifted
        };
        std::int32_t slabCount = 0;
        std::array<Slab, 7> slabs{};
        float brightness = 1;
        float shiftX = 0, shiftY = 0; // world pixels
        float sink = 0;               // of the whole building
        float alpha = 1;
    };
    // What happened in this frame, for those who show it in their own way.
    struct FxEvent {
        enum class Kind : std::uint8_t {
            Blast,
            Impact,
            GroundFire, // of a destroyed vehicle
            Wreck,      // a building falls
            Muzzle,     // `extra`: where it points, x and y
            Tracer,     // `extra`: its end, x, y and height
            Projectile, // in the air, in every frame
            Shell,      // of the artillery, lands
            Smoke,
        };
        Kind kind = Kind::Blast;
        float x = 0, y = 0, height = 0; // above the ground
        float size = 1;
        bool sand = false;
        bool hard = false; // it hit a building or something in the air
        WeaponClass weaponClass = WeaponClass::None;
        std::array<float, 3> extra{};
        std::uint32_t id = 0; // of a projectile
    };
    struct SmokeSource { // a fire
        float x = 0, z = 0, height = 0;
        float strength = 0;
        std::uint32_t id = 0; // the same in every frame
    };
    struct DropInImpact { // a delivered building that touched down
        SDL_FRect area{}; // world pixels
        Colour ground = 0;
        bool popsUp = false; // it did not fall
    };
    struct Budget { // how much there is to show: see update.cpp
        int level = Balanced;
        float load = 0, busy = 0, area = 1;
    };
    // World point to screen point; false when it cannot be shown.
    using Project = std::function<bool(float x, float y, float& screenX, float& screenY)>;

    // ---------------------------------------------------------------- effects.cpp

    Effects(SDL_Renderer* renderer, const formats::Templates& templates);
    void setHouseColours(const HouseColours& colours);
    void reset();
    const UnitVisual* unitVisual(int side, int slot) const; // null: none

    // ---------------------------------------------------------------- update.cpp

    // Once a frame; `seconds` of game time passed since the last.
    void update(const game::World& world, const TileAtlas& atlas, float seconds, const Camera& camera, int w,
                int h, bool shroudOn);

    // ---------------------------------------------------------------- drawing.cpp

    void drawGround(const Camera& camera);
    void drawMarks(const Camera& camera);
    void drawAir(const Camera& camera);
    void drawPost(int w, int h);
    void buildHaze(std::vector<SDL_Vertex>& vertices, std::vector<int>& indices, const Project& project,
                   float w, float h, bool calmMiddle) const;

    // For the 3D look, which draws the same things in its own way. All particles, in the order of drawing:
    // those of this frame only, then the others; none while they are hidden.
    std::array<std::span<const Particle>, 2> particles() const;
    const std::vector<GroundMark>& marks() const { return marks_; }
    void treadMarks(std::vector<GroundMark>& out) const; // adds them
    // A ring: the point with serial s lies at s modulo its size.
    const std::vector<Tread>& treads() const { return treads_; }
    std::uint32_t lastTread() const { return lastTread_; } // 0: none was laid
    const std::vector<EffectLight>& lights() const { return lights_; }
    SDL_Texture* texture() const { return texture_.get(); }
    static bool hideParticles(); // all of them, for tests
    void smokeSources(std::vector<SmokeSource>& out) const;
    Budget budget() const { return {level, blastLoad_, busy_, areaScale_}; }
    // Its place in that texture.
    static void texRect(Tex tex, float& left, float& top, float& right, float& bottom);
    // Size (world pixels) and colour now; false while it waits.
    bool particleLook(const Particle& particle, float& size, SDL_FColor& colour) const;

    // ---------------------------------------------------------------- craters.cpp

    // Two layers of the crater texture: the ground's relief in its colour, and soot and dust over it.
    struct CraterDecal {
        float x = 0, y = 0, size = 0; // world pixels, its middle
        float u0 = 0, u1 = 1;
        std::array<float, 2> v0{}, v1{}; // of the layers
        Colour ground = 0;
        float strength = 1; // of the second layer
    };
    // The craters of a block of cells.
    void craterDecals(const game::World& world, const TileAtlas& atlas, int x0, int y0, int x1, int y1,
                      bool shroudOn, std::vector<CraterDecal>& out) const;
    SDL_Texture* craterTexture() const { return craterTexture_.get(); }
    // Draws them; false when they cannot be drawn.
    bool drawCraters(const game::World& world, const TileAtlas& atlas, const Camera& camera, int x0, int y0,
                     int x1, int y1, bool shroudOn);

    // ---------------------------------------------------------------- hulks.cpp, wrecks.cpp

    HulkLook hulkLook(const Hulk& hulk, double clockSeconds) const;
    // True while the building's collapse shows.
    bool collapseLook(int side, int slot, CollapseLook& look, float ageSeconds) const;

    int level = Balanced;
    float density = 1;      // of burning buildings' smoke and sparks
    bool startDust = false; // vehicles that set off raise some
    bool hulksOn = true;

    int particleCount = 0;
    float shakeX = 0, shakeY = 0; // world pixels added to the camera
    double clock = 0;             // seconds
    std::vector<Hulk> hulks;
    // Of the 3D camera, in radians from straight down. Without one, what is high up is drawn further north.
    std::optional<float> viewTilt;
    bool cinematicFeed = false;         // the 3D look shows the effects in its own way
    bool wrecks3d = false;              // and how what is shot down falls and burns
    std::vector<FxEvent> events;        // of this frame, for it
    std::vector<DropInImpact> landings; // of this frame
    bool hasHaze = false;               // there are sources of refraction
    bool tintOn = false;
    std::array<float, 3> tint{1, 1, 1};
    std::vector<std::uint8_t> drawsExplosion; // by explosion type: in place of its sprite
    std::array<WeaponClass, 64> weaponClasses{};
    const MuzzleTips* muzzleTips = nullptr;
    const EffectAnchors* anchors = nullptr;
    const SmoothDrive* drive = nullptr;
    const DropInSource* dropInSource = nullptr;
    const AssemblySource* assemblySource = nullptr;

private:
    static constexpr std::size_t kMostFires = 160;

    struct Area {
        float left = 0, top = 0, right = 0, bottom = 0;
        bool has(float x, float y) const { return x >= left && x <= right && y >= top && y <= bottom; }
    };
    // What an update works with.
    struct Frame {
        const game::World& world;
        const TileAtlas& atlas;
        float seconds;
        const Camera& camera;
        int w, h;
        bool shroudOn;
        bool first; // after a reset

        // The view with a margin; the lower one leaves room for what is tall.
        Area view(float margin, float below) const;
        bool hidden(float x, float y) const; // under the shroud
    };
    struct Way {
        float x = 0, y = 0; // of length 1
    };
    struct BudgetScope { // what is added meanwhile may be thinned
        explicit BudgetScope(Effects& effects) : depth(effects.budgetDepth_) { ++depth; }
        ~BudgetScope() { --depth; }
        BudgetScope(const BudgetScope&) = delete;
        BudgetScope& operator=(const BudgetScope&) = delete;
        int& depth;
    };

    struct FedScope { // what is added meanwhile the 3D look may show in its own way
        explicit FedScope(Effects& effects) : depth(effects.fedDepth_) { depth += effects.cinematicFeed; }
        ~FedScope() { depth = before; }
        FedScope(const FedScope&) = delete;
        FedScope& operator=(const FedScope&) = delete;
        int& depth;
        const int before = depth;
    };

    struct Flash {
        float x = 0, y = 0, z = 0; // y as drawn
        float radius = 0;
        Colour colour = 0;
        float age = 0, life = 0, rise = 0;
        bool fed3d = false; // see EffectLight
    };
    enum class ScorchKind : std::uint8_t {
        Scorch,
        FireScorch,
        ShockRing,
        DustRing,
        Splash,
        Furrow,
        Impact,
        LargeRing,
    };
    struct Scorch {
        float x = 0, y = 0, size = 0, angle = 0, age = 0, life = 0;
        ScorchKind kind = ScorchKind::Scorch;
        std::uint32_t seed = 0;
        float strength = 1;
        Colour colour = 0;
    };
    struct Fire {
        float x = 0, y = 0, age = 0, life = 0;
        float strength = 0;
        float licks = 0; // owed
        float smoke = 0; // how often a lick brings some; above 0.3 a column
    };
    struct DropIn {
        std::int32_t side = 0, slot = 0, type = 0;
        std::int32_t cellX = 0, cellY = 0;
        float progress = 0, burn = 0;
        double landed = -1e9; // on the clock
        SDL_FRect area{};     // world pixels
        Colour ground = 0;
        bool popsUp = false, seen = true;
    };
    struct AssemblySeen { // a building that is being put together
        std::int32_t side = 0, slot = 0, type = 0;
        std::int32_t cellX = 0, cellY = 0;
        float lastProgress = -1, progress = 0;
        SDL_FRect area{}; // world pixels
        float dust = 0;   // owed
        Colour ground = 0;
        bool seen = true, visible = false;
    };
    struct RimSpot { // on the edge of a rectangle, and the way outward
        float x = 0, y = 0, outX = 0, outY = 0;
    };
    struct TailLight {
        EffectLight light;
        float born = 0, seen = 0;
        bool matched = false;
    };
    struct SlotSeen { // of an explosion's or a projectile's slot
        std::int32_t key = -1;
        std::int32_t counter = 0;
        bool done = false; // an explosion without a light
        float x = 0, y = 0, z = 0;
        float flown = 0; // pixels without a trail yet
        bool visible = false;
        std::int32_t beam = -1;
        float muzzleX = 0, muzzleY = 0, muzzleZ = 0; // how far the muzzle lies from where the shot begins
        float reach = 0;                             // 0: no muzzle is known
    };
    struct SonicBeam {
        std::int32_t serial = 0;
        float startX = 0, startY = 0, endX = 0, endY = 0; // as drawn
        float startZ = 0, endZ = 0;                       // heights
        float age = -1;                                   // since its end; negative: it still flies
        float phase = 0, time = 0;
        bool touched = false;
    };
    struct LastShot {
        std::int32_t tick = 0;
        std::uint32_t barrel = 0;
        bool valid = false;
        EffectAnchor muzzle;
    };
    struct Wreck {
        std::int32_t side = 0, slot = 0, type = 0, cellX = 0, cellY = 0;
        std::uint32_t mask = 1; // the footprint's 4 x 4 cells
        std::int32_t cells = 1;
        float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
        float width = 0, height = 0; // of the picture
        Colour ground = 0;
        float power = 0; // 0 to 1, by its size
        float start = 0, lastTime = -0.001f;
        float column = 0, dust = 0, smoke = 0, embers = 0; // owed
        std::uint32_t seed = 0;
        bool alive = true, seen = true;
        bool quiet = false; // only falls down

        float centreX() const { return (x0 + x1) / 2; }
        float centreY() const { return (y0 + y1) / 2; }
        float half() const { return std::max(x1 - x0, y1 - y0) / 2; }
    };
    struct RefineryVent {
        float x = 0, y = 0;
        float intensity = 0, since = 0;
        std::array<float, 8> smoke{}, licks{}; // owed, by flue
        std::uint32_t seed = 0;
    };
    struct AimPoint { // of a projectile in the air
        std::int32_t id = 0;
        float x = 0, y = 0, expiry = 0;
    };
    struct BloomLook {
        float x = 0, y = 0;
        int stage = 1;
        int countdown = 0;
        std::uint32_t hash = 0;
    };
    struct BloomSeen {
        bool bloom = false;
        int type = 0, cellX = 0, cellY = 0;
    };
    struct WormLook {
        std::int32_t side = 0, slot = 0;
        float x = 0, y = 0, heading = 0;
        float trail = 0, sinceRing = 0;
        float dust = 0, grains = 0; // owed
        float surface = 0;          // 0 to 1, how much of it shows
        float strike = 0;           // seconds it still sprays
        Colour ground = 0;
        std::uint32_t hash = 0;
        bool seen = true, visible = false;
    };
    struct BurnPoint {
        float x = 0, y = 0; // from the building's corner
        bool flames = false;
        float heat = 0, sinceFed = 0;
        float shownX = 0, shownY = 0, shownZ = 0; // where it burned last
        std::array<float, 4> tongues{};           // owed, like the next three
        float smoke = 0, sparks = 0, puffs = 0;
        std::uint32_t seed = 0;
    };
    struct BurnSite {
        std::int32_t side = 0, slot = 0, type = 0, cellX = 0, cellY = 0;
        std::vector<BurnPoint> points;
        float health = 1, intensity = 0;
        std::uint32_t seed = 0;
    };
    struct Box {
        float left = 0, top = 0, right = 0, bottom = 0;
    };

    // ---------------------------------------------------------------- effects.cpp

    float rnd(); // 0 to 1
    float rnd(float from, float to) { return from + (to - from) * rnd(); }
    Way anyWay();
    void add(const Particle& particle);
    bool passesBudget(Particle& particle);
    void note(const FxEvent& event);
    float load() const; // less than 1 when there is much to show
    // A spot that shines by itself, grows and fades. A negative age lets it wait.
    void addGlow(Particle::Vector at, float life, std::array<float, 2> size, std::array<Colour, 2> colour,
                 float age = 0);
    void addFlash(float x, float y, float z, float radius, Colour colour, float life, float rise = 0);
    Scorch* addScorch(float x, float y, float size, float life, ScorchKind kind, float strength,
                      Colour colour = 0); // null: no room
    // `y` as drawn, with the height already taken off.
    void addLight(float x, float y, float size, Colour colour, bool smooth, float height = 0);
    void addTrauma(const Frame& frame, float x, float y, float amount);
    Colour gasBody(int colourSlot) const;
    Colour gasGlow(int colourSlot) const;
    static Colour terrainColour(const Frame& frame, float x, float y);
    static std::uint32_t cellFlags(const game::World& world, float x, float y); // 0 off the map
    // The occupied cells of a building type, in pixels from its corner.
    Box footprintBox(int type, std::uint32_t* mask = nullptr) const;

    // ---------------------------------------------------------------- particles.cpp

    void step(float seconds);
    static bool move(Particle& particle, float seconds); // true: it hit the ground
    void preAge(std::size_t first, float seconds);
    void landed(const Particle& particle);

    // ---------------------------------------------------------------- textures.cpp, classes.cpp

    void buildTextures();
    void classify();

    // ---------------------------------------------------------------- drawing.cpp

    static void quad(std::vector<SDL_Vertex>& batch, float x, float y, float halfLength, float halfWidth,
                     float angle, SDL_FColor shade, Tex tex);
    void flush(std::vector<SDL_Vertex>& batch, EffectBlend blend);
    void drawParticle(const Particle& particle, const Camera& camera, const SDL_Rect& view);
    void drawLight(const EffectLight& light, const Camera& camera, const SDL_Rect& view);
    std::vector<SDL_Vertex>& batchOf(EffectBlend blend);

    // ---------------------------------------------------------------- update.cpp

    void showShots(const Frame& frame);
    void ageBeams(float seconds);
    void updateBudget(const Frame& frame);
    void lightFlashes(const Frame& frame);
    void shake(float seconds);
    void smoothLights(bool first);

    // ---------------------------------------------------------------- vehicles.cpp

    void watchUnits(const Frame& frame);
    void watchUnit(const Frame& frame, const game::Unit& unit, UnitVisual& visual);
    void layTread(const Frame& frame, UnitVisual& visual, float moved);
    std::uint32_t addTread(Tread tread); // its serial
    void raiseDust(const Frame& frame, UnitVisual& visual, float moved, Way way, bool setsOff);

    // ---------------------------------------------------------------- explosion_watch.cpp

    void watchExplosions(const Frame& frame, int side);
    void showExplosion(const Frame& frame, const game::Explosion& explosion, SlotSeen& seen, float x, float y,
                       float z, ExClass kind, const Wreck* wreck);
    void lightExplosion(const game::Explosion& explosion, int side, const game::World& world, ExClass kind,
                        bool inWreck);
    float progressOf(const game::Explosion& explosion) const;

    // ---------------------------------------------------------------- explosions.cpp

    struct Blast {
        float late = 0; // seconds that have passed already
        bool crowded = false;
        int house = -1; // colour slot
        float size = 1;
        float shake = 0;
    };
    void spawnExplosion(const Frame& frame, ExClass kind, float x, float y, float z, const Blast& blast);
    void noteExplosion(const Frame& frame, ExClass kind, float x, float y, float z, float size);
    void spawnFireball(const Frame& frame, ExClass kind, float x, float y, float z, float s, bool crowded);
    void dirtyGround(const Frame& frame, ExClass kind, float x, float y, float s, bool crowded);
    void spawnGas(float x, float y, float z, int house);
    void spawnPlasma(float x, float y, float z);
    void igniteGround(float x, float y);
    void spawnImpact(const Frame& frame, float x, float y, float z, float scale);
    void spawnShellDirt(const Frame& frame, float x, float y);
    void spawnArtillery(const Frame& frame, float x, float y, float z, float s);
    void spawnArtilleryGround(const Frame& frame, float x, float y, float z, float s);

    // ---------------------------------------------------------------- projectiles.cpp

    void watchProjectiles(const Frame& frame, int side);
    void watchProjectile(const Frame& frame, const game::Bullet& bullet, int side, SlotSeen& seen);
    void findMuzzle(const Frame& frame, const game::Bullet& bullet, int side, SlotSeen& seen);
    void endProjectile(SlotSeen& seen);
    void layTrail(const Frame& frame, WeaponClass kind, int house, SlotSeen& seen, float x, float y, float z,
                  float step, float spacing);
    void trailPuff(WeaponClass kind, int house, const SlotSeen& seen, float x, float y, float z, Way way);
    void projectileBody(WeaponClass kind, float x, float y, float z, float vx, float vy, float vz, int house,
                        int seed);

    // ---------------------------------------------------------------- weapon_fire.cpp

    void spawnShot(const Frame& frame, const game::ShotEvent& shot, WeaponClass kind);
    bool muzzlePoints(const game::World& world, int side, int slot, std::vector<EffectAnchor>& out) const;
    LastShot* lastShot(const game::World& world, int side, int slot); // null: no such unit
    void spawnMuzzle(WeaponClass kind, float x, float y, float z, float dx, float dy, int house);
    void spawnTracer(float x0, float y0, float z0, float x1, float y1, float z1);

    // ---------------------------------------------------------------- sonic.cpp

    void buildBeams();
    void spawnSonicRipple(float x, float y);

    // ---------------------------------------------------------------- smoke.cpp

    void spawnHarvestDust(const Frame& frame, float x, float y, int direction, bool strong);
    void spawnDamageSmoke(const Frame& frame, float x, float y, float z);
    void spawnFlame(const Frame& frame, float x, float y, float z);
    const game::Building* smokingBuildingAt(const game::World& world, float x, float y) const;

    // ---------------------------------------------------------------- fires.cpp

    void updateFires(const Frame& frame);
    void capColumns(const Frame& frame);
    void flameLick(float x, float y, float z, float scale, float lean);
    bool feedBurn(const Frame& frame, float x, float y, bool flames);
    void updateBurns(const Frame& frame);
    bool coolDown(const Frame& frame, BurnSite& site, float& heat); // false: it is out
    void burn(const Frame& frame, BurnSite& site);
    void burnPoint(const Frame& frame, const BurnSite& site, BurnPoint& point, float strength, float x,
                   float y, float z);
    void burnPlace(const game::World& world, const BurnSite& site, std::size_t point, float& x, float& y,
                   float& z) const;
    void burnMarks();

    // ---------------------------------------------------------------- wrecks.cpp

    void updateWrecks(const Frame& frame);
    void findWreck(const Frame& frame, const game::Building& building);
    void runWreck(const Frame& frame, Wreck& wreck, float from, float to);
    void startWreck(const Frame& frame, const Wreck& wreck, float to);
    void wreckSmoke(Wreck& wreck, float from, float to);
    SDL_FPoint footprintPoint(const Wreck& wreck, int fixed = -1);
    void throwRubble(const Wreck& wreck, int count, float slow, float fast, float low, float high, float top,
                     float late);
    void wreckMarks(const Wreck& wreck);

    // ---------------------------------------------------------------- buildings_at_work.cpp

    void spawnCaptureFlash(const Frame& frame, const game::Building& taken);
    void updateWorkshops(const Frame& frame);
    void spawnRefineryVent(const Frame& frame, float x, float y);
    void updateRefineryVents(const Frame& frame);
    int ventPoints(const game::World& world, const RefineryVent& vent, std::array<EffectAnchor, 8>& out);

    // ---------------------------------------------------------------- spice.cpp

    void updateBlooms(const Frame& frame);
    void trackAims(const Frame& frame);
    float bloomPulse(const BloomLook& bloom) const;
    void spawnBloomBurst(const Frame& frame, float x, float y);
    void spawnBloomGrow(const Frame& frame, float x, float y);
    void spawnSpiceSplash(const Frame& frame, float x, float y);
    void bloomMarks();

    // ---------------------------------------------------------------- worms.cpp

    void updateWorms(const Frame& frame);
    void updateWorm(const Frame& frame, const game::Unit& unit, WormLook& worm);
    void wormMarks();
    void spawnWormStrike(const Frame& frame, float x, float y);
    void spawnWormDust(const Frame& frame, float x, float y);
    void spawnWormSign(const Frame& frame, float x, float y);
    void throwSand(float x, float y, int count, Colour ground, float spread, float slow, float fast,
                   float low, float high, float gravity, std::uint8_t flags);

    // ---------------------------------------------------------------- drop_ins.cpp

    void updateDropIns(const Frame& frame);
    void raiseLandingDust(const DropIn& drop);
    void dropInMarks();
    SDL_FRect siteOf(const game::Building& building) const;
    static RimSpot rimSpot(const SDL_FRect& area, float way); // clockwise from the top left corner

    // ---------------------------------------------------------------- assembly.cpp

    void updateAssemblies(const Frame& frame);
    void workAtSite(const Frame& frame, AssemblySeen& site, const game::Building& building, float before);
    void assemblyMarks();

    // ---------------------------------------------------------------- hulks.cpp

    void updateHulks(const Frame& frame);
    void makeHulk(const game::World& world, float x, float y);

    // ---------------------------------------------------------------- see_through.cpp

    void updateSeeThrough(const Frame& frame);
    static float budgetAlpha(const Particle& particle);

    // ---------------------------------------------------------------- marks.cpp

    void buildMarks();
    void scorchMarks(const Scorch& scorch);

    // ---------------------------------------------------------------- craters.cpp

    void buildCraterTexture();

    SDL_Renderer* renderer_;
    const formats::Templates& templates_;
    TexturePtr texture_, postTexture_, craterTexture_;
    std::array<Colour, 16> gasBodies_{}, gasGlows_{};

    // By the names of the game's data
    std::vector<ExClass> exClasses_;
    std::vector<float> exScales_;
    std::vector<std::uint8_t> harvestDirections_;
    std::array<bool, 60> wheeled_{};
    int spiceWeapon_ = -1, grenadeWeapon_ = -1;

    // What there is to see
    std::vector<Particle> particles_;
    std::vector<Particle> pending_; // made while the others move
    std::vector<Particle> looks_;   // of this frame only, like the next two
    std::vector<EffectLight> lights_;
    std::vector<GroundMark> marks_;
    std::vector<TailLight> tailLights_;
    std::vector<Flash> flashes_;
    std::vector<Scorch> scorches_;
    std::vector<Fire> fires_;
    std::vector<DropIn> dropIns_;
    std::vector<AssemblySeen> assemblies_;
    std::vector<AssemblyPartWorld> assemblyParts_; // of one building at a time
    std::vector<Tread> treads_;
    std::uint32_t lastTread_ = 0;
    std::vector<SonicBeam> beams_;
    std::int32_t beamSerial_ = 1;
    std::vector<Wreck> wrecks_;
    std::vector<std::int32_t> taken_; // buildings that were taken over before this frame
    std::vector<RefineryVent> vents_;
    std::vector<AimPoint> spiceAims_, grenadeAims_;
    std::vector<BloomLook> blooms_;
    std::array<BloomSeen, 30> bloomsSeen_{};
    std::vector<WormLook> worms_;
    std::vector<BurnSite> burnSites_;
    std::vector<SDL_FPoint> deathPoints_;

    // What was seen of the world, by side and slot
    std::array<std::vector<SlotSeen>, 8> explosionsSeen_, projectilesSeen_;
    std::array<std::vector<UnitVisual>, 8> unitVisuals_;
    std::array<std::vector<LastShot>, 8> lastShots_;
    std::uint32_t lastShotTick_ = 0;
    std::vector<SDL_FPoint> blastPoints_, lightPoints_; // of this frame

    // How much may be shown
    int budgetDepth_ = 0, fedDepth_ = 0;
    std::uint32_t budgetCounter_ = 0;
    float blastLoad_ = 0, busy_ = 0, areaScale_ = 1;

    bool primed_ = false; // after the first update
    float trauma_ = 0;
    std::uint32_t random_ = 0x9e3779b9;
    bool customBlendOk_ = true;

    std::vector<SDL_Vertex> alphaBatch_, addBatch_, lightBatch_;
    std::vector<CraterDecal> craterScratch_;
    std::vector<GroundMark> treadScratch_;
    std::vector<EffectAnchor> anchorScratch_;
};

} // namespace vyr::render
