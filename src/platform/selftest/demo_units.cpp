// Demo scenes of units, aircraft and the ways they take.
#include "platform/selftest/demo_stage.h"
#include "platform/selftest/demo_world.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>
#include <vector>

namespace vyr::platform {

using namespace names;
using game::UnitState;
namespace cell = game::cell;

namespace {

// Facings count in 32 steps, as the mask in lamps shows, so 8 is a quarter turn. The flyers that
// get it are sent or pushed towards greater x.
constexpr int kEast = 8; // a facing

// What the player's side has explored of some cells, as text.
std::string shroudText(const DemoStage& on, int left, int top, int right, int bottom) {
    // One text line per row of cells, each led by a line break, so the block can follow a heading
    // in a log line. Both corners are included: 0..8 by -3..3 gives nine columns and seven rows.
    std::string text;
    for (int y = top; y <= bottom; ++y) {
        text += "\n  ";
        for (int x = left; x <= right; ++x) {
            // A cell off the map keeps this default, so the columns stay aligned. It prints the
            // same as a real shroud value of 0x11.
            char byte[8] = "11 ";
            if (on.world.onMap(x, y)) {
                const int shroud = on.world.shroudOf(on.side, x, y);
                // Zero prints as dots, anything else as hex digits. The dotted format takes no
                // argument; the surplus one is ignored, which the C library allows.
                std::snprintf(byte, sizeof byte, shroud ? "%02x " : ".. ", shroud);
            }
            text += byte;
        }
    }
    return text;
}

// --- Soldiers and turrets ----------------------------------------------------------------------------------

void infantry(const DemoStage& on) {
    // Slots and not pointers are kept, because a soldier may be gone by the time the orders are
    // given.
    struct Pair {
        int type, own, other, enemy;
    };
    static std::vector<Pair> pairs;
    if (on.t == 1) {
        const int enemy = demoEnemyOf(on.world, on.side);
        // Each further row stands one cell farther out on both sides, so the soldiers of row r are
        // 8 + 2r cells apart: 8 in the first row, 10 in the second. The setting is held to 1..12.
        for (int row = 0; row < std::clamp(demoNumber("VYR_VFX_DEMO_ROWS", 1), 1, 12); ++row)
            for (int k = 0; k < static_cast<int>(std::size(kSoldiers)); ++k) {
                const std::string_view name = kSoldiers[k];
                if (on.unit(name) < 0) continue;
                const int own = on.placeUnit(on.side, name, on.fx - 4 - row, on.fy - 4 + k);
                // The opponent is of the same type and stands in the same line, so like meets
                // like. A type the data lacks was skipped above, which leaves its line empty.
                const int other = on.placeUnit(enemy, name, on.fx + 4 + row, on.fy - 4 + k);
                pairs.push_back({on.unit(name), own, other, enemy});
            }
    }
    // Placing happens on tick 1 and the orders follow once, on tick 2. The lookups below then drop
    // the pairs of which one was not placed.
    if (on.t != 2) return;
    for (const Pair& pair : pairs) {
        const game::Unit* own = on.living(on.side, pair.own);
        if (!own || !on.living(pair.enemy, pair.other)) continue;
        // Soldiers without a weapon cannot be told to attack, so they walk. In the first row that
        // is from fx - 4 to fx + 5, one cell past the opponent at fx + 4.
        if (on.world.unitTemplate(pair.type).primaryWeapon < 0)
            demoMove(on.world, on.side, pair.own, own->cellX + 9, own->cellY);
        else
            on.world.orderAttackUnit(on.side, pair.own, pair.enemy, pair.other);
    }
}

// A turret under the shroud fires at who drives by.
void turretInFog(const DemoStage& on) {
    static int mover = -1;
    // Static, so the setting is read at the first call and a later change of it has no effect.
    static const int start = demoNumber("VYR_VFX_DEMO_START", 20);
    if (on.t == 1) {
        const int enemy = on.activeEnemy();
        SDL_Log("turretfog: enemy side %d", enemy);
        // Without an active enemy the mover is still placed and driven, just with nothing in its
        // way.
        if (enemy >= 0) {
            on.addBuilding(enemy, kMorvaskarWindTrap, on.fx + 8, on.fy - 3, kOnBareGround);
            on.addBuilding(enemy, kMorvaskarWindTrap, on.fx + 10, on.fy - 3, kOnBareGround);
            const std::string name = demoSettingOr("VYR_VFX_DEMO_UNIT", kGunTurret);
            // The name is tried as a building first and as a unit second, so a name that both have
            // gives the building. Either one stands at fx + 4.
            if (const int type = on.building(name); type >= 0)
                on.addBuilding(enemy, type, on.fx + 4, on.fy, kOnBareGround);
            else if (const int unitType = on.unit(name); unitType >= 0)
                on.addUnit(enemy, unitType, on.fx + 4, on.fy);
            else
                SDL_Log("turretfog: no building or unit type '%s'", name.c_str());
        }
        mover = on.addUnit(on.side, demoSettingOr("VYR_VFX_DEMO_MOVER", kQuad), on.fx - 5, on.fy);
    }
    // The drive ends at fx + 3, the cell right beside the turret. The comparison is with one exact
    // tick, so the order goes out once, and a mover that has been lost by then gets none.
    if (on.t == start && on.living(on.side, mover)) on.world.orderMove(on.side, mover, on.fx + 3, on.fy);
    if (demoLogs() && on.every(5))
        SDL_Log("turretfog t=%d shroud x %d..%d, y %d..%d:%s", on.t, on.fx, on.fx + 8, on.fy - 3, on.fy + 3,
                shroudText(on, on.fx, on.fy - 3, on.fx + 8, on.fy + 3).c_str());
}

// --- Aircraft ----------------------------------------------------------------------------------------------

void startStrike(const DemoStage& on, game::Unit& flyer, int place) {
    // The meaning of this counter depends on the kind of unit: bombs here, the load of a harvester
    // in the refinery scene, the meals in the worm scene's log.
    flyer.cloakCounter = 12; // bombs
    flyer.flags |= game::unit::DeliveryFlyer | game::unit::KeepsSpeed;
    on.world.unitAdjustState(flyer, UnitState::Moving);
    flyer.facing = flyer.turretFacing = kEast;
    // The flyers of one flight get 0, 1 and 2, so their animation counters differ from the start.
    flyer.animTick = static_cast<game::u8>(place);
}

// Sends a flight of three across the scene's middle and starts the next one 300 ticks later. No
// slots are kept: once started, the flyers are left to the game, and the log finds them again by
// their type.
void ornithopters(const DemoStage& on) {
    constexpr std::array<std::array<int, 4>, 3> kFlights{
        {{-9, -2, 0, -1}, {-11, 0, 0, 0}, {-13, 2, 0, 1}}}; // from, to
    const int type = on.unit(kOrnithopter);
    if (type < 0) return;
    // True on ticks 1, 301, 601 and so on. Phase 1 makes the first flight fall on the tick in
    // which airDefence has just set up its turrets.
    if (on.every(300, 1))
        for (int i = 0; i < 3; ++i) {
            const auto& [x, y, toX, toY] = kFlights[DemoStage::at(i)];
            // A start beyond the map's edge costs just that flyer. With fx = 10 the second and
            // third would start at columns -1 and -3, so the first flies alone.
            if (!on.world.onMap(on.fx + x, on.fy + y)) continue;
            const int slot =
                on.world.addUnit(on.side, type, on.fx + x, on.fy + y, on.fx + toX, on.fy + toY, 0, 0);
            if (game::Unit* flyer = on.living(on.side, slot)) startStrike(on, *flyer, i);
        }
    if (!demoLogs() || !on.every(10)) return;
    // Lists all live ornithopters of the player, also those of earlier flights. Positions are
    // fixed point with 16 fraction bits; the shift leaves whole pixels.
    for (const game::Unit& unit : liveUnits(on.world.sides[DemoStage::at(on.side)]))
        if (static_cast<int>(unit.type) == type)
            SDL_Log("ornithopter demo t=%d #%u state %u pos %d,%d z %d facing %d row %d flags %x", on.t,
                    unit.slot, static_cast<unsigned>(unit.state), unit.x >> 16, unit.y >> 16, unit.z >> 16,
                    unit.facing, unit.animFrame, unit.flags);
}

// Builds the enemy's defence on tick 1 and from then on leaves the attack to ornithopters, which
// it calls on every tick. The order within the first tick matters: the turrets stand before the
// first flight is made.
void airDefence(const DemoStage& on) {
    if (on.t == 1) {
        const int enemy = on.enemyWithBase();
        SDL_Log("airdefence: enemy side %d", enemy);
        if (isOne("VYR_VFX_DEMO_REVEAL")) on.world.orderCheatRevealMap(-1);
        if (enemy >= 0) {
            struct Spot {
                std::string_view name;
                int x, y;
            };
            // Offsets from the middle. The three flights end at rows -1, 0 and 1 of the middle
            // column, so the turrets at (-2, -1), (2, 1) and (0, 3) stand around these goals.
            for (const Spot& spot :
                 {Spot{kMorvaskarWindTrap, 3, -4}, Spot{kMorvaskarWindTrap, 5, -4},
                  Spot{kRocketTurret, -2, -1}, Spot{kRocketTurret, 2, 1}, Spot{kRocketTurret, 0, 3}})
                on.addBuilding(enemy, spot.name, on.fx + spot.x, on.fy + spot.y, kOnBareGround);
            // Four troopers, at columns -3, -1, 1 and 3, below the turrets.
            for (int x = -3; x <= 3; x += 2) on.addUnit(enemy, kTrooper, on.fx + x, on.fy + 5);
        }
        // The player's outpost is built just when a cell is given. Its two wind traps go into the
        // same row, three and five columns to the right, so that much room is needed there.
        if (const auto radar = demoCell("VYR_VFX_DEMO_RADAR")) {
            const auto [x, y] = *radar;
            on.addBuilding(on.side, kMorvaskarOutpost, x, y, kOnBareGround);
            on.addBuilding(on.side, kMorvaskarWindTrap, x + 3, y, kOnBareGround);
            on.addBuilding(on.side, kMorvaskarWindTrap, x + 5, y, kOnBareGround);
        }
        for (const game::Building& each : liveBuildings(on.world.sides[DemoStage::at(on.side)]))
            SDL_Log("airdefence: player building %u at tile %d,%d", each.type, each.cellX, each.cellY);
    }
    if (demoLogs() && on.every(10))
        SDL_Log("airdefence t=%d shroud around %d,%d:%s", on.t, on.fx, on.fy,
                shroudText(on, on.fx - 4, on.fy - 4, on.fx + 4, on.fy + 5).c_str());
    // Outside the conditions above, so the flights come even when no enemy with a base was found.
    ornithopters(on);
}

// Has the game bring one unit of the named type to the scene's middle. An unknown name is logged
// and nothing is ordered. The edge is handed on as it is.
void orderDelivery(const DemoStage& on, const std::string& name, int edge) {
    const int type = on.unit(name);
    if (type < 0) return SDL_Log("carryall demo: no unit type '%s'", name.c_str());
    // The order takes a list of types. This local serves as a list of one and has to live until
    // the call below returns.
    const game::u8 only = static_cast<game::u8>(type);
    on.world.orderCheatReinforce(on.side, {&only, 1}, 0, on.fx, on.fy, edge);
}

void carryall(const DemoStage& on) {
    if (on.t == 1)
        orderDelivery(on, demoSettingOr("VYR_VFX_DEMO_UNIT", kHarvester),
                      demoNumber("VYR_VFX_DEMO_EDGE", -1));
}

// Aircraft that are shot down, alone or with what they carry.
class CrashScene {
public:
    // Runs in three phases: set up on tick 1, push the carryall along until the kill tick, then
    // shoot. With a delivery the last phase may take many ticks, since the carrier has to come
    // near first; done_ ends it.
    void play(const DemoStage& on) {
        const std::string mode = demoSetting("VYR_VFX_DEMO_UNIT");
        // With no mode set both aircraft fly, three rows above and three below the middle; a
        // single one keeps to the middle row. setUp uses the same shift, and the two must agree or
        // the carryall would jump to another row on its first push.
        const int row = on.fy + (mode.empty() ? 3 : 0), kill = demoNumber("VYR_VFX_DEMO_KILL", 40);
        if (on.t == 1) setUp(on, mode);
        if (done_) return;
        if (on.t < kill) {
            if (game::Unit* flyer = on.living(on.side, carryall_)) moveAlong(*flyer, on, row);
        } else if (delivery_) {
            // False while no loaded carrier is near, so the search is repeated on the next tick
            // until one has been hit.
            done_ = shootDelivery(on);
        } else {
            done_ = true;
            shootDown(on, ornithopter_);
            shootDown(on, carryall_);
        }
    }

private:
    // -1 stands for an aircraft that this mode does not use. The lookup by slot then finds
    // nothing, so the phases need no test of the mode.
    int ornithopter_ = -1, carryall_ = -1;
    bool delivery_ = false, done_ = false;

