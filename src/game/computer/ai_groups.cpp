// The bands of units a computer player commands: who belongs to them, what they are worth, and the
// monitor that looks after two of them each tick and moves them through their task.
#include "game/computer/ai_controller.h"

#include <array>
#include <cmath>

namespace vyr::game {

namespace {

// Larger groups are split, by task.
constexpr std::array<int, 19> kMostUnits{200, 400, 60, 30, 30, 20,  30, 30, 60, 60,
                                         40,  20,  60, 60, 20, 500, 20, 10, 10};
// Spent one per target in hunt(), not per tick. huntMode() fills it up, and startOwnHunt() lowers
// it again straight afterwards.
constexpr int kHuntBudget = 10000; // targets
// Age goes up once per turn of the group in monitorGroups(), so this is a number of rounds over
// the groups and not of ticks.
constexpr int kOldAge = 11;        // monitor passes before a group thinks for itself
constexpr int kIdlePasses = 3;     // before it looks for its next target
constexpr int kReactionSpread = 8; // one member in so many keeps out of the others' fights
constexpr int kArrived = 16;       // cells from where a group was sent
constexpr int kLastSteps = 8;      // cells from a saboteur's target
// At 32 pixels to a cell this is six cells.
constexpr u32 kDangerRange = 192;  // pixels around a saboteur
constexpr int kAnyWeapon = 9;      // a search within a given range wants one, but not what it reaches

// Both edges count as inside. The box is ordered left, top, right, bottom.
bool insideBox(const std::array<i32, 4>& box, int x, int y) {
    return x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3];
}

} // namespace

// 0 means that no group is free, which is why the search starts at 1. Nothing is reserved here:
// until the caller sets InUse, the next call returns the same number.
int AiController::firstFreeGroup() const {
    for (int g = 1; g < group::kCount; ++g) {
        if (!get(g, group::InUse)) return g;
    }
    return 0;
}

// Counts the health a unit of this type can have, not what it has left, so a damaged unit weighs
// as much as a fresh one. With maxHealth 400 at weight 0.5 and a speed of 3 << 16 at weight 10 it
// is worth 200 + 30 = 230.
int AiController::unitStrength(const Unit& unit, int task) const {
    if (unit.state == UnitState::Dead) return 0;
    const formats::UnitTemplate& traits = world.templateOf(unit);
    return toInt(static_cast<double>(traits.maxHealth) *
                 static_cast<double>(get(mind::hitPointWeights, task))) +
           toInt(static_cast<double>(traits.speed >> 16) *
                 static_cast<double>(get(mind::valueWeights, task)));
}

// As damage does not count, the sum drops only when members die or leave, or when the task and
// with it the weights change.
int AiController::groupStrength(int group, int task) const {
    u32 sum = 0;
    for (const Unit& unit : liveUnits(std::as_const(own))) {
        if (unit.group == group) sum += static_cast<u32>(unitStrength(unit, task & 0xff));
    }
    return static_cast<int>(sum);
}

// Moves units worth about `want` from one group to another; number 255 sets them free.
bool AiController::createSplinterGroup(int from, int to, int want) {
    // The drawn spread is a percentage around the wanted strength: a draw of 10 turns 500 into
    // about 550. The factor is a float widened to double, and a plain double 0.01 could shift
    // results at the edge.
    const double share = drawSpread(get(mind::splitSpread)) * static_cast<double>(0.01f) + 1;
    const u32 goal = static_cast<u32>(toInt(want * share));
    // Units are weighed by the task of the group that receives them, so that task should be set
    // before the call.
    const int task = get(to, group::Task);
    u32 moved = 0;
    if (goal != 0) {
        for (Unit& unit : liveUnits(own)) {
            const int unitKind = world.kindOf(unit);
            // Units still inside a building and those with a job of their own stay behind, so the
            // old group may keep members even when the goal is out of reach.
            if (unit.group == from && unit.state != UnitState::LeavingBuilding &&
                unitKind != kind::Harvester && unitKind != kind::Carryall && unitKind != kind::Capturer) {
                unit.group = static_cast<u8>(to);
                moved += static_cast<u32>(unitStrength(unit, task));
            }
            // Tested after the unit has moved, so the goal can be overshot by one unit: with a
            // goal of 100 and units worth 60, two go and 120 is recorded.
            if (moved >= goal) break;
        }
    }
    if (to != group::kNone) {
        set(to, group::Strength, static_cast<int>(moved));
        set(to, group::InitialStrength, static_cast<int>(moved));
        set(to, group::Age, 0);
        set(to, group::InUse, 1);
        set(to, group::Status, status::New);
    }
    // False when nothing of any worth was moved. A real group has been opened by then all the
    // same, with strength 0.
    return moved != 0;
}

