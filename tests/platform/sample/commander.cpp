/*
 * Plays the local side of a world through its order calls, and has a second routine that throws
 * that side away. play() is to be called before each world tick and shares its work out by tick
 * number: construction, training, then a survey of the map and orders to the army. look() has to
 * run before lead(), which reads the army list, the strengths and the meeting places that it sets.
 * The army is listed anew at each survey, while the strike force lasts between them as a list of
 * slot numbers.
 */
#include "commander.h"

#include <algorithm>
#include <cstdlib>

namespace vyr::platform {
namespace {

using game::PathPoint;
namespace kind = game::kind;
namespace buildingclass = game::buildingclass;

constexpr int kLightFactory = 7, kHeavyFactory = 8, kBarracks = 9;

int distance(PathPoint a, PathPoint b) {
    return game::cellsApart(a.x, a.y, b.x, b.y);
}
PathPoint placeOf(const game::Unit& unit) {
    return {unit.cellX, unit.cellY};
}
PathPoint placeOf(const game::Building& building) {
    return {building.cellX, building.cellY};
}

// Units off the map, dead ones and kinds that hold no cell are left out, so they are neither
// counted as strength nor chosen as targets here.
bool onGround(const game::World& world, const game::Unit& unit) {
    return !(unit.flags & game::unit::OffMap) && unit.state != game::UnitState::Dead &&
           !kind::holdsNoCell(world.kindOf(unit));
}
bool fights(const game::World& world, const game::Unit& unit) {
    return onGround(world, unit) && world.templateOf(unit).primaryWeapon >= 0;
}
// lead() gives new orders to such units alone, so a march or an attack under way is not started
// over at every survey.
bool isFree(const game::Unit& unit) {
    return unit.state == game::UnitState::Idle || unit.state == game::UnitState::Guarding;
}

template<class Visit> void forEnemies(game::World& world, int side, Visit visit) {
    for (game::Side& enemy : world.sides)
        if (enemy.index != side && world.hostile(side, enemy.index)) visit(enemy);
}

} // namespace

// side is bound through me, so me has to be declared before side in the class: members are
// initialised in that order.
Commander::Commander(game::World& played) : world(played), me(played.localSide), side(played.sides[me]) {
    for (const game::MisEvent& event : world.events)
        for (int i = 0; event.kind == 10 && i < event.conditionCount; ++i) {
            // The amount of such a condition becomes savings; with several, the last one stays.
            // Savings other than zero mean a mission of money: build() plans more turrets and
            // fewer factories, train() stops at a limit, and lead() never sets out.
            const game::MisCondition& condition =
                world.conditions[event.conditions[static_cast<std::size_t>(i)]];
            if (condition.kind == 8) savings = condition.amount;
        }
}

// The remainders 3, 7 and 1 differ modulo 10, so no two of these jobs fall on the same tick. In a
// world that starts at tick 0 the first survey comes at tick 1, before build() needs home and
// front at tick 3.
void Commander::play() {
    const game::u32 tick = world.ticks;
    if (tick % 10 == 3) build();
    if (tick % 20 == 7) train();
    if (tick % 40 == 1) {
        look();
        lead();
    }
}

int Commander::count(int buildingClass) const {
    int found = 0;
    for (const game::Building& building : game::liveBuildings(side))
        found += world.classOf(building) == buildingClass;
    return found;
}

void Commander::look() {
    army.clear();
    strength = resistance = 0;
    const game::Building* yard = nullptr;
    for (const game::Building& building : game::liveBuildings(side)) {
        // Whatever building comes first stands in until a construction yard turns up. With no
        // building left, home stays where it was.
        if (!yard || world.classOf(building) == buildingclass::ConstructionYard) yard = &building;
        // Below 70 percent: of 400 points, 279 is damaged and 280 is not.
        const bool damaged =
            building.health * 10 < static_cast<int>(world.templateOf(building).maxHealth) * 7;
        if (damaged && !(building.flags & game::building::Repairing) && money() > 300)
            world.orderRepairBuilding(me, static_cast<int>(building.slot));
    }
    for (const game::Unit& unit : game::liveUnits(side)) {
        if (!fights(world, unit)) continue;
        army.push_back(&unit);
        strength += world.templateOf(unit).cost;
    }
    // The middle of the map stands in for the enemy's base while no enemy building is found.
    PathPoint enemyHome{world.width / 2, world.height / 2};
    int nearest = INT32_MAX;
    if (yard) home = placeOf(*yard);
    forEnemies(world, me, [&](game::Side& enemy) {
        // Resistance is counted in the same coin as strength, the cost of armed units, so that
        // lead() can compare the two; a turret counts as 900.
        for (const game::Unit& unit : game::liveUnits(enemy))
            if (fights(world, unit)) resistance += world.templateOf(unit).cost;
        for (const game::Building& building : game::liveBuildings(enemy)) {
            if (world.classOf(building) == buildingclass::Turret) resistance += 900;
            if (distance(placeOf(building), home) >= nearest) continue;
            nearest = distance(placeOf(building), home);
            enemyHome = placeOf(building);
        }
    });
    // At least 1, as it is divided by below. With home at x 10, the enemy at x 50 and a way of 40,
    // front comes to 10 + 40 * 11 / 40 = 21 and outpost to 50 - 40 * 13 / 40 = 37.
    const int way = std::max(distance(home, enemyHome), 1);
    front = {home.x + (enemyHome.x - home.x) * 11 / way, home.y + (enemyHome.y - home.y) * 11 / way};
    front = passableNear(front);
    outpost = passableNear(
        {enemyHome.x + (home.x - enemyHome.x) * 13 / way, enemyHome.y + (home.y - enemyHome.y) * 13 / way});
}

// Searches outwards in rings 0 to 11, so the first hit is among the nearest. A cell must let
// vehicles pass and carry no building; if there is none, home is returned.
PathPoint Commander::passableNear(PathPoint at) const {
    for (int ring = 0; ring < 12; ++ring)
        for (int y = at.y - ring; y <= at.y + ring; ++y)
            for (int x = at.x - ring; x <= at.x + ring; ++x) {
                const game::Cell* cell = distance({x, y}, at) == ring ? world.cellAt(x, y) : nullptr;
                if (cell && (cell->flags & (game::cell::VehiclesPass | game::cell::Building)) ==
                                game::cell::VehiclesPass)
                    return {x, y};
            }
    return home;
}

bool Commander::strikes(const game::Unit& unit) const {
    return std::ranges::find(strike, unit.slot) != strike.end();
}

// Close to the base, with a lane left around it; turrets on the side of the enemy.
bool Commander::place(int type) {
    const auto& traits = world.buildingTemplate(type);
    const bool turret = traits.buildingClass == buildingclass::Turret;
    const PathPoint near = turret ? front : home;
    // The first round asks for a free lane of one cell; the second, with lane 0, takes any
    // permitted place, so a crowded base can still grow.
    for (const int lane : {1, 0}) {
        PathPoint best{-1, -1};
        int nearest = INT32_MAX;
        for (int y = 1; y < world.height; ++y)
            for (int x = 0; x < world.width; ++x) {
                const int away = distance({x, y}, near);
                if (away >= nearest || away > 24 || !world.canPlaceBuilding(me, type, x, y, nullptr))
                    continue;
                bool open = true;
                // Keeps an area 3 wide and 4 high clear, and the lane around it. For a building at
                // 10, 10 that is x 9 to 13 and y 9 to 14. Cells beyond the map's edge count as
                // open.
                for (int cy = y - lane; cy < y + 4 + lane && lane && open; ++cy)
                    for (int cx = x - lane; cx < x + 3 + lane && open; ++cx) {
                        const game::Cell* cell = world.cellAt(cx, cy);
                        open = !cell || !(cell->flags & game::cell::Building);
                    }
                if (!open) continue;
                nearest = away;
                best = {x, y};
            }
        if (best.x >= 0) return world.orderPlaceBuilding(me, type, best.x, best.y);
    }
    return false;
}

void Commander::build() {
    // There is one slot for buildings, so nothing new is chosen while it is taken. Asking again
    // for the same type wakes one on hold, and a finished one that fits nowhere is cancelled, or
    // it would block the slot for good.
    if (const game::ProductionSlot& slot = side.buildingSlot; slot.type >= 0) {
        if (slot.onHold && money() > 0) world.orderBuildBuilding(me, slot.type);
        if (slot.progress == game::kProgressDone && !place(slot.type))
            world.orderCancelBuilding(me, slot.type);
        return;
    }
    const auto find = [&](auto fits) {
        const auto found = std::ranges::find_if(side.buildableBuildings, [&](int type) {
            return type >= 0 && fits(world.buildingTemplate(type));
        });
        return found == side.buildableBuildings.end() ? -1 : *found;
    };
    int wanted = -1;
    // Keeps 60 in reserve: an output of 200 with a drain of 150 already calls for more. Types with
    // negative power are the ones that supply it.
    if (side.powerOutput < side.powerDrain + 60) wanted = find([](const auto& t) { return t.power < 0; });
    // The order is the priority. A class comes back with a higher number once other things should
    // stand first, as the third refinery does after the heavy factory.
    const struct {
        int buildingClass, most;
    } plan[] = {{buildingclass::Refinery, 2},
                {kBarracks, 1},
                {kLightFactory, 1},
                {buildingclass::Radar, 1},
                {buildingclass::Turret, 2},
                {kHeavyFactory, 1},
                {buildingclass::Refinery, 3},
                {buildingclass::Turret, savings ? 8 : 4},
                {kHeavyFactory, savings ? 1 : 2},
                {buildingclass::RepairPad, savings ? 0 : 1}};
    // A step whose class cannot be built yet leaves wanted at -1, and the next one gets its turn.
    for (const auto& step : plan) {
        if (wanted >= 0) break;
        if (count(step.buildingClass) < step.most)
            wanted = find([&](const auto& t) { return t.buildingClass == step.buildingClass; });
    }
    // Room for what is earned.
    if (side.spice + 500 > side.storage)
        if (const int silo = find([](const auto& t) { return t.buildingClass == buildingclass::Silo; });
            silo >= 0)
            wanted = silo;
    // Just over half the price is enough to begin, 501 for a cost of 1000; if the money runs out,
    // the slot is asked for again above.
    if (wanted >= 0 && money() * 2 > world.buildingCost(wanted, 0, me)) world.orderBuildBuilding(me, wanted);
}

// Wakes what is on hold, then sees to harvesters, then to fighters and upgrades. With savings set
// it ends after the harvesters once strength passes 60 percent of resistance plus 1500, at most
// 8000: for a resistance of 5000 that is 4500.
void Commander::train() {
    // What was asked for without any money waits until it is asked for again.
    if (money() > 0) {
        for (const game::ProductionSlot& slot : side.unitSlots)
            if (slot.type >= 0 && slot.onHold) world.orderBuildUnit(me, slot.type);
        if (const game::ProductionSlot& slot = side.upgradeSlot; slot.type >= 0 && slot.onHold)
            world.orderUpgrade(me, static_cast<int>(world.buildingTemplate(slot.type).group));
    }
    const int harvesters = std::min(2 * count(buildingclass::Refinery), 6);
    // The best that each factory can make; soldiers only from what is left over.
    std::vector<int> best;
    for (const int type : side.buildableUnits) {
        if (type < 0 || world.unitQueueFor(me, type).active) continue;
        const auto& traits = world.unitTemplate(type);
        // Harvesters go before fighters. No fighter has been ordered at this point, so returning
        // leaves the money to the harvester.
        if (traits.kind == kind::Harvester && side.harvesterCount < harvesters) {
            world.orderBuildUnit(me, type);
            return;
        }
        if (traits.primaryWeapon < 0 || traits.cost == 0 || kind::holdsNoCell(traits.kind)) continue;
        // One candidate is kept for each builtAt, the dearest, so that types from the same place
        // do not compete.
        const auto same = std::ranges::find_if(
            best, [&](int other) { return world.unitTemplate(other).builtAt == traits.builtAt; });
        if (same == best.end())
            best.push_back(type);
        else if (traits.cost > world.unitTemplate(*same).cost)
            *same = type;
    }
    // He who has to save stops when he is strong enough, and does not match an army that stays at home.
    if (savings && strength > std::min(resistance * 6 / 10 + 1500, 8000)) return;
    const bool tanks = count(kHeavyFactory) > 0;
    // Heavy factories are upgraded from half the price on; the loop at the end wants the full
    // price and 1000 to spare.
    if (tanks && !savings && side.upgradeSlot.type < 0)
        for (const game::BuildOption& option : world.upgradableBuildings(me))
            if (world.buildingTemplate(option.type).buildingClass == kHeavyFactory &&
                money() > option.price / 2)
                world.orderUpgrade(me, option.group);
    std::ranges::sort(best, std::greater(), [&](int type) { return world.unitTemplate(type).cost; });
    int left = money();
    for (const int type : best) {
        const int cost = world.unitCost(type, me);
        // left may fall below zero, since half the cost is enough. With 1500 and costs of 900, 700
        // and 100, the first two are ordered, left is -100 and the third ends the round. The list
        // runs from dear to cheap, so soldiers come last.
        if (left < cost / 2 || (tanks && cost < 300 && left < 1200)) break;
        left -= cost;
        world.orderBuildUnit(me, type);
    }
    for (const game::BuildOption& option : world.upgradableBuildings(me))
        if (money() > option.price + 1000 && side.upgradeSlot.type < 0 && !savings) {
            world.orderUpgrade(me, option.group);
            break;
        }
}

void Commander::attackMove(const game::Unit& unit, PathPoint to) {
    world.orderAttackMove(me, static_cast<int>(unit.slot), to.x, to.y);
}

// The army passes from Gathering to Marching to Storming, and back to Gathering when a strike
// fails. The phase is settled first, then each free unit gets an order that suits it.
void Commander::lead() {
    if (army.empty()) return;
    // Whoever comes close to the base is met by all who are near.
    const game::Unit* intruder = nullptr;
    int nearest = 17;
    forEnemies(world, me, [&](game::Side& enemy) {
        for (const game::Unit& unit : game::liveUnits(enemy)) {
            // An intruder is an armed enemy within 16 cells of home or 12 of front, as the
            // distance from front counts 4 more.
            const int away = std::min(distance(placeOf(unit), home), distance(placeOf(unit), front) + 4);
            if (!fights(world, unit) || away >= nearest) continue;
            nearest = away;
            intruder = &unit;
        }
    });
    // The army list holds living units, so striking is what the strike force is still worth, and
    // arrived the part of it that is within 7 cells of outpost.
    int striking = 0, arrived = 0;
    for (const game::Unit* unit : army) {
        if (!strikes(*unit)) continue;
        striking += world.templateOf(*unit).cost;
        if (distance(placeOf(*unit), outpost) < 8) arrived += world.templateOf(*unit).cost;
    }
    if (phase == Gathering && !savings &&
        (strength > resistance * (12 + 5 * failures) / 10 + 1500 || army.size() > 80)) {
        // Each failure raises the bar: against a resistance of 4000 the first strike needs more
        // than 6300, the second more than 8300. Everybody goes, and launched keeps their worth to
        // measure losses by.
        phase = Marching;
        marchingSince = world.ticks;
        strike.clear();
        for (const game::Unit* unit : army) strike.push_back(unit->slot);
        launched = strength;
    } else if (phase == Marching && (arrived * 10 > striking * 8 || world.ticks > marchingSince + 3000)) {
        // More than 80 percent by cost at the outpost is enough, and after 3000 ticks it starts
        // anyway, so that stragglers cannot hold it up forever.
        phase = Storming;
    } else if (phase != Gathering && striking * 3 < launched && strength < resistance) {
        // Given up when less than a third of the launched worth is left and the whole army is
        // weaker than the enemy. Cleared from the list, the survivors go back to guarding front.
        phase = Gathering;
        strike.clear();
        ++failures;
    }
    // At more than twice the enemy's worth, those trained since the start join in as well.
    if (phase == Storming && strength > 2 * resistance)
        for (const game::Unit* unit : army)
            if (!strikes(*unit)) strike.push_back(unit->slot);

    for (const game::Unit* unit : army) {
        const PathPoint at = placeOf(*unit);
        if (!isFree(*unit)) continue;
        if (strikes(*unit)) {
            if (phase == Storming)
                storm(*unit);
            else if (distance(at, outpost) > 5)
                attackMove(*unit, outpost);
        } else if (intruder && distance(at, home) < 24) {
            // Those of the strike force are handled above and do not turn back for an intruder.
            attackMove(*unit, placeOf(*intruder));
        } else if (distance(at, front) > 5) {
            attackMove(*unit, front);
        }
    }
}

// The nearest building, and when none is left, whoever is still there.
void Commander::storm(const game::Unit& unit) {
    const PathPoint at = placeOf(unit);
    const game::Building* target = nullptr;
    const game::Unit* prey = nullptr;
    int building = INT32_MAX, hunted = INT32_MAX;
    forEnemies(world, me, [&](game::Side& enemy) {
        for (const game::Building& b : game::liveBuildings(enemy)) {
            // Walls are passed over, or the strike would stop at them and leave the base behind
            // standing.
            if (world.classOf(b) == buildingclass::Wall || distance(placeOf(b), at) >= building) continue;
            building = distance(placeOf(b), at);
            target = &b;
        }
        for (const game::Unit& u : game::liveUnits(enemy)) {
            if (!onGround(world, u) || distance(placeOf(u), at) >= hunted) continue;
            hunted = distance(placeOf(u), at);
            prey = &u;
        }
    });
    const int slot = static_cast<int>(unit.slot);
    // Farther than 7 cells off it approaches by attack move; once free again and near enough, it
    // is told to attack the building itself.
    if (target && building > 7)
        attackMove(unit, placeOf(*target));
    else if (target)
        world.orderAttackBuilding(me, slot, static_cast<int>(target->side), static_cast<int>(target->slot));
    else if (prey)
        world.orderAttackUnit(me, slot, static_cast<int>(prey->side), static_cast<int>(prey->slot));
}

// Every 100 ticks it sells all buildings and sends every unit on the ground, armed or not, to the
// cell of the nearest armed enemy by a plain move. The repeat follows enemies that have moved on.
void squander(game::World& world) {
    if (world.ticks % 100 != 0) return;
    const int me = world.localSide;
    game::Side& side = world.sides[me];
    // A building already being sold gets no second order.
    for (const game::Building& building : game::liveBuildings(side))
        if (!(building.flags & game::building::Selling))
            world.orderSellBuilding(me, static_cast<int>(building.slot));
    for (const game::Unit& unit : game::liveUnits(side)) {
        if (!onGround(world, unit)) continue;
        int nearest = INT32_MAX;
        PathPoint to{};
        forEnemies(world, me, [&](game::Side& enemy) {
            for (const game::Unit& other : game::liveUnits(enemy)) {
                if (!fights(world, other) || distance(placeOf(other), placeOf(unit)) >= nearest) continue;
                nearest = distance(placeOf(other), placeOf(unit));
                to = placeOf(other);
            }
        });
        // Without an armed enemy there is nowhere to go, and the unit stays.
        if (nearest != INT32_MAX) world.orderMove(me, static_cast<int>(unit.slot), to.x, to.y);
    }
}

} // namespace vyr::platform
