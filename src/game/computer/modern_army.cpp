/*
 * Runs a side's army as a state machine that takes one step per turn. update() secures a unit
 * group, rebuilds the lists of army units and enemy threats, and then runs the current phase:
 * gathering at the rally point, marching to the stage, holding there, approaching and assaulting.
 * Heavy losses, a stronger enemy nearby or a vanished target lead through regroup() back to
 * gathering. The lists last for one update, while phase, target, waypoints and timers stay in the
 * shared state. Most orders pass through sendTo(), which may be called each turn because it drops
 * those that would change nothing.
 */
#include "game/computer/modern_army.h"

#include "game/computer/ai_controller.h"

#include <algorithm>

namespace vyr::game {

namespace {

// The numbers do not follow the course of a campaign, which runs Gather, March, Hold, Approach,
// Assault. Idle and Gather must stay the lowest, because update() tests for both with `<= Gather`.
enum Phase { Idle = 0, Gather = 1, March = 2, Assault = 3, Hold = 4, Approach = 5 };

constexpr int kMostUnits = 120;
// Serves both as the radius in which enemies can force a retreat and as the distance from the
// rally point at which a unit counts as a straggler.
constexpr int kNear = 11; // cells

int cellsFrom(const Unit& unit, int x, int y) {
    return cellsApart(unit.cellX, unit.cellY, x, y);
}

bool isGone(const Unit& unit) {
    return unit.state == UnitState::Dead || unit.flags & unit::OffMap;
}

// Units that march with the army.
bool isSoldier(int unitKind) {
    return unitKind == kind::Ordinary || unitKind == kind::SelfDestructing || unitKind == kind::Exploding ||
           unitKind == kind::Spare13 || unitKind >= kind::Spare16;
}
// Units that count when an enemy's force is weighed.
bool isThreat(int unitKind) {
    return isSoldier(unitKind) || unitKind == kind::Capturer || unitKind == kind::Saboteur ||
           unitKind == kind::StealthInfantry || unitKind == kind::Thumper;
}

PathPoint middleOf(const Building& building) {
    return {(building.cellX + building.rightCell) / 2, (building.cellY + building.bottomCell) / 2};
}
// Walls are left out, so a base of which only walls remain counts as gone.
bool stands(const World& world, const Building& building) {
    return building.state != UnitState::Dead && world.classOf(building) != buildingclass::Wall;
}

} // namespace

// ---------------------------------------------------------------------------------------------------
// What the world asks

void World::modernAiUpdate(int side) {
    ModernAiController(*this, side).update();
}

// Gives the army up. Its units keep their group number and lose only their attack moves; the group
// of -1 makes ensureGroup() look for one again at the next update. The mask is there because a
// unit holds its group in one byte.
void World::modernAiRelease(int side) {
    ModernAiState& state = modernArmies[static_cast<u32>(side) & 7];
    if (state.group < 0) return;
    for (const Unit& unit : liveUnits(sides[static_cast<u32>(side) & 7])) {
        if (unit.group == (state.group & 0xff)) cancelAttackMove(side, static_cast<int>(unit.slot));
    }
    state.phase = Idle;
    state.group = -1;
}

// True only for units of a running computer army whose current wave drew skipHarvesters in
// gather(), and only against harvesters.
bool World::modernAiSkipsHarvester(const Unit& unit, const Unit& target) const {
    if (modernAi != 1 || isHuman(static_cast<int>(unit.side))) return false;
    const ModernAiState& state = modernArmies[unit.side & 7];
    return aiActive(static_cast<int>(unit.side)) && state.skipHarvesters && state.group >= 0 &&
           (state.group & 0xff) == unit.group && kindOf(target) == kind::Harvester;
}

int World::modernWaveSize(int level) const {
    return level <= 0 ? 15 : level == 1 ? 30 : 50;
}

// Changes the destination of an attack move already in the list and gives no order, so a unit in a
// fight is not pulled out of it. False when the unit has no such entry.
bool World::retargetAttackMove(int side, int slot, int x, int y) {
    const auto entry = std::ranges::find_if(
        attackMoves, [&](const AttackMove& move) { return move.side == side && move.slot == slot; });
    if (entry == attackMoves.end()) return false;
    entry->x = x;
    entry->y = y;
    return true;
}

// ---------------------------------------------------------------------------------------------------
// The army's phases

void ModernAiController::enter(i32 phase, u32 tick) {
    state.phase = phase;
    state.phaseStart = tick;
}

// Without a target the phase becomes Idle, and update() tries again on the side's next turn.
void ModernAiController::startGathering(u32 tick) {
    enter(chooseTarget() ? Gather : Idle, tick);
    state.bestGathered = 0;
    state.bestGatheredAt = tick;
}

// The count near the centre is taken before assault() hands out orders.
void ModernAiController::startAssault(u32 tick) {
    enter(Assault, tick);
    const auto [x, y] = centre();
    state.nearCentreAtAssault = static_cast<i32>(
        std::ranges::count_if(army, [&](const Unit* unit) { return cellsFrom(*unit, x, y) <= 10; }));
    assault();
}

// Each side has its turn every 32 ticks, four after the one before it.
void ModernAiController::update() {
    const u32 now = world.ticks;
    // Side 0 acts at ticks 32 and 64, side 1 at 28 and 60, since 1 * 4 + 28 is 32. Without a group
    // of its own the army does nothing.
    if ((static_cast<u32>(side) * 4 + now) & 31 || !ensureGroup()) return;
    // absorb() must come before collect(), or the new units would miss this turn. Once the army
    // marches it takes nobody in.
    if (state.phase <= Gather) absorb();
    collect();
    findThreats();

    if (state.phase <= Gather) {
        // When a new target is found, gathering starts in this same turn.
        if (state.phase == Idle || !isTarget(state.targetSide)) startGathering(now);
        if (state.phase == Gather) gather(now);
        return;
    }

    if (!isTarget(state.targetSide) || army.empty()) {
        regroup();
        return;
    }
    const auto [x, y] = centre();
    const i64 against = threatAt(x, y, kNear);
    // Retreats when enemies near the centre are worth over 1.3 times the army, or 1.6 times once
    // it assaults. With a strength of 1000 that means from 1301 and from 1601.
    if (against > 0 && against * 10 > strength() * (state.phase == Assault ? 16 : 13)) {
        regroup();
        return;
    }
    switch (state.phase) {
    case March:
        if (march(now, state.stageX, state.stageY)) enter(Hold, now);
        return;
    case Assault:
        // The assault ends when fewer than 30 percent of those who set out are left, or after 9000
        // ticks. Of 50 units, 15 still go on and 14 fall back.
        if (static_cast<i64>(army.size()) * 10 < i64{state.marchSize} * 3 || now - state.phaseStart >= 9000)
            regroup();
        else
            assault();
        return;
    case Hold: hold(now); return;
    default:
        // One unit that fights within 12 cells of the target is enough to start the assault;
        // march() gives no orders in that turn.
        if (std::ranges::any_of(army,
                                [&](const Unit* unit) {
                                    return attacksObject(*unit) &&
                                           cellsFrom(*unit, state.targetX, state.targetY) < 13;
                                }) ||
            march(now, state.targetX, state.targetY))
            startAssault(now);
        return;
    }
}

// Keeps the present group while it is marked in use. Otherwise takes the first free one from 1 up
// that is neither the recruits' nor the guards', and clears its record so that no old settings
// stay. False when none is free.
bool ModernAiController::ensureGroup() {
    AiController player(world, side);
    if (state.group >= 1 && state.group < group::kCount && player.get(state.group, group::InUse)) return true;
    for (int g = 1; g < group::kCount; ++g) {
        if (player.get(g, group::InUse) || g == player.get(mind::newUnitsGroup) ||
            g == player.get(mind::defenceGroup))
            continue;
        std::fill_n(block.begin() + group::kFirst + group::kSize * g, group::kSize, u8{0});
        player.set(g, group::InUse, 1);
        player.dropTarget(g);
        state.group = g;
        return true;
    }
    return false;
}

// Takes new units in, once enough of them guard the base.
void ModernAiController::absorb() {
    constexpr u32 kElsewhere = unit::Airborne | unit::Carried | unit::DeliveryFlyer;
    const u8 recruits = readField(block, mind::newUnitsGroup), guards = readField(block, mind::defenceGroup);
    std::vector<Unit*> candidates;
    int guarding = 0, marching = 0;
    for (Unit& unit : liveUnits(own)) {
        if (unit.state == UnitState::Dead) continue;
        guarding += unit.group == guards;
        marching += unit.group == state.group;
        const formats::UnitTemplate& traits = world.templateOf(unit);
        // Recruits join only when they stand between steps, are on the ground and uncarried, are
        // armed and belong to a marching kind.
        if (unit.group == recruits && unit.state != UnitState::LeavingBuilding &&
            unit.state != UnitState::MovingAway && unit.state != UnitState::Unused20 && unit.stepsLeft == 0 &&
            !(unit.flags & kElsewhere) && traits.primaryWeapon != -1 && isSoldier(traits.kind))
            candidates.push_back(&unit);
    }
    // The reserve is 4, 6 or 8 guards by difficulty. With a reserve of 6 and only 5 guards, up to
    // 12 recruits all stay at home, but 13 or more join despite the thin guard.
    const int reserve = 2 * std::clamp(world.difficulty, 0, 2) + 4;
    if (readField(block, mind::trackBaseAreas) && guards != group::kNone &&
        readField(block, mind::baseAreaCount) != 0 && guarding < reserve &&
        static_cast<int>(candidates.size()) <= 2 * reserve)
        return;
    for (Unit* unit : candidates) {
        // The limit counts units already marching: with 118 in the group, two of the candidates
        // still join.
        if (marching++ >= kMostUnits) return;
        unit->group = static_cast<u8>(state.group);
    }
}

// Fixes the order of the army for this turn. Lists of places from formation() match it by index,
// so they must be made anew after each call.
void ModernAiController::collect() {
    army.clear();
    for (Unit& unit : liveUnits(own)) {
        if (unit.group == (state.group & 0xff) && unit.state != UnitState::Dead) army.push_back(&unit);
    }
}

// Checks the range first, so any number may be passed, -1 included. A side with only walls or
// worms left is no target.
bool ModernAiController::isTarget(int other) const {
    if (other < 0 || other >= kSides || other == side || !world.hostile(side, other)) return false;
    const Side& enemy = world.sides[static_cast<u32>(other)];
    for (const Building& building : liveBuildings(enemy)) {
        if (stands(world, building)) return true;
    }
    for (const Unit& unit : liveUnits(enemy)) {
        if (!isGone(unit) && world.kindOf(unit) != kind::Worm) return true;
    }
    return false;
}

bool ModernAiController::chooseTarget() {
    int target = world.aiBestSideToAttack(side);
    // The side suggested may be no valid target; then the lowest numbered side that is one gets
    // picked.
    if (!isTarget(target)) {
        target = -1;
        for (int i = 0; i < kSides && target < 0; ++i) {
            if (world.sides[static_cast<u32>(i)].present && isTarget(i)) target = i;
        }
    }
    // Stays -1 until a centre is found, so a failure leaves no half-set target behind.
    // placeStage() reads the target's position and so comes last.
    state.targetSide = -1;
    int x = 0, y = 0;
    if (target < 0 || !sideCentre(target, x, y)) return false;
    state.targetSide = target;
    state.targetX = x;
    state.targetY = y;
    placeStage();
    return true;
}

// The mean of the buildings' middles, or of the units when no building stands: middles at (10,10)
// and (20,16) give (15,13). When it returns false, x and y are untouched, and placeStage() relies
// on that.
bool ModernAiController::sideCentre(int targetSide, int& x, int& y) const {
    i64 count = 0, sumX = 0, sumY = 0;
    const auto add = [&](int cellX, int cellY) {
        ++count;
        sumX += cellX;
        sumY += cellY;
    };
    const Side& target = world.sides[static_cast<u32>(targetSide)];
    for (const Building& building : liveBuildings(target)) {
        if (stands(world, building)) add(middleOf(building).x, middleOf(building).y);
    }
    if (count == 0) {
        for (const Unit& unit : liveUnits(target)) {
            if (!isGone(unit)) add(unit.cellX, unit.cellY);
        }
    }
    if (count == 0) return false;
    x = static_cast<int>(sumX / count);
    y = static_cast<int>(sumY / count);
    return true;
}

PathPoint ModernAiController::centre() const {
    i64 sumX = 0, sumY = 0;
    for (const Unit* unit : army) {
        sumX += unit->cellX;
        sumY += unit->cellY;
    }
    // An empty army yields (0, 0) instead of a division by zero.
    const i64 count = std::max<i64>(static_cast<i64>(army.size()), 1);
    return {static_cast<i32>(sumX / count), static_cast<i32>(sumY / count)};
}

// Cost scaled by remaining health: a unit that costs 600 with 200 of 400 health is worth 300.
// Costs under 50 count as 50, so cheap units still weigh something.
i64 ModernAiController::worth(const Unit& unit) const {
    const formats::UnitTemplate& traits = world.templateOf(unit);
    const i64 whole = std::max(static_cast<i32>(traits.maxHealth), 1);
    return std::min<i64>(std::max(unit.health, 0), whole) * std::max(traits.cost, 50) / whole;
}

i64 ModernAiController::strength() const {
    i64 sum = 0;
    for (const Unit* unit : army) sum += worth(*unit);
    return std::max<i64>(sum, 1);
}

// Lists the fighters of all hostile sides, not just the target's. It only appends, so it may run
// once per controller.
void ModernAiController::findThreats() {
    for (int i = 0; i < kSides; ++i) {
        if (i == side || !world.hostile(side, i)) continue;
        for (const Unit& unit : liveUnits(std::as_const(world.sides[static_cast<u32>(i)]))) {
            const formats::UnitTemplate& traits = world.templateOf(unit);
            if (!isGone(unit) && traits.primaryWeapon != -1 && isThreat(traits.kind))
                threats.push_back({unit.cellX, unit.cellY, worth(unit)});
        }
    }
}

i64 ModernAiController::threatAt(int x, int y, int radius) const {
    i64 sum = 0;
    for (const Threat& threat : threats) {
        if (cellsApart(threat.x, threat.y, x, y) <= radius) sum += threat.worth;
    }
    return sum;
}

void ModernAiController::takePlaces(const std::vector<PathPoint>& places) {
    for (std::size_t i = 0; i < army.size(); ++i) sendTo(*army[i], places[i].x, places[i].y);
}

int ModernAiController::inPlace(const std::vector<PathPoint>& places, bool fightersCount) const {
    int count = 0;
    for (std::size_t i = 0; i < army.size(); ++i) {
        const int away = cellsFrom(*army[i], places[i].x, places[i].y);
        // Two cells off is near enough. When fighters count, a unit attacking within 6 cells also
        // does, so that a skirmish does not hold up the rest.
        count += away <= 2 || (fightersCount && away <= 6 && attacksObject(*army[i]));
    }
    return count;
}

void ModernAiController::gather(u32 tick) {
    // Nobody needs to gather against a side whose base is gone.
    const Side& target = world.sides[static_cast<u32>(state.targetSide)];
    if (target.buildingCount != 0 && target.first(SlotKind::Building) == -1 && !army.empty()) {
        // marchSize must be set here too, because update() measures the assault's losses against
        // it.
        state.marchSize = static_cast<i32>(army.size());
        startAssault(tick);
        return;
    }
    // May move both the stage and the rally point, so it has to come before the places are worked
    // out.
    avoidStageThreat(tick);
    const auto places = formation(army, state.rallyX, state.rallyY, state.stageX, state.stageY);
    takePlaces(places);
    const int arrived = inPlace(places, false);
    // Remembers when the crowd last grew, which shows below whether waiting longer is likely to
    // help.
    if (arrived > state.bestGathered) {
        state.bestGathered = arrived;
        state.bestGatheredAt = tick;
    }

    const int wave = world.modernWaveSize(world.difficulty);
    const u32 elapsed = tick - state.phaseStart;
    // With a wave of 30 the army leaves when 30 have arrived, or 15 after 7200 ticks. Four are
    // enough when the crowd has not grown for 2400 ticks or gathering has lasted 14400. Without a
    // stage it waits for 14400 in any case.
    const bool enough = arrived >= wave || (elapsed >= 7200 && 2 * arrived >= wave) ||
                        (arrived >= 4 && (tick - state.bestGatheredAt >= 2400 || elapsed >= 14400));
    if (!enough || (!hasStage() && elapsed < 14400)) return;

    // Stragglers wait for the next wave.
    const int recruits = readField(block, mind::newUnitsGroup);
    if (recruits >= 1 && recruits < group::kCount && recruits != state.group) {
        for (Unit* unit : army) {
            if (cellsFrom(*unit, state.rallyX, state.rallyY) >= kNear)
                unit->group = static_cast<u8>(recruits);
        }
    }
    // Drops those just sent back to the recruits, so that marchSize counts only units that really
    // set out.
    collect();
    enter(March, tick);
    // The first leg starts from the rally point, and its time limit from now.
    state.lastAdvance = tick;
    state.waypointX = state.rallyX;
    state.waypointY = state.rallyY;
    state.legs = state.reserved1 = state.reserved2 = 0;
    state.marchSize = static_cast<i32>(army.size());
    state.nearCentreAtAssault = 0;
    ++state.waves;
    world.draw();
    // Bit 16 of the seed after the draw decides for the whole wave whether it leaves harvesters
    // alone.
    state.skipHarvesters = world.seed >> 16 & 1;
}

// Moves the army on, waypoint by waypoint, as it keeps up. True when it has arrived.
bool ModernAiController::march(u32 tick, int x, int y) {
    auto places = formation(army, state.waypointX, state.waypointY, state.targetX, state.targetY);
    // Moves the waypoint when three quarters are in place, 15 of 20 for instance, or when 400
    // ticks have passed, so that stuck units cannot stop the march.
    if (tick != state.lastAdvance &&
        (tick - state.lastAdvance >= 400 || 4 * inPlace(places, true) >= 3 * static_cast<int>(army.size()))) {
        const auto path = route(state.waypointX, state.waypointY, x, y);
        // A path of one cell means the waypoint is already as near as the ground allows, so this
        // counts as arrival. So does the single point that route() returns when it finds no open
        // ground to start from.
        if (path.size() < 2) return true;
        // Goes at most four cells of the route per leg, which keeps the army together.
        const PathPoint next = path[std::min<std::size_t>(path.size() - 1, 4)];
        state.waypointX = next.x;
        state.waypointY = next.y;
        state.lastAdvance = tick;
        ++state.legs;
        places = formation(army, next.x, next.y, state.targetX, state.targetY);
    }
    takePlaces(places);
    return false;
}

// Waits before the enemy's base until the army has closed up and the way looks clear.
void ModernAiController::hold(u32 tick) {
    if (avoidStageThreat(tick)) {
        // Set directly and not through enter(), so phaseStart is kept. The march goes on from the
        // last waypoint to the new stage.
        state.phase = March;
        state.lastAdvance = tick;
        return;
    }
    const auto places = formation(army, state.stageX, state.stageY, state.targetX, state.targetY);
    takePlaces(places);
    const u32 waited = tick - state.phaseStart;
    // Waits for nine in ten, 18 of 20 for instance, but for 1200 ticks at most. Enemies stronger
    // than the army halfway to the target can stretch this to 2400.
    if (inPlace(places, true) * 10 < static_cast<int>(army.size()) * 9 && waited < 1200) return;
    const i64 ahead = threatAt((state.targetX + state.stageX) / 2, (state.targetY + state.stageY) / 2, 9);
    if (ahead > strength() && waited < 2400) return;
    enter(Approach, tick);
    state.lastAdvance = tick;
    state.waypointX = state.stageX;
    state.waypointY = state.stageY;
}

// The target side's nearest building, or its nearest unit when none stands.
bool ModernAiController::nearestTarget(int x, int y, bool unitsToo, int& outX, int& outY,
                                       int& building) const {
    i64 best = INT64_MAX;
    // Stays kNoSlot when a unit is the answer, so callers can tell it from a building. On equal
    // distance the first found wins, and without a result the coordinates are untouched.
    building = kNoSlot;
    const auto consider = [&](int cellX, int cellY, int slot) {
        const i64 away = distance2(x, y, cellX, cellY);
        if (away >= best) return;
        best = away;
        outX = cellX;
        outY = cellY;
        building = slot;
    };
    const Side& target = world.sides[static_cast<u32>(state.targetSide)];
    for (const Building& candidate : liveBuildings(target)) {
        if (!stands(world, candidate)) continue;
        const auto [cellX, cellY] = middleOf(candidate);
        consider(cellX, cellY, static_cast<int>(candidate.slot));
    }
    if (best == INT64_MAX && unitsToo) {
        for (const Unit& unit : liveUnits(target)) {
            if (!isGone(unit)) consider(unit.cellX, unit.cellY, kNoSlot);
        }
    }
    return best != INT64_MAX;
}

void ModernAiController::assault() {
    const auto [x, y] = centre();
    int building = kNoSlot;
    // Writes straight into the state, so the army's common target moves on as buildings fall.
    if (!nearestTarget(x, y, true, state.targetX, state.targetY, building)) return;
    for (Unit* unit : army) {
        if (attacksObject(*unit)) continue;
        const bool free = unit->state == UnitState::Idle || unit->state == UnitState::Guarding ||
                          unit->state == UnitState::Moving;
        int atX = 0, atY = 0;
        // The order of the tests matters: atX, atY and building are set only once nearestTarget()
        // has returned true. A unit on the move picks its own building only within 8 cells, as 8 *
        // 8 is 64; the others head for the common target.
        if (!free || world.templateOf(*unit).primaryWeapon == -1 ||
            !nearestTarget(unit->cellX, unit->cellY, false, atX, atY, building) ||
            (unit->state == UnitState::Moving && distance2(unit->cellX, unit->cellY, atX, atY) >= 65)) {
            sendTo(*unit, state.targetX, state.targetY);
            continue;
        }
        const int slot = static_cast<int>(unit->slot);
        world.cancelAttackMove(side, slot);
        world.orderAttackBuilding(side, slot, state.targetSide, building);
    }
}

// Falls back, has the damaged repaired and looks for the next target.
void ModernAiController::regroup() {
    // Chooses a new target and with it a new rally point, so it must precede the places below. If
    // no target is left, the units get no orders.
    startGathering(world.ticks);
    if (state.phase == Idle) return;
    bool repairs = false;
    for (const Building& building : liveBuildings(own))
        repairs |= world.classOf(building) == buildingclass::RepairPad && world.credits(side) != 0;
    const auto places = formation(army, state.rallyX, state.rallyY, state.stageX, state.stageY);
    for (std::size_t i = 0; i < army.size(); ++i) {
        const Unit& unit = *army[i];
        const formats::UnitTemplate& traits = world.templateOf(unit);
        const int slot = static_cast<int>(unit.slot);
        world.cancelAttackMove(side, slot);
        // Vehicles below two thirds of their health go to repair: with a maximum of 600, 399 does
        // and 400 does not. The rest get a plain move, not an attack move, so that they break off.
        if (repairs && !traits.isInfantry && i64{unit.health} * 3 < i64{traits.maxHealth} * 2)
            world.append({.type = OrderType::RepairUnit, .side = side, .slot = slot, .targetSide = side});
        else
            world.append(
                {.type = OrderType::Move, .side = side, .slot = slot, .x = places[i].x, .y = places[i].y});
    }
}

void ModernAiController::sendTo(Unit& unit, int x, int y) {
    const int slot = static_cast<int>(unit.slot);
    const auto entry = std::ranges::find_if(
        world.attackMoves, [&](const AttackMove& move) { return move.side == side && move.slot == slot; });
    const bool ordered = entry != world.attackMoves.end();
    // The phases repeat their orders each turn; one with the same destination is dropped here, so
    // the unit is not set going afresh.
    if (ordered && entry->x == x && entry->y == y) return;
    switch (unit.state) {
    case UnitState::Idle:
    case UnitState::Guarding: {
        // Near a place where a friend rests it stays, or it would change one cell for another again and
        // again.
        int otherSide = 0, otherSlot = 0;
        const Unit* there = world.getUnitOnTile(x * 32, y * 32, otherSide, otherSlot, false);
        const bool taken = there && (there->state == UnitState::Idle || there->state == UnitState::Guarding);
        if (cellsFrom(unit, x, y) >= (taken ? 3 : 2)) world.orderAttackMove(side, slot, x, y);
        return;
    }
    // A unit in a fight finishes it; only the destination of its attack move, if it has one,
    // changes.
    case UnitState::AttackUnit:
    case UnitState::AttackBuilding: world.retargetAttackMove(side, slot, x, y); return;
    case UnitState::Moving:
        // Who is beside its new place already comes to rest there.
        if (ordered && cellsFrom(unit, x, y) >= 2) world.orderAttackMove(side, slot, x, y);
        return;
    default: return;
    }
}

} // namespace vyr::game