    // Null when the type is unknown, the cell is off the map or the unit could not be made. The
    // goal lies in the same row at fx + 12, which agrees with the facing set here.
    static game::Unit* addFlyer(const DemoStage& on, std::string_view name, int x, int y) {
        const int type = on.unit(name);
        if (type < 0 || !on.world.onMap(x, y)) return nullptr;
        game::Unit* flyer = on.living(on.side, on.world.addUnit(on.side, type, x, y, on.fx + 12, y, 0, 0));
        if (flyer) flyer->facing = flyer->turretFacing = kEast;
        return flyer;
    }

    // The modes: empty for both aircraft, the name of one of the two for that one alone, EMPTY for
    // a carryall without cargo, DELIVERY for a unit brought by the game's own reinforcement.
    void setUp(const DemoStage& on, const std::string& mode) {
        const int shift = mode.empty() ? 3 : 0;
        const std::string cargoName = demoSettingOr("VYR_VFX_DEMO_CARGO", kHarvester);
        if (mode.empty() || mode == kOrnithopter)
            if (game::Unit* flyer = addFlyer(on, kOrnithopter, on.fx - 9, on.fy - shift)) {
                ornithopter_ = static_cast<int>(flyer->slot);
                startStrike(on, *flyer, 0);
            }
        if (mode.empty() || mode == kCarryall || mode == "EMPTY") {
            const int x = on.fx - 4, y = on.fy + shift;
            if (game::Unit* flyer = addFlyer(on, kCarryall, x, y)) {
                carryall_ = static_cast<int>(flyer->slot);
                flyer->cloakCounter = 255; // waits for nobody
                flyer->state = UnitState::Waiting;
            }
            // The cargo is put on the ground in the carryall's own cell and then hooked on. For
            // EMPTY the slot stays -1, so hookOn gets null and leaves the carryall unloaded.
            const int cargo = mode == "EMPTY" ? -1 : on.addUnit(on.side, cargoName, x, y);
            hookOn(on, on.living(on.side, carryall_), on.living(on.side, cargo));
        }
        if (mode == "DELIVERY") {
            delivery_ = true;
            orderDelivery(on, cargoName, -1);
        }
    }

