/*
 * Compares two answers to one question: which pointer pickCursor shows over a point of the map,
 * and which order smartOrder gives for a click there. Each row of the table names what is
 * selected, the cell pointed at, the keys held and both expected answers. For every row ask builds
 * a fresh world with the same units and buildings, so no row can affect another.
 */
#include "render/battlefield/cursor_choice.h"

#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <string>

using namespace testworld;
using vyr::render::Cursor;

namespace {

struct Place {
    int x, y;
};
// Who stands where; side 1 is an enemy, side 2 a friend.
constexpr Place kGround{5, 5}, kSpice{8, 5}, kCrags{11, 5};
constexpr Place kEnemyTank{20, 20}, kEnemyInfantry{20, 24}, kFriendlyTank{30, 20};
constexpr Place kEnemyPlant{40, 20}, kOwnPlant{50, 20}, kOwnRefinery{50, 30};
constexpr Place kOwnPad{50, 40}, kNearTurret{13, 40};
constexpr int kNothing = -1, kTurret = -2; // what is selected beside types of units

// Both keys default to up, so a row names only what is held.
struct Keys {
    bool ctrl = false, alt = false;
};
constexpr Keys kCtrl{.ctrl = true}, kAlt{.alt = true};

// The keys come last with a default, so that most rows can leave them out. A selected value of
// zero or more is a unit type; the negative ones are kNothing and kTurret.
struct Case {
    const char* name;
    int selected;
    Place at;
    SmartOrder click;
    Cursor pointer;
    Keys keys = {};
};

void ask(const Case& row) {
    Game game;
    // The alliance is set in both directions, since the table holds a separate entry for each
    // side's view of the other.
    game.world.alliance[0][2] = game.world.alliance[2][0] = 0;
    // The shift binds tighter than the bar: the amount 2 is moved to its place first and then
    // joined to the ground flags.
    game.world.cellAt(kSpice.x, kSpice.y)->flags = kSandGround | 2 << cell::SpiceShift;
    game.world.cellAt(kCrags.x, kCrags.y)->flags = cell::InfantryPasses;
    for (const auto& [side, type, at] :
         std::initializer_list<std::tuple<int, int, Place>>{{1, Tank, kEnemyTank},
                                                            {1, Infantry, kEnemyInfantry},
                                                            {2, Tank, kFriendlyTank},
                                                            {1, Tank, kNearTurret}})
        game.unit(side, type, at.x, at.y);
    for (const auto& [side, type, at] :
         std::initializer_list<std::tuple<int, int, Place>>{{1, PowerPlant, kEnemyPlant},
                                                            {0, PowerPlant, kOwnPlant},
                                                            {0, Refinery, kOwnRefinery},
                                                            {0, RepairPad, kOwnPad}})
        game.building(side, type, at.x, at.y);
    // The turret stands in every world but is selected only for kTurret. kNearTurret is three
    // cells to its right, while kEnemyTank is ten columns and twenty rows away and so out of
    // reach.
    const int turret = game.building(0, GunTurret, 10, 40);
    if (row.selected == kTurret) game.buildingAt(0, turret).selected = true;
    // The unit is created only when a type is asked for, at a cell that no row points at, so that
    // it never lies under the pointer itself.
    if (row.selected >= 0) game.at(0, game.unit(0, row.selected, 10, 10)).selected = true;

    // World pixels of the middle of the cell: for kGround, 5 * 32 + 16 = 176 both ways.
    const int px = row.at.x * 32 + 16, py = row.at.y * 32 + 16;
    const Cursor pointer = vyr::render::pickCursor(game.world, {.side = 0,
                                                                .modern = true,
                                                                .overMap = true,
                                                                .worldX = px,
                                                                .worldY = py,
                                                                .ctrl = row.keys.ctrl,
                                                                .alt = row.keys.alt});
    EXPECT_EQ(pointer, row.pointer) << row.name << ": " << vyr::render::cursorName(pointer);
    // The click gets the same point and keys as the pointer did, so a difference can come only
    // from the two rules. The row's name is printed, as all rows share this line.
    EXPECT_EQ(game.world.smartOrder(0, px, py, row.keys.ctrl, row.keys.alt), row.click) << row.name;
}

} // namespace

// What the pointer promises and what the click then does. They differ in the last rows, and are meant to.
TEST(CursorChoice, TellsWhatTheClickWillDo) {
    using enum SmartOrder;
    // The two answers start to differ at the unarmed harvester: its click still gives AttackUnit
    // although the pointer shows NoMove. A change to either rule must leave these last rows as
    // they are, or change them knowingly.
    for (const Case& row : std::initializer_list<Case>{
             {"open ground", Tank, kGround, Move, Cursor::Move},
             {"open ground by force", Tank, kGround, AttackTile, Cursor::Attack, kCtrl},
             {"an enemy", Tank, kEnemyTank, AttackUnit, Cursor::Attack},
             {"soldiers to be run over", Tank, kEnemyInfantry, Move, Cursor::Move, kAlt},
             {"a friend", Tank, kFriendlyTank, Friendly, Cursor::Select},
             {"a friend by force", Tank, kFriendlyTank, AttackUnit, Cursor::Attack, kCtrl},
             {"an enemy's building", Tank, kEnemyPlant, AttackBuilding, Cursor::Attack},
             {"an own building", Tank, kOwnPlant, Friendly, Cursor::Select},
             {"an own building by force", Tank, kOwnPlant, AttackBuilding, Cursor::Attack, kCtrl},
             {"a repair pad", Tank, kOwnPad, Enter, Cursor::Enter},
             {"the refinery", Harvester, kOwnRefinery, Enter, Cursor::Enter},
             {"the refinery, for others", Tank, kOwnRefinery, Friendly, Cursor::Select},
             {"a building to blow up", Saboteur, kEnemyPlant, AttackBuilding, Cursor::Sabotage},
             {"a building to capture", Engineer, kEnemyPlant, AttackBuilding, Cursor::Enter},
             {"crags, on foot", Infantry, kCrags, Move, Cursor::InfantryMove},
             {"an enemy near a turret", kTurret, kNearTurret, TurretAttackUnit, Cursor::Attack},
             {"an enemy out of its reach", kTurret, kEnemyTank, None, Cursor::Arrow},
             {"a building out of its reach", kTurret, kEnemyPlant, None, Cursor::Arrow},
             {"open ground, nothing selected", kNothing, kGround, None, Cursor::Arrow},
             {"an own building, nothing selected", kNothing, kOwnPlant, Friendly, Cursor::Select},
             {"an enemy, unarmed", Harvester, kEnemyTank, AttackUnit, Cursor::NoMove},
             {"an enemy's building, unarmed", Mcv, kEnemyPlant, AttackBuilding, Cursor::NoMove},
             {"crags, on wheels", Tank, kCrags, Move, Cursor::NoMove},
             {"the resource", Harvester, kSpice, Move, Cursor::Attack},
             {"an enemy, nothing selected", kNothing, kEnemyTank, None, Cursor::Select},
         })
        ask(row);
}
