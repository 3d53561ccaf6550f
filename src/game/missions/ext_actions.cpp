// Which event of an extended script does what; the larger changes are in ext_world.cpp. Operands may come
// from variables and hold anything: a type, side, slot or index outside its table makes an action do nothing.
#include "game/computer/ai_fields.h"
#include "game/missions/ext_runner.h"

#include <algorithm>

namespace vyr::game {

namespace {

// Carries out one action of an extended mission script. executeAction adds the action's estimated
// cost to the running total and passes it, by the range its kind falls in, to the function for the
// world, units, buildings, cells, orders or script variables. Actions on units, buildings and
// cells change one object that the caller has found, while most orders go to the selected units of
// a side and then give the selection back. Arithmetic on fields and variables goes through
// valueOperation, so the same mode number means the same operation for all of them.
constexpr int kMostOrders = 64;

u32 withFlag(u32 flags, const Operands& e) {
    // Only the low five bits choose the flag, so the shift stays within 32 bits: 33 means bit 1.
    // Mode 0 sets it, 1 clears it, 2 flips it, and others leave the flags alone.
    const u32 bit = 1u << (e.value & 31);
    return e.mode == 0 ? flags | bit : e.mode == 1 ? flags & ~bit : e.mode == 2 ? flags ^ bit : flags;
}

i32 withHealth(i32 health, u32 most, const Operands& e) {
    // With the option the value is a percentage of the full health, worked out in 64 bits so that
    // the product cannot overflow. For health 150 of 400, a value of 25 means 100: mode 0 leaves
    // 50, any other mode gives 250. The result stays between 0 and the full health.
    const i64 amount = e.option != 0 ? i64{e.value} * most / 100 : e.value;
    return static_cast<i32>(std::clamp<i64>(e.mode != 0 ? health + amount : health - amount, 0, most));
}

} // namespace

// One of the operations that an event's mode chooses.
i32 ExtEventRunner::valueOperation(i32 value, i32 operand, int op) {
    // Sums and products are formed in 64 bits and then brought back to 32 by wrap, as signed
    // overflow in 32 bits would be undefined.
    const i64 v = value;
    const int shift = operand & 31;
    // One draw for operations 19 to 24, even if the operand is 0, and none for the others, so they
    // do not move the random sequence on.
    const i64 r = op >= 19 && op <= 24 ? world.draw() : 0;
    switch (op) {
    case 0: return operand;
    case 1: return wrap(v + operand);
    case 2: return wrap(v - operand);
    // A percentage: 250 and 40 give 10000 / 100 = 100. The product is wrapped before the division,
    // so a very large one does not give the true share.
    case 3: return wrap(v * operand);
    // Division by 0 keeps the value, while the remainder below gives 0. In 64 bits the smallest
    // i32 divided by -1 is defined as well.
    case 4: return wrap(v * operand) / 100;
    case 5: return operand == 0 ? value : wrap(v / operand);
    case 6: return operand == 0 ? 0 : wrap(v % operand);
    case 7: return std::min(value, operand);
    case 8: return std::max(value, operand);
    // Bounded at one end only: this one does not go above 255 but may be negative, and the next
    // does not go below 0 but may pass 255.
    case 9: return std::min(wrap(v + operand), 255);
    case 10: return std::max(wrap(v - operand), 0);
    case 11: return value & operand;
    case 12: return value | operand;
    case 13: return value ^ operand;
    case 14: return wrap(v << shift);
    case 15: return value >> shift;
    case 16: return wrap(static_cast<u32>(value) | 1u << shift);
    case 17: return wrap(static_cast<u32>(value) & ~(1u << shift));
    case 18: return wrap(static_cast<u32>(value) ^ 1u << shift);
    case 19: return operand == 0 ? 0 : wrap(r % operand);
    case 20: return operand == 0 ? value : wrap(v + r % operand);
    case 21: return operand == 0 ? value : wrap(v - r % operand);
    case 22: return operand == 0 ? 0 : wrap(v * (r % operand));
    case 23:
    case 24: {
        // The operand is a percentage of the value that bounds the random part: 200 and 25 give a
        // spread of 50, so the change is smaller than 50. A share that rounds to 0, such as 25
        // percent of 3, returns early, because a remainder by 0 is undefined.
        const i32 spread = wrap(v * operand) / 100;
        if (spread == 0) return value;
        return wrap(op == 23 ? v + r % spread : v - r % spread);
    }
    default: return value;
    }
}

// What an action costs, in objects looked at: more for what changes the surroundings of a place or goes
// through all that a side has.
std::size_t ExtEventRunner::workOf(int kind, const Operands& e) const {
    constexpr std::size_t kSmall = 10, kCircle = 100, kSide = 1000;
    const std::size_t map = world.cells.size();
    // Counts both ends, so 10 to 14 is 5 cells. A reversed range counts as 1 and one beyond the
    // map as the map's size, so wild operands can neither shrink the total nor blow it up.
    const auto span = [](i64 from, i64 to, int size) {
        return static_cast<std::size_t>(std::clamp<i64>(to - from + 1, 1, size));
    };
    // The count may come from a variable, so it is bounded before it enters the estimate.
    const auto times = [&e](int least, int most) {
        return static_cast<std::size_t>(std::clamp(e.count, least, most));
    };
    switch (kind) {
    case eventkind::SwitchSide:
    case eventkind::HideMap: return map;
    case eventkind::Reveal: return e.count == 0 ? map : kCircle;
    case eventkind::SpawnUnits: return kCircle * times(1, 25);
    case eventkind::Concrete:
        return kCircle + span(e.x[0], e.x[1], world.width) * span(e.y[0], e.y[1], world.height);
    case eventkind::Bloom:
        // The square reaches count cells to each side and is counted twice: a count of 3 gives 100
        // + 2 * 7 * 7 = 198. The count is widened before the minus sign, since the smallest int
        // has no positive counterpart.
        return kCircle +
               2 * span(-i64{e.count}, e.count, world.width) * span(-i64{e.count}, e.count, world.height);
    case eventkind::ReplaceTiles: return map * times(1, 6);
    case eventkind::Strike:
    case eventkind::AddUnit:
    case eventkind::ChangeTiles: return kCircle;
    // Grows with the square of the radius: 5 costs 10 + 4 * 25 = 110, and from 7 on it stays at
    // 206.
    case eventkind::RevealAround: return kSmall + 4 * times(0, 7) * times(0, 7);
    case eventkind::SetRelation:
    case eventkind::EliminateSide:
    case eventkind::TechLevel:
    case eventkind::AddBuilding:
    case eventkind::AddRuin:
    case eventkind::UpgradeBuildings: return kSide;
    case eventkind::BuildingOwner: return kCircle;
    case eventkind::Sound:
    case eventkind::Message:
    case eventkind::UnitOwner:
    case eventkind::HideCell:
    case eventkind::RepairUnit:
    case eventkind::Deploy:
    case eventkind::RepairBuilding:
    case eventkind::SellBuilding: return kSmall;
    // Relies on the order of the kinds. Orders from Move to SpecialWeapon cost as much as a whole
    // side, since most go through all its units; the ones that touch a single object are listed
    // above. Kinds after them cost nothing, and whatever else comes before them costs 1.
    default: return kind < eventkind::Move ? 1 : kind > eventkind::SpecialWeapon ? 0 : kSide;
    }
}

// The kinds must stay sorted by group, because each test checks just the upper end of a range: a
// kind added in the wrong place would reach the wrong function. The object is a slot or index
// whose meaning depends on the group; world and script actions do not get it. The cost is added
// even if the action then does nothing.
void ExtEventRunner::executeAction(int kind, const Operands& e, int object) {
    work += workOf(kind, e);
    if (kind < eventkind::KillUnit)
        worldAction(kind, e);
    else if (kind < eventkind::KillBuilding)
        unitAction(kind, e, object);
    else if (kind < eventkind::RemoveCrate)
        buildingAction(kind, e, object);
    else if (kind < eventkind::Move)
        cellAction(kind, e, object);
    else if (kind < eventkind::SetVariable)
        orderAction(kind, e, object);
    else
        scriptAction(kind, e);
}

// ---------------------------------------------------------------- The mission, its sides and new things

void ExtEventRunner::worldAction(int kind, const Operands& e) {
    // Cut to 0 to 7, because the number indexes the sides and their computer players straight
    // away.
    const int side = e.side & 7, x = e.x[0], y = e.y[0];
    Side& s = world.sides[side];
    AiBlock& computer = world.ai[side];
    // The event's mode is the operation and its value the operand, applied to whatever number the
    // case passes in.
    const auto changed = [&](i32 old) { return valueOperation(old, e.value, e.mode); };
    const auto change = [&](AiBlock& block, auto field) {
        writeField(block, field, changed(readField(block, field)));
    };
    switch (kind) {
    case eventkind::CarryallDelivery:
    case eventkind::StarportDelivery: addDelivery(e, kind + 1); break;
    case eventkind::SetRelation: setRelation(side, e.type & 7, e.mode, e.option != 0); break;
    case eventkind::EliminateSide: eliminateSide(s); break;
    case eventkind::SellOff: writeField(computer, mind::sellOffMode, 1); break;
    case eventkind::Sound:
        if (e.option != 0)
            world.playSound(e.value, x, y);
        else
            soundForAll(e.value, e.mode != 0);
        break;
    case eventkind::UnitBuildInterval: change(computer, mind::unitBuildInterval); break;
    case eventkind::AttackInterval: change(computer, mind::attackInterval); break;
    case eventkind::Credits: setCash(side, e.mode, e.value); break;
    case eventkind::TechLevel:
        s.techLevel = changed(s.techLevel);
        if (e.option != 0) world.updateIcons(side);
        break;
    case eventkind::Win:
    case eventkind::Lose: world.missionOutcome(kind == eventkind::Win); break;
    case eventkind::SwitchSide: switchMySide(side, e.mode, e.option != 0); break;
    case eventkind::HideMap: hideMap(); break;
    case eventkind::Reveal:
        // A count of 0 means the whole map, and workOf charges it as such.
        if (e.count == 0)
            world.revealMap();
        else
            world.revealCircle(x, y, e.count);
        break;
    case eventkind::ShowTimer: world.missionTimer = changed(world.missionTimer); break;
    case eventkind::HideTimer: world.missionTimer = -1; break;
    case eventkind::Message:
        // Mode 0 plays the usual message sound, 2 and 3 play the one named in the event's data,
        // and any other mode is silent. The text appears in each case.
        if (e.mode == 0) world.speech("S_CHATMSG", true, 0, 0);
        if (e.mode == 2 || e.mode == 3) soundForAll(e.wideData(), e.mode == 3);
        world.messages.push_back({wide(e.data + 21), world.ticks});
        break;
    case eventkind::SpawnUnits: spawnUnits(e); break;
    case eventkind::SetCondition: setCondition(e.side, e.value); break;
    case eventkind::SetEventDone:
        // The index may come from a variable, so it is checked at both ends before the event's
        // flags are touched.
        if (e.value >= 0 && static_cast<u32>(e.value) < script.events.size()) {
            u8& flags = script.events[e.value][eventrecord::Flags];
            flags = static_cast<u8>(e.option != 0 ? flags | eventflag::HasRun : flags & ~eventflag::HasRun);
        }
        break;
    case eventkind::Music: {
        const char* text = reinterpret_cast<const char*>(e.data);
        // The search for the closing zero ends after 25 bytes, so a name that fills them all needs
        // none.
        world.missionText.assign(text, std::find(text, text + 25, '\0'));
        break;
    }
    case eventkind::Strike: strike(e); break;
    case eventkind::AddUnit: addUnit(e); break;
    case eventkind::AddBuilding: addBuilding(e); break;
    case eventkind::FireAtPoint: fireAtPoint(e); break;
    case eventkind::AddExplosion: addExplosion(e); break;
    case eventkind::AddCrate: addCrate(e); break;
    case eventkind::Concrete: layConcrete(e); break;
    case eventkind::Bloom: spiceBloom(x, y, e.count, e.mode, e.option != 0); break;
    case eventkind::Shake: world.shakeTicks = e.value; break;
    case eventkind::MoveView: moveView(x, y, e.mode == 0, e.option != 0); break;
    case eventkind::ChangeTiles: changeTiles(e); break;
    case eventkind::ReplaceTiles: replaceTiles(e); break;
    case eventkind::AddRuin: addRuin(side, e.type, x, y); break;
    case eventkind::FireAtObject: fireAtObject(e); break;
    case eventkind::RestartCondition: restartCondition(e.value); break;
    case eventkind::TransferCredits: transferCredits(side, e.mode, e.value); break;
    case eventkind::UpgradeBuildings: setBuildingUpgrades(side, e.type, e.mode, e.value); break;
    case eventkind::StarportStock:
        if (isUnitType(e.type)) s.starportStock[e.type] = changed(s.starportStock[e.type]);
        break;
    case eventkind::StarportPrice:
        // The option puts back the price from the unit's template. Otherwise the price is changed
        // but kept from falling below 0; the stock above has no such floor.
        if (isUnitType(e.type))
            s.starportPrice[e.type] = e.option != 0 ? static_cast<i32>(world.unitTemplate(e.type).cost)
                                                    : std::max(changed(s.starportPrice[e.type]), 0);
        break;
    // The cast to i8 makes 255 into -1, so both ways of writing an empty place store the same
    // value. A place outside 0 to 7 or an unknown type changes nothing.
    case eventkind::StarportOffer:
        // 255 leaves the place empty.
        if (e.count >= 0 && e.count <= 7 && (e.type == -1 || e.type == 255 || isUnitType(e.type)))
            s.starportOffer[e.count] = static_cast<i8>(e.type);
        break;
    case eventkind::ComputerValue: changeComputerValue(computer, e); break;
    default: break;
    }
}

// ---------------------------------------------------------------- On each object that was found

void ExtEventRunner::unitAction(int kind, const Operands& e, int slot) {
    const int side = e.side & 7;
    Unit* unit = world.unit(side, slot);
    // The slot may have been emptied by an earlier action since the caller found it.
    if (!unit) return;
    Unit& u = *unit;
    const bool dead = u.state == UnitState::Dead;
    // Kept so that the end of the function can tell whether the action changed the type, whichever
    // case did it, and have the side's counts put right.
    const u32 type = u.type;
    switch (kind) {
    case eventkind::KillUnit:
        if (dead) break;
        // Without a trace, what hangs under a carryall stays behind, if there is room below. A delivery
        // goes with its flyer.
        if (e.option == 0 || (!(u.flags & unit::DeliveryFlyer) && !world.endAirlift(u))) {
            // Taken without the option, or when endAirlift returns false for a unit that is not a
            // delivery flyer. The order of the tests matters: endAirlift is not called for an
            // ordinary kill or for such a flyer.
            world.destroyUnit(u);
        } else {
            // The silent way marks the unit dead by hand, with a single death tick and nothing
            // tracked, in place of calling destroyUnit.
            u.state = UnitState::Dead;
            u.deathTicks = 1;
            u.trackedSlot = kNoSlot;
        }
        break;
    case eventkind::UnitHealth:
        if (dead) break;
        u.health = withHealth(u.health, world.templateOf(u).maxHealth, e);
        // Health that reaches 0 must end in destroyUnit, or a unit without health would go on
        // living. The test for dead units above keeps one from being destroyed twice.
        if (u.health == 0) world.destroyUnit(u);
        break;
    case eventkind::UnitOwner:
        // An event for all sides meets the new owner's, too: they stay as they are.
        if (e.type >= 0 && e.type < kSides && e.type != side)
            world.changeUnitOwner(side, e.type, slot, false);
        break;
    case eventkind::UnitType:
        // Does nothing if the option is set or the type is not in the table.
        if (e.option == 0 && isUnitType(e.type)) becomeType(u, e.type);
        break;
    case eventkind::UnitFlag: u.flags = withFlag(u.flags, e); break;
    case eventkind::UnitField: unitField(u, e.count, e.type, e.mode, e.value); break;
    case eventkind::SelectUnit:
        chosen(u) = true;
        if (e.option != 0) u.selectedBackup = false;
        break;
    case eventkind::AirliftUnit: airliftUnit(side, e.x[0], e.y[0], e.option != 0, slot); break;
    default: break;
    }
    if (u.type != type) recountType(world.sides[side], u, type);
}

void ExtEventRunner::buildingAction(int kind, const Operands& e, int slot) {
    const int side = e.side & 7;
    Building* building = world.building(side, slot);
    if (!building) return;
    Building& b = *building;
    const bool dead = b.state == UnitState::Dead;
    switch (kind) {
    case eventkind::KillBuilding:
        if (dead) break;
        if (e.option == 0) {
            world.destroyBuilding(b, false);
        } else {
            // The silent way, as for units: the building is marked dead with one tick on its
            // timer, and its attacker is forgotten.
            b.state = UnitState::Dead;
            b.deathTimer = 1;
            b.attackerSlot = kNoSlot;
        }
        break;
    case eventkind::BuildingHealth:
        if (dead) break;
        b.health = withHealth(b.health, world.templateOf(b).maxHealth, e);
        if (b.health == 0) world.destroyBuilding(b, false);
        break;
    case eventkind::BuildingOwner:
        if (e.type < 0 || e.type >= kSides || e.type == side) break;
        // The flag is set for captureBuilding and taken back if the capture is refused, or the
        // building would keep a mark for an entry that did not happen. Giving a building to its
        // own side stops before this.
        b.flags |= building::InfiltratorEntering;
        if (!world.captureBuilding(side, e.type, slot)) b.flags &= ~building::InfiltratorEntering;
        break;
    case eventkind::BuildingType:
        if (isBuildingType(e.type)) becomeType(world.sides[side], b, e.type);
        break;
    case eventkind::BuildingFlag: b.flags = withFlag(b.flags, e); break;
    case eventkind::BuildingField: buildingField(b, e.count, e.type, e.mode, e.value); break;
    case eventkind::SelectBuilding:
        chosen(b) = true;
        if (e.option != 0) b.selectedBackup = false;
        break;
    default: break;
    }
}

void ExtEventRunner::cellAction(int kind, const Operands& e, int object) {
    if (kind == eventkind::RemoveCrate) {
        // The remainder keeps any index inside the table, even a negative one, which the cast
        // makes large and positive. The crate knows its own place, so this comes before the
        // event's x and y are looked at.
        Crate& crate = world.crates[static_cast<u32>(object) % world.crates.size()];
        crate.active = false;
        if (Cell* cell = world.cellAt(crate.x, crate.y)) cell->flags &= ~cell::Crate;
        return;
    }
    const int x = e.x[0], y = e.y[0];
    Cell* cell = world.cellAt(x, y);
    if (!cell) return;
    switch (kind) {
    case eventkind::CellTile: changeMapTile(x, y, e.value, e.mode); break;
    case eventkind::CellFlag: {
        // The old flags are needed below to see which cover the change took away.
        const u32 before = cell->flags;
        const std::size_t index = world.cellIndex(x, y);
        cell->flags = withFlag(before, e);
        world.cellChanged(*cell);
        // When the last bit of spice or concrete goes, the ground gets back the tile it had at the
        // start. Spice takes several bits, so losing one of them while others remain leaves the
        // tile alone. The index is checked because the list of tiles may be shorter than the map.
        for (const u32 cover : {cell::Spice, cell::Concrete})
            if ((before & cover) && !(cell->flags & cover) && index < script.initialTiles.size())
                cell->tile = script.initialTiles[index];
        if (e.value >= 20 && e.value <= 22) refreshSpice(x, y, x + 2, y + 2); // the resource's own flags
        break;
    }
    case eventkind::CellField: cellField(x, y, e.count, e.type, e.mode, e.value); break;
    case eventkind::RevealAround: world.revealCircle(x, y, e.count); break;
    case eventkind::HideCell: hideTile(x, y); break;
    default: break;
    }
}

// ---------------------------------------------------------------- Orders, as a player gives them

// Gives an order to each selected unit of a side that `fits`, at most 64; then the player has his own
// selection again, if the event says so.
template<class Fits, class Give>
void ExtEventRunner::tellSelected(int side, const Operands& e, Fits fits, Give give) {
    int given = 0;
    for (const Unit& u : liveUnits(world.sides[side])) {
        // Units that are dead or do not fit are passed over without using up one of the 64 orders.
        if (!chosen(u) || u.state == UnitState::Dead || !fits(world.templateOf(u))) continue;
        give(static_cast<int>(u.slot));
        if (++given == kMostOrders) break;
    }
    // Comes after the loop, which still reads the script's own selection, and runs even if no unit
    // got an order.
    restoreUnitSelection(side, e.option != 0);
}

void ExtEventRunner::orderAction(int kind, const Operands& e, int object) {
    // For the two attacks on objects the roles are swapped: side is the owner of the target, and
    // other, from the type operand, is the side whose units attack.
    const int side = e.side & 7, other = e.type & 7, x = e.x[0], y = e.y[0];
    Side& s = world.sides[side];
    using Traits = formats::UnitTemplate;
    const auto all = [](const Traits&) { return true; };
    const auto armed = [](const Traits& t) { return t.primaryWeapon != -1; };
    const auto vehicle = [](const Traits& t) { return !t.isInfantry; };
    // Asks for no weapon, unlike armed: it merely leaves out three kinds, so other unarmed units
    // can be sent at a building too.
    const auto attacksBuildings = [](const Traits& t) {
        return t.kind != kind::Harvester && t.kind != kind::Mcv && t.kind != kind::Thumper;
    };
    // Fills in the side and hands the order to the world's list rather than acting at once.
    const auto give = [&](Order order) {
        order.side = side;
        world.append(std::move(order));
    };
    const bool now = e.option != 0; // what is cancelled goes at once, without being held first
    switch (kind) {
    case eventkind::Move:
        tellSelected(side, e, all, [&](int unit) { world.orderMove(side, unit, x, y); });
        break;
    case eventkind::Dock:
        tellSelected(side, e, all, [&](int unit) {
            give({.type = OrderType::DockAtRefinery, .slot = unit, .targetSide = side, .targetSlot = object});
        });
        break;
    case eventkind::RepairAt:
        tellSelected(side, e, vehicle, [&](int unit) {
            give({.type = OrderType::RepairUnit, .slot = unit, .targetSide = side, .targetSlot = object});
        });
        break;
    case eventkind::RepairUnit:
        // Meant for the one unit that was found, not the selection, so it checks for a living
        // vehicle itself. Unlike RepairAt it names no target slot.
        if (const Unit* u = world.unit(side, object);
            u && u->state != UnitState::Dead && vehicle(world.templateOf(*u)))
            give({.type = OrderType::RepairUnit, .slot = object, .targetSide = side});
        break;
    case eventkind::AttackUnit:
        tellSelected(other, e, armed, [&](int unit) { world.orderAttackUnit(other, unit, side, object); });
        break;
    case eventkind::AttackBuilding:
        tellSelected(other, e, attacksBuildings,
                     [&](int unit) { world.orderAttackBuilding(other, unit, side, object); });
        break;
    case eventkind::AttackCell:
        tellSelected(side, e, armed, [&](int unit) { world.orderAttackTile(side, unit, x, y); });
        break;
    case eventkind::Guard:
        tellSelected(side, e, armed, [&](int unit) { give({.type = OrderType::Guard, .slot = unit}); });
        break;
    case eventkind::Scatter:
        tellSelected(side, e, all, [&](int unit) { give({.type = OrderType::Scatter, .slot = unit}); });
        break;
    case eventkind::Retreat: {
        int homeX = 0, homeY = 0;
        // Looked up once for all units. If there is no base position, no order is given, but
        // tellSelected still runs to restore the selection.
        const bool home = world.findBestBasePosition(side, homeX, homeY);
        tellSelected(side, e, all, [&](int unit) {
            if (home) give({.type = OrderType::Retreat, .slot = unit, .x = homeX, .y = homeY});
        });
        break;
    }
    case eventkind::Stop:
        tellSelected(side, e, all, [&](int unit) { world.orderStop(side, unit); });
        restoreBuildingSelection(side, e.option != 0);
        break;
    case eventkind::Deploy: give({.type = OrderType::Deploy, .slot = object}); break;
    case eventkind::ReselectBuildings:
    case eventkind::ReselectBuildingsToo: restoreBuildingSelection(side, e.option != 0); break;
    // The counterpart of tellSelected for buildings, with the same limit and the same return of
    // the selection at the end.
    case eventkind::SetPrimary: {
        int given = 0;
        for (const Building& b : liveBuildings(s)) {
            if (!chosen(b) || b.state == UnitState::Dead) continue;
            give({.type = OrderType::SetPrimary, .slot = static_cast<int>(b.slot)});
            if (++given == kMostOrders) break;
        }
        restoreBuildingSelection(side, e.option != 0);
        break;
    }
    case eventkind::RepairBuilding: give({.type = OrderType::RepairBuilding, .slot = object}); break;
    case eventkind::SellBuilding: give({.type = OrderType::SellBuilding, .slot = object}); break;
    case eventkind::BuildBuilding: give({.type = OrderType::BuildBuilding, .x = e.type}); break;
    case eventkind::CancelBuilding:
        // The hold must be set before the order is appended, so that it is already there when the
        // order is carried out.
        if (now) s.buildingSlot.onHold = 1;
        give({.type = OrderType::CancelBuilding, .x = s.buildingSlot.type});
        break;
    // Places whatever type the side's building slot holds; the event supplies only the position.
    case eventkind::PlaceBuilding:
        give({.type = OrderType::PlaceBuilding,
              .x = x,
              .y = y,
              .targetSide = side,
              .targetSlot = s.buildingSlot.type});
        break;
    case eventkind::BuildUnit: give({.type = OrderType::BuildUnit, .x = e.type}); break;
    case eventkind::CancelUnit:
        // Of one type, or whatever a factory makes.
        for (ProductionSlot& slot : s.unitSlots) {
            // An empty slot has a negative type. A count of 0 then cancels the type the event
            // names, any other count all types made at the factory given by the mode, which may
            // mean several slots at once.
            if (slot.type < 0) continue;
            if (e.count == 0 ? slot.type != e.type : !isMadeAt(slot.type, e.mode)) continue;
            if (now) slot.onHold = 1;
            give({.type = OrderType::CancelUnit, .x = slot.type});
        }
        break;
    case eventkind::StarportPick:
        // No picks while the side's frigate is busy.
        if (!s.frigateBusy) give({.type = OrderType::StarportPick, .x = e.type});
        break;
    case eventkind::StarportUnpick: give({.type = OrderType::StarportUnpick, .x = e.type}); break;
    case eventkind::StarportPurchase: give({.type = OrderType::StarportPurchase}); break;
    case eventkind::StarportCancel: give({.type = OrderType::StarportCancel}); break;
    case eventkind::Upgrade: give({.type = OrderType::Upgrade, .x = e.type}); break;
    case eventkind::CancelUpgrade:
        if (now) s.upgradeSlot.onHold = 1;
        give({.type = OrderType::CancelUpgrade, .x = s.upgradeSlot.type});
        break;
    // The weapon's number travels in targetSlot, and the place is cut to 16 bits for each
    // coordinate.
    case eventkind::SpecialWeapon:
        give({.type = OrderType::SpecialWeapon,
              .x = x & 0xffff,
              .y = y & 0xffff,
              .targetSide = side,
              .targetSlot = e.type});
        break;
    default: break;
    }
}

// ---------------------------------------------------------------- Variables and the order of events

void ExtEventRunner::scriptAction(int kind, const Operands& e) {
    const int result = e.count; // the variable that an event writes
    // The index is cut to a byte, so any number names one of 256 variables: 256 means 0 and -1
    // means 255.
    const auto variable = [this](i64 index) { return script.variables[static_cast<u8>(index)].value; };
    const auto add = [&](i64 amount) { setVariable(result, wrap(variable(result) + amount)); };
    switch (kind) {
    case eventkind::SetVariable: {
        // With the option the target is found through another variable, as in an array: if
        // variable 5 holds 10, type 5 and count 3 write variable 13. The sum is made in 64 bits so
        // that it cannot overflow.
        const i64 target = i64{e.option != 0 ? variable(e.type) : 0} + result;
        setVariable(wrap(target), valueOperation(variable(target), e.value, e.mode));
        break;
    }
    case eventkind::CopyVariable:
        // The source can be indirect too: if variable 2 holds 4, side 2 and type 10 copy variable
        // 14. Side 0 means no offset, so variable 0 cannot supply one.
        setVariable(result, variable(i64{e.side != 0 ? variable(e.side) : 0} + e.type));
        break;
    case eventkind::RandomNumber: {
        // Both ends are included: from type 5 to value 9 the range is 4, and the remainder by 5
        // adds at most 4. If the ends are reversed, the result is the type and nothing is drawn.
        const i64 range = i64{e.value} - e.type;
        setVariable(result, range < 0 ? e.type : wrap(e.type + world.draw() % (range + 1)));
        break;
    }
    case eventkind::CountUnits:
    case eventkind::CountBuildings:
    case eventkind::CountBullets:
    case eventkind::CountExplosions:
    case eventkind::CountCrates:
    case eventkind::CountCells:
    // Each call adds one for the object it was made for, so the total builds up over the calls.
    // Nothing here sets the variable to 0 first; a script that wants a fresh count must do so.
    case eventkind::CountSides: add(1); break;
    case eventkind::CountSpice:
        // Adds the amount of spice in the cell, moved down from its place among the flags, and not
        // just 1 for a cell that has some.
        if (const Cell* cell = world.cellAt(e.x[0], e.y[0]))
            add((cell->flags & cell::Spice) >> cell::SpiceShift);
        break;
    case eventkind::CountMarks:
        if (const Cell* cell = world.cellAt(e.x[0], e.y[0])) add(cell->mark);
        break;
    case eventkind::GetTick: setVariable(result, static_cast<i32>(world.ticks)); break;
    case eventkind::GetSide: setVariable(result, world.playerSide()); break;
    case eventkind::GetDifficulty: setVariable(result, world.difficulty); break;
    case eventkind::Call: callBlock(e.value); break;
    // This and the next two only raise a counter in the script's state; the events are not left or
    // skipped at this point.
    case eventkind::LeaveCall: ++script.breakCount; break;
    case eventkind::LeaveLoop: ++script.loopBreak; break;
    case eventkind::Skip: ++script.skipFlag; break;
    default: break;
    }
}

} // namespace vyr::game
