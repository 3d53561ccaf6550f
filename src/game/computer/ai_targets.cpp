// Whom to attack: which side, which of its buildings and units; and the orders that say so.
#include "game/computer/ai_controller.h"

#include <algorithm>
#include <cmath>

namespace vyr::game {

namespace {

// Chooses a side to attack, then a building or unit of it, and turns the choice into group data
// and orders. bestSideToAttack keeps its choice for a while and has recalculateSideToAttack score
// the sides again when it runs out. attackBestBuilding and attackBestUnit take a side, search it,
// write the target into the group's record, select its units and commence. The order methods work
// on whatever units are selected at the time, so the selection must be made first. Side 255 stands
// for nobody throughout.
constexpr int kEnemyFar = 0xffffff;
// Counted in calls of bestSideToAttack, not in ticks: the call that chooses and the next 24 give
// the same answer, unless the side stops being hostile.
constexpr int kSideChoiceLasts = 25;

int square(int x) {
    return x * x;
}
int cellTowardsZero(i32 position) {
    // Division rounds towards zero where a shift would round down: a position just below zero
    // gives cell 0, not -1.
    return position / (1 << 21);
}
// The cell that stands for a building: below its picture's corner.
int markX(const Building& building) {
    return pixelOf(building.x) / 32;
}
int markY(const Building& building) {
    return pixelOf(building.y) / 32;
}

} // namespace

// ---------------------------------------------------------------------------------------------------
// Orders to the selected units

void AiController::moveOrder(int x, int y) {
    // Coordinates are cut to a byte before the test, so -1 is tested as 255. A point off the map
    // gives no order at all.
    x &= 0xff;
    y &= 0xff;
    if (world.onMap(x, y)) orderSelected(OrderType::Move, x, y, 0, kNoSlot, [](const Unit&) { return true; });
}

void AiController::attackUnitOrder(int targetSide, int targetSlot) {
    const Unit* target = world.unit(targetSide, targetSlot);
    if (!target || target->flags & unit::OffMap) return;
    orderSelected(OrderType::AttackUnit, 0, 0, targetSide, targetSlot,
                  [this](const Unit& unit) { return armed(unit); });
}

void AiController::attackBuildingOrder(int targetSide, int targetSlot) {
    orderSelected(OrderType::AttackBuilding, 0, 0, targetSide & 0xff, targetSlot & 0xffff,
                  [&](const Unit& unit) {
                      // Unlike the other attack order this one does not ask for a weapon.
                      // Capturers and saboteurs go only for buildings of another side.
                      switch (world.kindOf(unit)) {
                      case kind::Harvester:
                      case kind::Mcv:
                      case kind::Thumper: return false;
                      case kind::Capturer:
                      case kind::Saboteur: return targetSide != side;
                      default: return true;
                      }
                  });
}

void AiController::guardOrder() {
    orderSelected(OrderType::Guard, 0, 0, 0, kNoSlot, [this](const Unit& unit) { return armed(unit); });
}

// ---------------------------------------------------------------------------------------------------
// Searches

void AiController::validateTarget(int group) {
    // A slot without a unit leaves the group's target as it is; only a unit that is found and no
    // longer fit as a target is dropped.
    const Unit* target = world.unit(targetSideOf(group), get(group, group::TargetSlot));
    if (target && (target->state == UnitState::Dead || target->flags & unit::OffMap ||
                   world.kindOf(*target) == kind::Worm))
        dropTarget(group);
}

// Where groups go home to. A side that has lost everything remembers where it lived.
void AiController::bestBasePosition(int& x, int& y) {
    x = y = 0;
    findBestBasePosition(x, y);
    // The point (0, 0) means that no base was found. The first base found is remembered and not
    // overwritten here by later ones.
    if (x != 0 || y != 0) {
        if (get(mind::homeX) == -1) {
            set(mind::homeX, x);
            set(mind::homeY, y);
        }
    } else if (get(mind::homeX) != -1) {
        x = get(mind::homeX) & 0xff;
        y = get(mind::homeY) & 0xff;
    } else {
        set(mind::homeX, 0);
        set(mind::homeY, 0);
    }
    if (x >= world.width - 1) x = (world.width - 1) & 0xff;
    if (y >= world.height - 1) y = (world.height - 1) & 0xff;
}

bool AiController::nearestHostileThing(int& x, int& y, int& slot, int& targetSide, bool buildingsOnly) const {
    // x and y come in as the starting point and go out as the place found, so the start must be
    // copied before consider overwrites them. If nothing is found, all four outputs keep their
    // values.
    const int fromX = x & 0xff, fromY = y & 0xff;
    u32 best = kEnemyFar;
    const auto consider = [&](int atX, int atY, int candidateSide, u32 candidate) {
        const u32 distance = static_cast<u32>(square(fromX - atX) + square(fromY - atY));
        // On equal distance the earlier candidate stays: lower sides come before higher ones, and
        // a side's buildings before its units.
        if (distance >= best) return;
        best = distance;
        x = atX;
        y = atY;
        targetSide = candidateSide;
        slot = static_cast<int>(candidate);
    };
    const int ignored = world.special(Special::IgnoredBuildingGroup);
    for (int t = 0; t < kSides; ++t) {
        if (!world.hostile(side, t)) continue;
        for (const Building& building : liveBuildings(std::as_const(world.sides[static_cast<u32>(t)]))) {
            const formats::BuildingTemplate& traits = world.templateOf(building);
            if (building.state == UnitState::Dead || traits.buildingClass == buildingclass::Wall ||
                traits.group == ignored)
                continue;
            consider(markX(building), markY(building), t, building.slot);
        }
        if (buildingsOnly) continue;
        for (const Unit& unit : liveUnits(std::as_const(world.sides[static_cast<u32>(t)]))) {
            if (unit.state == UnitState::Dead || unit.flags & (unit::OffMap | unit::Cloaked) ||
                world.kindOf(unit) == kind::Worm)
                continue;
            consider(cellTowardsZero(unit.x), cellTowardsZero(unit.y), t, unit.slot);
        }
    }
    // Distances are squared cells. With byte coordinates the largest is about 130000, far below
    // kEnemyFar, so an unchanged best means that nothing was found.
    return best != kEnemyFar;
}

Building* AiController::bestBuilding(int targetSide, int x, int y, float nearWeight) {
    if (targetSide < 0 || targetSide >= kSides) return nullptr;
    struct Candidate {
        float weight;
        u32 distance;
        Building* building;
    };
    // Two passes are needed, because nearness is measured against the farthest candidate, which is
    // known only after all have been seen. Buildings beyond the 199th candidate are not
    // considered.
    std::array<Candidate, 199> candidates;
    std::size_t count = 0;
    u32 farthest = 0;
    for (Building& building : liveBuildings(world.sides[static_cast<u32>(targetSide)])) {
        const double share = drawSpread(get(mind::buildingTargetSpread)) * static_cast<double>(0.01f) + 1;
        const double weight = share * get(mind::buildingTargetWeights, static_cast<int>(building.type));
        // A weight of zero takes a building type out of the choice altogether, however near it
        // stands.
        if (weight == 0 || std::isnan(weight) || count == candidates.size()) continue;
        const u32 distance = squareRoot(static_cast<u64>(square((x & 0xff) - cellTowardsZero(building.x)) +
                                                         square((y & 0xff) - cellTowardsZero(building.y))));
        candidates[count++] = {static_cast<float>(weight), distance, &building};
        farthest = std::max(farthest, distance);
    }
    float best = 0;
    Building* found = nullptr;
    for (std::size_t i = 0; i < count; ++i) {
        const Candidate& candidate = candidates[i];
        // With weights 50 and 45, distances 30 and 10, and both distance factors 1, the scores are
        // 50 + 0 and 45 + 20, so the nearer building wins. The unsigned difference cannot wrap,
        // since farthest is the maximum of these distances.
        const double score = candidate.weight + static_cast<double>(farthest - candidate.distance) *
                                                    nearWeight * get(mind::buildingDistanceWeight);
        // Written as a negation so that a score that is not a number is refused as well.
        if (!(score > best)) continue;
        best = static_cast<float>(score);
        found = candidate.building;
    }
    return found;
}

Unit* AiController::bestUnit(int targetSide, int x, int y) {
    if (targetSide < 0 || targetSide >= kSides) return nullptr;
    double best = 0;
    Unit* found = nullptr;
    for (Unit& unit : liveUnits(world.sides[static_cast<u32>(targetSide)])) {
        const double weight = get(mind::unitTargetWeights, static_cast<int>(unit.type));
        if (weight <= best) continue;
        const u32 distance = squareRoot(static_cast<u64>(square((x & 0xff) - cellTowardsZero(unit.x)) +
                                                         square((y & 0xff) - cellTowardsZero(unit.y))));
        best = weight + static_cast<double>(distance) * get(mind::unitDistanceWeight);
        found = &unit;
    }
    return found;
}

// ---------------------------------------------------------------------------------------------------
// Attacks

// Gives the group a building to attack, but neither its task nor orders.
void AiController::aimAt(int group, int targetSide, const Building& target) {
    set(group, group::TargetSlot, static_cast<int>(target.slot));
    set(group, group::TargetSide, targetSide);
    setPoint(group, markX(target), markY(target));
    set(group, group::Status, status::Attacking);
    set(group, group::IdleCount, 0);
}

bool AiController::attackBestBuilding(int group, int targetSide, int x, int y) {
    if (targetSide >= kSides || isFriend(targetSide)) {
        returnToBase(group);
        return false;
    }
    const Building* target = bestBuilding(targetSide, x, y, 1);
    set(group, group::TargetSide, targetSide);
    if (target) {
        aimAt(group, targetSide, *target);
        set(group, group::Task, task::AttackBuilding);
        selectAble(group);
    } else {
        // A side without a suitable building is hunted instead. The result is still true: it says
        // that the group was sent out, not that a building was found.
        huntMode(group, true);
        set(group, group::Strength, groupStrength(group, task::Hunt));
    }
    commence(group);
    return true;
}

bool AiController::attackBestUnit(int group, int targetSide, int x, int y) {
    // The mask makes -1 count as nobody too. Without a target the group goes home; it does not
    // hunt as it does when buildings are lacking.
    const Unit* target = (targetSide & 0xff) == 255 ? nullptr : bestUnit(targetSide, x, y);
    if (!target) {
        returnToBase(group);
        return false;
    }
    set(group, group::TargetSlot, static_cast<int>(target->slot));
    set(group, group::TargetSide, targetSide);
    setPoint(group, pixelOf(target->x) / 32, pixelOf(target->y) / 32);
    set(group, group::Status, status::Attacking);
    set(group, group::IdleCount, 0);
    set(group, group::Task, task::AttackUnit);
    selectAble(group);
    commence(group);
    return true;
}

int AiController::bestSideToAttack() {
    const int chosen = get(mind::attackSide);
    const bool stale = chosen != 255 && !world.hostile(side, chosen);
    // Every caller shortens the life of the choice, so an extra call somewhere makes the side
    // change sooner.
    if (get(mind::attackSideTimer) != 0) set(mind::attackSideTimer, get(mind::attackSideTimer) - 1);
    // While the answer is nobody the timer does not count, and the next call searches again.
    if (get(mind::attackSideTimer) != 0 && chosen != 255 && !stale) return chosen;
    set(mind::attackSide, static_cast<u8>(recalculateSideToAttack()));
    set(mind::attackSideTimer, kSideChoiceLasts);
    return get(mind::attackSide);
}

// Prefers large sides, near ones, and people; late in a game small ones, so that it comes to an end. Never a
// friend, even when no enemy is left; 255: nobody.
int AiController::recalculateSideToAttack() {
    const auto centre = [](const Side& s) {
        const auto& box = s.baseBox;
        return PathPoint{box[0] + (box[2] - box[0]) / 2, box[1] + (box[3] - box[1]) / 2};
    };
    u32 best = 0;
    int answer = 255;
    for (int t = 0; t < kSides; ++t) {
        const Side& other = world.sides[static_cast<u32>(t)];
        u32 size = 0;
        if (t != side && other.present && world.hostile(side, t)) {
            for ([[maybe_unused]] const Building& building : liveBuildings(other)) ++size;
            for (const Unit& unit : liveUnits(other)) {
                // A unit weighs as much as three buildings, but nothing while bit 0x40 of its
                // cloak counter is set.
                if (!(unit.cloakCounter & 0x40)) size += 3;
            }
            const PathPoint a = centre(own), b = centre(other);
            const u32 distance = squareRoot(static_cast<u64>(square(a.x - b.x) + square(a.y - b.y)));
            // Late in the game distance no longer matters: size 10 gives 16777216 / 11 = 1525201,
            // size 100 only 166111. Before that, size 100 at distance 32 gives 400 and at distance
            // 64 gives 200; at distance 0 the size stays unscaled.
            if (isLate())
                size = world.sidePresent(t) ? (1u << 24) / (size + 1) : 0;
            else if (distance != 0)
                size = size * 128 / distance;
        }
        // Between 80 and 119 percent, drawn for every side, even one that cannot be chosen. The
        // largest late size, 1 << 24, times 119 still fits into 32 bits.
        const u32 luck = static_cast<u32>(world.draw() % 40 + 80);
        u32 score = std::max(size, 1u) * luck / 100;
        // A side whose block is not marked active counts four times; this is the preference for
        // people.
        if (!world.ai[static_cast<u32>(t)][static_cast<u32>(mind::active.offset)]) score *= 4;
        if (score <= best || isFriend(t)) continue;
        best = score;
        answer = t;
    }
    return answer;
}

bool AiController::unitInBase(int targetSide, Unit*& found) {
    found = nullptr;
    if (targetSide < 0 || targetSide >= kSides || !world.hostile(side, targetSide)) return false;
    const int x = get(mind::baseX), y = get(mind::baseY);
    for (Unit& unit : liveUnits(world.sides[static_cast<u32>(targetSide)])) {
        const int distance = square(cellTowardsZero(unit.x) - x) + square(cellTowardsZero(unit.y) - y);
        // Both sides of the comparison are squares. With a value of 100, a unit 6 and 8 cells away
        // lies exactly on the edge and counts as outside. The first unit inside is taken, not the
        // nearest.
        if (static_cast<u32>(distance) >= static_cast<u32>(get(mind::baseRadius2))) continue;
        found = &unit;
        return true;
    }
    return false;
}

namespace {

// The angle of a vector in 4096ths of a circle, before its quadrant is taken into account.
u32 angleOf(int dx, int dy) {
    const u32 width = static_cast<u32>(std::abs(dx)), height = static_cast<u32>(std::abs(dy));
    // The ratio of the shorter to the longer leg, with 32768 for one. Two zero legs would divide
    // by zero, so the caller must rule them out.
    const u32 t = std::min(width, height) * 32768 / std::max(width, height);
    const u32 t2 = t * t >> 15, t3 = t2 * t >> 15, t4 = t3 * t >> 15, t5 = t4 * t >> 15;
    const u32 arc =
        (t * 10429 >> 15) + (t2 * 109 >> 15) + (t4 * 2246 >> 15) - (t3 * 4290 >> 15) - (t5 * 300 >> 15);
    // The polynomial approximates the arctangent with 16384 for a quarter circle. Equal legs give
    // 8194, and 8194 / 16 = 512, an eighth of a circle.
    return (height >= width ? arc : 16384 - arc) / 16 % 4096;
}

} // namespace

// A point eleven cells before the target, on the way from (x, y) to it.
void AiController::enemyBaseWaypoint(int& x, int& y, int targetX, int targetY) {
    const int dx = (x & 0xff) - (targetX & 0xff), dy = (targetY & 0xff) - (y & 0xff);
    u32 angle = 0;
    if (dx != 0 || dy != 0) {
        angle = angleOf(dx, dy);
        // Spreads the quadrant's angle over the full circle: 512 becomes 2560, 1535 or 3583, or
        // stays 512 when both differences are negative. In the last branch the unsigned
        // subtraction wraps, which the remainder by 4096 puts right.
        if (dx >= 0 && dy >= 0)
            angle ^= 2048;
        else if (dy >= 0)
            angle ^= 2047;
        else if (dx >= 0)
            angle = (2047 - (angle ^ 2048)) % 4096;
    }
    // The number is not used, but drawing it moves the random sequence on; without this line later
    // draws would come out differently.
    world.draw();
    // Adding 64, half a step, rounds to the nearest of 32 directions; adding 30 modulo 32 turns
    // back by two steps. Angle 100 gives 164 / 128 = 1 and then 31.
    const u32 direction = ((angle + 64) % 4096 / 128 + 30) % 32;
    const int entry = static_cast<int>(direction * 512 + 352);
    x = ((targetX & 0xff) - sinTableFlat(entry) / 65536) & 0xff;
    y = ((targetY & 0xff) - cosTableFlat(entry) / 65536) & 0xff;
    // A point before the map's edge has wrapped in the byte, as -6 to 250, so values above 192 are
    // taken as negative and become 0. The rest are held to the last column.
    if (x > 192)
        x = 0;
    else
        x = std::min(x, world.width - 1);
    if (y > 192)
        y = 0;
    else
        y = std::min(y, world.height - 1);
}

} // namespace vyr::game
