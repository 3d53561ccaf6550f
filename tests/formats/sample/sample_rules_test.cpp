// The sample game and the readers prove each other: what the generator means is what the readers find.
#include "formats/data/fonts.h"
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/r16_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"
#include "game/missions/coop.h"
#include "sampledata/battlefields.h"
#include "sampledata/roster.h"
#include "sampledata/rules_files.h"
#include "sampledata/sprite_archive.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <queue>
#include <set>
#include <string>

namespace {

using namespace sampledata;
namespace formats = vyr::formats;

// Joined by the compiler, so CORVANE_SAMPLE_DIR has to be a string literal. The closing slash lets
// file names be appended directly.
const std::string kData = CORVANE_SAMPLE_DIR "/data/";

// Loaded at the first call and shared by all the tests here, which can do so because it is const.
const formats::Templates& templates() {
    static const formats::Templates loaded = formats::loadTemplates(kData + "bin/Templates.bin");
    return loaded;
}

TEST(SampleRules, EveryRowOfTheRosterReadsBack) {
    // The counts are asserted because the loop uses one index for both lists; a shorter roster
    // would be read past its end.
    ASSERT_EQ(templates().unitCount(), std::ssize(unitRows()));
    for (int i = 0; i < templates().unitCount(); ++i) {
        const UnitRow& row = unitRows()[static_cast<std::size_t>(i)];
        SCOPED_TRACE(row.name);
        EXPECT_EQ(templates().unitName(i), row.name);
        EXPECT_EQ(templates().unit(i).cost, row.cost);
        EXPECT_EQ(templates().unit(i).primaryWeapon, weaponType(row.weapon));
        // The group is a number into the lookup table, and its first entry must not be negative
        // for a group that has a unit.
        EXPECT_EQ(templates().lookup[templates().unit(i).group][0] >= 0, true);
    }
    ASSERT_EQ(templates().buildingCount(), std::ssize(buildingRows()));
    for (int i = 0; i < templates().buildingCount(); ++i) {
        const BuildingRow& row = buildingRows()[static_cast<std::size_t>(i)];
        SCOPED_TRACE(row.name);
        EXPECT_EQ(templates().buildingName(i), row.name);
        // Both sides are bit masks, one bit to a cell, and must agree bit for bit.
        EXPECT_EQ(templates().building(i).occupiedMask, row.solid);
        EXPECT_EQ(templates().building(i).power, row.power);
        // What must be free holds what stands there.
        EXPECT_EQ(row.solid & ~row.ground, 0);
    }
}

TEST(SampleRules, ThePicturesStandWhereTheRulesCountThem) {
    const formats::R16File sprites = formats::loadR16(kData + "DATA.R16");
    // Tells whether a frame exists and has a picture. A negative number turns into a huge one when
    // cast to size_t, so the bounds test refuses it as well; a frame of zero width counts as
    // empty.
    const auto drawn = [&](int frame) {
        return static_cast<std::size_t>(frame) < sprites.frames.size() &&
               sprites.frames[static_cast<std::size_t>(frame)].width > 0;
    };
    for (int i = 0; i < templates().unitCount(); ++i) {
        const formats::UnitTemplate& unit = templates().unit(i);
        SCOPED_TRACE(templates().unitName(i));
        EXPECT_TRUE(drawn(templates().unitIconFrame + i));
        // A negative bodyArt means the unit has no body pictures to count, and it must not be used
        // as an index.
        if (unit.bodyArt < 0) continue;
        const int first = templates().unitArtFrames[static_cast<std::size_t>(unit.bodyArt)];
        // Facings times steps pictures follow one another from the first. With first 100, 32
        // facings and 4 steps the last is 100 + 128 - 1 = 227.
        const int last =
            first + templates().unitArtFacings(unit.bodyArt) * templates().unitArtSteps(unit.bodyArt) - 1;
        EXPECT_TRUE(drawn(first) && drawn(last));
        // Facing frames count from zero within one step, so the largest must stay below the number
        // of facings.
        EXPECT_LT(*std::ranges::max_element(unit.facingFrames), templates().unitArtFacings(unit.bodyArt));
    }
    for (int i = 0; i < templates().buildingCount(); ++i) {
        const formats::BuildingTemplate& building = templates().building(i);
        SCOPED_TRACE(templates().buildingName(i));
        EXPECT_TRUE(drawn(templates().buildingIconFrame + i));
        // The second of the building's pictures is tested; the repair pad test below reads the
        // same pair as the lower and the upper one.
        EXPECT_TRUE(drawn(templates().buildingArtFrames[static_cast<std::size_t>(building.imageArt)] + 1));
        // A count of zero means there is no such art, and the test then passes before the art
        // number is looked at.
        EXPECT_TRUE(templates().buildUpFrames(i) == 0 ||
                    drawn(templates().buildUpArtFrames[building.buildUpArt]));
        EXPECT_TRUE(templates().workingFrames(i) == 0 ||
                    drawn(templates().animationArtFrames[building.workingArt]));
    }
    // The last picture counted is the last one there.
    int end = static_cast<int>(sprites.frames.size());
    // Walks back from the end of the archive, taking off each building's working frames. With 100
    // pictures, a last building of 6 frames must start at 94 and one of 4 before it at 90; a
    // building with none shares the start of the next. A gap, an overlap or a picture left over at
    // the end breaks the sum.
    for (int i = templates().buildingCount() - 1; i >= 0; --i) {
        end -= templates().workingFrames(i);
        EXPECT_EQ(templates().animationArtFrames[static_cast<std::size_t>(i)], end);
    }
}

// Its floor lies under who stands on it; only the arms around him belong to the picture above.
TEST(SampleRules, AVehicleOnARepairPadIsSeen) {
    const formats::R16File sprites = formats::loadR16(kData + "DATA.R16");
    const auto row = std::ranges::find(buildingRows(), "VELANTIS REPAIR PAD", &BuildingRow::name);
    // A row's place in the roster is also its template number, which EveryRowOfTheRosterReadsBack
    // proves for the names.
    const formats::BuildingTemplate& pad =
        templates().building(static_cast<int>(row - buildingRows().begin()));
    const auto first =
        static_cast<std::size_t>(templates().buildingArtFrames[static_cast<std::size_t>(pad.imageArt)]);
    // The flag doubles as an offset: false adds 0 for the lower picture, true adds 1 for the
    // upper.
    for (const bool above : {false, true}) {
        const formats::R16Frame& picture = sprites.frames[first + above];
        // Turns one point of the pad into a pixel of this picture, whose own offsets differ. With
        // pixelHeight 72 and picture.y 72, y becomes 48 - 72 + 72 = 48. The ASSERT keeps the index
        // inside the pixels.
        const int x = 48 + picture.x, y = 48 - pad.pixelHeight + picture.y;
        ASSERT_TRUE(x >= 0 && y >= 0 && x < picture.width && y < picture.height);
        // The two pictures must differ here: the lower has a colour at this point, the upper has
        // pixel 0, so whoever stands between them is not covered.
        EXPECT_EQ(picture.pixels[static_cast<std::size_t>(y * picture.width + x)] == 0, above);
    }
}

// The game leaves a fire where something explodes, and shows one kind of smoke over damaged vehicles.
TEST(SampleRules, OnlyVehiclesBurnAndSmoke) {
    for (int i = 0; i < templates().unitCount(); ++i) {
        // The saboteur is the one foot soldier let off this rule.
        if (!templates().unit(i).isInfantry || templates().unitName(i) == "SABOTEUR") continue;
        // A negative number stands for no explosion at death.
        EXPECT_LT(templates().unit(i).deathExplosion, 0) << templates().unitName(i);
    }
    EXPECT_EQ(templates().special(formats::Special::DamageSmoke), explosionType("EX_SMOKE3"));
}

TEST(SampleRules, APartnerOfAnyHouseCanBuildABase) {
    for (const int house : vyr::game::kCoopFreeHouses) {
        // Gathered over all buildings: one construction yard whose mask has the house's bit is
        // enough. The shift binds tighter than the &, so mask 5 and house 2 give 5 >> 2 & 1 = 1,
        // while house 1 gives 0.
        bool yard = false;
        for (int i = 0; i < templates().buildingCount(); ++i)
            yard |= templates().building(i).buildingClass == vyr::game::buildingclass::ConstructionYard &&
                    templates().building(i).houseMask >> house & 1;
        EXPECT_TRUE(yard) << house;
    }
}

TEST(SampleRules, EveryFileOfTheRulesIsAccepted) {
    const std::string bin = kData + "bin/";
    EXPECT_EQ(formats::loadVars(bin + "VARS.BIN").cratecash, 1000);
    EXPECT_EQ(formats::loadVars(bin + "VARS.BIN").numberofdalvis, 2);
    EXPECT_EQ(formats::loadArmour(bin + "ARMOUR.BIN").warheads[1].name, "SHELLS");
    EXPECT_FLOAT_EQ(formats::loadSpeed(bin + "SPEED.BIN").factors[0][0], 1);
    EXPECT_EQ(formats::loadTechPos(bin + "TECHPOS.BIN").levels[1][0].dx, -2);
    // The top byte of the first colour must be full, so the value has the form 0xFF followed by
    // six more digits.
    EXPECT_EQ(formats::loadColours(bin + "COLOURS.BIN")[0] >> 24, 255u);
    const auto tileData = formats::loadTileData(bin + "TILEDATA.BIN");
    // Asks for the refinery of side 3 by its map code and expects the same side and the refinery's
    // group back, so the code and the tile table must number things alike.
    EXPECT_EQ(tileData[static_cast<std::size_t>(mapCode("REFINERY", 3))].side, 3);
    EXPECT_EQ(tileData[static_cast<std::size_t>(mapCode("REFINERY", 3))].object, buildingGroup("REFINERY"));
    EXPECT_GT(formats::loadFont(kData + "FONT.FNT", bin + "FONT.BIN").textWidth("WIND"), 10);
    // This archive is read with the Grouped layout, which must be named; DATA.R16 above is read
    // without naming one.
    EXPECT_EQ(formats::loadR16(kData + "UI_ENG.R16", formats::R16Layout::Grouped).frames.size(), 55u);
    EXPECT_EQ(formats::loadMis(kData + "maps/_SPAWN.MIS").tileSet, "BLOXBGBS");
}

// Every start has room for a base and a way to every other.
TEST(SampleRules, StartsOfEveryMapReachEachOther) {
    // One attribute table serves all the maps, as tile numbers index it directly.
    const auto attributes = formats::loadTileAtr(kData + "bin/TILEATR1.BIN").attributes;
    for (const BattlefieldRow& row : battlefieldRows()) {
        SCOPED_TRACE(row.name);
        const formats::MapFile map = formats::loadMap(kData + "maps/" + std::string(row.name) + ".MAP");
        std::vector<int> starts;
        // Cells lie row by row, so a cell is y * width + x; special 23 marks a start.
        for (int i = 0; i < std::ssize(map.cells); ++i) {
            if (map.cells[static_cast<std::size_t>(i)].special == 23) starts.push_back(i);
        }
        // Asserted because the search begins at starts[0], which has to exist.
        ASSERT_EQ(std::ssize(starts), row.players);
        const auto flags = [&](int cell) {
            return attributes[map.cells[static_cast<std::size_t>(cell)].tile];
        };

        // A flood from the first start finds every cell it can walk to. One flood serves all
        // pairs, since steps work in both directions and the starts are joined through the first.
        std::set<int> reached{starts[0]};
        std::queue<int> open({starts[0]});
        while (!open.empty()) {
            const int cell = open.front(), x = cell % map.width;
            open.pop();
            for (const int step : {-1, 1, -map.width, map.width}) {
                const int next = cell + step;
                // A step of 1 at the end of a row lands in the next row and must be refused. At
                // width 64, cell 63 plus 1 is 64, column 0, which is 63 columns away. Steps up and
                // down keep their column. The bounds come first, so no negative number reaches the
                // remainder.
                if (next < 0 || next >= std::ssize(map.cells) || std::abs(next % map.width - x) > 1) continue;
                // The flood passes cells whose tile has bit 0x2000. A cell is queued when its
                // insertion is new, so it is visited once and the search ends.
                if ((flags(next) & 0x2000) && reached.insert(next).second) open.push(next);
            }
        }
        for (const int start : starts) {
            EXPECT_TRUE(reached.contains(start));
            // Counts cells with bit 0x8000 in the square of 15 by 15 around the start, 225 at
            // most. Cells off the map add nothing: a start in column 0 sees 8 columns, at most 120
            // cells, and cannot pass, while one at column 1 can reach 135.
            int buildable = 0;
            for (int dy = -7; dy <= 7; ++dy) {
                for (int dx = -7; dx <= 7; ++dx) {
                    const int x = start % map.width + dx, y = start / map.width + dy;
                    if (x >= 0 && y >= 0 && x < map.width && y < map.height)
                        buildable += (flags(y * map.width + x) & 0x8000) != 0;
                }
            }
            EXPECT_GT(buildable, 130) << "at " << start % map.width << ", " << start / map.width;
        }
    }
}

} // namespace
