// The battlefield as it was drawn last in the 3D look: the camera over the ground, and every question that
// connects the picture with the map. Screen positions are pixels of the picture.
#pragma once

#include "render3d/core/camera3d.h"
#include "render3d/core/flight.h"
#include "render3d/core/model_hook.h"
#include "render3d/terrain/surround.h"
#include "render3d/terrain/terrain.h"

namespace vyr::formats {
struct Templates;
struct BuildingTemplate;
} // namespace vyr::formats

namespace vyr::game {
struct Building;
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {
class SoftShroud;
} // namespace vyr::render

namespace vyr::render3d {

struct View3D {
    explicit View3D(const formats::Templates& rules) : templates(rules) {}

    // --- The ground under a pixel --------------------------------------------------------------------------
    // All return false, and write nothing, when there is nothing to tell.
    bool screenToGround(float screenX, float screenY, float& x, float& y) const;
    // For orders and selection: the place of the unit or building that is seen there, else of the ground.
    bool pick(const game::World& drawn, float screenX, float screenY, float& x, float& y);
    // The point beyond the map there.
    bool outsidePoint(float screenX, float screenY, float& x, float& y) const;
    bool worldToScreen(float x, float y, float height, float& screenX, float& screenY) const;
    float pixelsPerWorldPixel(Vec3 point) const { return camera.pixelsAt(camera.depthOf(point)); }
    // How far away the line of sight towards a point first meets the ground.
    bool terrainDepthThrough(Vec3 point, float& depth) const;
    // What lies deeper than this height over the ground, drawn there instead: nearer, at the same pixel.
    Vec3 overGround(Vec3 point, float height) const;
    // Without models there is only the picture from the south.
    void constrainPose(float& yaw, float& tilt) const;

    // --- What the shroud hides -----------------------------------------------------------------------------
    bool cellHidden(int cx, int cy) const; // also off the map
    bool pointHidden(float x, float y) const;
    bool buildingHidden(const game::Building& building) const; // all of it
    // How much is seen of a flyer over a map point, 0 to 1: it fades where the soft shroud begins.
    float flyerSeen(float x, float y) const;

    // --- Sizes ---------------------------------------------------------------------------------------------
    struct Footprint { // world pixels; cells, counted from the building's own
        float x = 0, y = 0;
        int columns = 1, rows = 1;

        float width() const { return 32 * static_cast<float>(columns); }
        float depth() const { return 32 * static_cast<float>(rows); }
        float centreX() const { return x + width() / 2; }
        float centreY() const { return y + depth() / 2; }
    };
    Footprint footprint(const game::Building& building) const;
    float highestUnder(const Footprint& place) const; // of the ground
    // The middle of a unit as drawn: on the ground, or in the air.
    Vec3 unitPoint(const game::Unit& unit);

    bool models() const { return hook && hook->active(); }
    bool hasModel(const game::Unit& unit) const;
    bool hasModel(const game::Building& building) const;

    const formats::Templates& templates;
    Camera3D camera;
    Terrain terrain;
    Surround surround;  // empty: the world ends with the map
    bool built = false; // the terrain
    FlightSmoother flight;
    ModelHook* hook = nullptr;          // null: no models
    const game::World* world = nullptr; // drawn last
    bool shroudShown = true;
    bool flyersBeyond = false;                      // they are seen beyond the map, fading away
    const render::SoftShroud* softShroud = nullptr; // null: the shroud has hard edges
    int viewerSide = 0;
    float infantryScale = 1;
};

} // namespace vyr::render3d
