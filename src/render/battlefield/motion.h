// Smooth motion between two ticks of the simulation. The world is moved only while a frame is drawn: whoever
// applies also restores, and the guards do it even when drawing throws.
#pragma once

#include "game/world/types.h"

#include <array>
#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

namespace vyr::formats {
struct R16File;
struct Templates;
struct UnitTemplate;
} // namespace vyr::formats

namespace vyr::game {
struct Unit;
class World;
} // namespace vyr::game

namespace vyr::render {

class SmoothDrive;

// ---------------------------------------------------------------- motion_interpolator.cpp

class MotionInterpolator {
public:
    // For a new, loaded or rewound world.
    void reset();
    // Right before every tick.
    void beforeTick(const game::World& world);

    // Moves everything to where it is seen `alpha` (0 to 1) of the way to the next tick. `smoothSeconds` is
    // the frame's time for smoothing what is drawn, or -1 for none; `drive` may be null.
    void apply(game::World& world, float alpha, float smoothSeconds, SmoothDrive* drive);
    void restore(game::World& world);

    // The same for hit tests between frames: units stand where they were last drawn. These may nest.
    void applyDrawn(game::World& world);
    void restoreDrawn(game::World& world);
    // Turns a point picked on the screen (world pixels) into the same place relative to the simulated units.
    void toSim(const game::World& world, float& x, float& y) const;

private:
    struct Previous {
        std::int32_t x = 0, y = 0, z = 0;
        std::int32_t kind = -1; // type or weapon
        std::int32_t stamp = 0;
        std::int32_t facing = 0, turretFacing = 0;
        std::int32_t heading = 0;
    };
    struct Drawn {
        std::int32_t type = -1;
        std::int32_t x = 0, y = 0, z = 0;
        double smoothX = 0, smoothY = 0;
        bool valid = false;
        std::int32_t frame = 0;
    };
    struct Frame {
        bool interpolate;
        double alpha;
        float smoothSeconds;
        double blend; // how far the smoothed place follows this frame
        SmoothDrive* drive;
    };
    enum class Kind : std::uint8_t { Unit, Bullet, Explosion };
    struct Saved {
        Kind kind;
        std::uint8_t side;
        std::uint32_t slot;
        std::int32_t x, y, z;
    };

    static void put(game::World& world, std::vector<Saved>& saved);
    void moveUnit(const game::World& world, game::Unit& unit, const Frame& frame);
    const Drawn* standsElsewhere(const game::Unit& unit) const;

    std::array<std::vector<Previous>, game::kSides> units_, bullets_, explosions_;
    std::array<std::vector<Drawn>, game::kSides> drawn_;
    std::vector<Saved> saved_, savedDrawn_;
    std::int32_t frame_ = 0;
    bool recorded_ = false;
    bool applied_ = false;
    int nesting_ = 0;
};

// Holds a world in its drawn state while it lives.
class MotionGuard {
public:
    MotionGuard(MotionInterpolator& motion, game::World& world, float alpha, float smoothSeconds,
                SmoothDrive* drive)
        : motion_(motion), world_(world) {
        motion_.apply(world_, alpha, smoothSeconds, drive);
    }
    ~MotionGuard() { motion_.restore(world_); }
    MotionGuard(const MotionGuard&) = delete;
    MotionGuard& operator=(const MotionGuard&) = delete;

private:
    MotionInterpolator& motion_;
    game::World& world_;
};

// The same for hit tests on what the player sees.
class DrawnGuard {
public:
    DrawnGuard(MotionInterpolator& motion, game::World& world) : motion_(motion), world_(world) {
        motion_.applyDrawn(world_);
    }
    ~DrawnGuard() { motion_.restoreDrawn(world_); }
    DrawnGuard(const DrawnGuard&) = delete;
    DrawnGuard& operator=(const DrawnGuard&) = delete;

private:
    MotionInterpolator& motion_;
    game::World& world_;
};

// A unit's heading in 2048 units to a facing: the exact one of modern movement, else its facing.
int headingAsDrawn(const game::World& world, const game::Unit& unit);

// ---------------------------------------------------------------- smooth_drive.cpp

// Rounds the corners of vehicles' ways and turns their bodies and turrets evenly.
class SmoothDrive {
public:
    struct Out {
        float facing = 0, turret = 0; // 32 to a turn, 0 up, clockwise
        float travel = 0;             // world pixels driven so far, forwards positive
        float speed = 0;              // world pixels a second
        float turnRate = 0;           // facings a second
        float turnTotal = 0;          // facings turned so far
    };