// The part of the new units that an attack or a defence may take.
int AiController::attackStrength(int percent) const {
    // The fixed strength replaces the measured strength of the new units' group when the computer
    // player is set up that way.
    const int whole = get(mind::useFixedAttackStrength) ? get(mind::fixedAttackStrength)
                                                        : get(get(mind::newUnitsGroup), group::Strength);
    // Widened before multiplying so that a large strength cannot overflow; the division drops the
    // fraction, so 40 percent of 333 is 133.
    return static_cast<int>(i64{percent} * whole / 100);
}

// True while the losses are bearable. With an initial strength of 1000, a base of 30 and 20 for
// the task, 500 may be lost: at 500 left the group holds, at 499 it does not. A group that has
// grown gets a negative loss through the signed cast and passes.
bool AiController::moraleCheck(int group) const {
    const u32 initial = static_cast<u32>(get(group, group::InitialStrength));
    const u32 lost = initial - static_cast<u32>(get(group, group::Strength));
    const u32 percent =
        get(mind::moraleBase) + static_cast<u32>(get(mind::moraleByType, get(group, group::Task)));
    return static_cast<i32>(lost) <= static_cast<i32>(initial * percent) / 100;
}

// A single member that stood still for nine ticks or less makes the group unstable. A group
// without units counts as stable.
bool AiController::groupStable(int group) const {
    for (const Unit& unit : liveUnits(std::as_const(own))) {
        if (unit.group == group && unit.stillTicks <= 9) return false;
    }
    return true;
}

// A group that has come to rest counts as near wherever it stands, otherwise one that is blocked
// on the way would wait for ever. While it still moves, all members must be inside the circle: for
// a distance of 16, offsets of 10 and 12 give 244 of 256 and pass, 12 and 12 give 288 and fail.
bool AiController::groupNearTarget(int group, int distance) const {
    if (groupStable(group)) return true;
    const int x = get(group, group::X), y = get(group, group::Y);
    for (const Unit& unit : liveUnits(std::as_const(own))) {
        if (unit.group != group) continue;
        const int dx = pixelOf(unit.x) / 32 - x, dy = pixelOf(unit.y) / 32 - y;
        if (dx * dx + dy * dy > distance * distance) return false;
    }
    return true;
}

// Adds to the present selection, so callers that want only this group must clear it first. False
// means that nobody was added.
bool AiController::selectGroup(int group, bool all) {
    bool any = false;
    for (Unit& unit : liveUnits(own)) {
        if (unit.group != group || unit.state == UnitState::LeavingBuilding || unit.state == UnitState::Dead)
            continue;
        // Without `all`, members busy with a fight of their own are left out, so the coming order
        // does not call them off.
        if (!all && unit.flags & unit::OwnFight) continue;
        unit.selected = any = true;
    }
    return any;
}

// Orders go to whatever is selected, so leftovers of an earlier group have to be cleared before
// this one is added.
void AiController::selectAble(int group) {
    clearSelection();
    selectGroup(group, true);
}

// Takes the first in list order and does not look at its state; null when the group has no units.
Unit* AiController::firstOf(int group) {
    for (Unit& unit : liveUnits(own)) {
        if (unit.group == group) return &unit;
    }
    return nullptr;
}

bool AiController::inAction(const Unit& unit) const {
    // The division comes first and drops the remainder: a reload delay of 40 gives 2 * 3 = 6
    // ticks, and one below 16 gives 0, so that such a unit counts only when it is hit.
    return unit.sinceHit < 12 || unit.sinceFired < world.templateOf(unit).reloadDelay / 16 * 3;
}

bool AiController::recentlyInAction(int group) const {
    for (const Unit& unit : liveUnits(std::as_const(own))) {
        if (unit.group == group && unit.state != UnitState::Dead && inAction(unit)) return true;
    }
    return false;
}

// Searches downwards, so if several groups defend the same area the highest number is returned.
int AiController::defendGroupId(int area) const {
    for (int g = group::kCount - 1; g >= 0; --g) {
        if (get(g, group::InUse) && get(g, group::Task) == task::Defend && get(g, group::Area) == area)
            return g;
    }
    return group::kNone;
}

