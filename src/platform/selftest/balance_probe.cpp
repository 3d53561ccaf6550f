// Plays a mission without a window, with a simple player in charge of the player's side, to show how hard
// the mission is and when it strikes.
#include "formats/data/names.h"
#include "game/world/world.h"
#include "platform/selftest/balance_report.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <map>

namespace vyr::platform {

namespace {

using game::Building;
using game::BuildOption;
using game::Unit;
using game::UnitState;
using game::World;
namespace names = formats::names;

// The order is fixed: the report takes the pilot's name from a table by this number, and asks for
// places 3 and 4 to print what Hold and Build did.
enum Pilot { Idle, Ai, Rush, Hold, Build };

// The square of the distance, without a root, as it is only compared. The differences are widened
// before they are multiplied, so large ones do not overflow an int.
long long distance2(int x0, int y0, int x1, int y1) {
    const long long dx = x0 - x1, dy = y0 - y1;
    return dx * dx + dy * dy;
}

// Plays the local side through the orders the world offers. It keeps references to the world and
// the options, so both must outlive it; between calls it remembers only its tally and the number
// of failed placements.
class ProbePilot {
public:
    ProbePilot(World& played, const ProbeOptions& asked)
        : world(played), options(asked), me(played.localSide),
          side(played.sides[static_cast<std::size_t>(me)]) {}

    void play(int tick); // before the tick with this number
    void regroup();
    PilotTally tally;

private:
    struct Counted {
        std::map<std::string_view, int> buildings; // by name
        // Stays at -1 while there is no live building; build() leaves before it would be used.
        int x = -1, y = -1;                        // the cell that new ones stand around
    };
    Counted count() const;
    void build();
    void place(int type, const Counted& base);
    bool orderNext(const Counted& base, int money); // false: there is nothing left to build
    void orderSilo(int money);
    void orderUnits(int money);
    void assault();
    void strike();
    void buy();
    bool awaitsOrders(const Unit& unit) const {
        return unit.state != UnitState::Dead && isArmed(world, unit) && !(unit.flags & game::unit::OffMap);
    }