    void reset();
    // `clock` is the tick with its fraction, `alpha` that fraction, `seconds` the frame's time.
    void beginFrame(double clock, float alpha, float seconds);
    // (x, y) in world pixels is replaced by the place on the curve; the three facings are those before the
    // last tick.
    void unit(const game::World& world, const game::Unit& unit, int facing, int turret, int heading, float& x,
              float& y);
    // Null when the unit was not driven this frame.
    const Out* out(int side, int slot) const;

    static float facingOf(float dx, float dy);

private:
    struct Vec {
        float x = 0, y = 0;
    };
    struct Corner {
        bool valid = false;
        Vec at, in, out; // the point, and the directions to it and from it
        float cut = 0;   // where the curve starts and ends, from the corner
        float slow = 0;
        std::int32_t outFacing = 0;
        std::int32_t turnSteps = 1;
    };
    struct State {
        std::int32_t type = -1;
        std::int32_t frame = 0;
        std::int32_t wayX = 0, wayY = 0;
        bool segmentValid = false;
        Vec segment;
        Corner previous, next;
        bool committed = false;
        float idle = 0; // ticks
        Vec lastShift, correction, lastIn, lastOut;
        float drawnFacing = 0, drawnTurret = 0;
        double clock = 0;
        Out out;
    };

    static bool makeCorner(Corner& corner, Vec a, Vec b, Vec c);
    void followWay(State& state, const game::Unit& unit, Vec at);
    Vec curve(const State& state, Vec at, bool moving, float simulated, Vec& direction) const;
    void turnTurret(State& state, float target) const;
    void measure(State& state, Vec at, float turned) const;

    std::array<std::vector<State>, game::kSides> states_;
    std::int32_t frame_ = 0;
    double clock_ = 0;
    float alpha_ = 0;
    float seconds_ = 0;
};

// ---------------------------------------------------------------- vehicle_motion.cpp

// Bodies that pitch, roll, bounce and recoil.
class VehicleMotion {
public:
    struct Pose {
        float pitch = 0, roll = 0; // radians
        float bounce = 0;          // world pixels
        float reserved = 0;
        float bodyKick = 0, turretKick = 0; // world pixels, along the direction below
        float kickX = 0, kickY = 1;
    };

    explicit VehicleMotion(const formats::Templates& templates);

    void reset();
    // `drive` may be null; `bumps`: the ground shakes the bodies.
    void update(const game::World& world, float seconds, const SmoothDrive* drive, bool bumps);
    const Pose* pose(int side, int slot) const;

private:
    struct Spring {
        float value = 0, velocity = 0;
    };
    struct State {
        std::int32_t typePlus1 = 0;
        float x = 0, y = 0;
        float heading = 0; // radians
        float speed = 0, slowSpeed = 0;
        float turnRate = 0;
        Spring pitch, roll, bounce, kick, turretKick;
        std::int32_t surface = -1;
        float distance = 0;
        Pose pose;
    };

    float random(); // 0 to 1
    static void swing(Spring& spring, float target, float stiffness, float damping, float seconds);
    void updateVehicle(const game::World& world, const game::Unit& unit, const formats::UnitTemplate& traits,
                       State& state, float seconds, const SmoothDrive* drive, bool bumps);
    void recoil(const game::World& world, std::int32_t now);

    const formats::Templates& templates_;
    std::array<std::vector<State>, game::kSides> states_;
    std::array<float, game::kUnitTypes> weights_{};
    std::int32_t lastShotTick_ = 0;
    bool shotTickSet_ = false;
    std::uint32_t random_ = 0x2545F491;
};

// ---------------------------------------------------------------- muzzle_tips.cpp

// Where a turret's barrel ends, measured on its sprites.
class MuzzleTips {
public:
    MuzzleTips(const formats::R16File& sprites, const formats::Templates& templates);

    bool turreted(int type) const;
    // The tip in world pixels for a facing (32 to a turn); false when there is none.
    bool tip(const game::Unit& unit, float facing, float& x, float& y, float& z) const;

private:
    struct Tip {
        float x = 0, y = 0; // from the sprite's hotspot
        bool found = false;
    };

    Tip measure(std::int32_t frame, int facing) const;

    const formats::R16File& sprites_;
    const formats::Templates& templates_;
    mutable std::unordered_map<std::int32_t, Tip> tips_; // frame << 6 | facing
};

} // namespace vyr::render
