// Money is neither lost nor made: whatever a side earns, spends and gets back adds up to the credit.
#include "game/computer/scripted_players.h"
#include "game/computer/skirmish.h"
#include "game/support/flat_world.h"

#include <gtest/gtest.h>

#include <array>
#include <format>
#include <random>
#include <string>

using namespace testworld;

namespace {

// Adds up the four places where a side's money can be. If one were left out, moving money between
// them would look like a gain or a loss.
int money(const Side& side) {
    return side.credits + side.spice + side.creditsDrip + side.spiceDrip;
}

// A side's books before or after a tick.
struct Books {
    std::vector<ProductionSlot> slots; // ten for units, one for a building, one for an upgrade
    int money, paidAtMarket, harvested;
    bool frigateBusy;

    // Copies the slots in a fixed order: units first, then the building at index 10 and the
    // upgrade at index 11. expectedChange tells the kinds apart by these indexes.
    explicit Books(const Side& side)
        : money(::money(side)), paidAtMarket(side.starportPaid), harvested(side.spiceHarvested),
          frigateBusy(side.frigateBusy) {
        slots.assign(side.unitSlots.begin(), side.unitSlots.end());
        slots.push_back(side.buildingSlot);
        slots.push_back(side.upgradeSlot);
    }
};

// What a tick's harvest, production and purchases should have done to the money of side 0.
int expectedChange(const World& world, const Books& before, const Books& after) {
    // The harvest counter only needs comparing, since it runs on from tick to tick: the difference
    // is this tick's income.
    int change = after.harvested - before.harvested;
    for (std::size_t i = 0; i < after.slots.size(); ++i) {
        const ProductionSlot &was = before.slots[i], &is = after.slots[i];
        // The same order is still in work, so only the new instalment counts: paid 40 before and
        // 52 after makes -12.
        if (was.type == is.type && is.paid >= was.paid) {
            change -= is.paid - was.paid;
            continue;
        }
        // The slot has changed hands. What the new order has paid is charged in full, and below it
        // the rest of the old one: a unit for 300 with 290 paid that leaves an empty slot makes
        // -10. This takes the old order as finished, not cancelled, which holds because Builder
        // gives no cancel orders.
        change -= is.paid;
        if (was.type < 0) continue;
        // Finished in this tick: the rest was paid.
        const auto levelNow = [&] {
            return world.sides[0].upgradeLevel[world.buildingTemplate(was.type).group];
        };
        // Level 0 asks for the price of the building itself. An upgrade is priced by its level,
        // which is read after the tick, when the finished upgrade has already been counted.
        change -= (i < 10 ? world.unitCost(was.type, 0)
                          : world.buildingCost(was.type, i == 10 ? 0 : levelNow(), 0)) -
                  was.paid;
    }
    // A frigate that unloads pays back in units.
    const bool unloads = before.frigateBusy && after.paidAtMarket < before.paidAtMarket;
    // Paying for a purchase raises paidAtMarket and so lowers the money by as much. If the sum
    // falls with no frigate busy before the tick, it counts as money returned: from 400 to 0 gives
    // +400.
    return unloads ? change : change - (after.paidAtMarket - before.paidAtMarket);
}

// A base that can build vehicles.
struct Works {
    // Made on first use and shared by all Works. A test that needs other prices works on a copy.
    static const Data& rules() {
        static const Data shared = [] {
            Data own;
            own.templates.unit(Tank).builtAt = Factory;
            return own;
        }();
        return shared;
    }
    // The order of the members matters: world and side are references into game and are
    // initialised after it, in the order declared here.
    Game game{64, 64, 0, rules()};
    World& world = game.world;
    Side& side = world.sides[0];
    int factory = 0;

