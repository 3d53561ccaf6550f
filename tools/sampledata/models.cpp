#include "sampledata/models.h"

#include "sampledata/roster.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/glb_writer.h"

#include <algorithm>
#include <cmath>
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

struct Gear {
    std::string_view group;
    float gun; // length
    float gunSize;
    bool pack; // on the back
    Paint headgear;
};
constexpr Gear kGear[] = {
    {"LIGHT_INF", 0.2f, 0.015f, false, Paint::Hull}, {"TROOPER", 0.3f, 0.035f, true, Paint::Hull},
    {"ENGINEER", 0, 0, true, Paint::Lamp},           {"THUMPER", 0, 0, true, Paint::House},
    {"GRENADIER", 0.1f, 0.035f, true, Paint::Dark},  {"KHEMRATIS", 0.26f, 0.025f, true, Paint::House},
    {"DALVIS", 0.24f, 0.015f, false, Paint::Dark},   {"SABOTEUR", 0, 0, false, Paint::Dark}};

// Lays a figure down or lifts it: turns it about its feet, forwards for positive angles.
void lean(ModelNode& node, float turn, float lift) {
    const float s = std::sin(turn), c = std::cos(turn);
    for (auto& corners : node.corners) {
        for (Point& point : corners) {
            const float y = point[1], z = point[2];
            point[1] = y * c + z * s + lift;
            point[2] = z * c - y * s;
        }
    }
}

