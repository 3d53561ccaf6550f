/*
 * Shifts a building's model, and shrinks it if asked, so that it stands on the cells the building
 * covers. fitToFootprint() measures the ground plan with planBounds(), turns the template into a
 * Footprint and lets a Fitter find scale and shift; applyFit() then writes both into the model.
 * All of them reckon in pixels from the middle of the occupied cells, which is where the model's
 * origin stands. fitReport() measures the model as it finds it, so it belongs after the fit.
 */
#include "render3d/models/footprint_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <vector>

namespace vyr::render3d {

using formats::MeshPart;
using formats::Model3D;
using formats::Vec3;

namespace {

constexpr float kCell = 32;
constexpr float kTall = 2; // lower aprons may lie on free cells
// The search for a scale ends here and takes this value even if the model still does not fit.
constexpr float kSmallest = 0.6f;

std::array<const MeshPart*, 3> shownParts(const Model3D& model) {
    return {&model.body, &model.turret, &model.housePart};
}

// The building's cells in its block of 4 x 4, and the box round them, seen from their middle.
struct Footprint {
    // Bit c + 4 * r stands for column c in row r: bit 6 is column 2 in row 1.
    std::uint32_t mask = 0;
    int c0 = 0, r0 = 0, c1 = 0, r1 = 0;
    float centreX = 0, centreZ = 0;
    float west = 0, east = 0, north = 0, south = 0;

    explicit Footprint(const formats::BuildingTemplate& building) : mask(building.placementMask & 0xffff) {
        if (mask != 0) {
            // Starts at the far corner, so that std::min can pull the first column and row down to
            // the cells found.
            c0 = r0 = 3;
            int columns = 0, rows = 0, cells = 0;
            for (int bit = 0; bit < 16; ++bit) {
                if (!(mask >> bit & 1)) continue;
                const int c = bit % 4, r = bit / 4;
                c0 = std::min(c0, c);
                c1 = std::max(c1, c);
                r0 = std::min(r0, r);
                r1 = std::max(r1, r);
                columns += c;
                rows += r;
                ++cells;
            }
            // The mean of the occupied cells, not the middle of the box. Cells (0,0), (1,0) and
            // (0,1) give 1/3 + 0.5 cells, about 26.7 pixels, so west is -26.7 and east 37.3.
            centreX = (static_cast<float>(columns) / static_cast<float>(cells) + 0.5f) * kCell;
            centreZ = (static_cast<float>(rows) / static_cast<float>(cells) + 0.5f) * kCell;
        } else {
            // Without a mask the pixel size gives the box, at least one cell each way: 96 pixels
            // give c1 = 2, a middle at 48 and sides at -48 and 48.
            c1 = std::max(1, building.pixelWidth / 32) - 1;
            r1 = std::max(1, building.pixelHeight / 32) - 1;
            centreX = static_cast<float>(c1 + 1) * kCell / 2;
            centreZ = static_cast<float>(r1 + 1) * kCell / 2;
        }
        west = static_cast<float>(c0) * kCell - centreX;
        east = static_cast<float>(c1 + 1) * kCell - centreX;
        north = static_cast<float>(r0) * kCell - centreZ;
        south = static_cast<float>(r1 + 1) * kCell - centreZ;
    }
    bool inBox(int c, int r) const { return c >= c0 && c <= c1 && r >= r0 && r <= r1; }
    // Looks only inside the box round the occupied cells; free cells of the block beyond it do not
    // count.
    bool hasFreeCells() const {
        if (mask == 0) return false;
        for (int r = r0; r <= r1; ++r)
            for (int c = c0; c <= c1; ++c)
                if (!(mask >> (c + 4 * r) & 1)) return true;
        return false;
    }
    // How deep a point, from the middle, lies in a cell of the block that the building leaves free.
    float depthInFreeCell(float x, float z) const {
        const float px = x + centreX, pz = z + centreZ;
        // Must come before the casts and the shift below, which need a column and row from 0 to 3.
        // Written as a negation, it turns away NaN too.
        if (!(px >= 0 && px < 4 * kCell && pz >= 0 && pz < 4 * kCell)) return 0;
        const int c = static_cast<int>(px / kCell), r = static_cast<int>(pz / kCell);
        if ((mask >> (c + 4 * r) & 1) || !inBox(c, r)) return 0;
        const float left = px - static_cast<float>(c) * kCell, top = pz - static_cast<float>(r) * kCell;
        // The distance to the nearest edge of this one cell, so at most 16: 5 pixels from the left
        // and 10 from the top give 5.
        return std::min({left, kCell - left, top, kCell - top});
    }
};

// Where a model stands at a certain size.
class Fitter {
public:
    // Keeps a reference to the cells, so the Footprint must outlive the Fitter. The bounds mean
    // something only if planBounds() is true for this model, which fitToFootprint() asks first.
    Fitter(const Model3D& model, const Footprint& cells, bool centre) : cells_(cells), centre_(centre) {
        planBounds(model, x0_, z0_, x1_, z1_);
        middleX_ = (x0_ + x1_) / 2;
        middleZ_ = (z0_ + z1_) / 2;
        // With no free cells tall_ stays empty and fits() judges by size alone. Otherwise points
        // that are low at full size can be left out for good, as no scale tried is above 1.
        if (!cells.hasFreeCells()) return;
        for (const MeshPart* part : shownParts(model))
            for (const formats::MeshVertex& v : part->vertices)
                if (v.position.y > kTall) tall_.push_back(v.position);
    }

