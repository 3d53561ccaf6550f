/*
 * Plays whole skirmishes with random but repeatable orders and checks the world for faults after
 * each tick. BusyGame loads map, tables and rules from the sample data and builds a World on them;
 * its step lets the sides give their orders first and then runs one tick. The seed goes both to
 * the world's setup and to the generator behind pick, so a failure can be played again from the
 * seed and tick it reports.
 */
#include "formats/data/map_file.h"
#include "formats/data/mis_file.h"
#include "formats/data/rules_tables.h"
#include "formats/data/templates.h"
#include "game/world/world.h"
#include "game/world/world_check.h"

#include <gtest/gtest.h>

#include <random>

using namespace vyr::game;
using vyr::formats::MapFile;

namespace {

const std::string kData = CORVANE_SAMPLE_DIR "/data/";

// A skirmish on a map of the sample game in which every side is played by somebody who clicks whatever
// the sidebar offers: builds, places, trains, sells, repairs and sends units about.
class BusyGame {
public:
    explicit BusyGame(const std::string& mapName, int players, u32 seed)
        : map(vyr::formats::loadMap(kData + "maps/" + mapName)), random(seed) {
        using namespace vyr::formats;
        templates = loadTemplates(kData + "bin/Templates.bin");
        speeds = loadSpeed(kData + "bin/SPEED.BIN");
        armour = loadArmour(kData + "bin/ARMOUR.BIN");
        vars = loadVars(kData + "bin/VARS.BIN");
        techPos = loadTechPos(kData + "bin/TECHPOS.BIN");
        const TileAtr attributes = loadTileAtr(kData + "bin/TILEATR1.BIN");
        const TileData codes = loadTileData(kData + "bin/TILEDATA.BIN");
        SkirmishSetup setup;
        setup.techPositions = &techPos;
        setup.techLevel = 9;
        setup.startingUnits = 6;
        setup.credits = 50000;
        setup.worms = 1;
        setup.crates = 1;
        setup.seed = seed;
        for (int i = 0; i < players; ++i) setup.players.push_back({.house = i % 3, .colour = i});
        setup.mpRules = seed % 2 ? 0x3ff : 0x3fe;
        // Rules takes the addresses of members, so the tables must be loaded before this and stay
        // in place as long as the world uses them.
        const Rules rules{
            .templates = &templates, .terrainSpeeds = &speeds, .warheads = &armour, .gameRules = &vars};
        MisFile mission{};
        for (int i = 0; i < kSides; ++i) {
            for (int j = 0; j < kSides; ++j) mission.alliance[i][j] = i != j;
        }
        world = std::make_unique<World>(map, mission, attributes, codes, rules, setup);
    }

    void step() {
        for (Side& side : world->sides) {
            if (side.unitCount) play(side);
        }
        world->tick();
        // Nobody reads the messages here; left alone they could pile up over thousands of ticks.
        world->messages.clear();
    }

    std::unique_ptr<World> world;

private:
    // Gives 0 to below - 1, and 0 for an empty range, where the max keeps the remainder from
    // dividing by zero.
    int pick(std::size_t below) { return static_cast<int>(random() % std::max<std::size_t>(below, 1)); }

    void play(Side& side) {
        World& w = *world;
        const int me = side.index;
        // Each side acts on one tick in eight, in turn: side 3 on ticks 3, 11, 19 and so on.
        if (w.ticks % 8 != static_cast<u32>(me)) return;
        if (!side.buildableBuildings.empty()) {
            w.orderBuildBuilding(me, side.buildableBuildings[pick(side.buildableBuildings.size())]);
        }
        if (!side.buildableUnits.empty())
            w.orderBuildUnit(me, side.buildableUnits[pick(side.buildableUnits.size())]);
        if (side.buildingSlot.type >= 0 && side.buildingSlot.progress == kProgressDone) {
            // Tries random cells in the base box widened by about three: for a box from 10 to 20,
            // x runs from 7 to 22. If all thirty fail, the finished building waits for the side's
            // next turn.
            for (int tries = 0; tries < 30; ++tries) {
                const int x = side.baseBox[0] - 3 + pick(side.baseBox[2] - side.baseBox[0] + 6);
                const int y = side.baseBox[1] - 3 + pick(side.baseBox[3] - side.baseBox[1] + 6);
                if (w.orderPlaceBuilding(me, side.buildingSlot.type, x, y)) break;
            }
        }
        if (pick(40) == 0) w.orderStarportPurchase(me);
        if (w.starportOpen(me)) w.orderStarportPick(me, side.starportOffer[pick(8)]);
        for (const Unit& unit : liveUnits(side)) {
            const int slot = static_cast<int>(unit.slot);
            // Comes before the dice, so an Mcv is told to deploy on each turn of its side and a
            // base gets started early.
            if (w.kindOf(unit) == kind::Mcv) w.orderDeploy(me, slot);
            // About one unit in sixty gets past this; of the six equal chances that follow, three
            // fall to the plain move.
            if (pick(60)) continue;
            const int what = pick(6), x = pick(w.width), y = pick(w.height);
            switch (what) {
            case 0: w.orderRepairUnit(me, slot, kNoSlot); break;
            case 1: w.orderAttackMove(me, slot, x, y); break;
            case 2: w.orderAttackTile(me, slot, x, y); break;
            default: w.orderMove(me, slot, x, y); break;
            }
        }
        for (const Building& building : liveBuildings(side)) {
            const int slot = static_cast<int>(building.slot);
            if (pick(50) == 0) w.orderRepairBuilding(me, slot);
            // Far rarer than repair, so that sales do not eat up the bases.
            if (pick(3000) == 0) w.orderSellBuilding(me, slot);
        }
    }

    MapFile map;
    vyr::formats::Templates templates;
    vyr::formats::SpeedTable speeds;
    vyr::formats::ArmourTable armour;
    vyr::formats::Vars vars;
    vyr::formats::TechPos techPos;
    std::minstd_rand random;
};

} // namespace

TEST(BusyPlayers, KeepTheWorldSound) {
    for (const u32 seed : {1u, 2u}) {
        BusyGame game(seed == 1 ? "8PLAY1.MAP" : "4PLAY1.MAP", seed == 1 ? 8 : 4, seed);
        for (int tick = 0; tick < 6000; ++tick) {
            game.step();
            const auto faults = findFaults(*game.world);
            ASSERT_TRUE(faults.empty()) << "seed " << seed << ", tick " << tick << ": " << faults.front();
        }
        // Low totals would mean that the orders came to nothing and the checks saw an idle world.
        int buildings = 0, lost = 0, harvested = 0;
        for (const Side& side : game.world->sides) {
            buildings += side.buildingCount;
            lost += side.unitsLost;
            harvested += side.spiceHarvested;
        }
        EXPECT_GT(buildings, 40);
        EXPECT_GT(lost, 50);
        EXPECT_GT(harvested, 1000);
    }
}
