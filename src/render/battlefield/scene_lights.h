// The lamps of buildings and vehicles at night, and the glows that buildings show at any time of day.
#pragma once

#include "render/battlefield/camera.h"
#include "render/battlefield/scene_light.h"
#include "render/drawing.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <vector>

namespace vyr::formats {
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
struct Building;
class World;
} // namespace vyr::game

namespace vyr::render {

class Effects;
class EffectAnchors;

// How far a delivered building has dropped in: 0 to 1, negative when it is not dropping.
class DropInSource {
public:
    virtual ~DropInSource() = default;
    virtual float buildingDropIn(const game::World& world, int side, int slot) const = 0;
};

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
};

class SceneLights {
public:
    enum class Which { All, Ground, Air };

    SceneLights(SDL_Renderer* renderer, const formats::Templates& templates);

    // Gathers the lights in the view (left, top, right, bottom). The status lists have an entry for each type
    // and may be null.
    void update(const game::World& world, const SceneLight& light, double clockSeconds,
                const float (&view)[4], bool shroudTest, const Effects* effects, const EffectAnchors* anchors,
                const std::vector<std::uint8_t>* buildingArt, const std::vector<std::uint8_t>* unitModels);
    void draw2D(const Camera& camera, int w, int h, Which which);
    // Appends the screen rectangles of the lights on the ground, or of those in the air.
    void screenRects2D(const Camera& camera, int w, int h, bool airborne, std::vector<SDL_FRect>& out) const;

    const DropInSource* dropIn = nullptr;
    bool coldHeadlights = false;
    Rgb gain{1, 1, 1};
    std::vector<Lamp> lights;
    std::vector<Flare> flares;
};

struct WeldFlash {
    int which = -1; // of the building's weld points
    float intensity = 0;
    float size = 1;
};

// Colours of the work lamps and of a launching missile's flame, as 0xRRGGBB.
inline constexpr std::uint32_t kWorkLamp = 0xFFC880;
inline constexpr std::uint32_t kLaunchHalo = 0xFF9A48;
inline constexpr std::uint32_t kLaunchCore = 0xFFF0C8;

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
// The soft round glow that all of these are drawn with; null when it cannot be made.
TexturePtr makeWeldGlowTexture(SDL_Renderer* renderer);

} // namespace vyr::render