    float middleX() const { return middleX_; }
    float middleZ() const { return middleZ_; }
    // Scales the model's span about its own middle, then asks move() how far that span has to go.
    float moveX(float scale) const {
        return move(cells_.west, cells_.east, middleX_ + (x0_ - middleX_) * scale,
                    middleX_ + (x1_ - middleX_) * scale);
    }
    float moveZ(float scale) const {
        return move(cells_.north, cells_.south, middleZ_ + (z0_ - middleZ_) * scale,
                    middleZ_ + (z1_ - middleZ_) * scale);
    }
    float largestScale() const {
        for (int step = 0;; ++step) {
            // Reckoned from the step each time, so rounding errors do not add up. The first scale
            // that fits is the largest of those tried, in steps of half a percent.
            const float scale = 1 - static_cast<float>(step) * 0.005f;
            if (scale <= kSmallest) return kSmallest;
            if (fits(scale)) return scale;
        }
    }

private:
    // Centres a span that is too wide or is to be centred; otherwise moves it just far enough to
    // be flush with the side it crosses. From -40 to 10 on cells from -32 to 32 it moves by 8. Up
    // to half a pixel over the side is left alone.
    float move(float low, float high, float from, float to) const {
        if (centre_ || to - from > high - low) return (low + high) / 2 - (from + to) / 2;
        if (from < low - 0.5f) return low - from;
        if (to > high + 0.5f) return high - to;
        return 0;
    }
    bool fits(float scale) const {
        // Two pixels too many still pass: move() centres such a model, and one pixel stands out on
        // each side.
        if ((x1_ - x0_) * scale > cells_.east - cells_.west + 2 ||
            (z1_ - z0_) * scale > cells_.south - cells_.north + 2)
            return false;
        const float dx = moveX(scale), dz = moveZ(scale);
        // Tests the points where they would stand after scaling and moving. Shrinking also lowers
        // them: a point 3 high is 1.8 high at 0.6 and no longer counts as tall.
        return std::ranges::none_of(tall_, [&](Vec3 p) {
            return p.y * scale > kTall &&
                   cells_.depthInFreeCell((p.x - middleX_) * scale + middleX_ + dx,
                                          (p.z - middleZ_) * scale + middleZ_ + dz) > 1;
        });
    }