    Works() {
        // The tests below compare with this sum, so nothing in the constructor may spend from it.
        side.credits = 20000;
        side.techLevel = 9;
        game.building(0, Yard, 10, 10);
        for (int i = 0; i < 3; ++i) game.building(0, PowerPlant, 10 + 3 * i, 20);
        game.building(0, Silo, 30, 30);
        factory = game.building(0, Factory, 20, 10);
        // Tech level and buildings were set directly, so what the side may build is worked out
        // again here.
        world.updateIcons(0);
    }
    void build(int type) {
        // Writes the order straight into the first slot, past the order functions, and drops
        // whatever was there without paying it back.
        side.unitSlots[0] = {};
        side.unitSlots[0].type = type;
    }
};

struct Money : testing::Test, Works {};

// Builds one of everything its house can have and every upgrade, harvests, trains and buys.
class Builder {
public:
    explicit Builder(World& of) : world(of), side(of.sides[0]) {}

    // Called once before each tick. Until a first building stands, the scripted orders act; from
    // then on the building slot, the upgrades, the training and the market are looked after side
    // by side.
    void play(u32 tick) {
        if (side.first(SlotKind::Building) == -1) return mpScriptedOrders(world, 0, tick); // deploys
        const ProductionSlot& slot = side.buildingSlot;
        // A building on hold is ordered again as well, which may also change the choice. A
        // finished one keeps the slot until place finds room, with a new attempt at each tenth
        // tick.
        if (slot.type < 0 || slot.onHold)
            world.orderBuildBuilding(0, nextBuilding());
        else if (slot.progress == kProgressDone && tick % 10 == 0)
            place(slot.type);
        const std::vector<BuildOption> upgrades = world.upgradableBuildings(0);
        if (side.upgradeSlot.type < 0 && !upgrades.empty()) world.orderUpgrade(0, upgrades.front().group);
        // With fewer than three harvesters any money will do; otherwise more than 1500 must be in
        // hand. Dividing by 40 gives train consecutive numbers, so it goes through the known types
        // in turn.
        if (tick % 40 == 0 && money(side) > (side.harvesterCount < 3 ? 0 : 1500)) train(tick / 40);
        if (tick % 100 == 0 && world.starportOpen(0)) {
            // Takes at most one of each type on offer, then buys the lot.
            for (const StarportOption& option : world.starportUnits(0)) {
                if (option.canPick) world.orderStarportPick(0, option.type);
            }
            world.orderStarportPurchase(0);
        }
    }
    // Concrete leaves no building behind.
    bool has(const vyr::formats::BuildingTemplate& traits) const {
        // The group is compared first because it is the index into groupCount; groups from 100 up
        // count as present without a look at the array.
        return traits.group >= 100 || side.groupCount[traits.group] > 0 ||
               traits.buildingClass == buildingclass::Concrete;
    }

private:
    // Power comes first, then storage, then the first type still missing. With a storage of 2000 a
    // silo is chosen once more than 500 spice is in store. The result is -1 if nothing is wanted.
    int nextBuilding() const {
        int wanted = -1, plant = -1, silo = -1;
        for (const int type : side.buildableBuildings) {
            const auto& traits = world.buildingTemplate(type);
            // A negative power value marks a building that supplies power.
            if (traits.power < 0 && plant < 0) plant = type;
            if (traits.buildingClass == buildingclass::Silo) silo = type;
            if (wanted < 0 && !has(traits)) wanted = type;
        }
        if (side.powerPercent < 105 && plant >= 0) return plant;
        return silo >= 0 && side.spice > side.storage - 1500 ? silo : wanted;
    }
    void train(u32 number) {
        const std::vector<i32>& known = side.buildableUnits;
        if (known.empty()) return;
        int type = known[number % known.size()];
        for (const int other : known) {
            // Below five harvesters a harvester takes the place of the type whose turn it is,
            // provided one is known.
            if (side.harvesterCount < 5 && world.unitTemplate(other).kind == kind::Harvester) type = other;
        }
        if (side.unitCount < 100) world.orderBuildUnit(0, type);
    }
    // With a lane around each building.
    void place(int type) {
        // Searches square rings around each building, the nearest ring first, and returns at the
        // first order that is accepted, so the list of buildings is not walked any further after
        // it has changed. If no cell will do, the finished building stays in its slot.
        for (int ring = 1; ring < 15; ++ring) {
            for (const Building& building : liveBuildings(side)) {
                for (int i = -ring; i <= ring; ++i) {
                    // One i gives a cell on each of the four edges of the ring: top, bottom, left
                    // and right.
                    for (const auto& [dx, dy] : {std::pair(i, -ring), {i, ring}, {-ring, i}, {ring, i}}) {
                        const int x = building.cellX + dx, y = building.cellY + dy;
                        if (standsAlone(type, x, y) && world.orderPlaceBuilding(0, type, x, y)) return;
                    }
                }
            }
        }
    }
    bool standsAlone(int type, int x, int y) const {
        // One counter runs through the 16 cells of the 4 by 4 placement mask and, for each, the 9
        // cells around and including it. For bit 49, 49 / 9 = 5 is the mask cell in column 1 and
        // row 1, and 49 % 9 = 4 is its middle, so the cell looked at is x + 1, y + 1.
        for (int bit = 0; bit < 16 * 9; ++bit) {
            if (!(world.buildingTemplate(type).placementMask >> bit / 9 & 1)) continue;
            const Cell* cell = world.cellAt(x + bit / 9 % 4 + bit % 9 / 3 - 1, y + bit / 36 + bit % 3 - 1);
            // Cells beyond the map are null and do not stand in the way.
            if (cell && cell->flags & cell::Building) return false;
        }
        return true;
    }
    World& world;
    Side& side;
};

} // namespace

