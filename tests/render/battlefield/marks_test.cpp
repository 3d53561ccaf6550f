#include "render/battlefield/marks.h"

#include "formats/data/templates.h"
#include "game/world/records.h"
#include "render/battlefield/battlefield_look.h"

#include <gtest/gtest.h>

namespace vyr::render {

// Both looks ask the same: whose health is shown in each of the four modes.
TEST(Marks, ShowHealthAsThePlayerChose) {
    formats::BuildingTemplate house{};
    formats::UnitTemplate tank{};
    house.maxHealth = tank.maxHealth = 100;
    struct Case {
        bool selected, damaged;
        const char *buildings, *units; // in modes 0 to 3
    };
    for (const Case& c : {Case{false, false, "0001", "0001"}, Case{false, true, "0111", "0011"},
                          Case{true, false, "1111", "1111"}, Case{true, true, "1111", "1111"}}) {
        game::Building building{};
        game::Unit unit{};
        building.selected = unit.selected = c.selected;
        building.health = unit.health = c.damaged ? 99 : 100;
        for (int mode = 0; mode < 4; ++mode) {
            BattlefieldLook look;
            look.healthBarMode = mode;
            EXPECT_EQ(showsHealth(look, building, house), c.buildings[mode] == '1') << mode << c.buildings;
            EXPECT_EQ(showsHealth(look, unit, tank), c.units[mode] == '1') << mode << c.units;
        }
    }
}

TEST(Marks, BetrayNobodyWhoIsHidden) {
    formats::UnitTemplate tank{};
    tank.maxHealth = 100;
    BattlefieldLook look; // of side 0, with all bars
    game::Unit unit{};
    unit.flags = game::unit::Cloaked;
    EXPECT_TRUE(showsHealth(look, unit, tank));
    unit.side = 1;
    EXPECT_FALSE(showsHealth(look, unit, tank));
    unit.flags = 0;
    EXPECT_TRUE(showsHealth(look, unit, tank));
    for (const auto flag : {game::unit::Carried, game::unit::Hidden, game::unit::UnderVehicle}) {
        unit.flags = flag;
        EXPECT_FALSE(showsHealth(look, unit, tank));
    }
}

// Numbers from 1 to 10, of the player's own units alone.
TEST(Marks, NumberTheGroupsThatThePlayerWantsToSee) {
    BattlefieldLook look;
    game::Unit unit{};
    unit.group = 3;
    const auto shown = [&](int mode, bool selected) {
        look.groupNumberMode = mode;
        unit.selected = selected;
        return shownGroup(look, unit);
    };
    EXPECT_EQ(shown(0, true), 0);
    EXPECT_EQ(shown(1, false), 0);
    EXPECT_EQ(shown(1, true), 3);
    EXPECT_EQ(shown(2, false), 3);
    unit.group = 255; // in none
    EXPECT_EQ(shown(2, false), 0);
    unit.group = 3;
    unit.side = 1;
    EXPECT_EQ(shown(2, true), 0);
}

} // namespace vyr::render