    // Puts both units straight into the state of a finished pick-up, without the flight and the
    // lift. If either is missing, neither is changed.
    static void hookOn(const DemoStage& on, game::Unit* flyer, game::Unit* cargo) {
        if (!flyer || !cargo) return;
        game::Cell& ground = *on.world.cellAt(cargo->cellX, cargo->cellY);
        // The cargo leaves the ground here. Without this its cell would stay marked as holding a
        // vehicle. The world is told of the change only after the flag has been cleared.
        ground.flags &= ~cell::Vehicle;
        on.world.cellChanged(ground);
        flyer->flags |= game::unit::Carried;
        cargo->flags |= game::unit::Carried;
        // The link between the two runs this way: the carrier names its cargo by slot, while both
        // carry the same flag.
        flyer->targetSlot = cargo->slot;
        cargo->state = UnitState::Carried;
    }

    // Sets the place from the tick number and does not rely on the game's own movement, so the
    // carryall is at a known spot when it is shot.
    static void moveAlong(game::Unit& flyer, const DemoStage& on, int row) {
        // Starts from the middle of column fx - 4 and gains 3 pixels a tick. With fx = 10 that is
        // pixel 211 on tick 1, in column 6, and pixel 325 on tick 39, in column 10: the scene's
        // middle, just before the usual kill tick of 40. The floor of 0 keeps it from going off
        // the left edge.
        const int x = std::max(on.fx * 32 - 112 + 3 * on.t, 0);
        flyer.x = game::fromPixel(x);
        flyer.y = game::fromPixel(row * 32 + 16);
        flyer.z = game::fromPixel(60);
        flyer.facing = flyer.turretFacing = kEast;
        // The cells are derived from the pixels and have to be written along with them, or the
        // unit would be drawn in one place and counted in another. Both cell pairs are equal, so
        // no step is left between them.
        flyer.cellX = flyer.nextCellX = x / 32;
        flyer.cellY = flyer.nextCellY = row;
    }