// One player turns a single base vehicle into a base with everything, harvests and buys. Every tick's change
// of his money is explained by what he earned, paid and got back.
TEST(Books, BalanceWhileAFullBaseIsBuilt) {
    const SampleRules& data = SampleRules::get();
    const auto map = vyr::formats::loadMap(kSampleData + "maps/2PLAY1.MAP");
    // The flag picks the house as well as the movement rules, so the two runs differ in both.
    for (const bool modern : {false, true}) {
        SkirmishSetup setup;
        setup.techLevel = 9;
        setup.house = modern;
        setup.aiPlayers = 1;
        setup.credits = 8000;
        setup.seed = 2;
        const Rules rules{.templates = &data.templates,
                          .terrainSpeeds = &data.speeds,
                          .warheads = &data.armour,
                          .gameRules = &data.vars};
        World world(map, data.mission, data.attributes, data.codes, rules, setup);
        world.modernMovement = modern;
        world.ai[1][1] = 0;
        Side& side = world.sides[0];
        Builder builder(world);

        for (u32 tick = 1; tick <= 30000; ++tick) {
            builder.play(tick);
            // Taken after the player's orders and right before the tick, so that the difference
            // holds only what the tick itself did.
            const Books before(side);
            world.tick();
            world.messages.clear();
            const Books after(side);
            const int unexplained = after.money - before.money - expectedChange(world, before, after);
            // Only spice beyond the stores may be lost.
            const bool overflows = unexplained < 0 && side.spice == side.storage;
            // A surplus is never accepted, and a shortfall only while the spice stands exactly at
            // the storage limit.
            ASSERT_TRUE(unexplained == 0 || overflows) << unexplained << " credits, tick " << tick;
        }
        // Without a real harvest the books could balance simply because little happened.
        EXPECT_GT(side.spiceHarvested, 30000);
        for (int type = 0; type < world.buildingTypeCount(); ++type) {
            const auto& traits = world.buildingTemplate(type);
            // Shifting the mask by the house leaves that house's bit; types it cannot have are not
            // expected.
            if (traits.houseMask >> side.house & 1 && traits.techLevel <= 9) {
                EXPECT_TRUE(builder.has(traits)) << "building " << type;
            }
        }
        EXPECT_TRUE(world.upgradableBuildings(0).empty());
    }
}

