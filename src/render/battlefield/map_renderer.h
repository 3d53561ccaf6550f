// Draws the battlefield in the 2D looks. One frame runs through its passes in a fixed order: ground, what
// lies on it, buildings and units from back to front, the air, light, marks and the shroud. Drawing only
// reads the world.
//
// The running game sets the public members, then calls draw(). Pointers are borrowed and may be null, which
// switches off what needs them. The functions are grouped by the file that defines them.
#pragma once

#include "game/world/side.h"
#include "render/battlefield/battlefield_look.h"
#include "render/battlefield/camera.h"
#include "render/battlefield/scene_light.h"
#include "render/drawing.h"
#include "render/effects/effects.h"
#include "render/sprites/effect_anchors.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_rect.h>
#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace vyr::formats {
struct BuildingTemplate;
struct R16Frame;
struct Templates;
struct UnitTemplate;
} // namespace vyr::formats

namespace vyr::game {
struct MapObject;
struct Scenario;
class World;
} // namespace vyr::game

namespace vyr::render {

class MuzzleTips;
class OrderFeedback;
class ShroudHaze2D;
class SoftShroud;
class StormGusts;
class StormLightning;
class TerrainLayer;
class TileAtlas;
class WildlifeSprites;
class WindLayer;

// The row of the house colours in which a side's sprites are drawn.
int colourSlotOf(const game::World& world, int side);
// The same, but for a colour of the player's own the nearest preset: 0 to 7.
int presetOf(const game::World& world, int side);

class MapRenderer : public BattlefieldLook {
public:
    enum class Blend : std::uint8_t {
        Normal,   // shadow, then picture
        Flash,    // and the picture once more, as light
        Additive, // as light
        Half,     // half transparent
        Shadow,   // the picture's outline, as a shadow
        Subtract,
        Add,
        RedShift,
        GreenShift,
        Wreck, // darkened, with embers
    };

    MapRenderer(SDL_Renderer* renderer, TileAtlas& atlas, SpriteCache& sprites,
                const formats::Templates& templates);
    ~MapRenderer();
    MapRenderer(const MapRenderer&) = delete;
    MapRenderer& operator=(const MapRenderer&) = delete;

    // ---------------------------------------------------------------- What the running game sets

    // Beside the members of BattlefieldLook:
    bool showMarkers = false; // the map's markers
    float frameSeconds = 0;   // since the frame before
    double renderTick = -1;   // the tick this frame shows, with its fraction; -1: the world's own
    std::array<float, 3> ambientTint{1, 1, 1};
    std::array<float, 3> sunDir{-0.45f, 0.75f, -0.48f};
    float sunAzimuth = 135; // degrees
    TerrainLayer* terrainLayer = nullptr;
    const OrderFeedback* orderFeedback = nullptr;
    TileAtlas* atlas; // set again whenever it is rebuilt

    // ---------------------------------------------------------------- map_renderer.cpp

    // Draws a w x h view into the renderer's current target.
    void draw(const game::World& world, const game::Scenario& scenario, const Camera& camera, int w, int h);
    // Advances the effects by the time since the last call. draw() does it; the 3D look calls it itself.
    void updateEffects(const game::World& world, const Camera& camera, int w, int h);

    void setModernEffects(bool on);
    void resetEffects();
    int effectParticles() const;
    Effects* effects() { return effects_.get(); }
    SoftShroud* softShroud() { return softShroud_.get(); }
    // For a new world.
    void forgetWorld();

    // ---------------------------------------------------------------- prefetch.cpp

    // Once, after the sprite cache's memory budget is set.
    void enableArtPrefetch();
    // Before every frame. `view` is left, top, right and bottom in world pixels; null: the whole map.
    void prefetchArt(const game::World& world, const float* view);

    // ---------------------------------------------------------------- blits.cpp

