/*
 * Answers questions about one view of the battlefield: where things stand in 3D, what the shroud
 * hides, and which map point lies under a screen pixel. Map x and y are pixels, 32 to a cell; in a
 * Vec3 the map's y becomes z and the height is y. Screen questions turn a pixel into a camera ray,
 * meet it with the terrain or surround, and give back map coordinates. pick builds on all of
 * these, weighing units, buildings and ground by their distance along one ray. The model hook is
 * asked only while models() holds, and ground queries from the screen fail until the terrain is
 * built.
 */
#include "render3d/core/view3d.h"

#include "formats/data/templates.h"
#include "game/world/world.h"
#include "render/battlefield/missile_flight.h"
#include "render/battlefield/soft_shroud.h"
#include "render/cells.h"
#include "render3d/core/switches.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vyr::render3d {

namespace {

// Stands for no hit, and is so large that any real distance compares as nearer.
constexpr float kMiss = 1e30f;

// The length of the cross product is the distance only if direction has length 1. It measures to
// the whole line, including the part behind the origin.
float distanceToRay(Vec3 point, Vec3 origin, Vec3 direction) {
    return formats::length(formats::cross(point - origin, direction));
}

// Read once and kept, so a later change of the switch has no effect. Empty text, or text beginning
// with 0, means off.
bool logsPicks() {
    static const bool on =
        !switchText("VYR_PICK_LOG").empty() && !switchText("VYR_PICK_LOG").starts_with('0');
    return on;
}

} // namespace

// --- Sizes -------------------------------------------------------------------------------------------------

View3D::Footprint View3D::footprint(const game::Building& building) const {
    // Sizes are cut to whole cells but never below one: 79 pixels make 2 columns, 20 pixels make
    // 1.
    const formats::BuildingTemplate& traits = templates.building(static_cast<int>(building.type));
    return {32 * static_cast<float>(building.cellX), 32 * static_cast<float>(building.cellY),
            std::max(traits.pixelWidth / 32, 1), std::max(traits.pixelHeight / 32, 1)};
}

float View3D::highestUnder(const Footprint& place) const {
    const int cx = static_cast<int>(place.x) / 32, cy = static_cast<int>(place.y) / 32;
    // Both corners are included, hence the -1: two columns from cell 5 ask for cells 5 and 6.
    return terrain.maxHeight(cx, cy, cx + place.columns - 1, cy + place.rows - 1);
}

bool View3D::hasModel(const game::Unit& unit) const {
    return models() && hook->hasUnitModel(static_cast<int>(unit.type));
}
bool View3D::hasModel(const game::Building& building) const {
    return models() && hook->hasBuildingModel(static_cast<int>(building.type));
}

Vec3 View3D::unitPoint(const game::Unit& unit) {
    const float x = static_cast<float>(unit.x) / 65536, y = static_cast<float>(unit.y) / 65536;
    // A missile replaces both the map y and the ground level with those of its flight, so picking
    // finds it where addFlyer draws it.
    if (const auto missile = world ? render::missileFlight(*world, unit) : std::nullopt) {
        const auto height = static_cast<float>(unit.z >> 16 & 0xff);
        return {x, flight.groundAt(terrain, x, missile->y, height) + height + missile->above, missile->y};
    }
    return {x, terrain.height(x, y) + static_cast<float>(unit.z >> 16 & 0xff) + flight.lift(terrain, unit),
            y};
}

// --- What the shroud hides ---------------------------------------------------------------------------------

bool View3D::cellHidden(int cx, int cy) const {
    // Without a world, or off the map, a cell counts as hidden even when the shroud is switched
    // off.
    const game::Cell* cell = world ? world->cellAt(cx, cy) : nullptr;
    return !cell || (shroudShown && (cell->shroudByte & 15) == 1);
}

bool View3D::pointHidden(float x, float y) const {
    return cellHidden(render::cellOfPixel(x), render::cellOfPixel(y));
}

