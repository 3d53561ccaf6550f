// Demo scenes of weapons, damage and battles.
#include "platform/selftest/demo_stage.h"
#include "platform/selftest/demo_world.h"
#include "platform/selftest/selftest.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <vector>

namespace vyr::platform {

using namespace names;
using game::UnitState;

namespace {

// A building or unit name with its tile offset from a scene's centre. The tables of spots stay
// independent of where on the map the scene is played.
struct Spot {
    std::string_view name;
    int x, y;
};

// The missile, again and again.
void missile(const DemoStage& on) {
    // The palace and its two wind traps go up on tick 1; later ticks only refill the missile and
    // fire it.
    game::World& world = on.world;
    if (on.t == 1) {
        constexpr BuildingKind kReady{true, true, true};
        on.addBuilding(on.side, kMorvaskarPalace, on.fx - 2, on.fy - 1, kReady);
        on.addBuilding(on.side, kMorvaskarWindTrap, on.fx - 6, on.fy - 2, kReady);
        on.addBuilding(on.side, kMorvaskarWindTrap, on.fx - 6, on.fy + 1, kReady);
        // An unset setting reads as an empty string, which does not start with '0', so the map is
        // revealed unless the setting begins with 0.
        if (!demoSetting("VYR_VFX_DEMO_REVEAL").starts_with('0')) world.orderCheatRevealMap(-1);
    }
    if (!on.every(240, 10)) return;
    // The setting gives an absolute map tile as "x,y". Without two readable numbers the missile
    // flies to the tile six to the right of the scene's centre.
    const auto [x, y] = demoCell("VYR_VFX_DEMO_TARGET").value_or(std::pair{on.fx + 6, on.fy});
    auto& slots = world.sides[DemoStage::at(on.side)].unitSlots;
    // A slot with a negative type is unused. Turning one into a finished missile before each
    // launch spares the scene the building time. If no slot is free, the launch order below is
    // still given, with whatever the side has.
    if (const auto free = std::ranges::find_if(slots, [](const auto& slot) { return slot.type < 0; });
        free != slots.end()) {
        free->type = world.special(game::Special::MissileType);
        free->progress = game::kProgressDone;
    }
    world.orderSpecialWeapon(on.side, game::kind::Missile, x, y);
    SDL_Log("vfx demo: Zaziv Uvur launched at tick %d towards %d,%d", on.t, x, y);
}

// The four crates of tick 1 cover the bloom types side by side, and later a large one is dropped
// at changing places. placeCrate may shift a crate by up to three tiles right and two down to find
// free sand, so the offsets are only starting points.
void bloom(const DemoStage& on) {
    using game::CrateType;
    if (on.t == 1) {
        on.placeCrate(on.fx - 6, on.fy - 1, 5000, CrateType::BloomSeed);
        on.placeCrate(on.fx - 4, on.fy - 1, 5000, CrateType::BloomSmall);
        on.placeCrate(on.fx - 2, on.fy - 1, 30, CrateType::BloomMedium);
        on.placeCrate(on.fx, on.fy - 1, 60, CrateType::BloomLarge);
    }
    // The quotient picks one of four columns three tiles apart. At tick 300 it is 2, so the offset
    // is 2 * 3 - 6 = 0; at tick 450 it is 3, and the offset is 3.
    if (on.t > 100 && on.every(150))
        on.placeCrate(on.fx + on.t / 150 % 4 * 3 - 6, on.fy + 3, 60, CrateType::BloomLarge);
}

// --- Damage ------------------------------------------------------------------------------------------------

struct Damaged {
    // Slot of a placed building or unit, and the share of its full health it is to be set to.
    // Slots are kept instead of pointers, so each use can look up whether the thing still exists.
    int slot, percent;
};

void hitBuilding(const DemoStage& on, const game::Building& building) {
    // The hit is aimed at the middle of the building's left column: in the first tile row if it is
    // one tile high, else in the second. With cellY 5 and a height of 64 pixels, y is 5 * 32 + 16
    // + 32 = 208, the middle of row 6.
    const int below = on.world.templateOf(building).pixelHeight > 32 ? 32 : 0;
    // The attacker is the next side, wrapping round to 0 after the last, so the shot is never
    // counted as the owner's own.
    on.hit(building.cellX * 32 + 16, building.cellY * 32 + 16 + below, kRifle, (on.side + 1) % game::kSides);
}

// Tick 1 places everything, tick 2 sets the health and hits each thing once, and tick 700 hits the
// survivors again without touching their health first. The lists are static because the scene is
// called anew on every tick.
void damage(const DemoStage& on) {
    static std::vector<Damaged> buildings, units;
    if (on.t == 1) {
        const auto build = [&](std::string_view name, int x, int y, int percent, BuildingKind kind) {
            const int slot = on.addBuilding(on.side, name, on.fx + x, on.fy + y, kind);
            // A negative slot means the building could not be placed; it is left out, so the later
            // hits only deal with real slots.
            if (slot >= 0) buildings.push_back({slot, percent});
        };
        build(kMorvaskarWindTrap, -5, -3, 45, kOnConcrete);
        build(kMorvaskarRefinery, -2, -3, 30, kOnConcrete);
        build(kMorvaskarBarracks, 2, -3, 18, kOnConcrete);
        // Six wall pieces in a row, from 20 percent for the first to 20 + 5 * 5 = 45 percent for
        // the last, show the steps of damage next to each other.
        for (int k = 0; k < 6; ++k) build(kMorvaskarWall, k - 5, 2, 20 + 5 * k, kOnBareGround);
        for (int k = 0; k < 3; ++k) {
            const int slot = on.addUnit(on.side, kMorvaskarTank, on.fx + 2 + 2 * k, on.fy + 2);
            // The tanks get 45, 30 and 15 percent from left to right.
            if (slot >= 0) units.push_back({slot, 45 - 15 * k});
        }
    }
    if (on.t != 2 && on.t != 700) return;
    for (const Damaged& each : buildings)
        if (game::Building* building = on.standing(on.side, each.slot)) {
            // Health has to be set before the hit, so that the hit acts on the already damaged
            // building. On tick 700 this is skipped, and the hit falls on whatever health is left.
            if (on.t == 2) on.setHealth(*building, each.percent);
            hitBuilding(on, *building);
        }
    for (const Damaged& each : units)
        if (game::Unit* unit = on.living(on.side, each.slot)) {
            if (on.t == 2) on.setHealth(*unit, each.percent);
            // Unit positions are fixed-point numbers with 16 fraction bits; the shift gives the
            // whole pixels that hit expects.
            on.hit(unit->x >> 16, unit->y >> 16, kRifle, (on.side + 1) % game::kSides);
        }
}

// Buildings that burn without burning down.
void fire(const DemoStage& on) {
    // The same four buildings are placed twice, the upper row at 40 percent and the lower at 15,
    // so two degrees of damage can be compared column by column.
    constexpr Spot kRow[] = {{kMorvaskarRefinery, -7, 0},
                             {kVelantisHeavyFactory, -3, 0},
                             {kIlvarLightFactory, 1, 0},
                             {kMorvaskarBarracks, 5, 0}};
    static std::vector<Damaged> buildings;
    if (on.t == 1)
        for (const auto& [y, percent] : {std::pair{-4, 40}, std::pair{0, 15}})
            for (const Spot& spot : kRow) {
                const int slot = on.addBuilding(on.side, spot.name, on.fx + spot.x, on.fy + y, kOnConcrete);
                if (slot >= 0) buildings.push_back({slot, percent});
            }
    // Lets through tick 2, for the first damage, and after that only the ticks of the 200-tick
    // rhythm. Tick 1 must not pass, as it has only just placed the buildings.
    if (on.t != 2 && (on.t < 2 || !on.every(200))) return;
    for (const Damaged& each : buildings) {
        game::Building* building = on.standing(on.side, each.slot);
        if (!building) continue;
        on.setHealth(*building, each.percent);
        hitBuilding(on, *building);
        // The hit may have destroyed the building, so it is looked up again before its health is
        // put back. Without this reset the losses would add up round after round until the
        // building fell.
        if ((building = on.standing(on.side, each.slot))) on.setHealth(*building, each.percent);
    }
}

// --- Battles -----------------------------------------------------------------------------------------------

void battleOrders(const DemoStage& on) {
    // The first order comes at tick 20, and it is given again in the 60-tick rhythm, so that units
    // that have finished an order or lost their target get a new one.
    if (on.t == 20 || (on.t > 20 && on.every(60))) orderBattle(on.world);
}

// Two columns of five tanks face each other seven tiles apart, with a wind trap and barracks
// behind the enemy's. If no side is free for the enemy, the scene does nothing at all.
void tankFight(const DemoStage& on) {
    constexpr std::string_view kOwn[] = {kVelantisTank, kVelantisTank, kMissileTank, kVelantisTank,
                                         kSiegeTank};
    constexpr std::string_view kTheirs[] = {kMorvaskarTank, kMorvaskarTank, kSiegeTank, kMorvaskarTank,
                                            kMissileTank};
    // other must outlive the call: findFreeSide keeps a side already found, but would no longer
    // count it as free once its tanks stand on the map.
    static int other = -1, windTrap = -1;
    if (!on.findFreeSide(other)) return;
    if (on.t == 1) {
        on.makeEnemies(on.side, other);
        // The share is held between 1 and 100, so a setting of 0 or less cannot put tanks on the
        // map without health.
        const int percent = std::clamp(demoNumber("VYR_VFX_DEMO_HP", 100), 1, 100);
        const auto place = [&](int owner, std::string_view name, int x, int y) {
            // living turns a failed placement, reported as a negative slot, into null, so the
            // health is only set on a unit that exists.
            game::Unit* unit = on.living(owner, on.placeUnit(owner, name, x, y));
            if (unit && percent < 100) on.setHealth(*unit, percent);
        };
        for (int k = 0; k < 5; ++k) place(on.side, kOwn[k], on.fx - 4, on.fy - 2 + k);
        for (int k = 0; k < 5; ++k) place(other, kTheirs[k], on.fx + 3, on.fy - 2 + k);
        windTrap = on.placeBuilding(other, kMorvaskarWindTrap, on.fx + 5, on.fy - 4, kOnBareGround);
        on.placeBuilding(other, kMorvaskarBarracks, on.fx + 5, on.fy + 1, kOnBareGround);
    }
    battleOrders(on);
    // Brings the wind trap down at a fixed tick whatever the battle does. If the tanks were
    // quicker, or it was never placed, destroyBuilding finds nothing and returns.
    if (on.t == 200) on.destroyBuilding(other, windTrap);
}

// Works like tankFight with 32 tanks a side, in eight rows of four. It uses the add calls with
// fixed tiles, so a tank whose tile is off the map is simply missing.
void bigFight(const DemoStage& on) {
    constexpr std::string_view kOwn[2][4] = {{kVelantisTank, kVelantisTank, kVelantisTank, kMissileTank},
                                             {kVelantisTank, kVelantisTank, kSiegeTank, kVelantisTank}};
    constexpr std::string_view kTheirs[2][4] = {
        {kMorvaskarTank, kMorvaskarTank, kSiegeTank, kMorvaskarTank},
        {kMorvaskarTank, kMissileTank, kMorvaskarTank, kMorvaskarTank}};
    static int other = -1, windTrap = -1, barracks = -1;
    if (!on.findFreeSide(other)) return;
    if (on.t == 1) {
        on.makeEnemies(on.side, other);
        // Even rows take the first line of each table and odd rows the second, which spreads the
        // missile and siege tanks through the block.
        for (int row = 0; row < 8; ++row)
            for (int k = 0; k < 4; ++k) {
                on.addUnit(on.side, kOwn[row % 2][k], on.fx - 8 + k, on.fy - 4 + row);
                on.addUnit(other, kTheirs[row % 2][k], on.fx + 5 + k, on.fy - 4 + row);
            }
        windTrap = on.addBuilding(other, kMorvaskarWindTrap, on.fx + 10, on.fy - 6, kOnBareGround);
        barracks = on.addBuilding(other, kMorvaskarBarracks, on.fx + 10, on.fy + 2, kOnBareGround);
    }
    battleOrders(on);
    // The two buildings fall at different ticks, so their explosions do not cover each other.
    if (on.t == 260) on.destroyBuilding(other, windTrap);
    if (on.t == 420) on.destroyBuilding(other, barracks);
}

// --- Single shots ------------------------------------------------------------------------------------------

// A tank of another side that the player's side may shoot at; it does not shoot back by itself.
struct Target {
    int side = -1, tank = -1;

