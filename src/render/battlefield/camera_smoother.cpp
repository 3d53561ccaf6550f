/*
 * Moves the view along exponential curves, which depend on the time elapsed and hardly on how it
 * is cut into frames. Scrolling and coasting after a drag share one pair of velocities; a drag
 * fills a ring of samples, and its release turns the recent ones into a starting speed. Zooming
 * and gliding each run towards a stored target and land on it exactly once close. Separately, a
 * clamped score tells trackpads from mouse wheels.
 */
#include "render/battlefield/camera_smoother.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vyr::render {

namespace {

constexpr float kScrollTau = 0.06f, kCoastTau = 0.15f, kZoomTau = 0.045f, kGlideTau = 0.07f; // seconds
constexpr double kDragWindow = 0.1, kRest = 0.06, kFrame = 1.0 / 120;                        // seconds
constexpr float kCoastShare = 0.7f;

} // namespace

float EasedRate::step(float target, float seconds, float tau) {
    if (seconds <= 0) return 0;
    const float before = rate - target, k = std::exp(-seconds / tau);
    rate = target + before * k;
    // The curve alone would only creep towards zero, and scroll() needs an exact zero to end the
    // coasting.
    if (target == 0 && std::abs(rate) < 0.5f) rate = 0;
    return target * seconds + tau * before * (1 - k);
}

void CameraSmoother::scroll(float targetX, float targetY, float seconds, float& dx, float& dy) {
    if (targetX != 0 || targetY != 0) coasting = false;
    const float tau = coasting ? kCoastTau : kScrollTau;
    dx = velocityX.step(targetX, seconds, tau);
    dy = velocityY.step(targetY, seconds, tau);
    if (velocityX.rate == 0 && velocityY.rate == 0) coasting = false;
}

void CameraSmoother::dragBegin() {
    velocityX = velocityY = {};
    coasting = false;
    samples = {};
    nextSample = 0;
}

void CameraSmoother::dragSample(float dx, float dy, double time) {
    samples[static_cast<std::size_t>(nextSample)] = {dx, dy, time};
    nextSample = (nextSample + 1) % static_cast<std::int32_t>(samples.size());
}

void CameraSmoother::dragRelease(double now, float maxSpeed) {
    double x = 0, y = 0, earliest = now, latest = -1;
    for (const DragSample& sample : samples) {
        if (sample.time < 0 || sample.time > now || sample.time < now - kDragWindow) continue;
        x += static_cast<double>(sample.dx);
        y += static_cast<double>(sample.dy);
        earliest = std::min(earliest, sample.time);
        latest = std::max(latest, sample.time);
    }
    velocityX = velocityY = {};
    coasting = false;
    if (latest < 0 || now - latest > kRest) return;
    // A sample's movement came before its time stamp, so one frame is added; a lone sample taken
    // at the release then counts as 1/120 second instead of none.
    const double span = std::clamp(now - earliest + kFrame, kFrame, kDragWindow);
    auto vx = static_cast<float>(x / span), vy = static_cast<float>(y / span);
    if (const float speed = std::hypot(vx, vy); maxSpeed > 0 && speed > maxSpeed) {
        vx *= maxSpeed / speed;
        vy *= maxSpeed / speed;
    }
    velocityX.rate = kCoastShare * vx;
    velocityY.rate = kCoastShare * vy;
    coasting = vx != 0 || vy != 0;
}

void CameraSmoother::zoomBy(float factor, float zoom, float anchorScreenX, float anchorScreenY, float minZoom,
                            float maxZoom) {
    // During a zoom, further steps build on its target: two quick factors of 2 from 1 lead to 4,
    // limits permitting.
    zoomTarget = std::clamp(factor * (zooming ? zoomTarget : zoom), minZoom, maxZoom);
    zoomAnchorX = anchorScreenX;
    zoomAnchorY = anchorScreenY;
    zooming = std::abs(zoomTarget / zoom - 1) > 0.00001f;
}

float CameraSmoother::zoomStep(float zoom, float seconds) {
    if (seconds <= 0 || !zooming) return zoom;
    const float next = zoom * std::pow(zoomTarget / zoom, 1 - std::exp(-seconds / kZoomTau));
    if (std::abs(next / zoomTarget - 1) >= 0.002f) return next;
    zooming = false;
    return zoomTarget;
}

void CameraSmoother::glideTo(float x, float y) {
    glideX = x;
    glideY = y;
    gliding = true;
    velocityX = velocityY = {};
    coasting = false;
}

bool CameraSmoother::glideStep(float& x, float& y, float seconds) {
    if (!gliding) return false;
    const float share = seconds > 0 ? 1 - std::exp(-seconds / kGlideTau) : 0;
    x += (glideX - x) * share;
    y += (glideY - y) * share;
    if (std::abs(glideX - x) < 0.25f && std::abs(glideY - y) < 0.25f) {
        x = glideX;
        y = glideY;
        gliding = false;
    }
    return true;
}

bool ScrollClassifier::wheel(float dx, float dy, double now) {
    const double previous = std::exchange(lastTime, now);
    const auto fractional = [](float value) { return std::abs(value - std::round(value)) > 0.001f; };
    // Whole vertical steps count for a mouse, except within 0.06 seconds of the last event of a
    // known trackpad.
    if (fractional(dx) || fractional(dy))
        score += 2;
    else if (dx != 0)
        score += 1;
    else if (!trackpad || now - previous >= 0.06)
        score -= 2;
    settle();
    return trackpad;
}

void ScrollClassifier::pinch(double now) {
    lastTime = now;
    trackpad = true;
    score = 3;
}

// In between it stays what it was.
void ScrollClassifier::settle() {
    score = std::clamp(score, -3, 3);
    if (score >= 2) trackpad = true;
    if (score <= -2) trackpad = false;
}

} // namespace vyr::render