    World& world;
    const ProbeOptions& options;
    int me;
    game::Side& side;
    int failures = 0;
};

bool isResting(const Unit& unit) {
    return unit.state == UnitState::Idle || unit.state == UnitState::Guarding;
}

// The jobs fall on different ticks, so they do not act on the same state at once: assault at 0,
// 50, 100, building at 10, 60, 110, strikes at 30, 80, 130. The times set for assault and strike
// hold for every pilot, even an idle one.
void ProbePilot::play(int tick) {
    const bool acts = tick >= options.pilotFrom;
    if (options.pilot == Build && tick % 50 == 10 && acts) build();
    if (tick % 50 == 0 &&
        ((options.pilot == Rush && acts) || (options.assaultFrom > 0 && tick >= options.assaultFrom)))
        assault();
    if (options.pilot == Hold && tick % 100 == 20 && acts) buy();
    if (tick % 50 == 30 && tick >= options.strikeFrom && canBeStruck(options.strikeSide, me)) strike();
    // Comes five ticks after buy(): what is picked at tick 120 is ordered at 125. Without this
    // step the picks would stay picks.
    if (options.pilot == Hold && tick % 100 == 25 && world.starportPickedTotal(me) > 0)
        world.orderStarportPurchase(me);
}

// ---------------------------------------------------------------------------------------------------
// Building

ProbePilot::Counted ProbePilot::count() const {
    Counted base;
    for (const Building& building : liveBuildings(side)) {
        if (building.state == UnitState::Dead) continue;
        // An empty map means this is the first live building, and the cell next to its own becomes
        // the centre for new ones.
        if (base.buildings.empty()) {
            base.x = building.cellX + 1;
            base.y = building.cellY + 1;
        }
        ++base.buildings[world.templates().buildingArtName(static_cast<int>(building.type))];
    }
    return base;
}

// Handles one building at a time: a finished one is placed, one in work is waited for, and only an
// empty queue gets a new order. Once the limit is reached, only silos are ordered. Without a
// refinery there are no units.
void ProbePilot::build() {
    const Counted base = count();
    if (base.buildings.empty()) return;
    const int money = world.credits(me);
    const game::QueueState queue = world.buildingQueue(me);
    // Also true when the next building is still too dear. Units are then ordered only from 900
    // credits up instead of 300, so that the sum can grow.
    bool wanted = false;
    if (queue.active) {
        if (queue.ready) place(queue.type, base);
    } else if (options.buildLimit < 0 || tally.placed < options.buildLimit) {
        wanted = orderNext(base, money);
    } else {
        orderSilo(money);
    }
    // Money for the next building comes first.
    if (base.buildings.contains(names::kRefineryType) && money >= (queue.active || wanted ? 900 : 300))
        orderUnits(money);
}

// Tries the cells up to 14 away in both directions, cut off at the map's edges, and takes the
// nearest one that the world allows. Of equally near cells the first wins, the one with the
// smaller y and then the smaller x.
void ProbePilot::place(int type, const Counted& base) {
    constexpr int kReach = 14;
    long long nearest = LLONG_MAX;
    int bestX = -1, bestY = -1;
    for (int y = std::max(base.y - kReach, 0); y <= std::min(base.y + kReach, world.height - 1); ++y) {
        for (int x = std::max(base.x - kReach, 0); x <= std::min(base.x + kReach, world.width - 1); ++x) {
            const long long away = distance2(x, y, base.x, base.y);
            // The distance is compared first, so the world is asked only about cells that would be
            // an improvement.
            if (away >= nearest || !world.canPlaceBuilding(me, type, x, y, nullptr)) continue;
            nearest = away;
            bestX = x;
            bestY = y;
        }
    }
    // A refused order counts as a failure too. The message comes with the 1st failure, the 201st
    // and so on; build() tries again 50 ticks later.
    if (bestX >= 0 && world.orderPlaceBuilding(me, type, bestX, bestY))
        ++tally.placed;
    else if (failures++ % 200 == 0)
        std::fprintf(stderr, "probe: pilot build finds no place for building type %d\n", type);
}

bool ProbePilot::orderNext(const Counted& base, int money) {
    const std::vector<BuildOption> buildable = world.buildableBuildings(me);
    // How many of each name the order has asked for so far. When a name stands there for the
    // second time, one such building is no longer enough.
    std::map<std::string_view, int> due;
    for (const std::string_view name : names::kProbeOrder) {
        const int needed = ++due[name];
        const auto have = base.buildings.find(name);
        if (have != base.buildings.end() && have->second >= needed) continue;
        const auto option = std::ranges::find_if(buildable, [&](const BuildOption& each) {
            return world.templates().buildingArtName(each.type) == name;
        });
        // What cannot be built yet is passed over, and a later entry may come first. So false can
        // also mean that nothing missing is on offer.
        if (option == buildable.end()) continue;
        // The price may exceed the money by 200: with 500 credits a building for 700 is ordered,
        // one for 701 is waited for. The answer is true in both cases.
        if (option->price <= money + 200) world.orderBuildBuilding(me, option->type);
        return true;
    }
    return false;
}

void ProbePilot::orderSilo(int money) {
    // Waits until the store is nearly full: with room for 1000, from 950 on. A side without any
    // storage gets no silo.
    if (side.storage <= 0 || side.spice < side.storage - 50) return;
    for (const BuildOption& option : world.buildableBuildings(me)) {
        if (world.templates().buildingArtName(option.type) != names::kSilo || option.price > money) continue;
        world.orderBuildBuilding(me, option.type);
        return;
    }
}

// Stops once 30 armed units are alive. Below that, one call may order several, one for each type
// whose queue is idle, the dearest first.
void ProbePilot::orderUnits(int money) {
    constexpr int kMostArmed = 29;
    int armed = 0;
    for (const Unit& unit : liveUnits(side)) armed += unit.state != UnitState::Dead && isArmed(world, unit);
    if (armed > kMostArmed) return;
    std::vector<BuildOption> units = world.buildableUnits(me);
    std::ranges::stable_sort(units, std::greater{}, &BuildOption::price);
    for (const BuildOption& option : units) {
        // Trikes are left out as soon as more than two types are on offer, whether or not the
        // others are armed.
        if (world.unitTemplate(option.type).primaryWeapon == -1 || option.price > money ||
            (units.size() > 2 && world.templates().unitArtName(option.type) == names::kTrike) ||
            world.unitQueueFor(me, option.type).active)
            continue;
        tally.ordered += world.orderBuildUnit(me, option.type);
    }
}

// Spends what is there on the dearest armed units of the starport, six at a time.
void ProbePilot::buy() {
    constexpr int kMostPicked = 6;
    if (!world.starportOpen(me) || world.starportBusy(me) || side.purchaseOrdered) return;
    std::vector<game::StarportOption> offers = world.starportUnits(me);
    // The type is checked first, because a negative one must not reach unitTemplate.
    std::erase_if(offers, [&](const game::StarportOption& offer) {
        return offer.type < 0 || offer.stock <= 0 || world.unitTemplate(offer.type).primaryWeapon == -1;
    });
    // True for a type whose army value is not its cost. Armies count such a unit differently from
    // what its template says, and it is bought before all others.
    const auto underpriced = [&](const game::StarportOption& offer) {
        return armyValue(world, offer.type) != world.unitTemplate(offer.type).cost;
    };
    // Two groups, the underpriced first, and in each the dearer first. Offers of equal price keep
    // the order of the starport.
    std::ranges::stable_sort(offers, [&](const auto& a, const auto& b) {
        return underpriced(a) != underpriced(b) ? underpriced(a) : a.price > b.price;
    });
    // Starts with what is already picked, so a basket left from an earlier call is filled up to
    // six and no further.
    int money = world.credits(me), picked = static_cast<int>(world.starportPickedTotal(me));
    for (const game::StarportOption& offer : offers) {
        for (int count = 0; count < offer.stock && picked < kMostPicked; ++count) {
            // Ends only this offer; a cheaper one may still fit. With 900 credits and a first
            // price of 400, two are picked and 100 credits go on to the next offers.
            if (offer.price > money || !world.orderStarportPick(me, offer.type)) break;
            money -= offer.price;
            tally.spent += offer.price;
            ++tally.bought;
            ++picked;
        }
    }
}

// ---------------------------------------------------------------------------------------------------
// Fighting

struct Target {
    // A slot of -1 means that nothing has been considered yet; the largest distance lets the first
    // object win.
    int side = -1, slot = -1;
    long long away = LLONG_MAX;