// Yields the mean cell of the members, rounded down: columns 10, 13 and 15 give 38 / 3 = 12.
// Positions are fixed point with 1 << 21 to a cell, that is 32 pixels of 1 << 16. An empty group
// yields 0, 0, which is also a valid cell.
void AiController::groupAverage(int group, int& x, int& y) const {
    u32 count = 0, sumX = 0, sumY = 0;
    for (const Unit& unit : liveUnits(std::as_const(own))) {
        if (unit.group != group) continue;
        ++count;
        sumX += static_cast<u32>(unit.x / (1 << 21));
        sumY += static_cast<u32>(unit.y / (1 << 21));
    }
    x = count ? static_cast<int>(sumX / count & 0xff) : 0;
    y = count ? static_cast<int>(sumY / count & 0xff) : 0;
}

void AiController::setPoint(int group, int x, int y) {
    set(group, group::X, x);
    set(group, group::Y, y);
}

// Anything that is not a side number becomes 255, so callers have a single value for "no side".
int AiController::targetSideOf(int group) const {
    const int targetSide = get(group, group::TargetSide);
    return targetSide < kSides ? targetSide : 255;
}

// tidyGroups(), checkTargets() and monitorGroups() pass over such a group, so none of them frees,
// splits or redirects it.
bool AiController::isArmyGroup(int group) const {
    return world.modernAi == 1 && world.modernArmies[static_cast<u32>(side)].group == group;
}

// Its units have landed, and join it with the next grouping.
bool AiController::awaitsDelivery(int group) const {
    // Such a group may still be empty, and the clean-up must not free it before groupNewUnits()
    // has sent it off.
    return get(group, group::Task) == task::Delivery && get(group, group::Flags) & group::Landed;
}

// NextTarget makes hunt() search on the group's next turn. `claim` is for a group that was free
// until now; the others keep their InUse as it is.
void AiController::huntMode(int group, bool claim) {
    set(group, group::Task, task::Hunt);
    set(group, group::HuntTimer, kHuntBudget);
    set(group, group::Status, status::NextTarget);
    set(group, group::Age, 0);
    dropTarget(group);
    if (claim) set(group, group::InUse, 1);
}

// hunt() searches from the group's stored point, so that point is moved to where the units stand
// now.
void AiController::huntHere(int group) {
    huntMode(group, false);
    int x = 0, y = 0;
    groupAverage(group, x, y);
    setPoint(group, x, y);
}

// Stays with the enemy it already has as long as that side is hostile, and otherwise turns to the
// best one to attack.
void AiController::attackFromHere(int group) {
    const int enemy = targetSideOf(group);
    int x = 0, y = 0;
    groupAverage(group, x, y);
    attackBestBuilding(group, world.hostile(side, enemy) ? enemy : bestSideToAttack(), x, y);
}

// The units stay selected afterwards. The point is stored as well because groupNearTarget()
// measures from it.
void AiController::sendGroupToPoint(int x, int y, int group) {
    selectAble(group);
    setPoint(group, x, y);
    moveOrder(x, y);
}

// The task has to be set before commence(), which chooses its orders by it. That case looks up the
// base position again and selects all members, so those in a fight of their own are called home
// too.
void AiController::returnToBase(int group) {
    int x = 0, y = 0;
    bestBasePosition(x, y);
    setPoint(group, x, y);
    set(group, group::Task, task::GoHome);
    set(group, group::Status, status::OnItsWay);
    dropTarget(group);
    clearSelection();
    selectGroup(group, false);
    commence(group);
}

// Sends the selected units at the group's target.
bool AiController::attackTarget(int group) {
    const int targetSide = targetSideOf(group), slot = get(group, group::TargetSlot);
    // A slot number can fit a building as well as a unit; the building is tried first.
    if (world.building(targetSide, slot))
        attackBuildingOrder(targetSide, slot);
    else if (world.unit(targetSide, slot))
        attackUnitOrder(targetSide, slot);
    else {
        // hunt() relies on this false: it then leaves the status at NextTarget and searches again
        // on its next turn.
        dropTarget(group);
        return false;
    }
    return true;
}

