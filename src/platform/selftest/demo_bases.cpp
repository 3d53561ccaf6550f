// Demo scenes of bases and buildings.
#include "platform/selftest/demo_stage.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <vector>

namespace vyr::platform {

using namespace names;
namespace cell = game::cell;
namespace building = game::building;
namespace buildingclass = game::buildingclass;

namespace {

constexpr int kRodededHouse = 3;

// The house that a side's buildings are to be of. The emperor's side is his in every way.
std::string chosenHouse(const DemoStage& on, int owner) {
    // Without the setting the house is Velantis. Both the imperial and the emperor's wish give
    // building names that begin with kImperial, and both also change the house of the side in the
    // world.
    const std::string house = demoSettingOr("VYR_VFX_DEMO_HOUSE", kVelantis);
    if (house != kImperial && house != kEmperor) return house;
    on.world.sides[DemoStage::at(owner)].house = kRodededHouse;
    return std::string(kImperial);
}

// --- A compact base ----------------------------------------------------------------------------------------

struct Spot {
    std::string_view name;
    int x, y;
};
// Offsets from a corner at fx - 5, fy - 4, which the units below share: the refinery at 0,4 goes
// to fx - 5, fy.
constexpr Spot kBase[] = {
    {kYard, 0, 0}, {kWindTrap, 4, 0}, {kBarracks, 7, 0}, {kRefinery, 0, 4}, {kWindTrap, 4, 4}};
constexpr Spot kBaseUnits[] = {{kMorvaskarTank, 7, 4}, {kMorvaskarTank, 9, 4}, {kSiegeTank, 11, 4},
                               {kMissileTank, 7, 6},   {kHarvester, 9, 6},     {kQuad, 11, 6},
                               {kMorvaskarTank, 8, 8}, {kDevastator, 10, 8}};

void base(const DemoStage& on) {
    if (on.t != 1) return;
    std::string house = demoSettingOr("VYR_VFX_DEMO_HOUSE", kMorvaskar);
    // chosenHouse is asked only for these two, because it falls back to Velantis while this scene
    // falls back to Morvaskar.
    if (house == kImperial || house == kEmperor) house = chosenHouse(on, 0);
    const int plain = on.building(kMorvaskarConcrete);
    if (isOne("VYR_VFX_DEMO_APRON")) {
        const int own = on.building(house + " " + std::string(kConcrete));
        // One slab on every second cell, 8 across and 6 down. A house without concrete of its own
        // gets the plain kind.
        for (int y = -6; y <= 4; y += 2)
            for (int x = -7; x <= 7; x += 2) on.addSlab(own < 0 ? plain : own, on.fx + x, on.fy + y);
    }
    for (const Spot& spot : kBase)
        on.placeBuilding(0, on.houseBuilding(house, spot.name), on.fx - 5 + spot.x, on.fy - 4 + spot.y,
                         kOnConcrete);
    // Six slabs for the parked units: the first tank of kBaseUnits, at 7,4, stands at fx + 2, fy,
    // where the first slab is laid, and the next five match the other slabs in the same way.
    for (int y = 0; y <= 2; y += 2)
        for (int x = 2; x <= 6; x += 2) on.addSlab(plain, on.fx + x, on.fy + y);
    on.applyHealthWish(0);
}

void baseWithUnits(const DemoStage& on) {
    base(on);
    // The return inside base only leaves base, so the tick has to be tested again here, or the
    // units would be added on every tick.
    if (on.t != 1) return;
    for (const Spot& spot : kBaseUnits) on.placeUnit(0, spot.name, on.fx - 5 + spot.x, on.fy - 4 + spot.y);
}

// --- Concrete, and a building on it ------------------------------------------------------------------------

void slabs(const DemoStage& on) {
    if (on.t != 1) return;
    const int concrete = on.building(kMorvaskarConcrete);
    for (int y = -2; y <= 0; y += 2)
        for (int x = -4; x <= 2; x += 2) on.addSlab(concrete, on.fx + x, on.fy + y);
}

// The slabs are laid at tick 1 and the building follows at tick 12, so the bare concrete can be
// seen first. A building name that isn't known leaves just the slabs.
void buildOnSlabs(const DemoStage& on, bool buildsUp) {
    slabs(on);
    if (on.t != 12) return;
    const int type = on.building(demoSettingOr("VYR_VFX_DEMO_BUILDING", kMorvaskarWindTrap));
    if (type < 0) return;
    const int slot = on.addBuilding(0, type, on.fx - 1, on.fy - 1, kOnConcrete);
    // This is all that sets the two scenes apart: with buildsUp the finished building is put back
    // into its building-up state, with the countdown at 0.
    if (game::Building* built = on.standing(0, slot); built && buildsUp) {
        built->flags |= building::BuildingUp;
        built->sellCountdown = 0;
    }
    SDL_Log("vfx demo: wind trap %d built on the slabs at tick %d", slot, on.t);
}

// Marks for craters, without any building: on sand, then on rock.
void craters(const DemoStage& on) {
    if (on.t != 1) return;
    // Each ground has its own count, so sand can't use up the marks meant for rock.
    for (const bool sand : {true, false}) {
        int made = 0;
        for (int y = -6; y <= 6; y += 2)
            for (int x = -8; x <= 6; x += 2) {
                game::Cell* ground = on.world.cellAt(on.fx + x, on.fy + y);
                // Cells off the map or already marked are passed over without using up a number.
                if (!ground || ground->mark != 0 || made == 15) continue;
                const game::u32 kind = ground->flags & (cell::Sand | cell::Buildable);
                // Sand needs only its own bit, whatever else is set; rock must be buildable and
                // not sand.
                if (sand ? (kind & cell::Sand) == 0 : kind != cell::Buildable) continue;
                // The marks run 17, 33 and so on up to 16 * 15 + 1 = 241. A sixteenth would be 257
                // and no longer fit into the byte, hence the stop at 15.
                ground->mark = static_cast<game::u8>(16 * ++made + 1);
            }
    }
}

// --- Buildings at work -------------------------------------------------------------------------------------

void harvest(const DemoStage& on) {
    // Static, because the scene runs anew on each tick and must find the harvesters of tick 1
    // again at tick 3.
    static std::array<int, 2> harvesters{-1, -1};
    const std::array<std::pair<int, int>, 2> spots{{{on.fx - 2, on.fy}, {on.fx + 1, on.fy + 1}}};
    for (std::size_t i = 0; i < 2; ++i) {
        const auto [x, y] = spots[i];
        if (on.t == 1) harvesters[i] = on.addUnit(on.side, kHarvester, x, y);
        // The order names the very cell on which the harvester was placed.
        if (on.t == 3 && on.living(on.side, harvesters[i])) on.world.orderMove(on.side, harvesters[i], x, y);
    }
    if (on.t == 1) on.addBuilding(on.side, kMorvaskarRefinery, on.fx + 4, on.fy - 2, kOnBareGround);
}

void yardAndSilo(const DemoStage& on) {
    static int yard = -1;
    if (on.t == 1) {
        const std::string house = demoSettingOr("VYR_VFX_DEMO_HOUSE", kVelantis);
        const auto add = [&](std::string_view name, int x) {
            return on.addBuilding(on.side, on.houseBuilding(house, name), on.fx + x, on.fy - 1, kOnConcrete);
        };
        yard = add(kYard, -5);
        add(kOutpost, -1);
        add(kSilo, 3);
    }
    // The yard's slot is kept from tick 1; if the yard is gone or was never placed, nothing is
    // flagged. WorksOnce has to be set again for each further run.
    if (game::Building* working = on.standing(on.side, yard); working && on.every(200, 20))
        working->flags |= building::WorksOnce;
    on.cycleSpice();
}

// One of the starport's offers that is in stock; -1: none.
int stockedOffer(const DemoStage& on) {
    const game::Side& own = on.world.sides[DemoStage::at(on.side)];
    // The stock is indexed by unit type, so the range must be tested before it is read. The first
    // offer in list order with at least one in stock wins.
    for (const int type : own.starportOffer)
        if (type >= 0 && type < game::kUnitTypes && own.starportStock[DemoStage::at(type)] >= 1) return type;
    return -1;
}

void starport(const DemoStage& on) {
    // A side whose starport is already open keeps using it, and no second one is added.
    if (on.t == 1 && !on.world.starportOpen(on.side))
        on.addBuilding(on.side, on.houseBuilding(demoSettingOr("VYR_VFX_DEMO_HOUSE", kVelantis), kStarport),
                       on.fx, on.fy, kStandingStill);
    if (on.t == 600)
        if (const int type = stockedOffer(on); type >= 0) on.world.orderStarportPick(on.side, type);
    // Comes 240 ticks after the pick, and is ordered even if nothing was in stock to be picked.
    if (on.t == 840) on.world.orderStarportPurchase(on.side);
}

// Everything that comes out of a building, without end.
void exits(const DemoStage& on) {
    // The slots outlive the call, since the later ticks need to find the starport and the repair
    // pad again.
    static int port = -1, pad = -1;
    const int cx = on.fx + demoNumber("VYR_VFX_DEMO_DX"), cy = on.fy + demoNumber("VYR_VFX_DEMO_DY");
    game::World& world = on.world;
    game::Side& own = world.sides[DemoStage::at(on.side)];
    if (on.t == 1) {
        const std::string house = chosenHouse(on, on.side);
        world.orderCheatInstantBuild(on.side, true);
        world.orderCheatSetCredits(on.side, 100000);
        world.orderCheatTechLevel(on.side, 9);
        int x = cx - 11;
        for (const std::string_view name : {kBarracks, kLightFactory, kHeavyFactory, kStarport}) {
            const int type = on.houseBuilding(house, name);
            // A building that the house doesn't have takes up no room in the row.
            if (type < 0) continue;
            const int slot = on.addBuilding(on.side, type, x, cy - 3, kStandingStill);
            if (name == kStarport) port = slot;
            // Leaves two free columns between neighbours: after a building 3 cells wide at cx - 11
            // the next one starts at cx - 6.
            x += on.cellsWide(type) + 2;
        }
        pad = on.addBuilding(on.side, on.houseBuilding(house, kRepairPad), x, cy - 2, kStandingStill);
        for (int k = 0; k < 6; ++k)
            on.addBuilding(on.side, on.houseBuilding(house, kWindTrap), cx - 9 + 2 * k, cy + 6,
                           kStandingStill);
        on.addUnit(on.side, kMcv, cx - 1, cy + 2);
        on.applyHealthWish(on.side);
    }
    if (game::Building* open = on.standing(on.side, port); open && on.every(200, 100))
        open->flags |= building::WorksOnce;
    // Shortens the wait for pending deliveries to at most 40 ticks. At tick 500 one due at 900
    // moves to 540, and one due at 510 stays. As this runs every tick, the minimum also keeps the
    // new date from sliding along with the clock.
    for (game::Delivery& delivery : own.deliveries)
        if (delivery.active == 1 && !delivery.launched && delivery.method == 2)
            delivery.tick = std::min(delivery.tick, on.t + 40);
    // The slot of the vehicle placed at tick 1 wasn't kept, so it is found by type; any other of
    // that type on this side is deployed too.
    if (on.t == 40)
        for (const game::Unit& unit : liveUnits(own))
            if (static_cast<int>(unit.type) == on.unit(kMcv))
                world.orderDeploy(on.side, static_cast<int>(unit.slot));
    if (on.every(120, 20)) {
        for (const std::string_view name :
             {kLightInfantry, kTrike, kVelantisTank, kMorvaskarTank, kIlvarTank})
            if (const int type = on.unit(name); type >= 0) world.orderBuildUnit(on.side, type);
        const int quad = on.unit(kQuad);
        // A quad is preferred while the starport has one, then the first offer in stock. If there
        // is neither, the quad is picked all the same.
        int wanted = quad >= 0 && own.starportStock[DemoStage::at(quad)] != 0 ? quad : stockedOffer(on);
        if (wanted < 0) wanted = quad;
        if (wanted >= 0) world.orderStarportPick(on.side, wanted);
        // Without a pad no quad is added, so damaged ones don't pile up with nowhere to go.
        if (on.standing(on.side, pad)) {
            const int slot = on.addUnit(on.side, quad, cx + 4, cy + 3);
            if (game::Unit* broken = on.living(on.side, slot)) {
                broken->health = 20;
                world.orderRepairUnit(on.side, slot, pad);
            }
        }
    }
    // The offset is one more than that of the picks above, so the purchase comes a tick after
    // them.
    if (on.every(120, 21)) world.orderStarportPurchase(on.side);
}

// --- Every shape a wall can take ---------------------------------------------------------------------------

void walls(const DemoStage& on) {
    constexpr std::pair<int, int> kWhole[] = {
        {-7, -4}, {-5, -4}, {-4, -4}, {-3, -4}, {-2, -4},                            // a row with a gap
        {1, -5},  {1, -4},  {1, -3},  {1, -2},                                       // a column
        {-7, 0},  {-6, 0},  {-5, 0},  {-4, 0},  {-7, 1},  {-4, 1}, {-7, 2}, {-4, 2}, // a square
        {-7, 3},  {-6, 3},  {-5, 3},  {-4, 3},                                       //
        {2, 0},   {1, 1},   {2, 1},   {3, 1},   {2, 2}};                             // a cross
    // A T and a corner, kept apart from the whole walls so that damage shows on joined pieces.
    constexpr std::pair<int, int> kDamaged[] = {{5, -1}, {6, -1}, {7, -1}, {6, 0},
                                                {6, 1},  {5, 3},  {6, 3},  {6, 4}};
    if (on.t != 1) return;
    const int type = on.houseBuilding(demoSettingOr("VYR_VFX_DEMO_HOUSE", kVelantis), kWall);
    for (const auto& [x, y] : kWhole) on.addBuilding(on.side, type, on.fx + x, on.fy + y, kStandingStill);
    for (const auto& [x, y] : kDamaged) {
        const int slot = on.addBuilding(on.side, type, on.fx + x, on.fy + y, kStandingStill);
        // A third of full health, rounded down: 100 gives 33.
        if (game::Building* wall = on.standing(on.side, slot))
            wall->health = static_cast<int>(on.world.buildingTemplate(type).maxHealth) / 3;
    }
}

// --- All buildings of a house ------------------------------------------------------------------------------

bool belongsTo(std::string_view name, const std::string& house) {
    if (name.contains(kConcrete) || name.contains(kWall)) return false;
    // The space makes the house a whole word, so a longer word that merely begins with its name
    // doesn't match.
    const auto starts = [&](std::string_view word) { return name.starts_with(std::string(word) + " "); };
    // Takes the house's own buildings and those that carry no house's name; those of the other
    // houses drop out.
    return starts(house) || std::ranges::none_of(kHouses, starts);
}

// Units on every cell of a building that it leaves open.
void parkUnits(const DemoStage& on, int type, int x, int y, const std::string& house) {
    // Runs on from building to building, so the three kinds keep alternating even where a building
    // leaves only one cell open.
    static std::size_t turn = 0;
    const std::array<std::string, 3> kinds{house + " " + std::string(kCombatTank), std::string(kTrike),
                                           std::string(kLightInfantry)};
    const auto& traits = on.world.buildingTemplate(type);
    // The masks describe 4 by 4 cells, row by row from the lowest bit: bit 6 is column 2 of row 1.
    // A cell is open if it is in the placement mask but not in the occupied one.
    for (int bit = 0; bit < 16; ++bit)
        if ((traits.placementMask & ~traits.occupiedMask) >> bit & 1)
            on.addUnit(on.side, kinds[turn++ % 3], x + bit % 4, y + bit / 4);
}

void addAllBuildings(const DemoStage& on, int left, int top) {
    // In the layout that parkUnits reads, the lowest digit 2 is column 1 of the top row, and each
    // 7 is columns 0 to 2 of a row below.
    constexpr game::u32 kOnlyMiddleOnTop = 0x7772;
    const std::string house = demoSettingOr("VYR_VFX_DEMO_HOUSE", kVelantis);
    const int silo = on.houseBuilding(house, kSilo);
    int x = left - 8, y = top - 5, rowHeight = 0;
    for (int type = 0; type < on.world.buildingTypeCount(); ++type) {
        const std::string name(on.world.templates().buildingName(type));
        if (!belongsTo(name, house)) continue;
        const int w = on.cellsWide(type), h = on.cellsHigh(type);
        // Rows are 16 cells wide. At x = left + 6 a building 3 wide would end at left + 9, so it
        // opens a new row. That row starts below the tallest building of the last one, and its own
        // height starts with this building's.
        if (x + w > left + 8) {
            y += std::exchange(rowHeight, h);
            x = left - 8;
        }
        const int slot = on.addBuilding(on.side, type, x, y, kStandingStill);
        SDL_Log("allbuildings: %s at %d,%d (%dx%d) -> %d", name.c_str(), x, y, w, h, slot);
        // Such a building leaves both top corners free, columns 0 and 2, and a silo goes into
        // each.
        if (h == 4 && (on.world.buildingTemplate(type).placementMask & 0xffff) == kOnlyMiddleOnTop) {
            on.addBuilding(on.side, silo, x, y, kStandingStill);
            on.addBuilding(on.side, silo, x + 2, y, kStandingStill);
        }
        if (slot >= 0 && isOne("VYR_VFX_DEMO_PARK")) parkUnits(on, type, x, y, house);
        x += w;
        rowHeight = std::max(rowHeight, h);
    }
    // The extra wind traps go below the last row, so y and rowHeight must still hold that row's
    // values.
    for (int k = 0; k < demoNumber("VYR_VFX_DEMO_POWER"); ++k)
        on.addBuilding(on.side, on.houseBuilding(house, kWindTrap), left - 8 + 2 * k, y + rowHeight,
                       kStandingStill);
    on.applyHealthWish(on.side);
}

void allBuildings(const DemoStage& on) {
    const int left = on.fx + demoNumber("VYR_VFX_DEMO_DX"), top = on.fy + demoNumber("VYR_VFX_DEMO_DY");
    if (on.t == 1) addAllBuildings(on, left, top);
    if (isOne("VYR_VFX_DEMO_WORK")) {
        for (game::Building& each : liveBuildings(on.world.sides[DemoStage::at(on.side)])) {
            const int kind = on.world.classOf(each);
            if (kind == buildingclass::ConstructionYard || kind == buildingclass::RepairPad ||
                kind == buildingclass::Starport || kind == buildingclass::MissilePalace) {
                // These kinds get a single run at intervals, while the branch below holds its
                // buildings in production on every tick. That branch goes by the numeric order of
                // the classes, so renumbering them changes which buildings it takes.
                if (on.every(90, 10)) each.flags |= building::WorksOnce;
            } else if (kind > buildingclass::RepairPad) {
                each.flags |= building::Producing;
            }
        }
        on.cycleSpice();
    }
    if (on.t <= 399 && on.every(30, 2) && !isOne("VYR_VFX_DEMO_PARK")) {
        // Trikes and infantry take turns, and the lane changes after every two units. Tick 92
        // gives k = 3, a trike at top + 1; tick 122 gives k = 4, infantry at top - 3.
        const int k = on.t / 30, y = k / 2 % 2 == 0 ? top - 3 : top + 1;
        const int slot = on.addUnit(on.side, k % 2 ? kTrike : kLightInfantry, left - 9, y);
        // If the far end of the lane is off the map, the unit gets no order and stays where it was
        // added.
        if (slot >= 0 && on.world.onMap(left + 9, y)) on.world.orderMove(on.side, slot, left + 9, y);
    }
}

void factories(const DemoStage& on) {
    static std::vector<int> made;
    if (on.t == 1) {
        // Here the house setting chooses the kind of factory: "light" gives the light ones, and
        // anything else, or nothing, the heavy ones.
        const bool light = demoSetting("VYR_VFX_DEMO_HOUSE") == "light";
        // The explicit span gives both branches one type, to which the other list then converts.
        const std::span<const std::string_view> row =
            light ? std::span<const std::string_view>(kLightFactories) : kHeavyFactories;
        int x = on.fx - (light ? 10 : 8) + demoNumber("VYR_VFX_DEMO_DX");
        for (const std::string_view name : row) {
            const int type = on.building(name);
            if (type < 0) continue;
            // Only factories that were really placed are remembered, but the row moves on by the
            // width either way.
            if (const int slot = on.addBuilding(on.side, type, x, on.fy - 2, kStandingStill); slot >= 0)
                made.push_back(slot);
            x += on.cellsWide(type);
        }
        for (int k = 0; k < demoNumber("VYR_VFX_DEMO_POWER"); ++k)
            on.addBuilding(on.side, kMorvaskarWindTrap, on.fx - 12 + 2 * k, on.fy + 5, kStandingStill);
    }
    // Set on every tick, so production goes on even if the flag is cleared in between. Factories
    // that no longer stand are skipped.
    for (const int slot : made)
        if (game::Building* factory = on.standing(on.side, slot)) factory->flags |= building::Producing;
}

// The lambdas fix buildsUp, so that both slab scenes fit the form of the others, which take only
// the stage.
constexpr DemoScene kScenes[] = {{"base", base},
                                 {"base-units", baseWithUnits},
                                 {"slabs", slabs},
                                 {"slabs-built", [](const DemoStage& on) { buildOnSlabs(on, false); }},
                                 {"slabs-buildup", [](const DemoStage& on) { buildOnSlabs(on, true); }},
                                 {"craters", craters},
                                 {"harvest", harvest},
                                 {"buildings", yardAndSilo},
                                 {"starport", starport},
                                 {"exits", exits},
                                 {"walls", walls},
                                 {"allbuildings", allBuildings},
                                 {"factories", factories}};

} // namespace

// The table has static storage, so the span stays valid for as long as the program runs.
std::span<const DemoScene> baseScenes() {
    return kScenes;
}

} // namespace vyr::platform