float View3D::flyerSeen(float x, float y) const {
    // The order of the tests matters: a place beyond the map is refused first unless flyersBeyond
    // allows it, and only then does a switched-off shroud make everything fully seen. Without a
    // soft shroud the answer is a hard 0 or 1.
    if (!world || (!flyersBeyond && !render::cellUnder(*world, x, y))) return 0;
    if (!shroudShown) return 1;
    if (!softShroud || !softShroud->texture) return pointHidden(x, y) ? 0.0f : 1.0f;
    return softShroud->flyerFadeBeyond(x, y, 32 * static_cast<float>(world->width),
                                       32 * static_cast<float>(world->height));
}

bool View3D::buildingHidden(const game::Building& building) const {
    const Footprint place = footprint(building);
    // One visible cell is enough to show the whole building.
    for (int row = 0; row < place.rows; ++row)
        for (int column = 0; column < place.columns; ++column)
            if (!cellHidden(building.cellX + column, building.cellY + row)) return false;
    return true;
}

// --- Screen and map ----------------------------------------------------------------------------------------

bool View3D::screenToGround(float screenX, float screenY, float& x, float& y) const {
    // On a miss x and y keep their old values, so callers must look at the result first.
    Vec3 origin, direction, hit;
    camera.ray(screenX, screenY, origin, direction);
    if (!built || !terrain.raycast(origin, direction, hit)) return false;
    x = hit.x;
    y = hit.z;
    return true;
}

bool View3D::outsidePoint(float screenX, float screenY, float& x, float& y) const {
    const float width = 32 * static_cast<float>(terrain.mapWidth),
                height = 32 * static_cast<float>(terrain.mapHeight);
    const auto onMap = [&](Vec3 at) { return at.x >= 0 && at.z >= 0 && at.x <= width && at.z <= height; };
    Vec3 origin, direction, hit;
    camera.ray(screenX, screenY, origin, direction);
    // The terrain comes first: a ray that meets the map belongs to the map, even if the surround
    // lies behind it. The surround's raycast then overwrites hit, and a point of it inside the
    // map, edges included, is refused as well.
    if (!built || surround.empty() || (terrain.raycast(origin, direction, hit) && onMap(hit)) ||
        !surround.raycast(origin, direction, hit) || onMap(hit))
        return false;
    x = hit.x;
    y = hit.z;
    return true;
}

bool View3D::worldToScreen(float x, float y, float height, float& screenX, float& screenY) const {
    // Takes the ground level from the surround beyond the map; points exactly on the edge still
    // use the terrain.
    const bool outside = x < 0 || y < 0 || x > 32 * static_cast<float>(terrain.mapWidth) ||
                         y > 32 * static_cast<float>(terrain.mapHeight);
    const float ground = outside ? surround.height(x, y) : terrain.height(x, y);
    return camera.project({x, ground + height, y}, screenX, screenY);
}

void View3D::constrainPose(float& yaw, float& tilt) const {
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    // Without models the view may not turn and tilts within a narrower range.
    if (!models()) {
        yaw = 0;
        tilt = std::clamp(tilt, 0.35f, 0.87f);
        return;
    }
    // Goes to the nearest full turn rather than to 0: a yaw of 6.0 becomes about 6.28, so the
    // camera does not spin all the way back.
    if (hook->fixedYaw()) yaw = std::round(yaw / kTurn) * kTurn;
    tilt = std::clamp(tilt, Camera3D::kMinTilt, Camera3D::kMaxTilt);
}

bool View3D::terrainDepthThrough(Vec3 point, float& depth) const {
    const Vec3 way = formats::normalised(point - camera.eye);
    // The ray must fall clearly, since the distances below are divided by its slope.
    if (way.y > -0.001f) return false;
    const auto at = [&](float t) { return camera.eye + way * t; };
    const auto above = [&](float t) { return at(t).y > terrain.height(at(t).x, at(t).z); };
    // Starts where the ray is 40 above the point. With the eye at 300, the point at 20 and a slope
    // of -0.8 that is 300 along the ray. If the ground is already above the ray there, this start
    // counts as the hit.
    const float start = std::max((camera.eye.y - point.y - 40) / -way.y, 0.0f);
    float hit = start;
    if (above(start)) {
        // The search ends 60 below the point, but no lower than height -2, plus one step of 4.
        const float end = (camera.eye.y - std::max(point.y - 60, -2.0f)) / -way.y + 4;
        int step = 1;
        while (above(start + 4 * static_cast<float>(step)))
            if (start + 4 * static_cast<float>(++step) > end) return false;
        hit = start + 4 * static_cast<float>(step);
        float low = hit - 4;
        // Six halvings narrow the step of 4 down to about 0.06.
        for (int i = 0; i < 6; ++i) {
            const float middle = (low + hit) / 2;
            (above(middle) ? low : hit) = middle;
        }
    }
    depth = camera.depthOf(at(hit));
    return true;
}