    // (x, y) is the picture's top left corner in world pixels, the angle is in degrees, clockwise, about
    // the pivot in world pixels.
    void blit(const Sprite& sprite, float x, float y, const Camera& camera, Blend blend = Blend::Normal,
              float angle = 0, float pivotX = 0, float pivotY = 0);
    // (x, y) is where the sprite's hotspot lands, in world pixels; it turns about it.
    void blitUnit(const Sprite& sprite, float x, float y, const Camera& camera, Blend blend = Blend::Normal,
                  float angle = 0);
    // (x, y) is the top left corner on the screen; `scale` is screen pixels per sprite pixel.
    void blitScreen(const Sprite& sprite, float x, float y, float scale, Blend blend = Blend::Normal,
                    float angle = 0, SDL_FPoint pivot = {0, 0});

private:
    struct Cells {
        int x0, y0, x1, y1; // x1 and y1 are the first beyond
    };
    struct GlowDraw {
        SDL_Texture* texture;
        SDL_FRect rect;
        float strength;
    };
    // Who casts the shadow being drawn, in screen pixels.
    struct ShadowPivot {
        bool active = false;
        float x = 0, y = 0;
        float reachX = 0, reachY = 0; // shadow pixels closer than this stay where they are
    };
    // How a sprite leans with its vehicle.
    struct BodyPose {
        bool on = false;
        float shearX = 0, shearY = 0;
        float offsetX = 0, offsetY = 0;
        float lift = 0;
        float pivotX = 0, pivotY = 0;
    };
    struct WreckLook {
        float brightness = 1, ember = 0, alpha = 1;
    };
    // Everything set for the drawing of one object.
    struct ObjectState {
        float unitScale = 1;
        float glowStrength = 0;
        float shadowFade = 1; // of the painted shadow: a silhouette was cast, or it is falling apart
        ShadowPivot pivot;
        BodyPose pose;
        WreckLook wreck;
    };
    // Puts it back, also when drawing throws.
    class ObjectScope {
    public:
        explicit ObjectScope(MapRenderer& owner) : owner_(owner) {}
        ~ObjectScope() { owner_.object_ = {}; }
        ObjectScope(const ObjectScope&) = delete;
        ObjectScope& operator=(const ObjectScope&) = delete;

    private:
        MapRenderer& owner_;
    };
    struct Silhouette {
        float foot = 0;          // screen row of the lowest solid pixels
        float squash = 1;        // of everything above it
        SDL_FPoint offset{0, 0}; // of the far side of the shadow
        float spanMin = 0, spanMax = 1;
    };
    // None: objects cast their own shadows. Mask: they draw only these, into the mask. Done: the mask is
    // drawn.
    enum class SilhouettePass : std::uint8_t { None, Mask, Done };
    struct Entry {
        std::int32_t row; // world pixels
        std::int32_t order;
        const game::Building* building;
        const game::Unit* unit;
    };
    // A building that rises out of the sand.
    struct Buildup {
        std::uint32_t seed = 0;
        float stage = 0; // 0 to 1: how much of the picture shows
        float heapBase = 0;
        Rgb soil{0.78f, 0.63f, 0.44f};
        SDL_FRect box{}; // its cells, in world pixels
    };
    struct UnitMark {
        float x, y, half; // screen pixels
    };

    // blits.cpp
    void drawPicture(SDL_Texture* picture, const SDL_FRect& rect, float angle, SDL_FPoint pivot);

    // map_renderer.cpp
    SDL_Texture* acquireTarget(TexturePtr& texture, const char* what);
    SDL_Texture* acquireScene();
    void drawCrates(const game::World& world, const Camera& camera);
    void drawRefraction(const Camera& camera);
    bool drawShroudPass(const game::World& world, const Camera& camera, int w, int h);
    double ticksShown(const game::World& world) const;
    float tickFraction(const game::World& world) const;

    // frame_lights.cpp
    bool drawAmbientTint(int w, int h);
    void drawGlows(std::vector<GlowDraw>& glows);
    void drawLights(const game::World& world, const Camera& camera, int w, int h, bool tinted);
    void composeBloom(SDL_Texture* scene);

