// The automatic build queue: further units of a type, or endless production of it.
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

namespace {

constexpr int kEndless = -1;
constexpr int kMostQueued = 99;

void autoMergeRuns(std::vector<AutoBuildEntry>& queue) {
    std::vector<AutoBuildEntry> merged;
    for (const AutoBuildEntry& entry : queue) {
        if (!merged.empty() && merged.back().type == entry.type && merged.back().count != kEndless &&
            entry.count != kEndless)
            merged.back().count += entry.count;
        else
            merged.push_back(entry);
    }
    queue = std::move(merged);
}

ProductionSlot* slotOf(Side& side, int type) {
    const auto slot = std::ranges::find(side.unitSlots, type, &ProductionSlot::type);
    return slot == side.unitSlots.end() ? nullptr : &*slot;
}

} // namespace

bool World::canBeQueued(int type) const {
    return type >= 0 && type < kUnitTypes && !kind::isSpecialWeapon(unitTemplate(type).kind);
}

void World::autoAdd(int side, int type, int count) {
    Side& s = sides[side];
    if (count < 1 || !canBeQueued(type) || !std::ranges::contains(s.buildableUnits, type)) return;
    int cap = kMostQueued;
    if (ProductionSlot* slot = slotOf(s, type)) {
        --cap;
        slot->onHold = 0;
    }
    int queued = 0;
    for (const AutoBuildEntry& entry : s.autoQueue) {
        if (entry.type != type) continue;
        if (entry.count == kEndless) return;
        queued += entry.count;
    }
    const int added = std::min(count, cap - queued);
    if (added > 0) {
        if (!s.autoQueue.empty() && s.autoQueue.back().type == type)
            s.autoQueue.back().count += added;
        else
            s.autoQueue.push_back({type, added});
    }
    vessen(side, trainingWord(type), false, 0, 0);
}

void World::autoInfinite(int side, int type) {
    Side& s = sides[side];
    if (!canBeQueued(type)) return;
    const auto isType = [type](const AutoBuildEntry& entry) { return entry.type == type; };
    if (std::ranges::any_of(s.autoQueue, [&](auto& e) { return isType(e) && e.count == kEndless; })) {
        std::erase_if(s.autoQueue, isType);
        autoMergeRuns(s.autoQueue);
        autoCancelSlot(side, type);
        vessen(side, "CANCELLED", false, 0, 0);
        return;
    }
    if (!std::ranges::contains(s.buildableUnits, type)) return;
    if (ProductionSlot* slot = slotOf(s, type)) slot->onHold = 0;
    const auto first = std::ranges::find_if(s.autoQueue, isType);
    if (first == s.autoQueue.end()) {
        s.autoQueue.push_back({type, kEndless});
    } else {
        first->count = kEndless;
        s.autoQueue.erase(std::remove_if(first + 1, s.autoQueue.end(), isType), s.autoQueue.end());
        autoMergeRuns(s.autoQueue);
    }
    vessen(side, trainingWord(type), false, 0, 0);
}

void World::autoRemove(int side, int type) {
    Side& s = sides[side];
    if (!canBeQueued(type)) return;
    for (size_t i = s.autoQueue.size(); i-- > 0;) {
        AutoBuildEntry& entry = s.autoQueue[i];
        if (entry.type != type) continue;
        if (entry.count > 1) {
            --entry.count;
        } else {
            s.autoQueue.erase(s.autoQueue.begin() + static_cast<ptrdiff_t>(i));
            autoMergeRuns(s.autoQueue);
        }
        return;
    }
    if (!slotOf(s, type)) return;
    autoCancelSlot(side, type);
    vessen(side, "CANCELLED", false, 0, 0);
}

void World::autoCancelSlot(int side, int type) {
    ProductionSlot* slot = slotOf(sides[side], type);
    if (!slot) return;
    refundProduction(side, *slot, unitCost(type, side));
    int x, y, toX, toY;
    if (Building* factory = findUnitExitBuilding(type, side, x, y, toX, toY, false))
        factory->flags &= ~building::Producing;
}

void World::updateAutoQueue(int side) {
    Side& s = sides[side];
    std::vector<AutoBuildEntry> kept;
    std::vector<AutoBuildEntry> rotated; // endless entries go to the back once a unit of theirs has started
    for (const AutoBuildEntry& entry : s.autoQueue) {
        if (!canBeQueued(entry.type) || !std::ranges::contains(s.buildableUnits, entry.type)) continue;
        int x, y, toX, toY;
        if (!findUnitExitBuilding(entry.type, side, x, y, toX, toY, false) &&
            unitOverride(side, entry.type) != BuildOverride::Allow)
            continue;
        ProductionSlot* slot = canUnitBeBuilt(side, entry.type, false) ? slotOf(s, -1) : nullptr;
        if (!slot) {
            kept.push_back(entry);
            continue;
        }
        *slot = {};
        slot->type = entry.type;
        if (entry.count == kEndless)
            rotated.push_back(entry);
        else if (entry.count > 1)
            kept.push_back({entry.type, entry.count - 1});
    }
    kept.insert(kept.end(), rotated.begin(), rotated.end());
    autoMergeRuns(kept);
    s.autoQueue = std::move(kept);
}

} // namespace vyr::game
