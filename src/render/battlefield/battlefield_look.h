// How the battlefield looks in one frame: the description that both its pictures read. MapRenderer draws the
// flat one from it, render3d::Renderer3D the other. Pointers are borrowed for the frame; null switches off
// what needs them.
#pragma once

namespace vyr::render {

class Bloom;
class ControlGroups;
class EffectAnchors;
class Hdr;
class SceneLights;
class TtfFont;
class VehicleMotion;
class Wildlife;
struct SceneLight;

struct BattlefieldLook {
    // ---------------------------------------------------------------- From the settings

    bool originalLook = false;
    bool softShroudOn = false;
    bool shroudFade = false;    // newly seen ground fades in (soft shroud)
    bool sandstormHaze = false; // the soft shroud looks like a sandstorm
    bool stormLightning = true;
    bool dustHaze = false;   // veils of dust, high over the ground
    bool sandDrift = false;  // sand that the wind carries over open ground
    int healthBarMode = 3;   // 0 selected, 1 and damaged buildings, 2 and damaged units, 3 all
    int groupNumberMode = 0; // 0 none, 1 selected units, 2 all units

    // Of the 3D look alone
    bool reimagined = false;   // the richer look; of the ground only where it is faithful
    bool aerialHaze = false;   // of that look: what is far away pales
    bool naturalGrade = false; // of that look: calmer colours, and darker ground around buildings
    bool groundDust = true;    // vehicles raise some
    bool wrecks = true;        // destroyed vehicles leave some
    bool shadows = true;
    bool ambientOcclusion = false;
    int groundDetail = 0; // stones and plants: 1 some, 2 many
    // The ground: the map's tiles, or materials seen from close; those may follow the tiles' own outlines.
    bool designed = false, faithful = false;
    bool photoGround = false;      // of such ground
    bool surround = false;         // there is land around the map
    bool surroundFull = false;     // seen far into, where the shroud is on
    bool originalInfantry = false; // as the older game drew them

    // ---------------------------------------------------------------- From the running game

    bool shroudOn = true; // the shroud is drawn and hides what is under it
    int viewerSide = 0;
    float infantryScale = 1;
    TtfFont* badgeFont = nullptr; // of group numbers
    const ControlGroups* controlGroups = nullptr;
    const EffectAnchors* anchors = nullptr; // of the art pack
    const VehicleMotion* vehicleMotion = nullptr;
    const Wildlife* wildlife = nullptr;
    const SceneLight* sceneLight = nullptr;
    SceneLights* sceneLights = nullptr; // lamps
    Bloom* bloom = nullptr;
    Hdr* hdr = nullptr;
};

} // namespace vyr::render
