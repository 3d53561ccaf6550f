/*
 * Fills an existing world with staged buildings and units for the given side and, in two of the
 * three scenes, for the enemy that demoEnemyOf picks. Two scenes read constant tables, while the
 * third builds its rows from a text list and environment switches. Units go through addUnit, which
 * answers an unknown type or a cell off the map with null, so a scene leaves that unit out and
 * goes on with the next.
 */
#include "platform/selftest/scenes.h"

#include "formats/data/names.h"
#include "game/world/world.h"
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/selftest/demo_world.h"
#include "platform/selftest/selftest.h"

#include <algorithm>
#include <cstdio>
#include <string>

namespace vyr::platform {

using game::Unit;
using game::World;
namespace names = formats::names;

namespace {

struct PlacedBuilding {
    std::string_view name; // without the house's word
    int x, y;
    int health; // percent
};
constexpr PlacedBuilding kBase[] = {
    {names::kYardType, 1, 3, 100},       {names::kWindTrapType, 5, 2, 100},
    {names::kWindTrapType, 7, 2, 100},   {names::kRefineryType, 9, 2, 100},
    {names::kBarracksType, 1, 7, 30},    {names::kLightFactoryType, 4, 6, 100},
    {names::kGunTurretType, 11, 7, 100}, {names::kGunTurretType, 8, 10, 100},
};

// A true own puts the unit on the side given to the scene, false on its enemy. In kArmies x and y
// are map cells, in kSquad offsets.
struct PlacedUnit {
    bool own;
    std::string_view name;
    int x, y;
    bool selected;
};
constexpr PlacedUnit kArmies[] = {
    {true, names::kHarvester, 20, 6, false},      {true, names::kOwnTank, 10, 10, true},
    {true, names::kOwnTank, 12, 9, true},         {true, names::kTrike, 11, 12, false},
    {true, names::kLightInfantry, 7, 12, false},  {true, names::kLightInfantry, 8, 12, false},
    {true, names::kTrooper, 9, 12, false},        {true, names::kQuad, 17, 14, false},
    {true, names::kTrike, 18, 8, false},          {false, names::kEnemyTank, 15, 11, false},
    {false, names::kEnemyTank, 16, 9, false},     {false, names::kQuad, 14, 13, false},
    {false, names::kTrooper, 13, 13, false},      {false, names::kTrooper, 14, 14, false},
    {false, names::kLightInfantry, 12, 14, false}};
// Places are offsets from the scene's cell.
constexpr PlacedUnit kSquad[] = {
    {true, names::kOwnTank, 0, -1, true},     {true, names::kOwnTank, 0, 1, true},
    {true, names::kOwnTank, 1, 0, true},      {true, names::kQuad, -1, -2, true},
    {true, names::kQuad, -1, 2, true},        {true, names::kTrooper, -2, 0, true},
    {false, names::kTrooper, 5, -3, false},   {false, names::kLightInfantry, 6, 3, false},
    {false, names::kQuad, 8, 0, false},       {false, names::kTrike, 10, -2, false},
    {false, names::kEnemyTank, 12, 2, false}, {false, names::kTrooper, 14, -1, false}};

// Type and cell are tested first, so World::addUnit sees neither a negative type nor a cell off
// the map. Null also stands for a negative slot from the world, so callers test the result before
// they use it.
Unit* addUnit(World& world, int side, int type, int x, int y) {
    const int slot = type < 0 || !world.onMap(x, y) ? -1 : world.addUnit(side, type, x, y, x, y, 0, 0);
    return slot < 0 ? nullptr : world.unit(side, slot);
}

} // namespace

void presetPreviewScene(World& world, int side) {
    for (const PlacedBuilding& row : kBase) {
        // The first prefix is put before the name whatever side is asked for.
        const int type =
            demoBuildingType(world, std::string(names::kBuildingPrefixes[0]) + std::string(row.name));
        // A building that can't stand here is left out alone; the rest of the base still gets its
        // turn.
        if (!world.canCheatSpawnBuilding(type, row.x, row.y, nullptr)) continue;
        const int slot = world.addBuilding(side, type, row.x, row.y, true, true, true);
        // Multiplying before dividing keeps the integer percentage: 30 of a maximum of 1000 gives
        // 30000 / 100 = 300, whereas 30 / 100 first would give 0.
        if (slot >= 0 && row.health < 100)
            world.building(side, slot)->health =
                row.health * static_cast<int>(world.buildingTemplate(type).maxHealth) / 100;
    }
    const int enemy = demoEnemyOf(world, side);
    int harvester = -1;
    for (const PlacedUnit& row : kArmies) {
        Unit* unit = addUnit(world, row.own ? side : enemy, demoUnitType(world, row.name), row.x, row.y);
        if (!unit) continue;
        unit->selected = row.selected;
        if (row.name == names::kHarvester) harvester = static_cast<int>(unit->slot);
    }
    // Both armies must stand before this call, because units look for their nearest enemy in it.
    // The harvester's own move follows, so it holds whatever orders were given here.
    orderBattle(world);
    if (harvester >= 0) world.orderMove(side, harvester, 21, 7);
}

void attackMoveDemoScene(World& world, int side, int cellX, int cellY) {
    const int enemy = demoEnemyOf(world, side);
    for (const PlacedUnit& row : kSquad) {
        // For the cell 10,10 the first tank stands at 10,9 and the enemy tank at 22,12. Near the
        // map's edge the members that fall outside are missing.
        Unit* unit = addUnit(world, row.own ? side : enemy, demoUnitType(world, row.name), cellX + row.x,
                             cellY + row.y);
        if (unit) unit->selected = row.selected;
    }
}

void facingDemoScene(World& world, int side, std::string_view list, int cellX, int cellY) {
    // An unset switch gives the default, while unreadable text, zero and negative numbers give 1,
    // so a step can't be 0 and pile the units onto one cell.
    const auto count = [](SwitchName name, int otherwise) {
        const std::string value = environment(name);
        return value.empty() ? otherwise : std::max(intFrom(value).value_or(1), 1);
    };
    // The cap at the map's width keeps c * step small even for huge numbers in the switches.
    const int columns = std::min(count("VYR_FACING_DEMO_COLS", 8), world.width),
              step = std::min(count("VYR_FACING_DEMO_STEP", 3), world.width);
    // Without a readable number the caller's cell stays. "12" alone replaces just the column,
    // "12,5" both.
    std::sscanf(environment("VYR_FACING_DEMO_AT").c_str(), "%d,%d", &cellX, &cellY);
    int dx = 0, dy = 0;
    // Both numbers are needed: "3" fills dx but counts as one match, so nobody moves.
    const bool moves = std::sscanf(environment("VYR_FACING_DEMO_MOVE").c_str(), "%d,%d", &dx, &dy) == 2;

    int y = cellY;
    while (!list.empty()) {
        const std::string_view item = list.substr(0, list.find(','));
        // The comma goes with its item. From "QUAD*2,TRIKE" 7 characters are removed; then the
        // minimum of 6 and 5 empties the list without stepping past its end.
        list.remove_prefix(std::min(item.size() + 1, list.size()));
        const std::size_t star = item.find('*');
        const int rows =
            star == std::string_view::npos ? 1 : intFrom(std::string(item.substr(star + 1))).value_or(1);
        int type = -1;
        for (int i = 0; i < world.unitTypeCount(); ++i)
            if (world.templates().unitName(i) == item.substr(0, star)) type = i;
        // An unknown name takes no row, so the next type starts where this one would have.
        if (type < 0) continue;
        // y runs on across the types, so each begins below the last one's rows. Even "QUAD*0" gets
        // one row.
        for (int r = 0; r < std::max(rows, 1) && y < world.height; ++r, y += step) {
            for (int c = 0; c < columns; ++c) {
                const int x = cellX + c * step;
                Unit* unit = addUnit(world, side, type, x, y);
                if (!unit) continue;
                // The direction advances by 4 per column and starts one further in each row: row 0
                // begins 0, 4, 8, row 1 begins 4, 8, 12 and is back at 0 in column 7.
                unit->facing = unit->turretFacing = unit->turretWanted = 4 * ((r + c) % 8);
                if (moves && world.onMap(x + dx, y + dy))
                    world.orderMove(side, static_cast<int>(unit->slot), x + dx, y + dy);
            }
        }
    }
}

} // namespace vyr::platform
