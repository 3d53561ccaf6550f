/*
 * Derives an aircraft's lean and hovering sway from where it was in successive frames. step
 * smooths the measured speed, turn and climb and lets two springs chase the bank and pitch that
 * follow from them. pose only reads that state and adds slow waves, so step comes first in a
 * frame.
 */
#include "render3d/models/flyer_motion.h"

#include "render3d/terrain/value_noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace vyr::render3d {

namespace {

constexpr float kMostBank = 0.4f, kMostHeavyBank = 0.21f, kMostPitch = 0.12f;

float follow(float seconds, float slowness) {
    return 1 - std::exp(-seconds / slowness);
}
float between(float value, float from, float to) {
    return smoothstep(clamp01((value - from) / (to - from)));
}

} // namespace

// The rate is updated first and moves the value at once, which keeps the spring steadier than
// using the old rate.
void FlyerMotion::swing(Spring& spring, float target, float stiffness, float damping, float seconds) {
    spring.rate += ((target - spring.value) * stiffness - damping * spring.rate) * seconds;
    spring.value += spring.rate * seconds;
}

void FlyerMotion::step(const Input& input, float seconds) {
    constexpr float kJump = 96; // pixels in a frame: not flown but put there
    // Starting over, with the phase kept, stops a jump from counting as enormous speed.
    if (!begun_ ||
        (seconds > 0 && (std::abs(input.x - last_.x) > kJump || std::abs(input.y - last_.y) > kJump))) {
        *this = FlyerMotion(phase_);
        begun_ = true;
        last_ = input;
        return;
    }
    if (seconds <= 0) return;
    const float dt = std::min(seconds, 0.1f);
    vx_ += follow(dt, 0.12f) * ((input.x - last_.x) / dt - vx_);
    vy_ += follow(dt, 0.12f) * ((input.y - last_.y) / dt - vy_);
    const float before = std::exchange(speed, std::hypot(vx_, vy_));
    acceleration += follow(dt, 0.2f) * ((speed - before) / dt - acceleration);
    climb_ += follow(dt, 0.2f) * ((input.altitude - last_.altitude) / dt - climb_);
    // remainder takes the short way round: from 3.1 to -3.1 is 0.083, not -6.2.
    turn +=
        follow(dt, 0.1f) * (std::remainder(input.yaw - last_.yaw, 2 * std::numbers::pi_v<float>) / dt - turn);
    last_ = input;

    hover += follow(dt, 0.6f) * (1 - between(speed, 10, 32) - hover);
    const float most = input.heavy ? kMostHeavyBank : kMostBank;
    // At speed 40 and 2 radians a second this is 0.26, which a heavy craft cuts to 0.21.
    const float bank = std::clamp(between(speed, 0, 40) * 0.13f * turn, -most, most);
    const float pitch =
        std::clamp(-0.00045f * acceleration + 0.07f * clamp01(-climb_ / 18), -kMostPitch, kMostPitch);
    // Steps of about 8 ms at most: 0.02 seconds make 3.
    const int steps = std::max(static_cast<int>(std::ceil(dt / 0.008f)), 1);
    for (int i = 0; i < steps; ++i) {
        // 14 is twice the root of 49, and 10 twice that of 25: the springs settle without swinging
        // past.
        swing(bank_, bank, 49, 14, dt / static_cast<float>(steps));
        swing(pitch_, pitch, 25, 10, dt / static_cast<float>(steps));
    }
}

FlyerMotion::Pose FlyerMotion::pose(double clock) const {
    const float flies = between(last_.altitude, 10, 35), idles = flies * hover;
    const auto wave = [&](double rate, float shift) {
        return idles * static_cast<float>(std::sin(rate * clock + static_cast<double>(shift)));
    };
    // Tilt and sway fade out near the ground through `flies`. The waves differ in rate, so the
    // motion doesn't look like a short loop.
    return {std::clamp(flies * bank_.value, -kMostBank, kMostBank) + 0.045f * wave(1.6964601, 1.7f * phase_),
            std::clamp(flies * pitch_.value, -kMostPitch, kMostPitch) +
                0.03f * wave(2.0734513, 0.6f * phase_ + 1),
            1.3f * wave(2.3876104, phase_), wave(1.3194689, 2.3f * phase_)};
}

} // namespace vyr::render3d