Vec3 View3D::overGround(Vec3 point, float height) const {
    const float floor = terrain.height(point.x, point.z) + height;
    if (point.y >= floor || camera.eye.y <= floor) return point;
    // Slides the point along its line to the eye up to the wanted height, so it stays at the same
    // place on the screen. Eye at 200, point at 10 and floor at 50 keep 150/190 of the way. The
    // floor is measured under the original point only.
    return camera.eye + (point - camera.eye) * ((camera.eye.y - floor) / (camera.eye.y - point.y));
}

// Collects the best unit and the nearest building first, then decides between them and the ground.
// A unit wins a tie with either, a building one with the ground.
bool View3D::pick(const game::World& drawn, float screenX, float screenY, float& x, float& y) {
    if (!built) return false;
    Vec3 origin, direction, ground;
    camera.ray(screenX, screenY, origin, direction);
    const bool onGround = terrain.raycast(origin, direction, ground);
    float groundDistance = kMiss;
    if (onGround) {
        x = ground.x;
        y = ground.z;
        // The 2 extra let something standing right at the ground win over it.
        groundDistance = formats::dot(ground - origin, direction) + 2;
    }

    struct {
        const game::Unit* unit = nullptr;
        float distance = kMiss, off = kMiss; // along the ray, and from the pixel
        bool byModel = false;
    } best;
    const auto tryUnit = [&](const game::Unit& unit) {
        // Clicks go past aircraft, to what is on the ground behind them.
        if ((unit.flags & (game::unit::Hidden | game::unit::OffMap)) ||
            ((unit.flags & game::unit::Cloaked) && static_cast<int>(unit.side) != viewerSide))
            return;
        // Units beyond the map's cells skip the shroud test, since pointHidden would call them all
        // hidden.
        const float ux = static_cast<float>(unit.x >> 16), uy = static_cast<float>(unit.y >> 16);
        // Nobody is found on ground where nobody is seen.
        if (world && drawn.cellAt(static_cast<int>(ux) / 32, static_cast<int>(uy) / 32) &&
            pointHidden(ux, uy))
            return;
        const int type = static_cast<int>(unit.type);
        const Vec3 at = unitPoint(unit);
        if (hasModel(unit)) {
            // A cheap bound that spares the model test: model height, 48 to spare, and how far the
            // unit floats above its ground.
            const float reach =
                std::max(hook->unitModelHeight(type), 0.0f) + 48 + at.y - terrain.height(ux, uy);
            if (distanceToRay({ux, terrain.height(ux, uy), uy}, origin, direction) <= reach) {
                const float distance = hook->rayUnit(drawn, terrain, static_cast<int>(unit.side),
                                                     static_cast<int>(unit.slot), origin, direction);
                if (distance > 0) {
                    // The first model hit replaces any hit by radius; after that the nearest model
                    // wins. This makes the result independent of the order of units.
                    if (!best.byModel || distance < best.distance) best = {&unit, distance, 0, true};
                    return;
                }
            }
        }
        // Reached by units without a model and by models that the ray missed. It measures
        // closeness on the screen, and counts only as long as no model was hit.
        if (best.byModel) return;
        const bool small = templates.unit(type).isInfantry;
        const float scale = small ? infantryScale : 1, radius = small ? 8 * scale : 14;
        const Vec3 middle = at + Vec3{0, (scale - 1) * 5, 0};
        float sx = 0, sy = 0;
        if (!camera.project(middle, sx, sy)) return;
        const float off = std::hypot(sx - screenX, sy - screenY);
        // The radius is converted from world to screen pixels at the unit's depth. The unit is
        // taken as 1.5 radii nearer than its middle, 21 for a vehicle, so that the ground around
        // it does not win.
        if (off < radius * pixelsPerWorldPixel(middle) && off < best.off)
            best = {&unit, std::max(formats::dot(middle - origin, direction) - 1.5f * radius, 0.0f), off,
                    false};
    };
    for (const game::Side& side : drawn.sides)
        for (const game::Unit& unit : liveUnits(side)) tryUnit(unit);

    const game::Building* building = nullptr;
    float buildingDistance = kMiss;
    for (const game::Side& side : drawn.sides) {
        // Without models buildings are not tested; the ground point already names their cell.
        if (!models()) break;
        for (const game::Building& candidate : liveBuildings(side)) {
            const int type = static_cast<int>(candidate.type);
            if ((candidate.flags & game::building::Hidden) || !hook->hasBuildingModel(type) ||
                templates.building(type).buildingClass == game::buildingclass::Concrete)
                continue;
            const Footprint place = footprint(candidate);
            const Vec3 centre{place.centreX(), terrain.height(place.centreX(), place.centreY()),
                              place.centreY()};
            // Half the diagonal of the footprint, a cell to spare and the model's height bound the
            // building before the costlier tests.
            const float reach = std::hypot(place.width(), place.depth()) / 2 + 32 +
                                std::max(hook->buildingModelHeight(type), 0.0f);
            if (distanceToRay(centre, origin, direction) > reach || (world && buildingHidden(candidate)))
                continue;
            const float distance = hook->rayBuilding(drawn, terrain, static_cast<int>(candidate.side),
                                                     static_cast<int>(candidate.slot), origin, direction);
            if (distance > 0 && distance < buildingDistance) {
                buildingDistance = distance;
                building = &candidate;
            }
        }
    }

    const double px = static_cast<double>(screenX), py = static_cast<double>(screenY);
    if (best.unit && best.distance <= groundDistance && best.distance <= buildingDistance) {
        // Gives where the unit stands, not where the ray met it: a click on a tall model's top
        // would otherwise name the ground behind.
        x = static_cast<float>(best.unit->x >> 16);
        y = static_cast<float>(best.unit->y >> 16);
        if (logsPicks())
            SDL_Log("pick (%.0f,%.0f): unit at (%.0f,%.0f)%s", px, py, static_cast<double>(x),
                    static_cast<double>(y), best.byModel ? " [model box]" : " [radius]");
        return true;
    }
    if (building && buildingDistance <= groundDistance) {
        // Its cell next to where the ray meets it, and rather one where nobody stands.
        const Vec3 hit = origin + direction * buildingDistance;
        const Footprint place = footprint(*building);
        float lowest = kMiss;
        for (int cy = building->cellY; cy < building->cellY + place.rows; ++cy)
            for (int cx = building->cellX; cx < building->cellX + place.columns; ++cx) {
                int side = 0, slot = 0;
                // Cells of the rectangle that the world does not assign to this building are left
                // out. The pointers can be compared because both come from the drawn world.
                if (drawn.buildingAt(cx, cy, side, slot) != building) continue;
                const int middleX = 32 * cx + 16, middleY = 32 * cy + 16;
                float score = (static_cast<float>(middleX) - hit.x) * (static_cast<float>(middleX) - hit.x) +
                              (static_cast<float>(middleY) - hit.z) * (static_cast<float>(middleY) - hit.z);
                // The penalty equals a distance of 1000 pixels, so an occupied cell is taken only
                // if no free one is near.
                if (drawn.getUnitOnTile(middleX, middleY, side, slot, false)) score += 1000000;
                if (score >= lowest) continue;
                lowest = score;
                x = static_cast<float>(middleX);
                y = static_cast<float>(middleY);
            }
        // If none of the cells belongs to the building, the ground point set at the start remains
        // the answer.
        if (lowest < kMiss) {
            if (logsPicks())
                SDL_Log("pick (%.0f,%.0f): building %u:%u, model hit (%.0f,%.0f) -> cell (%d,%d)", px, py,
                        building->side, building->slot, static_cast<double>(hit.x),
                        static_cast<double>(hit.z), static_cast<int>(x) / 32, static_cast<int>(y) / 32);
            return true;
        }
    }
    if (logsPicks())
        SDL_Log("pick (%.0f,%.0f): ground (%.0f,%.0f)", px, py, static_cast<double>(x),
                static_cast<double>(y));
    return onGround;
}

} // namespace vyr::render3d
