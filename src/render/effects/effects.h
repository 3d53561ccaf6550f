// Smoke, fire, sparks and marks of the enhanced looks. They watch the world and never change it.
#pragma once

#include "render/battlefield/camera.h"
#include "render/sprites/sprite_cache.h"

#include <SDL3/SDL_render.h>

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

namespace vyr::formats {
struct Templates;
} // namespace vyr::formats

namespace vyr::game {
class World;
} // namespace vyr::game

namespace vyr::render {

class EffectAnchors;
class MuzzleTips;
class SmoothDrive;
class TileAtlas;

class Effects {
public:
    // The wreck of a vehicle, drawn with its sprites.
    struct Hulk {
        std::int32_t side = 0, slot = 0;
        std::int32_t type = 0;
        std::int32_t colour = 0; // house colour slot
        float x = 0, y = 0;      // world pixels
        float facing = 0, turretFacing = 0;
    };
    struct HulkLook {
        float brightness = 1, ember = 0, alpha = 1;
    };
    // What the effects keep of a living unit.
    struct UnitVisual {
        float facing = 0, turretFacing = 0; // smoothed, 32 to a turn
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
    // World point to screen point; false when it cannot be shown.
    using Project = std::function<bool(float x, float y, float& screenX, float& screenY)>;

    Effects(SDL_Renderer* renderer, const formats::Templates& templates);

    void setHouseColours(const HouseColours& colours);
    void reset();
    void update(const game::World& world, const TileAtlas& atlas, float seconds, const Camera& camera, int w,
                int h, bool shroudOn);

    void drawGround(const Camera& camera);
    void drawMarks(const Camera& camera);
    void drawAir(const Camera& camera);
    void drawPost(int w, int h);
    // The craters of a block of cells; false when there are none of these yet and the old marks are to be
    // drawn.
    bool drawCraters(const game::World& world, const TileAtlas& atlas, const Camera& camera, int x0, int y0,
                     int x1, int y1, bool shroudOn);
    void buildHaze(std::vector<SDL_Vertex>& vertices, std::vector<int>& indices, const Project& project,
                   float w, float h, bool threeD) const;

    const UnitVisual* unitVisual(int side, int slot) const;
    HulkLook hulkLook(const Hulk& hulk, double clockSeconds) const;
    // True while the building's collapse shows.
    bool collapseLook(int side, int slot, CollapseLook& look, float ageSeconds) const;

    int particleCount = 0;
    float shakeX = 0, shakeY = 0; // world pixels added to the camera
    double clock = 0;             // seconds
    std::vector<Hulk> hulks;
    std::vector<SDL_FRect> landings; // delivered buildings that touched down in this frame, world pixels
    bool hasHaze = false; // there are sources of refraction
    bool tintOn = false;
    std::array<float, 3> tint{1, 1, 1};
    std::vector<std::uint8_t> drawsExplosion; // by explosion type; empty: none
    std::vector<std::uint8_t> projectileLook; // by weapon; 0 and 10: the game's own sprite
    bool drawsBlooms = false;                 // spice blooms, in place of their sprites
    const MuzzleTips* muzzleTips = nullptr;
    const EffectAnchors* anchors = nullptr;
    const SmoothDrive* drive = nullptr;

private:
    SDL_Renderer* renderer_;
    const formats::Templates& templates_;
};

// How much of a delivered building's light shows while it drops in.
float dropInFade(float progress);

} // namespace vyr::render
