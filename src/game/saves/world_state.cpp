#include "game/saves/world_state.h"

#include "game/saves/world_section.h"

namespace vyr::game {

std::vector<u8> saveWorldState(const World& world) {
    SaveWriter out;
    OutAr ar{out};
    SaveAccess::io(ar, world);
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
    SaveAccess::io(ar, world);
    return fnv1a64(scratch.buf);
}

void writeSyncAndSnapshot(const World& world, SaveWriter& sync, SaveWriter& snapshot) {
    sync.buf.clear();
    snapshot.buf.clear();
    OutAr ar{sync, true, &snapshot};
    SaveAccess::io(ar, world);
    ar.catchUp();
}

} // namespace vyr::game
