// Units, buildings and their icons, drawn from the models.
#include "sampledata/art/figures.h"

#include "sampledata/art/palette.h"
#include "sampledata/art/render.h"
#include "sampledata/models.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace sampledata {

namespace {

// The joints of a wall's sixteen pictures, as the game numbers them.
constexpr int kWallJoints[16] = {0, 4, 1, 2, 8, 10, 5, 7, 14, 11, 13, 6, 3, 9, 15, 12};

std::string_view groupOfUnitArt(std::string_view art) {
    const auto row = std::ranges::find(unitRows(), art, &UnitRow::art);
    return row == unitRows().end() ? art : row->group;
}
const BuildingRow* buildingOfArt(std::string_view art) {
    const auto row = std::ranges::find_if(
        buildingRows(), [&](const BuildingRow& each) { return each.art == art || each.gun == art; });
    return row == buildingRows().end() ? nullptr : &*row;
}

// The houses build the same tank broader or leaner.
double sizeOf(std::string_view art) {
    return art.ends_with("_M") ? 1.1 : art.ends_with("_I") ? 0.93 : 1.0;
}

// Moves the frame's place from the middle of a building's cells to their lower left corner.
Frame onCells(Frame frame, const ArtRequest& request) {
    frame.x -= 16 * request.columns;
    frame.y += 16 * request.rows;
    return frame;
}

// A lit field with a rim, and the model in it as large as it fits.
Frame icon(const std::vector<ModelNode>& model, double facing) {
    constexpr int kWidth = 60, kHeight = 47;
    Frame frame{kWidth, kHeight, 0, 0, std::vector<std::uint8_t>(kWidth * kHeight), {}};
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            const bool rim = x == 0 || y == 0 || x == kWidth - 1 || y == kHeight - 1;
            const double glow = 0.62 - 0.012 * std::hypot(x - 30.0, (y - 20.0) * 1.2);
            frame.indexed[static_cast<std::size_t>(y * kWidth + x)] =
                shadeOf(rim ? kDarkRamp : kDustRamp, rim ? 0.2 : glow);
        }
    }
    View view{.facing = facing, .shadow = false};
    const Frame first = renderModel(model, view);
    view.cell = 32 * std::min(54.0 / first.width, 42.0 / first.height);
    const Frame picture = renderModel(model, view);
    const int left = (kWidth - picture.width) / 2, top = (kHeight - picture.height) / 2;
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const std::uint8_t pixel = picture.indexed[static_cast<std::size_t>(y * picture.width + x)];
            if (pixel > 1 && x + left > 0 && y + top > 0 && x + left < kWidth - 1 && y + top < kHeight - 1)
                frame.indexed[static_cast<std::size_t>((y + top) * kWidth + x + left)] = pixel;
        }
    }
    return frame;
}

} // namespace

std::vector<Frame> unitFrames(const ArtRequest& request) {
    const std::string_view group = groupOfUnitArt(request.key);
    std::vector<Frame> frames;
    const bool soldier = request.facings == kInfantryFacings;
    const std::vector<ModelNode> model = unitModel(group);
    for (int i = 0; i < request.frames; ++i) {
        const int step = i / request.facings, column = i % request.facings;
        View view{.facing = 32.0 * column / request.facings, .cell = 34 * sizeOf(request.key)};
        view.parts = request.kind == ArtKind::Turret ? Parts::TurretOnly : Parts::WithoutTurret;
        if (soldier) {
            view.cell = 46; // larger than life, or nobody would see them
            if (step >= 22) view.facing = 14;
            frames.push_back(renderModel(soldierModel(group, step, column), view));
            continue;
        }
        std::vector<ModelNode> posed = model;
        if (request.steps == 3) { // wings down, level, up
            for (ModelNode& node : posed) {
                if (!node.name.starts_with("wing")) continue;
                for (auto& corners : node.corners)
                    for (Point& point : corners)
                        point[1] += std::abs(point[0]) * 0.6f * static_cast<float>(step - 1);
            }
        }
        view.shadow =
            group != "CARRYALL" && group != "FRIGATE" && group != "ORNITHOPTER" && group != "ZAZIV_UVUR";
        frames.push_back(renderModel(posed, view));
    }
    return frames;
}

std::vector<Frame> buildingFrames(const ArtRequest& request) {
    const BuildingRow* row = buildingOfArt(request.key);
    std::vector<Frame> frames;
    if (!row) return std::vector<Frame>(static_cast<std::size_t>(request.frames));
    View view{.parts = request.kind == ArtKind::GunTop ? Parts::TurretOnly : Parts::WithoutTurret};
    switch (request.kind) {
    case ArtKind::GunTop:
        frames.emplace_back();
        for (int facing = 0; facing < 32; ++facing) {
            view.facing = facing;
            view.shadow = false;
            frames.push_back(onCells(renderModel(buildingModel(*row), view), request));
        }
        break;
    case ArtKind::BuildUp:
        view.parts = Parts::All;
        for (int i = 0; i < request.frames; ++i) {
            view.cutAbove = 0.06 + 2.2 * (i + 1) / request.frames;
            frames.push_back(onCells(renderModel(buildingModel(*row), view), request));
        }
        break;
    case ArtKind::Working:
        for (int i = 0; i < request.frames; ++i) {
            // A light runs along the roof.
            ModelNode light;
            const float x = static_cast<float>(request.columns) *
                            (static_cast<float>(i) / static_cast<float>(request.frames) - 0.45f);
            light.name = "light";
            light.box({x, 0.78f, 0}, {x + 0.12f, 0.9f, 0.12f}, Paint::Lamp);
            frames.push_back(onCells(renderModel({light}, {.shadow = false}), request));
        }
        break;
    default: {
        ModelNode ground;
        ground.name = "ground";
        const float half = static_cast<float>(request.columns) / 2 - 0.03f,
                    depth = static_cast<float>(request.rows) / 2 - 0.03f;
        if (row->solid == row->ground) ground.box({-half, 0, -depth}, {half, 0.03f, depth}, Paint::Hull);
        frames.push_back(row->solid == row->ground
                             ? onCells(renderModel({ground}, {.shadow = false}), request)
                             : Frame{1, 1, 0, 0, {0}, {}});
        for (const double damage : {0.0, 1.0}) {
            for (int state = 0; state < request.states; ++state) {
                view.damage = damage;
                frames.push_back(onCells(
                    renderModel(buildingModel(*row, request.states == 16 ? kWallJoints[state] : state), view),
                    request));
            }
        }
    }
    }
    return frames;
}

std::vector<Frame> iconFrames(const ArtRequest& request) {
    if (request.kind == ArtKind::UnitIcon)
        return {request.key == "SANDWORM" ? icon({}, 0) : icon(unitModel(request.key), 11)};
    const BuildingRow* row = buildingOfArt(request.key);
    return {row ? icon(buildingModel(*row, row->states == 16 ? 5 : 0), 0) : Frame{}};
}

} // namespace sampledata