    // Takes the first of the player's units that shows cargo and is at most five cells from the
    // middle in either direction. It goes by flag and place, not by a remembered slot, because the
    // reinforcement order gives none back here.
    static bool shootDelivery(const DemoStage& on) {
        for (game::Unit& unit : liveUnits(on.world.sides[DemoStage::at(on.side)])) {
            const int x = game::cellOf(unit.x), y = game::cellOf(unit.y);
            if (unit.state == UnitState::Dead || !(unit.flags & game::unit::ShowsCargo) ||
                std::abs(x - on.fx) > 5 || std::abs(y - on.fy) > 5)
                continue;
            if (demoLogs())
                SDL_Log("crash demo: t=%d delivery carryall destroyed at %d,%d z %d", on.t, x, y,
                        unit.z >> 16);
            // The loop is left right after this, so it does not go on through a list of units that
            // has just been changed.
            on.world.destroyUnit(unit);
            return true;
        }
        return false;
    }

    // Does nothing for a slot of -1 or a unit already gone. The log comes before the destruction,
    // so it shows the state in which the aircraft was hit.
    static void shootDown(const DemoStage& on, int slot) {
        game::Unit* flyer = on.living(on.side, slot);
        if (!flyer) return;
        if (demoLogs())
            SDL_Log("crash demo: t=%d unit %d (type %u) destroyed at px %d,%d z %d facing %d flags %x", on.t,
                    slot, flyer->type, flyer->x >> 16, flyer->y >> 16, flyer->z >> 16, flyer->facing,
                    flyer->flags);
        on.world.destroyUnit(*flyer);
    }
};

// The static object carries slots and phase from one tick to the next.
void crash(const DemoStage& on) {
    static CrashScene scene;
    scene.play(on);
}

// --- Harvesters, worms and yards on wheels -----------------------------------------------------------------

void refinery(const DemoStage& on) {
    // Set on tick 1 and looked up again on each later tick, since the refinery or a harvester may
    // have been destroyed meanwhile.
    static int dock = -1;
    static std::array<int, 2> harvesters{-1, -1};
    if (on.t == 1) {
        dock = on.addBuilding(on.side, demoSettingOr("VYR_VFX_DEMO_REFINERY", kMorvaskarRefinery), on.fx - 1,
                              on.fy - 2, kOnConcrete);
        for (std::size_t i = 0; i < 2; ++i) {
            harvesters[i] = on.addUnit(on.side, kHarvester, on.fx + (i ? 2 : -2), on.fy + 3);
            // The counter is a harvester's load, as the log below prints it. The left one starts
            // with 7 and the right one with 3, so the two unloadings differ in length.
            if (game::Unit* harvester = on.living(on.side, harvesters[i]))
                harvester->cloakCounter = i ? 3 : 7;
        }
    }
    const game::Building* at = on.standing(on.side, dock);
    for (std::size_t i = 0; i < 2; ++i) {
        const game::Unit* harvester = on.living(on.side, harvesters[i]);
        if (!harvester || !at) continue;
        // Both harvesters are sent to the same dock on the same tick, so the scene also shows how
        // they share it.
        if (on.t == 3) on.world.orderDockAtRefinery(on.side, harvesters[i], dock);
        const auto& traits = on.world.templateOf(*at);
        if (demoLogs() && on.every(50))
            SDL_Log(
                "refinery demo t=%d harvester %d state %u load %d at %d,%d (refinery tile %d,%d exit %d,%d "
                "art %d)",
                on.t, static_cast<int>(i), static_cast<unsigned>(harvester->state), harvester->cloakCounter,
                harvester->cellX, harvester->cellY, at->cellX, at->cellY, traits.exitX, traits.exitY,
                traits.pixelHeight);
    }
}

void worm(const DemoStage& on) {
    // The worm belongs to a side of its own number, neither taken from nor compared with the
    // player's.
    constexpr int kWormSide = 7;
    static int slot = -1;
    if (on.t == 1) {
        int type = -1;
        // Finds the worm by its kind and not by a name. If several types are of that kind, the
        // last one counts.
        for (int each = 0; each < on.world.unitTypeCount(); ++each)
            if (on.world.unitTemplate(each).kind == game::kind::Worm) type = each;
        if (type >= 0) on.world.sides[kWormSide].present = true; // else it could own none
        slot = on.addUnit(kWormSide, type, on.fx - 3, on.fy);
        if (game::Unit* hunter = on.living(kWormSide, slot)) {
            // The worm is put straight into its eating state with the animation at its beginning;
            // its prey stands to the right, at fx + 1, fx + 4 and fx + 7.
            hunter->state = UnitState::WormEating;
            hunter->animTick = 0;
        }
        on.addUnit(on.side, kMcv, on.fx + 1, on.fy);
        on.addUnit(on.side, kHarvester, on.fx + 4, on.fy + 1);
        on.addUnit(on.side, kMcv, on.fx + 7, on.fy);
    }
    const game::Unit* hunter = on.living(kWormSide, slot);
    if (hunter && on.every(20) && demoLogs())
        SDL_Log("worm demo t=%d state %u at %d,%d target %d,%d flags %x meals %d particles %d", on.t,
                static_cast<unsigned>(hunter->state), hunter->x >> 16, hunter->y >> 16, hunter->destX,
                hunter->destY, hunter->flags, hunter->cloakCounter, on.world.particleCount);
}

// Three yards on wheels: one drives, one deploys, and the third gets no orders and so can be
// compared with them.
void mcv(const DemoStage& on) {
    static std::array<int, 2> yards{-1, -1};
    if (on.t == 1) {
        yards = {on.addUnit(on.side, kMcv, on.fx - 3, on.fy + 3), on.addUnit(on.side, kMcv, on.fx, on.fy)};
        on.addUnit(on.side, kMcv, on.fx + 3, on.fy);
    }
    // From fx - 3 to fx + 6 along row fy + 3, below the other two.
    if (on.t == 3 && on.living(on.side, yards[0]))
        on.world.orderMove(on.side, yards[0], on.fx + 6, on.fy + 3);
    // The world may turn the deployment down, so the log tells which it was. There is no second
    // try.
    if (on.t == 120 && on.living(on.side, yards[1]))
        SDL_Log("mcv demo: deploy %s", on.world.orderDeploy(on.side, yards[1]) ? "ordered" : "refused");
}

// The cells at a distance from another, ring after ring, each from its upper left corner on.
template<class Fits>
std::optional<std::pair<int, int>> findInRings(int x, int y, int first, int last, const Fits& fits) {
    // Ring r is made of the cells whose larger offset is exactly r: the cell itself for 0, eight
    // cells for 1. The test leaves out the inside, which the nearer rings have covered, so the
    // first hit is also one of the nearest. Cells off the map are passed on as well, so fits has
    // to cope with them.
    for (int r = first; r <= last; ++r)
        for (int dy = -r; dy <= r; ++dy)
            for (int dx = -r; dx <= r; ++dx)
                if (std::max(std::abs(dx), std::abs(dy)) == r && fits(x + dx, y + dy))
                    return std::pair{x + dx, y + dy};
    return std::nullopt;
}

// Prefers a refinery that the house may own, the last such type if there are several. Otherwise it
// falls back on the first refinery of any house, and on -1 if there is none.
int refineryOfHouse(const game::World& world, int house) {
    int first = -1, own = -1;
    for (int type = 0; type < world.buildingTypeCount(); ++type) {
        if (world.buildingTemplate(type).buildingClass != game::buildingclass::Refinery) continue;
        if (first < 0) first = type;
        // The mask has one bit for each house: 5 is binary 101 and fits houses 0 and 2. The shift
        // binds more tightly than the &, so no brackets are needed.
        if (world.buildingTemplate(type).houseMask >> house & 1) own = type;
    }
    return own < 0 ? first : own;
}

// A refinery, and a harvester that fills up on the spice near by.
void harvestCycle(const DemoStage& on, bool farAway) {
    static bool placed = false;
    // Lets just the first call through, whichever tick that is. The flag is shared by the two
    // scenes that use this function, and it is set before the checks below, so a failed setup is
    // not tried again.
    if (std::exchange(placed, true)) return;
    const game::World& world = on.world;
    // The nearest cell whose spice field, shifted down, is at least 3, up to 39 cells away. The
    // null test comes first because the rings reach beyond the map.
    const auto spice = findInRings(on.fx, on.fy, 0, 39, [&](int x, int y) {
        const game::Cell* ground = world.cellAt(x, y);
        return ground && (ground->flags & cell::Spice) >> cell::SpiceShift >= 3;
    });
    const int type = refineryOfHouse(world, world.sides[DemoStage::at(on.side)].house);
    int harvesterType = -1;
    // Counts downwards, so the harvester type with the lowest number is the one that remains.
    for (int each = world.unitTypeCount() - 1; each >= 0; --each)
        if (world.unitTemplate(each).kind == game::kind::Harvester) harvesterType = each;
    if (!spice || type < 0 || harvesterType < 0)
        return SDL_Log("harvestcycle demo: no spice / refinery / harvester");

    // Tests a block three cells wide and four high from its upper left corner: i = 5 is column 2
    // of row 1. The fourth row, i = 9 to 11, also keeps the cell free where the carryall is put.
    const auto blockFree = [&](int x, int y) {
        for (int i = 0; i < 12; ++i) {
            const game::Cell* ground = world.cellAt(x + i % 3, y + i / 3);
            // One comparison for four conditions: vehicles must be able to pass, and spice,
            // occupation and wall must all be absent.
            if (!ground || (ground->flags & (cell::Spice | cell::VehiclesPass | cell::Occupied |
                                             cell::Wall)) != cell::VehiclesPass)
                return false;
        }
        return true;
    };
    const auto [sx, sy] = *spice;
    // The distance is from the spice to the block's upper left corner: 8 to 14 cells for driving,
    // 16 to 24 when a carryall is to help.
    const auto site = findInRings(sx, sy, farAway ? 16 : 8, farAway ? 24 : 14, blockFree);
    if (!site) return SDL_Log("harvestcycle demo: no room for a refinery near the spice at %d,%d", sx, sy);
    const auto [x, y] = *site;
    const int dock = on.addBuilding(on.side, type, x, y, kOnConcrete);
    // Only the long way gets a carryall. It is set to wait with the same counter as in the crash
    // scene.
    if (farAway)
        if (game::Unit* lift = on.living(on.side, on.addUnit(on.side, kCarryall, x + 1, y + 3))) {
            lift->cloakCounter = 255;
            lift->state = UnitState::Waiting;
        }
    const int slot = on.addUnit(on.side, harvesterType, sx, sy);
    // Begins with a load of 6, so it needs less time on the spice before the way back.
    if (game::Unit* harvester = on.living(on.side, slot)) harvester->cloakCounter = 6;
    SDL_Log("harvestcycle demo: refinery %d at %d,%d, harvester %d on spice %d,%d (side %d)", dock, x, y,
            slot, sx, sy, on.side);
}

// --- Driving -----------------------------------------------------------------------------------------------

// Vehicles advance, fire at the ground, move over and come back.
void column(const DemoStage& on) {
    // Top to bottom, one vehicle per line. They belong to side 0, whichever side the player has,
    // and the orders below name that side too.
    constexpr std::string_view kRow[] = {kVelantisTank,   kMorvaskarTank, kIlvarTank, kSiegeTank,
                                         kDevastatorTank, kMissileTank,   kQuad,      kTrike};
    static std::vector<int> row;
    // Filled on the first call with one slot per name, so index k stands for the same line in both
    // lists.
    if (row.empty())
        for (int k = 0; k < 8; ++k)
            row.push_back(demoAddUnit(on.world, 0, on.lastUnit(kRow[k]), on.fx - 5, on.fy - 4 + k));
    for (int k = 0; k < 8; ++k) {
        const int slot = row[DemoStage::at(k)], y = on.fy - 4 + k;
        if (!on.living(0, slot)) continue;
        // A round lasts 400 ticks: forward at 10, fire at 110, three lines down at 200, back to
        // the own line at 290, and forward again at 410. Each vehicle fires at the ground three
        // cells ahead of its first goal.
        if (on.every(400, 10)) demoMove(on.world, 0, slot, on.fx - 1, y);
        if (on.every(400, 110) && on.world.onMap(on.fx + 2, y))
            on.world.orderAttackTile(0, slot, on.fx + 2, y);
        if (on.every(400, 200)) demoMove(on.world, 0, slot, on.fx + 2, y + 3);
        if (on.every(400, 290)) demoMove(on.world, 0, slot, on.fx - 4, y);
    }
}

// Vehicles in rows, all turned one way, to see their lamps.
void lamps(const DemoStage& on) {
    constexpr std::string_view kVehicles[] = {
        kTrike,     kRaider,      kStealthRaider, kQuad,           kVelantisTank, kMorvaskarTank, kIlvarTank,
        kSiegeTank, kMissileTank, kSonicTank,     kDevastatorTank, kDeviator,     kMcv,           kHarvester};
    if (on.t != 1) return;
    const std::string only = demoSetting("VYR_VFX_DEMO_ONLY");
    std::vector<int> types;
    // Types that the data lacks, or that the setting rules out, are dropped before the places are
    // worked out, so the grid has no holes.
    for (const std::string_view name : kVehicles)
        if (const int type = on.unit(name); type >= 0 && (only.empty() || only == name))
            types.push_back(type);
    const int count = static_cast<int>(types.size()),
              columns = std::clamp(demoNumber("VYR_VFX_DEMO_COLS", 4), 1, 16);
    // Centres a grid with three cells from one vehicle to the next. 14 types in 4 columns make (14
    // + 3) / 4 = 4 rows, and both offsets are (12 - 3) / 2 = 4. Vehicle 5 is then in column 1 of
    // row 1, at fx - 1, fy - 1. With fewer types than columns the count itself sets the width.
    const int left = on.fx - (std::min(columns, count) * 3 - 3) / 2;
    const int top = on.fy - ((count + columns - 1) / columns * 3 - 3) / 2;
    for (int k = 0; k < count; ++k) {
        const int slot =
            on.addUnit(on.side, types[DemoStage::at(k)], left + k % columns * 3, top + k / columns * 3);
        game::Unit* vehicle = on.living(on.side, slot);
        if (!vehicle) continue;
        // The mask keeps the setting within 0..31, so 40 becomes 8. The wanted turret facing is
        // set as well, so the turret has no reason to turn away from the hull.
        vehicle->facing = vehicle->turretFacing = vehicle->turretWanted =
            demoNumber("VYR_VFX_DEMO_FACING", 12) & 31;
        vehicle->modernHeading = -1;
    }
}

// Ten tanks go back and forth through a gap in a wall.
class MarchScene {
public:
    // Builds once, then on each tick writes the record and decides whether the next leg is due.
    // The record comes before that decision, so it also covers the ticks on which no order is
    // given.
    void play(const DemoStage& on) {
        if (!std::exchange(built_, true)) setUp(on);
        // True when each living tank has come to rest. Lost tanks do not count, so they cannot
        // hold up the others.
        bool idle = true;
        for (const int slot : tanks_)
            if (const game::Unit* tank = on.living(on.side, slot))
                idle &= tank->stepsLeft == 0 && tank->state != UnitState::Moving;
        record(on);
        // The first leg starts on tick 20. After that at least 30 ticks have to pass, and then the
        // tanks must be idle or more than 700 ticks gone: after an order on tick 20 the next comes
        // on tick 51 at the earliest and on tick 721 at the latest. The upper limit keeps one
        // stuck tank from stopping the scene.
        if (on.t != 20 && (on.t <= sent_ + 30 || (on.t <= sent_ + 700 && !idle))) return;
        // Even legs lead to the right and odd ones back to the left. All tanks get the same cell
        // as their goal, so they also have to crowd around it.
        const int x = leg_ % 2 ? on.fx - 8 : on.fx + 7, y = on.fy - 4;
        for (const int slot : tanks_)
            if (on.living(on.side, slot) && on.world.onMap(x, y)) on.world.orderMove(on.side, slot, x, y);
        // The leg is advanced inside this call. Whoever removes the log line has to keep the
        // increment, or the tanks would be sent to the same side each time.
        SDL_Log("march demo: tick %d: leg %d -> %d,%d", on.t, leg_++, x, y);
        sent_ = on.t;
    }

private:
    std::vector<int> tanks_;
    bool built_ = false;
    int sent_ = 0, leg_ = 0;
    // Empty unless a log was asked for and could be opened. Otherwise the file is closed together
    // with the scene, which is static and lasts until the program ends.
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file_{nullptr, std::fclose};