// Gives the selected units the orders of their group's task.
void AiController::commence(int group) {
    // Read anew at each use, because validateTarget() and the search below can change the target
    // in between.
    const auto hasTarget = [&] { return get(group, group::TargetSlot) != kNoSlot; };
    switch (get(group, group::Task)) {
    case task::AttackBuilding:
    case task::SpecialAttack:
    case task::Sabotage: {
        // Before the attack proper these groups walk to their stored point, even if a target has
        // already been picked.
        const int progress = get(group, group::Status);
        if (progress == status::Ready || progress == status::ToWaypoint)
            moveOrder(get(group, group::X), get(group, group::Y));
        else if (hasTarget())
            attackBuildingOrder(targetSideOf(group), get(group, group::TargetSlot));
        return;
    }
    case task::AttackUnit:
        validateTarget(group);
        if (hasTarget()) attackUnitOrder(targetSideOf(group), get(group, group::TargetSlot));
        return;
    case task::GoHome: {
        int x = 0, y = 0;
        bestBasePosition(x, y);
        sendGroupToPoint(x, y, group);
        return;
    }
    case task::Hunt:
        validateTarget(group);
        if (!hasTarget()) {
            int x = 0, y = 0, slot = kNoSlot, targetSide = targetSideOf(group);
            groupAverage(group, x, y);
            // The mean position goes in as the start of the search, and what comes back in the
            // same variables is stored as the group's new point.
            nearestHostileThing(x, y, slot, targetSide);
            setPoint(group, x, y);
            set(group, group::TargetSlot, slot);
            set(group, group::TargetSide, targetSide);
            if (!hasTarget()) return;
        }
        attackTarget(group);
        return;
    // The remaining tasks get no orders here, so calling this for a waiting or defending group is
    // harmless to its units' current orders.
    default: return;
    }
}

// Frees groups without units and splits those that have grown too large.
void AiController::tidyGroups() {
    std::array<int, group::kCount> count{};
    for (const Unit& unit : liveUnits(own)) {
        // The remainder keeps a group number beyond the table from writing outside the array.
        if (unit.group != group::kNone) ++count[unit.group % group::kCount];
    }
    for (int g = 0; g < group::kCount; ++g) {
        // The groups for new units and for defence are looked up by number elsewhere, so they stay
        // in use even when empty.
        if (count[static_cast<u32>(g)] == 0 && get(g, group::InUse) && g != get(mind::newUnitsGroup) &&
            g != get(mind::defenceGroup) && !isArmyGroup(g) && !awaitsDelivery(g)) {
            set(g, group::InUse, 0);
        }
    }
    for (int g = 0; g < group::kCount; ++g) {
        // The table has 19 entries, so tasks above 18 share the last one. A group exactly at its
        // limit is not split.
        const auto most = kMostUnits[static_cast<u32>(std::min(get(g, group::Task), 18))];
        if (count[static_cast<u32>(g)] <= most || isArmyGroup(g)) continue;
        const int free = firstFreeGroup();
        if (free == 0) continue;
        // Half the strength goes to the new group, so a group far above its limit may need several
        // rounds to get below it.
        const int whole =
            get(mind::useFixedAttackStrength) ? get(mind::fixedAttackStrength) : get(g, group::Strength);
        createSplinterGroup(g, free, whole / 2);
        // The copy hands the new group the task, target, point and status of the old one. It must
        // come before commence(), which reads them, and it replaces what createSplinterGroup()
        // wrote, including Strength, which monitorGroups() counts again on the group's turn.
        std::memcpy(&block[static_cast<u32>(group::kFirst + group::kSize * free)],
                    &block[static_cast<u32>(group::kFirst + group::kSize * g)], group::kSize);
        commence(free);
    }
}

// Groups forget targets that are gone or no longer hostile.
void AiController::checkTargets() {
    // Covers all groups in use on each call, not just the one whose turn it is, so no group waits
    // a full round to learn that its target is gone.
    for (int g = 0; g < group::kCount; ++g) {
        if (!get(g, group::InUse) || isArmyGroup(g)) continue;
        // This may change the target, so slot and side are read only afterwards.
        validateTarget(g);
        const int slot = get(g, group::TargetSlot), targetSide = targetSideOf(g);
        if (slot == kNoSlot) {
            // A building that was captured or sold was never seen destroyed.
            const int task = get(g, group::Task);
            // Without this the group would stay at Attacking with nothing to attack, since the
            // monitors search only at NextTarget.
            const bool attacks =
                task == task::AttackBuilding || task == task::SpecialAttack || task == task::AttackUnit;
            if (attacks && get(g, group::Status) == status::Attacking)
                set(g, group::Status, status::NextTarget);
            continue;
        }
        const Unit* unit = world.unit(targetSide, slot);
        const Building* building = world.building(targetSide, slot);
        // Checked before the target itself: once the side is no longer hostile, it does not matter
        // whether the target still stands.
        if (!world.hostile(side, targetSide)) {
            set(g, group::Status, status::NextTarget);
            dropTarget(g);
        } else if (targetSide == side) {
            continue;
        } else if (!unit && !building) {
            dropTarget(g);
        } else if ((unit ? unit->state : building->state) == UnitState::Dead) {
            set(g, group::Status, status::NextTarget);
            dropTarget(g);
        }
    }
}

