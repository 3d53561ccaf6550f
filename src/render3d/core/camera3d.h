// The view of the 3D look: a perspective camera that orbits a point on the map and eases towards the pose the
// running game asks for. It answers for the frame drawn last.
#pragma once

#include "formats/data/vectors.h"

namespace vyr::render3d {

using formats::Mat4;
using formats::Vec3;

struct CameraPose {
    float x = 0, y = 0; // the map point looked at, world pixels
    float zoom = 1;     // screen pixels per world pixel there
    float yaw = 0;      // radians; 0 looks north
    float tilt = 0;     // radians from straight down
};

struct Camera3D {
    static constexpr float kMinTilt = 0, kMaxTilt = 1.15f;
    static constexpr float kHalfView = 0.2618f; // half the vertical field of view, radians

    int width = 1, height = 1; // of the picture, pixels; set before update
    float focusX = 0, focusY = 0;
    float zoom = 1, yaw = 0, tilt = 0;
    float focusHeight = 0;
    float eyeHeight = 0;            // above the focus
    float offsetX = 0, offsetY = 0; // shakes the focus, world pixels; set before update
    bool valid = false;             // after the first update
    Mat4 view = Mat4::identity(), projection = Mat4::identity(), viewProj = Mat4::identity();
    Vec3 eye, forward, right, up;
    float distance = 1000; // to the focus
    float focal = 1;       // screen pixels per world pixel at distance 1

    static float tiltForZoom(float zoom);

    void update(const CameraPose& pose, float wantedHeight, float dt, bool snap);

    float depthOf(Vec3 point) const { return formats::dot(point - eye, forward); }
    float pixelsAt(float depth) const { return depth > 0.001f ? focal / depth : focal; } // per world pixel
    // False, and nothing written, for points behind the camera.
    bool project(Vec3 point, float& screenX, float& screenY) const;
    // Whether anything so far around a point, in world pixels, lies in the picture or so close to it.
    bool sees(Vec3 point, float reach, float marginPixels) const;
    void ray(float screenX, float screenY, Vec3& origin, Vec3& direction) const;
    // On the plane through the focus; a point far away for what lies above the horizon.
    void groundPoint(float screenX, float screenY, float& x, float& y) const;

private:
    void rebuild();
};

} // namespace vyr::render3d