    void setUp(const DemoStage& on) {
        const auto wall = [&](int x, int first, int last) {
            for (int y = first; y <= last; ++y)
                on.addBuilding(0, kVelantisWall, on.fx + x, on.fy + y, kOnBareGround);
        };
        // Rows -9 to -2 and 1 to 7 of one column leave rows -1 and 0 open: a gap of two cells. The
        // second wall, four columns farther right, covers rows -6 to 2 and so stands across the
        // way behind the gap, also in the goal's row -4.
        wall(-1, -9, -2);
        wall(-1, 1, 7);
        wall(3, -6, 2);
        const int type = on.lastUnit(on.side == 1   ? kMorvaskarTank
                                     : on.side == 2 ? kIlvarTank
                                                    : kVelantisTank);
        // Two lines of five with an empty row between them: k = 7 stands at fx - 8, fy - 3.
        // Without a tank type the list stays empty.
        for (int k = 0; k < 10 && type >= 0; ++k)
            tanks_.push_back(on.addUnit(on.side, type, on.fx - 10 + k % 5, on.fy - 5 + k / 5 * 2));
        SDL_Log("march demo: 10 tanks at %d,%d (side %d), gap %d,%d..%d, goal %d,%d", on.fx - 10, on.fy - 5,
                on.side, on.fx - 1, on.fy - 1, on.fy, on.fx + 7, on.fy - 4);
        const std::string path = environment("VYR_MARCH_LOG");
        // Mode "w" empties a file that is already there. If it cannot be opened the pointer stays
        // null, and record does nothing.
        if (!path.empty()) file_.reset(std::fopen(path.c_str(), "w"));
    }

