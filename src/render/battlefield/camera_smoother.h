// What gives the battlefield's camera its feel: eased scrolling, views that glide on after a drag, zoom steps
// that run smoothly towards their target, and the guess whether a wheel event comes from a mouse or a
// trackpad.
#pragma once

#include <array>
#include <cstdint>

namespace vyr::render {

// Screen pixels per world pixel, at one window pixel per point.
inline constexpr float kMinZoom = 0.25f, kMaxZoom = 4.0f;
inline constexpr float kMinZoom3D = 0.3f, kMaxZoom3D = 6.0f;

// A speed that eases towards a target.
struct EasedRate {
    float rate = 0; // units a second

    // Returns the distance covered in `seconds`; `tau` is the time constant in seconds.
    float step(float target, float seconds, float tau);
};

struct CameraSmoother {
    struct DragSample {
        float dx = 0, dy = 0; // world pixels
        double time = -1;     // seconds; negative: empty
    };

    void reset() { *this = {}; }
    // Eases towards a scroll speed in world pixels a second and hands out this frame's movement.
    void scroll(float targetX, float targetY, float seconds, float& dx, float& dy);
    void dragBegin();
    void dragSample(float dx, float dy, double time);
    // The view goes on at the speed of the last tenth of a second, unless the pointer had come to rest.
    void dragRelease(double now, float maxSpeed);
    void zoomBy(float factor, float zoom, float anchorScreenX, float anchorScreenY, float minZoom,
                float maxZoom);
    float zoomStep(float zoom, float seconds); // the zoom of this frame
    void glideTo(float x, float y);
    bool glideStep(float& x, float& y, float seconds); // false: no glide

    EasedRate velocityX, velocityY; // world pixels a second
    EasedRate yawRate, tiltRate;    // of the 3D camera, radians a second
    bool coasting = false;          // after a drag
    std::array<DragSample, 16> samples{};
    std::int32_t nextSample = 0;
    bool zooming = false;
    float zoomTarget = 1;
    float zoomAnchorX = 0, zoomAnchorY = 0; // stays over the same world point
    bool gliding = false;
    float glideX = 0, glideY = 0; // the camera's corner at its end
};

// Two-finger scrolling comes as wheel events too, but with fractions and sideways.
struct ScrollClassifier {
    bool wheel(float dx, float dy, double now); // is it a trackpad?
    void pinch(double now);                     // proves one

    bool trackpad = false;
    std::int32_t score = 0; // -3 a mouse to 3 a trackpad
    double lastTime = 0;    // seconds

private:
    void settle();
};

} // namespace vyr::render
