// The lamps of buildings and vehicles at night, and the glows that buildings show at any time of day.
#pragma once

#include "game/world/types.h"
#include "render/battlefield/camera.h"
#include "render/battlefield/scene_light.h"
#include "render/drawing.h"
#include "render/effects/drop_ins.h"
#include "render/sprites/effect_anchors.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vyr::formats {
struct BuildingTemplate;
struct Templates;
struct UnitTemplate;
} // namespace vyr::formats

namespace vyr::game {
struct Building;
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {

class Effects;

// A pool of light on the ground, or a cone. World pixels.
struct Lamp {
    std::uint8_t shape = 0; // 0 pool, 1 cone
    float x = 0, y = 0, height = 0;
    float reach = 0;
    float dirX = 0, dirY = 1;
    float tilt = 0;
    float spread = 0.45f;
    float red = 0, green = 0, blue = 0;
    float intensity = 0;
    float softness = 1;
    std::uint32_t id = 0;
    bool airborne = false;
    bool cold = false;
    float width = 0;
};

struct Flare {
    float x = 0, y = 0, height = 0;
    float size = 0;
    float red = 0, green = 0, blue = 0;
    float intensity = 0;
    float falloff = 14;
    bool airborne = false;
    bool flat = false; // a flyer's, as high as it flies in the flat view
};

class SceneLights {
public:
    enum class Which : std::uint8_t { All, Ground, Air };
    // What a type's building is drawn with.
    enum class Art : std::uint8_t { Game, Pack, Model, ConsoleModel }; // the last knows of no lamps

    // ---------------------------------------------------------------- scene_lights.cpp

    SceneLights(SDL_Renderer* renderer, const formats::Templates& templates);

    // Gathers the lights in the view (left, top, right, bottom). `buildingArt` and `unitModels` have an entry
    // for each type and may be null.
    void update(const game::World& world, const SceneLight& light, double clockSeconds,
                const float (&view)[4], bool shroudTest, const Effects* effects, const EffectAnchors* anchors,
                const std::vector<std::uint8_t>* buildingArt, const std::vector<std::uint8_t>* unitModels);

    // ---------------------------------------------------------------- scene_lights_2d.cpp

    void draw2D(const Camera& camera, int w, int h, Which which);
    // Appends the screen rectangles of the lights on the ground, or of those in the air.
    void screenRects2D(const Camera& camera, int w, int h, bool airborne, std::vector<SDL_FRect>& out) const;

    // For the 3D look; null when they could not be made.
    SDL_Texture* flareTexture() const { return flareTexture_.get(); }
    // Dust in a shaft of light, seen from the side; its left half goes on in its right one.
    SDL_Texture* shaftTexture() const { return shaftTexture_.get(); }

    const DropInSource* dropIn = nullptr;
    bool coldHeadlights = false;
    Rgb gain{1, 1, 1};
    std::vector<Lamp> lights;
    std::vector<Flare> flares;

private:
    enum class UnitClass : std::uint8_t { None, Light, Vehicle, Heavy, Harvester, Mcv, Flyer };
    enum class BuildingClass : std::uint8_t {
        None,
        Yard,
        Refinery,
        Barracks,
        Factory,
        Starport,
        Outpost,
        Palace,
        Research,
        RepairPad,
        Silo,
        WindTrap,
        Turret
    };
    // When a harvester last worked, and since when.
    struct WorkHold {
        double lastActive = 0, since = 0;
    };
    struct Spot {
        float x, y, height;
    };
    using Quad = std::array<SDL_FPoint, 4>;
    struct Batch {
        std::vector<SDL_Vertex> vertices;
        std::vector<int> indices;

        void clear();
        void add(const Quad& quad, SDL_FColor colour, int copies = 1);
    };

    // scene_lights.cpp
    static UnitClass classOf(const formats::UnitTemplate& unit, std::string_view name);
    static BuildingClass classOf(const formats::BuildingTemplate& building, std::string_view name);
    bool hidden(float x, float y) const;
    void pool(Spot at, float reach, std::uint32_t colour, float intensity, float softness);
    void cone(Spot at, float reach, float dirX, float dirY, float intensity, float width, float tilt);
    void flare(Spot at, float size, std::uint32_t colour, float intensity, float falloff = 14);
    void addUnit(const game::Unit& unit, float facing, bool model);
    void addVehicle(const game::Unit& unit, float facing, UnitClass kind);
    void addFlyer(const game::Unit& unit, float facing);
    void addAnchored(const game::Unit& unit, float facing, UnitClass kind);
    float workLevel(const game::Unit& unit, bool working);
    void shadeUnderFlyers();

    // building_lamps.cpp
    void addBuilding(const game::Building& building, Art art);
    void addAnchorLamps(const game::Building& building, Art art, float level, float lampLevel);
    void addGlow(const game::Building& building, BuildingClass kind, Art art, const SDL_FRect& area,
                 float lampLevel);
    void addLanding(const game::Building& building, Art art, const SDL_FRect& area, float lampLevel);
    void addOwnLamps(const game::Building& building, BuildingClass kind, const SDL_FRect& area,
                     float lampLevel);

    // scene_lights_2d.cpp
    void makeTextures();
    void makeShaftTexture();
    TexturePtr makeTexture(float (*value)(float u, float v), bool onLight);
    static Quad poolQuad(const Lamp& lamp, const Camera& camera);
    Quad coneQuad(const Lamp& lamp, const Camera& camera) const;
    static Quad flareQuad(const Flare& flare, const Camera& camera);
    void drawBatch(Batch& batch, SDL_Texture* texture, bool additive);

    SDL_Renderer* renderer_;
    const formats::Templates& templates_;
    std::array<UnitClass, game::kUnitTypes> unitClass_{};
    std::array<BuildingClass, game::kBuildingTypes> buildingClass_{};

    // Of the update under way
    const game::World* world_ = nullptr;
    const EffectAnchors* anchors_ = nullptr;
    const SceneLight* light_ = nullptr;
    float night_ = 0;
    double clock_ = 0; // seconds
    SDL_FRect view_{};
    bool shroudTest_ = true;
    bool airborne_ = false;
    std::uint32_t objectKey_ = 0, objectCount_ = 0;
    std::vector<EffectAnchor> scratch_;

    std::unordered_map<std::uint32_t, WorkHold> workHolds_; // side << 16 | slot
    TexturePtr poolTexture_, coneTexture_, beamTexture_, flareTexture_, shaftTexture_;
    bool multiplies_ = true; // light brightens in proportion to what is there
    Batch pools_, cones_, coneGlare_, beams_, beamGlare_, flareBatch_;
};

struct WeldFlash {
    int which = -1; // of the building's weld points
    float intensity = 0;
    float size = 1;
};

// Whether a working building's animation makes room for weld flashes, or is never shown.
bool hidesWorkingArt(const game::World& world, const game::Building& building, const EffectAnchors& anchors);
// The weld flashes of a working building, and its lamps and launch flames, at the places that its pictures or
// its model name. Both empty `out` first.
void weldGlows(const game::World& world, const game::Building& building, const formats::Templates& templates,
               const EffectAnchors& anchors, std::vector<GlowSpot>& out);
void workGlows(const game::World& world, const game::Building& building, const formats::Templates& templates,
               const EffectAnchors& anchors, std::vector<GlowSpot>& out);

// A starport's row of lamps while a flyer comes in.
struct LandingLights {
    int lit = 0;
    float level = 1;  // of all lit lamps
    float newest = 1; // and of the last of them besides
};

// ---------------------------------------------------------------- building_glow.cpp

// Glow strength of a building's lit parts, 0 for none. `blink`: 0 steady, 2 pulsing with the working
// animation, else a short flash. `trapWave`: a wind trap's glow follows its power and its vanes.
float buildingGlow(const game::World& world, const formats::Templates& templates, int side, int slot,
                   float night, double clockSeconds, bool trapWave, int blink);
// Which of a working building's `count` weld points flashes now; false for none.
bool weldFlash(const game::World& world, const game::Building& building, const formats::Templates& templates,
               int count, WeldFlash& flash);
// The levels of the first 16 of a working building's `count` lamps; false when none is lit.
bool workLamps(const game::World& world, const game::Building& building, const formats::Templates& templates,
               int count, std::array<float, 16>& levels);
// The flame under a missile that is being launched; false for none.
bool launchFlame(const game::World& world, const game::Building& building,
                 const formats::Templates& templates, float& strength, float& size);
// False when no flyer comes in to land.
bool starportLanding(const game::World& world, const game::Building& building,
                     const formats::Templates& templates, double clockSeconds, int count,
                     LandingLights& lights);
// The soft round glow that all of these are drawn with; null when it cannot be made.
TexturePtr makeWeldGlowTexture(SDL_Renderer* renderer);

} // namespace vyr::render
