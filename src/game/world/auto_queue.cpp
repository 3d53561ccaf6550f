// The automatic build queue: further units of a type, or endless production of it.
#include "game/world/world.h"

#include <algorithm>

namespace vyr::game {

namespace {

constexpr int kEndless = -1;
constexpr int kMostQueued = 99;

// Joins neighbours alone: once B is gone from A2 B1 A3, A5 is left. Endless entries stay apart,
// for their -1 would falsify a sum.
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

} // namespace

bool World::canBeQueued(int type) const {
    return type >= 0 && type < kUnitTypes && !kind::isSpecialWeapon(unitTemplate(type).kind);
}

const char* World::autoAdd(Production& own, int type, int count) const {
    if (count < 1 || !canBeQueued(type) || !std::ranges::contains(sides[own.index].buildableUnits, type))
        return nullptr;
    int cap = kMostQueued;
    if (ProductionSlot* slot = own.slotOf(type)) {
        // The unit in the slot counts towards the 99. With one being built and 95 queued, a
        // request for 10 adds 98 - 95 = 3.
        --cap;
        slot->onHold = 0;
    }
    int queued = 0;
    for (const AutoBuildEntry& entry : own.autoQueue) {
        if (entry.type != type) continue;
        if (entry.count == kEndless) return nullptr;
        queued += entry.count;
    }
    const int added = std::min(count, cap - queued);
    if (added > 0) {
        // The last entry cannot be endless here, as an endless one of this type has returned
        // above.
        if (!own.autoQueue.empty() && own.autoQueue.back().type == type)
            own.autoQueue.back().count += added;
        else
            own.autoQueue.push_back({type, added});
    }
    return trainingWord(type);
}

const char* World::autoInfinite(Production& own, int type) const {
    std::vector<AutoBuildEntry>& queue = own.autoQueue;
    if (!canBeQueued(type)) return nullptr;
    ProductionSlot* slot = own.slotOf(type);
    const auto isType = [type](const AutoBuildEntry& entry) { return entry.type == type; };
    // A second call takes back endless production, along with the type's other entries and the
    // unit in its slot. This comes before the test for buildable units, so it also works for a
    // type no longer on that list.
    if (std::ranges::any_of(queue, [&](auto& e) { return isType(e) && e.count == kEndless; })) {
        std::erase_if(queue, isType);
        autoMergeRuns(queue);
        if (slot) refundProduction(own, *slot, unitCost(type, own.index));
        return "CANCELLED";
    }
    if (!std::ranges::contains(sides[own.index].buildableUnits, type)) return nullptr;
    if (slot) slot->onHold = 0;
    const auto first = std::ranges::find_if(queue, isType);
    if (first == queue.end()) {
        queue.push_back({type, kEndless});
    } else {
        // The first entry becomes endless where it stands and later ones go: A2 B1 A3 turns into
        // endless A, then B1.
        first->count = kEndless;
        queue.erase(std::remove_if(first + 1, queue.end(), isType), queue.end());
        autoMergeRuns(queue);
    }
    return trainingWord(type);
}

const char* World::autoRemove(Production& own, int type) const {
    if (!canBeQueued(type)) return nullptr;
    // Takes one unit per call, from the newest entry back, and turns to the unit being built when
    // none is queued. An endless entry, with its count of -1, goes whole.
    for (size_t i = own.autoQueue.size(); i-- > 0;) {
        AutoBuildEntry& entry = own.autoQueue[i];
        if (entry.type != type) continue;
        if (entry.count > 1) {
            --entry.count;
        } else {
            own.autoQueue.erase(own.autoQueue.begin() + static_cast<ptrdiff_t>(i));
            autoMergeRuns(own.autoQueue);
        }
        return nullptr;
    }
    ProductionSlot* slot = own.slotOf(type);
    if (!slot) return nullptr;
    refundProduction(own, *slot, unitCost(type, own.index));
    return "CANCELLED";
}

void World::updateAutoQueue(int side) {
    Side& s = sides[side];
    std::vector<AutoBuildEntry> kept;
    std::vector<AutoBuildEntry> rotated; // endless entries go to the back once a unit of theirs has started
    for (const AutoBuildEntry& entry : s.autoQueue) {
        // What is not copied to `kept` or `rotated` is dropped for good, as here a type that
        // cannot be built any more; an entry that merely finds no slot is kept.
        if (!canBeQueued(entry.type) || !std::ranges::contains(s.buildableUnits, entry.type)) continue;
        int x, y, toX, toY;
        if (!findUnitExitBuilding(entry.type, side, x, y, toX, toY, false) &&
            unitOverride(side, entry.type) != BuildOverride::Allow)
            continue;
        ProductionSlot* slot = canUnitBeBuilt(s, entry.type, false) ? s.slotOf(-1) : nullptr;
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
    // Once a unit of A has started, endless A before B3 becomes B3, then A. Rotation can also
    // bring runs together: B2, endless A, B1 leaves B2 beside B1, hence the merge to B3.
    kept.insert(kept.end(), rotated.begin(), rotated.end());
    autoMergeRuns(kept);
    s.autoQueue = std::move(kept);
}

} // namespace vyr::game