// However far it has come, a cancelled order gives back what was paid.
TEST_F(Money, ACancelReturnsEveryCredit) {
    Data rules = Works::rules();
    // Many of these prices and speeds do not divide evenly, so instalments get rounded and a lost
    // remainder would show.
    for (const int cost : {1, 7, 99, 300, 333, 700, 1001, 1999}) {
        for (const int speed : {37, 64, 100, 256, 900}) {
            rules.templates.unit(Tank).cost = cost;
            rules.templates.unit(Tank).buildSpeed = speed;
            Game other(64, 64, 0, rules);
            Side& owner = other.world.sides[0];
            owner.credits = 5000;
            other.building(0, PowerPlant, 10, 20);
            other.building(0, Factory, 20, 10);
            for (int ticks = 1; ticks < 40; ++ticks) {
                owner.unitSlots[0] = {};
                owner.unitSlots[0].type = Tank;
                // Spreads the moment of the cancel between 1 and 300 ticks: 17 gives 289 + 1 =
                // 290, 18 gives 324 % 300 + 1 = 25.
                other.run(ticks * ticks % 300 + 1);
                if (owner.unitSlots[0].type < 0) {
                    // Puts the price back so that the next attempt again starts from 5000.
                    owner.credits += cost; // it was finished
                    continue;
                }
                // The order is on hold before it is cancelled, and the money is checked with no
                // tick in between: the refund has to be complete at once.
                owner.unitSlots[0].onHold = 1;
                other.world.unitCancel(owner, Tank);
                ASSERT_EQ(money(owner), 5000) << "cost " << cost << ", speed " << speed << ", " << ticks;
            }
        }
    }
}

TEST_F(Money, AFactoryRestsWhenItsUnitIsTakenOutOfWork) {
    // The rounds share one game, so each must end with the full 20000 again. The last one leaves
    // the tech level at -1 and could not come earlier.
    for (const std::string_view how : {"queue", "two cancels in a pause", "no longer allowed"}) {
        build(Tank);
        game.run(20);
        EXPECT_TRUE(game.buildingAt(0, factory).flags & building::Producing);
        if (how == "queue") {
            world.orderAutoRemove(0, Tank);
        } else if (how == "no longer allowed") {
            side.techLevel = -1;
            world.updateIcons(0);
        } else {
            world.orderCancelUnit(0, Tank);
            world.orderCancelUnit(0, Tank);
        }
        game.run(20);
        EXPECT_FALSE(game.buildingAt(0, factory).flags & building::Producing) << how;
        EXPECT_EQ(money(side), 20000);
    }
}

TEST_F(Money, ADestroyedFactoryReturnsWhatItsUnitCost) {
    build(Tank);
    game.run(60);
    // Makes sure that something had been paid; otherwise the refund below would prove nothing.
    ASSERT_LT(money(side), 20000);
    world.destroyBuilding(game.buildingAt(0, factory), true);
    game.run(100);
    EXPECT_EQ(side.unitSlots[0].type, -1);
    EXPECT_EQ(money(side), 20000);
}

// A unit that finds no room waits in its factory; a base vehicle stays what it is.
TEST_F(Money, FullPoolsLoseNoUnit) {
    build(Tank);
    const int mcv = game.unit(0, Mcv, 40, 40);
    // With no free slots neither the tank nor a building can be added. The clear is needed because
    // a moved-from vector need not be empty.
    std::vector<i32> slots = std::move(side.freeSlots);
    side.freeSlots.clear();
    game.run(400);
    EXPECT_EQ(side.unitSlots[0].type, Tank);
    // The tank costs 300 and is paid for in full while it waits in the slot.
    EXPECT_EQ(money(side), 20000 - 300);
    // The order is accepted, but there is no slot for the building it would become. The vehicle
    // must then still exist, idle, with its cell still marked.
    ASSERT_TRUE(world.orderDeploy(0, mcv));
    game.run(200);
    ASSERT_TRUE(world.unit(0, mcv));
    EXPECT_EQ(game.at(0, mcv).state, UnitState::Idle);
    EXPECT_TRUE(game.flags(40, 40) & cell::Vehicle);
    side.freeSlots = std::move(slots);
    // With the slots back, the waiting tank comes out by itself, once and without a second
    // payment.
    game.run(200);
    EXPECT_EQ(side.unitsMade[Tank], 1);
    EXPECT_EQ(money(side), 20000 - 300);
}