    // terrain.cpp
    Cells visibleCells(const game::World& world, const Camera& camera, int w, int h) const;
    bool isShrouded(const game::World& world, int cellX, int cellY) const;
    void drawTerrain(const game::World& world, const Camera& camera, int w, int h);
    void drawDecals(const game::World& world, const Camera& camera, const Cells& cells);
    void drawShroud(const game::World& world, const Camera& camera, int w, int h);
    SDL_Texture* shroudTexture(int shroudByte);

    // lens.cpp
    bool buildLens(const formats::R16Frame& frame, float x, float y, int size);

    // painter.cpp
    bool nearView(const game::Building& building, const Camera& camera) const;
    bool nearView(const game::Unit& unit, const Camera& camera) const;
    bool nearView(float x, float y, float margin, const Camera& camera) const;
    void collect(const game::World& world, const Camera& camera);
    void drawSilhouettes(const game::World& world, const Camera& camera);
    bool blurMask(SDL_Texture* mask, float opacity, float radius);
    void drawSorted(const game::World& world, const Camera& camera);
    void drawUnitMark(const game::Unit& unit, const Camera& camera);

    // shadows.cpp
    void drawShadow(SDL_Texture* texture, const SDL_FRect& rect, float firstRow, float angle,
                    SDL_FPoint pivot, bool fromModel);
    SDL_FRect unitRect(const Sprite& sprite, float x, float y, const Camera& camera) const;
    void prepareSilhouette(const Sprite& body, float x, float y, const Camera& camera, bool infantry);
    void drawSilhouetteShadow(const Sprite& sprite, float x, float y, const Camera& camera, float angle);
    void sweepSilhouette(const Sprite& sprite, float x, float y, const Camera& camera, float angle);
    void projectSilhouette(const Sprite& sprite, float x, float y, const Camera& camera, float k);
    void sweepBuildingSilhouette(const Sprite& sprite, float x, float y, const Camera& camera, float base,
                                 float reveal);
    void sweep(SDL_FPoint offset, int steps);
    void drawToMask(SDL_Texture* texture);
    void drawGeometry(SDL_Texture* texture);

    // units.cpp
    const Sprite* unitSprite(const formats::UnitTemplate& traits, int art, float facing, int colour,
                             bool grey, float& rotation);
    const Sprite* bodySprite(const game::Unit& unit, const formats::UnitTemplate& traits, float facing,
                             int colour, bool grey, float& rotation);
    SDL_FPoint poseBody(const game::Unit& unit, float x, float y, float facing, const Camera& camera);
    void drawUnit(const game::World& world, const game::Unit& unit, const Camera& camera);
    void drawHulks(const game::World& world, const Camera& camera);
    void drawFlyers(const game::World& world, const Camera& camera, bool high);

    // moving_objects.cpp
    void drawParticles(const game::World& world, const Camera& camera, int w, int h);
    void drawExplosions(const game::World& world, const Camera& camera, bool high);
    void drawBullets(const game::World& world, const Camera& camera);
    void drawCursorPuffs(const Camera& camera);
    void drawMarker(const game::MapObject& object, const Camera& camera);

    // buildings.cpp
    float deathAge(const game::World& world, const game::Building& building) const;
    float glowOf(const game::World& world, const game::Building& building) const;
    int houseVariant(const game::World& world, const game::Building& building) const;
    void placeShadow(const game::Building& building, const Camera& camera);
    void drawBuildingBase(const game::World& world, const game::Building& building, const Camera& camera);
    const Sprite* drawBuilding(const game::World& world, const game::Building& building,
                               const Camera& camera);
    void drawCollapsed(const Sprite& sprite, float x, float y, const Camera& camera,
                       const Effects::CollapseLook& look, bool asOne);
    void drawGlowSpots(const std::vector<GlowSpot>& glows, const Camera& camera);

    // buildup.cpp
    static float buildupStage(float progress);
    float risingProgress(const game::World& world, const game::Building& building);
    void prepareBuildup(const game::World& world, const game::Building& building, float progress);
    float buildupCut(const Sprite& sprite, float topY, float groundY, const Camera& camera,
                     float progress) const;
    void blitBuildup(const Sprite& sprite, float x, float y, const Camera& camera, float cut);

