/*
 * Runs the same assign and select steps with group numbers kept in the units themselves and kept
 * by ControlGroups, and expects the same answers from both. Membership is read back through
 * groupOf, while the selected flags serve as input to assign and as output of select.
 */
#include "render/battlefield/control_groups.h"

#include "game/support/flat_world.h"

#include <gtest/gtest.h>

using namespace testworld;
using vyr::render::ControlGroups;

TEST(ControlGroups, AreKeptInTheUnitsOrBesideThem) {
    for (const bool useWorld : {true, false}) {
        Game game;
        ControlGroups groups;
        groups.setUseWorld(useWorld);
        Unit& first = game.at(0, game.unit(0, Tank, 1, 1));
        Unit& second = game.at(0, game.unit(0, Tank, 2, 1));
        first.selected = true;
        groups.assign(game.world, 0, 3);
        EXPECT_EQ(groups.groupOf(first), 3);
        EXPECT_EQ(groups.groupOf(second), ControlGroups::kNone);
        // Outside world mode the unit's own field must stay at 0xff.
        EXPECT_EQ(first.group, useWorld ? 3 : 0xff);

        // The second takes the group over; the first leaves it.
        first.selected = false;
        second.selected = true;
        groups.assign(game.world, 0, 3);
        EXPECT_EQ(groups.groupOf(first), ControlGroups::kNone);
        // Selected on purpose: select must drop a unit that is not in the group.
        first.selected = true;
        groups.select(game.world, 0, 3, false);
        EXPECT_FALSE(first.selected);
        EXPECT_TRUE(second.selected);
        EXPECT_TRUE(groups.used(game.world, 0, 3));
        EXPECT_FALSE(groups.used(game.world, 1, 3));
    }
}

TEST(ControlGroups, ForgetAUnitWhoseSlotWasGivenAway) {
    Game game;
    ControlGroups groups;
    groups.setUseWorld(false);
    Unit& unit = game.at(0, game.unit(0, Tank, 1, 1));
    unit.selected = true;
    groups.assign(game.world, 0, 1);
    // A changed creation tick stands for a new unit in the same slot, which must not inherit the
    // group.
    unit.creationTick += 100;
    EXPECT_EQ(groups.groupOf(unit), ControlGroups::kNone);
}
