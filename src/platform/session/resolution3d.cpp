/*
 * Finds the scale at which to draw, either fixed by a percentage or steered by measured frame
 * times. In the second case update is called with each frame and keeps running averages between
 * calls, lowering the scale in small steps when drawing is too slow and raising it cautiously.
 * largest sets the ceiling from the pixel count and msaa.
 */
#include "platform/session/resolution3d.h"

#include <algorithm>
#include <cmath>

namespace vyr::platform {

namespace {

constexpr float kStep = 0.05f, kLowest = 0.5f;

} // namespace

float Resolution3D::largest(int width, int height, int msaa) {
    const double pixels = static_cast<double>(width) * height / 1e6, budget = msaa < 2   ? 5.5
                                                                              : msaa < 4 ? 4.5
                                                                                         : 3.5;
    if (pixels <= budget) return 1;
    // Rounded down to steps of 0.05: 3840 by 2160 is 8.29 million pixels, and without msaa the
    // root of 5.5 / 8.29 is 0.814, which gives 0.80.
    return std::max(static_cast<float>(std::floor(std::sqrt(budget / pixels) / 0.05) * 0.05), kLowest);
}

float Resolution3D::update(int percent, int width, int height, int msaa, const Frame& frame) {
    if (percent > 0) {
        *this = {}; // whoever chooses by itself again begins anew
        return std::clamp(static_cast<float>(percent) / 100, 0.25f, 1.0f);
    }
    const float cap = largest(width, height, msaa);
    if (width != width_ || height != height_ || msaa != msaa_ || !(scale_ > 0)) {
        *this = {};
        width_ = width;
        height_ = height;
        msaa_ = msaa;
        scale_ = cap;
    }
    scale_ = std::min(scale_, cap);
    // Long hitches and frames without a usable measure would distort the averages, so they change
    // nothing.
    if (frame.milliseconds > 250 || frame.milliseconds <= 0 || frame.budget <= 0 || !frame.counts)
        return scale_;

    const auto smooth = [](double& average, double value) {
        average = average <= 0 ? value : 0.9 * average + 0.1 * value;
    };
    smooth(frameMs_, frame.milliseconds);
    smooth(workMs_, frame.workMilliseconds);
    const double seconds = frame.milliseconds / 1000;
    sinceChange_ += seconds;
    const auto change = [&](float scale, bool up) {
        scale_ = scale;
        raised_ = up;
        frameMs_ = over_ = under_ = sinceChange_ = 0;
        return scale_;
    };
    if (frameMs_ > 1.06 * frame.budget && frameMs_ > 1.3 * workMs_ + 1) { // the GPU is what takes so long
        over_ += seconds;
        under_ = 0;
        if (over_ > 0.5 && sinceChange_ > 0.5 && scale_ > kLowest + 0.001f) {
            // The last raise was too much, so the wait before the next one doubles, up to a
            // minute.
            if (raised_) raiseDelay_ = std::min(60.0, 2 * raiseDelay_);
            return change(std::max(kLowest, scale_ - kStep), false);
        }
    } else {
        // Between 1.03 and 1.06 of the budget neither time grows, which keeps the scale from
        // swinging.
        under_ = frameMs_ < 1.03 * frame.budget ? under_ + seconds : 0;
        over_ = 0;
    }
    if (under_ > raiseDelay_ && sinceChange_ > raiseDelay_ && scale_ < cap - 0.001f)
        return change(std::min(cap, scale_ + kStep), true);
    if (raised_ && sinceChange_ > 3) {
        raised_ = false;
        raiseDelay_ = std::max(3.0, 0.75 * raiseDelay_);
    }
    return scale_;
}

} // namespace vyr::platform