// At every moment of a purchase the starport's loss returns the money, or the units have come. A new starport
// changes nothing about it, nor does another ship that a mission sends.
TEST_F(Money, ALostStarportReturnsMoneyOrUnits) {
    // Steps of 97 ticks, but of 5 in the middle: 1843, 1940, 1945 and so on up to 2200, then 2297.
    for (int moment = 0; moment < 4000; moment += moment > 1900 && moment < 2200 ? 5 : 97) {
        Works other;
        Side& owner = other.side;
        const int port = other.game.building(0, Starport, 40, 30);
        owner.starportOffer.fill(-1);
        owner.starportOffer[0] = Tank;
        owner.starportOffer[1] = Harvester;
        owner.starportPrice[Tank] = 400;
        owner.starportPrice[Harvester] = 707;
        owner.starportStock[Tank] = owner.starportStock[Harvester] = 5;
        // Timers this long do not run out during the test, so prices and stock change only where
        // the test changes them.
        owner.starportPriceTimer = owner.starportStockTimer = 1 << 30;
        for (const int type : {Tank, Harvester, Tank}) other.world.orderStarportPick(0, type);
        other.game.run(1);
        ASSERT_TRUE(other.world.orderStarportPurchase(0));
        const u8 gift = Launcher;
        // In two of three cases a mission also sends a launcher. It costs nothing and is left out
        // of the sum at the end.
        if (moment % 3) other.world.startReinforcement(0, 0, 0, &gift, 1, 0, 2);
        other.game.run(1);
        // Two tanks were bought at 400. A refund worked out from the price of the day would come
        // to 100 less.
        owner.starportPrice[Tank] = 350; // the market goes on
        other.game.run(moment);
        other.world.destroyBuilding(other.game.buildingAt(0, port), true);
        other.game.run(50);
        if (moment % 2) other.game.building(0, Starport, 40, 30);
        other.game.run(3000);
        // Units that came are counted at the price paid for them. If all arrive: 20000 - 1507 + 2
        // * 400 + 707 = 20000.
        EXPECT_EQ(money(owner) + 400 * owner.unitsAlive[Tank] + 707 * owner.unitsAlive[Harvester], 20000)
            << "lost after " << moment << " ticks";
    }
}

// In a pause all orders wait for the next tick.
TEST_F(Money, WhatIsPickedInAPauseCanBeBoughtOrPutBackInIt) {
    game.building(0, Starport, 40, 30);
    side.starportOffer.fill(-1);
    side.starportOffer[0] = Tank;
    side.starportPrice[Tank] = 400;
    side.starportStock[Tank] = 5;
    side.starportPriceTimer = side.starportStockTimer = 1 << 30;
    // Putting back comes first, as it leaves the full 20000 for the round that buys.
    for (const bool buys : {false, true}) {
        ASSERT_TRUE(world.orderStarportPick(0, Tank));
        EXPECT_TRUE(buys ? world.orderStarportPurchase(0) : world.orderStarportCancel(0));
        // Once bought, the picks can no longer be put back. In the first round the && keeps this
        // second cancel from being given at all.
        EXPECT_FALSE(buys && world.orderStarportCancel(0)) << "it would say that nothing comes";
        // starportBusy has to answer within the pause, while frigateBusy is looked at only after
        // the ticks.
        EXPECT_EQ(world.starportBusy(0), buys);
        game.run(50);
        EXPECT_EQ(side.frigateBusy, buys);
        EXPECT_EQ(money(side), buys ? 20000 - 400 : 20000);
    }
}

