/*
 * Moves the eye of the 3D view and converts between the world and the screen. Each update lets
 * focus, zoom, yaw and tilt glide towards the wanted pose and then calls rebuild, which derives
 * the eye, its axes and the matrices. The conversions read those results, so a change to size,
 * offset or pose counts fully only after a rebuild. Map x and y are world x and z, and world y
 * points up.
 */
#include "render3d/core/camera3d.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

using formats::cross;
using formats::dot;
using formats::normalised;

float Camera3D::tiltForZoom(float zoom) {
    // The divisor is the logarithm of 12, so t runs from 0 at zoom 0.5 to 1 at zoom 6, with equal
    // steps for equal factors. Zoom 1.73 lies in the middle and gives a tilt of 0.8.
    const float t = std::clamp(std::log(2 * std::max(zoom, 0.001f)) / 2.4849067f, 0.0f, 1.0f);
    return 0.52f + (1.08f - 0.52f) * t * t * (3 - 2 * t);
}

void Camera3D::update(const CameraPose& pose, float wantedHeight, float dt, bool snap) {
    if (snap || !valid) {
        focusX = pose.x;
        focusY = pose.y;
        zoom = pose.zoom;
        yaw = pose.yaw;
        tilt = pose.tilt;
        focusHeight = wantedHeight;
        valid = true;
        return rebuild();
    }
    // Shares of the way that is left. Two short frames get as far as one of the same total length,
    // so the glide does not depend on the frame rate.
    const float move = 1 - std::exp(-dt / 0.06f), turn = 1 - std::exp(-dt / 0.09f);
    focusX += move * (pose.x - focusX);
    focusY += move * (pose.y - focusY);
    // Goes by factors: half of the way from 1 to 4 is 2. Both zooms must be above zero.
    zoom *= std::pow(pose.zoom / zoom, turn);
    // From 6.2 to 0.1 this turns by +0.18 and not by -6.1.
    const float toTurn = std::remainder(pose.yaw - yaw, 2 * std::numbers::pi_v<float>); // the shorter way
    yaw += turn * toTurn;
    tilt += turn * (pose.tilt - tilt);
    focusHeight += (1 - std::exp(-4 * dt)) * (wantedHeight - focusHeight);
    // What has nearly arrived has arrived.
    if (std::abs(pose.x - focusX) < 0.01f && std::abs(pose.y - focusY) < 0.01f) {
        focusX = pose.x;
        focusY = pose.y;
    }
    if (std::abs(pose.zoom / zoom - 1) < 1e-4f) zoom = pose.zoom;
    // Taking over the pose's value also drops any full turns that yaw has gathered.
    if (std::abs(toTurn) < 1e-4f) yaw = pose.yaw;
    if (std::abs(pose.tilt - tilt) < 1e-4f) tilt = pose.tilt;
    rebuild();
}

void Camera3D::rebuild() {
    const float t = std::tan(kHalfView),
                aspect = static_cast<float>(width) / static_cast<float>(std::max(height, 1));
    // At the focus one world unit covers zoom pixels. With a height of 1080 and zoom 2, half the
    // picture shows 270 units, and the distance follows from the angle of view.
    distance = 0.5f * static_cast<float>(height) / zoom / t;
    focal = 0.5f * static_cast<float>(height) / t;
    // Limits only the lean used here; tilt keeps its own value.
    const float lean = std::clamp(tilt, kMinTilt, kMaxTilt);
    const Vec3 target{focusX + offsetX, focusHeight, focusY + offsetY};
    eye = target +
          Vec3{-std::sin(lean) * std::sin(yaw), std::cos(lean), std::sin(lean) * std::cos(yaw)} * distance;
    eyeHeight = distance * std::cos(lean);

    forward = normalised(target - eye);
    // Defined when looking straight down, too.
    right = normalised(cross(forward, {std::sin(yaw), 0, -std::cos(yaw)}));
    up = cross(right, forward);
    view = {{right.x, up.x, -forward.x, 0, right.y, up.y, -forward.y, 0, right.z, up.z, -forward.z, 0,
             -dot(right, eye), -dot(up, eye), dot(forward, eye), 1}};
    // Both planes grow with the distance, so depth is spread alike at every zoom. Depth is 0 at
    // the near plane and 1 at the far one.
    const float near = 0.05f * distance, far = 12 * distance, depth = far / (near - far);
    projection = {{1 / t / aspect, 0, 0, 0, 0, 1 / t, 0, 0, 0, 0, depth, -1, 0, 0, near * depth, 0}};
    viewProj = projection * view;
}

bool Camera3D::project(Vec3 point, float& screenX, float& screenY) const {
    const auto clip = formats::transform(viewProj, point);
    // Points beside or behind the eye would divide by zero or come out mirrored. Written with a
    // negation so that NaN fails too. On false the screen values are left alone.
    if (!(clip[3] > 1e-4f)) return false;
    screenX = static_cast<float>(width) * (clip[0] / clip[3] * 0.5f + 0.5f);
    screenY = static_cast<float>(height) * (0.5f - clip[1] / clip[3] * 0.5f);
    return true;
}

bool Camera3D::sees(Vec3 point, float reach, float marginPixels) const {
    constexpr float kOblique = 1.5f; // away from the middle of the picture things look larger
    const float margin = std::max(marginPixels, kOblique * reach * pixelsAt(depthOf(point)));
    float x = 0, y = 0;
    return project(point, x, y) && x >= -margin && y >= -margin && x <= static_cast<float>(width) + margin &&
           y <= static_cast<float>(height) + margin;
}

// The middle of the screen gives forward itself; screen y grows downwards, hence the reversed sign
// for up.
void Camera3D::ray(float screenX, float screenY, Vec3& origin, Vec3& direction) const {
    const float t = std::tan(kHalfView), w = static_cast<float>(width),
                h = static_cast<float>(std::max(height, 1));
    origin = eye;
    direction =
        normalised(forward + right * ((screenX / w * 2 - 1) * t * w / h) + up * ((1 - screenY / h * 2) * t));
}

void Camera3D::groundPoint(float screenX, float screenY, float& x, float& y) const {
    Vec3 origin, direction;
    ray(screenX, screenY, origin, direction);
    // Meets the level plane at focusHeight, not the terrain. As forward times distance leads from
    // the eye to the focus, forward.y times distance is the drop to that plane. Rays that rise or
    // run nearly level end at the far plane, so the result stays finite.
    float reach = 12 * distance / std::max(dot(direction, forward), 1e-4f);
    if (direction.y < -1e-6f) reach = std::min(forward.y * distance / direction.y, reach);
    x = origin.x + direction.x * reach;
    y = origin.z + direction.z * reach;
}

} // namespace vyr::render3d
