// What the hidden game of the example pictures needs: a set view, single ticks, and where to cut its picture.
#include "platform/session/session.h"

#include <algorithm>
#include <numbers>

namespace vyr::platform {

void Session::previewCamera(float worldX, float worldY, float zoom, float tilt, float yaw) {
    layout();
    if (!classicOn()) camera.zoom = zoom;
    constexpr float kDegree = std::numbers::pi_v<float> / 180;
    look3d_.tilt = std::clamp(tilt, 0.0f, 66.0f) * kDegree;
    look3d_.yaw = yaw * kDegree;
    look3d_.manualTilt = look3d_.jump = true;
    centreViewOn(worldX, worldY);
    if (!in3d()) keepCameraInBounds();
}

void Session::previewTick() {
    motion_.beforeTick(*world);
    world->tick();
    world->messages.clear();
    ticksOwed_ = 0;
}

SDL_Rect Session::battlefieldRect() const {
    if (!classicOn()) return {0, 0, fieldWidth, fieldHeight};
    const SDL_FPoint from = toScreen(0, 0),
                     to = toScreen(static_cast<float>(fieldWidth), static_cast<float>(fieldHeight));
    return {static_cast<int>(from.x), static_cast<int>(from.y), static_cast<int>(to.x - from.x),
            static_cast<int>(to.y - from.y)};
}

} // namespace vyr::platform