    // A line for each tank, to look into its way.
    void record(const DemoStage& on) {
        if (!file_) return;
        // The index is written as the tank's number, so a tank keeps its number when others have
        // been lost.
        for (std::size_t i = 0; i < tanks_.size(); ++i) {
            const game::Unit* tank = on.living(on.side, tanks_[i]);
            if (!tank) continue;
            // Dividing by 65536.0 keeps the fraction of a pixel, which the shift in the other logs
            // cuts off. Readers of the file depend on the order of these columns.
            std::fprintf(file_.get(), "%d,%d,%.3f,%.3f,%d,%d,%u,%d,%d,%d,%d,%d,%d,%d,%d\n", on.t,
                         static_cast<int>(i), tank->x / 65536.0, tank->y / 65536.0,
                         on.world.unitHeading(*tank), tank->pathLen, static_cast<unsigned>(tank->state),
                         tank->destX, tank->destY, tank->modernFlags, tank->modernRouteIndex,
                         tank->modernReplanTimer, tank->modernRouteLen, tank->cellX, tank->cellY);
        }
        // Written out on each tick, so the record reaches up to the last tick even if the program
        // is stopped hard.
        std::fflush(file_.get());
    }
};

void march(const DemoStage& on) {
    static MarchScene scene;
    scene.play(on);
}

// Four units go to and fro around a wall.
void route(const DemoStage& on) {
    struct Traveller {
        // The units start at the left end of their way, so next begins with 1, the right end, and
        // then alternates.
        int slot;
        int next = 1;
        int ordered = 0;
    };
    // Both ends of each way, counted from fx - 3, fy - 4. The first way runs from fx - 6, fy - 3
    // to fx + 6, fy, and its left end is where the first unit is placed below.
    constexpr std::array<std::array<std::pair<int, int>, 2>, 4> kWays{
        {{{{-3, 1}, {9, 4}}}, {{{-3, 3}, {9, 6}}}, {{{-3, 5}, {9, 1}}}, {{{-3, 7}, {9, 3}}}}};
    static std::vector<Traveller> travellers;
    if (travellers.empty()) {
        const int wall = on.building(kVelantisWall);
        for (int y = on.fy - 3; y <= on.fy + 3 && wall >= 0; ++y) {
            // A wall piece that does not fit is left out with a warning, and the scene goes on
            // with a hole there.
            if (demoBuildingFits(on.world, wall, on.fx, y))
                on.addBuilding(0, wall, on.fx, y, kOnBareGround);
            else
                SDL_Log("demo: WARNING route wall at %d,%d is not on free buildable ground: skipped", on.fx,
                        y);
        }
        int y = on.fy - 3;
        for (const std::string_view name : {kVelantisTank, kMorvaskarTank, kIlvarTank, kTrike}) {
            travellers.push_back({demoAddUnit(on.world, 0, on.lastUnit(name), on.fx - 6, y)});
            // Every second row, -3, -1, 1 and 3, which are the left ends in kWays. A change to one
            // needs the other changed too.
            y += 2;
        }
    }
    for (std::size_t k = 0; k < travellers.size() && on.t >= 10; ++k) {
        Traveller& each = travellers[k];
        const game::Unit* unit = on.living(0, each.slot);
        // The next order waits until four ticks have passed since the last and the unit rests on
        // its destination cell. A unit that is still on its way keeps its order, however long it
        // takes.
        if (!unit || on.t < each.ordered + 4 || unit->stepsLeft != 0 || unit->cellX != unit->destX ||
            unit->cellY != unit->destY)
            continue;
        const auto [x, y] = kWays[k][static_cast<std::size_t>(each.next++ % 2)];
        demoMove(on.world, 0, each.slot, on.fx - 3 + x, on.fy - 4 + y);
        each.ordered = on.t;
    }
}

// Pairs each scene's name with its function. The two lambdas fix the second argument of
// harvestCycle; they capture nothing, so they turn into plain function pointers.
constexpr DemoScene kScenes[] = {{"infantry", infantry},
                                 {"turretfog", turretInFog},
                                 {"airdefence", airDefence},
                                 {"ornithopter", ornithopters},
                                 {"carryall", carryall},
                                 {"refinery", refinery},
                                 {"worm", worm},
                                 {"mcv", mcv},
                                 {"harvestcycle", [](const DemoStage& on) { harvestCycle(on, false); }},
                                 {"airlift", [](const DemoStage& on) { harvestCycle(on, true); }},
                                 {"crash", crash},
                                 {"column", column},
                                 {"lamps", lamps},
                                 {"march", march},
                                 {"route", route}};

} // namespace

// The span points into a table that lasts as long as the program, so callers may keep it.
std::span<const DemoScene> unitScenes() {
    return kScenes;
}

} // namespace vyr::platform
