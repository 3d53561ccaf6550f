// What the running game tells the 3D view for one frame. Pointers are borrowed for the frame; null switches
// off what needs them.
#pragma once

namespace vyr::render {
class Bloom;
class ControlGroups;
class EffectAnchors;
class Effects;
class Hdr;
class SceneLights;
class SoftShroud;
class TtfFont;
class VehicleMotion;
class Wildlife;
struct SceneLight;
} // namespace vyr::render

namespace vyr::render3d {

struct Options3D {
    bool shroud = true;
    bool shroudFade = false; // newly seen ground fades in
    int viewerSide = 0;
    int healthBars = 3;   // 0 selected, 1 and damaged buildings, 2 and damaged units, 3 all
    int groupNumbers = 0; // 0 none, 1 selected units, 2 all units
    render::TtfFont* hudFont = nullptr;
    const render::ControlGroups* groups = nullptr;
    float infantryScale = 1;
    bool originalInfantry = false; // as the older game drew them
    bool snapCamera = false;       // it jumps
    float shakeX = 0, shakeY = 0;  // world pixels
    bool shadows = true;
    bool ambientOcclusion = false;
    int groundDetail = 0; // stones and plants: 1 some, 2 many
    // The ground: the map's tiles, or materials seen from close; those may follow the tiles' own outlines.
    bool designed = false, faithful = false;
    bool reimagined = false;     // the richer look; of the ground only where it is faithful
    bool realisticGrade = false; // of such ground
    bool photoGround = false;    // likewise
    bool surround = false;       // there is land around the map
    bool surroundFull = false;   // seen far into, where the shroud is on
    // Of the richer look: veils of dust, paleness far away, and sand that blows over open ground.
    bool dustHaze = true, aerialHaze = true, sandDrift = true;
    bool sandstorm = false; // over what the shroud hides
    bool stormLightning = true;
    bool wrecks = true; // destroyed vehicles leave some
    const render::Effects* effects = nullptr;
    bool particles3d = false;        // smoke, fire and dust as bodies in the scene, not as pictures
    bool groundDust = true;          // vehicles raise some
    bool hidePlacementRings = false; // of dust around new buildings
    const render::VehicleMotion* vehicles = nullptr;
    const render::SceneLight* sceneLight = nullptr;
    const render::SceneLights* lamps = nullptr;
    const render::EffectAnchors* anchors = nullptr; // of the art pack
    const render::Wildlife* wildlife = nullptr;
    render::Bloom* bloom = nullptr;
    render::Hdr* hdr = nullptr;
    render::Hdr* grading = nullptr; // of a picture without it
    // Of the window's size, 0.25 to 1: the picture, and the largest that is to be expected.
    float renderScale = 1, targetScale = 1;
};

} // namespace vyr::render3d
