// Screen and world: converting points between them, and moving and zooming the view.
#include "platform/base/environment.h"
#include "platform/base/output_size.h"
#include "platform/session/session.h"

#include <SDL3/SDL_mouse.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace vyr::platform {

// With `pick` the point is meant for what is drawn there: enlarged soldiers catch it, and it lands in the
// cell that the unit under it holds in the simulation. Returns that unit, whose body may reach over the edge.
const game::Unit* Session::screenToWorld(float screenX, float screenY, float& worldX, float& worldY,
                                         bool pick) const {
    auto& motion = const_cast<render::MotionInterpolator&>(motion_); // which puts everything back
    const bool moved = pick && smoothsMotion();
    // Units are moved to where they are drawn while the point is matched against them. Snapping
    // therefore has to happen before restoreDrawn(), and the point is carried over to the
    // simulation's places after it.
    if (moved) motion.applyDrawn(*world);
    if (!pick3d(screenX, screenY, worldX, worldY, pick)) {
        // Flat view: screen 300 at zoom 2 with the camera at 100 is world 250.
        worldX = screenX / camera.zoom + camera.x;
        worldY = screenY / camera.zoom + camera.y;
        if (pick && infantryScaleDrawn() > 1 && !in3d()) snapToDrawnInfantry(worldX, worldY);
    }
    if (moved) {
        motion.restoreDrawn(*world);
        motion.toSim(*world, worldX, worldY);
    }
    const game::Unit* met = pick ? unitUnder(worldX, worldY) : nullptr;
    if (met) {
        // A body can reach into the next cell, but an order must name the unit's own. Cell 5 spans
        // 160 to 191, so a hit at 195 becomes 191.
        const auto x = static_cast<float>(met->cellX * 32), y = static_cast<float>(met->cellY * 32);
        worldX = std::clamp(worldX, x, x + 31);
        worldY = std::clamp(worldY, y, y + 31);
    }
    return met;
}

// The unit whose body covers the place, as the simulation has it.
const game::Unit* Session::unitUnder(float worldX, float worldY) const {
    const game::Unit* met = nullptr;
    float nearest = 16; // half a cell
    for (const game::Side& owner : world->sides)
        for (const game::Unit& unit : liveUnits(owner)) {
            // The other sides' cloaked units must not betray themselves under the mouse.
            const bool hidden = unit.flags & game::unit::Cloaked && static_cast<int>(unit.side) != side;
            if (hidden || unit.flags & game::unit::OffMap || game::kind::holdsNoCell(world->kindOf(unit)))
                continue;
            const auto [x, y] = placeOf(unit);
            // The larger of the two distances makes the reach a square: less than 16 pixels for
            // vehicles, less than 8 for infantry. At equal distance the unit found first stays.
            const float away = std::max(std::abs(worldX - x), std::abs(worldY - y));
            if (away >= nearest || (away >= 8 && world->templateOf(unit).isInfantry)) continue;
            nearest = away;
            met = &unit;
        }
    // Explored ground is checked for the nearest unit alone; if it stands on unexplored ground the
    // answer is null.
    return met && !unexplored(met->cellX, met->cellY) ? met : nullptr;
}

bool Session::beyondMap(float screenX, float screenY) const {
    if (in3d()) return false;
    const float x = screenX / camera.zoom + camera.x, y = screenY / camera.zoom + camera.y;
    return x < 0 || y < 0 || x >= static_cast<float>(world->width * 32) ||
           y >= static_cast<float>(world->height * 32);
}

float Session::withinZoom(float zoom) const {
    // Works on zoom without the screen's density, so callers divide by density before and multiply
    // after, as zoomAround() does.
    const bool deep = look_ == Settings::k3dLook && !look3d_.gaveUp && !classicPeek();
    return deep ? std::clamp(zoom, render::kMinZoom3D, render::kMaxZoom3D)
                : std::clamp(zoom, render::kMinZoom, render::kMaxZoom);
}

float Session::infantryScaleDrawn() const {
    if (originalLook() || classicPeek()) return 1;
    // A value from the environment goes before the setting and is read once; 150 percent becomes
    // 1.5.
    static const std::string forced = environment("VYR_INFANTRY_SCALE");
    const int percent = forced.empty() ? settings_.infantryScale : Settings::infantryScaleFrom(forced);
    return static_cast<float>(percent) / 100;
}

void Session::snapToDrawnInfantry(float& worldX, float& worldY) const {
    constexpr std::uint32_t kNotOnGround =
        game::unit::Airborne | game::unit::Carried | game::unit::Hidden | game::unit::UnderVehicle;
    // The reach grows with the drawn size: 9 pixels at scale 1, 13.5 at 1.5.
    const float scale = infantryScaleDrawn(), reach = 9 * scale;
    float best = std::numeric_limits<float>::max();
    // Starts as the given point, so with no soldier in reach nothing changes.
    SDL_FPoint found{worldX, worldY};
    for (const game::Side& owner : world->sides) {
        for (const game::Unit& unit : liveUnits(owner)) {
            if (unit.flags & kNotOnGround || !world->templateOf(unit).isInfantry) continue;
            if (unit.flags & game::unit::Cloaked && static_cast<int>(unit.side) != side) continue;
            const auto [x, y] = placeOf(unit);
            // Soldiers are drawn higher by their height above ground and by their enlargement: at
            // scale 1.5 the last term is -2, so the middle aimed at lies 2 pixels further up.
            const float dx = worldX - x,
                        dy = worldY - (y - static_cast<float>(game::pixelOf(unit.z)) + (1 - scale) * 4);
            if (std::abs(dx) > reach || std::abs(dy) > reach || dx * dx + dy * dy >= best) continue;
            best = dx * dx + dy * dy;
            // The result is the soldier's place on the ground, not the raised middle, so that
            // unitUnder() finds him there afterwards.
            found = {x, y};
        }
    }
    worldX = found.x;
    worldY = found.y;
}

