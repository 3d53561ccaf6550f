// Sorts new units into groups, and sends off those that a delivery has brought.
#include "game/computer/ai_controller.h"

namespace vyr::game {

namespace {

// What becomes of a group whose delivery has landed.
enum Arrival { GuardThere = 0, HuntThere = 1, ComeHome = 2 };

// Units with either flag are passed over in groupNewUnits() before their delivery is looked at, so
// they are sorted in only once the flags are gone.
constexpr u32 kNotOurs = unit::Airborne | unit::DeliveryFlyer;

} // namespace

// The group that collects the units of one delivery, opened if need be; 255 when none is free.
int AiController::findGroupForDelivery(int delivery) {
    // Holds the first free group as a fallback until a group already open for this delivery
    // replaces it. While the task is Delivery, the status holds the delivery's number.
    int found = group::kNone;
    bool open = false;
    for (int g = 1; g < group::kCount; ++g) {
        if (!get(g, group::InUse)) {
            if (found == group::kNone) found = g;
        } else if (get(g, group::Task) == task::Delivery && get(g, group::Status) == (delivery & 0xff)) {
            found = g;
            open = true;
        }
    }
    // A group that was already open is returned untouched. A new one gets a makeshift strength,
    // because monitorGroups() would free a group with 0 before its units have joined.
    if (open || found == group::kNone) return found;
    set(found, group::InUse, 1);
    set(found, group::Status, delivery);
    set(found, group::Task, task::Delivery);
    set(found, group::Strength, 100);
    dropTarget(found);
    return found;
}

// The strength of the receiving group is not updated here; its next count has to do that.
void AiController::mergeGroups(int from, int to) {
    for (Unit& unit : liveUnits(own)) {
        if (unit.group == from) unit.group = static_cast<u8>(to);
    }
    set(from, group::InUse, 0);
}

void AiController::deployOrder(int unitSlot) {
    world.append({.type = OrderType::Deploy, .side = side, .slot = unitSlot & 0xffff});
}

// A unit that changed sides fights on its own.
void AiController::startOwnHunt(Unit& unit) {
    const int g = firstFreeGroup();
    // Without a free group the unit keeps its flags and stays ungrouped, so the next grouping
    // tries again.
    if (g == 0) return;
    unit.group = static_cast<u8>(g);
    // Must come before the timer is set, since it fills in the full budget and the short one of 2
    // targets would be lost.
    huntMode(g, true);
    set(g, group::HuntTimer, 2);
    set(g, group::Strength, groupStrength(g, task::Hunt));
    unit.flags &= ~unit::Returned;
    if (world.kindOf(unit) == kind::SelfDestructing && world.draw() & 1)
        deployOrder(static_cast<int>(unit.slot));
}

// Engineers and saboteurs only enter buildings. A group that hunts would leave them standing, and saboteurs
// are sent by themselves.
bool AiController::isIdleVisitor(const Unit& unit) const {
    const int unitKind = world.kindOf(unit);
    if (unitKind != kind::Capturer && unitKind != kind::Saboteur) return false;
    // Reads the group's record, so the unit must belong to a real group; the caller has ruled out
    // 255.
    return get(unit.group, group::Task) == task::Hunt ||
           (unitKind == kind::Saboteur && unit.group == get(mind::newUnitsGroup));
}

void AiController::groupNewUnits(int group, bool force) {
    clearSelection();
    // Each side has its turn once in 32 ticks: side 3 at ticks 3, 35, 67 and so on. The selection
    // has been cleared by then even when it is not this side's turn.
    if (!force && (world.ticks & 31) != static_cast<u32>(side)) return;
    // Only looked up, not claimed. If no group is free, nothing is sorted at all this time.
    int sent = firstFreeGroup();
    if (sent == 0) return;

    const int mode = get(mind::sellOffMode);
    int arriving = 0, stealthy = 0, saboteurs = 0, joined = 0;
    for (Unit& u : liveUnits(own)) {
        if (u.group != group::kNone) {
            // Members of a group in use stay where they are, except idle visitors in normal mode.
            // Units whose group has since been freed are released and sorted anew below.
            if (get(u.group, group::InUse) && (mode != 0 || !isIdleVisitor(u))) continue;
            u.group = group::kNone;
        }
        // Mode 0 sorts by type and origin, 1 and 2 gather whatever has stopped moving into one
        // group, and above 2 nobody is grouped.
        if (mode > 2 || u.flags & kNotOurs) continue;
        if (mode != 0) {
            if (u.stepsLeft != 0) continue;
            u.group = static_cast<u8>(sent);
            if (u.state == UnitState::Guarding) {
                world.unitAdjustState(u, UnitState::Idle);
                u.selected = true;
            }
            ++arriving;
            continue;
        }

        const int unitKind = world.kindOf(u);
        if (unitKind == kind::Harvester || unitKind == kind::Carryall || unitKind == kind::Mcv) continue;
        if (unitKind == kind::Saboteur) {
            // Only counted here and left without a group, because doSaboteur() and doDalvis() pick
            // their units from the ungrouped ones.
            ++saboteurs;
            continue;
        }
        if (unitKind == kind::StealthInfantry) {
            ++stealthy;
            continue;
        }
        if (u.state == UnitState::LeavingBuilding || u.state == UnitState::MovingAway ||
            u.state == UnitState::Unused20 || u.stepsLeft != 0) {
            // Left for a later call. The count also holds back a landed delivery below, whose last
            // units may still be among these.
            ++arriving;
        } else if (u.flags & (unit::Returned | unit::Deviated)) {
            startOwnHunt(u);
        } else if (u.flags & unit::Delivered) {
            // Cleared so that the unit is not taken for a fresh delivery again. Its deviateLeft
            // serves as the delivery's number in what follows.
            u.flags &=
                ~(unit::Delivered | unit::Deviated | unit::DeliveryFlyer | unit::Returned | unit::Airborne);
            if (own.deliveries[u.deviateLeft % 10u].method == 2) {
                u.group = get(mind::newUnitsGroup);
            } else {
                const int g = findGroupForDelivery(u.deviateLeft);
                u.group = static_cast<u8>(g);
                set(g, group::Flags, get(g, group::Flags) | group::Joined);
            }
        } else {
            u.group = static_cast<u8>(group);
            if (u.state == UnitState::Dead) continue;
            u.selected = true;
            ++joined;
        }
    }
    set(group, group::Strength, groupStrength(group, get(group, group::Task)));

    // At most one landed group leaves per call; the others keep their flag and wait for the next.
    if (arriving == 0) {
        for (int g = 1; g < group::kCount; ++g) {
            if (!(get(g, group::Flags) & group::Landed)) continue;
            set(g, group::Flags, get(g, group::Flags) & ~group::Landed);
            sendDeliveredGroup(g);
            sent = g;
            break;
        }
    }
    // With units arriving the loop above did not run, so `sent` is still the free group they were
    // put in. It is claimed only now.
    if (mode == 1 && arriving != 0) {
        huntMode(sent, true);
        set(sent, group::Strength, groupStrength(sent, task::Hunt));
        commence(sent);
    }
    if (mode == 0) {
        // Both methods return at once when forced, so a forced grouping sends out no special
        // infantry.
        if (stealthy >= 5) doDalvis(force);
        if (saboteurs >= 1) doSaboteur(force);
    }
    if (joined >= 1) guardOrder();
}

void AiController::sendDeliveredGroup(int group) {
    switch (get(group, group::OnArrival)) {
    case ComeHome: returnToBase(group); break;
    case HuntThere:
        // The hunt starts from the last unit in the side's list. With no unit at all the group is
        // left as it was.
        if (const int last = own.tail[static_cast<u32>(SlotKind::Unit)]; last != -1) {
            const Unit& unit = own.units[static_cast<u32>(last)];
            huntMode(group, false);
            set(group, group::TargetSide, 0);
            setPoint(group, cellOf(unit.x), cellOf(unit.y));
        }
        break;
    case GuardThere:
    default:
        for (Unit& unit : liveUnits(own)) {
            if (unit.group != group) continue;
            // Selected and ordered one at a time, so each unit gets a guard order of its own.
            selectOnly(unit);
            guardOrder();
        }
        // The next delivery of this number must not take them along.
        set(group, group::Status, status::Guards);
        for (int g = 1; g < group::kCount; ++g) {
            if (g == group || !get(g, group::InUse) || get(g, group::Task) != task::Delivery ||
                get(g, group::Status) != status::Guards)
                continue;
            // Guards of earlier deliveries are kept together in one group, which also gives this
            // group's number back. There is nothing left to order, hence the return.
            mergeGroups(group, g);
            return;
        }
        break;
    }
    selectGroup(group, false);
    // Guards still have the task Delivery, for which commence() does nothing, so only the other
    // two arrivals get orders here.
    commence(group);
}

} // namespace vyr::game