int AiController::countUp(int group, GroupField<i32> field) {
    const int count = get(group, field) + 1;
    set(group, field, count);
    return count;
}

// True while the group has units and none of them is fighting.
bool AiController::rested(int group) {
    // Not a plain question: a fight sets the idle count back to 0, so the passes counted in
    // waitedLongEnough() have to follow one another without a break.
    if (!recentlyInAction(group) && firstOf(group)) return true;
    set(group, group::IdleCount, 0);
    return false;
}

// Whether the group may look for its next target.
bool AiController::waitedLongEnough(int group) {
    // The order of the tests matters, as the last one counts. Only a rested group at NextTarget is
    // counted: passes one and two give false, the third true, and so do later ones until a fight
    // resets the count.
    return get(group, group::Status) == status::NextTarget && rested(group) &&
           countUp(group, group::IdleCount) >= kIdlePasses;
}

// Lets the members of a group that is old enough answer fire. True when one of them did.
bool AiController::fightsBack(int group) {
    // For a younger group the call on the right is not made at all, so its members keep to their
    // orders.
    return get(group, group::Age) >= kOldAge && doStopStartStuff(group, kReactionSpread, true);
}

void AiController::retreatIfBeaten(int group) {
    // After a retreat the task is GoHome and the status OnItsWay, so a caller that goes on to ask
    // waitedLongEnough() gets false.
    if (!moraleCheck(group)) returnToBase(group);
}

// Looks after one group; the next tick it is the turn of the next.
void AiController::monitorGroups(int offset) {
    // Takes the groups in turn, so for a given offset each one comes up once in group::kCount
    // ticks. All counts in passes are measured in such rounds.
    const int g = static_cast<int>((world.ticks + static_cast<u32>(offset)) % group::kCount);
    // Number 0 stands for "none free" in firstFreeGroup(), so its turn is used for housekeeping
    // and it is not monitored itself.
    if (g == 0) tidyGroups();
    checkTargets();
    if (g == 0 || isArmyGroup(g)) return;

    const bool isRecruits = g == get(mind::newUnitsGroup), isDefence = g == get(mind::defenceGroup);
    if (isRecruits && get(mind::sellOffMode) == 1) {
        huntHere(g);
        set(g, group::InUse, 1);
    }
    // Looks at the strength stored on an earlier turn or by whoever opened the group. A new group
    // therefore needs a strength above 0 from the start, or it is freed here before its units are
    // counted.
    const bool isLost = get(g, group::InUse) && get(g, group::Strength) == 0;
    if (isLost && !isRecruits && !isDefence && !awaitsDelivery(g)) {
        set(g, group::InUse, 0);
        return;
    }
    // Read only now, because the sell-off above may just have turned the new units into hunters.
    const int task = get(g, group::Task);
    set(g, group::Strength, groupStrength(g, task));
    countUp(g, group::Age);

    switch (task) {
    case task::ToPoint:
    case task::ToPointToo: travel(g); return;
    // Once his cloak is seen to, a saboteur goes through the same steps as any attacker of
    // buildings.
    case task::Sabotage: hideSaboteur(g); [[fallthrough]];
    case task::AttackBuilding:
    case task::SpecialAttack: monitorAttackers(g); return;
    case task::AttackUnit: pursueUnits(g); return;
    case task::ClearBase: clearBase(g); return;
    case task::GoHome: comeHome(g); return;
    case task::Repair: awaitRepairs(g); return;
    case task::Hunt: hunt(g); return;
    case task::Defend: defendArea(g); return;
    default: doStopStartStuff(g, kReactionSpread, false); return;
    }
}

// Groups on their way to a point hunt from there.
void AiController::travel(int g) {
    retreatIfBeaten(g);
    doStopStartStuff(g, kReactionSpread, true);
    const int progress = get(g, group::Status);
    if (progress == status::New) {
        // Units that have not set off yet stand still and would pass for arrived in
        // groupNearTarget(). The group stays New until one of them has been seen moving.
        if (!groupStable(g)) set(g, group::Status, status::OnItsWay);
    } else if (progress != status::Stays && groupNearTarget(g, kArrived)) {
        huntHere(g);
    }
}