Nodes soldier(std::string_view group, int step, int column) {
    const auto found = std::ranges::find(kGear, group, &Gear::group);
    const Gear& gear = found == std::end(kGear) ? kGear[0] : *found;
    const bool walks = (step >= 1 && step <= 6) || (step >= 14 && step <= 16),
               fires = (step >= 7 && step <= 11) || (step >= 17 && step <= 21);
    const bool lies = step >= 13 && step <= 21, kneels = step == 12,
               idles = step >= 22 && (column == 5 || column == 6);
    const float swing = walks ? 0.07f * std::sin(static_cast<float>(step) * 2.094f / 2) : 0,
                legs = kneels ? 0.08f : 0.14f;

    Nodes nodes{named("body")};
    ModelNode& body = nodes[0];
    body.box({-0.05f, 0, -0.03f + swing}, {-0.01f, legs, 0.03f + swing}, Paint::Dark);
    body.box({0.01f, 0, -0.03f - swing}, {0.05f, legs, 0.03f - swing}, Paint::Dark);
    body.box({-0.07f, legs, -0.045f}, {0.07f, legs + 0.15f, 0.045f}, Paint::House);
    if (gear.pack) body.box({-0.05f, legs + 0.03f, 0.045f}, {0.05f, legs + 0.14f, 0.1f}, Paint::Hull);
    const float turn = idles ? 0.03f * std::sin(static_cast<float>(step)) : 0;
    body.pillar({turn, legs + 0.15f, 0}, 0.042f, 0.09f, gear.headgear);
    const float kick = fires ? 0.02f * static_cast<float>(step % 2) : 0, up = legs + 0.09f;
    if (gear.gun > 0)
        body.box({0.05f, up - gear.gunSize, -gear.gun + kick},
                 {0.05f + 2 * gear.gunSize, up + gear.gunSize, 0.05f + kick}, Paint::Dark);
    if (fires && gear.gun > 0 && step % 3 == 0)
        body.box({0.04f, up - 0.02f, -gear.gun - 0.07f}, {0.09f, up + 0.02f, -gear.gun}, Paint::Lamp);

    if (lies) lean(body, 1.45f, 0.02f);
    if (step >= 22 && !idles) {
        const float fall = std::min(1.0f, static_cast<float>(step - 21) / 5);
        const bool thrown = column == 1 || column == 3;
        lean(body, (column % 2 == 0 ? 1.5f : -1.5f) * fall,
             thrown ? 0.3f * fall * (1 - fall) * 4 * 0.25f : 0.01f);
        if (column == 4) { // flat under a vehicle
            for (auto& corners : body.corners)
                for (Point& point : corners) point[1] *= 1 - 0.7f * fall;
        }
    }
    nodes.push_back(named("fx_muzzle1", {0.065f, up, -gear.gun}));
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

// What a building is made of. Places are cells from its upper left corner, heights are cells.
enum class Form { Box, Pillar, Dome };
struct Block {
    std::string_view group;
    Form form;
    float x, z, width, depth; // of a pillar: its middle, its radius below and above
    float low, high;
    Paint paint;
};
constexpr Paint kHull = Paint::Hull, kDark = Paint::Dark, kHouse = Paint::House, kLamp = Paint::Lamp;
constexpr Block kBlocks[] = {
    {"CONSTRUCTION_YARD", Form::Box, 0.06f, 0.06f, 2.88f, 2.88f, 0, 0.12f, kDark},
    {"CONSTRUCTION_YARD", Form::Box, 0.15f, 0.15f, 1.75f, 1.45f, 0.12f, 0.85f, kHull},
    {"CONSTRUCTION_YARD", Form::Box, 0.3f, 0.3f, 1.45f, 0.35f, 0.85f, 1.02f, kHouse},
    {"CONSTRUCTION_YARD", Form::Box, 0.3f, 0.95f, 1.45f, 0.35f, 0.85f, 1.02f, kHouse},
    {"CONSTRUCTION_YARD", Form::Box, 0.2f, 1.9f, 0.9f, 0.85f, 0.12f, 0.5f, kHull},
    {"CONSTRUCTION_YARD", Form::Pillar, 2.4f, 0.7f, 0.3f, 0.22f, 0.12f, 1.5f, kHull},
    {"CONSTRUCTION_YARD", Form::Box, 2.28f, 0.5f, 0.24f, 1.9f, 1.5f, 1.62f, kHouse},
    {"CONSTRUCTION_YARD", Form::Box, 2.36f, 2.3f, 0.08f, 0.08f, 0.6f, 1.5f, kDark},
    {"CONSTRUCTION_YARD", Form::Box, 1.4f, 2, 0.5f, 0.5f, 0.12f, 0.3f, kLamp},

    {"WIND_TRAP", Form::Box, 0.08f, 0.08f, 1.84f, 1.84f, 0, 0.3f, kHull},
    {"WIND_TRAP", Form::Pillar, 0.62f, 0.75f, 0.46f, 0.34f, 0.3f, 1.25f, kHull},
    {"WIND_TRAP", Form::Pillar, 1.4f, 0.75f, 0.46f, 0.34f, 0.3f, 1.25f, kHull},
    {"WIND_TRAP", Form::Pillar, 0.62f, 0.75f, 0.4f, 0.4f, 1.25f, 1.36f, kHouse},
    {"WIND_TRAP", Form::Pillar, 1.4f, 0.75f, 0.4f, 0.4f, 1.25f, 1.36f, kHouse},
    {"WIND_TRAP", Form::Pillar, 0.62f, 0.75f, 0.28f, 0.28f, 1.36f, 1.38f, kDark},
    {"WIND_TRAP", Form::Pillar, 1.4f, 0.75f, 0.28f, 0.28f, 1.36f, 1.38f, kDark},
    {"WIND_TRAP", Form::Box, 0.3f, 1.45f, 1.4f, 0.35f, 0.3f, 0.45f, kHouse},

    {"REFINERY", Form::Box, 0.06f, 0.08f, 2.88f, 1.86f, 0, 0.4f, kHull},
    {"REFINERY", Form::Pillar, 0.6f, 0.7f, 0.46f, 0.46f, 0.4f, 1.15f, kHull},
    {"REFINERY", Form::Dome, 0.6f, 0.7f, 0.46f, 0.2f, 1.15f, 1.35f, kHouse},
    {"REFINERY", Form::Pillar, 1.55f, 0.55f, 0.36f, 0.36f, 0.4f, 0.95f, kHull},
    {"REFINERY", Form::Dome, 1.55f, 0.55f, 0.36f, 0.15f, 0.95f, 1.12f, kHouse},
    {"REFINERY", Form::Pillar, 2.4f, 0.5f, 0.16f, 0.12f, 0.4f, 2, kDark},
    {"REFINERY", Form::Box, 0.95f, 1.25f, 1.2f, 0.65f, 0.4f, 0.75f, kHull},
    {"REFINERY", Form::Box, 1.1f, 1.86f, 0.8f, 0.1f, 0, 0.6f, kDark},
    {"REFINERY", Form::Box, 0.9f, 2.1f, 0.1f, 0.7f, 0, 0.12f, kLamp},
    {"REFINERY", Form::Box, 2.0f, 2.1f, 0.1f, 0.7f, 0, 0.12f, kLamp},

    {"SILO", Form::Box, 0.06f, 0.06f, 0.88f, 0.88f, 0, 0.3f, kHull},
    {"SILO", Form::Pillar, 0.5f, 0.45f, 0.38f, 0.38f, 0.3f, 0.85f, kHull},
    {"SILO", Form::Dome, 0.5f, 0.45f, 0.38f, 0.14f, 0.85f, 1.03f, kHouse},

    {"BARRACKS", Form::Box, 0.08f, 0.1f, 1.84f, 1.8f, 0, 0.6f, kHull},
    {"BARRACKS", Form::Box, 0.16f, 0.25f, 1.68f, 0.6f, 0.6f, 0.85f, kHouse},
    {"BARRACKS", Form::Box, 0.16f, 1.05f, 1.68f, 0.6f, 0.6f, 0.85f, kHull},
    {"BARRACKS", Form::Box, 0.28f, 1.84f, 0.44f, 0.1f, 0, 0.42f, kDark},
    {"BARRACKS", Form::Box, 1.05f, 1.86f, 0.7f, 0.06f, 0.25f, 0.4f, kLamp},
    {"BARRACKS", Form::Pillar, 1.75f, 0.35f, 0.03f, 0.03f, 0.6f, 1.6f, kDark},
    {"BARRACKS", Form::Box, 1.35f, 0.33f, 0.4f, 0.04f, 1.3f, 1.58f, kHouse},

    {"LIGHT_FACTORY", Form::Box, 0.06f, 0.1f, 2.88f, 1.82f, 0, 0.65f, kHull},
    {"LIGHT_FACTORY", Form::Box, 0.2f, 0.25f, 0.5f, 1.5f, 0.65f, 0.85f, kHouse},
    {"LIGHT_FACTORY", Form::Box, 0.85f, 0.25f, 0.5f, 1.5f, 0.65f, 0.85f, kHouse},
    {"LIGHT_FACTORY", Form::Box, 1.5f, 0.25f, 0.5f, 1.5f, 0.65f, 0.85f, kHouse},
    {"LIGHT_FACTORY", Form::Box, 2.12f, 1.86f, 0.76f, 0.1f, 0, 0.55f, kDark},
    {"LIGHT_FACTORY", Form::Pillar, 2.5f, 0.6f, 0.18f, 0.14f, 0.65f, 1.4f, kDark},

    {"HEAVY_FACTORY", Form::Box, 0.06f, 0.1f, 2.88f, 2.82f, 0, 0.8f, kHull},
    {"HEAVY_FACTORY", Form::Box, 1.2f, 0.2f, 1.65f, 2.6f, 0.8f, 1.1f, kHull},
    {"HEAVY_FACTORY", Form::Box, 1.35f, 0.4f, 1.35f, 0.5f, 1.1f, 1.24f, kHouse},
    {"HEAVY_FACTORY", Form::Box, 1.35f, 1.2f, 1.35f, 0.5f, 1.1f, 1.24f, kHouse},
    {"HEAVY_FACTORY", Form::Box, 1.35f, 2, 1.35f, 0.5f, 1.1f, 1.24f, kHouse},
    {"HEAVY_FACTORY", Form::Pillar, 0.4f, 0.5f, 0.2f, 0.15f, 0.8f, 1.9f, kDark},
    {"HEAVY_FACTORY", Form::Pillar, 0.85f, 0.5f, 0.2f, 0.15f, 0.8f, 1.7f, kDark},
    {"HEAVY_FACTORY", Form::Box, 0.12f, 2.86f, 0.82f, 0.1f, 0, 0.65f, kDark},
    {"HEAVY_FACTORY", Form::Box, 0.12f, 2.9f, 0.82f, 0.07f, 0.65f, 0.72f, kLamp},

    {"HIGH_TECH_FACTORY", Form::Box, 0.06f, 0.1f, 2.88f, 1.82f, 0, 0.5f, kHull},
    {"HIGH_TECH_FACTORY", Form::Pillar, 0.95f, 0.95f, 0.8f, 0.8f, 0.5f, 0.62f, kDark},
    {"HIGH_TECH_FACTORY", Form::Pillar, 0.95f, 0.95f, 0.5f, 0.5f, 0.62f, 0.66f, kHouse},
    {"HIGH_TECH_FACTORY", Form::Box, 2.0f, 0.2f, 0.85f, 1.6f, 0.5f, 1.15f, kHull},
    {"HIGH_TECH_FACTORY", Form::Box, 2.1f, 0.35f, 0.65f, 0.65f, 1.15f, 1.3f, kHouse},
    {"HIGH_TECH_FACTORY", Form::Box, 1.1f, 1.86f, 0.8f, 0.1f, 0, 0.42f, kDark},

    {"OUTPOST", Form::Box, 0.08f, 0.08f, 1.84f, 1.84f, 0, 0.4f, kHull},
    {"OUTPOST", Form::Box, 0.2f, 1.2f, 1.6f, 0.55f, 0.4f, 0.58f, kHouse},
    {"OUTPOST", Form::Pillar, 1, 0.75f, 0.34f, 0.16f, 0.4f, 1.2f, kHull},

    {"STAR_PORT", Form::Box, 0.06f, 0.1f, 2.88f, 1.84f, 0, 0.22f, kDark},
    {"STAR_PORT", Form::Pillar, 1.2f, 1.02f, 0.82f, 0.82f, 0.22f, 0.27f, kHull},
    {"STAR_PORT", Form::Pillar, 1.2f, 1.02f, 0.3f, 0.3f, 0.27f, 0.29f, kHouse},
    {"STAR_PORT", Form::Box, 2.3f, 0.2f, 0.55f, 0.7f, 0.22f, 1.4f, kHull},
    {"STAR_PORT", Form::Box, 2.22f, 0.12f, 0.71f, 0.86f, 1.4f, 1.62f, kHouse},
    {"STAR_PORT", Form::Box, 0.12f, 0.16f, 0.1f, 0.1f, 0.22f, 0.4f, kLamp},
    {"STAR_PORT", Form::Box, 0.12f, 1.76f, 0.1f, 0.1f, 0.22f, 0.4f, kLamp},

    {"REPAIR_PAD", Form::Box, 0.1f, 0.1f, 2.8f, 2.8f, 0, 0.06f, kDark},
    {"REPAIR_PAD", Form::Pillar, 1.5f, 1.5f, 1.1f, 1.1f, 0.06f, 0.1f, kHull},
    {"REPAIR_PAD", Form::Pillar, 1.5f, 1.5f, 0.5f, 0.5f, 0.1f, 0.12f, kHouse},
    {"REPAIR_PAD", Form::Box, 0.12f, 0.12f, 0.3f, 0.3f, 0.06f, 0.85f, kHull},
    {"REPAIR_PAD", Form::Box, 2.58f, 0.12f, 0.3f, 0.3f, 0.06f, 0.85f, kHull},
    {"REPAIR_PAD", Form::Box, 0.42f, 0.2f, 2.16f, 0.1f, 0.75f, 0.85f, kHouse},

    {"RESEARCH_CENTRE", Form::Box, 0.06f, 0.08f, 2.88f, 1.84f, 0, 0.45f, kHull},
    {"RESEARCH_CENTRE", Form::Pillar, 0.95f, 0.9f, 0.72f, 0.7f, 0.45f, 0.7f, kHull},
    {"RESEARCH_CENTRE", Form::Dome, 0.95f, 0.9f, 0.7f, 0.15f, 0.7f, 1.2f, kHouse},
    {"RESEARCH_CENTRE", Form::Dome, 2.25f, 0.7f, 0.45f, 0.1f, 0.45f, 0.85f, kHouse},
    {"RESEARCH_CENTRE", Form::Pillar, 2.5f, 1.5f, 0.06f, 0.03f, 0.45f, 1.6f, kLamp},

    {"PALACE", Form::Box, 0.06f, 1.06f, 2.88f, 1.86f, 0, 0.6f, kHull},
    {"PALACE", Form::Box, 0.4f, 1.15f, 2.2f, 1.5f, 0.6f, 0.95f, kHull},
    {"PALACE", Form::Box, 0.55f, 1.3f, 1.9f, 1.2f, 0.95f, 1.05f, kHouse},
    {"PALACE", Form::Pillar, 1.5f, 0.8f, 0.5f, 0.34f, 0, 2.1f, kHull},
    {"PALACE", Form::Dome, 1.5f, 0.8f, 0.4f, 0.06f, 2.1f, 2.6f, kHouse},
    {"PALACE", Form::Pillar, 0.35f, 2.6f, 0.22f, 0.18f, 0, 1.2f, kHull},
    {"PALACE", Form::Pillar, 2.65f, 2.6f, 0.22f, 0.18f, 0, 1.2f, kHull},
    {"PALACE", Form::Dome, 0.35f, 2.6f, 0.22f, 0.04f, 1.2f, 1.45f, kHouse},
    {"PALACE", Form::Dome, 2.65f, 2.6f, 0.22f, 0.04f, 1.2f, 1.45f, kHouse},
    {"PALACE", Form::Box, 1.1f, 2.86f, 0.8f, 0.1f, 0, 0.5f, kDark},

    {"MEDIUM_GUN_TURRET", Form::Pillar, 0.5f, 0.5f, 0.44f, 0.36f, 0, 0.45f, kHull},
    {"LARGE_GUN_TURRET", Form::Pillar, 0.5f, 0.5f, 0.47f, 0.4f, 0, 0.55f, kHull},
    {"LARGE_GUN_TURRET", Form::Pillar, 0.5f, 0.5f, 0.47f, 0.47f, 0, 0.1f, kDark},
    {"WALL", Form::Box, 0.3f, 0.3f, 0.4f, 0.4f, 0, 0.5f, kHull},
    {"WALL", Form::Box, 0.4f, 0.4f, 0.2f, 0.2f, 0.5f, 0.56f, kHouse},
    {"CONCRETE", Form::Box, 0, 0, 0.98f, 0.98f, 0, 0.06f, kHull},
    {"CONCRETE", Form::Box, 1, 0, 0.98f, 0.98f, 0, 0.06f, kHull},
    {"CONCRETE", Form::Box, 0, 1, 0.98f, 0.98f, 0, 0.06f, kHull},
    {"CONCRETE", Form::Box, 1, 1, 0.98f, 0.98f, 0, 0.06f, kHull},
};

Nodes building(const BuildingRow& row, int state) {
    const float west = -static_cast<float>(row.columns) / 2, north = -static_cast<float>(row.rows) / 2;
    Nodes nodes{named("walls")};
    for (const Block& block : kBlocks) {
        if (block.group != row.group) continue;
        const float x = west + block.x, z = north + block.z;
        if (block.form == Form::Box) {
            nodes[0].box({x, block.low, z}, {x + block.width, block.high, z + block.depth}, block.paint);
            continue;
        }
        // A dome is two rings, the second one flatter.
        const float height = block.high - block.low,
                    middle = block.form == Form::Dome ? block.width * 0.8f : block.depth;
        const float first = block.form == Form::Dome ? height * 0.6f : height;
        nodes[0].pillar({x, block.low, z}, block.width, first, block.paint, middle);
        if (block.form == Form::Dome)
            nodes[0].pillar({x, block.low + first, z}, middle, height - first, block.paint, block.depth);
    }
    if (row.states == 16) { // walls, and turrets that stand in them, reach out to their neighbours
        constexpr Point kArms[4][2] = {{{-0.5f, 0, -0.14f}, {0, 0.36f, 0.14f}},
                                       {{-0.14f, 0, -0.5f}, {0.14f, 0.36f, 0}},
                                       {{0, 0, -0.14f}, {0.5f, 0.36f, 0.14f}},
                                       {{-0.14f, 0, 0}, {0.14f, 0.36f, 0.5f}}};
        for (int side = 0; side < 4; ++side) {
            if (state >> side & 1) nodes[0].box(kArms[side][0], kArms[side][1], kHull);
        }
    }
    const auto add = [&](std::string name, Point at) -> ModelNode& {
        return nodes.emplace_back(named(std::move(name), {west + at[0], at[1], north + at[2]}));
    };
    if (row.group == "WIND_TRAP") {
        add("fan1", {0.62f, 1.39f, 0.75f}).box({-0.26f, 0, -0.04f}, {0.26f, 0.02f, 0.04f}, kLamp);
        add("fan2", {1.4f, 1.39f, 0.75f}).box({-0.26f, 0, -0.04f}, {0.26f, 0.02f, 0.04f}, kLamp);
        add("fx_smoke", {1, 0.5f, 1.6f});
    } else if (row.group == "REFINERY") {
        add("fx_inlet", {1.5f, 0.3f, 2});
        add("fx_smoke", {2.4f, 2, 0.5f});
    } else if (row.group == "SILO") {
        for (int level = 0; level < state; ++level) { // lamps tell how full it is
            const float x = -0.26f + 0.2f * static_cast<float>(level);
            nodes[0].box({x, 0.08f, 0.44f}, {x + 0.13f, 0.24f, 0.47f}, kLamp);
        }
    } else if (row.group == "OUTPOST") {
        add("dish", {1, 1.2f, 0.75f}).pillar({0, 0, 0}, 0.1f, 0.3f, kHouse, 0.62f);
        nodes.back().pillar({0, 0.3f, 0}, 0.5f, 0.01f, kDark);
        add("fx_beacon", {1, 1.6f, 0.75f});
    } else if (row.group == "PALACE") {
        add("flag01", {1.5f, 2.6f, 0.8f}).box({0, 0, -0.01f}, {0.4f, 0.22f, 0.01f}, kHouse);
    } else if (!row.gun.empty()) {
        const bool large = row.group == "LARGE_GUN_TURRET";
        add("turret", {0.5f, large ? 0.55f : 0.45f, 0.5f})
            .pillar({0, 0, 0}, large ? 0.34f : 0.28f, 0.2f, kHouse, 0.22f);
        const int gun = static_cast<int>(nodes.size()) - 1;
        for (const float x : {-0.1f, 0.1f}) {
            const float wide = large ? 0.07f : 0.035f, length = large ? 0.45f : 0.62f;
            nodes[static_cast<std::size_t>(gun)].box({x - wide, 0.08f, -length},
                                                     {x + wide, 0.09f + wide, -0.1f}, kDark);
            nodes.push_back(named(x < 0 ? "fx_muzzle1" : "fx_muzzle2", {x, 0.11f, -length}, gun));
        }
    } else if (row.buildingClass >= 7 && row.buildingClass <= 13) {
        add("fx_weld", {1, 0.85f, 1});
        add("fx_work", {0.4f, 0.9f, 1.5f});
    }
    return nodes;
}

} // namespace

std::vector<ModelNode> unitModel(std::string_view group) {
    const auto row = std::ranges::find(unitRows(), group, &UnitRow::group);
    if (row != unitRows().end() && row->body == Body::Infantry) return soldier(group, 0, 0);
    const auto shape = std::ranges::find(kVehicles, group, &VehicleShape::group);
    return shape != std::end(kVehicles) ? vehicle(*shape) : flyer(group);
}
std::vector<ModelNode> soldierModel(std::string_view group, int step, int column) {
    return soldier(group, step, column);
}
std::vector<ModelNode> buildingModel(const BuildingRow& row, int state) {
    return building(row, state);
}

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
        write("unit", row.group, unitModel(row.group));
    }
    for (const BuildingRow& row : buildingRows()) {
        if (row.group != "CONCRETE" && done.insert(row.group).second)
            write("building", row.group, building(row, 0));
    }
    Nodes crate{named("crate")};
    crate[0].box({-0.25f, 0, -0.25f}, {0.25f, 0.4f, 0.25f}, Paint::Hull);
    write("prop", "CRATE", crate);
}

} // namespace sampledata
