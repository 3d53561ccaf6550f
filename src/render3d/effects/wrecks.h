// What remains of destroyed vehicles for a few seconds, and aircraft that fall after they were shot down. The
// model renderer draws them and the cinematic effects burn them; the game knows nothing of them.
//
// Places are world pixels with y up, facings the game's 32 directions. Main thread only.
#pragma once

#include "formats/data/vectors.h"

#include <array>
#include <cstdint>
#include <functional>

namespace vyr::game {
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {
class Effects;
} // namespace vyr::render

namespace vyr::render3d {

using formats::Mat4;
using formats::Vec3;
class Terrain;

class Wrecks {
public:
    struct Hulk {
        bool active = false;
        bool fresh = false;     // its blast is still to come
        bool posed = false;     // the model renderer has filled what it fills
        bool hasTurret = false; // and throws it off
        bool dusted = false;    // the turret's dust has come
        std::int32_t serial = 0;
        std::int32_t side = 0, slot = 0; // of the unit; slot -1: cargo
        std::int32_t type = 0;
        int weight = 1; // 0 light to 2 heavy
        float x = 0, z = 0;
        int facing = 0, turretFacing = 0;
        Vec3 tint{1, 1, 1}; // its side's colour, red in x
        Mat4 model = Mat4::identity(), turret = Mat4::identity();
        Vec3 mount;            // of the turret
        float size = 12;       // height of the model
        float mountHeight = 8; // above its foot
        float age = 0, life = 8;
        float crush = 0, turretCrush = 0; // 0 to 1, by what drives over it
        std::array<float, 4> rand{};      // 0 to 1
        float smokeAcc = 0, fireAcc = 0, trailAcc = 0;
        // Of those that fall from the sky
        bool crashing = false;
        bool carried = false;  // the cargo of another
        bool airframe = false; // a large one
        bool landed = true;    // it will end on open ground
        bool impacted = false; // its impact has come
        bool onSand = false;
        float originX = 0, originZ = 0; // where the unit died
        Vec3 from, to;
        float fallTime = 0;
        float altitude = 0, clearance = 0; // y of its foot, and the same above the ground
        Mat4 turretLocal = Mat4::identity();
        int animClip = -1, animVariant = -1; // -1: none
        float animTime = 0;
    };
    struct HulkPose {
        float charring = 0, embers = 0, burning = 0; // 0 to 1
        float fade = 0, turretFade = 0;              // 1: gone
        float lift = 0;
        std::array<float, 2> tilt{};
        Vec3 turretOffset, turretAxis{1, 0, 0};
        float turretSpin = 0, turretTwist = 0;
        bool turretFlying = false;
        bool falling = false;
        Vec3 at; // on the way down
        float yaw = 0;
        float pivot = 0; // height it turns about
    };
    using Hidden = std::function<bool(float x, float z)>;
    using HasModel = std::function<bool(int unitType)>;

    float rnd(); // 0 to 1
    void reset();
    Hulk* owner(int side, int slot); // null: none
    Hulk& take();                    // a fresh one, still inactive
    static HulkPose pose(const Hulk& hulk);
    // `leader`: the carrier's wreck, null for the aircraft itself.
    void crashOf(Hulk& hulk, const game::World& world, const Terrain& terrain, const game::Unit& unit,
                 const Hulk* leader);
    void update(const render::Effects& effects, const game::World& world, const Terrain& terrain, float dt,
                const Hidden& hidden, const HasModel& hasModel);

    std::array<Hulk, 24> hulks{};
    int count = 0; // active ones

private:
    std::int32_t serial_ = 0; // of the newest
    std::uint32_t rng_ = 0x9e3779b9;
    std::uint32_t lastTick_ = 0;
    float stall_ = 0; // seconds since the last tick
};

} // namespace vyr::render3d