    // Only a strictly smaller distance replaces the target, so of equally near ones the first
    // stays.
    template<class Object> void consider(const Unit& from, const Object& object, int owner) {
        const long long distance = distance2(from.cellX, from.cellY, object.cellX, object.cellY);
        if (distance < away) *this = {owner, static_cast<int>(object.slot), distance};
    }
};

// Everybody attacks what is nearest.
void ProbePilot::assault() {
    // Six cells, squared. An enemy 4 and 4 cells away gives 32 and is close, one 5 and 4 away
    // gives 41 and is not.
    constexpr long long kClose2 = 36;
    for (const Unit& unit : liveUnits(side)) {
        // Units on the move or attacking a building are looked at as well, so that they can turn
        // on an enemy close by.
        if (!awaitsOrders(unit) ||
            !(isResting(unit) || unit.state == UnitState::AttackBuilding || unit.state == UnitState::Moving))
            continue;
        Target nearestBuilding, nearestUnit;
        for (int s = 0; s < game::kSides; ++s) {
            if (!isEnemy(world, me, s)) continue;
            const game::Side& enemy = world.sides[static_cast<std::size_t>(s)];
            for (const Building& building : liveBuildings(enemy)) {
                if (building.state != UnitState::Dead && world.classOf(building) != game::buildingclass::Wall)
                    nearestBuilding.consider(unit, building, s);
            }
            for (const Unit& other : liveUnits(enemy)) {
                if (other.state != UnitState::Dead && !(other.flags & game::unit::OffMap) &&
                    world.kindOf(other) != game::kind::Worm)
                    nearestUnit.consider(unit, other, s);
            }
        }
        const int slot = static_cast<int>(unit.slot);
        // A close enemy unit comes before everything. Otherwise a resting unit goes for the
        // nearest building, and for a distant unit only when no building is left. A busy unit with
        // nobody close gets no order and carries on.
        if (nearestUnit.slot >= 0 &&
            (nearestUnit.away <= kClose2 || (isResting(unit) && nearestBuilding.slot < 0)))
            world.orderAttackUnit(me, slot, nearestUnit.side, nearestUnit.slot);
        else if (isResting(unit) && nearestBuilding.slot >= 0)
            world.orderAttackBuilding(me, slot, nearestBuilding.side, nearestBuilding.slot);
    }
}

// Sends resting armed units against the nearest unit of the chosen side, whatever the alliance
// says. Its buildings are not targets, and play() has checked that the side's number is valid.
void ProbePilot::strike() {
    const game::Side& struck = world.sides[static_cast<std::size_t>(options.strikeSide)];
    for (const Unit& unit : liveUnits(side)) {
        if (!awaitsOrders(unit) || !isResting(unit)) continue;
        Target target;
        for (const Unit& other : liveUnits(struck)) {
            if (other.state != UnitState::Dead && !(other.flags & game::unit::OffMap))
                target.consider(unit, other, options.strikeSide);
        }
        if (target.slot >= 0)
            world.orderAttackUnit(me, static_cast<int>(unit.slot), target.side, target.slot);
    }
}

// Back home, in rows of five below the first building.
void ProbePilot::regroup() {
    // Without a building there is no home, and the units stay where they are.
    const int first = side.first(game::SlotKind::Building);
    if (first < 0) return;
    const Building& home = side.buildings[static_cast<std::size_t>(first)];
    int k = 0;
    for (const Unit& unit : liveUnits(side)) {
        // The places run from 2 left to 2 right and from 3 to 5 below. Number 7 gets x + 0 and y +
        // 4; number 15 shares the place of number 0. Unarmed units use up a number too and leave a
        // gap.
        const int x = home.cellX + k % 5 - 2, y = home.cellY + k / 5 % 3 + 3;
        ++k;
        if (unit.state != UnitState::Dead && isArmed(world, unit))
            world.orderMove(me, static_cast<int>(unit.slot), x, y);
    }
}

} // namespace

int runBalanceProbe(const GameData& data, const ProbeOptions& options) {
    const int player = data.side & 7;
    // A copy, because the game data is constant and the Ai pilot changes a block of the mission
    // before the world is built from it.
    formats::MisFile mission = data.mission;
    if (options.pilot == Ai && static_cast<std::size_t>(player) < mission.aiBlocks.size())
        mission.aiBlocks[static_cast<std::size_t>(player)][1] = 1; // the computer plays
    World world(data.map, mission, data.tileAtr, data.tileData, rulesOf(data), player, -1,
                options.difficulty);
    // A seed of 0 leaves the world the one it has.
    if (options.seed != 0) world.seed = static_cast<std::uint32_t>(options.seed);

    BalanceReport report(data, world, options);
    ProbePilot pilot(world, options);
    // Before the first tick, so that the report has the opening state to compare with.
    report.begin();
    for (int tick = 1; tick <= options.ticks; ++tick) {
        pilot.play(tick);
        world.tick();
        world.messages.clear();
        // observe() has to stand first: it does the bookkeeping of each tick, and behind the other
        // condition it would be skipped until strikeFrom. The units go home when the struck side
        // has just lost its last one.
        if (report.observe() && tick >= options.strikeFrom) pilot.regroup();
        if (tick % 1000 == 0) report.row();
    }
    report.end(pilot.tally);
    return 0;
}

} // namespace vyr::platform
