// Models as solid things with named places on them: what a ray from the camera hits, where a roof is, and
// where smoke rises or a barrel ends. All in the pose in which they were drawn last.
#include "game/world/world.h"
#include "render3d/models/renderer/model_renderer.h"
#include "render3d/models/renderer/transforms.h"
#include "render3d/models/skinning.h"
#include "render3d/models/surface_grid.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace vyr::render3d {

using formats::MeshPart;

namespace {

// Casts rays at placed models and finds named points and roof spots on them. Each query looks up a
// building or unit, has its matrices worked out anew, and then either carries the ray into model
// space, where boxes and triangles need no transforming, or carries anchors and roof cells out
// into the world. A failed lookup or placement ends the query with -1 or false. Boxes and roof
// grids are built on first use from the model's own points and kept by model index, so they hold
// no pose.
constexpr float kFar = 1e30f;
constexpr std::size_t kRun = 32; // triangles that share a box
constexpr double kMostCells = 262144;
// The order matters: pickBox takes index 2 for the part that turns and index 1 for the one that
// may ride on it, and each run stores its index into this list.
constexpr std::array kSolidParts{&Model3D::body, &Model3D::housePart, &Model3D::turret};

Vec3 pointOf(const MeshPart& part, std::size_t i) {
    return {part.points[3 * i], part.points[3 * i + 1], part.points[3 * i + 2]};
}

// Counts points, not triangles, and only widens the box it is given, so the caller must start from
// an inverted one (low at kFar, high at -kFar).
void grow(const MeshPart& part, std::size_t first, std::size_t count, Vec3& low, Vec3& high) {
    for (std::size_t i = first; i < first + count; ++i) {
        const Vec3 p = pointOf(part, i);
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
}

// These return the distance along the ray, -1 for a miss.
float rayBox(Vec3 origin, Vec3 direction, Vec3 low, Vec3 high) {
    // An inverted box holds no points, as for a model without a turret. The min and max below
    // would put its corners in order and make it a huge box that nearly every ray hits.
    if (low.x > high.x) return -1;
    // Starting at 0 makes an origin inside the box return 0, and a box wholly behind the origin
    // miss, because its far end is negative.
    float near = 0, far = kFar;
    const auto cut = [&](float from, float way, float a, float b) {
        // A ray parallel to this pair of faces never crosses them, so it is either between them
        // all along or misses; dividing would give infinities or NaN.
        if (std::abs(way) < 1e-12f) return from >= a && from <= b;
        const float t1 = (a - from) / way, t2 = (b - from) / way;
        // Narrows the stretch of ray inside the box axis by axis. From 0 with way 2, faces at 4
        // and 10 give 2 and 5; min and max also sort them when the ray runs the other way.
        near = std::max(near, std::min(t1, t2));
        far = std::min(far, std::max(t1, t2));
        return near <= far;
    };
    return cut(origin.x, direction.x, low.x, high.x) && cut(origin.y, direction.y, low.y, high.y) &&
                   cut(origin.z, direction.z, low.z, high.z)
               ? near
               : -1;
}

// Solves for the distance and the two edge weights u and v at once; the point is inside when
// neither is negative and their sum is at most 1. Both sides of a triangle count. A triangle
// behind the origin gives a negative distance, which need not be -1, so callers test for t > 0.
float rayTriangle(Vec3 origin, Vec3 direction, Vec3 a, Vec3 b, Vec3 c) {
    const Vec3 edge1 = b - a, edge2 = c - a, p = formats::cross(direction, edge2);
    const float det = formats::dot(edge1, p);
    // The ray runs along the triangle's plane, or the triangle has no area.
    if (std::abs(det) < 1e-9f) return -1;
    const Vec3 s = origin - a, q = formats::cross(s, edge1);
    const float u = formats::dot(s, p) / det, v = formats::dot(direction, q) / det;
    return u >= 0 && v >= 0 && u + v <= 1 ? formats::dot(edge2, q) / det : -1;
}

// The ray as the model sees it; its distances stay the same.
bool intoModel(const Mat4& place, Vec3& origin, Vec3& direction) {
    Mat4 inverse;
    // A matrix without an inverse leaves the ray untouched, and callers count that as a miss.
    if (!mat4Inverse(place, inverse)) return false;
    origin = formats::transformPoint(inverse, origin);
    direction = formats::transformDirection(inverse, direction);
    return true;
}

const game::Building* buildingOf(const game::World& world, int side, int slot) {
    if (side < 0 || side >= game::kSides || slot < 0) return nullptr;
    const auto& buildings = world.sides[static_cast<std::size_t>(side)].buildings;
    const auto at = static_cast<std::size_t>(slot);
    // A building counts only when inUse is exactly 1, whereas unitOf accepts any non-zero value.
    return at < buildings.size() && buildings[at].inUse == 1 ? &buildings[at] : nullptr;
}

const game::Unit* unitOf(const game::World& world, int side, int slot) {
    if (side < 0 || side >= game::kSides || slot < 0) return nullptr;
    const auto& units = world.sides[static_cast<std::size_t>(side)].units;
    const auto at = static_cast<std::size_t>(slot);
    return at < units.size() && units[at].inUse ? &units[at] : nullptr;
}

} // namespace

// Builds the boxes once for each model: one around everything that stays with the body, one around
// everything that turns, and a list of small boxes for runs of triangles. The box is in model
// space, so moving or turning the object never outdates it.
const ModelRenderer::PickBox& ModelRenderer::pickBox(int index) const {
    const auto [entry, fresh] = pickBoxes_.try_emplace(index);
    PickBox& box = entry->second;
    if (!fresh) return box;
    const Model3D& model = library_->models[static_cast<std::size_t>(index)];
    box.bodyLow = box.turretLow = {kFar, kFar, kFar};
    box.bodyHigh = box.turretHigh = {-kFar, -kFar, -kFar};
    const bool riderTurns = models_[static_cast<std::size_t>(index)].riderOnTurret;
    for (std::size_t i = 0; i < kSolidParts.size(); ++i) {
        const MeshPart& part = model.*kSolidParts[i];
        // The middle part goes with the turret only for models whose rider sits on it; its box and
        // its runs must land in the same group, or rays would be tested in the wrong frame.
        const bool turns = i == 2 || (i == 1 && riderTurns);
        // Nine floats make a triangle: three points of three coordinates.
        const std::size_t triangles = part.points.size() / 9;
        for (std::size_t first = 0; first < triangles; first += kRun) {
            // The last run may be shorter: 70 triangles give runs of 32, 32 and 6.
            PickRun run{i,
                        turns,
                        first,
                        std::min(kRun, triangles - first),
                        {kFar, kFar, kFar},
                        {-kFar, -kFar, -kFar}};
            grow(part, 3 * run.first, 3 * run.count, run.low, run.high);
            box.runs.push_back(run);
        }
        grow(part, 0, part.points.size() / 3, turns ? box.turretLow : box.bodyLow,
             turns ? box.turretHigh : box.bodyHigh);
    }
    return box;
}

// Exact to the triangle. The whole-group box, then the box of each run, discard most of the work
// before any triangle is tested.
float ModelRenderer::rayBuilding(const game::World& world, const Terrain& terrain, int side, int slot,
                                 Vec3 origin, Vec3 direction) const {
    const game::Building* building = buildingOf(world, side, slot);
    Placed place;
    if (!active() || !building || !placeBuilding(terrain, *building, place)) return -1;
    const int index = library_->modelOf(*building, &world);
    const Model3D& model = library_->models[static_cast<std::size_t>(index)];
    const PickBox& box = pickBox(index);
    float best = kFar;
    // Body and turret have different matrices, so the ray is brought into each frame in turn.
    // Distances from both passes compare directly, which lets the second pass skip runs beyond the
    // best hit of the first.
    for (const bool turret : {false, true}) {
        Vec3 from = origin, way = direction;
        if (!intoModel(turret ? place.turret : place.model, from, way) ||
            rayBox(from, way, turret ? box.turretLow : box.bodyLow, turret ? box.turretHigh : box.bodyHigh) <
                0)
            continue;
        for (const PickRun& run : box.runs) {
            // Runs of the other group get -1 here and are left to the other pass.
            const float near = run.turns == turret ? rayBox(from, way, run.low, run.high) : -1;
            if (near < 0 || near > best) continue;
            const MeshPart& part = model.*kSolidParts[run.part];
            for (std::size_t i = run.first; i < run.first + run.count; ++i) {
                const float t = rayTriangle(from, way, pointOf(part, 3 * i), pointOf(part, 3 * i + 1),
                                            pointOf(part, 3 * i + 2));
                // Drops misses and triangles behind the origin alike.
                if (t > 0) best = std::min(best, t);
            }
        }
    }
    return best < kFar ? best : -1;
}

bool ModelRenderer::placeDrawn(const Terrain& terrain, const game::World& world, const game::Unit& unit,
                               Placed& out) const {
    const bool flies = unit.flags & (game::unit::Airborne | game::unit::Carried);
    // The height is 16.16 fixed point. For a flyer only the low eight bits of the whole part
    // count: a whole part of 0x128 gives 40, while on the ground it gives 296.
    const auto lift = static_cast<float>(flies ? unit.z >> 16 & 0xff : unit.z >> 16);
    return active() && !(unit.flags & game::unit::Hidden) &&
           placeUnit(terrain, world, unit, static_cast<int>(unit.type), lift, flies, out);
}

// Coarser than rayBuilding: a hit on the body's or turret's box is enough, and no triangle is
// tested.
float ModelRenderer::rayUnit(const game::World& world, const Terrain& terrain, int side, int slot,
                             Vec3 origin, Vec3 direction) const {
    const game::Unit* unit = unitOf(world, side, slot);
    Placed place;
    if (!unit || !placeDrawn(terrain, world, *unit, place)) return -1;
    // The type is used as an index only after placeDrawn has succeeded, since placeUnit is what
    // checks its range and that its model is there.
    const PickBox& box = pickBox(library_->unitModel[unit->type]);
    const auto hit = [&](const Mat4& at, Vec3 low, Vec3 high) {
        Vec3 from = origin, way = direction;
        return intoModel(at, from, way) ? rayBox(from, way, low, high) : -1;
    };
    const float body = hit(place.model, box.bodyLow, box.bodyHigh),
                turret = hit(place.turret, box.turretLow, box.turretHigh);
    // -1 means a miss, so a plain minimum would let one miss hide the other part's hit.
    return body < 0 ? turret : turret < 0 ? body : std::min(body, turret);
}

// --- Named places ------------------------------------------------------------------------------------------

bool ModelRenderer::buildingAnchors(const game::World& world, const Terrain& terrain, int side, int slot,
                                    std::string_view name, std::vector<AnchorWorld>& out) const {
    out.clear();
    const game::Building* building = buildingOf(world, side, slot);
    Placed place;
    if (!active() || !building || !placeBuilding(terrain, *building, place)) return false;
    const auto model = static_cast<std::size_t>(library_->modelOf(*building, &world));
    for (const auto& anchor : library_->models[model].anchors) {
        // A prefix match, so one name can collect several numbered anchors, and an empty name
        // takes them all.
        if (!anchor.name.starts_with(name)) continue;
        Mat4 at = anchor.turret ? place.turret : place.model;
        // Multiplied on the right, the sweep happens in the model's own space before the building
        // is placed.
        if (const Mat4* swept = life_.searchlight(*building, model, anchor.node)) at = at * *swept;
        const Vec3 way = anchor.direction;
        // A zero direction is handed on as it is, since it has no length to normalise.
        out.push_back({formats::transformPoint(at, anchor.position), anchor.size,
                       way == Vec3{} ? way : formats::normalised(formats::transformDirection(at, way))});
    }
    return !out.empty();
}

bool ModelRenderer::unitAnchors(const game::World& world, const Terrain& terrain, int side, int slot,
                                std::string_view name, std::vector<AnchorWorld>& out) const {
    out.clear();
    const game::Unit* unit = unitOf(world, side, slot);
    Placed place;
    if (!unit || !placeDrawn(terrain, world, *unit, place)) return false;
    for (const auto& anchor :
         library_->models[static_cast<std::size_t>(library_->unitModel[unit->type])].anchors)
        if (anchor.name.starts_with(name)) {
            const Mat4& at = anchor.turret ? place.turret : place.model;
            // Units ignore the anchor's own direction: the way is the model's front, -z, turned
            // with the hull or the turret.
            out.push_back({formats::transformPoint(at, anchor.position), anchor.size,
                           formats::normalised(formats::transformDirection(at, {0, 0, -1}))});
        }
    return !out.empty();
}

// --- Roofs -------------------------------------------------------------------------------------------------

const ModelRenderer::RoofGrid& ModelRenderer::roofOf(int index) const {
    const auto [entry, fresh] = roofs_.try_emplace(index);
    RoofGrid& roof = entry->second;
    if (!fresh) return roof;
    const Model3D& model = library_->models[static_cast<std::size_t>(index)];
    SurfaceGrid grid(model, RoofGrid::kCell, kMostCells);
    roof.originX = grid.originX;
    roof.originZ = grid.originZ;
    roof.columns = grid.columns;
    roof.rows = grid.rows;
    // Cells that no surface covers keep -1, which is below any height that buildingSurface
    // accepts.
    roof.heights.assign(static_cast<std::size_t>(roof.columns) * static_cast<std::size_t>(roof.rows), -1);
    roof.bottoms.assign(roof.heights.size(), RoofGrid::kNone);
    for (const MeshPart* part : {&model.body, &model.turret, &model.housePart})
        grid.fill(*part, [&](std::size_t cell, float height) {
            roof.heights[cell] = std::max(roof.heights[cell], height);
            roof.bottoms[cell] = std::min(roof.bottoms[cell], height);
            roof.top = std::max(roof.top, height);
        });
    return roof;
}

// Moves (x, y) to the nearest place of the building's roof that is high enough to be one.
bool ModelRenderer::buildingSurface(const game::World& world, const Terrain& terrain, int side, int slot,
                                    float& x, float& y, float& top) const {
    constexpr int kReach = 6;
    const game::Building* building = buildingOf(world, side, slot);
    Placed place;
    if (!active() || !building || !placeBuilding(terrain, *building, place)) return false;
    const RoofGrid& roof = roofOf(library_->modelOf(*building, &world));
    if (roof.columns == 0 || roof.top <= 1) return false;
    // At least a third of the top and never under 4: a top of 30 asks for 10, a top of 9 asks for
    // 4. The grid is shifted by the matrix's translation alone.
    const float enough = std::max(roof.top / 3, 4.0f), left = place.model[12] + roof.originX,
                far = place.model[14] + roof.originZ;
    // Rounded down, because a plain cast would pull -0.5 to cell 0 instead of -1.
    const int column = static_cast<int>(std::floor((x - left) / RoofGrid::kCell)),
              row = static_cast<int>(std::floor((y - far) / RoofGrid::kCell));
    // One more than the largest squared distance in reach, 6 * 6 + 6 * 6 = 72, so even a corner
    // cell can win and 73 still means that nothing was found.
    int nearest = 2 * kReach * kReach + 1;
    float foundX = 0, foundY = 0;
    for (int r = std::max(row - kReach, 0); r <= std::min(row + kReach, roof.rows - 1); ++r)
        for (int c = std::max(column - kReach, 0); c <= std::min(column + kReach, roof.columns - 1); ++c) {
            const float height = roof.heights[static_cast<std::size_t>(r * roof.columns + c)];
            const int distance = (r - row) * (r - row) + (c - column) * (c - column);
            // On a tie the earlier cell stays, the one with the lower row and then the lower
            // column.
            if (height < enough || distance >= nearest) continue;
            nearest = distance;
            // The middle of the cell, so even a point already on the roof is moved a little.
            foundX = (static_cast<float>(c) + 0.5f) * RoofGrid::kCell + left;
            foundY = (static_cast<float>(r) + 0.5f) * RoofGrid::kCell + far;
            top = height + place.model[13];
        }
    if (nearest > 2 * kReach * kReach) return false;
    x = foundX;
    y = foundY;
    return true;
}

} // namespace vyr::render3d
