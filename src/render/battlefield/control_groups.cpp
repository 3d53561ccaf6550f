/*
 * Keeps group numbers either in the units or in one table per side, indexed by slot; groupOf()
 * hides the difference from the other methods, and assign() writes to whichever place is in use. A
 * table entry also holds the unit's creation tick and stops counting once the slot holds a unit
 * with another tick.
 */
#include "render/battlefield/control_groups.h"

#include "game/world/world.h"

namespace vyr::render {

void ControlGroups::setUseWorld(bool useWorld) {
    if (useWorld != useWorld_) clear();
    useWorld_ = useWorld;
}

void ControlGroups::clear() {
    for (std::vector<Entry>& side : entries_) side.clear();
}

int ControlGroups::groupOf(const game::Unit& unit) const {
    if (useWorld_) return unit.group;
    if (unit.inUse != 1 || unit.side >= entries_.size() || unit.slot >= entries_[unit.side].size())
        return kNone;
    const Entry& entry = entries_[unit.side][unit.slot];
    return entry.serial == unit.creationTick ? entry.group : kNone;
}

void ControlGroups::set(const game::Unit& unit, int group) {
    std::vector<Entry>& entries = entries_[unit.side];
    if (unit.slot >= entries.size()) {
        // A slot past the table's end already reads as none, so the table need not grow for it.
        if (group == kNone) return;
        entries.resize(unit.slot + 1);
    }
    entries[unit.slot] = {static_cast<std::uint8_t>(group), unit.creationTick};
}

void ControlGroups::assign(game::World& world, int side, int group) {
    if (side < 0 || side >= game::kSides) return;
    for (game::Unit& unit : liveUnits(world.sides[side])) {
        // Selected units take the number, unselected ones that had it lose it, and the rest keep
        // theirs.
        int now = groupOf(unit);
        if (unit.selected) {
            now = group;
        } else if (now == group) {
            now = kNone;
        } else {
            continue;
        }
        if (useWorld_) {
            unit.group = static_cast<std::uint8_t>(now);
        } else {
            set(unit, now);
        }
    }
}

void ControlGroups::select(game::World& world, int side, int group, bool add) const {
    if (side < 0 || side >= game::kSides) return;
    for (game::Unit& unit : liveUnits(world.sides[side]))
        unit.selected = (add && unit.selected) || groupOf(unit) == group;
}

bool ControlGroups::used(const game::World& world, int side, int group) const {
    if (side < 0 || side >= game::kSides) return false;
    for (const game::Unit& unit : liveUnits(world.sides[side]))
        if (groupOf(unit) == group) return true;
    return false;
}

} // namespace vyr::render
