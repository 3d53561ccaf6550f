// Turns the world into the cards and decals of one frame: all that has no model. The functions are grouped by
// the file that defines them.
#pragma once

#include "game/world/records.h"
#include "render/battlefield/scene_lights.h"
#include "render/drawing.h"
#include "render/effects/effects.h"
#include "render/sprites/effect_anchors.h"
#include "render/sprites/sprite_cache.h"
#include "render3d/core/cards.h"
#include "render3d/core/flyer_ghosts.h"
#include "render3d/core/game_clock.h"
#include "render3d/core/options3d.h"
#include "render3d/models/track_marks.h"
#include "render3d/scenery/wildlife3d.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace vyr::render {
class SoftShroud;
class TileAtlas;
} // namespace vyr::render

namespace vyr::render3d {

class Scene3D {
public:
    struct Ring { // through which the picture is seen larger; screen pixels
        float x = 0, y = 0, radius = 0;
    };
    // Pictures made by the 3D view itself.
    struct Pictures {
        SDL_GPUTexture* white = nullptr;
        SDL_GPUTexture* ring = nullptr;
        SDL_GPUTexture* disc = nullptr;   // with a soft edge
        SDL_GPUTexture* tracks = nullptr; // from buildTrackTexture
    };

    Scene3D(SDL_Renderer* renderer, render::SpriteCache& sprites, View3D& view);

    // ---------------------------------------------------------------- scene3d.cpp

    void collect(const game::World& world, const Options3D& options, const render::SoftShroud& shroud,
                 float dt, const Pictures& pictures);

    Cards cards;
    FlyerGhosts ghosts;
    std::vector<Ring> rings;
    bool particles3d = false;             // pictures stand back where there are particles for them
    bool designedGround = false;          // not the map's tiles
    Vec3 sun;                             // towards it; set before each frame
    float modelShade = 1;                 // that the frame gives all models; likewise
    std::unique_ptr<Wildlife3D> wildlife; // null: the frame has none
    const render::TileAtlas* atlas = nullptr;
    const render::EffectAnchors* modelAnchors = nullptr; // of what is drawn as a model
    const render::EffectAnchors* packAnchors = nullptr;  // of the art pack's pictures
    // The older game's own pictures, where the art choice has others; may be null.
    render::SpriteCache* originalSprites = nullptr;

private:
    struct AirPoint { // an aircraft seen lately
        float x = 0, y = 0, height = 0, lift = 0;
        std::uint32_t key = 0;
        int age = 0; // frames
    };
    struct Object {      // for the choice of its picture
        char kind = 'u'; // u unit, b building, f flyer, c carried unit
        const char* name = "";
        int type = 0;
    };

    // scene3d.cpp
    void addCraters(const game::World& world);
    void addGroundMarks(const game::World& world, const Pictures& pictures);
    void addCrates(const game::World& world);
    void addExplosions(const game::World& world);
    void addBullets(const game::World& world);
    void addSelection(const game::World& world, const Pictures& pictures);
    void addRepairSigns(const game::World& world);
    const render::Sprite* sprite(int frame, int colour = -1) { return sprites_.get(frame, colour); }

    // pictures3d.cpp
    const render::Sprite* objectSprite(int frame, int colour, const Object& object);
    void noteOriginalArt(const char* kind, int type, int frame);

    // buildings3d.cpp
    struct BuildingPlace {
        View3D::Footprint cells;
        float height = 0;   // of its ground
        SDL_FPoint front{}; // where its pictures stand
        float depth = 0;    // of its middle
        bool flat = false;  // its pictures lie on the ground
        const render::Effects::CollapseLook* collapse = nullptr;
    };
    void addBuildingBase(const game::World& world, const game::Building& building);
    void addBuilding(const game::World& world, const game::Building& building);
    void addLayer(const BuildingPlace& place, const render::Sprite* picture, SDL_FPoint at, Card::Pipe pipe,
                  float flash, float bias);
    void addSinking(const BuildingPlace& place, const render::Sprite& picture, SDL_FPoint at, float bias);
    void addGlows(const BuildingPlace& place);
    void addModelGlows(const game::World& world);
    SDL_GPUTexture* glowTexture();

    // units3d.cpp
    void addUnit(const game::World& world, const game::Unit& unit);
    int facingFrame(const game::Unit& unit, int type, int facing) const;
    void addFlyers(const game::World& world);
    void addFlyer(const game::World& world, const game::Unit& unit);
    void noteAirborne(const game::World& world);
    float airLiftNear(float x, float y, float height) const;
    float bulletLift(const game::World& world, const game::Bullet& bullet, float height);

    // tracks3d.cpp
    void addTrackMarks(SDL_GPUTexture* picture);
    void addTrack(const render::Effects::Tread& from, const render::Effects::Tread& to,
                  SDL_GPUTexture* picture);
    const TrackContact& contactOf(int type);
    void addContactShadows(const game::World& world, SDL_GPUTexture* disc);
    SDL_FPoint contactSize(int type);

    // animals3d.cpp
    void addWildlife(const game::World& world, const Pictures& pictures);

    // lights3d.cpp
    void addEffects(const render::Effects& effects);
    void addFlares(const render::SceneLights& lights);
    void addBeams(const render::SceneLights& lights, float night, double seconds);

    SDL_Renderer* renderer_;
    render::SpriteCache& sprites_;
    View3D& view_;
    const formats::Templates& templates_;

    // While a frame is collected
    const Options3D* options_ = nullptr;
    const render::Effects* effects_ = nullptr;
    int yawStep_ = 0; // the camera's, 32 to a turn

    GameClock clock_;

    std::vector<AirPoint> airPoints_;
    std::unordered_set<std::uint64_t> noted_; // logged once
    render::TexturePtr glow_;
    std::vector<render::GlowSpot> glows_;
    std::vector<render::Effects::CraterDecal> craters_;
    std::array<std::optional<TrackContact>, game::kUnitTypes> contacts_; // asked for in this frame
};

} // namespace vyr::render3d