// A saboteur vanishes from sight when somebody might stop him, and on the last steps to his target.
void AiController::hideSaboteur(int g) {
    Unit* saboteur = firstOf(g);
    // Only the first member is looked at, and nothing happens until his cloak counter has reached
    // its full value.
    if (!saboteur || saboteur->cloakCounter != kFullyHidden) return;
    const int dx = saboteur->x / (1 << 21) - get(g, group::X),
              dy = saboteur->y / (1 << 21) - get(g, group::Y);
    // The limit itself is outside: offsets of 5 and 6 give 61 of 64 and count as near, 6 and 6
    // give 72 and do not.
    const bool targetNear = dx * dx + dy * dy < kLastSteps * kLastSteps;
    const auto enemyNear = world.findNearestEnemy({.x = pixelOf(saboteur->x),
                                                   .y = pixelOf(saboteur->y),
                                                   .side = side,
                                                   .weapon1 = kAnyWeapon,
                                                   .range = kDangerRange});
    // The flag is only ever set here; this method does not take it away when the danger has
    // passed.
    if (targetNear || enemyNear || saboteur->sinceHit < 10) saboteur->flags |= unit::CanCloak;
}

// Groups that attack buildings pick the next one once they have finished, and gather before a base.
void AiController::monitorAttackers(int g) {
    if (fightsBack(g)) {
        world.draw();
        // Six bits of the seed are tested and only all zeros keep the group on its target, about
        // one case in 64.
        const bool distracted = world.seed & 0x3f0000; // nearly always
        // Only ordinary attackers let themselves be drawn off; special attacks and saboteurs keep
        // their target.
        if (distracted && get(g, group::Task) == task::AttackBuilding) huntHere(g);
    }
    retreatIfBeaten(g);
    // Standing still is not enough, as a group that has just been given its orders stands still
    // too. The age gives it time to set off.
    const bool arrived = groupStable(g) && get(g, group::Age) >= kOldAge;
    switch (get(g, group::Status)) {
    case status::NextTarget:
        if (!rested(g)) return;
        // The flag is cleared first, so the change to defence is considered once. If the area
        // already has a defending group, this one goes home instead of doubling it.
        if (get(g, group::Flags) & group::WillDefend) {
            set(g, group::Flags, get(g, group::Flags) & ~group::WillDefend);
            if (defendGroupId(get(g, group::Area)) != group::kNone) {
                returnToBase(g);
                return;
            }
            set(g, group::Task, task::Defend);
        }
        if (countUp(g, group::IdleCount) >= kIdlePasses) attackFromHere(g);
        return;
    case status::ToWaypoint:
        if (arrived) attackFromHere(g);
        return;
    case status::Ready: {
        if (!arrived) return;
        // The roll runs from 0 to 99 and the limit is included: at 30 a roll of 30 attacks at once
        // and 31 takes the way round.
        if (get(mind::directAttackPercent) >= world.draw() % 100) {
            attackFromHere(g);
            return;
        }
        int x = 0, y = 0;
        groupAverage(g, x, y);
        attackBestBuilding(g, bestSideToAttack(), x, y);
        set(g, group::Age, 0);
        set(g, group::Status, status::ToWaypoint);
        // The group's point still holds what attackBestBuilding() left there and is passed in as
        // the far end of the route. It must be read before sendGroupToPoint() replaces it with the
        // waypoint.
        enemyBaseWaypoint(x, y, get(g, group::X), get(g, group::Y));
        sendGroupToPoint(x, y, g);
        return;
    }
    default: return;
    }
}

void AiController::pursueUnits(int g) {
    fightsBack(g);
    retreatIfBeaten(g);
    if (!waitedLongEnough(g)) return;
    int x = 0, y = 0;
    groupAverage(g, x, y);
    // Stays with the side it was sent against, unlike attackFromHere(), which may choose another.
    attackBestUnit(g, targetSideOf(g), x, y);
}

// One intruder after the other, until the base is clear.
void AiController::clearBase(int g) {
    clearSelection();
    fightsBack(g);
    retreatIfBeaten(g);
    if (!waitedLongEnough(g)) return;
    const int enemy = targetSideOf(g);
    Unit* intruder = nullptr;
    // The intruder is set only when this returns true, so it must not be used on the way home.
    if (!unitInBase(enemy, intruder)) {
        returnToBase(g);
        return;
    }
    // Only the slot is stored, since the search was limited to the group's own target side.
    const int slot = static_cast<int>(intruder->slot);
    set(g, group::TargetSlot, slot);
    selectGroup(g, true);
    attackUnitOrder(enemy, slot);
}

