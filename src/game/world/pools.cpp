/*
 * Hands out and takes back the object slots of a side. One slot number indexes the unit, building,
 * bullet and explosion arrays and the links alike, so they must grow together. A slot is taken
 * with allocObject, then entered with linkObject into the list of its kind, and freeObject undoes
 * both. The lists are doubly linked through links, with head and tail per kind, and freeSlots
 * works as a stack.
 */
#include "game/world/side.h"

#include <algorithm>
#include <cstring>
#include <type_traits>

namespace vyr::game {
namespace {

// A freed record is all zero, unlike a fresh one: peers and saved games see the difference.
template<class Record> void clear(Record& record, int slot, int side) {
    static_assert(std::is_trivially_copyable_v<Record>);
    std::memset(static_cast<void*>(&record), 0, sizeof record);
    record.slot = static_cast<u32>(slot);
    record.side = static_cast<u32>(side);
}

} // namespace

// A fresh pool hands out its highest slot first; a freed slot is the next one handed out. Saved games
// and peers rely on this order.
void Side::initPool() {
    units.assign(kPoolStep, {});
    buildings.assign(kPoolStep, {});
    bullets.assign(kPoolStep, {});
    explosions.assign(kPoolStep, {});
    links.assign(kPoolStep, {});
    head.fill(-1);
    tail.fill(-1);
    freeSlots.resize(kPoolStep);
    for (u32 slot = 0; slot < kPoolStep; ++slot) {
        units[slot].slot = buildings[slot].slot = bullets[slot].slot = explosions[slot].slot = slot;
        freeSlots[slot] = static_cast<i32>(slot);
    }
}

int Side::allocObject(bool mayGrow) {
    const u32 size = static_cast<u32>(links.size());
    if (mayGrow && freeSlots.empty() && size < kPoolLimit) {
        // Grows by one step, or by what is left below the limit: once size exceeds kPoolLimit -
        // kPoolStep, the sum is exactly kPoolLimit.
        const u32 grown = std::min<u32>(size, kPoolLimit - kPoolStep) + kPoolStep;
        units.resize(grown);
        buildings.resize(grown);
        bullets.resize(grown);
        explosions.resize(grown);
        links.resize(grown);
        // Pushed from the top down, so the lowest new slot is handed out first, the reverse of a
        // fresh pool.
        for (u32 slot = grown; slot-- > size;) {
            units[slot].slot = buildings[slot].slot = bullets[slot].slot = explosions[slot].slot = slot;
            freeSlots.push_back(static_cast<i32>(slot));
        }
    }
    if (freeSlots.empty()) return -1;
    const int slot = freeSlots.back();
    freeSlots.pop_back();
    links[static_cast<u32>(slot)] = {};
    return slot;
}

void Side::reservePool(int slots) {
    const std::size_t count = std::max(static_cast<std::size_t>(std::max(slots, 0)), links.size());
    units.reserve(count);
    buildings.reserve(count);
    bullets.reserve(count);
    explosions.reserve(count);
    links.reserve(count);
    freeSlots.reserve(count);
}

void Side::linkObject(int slot, SlotKind kind) {
    if (kind == SlotKind::Free || kind > SlotKind::Explosion) return;
    const u32 list = static_cast<u32>(kind);
    const int last = tail[list];
    // Objects are appended at the tail, so walking a list visits them in the order they were
    // linked.
    links[static_cast<u32>(slot)] = {-1, last, kind};
    (last < 0 ? head[list] : links[static_cast<u32>(last)].next) = slot;
    tail[list] = slot;
}

void Side::freeObject(int slot) {
    const u32 at = static_cast<u32>(slot);
    // Copied, because the link is reset below. A slot that is in no list is turned away by the
    // next test and never reaches freeSlots.
    const ObjectLink link = links[at];
    if (link.kind == SlotKind::Free || link.kind > SlotKind::Explosion) return;
    const u32 list = static_cast<u32>(link.kind);
    (link.prev < 0 ? head[list] : links[static_cast<u32>(link.prev)].next) = link.next;
    (link.next < 0 ? tail[list] : links[static_cast<u32>(link.next)].prev) = link.prev;
    links[at] = {};

    clear(units[at], slot, index);
    clear(buildings[at], slot, index);
    clear(bullets[at], slot, index);
    clear(explosions[at], slot, index);
    freeSlots.push_back(slot);
}

} // namespace vyr::game
