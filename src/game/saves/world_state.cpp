#include "game/saves/world_state.h"

#include "game/saves/world_section.h"
#include "game/world/world.h"

namespace vyr::game {
namespace {

// Writing changes nothing of a world that the rules in force look at.
void write(OutAr& ar, const World& world) {
    SaveAccess::io(ar, const_cast<World&>(world));
}

} // namespace

void appendWorldState(const World& world, SaveWriter& out, bool shared) {
    // Room for the fullest world: growing on the way would take as long as the writing itself.
    constexpr std::size_t kRest = 300000, kCellBytes = 12, kSlotBytes = 600;
    std::size_t slots = 0;
    for (const Side& side : world.sides) slots += side.links.size();
    out.buf.reserve(out.buf.size() + kRest + world.cells.size() * kCellBytes + slots * kSlotBytes);
    OutAr ar{out, shared};
    write(ar, world);
}

std::vector<u8> saveWorldState(const World& world) {
    SaveWriter out;
    appendWorldState(world, out);
    return std::move(out.buf);
}

void loadWorldState(World& world, std::span<const u8> bytes, u32 version) {
    SaveReader in(bytes);
    SaveAccess::load(world, in, version);
    if (in.left() > 0) throw SaveError("save game: trailing data in the world section");
}

u64 worldStateHash(const World& world) {
    return fnv1a64(saveWorldState(world));
}

u64 worldSyncHash(const World& world) {
    SaveWriter scratch;
    return worldSyncHash(world, scratch);
}

u64 worldSyncHash(const World& world, SaveWriter& scratch) {
    scratch.buf.clear();
    OutAr ar{scratch, true};
    write(ar, world);
    return fnv1a64(scratch.buf);
}

void writeSyncAndSnapshot(const World& world, SaveWriter& sync, SaveWriter& snapshot) {
    sync.buf.clear();
    snapshot.buf.clear();
    OutAr ar{sync, true, &snapshot};
    write(ar, world);
    ar.catchUp();
}

} // namespace vyr::game