// Whoever has reached the base leaves the group.
void AiController::comeHome(int g) {
    fightsBack(g);
    for (Unit& unit : liveUnits(own)) {
        // With number 255 the unit is free again and groupNewUnits() can take it up. Once the last
        // one has left, tidyGroups() frees the group.
        if (unit.group == g && insideBox(own.baseBox, unit.cellX, unit.cellY)) unit.group = group::kNone;
    }
}

void AiController::awaitRepairs(int g) {
    // Only full health counts as repaired. A group without units passes as well, and so does one
    // whose side can no longer repair; otherwise they would wait for ever.
    bool repaired = true;
    for (const Unit& unit : liveUnits(std::as_const(own))) {
        if (unit.group == g && unit.health != static_cast<i32>(world.templateOf(unit).maxHealth))
            repaired = false;
    }
    if (repaired || !canRepairUnits()) returnToBase(g);
}

// From one enemy to the nearest next, until it has had enough of them.
void AiController::hunt(int g) {
    // Asked before the status, so a group with nothing left in its budget turns home on its next
    // turn whatever it is doing.
    if (get(g, group::HuntTimer) == 0) returnToBase(g);
    fightsBack(g);
    if (get(g, group::Status) != status::NextTarget) return;
    // Starts from the stored point, the place of the last target, and not from where the units
    // are, which makes the hunt move on from enemy to enemy.
    int x = get(g, group::X), y = get(g, group::Y);
    int targetSide = targetSideOf(g), slot = get(g, group::TargetSlot);
    // Nothing found costs nothing: budget and status stay, and the next turn tries again.
    if (!nearestHostileThing(x, y, slot, targetSide)) return;
    setPoint(g, x, y);
    set(g, group::TargetSlot, slot);
    set(g, group::TargetSide, targetSide);
    clearSelection();
    selectGroup(g, false);
    const int left = get(g, group::HuntTimer);
    // A budget of 2 goes to 1 with the first target and to 0 with the second; the test keeps it
    // from going below 0.
    if (left > 0) set(g, group::HuntTimer, left - 1);
    if (attackTarget(g)) set(g, group::Status, status::Attacking);
}

bool AiController::isCurrentArea(int area) const {
    // The cast compares as a signed byte, so an area number of 255 matches -1.
    return get(mind::trackBaseAreas) && static_cast<i8>(area) == get(mind::currentBaseArea);
}

void AiController::defendArea(int g) {
    if (!get(mind::defenceGroupsOn)) return;
    doStopStartStuff(g, kReactionSpread, true);

    const int number = get(g, group::Area);
    BaseArea area = baseArea(number);
    bool scans = recentlyInAction(g);
    if (!scans) {
        world.draw();
        // A quiet group looks around in about half of its turns and patrols in the rest. An area
        // without height is scanned each time, not patrolled.
        scans = world.seed & 0x10000 || area.yMax == area.yMin;
    }
    bool enemySeen = false;
    if (!scans)
        patrolArea(g, area);
    else if (!scanArea(g, area, enemySeen))
        return;

    // What follows is kept for the current base area alone; groups defending other areas are done
    // here.
    if (!isCurrentArea(number)) return;
    set(mind::areaEnemySeen, enemySeen);
    // The area is refreshed only during the first 32 of every 256 ticks.
    if (world.ticks % 256 >= 32) return;
    if (get(mind::defenceGroup) == group::kNone) set(mind::defenceGroup, static_cast<u8>(g));
    // The area grows with the base, and its group with the area.
    area.xMin = static_cast<u8>(own.baseBox[0]);
    area.yMin = static_cast<u8>(own.baseBox[1]);
    area.xMax = static_cast<u8>(own.baseBox[2]);
    area.yMax = static_cast<u8>(own.baseBox[3]);
    area.size = 0;
    if (own.first(SlotKind::Building) != -1) {
        // The root turns the area into the side of a square of equal size: a box of 25 by 16 cells
        // has 400, so the size is 20 times the factor. Without buildings it stays 0.
        const int cells = (area.xMax - area.xMin) * (area.yMax - area.yMin);
        area.size = toInt(std::sqrt(static_cast<double>(cells)) * get(mind::areaSizeFactor));
    }
    setBaseArea(number, area);
}

