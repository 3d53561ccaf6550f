#include "sampledata/models.h"

#include "sampledata/roster.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/glb_writer.h"

#include <algorithm>
#include <set>
#include <string>
#include <string_view>

namespace sampledata {

namespace {

using Nodes = std::vector<ModelNode>;

ModelNode named(std::string name, Point at = {}, int parent = -1) {
    ModelNode node;
    node.name = std::move(name);
    node.at = at;
    node.parent = parent;
    return node;
}

struct VehicleShape {
    std::string_view group;
    float length, width, height; // of the hull, in cells
    int wheels;                  // on each side; 0: tracks
    float turret;                // its width, 0 for none
    int barrels;
    float barrel; // length
    bool cargo;   // a tall box behind the cabin
};
constexpr VehicleShape kVehicles[] = {
    {"TRIKE", 0.55f, 0.28f, 0.16f, 2, 0, 1, 0.2f, false},
    {"RAIDER", 0.55f, 0.26f, 0.14f, 2, 0, 1, 0.2f, false},
    {"STEALTH_RAIDER", 0.55f, 0.26f, 0.13f, 2, 0, 1, 0.2f, false},
    {"QUAD", 0.6f, 0.42f, 0.2f, 2, 0, 2, 0.2f, false},
    {"COMBAT_TANK", 0.7f, 0.5f, 0.2f, 0, 0.3f, 1, 0.4f, false},
    {"SIEGE_TANK", 0.75f, 0.54f, 0.22f, 0, 0.36f, 2, 0.46f, false},
    {"MISSILE_TANK", 0.72f, 0.5f, 0.22f, 0, 0, 4, 0.3f, true},
    {"SONIC_TANK", 0.72f, 0.5f, 0.22f, 0, 0, 1, 0.12f, true},
    {"DEVASTATOR", 0.9f, 0.72f, 0.34f, 0, 0, 2, 0.5f, true},
    {"DEVIATOR", 0.72f, 0.5f, 0.22f, 0, 0, 2, 0.3f, true},
    {"HARVESTER", 0.95f, 0.6f, 0.3f, 0, 0, 0, 0, true},
    {"MCV", 0.95f, 0.66f, 0.36f, 3, 0, 0, 0, true},
};

Nodes vehicle(const VehicleShape& shape) {
    const float half = shape.length / 2, side = shape.width / 2, foot = 0.08f, roof = foot + shape.height;
    Nodes nodes{named("hull")};
    nodes[0].box({-side * 0.8f, foot, -half}, {side * 0.8f, roof, half}, Paint::Hull);
    nodes[0].box({-side * 0.6f, roof, -half * 0.7f}, {side * 0.6f, roof + 0.05f, half * 0.1f}, Paint::House);
    if (shape.cargo)
        nodes[0].box({-side * 0.75f, roof, half * 0.1f}, {side * 0.75f, roof + 0.16f, half * 0.95f},
                     Paint::House);
    for (const float x : {-side, side}) {
        const std::string mark = x < 0 ? "L" : "R";
        if (shape.wheels == 0)
            nodes[0].box({std::min(x, x * 0.7f), 0, -half}, {std::max(x, x * 0.7f), 0.16f, half},
                         Paint::Dark);
        for (int i = 0; i < shape.wheels; ++i) {
            const float z =
                half *
                (1.5f * static_cast<float>(i) / static_cast<float>(std::max(shape.wheels - 1, 1)) - 0.75f);
            nodes.push_back(named("Wheel_" + mark + std::to_string(i + 1), {x, 0.1f, z}));
            nodes.back().wheel({0, 0, 0}, 0.1f, 0.08f, Paint::Dark);
        }
        nodes.push_back(named("lamp_" + mark, {x * 0.5f, roof * 0.7f, -half}));
        nodes.back().box({-0.02f, -0.02f, -0.02f}, {0.02f, 0.02f, 0.01f}, Paint::Lamp);
    }
    int gunner = 0;
    if (shape.turret > 0) {
        gunner = static_cast<int>(nodes.size());
        nodes.push_back(named("turret", {0, roof, 0.03f}));
        nodes.back().pillar({0, 0, 0}, shape.turret / 2, 0.13f, Paint::House, shape.turret * 0.4f);
    }
    for (int i = 0; i < shape.barrels; ++i) {
        const float x = 0.09f * (static_cast<float>(i) - static_cast<float>(shape.barrels - 1) / 2),
                    up = shape.turret > 0 ? 0.07f : roof + 0.08f;
        const float start = shape.turret > 0 ? -shape.turret / 2 : 0;
        nodes[static_cast<std::size_t>(gunner)].box({x - 0.02f, up - 0.02f, start - shape.barrel},
                                                    {x + 0.02f, up + 0.02f, start + 0.05f}, Paint::Dark);
        nodes.push_back(named("fx_muzzle" + std::to_string(i + 1), {x, up, start - shape.barrel}, gunner));
    }
    if (shape.group == "HARVESTER") nodes.push_back(named("fx_nozzle", {0, 0.05f, -half}));
    return nodes;
}

Nodes soldier() {
    Nodes nodes{named("body")};
    nodes[0].box({-0.05f, 0, -0.03f}, {0.05f, 0.14f, 0.03f}, Paint::Dark);
    nodes[0].box({-0.07f, 0.14f, -0.04f}, {0.07f, 0.28f, 0.04f}, Paint::House);
    nodes[0].pillar({0, 0.28f, 0}, 0.04f, 0.08f, Paint::Hull);
    nodes[0].box({0.05f, 0.2f, -0.2f}, {0.08f, 0.23f, 0.05f}, Paint::Dark);
    nodes.push_back(named("fx_muzzle1", {0.065f, 0.215f, -0.2f}));
    return nodes;
}

Nodes flyer(std::string_view group) {
    const float size = group == "FRIGATE" ? 2.6f : group == "ZAZIV_UVUR" ? 0.5f : 1.1f;
    Nodes nodes{named("body"), named("wing_L", {-0.12f * size, 0.1f * size, 0}),
                named("wing_R", {0.12f * size, 0.1f * size, 0})};
    nodes[0].box({-0.12f * size, 0, -0.5f * size}, {0.12f * size, 0.2f * size, 0.5f * size}, Paint::Hull);
    nodes[0].box({-0.08f * size, 0.2f * size, -0.4f * size}, {0.08f * size, 0.25f * size, 0.1f * size},
                 Paint::House);
    nodes[1].box({-0.4f * size, 0, -0.15f * size}, {0, 0.03f * size, 0.15f * size}, Paint::House);
    nodes[2].box({0, 0, -0.15f * size}, {0.4f * size, 0.03f * size, 0.15f * size}, Paint::House);
    return nodes;
}

// Blocks on the cells that the building fills, and what tells it apart on top of them.
Nodes building(const BuildingRow& row) {
    const float width = static_cast<float>(row.columns), depth = static_cast<float>(row.rows),
                west = -width / 2, north = -depth / 2;
    Nodes nodes{named("walls")};
    nodes[0].box({west + 0.04f, 0, north + 0.04f}, {-west - 0.04f, 0.05f, -north - 0.04f}, Paint::Dark);
    const bool small = row.columns == 1;
    const float height = small ? 0.45f : 0.7f;
    for (int cell = 0; cell < 16; ++cell) {
        if (!(row.solid >> cell & 1) || row.group == "REPAIR_PAD") continue;
        const float x = west + static_cast<float>(cell % 4), z = north + static_cast<float>(cell / 4);
        const float tall = height - 0.12f * static_cast<float>(cell / 4 % 2);
        nodes[0].box({x + 0.06f, 0.05f, z + 0.06f}, {x + 0.94f, tall, z + 0.94f}, Paint::Hull);
        nodes[0].box({x + 0.2f, tall, z + 0.2f}, {x + 0.8f, tall + 0.06f, z + 0.8f}, Paint::House);
    }
    const float front = north + 1;
    const auto add = [&](std::string name, Point at) -> ModelNode& {
        return nodes.emplace_back(named(std::move(name), at));
    };
    if (row.group == "WIND_TRAP") {
        nodes[0].pillar({0, 0.7f, 0}, 0.35f, 0.8f, Paint::Hull, 0.22f);
        add("fan1", {0, 1.55f, 0}).box({-0.35f, 0, -0.05f}, {0.35f, 0.04f, 0.05f}, Paint::House);
        add("fx_smoke", {0.5f, 0.8f, 0.5f});
    } else if (row.group == "REFINERY") {
        nodes[0].pillar({west + 0.8f, 0.7f, front}, 0.4f, 0.7f, Paint::Hull);
        nodes[0].pillar({west + 1.9f, 0.7f, front - 0.4f}, 0.14f, 1.3f, Paint::House);
        add("fx_inlet", {0, 0.4f, 0.5f});
        add("fx_smoke", {west + 1.9f, 2, front - 0.4f});
    } else if (row.group == "SILO") {
        nodes[0].pillar({0, 0.3f, 0}, 0.36f, 0.55f, Paint::House, 0.3f);
    } else if (row.group == "OUTPOST") {
        nodes[0].pillar({0, 0.7f, 0}, 0.1f, 0.6f, Paint::Hull);
        add("dish", {0, 1.3f, 0}).pillar({0, 0, 0}, 0.12f, 0.25f, Paint::House, 0.5f);
        add("fx_beacon", {0, 1.6f, 0});
    } else if (row.group == "PALACE") {
        nodes[0].pillar({0, 0.7f, north + 0.5f}, 0.4f, 1.5f, Paint::House, 0.2f);
        add("flag01", {0, 2.2f, north + 0.5f}).box({0, 0, -0.01f}, {0.4f, 0.22f, 0.01f}, Paint::House);
    } else if (!row.gun.empty()) {
        ModelNode& turret = add("turret", {0, 0.51f, 0});
        turret.pillar({0, 0, 0}, 0.3f, 0.2f, Paint::House, 0.24f);
        const int gun = static_cast<int>(nodes.size()) - 1;
        for (const float x : {-0.09f, 0.09f}) {
            nodes[static_cast<std::size_t>(gun)].box({x - 0.03f, 0.08f, -0.7f}, {x + 0.03f, 0.14f, -0.2f},
                                                     Paint::Dark);
            nodes.push_back(named(x < 0 ? "fx_muzzle1" : "fx_muzzle2", {x, 0.11f, -0.7f}, gun));
        }
    } else if (row.buildingClass >= 7 && row.buildingClass <= 13) {
        nodes[0].box({west + 0.3f, 0.7f, north + 0.2f}, {west + 1.2f, 1.05f, north + 0.8f}, Paint::Hull);
        add("fx_weld", {0, 0.75f, 0});
        add("fx_work", {west + 0.4f, 0.8f, front});
    }
    return nodes;
}

} // namespace

void writeModelPack(const std::filesystem::path& pack) {
    writeFile(pack / "pack.ini", "name=Sample models\nscale=1\nversion=1\n");
    writeFile(pack / "models.ini", "[CRATE]\nscale=1\n[OUTPOST]\nglow=blink\n");
    std::filesystem::create_directories(pack / "DATA");
    const auto write = [&](const char* folder, std::string_view key, const Nodes& nodes) {
        writeFile(pack / "models" / folder / (std::string(key) + ".glb"), glbFile(nodes));
    };
    std::set<std::string_view> done;
    for (const UnitRow& row : unitRows()) {
        if (row.body == Body::Hidden || !done.insert(row.group).second) continue;
        const auto shape = std::ranges::find(kVehicles, row.group, &VehicleShape::group);
        write("unit", row.group,
              row.body == Body::Infantry     ? soldier()
              : shape != std::end(kVehicles) ? vehicle(*shape)
                                             : flyer(row.group));
    }
    for (const BuildingRow& row : buildingRows()) {
        if (row.group != "CONCRETE" && done.insert(row.group).second)
            write("building", row.group, building(row));
    }
    Nodes crate{named("crate")};
    crate[0].box({-0.25f, 0, -0.25f}, {0.25f, 0.4f, 0.25f}, Paint::Hull);
    write("prop", "CRATE", crate);
}

} // namespace sampledata
