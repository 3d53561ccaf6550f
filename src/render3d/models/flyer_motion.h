// How a flyer moves in the air: it leans into its turns, raises its nose when it brakes, and hovers. The
// simulation only slides it over the map; all of this follows from how its place and its heading change.
#pragma once

namespace vyr::render3d {

class FlyerMotion {
public:
    struct Input {
        float x = 0, y = 0, altitude = 0; // world pixels
        float yaw = 0;                    // radians, clockwise
        bool heavy = false;               // leans less
    };
    struct Pose {
        float bank = 0, pitch = 0; // radians: rolls to its right, nose up
        float bob = 0, sway = 0;   // world pixels, up and to its right
    };

    // `phase` keeps flyers apart that hover side by side.
    explicit FlyerMotion(float phase = 0) : phase_(phase) {}

    void step(const Input& input, float seconds);
    Pose pose(double clock) const; // seconds

    float speed = 0, acceleration = 0, turn = 0; // pixels and radians a second, smoothed
    float hover = 0;                             // 0 to 1

private:
    struct Spring {
        float value = 0, rate = 0;
    };
    static void swing(Spring& spring, float target, float stiffness, float damping, float seconds);

    float phase_;
    bool begun_ = false;
    Input last_;
    float vx_ = 0, vy_ = 0, climb_ = 0; // pixels a second, smoothed like the rest
    Spring bank_, pitch_;
};

} // namespace vyr::render3d
