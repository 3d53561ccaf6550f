// What is left of destroyed vehicles in the 3D look: hulls that burn out where they stood and then sink into
// the ground, and shot flyers on their way down. Only watches the world. Main thread only.
#pragma once

#include "formats/data/vectors.h"
#include "render/effects/effects.h"
#include "render3d/core/game_clock.h"

#include <array>
#include <cstdint>
#include <functional>
#include <span>

namespace vyr::game {
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render3d {

using formats::Mat4;
using formats::Vec3;
struct View3D;

class Wrecks {
public:
    using FxEvent = render::Effects::FxEvent;
    using HasModel = std::function<bool(int type)>;

    static constexpr std::size_t kMost = 24;

    struct Hulk {
        bool active = false;
        bool fresh = false;     // no effect has shown its birth yet
        bool dusted = false;    // the turret has raised dust where it came off
        bool impacted = false;  // it has hit the ground
        int serial = 0;         // higher for newer ones
        int side = 0, slot = 0; // the destroyed unit's; the slot is -1 for what a carrier brought
        int type = 0;           // of the model
        int weight = 1;         // 0 light to 2 heavy
        float x = 0, z = 0;
        int facing = 0, turretFacing = 0;              // of 32
        float age = 0, life = 8;                       // seconds
        float crush = 0, turretCrush = 0;              // 0 to 1, by what drives over them
        std::array<float, 4> rand{};                   // 0 to 1
        float smokeAcc = 0, fireAcc = 0, trailAcc = 0; // particles that are due

        // Filled once by whoever draws its model.
        bool posed = false;
        bool hasTurret = false; // which flies off
        std::array<float, 3> tint{1, 1, 1};
        Mat4 model = Mat4::identity(), turret = Mat4::identity(); // at the moment of death
        Mat4 turretLocal = Mat4::identity();                      // the turret, seen from the hull
        Vec3 mount;                                               // of the turret
        float size = 12, mountHeight = 8;
        int animClip = -1, animVariant = -1; // the pose it died in
        float animTime = 0;

        // Of a flyer and its cargo, which fall.
        bool crashing = false;
        bool carried = false;
        bool airframe = false; // a large flyer
        bool landed = true;    // it ends on open ground; else nothing is left of it there
        bool onSand = false;
        float originX = 0, originZ = 0; // of its death
        Vec3 from, to;
        float fallTime = 0;
        float altitude = 0, clearance = 0; // of its base now: height, and above the ground
    };

    // What a hulk looks like at its age. Lengths are world pixels, angles radians.
    struct HulkPose {
        float charring = 0, embers = 0, burning = 0; // 0 to 1
        float fade = 0, turretFade = 0;              // 1: gone
        float lift = 0;
        std::array<float, 2> tilt{}; // roll and pitch
        Vec3 turretOffset, turretAxis{1, 0, 0};
        float turretSpin = 0, turretTwist = 0;
        bool turretFlying = false;

        // Of a falling one
        bool falling = false;
        Vec3 at;
        float yaw = 0;
        float pivot = 0; // height above its base about which it turns
    };

    void reset();
    Hulk* owner(int side, int slot); // the wreck of that unit; null: none
    static HulkPose pose(const Hulk& hulk);

    // Once a frame, with what happened in it. `hasModel` tells whether a unit type is drawn as a model.
    void update(const game::World& world, View3D& view, std::span<const FxEvent> events, float seconds,
                const HasModel& hasModel);

    std::array<Hulk, kMost> hulks{};
    int count = 0; // active ones

private:
    float rnd();
    Hulk& take();
    void find(const game::World& world, View3D& view, float x, float z, const HasModel& hasModel);
    Hulk& make(const View3D& view, const game::Unit& unit, int type);
    void crashOf(Hulk& hulk, const game::World& world, View3D& view, const game::Unit& unit,
                 const Hulk* leader);
    void crush(const game::World& world, const View3D& view, float seconds);

    int serial_ = 0;
    std::uint32_t random_ = 0x9e3779b9;
    GameClock clock_;
};

} // namespace vyr::render3d
