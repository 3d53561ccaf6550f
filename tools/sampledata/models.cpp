/*
 * Writes the sample model pack: settings, one GLB file per model, and pose files with a JSON spec
 * where a building has several states or a soldier dies. Each model is a list of nodes whose first
 * entry is the root; the others name their parent by index and lie relative to it. unit() and
 * building() make such lists from roster rows, with addTurret(), addParts() and addLights()
 * appending to them. writeModelPack() goes through both rosters and picks which rows get a file.
 */
#include "sampledata/models.h"

#include "sampledata/art/machines.h"
#include "sampledata/art/soldiers.h"
#include "sampledata/art/structures.h"
#include "sampledata/roster.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/glb_writer.h"

#include <algorithm>
#include <format>
#include <map>
#include <string>
#include <string_view>
#include <utility>

namespace sampledata {

namespace {

using Nodes = std::vector<ModelNode>;

// A solid without faces gives 1e9, so callers make sure there is something in it.
double lowest(const Solid& solid) {
    double low = 1e9;
    for (const Face& face : solid.faces)
        for (const Vec& corner : face.corners) low = std::min(low, corner.z);
    return low;
}

// A turret's node lies on its axis, where it meets what carries it.
int addTurret(Nodes& nodes, Solid turret, Vec axis) {
    // The shape goes down by its foot and the node up by as much, so nothing moves: a turret from
    // z 6 to 10 becomes a shape from 0 to 4 on a node at 6. The index returned is the parent for
    // parts that turn with it.
    const double foot = lowest(turret);
    for (Face& face : turret.faces)
        for (Vec& corner : face.corners) corner.z -= foot;
    nodes.push_back({"turret", 0, axis + Vec{0, 0, foot}, std::move(turret)});
    return static_cast<int>(nodes.size()) - 1;
}

void addParts(Nodes& nodes, std::vector<Part> parts, int turret) {
    for (Part& part : parts) {
        // Parts come in the model's coordinates, but a child lies relative to its parent: a part
        // at z 9 on a turret at z 6 is stored at 3.
        const int parent = part.onTurret ? turret : 0;
        const Vec from = part.onTurret ? nodes[static_cast<std::size_t>(turret)].at : Vec{};
        nodes.push_back({std::move(part.name), parent, part.at - from, std::move(part.shape), part.toSouth});
    }
}

// Headlights and tail lights; aircraft have lamps on their wings.
void addLights(Nodes& nodes, bool flies) {
    // Only the root's shape is measured; turret and parts don't count, so a long barrel can't push
    // the lamps forward.
    Vec low{1e9, 1e9, 1e9}, high{-1e9, -1e9, -1e9};
    for (const Face& face : nodes[0].shape.faces) {
        for (const Vec& corner : face.corners) {
            low = {std::min(low.x, corner.x), std::min(low.y, corner.y), std::min(low.z, corner.z)};
            high = {std::max(high.x, corner.x), std::max(high.y, corner.y), std::max(high.z, corner.z)};
        }
    }
    // With a hull from z 0 to 10 reaching x 8, lamps sit at height 5.5 and 4.8 to either side. The
    // sides are mirrored around x 0, so the hull has to be centred there.
    const double up = low.z + 0.55 * (high.z - low.z), side = 0.6 * high.x;
    if (flies) {
        nodes.push_back({"fx_light_port", 0, {low.x, 0, up}});
        nodes.push_back({"fx_light_starboard", 0, {high.x, 0, up}});
        nodes.push_back({"fx_light_strobe", 0, {0, high.y, up}});
        return;
    }
    // The front is at the lowest y, so headlights go there and tail lights at the highest.
    for (const double x : {-side, side}) {
        const char* mark = x < 0 ? "L" : "R";
        nodes.push_back({std::string("fx_light_head") + mark, 0, {x, low.y, up}});
        nodes.push_back({std::string("fx_light_tail") + mark, 0, {x, high.y, up}});
    }
}

Nodes unit(const UnitRow& row) {
    if (row.body == Body::Infantry)
        return {{"body", -1, {}, soldier(row.group, 0)}, {"fx_muzzle1", 0, {1.7, -8, 10}}};
    Machine shape = machineInParts(row.art);
    Nodes nodes{{"hull", -1, {}, std::move(shape.body)}};
    // Without a turret the index is 0, so parts meant for one hang on the hull instead.
    const int turret = shape.turret.faces.empty() ? 0 : addTurret(nodes, std::move(shape.turret), {});
    addParts(nodes, std::move(shape.parts), turret);
    addLights(nodes, shape.flies);
    return nodes;
}

// Its middle is the origin.
Nodes building(const BuildingRow& row, int picture) {
    Structure shape = structureInParts(row, stateOfPicture(row, picture));
    // The walls are drawn from a corner, with 32 units to a cell, so half the size is taken off: 3
    // columns by 2 rows shift by -48 and -32.
    Nodes nodes{{"middle", -1, {}},
                {"walls", 0, {-16.0 * row.columns, -16.0 * row.rows, 0}, std::move(shape.body)}};
    if (!shape.gun.faces.empty()) addTurret(nodes, std::move(shape.gun), {});
    // Parts share the walls' corner coordinates but hang on the middle node, so they need the same
    // shift.
    for (Part& part : shape.parts) part.at = part.at + nodes[1].at;
    addParts(nodes, std::move(shape.parts), 0);
    return nodes;
}

// A silo half full, a wall without neighbours; every other state is a pose in a file of its own.
int picture(const BuildingRow& row) {
    // Also tells writePoses() which state to leave out, since the main model already shows it.
    return row.states == 4 ? 2 : 0;
}

void writePoses(const std::filesystem::path& folder, const BuildingRow& row) {
    std::string levels;
    for (int state = 0; state < row.states; ++state) {
        // Lists every state, even the one without a pose file: four states give 0,1,2,3 but only
        // the poses 00, 01 and 03.
        levels += std::format("{}{}", state ? "," : "", state);
        if (state != picture(row))
            writeFile(folder / std::format("{}_pose{:02}.glb", row.group, state),
                      glbFile(building(row, state)));
    }
    writeFile(folder / std::format("{}.spec.json", row.group),
              std::format(R"({{"key":"{}","levels":[{}]}})", row.group, levels));
}

// Soldiers fall on their backs; the steps of every death follow the 22 others of their pictures.
void writeDeath(const std::filesystem::path& folder, const UnitRow& row) {
    Nodes fallen = unit(row);
    // Changes the root only; the muzzle hangs on it and follows.
    fallen[0].at.z = 2.5;
    fallen[0].toSouth = true;
    writeFile(folder / std::format("{}_pose01.glb", row.group), glbFile(fallen));
    // One entry per animation step: -1 for steps 0 to 21, then 1, the number of the pose file
    // written above.
    std::string rows;
    for (int step = 0; step < kInfantrySteps; ++step)
        rows += std::format("{}{}", step ? "," : "", step < 22 ? -1 : 1);
    writeFile(folder / std::format("{}.spec.json", row.group),
              std::format(R"({{"key":"{}","rows":[{}]}})", row.group, rows));
}

} // namespace

void writeModelPack(const std::filesystem::path& pack) {
    writeFile(pack / "pack.ini", "name=Sample models\nscale=1\nversion=1\n");
    writeFile(pack / "models.ini", "[CRATE]\nscale=1\n[OUTPOST]\nglow=blink\n");
    // A pack gives models only when it has this folder; an empty one may get lost when the game is copied.
    writeFile(pack / "DATA" / "hotspots.txt", "");
    const auto write = [&](const char* folder, std::string_view key, const Nodes& nodes) {
        writeFile(pack / "models" / folder / (std::string(key) + ".glb"), glbFile(nodes));
    };
    const auto ownKey = [](std::string_view name) { // a house's own form goes by the type's name
        std::string key(name);
        std::ranges::replace(key, ' ', '_');
        return key;
    };
    std::map<std::string_view, std::string_view> unitArt; // of each group's model
    for (const UnitRow& row : unitRows()) {
        if (row.body == Body::Hidden) continue;
        // emplace() keeps an existing entry, so the first row of a group decides its model. Later
        // rows with the same art need no file, and vehicles with other art get one under their own
        // name.
        const auto [first, isNew] = unitArt.emplace(row.group, row.art);
        if (isNew) {
            write("unit", row.group, unit(row));
            if (row.body == Body::Infantry) writeDeath(pack / "models/variants", row);
        } else if (row.body == Body::Vehicle && row.art != first->second) {
            write("unit", ownKey(row.name), unit(row));
        }
    }
    std::map<std::string_view, std::string_view> art; // of each group's model
    for (const BuildingRow& row : buildingRows()) {
        if (row.group == "CONCRETE") continue;
        const auto [first, isNew] = art.emplace(row.group, row.art);
        if (isNew) {
            write("building", row.group, building(row, picture(row)));
            // Poses are made for a group's first row only, as their files are named after the
            // group.
            if (row.states > 1) writePoses(pack / "models/variants", row);
        } else if (row.art != first->second) {
            write("building", ownKey(row.name), building(row, picture(row)));
        }
    }
    Solid crate;
    // The lamp starts at z 10, right where the copper box ends, and sticks out by 1.
    crate.box({-8, -7, 0}, {8, 7, 10}, Finish::Copper);
    crate.box({-3, -3, 10}, {3, 3, 11}, Finish::Lamp, 0);
    write("prop", "CRATE", {{"crate", -1, {}, std::move(crate)}});
}

} // namespace sampledata
