// Builds the base: chooses the next building, lays concrete under its site piece by piece, then has the
// building made and places it.
#include "game/computer/ai_controller.h"

#include <ranges>

namespace vyr::game {

namespace {

constexpr int kRandomTries = 8;
constexpr int kMostFailures = 25;
constexpr int kMostSearches = 10; // for a new place for what is finished
constexpr int kSearchesEach = 8;  // for a building, before the next best has its turn
constexpr int kMostIdleChecks = 20;
constexpr int kPlenty = 1000;         // credits
constexpr int kMostUpgrades = 8;      // looked at
constexpr int kMoreThanTwoCells = 65; // pixels

// The concrete pieces of a site, two cells apart.
struct Piece {
    int bit, x, y;
};
constexpr std::array<Piece, 4> kPieces{{{1, 0, 0}, {2, 2, 0}, {4, 0, 2}, {8, 2, 2}}};

} // namespace

// The base as the mission built it is the base to keep.
void AiController::getInitialBuildingPositions() {
    if (get(mind::rebuildMcv)) return;
    for (int group = 0; group < kBuildingTypes; ++group) set(mind::buildingTargets, 0, group);
    int count = 0;
    for (const Building& building : liveBuildings(own)) {
        const formats::BuildingTemplate& traits = world.templateOf(building);
        if (traits.buildingClass == buildingclass::Wall || count == kMostPlanned) continue;
        PlannedBuilding planned = get(mind::basePlan, count);
        planned.x = static_cast<u8>(pixelOf(building.x) / 32);
        planned.y = static_cast<u8>(pixelOf(building.y) / 32 - traits.pixelHeight / 32);
        planned.slot = static_cast<u16>(building.slot);
        planned.type = static_cast<u8>(building.type);
        planned.present = 1;
        set(mind::basePlan, planned, count++);
        if (traits.group < kBuildingTypes)
            set(mind::buildingTargets, get(mind::buildingTargets, traits.group) + 1, traits.group);
    }
    set(mind::basePlanCount, static_cast<u8>(count));
}

bool AiController::needBuilding(int group) const {
    const int count = std::min<int>(get(mind::basePlanCount), kMostPlanned);
    for (int i = 0; i < count; ++i) {
        const PlannedBuilding planned = get(mind::basePlan, i);
        if (!planned.present && planned.type < kBuildingTypes &&
            templates.building(planned.type).group == group)
            return true;
    }
    return false;
}

// The building group to build next, or the one after `passedOver` better ones; -1 for none.
int AiController::bestBuildingToBuild(int passedOver) {
    // A mission's enemy who has plenty keeps to its own order: power may have to come first.
    if (const Lifeline needed = lifeline(); needed.building && (get(mind::rebuildMcv) || !canAfford(kPlenty)))
        return templates.building(needed.type).group;
    if (!canAfford(0)) return -1;
    if (money() <= get(mind::buildingReserve) && !get(mind::ignoreBuildingReserve)) return -1;
    std::bitset<kBuildingTypes> passed;
    int answer = bestBuildingBeside(passed);
    for (; answer != -1 && passedOver > 0; --passedOver) {
        passed.set(static_cast<u32>(answer));
        answer = bestBuildingBeside(passed);
    }
    return answer;
}

int AiController::bestBuildingBeside(const std::bitset<kBuildingTypes>& passed) const {
    float best = 100000;
    int answer = -1;
    for (const int type : own.buildableBuildings) {
        const int group = templates.building(type).group;
        if (group >= kBuildingTypes || passed[static_cast<u32>(group)]) continue;
        const int have = owned(group) & 0xff;
        const float score =
            static_cast<float>((have + 1) / static_cast<double>(get(mind::buildingWeights, group)));
        if (score >= best || static_cast<u32>(have) >= get(mind::buildingTargets, group)) continue;
        const int version = world.sideVersionOfBuilding(side, group, false);
        if (version < 0 || templates.building(version).buildingClass == buildingclass::Concrete) continue;
        if (!get(mind::rebuildMcv) && !needBuilding(group)) continue;
        best = score;
        answer = group;
    }
    return answer;
}

void AiController::buildingPickOrder(int type) {
    world.append({.type = OrderType::BuildBuilding, .side = side, .x = type & 0xff});
}
void AiController::cancelBuildingOrder(int type) {
    world.append({.type = OrderType::CancelBuilding, .side = side, .x = type & 0xff});
}

void AiController::rebuildBuildings() {
    if ((world.ticks + static_cast<u32>(side)) % 16 != 0) return;
    if (own.buildableBuildings.empty()) {
        // The yard is lost: what was begun there is worth more as money.
        if (own.buildingSlot.type != -1) cancelBuildingOrder(own.buildingSlot.type);
        return;
    }
    if (money() > get(mind::buildingReserve)) set(mind::ignoreBuildingReserve, 0);
    if (!get(mind::siteActive)) {
        chooseSite();
        return;
    }
    kickUnitsOutOfArea(get(mind::noGoX1), get(mind::noGoY1), get(mind::noGoX2), get(mind::noGoY2), nullptr);
    if (buildStuck()) return;
    const ProductionSlot& item = own.buildingSlot;
    // What was begun without a credit waits until it is ordered once more.
    if (item.type != -1 && item.onHold && money() != 0) buildingPickOrder(item.type);
    if (item.type != -1 && item.progress == kProgressDone && !item.orderPending) placeBuiltBuilding();
    if (get(mind::nextPieceWanted) && item.type == -1) pickNextPiece();
}

void AiController::chooseSite() {
    set(mind::nextPieceWanted, 0);
    // What was put aside, and whose site is gone, would keep the yard for ever.
    if (own.buildingSlot.type != -1 && own.buildingSlot.onHold) cancelBuildingOrder(own.buildingSlot.type);
    // While there is no site, failures are searches in vain. What finds no place must not hold up the rest.
    const int failures = get(mind::siteFailures);
    const int group = bestBuildingToBuild(failures / kSearchesEach);
    if (group == -1) {
        if (failures != 0 && bestBuildingToBuild(0) != -1) set(mind::siteFailures, 0);
        return;
    }
    const int type = world.sideVersionOfBuilding(side, group, false);
    int x = 0, y = 0;
    const bool found =
        get(mind::rebuildMcv) ? findRandomPosition(x, y, type, kRandomTries) : findNewPosition(x, y, type);
    if (!found) set(mind::siteFailures, failures + 1);
    if (!found || own.buildingSlot.type != -1) return;

    set(mind::siteX, static_cast<u8>(x));
    set(mind::siteY, static_cast<u8>(y));
    set(mind::siteType, static_cast<u8>(type));
    set(mind::siteActive, 1);
    set(mind::siteFailures, 0);
    buildingPickOrder(own.buildableBuildings.front());
    const formats::BuildingTemplate& traits = templates.building(type);
    const bool wide = traits.pixelWidth >= kMoreThanTwoCells, high = traits.pixelHeight >= kMoreThanTwoCells;
    set(mind::sitePieces, static_cast<u8>(1 | (wide ? 2 : 0) | (high ? 4 : 0) | (wide && high ? 8 : 0)));
    set(mind::noGoX1, x);
    set(mind::noGoY1, y);
    set(mind::noGoX2, x + (wide ? 4 : 2));
    set(mind::noGoY2, y + (high ? 4 : 2));
}

// Gives a site up on which nothing has been made for long.
bool AiController::buildStuck() {
    if (own.buildingSlot.type != -1) {
        set(mind::buildStuckCount, 0);
        return false;
    }
    set(mind::buildStuckCount, get(mind::buildStuckCount) + 1);
    if (get(mind::buildStuckCount) <= kMostIdleChecks) return false;
    set(mind::siteActive, 0);
    set(mind::siteFailures, 0);
    cancelBuildingOrder(own.buildingSlot.type);
    set(mind::sitePieces, 0);
    set(mind::buildStuckCount, 0);
    return true;
}

void AiController::pickNextPiece() {
    buildingPickOrder(get(mind::sitePieces) ? own.buildableBuildings.front() : get(mind::siteType));
    set(mind::nextPieceWanted, 0);
}

void AiController::endSite() {
    set(mind::siteActive, 0);
    set(mind::siteFailures, 0);
    set(mind::sitePieces, 0);
    set(mind::nextPieceWanted, 0);
    set(mind::noGoAreaOn, 0);
}

void AiController::placeBuiltBuilding() {
    if (get(mind::sitePieces)) {
        placePiece();
        return;
    }
    ProductionSlot& item = own.buildingSlot;
    const int x = get(mind::siteX), y = get(mind::siteY), type = get(mind::siteType);
    if (!canAIPlaceBuilding(type, x, y)) {
        const int failures = get(mind::siteFailures) + 1;
        set(mind::siteFailures, failures);
        int newX = 0, newY = 0;
        if (failures > kMostFailures + kMostSearches) {
            cancelBuildingOrder(item.type); // there is no place for it any more, but perhaps for another
            endSite();
        } else if (failures > kMostFailures && findRandomPosition(newX, newY, type, kRandomTries)) {
            set(mind::siteX, static_cast<u8>(newX));
            set(mind::siteY, static_cast<u8>(newY));
        }
        return;
    }
    if (item.type == type && !item.orderPending) {
        world.append({.type = OrderType::PlaceBuilding, .side = side, .x = x, .y = y, .targetSlot = type});
        item.orderPending = 1;
    }
    endSite();
    cancelBuildingOrder(item.type); // only matters when the placing fails
}

// A piece of concrete has finished: lays it where one is still wanted.
void AiController::placePiece() {
    ProductionSlot& item = own.buildingSlot;
    const int concrete = own.buildableBuildings.front();
    int pieces = get(mind::sitePieces);
    const auto at = [&](const Piece& piece) {
        return PathPoint{get(mind::siteX) + piece.x, get(mind::siteY) + piece.y};
    };
    for (const Piece& piece : kPieces) {
        const auto [x, y] = at(piece);
        if (!(pieces & piece.bit) || !(canAIPlaceConcrete(concrete, x, y) || concreteAlready(x, y)) ||
            !noFriendlyUnits(concrete, x, y))
            continue;
        if (!concreteAlready(x, y) && !item.orderPending) {
            if (item.type == concrete)
                world.append(
                    {.type = OrderType::PlaceBuilding, .side = side, .x = x, .y = y, .targetSlot = concrete});
            item.orderPending = 1;
        }
        pieces &= ~piece.bit;
        set(mind::sitePieces, static_cast<u8>(pieces));
        set(mind::nextPieceWanted, 1);
        set(mind::siteFailures, 0);
        if (item.orderPending) return;
        // All the ground is covered already: without this the finished slab would end the site.
        if (pieces == 0) cancelBuildingOrder(concrete);
        break;
    }
    for (const Piece& piece : kPieces) {
        const auto [x, y] = at(piece);
        if (!(pieces & piece.bit) || canAIPlaceConcrete(concrete, x, y)) continue;
        pieces &= ~piece.bit;
        set(mind::sitePieces, static_cast<u8>(pieces));
        if (pieces == 0) {
            cancelBuildingOrder(concrete);
            set(mind::nextPieceWanted, 1); // the building itself
        }
        return;
    }
    // Somebody of its own stands there and does not go.
    set(mind::siteFailures, get(mind::siteFailures) + 1);
    if (get(mind::siteFailures) <= kMostFailures) return;
    cancelBuildingOrder(concrete);
    if (get(mind::rebuildMcv)) return endSite();
    // A mission's enemy would only choose the same place again: it builds without the rest.
    set(mind::sitePieces, 0);
    set(mind::siteFailures, 0);
    set(mind::nextPieceWanted, 1);
}

void AiController::upgradeBuildings() {
    if (world.ticks % 64 != 0 || lifeline().type != -1) return;
    if (own.upgradeSlot.type != -1) {
        if (own.upgradeSlot.onHold && money() != 0)
            world.append({.type = OrderType::Upgrade,
                          .side = side,
                          .x = templates.building(own.upgradeSlot.type).group});
        return;
    }
    for (const BuildOption& option : world.upgradableBuildings(side) | std::views::take(kMostUpgrades)) {
        if (!world.canSideUpgradeGroup(side, option.group)) continue;
        world.append({.type = OrderType::Upgrade, .side = side, .x = option.group & 0xff});
        return;
    }
}

} // namespace vyr::game