    // Must be called on each tick before the other methods, since it finds the side and, on tick
    // 1, places the tank at the given tile offset. When it returns false there is no side to shoot
    // at, and the scene has to stop.
    bool ready(const DemoStage& on, int x, int y) {
        if (!on.findFreeSide(side)) return false;
        if (on.t == 1) {
            on.makeHostile(on.side, side);
            tank = on.addUnit(side, kMorvaskarTank, on.fx + x, on.fy + y);
        }
        return true;
    }
    game::Unit* alive(const DemoStage& on) const { return on.living(side, tank); }
    // Fires from a point the given number of pixels to the left of the tank, at its own height, so
    // the shot flies level to the right. For a tank at pixel x 320 and a distance of 200 it starts
    // at 120. A dead tank draws no shot.
    void shootFrom(const DemoStage& on, int distance, std::string_view weapon) const {
        if (const game::Unit* unit = alive(on))
            on.shoot(on.side, weapon, (unit->x >> 16) - distance, unit->y >> 16, unit->x >> 16,
                     unit->y >> 16);
    }
};

void singleShots(const DemoStage& on) {
    static Target target;
    if (!target.ready(on, 2, 2)) return;
    // The first three shots share one path of 300 pixels that ends 64 pixels left of the centre,
    // 120 ticks apart, so each can be watched alone.
    for (const auto& [tick, weapon] :
         {std::pair{40, kRocket}, std::pair{160, kTankGun}, std::pair{280, kHowitzer}})
        if (on.t == tick) on.shoot(on.side, weapon, on.px - 364, on.py, on.px - 64, on.py);
    if (on.t != 400) return;
    // With one point of health left, the rocket fired next can finish the tank, which shows a shot
    // that ends in a wreck.
    if (game::Unit* tank = target.alive(on)) tank->health = 1;
    target.shootFrom(on, 300, kRocket);
}

void artillery(const DemoStage& on) {
    static Target target;
    static std::array<int, 2> grenadiers{-1, -1};
    if (!target.ready(on, 3, 3)) return;
    if (on.t == 1)
        for (int i = 0; i < 2; ++i)
            grenadiers[DemoStage::at(i)] = on.addUnit(on.side, kGrenadier, on.fx - 6, on.fy - 1 + i);
    // Topped up to at least 200 on each tick, so that the shelling does not wear the tank down. A
    // tank already dead is not brought back, because alive returns null for it.
    if (game::Unit* tank = target.alive(on)) tank->health = std::max(tank->health, 200);
    // One round has the grenadiers throw at two neighbouring tiles while three weapons fire along
    // separate heights. The howitzer shot at the tank below has another offset in the same 90-tick
    // rhythm, 75 instead of 30, so it comes 45 ticks apart from this volley.
    if (on.every(90, 30)) {
        for (int i = 0; i < 2; ++i)
            if (on.living(on.side, grenadiers[DemoStage::at(i)]) && on.world.onMap(on.fx - 3 + i, on.fy - 1))
                on.world.orderAttackTile(on.side, grenadiers[DemoStage::at(i)], on.fx - 3 + i, on.fy - 1);
        // Start and end share one height, dy pixels from the centre line; toX sets where the shot
        // ends, relative to the centre.
        const auto shoot = [&](std::string_view weapon, int dy, int toX) {
            on.shoot(on.side, weapon, on.px - 330, on.py + dy, on.px + toX, on.py + dy);
        };
        shoot(kHowitzer, -110, -40);
        shoot(kTankGun, 18, -40);
        shoot(kRocket, 82, -10);
    }
    if (on.every(90, 75)) target.shootFrom(on, 290, kHowitzer);
}

// A tank that smokes under fire and does not die of it.
void tankHit(const DemoStage& on) {
    static Target target;
    if (!target.ready(on, 2, 2)) return;
    if (game::Unit* tank = target.alive(on)) {
        // The level is 40 percent of full health, and the tank is lifted back to it once it falls
        // below three quarters of that. With 1000 points that means 400, restored below 300, so
        // the tank stays damaged between hits.
        const int level = static_cast<int>(on.world.templateOf(*tank).maxHealth) * 40 / 100;
        if (on.t == 2 || tank->health < level * 3 / 4) tank->health = level;
    }
    if (on.every(60, 20)) target.shootFrom(on, 200, kRocket);
}

// --- Wrecks, and men under tracks --------------------------------------------------------------------------

void wrecks(const DemoStage& on) {
    constexpr std::string_view kRow[] = {kTrike,       kQuad,      kMorvaskarTank, kSiegeTank,
                                         kMissileTank, kHarvester, kMcv,           kDevastator};
    static int other = -1, driver = -1;
    static std::vector<int> row;
    if (!on.findFreeSide(other)) return;
    const std::string only = demoSetting("VYR_VFX_DEMO_UNIT");
    const int kill = demoNumber("VYR_VFX_DEMO_KILL", 40), stagger = demoNumber("VYR_VFX_DEMO_STAGGER"),
              drive = demoNumber("VYR_VFX_DEMO_DRIVE", -1);
    const int left = only.empty() ? on.fx - 6 : on.fx;
    if (on.t == 1) {
        on.makeHostile(on.side, other);
        // Failed placements stay in the list as -1, so a unit's index still fits its place in the
        // row and its turn to be destroyed; destroyUnit ignores them.
        if (only.empty())
            for (int k = 0; k < 8; ++k) row.push_back(on.addUnit(other, kRow[k], left + 2 * k, on.fy));
        else
            row.push_back(on.addUnit(other, only, left, on.fy));
        if (drive >= 0) driver = on.addUnit(on.side, kVelantisTank, left - 3, on.fy);
    }
    const int count = static_cast<int>(row.size());
    // Unit i dies at kill + i * stagger. With 40 and 10, the fourth unit goes at tick 70; with a
    // stagger of 0 all go together.
    for (int i = 0; i < count; ++i)
        if (on.t == kill + i * stagger) on.destroyUnit(other, row[DemoStage::at(i)]);
    // One unit every two tiles puts the last at left + 2 * count - 2, so the goal lies three tiles
    // beyond it and the tank has to cross the whole row. Near the right edge it is cut to the last
    // column.
    const int goal = std::min(left + 2 * count + 1, on.world.width - 1);
    // The drive setting counts ticks from the first loss, not from the start. A negative value,
    // the default, means no driver was placed and none is ordered.
    if (drive >= 0 && on.t == kill + drive && on.living(on.side, driver))
        on.world.orderMove(on.side, driver, goal, on.fy);
}

void crush(const DemoStage& on) {
    static int other = -1, tank = -1;
    static std::vector<int> men;
    if (!on.findFreeSide(other)) return;
    if (on.t == 1) {
        on.makeEnemies(on.side, other);
        // Five men stand in a column across the tank's way. Its straight path from fx - 1 to fx +
        // 7 on row fy leads over the middle one.
        for (int y = -2; y <= 2; ++y) men.push_back(on.addUnit(other, kLightInfantry, on.fx + 3, on.fy + y));
        tank = on.addUnit(on.side, kMorvaskarTank, on.fx - 1, on.fy);
    }
    if (on.t == 10 && on.living(on.side, tank) && on.world.onMap(on.fx + 7, on.fy))
        on.world.orderMove(on.side, tank, on.fx + 7, on.fy);
    if (!demoLogs() || !on.every(3)) return;
    for (const int slot : men)
        if (const game::Unit* man = slot < 0 ? nullptr : on.world.unit(other, slot);
            man && man->state == UnitState::Dead)
            SDL_Log("crush demo: t=%d soldier %d dead, anim %d frame %d", on.t, slot, man->animState,
                    man->animFrame);
}

void capture(const DemoStage& on) {
    static int other = -1;
    static std::array<int, 3> buildings{-1, -1, -1};
    static std::array<int, 2> engineers{-1, -1};
    if (!on.findFreeSide(other)) return;
    if (on.t == 1) {
        on.makeEnemies(on.side, other);
        // Three buildings four tiles apart, barracks in the middle. The first two each get an
        // engineer; the third is left alone until it is destroyed.
        for (int i = 0; i < 3; ++i)
            buildings[DemoStage::at(i)] = on.addBuilding(other, i == 1 ? kIlvarBarracks : kIlvarWindTrap,
                                                         on.fx - 4 + 4 * i, on.fy - 2, kOnBareGround);
        for (int i = 0; i < 2; ++i)
            engineers[DemoStage::at(i)] = on.addUnit(on.side, kEngineer, on.fx - 3 + 4 * i, on.fy + 2);
    }
    // The tick is part of the loop condition, so the orders go out once, at tick 100. Engineer i
    // takes building i, and a pair with either one missing is skipped.
    for (std::size_t i = 0; i < 2 && on.t == 100; ++i)
        if (on.living(on.side, engineers[i]) && on.standing(other, buildings[i]))
            on.world.orderAttackBuilding(on.side, engineers[i], other, buildings[i]);
    if (on.t == 150) on.destroyBuilding(other, buildings[2]);
}

// --- A base with a block of tanks that drives around a square ----------------------------------------------

struct Showcase {
    int side, x, y;
};

Showcase showcaseOf(const DemoStage& on) {
    Showcase made{on.side, on.fx, on.fy};
    if (!demoSetting("VYR_VFX_DEMO_SIDE").empty())
        made.side = std::clamp(demoNumber("VYR_VFX_DEMO_SIDE"), 0, game::kSides - 1);
    // sscanf only writes the numbers it can read, so an empty setting keeps the stage's own point,
    // and a lone number changes x but not y.
    std::sscanf(demoSetting("VYR_VFX_DEMO_ANCHOR").c_str(), "%d %d", &made.x, &made.y);
    return made;
}

void placeWholeBase(const DemoStage& on, const Showcase& at) {
    constexpr Spot kUnits[] = {{kTrike, -9, 5},       {kQuad, -7, 5},      {kMcv, -5, 5},
                               {kMissileTank, -3, 5}, {kSiegeTank, -1, 5}, {kSonicTank, 1, 5},
                               {kHarvester, 3, 5}};
    const std::string_view placed[] = {kVelantisWall, kVelantisYard, kVelantisRefinery, kVelantisWindTrap};
    int k = 0;
    for (int type = 0; type < on.world.buildingTypeCount(); ++type) {
        const std::string_view name = on.world.templates().buildingName(type);
        // Takes the types whose name starts with the house name and a space, except the four
        // listed above.
        if (!name.starts_with(std::string(kVelantis) + " ") || std::ranges::contains(placed, name)) continue;
        // k counts only the types that were not skipped, so the grid of five columns, four tiles
        // apart, has no gaps for the others. For k = 7 the offsets are -18 + 2 * 4 = -10 and 8 + 1
        // * 4 = 12.
        on.placeBuilding(at.side, type, at.x - 18 + k % 5 * 4, at.y + 8 + k / 5 * 4, kOnConcrete);
        ++k;
    }
    for (const Spot& spot : kUnits) on.placeUnit(at.side, spot.name, at.x + spot.x, at.y + spot.y);
}

void showcase(const DemoStage& on) {
    // Read from the settings once, on the first call; side and place then stay the same for the
    // whole run, as the later move orders need.
    static const Showcase at = showcaseOf(on);
    static std::vector<int> tanks;
    if (on.t == 1) {
        const int windTrap = on.houseBuilding(demoSettingOr("VYR_VFX_DEMO_HOUSE", kVelantis), kWindTrap);
        on.placeBuilding(at.side, kVelantisYard, at.x - 9, at.y - 4, kOnConcrete);
        on.placeBuilding(at.side, kVelantisRefinery, at.x - 9, at.y, kOnConcrete);
        on.placeBuilding(at.side, windTrap, at.x - 5, at.y - 4, kOnConcrete);
        on.placeBuilding(at.side, windTrap, at.x - 5, at.y, kOnConcrete);
        if (demoSetting("VYR_VFX_DEMO_BASE") == "full") placeWholeBase(on, at);
        // Six tanks to a row, two tiles apart both ways, with 1 to 16 rows. Tank 13 is in column 1
        // of row 2, so its offsets are 1 and 0.
        for (int k = 0; k < 6 * std::clamp(demoNumber("VYR_VFX_DEMO_ROWS", 6), 1, 16); ++k)
            tanks.push_back(on.placeUnit(at.side, kVelantisTank, at.x - 1 + k % 6 * 2, at.y - 4 + k / 6 * 2));
    }
    // The flag is set anew on every tick, so the buildings go on looking busy even if the game
    // clears it in between.
    if (isOne("VYR_VFX_DEMO_WORK"))
        for (game::Building& each : liveBuildings(on.world.sides[DemoStage::at(at.side)]))
            if (const int kind = on.world.classOf(each);
                kind > game::buildingclass::MissilePalace || game::buildingclass::isFactory(kind))
                each.flags |= game::building::Producing;
    if (on.t < 2 || !on.every(100)) return;
    constexpr std::pair<int, int> kSquare[] = {{0, 0}, {2, 0}, {2, 2}, {0, 2}};
    // Each 100 ticks the whole block heads for the next corner: tick 100 gives (2, 0), tick 200
    // (2, 2), tick 300 (0, 2) and tick 400 the start again. All tanks get the same shift from
    // their own starting tile, which keeps the formation.
    const auto [dx, dy] = kSquare[on.t / 100 % 4];
    for (int k = 0; k < static_cast<int>(tanks.size()); ++k)
        demoMove(on.world, at.side, tanks[DemoStage::at(k)], at.x - 1 + k % 6 * 2 + dx,
                 at.y - 4 + k / 6 * 2 + dy);
}

void shooters(const DemoStage& on) {
    static std::vector<int> row;
    const int count = static_cast<int>(std::size(kShooters));
    // The empty list marks the first call, so the units are placed then, whatever the tick. Failed
    // ones are kept as -1, so index k still means row k.
    if (row.empty())
        for (int k = 0; k < count; ++k)
            row.push_back(on.addUnit(0, on.lastUnit(kShooters[k]), on.fx - 4, on.fy - 4 + k));
    // Each shooter is told to attack the bare tile two to its right in its own row, so nobody
    // needs an enemy to fire.
    for (int k = 0; k < count && on.every(20, 1); ++k)
        if (on.living(0, row[DemoStage::at(k)]) && on.world.onMap(on.fx - 2, on.fy - 4 + k))
            on.world.orderAttackTile(0, row[DemoStage::at(k)], on.fx - 2, on.fy - 4 + k);
}

// The names are compared exactly with the wanted one in vfxDemoTick, so a scene can only be
// started if it is entered here.
constexpr DemoScene kScenes[] = {{"zazivuvur", missile},   {"bloom", bloom},         {"damage", damage},
                                 {"fire", fire},           {"tankfight", tankFight}, {"bigfight", bigFight},
                                 {"single", singleShots},  {"artillery", artillery}, {"wrecks", wrecks},
                                 {"tankhit", tankHit},     {"crush", crush},         {"capture", capture},
                                 {"reimagined", showcase}, {"units", shooters}};

} // namespace

std::span<const DemoScene> combatScenes() {
    // The span points into a constant array with static lifetime, so callers may keep it.
    return kScenes;
}

// Every weapon flies along a row of its own, beside explosions of every kind.
void playFiringRange(const DemoStage& on) {
    // Keeps no state between calls: the tick alone decides what is fired, so the range needs no
    // setup.
    if (on.every(40)) {
        int y = on.py - 150;
        for (const std::string_view weapon : kRangeWeapons) {
            const bool burst = weapon == kRifle || weapon == kMachineGun;
            // A burst weapon fires with delays of 0, 2 and 4, three shots in all; the others fire
            // once with no delay.
            for (int delay = 0; delay <= (burst ? 4 : 0); delay += 2)
                on.shoot(0, weapon, on.px - 210, y, on.px - 30, y, delay);
            // Moves down even if the weapon was not found, so each weapon keeps the same row.
            y += 30;
        }
    }
    for (const RangeExplosion& each : kRangeExplosions) {
        const int type = on.explosion(each.name), flash = on.explosion(kWhiteFlash);
        // The phase shifts each explosion within its period, so they do not all go off at once:
        // period 50 and phase 20 fire at ticks 30, 80 and so on. The period must not be 0.
        if ((on.t + each.phase) % each.period != 0 || type < 0) continue;
        if (each.flash && flash >= 0) on.world.addExplosion(0, flash, on.px + each.x, on.py + each.y);
        on.world.addExplosion(0, type, on.px + each.x, on.py + each.y);
    }
}

} // namespace vyr::platform
