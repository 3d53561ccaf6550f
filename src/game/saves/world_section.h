// The walk over all that a saved world consists of.
//
// Its order and widths are a file format: append, and count up kSaveVersion, or old saves cannot be loaded.
#pragma once

#include "game/saves/archives.h"

namespace vyr::game {

class World;

struct SaveAccess {
    static void io(OutAr& ar, const World& world);
    // Reads and checks: whatever the bytes hold, the world can be played on afterwards. Does not ask whether
    // bytes are left over.
    static void load(World& world, SaveReader& in, u32 version);
};

} // namespace vyr::game