    const Footprint& cells_;
    bool centre_;
    float x0_ = 0, x1_ = 0, z0_ = 0, z1_ = 0, middleX_ = 0, middleZ_ = 0;
    std::vector<Vec3> tall_{};
};

} // namespace

bool planBounds(const Model3D& model, float& minX, float& minZ, float& maxX, float& maxZ) {
    // Starts inside out, so the first point sets all four bounds, and a model without points is
    // known by its minimum lying above its maximum.
    minX = minZ = 1e30f;
    maxX = maxZ = -1e30f;
    const auto add = [&](float x, float z) {
        minX = std::min(minX, x);
        maxX = std::max(maxX, x);
        minZ = std::min(minZ, z);
        maxZ = std::max(maxZ, z);
    };
    for (const MeshPart* part : shownParts(model)) {
        for (const formats::MeshVertex& v : part->vertices) add(v.position.x, v.position.z);
        // Only a part without vertices is measured by its points, a flat list of x, y, z; an
        // incomplete triple at the end is left out.
        if (part->vertices.empty())
            for (std::size_t i = 0; i + 2 < part->points.size(); i += 3)
                add(part->points[i], part->points[i + 2]);
    }
    return minX <= maxX;
}

// Works on the model in place, so a second call with the same fit moves it again.
void applyFit(Model3D& model, const ModelFit& fit) {
    if (!fit.moves()) return;
    const auto move = [&](Vec3& p) { p = p * fit.scale + Vec3{fit.east, 0, fit.south}; };
    const auto movePart = [&](MeshPart& part) {
        for (formats::MeshVertex& v : part.vertices) move(v.position);
    };
    for (MeshPart* part : {&model.body, &model.turret, &model.plainPart, &model.housePart,
                           &model.simplifiedBody, &model.simplifiedTurret, &model.simplifiedHouse})
        movePart(*part);
    for (MeshPart& pose : model.meshPoses) movePart(pose);
    move(model.turretPivot);
    for (Model3D::AnchorPoint& anchor : model.anchors) move(anchor.position);
    const float s = fit.scale;
    // The same scale and shift as a matrix stored column by column, with the shift in the last
    // four entries. Standing on the left, it acts after the root's own transform.
    const formats::Mat4 moved{{s, 0, 0, 0, 0, s, 0, 0, 0, 0, s, 0, fit.east, 0, fit.south, 1}};
    model.skeleton.rootTransform = moved * model.skeleton.rootTransform;
}

Placement fitToFootprint(Model3D& model, const formats::BuildingTemplate& building,
                         const GltfAdjust& adjust) {
    // The adjustment counts in cells. It is added on top of the fitted shift and is not checked
    // against the cells.
    Placement placement{.east = adjust.x * kCell, .south = adjust.z * kCell};
    ModelFit& fit = placement.fit;
    float middleX = 0, middleZ = 0, minX = 0, minZ = 0, maxX = 0, maxZ = 0;
    if (adjust.fit != GltfAdjust::Fit::Off && planBounds(model, minX, minZ, maxX, maxZ)) {
        const Footprint cells(building);
        const Fitter fitter(model, cells, adjust.fit == GltfAdjust::Fit::Centre);
        middleX = fitter.middleX();
        middleZ = fitter.middleZ();
        if (adjust.shrink) fit.scale = fitter.largestScale();
        // Needs the final scale, as a smaller model may need less of a shift.
        placement.east += fitter.moveX(fit.scale);
        placement.south += fitter.moveZ(fit.scale);
    }
    if (fit.scale != 1 || placement.east != 0 || placement.south != 0) {
        // Scaling about the origin also drags the middle along, and this puts it back. With a
        // middle at 10, scale 0.8 and a shift of 4, fit.east is 6, and 10 * 0.8 + 6 = 14.
        fit.east = placement.east + middleX * (1 - fit.scale);
        fit.south = placement.south + middleZ * (1 - fit.scale);
        applyFit(model, fit);
    }
    return placement;
}

std::string fitReport(const Model3D& model, const formats::BuildingTemplate& building,
                      const std::string& key) {
    const Footprint cells(building);
    std::array<float, 4> over{}, tall{};
    float depth = 0;
    for (const MeshPart* part : shownParts(model)) {
        for (const formats::MeshVertex& v : part->vertices) {
            const Vec3 p = v.position;
            // West, east, north, south, as in the printed line. Points inside give negative
            // numbers, which the zeros in `over` and `tall` hide.
            const std::array<float, 4> beyond = {cells.west - p.x, p.x - cells.east, cells.north - p.z,
                                                 p.z - cells.south};
            for (std::size_t side = 0; side < 4; ++side) {
                over[side] = std::max(over[side], beyond[side]);
                if (p.y > kTall) tall[side] = std::max(tall[side], beyond[side]);
            }
            if (p.y > kTall) depth = std::max(depth, cells.depthInFreeCell(p.x, p.z));
        }
    }
    std::array<char, 400> line{};
    const auto number = [](float value) { return static_cast<double>(value); };
    // Cuts the line off at the buffer's end if the key is very long.
    std::snprintf(
        line.data(), line.size(),
        "fit %-28s cells %dx%d mask %04x solid %04x  over W/E/N/S %5.1f %5.1f %5.1f %5.1f  tall %5.1f "
        "%5.1f %5.1f %5.1f  free-cell depth %.1f",
        key.c_str(), cells.c1 - cells.c0 + 1, cells.r1 - cells.r0 + 1, building.placementMask,
        building.occupiedMask, number(over[0]), number(over[1]), number(over[2]), number(over[3]),
        number(tall[0]), number(tall[1]), number(tall[2]), number(tall[3]), number(depth));
    return line.data();
}

} // namespace vyr::render3d
