// Attack-move: armed units march to a cell and fight what they meet on the way.
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

namespace {

// Eight cells straight away are 64 and still within it; 8 by 1 makes 65 and ends the chase.
constexpr int kLongestChase = 65; // squared cells from where the fight began

int squaredDistance(int x0, int y0, int x1, int y1) {
    return (x0 - x1) * (x0 - x1) + (y0 - y1) * (y0 - y1);
}

} // namespace

bool World::orderAttackMove(int side, int slot, int x, int y) {
    // Checks the cell alone; whether the unit can march is decided in processAttackMoveOrder.
    return cellAt(x, y) &&
           append({.type = OrderType::AttackMove, .side = side, .slot = slot, .x = x, .y = y});
}

int World::orderGroupAttackMove(int side, int x, int y) {
    if (!cellAt(x, y)) return 0;
    const std::vector<int> group = orderGroup(side);
    for (int slot : group) orderAttackMove(side, slot, x, y);
    return static_cast<int>(group.size());
}

bool World::isAttackMoving(int side, int slot) const {
    return std::ranges::any_of(attackMoves,
                               [&](const AttackMove& r) { return r.side == side && r.slot == slot; });
}

void World::cancelAttackMove(int side, int slot) {
    std::erase_if(attackMoves, [&](const AttackMove& r) { return r.side == side && r.slot == slot; });
}

void World::processAttackMoveOrder(const Order& o) {
    Unit* u = unit(o.side, o.slot);
    if (!u || !cellAt(o.x, o.y)) return;
    // Stands before the checks below, so an earlier attack-move ends even if the new one cannot
    // start, and a unit does not get two records.
    cancelAttackMove(o.side, o.slot);
    if (u->state == UnitState::LeavingBuilding) return orderWhenOut(*u, o);
    const auto& traits = templateOf(*u);
    if (traits.primaryWeapon == -1 || kind::isAircraft(traits.kind) || (u->flags & unit::Airborne)) {
        processOrder(
            {.type = OrderType::Move, .side = o.side, .slot = o.slot, .x = o.x, .y = o.y, .payload = {}});
        return;
    }
    if (!unitCanTakeOrders(u, true) || !unitAdjustState(*u, UnitState::Moving)) return;
    u->resumeState = UnitState::None;
    sendInFormation(*u, o.x, o.y);
    u->targetSlot = kNoSlot;
    // The type is kept because a slot may come to hold another unit; updateAttackMove ends the
    // record when it differs.
    attackMoves.push_back({o.side, o.slot, static_cast<int>(u->type), o.x, o.y, 0, 0, 0});
}

static bool resumeMarch(World& world, Unit& u, AttackMove& r) {
    if (!world.unitAdjustState(u, UnitState::Moving)) return false;
    // A left-over attack state here would make updateAttackMove take the march for a detour within
    // a fight.
    u.resumeState = UnitState::None;
    world.sendInFormation(u, r.x, r.y);
    u.targetSlot = kNoSlot;
    r.engaged = 0;
    return true;
}

// One tick of one attack-moving unit; false when its march is over.
static bool updateAttackMove(World& world, AttackMove& r) {
    Unit* u = world.unit(r.side, r.slot);
    if (!u || !u->inUse || static_cast<int>(u->type) != r.type) return false;
    switch (u->state) {
    case UnitState::Idle:
        // The march of an idle unit is over whether or not it can guard, so the record goes either
        // way.
        if (world.unitAdjustState(*u, UnitState::Guarding)) {
            u->resumeState = UnitState::None;
            u->orderCellX = u->nextCellX;
            u->orderCellY = u->nextCellY;
            u->targetSlot = kNoSlot;
        }
        return false;
    case UnitState::AttackUnit:
    case UnitState::AttackBuilding:
        // A fight that attackMoveAcquire did not begin gets its anchor here, on the first tick it
        // is seen.
        if (!r.engaged) {
            r.engaged = 1;
            r.anchorX = u->cellX;
            r.anchorY = u->cellY;
        } else if (squaredDistance(r.anchorX, r.anchorY, u->cellX, u->cellY) >= kLongestChase) {
            return resumeMarch(world, *u, r);
        }
        return true;
    case UnitState::Moving:
        if (attacksObject(u->resumeState)) return true; // it goes round others to fight on
        // Engaged, yet moving with no attack to resume: the fight is over and the march goes on.
        if (r.engaged) return resumeMarch(world, *u, r);
        // One search in eight ticks, spread by slot: slot 3 looks at ticks 3, 11 and 19.
        if (((world.ticks ^ static_cast<u32>(r.slot)) & 7) == 0 && !world.unitIsHiddenStealth(*u))
            world.attackMoveAcquire(*u, r);
        return true;
    case UnitState::LeavingBuilding:
    case UnitState::MovingAway:
    case UnitState::AttackingBlocker: return true;
    default: return false;
    }
}