// The corner of a box stays on its place of the map while the view moves.
void Session::refreshBoxAnchor() {
    worldToScreen(input.leftWorldX, input.leftWorldY, input.leftX, input.leftY);
}

// --- Moving ------------------------------------------------------------------------------------------------

void Session::panView(float worldDx, float worldDy, bool slide) {
    if (in3d()) return panView3d(worldDx, worldDy, slide);
    // May leave the map; Session::update() brings the camera back with keepCameraInBounds().
    camera.x += worldDx;
    camera.y += worldDy;
}

void Session::zoomAround(float factor, float screenX, float screenY) {
    if (in3d()) return zoom3d(factor, screenX, screenY);
    const float before = camera.zoom;
    camera.zoom = withinZoom(factor * before / density) * density;
    // Keeps the world point under the given screen point. From zoom 1 to 2 around 400 with the
    // camera at 0, the camera moves by 400 - 200 = 200, and 400 / 2 + 200 is still 400.
    camera.x += screenX / before - screenX / camera.zoom;
    camera.y += screenY / before - screenY / camera.zoom;
    if (!cameraBeyond()) return;
    // A map that now fits into the view comes to lie in its middle.
    const auto centre = [&](float& at, int cells, int pixels) {
        const float extent = static_cast<float>(cells) * 32, view = static_cast<float>(pixels) / camera.zoom;
        // Happens only on the step at which the map begins to fit, so later moves are left alone.
        // A map of 640 in 800 pixels does not fit at zoom 1.5 but does at 1, and the camera goes
        // to -80.
        if (extent > static_cast<float>(pixels) / before && extent <= view) at = (extent - view) / 2;
    };
    centre(camera.x, world->width, fieldWidth);
    centre(camera.y, world->height, fieldHeight);
}

void Session::smoothZoom(float factor, float screenX, float screenY) {
    if (!settings_.smoothCamera || in3d()) return zoomAround(factor, screenX, screenY);
    // A glide moves the camera as well and would pull the point being zoomed around away.
    smoother.gliding = false;
    smoother.zoomBy(factor, camera.zoom, screenX, screenY, render::kMinZoom * density,
                    render::kMaxZoom * density);
}

void Session::pinchZoom(float scale) {
    // Written as a negation so that a scale that is not a number is turned away too.
    if (!(scale > 0) || classicOn()) return;
    float x = 0, y = 0;
    SDL_GetMouseState(&x, &y);
    const float pixels = windowToPixels(SDL_GetRenderWindow(renderer_));
    // One event can at most halve or double the zoom. The mouse comes in window points and the
    // zoom wants pixels.
    smoothZoom(std::clamp(scale, 0.5f, 2.0f), x * pixels, y * pixels);
}

void Session::applyCameraSmoothing(float seconds, float scrollX, float scrollY) {
    // The player's scrolling takes over from a glide under way.
    if (scrollX != 0 || scrollY != 0) smoother.gliding = false;
    float dx = 0, dy = 0;
    smoother.scroll(scrollX, scrollY, seconds, dx, dy);
    if (dx != 0 || dy != 0) panView(dx, dy, true);
    // These views do not use the smoother's zoom or glide; what is pending is dropped so that it
    // cannot resume later.
    if (classicOn() || in3d()) smoother.zooming = smoother.gliding = false;
    // zoomStep() gives the zoom to reach, while zoomAround() wants a factor: from 2 to 2.2 is 1.1.
    if (const float zoom = smoother.zoomStep(camera.zoom, seconds); zoom != camera.zoom)
        zoomAround(zoom / camera.zoom, smoother.zoomAnchorX, smoother.zoomAnchorY);
    smoother.glideStep(camera.x, camera.y, seconds);
}

void Session::centreViewOn(float worldX, float worldY) {
    if (in3d()) return centreView3d(worldX, worldY);
    // Half the view in world pixels: 800 wide at zoom 2 puts the corner 200 to the left.
    camera.x = worldX - static_cast<float>(fieldWidth) / (2 * camera.zoom);
    camera.y = worldY - static_cast<float>(fieldHeight) / (2 * camera.zoom);
}

// Near places are glided to, far ones jumped to.
void Session::glideViewOn(float worldX, float worldY) {
    if (!settings_.smoothCamera || classicOn() || in3d()) {
        smoother.gliding = false;
        smoother.velocityX = smoother.velocityY = {}; // nor does it coast away from there
        return centreViewOn(worldX, worldY);
    }
    const float w = static_cast<float>(fieldWidth) / camera.zoom,
                h = static_cast<float>(fieldHeight) / camera.zoom;
    const auto within = [](float at, const Bounds& bounds) {
        return std::max(std::min(at, bounds.high), bounds.low);
    };
    // The goal is the view's corner, brought within bounds first, so that the glide does not end
    // by running into the edge of the map.
    const float x = within(worldX - w / 2, cameraBoundsX()), y = within(worldY - h / 2, cameraBoundsY());
    // The goal was worked out for the present zoom, so a zoom under way has to stop.
    smoother.zooming = false;
    smoother.glideTo(x, y);
    // Glides up to one and a half views along both axes: with 400 world pixels in view, up to 600.
    // Beyond that the glide just set is cancelled and the camera placed at once.
    if (std::abs(x - camera.x) <= 1.5f * w && std::abs(y - camera.y) <= 1.5f * h) return;
    smoother.gliding = false;
    camera.x = x;
    camera.y = y;
}

} // namespace vyr::platform
