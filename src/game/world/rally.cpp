// Rally points: where the units that leave a building are sent.
#include "game/world/world.h"

namespace vyr::game {

namespace {

// Keeps one target cell per building and sends the units that leave it there. The order functions
// only append a SetRallyPoint order; setRallyPoint changes rallyLinks. When a unit leaves,
// rallyUnitLeft copies the building's point into rallies, and updateRally holds that entry until
// the unit is out and can take a Move order. Changing a point therefore does not redirect units
// already on the list.
constexpr u32 kLongestWait = 1023; // ticks a unit may take to leave the building

} // namespace

bool World::canHaveRallyPoint(int side, int slot) const {
    const Building* b = building(side, slot);
    if (!b || !b->inUse) return false;
    const int buildingClass = templateOf(*b).buildingClass;
    return buildingclass::isFactory(buildingClass) || buildingClass == buildingclass::Starport;
}

// A slot can be used again by a later building, so a link counts only while its creationTick
// matches the building now in the slot.
static const RallyPoint* currentRallyPoint(const World& world, int side, int slot) {
    if (!world.canHaveRallyPoint(side, slot)) return nullptr;
    const int created = static_cast<int>(world.sides[side].buildings[slot].creationTick);
    for (const RallyPoint& point : world.rallyLinks)
        if (point.side == side && point.slot == slot && point.creationTick == created) return &point;
    return nullptr;
}

bool World::orderSetRallyPoint(int side, int slot, int x, int y) {
    return canHaveRallyPoint(side, slot) && cellAt(x, y) &&
           append({.type = OrderType::SetRallyPoint, .side = side, .slot = slot, .x = x, .y = y});
}

// Needs no building check, so a point can be cleared after its building is gone; x = -1 marks the
// removal.
bool World::orderClearRallyPoint(int side, int slot) {
    return side >= 0 && side <= 7 &&
           append({.type = OrderType::SetRallyPoint, .side = side, .slot = slot, .x = -1, .y = -1});
}

void World::setRallyPoint(int side, int slot, int x, int y) {
    // Drops the building's old point and also every link whose building is gone or replaced.
    // canHaveRallyPoint must come before the creationTick test, which indexes the slot directly.
    std::erase_if(rallyLinks, [&](const RallyPoint& point) {
        return (point.side == side && point.slot == slot) || !canHaveRallyPoint(point.side, point.slot) ||
               static_cast<int>(sides[point.side].buildings[point.slot].creationTick) != point.creationTick;
    });
    if (x >= 0 && slot >= 0 && canHaveRallyPoint(side, slot) && cellAt(x, y))
        rallyLinks.push_back({side, slot, static_cast<int>(sides[side].buildings[slot].creationTick), x, y});
}

bool World::rallyPoint(int side, int slot, int& x, int& y) const {
    const RallyPoint* point = currentRallyPoint(*this, side, slot);
    if (!point) return false;
    x = point->x;
    y = point->y;
    return true;
}

void World::rallyUnitLeft(int side, int unitSlot, const Building& b) {
    if (unitSlot < 0) return;
    const int slot = static_cast<int>(b.slot % sides[side].buildings.size());
    if (const RallyPoint* point = currentRallyPoint(*this, side, slot))
        rallies.push_back({side, unitSlot, static_cast<int>(ticks), point->x, point->y});
}

void World::updateRally() {
    for (size_t i = 0; i < rallies.size();) {
        // A copy, since the entry is erased below while its values are still needed.
        const RallyPending r = rallies[i];
        const Unit* u = unit(r.side, r.slot);
        const bool sends = u && u->inUse && u->state != UnitState::Dead && rallyEnabled == 1 &&
                           ticks - static_cast<u32>(r.tick) <= kLongestWait;
        // The unit is still on its way out, or has an order put aside: Free is 0 and None is 1, so
        // anything above 1 is a real state.
        if (sends && (u->state == UnitState::LeavingBuilding || u->state == UnitState::MovingAway ||
                      u->state == UnitState::LeavingRepairPad || u->resumeState > UnitState::None)) {
            ++i;
            continue;
        }
        rallies.erase(rallies.begin() + static_cast<ptrdiff_t>(i));
        if (!sends) continue;
        const Cell* cell = cellAt(r.x, r.y);
        // A harvester already at work is redirected only to a cell with spice; otherwise it keeps
        // its own field.
        const bool harvests = (u->state == UnitState::MovingToHarvest || u->state == UnitState::Harvesting) &&
                              cell && (cell->flags & cell::Spice);
        if (u->state == UnitState::Idle || u->state == UnitState::Guarding || harvests)
            processOrder(
                {.type = OrderType::Move, .side = r.side, .slot = r.slot, .x = r.x, .y = r.y, .payload = {}});
    }
}

} // namespace vyr::game