void World::updateAttackMoves() {
    for (size_t i = 0; i < attackMoves.size();) {
        // The record is passed by reference into attackMoves, so nothing called from here may add
        // or erase records. After an erase the next one stands at i, which therefore stays.
        if (updateAttackMove(*this, attackMoves[i]))
            ++i;
        else
            attackMoves.erase(attackMoves.begin() + static_cast<ptrdiff_t>(i));
    }
}

bool World::attackMoveAcquire(Unit& u, AttackMove& r) {
    const auto& traits = templateOf(u);
    const int side = static_cast<int>(u.side);
    // The unit's target and the record change only once the new state is accepted; a refusal
    // leaves them as they were.
    const auto attack = [&](UnitState state, int targetSide, int targetSlot) {
        if (!unitAdjustState(u, state)) return false;
        u.resumeState = UnitState::None;
        u.targetSide = static_cast<u32>(targetSide);
        u.targetSlot = static_cast<u32>(targetSlot);
        r.engaged = 1;
        r.anchorX = u.cellX;
        r.anchorY = u.cellY;
        return true;
    };
    EnemySearch search{.x = u.cellX * 32 + 16,
                       .y = u.cellY * 32 + 16,
                       .side = side,
                       .weapon1 = traits.primaryWeapon,
                       .weapon2 = traits.secondaryWeapon};
    // The nearest unit comes first. If it is ruled out, no second nearest is sought: the tracked
    // target is tried next, then buildings.
    if (const auto found = findNearestEnemy(search)) {
        const Unit* enemy = unit(found->side, found->slot);
        if (enemy && !(enemy->flags & unit::OffMap) && templateOf(*enemy).kind != kind::Worm &&
            !modernAiSkipsHarvester(u, *enemy))
            return attack(UnitState::AttackUnit, found->side, found->slot);
    }
    if (u.sinceHit == 0 && u.trackedSlot != kNoSlot && u.trackedSide <= 7 &&
        alliance[side][u.trackedSide] == 1) {
        const int slot = static_cast<int>(u.trackedSlot);
        // The tracked slot may belong to a unit or a building, and a unit is looked up first.
        // Either must be within 8 cells, squared 64, which is just inside kLongestChase.
        if (const Unit* enemy = unit(u.trackedSide, slot)) {
            if (enemy->state != UnitState::Dead && !(enemy->flags & (unit::OffMap | unit::Cloaked)) &&
                templateOf(*enemy).kind != kind::Worm &&
                squaredDistance(u.cellX, u.cellY, enemy->cellX, enemy->cellY) <= 64)
                return attack(UnitState::AttackUnit, u.trackedSide, slot);
        } else if (const Building* b = building(u.trackedSide, slot)) {
            if (b->state != UnitState::Dead && squaredDistance(u.cellX, u.cellY, b->cellX, b->cellY) <= 64)
                return attack(UnitState::AttackBuilding, u.trackedSide, slot);
        }
    }
    // Turrets have a pass of their own first, so one farther off is chosen over a nearer building
    // of another kind.
    for (const bool turretsOnly : {true, false}) {
        search.turretsOnly = turretsOnly;
        if (const auto found = findNearestEnemyBuilding(search))
            return attack(UnitState::AttackBuilding, found->side, found->slot);
    }
    return false;
}

} // namespace vyr::game
