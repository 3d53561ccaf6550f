// What single units do beside their group's task: they shoot back, help each other, pick up crates and
// fall back into line.
#include "game/computer/ai_controller.h"

#include <algorithm>

namespace vyr::game {

namespace {

// Walks a group unit by unit and turns what happened to a unit lately into selections and orders.
// doStopStartStuff lists the members in action, then answers fresh hits directly, while calm units
// may join a fight chosen by findMostAppropriateTarget, look for a crate or wait for commence. The
// orders name no unit, so the selection has to be made before them. The OwnFight flag carries a
// unit's private fight from one pass to the next.
u32 distance2(const Unit& a, const Unit& b) {
    const int dx = a.x / (1 << 21) - b.x / (1 << 21), dy = a.y / (1 << 21) - b.y / (1 << 21);
    return static_cast<u32>(dx * dx + dy * dy);
}

// In squared cells, just under 64 cells: 63 in a straight line gives 3969 and is near enough, 64
// gives 4096 and is not.
constexpr u32 kHelpRange2 = 4094;
constexpr int kAllied = 0;

} // namespace

// True when a member of the group reacted to whoever hit it.
bool AiController::doStopStartStuff(int group, int spread, bool retarget) {
    if (own.first(SlotKind::Unit) == -1) return false;
    clearSelection();
    // Holds pointers, so a new target taken by a listed member is already seen by those handled
    // after it in this pass.
    fighting.clear();
    for (const Unit& unit : liveUnits(std::as_const(own))) {
        if (unit.group == group && unit.state != UnitState::Dead && inAction(unit)) fighting.push_back(&unit);
    }

    bool reacted = false;
    int waiting = 0;
    for (Unit& u : liveUnits(own)) {
        if (u.group != group) continue;
        const formats::UnitTemplate& traits = world.templateOf(u);

        if (u.flags & unit::OwnFight) {
            if (u.targetSlot == kNoSlot) {
                u.flags &= ~unit::OwnFight;
            } else if (const Unit* target =
                           world.unit(static_cast<int>(u.targetSide), static_cast<int>(u.targetSlot))) {
                const u32 range = std::max(world.weaponRange(traits.primaryWeapon),
                                           world.weaponRange(traits.secondaryWeapon)) /
                                  32;
                const u32 away = distance2(u, *target);
                // The distance is squared here, the range in the subtraction is not. The first
                // test also keeps the unsigned subtraction from wrapping. With range 5 and a
                // target 8 cells off, 25 < 64 holds and 59 is compared with ignoredistance.
                if (range * range < away && static_cast<u32>(world.vars().ignoredistance) < away - range) {
                    u.trackedSlot = kNoSlot;
                    u.trackedSide = 255;
                    u.flags &= ~unit::OwnFight;
                    if (u.state != UnitState::Dead) {
                        u.selected = true;
                        commence(group);
                        u.selected = false;
                    }
                }
            }
        }

        const bool alive = u.state != UnitState::Dead;
        // Read after the block above, so a fight just given up for distance no longer counts.
        const bool busy = u.flags & unit::OwnFight;
        if (busy || !alive || u.sinceHit > 11) {
            if (u.stillTicks < 11 || u.sinceFired < 11) continue;
            int slot = static_cast<int>(u.targetSlot & 0xffff);
            bool handled = false;
            if (busy && (!alive || !inAction(u))) {
                u.flags &= ~unit::OwnFight;
                selectOnly(u);
                ++waiting;
                handled = true;
            } else if (retarget && (world.draw() & 0xffff) % spread != static_cast<int>(u.slot) % spread) {
                // Reached when draw and slot leave different remainders. With spread 4, slot 6
                // leaves 2: a draw of 10 skips the search, 11 makes it. Spread 1 never searches,
                // and 0 would divide by zero.
                int targetSide = 255;
                findMostAppropriateTarget(u, slot, targetSide);
                const Unit* target = world.unit(targetSide, slot);
                // A null target passes, because the slot may belong to a building.
                if (slot != kNoSlot && !(target && target->flags & unit::OffMap)) {
                    selectOnly(u);
                    attackObject(u, targetSide, slot);
                    u.flags |= unit::OwnFight;
                    handled = true;
                }
            }
            // Staggers the crate searches: a slot gets one window of 32 ticks in every 256. Slot 3
            // looks during ticks 96 to 127 and again from 352.
            if (slot == kNoSlot && ((world.ticks / 32 ^ u.slot) & 7) == 0) pickUpCrate(u);
            if (!handled) {
                u.selected = alive;
                ++waiting;
            }
            continue;
        }

        // The slot is tested before the side, because a dropped fight leaves side 255, which the
        // mask would turn into 7.
        if (u.state == UnitState::Guarding || u.trackedSlot == kNoSlot ||
            world.alliance[static_cast<u32>(side)][u.trackedSide & 7] == kAllied)
            continue;
        if (traits.primaryWeapon == -1) {
            selectOnly(u);
            reacted = true;
            // Whoever dodged in a last stand would never be free to be sent out.
            if (u.state != UnitState::Idle || get(mind::sellOffMode) != 0) continue;
            int x = u.x / (1 << 21) & 0xff, y = u.y / (1 << 21) & 0xff;
            world.findDriveOnTileNear(side, x, y);
            moveOrder(x, y);
            continue;
        }
        const int attackerSlot = static_cast<int>(u.trackedSlot);
        // When no unit has that slot the attack below still goes ahead, since attackObject looks
        // for a building first. An attacker off the map counts as a reaction but is not pursued.
        if (const Unit* attacker = world.unit(u.trackedSide, attackerSlot)) {
            reacted = true;
            if (attacker->flags & unit::OffMap) continue;
        }
        selectOnly(u);
        attackObject(u, u.trackedSide, attackerSlot);
        // Needed here because attackObject sets the flag only for buildings.
        u.flags |= unit::OwnFight;
        reacted = true;
    }
    if (waiting > 0) commence(group);
    return reacted;
}

// Sends the unit to a crate within five cells.
void AiController::pickUpCrate(Unit& unit) {
    // The upper bounds are exclusive and leave out the map's last column and row. On a wide map,
    // cellX 10 gives columns 5 to 15 and cellX 3 gives 0 to 8.
    const int right = std::min(unit.cellX + 6, world.width - 1), left = std::max(unit.cellX, 5) - 5;
    const int bottom = std::min(unit.cellY + 6, world.height - 1), top = std::max(unit.cellY, 5) - 5;
    for (int y = top; y < bottom; ++y) {
        for (int x = left; x < right; ++x) {
            if (!(world.cells[world.cellIndex(x, y)].flags & cell::Crate)) continue;
            int index = -1;
            const int type = world.crateTypeAt(x, y, index);
            if (type < 0 || type >= static_cast<int>(CrateType::BloomSeed)) continue;
            selectOnly(unit);
            moveOrder(x, y);
        }
    }
}

// The fight of a member of the same group that is near enough. Reads `fighting`.
void AiController::findMostAppropriateTarget(const Unit& unit, int& slot, int& targetSide) {
    slot = kNoSlot;
    targetSide = 255;
    const auto allied = [&](u32 other) {
        return world.alliance[static_cast<u32>(side)][other & 7] == kAllied;
    };
    const auto outOfReach = [&](const Unit* target) {
        return target && (world.kindOf(*target) == kind::Worm || target->flags & unit::OffMap);
    };
    // There is no early exit: the last friend that qualifies decides, not the nearest.
    for (const Unit* friendly : fighting) {
        if (friendly == &unit) continue;
        const int ownSide = static_cast<int>(friendly->targetSide & 0xff),
                  ownSlot = static_cast<int>(friendly->targetSlot);
        const Unit* ownTarget = world.unit(ownSide, ownSlot);
        if ((ownTarget && ownTarget->flags & unit::Cloaked) || distance2(unit, *friendly) > kHelpRange2)
            continue;
        const int attackerSlot = static_cast<int>(friendly->trackedSlot);
        // Whoever hit the friend goes before what the friend is shooting at.
        if (attackerSlot != kNoSlot && !allied(friendly->trackedSide) &&
            !outOfReach(world.unit(friendly->trackedSide, attackerSlot))) {
            slot = attackerSlot;
            targetSide = friendly->trackedSide;
        } else if (ownSlot != kNoSlot && !allied(friendly->targetSide) && !outOfReach(ownTarget)) {
            slot = ownSlot;
            targetSide = ownSide;
        }
    }
}

void AiController::attackObject(Unit& unit, int targetSide, int targetSlot) {
    unit.targetSide = static_cast<u32>(targetSide & 0xff);
    unit.targetSlot = static_cast<u32>(targetSlot & 0xffff);
    if (world.building(targetSide, targetSlot)) {
        attackBuildingOrder(targetSide, targetSlot);
        unit.flags |= unit::OwnFight;
    } else if (const Unit* target = world.unit(targetSide, targetSlot)) {
        if (target->flags & unit::Airborne) {
            unit.trackedSlot = kNoSlot;
        } else if (get(mind::crushOn) &&
                   distance2(unit, *target) < static_cast<u32>(get(mind::crushRange2)) &&
                   world.templateOf(unit).crushes) {
            moveOrder(target->x / (1 << 21), target->y / (1 << 21));
        } else {
            attackUnitOrder(targetSide, targetSlot);
        }
    }
}

// The nearest idle member, foot soldiers first.
bool AiController::sendNearestUnit(int group, int x, int y) {
    u32 nearest = 0xfffff;
    u8 infantry = 0;
    Unit* best = nullptr;
    for (Unit& unit : liveUnits(own)) {
        if (unit.group != group || unit.state != UnitState::Idle) continue;
        const int dx = unit.x / (1 << 21) - x, dy = unit.y / (1 << 21) - y;
        const u32 away = static_cast<u32>(dx * dx + dy * dy);
        const u8 onFoot = world.templateOf(unit).isInfantry;
        // The first foot soldier replaces a vehicle at any distance; after that only nearer
        // soldiers count. With a tank at 4 and a soldier at 100, both squared, the soldier is
        // taken, and a later tank at 1 is refused.
        if ((away < nearest && onFoot == infantry) || (onFoot && !infantry)) {
            best = &unit;
            nearest = away;
            infantry = onFoot;
        }
    }
    if (!best) return false;
    selectOnly(*best);
    moveOrder(x, y);
    return true;
}

bool AiController::attackBuildingWithPart(int group, int targetSlot, int targetSide, int percent) {
    if (own.first(SlotKind::Unit) == -1) return false;
    clearSelection();
    int sent = 0;
    for (Unit& unit : liveUnits(own)) {
        // Rolls 0 to 99 for each member of the group and keeps it unless the roll is above
        // percent: 30 lets rolls 0 to 30 through, and 99 or more takes everybody.
        if (unit.group != group || (percent & 0xff) < world.draw() % 100) continue;
        unit.selected = unit.state != UnitState::Dead;
        ++sent;
    }
    if (sent == 0) return false;
    attackBuildingOrder(targetSide, targetSlot);
    return true;
}

} // namespace vyr::game