TEST_F(Money, TheStarportShowsAtOnceWhatIsPickedInAPause) {
    game.building(0, Starport, 40, 30);
    side.starportOffer.fill(-1);
    side.starportPriceTimer = side.starportStockTimer = 1 << 30;
    for (int i = 0; i < 3; ++i) {
        const int type = std::array{Tank, Harvester, Infantry}[static_cast<std::size_t>(i)];
        side.starportOffer[static_cast<std::size_t>(i)] = type;
        side.starportPrice[type] = 400 + 100 * i;
        side.starportStock[type] = 3 + 2 * i;
    }
    // Writes down all that a player would see, such as "2/3- " for two picked, a stock figure of 3
    // and no further pick possible, followed by the total.
    const auto shown = [&] {
        std::string all;
        for (const StarportOption& option : world.starportUnits(0))
            all += std::format("{}/{}{} ", option.picked, option.stock, option.canPick ? "" : "-");
        return all + std::to_string(world.starportPickedTotal(0));
    };
    // A fixed seed gives the same orders on every run, so a failing round can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 500; ++round) {
        // Picks carry over between rounds while the credits are drawn anew, from 0 to 2999, so
        // there may suddenly be too little for another pick.
        side.credits = static_cast<int>(random() % 3000);
        for (std::size_t left = 1 + random() % 8; left > 0; --left) {
            const int type = side.starportOffer[random() % 3];
            // Of eight equally likely draws one cancels, two put back and five pick, so that picks
            // pile up until stock or credits run out.
            if (const auto kind = random() % 8; kind == 0)
                world.orderStarportCancel(0);
            else if (kind < 3)
                world.orderStarportUnpick(0, type);
            else
                world.orderStarportPick(0, type);
        }
        // What is shown with the orders still waiting must be the same as after the tick that
        // carries them out.
        const std::string before = shown();
        game.run(1);
        ASSERT_EQ(before, shown()) << "round " << round;
    }
}

// A ship that cannot unload all it brings, or that a mission destroys, pays back what does not come, and the
// next one may be ordered.
TEST_F(Money, WhatAShipDoesNotBringIsPaidBack) {
    for (const bool destroyed : {false, true}) {
        Works other;
        Side& owner = other.side;
        other.game.building(0, Starport, 40, 30);
        owner.starportOffer.fill(-1);
        owner.starportOffer[0] = Tank;
        owner.starportPrice[Tank] = 400;
        owner.starportStock[Tank] = 5;
        owner.starportPriceTimer = owner.starportStockTimer = 1 << 30;
        for (int i = 0; i < 3; ++i) other.world.orderStarportPick(0, Tank);
        other.game.run(1);
        ASSERT_TRUE(other.world.orderStarportPurchase(0));
        // Where it unloads there is no way out: the first tank stays in the way of the others.
        for (int i = 0; i < 9; ++i)
            if (i != 4) other.game.building(0, Wall, 40 + i % 3, 27 + i / 3);
        for (int tick = 0; tick < 6000; ++tick) {
            other.game.run(1);
            // Runs on each tick until a ship is there and the purchase is still open; only then is
            // it destroyed.
            if (!destroyed || owner.unitsAlive[Frigate] == 0 || !owner.frigateBusy) continue;
            for (Unit& unit : liveUnits(owner))
                if (unit.type == Frigate && unit.state != UnitState::Dead) other.world.destroyUnit(unit);
        }
        // The walls leave only 41,28 free among them, which is room for one tank. The other two
        // come back as 800, so the money is 19600 and the tank makes up the last 400.
        EXPECT_EQ(owner.unitsAlive[Tank], destroyed ? 0 : 1);
        EXPECT_EQ(money(owner) + 400 * owner.unitsAlive[Tank], 20000) << destroyed;
        EXPECT_FALSE(owner.frigateBusy);
    }
}