// Sends defenders at every enemy in and around the area. False when it found a building to attack instead.
bool AiController::scanArea(int g, const BaseArea& area, bool& enemySeen) {
    // Looks four cells beyond the area but not past the map's edge. Raising the minimum to 4
    // before subtracting keeps it from going negative: 10 gives 6, and 2 gives 0.
    const int left = std::max<int>(area.xMin, 4) - 4, right = std::min(world.width - 1, area.xMax + 4);
    const int top = std::max<int>(area.yMin, 4) - 4, bottom = std::min(world.height - 1, area.yMax + 4);
    // Only one tick in 16 lets enemies add to the delay, so that the countdown is not pushed back
    // at each scan.
    const bool delaysAttack = isCurrentArea(get(g, group::Area)) && world.ticks % 16 == 0;
    int delay = 0;
    for (int y = top; y < bottom; ++y) {
        for (int x = left; x < right; ++x) {
            // The flags of the cell also hold the side of whoever is on it, which sorts out most
            // cells before the costlier lookups.
            const u32 flags = world.cells[world.cellIndex(x, y)].flags;
            if (!(flags & (cell::Units | cell::Building)) ||
                !world.hostile(side, static_cast<int>(flags & cell::Side)))
                continue;
            int foundSide = 0, slot = 0;
            const Unit* unit = flags & cell::Units
                                   ? world.getUnitOnTile(x * 32 + 16, y * 32 + 16, foundSide, slot, false)
                                   : nullptr;
            // A cloaked unit is treated as unseen, and the cell is then checked for a building
            // instead.
            if (unit && !(unit->flags & unit::Cloaked)) {
                enemySeen = true;
                const int unitKind = world.kindOf(*unit);
                const int weight = unitKind == kind::Saboteur || unitKind == kind::Spare16 ? 6
                                   : unitKind == kind::Capturer                            ? 4
                                                                                           : 2;
                // An enemy adds to the delay only if a defender could be sent at it. One saboteur
                // and two ordinary units make 6 + 2 + 2 = 10, and the countdown grows by 40 at the
                // end.
                if (sendNearestUnit(g, x, y) && delaysAttack) delay += weight;
                const bool entersBuildings = unitKind == kind::Saboteur || unitKind == kind::Capturer;
                if (entersBuildings && !isEasygoing()) answerFromHome(*unit, g);
            } else if (flags & cell::Building) {
                const Building* building = world.buildingAt(x, y, foundSide, slot);
                if (!building || building->flags & building::LeftAlone ||
                    world.classOf(*building) == buildingclass::Wall)
                    continue;
                // The first building found ends the scan, so the cells after it are not looked at
                // this time, and the delay gathered so far is added once instead of four times.
                attackBuildingWithPart(g, slot, foundSide, 40);
                set(mind::attackCountdown, get(mind::attackCountdown) + delay);
                return false;
            }
        }
    }
    // The next attack waits the longer the more enemies are about.
    set(mind::attackCountdown, get(mind::attackCountdown) + 4 * delay);
    return true;
}

// Now and then a defender walks to a free place of the area.
void AiController::patrolArea(int g, const BaseArea& area) {
    const auto pickBetween = [&](int low, int high) {
        // The upper end is left out: 10 and 14 give 10 to 13. Equal ends give the lower one, as
        // the range is raised to 1 to avoid dividing by zero.
        const u32 range = static_cast<u32>(high - low);
        return static_cast<int>(static_cast<u32>(low) + static_cast<u32>(world.draw()) % (range ? range : 1));
    };
    for (Unit& unit : liveUnits(own)) {
        if (unit.group != g || (unit.state != UnitState::Idle && unit.state != UnitState::Guarding)) continue;
        const Cell* under = world.cellAt(unit.cellX, unit.cellY);
        const bool outside =
            !insideBox(own.baseBox, unit.cellX, unit.cellY) || (under && under->flags & cell::Sand);
        world.draw();
        // A unit that is in its place and has not stood for 201 ticks moves in about one case of
        // 128. One outside the base, on sand or idle for longer goes at once.
        if (world.seed & 0x7f0000 && !outside && unit.stillTicks < 201) continue;
        const int x = pickBetween(area.xMin, area.xMax);
        const int y = pickBetween(area.yMin, area.yMax);
        const Cell* cell = world.cellAt(x, y);
        // An unsuitable place is not drawn again; the unit simply stays until a later patrol.
        if (!cell || !cell::isFreeForVehicles(cell->flags) || cell->flags & cell::Sand) continue;
        if (get(mind::noGoAreaOn) && x >= get(mind::noGoX1) && x <= get(mind::noGoX2) &&
            y >= get(mind::noGoY1) && y <= get(mind::noGoY2))
            continue;
        // Each unit gets a place of its own, so it has to be the only one selected when the order
        // goes out.
        selectOnly(unit);
        moveOrder(x, y);
    }
}

} // namespace vyr::game