    // rubble.cpp: layer 0 lies behind the building, layer 1 before it
    void drawBuildupRubble(const game::Building& building, float x0, float x1, float cut,
                           const Camera& camera, float progress, int layer);
    void drawSoft(SDL_Texture* texture, SDL_FPoint centre, float w, float h, const Rgb& colour, float alpha);
    void drawStain(const Camera& camera, float progress);
    void drawRocks(const Camera& camera, float progress, float cutY);
    void drawDust(const Camera& camera, float x0, float x1, float cutY, float fade);
    void drawSparks(const Camera& camera, int slot, float x0, float x1, float cut, float fade);

    // marks.cpp
    void drawMark(int frame, int x, int y, const Camera& camera);
    void drawPips(int x, int y, int filled, int total, const Camera& camera);
    void drawClassicBox(int x, int y, int size, int health, int maxHealth, const Camera& camera);
    void drawClassicUnitSelection(const game::Unit& unit, const Camera& camera);
    void drawClassicBuildingSelection(const game::World& world, const game::Building& building,
                                      const Sprite* sprite, const Camera& camera);
    int groupOf(const game::Unit& unit) const;
    UnitMark unitMark(const game::Unit& unit, std::int32_t height, const Camera& camera) const;
    void drawSelection(const game::Unit& unit, const Camera& camera);
    void drawPipRow(float x, float y, float w, float h, int filled, int total, float scale);
    void drawBuildingMarks(const game::World& world, const game::Building& building, const Camera& camera);
    void drawHealthBars(const game::World& world, const Camera& camera);

    SDL_Renderer* renderer_;
    SpriteCache& sprites_;
    const formats::Templates& templates_;

    // Of the object being drawn.
    ObjectState object_;
    Silhouette silhouette_;
    Buildup buildup_;

    // Of the frame.
    int viewWidth_ = 0, viewHeight_ = 0;
    ShadowWarp shadowWarp_;
    SilhouettePass silhouettePass_ = SilhouettePass::None;
    std::vector<Entry> entries_;
    std::array<std::vector<GlowDraw>, 2> glowQueues_; // below and above the flyers
    std::size_t glowLayer_ = 0;
    bool flyersDrawn_ = false;
    bool flyerCoverOn_ = false; // blits draw only over the cover rectangles, tinted
    bool flyerCoverHit_ = false;
    std::vector<SDL_FRect> flyerCover_;
    Rgb coverTint_{1, 1, 1};
    double lastEffectsTick_ = -1;
    double hazeClock_ = -1; // seconds

    // Scratch, kept for its capacity.
    std::vector<SDL_Vertex> vertices_;
    std::vector<int> indices_;
    std::vector<SDL_FPoint> points_, texturePoints_;
    std::vector<int> shape_;
    std::vector<GlowSpot> glowScratch_;

    // Made when first needed.
    std::vector<TexturePtr> shroudTextures_; // by shroud byte
    TexturePtr glowTexture_, rockTexture_, puffTexture_;
    TexturePtr sceneTarget_, hazeTarget_, silhouetteMask_, silhouetteBlur_;
    bool sceneTargetHdr_ = false;
    TexturePtr lensTexture_;
    int lensSide_ = 0;
    std::vector<Colour> lens_, lensBehind_, lensPixels_;
    std::unique_ptr<Effects> effects_;
    std::unique_ptr<MuzzleTips> muzzleTips_;
    std::unique_ptr<SoftShroud> softShroud_;
    std::unique_ptr<ShroudHaze2D> shroudHaze_;
    std::unique_ptr<StormLightning> lightning_;
    std::unique_ptr<StormGusts> gusts_;
    std::unique_ptr<WindLayer> windLayer_;
    std::unique_ptr<WildlifeSprites> wildlifeSprites_;
};

} // namespace vyr::render
